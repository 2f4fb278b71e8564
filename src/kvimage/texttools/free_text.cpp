/*
 * Lets the user lay the letters of a text one by one on a picture. FreeLetterBoxes measures the
 * letters, and the sheet uses these sizes to turn a drag or a click into places and angles in
 * picture coordinates. PlaceFreeLetters writes them into the font record and lines up the letters
 * that have no place yet behind the last one. DrawFreeLetters runs the dialog and hands the places
 * back only when it is accepted.
 */
#include "platform/numbers.h"
#include "text3d/arrange.h"
#include "text3d/letters.h"
#include "texttools/text_dialog.h"
#include "ui/fitted_picture.h"
#include "ui/status_bar.h"

#include <QMouseEvent>
#include <QPainter>

namespace kvimage
{
std::vector<QSizeF> FreeLetterBoxes(const TkvFont& font)
{
    // Line breaks become letters without ink, so that all letters keep their numbers, as in the drawing.
    const QString text = TextOf(font.nText).replace('\r', QChar(0x200B)).replace('\n', ' ');
    // With the breaks replaced one for one the text is a single paragraph, so its first line holds
    // all the letters.
    const std::vector<TLine> lines = Paragraphs(font, text, false);
    std::vector<QSizeF> boxes;
    for (const TLetter& letter : lines[0].letters)
        boxes.emplace_back(letter.width, letter.ascent + letter.descent);
    return boxes;
}

static TPoint Moved(QPointF point, int angle, QPointF by)
{
    // The offset turns with the letter, clockwise on the screen: from (100, 50) at 90 degrees, an
    // offset of (10, 0) leads to (100, 60).
    point += QTransform().rotate(angle).map(by);
    return {int(Round(point.x())), int(Round(point.y()))};
}

void PlaceFreeLetters(TkvFont& font, const std::vector<TFreeLetter>& placed, TPoint start)
{
    const std::vector<QSizeF> boxes = FreeLetterBoxes(font);
    TFreeLetter last{start};
    double along = 0;
    for (int i = 0; i < std::min(int(boxes.size()), MaxFreeLetters); ++i) {
        // Letters with a place of their own restart the line. If the last one lies at (100, 50),
        // unturned and 20 wide, the next goes to (120, 50), and one after a width of 15 to (135,
        // 50). Adding up the unrounded widths keeps rounding errors from piling up.
        if (i < int(placed.size())) {
            last = placed[i];
            along = 0;
        }
        SetFreeLetter(font, i,
                      {Moved(QPointF(last.place.x, last.place.y), last.angle, {along, 0}), last.angle});
        along += boxes[i].width();
    }
}

namespace
{
// The picture on which the user places letters with the mouse. Their middles lie on its path.
class TLetterSheet : public TFittedPicture
{
public:
    TLetterSheet(QWidget* parent, const TBitmap& picture, const TkvFont& font)
        : TFittedPicture(parent, picture), Boxes(FreeLetterBoxes(font)), text(font)
    {
        setCursor(Qt::CrossCursor);
    }

    const std::vector<QSizeF> Boxes;
    std::vector<TFreeLetter> Placed;
    std::function<void()> Changed;

private:
    // ToView of the origin is where the picture's corner is drawn. With the corner at (40, 20) and
    // a scale of 0.5, the mouse at (140, 70) is over (200, 100).
    QPointF InPicture(const QMouseEvent& event) const { return (event.position() - ToView({})) / Scale(); }
    bool Full() const { return Placed.size() >= Boxes.size(); }

    void Place(int angle)
    {
        // Needs a letter that is still to be placed, so callers test Full first. Half the height
        // is taken off across the path, which puts the letter's middle on it.
        Placed.push_back({Moved(from, angle, {0, -Boxes[Placed.size()].height() / 2}), angle});
        laid = true;
        Changed();
    }

    void mousePressEvent(QMouseEvent* event) override
    {
        from = InPicture(*event);
        laid = false;
    }

