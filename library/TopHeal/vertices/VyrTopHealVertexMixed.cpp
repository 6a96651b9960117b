// Guide points where sharp and smooth edges meet.
#include <algorithm>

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
#include "VyrTopHealContext.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealSmoothSector.h"
#include "VyrTopHealVertex.h"

// Places guide points at vertices where sharp edges meet smooth edges or free borders. The entry
// method counts the edges, lets buttonholes take precedence, and otherwise chooses a case by the
// number of sharp edges. The cases with two or three sharp edges intersect surfaces through a
// Corner, pass the found parameters to the edges, average the points into the target and then let
// the smooth sectors follow that target. An arrangement that a case does not treat freezes the
// vertex, while a topology that breaks its assumptions throws.
void VyrTopHealVertex::ComputeGuidesForMixCase() {
  if (TouchesGivenGeometry()) ThrowBadTopology();
  int smooth = 0, sharp = 0, free = 0;
  GetEdgeCounts(smooth, sharp, free);
  // Detection needs exactly two free borders and a non-zero frsLevel, and it is not run again once
  // buttonholes have been found.
  if (free == 2 && run_.frsLevel != 0 && !answers_.nbButtonholes) DetectButtonholes();
  if (answers_.nbButtonholes > 0) return ComputeGuidesForButtonholes();
  const unsigned int tag = GetVertex()->GetTag();
  GetTrace() << "\nHvtx_MixCase_" << tag << " : NbSmooth" << smooth << "_NbSharp" << sharp << "_NbFree" << free;
  if (sharp < 1) ThrowBadTopology();
  if (sharp == 1) return ComputeGuidesForMixCase_1sharp();
  if (sharp == 2) return ComputeGuidesForMixCase_2sharps();
  // Four or more sharp edges are traced here and then share the method for three, which goes round
  // whatever number it finds.
  if (sharp > 3) GetTrace() << "\ncas ComputeGuidesForMixCase_4sharps pour " << tag;
  ComputeGuidesForMixCase_3sharps();
}

void VyrTopHealVertex::ComputeGuidesForButtonholes() {
  int smooth = 0, sharp = 0, free = 0;
  GetEdgeCounts(smooth, sharp, free);
  // No target may exist yet, as the mean of the sharp ends becomes the target in the smooth
  // branch.
  if (answers_.nbButtonholes < 1 || targetPoint_ || free == 0 || sharp == 0) ThrowInvalidInput();
  if (smooth == 0) return ComputeGuidesForSharpAndFreeWithMP();
  // Smooth edges without sectors freeze the vertex, because the method for sharp and smooth edges
  // throws when there is no sector.
  smoothSectors_.Size() == 0 ? Freeze() : ComputeGuidesForSharpAndSmoothWithMP();
}

void VyrTopHealVertex::ComputeGuidesForMixCase_1sharp() {
  if (TouchesGivenGeometry()) ThrowBadTopology();
  if (run_.isDebug) {
    VyrKroOutput& out = VyrKroOutput::GetOut();
    out << "\nFreeze de " << GetVertex()->GetTag() << " car cas rare : ComputeGuidesForMixCase_1sharp"
        << " --- vivicite de la seule edge vive : ";
    for (VyrTopOpEdge* const edge : edges_) {
      if (IsEdgeLocallySmooth(edge)) continue;
      out << " Edg_" << edge->GetEdge()->GetTag() << " = " << edge->GetAngleAt(this) * 180.0 / 3.1416;
    }
  }
  int smooth = 0, sharp = 0, free = 0;
  GetEdgeCounts(smooth, sharp, free);
  // One smooth edge, one sharp edge and two borders is the single arrangement treated here, and
  // that from the named level on; the rest freezes.
  const bool isKnownCase = smooth == 1 && sharp == 1 && free == 2;
  if (!isKnownCase || !IsAtLevel(VyrKroVersionLevel_TopHeal_R28SP1_CptG_Mixte112)) return Freeze();
  ComputeGuidesForMixCase_1sharp2frees();
}

