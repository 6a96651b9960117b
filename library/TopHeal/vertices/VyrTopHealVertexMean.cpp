// Guide points around the mean of the sharp edges' ends, and those of a vertex that is smooth all round.
#include <algorithm>

#include "VyrErrors.h"
#include "VyrKroOutput.h"
#include "VyrSurface.h"
#include "VyrTopHealCasts.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealSmoothSector.h"
#include "VyrTopHealVertex.h"
#include "VyrTopOpContainer.h"

// Gives sharp edges their guide points by intersecting the two faces of an edge with a plane
// across it through a mean point. The callers average the ends of the sharp edges first, run that
// intersection edge by edge, and then treat the smooth edges or the free borders. An intersection
// that fails or a guide that is refused freezes the vertex, while unsuitable input throws. The
// last methods serve the crt mode: one gives an edge its guide from a point found on both faces,
// the other exchanges the edges and faces around the vertex.
void VyrTopHealVertex::ComputeGuidesForSharpWithMP(VyrTopHealEdge* edge, const VyrMathPoint& mean) {
  if (!HasEdge(edge) || edge->IsFreeBorder() || edge->IsSmooth() || run_.flexibleMode) ThrowInvalidInput();
  VyrTopOpFace *const a = edge->GetFace1(), *const b = edge->GetFace2();
  const CuttingPlane plane(*GetContainer()->GetFactory(), mean, edge->GetTangentAtVertex(this));
  // The order of the surfaces fixes the order of the results: found[0] belongs to face a, found[1]
  // to face b. The search starts from the edge's own parameters on both faces.
  Corner corner{{a->GetSurface(), b->GetSurface(), plane.GetSurface()},
                {GetParamOn(edge, a), GetParamOn(edge, b), plane.GetOrigin()}};
  if (!Meet(corner)) return FreezeFor(" car RunIsKO dans ComputeGuidesForSharpWithMP");
  bool accepted = true;
  GiveGuide(edge, a, corner.found[0], b, corner.found[1], &accepted);
  if (accepted) return;
  GetTrace() << "\nGP de amuvaise qualite pour V_ " << GetVertex()->GetTag();
  Freeze();
}

void VyrTopHealVertex::ComputeGuidesForSharpAndSmoothWithMP() {
  const bool isAllowed = !TouchesGivenGeometry() && !HasFrozenEdge() && !HasRemovedEdge() &&
                         smoothSectors_.Size() != 0 && run_.frsLevel != 0;
  if (!isAllowed) ThrowInvalidInput();
  VyrListPtrVyrTopHealEdge sharps;
  VyrMathVector sum;
  for (VyrTopHealEdge* const edge : GetHealEdges()) {
    // Borders and locally smooth edges must not pull the mean, since they get no plane of their
    // own.
    if (edge->IsFreeBorder() || IsEdgeLocallySmooth(edge)) continue;
    sharps.Append(edge);
    sum += GetEndOf(edge) - VyrMathO;
  }
  if (sharps.Size() == 0) ThrowInvalidInput();
  // Two sharp edges ending at x = 0 and x = 2 give a mean at x = 1, and both planes go through it.
  const VyrMathPoint mean = VyrMathO + sum / sharps.Size();
  SetTargetPoint(mean);
  for (VyrTopHealEdge* const edge : sharps) ComputeGuidesForSharpWithMP(edge, mean);
  PlaceSmoothEdges();
  if (healedCurvesStatus_ == kGuidesToCheck && !IsFrozen()) CheckGuides(false);
}

void VyrTopHealVertex::ComputeGuidesForSharpAndFreeWithMP() {
  const bool isAllowed = !TouchesGivenGeometry() && !HasFrozenEdge() && !HasRemovedEdge() && run_.frsLevel != 0;
  if (!isAllowed) ThrowInvalidInput();
  VyrListPtrVyrTopHealEdge sharps, borders;
  VyrMathVector sum;
  for (VyrTopHealEdge* const edge : GetHealEdges()) {
    if (edge->IsFreeBorder()) {
      borders.Append(edge);
      continue;
    }
    if (edge->IsSmooth()) ThrowInvalidInput();
    sharps.Append(edge);
    sum += GetEndOf(edge) - VyrMathO;
  }
  if (sharps.Size() == 0 || borders.Size() == 0) ThrowInvalidInput();
  // Here three faces can be met directly, so the mean is not needed.
  if (sharps.Size() == 2 && borders.Size() == 2 && faces_.Size() == 3) return ComputeGuidesForMixCase_2sharps2frees();
  const VyrMathPoint mean = VyrMathO + sum / sharps.Size();
  for (VyrTopHealEdge* const edge : sharps) ComputeGuidesForSharpWithMP(edge, mean);
  // Borders come last because a border is handed its neighbour on the face, and the loop above has
  // just treated the sharp ones.
  for (VyrTopHealEdge* const border : borders) {
    border->SetEndSurParamsFromFace(this, VyrCastToHealObject(GetAdjacentEdgeOnFace(border, border->GetFace1())));
  }
}

