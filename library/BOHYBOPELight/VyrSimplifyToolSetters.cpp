/*
 * Sets the simplification tool and its parameters on a projection whose extensible is a
 * VyrHybProjectWireOnShell, and leaves other projections untouched without an error. The overloads
 * for the interface type first get the VyrHybProject behind it and then take the same path.
 */
#include "VyrSimplifyToolSetters.h"

#include "HybridInterfaces.h"
#include "VyrHybProject.h"
#include "VyrHybProjectWireOnShell.h"
#include "VyrIsMissing.h"
#include "VyrToolBehind.h"

namespace {
VyrHybProjectWireOnShell* GetWireProjection(VyrHybProject* projection) {
  // The order matters: GetExtensible is called on the projection, so the projection itself has to
  // be tested first.
  if (VyrIsMissing({projection}) || VyrIsMissing({projection->GetExtensible()})) return nullptr;
  // The cast gives null for an extensible of another kind, which both callers take as nothing to
  // set.
  return dynamic_cast<VyrHybProjectWireOnShell*>(projection->GetExtensible());
}
}  // namespace

void SetSimplifyTool(VyrHybProject* projection, VyrSimplifyParallelTool* tool) {
  if (VyrHybProjectWireOnShell* const wires = GetWireProjection(projection)) wires->SetSimplifyTool(tool);
}

void SetSimplifyToolParameters(VyrHybProject* projection, double tolerance, int newSmoothing,
                               int outputWireCleaning3D) {
  VyrHybProjectWireOnShell* const wires = GetWireProjection(projection);
  if (!wires) return;
  wires->SetTolerance(tolerance);
  wires->SetNewSmoothing(newSmoothing);
  wires->SetOutputWireCleaning3DMode(outputWireCleaning3D);
}

void SetSimplifyTool(VyrIKroHybProject* projection, VyrSimplifyParallelTool* tool) {
  SetSimplifyTool(VyrToolBehind<VyrHybProject>(projection), tool);
}

void SetSimplifyToolParameters(VyrIKroHybProject* projection, double tolerance, int newSmoothing,
                               int outputWireCleaning3D) {
  SetSimplifyToolParameters(VyrToolBehind<VyrHybProject>(projection), tolerance, newSmoothing, outputWireCleaning3D);
}
