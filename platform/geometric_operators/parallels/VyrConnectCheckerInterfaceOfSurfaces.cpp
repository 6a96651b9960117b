/*
 * Measures how far two faces gape or overlap along the edge curve they share. Each face's p-curve
 * gives its own version of the border, and the two are compared at equal edge parameters, as seen
 * from either face. Run searches the stretch between the start and end points for the extreme gaps
 * and stores them. The getters call it on first demand and then read the stored values.
 */
#include "VyrConnectCheckerInterfaceOfSurfaces.h"

#include <algorithm>
#include <unordered_map>

#include "VyrAs.h"
#include "VyrEdgeCurve.h"
#include "VyrFindGreatest.h"
#include "VyrMakeOperator.h"
#include "VyrPCurve.h"
#include "VyrPlane.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"

struct VyrConnectCheckerInterfaceOfSurfaces::Data {
  struct Side {
    const VyrPCurve* curve;
    short side;  // 1: the face lies to the left of its p-curve, seen against the surface's normal
    double greatest = 0, least = 0, normal = 0;
  };
  const VyrEdgeCurve* edgeCurve;
  double low, high;
  Side sides[2];
  bool smooth, done = false;
  double snapping[2] = {0, 0};

  // Position on one face's own border, its normal there, and the way into the face.
  struct Place {
    VyrMathPoint point;
    VyrMathVector normal, inwards;
  };
  // The p-curve may have its own parametrisation, so the edge's parameter is converted before
  // anything is evaluated.
  Place Eval(const Side& side, double t) const {
    const VyrCrvParam at = edgeCurve->ConvertParam({t, edgeCurve}, side.curve);
    Place place;
    place.point = side.curve->EvalPoint(at);
    side.curve->GetSurface()->EvalNormal(side.curve->EvalSurParam(at), place.normal);
    // Normal cross tangent points to the left: with the normal along z and the tangent along x it
    // is y, and a side of -1 turns it to -y.
    place.inwards = (place.normal ^ side.curve->EvalFirstDerivative(at)) * side.side;
    place.inwards.Normalize();
    return place;
  }
  // Gap seen from each face: along its normal, and along its surface, positive where the other face lies over it.
  struct Gap {
    double along[2], normal[2];
    VyrMathVector flat[2];  // the part along the surface
  };
  Gap Measure(double t) const {
    const Place places[2] = {Eval(sides[0], t), Eval(sides[1], t)};
    Gap found;
    for (const int i : {0, 1}) {
      const Place &here = places[i], &there = places[1 - i];
      const VyrMathVector gap = there.point - here.point;
      VyrMathVector up = here.normal;
      if (smooth) {
        // The other normal is flipped if it opposes this one, as (0, 0, 1) and (0, 0, -1) would
        // otherwise add up to zero. Both faces then measure along the same direction, up to its
        // sign.
        up += there.normal * (here.normal * there.normal < 0 ? -1 : 1);
        up.Normalize();
      }
      const double normal = std::abs(gap * up);
      found.normal[i] = normal;
      found.flat[i] = gap - up * (gap * up);
      // A gap of (3, 0, 4) with up along z has 4 along the normal and 3 along the surface. It
      // counts as positive when the other border lies on this face's inner side. Rounding can push
      // the difference just below zero, hence the max before the root.
      found.along[i] = std::copysign(std::sqrt(std::max(gap.SquareNorm() - normal * normal, 0.0)), gap * here.inwards);
    }
    return found;
  }
  // Straight borders of planes, run through at an even pace.
  bool IsStraight() const {
    // Planes have a constant normal and linear maps an even pace, so the gap vector changes
    // linearly from one end to the other. The short cut in Run rests on that.
    return std::ranges::all_of(sides, [this](const Side& side) {
      return side.curve->IsStraight() && VyrAs<VyrPlane>(side.curve->GetSurface()->GetBasicSurface()) &&
             edgeCurve->GetMappingKind(edgeCurve, side.curve) <= VyrParamMap::kLinear;
    });
  }
};

