// The shipped templates. Each is built as a document and written like one that the user exports.

#include "artwork.h"
#include "content.h"
#include "formats/templet.h"
#include "layerstyle/layer_style.h"
#include "model/blend.h"
#include "transform/rotation.h"

#include <QDir>

#include <cmath>
#include <random>
#include <stdexcept>

namespace
{
TColor Stored(QRgb color)
{
    // The painter takes QRgb but the document holds TColor, so each colour that goes into a
    // layer's settings passes through here.
    return ColorOf(qRed(color), qGreen(color), qBlue(color));
}

QLinearGradient Falling(double height, QRgb top, QRgb bottom)
{
    // Beyond the height Qt goes on with the last colour. Landscape uses this: its sky ends at 0.7
    // of the height and plain haze follows.
    QLinearGradient gradient(0, 0, 0, height);
    gradient.setStops({{0, QColor(top)}, {1, QColor(bottom)}});
    return gradient;
}

// Three ridges that fill the box from below, each less transparent than the one behind it by `step` of 255.
void Hills(QPainter& p, const QRectF& box, QRgb land, int step, int shape)
{
    for (int ridge = 0; ridge < 3; ++ridge) {
        QPainterPath hills(box.bottomLeft());
        for (int i = 0; i <= 240; ++i) {
            // Each ridge starts 0.26 of the height lower than the one behind. The offsets by ridge
            // and shape read other parts of the noise, so that no two ridges run alike.
            const double depth = 0.26 * ridge + 0.46 * Noise(i / 72.0 + 7 * ridge, 3.3 * shape + 0.4);
            hills.lineTo(box.left() + box.width() * i / 240, box.top() + box.height() * depth);
        }
        // The path began in the bottom left corner, and filling closes it along the lower edge.
        hills.lineTo(box.bottomRight());
        QColor color(land);
        // For a step of 70 the alphas are 87, 157 and 227. A step above 78 would take the last
        // ridge beyond 255.
        color.setAlpha(step * (ridge + 1) + step / 4);
        p.fillPath(hills, color);
    }
}

// Stands for the user's photo in the preview: hills under a sun, in a mood for each slot.
void Landscape(QPainter& p, QSize size, int mood)
{
    constexpr QRgb moods[][3] = {
        {0x4A9FE0, 0xDDF1FA, 0x1F6B57}, {0xF0796A, 0xFFE2A8, 0x59345F}, {0x38B6B0, 0xEAF8D8, 0x1D4F7A}};
    // There are three moods and the index is the number of the slot, so a template can have at
    // most three photos unless colours are added.
    const auto [sky, haze, land] = moods[mood];
    const double w = size.width(), h = size.height();
    p.fillRect(QRect({}, size), Falling(h * 0.7, sky, haze));
    p.fillPath(Circle(w * 0.7, h * 0.3, std::min(w, h) * 0.1), QColor(0xFFF9E0));
    Hills(p, {0, h * 0.35, w, h * 0.65}, land, 70, mood);
}

TRiLiRcd CalendarLook(int size, int across, int down, QRgb ink, QRgb quiet, QRgb weekend, QRgb term)
{
    // Whatever isn't set below keeps its default. The other fonts follow from the size of the day
    // numbers, in whole numbers: 34 gives 27 for the weekdays and 18 for the lunar dates.
    TRiLiRcd look = DefaultCalendar();
    look.nWeekFont = FontInfoOf({"黑体", size * 4 / 5, fsBold, Stored(ink)});
    look.nGongLiFont = FontInfoOf({"幼圆", size, fsNone, Stored(ink)});
    look.nNongLiFont = FontInfoOf({"黑体", size / 2 + 1, fsNone, Stored(quiet)});
    look.nSatColor = look.nSunColor = Stored(weekend);
    look.nJieQiColor = Stored(term);
    look.nDateHSpace = across;
    look.WeekDateSpace = look.nDateVSpace = down;
    return look;
}

// A document that grows layer by layer, and the roles of its layers.
class TDesign
{
public:
    // Keeps a reference, so the almanac must outlive the design.
    explicit TDesign(const TAlmanac& almanac) : almanac(almanac) {}

