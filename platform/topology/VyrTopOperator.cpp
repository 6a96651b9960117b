/*
 * Runs a topological operation and keeps account of the bodies it makes until somebody takes them.
 * Inputs are listed in the record; the work is done by a subclass or by the extension, and after
 * the run new result bodies are noted by tag. Handing a body over strikes it from that list and
 * may freeze it, while bodies still listed leave the factory with the operator. Where there is an
 * extension it holds the result, otherwise the operator does. Further parts give journals to
 * several takers, clean up unused newer objects, exchange data with delegates and check the
 * journal.
 */
#include "VyrTopOperator.h"

#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrErrors.h"
#include "VyrExtKroReplay.h"
#include "VyrGeoFactory.h"
#include "VyrHostedRun.h"
#include "VyrInputKeeper.h"
#include "VyrIsMissing.h"
#include "VyrKroJournal.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrKroRunScope.h"
#include "VyrObjectRegistry.h"
#include "VyrRecordedBody.h"
#include "VyrRemoveLocated.h"
#include "VyrTopCheckJournal.h"
#include "VyrWithReason.h"

namespace {
constexpr int kCell = 0x8010004, kPoint = 0x4000002, kCurve = 0x3000002, kSurface = 0x6000002, kDomain = 0x8100003;

// Without a configuration some steps would work as for the oldest models, others as for the newest.
VyrTopData WithConfiguration(VyrTopData data) {
  if (!data.GetSoftwareConfiguration()) {
    data.SetSoftwareConfiguration(VyrRef<VyrSoftwareConfiguration>::Adopt(VyrCreateSoftwareConfiguration()).get());
  }
  return data;
}

// A removed object has no factory.
bool HasStrangeInputs(const VyrOperatorRecord& record, const VyrGeoFactory* factory) {
  // A null input is no strange one, since it merely keeps its place in the list. Without a factory
  // there is nothing to compare with, and the answer is false.
  return factory && std::ranges::any_of(record.inputs, [factory](const VyrOperatorRecord::Input& input) {
           return input.object && input.object->GetFactory() != factory;
         });
}

// Wires and shells that a failed run has begun and not put into a body yet.
void RemoveLooseDomains(VyrGeoFactory* factory) {
  if (!factory) return;
  VyrObjectRegistry& registry = factory->GetRegistry();
  // Collected first and removed after the walk, because the walk needs the tag of the object it
  // stands on to find the next one.
  VyrListPtrVyrGeometry loose;
  for (VyrGeometry* object = registry.FindAfter(registry.GetFirstTagOfRun() - 1); object;
       object = registry.FindAfter(object->GetTag())) {
    if (object->IsATypeOf(kDomain) && !object->IsUsed() && !object->IsReferenced()) loose.Append(object);
  }
  for (VyrGeometry* const domain : loose) factory->Remove(domain);
}

// Somebody may have removed the object meanwhile, and its memory may be gone.
void RemoveByTag(VyrGeoFactory* factory, unsigned int tag) {
  if (factory) factory->Remove(factory->FindObjectFromTag(tag));
}
}  // namespace

VyrTopOperator::VyrTopOperator(VyrGeoFactory* factory, const VyrTopData* data, int freezeMode,
                               VyrExtTopOperator* extension)
    : VyrKroOperator(factory), data_(WithConfiguration(data ? *data : VyrTopData())) {
  SetTopExtension(extension);  // first, as it goes with the operator from here on
  SetFreezeMode(freezeMode);
  if (VyrKroRunScope::GetCurrent() != 0) return;  // it runs within this run, on what the outer operator holds
  VyrInputKeeper::Enter(this, [this] {
    VyrInputKeeper::Objects removed;
    const auto keep = [&](VyrGeometry* object) {
      if (object && object->IsDeleted()) removed.emplace_back(object);
    };
    VyrListPtrVyrBody results;
    AppendStoredResults(results);
    for (VyrBody* const result : results) keep(result);

    VyrOperatorRecord& record = GetRecord();
    if (record.inputsAreDeclared || !record.inputs.empty()) return removed;
    // Asking for the inputs fills the record. The guard empties it again, also after an error,
    // because the run asks once more and would otherwise list the inputs twice.
    struct Question {
      VyrOperatorRecord& record;
      ~Question() { record.ClearInputs(); }
    } const question{record};
    try {
      RequireDefinitionOfInputAndOutputObjects();
    } catch (const VyrError&) {  // the run will tell
    }
    for (const VyrOperatorRecord::Input& input : record.inputs) keep(input.object);
    return removed;
  });
}

