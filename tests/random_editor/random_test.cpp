// A random user works in the editor. After each round the document is saved and opened, and all its steps are
// undone and redone.

#include "docwindow/tool_codes.h"
#include "filecmd/flat_picture.h"
#include "formats/exchange.h"
#include "formats/layered_files.h"
#include "layerstyle/layer_style.h"
#include "model/selection.h"
#include "platform/settings.h"
#include "shell/commands.h"
#include "shell/mask_thumbnail.h"
#include "shell/option_bar.h"
#include "shell/palette.h"
#include "support/facts.h"
#include "support/golden.h"
#include "support/monkey.h"
#include "support/random_layers.h"
#include "support/window_test.h"

#include <QMenuBar>
#include <QToolBar>
#include <QTreeWidget>

using namespace kvimage;

namespace
{
constexpr int TextMover = 61; // no tool that a user can choose

// These facts may change without an undo step, whatever the user did.
const QSet<QString> NeverRecorded{"current", "back", "guides", "hide",  "lock", "mode",
                                  "opacity", "show", "state",  "group", "name", "selection"};

// The kinds of facts that differ: "L2.data" counts as "data".
QSet<QString> Differing(const TFacts& a, const TFacts& b)
{
    QSet<QString> kinds;
    for (const QString& key : a.keys() + b.keys())
        if (a.value(key) != b.value(key))
            kinds << key.section('.', -1);
    return kinds;
}

// The bitmaps of effects are drawn anew from the rest.
TFacts StateOf(const TForm2& document)
{
    TFacts facts = FactsOf(*document.qzImg);
    facts.removeIf(
        [](const auto& fact) { return fact.key().endsWith("Bmp") && !fact.key().endsWith("DesignBmp"); });
    return facts;
}

class RandomUser : public WindowTest
{
protected:
    RandomUser() : WindowTest({}), monkey(main, 1, 200)
    {
        monkey.Avoided = {"E1Click"};                // File > Exit
        SetSetting("Application", "ThreadCount", 2); // starting threads is most of the work on small pictures
        monkey.AddSamples("formats");
        monkey.AddSamples("styles");
        monkey.AddSamples("foreign");
        monkey.OnNote = [this](const QString& what) { notes << what; };
        // Keys work while the button is held.
        monkey.OnDrag = [this] {
            if (monkey.Chance(2))
                AnyKey();
        };
    }

    void BeginRound()
    {
        for (int n = 0; n < 6 && !main.ActiveDocument(); ++n)
            Act();
        CloseDialogs();
        if (!main.ActiveDocument() || IsLarge() || main.Documents().size() > 3 || monkey.Chance(40))
            OpenAnother();
        Watch(main.ActiveDocument());
        watched->History().HistoryList.clear();
        watched->History().HistoryCurID = -1;
        main.RefHistoryEnabled();
    }

    // False when the round must end.
    bool Step()
    {
        notes.clear();
        if (Setting("Application", "MaxHistoryCount", 0) != 127)
            SetSetting("Application", "MaxHistoryCount", 127);
        Act();
        CloseDialogs();
        EXPECT_FALSE(QGuiApplication::overrideCursor()) << "The busy cursor has stayed";
        if (!watched || main.ActiveDocument() != watched) {
            watched = nullptr;
            return false;
        }
        Account();
        if (!watched->Busy())
            ExpectShown();
        return !IsLarge();
    }

    void EndRound()
    {
        if (!watched)
            return;
        notes.clear();
        monkey.Do("finish", [&] { main.BeforeCommand(); });
        Account();
        ExpectShown();
        ExpectSaved();
        ExpectFlat();
        if (!undoable)
            return;
        TDocHistory& history = watched->History();
        const int steps = history.HistoryCurID + 1;
        for (int i = 0; i < steps; ++i)
            monkey.Do("undo " + history.HistoryList[history.HistoryCurID].name,
                      [&] { watched->UnDoHistory(); });
        Expect(first, "Undo");
        ExpectShown();
        for (int i = 0; i < steps && history.CanReDo(); ++i)
            monkey.Do("redo", [&] { watched->ReDoHistory(); });
        Expect(last, "Redo");
        undone += steps;
    }

