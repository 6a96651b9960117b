/*
 * Shifts a copy of a tool body into alignment with another body and lends it to the caller through
 * the caller's own pointer. The destructor puts the given body back, so that pointer must outlive
 * this object. With neither an alignment nor an offset, nothing is copied.
 */
#include "VyrAlignedTool.h"

#include "VyrAlignment.h"
#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrKroJournalList.h"
#include "VyrReportedCells.h"
#include "VyrTolerance.h"
#include "VyrTransfoManager.h"

namespace {

void Report(const VyrTransfoManager& mover, VyrBody* given, VyrKroJournalList& journal) {
  VyrListPtrVyrCell cells;
  for (const int dimension : {2, 1, 0}) given->GetAllCells(cells, dimension);
  for (VyrCell* const cell : cells) {
    VyrGeometry* const image = mover.ReadImage(cell);
    // Reported cells count as modified, the others as origins of something new.
    if (VyrIsReportedCell(given, cell)) {
      journal.Report(VyrKroJournal::Modification, {cell}, {image});
    } else {
      journal.ReportCreation({cell}, image);
    }
  }
}

}  // namespace

VyrAlignedTool::VyrAlignedTool(VyrBody*& tool, const VyrBody& body, VyrKroJournalList* journal,
                               const VyrMathVector& aside)
    : tool_(tool), given_(tool), copy_(tool->GetFactory(), nullptr) {
  const std::optional<VyrMathVector> way = VyrFindAlignment(*given_, body);
  if (!way && aside.Norm() == 0) return;
  // The offset counts in resolutions: without an alignment, (2, 0, 0) at resolution 0.001 moves
  // the copy by (0.002, 0, 0).
  const VyrMathVector by = way.value_or(VyrMathVector()) + aside * given_->GetTolerance().GetResolution();
  VyrTransfoManager mover(VyrMathTransformation({}, by), given_->GetFactory());
  mover.Add(given_);
  mover.Run();
  copy_.Replace(static_cast<VyrBody*>(mover.ReadImage(given_)));
  if (journal) Report(mover, given_, *journal);
  tool_ = copy_.Get();
}

VyrAlignedTool::~VyrAlignedTool() {
  tool_ = given_;
}
