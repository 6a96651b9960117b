/*
 * Builds trim operators in two layers: an extension with the algorithm for wires, shells or wires
 * on a support, and a VyrHybTrim front that VyrNewHybTrim puts round it. The makers return null
 * for a missing required argument before they look at any body, then check the inputs, then choose
 * the extension by the dimension that both bodies share. cuttingBody is optional, so the null
 * tests leave it out.
 */
#include "VyrCreateTopTrim.h"
#include "HybridFactoryFrame.h"
#include "VyrHybErrors.h"
#include "VyrHybTrim.h"
#include "VyrHybTrimShell.h"
#include "VyrHybTrimWire.h"
#include "VyrHybTrimWireOnSupport.h"
#include "VyrIsMissing.h"

namespace {

// Both bodies must have it.
int GetCommonDimension(const VyrBody* body1, const VyrBody* body2) {
  const int dimension = VyrGetHybridDimension(body1);
  if (dimension != VyrGetHybridDimension(body2)) throw VyrUnexpectedHybInput("the bodies have different dimensions");
  return dimension;
}

}  // namespace

VyrHybTrim* VyrNewHybTrim(VyrGeoFactory* factory, VyrTopData* topData, VyrExtHybTrim* extension) {
  return VyrIsMissing({extension}) ? nullptr : new VyrHybTrim(factory, topData, extension);
}

VyrHybTrim* VyrCreateTopTrim(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body1, VyrBody* body2,
                             VyrBody* cuttingBody) {
  if (!factory || !topData || !body1 || !body2) return nullptr;
  VyrCheckHybridInputs("VyrCreateTopTrim", {body1, body2, cuttingBody});
  // Only 1 (wire) and 2 (shell) return from the switch; any other common dimension, such as 3 for
  // two volumes, drops to the throw below.
  switch (GetCommonDimension(body1, body2)) {
    case 1:
      return VyrNewHybTrim(factory, topData, new VyrHybTrimWire(factory, topData, body1, body2, cuttingBody));
    case 2:
      return VyrNewHybTrim(factory, topData, new VyrHybTrimShell(factory, topData, body1, body2, cuttingBody));
  }
  throw VyrUnexpectedHybInput("only wires and shells are trimmed; give the shell of a volume");
}

VyrHybTrim* VyrCreateTopTrim(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body1, short side1, VyrBody* body2,
                             short side2, VyrBody* cuttingBody) {
  if (!factory || !topData || !body1 || !body2) return nullptr;
  VyrCheckHybridInputs("VyrCreateTopTrim", {body1, body2, cuttingBody});
  const int dimension = GetCommonDimension(body1, body2);
  // Wire sides go on unchanged, even 2 or -2; only the shell branch takes these values apart.
  if (dimension == 1) {
    return VyrNewHybTrim(factory, topData,
                         new VyrHybTrimWire(factory, topData, body1, side1, body2, side2, cuttingBody));
  }
  if (dimension != 2) throw VyrUnexpectedHybInput("only wires and shells are trimmed; give the shell of a volume");
  // Each side by itself: halving a single one would leave no side.
  const auto dropsConfusion = [](short side) { return std::abs(side) == 2; };
  // 2 becomes 1 and -2 becomes -1, while 1 stays 1, since 1 / 2 would give 0.
  const auto getSide = [&](short side) { return static_cast<short>(dropsConfusion(side) ? side / 2 : side); };
  auto* const extension =
      new VyrHybTrimShell(factory, topData, body1, getSide(side1), body2, getSide(side2), cuttingBody);
  // One flag serves both shells, so a single doubled side switches it off: sides 2 and -1 give
  // SetKeepConfusion(false) with sides 1 and -1.
  extension->SetKeepConfusion(!dropsConfusion(side1) && !dropsConfusion(side2));
  return VyrNewHybTrim(factory, topData, extension);
}

VyrHybTrim* VyrCreateTopTrimOnSupport(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire1, short side1,
                                      VyrBody* wire2, short side2, VyrBody* support) {
  if (!factory || !topData || !wire1 || !wire2 || !support) return nullptr;
  VyrCheckHybridInputs("VyrCreateTopTrimOnSupport", {wire1, wire2, support});
  // Two shells also share a dimension, so equality alone is not enough and the value itself is
  // tested.
  if (GetCommonDimension(wire1, wire2) != 1) throw VyrUnexpectedHybInput("both bodies must be wires");
  return VyrNewHybTrim(factory, topData,
                       new VyrHybTrimWireOnSupport(factory, topData, wire1, side1, wire2, side2, support));
}
