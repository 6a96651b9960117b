/*
 * Replaces what a wire does in or beside the gaps between the faces of a shell by straight edges
 * on those faces, and tidies up wires that repeat or overlap each other there. A wire is read into
 * steps, each an edge with its sense and mark; Cross sorts these out, and SetSteps writes them
 * back, joined by Connect with either a bridge or one shared vertex. Bridge alone creates edges,
 * on the face that FindFaceUnder reads from an edge's lying links. Places are compared by
 * resolution_, ways by longestWay_, both set in the constructor. Marks are cell positions counted
 * from 1, so code that adds or removes cells must keep them in step.
 */
#include "GapBridges.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrContactNodes.h"
#include "VyrCurveFoot.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFaceLocator.h"
#include "VyrGeoFactory.h"
#include "VyrKroJournalList.h"
#include "VyrLyingLinks.h"
#include "VyrMacroPoint.h"
#include "VyrNearestTurn.h"
#include "VyrPCurve.h"
#include "VyrPLine.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrShellGaps.h"
#include "VyrSurface.h"
#include "VyrVertex.h"
#include "VyrWire.h"

namespace {

// About 8 degrees: directions that differ by less count as straight on.
constexpr double kStraight = 0.99;  // cosine

}  // namespace

// The resolution has to be declared before longestWay_, whose initialiser reads it.
GapBridges::GapBridges(VyrGeoFactory* factory, VyrBody* shell, VyrKroJournalList* journal)
    : factory_(factory),
      shell_(shell),
      journal_(journal),
      resolution_(factory->GetResolution()),
      longestWay_(resolution_),
      faces_(VyrFaceTree::Get(VyrCellsOf<VyrFace>(shell))) {
  // The widest gap is asked for only when the object is usable; otherwise the longest way stays at
  // the resolution.
  if (*this) longestWay_ = kVyrLongestWayAcross * (faces_->GetWidestGap() + resolution_);
}

// Start and end are meant along the wire, not along the edge: with sense -1 the start of the step
// is the end vertex of the edge.
GapBridges::End GapBridges::GetEnd(const Step& step, bool atStart) {
  VyrPointOnEdgeCurve *start = nullptr, *end = nullptr;
  step.edge->GetEndPoints(start, end);
  return atStart == (step.sense > 0) ? End{step.edge->GetStartVertex(), start->GetMathPoint()}
                                     : End{step.edge->GetEndVertex(), end->GetMathPoint()};
}

// The marks are positions in the wire, counted from 1. Once in the steps they travel with their
// edge, so steps can be dropped, turned round or added without renumbering.
std::vector<GapBridges::Step> GapBridges::GetSteps(const VyrWire* wire, const VyrRawCollint& marked) {
  std::vector<Step> steps;
  for (int i = 1; i <= wire->GetNbCells(); ++i) {
    Step& step = steps.emplace_back();
    step.edge = static_cast<VyrEdge*>(wire->GetCell(i, &step.sense));
    step.isMarked = marked.Locate(i) != 0;
  }
  return steps;
}

void GapBridges::SetSteps(VyrBody* body, VyrWire* wire, VyrRawCollint& marked, const std::vector<Step>& steps,
                          bool isRing) const {
  std::vector<Step> whole;
  // Where the surfaces end in the gap one bridge leads up to it, and another one on from there.
  const auto connect = [&](const Step before, const Step after) {
    // The two steps are copies because whole grows in here, and growing may move the steps that
    // the caller passed from it. Connect gives null when no bridge is needed and has then already
    // seen to a common vertex.
    const Step bridge{Connect(body, before, after), 1, false};
    if (!bridge.edge) return;
    if (VyrEdge* const upTo = Connect(body, before, bridge)) whole.push_back({upTo, 1, false});
    whole.push_back(bridge);
    if (VyrEdge* const onwards = Connect(body, bridge, after)) whole.push_back({onwards, 1, false});
  };
  for (const Step& step : steps) {
    if (!whole.empty()) connect(whole.back(), step);
    whole.push_back(step);
  }
  // In a ring the last step also has to meet the first, so a ring needs at least one step.
  if (isRing) connect(whole.back(), whole.front());
  // The wire is emptied only after all bridges are made. Marks are then numbered afresh, as
  // bridges shift the cells: a marked second step behind a new bridge becomes cell 3. Bridges
  // themselves are never marked.
  wire->RemoveAllCells();
  marked.RemoveAll();
  for (const Step& step : whole) {
    wire->AddCell(step.edge, step.sense);
    if (step.isMarked) marked.Append(wire->GetNbCells());
  }
}

