/*
 * Tries a fixed four by four grid of places within a face's parameter limits until the callback
 * accepts one.
 */
#include "VyrPlacesInFace.h"

#include "VyrFace.h"
#include "VyrFaceLocator.h"
#include "VyrSurLimits.h"

bool VyrServesInFace(const VyrFace& face, const std::function<bool(const VyrSurParam&)>& serves) {
  constexpr double kRatios[] = {0.37, 0.71, 0.13, 0.89};
  VyrSurLimits limits;
  face.GetParamLimits(limits);
  for (const double u : kRatios) {
    for (const double v : kRatios) {
      const VyrSurParam at = limits.GetParam(u, v);
      // `serves` is asked only about places at position -1, and not again once it accepts.
      if (VyrLocateInFace(&face, at).position == -1 && serves(at)) return true;
    }
  }
  return false;
}
