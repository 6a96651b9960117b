/*
 * Builds the operators that project points or wires onto a support. All makers end in
 * MakeProjection, which selects the extension by the dimensions of both bodies; two of them then
 * set an option on the finished operator.
 */
#include "VyrCreateTopProject.h"
#include "HybridFactoryFrame.h"
#include "VyrHybErrors.h"
#include "VyrHybProject.h"
#include "VyrHybProjectVxOnShell.h"
#include "VyrHybProjectVxOnWire.h"
#include "VyrHybProjectWireOnShell.h"
#include "VyrIsMissing.h"

namespace {

VyrHybProject* MakeProjection(const char* maker, VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body,
                              VyrBody* support, const VyrMathDirection* direction) {
  if (VyrIsMissing({factory, topData, body, support})) return nullptr;
  VyrCheckHybridInputs(maker, {body, support});
  const int dimension = VyrGetHybridDimension(body), on = VyrGetHybridDimension(support);
  std::unique_ptr<VyrExtHybProject> extension;
  // Points on a wire are 0 and 1, a wire on a shell 1 and 2. A wire on a wire, 1 and 1, matches no
  // branch and is refused, as is any support of points.
  if (dimension == 0 && on == 1) {
    extension = std::make_unique<VyrHybProjectVxOnWire>(factory, topData, body, support, direction);
  } else if (dimension == 0 && on > 1) {
    extension = std::make_unique<VyrHybProjectVxOnShell>(factory, topData, body, support, direction);
  } else if (dimension == 1 && on > 1) {
    extension = std::make_unique<VyrHybProjectWireOnShell>(factory, topData, body, support, direction);
  } else {
    throw VyrUnexpectedHybInput("only points go onto wires, and points or wires onto shells");
  }
  return new VyrHybProject(factory, topData, extension.release());
}

}  // namespace

VyrHybProject* VyrCreateTopProject(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body, VyrBody* support,
                                   VyrMathDirection* direction) {
  return MakeProjection("VyrCreateTopProject", factory, topData, body, support, direction);
}

VyrHybProject* VyrCreateTopProjectTrapError(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body,
                                            VyrBody* support, VyrMathDirection* direction) {
  VyrHybProject* const projection = VyrCreateTopProject(factory, topData, body, support, direction);
  if (!projection) return nullptr;
  // Only the projection of a wire onto a shell has this option. For points the cast gives null and
  // the operator is returned as it is.
  if (auto* const wires = dynamic_cast<VyrHybProjectWireOnShell*>(projection->GetExtensible())) wires->SetTrapError(1);
  return projection;
}

VyrHybProject* VyrCreateTopPoseSur(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body, VyrBody* support) {
  // Calls MakeProjection directly, so that the debug saver shows this maker's name. The null
  // direction means normal to the support.
  VyrHybProject* const projection = MakeProjection("VyrCreateTopPoseSur", factory, topData, body, support, nullptr);
  if (projection) projection->SetContext(POSAGE);
  return projection;
}