// A gap no wider than the resolution counts as none. Whatever exceeds it lets BridgeBetween accept
// a longer jump beside this step.
double GapBridges::GetGapAlong(const Step& step) const {
  const double gap = step.edge->GetCurve()->GetGap();
  return gap > resolution_ ? gap : 0;
}

bool GapBridges::IsAcross(const VyrMathPoint& from, const VyrMathPoint& to, bool isFlat) const {
  return VyrIsAcrossGaps(*faces_, from, to, isFlat);
}

// Points the way the wire runs: for a reversed step the other end of the edge is taken and the
// vector turned round.
VyrMathVector GapBridges::GetTangent(const Step& step, bool atStart) {
  VyrCrvParam start, end;
  step.edge->GetEndParams(start, end);
  VyrMathVector tangent;
  step.edge->GetTangent(atStart == (step.sense > 0) ? start : end, tangent);
  return tangent * step.sense;
}

// Where a wire that goes on straight from a step comes past a place beside it; the place itself when that is no longer
// in the gap.
VyrMathPoint GapBridges::GoOn(const Step& step, bool atStart, const VyrMathPoint& beside) const {
  const VyrMathVector tangent = GetTangent(step, atStart);
  const VyrMathPoint from = GetEnd(step, atStart).point;
  const VyrMathVector way = beside - from;
  // Where the straight line meets the plane through the place beside, square to the way there.
  // With tangent (1, 0) and way (4, 2) the share is 20 / 4 = 5, and from (5, 0) to (4, 2) is
  // indeed square to the way.
  const double share = way.SquareNorm() / (way * tangent);
  const VyrMathPoint place = from + tangent * share;
  // A way square to the tangent, or of no length, makes the share infinite or not a number; the
  // test for that comes first, so such a place is never looked up.
  return std::isfinite(share) && IsAcross(from, place) ? place : beside;
}

// True for a step that runs parallel to both neighbours, to about half a degree, while the wire
// goes on more than a resolution beside its former line. KeepStraight hands the point back
// unchanged in that case, which is what the last comparison looks for.
bool GapBridges::IsSideStep(const Step& before, const Step& step, const Step& after) const {
  constexpr double kEven = 0.99995;  // cosine
  const VyrMathVector comes = GetTangent(before, false), leaves = GetTangent(after, true);
  const VyrFace* const face = FindFaceUnder(*step.edge);
  if (!face || std::min(comes * GetTangent(step, true), GetTangent(step, false) * leaves) < kEven) return false;
  const VyrMathPoint from = BringOver(face, GetEnd(before, false).point), to = GetEnd(after, true).point;
  return KeepStraight(face, from, comes, to) == to;
}

// Decides for Cross whether a step between two others can be left out. What runs along a gap is
// refused, as Cross treats that itself, and so is a deliberate step aside.
bool GapBridges::LiesBeside(const Step& before, const Step& step, const Step& after) const {
  if (RunsAlongGap(step)) return false;
  if (IsSideStep(before, step, after)) return false;
  // A corner of a third face that it passes over is no gap.
  const VyrFace* const own = FindFaceUnder(*step.edge);
  if (own && own != FindFaceUnder(*before.edge) && own != FindFaceUnder(*after.edge)) return false;
  const VyrMathPoint from = GetEnd(before, false).point, to = GetEnd(after, true).point;
  const VyrMathPoint start = GetEnd(step, true).point, end = GetEnd(step, false).point;
  const bool isInGap = IsAcross(start, end) && IsAcross(from, to);
  // When the step or the way past it is not wholly in a gap, at least one end of the step must be
  // in one.
  if (!isInGap && !(IsAcross(start, start) || IsAcross(end, end))) return false;
  const VyrMathVector way = to - from;
  const double length = way.Norm(), aside = ((start - from) ^ way).Norm() / length;
  // In a bend it belongs there.
  const double bend = (GetTangent(before, false) ^ GetTangent(after, true)).Norm() * length;
  // Outside a gap the way must be short and the step must stand off from it by at least what the
  // turn explains. With a way of 2 and a turn of sine 0.1 that is 0.2, less a tenth of the
  // resolution.
  if (!isInGap && (length > longestWay_ || aside + 0.1 * resolution_ < bend)) return false;
  return GoesStraightOn(FindFaceUnder(*step.edge), before, after);
}

// Seen on the face, whatever its height.
bool GapBridges::GoesStraightOn(const VyrFace* face, const Step& before, const Step& after) const {
  // Only the end points are brought onto the face; the tangents are used as they are. Without a
  // face the answer is no.
  return face && GoesStraight(BringOver(face, GetEnd(before, false).point), GetTangent(before, false),
                              BringOver(face, GetEnd(after, true).point), GetTangent(after, true));
}

