/*
 * Turns the INI text of a template into a new document, and reads from its head what to ask the
 * user. The description is opened under a size limit, its head gives the canvas and the number of
 * layers, and a builder object then adds the layers of the numbered sections from the bottom up. A
 * layer is first created, then altered if it is a picture, then dressed with place, alpha, mask
 * and style. Unusable values raise a refusal, which the two public functions catch. Drawing is
 * charged to a budget, which has to exist before the first layer is built.
 */
#include "adjust/adjust.h"
#include "codecs/bmp.h"
#include "codecs/pictures.h"
#include "formats/layer_parts.h"
#include "formats/layered_files.h"
#include "formats/templet.h"
#include "formats/templet_keys.h"
#include "layerstyle/layer_style.h"
#include "layerstyle/style_file.h"
#include "model/decoration.h"
#include "model/places.h"
#include "model/size.h"
#include "platform/draw_budget.h"
#include "platform/file_name.h"
#include "platform/files.h"
#include "platform/memory.h"
#include "platform/numbers.h"
#include "platform/settings.h"
#include "raster/rotate.h"
#include "text3d/style_lists.h"
#include "transform/rotation.h"
#include "transform/shapes.h"

#include <climits>
#include <numeric>
#include <set>

namespace
{
// A description whose MinVer is 77 or more is refused with a message of its own, while 76 still
// loads. A layer has at most the keys Effect1 to Effect100; later ones are not read.
constexpr int FirstNewerVersion = 77, LargestSide = 30'000, MostEffects = 100;
constexpr qint64 LargestDescription = 4 << 20, MostPixels = 200'000'000;

// Thrown for a template that cannot be used; BuildTemplet hands its text to the user. The default
// text says that the template is damaged, and the version check gives another one.
struct TRefusal
{
    QString Message = QStringLiteral("模板文件已损坏！");
};

void Require(bool sound)
{
    if (!sound)
        throw TRefusal();
}

// All that a template makes is charged to one budget, before it is made.
void Charge(TSize size, double perpixel = 1)
{
    // The product is made in double: a picture may claim sides such as 100,000 by 100,000, and
    // 10,000,000,000 pixels do not fit an int.
    TDrawBudget::Charge(double(size.width) * size.height * perpixel);
}
// A stored picture of 800 by 400 costs 320,000 * 0.125 = 40,000.
constexpr double ReadingCost = 0.125; // of a stored pixel

// One section of a description. A value out of its range means that the template is damaged.
struct TSection
{
    // Held by reference, so the TIni must outlive the section and the layer builder that holds
    // one.
    const TIni& ini;
    QString folder, name;

