/*
 * Measures two vertices against each other by comparing the points chosen for one with those
 * chosen for the other and keeping the nearest pair. The tolerance decides beforehand whether a
 * vertex is represented by its first point alone or by all its points.
 */
#include "VyrDistanceMinVertexVertexKernel.h"

#include "VyrIsAtLevel.h"
#include "VyrPoint.h"
#include "VyrStatus.h"
#include "VyrVertex.h"

VyrDistanceMinVertexVertexKernel::VyrDistanceMinVertexVertexKernel(VyrGeoFactory* factory,
                                                                   VyrSoftwareConfiguration* configuration,
                                                                   double tolerance, bool acceptInfiniteVertices)
    : VyrDistanceMinKernel(factory, configuration), acceptInfiniteVertices_(acceptInfiniteVertices) {
  SetTolerance(tolerance);
}

void VyrDistanceMinVertexVertexKernel::SetTolerance(double tolerance) {
  const bool isSharp = VyrIsAtLevel(configuration_.get(), VyrKroVersionLevel_DistBB_VertVertAccuracy);
  // The result is compared with squared sizes in Run. A tolerance of 0.04 becomes about 0.01 when
  // sharp, so a vertex of squared size 0.02 then has all its points compared instead of just the
  // first.
  tolerance_ = isSharp ? tolerance / 4.000000000004 : tolerance;
}

int VyrDistanceMinVertexVertexKernel::Run(VyrVertex* vertex1, VyrVertex* vertex2, const double* squaredSize1,
                                          const double* squaredSize2,
                                          std::unique_ptr<VyrDistanceMinKernelResult>& result) {
  result = nullptr;
  VyrPoint *const points1 = vertex1->GetPoint(), *const points2 = vertex2->GetPoint();
  if (!points1 || !points2) return E_FAIL;
  if (!acceptInfiniteVertices_ && (vertex1->IsInfinite() || vertex2->IsInfinite())) return S_FALSE;
  // Without a given size all points count, however close together they lie.
  const int count1 = squaredSize1 && tolerance_ > *squaredSize1 ? 1 : points1->GetNbPoints();
  const int count2 = squaredSize2 && tolerance_ > *squaredSize2 ? 1 : points2->GetNbPoints();
  VyrPoint *nearest1 = nullptr, *nearest2 = nullptr;
  double square = distanceBound_;
  for (int i = 1; i <= count1; ++i) {
    for (int j = 1; j <= count2; ++j) {
      VyrPoint *const point1 = points1->GetPoint(i), *const point2 = points2->GetPoint(j);
      const double found = point1->GetMathPoint().SquareDistanceTo(point2->GetMathPoint());
      // The first pair is taken whatever its distance; a later one must be strictly nearer. With
      // 9, 4, 4 the second pair stays.
      if (nearest1 && found >= square) continue;
      nearest1 = point1, nearest2 = point2;
      square = found;
    }
  }
  if (!nearest1) return S_FALSE;
  result = MakeResult(vertex1, vertex2, {std::sqrt(square), {nearest1->GetMathPoint(), nearest2->GetMathPoint()}});
  if (result->solution) result->vertexPoints[0] = nearest1, result->vertexPoints[1] = nearest2;
  return S_OK;
}
