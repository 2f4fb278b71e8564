// A random user works in the animation maker. Each undo must bring back the very state before its command.

#include "animation/gif_files.h"
#include "animation/pictures.h"
#include "animation/playing.h"
#include "animator/animator_test.h"
#include "animator/fake_editor.h"
#include "animator/round_trip.h"
#include "platform/memory.h"
#include "support/golden.h"
#include "support/monkey.h"

#include <QMdiArea>
#include <QMenuBar>
#include <QScopedValueRollback>
#include <QToolBar>

using namespace kvatmake;

namespace
{
// A summary of an animation that two == tests can compare. Pictures starts with the canvas size as
// text, then has one print per frame. Values starts with the loop count and the selection, padded
// with zeros, then has one row per frame.
struct TState
{
    std::vector<std::string> Pictures; // and the canvas: these change only with a snapshot
    std::vector<std::array<int, 9>> Values;
};

// What the test knows of one document.
struct TWatch
{
    // The state at the last call of Account. It becomes the snapshot when the next call finds a
    // new file in the history.
    TState Now;
    QStringList Files;
    QList<TState> Snapshots; // what each of the files must hold
};

// Account does the judging. It runs after menu actions, panel signals, the monkey's notes and each
// step, and compares every document with what it was at the call before. The rest of the class
// only makes things happen between those calls.
class RandomUser : public AnimatorTest
{
protected:
    RandomUser() : monkey(main, 8, 400)
    {
        // A small machine reaches its limits soon.
        MostBitmapBytes() = 16 << 20;
        MostFrames = 120;
        monkey.Avoided = {"C2Click", "J1Click"}; // File > Exit; Step sends frames to the editor
        monkey.AddSamples("animator");
        monkey.AddSamples("video");
        // At most one command runs between two of these.
        monkey.OnNote = [this](const QString& what) {
            // The books come first, so that what PrepareClip does to the dialog cannot blur the
            // state of the command before it.
            Account();
            if (what == "ok TForm81" && monkey.Chance(60))
                PrepareClip(Control<QDialog>(main, "TForm81"));
        };
        for (QAction* item : main.findChildren<QAction*>())
            QObject::connect(item, &QAction::triggered, &main, [this] { Account(); });
        auto& panel = Control<QWidget>(main, "FramePanel");
        QObject::connect(&Control<QCheckBox>(panel, "Ck2"), &QCheckBox::toggled, &main,
                         [this] { Account(); });
        QObject::connect(&Control<QLineEdit>(panel, "Edit1"), &QLineEdit::editingFinished, &main,
                         [this] { Account(); });
    }

    void BeginRound()
    {
        // With one to three documents open, half of the rounds go on with them. Otherwise all are
        // closed, and one round in ten then starts without a document.
        if (main.ActiveDocument() && main.Documents().size() < 4 && monkey.Chance(50))
            return;
        monkey.Do("open", [&] {
            // The loop runs over a copy, since closing a document may change the list of main.
            for (TForm2* old : std::vector(main.Documents())) {
                old->docchanged = false;
                old->close();
            }
            main.showNormal();
            if (monkey.Chance(90))
                main.NewDocument(AnyAnimation());
        });
    }

    void Step()
    {
        // The editor takes its 8 percent first; kind shares out the rest. Kind 98 is always a key.
        // Kind 99 is a key in 70 of 100 cases and a wait in the others.
        const int kind = monkey.Below(100);
        if (monkey.Chance(8))
            SendToEditor();
        else if (kind < 45)
            monkey.PickItem(*main.menuBar());
        else if (kind < 65)
            monkey.PickItem(*main.findChild<QToolBar*>("ToolBar1"));
        else if (kind < 80)
            monkey.Poke(Control<QWidget>(main, "FramePanel"));
        else if (kind < 88)
            monkey.Poke(*Control<QWidget>(main, "Pb").parentWidget()->parentWidget()); // the strip
        else if (kind < 94)
            monkey.Poke(*main.Area);
        else if (kind < 98)
            monkey.Gesture(*main.Area, main.Area->rect());
        else if (kind < 99 || monkey.Chance(70))
            monkey.Key(
                main, monkey.OneOf({Qt::Key_Tab, Qt::Key_Up, Qt::Key_Delete, Qt::Key_Return, Qt::Key_Space}));
        else
            monkey.Wait();
        // Catches changes that came without a signal or a note.
        Account();
        EXPECT_FALSE(QGuiApplication::overrideCursor()) << "The busy cursor has stayed";
    }