    QString Text(const QString& key, const QString& otherwise = {}) const
    {
        return ini.Value(name, key).value_or(otherwise).replace(StoredLineBreak, '\n');
    }
    int Number(const QString& key, int otherwise = 0, int min = INT_MIN, int max = INT_MAX) const
    {
        // A missing or empty value takes the fallback, and the range check covers the fallback
        // too. LayerCount relies on this: without its key the result is 0, below its minimum of 1,
        // so the template is refused. Text that is no whole number is refused as well, not read as
        // 0.
        const QString text = Text(key);
        bool read = true;
        const int value = text.isEmpty() ? otherwise : text.toInt(&read);
        Require(read && value >= min && value <= max);
        return value;
    }
    bool Flag(const QString& key, bool otherwise = false) const { return Number(key, otherwise) != 0; }
    int Place(const QString& key) const { return Number(key, 0, -MaxPlace, MaxPlace); }
    // The path of a file beside the description; empty without the key. A picture is charged.
    QString File(const QString& key) const
    {
        const QString file = ini.Value(name, key).value_or(QString());
        // The name is checked before it is joined to the folder. SizeOfFiles makes the same check
        // for the names it sums up.
        Require(file.isEmpty() || IsPlainFileName(file));
        if (file.isEmpty())
            return {};
        const QString path = FindFile(folder + file);
        Require(QFileInfo(path).isFile());
        // Charged before the caller decodes the picture, so a small file with huge sides meets the
        // budget first.
        const QSize size = SizeOfPicture(path);
        Charge({size.width(), size.height()}, ReadingCost);
        return path;
    }
    TFont Font(const QString& key, const TFont& otherwise, int largest) const
    {
        // The key holds the name of another section, where the font lies. Name and size fall back
        // to the given font, while style and colour start from 0. Bold and Underline set the bits
        // 1 and 4, which gives a style of 5.
        const TSection font{ini, folder, Text(key)};
        uint8_t style = 0;
        for (int bit = 0; bit < 4; ++bit)
            style |= font.Flag(FontStyleKeys[bit]) << bit;
        return {font.Text("Name", otherwise.Name), font.Number("Size", otherwise.Size, -largest, largest),
                style, font.Number("Color")};
    }
};

TIni Opened(const QString& path)
{
    // An empty description, or one above 4 MiB, is refused before it is parsed.
    Require(FileSizeOf(path) > 0 && FileSizeOf(path) <= LargestDescription);
    return TIni(path);
}

TSection HeadOf(const TIni& ini, const QString& path)
{
    // The folder ends in a slash because File appends the plain name to it directly.
    return {ini, QFileInfo(path).absolutePath() + '/', "Templet"};
}

TSize Checked(TSize size)
{
    // Both limits are needed: 30,000 by 30,000 keeps to the side limit but has 900,000,000 pixels,
    // while 20,000 by 10,000 just passes.
    Require(size.width > 0 && size.height > 0 && std::max(size.width, size.height) <= LargestSide &&
            qint64(size.width) * size.height <= MostPixels);
    return size;
}

// An operation's name and its numbers in the order of its arguments: "SetLayerHSL,30,0,0".
bool ApplyEffect(TqzImageVcl& img, int i, const QString& effect)
{
    // The first word picks the operation, whatever its case. An unknown name ends in false, which
    // Alter treats as a damaged template.
    const QStringList words = effect.split(',');
    const auto is = [&](const char* name) {
        return words[0].trimmed().compare(name, Qt::CaseInsensitive) == 0;
    };
    // These numbers are clamped and not refused, unlike those of TSection. A missing or unreadable
    // one counts as 0 before the clamp: a bare "LayerRuiHua" runs with 1, and "SetLayerHSL,200"
    // has 180 as its first number.
    const auto n = [&](int place, int min, int max) { return Clamp(words.value(place).toInt(), min, max); };
    Charge(SizeOf(img.Layers[i].Data));
    // Taken from the layer anew for each effect, so an effect builds on the result of the one
    // before it.
    const TBitmap source = img.Layers[i].Data;
    if (is("SetLayerBHD1"))
        return SetLayerBHD1(img, i, source, n(1, -250, 500));
    if (is("SetLayerRgb"))
        return SetLayerRgb(img, i, source, n(1, -255, 255), n(2, -255, 255), n(3, -255, 255));
    if (is("LayerSetColorBalance"))
        return LayerSetColorBalance(img, i, n(1, 0, 2), n(2, -100, 100), n(3, -100, 100), n(4, -100, 100),
                                    n(5, 0, 1));
    if (is("LayerRGBtoHD"))
        return LayerRGBtoHD(img, i);
    if (is("SetLayerHSL"))
        return SetLayerHSL(img, i, n(1, -180, 180), n(2, -100, 100), n(3, -100, 100), source);
    if (is("LayerFudiao"))
        return LayerFudiao(img, i, source, n(1, 0, 255), n(2, 0, 7));
    if (is("LayerFudiao2"))
        return LayerFudiao2(img, i, source, n(1, 0, 255), n(2, 0, 7));
    if (is("LayerRuiHua"))
        return LayerRuiHua(img, i, source, n(1, 1, 30));
    if (is("LayerSameValue"))
        return LayerSameValue(img, i, source, n(1, 1, 20), n(2, 0, 1));
    if (is("LayerYouhuaXG"))
        return LayerYouhuaXG(img, i);
    if (is("LayerSpray"))
        return LayerSpray(img, i, source, img.Layers[i].mark8, n(1, 0, 1000));
    if (is("LayerJingxiangH"))
        return LayerJingxiangH(img, i);
    return is("LayerJingxiangV") && LayerJingxiangV(img, i);
}

void SetDays(TRiLiRcd& calendar, const QString& choice, QDate from)
{
    // The place in TempletDates carries the meaning: 0 to 2 are weeks, 3 to 5 are months, 6 to 17
    // are the months of the chosen year. The steps stand for current, previous and next. Index 1
    // goes back 7 days, index 5 goes on by one month, and index 8 gives 8 - 5 = 3, the first of
    // March. A wording that is not in the list is refused.
    constexpr int steps[] = {0, -1, 1};
    const int index = int(TempletDates().indexOf(choice));
    Require(index >= 0);
    calendar.nType = index < 3 ? csWeek : csMonth;
    SetDate(calendar, index < 3   ? from.addDays(7 * steps[index])
                      : index < 6 ? from.addMonths(steps[index - 3])
                                  : QDate(from.year(), index - 5, 1));
}

// The largest size with the proportions of `shape` that lies within `room`.
TSize Within(TSize shape, TSize room)
{
    // A shape of 400 by 300 in a room of 200 by 200 gets the scale 0.5, the smaller of 0.5 and
    // 0.667, and becomes 200 by 150. A shape smaller than the room is enlarged. The lower bound of
    // 1 keeps a very flat shape from losing a side by rounding.
    const double scale = std::min(double(room.width) / shape.width, double(room.height) / shape.height);
    return {std::max(1, Round(shape.width * scale)), std::max(1, Round(shape.height * scale))};
}

// Gives a layer another size about its middle, by cutting its sides or by transparent margins.
void FrameMiddle(TqzLayer& layer, TSize size)
{
    // The offset is half the difference: a layer 100 wide is cut to 60 by the frame from 20 to 80,
    // and widened to 140 by the frame from -20 to 120.
    SetFrame(layer, TRect{0, 0, size.width, size.height}.Moved((layer.Width() - size.width) / 2,
                                                               (layer.Height() - size.height) / 2));
}

// The slot that a layer names in place of a file; -1 for a file.
int SlotOf(const QString& picture)
{
    const auto slot = std::ranges::find_if(
        SlotPictures, [&](const char* name) { return picture.compare(name, Qt::CaseInsensitive) == 0; });
    return slot == std::end(SlotPictures) ? -1 : int(slot - SlotPictures);
}

// Adds the layer of one section on top of the document.
struct TLayerBuilder
{
    TqzImageVcl& img;
    const TSection section;
    const TTempletInput& input;
    const TAlmanac& almanac;

