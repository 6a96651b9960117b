/*
 * Builds the operators that split a shell or wire by another body, with or without a side to keep.
 * The largest dimension of the body to split selects the extension. Wires on a common support have
 * a maker of their own, which selects nothing and only checks that both are wires.
 */
#include "VyrCreateTopSplit.h"
#include "HybridFactoryFrame.h"
#include "VyrHybErrors.h"
#include "VyrHybSplit.h"
#include "VyrHybSplitShell.h"
#include "VyrHybSplitWire.h"
#include "VyrHybSplitWireOnSupport.h"

VyrHybSplit* VyrCreateTopSplit(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* bodyToSplit,
                               VyrBody* splittingBody, VyrBody* cuttingBody) {
  if (!factory || !topData || !bodyToSplit || !splittingBody) return nullptr;
  // The cutting body may be null here; the check passes over it, but throws if it is the same as
  // one of the others.
  VyrCheckHybridInputs("VyrCreateTopSplit", {bodyToSplit, splittingBody, cuttingBody});
  std::unique_ptr<VyrExtHybSplit> extension;
  // A volume has 3 and goes to the default, unlike in VyrCreateTopDisconnect, which takes it as a
  // shell.
  switch (VyrGetHybridDimension(bodyToSplit)) {
    case 1:
      extension = std::make_unique<VyrHybSplitWire>(factory, topData, bodyToSplit, splittingBody, cuttingBody);
      break;
    case 2:
      extension = std::make_unique<VyrHybSplitShell>(factory, topData, bodyToSplit, splittingBody, cuttingBody);
      break;
    default:
      throw VyrUnexpectedHybInput("only wires and shells are split; give the shell of a volume");
  }
  return new VyrHybSplit(factory, topData, extension.release());
}

VyrHybSplit* VyrCreateTopSplit(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* bodyToSplit, short side,
                               VyrBody* splittingBody, VyrBody* cuttingBody) {
  if (!factory || !topData || !bodyToSplit || !splittingBody) return nullptr;
  VyrCheckHybridInputs("VyrCreateTopSplit", {bodyToSplit, splittingBody, cuttingBody});
  std::unique_ptr<VyrExtHybSplit> extension;
  // Only 2 and -2 ask for a split without confusion.
  const bool keepsConfusion = std::abs(side) != 2;
  switch (VyrGetHybridDimension(bodyToSplit)) {
    case 1:
      extension = std::make_unique<VyrHybSplitWire>(factory, topData, bodyToSplit, side, splittingBody, cuttingBody);
      break;
    case 2:
      // The shell extension gets 1 or -1 only, and the two options below carry what the halving
      // drops. So -2 becomes side -1 with confusion off and sewing selection on, while -1 stays -1
      // with the two reversed.
      extension = std::make_unique<VyrHybSplitShell>(factory, topData, bodyToSplit, keepsConfusion ? side : side / 2,
                                                     splittingBody, cuttingBody);
      extension->SetKeepConfusion(keepsConfusion);
      extension->SetSewingSelection(!keepsConfusion);
      break;
    default:
      throw VyrUnexpectedHybInput("only wires and shells are split; give the shell of a volume");
  }
  return new VyrHybSplit(factory, topData, extension.release());
}

VyrHybSplit* VyrCreateTopSplitOnSupport(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire, short side,
                                        VyrBody* cuttingWire, VyrBody* support) {
  if (!factory || !topData || !wire || !cuttingWire || !support) return nullptr;
  VyrCheckHybridInputs("VyrCreateTopSplitOnSupport", {wire, cuttingWire, support});
  // The largest dimension counts, so a body that holds a shell besides a wire is refused.
  if (VyrGetHybridDimension(wire) != 1 || VyrGetHybridDimension(cuttingWire) != 1) {
    throw VyrUnexpectedHybInput("both bodies must be wires");
  }
  auto extension = std::make_unique<VyrHybSplitWireOnSupport>(factory, topData, wire, side, cuttingWire, support);
  return new VyrHybSplit(factory, topData, extension.release());
}
