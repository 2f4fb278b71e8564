#pragma once

#include <QDialog>

class QLabel;

namespace kvimage
{
// Name and version of the program: the splash screen while it starts, and the About window.
class TForm31 : public QDialog
{
public:
    explicit TForm31(QWidget* main); // null for the splash screen, which the user cannot close

    void ShowStep(const QString& text); // paints at once

protected:
    void paintEvent(QPaintEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void keyReleaseEvent(QKeyEvent* event) override;

private:
    QLabel* Label13;
    QString ky; // the keys pressed so far with Ctrl and Alt
};
}
