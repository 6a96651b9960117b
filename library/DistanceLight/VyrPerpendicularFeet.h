#pragma once
#include <vector>

#include "VyrForward.h"
#include "VyrMathBox.h"
#include "VyrMathConstants.h"
#include "VyrSurParam.h"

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
  VyrPerpendicularFoot Find(const VyrMathPoint& point) const;

private:
  struct Entry {
    VyrFace* face;
    VyrMathBox box;
  };
  std::vector<Entry> entries_;
};
