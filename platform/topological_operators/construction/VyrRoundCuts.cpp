/*
 * Parts a face that goes around a closed surface by drawing lines across it in parameter space.
 * FlattenRegion first fixes the region that the borders enclose, with their seams taken out.
 * CutRound then tries lines at the start and half a period on, and AddLine accepts one if it
 * nowhere runs along a border or an earlier cut. Borders and earlier cuts are split where an
 * accepted line meets them. Its pieces inside the region become cuts, or pairs of seam sides added
 * to the borders.
 */
#include "VyrRoundCuts.h"

#include "VyrGeoFactory.h"
#include "VyrIntersectionPCrvPCrv.h"
#include "VyrPCurve.h"
#include "VyrPLine.h"
#include "VyrSurface.h"
#include "VyrWithReason.h"

// Each border becomes one chain, in the same order, so callers can match chains to borders. A part
// with a sense other than 1 is given from high to low: limits 2 to 5 become a piece from 5 to 2,
// and the chain runs on without a jump.
VyrFlatBorder VyrRoundCuts::Flatten(const VyrSurface* surface, const std::vector<Border>& borders) {
  VyrFlatBorder flat(surface, 1);
  for (const Border& border : borders) {
    std::vector<VyrFlatBorder::Piece> pieces;
    for (const VyrCurvePart& part : border) {
      const double low = part.limits.GetLow().GetParam(), high = part.limits.GetHigh().GetParam();
      const auto* const curve = static_cast<const VyrPCurve*>(part.curve);
      pieces.push_back(part.sense == 1 ? VyrFlatBorder::Piece{curve, low, high}
                                       : VyrFlatBorder::Piece{curve, high, low});
    }
    flat.AddChain(pieces);
  }
  return flat;
}

namespace {

// Borders without their seams, whose two sides run through the same places: what is left are rings.
std::vector<VyrRoundCuts::Border> OpenSeams(const std::vector<VyrRoundCuts::Border>& borders, double tolerance) {
  std::vector<VyrRoundCuts::Border> rings;
  for (const VyrRoundCuts::Border& border : borders) {
    std::vector<VyrMathPoint> middles;
    for (const VyrCurvePart& part : border) {
      VyrCrvParam middle;
      middle.SetParam(0.5, part.limits);
      middles.push_back(part.curve->EvalPoint(middle));
    }
    // The count includes the part itself, so it takes a second part with its middle at the same
    // place to make a seam.
    const auto isSeam = [&](std::size_t i) {
      return std::count_if(middles.begin(), middles.end(),
                           [&](const VyrMathPoint& other) { return other.DistanceTo(middles[i]) <= tolerance; }) > 1;
    };
    // The walk begins just after a seam. Otherwise a ring that runs over the end of the list would
    // come out as two.
    std::size_t first = 0;
    while (first < border.size() && !isSeam(first)) ++first;
    // Without a seam the border is kept as it is.
    if (first == border.size()) {
      rings.push_back(border);
      continue;
    }
    bool goesOn = false;
    // For a cylinder with the parts seam, circle, seam, circle, first is 0. Part 1 opens a ring,
    // part 2 ends it, part 3 opens another, and i = 4 comes back to part 0, a seam. Two rings of
    // one circle each are left.
    for (std::size_t i = 1; i <= border.size(); ++i) {
      const std::size_t at = (first + i) % border.size();
      if (isSeam(at)) {
        goesOn = false;
        continue;
      }
      if (!goesOn) rings.emplace_back();
      rings.back().push_back(border[at]);
      goesOn = true;
    }
  }
  return rings;
}

}  // namespace

VyrFlatBorder VyrRoundCuts::FlattenRegion(const VyrSurface* surface, const std::vector<Border>& borders,
                                          double tolerance) {
  return Flatten(surface, OpenSeams(borders, tolerance));
}

// The region is taken from the borders as they are now. Seams and splits added later don't change
// it, so each later line is judged against the same region.
VyrRoundCuts::VyrRoundCuts(VyrSurface* surface, std::vector<Border>& borders, double tolerance)
    : surface_(surface),
      borders_(borders),
      tolerance_(tolerance),
      region_(FlattenRegion(surface, borders, tolerance)) {}