    void Ground(QSize size, QRgb top, QRgb bottom, const std::function<void(QPainter&)>& ornament)
    {
        // Must be the first call on a design: it sets up the image that the others add layers to.
        // The layer that comes with it is removed, and the painted background takes its place.
        Require(img->CreatePicLayers(false, clWhite, 24, size.width(), size.height()));
        img->RemoveLayer(0);
        Picture("背景图层", {{}, size}, [&](QPainter& p) {
            p.fillRect(QRect({}, size), Falling(size.height(), top, bottom));
            ornament(p);
        });
    }
    // Adds the photo of the next slot. A shape in the square from 0 to 100 cuts it out.
    void Photo(const QRect& box, const QPainterPath& shape = {}, int angle = 0)
    {
        // The first photo has no number, the second gets 2. Layer and slot use the same one, so it
        // is fixed before the count goes up.
        const QString number = photos ? QString::number(photos + 1) : "";
        Picture("照片" + number, box, [&](QPainter& p) {
            Landscape(p, box.size(), photos);
            if (shape.isEmpty())
                return;
            // Keeps the landscape only where the shape is painted. An empty shape would erase all
            // of it, hence the return above.
            p.setCompositionMode(QPainter::CompositionMode_DestinationIn);
            p.drawImage(0, 0, Painted(box.size(), [&](QPainter& cut) {
                            cut.fillPath(Stretched(shape, QRect({}, box.size())), Qt::white);
                        }));
        });
        // Turned before the slot is recorded. Mount comes later still and so works on the turned
        // layer.
        if (angle != 0)
            Require(RevolveLayer(*img, img->CurrID, angle, 0, 0, false));
        // Stores the ID of the current layer, so no other layer may be added between Picture and
        // this line. The last value tells whether a shape cuts the photo.
        roles.Slots[photos++] = {img->CurrID, "设置图像" + number, true, !shape.isEmpty()};
    }
    // A border and a shadow for the last layer.
    void Mount(int border, QRgb color)
    {
        // Works on the current layer, so it has to follow directly after the Photo that it belongs
        // to. The shadow's last two sizes grow with the border.
        Require(SetLayerDrawFrame(*img, img->CurrID, bmNormal, 100, 1, border, Stored(color), {}));
        Require(
            SetLayerProjection1(*img, img->CurrID, bmMultiply, 35, 0, 8, border, border + 20, clBlack, {}));
    }
    // Texts and calendars are given by the middle of their top edge.
    void Text(QPoint place, const QString& text, const QString& face, int size, QRgb color)
    {
        // The braces set every field to zero, so those not named below have a defined value.
        TkvFont font{};
        SetText(font.nText, text);
        SetText(font.FontName, face);
        font.FontSize = size;
        font.FontColor = Stored(color);
        font.nOptimize = 1;
        Require(CreateTextLayer(*img, 0, 0, font));
        Layer().nName = text;
        // Only possible now, because centring needs the width of the finished layer.
        Hang(place);
    }
    // Month 0 is the one that the user chooses.
    void Calendar(QPoint place, TRiLiRcd look, int month = 0)
    {
        // For month 0 the preview shows May. In the year used here it starts on a Saturday, so its
        // 31 days touch six weeks, the most that a month can.
        SetDate(look, QDate(2027, month ? month : 5, 1));
        Require(AddCalendarLayer(*img, look, almanac));
        Hang(place);
        roles.DateControl = true;
        // Keeps the look with the layer's ID, and a label that tells the chosen month from a fixed
        // month of the year.
        roles.Calendars.push_back({img->CurrID, month ? QString("当年第%1月").arg(month) : "当月", look});
    }
    void Write(const QString& folder, const QString& name)
    {
        // The shown picture is updated first, and nothing is written if that fails.
        Require(img->UpdateShowBmp() && WriteTemplet(*img, roles, folder, name));
    }

private:
    static void Require(bool done)
    {
        // Turns each failed step into an exception, so no half-built template gets as far as being
        // written.
        if (!done)
            throw std::runtime_error("cannot make a template");
    }
    // The layer added last, as the methods here rely on the image making a new layer the current
    // one.
    TqzLayer& Layer() { return img->Layers[img->CurrID]; }
    void Hang(QPoint place)
    {
        // A layer 300 wide that hangs at x = 600 starts at 450; y is its upper edge already.
        Layer().lx = place.x() - Layer().Width() / 2;
        Layer().ly = place.y();
    }
    void Picture(const QString& name, const QRect& box, const std::function<void(QPainter&)>& paint)
    {
        Require(img->AddLayerFromBitmap(TBitmap::FromImage(Painted(box.size(), paint))));
        Layer().nName = name;
        Layer().lx = box.x();
        Layer().ly = box.y();
    }

