/*
 * Writes a text, with an optional layer style, onto the listed pictures and shows a preview of it.
 * One small image, qzImg, serves both uses: Render draws the text into its layer 1, ShowPreview
 * centres that layer over a plain ground, and AddText copies it into the picture being worked on.
 * RefTextEff joins Render and ShowPreview after a change of text, font, style or position. Since
 * the layer is shared, the preview after a batch shows the text last drawn for a file.
 */
#include "batch/batch_dialog.h"
#include "batch/placeholders.h"
#include "layerstyle/layer_style.h"
#include "layerstyle/style_file.h"
#include "platform/memory.h"
#include "text3d/text_layers.h"
#include "ui/ask_text.h"
#include "ui/balloon_tip.h"
#include "ui/color_swatch.h"
#include "ui/content_list.h"
#include "ui/font_dialog.h"
#include "ui/formatted_text.h"
#include "ui/opening_tip.h"
#include "ui/web.h"

#include <QMenu>
#include <QPlainTextEdit>
#include <QTimer>

namespace kvimage
{
namespace
{
// Also the mark for "nothing typed yet": ClearPrompt compares the whole box with it, so the box
// must be filled with exactly this text.
const QString Prompt = "在此输入要添加的文字内容。";

// The size of the text, including what its style draws to the right of it and below it.
TSize BlockOf(const TqzLayer& text)
{
    // The effects overlap, so the largest reach counts and not their sum: a frame of 3 + 2 and a
    // glow of 8 add 8 to each side length.
    TPoint reach;
    const auto include = [&](bool on, int size, int x = 0, int y = 0) {
        if (on)
            reach = {std::max(reach.x, size + x), std::max(reach.y, size + y)};
    };
    if (const auto& shadow = text.nProjectionset; text.nProjection)
        reach = {shadow.nSize + shadow.nLx, shadow.nSize + shadow.nLy};
    include(text.nDrawFrame, text.nDrawFrameSet.nSize + text.nDrawFrameSet.nExtend);
    include(text.nOutLight, text.nOutLightSet.nSize);
    const auto& bevel = text.nInnerBevelSet;
    // An inner bevel counts only with nStyle 1. A size of 4 with offsets 2 and -1 reaches 6 to the
    // right and 3 down.
    include(text.nOutBevel || (text.nInnerBevel && bevel.nStyle == 1), bevel.nSize, bevel.nLx1, bevel.nLy1);
    return {text.Width() + reach.x, text.Height() + reach.y};
}

// Writes a text onto the listed files. It may have a layer style, and placeholders that differ for each file.
class TForm102 : public TBatchDialog
{
public:
    explicit TForm102(TForm1& main)
        : TBatchDialog(main, {.Name = "TForm102",
                              .Caption = "批量添加文字",
                              .Files = "要添加文字的图片文件列表:",
                              .Start = "开始添加文字(&B)"})
    {
        QPushButton* const Button2 = Button(this, "Button2", "设置文字字体(&F)...");
        Memo1->setFixedHeight(56);
        Memo1->setTabChangesFocus(true);
        // The filter sees the box gain and lose the focus, which is when the prompt goes and comes
        // back.
        Memo1->installEventFilter(this);
        LV->setMaximumHeight(150);
        Rows->Add("Label2", "要添加的文字:", {Label10, Label9});
        Body->addWidget(Memo1);
        auto* const rows = new TRows(this, Body);
        rows->Add({Button2, new QLabel("文字位置:"), Cb2, new QLabel("文字效果:"), Cb1});
        rows->Add({opacity[0], opacity[1], opacity[2], new QLabel("    文字距离图像边的最小距离:"), SpinEdit2,
                   new QLabel("像素")});
        rows->Add({CheckBox1, SpinEdit3});
        Body->addWidget(preview);
        preview->setAlignment(Qt::AlignCenter);
        preview->setFrameShape(QFrame::StyledPanel);

        // The entry without effects carries a style too, so Render loads the current entry's data
        // without a special case. The list is filled before its signal is connected; otherwise the
        // first entry would start a drawing before the text layer exists.
        Cb1->addItem("不使用任何效果", NullStyle());
        for (const TContentFile& style : ListContent("LayerStyle", {"*.style"}))
            Cb1->addItem(style.Title(), style.Path);
        // The ground has the window's own colour, so the preview blends into the dialog. It
        // becomes layer 0 and the text layer 1, the index on which TextLayer and Render rely.
        TBitmap ground(581, 101);
        ground.FillColor(ColorOf(palette().color(QPalette::Window)));
        RequireMemory(qzImg->AssignBitmap(ground) &&
                      CreateTextLayer(*qzImg, 0, 0, PlainText("文字效果预览", fnt)));
        ShowPreview();

        connect(Button2, &QPushButton::clicked, this, [this] {
            CloseBalloonTip();
            if (ChooseFont(this, fnt))
                RefTextEff();
        });
        connect(Cb1, &QComboBox::currentIndexChanged, this, &TForm102::RefTextEff);
        connect(Cb2, &QComboBox::currentIndexChanged, this, &TForm102::RefTextEff);
        connect(SpinEdit1, &TSpinEdit::Changed, this, [this] {
            // While the number is being retyped the box can be empty, and then the old preview
            // stays. A new opacity needs no new drawing of the text, so ShowPreview is enough.
            if (!SpinEdit1->Empty())
                ShowPreview();
        });
        // The menu is built once, when this connection is made, and shown again at each click.
        connect(Label10, &QLabel::linkActivated, this, [this, menu = PlaceholderMenu()] {
            menu->popup(Label10->mapToGlobal(QPoint(0, Label10->height())));
        });
        connect(Label9, &QLabel::linkActivated, this,
                [this] { OpenWebPage(this, "/kvimage/help/batchtext.html"); });
        connect(&Timer1, &QTimer::timeout, this, &TForm102::Blink);
        // The label was created empty, so this call gives it its text before the first tick of the
        // timer.
        Blink();
        Timer1.start(600);
        ShowTipOnOpening("BatchText", Button2,
                         "1、点击“设置文字字体”按钮可以设置文字的字体名称、大小、颜色等；\r\n\r\n2、在右边的“"
                         "文字效果”列表中可以选择文字特效。");
    }

private:
    TqzLayer& TextLayer() const { return qzImg->Layers[1]; }

