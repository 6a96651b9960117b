// Which common points of a track and the cutting edge are real crossings.
#include <algorithm>
#include <cmath>

#include "CellGaps.h"
#include "VyrAs.h"
#include "VyrCrvLimits.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIntersectRib.h"
#include "VyrIsAtLevel.h"
#include "VyrKroVersionLevels.h"
#include "VyrMathVector.h"
#include "VyrTopRibNuplet.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"

namespace {

VyrListPtrVyrCell GetCarriers(const VyrCell* cell) {
  VyrListPtrVyrCell carriers;
  if (cell) VyrTopologicalOperator::GetAllCellSupports(cell, carriers);
  return carriers;
}

// Ends of stretches that leave the solution and lie on an edge of the border which another edge follows already.
void FindFarEndsOnBorder(VyrVertex* solution, VyrEdge* cutting, VyrFace* face, const VyrListPtrVyrEdge& confusion,
                         VyrListPtrVyrVertex& ends) {
  for (VyrCell* const carrier : GetCarriers(cutting)) {
    if (!VyrAs<VyrEdge>(carrier) || !carrier->IsBounding(face)) continue;
    for (VyrCell* const along : GetCarriers(solution)) {
      if (!VyrAs<VyrEdge>(along) || !GetCarriers(along).Locate(carrier)) continue;
      for (VyrEdge* const stretch : confusion) {
        if (!solution->IsBounding(stretch)) continue;
        ends.AppendIfAbsent(stretch->GetStartVertex() == solution ? stretch->GetEndVertex()
                                                                  : stretch->GetStartVertex());
      }
    }
  }
}

// The way from a curve to an edge that touches it, where they are first clearly apart; null when they never are.
VyrMathVector FindWayApart(VyrSoftwareConfiguration* configuration, const VyrEdge& edge, const VyrCrvParam& touch,
                           const VyrCrvParam& end, VyrEdgeCurve* curve) {
  VyrGeoFactory* const factory = edge.GetFactory();
  // Small steps at first: a long one could pass over all of a small curve.
  const double length =
      edge.GetCurve()->EvalFirstDerivative(touch).Norm() * std::abs(end.GetParam() - touch.GetParam());
  for (double ratio = 2 * factory->GetResolution() / std::max(length, factory->GetResolution()); ratio < 1;
       ratio *= 1.5) {
    VyrCrvParam at, foot;
    at.SetParam(ratio, touch, end);
    const VyrMathPoint place = edge.GetCurve()->EvalPoint(at);
    if (!VyrTopRibDistanceMin(factory, configuration, place, curve, foot, nullptr, nullptr)) continue;
    // Beyond the end of the curve only what lies beside its tangent tells a side.
    const VyrMathVector way = place - curve->EvalPoint(foot);
    VyrMathVector along = curve->EvalFirstDerivative(foot);
    along.Normalize();
    const VyrMathVector aside = way - along * (way * along);
    if (aside.Norm() > factory->GetResolution()) return aside;
  }
  return {};
}

// Edges with a common tangent may still change sides, and the tangents at a touching place are only nearly the same: it
// is found less exactly than a crossing. They tell only where an edge ends too near to see its side.
bool ChangesSide(VyrSoftwareConfiguration* configuration, const VyrEdge& edge, const VyrCrvParam& touch,
                 VyrEdgeCurve* curve, const VyrCrvParam& touchOnCurve) {
  VyrCrvParam start, end;
  edge.GetEndParams(start, end);
  const VyrMathVector before = FindWayApart(configuration, edge, touch, start, curve),
                      after = FindWayApart(configuration, edge, touch, end, curve);
  if (before.Norm() > 0 && after.Norm() > 0) return before * after < 0;
  const VyrMathVector way = edge.GetCurve()->EvalFirstDerivative(touch),
                      other = curve->EvalFirstDerivative(touchOnCurve);
  return (way ^ other).Norm() > edge.GetFactory()->GetTolerance().GetAngularTolerance() * way.Norm() * other.Norm();
}

}  // namespace

