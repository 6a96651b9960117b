#include "VyrTopWHealEdge.h"

#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrInclusionPtCrv.h"
#include "VyrIsMissing.h"
#include "VyrKroVersionLevels.h"
#include "VyrLine.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSimCurve.h"
#include "VyrTopHealCasts.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealVertex.h"
#include "VyrTopOpDump.h"
#include "VyrTopWHealGuidePoint.h"

VyrTopWHealEdge::VyrTopWHealEdge(VyrEdge* edge, VyrTopHealContainer* container, VyrTopHealState state)
    : VyrTopHealSidelessEdge(edge, container, state) {
  SetVariant(VyrTopOpWireMode);
}

VyrTopWHealEdge::~VyrTopWHealEdge() = default;

void VyrTopWHealEdge::UpdateInitialized() {
  isInitialized_ = startVertex_ && endVertex_;
}

void VyrTopWHealEdge::Dump() {
  VyrTopHealEdge::Dump();
  VyrTopOpDump out(dumpLevel_, GetDumpStream());
  if (out) out << "\n" << std::string(47, ' ') << "--- WHealEdge ---";
}

VyrShell* VyrTopWHealEdge::ReadShellFromInfo() {
  ThrowInvalidInput();
  return nullptr;
}

// ---- What is given

void VyrTopWHealEdge::SetResCurve(VyrEdgeCurve* curve, const VyrCrvLimits* limits, short orientation) {
  Require(!resCurve_ && curve && !isCanonicalTangent_ && !isIsoparametric_ && !limits && std::abs(orientation) <= 1);
  resCurve_ = healedCurve_ = curve;
}

void VyrTopWHealEdge::SetGuidePoint(VyrTopOpVertex* vertex, VyrTopWHealGuidePoint* guidePoint) {
  if (!vertex || !guidePoint) ThrowBadTopology();
  VyrTopWHealGuidePoint*& kept = IsAtEnd(vertex) ? endGuidePoint_ : startGuidePoint_;
  if (kept) ThrowBadTopology();
  kept = guidePoint;
}

void VyrTopWHealEdge::EvalInputEnd(VyrTopOpVertex* vertex, VyrMathPoint& point) {
  Require(IsBoundedBy(vertex));
  VyrPointOnEdgeCurve* ends[2] = {};
  GetEdge()->GetEndPoints(ends[0], ends[1]);
  const VyrPointOnEdgeCurve* const end = ends[IsEndVertex(vertex)];
  if (!VyrIsMissing({end})) point = end->GetMathPoint();
}

// ---- Healed curve

void VyrTopWHealEdge::SpreadCloseTargetPoints() {
  if (level_ < VyrKroVersionLevel_FlexPlus_R27SP3_Wire || collapseIsChecked_) return;
  collapseIsChecked_ = true;
  if (!startGuidePoint_ || !endGuidePoint_) return;
  VyrMathPoint start, end;
  startGuidePoint_->GetPoint(start);
  endGuidePoint_->GetPoint(end);
  // A given curve may lead round to where it began.
  if (start.DistanceTo(end) > resolution_ || (healedCurve_ && !healedCurve_->IsStraight())) return;
  MakeUnsolved();
  throw VyrTopOpInError("TopOpInFlexible_ERR_8721");
}

void VyrTopWHealEdge::ComputeHealedCurve() {
  if (!IsInitialized() || !healsFreeBorders_ || !startGuidePoint_ || !endGuidePoint_) ThrowBadTopology();
  SpreadCloseTargetPoints();
  if (healedCurve_) {
    isHealed_ = true;
    return;
  }
  if (IsFree() && level_ >= VyrKroVersionLevel_FlexPlus_R27SP3_AdjSpline &&
      !IsEndHealed(*VyrCastToHealObject(startVertex_)) && !IsEndHealed(*VyrCastToHealObject(endVertex_))) {
    healedCurve_ = GetEdgeCurve();
    return;
  }
  if (!isFlexible_) ThrowBadTopology();
  VyrMathPoint start, end;
  startGuidePoint_->GetPoint(start);
  endGuidePoint_->GetPoint(end);
  VyrGeoFactory* const factory = GetContainer()->GetFactory();
  VyrLine* const line = factory->CreateLine(start, end);
  VyrEdgeCurve* const curve = line ? factory->CreateSimCurve(line) : nullptr;
  if (VyrIsMissing({curve})) return;
  healedCurve_ = curve;
  isHealed_ = true;
  relativeOrientation_ = 1;
}

bool VyrTopWHealEdge::IsEndHealed(VyrTopHealVertex& vertex) {
  VyrMathPoint former, target;
  EvalInputEnd(&vertex, former);
  (IsAtEnd(&vertex) ? endGuidePoint_ : startGuidePoint_)->GetPoint(target);
  if (former.DistanceTo(target) > resolution_) return true;
  if (vertex.HasBorderPoint()) return vertex.IsBorderPointAway();
  bool isHealed = false;
  vertex.ResetIterator();
  while (VyrTopHealEdge* const edge = vertex.NextHealEdge()) isHealed = isHealed || (edge != this && edge->IsScar());
  return isHealed;
}

void VyrTopWHealEdge::ComputeHealedPoec(VyrTopOpVertex* vertex) {
  Require(isHealed_);
  if (VyrIsMissing({vertex, healedCurve_})) return;
  Require(IsBoundedBy(vertex));
  const bool isEnd = IsAtEnd(vertex);
  VyrPointOnEdgeCurve*& healed = isEnd ? healedEndPoec_ : healedStartPoec_;
  const VyrTopWHealGuidePoint* const guide = isEnd ? endGuidePoint_ : startGuidePoint_;
  Require(!healed);
  if (VyrIsMissing({guide})) return;
  VyrMathPoint point;
  guide->GetPoint(point);
  VyrGeoFactory* const factory = GetContainer()->GetFactory();
  invariantInclusion_.reset(VyrCreateInclusion(factory, GetSoftwareConfiguration(), point, healedCurve_, resolution_,
                                               healedCurve_->GetLimits()));
  invariantInclusion_->Run();
  if (invariantInclusion_->GetNumberOfPoints() != 1) ThrowBadTopology();
  healed = factory->CreatePointOnEdgeCurve(healedCurve_, healedCurve_, invariantInclusion_->GetCurveParam());
}
