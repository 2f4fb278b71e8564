/*
 * Lets the user scroll and zoom the active document, reads out the pointer and moves the current
 * layer. The text of the zoom field is the single way in for a new zoom: buttons and arrows write
 * it, its change signal runs ZoomTyped, and that zooms the document. In the other direction,
 * WriteZoom and WriteLayerPosition put the document's values into the fields with the writing flag
 * set, so that the change handlers don't send them back. The thumbnail keeps no scroll position of
 * its own; it reports distances and gets its frame from outside.
 */
#include "shell/navigator.h"

#include "docwindow/document_window.h"
#include "platform/numbers.h"
#include "platform/texts.h"
#include "shell/main_window.h"
#include "ui/color_swatch.h"
#include "ui/controls.h"
#include "ui/picture_view.h"

#include <QGridLayout>
#include <QMouseEvent>
#include <QPainter>
#include <QScopedValueRollback>
#include <QStyleOptionFrame>
#include <QTabWidget>

#include <numbers>

namespace kvimage
{
void TThumbnail::SetPicture(const QImage& image)
{
    picture = image;
    update();
}

void TThumbnail::SetFrame(const QRect& part)
{
    frame = part;
    update();
}

// The picture is centred in the widget. The frame is kept in picture coordinates, so the same
// corner is added to it before drawing.
void TThumbnail::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.drawImage(Corner(), picture);
    if (picture.isNull() || frame.isEmpty())
        return;
    // Drawing white with XOR inverts the pixels below, so the frame shows on black as well as on
    // white.
    painter.setCompositionMode(QPainter::RasterOp_SourceXorDestination);
    painter.setPen(Qt::white);
    // A one-pixel outline reaches one pixel past the rectangle's size, hence the shortening: a
    // frame 50 wide covers exactly 50 pixels.
    painter.drawRect(frame.translated(Corner()).adjusted(0, 0, -1, -1));
}

// Reports how far the frame's centre is from the pointer and leaves the frame where it is until
// SetFrame is called. With the corner at (10, 5), a frame of 40 x 20 at (20, 10) and the pointer
// at (60, 35), the distance is (10, 10). A distance of zero is not reported.
void TThumbnail::MoveTo(const QPoint& pointer)
{
    const QPoint way =
        pointer - Corner() - QPoint(frame.x() + frame.width() / 2, frame.y() + frame.height() / 2);
    if (!picture.isNull() && !way.isNull())
        emit Moved(way.x(), way.y());
}

void TThumbnail::mousePressEvent(QMouseEvent* event)
{
    if (event->button() == Qt::LeftButton)
        MoveTo(event->position().toPoint());
}

void TThumbnail::mouseMoveEvent(QMouseEvent* event)
{
    const QPoint pointer = event->position().toPoint();
    if (event->buttons() & Qt::LeftButton)
        MoveTo(pointer);
    // Runs without a pressed button too, since mouse tracking is on for the thumbnail.
    setCursor(frame.contains(pointer - Corner()) ? Qt::SizeAllCursor : Qt::ArrowCursor);
}

namespace
{
// Shows no more decimals of the zoom than fit, unless the user types in it.
class TZoomEdit : public TDigitEdit
{
public:
    explicit TZoomEdit(QWidget* parent) : TDigitEdit("100", parent)
    {
        // Several dots still pass this pattern, as in 1.2.3; ZoomTyped ignores such text because
        // it doesn't convert to a number.
        setValidator(new QRegularExpressionValidator(QRegularExpression("[0-9.]*"), this));
    }

private:
    // Shortens only what is painted. The text keeps its full precision, and the zoom steps
    // calculate from it.
    void paintEvent(QPaintEvent* event) override
    {
        QStyleOptionFrame option;
        initStyleOption(&option);
        const QRect room =
            style()->subElementRect(QStyle::SE_LineEditContents, &option, this).adjusted(2, 0, -2, 0);
        const auto fits = [&](const QString& number) {
            return fontMetrics().horizontalAdvance(number) <= room.width();
        };
        if (hasFocus() || fits(text()))
            return QLineEdit::paintEvent(event);
        QString number;
        // Tries four decimals, then three, down to none, and stops at the first number that fits.
        // If even the whole number is too wide, it is drawn all the same.
        for (int decimals = 4; decimals >= 0 && !fits(number = NumberText(text().toDouble(), decimals));)
            --decimals;
        QPainter painter(this);
        style()->drawPrimitive(QStyle::PE_PanelLineEdit, &option, &painter, this);
        style()->drawItemText(&painter, room, Qt::AlignVCenter, palette(), isEnabled(), number,
                              QPalette::Text);
    }
};
}

TOpn::TOpn(TForm1& main) : TPaletteWindow(&main, "TOpn", "缩略图与信息", Qt::RightDockWidgetArea), main(main)
{
    pages = Named(new QTabWidget(this), "PageControl1");
    pages->setDocumentMode(true);
    // The tabs must be added in the order of TPage, because ShowPage uses its value as the index.
    pages->addTab(MakeThumbnail(), "缩略图");
    pages->addTab(MakePointer(), "指针位置");
    pages->addTab(MakeLayer(), "图层位置");
    // Connected after the tabs are in, so that the index change caused by adding the first one
    // isn't passed on as a page change.
    connect(pages, &QTabWidget::currentChanged, this, &TOpn::PageChanged);
    SetContent(pages);
    setMinimumWidth(212);
    // Looks up the controls by name, so it has to come after all pages are built.
    EnableControls(false);
}