// The temporary data lives until the constructor called here has finished, and that one keeps its
// own copy.
VyrTopOperator::VyrTopOperator(VyrGeoFactory* factory, VyrKroJournalList* journal, int freezeMode,
                               VyrExtTopOperator* extension)
    : VyrTopOperator(factory, std::make_unique<VyrTopData>(nullptr, journal).get(), freezeMode, extension) {}

// The extension may still ask its front.
VyrTopOperator::~VyrTopOperator() {
  // The keeper holds a callback that uses this operator, so it must let go before anything is
  // taken apart. Untaken results go last, by tag, since a body may have been removed in the
  // meantime.
  VyrInputKeeper::Leave(this);
  SetExtension(nullptr);
  for (const unsigned int tag : untaken_) RemoveByTag(GetFactory(), tag);
}

VyrExtTopOperator* VyrTopOperator::GetExtensible() const {
  return static_cast<VyrExtTopOperator*>(VyrKroOperator::GetExtensible());
}

VyrExtTopOperator* VyrTopOperator::RequireExtensible() {
  if (!GetExtensible()) SetTopExtension(new VyrExtTopOperator);
  return GetExtensible();
}

void VyrTopOperator::SetTopExtension(VyrExtTopOperator* extension) {
  if (!extension) return;
  SetExtension(extension);
  extension->front_ = this;
  // A result set before there was an extension moves into it, because from now on the stored
  // result is read from there.
  if (result_) extension->SetResult(std::exchange(result_, nullptr));
}

bool VyrTopOperator::GetTopData(VyrTopData& copy) const {
  if (!data_.GetSoftwareConfiguration() && !data_.GetJournal()) return false;
  copy = data_;
  return true;
}

void VyrTopOperator::SetSoftwareConfiguration(VyrSoftwareConfiguration* configuration) {
  data_.SetSoftwareConfiguration(configuration);
}

// ---- Run and result

int VyrTopOperator::Run() {
  const VyrKroRunScope scope;
  VyrInputKeeper::Objects former;  // the operator may still name them
  // Inputs that are gone or foreign make the whole list void. Clearing it also resets the declared
  // flag, so that DeclareInputs asks for the present inputs instead of returning at once.
  if (HasStrangeInputs(GetRecord(), GetFactory())) {
    // The host may have set others for those that have gone since an earlier run.
    for (const VyrOperatorRecord::Input& input : GetRecord().inputs) former.emplace_back(input.object);
    CleanDefinedInputAndOutputForMultiRun();
  }
  // Results that could not be noted where memory ends would stay.
  constexpr int kFewResults = 3;
  untaken_.reserve(untaken_.size() + kFewResults);
  const VyrHostedRun hosted(GetRecord().interrupt);
  int answer = 0;
  try {
    answer = VyrKroOperator::Run();
  } catch (const VyrError& error) {
    RemoveLooseDomains(GetFactory());
    // When the host has stopped the run, the stop is raised in place of the error. Otherwise the
    // call after this one returns and the original error goes on.
    if (hosted.IsStopped()) VyrRemoveLocated(error);
    hosted.ThrowIfStopped();
    throw;
  } catch (...) {
    RemoveLooseDomains(GetFactory());
    throw;
  }
  // Noted before a stop is raised, so that bodies made by a stopped run are on the list, too, and
  // do not stay in the factory after the operator.
  NoteResults();
  hosted.ThrowIfStopped();
  return answer;
}

