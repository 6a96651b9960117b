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
  if (gaps_.areKnown || std::any_of(gaps_.before.begin(), gaps_.before.end(), [](double gap) { return gap > 0; })) {
    ThrowBadTopology();
  }
  auto* const record = static_cast<VyrInfoTopEdge*>(GetContainer()->GetInfoOfCell(GetEdge()));
  if (!record) return nullptr;
  gaps_.areKnown = true;
  gaps_.before = {record->GetEdgeGap(), record->GetTangentGapMax(), record->GetTangentGapMin(),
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
  if (!gaps_.areKnown || !isKnown(gaps_.before[0])) ThrowBadTopology();
  if (IsStoredGapAboveTrigger() && !std::all_of(gaps_.before.begin(), gaps_.before.end(), isKnown)) ThrowBadTopology();
  if (ends_[0].nbPoints > 2 || ends_[1].nbPoints > 2) ThrowBadTopology();
  VyrInfoTopEdge* const record = VyrGetHealContainer(this)->CreateInfoTopEdge(GetEdge());
  if (VyrIsMissing({record})) return;

  if (run_.level >= VyrKroVersionLevel_TopHeal_R21SP1 && gaps_.before[0] < run_.resolution) {
    std::fill(gaps_.before.begin() + 1, gaps_.before.end(), 0.0);
  }
  record->SetEdgeGap(gaps_.before[0]);
  record->SetTangentGapMax(gaps_.before[1]);
  record->SetTangentGapMin(gaps_.before[2]);
  record->SetNormalGapMax(gaps_.before[3]);
  if (ends_[0].nbPoints > 0) {
    record->SetStartCount(ends_[0].nbPoints);
    record->SetStartPoint1(std::move(ends_[0].points[0]));
    record->SetStartPoint2(std::move(ends_[0].points[1]));
  }
  if (ends_[1].nbPoints > 0) {
    record->SetEndCount(ends_[1].nbPoints);
    record->SetEndPoint1(std::move(ends_[1].points[0]));
    record->SetEndPoint2(std::move(ends_[1].points[1]));
  }
  // The points are the record's now.
  ends_[0].nbPoints = ends_[1].nbPoints = -1;
  if (shell_) record->SetUpperLinkCell(shell_);
}

// ---- Before healing

// A second call adds the tangency gaps, when the distance was too small for them the first time.
void VyrTopHealEdge::ComputeGaps() {
  VyrEdge* const edge = GetEdge();
  if (VyrIsMissing({edge})) return;
  if (IsFreeBorder()) {
    gaps_.before[0] = 0.0;
    gaps_.areKnown = true;
    return;
  }
  const bool isRepeated = gaps_.areKnown;
  if (isRepeated && gaps_.before[1] >= kNotMeasured) ThrowBadTopology();
  if (!isRepeated) {
    ReadStoredGaps();
    if (!gaps_.areKnown && run_.flexibleMode) ComputePlanarGaps();
    if (gaps_.areKnown) return;
  }
  if (!HasFaces()) Prepare();
  if (VyrIsMissing({sides_[0].face, sides_[1].face})) return;
  ConnectionGaps::Side sides[2];
  if (!ConnectionGaps::GetSides(*edge, {sides_[0].face->GetFace(), sides_[1].face->GetFace()}, sides)) return;
  if (!isRepeated) {
    gaps_.before[0] = run_.reusesStoredGaps ? edge->GetCurve()->GetGap() : run_.edgeTriggerGap;
    if (!run_.reusesStoredGaps || gaps_.before[0] > run_.edgeTriggerGap) {
      VyrPointOnEdgeCurve *start = nullptr, *end = nullptr;
      edge->GetEndPoints(start, end);
      VyrEdgeCurveQuality quality(GetContainer()->GetFactory(),
                                  GetControlledConfiguration_R19SP4Deployment(GetSoftwareConfiguration()),
                                  edge->GetCurve(), start, end, sides[0].pcurve, sides[1].pcurve);
      gaps_.before[0] = quality.ComputeMaxGap();
    }
    gaps_.areKnown = true;
    if (gaps_.before[0] <= run_.edgeTriggerGap) return;
  }
  ComputeTangencyGaps(ConnectionGaps(GetContainer()->GetFactory(), GetSoftwareConfiguration(), *edge, sides,
                                     IsGeometricallySmooth(), true));
}