    void mouseMoveEvent(QMouseEvent* event) override
    {
        // One mouse event can cover several letters. With widths 10, 12 and 15 and the mouse 30
        // away, two letters are laid and the remaining 8 wait for the next move.
        while (event->buttons() & Qt::LeftButton && !Full()) {
            const QLineF way(from, InPicture(*event));
            const double width = Boxes[Placed.size()].width();
            // A letter without width still needs a pixel of way; a length of zero would make the
            // division below fail.
            if (way.length() < std::max(width, 1.0))
                break;
            // QLineF counts angles counterclockwise, the letters turn clockwise: a drag straight
            // down gives 270 and becomes 90. The remainder turns 360 into 0.
            Place(int(Round(360 - way.angle())) % 360);
            from = way.pointAt(width / way.length());
        }
    }

    void mouseReleaseEvent(QMouseEvent* event) override
    {
        // A drag that has laid letters ends here. A press that laid none counts as a click and
        // centers one letter on the point pressed.
        if (event->button() != Qt::LeftButton || laid || Full())
            return;
        from.rx() -= Boxes[Placed.size()].width() / 2;
        Place(0);
    }

    void PaintOver(QPainter& painter) override
    {
        if (Placed.empty())
            return;
        PlaceFreeLetters(text, Placed, {});
        painter.setRenderHint(QPainter::Antialiasing);
        painter.translate(ToView({}));
        painter.scale(Scale(), Scale());
        // Letters that the user has not placed yet follow the last one, and are drawn pale.
        TkvFont own = text;
        // The second copy sends the unplaced letters far outside the picture, so the opaque pass
        // shows only the placed ones over the pale whole.
        for (int i = int(Placed.size()); i < std::min(int(Boxes.size()), MaxFreeLetters); ++i)
            SetFreeLetter(own, i, {{-1000000, -1000000}});
        for (const TkvFont* font : {&text, &own}) {
            painter.setOpacity(font == &own ? 1 : 0.25);
            for (const TInk& ink : Arranged(*font, {}).inks)
                for (const QPainterPath& shape : ink.shapes)
                    painter.fillPath(shape, QColorOf(ink.color));
        }
    }

    TkvFont text;
    QPointF from; // where the next letter begins
    bool laid = false;
};

// The picture, on which the mouse lays the letters.
class TForm96 : public TDialog
{
public:
    TForm96(QWidget* parent, const TBitmap& picture, const TkvFont& font, std::vector<TFreeLetter> placed)
        : TDialog(parent, "通过鼠标自由绘制文字"),
          Sheet(Named(new TLetterSheet(this, picture, font), "Sheet"))
    {
        setObjectName("TForm96");
        auto* const status = new TqzStatusBar(this, {1, 3});
        status->setSizeGripEnabled(false);
        status->SetText(1, "拖动鼠标沿路径排列文字，单击放置一个文字");
        Body->addWidget(Sheet, 1);
        Body->addWidget(status);
        QPushButton* const again = Button(this, "Button1", "重画");
        Buttons->insertWidget(0, again);
        // The text may have become shorter since the letters were placed, so the surplus places
        // are dropped.
        placed.resize(std::min(placed.size(), Sheet->Boxes.size()));
        Sheet->Placed = std::move(placed);
        Sheet->Changed = [=, this] {
            status->SetText(0, QString("已放置 %1 / %2").arg(Sheet->Placed.size()).arg(Sheet->Boxes.size()));
            Sheet->update();
        };
        connect(again, &QPushButton::clicked, this, [this] {
            Sheet->Placed.clear();
            Sheet->Changed();
        });
        Sheet->Changed();
        resize(820, 620);
    }

    TLetterSheet* const Sheet;
};
}

bool DrawFreeLetters(QWidget* parent, const TBitmap& picture, const TkvFont& font,
                     std::vector<TFreeLetter>& placed)
{
    TForm96 dialog(parent, picture, font, placed);
    if (ShowDialog(dialog) != QDialog::Accepted)
        return false;
    placed = dialog.Sheet->Placed;
    return true;
}
}