int VyrTopOperator::RunOperator() {
  // Asking for the kind makes an extension where there is none, even for a subclass that does the
  // work itself; mixed inputs take the polyhedral way.
  const VyrTopInputDefinitionType kind = RequireExtensible()->GetInputsDefinitionType();
  return kind == VyrTopInputPolyhedral || kind == VyrTopInputMixed ? RunPolyOperator() : RunExactOperator();
}

int VyrTopOperator::RunExactOperator() {
  return RequireExtensible()->RunOperator();
}
int VyrTopOperator::RunPolyOperator() {
  return RequireExtensible()->RunPolyOperator();
}

VyrBody* VyrTopOperator::GetStoredResult() const {
  const VyrExtTopOperator* const extension = GetExtensible();
  return extension ? extension->GetStoredResult() : result_;
}

// Bodies older than the run are inputs or were taken, unless they are noted as untaken already. A few take no memory
// here.
void VyrTopOperator::NoteResults() {
  VyrListPtrVyrBody results;
  AppendStoredResults(results);
  // Compared by tag and factory, not by pointer: the list holds tags because a noted body may no
  // longer exist.
  const auto isStored = [&](unsigned int tag) {
    return std::ranges::any_of(results, [&](const VyrBody* result) {
      return result && result->GetFactory() == GetFactory() && result->GetTag() == tag;
    });
  };
  // Bodies of an earlier run that nobody took and that are no longer stored leave the factory
  // here. Those still stored remain noted.
  std::erase_if(untaken_, [&](unsigned int tag) {
    const bool isGone = !isStored(tag);
    if (isGone) RemoveByTag(GetFactory(), tag);
    return isGone;
  });
  for (const VyrBody* const result : results) {
    if (!result || result->GetFactory() != GetFactory() || !GetFactory()) continue;
    const unsigned int tag = result->GetTag();
    // If the run began at tag 500, a stored body with tag 480 is not noted, and one with tag 510
    // is noted once, however often the results name it.
    const bool isNew = tag >= GetFactory()->GetRegistry().GetFirstTagOfRun();
    if (isNew && !std::ranges::count(untaken_, tag)) untaken_.push_back(tag);
  }
}

void VyrTopOperator::NoteMade(const VyrBody* result) {
  // The tag is not compared with the start of the run, so a body made earlier counts as untaken as
  // well. NoteResults keeps it while it is stored.
  if (result) untaken_.push_back(result->GetTag());
}

void VyrTopOperator::NoteTaken(const VyrBody* result) const {
  if (result && !untaken_.empty()) std::erase(untaken_, result->GetTag());
}

VyrBody* VyrTopOperator::HandOver(VyrBody* body) {
  // Noted before the test below, so that the tag of a deleted body also leaves the list. Such a
  // body is answered as null, and modes other than VyrBodyFreezeOn leave a living one open.
  NoteTaken(body);
  if (!body || body->IsDeleted()) return nullptr;
  if (GetFreezeMode() == VyrBodyFreezeOn) body->Freeze(this);
  return body;
}

VyrBody* VyrTopOperator::GetResult() {
  VyrExtTopOperator* const extension = GetExtensible();
  return extension ? extension->GetResult() : HandOver(result_);
}

VyrBody* VyrTopOperator::GetResult(VyrKroJournalList* journal) {
  // With an extension the whole handover is its task, journal included. Otherwise the journal is
  // given first, then the body.
  if (VyrExtTopOperator* const extension = GetExtensible()) return extension->GetResult(journal);
  GiveJournal(GetJournal(), journal);
  return GetResult();
}

