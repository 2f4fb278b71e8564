// The two text tools, and the double click on a row of the layers palette.

#include "docwindow/document_window.h"
#include "docwindow/selecting.h"
#include "filters/adjustment_layers.h"
#include "shell/commands.h"
#include "shell/layer_properties.h"
#include "shell/main_window.h"
#include "texttools/text_dialog.h"
#include "ui/picture_view.h"

namespace kvimage
{
namespace
{
bool IsOnText(const TqzImageVcl& img, TPoint point)
{
    const TqzLayer& layer = img.CurrentLayer();
    const int x = point.x - layer.lx, y = point.y - layer.ly;
    return img.CurrID != 0 && layer.nType == lkText && x > 0 && y > 0 && layer.mark8.Box().Contains(x, y) &&
           layer.mark8.Row(y)[x] != 0;
}

// True when the rich dialog has controls for everything in this text.
bool CanBecomeRich(const TqzLayer& layer)
{
    return !EdgeOf(layer.nFont, layer.nGraphic).opaque &&
           IsOneOf(layer.nFont.nStyle, tsLines, tsTurnedLine, tsColumns);
}

void EditText(TForm2& document, bool preferRich)
{
    const TqzLayer& layer = document.qzImg->CurrentLayer();
    const QString width = QString::number(layer.nFont.nMaxWidth);
    if (layer.nFont.nUseRTF || (preferRich && CanBecomeRich(layer)))
        OpenRichTextDialog(TTextDraft(document), width + " (以前的设置)");
    else
        RunPlainTextDialog(TTextDraft(document), width + " (以前的行宽设置)");
}

void NewText(TForm2& document, TPoint point, TColor color, bool rich)
{
    TkvFont font = StartingFont(color, rich);
    const int number = document.qzImg->TheLastLayerExID[lkText];
    SetText(font.nText, rich ? document.qzImg->GetNextLayerNameEx(lkText) : "文字层");
    document.qzImg->TheLastLayerExID[lkText] = number; // the layer gets the same name
    font.nMaxWidth = std::max(0, document.qzImg->PicWidth - point.x);
    if (std::optional<TTextDraft> draft = TTextDraft::Create(document, point, font))
        (rich ? OpenRichTextDialog : RunPlainTextDialog)(std::move(*draft), QString::number(font.nMaxWidth) +
                                                                                " (当前坐标距边缘距离)");
}

// The dialog opens at the release, which it would otherwise swallow.
template <bool Rich> class TTextTool : public TTool
{
public:
    void Press(TForm2& document, const TToolEvent& event) override { press = RealPoint(document, event); }
    void Move(TForm2& document, const TToolEvent&) override
    {
        document.View().viewport()->setCursor(Qt::CrossCursor);
    }
    void Release(TForm2& document, const TToolEvent& event) override
    {
        const std::optional<TPoint> point = std::exchange(press, {});
        if (!point)
            return;
        document.clearmvsh();
        if (event.Options.EditClickedText && IsOnText(*document.qzImg, *point))
            EditText(document, Rich);
        else
            NewText(document, *point, event.Options.ForeColor, Rich);
    }

private:
    std::optional<TPoint> press;
};

// A double click on a row of the layers palette
void ReSetTextLayer(TForm1& main)
{
    TForm2* const document = CommandDocument(main);
    if (!document)
        return;
    const int kind = document->qzImg->CurrentLayer().nType;
    if (kind == lkText)
        EditText(*document, false);
    else if (HasAdjustmentDialog(kind))
        EditAdjustmentLayer(*document);
    else
        EditLayerProperties(main, true);
}

const TToolRow plain{tcText, [] { return std::make_unique<TTextTool<false>>(); }};
const TToolRow rich{tcRichText, [] { return std::make_unique<TTextTool<true>>(); }};
const TCommands commands{{"ReSetTextLayer", ReSetTextLayer}};
}
}
