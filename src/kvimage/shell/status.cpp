/*
 * Writes texts and progress into the status bar; ShowActivity and ShowProgress repaint at once
 * instead of waiting for the event loop.
 */
#include "shell/state.h"
#include "ui/status_bar.h"

#include <QProgressBar>

namespace kvimage
{
void TForm1::SetStatus(int panel, const QString& text)
{
    state->Ads->SetText(panel, text);
}

void TForm1::ShowActivity(const QString& text)
{
    SetStatus(0, text);
    state->Ads->repaint();
}

void TForm1::ShowReady()
{
    ShowProgress(0, 0);
    SetStatus(0, "就绪");
}

void TForm1::ShowProgress(int max, int value)
{
    QProgressBar& bar = *state->ProBar1;
    const bool visible = value > 0 && max > 0;
    if (!visible && bar.isHidden())
        return;
    // Only a new whole percentage or visibility repaints: 1001 of 10000 is still 10. 100LL keeps
    // large products from overflowing.
    const bool moved = bar.isHidden() == visible || bar.value() != value * 100LL / max;
    bar.setVisible(visible);
    if (visible)
        bar.setValue(int(value * 100LL / max));
    if (moved)
        state->Ads->repaint();
}
}
