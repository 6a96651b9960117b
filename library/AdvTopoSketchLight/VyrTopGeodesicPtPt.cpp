/*
 * Runs the two points and the shell through the dimension check, with 0 for the points and 2 for
 * the shell, and only then creates the concrete VyrTopGeodesicPtPtCx8, which the caller receives
 * not yet run.
 */
#include "VyrTopGeodesicPtPt.h"

#include "VyrExtTopLightOperator.h"
#include "VyrTopCheckType.h"
#include "VyrTopGeodesicPtPtCx8.h"

VyrTopGeodesicPtPt::VyrTopGeodesicPtPt(VyrGeoFactory* factory, VyrTopData* topData)
    : VyrTopOperator(factory, topData, VyrBodyFreezeOn, new VyrExtTopLightOperator) {}

VyrTopGeodesicPtPt* VyrCreateTopGeodesicPtPt(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* startPoint,
                                             VyrBody* endPoint, VyrBody* shell) {
  for (VyrBody* const point : {startPoint, endPoint}) VyrTopCheckType::IsBodyOneDimensionValid(point, 0, 0, 1);
  VyrTopCheckType::IsBodyOneDimensionValid(shell, 2, 2, 1);
  return new VyrTopGeodesicPtPtCx8(factory, topData, startPoint, endPoint, shell);
}