    // Relies on the creating call having made its new layer the current one, so it must not be
    // used for a section before that call.
    TqzLayer& Layer() const { return img.CurrentLayer(); }

    void Build() const
    {
        const QString type = section.Text("Type");
        // A slot whose picture is empty ends the work without a layer. Going on would dress the
        // layer below, which is still the current one.
        const int slot = SlotOf(section.Text("Picture"));
        Require(type == "日历" || type == "文字" || type == "图片");
        if (type == "日历")
            Calendar();
        else if (type == "文字")
            Text();
        else if (slot < 0)
            PlainPicture();
        else if (const TBitmap& photo = input.Pictures[slot]; !photo.Empty())
            UserPicture(photo);
        else
            return;
        // For a text, "Rotate" is a value in its font record, so only pictures are turned by
        // Alter.
        if (type == "图片")
            Alter();
        // Follows Alter, which can change the layer's size, because an alpha shape is fitted to
        // the final size.
        Dress();
        if (const QString frame = section.File("Frame"); !frame.isEmpty()) {
            Charge(SizeOf(Layer().Data));
            Require(FitPhotoFrame(img, frame, fsTemplate));
        }
    }

    void Calendar() const
    {
        TRiLiRcd calendar = DefaultCalendar();
        // Spaces, colours and day names keep the value of the default calendar where the section
        // has no key. The tables of member pointers share one order, so index 0 belongs to Font1
        // and Space1.
        SetDays(calendar, section.Text("Date", "当月"), input.Date);
        for (int i = 0; i < 3; ++i) {
            const QString n = QString::number(i + 1);
            TkvFontInfo& font = calendar.*CalendarFonts[i];
            font = FontInfoOf(section.Font("Font" + n, FontFrom(font), LargestCalendarFont));
            int32_t& space = calendar.*CalendarSpaces[i];
            space = section.Number("Space" + n, space, 0, LargestCalendarSpace);
            calendar.*CalendarSwitches[i] = section.Flag(CalendarSwitchKeys[i], true);
            calendar.*CalendarColors[i] = section.Number(ColorKeys[i], calendar.*CalendarColors[i]);
        }
        for (int day = 0; day < 7; ++day)
            SetDayName(calendar, day, section.Text(DayKeys[day], DayName(calendar, day)));
        calendar.nAlign = section.Number("Array", caGrid, caGrid, caColumn);
        Require(AddCalendarLayer(img, calendar, almanac));
    }

