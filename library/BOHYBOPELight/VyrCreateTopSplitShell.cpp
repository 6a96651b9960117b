// Splits of shells and wires, by selection modes and options.
#include "HybridFactories.h"
#include "HybridFactoryFrame.h"
#include "SaveForDebug.h"
#include "SplitFactories.h"
#include "VyrBody.h"
#include "VyrExtHybSplit.h"
#include "VyrGeoFactory.h"
#include "VyrHybErrors.h"
#include "VyrHybSplit.h"
#include "VyrIsMissing.h"

namespace {

// The side of the body to split, doubled without confusion.
short GetSide(VyrHybSelectionMode selection) {
  // The first word of the selection alone decides the sign: POSITIVE gives -1 and NEGATIVE gives
  // 1. The second word changes nothing here. NO_CONFUSION doubles the value, which
  // VyrCreateTopSplit undoes for shells.
  switch (selection) {
    case POSITIVE_POSITIVE_SIDE:
    case POSITIVE_NEGATIVE_SIDE:
      return -1;
    case NEGATIVE_POSITIVE_SIDE:
    case NEGATIVE_NEGATIVE_SIDE:
      return 1;
    case POSITIVE_POSITIVE_SIDE_NO_CONFUSION:
    case POSITIVE_NEGATIVE_SIDE_NO_CONFUSION:
      return -2;
    case NEGATIVE_POSITIVE_SIDE_NO_CONFUSION:
    case NEGATIVE_NEGATIVE_SIDE_NO_CONFUSION:
      return 2;
  }
  // The switch has no default, so a value outside the listed ones, such as a cast integer, arrives
  // here.
  throw VyrUnexpectedHybInput("no such selection");
}

// Both bodies must begin with a domain of a fitting dimension.
void CheckInputs(const char* maker, VyrBody* body, int dimension, VyrBody* splittingBody, int lowest) {
  // Makers that want null for a missing body must test it before they call this.
  if (!body || !splittingBody) throw VyrUnexpectedHybInput("a body is missing");
  SaveForDebug(maker, {body, splittingBody});
  const int splitting = VyrGetFirstDimension(splittingBody);
  // Shells are checked with lowest 1 and wires with 0, so points split a wire but not a shell. A
  // splitting body without domains gives -1 and is below both; a volume, 3, is above the limit.
  if (VyrGetFirstDimension(body) != dimension || splitting < lowest || splitting > 2) {
    throw VyrUnexpectedHybInput("bodies of these dimensions are not split by one another");
  }
}

VyrHybSplit* FinishShellSplit(VyrHybSplit* front, VyrHybExtrapolationMode extrapolation, double tolerance) {
  // VyrCreateTopSplit can return null, and that null is handed on to the caller.
  if (VyrIsMissing({front})) return nullptr;
  // The cast is not checked at run time. It holds because VyrCreateTopSplit puts nothing but a
  // VyrExtHybSplit into the front; another kind of extension would need a test here.
  auto& extension = static_cast<VyrExtHybSplit&>(*front->GetExtensible());
  extension.SetIsECSimplificationAuthorized(1);
  // VyrCreateTopSplit has no parameters for the mode and the tolerance, so they are set
  // afterwards, before the caller gets the operator.
  extension.SetExtrapolHybMode(extrapolation);
  extension.SetTolSplit(tolerance);
  front->SetCheckReport(0);
  return front;
}

VyrHybSplit* FinishWireSplit(VyrHybSplit* front) {
  // Wires get neither an extrapolation mode nor a tolerance, so this is all there is to set.
  if (!VyrIsMissing({front})) front->SetCheckReport(0);
  return front;
}

}  // namespace

// ---- Shells

VyrHybSplit* VyrCreateTopSplitShell(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* shell, VyrBody* splittingBody,
                                    VyrHybSelectionMode selection, VyrHybExtrapolationMode extrapolation) {
  // The factory is tested already here, because its resolution is read below as the tolerance. The
  // other arguments are tested further down the chain.
  if (VyrIsMissing({factory})) return nullptr;
  return VyrCreateTopSplitShell(factory, topData, shell, splittingBody, selection, extrapolation,
                                factory->GetResolution());
}

VyrHybSplit* VyrCreateTopSplitShell(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* shell, VyrBody* splittingBody,
                                    VyrHybSelectionMode selection, VyrHybExtrapolationMode extrapolation,
                                    double tolerance) {
  return VyrCreateTopNewSplitShell(factory, topData, shell, splittingBody, selection, extrapolation, tolerance, 0);
}

