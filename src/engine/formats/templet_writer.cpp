/*
 * Writes a document as a template: a description, a preview, and the pictures, masks, styles and
 * adjustment settings of its layers. The files are first made in a temporary folder inside the
 * target folder, while a list collects their names. The description is saved when all layers are
 * done, and stands last in that list. The finished files are then renamed into the target one by
 * one, with replaced files kept aside until the end. A failed step throws or undoes the renames,
 * and the caller gets false.
 */
#include "codecs/bmp.h"
#include "codecs/jpeg.h"
#include "formats/export_bitmaps.h"
#include "formats/layer_parts.h"
#include "formats/layered_files.h"
#include "formats/templet.h"
#include "formats/templet_keys.h"
#include "layerstyle/style_file.h"
#include "model/size.h"
#include "platform/files.h"
#include "platform/numbers.h"
#include "platform/settings.h"
#include "raster/rotate.h"
#include "text3d/style_lists.h"
#include "text3d/text_layers.h"

#include <QTemporaryDir>

#include <set>

namespace
{
struct TWriteFailed
{
};

void Require(bool done)
{
    if (!done)
        throw TWriteFailed();
}

TBitmap PreviewOf(const TBitmap& picture)
{
    // A picture of 1024 by 512 gives the scale 8 and a preview of 128 by 64; a smaller one is
    // enlarged until its longer side is 128. An empty picture would give the scale 0, so Head
    // checks ShowBmp before the call.
    const double scale = std::max(picture.Width(), picture.Height()) / double(TempletPreviewSide);
    TBitmap preview(std::max(1, Round(picture.Width() / scale)),
                    std::max(1, Round(picture.Height() / scale)));
    StretchHalfTone(preview, preview.Box(), picture, picture.Box());
    return preview;
}

// Whether the record of the layer's last rotation is still valid: it must give the layer's present size. It
// only holds whole degrees, so the tenths around its angle are tried as well.
bool IsTurned(const TqzLayer& layer)
{
    const TqzGraphic& turn = layer.nGraphic;
    if (turn.ptsCount != 2 || turn.pts[8] != TPoint{10, 10} || turn.nWidth < 1 || turn.nHeight < 1)
        return false;
    // For an angle of 30, the sizes at 295 to 305 tenths of a degree are compared with the
    // layer's.
    for (int tenths = -5; tenths <= 5; ++tenths) {
        TSize size;
        AcRevolveWidthEx(turn.nWidth, turn.nHeight, turn.nAngle % 360 * 10 + tenths, size.width, size.height);
        if (size == SizeOf(layer.Data))
            return true;
    }
    return false;
}

// Writes all files of a template into an empty folder.
class TWriter
{
public:
    // The folder must end in a slash, since names are appended to it directly. File names begin
    // with the name of the template, which keeps several templates in one folder apart.
    TWriter(const TqzImageVcl& img, const TTempletRoles& roles, const QString& folder, const QString& name)
        : img(img), roles(roles), folder(folder), name(name), ini(folder + name + ".templet")
    {
    }

    // The names of the files, the description last.
    QStringList Write()
    {
        Head();
        for (int i = 0; i < img.LayerCount; ++i)
            Layer(i);
        // Saved only now, because each layer adds its keys. The name goes to the end of the list,
        // so the description is put in place after the files that it refers to.
        Require(ini.Save());
        return files << name + ".templet";
    }

private:
    void Put(const QString& key, QString text)
    {
        // The pair is replaced first, or it would become two separators. So "a\r\nb" is stored
        // with a single one, which the builder turns back into "\r\n".
        text.replace("\r\n", "\n").replace('\r', StoredLineBreak).replace('\n', StoredLineBreak);
        ini.SetValue(section, key, text);
    }
    void Put(const QString& key, int value) { ini.SetValue(section, key, QString::number(value)); }
    void PutIfSet(const QString& key, int value)
    {
        if (value != 0)
            Put(key, value);
    }
    void PutFile(const QString& key, const QString& ending, const QByteArray& content)
    {
        // Empty content counts as a failure, so no key names a file without bytes.
        Require(!content.isEmpty() && ReplaceFile(folder + name + ending, content));
        files << name + ending;
        Put(key, name + ending);
    }
    void PutFont(const QString& key, const QString& own, const TFont& font)
    {
        Put(key, own);
        // Keys go into the current section. It is switched to the font's own one and must be set
        // back, or the layer's next keys would land among those of the font.
        const QString layer = std::exchange(section, own);
        Put("Name", font.Name);
        Put("Size", font.Size);
        Put("Color", font.Color);
        for (int bit = 0; bit < 4; ++bit)
            Put(FontStyleKeys[bit], font.Style >> bit & 1);
        section = layer;
    }

