#include "ui/picture_view.h"

#include <gtest/gtest.h>

#include <cstring>

static bool Equal(const TBitmap& a, const TBitmap& b)
{
    if (!a.SameSize(b))
        return false;
    for (int y = 0; y < a.Height(); ++y)
        if (std::memcmp(a.Row(y), b.Row(y), a.Width() * sizeof(TPixel)) != 0)
            return false;
    return true;
}

static void FillWithNoise(TBitmap& bitmap)
{
    for (int y = 0; y < bitmap.Height(); ++y)
        for (int x = 0; x < bitmap.Width(); ++x)
            bitmap.Pixels(y)[x] = {uint8_t(x * 7 + y), uint8_t(x ^ y), uint8_t(y * 5)};
}

TEST(PictureView, KeepsOnlyTheVisiblePartAndItStaysRightWhileItScrolls)
{
    TqzImageVcl img;
    ASSERT_TRUE(img.CreatePicLayers(true, clWhite, 24, 600, 400));
    FillWithNoise(img.ShowBmp);
    img.HighZoom = true;
    TPictureView view;
    view.resize(300, 200);
    view.SetImage(&img);
    view.show();
    for (const double zoom : {0.005, 0.5, 1.0, 2.0, 3.7, 16.0, 100.0}) {
        img.ZoomValue = zoom;
        view.Layout();
        for (const TPoint way :
             {TPoint{0, 0}, TPoint{40, 3}, TPoint{37, 60}, TPoint{900, 700}, TPoint{890, 720}}) {
            view.ScrollTo(way.x, way.y);
            const TBitmap scrolled = img.View.bitmap;
            EXPECT_LE(scrolled.Width(), 300);
            EXPECT_LE(scrolled.Height(), 200);
            view.Refresh();
            EXPECT_TRUE(Equal(scrolled, img.View.bitmap)) << zoom << " at " << way.x << ", " << way.y;
        }
    }
}

TEST(PictureView, ScrollingDrawsOnlyWhatItUncovers)
{
    TqzImageVcl img;
    ASSERT_TRUE(img.CreatePicLayers(true, clWhite, 24, 600, 400));
    TPictureView view;
    view.resize(300, 200);
    view.SetImage(&img);
    view.show();
    view.ScrollTo(50, 50);
    img.ShowBmp.FillColor(clBlack);
    view.ScrollTo(60, 50);
    const TBitmap& shown = img.View.bitmap;
    EXPECT_EQ(shown.Color(shown.Width() - 11, 5), clWhite);
    EXPECT_EQ(shown.Color(shown.Width() - 10, 5), clBlack);
}

TEST(PictureView, CentersASmallPictureAndScrollsALargeOneWithItsMargin)
{
    TqzImageVcl img;
    ASSERT_TRUE(img.CreatePicLayers(true, clWhite, 24, 100, 50));
    TPictureView view;
    view.resize(300, 200);
    view.SetImage(&img);
    view.show();
    EXPECT_EQ(view.Corner(), (TPoint{100, 75}));
    img.ZoomValue = 10;
    view.Layout();
    EXPECT_EQ(view.Corner(), (TPoint{16, 16}));
    EXPECT_EQ(view.Range(), (TSize{1032, 532}));
    view.ScrollTo(5000, 5000);
    const QSize client = view.viewport()->size();
    EXPECT_EQ(view.Corner(), (TPoint{client.width() - 16 - 1000, client.height() - 16 - 500}));
}

TEST(PictureView, LosesItsScrollBarsWhenThePictureFitsWithoutThem)
{
    TqzImageVcl img;
    ASSERT_TRUE(img.CreatePicLayers(true, clWhite, 24, 260, 160));
    TPictureView view;
    view.resize(300, 200);
    view.SetImage(&img);
    view.show();
    for (const double zoom : {5.0, 1.0}) {
        img.ZoomValue = zoom;
        view.Layout();
    }
    EXPECT_EQ(view.viewport()->size(), QSize(300, 200));
    EXPECT_EQ(view.Corner(), (TPoint{20, 20}));
}
