/*
 * Works out where a line that runs straight over a shell goes on once its piece on one face has
 * ended. The end of the piece becomes a place and a direction on that face; from there the line is
 * led past a vertex or over an edge, and the answer is a list of continuations, the preferred one
 * first, or an empty list where the line stops. The marching in TopoSketchOperators.cpp tries them
 * in that order, so the order of the list is part of the result. A continuation may still hold a
 * pending `entry`, so Enter() has to run before its place is traced from; it also books in
 * `consumedLength` what the step forward has used up.
 */
#include "TopoGeodesicChangeFace.h"

#include <algorithm>
#include <memory>
#include <optional>

#include "EdgeCrossing.h"
#include "NormalInShell.h"
#include "SketchErrors.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCone.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFlatCone.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrMathConstants.h"
#include "VyrNearestTurn.h"
#include "VyrPCurve.h"
#include "VyrShell.h"
#include "VyrSolveInPlane.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrTopData.h"
#include "VyrTopologicalOperator.h"
#include "VyrUnfolding.h"
#include "VyrVertex.h"

namespace {

using Continuations = std::vector<VyrGeodesicContinuation>;

constexpr const char* kNoCell = "TopSkechOerators:TopoGeodesicChangeFace CellSupport";
constexpr double kTenthOfDegree = VyrPI / 1800;
// Of a line on a face, in resolutions: one hardly longer than the resolution may have both ends in one place.
constexpr double kLeastPiece = 1.5;

// Answers the first face in the order of the cell list, even where more than two meet at the edge,
// and null on a border of `within`.
VyrFace* FindOtherFace(const VyrTopology* within, const VyrFace* face, const VyrEdge* edge) {
  VyrListPtrVyrCell cells;
  edge->GetBoundedCells(within, cells);
  for (VyrCell* const cell : cells) {
    auto* const other = VyrAs<VyrFace>(cell);
    if (other && other != face) return other;
  }
  return nullptr;
}

// What a short way in space changes in the parameters of a surface.
VyrMathVector2D FindStep(const VyrSurface& surface, const VyrSurParam& at, const VyrMathVector& way) {
  // The derivatives are taken at the start, so the step is exact to first order alone and fits
  // short ways. Shift() measures afterwards how far it went wrong.
  VyrMathVector du, dv;
  surface.EvalFirstDerivatives(at, du, dv);
  double u = 0, v = 0;
  VyrSolveInPlane(du, dv, way, u, v);
  return {u, v};
}

// Throws when there is no face, no curve on its surface or no tangent, so the code behind it can
// rely on a face that is not null.
VyrUnfoldedWay FindArrival(VyrFace* face, const VyrEdge* piece, const VyrMathVector* ahead) {
  const VyrPCurve* const pcurve = face ? piece->GetCurve()->GetPCurve(face->GetSurface()) : nullptr;
  VyrCrvParam start, end;
  piece->GetEndParams(start, end);
  VyrUnfoldedWay arriving;
  arriving.face = face;
  if (!pcurve || !piece->GetTangent(end, arriving.direction)) {
    ThrowSketchError("TopSkechOerators:TopoGeodesicChangeFace calcul");
  }
  // The caller may know the way at the end better than the edge does: the marching hands in that
  // of its geodesic. The tangent above must exist all the same.
  if (ahead) arriving.direction = *ahead;
  // The edge's curve and the curve on the surface may count their parameters differently, hence
  // the conversion.
  arriving.place = pcurve->EvalSurParam(piece->GetCurve()->ConvertParam(end, pcurve));
  return arriving;
}

VyrGeodesicContinuation GoOn(const VyrUnfoldedWay& way) {
  return {way.face, way.place, way.direction, 0};
}

VyrGeodesicContinuation GoOn(const VyrUnfoldedPass& pass) {
  VyrGeodesicContinuation next = GoOn(pass.way);
  // Has to be set before Shift(), which on a cone carries the entry along with the place. Set
  // afterwards, it would still be meant for the old place.
  next.entry = pass.entry;
  next.Shift(pass.beside);
  return next;
}

// None where the place is not close to the corner.
std::optional<VyrGeodesicContinuation> PassCorner(VyrSoftwareConfiguration* configuration, VyrShell* shell,
                                                  VyrVertex* corner, const VyrUnfoldedWay& way) {
  constexpr double kBeside = 10;  // in resolutions
  const double resolution = shell->GetFactory()->GetResolution();
  // With a resolution of 0.001, a corner more than 0.01 away from the place is turned down before
  // anything is unfolded.
  if (corner->GetMathPoint().DistanceTo(way.face->GetSurface()->EvalPoint(way.place)) > kBeside * resolution) return {};
  VyrTopData data(configuration);
  const auto pass = VyrUnfoldPast(corner, shell, way, kLeastPiece * resolution, &data);
  return pass ? std::optional(GoOn(*pass)) : std::nullopt;
}

// A piece that ends close before a border, or beside a vertex, counts as ending there. As far as it is off, the line is
// off on the next face, too.
VyrGeodesicContinuation GoOnBeside(const VyrShell* shell, const VyrUnfoldedWay& arriving, const VyrUnfoldedWay& way) {
  // Points from where the next way begins to where the line has really ended. It is split into a
  // part along the line and one across it, and both are laid out again on the next face; what is
  // left along the normal is dropped.
  const VyrMathVector off =
      arriving.face->GetSurface()->EvalPoint(arriving.place) - way.face->GetSurface()->EvalPoint(way.place);
  VyrMathVector along = arriving.direction, onward = way.direction;
  along.Normalize();
  onward.Normalize();
  // Both sides are built the same way, normal ^ direction, so what was off to one side of the line
  // stays on that side behind the corner.
  const VyrMathVector across = EvalNormalInShell(shell, arriving.face, arriving.place) ^ along,
                      aside = EvalNormalInShell(shell, way.face, way.place) ^ onward;
  VyrGeodesicContinuation next = GoOn(way);
  // A line that ended 0.002 before the corner and 0.001 to the side of `across` begins 0.002
  // before it on the next face and 0.001 to the side of `aside`.
  next.Shift(onward * (off * along) + aside * (off * across));
  return next;
}

// Finds the ways on from a vertex. A closed one is passed as if the faces around it were laid out
// flat; at one with a gap the line stops, leaps or is unfolded, as the flags of Find() ask.
class VertexCrossing {
public:
  VertexCrossing(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrShell* shell, VyrVertex* vertex,
                 const VyrUnfoldedWay& arriving)
      : factory_(factory), configuration_(configuration), shell_(shell), vertex_(vertex), arriving_(arriving) {}