    void Head()
    {
        section = "Templet";
        Require(!img.ShowBmp.Empty());
        PutFile("Zoom", "Zoom.jpg", WriteJpeg(PreviewOf(img.ShowBmp), {.Quality = 90}));
        // Without a value the key is left out, while false is written as 0.
        if (roles.DateControl)
            Put("DateControlVisible", *roles.DateControl);
        for (int slot = 0; slot < TempletSlots; ++slot) {
            Put(SlotButtons[slot] + QString("Caption"), roles.Slots[slot].Caption);
            Put(SlotButtons[slot] + QString("Visible"), roles.Slots[slot].Layer >= 0);
        }
        Put("HintVisible", 0);
        Put("BackColor", img.backColor);
        PutIfSet("BackType", img.BackType != 0);
        Put("Width", img.PicWidth);
        Put("Height", img.PicHeight);
        Put("LayerCount", img.LayerCount);
        const TTempletSlot& first = roles.Slots[0];
        // Marks the first picture as needed, which makes the reader show its button in any case.
        // The other slots get no such key and stay optional.
        if (first.Layer >= 0)
            Put("UserSet1", 1);
        Put("MinVer", 62);
        Put("DPI", img.PicDPI);
        if (first.Layer >= 0 && first.Cut) {
            Put("UseSel", 1);
            Put("SelImage", 1);
            Put("SelWidth", img.Layers[first.Layer].Width());
            Put("SelHeight", img.Layers[first.Layer].Height());
        }
    }

    void Layer(int index)
    {
        const TqzLayer& layer = img.Layers[index];
        number = QString::number(index);
        section = "Layer" + number;
        const auto calendar = std::ranges::find(roles.Calendars, index, &TTempletCalendar::Layer);
        const auto slot = std::ranges::find(roles.Slots, index, &TTempletSlot::Layer);
        const bool isCalendar = calendar != roles.Calendars.end();
        // The description has no keys for the places of free letters or for a 3-D text.
        const bool isText =
            layer.nType == lkText && layer.nFont.nStyle != tsFree && layer.nFont.nStyle != ts3D;
        // Texts with free letters and 3-D texts count as pictures here, so they are stored as
        // drawn.
        const bool isPicture = !isCalendar && !isText;

        Put("Type", isCalendar ? "日历" : isText ? "文字" : "图片");
        Put("Name", layer.nName);
        if (layer.UseMark)
            PutFile("Mask", "Mask" + number + ".bmp",
                    WriteBmp(layer.IsAdjustment() ? TBitmap(layer.Mark) : WholeMask(layer)));
        // The name joins the list before the file is saved, so that files.last() serves both as
        // path and as value of the key.
        files << name + "LayerStyle" + number + ".style";
        Require(SaveLayerStyle(img, index, folder + files.last()));
        Put("Style", files.last());
        Put("Left", layer.lx);
        Put("Top", layer.ly);
        // The box is for pictures only. Calendars and texts are drawn anew and get their size from
        // that.
        Put("Right", isPicture ? layer.lx + layer.Width() : 0);
        Put("Bottom", isPicture ? layer.ly + layer.Height() : 0);
        PutIfSet("Hidden", !layer.nShow && slot == roles.Slots.end()); // the user's own picture always shows
        if (isCalendar)
            Calendar(*calendar);
        else if (isText)
            Text(layer);
        else if (slot != roles.Slots.end())
            UserPicture(index, int(slot - roles.Slots.begin()));
        else
            PlainPicture(index);
    }

