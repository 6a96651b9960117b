/*
 * Works out how a parameter on a curve or surface carries over to its image in a clone operation.
 * A change recorded in the manager wins; without one, parameters stay as they are unless the
 * motion, or a changed surface under a p-curve, calls for a new mapping.
 */
#include "VyrImageParams.h"

#include <cmath>

#include "VyrCloneManager.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrMathTransformation.h"
#include "VyrPCurve.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"

double VyrGetMotionScale(const VyrCloneManager& manager) {
  if (!manager.GetMotion()) return 1;
  const double scale = (*manager.GetMotion() * VyrMathVector(1, 0, 0)).Norm();
  return std::abs(scale - 1) <= VyrGetDefaultTolerance().GetRelativePrecision() ? 1 : scale;
}

bool VyrKeepsLengths(const VyrCloneManager& manager) {
  // The scale is measured along x alone, so IsSimilitude has to vouch for the other directions.
  return !manager.GetMotion() || (VyrGetMotionScale(manager) == 1 && manager.GetMotion()->IsSimilitude());
}

VyrMathTransformation1D VyrGetParamChange(const VyrCloneManager& manager, const VyrCurve& curve,
                                          const VyrCurve& image) {
  bool isRebuilt = !VyrKeepsLengths(manager);
  if (const auto* pcurve = dynamic_cast<const VyrPCurve*>(&curve)) {
    if (const VyrMathTransformation1D* change = manager.GetTransfoW(pcurve)) return *change;
    isRebuilt = isRebuilt || manager.GetTransfoUV(pcurve->GetSurface());
  }
  if (!isRebuilt) return {};
  // A fresh image has the limits of its original.
  const VyrCrvLimits before = curve.GetLimits(), after = image.GetLimits();
  // Low is paired with low and high with high: if 0 to 10 becomes 0 to 20, parameter 4 becomes 8.
  return {before.GetLow().GetParam(), after.GetLow().GetParam(), before.GetHigh().GetParam(),
          after.GetHigh().GetParam()};
}

VyrMathTransformation2D VyrGetParamChange(const VyrCloneManager& manager, const VyrSurface& surface,
                                          const VyrSurface& image) {
  if (const VyrMathTransformation2D* change = manager.GetTransfoUV(&surface)) return *change;
  if (VyrGetMotionScale(manager) == 1) return {};
  VyrMathTransformation2D change;
  // Reached only when the motion scales. The surface itself has to find the change, and a failure
  // throws instead of passing on unchanged parameters.
  if (!surface.IsSameSurface(&image, manager.GetMotion(), &change)) throw VyrKroInputError("CloneManagerNoParamChange");
  return change;
}

VyrCrvParam VyrGetImageParam(const VyrCloneManager& manager, const VyrCrvParam& at, const VyrCurve& curve,
                             const VyrCurve& image) {
  const auto *edgeCurve = dynamic_cast<const VyrEdgeCurve*>(&curve),
             *edgeImage = dynamic_cast<const VyrEdgeCurve*>(&image);
  const double value = curve.ReadParam(at);
  if (edgeCurve && edgeImage) {
    // The parameters of edge curves are those of their reference curves.
    const VyrCurve &from = *edgeCurve->GetReferenceCurve(), &to = *edgeImage->GetReferenceCurve();
    // The change applies between the reference curves; ConvertParam then ties the result to the
    // edge image.
    return edgeImage->ConvertParam({VyrGetParamChange(manager, from, to) * value, &to}, edgeImage);
  }
  return {VyrGetParamChange(manager, curve, image) * value, &image};
}