  Continuations Find(bool stopAtGap, bool plainMode) const {
    VyrTopData data(configuration_);
    const std::vector<VyrFanStep> fan = VyrWalkAround(vertex_, shell_, arriving_.face, 1, &data);
    const bool seesGaps = VyrIsAtLevel(configuration_, VyrKroVersionLevel_ParallelGeodesic_PtDirEnhancement);
    // The gap is measured at the first edge of the walk. Below this level of the configuration
    // gaps are not seen, and the vertex counts as closed.
    const bool isOpen = seesGaps && !fan.empty() && GetGap(*fan.front().edge) > factory_->GetResolution();
    if (isOpen && stopAtGap) return {};
    Continuations found;
    if (isOpen && !plainMode) {
      const std::vector<VyrFanStep> back = VyrWalkAround(vertex_, shell_, arriving_.face, -1, &data);
      // Each sense of the walk adds one way at most, so there may be two.
      for (const auto* const steps : {&fan, &back}) LeapOver(*steps, found);
      // Tried when no leap succeeded, and the second sense only when the first has given nothing.
      for (const auto* const steps : {&fan, &back}) {
        if (found.empty()) GoOnBelow(*steps, found);
      }
      return found;
    }
    if (!isOpen) {
      // The straight pass goes in front of the ways that turn the corner, since the marching takes
      // the first that leads somewhere.
      if (const auto pass = VyrUnfoldPast(vertex_, shell_, arriving_, kLeastPiece * factory_->GetResolution(), &data)) {
        found.push_back(GoOn(*pass));
      }
    }
    if (isOpen) {
      // Reached in plain mode alone: the ways are taken as unfolded, without a shift for the place
      // where the line ended.
      for (const VyrUnfoldedWay& way : VyrUnfoldAround(vertex_, shell_, arriving_, &data)) found.push_back(GoOn(way));
      return found;
    }
    std::ranges::copy(
        TopoGeodesicTurnCorner(configuration_, shell_, vertex_, arriving_.face, arriving_.place, arriving_.direction),
        std::back_inserter(found));
    return found;
  }

private:
  double GetGap(const VyrEdge& edge) const {
    VyrCrvParam at;
    return vertex_->GetParamOnEdge(&edge, at) ? edge.GetCurve()->GetGapAt(at) : 0;
  }

