// Guide points where sharp edges meet smooth or free ones.
#include "GuideCases.h"
#include "VyrAs.h"
#include "VyrErrors.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrMathConstants.h"
#include "VyrPLine.h"
#include "VyrSurface.h"
#include "VyrTopHealCasts.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealFace.h"
#include "VyrTopOpContainer.h"

// Chooses how the edges around a vertex get their guide points, going by how many of them are
// smooth, sharp or free. Most ways set up a corner of three surfaces, the two faces of a sharp
// edge plus either a third face or a cutting plane, let Meet solve it, and hand the resulting face
// parameters to the edge through GiveGuide. The solved points or the edge ends are then averaged
// where a target point or a common plane is needed, and smooth edges and free borders are placed
// last, since they follow from the sharp ones. Configurations that cannot be solved freeze the
// vertex, while broken preconditions throw.
void GuideCases::ComputeGuidesForMixCase() {
  if (vertex_.TouchesGivenGeometry()) vertex_.ThrowBadTopology();
  int smooth = 0, sharp = 0, free = 0;
  vertex_.GetEdgeCounts(smooth, sharp, free);
  // Detection runs only with exactly two free edges, a nonzero frsLevel and no buttonhole known
  // yet. It must come before the dispatch below, because a positive count takes priority over the
  // number of sharp edges.
  if (free == 2 && run_.frsLevel != 0 && !vertex_.answers_.nbButtonholes) vertex_.DetectButtonholes();
  if (vertex_.answers_.nbButtonholes > 0) return ComputeGuidesForButtonholes();
  const unsigned int tag = vertex_.GetVertex()->GetTag();
  vertex_.GetTrace() << "\nHvtx_MixCase_" << tag << " : NbSmooth" << smooth << "_NbSharp" << sharp << "_NbFree" << free;
  if (sharp < 1) vertex_.ThrowBadTopology();
  if (sharp == 1) return ComputeGuidesForMixCase_1sharp();
  if (sharp == 2) return ComputeGuidesForMixCase_2sharps();
  // Four or more sharp edges are only traced here. They take the same way as three, which loops
  // over however many sharp edges there are.
  if (sharp > 3) vertex_.GetTrace() << "\ncas ComputeGuidesForMixCase_4sharps pour " << tag;
  ComputeGuidesForMixCase_3sharps();
}

// Needs at least one buttonhole, one free and one sharp edge, and a target point that is not set
// yet. Without smooth edges the sharp and free ends are enough; with them, smooth sectors must
// exist, otherwise the vertex is frozen.
void GuideCases::ComputeGuidesForButtonholes() {
  int smooth = 0, sharp = 0, free = 0;
  vertex_.GetEdgeCounts(smooth, sharp, free);
  if (vertex_.answers_.nbButtonholes < 1 || vertex_.targetPoint_ || free == 0 || sharp == 0)
    vertex_.ThrowInvalidInput();
  if (smooth == 0) return ComputeGuidesForSharpAndFreeWithMP();
  vertex_.smoothSectors_.Size() == 0 ? vertex_.Freeze() : ComputeGuidesForSharpAndSmoothWithMP();
}

void GuideCases::ComputeGuidesForMixCase_1sharp() {
  if (vertex_.TouchesGivenGeometry()) vertex_.ThrowBadTopology();
  if (run_.isDebug) {
    VyrKroOutput& out = VyrKroOutput::GetOut();
    out << "\nFreeze de " << vertex_.GetVertex()->GetTag() << " car cas rare : ComputeGuidesForMixCase_1sharp"
        << " --- vivicite de la seule edge vive : ";
    for (VyrTopOpEdge* const edge : edges_) {
      if (vertex_.IsEdgeLocallySmooth(edge)) continue;
      out << " Edg_" << edge->GetEdge()->GetTag() << " = " << edge->GetAngleAt(&vertex_) * 180.0 / 3.1416;
    }
  }
  int smooth = 0, sharp = 0, free = 0;
  vertex_.GetEdgeCounts(smooth, sharp, free);
  // Of the vertices with one sharp edge, only the one with one smooth and two free edges is
  // solved, and only from the given version level on. For example, counts of 2 smooth, 1 sharp and
  // 2 free freeze the vertex.
  const bool isKnownCase = smooth == 1 && sharp == 1 && free == 2;
  if (!isKnownCase || !vertex_.IsAtLevel(VyrKroVersionLevel_TopHeal_R28SP1_CptG_Mixte112)) return vertex_.Freeze();
  ComputeGuidesForMixCase_1sharp2frees();
}

