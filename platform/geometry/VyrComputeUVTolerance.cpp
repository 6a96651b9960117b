#include "VyrComputeUVTolerance.h"

#include <algorithm>

#include "VyrErrors.h"
#include "VyrGeoInput.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"

// A direction has no extent where its derivative is so short that the length would take the whole domain.
void VyrComputeUVTolerance::VyrGetUVTolerance(VyrSoftwareConfiguration*, VyrSurface* surface, const VyrSurParam& at,
                                              double length, double& uvTolerance, bool& degenerateU,
                                              bool& degenerateV) {
  if (!surface) throw VyrKroInputError("SurfaceInNoSurface");
  if (!(length > 0) || !VyrIsFinite(length)) throw VyrKroInputError("SurfaceInTolerance");
  VyrMathVector du, dv;
  surface->EvalFirstDerivatives(at, du, dv);
  const VyrSurParam low = surface->GetMaxLimits().GetLow(), high = surface->GetMaxLimits().GetHigh();
  degenerateU = du.Norm() * (high.GetU() - low.GetU()) <= length;
  degenerateV = dv.Norm() * (high.GetV() - low.GetV()) <= length;
  // The longer derivative gives the distance that is safe in both directions.
  const double speed = std::max(degenerateU ? 0 : du.Norm(), degenerateV ? 0 : dv.Norm());
  uvTolerance = speed > 0 ? length / speed : length;
}
