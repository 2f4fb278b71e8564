/*
 * Makes new frames in which a text enters and leaves the picture of the selected frame. TForm9
 * collects the settings, Checked validates them, and Draw renders the entrance and then the exit,
 * passing each frame to a callback. Both Preview and accept use Draw: one gathers a GIF for the
 * small preview, the other adds frames to the document. TForm10 shows the gathered GIF at full
 * size. TForm11 picks a layer style, whose path TForm9 keeps and puts into the look before
 * drawing.
 */
#include "animation/gif_files.h"
#include "animation/playing.h"
#include "animgen/generator.h"
#include "animgen/text_controls.h"
#include "animgen/text_motion.h"
#include "layerstyle/style_file.h"
#include "platform/settings.h"
#include "raster/fitted.h"
#include "ui/balloon_tip.h"
#include "ui/content_list.h"
#include "ui/file_dialog.h"

#include <QScreen>

namespace kvatmake
{
namespace
{
// The preview of a text animation at its full size.
class TForm10 : public QDialog
{
public:
    TForm10(QWidget* parent, const TGIFImage& gif) : QDialog(parent)
    {
        setObjectName("TForm10");
        setWindowTitle("预览动画");
        auto* const ScrollBox1 = Named(new QScrollArea(this), "ScrollBox1", "双击关闭预览");
        auto* const Image1 = new TAnimationPreview(this, "Image1", {gif.Width, gif.Height});
        Image1->Play(gif);
        ScrollBox1->setWidget(Image1);
        ScrollBox1->setAlignment(Qt::AlignCenter);
        setLayout(InRow({ScrollBox1}));
        layout()->setContentsMargins({});
        const QSize whole = Image1->size() + 2 * QSize(ScrollBox1->frameWidth(), ScrollBox1->frameWidth());
        // The lower limit is applied last and so wins over the limit of 90 percent of the screen.
        // A GIF of 400 by 300 still gets a window of 696 by 480.
        resize(whole.boundedTo(screen()->availableSize() * 0.9).expandedTo({696, 480}));
        move(screen()->geometry().center() - rect().center());
    }

private:
    void mouseDoubleClickEvent(QMouseEvent*) override { accept(); }
};

// The list of layer styles for a text, with a preview.
class TForm11 : public TDialog
{
public:
    TForm11(QWidget* parent, const TBitmap& picture, const QString& txt, const TTextLook& look)
        : TDialog(parent, "设置文字样式"), view(new TTextView(this, picture))
    {
        setObjectName("TForm11");
        // Only the font is passed on; the style is loaded by Apply, which replaces it whenever
        // another row is chosen.
        view->Text.SetText(txt, {look.Font});
        view->Text.Center();
        view->Text.qzImg->OnCallMessageBox = [this](const QString& text, int) { ShowError(this, text); };
        // Row 0 has an empty path and stands for no style, and the last row opens a file dialog.
        // Apply and LBClick rely on these two positions.
        Insert(0, "清除样式", {});
        for (const TContentFile& style : ListContent("LayerStyle", {"*.style"}, TContentOf::Program))
            Insert(LB->count(), style.Name(), style.Path);
        LB->addItem("从文件中载入样式...");
        // A style chosen earlier gets a row with its full path and is selected again. If its file
        // is gone, the list starts at no style.
        if (QFile::exists(look.StyleFile))
            AddFile(look.StyleFile);
        else
            LB->setCurrentRow(0);
        // Called by hand because the signal of the list is connected only further down; the rows
        // selected so far have not loaded anything.
        Apply();

        auto* const grid = new QGridLayout;
        grid->addWidget(Text(this, "Label1", "样式列表（单击应用样式）:"), 0, 0);
        grid->addWidget(LB, 1, 0);
        grid->addWidget(view, 0, 1, 2, 1);
        grid->setColumnStretch(1, 1);
        Body->addLayout(grid);
        LB->setFixedWidth(200);
        LB->setTextElideMode(Qt::ElideLeft);
        LB->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        LB->setFocus();
        resize(720, 460);
        connect(LB, &QListWidget::currentRowChanged, this, &TForm11::Apply);
        connect(LB, &QListWidget::itemClicked, this, &TForm11::LBClick);
    }

    QString StyleFile; // empty for none

private:
    QListWidget* const LB = Named(new QListWidget(this), "LB");
    TTextView* const view;

    void showEvent(QShowEvent* event) override
    {
        TDialog::showEvent(event);
        view->Center(0.5, 0.5);
    }

