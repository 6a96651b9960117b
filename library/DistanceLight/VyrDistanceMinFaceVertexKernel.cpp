/*
 * Finds the smallest distance from a vertex to a face. After the quick rejection and the closed
 * formula, starts from the tessellations are either refined directly or, in Search, used one by
 * one to seed a point-to-surface search. Nearest carries the best place through these steps and
 * Report makes the result from it.
 */
#include "VyrDistanceMinFaceVertexKernel.h"

#include <cmath>

#include "VyrCanonicalDistanceMinFaceVertex.h"
#include "VyrDistanceInitList.h"
#include "VyrDistanceMinPtSur.h"
#include "VyrDistanceUtilities.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrInclusionPtSur.h"
#include "VyrStatus.h"
#include "VyrVertex.h"

int VyrDistanceMinFaceVertexKernel::Run(VyrFace* face, VyrVertex* vertex,
                                        std::unique_ptr<VyrDistanceMinKernelResult>& result,
                                        VyrDistanceComputationData* data, int facePosition) {
  result = nullptr;
  if (QuickRejectCellPair(face, vertex, data) || !vertex->GetPoint()) return S_FALSE;
  if (!face->GetSurface()) return E_FAIL;
  VyrCanonicalDistanceMinFaceVertex formula(factory_, face, vertex, GetInitialPoint(), true);
  if (const auto status = RunFormula(formula, face, vertex, result)) return *status;

  const Input inputs[2] = {{face, facePosition}, {vertex, 0}};
  VyrDistanceInitList inits(factory_, face, vertex, VyrdoubleMax, configuration_.get(), !options_.boundedSearch);
  if (const int status = FindInits(inputs, data, &inits); status != S_OK) return status;
  // The vertex's place is filled in now because ScanSolutions reads parameters for faces and edges
  // only, and keeps the places it does not overwrite.
  Nearest nearest{std::sqrt(distanceBound_), {VyrSurParam(), vertex->GetMathPoint()}};
  const int status =
      UseConvergeGen() && inits.Size() > 0 ? RefineInits(inputs, inits, nearest) : Search(face, vertex, inits, nearest);
  return status == S_OK ? Report(face, vertex, nearest, result) : status;
}

int VyrDistanceMinFaceVertexKernel::Search(VyrFace* face, VyrVertex* vertex, VyrDistanceInitList& inits,
                                           Nearest& nearest) {
  // The positions are 0 since ScanSolutions reads just the cells.
  const Input inputs[2] = {{face, 0}, {vertex, 0}};
  const VyrMathPoint point = vertex->GetMathPoint();
  VyrSurLimits limits;
  face->GetParamLimits(limits);
  try {
    // The short-range search takes the best distance so far at construction and runs once, without
    // the starts.
    if (VyrDistanceUtilities::DoUseShortRangeDistPtSur(configuration_.get(), factory_, nearest.distance)) {
      VyrInclusionPtSur search(factory_, configuration_.get(), point, face->GetSurface(), nearest.distance);
      search.SetLimits(limits);
      return ScanSolutions(search, inputs, nearest);
    }
    VyrDistanceMinPtSur search(factory_, configuration_.get(), point, face->GetSurface());
    search.SetLimits(limits);
    if (inits.Size() == 0) return ScanSolutions(search, inputs, nearest);
    int status = S_FALSE;
    for (int i = 0; i < inits.Size() && nearest.distance > factory_->GetResolution(); ++i) {
      VyrTopoParam *onFace = nullptr, *onVertex = nullptr;
      double u, v;
      // GetInit takes a squared distance, so the best so far is squared: 3 goes in as 9.
      if (!inits.GetInit(i, onFace, onVertex, nearest.distance * nearest.distance) ||
          !inits.GetInitSurParams(i, VyrDistanceSide1, u, v)) {
        continue;
      }
      search.SetInit(point, VyrSurParam(u, v, face->GetSurface()));
      // One success is enough: a later start that brings nothing nearer must not turn the status
      // back to S_FALSE.
      if (ScanSolutions(search, inputs, nearest) == S_OK) status = S_OK;
    }
    return status;
  } catch (const VyrError&) {
    return E_FAIL;
  }
}
