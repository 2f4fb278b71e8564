/*
 * Gives members of TForm1 their bodies, which hold an empty state and do no work. Queries such as
 * ActiveDocument and ToolCode answer null, zero or an empty value, actions return at once, and
 * those that report success answer that nothing was done.
 */
#include "shell/main_window.h"

#include "docwindow/document_window.h"

namespace kvimage
{
// Complete before the constructor below creates one with new.
struct TForm1::TState
{
};
TForm1::TForm1() : state(new TState) {}
TForm1::~TForm1() = default;

// With a null document RunCommand returns false before the work runs, and CanSetLayerEff refuses
// without a message.
TForm2* TForm1::ActiveDocument() const { return {}; }
std::vector<TForm2*> TForm1::Documents() const { return {}; }
TForm2* TForm1::NewDocument() { return {}; }
TTools& TForm1::Tools() const { return *static_cast<TTools*>(nullptr); }
THistory& TForm1::LayersPalette() const { return *static_cast<THistory*>(nullptr); }
TOpn& TForm1::Navigator() const { return *static_cast<TOpn*>(nullptr); }
TCor& TForm1::ColorTable() const { return *static_cast<TCor*>(nullptr); }
TForm29& TForm1::MaskThumbnail() const { return *static_cast<TForm29*>(nullptr); }
int TForm1::ToolCode() const { return {}; }
void TForm1::SetToolCode(int) {}
TToolOptions TForm1::ToolOptions() const { return {}; }
void TForm1::SetStatus(int, const QString&) {}
void TForm1::ShowProgress(int, int) {}
QAction* TForm1::Item(const QString&) const { return {}; }
void TForm1::RunItem(const QString&) {}
void TForm1::BeforeCommand() {}
void TForm1::UpdateZoomBmp() {}
void TForm1::UpdateZoomRct() {}
void TForm1::UpdateLayerList() {}
void TForm1::updateLayerZoom(int) {}
void TForm1::updateLayerMarkZoom(int) {}
void TForm1::updateLayerInfo(int) {}
void TForm1::updateInfo(int, int) {}
void TForm1::RefHistoryEnabled() {}
void TForm1::UpdateMenus() {}
void TForm1::SetImgZoom(double) {}
void TForm1::GetMaxZoomV(double&) const {}
bool TForm1::InsertLayerFromBitmap(int, const TBitmap&, const QString&, bool) { return {}; }
bool TForm1::AddFileLayer(const QString&) { return {}; }
void TForm1::RemoveLayerAL(int) {}
// False makes a forwarded path count as not opened, so the sender gets 0 and not Done.
bool TForm1::OpenFile(const QString&) { return {}; }
TForm1::TSaved TForm1::SaveDocument(TForm2&) { return Failed; }
}
