/*
 * Follows the border of a face both ways from a place on it and gives rays that leave it further
 * on. FindAt looks up the border uses near the place and lets Follow string pieces together until
 * a corner or the full ring. GetRay then turns a length along these pieces into a point and a
 * direction. Pieces are added in walking order, and GetRay needs at least one.
 */
#include "SmoothBorder.h"

#include <algorithm>
#include <cmath>

#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrFace.h"
#include "VyrPCurve.h"

namespace {

constexpr double kSmooth = 1e-4;

// The use that follows in the same loop, or comes before it.
int GetNeighbour(const VyrFaceBorder::Uses& uses, int use, int sense) {
  const int count = static_cast<int>(uses.size());
  const VyrLoop* const loop = uses[use].loop;
  const auto isInLoop = [&](int i) { return i >= 0 && i < count && uses[i].loop == loop; };
  // At the end of a loop the walk jumps to its other end: of uses 3, 4 and 5, the one after 5 is
  // 3. A loop of a single use returns itself.
  if (isInLoop(use + sense)) return use + sense;
  while (isInLoop(use - sense)) use -= sense;
  return use;
}

}  // namespace

std::vector<SmoothBorder> SmoothBorder::FindAt(VyrFace* face, const VyrMathPoint& place, double close) {
  const std::shared_ptr<const VyrFaceBorder> border = VyrFaceBorder::Get(face);
  const VyrFaceBorder::Uses uses = border->GetUses();
  std::vector<SmoothBorder> found;
  for (const int first : border->FindUsesNear({place, place}, close)) {
    const VyrBorderUse use = uses[first];
    if (!use.edge || std::abs(use.side) != 1) continue;
    const VyrCrvParam foot = use.edge->GetCurve()->ConvertParam(VyrFindFootOn(*use.edge, place), use.pcurve);
    const auto isAt = [&](const VyrCrvParam& at) { return use.pcurve->EvalPoint(at).DistanceTo(place) <= close; };
    if (!isAt(foot)) continue;
    for (const int sense : {1, -1}) {
      // The next one begins there, unless one edge is the whole ring.
      if (isAt(sense > 0 ? use.end : use.start) && !isAt(sense > 0 ? use.start : use.end)) continue;
      SmoothBorder way(face, sense);
      way.Follow(uses, first, foot);
      if (way.isRound_) found.push_back(std::move(way));
    }
  }
  return found;
}

void SmoothBorder::Follow(const VyrFaceBorder::Uses& uses, int first, const VyrCrvParam& foot) {
  const VyrBorderUse start = uses[first];
  VyrCrvParam end = sense_ > 0 ? start.end : start.start;
  Add(start, foot, end);
  VyrMathVector arriving = GetDirection(start, end);
  // The size test lets the loop start, as `i` is still the first use. On coming back to that use,
  // the last piece ends at the foot, so a ring is covered once.
  for (int i = first; i != first || pieces_.size() == 1;) {
    i = GetNeighbour(uses, i, sense_);
    const VyrBorderUse next = uses[i];
    if (!next.edge || std::abs(next.side) != 1) break;
    const VyrCrvParam from = sense_ > 0 ? next.start : next.end;
    if (arriving.GetAngleTo(GetDirection(next, from)) > kSmooth) break;
    end = i == first ? foot : sense_ > 0 ? next.end : next.start;
    Add(next, from, end);
    arriving = GetDirection(next, end);
  }
}

// Pieces of length 3 and 2 start at 0 and 3 and make a total of 5.
void SmoothBorder::Add(const VyrBorderUse& use, const VyrCrvParam& from, const VyrCrvParam& to) {
  std::unique_ptr<VyrMassProperties1D> measure(VyrDynCreateMassProperties1D(use.pcurve));
  const double length = std::abs(measure->GetLengthFromParams(from, to));
  pieces_.push_back({use, from, length_, length, std::move(measure)});
  length_ += length;
  isRound_ |= !use.edge->GetCurve()->IsStraight();
}

VyrMathVector SmoothBorder::GetDirection(const VyrBorderUse& use, const VyrCrvParam& at) const {
  VyrMathVector direction = use.pcurve->EvalFirstDerivative(at) * (use.end < use.start ? -sense_ : sense_);
  direction.Normalize();
  return direction;
}

GeodesicFan::Ray SmoothBorder::GetRay(double length) const {
  const Piece* piece = &pieces_[0];
  for (const Piece& next : pieces_) {
    if (next.start <= length) piece = &next;
  }
  // The parameter falls when exactly one holds: the use runs backwards, or the walk goes against
  // the border.
  const bool runsBack = (piece->use.end < piece->use.start) != (sense_ < 0);
  // A length beyond the last piece stays at its end.
  const double way = std::min(length - piece->start, piece->length);
  const VyrCrvParam at = piece->measure->GetParamAtLength(piece->from, runsBack ? -way : way);
  return {face_, piece->use.pcurve->EvalSurParam(at), GetDirection(piece->use, at)};
}
