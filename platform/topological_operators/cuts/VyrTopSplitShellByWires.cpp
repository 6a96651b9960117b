/*
 * Splits a shell along wires. Each wire body is first laid down on the shell and, if there is an
 * extrapolation tool, lengthened; what comes of this gathers in a single cutting body. Once the
 * wires there have been made to meet, a copy of the shell parted along them becomes the result.
 * One creation function takes the shell, factory and data from a tool, the other takes them
 * directly and works without lengthening.
 */
#include "VyrTopSplitShellByWires.h"

#include "VyrBody.h"
#include "VyrBodyOwner.h"
#include "VyrDomain.h"
#include "VyrDomainsOf.h"
#include "VyrExtrapolTool.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrKronull.h"
#include "VyrMeetingWires.h"
#include "VyrNeededInputs.h"
#include "VyrPartedCopy.h"
#include "VyrTopLayDownWiresOnShell.h"

VyrTopSplitShellByWires::VyrTopSplitShellByWires(VyrGeoFactory* factory, VyrTopData* data, VyrExtrapolTool* tool,
                                                 const VyrListPtrVyrBody& wires, VyrBody* shell)
    : VyrTopOperator(factory, data), tool_(tool), wires_(wires), shell_(shell) {}

VyrTopSplitShellByWires::~VyrTopSplitShellByWires() = default;

void VyrTopSplitShellByWires::RequireDefinitionOfInputAndOutputObjects() {
  for (VyrBody* const wire : wires_) VyrDeclareFromAnyFactory(*this, wire, VyrTopCheckJournalInputBody);
  VyrDeclareFromAnyFactory(*this, shell_, VyrTopCheckJournalInputBody);
  VyrTopOperator::RequireDefinitionOfInputAndOutputObjects();
}

int VyrTopSplitShellByWires::RunOperator() {
  // Laying down and meeting get data of their own, built from the configuration alone; the
  // operator's own data goes only to the parted copy.
  VyrTopData silent(GetSoftwareConfiguration());
  const VyrBodyOwner owner(GetFactory()->CreateBody());
  VyrBody* const cutting = owner.get();
  for (VyrBody* const wires : wires_) {
    if (wires) LayDown(wires, cutting);
  }
  // If nothing was laid down there is nothing to split by: the run returns 0 and sets no result.
  if (!cutting->GetNbDomains()) return 0;
  // This takes the cutting body as a whole, so it has to wait until the last wire is in it.
  VyrLetWiresMeet(cutting, shell_, &silent);
  VyrBody* const parted = VyrMakePartedCopy(shell_, cutting, GetTopData());
  VyrForgetParting(parted);
  SetResult(parted);
  return 0;
}

// Only what lies on the shell can go on there.
void VyrTopSplitShellByWires::LayDown(VyrBody* wires, VyrBody* cutting) {
  VyrTopData silent(GetSoftwareConfiguration());
  // Without a tool the wires are laid straight into the cutting body. With one, null is passed
  // instead and the laid wires come back as a separate body, because they must be lengthened
  // before they join the others.
  const std::unique_ptr<VyrTopLayDownWiresOnShell> layDown(
      VyrCreateLayDownWiresOnShell(GetFactory(), &silent, tool_ ? nullptr : cutting, wires, shell_));
  layDown->SetFreezeMode(0);
  layDown->Run();
  if (!tool_) return;
  const VyrBodyOwner laid(layDown->GetResult());
  if (!laid) return;
  const VyrBodyOwner longer(tool_->ExtrapolateWires(laid.get(), nullptr, 1));
  // When the tool gives no longer wires, the laid ones are used as they are.
  const VyrBody* const whole = longer ? longer.get() : laid.get();
  for (VyrDomain* const domain : VyrDomainsOf(whole)) cutting->AddDomain(domain, 3);
}

VyrTopSplitShellByWires* VyrCreateSplitShellByWires(VyrExtrapolTool* tool, VyrListPtrVyrBody* wires) {
  VyrBody* shell = nullptr;
  // The shell comes from the tool, so a tool that cannot give one is refused like a missing
  // argument. The operator receives a clone of the tool, not the caller's object.
  if (!tool || !tool->GetFactory() || !wires || !tool->GetShell(shell)) {
    VyrKronull();
    return nullptr;
  }
  return new VyrTopSplitShellByWires(tool->GetFactory(), tool->GetTopData(), tool->Clone(), *wires, shell);
}

VyrTopSplitShellByWires* VyrCreateSplitShellByWires(VyrGeoFactory* factory, VyrTopData* data, VyrListPtrVyrBody* wires,
                                                    VyrBody* shell) {
  if (VyrIsMissing({factory, wires, shell})) return nullptr;
  return new VyrTopSplitShellByWires(factory, data, nullptr, *wires, shell);
}