// What runs along a gap between two faces, or before the first or after the last one, gives way to the straight way.
void GapBridges::Cross(VyrBody* body, VyrWire* wire, VyrRawCollint& marked, bool isRing) const {
  std::vector<Step> steps = GetSteps(wire, marked);
  // Beside a gap the wire may have gone back a little, and come on the same way again.
  const auto repeated = std::ranges::unique(steps, [this](const Step& a, const Step& b) { return AreOnePlace(a, b); });
  // Only neighbouring repeats go, and the first of them stays.
  steps.erase(repeated.begin(), repeated.end());
  // A longer jump that no gap explains misses a piece.
  for (std::size_t i = 1; i < steps.size(); ++i) {
    const VyrMathPoint from = GetEnd(steps[i - 1], false).point, to = GetEnd(steps[i], true).point;
    // Thrown before the wire is touched, so it is still as it was when the caller gets the error.
    if (from.DistanceTo(to) > 2 * longestWay_ && !IsAcross(from, to, true))
      throw VyrTopOpInError("TopOpInParallelInvalidSol_ERR_6308");
  }
  // A ring is turned so that it begins on a face. A run along a gap can then no longer lie across
  // the seam, where the loop would see it as two pieces.
  const auto onFace = std::ranges::find_if(steps, [this](const Step& step) { return !RunsAlongGap(step); });
  if (isRing && onFace != steps.end()) std::rotate(steps.begin(), onFace, steps.end());
  std::vector<Step> kept;
  for (std::size_t i = 0; i < steps.size(); ++i) {
    // Compared with the last step kept, not with the one just before, so several steps in a row
    // can go. The first and the last step are never dropped here.
    if (!kept.empty() && i + 1 < steps.size() && LiesBeside(kept.back(), steps[i], steps[i + 1])) continue;
    std::size_t next = i;
    while (next < steps.size() && RunsAlongGap(steps[next])) ++next;
    const bool hasBefore = !kept.empty(), hasAfter = next < steps.size();
    // A wire that runs along gaps from end to end has nothing to cross to and keeps its steps.
    if (next > i && (hasBefore || hasAfter)) {
      End from = hasBefore ? GetEnd(kept.back(), false) : GetEnd(steps[i], true);
      End to = hasAfter ? GetEnd(steps[next], true)
               : isRing ? GetEnd(steps.front(), true)
                        : GetEnd(steps[next - 1], false);
      if (IsAcross(from.point, to.point)) {
        // At an open end there is no face to reach, so the wire is led straight on from the step
        // that it does have.
        if (!hasBefore) from.point = GoOn(steps[next], true, from.point);
        if (!hasAfter && !isRing) to.point = GoOn(kept.back(), false, to.point);
        // A bridge is made here only for an open end. Between two kept steps, or round the seam of
        // a ring, Connect makes it when SetSteps writes the wire.
        VyrEdge* const bridge =
            hasBefore && (hasAfter || isRing) ? nullptr : Bridge(body, from, to, hasAfter ? steps[next] : kept.back());
        if (bridge) kept.push_back({bridge, 1, false});
        if (!hasAfter) break;
        // Goes to the step after the run, which is then kept below. For a face step, two along the
        // gap and another face step, i goes from 1 to 3. If the ends are not across a gap, only
        // the present step is kept and the rest of the run is tried again.
        i = next;
      }
    }
    kept.push_back(steps[i]);
  }
  SetSteps(body, wire, marked, kept, isRing);
}

VyrMathPoint GapBridges::GetEndPoint(const VyrWire* wire, bool atStart) {
  Step step;
  step.edge = static_cast<VyrEdge*>(wire->GetCell(atStart ? 1 : wire->GetNbCells(), &step.sense));
  return GetEnd(step, atStart).point;
}

bool GapBridges::IsInGap(const VyrWire* wire) const {
  double length = 0;
  for (const Step& step : GetSteps(wire, {})) length += step.edge->GetLength();
  // The length rules out a wire whose ends are near each other but which makes a detour on a face
  // between them.
  return length <= longestWay_ && IsAcross(GetEndPoint(wire, true), GetEndPoint(wire, false));
}