void VyrTopHealVertex::ComputeGuidesForMixCase_1sharp2frees() {
  if (TouchesGivenGeometry()) ThrowBadTopology();
  // Four edges that open at two borders have three faces between them; another number means a
  // different arrangement.
  if (faces_.Size() != 3) return Freeze();
  VyrListPtrVyrTopHealEdge borders;
  VyrTopHealEdge *smooth = nullptr, *sharp = nullptr;
  for (VyrTopHealEdge* const edge : GetHealEdges()) {
    if (edge->IsFreeBorder()) {
      borders.Append(edge);
    } else {
      (IsEdgeLocallySmooth(edge) ? smooth : sharp) = edge;
    }
  }
  if (borders.Size() > 2) ThrowBadTopology();
  if (VyrIsMissing({borders[1], borders[2], smooth, sharp})) return;
  // No intersection is made in this case, so the two inner edges must already meet within the
  // resolution before their ends are taken from the topology.
  if (ComputeGapOfEdges({sharp, smooth}) >= run_.resolution) return Freeze();
  smooth->SetEndSurParamsFromTopology(this);
  sharp->SetEndSurParamsFromTopology(this);
  for (VyrTopHealEdge* const border : borders) {
    VyrTopOpFace* const face = border->GetFace1();
    if (!sharp->IsFaceOf(face) && !smooth->IsFaceOf(face)) ThrowBadTopology();
    // The inner edges are placed before the borders, which take their ends from them. Where both
    // inner edges lie on the border's face, the sharp one is preferred.
    border->SetEndSurParamsFromFace(this, sharp->IsFaceOf(face) ? sharp : smooth);
  }
}

// ---- Two sharp edges

void VyrTopHealVertex::ComputeGuidesForMixCase_2sharps() {
  if (TouchesGivenGeometry()) ThrowBadTopology();
  if (IsAtLevel(VyrKroVersionLevel_TopHeal_R27SP1_MixCase_2) && IsFreeLinked()) return Freeze();
  VyrTopHealEdge* smooth = nullptr;
  VyrListPtrVyrTopHealEdge sharps;
  for (VyrTopHealEdge* const edge : GetHealEdges()) {
    if (IsEdgeLocallySmooth(edge)) {
      smooth = edge;
    } else {
      sharps.Append(edge);
    }
  }
  if (sharps.Size() > 2) ThrowBadTopology();
  if (VyrIsMissing({smooth, sharps[1], sharps[2]})) return;
  VyrTopHealEdge *const a = sharps[1], *const b = sharps[2];
  // The special way is tried first. When it gives up it frees the ends it may have filled, so the
  // general way below can give guides again.
  if (ReconvergeOnSmoothEdge(smooth, a, b)) return;

  // A plane across the way of the sharp edges: a frozen one is not left.
  constexpr const char* kHere = " dans  : ComputeGuidesForMixCase_2sharps";
  const bool hasFrozen = a->IsFrozen() || b->IsFrozen();
  // With neither edge frozen this points to b, but it is read just where hasFrozen is true.
  VyrTopHealEdge* const frozen = a->IsFrozen() ? a : b;
  VyrMathPoint middle = VyrMathPoint::Middle(GetEndOf(a), GetEndOf(b));
  VyrMathVector way;
  if (hasFrozen) {
    // The plane goes through the frozen end and across its tangent, so that the edge which can
    // still move is brought to the one that cannot.
    middle = GetEndOf(frozen);
    way = frozen->GetTangentAtVertex(this);
  } else {
    const VyrMathVector tangentA = a->GetTangentAtVertex(this), tangentB = b->GetTangentAtVertex(this);
    const double angle = tangentA.GetAngleTo(tangentB), least = 2 * GetTolerance();
    // Tangents count as aligned near 0 and near half a turn alike. With a tolerance of 0.01 the
    // limit is 0.02, so an angle of 0.5 is traced; the work goes on all the same.
    if (angle >= least && VyrPI - angle >= least) {
      GetTrace() << "\nIci on gelait pour le vtx " << GetVertex()->GetTag() << " car aretes sharp non tgtes" << kHere;
    }
    way = GetCommonWay(tangentB, tangentA);
  }
  const CuttingPlane plane(*GetContainer()->GetFactory(), middle, way);
  // With both edges frozen the loop below would skip them both and the mean would be divided by a
  // count of zero.
  if (a->IsFrozen() && b->IsFrozen()) {
    return FreezeFor(" car SharpAreFrozen dans  : ComputeGuidesForMixCase_2sharps");
  }

  VyrMathVector sum;
  int count = 0;
  for (VyrTopHealEdge* const edge : sharps) {
    if (edge->IsFrozen()) continue;
    VyrTopOpFace *const first = edge->GetFace1(), *const second = edge->GetFace2();
    // The start parameters lie between the edge and its neighbour on the face, which leads the
    // search towards the inside of both faces.
    Corner corner{{first->GetSurface(), second->GetSurface(), plane.GetSurface()},
                  {GetMiddleOn(first, edge, GetAdjacentEdgeOnFace(edge, first)),
                   GetMiddleOn(second, edge, GetAdjacentEdgeOnFace(edge, second)), plane.GetOrigin()}};
    if (!Meet(corner)) return FreezeFor(" car RunIsKO dans  : ComputeGuidesForMixCase_2sharps");
    GiveGuide(edge, first, corner.found[0], second, corner.found[1]);
    // The point is read on the plane, the surface common to both intersections. When one edge is
    // frozen, count is 1 and the target is the point of the other edge.
    sum += plane.GetSurface()->EvalPoint(corner.found[2]) - VyrMathO;
    ++count;
  }
  SetTargetPoint(VyrMathO + sum / count);
  // The sectors follow the target, so it has to be set before this call.
  PlaceSmoothEdges();
}

