#pragma once
#include <memory>
#include <vector>

#include "VyrForward.h"
#include "VyrMathConstants.h"
#include "VyrMathPoint.h"
#include "VyrSurParam.h"
#include "WirePlaces.h"

class VyrFaceTree;

struct VyrPerpendicularFoot {
  VyrFace* face = nullptr;  // null: there is none
  VyrSurParam at;
  VyrMathPoint point;
  double distance = VyrdoubleMax;
};

// Looks for the nearest place of a body's faces from which a point can be seen along the normal, for many points.
class VyrPerpendicularFeet {
public:
  explicit VyrPerpendicularFeet(const VyrBody* body);
  // None for a point beyond an edge, from which no near face is seen: a far one says nothing about it.
  VyrPerpendicularFoot Find(const VyrMathPoint& point) const;
  // On all faces that hold the point, which may lie on their borders.
  std::vector<VyrPerpendicularFoot> FindAt(const VyrMathPoint& point) const;

private:
  std::shared_ptr<const VyrFaceTree> faces_;
  WirePlaces edges_;
};
