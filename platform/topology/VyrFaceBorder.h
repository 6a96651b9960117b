#pragma once
#include <vector>

#include "VyrCrvLimits.h"
#include "VyrForward.h"
#include "VyrMathBox.h"
#include "VyrMathVector2D.h"
#include "VyrSurLimits.h"

// One use of an edge on the border of a face: its p-curve, run so that the face lies to the left.
struct VyrBorderUse {
  VyrEdge* edge = nullptr;  // null for a side at a pole or apex, which needs no edge
  VyrLoop* loop = nullptr;
  short side = 0;  // the edge's side in the face
  VyrPCurve* pcurve = nullptr;
  VyrCrvParam start, end;  // in the direction of the loop
  VyrMathVector2D shift;   // whole periods that bring the curve into the face's own parameter box
  VyrSurLimits box;        // after the shift
};

// Border of a face in its parameter plane, each loop unrolled over the seams of its surface. Built once for each state
// of the face, which keeps it.
class VyrFaceBorder {
public:
  // Never null; built anew when the face has changed.
  static const VyrFaceBorder& Get(const VyrFace* face);
  explicit VyrFaceBorder(const VyrFace* face);

  // Loop after loop, in walking order.
  const std::vector<VyrBorderUse>& GetUses() const { return uses_; }
  // Uses whose box comes within the rectangle.
  void GetUsesNear(const VyrSurLimits& box, std::vector<const VyrBorderUse*>& uses) const;
  // Smallest parameter rectangle of the face, within the surface's limits.
  const VyrSurLimits& GetParamLimits() const { return limits_; }
  // Box of the face in space.
  const VyrMathBox& GetBox() const { return box_; }

private:
  std::vector<VyrBorderUse> uses_;
  VyrSurLimits limits_;
  VyrMathBox box_;
};
