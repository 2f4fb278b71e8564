#include "docwindow/document_window.h"
#include "filecmd/documents.h"
#include "filecmd/flat_picture.h"
#include "filecmd/printer_dialogs.h"
#include "filecmd/printing.h"
#include "platform/numbers.h"
#include "platform/settings.h"
#include "platform/texts.h"
#include "shell/commands.h"
#include "shell/main_window.h"
#include "ui/dialog.h"
#include "ui/rows.h"

#include <QFileInfo>
#include <QListWidget>
#include <QMouseEvent>
#include <QPainter>
#include <QPrinter>
#include <QProgressBar>

namespace kvimage
{
namespace
{
// Where and how large a document is printed. Its window carries this as a property.
struct TPageSetup
{
    QPoint Corner{20, 20}; // printer pixels
    bool CentredX = false, CentredY = false;
    int prtDPI = PrinterDPI; // printer pixels for an inch of the picture
    bool prtSeted = false;   // the user has confirmed it
};

TPageSetup SetupOf(const TForm2& document)
{
    return document.property("PageSetup").value<TPageSetup>();
}

// The place of a picture on the present paper. A centred one follows the paper.
QRect PlaceOnPage(const TPageSetup& setup, QSize picture, int dpi)
{
    const auto printed = [&](int length) { return Round(double(length) * setup.prtDPI / dpi); };
    const QSize page = PrintableArea(Printer().pageLayout()).size(),
                size(printed(picture.width()), printed(picture.height()));
    return {{setup.CentredX ? page.width() / 2 - size.width() / 2 : setup.Corner.x(),
             setup.CentredY ? page.height() / 2 - size.height() / 2 : setup.Corner.y()},
            size};
}

double Centimetres(int pixels)
{
    return double(pixels) / PrinterDPI * 2.54;
}

// The sheet, its printable area and the picture, which can be dragged.
class TPagePreview : public QWidget
{
public:
    TPagePreview(QWidget* parent, const TBitmap& picture) : QWidget(parent)
    {
        setFixedSize(Box + QSize(2 * Border, 2 * Border));
        setCursor(Qt::SizeAllCursor);
        setFocusPolicy(Qt::ClickFocus);
        const QImage full = picture.View();
        thumbnail =
            full.scaled(full.size().boundedTo({1000, 1000}), Qt::IgnoreAspectRatio, Qt::SmoothTransformation)
                .copy();
    }

    void Show(const QRect& picture)
    {
        place = picture;
        const QPageLayout paper = Printer().pageLayout();
        const QRect page = PrintableArea(paper);
        const bool wide = double(page.width()) / Box.width() > double(page.height()) / Box.height();
        const QSize size =
            wide ? QSize(Box.width(), Round(double(page.height()) * Box.width() / page.width()))
                 : QSize(Round(double(page.width()) * Box.height() / page.height()), Box.height());
        area = {QPoint(Box.width() / 2 - size.width() / 2 + Border,
                       Box.height() / 2 - size.height() / 2 + Border),
                size};
        bl = double(page.width()) / size.width();
        sheet = Shown(paper.fullRectPixels(PrinterDPI).translated(-page.topLeft()));
        update();
    }

    std::function<void(QPoint corner)> Dragged;

private:
    QRect Shown(const QRect& rect) const
    {
        return QRect(Round(rect.x() / bl), Round(rect.y() / bl), Round(rect.width() / bl),
                     Round(rect.height() / bl))
            .translated(area.topLeft());
    }

    void paintEvent(QPaintEvent*) override
    {
        QPainter painter(this);
        painter.fillRect(sheet.translated(16, 16), palette().color(QPalette::Mid));
        painter.fillRect(sheet, QColor(0, 0, 0x80));
        painter.fillRect(area, Qt::white);
        painter.setClipRect(area);
        painter.setRenderHint(QPainter::SmoothPixmapTransform);
        painter.drawImage(Shown(place), thumbnail);
    }
    void mousePressEvent(QMouseEvent* event) override
    {
        grip = event->pos() - (Shown(place).topLeft() - area.topLeft());
        dn = Shown(place).contains(event->pos());
    }
    void mouseMoveEvent(QMouseEvent* event) override
    {
        if (const QPoint corner = event->pos() - grip; dn)
            Dragged({Round(corner.x() * bl), Round(corner.y() * bl)});
    }

