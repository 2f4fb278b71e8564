#pragma once
// The brush styles that the option bar offers: files of the shipped folder and of the user's own.

#include "paint/category_list.h"

namespace kvimage
{
class TBrushList : public TCategoryList
{
    Q_OBJECT
public:
    explicit TBrushList(TForm1& main);

private:
    void Take(int row) override;
};
}