void VyrTopHealEdge::ComputeTangencyGaps(const ConnectionGaps& gaps) {
  const bool isSmooth = gaps.normals.size() == 1;
  const double tangent = gaps.GetTangent();
  const double greatest = *std::max_element(gaps.greatest.begin(), gaps.greatest.end());
  const bool dropsNegative = isSmooth || run_.level >= VyrKroVersionLevel_TopHeal_R28SP2_ExtrGap;
  gaps_.before[1] = dropsNegative ? std::max(greatest, 0.0) : greatest;
  gaps_.before[2] = gaps_.before[3] = tangent;

  VyrKroOutput& out = VyrKroOutput::GetOut();
  if ((isSmooth ? run_.isDebug : GetDumpLevel() >= 10) && tangent + gaps.GetNormal() > run_.edgeTriggerGap &&
      std::max(tangent, gaps.GetNormal()) > run_.edgeTriggerGap) {
    out << "\nEdge : " << GetEdge()->GetTag();
    gaps.Write(out);
    if (tangent > run_.edgeTriggerGap) out << "\n         ====> Gap tgtiel > _EdgTriggerGap en entree!!";
  }
  if (run_.isDebug && std::max(gaps.start, gaps.end) > run_.edgeTriggerGap) {
    out << "\nEdge : " << GetEdge()->GetTag() << " StSnap = " << gaps.start << " EnSnap = " << gaps.end
        << "\n         ====> Snapping > Resolution en entree!!";
  }
}

// Between planes the gap is greatest at an end.
void VyrTopHealEdge::ComputePlanarGaps() {
  if (gaps_.areKnown) ThrowBadTopology();
  if (!HasFaces()) Prepare();
  if (VyrIsMissing({sides_[0].face, sides_[1].face, sides_[0].surface, sides_[1].surface})) return;
  if (!sides_[0].face->IsPlane() || !sides_[1].face->IsPlane()) return;
  VyrMathVector gap;
  for (VyrTopOpVertex* const vertex : GetVertices()) {
    int count = 0;
    VyrMathPoint first, second;
    GetEndPointsAt(vertex, count, first, second);
    if (count != 2) ThrowBadTopology();
    if ((second - first).Norm() >= gap.Norm()) gap = second - first;
  }
  gaps_.before[0] = gap.Norm();
  gaps_.areKnown = gaps_.areOfPlanes = true;
  if (run_.edgeTriggerGap > gaps_.before[0]) return;

  gaps_.before[1] = 0.0;
  gaps_.before[2] = gaps_.before[3] = gaps_.before[0];
  VyrMathVector normals[2];
  const VyrSurParam origin;
  if (!sides_[0].surface->EvalNormal(origin, normals[0]) || !sides_[1].surface->EvalNormal(origin, normals[1])) return;
  const double angle = std::acos(std::clamp(normals[0] * normals[1], -1.0, 1.0));
  const bool isOpposite = GetTolerance() > VyrPI - angle;
  if (GetTolerance() <= angle && !isOpposite) return;
  VyrMathVector normal = isOpposite ? normals[0] - normals[1] : normals[0] + normals[1];
  normal.Normalize();
  // What lies along the planes.
  const double across = gap * normal;
  gaps_.before[2] = gaps_.before[3] = std::sqrt(std::max(0.0, gap.SquareNorm() - across * across));
}

double VyrTopHealEdge::GetStoredGap() {
  if (!gaps_.areKnown) ReadStoredGaps();
  if (!gaps_.areKnown) ThrowBadTopology();
  return gaps_.before[0];
}

double VyrTopHealEdge::GetStoredGap4() {
  if (gaps_.before[3] < kNotMeasured && !gaps_.areKnown) ReadStoredGaps();
  if (gaps_.before[3] < kNotMeasured) ThrowBadTopology();
  return gaps_.before[3];
}

bool VyrTopHealEdge::IsStoredGapAboveTrigger() {
  return GetStoredGap() > run_.edgeTriggerGap;
}

bool VyrTopHealEdge::GetStoredNmfFlag() {
  if (!gaps_.areKnown) ThrowBadTopology();
  return gaps_.areOfPlanes;
}

void VyrTopHealEdge::SetOrigGapECQ(double gap) {
  if (HasOrigGapECQ()) ThrowInvalidInput();
  gaps_.ofEdgeCurve = gap;
}

void VyrTopHealEdge::SetOrigGapCC(double gap) {
  if (HasOrigGapCC()) ThrowInvalidInput();
  gaps_.ofCurves = gap;
}

double VyrTopHealEdge::GetOrigGapECQ() {
  if (!HasOrigGapECQ()) ThrowInvalidInput();
  return gaps_.ofEdgeCurve;
}

double VyrTopHealEdge::GetOrigGapCC() {
  if (!HasOrigGapCC()) ThrowInvalidInput();
  return gaps_.ofCurves;
}

// ---- After healing

double VyrTopHealEdge::GetImpactedGap() {
  if (IsFreeBorder()) return 0.0;
  if (trials_.nbFailed == 0 && !IsFree() && !IsScar()) return -1.0;
  if (!healed_.isDone) return gaps_.before[0];
  return VyrIsMissing({healed_.curve}) ? -1.0 : healed_.curve->GetGap();
}
