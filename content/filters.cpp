#include "content.h"

#include "formats/filter_file.h"

#include <cmath>
#include <stdexcept>

namespace
{
struct TShipped
{
    const char *Caption, *Group, *Hint;
    std::vector<int> Weights; // a square around the centre
    int Divisor = 1, Offset = 0;
    bool Grey = false;
    const char* OffsetCaption = nullptr; // with one, the filter asks for its offset
};

std::vector<int> Diagonal()
{
    std::vector<int> weights(49);
    for (int i = 0; i < 7; ++i)
        weights[7 * i + 6 - i] = 1;
    return weights;
}
}

void MakeFilters(const QString& folder)
{
    const TShipped filters[] = {
        {"铅笔轮廓",
         "风格化",
         "把图像变成白纸上的轮廓线",
         {-1, -1, -1, -1, -1, -1, 0, 0, 0, -1, -1, 0, 16, 0, -1, -1, 0, 0, 0, -1, -1, -1, -1, -1, -1},
         1,
         255,
         true,
         "纸张亮度:"},
        {"细节锐化", "锐化", "突出细小的纹理", {-1, -2, -1, -2, 20, -2, -1, -2, -1}, 8},
        {"轻度柔化", "模糊", "轻微柔化，减少噪点", {1, 2, 1, 2, 4, 2, 1, 2, 1}, 16},
        {"均值平滑", "模糊", "取周围 5×5 个像素的平均值", std::vector(25, 1), 25},
        {"斜向拖影", "模糊", "沿对角线方向拖出短影", Diagonal(), 7},
        {"石刻浮雕",
         "浮雕",
         "灰色的浮雕，光线来自左上方",
         {-1, -1, 0, -1, 0, 1, 0, 1, 1},
         1,
         128,
         true,
         "底色亮度:"},
        {"垂直边缘", "风格化", "只保留竖直方向的边缘", {-1, 0, 1, -2, 0, 2, -1, 0, 1}, 1, 128},
        {"黑白底片", "颜色转换", "变成黑白照片的底片", {-1}, 1, 255, true},
    };
    for (const TShipped& shipped : filters) {
        TCustomFilter filter{.AsksOffset = shipped.OffsetCaption != nullptr,
                             .OffsetCaption = shipped.OffsetCaption ? shipped.OffsetCaption : "偏离值:",
                             .Caption = shipped.Caption,
                             .Hint = shipped.Hint,
                             .Group = shipped.Group};
        TMatrixRcd& matrix = filter.Matrix;
        const int side = int(std::sqrt(shipped.Weights.size())), margin = (7 - side) / 2;
        for (int i = 0; i < side * side; ++i)
            matrix.nValue[7 * (margin + i / side) + margin + i % side] = shipped.Weights[i];
        MarkUsedRows(matrix);
        matrix.nDivValue = shipped.Divisor;
        matrix.nAddValue = shipped.Offset;
        matrix.nHuidu = shipped.Grey;
        matrix.nRed = matrix.nGreen = matrix.nBlue = true;
        if (!WriteFilterFile(folder + shipped.Caption + ".eff", filter))
            throw std::runtime_error("cannot write the filters");
    }
}
