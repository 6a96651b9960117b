/*
 * Lets an operator that works on persistent bodies run behind the interface of one for plain
 * bodies. A cell infrastructure, lent by the caller or made here, turns plain inputs into
 * persistent ones, which are gathered in inputs_. A run clears the old result, leaves the work to
 * RunPersistentOperator and turns persistentResult_ back into a plain body. Input data kept in a
 * chain is streamed as a count followed by its elements.
 */
#include "VyrPersistentExtTopOperator.h"

#include "VyrErrors.h"
#include "VyrKroStream.h"
#include "VyrPersistentCellInfra.h"
#include "VyrPersistentOperator.h"
#include "VyrqmoPersistentContext.h"

VyrPersistentOperator::VyrPersistentOperator(VyrGeoFactory* factory, const VyrTopData* data,
                                             VyrPersistentExtTopOperator* implementation)
    : VyrAdvancedOperator(factory, data, implementation) {}

// The cast holds because the constructor accepts no other kind of implementation.
VyrPersistentExtTopOperator* VyrPersistentOperator::GetPersistentOperatorImpl() const {
  return static_cast<VyrPersistentExtTopOperator*>(GetExtensible());
}

VyrPersistentExtTopOperator::VyrPersistentExtTopOperator(VyrGeoFactory* factory, VyrBody* body,
                                                         VyrSoftwareConfiguration* configuration,
                                                         VyrPersistentCellInfra* infrastructure, int, int)
    : VyrAdvancedExtTopOperator(factory, body, configuration), infrastructure_(infrastructure) {
  if (!factory) throw VyrqmoCreateInvalidInternalDataError();
  if (!infrastructure_) {
    // An infrastructure made here lives as long as the operator; a lent one is only pointed to and
    // has to outlive it.
    ownInfrastructure_ = std::make_unique<VyrPersistentCellInfra>(*factory, configuration);
    infrastructure_ = ownInfrastructure_.get();
  }
  // The context is handed the infrastructure by reference, so the choice between lent and own has
  // to be made before.
  context_ = std::make_unique<VyrqmoPersistentContext>(factory, configuration, *infrastructure_, this);
  if (body) AppendInputBody(body, true, nullptr);
}

VyrPersistentExtTopOperator::VyrPersistentExtTopOperator(VyrGeoFactory* factory,
                                                         VyrSoftwareConfiguration* configuration,
                                                         VyrPersistentCellInfra* infrastructure, int)
    : VyrPersistentExtTopOperator(factory, nullptr, configuration, infrastructure, 0, 1) {}

// Defined here, where the types behind the unique pointers are complete and can be deleted.
VyrPersistentExtTopOperator::~VyrPersistentExtTopOperator() = default;

void VyrPersistentExtTopOperator::RequireDefinitionOfInputAndOutputObjects() {
  for (const VyrPersistentBody* const input : inputs_) {
    AddInputBody(infrastructure_->GetBodyFromPersistentBody(input), VyrTopCheckJournalInputBody);
  }
}

int VyrPersistentExtTopOperator::RunAdvancedOperator() {
  // Cleared first, so that a failing run leaves no result of an earlier one behind.
  SetPersistentBodyResultAndLastJournalResult(nullptr, nullptr, false);
  SetResult(nullptr);
  const int status = RunPersistentOperator();
  if (!status) SetResult(infrastructure_->GetBodyFromPersistentBody(persistentResult_));
  return status;
}

int VyrPersistentExtTopOperator::AppendInputBody(VyrBody* body, bool, VyrPersistentBody** made) {
  VyrPersistentBody* persistent = nullptr;
  if (body && ownInfrastructure_) persistent = infrastructure_->CreatePersistentBodyForFewCells(body);
  if (body && !ownInfrastructure_) persistent = infrastructure_->CreatePersistentBody(body);
  if (made) *made = persistent;
  return AppendInputPersistentBody(persistent, false);
}

int VyrPersistentExtTopOperator::AppendInputPersistentBody(VyrPersistentBody* body, bool) {
  // A body without a plain counterpart in the infrastructure is refused with 0, since the later
  // declaration of inputs asks for that counterpart.
  if (!infrastructure_->GetBodyFromPersistentBody(body)) return 0;
  inputs_.Append(body);
  return 1;
}

VyrPersistentBody* VyrPersistentExtTopOperator::GetInputPersistentBody(int i, bool) const {
  // Callers count from 0, the list from 1: of two inputs, 0 gives inputs_[1], 1 gives inputs_[2],
  // and 2 gives null.
  return i < 0 || i >= inputs_.Size() ? nullptr : inputs_[i + 1];
}

void VyrPersistentExtTopOperator::GetInputPersistentBodies(VyrListPtrVyrPersistentBody& bodies, bool) const {
  bodies = inputs_;
}

void VyrPersistentExtTopOperator::SetPersistentBodyResultAndLastJournalResult(VyrPersistentBody* body,
                                                                              VyrKroJournalList* journal, bool) {
  persistentResult_ = body;
  resultJournal_ = VyrRef<VyrKroJournalList>::Adopt(journal);
  // The base hands the journal over with the result.
  const VyrTopData data(GetSoftwareConfiguration(), journal);
  SetTopData(&data);
}

void VyrPersistentExtTopOperator::WriteMultiInputData(VyrKroStream& stream, const VyrqmoChainMaster& chain) {
  int count = 0;
  for (const VyrqmoStreamableAlgoElt* element = nullptr; (element = chain.Next(element));) ++count;
  stream.WriteLong(count);
  for (VyrqmoStreamableAlgoElt* element = nullptr; (element = chain.Next(element));) element->Write(stream);
}

bool VyrPersistentExtTopOperator::ReadMultiInputData(VyrKroStream& stream) {
  int count = 0;
  // A count that is negative or larger than the number of values left is refused before anything
  // is created: 10 with 4 values left returns false.
  if (!stream.ReadLong(count) || count < 0 || count > stream.GetNbValuesLeft()) return false;
  // One element reads all records in turn. It must not belong to a chain, which would delete it a
  // second time.
  const std::unique_ptr<VyrqmoStreamableAlgoElt> element = count ? CreateEmptyInputData() : nullptr;
  for (int i = 0; i < count; ++i) {
    if (!element || !element->Read(stream, GetFactory(), static_cast<VyrPersistentOperator*>(GetTopOperator()))) {
      return false;
    }
  }
  return true;
}
