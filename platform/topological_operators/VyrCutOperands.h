#pragma once
#include "VyrForward.h"

// The bodies or domains that take part in a cut; without any, all bodies do. Cells of theirs may belong to other ones,
// too, say to the tool of an earlier cut: its shell holds them turned round, and other faces lie beside its edges.
class VyrCutOperands {
public:
  VyrCutOperands() = default;
  explicit VyrCutOperands(const VyrListPtrVyrTopology& operands) : operands_(operands) {}

  bool Hold(const VyrTopology* object) const;
  // The first domain that uses the cell, null when there is none, with the cell's orientation there.
  const VyrDomain* GetDomain(const VyrCell* cell, short& sense) const;
  short GetSense(const VyrCell* cell) const;
  void GetBoundedCells(const VyrCell* cell, VyrListPtrVyrCell& cells) const;

private:
  VyrListPtrVyrTopology operands_;
};
