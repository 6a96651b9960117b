/*
 * Finds how far apart the two faces of an edge lie, keeps the result in gaps_ and exchanges it
 * with the records of the cells. ComputeGaps takes the first source that answers: the stored
 * record, the planar shortcut in flexible mode, or a measurement along the edge curve. Tangency
 * gaps follow when the distance exceeds the trigger or when a second call asks for them. WriteInfo
 * needs the distance to be known, and hands the end points over to the record. After healing,
 * GetImpactedGap reports what remains.
 */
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
// How records of cells keep a gap that is not known.
constexpr double kNotMeasured = -100;

// The margin of 1 avoids an exact comparison of doubles: -100 reads as unknown, while -0.5 or 0 is
// kept as a value.
std::optional<double> ReadGap(double recorded) {
  return recorded < kNotMeasured + 1 ? std::nullopt : std::optional(recorded);
}
}  // namespace

// ---- Records of the cells

VyrInfoTopEdge* VyrTopHealEdge::ReadStoredGaps() {
  // Reading is allowed once, before any distance is known, so that a computed gap is not
  // overwritten. Getters therefore test the distance first.
  if (gaps_.distance) ThrowBadTopology();
  auto* const record = static_cast<VyrInfoTopEdge*>(GetContainer()->GetInfoOfCell(GetEdge()));
  // Without a record the gaps stay unknown, and the caller has to compute them or fail.
  if (!record) return nullptr;
  gaps_.distance = record->GetEdgeGap();
  gaps_.greatestTangent = ReadGap(record->GetTangentGapMax());
  gaps_.leastTangent = ReadGap(record->GetTangentGapMin());
  gaps_.greatestNormal = ReadGap(record->GetNormalGapMax());
  return record;
}

VyrShell* VyrTopHealEdge::ReadShellFromInfo() {
  // Once a shell has been found, another call throws; without a record the result is null and the
  // call may be repeated.
  if (shell_) ThrowBadTopology();
  if (const auto* const record = static_cast<VyrInfoTopEdge*>(GetContainer()->GetInfoOfCell(GetEdge()))) {
    shell_ = record->GetUpperLinkCell();
  }
  return shell_;
}

void VyrTopHealEdge::WriteInfo() {
  const bool areAllKnown = gaps_.greatestTangent && gaps_.leastTangent && gaps_.greatestNormal;
  // Above the trigger the three other gaps must be known as well; below it they may be missing and
  // are written as kNotMeasured.
  if (!gaps_.distance || (IsStoredGapAboveTrigger() && !areAllKnown)) ThrowBadTopology();
  if (ends_[0].nbPoints > 2 || ends_[1].nbPoints > 2) ThrowBadTopology();
  VyrInfoTopEdge* const record = VyrGetHealContainer(this)->CreateInfoTopEdge(GetEdge());
  if (VyrIsMissing({record})) return;

  // Faces closer than the resolution count as coincident, so from this level on the other gaps are
  // zero, whether they were computed or not.
  if (run_.IsAtLevel(VyrKroVersionLevel_TopHeal_R21SP1) && *gaps_.distance < run_.resolution) {
    gaps_.greatestTangent = gaps_.leastTangent = gaps_.greatestNormal = 0.0;
  }
  record->SetEdgeGap(*gaps_.distance);
  record->SetTangentGapMax(gaps_.greatestTangent.value_or(kNotMeasured));
  record->SetTangentGapMin(gaps_.leastTangent.value_or(kNotMeasured));
  record->SetNormalGapMax(gaps_.greatestNormal.value_or(kNotMeasured));
  // Counts of 0 (not read) and -1 (already handed over) both leave the record's points untouched.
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
  // With a single face there is nothing to be apart from.
  if (IsFreeBorder()) {
    gaps_.distance = 0.0;
    return;
  }
  const bool isRepeated = gaps_.distance.has_value();
  // A repeated call makes sense only while the tangency gaps are still missing.
  if (isRepeated && gaps_.greatestTangent) ThrowBadTopology();
  if (!isRepeated) {
    ReadStoredGaps();
    if (!gaps_.distance && run_.flexibleMode) ComputePlanarGaps();
    if (gaps_.distance) return;
  }
  if (!HasFaces()) Prepare();
  if (VyrIsMissing({sides_[0].face, sides_[1].face})) return;
  ConnectionGaps::Side sides[2];
  if (!ConnectionGaps::GetSides(*edge, {sides_[0].face->GetFace(), sides_[1].face->GetFace()}, sides)) return;
  if (!isRepeated) {
    // The gap kept by the curve is accepted up to the trigger. With a trigger of 0.01, a kept gap
    // of 0.004 is taken as it is, while 0.02 is measured anew. Without reuse the trigger is just a
    // placeholder, since the measurement below always runs.
    gaps_.distance = run_.reusesStoredGaps ? edge->GetCurve()->GetGap() : run_.edgeTriggerGap;
    if (!run_.reusesStoredGaps || *gaps_.distance > run_.edgeTriggerGap) {
      VyrPointOnEdgeCurve *start = nullptr, *end = nullptr;
      edge->GetEndPoints(start, end);
      VyrEdgeCurveQuality quality(GetContainer()->GetFactory(),
                                  GetControlledConfiguration_R19SP4Deployment(GetSoftwareConfiguration()),
                                  edge->GetCurve(), start, end, sides[0].pcurve, sides[1].pcurve);
      gaps_.distance = quality.ComputeMaxGap();
    }
    // This early return holds for the first call alone; a repeated one goes on to the tangency
    // gaps however small the distance is.
    if (*gaps_.distance <= run_.edgeTriggerGap) return;
  }
  ComputeTangencyGaps(ConnectionGaps(GetContainer()->GetFactory(), GetSoftwareConfiguration(), *edge, sides,
                                     IsGeometricallySmooth(), true));
}

