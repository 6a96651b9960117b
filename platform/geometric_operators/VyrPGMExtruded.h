#pragma once
#include <vector>

#include "VyrCrvLimits.h"
#include "VyrForward.h"
#include "VyrKroVirtual.h"

// Result of one extrusion: its geometry, and how it is tied to its neighbours.
class VyrPGMExtruded : public VyrKroVirtual {
public:
  VYR_META_CLASS(VyrPGMExtruded, VyrKroVirtual)

  // Surface, edge curve or macro point, in the factory.
  VyrGeometry* GetResult() const { return result_; }
  // Link to a neighbour one dimension up: the p-curve of an edge on a face's surface (may be null), or the point on
  // edge curve of a vertex on an edge.
  VyrGeometry* GetResult(VyrGeometry* profileSide, VyrGeometry* centerSide, VyrPGMExtruded* neighbour,
                         VyrGeometry* shared) const;
  // The geometry runs against profile x center.
  bool IsOrientationChanged() const { return isChanged_; }
  // Places where the sweep had to cut: none.
  void GetCuttingParams(VyrSetOfCrvParams*& params, VyrRawCollint** sides) const;

private:
  friend class VyrPGMExtruder;
  struct Link {
    const VyrPGMExtruded* neighbour;
    VyrGeometry* geometry;
  };

  VyrGeometry* result_ = nullptr;
  bool isChanged_ = false;
  // What was swept: the curves for edges, with their limits.
  VyrCurve *profile_ = nullptr, *center_ = nullptr;
  VyrCrvLimits profileLimits_, centerLimits_;
  std::vector<Link> links_;
};