    TMonkey monkey;
    int undone = 0;

private:
    void Act()
    {
        const int kind = monkey.Below(100);
        if (kind < 28) {
            // Each menu gets its turn, however few items it has.
            QMenu& menu = *monkey.OneOf(main.menuBar()->actions())->menu();
            emit menu.aboutToShow();
            monkey.PickItem(monkey.Chance(50) ? static_cast<QWidget&>(menu) : *main.menuBar());
        } else if (kind < 30) {
            monkey.PickItem(*main.findChild<QToolBar*>("ToolBar1"));
        } else if (kind < 48) {
            NextTool();
            Draw();
        } else if (kind < 70) {
            Draw();
        } else if (kind < 74) {
            AnyKey();
        } else if (kind < 85) {
            UseLayers();
        } else if (kind < 89) {
            monkey.Poke(main.LayersPalette());
        } else if (kind < 95) {
            monkey.Poke(*monkey.OneOf(main.findChildren<TPaletteWindow*>()));
        } else if (kind < 97 && watched) {
            monkey.Poke(*watched); // rulers and scroll bars
        } else if (kind < 99) {
            monkey.Do("history", [&] { main.RunItem(monkey.OneOf({"U1", "U1", "R1"})); });
        } else if (monkey.Chance(30)) {
            monkey.Wait();
        }
    }

    // Every tool gets its turn before one comes again.
    void NextTool()
    {
        if (tools.isEmpty())
            for (int code = 0; code < tcTransform; ++code)
                if (HasTool(code) && code != TextMover)
                    tools << code;
        const int code = tools.takeAt(monkey.Below(int(tools.size())));
        monkey.Do(QString("tool %1").arg(code), [&] { main.SetToolCode(code); });
        for (int n = monkey.Below(4); n > 0; --n)
            monkey.Poke(main.OptionBar());
        if (monkey.Chance(8))
            monkey.FillExtremes(main.OptionBar());
    }

    // The rows of the layers palette and their menus.
    void UseLayers()
    {
        auto& list = *main.LayersPalette().findChild<QTreeWidget*>("Lv");
        if (!watched || !list.isVisible())
            return;
        const TqzImageVcl& picture = *watched->qzImg;
        const int kind = monkey.Below(4);
        if (kind == 0 && picture.Layers[picture.CurrID].UseMark) {
            monkey.Do("mask", [&] { main.MaskThumbnail().ShowFor(watched); }); // tools paint on it now
        } else if (kind < 2) {
            QMenu& menu = *main.PopupMenu(monkey.OneOf({"PopupMenu1", "PopupMenu2"}));
            emit menu.aboutToShow();
            monkey.PickItem(menu);
        } else if (kind == 2) {
            monkey.Do("double row", [&] { (*FindCommand("ReSetTextLayer"))(main); });
        } else {
            const QRect row = list.visualItemRect(list.topLevelItem(monkey.Below(list.topLevelItemCount())));
            monkey.Gesture(*list.viewport(), row & list.viewport()->rect());
        }
    }

    // A dialog that is not modal leaves mouse and keys free to try the main window.
    void CloseDialogs()
    {
        QList<QDialog*> found = main.findChildren<QDialog*>();
        found.removeOne(&main.MaskThumbnail());
        for (const auto& dialog : QList<QPointer<QDialog>>(found.begin(), found.end())) {
            for (int n = 0; n < 8 && dialog && dialog->isVisible() && monkey.Chance(70); ++n) {
                const int kind = monkey.Below(4);
                if (kind == 0)
                    monkey.Gesture(main, main.rect());
                else if (kind == 1)
                    AnyKey();
                else
                    Draw();
            }
            if (dialog && dialog->isVisible())
                ShowDialog(*dialog);
        }
    }

    void Draw()
    {
        if (!watched || main.ActiveDocument() != watched)
            return;
        TPictureView& view = watched->View();
        const TqzImageVcl& picture = *watched->qzImg;
        const QSize size(picture.GetZoomX(picture.PicWidth), picture.GetZoomY(picture.PicHeight));
        const QRect area = QRect({view.Corner().x, view.Corner().y}, size).adjusted(-6, -6, 6, 6) &
                           view.viewport()->visibleRegion().boundingRect();
        if (area.isEmpty())
            return;
        monkey.Note(QString("draw %1").arg(main.ToolCode()));
        monkey.Gesture(*view.viewport(), area);
    }

