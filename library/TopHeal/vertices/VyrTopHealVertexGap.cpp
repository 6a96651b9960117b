// How far the ends of the edges at a vertex lie apart, and the checks that rest on it.
#include <algorithm>

#include "VyrDistanceMinPtCrv.h"
#include "VyrEdgeCurve.h"
#include "VyrInfoTopObject.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrMathConstants.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrTopHealCasts.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealVertex.h"

// Measures how far apart the edges end at a vertex, and judges guides, healed curves and results
// by that gap. ComputeGap takes it from the container's record or from the target points, or else
// compares the ends through RaiseGap; SaveGapInfo writes it back to the record. In gaps_,
// isComplete marks a final value, while nbEdges tells how many edges a provisional one was
// measured on. The checks then freeze the vertex, mark it for relimitation or throw.
void VyrTopHealVertex::ComputeGap(bool buildFirst, bool createNeutral) {
  if (gaps_.isComplete) return;
  if (gaps_.present > 0) {
    if (gaps_.nbEdges == 0) ThrowBadTopology();
  } else if (auto* const info = static_cast<VyrInfoTopVertex*>(GetContainer()->GetInfoOfCell(GetVertex()))) {
    gaps_.present = info->GetGap();
    gaps_.isComplete = info->GetFlag();
    shell_ = info->GetShellBody();
  }
  if (gaps_.isComplete) return;

  // When a target point has replaced an earlier one, the gap is the distance between the two and
  // the edges are not compared.
  if (given_.targetBefore) {
    if (!given_.target) return VyrKronull();
    gaps_.present = given_.target->DistanceTo(*given_.targetBefore);
    gaps_.isComplete = true;
    return;
  }
  if (buildFirst) {
    const VyrTopHealState before = stateForCreation_;
    if (createNeutral) stateForCreation_ = VyrTopHealNtrl;
    SetShellConflict(true);
    Complete();
    stateForCreation_ = before;
    // A vertex in conflict between shells gets a final gap of zero, so it is not measured again.
    if (HasShellConflict()) {
      gaps_.present = 0;
      gaps_.isComplete = true;
      return;
    }
  } else if (edges_.Size() == gaps_.nbEdges) {
    // A provisional gap holds for the number of edges it was measured on: with 4 edges it is kept,
    // and a fifth has it measured anew.
    return;
  } else if (edges_.Size() == 1) {
    // A single edge is not compared with anything. The zero stays provisional, as further edges
    // may still arrive.
    gaps_.present = 0;
    return;
  }
  RaiseGap(GetHealEdges(), gaps_.present);
  if (buildFirst) {
    // Only a vertex completed in this call can have a final gap; otherwise the number of edges is
    // noted so that a later call can tell whether any were added.
    gaps_.isComplete = true;
  } else {
    gaps_.nbEdges = edges_.Size();
  }
}

// Evaluates every parameter curve of each edge at the vertex and compares each point with those
// before it, so each pair is met once. The gap is only ever raised: ends at 0, 0.02 and 0.05 on a
// line lift a gap of 0 to 0.05 and leave one of 0.08 alone.
void VyrTopHealVertex::RaiseGap(const VyrListPtrVyrTopHealEdge& edges, double& gap) {
  std::vector<VyrMathPoint> points;
  for (VyrTopHealEdge* const edge : edges) {
    if (!edge->HasFaces()) ThrowBadTopology();
    const VyrPointOnEdgeCurve* const end = GetVertex()->GetPointOnEdge(edge->GetEdge());
    if (VyrIsMissing({end})) continue;
    // The position of this walk is kept in the edge, so an earlier walk would otherwise decide
    // where this one starts.
    edge->ResetPCurveIterator();
    while (const VyrPCurve* const pcurve = edge->NextPCurve()) {
      VyrCrvParam param;
      if (!end->GetCrvParamOn(pcurve, param)) ThrowBadTopology();
      const VyrMathPoint point = pcurve->EvalPoint(param);
      for (const VyrMathPoint& other : points) gap = std::max(gap, point.DistanceTo(other));
      points.push_back(point);
    }
  }
}

// Measures a chosen part of the edges without touching gaps_. Each must belong to this vertex and
// have faces.
double VyrTopHealVertex::ComputeGapOfEdges(const VyrListPtrVyrTopHealEdge& edges) {
  const auto isKnown = [this](VyrTopHealEdge* edge) { return HasEdge(edge) && edge->HasFaces(); };
  if (edges.Size() > edges_.Size() || !std::all_of(edges.begin(), edges.end(), isKnown)) ThrowInvalidInput();
  double gap = 0;
  RaiseGap(edges, gap);
  return gap;
}

