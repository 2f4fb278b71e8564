/*
 * Shows the properties of the selected frame and writes edits back as they are made. UpdateInfo
 * carries values from the frame to the controls, and the signals of the controls carry them back,
 * mostly through Store, which marks the document as changed and redraws it and the strip. The
 * active document is looked up anew each time, so none is remembered here. Transparency takes
 * another path, through ChangeAnimation, because what the frames hide must be adjusted with it.
 */
#include "animator/frame_panel.h"

#include "animation/playing.h"
#include "animator/commands.h"
#include "animator/frame_strip.h"
#include "ui/dialog.h"

#include <QGridLayout>

namespace kvatmake
{
constexpr int OtherDisposal = 2; // the third item of Cb1

// The exchange writes the value and returns the old one. An equal value ends here, so when
// UpdateInfo ticks Ck1 and its signal comes back, the document does not count as changed.
template <class T> void TFramePanel::Store(T TAmnrcd::*field, T value)
{
    TForm2* const document = main.ActiveDocument();
    if (!document || std::exchange(document->Amn.Selected().*field, value) == value)
        return;
    document->docchanged = true;
    document->ShowBmp();
    strip.Refdraw();
}

TFramePanel::TFramePanel(TForm1& main, TFrameStrip& strip)
    : QWidget(&main), main(main), strip(strip), Edit1(NumberEdit(this, "Edit1", "0.5")),
      Cb1(List(this, "Cb1", {"保留前一帧", "擦除前一帧"}, 1)),
      Cb2(List(this, "Cb2", {"系统调色版", "灰度调色板", "优化调色板"}, palOptimized)),
      Ck1(Check(this, "Ck1", "进行扩散仿色")), Ck2(Check(this, "Ck2", "背景透明，透明色:", true)),
      PBColor1(Named(new TPBColor(this), "PBColor1")), SpinEdit1(Spin(this, "SpinEdit1", 0, 0, 0)),
      SpinEdit2(Spin(this, "SpinEdit2", 0, 0, 0))
{
    setObjectName("FramePanel");
    LayOut();
    connect(Edit1, &QLineEdit::editingFinished, this, [this] {
        Edit1Exit();
        UpdateInfo(); // the delay may have been cut
    });
    // While 0.5 is being typed, the text is first "0" and "0."; storing these would change the
    // delay halfway. They are stored when the editing ends.
    connect(Edit1, &QLineEdit::textChanged, this, [this](const QString& text) {
        if (text != "0" && text != "0.")
            Edit1Exit();
    });
    // The signal comes from a choice by the user, not from setCurrentIndex in UpdateInfo. The
    // third item stands for a value that the list cannot name, so choosing it leaves the frame as
    // it is.
    connect(Cb1, &QComboBox::activated, this, [this](int item) {
        if (item != OtherDisposal)
            Store(&TAmnrcd::nDisposal, item == 0 ? dmNone : dmBackground);
    });
    // The index is the enum value itself, so the order of the items must match TPaletteKind.
    connect(Cb2, &QComboBox::activated, this,
            [this](int item) { Store(&TAmnrcd::nPal, TPaletteKind(item)); });
    connect(Ck1, &QCheckBox::toggled, this, [this](bool on) { Store(&TAmnrcd::nKSFS, on); });
    connect(Ck2, &QCheckBox::toggled, this, [&main](bool on) {
        TForm2* const document = main.ActiveDocument();
        // UpdateInfo also toggles this box, and the comparison keeps that from becoming a change.
        if (document && document->Amn.Selected().nTransparent != on)
            ChangeAnimation(*document, [&](TAnimation& amn) {
                // At this point document->Amn is still the state before, which KeepHiding compares
                // with the changed amn.
                amn.Selected().nTransparent = on;
                KeepHiding(document->Amn, amn);
            });
    });
    for (const auto& [spin, field] :
         {std::pair(SpinEdit1, &TAmnrcd::nLeft), std::pair(SpinEdit2, &TAmnrcd::nTop)})
        connect(spin, &TSpinEdit::Changed, this, [this, spin, field] {
            // A field that is empty during typing stores nothing, so the frame does not jump to 0.
            if (!spin->Empty())
                Store(field, spin->Value());
        });
    connect(PBColor1, &TPBColor::Clicked, this, [&main] {
        ShowMessage(&main, "请用鼠标在画布中单击定义透明色。");
        if (TForm2* document = main.ActiveDocument())
            document->ArmColorPick();
    });
}

void TFramePanel::LayOut()
{
    PBColor1->setFixedSize(36, 18);
    PBColor1->setCursor(Qt::PointingHandCursor);
    // The edit claims no width of its own, so the lists determine that of the column.
    Edit1->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    auto* grid = new QGridLayout(this);
    grid->setContentsMargins(10, 6, 8, 4);
    grid->setVerticalSpacing(3);
    grid->setHorizontalSpacing(6);
    const auto row = [&](int line, const QString& caption, QWidget* control, QHBoxLayout* rest) {
        grid->addWidget(new QLabel(caption), line, 0);
        grid->addWidget(control, line, 1);
        grid->addLayout(rest, line, 2, Qt::AlignLeft);
    };
    row(0, "当前帧停留时间:", Edit1, InRow({new QLabel("秒（最小值为0.01秒）")}));
    row(1, "显示该帧时:", Cb1, InRow({Ck2, PBColor1}));
    row(2, "调色版:", Cb2, InRow({Ck1}));
    grid->addLayout(InRow({new QLabel("当前帧在画布中的位置:"), new QLabel("横坐标:"), SpinEdit1,
                           new QLabel("纵坐标:"), SpinEdit2, new QLabel("像素")}),
                    3, 0, 1, 3);
    for (QHBoxLayout* line : grid->findChildren<QHBoxLayout*>())
        line->setSpacing(6);
    grid->setColumnStretch(2, 1);
    setTabOrder(Cb1, Ck2);
}

void TFramePanel::Edit1Exit()
{
    // Text that gives no delay is not stored; when the editing ends, UpdateInfo puts the stored
    // delay back.
    if (const auto delay = DelayOf(Edit1->text()))
        Store(&TAmnrcd::nStop, *delay);
}

void TFramePanel::UpdateInfo()
{
    const TForm2* const document = main.ActiveDocument();
    setEnabled(document);
    if (!document)
        return;
    const TAmnrcd& frame = document->Amn.Selected();
    Edit1->setText(DelayText(frame.nStop));
    const int disposal = frame.nDisposal == dmNone ? 0 : frame.nDisposal == dmBackground ? 1 : OtherDisposal;
    // The third item exists just while a frame has another disposal. Removing it when it is
    // missing does nothing.
    Cb1->removeItem(OtherDisposal);
    if (disposal == OtherDisposal)
        Cb1->addItem("自定义");
    Cb1->setCurrentIndex(disposal);
    Cb2->setCurrentIndex(frame.nPal);
    Ck1->setChecked(frame.nKSFS);
    Ck2->setChecked(frame.nTransparent);
    PBColor1->SetSelColor(frame.KeyColor());
    SpinEdit1->SetValue(frame.nLeft);
    SpinEdit2->SetValue(frame.nTop);
}
}