double GapBridges::GetWayTo(const VyrWire* from, const VyrWire* to, bool mayTouch) const {
  const VyrMathPoint end = GetEndPoint(from, false), start = GetEndPoint(to, true);
  // Touching ends are accepted before the directions are looked at, so here the wires may meet at
  // any angle. The result is 0 for touching, otherwise the length of the way, or -1 when the
  // second wire is no continuation.
  if (mayTouch && end.DistanceTo(start) <= resolution_) return 0;
  const VyrMathVector before = from->GetTangentAtEnd(from->GetNbCells(), -1), after = to->GetTangentAtEnd(1, 1);
  if (before * after <= 0) return -1;
  const double way = end.DistanceTo(start);
  const bool isStraight = GoesStraight(end, before, start, after);
  // Beside a gap the parallel of a short edge may be missing.
  const bool isBesideGap = isStraight && way <= 2 * longestWay_ && (IsAcross(end, end) || IsAcross(start, start));
  return isBesideGap || IsAcross(end, start, isStraight) ? way : -1;
}

// Then it may dip into a gap at a flat angle.
bool GapBridges::GoesStraight(const VyrMathPoint& from, const VyrMathVector& before, const VyrMathPoint& to,
                              const VyrMathVector& after) {
  // Both tangents must be of unit length. From (0, 0) to (10, 1) along (1, 0) gives 10 against
  // 0.99 * 10.05 and passes; to (10, 2) the way is 10.2 long and it fails. Two equal points are
  // not straight, as 0 is not more than 0.
  const VyrMathVector way = to - from;
  return std::min(way * before, way * after) > kStraight * way.Norm();
}

// True when two steps on the same curve overlap, so that one edge from the start of the first to
// the end of the second replaces both: 2 to 6 and 1 to 5 give 2 to 5.
bool GapBridges::IsDip(const Step& comes, const Step& leaves) const {
  if (comes.edge->GetCurve() != leaves.edge->GetCurve()) return false;
  const auto getParams = [](const Step& step) {
    VyrCrvParam start, end;
    step.edge->GetEndParams(start, end);
    return step.sense > 0 ? std::pair(start.GetParam(), end.GetParam()) : std::pair(end.GetParam(), start.GetParam());
  };
  const auto [in, beyond] = getParams(comes);
  const auto [before, out] = getParams(leaves);
  // The product is not negative as long as the place lies between the two, whichever of them is
  // larger, so steps against the curve need no case of their own.
  const auto isBetween = [](double at, double from, double to) { return (at - from) * (to - at) >= 0; };
  return in != out && isBetween(out, in, beyond) && isBetween(in, before, out);
}

bool GapBridges::AreOnePlace(const Step& one, const Step& other) const {
  // The middle tells apart two edges with the same ends, such as the two halves of a circle. The
  // order follows the wire, so the same edge run the other way is a different place unless its
  // ends coincide.
  const auto getPlaces = [](const Step& step) {
    VyrCrvParam middle;
    middle.SetParam(0.5, step.edge->GetLimits());
    return std::array{GetEnd(step, true).point, step.edge->GetCurve()->EvalPoint(middle), GetEnd(step, false).point};
  };
  return std::ranges::equal(getPlaces(one), getPlaces(other), [this](const VyrMathPoint& a, const VyrMathPoint& b) {
    return a.DistanceTo(b) <= resolution_;
  });
}

// Takes steps off the end of an open wire as long as a later open wire has them too. The last wire
// is left alone, since nothing comes after it, and every wire keeps at least one cell.
void GapBridges::DropRepeated(VyrBody* body, std::vector<VyrRawCollint>& marked) const {
  for (int i = 1; i < body->GetNbDomains(); ++i) {
    auto* const wire = VyrAs<VyrWire>(body->GetDomain(i));
    if (!wire || wire->IsClosed()) continue;
    std::vector<Step> later;
    for (int k = i + 1; k <= body->GetNbDomains(); ++k) {
      const auto* const next = VyrAs<VyrWire>(body->GetDomain(k));
      if (next && !next->IsClosed()) std::ranges::copy(GetSteps(next, {}), std::back_inserter(later));
    }
    const auto isRepeated = [&](const Step& last) {
      return std::ranges::any_of(later, [&](const Step& step) { return AreOnePlace(step, last); });
    };
    while (wire->GetNbCells() > 1 && isRepeated(GetSteps(wire, {}).back())) {
      // The mark has to go first, while the number of cells is still the position of the last one.
      // The other marks stay right because nothing before it moves.
      marked[i - 1].RemoveValue(wire->GetNbCells());
      wire->RemoveCell(wire->GetNbCells());
    }
  }
}