void VyrTopHealEdge::ComputeTangencyGaps(const ConnectionGaps& gaps) {
  const bool isSmooth = gaps.normals.size() == 1;
  const double tangent = gaps.GetTangent();
  // The list must not be empty, as the iterator is dereferenced at once.
  const double greatest = *std::max_element(gaps.greatest.begin(), gaps.greatest.end());
  const bool dropsNegative = isSmooth || run_.IsAtLevel(VyrKroVersionLevel_TopHeal_R28SP2_ExtrGap);
  // A negative greatest value, say -0.002, becomes 0 on smooth edges, and from the named level on
  // for the others too.
  gaps_.greatestTangent = dropsNegative ? std::max(greatest, 0.0) : greatest;
  gaps_.leastTangent = gaps_.greatestNormal = tangent;

  VyrKroOutput& out = VyrKroOutput::GetOut();
  // From here on there is only trace output; the gaps are already set.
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
  if (gaps_.distance) ThrowBadTopology();
  if (!HasFaces()) Prepare();
  if (VyrIsMissing({sides_[0].face, sides_[1].face, sides_[0].surface, sides_[1].surface})) return;
  if (!sides_[0].face->IsPlane() || !sides_[1].face->IsPlane()) return;
  VyrMathVector gap;
  for (VyrTopOpVertex* const vertex : GetVertices()) {
    int count = 0;
    VyrMathPoint first, second;
    GetEndPointsAt(vertex, count, first, second);
    // The difference needs one point from each plane at both ends of the edge.
    if (count != 2) ThrowBadTopology();
    if ((second - first).Norm() >= gap.Norm()) gap = second - first;
  }
  gaps_.distance = gap.Norm();
  gaps_.areOfPlanes = true;
  // The tangency gaps stay unknown here, which is what allows a second ComputeGaps to add them.
  if (run_.edgeTriggerGap > *gaps_.distance) return;

  gaps_.greatestTangent = 0.0;
  // These hold the full distance unless the normals turn out parallel below, so an early return
  // still leaves usable values.
  gaps_.leastTangent = gaps_.greatestNormal = gaps_.distance;
  VyrMathVector normals[2];
  // A plane has the same normal everywhere, so any parameter will do.
  const VyrSurParam origin;
  if (!sides_[0].surface->EvalNormal(origin, normals[0]) || !sides_[1].surface->EvalNormal(origin, normals[1])) return;
  // Rounding may push the product of two unit normals slightly past 1, where acos gives NaN.
  const double angle = std::acos(std::clamp(normals[0] * normals[1], -1.0, 1.0));
  const bool isOpposite = GetTolerance() > VyrPI - angle;
  if (GetTolerance() <= angle && !isOpposite) return;
  // Opposite normals are subtracted because their sum would nearly cancel out and could not be
  // normalized.
  VyrMathVector normal = isOpposite ? normals[0] - normals[1] : normals[0] + normals[1];
  normal.Normalize();
  // What lies along the planes.
  const double across = gap * normal;
  // Pythagoras: a gap of 0.05 with 0.04 across the planes leaves 0.03 along them. The maximum with
  // 0 guards the root against a slightly negative difference from rounding.
  gaps_.leastTangent = gaps_.greatestNormal = std::sqrt(std::max(0.0, gap.SquareNorm() - across * across));
}

double VyrTopHealEdge::GetStoredGap() {
  if (!gaps_.distance) ReadStoredGaps();
  if (!gaps_.distance) ThrowBadTopology();
  return *gaps_.distance;
}

double VyrTopHealEdge::GetStoredGap4() {
  // The distance is tested too because ReadStoredGaps throws when it is known. If it is known
  // without this gap, the next line throws instead.
  if (!gaps_.greatestNormal && !gaps_.distance) ReadStoredGaps();
  if (!gaps_.greatestNormal) ThrowBadTopology();
  return *gaps_.greatestNormal;
}

bool VyrTopHealEdge::IsStoredGapAboveTrigger() {
  return GetStoredGap() > run_.edgeTriggerGap;
}

bool VyrTopHealEdge::GetStoredNmfFlag() {
  if (!gaps_.distance) ThrowBadTopology();
  return gaps_.areOfPlanes;
}

void VyrTopHealEdge::SetOrigGapECQ(double gap) {
  // The original gap can be set once; a second value is refused rather than replacing the first.
  if (HasOrigGapECQ()) ThrowInvalidInput();
  gaps_.ofEdgeCurve = gap;
}

void VyrTopHealEdge::SetOrigGapCC(double gap) {
  if (HasOrigGapCC()) ThrowInvalidInput();
  gaps_.ofCurves = gap;
}

double VyrTopHealEdge::GetOrigGapECQ() {
  if (!HasOrigGapECQ()) ThrowInvalidInput();
  return *gaps_.ofEdgeCurve;
}

double VyrTopHealEdge::GetOrigGapCC() {
  if (!HasOrigGapCC()) ThrowInvalidInput();
  return *gaps_.ofCurves;
}

// ---- After healing

double VyrTopHealEdge::GetImpactedGap() {
  if (IsFreeBorder()) return 0.0;
  // An edge with no failed trial that is neither free nor a scar answers -1, which is no distance.
  // Callers must also expect kNotMeasured from the next line when no gap was ever computed.
  if (trials_.nbFailed == 0 && !IsFree() && !IsScar()) return -1.0;
  if (!healed_.isDone) return gaps_.distance.value_or(kNotMeasured);
  return VyrIsMissing({healed_.curve}) ? -1.0 : healed_.curve->GetGap();
}
