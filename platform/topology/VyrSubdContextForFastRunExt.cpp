#include "VyrSubdContextForFastRunExt.h"

#include "VyrBody.h"
#include "VyrErrors.h"
#include "VyrKroAttribute.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrKroStream.h"
#include "VyrShell.h"

namespace {
[[noreturn]] void ThrowNoEngine() {
  throw VyrTopOpIntError("TopOpIntNoEngineForFastCuts");
}

// What a cut tells the next run about itself; carried by the result.
class FastRunAttribute : public VyrKroAttribute {
public:
  static inline const VyrKroAttrId id;
  const VyrKroAttrId& GetAttrId() const override { return id; }
  VyrKroStream& GetBuffer() { return buffer_; }

private:
  VyrKroStream buffer_;
};
}  // namespace

void VyrSubdContextForFastRunExt::ComputeMultiPAD(int, bool) {
  SetFastRunStatusImpossible("No fast run of cutting operators");
}

void VyrSubdContextForFastRunExt::CheckNoOrphanCreationInOldJournal() {
  VyrKroJournalList* const journal = GetOldJournal(1);
  if (!journal) return;
  const auto items = VyrRef<VyrKroJournalList>::Adopt(journal->Duplicate());
  for (VyrKroJournal* entry = nullptr; (entry = items->Next(entry));) {
    VyrListPtrVyrGeometry parents;
    entry->GetItem()->GetFirstObjs(parents);
    if (entry->GetType() == VyrKroJournal::Creation && parents.RemoveNulls() >= 0 && parents.Size() == 0) {
      SetFastRunStatusImpossible("Creation without origin in the old journal");
    }
  }
}

void VyrSubdContextForFastRunExt::EventuallyReorderThe2Inputs(VyrBody*& first, VyrBody*& second) {
  const VyrListPtrVyrBody* const inputs = GetNewInputList();
  if (inputs && inputs->Size() == 2 && (*inputs)[1] == second && (*inputs)[2] == first) std::swap(first, second);
}

void VyrSubdContextForFastRunExt::TransferFastRunAttribute(VyrBody* result) {
  if (!result) return;
  if (VyrKroAttribute* const former = result->GetAttribute(FastRunAttribute::id)) result->RemoveAttribute(former);
  auto* const attribute = new FastRunAttribute;
  result->PutAttribute(attribute);
  FillFastRunBuffer(attribute->GetBuffer());
}

int VyrSubdContextForFastRunExt::GetOperandOrientation(int, int) {
  ThrowNoEngine();
}
void VyrSubdContextForFastRunExt::ComputeAnIntersection(VyrShell*, VyrShell*, VyrBody*) {
  ThrowNoEngine();
}
VyrShell* VyrSubdContextForFastRunExt::DecideShellForLinking(VyrListPtrVyrShell& shells) {
  return shells[1];
}
void VyrSubdContextForFastRunExt::MarkSkinToKeepOrNot(VyrShell*, bool) {
  ThrowNoEngine();
}
int VyrSubdContextForFastRunExt::GetShellOrientation(VyrShell*, bool) {
  ThrowNoEngine();
}

// ---- For the overrides

void VyrSubdContextForFastRunExt::CreateHTOperandShells() {
  CleanHTOperandShells();
  RetrieveOperandShells(1, firstOperandShells_);
}
void VyrSubdContextForFastRunExt::CleanHTOperandShells() {
  firstOperandShells_.RemoveAll();
}
bool VyrSubdContextForFastRunExt::IsInHTFirstBodyShells(VyrShell* shell) const {
  return firstOperandShells_.Locate(shell) > 0;
}
VyrShell* VyrSubdContextForFastRunExt::DecideShellForLinking_FirstOneIsOK(VyrListPtrVyrShell& shells) {
  return shells[1];
}
bool VyrSubdContextForFastRunExt::DumpInputs(const char*, std::string&, std::string&, std::string&, std::string&,
                                             int (&)[6]) {
  return false;
}

void VyrSubdContextForFastRunExt::SetToTouchedOfOldOperandShells() {
  ThrowNoEngine();
}
void VyrSubdContextForFastRunExt::MakeFaceSubstitutionsAccordingToContext(VyrBody*) {
  ThrowNoEngine();
}
void VyrSubdContextForFastRunExt::LinkSubstitutedFreeBordersToRegeneratedCuttings() {
  ThrowNoEngine();
}
void VyrSubdContextForFastRunExt::PositionSkinsAccordingToContext() {
  ThrowNoEngine();
}
void VyrSubdContextForFastRunExt::SetToRemoveForUnpositionedSkinsClashingOutsideScar() {
  ThrowNoEngine();
}
void VyrSubdContextForFastRunExt::ComputeAnIntersection(VyrShell*, VyrShell*, VyrBody*, int) {
  ThrowNoEngine();
}
void VyrSubdContextForFastRunExt::MarkSkinToKeepOrNot_ShellWillDecide(VyrShell*, bool) {
  ThrowNoEngine();
}
