#include "layerstyle/layer_style.h"

bool RefLayerProjection(TqzImageVcl&, int)
{
    return false;
}
bool RefLayerInnerProjection(TqzImageVcl&, int)
{
    return false;
}
bool RefLayerInnerLight(TqzImageVcl&, int)
{
    return false;
}
bool RefLayerOutLight(TqzImageVcl&, int)
{
    return false;
}
bool RefLayerInnerBevel(TqzImageVcl&, int)
{
    return false;
}
bool RefLayerDrawFrame(TqzImageVcl&, int)
{
    return false;
}
bool RefLayerShade(TqzImageVcl&, int)
{
    return false;
}
bool RefLayerShadeFramebmp(TqzImageVcl&, int)
{
    return false;
}