    void Text() const
    {
        const TFont face = section.Font("Font", {}, LargestSide);
        Require(CreateTextLayer(img, 0, 0, {})); // drawn when its record is complete
        TkvFont& font = Layer().nFont;
        // The record wants "\r\n" where Text gives '\n'. LetterFonts below reads the text back
        // from the record, so it must be set first.
        SetText(font.nText, section.Text("Text").replace('\n', "\r\n"));
        SetText(font.FontName, face.Name);
        font.FontSize = face.Size;
        font.FontColor = face.Color;
        font.FontStyle = face.Style;
        font.RCValue = section.Number("Rotate");
        font.nStyle = int16_t(section.Number("Array", tsLines, tsLines, ts3D));
        font.nOther = uint8_t(section.Number("Other", 0, 0, 255));
        font.nOptimize = uint8_t(section.Number("Optimize", 1, 0, 255));
        // A missing key sets 0, which fits the writer, as it leaves out zeros.
        for (const auto& [key, value] : TextKeys)
            font.*value = section.Number(key);
        font.nUseRTF = section.Flag("RichText");
        LetterFonts(font, face);
        TqzGraphic& graphic = Layer().nGraphic;
        graphic.ptsCount = section.Number("PtsCount");
        // Pen style and fill mode are stored as places in lists that the writer shares, not as the
        // values themselves.
        graphic.nPenStyle = ItemOr(PenStyles, section.Number("PenStyle"), psSolid);
        graphic.nFillMode = ItemOr(FillModes, section.Number("FillMode", 1), bsClear);
        graphic.nFillColor = clWhite; // inside an edge, as the text dialog fills it
        graphic.nPenWidth = uint8_t(section.Number("PenWidth", 0, 0, 255));
        graphic.nWidth = section.Number("GraphicWidth");
        SetLayerAngle(font, section.Number("Angle"));
        const TTextSpacing spacing{section.Number("LetterSpace"), section.Number("LineSpace")};
        if (spacing.letter != 0 || spacing.line != 0) // else "Rotate" may hold it
            SetSpacing(font, graphic, spacing);
        Require(ReDrawTextLayer(img, img.CurrID));
    }

    void LetterFonts(TkvFont& font, const TFont& face) const
    {
        constexpr int FontCount = std::size(TkvFont().Fnts);
        const QString text = TextOf(font.nText), letters = section.Text("Letters");
        int last = 0;
        // Each sign in the list stands for one character, and a line break counts once, at its
        // '\n'. For the text "a\r\nb" and the letters "021", the places 0, 2 and 3 get the fonts
        // 0, 2 and 1. A list that ends early leaves the remaining places as they are.
        for (int i = 0, letter = 0; i < text.size() && letter < letters.size(); ++i) {
            if (text.mid(i, 2) == "\r\n") // stored as one character
                continue;
            const int slot = letters[letter++].unicode() - OwnFont.unicode();
            Require(slot >= 0 && slot <= FontCount);
            font.nTextFontID[i] = uint8_t(slot);
            last = std::max(last, slot);
        }
        // Font 0 is the text's own, so font n lies in Fnts[n - 1]. Numbers below the highest one
        // are read even if no letter uses them; without a section they take name and size from the
        // text's font.
        for (int slot = 1; slot <= last; ++slot)
            font.Fnts[slot - 1] = FontInfoOf(section.Font("Font" + QString::number(slot), face, LargestSide));
    }