    static constexpr QSize Box{497, 329};
    static constexpr int Border = 32;
    QImage thumbnail;
    QRect place;       // printer pixels
    QRect sheet, area; // preview pixels
    double bl = 1;     // printer pixels for one of the preview
    QPoint grip;
    bool dn = false;
};

// The place and the scale of the picture on the page.
class TForm13 : public TDialog
{
public:
    TForm13(QWidget* parent, const TBitmap& picture, int dpi, const TPageSetup& former)
        : TDialog(parent, "页面设置"), size(picture.Width(), picture.Height()), prtdpi(dpi), setup(former)
    {
        setObjectName("TForm13");
        if (!setup.prtSeted)
            setup.CentredX = setup.CentredY = setup.prtSeted = true;
        PbColor2 = Named(new TPagePreview(this, picture), "PbColor2");
        Label8 = Text(this, "Label8", {});
        Label8->setWordWrap(true);
        Body->addWidget(PbColor2, 0, Qt::AlignHCenter);
        Body->addWidget(Label8);
        auto* rows = new TRows(this, Body);
        AddDirection(*rows, "水平坐标:", setup.Corner.rx(), setup.CentredX);
        AddDirection(*rows, "垂直坐标:", setup.Corner.ry(), setup.CentredY);
        TB1 = rows->Slider("Label5", "打印时缩放比例:", "TB1", "SpinEdit3",
                           {10, 1800, setup.prtDPI, 0, '/' + QString::number(dpi)});
        TB1->Unit->setObjectName("Label6");
        Label7 = Text(this, "Label7", {});
        Body->addWidget(Label7);
        QPushButton* const paper = Button(this, "Button1", "打印机设置(&P)");
        Buttons->insertWidget(0, paper);

        PbColor2->Dragged = [this](QPoint dragged) {
            setup.Corner = dragged;
            updatexy();
        };
        connect(TB1, &TSliderRow::Changed, this, &TForm13::updatexy);
        connect(paper, &QPushButton::clicked, this, [this] {
            SetUpPrinter(this);
            TB1->SetValue(PrinterDPI);
            ShowMargins();
            updatexy();
        });
        ShowMargins();
        updatexy();
    }

    const TPageSetup& Setup() const { return setup; }

private:
    struct TDirection
    {
        QLineEdit* Edit; // centimetres
        QCheckBox* Centred;
    };

    void AddDirection(TRows& rows, const QString& caption, int& position, bool& centred)
    {
        const QString number = QString::number(directions.size() + 1);
        const TDirection way{NumberEdit(this, "Edit" + number), Check(this, "Ck" + number, "居中", centred)};
        directions.push_back(way);
        way.Edit->setFixedWidth(80);
        rows.Add({}, caption, {way.Edit, new QLabel("厘米", this), way.Centred});
        connect(way.Centred, &QCheckBox::toggled, this, [this, &centred](bool on) {
            centred = on;
            updatexy();
        });
        connect(way.Edit, &QLineEdit::textEdited, this, [this, &position](const QString& text) {
            bool valid = false;
            if (const double centimetres = text.toDouble(&valid); valid) {
                position = HalfUp(std::min(centimetres, 1000.0) * PrinterDPI / 2.54);
                updatexy();
            }
        });
    }

    void updatexy()
    {
        setup.prtDPI = TB1->Value();
        const QRect place = PlaceOnPage(setup, size, prtdpi);
        setup.Corner = place.topLeft();
        const auto show = [](const TDirection& way, int position) {
            way.Edit->setEnabled(!way.Centred->isChecked());
            if (!way.Edit->hasFocus())
                way.Edit->setText(NumberText(Centimetres(position), 2));
        };
        show(directions[0], place.x());
        show(directions[1], place.y());
        PbColor2->Show(place);
        Label7->setText(
            QString("缩放比例（即 %1/%2 的值）越接近 1 打印质量越高").arg(TB1->Value()).arg(prtdpi));
    }

