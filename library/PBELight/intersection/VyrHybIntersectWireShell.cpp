#include "VyrHybIntersectWireShell.h"

#include "VyrBody.h"
#include "VyrErrors.h"
#include "VyrOperatorIds.h"
#include "VyrPolyTopOper.h"
#include "VyrShell.h"
#include "VyrTopBooleanOperator.h"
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
  auto* const wire = static_cast<VyrWire*>(RequireDimension(domain1ToIntersect_, 1));
  auto* const shell = static_cast<VyrShell*>(RequireDimension(domain2ToIntersect_, 2));
  TakeIntersection(GetTopoOperator()->IntersectWiresShells(body1ToIntersect_, body2ToIntersect_, wire, shell));
}

int VyrHybIntersectWireShell::RunPolyOperator() {
  return RunPolyIntersection(&VyrCreatePolyBodyIntersectWireTopOper,
                             [](VyrPolyTopOper& poly) { poly.SetConversionToExactResult(0); });
}
