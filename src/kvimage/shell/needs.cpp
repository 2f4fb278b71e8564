/*
 * Defines named conditions on the state of the main window, such as whether there is a selection
 * or a layer below. Most are built with Document, which turns a test of the picture into a test of
 * the main window; CurrentLayer narrows that to the current layer. The state is read anew at each
 * call, and nothing is changed.
 */
#include "docwindow/document_window.h"
#include "shell/commands.h"
#include "shell/main_window.h"

namespace kvimage
{
// The test is captured by copy because the returned function outlives this call. Without an active
// document or without layers the answer is false and the test isn't run, so tests may rely on a
// current layer.
template <class T> static std::function<bool(TForm1&)> Document(T test)
{
    return [test](TForm1& main) {
        TForm2* const document = main.ActiveDocument();
        return document && document->qzImg->LayerCount > 0 && test(*document->qzImg);
    };
}

template <class T> static std::function<bool(TForm1&)> CurrentLayer(T test)
{
    return Document([test](const TqzImageVcl& img) { return test(img.CurrentLayer()); });
}

static const TNeeds needs{
    {"document", [](TForm1& main) { return main.ActiveDocument() != nullptr; }},
    {"documents", [](TForm1& main) { return main.Documents().size() > 1; }},
    {"selection", Document([](const TqzImageVcl& img) { return img.SelRgn.nSeled; })},
    {"selection-or-outline",
     [](TForm1& main) {
         // An unfinished outline counts only with one of these tools; a document that is busy
         // under another tool doesn't meet the condition.
         const bool placespoints =
             IsOneOf(main.ToolCode(), tcPolygonLasso, tcSmartSelection, tcCurve, tcCurveSelection);
         return IsMet(main, "selection") ||
                (placespoints && main.ActiveDocument() && main.ActiveDocument()->Busy());
     }},
    {"dropped-selection",
     Document([](const TqzImageVcl& img) { return !img.SelRgn.nSeled && !img.SelRgn.nRgn.Empty(); })},
    {"points", Document([](const TqzImageVcl& img) {
         // The type alone isn't enough: the selection must also be active, unlike in
         // "dropped-selection", where a region remains but is not.
         return img.SelRgn.nSeled && (img.SelRgn.nType == skPolygon || img.SelRgn.nType == skCurve);
     })},
    {"guides", Document([](const TqzImageVcl& img) { return !img.CKLines.empty(); })},
    {"mask", CurrentLayer([](const TqzLayer& layer) { return layer.UseMark; })},
    {"raster", CurrentLayer([](const TqzLayer& layer) { return layer.nType == lkRaster; })},
    {"not-raster", CurrentLayer([](const TqzLayer& layer) { return layer.nType != lkRaster; })},
    {"layers", Document([](const TqzImageVcl& img) { return img.LayerCount > 1; })},
    {"above", Document([](const TqzImageVcl& img) { return img.CurrID < img.LayerCount - 1; })},
    {"below", Document([](const TqzImageVcl& img) { return img.CurrID > 0; })},
    {"below-pixels", Document([](const TqzImageVcl& img) {
         // The index is checked first, because for layer 0 the lookup would read Layers[-1].
         return img.CurrID > 0 && !img.Layers[img.CurrID - 1].IsAdjustment();
     })},
};
}
