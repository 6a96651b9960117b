/*
 * Heals one edge of a wire: finds the curve that joins the target places of its two vertices, then
 * the points that bound the edge on that curve. The vertices hand in one guide point for each end,
 * and ComputeHealedCurve cannot run before both are there. ComputeHealedPoec follows, once for
 * each vertex, and works on the curve left in healed_. A curve set beforehand is taken as it is;
 * otherwise the input curve or a straight line between the guide points serves.
 */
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
  isInitialized_ = ends_[0].vertex && ends_[1].vertex;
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
  // Only one result curve is accepted, and neither limits nor a tangent or isoparametric condition
  // may go with it. It is entered as healed at once, so ComputeHealedCurve finds it and builds no
  // line.
  Require(!given_.curve && curve && !given_.isTangent && !given_.isIsoparametric && !limits &&
          std::abs(orientation) <= 1);
  given_.curve = healed_.curve = curve;
}

void VyrTopWHealEdge::SetGuidePoint(VyrTopOpVertex* vertex, VyrTopWHealGuidePoint* guidePoint) {
  if (!vertex || !guidePoint) ThrowBadTopology();
  // A reference to the slot of this end, so the assignment below fills the array itself. A second
  // guide point for the same end is an error.
  VyrTopWHealGuidePoint*& kept = guidePoints_[IsAtEnd(vertex)];
  if (kept) ThrowBadTopology();
  kept = guidePoint;
}

void VyrTopWHealEdge::EvalInputEnd(VyrTopOpVertex* vertex, VyrMathPoint& point) {
  Require(IsBoundedBy(vertex));
  VyrPointOnEdgeCurve* ends[2] = {};
  GetEdge()->GetEndPoints(ends[0], ends[1]);
  const VyrPointOnEdgeCurve* const end = ends[IsEndVertex(vertex)];
  // Where the edge has no point at this end, the caller's point keeps its former value.
  if (!VyrIsMissing({end})) point = end->GetMathPoint();
}

// ---- Healed curve

void VyrTopWHealEdge::SpreadCloseTargetPoints() {
  if (!run_.IsAtLevel(VyrKroVersionLevel_FlexPlus_R27SP3_Wire) || collapseIsChecked_) return;
  collapseIsChecked_ = true;
  if (!guidePoints_[0] || !guidePoints_[1]) return;
  VyrMathPoint start, end;
  guidePoints_[0]->GetPoint(start);
  guidePoints_[1]->GetPoint(end);
  // A given curve may lead round to where it began.
  if (start.DistanceTo(end) > run_.resolution || (healed_.curve && !healed_.curve->IsStraight())) return;
  // The targets coincide within the resolution and no bent curve is given, so a line between them
  // would have no usable length. With a resolution of 0.001, targets 0.0004 apart end here.
  MakeUnsolved();
  throw VyrTopOpInError("TopOpInFlexible_ERR_8721");
}

void VyrTopWHealEdge::ComputeHealedCurve() {
  if (!IsInitialized() || !run_.healFreeBorders || !guidePoints_[0] || !guidePoints_[1]) ThrowBadTopology();
  SpreadCloseTargetPoints();
  if (healed_.curve) {
    healed_.isDone = true;
    return;
  }
  // A free edge with neither end healed keeps its input curve, whatever its shape, instead of
  // being straightened to a line.
  if (IsFree() && run_.IsAtLevel(VyrKroVersionLevel_FlexPlus_R27SP3_AdjSpline) &&
      !IsEndHealed(*VyrCastToHealObject(ends_[0].vertex)) && !IsEndHealed(*VyrCastToHealObject(ends_[1].vertex))) {
    healed_.curve = GetEdgeCurve();
    return;
  }
  if (!run_.flexibleMode) ThrowBadTopology();
  VyrMathPoint start, end;
  guidePoints_[0]->GetPoint(start);
  guidePoints_[1]->GetPoint(end);
  VyrGeoFactory* const factory = GetContainer()->GetFactory();
  VyrLine* const line = factory->CreateLine(start, end);
  VyrEdgeCurve* const curve = line ? factory->CreateSimCurve(line) : nullptr;
  if (VyrIsMissing({curve})) return;
  healed_.curve = curve;
  healed_.isDone = true;
  healed_.relativeOrientation = 1;
}

// Three tests in turn. A target farther than the resolution from the input end settles it; else
// the border point decides alone if the vertex has one; else the end counts as healed when another
// edge at the vertex is a scar.
bool VyrTopWHealEdge::IsEndHealed(VyrTopHealVertex& vertex) {
  VyrMathPoint former, target;
  EvalInputEnd(&vertex, former);
  guidePoints_[IsAtEnd(&vertex)]->GetPoint(target);
  if (former.DistanceTo(target) > run_.resolution) return true;
  if (vertex.HasBorderPoint()) return vertex.IsBorderPointAway();
  bool isHealed = false;
  vertex.ResetIterator();
  while (VyrTopHealEdge* const edge = vertex.NextHealEdge()) isHealed = isHealed || (edge != this && edge->IsScar());
  return isHealed;
}

void VyrTopWHealEdge::ComputeHealedPoec(VyrTopOpVertex* vertex) {
  Require(healed_.isDone);
  if (VyrIsMissing({vertex, healed_.curve})) return;
  Require(IsBoundedBy(vertex));
  const bool isEnd = IsAtEnd(vertex);
  VyrPointOnEdgeCurve*& healed = healed_.poecs[isEnd];
  const VyrTopWHealGuidePoint* const guide = guidePoints_[isEnd];
  Require(!healed);
  if (VyrIsMissing({guide})) return;
  VyrMathPoint point;
  guide->GetPoint(point);
  VyrGeoFactory* const factory = GetContainer()->GetFactory();
  const std::unique_ptr<VyrInclusionPtCrv> inclusion(VyrCreateInclusion(
      factory, GetSoftwareConfiguration(), point, healed_.curve, run_.resolution, healed_.curve->GetLimits()));
  inclusion->Run();
  // Exactly one point is accepted: with none the target is off the curve, and with several there
  // is no telling which parameter bounds the edge.
  if (inclusion->GetNumberOfPoints() != 1) ThrowBadTopology();
  healed = factory->CreatePointOnEdgeCurve(healed_.curve, healed_.curve, inclusion->GetCurveParam());
}
