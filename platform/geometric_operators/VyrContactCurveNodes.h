#pragma once
#include <vector>

#include "VyrGeoView.h"
#include "VyrSurSurBranch.h"

// Where another branch runs through a curve along which two surfaces touch.
struct VyrContactCurveNode {
  VyrTraceNode at;
  // In which the other branch leaves, as far as both surfaces go on there.
  std::vector<VyrMathVector> ways;
};

// All of one contact. The equations of neither branch tell anything there. But the surfaces bend away from each other
// to one side before the node and to the other one behind it, and the other branch is well known a step away. The
// tracer is that of the contact, which is carried on into nodes at its ends; the size is that of the smaller surface.
std::vector<VyrContactCurveNode> VyrFindContactCurveNodes(const VyrGeoView& a, const VyrGeoView& b,
                                                          const VyrTracer& tracer, double size, double resolution,
                                                          VyrSurSurBranch& contact);
