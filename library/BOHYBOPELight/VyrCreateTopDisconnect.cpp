/*
 * Builds the operators that disconnect a body by another one. The general maker selects the
 * extension by the largest dimension in the body. The makers for shells and wires go through
 * MakeDisconnection, which first checks both bodies more strictly, then calls the general maker
 * without a cutting body and sets the operator up.
 */
#include "VyrCreateTopDisconnect.h"
#include "HybridFactoryFrame.h"
#include "SaveForDebug.h"
#include "SplitFactories.h"
#include "VyrBody.h"
#include "VyrHybDisconnect.h"
#include "VyrHybDisconnectShell.h"
#include "VyrHybDisconnectWire.h"
#include "VyrHybErrors.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroVersionLevels.h"

VyrHybDisconnect* VyrCreateTopDisconnect(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body,
                                         VyrBody* disconnectingBody, VyrBody* cuttingBody) {
  // The cutting body is left out of this test because it may be null; the check below ignores
  // nulls as well.
  if (VyrIsMissing({factory, topData, body, disconnectingBody})) return nullptr;
  VyrCheckHybridInputs("VyrCreateTopDisconnect", {body, disconnectingBody, cuttingBody});
  std::unique_ptr<VyrExtHybDisconnect> extension;
  // Volumes share the extension of shells. A body of points or without domains has 0 and is
  // refused.
  switch (VyrGetHybridDimension(body)) {
    case 1:
      extension = std::make_unique<VyrHybDisconnectWire>(factory, topData, body, disconnectingBody, cuttingBody);
      break;
    case 2:
    case 3:
      extension = std::make_unique<VyrHybDisconnectShell>(factory, topData, body, disconnectingBody, cuttingBody);
      break;
    default:
      throw VyrUnexpectedHybInput("only wires, shells and volumes are disconnected");
  }
  return new VyrHybDisconnect(factory, topData, extension.release());
}

namespace {

VyrHybDisconnect* MakeDisconnection(const char* maker, VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body,
                                    VyrBody* disconnectingBody, bool isWire) {
  if (VyrIsMissing({factory, topData})) return nullptr;
  // Here a missing body throws, while the general maker would return null for it.
  if (!body || !disconnectingBody) throw VyrUnexpectedHybInput("a body is missing");
  SaveForDebug(maker, {body, disconnectingBody});
  const int dimension = VyrGetFirstDimension(body), disconnecting = VyrGetFirstDimension(disconnectingBody);
  // A wire (1) is cut by points (0) only, a shell or volume (2 or 3) by points or wires. A shell
  // by a shell, 2 and 2, is refused, and so is an empty body, whose -1 fits nowhere.
  const bool fits =
      isWire ? dimension == 1 && disconnecting == 0 : dimension >= 2 && (disconnecting == 0 || disconnecting == 1);
  if (!fits) throw VyrUnexpectedHybInput("bodies of these dimensions are not disconnected by one another");
  // The general maker returns null only for arguments already tested above, so the front is used
  // without a test. The unique_ptr deletes it should a step below throw.
  std::unique_ptr<VyrHybDisconnect> front(VyrCreateTopDisconnect(factory, topData, body, disconnectingBody, nullptr));
  front->SetCheckReport(0);
  // Models below this level get their cutting body now, before the caller sets options or runs the
  // operator.
  if (!VyrIsAtLevel(topData->GetSoftwareConfiguration(), VyrKroVersionLevel_Trim_RelocateOperatorActions)) {
    static_cast<VyrExtHybDisconnect&>(*front->GetExtensible()).GenerateCuttingBody();
  }
  return front.release();
}

}  // namespace

VyrHybDisconnect* VyrCreateTopDisconnectShell(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body,
                                              VyrBody* disconnectingBody) {
  return MakeDisconnection("VyrCreateTopDisconnectShell", factory, topData, body, disconnectingBody, false);
}

VyrHybDisconnect* VyrCreateTopDisconnectWire(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire,
                                             VyrBody* disconnectingBody) {
  return MakeDisconnection("VyrCreateTopDisconnectWire", factory, topData, wire, disconnectingBody, true);
}