VyrConnectCheckerInterfaceOfSurfaces::VyrConnectCheckerInterfaceOfSurfaces(
    VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrEdgeCurve* curve, VyrSurface*, VyrSurface*,
    const VyrSurLimits&, const VyrSurLimits&, VyrPointOnEdgeCurve* start, VyrPointOnEdgeCurve* end, VyrPCurve* p1,
    VyrPCurve* p2, short side1, short side2, bool smooth)
    : VyrGeoOperator(factory, configuration), data_(new Data) {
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
  // The start point may have the higher parameter, while the search runs over an ascending range.
  const double low = std::min(data_->low, data_->high), high = std::max(data_->low, data_->high);
  std::vector<double> places{low};
  data_->edgeCurve->GetBreaks(low, high, places);
  places.push_back(high);
  // The searches look at many of the same places.
  std::unordered_map<double, Data::Gap> known;
  const auto getGap = [&](double t) -> const Data::Gap& {
    const auto found = known.find(t);
    // References into an unordered_map stay valid when it grows, so a returned gap outlives later
    // insertions.
    return found != known.end() ? found->second : known.emplace(t, data_->Measure(t)).first->second;
  };
  // Between straight borders the gap is greatest at an end and least at an end or where they are nearest, unless they
  // cross.
  const double negligible = data_->edgeCurve->GetTolerance().GetResolution() / 100;
  const auto isOneSided = [&](int i) {
    const double first = getGap(low).along[i], last = getGap(high).along[i];
    // Tiny gaps count as one-sided whatever their signs, since rounding may decide the sign there.
    return std::signbit(first) == std::signbit(last) || std::max(std::abs(first), std::abs(last)) < negligible;
  };
  const bool isSimple = data_->IsStraight() && isOneSided(0) && isOneSided(1);
  const auto findNearest = [&](int i) {
    const VyrMathVector from = getGap(low).flat[i], change = getGap(high).flat[i] - from;
    // The length of from + s * change is least at s = -(from * change) / square. With from (3, 1)
    // and change (-4, 0), s is 12 / 16 = 0.75 and the gap there is 1. The clamp keeps the place
    // between the ends.
    const double square = change.SquareNorm();
    return std::lerp(low, high, square > 0 ? std::clamp(-(from * change) / square, 0.0, 1.0) : 0.0);
  };
  const auto findGreatest = [&](int i, const auto& read) {
    const auto value = [&](double t) { return read(getGap(t)); };
    return isSimple ? std::max({value(low), value(high), value(findNearest(i))}) : VyrFindGreatest(value, places);
  };
  for (const int i : {0, 1}) {
    Data::Side& side = data_->sides[i];
    side.greatest = findGreatest(i, [i](const Data::Gap& gap) { return gap.along[i]; });
    // The least value is the negated greatest of the negated values: -3 and 5 become 3 and -5, so
    // the result is -3.
    side.least = -findGreatest(i, [i](const Data::Gap& gap) { return -gap.along[i]; });
    side.normal = findGreatest(i, [i](const Data::Gap& gap) { return gap.normal[i]; });
  }
  for (int end = 0; end < 2; ++end) {
    // The ends are taken unsorted, so snapping[0] belongs to the start point even when that has
    // the higher parameter.
    const double t = end ? data_->high : data_->low;
    data_->snapping[end] = data_->Eval(data_->sides[0], t).point.DistanceTo(data_->Eval(data_->sides[1], t).point);
  }
  data_->done = true;
  return 0;
}

// A pcurve of 0 asks for the greater value of both faces, 2 for the second face, and any other
// number for the first.
double VyrConnectCheckerInterfaceOfSurfaces::GetMaxTgtGap(int pcurve) {
  if (!data_->done) Run();
  const Data::Side* sides = data_->sides;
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