// Tries to bring two sharp edges back onto the smooth edge between their faces, and returns
// whether that worked. The tests only read or load data, so an early refusal gives no guide to an
// edge.
bool VyrTopHealVertex::ReconvergeOnSmoothEdge(VyrTopHealEdge* smooth, VyrTopHealEdge* a, VyrTopHealEdge* b) {
  if (!IsAtLevel(VyrKroVersionLevel_TopHeal_R21SP1) || edges_.Size() != 3 || !smooth->IsSmooth()) return false;
  VyrTopHealFace* const face1 = VyrCastToStdHealObject(smooth->GetFace1());
  VyrTopHealFace* const face2 = VyrCastToStdHealObject(smooth->GetFace2());
  if (VyrIsMissing({context_, face1, face2}) || a->IsFrozen() || b->IsFrozen()) return false;
  // GetStoredGap reads what is stored, so from this level on a gap not yet loaded is computed
  // first.
  if (IsAtLevel(VyrKroVersionLevel_TopHeal_R27SP4_CptGapLocal) && !smooth->IsGapLoaded()) smooth->ComputeGaps();
  const double gap = smooth->GetStoredGap();
  // A gap below the resolution passes at once; a larger one must stay below both limits. With a
  // resolution of 0.001 and a trigger gap of 0.005, a gap of 0.004 passes and 0.006 is refused.
  if (gap >= run_.resolution && (gap >= run_.edgeTriggerGap || gap >= 10 * run_.resolution)) return false;

  VyrTopHealVertex* const other = VyrCastToHealObject(smooth->GetOtherVertex(this));
  if (other && other->IsScar()) {
    int nbSmooth = 0, nbSharp = 0, nbFree = 0;
    other->GetEdgeCounts(nbSmooth, nbSharp, nbFree);
    // A scar at the other end must show the same picture, one smooth and two sharp edges without
    // borders, since the smooth edge is frozen as a whole.
    if (nbSmooth != 1 || nbSharp != 2 || nbFree != 0) return false;
  }
  if (!VyrAs<VyrPLine>(smooth->GetPCurveOfFace(face1)) || !VyrAs<VyrPLine>(smooth->GetPCurveOfFace(face2))) {
    return false;
  }
  VyrTopHealFace* const across = VyrCastToStdHealObject(a->GetCommonFace(b));
  bool isFound = false;
  try {
    isFound = RunXCrvSurTwoFaces(smooth, a, b, across, face1, face2);
  } catch (const VyrError&) {
    // The general way is left.
  }
  if (isFound) {
    // The smooth edge now serves as the place the sharp ones were brought to, so it is frozen and
    // must not move again.
    VyrGetHealContainer(this)->Change(smooth, VyrTopHealFrozen);
  } else {
    // An end takes one guide only.
    for (VyrTopHealEdge* const edge : {smooth, a, b}) edge->FreeEndData(this);
  }
  return isFound;
}

void VyrTopHealVertex::ComputeGuidesForMixCase_2sharps2frees() {
  const bool isAllowed =
      !TouchesGivenGeometry() && !HasFrozenEdge() && !HasRemovedEdge() && faces_.Size() == 3 && run_.frsLevel != 0;
  if (!isAllowed) ThrowInvalidInput();
  VyrListPtrVyrTopHealEdge borders, sharps;
  for (VyrTopHealEdge* const edge : GetHealEdges()) {
    if (!edge->IsFreeBorder() && edge->IsSmooth()) ThrowInvalidInput();
    (edge->IsFreeBorder() ? borders : sharps).Append(edge);
  }
  if (borders.Size() != 2 || sharps.Size() != 2) ThrowInvalidInput();
  // The two sharp edges share one face, and the other face of each completes the three surfaces
  // that meet in a single point.
  VyrTopOpFace* const common = sharps[1]->GetCommonFace(sharps[2]);
  VyrTopOpFace* const faces[2] = {sharps[1]->GetOtherFace(common), sharps[2]->GetOtherFace(common)};
  Corner corner{
      {faces[0]->GetSurface(), faces[1]->GetSurface(), common->GetSurface()},
      {GetParamOn(sharps[1], faces[0]), GetParamOn(sharps[2], faces[1]), GetMiddleOn(common, sharps[1], sharps[2])}};
  if (!Meet(corner)) return FreezeFor(" car RunIsKO dans ComputeGuidesForMixCase_2sharps2frees");
  for (int i = 0; i < 2; ++i) {
    bool accepted = true;
    // Lists count from 1 and the arrays from 0, hence i + 1. Both edges get the same found[2] on
    // the common face, so they end at one place there.
    GiveGuide(sharps[i + 1], faces[i], corner.found[i], common, corner.found[2], &accepted);
    if (accepted) continue;
    GetTrace() << "\nGP defectueux pour V_ " << GetVertex()->GetTag();
    // The first edge may already hold its guide when the second is refused, so the vertex is
    // frozen as a whole.
    return Freeze();
  }
  for (VyrTopHealEdge* const border : borders) {
    border->SetEndSurParamsFromFace(this, VyrCastToHealObject(GetAdjacentEdgeOnFace(border, border->GetFace1())));
  }
}

