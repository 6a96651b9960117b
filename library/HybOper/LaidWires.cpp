/*
 * Runs the lay-down operator on the wires of one body against the shells of another, then sorts
 * the outcome into a new body, null or an error.
 */
#include "LaidWires.h"

#include "VyrBody.h"
#include "VyrDomain.h"
#include "VyrErrors.h"
#include "VyrIsOnFreeBorder.h"
#include "VyrLyingOn.h"
#include "VyrScratch.h"
#include "VyrTopLayDownWiresOnShell.h"
#include "VyrWithReason.h"

VyrBody* LayWiresDown(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wires, VyrBody* shells, double tolerance) {
  VyrListPtrVyrDomain guides, supports;
  wires->GetAllDomains(guides, 1, 1);
  shells->GetAllDomains(supports, 2, 2);
  const auto isLaid = [&](VyrDomain* wire) {
    return std::ranges::any_of(supports, [&](VyrDomain* shell) { return wire->IsLyingOn(shell) == VyrLiesWholly; });
  };
  // Cutting wires may have parts beside the shell, over its holes.
  if (guides.Size() == 0 || std::ranges::any_of(guides, isLaid)) return nullptr;
  const std::unique_ptr<VyrTopLayDownWiresOnShell> op(
      VyrCreateLayDownWiresOnShell(factory, topData, nullptr, wires, shells));
  op->SetTolerance(tolerance);
  op->Run();
  // Held as scratch because only one way out gives the body to the caller, through Keep.
  VyrScratch<VyrBody> laid(factory, op->GetResult());
  VyrListPtrVyrDomain parts;
  if (laid.Get()) laid.Get()->GetAllDomains(parts, 1, 1);
  // The numbers must agree as well: one wire laid down as two parts, on either side of a hole,
  // would break the pairing by index.
  if (op->IsCompletelyLaidDown() && parts.Size() == guides.Size()) return laid.Keep();
  const auto isAcross = [&](VyrDomain* part) {
    VyrVertex* ends[2] = {nullptr, nullptr};
    part->GetExtremities(ends[0], ends[1]);
    return std::ranges::all_of(ends, [&](VyrVertex* end) { return end && VyrIsOnFreeBorder(end, shells); });
  };
  // With fewer parts than wires, some wire found no place. The count also guards the test below,
  // which is true for an empty list.
  const bool isEachThere = parts.Size() >= guides.Size();
  if (isEachThere && std::ranges::all_of(parts, isAcross)) return nullptr;
  throw VyrWithReason(VyrTopOpInError(35, "TopOpInNotLyingOn"),
                      "the wires do not wholly lie on the shell: project them first");
}