    void Calendar(const TTempletCalendar& calendar)
    {
        const TRiLiRcd& settings = calendar.Settings;
        Put("Rotate", 0);
        Put("Date", calendar.Date);
        constexpr const char* fonts[] = {"FontXQ", "FontGL", "FontNL"};
        // The section of a font carries the index of its layer: in layer 3, the key Font1 leads to
        // FontXQ3. This keeps the fonts of several calendars apart.
        for (int i = 0; i < 3; ++i)
            PutFont("Font" + QString::number(i + 1), fonts[i] + number, FontFrom(settings.*CalendarFonts[i]));
        for (int i = 0; i < 3; ++i)
            Put(CalendarSwitchKeys[i], settings.*CalendarSwitches[i]);
        for (int i = 0; i < 3; ++i)
            Put(ColorKeys[i], settings.*CalendarColors[i]);
        for (int day = 0; day < 7; ++day)
            Put(DayKeys[day], DayName(settings, day));
        for (int i = 0; i < 3; ++i)
            Put("Space" + QString::number(i + 1), settings.*CalendarSpaces[i]);
        Put("Array", settings.nAlign);
    }

    void Text(const TqzLayer& layer)
    {
        const TkvFont& font = layer.nFont;
        Put("Text", TextOf(font.nText));
        PutFont("Font", "Font" + number,
                {TextOf(font.FontName), font.FontSize, font.FontStyle, font.FontColor});
        Put("Rotate", font.RCValue);
        Put("Array", font.nStyle);
        Put("Other", font.nOther);
        Put("Optimize", font.nOptimize);
        Put("PtsCount", layer.nGraphic.ptsCount);
        Put("PenStyle", IndexOr(PenStyles, layer.nGraphic.nPenStyle, 0));
        Put("FillMode", IndexOr(FillModes, layer.nGraphic.nFillMode, 1));
        Put("PenWidth", layer.nGraphic.nPenWidth);
        Put("GraphicWidth", layer.nGraphic.nWidth);
        const TTextSpacing spacing = SpacingOf(font, layer.nGraphic);
        PutIfSet("LetterSpace", spacing.letter);
        PutIfSet("LineSpace", spacing.line);
        PutIfSet("Angle", LayerAngle(font));
        for (const auto& [key, value] : TextKeys)
            PutIfSet(key, font.*value);
        PutIfSet("RichText", font.nUseRTF);
        if (font.nUseRTF)
            LetterFonts(font);
    }

    void LetterFonts(const TkvFont& font)
    {
        const QString text = TextOf(font.nText);
        QString letters;
        std::set<int> used;
        // The counting must match the builder's LetterFonts: "a\r\nb" gives three signs, for the
        // a, the '\n' and the b.
        for (int i = 0; i < text.size(); ++i) {
            if (text.mid(i, 2) == "\r\n") // stored as one character
                continue;
            letters += QChar(OwnFont.unicode() + font.nTextFontID[i]);
            used.insert(font.nTextFontID[i]);
        }
        // Font 0 is the text's own, which is already written. If no other font is used, the key
        // "Letters" is left out too.
        used.erase(0);
        if (!used.empty())
            Put("Letters", letters);
        for (const int slot : used) {
            // Font 2 of the text in layer 3 has the key Font2 and lies in the section Font3Font2.
            const QString key = "Font" + QString::number(slot);
            PutFont(key, "Font" + number + key, FontFrom(font.Fnts[slot - 1]));
        }
    }

    // Of several slots that name the layer, the first gives the picture and the last the flags.
    void UserPicture(int index, int slot)
    {
        const TqzLayer& layer = img.Layers[index];
        const TTempletSlot& flags =
            *std::ranges::find(roles.Slots.rbegin(), roles.Slots.rend(), index, &TTempletSlot::Layer);
        Put("Picture", SlotPictures[slot]);
        Put("Rotate", 0);
        if (flags.Alpha) {
            PutFile("Alpha", "Alpha" + number + ".bmp", WriteBmp(layer.mark8));
            // The shape keeps its own place because Left and Top may be replaced below. The
            // builder subtracts the two, so the shape stays where it was on the canvas.
            Put("AlphaPos", 1);
            Put("AlphaPosX", layer.lx);
            Put("AlphaPosY", layer.ly);
        }
        // Left and Top give the corner after the turn, Right and Bottom add the size before it. A
        // picture of 200 by 100 turned by 90 degrees covers 100 by 200; the builder fits the new
        // one into 200 by 100, turns it and then puts it at Left and Top.
        if (IsTurned(layer)) {
            const TqzGraphic& turn = layer.nGraphic;
            // Turned by whole degrees, the picture can have another size. Its centre stays the same.
            TSize size;
            AcRevolveWidth(turn.nWidth, turn.nHeight, turn.nAngle, size.width, size.height);
            // Half the difference moves the corner: a layer at 50 that is 104 wide, but 100 with
            // whole degrees, starts at 52.
            const int left = layer.lx + (layer.Width() - size.width) / 2,
                      top = layer.ly + (layer.Height() - size.height) / 2;
            Put("Left", left);
            Put("Top", top);
            Put("Rotate", turn.nAngle);
            Put("Right", left + turn.nWidth);
            Put("Bottom", top + turn.nHeight);
        }
        if (flags.Cut)
            Put("usecut", 1);
        if (flags.Cut && slot == 0)
            Put("mustzoom", 1);
    }

