/*
 * Can be constructed, but IsG0 raises the not-implemented error instead of answering.
 */
#include "VyrSurfaceClosure.h"

#include "VyrErrors.h"

VyrSurfaceClosure::VyrSurfaceClosure(VyrSurface*, const VyrSurLimits&, int) {}

bool VyrSurfaceClosure::IsG0() const {
  VyrThrowNotImplemented();
}