void VyrTopHealVertex::SaveGapInfo() {
  // Refuses to store a gap that was never measured, or a provisional one that cannot say how many
  // edges it covers.
  if (gaps_.present == -1 || (!gaps_.isComplete && gaps_.nbEdges == 0)) ThrowBadTopology();
  VyrInfoTopVertex* const info = VyrGetHealContainer(this)->CreateInfoTopVertex(GetVertex());
  info->SetGap(gaps_.present);
  info->SetFlag(gaps_.isComplete);
  info->SetShellBody(shell_);
}

bool VyrTopHealVertex::IsBorderPointAway() {
  if (!answers_.isBorderPointAway) {
    VyrMathPoint mean;
    if (given_.border) GetAveragePoint(mean);
    // Without a border point the answer is no, and the average point is neither computed nor used.
    answers_.isBorderPointAway = given_.border && mean.DistanceTo(*given_.border) > run_.resolution;
  }
  return *answers_.isBorderPointAway;
}

// Two borders that run side by side between the same vertices leave a slit.
void VyrTopHealVertex::DetectButtonholes() {
  if (answers_.nbButtonholes || !IsComplete()) ThrowInvalidInput();
  // Set to zero before the early return, so a vertex with two edges or fewer also counts as
  // examined.
  int& count = answers_.nbButtonholes.emplace(0);
  if (edges_.Size() <= 2) return;
  const auto measure = [this](const VyrMathPoint& point, VyrTopOpEdge* edge, const VyrCrvLimits& limits) {
    const std::unique_ptr<VyrDistanceMinPtCrv> distance(VyrCreateDistanceMinLim(
        GetContainer()->GetFactory(), GetSoftwareConfiguration(), point, edge->GetEdgeCurve(), limits));
    distance->Run();
    return distance->GetDistance();
  };
  VyrListPtrVyrTopOpEdge paired;
  for (int i = 1; i <= edges_.Size(); ++i) {
    VyrTopOpEdge* const edge = edges_[i];
    if (paired.Locate(edge) || !edge->IsFreeBorder()) continue;
    for (int j = i + 1; j <= edges_.Size(); ++j) {
      VyrTopOpEdge* const other = edges_[j];
      if (!other->IsFreeBorder() || other->GetOtherVertex(this) != edge->GetOtherVertex(this)) continue;
      // A partner is not taken as a first edge later on. With borders A, B and C to the same
      // vertex, A is compared with B and with C, but B is not compared with C.
      paired.Append(other);
      VyrMathPoint middle, otherMiddle;
      VyrCrvLimits limits, otherLimits;
      edge->GetMidPoint(middle, limits);
      other->GetMidPoint(otherMiddle, otherLimits);
      // Measured both ways, from the middle of each border to the other curve, since the two
      // distances can differ.
      const double width = measure(otherMiddle, edge, limits), otherWidth = measure(middle, other, otherLimits);
      const double least = 100 * (width + otherWidth);
      // The slit must be narrow as such and also narrow for its length. At a resolution of 0.001
      // both widths must stay below 0.1, and widths of 0.02 and 0.03 need both borders longer than
      // 5.
      if (std::max(width, otherWidth) < 100 * run_.resolution &&
          std::min(edge->GetLength(), other->GetLength()) > least) {
        ++count;
      }
    }
  }
  if (count == 0) return;
  VyrKroOutput::GetOut() << "\nBoutonniere detectee pour V_" << GetVertex()->GetTag();
  if (count > 1) VyrKroOutput::GetOut() << "  avec " << count << " boutonnieres liees au sommet";
}

// ---- Checks

void VyrTopHealVertex::CheckTwoEdgePoecs() {
  if (!IsComplete() || edges_.Size() != 2) ThrowInvalidInput();
  const VyrListPtrVyrTopHealEdge edges = GetHealEdges();
  const VyrPointOnEdgeCurve* const first = edges[1]->GetHealedPoecAtVertex(this);
  const VyrPointOnEdgeCurve* const second = edges[2]->GetHealedPoecAtVertex(this);
  if (VyrIsMissing({first, second})) return;
  const double distance = first->GetMathPoint().DistanceTo(second->GetMathPoint());
  if (distance <= run_.resolution) return;
  // The gap is worked out just when the healed ends differ by more than the resolution; they may
  // then lie no farther apart than the old ends did.
  if (!HasGap()) ComputeGap(true, false);
  if (distance > gaps_.present) ThrowBadTopology();
}

