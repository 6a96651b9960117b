#pragma once
#include <memory>

#include "VyrForward.h"
#include "VyrGeoView.h"

class VyrPieceTree;

// Views of geometry over their present limits, or over a range that may reach past them up to the largest ones.
// P-curves and edge curves are seen in space, in their own parameters. Null limits are the present ones.
std::shared_ptr<const VyrGeoView> VyrMakeView(const VyrMathPoint& point);
std::shared_ptr<const VyrGeoView> VyrMakeView(VyrCurve* curve);
std::shared_ptr<const VyrGeoView> VyrMakeView(VyrCurve* curve, const VyrGeoRange& range);
std::shared_ptr<const VyrGeoView> VyrMakeView(VyrCurve* curve, const VyrCrvLimits* limits);
std::shared_ptr<const VyrGeoView> VyrMakeView(VyrSurface* surface);
std::shared_ptr<const VyrGeoView> VyrMakeView(VyrSurface* surface, const VyrGeoRange& range);
std::shared_ptr<const VyrGeoView> VyrMakeView(VyrSurface* surface, const VyrSurLimits* limits);
// The line through a point along a unit vector; the parameter is the distance from the point.
std::shared_ptr<const VyrGeoView> VyrMakeView(const VyrMathPoint& point, const VyrMathVector& direction, double low,
                                              double high);
// That line as far as it can meet the input.
std::shared_ptr<const VyrGeoView> VyrMakeViewThrough(const VyrMathPoint& point, const VyrMathVector& direction,
                                                     const VyrPieceTree& input);
// The input with the parameter of one direction (0 u, 1 v) held: an end of a curve, a line on a surface.
std::shared_ptr<const VyrGeoView> VyrMakeIsoView(std::shared_ptr<const VyrGeoView> input, int direction,
                                                 double constant);
