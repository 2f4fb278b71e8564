// What the animation maker shows in other programs: the browser's preview, the phone's copy and the help.

#include "animator/file_commands.h"
#include "platform/files.h"
#include "platform/texts.h"
#include "ui/phone.h"
#include "ui/web.h"

#include <QLocale>
#include <QUrl>

namespace kvatmake
{
namespace
{
// The document's own file while that is up to date, else a copy in the temporary folder. Empty on failure.
QString GifOf(TForm2& document, const QString& copyname)
{
    // The file may have been deleted or moved since it was saved, so the flag alone is not enough.
    // The result can be the user's own file, which callers must only read.
    if (!document.docchanged && QFileInfo(document.File()).isFile())
        return document.File();
    const QString copy = GetTempDir() + copyname;
    return SaveGIF(document, copy) ? copy : QString();
}

// Encodes a page in gb2312, other characters by their numbers. ToAnsi also encodes characters that gb2312
// lacks, but with a byte below A1.
QByteArray InGb2312(const QString& html)
{
    // Goes by whole code points, so a character outside the basic plane gets one number and not
    // two surrogates. U+1F600 becomes &#128512; in the page.
    QByteArray page;
    for (const char32_t code : html.toStdU32String()) {
        const QByteArray bytes = ToAnsi(QString::fromUcs4(&code, 1));
        // Accepts only two-byte codes whose lead byte is A1 to F7 and whose second byte is at
        // least A1. 中 is D6 D0 and stays as it is. ASCII is let through separately below.
        const bool known = bytes.size() == 2 && uint8_t(bytes[0]) >= 0xA1 && uint8_t(bytes[0]) <= 0xF7 &&
                           uint8_t(bytes[1]) >= 0xA1;
        page += code < 128 || known ? bytes : "&#" + QByteArray::number(uint(code)) + ';';
    }
    return page;
}

// Builds the page as lines of HTML. The name in the title is escaped as HTML, while the path in
// the image address is percent-encoded except for its slashes, so that spaces and quotes in it
// cannot end the attribute. The size shown is that of the file on disk, so the GIF must be
// complete before this is called.
QString PreviewPage(const TAnimation& amn, const QString& gif)
{
    const auto centred = [](const QString& text) { return "<p align=\"center\">" + text + "</p>"; };
    const auto bold = [&](const QString& text) { return centred("<b>" + text + "</b>"); };
    const auto red = [](const QString& text) { return "<font color=\"#FF0000\">" + text + "</font>"; };
    const QString width = QString::number(amn.AWidth), height = QString::number(amn.AHeight);
    QStringList lines{"<html><head>",
                      "<meta http-equiv=\"Content-Language\" content=\"zh-cn\">",
                      "<meta http-equiv=\"Content-Type\" content=\"text/html; charset=gb2312\">",
                      "<title>" + QFileInfo(gif).fileName().toHtmlEscaped() + "</title>",
                      "</head><body>",
                      centred("<img border=\"0\" src=\"file://" + QUrl::toPercentEncoding(gif, "/") +
                              "\" width=\"" + width + "\" height=\"" + height + "\">"),
                      bold("文件大小：" + QLocale(QLocale::English).toString(FileSizeOf(gif)) + " 字节 "),
                      bold("动画尺寸：" + width + " x " + height + ' '),
                      bold(QString("动画帧数：%1 ").arg(amn.FrameCnt())),
                      centred("&nbsp;　"),
                      bold(red("重要提示：") +
                           "GIF "
                           "动画最多只支持256种颜色，这是全球统一标准，不是由哪个软件所能改变的（除非IE等主流"
                           "浏览器带头改进）。<br>\n"
                           "所以当原始图像的颜色数大于256种颜色时（一般一幅高质量的照片需要16777216种颜色）生"
                           "成的GIF动画的颜色会失真，这是无法改变的。　"),
                      bold(red("另外") + "，GIF 动画是不支持声音的，这也是全球统一标准。"),
                      centred("　"),
                      "</body></html>"};
    // Without a site address, the album's name appears as plain text and the frame at the end is
    // left out.
    const QString site = WebAddress("/kvalbum/").toHtmlEscaped(), album = "Korvane电子相册制作";
    lines << bold(
        red("我们的另一款软件《" +
            (site.isEmpty() ? album : "<a target=\"_blank\" href=\"" + site + "\">" + album + "</a>") +
            "》可以生成高质量的、带背景音乐的VCD/"
            "DVD、AVI、MP4、MOV等格式视频，及高质量的、带背景音乐的Flash动画等。"));
    if (!site.isEmpty())
        lines << centred("<iframe frameborder=\"0\" marginwidth=\"0\" marginheight=\"0\" scrolling=\"auto\" "
                         "width=\"996\" height=\"560\" src=\"" +
                         site + "\"></iframe>");
    return lines.join('\n') + '\n';
}

// Animation > Preview in the browser
void V3Click(TForm2& document)
{
    // Both names are fixed, so a later preview overwrites the earlier files instead of piling up
    // new ones. The page names the GIF by its full path, because a saved document is shown from
    // its own folder and not from the temporary one.
    const QString gif = GifOf(document, "tmp.gif"), page = GetTempDir() + "gifview.htm";
    if (gif.isEmpty())
        return;
    // The browser is opened only once the page has been written, or it could show the page of an
    // earlier preview.
    if (ReplaceFile(page, InGb2312(PreviewPage(document.Amn, gif))))
        OpenAddress(&document.Main, page);
    else
        ShowError(&document.Main, "保存文件失败！");
}

// Tool bar > Phone
void ToolButton27Click(TForm1& main)
{
    // The GIF is not made here but in the function passed on, when that is called. It holds a
    // plain pointer, so the document must still be open then. Without a document an empty function
    // is passed.
    if (TForm2* const document = main.ActiveDocument())
        SendToPhone(&main, [=] {
            return GifOf(*document, WithExtension(QFileInfo(document->Caption()).fileName(), "gif"));
        });
    else
        SendToPhone(&main, {});
}

// V3Click needs a document and is wrapped in OnDocument. ToolButton27Click takes the main window,
// since it also has something to do without one.
const TCommands commands{
    {"V3Click", OnDocument(V3Click)},
    {"ToolButton27Click", ToolButton27Click},
    // Help > Topics, Help on the web, Mail, the two home pages
    {"N19Click", [](TForm1& main) { OpenManual(&main, "kvatmake.htm"); }},
    {"N20Click", [](TForm1& main) { OpenWebPage(&main, "/kvimage/help/index.html"); }},
    {"E3Click", [](TForm1& main) { OpenMail(&main); }},
    {"W2Click", [](TForm1& main) { OpenWebPage(&main, "/"); }},
    {"W3Click", [](TForm1& main) { OpenWebPage(&main, "/"); }},
};
}
}
