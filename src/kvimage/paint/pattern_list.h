#pragma once

#include "platform/bitmap.h"

#include <QWidget>

class QLabel;

namespace kvimage
{
// Shows a pattern beside a button that chooses another: from the list of the folder "Design", from the
// clipboard or from a file. It starts with the first one of the list.
class TPatternPicker : public QWidget
{
    Q_OBJECT
public:
    // The three sources are the menu of one button, or a button each.
    enum TSources
    {
        WithMenu,
        WithButtons
    };
    explicit TPatternPicker(QWidget* parent, TSources sources = WithMenu);

    // 24 bits, or 32 with an alpha; empty when there is none.
    const TBitmap& Pattern() const { return designbmp; }
    void SetPattern(TBitmap pattern);

signals:
    void Chosen(); // by the user

private:
    class TList;

    bool Load(const QString& file);
    void Take(const QString& file, int row);
    void Paste();
    void Browse();

    TBitmap designbmp;
    int listed = -1; // its row in the list
    QLabel* Image2;
    TList* ListView2;
};
}
