/*
 * Measures how far two faces lie apart along their common edge by evaluating both p-curves at the
 * same edge parameter and splitting the gap between the two points. Run searches the extremes of
 * both parts as seen from each face, then the plain distance at the two ends. The getters start
 * Run themselves if it has not been done, and afterwards read the stored results.
 */
#include "VyrConnectCheckerInterfaceOfSurfaces.h"

#include "VyrEdgeCurve.h"
#include "VyrFindGreatest.h"
#include "VyrMakeOperator.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSurface.h"

struct VyrConnectCheckerInterfaceOfSurfaces::Data {
  struct Side {
    const VyrPCurve* curve;
    short side;  // 1: the face lies to the left of its p-curve, seen against the surface's normal
    // The first two are signed extremes of the gap along the surface, the third is the largest
    // size of the gap along the normal.
    double greatest = 0, least = 0, normal = 0;
  };
  const VyrEdgeCurve* edgeCurve;
  // Parameters of start and end as the caller gave them; low may be the larger one.
  double low, high;
  std::vector<double> places;
  Side sides[2];
  bool smooth, done = false;
  double snapping[2] = {0, 0};

  // Position on one face's own border, its normal there, and the way into the face.
  struct Place {
    VyrMathPoint point;
    VyrMathVector normal, inwards;
  };
  Place Eval(const Side& side, double t) const {
    // The p-curve has its own parameter, so that of the edge curve must be converted before
    // anything is evaluated.
    const VyrCrvParam at = edgeCurve->ConvertParam({t, edgeCurve}, side.curve);
    Place place;
    place.point = side.curve->EvalPoint(at);
    side.curve->GetSurface()->EvalNormal(side.curve->EvalSurParam(at), place.normal);
    // With the normal along z and the curve running along x, the product points along y, to the
    // left; a side of -1 turns it round.
    place.inwards = (place.normal ^ side.curve->EvalFirstDerivative(at)) * side.side;
    place.inwards.Normalize();
    return place;
  }
  // Gap seen from one face: along its normal, and along its surface, positive where the other face lies over it.
  void Split(int from, double t, double& along, double& normal) const {
    const Place here = Eval(sides[from], t), there = Eval(sides[1 - from], t);
    const VyrMathVector gap = there.point - here.point;
    VyrMathVector up = here.normal;
    // A smooth edge uses the mean of both normals, so both faces split the gap alike. The other
    // normal is turned over first when it opposes this one, or the two would cancel out.
    if (smooth) {
      up += there.normal * (here.normal * there.normal < 0 ? -1 : 1);
      up.Normalize();
    }
    normal = std::abs(gap * up);
    // What the normal part leaves of the gap, by Pythagoras: a gap of 5 with 3 along the normal
    // leaves 4. Rounding can push the difference just below zero, hence the floor before the root.
    along = std::copysign(std::sqrt(std::max(gap.SquareNorm() - normal * normal, 0.0)), gap * here.inwards);
  }
};

VyrConnectCheckerInterfaceOfSurfaces::VyrConnectCheckerInterfaceOfSurfaces(
    VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrEdgeCurve* curve, VyrSurface*, VyrSurface*,
    const VyrSurLimits&, const VyrSurLimits&, VyrPointOnEdgeCurve* start, VyrPointOnEdgeCurve* end, VyrPCurve* p1,
    VyrPCurve* p2, short side1, short side2, bool smooth)
    : VyrGeoOperator(factory, configuration), data_(new Data) {
  // The curves are kept as bare pointers and must live until Run, while start and end are read
  // only here. The surfaces come later from the p-curves, so those passed in are not needed.
  data_->edgeCurve = curve;
  data_->low = start->GetParam().GetParam();
  data_->high = end->GetParam().GetParam();
  data_->sides[0] = {p1, side1};
  data_->sides[1] = {p2, side2};
  data_->smooth = smooth;
}

VyrConnectCheckerInterfaceOfSurfaces::~VyrConnectCheckerInterfaceOfSurfaces() = default;

void VyrConnectCheckerInterfaceOfSurfaces::SetOptimalSamplingMode() {}

int VyrConnectCheckerInterfaceOfSurfaces::Run() {
  // The search needs a rising range even when the edge is given from high to low. The breaks of
  // the edge curve go between the two bounds.
  const double low = std::min(data_->low, data_->high), high = std::max(data_->low, data_->high);
  std::vector<double> places{low};
  data_->edgeCurve->GetBreaks(low, high, places);
  places.push_back(high);
  for (int i = 0; i < 2; ++i) {
    double along = 0, normal = 0;
    Data::Side& side = data_->sides[i];
    side.greatest = VyrFindGreatest([&](double t) { return data_->Split(i, t, along, normal), along; }, places);
    // The least value is the greatest of the negated one, negated back: gaps from -0.02 to 0.01
    // give 0.02 and so -0.02.
    side.least = -VyrFindGreatest([&](double t) { return data_->Split(i, t, along, normal), -along; }, places);
    side.normal = VyrFindGreatest([&](double t) { return data_->Split(i, t, along, normal), normal; }, places);
  }
  for (int end = 0; end < 2; ++end) {
    // Uses the order as given, not the sorted one, so that the first value belongs to the caller's
    // start.
    const double t = end ? data_->high : data_->low;
    data_->snapping[end] = data_->Eval(data_->sides[0], t).point.DistanceTo(data_->Eval(data_->sides[1], t).point);
  }
  data_->done = true;
  return 0;
}

double VyrConnectCheckerInterfaceOfSurfaces::GetMaxTgtGap(int pcurve) {
  if (!data_->done) Run();
  const Data::Side* sides = data_->sides;
  // 0 combines both sides, 2 picks the second p-curve, and any other value the first.
  return pcurve ? sides[pcurve == 2 ? 1 : 0].greatest : std::max(sides[0].greatest, sides[1].greatest);
}

double VyrConnectCheckerInterfaceOfSurfaces::GetMinTgtGap(int pcurve) {
  if (!data_->done) Run();
  const Data::Side* sides = data_->sides;
  return pcurve ? sides[pcurve == 2 ? 1 : 0].least : std::min(sides[0].least, sides[1].least);
}

double VyrConnectCheckerInterfaceOfSurfaces::GetMaxNoGap(int pcurve) {
  if (!data_->done) Run();
  const Data::Side* sides = data_->sides;
  return pcurve ? sides[pcurve == 2 ? 1 : 0].normal : std::max(sides[0].normal, sides[1].normal);
}

void VyrConnectCheckerInterfaceOfSurfaces::GetSnapping(double& start, double& end) {
  if (!data_->done) Run();
  start = data_->snapping[0];
  end = data_->snapping[1];
}

VyrConnectCheckerInterfaceOfSurfaces* VyrCreateConnectChecker(
    VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrEdgeCurve* curve, VyrSurface* s1,
    VyrSurface* s2, const VyrSurLimits& l1, const VyrSurLimits& l2, VyrPointOnEdgeCurve* start,
    VyrPointOnEdgeCurve* end, VyrPCurve* p1, VyrPCurve* p2, short side1, short side2, bool smooth) {
  return VyrMakeOperator<VyrConnectCheckerInterfaceOfSurfaces>(VyrSkillAdvanced, {curve, s1, s2, start, end, p1, p2},
                                                               factory, configuration, curve, s1, s2, l1, l2, start,
                                                               end, p1, p2, side1, side2, smooth);
}
