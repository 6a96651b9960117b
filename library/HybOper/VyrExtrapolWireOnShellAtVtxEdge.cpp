// How an element lays its edge.
#include <algorithm>

#include "SaveForDebug.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrExtrapolWireOnShellAtVtxOpr.h"
#include "VyrExtrapolWireOnShellContext.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrGeoViews.h"
#include "VyrGeodesic.h"
#include "VyrIsAtLevel.h"
#include "VyrKroJournalList.h"
#include "VyrKroVersionLevels.h"
#include "VyrLyingLinks.h"
#include "VyrMacroPoint.h"
#include "VyrMathBox.h"
#include "VyrMathVector2D.h"
#include "VyrPLine.h"
#include "VyrPieceTree.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrShell.h"
#include "VyrShellGaps.h"
#include "VyrSimCurve.h"
#include "VyrSphere.h"
#include "VyrSurface.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"

void VyrExtrapolWireOnShellAtVtxOpr::Run() {
  if (!face_) return;
  if (VyrEdge* const under = RetrieveEdgeUnderVertex(start_.vertex)) start_.shellEdge = under;
  if (StopsAtBorder()) return;
  resultEdges_ = LayEdges();
  if (!resultEdges_.Size()) {
    // The way leaves the face at once: the next element tries the face beside it.
    if (!start_.shellEdge) start_.shellVertex = RetrieveVertexUnderVertex(start_.vertex);
    if (!start_.shellEdge && !start_.shellVertex) start_.shellEdge = FindGapBeside(start_.vertex);
    end_ = start_;
    return;
  }
  if (journal_) {
    for (VyrEdge* const edge : resultEdges_) journal_->ReportCreation({face_, initCellForJournal_}, edge);
  }
  end_.vertex = resultEdges_[resultEdges_.Size()]->GetEndVertex();
  JoinToStart(resultEdges_[1]);
  ComputeEndConditions();
}

// The nearest one on the face.
VyrEdge* VyrExtrapolWireOnShellAtVtxOpr::FindGapBeside(const VyrVertex* vertex) const {
  const VyrMathPoint point = vertex->GetMathPoint();
  const VyrListPtrVyrEdge gaps = VyrFindGapsBeside(face_, point);
  const auto measure = [&](const VyrEdge* edge) {
    const VyrPCurve* const border = edge->GetPCurve(face_);
    return border->EvalPoint(edge->GetCurve()->ConvertParam(VyrFindFootOn(*edge, point), border)).DistanceTo(point);
  };
  return gaps.Size() ? *std::ranges::min_element(gaps, {}, measure) : nullptr;
}

bool VyrExtrapolWireOnShellAtVtxOpr::StopsAtBorder() const {
  const bool mayGoOn = extrapolOnBorder_ && VyrIsAtLevel(GetConfiguration(), VyrKroVersionLevel_ExtrapolWire_R18SP5);
  return start_.shellEdge && start_.shellEdge->GetNbBoundedCells(shellBody_) == 1 && !mayGoOn;
}

// A vertex far away stays apart: the wire then has a gap there.
void VyrExtrapolWireOnShellAtVtxOpr::JoinToStart(VyrEdge* edge) {
  VyrVertex* const twin = edge->GetStartVertex();
  if (!start_.vertex) {
    start_.vertex = twin;
    return;
  }
  const double distance = start_.vertex->GetMathPoint().DistanceTo(twin->GetMathPoint());
  if (distance > 100 * factory_->GetTolerance().GetResolution()) return;
  // Beside the gap of a joint the new edge seems to begin on that. The wire knows where it ends.
  if (start_.vertex->HasLyingLinks() && start_.vertex->GetLyingLinks().Find(face_)) twin->GetLyingLinks().RemoveAll();
  context_->GetTopologicalOperator()->MergeVertices(start_.vertex, twin);
}

// The line so far may pass a corner of the shell on the other side of it; a new one begins in the corner.
VyrListPtrVyrEdge VyrExtrapolWireOnShellAtVtxOpr::LayEdges() {
  const VyrExtrapolWireOnShellOptions& options = context_->GetOptions();
  const bool mayFollow = extrapolOnBorder_ && options.allowExtrapolTangentBorder && !options.useExistingGeometry &&
                         VyrIsAtLevel(GetConfiguration(), VyrNewestKroLevel);
  if (followsBorder_ || mayFollow) {
    const VyrListPtrVyrEdge edges = KeepOnFace(CreateEdgeOnBorder());
    followsBorder_ = edges.Size() > 0;
    if (followsBorder_) return edges;
  }
  const bool goesOnAsBefore = previousEdge_ && options.useExistingGeometry;
  const VyrListPtrVyrEdge edges = goesOnAsBefore ? KeepOnFace(CreateEdgeOnExistingGeometry()) : VyrListPtrVyrEdge();
  return edges.Size() ? edges : KeepOnFace(CreateEdgeAndGeometry());
}

