#include "VyrSearchSides.h"

#include "VyrMathConstants.h"
#include "VyrNearestTurn.h"
#include "VyrPlaceFinder.h"
#include "VyrTolerance.h"

namespace {

void AddSides(VyrPieceTree& tree, const VyrFewList<VyrSearchSide::Held, 2>& held, std::vector<VyrSearchSide>& sides) {
  sides.push_back({&tree, held});
  for (const VyrBorder& border : tree.GetBorders()) {
    VyrFewList<VyrSearchSide::Held, 2> next = held;
    // Below a held direction only the other one is left.
    next.push_back({held.empty() ? border.direction : 1 - held[0].direction, border.constant, border.side});
    if (border.isPole) next.push_back({1 - border.direction, border.place, 0});
    AddSides(*border.tree, next, sides);
  }
}

// Range of the scalar product of the vectors in two boxes holds 0.
bool MayBeSquare(const VyrMathPoint& lowA, const VyrMathPoint& highA, const VyrMathPoint& lowB,
                 const VyrMathPoint& highB) {
  double low = 0, high = 0;
  const auto add = [&](double a0, double a1, double b0, double b1) {
    const double products[4] = {a0 * b0, a0 * b1, a1 * b0, a1 * b1};
    low += *std::min_element(products, products + 4);
    high += *std::max_element(products, products + 4);
  };
  add(lowA.GetX(), highA.GetX(), lowB.GetX(), highB.GetX());
  add(lowA.GetY(), highA.GetY(), lowB.GetY(), highB.GetY());
  add(lowA.GetZ(), highA.GetZ(), lowB.GetZ(), highB.GetZ());
  const double room = 1e-12 * (high - low);
  return low <= room && high >= -room;
}

// Between two places of one input all points stay within the resolution of them. On a closed input the way may lead
// over the seam.
bool IsOneWay(const VyrGeoView& view, const double* from, const double* to, const VyrMathPoint& start,
              double resolution) {
  double end[2] = {to[0], to[1]};
  for (int k = 0; k < view.GetDimension(); ++k) {
    if (view.IsWholeTurn(k)) end[k] = VyrGetNearestTurn(end[k], from[k], view.GetPeriod(k));
  }
  for (double ratio : {0.25, 0.5, 0.75}) {
    const double between[2] = {std::lerp(from[0], end[0], ratio), std::lerp(from[1], end[1], ratio)};
    if (view.EvalPoint(between).DistanceTo(start) > resolution) return false;
  }
  return true;
}

}  // namespace

void VyrSearchSide::Lift(double* at) const {
  if (held.size() == 1 && held[0].direction == 0) at[1] = at[0];
  for (const Held& one : held) at[one.direction] = one.constant;
}

std::vector<VyrSearchSide> VyrGetSearchSides(VyrPieceTree& tree) {
  std::vector<VyrSearchSide> sides;
  AddSides(tree, {}, sides);
  return sides;
}

bool VyrIsReadyForFinder(const VyrPiece& piece) {
  if (!piece.smooth) return false;
  double size = VyrGetDefaultTolerance().GetSmallLength();
  for (int k = 0; k < 2; ++k) size = std::max(size, 0.5 * piece.range.Size(k) * piece.middle.d[k].Norm());
  return piece.spread <= 0.5 * size;
}

