// The picture cut along its guides into files, with a page that puts them together again.

#include "codecs/jpeg.h"
#include "codecs/pictures.h"
#include "docwindow/document_window.h"
#include "docwindow/guide_options.h"
#include "docwindow/rubber_band.h"
#include "filecmd/documents.h"
#include "filecmd/flat_picture.h"
#include "platform/result_files.h"
#include "shell/commands.h"
#include "shell/main_window.h"
#include "ui/color_swatch.h"
#include "ui/dialog.h"
#include "ui/file_dialog.h"
#include "ui/fitted_picture.h"
#include "ui/long_work.h"
#include "ui/rows.h"
#include "ui/web.h"

#include <QGroupBox>
#include <QListWidget>

#include <set>

namespace kvimage
{
namespace
{
// The guides of one direction that cut.
struct TCuts
{
    std::vector<int> At; // ascending
    int Counted = 0;     // decides the file names; guides that are not ticked in the list count too
};

// One piece of the picture: its file name without a folder, and its place in picture pixels.
struct TSlice
{
    QString File;
    TRect Box;
};
using TSliceRows = std::vector<std::vector<TSlice>>;

// Returns the guides of one kind, 0 for horizontal, that lie inside the picture. At a height of
// 100 the places 1 to 98 count. The set sorts them and merges guides at the same place, so no
// slice comes out empty.
std::set<int> UsableGuides(const TqzImageVcl& img, int kind)
{
    std::set<int> places;
    for (const TGuide& guide : img.CKLines)
        if (guide.Kind == kind && guide.Pos > 0 && guide.Pos < (kind == 0 ? img.PicHeight : img.PicWidth) - 1)
            places.insert(guide.Pos);
    return places;
}

// "_" and the number with as many digits as `widest` has.
QString Numbered(std::size_t number, std::size_t widest)
{
    // Number 3 with 12 as the widest gives "_03", so that the files sort in their order.
    return '_' + QString::number(number).rightJustified(QString::number(widest).size(), '0');
}

// Cuts in one direction make one band more than there are cuts. The result holds the rows from top
// to bottom and in each the slices from left to right, the order in which the page needs them.
TSliceRows SlicesOf(const TBitmap& picture, const TCuts& rows, const TCuts& columns, const QString& name,
                    const QString& extension)
{
    // Gives the start of a band; the start of the next band is its end. Cuts at 40 and 70 in a
    // width of 100 give the edges 0, 40, 70 and 100.
    const auto edge = [](const TCuts& cuts, std::size_t band, int end) {
        return band == 0 ? 0 : band > cuts.At.size() ? end : cuts.At[band - 1];
    };
    TSliceRows slices(rows.At.size() + 1);
    for (std::size_t y = 0; y <= rows.At.size(); ++y)
        for (std::size_t x = 0; x <= columns.At.size(); ++x) {
            // Two numbers, row and column, if guides of both directions count, otherwise one
            // running number. In that case x or y is always 0, so x + y + 1 counts the slices.
            // Nine counted guides of one direction make ten the widest number, and the names start
            // with "_01".
            const QString number = rows.Counted > 0 && columns.Counted > 0
                                       ? Numbered(y + 1, rows.At.size()) + Numbered(x + 1, columns.At.size())
                                       : Numbered(x + y + 1, rows.Counted + columns.Counted + 1);
            slices[y].push_back(
                {name + number + extension,
                 {edge(columns, x, picture.Width()), edge(rows, y, picture.Height()),
                  edge(columns, x + 1, picture.Width()), edge(rows, y + 1, picture.Height())}});
        }
    return slices;
}

QString CellOf(const TSlice& slice)
{
    QString source = slice.File;
    // The percent sign must come first, or it would escape the signs that the other replacements
    // insert. "a#1.png" becomes "a%231.png".
    for (const char special : {'%', '#', '?', ':', '\\'})
        source.replace(special, QString::asprintf("%%%02X", special));
    // All four texts go into one call of arg, which fills the places in a single pass. With
    // chained calls a "%2" inside a file name would be taken for a place.
    return QString(R"(<td><img src="%1" width="%2" height="%3" border="0" alt="%4" title="%4"></td>)")
        .arg(source.toHtmlEscaped(), QString::number(slice.Box.Width()), QString::number(slice.Box.Height()),
             slice.File.toHtmlEscaped());
}

// Builds a table without spacing or padding, one table row for each row of slices, so that the
// pieces meet. The names of the pictures carry no folder, which is why the page must lie in the
// same folder as they do.
QByteArray PageOf(const TSliceRows& slices, const QString& title, bool onecolumn)
{
    QStringList lines{
        R"(<!DOCTYPE HTML PUBLIC "-//W3C//DTD HTML 4.01 Transitional//EN" "http://www.w3.org/TR/html4/loose.dtd">)",
        "<html>",
        "<head>",
        R"(<meta http-equiv="Content-Type" content="text/html; charset=utf-8">)",
        "<title>" + title.toHtmlEscaped() + "</title>",
        "</head>",
        "<body>",
        R"(<table cellspacing="0" cellpadding="0">)"};
    for (const auto& row : slices) {
        QStringList cells{"<tr>"};
        for (const TSlice& slice : row)
            cells << CellOf(slice);
        lines << (cells << "</tr>").join(onecolumn ? "" : "\r\n");
    }
    lines << "</table>"
          << "</body>"
          << "</html>";
    // The page starts with the UTF-8 byte order mark, matching the charset named in its head.
    return "\xEF\xBB\xBF" + lines.join("\r\n").toUtf8() + "\r\n";
}

QString WithoutExtension(const QString& path)
{
    const QFileInfo file(path);
    // Only the last extension goes: "a.b.html" gives "a.b". A name such as ".html" would leave
    // nothing, so the path is then kept whole.
    return file.completeBaseName().isEmpty() ? path : file.dir().filePath(file.completeBaseName());
}

// The folder's name, with the first free number if the folder exists.
QString FreeFolder(const QString& folder)
{
    QString free = folder;
    for (int number = 1; number <= 9999 && QFileInfo::exists(free); ++number)
        free = folder + '(' + QString::number(number) + ')';
    return free;
}

// The picture with the guides that cut.
class TCutPreview : public TFittedPicture
{
public:
    using TFittedPicture::TFittedPicture;

