#include "docwindow/history.h"
#include "formats/exchange.h"
#include "layerstyle/layer_style.h"
#include "platform/clock.h"
#include "support/facts.h"
#include "support/looks.h"
#include "support/picture_items.h"
#include "support/window_test.h"
#include "ui/controls.h"

#include <QFileDialog>

using namespace kvimage;

namespace
{
// Runs every item of the menus that change a picture, so that a new command is covered without a line here.
class EveryCommand : public WindowTest
{
protected:
    // `check` runs the item; afterwards the document is a new one with everything in it. Of the menus
    // `asking` only the items that open a dialog are run.
    void ForEach(const std::function<void(QAction& item)>& check, const QStringList& asking = {})
    {
        QList<QAction*> items = PictureItems(main);
        for (const QString& menu : asking)
            for (QAction* item : ItemsOf(*main.PopupMenu(menu)))
                if (FindCommand(TMenuTable::Handler(*item)) && item->text().endsWith("..."))
                    items << item;
        for (QAction* item : items) {
            SCOPED_TRACE((item->objectName() + ' ' + item->text()).toStdString());
            Reset();
            if (item->isEnabled())
                check(*item);
        }
    }
    void Run(QAction& item)
    {
        item.trigger();
        ASSERT_EQ(main.ActiveDocument(), document);
        document->clearmvsh();
        EXPECT_FALSE(QGuiApplication::overrideCursor());
    }

    // Leaves an outline open, each time that of another tool.
    void Outline()
    {
        constexpr int Tools[] = {tcPolygonLasso, tcCurve, tcPolygon, tcCurveSelection, tcSmartSelection};
        main.SetToolCode(Tools[outlines++ % std::size(Tools)]);
        for (const TPoint at : {TPoint{5, 5}, {30, 5}}) {
            FixedTickCount = FixedTickCount.value_or(0) + 1000; // no double click
            Drag(at, {30, 20});
        }
        ASSERT_TRUE(document->Busy());
    }

    // The commands that change the document without a step, as they are meant to.
    bool IsUnrecorded(QAction& item) const
    {
        const QStringList handlers{
            "N459Click", // lock the layer's position
            "N342Click", // backdrop: colour
            "N343Click", // backdrop: transparent
            "N373Click", // polygon selection to curve and back
            "N273Click", // transform: the selection becomes a mask
        };
        return handlers.contains(TMenuTable::Handler(item)) ||
               main.PopupMenu("mnuBlendMode")->actions().contains(&item);
    }

    TFacts before;

private:
    int outlines = 0;

    void Reset()
    {
        if (before.isEmpty() || FactsOf(*img) != before) {
            const auto full = FullDocument();
            full->CurrID = 1;
            for (int i = 0; i < full->LayerCount; ++i)
                RefLayerStyle(*full, i);
            TakePlace(*img, *full);
            ShowChanges(*document, chCanvas);
            before = FactsOf(*img);
        }
        document->History().HistoryList.clear();
        document->History().HistoryCurID = -1;
        document->docchanged = false;
        Choose(1);
    }
};
}

