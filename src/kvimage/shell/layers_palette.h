#pragma once

#include "shell/palette.h"

#include <QHash>
#include <QIcon>

#include <vector>

class QComboBox;
class QMenu;
class QTabWidget;
class QTreeWidget;
class TSpinEdit;

namespace kvimage
{
class TForm1;
class TForm2;

// The layers palette. It keeps no layer data: the main window fills it from the active document.
class THistory : public TPaletteWindow
{
    Q_OBJECT
public:
    explicit THistory(TForm1& main);

    enum TPage
    {
        Layers,
        Masks,
        Pictures
    };
    void ShowPage(TPage page);

    void Fill(TForm2& document, bool anew); // fills the list; `anew` also draws all thumbnails again
    void Clear();
    void UpdateThumbnail(TForm2& document, int layer);
    void UpdateMaskThumbnail(TForm2& document, int layer);
    void WriteLayer(int blendmode, double opacity);
    void Forget(TForm2* document);

    std::vector<int> SelectedLayers() const; // from the bottom up
    void SelectLayer(int layer);             // alone, unless it is one of several selected layers
    void Rename(int layer, const QString& name);

signals:
    void PageChanged(int page);

private:
    struct TPictures
    {
        std::vector<QIcon> Layers, Masks;
    };

    QWidget* MakeLayers();
    void MakeList(QWidget* page);
    QLayout* MakeButtons(QWidget* page);
    int LayerOfRow(int row) const;
    int FirstSelectedRow() const;
    void SelectionChanged();
    void Clicked(int row, int column);
    void DoubleClicked(int row, int column);
    void FillLinkMenu();
    void Link(int layer, bool on);
    void EnableControls(bool on);

    TForm1& main;
    QTabWidget* pages;
    QComboBox* Cb1;
    TSpinEdit* SpinEdit1;
    QTreeWidget* Lv;
    QMenu* PopupMenu6;
    int currentrow = 0;
    bool filling = false; // the program changes the list or the controls
    QHash<TForm2*, TPictures> pictures;
};
}
