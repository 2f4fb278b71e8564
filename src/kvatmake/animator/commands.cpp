/*
 * Carries the shared frame around commands: finding the active document, running work with a busy
 * state and error boxes, and changing an animation through a copy. ChangeAnimation builds on
 * Perform, so an exception thrown by the work leaves the document's animation as it was. The delay
 * helpers translate between hundredths and seconds.
 */
#include "animator/commands.h"

#include "animation/playing.h"
#include "platform/numbers.h"
#include "platform/texts.h"
#include "ui/message.h"

#include <QApplication>
#include <QLineEdit>

namespace kvatmake
{
TCommands::TFunction OnDocument(std::function<void(TForm2&)> handler)
{
    return [handler = std::move(handler)](TForm1& main) {
        if (TForm2* document = main.ActiveDocument())
            handler(*document);
    };
}

bool Perform(TForm1& main, const QString& status, const std::function<void()>& work)
{
    // Looked up before the work starts, so an error box appears over the dialog that began it.
    QWidget* const dialog = QApplication::activeModalWidget();
    try {
        // This object is destroyed before a handler below runs, so the busy state has ended when
        // the error box opens.
        const TWorking working(main, status);
        work();
        return true;
    } catch (const std::bad_alloc&) {
        ShowError(dialog ? dialog : &main, "内存不足，操作没有完成。");
    } catch (const std::exception& error) {
        ShowError(dialog ? dialog : &main, QString::fromUtf8(error.what()));
    }
    return false;
}

bool ChangeAnimation(TForm2& document, const std::function<void(TAnimation&)>& work, const QString& status)
{
    return Perform(document.Main, status, [&] {
        TAnimation changed = document.Amn;
        work(changed);
        KeepPlaying(document.Amn, changed, document.Main.Work());
        if (changed.Size() == document.Amn.Size() && changed.FrameLoopCnt == document.Amn.FrameLoopCnt &&
            changed.Frames == document.Amn.Frames)
            return document.Select(changed.Selid);
        // The snapshot is taken from document.Amn, so it has to come before the move replaces it.
        document.AddHistory();
        document.Amn = std::move(changed);
        document.Changed();
    });
}

QString DelayText(int delay)
{
    return NumberText(delay / 100.0);
}

std::optional<int> DelayOf(const QString& seconds)
try {
    const double hundredths = StrictReal(seconds) * 100;
    // "0.5" gives 50. Negative numbers and those too large for an int give an empty result.
    return hundredths >= 0 && FitsInt(hundredths + 1) ? std::optional(std::min(Round(hundredths), MostStop))
                                                      : std::nullopt;
} catch (const TConvertError&) {
    return {};
}

std::optional<int> CheckedDelay(QLineEdit& edit)
{
    const std::optional<int> delay = DelayOf(edit.text());
    if (!delay)
        Refuse(&edit, "请输入正确的时间（秒），例如 0.5。");
    return delay;
}
}
