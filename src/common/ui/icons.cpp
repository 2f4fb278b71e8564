#include "ui/icons.h"

static void LoadIcons()
{
    Q_INIT_RESOURCE(icons);
}

QIcon Icon(const QString& name)
{
    [[maybe_unused]] static const bool loaded = (LoadIcons(), true);
    return name.isEmpty() ? QIcon() : QIcon(":/icons/" + name + ".svg");
}
