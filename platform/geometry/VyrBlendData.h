#pragma once
#include "VyrForward.h"

// What a fillet or chamfer surface remembers: the two supports that it rolls on (surfaces or edge curves), its contact
// curves on them, and the curves that it was made from.
class VyrBlendData {
public:
  int kind = 2;  // two supports; others are treated as plain surfaces
  VyrGeometry* supports[2] = {nullptr, nullptr};
  int codes[2] = {0, 0};  // only compared, 0 unknown
  VyrPCurve* contacts[2] = {nullptr, nullptr};
  double radius = 0;
  unsigned char property = 0;  // only copied
  VyrListPtrVyrCurve curves;
  int isoCode = 0;  // the intersection direction is the second (1) or the first (2) derivative
};