double VyrFindWayFromPole(const VyrGeoView& surface, const VyrPole& pole, const VyrMathVector& way, double& speed) {
  constexpr int kParts = 16, kHalvings = 40;
  const int k = pole.direction, round = 1 - k;
  const VyrGeoRange& range = surface.GetRange();
  const double inwards = pole.constant == range.low[k] ? 1 : -1;
  const auto look = [&](double t) {
    double at[2] = {pole.constant, pole.constant};
    at[round] = t;
    VyrGeoJet jet;
    surface.Eval(at, 1, jet);
    return jet.d[k] * inwards;
  };
  const auto isLeft = [&](const VyrMathVector& leaving) { return (leaving ^ way) * pole.normal > 0; };
  double from = range.low[round], best = from;
  VyrMathVector last = look(from), nearest = last;
  for (int i = 1; i <= kParts; ++i) {
    double to = std::lerp(range.low[round], range.high[round], double(i) / kParts);
    const VyrMathVector next = look(to);
    if (next * way > nearest * way) best = to, nearest = next;
    if (isLeft(last) != isLeft(next) && (last + next) * way > 0) {
      for (int halving = 0; halving < kHalvings; ++halving) {
        const double middle = 0.5 * (from + to);
        (isLeft(look(middle)) == isLeft(last) ? from : to) = middle;
      }
      best = 0.5 * (from + to);
      break;
    }
    from = to;
    last = next;
  }
  speed = inwards * look(best).Norm();
  return best;
}

namespace {

// The place next to a pole that lies off it by a vector of its tangent plane, or as near to that as the surface
// reaches.
void FindBesidePole(const VyrGeoView& surface, const VyrPole& pole, const VyrMathVector& offset, double* at) {
  const int k = pole.direction;
  double speed = 0;
  at[1 - k] = VyrFindWayFromPole(surface, pole, offset, speed);
  at[k] = pole.constant;
  const double step = std::min(offset.Norm() / (std::abs(speed) + 1e-300), 0.5 * surface.GetRange().Size(k));
  at[k] += speed < 0 ? -step : step;
}

// Whether a surface may keep its distance from the one around the pole: then their normals turn alike from place to
// place.
bool MayRunAlong(const VyrPole& pole, double height, const VyrGeoJet& other) {
  constexpr double kAlike = 0.25;
  const double own = 0.5 * (pole.bends[0] + pole.bends[1]);
  for (int k = 0; k < 2; ++k) {
    const double speed = other.d[k].SquareNorm(), bend = speed > 0 ? other.dd[2 * k] * pole.normal / speed : 0;
    const double difference = own - bend * (1 - height * own);
    if (std::abs(difference) <= kAlike * std::max(std::abs(own), std::abs(bend))) return true;
  }
  return false;
}

// Whether the distance falls all over a small range around the pole when one input moves and the other one follows.
bool FallsAtPole(const VyrPole& pole, const double (&shrink)[2], double size, const VyrGeoView& other,
                 const VyrGeoJet& jet) {
  constexpr double kSmall = 0.02, kClear = 0.1;
  const VyrMathVector way = jet.point - pole.point;
  double bend = pole.curvature;
  for (int k = 0; k < other.GetDimension(); ++k) {
    const double square = jet.d[k].SquareNorm();
    if (square == 0) return false;
    bend = std::max(bend, jet.dd[2 * k].Norm() / square);
  }
  if (size * bend > kSmall) return false;
  if (std::min(shrink[0], shrink[1]) < -kClear) return true;
  // One direction is enough.
  const double room = size * bend * bend * way.Norm();
  for (int k = 0; k < other.GetDimension(); ++k) {
    const double growth = 1 + way * jet.dd[2 * k] / jet.d[k].SquareNorm();
    if ((growth + room) * std::max(shrink[0], shrink[1]) < 1 - kClear) return true;
  }
  return false;
}

// An input within the range of the search, and the place there that is looked for.
struct Part {
  VyrPieceTree& tree;
  const double *low, *high;
  double* place;
};

// Whether the surface has a pole, and the other input is settled against it.
bool SettleAtPole(const Part& surface, const Part& opposite, bool minimaOnly, double resolution, bool& hasPlace) {
  double farthest = 0;
  const VyrPole* pole = surface.tree.FindPole(surface.low, surface.high, farthest);
  if (!pole) return false;
  hasPlace = false;
  if (farthest <= 0.25 * resolution) return true;  // one place with the pole itself
  if (pole->normal.SquareNorm() == 0) return false;

  const VyrGeoView& other = opposite.tree.GetView();
  const double *const low = opposite.low, *const high = opposite.high;
  VyrGeoJet jet;
  double reach = 0;
  for (int k = 0; k < other.GetDimension(); ++k) opposite.place[k] = 0.5 * (low[k] + high[k]);
  other.Eval(opposite.place, 2, jet);
  for (int k = 0; k < other.GetDimension(); ++k) reach += 0.5 * (high[k] - low[k]) * jet.d[k].Norm();
  const VyrMathVector way = jet.point - pole->point;
  const double height = way * pole->normal;
  const double shrink[2] = {1 - height * pole->bends[0], 1 - height * pole->bends[1]};
  if (minimaOnly && other.GetDimension() > 0 && FallsAtPole(*pole, shrink, farthest + reach, other, jet)) return true;
  if (other.GetDimension() == 2 && MayRunAlong(*pole, height, jet)) return false;
  const VyrMathVector beside = way - pole->normal * height;
  if (beside.Norm() > 2 * (farthest * (1 + std::abs(height) * pole->curvature) + reach)) return true;
  // Too long a piece, or a place near a centre of curvature, from which every way looks as long.
  constexpr double kLeast = 0.2;
  if (reach > 4 * farthest || !(std::min(shrink[0], shrink[1]) > kLeast || std::max(shrink[0], shrink[1]) < -kLeast)) {
    return false;
  }
  // The foot lies this way from the pole.
  FindBesidePole(surface.tree.GetView(), *pole, beside / (0.5 * (shrink[0] + shrink[1])), surface.place);
  hasPlace = true;
  return true;
}

}  // namespace

