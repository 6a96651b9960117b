/*
 * Intersects the wires of the first body with the shells of the second. RunOperator checks the
 * chosen domains, then computes, cleans up and reports on the activated bodies, and adds the
 * boundary if the options ask for it. The order of the inputs matters, as the casts in
 * ComputeIntersection rely on it.
 */
#include "VyrHybIntersectWireShell.h"

#include "VyrBody.h"
#include "VyrErrors.h"
#include "VyrOperatorIds.h"
#include "VyrPolyTopOper.h"
#include "VyrShell.h"
#include "VyrTopBooleanOperator.h"
#include "VyrUnexpectedHybInput.h"
#include "VyrWire.h"

VyrHybIntersectWireShell::VyrHybIntersectWireShell(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wires,
                                                   VyrBody* shells)
    : VyrExtHybIntersect(factory, topData, wires, shells) {
  SetOperatorId(VyrOperatorId_IntersectWireShell.c_str());
}

const VyrString* VyrHybIntersectWireShell::GetOperatorId() {
  return &VyrOperatorId_IntersectWireShell;
}

int VyrHybIntersectWireShell::RunOperator() {
  RefuseAfterRun();
  // A null domain passes, so only a domain that was given with the wrong dimension is refused.
  const auto fits = [](const VyrDomain* domain, int dimension) {
    return !domain || domain->GetDimension() == dimension;
  };
  // The check has to come before the run, because ComputeIntersection casts both domains without
  // looking at their dimension.
  if (!fits(domain1ToIntersect_, 1) || !fits(domain2ToIntersect_, 2)) {
    throw VyrUnexpectedHybInput("of wires and shells the first domain is a wire, the second a shell");
  }
  try {
    RunOnActivatedBodies([this] {
      ComputeIntersection();
      CleanActivateBodies();
      MakeReport();
      if (options_.boundaryMode) ComputeBoundary();
    });
  } catch (const VyrError& error) {
    VyrTopOpErrorConverter(error)->Raise();
  }
  FinishRun();
  return 0;
}

void VyrHybIntersectWireShell::ComputeIntersection() {
  auto* const wire = static_cast<VyrWire*>(domain1ToIntersect_);
  auto* const shell = static_cast<VyrShell*>(domain2ToIntersect_);
  TakeIntersection(GetTopoOperator()->IntersectWiresShells(body1ToIntersect_, body2ToIntersect_, wire, shell));
}

int VyrHybIntersectWireShell::RunPolyOperator() {
  return RunPolyIntersection(&VyrCreatePolyBodyIntersectWireTopOper,
                             [](VyrPolyTopOper& poly) { poly.SetConversionToExactResult(0); });
}
