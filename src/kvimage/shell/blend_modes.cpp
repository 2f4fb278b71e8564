/*
 * Builds the captions once, at the first call. Inserting or moving a name would shift the mode of
 * those after it.
 */
#include "shell/blend_modes.h"

namespace kvimage
{
const QStringList& BlendModeNames()
{
    static const QStringList names{
        "正常",     "相加",     "相减",     "XOR",      "OR",       "AND",      "差值",   "变暗", "变亮",
        "正片叠底", "反相相加", "线性光",   "线性滤光", "线性叠加", "溶解",     "反柔光", "滤色", "叠加",
        "色相",     "饱和度",   "亮度",     "颜色",     "颜色加深", "颜色减淡", "反加深", "柔光", "强光",
        "亮光",     "点光",     "实色混合", "线性加深", "线性减淡", "排除"};
    return names;
}
}
