#pragma once
// The undo history of one document. A step stores the state before its change, or after it once undone. Undo
// and redo swap that state with the document's. Bitmaps are kept in a file that is deleted with the step.

#include "formats/layer_parts.h"
#include "formats/snapshot.h"
#include "platform/files.h"

#include <QRegion>

namespace kvimage
{
enum TDocHistoryKind
{
    hkLayer, // pixels of one layer
    hkText,  // a text or adjustment layer
    hkStyle,
    hkMove,
    hkOrder,
    hkName,
    hkType, // converted to pixels
    hkBlendMode,
    hkOpacity,
    hkMask,
    hkGroupMove,
    hkGroupLayers, // pixels of several layers
    hkDocument,
    hkAdd,
    hkDelete,
    hkAddSeveral,
    hkDeleteSeveral,
    hkAddMask,
    hkDeleteMask,
    hkSelection,
    hkCanvas,
    hkSelectionMove,
    hkStyles
};

struct TDocHistoryItem
{
    TDocHistoryKind kind = hkLayer;
    QString name;
    std::vector<int> layers; // changed, added or deleted; for hkOrder the old and the new index
    unsigned parts = 0;      // which of their parts it changes (TLayerPart)
    QRegion area;            // of their bitmaps; empty for all

    // The stored state. Its bitmaps are in the file.
    std::vector<TqzLayer> records;
    int current = 0; // the current layer
    TSize canvas;
    TSelRgn selection;
    TSnapshot document;
    TPlaneFile planes;
    TTempFile file;
    bool lost = false; // its file could not be written

    // Steps that store the whole selection. A move does too, since a later filter may give it another frame.
    bool OfSelection() const { return kind == hkSelection || kind == hkSelectionMove; }
    bool AddsLayers() const { return kind == hkAdd || kind == hkAddSeveral; }
    bool ChangesStack() const { return AddsLayers() || kind == hkDelete || kind == hkDeleteSeveral; }
};

class TDocHistory
{
public:
    explicit TDocHistory(TqzImageVcl& img);

    std::vector<TDocHistoryItem> HistoryList; // the oldest first
    int HistoryCurID = -1;                    // what undo takes back next; redo brings back the one after it

    bool CanUnDo() const { return HistoryCurID >= 0; }
    bool CanReDo() const { return HistoryCurID + 1 < int(HistoryList.size()); }
    // The step, for showing what it has changed. Null when its file is damaged: the document is as before,
    // and the steps that can no longer be reached are gone. Lack of memory throws and changes nothing.
    const TDocHistoryItem* UnDo();
    const TDocHistoryItem* ReDo();

    // recorders.cpp: called before the change
    void Add(TDocHistoryKind kind, const QString& nName, const std::vector<int>& nLayerIDS = {});
    // Moves of the same layers, or of the selection, in a row are one step.
    void AddMove(TDocHistoryKind kind, const QString& nName, const std::vector<int>& nLayerIDS = {});
    // These kinds take more arguments.
    void AddLayerChangeHistory(const QString& name, int layer, unsigned parts, const QRegion& area = {});
    void AddLayerMaskChangeHistory(const QString& name, int layer, const QRegion& area = {});
    void AddLayerMoveHistory(const QString& nName, int nLayerID, bool UseGroup);
    void AddLayerSwapHistory(const QString& nName, int nLayerID1, int nLayerID2, int nCurrID);

    // For TTransaction. Between Begin and Commit or RollBack no old step is dropped.
    struct TSavepoint
    {
        int steps, layers;                   // how many there were
        int current;                         // the current layer
        std::vector<TDocHistoryItem> undone; // the redo steps
    };
    TSavepoint Begin();
    void Commit(TSavepoint& start);
    // Undoes and forgets the steps since the start. False when one cannot be undone; it stays a step then.
    bool RollBack(TSavepoint& start);
    // The pixels of a text follow from its record. A text whose pixels alone have changed since the start
    // becomes a raster layer in the same step.
    void SettleTexts(const TSavepoint& start);

private:
    TqzImageVcl& img;
    int transactions = 0; // how many are open

    void Record(TDocHistoryKind kind, const QString& name, const std::vector<int>& layers, unsigned parts,
                const QRegion& area = {});
    void updateHistoryList(int added); // drops the oldest steps to make up for those added
    void ClearHistoryLastPart();

    // restorers.cpp
    void Keep(TDocHistoryItem& item); // stores the state before the change
    void KeepLayers(TDocHistoryItem& item);
    // Swaps the stored state with the document's. Returns false and changes nothing when the file is damaged.
    bool Exchange(TDocHistoryItem& item);
    // Undoes a step whose bitmaps the document still has, without loading them. False, and nothing changes,
    // when they have changed.
    bool TakeBack(TDocHistoryItem& item);
    void ExchangeDocument(TDocHistoryItem& item);
    void ExchangeLayers(TDocHistoryItem& item);
    void ExchangeArea(TDocHistoryItem& item);
    void ExchangeOrder(TDocHistoryItem& item);
    void ExchangeFields(TDocHistoryItem& item); // of layers, with the bitmaps that the step has in memory
    void ExchangeSelection(TDocHistoryItem& item);
    void TakeOut(TDocHistoryItem& item); // layers that are in the document
    void PutBack(TDocHistoryItem& item);
    void SavePlanes(TDocHistoryItem& item, const std::vector<TBitmap*>& planes) const;
    void LoadPlanes(TDocHistoryItem& item, const std::vector<TBitmap*>& planes) const;
};
}
