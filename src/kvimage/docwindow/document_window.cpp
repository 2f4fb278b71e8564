/*
 * Sets up a document window, keeps the palettes, menus and status bar of the main window in step
 * with the active document, asks about unsaved changes before closing, and turns drops into
 * layers. The constructor routes the picture's messages and progress to the user interface. Both
 * kinds of drop let other code add the layer, then check whether one came and move it with
 * PlaceLayer.
 */
#include "docwindow/history.h"
#include "docwindow/state.h"
#include "platform/settings.h"
#include "shell/layers_palette.h"
#include "shell/main_window.h"
#include "shell/mask_thumbnail.h"
#include "shell/tips.h"
#include "shell/toolbox.h"
#include "ui/message.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QAction>
#include <QCloseEvent>
#include <QMdiArea>
#include <QMenu>
#include <QPointer>

namespace kvimage
{
static QMessageBox::Icon IconOf(int boxtype)
{
    constexpr QMessageBox::Icon Icons[] = {QMessageBox::NoIcon, QMessageBox::Critical, QMessageBox::Question,
                                           QMessageBox::Warning, QMessageBox::Information};
    // Bits 4 to 6 pick the icon, as in the flags of the Windows MessageBox: 0x30 gives 3, a
    // warning. Values 5 to 7 are clamped to 4, which keeps the index inside the array.
    return Icons[std::min(boxtype >> 4 & 7, 4)];
}

TForm2::TForm2(TForm1& main) : Main(main), qzImg(new TqzImageVcl), state(new TState)
{
    // Closing destroys the window, so a pointer to it must not be used after it has closed.
    setAttribute(Qt::WA_DeleteOnClose);
    SetUnnamed("未命名图像");
    resize(400, 317);
    BuildView();
    for (QAction* item : systemMenu()->actions())
        item->setShortcut(QKeySequence()); // Ctrl+W belongs to the main menu
    // The history works on the picture that qzImg owns. The class declares state after qzImg, so
    // the history is destroyed first.
    state->history = std::make_unique<TDocHistory>(*qzImg);

    qzImg->OnCallMessageBox = [this](const QString& text, int type) {
        ShowMessage(this, text, IconOf(type));
    };
    qzImg->OnShowMessage = [this](const QString& text) { Main.ShowActivity(text); };
    qzImg->OnProgress = [this](int max, int value) { Main.ShowProgress(max, value); };
    qzImg->OnShowProgressBox = [this](int max, int value) { Main.ShowProgress(max, value == 1); };
}

// Defined here because the header only declares TState, and its unique_ptr needs the complete type
// to delete it.
TForm2::~TForm2() = default;

void TForm2::showEvent(QShowEvent* event)
{
    TFileWindow::showEvent(event);
    FormShow();
}

void TForm2::FormActivate()
{
    // Nothing to do when the user only comes back from a dialog or another program.
    static QPointer<TForm2> active;
    // The QPointer turns null when its window is deleted, so a new window at the same address is
    // not mistaken for the old one.
    if (std::exchange(active, this) == this)
        return;
    FinishTool();
    const TqzImageVcl& img = *qzImg;
    Main.SetStatus(1, QStringLiteral("图像尺寸: %1×%2 像素").arg(img.PicWidth).arg(img.PicHeight));
    Main.UpdateZoomBmp();
    Main.UpdateZoomRct();
    Main.UpdateLayerList();
    Main.Tools().SetBackColor(img.backColor);
    ShowGuideItems();
    // The thumbnail stays only if it belongs to this document and the current layer has a mask.
    if (Main.MaskThumbnail().DocID != DocID || !img.CurrentLayer().UseMark)
        Main.MaskThumbnail().ShowFor(nullptr);
    Main.RefHistoryEnabled();
    ShowWindowListTip(Main);
    RefCPUSIMD();
}

void TForm2::ShowGuideItems()
{
    Main.Item("N414")->setChecked(qzImg->HideCKLines);
    Main.Item("N415")->setChecked(qzImg->LockCKLines);
}

void TForm2::RefCPUSIMD()
{
    qzImg->UseMachineThreads();
    const bool smooth = Setting("Application", "UseHighZoom", 1) == 1;
    if (std::exchange(qzImg->HighZoom, smooth) != smooth)
        state->view->Refresh();
}

bool TForm2::FormCloseQuery()
{
    // Finishing a drag may still change the document, so docchanged is read only after this.
    FinishTool();
    if (!docchanged)
        return true;
    mdiArea()->setActiveSubWindow(this);
    const auto buttons = QMessageBox::Yes | QMessageBox::No | QMessageBox::Cancel;
    const int answer = ShowMessage(this, QStringLiteral("是否保存对 %1 的修改？").arg(Caption()),
                                   QMessageBox::Question, buttons);
    // Only a completed write lets the window close; a save that fails or is cancelled keeps it
    // open.
    if (answer == QMessageBox::Yes)
        return Main.SaveDocument(*this) == TForm1::Written;
    return answer == QMessageBox::No;
}

void TForm2::closeEvent(QCloseEvent* event)
{
    if (!FormCloseQuery()) {
        event->ignore();
        return;
    }
    // Detached only once closing is settled, and before the base class closes the window.
    Main.MaskThumbnail().ShowFor(nullptr);
    TFileWindow::closeEvent(event);
}

void TForm2::PlaceLayer(int left, int top)
{
    qzImg->MoveLayer(qzImg->CurrID, left, top, false);
    LayersMoved({qzImg->CurrID});
}

// Files dropped on the picture become layers; beside it, documents.
void TForm2::DropFiles(const QStringList& files, TPoint point)
{
    const TqzImageVcl& img = *qzImg;
    const bool inside = TRect{0, 0, img.View.width + 1, img.View.height + 1}.Contains(point.x, point.y);
    // Worked out once, so files dropped together are all placed around the same spot.
    const TPoint place{img.GetRealX(point.x), img.GetRealY(point.y)};
    if (!inside) {
        Main.OpenFiles(files);
        return;
    }
    Main.WithEach(files, [&](const QString& file) {
        const int before = img.LayerCount;
        if (!Main.AddFileLayer(file)) {
            ShowError(&Main, "打开文件 " + file + " 出错！");
            return;
        }
        const int width = img.CurrentLayer().Width(), height = img.CurrentLayer().Height();
        // Centres the layer on the pointer, then keeps it inside the picture. With a picture 800
        // wide and a layer 200 wide, a drop at 50 gives -50 and so 0, and a drop at 790 gives 690
        // and so 600. A layer wider than the picture starts at 0, since the maximum is taken last.
        if (img.LayerCount == before + 1) // several would come apart
            PlaceLayer(std::max(0, std::min(img.PicWidth - width, place.x - width / 2)),
                       std::max(0, std::min(img.PicHeight - height, place.y - height / 2)));
        Main.SetToolCode(tcMove);
    });
    Main.SetStatus(0, "就绪");
}

// A mask, frame or small picture dragged from its list in the layers palette does what a double click there
// does. A small picture comes to lie under the pointer.
void TForm2::DropPicture(QAbstractItemView& list, TPoint point)
{
    const int before = qzImg->CurrID;
    // The handlers must have run when this returns, because a changed CurrID is the sign below
    // that a layer was added.
    emit list.doubleClicked(list.currentIndex());
    const auto* frames = Main.LayersPalette().findChild<QAbstractButton*>("SpeedButton5");
    if (list.objectName() != "Lv2" || (frames && frames->isChecked()) || qzImg->CurrID == before)
        return;
    const TqzLayer& layer = qzImg->CurrentLayer();
    // Not clamped as in DropFiles, so the layer may hang over the edge of the picture.
    PlaceLayer(qzImg->GetRealX(point.x) - layer.Width() / 2, qzImg->GetRealY(point.y) - layer.Height() / 2);
}
}
