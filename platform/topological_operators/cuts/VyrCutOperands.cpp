/*
 * Answers which cells and domains belong to the operands of a cut, an empty operand list meaning
 * no restriction. Hold is the test that the domain and neighbour queries share. FindLayers looks
 * for a cutting body among the operands instead, and caches what it builds for each body until the
 * geometry changes.
 */
#include "VyrCutOperands.h"

#include <algorithm>
#include <optional>
#include <unordered_map>

#include "VyrAllDomainsOf.h"
#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrDomain.h"
#include "VyrFaceTree.h"
#include "VyrMatterLayers.h"
#include "VyrShell.h"

struct VyrCutOperands::Layers {
  std::unordered_map<const VyrTopology*, std::optional<VyrMatterLayers>> ofBodies;
  unsigned long lookedAt = 0;
};

VyrCutOperands::VyrCutOperands(const VyrListPtrVyrTopology& operands, bool mayHoldOriginal)
    : operands_(operands), mayHoldOriginal_(mayHoldOriginal), layers_(std::make_shared<Layers>()) {}

bool VyrCutOperands::Hold(const VyrTopology* object) const {
  return !operands_.Size() || std::ranges::any_of(operands_, [&](const VyrTopology* it) { return object->IsIn(it); });
}

const VyrDomain* VyrCutOperands::GetDomain(const VyrCell* cell, short& sense) const {
  sense = 1;
  for (const VyrUse& use : cell->GetHolders()) {
    if (use.holder->GetRole() != VyrTopology::kDomain || !Hold(use.holder)) continue;
    // A use of any other sense leaves the 1 set above.
    if (std::abs(use.sense) == 1) sense = use.sense;
    return static_cast<const VyrDomain*>(use.holder);
  }
  return nullptr;
}

short VyrCutOperands::GetSense(const VyrCell* cell) const {
  short sense = 1;
  GetDomain(cell, sense);
  return sense;
}

const VyrMatterLayers* VyrCutOperands::FindLayers(const VyrShell* cutting, const VyrDomain* cut) const {
  const auto isCutting = [&](const VyrTopology* operand) {
    // The body must hold the cutting shell but not the cut domain.
    return VyrAs<VyrBody>(operand) && cutting->IsIn(operand) && !cut->IsIn(operand);
  };
  const auto operand = std::ranges::find_if(operands_, isCutting);
  if (!layers_ || operand == operands_.end()) return nullptr;
  // A change of geometry voids the whole cache, so a pointer returned earlier must not be kept
  // across one.
  if (layers_->lookedAt != VyrGeometry::GetLastChange()) layers_->ofBodies.clear();
  layers_->lookedAt = VyrGeometry::GetLastChange();
  const auto [known, isNew] = layers_->ofBodies.try_emplace(*operand);
  if (isNew) {
    VyrListPtrVyrShell closed;
    for (VyrShell* const shell : VyrAllDomainsOf<VyrShell>(static_cast<const VyrBody*>(*operand))) {
      if (!VyrFaceTree::GetFreeBorder(*shell).Size()) closed.Append(shell);
    }
    // With fewer than two closed shells the entry stays empty but remains, which saves searching
    // the body again before the next change.
    if (closed.Size() > 1) known->second.emplace(closed);
  }
  return known->second ? &*known->second : nullptr;
}

void VyrCutOperands::GetBoundedCells(const VyrCell* cell, VyrListPtrVyrCell& cells) const {
  VyrListPtrVyrCell all;
  cell->GetBoundedCells(nullptr, all);
  for (VyrCell* const bounded : all) {
    if (Hold(bounded)) cells.AppendIfAbsent(bounded);
  }
}
