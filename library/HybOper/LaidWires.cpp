#include "LaidWires.h"

#include "VyrBody.h"
#include "VyrDomain.h"
#include "VyrErrors.h"
#include "VyrScratch.h"
#include "VyrTopLayDownWiresOnShell.h"
#include "VyrWithReason.h"

VyrBody* LayWiresDown(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wires, VyrBody* shells, double tolerance) {
  VyrListPtrVyrDomain guides, supports;
  wires->GetAllDomains(guides, 1, 1);
  shells->GetAllDomains(supports, 2, 2);
  const auto isLaid = [&](VyrDomain* wire) {
    return std::ranges::any_of(supports, [&](VyrDomain* shell) { return wire->IsLyingOn(shell) == 2; });
  };
  // Cutting wires may have parts beside the shell, over its holes.
  if (guides.Size() == 0 || std::ranges::any_of(guides, isLaid)) return nullptr;
  const std::unique_ptr<VyrTopLayDownWiresOnShell> op(
      VyrCreateLayDownWiresOnShell(factory, topData, nullptr, wires, shells));
  op->SetTolerance(tolerance);
  op->Run();
  VyrScratch<VyrBody> laid(factory, op->GetResult());
  const bool isWhole = laid.Get() && op->IsCompletelyLaidDown() && laid.Get()->GetNbDomains() == guides.Size();
  if (!isWhole)
    throw VyrWithReason(VyrTopOpInError(35, "TopOpInNotLyingOn"),
                        "the wires do not wholly lie on the shell: project them first");
  return laid.Keep();
}