    void UndoAll()
    {
        // Other documents may have taken the room that the earlier state needs.
        const QScopedValueRollback room(MostBitmapBytes(), 16 * MostBitmapBytes());
        for (TForm2* document : main.Documents()) {
            // The number of steps is read once, before the first undo, because the list of files
            // gets shorter while the loop runs.
            for (auto steps = document->History.Files().size(); steps > 0; --steps)
                monkey.Do("undo", [&] { EXPECT_TRUE(document->UnDoHistory()); });
        }
        Account();
    }

    TMonkey monkey;
    int undone = 0;

private:
    // Chance alone hardly ever gives both a video and an end within it.
    static void PrepareClip(QDialog& dialog)
    {
        // Button1 is pressed only while Edit1 is empty, so text that is there already stays.
        if (Control<QLineEdit>(dialog, "Edit1").text().isEmpty())
            Control<QPushButton>(dialog, "Button1").click();
        Control<QLineEdit>(dialog, "SpinEdit2").setText("0.7");
    }

    TAnimation AnyAnimation()
    {
        // 64 x 48 stands twice and so comes in two of six cases. The sizes with a side of one or
        // two pixels try the edges of the drawing code.
        const TSize size = monkey.OneOf<TSize>({{1, 1}, {2, 90}, {130, 1}, {64, 48}, {64, 48}, {97, 61}});
        TAnimation amn{size.width, size.height};
        for (int frames = 1 + monkey.Below(5); frames > 0; --frames) {
            // Three in ten pictures get a size of their own, 1 to 80 a side, and below a place
            // from -30 to 49. They may stick out of the canvas or miss it: 10 pixels wide at -30
            // shows nothing.
            const bool whole = monkey.Chance(70);
            TBitmap picture(whole ? size.width : 1 + monkey.Below(80),
                            whole ? size.height : 1 + monkey.Below(80));
            // The division comes first, so blocks of 4 x 4 pixels share a colour: x from 4 to 7
            // gives 16. As frames counts down, the first of five frames gets 200 as its last value
            // and the fifth gets 40, which keeps them apart.
            for (int y = 0; y < picture.Height(); ++y)
                for (int x = 0; x < picture.Width(); ++x)
                    picture.Pixels(y)[x] = PixelOf(ColorOf(x / 4 * 16, y / 4 * 16, frames * 40));
            picture.SetBits(monkey.OneOf({8, 24, 24}));
            TAmnrcd& frame = amn.AddBmp(std::move(picture), monkey.Below(60), monkey.Chance(30));
            frame.nDisposal = TDisposalMethod(monkey.Below(4));
            if (!whole)
                frame.MoveTo({monkey.Below(80) - 30, monkey.Below(80) - 30});
        }
        if (monkey.Chance(50)) {
            WriteAnimation(amn, Path("a.gif"));
            amn = OpenAnimation(Path("a.gif"));
        }
        // Chosen last, because reading the file back replaces the whole animation and with it an
        // earlier choice.
        amn.Selid = monkey.Below(amn.FrameCnt());
        return amn;
    }

