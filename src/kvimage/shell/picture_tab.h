#pragma once
// The tabs "蒙板图片" and "边框和图片" of the layers palette: shipped pictures and the user's own, by
// categories.

#include "ui/registry.h"

#include <QMap>
#include <QWidget>

class QHBoxLayout;
class QToolButton;
class TThumbnailList;

namespace kvimage
{
class TForm1;

// The commands that use a picture add themselves under the name of its folder: "Mask", "Frame" or "Image".
struct TListedPicture
{
    TForm1& Main;
    QString Path;
};
using TPictureUses = TRegistry<TListedPicture, void>;

class TPictureTab : public QWidget
{
    Q_OBJECT
public:
    static TPictureTab* Masks(TForm1& main, QWidget* parent);
    static TPictureTab* FramesAndPictures(TForm1& main, QWidget* parent);

    void ShowTip(); // a balloon on the category button, the first few times

protected:
    void showEvent(QShowEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;

private:
    struct TKind;
    static const TKind MaskKind, FrameKind, ImageKind;

    TPictureTab(TForm1& main, QWidget* parent, const char* listname, const char* hint, const TKind& first);
    QToolButton* AddButton(const char* name, const QString& caption, const char* hint, const char* icon);
    QToolButton* AddCategoryButton(const TKind& shown, const char* hint);

    QString Folder() const; // with the category
    void Fill();
    void ShowCategories(const QWidget& button);
    void ShowListMenu(const QPoint& position);
    QString AskForFile();
    void UseSelected();
    void AddPicture();
    void DeleteSelected();

    TForm1& main;
    const TKind& first;
    const TKind* kind; // what the list shows
    QMap<const TKind*, QString> categories;
    TThumbnailList* list;
    QHBoxLayout* buttons;
};
}
