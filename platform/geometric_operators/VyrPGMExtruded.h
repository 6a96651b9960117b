#pragma once
#include "VyrForward.h"
#include "VyrKroVirtual.h"
#include "VyrRawColl.h"

// Result of one extrusion: its geometry, and how it is tied to its neighbours.
class VyrPGMExtruded : public VyrKroVirtual {
public:
  VYR_META_CLASS(VyrPGMExtruded, VyrKroVirtual)

  // Surface, edge curve or macro point, in the factory.
  VyrGeometry* GetResult() const;
  // Link to a neighbour one dimension up: the p-curve of an edge on a face's surface (may be null), or the point on
  // edge curve of a vertex on an edge.
  VyrGeometry* GetResult(VyrGeometry* profileSide, VyrGeometry* centerSide, VyrPGMExtruded* neighbour,
                         VyrGeometry* shared) const;
  // The geometry runs against profile x center.
  bool IsOrientationChanged() const;
  // Places where the sweep had to cut: none.
  void GetCuttingParams(VyrSetOfCrvParams*& params, VyrRawCollint** sides) const;
};