    void Insert(int row, const QString& caption, const QString& path)
    {
        LB->insertItem(row, caption);
        LB->item(row)->setData(Qt::UserRole, path);
    }

    void AddFile(const QString& path)
    {
        // Goes in just above the last row. With 5 rows the new one is inserted at 4; the count
        // becomes 6, and count - 2 selects row 4.
        Insert(LB->count() - 1, path, path);
        LB->setCurrentRow(LB->count() - 2);
    }

    void LBClick()
    {
        // Reacts to clicks and not to the change of row, so walking through the list with the keys
        // opens no file dialog.
        if (LB->currentRow() != LB->count() - 1)
            return;
        const QString path = ChooseFile(this, "打开", {{"Korvane图像处理系统 图层样式", {"style"}}});
        if (!path.isEmpty())
            AddFile(path);
    }

    void Apply()
    {
        const QString path = LB->currentItem()->data(Qt::UserRole).toString();
        // The last row carries no path and therefore ends here too: the style applied before stays
        // in the preview and in StyleFile.
        if (LB->currentRow() > 0 && !QFile::exists(path))
            return;
        StyleFile = path;
        // No style is loaded as a style file of its own, so it takes the place of the one applied
        // before. StyleFile stays empty in that case.
        LoadLayerStyle(*view->Text.qzImg, 1, path.isEmpty() ? NullStyle() : path);
        view->Compose();
    }
};

// The controls of the entrance or of the exit.
struct TSceneControls
{
    TSceneControls(QWidget* parent, bool exit)
        : exit(exit), on(Check(parent, exit ? "Ck2" : "Ck1", exit ? "退出场景" : "进入场景", !exit)),
          kinds(Named(new QListWidget(parent), exit ? "ListBox2" : "ListBox1")),
          count(Spin(parent, exit ? "SpinEdit2" : "SpinEdit1", 0, 0, 10)), column(new QVBoxLayout)
    {
        // Scene casts the row to TMotionKind, so these captions must keep the order of that enum.
        kinds->addItems({"左侧滚动", "右侧滚动", "顶部滚动", "底部滚动", "透明度渐变", "垂直合并", "水平合并",
                         "放大", "缩小"});
        kinds->setCurrentRow(0);
        kinds->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
        // Makes room for all rows without scrolling: 9 rows of 20 pixels and a frame of 1 need
        // 182.
        kinds->setFixedHeight(kinds->count() * kinds->sizeHintForRow(0) + 2 * kinds->frameWidth());
        // Choosing a motion or a number of frames also switches the scene on. The button is
        // captured itself, not through this, so the connection does not depend on the struct.
        const auto choose = [on = on] { on->setChecked(true); };
        QObject::connect(kinds, &QListWidget::itemClicked, on, choose);
        QObject::connect(count, &TSpinEdit::Changed, on, choose);
        column->addWidget(on);
        column->addWidget(kinds);
        column->addLayout(InRow({new QLabel("画面帧:"), count}));
    }

    TTextScene Scene() const
    {
        // A scene that is switched off is passed on with 0 frames, so Draw can treat both scenes
        // alike. Without a current row, the first motion is taken.
        return {TMotionKind(std::max(0, kinds->currentRow())), exit, on->isChecked() ? count->Value() : 0};
    }

    const bool exit;
    QCheckBox* const on;
    QListWidget* const kinds;
    TSpinEdit* const count;
    QVBoxLayout* const column;
};

// Lets a text enter and leave the picture of the selected frame, in new frames behind it.
class TForm9 : public TDialog
{
public:
    explicit TForm9(TForm2& document)
        : TDialog(&document.Main, "插入文字动画"), document(document),
          source(AsSeen(document.Amn, document.Amn.Selid))
    {
        setObjectName("TForm9");
        font->AddSmoothing("CheckBox2", "边缘平滑");
        font->Add(Button1);
        QPlainTextEdit* const Memo1 = font->AddMemo({});
        QPushButton* const BitBtn3 = Button(this, "BitBtn3", "开始预览");
        Buttons->insertWidget(0, BitBtn3);
        LayOut();
        Memo1->setFocus();
        // The mouse events of the text box arrive at its viewport; a release there closes the
        // balloon tip.
        Memo1->viewport()->installEventFilter(this);
        connect(Button1, &QPushButton::clicked, this, &TForm9::Button1Click);
        connect(BitBtn3, &QPushButton::clicked, this, &TForm9::Preview);
        connect(Image1, &TAnimationPreview::Clicked, this, &TForm9::Image1Click);
        connect(Memo1, &QPlainTextEdit::textChanged, this, CloseBalloonTip); // the tip covers the text
        connect(this, &QDialog::finished, this, CloseBalloonTip);
    }