    void Blink()
    {
        Label9->setText(QString("<a href=\"help\" style=\"color:%1\">如何为不同的图片添加不同的文字</a>")
                            .arg(blinks % 2 ? "red" : "blue"));
        // The call from the constructor and 18 ticks of 600 ms make 19 calls, about 11 seconds.
        // The first call paints the link blue, and so does the last, which finds blinks at 18.
        if (++blinks > 18)
            Timer1.stop();
    }

    QMenu* PlaceholderMenu()
    {
        auto* const menu = Named(new QMenu(this), "PopupMenu1");
        const auto add = [this](QMenu* into, std::initializer_list<std::pair<const char*, QString>> items) {
            // Each action keeps its own copy of the name, because the list of items is gone when
            // the menu is used.
            for (const auto& [caption, name] : items)
                into->addAction(caption, this, [this, name = name] { Insert(name); });
        };
        add(menu, {{"序号", "序号"}});
        menu->addAction("固定长度的序号", this, [this] {
            // An answer of 4 inserts %长序号4%; a cancelled question inserts nothing.
            if (const std::optional<QString> length = AskText(this, "请输入序号长度", "长度范围:2-20  ", "2"))
                Insert("长序号" + *length);
        });
        add(menu, {{"文件名", "文件名"},
                   {"含扩展名的文件名", "长文件名"},
                   {"中文时间(x时x分x秒)", "时间"},
                   {"符号时间(x:x:x)", "time"},
                   {"中文日期(x年x月x日)", "日期"},
                   {"符号日期(x-x-x)", "date"},
                   {"中文长时间(xx时xx分xx秒)", "长时间"},
                   {"符号长时间(xx:xx:xx)", "longtime"},
                   {"中文长日期(xxxx年xx月xx日)", "长日期"},
                   {"符号长日期(xxxx-xx-xx)", "longdate"},
                   {"文件修改时间(中文)", "文件修改时间"},
                   {"文件修改时间(符号)", "filedatetime"},
                   {"图片宽度", "宽度"},
                   {"图片高度", "高度"}});
        add(menu->addMenu("照片拍摄时间"), {{"中文日期(xxxx年x月x日)", "EXIF日期"},
                                            {"符号日期(xxxx-x-x)", "EXIFDate"},
                                            {"中文长日期(xxxx年xx月xx日)", "EXIF长日期"},
                                            {"符号长日期(xxxx-xx-xx)", "EXIFLongDate"},
                                            {"中文时间(x时x分x秒)", "EXIF时间"},
                                            {"符号时间(x:x:x)", "EXIFTime"},
                                            {"符号长时间(xx:xx:xx)", "EXIFLongTime"}});
        return menu;
    }

    void Insert(const QString& placeholder)
    {
        // The prompt has to go first, or the placeholder would land inside it and the mixture
        // would count as typed text.
        ClearPrompt();
        Memo1->insertPlainText('%' + placeholder + '%');
        Memo1->setFocus();
        RefTextEff();
    }

    void ClearPrompt()
    {
        if (Memo1->toPlainText() == Prompt)
            Memo1->clear();
    }

    bool eventFilter(QObject* watched, QEvent* event) override
    {
        // The preview follows typed text when the box loses the focus, not at each key. The event
        // still goes on to the base class, so the box handles its focus as usual.
        if (watched == Memo1 && event->type() == QEvent::FocusIn) {
            ClearPrompt();
        } else if (watched == Memo1 && event->type() == QEvent::FocusOut) {
            if (Memo1->toPlainText().isEmpty())
                Memo1->setPlainText(Prompt);
            RefTextEff();
        }
        return TBatchDialog::eventFilter(watched, event);
    }

