#pragma once
#include "VyrSolidPrimitive.h"

// Makes a solid sphere. The public constructors build it at once; when that fails there is no result.
class VyrSolidSphere : public VyrSolidPrimitive {
public:
  VYR_META_CLASS(VyrSolidSphere, VyrSolidPrimitive)
  VyrSolidSphere(VyrGeoFactory* factory, const VyrMathPoint& centre, double radius, VyrKroJournalList* journal);
  VyrSolidSphere(VyrGeoFactory* factory, VyrTopData* data, const VyrMathPoint& centre, double radius);

protected:
  // Build nothing.
  using VyrSolidPrimitive::VyrSolidPrimitive;
};
