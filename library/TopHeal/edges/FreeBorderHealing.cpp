/*
 * Heals an edge that has a face on one side only, in flexible mode. HealForFreeBorderCases decides
 * between moving the border's p-curve so that its ends meet the guides, replacing a straight one,
 * and deforming another one. The moving path handles arcs that slide on their own circle
 * separately, and can carry the end points along when the neighbouring border edge moves too.
 * Results go straight into the edge's healed state. Contradictory input throws, while missing
 * input mostly leaves the edge unhealed.
 */
#include "FreeBorderHealing.h"

#include <cmath>

#include "HealReasons.h"
#include "VyrAs.h"
#include "VyrCloneAndMovePCurve.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrInclusionPtCrv.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrMathAxis2D.h"
#include "VyrMathConstants.h"
#include "VyrPCircle.h"
#include "VyrPCurve.h"
#include "VyrPLine.h"
#include "VyrPlane.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrResultCurves.h"
#include "VyrSurface.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealVertex.h"
#include "VyrTransfoManager.h"

namespace {
// The origin is the first place, the first axis leads to the second place, and the other axis is
// the first one turned a quarter to the left. From (1, 0) to (3, 0) the axes are (2, 0) and (0,
// 2). Two such frames define the map in MoveFreeBorderPCurve.
VyrMathAxis2D GetFrame(const VyrSurParam& from, const VyrSurParam& to) {
  const VyrMathVector2D way(to.GetU() - from.GetU(), to.GetV() - from.GetV());
  return {VyrMathPoint2D(from.GetU(), from.GetV()), way, VyrMathVector2D(-way.GetY(), way.GetX())};
}
}  // namespace

FreeBorderHealing::FreeBorderHealing(VyrTopHealEdge& edge)
    : edge_(edge),
      run_(edge.run_),
      given_(edge.given_),
      sides_(edge.sides_),
      guides_(edge.guides_),
      healed_(edge.healed_) {}

// One such end is enough. An end that is not a healing vertex counts as having none.
bool FreeBorderHealing::HasTransfoPointAtEnd() {
  const VyrTopHealVertex *const start = VyrCastToHealVertex(edge_.ends_[0].vertex), *const end = VyrCastToHealVertex(
                                                                                        edge_.ends_[1].vertex);
  return (start && start->HasTransfoPoint()) || (end && end->HasTransfoPoint());
}

bool FreeBorderHealing::HealForFreeBorderCases() {
  if (!run_.flexibleMode || !edge_.IsFreeBorder()) edge_.ThrowInvalidInput();
  if (VyrIsMissing({sides_[0].face})) return false;
  // The iterator belongs to the edge and may have been advanced before, so it is reset to get the
  // first p-curve.
  edge_.ResetPCurveIterator();
  VyrPCurve* const own = edge_.NextPCurve();
  if (HasTransfoPointAtEnd()) {
    if (!own) edge_.ThrowInvalidInput();
  } else {
    // The same conditions as in IsFreeBorderMoveCase, which neighbouring edges ask; change both
    // together.
    if (guides_[0] && guides_[1] && (!sides_[0].face->IsFlexible() || healed_.curve)) {
      if (run_.IsAtLevel(VyrKroVersionLevel_TopHeal_MovesAreDone) && WouldLoseOwnMotion()) {
        edge_.ThrowBadTopology(kBorderStays);
      }
      MoveFreeBorderPCurve();
      return healed_.isDone;
    }
    // Nothing more to do for an edge that is not forced; the answer tells whether it was healed
    // before.
    if (!given_.isForced) return healed_.isDone;
    if (run_.IsAtLevel(VyrKroVersionLevel_TopHeal_R25SP1) && (!guides_[0] || (!guides_[1] && given_.curve))) {
      VyrKroOutput::GetOut() << "\nVyrTopHealEdge::HealForFreeBorderCases sans StGP ou sans EnGP\n";
      // Without the guides, a curve that is already there is accepted as the result.
      return healed_.isDone = healed_.curve != nullptr;
    }
    if (VyrIsMissing({own})) return false;
  }
  // Reached by edges with a transformed point at an end and by forced ones. Straight p-curves can
  // be redrawn between the guides, others have to keep their shape.
  if (VyrAs<VyrPLine>(own)) {
    HealFreeBorderPLine();
  } else {
    DeformFreeBorderCurve();
  }
  return healed_.isDone;
}

