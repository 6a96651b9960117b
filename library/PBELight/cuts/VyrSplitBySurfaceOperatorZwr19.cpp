/*
 * Splits a body by a surface: a cutting body made from the surface is limited by the volume, and
 * the limited piece is then imprinted with the body into the result. Each step writes a journal of
 * its own, and RunOperator merges them into report_ once all steps have succeeded. GetResult hands
 * out the body and passes the report on to the journals concerned. Until then the result belongs
 * to this object, which removes it on a new run or on destruction.
 */
#include "VyrSplitBySurfaceOperatorZwr19.h"

#include "QlmLightProtectedUtilities.h"
#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrCloneManager.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalList.h"
#include "VyrKroVersionLevels.h"
#include "VyrScratch.h"
#include "VyrSurface.h"
#include "VyrTopCompatible.h"
#include "VyrTopCutting.h"
#include "VyrTopJournalTools.h"
#include "VyrTopRelimitByVolume.h"

VyrSplitBySurfaceOperatorZwr19::VyrSplitBySurfaceOperatorZwr19(VyrGeoFactory* factory, VyrTopData* data,
                                                               VyrSurface* surface, VyrBody* body)
    : surface_(surface), body_(body) {
  SetTopData(data);
  SetFactory(factory);
}

VyrSplitBySurfaceOperatorZwr19::~VyrSplitBySurfaceOperatorZwr19() {
  DropResult();
}

// Brings the object back to the state before a run. A result already handed out by GetResult stays
// in the factory, and one that was not asked for is removed.
void VyrSplitBySurfaceOperatorZwr19::DropResult() {
  if (result_ && !resultGivenAway_) GetFactory()->Remove(result_);
  result_ = nullptr;
  resultGivenAway_ = reportInserted_ = false;
  report_ = nullptr;
}

// On a copy of the surface, which leaves the factory with the body.
VyrBody* VyrSplitBySurfaceOperatorZwr19::CreateCuttingBody(VyrKroJournalList& journal) {
  VyrCloneManager copies(GetFactory(), 100, GetSoftwareConfiguration());
  copies.Add(surface_);
  copies.Run();
  VyrScratch<VyrSurface> copy(GetFactory(), static_cast<VyrSurface*>(copies.ReadImage(surface_)));
  VyrBody* const body = QlmLightProtectedUtilities::CreateBodyFromSurfaceAndMaxLimits(
      GetFactory(), GetSoftwareConfiguration(), copy.Get(), nullptr, true);
  if (!body) return nullptr;
  // Kept only now that a body stands on the copy. On the return above, the scratch removes it
  // again.
  copy.Keep();
  VyrListPtrVyrCell cells;
  body->GetAllCells(cells);
  for (VyrCell* const cell : cells) journal.ReportCreation({}, cell);
  return body;
}

void VyrSplitBySurfaceOperatorZwr19::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(body_, VyrTopCheckJournalInputBody);
  AddInputObject(surface_, VyrTopCheckJournalInputObject);
}

int VyrSplitBySurfaceOperatorZwr19::RunOperator() {
  constexpr int kNoResult = 1;
  // Before the checks, so a run that stops early leaves neither the body nor the report of an
  // earlier one.
  DropResult();
  if (VyrIsMissing({GetFactory(), surface_, body_})) return kNoResult;
  const auto makeJournal = [&] {
    return VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(GetSoftwareConfiguration()));
  };
  const auto ofSurface = makeJournal(), ofLimits = makeJournal(), ofPieces = makeJournal(), report = makeJournal();

  // whole and limited are scratch bodies that go on every way out of this method; what outlives it
  // is result_.
  const VyrScratch<VyrBody> whole(GetFactory(), CreateCuttingBody(*ofSurface));
  if (VyrIsMissing({whole.Get()})) return kNoResult;
  VyrTopData limitData(GetSoftwareConfiguration(), ofLimits.get());
  const std::unique_ptr<VyrTopRelimitByVolume> relimit(
      VyrCreateRelimitByVolume(GetFactory(), &limitData, whole.Get(), body_));
  relimit->SetMode(1);
  relimit->Run();
  const VyrScratch<VyrBody> limited(GetFactory(), relimit->GetResult());
  if (!limited.Get()) return kNoResult;  // the surface does not part the volume
  VyrTopCutting::DestroyCutting(limited.Get(), body_);

  VyrTopData pieceData(GetSoftwareConfiguration(), ofPieces.get());
  const std::unique_ptr<VyrTopCompatible> imprint(
      VyrCreateCompatibleFull(GetFactory(), &pieceData, limited.Get(), body_));
  imprint->Run();
  result_ = imprint->GetResult();
  if (VyrIsMissing({result_})) return kNoResult;
  // Below this level the creations in the journal of the last step stay as they were written.
  if (VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Compatible_MixedDimJournal)) {
    VyrTopJournalTools tools(ofPieces.get(), result_);
    for (VyrBody* const input : {limited.Get(), body_}) tools.AddInputCopyBody(input);
    tools.ConvertCreationToModify();
  }
  // Merged in the order of the steps, since each step works on what the one before it made.
  for (const auto& journal : {ofSurface, ofLimits, ofPieces}) report->InsertJournal(journal.get());
  // Set last: after a run that stopped early report_ is null, and GetResult leaves the journals
  // untouched.
  report_ = report;
  return 0;
}

VyrBody* VyrSplitBySurfaceOperatorZwr19::GetResult(VyrKroJournalList* journal) {
  // From here on the caller answers for the body, and DropResult no longer removes it.
  resultGivenAway_ = true;
  if (!report_) return result_;
  VyrKroJournalList* const own = GetTopData()->GetJournal();
  const auto give = [&](VyrKroJournalList* into) {
    // The report itself is inserted once, and later receivers get a duplicate. With an own journal
    // and a different one passed in, the first call inserts into the own one and duplicates into
    // the other; a second call skips the own one and duplicates again.
    if (reportInserted_) {
      report_->Duplicate(into);
    } else {
      into->InsertJournal(report_.get());
    }
    reportInserted_ = true;
  };
  if (own && !reportInserted_) give(own);
  if (journal && journal != own) give(journal);
  return result_;
}