  // Over a gap the first face that lies ahead takes the line.
  void LeapOver(const std::vector<VyrFanStep>& steps, Continuations& found) const {
    // The leap starts from the vertex's point on this edge, the first of the walk, whichever edge
    // further on it reaches.
    VyrEdge* const own = steps.front().edge;
    VyrPointOnEdgeCurve* const point = vertex_->GetPointOnEdge(own);
    for (const VyrFanStep& step : steps) {
      // The walk is over at a border of the shell, or once it has come round to the face it began
      // on.
      if (!step.face || step.face == arriving_.face) return;
      VyrGeodesicContinuation next;
      next.face = step.face;
      VyrMathVector direction = arriving_.direction;
      try {
        // A refusal and an error mean the same here: try the next face of the walk.
        if (!NewTopoGeodesicEvalTangent(factory_, configuration_, shell_, arriving_.face, step.face, step.edge, point,
                                        direction, next.parameter, next.direction, next.consumedLength,
                                        step.edge == own ? nullptr : own, nullptr, nullptr, nullptr)) {
          continue;
        }
      } catch (const VyrError&) {
        continue;  // this face does not lie ahead
      }
      // Walking the other way round may end on the same face. A way within a tenth of a degree of
      // the first is the same one and is not added again.
      const bool isKnown = !found.empty() && found[0].face == next.face &&
                           found[0].direction.GetAngleTo(next.direction) < kTenthOfDegree;
      if (!isKnown) found.push_back(next);
      return;
    }
  }

  // None lies ahead of the line where they overlap.
  void GoOnBelow(const std::vector<VyrFanStep>& steps, Continuations& found) const {
    const VyrMathPoint end = arriving_.face->GetSurface()->EvalPoint(arriving_.place);
    for (const VyrFanStep& step : steps) {
      VyrSurParam place;
      // Unlike in LeapOver(), a missing face does not end the search; it is merely passed over.
      if (!step.face || step.face == arriving_.face || !VyrFindPlaceBelow(*step.face, end, place)) continue;
      const VyrMathVector from = EvalNormalInShell(shell_, arriving_.face, arriving_.place),
                          to = EvalNormalInShell(shell_, step.face, place);
      // No length is consumed, as the line goes on right below its end.
      found.push_back({step.face, place, GoOverFold(arriving_.direction, from, to), 0});
      return;
    }
  }

  VyrGeoFactory* factory_;
  VyrSoftwareConfiguration* configuration_;
  VyrShell* shell_;
  VyrVertex* vertex_;
  VyrUnfoldedWay arriving_;
};

// How far the line is shifted where it crosses the edge.
double MeasureCrossedGap(const VyrEdge* edge, const VyrVertex* vertex, const VyrMathVector& direction) {
  VyrCrvParam at;
  VyrMathVector tangent;
  // A gap of 0.02 crossed squarely counts as 0.02, crossed at 30 degrees as 0.01, and followed
  // along the edge as 0.
  if (!vertex->GetParamOnEdge(edge, at) || !edge->GetTangent(at, tangent)) return 0;
  return edge->GetCurve()->GetGapAt(at) * std::sin(tangent.GetAngleTo(direction));
}

}  // namespace

