#pragma once
#include "VyrForward.h"

class VyrObjectRegistry;

// Makes what an object was promised long before: while this lives, new objects take the tags that were reserved for
// them, so they count as made then, and what else it does counts as no change. Without Keep they all go again. What a
// removed object gets is as readable as the object itself, and no part of the model either.
class VyrLateMaking {
public:
  VyrLateMaking(const VyrGeometry& owner, unsigned int firstTag);
  ~VyrLateMaking();
  VyrLateMaking(const VyrLateMaking&) = delete;
  VyrLateMaking& operator=(const VyrLateMaking&) = delete;

  // That of the owner, also when this was removed.
  VyrGeoFactory& GetFactory() const;
  void Keep() { isKept_ = true; }

private:
  const VyrGeometry& owner_;
  VyrObjectRegistry& registry_;
  const unsigned int firstTag_, outerTag_;
  const unsigned long change_;
  bool isKept_ = false;
};