// The border of a moved face has a motion of its own, and its neighbours would hold both of its ends elsewhere.
bool FreeBorderHealing::WouldLoseOwnMotion() {
  // Only a free edge with a given curve can lose a motion.
  if (!given_.isFree || !given_.curve) return false;
  // A place is on the way if it lies on the given curve within ten times the resolution.
  const auto isOnWay = [this](const VyrMathPoint& place) {
    const std::unique_ptr<VyrInclusionPtCrv> inclusion(
        VyrCreateInclusion(edge_.GetContainer()->GetFactory(), edge_.GetSoftwareConfiguration(), place, given_.curve,
                           10 * run_.resolution, given_.curve->GetLimits()));
    inclusion->Run();
    return inclusion->GetNumberOfPoints() > 0;
  };
  const VyrMathTransformation* ofFace = nullptr;
  short kind = 0;
  edge_.GetFaceAt(1)->GetTransfo(ofFace, kind);
  // If the face has no move, or its move takes the edge onto the given curve, then face and border
  // agree and nothing is lost.
  if (!ofFace || isOnWay(*ofFace * edge_.GetEdge()->GetRepresentativePoint())) return false;
  const VyrSurface& surface = *sides_[0].surface;
  const VyrSurParam &start = guides_[0]->params[0], &end = guides_[1]->params[0];
  // Halfway in the parameters, not along the border: (2, 4) and (4, 8) give (3, 6).
  const VyrSurParam middle((start.GetU() + end.GetU()) / 2, (start.GetV() + end.GetV()) / 2, &surface);
  // One of the three places on the given curve is enough to show that the neighbours follow the
  // motion.
  return !isOnWay(surface.EvalPoint(start)) && !isOnWay(surface.EvalPoint(end)) && !isOnWay(surface.EvalPoint(middle));
}

// Asks, without changing anything, whether this edge would be moved to its guides. IsEndCarried
// puts the question to the next edge.
bool FreeBorderHealing::IsFreeBorderMoveCase() {
  return run_.flexibleMode && edge_.IsFreeBorder() && !edge_.HasExternalCurveSpec() && !HasTransfoPointAtEnd() &&
         guides_[0] && guides_[1] && sides_[0].face && (!sides_[0].face->IsFlexible() || healed_.curve);
}

// The end goes with the border when the next border edge moves as well.
bool FreeBorderHealing::IsEndCarried(VyrTopOpVertex* vertex) {
  const int end = edge_.IsStartVertex(vertex) ? 0 : 1;
  // A point on the curve that exists or was given for this end takes precedence.
  if (healed_.poecs[end] || given_.poecs[end]) return false;
  VyrTopHealVertex* const at = VyrCastToHealVertex(vertex);
  // With more than two edges at the vertex, the end is not for the two border edges alone to
  // decide.
  if (!at || !at->IsBorderPointAway() || !at->IsOrdered() || at->GetNbEdges() != 2) return false;
  VyrTopHealEdge* const next = VyrCastToHealEdge(at->GetAdjacentEdgeOnFace(&edge_, sides_[0].face));
  // The object for the next edge is a short-lived view that only reads. Its answer does not depend
  // on IsEndCarried, so two neighbours cannot keep asking each other.
  return next && !next->HasInputPoecAtVertex(vertex) && FreeBorderHealing(*next).IsFreeBorderMoveCase();
}