    const TAlmanac& almanac;
    const std::unique_ptr<TqzImageVcl> img = std::make_unique<TqzImageVcl>();
    TTempletRoles roles;
    // The number of photos so far, which is also the index of the next slot and the mood of its
    // landscape.
    int photos = 0;
};

// Small figures all over the sheet, except in the part that is to stay clear.
void Scatter(QPainter& p, const QPainterPath& figure, int count, double size, const QList<QRgb>& colors,
             const QRect& clear)
{
    // The fixed seed gives the same sheet on each run. Sheets with the same count also share their
    // places, whatever the figure.
    std::mt19937 random(count);
    // Plain arithmetic on the generator, whose sequence the standard fixes; the results of the
    // library's distributions may differ between platforms.
    const auto share = [&] { return random() % 1000 / 1000.0; };
    for (int i = 0; i < count; ++i) {
        // The braces guarantee that x is drawn before y.
        const QPointF centre{share() * p.device()->width(), share() * p.device()->height()};
        const double side = size * (0.4 + 0.6 * share()), angle = 360 * share();
        // Tested after all numbers are drawn, so changing the clear part doesn't move the other
        // figures. Only the centre counts: a figure near the border can still reach in by about
        // half its size, and fewer than `count` may appear.
        if (!clear.contains(centre.toPoint()))
            p.fillPath(Placed(figure, centre, side, angle), QColor(colors[i % colors.size()]));
    }
}

void FreshMonth(TDesign& design)
{
    design.Ground({1200, 1600}, 0xFFFFFF, 0xE9F4EE, [](QPainter& p) {
        p.fillPath(Box(540, 762, 120, 6, 3), QColor(0x3E9C7C));
        // Starts at 1370 and is 230 high, so it ends with the sheet at 1600.
        Hills(p, {0, 1370, 1200, 230}, 0x3E9C7C, 13, 2);
    });
    design.Photo({60, 60, 1080, 670});
    design.Calendar({600, 790}, CalendarLook(34, 76, 16, 0x27403A, 0x71857F, 0xD9534F, 0x2E8B6B));
}

void NightMonth(TDesign& design)
{
    design.Ground({1600, 1000}, 0x111A33, 0x2A3560, [](QPainter& p) {
        // The clear part is the place of the calendar, which hangs at 1145, the middle between 730
        // and 1560.
        Scatter(p, Sparkle(), 160, 24, {0xF2D58B, 0x7786BD}, {730, 90, 830, 850});
        Hills(p, {0, 740, 1600, 260}, 0x0A1024, 50, 1);
    });
    design.Photo({80, 100, 620, 800}, Box(0, 0, 100, 100, 4));
    design.Calendar({1145, 125}, CalendarLook(32, 42, 24, 0xFFFFFF, 0xA9B4D6, 0xFFC66B, 0x7FE0C3));
}

void WholeYear(TDesign& design)
{
    // Four columns and three rows with gaps of 20. Card 5 is in column 1 and row 1, at (480,
    // 1390); the last column ends at 1750 and leaves the same margin of 50 as on the left.
    const auto card = [](int i) { return QRect(50 + i % 4 * 430, 900 + i / 4 * 490, 410, 470); };
    design.Ground({1800, 2400}, 0xFBF3E4, 0xF3E2C7, [&](QPainter& p) {
        for (int i = 0; i < 12; ++i)
            p.fillPath(Box(card(i).x(), card(i).y(), card(i).width(), card(i).height(), 16),
                       QColor(0xFFFDF8));
    });
    design.Photo({50, 50, 1700, 700});
    design.Text({900, 775}, "岁岁平安 · 日日欢喜", "楷体", 54, 0xB23A2E);
    // The cards count from 0 but the months from 1, and 0 would mean the month that the user
    // chooses.
    for (int i = 0; i < 12; ++i)
        design.Calendar({card(i).center().x(), card(i).y() + 16},
                        CalendarLook(20, 7, 9, 0x40332A, 0x8A7A6A, 0xC4382B, 0x2F8560), i + 1);
}

void NewYearCard(TDesign& design)
{
    constexpr QRgb Gold = 0xF6D58A;
    design.Ground({1000, 1400}, 0xC92A2A, 0x8E1219, [](QPainter& p) {
        Scatter(p, Blossom(), 130, 70, {0xE2554B, 0xEBAE62, 0xD9423C}, {100, 130, 800, 1160});
        p.strokePath(Box(36, 36, 928, 1328, 18), QPen(QColor(Gold), 5));
        p.strokePath(Circle(500, 500, 336), QPen(QColor(Gold), 4));
        // The photo has its centre here too, with a radius of 310, so 12 pixels of gold show
        // around it and the thin circle runs outside.
        p.fillPath(Circle(500, 500, 322), QColor(Gold));
    });
    design.Photo({190, 190, 620, 620}, Circle(50, 50, 50));
    design.Text({500, 910}, "新春快乐", "楷体", 124, Gold);
    design.Text({500, 1140}, "阖家团圆  万事如意", "宋体", 40, 0xFFF1D6);
}

void BirthdayCard(TDesign& design)
{
    design.Ground({1400, 1000}, 0xFFF4F0, 0xFFDDE4, [](QPainter& p) {
        const QList<QRgb> colors{0xFF8FA8, 0xFFC95C, 0x7FD1C7, 0xB39DEB};
        // Both calls spare the same part, centred on the texts at x = 1050. Their counts differ
        // and so do their seeds; with equal counts each dot would share its centre with a star.
        Scatter(p, Star(5, 0.5), 70, 46, colors, {740, 320, 620, 350});
        Scatter(p, Circle(50, 50, 50), 120, 20, colors, {740, 320, 620, 350});
    });
    design.Photo({90, 130, 560, 700}, {}, -5);
    design.Mount(20, 0xFFFFFF);
    design.Text({1050, 370}, "生日快乐", "幼圆", 96, 0xE0476F);
    design.Text({1050, 550}, "愿你的每一天都闪闪发光", "楷体", 34, 0x7A4A5A);
}

void Journey(TDesign& design)
{
    design.Ground({1600, 1200}, 0xF1E7D4, 0xDFCDB0, [](QPainter& p) {
        for (int y = 20; y < 1200; y += 40)
            for (int x = 20; x < 1600; x += 40)
                p.fillPath(Circle(x, y, 2), QColor(0xCDB996));
    });
    // The order decides what lies on top: the third photo covers a corner of the first.
    for (const auto& [box, angle] :
         {std::pair{QRect(70, 80, 800, 600), -5}, {{900, 90, 560, 440}, 6}, {{820, 600, 660, 470}, -3}}) {
        design.Photo(box, {}, angle);
        design.Mount(18, 0xFFFFFF);
    }
    design.Text({420, 850}, "在路上", "楷体", 104, 0x5B4330);
    design.Text({420, 1030}, "把沿途的风景收进回忆", "宋体", 30, 0x7B6248);
}

void ThreeFrames(TDesign& design)
{
    design.Ground({1200, 1600}, 0xFFFFFF, 0xF3F4F6, [](QPainter& p) {
        for (const int x : {150, 870})
            p.fillRect(x, 1432, 180, 2, QColor(0x9AA1AC));
    });
    design.Photo({60, 60, 1080, 720});
    // The gaps are 24 both ways: 60 + 528 ends at 588 and the neighbour starts at 612, while the
    // large photo ends at 780. The right edges meet at 1140.
    design.Photo({60, 804, 528, 520});
    design.Photo({612, 804, 528, 520});
    design.Text({600, 1372}, "美好时光", "宋体", 60, 0x2D333D);
    design.Text({600, 1492}, "记录生活里的小确幸", "黑体", 22, 0x7C8491);
}
}

void MakeTemplets(const QString& folder)
{
    constexpr struct
    {
        const char *category, *name;
        void (*draw)(TDesign&);
    } templets[] = {{"日历/月历", "清新月历", FreshMonth},   {"日历/月历", "星夜台历", NightMonth},
                    {"日历/年历", "全年挂历", WholeYear},    {"贺卡/节日", "新春贺卡", NewYearCard},
                    {"贺卡/生日", "生日贺卡", BirthdayCard}, {"拼图/相册", "旅行手记", Journey},
                    {"拼图/相册", "简约三格", ThreeFrames}};
    // One almanac, read from beside the folder, serves all designs and outlives them. The folder
    // must end with a separator.
    const TAlmanac almanac(folder + "../NLDate.dat");
    for (const auto& templet : templets) {
        // A new design each time, as layers, roles and the photo count must start empty.
        TDesign design(almanac);
        templet.draw(design);
        design.Write(folder + templet.category, templet.name);
    }
}