void VyrTopOperator::GiveJournal(VyrKroJournalList* own, VyrKroJournalList* into) {
  if (!own || !into || own == into || into->Contains(own)) return;
  // An entry with this journal means that somebody has it already. The loop still goes on, since a
  // later entry may hold the very copy that this taker has. Say A asks first and gets the journal
  // itself; B gets a copy; B asking again finds that copy and gets nothing more; C gets a second
  // copy.
  bool isTaken = false;
  for (const GivenJournal& given : givenJournals_) {
    if (given.own != own) continue;
    if (given.copy && into->Contains(given.copy.get())) return;
    isTaken = true;
  }
  // The operator's journal may stand on the stack, so no reference on it is kept.
  const auto copy = isTaken ? VyrRef<VyrKroJournalList>::Adopt(own->Duplicate()) : nullptr;
  into->InsertJournal(copy ? copy.get() : own);
  givenJournals_.push_back({own, copy});
}

void VyrTopOperator::SetResult(VyrBody* body) {
  VyrExtTopOperator* const extension = GetExtensible();
  // The cast gives both branches the type void, which the conditional operator needs here.
  extension ? extension->SetResult(body) : void(result_ = body);
}

unsigned char VyrTopOperator::GivesValidJournalAsResult(VyrKroJournalList** journal) const {
  if (journal) *journal = GetJournal();
  return GetJournal() != nullptr;
}

unsigned char VyrTopOperator::HasConsistentResult(int& count, VyrError**& errors) const {
  // The base examines nothing: it reports no errors whatever the result is. A subclass with
  // something to check overrides this.
  count = 0;
  errors = nullptr;
  return 1;
}

int VyrTopOperator::CleanNewerUnused(VyrBody* marker) {
  VyrGeoFactory* const factory = marker ? marker->GetFactory() : nullptr;
  if (!factory) return 0;
  VyrObjectRegistry& registry = factory->GetRegistry();
  // The later of two limits counts. With a marker of tag 700 and a run begun at 650, the first tag
  // is 701; with a marker of tag 600 it is 650, so that objects from before the run stay.
  const unsigned int first = std::max(marker->GetTag() + 1, registry.GetFirstTagOfRun());
  // Asked anew before each removal, not just once, because every removal can change what is still
  // used.
  const auto goes = [&](const VyrGeometry* object) {
    if (object->GetTag() < first || object->IsDeleted() || object->IsUsed() || object->IsReferenced()) return false;
    return object->IsATypeOf(kCell) || object->IsATypeOf(kPoint) || object->IsATypeOf(kCurve) ||
           object->IsATypeOf(kSurface) || object->IsATypeOf(kDomain);
  };
  std::vector<VyrGeometry*> candidates;
  for (VyrGeometry* object = registry.FindAfter(first - 1); object; object = registry.FindAfter(object->GetTag())) {
    // An unused domain is no candidate by itself. It can become one below, when an object that
    // rested on it has been removed.
    if (goes(object) && !object->IsATypeOf(kDomain)) candidates.push_back(object);
  }
  // What an object has rested on becomes a candidate in its turn, domains too. Older objects stay, used or not.
  VyrListPtrVyrGeometry gone;
  // Counted by index because the list grows within the loop, which may move its storage. A part
  // shared by several objects can enter it twice; the test at the top passes over the one already
  // removed.
  for (std::size_t i = 0; i < candidates.size(); ++i) {
    if (!goes(candidates[i])) continue;
    // Removed before its parts are tested, as they would otherwise still count as used by it. The
    // object is read once more afterwards for its children.
    registry.Remove(candidates[i], 0, &gone);
    VyrListPtrVyrGeometry parts;
    candidates[i]->GetChildren(parts);
    for (VyrGeometry* const part : parts) {
      if (goes(part)) {
        candidates.push_back(part);
      } else if (part->GetTag() >= first && !part->IsUsed() && !part->IsDeleted()) {
        // A journal speaks of it: it goes when the run ends.
        registry.GiveUp(part);
      }
    }
  }
  return gone.Size();
}

// ---- Declared inputs

void VyrTopOperator::AddInputBody(VyrBody* body, int type) {
  GetRecord().AddInput(body, type);
}
void VyrTopOperator::AddInputObject(VyrGeometry* object, int type) {
  GetRecord().AddInput(object, type);
}

