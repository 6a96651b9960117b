#include <algorithm>
#include <cmath>

#include "ConnectionGaps.h"
#include "RibVersionSwitches.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeCurveQuality.h"
#include "VyrErrors.h"
#include "VyrInfoTopObject.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrMathConstants.h"
#include "VyrPCurve.h"
#include "VyrPlane.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSurface.h"
#include "VyrTopHealCasts.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealEdge.h"

// How far the two faces of an edge are apart, before and after healing.

namespace {
// Gaps below it are not known.
constexpr double kNotMeasured = -99.0;
}  // namespace

// ---- Records of the cells

VyrInfoTopEdge* VyrTopHealEdge::ReadStoredGaps() {
  if (gapIsLoaded_ || std::any_of(storedGap_.begin(), storedGap_.end(), [](double gap) { return gap > 0; })) {
    ThrowBadTopology();
  }
  auto* const record = static_cast<VyrInfoTopEdge*>(GetContainer()->GetInfoOfCell(GetEdge()));
  if (!record) return nullptr;
  gapIsLoaded_ = true;
  storedGap_ = {record->GetEdgeGap(), record->GetTangentGapMax(), record->GetTangentGapMin(),
                record->GetNormalGapMax()};
  return record;
}

VyrShell* VyrTopHealEdge::ReadShellFromInfo() {
  if (shell_) ThrowBadTopology();
  if (const auto* const record = static_cast<VyrInfoTopEdge*>(GetContainer()->GetInfoOfCell(GetEdge()))) {
    shell_ = record->GetUpperLinkCell();
  }
  return shell_;
}

void VyrTopHealEdge::WriteInfo() {
  const auto isKnown = [](double gap) { return gap >= kNotMeasured; };
  if (!gapIsLoaded_ || !isKnown(storedGap_[0])) ThrowBadTopology();
  if (IsStoredGapAboveTrigger() && !std::all_of(storedGap_.begin(), storedGap_.end(), isKnown)) ThrowBadTopology();
  if (nbStartPoints_ > 2 || nbEndPoints_ > 2) ThrowBadTopology();
  VyrInfoTopEdge* const record = VyrGetHealContainer(this)->CreateInfoTopEdge(GetEdge());
  if (VyrIsMissing({record})) return;

  if (level_ >= VyrKroVersionLevel_TopHeal_R21SP1 && storedGap_[0] < resolution_) {
    std::fill(storedGap_.begin() + 1, storedGap_.end(), 0.0);
  }
  record->SetEdgeGap(storedGap_[0]);
  record->SetTangentGapMax(storedGap_[1]);
  record->SetTangentGapMin(storedGap_[2]);
  record->SetNormalGapMax(storedGap_[3]);
  if (nbStartPoints_ > 0) {
    record->SetStartCount(nbStartPoints_);
    record->SetStartPoint1(std::move(startPoints_[0]));
    record->SetStartPoint2(std::move(startPoints_[1]));
  }
  if (nbEndPoints_ > 0) {
    record->SetEndCount(nbEndPoints_);
    record->SetEndPoint1(std::move(endPoints_[0]));
    record->SetEndPoint2(std::move(endPoints_[1]));
  }
  // The points are the record's now.
  nbStartPoints_ = nbEndPoints_ = -1;
  if (shell_) record->SetUpperLinkCell(shell_);
}

// ---- Before healing

// A second call adds the tangency gaps, when the distance was too small for them the first time.
void VyrTopHealEdge::ComputeGaps() {
  VyrEdge* const edge = GetEdge();
  if (VyrIsMissing({edge})) return;
  if (IsFreeBorder()) {
    storedGap_[0] = 0.0;
    gapIsLoaded_ = true;
    return;
  }
  const bool isRepeated = gapIsLoaded_;
  if (isRepeated && storedGap_[1] >= kNotMeasured) ThrowBadTopology();
  if (!isRepeated) {
    ReadStoredGaps();
    if (!gapIsLoaded_ && isFlexible_) ComputePlanarGaps();
    if (gapIsLoaded_) return;
  }
  if (!HasFaces()) Prepare();
  if (VyrIsMissing({face1_, face2_})) return;
  ConnectionGaps::Side sides[2];
  if (!ConnectionGaps::GetSides(*edge, {face1_->GetFace(), face2_->GetFace()}, sides)) return;
  if (!isRepeated) {
    storedGap_[0] = reusesStoredGap_ ? edge->GetCurve()->GetGap() : gapTrigger_;
    if (!reusesStoredGap_ || storedGap_[0] > gapTrigger_) {
      VyrPointOnEdgeCurve *start = nullptr, *end = nullptr;
      edge->GetEndPoints(start, end);
      VyrEdgeCurveQuality quality(GetContainer()->GetFactory(),
                                  GetControlledConfiguration_R19SP4Deployment(GetSoftwareConfiguration()),
                                  edge->GetCurve(), start, end, sides[0].pcurve, sides[1].pcurve);
      storedGap_[0] = quality.ComputeMaxGap();
    }
    gapIsLoaded_ = true;
    if (storedGap_[0] <= gapTrigger_) return;
  }
  ComputeTangencyGaps(ConnectionGaps(GetContainer()->GetFactory(), GetSoftwareConfiguration(), *edge, sides,
                                     IsGeometricallySmooth(), true));
}