    void ShowMargins()
    {
        const QPageLayout paper = Printer().pageLayout();
        const QRect sheet = paper.fullRectPixels(PrinterDPI), page = PrintableArea(paper);
        Label8->setHidden(page == sheet);
        Label8->setText(QString::asprintf("您的打印机不支持无边距打印,打印纸左边%.1f厘米,右边%.1f厘米,上边%."
                                          "1f厘米,下边%.1f厘米区域无法打印。",
                                          Centimetres(page.left()), Centimetres(sheet.right() - page.right()),
                                          Centimetres(page.top()),
                                          Centimetres(sheet.bottom() - page.bottom())));
    }

    const QSize size; // of the picture
    const int prtdpi; // its resolution
    TPageSetup setup;
    std::vector<TDirection> directions; // horizontal, vertical
    TPagePreview* PbColor2;
    TSliderRow* TB1;
    QLabel *Label7, *Label8;
};

int DpiOf(const TqzImageVcl& img)
{
    return img.PicDPI > 0 ? img.PicDPI : ScreenDpi();
}

// File > Page setup
void T2Click(TForm1& main)
{
    main.BeforeCommand();
    TForm2* const document = main.ActiveDocument();
    if (!document)
        return;
    TForm13 dialog(&main, OnBackground(*document->qzImg), DpiOf(*document->qzImg), SetupOf(*document));
    if (ShowDialog(dialog) == QDialog::Accepted)
        document->setProperty("PageSetup", QVariant::fromValue(dialog.Setup()));
}

// Prints the document. Returns the reason when nothing was printed, otherwise an empty text.
QString Print(TForm2& document)
try {
    const TWorking working(document.Main, "正在打印图像...");
    TqzImageVcl& img = *document.qzImg;
    const TPageSetup setup = SetupOf(document);
    const TBitmap picture = OnBackground(img, Printer().printRange() == QPrinter::Selection);
    const QRect place = PlaceOnPage(setup, {picture.Width(), picture.Height()}, DpiOf(img));
    if (!QRect({}, PrintableArea(Printer().pageLayout()).size()).intersects(place))
        return "图像不在纸张范围内。";
    return PrintScaledBitmap(picture, place.x(), place.y(), Setting("Application", "PrintStretch", 3),
                             setup.prtDPI, DpiOf(img))
               ? QString()
               : "打印失败！";
} catch (const std::bad_alloc&) {
    return "打印失败！";
}

// File > Print
void P1Click(TForm1& main)
{
    main.BeforeCommand();
    TForm2* const document = main.ActiveDocument();
    if (!document)
        return;
    if (!SetupOf(*document).prtSeted) {
        ShowMessage(&main, "您还没有针对当前图像进行过页面设置，为了获取更高的打印质量，请先进行页面设置。");
        T2Click(main);
    }
    if (!ConfirmPrinting(&main, QFileInfo(document->Caption()).fileName(), document->qzImg->SelRgn.nSeled))
        return;
    if (const QString failure = Print(*document); !failure.isEmpty())
        ShowError(&main, failure);
}

// File > Batch > Print. TForm85 has a list and buttons, but no actions.
void N388Click(TForm1& main)
{
    QDialog dialog(&main);
    dialog.setObjectName("TForm85");
    dialog.setWindowTitle("批量打印");
    auto* buttons = new QHBoxLayout;
    for (const char* caption :
         {"添加文件(&A)", "添加文件夹(&F)", "移除文件(&R)", "下移文件(&D)", "开始打印(&B)", "关闭窗口"}) {
        auto* button = new QPushButton(caption);
        button->setEnabled(false);
        buttons->addWidget(button);
    }
    auto* column = new QVBoxLayout(&dialog);
    column->addWidget(new QListWidget);
    column->addWidget(new QProgressBar);
    column->addLayout(buttons);
    ShowDialog(dialog);
}

const TCommands commands{{"T2Click", T2Click}, {"P1Click", P1Click}, {"N388Click", N388Click}};
}
}
