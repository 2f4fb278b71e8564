// These also run with the screen scaled by 1.5 and by 2; see CMakeLists.txt.

#include "model/selection.h"
#include "support/window_test.h"
#include "ui/device_pixels.h"

using ScaledScreen = WindowTest;

// Checks that one picture pixel is one device pixel at whatever scale the run uses, for drawing
// and for the pointer alike. The checkerboard makes a shift by one pixel or a blend of neighbours
// visible.
TEST_F(ScaledScreen, PicturePointerRulersAndGuidesAgreePixelForPixel)
{
    const TColor colors[] = {ColorOf(0, 200, 1), ColorOf(1, 0, 200)};
    for (int y = 0; y < 100; ++y)
        for (int x = 0; x < 200; ++x)
            img->Layers[0].Data.Pixels(y)[x] = PixelOf(colors[(x + y) % 2]);
    img->CKLines = {{1, 150}};
    main.RunItem("N360");
    main.SetToolCode(kvimage::tcRectangleSelection);
    const auto rulers = qScopeGuard([&] { main.RunItem("N409"); });
    QWidget& viewport = *document->View().viewport();
    for (const int left : {10, 11}) { // at 1.5 one of the two lies between pixels
        document->move(left, left);
        // Drops the selection of the first pass, whose outline would cover pixels of the picture.
        img->SelRgn.nSeled = false;
        document->RefreshAll();
        QCoreApplication::processEvents();
        const QImage screen = main.grab().toImage();
        const QPoint corner = DeviceOrigin(viewport).toPoint() + At(0, 0);
        const auto shows = [&](int x, int y) {
            const QRgb seen = screen.pixel(corner + QPoint(x, y));
            return ColorOf(qRed(seen), qGreen(seen), qBlue(seen)) == colors[(x + y) % 2];
        };
        std::vector<int> covered;
        // Goes one column past the picture: 150 is under the guide, and 200 must already show
        // something else.
        for (int x = 0; x <= 200; ++x)
            if (!shows(x, 0) || !shows(x, 99))
                covered.push_back(x);
        EXPECT_THAT(covered, testing::ElementsAre(150, 200));
        const int ruler = DeviceOrigin(*document->findChild<QWidget*>("kvRuler1")).toPoint().y();
        EXPECT_EQ(screen.pixel(corner.x() + 100, ruler + 1), qRgb(0, 0, 0));

        for (const auto& [type, pixel] : {std::pair(QEvent::MouseButtonPress, QPoint(21, 11)),
                                          std::pair(QEvent::MouseButtonRelease, QPoint(60, 40))}) {
            // Mouse events count in logical units, so the device offset is divided by the ratio;
            // at 1.5 an offset of 21 becomes 14. The fraction is kept, since rounding could hit
            // another pixel.
            const QPointF position =
                (QPointF(corner + pixel) - DeviceOrigin(viewport)) / viewport.devicePixelRatioF();
            QMouseEvent event(type, position, viewport.mapToGlobal(position), Qt::LeftButton, Qt::LeftButton,
                              {});
            QCoreApplication::sendEvent(&viewport, &event);
        }
        // The mask is relative to Lx and Ly. Both end pixels are selected, so right and bottom are
        // 60 + 1 and 40 + 1.
        EXPECT_EQ(SelectedBox(img->SelRgn.nRgn).Moved(img->SelRgn.Lx, img->SelRgn.Ly),
                  (TRect{21, 11, 61, 41}));
    }
}