    // The dialog's RefUseList fills these. They are more than a drawing: accept and Export read
    // them too, so what the preview shows is what gets cut.
    TCuts Rows, Columns;

private:
    void PaintOver(QPainter& painter) override
    {
        painter.setPen(ThinPen(QColorOf(GuideOptions().Color), GuideOptions().Style));
        for (const int y : Rows.At)
            painter.drawLine(ToView({0, y}), ToView({Picture.Width(), y}));
        for (const int x : Columns.At)
            painter.drawLine(ToView({x, 0}), ToView({x, Picture.Height()}));
    }
};

// Asks which guides cut and what is written. The dialog stays open after an export.
class TFormCutOut : public TDialog
{
public:
    explicit TFormCutOut(TForm2& document)
        : TDialog(&document.Main, "根据参考线切割输出图片"), document(document)
    {
        setObjectName("TFormCutOut");
        PB = Named(new TCutPreview(this, document.qzImg->ShowBmp), "PB");
        auto* side = new QVBoxLayout;
        side->addWidget(GuideBox(), 1);
        side->addWidget(FormatBox());
        auto* both = new QHBoxLayout;
        both->addWidget(PB, 1);
        both->addLayout(side);
        Body->addLayout(both);
        Stxt = Text(this, "Stxt", "就绪");
        Stxt->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
        Buttons->insertWidget(0, Stxt, 1);
        resize(820, 540);
        // Comes last because it reads the buttons and the list and fills the preview, which must
        // all exist by then.
        RefUseList();
    }