void VyrTopHealEdge::ComputeTangencyGaps(const ConnectionGaps& gaps) {
  const bool isSmooth = gaps.normals.size() == 1;
  const double tangent = gaps.GetTangent();
  const double greatest = *std::max_element(gaps.greatest.begin(), gaps.greatest.end());
  const bool dropsNegative = isSmooth || level_ >= VyrKroVersionLevel_TopHeal_R28SP2_ExtrGap;
  storedGap_[1] = dropsNegative ? std::max(greatest, 0.0) : greatest;
  storedGap_[2] = storedGap_[3] = tangent;

  VyrKroOutput& out = VyrKroOutput::GetOut();
  if ((isSmooth ? isDebug_ : GetDumpLevel() >= 10) && tangent + gaps.GetNormal() > gapTrigger_ &&
      std::max(tangent, gaps.GetNormal()) > gapTrigger_) {
    out << "\nEdge : " << GetEdge()->GetTag();
    gaps.Write(out);
    if (tangent > gapTrigger_) out << "\n         ====> Gap tgtiel > _EdgTriggerGap en entree!!";
  }
  if (isDebug_ && std::max(gaps.start, gaps.end) > gapTrigger_) {
    out << "\nEdge : " << GetEdge()->GetTag() << " StSnap = " << gaps.start << " EnSnap = " << gaps.end
        << "\n         ====> Snapping > Resolution en entree!!";
  }
}

// Between planes the gap is greatest at an end.
void VyrTopHealEdge::ComputePlanarGaps() {
  if (gapIsLoaded_) ThrowBadTopology();
  if (!HasFaces()) Prepare();
  if (VyrIsMissing({face1_, face2_, surface1_, surface2_})) return;
  if (!face1_->IsPlane() || !face2_->IsPlane()) return;
  VyrMathVector gap;
  for (VyrTopOpVertex* const vertex : {startVertex_, endVertex_}) {
    int count = 0;
    VyrMathPoint first, second;
    GetEndPointsAt(vertex, count, first, second);
    if (count != 2) ThrowBadTopology();
    if ((second - first).Norm() >= gap.Norm()) gap = second - first;
  }
  storedGap_[0] = gap.Norm();
  gapIsLoaded_ = storedNmfFlag_ = true;
  if (gapTrigger_ > storedGap_[0]) return;

  storedGap_[1] = 0.0;
  storedGap_[2] = storedGap_[3] = storedGap_[0];
  VyrMathVector normals[2];
  const VyrSurParam origin;
  if (!surface1_->EvalNormal(origin, normals[0]) || !surface2_->EvalNormal(origin, normals[1])) return;
  const double angle = std::acos(std::clamp(normals[0] * normals[1], -1.0, 1.0));
  const bool isOpposite = GetTolerance() > VyrPI - angle;
  if (GetTolerance() <= angle && !isOpposite) return;
  VyrMathVector normal = isOpposite ? normals[0] - normals[1] : normals[0] + normals[1];
  normal.Normalize();
  // What lies along the planes.
  const double across = gap * normal;
  storedGap_[2] = storedGap_[3] = std::sqrt(std::max(0.0, gap.SquareNorm() - across * across));
}

double VyrTopHealEdge::GetStoredGap() {
  if (!gapIsLoaded_) ReadStoredGaps();
  if (!gapIsLoaded_) ThrowBadTopology();
  return storedGap_[0];
}

double VyrTopHealEdge::GetStoredGap4() {
  if (storedGap_[3] < kNotMeasured && !gapIsLoaded_) ReadStoredGaps();
  if (storedGap_[3] < kNotMeasured) ThrowBadTopology();
  return storedGap_[3];
}

bool VyrTopHealEdge::IsStoredGapAboveTrigger() {
  return GetStoredGap() > gapTrigger_;
}

bool VyrTopHealEdge::GetStoredNmfFlag() {
  if (!gapIsLoaded_) ThrowBadTopology();
  return storedNmfFlag_;
}

void VyrTopHealEdge::SetOrigGapECQ(double gap) {
  if (HasOrigGapECQ()) ThrowInvalidInput();
  origGapECQ_ = gap;
}

void VyrTopHealEdge::SetOrigGapCC(double gap) {
  if (HasOrigGapCC()) ThrowInvalidInput();
  origGapCC_ = gap;
}

double VyrTopHealEdge::GetOrigGapECQ() {
  if (!HasOrigGapECQ()) ThrowInvalidInput();
  return origGapECQ_;
}

double VyrTopHealEdge::GetOrigGapCC() {
  if (!HasOrigGapCC()) ThrowInvalidInput();
  return origGapCC_;
}

// ---- After healing

double VyrTopHealEdge::GetImpactedGap() {
  if (!impactedGapIsDone_ && !impactedGapIsSkipped_) ComputeImpactedGap();
  return impactedGap_;
}

void VyrTopHealEdge::ComputeImpactedGap() {
  if (VyrIsMissing({GetEdge()})) return;
  if (!IsFreeBorder() && nbKO_ == 0 && !IsFree() && !IsScar()) {
    impactedGap_ = -1.0;
    impactedGapIsSkipped_ = true;
    return;
  }
  if (IsFreeBorder()) {
    impactedGap_ = 0.0;
  } else if (!isHealed_) {
    impactedGap_ = storedGap_[0];
  } else if (VyrIsMissing({healedCurve_})) {
    return;
  } else {
    impactedGap_ = healedCurve_->GetGap();
  }
  impactedGapIsDone_ = true;
}
