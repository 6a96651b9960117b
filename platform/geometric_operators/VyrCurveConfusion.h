#pragma once
#include "VyrGeoSearch.h"

class VyrCurve;
class VyrCrvParam;

// The parts along which two limited curves run together within a tolerance, in either sense. Curves that do so from end
// to end are one part, however short they are; nothing else is looked for with `onlyWhole`.
struct VyrCurveConfusion {
  VyrGeoStretch stretch;  // rising along the first curve
  double length = 0;      // on the first curve
  bool isWhole = false;   // from end to end of both
};
std::vector<VyrCurveConfusion> VyrFindConfusions(const std::shared_ptr<const VyrGeoView>& a,
                                                 const std::shared_ptr<const VyrGeoView>& b, double tolerance,
                                                 double resolution, bool onlyWhole = false);

// The curve between two parameters, in either order.
std::shared_ptr<const VyrGeoView> VyrMakePartView(VyrCurve* curve, const VyrCrvParam& start, const VyrCrvParam& end);
