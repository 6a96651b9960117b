/*
 * Holds the two ends of a bar, its wire, and how far walks have used it.
 */
#include "VyrParalBar.h"

#include <cstdlib>

#include "VyrEdge.h"
#include "VyrWire.h"

// A negative value leaves that end alone, so the ends can come in separate calls.
void VyrParalBar::Set(int start, int end) {
  if (start >= 0) start_ = start;
  if (end >= 0) end_ = end;
}

int VyrParalBar::SetMode(int mode) {
  // A bar at 2 refuses another 2, which tells a search that it has been there.
  if (std::abs(mode) <= mode_) return 0;
  mode_ = mode;
  return 1;
}

VyrEdge* VyrParalBar::GetFirstEdge() const {
  return wire_ ? static_cast<VyrEdge*>(wire_->GetCell(1)) : nullptr;
}

VyrEdge* VyrParalBar::GetLastEdge() const {
  return wire_ ? static_cast<VyrEdge*>(wire_->GetCell(wire_->GetNbCells())) : nullptr;
}