void VyrRoundCuts::CutRound(int direction, const VyrSurParam& from, bool hasSeam) {
  const double period = surface_->GetPeriod(direction);
  for (const double half : {0.0, 0.5}) {
    // A border that has a seam already parts the face at the start, so just the line half way
    // round is needed.
    if (half == 0 && hasSeam) continue;
    // Shares of the period, tried in this order until a line is accepted. With a period of 360 and
    // half at 0.5 the line is moved on by 180, then 205.2, 154.8, 226.8 and 133.2.
    const double shifts[] = {0, 0.07, -0.07, 0.13, -0.13};
    const bool isCut = std::any_of(std::begin(shifts), std::end(shifts), [&](double shift) {
      const double way = (half + shift) * period;
      return AddLine(direction, Move(from, direction, way), half == 0);
    });
    if (!isCut)
      throw VyrWithReason(VyrTopOpInError(10, "TopOpInInvalidGeometry"),
                          "no line across the closed surface parts the face");
  }
}

// The whole way across the surface.
VyrPLine* VyrRoundCuts::DrawAcross(int direction, const VyrSurParam& from) const {
  // Index of the other parameter: direction 1 gives 1, for v, and direction 2 gives 0, for u.
  // Periods are asked for by 1 or 2, hence the + 1 below.
  const int across = 2 - direction;
  const double period = surface_->GetPeriod(across + 1);
  double low[2], high[2], start[2] = {from.GetU(), from.GetV()};
  surface_->GetMaxLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  // Without a period the line runs between the outermost limits, wherever it was asked to start.
  // With one it goes once around from the given place.
  if (period <= 0) start[across] = low[across];
  double end[2] = {start[0], start[1]};
  end[across] = period > 0 ? start[across] + period : high[across];
  return surface_->GetFactory()->CreatePLine(surface_, {start[0], start[1], surface_}, {end[0], end[1], surface_});
}

// False when the line runs along what is there already.
bool VyrRoundCuts::AddLine(int direction, const VyrSurParam& from, bool isSeam) {
  VyrPLine* const line = DrawAcross(direction, from);
  // The splitting is done on copies, because a line may turn out to be useless after some borders
  // have been split for it.
  std::vector<Border> borders = borders_;
  Border lines = lines_;
  std::vector<double> stops;
  const auto cross = [&](Border& border) { return Cross(line, border, stops); };
  // Earlier cuts are split as well, so that two cuts that cross meet at ends of their pieces.
  const bool isFree = std::all_of(borders.begin(), borders.end(), cross) && cross(lines);
  if (isFree) {
    borders_ = std::move(borders);
    lines_ = std::move(lines);
    AddPieces(*line, direction, isSeam, std::move(stops));
  }
  // The long line served to find the stops and places. The pieces are curves of their own, so it
  // goes whether it was accepted or not, but not before AddPieces has read it.
  surface_->GetFactory()->Remove(line, 0);
  return isFree;
}

// What lies inside the region between the stops.
void VyrRoundCuts::AddPieces(const VyrPLine& line, int direction, bool isSeam, std::vector<double> stops) {
  const double length = line.GetLimits().GetHigh().GetParam();
  const auto place = [&](double t) { return line.EvalSurParam({t, &line}); };
  // An end of the line is closed off by a border that meets it there, by the surface going round
  // in the other direction, or by a pole.
  const auto isBounded = [&](double end) {
    const bool isStop =
        std::any_of(stops.begin(), stops.end(), [&](double t) { return std::abs(t - end) <= tolerance_; });
    return isStop || surface_->GetPeriod(3 - direction) > 0 || IsPole(direction, place(end));
  };
  // This must be asked before 0 and length join the stops, or both ends would look as if a border
  // met them.
  const bool isStartBounded = isBounded(0), isEndBounded = isBounded(length);
  stops.insert(stops.end(), {0, length});
  std::sort(stops.begin(), stops.end());
  double start = 0;
  for (const double end : stops) {
    // Stops that fall together give no piece, and start stays at the first of them. With a
    // tolerance of 0.001 and a line of length 5, stops at 2 and 2.0005 give the pieces 0 to 2 and
    // 2 to 5.
    if (end - start <= tolerance_) continue;
    const VyrSurParam middle = place((start + end) / 2);
    // No border crosses between two neighbouring stops, so the middle speaks for the whole piece.
    if (region_.IsInside({middle.GetU(), middle.GetV()})) {
      // A piece inside the region that reaches an end with nothing to close it shows that the
      // border leaves the face open there.
      if ((start == 0 && !isStartBounded) || (end == length && !isEndBounded)) {
        throw VyrTopOpInError("TopOpInOpenBorder");
      }
      const VyrCurvePart piece = Draw(place(start), place(end));
      // At a seam the same place bounds the face from both sides, so the piece is drawn a second
      // time one period further on.
      if (isSeam) {
        const double period = surface_->GetPeriod(direction);
        AddSeam(direction, piece, Draw(Move(place(start), direction, period), Move(place(end), direction, period)));
      } else {
        lines_.push_back(piece);
      }
    }
    start = end;
  }
}

