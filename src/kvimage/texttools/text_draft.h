#pragma once
// A text layer while its dialog is open. It ends with Commit or Cancel.

#include "model/document.h"

namespace kvimage
{
class TForm2;

struct TTextEffect
{
    enum TKind
    {
        None,
        File,
        Keep,
        Custom // as Keep, and the style dialog follows
    } Kind = Keep;
    QString Path = {};
};

class TTextDraft
{
public:
    explicit TTextDraft(TForm2& document); // of the current layer
    // Of a new layer on top; shows a message when there can be none.
    static std::optional<TTextDraft> Create(TForm2& document, TPoint place, const TkvFont& font);

    TqzLayer& Layer() const;
    // False when the text cannot be drawn; the layer then stays as it was.
    bool Show(const TkvFont& font, const TqzGraphic& graphic, const TTextEffect& effect,
              std::optional<TPoint> place);
    void Commit(const QString& addName); // the name of the step for a new layer
    void Cancel();

    TForm2& Document;
    bool IsNew = false;

private:
    void ApplyEffect();
    void MoveTo(TPoint place); // the mask stays where it is in the picture
    std::vector<int> DraggedAlong() const;
    void ExchangePlaces(const std::vector<int>& layers);

    int index, oldCurrent;
    TqzLayer before;
    std::vector<TPoint> places; // of all layers
    TTextEffect shown;
};
}