// Solves no corner: the ends of the two inner edges are taken as they stand in the topology, and
// the borders are then aligned on them.
void GuideCases::ComputeGuidesForMixCase_1sharp2frees() {
  if (vertex_.TouchesGivenGeometry()) vertex_.ThrowBadTopology();
  // Four edges with two free borders form an open fan, which has three faces: border, face, inner
  // edge, face, inner edge, face, border.
  if (faces_.Size() != 3) return vertex_.Freeze();
  VyrListPtrVyrTopHealEdge borders;
  VyrTopHealEdge *smooth = nullptr, *sharp = nullptr;
  for (VyrTopHealEdge* const edge : vertex_.GetHealEdges()) {
    if (edge->IsFreeBorder()) {
      borders.Append(edge);
    } else {
      (vertex_.IsEdgeLocallySmooth(edge) ? smooth : sharp) = edge;
    }
  }
  if (borders.Size() > 2) vertex_.ThrowBadTopology();
  if (VyrIsMissing({borders[1], borders[2], smooth, sharp})) return;
  // Keeping the ends as they are is acceptable only if the sharp and smooth edges already meet
  // within the resolution. A gap equal to the resolution freezes the vertex.
  if (vertex_.ComputeGapOfEdges({sharp, smooth}) >= run_.resolution) return vertex_.Freeze();
  smooth->SetEndSurParamsFromTopology(&vertex_);
  sharp->SetEndSurParamsFromTopology(&vertex_);
  // The inner edges were set just before, because each border takes its end from the inner edge
  // that shares its face. The sharp edge is preferred if both lie on that face.
  for (VyrTopHealEdge* const border : borders) {
    VyrTopOpFace* const face = border->GetFace1();
    if (!sharp->IsFaceOf(face) && !smooth->IsFaceOf(face)) vertex_.ThrowBadTopology();
    border->SetEndSurParamsFromFace(&vertex_, sharp->IsFaceOf(face) ? sharp : smooth);
  }
}

// ---- Two sharp edges

void GuideCases::ComputeGuidesForMixCase_2sharps() {
  if (vertex_.TouchesGivenGeometry()) vertex_.ThrowBadTopology();
  if (vertex_.IsAtLevel(VyrKroVersionLevel_TopHeal_R27SP1_MixCase_2) && vertex_.IsFreeLinked()) return vertex_.Freeze();
  VyrTopHealEdge* smooth = nullptr;
  VyrListPtrVyrTopHealEdge sharps;
  for (VyrTopHealEdge* const edge : vertex_.GetHealEdges()) {
    if (vertex_.IsEdgeLocallySmooth(edge)) {
      smooth = edge;
    } else {
      sharps.Append(edge);
    }
  }
  if (sharps.Size() > 2) vertex_.ThrowBadTopology();
  if (VyrIsMissing({smooth, sharps[1], sharps[2]})) return;
  VyrTopHealEdge *const a = sharps[1], *const b = sharps[2];
  if (ReconvergeOnSmoothEdge(smooth, a, b)) return;

  const CuttingPlane plane = MakePlaneAcross(a, b);
  // Past this test at least one sharp edge is not frozen, so the loop below either leaves early or
  // ends with a count of 1 or 2, and the division by count is defined.
  if (a->IsFrozen() && b->IsFrozen()) {
    return vertex_.FreezeFor(" car SharpAreFrozen dans  : ComputeGuidesForMixCase_2sharps");
  }

  VyrMathVector sum;
  int count = 0;
  for (VyrTopHealEdge* const edge : sharps) {
    if (edge->IsFrozen()) continue;
    VyrTopOpFace *const first = edge->GetFace1(), *const second = edge->GetFace2();
    // The search starts on each face midway between the sharp edge and its neighbour on that face,
    // and on the plane at its origin. The order of the surfaces matters: found[0] and found[1]
    // belong to the two faces, found[2] to the plane.
    Corner corner{{first->GetSurface(), second->GetSurface(), plane.GetSurface()},
                  {GetMiddleOn(first, edge, vertex_.GetAdjacentEdgeOnFace(edge, first)),
                   GetMiddleOn(second, edge, vertex_.GetAdjacentEdgeOnFace(edge, second)), plane.GetOrigin()}};
    if (!Meet(corner)) return vertex_.FreezeFor(" car RunIsKO dans  : ComputeGuidesForMixCase_2sharps");
    vertex_.GiveGuide(edge, first, corner.found[0], second, corner.found[1]);
    // Points are summed as vectors from the origin and turned back into a point after the loop.
    // Plane points at heights 1 and 3 give a target at height 2.
    sum += plane.GetSurface()->EvalPoint(corner.found[2]) - VyrMathO;
    ++count;
  }
  vertex_.SetTargetPoint(VyrMathO + sum / count);
  vertex_.PlaceSmoothEdges();
}