void FreeBorderHealing::MoveFreeBorderPCurve() {
  if (!edge_.IsFreeBorder() || !guides_[0] || !guides_[1]) edge_.ThrowInvalidInput();
  VyrGeoFactory* const factory = edge_.GetContainer()->GetFactory();
  short sense = 1;
  VyrCrvParam ends[2];
  // The ends are taken in the direction of the edge, to match guide 0 at the start and guide 1 at
  // the end.
  VyrPCurve* const own = edge_.GetPCurveAtSide(1, &sense, &ends[0], &ends[1]);
  if (VyrIsMissing({own, sides_[0].surface})) return;
  const VyrMathAxis2D before = GetFrame(own->EvalSurParam(ends[0]), own->EvalSurParam(ends[1]));
  const VyrMathAxis2D after = GetFrame(guides_[0]->params[0], guides_[1]->params[0]);
  if (own->GetSurface() == sides_[0].surface && SlidesAlongItself()) {
    const auto* const circle = VyrAs<VyrPCircle>(own);
    // A product of zero or less means the border now points the other way, so an end has slid past
    // the other. The chord of an arc may turn without that, so circles are tested by angle in
    // SlideAlongCircle.
    const bool hasTurned = !circle && before.GetFirstDirection() * after.GetFirstDirection() <= 0;
    const double length = sides_[0].surface->GetDistance(guides_[0]->params[0], guides_[1]->params[0]);
    if (hasTurned || length <= run_.resolution) edge_.ThrowBadTopology(kPassedVertex);
    if (circle) return SlideAlongCircle(*circle, ends);
  }
  // Takes the old start to the first guide and the old end to the second.
  const VyrMathTransformation2D map(before, after);
  // Older levels copy and move the p-curve alone and do not carry the end points.
  if (!run_.IsAtLevel(VyrKroVersionLevel_FlexPlus_R26SP3_FreeBorder)) {
    const VyrEdgeCurve* const curve = sides_[0].face->IsFlexible() ? healed_.curve : edge_.edgeCurve_;
    VyrPCurve* const source = curve ? curve->GetPCurve(sides_[0].surface) : nullptr;
    if (VyrIsMissing({source})) return;
    VyrCloneAndMovePCurve cloneAndMove(factory, edge_.GetSoftwareConfiguration(), source, source->GetLimits(),
                                       sides_[0].surface, run_.resolution / 10);
    cloneAndMove.SetTransformation(map);
    cloneAndMove.Run();
    edge_.TakeHealedPCurve(cloneAndMove.GetPCurve(), sense);
    return;
  }

  // The surfaces and their map in the parameters are registered before the p-curve that lies on
  // them, and everything before Run.
  VyrTransfoManager manager(VyrMathTransformation(), factory, 10, edge_.GetSoftwareConfiguration());
  manager.SetNoCheckInAdd();
  manager.Add(own->GetSurface(), sides_[0].surface);
  manager.SetTransfoUV(own->GetSurface(), map);
  manager.Add(own);
  VyrTopOpVertex* const vertices[2] = {edge_.ends_[0].vertex, edge_.ends_[1].vertex};
  VyrPointOnCurve* carried[2] = {};
  for (int i = 0; i < 2; ++i) {
    if (!IsEndCarried(vertices[i])) continue;
    // Sent through the same manager as the p-curve, so that its image tells the end's parameter on
    // the moved p-curve.
    carried[i] = factory->CreatePointOnCurve(own, ends[i]);
    manager.Add(carried[i]);
  }
  manager.Run();
  auto* const moved = VyrAs<VyrPCurve>(manager.ReadImage(own));
  if (!moved) edge_.ThrowBadTopology();
  // Must come before the loop, which builds points on healed_.curve.
  edge_.TakeHealedPCurve(moved, sense);
  for (int i = 0; i < 2; ++i) {
    if (!carried[i]) continue;
    auto* const image = VyrAs<VyrPointOnCurve>(manager.ReadImage(carried[i]));
    if (!image) edge_.ThrowBadTopology();
    healed_.poecs[i] = factory->CreatePointOnEdgeCurve(healed_.curve, moved, image->GetParam());
    // Both points were needed just for the parameter, so they are removed again.
    factory->Remove(image, 0);
    factory->Remove(carried[i], 0);
  }
}

// True if at least one end has left its place and every end that did keeps the edge on its own
// line. An edge whose ends both stay does not slide.
bool FreeBorderHealing::SlidesAlongItself() {
  bool slides = false;
  for (VyrTopOpVertex* const end : edge_.GetVertices()) {
    VyrTopHealVertex* const vertex = VyrCastToHealVertex(end);
    if (!vertex || (vertex->IsBorderPointAway() && !edge_.StaysOnItselfWith(*vertex))) return false;
    slides |= vertex->IsBorderPointAway();
  }
  return slides;
}

// Moved and stretched, an arc whose ends go different ways would leave its circle.
void FreeBorderHealing::SlideAlongCircle(const VyrPCircle& own, const VyrCrvParam (&ends)[2]) {
  VyrGeoFactory* const factory = edge_.GetContainer()->GetFactory();
  auto* const plane = VyrAs<VyrPlane>(sides_[0].surface);
  if (!plane) edge_.ThrowBadTopology();
  const VyrSurParam centre = own.GetCentre();
  const auto getAngle = [&centre](const VyrSurParam& at) {
    return std::atan2(at.GetV() - centre.GetV(), at.GetU() - centre.GetU());
  };
  VyrPCrvEvalLocal start;
  own.EvalUVAt(ends[0].GetParam(), 1, start);
  // Compares the radius at the start with the direction of travel. A radius of (1, 0) and a
  // direction of (0, -1) give -1 < 0, hence clockwise.
  const bool isClockwise =
      (start.uv.GetX() - centre.GetU()) * start.d1.GetY() < (start.uv.GetY() - centre.GetV()) * start.d1.GetX();
  // The parameter runs by arc length, so dividing by the radius gives the signed sweep. From 0 to
  // 3 on radius 2 it is 1.5, or -1.5 clockwise.
  const double before = (isClockwise ? -1 : 1) * (ends[1].GetParam() - ends[0].GetParam()) / own.GetRadius();
  const double from = getAngle(guides_[0]->params[0]), to = getAngle(guides_[1]->params[0]);
  // How much the sweep changes: the shift of the end less the shift of the start. Equal shifts
  // leave it unchanged.
  const double by = to - getAngle(own.EvalSurParam(ends[1])) - (from - getAngle(own.EvalSurParam(ends[0])));
  // The angles jump by a full turn at pi, and the remainder takes that out again. An end going
  // from 3.1 to -3.1 with a fixed start gives -6.2, which becomes about 0.083. The sweep can thus
  // change by half a turn at most.
  const double turn = before + std::remainder(by, Vyr2PI);
  // A sweep that vanishes or changes sign means the ends have passed each other; more than a full
  // turn would overlap itself.
  if (turn * before <= 0 || std::abs(turn) > Vyr2PI) edge_.ThrowBadTopology(kPassedVertex);
  VyrPCircle* const arc = factory->CreatePCircle(plane, centre, own.GetRadius(), from, from + turn);
  // The arc is built from the start guide to the end guide, so it runs with the edge.
  edge_.TakeHealedPCurve(arc, 1);
  if (!run_.IsAtLevel(VyrKroVersionLevel_FlexPlus_R26SP3_FreeBorder)) return;
  const VyrCrvLimits limits = arc->GetLimits();
  for (int i : {0, 1}) {
    if (!IsEndCarried(edge_.ends_[i].vertex)) continue;
    healed_.poecs[i] = factory->CreatePointOnEdgeCurve(healed_.curve, arc, i ? limits.GetHigh() : limits.GetLow());
  }
}