    // Draws a text as the controls say. At the left and the right edge it runs down.
    bool Render(const QString& text)
    {
        // Positions 3 and 7 are the left and the right edge in PositionNames.
        const bool down = Cb2->currentIndex() == 3 || Cb2->currentIndex() == 7;
        TextLayer().nFont = PlainText(text, fnt, down ? tsColumns : tsLines);
        // The layer is redrawn from its font record before the style is applied, since the effects
        // depend on the shape of the new text. A failure here leaves the style and the opacity as
        // they were.
        if (!ReDrawTextLayer(*qzImg, 1))
            return false;
        LoadLayerStyle(*qzImg, 1, Cb1->currentData().toString());
        // Set after the style is loaded, so that the opacity box has the last word on this field,
        // and before RefLayerStyle draws the effects.
        TextLayer().Transparency = SpinEdit1->Value() / 100.0;
        return RefLayerStyle(*qzImg, 1);
    }

    void RefTextEff()
    {
        const TBusyCursor busy;
        Render(Memo1->toPlainText());
        // Asked after Render, which has just loaded the chosen style into the layer. The caption,
        // the number and the per cent sign are switched together.
        for (QWidget* const part : opacity)
            part->setEnabled(!TextLayer().nNotStyleTm);
        ShowPreview();
    }

    void ShowPreview()
    {
        TqzLayer& text = TextLayer();
        text.Transparency = SpinEdit1->Value() / 100.0;
        // On the ground of 581 pixels a text 181 wide starts at 200; a wider one gets a negative
        // start and is cut on both sides. A text in columns starts at the top, so its beginning
        // shows even when it is taller than the ground.
        text.lx = (qzImg->PicWidth - text.Width()) / 2;
        text.ly = text.nFont.nStyle == tsColumns ? 0 : (qzImg->PicHeight - text.Height()) / 2;
        qzImg->UpdateShowBmp();
        // The copy gives the pixmap pixels of its own, apart from ShowBmp, which the next update
        // changes.
        preview->setPixmap(QPixmap::fromImage(qzImg->ShowBmp.View().copy()));
    }

    bool AddText(TqzImageVcl& img, const TBatchRow& row)
    {
        // The text is drawn anew for each file, because the placeholders depend on the row's
        // number, its path and the size of the picture.
        if (!Render(GetRealTxt(Memo1->toPlainText(), row.Number, row.Source, img.PicWidth, img.PicHeight)))
            return false;
        // Appends a copy of the preview's layer above the photo. The position set below belongs to
        // the copy.
        TqzLayer& text = img.Layers[img.LayerCount++] = TextLayer();
        // The block includes the effects, so a shadow also keeps its distance from the edge. A
        // text 200 wide whose effects reach 10 further, at the right of a picture 1000 wide with
        // distance 10, starts at 780.
        const TPoint place =
            PlaceAt(Cb2->currentIndex(), {img.PicWidth, img.PicHeight}, BlockOf(text), SpinEdit2->Value());
        text.lx = place.x;
        text.ly = place.y;
        return true;
    }

    void Start() override
    {
        // Read once before the run, so all results of a batch share the same quality.
        const TJpegOptions options{.Quality = SpinEdit3->Value(), .Subsampling = !CheckBox1->isChecked()};
        const auto work = [&](const TBatchRow& row) {
            return DrawOnSource(row, options, [&](TqzImageVcl& img) { return AddText(img, row); });
        };
        Run({.Folder = "加入文字后的图像", .Work = work},
            "文字已添加完成，添加文字后的图像存放在源文件所在文件夹下的“加入文字后的图像”文件夹下。");
        ShowPreview();
    }

    TFont fnt{.Size = 18};
    // A plain background and the text.
    const std::unique_ptr<TqzImageVcl> qzImg = std::make_unique<TqzImageVcl>();
    QPlainTextEdit* const Memo1 = Named(new QPlainTextEdit(Prompt, this), "Memo1");
    QLabel* const Label10 =
        Formatted(this, "Label10", "<a href=\"menu\" style=\"color:red\"><b>插入个性文字</b></a>");
    QLabel* const Label9 = Formatted(this, "Label9", {});
    // Position 6 is the bottom right corner.
    QComboBox* const Cb2 = List(this, "Cb2", PositionNames(), 6);
    QComboBox* const Cb1 = List(this, "Cb1", {});
    TSpinEdit* const SpinEdit1 = Spin(this, "SpinEdit1", 1, 100, 100);
    // Must stay below SpinEdit1: members are initialised in the order of their declaration, and
    // this array takes that pointer.
    const std::array<QWidget*, 3> opacity{new QLabel("不透明度:"), SpinEdit1, new QLabel("%")};
    TSpinEdit* const SpinEdit2 = Spin(this, "SpinEdit2", -1000, 1000, 10);
    QCheckBox* const CheckBox1 = SharpJpegBox(true, "生成边缘较清晰的高质量 JPEG 图像，JPEG图像压缩质量:");
    TSpinEdit* const SpinEdit3 = Spin(this, "SpinEdit3", 1, 100, 90);
    QLabel* const preview = Text(this, "qzImg", {});
    QTimer Timer1;
    int blinks = 0;
};

// File > Batch > Add text
const TCommands commands{{"N424Click", OpenBatchDialog<TForm102>}};
}
}