// A frozen edge imposes the plane, since its end can no longer move: the plane goes through that
// end, along its tangent, with a tested before b. If neither is frozen, the plane goes through the
// middle of both ends.
GuideSolvers::CuttingPlane GuideCases::MakePlaneAcross(VyrTopHealEdge* a, VyrTopHealEdge* b) {
  VyrGeoFactory& factory = *vertex_.GetContainer()->GetFactory();
  for (VyrTopHealEdge* const edge : {a, b}) {
    if (edge->IsFrozen()) return {factory, vertex_.GetEndOf(edge), edge->GetTangentAtVertex(&vertex_)};
  }
  const VyrMathVector tangentA = a->GetTangentAtVertex(&vertex_), tangentB = b->GetTangentAtVertex(&vertex_);
  // The tangents count as parallel when their angle is within twice the tolerance of 0 or of pi,
  // so the sense of the edges does not matter. With a tolerance of 0.01, angles of 0.015 and 3.13
  // both pass. A larger deviation is only traced, and the plane is built all the same.
  const double angle = tangentA.GetAngleTo(tangentB), least = 2 * vertex_.GetTolerance();
  if (angle >= least && VyrPI - angle >= least) {
    vertex_.GetTrace() << "\nIci on gelait pour le vtx " << vertex_.GetVertex()->GetTag()
                       << " car aretes sharp non tgtes dans  : ComputeGuidesForMixCase_2sharps";
  }
  return {factory, VyrMathPoint::Middle(vertex_.GetEndOf(a), vertex_.GetEndOf(b)), GetCommonWay(tangentB, tangentA)};
}