// What a command records brings back both sides of its change. One that records nothing changes nothing.
TEST_F(EveryCommand, CanBeUndone)
{
    MessageAnswer = [](const QString&) { return int(QMessageBox::Yes); };
    DialogAnswer = [](QDialog& dialog) {
        for (TTrackBar* bar : dialog.findChildren<TTrackBar*>())
            bar->setValue(bar->value() + 7);
        return int(qobject_cast<QFileDialog*>(&dialog) ? QDialog::Rejected : QDialog::Accepted);
    };
    const QList<QAction*> filters = ItemsOf(*main.PopupMenu("N29")) + ItemsOf(*main.PopupMenu("mnuEff"));
    int undone = 0;
    ForEach([&](QAction& item) {
        Run(item);
        const TFacts after = FactsOf(*img);
        if (Steps() == 0) {
            if (!IsUnrecorded(item)) {
                EXPECT_EQ(Difference(before, after), "") << "It changes the document without an undo step";
            }
            return;
        }
        EXPECT_TRUE(std::exchange(document->docchanged, false));
        const auto undo = [&] {
            while (Steps() > 0)
                document->UnDoHistory();
            TFacts found = FactsOf(*img);
            if (filters.contains(&item)) // some cut the selection to the layer, for good
                found["selection"] = before["selection"];
            EXPECT_EQ(Difference(before, found), "");
        };
        undo();
        EXPECT_TRUE(document->docchanged);
        while (document->History().CanReDo())
            document->ReDoHistory();
        EXPECT_EQ(Difference(after, FactsOf(*img)), "");
        undo();
        ++undone;
    });
    EXPECT_GT(undone, 20);
}

// An open outline is dropped, or painted first as a step of its own.
TEST_F(EveryCommand, CanBeUndoneWithAnOutlineOpen)
{
    MessageAnswer = [](const QString&) { return int(QMessageBox::Yes); };
    DialogAnswer = [](QDialog& dialog) {
        return int(qobject_cast<QFileDialog*>(&dialog) ? QDialog::Rejected : QDialog::Accepted);
    };
    const QList<QAction*> filters = ItemsOf(*main.PopupMenu("N29")) + ItemsOf(*main.PopupMenu("mnuEff"));
    int undone = 0;
    ForEach([&](QAction& item) {
        Outline();
        Run(item);
        const int steps = Steps();
        for (int i = document->Busy() ? -1 : 0; i < steps; ++i)
            main.RunItem("U1");
        EXPECT_EQ(Steps(), 0);
        TFacts found = FactsOf(*img);
        if (filters.contains(&item)) // some cut the selection to the layer, for good
            found["selection"] = before["selection"];
        if (!IsUnrecorded(item)) {
            EXPECT_EQ(Difference(before, found), "");
            undone += steps > 0;
        }
    });
    EXPECT_GT(undone, 20);
}

TEST_F(EveryCommand, CanBeCancelled)
{
    bool asked = false;
    int cancelled = 0;
    MessageAnswer = [&](const QString& text) {
        asked |= text.endsWith("？");
        return int(QMessageBox::Cancel);
    };
    DialogAnswer = [&](QDialog& dialog) {
        asked = true;
        ExpectCommonLook(dialog);
        for (TTrackBar* bar : dialog.findChildren<TTrackBar*>())
            bar->setValue(bar->value() + 7);
        dialog.reject();
        return int(QDialog::Rejected);
    };
    ForEach(
        [&](QAction& item) {
            asked = false;
            Run(item);
            if (!asked)
                return;
            EXPECT_EQ(Difference(before, FactsOf(*img)), "");
            EXPECT_EQ(Steps(), 0);
            EXPECT_FALSE(document->docchanged);
            ++cancelled;
        },
        {"mnuFile", "mnuView", "mnuTools"});
    EXPECT_GT(cancelled, 10);
}

TEST_F(WindowTest, UndoWarnsOfAFaintSelectionButNotOfOneOutOfSight)
{
    int warnings = 0;
    MessageAnswer = [&](const QString&) { return ++warnings; };
    document->ZoomTo(1600);
    document->View().ScrollTo(0, 0);
    img->SelRgn.nType = skMask;
    img->SelRgn.nRgn = TkvBitmapEx(9, 9, 8);
    img->SelRgn.Lx = 180;
    for (const int value : {255, 100}) {
        img->SelRgn.nSeled = true;
        img->SelRgn.nRgn.Fill(uint8_t(value));
        document->AddSelRgnChangeHistory("取消选择");
        img->SelRgn.nSeled = false;
        document->UnDoHistory();
        EXPECT_TRUE(img->SelRgn.nSeled);
        EXPECT_EQ(warnings, value == 100);
    }
}