void VyrTopOperator::AddInputObjects(const VyrListPtrVyrGeometry& objects, int type) {
  for (VyrGeometry* object : objects) AddInputObject(object, type);
}

void VyrTopOperator::RequireDefinitionOfInputAndOutputObjects() {
  if (VyrExtTopOperator* const extension = GetExtensible()) extension->RequireDefinitionOfInputAndOutputObjects();
}

void VyrTopOperator::DeclareInputs() {
  if (GetRecord().inputsAreDeclared) return;
  // Set before the inputs are asked for, so that a call from within the declaration returns at
  // once instead of listing them again.
  GetRecord().inputsAreDeclared = true;
  RequireDefinitionOfInputAndOutputObjects();
  // Checked after the declaration, when the list is complete. A later Run finds the same strange
  // inputs, clears the list and declares afresh.
  if (HasStrangeInputs(GetRecord(), GetFactory())) {
    throw VyrWithReason(VyrTopOpIntError("TopOpIntInvalidInput"),
                        "an input was removed, or belongs to another factory");
  }
}

void VyrTopOperator::CleanDefinedInputAndOutputForMultiRun() {
  GetRecord().ClearInputs();
  GetRecord().inputsAreDeclared = false;
}

void VyrTopOperator::GetInputBodies(VyrListPtrVyrBody& bodies) const {
  for (const VyrOperatorRecord::Input& input : GetRecord().inputs) {
    // Nulls and objects other than bodies are left out, so a position in this list need not be the
    // position among the declared inputs.
    if (input.object && input.object->IsATypeOf(VyrBody::kTypeId)) bodies.Append(static_cast<VyrBody*>(input.object));
  }
}

void VyrTopOperator::ReadInputBodies(VyrListPtrVyrBody& first, VyrListPtrVyrBody& second) {
  VyrReadInputBodies(GetRecord(), first, second);
}

void VyrTopOperator::GetInputObjectsForJournal(unsigned char& status, VyrListPtrVyrIKroObject& objects,
                                               VyrTopCheckJournalType type, unsigned int) {
  // Makes the question possible before a run, too. The kind must match exactly: asking for 33 does
  // not bring inputs of kind 32 or 34.
  DeclareInputs();
  for (const VyrOperatorRecord::Input& input : GetRecord().inputs) {
    if (input.object && input.type == type) objects.Append(input.object);
  }
  status = 1;
}

// ---- Failsafe mode and delegates

void VyrTopOperator::AppendFailsafeDiagnosis(VyrKroDiagnosis* diagnosis) {
  if (diagnosis) GetRecord().failsafeDiagnoses.emplace_back(diagnosis);
}

void VyrTopOperator::GetFailsafeDiagnosis(VyrListPtrVyrKroDiagnosis& diagnoses) {
  for (const VyrRef<VyrKroDiagnosis>& diagnosis : GetRecord().failsafeDiagnoses) {
    // The extra reference is the reader's to release; the record keeps its own, so a second call
    // gives the same diagnoses again.
    diagnosis->AddRef();
    diagnoses.Append(diagnosis.get());
  }
}

int VyrTopOperator::TransferGenericSettingsToDelegateBeforeRun(VyrTopOperator* delegate) {
  if (VyrIsMissing({delegate})) return 1;
  const VyrOperatorRecord& own = GetRecord();
  VyrOperatorRecord& its = delegate->GetRecord();
  // The delegate works under the same modes and shares the interrupt and the progress bar.
  // Configuration and journal are not passed on here.
  its.freezeMode = own.freezeMode;
  its.warningMode = own.warningMode;
  its.failsafe = own.failsafe;
  its.interrupt = own.interrupt;
  its.progressBar = own.progressBar;
  return 0;
}

