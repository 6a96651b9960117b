/*
 * Measures a pair of cells when both are vertices, by passing their points and squared box sizes
 * to one kernel that the object keeps between calls.
 */
#include "VyrDistanceVertexPairTess.h"

#include "VyrDistanceDriverResult.h"
#include "VyrStatus.h"
#include "VyrVertex.h"

VyrDistanceVertexPairTess::VyrDistanceVertexPairTess(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                                     double squaredThreshold)
    : VyrDistanceCellPairTess(factory, squaredThreshold), kernel_(factory, configuration, squaredThreshold, true) {}

std::unique_ptr<VyrDistanceDriverResult> VyrDistanceVertexPairTess::ComputeCellPair(const VyrDistanceCellElement& a,
                                                                                    const VyrDistanceCellElement& b,
                                                                                    double squaredBound) {
  // The casts below rest on this test. Null also stands for a kernel run that did not succeed, so
  // the caller cannot tell the two apart.
  if (a.GetCell()->GetDimension() != 0 || b.GetCell()->GetDimension() != 0) return nullptr;
  // The kernel outlives the call, so without this the bound of the former pair would still hold.
  kernel_.SetDistanceBound(squaredBound);
  const double sizes[2] = {a.GetSquaredBoxSize(), b.GetSquaredBoxSize()};
  std::unique_ptr<VyrDistanceMinKernelResult> found;
  if (kernel_.Run(static_cast<VyrVertex*>(a.GetCell()), static_cast<VyrVertex*>(b.GetCell()), &sizes[0], &sizes[1],
                  found) != S_OK) {
    return nullptr;
  }
  return found->MakeDriverResult(factory_);
}
