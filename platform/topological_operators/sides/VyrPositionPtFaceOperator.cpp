/*
 * Classifies a parameter pair against a face: creation answers null for a missing face, and a run
 * keeps the locator's answer, partly recoded, in position_.
 */
#include "VyrPositionPtFaceOperator.h"

#include "VyrFaceLocator.h"
#include "VyrIsMissing.h"

VyrPositionPtFaceOperator::VyrPositionPtFaceOperator(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                                     const VyrSurParam& param, VyrFace* face)
    : VyrGeoOperator(factory, configuration), param_(param), face_(face) {}

// Locates the argument, not the param_ given at construction.
int VyrPositionPtFaceOperator::Run(const VyrSurParam& param) {
  const int position = VyrLocateInFace(face_, param).position;
  // The locator's 0 is stored as 2; other answers, such as -1, stay as they are.
  position_ = static_cast<short>(position == 0 ? 2 : position);
  return 0;
}

VyrPositionPtFaceOperator* VyrCreatePositionPtFaceOperator(VyrGeoFactory* factory,
                                                           VyrSoftwareConfiguration* configuration,
                                                           const VyrSurParam& param, VyrFace* face) {
  if (VyrIsMissing({face})) return nullptr;
  return new VyrPositionPtFaceOperator(factory, configuration, param, face);
}
