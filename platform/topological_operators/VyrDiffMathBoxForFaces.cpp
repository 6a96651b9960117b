/*
 * Stores the two faces it is given; running it or asking for the box always throws.
 */
#include "VyrDiffMathBoxForFaces.h"

#include "VyrErrors.h"

VyrDiffMathBoxForFaces::VyrDiffMathBoxForFaces(VyrGeoFactory*, VyrFace* old, VyrFace* now) : old_(old), now_(now) {}

void VyrDiffMathBoxForFaces::Run() {
  VyrThrowNotImplemented();
}

void VyrDiffMathBoxForFaces::GetBox(VyrMathBox&) const {
  VyrThrowNotImplemented();
}
