// Target points that a vertex finds by itself, and how its edges get their guide points.
#include "GuideCases.h"
#include "HealReasons.h"
#include "VyrErrors.h"
#include "VyrIsMissing.h"
#include "VyrKroVersionLevels.h"
#include "VyrSurface.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealContext.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealSmoothSector.h"

// Finds a target point for a vertex and starts the work that gives its edges their guide points.
// ComputeIsoparamCurves and ComputeGuides run their steps through RunGuarded, which at a non-zero
// diagnosis level records a thrown VyrError as an unsolved cell. The smooth, isoparam and
// guide-mean methods leave their result in targetPoint_, and ComputeGuidesForSmoothCase throws
// until that point exists. So a target has to be computed before the smooth case may place guides.
void VyrTopHealVertex::RunGuarded(void (VyrTopHealVertex::*step)()) {
  if (run_.errorDiagnosisLevel == 0) return (this->*step)();
  try {
    (this->*step)();
  } catch (const VyrError&) {
    VyrTopHealContainer* const container = VyrGetHealContainer(this);
    container->AddUnsolvedCell(GetVertex());
    // From the other states there is no way to this one.
    if (IsScar() || IsFree() || IsSimplified()) container->Change(this, VyrTopHealUnsolved);
    // Levels 2 and 3 swallow the error and let the caller go on; at another non-zero level the
    // vertex is recorded first and the error still reaches the caller.
    if (run_.errorDiagnosisLevel != 2 && run_.errorDiagnosisLevel != 3) throw;
  }
}

void VyrTopHealVertex::ComputeIsoparamCurves() {
  RunGuarded(&VyrTopHealVertex::ComputeIsoparamTarget);
}

void VyrTopHealVertex::ComputeGuides() {
  RunGuarded(&VyrTopHealVertex::ComputeGuidesByCase);
}

void VyrTopHealVertex::ComputeGuidesByCase() {
  GuideCases(*this).Run();
}

// ---- Target points

void VyrTopHealVertex::ComputeTargetForSmoothCase() {
  if (!IsOrdered() || !IsLocallyFullSmooth() || smoothSectors_.Size() != 1) ThrowBadTopology();
  ComputeSmoothTargetPoint();
}

void VyrTopHealVertex::ComputeSmoothTargetPoint() {
  VyrMathPoint mean;
  GetAveragePoint(mean);
  const VyrListPtrVyrTopHealEdge edges = GetHealEdges();
  VyrListPtrVyrTopHealEdge frozen;
  for (VyrTopHealEdge* const edge : edges) {
    if (edge->IsFrozen()) frozen.Append(edge);
  }
  // Two or more frozen edges outvote the others: with 2 frozen out of 4, the sum is taken over
  // those 2 and divided by 2. With none or one, the whole list counts.
  const VyrListPtrVyrTopHealEdge& candidates = frozen.Size() >= 2 ? frozen : edges;
  if (candidates.Size() == 0) return;
  VyrMathVector sum;
  for (VyrTopHealEdge* const edge : candidates) {
    VyrMathPoint point;
    edge->ComputePointInNormalPlane(mean, this, point);
    sum += point - VyrMathO;
  }
  VyrMathPoint target = VyrMathO + sum / candidates.Size();
  // A single frozen edge cannot move, so the average is replaced by the point which that edge
  // gives for it.
  if (frozen.Size() == 1 && edges.Size() > 1) {
    VyrMathPoint onEdge;
    frozen[1]->ComputeDistanceAtEnd(target, onEdge, IsAtLevel(VyrKroVersionLevel_TopHeal_R23SP1) ? this : nullptr);
    target = onEdge;
  }
  // A pole found by the sector overrides the average; without one, value_or keeps the average.
  if (frozen.Size() == 0 && smoothSectors_.Size() == 1) {
    target = VyrCastToHealSmoothSector(smoothSectors_[1])->FindPole().value_or(target);
  }
  targetPoint_ = target;
}

bool VyrTopHealVertex::ComputeTargetFromGuides() {
  if (targetPoint_) ThrowBadTopology();
  VyrMathVector sum;
  int count = 0;
  for (VyrTopHealEdge* const edge : GetHealEdges()) {
    VyrMathPoint point;
    if (!GetGuidePoint(edge, point)) continue;
    sum += point - VyrMathO;
    ++count;
  }
  // The mean is taken over the edges that have a guide point; with none, the target stays empty
  // and the caller gets false.
  if (count) targetPoint_ = VyrMathO + sum / count;
  return count != 0;
}

void VyrTopHealVertex::ComputeIsoparamTarget() {
  if (targetPoint_) return;
  if (!IsComplete()) ThrowBadTopology();
  std::vector<VyrMathPoint> points;
  for (int i = 1; i <= faces_.Size() && !surParamsOnFaces_.empty(); ++i) {
    for (int k = 0; k < 2; ++k) {
      // A face owns two neighbouring slots: face 3 uses slots 4 and 5. The test for an empty list
      // in the loop head keeps this index from reaching into a list that was not sized.
      const std::optional<VyrSurParam>& param = surParamsOnFaces_[2 * (i - 1) + k];
      if (param) points.push_back(faces_[i]->GetSurface()->EvalPoint(*param));
    }
  }
  if (points.empty()) return;
  VyrMathVector sum;
  for (const VyrMathPoint& point : points) {
    // The distance is measured from the first point: with a resolution of 0.001, a point more than
    // 0.01 away from it leaves the vertex without a target.
    if (point.DistanceTo(points[0]) > 10 * run_.resolution) return;
    sum += point - VyrMathO;
  }
  SetComputedTargetPoint(VyrMathO + sum / static_cast<double>(points.size()));
  targetIsFromSurParams_ = true;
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

void VyrTopHealVertex::ComputeGuidesForFreeVertex() {
  if (!IsFree() || TouchesGivenGeometry()) ThrowBadTopology();
  // An edge to be healed ends at a free vertex only where the zone of healing was cut down.
  const bool refusesScars = context_ && !context_->GetFreezeDoneForInputRemoval() &&
                            (!IsAtLevel(VyrKroVersionLevel_TopHeal_R27SP4_CptGuideFree) || run_.globalHealing);
  for (VyrTopHealEdge* const edge : GetHealEdges()) {
    if (edge->IsScar() && refusesScars) ThrowBadTopology(kEdgesWithoutCorners);
    if (!edge->IsFrozen()) edge->SetEndSurParamsFromTopology(this);
  }
}

void VyrTopHealVertex::ComputeGuidesForInputTargetPoint() {
  given_.target ? GuideCases(*this).ComputeGuidesForGivenPoint() : VyrKronull();
}
