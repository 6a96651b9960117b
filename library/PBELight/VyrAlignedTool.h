#pragma once
#include "VyrForward.h"
#include "VyrMathVector.h"
#include "VyrScratch.h"

// Takes the place of a cutting body for a run. Where that stands beside the faces of the body to cut by nearly the
// resolution, a copy that lies in them is used instead, and the journal leads from its cells to those of the copy. The
// copy may also stand aside on purpose, told in resolutions.
class VyrAlignedTool {
public:
  // The journal may be null.
  VyrAlignedTool(VyrBody*& tool, const VyrBody& body, VyrKroJournalList* journal, const VyrMathVector& aside = {});
  ~VyrAlignedTool();
  VyrAlignedTool(const VyrAlignedTool&) = delete;
  VyrAlignedTool& operator=(const VyrAlignedTool&) = delete;

private:
  VyrBody*& tool_;
  VyrBody* const given_;
  VyrScratch<VyrBody> copy_;
};
