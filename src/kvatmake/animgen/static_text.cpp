/*
 * Burns a styled text into frames of a range, after showing it on the selected frame, where it can
 * be dragged with the mouse. A change of font or wording runs RefTextEff, which redraws the text
 * and then calls PlaceText; a change of place runs PlaceText alone. Dragging goes through the
 * place group too, so its fields and the preview stay in step. On accept, Burn builds its own text
 * object at the previewed position and writes the composed frames inside ChangeAnimation.
 */
#include "animation/playing.h"
#include "animgen/generator.h"
#include "animgen/text_controls.h"

#include <QScopedValueRollback>

namespace kvatmake
{
namespace
{
// This is real text in the box, not a placeholder, so the preview has something to draw from the
// start. eventFilter recognises it by comparing the wording.
const QString Prompt = QStringLiteral("在此输入文字内容");

// A frame as the text finds it. Soft edges and shadows are blended with white where the frame is clear.
TShown PlayedOnWhite(TPlayer& player, const TAnimation& amn, int index)
{
    TShown picture = player.Play(amn, index);
    PaintClear(picture, clWhite);
    return picture;
}

// Places a styled text on the selected frame and burns it into a range of frames.
class TForm16 : public TDialog
{
public:
    TForm16(TForm2& document, const TBitmap& shown)
        : TDialog(&document.Main, "合成静态文字"), document(document), view(new TTextView(this, shown))
    {
        setObjectName("TForm16");
        font->AddStyleList();
        Memo1 = font->AddMemo(Prompt);
        LayOut();
        Memo1->installEventFilter(this);
        font->findChild<QComboBox*>("Cb1")->setFocus(); // focus in the text box clears the prompt
        // A scrolling view receives its mouse events at the viewport, so the filter for dragging
        // has to sit there.
        view->viewport()->installEventFilter(this);
        view->viewport()->setCursor(Qt::SizeAllCursor);
        connect(font, &TFontGroup::Changed, this, &TForm16::RefTextEff);
        connect(place, &TPlaceGroup::Changed, this, &TForm16::PlaceText);
        connect(SpinEdit5, &TSpinEdit::Changed, this, [this] { CheckBox1->setChecked(true); });
        // The signals report changes only, so the first drawing is started by hand.
        RefTextEff();
    }

    void accept() override
    {
        const auto look = font->CheckedLook();
        if (look && ChangeAnimation(document, [&](TAnimation& amn) { Burn(amn, *look); }))
            TDialog::accept();
    }

private:
    TForm2& document;
    TFontGroup* const font = new TFontGroup(this, "文字内容", 28);
    QPlainTextEdit* Memo1;
    TPlaceGroup* const place = new TPlaceGroup(this);
    TFrameRangeBox* const range = new TFrameRangeBox(this, document.Amn, false);
    QCheckBox* const CheckBox1 = Check(range, "CheckBox1", "每间隔:");
    TSpinEdit* const SpinEdit5 = Spin(range, "SpinEdit5", 0, 1000, 1);
    TTextView* const view;
    QString shownText; // the last text that was not blank
    QPoint grip;       // from the pointer to the text's corner while it is dragged
    // Set only while a mouse event is being handled. It keeps PlaceText from scrolling the view
    // under the pointer.
    bool dragging = false;

    void LayOut()
    {
        QHBoxLayout* const top = InRow({font, place});
        top->setStretchFactor(font, 1);
        Body->addLayout(top);
        range->Rows->Add({CheckBox1, SpinEdit5, new QLabel("帧合成一帧")});
        Body->addWidget(range);
        Body->addWidget(view, 1);
        view->setFocusPolicy(Qt::ClickFocus);
        resize(720, 680);
    }

    void RefTextEff()
    {
        // When the box is emptied, for example as the prompt disappears on focus, the preview and
        // Burn keep the last wording.
        if (!font->Text().trimmed().isEmpty())
            shownText = font->Text();
        // A size that is missing or out of range, as happens halfway through typing, leaves the
        // text drawn as it was.
        if (const auto look = font->Look())
            view->SetText(shownText, *look);
        // Needed after every redraw: an aligned text of a new size has a new corner.
        PlaceText();
    }

    void PlaceText()
    {
        view->Text.MoveTo(place->Place(view->Text.Size(), document.Amn.Size()));
        view->Compose();
        if (!dragging)
            ScrollToText();
    }