bool VyrSettlesAtPole(const VyrSearchSide& a, const VyrSearchSide& b, const VyrPairRange& range, bool minimaOnly,
                      double resolution, VyrGeoPlace& place) {
  const int from = a.GetDimension();
  const Part onA{*a.tree, range.low, range.high, place.a};
  const Part onB{*b.tree, range.low + from, range.high + from, place.b};
  bool hasPlace = false;
  const bool settled = SettleAtPole(onB, onA, minimaOnly, resolution, hasPlace) ||
                       SettleAtPole(onA, onB, minimaOnly, resolution, hasPlace);
  place.distance = hasPlace ? 0 : -1;
  return settled;
}

bool VyrMayBeStationary(VyrPieceTree& a, int i, VyrPieceTree& b, int j) {
  VyrMathPoint lowA, highA, lowB, highB;
  if (!a[i].box.GetExtremities(lowA, highA) || !b[j].box.GetExtremities(lowB, highB)) return true;
  const VyrMathPoint low = VyrMathO + (lowA - highB), high = VyrMathO + (highA - lowB);
  for (int side = 0; side < 2; ++side) {
    VyrPieceTree& tree = side ? b : a;
    for (int k = 0; k < tree.GetView().GetDimension(); ++k) {
      VyrMathPoint lowSlope, highSlope;
      tree.GetSlopes(side ? j : i, k).GetExtremities(lowSlope, highSlope);
      if (!MayBeSquare(low, high, lowSlope, highSlope)) return false;
    }
  }
  return true;
}

bool VyrMayBeParallel(const VyrPiece& a, const VyrPiece& b) {
  const double room = a.turn + b.turn;
  if (!a.smooth || !b.smooth || room >= VyrPIBY2) return true;
  const double angle = (a.middle.d[0] ^ a.middle.d[1]).GetAngleTo(b.middle.d[0] ^ b.middle.d[1]);
  return std::min(angle, VyrPI - angle) <= room;
}

void VyrAddPlace(const VyrGeoView& a, const VyrGeoView& b, const VyrGeoPlace& place, double resolution,
                 std::vector<VyrGeoPlace>& places) {
  for (VyrGeoPlace& other : places) {
    if (other.onA.DistanceTo(place.onA) <= resolution && other.onB.DistanceTo(place.onB) <= resolution &&
        IsOneWay(a, other.a, place.a, place.onA, resolution) && IsOneWay(b, other.b, place.b, place.onB, resolution)) {
      if (place.distance < other.distance) other = place;
      return;
    }
  }
  places.push_back(place);
}