void TOpn::ShowPage(TPage page)
{
    pages->setCurrentIndex(page);
}

QWidget* TOpn::MakeThumbnail()
{
    auto* page = new QWidget(this);
    auto* column = new QVBoxLayout(page);
    column->setContentsMargins(3, 3, 3, 2);
    column->setSpacing(3);
    Image1 = Named(new TThumbnail(page), "Image1");
    Image1->setMinimumSize(186, 60);
    Image1->setMouseTracking(true);
    column->addWidget(Image1, 1);
    connect(Image1, &TThumbnail::Moved, this, [this](int dx, int dy) { main.ScrAddXY(dx, dy); });
    connect(Image1, &TThumbnail::Resized, &main, &TForm1::UpdateZoomBmp);

    auto* row = new QHBoxLayout;
    row->setSpacing(2);
    Edit1 = Named(new TZoomEdit(page), "Edit1", "缩放比例");
    row->addWidget(Text(page, "Label1", "视图(%):"));
    row->addWidget(Edit1, 1);
    connect(Edit1, &QLineEdit::textChanged, this, &TOpn::ZoomTyped);
    auto* arrows = Named(new QWidget(page), "SpinButton1");
    auto* pair = new QVBoxLayout(arrows);
    pair->setContentsMargins(0, 0, 0, 0);
    pair->setSpacing(0);
    for (const int step : {1, -1}) {
        auto* arrow = new QToolButton(arrows);
        arrow->setArrowType(step > 0 ? Qt::UpArrow : Qt::DownArrow);
        arrow->setFixedSize(16, 12);
        arrow->setAutoRepeat(true);
        arrow->setFocusPolicy(Qt::NoFocus);
        pair->addWidget(arrow);
        connect(arrow, &QToolButton::clicked, this, [=, this] { SetZoom(Edit1->text().toDouble() + step); });
    }
    row->addWidget(arrows);
    const auto Add = [&](const char* name, const char* text, const char* hint, auto clicked) {
        auto* button = Named(new QToolButton(page), name, hint);
        button->setText(text);
        button->setFocusPolicy(Qt::NoFocus);
        button->setMinimumWidth(24);
        row->addWidget(button);
        connect(button, &QToolButton::clicked, this, clicked);
    };
    Add("SpeedButton1", "+", "放大视图", [this] { Zoom(true); });
    Add("SpeedButton2", "-", "缩小视图", [this] { Zoom(false); });
    Add("SpeedButton3", "100%", "恢复实际大小视图", [this] { SetZoom(100); });
    column->addLayout(row);
    return page;
}

QWidget* TOpn::MakePointer()
{
    auto* page = new QWidget(this);
    auto* grid = new QGridLayout(page);
    grid->setContentsMargins(6, 4, 6, 4);
    grid->setVerticalSpacing(1);
    const auto Add = [&](const char* name, const char* text, int row, int column, int columns) {
        auto* label = Text(page, name, text);
        label->setSizePolicy(QSizePolicy::Ignored,
                             QSizePolicy::Preferred); // long numbers do not widen the column
        grid->addWidget(label, row, column, 1, columns);
        return label;
    };
    Label2 = Add("Label2", "横坐标:", 0, 0, 2);
    Label3 = Add("Label3", "纵坐标:", 1, 0, 2);
    Label4 = Add("Label4", "红色值:", 2, 0, 1);
    Label5 = Add("Label5", "绿色值:", 2, 1, 1);
    Label6 = Add("Label6", "蓝色值:", 3, 0, 1);
    Label7 = Add("Label7", "网页颜色值:", 4, 0, 1);
    PBColor1 = Named(new TPBColor(page), "PBColor1");
    grid->addWidget(PBColor1, 3, 1, 2, 1);
    grid->setColumnStretch(0, 2);
    grid->setColumnStretch(1, 1);
    grid->setRowStretch(5, 1);
    return page;
}

QWidget* TOpn::MakeLayer()
{
    auto* page = new QWidget(this);
    auto* grid = new QGridLayout(page);
    grid->setContentsMargins(6, 4, 6, 4);
    grid->addWidget(Text(page, "Label8", "当前图层位置:"), 0, 0, 1, 3);
    SpinEdit1 = Spin(page, "SpinEdit1", 0, 0, 0);
    SpinEdit2 = Spin(page, "SpinEdit2", 0, 0, 0);
    int row = 1;
    for (TSpinEdit* edit : {SpinEdit1, SpinEdit2}) {
        grid->addWidget(new QLabel(row == 1 ? "横坐标:" : "纵坐标:", page), row, 0);
        grid->addWidget(edit, row, 1);
        grid->addWidget(new QLabel("像素", page), row++, 2);
        connect(edit, &TSpinEdit::Changed, this, [this, edit] {
            // Values written by the program are ignored here; otherwise showing a position would
            // move the layer and record an undo step. Both coordinates are sent together, so
            // neither field may be empty.
            if (!writing && edit->hasFocus() && !SpinEdit1->Empty() && !SpinEdit2->Empty())
                main.SetLayerXY(SpinEdit1->Value(), SpinEdit2->Value());
        });
    }
    grid->setColumnStretch(1, 1);
    grid->setRowStretch(row, 1);
    return page;
}

