#include "model/selection.h"
#include "support/golden.h"

#include "platform/bmp.h"
#include "raster/masks.h"

#include <QFile>
#include <QTemporaryDir>

#include <gtest/gtest.h>

namespace
{
// built=: the shape becomes the selection first. outlined: with its outline.
template <class F> TOperation After(F call)
{
    return [call](TScene& s) {
        if (s.options.contains("built")) {
            s.img.SelRgn.nSeled = true;
            EXPECT_TRUE(s.img.CreateRgnBmp(s.index, 0, 0, 0, s.options["built"].endsWith("true")));
        }
        if (s.options.contains("outlined") && !s.img.RefRgnPts())
            ADD_FAILURE() << "no outline";
        return call(s);
    };
}

// Operations that take the arguments of CreateRgnBmp.
using TBuild = bool (TqzImageVcl::*)(int, int, int, uint8_t, bool);
TOperation Built(TBuild build)
{
    return After([build](TScene& s) {
        return (s.img.*build)(s.index, s.Int(0), s.Int(1), uint8_t(s.Int(2)), s.Bool(3));
    });
}
}

TEST(Selection, KnownResults)
{
    CheckTable(
        "select.tsv",
        {
            {"CreateRgnBmp", Built(&TqzImageVcl::CreateRgnBmp)},
            {"CreateRgnBmpbyMark",
             [](TScene& s) {
                 return s.img.CreateRgnBmpbyMark(s.index, s.Int(0), s.Int(1), uint8_t(s.Int(2)));
             }},
            {"SelAll", [](TScene& s) { return s.img.SelAll(s.index); }},
            {"ZoomLayer",
             [](TScene& s) { return s.img.ZoomLayer(s.index, s.Int(0), s.Int(1), uint8_t(s.Int(2))); }},
            {"RefselRgn", [](TScene& s) { return s.img.RefselRgn(s.index); }},
            {"ClearSelectRgn", [](TScene& s) { return s.img.ClearSelectRgn(s.index, s.Color(0)); }},
            {"RefRgnPts", After([](TScene& s) { return s.img.RefRgnPts(); })},
            {"ReArraySelPts", After([](TScene& s) { return s.img.ReArraySelPts(); })},
            {"ReDrawSelRgn", After([](TScene& s) {
                 s.img.View.bitmap = s.dst;
                 const bool done = s.img.ReDrawSelRgn();
                 s.dst = s.img.View.bitmap;
                 return done;
             })},
            {"AddRgnBmp", Built(&TqzImageVcl::AddRgnBmp)},
            {"DelRgnBmp", Built(&TqzImageVcl::DelRgnBmp)},
            {"OverLopRgnBmp", Built(&TqzImageVcl::OverLopRgnBmp)},
            {"DelOverLopRgnBmp", Built(&TqzImageVcl::DelOverLopRgnBmp)},
            {"AddBitmapToSel", [](TScene& s) { return s.img.AddBitmapToSel(s.src8); }},
            {"DelBitmapToSel", [](TScene& s) { return s.img.DelBitmapToSel(s.src8); }},
            {"OverLopToSel", [](TScene& s) { return s.img.OverLopToSel(s.src8); }},
            {"DelOldBitmapToSel", [](TScene& s) { return s.img.DelOldBitmapToSel(s.src8); }},
            {"NotSelRgnBmp", [](TScene& s) { return s.img.NotSelRgnBmp(s.index); }},
            {"SaveSelBitmapToFile", After([](TScene& s) {
                 const QTemporaryDir folder;
                 const QString path = folder.filePath("selection.bmp");
                 const bool done = s.img.SaveSelBitmapToFile(path);
                 QFile file(path);
                 EXPECT_TRUE(file.open(QIODevice::ReadOnly));
                 s.Answer("file", Fingerprint(ReadBmp(file.readAll()).value_or(TBitmap())));
                 return done;
             })},
            {"MirrorBmp8H", [](TScene& s) { return MirrorBmp8H(s.dst = s.src8); }},
            {"MirrorBmp8V", [](TScene& s) { return MirrorBmp8V(s.dst = s.src8); }},
            {"KuozhanSelrgn", After([](TScene& s) { return s.img.KuozhanSelrgn(s.Int(0)); })},
            {"ShouSuoSelRgn", After([](TScene& s) { return s.img.ShouSuoSelRgn(s.Int(0)); })},
            {"RevolveSelrgn", After([](TScene& s) { return s.img.RevolveSelrgn(s.Int(0)); })},
            {"ZoomSelRgn", After([](TScene& s) { return s.img.ZoomSelRgn(float(s.Real(0))); })},
            {"FindSelrgnMaxandMinPoint", After([](TScene& s) {
                 TPoint high, low;
                 s.img.FindSelrgnMaxandMinPoint(high, low);
                 s.Answer("MinV", QString("%1,%2").arg(low.x).arg(low.y));
                 s.Answer("MaxV", QString("%1,%2").arg(high.x).arg(high.y));
             })},
            {"SelRgnToPingXingSiBianXingEx",
             [](TScene& s) {
                 return s.img.SelRgnToPingXingSiBianXingEx(s.src8, s.Color(0), s.Int(1), s.Int(2));
             }},
            {"Fillselrgn", [](TScene& s) { return s.img.Fillselrgn(s.index, s.Color(0), s.Real(1)); }},
            {"FillselrgnToMask",
             [](TScene& s) { return s.img.FillselrgnToMask(s.index, s.Color(0), s.Real(1)); }},
            {"FillSelRgnWithBitmap",
             [](TScene& s) { return s.img.FillSelRgnWithBitmap(s.index, s.src, s.Real(0)); }},
            {"FillSelRgnWithBitmapToMask",
             [](TScene& s) { return s.img.FillSelRgnWithBitmapToMask(s.index, s.src, s.Real(0)); }},
            {"FindLayerColorEx",
             [](TScene& s) {
                 return s.img.FindLayerColorEx(s.index, s.Color(0), uint8_t(s.Int(1)), uint8_t(s.Int(2)),
                                               uint8_t(s.Int(3)));
             }},
            {"ClearSelrgnInMask", [](TScene& s) { return s.img.ClearSelrgnInMask(s.index); }},
            {"SelAllShowPixel", [](TScene& s) { return s.img.SelAllShowPixel(s.index); }},
            {"SetAlphaValue", [](TScene& s) { return s.img.SetAlphaValue(s.index, s.Int(0)); }},
            {"SetAlphaValueWithSelrgn",
             [](TScene& s) { return s.img.SetAlphaValueWithSelrgn(s.index, s.Int(0)); }},
            {"SetAlphaReal", [](TScene& s) { return s.img.SetAlphaReal(s.index, s.Real(0)); }},
            {"SetAlphaRealWithSelrgn",
             [](TScene& s) { return s.img.SetAlphaRealWithSelrgn(s.index, s.Real(0)); }},
            {"ReplaceLayerMasktoMask8", [](TScene& s) { return s.img.ReplaceLayerMasktoMask8(s.index); }},
            {"ApplyMaskToMask8", [](TScene& s) { return s.img.ApplyMaskToMask8(s.index); }},
            {"ApplyMask8ToMask", [](TScene& s) { return s.img.ApplyMask8ToMask(s.index); }},
        },
        40);
}
