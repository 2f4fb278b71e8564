#include "docwindow/history.h"

#include "formats/input.h"
#include "platform/numbers.h"
#include "platform/settings.h"
#include "shell/main_window.h"

namespace kvimage
{
constexpr int MaxSteps = 127;

TDocHistory::TDocHistory(TqzImageVcl& img) : img(img)
{
    HistoryList.reserve(MaxSteps);
}

void TDocHistory::updateHistoryList(int added)
{
    if (transactions > 0)
        return;
    const int depth = Clamp(Setting("Application", "MaxHistoryCount", 20), 1, MaxSteps);
    const int dropped = Clamp(int(HistoryList.size()) - depth, 0, added);
    HistoryList.erase(HistoryList.begin(), HistoryList.begin() + dropped);
    HistoryCurID -= dropped;
}

void TDocHistory::ClearHistoryLastPart()
{
    HistoryList.erase(HistoryList.begin() + HistoryCurID + 1, HistoryList.end());
}

void TDocHistory::Record(TDocHistoryKind kind, const QString& name, const std::vector<int>& layers,
                         unsigned parts, const QRegion& area)
{
    TDocHistoryItem item;
    item.kind = kind;
    item.name = name;
    item.layers = layers;
    item.parts = parts;
    item.area = area;
    item.current = img.CurrID;
    // A step that could not be stored stays in the list, so that no older one is undone past it.
    item.lost = !Undamaged([&] {
        Keep(item);
        return !item.lost;
    });
    ClearHistoryLastPart();
    HistoryList.push_back(std::move(item));
    ++HistoryCurID;
    updateHistoryList(1);
}

TDocHistory::TSavepoint TDocHistory::Begin()
{
    TSavepoint start{HistoryCurID + 1, img.LayerCount, img.CurrID, {}};
    std::move(HistoryList.begin() + start.steps, HistoryList.end(), std::back_inserter(start.undone));
    ClearHistoryLastPart();
    ++transactions;
    return start;
}

void TDocHistory::Commit(TSavepoint& start)
{
    --transactions;
    const int added = HistoryCurID + 1 - start.steps;
    if (added <= 0) {
        std::ranges::move(start.undone, std::back_inserter(HistoryList));
        return;
    }
    // Layers are recorded after they are added. Undo returns to the layer that was current before.
    if (TDocHistoryItem& first = HistoryList[start.steps];
        first.AddsLayers() && start.current < first.layers.front())
        first.current = start.current;
    updateHistoryList(added);
}

bool TDocHistory::RollBack(TSavepoint& start)
{
    while (HistoryCurID >= start.steps) {
        int before = start.layers; // the number of layers before the last step
        for (int i = start.steps; i < HistoryCurID; ++i)
            if (const TDocHistoryItem& item = HistoryList[i]; item.ChangesStack())
                before += int(item.layers.size()) * (item.AddsLayers() ? 1 : -1);
        // The work may have failed between recording a step and adding or deleting its layers. Where it ran
        // out of memory, there may be none to load what it has not changed.
        TDocHistoryItem& last = HistoryList.back();
        if (!(last.ChangesStack() && img.LayerCount == before) &&
            !Attempt([&] { return TakeBack(last) || Exchange(last); }))
            break;
        HistoryList.pop_back();
        --HistoryCurID;
    }
    const bool whole = HistoryCurID < start.steps;
    if (whole && img.LayerCount == start.layers)
        img.CurrID = start.current;
    Commit(start);
    return whole;
}

// Turns the places that an undone step stores into distances, and back. After an undo a new move can join the
// step before; redo then shifts the layers from where they are.
static void ShiftPlaces(const TqzImageVcl& img, TDocHistoryItem& item, int way)
{
    if (item.parts & lpPlace)
        for (std::size_t i = 0; i < item.records.size(); ++i) {
            item.records[i].lx += way * img.Layers[item.layers[i]].lx;
            item.records[i].ly += way * img.Layers[item.layers[i]].ly;
        }
}

const TDocHistoryItem* TDocHistory::UnDo()
{
    TDocHistoryItem& item = HistoryList[HistoryCurID];
    if (!Exchange(item)) {
        HistoryList.erase(HistoryList.begin(), HistoryList.begin() + HistoryCurID + 1);
        HistoryCurID = -1;
        return nullptr;
    }
    ShiftPlaces(img, item, -1);
    --HistoryCurID;
    return &item;
}

const TDocHistoryItem* TDocHistory::ReDo()
{
    TDocHistoryItem& item = HistoryList[HistoryCurID + 1];
    ShiftPlaces(img, item, 1);
    auto shiftback = qScopeGuard([&] { ShiftPlaces(img, item, -1); }); // when memory runs out
    const bool exchanged = Exchange(item);
    shiftback.dismiss();
    if (!exchanged) {
        ClearHistoryLastPart();
        return nullptr;
    }
    ++HistoryCurID;
    return &item;
}
}
