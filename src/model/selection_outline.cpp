#include "model/document.h"

bool TqzImageVcl::RefRgnPts() { return false; }
bool TqzImageVcl::ReDrawSelRgn() { return false; }
