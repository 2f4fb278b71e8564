/*
 * Finds icons among the program's Qt resources; both public functions take their path from PathOf,
 * which registers the resources first.
 */
#include "ui/icons.h"

#include <QFile>

static void LoadIcons()
{
    Q_INIT_RESOURCE(icons);
}

static QString PathOf(const QString& name)
{
    // A static local, so the registration runs once, at the first request.
    [[maybe_unused]] static const bool loaded = (LoadIcons(), true);
    return ":/icons/" + name + ".svg";
}

QIcon Icon(const QString& name)
{
    const QString path = PathOf(name); // an empty name loads the icons, too
    return name.isEmpty() ? QIcon() : QIcon(path);
}

QByteArray IconDrawing(const QString& name)
{
    QFile file(PathOf(name));
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}
