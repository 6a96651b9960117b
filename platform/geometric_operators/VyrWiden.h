#pragma once
#include "VyrForward.h"
#include "VyrSurLimits.h"

// Limits of a face with room beside it, so that what runs across its border does not end just behind it.
VyrSurLimits VyrWiden(const VyrSurface& surface, const VyrSurLimits& limits);