    void accept() override
    {
        const auto run = Checked();
        const auto insert = [&](TAnimation& amn) {
            Draw(*run, [&](TBitmap frame, const TTextScene& scene, int k) {
                // The frame with k equal to scene.N is where the entrance has finished, so it gets
                // the hold time. With N = 10, k = 9 gets the delay and k = 10 the hold.
                AddMade(amn, source, Painted(std::move(frame)), k == scene.N ? run->hold : run->delay);
            });
        };
        // The callback dereferences run, so run must be tested first. If the settings are refused
        // or the change fails, the dialog stays open.
        if (run && ChangeAnimation(document, insert))
            TDialog::accept();
    }

private:
    // Holds just the look and the two delays. Draw reads the wording, the place and both scenes
    // from the controls, so it must run before these can change.
    struct TRun
    {
        TTextLook look;
        int delay, hold;
    };

    TForm2& document;
    const TSeen source;
    // The initialiser of Image1 below takes its size from here, so source and this reference have
    // to be declared before it.
    const TBitmap& tmpbmp = source.Picture.Colors;
    // The font group of this dialog has no style list, so its look comes without a style. Checked
    // and Button1Click add this path; empty means no style.
    QString styleFile;
    TFontGroup* const font = new TFontGroup(this, "文字内容", 28);
    QPushButton* const Button1 = Button(font, "Button1", "设置文字样式");
    TPlaceGroup* const place = new TPlaceGroup(this);
    QGroupBox* const effects = new QGroupBox("动画效果", this);
    const TSceneControls entrance{effects, false}, exit{effects, true};
    QLineEdit *Edit1, *Edit2;
    TAnimationPreview* const Image1 =
        new TAnimationPreview(effects, "Image1", Fitted(SizeOf(tmpbmp), {277, 97}));
    QGroupBox* const previewGroup = Framed("预览（鼠标点击可以按原尺寸预览动画）", Image1);

    void LayOut()
    {
        QHBoxLayout* const top = InRow({font, place});
        top->setStretchFactor(font, 1);
        auto* const right = new QVBoxLayout;
        auto* const rows = new TRows(effects, right);
        const QString unit = "秒 （最小值为0.01秒）";
        Edit1 = AddDelayRow(effects, *rows, unit);
        Edit2 = NumberEdit(effects, "Edit2", "2");
        Edit2->setFixedWidth(Edit1->maximumWidth());
        rows->Add("HoldLabel", "进入场景后显示:", {Edit2, new QLabel(unit)});
        right->addWidget(previewGroup, 1);
        previewGroup->layout()->setAlignment(Image1, Qt::AlignCenter);
        // A click inside the frame but beside the small picture counts as well: eventFilter passes
        // it to Image1Click.
        previewGroup->installEventFilter(this);
        Image1->Show(tmpbmp);
        auto* const columns = new QHBoxLayout(effects);
        columns->addLayout(entrance.column, 1);
        columns->addLayout(exit.column, 1);
        columns->addLayout(right, 2);
        Body->addLayout(top, 1);
        Body->addWidget(effects);
    }

    // Reads the settings. If one is missing or wrong, it tells the user and returns nothing.
    std::optional<TRun> Checked()
    {
        if (!entrance.on->isChecked() && !exit.on->isChecked()) {
            Refuse(entrance.on, "“进入场景”和“退出场景”选项至少要选中一个！");
            return {};
        }
        auto look = font->CheckedLook();
        // Each field is checked only if the one before was right, so the user gets one message at
        // a time. A value in hold therefore means that look and delay are valid too.
        const auto delay = look ? CheckedDelay(*Edit1) : std::nullopt;
        const auto hold = delay ? CheckedDelay(*Edit2) : std::nullopt;
        if (!hold)
            return {};
        look->StyleFile = styleFile;
        return TRun{*look, *delay, *hold};
    }

