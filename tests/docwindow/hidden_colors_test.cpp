// One rule for all commands: the colour under a clear pixel changes nothing that is seen, and neither does
// the place of a layer on the canvas.

#include "docwindow/tool_codes.h"
#include "formats/exchange.h"
#include "platform/numbers.h"
#include "support/golden.h"
#include "support/picture_items.h"
#include "support/window_test.h"
#include "ui/controls.h"

#include <QFileDialog>

using namespace kvimage;

namespace
{
// A cut-out inside the canvas: a soft disc of many colours with a wide clear margin.
struct TCutOut
{
    TPoint place;
    bool otherhidden; // other colours lie under the clear pixels
};

constexpr int Side = 40;

// Layer 1 becomes the 40 by 40 cut-out. The selection mask is filled in either way; selected only
// sets nSeled, so a run without a selection still carries the same mask data.
std::unique_ptr<TqzImageVcl> DocumentOf(const TCutOut& cutout, bool selected)
{
    auto img = std::make_unique<TqzImageVcl>();
    img->CreatePicLayers(true, clWhite, 24, 64, 60);
    img->AddLayerFromBitmap(TBitmap(Side, Side));
    TqzLayer& layer = img->Layers[1];
    layer.lx = img->SelRgn.Lx = cutout.place.x;
    layer.ly = img->SelRgn.Ly = cutout.place.y;
    img->SelRgn.nSeled = selected;
    img->SelRgn.nType = skMask;
    img->SelRgn.nRgn = TBitmap(Side, Side, 8);
    for (int y = 0; y < Side; ++y)
        for (int x = 0; x < Side; ++x) {
            // Full alpha up to about 7.8 pixels from the centre at 19, 18, then a fall to nothing
            // at 11. A distance of 10 gives 80; a distance of 12 gives -80, which is clamped to 0
            // and makes the pixel clear.
            const int alpha = Clamp255(int((11 - std::hypot(x - 19, y - 18)) * 80));
            TPixel& pixel = layer.Data.Pixels(y)[x];
            if (alpha > 0)
                pixel = {uint8_t(x * 6), uint8_t(200 - y * 4), uint8_t(x * y * 7 % 90 + 60)};
            else if (cutout.otherhidden)
                pixel = {uint8_t(x * 31), uint8_t(y * 17), uint8_t(x * y)};
            layer.mark8.Row(y)[x] = uint8_t(alpha);
            // Column 13 gives -12, clamped to 0, column 14 gives 4 and column 30 reaches 255. The
            // disc covers columns 9 to 29, so its left part is unselected and the rest selected by
            // degrees.
            img->SelRgn.nRgn.Row(y)[x] = uint8_t(Clamp255(x * 16 - 220)); // fades out across the disc
        }
    return img;
}

class HiddenColors : public WindowTest
{
protected:
    // Every run starts afresh here, so runs can follow one another in any order. The list and its
    // index are reset together, as Steps() is read later to tell whether the command recorded
    // anything.
    void Begin(const TCutOut& cutout, bool selected)
    {
        TakePlace(*img, *DocumentOf(cutout, selected));
        ShowChanges(*document, chCanvas);
        document->History().HistoryList.clear();
        document->History().HistoryCurID = -1;
        Choose(1);
    }
    // What the user sees of all layers.
    std::vector<TPlanes> Seen() const
    {
        // Colours under alpha 0 are set to zero so that Difference cannot trip over them. The
        // places of the layers and their Mark are not part of the result.
        std::vector<TPlanes> planes;
        for (int i = 0; i < img->LayerCount; ++i) {
            planes.push_back({img->Layers[i].Data, img->Layers[i].mark8});
            auto& [colors, alpha] = planes.back();
            for (int y = 0; y < colors.Height(); ++y)
                for (int x = 0; x < colors.Width(); ++x)
                    if (alpha.Row(y)[x] == 0)
                        colors.Pixels(y)[x] = {};
        }
        return planes;
    }
    std::vector<TPlanes> Results(QAction& item, const TCutOut& cutout, bool selected)
    {
        Begin(cutout, selected);
        // A disabled command leaves the document as Begin made it.
        if (item.isEnabled())
            item.trigger();
        document->clearmvsh();
        return Seen();
    }
};

// Empty text means equal; otherwise it tells of the first layer that differs. There is no
// tolerance: one level in one channel of one pixel is enough.
std::string Difference(const std::vector<TPlanes>& a, const std::vector<TPlanes>& b)
{
    if (a.size() != b.size())
        return "another number of layers";
    for (std::size_t i = 0; i < a.size(); ++i) {
        const auto& [colors, alpha] = a[i];
        if (!colors.SameSize(b[i].colors))
            return "another size";
        int most = 0, mostalpha = 0;
        for (int y = 0; y < colors.Height(); ++y)
            for (int x = 0; x < colors.Width(); ++x) {
                const TPixel p = colors.Pixel(x, y), q = b[i].colors.Pixel(x, y);
                most = std::max({most, std::abs(p.b - q.b), std::abs(p.g - q.g), std::abs(p.r - q.r)});
                mostalpha = std::max(mostalpha, std::abs(alpha.Row(y)[x] - b[i].alpha.Row(y)[x]));
            }
        if (most + mostalpha > 0)
            return QString("layer %1: colours up to %2 levels off, alpha up to %3")
                .arg(i)
                .arg(most)
                .arg(mostalpha)
                .toStdString();
    }
    return {};
}
}

