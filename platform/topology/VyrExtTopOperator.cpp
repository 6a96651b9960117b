/*
 * Gives an operator implementation its default behaviour, alone or behind a front. Without a
 * factory or data of its own it falls back to the front's, and the generic dump and write hooks
 * pass on to the front or do nothing without one. A run stores its body through SetResult or
 * TakeResult; GetResult later freezes it or lets the front hand it over. Inputs, warnings and
 * modes live in the record, which is common to both sides once SetOperator has been called.
 */
#include "VyrExtTopOperator.h"

#include "VyrBody.h"
#include "VyrContextForFastRunExt.h"
#include "VyrErrors.h"
#include "VyrExtKroReplay.h"
#include "VyrGeoFactory.h"
#include "VyrKroProgressBar.h"
#include "VyrMathBox.h"
#include "VyrRecordedBody.h"
#include "VyrTopCheckJournal.h"
#include "VyrTopOperator.h"
#include "VyrWithReason.h"

VyrExtTopOperator::~VyrExtTopOperator() = default;

void VyrExtTopOperator::SetOperator(VyrTopOperator* front) {
  front_ = front;
  if (front) front->ShareRecord(*this);
}

// ---- Data

VyrGeoFactory* VyrExtTopOperator::GetFactory() const {
  return factory_ || !front_ ? factory_ : front_->GetFactory();
}

void VyrExtTopOperator::SetTopData(const VyrTopData* data) {
  // The cast gives both branches the type void, which the conditional operator needs here. Null
  // data brings the front's back into use.
  data ? void(data_ = *data) : data_.reset();
}

VyrTopData* VyrExtTopOperator::GetTopData() {
  if (!data_ && front_) return front_->GetTopData();
  // With neither own data nor a front, empty data is made and kept. It then also takes precedence
  // over a front that is set afterwards.
  return data_ ? &*data_ : &data_.emplace();
}

VyrSoftwareConfiguration* VyrExtTopOperator::GetSoftwareConfiguration() const {
  // GetTopData may create the data on first use and so is not const.
  return const_cast<VyrExtTopOperator*>(this)->GetTopData()->GetSoftwareConfiguration();
}

VyrTopData* VyrExtTopOperator::CreateLocalTopData() {
  const VyrTopData& data = *GetTopData();
  // A journal that is only requested counts too: the run then reports locally although there is no
  // master yet.
  const bool reports = data.GetJournal() || data.IsJournalRequested();
  localJournal_ = reports ? VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(data.GetSoftwareConfiguration()))
                          : VyrRef<VyrKroJournalList>();
  // Each call replaces the local journal and data, so the journal of one run has to be inserted
  // before the next run asks for local data.
  localData_ = VyrTopData(data.GetSoftwareConfiguration(), localJournal_.get());
  return &localData_;
}

void VyrExtTopOperator::InsertLocalJournalInMasterJournal() {
  if (VyrKroJournalList* const master = GetTopData()->GetJournal()) master->InsertJournal(localJournal_.get());
}

void VyrExtTopOperator::PropagateJournalMustBeCreatedByTopOperator(VyrTopData* from, VyrTopData* to) {
  if (from && to) to->RequestJournal(from->IsJournalRequested());
}

// ---- Run and result

int VyrExtTopOperator::RunOperator() {
  return 1;
}

int VyrExtTopOperator::RunPolyOperator() {
  VyrThrowNotImplemented();
}

VyrTopInputDefinitionType VyrExtTopOperator::GetInputsDefinitionType() {
  // The declaration has to come first, since the loop below reads the record that it fills.
  if (front_) front_->DeclareInputs();
  bool hasExact = false, hasPolyhedral = false;
  for (const VyrOperatorRecord::Input& input : GetRecord().inputs) {
    // Null objects and other geometry do not count, so inputs without a body leave the kind
    // undefined.
    if (!input.object || !input.object->IsATypeOf(VyrBody::kTypeId)) continue;
    (static_cast<VyrBody*>(input.object)->IsPolyhedral() ? hasPolyhedral : hasExact) = true;
  }
  if (!hasPolyhedral) return hasExact ? VyrTopInputExact : VyrTopInputUndefined;
  // One exact and one polyhedral body ask the mixed hook; two polyhedral ones ask the other. Exact
  // bodies alone ask neither.
  if (!(hasExact ? Is_MixedPolyExactInputs_Allowed() : Is_PolyInputs_Allowed())) {
    throw VyrWithReason(VyrTopOpIntError(14, "TopOpIntNotImplemented"),
                        hasExact && Is_PolyInputs_Allowed() ? "the bodies must all be polyhedral, or none of them"
                                                            : "polyhedral bodies are not supported here");
  }
  return hasExact ? VyrTopInputMixed : VyrTopInputPolyhedral;
}