    TFakeEditor::TEdit AnyEdit()
    {
        // Box and colour are held by value in the edit that is returned, since it runs long after
        // this function has ended.
        const TRect box{monkey.Below(40), monkey.Below(40), 20 + monkey.Below(80), 20 + monkey.Below(80)};
        const TPixel32 color = monkey.OneOf<TPixel32>({{0, 0, 0, 0}, {0, 0, 0, 255}, {90, 8, 200, 255}});
        return monkey.OneOf<TFakeEditor::TEdit>(
            {[](TBitmap&) {}, [](TBitmap& picture) { picture = picture.Turned(1); },
             [](TBitmap& picture) { // erases the ground
                 // A copy, not a reference: the loop clears the alpha of this very pixel first,
                 // and the others would then no longer match it.
                 const TPixel32 ground = picture.Pixels32(0)[0];
                 ForPixels(picture,
                           [&](TPixel32& pixel, int, int) { pixel.a = pixel == ground ? 0 : pixel.a; });
             },
             [=](TBitmap& picture) {
                 ForPixels(picture, [&](TPixel32& pixel, int x, int y) {
                     pixel = box.Contains(x, y) ? color : pixel;
                 });
             }});
    }

    // The editor's user changes the selected frame, or only looks at it.
    void SendToEditor()
    {
        constexpr int MostPixels = 500'000; // the checks need several copies
        TForm2* const document = main.ActiveDocument();
        // Canvas and picture are both measured, as a frame may be larger than its canvas. Exactly
        // 1000 x 500 still passes.
        if (!document || document->Amn.AWidth * document->Amn.AHeight > MostPixels ||
            document->Amn.Selected().nBmp->Width() * document->Amn.Selected().nBmp->Height() > MostPixels)
            return;
        const QScopedValueRollback room(MostBitmapBytes(), 16 * MostBitmapBytes());
        const TAnimation before = document->Amn;
        const QStringList steps = document->History.Files();
        TBitmap came, left;
        // The edit is chosen here, once. The fake editor notes the picture on both sides of it, so
        // came and left are empty until the picture has arrived.
        TFakeEditor editor([&, edit = AnyEdit()](TBitmap& picture) {
            came = picture;
            edit(picture);
            left = picture;
        });
        monkey.Do("edit the frame", [&] { main.RoundTrip->EditFrame(); });
        for (int tries = 0; tries < 20 && !editor.Holds; ++tries)
            monkey.Wait(); // a busy machine needs another try
        ASSERT_TRUE(editor.Holds);
        monkey.Do("take it back", [&] { ASSERT_TRUE(main.RoundTrip->Recall()); });
        // Sizes are compared first because Seen gives a plain row of pixels: a 2 x 3 picture of
        // one colour and its turned 3 x 2 copy would look equal. An edit that changes nothing must
        // add no undo step.
        const bool changed = !came.SameSize(left) || Seen(came) != Seen(left);
        EXPECT_EQ(document->History.Files() != steps, changed);
        ExpectOnlyTheEditedFrameChanged(before, document->Amn, came, left);
    }

    // A frame that hid those before it still does. One that builds on them may show the edited frame.
    static void ExpectOnlyTheEditedFrameChanged(const TAnimation& before, const TAnimation& after,
                                                const TBitmap& came, const TBitmap& left)
    {
        const int edited = before.Selid;
        const auto played = [](const TAnimation& amn, int i) {
            return Seen(WithAlpha(TPlayer().Play(amn, i)));
        };
        // What the canvas shows if nothing but this picture is on it; -1 marks the places it does
        // not reach. The corner is that of the old frame, also for an edited picture of another
        // size. With the corner at 5, canvas column 7 takes picture column 2.
        const auto alone = [&](const TBitmap& picture) {
            std::vector<int> canvas(before.AWidth * before.AHeight, -1);
            const TRect box = picture.Box().Moved(before.Selected().nLeft, before.Selected().nTop);
            const std::vector<int> pixels = Seen(picture);
            for (int y = 0; y < before.AHeight; ++y)
                for (int x = 0; x < before.AWidth; ++x)
                    if (box.Contains(x, y))
                        canvas[y * before.AWidth + x] =
                            pixels[(y - box.top) * picture.Width() + x - box.left];
            return canvas;
        };
        // The old animation with just the edited frame exchanged. It tells what a frame that
        // builds on others should show now.
        TAnimation replaced = before;
        replaced.Frames[edited] = after.Frames[edited];
        for (int i = 0; i < before.FrameCnt(); ++i) {
            SCOPED_TRACE("frame " + std::to_string(i) + ", edited " + std::to_string(edited));
            const std::vector<int> old = played(before, i), now = played(after, i);
            if (i != edited) {
                EXPECT_TRUE(now == old ||
                            (TPlayer().BuildsOnOthers(before, i) && now == played(replaced, i)));
            } else if (old == alone(came)) {
                // Checked only if nothing of the earlier frames showed through or around the old
                // picture. Otherwise the canvas is a mixture that alone cannot foretell.
                EXPECT_TRUE(now == alone(left));
            }
        }
    }

