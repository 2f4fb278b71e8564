/*
 * Turns edits of layers into undo steps by choosing a kind, the layers concerned and the parts of
 * them to keep, then handing these to Record. Add looks the parts up by kind, while edits of
 * pixels and masks also go by the state of the layer, so they must be called before the edit
 * alters it. Repeated moves can share one step.
 */
#include "docwindow/history.h"

#include <numeric>

namespace kvimage
{
// What a step of each kind keeps of its layers.
static unsigned PartsOf(TDocHistoryKind kind)
{
    // Undo exchanges just these parts, so they must cover what an edit of the kind can change.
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

// Sorts the ids and drops repeats, so {3, 1, 3} becomes {1, 3}. AddMove can then compare lists
// directly, and taking out layers relies on rising order.
static std::vector<int> Rising(std::vector<int> layers)
{
    std::sort(layers.begin(), layers.end());
    layers.erase(std::unique(layers.begin(), layers.end()), layers.end());
    return layers;
}

void TDocHistory::Add(TDocHistoryKind kind, const QString& nName, const std::vector<int>& nLayerIDS)
{
    std::vector<int> layers = Rising(nLayerIDS);
    if (kind == hkCanvas) {
        layers.resize(img.LayerCount);
        std::iota(layers.begin(), layers.end(), 0);
    }
    Record(kind, nName, layers, PartsOf(kind));
}

void TDocHistory::AddMove(TDocHistoryKind kind, const QString& nName, const std::vector<int>& nLayerIDS)
{
    // A repeated move of the same layers adds no step, because the latest one already holds the
    // place they started from.
    if (!CanUnDo() || HistoryList[HistoryCurID].kind != kind ||
        HistoryList[HistoryCurID].layers != Rising(nLayerIDS))
        Add(kind, nName, nLayerIDS);
}

void TDocHistory::AddLayerChangeHistory(const QString& name, int layer, unsigned parts, const QRegion& area)
{
    const TqzLayer& changed = img.Layers[layer];
    if (changed.nType == lkText || changed.IsAdjustment()) {
        // The text comes back as it was drawn, even if its font is gone by then.
        const unsigned drawn = changed.nType == lkText ? lpColors | lpAlpha : 0;
        Record(hkText, name, {layer}, PartsOf(hkText) | drawn | (parts & ~(lpColors | lpAlpha)));
        return;
    }
    if (!changed.UseMark && !area.isEmpty())
        parts &= ~lpMask;
    Record(hkLayer, name, {layer}, PartsOf(hkLayer) | parts, area);
}

void TDocHistory::AddLayerMaskChangeHistory(const QString& name, int layer, const QRegion& area)
{
    // A mask in use needs only its pixels within the area; a new one is kept as a whole part, so
    // that undo can remove it.
    if (img.Layers[layer].UseMark)
        Record(hkMask, name, {layer}, lpMask, area);
    else
        Add(hkAddMask, name, {layer});
}

void TDocHistory::AddLayerMoveHistory(const QString& nName, int nLayerID, bool UseGroup)
{
    const int group = img.Layers[nLayerID].nLayerGroup;
    std::vector<int> linked;
    for (int i = 0; i < img.LayerCount; ++i)
        if (UseGroup && group > 0 && img.Layers[i].nLayerGroup == group)
            linked.push_back(i);
    if (linked.size() > 1)
        AddMove(hkGroupMove, nName, linked);
    else
        AddMove(hkMove, nName, {nLayerID});
}

void TDocHistory::AddLayerSwapHistory(const QString& nName, int nLayerID1, int nLayerID2, int nCurrID)
{
    // The ids stay in the given order: undo moves the layer at nLayerID2 to nLayerID1.
    Record(hkOrder, nName, {nLayerID1, nLayerID2}, 0);
    HistoryList.back().current = nCurrID;
}
}
