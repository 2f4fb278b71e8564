#pragma once

#include "animator/document_window.h"
#include "link/link.h"

#include <QDeadlineTimer>
#include <QPointer>
#include <QTimer>

namespace kvatmake
{
// The way of a frame to the image editor and back, for one frame at a time. It travels in a file, which
// exists only while the frame is awaited. Without it, the editor treats the picture as one that has no name
// yet.
class TRoundTrip : public QObject
{
public:
    explicit TRoundTrip(TForm1& main);
    ~TRoundTrip() override;

    // Sends the selected frame. Shows the editor when that takes none, or without an animation.
    void EditFrame();
    // Takes the frame back when the user has returned from the editor, unless that is at work.
    void FetchOnReturn();
    // Takes it back at once, and waits for an editor at work. False when the editor does not give it.
    bool Recall();
    // Takes back a frame of this animation. False while the editor keeps it, and then shows the editor.
    bool MayClose(const TForm2& animation);

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    enum TState
    {
        None,
        Starting, // the editor, which is to take the file
        Outside,  // the editor has the frame
        Asking    // the editor for the picture, which then goes into the animation
    };

    void Send(TForm2& animation);
    void Deliver();
    void HandOver();
    bool Fetch(bool patient);
    bool TakeBack();
    void End();
    int FrameIndex() const;
    bool Changed() const;

    TForm1& main;
    TState state = None;
    QTimer Timer1; // tries to hand the file over, or asks for the picture once the user is back
    QPointer<TForm2> document;
    int index = 0;                             // of the frame when it was sent
    uint64_t serial = 0;                       // of its picture
    std::pair<QDateTime, qint64> EditFileDate; // and size, as the file was sent
    TLinkedWindow editor;                      // takes it; only its process is known until it has started
    bool hangs = false;                        // the editor gave no answer when it was last asked
    QDeadlineTimer deadline;                   // for the start
};
}
