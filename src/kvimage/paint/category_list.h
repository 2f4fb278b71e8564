#pragma once

#include "paint/drop_list.h"
#include "shell/option_bar.h"

namespace kvimage
{
class TForm1;

// Content that drops down from the option bar, one category at a time: the brush styles and the shapes.
class TCategoryList : public TDropList
{
    Q_OBJECT
public:
    struct TSetup
    {
        const char *List, *Folder;
        QStringList Masks;
        QImage (*Read)(const QString& path);
        TOptionBar::TChoice Choice;
        const char* Common; // the menu's caption for the files outside all categories
    };
    TCategoryList(TForm1& main, TSetup setup);

    void Load(); // lists the category and chooses the first row
    void List(); // lists it anew; the choice stays
    void Choose(int row) override;
    void Drop() override;
    void ShowCategories();
    void TakeCategory(const QString& name); // empty: the files outside all categories
    const QString& Category() const { return category; }

protected:
    virtual void Take(int row) = 0; // hands the choice to the option bar

    TForm1& main;

private:
    const TSetup setup;
    QString category;
    int chosen = 0;
};
}
