/*
 * Lengthens an open parallel until it meets the boundary of its open shell. ExtrapolateUptoShell
 * first sorts out the results it leaves alone or refuses, then asks the journal through IsImage
 * which way the parallel runs, and extends the sides that the options name. The journal must
 * therefore already tell how the ends of the input wire became those of the parallel. On success
 * the result is replaced and the new history is added to the same journal.
 */
#include "ParallelExtension.h"

#include <utility>

#include "ParallelJunction.h"
#include "ParallelTask.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrDomainsOf.h"
#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrExtrapolTool.h"
#include "VyrExtrapolWireToShellBoundaryExt.h"
#include "VyrGeoFactory.h"
#include "VyrKroJournalList.h"
#include "VyrShell.h"
#include "VyrVertex.h"
#include "VyrWire.h"

namespace {

// Whether an end of a wire (0 start, 1 end) is what an end of the offset wire has become.
bool IsImage(VyrVertex* end, const VyrWire* wire, int which, const VyrKroJournalList* journal) {
  VyrVertex* ends[2] = {nullptr, nullptr};
  wire->GetExtremities(ends[0], ends[1]);
  VyrListPtrVyrGeometry images;
  journal->FindLasts(end, images, 4);
  return images.Locate(ends[which]);
}

}  // namespace

void ExtrapolateUptoShell(const ParallelTask& task, VyrBody*& result, VyrKroJournalList* journal) {
  auto* const input = VyrAs<VyrWire>(task.wire->GetDomain(1));
  const auto* const shell = VyrAs<VyrShell>(task.support->GetDomain(1));
  if (!input || input->IsClosed() || !shell || shell->IsClosed() || !result->GetNbDomains()) return;
  // This loop also makes the static_cast below valid: behind it, domain 1 is known to be a wire
  // with cells.
  for (VyrDomain* const domain : VyrDomainsOf(result)) {
    const auto* const wire = VyrAs<VyrWire>(domain);
    if (!wire || !wire->GetNbCells()) return;
  }
  const auto* const wire = static_cast<VyrWire*>(result->GetDomain(1));
  const bool isOne = result->GetNbDomains() == 1;
  if (isOne && wire->IsClosed()) return;
  if (!isOne) {
    static const bool extendsEndByEnd = VyrMathDebug::_integerGetEnv("ParallelExtrapol") == 2;
    if (task.options.extrapolationMode && task.options.extrapolationDirection == 2 && !extendsEndByEnd) return;
    // The caller's pointer is emptied before the throw, so that the body is left to the error.
    VyrBody* const shown = std::exchange(result, nullptr);
    ThrowLocated(VyrTopOpInError(46, "TopOpInParallelExtrapolateUptoShell"), {shown});
  }

  // The parallel may run against its wire.
  VyrVertex* inputEnds[2] = {nullptr, nullptr};
  input->GetExtremities(inputEnds[0], inputEnds[1]);
  const bool isReversed = IsImage(inputEnds[0], wire, 1, journal) || IsImage(inputEnds[1], wire, 0, journal);
  // Direction 1 extends forward alone, -1 backward alone, other values both ways. For a reversed
  // parallel the two flags change places: direction 1 then extends at the start of the result.
  const bool backward = task.options.extrapolationDirection != 1, forward = task.options.extrapolationDirection != -1;
  // The extension writes to a journal of its own, which reaches the caller's journal only when
  // there is a new body.
  const auto own = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(task.configuration));
  VyrTopData data(task.configuration, own.get());
  // Beyond the surface where it ends a curve goes on along its tangent in any case.
  constexpr short kTangency = 1;
  VyrBody* const extended = VyrExtrapolWireToShellBoundaryExt::Extend(
      task.factory, &data, result, task.support,
      task.options.extrapolationMode == kTangency ? DYN_TANGENT_DIRECTION : DYN_CURVATURE_EXTRAPOLATION,
      {isReversed ? forward : backward, isReversed ? backward : forward});
  if (!extended) return;
  // The old body goes only now, since the extension was made from it.
  task.factory->Remove(result);
  result = extended;
  journal->InsertJournal(own.get());
}
