/*
 * Describes a coming change as a history item and passes it to Record, so these methods have to be
 * called before the layer changes. The kind of step decides through PartsOf which parts of the
 * layers are kept. Layer and mask changes can narrow that to an area, and repeated moves of the
 * same layers are merged into one step.
 */
#include "docwindow/history.h"

namespace kvimage
{
// What a step of each kind keeps of its layers.
static unsigned PartsOf(TDocHistoryKind kind)
{
    switch (kind) {
    case hkLayer:
        return lpPlace | lpContent;
    case hkText:
        return lpPlace | lpContent | lpStyle | lpMixing;
    case hkStyle:
    case hkStyles:
        return lpStyle | lpMixing;
    case hkMove:
    case hkGroupMove:
        return lpPlace;
    case hkName:
        return lpName;
    case hkType:
        return lpContent;
    case hkBlendMode:
    case hkOpacity:
        return lpMixing;
    case hkMask:
    case hkAddMask:
    case hkDeleteMask:
        return lpMask;
    case hkGroupLayers:
    case hkCanvas:
        return lpColors | lpAlpha | lpMask | lpPlace | lpContent;
    default:
        return 0;
    }
}

void TDocHistory::Add(TDocHistoryKind kind, const QString& nName, const std::vector<int>& nLayerIDS)
{
    Record({.kind = kind, .name = nName, .layers = nLayerIDS, .parts = PartsOf(kind)});
}

// The area includes its right and bottom edge.
static TRect AreaOf(const TRect& rct, bool use)
{
    // Later code treats right and bottom as exclusive: columns 10 to 19 become 10 to 20, a width
    // of 10. An empty area stands for whole layers.
    return use ? TRect{rct.left, rct.top, rct.right + 1, rct.bottom + 1} : TRect{};
}

void TDocHistory::AddLayerChangeHistory(const QString& nName, int nLayerID, const TRect& nRct, bool nUseRct,
                                        bool UseData, bool UseMask8, bool UseMark)
{
    const TqzLayer& layer = img.Layers[nLayerID];
    // Text and adjustment layers are kept without an area, whatever nRct says.
    if (layer.nType == lkText || layer.IsAdjustment()) {
        // The text comes back as it was drawn, also when a font is gone by then.
        const unsigned drawn = layer.nType == lkText ? lpColors | lpAlpha : 0;
        Record({.kind = hkText,
                .name = nName,
                .layers = {nLayerID},
                .parts = PartsOf(hkText) | drawn | (UseMark ? lpMask : 0)});
        return;
    }
    const TRect area = AreaOf(nRct, nUseRct);
    // With an area, the mask is kept only if the layer uses one; without an area, UseMark alone
    // decides.
    const bool mask = UseMark && (layer.UseMark || area.Empty());
    Record({.kind = hkLayer,
            .name = nName,
            .layers = {nLayerID},
            .parts = PartsOf(hkLayer) | (UseData ? lpColors : 0) | (UseMask8 ? lpAlpha : 0) |
                     (mask ? lpMask : 0),
            .area = area});
}

void TDocHistory::AddLayerMaskChangeHistory(const QString& nName, int nLayerID, const TRect& nRct,
                                            bool nUseRct)
{
    // A layer without a mask has no old mask pixels to cut out, so the step is recorded as adding
    // one and the area is dropped.
    if (!img.Layers[nLayerID].UseMark)
        Add(hkAddMask, nName, {nLayerID});
    else
        Record({.kind = hkMask,
                .name = nName,
                .layers = {nLayerID},
                .parts = lpMask,
                .area = AreaOf(nRct, nUseRct)});
}

void TDocHistory::AddLayerMoveHistory(const QString& nName, int nLayerID, bool UseGroup)
{
    const int group = img.Layers[nLayerID].nLayerGroup;
    std::vector<int> linked;
    for (int i = 0; i < img.LayerCount; ++i)
        if (UseGroup && group > 0 && img.Layers[i].nLayerGroup == group)
            linked.push_back(i);
    // A group with a single member left is recorded as a plain move.
    if (linked.size() > 1)
        AddMove(hkGroupMove, nName, linked);
    else
        AddMove(hkMove, nName, {nLayerID});
}

void TDocHistory::AddMove(TDocHistoryKind kind, const QString& nName, const std::vector<int>& nLayerIDS)
{
    // Moving the same layers again adds no step, as the current one already holds their place
    // before the first move. CanUnDo() comes first because it guards the index.
    if (!CanUnDo() || HistoryList[HistoryCurID].kind != kind || HistoryList[HistoryCurID].layers != nLayerIDS)
        Add(kind, nName, nLayerIDS);
}

void TDocHistory::AddLayerSwapHistory(const QString& nName, int nLayerID1, int nLayerID2, int nCurrID)
{
    // The order of the two indices matters: the first undo moves the layer found at nLayerID2 to
    // nLayerID1.
    Record({.kind = hkOrder, .name = nName, .layers = {nLayerID1, nLayerID2}, .current = nCurrID});
}
}
