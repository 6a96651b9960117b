/*
 * Builds the operator for what two bodies have in common. The largest dimension of each body
 * selects one of three extensions, and volumes are treated like shells.
 */
#include "VyrCreateTopIntersect.h"
#include "HybridFactoryFrame.h"
#include "VyrHybErrors.h"
#include "VyrHybIntersect.h"
#include "VyrHybIntersectShellShell.h"
#include "VyrHybIntersectWireShell.h"
#include "VyrHybIntersectWireWire.h"
#include "VyrIsMissing.h"

VyrHybIntersect* VyrCreateTopIntersect(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body1, VyrBody* body2) {
  if (VyrIsMissing({factory, topData, body1, body2})) return nullptr;
  VyrCheckHybridInputs("VyrCreateTopIntersect", {body1, body2});
  const int dimension1 = VyrGetHybridDimension(body1), dimension2 = VyrGetHybridDimension(body2);
  std::unique_ptr<VyrExtHybIntersect> extension;
  // A body without domains also has 0 here and is refused like one of points.
  if (dimension1 == 0 || dimension2 == 0) throw VyrUnexpectedHybInput("a body has neither wires nor shells");
  if (dimension1 > 1 && dimension2 > 1) {
    extension = std::make_unique<VyrHybIntersectShellShell>(factory, topData, body1, body2);
  } else if (dimension2 > 1) {
    extension = std::make_unique<VyrHybIntersectWireShell>(factory, topData, body1, body2);
  } else if (dimension1 > 1) {
    // The extension takes the wire first, so the bodies change places: dimensions 2 and 1 arrive
    // as body2, body1. The caller's order is lost in this case.
    extension = std::make_unique<VyrHybIntersectWireShell>(factory, topData, body2, body1);
  } else {
    extension = std::make_unique<VyrHybIntersectWireWire>(factory, topData, body1, body2);
  }
  return new VyrHybIntersect(factory, topData, extension.release());
}