VyrCurvePart VyrRoundCuts::Draw(const VyrSurParam& from, const VyrSurParam& to) const {
  VyrPLine* const line = surface_->GetFactory()->CreatePLine(surface_, from, to);
  return {line, line->GetLimits()};
}

// The region begins at the low side and ends at the high one. It lies to the left of what runs up u at the low side,
// and of what runs up v at the high one.
void VyrRoundCuts::AddSeam(int direction, VyrCurvePart low, VyrCurvePart high) {
  (direction == 1 ? low : high).sense = -1;
  borders_.push_back({low, high});
}

// Half a turn on is the same point.
bool VyrRoundCuts::IsPole(int direction, const VyrSurParam& at) const {
  return surface_->GetDistance(at, Move(at, direction, surface_->GetPeriod(direction) / 2)) <= tolerance_;
}

// The result is not brought back into the period: 300 moved by 180 stays 480. Otherwise the two
// sides of a seam would fall together in parameter space.
VyrSurParam VyrRoundCuts::Move(const VyrSurParam& at, int direction, double way) const {
  return direction == 1 ? VyrSurParam(at.GetU() + way, at.GetV(), surface_)
                        : VyrSurParam(at.GetU(), at.GetV() + way, surface_);
}

// Splits the parts where they meet the line, and notes these places on it.
bool VyrRoundCuts::Cross(VyrPCurve* line, Border& parts, std::vector<double>& stops) const {
  Border split;
  for (const VyrCurvePart& part : parts) {
    const std::unique_ptr<VyrIntersectionPCrvPCrv> crossing(VyrCreateIntersection(
        surface_->GetFactory(), nullptr, line, line->GetLimits(), static_cast<VyrPCurve*>(part.curve), part.limits));
    crossing->SetTolerance(tolerance_);
    crossing->Run();
    // A common stretch makes the line useless. The parts are left as they were, and AddLine drops
    // the stops noted so far.
    if (crossing->GetNumberOfCurves() > 0) return false;
    std::vector<VyrCrvParam> places;
    crossing->BeginningPoint();
    while (crossing->NextPoint()) {
      // Parameter 1 belongs to the line and 2 to the part, in the order in which they were given
      // to the intersection.
      stops.push_back(crossing->GetCurveParam(1).GetParam());
      places.push_back(crossing->GetCurveParam(2));
    }
    std::sort(places.begin(), places.end());
    std::vector<VyrCurvePart> pieces;
    VyrCrvParam start = part.limits.GetLow();
    const auto isNear = [&](const VyrCrvParam& a, const VyrCrvParam& b) {
      return part.curve->EvalPoint(a).DistanceTo(part.curve->EvalPoint(b)) <= tolerance_;
    };
    for (const VyrCrvParam& at : places) {
      // A crossing at an end of the part, or close to the one before, would leave a piece of no
      // length. It still counts as a stop on the line.
      if (isNear(start, at) || isNear(at, part.limits.GetHigh())) continue;
      pieces.push_back({part.curve, {start, at}, part.sense});
      start = at;
    }
    pieces.push_back({part.curve, {start, part.limits.GetHigh()}, part.sense});
    // The pieces are made from low to high, but the border may run the other way. Limits 0 to 10
    // cut at 4 with sense -1 must give 4 to 10 first and then 0 to 4.
    if (part.sense != 1) std::reverse(pieces.begin(), pieces.end());
    split.insert(split.end(), pieces.begin(), pieces.end());
  }
  parts = split;
  return true;
}