// ---- Three and more sharp edges

void VyrTopHealVertex::ComputeGuidesForMixCase_3sharps() {
  const int nbEdges = edges_.Size();
  if (nbEdges < 4) ThrowBadTopology();
  if (IsFreeLinked()) return FreezeFor(" car IsFreeLinked dans ComputeGuidesForMixCase_3sharps");
  if (HasFrozenEdge()) return FreezeFor(" car Frozen Edge dans ComputeGuidesForMixCase_3sharps");
  if (!IsOrdered()) ThrowBadTopology();

  const VyrListPtrVyrTopHealEdge edges = GetHealEdges();
  // Wraps a position into 1 to nbEdges: with five edges, 0 becomes 5 and 6 becomes 1.
  const auto goRound = [&](int position) { return 1 + (position - 1 + nbEdges) % nbEdges; };
  // Walks round from an edge, over the smooth ones, to the next sharp edge. Coming back to the
  // start means there is no other sharp edge, and the search throws.
  const auto findSharp = [&](int from, int step) {
    int position = goRound(from + step);
    while (position != from && IsEdgeLocallySmooth(edges_[position])) position = goRound(position + step);
    if (position == from) ThrowBadTopology();
    return position;
  };
  VyrMathVector sum;
  int count = 0;
  for (int i = 1; i <= nbEdges; ++i) {
    if (IsEdgeLocallySmooth(edges_[i])) continue;
    // Face i lies between edges i and i + 1, so an edge has its own position's face on one side
    // and the preceding face on the other.
    VyrTopOpFace *const after = faces_[i], *const before = faces_[goRound(i - 1)];
    // The faces on both sides of the edge with the one behind the next sharp edge, on either way round.
    const int next = findSharp(i, 1), previous = findSharp(i, -1);
    // Take five edges with 1, 3 and 4 sharp. For edge 1 both ways lead to face 3, so there is one
    // solution. For edge 3 they lead to faces 4 and 5, which are joined by smooth edge 5, so there
    // are two.
    const int thirds[2] = {next, goRound(previous - 1)}, edgesThere[2] = {next, previous};
    const int nbSolutions = thirds[0] == thirds[1] ? 1 : 2;
    VyrSurParam onAfter[2], onBefore[2];
    for (int k = 0; k < nbSolutions; ++k) {
      VyrTopOpFace* const third = faces_[thirds[k]];
      Corner corner{
          {after->GetSurface(), before->GetSurface(), third->GetSurface()},
          {GetParamOn(edges[i], after), GetParamOn(edges[i], before), GetParamOn(edges[edgesThere[k]], third)}};
      if (!Meet(corner)) return FreezeFor(" car RunIsKO dans ComputeGuidesForMixCase_3sharps");
      onAfter[k] = corner.found[0];
      onBefore[k] = corner.found[1];
    }
    if (nbSolutions == 2) {
      // Two third faces give two corners, so the guide is placed midway between them on both faces
      // and favours neither way round.
      onAfter[0] = GetMiddle(*after->GetSurface(), onAfter[0], onAfter[1]);
      onBefore[0] = GetMiddle(*before->GetSurface(), onBefore[0], onBefore[1]);
    }
    GiveGuide(edges[i], after, onAfter[0], before, onBefore[0]);
    // The loop reads the mean from the face after the edge; the point on the face before it does
    // not enter the target.
    sum += after->GetSurface()->EvalPoint(onAfter[0]) - VyrMathO;
    ++count;
  }
  if (count == 0) return VyrKronull();
  SetTargetPoint(VyrMathO + sum / count);
  PlaceSmoothEdges();
  if (healedCurvesStatus_ == kGuidesToCheck && !IsFrozen()) CheckGuides(false);
}
