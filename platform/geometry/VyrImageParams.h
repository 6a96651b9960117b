#pragma once
#include "VyrCrvParam.h"
#include "VyrMathTransformation1D.h"
#include "VyrMathTransformation2D.h"

class VyrCloneManager;

// How parameters change between originals and their images, for the objects that store some.

// Length of a moved unit vector; 1 to the last bit for rigid motions and plain copies.
double VyrGetMotionScale(const VyrCloneManager& manager);
// In every direction.
bool VyrKeepsLengths(const VyrCloneManager& manager);
VyrMathTransformation1D VyrGetParamChange(const VyrCloneManager& manager, const VyrCurve& curve, const VyrCurve& image);
VyrMathTransformation2D VyrGetParamChange(const VyrCloneManager& manager, const VyrSurface& surface,
                                          const VyrSurface& image);
// The place on the image of a curve that answers to one on the curve.
VyrCrvParam VyrGetImageParam(const VyrCloneManager& manager, const VyrCrvParam& at, const VyrCurve& curve,
                             const VyrCurve& image);