// Returns true only when the solver has found a result for all three edges, in which case the
// caller has nothing left to do. Every false leaves the caller free to go on with the general way.
bool GuideCases::ReconvergeOnSmoothEdge(VyrTopHealEdge* smooth, VyrTopHealEdge* a, VyrTopHealEdge* b) {
  if (!vertex_.IsAtLevel(VyrKroVersionLevel_TopHeal_R21SP1) || edges_.Size() != 3 || !smooth->IsSmooth()) return false;
  VyrTopHealFace* const face1 = VyrCastToStdHealObject(smooth->GetFace1());
  VyrTopHealFace* const face2 = VyrCastToStdHealObject(smooth->GetFace2());
  if (VyrIsMissing({vertex_.context_, face1, face2}) || a->IsFrozen() || b->IsFrozen()) return false;
  if (vertex_.IsAtLevel(VyrKroVersionLevel_TopHeal_R27SP4_CptGapLocal) && !smooth->IsGapLoaded()) smooth->ComputeGaps();
  const double gap = smooth->GetStoredGap();
  // A gap below the resolution always passes. A larger one must stay below both edgeTriggerGap and
  // ten resolutions. With a resolution of 0.001 and a trigger of 0.02, a gap of 0.005 passes and
  // one of 0.012 does not.
  if (gap >= run_.resolution && (gap >= run_.edgeTriggerGap || gap >= 10 * run_.resolution)) return false;

  VyrTopHealVertex* const other = VyrCastToHealObject(smooth->GetOtherVertex(&vertex_));
  // If the far end of the smooth edge is a scar too, it must have the same layout of one smooth
  // and two sharp edges, with nothing free. Otherwise this test is skipped.
  if (other && other->IsScar()) {
    int nbSmooth = 0, nbSharp = 0, nbFree = 0;
    other->GetEdgeCounts(nbSmooth, nbSharp, nbFree);
    if (nbSmooth != 1 || nbSharp != 2 || nbFree != 0) return false;
  }
  if (!VyrAs<VyrPLine>(smooth->GetPCurveOfFace(face1)) || !VyrAs<VyrPLine>(smooth->GetPCurveOfFace(face2))) {
    return false;
  }
  VyrTopHealFace* const across = VyrCastToStdHealObject(a->GetCommonFace(b));
  bool isFound = false;
  // An error from the solver counts as no result: isFound stays false, and the end data is
  // released below like after an ordinary failure.
  try {
    isFound = RunXCrvSurTwoFaces(smooth, a, b, across, face1, face2);
  } catch (const VyrError&) {
    // The general way is left.
  }
  if (isFound) {
    VyrGetHealContainer(&vertex_)->Change(smooth, VyrTopHealFrozen);
  } else {
    // An end takes one guide only.
    for (VyrTopHealEdge* const edge : {smooth, a, b}) edge->FreeEndData(&vertex_);
  }
  return isFound;
}

// The two sharp edges share the middle face, so the three faces of the vertex meet in a single
// corner. One solution therefore serves both edges, and no cutting plane or mean is needed.
void GuideCases::ComputeGuidesForMixCase_2sharps2frees() {
  const bool isAllowed = !vertex_.TouchesGivenGeometry() && !vertex_.HasFrozenEdge() && !vertex_.HasRemovedEdge() &&
                         faces_.Size() == 3 && run_.frsLevel != 0;
  if (!isAllowed) vertex_.ThrowInvalidInput();
  VyrListPtrVyrTopHealEdge borders, sharps;
  for (VyrTopHealEdge* const edge : vertex_.GetHealEdges()) {
    if (!edge->IsFreeBorder() && edge->IsSmooth()) vertex_.ThrowInvalidInput();
    (edge->IsFreeBorder() ? borders : sharps).Append(edge);
  }
  if (borders.Size() != 2 || sharps.Size() != 2) vertex_.ThrowInvalidInput();
  VyrTopOpFace* const common = sharps[1]->GetCommonFace(sharps[2]);
  VyrTopOpFace* const faces[2] = {sharps[1]->GetOtherFace(common), sharps[2]->GetOtherFace(common)};
  Corner corner{
      {faces[0]->GetSurface(), faces[1]->GetSurface(), common->GetSurface()},
      {GetParamOn(sharps[1], faces[0]), GetParamOn(sharps[2], faces[1]), GetMiddleOn(common, sharps[1], sharps[2])}};
  if (!Meet(corner)) return vertex_.FreezeFor(" car RunIsKO dans ComputeGuidesForMixCase_2sharps2frees");
  for (int i = 0; i < 2; ++i) {
    bool accepted = true;
    // Both guides use the same point on the common face, found[2], which makes the two sharp edges
    // end together. The lists count from 1 and the arrays from 0, hence i + 1. One refused guide
    // freezes the whole vertex.
    vertex_.GiveGuide(sharps[i + 1], faces[i], corner.found[i], common, corner.found[2], &accepted);
    if (accepted) continue;
    vertex_.GetTrace() << "\nGP defectueux pour V_ " << vertex_.GetVertex()->GetTag();
    return vertex_.Freeze();
  }
  for (VyrTopHealEdge* const border : borders) {
    border->SetEndSurParamsFromFace(&vertex_,
                                    VyrCastToHealObject(vertex_.GetAdjacentEdgeOnFace(border, border->GetFace1())));
  }
}

// ---- Three and more sharp edges

