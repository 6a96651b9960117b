/*
 * Finds the directions in which the intersection of two surfaces leaves a point where they touch,
 * as (du, dv) steps in the parameters of the first surface. Run() reduces the second order growth
 * of the gap between the surfaces to no, one or two directions. The result is kept until a setter
 * resets done_, and the getters run the calculation when it is out of date.
 */
#include "VyrTangentSurSurSingular.h"

#include <algorithm>
#include <cmath>

#include "VyrErrors.h"
#include "VyrGeoViews.h"
#include "VyrIsMissing.h"
#include "VyrMathConstants.h"
#include "VyrSurSurEquations.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrTouchGrowth.h"

VyrTangentSurSurSingular::VyrTangentSurSurSingular(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                                   VyrSurface* s1, const VyrSurParam& at1, VyrSurface* s2,
                                                   const VyrSurParam& at2)
    : VyrGeoOperator(factory, configuration),
      s1_(s1),
      s2_(s2),
      at1_(at1),
      at2_(at2),
      angle_(s1->GetTolerance().GetSharpnessAngle()) {}

void VyrTangentSurSurSingular::SetAngularTolerance(double angle) {
  angle_ = angle;
  done_ = false;
}

void VyrTangentSurSurSingular::KeepDuplicates(bool on) {
  keepsDuplicates_ = on;
  done_ = false;
}

int VyrTangentSurSurSingular::Run() {
  tangents_.clear();
  done_ = true;
  const std::shared_ptr<const VyrGeoView> a = VyrMakeView(s1_), b = VyrMakeView(s2_);
  const double at[4] = {at1_.GetU(), at1_.GetV(), at2_.GetU(), at2_.GetV()};
  VyrTouchGrowth growth;
  if (!VyrGetTouchGrowth(*a, *b, at, growth)) throw VyrGeometricObjectsInternalError("GeoObIntNoNormal_ERR_102");
  // A tangent of the angle between a line of crossing and the direction in which the surfaces stay together longest.
  const double flatness = std::sqrt(std::abs(growth.curvature[1] / growth.curvature[0]));
  // Two crossing lines lie 2 * atan(flatness) apart, hence half the angle. Curvatures 4 and -0.04
  // give flatness 0.1 and lines about 0.2 apart, which are one line if angle_ is 0.3. The negated
  // comparison also takes two zero curvatures as a line, as 0 / 0 is greater than nothing.
  const bool isLine = !(std::atan(flatness) > angle_ / 2);
  if (!isLine && !growth.IsSaddle()) return 0;
  // Without a saddle both entries stay the direction of least growth, so keeping duplicates yields
  // the same tangent twice.
  VyrMathVector ways[2] = {growth.direction[1], growth.direction[1]};
  if (growth.IsSaddle()) growth.GetCrossing(ways);
  VyrGeoJet jet;
  a->Eval(at, 1, jet);
  for (int i = 0; i < (isLine && !keepsDuplicates_ ? 1 : 2); ++i) {
    double du, dv;
    if (VyrSolveInTangentPlane(jet, ways[i], du, dv)) tangents_.push_back({du, dv});
  }
  return 0;
}

int VyrTangentSurSurSingular::GetNumberOfTangents() {
  if (!done_) Run();
  return static_cast<int>(tangents_.size());
}

// Counts from 1, and the range check itself brings the tangents up to date before they are read.
void VyrTangentSurSurSingular::GetTangent(int i, double& a, double& b) {
  if (i < 1 || i > GetNumberOfTangents()) throw VyrKroInputError("GeoOpInputNumber_ERR_105");
  a = tangents_[i - 1].GetX();
  b = tangents_[i - 1].GetY();
}

VyrTangentSurSurSingular* VyrCreateTangentSurSurSingular(VyrGeoFactory* factory,
                                                         VyrSoftwareConfiguration* configuration, VyrSurface* s1,
                                                         const VyrSurParam& at1, VyrSurface* s2,
                                                         const VyrSurParam& at2) {
  // Has to come before the constructor, which already reads the tolerance of s1.
  if (VyrIsMissing({s1, s2})) return nullptr;
  return new VyrTangentSurSurSingular(factory, configuration, s1, at1, s2, at2);
}
