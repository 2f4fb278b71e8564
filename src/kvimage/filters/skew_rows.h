#pragma once

#include "platform/bitmap.h"
#include "ui/rows.h"

namespace kvimage
{
// A skew by up to the picture's size, either way.
struct TSkewRows
{
    TSkewRows(TRows& rows, const TBitmap& picture)
        : Tb1(rows.Slider("Label1", "水平扭曲:", "Tb1", "SpinEdit1",
                          {-picture.Width(), picture.Width(), 0, 0, "像素"})),
          Tb2(rows.Slider("Label2", "垂直扭曲:", "Tb2", "SpinEdit2",
                          {-picture.Height(), picture.Height(), 0, 0, "像素"}))
    {
    }

    TSliderRow *const Tb1, *const Tb2;
};
}