    // The preview shows only a part of a large picture.
    void ScrollToText()
    {
        const TPoint at = view->Text.Position();
        const TSize text = view->Text.Size(), picture = document.Amn.Size();
        // The corner is added to turn picture pixels into view pixels. A middle at 700 with the
        // corner at -100 lies at 600: visible in a view 680 wide, but not in one 500 wide. For a
        // picture 1000 wide, Center then gets 0.7.
        const TPoint middle{at.x + text.width / 2, at.y + text.height / 2}, corner = view->Corner();
        if (!QRect({}, view->ClientSize()).contains(corner.x + middle.x, corner.y + middle.y))
            view->Center(double(middle.x) / picture.width, double(middle.y) / picture.height);
    }

    void showEvent(QShowEvent* event) override
    {
        TDialog::showEvent(event);
        // Centred only here, because the view has its final size once the dialog is laid out and
        // shown.
        view->Center(0.5, 0.5);
    }

    bool eventFilter(QObject* watched, QEvent* event) override
    {
        const QEvent::Type type = event->type();
        if (watched == Memo1) {
            if (type == QEvent::FocusIn && font->Text() == Prompt)
                Memo1->clear();
            else if (type == QEvent::FocusOut && font->Text().trimmed().isEmpty())
                Memo1->setPlainText(Prompt);
        } else if (type == QEvent::MouseButtonPress || type == QEvent::MouseButtonDblClick ||
                   type == QEvent::MouseMove) {
            const auto& mouse = *static_cast<QMouseEvent*>(event);
            const QPoint pointer = view->PixelAt(mouse.position());
            // SetPlace emits Changed and so reaches PlaceText before this scope ends, while
            // dragging is still true.
            const QScopedValueRollback held(dragging, true);
            // A quick second press arrives as a double click and must set the grip as well. With
            // the text at (50, 40) and a press at (60, 45), the grip is (-10, -5); moving to (80,
            // 65) then puts the text at (70, 60).
            if (type != QEvent::MouseMove)
                grip = QPoint(view->Text.Position().x, view->Text.Position().y) - pointer;
            else if (mouse.buttons())
                place->SetPlace({pointer.x() + grip.x(), pointer.y() + grip.y()});
        }
        return TDialog::eventFilter(watched, event);
    }

    // What is painted is visible, white too.
    static void Paint(TShown& picture, TStyledText& text, const TBitmap& ink)
    {
        picture.Colors = text.Over(picture.Colors);
        // A clear pixel stays clear only if it is still pure white and the ink on it is less than
        // half opaque. A shadow that turns it light grey makes it visible, and so does an opaque
        // white letter. Pixels that were visible stay so.
        for (int y = 0; y < picture.Clear.Height(); ++y)
            for (int x = 0; x < picture.Clear.Width(); ++x)
                picture.Clear.Row(y)[x] &=
                    picture.Colors.Pixel(x, y) == PixelOf(clWhite) && ink.Pixels32(y)[x].a < 128;
    }

    // Each frame is composed from the frames as they were, so the text is blended only once.
    void Burn(TAnimation& amn, const TTextLook& look) const
    {
        const TAnimation& old = document.Amn;
        TPlayer player;
        TStyledText text(PlayedOnWhite(player, old, old.Selid).Colors);
        text.SetText(shownText, look);
        text.MoveTo(view->Text.Position());
        // Rendered once for the whole range, since neither the text nor its position changes from
        // frame to frame.
        const TBitmap ink = text.Alone();
        const int first = range->First(), last = range->Last();
        // The box holds the number of frames left out between two with text: 1 gives steps of 2,
        // so frames 0, 2 and 4 of 0 to 5, and 0 gives every frame.
        for (int i = first; i <= last; i += CheckBox1->isChecked() ? SpinEdit5->Value() + 1 : 1) {
            TShown picture = PlayedOnWhite(player, old, i);
            Paint(picture, text, ink);
            amn.Frames[i] = Whole(old.Frames[i], std::move(picture));
            document.Main.ShowProgress(last + 1 - first, i + 1 - first);
        }
    }
};

// Animation effects > Compose static text
void N47Click(TForm2& document)
{
    std::optional<TForm16> dialog;
    TPlayer player;
    // The constructor already draws the text, so it runs inside Perform, and the dialog is shown
    // only if that succeeded. The optional allows it to be built there and used afterwards.
    if (Perform(document.Main, Processing, [&] {
            dialog.emplace(document, PlayedOnWhite(player, document.Amn, document.Amn.Selid).Colors);
        }))
        ShowDialog(*dialog);
}

const TCommands commands{{"N47Click", OnDocument(N47Click)}};
}
}