// Moves the place by a short way in space and leaves `consumedLength` to the caller. On a cone the
// way is laid out flat, and direction and entry are turned with it; on other surfaces the
// direction stays as it is.
void VyrGeodesicContinuation::Shift(const VyrMathVector& way) {
  VyrSurface* const surface = face->GetSurface();
  if (const auto* const cone = VyrAs<VyrCone>(surface)) {
    const VyrFlatCone flat(*cone);
    // The new place is worked out before the exchange, and `from` keeps the old one: Carry() needs
    // both.
    const VyrSurParam from = std::exchange(parameter, flat.GoAlong(parameter, way));
    direction = flat.Carry(direction, from, parameter);
    entry = flat.Carry(entry, from, parameter);
    return;
  }
  const VyrMathPoint there = surface->EvalPoint(parameter) + way;
  const VyrMathVector2D step = FindStep(*surface, parameter, way);
  parameter = VyrSurParam(parameter.GetU() + step.GetX(), parameter.GetV() + step.GetY(), surface);
  // Beside a pole the derivatives lead elsewhere.
  constexpr double kOff = 0.01;  // in resolutions
  const double off = surface->EvalPoint(parameter).DistanceTo(there);
  VyrSurParam foot;
  // On a curved surface the target itself may lie off the surface. So the foot replaces the step
  // only where the step is noticeably off, a foot exists and it comes nearer.
  if (off > kOff * surface->GetTolerance().GetResolution() && surface->GetParam(there, foot) &&
      surface->EvalPoint(foot).DistanceTo(there) < off) {
    parameter = foot;
  }
}

void VyrGeodesicContinuation::Enter() {
  // Only the part of the entry along the line uses up length: one of 0.5 at 60 degrees to it
  // counts 0.25. This comes before the shift, which empties the entry and may turn the direction.
  consumedLength += entry * direction / direction.Norm();
  Shift(std::exchange(entry, {}));
  // Taken after the shift, as on a cone that has turned the direction.
  VyrMathVector onward = direction;
  onward.Normalize();
  // Curves that a cut has left on a closed surface may lie a whole turn beside the face.
  parameter = MoveIntoTurn(*face, parameter);
  VyrSurLimits limits;
  face->GetParamLimits(limits);
  limits.SetToIntersection(face->GetSurface()->GetLimits());
  if (limits.IsContaining(parameter, 0)) return;
  // How much u and v change per unit of length along the line.
  const VyrMathVector2D step = FindStep(*face->GetSurface(), parameter, onward);
  double low[2], high[2], missed = 0;
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  const double place[2] = {parameter.GetU(), parameter.GetV()}, steps[2] = {step.GetX(), step.GetY()};
  const double small = face->GetTolerance().GetSmallLength();
  for (const int k : {0, 1}) {
    const double missing = std::clamp(place[k], low[k], high[k]) - place[k];
    // Counts a limit that the line is heading for, and the larger length wins, as both parameters
    // have to be inside. If u lacks 0.0002 and grows by 0.5 per unit, the line gets in after
    // 0.0004. The test of the signs also keeps a step of zero out of the division.
    if (std::abs(missing) > small && missing * steps[k] > 0) missed = std::max(missed, missing / steps[k]);
  }
  const double reach = face->GetTolerance().GetResolution();
  // A way shorter than the resolution is followed along the line; after a longer one the place is
  // just clamped to the limits below.
  if (missed < reach) Shift(onward * missed), consumedLength += missed;
  const VyrSurParam inside(std::clamp(parameter.GetU(), low[0], high[0]), std::clamp(parameter.GetV(), low[1], high[1]),
                           face->GetSurface());
  // What is left of the way there leads aside, over a gap, and a little ahead.
  VyrMathVector du, dv;
  face->GetSurface()->EvalFirstDerivatives(inside, du, dv);
  // The part of the clamping that leads along the line is booked too; it is negative where the
  // place was pushed back.
  consumedLength += (du * (inside.GetU() - parameter.GetU()) + dv * (inside.GetV() - parameter.GetV())) * onward;
  parameter = inside;
}

