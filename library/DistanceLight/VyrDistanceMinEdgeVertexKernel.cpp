/*
 * Finds the least distance between an edge and a vertex, which may have several points. Pairs that
 * are too far or infinite are turned away first, then a vertex that lies on the curve is answered
 * with zero, and what remains is searched point by point. The nearest result so far is handed from
 * one point to the next.
 */
#include "VyrDistanceMinEdgeVertexKernel.h"

#include <algorithm>
#include <cmath>

#include "VyrDistanceMinPtCrv.h"
#include "VyrDistanceUtilities.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrPoint.h"
#include "VyrStatus.h"
#include "VyrVertex.h"

namespace {
// No place of a straight edge is nearer than the line between its ends.
bool IsStraightAndBeyond(const VyrEdge& edge, const VyrPoint& points, double reach) {
  const VyrEdgeCurve& curve = *edge.GetCurve();
  if (!curve.IsStraight()) return false;
  VyrCrvParam from, to;
  edge.GetEndParams(from, to);
  const VyrMathPoint start = curve.EvalPoint(from);
  const VyrMathVector way = curve.EvalPoint(to) - start;
  const double square = way.SquareNorm();
  for (int i = 1; i <= points.GetNbPoints(); ++i) {
    const VyrMathVector there = points.GetPoint(i)->GetMathPoint() - start;
    // Clamping keeps the foot between the ends. For an edge from 0 to 10 on the x axis and a point
    // at (13, 4, 0) the ratio 1.3 becomes 1, and the squared distance is 9 + 16 = 25. An edge
    // without length is measured from its start.
    const double ratio = square > 0 ? std::clamp(there * way / square, 0.0, 1.0) : 0.0;
    if ((there - way * ratio).SquareNorm() < reach * reach) return false;
  }
  return true;
}
}  // namespace

int VyrDistanceMinEdgeVertexKernel::Run(VyrEdge* edge, VyrVertex* vertex,
                                        std::unique_ptr<VyrDistanceMinKernelResult>& result,
                                        VyrDistanceComputationData* data) {
  result = nullptr;
  if (QuickRejectCellPair(edge, vertex, data)) return S_FALSE;
  VyrEdgeCurve* const curve = edge->GetCurve();
  VyrPoint* const points = vertex->GetPoint();
  if (!curve || !points) return E_FAIL;
  // The bound is held squared, hence the root; the resolution is added so that a pair right at the
  // bound is not lost.
  if (IsStraightAndBeyond(*edge, *points, std::sqrt(distanceBound_) + factory_->GetResolution())) return S_FALSE;
  if (vertex->IsInfinite() || VyrDistanceUtilities::IsInfiniteEdgeBeyondModel(edge, factory_)) return S_FALSE;

  VyrCrvLimits limits;
  VyrCrvParam start, end, at;
  VyrDistanceUtilities::GetEdgeCrvLimits(edge, limits, &start, &end);
  if (points->GetCrvParamOn(curve, at) &&
      VyrDistanceUtilities::CheckCurveLength(at, curve, start, end, configuration_.get(), factory_) > 0) {
    return Report(edge, vertex, {0.0, {at, curve->EvalPoint(at)}}, result);
  }

  const Input inputs[2] = {{edge, 0}, {vertex, 0}};
  Nearest nearest{std::sqrt(distanceBound_), {}};
  VyrListValVyrMathPoint known;
  int status = S_FALSE;
  for (int i = 1; i <= points->GetNbPoints(); ++i) {
    const VyrMathPoint point = points->GetPoint(i)->GetMathPoint();
    if (VyrDistanceUtilities::FindPointInList(point, known, factory_, -1.0)) continue;
    known.Append(point);
    try {
      VyrDistanceMinPtCrv search(factory_, configuration_.get(), point, curve);
      search.SetLimits(limits);
      // Works on a copy that starts from the best distance so far, so a point without a solution
      // leaves the earlier result untouched.
      Nearest found{nearest.distance, {nearest.places[0], point}};
      if (ScanSolutions(search, inputs, found) != S_OK) continue;
      nearest = found;
      status = S_OK;
    } catch (const VyrError&) {
      return E_FAIL;
    }
  }
  return status == S_OK ? Report(edge, vertex, nearest, result) : status;
}