VyrHybSplit* VyrCreateTopNewSplitShell(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* shell,
                                       VyrBody* splittingBody, VyrHybSelectionMode selection,
                                       VyrHybExtrapolationMode extrapolation, double tolerance,
                                       unsigned char singleExtrapolation) {
  // All four are tested before CheckInputs, so a missing body gives null here instead of an error.
  if (VyrIsMissing({factory, shell, splittingBody, topData})) return nullptr;
  // The selection is translated first, so an unknown one throws before the bodies are saved or
  // checked.
  const short side = GetSide(selection);
  CheckInputs("VyrCreateTopSplitShell", shell, 2, splittingBody, 1);
  // The bodies are saved twice on this way: by CheckInputs under the shell maker's name, and again
  // by VyrCreateTopSplit under its own.
  VyrHybSplit* const front = FinishShellSplit(VyrCreateTopSplit(factory, topData, shell, side, splittingBody, nullptr),
                                              extrapolation, tolerance);
  // This mode belongs to the front and not to the extension, so FinishShellSplit does not set it.
  if (front) front->SetSingleExtrapolMode(singleExtrapolation);
  return front;
}

VyrHybSplit* VyrCreateTopSplitShellWithKeepRemove(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* shell,
                                                  VyrBody* splittingBody) {
  // The short forms fill in one default each: first the extrapolation mode, then the factory's
  // resolution as tolerance. The last form does the work.
  return VyrCreateTopSplitShellWithKeepRemove(factory, topData, shell, splittingBody, TANGENT_DIRECTION);
}

VyrHybSplit* VyrCreateTopSplitShellWithKeepRemove(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* shell,
                                                  VyrBody* splittingBody, VyrHybExtrapolationMode extrapolation) {
  if (VyrIsMissing({factory})) return nullptr;
  return VyrCreateTopSplitShellWithKeepRemove(factory, topData, shell, splittingBody, extrapolation,
                                              factory->GetResolution());
}

VyrHybSplit* VyrCreateTopSplitShellWithKeepRemove(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* shell,
                                                  VyrBody* splittingBody, VyrHybExtrapolationMode extrapolation,
                                                  double tolerance) {
  // The bodies are left out of this test on purpose of the order: CheckInputs throws for a missing
  // one, where VyrCreateTopNewSplitShell returns null.
  if (VyrIsMissing({factory, topData})) return nullptr;
  CheckInputs("VyrCreateTopSplitShellWithKeepRemove", shell, 2, splittingBody, 1);
  // This calls the form of VyrCreateTopSplit without a side, so no selection is translated and the
  // confusion options stay untouched.
  return FinishShellSplit(VyrCreateTopSplit(factory, topData, shell, splittingBody, nullptr), extrapolation, tolerance);
}

// ---- Wires

VyrHybSplit* VyrCreateTopSplitWire(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire, VyrBody* splittingBody,
                                   VyrHybSelectionMode selection) {
  if (VyrIsMissing({factory, topData})) return nullptr;
  CheckInputs("VyrCreateTopSplitWire", wire, 1, splittingBody, 0);
  const short side = GetSide(selection);
  // For wires VyrCreateTopSplit hands the side on unhalved and sets no confusion options, so 2 and
  // -2 have to stop here.
  if (std::abs(side) != 1) throw VyrUnexpectedHybInput("wires know no selection without confusion");
  return FinishWireSplit(VyrCreateTopSplit(factory, topData, wire, side, splittingBody, nullptr));
}

VyrHybSplit* VyrCreateTopNewSplitWire(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire,
                                      VyrBody* splittingBody, VyrHybSelectionMode selection) {
  // Both names give the same operator, and the debug saver shows VyrCreateTopSplitWire for either.
  return VyrCreateTopSplitWire(factory, topData, wire, splittingBody, selection);
}

VyrHybSplit* VyrCreateTopSplitWireWithKeepRemove(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire,
                                                 VyrBody* splittingBody) {
  if (VyrIsMissing({factory, topData})) return nullptr;
  // Since 0 is the lowest dimension allowed, points, wires and shells can all split the wire.
  CheckInputs("VyrCreateTopSplitWireWithKeepRemove", wire, 1, splittingBody, 0);
  return FinishWireSplit(VyrCreateTopSplit(factory, topData, wire, splittingBody, nullptr));
}
