#pragma once

#include "animation/animation.h"
#include "animation/history.h"

#include "ui/mdi_windows.h"

namespace kvatmake
{
class TForm1;

// The window of one animation, made by TForm1::NewDocument. It shows the selected frame's own picture at its
// place on the canvas. Commands use ChangeAnimation; who changes Amn directly calls Changed or Refresh.
class TForm2 : public TFileWindow
{
public:
    TForm2(TForm1& main, TAnimation amn);

    TForm1& Main;
    TAnimation Amn; // has at least one frame
    bool docchanged = false;
    TAnimationHistory History;

    void Refresh(); // the picture and, while it is active, the strip, the panel and the status bar
    void Changed(); // also sets docchanged
    void ShowBmp(); // only the picture
    void Select(int id);

    void AddHistory(); // shows a message when it fails
    bool UnDoHistory();

    // The next click on the picture sets the sample point.
    void ArmColorPick();
    // Asks whether to save the changes; false when the window must stay.
    bool FormCloseQuery();
    QSize sizeHint() const override;

protected:
    void closeEvent(QCloseEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    QWidget* const Panel1; // the canvas
    QWidget* const Image2;
    bool picking = false;
    bool losingsteps = false; // the last step could not be recorded
};

// These two record no snapshot. The first appends an opaque frame with the delay of the last one.
void AddNewFrame(TForm2& document, TBitmap bmp);
// Replaces a frame's picture and selects it. FrameID -1 is the selected frame, -2 the last.
void updateFrameBmp(TForm2& document, int FrameID, TBitmap bmp);
}
