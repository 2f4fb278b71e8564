/*
 * Lets the user choose a GIF and lay it over a range of frames of the open animation. The list is
 * filled with the GIFs found under gifs, followed by an entry that opens a file dialog, and files
 * chosen there are appended behind it. Making a row current loads its file into the preview, and
 * accept takes the overlay from that preview instead of reading the file again. Range, place and
 * the answer about extending then go to LayOverlay inside ChangeAnimation.
 */
#include "animgen/generator.h"
#include "animgen/overlay.h"
#include "codecs/pictures.h"
#include "ui/content_list.h"
#include "ui/file_dialog.h"

namespace kvatmake
{
namespace
{
// A list of overlay animations with a preview, the frames that get one, and its place on them.
class TForm8 : public TDialog
{
public:
    explicit TForm8(TForm2& document);
    void accept() override;

private:
    QGroupBox* MakeOverlayGroup();
    QGroupBox* MakePlaceGroup();
    void AddEntry(const QString& caption, const QString& path);
    void ShowEntry(const QListWidgetItem* entry);
    void ChooseOverlay();
    TOverlayPlace Place() const;

    TForm2& document;
    QListWidget* const ListBox1 = Named(new QListWidget(this), "ListBox1");
    // Recognised by its pointer, because its row is not fixed: it follows the GIFs found at the
    // start, and files chosen later are added below it.
    QListWidgetItem* const otherfile = new QListWidgetItem("载入其它文件中的动画...");
    TAnimationPreview* const Image1 = new TAnimationPreview(this, "Image1", {201, 153});
    QPushButton* const Button1 = Button(this, "Button1", "载入其它文件中的动画(&L)...");
    TFrameRangeBox* const range = new TFrameRangeBox(this, document.Amn, true);
    QButtonGroup* placekind;
    QComboBox* Cb1;
    TSpinEdit *SpinEdit3, *SpinEdit4;
};

TForm8::TForm8(TForm2& document) : TDialog(&document.Main, "动画合成"), document(document)
{
    setObjectName("TForm8");
    Body->addWidget(MakeOverlayGroup(), 1);
    Body->addWidget(range);
    Body->addWidget(MakePlaceGroup());
    InTabOrder({SpinEdit4, Ok, Cancel});
    InTabOrder({ListBox1, Button1, range->findChild<QRadioButton*>()});

    connect(Button1, &QPushButton::clicked, this, &TForm8::ChooseOverlay);
    // Connected before the list is filled, so that setCurrentRow(0) below already loads and plays
    // the first entry.
    connect(ListBox1, &QListWidget::currentItemChanged, this, &TForm8::ShowEntry);
    // A click is handled apart from the change of row: clicking this entry again must open the
    // file dialog again, and passing over it with the arrow keys must not.
    connect(ListBox1, &QListWidget::itemClicked, this, [this](const QListWidgetItem* entry) {
        if (entry == otherfile)
            ChooseOverlay();
    });
    for (const TContentFile& file : ListContent("gifs", {"*.gif"}, TContentOf::Program))
        AddEntry(file.Name(), file.Path);
    ListBox1->addItem(otherfile);
    ListBox1->setCurrentRow(0);
    // Without any GIF in the list, the entry for other files is row 0. ShowEntry ignores it, so
    // the file is asked for at once.
    if (ListBox1->currentItem() == otherfile)
        ChooseOverlay();
}

QGroupBox* TForm8::MakeOverlayGroup()
{
    auto* group = new QGroupBox("要合成的动画", this);
    auto* grid = new QGridLayout(group);
    grid->addWidget(ListBox1, 0, 0, 3, 1);
    grid->addWidget(Image1, 0, 1);
    grid->addWidget(Button1, 1, 1);
    grid->setRowStretch(2, 1);
    Image1->SetGround(QColor(0x2F, 0x40, 0x58)); // snow and sparkles are white
    return group;
}

QGroupBox* TForm8::MakePlaceGroup()
{
    auto* group = new QGroupBox("动画合成位置", this);
    QRadioButton* const Rb1 = Radio(group, "Rb1", "拉伸");
    QRadioButton* const Rb4 = Radio(group, "Rb4", "等比例缩放");
    QRadioButton* const Rb2 = Radio(group, "Rb2", "位置排列:");
    Cb1 =
        List(group, "Cb1", {"居中", "左上角", "左边", "左下角", "底部", "右下角", "右边", "右上角", "顶部"});
    QRadioButton* const Rb3 = Radio(group, "Rb3", "自定义位置: X:");
    SpinEdit3 = Spin(group, "SpinEdit3", 0, 0, 0);
    SpinEdit4 = Spin(group, "SpinEdit4", 0, 0, 0);
    // Place casts the checked id to TOverlayPlace::Kind, so the buttons are listed in the order of
    // that enum: Rb4 comes second, as Fitted.
    placekind = Grouped({Rb1, Rb4, Rb2, Rb3}, TOverlayPlace::Stretched);
    auto* rows = new TRows(group);
    rows->Add({Rb1, Rb4, Rb2, Cb1});
    rows->Add({Rb3, SpinEdit3, Text(group, "LabelY", "Y:"), SpinEdit4});
    connect(Cb1, &QComboBox::activated, Rb2, &QRadioButton::click);
    for (TSpinEdit* edit : {SpinEdit3, SpinEdit4})
        connect(edit, &TSpinEdit::Changed, Rb3, &QRadioButton::click);
    return group;
}

void TForm8::AddEntry(const QString& caption, const QString& path)
{
    (new QListWidgetItem(caption, ListBox1))->setData(Qt::UserRole, path);
}

void TForm8::ShowEntry(const QListWidgetItem* entry)
{
    if (!entry || entry == otherfile)
        return;
    const QString path = entry->data(Qt::UserRole).toString();
    TGIFImage overlay;
    // A file that cannot be read leaves an empty image. Playing that replaces the previous
    // overlay, so accept refuses instead of using a GIF that is no longer the current one.
    Perform(document.Main, "正在载入动画...", [&] { overlay = ReadGifFile(path).value_or(TGIFImage()); });
    Image1->Play(std::move(overlay));
    Image1->setToolTip(path);
}

void TForm8::ChooseOverlay()
{
    const QString path = ChooseFile(this, "打开", {{"GIF 动画", {"gif"}}});
    if (path.isEmpty())
        return;
    AddEntry(path, path);
    // The new entry is the last row. Making it current calls ShowEntry, which loads it.
    ListBox1->setCurrentRow(ListBox1->count() - 1);
}

TOverlayPlace TForm8::Place() const
{
    return {decltype(TOverlayPlace::Kind)(placekind->checkedId()),
            Cb1->currentIndex(),
            {SpinEdit3->Value(), SpinEdit4->Value()}};
}

void TForm8::accept()
{
    const TGIFImage& overlay = Image1->Gif();
    if (overlay.Frames.empty())
        return ShowError(this, "载入动画失败！");
    TOverlaying how{range->First(), range->Last(), Place()};
    // The question comes last in the condition, so it is asked only when the answer matters. With
    // 150 hundredths of animation and 200 of overlay it appears; with a single frame it does not,
    // as that frame waits anyway.
    how.Extend =
        document.Amn.FrameCnt() > 1 && GetOldGifTime(document.Amn) < GetGifTimeCount(overlay) &&
        Confirms(this,
                 "原始动画的总时长不如要合成的动画的时间长，您是否要延长原始动画中的最后一帧的显示时长？");
    if (ChangeAnimation(document,
                        [&](TAnimation& amn) { LayOverlay(amn, overlay, how, document.Main.Work()); }))
        TDialog::accept();
}

// Animation effects > Compose with an animation
void ComposeAnimationClick(TForm2& document)
{
    TForm8 dialog(document);
    ShowDialog(dialog);
}

const TCommands commands{{"ComposeAnimationClick", OnDocument(ComposeAnimationClick)}};
}
}
