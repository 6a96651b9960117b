/*
 * Keeps the tolerances, the test switch and the edges that merge filters share, and writes what
 * Load needs to rebuild a filter.
 */
#include "VyrHybMergeFilters.h"

#include "VyrEdge.h"
#include "VyrKroOutput.h"
#include "VyrKroStream.h"

VyrHybMergeFilters::VyrHybMergeFilters(double mergeTolerance, double userTolerance, double referenceTolerance,
                                       short moreTest)
    : userTolerance_(userTolerance),
      mergeTolerance_(mergeTolerance),
      referenceTolerance_(referenceTolerance),
      moreTest_(moreTest),
      sameAsReferenceTolerance_(mergeTolerance == referenceTolerance),
      sameAsUserTolerance_(mergeTolerance == userTolerance) {}

void VyrHybMergeFilters::AddEdge(VyrEdge* edge) {
  if (edge) edges_.Insert(edge);
}

void VyrHybMergeFilters::Write(VyrKroStream& stream) const {
  // Load reads in this order, so change both together. The edges from AddEdge are not written.
  stream.WriteDouble(userTolerance_);
  stream.WriteShort(moreTest_);
  stream.WriteShort(static_cast<short>(mergeFilterType_));
}

void VyrHybMergeFilters::Dump(VyrKroOutput& out) const {
  out << "\n       UserTolerance=" << userTolerance_ << "\n       MoreTest=" << moreTest_
      << "\n       MergeFilterType=" << mergeFilterType_;
}
