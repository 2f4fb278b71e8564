/*
 * Runs the collage dialog: the settings in the window become a TCollage, and as many new documents
 * are filled as the file list needs. Start takes the list and the settings once, OpenPages makes
 * the documents page by page, and FillCollagePage reports the files back through a callback. The
 * counter in that callback both moves the progress bar and marks where the next page begins. Files
 * that could not be placed are collected for the end message.
 */
#include "batch/batch_dialog.h"
#include "batch/collage.h"
#include "docwindow/document_window.h"
#include "filecmd/documents.h"
#include "ui/font_dialog.h"
#include "ui/formatted_text.h"

namespace kvimage
{
namespace
{
// Lays the listed files out as a grid or as thumbnail pages, which open as new documents.
class TForm104 : public TBatchDialog
{
public:
    // The controls are members with initialisers, so they exist before this body puts them into
    // rows, although they are declared at the end of the class.
    explicit TForm104(TForm1& main)
        : TBatchDialog(main, {.Name = "TForm104",
                              .Caption = "制作图像拼贴",
                              .Files = "要制作拼贴的图片文件列表:",
                              .Start = "开始制作(&B)",
                              .StartIsButton2 = true,
                              .AllTypes = true})
    {
        // The base class has already made this button. It is looked up by its object name, and a
        // different name there would give null here.
        findChild<QPushButton*>("Button4")->setText("清空文件(&C)");
        AddListButton("Button7", "上移文件(&U)", [this] { MoveFile(-1); });
        AddListButton("Button8", "下移文件(&D)", [this] { MoveFile(1); });
        QPushButton* const Button6 = Button(this, "Button6", "设置文件名字体");
        connect(Button6, &QPushButton::clicked, this, [this] { ChooseFont(this, fnt); });
        Rows->Add(Formatted(this, "Label2", "<font color=\"red\">拼贴类型：</font>"),
                  {Rb1, Radio(this, "Rb2", "缩略图页", true), CheckBox2});
        Rows->Add({}, {}, {Ck, CheckBox1, Button6});
        Rows->Add("Label3", "缩略图边长:",
                  {SpinEdit1, new QLabel("像素    缩略图间距:"), SpinEdit4,
                   new QLabel("像素    文字与图间距:"), SpinEdit5, new QLabel("像素")});
        Rows->Add("Label4", "每行数量:", {SpinEdit2, new QLabel("    每幅大图缩略图最大行数:"), SpinEdit3});
    }

private:
    void MoveFile(int step)
    {
        if (LV->selectedItems().isEmpty())
            ShowError(this, "请首先选中要上移的文件。");
        LV->MoveSelected(step);
    }

    // A list that does not fill one page makes it shorter.
    TCollage Settings(int files) const
    {
        // At least 1 by the range of its spin box, so the division below never meets a zero. It
        // rounds up: 12 files in 5 columns need (12 + 4) / 5 = 3 rows. With 30 files the limit of
        // 5 rows applies, and the second page has the same height although it holds 5 files.
        const int columns = SpinEdit2->Value();
        return {.Kind = Rb1->isChecked()         ? TCollage::Grid
                        : CheckBox2->isChecked() ? TCollage::OwnLayers
                                                 : TCollage::OneLayer,
                .Side = SpinEdit1->Value(),
                .Columns = columns,
                .Rows = std::min((files + columns - 1) / columns, SpinEdit3->Value()),
                .Gap = SpinEdit4->Value(),
                .CaptionGap = SpinEdit5->Value(),
                .Captions = Ck->isChecked(),
                .Extensions = CheckBox1->isChecked(),
                .Font = fnt,
                .Work = work};
    }

    bool OpenPages(const TCollage& collage, const QStringList& files, QStringList& failed)
    {
        const TBusyCursor busy;
        int done = 0;
        // Shared by all pages: `done` counts the files handled so far, failed ones included.
        const auto placed = [&](const QString& file, bool stands) {
            if (!stands)
                failed << file;
            ShowProgress(PB, int(files.size()), ++done);
        };
        // `mid` copies the files of this page before `placed` moves `done` on. A page that is
        // refused for its size moves nothing, so the loop has to be left then or it would not end.
        // Pages made earlier stay open.
        while (done < files.size()) {
            TForm2* const document = MakeDocument(Main, [&](TForm2& page) {
                page.SetUnnamed(UnnamedCaption(page));
                return FillCollagePage(*page.qzImg, collage, files.mid(done, collage.Columns * collage.Rows),
                                       placed);
            });
            if (!document)
                return false;
            // The page has not been saved to a file yet.
            document->docchanged = true;
        }
        return true;
    }

    void Start() override
    {
        const QStringList files = LV->Files();
        if (files.isEmpty())
            return;
        // Worked out once, so all the pages share one layout.
        const TCollage collage = Settings(int(files.size()));
        QStringList failed;
        if (!OpenPages(collage, files, failed)) {
            ShowError(this, "无法生成这样大小的拼贴图，请调整缩略图的边长、数量和间距。");
            // The dialog stays open, so that the sizes can be changed and the start repeated.
            return PB->setValue(0);
        }
        const QString advice = "如果您想让缩略图更漂亮一些，您可以通过菜单菜单命令：“图层”——“图层样式”添加一"
                               "些图层样式，比如添加“投影”样式。";
        // Indexed by the kind, in the order of TCollage::TKind; a grid has no text of its own.
        const QStringList messages{
            {},
            "缩略图页已生成，" + advice,
            "缩略图页已生成，每个缩略图、文字都单独占用一个图层，文字内容可以任意修改。\r\n" + advice};
        Report(messages[collage.Kind], failed);
        // Not accept(), which the base class overrides to call Start() again.
        done(Accepted);
    }

    // Above size 11, so captions on a single layer are at first drawn enlarged and then reduced.
    TFont fnt{.Size = 12};
    QRadioButton* const Rb1 = Radio(this, "Rb1", "图片网格版式");
    QCheckBox* const CheckBox2 = Check(this, "CheckBox2", "每幅缩略图单独占用一个图层", true);
    QCheckBox* const Ck = Check(this, "Ck", "在缩略图页中显示文件名", true);
    QCheckBox* const CheckBox1 = Check(this, "CheckBox1", "显示文件扩展名(比如.jpg等)");
    TSpinEdit* const SpinEdit1 = Spin(this, "SpinEdit1", 1, 1000, 160);
    TSpinEdit* const SpinEdit2 = Spin(this, "SpinEdit2", 1, 1000, 5);
    TSpinEdit* const SpinEdit3 = Spin(this, "SpinEdit3", 1, 1000, 5);
    // Negative gaps let cells overlap. FillCollagePage refuses a page that shrinks to nothing.
    TSpinEdit* const SpinEdit4 = Spin(this, "SpinEdit4", -1000, 1000, 20);
    TSpinEdit* const SpinEdit5 = Spin(this, "SpinEdit5", -1000, 1000, 16);
    const TWork work = AddRowProgress();
};

// File > Batch > Make a collage
const TCommands commands{{"N426Click", OpenBatchDialog<TForm104>}};
}
}