    // Without a right and a bottom edge, the picture keeps its size.
    TSize Box() const
    {
        const TSize box{section.Place("Right") - section.Place("Left"),
                        section.Place("Bottom") - section.Place("Top")};
        // An edge at 0 can be real. Left -200 and Top -100 with Right and Bottom 0 make a box of
        // 200 by 100, which counts. Left 10 and Top 10 alone make -10 by -10, which counts as no
        // box. Once Right or Bottom is set, a side that is not positive reaches Checked and is
        // refused.
        const bool given = box != TSize{} && (section.Place("Right") || section.Place("Bottom") ||
                                              (box.width > 0 && box.height > 0));
        return given ? Checked(box) : SizeOf(Layer().Data);
    }
    void Resample(TSize size) const
    {
        Charge(size);
        if (size != SizeOf(Layer().Data))
            Require(ReSetLayerSize(img, img.CurrID, {}, size));
    }

    void PlainPicture() const
    {
        // A layer's picture may be wholly clear, which reading it as a picture file would make opaque.
        const QString file = section.File("Picture");
        if (GetBitmapfileBit(file) == 32 && isBmpfile(file)) {
            QFile stored(file);
            const auto picture = stored.open(QIODevice::ReadOnly) ? ReadBmp(stored.readAll()) : std::nullopt;
            Require(picture && img.AddLayerFromBitmap(*picture));
        } else {
            Require(img.AddLayerFromFile(file));
        }
        // Box falls back to the size of the current layer, so it can only be asked once the
        // picture has been added.
        Resample(Box());
        if (const QString settings = section.File("Adjustment"); !settings.isEmpty())
            BecomeAdjustment(settings);
    }

    void BecomeAdjustment(const QString& settings) const
    {
        // The settings are a layered file of their own, whose first layer must be an adjustment.
        // The content is exchanged and not copied, so what this layer held before goes away with
        // the temporary document.
        const auto stored = std::make_unique<TqzImageVcl>();
        Require(LoadkvlFile(*stored, settings) && stored->Layers[0].IsAdjustment());
        ExchangeParts(Layer(), stored->Layers[0], lpContent);
    }

    void UserPicture(const TBitmap& photo) const
    {
        Charge(SizeOf(photo), ReadingCost);
        RequireMemory(img.AddLayerFromBitmap(photo));
        const TSize box = Box();
        // Take a photo of 400 by 300 and a box of 200 by 200. With UseCut the middle 300 by 300 is
        // kept and then scaled to the box. Without it the photo becomes 200 by 150 and gets clear
        // margins of 25 above and below. Either way the layer ends with the size of the box and
        // the photo keeps its proportions.
        if (section.Flag("UseCut")) {
            FrameMiddle(Layer(), Within(box, SizeOf(photo)));
            Resample(box);
        } else {
            Resample(Within(SizeOf(photo), box));
            FrameMiddle(Layer(), box);
        }
    }

    // Applies the effects, the skew and the rotation.
    void Alter() const
    {
        // Effects are numbered from 1 without gaps: the first missing or empty key ends the list.
        for (int i = 1; i <= MostEffects; ++i) {
            const QString effect = section.Text("Effect" + QString::number(i));
            if (effect.isEmpty())
                break;
            Require(ApplyEffect(img, img.CurrID, effect));
        }
        if (section.Flag("PXNC")) {
            const int x = section.Place("PXNCX"), y = section.Place("PXNCY");
            // The shift enlarges the layer whatever its sign: 200 by 100 with PXNCX -50 is charged
            // as 250 by 100. The result must also keep to the limits of a canvas.
            Charge(Checked({Layer().Width() + std::abs(x), Layer().Height() + std::abs(y)}));
            const TBitmap colors = Layer().Data, alpha = Layer().mark8;
            Require(layerToPingXingSiBianXingEx(img, img.CurrID, colors, alpha, true, true, clBlack, x, y));
        }
        // Whole turns drop out: 360 becomes 0 and is skipped, 450 becomes 90. The turned size is
        // worked out first, so that it is charged before the picture is made.
        if (const int angle = section.Number("Rotate") % 360) {
            TSize size;
            AcRevolveWidth(Layer().Width(), Layer().Height(), angle, size.width, size.height);
            Charge(size);
            Require(RevolveLayer(img, img.CurrID, angle, 0, 0, false));
        }
    }

