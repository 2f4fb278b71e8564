#include "text3d/text_layers.h"

bool ReDrawTextLayer(TqzImageVcl&, int) { return false; }
bool ReDrawShapeLayer(TqzImageVcl&, int) { return false; }
