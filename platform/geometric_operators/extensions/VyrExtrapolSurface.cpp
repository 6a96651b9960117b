/*
 * Extends a surface beyond a place by amounts given in its parameters, and estimates how far a
 * surface would have to grow to lie under a curve. Run shifts the place in u, v or both, as the
 * kind tells, and has the surface take it in; if that fails it puts the limits back and throws.
 * CreateExtrapolation runs the operator at once for the basic skill, otherwise the caller has to
 * call Run. The estimate works apart from the operator and asks for no extension.
 */
#include "VyrExtrapolSurface.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "VyrCurve.h"
#include "VyrErrors.h"
#include "VyrGeoSearch.h"
#include "VyrGeoViews.h"
#include "VyrIsMissing.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"

VyrExtrapolSurface::VyrExtrapolSurface(VyrGeoFactory* factory, VyrSurface* surface, const VyrSurParam& from, int kind,
                                       const VyrSurParam& amounts, int, VyrSoftwareConfiguration* configuration, int)
    : VyrGeoOperator(factory, configuration), surface_(surface), from_(from), amounts_(amounts), kind_(kind) {}

int VyrExtrapolSurface::Run() {
  // Kinds 1 to 4 stand for low u, high u, low v and high v; 5 takes both low sides and 8 both high
  // sides. Other values are refused below.
  const bool lowU = kind_ == 1 || kind_ == 5, highU = kind_ == 2 || kind_ == 8;
  const bool lowV = kind_ == 3 || kind_ == 5, highV = kind_ == 4 || kind_ == 8;
  if ((!lowU && !highU && !lowV && !highV) || !std::isfinite(amounts_.GetU()) || !std::isfinite(amounts_.GetV())) {
    throw VyrKroInputError("GeoOpInputExtrapolation_ERR_109");
  }
  const VyrSurLimits before = surface_->GetLimits();
  VyrSurParam target = from_;
  // The kind gives the direction and the amount just its size: from u = 3 an amount of -2 leads to
  // 1 for kind 1 and to 5 for kind 2.
  if (lowU) target.SetU(from_.GetU() - std::abs(amounts_.GetU()));
  if (highU) target.SetU(from_.GetU() + std::abs(amounts_.GetU()));
  if (lowV) target.SetV(from_.GetV() - std::abs(amounts_.GetV()));
  if (highV) target.SetV(from_.GetV() + std::abs(amounts_.GetV()));
  VyrSurLimits wanted = before;
  wanted.AddInside(target);
  if (!surface_->Extend(wanted)) {
    surface_->SetLimits(before);
    throw VyrGeometricObjectsInternalError("GeoObIntExtrapolation_ERR_101");
  }
  return 0;
}

VyrExtrapolSurface* CreateExtrapolation(VyrGeoFactory* factory, VyrSurface* surface, const VyrSurParam& from, int side,
                                        const VyrMathVector2D& amount, int option, VyrSkillValue skill,
                                        VyrSoftwareConfiguration* configuration, int vectorForm) {
  if (VyrIsMissing({factory, surface})) return nullptr;
  // Run may throw, and the smart pointer then frees the operator.
  auto operation = std::make_unique<VyrExtrapolSurface>(
      factory, surface, from, side, VyrSurParam(amount.GetX(), amount.GetY()), option, configuration, vectorForm);
  if (skill == VyrSkillBasic) operation->Run();
  return operation.release();
}

bool GetExtrapolSurfaceHeuristicRatio(VyrSurface* surface, VyrSurLimits& surfaceLimits, VyrCurve* curve,
                                      VyrCrvLimits& curveLimits, const VyrSurParam& from, VyrSurParam& reached,
                                      double& ratio, VyrSoftwareConfiguration*) {
  if (VyrIsMissing({surface, curve})) return false;
  // Along the curve each foot starts from the one before, so that it may leave the limits.
  double low[2], high[2], at[2];
  surfaceLimits.GetExtremities(low[0], low[1], high[0], high[1]);
  from.GetParams(at[0], at[1]);
  constexpr double kFarthest = 2;  // extents of the limits
  VyrSurLimits wide;
  // With limits from 0 to 10 the view reaches from -20 to 30. A foot beyond that ends the estimate
  // with false.
  wide.SetExtremities(low[0] - kFarthest * (high[0] - low[0]), low[1] - kFarthest * (high[1] - low[1]),
                      high[0] + kFarthest * (high[0] - low[0]), high[1] + kFarthest * (high[1] - low[1]), surface);
  const std::shared_ptr<const VyrGeoView> view = VyrMakeView(surface, &wide);
  const double resolution = surface->GetTolerance().GetResolution();
  constexpr int kSteps = 64;
  double farthest = 0;
  bool isOn = false;
  for (int i = 0; i <= kSteps; ++i) {
    VyrCrvParam t;
    t.SetParam(double(i) / kSteps, curveLimits);
    bool beyond = false;
    // at is both the start of the search and its result, which is how one foot leads to the next.
    VyrFindNear(*view, curve->EvalPoint(t), at, &beyond);
    if (beyond) return false;
    isOn = true;
    for (int k = 0; k < 2; ++k) {
      // Overshoot as a share of the extent in that direction: limits from 0 to 10 and a foot at 15
      // give 0.5. Inside the limits it is negative or zero, so reached and ratio come from the
      // foot that lies farthest out.
      const double past = std::max(low[k] - at[k], at[k] - high[k]) / (high[k] - low[k]);
      if (past > farthest) {
        farthest = past;
        reached = VyrSurParam(at[0], at[1], surface);
      }
    }
  }
  if (!isOn || farthest * std::max(high[0] - low[0], high[1] - low[1]) < resolution) return false;
  ratio = farthest;
  return true;
}