VyrListPtrVyrVertex VyrIntersectRib::FindInvalidSolutions(const Step& step, const Track& track,
                                                          const VyrListPtrVyrVertex& found,
                                                          const VyrListPtrVyrEdge& confusion) {
  const double resolution = track.edge->GetFactory()->GetResolution();
  // On an edge that closes on one vertex every place is good.
  const auto isBeyond = [&](int e, VyrVertex* solution) {
    VyrEdge* const edge = e ? track.edge : cuttingEdge_;
    VyrVertex* const* const ends = e ? track.ends : cuttingVertices_;
    VyrCrvParam start, end;
    VyrCrvParam& at = intersectionParams_[e];
    if (!GetParamOn(edge, solution, at)) return true;
    if (ends[0] == ends[1] || !GetParamOn(edge, ends[0], start) || !GetParamOn(edge, ends[1], end)) return false;
    const double speed = edge->GetCurve()->EvalFirstDerivative(at).Norm();
    return !VyrCrvLimits(start, end).IsContaining(at, speed > 0 ? resolution / speed : resolution);
  };
  // Isolated, inside both edges, and without a change of sides.
  const auto onlyTouches = [&](VyrVertex* solution) {
    const auto isItsEnd = [&](const VyrEdge* stretch) { return solution->IsBounding(stretch); };
    if (std::any_of(confusion.begin(), confusion.end(), isItsEnd)) return false;
    const VyrMathPoint place = solution->GetMathPoint();
    for (VyrVertex* const end : {cuttingVertices_[0], cuttingVertices_[1], track.ends[0], track.ends[1]}) {
      if (end && end->GetMathPoint().DistanceTo(place) <= resolution) return false;
    }
    return !ChangesSide(GetConfiguration(), *track.edge, intersectionParams_[1], cuttingEdge_->GetCurve(),
                        intersectionParams_[0]);
  };
  const bool isJoined = step.nuplet != cuttingNuplet_ && FindTouchedVertex(track) >= 0;
  VyrListPtrVyrVertex invalid;
  for (VyrVertex* const solution : found) {
    if (isBeyond(0, solution) ||
        (isJoined && (sameRib_ || sameRibToRelimit_) && IsJointOfConfusion(solution, track, confusion))) {
      invalid.AppendIfAbsent(solution);
      continue;
    }
    if (VyrIsAtLevel(GetConfiguration(), VyrKroVersionLevel_RibRelim4Aretes)) {
      FindFarEndsOnBorder(solution, cuttingEdge_, track.face, confusion, invalid);
    }
    if ((isJoined && sameRib_ && IsSharedVertex(solution, track)) || isBeyond(1, solution) ||
        (!searchForTangent_ && onlyTouches(solution))) {
      invalid.AppendIfAbsent(solution);
    }
  }
  return invalid;
}

// The stretch that both have in common begins at the vertex that joins them.
bool VyrIntersectRib::IsJointOfConfusion(VyrVertex* solution, const Track& track,
                                         const VyrListPtrVyrEdge& confusion) const {
  const auto stretch =
      std::find_if(confusion.begin(), confusion.end(), [&](const VyrEdge* edge) { return solution->IsBounding(edge); });
  if (stretch == confusion.end()) return false;
  return std::any_of(std::begin(cuttingVertices_), std::end(cuttingVertices_), [&](VyrVertex* joint) {
    return joint && (joint == track.ends[0] || joint == track.ends[1]) &&
           GetCarriers((*stretch)->GetStartVertex()).Locate(joint) &&
           GetCarriers((*stretch)->GetEndVertex()).Locate(joint);
  });
}

bool VyrIntersectRib::IsSharedVertex(VyrVertex* solution, const Track& track) const {
  const auto isAt = [&](VyrVertex* joint, VyrEdge* edge, VyrFace* face) {
    double gap = 0, baseGap = 0;
    return ComputeGap(GetConfiguration(), joint, edge, face, solution, edge, face, gap, baseGap, nullptr, nullptr,
                      nullptr) != 0;
  };
  for (VyrVertex* const end : track.ends) {
    for (VyrVertex* const joint : cuttingVertices_) {
      if (!end || end != joint) continue;
      return isAt(end, track.edge, track.face) || isAt(joint, cuttingEdge_, cuttingBase_);
    }
  }
  return false;
}