    // Checks the cuts, asks for the path, settles the folder, asks about replacing and makes the
    // folder, in this order, so that nothing is created before the user has agreed. It never calls
    // the base method, which would close the dialog.
    void accept() override
    {
        if (PB->Rows.At.empty() && PB->Columns.At.empty())
            return Fail("没有选择任何可用的参考线，无法分割图像。");
        const QString chosen = ChoosePath();
        if (chosen.isEmpty())
            return;
        const bool withpage = CheckBox1->isChecked();
        // With a page, /x/site.html leads to the folder /x/site and the page /x/site/site.html,
        // and an existing folder is used again. Without a page the pictures get a fresh folder,
        // such as /x/site(1) if /x/site exists.
        const QString folder = withpage ? WithoutExtension(chosen) : FreeFolder(WithoutExtension(chosen));
        const QString page = withpage ? folder + '/' + QFileInfo(chosen).fileName() : QString();
        if (QFileInfo::exists(page) &&
            !Confirms(this, page + "\r\n已存在，是否替换已存在的网页文件（以及相关的图片文件）？"))
            return;
        if (!MakeResultFolder(folder))
            return Fail("创建目标文件夹：\r\n" + folder + "\r\n失败！请重新设置文件保存位置。");
        Export(folder, page);
    }

private:
    // The ids of the buttons in `choice`, in the order in which GuideBox lists them. Vertical must
    // follow Horizontal directly, since GuideBox adds a guide's kind, 0 or 1, to Horizontal.
    enum TChoice
    {
        All,
        Horizontal,
        Vertical,
        Ticked
    };

    QGroupBox* GuideBox()
    {
        auto* box = new QGroupBox("参考线", this);
        choice = Grouped(
            {Radio(box, "RadioButton1", "使用所有参考线"), Radio(box, "RadioButton2", "仅使用水平参考线"),
             Radio(box, "RadioButton3", "仅使用垂直参考线"), Radio(box, "RadioButton4", "选择部分参考线:")},
            All);
        Lb = Named(new QListWidget(box), "Lb");
        Lb->setMaximumWidth(200);
        for (const int kind : {0, 1}) {
            int number = 0;
            for (const int place : UsableGuides(*document.qzImg, kind)) {
                // Each guide gets its list item in the same step, so guides[i] and item i of the
                // list belong together. RefUseList depends on that.
                guides.push_back({kind, place});
                (new QListWidgetItem((kind == 0 ? "水平 " : "垂直 ") + QString::number(++number), Lb))
                    ->setCheckState(Qt::Checked);
            }
            // A direction without usable guides cannot be chosen alone.
            choice->button(Horizontal + kind)->setEnabled(number > 0);
        }
        auto* column = new QVBoxLayout(box);
        for (QAbstractButton* button : choice->buttons())
            column->addWidget(button);
        column->addWidget(Lb);
        // Connected only after the list is filled. Otherwise setting the first check marks would
        // already switch the choice to the ticked guides.
        connect(choice, &QButtonGroup::idToggled, this, &TFormCutOut::RefUseList);
        connect(Lb, &QListWidget::itemChanged, this, [this] {
            // Ticking an item chooses the ticked guides by itself. The button reports nothing if
            // it was already chosen, so the cuts are also renewed directly.
            choice->button(Ticked)->setChecked(true);
            RefUseList();
        });
        return box;
    }

    QGroupBox* FormatBox()
    {
        auto* box = new QGroupBox("输出", this);
        auto* rows = new TRows(box);
        rows->Add({CheckBox1 = Check(box, "CheckBox1", "同时输出 HTML 网页文件", true)});
        rows->Add({Radio(box, "RadioButton5", "PNG 格式 (支持透明)", true)});
        rows->Add({RadioButton6 = Radio(box, "RadioButton6", "JPG 格式 (不支持透明)")});
        rows->Add({}, "JPG 压缩质量:", {SpinEdit1 = Spin(box, "SpinEdit1", 1, 100, 95)});
        return box;
    }

    // Builds both lists of cuts anew from the choice and the check marks. The guides come sorted
    // within each direction, so the places stay ascending as SlicesOf needs them.
    void RefUseList()
    {
        const int chosen = choice->checkedId();
        PB->Rows = PB->Columns = {};
        for (int i = 0; i < int(guides.size()); ++i) {
            const bool horizontal = guides[i].Kind == 0;
            if (chosen == (horizontal ? Vertical : Horizontal))
                continue;
            TCuts& cuts = horizontal ? PB->Rows : PB->Columns;
            // Counted before the check mark is looked at: with one of three guides ticked, Counted
            // is 3 and At holds one place. The naming scheme thus does not change with the ticks.
            ++cuts.Counted;
            if (chosen != Ticked || Lb->item(i)->checkState() == Qt::Checked)
                cuts.At.push_back(guides[i].Pos);
        }
        PB->update();
    }

