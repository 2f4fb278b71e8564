/*
 * Sets up what a document window owns at its start: the constructor binds the main window and
 * creates an image and a state. The event and refresh methods here have empty bodies, so calling
 * them changes nothing and needs no order. Queries such as ToolCode and Busy give the
 * value-initialised result of their type.
 */
#include "docwindow/document_window.h"

namespace kvimage
{
// Complete before the constructor, because new TState needs the full type.
struct TForm2::TState
{
};
// Main is a reference, so the main window must outlive the document. Each document gets an image
// and a state of its own.
TForm2::TForm2(TForm1& main) : Main(main), qzImg(new TqzImageVcl), state(new TState) {}
// Defaulted where TState is complete, as code that deletes a TState needs its full type.
TForm2::~TForm2() = default;

TPictureView& TForm2::View() const { return *static_cast<TPictureView*>(nullptr); }
void TForm2::FormShow() {}
void TForm2::FormActivate() {}
void TForm2::FormResize() {}
void TForm2::FormPaint() {}
void TForm2::RefCPUSIMD() {}
void TForm2::UpdateLayerChange(int) {}
void TForm2::RefreshAll() {}
// The empty braces give 0 here and false in Busy.
int TForm2::ToolCode() const { return {}; }
void TForm2::SetToolCode(int) {}
// A null pointer, so a caller has to test it before use.
TTool* TForm2::CurrentTool() const { return {}; }
bool TForm2::Busy() const { return {}; }
void TForm2::FinishTool() {}
void TForm2::FormKeyDown(int, Qt::KeyboardModifiers) {}
void TForm2::FormKeyUp(int, Qt::KeyboardModifiers) {}
void TForm2::qzImgDblClick() {}
// The two references stay as they were passed in, so the caller goes on with its own values. The
// two methods after this one behave alike.
void TForm2::ApplyCKLine(int&, int&, Qt::KeyboardModifiers) {}
void TForm2::ApplyCKLineSel(int&, int&, Qt::KeyboardModifiers) {}
void TForm2::ApplyCKLineLayer(int&, int&, Qt::KeyboardModifiers) {}
void TForm2::clearmvsh() {}
void TForm2::ReSetSelrgn() {}
void TForm2::ReSetLayerSizeV() {}
// An empty list, over which a loop makes no pass.
std::vector<int> TForm2::GetLayerIDS() const { return {}; }
TDocHistory& TForm2::History() const { return *static_cast<TDocHistory*>(nullptr); }
void TForm2::UnDoHistory() {}
void TForm2::ReDoHistory() {}
void TForm2::AddLayerChangeHistory(const QString&, int, const TRect&, bool, bool, bool, bool) {}
void TForm2::AddLayerStyleChangeHistory(const QString&, int) {}
void TForm2::AddMulLayerStyleChangeHistory(const QString&, const std::vector<int>&) {}
void TForm2::AddLayerMoveHistory(const QString&, int, bool) {}
void TForm2::AddLayerGroupMoveHistory(const QString&, const std::vector<int>&) {}
void TForm2::AddLayerGroupDataChangeHistory(const QString&, const std::vector<int>&) {}
void TForm2::AddLayerSwapHistory(const QString&, int, int, int) {}
void TForm2::AddLayerTypeChangeHistory(const QString&, int) {}
void TForm2::AddLayerNameChangeHistory(const QString&, int) {}
void TForm2::AddLayerAcModeChangeHistory(const QString&, int) {}
void TForm2::AddLayerTMChangeHistory(const QString&, int) {}
void TForm2::AddLayerMaskChangeHistory(const QString&, int, const TRect&, bool) {}
void TForm2::AddLayerAddMaskHistory(const QString&, int) {}
void TForm2::AddLayerDelMaskHistory(const QString&, int) {}
void TForm2::AddFileChangeHistory(const QString&) {}
void TForm2::AddLayerAddHistory(const QString&, int) {}
void TForm2::AddLayerDelHistory(const QString&, int) {}
void TForm2::AddLayerAddMulHistory(const QString&, const std::vector<int>&) {}
void TForm2::AddLayerDelMulHistory(const QString&, const std::vector<int>&) {}
void TForm2::AddSelRgnChangeHistory(const QString&) {}
void TForm2::AddSelrgnMoveHistory(const QString&) {}
void TForm2::AddCanvasChangeHistory(const QString&) {}
}
