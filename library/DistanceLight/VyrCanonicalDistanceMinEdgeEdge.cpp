/*
 * Solves the distance between two straight edges by way of their lines, offering one candidate
 * that the base then checks against the edges' limits. Other pairs of curves are only ruled out or
 * reported as not handled.
 */
#include "VyrCanonicalDistanceMinEdgeEdge.h"

#include "VyrDistanceUtilities.h"
#include "VyrEdge.h"
#include "VyrMathLine.h"

VyrCanonicalDistanceMinEdgeEdge::VyrCanonicalDistanceMinEdgeEdge(VyrGeoFactory* factory, VyrEdge* edge1, VyrEdge* edge2,
                                                                 const VyrMathPoint* initialPoint,
                                                                 bool refusesContinuum)
    : VyrCanonicalDistanceMinCellCell(factory, initialPoint, refusesContinuum),
      edge1_(factory, edge1),
      edge2_(factory, edge2) {}

VyrCanonicalDistanceMinCellCell::PointOnCellData* VyrCanonicalDistanceMinEdgeEdge::GetPointData(VyrDistanceSide side) {
  return side == VyrDistanceSide1 ? &edge1_ : &edge2_;
}

VyrCanonicalDistanceMinCellCell::Status VyrCanonicalDistanceMinEdgeEdge::Compute(std::vector<Candidate>& candidates) {
  if (edge1_.IsFarLine() || edge2_.IsFarLine()) return Rejected;
  const VyrMathLine *const line1 = edge1_.GetLine(), *const line2 = edge2_.GetLine();
  if (!line1 || !line2) {
    const bool mayFace = edge1_.MayFace(edge2_.GetCell(), GetLengthTolerance()) &&
                         edge2_.MayFace(edge1_.GetCell(), GetLengthTolerance());
    return mayFace ? NotHandled : Rejected;
  }
  VyrMathPoint point1, point2;
  int status = 0;
  VyrDistanceUtilities::LineLineDistance(*line1, *line2, GetLengthTolerance(), GetAngularTolerance(), point1, point2,
                                         status);
  // Any status but 1 is treated as parallel, and the points found above are then replaced.
  const bool areParallel = status != 1;
  if (areParallel) {
    if (refusesContinuum_) return ContinuumRefused;
    // Parallel lines have endless nearest pairs, so the reference point picks one. For lines y = 0
    // and y = 3 and a reference of (5, 1, 0), the pair is (5, 0, 0) and (5, 3, 0).
    point1 = line1->Project(GetReferencePoint());
    point2 = line2->Project(point1);
  }
  candidates.push_back({{point1, point2}});
  return Solved;
}