TEST_F(HiddenColors, HaveNoSayInAnyCommand)
{
    // Left out of the whole rule, of its half about places, and of its half about colours.
    const QStringList random{
        "N198Click", // noise
        "N277Click", // spatter
        "N175Click", // oil painting
        "N207Click", // tiles
        "N395Click", // clouds
        "N396Click", // difference clouds
    };
    const QStringList looksatcanvas{
        "N519Click", // stamps what the canvas shows
        "N61Click",  // merges onto the background
        "N62Click",
        "N63Click",
    };
    const QStringList looksathidden{
        "Alpha1Click", // makes clear pixels visible
        "Alpha4Click", // the alpha becomes a mask, below which all is opaque
        "Alpha8Click",
        "O4Click", // a channel as it is stored
    };
    MessageAnswer = [](const QString&) { return int(QMessageBox::Yes); };
    DialogAnswer = [](QDialog& dialog) {
        if (qobject_cast<QFileDialog*>(&dialog))
            return int(QDialog::Rejected);
        const auto bars = dialog.findChildren<TTrackBar*>();
        for (TTrackBar* bar : bars)
            bar->setValue(bar->value() + 7);
        if (auto* const width = dialog.findChild<QLineEdit*>("Edit1"); width && bars.isEmpty())
            width->setText("47");
        dialog.accept();
        return dialog.result();
    };
    int changed = 0;
    for (QAction* item : PictureItems(main)) {
        const QString handler = TMenuTable::Handler(*item);
        if (random.contains(handler))
            continue;
        // The twin normally differs in both ways: it is moved by 5 and 3 pixels and has other
        // hidden colours. A command from looksatcanvas keeps the place 9, 7, and one from
        // looksathidden keeps the plain hidden colours, so each is still tested for the other
        // half.
        const TCutOut cutout{{9, 7}, false},
            twin{looksatcanvas.contains(handler) ? cutout.place : TPoint{14, 10},
                 !looksathidden.contains(handler)};
        for (const bool selected : {false, true}) {
            SCOPED_TRACE((item->objectName() + ' ' + handler + ' ' + item->text() +
                          (selected ? " with a selection" : ""))
                             .toStdString());
            // The two runs may be evaluated in either order, which makes no difference because
            // each starts with Begin. For the same reason Steps() below speaks only for the run
            // that came last.
            EXPECT_EQ(Difference(Results(*item, cutout, selected), Results(*item, twin, selected)), "");
            changed += Steps() > 0;
        }
    }
    // Commands that do nothing pass the comparison too. As an item counts at most twice, more than
    // 200 needs over 100 commands that recorded a step.
    EXPECT_GT(changed, 200);
}

