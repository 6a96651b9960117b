/*
 * Puts input faces back into a result where an operation left faces that equal them: the same
 * surface object on the same side, with the same cells in the border. The static routine does so
 * right after an operation: it finds the pairs through the journal, substitutes them in the result
 * or in a duplicate of it, and rewrites the journal to match. The operator compares two bodies
 * instead and pairs faces that go back to one origin. Its run fills shared_, which the
 * substitution uses and the later check reads for its report, so the check has to follow the run.
 */
#include "VyrSmartifyBody.h"

#include "VyrAllDomainsOf.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrBodyOwner.h"
#include "VyrCellsOf.h"
#include "VyrCheckDiagnosis.h"
#include "VyrCheckerBody.h"
#include "VyrFace.h"
#include "VyrFaceOrder.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrLoop.h"
#include "VyrShell.h"
#include "VyrSubstitution.h"
#include "VyrTopJournalTools.h"

namespace {

// A face of the result that is an input face all the same, with the item that calls it a new one.
struct Unchanged {
  VyrFace *input, *copy;
  VyrKroJournalItem* item;
};

// Cells are compared by pointer and in their order, so a loop that begins at another edge counts
// as different. The number of domains is compared first, which lets the walk over the loops of a
// take the loop of the same number from b.
bool HaveSameBorder(const VyrFace* a, const VyrFace* b) {
  if (a->GetNbDomains() != b->GetNbDomains()) return false;
  for (int i = 1; const VyrLoop* const loop = a->GetDomain(i); ++i) {
    const VyrLoop* const other = b->GetDomain(i);
    if (loop->GetNbCells() != other->GetNbCells()) return false;
    for (int k = 1; k <= loop->GetNbCells(); ++k) {
      short sides[2] = {0, 0};
      if (loop->GetCell(k, &sides[0]) != other->GetCell(k, &sides[1]) || sides[0] != sides[1]) return false;
    }
  }
  return true;
}

// The side has to agree along with the surface: a face that looks the other way could not take the
// place of this one without a turn.
bool AreSame(const VyrFace* a, const VyrFace* b) {
  short sides[2] = {0, 0};
  return a->GetSurface(&sides[0]) == b->GetSurface(&sides[1]) && sides[0] == sides[1] && HaveSameBorder(a, b);
}

// Gathers the pairs and leaves the journal as it is; the caller edits it afterwards. A pair needs
// exactly one report about the copy, with one first object, which is a face of an input, and one
// last object. A face split in two therefore drops out, as does one merged from two.
std::vector<Unchanged> FindUnchanged(const VyrBody* result, VyrKroJournalList& journal,
                                     const VyrListPtrVyrBody& inputs) {
  const auto isGiven = [&](const VyrGeometry* object) {
    const auto* const face = VyrAs<VyrFace>(object);
    return face &&
           std::any_of(inputs.begin(), inputs.end(), [&](const VyrBody* input) { return input && face->IsIn(input); });
  };
  // A journal names few faces of a large result.
  std::unordered_set<const VyrGeometry*> named;
  VyrListPtr<VyrKroJournal> entries;
  VyrTopJournalTools::GetAllItemsWithoutTass(&journal, entries);
  for (VyrKroJournal* const entry : entries) named.insert(entry->GetItem()->GetConstructedObject());
  std::vector<Unchanged> found;
  const auto look = [&](VyrFace* copy) {
    VyrListPtrVyrKroJournal reports;
    if (journal.SearchReportsAbout(copy, reports) != 1 || isGiven(copy)) return;
    auto* const item = static_cast<VyrKroJournalItem*>(reports[1]);
    VyrListPtrVyrGeometry firsts, lasts;
    item->GetFirstObjs(firsts);
    item->GetLastObjs(lasts);
    if (firsts.Size() != 1 || lasts.Size() != 1 || !isGiven(firsts[1])) return;
    auto* const input = static_cast<VyrFace*>(firsts[1]);
    // An input face that the result already holds is passed over, since the substitution would
    // bring it in a second time.
    if (!input->IsIn(result) && AreSame(input, copy)) found.push_back({input, copy, item});
  };
  for (const VyrShell* const shell : VyrAllDomainsOf<VyrShell>(result)) {
    for (const VyrUse& use : shell->GetUses()) {
      // The erase yields 1 at the first use and 0 after that, so a face used by two shells is
      // looked at once and cannot give two pairs.
      if (named.erase(use.held)) look(static_cast<VyrFace*>(use.held));
    }
  }
  return found;
}

}  // namespace

