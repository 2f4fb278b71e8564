/*
 * Shows a dialog with the program's icon, its name and up to two links, and ties it to the command
 * A6Click.
 */
#include "animator/commands.h"
#include "animator/dialog_parts.h"
#include "ui/formatted_text.h"
#include "ui/icons.h"
#include "ui/web.h"

namespace kvatmake
{
namespace
{
// Name and version of the program, and the maker's addresses where they are set.
class TForm5 : public TDialog
{
public:
    explicit TForm5(QWidget* parent) : TDialog(parent, "关于 Korvane动画制作")
    {
        setObjectName("TForm5");
        Cancel->hide();
        auto* logo = Named(new QLabel(this), "Image1");
        logo->setPixmap(Icon("kvatmake").pixmap(64));
        auto* lines = new QVBoxLayout;
        lines->addWidget(
            Formatted(this, "Label1",
                      "<span style='font-size: 18px; font-weight: 600'>Korvane动画制作 7.8 简化版</span>"));
        // This label has no parent yet; it gets one when Body takes in the row with these lines.
        lines->addWidget(new QLabel("用图片、视频和屏幕录像制作 GIF 动画。\nKorvane图像处理系统 附赠软件"));
        AddLink(*lines, "作者信箱:", "Label5", WebMail(), [this] { OpenMail(this); });
        // With no hosts, value(0) gives an empty text, and AddLink then leaves the line out.
        AddLink(*lines, "软件主页:", "Label7", WebHosts().value(0), [this] { OpenWebPage(this, "/"); });

        auto* row = new QHBoxLayout;
        row->setContentsMargins(12, 12, 20, 4);
        row->addWidget(logo, 0, Qt::AlignTop);
        row->addSpacing(14);
        row->addLayout(lines, 1);
        Body->addLayout(row);
    }

private:
    void AddLink(QVBoxLayout& lines, const QString& caption, const QString& name, const QString& address,
                 const std::function<void()>& open)
    {
        if (address.isEmpty())
            return;
        // The address is escaped because it becomes part of HTML. The target is just a fixed word,
        // since a click runs `open` instead of following it.
        QLabel* const link = Formatted(this, name, "<a href='open'>" + address.toHtmlEscaped() + "</a>");
        // With `this` as the context, the connection ends with the dialog that the callbacks
        // capture.
        connect(link, &QLabel::linkActivated, this, open);
        lines.addLayout(Sentence({new QLabel(caption), link}));
    }
};
}

// Help > About
static void A6Click(TForm1& main)
{
    TForm5 about(&main);
    ShowDialog(about);
}

static const TCommands commands{{"A6Click", A6Click}};
}
