/*
 * Builds, empties and names the layers of a document and draws the checkered bitmap kept in
 * BackBmp. CreatePicLayers first empties the document with FreePicLayers and calls it again on
 * failure, so a caller finds either one finished layer or none. The two naming methods share one
 * search through the present layers, but each counts with its own numbers.
 */
#include "model/document.h"

#include "platform/threads.h"

#include <QHash>

bool TqzImageVcl::CreatePicLayers(bool UseBkCor, TColor BkCor, uint8_t Bits, int Widthx, int Heightx)
{
    FreePicLayers();
    if (Widthx < 1 || Heightx < 1)
        return false;
    const bool done = Attempt([&] {
        TqzLayer& layer = Layers[0];
        // The count is set before the bitmaps are allocated. FreePicLayers clears just the first
        // LayerCount slots, so a half-built layer would otherwise survive a failure.
        LayerCount = 1;
        CurrID = 0;
        layer.nName = QStringLiteral("背景图层");
        layer.Data = TBitmap(Widthx, Heightx, 24);
        if (UseBkCor)
            layer.Data.FillColor(BkCor);
        layer.mark8 = TBitmap::Raw(Widthx, Heightx, 8);
        // With a background colour the layer starts opaque (255), otherwise fully clear (0).
        layer.mark8.Fill(UseBkCor ? 255 : 0);

        PicWidth = Widthx;
        PicHeight = Heightx;
        BackType = UseBkCor;
        backColor = BkCor;
        BitCount = Bits;
        ZoomValue = 1;
        CanDraw = true;
        return RedrawBackBmp() && UpdateShowBmp() && RefZoom();
    });
    if (!done)
        FreePicLayers();
    return done;
}

void TqzImageVcl::FreePicLayers()
{
    CanDraw = false;
    for (int i = 0; i < LayerCount; ++i)
        Layers[i] = {};
    // Reset after the loop, which needs the old count.
    LayerCount = 0;
    ShowBmp = {};
    BackBmp = {};
    gifPal = nullptr;
}

bool TqzImageVcl::RedrawBackBmp()
{
    return Attempt([&] {
        if (BackBmp.Bits() != 8 || BackBmp.Width() != PicWidth || BackBmp.Height() != PicHeight)
            BackBmp = TBitmap::Raw(PicWidth, PicHeight, 8);
        // Bit 4 of x ^ y flips every 16 pixels: (0, 0) gives 192, (16, 0) gives 255 and (16, 16)
        // gives 192 again.
        for (int y = 0; y < PicHeight; ++y)
            for (int x = 0; x < PicWidth; ++x)
                BackBmp.Row(y)[x] = (x ^ y) & 16 ? 255 : 192;
        return true;
    });
}

// The first free name with a number above `last`. `last` becomes that number.
static QString NextName(const TqzImageVcl& img, const QString& prefix, int& last)
{
    const auto taken = [&](const QString& name) {
        return std::any_of(img.Layers, img.Layers + img.LayerCount,
                           [&](const TqzLayer& layer) { return layer.nName == name; });
    };
    QString name;
    // Counts up at least once, so the number of a deleted layer is not handed out again. With
    // `last` at 2 and number 3 taken by a renamed layer, the result ends in 4.
    do
        name = prefix + QString::number(++last);
    while (taken(name));
    return name;
}

QString TqzImageVcl::GetNextLayerName()
{
    return NextName(*this, QStringLiteral("图层 "), TheLastLayerID);
}

QString TqzImageVcl::GetNextLayerNameEx(int nType)
{
    static const QHash<int, QString> prefixes{{lkText, "文本层 "},
                                              {lkInvert, "反色调整 "},
                                              {lkGray, "灰度调整"},
                                              {lkBrightContrast, "亮度对比度调整 "},
                                              {lkSaturation, "饱和度调整 "},
                                              {lkRGB, "三原色调整 "},
                                              {lkLevels, "色阶调整 "},
                                              {lkCurve, "曲线调整 "},
                                              {lkHSL, "色相饱和度调整 "},
                                              {lkColorBalance, "色彩平衡调整 "},
                                              {lkChannelMixer, "通道混合调整 "}};
    // A type without an entry shares its prefix with GetNextLayerName but not its counter; the
    // search for taken names keeps the two apart.
    return NextName(*this, prefixes.value(nType, "图层 "), TheLastLayerExID[static_cast<uint8_t>(nType)]);
}

void TqzImageVcl::UseMachineThreads()
{
    ThreadCount = MachineThreads();
    CanUseThread = ThreadCount > 1;
}