VyrBody* VyrExtTopOperator::GetResult() {
  if (front_) return front_->HandOver(result_);
  // Without a front, a body that was deleted after the run is answered as null, and freezing
  // happens only now, not when the result is stored.
  if (!result_ || result_->IsDeleted()) return nullptr;
  if (GetFreezeMode() == VyrBodyFreezeOn) result_->Freeze();
  return result_;
}

VyrBody* VyrExtTopOperator::GetResult(VyrKroJournalList* journal) {
  VyrKroJournalList* const own = GetTopData()->GetJournal();
  if (front_) {
    front_->GiveJournal(own, journal);
  } else if (journal) {
    journal->InsertJournal(own);
  }
  // Goes through the virtual form, so an override of it decides about the body here too.
  return GetResult();
}

void VyrExtTopOperator::TakeResult(VyrBody* body, VyrKroJournalList*& journal) {
  SetResult(body);
  VyrKroJournalList* const own = GetTopData()->GetJournal();
  // In these cases the caller keeps its reference and its pointer. The operator's own journal must
  // be neither inserted into itself nor released here.
  if (!own || !journal || own == journal) return;
  own->InsertJournal(journal);
  std::exchange(journal, nullptr)->Release();
}

void VyrExtTopOperator::AppendWarning(VyrKroDiagnosis* warning) {
  if (warning) GetRecord().warnings.emplace_back(warning);
}

void VyrExtTopOperator::AppendFailsafeDiagnosis(VyrKroDiagnosis* diagnosis) {
  if (diagnosis) GetRecord().failsafeDiagnoses.emplace_back(diagnosis);
}

unsigned char VyrExtTopOperator::GetFailsafeMode() const {
  return GetRecord().failsafe;
}

void VyrExtTopOperator::AdvancedCheckAndAppendWarning(int, VyrBody* body) {
  VyrMathBox box;
  VyrMathPoint low, high;
  // Without a body, factory or box there is nothing to measure, and no warning is given.
  if (!body || !body->GetFactory() || !body->GetBoundingBox(box) || !box.GetExtremities(low, high)) return;
  const double size = body->GetFactory()->GetModelSize();
  const auto isBeyond = [&](const VyrMathPoint& point) {
    // Measured from the origin by the largest coordinate, not by the extent of the box. With a
    // model size of 1000, a box from -1200 to -1100 in x warns although it is small, while one
    // from -900 to 900 does not.
    return std::max({std::abs(point.GetX()), std::abs(point.GetY()), std::abs(point.GetZ())}) > size;
  };
  if (!isBeyond(low) && !isBeyond(high)) return;
  const auto warning = VyrRef<VyrKroDiagnosis>::Adopt(new VyrKroDiagnosis("TopOpInResultLargerThanModelSize"));
  warning->SetLocation({body});
  AppendWarning(warning.get());
}

void VyrExtTopOperator::SetParentProgressBar(VyrKroProgressBar* bar, double low, double high) {
  GetRecord().progressBar = VyrKroProgressBar::OpenChild(bar, low, high);
}

VyrKroProgressBar* VyrExtTopOperator::GetProgressBar() const {
  return GetRecord().progressBar;
}

// ---- Inputs

void VyrExtTopOperator::AddInputBody(VyrBody* body, int type) {
  GetRecord().AddInput(body, type);
}
void VyrExtTopOperator::AddInputObject(VyrGeometry* object, int type) {
  GetRecord().AddInput(object, type);
}

void VyrExtTopOperator::AddInputObjects(const VyrListPtrVyrGeometry& objects, int type) {
  for (VyrGeometry* object : objects) AddInputObject(object, type);
}

void VyrExtTopOperator::ReadInputBodies(VyrListPtrVyrBody& first, VyrListPtrVyrBody& second) {
  VyrReadInputBodies(GetRecord(), first, second);
}

void VyrExtTopOperator::CleanDefinedInputAndOutputForMultiRun() {
  GetRecord().ClearInputs();
  GetRecord().inputsAreDeclared = false;
}

