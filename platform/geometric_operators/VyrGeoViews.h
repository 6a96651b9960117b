#pragma once
#include <memory>

#include "VyrForward.h"
#include "VyrGeoView.h"

// Views of geometry. Without limits the input's own present ones hold; limits may reach past them up to the largest
// ones. P-curves and edge curves are seen in space, in their own parameters.
std::shared_ptr<const VyrGeoView> VyrMakeView(const VyrMathPoint& point);
std::shared_ptr<const VyrGeoView> VyrMakeView(VyrCurve* curve, const VyrCrvLimits* limits = nullptr);
std::shared_ptr<const VyrGeoView> VyrMakeView(VyrSurface* surface, const VyrSurLimits* limits = nullptr);
// A line of constant u (direction 0) or v (direction 1) of a surface view, over its range; it keeps the surface view.
std::shared_ptr<const VyrGeoView> VyrMakeIsoView(std::shared_ptr<const VyrGeoView> surface, int direction,
                                                 double constant);