    // Empty when the user cancels.
    QString ChoosePath()
    {
        TFileDialog SDL(this, "另存为", {{"网页文件", {"html", "htm"}}}, QFileDialog::AcceptSave);
        SDL.setOption(QFileDialog::DontConfirmOverwrite); // the files go into a folder of this name
        SDL.SetFileName(WithExtension(document.Caption(), "html"));
        // Without a page the user names a folder, so the filter shows no files and no extension is
        // added to the name.
        if (!CheckBox1->isChecked()) {
            SDL.setNameFilter("文件夹 (*.)");
            SDL.setDefaultSuffix({});
            // The dialog would enter a folder that exists.
            SDL.selectFile(
                FreeFolder(SDL.directory().filePath(QFileInfo(document.Caption()).completeBaseName())));
        }
        return ShowDialog(SDL) == QDialog::Accepted ? SDL.FileName() : QString();
    }

    void Export(const QString& folder, const QString& page)
    {
        const bool jpeg = RadioButton6->isChecked();
        // The pictures are named after the folder, including a number it may have received: the
        // folder site(1) holds names that begin with "site(1)_".
        const QString name = QFileInfo(folder).fileName(), extension = jpeg ? ".jpg" : ".png";
        // JPEG has no alpha, so the picture is laid on its background once, before it is cut.
        const TBitmap picture = jpeg ? OnBackground(*document.qzImg) : WithAlpha(*document.qzImg);
        const TSliceRows slices = SlicesOf(picture, PB->Rows, PB->Columns, name, extension);
        bool written = false;
        for (const auto& row : slices)
            for (const TSlice& slice : row) {
                Stxt->setText("正在输出图片 " + slice.File + " ...");
                LetWindowsPaint();
                const QString path = folder + '/' + slice.File;
                // A slice that fails is reported and the others still follow. One written picture
                // is enough for the closing message and for opening the folder.
                if (SaveBmpTofile(PartOf(picture, slice.Box), path))
                    written = true;
                else
                    Fail("由于未知原因，保存图片到文件：\r\n" + path + "\r\n失败！");
            }
        Stxt->setText("就绪");
        QString result = "图片文件已保存到文件夹：" + folder;
        if (!page.isEmpty()) {
            // The page lists all slices, even one whose picture could not be written. A table
            // counts as one column only if no vertical guide counts, ticked or not.
            if (WriteResultFile(page, PageOf(slices, name + extension, PB->Columns.Counted == 0)))
                result += "\r\n\r\n网页文件已保存到：" + page;
            else
                Fail("由于未知原因，保存网页文件：\r\n" + page + "\r\n失败！");
        }
        if (written) {
            ShowMessage(this, result);
            OpenAddress(this, folder);
        }
    }

    bool SaveBmpTofile(const TBitmap& bmp, const QString& filename) const
    {
        const TBusyCursor busy;
        const int dpi = document.qzImg->PicDPI;
        const QByteArray file =
            RadioButton6->isChecked()
                ? WriteJpeg(bmp, {.Quality = SpinEdit1->Value(), .Dpi = dpi, .Subsampling = false})
                : WritePng(bmp, dpi);
        // An empty result means that the picture could not be encoded; no file is written then.
        return !file.isEmpty() && WriteResultFile(filename, file);
    }

    void Fail(const QString& text) { ShowError(this, text); }

    // A reference, so the document must outlive the dialog. N513Click keeps the dialog as a local
    // variable for the length of one call.
    TForm2& document;
    std::vector<TGuide> guides; // as Lb lists them
    TCutPreview* PB;
    QButtonGroup* choice;
    QListWidget* Lb;
    QCheckBox* CheckBox1;
    QRadioButton* RadioButton6;
    TSpinEdit* SpinEdit1;
    QLabel* Stxt;
};

// File > Slice along guides
void N513Click(TForm1& main)
{
    main.BeforeCommand();
    TForm2* const document = main.ActiveDocument();
    // Guides that exist may still all lie at the edge or outside. The dialog then opens with an
    // empty list, and accept refuses to cut.
    if (!document || document->qzImg->CKLines.empty())
        return;
    TFormCutOut dialog(*document);
    ShowDialog(dialog);
}

const TCommands commands{{"N513Click", N513Click}};
}
}
