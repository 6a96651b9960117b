// When a vertex keeps its place, how the healed zone grows around it, and what its neighbourhood allows.
#include <algorithm>

#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrTopHealCasts.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealContext.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealVertex.h"

// Settles whether a vertex stays where it is, and answers the questions about its surroundings
// that this and the guide computation rest on. Freezing goes through the container, the vertex
// first and then each edge not yet frozen, and is refused in flexible mode. A frozen edge can hold
// its vertex through PropagFrozenComputation; if none does, CheckGuides still has its say. Costly
// answers are kept in answers_, and those on given and transformed geometry are asked again when
// cells have been added.
void VyrTopHealVertex::Freeze() {
  if (run_.flexibleMode) ThrowBadTopology();
  VyrTopHealContainer* const container = VyrGetHealContainer(this);
  container->FreezeVertexAndList(this);
  for (VyrTopHealEdge* const edge : GetHealEdges()) {
    if (!edge->IsFrozen()) container->FreezeEdgeAndList(edge);
  }
}

bool VyrTopHealVertex::FreezeForBigGapAndSmallEdge() {
  if (!IsAtLevel(VyrKroVersionLevel_TopHeal_R17SP3)) return false;
  if (!IsScar()) ThrowBadTopology();
  // Completes the vertex and fills gaps_.present, so it has to run before the edges are listed and
  // compared with the gap.
  ComputeGap(true, false);
  for (VyrTopHealEdge* const edge : GetHealEdges()) {
    // An edge counts if it is already frozen and shorter than the gap. At a gap of 0.05 a frozen
    // edge of 0.03 freezes the vertex, while one of exactly 0.05 does not.
    if (!edge->IsFrozen() || edge->GetVertexDistance() >= gaps_.present) continue;
    VyrKroOutput::GetOut() << "\nVyrTopHealVertex::FreezeForBigGapAndSmallEdge - freeze car length = "
                           << edge->GetVertexDistance() << " < _Gap = " << gaps_.present
                           << " pour l'edge : " << edge->GetEdge()->GetTag() << "\n";
    FreezeFor(" car FreezeForBigGapAndSmallEdge");
    return true;
  }
  return false;
}

// An edge over a gap that the run had to freeze holds its vertex with all edges there; those without a gap hold nothing
// in their turn. Nor do smooth ones, whose steps stay anyway, but in older models, and the corner of three faces is not
// held: they have one point in common whatever the edge does. A body would else stay as it is for one place that cannot
// be healed.
void VyrTopHealVertex::PropagFrozenComputation() {
  const bool isCorner = edges_.Size() == 3 && faces_.Size() == 3 && IsLocallyFullSharp();
  if (IsFree() || IsLocallyFullSmooth() || isCorner) return;
  const VyrListPtrVyrTopHealEdge edges = GetHealEdges();
  const VyrTopHealContainer* const container = VyrGetHealContainer(this);
  const bool stepsHold = !IsAtLevel(VyrKroVersionLevel_TopHeal_NearestRim);
  const auto holds = [&](VyrTopHealEdge* edge) {
    if (!container->IsListedFrozenEdge(edge) || (edge->IsSmooth() && !stepsHold)) return false;
    // Gaps are computed on demand, and just for edges that passed the tests above, because the
    // answer below reads the stored value.
    if (!edge->IsGapLoaded()) edge->ComputeGaps();
    return edge->IsStoredGapAboveTrigger();
  };
  // No edge holding the vertex does not yet mean that it may move: CheckGuides can still freeze it
  // when the guides lie too far apart.
  if (std::none_of(edges.begin(), edges.end(), holds)) return CheckGuides();
  Freeze();
  GetTrace() << "\nHVTx frozen via PropagFrozenComputation";
}

void VyrTopHealVertex::CreateObjectForPropagation() {
  const bool isGrowing = cellType_ == VyrTopHealBorder && context_ && !context_->GetSmoothOnly();
  // Besides a scar, a border vertex may be completed too, provided its context does not limit
  // growth to smooth edges.
  if (!IsScar() && !isGrowing) ThrowBadTopology();
  Complete();
}

void VyrTopHealVertex::CreateFrozenObjectForPropagation() {
  if (cellType_ != VyrTopHealBorder) ThrowBadTopology();
  // Complete runs with the frozen state as the one for creation. The former state is put back
  // afterwards, so that later completions are not affected.
  const VyrTopHealState before = std::exchange(stateForCreation_, VyrTopHealFrozen);
  Complete();
  stateForCreation_ = before;
}

// ---- Questions about the neighbourhood

void VyrTopHealVertex::GetEdgeCounts(int& smooth, int& sharp, int& free) {
  const VyrListPtrVyrTopHealEdge edges = GetHealEdges();
  const auto isGone = [](const VyrTopHealEdge* edge) { return edge->IsVanished() || edge->IsUnsolved(); };
  // An unsolved edge leads to the count below in flexible mode only. Once there, for whatever
  // reason, isGone leaves unsolved edges out in either mode.
  const auto isMissing = [this](const VyrTopHealEdge* edge) {
    return edge->IsVanished() || (run_.flexibleMode && edge->IsUnsolved());
  };
  if (std::none_of(edges.begin(), edges.end(), isMissing)) {
    return VyrTopOpVertex::GetEdgeCounts(smooth, sharp, free);
  }
  if (!IsComplete()) ThrowBadTopology();
  smooth = sharp = free = 0;
  for (VyrTopHealEdge* const edge : edges) {
    // A free border is counted as free before its smoothness is asked. One vanished, one border,
    // one smooth and one sharp edge give 1 for each count.
    if (!isGone(edge)) ++(edge->IsFreeBorder() ? free : IsEdgeLocallySmooth(edge) ? smooth : sharp);
  }
}

