#include "VyrSimplifyToolSetters.h"

#include "VyrHybProject.h"
#include "VyrHybProjectWireOnShell.h"
#include "VyrIsMissing.h"

namespace {
VyrHybProjectWireOnShell* GetWireProjection(VyrHybProject* projection) {
  if (VyrIsMissing({projection}) || VyrIsMissing({projection->GetExtensible()})) return nullptr;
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