    void PlainPicture(int index)
    {
        TBitmap picture(1, 1, 32); // clear: an adjustment layer has no pixels of its own
        const TqzLayer& layer = img.Layers[index];
        // An adjustment layer, or one without pixels, keeps the clear picture of 1 by 1, so the
        // key "Picture" has a file in this case too.
        if (!layer.IsAdjustment() && !layer.Data.Empty())
            Require(OutLayerBitmap(img, index, clWhite, picture));
        PutFile("Picture", "LayerBitmap" + number + ".bmp", WriteBmp(picture));
        Put("Rotate", 0);
        if (layer.IsAdjustment())
            Adjustment(layer);
    }

    // The settings lie in a layered file of this layer alone.
    void Adjustment(const TqzLayer& layer)
    {
        const auto alone = std::make_unique<TqzImageVcl>();
        Require(alone->CreatePicLayers(true, clWhite, 24, 1, 1));
        // The exchange changes both sides and the document is const, so a copy gives its content
        // away.
        TqzLayer copy = layer;
        ExchangeParts(alone->Layers[0], copy, lpContent);
        files << name + "Adjustment" + number + ".set";
        Require(alone->UpdateShowBmp() && SaveTokvlFileWithZlib(*alone, folder + files.last()));
        Put("Adjustment", files.last());
    }

    const TqzImageVcl& img;
    const TTempletRoles& roles;
    const QString folder, name;
    TIni ini;
    QString section, number; // the section being written, and the index of its layer
    QStringList files;
};

// Moves the files in their order. When one fails, those that were replaced come back.
bool PutInPlace(const QStringList& files, const QString& from, const QString& to)
{
    std::vector<std::pair<QString, QString>> moved;
    const auto move = [&](const QString& source, const QString& target) {
        if (!QDir().rename(source, target))
            return false;
        moved.emplace_back(source, target);
        return true;
    };
    for (const QString& file : files) {
        // An older file moves to the temporary folder under the number of moves made so far, which
        // grows with each move and so is not used twice. If the first file replaces an older one,
        // that one becomes 0, the new file is the second move, and the next older file becomes 2.
        const bool free =
            !QFileInfo(to + file).isFile() || move(to + file, from + QString::number(moved.size()));
        if (free && move(from + file, to + file))
            continue;
        // Goes backwards, because a new file must leave its place before the older one can return
        // to it.
        for (auto step = moved.rbegin(); step != moved.rend(); ++step)
            QDir().rename(step->second, step->first);
        return false;
    }
    return true;
}
}

bool WriteTemplet(const TqzImageVcl& img, const TTempletRoles& roles, const QString& folder,
                  const QString& name)
{
    if (!QDir().mkpath(folder))
        return false;
    // Lies inside the target folder, so the files are renamed within it and not copied from
    // elsewhere. At the end of its scope it is deleted with what is left in it: the older files
    // after a success, the new ones after a failure.
    const QTemporaryDir aside(folder + "/.export-XXXXXX");
    const QString made = aside.path() + '/';
    try {
        // The writer finishes its whole list before the first rename, so a failure while writing
        // leaves the older template untouched.
        return aside.isValid() && Attempt([&] {
                   return PutInPlace(TWriter(img, roles, made, name).Write(), made, folder + '/');
               });
    } catch (const TWriteFailed&) {
        return false;
    }
}