    void AnyKey()
    {
        const auto letter = Qt::Key(Qt::Key_A + monkey.Below(26));
        const Qt::Key key = monkey.OneOf({letter, letter, letter, Qt::Key_Left, Qt::Key_Down, Qt::Key_Delete,
                                          Qt::Key_Backspace, Qt::Key_Escape, Qt::Key_Return, Qt::Key_Space});
        const Qt::KeyboardModifiers shift = monkey.Chance(30) ? Qt::ControlModifier : monkey.Modifiers();
        if (TForm2* const active = main.ActiveDocument();
            active && key != Qt::Key_Q && !(shift & Qt::AltModifier)) {
            active->setFocus();
            monkey.Key(*active, key, shift);
        }
    }

    // Work on a large picture would take the time of many steps.
    bool IsLarge() const
    {
        const TqzImageVcl& picture = *main.ActiveDocument()->qzImg;
        qint64 pixels = qint64(picture.PicWidth) * picture.PicHeight;
        for (int i = 0; i < picture.LayerCount; ++i)
            pixels += qint64(picture.Layers[i].Data.Width()) * picture.Layers[i].Data.Height();
        return pixels > 600'000;
    }

    void OpenAnother()
    {
        monkey.Do("open", [&] {
            for (TForm2* old : main.Documents()) {
                old->docchanged = false;
                old->close();
            }
            for (TPaletteWindow* palette : main.findChildren<TPaletteWindow*>())
                palette->show();
            Open(monkey.OneOf<TSize>({{1, 1}, {2, 90}, {200, 100}, {200, 100}, {97, 131}}));
            if (monkey.Chance(25))
                return;
            const auto full =
                monkey.Chance(50) ? FullDocument() : TRandomLayers(monkey.Below(1 << 20)).Picture(clWhite);
            full->CurrID = monkey.Below(full->LayerCount);
            if (monkey.Chance(20)) { // a file may hold a layer without pixels
                full->CurrentLayer().Data = {};
                full->CurrentLayer().mark8 = {};
            }
            full->SelRgn.nSeled = monkey.Chance(50);
            TakePlace(*img, *full);
            ShowChanges(*document, chCanvas);
        });
    }

    void Watch(TForm2* active)
    {
        watched = active;
        TqzImageVcl& picture = *watched->qzImg;
        for (int i = 0; i < picture.LayerCount; ++i) {
            RefLayerStyle(picture, i); // the places of effects are those of their file
            // Who paints on a mask that is smaller than its layer completes it first.
            TBitmap& mask = picture.Layers[i].Mark;
            const TRect frame = LayerFrame(picture, i);
            if (picture.Layers[i].UseMark)
                mask.SetSize(std::max(mask.Width(), frame.Width()), std::max(mask.Height(), frame.Height()));
        }
        watched->RefreshAll();
        first = last = StateOf(*watched);
        position = -1;
        loose = {"current"};
        undoable = true;
    }

    bool Noted(const QStringList& starts) const
    {
        return std::ranges::any_of(notes, [&](const QString& note) {
            return std::ranges::any_of(starts, [&](const QString& start) { return note.startsWith(start); });
        });
    }