// A border that is only touched does not end the way, but parts it. Behind the first crossing the face is reached
// through other faces.
VyrListPtrVyrEdge VyrExtrapolWireOnShellAtVtxOpr::KeepOnFace(VyrEdge* edge) {
  if (!edge) return {};
  SaveForDebug("VyrExtrapolWireOnShellAtVtxOpr_ComputeExtrapolEdge", {shell_, start_.vertex, edge});
  int count = 0;
  short* positions = nullptr;
  VyrEdge** const pieces = context_->GetTopologicalOperator()->SplitEdge(edge, face_, count, &positions);
  VyrListPtrVyrEdge edges;
  bool goesOn = true;
  for (int i = 0; i < count; ++i) {
    goesOn = goesOn && positions[i] <= 0;
    SaveForDebug(goesOn ? "VyrExtrapolWireOnShellAtVtxOpr_EdgeLocationInner"
                        : "VyrExtrapolWireOnShellAtVtxOpr_EdgeLocationOuter",
                 {shell_, start_.vertex, pieces[i]});
    goesOn ? edges.Append(pieces[i]) : factory_->Remove(pieces[i]);
    const VyrEdge* const met = goesOn ? RetrieveEdgeUnderVertex(pieces[i]->GetEndVertex()) : nullptr;
    if (met && met->GetSideInFace(face_) == 2) goesOn = false;  // over a seam
  }
  std::free(pieces);
  std::free(positions);
  return edges;
}

namespace {

// On these a straight line in the parameters would wind round a pole and end there.
bool LeadsToPoles(VyrSurface* surface) {
  return VyrAs<VyrSphere>(surface) || !VyrPieceTree(VyrMakeView(surface)).GetPoles().empty();
}

}  // namespace

// As far as the surface goes.
VyrPCurve* VyrExtrapolWireOnShellAtVtxOpr::LayLine() {
  EnterOverSeam(start_);
  VyrSurface* const surface = face_->GetSurface();
  if (LeadsToPoles(surface)) {
    VyrMathBox box;
    face_->GetBoundingBox(box);
    constexpr double kLongest = 1.8;  // boxes: not quite round a ball, so that no line covers itself
    VyrListPtr<VyrPCurve> lines;
    line_ = std::make_unique<VyrGeodesic>(factory_, GetConfiguration(), surface, start_.param, start_.direction,
                                          kLongest * box.GetSize().Norm(), -1);
    line_->GetPCurves(lines);
    return lines.Size() ? lines[1] : nullptr;
  }
  VyrMathVector2D step;
  if (!FindStep(start_, step) || step.Normalize() == 0) return nullptr;
  // A line keeps the length with which it is made: round a thin pipe it would cover itself.
  double low[2], high[2];
  surface->GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  step = step * std::min({1.0, high[0] - low[0], high[1] - low[1]});
  const VyrSurParam& from = start_.param;
  VyrPLine* const line =
      factory_->CreatePLine(surface, from, {from.GetU() + step.GetX(), from.GetV() + step.GetY(), surface});
  if (line) line->SetLimits({{0, line}, line->GetMaxLimits().GetHigh()});
  return line;
}

VyrEdge* VyrExtrapolWireOnShellAtVtxOpr::CreateEdgeAndGeometry() {
  VyrPCurve* const line = LayLine();
  if (!line) return nullptr;
  const VyrCrvLimits limits = line->GetLimits();
  return MakeIsolateEdge(factory_->CreateSimCurve(line), limits.GetLow(), limits.GetHigh());
}

