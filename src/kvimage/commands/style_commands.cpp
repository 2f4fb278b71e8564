// Layer > Layer style: the check marks, copy and paste, and style files.

#include "docwindow/document_window.h"
#include "layerstyle/style_file.h"
#include "shell/commands.h"
#include "shell/main_window.h"
#include "ui/file_dialog.h"
#include "ui/message.h"

#include <QBuffer>
#include <QMenu>

namespace kvimage
{
static const TFileType StyleFiles{"图层样式文件", {"style"}};
static QByteArray CopiedStyle; // as in a style file; empty without one

// Layer > Layer style, here or in the palette's menu, when it opens: checks the effects in use.
static void N284Click(TForm1& main)
{
    static const QHash<QString, bool TLayerStyleSet::*> switches{
        {"N287Click", &TqzLayer::nProjection}, {"N288Click", &TqzLayer::nInnerProjection},
        {"N289Click", &TqzLayer::nOutLight},   {"N290Click", &TqzLayer::nInnerLight},
        {"N291Click", &TqzLayer::nInnerBevel}, {"N294Click", &TqzLayer::nColorAdd},
        {"N295Click", &TqzLayer::nShadeAdd},   {"N296Click", &TqzLayer::nDesignAdd},
        {"N297Click", &TqzLayer::nDrawFrame},
    };
    const TForm2* const document = main.ActiveDocument();
    for (QAction* item : CommandSender()->menu()->actions())
        if (const auto effect = switches.value(TMenuTable::Handler(*item)))
            item->setChecked(document && document->qzImg->CurrentLayer().*effect);
}

// Gives the current layer a style. The function that reads it also draws the effects.
static bool TakeStyle(TForm1& main, const QString& step, const QString& failure,
                      const std::function<bool(TqzImageVcl&)>& read)
{
    return RunCommand(main, {.Changes = chStyles, .Failure = failure}, [&](TForm2& document) {
        document.AddLayerStyleChangeHistory(step, document.qzImg->CurrID);
        return read(*document.qzImg);
    });
}

// Layer > Layer style > Copy layer style
static void N473Click(TForm1& main)
{
    const TForm2* const document = CommandDocument(main);
    if (!document)
        return;
    QBuffer buffer;
    const bool copied = buffer.open(QIODevice::WriteOnly) &&
                        SaveLayerStyleToStream(*document->qzImg, document->qzImg->CurrID, buffer);
    CopiedStyle = copied ? buffer.data() : QByteArray();
}

// Layer > Layer style > Paste layer style
static void N474Click(TForm1& main)
{
    if (!main.ActiveDocument() || CopiedStyle.isEmpty())
        return;
    const auto read = [](TqzImageVcl& img) {
        QBuffer buffer(&CopiedStyle);
        return buffer.open(QIODevice::ReadOnly) && LoadLayerStyleFromStream(img, img.CurrID, buffer);
    };
    if (!TakeStyle(main, "粘贴图层样式", {}, read))
        CopiedStyle.clear();
}

// Layer > Layer style > Save the style to a file
static void N354Click(TForm1& main)
{
    const TForm2* const document = CommandDocument(main);
    if (!document)
        return;
    TFileDialog dialog(&main, "存贮图层样式", {StyleFiles}, QFileDialog::AcceptSave);
    if (ShowDialog(dialog) == QDialog::Accepted &&
        !SaveLayerStyle(*document->qzImg, document->qzImg->CurrID, dialog.FileName()))
        ShowError(&main, "保存文件失败！");
}

// Layer > Layer style > Load a style from a file
static void N355Click(TForm1& main)
{
    if (!CommandDocument(main))
        return;
    if (const QString file = ChooseFile(&main, "载入样式", {StyleFiles}); !file.isEmpty())
        TakeStyle(main, "载入图层样式", "载入样式失败！",
                  [&](TqzImageVcl& img) { return LoadLayerStyle(img, img.CurrID, file); });
}

static const TNeeds needs{{"copied-style", [](TForm1&) { return !CopiedStyle.isEmpty(); }}};
static const TCommands commands{
    {"N284Click", N284Click}, {"N302Click", N284Click}, {"N473Click", N473Click},
    {"N474Click", N474Click}, {"N354Click", N354Click}, {"N355Click", N355Click},
};
}