    // Sets name, place, alpha, mask and style.
    void Dress() const
    {
        TqzLayer& layer = Layer();
        layer.nName = section.Text("Name", layer.nName);
        // The place must be set before LimitAlpha, which uses it to find the layer's part of the
        // shape.
        layer.lx = section.Place("Left");
        layer.ly = section.Place("Top");
        layer.nShow = !section.Flag("Hidden");
        if (const QString file = section.File("Alpha"); !file.isEmpty())
            LimitAlpha(file);
        if (const QString file = section.File("Mask"); !file.isEmpty()) {
            const auto mask = ReadMaskPicture(file);
            Require(mask && img.SetMarkBmp(img.CurrID, *mask));
        }
        if (const QString file = section.File("Style"); !file.isEmpty()) {
            Charge(SizeOf(layer.Data));
            Require(LoadLayerStyle(img, img.CurrID, file) && RefLayerStyle(img, img.CurrID));
        }
    }

    // Cuts the layer to a shape, which has its own place on the canvas or is stretched over the layer.
    void LimitAlpha(const QString& file) const
    {
        TqzLayer& layer = Layer();
        auto plane = ReadMaskPicture(file);
        Require(plane.has_value());
        TBitmap shape(layer.Width(), layer.Height());
        // With AlphaPos the shape stays where it is on the canvas: a layer at 120 with AlphaPosX
        // 100 takes the plane from column 20 on. Otherwise the whole plane is stretched over the
        // layer.
        if (section.Flag("AlphaPos"))
            shape = PartOf(*plane,
                           shape.Box().Moved(layer.lx - section.Place("AlphaPosX"),
                                             layer.ly - section.Place("AlphaPosY")),
                           clBlack);
        else
            StretchHalfTone(shape, shape.Box(), *plane, plane->Box());
        // The smaller value wins, so a shape can only take opacity away: an alpha of 200 stays 200
        // under white and becomes 0 under black.
        for (int y = 0; y < shape.Height(); ++y)
            for (int x = 0; x < shape.Width(); ++x)
                layer.mark8.Row(y)[x] = std::min(layer.mark8.Row(y)[x], LumaOf(shape.Pixel(x, y)));
    }
};

// The bytes of the files that the layers name.
qint64 SizeOfFiles(const TIni& ini, const QString& folder, int count)
{
    // A set, so that a file shared by several layers counts once. Names that are not plain are
    // passed over here and refused by File when their layer is built.
    std::set<QString> files;
    for (int i = 0; i < count; ++i)
        for (const char* key : {"Picture", "Alpha", "Mask", "Style", "Frame"})
            if (const auto file = ini.Value("Layer" + QString::number(i), key);
                file && IsPlainFileName(*file))
                files.insert(FindFile(folder + *file));
    return std::accumulate(files.begin(), files.end(), qint64(0),
                           [](qint64 sum, const QString& file) { return sum + FileSizeOf(file); });
}

// The pixels of the user's pictures that the layers show.
qint64 PixelsOfPictures(const TIni& ini, const TTempletInput& input, int count)
{
    std::set<int> shown;
    for (int i = 0; i < count; ++i)
        shown.insert(SlotOf(ini.Value("Layer" + QString::number(i), "Picture").value_or(QString())));
    // Layers without a slot gave -1, which is no index into Pictures. A slot shown by several
    // layers is in the set once.
    shown.erase(-1);
    return std::accumulate(shown.begin(), shown.end(), qint64(0), [&](qint64 sum, int slot) {
        return sum + qint64(input.Pictures[slot].Width()) * input.Pictures[slot].Height();
    });
}

void Build(TqzImageVcl& img, const QString& path, const TTempletInput& input, const TAlmanac& almanac)
{
    const TIni ini = Opened(path);
    const TSection head = HeadOf(ini, path);
    // Comes before the other values of the head, so that a newer template gets the message about
    // its version even if those values would be refused.
    if (head.Number("MinVer") >= FirstNewerVersion)
        throw TRefusal{"此模板需要更高版本的软件。"};
    const TSize size = Checked({head.Number("Width"), head.Number("Height")});
    const int count = head.Number("LayerCount", 0, 1, MaxLayers);
    RequireMemory(img.CreatePicLayers(false, head.Number("BackColor", clWhite), 24, size.width, size.height));
    img.BackType = head.Flag("BackType");
    img.PicDPI = Clamp(head.Number("DPI", 96), 1, 10'000);

    TqzLayer clear = std::move(img.Layers[0]); // the only layer when the template adds none
    img.RemoveLayer(0);
    // The canvas counts in full and the shown pictures by a quarter. A canvas of 1000 by 800 and
    // one picture of 2000 by 1600 give 800,000 + 3,200,000 / 4 = 1,600,000 pixels.
    const qint64 pixels = qint64(size.width) * size.height + PixelsOfPictures(ini, input, count) / 4;
    const TDrawBudget budget(TDrawBudget::Allowed(SizeOfFiles(ini, head.folder, count), pixels));
    try {
        for (int i = 0; i < count; ++i)
            TLayerBuilder{img, {ini, head.folder, "Layer" + QString::number(i)}, input, almanac}.Build();
    } catch (const std::bad_alloc&) {
        // With the budget overdrawn, the failure is told as a damaged template. With budget left
        // it goes on to BuildTemplet, which reports a lack of memory.
        Require(budget.Left() >= 0);
        throw;
    }
    // Slots without a picture add nothing, so there may be no layer yet, and CurrID would become
    // -1.
    if (img.LayerCount == 0)
        img.Layers[img.LayerCount++] = std::move(clear);
    img.CurrID = img.LayerCount - 1;
    RequireMemory(img.UpdateShowBmp());
}
}

QStringList TempletDates()
{
    // The order is fixed, since SetDays works out the days from the place in this list. Templates
    // store the wording itself, so a changed one would no longer be found.
    QStringList dates{"当前星期", "前一星期", "后一星期", "当月", "前一月", "后一月"};
    for (int month = 1; month <= 12; ++month)
        dates << QString("当年第%1月").arg(month);
    return dates;
}

TTempletHead ReadTempletHead(const QString& path)
{
    TTempletHead result;
    try {
        const TIni ini = Opened(path);
        const TSection head = HeadOf(ini, path);
        result.DateControl = head.Flag("DateControlVisible");
        for (int i = 0; i < TempletSlots; ++i) {
            // The numbers differ by one: the second slot reads Button1Caption and Button1Visible,
            // but UserSet2. A needed picture shows its button even without the Visible key.
            const QString button = SlotButtons[i];
            const bool needed = head.Flag("UserSet" + QString::number(i + 1));
            result.Buttons[i] = {head.Text(button + "Caption"), needed || head.Flag(button + "Visible"),
                                 needed};
        }
        // Read last, so that a preview that is refused leaves the buttons in the result.
        result.Preview = head.File("Zoom");
    } catch (const TRefusal&) { // building it tells the user
    }
    return result;
}

std::optional<QString> BuildTemplet(TqzImageVcl& img, const QString& path, const TTempletInput& input,
                                    const TAlmanac& almanac)
{
    try {
        Build(img, path, input, almanac);
        return {};
    } catch (const TRefusal& refusal) {
        return refusal.Message;
    } catch (const std::bad_alloc&) {
        return "内存不足";
    }
}
