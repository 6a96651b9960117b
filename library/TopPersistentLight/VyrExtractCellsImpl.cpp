/*
 * Runs the extraction in one of two modes. In the basic mode one body and one table of cells are
 * reduced to extracted_, from which BasicExtraction makes the result. In the fast mode each Append
 * adds an element to the chain inputs_, and ExtractFromSeveralBodies makes one body of them.
 * RunPersistentOperator clears what the last run left, branches on mode_ and ends both ways alike,
 * by naming the result and setting it with a journal. GetInvertedCells depends on the extracted_
 * and orientations_ of a basic run.
 */
#include "VyrExtractCellsImpl.h"

#include "BasicExtraction.h"
#include "FastExtraction.h"
#include "VyrBody.h"
#include "VyrBoundedDomainIterator.h"
#include "VyrDomain.h"
#include "VyrErrors.h"
#include "VyrExtractCellsInputData.h"
#include "VyrIsAtLevel.h"
#include "VyrNeededInputs.h"
#include "VyrPersistentCellInfra.h"
#include "VyrPersistentUtilities.h"
#include "VyrStatus.h"
#include "VyrqmoPersistentContext.h"

VyrExtractCellsImpl::VyrExtractCellsImpl(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                         EfficiencyMode mode, VyrPersistentCellInfra* infrastructure)
    : VyrPersistentExtTopOperator(factory, configuration, infrastructure, 1),
      mode_(mode),
      inputs_(new VyrqmoChainMaster(0, 1, "ExtractCellsInputData")) {
  GetPersistentContext()->AttachChainMaster(inputs_);
}

VyrExtractCellsImpl::VyrExtractCellsImpl(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrBody* body,
                                         const VyrCellHashTableKro& cells)
    : VyrExtractCellsImpl(factory, configuration, BASIC_EXTRACT, nullptr) {
  if (!AppendInputBody(body, true, nullptr)) throw VyrqmoCreateInvalidInternalDataError();
  // The table is pointed to, not copied, so it must outlive each use of cells_, which recording
  // and dumping make as well as the run.
  cells_ = cells.GetAsCellHT();
}

VyrExtractCellsImpl::VyrExtractCellsImpl(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrBody* body,
                                         const VyrListPtrVyrCell& cells)
    : VyrExtractCellsImpl(factory, configuration, BASIC_EXTRACT, nullptr) {
  if (!AppendInputBody(body, true, nullptr)) throw VyrqmoCreateInvalidInternalDataError();
  // Here the cells are copied, so the caller's list may go, and a cell listed twice counts once.
  ownCells_.Insert(cells);
  cells_ = &ownCells_;
}

int VyrExtractCellsImpl::Append(VyrBody* body, const VyrCellHashTable* cells, bool complementary) {
  return Append(body ? GetPersistentCellInfra()->CreatePersistentBody(body) : nullptr, cells, complementary);
}

int VyrExtractCellsImpl::Append(VyrPersistentBody* body, const VyrCellHashTable* cells, bool complementary) {
  if (mode_ == BASIC_EXTRACT) {
    // The basic mode takes one body with one table. A missing table throws, and so does a second
    // call once cells are set.
    if (!cells || cells_) throw VyrqmoCreateInternalOperatorError();
    // Cells and flag are stored only when the body was accepted; after a refusal cells_ is still
    // null and another Append is possible.
    if (AppendInputPersistentBody(body, false)) {
      ownCells_ = *cells;
      cells_ = &ownCells_;
      complementary_ = complementary;
    }
    return 0;
  }
  VyrBody* const plain = GetPersistentCellInfra()->GetBodyFromPersistentBody(body);
  // Insert also serves as the test for duplicates: a body that comes a second time is ignored
  // together with its new table.
  if (!plain || !inputBodies_.Insert(plain)) return 0;
  new VyrExtractCellsInputData(inputs_, plain, cells, complementary);  // the chain owns it
  return AppendInputPersistentBody(body, false);
}

// ---- Run

void VyrExtractCellsImpl::RequireDefinitionOfInputAndOutputObjects() {
  VyrPersistentExtTopOperator::RequireDefinitionOfInputAndOutputObjects();
  for (int i = 1; i <= ownCells_.Size(); ++i) VyrDeclareNeeded(*this, ownCells_.Get(i));
}

int VyrExtractCellsImpl::RunPersistentOperator() {
  // Emptied before anything can fail, so that GetInvertedCells does not answer from an earlier
  // run.
  extracted_.RemoveAll();
  orientations_.RemoveAll();
  VyrPersistentBody* result = nullptr;
  VyrRef<VyrKroJournalList> journal;
  int status = 0;
  if (mode_ == BASIC_EXTRACT) {
    status = RunBasic(result);
  } else {
    RunFast(result, journal);
  }
  // No result with status 0 is no error. It happens when the complement of the given cells is
  // empty or the fast mode has no inputs.
  if (status || !result) return status;
  GetPersistentContext()->PutNameAndColorOnInternalPBody(result, "ExtractResult");
  // The fast mode brings its own journal; for the basic mode it is filled here by comparing the
  // result with the inputs.
  if (!journal) {
    journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(GetSoftwareConfiguration()));
    VyrListPtrVyrPersistentBody inputs;
    GetInputPersistentBodies(inputs, true);
    GetPersistentCellInfra()->FillKroJournal(result, journal.get(), &inputs, nullptr, false);
  }
  // The local reference is given up on return, so one more is counted for the journal that is
  // handed on.
  journal->AddRef();
  SetPersistentBodyResultAndLastJournalResult(result, journal.get(), false);
  return 0;
}

