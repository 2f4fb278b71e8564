#pragma once
// What the editor explains on its own, a limited number of times: the help tips that Help.ini lists for
// commands and tools, and the balloons at the option bar and at the foreground colour.

#include "ui/dialog.h"

class QAction;
class QTextBrowser;

namespace kvimage
{
class TForm1;

// Shows a tip as a picture, a text or a page.
class TForm83 : public TDialog
{
    Q_OBJECT
public:
    TForm83(QWidget* parent, const QString& caption, const QString& address);

    bool ShowPicture(const QString& file);              // false when it cannot be read
    void ShowPage(const QUrl& file, const QSize& size); // text, rich text, Markdown or HTML
    void EnableDetails(bool on);

protected:
    void showEvent(QShowEvent* event) override;

private:
    QLabel* Image1;
    QTextBrowser* Web1;
    QPushButton* BitBtn2;
};

// The tip for a command, found by its caption in the menu.
void ShowMenuTip(TForm1& main, const QAction& item);
// Tip and balloons for a tool that has just been chosen.
void ShowToolTips(TForm1& main, int toolcode);
// Tells that the move tool drags what has just been added: "文字" or "粘贴过来的图片".
void ShowMoveToolTip(TForm1& main, const QString& txt);
// Tells a user with several documents that the Window menu lists them.
void ShowWindowListTip(TForm1& main);
}
