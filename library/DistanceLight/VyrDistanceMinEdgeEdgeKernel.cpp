/*
 * Finds the least distance between two edges, trying cheap answers before the costly one. A quick
 * rejection comes first, then the case of a shared curve, then a closed formula, and last a
 * numeric search on both curves within the edge limits. S_FALSE stands for a rejected pair, E_FAIL
 * for a missing curve or an error thrown by the search.
 */
#include "VyrDistanceMinEdgeEdgeKernel.h"

#include <cmath>

#include "VyrCanonicalDistanceMinEdgeEdge.h"
#include "VyrDistanceMinCrvCrv.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrStatus.h"

int VyrDistanceMinEdgeEdgeKernel::Run(VyrEdge* edge1, VyrEdge* edge2, int position1, int position2,
                                      VyrDistanceComputationData* data,
                                      std::unique_ptr<VyrDistanceMinKernelResult>& result) {
  result = nullptr;
  if (QuickRejectCellPair(edge1, edge2, data)) return S_FALSE;
  VyrEdgeCurve *const curve1 = edge1->GetCurve(), *const curve2 = edge2->GetCurve();
  if (!curve1 || !curve2) return E_FAIL;

  VyrCrvLimits common = edge1->GetLimits();
  // Edges that overlap on one curve touch, so the distance is zero and one common place is enough:
  // limits 0 to 4 and 2 to 6 share 2 to 4, with the middle at 3.
  if (curve1 == curve2 && common.SetToIntersection(edge2->GetLimits()) >= 0) {
    VyrCrvParam middle(0, curve1);
    middle.SetParam(0.5, common);
    return Report(edge1, edge2, {0.0, {middle, middle}}, result);
  }
  VyrCanonicalDistanceMinEdgeEdge formula(factory_, edge1, edge2, GetInitialPoint(),
                                          !edge1->IsInfinite() || !edge2->IsInfinite());
  if (const auto status = RunFormula(formula, edge1, edge2, result)) return *status;

  const Input inputs[2] = {{edge1, position1}, {edge2, position2}};
  if (const int status = FindInits(inputs, data, nullptr); status != S_OK) return status;
  try {
    VyrDistanceMinCrvCrv search(factory_, configuration_.get(), curve1, curve2);
    search.SetLimits(edge1->GetLimits(), 1);
    search.SetLimits(edge2->GetLimits(), 2);
    Nearest nearest{std::sqrt(distanceBound_), {}};
    const int status = ScanSolutions(search, inputs, nearest);
    return status == S_OK ? Report(edge1, edge2, nearest, result) : status;
  } catch (const VyrError&) {
    return E_FAIL;
  }
}