void VyrTopHealVertex::CheckGuides() {
  if (run_.flexibleMode) return;  // there nothing stays as it is
  // Completing the vertex can add edges, so this has to come before the list is taken.
  ComputeGap(true, false);
  const VyrListPtrVyrTopHealEdge edges = GetHealEdges();
  const auto isFlatFold = [this](VyrTopHealEdge* edge) {
    constexpr double kFlat = VyrPI / 6;
    if (edge->IsFreeBorder() || IsEdgeLocallySmooth(edge)) return false;
    const double angle = edge->GetAngleAt(this);
    // A fold is flat within 30 degrees of either a straight or a fully closed one: 170 degrees
    // gives 10 and counts as flat.
    return std::min(angle, VyrPI - angle) < kFlat;
  };
  // In gaps. Over a step a fold moves little more than that aside, but of two that are flat each may go its own way.
  const auto isSharp = [this](VyrTopHealEdge* edge) { return edge->IsFreeBorder() || !IsEdgeLocallySmooth(edge); };
  // One without a gap has nothing to close by that.
  const auto isOpenFold = [&](VyrTopHealEdge* edge) {
    return isFlatFold(edge) && edge->GetEdgeCurve()->GetGap() > run_.resolution;
  };
  // Two edges that are borders or folds, with at least one of them flat and open, are taken as a
  // single fold running through, and keep the wider limit.
  const bool isOneFold = IsAtLevel(VyrKroVersionLevel_TopHeal_FlatFolds) &&
                         std::ranges::count_if(edges, isSharp) == 2 && std::ranges::any_of(edges, isOpenFold);
  const double most = !isOneFold && std::ranges::any_of(edges, isFlatFold) ? 1.2 : 3;
  // With a gap of 0.1, a resolution of 0.001 and a trigger of 0.05 guides may lie 0.301 apart, or
  // 0.121 with the narrow factor. The trigger is the floor for very small gaps.
  const double farthest = std::max(most * gaps_.present + run_.resolution, run_.vertexTriggerGap);
  std::vector<VyrMathPoint> guides;
  for (VyrTopHealEdge* const edge : edges) {
    VyrMathPoint guide;
    if (edge->IsFrozen()) {
      // A frozen edge does not move, so its present end takes the place of a guide and the others
      // must come near it.
      guide = GetEndOf(edge);
    } else if (!GetGuidePoint(edge, guide)) {
      continue;
    }
    const auto isApart = [&](const VyrMathPoint& other) { return guide.DistanceTo(other) > farthest; };
    // Each guide is compared with all before it, and one pair too far apart freezes the vertex
    // without a look at the rest.
    if (std::ranges::any_of(guides, isApart)) return FreezeFor(" car les aretes s'ecartent");
    guides.push_back(guide);
  }
}

void VyrTopHealVertex::CheckHealedCurves() {
  if (healedCurvesAreChecked_) return;
  if (run_.flexibleMode) ThrowInvalidInput();
  // Set before the early returns, so a vertex that turns out not to be a scar is not looked at
  // again either.
  healedCurvesAreChecked_ = true;
  if (!IsScar()) return;
  VyrKroOutput& out = GetTrace();
  const unsigned int tag = GetVertex()->GetTag();
  out << "\n============================================================================ HVtx_" << tag;
  // The distances are examined only where an intersection failed or an edge is frozen; otherwise
  // the status stays as it was.
  if (!HasFailedIntersectionEdge() && !HasFrozenEdge()) return;
  healedCurvesStatus_ = kChecked;
  const double gap = GetGap();
  VyrMathPoint mean;
  GetAveragePoint(mean);
  out << "\nHVtx_" << tag << " : ComputedGap : " << gap << "\nHVtx_" << tag << " : distances ";
  for (VyrTopHealEdge* const edge : GetHealEdges()) {
    if (edge->GetNbKO() > 0 || edge->IsFrozen()) continue;
    const VyrMathPoint end = GetEndOf(edge);
    out << "\n---HEdg_" << edge->GetEdge()->GetTag() << " : "
        << "    dist(OrigPt, BaryMP) = " << end.DistanceTo(mean);
    VyrMathPoint guide;
    if (!GetGuidePoint(edge, guide)) continue;
    const double distance = mean.DistanceTo(guide);
    out << " dist2(OrigPt,MGPt) = " << end.DistanceTo(guide) << " dist2(BaryMP,MGPt) = " << distance;
    // Both limits must be reached. With a gap of 0.02, a resolution of 0.001 and a trigger of
    // 0.05, a guide 0.03 from the average point exceeds the gap but not the trigger, and nothing
    // is relimited.
    if (distance >= gap + run_.resolution && distance >= run_.vertexTriggerGap) healedCurvesStatus_ = kRelimitation;
  }
}