VyrSurParam MoveIntoTurn(const VyrFace& face, const VyrSurParam& place) {
  VyrSurLimits limits;
  face.GetParamLimits(limits);
  VyrSurface* const surface = face.GetSurface();
  const double close = surface->GetTolerance().GetParametricTolerance();
  double low[2], high[2], at[2] = {place.GetU(), place.GetV()};
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  for (const int k : {0, 1}) {
    const double period = surface->GetPeriod(k + 1);
    // A parameter without a period, or one already within the limits, stays as it is.
    if (period == 0 || (at[k] > low[k] - close && at[k] < high[k] + close)) continue;
    // In degrees, with limits 0 to 90, the turn nearest to 45 is chosen: 370 becomes 10, and 350
    // becomes -10, which is still outside but next to the border it belongs to.
    at[k] = VyrGetNearestTurn(at[k], (low[k] + high[k]) / 2, period);
  }
  return VyrSurParam(at[0], at[1], surface);
}

// Turns a direction by the smallest rotation that takes one normal to the other; both must have
// length 1. From (0, 0, 1) to (1, 0, 0), the direction (1, 0, 0) becomes (0, 0, -1). A part along
// the first normal is dropped, so the result may be shorter than what came in.
VyrMathVector GoOverFold(const VyrMathVector& direction, const VyrMathVector& from, const VyrMathVector& to) {
  const VyrMathVector flat = direction - from * (direction * from);
  const double cosine = from * to;
  // A direction square to the face has nothing to turn, and opposite normals leave the axis open
  // and would divide by nearly zero. Both get the direction back unchanged.
  if (flat.Norm() < 1e-6 * direction.Norm() || cosine < -1 + 1e-12) return direction;
  const VyrMathVector axis = from ^ to, turn = axis ^ flat;
  return flat + turn + (axis ^ turn) / (1 + cosine);
}

Continuations TopoGeodesicTurnCorner(VyrSoftwareConfiguration* configuration, VyrShell* shell, VyrVertex* corner,
                                     VyrFace* face, const VyrSurParam& place, const VyrMathVector& direction) {
  const VyrUnfoldedWay arriving{face, place, direction};
  VyrTopData data(configuration);
  Continuations found;
  for (const VyrUnfoldedWay& way : VyrUnfoldAround(corner, shell, arriving, &data)) {
    // Goes first since it keeps the line's distance from the corner; the one from the tip is the
    // way out if that finds no room.
    found.push_back(GoOnBeside(shell, arriving, way));
    // The corner of the face may have no room beside its tip.
    VyrGeodesicContinuation fromTip = GoOn(way);
    // What the line still has to run to the tip: 0.003 if it ended that far straight before it,
    // and negative if it ended beyond.
    fromTip.consumedLength = (way.face->GetSurface()->EvalPoint(way.place) - face->GetSurface()->EvalPoint(place)) *
                             direction / direction.Norm();
    found.push_back(fromTip);
  }
  return found;
}

bool GetAdjFace(VyrBody* body, VyrFace* face, VyrEdge* edge, VyrFace*& otherFace) {
  // `otherFace` is written in either case, so it holds null after a failure and not what was there
  // before.
  otherFace = VyrIsMissing({edge}) ? nullptr : FindOtherFace(body, face, edge);
  return otherFace;
}

// Needs a shell. Corners are tried in the order of the face's cells, and those the place is not
// close to drop out in PassCorner().
Continuations TopoGeodesicPassCorners(VyrSoftwareConfiguration* configuration, VyrShell* shell, VyrFace* face,
                                      const VyrSurParam& place, const VyrMathVector& direction) {
  Continuations found;
  const double resolution = shell->GetFactory()->GetResolution();
  const auto hasGap = [&](const VyrVertex* corner) {
    return std::ranges::any_of(VyrCellsOf<VyrEdge>(face), [&](const VyrEdge* border) {
      // Asks for the gap of the whole border, not for that at the corner, so a border that opens
      // further away rules its corner out, too.
      return corner->IsBounding(border) && border->GetCurve()->GetGap() > resolution;
    });
  };
  for (VyrVertex* const corner : VyrCellsOf<VyrVertex>(face)) {
    const auto pass = PassCorner(configuration, shell, corner, {face, place, direction});
    if (pass && !hasGap(corner)) found.push_back(*pass);
  }
  return found;
}