// Nothing is touched when an argument is missing or no pair is found. As result is a reference,
// the caller's pointer moves to the duplicate where one is made.
void VyrSmartifyBody::SmartifyAfterOperationAndUpdateJournal(VyrGeoFactory* factory, VyrSoftwareConfiguration*,
                                                             VyrBody*& result, VyrKroJournalList* journal,
                                                             const VyrListPtrVyrBody& inputs, void*, bool, void*,
                                                             void*) {
  if (VyrIsMissing({factory, result, journal})) return;
  const std::vector<Unchanged> unchanged = FindUnchanged(result, *journal, inputs);
  if (unchanged.empty()) return;
  VyrBody* const old = result;
  // A frozen body is not edited; its duplicate is. The pairs were found in the old body and still
  // serve, as the substitution looks for the same face pointers.
  if (old->IsFrozen()) result = VyrFaceOrder::DuplicateAllShells(old);
  VyrSubstitution substitution(result);
  for (const Unchanged& face : unchanged) {
    substitution.ReplaceFace(face.copy, {face.input});
    // Holds the item beyond its removal from the list, to the end of this pass.
    const VyrRef<VyrKroJournalItem> item = VyrRef<VyrKroJournalItem>::Adopt(face.item);
    journal->RemoveReport(face.item);
    journal->ReportKeeping(face.input);
  }
  // Without a duplicate the body was edited in place and was not frozen before, so it stays
  // unfrozen. A duplicate is frozen like the body it replaces, which then leaves the factory.
  if (old == result) return;
  result->Freeze();
  factory->Remove(old);
}

// ---- By the journals of two bodies

VyrSmartifyBody::VyrSmartifyBody(VyrGeoFactory* factory, VyrTopData* data, VyrBody* result, VyrBody* model,
                                 VyrKroJournalList* resultJournal, VyrKroJournalList* modelJournal)
    : VyrTopOperator(factory, data),
      old_(result),
      model_(model),
      oldJournal_(resultJournal),
      modelJournal_(modelJournal) {}

void VyrSmartifyBody::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(old_, VyrTopCheckJournalInputBody);
  AddInputBody(model_, VyrTopCheckJournalInputBody);
  VyrTopOperator::RequireDefinitionOfInputAndOutputObjects();
}

int VyrSmartifyBody::RunOperator() {
  FindShared();
  // The owner keeps the duplicate until the substitution is through, so an exception on the way
  // does not leave it behind. old_ itself stays unchanged.
  VyrBodyOwner result(VyrFaceOrder::DuplicateAllShells(old_));
  VyrSubstitution(result.get(), GetJournal()).ReplaceFaces(shared_);
  SetResult(result.release());
  return 0;
}

void VyrSmartifyBody::FindShared() {
  // Without a journal a face is its own origin. With one it needs exactly one first object; none
  // or several give null.
  const auto findOrigin = [](VyrFace* face, const VyrKroJournalList* journal) -> const VyrGeometry* {
    VyrListPtrVyrGeometry origins;
    if (!journal) return face;
    journal->FindFirsts(face, origins);
    return origins.Size() == 1 ? origins[1] : nullptr;
  };
  std::unordered_map<const VyrGeometry*, VyrListPtrVyrFace> candidates;
  for (VyrFace* const face : VyrCellsOf<VyrFace>(model_)) candidates[findOrigin(face, modelJournal_)].Append(face);
  // Faces without a single origin all gather under null. They have nothing in common, so they must
  // not be matched with each other.
  candidates.erase(nullptr);
  shared_.clear();
  for (VyrFace* const face : VyrCellsOf<VyrFace>(old_)) {
    const auto found = candidates.find(findOrigin(face, oldJournal_));
    // A face that is itself among the candidates is shared by both bodies already.
    if (found == candidates.end() || found->second.Locate(face)) continue;
    for (VyrFace* const candidate : found->second) {
      // One origin may have several faces in the model, such as the two parts of a split face. The
      // border tells which one fits, and the first that does is taken.
      if (!AreSame(face, candidate)) continue;
      shared_.push_back({face, {candidate}});
      break;
    }
  }
}

unsigned char VyrSmartifyBody::CheckAfterRun(VyrListValVyrUnicodeString& faults, VyrListValVyrUnicodeString& shared) {
  VyrBody* const result = GetStoredResult();
  if (!result) return 0;
  VyrCheckerBody checker(GetFactory(), GetTopData(), result, nullptr);
  checker.SetDiagnosisMode(1);
  checker.SetExhaustiveCheck(1);
  checker.Run();
  for (int i = 0; i < checker.GetNbDiagnoses(); ++i) faults.Append(checker.GetDiagnosis(i)->GetFault());
  // Each entry holds one replacement, at place 1. For a face with tag 7 replaced by one with tag
  // 12 the text reads "face 12 stands for face 7".
  for (const auto& [old, now] : shared_) {
    shared.Append("face " + std::to_string(now[1]->GetTag()) + " stands for face " + std::to_string(old->GetTag()));
  }
  return checker.GetLogicalResult();
}

VyrSmartifyBody* VyrCreateSmartifyBodyUsingJournals(VyrGeoFactory* factory, VyrTopData* data, VyrBody* result,
                                                    VyrBody* model, VyrKroJournalList* resultJournal,
                                                    VyrKroJournalList* modelJournal) {
  // The journals may be null, as the search for origins copes with that; the other pointers tested
  // here may not.
  if (VyrIsMissing({factory, result, model})) return nullptr;
  return new VyrSmartifyBody(factory, data, result, model, resultJournal, modelJournal);
}