void FreeBorderHealing::HealFreeBorderPLine() {
  if (VyrIsMissing({guides_[0].get(), guides_[1].get()})) return;
  // Exactly one of the two must hold: a forced edge without a transformed end point, or an
  // unforced edge with one.
  if (given_.isForced == HasTransfoPointAtEnd()) edge_.ThrowInvalidInput();
  if (given_.isFixed) {
    MoveFreeBorderPCurve();
    return;
  }
  if (given_.isForced) edge_.ThrowInvalidInput();
  edge_.TakeHealedPCurve(edge_.MakeGuideLine(1), 1);
}

void FreeBorderHealing::DeformFreeBorderCurve() {
  // The same either-or as in HealFreeBorderPLine; it decides which of the two ways below applies.
  if (given_.isForced == HasTransfoPointAtEnd()) edge_.ThrowInvalidInput();
  if (given_.isForced) {
    DeformForcedFreeBorderCurve();
  } else {
    DeformFreeBorderPCurve();
  }
}

// Deforms the curve that is already healed so that its ends meet the guides. The given points on
// the curve tell where the ends are now.
void FreeBorderHealing::DeformForcedFreeBorderCurve() {
  if (!given_.isForced || !given_.isFixed || !guides_[0] || !guides_[1]) edge_.ThrowInvalidInput();
  if (VyrIsMissing({healed_.curve, given_.poecs[0], given_.poecs[1]})) return;
  for (VyrTopOpVertex* const vertex : edge_.GetVertices()) {
    if (edge_.GetEndCount(vertex) != 1 && edge_.GetEndCount(vertex) != 2) edge_.ThrowBadTopology();
  }
  if (!healed_.pcurves[0]) healed_.pcurves[0] = healed_.curve->GetPCurve(sides_[0].surface);
  VyrCrvParam start, end;
  // Both end points must be known on this very p-curve, otherwise there are no parameters to
  // deform between.
  if (!healed_.pcurves[0] || !given_.poecs[0]->GetCrvParamOn(healed_.pcurves[0], start) ||
      !given_.poecs[1]->GetCrvParamOn(healed_.pcurves[0], end)) {
    return VyrKronull();
  }
  // Kept because DeformTo replaces the healed curve. It is removed afterwards, not before, since
  // the deformation still starts from its p-curve.
  VyrEdgeCurve* const former = healed_.curve;
  DeformTo(healed_.pcurves[0], start, end);
  VyrRemoveScratch(edge_.GetContainer()->GetFactory(), former);
}

void FreeBorderHealing::DeformFreeBorderPCurve() {
  if (!guides_[0] || !guides_[1] || !HasTransfoPointAtEnd()) edge_.ThrowInvalidInput();
  // The edge must be untouched so far: here the input p-curve is deformed, and an existing healed
  // curve or an outside specification would contradict it.
  if (healed_.curve || edge_.HasExternalCurveSpec() || edge_.HasSpecialFace()) edge_.ThrowInvalidInput();
  VyrCrvParam start, end;
  VyrPCurve* const own = edge_.GetPCurveAtSide(1, nullptr, &start, &end);
  if (own) DeformTo(own, start, end);
}

void FreeBorderHealing::DeformTo(VyrPCurve* pcurve, const VyrCrvParam& start, const VyrCrvParam& end) {
  VyrCrvParam ends[2] = {start, end};
  // The sense follows from the parameters: from 2 to 5 the p-curve runs with the edge, from 5 to 2
  // against it.
  edge_.TakeHealedPCurve(edge_.MakeSimilar(pcurve, 0, ends), start < end ? 1 : -1);
}