// True when every step of an open wire is also found in one other wire with at least as many
// cells, in whatever order. The other wire may be closed.
bool GapBridges::IsRepeated(const VyrBody* body, int number) const {
  const auto* const own = VyrAs<VyrWire>(body->GetDomain(number));
  if (!own || own->IsClosed()) return false;
  const std::vector<Step> steps = GetSteps(own, {});
  for (int i = 1; i <= body->GetNbDomains(); ++i) {
    const auto* const wire = VyrAs<VyrWire>(body->GetDomain(i));
    const int more = wire ? wire->GetNbCells() - own->GetNbCells() : -1;
    // Of two equal ones the first stays.
    if (i == number || more < 0 || (more == 0 && i > number)) continue;
    const std::vector<Step> others = GetSteps(wire, {});
    const auto isThere = [&](const Step& step) {
      return std::ranges::any_of(others, [&](const Step& other) { return AreOnePlace(step, other); });
    };
    if (std::ranges::all_of(steps, isThere)) return true;
  }
  return false;
}

// Where one wire ends and another begins on the same curve in a gap, the last edge of the first is
// shortened to where the second leaves, and the second loses its own first edge.
void GapBridges::MeetInGaps(VyrBody* body, std::vector<VyrRawCollint>& marked) const {
  struct Run {
    VyrWire* wire;
    Step step;
    VyrRawCollint* marked;
  };
  std::vector<Run> coming, leaving;
  for (int i = 1; i <= body->GetNbDomains(); ++i) {
    auto* const wire = VyrAs<VyrWire>(body->GetDomain(i));
    // With at least two cells, a wire that gives up its first one is not left empty.
    if (!wire || wire->IsClosed() || wire->GetNbCells() < 2) continue;
    const std::vector<Step> steps = GetSteps(wire, {});
    if (RunsAlongGap(steps.back())) coming.push_back({wire, steps.back(), &marked[i - 1]});
    if (RunsAlongGap(steps.front())) leaving.push_back({wire, steps.front(), &marked[i - 1]});
  }
  for (const Run& last : coming) {
    const auto first = std::ranges::find_if(leaving, [&](const Run& run) { return IsDip(last.step, run.step); });
    if (first == leaving.end()) continue;
    VyrPointOnEdgeCurve *start = nullptr, *end = nullptr;
    first->step.edge->GetEndPoints(start, end);
    // The side that the edge turns to the end of the wire: -1 for the end of the edge, 1 for its
    // start when the step is reversed.
    const short side = last.step.sense > 0 ? -1 : 1;
    VyrVertex* const beyond = last.wire->GetVertex(last.wire->GetNbCells());
    last.step.edge->AddBoundingCell(first->wire->GetVertex(1), side, first->step.sense > 0 ? end : start);
    // Asked after the edge has its new end, since until then the edge itself still used the old
    // vertex.
    if (!beyond->IsUsed()) factory_->GiveUp(beyond);
    // The first cell goes only after its vertex and point have been handed to the other wire. Its
    // own mark is dropped before the rest move down: 1, 2, 4 become 1, 3.
    first->wire->RemoveCell(1);
    first->marked->RemoveValue(1);
    for (int& position : *first->marked) --position;
    // Each beginning can meet one end only.
    leaving.erase(first);
  }
}

void GapBridges::Join(VyrWire* wire, VyrRawCollint& marked, VyrWire* next, const VyrRawCollint& markedNext) {
  // Counted before the cells are added, as it is the offset for the marks: behind 3 cells, mark 2
  // of the next wire becomes 5. The next wire is left empty for the caller to deal with, and the
  // vertices at the joint are not merged here.
  const int count = wire->GetNbCells();
  for (const Step& step : GetSteps(next, {})) wire->AddCell(step.edge, step.sense);
  for (const int position : markedNext) marked.Append(count + position);
  next->RemoveAllCells();
}

void GapBridges::Extend(VyrBody* body, VyrWire* wire, bool atStart, const VyrMathPoint& to) const {
  const std::vector<Step> steps = GetSteps(wire, {});
  const Step& last = atStart ? steps.front() : steps.back();
  const End end = GetEnd(last, atStart);
  // Nothing to do when the end is already there, or when only a gap lies between, which bridging
  // takes care of.
  if (end.point.DistanceTo(to) <= resolution_ || IsAcross(end.point, to)) return;
  VyrVertex* const vertex = body->CreateVertex(factory_->CreateMacroPoint());
  VyrCarryLinksToCopy(end.vertex, vertex, false);
  const End beyond{vertex, to};
  // The new vertex is put first or last so that the edge runs the way of the wire; that is why it
  // is added with sense 1.
  VyrEdge* const extension = atStart ? Bridge(body, beyond, end, last) : Bridge(body, end, beyond, last);
  // Bridge may find no place for the edge, and the vertex made for it must not stay behind in the
  // body.
  if (!extension) return factory_->Remove(vertex);
  // An edge added at the front moves all cells up by one, so marks held by the caller have to be
  // shifted as well.
  wire->AddCell(extension, 1, atStart ? 1 : 0);
}

