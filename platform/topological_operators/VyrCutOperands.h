#pragma once
#include <memory>

#include "VyrForward.h"

class VyrMatterLayers;

// The bodies or domains that take part in a cut; without any, all bodies do. Cells of theirs may belong to other ones,
// too, say to the tool of an earlier cut: its shell holds them turned round, and other faces lie beside its edges.
class VyrCutOperands {
public:
  VyrCutOperands() = default;
  // Of a copy that is cut, the original may be among them: then nothing tells it from another body with the same
  // surfaces and curves but notes of their contact.
  explicit VyrCutOperands(const VyrListPtrVyrTopology& operands, bool mayHoldOriginal = true);
  // Of the same run, without the original.
  VyrCutOperands(const VyrListPtrVyrTopology& operands, const VyrCutOperands& before)
      : operands_(operands), mayHoldOriginal_(false), layers_(before.layers_) {}

  bool Hold(const VyrTopology* object) const;
  bool MayHoldOriginal() const { return mayHoldOriginal_; }
  // The first domain that uses the cell, null when there is none, with the cell's orientation there.
  const VyrDomain* GetDomain(const VyrCell* cell, short& sense) const;
  short GetSense(const VyrCell* cell) const;
  // The closed shells of the body that cuts a domain with this one; null unless there are several.
  const VyrMatterLayers* FindLayers(const VyrShell* cutting, const VyrDomain* cut) const;
  void GetBoundedCells(const VyrCell* cell, VyrListPtrVyrCell& cells) const;

private:
  VyrListPtrVyrTopology operands_;
  bool mayHoldOriginal_ = true;
  // Found once for all domains that are cut, while nothing changes.
  struct Layers;
  std::shared_ptr<Layers> layers_;
};
