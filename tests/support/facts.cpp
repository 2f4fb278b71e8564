/*
 * Turns a document into a flat map of short texts and compares two such maps, so that a test can
 * name each field that changed. FactsOf writes simple fields as readable values, and pictures and
 * binary records as checksums. Difference takes two of these maps and returns the keys whose texts
 * differ. FullDocument and SelectSquare supply input: the first builds a document of four layers,
 * the second replaces the selection of an existing one.
 */
#include "support/facts.h"

#include "support/golden.h"

#include <cstring>

namespace
{
// One checksum stands for all bytes of the record, so a mismatch tells that the record changed but
// not in which field.
template <class T> QString Crc(const T& record)
{
    return CrcText(&record, sizeof record);
}

// Keeps the alpha plane and drops the colours. For N(w,h,seed) these values come from a generator
// of their own, started at seed + 1.
TBitmap Grey(const char* picture)
{
    return PictureOf(picture).alpha;
}
}

// Layers below first get no L keys, yet "layers" still counts them and "current" stays an index
// into the whole document.
TFacts FactsOf(const TqzImageVcl& img, int first)
{
    const TSelRgn& sel = img.SelRgn;
    // A background of red 240, green 192 and blue 128 reads #F0C080. The selection reads "none"
    // while nSeled is false, whatever its region holds; a selection without points ends in
    // 00000000.
    TFacts facts{
        {"canvas", QString("%1x%2").arg(img.PicWidth).arg(img.PicHeight)},
        {"back", img.BackType ? "#" + QString("%1%2%3")
                                          .arg(RedOf(img.backColor), 2, 16, QChar('0'))
                                          .arg(GreenOf(img.backColor), 2, 16, QChar('0'))
                                          .arg(BlueOf(img.backColor), 2, 16, QChar('0'))
                                          .toUpper()
                              : "transparent"},
        {"layers", QString::number(img.LayerCount)},
        {"current", QString::number(img.CurrID)},
        {"dpi", QString::number(img.PicDPI)},
        {"guides",
         [&] {
             // A guide of Kind 0 at 12 reads h12, one of another Kind at 30 reads v30. The order
             // of CKLines is kept, so the same guides in another order are a difference.
             QStringList texts;
             for (const TGuide& guide : img.CKLines)
                 texts << QString("%1%2").arg(guide.Kind ? "v" : "h").arg(guide.Pos);
             return texts.join(',');
         }()},
        {"hide", QString::number(img.HideCKLines)},
        {"lock", QString::number(img.LockCKLines)},
        {"title", Escaped(img.nfiletitle)},
        {"author", Escaped(img.nfilewriter)},
        {"company", Escaped(img.nfileCompany)},
        {"memo", Escaped(img.nfilememo)},
        {"selection", sel.nSeled ? QString("%1,%2,%3:").arg(sel.Lx).arg(sel.Ly).arg(sel.nType) +
                                       Fingerprint(sel.nRgn) +
                                       CrcText(sel.nRgnPts.data(), sel.nRgnPts.size() * sizeof(TPoint))
                                 : "none"},
    };
    for (int i = first; i < img.LayerCount; ++i) {
        const TqzLayer& l = img.Layers[i];
        // With first = 2 the name of Layers[2] gets the key L0.name.
        const auto add = [&](const char* key, const QString& value) {
            facts[QString("L%1.%2").arg(i - first).arg(key)] = value;
        };
        add("name", Escaped(l.nName));
        add("kind", QString::number(l.nType));
        add("pos", QString("%1,%2").arg(l.lx).arg(l.ly));
        // Fifteen significant digits hide the rounding noise of a double: 0.1 + 0.2 reads 0.3.
        add("opacity", QString::number(l.Transparency, 'g', 15));
        add("mode", QString::number(l.AC));
        add("show", QString::number(l.nShow));
        add("state", QString::number(l.nState));
        add("group", QString::number(l.nLayerGroup));
        add("data", Fingerprint(l.Data));
        add("alpha", Fingerprint(l.mark8));
        // A mask that is not in use reads "none", even when Mark still holds pixels.
        add("mask", l.UseMark ? Fingerprint(l.Mark) : "none");
        add("text", TextOf(l.nFont.nText));
        add("nFont", Crc(l.nFont));
        add("nGraphic", Crc(l.nGraphic));
        add("nRiLiInfo", Crc(l.nRiLiInfo));
        QStringList on;
// The name of the member is also the text in the list, so renaming a member changes the fact. The
// order of the lines below is the order in the text.
#define ON(name)                                                                                             \
    if (l.name)                                                                                              \
    on << #name
        ON(nProjection);
        ON(nInnerProjection);
        ON(nInnerLight);
        ON(nOutLight);
        ON(nInnerBevel);
        ON(nDrawFrame);
        ON(nDesignAdd);
        ON(nColorAdd);
        ON(nShadeAdd);
        ON(nShadeFrameAdd);
        ON(nUseGuangZe);
        ON(nNotStyleTm);
        ON(nOutBevel);
        ON(nBlare);
        ON(nRed);
        ON(nGreen);
        ON(nBlue);
        ON(nAlpha);
#undef ON
        add("on", on.join(','));
// The member's name becomes the key, as in L1.nProjectionset.
#define RECORD(name) add(#name, Crc(l.name))
        RECORD(nProjectionset);
        RECORD(nInnerProjectionSet);
        RECORD(nOutLightSet);
        RECORD(nInnerLightSet);
        RECORD(nInnerBevelSet);
        RECORD(nColorAddSet);
        RECORD(nShadeAddSet);
        RECORD(nDesignAddSet);
        RECORD(nDrawFrameSet);
        RECORD(nShadeFrameSet);
        RECORD(nGuangZeSet);
        RECORD(nBlareSet);
#undef RECORD
#define PICTURE(name) add(#name, Fingerprint(l.name))
        PICTURE(nProjectionBmp);
        PICTURE(nInnerProjectionBmp);
        PICTURE(nInnerLightBmp);
        PICTURE(nOutLightBmp);
        PICTURE(nInnerBevelBmp);
        PICTURE(nDrawFrameBmp);
        PICTURE(nDesignBmp);
#undef PICTURE
    }
    return facts;
}