bool VyrTopHealVertex::IsSimplifiable() {
  if (VyrIsMissing({context_})) return false;
  int smooth = 0, sharp = 0, free = 0;
  GetEdgeCounts(smooth, sharp, free);
  const int mode = run_.simplificationMode;
  // Mode 1 wants two sharp edges and nothing else; mode 2 wants two smooth ones without sharp ones
  // and leaves the number of free borders open.
  const bool isCandidate =
      (mode == 1 && sharp == 2 && smooth == 0 && free == 0) || (mode == 2 && sharp == 0 && smooth == 2);
  return isCandidate && !HasPole();
}

bool VyrTopHealVertex::NeedsSmoothSector() {
  if (given_.target || IsWire()) return false;
  // Outside flexible mode nothing further is asked; the tests below concern given curves and
  // faces.
  if (!run_.flexibleMode) return true;
  for (const VyrTopHealEdge* const edge : GetHealEdges()) {
    const bool isLaidDown = edge->HasLaydownCurve() && IsAtLevel(VyrKroVersionLevel_FlexPlus_R26SP4_SmoothReplace);
    if (edge->HasResCurve() || edge->IsCanonicalTangent() || edge->IsIsoparametric() || isLaidDown) return false;
  }
  if (!TouchesGivenGeometry()) return true;
  int smooth = 0, sharp = 0, free = 0;
  GetEdgeCounts(smooth, sharp, free);
  // One smooth and two sharp edges without a border is the pattern that
  // ComputeGuidesForFlexSharpCase handles, and it does without a smooth sector.
  return smooth != 1 || sharp != 2 || free != 0;
}

// The two answers are separate: the result says whether to resolve the four borders, while done is
// set just for a vertex with the neutral creation state, where the matter is closed although the
// result is false.
bool VyrTopHealVertex::ResolveFourBorderEdges(bool& done) {
  done = false;
  if (isoParametricLevel_ == 2 || AllEdgesHaveInputPoec()) return false;
  if (IsAtLevel(VyrKroVersionLevel_FlexPlus_R26SP4_SmoothReplace) && IsLaydownCovered()) return false;
  if (IsAtLevel(VyrKroVersionLevel_TopHeal_R21SP1) && stateForCreation_ == VyrTopHealNtrl) {
    done = true;
    return false;
  }
  if (IsAtLevel(VyrKroVersionLevel_TopHeal_R22SP4) && given_.target) return false;
  return !IsAtLevel(VyrKroVersionLevel_FlexPlus_R25SP1) || (!given_.border && !given_.moved);
}

bool VyrTopHealVertex::IsLaydownCovered() {
  if (!run_.flexibleMode) return false;
  if (!IsComplete()) ThrowBadTopology();
  if (!answers_.isLaydownCovered) {
    VyrListPtrVyrTopOpFace needed, covered;
    for (VyrTopHealEdge* const edge : GetHealEdges()) {
      if (!edge->HasLaydownCurve() && !edge->HasSpecialFace()) continue;
      for (int i = 1; i <= edge->GetNbFaces(); ++i) {
        VyrTopOpFace* const face = edge->GetFace(i);
        // A laydown curve covers the flexible faces of its edge even if that edge has a special
        // face too. With A and B needed and only A covered the answer is no; with nothing needed
        // it is yes.
        if (face && face->IsFlexible()) (edge->HasLaydownCurve() ? covered : needed).Append(face);
      }
    }
    answers_.isLaydownCovered =
        std::all_of(needed.begin(), needed.end(), [&](VyrTopOpFace* face) { return covered.Locate(face) != 0; });
  }
  return *answers_.isLaydownCovered;
}

namespace {
// A "no" holds as long as the vertex has the same number of cells around it.
template <class Compute>
bool AskAgainForNewCells(int& kept, int nbCells, Compute compute) {
  // A yes is stored as 1 and stays. A no is stored as the negative number of cells: -5 is trusted
  // while there are 5 cells and asked again at 6, since a new neighbour may change it.
  if (kept != 1 && kept != -nbCells) kept = compute() ? 1 : -nbCells;
  return kept == 1;
}
}  // namespace

bool VyrTopHealVertex::TouchesGivenGeometry() {
  const int nbCells = faces_.Size() + edges_.Size();
  // Returns before the kept answer is touched, so a vertex without cells stores no early no.
  if (!run_.flexibleMode || nbCells == 0) return false;
  return AskAgainForNewCells(answers_.touchesGivenGeometry, nbCells, [this] {
    const VyrListPtrVyrTopHealFace faces = GetHealFaces();
    const VyrListPtrVyrTopHealEdge edges = GetHealEdges();
    // A flexible face that is also transformed does not count here but in TouchesTransformedFace,
    // so a vertex may answer yes to either question alone.
    return std::any_of(faces.begin(), faces.end(),
                       [](VyrTopHealFace* face) { return face->IsFlexible() && !face->IsTransformed(); }) ||
           std::any_of(edges.begin(), edges.end(), [](VyrTopHealEdge* edge) {
             return edge->HasResCurve() && !edge->IsResCurveOnNonFlaggedFaces();
           });
  });
}

bool VyrTopHealVertex::TouchesTransformedFace() {
  const int nbCells = faces_.Size() + edges_.Size();
  if (!run_.flexibleMode || nbCells == 0) return false;
  return AskAgainForNewCells(answers_.touchesTransformedFace, nbCells, [this] {
    const VyrListPtrVyrTopHealFace faces = GetHealFaces();
    return std::any_of(faces.begin(), faces.end(), [](VyrTopHealFace* face) { return face->IsTransformed(); });
  });
}