// Zooms only through the text change, which starts ZoomTyped. Writing the text that is already
// there sends no signal and so does nothing. The cursor goes to the start to keep the leading
// digits in sight.
void TOpn::SetZoom(double percent)
{
    Edit1->setText(NumberText(percent));
    Edit1->setCursorPosition(0);
}

// Keeps the spot in the middle of the view. A typed 200 begins with 2, at which all of the picture is seen,
// so the spot is only taken anew after the user has scrolled.
void TOpn::ZoomTyped()
{
    bool number;
    const double percent = Edit1->text().toDouble(&number);
    TForm2* const document = main.ActiveDocument();
    // Text that ends with a dot, such as "33.", counts as unfinished and waits for the next digit.
    if (writing || !number || percent <= 0 || Edit1->text().endsWith('.') || !document)
        return;
    const TPictureView& view = document->View();
    const auto seen = [&] { return std::pair(document->DocID, view.SpotAt(view.Middle())); };
    // A difference means that the view was scrolled or another document became active since the
    // last zoom from here. While 200 is typed, the view after 2 and after 20 still equals what was
    // stored, so the spot from before the first digit is used for all three steps.
    if (seen() != left)
        spot = seen().second;
    document->ZoomAt(percent, view.Middle(), spot);
    // Has to be read after zooming, as the next call compares the view with this state.
    left = seen();
}

// Up to 200 percent, two steps double the zoom. Above that it goes to the next multiple of 100 by
// integer division: 200 becomes about 283, then 300, then 400.
double ZoomedIn(double percent)
{
    return percent > 200 ? Round(percent) / 100 * 100 + 100 : percent * std::numbers::sqrt2;
}

double ZoomedOut(double percent)
{
    const double less = percent > 200 ? Round(percent) / 100 * 100 - 100 : percent / std::numbers::sqrt2;
    return less < 0.25 ? 0.25 : less >= 99.999999 && less < 100 ? 100 : less;
}

void TOpn::Zoom(bool in)
{
    if (const double percent = Edit1->text().toDouble(); percent > 0)
        SetZoom(in ? ZoomedIn(percent) : ZoomedOut(percent));
}

// Takes a factor, not a percentage: 1.0 is shown as 100. The flag makes ZoomTyped return at once
// when the text changes. Both sides are compared in formatted form, so a typed "050" is left alone
// at a zoom of 0.5.
void TOpn::WriteZoom(double zoom)
{
    const QScopedValueRollback busy(writing, true);
    if (NumberText(Edit1->text().toDouble()) != NumberText(zoom * 100)) // what the user types stays as it is
        Edit1->setText(NumberText(zoom * 100));
    if (!Edit1->hasFocus())
        Edit1->setCursorPosition(0);
}

void TOpn::WritePointer(int x, int y, int dpi, TColor color)
{
    const auto Place = [dpi](const char* name, int value) {
        // Pixels become centimetres by way of inches: 150 pixels at 300 dpi are 1.27 cm. The
        // resolution must not be zero.
        return QString("%1 %2 像素 | %3 厘米").arg(name).arg(value).arg(NumberText(value * 2.54 / dpi, 2));
    };
    Label2->setText(Place("横坐标:", x));
    Label3->setText(Place("纵坐标:", y));
    Label4->setText(QString("红色值: %1").arg(RedOf(color)));
    Label5->setText(QString("绿色值: %1").arg(GreenOf(color)));
    Label6->setText(QString("蓝色值: %1").arg(BlueOf(color)));
    Label7->setText("网页颜色值: #" + WebColor(color));
    PBColor1->SetSelColor(color);
}

void TOpn::WriteLayerPosition(int x, int y)
{
    const QScopedValueRollback busy(writing, true);
    // A field that already holds the value is not rewritten, which leaves the user's typing in it
    // undisturbed.
    if (SpinEdit1->Value() != x)
        SpinEdit1->SetValue(x);
    if (SpinEdit2->Value() != y)
        SpinEdit2->SetValue(y);
}

// The names must match those given when the controls were built, since the result of the search is
// used unchecked. Switching off also clears the thumbnail; switching on doesn't bring it back, so
// picture and frame have to be set again.
void TOpn::EnableControls(bool on)
{
    for (const char* name :
         {"Edit1", "SpinButton1", "SpeedButton1", "SpeedButton2", "SpeedButton3", "SpinEdit1", "SpinEdit2"})
        findChild<QWidget*>(name)->setEnabled(on);
    if (!on) {
        Image1->SetPicture({});
        Image1->SetFrame({});
    }
}
}