void GuideCases::ComputeGuidesForMixCase_3sharps() {
  const int nbEdges = edges_.Size();
  if (nbEdges < 4) vertex_.ThrowBadTopology();
  if (vertex_.IsFreeLinked()) return vertex_.FreezeFor(" car IsFreeLinked dans ComputeGuidesForMixCase_3sharps");
  if (vertex_.HasFrozenEdge()) return vertex_.FreezeFor(" car Frozen Edge dans ComputeGuidesForMixCase_3sharps");
  // The walk relies on neighbouring positions being neighbours round the vertex, with faces_[i]
  // lying between edge i and the next one.
  if (!vertex_.IsOrdered()) vertex_.ThrowBadTopology();

  const VyrListPtrVyrTopHealEdge edges = vertex_.GetHealEdges();
  // Wraps a position into 1 to nbEdges. With 5 edges, 0 becomes 5 and 6 becomes 1. Adding nbEdges
  // keeps the remainder from going negative.
  const auto goRound = [&](int position) { return 1 + (position - 1 + nbEdges) % nbEdges; };
  // Walks from an edge in steps of 1 or -1 to the nearest edge that is not locally smooth. Coming
  // back to the start means there is no second sharp edge, which is bad topology.
  const auto findSharp = [&](int from, int step) {
    int position = goRound(from + step);
    while (position != from && vertex_.IsEdgeLocallySmooth(edges_[position])) position = goRound(position + step);
    if (position == from) vertex_.ThrowBadTopology();
    return position;
  };
  VyrMathVector sum;
  int count = 0;
  for (int i = 1; i <= nbEdges; ++i) {
    if (vertex_.IsEdgeLocallySmooth(edges_[i])) continue;
    VyrTopOpFace *const after = faces_[i], *const before = faces_[goRound(i - 1)];
    // The faces on both sides of the edge with the one behind the next sharp edge, on either way round.
    const int next = findSharp(i, 1), previous = findSharp(i, -1);
    // Going backwards, the face behind the sharp edge is the one before it, hence previous - 1.
    // With edges 1, 2, 3 sharp and 4 smooth, edge 1 finds face 2 both ways and is solved once,
    // while edge 2 finds faces 3 and 4 and is solved twice.
    const int thirds[2] = {next, goRound(previous - 1)}, edgesThere[2] = {next, previous};
    const int nbSolutions = thirds[0] == thirds[1] ? 1 : 2;
    VyrSurParam onAfter[2], onBefore[2];
    for (int k = 0; k < nbSolutions; ++k) {
      VyrTopOpFace* const third = faces_[thirds[k]];
      Corner corner{
          {after->GetSurface(), before->GetSurface(), third->GetSurface()},
          {GetParamOn(edges[i], after), GetParamOn(edges[i], before), GetParamOn(edges[edgesThere[k]], third)}};
      if (!Meet(corner)) return vertex_.FreezeFor(" car RunIsKO dans ComputeGuidesForMixCase_3sharps");
      onAfter[k] = corner.found[0];
      onBefore[k] = corner.found[1];
    }
    // Two different third faces give two corners, so the edge takes the middle of both solutions
    // on each of its faces.
    if (nbSolutions == 2) {
      onAfter[0] = GetMiddle(*after->GetSurface(), onAfter[0], onAfter[1]);
      onBefore[0] = GetMiddle(*before->GetSurface(), onBefore[0], onBefore[1]);
    }
    vertex_.GiveGuide(edges[i], after, onAfter[0], before, onBefore[0]);
    sum += after->GetSurface()->EvalPoint(onAfter[0]) - VyrMathO;
    ++count;
  }
  // Guards the division below when no edge was sharp.
  if (count == 0) return VyrKronull();
  vertex_.SetTargetPoint(VyrMathO + sum / count);
  vertex_.PlaceSmoothEdges();
}

// ---- Around the mean of the sharp edges' ends

