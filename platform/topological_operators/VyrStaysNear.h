#pragma once

#include "VyrForward.h"

// Whether the border of a face stays within reach of a surface, as far as places on its edges tell.
bool VyrStaysNear(const VyrFace& face, const VyrSurface& surface, double reach);
