#pragma once

#include <QDockWidget>

namespace kvimage
{
// A small window that lives in one of the two columns beside the documents and can be pulled out of it.
class TPaletteWindow : public QDockWidget
{
    Q_OBJECT
public:
    TPaletteWindow(QWidget* parent, const QString& name, const QString& caption, Qt::DockWidgetArea column);

    const Qt::DockWidgetArea Column;
    // Its fields take the wheel only after a click, or a turn over the palette could change the picture
    // unseen.
    void SetContent(QWidget* content);

signals:
    void Shown();
    void Hidden(); // by the user or a command, not with the main window

protected:
    void paintEvent(QPaintEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    bool eventFilter(QObject* field, QEvent* event) override;
};
}
