/*
 * Finds the smallest distance between two faces by going from cheap to costly means: a rejection
 * by known bounds, a closed formula, starts refined from tessellations, and a surface-to-surface
 * search. The finds are gathered in one Nearest that begins at the kernel's bound, so what a later
 * step accepts is nearer than that bound. Report turns it into the result at the end.
 */
#include "VyrDistanceMinFaceFaceKernel.h"

#include <cmath>

#include "VyrCanonicalDistanceMinFaceFace.h"
#include "VyrDistanceInitList.h"
#include "VyrDistanceSurSur.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrStatus.h"

int VyrDistanceMinFaceFaceKernel::Run(VyrFace* face1, VyrFace* face2,
                                      std::unique_ptr<VyrDistanceMinKernelResult>& result,
                                      VyrDistanceComputationData* data, int position1, int position2) {
  result = nullptr;
  if (QuickRejectCellPair(face1, face2, data)) return S_FALSE;
  if (!face1->GetSurface() || !face2->GetSurface()) return E_FAIL;
  VyrCanonicalDistanceMinFaceFace formula(factory_, face1, face2, GetInitialPoint(),
                                          !face1->IsInfinite() || !face2->IsInfinite());
  if (const auto status = RunFormula(formula, face1, face2, result)) return *status;

  const Input inputs[2] = {{face1, position1}, {face2, position2}};
  VyrDistanceInitList inits(factory_, face1, face2, VyrdoubleMax, configuration_.get(), !options_.boundedSearch);
  // With a null list FindInits answers just whether a start exists; inits stays empty and the
  // surface search below takes over.
  if (const int status = FindInits(inputs, data, UseConvergeGen() ? &inits : nullptr); status != S_OK) return status;
  // The bound is kept squared, Nearest holds a plain distance: a bound of 25 starts it at 5.
  Nearest nearest{std::sqrt(distanceBound_), {}};
  int status = S_FALSE;
  if (inits.Size() > 0) {
    status = RefineInits(inputs, inits, nearest);
  } else {
    bool isEndless = false, isRefused = false;
    try {
      VyrDistanceSurSur search(factory_, configuration_.get(), face1->GetSurface(), face2->GetSurface());
      VyrSurLimits limits;
      face1->GetParamLimits(limits);
      search.SetLimits(limits, 1);
      face2->GetParamLimits(limits);
      search.SetLimits(limits, 2);
      status = ScanSolutions(search, inputs, nearest);
      isEndless = status != S_OK && search.AreSideBySide();
    } catch (const VyrError&) {
      isRefused = true;
    }
    if (isEndless || isRefused) {
      // Surfaces that run side by side outside the faces are nearest at too many places. The faces are not: starts from
      // their tessellations lead to where they are near.
      VyrDistanceInitList starts(factory_, face1, face2, VyrdoubleMax, configuration_.get(), true);
      status = FindInits(inputs, data, &starts);
      // A refusal followed by no starts leaves the pair unexamined, hence a failure; after an
      // endless search it merely means nothing nearer.
      if (status == S_OK)
        status = starts.Size() > 0 ? RefineInits(inputs, starts, nearest) : isRefused ? E_FAIL : S_FALSE;
    }
  }
  return status == S_OK ? Report(face1, face2, nearest, result) : status;
}
