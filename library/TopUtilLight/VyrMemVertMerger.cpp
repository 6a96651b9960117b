/*
 * Merges pairs of vertices and remembers which vertex took the place of each removed one, so that
 * later calls may still name vertices that are gone.
 */
#include "VyrMemVertMerger.h"

#include "VyrErrors.h"
#include "VyrIsMissing.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"

VyrMemVertMerger::VyrMemVertMerger(VyrTopologicalOperator* op) : op_(op) {
  VyrIsMissing({op});
}

void VyrMemVertMerger::Merge(VyrVertex* kept, VyrVertex* removed, bool strict, int mode) {
  if (VyrIsMissing({kept, removed}) || kept == removed) return;
  if (strict) {
    if (mode) oldVertices_.RemoveAll(), newVertices_.RemoveAll();
    if (oldVertices_.Locate(kept) || oldVertices_.Locate(removed)) throw VyrTopOpIntError(15, "TopOpIntBadTopology");
  } else {
    for (VyrVertex** const vertex : {&kept, &removed}) {
      if (const int position = oldVertices_.Locate(*vertex)) *vertex = newVertices_[position];
    }
    if (kept == removed) return;
  }
  oldVertices_.Append(removed);
  newVertices_.Append(kept);
  // Keeps the map one step deep: after B went into A, merging A into C turns B's entry to C as
  // well, so a single lookup is enough.
  for (VyrVertex*& present : newVertices_) {
    if (present == removed) present = kept;
  }
  if (op_) op_->MergeVertices(kept, removed);
}