    // Finds what the last step has changed without recording it.
    void Account()
    {
        const TFacts before = std::exchange(last, StateOf(*watched));
        const TDocHistory& history = watched->History();
        // After an undo during a drag, a new step may take the place of the old one.
        const bool recorded =
            std::exchange(position, history.HistoryCurID) != position || Noted({"key Ctrl+Z"});
        const TDocHistoryItem* const step = history.CanUnDo() ? &history.HistoryList[position] : nullptr;
        QSet<QString> changed = Differing(before, last);
        if (Noted({"message 内存不足", "message 无法保存操作记录", "thrown"}) && step && step->lost)
            undoable = false;
        if (Noted({"item Alpha4Click", "item Alpha8Click"})) // their undo leaves a white mask
            loose << "mask";
        if (Noted({"accepted TForm14"}) && changed.remove("kind")) // layer properties are no step
            loose << "kind";
        if (!notes.filter(QRegularExpression("^key .*(Left|Right|Up|Down)$")).isEmpty() &&
            changed.remove("pos"))
            loose << "pos";
        const TqzImageVcl& picture = *watched->qzImg;
        if (Noted({"double"}) && Noted({"accepted"}) && picture.Layers[picture.CurrID].IsAdjustment()) {
            const QSet<QString> settings{"nFont", "nGraphic", "text"}; // editing them again is no step
            loose += settings;
            changed -= settings;
        }
        if (recorded) {
            loose += changed & QSet<QString>{"back", "group"}; // a key during a drag; a frame links its photo
            if (changed.contains("guides") && Noted({"press TForm1"})) // a ruler, while a dialog was open
                loose << "guides";
            // Work through a selection may cut it to the layer, for good.
            if (changed.contains("selection") && !(step && (step->OfSelection() || step->kind == hkDocument)))
                loose << "selection";
            return;
        }
        if (step && (step->kind == hkMove || step->kind == hkGroupMove))
            changed.remove("pos"); // it has joined that step
        loose += changed;
        changed -= NeverRecorded;
        EXPECT_TRUE(changed.isEmpty()) << "Changed without an undo step:\n"
                                       << Difference(before, last).substr(0, 400);
    }

    // No preview has stayed on the screen, and no change is missing there.
    void ExpectShown()
    {
        TqzImageVcl& picture = *watched->qzImg;
        if (IsLarge() || Noted({"message 内存不足", "thrown"}))
            return;
        const QString shown = Fingerprint(picture.ShowBmp);
        picture.UpdateShowBmp();
        EXPECT_TRUE(shown == Fingerprint(picture.ShowBmp)) << "The window does not show the document";
    }

    // What is saved opens as it looks on the screen.
    void ExpectSaved()
    {
        TqzImageVcl& picture = *watched->qzImg;
        if (IsLarge() || Noted({"message 内存不足", "thrown"}))
            return;
        const QTemporaryDir folder;
        const QString path = folder.filePath("round.kvl");
        const auto opened = std::make_unique<TqzImageVcl>();
        EXPECT_TRUE(SaveTokvlFileWithZlib(picture, path) && LoadkvlFile(*opened, path));
        EXPECT_TRUE(Fingerprint(opened->ShowBmp) == Fingerprint(picture.ShowBmp))
            << "The saved document looks different:\n"
            << Difference(last, FactsOf(*opened)).substr(0, 400);
    }

    // So does a flat picture on its ground, if that has a colour.
    void ExpectFlat()
    {
        TqzImageVcl& picture = *watched->qzImg;
        if (IsLarge() || Noted({"message 内存不足", "thrown"}) || picture.BackType == 0)
            return;
        TBitmap flat = WithAlpha(picture);
        BmpTo24bitEx(flat, picture.backColor);
        EXPECT_TRUE(flat.View() == OnBackground(picture).View()) << "Its alpha changes a flat picture";
        EXPECT_TRUE(!BlendsAlike(picture) || Distance(flat, picture.ShowBmp) < MostRounding)
            << "A flat picture looks different";
    }

    void Expect(TFacts expected, const char* what)
    {
        TFacts found = StateOf(*watched);
        for (TFacts* facts : {&expected, &found})
            facts->removeIf([&](const auto& fact) { return loose.contains(fact.key().section('.', -1)); });
        EXPECT_TRUE(expected == found) << what << " gives another document:\n"
                                       << Difference(expected, found).substr(0, 400);
    }

    QList<int> tools; // that wait for their turn
    QPointer<TForm2> watched;
    TFacts first, last;  // of the round
    int position = -1;   // in the history
    QSet<QString> loose; // the kinds of facts that have changed without a step
    bool undoable = true;
    QStringList notes; // of this step
};
}

TEST_F(RandomUser, NeitherBreaksTheEditorNorItsUndo)
{
    while (monkey.Next()) {
        BeginRound();
        int steps = 3 + monkey.Below(25);
        while (Step() && --steps > 0 && monkey.Next()) {
        }
        EndRound();
    }
    if (HasFailure() || qEnvironmentVariableIsSet("RANDOM_STEPS"))
        return;
    EXPECT_GT(monkey.Reached("item"), 25);
    EXPECT_GT(monkey.Reached("accepted"), 8);
    EXPECT_GT(monkey.Reached("draw"), 18);
    EXPECT_GT(undone, 20);
}
