/*
 * Finds the common point of three surfaces near a given start. Run refines the six start
 * parameters together and keeps one parameter pair per surface with a diagnostic of how well they
 * agree. The getters start Run themselves when it has not been done, so no order of calls is
 * needed.
 */
#include "VyrHomotopy3Sur.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "VyrAs.h"
#include "VyrErrors.h"
#include "VyrGeoViews.h"
#include "VyrIsMissing.h"
#include "VyrMathConstants.h"
#include "VyrSphere.h"
#include "VyrSurface.h"
#include "VyrThreeSurfaces.h"
#include "VyrTolerance.h"

namespace {
// The parameters go on there, but a curve from such a place would run the wrong way round the pole.
bool IsBeyondPole(const VyrSurface& surface, double v) {
  // Here v is a length along the meridian: with a radius of 10 the pole is at about 15.708. Other
  // surfaces never count as beyond a pole.
  const auto* const sphere = VyrAs<VyrSphere>(surface.GetBasicSurface());
  return sphere && std::abs(v) > VyrPIBY2 * sphere->GetRadius() + surface.GetTolerance().GetLengthTolerance();
}
}  // namespace

VyrHomotopy3Sur::VyrHomotopy3Sur(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrSurface* s1,
                                 VyrSurface* s2, VyrSurface* s3, const VyrInitialPoint3Sur& start)
    : VyrGeoOperator(factory, configuration), surfaces_{s1, s2, s3}, start_(start) {}

int VyrHomotopy3Sur::Run() {
  std::shared_ptr<const VyrGeoView> views[3];
  double x[6];
  for (int i = 0; i < 3; ++i) {
    views[i] = VyrMakeView(surfaces_[i]);
    start_.params[i].GetParams(x[2 * i], x[2 * i + 1]);
  }
  // Shortest steps lead to the common point nearest to the start.
  const VyrRefinement refined = VyrRefine(VyrThreeSurfaces(*views[0], *views[1], *views[2]), x);
  const double resolution = surfaces_[0]->GetTolerance().GetResolution();
  // With a resolution of 0.001, a residual below 0.000001 gives 0, one below 0.001 gives 1, and
  // the rest 2.
  diagnostic_ = refined.residual < resolution / 1000 ? 0 : refined.residual < resolution ? 1 : 2;
  for (int i = 0; i < 3; ++i) {
    found_[i] = VyrSurParam(x[2 * i], x[2 * i + 1], surfaces_[i]);
    if (IsBeyondPole(*surfaces_[i], x[2 * i + 1])) diagnostic_ = 2;
  }
  // Set even after a diagnostic of 2, so the getters still return the last parameters and do not
  // start again. The return value is 0 in each case; the outcome is in the diagnostic.
  done_ = true;
  return 0;
}

VyrSurParam VyrHomotopy3Sur::GetSurParam(int i) {
  // Surfaces are counted from 1 here, but from 0 in the arrays.
  if (i < 1 || i > 3) throw VyrKroInputError("GeoOpInputNumber_ERR_105");
  if (!done_) Run();
  return found_[i - 1];
}

VyrMathPoint VyrHomotopy3Sur::GetMathPoint(int i) {
  // Comes first because it also checks the index used below.
  const VyrSurParam at = GetSurParam(i);
  return surfaces_[i - 1]->EvalPoint(at);
}

VyrHomotopy3Sur* CreateHomotopy3Sur(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrSurface* s1,
                                    int, int, VyrSurface* s2, int, int, VyrSurface* s3, int, int,
                                    VyrInitialPoint3Sur& start, VyrSkillValue skill) {
  if (VyrIsMissing({s1, s2, s3})) return nullptr;
  auto operation = std::make_unique<VyrHomotopy3Sur>(factory, configuration, s1, s2, s3, start);
  if (skill == VyrSkillBasic) operation->Run();
  // The caller owns the operator.
  return operation.release();
}