void GuideCases::ComputeGuidesForSharpWithMP(VyrTopHealEdge* edge, const VyrMathPoint& mean) {
  if (!vertex_.HasEdge(edge) || edge->IsFreeBorder() || edge->IsSmooth() || run_.flexibleMode)
    vertex_.ThrowInvalidInput();
  VyrTopOpFace *const a = edge->GetFace1(), *const b = edge->GetFace2();
  const CuttingPlane plane(*vertex_.GetContainer()->GetFactory(), mean, edge->GetTangentAtVertex(&vertex_));
  Corner corner{{a->GetSurface(), b->GetSurface(), plane.GetSurface()},
                {GetParamOn(edge, a), GetParamOn(edge, b), plane.GetOrigin()}};
  if (!Meet(corner)) return vertex_.FreezeFor(" car RunIsKO dans ComputeGuidesForSharpWithMP");
  bool accepted = true;
  vertex_.GiveGuide(edge, a, corner.found[0], b, corner.found[1], &accepted);
  if (accepted) return;
  vertex_.GetTrace() << "\nGP de amuvaise qualite pour V_ " << vertex_.GetVertex()->GetTag();
  vertex_.Freeze();
}

void GuideCases::ComputeGuidesForSharpAndSmoothWithMP() {
  const bool isAllowed = !vertex_.TouchesGivenGeometry() && !vertex_.HasRemovedEdge() &&
                         vertex_.smoothSectors_.Size() != 0 && run_.frsLevel != 0;
  if (!isAllowed) vertex_.ThrowInvalidInput();
  if (vertex_.HasFrozenEdge()) return vertex_.FreezeFor(" car Frozen Edge dans ComputeGuidesForSharpAndSmoothWithMP");
  VyrListPtrVyrTopHealEdge sharps;
  VyrMathVector sum;
  for (VyrTopHealEdge* const edge : vertex_.GetHealEdges()) {
    if (edge->IsFreeBorder() || vertex_.IsEdgeLocallySmooth(edge)) continue;
    sharps.Append(edge);
    sum += vertex_.GetEndOf(edge) - VyrMathO;
  }
  if (sharps.Size() == 0) vertex_.ThrowInvalidInput();
  // The mean of the sharp ends is itself the target point here, and is known before any guide is
  // solved. The list was checked for being empty, so the division is defined.
  const VyrMathPoint mean = VyrMathO + sum / sharps.Size();
  vertex_.SetTargetPoint(mean);
  for (VyrTopHealEdge* const edge : sharps) ComputeGuidesForSharpWithMP(edge, mean);
  vertex_.PlaceSmoothEdges();
}

void GuideCases::ComputeGuidesForSharpAndFreeWithMP() {
  const bool isAllowed = !vertex_.TouchesGivenGeometry() && !vertex_.HasRemovedEdge() && run_.frsLevel != 0;
  if (!isAllowed) vertex_.ThrowInvalidInput();
  if (vertex_.HasFrozenEdge()) return vertex_.FreezeFor(" car Frozen Edge dans ComputeGuidesForSharpAndFreeWithMP");
  VyrListPtrVyrTopHealEdge sharps, borders;
  VyrMathVector sum;
  for (VyrTopHealEdge* const edge : vertex_.GetHealEdges()) {
    if (edge->IsFreeBorder()) {
      borders.Append(edge);
      continue;
    }
    if (edge->IsSmooth()) vertex_.ThrowInvalidInput();
    sharps.Append(edge);
    sum += vertex_.GetEndOf(edge) - VyrMathO;
  }
  if (sharps.Size() == 0 || borders.Size() == 0) vertex_.ThrowInvalidInput();
  // This layout has a corner of its own, so the mean is not needed. The checks made so far already
  // cover what the called method demands about given geometry, frozen or removed edges and
  // frsLevel.
  if (sharps.Size() == 2 && borders.Size() == 2 && faces_.Size() == 3) return ComputeGuidesForMixCase_2sharps2frees();
  const VyrMathPoint mean = VyrMathO + sum / sharps.Size();
  for (VyrTopHealEdge* const edge : sharps) ComputeGuidesForSharpWithMP(edge, mean);
  // Borders come after the sharp edges, because each takes its end from the neighbouring edge on
  // its only face.
  for (VyrTopHealEdge* const border : borders) {
    border->SetEndSurParamsFromFace(&vertex_,
                                    VyrCastToHealObject(vertex_.GetAdjacentEdgeOnFace(border, border->GetFace1())));
  }
}