// Equal maps give an empty text. A missing key counts as an empty value, so it equals a key whose
// value is empty. All three values go into one arg() call, because in a chain of calls the "%20"
// of an escaped name would be taken for a place marker.
std::string Difference(const TFacts& expected, const TFacts& found)
{
    QStringList lines;
    // Keys that both maps have come up twice here, hence the removal of duplicates below.
    for (const QString& key : (expected.keys() + found.keys()))
        if (expected.value(key) != found.value(key))
            lines << QString("%1: %2, not %3").arg(key, found.value(key), expected.value(key));
    lines.removeDuplicates();
    return lines.join('\n').toStdString();
}

// From the bottom up: a background, a layer with styles and a mask, a hidden layer without a name,
// and a curve layer without a picture.
std::unique_ptr<TqzImageVcl> FullDocument()
{
    auto img = std::make_unique<TqzImageVcl>();
    const auto add = [&](const char* name, const char* picture, int x, int y) -> TqzLayer& {
        TqzLayer& layer = img->Layers[img->LayerCount++];
        const TPlanes planes = PictureOf(picture);
        layer.nName = name;
        layer.Data = planes.colors;
        layer.mark8 = planes.alpha;
        layer.lx = x;
        layer.ly = y;
        return layer;
    };
    add("背景图层", "P(61,43)", 0, 0);

    TqzLayer& styled = add("样式 1", "N(33,21,5)", -7, 5);
    styled.Transparency = 0.35;
    styled.AC = 21;
    styled.nState = 1;
    styled.nLayerGroup = 3;
    styled.UseMark = true;
    styled.Mark = PictureOf("N(33,21,9)").colors;
    styled.nProjection = styled.nInnerProjection = styled.nInnerLight = styled.nOutLight = true;
    styled.nInnerBevel = styled.nDrawFrame = styled.nDesignAdd = styled.nColorAdd = styled.nUseGuangZe = true;
    styled.nNotStyleTm = true;
    styled.nProjectionset.nMode = 3;
    styled.nProjectionset.nColor = 0x102030;
    styled.nProjectionset.nTransparency = 75;
    styled.nProjectionset.nAngle = 120;
    styled.nProjectionset.nLx = -4;
    styled.nInnerProjectionSet.nMode = 4;
    styled.nInnerProjectionSet.nSpace = 5;
    styled.nOutLightSet.nMode = 5;
    styled.nOutLightSet.nSize = 6;
    styled.nInnerLightSet.nMode = 6;
    styled.nInnerLightSet.nSize = 7;
    styled.nInnerLightSet.nUseCurve = true;
    styled.nInnerLightSet.nPtsCnt = 2;
    styled.nInnerBevelSet.nStyle = 1;
    styled.nInnerBevelSet.nSize = 8;
    styled.nInnerBevelSet.nDarkColor = 0x405060;
    styled.nDrawFrameSet.nSize = 3;
    styled.nDrawFrameSet.nFillStyle = 2;
    styled.nDrawFrameSet.nColor = 0xFF;
    styled.nDesignAddSet.nMode = 1;
    styled.nDesignAddSet.nTransparency = 50;
    styled.nColorAddSet.nMode = 2;
    styled.nColorAddSet.nColor = 0xABCDEF;
    styled.nColorAddSet.nTransparency = 40;
    styled.nGuangZeSet.nMode = 9;
    styled.nGuangZeSet.nSize = 4;
    // The sizes and seeds of these pictures differ, so two that are swapped change their
    // fingerprints.
    styled.nProjectionBmp = Grey("N(41,29,1)");
    styled.nInnerProjectionBmp = Grey("N(37,25,2)");
    styled.nInnerLightBmp = Grey("N(37,26,3)");
    styled.nOutLightBmp = Grey("N(45,33,4)");
    styled.nInnerBevelBmp = Grey("N(38,25,6)");
    styled.nDrawFrameBmp = Grey("N(39,27,7)");
    styled.nDesignBmp = PictureOf("N(7,5,8)").colors;

    TqzLayer& hidden = add("", "N(17,29,11)", 50, 30);
    hidden.nShow = false;
    hidden.Transparency = 0;

    // Built without add(), since this layer has no picture: only its mask has pixels, and its
    // alpha plane is an empty 8-bit bitmap.
    TqzLayer& curves = img->Layers[img->LayerCount++];
    curves.nName = "曲线调整 1";
    curves.nType = lkCurve;
    curves.mark8 = TBitmap(0, 0, 8);
    // The cast wraps around: entry 0 is 255, entry 255 is 0, entry 256 is 255 again, and the last
    // one, 2000, is 47.
    for (int i = 0; i < 2001; ++i)
        curves.nFont.nTextFontID[i] = uint8_t(255 - i);
    curves.UseMark = true;
    curves.Mark = PictureOf("P(61,43)").colors;

    img->PicWidth = 61;
    img->PicHeight = 43;
    img->PicDPI = 300;
    img->BackType = 1;
    img->backColor = ColorOf(240, 192, 128);
    // Index 2 is the hidden layer.
    img->CurrID = 2;
    img->CKLines = {{0, 12}, {1, 30}};
    img->HideCKLines = true;
    img->LockCKLines = false;
    img->nfiletitle = "标题 a";
    img->nfilewriter = "作者";
    img->nfileCompany = "公司";
    img->nfilememo = "备注 100%";
    img->SelRgn.nSeled = true;
    img->SelRgn.nType = skMask;
    // The negative left edge puts part of the selection outside the canvas.
    img->SelRgn.Lx = -3;
    img->SelRgn.Ly = 7;
    img->SelRgn.nRgn = Grey("N(21,13,12)");
    img->CanDraw = true;
    return img;
}

void SelectSquare(TqzImageVcl& img, int left, int top, int side)
{
    // The reset comes first, because it also drops the points and corners of an earlier selection.
    img.SelRgn = {};
    img.SelRgn.Lx = left;
    img.SelRgn.Ly = top;
    img.SelRgn.nRgn = TBitmap(side, side, 8);
    img.SelRgn.nSeled = true;
    img.SelRgn.nType = skMask;
}
