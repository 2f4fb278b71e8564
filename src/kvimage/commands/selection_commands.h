#pragma once
// What the commands on the selection share.

#include "model/document.h"
#include "shell/commands.h"

namespace kvimage
{
// As CommandDocument, but also null when the document has no selection.
TForm2* SelectedDocument(TForm1& main);

// Records the step, makes the new selection and shows it; warns when it has no visible edge. An empty step
// records nothing. Of `run` only the two texts count.
void ChangeSelection(TForm1& main, const QString& step, const std::function<bool(TqzImageVcl& img)>& make,
                     const TCommandRun& run = {});

// A polygon whose four corners form an upright rectangle, as the rectangle tool makes it.
bool IsRectangle(const TSelRgn& sel);
// The same area as a rounded rectangle. Other shapes keep their points.
void MakeRoundRect(TSelRgn& sel, TSize corners);
}
