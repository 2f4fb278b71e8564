/*
 * Gives the undo, redo and recording calls of TForm2 empty bodies, so making one of them changes
 * neither the picture nor a list of steps. The parameters carry the name of the step, the layers
 * and, for some, the changed area and which parts of the layer it touches. Callers such as Resize
 * and Turn of the layer handles make the call before they write to a layer, because a recorder has
 * to meet the state that an undo would bring back; keep that order when adding a caller.
 */
#include "docwindow/document_window.h"

namespace kvimage
{
TDocHistory& TForm2::History() const
{
    return *static_cast<TDocHistory*>(nullptr);
}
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
