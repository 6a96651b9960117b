/*
 * Finds the least distance between a face and an edge. After the quick rejection and the closed
 * formula, starting places are gathered if a later step can use them. They are then either refined
 * directly or handed to a numeric search of curve against surface, and the refinement also serves
 * as a second try when that search fails.
 */
#include "VyrDistanceMinFaceEdgeKernel.h"

#include <cmath>
#include <vector>

#include "VyrCanonicalDistanceMinFaceEdge.h"
#include "VyrDistanceCrvSur.h"
#include "VyrDistanceInitList.h"
#include "VyrDistanceTraceSwitch.h"
#include "VyrDistanceUtilities.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrStatus.h"

bool VyrDistanceMinFaceEdgeKernel::UseGeomOpeWithInits() {
  // Static, so the switch object is made once and kept for later calls.
  static VyrDistanceTraceSwitch isOff("GeomOpeWithOutInits");
  return !VyrDistanceUtilities::GetDebugSwitch(isOff);
}

int VyrDistanceMinFaceEdgeKernel::Run(VyrFace* face, VyrEdge* edge, std::unique_ptr<VyrDistanceMinKernelResult>& result,
                                      VyrDistanceComputationData* data, int facePosition, int edgePosition) {
  result = nullptr;
  if (QuickRejectCellPair(face, edge, data)) return S_FALSE;
  if (!edge->GetCurve() || !face->GetSurface()) return E_FAIL;
  VyrCanonicalDistanceMinFaceEdge formula(factory_, face, edge, GetInitialPoint(),
                                          !face->IsInfinite() || !edge->IsInfinite());
  if (const auto status = RunFormula(formula, face, edge, result)) return *status;

  const Input inputs[2] = {{face, facePosition}, {edge, edgePosition}};
  // The face is given first and the edge second; Search relies on this when it reads surface
  // parameters from side 1 and curve parameters from side 2.
  VyrDistanceInitList inits(factory_, face, edge, VyrdoubleMax, configuration_.get(), !options_.boundedSearch);
  const bool needsInits = UseConvergeGen() || UseGeomOpeWithInits();
  if (const int status = FindInits(inputs, data, needsInits ? &inits : nullptr); status != S_OK) return status;
  Nearest nearest{std::sqrt(distanceBound_), {}};
  // An empty list leaves nothing to refine, so the search runs even when refinement is preferred.
  int status =
      UseConvergeGen() && inits.Size() > 0 ? RefineInits(inputs, inits, nearest) : Search(face, edge, inits, nearest);
  // As for an edge on the surface beside the face, which is nearest at too many places.
  if (status == E_FAIL && inits.Size() > 0) status = RefineInits(inputs, inits, nearest);
  return status == S_OK ? Report(face, edge, nearest, result) : status;
}

int VyrDistanceMinFaceEdgeKernel::Search(VyrFace* face, VyrEdge* edge, const VyrDistanceInitList& inits,
                                         Nearest& nearest) {
  constexpr int kNoneConverged = 7;
  const Input inputs[2] = {{face, 0}, {edge, 0}};
  try {
    VyrDistanceCrvSur search(factory_, configuration_.get(), edge->GetCurve(), face->GetSurface());
    VyrSurLimits limits;
    face->GetParamLimits(limits);
    search.SetLimits(edge->GetLimits());
    search.SetLimits(limits);
    if (inits.Size() > 0 && UseGeomOpeWithInits()) {
      std::vector<double> t(inits.Size()), u(inits.Size()), v(inits.Size());
      for (int i = 0; i < inits.Size(); ++i) {
        inits.GetInitCrvParam(i, VyrDistanceSide2, t[i]);
        inits.GetInitSurParams(i, VyrDistanceSide1, u[i], v[i]);
      }
      search.SetInits(inits.Size(), t.data(), u.data(), v.data());
      const int status = ScanSolutions(search, inputs, nearest);
      // When no start converged, the starts are dropped and the search runs once more without
      // them; with any other diagnostic the first status stands.
      if (search.GetDiagnostic() != kNoneConverged) return status;
      search.ResetInits();
    }
    return ScanSolutions(search, inputs, nearest);
  } catch (const VyrError&) {
    return E_FAIL;
  }
}
