#pragma once
#include <memory>

#include "VyrGeoView.h"

class VyrPieceTree;

// The curve as it is projected on a surface. Where its image would pass a pole or apex within the resolution, the curve
// is led aside for a short way so that the image runs exactly through that point, and has a break there. Direction
// null: square to the surface. `bound` is the greatest distance of curve and image.
std::shared_ptr<const VyrGeoView> VyrLeadThroughPoles(std::shared_ptr<const VyrGeoView> curve, VyrPieceTree& surface,
                                                      const VyrMathVector* direction, double bound, double resolution);
