#pragma once
#include <deque>

#include "VyrRibForward.h"
#include "VyrSurLimits.h"

// Surfaces that an operation has extrapolated, with their limits before that, so that they can be cut back. The limits
// stay where they are. Positions count from 1.
class GrownSurfaces {
public:
  // False when the surface is known, or has not really grown.
  bool Add(VyrSurface* surface, VyrSurLimits& oldLimits);
  int GetSize() const { return static_cast<int>(entries_.size()); }
  VyrSurface* Get(int i) const;
  VyrSurLimits* GetOldLimits(int i);
  // Null for a surface that is not known.
  VyrSurLimits* GetOldLimits(const VyrSurface* surface);
  bool Has(const VyrSurface* surface) const;
  // Pointers to VyrSurface and to its old VyrSurLimits.
  void GetAll(VyrRawCollPV& surfaces, VyrRawCollPV& limits);

private:
  struct Entry {
    VyrSurface* surface;
    VyrSurLimits oldLimits;
  };
  std::deque<Entry> entries_;
};
