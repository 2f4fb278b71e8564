#pragma once
// An editor in this process, for the way of a frame there and back.

#include "codecs/bmp.h"
#include "codecs/pictures.h"
#include "link/exchange.h"
#include "link/link.h"

#include <gtest/gtest.h>

inline QString Exchange()
{
    return GetTempDir() + "IMG_EDIT.bmpt";
}

// Another program in this process. Its socket goes under another number, since programs do not find
// themselves.
class TStandIn
{
public:
    TStandIn(const QString& process, const QString& caption, std::function<int(int, int)> answer)
        : path(GetTempDir() + "link/" + process), link({"TForm1", caption, {}}, {std::move(answer), {}, {}})
    {
        const QString own = GetTempDir() + "link/" + QString::number(QCoreApplication::applicationPid());
        for (const char* part : {"", ".window"})
            EXPECT_EQ(rename(qPrintable(own + part), qPrintable(path + part)), 0);
    }
    ~TStandIn()
    {
        QFile::remove(path + ".window");
        QFile::remove(path);
    }

private:
    const QString path;
    TLink link;
};

// An editor whose user has one thing in mind.
class TFakeEditor
{
public:
    using TEdit = std::function<void(TBitmap& picture)>;

    explicit TFakeEditor(
        TEdit edit = [](TBitmap& picture) { picture.Fill(0xFF); }, const QString& process = "1")
        : Edit(std::move(edit)),
          window(process, EditorCaptionPart, [this](int w, int l) { return Answer(w, l); })
    {
    }

    void Save() const
    {
        TBitmap picture = ReadPicture(Exchange()).value().Bitmap;
        Edit(picture);
        EXPECT_TRUE(ReplaceFile(Exchange(), WriteBmp(picture)));
    }

    TEdit Edit;
    // Holds is true from message 100/100 until 100/200 has been served. Busy makes the editor
    // answer 0 to everything.
    bool Holds = false, Busy = false;
    int Opened = 0;

private:
    int Answer(int wParam, int lParam)
    {
        if (Busy)
            return 0;
        if (wParam == 100 && lParam == 100) {
            Holds = true;
            ++Opened;
        }
        if (wParam == 100 && lParam == 200) {
            if (!Holds)
                return 0;
            // An empty Edit leaves the exchange file as it was, yet the message still counts as
            // done.
            if (Edit)
                Save();
            Holds = false;
        }
        return lParam == 300 && Holds ? 0 : MessageDone;
    }

    // Declared last, so the fields that Answer reads exist before the link can call it. The
    // function passed in keeps this object's address, so the editor must stay where it was built.
    TStandIn window;
};

inline TPixel32 Opaque(TColor color)
{
    return {BlueOf(color), GreenOf(color), RedOf(color), 255};
}

template <class F> void ForPixels(TBitmap& picture, F change)
{
    for (int y = 0; y < picture.Height(); ++y)
        for (int x = 0; x < picture.Width(); ++x)
            change(picture.Pixels32(y)[x], x, y);
}

inline TFakeEditor::TEdit Paint(TColor color, int width = 100)
{
    return [=](TBitmap& picture) {
        ForPixels(picture, [&](TPixel32& pixel, int x, int) {
            if (x < width)
                pixel = Opaque(color);
        });
    };
}

// As the editor's user sees them: 0xRRGGBB, or -1 for clear.
inline std::vector<int> Seen(const TBitmap& picture)
{
    std::vector<int> colors;
    for (int y = 0; y < picture.Height(); ++y)
        for (int x = 0; x < picture.Width(); ++x) {
            const TPixel32 p = picture.Pixels32(y)[x];
            // Rounds to the nearest value: part 0 at alpha 128 gives (0 + 32385 + 127) / 255 =
            // 127. At alpha 255 the part comes out unchanged.
            const auto onwhite = [&](int part) { return (part * p.a + 255 * (255 - p.a) + 127) / 255; };
            colors.push_back(p.a < 128 ? -1 : onwhite(p.r) << 16 | onwhite(p.g) << 8 | onwhite(p.b));
        }
    return colors;
}
