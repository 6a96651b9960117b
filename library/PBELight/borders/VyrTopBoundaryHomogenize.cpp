/*
 * Creates the homogenizing operator with an extension that carries the bodies and the tolerance.
 */
#include "VyrTopBoundaryHomogenize.h"

#include "VyrExtTopBoundaryHomogenize.h"

VyrTopBoundaryHomogenize* VyrTopBoundaryHomogenize::Create(VyrGeoFactory* factory, VyrTopData* topData,
                                                           VyrBody* extraBody, const VyrListPtrVyrBody& bodies,
                                                           double tolerance) {
  VyrListPtrVyrBody given(bodies);
  given.RemoveNulls();
  // A list of nothing but nulls counts as empty. Writing the test as !(tolerance >= 0) also
  // refuses NaN.
  if (!factory || !topData || given.Size() == 0 || !(tolerance >= 0)) return nullptr;
  return new VyrTopBoundaryHomogenize(1, factory, topData, 1,
                                      new VyrExtTopBoundaryHomogenize(extraBody, given, tolerance));
}