int VyrExtractCellsImpl::RunBasic(VyrPersistentBody*& result) {
  VyrPersistentBody* const input = GetInputPersistentBody(0, true);
  const VyrBody* const body = GetPersistentCellInfra()->GetBodyFromPersistentBody(input);
  if (!body) throw VyrqmoCreateInvalidInternalDataError();
  extracted_ = SelectCells(body);
  if (!extracted_.Size()) return 0;
  CheckPriorityDomains(body);
  BasicExtraction extraction(*GetPersistentContext(), input, extracted_, priorityDomains_);
  // Kept index for index beside extracted_, which GetInvertedCells relies on.
  orientations_ = extraction.GetOrientations();
  // The level of the configuration picks the algorithm, so that older levels keep building domain
  // by domain. That way reports a status of its own.
  if (!VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_ExtractCell_PolyCompatibility)) {
    return extraction.RunDomainByDomain(result);
  }
  result = extraction.Run();
  return 0;
}

const VyrCellHashTable& VyrExtractCellsImpl::GetInputCells() const {
  if (!cells_) throw VyrqmoCreateInvalidInternalDataError();
  return *cells_;
}

VyrListPtrVyrCell VyrExtractCellsImpl::SelectCells(const VyrBody* body) const {
  const VyrCellHashTable& given = GetInputCells();
  // An empty table is refused, whereas a complement that turns out empty merely yields no result.
  if (!given.Size()) VyrRefuseExtraction("no cells are given");
  const int dimension = given.Get(1) ? given.Get(1)->GetDimension() : -1;
  VyrListPtrVyrCell all, selected;
  for (VyrCell* const cell : given) {
    if (!cell) continue;
    // The first cell sets the dimension for the whole table, since the complement is taken within
    // one dimension.
    if (cell->GetDimension() != dimension) throw VyrTopOpInError(52, "TopOpIntInvalidType");
    selected.Append(cell);
  }
  if (!complementary_ || dimension < 0) return selected;
  body->GetAllCells(all, dimension);
  // Example: of the six faces of a box with two given, the other four are left.
  all.Remove(selected);
  return all;
}

void VyrExtractCellsImpl::CheckPriorityDomains(const VyrBody* body) const {
  for (const VyrDomain* const domain : priorityDomains_) {
    // A missing domain gets -1 and is refused by the same test as a vertex or volume domain.
    const int dimension = domain ? domain->GetDimension() : -1;
    if (dimension != 1 && dimension != 2) throw VyrTopOpInError(52, "TopOpIntInvalidType");
    if (!domain->IsIn(body)) throw VyrTopOpInError(34, "TopOpInBoundaryImmersedCell");
  }
}

void VyrExtractCellsImpl::RunFast(VyrPersistentBody*& result, VyrRef<VyrKroJournalList>& journal) {
  if (!inputs_->Next(nullptr)) return;
  VyrBody* const body = ExtractFromSeveralBodies(GetFactory(), GetSoftwareConfiguration(), *inputs_, volumicResult_);
  VyrListPtrVyrPersistentBody inputs;
  GetInputPersistentBodies(inputs, false);
  VyrPersistentCellInfra& infrastructure = *GetPersistentCellInfra();
  journal = VyrRef<VyrKroJournalList>::Adopt(
      VyrPersistentUtilities::CreateKroJournalFromExtract(inputs, body, infrastructure));
  // One number for each input body, as the call below takes the two lists side by side.
  VyrRawCollint numbers;
  for (int i = 0; i < inputs.Size(); ++i) numbers.Append(1);
  result = infrastructure.CreatePersistentBodyFromJournal(body, inputs, numbers, journal.get(), true, false, true);
}

// ---- After the run

int VyrExtractCellsImpl::GetInvertedCells(VyrListPtrVyrCell& cells) const {
  // Emptied first and filled at the very end, so that a failure leaves no partial answer.
  cells.RemoveAll();
  const VyrBody* const result = GetPersistentCellInfra()->GetBodyFromPersistentBody(GetPersistentBodyResult());
  // After a fast run extracted_ is empty, so this fails there too. Vertices have dimension 0 and
  // no sense to compare.
  if (!result || !extracted_.Size() || extracted_[1]->GetDimension() < 1) return E_FAIL;
  VyrListPtrVyrCell inverted;
  VyrBoundedDomainIterator domains(nullptr, result);
  for (int i = 1; i <= extracted_.Size(); ++i) {
    if (orientations_[i] == BasicExtraction::kFree) return E_FAIL;
    domains.Reset(extracted_[i]);
    short orientation = 0;
    bool isFound = false, isInverted = false;
    for (; domains.Next(&orientation); isFound = true) {
      if (isInverted) return E_FAIL;
      // The sense in the result is held against the one recorded from the source; a difference
      // means that the cell was turned.
      isInverted = orientation != orientations_[i];
    }
    // A cell that bounds no domain of the result has no sense there to compare.
    if (!isFound) return E_FAIL;
    if (isInverted) inverted.Append(extracted_[i]);
  }
  cells = inverted;
  return S_OK;
}