    TState StateOf(const TAnimation& amn)
    {
        TState state{{QString("canvas %1x%2").arg(amn.AWidth).arg(amn.AHeight).toStdString()},
                     {{amn.FrameLoopCnt, amn.Selid}}};
        for (const TAmnrcd& frame : amn.Frames) {
            const TBitmap& picture = *frame.nBmp;
            // Each picture is fingerprinted once and then found by its serial, which keeps the
            // many calls of Account cheap. This relies on a serial standing for one content only.
            std::string& print = prints[frame.nBmp.Serial()];
            if (print.empty())
                print =
                    (Fingerprint(picture) + ' ' + QString::number(picture.Bits()) + ' ' +
                     CrcText(&picture.Palette(), picture.Bits() <= 8 ? sizeof(TColor) << picture.Bits() : 0))
                        .toStdString();
            state.Pictures.push_back(print);
            state.Values.push_back({frame.nStop, frame.nDisposal, frame.nPal, frame.nBackColor.x,
                                    frame.nBackColor.y, frame.nTransparent, frame.nLeft, frame.nTop,
                                    frame.nKSFS});
        }
        return state;
    }

    void Account()
    {
        // Goes first: a new document may get the address of a closed one and would inherit its
        // watch.
        std::erase_if(watches,
                      [&](const auto& watch) { return !std::ranges::count(main.Documents(), watch.first); });
        for (const TForm2* document : main.Documents()) {
            const TAnimation& amn = document->Amn;
            ASSERT_TRUE(amn.AWidth > 0 && amn.AHeight > 0 && amn.Selid >= 0 && amn.Selid < amn.FrameCnt());
            const TState now = StateOf(amn);
            // A document seen for the first time starts with its present state, so there is
            // nothing to complain about yet.
            TWatch& watch = watches.try_emplace(document, TWatch{now, {}, {}}).first->second;
            const TState before = std::exchange(watch.Now, now);
            const QStringList files = std::exchange(watch.Files, document->History.Files());
            // Fewer files mean an undo. From files a, b to a, the state noted when b appeared is
            // due. Only one snapshot is taken off per call, so two undos between two calls would
            // compare the wrong one.
            if (watch.Files.size() < files.size()) {
                const TState expected = watch.Snapshots.takeLast();
                EXPECT_EQ(now.Pictures, expected.Pictures) << "Undo gives another animation";
                EXPECT_EQ(now.Values, expected.Values) << "Undo gives another animation";
                ++undone;
            } else if (watch.Files != files) {
                // The names are compared, not the count, so a list that loses an old file as it
                // gains a new one also counts as a step.
                watch.Snapshots << before;
            } else {
                // Only the pictures and the canvas are held to this. Values such as the selection
                // may change without a step.
                EXPECT_EQ(now.Pictures, before.Pictures) << "Changed without an undo step";
            }
        }
    }

    std::map<const TForm2*, TWatch> watches;
    std::map<uint64_t, std::string> prints; // of the pictures, by their serial
};
}

TEST_F(RandomUser, NeitherBreaksTheAnimationMakerNorItsUndo)
{
    while (monkey.Next()) {
        BeginRound();
        // 3 to 22 steps, fewer if the monkey stops. UndoAll runs in either case.
        for (int steps = 3 + monkey.Below(20); steps > 0 && monkey.Next(); --steps)
            Step();
        UndoAll();
    }
    printf("%d steps undone\n", undone);
    // A run that hardly undoes anything would pass without having tested much.
    EXPECT_GT(undone, 20);
    EXPECT_GT(monkey.Reached("accepted"), 9);
}
