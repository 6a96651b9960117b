#pragma once
#include "VyrSimplifyParallelTool.h"

// While it lives a simplify tool reports in another journal, which may be null.
class SimplifyReport {
public:
  SimplifyReport(VyrSimplifyParallelTool& tool, VyrKroJournalList* journal) : tool_(tool) {
    tool_.GetReport(old_);
    tool_.SetReport(journal);
  }
  ~SimplifyReport() { tool_.SetReport(old_); }
  SimplifyReport(const SimplifyReport&) = delete;
  SimplifyReport& operator=(const SimplifyReport&) = delete;

private:
  VyrSimplifyParallelTool& tool_;
  VyrKroJournalList* old_ = nullptr;
};