    void Draw(const TRun& run, const std::function<void(TBitmap frame, const TTextScene& scene, int k)>& take)
    {
        // Added as double, since two large counts such as 2000000000 each would overflow an int.
        // Negative counts are taken as 0.
        RequireRoom(std::max(0, entrance.Scene().N) + double(std::max(0, exit.Scene().N)), SizeOf(tmpbmp));
        const QString txt = font->Text();
        // Worked out once, so the entrance ends and the exit starts at the same spot.
        const TPoint rest = place->Place(MeasureText(txt, run.look.Font), SizeOf(tmpbmp));
        // The entrance must come first: the callbacks append the frames in the order in which they
        // are drawn.
        for (const TTextScene& scene : {entrance.Scene(), exit.Scene()})
            DrawTextScene(scene, tmpbmp, txt, run.look, rest, [&](TBitmap frame, int k) {
                take(std::move(frame), scene, k);
                // In an exit k counts down to 0, so the progress is turned round: with N = 10, k =
                // 3 means 7 frames of 10.
                document.Main.ShowProgress(scene.N, scene.Exit ? scene.N - k : k);
            });
    }

    // Of the clear pixels, those that the text has painted are visible.
    TShown Painted(TBitmap frame) const
    {
        // The clear mask is copied from the source for each frame; otherwise the places painted in
        // one frame would stay visible in the next.
        TShown picture{std::move(frame), source.Picture.Clear, source.Picture.Key};
        for (int y = 0; y < picture.Clear.Height(); ++y)
            for (int x = 0; x < picture.Clear.Width(); ++x)
                picture.Clear.Row(y)[x] &= picture.Colors.Color(x, y) == picture.Key;
        return picture;
    }

    // The loop starts with the bare picture and pauses where the text rests and where it has left.
    void Preview()
    {
        const auto run = Checked();
        if (!run)
            return;
        Perform(document.Main, "正在生成预览...", [&] {
            TGIFImage gif;
            AddPreviewGifFrame(gif, tmpbmp, run->delay);
            Draw(*run, [&](const TBitmap& frame, const TTextScene& scene, int k) {
                // The entrance pauses at k = N and the exit at k = 0, except for a fade, which
                // goes on with the normal delay. This differs from accept, where only k = N gets
                // the hold time.
                const bool holds = scene.Exit ? k == 0 && scene.Kind != mkFade : k == scene.N;
                AddPreviewGifFrame(gif, frame, holds ? run->hold : run->delay);
            });
            Image1->Play(std::move(gif));
        });
    }

    void Image1Click()
    {
        // The first click generates the preview and opens it; later clicks open the one that is
        // there, without drawing it again.
        if (Image1->Gif().Frames.empty())
            Preview();
        // Tested again because Preview may have refused the settings or failed, and then there is
        // nothing to show.
        if (Image1->Gif().Frames.empty())
            return;
        TForm10 window(this, Image1->Gif());
        ShowDialog(window);
    }

    void Button1Click()
    {
        CloseBalloonTip();
        if (font->Text().trimmed().isEmpty())
            return ShowError(this, "请首先输入文字！");
        auto look = font->CheckedLook();
        if (!look)
            return;
        // Tells the list which style is in use, so that it opens with that row selected.
        look->StyleFile = styleFile;
        std::optional<TForm11> list;
        // The list draws the text in its constructor, hence the Perform. The new style is kept
        // only if the list is accepted; cancelling leaves the old one.
        if (Perform(document.Main, Processing, [&] { list.emplace(this, tmpbmp, font->Text(), *look); }) &&
            ShowDialog(*list) == Accepted)
            styleFile = list->StyleFile;
    }

    // The hint appears at the first six activations.
    bool event(QEvent* event) override
    {
        if (event->type() == QEvent::WindowActivate) {
            if (const int shown = Setting("ToolTip", "TextLayer", 0); shown <= 5) {
                ShowBalloonTip(Button1, "提示信息", "点击此按钮可以设置文字样式效果。");
                FlashWindowFrame(Button1);
                SetSetting("ToolTip", "TextLayer", shown + 1);
            }
        } else if (event->type() == QEvent::MouseButtonPress) {
            CloseBalloonTip();
        }
        return TDialog::event(event);
    }

    // Watches the text box and the frame of the preview. A release in either closes the tip, but
    // only the frame opens the preview.
    bool eventFilter(QObject* watched, QEvent* event) override
    {
        if (event->type() == QEvent::MouseButtonRelease) {
            CloseBalloonTip();
            if (watched == previewGroup)
                Image1Click();
        }
        return TDialog::eventFilter(watched, event);
    }
};

// Animation effects > Insert a text animation
void T2Click(TForm2& document)
{
    TForm9 dialog(document);
    ShowDialog(dialog);
}

const TCommands commands{{"T2Click", OnDocument(T2Click)}};
}
}
