/*
 * Shows help tips from Help.ini and balloons for menu commands, tools and open documents.
 * ShowHelpTip resolves the tip's file, counts the showing and opens a TForm83; its result tells
 * ShowToolTips whether balloons may follow. Tips and limits are read from the content folder,
 * while the counts go to a Help.ini in the user data folder.
 */
#include "shell/tips.h"

#include "docwindow/document_window.h"
#include "docwindow/tool_codes.h"
#include "platform/files.h"
#include "platform/settings.h"
#include "shell/main_window.h"
#include "shell/option_bar.h"
#include "shell/toolbox.h"
#include "ui/balloon_tip.h"
#include "ui/menu_table.h"
#include "ui/message.h"
#include "ui/rtf.h"
#include "ui/web.h"

#include <QFile>
#include <QFileInfo>
#include <QScreen>
#include <QTextBrowser>
#include <QToolBar>
#include <QUrl>

namespace kvimage
{
static const QString ShownCount = "已显示次数";

// Picture and page both start hidden; ShowPicture or ShowPage reveals one, and the fixed size
// constraint makes the dialog follow it.
TForm83::TForm83(QWidget* parent, const QString& caption, const QString& address) : TDialog(parent, caption)
{
    QPalette white = palette();
    white.setColor(QPalette::Window, Qt::white);
    setPalette(white);
    layout()->setSizeConstraint(QLayout::SetFixedSize);
    Image1 = Named(new QLabel(this), "Image1");
    Web1 = Named(new QTextBrowser(this), "Web1");
    // Links are not followed inside the browser; anchorClicked hands them to OpenHelp instead.
    Web1->setOpenLinks(false);
    Web1->setFrameShape(QFrame::NoFrame);
    Image1->hide();
    Web1->hide();
    Body->addWidget(Image1);
    Body->addWidget(Web1);

    Named(Cancel, {})->hide();
    BitBtn2 = Button(this, "BitBtn2", "查看更详细的使用说明");
    BitBtn2->setEnabled(!address.isEmpty());
    Buttons->insertWidget(0, BitBtn2);
    connect(BitBtn2, &QPushButton::clicked, this, [this, address] { OpenHelp(this, address); });
    connect(Web1, &QTextBrowser::anchorClicked, this,
            [this](const QUrl& link) { OpenHelp(this, link.toString()); });
}

bool TForm83::ShowPicture(const QString& file)
{
    Image1->setPixmap(QPixmap(file));
    Image1->show();
    return !Image1->pixmap().isNull();
}

void TForm83::ShowPage(const QUrl& file, const QSize& size)
{
    Web1->setFixedSize(size);
    QFile text(file.toLocalFile());
    // QTextBrowser does not read RTF, so such a file is reduced to plain text. Other files are
    // loaded by URL, which keeps the fragment that names the anchor.
    if (const QByteArray content = text.open(QIODevice::ReadOnly) ? text.readAll() : ""; IsRtf(content))
        Web1->setPlainText(PlainWords(content));
    else
        Web1->setSource(file);
    Web1->show();
}

void TForm83::EnableDetails(bool on)
{
    // Can only turn the button off: without an address it stays disabled whatever the argument.
    BitBtn2->setEnabled(on && BitBtn2->isEnabled());
}

// Places the tip beside the pointer, inside the screen.
void TForm83::showEvent(QShowEvent* event)
{
    TDialog::showEvent(event);
    // The frame's size is read after the base class has handled the event. With right() at 1919, a
    // frame 500 wide and the pointer at 1800, the left edge becomes 1419.
    const QRect screen = this->screen()->availableGeometry();
    const QPoint pointer = QCursor::pos();
    move(std::max(0, std::min(pointer.x(), screen.right() - frameGeometry().width())),
         std::max(0, std::min(pointer.y() - height() / 2, screen.bottom() - frameGeometry().height())));
}

constexpr int PictureTip = 0, TextTip = 1, PageTip = 2;

enum TTipResult
{
    tipNone,
    tipShown,
    tipExhausted
};

// The folder `apppath` replaces "<%apppath%>" in the tip's file name.
static TTipResult ShowHelpTip(QWidget* parent, const QString& section, const QString& apppath)
{
    const QString help = FindFile(ContentRootPath() + "Help.ini"), own = UserDataPath() + "Help.ini";
    // A Help_bak.ini in the content folder turns off all help tips.
    if (!QFile::exists(help) || QFile::exists(FindFile(ContentRootPath() + "Help_bak.ini")))
        return tipNone;
    QString file = IniReadStr(section, "file", {}, help);
    const int limit = IniReadInt("OPTION", "每个帮助信息最多显示次数", 1, help);
    // A limit of 0 switches the tips off, and a name of up to three characters counts as no file.
    if (limit == 0 || file.size() <= 3)
        return tipNone;
    QString anchor;
    // A manual address is split at '#': the first part is looked up on disk, the anchor is kept
    // for the page's fragment.
    if (const QString page = ManualAddress(file); page != file) {
        anchor = page.section('#', 1);
        file = page.section('#', 0, 0);
    }
    if (file.contains("<%apppath%>", Qt::CaseInsensitive))
        file.replace("<%apppath%>", apppath, Qt::CaseInsensitive);
    else if (QFileInfo(file).isRelative())
        file = ContentRootPath() + file;
    file = FindFile(file);
    if (!QFileInfo(file).isFile())
        return tipNone;
    const int shown = IniReadInt(section, ShownCount, 0, own);
    // Reported apart from tipNone because ShowToolTips leaves out the balloons only in this case.
    if (shown >= limit)
        return tipExhausted;
    // Counted before the window opens, so a picture that then fails to load uses up a showing as
    // well.
    IniWriteInt(section, ShownCount, shown + 1, own);

    // With a limit of 3 and none shown yet, the caption announces 2 more showings.
    TForm83 window(parent, QString("相关提示  本提示还会显示 %1 次").arg(limit - shown - 1),
                   IniReadStr(section, "URL", {}, help));
    const int kind = IniReadInt(section, "Type", PictureTip, help);
    if (kind == PictureTip && !window.ShowPicture(file))
        return tipNone;
    if (kind == TextTip || kind == PageTip) {
        QUrl page = QUrl::fromLocalFile(file);
        page.setFragment(anchor);
        window.ShowPage(page, {IniReadInt(section, "TextWidth", 480, help),
                               IniReadInt(section, "TextHeight", 300, help)});
        window.EnableDetails(IniReadInt(section, "Enabled", 1, help) != 0);
    }
    ShowDialog(window);
    return tipShown;
}

void ShowMenuTip(TForm1& main, const QAction& item)
{
    ShowHelpTip(&main, "Menu_" + TMenuTable::Caption(item), ContentRootPath());
}

static void ShowBalloons(TForm1& main, int toolcode)
{
    // Closes the earlier balloon even when the new tool gets none.
    CloseBalloonTip();
    QWidget* const panel = main.OptionBar().VisiblePanel();
    const QString code = QString::number(toolcode);
    if (ToolTipHidden || !panel || IsOneOf(toolcode, tcText, tcRedEye, tcWhiteBalance, tcArrowLine))
        return;
    // One balloon per choice: the colour balloon below waits until this one is no longer due.
    if (ShowBalloonIfDue("Tool" + code, panel,
                         toolcode == tcMeasure ? "在此处可以查看测量值信息。"
                                               : "在此处的“绘图工具选项区”可以设置工具选项。",
                         100 - panel->width() / 2)) {
        FlashWindowFrame(panel);
        return;
    }
    const bool draws = IsShapeTool(toolcode) || IsOneOf(toolcode, tcPencil, tcLine, tcFill, tcBrush, tcCurve);
    QWidget* const color = main.Tools().findChild<QWidget*>("FrCor");
    if (draws && ShowBalloonIfDue("ForeColorBox" + code, color,
                                  "点击此处的颜色框可以设置绘图前景色。\n\n"
                                  "“铅笔”、“椭圆”、“直线”、“矩形”、“圆角矩形”、“任意多边形”、\n"
                                  "“曲线”、“填充”、“画笔”等绘图工具均是使用前景色进行绘图。"))
        FlashWindowFrame(color);
}

void ShowToolTips(TForm1& main, int toolcode)
{
    if (ShowHelpTip(&main, QString("Tool%1").arg(toolcode), ProgramPath()) != tipExhausted)
        ShowBalloons(main, toolcode);
}

void ShowMoveToolTip(TForm1& main, const QString& txt)
{
    if (main.Tools().isVisible())
        ShowBalloonIfDue("MoveTip" + txt, main.Tools().findChild<QWidget*>("SpeedButton2"),
                         QString("可以使用“拖动”工具拖动%1的位置。").arg(txt));
}

void ShowWindowListTip(TForm1& main)
{
    static bool shown = false;
    if (shown || main.Documents().size() < 2)
        return;
    QWidget* const bar = main.findChild<QToolBar*>("ToolBar1");
    // The flag is set only when ShowBalloonIfDue reports success, so until then later calls try
    // again.
    shown = ShowBalloonIfDue("MnuWindowList", bar,
                             "点击“窗口”菜单可以查看图像窗口列表\n点击窗口名称可使其成为当前窗口。",
                             512 - bar->width() / 2, -22);
}
}
