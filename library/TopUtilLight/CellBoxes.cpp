/*
 * Computes boxes of edges and faces in the parameter plane and compares boxes of cells in space.
 * GetMaxPCurvesBoxUV walks the border of a face and unites the boxes of its p-curves, turning to
 * Get2DBoundingBox for those that are lines. The last two functions pass their work on to
 * VyrGMPolyOperUtil.
 */
#include "CellBoxes.h"

#include <memory>

#include "TopologicalBasic.h"
#include "VyrBorderIterator.h"
#include "VyrCrvLimits.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrGMPolyOperUtil.h"
#include "VyrIsMissing.h"
#include "VyrMathBox.h"
#include "VyrPCurve.h"
#include "VyrPLine.h"
#include "VyrSurface.h"
#include "VyrVertex.h"

namespace {

// The side, 1 for the start and -1 for the end, counts only without a configuration.
VyrCrvParam GetParam(VyrSoftwareConfiguration* configuration, VyrVertex* vertex, VyrEdge* edge, short side) {
  VyrCrvParam param;
  if (configuration) {
    TopologicalBasic::GetGeometryOn(vertex, edge, param);
  } else {
    vertex->GetParamOnEdge(edge, param, side);
  }
  return param;
}

}  // namespace

void Get2DBoundingBox(VyrSoftwareConfiguration* configuration, VyrEdge* edge, VyrFace* face, VyrSurLimits& box,
                      VyrVertex* vertex1, VyrVertex* vertex2) {
  const VyrEdgeCurve* curve = edge ? edge->GetCurve() : nullptr;
  if (VyrIsMissing({curve, face})) return;
  VyrCrvLimits range = edge->GetLimits();  // tells the ends of a closed edge apart
  // One vertex is enough: with only the first given, the range runs from it to the edge's own end
  // vertex.
  if (vertex1 || vertex2) {
    vertex1 = vertex1 ? vertex1 : edge->GetStartVertex();
    vertex2 = vertex2 ? vertex2 : edge->GetEndVertex();
    if (VyrIsMissing({vertex1, vertex2})) return;
    range.SetExtremities(GetParam(configuration, vertex1, edge, 1), GetParam(configuration, vertex2, edge, -1));
  }
  const VyrSurface* surface = face->GetSurface();
  // The first box replaces what the caller passed in. GetMaxPCurvesBoxUV relies on this, as it
  // passes the full box of the line, which a union would keep.
  bool isFirst = true;
  for (VyrPCurve* pcurve = curve->GetPCurve(surface); pcurve; pcurve = curve->GetPCurve(surface, pcurve)) {
    // The range belongs to the edge curve, so it is converted anew for each p-curve.
    const VyrCrvLimits onPCurve = curve->ConvertLimits(range, pcurve);
    const VyrSurLimits own = pcurve->GetParamBox(&onPCurve);
    if (isFirst) {
      box = own;
    } else {
      box.SetToUnion(own);
    }
    isFirst = false;
  }
}

void GetMaxPCurvesBoxUV(VyrSoftwareConfiguration* configuration, VyrFace* face, VyrSurLimits& box) {
  const VyrSurface* surface = face && face->IsATypeOf(VyrFace::kTypeId) ? face->GetSurface() : nullptr;
  if (VyrIsMissing({surface})) return;
  VyrSurLimits all;
  // The iterator is owned here and may be null, in which case the loop does not run.
  const std::unique_ptr<VyrBorderIterator> border(face->CreateBorderIterator());
  while (VyrCell* cell = border ? border->Next() : nullptr) {
    auto* edge = static_cast<VyrEdge*>(cell);
    const VyrEdgeCurve* curve = edge->GetCurve();
    if (!curve) continue;
    for (VyrPCurve* pcurve = curve->GetPCurve(surface); pcurve; pcurve = curve->GetPCurve(surface, pcurve)) {
      VyrSurLimits own = pcurve->GetParamBox();
      // The line goes on beyond the edge.
      if (pcurve->IsATypeOf(VyrPLine::kTypeId)) Get2DBoundingBox(configuration, edge, face, own, nullptr, nullptr);
      all.AddInside(own);
    }
  }
  // Still empty when no border edge has a p-curve on this surface.
  box = all.IsEmpty() ? surface->GetMaxLimits() : all;
}

// As both boxes grow, cells up to twice the margin apart can meet. With margin 1, the ranges 0 to
// 10 and 11.5 to 20 become -1 to 11 and 10.5 to 21, which overlap.
unsigned char CheckCellBoxesIntersection(VyrCell* cell1, VyrCell* cell2, double margin) {
  if (VyrIsMissing({cell1, cell2})) return 0;
  VyrMathBox box1, box2, common;
  cell1->GetBoundingBox(box1);
  cell2->GetBoundingBox(box2);
  box1.Inflate(margin);
  box2.Inflate(margin);
  common.SetToIntersection(box1, box2);
  return !common.IsEmpty();
}

VyrMathOBB* ComputeTopoAdvancedBox(VyrSoftwareConfiguration* configuration, VyrTopology* topology) {
  return VyrGMPolyOperUtil::ComputeTopMathAdvancedBox(configuration, topology);
}

long EvalTopoAreaOrientation(VyrSoftwareConfiguration* configuration, VyrTopology* topology,
                             const VyrMathDirection& direction, short& orientation) {
  return VyrGMPolyOperUtil::EstimateTopoAreaOrientation(configuration, topology, direction, orientation);
}
