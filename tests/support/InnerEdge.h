#pragma once
#include "VyrForward.h"

// A straight edge inside a face, which lies on both sides of it.
VyrEdge* AddInnerEdge(VyrBody* body, VyrFace* face, const VyrMathPoint& from, const VyrMathPoint& to);
