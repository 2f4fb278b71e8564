#include "docwindow/history.h"
#include "layerstyle/layer_style.h"
#include "support/facts.h"
#include "support/window_test.h"
#include "ui/controls.h"

#include <QFileDialog>
#include <QMenu>

using namespace kvimage;

static QList<QAction*> ItemsOf(const QMenu& menu)
{
    QList<QAction*> items;
    for (QAction* item : menu.actions())
        items += item->menu() ? ItemsOf(*item->menu()) : QList{item};
    return items;
}

// Runs every item of the menus that change a picture. What it records brings back both sides of its change.
TEST_F(WindowTest, CommandsCanBeUndone)
{
    MessageAnswer = [](const QString&) { return int(QMessageBox::Yes); };
    DialogAnswer = [](QDialog& dialog) {
        for (TTrackBar* bar : dialog.findChildren<TTrackBar*>())
            bar->setValue(bar->value() + 7);
        return int(qobject_cast<QFileDialog*>(&dialog) ? QDialog::Rejected : QDialog::Accepted);
    };
    const auto full = FullDocument();
    std::swap_ranges(img->Layers, img->Layers + full->LayerCount, full->Layers);
    std::swap(img->LayerCount, full->LayerCount);
    std::swap(img->SelRgn, full->SelRgn);
    img->CurrID = 1;
    for (int i = 0; i < img->LayerCount; ++i)
        RefLayerStyle(*img, i);

    const TDocHistory& history = document->History();
    int undone = 0;
    for (const char* menu : {"mnuEdit", "mnuImg", "L3", "mnuSel", "N29", "mnuEff"})
        for (QAction* item : ItemsOf(*main.PopupMenu(menu))) {
            main.UpdateMenus();
            if (!item->isEnabled() ||
                QStringList{"U1", "R1", "N8"}.contains(item->objectName())) // N8 makes another document
                continue;
            const int start = history.HistoryCurID;
            const TFacts before = FactsOf(*img);
            item->trigger();
            ASSERT_EQ(main.ActiveDocument(), document) << item->text().toStdString();
            document->clearmvsh();
            const TFacts after = FactsOf(*img);
            if (history.HistoryCurID == start)
                continue;
            const auto undo = [&] {
                while (history.HistoryCurID > start)
                    document->UnDoHistory();
                EXPECT_EQ(Difference(before, FactsOf(*img)), "") << item->text().toStdString();
            };
            undo();
            while (history.CanReDo())
                document->ReDoHistory();
            EXPECT_EQ(Difference(after, FactsOf(*img)), "") << item->text().toStdString();
            undo();
            ++undone;
        }
    EXPECT_GT(undone, 20);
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