void VyrTopHealVertex::ComputeGuidesForSmoothCase() {
  const bool isSmooth = smoothSectors_.Size() == 1 && IsScar() && IsLocallyFullSmooth() && targetPoint_;
  const bool isInPlace = !TouchesGivenGeometry() || (edges_.Size() == 2 && IsFreeLinked());
  if (!isSmooth || !isInPlace) ThrowBadTopology();
  PlaceSmoothEdges();
}

void VyrTopHealVertex::PlaceSmoothEdges() {
  try {
    for (VyrTopOpSmoothSector* const sector : smoothSectors_) {
      VyrCastToHealSmoothSector(sector)->ComputeSmoothGuidePoints();
    }
  } catch (const VyrError&) {
    // At a pole or an apex there is no normal to follow, and no surface grows over its seam.
    if (run_.flexibleMode) throw;
    FreezeFor(" car RunIsKO dans ComputeSmoothGuidePoints");
  }
}

// ---- Around vanishing faces

void VyrTopHealVertex::ComputeGuidesForEdgeFromPoint(VyrTopHealEdge* edge, const VyrMathPoint& point) {
  if (!HasEdge(edge) || edge->IsFreeBorder() || run_.crt == 0) ThrowInvalidInput();
  VyrTopOpFace *const a = edge->GetFace1(), *const b = edge->GetFace2();
  VyrSurParam onA, onB;
  // The point has to be found on both faces before a guide is given; otherwise the edge is left as
  // it was and the call throws.
  if (!RunInclusionOnFace(point, VyrCastToStdHealObject(a), onA) ||
      !RunInclusionOnFace(point, VyrCastToStdHealObject(b), onB)) {
    ThrowBadTopology();
  }
  GiveGuide(edge, a, onA, b, onB);
}

void VyrTopHealVertex::ReplaceEdgesAndFacesForCrt(const VyrListPtrVyrTopHealEdge& edges,
                                                  const VyrListPtrVyrTopHealFace& faces, short code) {
  const int count = edges.Size();
  const bool hasRoom = (edges_.Size() == 3 || edges_.Size() == 4) && faces_.Size() == edges_.Size();
  if (run_.crt == 0 || count == 0 || count > 6 || faces.Size() != count || !hasRoom) {
    ThrowInvalidInput();
  }
  const VyrListPtrVyrTopHealEdge formerEdges = GetHealEdges();
  const VyrListPtrVyrTopHealFace formerFaces = GetHealFaces();
  const auto changes = [](VyrTopHealEdge* edge) { return edge->IsToVanish() || edge->HasReplacingFace(); };
  const auto vanishes = [](VyrTopHealFace* face) { return face->IsVanished(); };
  const auto isMergedAway = [](VyrTopHealEdge* edge) { return edge->GetMergedEdge() && !edge->GetReplacingEdge(); };
  // The exchange needs a former edge that vanishes or has a replacing face, a former face that has
  // vanished, and no new edge that was merged without a replacement.
  if (std::none_of(formerEdges.begin(), formerEdges.end(), changes) ||
      std::none_of(formerFaces.begin(), formerFaces.end(), vanishes) ||
      std::any_of(edges.begin(), edges.end(), isMergedAway)) {
    ThrowInvalidInput();
  }
  // The checks come before this step, so a refused call leaves the old neighbourhood untouched.
  edges_ = edges;
  faces_ = faces;
  // These cached answers described the former edges and would mislead later case choices, so they
  // go back to -1.
  isLocallyFullSmooth_ = isLocallyFullSharp_ = isMixed_ = isFreeLinked_ = -1;
  nbSmoothEdges_ = nbSharpEdges_ = nbFreeEdges_ = -1;
  crtCode_ = code;
}