void GapBridges::LeadOn(VyrBody* body, VyrWire* wire, const VyrWire* next) const {
  const VyrMathPoint end = GetEndPoint(wire, false), start = GetEndPoint(next, true);
  const VyrMathVector before = wire->GetTangentAtEnd(wire->GetNbCells(), -1), after = next->GetTangentAtEnd(1, 1);
  if (GoesStraight(end, before, start, after)) Extend(body, wire, false, start);
}

// A vertex in a gap may have points on both sides of it, also on edges that the wire has left out.
void GapBridges::SetOwnVertex(VyrBody* body, VyrEdge* bridge, bool atStart, const Step& beside) const {
  // Gives the joint between bridge and neighbour a vertex that only these two share. The links of
  // the former vertex are copied over before it may be given up.
  VyrVertex* const former = atStart ? bridge->GetStartVertex() : bridge->GetEndVertex();
  VyrVertex* const own = body->CreateVertex(factory_->CreateMacroPoint());
  VyrCarryLinksToCopy(former, own, false);
  const short side = atStart ? 1 : -1;
  bridge->SetVertex(own, side);
  // The neighbour is touched at the end facing the bridge: before a bridge, side is 1 and a
  // forward step gets -1, its end, while a reversed one gets 1, its start.
  beside.edge->SetVertex(own, static_cast<short>(-side * beside.sense));
  if (!former->IsUsed()) factory_->GiveUp(former);
}

VyrEdge* GapBridges::Connect(VyrBody* body, const Step& before, const Step& after) const {
  // Null does not mean that nothing was done: without a bridge the second step is given the end
  // vertex of the first, so that the wire stays connected.
  VyrEdge* const bridge = BridgeBetween(body, before, after);
  if (bridge) {
    SetOwnVertex(body, bridge, true, before);
    SetOwnVertex(body, bridge, false, after);
    return bridge;
  }
  const End from = GetEnd(before, false), to = GetEnd(after, true);
  if (from.vertex == to.vertex) return nullptr;
  after.edge->SetVertex(from.vertex, after.sense);
  if (!to.vertex->IsUsed()) factory_->GiveUp(to.vertex);
  return nullptr;
}

VyrEdge* GapBridges::BridgeBetween(VyrBody* body, const Step& before, const Step& after) const {
  const End from = GetEnd(before, false), to = GetEnd(after, true);
  // What runs along the edge has passed the gap; from beside its end the next one begins.
  const double passed = std::max(GetGapAlong(before), GetGapAlong(after)), way = from.point.DistanceTo(to.point);
  // With a resolution of 0.01 and a gap of 0.05 along one step, a way of up to 0.06 needs no
  // bridge.
  if (way <= resolution_ + passed) return nullptr;
  const VyrFace *const own = FindFaceUnder(*before.edge), *const next = FindFaceUnder(*after.edge);
  const bool isStraight = GoesStraight(from.point, GetTangent(before, false), to.point, GetTangent(after, true)) ||
                          GoesStraightOn(own, before, after) || GoesStraightOn(next, before, after);
  // Beside the gap of its guide it breaks off on a face. A step aside stays as it is.
  const bool breaksOff = isStraight && way <= 2 * longestWay_;
  if (!breaksOff && !IsAcross(from.point, to.point, isStraight || from.vertex == to.vertex)) return nullptr;
  // On the face that reaches there, else on the same one whichever way the wire runs: another one may cross it there.
  const VyrMathPoint middle = from.point + (to.point - from.point) * 0.5;
  const bool isOverOwn = own && ReachesUnder(own, middle), isOverNext = next && ReachesUnder(next, middle);
  // If just one face reaches the middle, it carries the bridge. Otherwise the lower tag decides:
  // between faces 4 and 7 it is face 4 in either direction of the wire.
  const bool isOnNext = isOverOwn != isOverNext ? isOverNext : own && next && next->GetTag() < own->GetTag();
  // What goes on beside has no corner: one vertex stands for a step no wider than a gap.
  const VyrMathVector comes = GetTangent(before, false), leaves = GetTangent(after, true);
  const auto bridgeOn = [&](const Step& beside) -> VyrEdge* {
    const VyrFace* const face = FindFaceUnder(*beside.edge);
    const VyrMathVector on = face ? BringOver(face, to.point) - BringOver(face, from.point) : VyrMathVector();
    // Aside means more than 60 degrees off the direction of the wire, while the wire itself goes
    // on nearly straight.
    const bool isAside = std::abs(on * comes) < 0.5 * on.Norm() && comes * leaves > kStraight;
    // As longestWay_ is the same factor times the widest gap plus the resolution, this compares
    // the step with that sum. Null makes Connect use one vertex.
    if (isAside && on.Norm() * kVyrLongestWayAcross <= longestWay_) return nullptr;
    // What lies on the other face is left to that.
    End start{from.vertex, face == own ? from.point : FindEntry(own, to.point, from.point)};
    // The bridge stops where the face of the other step begins. SetSteps then connects the
    // remaining piece on that face by a second bridge.
    End end{to.vertex, face == next ? to.point : FindEntry(next, from.point, to.point)};
    // The end on the bridge's own step is fixed, and the far one is moved onto the straight line
    // from it if it is near enough.
    if (&beside == &before) {
      end.point = KeepStraight(face, start.point, comes, end.point);
    } else {
      start.point = KeepStraight(face, end.point, leaves, start.point);
    }
    return Bridge(body, start, end, beside);
  };
  VyrEdge* const bridge = bridgeOn(isOnNext ? after : before);
  // The other face is tried when the first has no surface under both ends or gives too short an
  // edge.
  return bridge ? bridge : bridgeOn(isOnNext ? before : after);
}

