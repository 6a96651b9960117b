/*
 * Passes calls on to makers that are looked up by name at run time, so that this code needs no
 * link to the library that has them.
 */
#include "VyrPGMTopMakers.h"

#include "VyrEntryPoint.h"

VyrTopOperator* VyrPGMCreateTopCurveChecker(VyrGeoFactory* factory, VyrTopData* topData,
                                            const VyrListPtrVyrTopology& topologies) {
  using Maker = VyrTopOperator*(VyrGeoFactory*, VyrTopData*, const VyrListPtrVyrTopology&);
  // The compiler cannot compare this type with the function behind the name: both signatures have
  // to be changed together.
  Maker* const make = VyrGetFunctionAddress<Maker>(nullptr, "VyrPGMCreateTopCurveChecker");
  return make ? make(factory, topData, topologies) : nullptr;
}

VyrTopMultiResult* VyrPGMCreateTopBoundaryHomogenize(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* extraBody,
                                                     const VyrListPtrVyrBody& bodies, double tolerance) {
  using Maker = VyrTopMultiResult*(VyrGeoFactory*, VyrTopData*, VyrBody*, const VyrListPtrVyrBody&, double);
  Maker* const make = VyrGetFunctionAddress<Maker>(nullptr, "VyrPGMCreateTopBoundaryHomogenize");
  return make ? make(factory, topData, extraBody, bodies, tolerance) : nullptr;
}
