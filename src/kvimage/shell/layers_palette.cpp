/*
 * Shows the layers of a document as a list with thumbnails and turns clicks, drags and edits into
 * calls on the main window or direct changes of the model. The highest layer index is at the top,
 * so row numbers pass through LayerOfRow before they reach the model. Thumbnails are cached for
 * each document window until Forget drops them. `filling` is true while the palette itself
 * rebuilds the list or writes the controls, so that the resulting signals are not taken for input
 * by the user.
 */
#include "shell/layers_palette.h"

#include "docwindow/document_window.h"
#include "model/decoration.h"
#include "platform/numbers.h"
#include "shell/blend_modes.h"
#include "shell/commands.h"
#include "shell/main_window.h"
#include "shell/mask_thumbnail.h"
#include "shell/picture_tab.h"
#include "shell/thumbnails.h"
#include "ui/balloon_tip.h"
#include "ui/controls.h"
#include "ui/icons.h"

#include <QDropEvent>
#include <QHeaderView>
#include <QMenu>
#include <QScopedValueRollback>
#include <QTabWidget>
#include <QTreeWidget>
#include <QVBoxLayout>

namespace kvimage
{
enum TColumn
{
    Eye,
    Picture,
    Mask
};

// A list with rows that can be dragged. A drop only reports the row below it; the document moves the layer.
class TLayerList : public QTreeWidget
{
public:
    TLayerList(QWidget* parent, std::function<void(int row)> dropped)
        : QTreeWidget(parent), dropped(std::move(dropped))
    {
        setDragDropMode(QAbstractItemView::InternalMove);
        setDragDropOverwriteMode(true); // on a row, never between two
    }

protected:
    void dropEvent(QDropEvent* event) override
    {
        const QModelIndex target = indexAt(event->position().toPoint());
        // After a drop that ends as a move, Qt would delete the dragged row itself.
        event->setDropAction(Qt::IgnoreAction); // the palette fills the list again
        event->accept();
        // The base class would leave the dragging state in its own dropEvent, which is not called
        // here.
        setState(NoState);
        // A drop on the free space below the rows has no valid index and changes nothing.
        if (target.isValid())
            dropped(target.row());
    }

private:
    std::function<void(int)> dropped;
};

// An icon that is not tinted in a selected row.
static QIcon IconOf(const QPixmap& picture)
{
    QIcon icon(picture);
    icon.addPixmap(picture, QIcon::Selected);
    return icon;
}

static QIcon IconOf(const QImage& image)
{
    return IconOf(QPixmap::fromImage(image));
}

static QIcon CellIcon(const QString& name)
{
    return IconOf(Icon(name).pixmap(CellWidth, CellHeight));
}

static QIcon IconOfLayer(const TqzImageVcl& img, int layer)
{
    // The icon of an adjustment layer is chosen by its kind number: kind 7 would load "adjust-7".
    // Other layers show their own picture.
    const int kind = img.Layers[layer].nType;
    return img.Layers[layer].IsAdjustment() ? CellIcon(QString("adjust-%1").arg(kind))
                                            : IconOf(LayerThumbnail(img, layer));
}

THistory::THistory(TForm1& main)
    : TPaletteWindow(&main, "THistory", "图层及其它", Qt::RightDockWidgetArea), main(main)
{
    pages = Named(new QTabWidget(this), "PageControl1");
    pages->setDocumentMode(true);
    // The order of the tabs must match TPage: ShowPage uses its values as tab indexes, and the
    // main window picks a menu item by the page number it receives.
    pages->addTab(MakeLayers(), "图层");
    pages->addTab(TPictureTab::Masks(main, this), "蒙板图片");
    pages->addTab(TPictureTab::FramesAndPictures(main, this), "边框和图片");
    // Connected after the tabs are in place, because adding the first tab already changes the
    // current page and would be reported.
    connect(pages, &QTabWidget::currentChanged, this, [this] {
        CloseBalloonTip();
        if (auto* const tab = qobject_cast<TPictureTab*>(pages->currentWidget()))
            tab->ShowTip();
    });
    connect(pages, &QTabWidget::currentChanged, this, &THistory::PageChanged);
    SetContent(pages);
    EnableControls(false);
}

void THistory::ShowPage(TPage page)
{
    pages->setCurrentIndex(page);
}

QWidget* THistory::MakeLayers()
{
    auto* page = new QWidget(this);
    auto* column = new QVBoxLayout(page);
    column->setContentsMargins(3, 4, 3, 2);
    column->setSpacing(3);

    auto* top = new QHBoxLayout;
    Cb1 = Named(List(page, "Cb1", BlendModeNames()), "Cb1", "图层混合模式");
    Cb1->setMaxVisibleItems(15);
    SpinEdit1 = Named(Spin(page, "SpinEdit1", 0, 100, 100), "SpinEdit1", "不透明度");
    top->addWidget(Cb1, 1);
    top->addWidget(Text(page, "Label1", "不透明"));
    top->addWidget(SpinEdit1);
    column->addLayout(top);
    // `activated` comes only from a choice by the user, not from setCurrentIndex in WriteLayer, so
    // no check of `filling` is needed. The position in the list is the blend mode itself.
    connect(Cb1, &QComboBox::activated, this, [this](int mode) {
        if (const TForm2* document = main.ActiveDocument()) {
            main.SetLayerACStyle(document->qzImg->CurrID, mode);
            main.updateLayerInfo(document->qzImg->CurrID);
        }
    });
    connect(SpinEdit1, &TSpinEdit::Changed, this, [this] {
        const TForm2* const document = main.ActiveDocument();
        // A field that is emptied while a new number is typed leaves the layer as it is. The model
        // takes a fraction, so 35 becomes 0.35.
        if (document && !filling && !SpinEdit1->Empty())
            main.SetLayerAlphaValue(document->qzImg->CurrID, SpinEdit1->Value() / 100.0);
    });

    MakeList(page);
    column->addWidget(Lv, 1);
    column->addLayout(MakeButtons(page));
    return page;
}

void THistory::MakeList(QWidget* page)
{
    const auto Dropped = [this](int row) {
        // Several rows can be selected, but only the topmost of them is moved.
        main.kvReSetLayerIndex(LayerOfRow(FirstSelectedRow()), LayerOfRow(row));
    };
    Lv = Named(new TLayerList(page, Dropped), "Lv");
    Lv->viewport()->setCursor(Qt::PointingHandCursor);
    Lv->setColumnCount(3);
    Lv->setMinimumHeight(34); // a low screen has room for one layer
    Lv->setHeaderHidden(true);
    Lv->setRootIsDecorated(false);
    Lv->setUniformRowHeights(true);
    Lv->setIconSize({CellWidth, CellHeight});
    Lv->setSelectionMode(QAbstractItemView::ExtendedSelection);
    Lv->setAllColumnsShowFocus(true);
    Lv->setContextMenuPolicy(Qt::CustomContextMenu);
    Lv->header()->setStretchLastSection(false);
    Lv->header()->setMinimumSectionSize(20);
    Lv->header()->setSectionResizeMode(Picture, QHeaderView::Stretch);
    Lv->setColumnWidth(Eye, CellWidth + 6);
    Lv->setColumnWidth(Mask, CellWidth + 8);
    connect(Lv, &QTreeWidget::itemSelectionChanged, this, &THistory::SelectionChanged);
    connect(Lv, &QTreeView::clicked, this, [this](const QModelIndex& at) { Clicked(at.row(), at.column()); });
    connect(Lv, &QTreeView::doubleClicked, this,
            [this](const QModelIndex& at) { DoubleClicked(at.row(), at.column()); });
    // For a scrolling view the position is relative to the viewport, not to the whole widget, so
    // it is mapped from there.
    connect(Lv, &QWidget::customContextMenuRequested, this, [this](const QPoint& at) {
        main.PopupMenu("PopupMenu1")->popup(Lv->viewport()->mapToGlobal(at));
    });
}

QLayout* THistory::MakeButtons(QWidget* page)
{
    auto* row = new QHBoxLayout;
    row->setSpacing(0);
    const auto Add = [&](const char* name, const char* icon, const char* hint) {
        auto* button = IconButton(page, name, hint, Icon(icon));
        row->addWidget(button);
        return button;
    };
    const auto DropDown = [](QToolButton* button, QMenu* menu) {
        connect(button, &QToolButton::clicked, menu,
                [=] { menu->popup(button->mapToGlobal(QPoint(0, button->height()))); });
    };
    // This menu is built anew each time it opens, because its items are the layers of the moment.
    PopupMenu6 = Named(new QMenu(page), "PopupMenu6");
    connect(PopupMenu6, &QMenu::aboutToShow, this, &THistory::FillLinkMenu);

    DropDown(Add("SpeedButton1", "menu", "菜单"), main.PopupMenu("PopupMenu1"));
    row->addStretch();
    DropDown(Add("SpeedButton9", "link", "设置链接图层"), PopupMenu6);
    DropDown(Add("SpeedButton4", "mask", "设置蒙板"), main.PopupMenu("PopupMenu2"));
    connect(Add("SpeedButton2", "layer-new", "新建图层"), &QToolButton::clicked, this,
            [this] { main.RunItem("N42"); });
    connect(Add("SpeedButton3", "layer-delete", "删除图层"), &QToolButton::clicked, this,
            [this] { main.RunItem("popDelete"); });
    return row;
}

// Row 0 is the top layer.
int THistory::LayerOfRow(int row) const
{
    // The conversion is its own inverse, so it also turns a layer into a row: with 4 layers, row 0
    // is layer 3 and layer 3 is row 0. Row -1 gives 4, which is no layer.
    return Lv->topLevelItemCount() - 1 - row;
}

int THistory::FirstSelectedRow() const
{
    for (int row = 0; row < Lv->topLevelItemCount(); row++)
        if (Lv->topLevelItem(row)->isSelected())
            return row;
    return -1;
}

std::vector<int> THistory::SelectedLayers() const
{
    std::vector<int> layers;
    for (int row = Lv->topLevelItemCount() - 1; row >= 0; row--)
        if (Lv->topLevelItem(row)->isSelected())
            layers.push_back(LayerOfRow(row));
    return layers;
}

void THistory::SelectLayer(int layer)
{
    // With `filling` set, SelectionChanged returns at once, so the document's CurrID does not
    // change here; the caller has to take care of it.
    const QScopedValueRollback busy(filling, true);
    QTreeWidgetItem* const row = Lv->topLevelItem(LayerOfRow(layer));
    if (!row)
        return;
    Lv->setCurrentItem(row, 0,
                       row->isSelected() ? QItemSelectionModel::NoUpdate
                                         : QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
    // Kept up to date by hand, since SelectionChanged does not run to its end here.
    currentrow = LayerOfRow(layer);
}

void THistory::Rename(int layer, const QString& name)
{
    // A layer number outside the list gives a null row and is ignored.
    if (QTreeWidgetItem* row = Lv->topLevelItem(LayerOfRow(layer))) {
        row->setText(Picture, name);
        row->setToolTip(Picture, name);
    }
}

void THistory::Fill(TForm2& document, bool anew)
{
    const QScopedValueRollback busy(filling, true);
    const TqzImageVcl& img = *document.qzImg;
    TPictures& known = pictures[&document];
    // A document listed for the first time has an empty cache, so the count differs and the
    // thumbnails are drawn even without `anew`. A change that keeps the count, such as a new
    // order, needs `anew`.
    if (anew || int(known.Layers.size()) != img.LayerCount) {
        known = {};
        for (int i = 0; i < img.LayerCount; i++) {
            known.Layers.push_back(IconOfLayer(img, i));
            known.Masks.push_back(IconOf(MaskThumbnail(img, i)));
        }
    }
    EnableControls(true);
    // Clearing the list changes the selection. Without `filling`, SelectionChanged could write a
    // wrong CurrID from a half-built list.
    Lv->clear();
    // New rows are appended at the end, so the loop starts with the top layer.
    for (int i = img.LayerCount - 1; i >= 0; i--) {
        const TqzLayer& layer = img.Layers[i];
        auto* row = new QTreeWidgetItem(Lv);
        row->setFlags(Qt::ItemIsSelectable | Qt::ItemIsEnabled | Qt::ItemIsDragEnabled |
                      Qt::ItemIsDropEnabled);
        row->setIcon(Eye, CellIcon(layer.nShow ? "eye" : "eye-off"));
        row->setToolTip(Eye, "图层是否可见");
        row->setIcon(Picture, known.Layers[i]);
        row->setText(Picture, layer.nName);
        row->setToolTip(Picture, layer.nName);
        if (layer.UseMark) {
            row->setIcon(Mask, known.Masks[i]);
            row->setToolTip(Mask, "图层蒙板");
        }
        if (i == img.CurrID) {
            // The row of the current layer: with 4 layers and CurrID 3 it is 0.
            currentrow = img.LayerCount - 1 - i;
            // Without these flags a held Ctrl, as after Ctrl+Z, would toggle the row.
            Lv->setCurrentItem(row, 0, QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
        }
    }
}

// Empties the list only. The cached thumbnails stay, so that switching back to a document need not
// draw them again.
void THistory::Clear()
{
    const QScopedValueRollback busy(filling, true);
    Lv->clear();
    EnableControls(false);
}

void THistory::Forget(TForm2* document)
{
    // The key is the address of the window. An entry left behind could be found by a later window
    // at the same address.
    pictures.remove(document);
}

void THistory::UpdateThumbnail(TForm2& document, int layer)
{
    TPictures& known = pictures[&document];
    // This also rejects a document that was never listed, since the entry just created for it is
    // empty.
    if (layer < 0 || layer >= int(known.Layers.size()))
        return;
    known.Layers[layer] = IconOfLayer(*document.qzImg, layer);
    // The row is found by the layer number alone, so `document` must be the one that the list
    // shows.
    if (QTreeWidgetItem* row = Lv->topLevelItem(LayerOfRow(layer)))
        row->setIcon(Picture, known.Layers[layer]);
}

void THistory::UpdateMaskThumbnail(TForm2& document, int layer)
{
    TPictures& known = pictures[&document];
    if (layer < 0 || layer >= int(known.Masks.size()))
        return;
    // The picture is kept even while the layer does not use its mask; the empty icon below only
    // clears the cell.
    known.Masks[layer] = IconOf(MaskThumbnail(*document.qzImg, layer));
    if (QTreeWidgetItem* row = Lv->topLevelItem(LayerOfRow(layer)))
        row->setIcon(Mask, document.qzImg->Layers[layer].UseMark ? known.Masks[layer] : QIcon());
}

void THistory::WriteLayer(int blendmode, double opacity)
{
    const QScopedValueRollback busy(filling, true);
    Cb1->setCurrentIndex(blendmode);
    // The field is left alone when it already shows the rounded percentage, so that an entry in
    // progress is not overwritten by its own result. An opacity of 0.354 matches a 35 in the
    // field.
    if (SpinEdit1->Empty() || SpinEdit1->Value() != Round(opacity * 100))
        SpinEdit1->SetValue(Round(opacity * 100));
}

// Makes the chosen row the document's current layer and refreshes the controls that show its
// properties.
void THistory::SelectionChanged()
{
    TForm2* document = main.ActiveDocument();
    if (filling || !document)
        return;
    QTreeWidgetItem* chosen = Lv->currentItem();
    // After a Ctrl+click that deselects a row, that row is still the current item but no longer
    // selected. The topmost selected row then takes its place.
    const int row = chosen && chosen->isSelected() ? Lv->indexOfTopLevelItem(chosen) : FirstSelectedRow();
    // The list must not stay without a selection. Selecting the last row again raises the signal
    // once more, and that nested call does the remaining work.
    if (row < 0) { // a click on free space
        if (QTreeWidgetItem* last = Lv->topLevelItem(currentrow))
            last->setSelected(true);
        return;
    }
    currentrow = row;
    document->qzImg->CurrID = LayerOfRow(row);
    main.updateLayerInfo(LayerOfRow(row));
    if (main.MaskThumbnail().isVisible())
        main.MaskThumbnail().FormShow();
}

void THistory::Clicked(int row, int column)
{
    TForm2* document = main.ActiveDocument();
    if (!document || row < 0)
        return;
    const int layer = LayerOfRow(row);
    // Read before the change, because the new icon is chosen from the old state.
    const bool shown = document->qzImg->Layers[layer].nShow;
    if (column == Eye) {
        main.SetLayerVisible(layer, !shown);
        Lv->topLevelItem(row)->setIcon(Eye, CellIcon(shown ? "eye-off" : "eye"));
    } else {
        // Only a click on the mask cell of a layer that uses its mask passes the document on; a
        // click on another cell passes null.
        main.MaskThumbnail().ShowFor(column == Mask && document->qzImg->Layers[layer].UseMark ? document
                                                                                              : nullptr);
    }
}

void THistory::DoubleClicked(int row, int column)
{
    if (column == Eye) // two quick clicks
        Clicked(row, column);
    else if (const THandler* edit = FindCommand("ReSetTextLayer"))
        (*edit)(main);
}

// Layers of one group move together; a check links a layer to the selected one.
void THistory::FillLinkMenu()
{
    TForm2* document = main.ActiveDocument();
    const int first = FirstSelectedRow();
    if (!document || first < 0)
        return;
    const int group = document->qzImg->Layers[LayerOfRow(first)].nLayerGroup;
    PopupMenu6->clear();
    PopupMenu6->addAction("设置链接图层")->setEnabled(false);
    PopupMenu6->addSeparator();
    for (int row = 0; row < Lv->topLevelItemCount(); row++) {
        const int layer = LayerOfRow(row);
        const TqzLayer& linked = document->qzImg->Layers[layer];
        // In a menu text a single & marks the shortcut letter, so a layer named R&B would appear
        // without the sign.
        QAction* item = PopupMenu6->addAction(QString(linked.nName).replace('&', "&&"));
        item->setCheckable(true);
        item->setChecked(Lv->topLevelItem(row)->isSelected() || (group > 0 && linked.nLayerGroup == group));
        // The action keeps the layer number, not the row. Link checks it against the count again
        // before use.
        connect(item, &QAction::triggered, this, [this, layer](bool on) { Link(layer, on); });
    }
}

void THistory::Link(int layer, bool on)
{
    TForm2* document = main.ActiveDocument();
    const int first = FirstSelectedRow();
    if (!document || first < 0 || layer >= document->qzImg->LayerCount)
        return;
    TqzImageVcl& img = *document->qzImg;
    // A reference, so that a new group number is stored in the selected layer too.
    int& group = img.Layers[LayerOfRow(first)].nLayerGroup;
    // Group 0 means not linked. If the selected layer has 0 and the unused number is 3, both
    // layers get 3; if it is already in group 2, the other layer joins group 2.
    if (on && group == 0)
        group = UnusedLayerGroup(img);
    // A layer that was in another group leaves it by this. Unchecking takes out only this layer,
    // and the rest of the group stays linked.
    img.Layers[layer].nLayerGroup = on ? group : 0;
    document->docchanged = true;
}

void THistory::EnableControls(bool on)
{
    // The names must match those given in MakeLayers and MakeButtons, because findChild returns
    // null for an unknown one.
    for (const char* name :
         {"Cb1", "SpinEdit1", "SpeedButton1", "SpeedButton2", "SpeedButton3", "SpeedButton4", "SpeedButton9"})
        findChild<QWidget*>(name)->setEnabled(on);
}
}