// What runs wholly in a gap lies on the joined edge, and on the surface of one of the faces beside.
VyrFace* GapBridges::FindFaceUnder(VyrEdge& edge) const {
  // The links are gone through in order and the first one that leads to a face decides. For a
  // joined edge that is a face it bounds in the shell, on whose surface the curve of the edge has
  // an image.
  for (int i = 1; edge.HasLyingLinks(); ++i) {
    const VyrLyingLink* const link = edge.GetLyingLinks().GetLink(i);
    if (!link) break;
    if (auto* const face = VyrAs<VyrFace>(link->support)) return face;
    const auto* const joined = VyrAs<VyrEdge>(link->support);
    VyrListPtrVyrCell faces;
    if (joined) joined->GetBoundedCells(shell_, faces);
    for (VyrCell* const cell : faces) {
      auto* const face = VyrAs<VyrFace>(cell);
      if (face && edge.GetCurve()->GetPCurve(face->GetSurface())) return face;
    }
  }
  return nullptr;
}

// To the nearest place on the surface of the face. Where the faces of a joined edge end at different heights, what lies
// beyond it would slip along the edge on the way: it stays beside the place to which the edge ties it.
VyrMathPoint GapBridges::BringOver(const VyrFace* face, const VyrMathPoint& point) const {
  VyrSurParam at;
  // A point that has no parameter on the surface comes back unchanged, so callers that need one
  // must ask the surface again.
  if (!face->GetSurface()->GetParam(point, at)) return point;
  const VyrMathPoint foot = face->GetSurface()->EvalPoint(at);
  if (foot.DistanceTo(point) <= resolution_) return foot;
  for (const VyrEdge* const edge : VyrFindGapsBeside(face, point)) {
    const VyrEdgeCurve* const curve = edge->GetCurve();
    VyrPCurve* const own = curve->GetPCurve(face->GetSurface());
    VyrListPtrVyrCell faces;
    edge->GetBoundedCells(shell_, faces);
    for (VyrCell* const other : faces) {
      VyrPCurve* const far = curve->GetPCurve(static_cast<VyrFace*>(other)->GetSurface());
      if (other == face || !own || !far) continue;
      // The place on the far side nearest to the point is carried over by the common edge curve to
      // the place on this face that belongs to it.
      const VyrCrvLimits limits = curve->ConvertLimits(edge->GetLimits(), far);
      const VyrCrvParam beside(VyrFindNearest(*far, point, limits), far);
      const VyrCrvParam tied = curve->ConvertParam(beside, own);
      VyrMathVector along = own->EvalFirstDerivative(tied);
      along.Normalize();
      // How much the offset from the edge has changed on the way over. Only its part along the
      // edge is taken back: an offset of 0.3 along it that was 0.1 before moves the foot by 0.2.
      const VyrMathVector slip = foot - own->EvalPoint(tied) - (point - far->EvalPoint(beside));
      return foot - along * (slip * along);
    }
  }
  return foot;
}

bool GapBridges::ReachesUnder(const VyrFace* face, const VyrMathPoint& point) const {
  VyrSurParam at;
  // Only a negative position counts as under the face; a place exactly on its border, at 0, does
  // not.
  return face->GetSurface()->GetParam(BringOver(face, point), at) && VyrLocateBesideGaps(face, at).position < 0;
}