void VyrExtTopOperator::Redefinition() {
  CleanDefinedInputAndOutputForMultiRun();
  if (front_) {
    front_->DeclareInputs();
  } else {
    RequireDefinitionOfInputAndOutputObjects();
  }
}

void VyrExtTopOperator::SetNoInputObjects() {
  GetRecord().ClearInputs();
  // An empty list that counts as declared, whereas the cleaning for a further run leaves the flag
  // off.
  GetRecord().inputsAreDeclared = true;
}

// ---- Records and checks: the front does the part that all operators share.

VyrExtKroReplay* VyrExtTopOperator::IsRecordable(short& major, short& minor) {
  // Null and versions of -1 are the answer of an operator that does not override this.
  major = minor = -1;
  return nullptr;
}

void VyrExtTopOperator::WriteInput(VyrKroStream& stream) {
  if (front_) front_->WriteGenericInput(stream);
}

void VyrExtTopOperator::Dump(VyrKroOutput& out) {
  if (front_) front_->DumpGenericInput(out);
}

void VyrExtTopOperator::DumpOutput(VyrKroOutput& out) {
  if (front_) front_->DumpGenericOutput(out);
}

void VyrExtTopOperator::WriteOutput(VyrKroStream& stream) {
  if (front_) front_->WriteGenericOutput(stream);
}

void VyrExtTopOperator::DumpOutputExt(VyrKroStream& recorded, VyrKroOutput& out, int) {
  if (front_) front_->DumpGenericOutput(recorded, out);
}

bool VyrExtTopOperator::ValidateOutputExt(VyrKroStream& recorded, VyrKroOutput& out, int) {
  // Without a front there is nothing to compare, which counts as valid.
  return !front_ || front_->ValidateGenericOutput(recorded, out);
}

void VyrExtTopOperator::WriteTopOutputExt(VyrKroStream& stream) {
  // Takes the stored body as it is, without the freezing or handing over of GetResult.
  VyrWriteResultBody(stream, result_);
}

VyrTopCheckJournal* VyrExtTopOperator::ReadTopOutputExt(VyrKroStream& stream) {
  return VyrReadResultBody(stream, front_);
}

unsigned char VyrExtTopOperator::ValidateTopOutput(VyrTopCheckJournal* recorded, VyrKroOutput& out) {
  return VyrIsRecordedBody(recorded, result_, out);
}

int VyrExtTopOperator::CheckOutput(VyrKroOutput& out) {
  return VyrCheckBody(result_, out);
}

// ---- Fast runs

VyrContextForFastRun* VyrExtTopOperator::GetContextForFastRun() {
  return fastRun_.get();
}
void VyrExtTopOperator::SetContextForFastRun(VyrContextForFastRun* context) {
  fastRun_ = context;
}

VyrFastRunStatus VyrExtTopOperator::PrepareOrExecuteFastRun() {
  VyrContextForFastRun* const front = GetContextForFastRun();
  // A context with another kind of extension gives null here, and the fast run is impossible.
  auto* const context =
      front ? dynamic_cast<VyrContextForFastRunBoxSolutionExtInterface*>(front->GetExtensible()) : nullptr;
  if (!context) return VyrFastRunImpossible;
  const VyrFastRunStatus status = context->CheckContextForFastRun();
  VyrGeoFactory* const factory = GetFactory();
  // Without a factory a possible run turns into an impossible one; other answers of the context
  // pass unchanged.
  if (status != VyrFastRunPossible || !factory) return status == VyrFastRunPossible ? VyrFastRunImpossible : status;

  VyrBody* result = factory->CreateBody();
  // Kept apart from the result, so that the cleanup removes the body created here whatever the
  // construction leaves in the other variable.
  VyrBody* const made = result;
  VyrKroJournalList* journal = GetTopData()->GetJournal();
  std::unique_ptr<VyrError> failure;
  try {
    context->ConstructPartialResult(result, journal);
  } catch (const VyrError& error) {
    // The copy outlives the handler, so the body can be removed before the error is raised again.
    failure = error.Clone();
  }
  // A body without domains counts as a failure, even when nothing was thrown.
  if (!failure && result && result->GetNbDomains() > 0) {
    SetResult(result);
    return VyrFastRunPossible;
  }
  factory->Remove(made);
  // Any failure but an interruption makes the operator run in full.
  if (failure && failure->GetMsgId() == std::string("MathInteruptedOperator_ERR_110")) failure->Raise();
  return VyrFastRunImpossible;
}
