#pragma once
// The brush styles that the option bar offers: files of the shipped folder and of the user's own.

#include "paint/drop_list.h"

namespace kvimage
{
class TForm1;

class TBrushList : public TDropList
{
    Q_OBJECT
public:
    explicit TBrushList(TForm1& main);

    void loadpenstyle();                    // the styles of the category
    void Choose(int row) override;          // the option bar takes the style
    void Drop() override;                   // shows the list
    void ShowCategories();                  // their menu
    void TakeCategory(const QString& name); // empty: the styles outside all folders

private:
    void Add(const QString& file, bool user);

    TForm1& main;
    QString category; // ends with "/"
};
}