VyrMathPoint GapBridges::FindEntry(const VyrFace* face, const VyrMathPoint& from, const VyrMathPoint& to) const {
  // The search needs a start off the face and an end on it; in other cases there is no entry to
  // find and the end itself is the answer.
  if (!face || ReachesUnder(face, from) || !ReachesUnder(face, to)) return to;
  VyrMathPoint outside = from, inside = to;
  // Halves the way until 0.1 of the resolution is left, which from 1 down to 0.001 takes ten
  // rounds. The inner point is used, so the result is on the face.
  while (outside.DistanceTo(inside) > 0.1 * resolution_) {
    const VyrMathPoint middle = outside + (inside - outside) * 0.5;
    (ReachesUnder(face, middle) ? inside : outside) = middle;
  }
  // What lies so near beside a gap is one place with it for a cut.
  double gap = 0;
  for (const VyrEdge* const edge : VyrFindGapsBeside(face, inside)) gap = std::max(gap, edge->GetCurve()->GetGap());
  // With a gap of 0.02 and a resolution of 0.01 an entry within 0.005 of the end is taken as the
  // end. Without a gap beside it the limit is 0.
  return inside.DistanceTo(to) <= std::min(gap / 4, 2 * resolution_) ? to : inside;
}

VyrMathPoint GapBridges::KeepStraight(const VyrFace* face, const VyrMathPoint& from, const VyrMathVector& tangent,
                                      const VyrMathPoint& to) const {
  const VyrMathPoint place = face ? BringOver(face, to) : to;
  // The foot of the place on the line through from; the tangent must be of unit length for this.
  const VyrMathPoint straight = from + tangent * ((place - from) * tangent);
  // Further off than the resolution, the original point is returned and not the one brought onto
  // the face. IsSideStep relies on this.
  return straight.DistanceTo(place) <= resolution_ ? straight : to;
}

// On the face of an edge, as far as its surface reaches.
VyrEdge* GapBridges::Bridge(VyrBody* body, const End& from, const End& to, const Step& beside) const {
  VyrFace* const face = FindFaceUnder(*beside.edge);
  VyrSurface* const surface = face ? face->GetSurface() : nullptr;
  VyrSurParam start, end;
  // All the reasons to refuse come before anything is created, so null leaves the body as it was.
  if (!surface || !surface->GetParam(BringOver(face, from.point), start) ||
      !surface->GetParam(BringOver(face, to.point), end)) {
    return nullptr;
  }
  // On a surface that closes on itself the line in parameter space would otherwise run the long
  // way round.
  end = VyrGetNearestTurn(*surface, end, start);
  // What hardly comes out of the gap has no edge of its own, unless a cut along the wire would miss the joined edge:
  // for that, places within two resolutions are one.
  constexpr double kLeast = 0.1;  // of the way
  const double least = std::clamp(kLeast * from.point.DistanceTo(to.point), resolution_, 2 * resolution_);
  // The limit is a tenth of the way, but at least one and at most two resolutions: at 0.01, a way
  // of 0.05 gives 0.01, 0.15 gives 0.015 and 1 gives 0.02.
  if (surface->EvalPoint(start).DistanceTo(surface->EvalPoint(end)) <= least) return nullptr;
  VyrPLine* const line = factory_->CreatePLine(surface, start, end);

  VyrEdgeCurve* const curve = factory_->CreateEdgeCurve({line});
  VyrEdge* const bridge = body->CreateEdge(curve, 1);
  const VyrCrvLimits limits = curve->GetLimits();
  // Side 1 is the start and -1 the end, matching the low and high limits, so a bridge always runs
  // from the first vertex to the second.
  bridge->AddBoundingCell(from.vertex, 1, factory_->CreatePointOnEdgeCurve(curve, curve, limits.GetLow()));
  bridge->AddBoundingCell(to.vertex, -1, factory_->CreatePointOnEdgeCurve(curve, curve, limits.GetHigh()));
  VyrLyingLink link;
  link.cell = bridge;
  // Through this link FindFaceUnder finds the face of the bridge, which SetSteps needs when it
  // connects the bridge itself to its neighbours.
  link.support = face;
  link.place = line;
  bridge->GetLyingLinks().Add(link);
  // The journal is optional. With one, the bridge is reported as created from the origins of the
  // step beside it, as it has none of its own.
  if (journal_) {
    VyrListPtrVyrGeometry origins;
    journal_->FindFirsts(beside.edge, origins, 1);
    journal_->ReportCreation(origins, bridge);
  }
  return bridge;
}