void VyrTopHealVertex::CheckRlncEdges() {
  if (run_.flexibleMode) ThrowInvalidInput();
  if (!IsScar()) return;
  const double gap = GetOrigGap();
  for (VyrTopHealEdge* const edge : GetHealEdges()) {
    VyrMathPoint guide;
    if (!edge->IsHealed() || edge->IsExcluded() || !GetGuidePoint(edge, guide)) continue;
    const double distance = GetEndOf(edge).DistanceTo(guide);
    GetTrace() << " dist(OrigPt,MGPt) = " << distance;
    // With a trigger of about ten resolutions or more, shifts below ten resolutions are let pass
    // even if they exceed the gap. At a resolution of 0.001 that spares a shift of 0.008.
    const bool isWithinTrigger = run_.vertexTriggerGap > 9.99 * run_.resolution && distance < 10 * run_.resolution;
    if (distance < run_.resolution + gap || isWithinTrigger) continue;
    healedCurvesStatus_ = kRelimitation;
    VyrGetHealContainer(this)->AddEdgeIndexToFirstList(edge);
  }
}

// Lists every healed edge without measuring anything, unlike CheckRlncEdges, which picks those
// whose guide has moved too far.
void VyrTopHealVertex::RelimitHealedEdges() {
  healedCurvesStatus_ = kRelimitation;
  for (VyrTopHealEdge* const edge : GetHealEdges()) {
    if (edge->IsHealed()) VyrGetHealContainer(this)->AddEdgeIndexToFirstList(edge);
  }
}

// ---- Flexible mode

void VyrTopHealVertex::CheckForInvarMode() {
  if (!run_.flexibleMode) ThrowInvalidInput();
  // Discards a kept yes, which would otherwise stay for good. For a vertex with 7 cells, say, the
  // next question does not match this value and is worked out afresh.
  answers_.touchesGivenGeometry = -100;
  const auto isPlaced = [](VyrTopHealVertex* vertex) {
    return vertex->HasTransfoPoint() || vertex->HasInputTargetPoint() || vertex->IsBorderPointAway();
  };
  if (isPlaced(this)) return;
  for (VyrTopHealEdge* const edge : GetHealEdges()) {
    // A neighbour with a place of its own pulls on the shared edge, so this vertex cannot be
    // declared invariant either.
    if (isPlaced(VyrCastToHealObject(edge->GetOtherVertex(this)))) return;
  }
  bool isTransformed = false;
  for (VyrTopHealFace* const face : GetHealFaces()) {
    if (face->IsFlexible()) return;
    isTransformed |= face->IsTransformed();
  }
  // A scar becomes invariant only if one of its faces is transformed; a vertex that is no scar
  // does so in any case once no face is flexible.
  if (isTransformed || !IsScar()) VyrGetHealContainer(this)->Change(this, VyrTopHealInvariant);
}

// True means that some edge with a result curve has a gap reaching the tolerance, less the
// resolution, both before and after healing. At a tolerance of 0.1, a healed gap of 0.2 over an
// input gap of 0.01 is not reported, because the smaller of the two decides.
bool VyrTopHealVertex::CheckFlexibleResult(double tolerance, double vertexGap) {
  if (!run_.flexibleMode || tolerance < 0 || vertexGap > tolerance || !HasEdgeWithFlexData()) ThrowInvalidInput();
  for (VyrTopHealEdge* const edge : GetHealEdges()) {
    if (!edge->HasResCurve()) continue;
    const VyrEdgeCurve* const healed = edge->GetHealedCurve();
    const VyrEdgeCurve* const input = edge->GetEdgeCurve();
    if (VyrIsMissing({healed, input})) continue;
    // The given curve had the gap before.
    if (std::min(healed->GetGap(), input->GetGap()) >= tolerance - run_.resolution) return true;
  }
  return false;
}