TEST_F(HiddenColors, HaveNoSayInHandlesAndWarps)
{
    // With the layer at 9, 7 the stroke runs from its pixel 13, 13 to 21, 21, which is inside the
    // disc.
    const auto drag = [this](int tool) {
        main.SetToolCode(tool);
        Drag({22, 20}, {30, 28});
    };
    const std::function<void()> uses[] = {
        [&] {
            // The drag starts at the last pixel of the layer, 9 + 40 - 1 = 48 and 7 + 40 - 1 = 46,
            // and pulls that corner inwards.
            document->ReSetSelrgn(true);
            Drag({48, 46}, {39, 37});
        },
        [&] {
            document->ReSetLayerSizeV();
            Drag({48, 46}, {39, 37});
        },
        [&] { drag(tcShrink); },
        [&] { drag(tcExpand); },
    };
    for (const auto& use : uses) {
        std::vector<TPlanes> results[2];
        for (const bool otherhidden : {false, true}) {
            // The place is the same in both runs because the drags use fixed points; only the
            // hidden colours differ.
            Begin({{9, 7}, otherhidden}, true);
            document->ZoomTo(100);
            use();
            document->clearmvsh();
            // Two runs that did nothing would be equal as well.
            EXPECT_GT(Steps(), 0);
            results[otherhidden] = Seen();
        }
        EXPECT_EQ(Difference(results[0], results[1]), "") << &use - uses;
    }
}

// Erased parts can be brought back after a filter, too.
TEST_F(HiddenColors, StayWhereNothingShows)
{
    for (const char* handler : {"N178Click", "N391Click", "N393Click"})
        for (const int answer : {QDialog::Rejected, QDialog::Accepted}) {
            SCOPED_TRACE(handler);
            Begin({{9, 7}, true}, false);
            const TqzLayer& layer = img->Layers[1];
            const TBitmap before = layer.Data;
            // The bar is moved even when the dialog is then rejected, so a cancelled filter has to
            // leave no trace of that setting.
            DialogAnswer = [=](QDialog& dialog) {
                dialog.findChild<TTrackBar*>()->setValue(12);
                return answer;
            };
            (*FindCommand(handler))(main);
            EXPECT_EQ(Fingerprint(layer.Data) == Fingerprint(before), answer == QDialog::Rejected);
            // Row 0 is at least 18 pixels from the centre of the disc, so all of it is clear. Its
            // hidden colours must outlast the filter even when the dialog is accepted.
            for (int i = 0; i < Side; ++i)
                EXPECT_EQ(layer.Data.Color(i, 0), before.Color(i, 0));
            if (answer == QDialog::Accepted)
                document->UnDoHistory();
            EXPECT_EQ(Fingerprint(layer.Data), Fingerprint(before));
        }
}

// What was erased before a distortion comes back as if it had been there.
TEST_F(HiddenColors, AreDistortedWithTheLayer)
{
    DialogAnswer = [](QDialog& dialog) {
        for (TTrackBar* bar : dialog.findChildren<TTrackBar*>())
            bar->setValue(bar->value() + 9);
        dialog.accept();
        return dialog.result();
    };
    for (const char* handler : {"N279Click", "N280Click", "N281Click", "N392Click", "N393Click", "N182Click",
                                "N183Click", "N184Click", "N185Click", "N186Click"}) {
        TqzLayer results[2];
        for (const bool erased : {false, true}) {
            Begin({{9, 7}, true}, false);
            TqzLayer& layer = img->Layers[1];
            // Both runs begin fully opaque; in the second a 16 by 16 hole at 12, 12 is cut into
            // the alpha alone, with the colours under it left in place.
            layer.mark8.Fill(255);
            for (int y = 12; erased && y < 28; ++y)
                std::fill_n(layer.mark8.Row(y) + 12, 16, 0);
            (*FindCommand(handler))(main);
            results[erased].Data = layer.Data;
            results[erased].mark8 = layer.mark8;
        }
        ASSERT_TRUE(results[0].Data.SameSize(results[1].Data));
        int clear = 0, wrong = 0;
        // Wherever the hole lies after the distortion, the colour must match that of the run
        // without a hole. The check that clear is above 0 fails an effect that left no clear pixel
        // to compare.
        for (int y = 0; y < results[1].Height(); ++y)
            for (int x = 0; x < results[1].Width(); ++x)
                if (results[1].mark8.Row(y)[x] == 0) {
                    ++clear;
                    wrong += results[1].Data.Pixel(x, y) != results[0].Data.Pixel(x, y);
                }
        EXPECT_GT(clear, 0) << handler;
        EXPECT_EQ(wrong, 0) << handler;
    }
}