// On the curve of the wire's edge, when that lies on the surface of this face.
VyrEdge* VyrExtrapolWireOnShellAtVtxOpr::CreateEdgeOnExistingGeometry() {
  VyrEdgeCurve* const curve = previousEdge_->GetCurve();
  VyrPCurve* const pcurve = curve->GetPCurve(face_->GetSurface());
  const bool isStraight = VyrAs<VyrPLine>(pcurve);
  if (!pcurve || curve->GetNbCurves() != 1 || (!isStraight && context_->GetOptions().useExistingGeometry < 2)) {
    return nullptr;
  }
  VyrCrvParam before, from;
  previousEdge_->GetEndParams(before, from);
  if (start_.vertex != previousEdge_->GetEndVertex()) std::swap(before, from);
  const auto locate = [&](const VyrCrvParam& at) {
    return context_->GetTopologicalOperator()->CalculatePosition(face_,
                                                                 pcurve->EvalSurParam(curve->ConvertParam(at, pcurve)));
  };
  const auto mayBeIn = [&](const VyrCrvParam& at) { return locate(at) != 1; };
  if (!mayBeIn(from)) return nullptr;
  const auto getEnd = [&](const VyrCrvLimits& limits) { return before < from ? limits.GetHigh() : limits.GetLow(); };
  if (isStraight) {
    curve->Extend(curve->GetMaxLimits());
  } else {
    // No farther than needed: a round curve has only one turn for both ends of the wire.
    VyrMathBox box;
    face_->GetBoundingBox(box);
    const double step = box.GetSize().Norm() / (before < from ? 16 : -16);
    while (mayBeIn(getEnd(curve->GetLimits())) &&
           curve->Extend({from, {getEnd(curve->GetLimits()).GetParam() + step, curve}})) {
    }
  }
  const VyrCrvParam to = getEnd(curve->GetLimits());
  if (std::abs(to.GetParam() - from.GetParam()) < factory_->GetTolerance().GetResolution()) return nullptr;
  // A face may go on where the limits of its surface end the line.
  if (isStraight && locate(to) == -1) return nullptr;
  return MakeIsolateEdge(curve, from, to);
}

VyrExtrapolWireOnShellAtVtxOpr::BorderWay VyrExtrapolWireOnShellAtVtxOpr::FindBorderWay(
    const VyrMathVector& direction) const {
  VyrListPtrVyrCell edges;
  if (VyrEdge* const under = RetrieveEdgeUnderVertex(start_.vertex)) edges.Append(under);
  VyrVertex* const corner = edges.Size() ? nullptr : RetrieveVertexUnderVertex(start_.vertex);
  if (corner) corner->GetBoundedCells(shellBody_, edges);
  for (VyrCell* const cell : edges) {
    auto* const edge = static_cast<VyrEdge*>(cell);
    const VyrEdgeCurve& curve = *edge->GetCurve();
    VyrCrvParam ends[2];
    edge->GetEndParams(ends[0], ends[1]);
    VyrCrvParam from = VyrFindFootOn(*edge, start_.vertex->GetMathPoint());
    VyrMathVector along;
    if (edge->GetNbBoundedCells(shellBody_) != 1 || !edge->GetTangent(from, along) || !along.IsParallel(direction))
      continue;
    const bool isForward = along * direction > 0;
    const VyrCrvParam& to = ends[isForward];
    if (curve.EvalPoint(from).DistanceTo(curve.EvalPoint(to)) <= factory_->GetTolerance().GetResolution()) {
      if (edge->GetStartVertex() != edge->GetEndVertex()) continue;
      from = ends[!isForward];
    }
    return {edge, from, to};
  }
  return {};
}

// A border that turns away from the face, as that of a hole, is left: the line leads inside.
VyrEdge* VyrExtrapolWireOnShellAtVtxOpr::CreateEdgeOnBorder() {
  const BorderWay way = FindBorderWay(start_.direction);
  VyrMathVector along, normal;
  if (!way.edge || !way.edge->IsBounding(face_) || !way.edge->GetTangent(way.from, along) ||
      !face_->EvalNormal(start_.param, normal)) {
    return nullptr;
  }
  VyrMathVector into = (normal ^ along) * way.edge->GetSideInFace(face_);
  into.Normalize();
  VyrEdgeCurve* const curve = way.edge->GetCurve();
  VyrCrvParam middle;
  middle.SetParam(0.5, way.from, way.to);
  const double turn = (curve->EvalPoint(middle) - curve->EvalPoint(way.from)) * into;
  return turn < -factory_->GetTolerance().GetResolution() ? nullptr : MakeIsolateEdge(curve, way.from, way.to);
}

VyrEdge* VyrExtrapolWireOnShellAtVtxOpr::MakeIsolateEdge(VyrEdgeCurve* curve, const VyrCrvParam& from,
                                                         const VyrCrvParam& to) {
  VyrEdge* const edge = workingBody_->CreateEdge(curve, from < to ? 1 : -1);
  for (const bool isStart : {true, false}) {
    VyrPointOnEdgeCurve* const point = factory_->CreatePointOnEdgeCurve(curve, curve, isStart ? from : to);
    edge->AddBoundingCell(workingBody_->CreateVertex(factory_->CreateMacroPoint({point})), isStart ? 1 : -1, point);
  }
  return edge;
}