Continuations TopoGeodesicChangeFace(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrBody* body,
                                     VyrShell* shell, VyrFace* currentFace, VyrEdge* piece, VyrCell* boundaryCell,
                                     bool stopAtGap, bool plainMode, double* crossedGap, const VyrMathVector* ahead) {
  if (VyrIsMissing({factory, piece})) return {};
  VyrVertex* const end = piece->GetEndVertex();
  // Without a given cell, the first one that the end of the piece lies on decides; these lists
  // count from 1. An end that lies on none has no way on.
  if (!boundaryCell) {
    VyrListPtrVyrCell supports;
    VyrTopologicalOperator::GetAllCellSupports(end, supports);
    if (supports.Size() == 0) return {};
    boundaryCell = supports[1];
  }
  const VyrUnfoldedWay arriving = FindArrival(currentFace, piece, ahead);
  if (auto* const corner = VyrAs<VyrVertex>(boundaryCell)) {
    return VertexCrossing(factory, configuration, shell, corner, arriving).Find(stopAtGap, plainMode);
  }
  auto* const edge = VyrAs<VyrEdge>(boundaryCell);
  // A cell that is neither vertex nor edge cannot be crossed. ProtectedTopoGeodesicChangeFace()
  // makes an empty list of such an error.
  if (!edge) ThrowSketchError(kNoCell);
  VyrMathVector direction = arriving.direction;
  // The shell goes before the body, so a neighbour outside it does not take the line.
  VyrFace* const next = FindOtherFace(shell ? static_cast<VyrTopology*>(shell) : body, currentFace, edge);
  if (!next) return {};
  // Measured before the test for stopping, so the caller learns of the gap even when the line ends
  // at it.
  if (crossedGap && VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_R19SP1)) {
    *crossedGap = MeasureCrossedGap(edge, end, direction);
  }
  const double gap = edge->GetCurve()->GetGap(), resolution = factory->GetResolution();
  // A gap of just the resolution stops a line that is to stop at gaps, but counts as closed for
  // the others below.
  if (!plainMode && stopAtGap && gap >= resolution) return {};
  if (plainMode || gap <= resolution ||
      !VyrIsAtLevel(configuration, VyrKroVersionLevel_ParallelGeodesic_PtDirEnhancement)) {
    // Plain mode and older levels unfold over a wide gap as well, without looking for the place
    // where a leap would land.
    if (gap > resolution) return {GoOn(VyrUnfoldOverEdge(arriving, next, edge, end))};
    const VyrGeodesicContinuation onNext = GoOn(VyrUnfoldPastEdge(arriving, next, edge, end, resolution));
    // Beside a corner the next face may have no room for an edge.
    for (VyrVertex* const corner : {edge->GetStartVertex(), edge->GetEndVertex()}) {
      const auto pass = shell ? PassCorner(configuration, shell, corner, arriving) : std::nullopt;
      // The pass by the corner goes first when it ends on another face than the neighbour, which
      // stays as the second choice.
      if (pass && pass->face != next) return {*pass, onNext};
    }
    return {onNext};
  }
  VyrGeodesicContinuation over;
  if (!TopoGeodesicEvalTangent(factory, configuration, shell, currentFace, next, edge, end, direction, over.parameter,
                               over.direction, over.consumedLength, body, &over.face)) {
    return {};
  }
  // The evaluation may name another face than the neighbour as the one where the line lands; if it
  // leaves this open, the neighbour it is.
  if (!over.face) over.face = next;
  return {over};
}

Continuations ProtectedTopoGeodesicChangeFace(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                              VyrBody* body, VyrShell* shell, VyrFace* currentFace, VyrEdge* lastPiece,
                                              const VyrMathVector& ahead, bool enhancement, double* crossedGap) {
  try {
    // With the enhancement gaps are leapt over and `crossedGap` stays untouched; without it plain
    // mode applies and the gap is reported. In neither case does the line stop just because of a
    // gap.
    return TopoGeodesicChangeFace(factory, configuration, body, shell, currentFace, lastPiece, nullptr, false,
                                  !enhancement, enhancement ? nullptr : crossedGap, &ahead);
  } catch (const VyrError&) {
    return {};
  }
}
