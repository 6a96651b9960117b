/*
 * Collects wires in a temporary cutting body, laid on the shell one input body at a time, and then
 * makes a copy of the shell parted along them. The wires are made to meet after the last has been
 * laid down, so that step sees them together. The factory functions supply either a cloned tool
 * for prolonging the wires or none.
 */
#include "VyrTopSplitShellByWires.h"

#include "VyrBody.h"
#include "VyrExtrapolTool.h"
#include "VyrGeoFactory.h"
#include "VyrKronull.h"
#include "VyrMeetingWires.h"
#include "VyrPartedCopy.h"
#include "VyrTopLayDownWiresOnShell.h"

VyrTopSplitShellByWires::VyrTopSplitShellByWires(VyrGeoFactory* factory, VyrTopData* data, VyrExtrapolTool* tool,
                                                 const VyrListPtrVyrBody& wires, VyrBody* shell)
    : VyrTopOperator(factory, data), tool_(tool), wires_(wires), shell_(shell) {}

VyrTopSplitShellByWires::~VyrTopSplitShellByWires() = default;

int VyrTopSplitShellByWires::RunOperator() {
  VyrTopData silent(GetSoftwareConfiguration());
  VyrBody* const cutting = GetFactory()->CreateBody();
  const auto remove = [](VyrBody* body) { body->GetFactory()->Remove(body); };
  // Removes the temporary body on each way out, also when a step throws.
  const std::unique_ptr<VyrBody, decltype(remove)> owner(cutting, remove);
  for (VyrBody* const wires : wires_) {
    if (wires) LayDown(wires, cutting);
  }
  // With nothing laid down the run still returns 0, but sets no result.
  if (!cutting->GetNbDomains()) return 0;
  VyrLetWiresMeet(cutting, shell_, &silent);
  VyrBody* const parted = VyrMakePartedCopy(shell_, cutting, GetTopData());
  VyrForgetParting(parted);
  SetResult(parted);
  return 0;
}

void VyrTopSplitShellByWires::LayDown(VyrBody* wires, VyrBody* cutting) {
  VyrTopData silent(GetSoftwareConfiguration());
  // Without a tool, or when it returns null, the wires are laid down as they came.
  VyrBody* const longer = tool_ ? tool_->ExtrapolateWires(wires, nullptr, 1) : nullptr;
  const std::unique_ptr<VyrTopLayDownWiresOnShell> layDown(
      VyrCreateLayDownWiresOnShell(GetFactory(), &silent, cutting, longer ? longer : wires, shell_));
  layDown->SetFreezeMode(0);
  layDown->Run();
  // Only a body made by the prolongation is removed, as the input wires are not this operator's.
  if (longer && longer != wires) GetFactory()->Remove(longer);
}

VyrTopSplitShellByWires* VyrCreateSplitShellByWires(VyrExtrapolTool* tool, VyrListPtrVyrBody* wires) {
  VyrBody* shell = nullptr;
  if (!tool || !wires || !tool->GetShell(shell)) {
    VyrKronull();
    return nullptr;
  }
  // The operator owns the clone, so the caller's tool can be disposed of separately.
  return new VyrTopSplitShellByWires(tool->GetFactory(), tool->GetTopData(), tool->Clone(), *wires, shell);
}

VyrTopSplitShellByWires* VyrCreateSplitShellByWires(VyrGeoFactory* factory, VyrTopData* data, VyrListPtrVyrBody* wires,
                                                    VyrBody* shell) {
  if (!wires || !shell) {
    VyrKronull();
    return nullptr;
  }
  return new VyrTopSplitShellByWires(factory, data, nullptr, *wires, shell);
}
