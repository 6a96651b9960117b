#pragma once
#include "VyrForward.h"

// The bodies or domains that take part in a cut; without any, all bodies do. Cells of theirs may belong to other ones,
// too, say to the tool of an earlier cut: its shell holds them turned round, and other faces lie beside its edges.
class VyrCutOperands {
public:
  VyrCutOperands() = default;
  // Of a copy that is cut, the original may be among them: then nothing tells it from another body with the same
  // surfaces and curves but notes of their contact.
  explicit VyrCutOperands(const VyrListPtrVyrTopology& operands, bool mayHoldOriginal = true)
      : operands_(operands), mayHoldOriginal_(mayHoldOriginal) {}

  bool Hold(const VyrTopology* object) const;
  bool MayHoldOriginal() const { return mayHoldOriginal_; }
  // The first domain that uses the cell, null when there is none, with the cell's orientation there.
  const VyrDomain* GetDomain(const VyrCell* cell, short& sense) const;
  short GetSense(const VyrCell* cell) const;
  void GetBoundedCells(const VyrCell* cell, VyrListPtrVyrCell& cells) const;

private:
  VyrListPtrVyrTopology operands_;
  bool mayHoldOriginal_ = true;
};
