#include "VyrExactRulings.h"

#include <algorithm>
#include <cmath>

#include "VyrExactBranches.h"
#include "VyrExtrusionSurface.h"
#include "VyrGeoSearch.h"
#include "VyrGeoViews.h"

namespace {

// The part of a plane that lies opposite a box.
VyrGeoRange GetRangeOpposite(const VyrMathBox& box, const VyrMathAxis& plane) {
  VyrMathPoint low, high;
  box.GetExtremities(low, high);
  const VyrMathVector middle = plane.ToFrame(low + (high - low) * 0.5);
  const double reach = 1 + (high - low).Norm();
  VyrGeoRange range;
  range.low[0] = middle.GetX() - reach, range.high[0] = middle.GetX() + reach;
  range.low[1] = middle.GetY() - reach, range.high[1] = middle.GetY() + reach;
  return range;
}

// Cuts the range of a length to that in which a parameter that runs evenly with it stays between its limits.
void Cut(double start, double speed, double least, double most, double& low, double& high) {
  if (std::abs(speed) < kVyrParallel) {
    if (start < least || start > most) high = low;
    return;
  }
  const double one = (least - start) / speed, other = (most - start) / speed;
  low = std::max(low, std::min(one, other));
  high = std::min(high, std::max(one, other));
}

}  // namespace

bool VyrFindRulings(VyrSurface* extruded, const VyrGeoRange& onExtruded, VyrSurface* plane, const VyrGeoRange& onPlane,
                    double resolution, std::vector<VyrSurSurBranch>& branches) {
  const auto* const extrusion = dynamic_cast<const VyrExtrusionSurface*>(extruded->GetBasicSurface());
  const VyrCanonicalShape shape = VyrGetCanonicalShape(plane);
  if (!extrusion || shape.kind != VyrCanonicalShape::Plane) return false;
  const VyrMathVector& direction = extrusion->GetDirection();
  if (std::abs(direction * shape.frame.GetThirdDirection()) > kVyrParallel) return false;

  VyrPieceTree profile(VyrMakeIsoView(VyrMakeView(extruded, onExtruded), 1, onExtruded.low[1]));
  VyrPieceTree flat(VyrMakeView(plane, GetRangeOpposite(profile[VyrPieceTree::kWhole].box, shape.frame)));
  std::vector<VyrGeoPlace> places;
  std::vector<VyrGeoStretch> stretches;
  VyrFindCommon(profile, flat, resolution, resolution, places, stretches);
  if (!stretches.empty()) return false;

  const double across[2] = {direction * shape.frame.GetFirstDirection(), direction * shape.frame.GetSecondDirection()};
  for (const VyrGeoPlace& place : places) {
    double low = 0, high = onExtruded.Size(1);
    for (int k = 0; k < 2; ++k) {
      Cut(place.b[k], across[k], onPlane.low[k] - resolution, onPlane.high[k] + resolution, low, high);
    }
    if (high - low <= resolution) continue;
    VyrSurSurBranch branch;
    for (const double way : {low, 0.5 * (low + high), high}) {
      VyrTraceNode& node = branch.nodes.emplace_back();
      node.point = place.onA + direction * way;
      node.tangent = direction;
      node.x[0] = place.a[0];
      node.x[1] = onExtruded.low[1] + way;
      node.dx[1] = 1;
      for (int k = 0; k < 2; ++k) {
        node.x[2 + k] = std::clamp(place.b[k] + across[k] * way, onPlane.low[k], onPlane.high[k]);
        node.dx[2 + k] = across[k];
      }
    }
    branches.push_back(std::move(branch));
  }
  return true;
}