int VyrTopOperator::TransferResultDataFromDelegateAfterRun(VyrTopOperator* delegate, VyrKroJournalList*& journal) {
  if (VyrIsMissing({delegate})) return 1;
  const std::size_t nbUntaken = delegate->untaken_.size();
  VyrBody* result = delegate->GetResult();
  // A shorter list shows that the body was one the delegate had made and not yet given away. The
  // duty to remove it if nobody takes it then passes to this operator. Any other body, such as an
  // input, is passed on without being noted, so this operator will not remove it.
  if (delegate->untaken_.size() < nbUntaken) {
    // A body without domains leaves the factory at once and null is stored as the result, which
    // NoteMade ignores.
    if (result->GetNbDomains() == 0) GetFactory()->Remove(std::exchange(result, nullptr));  // nothing has come out
    NoteMade(result);
  }
  RequireExtensible()->TakeResult(result, journal);
  VyrOperatorRecord& own = GetRecord();
  VyrOperatorRecord& its = delegate->GetRecord();
  // Warnings and diagnoses move rather than being copied: the delegate's lists are emptied below,
  // so that a second transfer does not add them twice.
  own.warnings.insert(own.warnings.end(), its.warnings.begin(), its.warnings.end());
  own.failsafeDiagnoses.insert(own.failsafeDiagnoses.end(), its.failsafeDiagnoses.begin(), its.failsafeDiagnoses.end());
  its.warnings.clear();
  its.failsafeDiagnoses.clear();
  return 0;
}

// ---- For the adapters

VyrContextForFastRun* VyrTopOperator::GetContextForFastRun(unsigned char create) {
  VyrExtTopOperator* const extension = GetExtensible();
  // The flag makes a context, not an extension: without an extension the answer is null even when
  // creation is asked for.
  if (!extension) return nullptr;
  return create ? extension->GetOrCreateContextForFastRun() : extension->GetContextForFastRun();
}

void VyrTopOperator::SetJournalComplet(VyrKroJournalList* journal) {
  completeJournal_ = journal;
}

int VyrTopOperator::BasicCheckJournal(int, VyrKroOutput* out) {
  // The check may be asked for before the inputs are listed, and it needs them to know which
  // bodies the journal must speak of.
  DeclareInputs();
  VyrTopCheckJournal check(this, GetFactory(), &data_, GetStoredResult());
  for (const VyrOperatorRecord::Input& input : GetRecord().inputs) {
    if (input.object && input.object->IsATypeOf(VyrBody::kTypeId)) {
      check.AddInputBody(static_cast<VyrBody*>(input.object), input.type);
    }
  }
  VyrListPtrVyrCell unexplained, faults;
  if (check.Check(&unexplained) == 0) return 0;
  // What begins inside a face, as a geodesic does, comes from no cell: then the journal says that it was made of
  // nothing. Of a volume the faces are asked, too.
  for (VyrCell* const cell : unexplained) {
    VyrListPtrVyrGeometry origins;
    GetJournal()->FindFirsts(cell, origins);
    // An edge, of dimension 1, for which the journal finds an origin although the check left it
    // unexplained is a fault. The same edge without origins is none, and neither is a volume, of
    // dimension 3.
    if (cell->GetDimension() < 3 && origins.Size()) faults.Append(cell);
  }
  const std::string* const id = GetOperatorId();
  if (out) VyrTopCheckJournal::Write(faults, id ? *id : "", *out);
  // Counts the faults and not the unexplained cells: if none of those passes the test above, the
  // journal is sound although Check did not answer 0.
  return faults.Size() > 0;
}

namespace {
// Being marked as not returning, it lets a caller with a result type end without a return
// statement.
[[noreturn]] void RefuseCellNames() {
  throw VyrTopOpIntError("TopOpIntCellNamesNotSupported");
}
}  // namespace

// Refuses in any case, before the arguments are touched.
void VyrTopOperator::CreateManifolds(const VyrListPtrVyrBody&, VyrBody*, VyrKroJournalList*, VyrKroJournalList*) {
  RefuseCellNames();
}

long VyrTopOperator::AppendDeclarativeManifoldAgent(VyrDeclarativeManifoldAgent*&) {
  RefuseCellNames();
}
