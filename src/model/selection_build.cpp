#include "model/document.h"

bool TqzImageVcl::CreateRgnBmp(int, int, int, uint8_t, bool) { return false; }
