/*
 * Holds what an operator knows of an earlier run and decides whether a new run may start from it.
 * SetRuns stores the lists and drops everything derived from the former ones; the journal faces
 * are then sorted on the first query, while the comparison has to be asked for with
 * ComputeMultiPAD before IsTurned is used. Options travel with the result:
 * TransferFastRunAttribute writes them into a buffer on the body, and CheckOldRun reads them back
 * from the first old result in the same order.
 */
#include "VyrContextForFastRunExt.h"

#include "VyrBody.h"
#include "VyrFace.h"
#include "VyrKroAttribute.h"
#include "VyrKroStream.h"
#include "VyrPAD.h"
#include "VyrTopOperator.h"
#include "VyrVisitComposed.h"

void VyrContextForFastRun::SetFastRunStatusImpossible(const char* text) {
  // A front without an extension takes the call without effect.
  if (VyrContextForFastRunExt* const extension = GetExtensible()) extension->SetFastRunStatusImpossible(text);
}

namespace {

// Carries the stream of options on a result body. CheckOldRun casts what it finds under this id
// without a test, so nothing else may be stored under it.
class FastRunAttribute : public VyrKroAttribute {
public:
  static inline const VyrKroAttrId id;
  const VyrKroAttrId& GetAttrId() const override { return id; }
  VyrKroStream& GetBuffer() { return buffer_; }

private:
  VyrKroStream buffer_;
};

}  // namespace

struct VyrContextForFastRunExt::JournalFaces {
  VyrFaceHashTable origins, modified, created;
};

// Constructor and destructor stand behind JournalFaces because the unique pointer to it needs the
// complete type to delete it.
VyrContextForFastRunExt::VyrContextForFastRunExt() = default;
VyrContextForFastRunExt::~VyrContextForFastRunExt() = default;

void VyrContextForFastRunExt::SetRuns(const VyrListPtrVyrBody& oldInputs, const VyrListPtrVyrBody& newInputs,
                                      const VyrListPtrVyrBody& oldResults, const VyrListPtrVyrKroJournal& oldJournals) {
  hasRuns_ = true;
  oldInputs_ = oldInputs;
  newInputs_ = newInputs;
  oldResults_ = oldResults;
  // The lists hold plain pointers; these references keep the bodies of all three alive until the
  // next call or the end of the context.
  held_.clear();
  for (const VyrListPtrVyrBody* bodies : {&oldInputs, &newInputs, &oldResults}) {
    held_.insert(held_.end(), bodies->begin(), bodies->end());
  }
  oldJournals_.clear();
  // A null journal still gets an entry, so that the positions of journals go on matching those
  // given.
  for (VyrKroJournal* journal : oldJournals) oldJournals_.emplace_back(journal ? journal->GetJournalList() : nullptr);
  // Both were derived from the former runs. Pointers that callers got from them end here.
  comparison_.reset();
  journalFaces_.reset();
}

VyrListPtrVyrBody* VyrContextForFastRunExt::GetOldInputList() {
  return hasRuns_ ? &oldInputs_ : nullptr;
}
VyrListPtrVyrBody* VyrContextForFastRunExt::GetNewInputList() {
  return hasRuns_ ? &newInputs_ : nullptr;
}
VyrBody* VyrContextForFastRunExt::GetOldResult(int index) const {
  return oldResults_[index];
}

VyrKroJournalList* VyrContextForFastRunExt::GetOldJournal(int index) const {
  // Positions count from 1: with two journals 1 and 2 are valid, while 0 and 3 give null.
  const bool isThere = index >= 1 && index <= static_cast<int>(oldJournals_.size());
  return isThere ? oldJournals_[index - 1].get() : nullptr;
}

VyrContextForFastRunExt::JournalFaces* VyrContextForFastRunExt::GetJournalFaces() {
  // Sorted once and then given out again. Without a first journal there is nothing to sort and the
  // answer is null, which the three queries pass on.
  if (journalFaces_ || !GetOldJournal(1)) return journalFaces_.get();
  journalFaces_ = std::make_unique<JournalFaces>();
  const auto add = [](const VyrListPtrVyrGeometry& objects, VyrFaceHashTable& faces) {
    for (VyrGeometry* object : objects) {
      if (object && object->IsATypeOf(VyrFace::kTypeId)) faces.Insert(static_cast<VyrFace*>(object));
    }
  };
  for (const VyrRef<VyrKroJournalList>& journal : oldJournals_) {
    VyrVisitComposed(journal.get(), [&](int type, const auto& firsts, const auto& lasts) {
      // Origins are gathered from every kind of report, also from those that keep a face. A
      // creation from f1 and f2 that gives f3 puts f1 and f2 among the origins and f3 among the
      // created; the last objects of a keeping report go nowhere.
      add(firsts, journalFaces_->origins);
      if (type == VyrKroJournal::Creation) {
        add(lasts, journalFaces_->created);
      } else if (type != VyrKroJournal::Keeping) {
        add(lasts, journalFaces_->modified);
      }
    });
  }
  return journalFaces_.get();
}

VyrFaceHashTable* VyrContextForFastRunExt::GetOrigineFacesFromJournal() {
  JournalFaces* const faces = GetJournalFaces();
  return faces ? &faces->origins : nullptr;
}

VyrFaceHashTable* VyrContextForFastRunExt::GetModifiedFacesFromJournal() {
  JournalFaces* const faces = GetJournalFaces();
  return faces ? &faces->modified : nullptr;
}

VyrFaceHashTable* VyrContextForFastRunExt::GetCreatedFacesFromJournal() {
  JournalFaces* const faces = GetJournalFaces();
  return faces ? &faces->created : nullptr;
}

VyrSoftwareConfiguration* VyrContextForFastRunExt::GetSoftwareConfiguration() const {
  return operator_ ? operator_->GetSoftwareConfiguration() : nullptr;
}

void VyrContextForFastRunExt::SetFastRunStatusImpossible(const char* text) {
  status_ = VyrFastRunImpossible;
  // A null or empty text sets the status but leaves the reason open, so a later call can still
  // give it.
  if (reason_.empty() && text) reason_ = text;
}

void VyrContextForFastRunExt::ComputeMultiPAD(int, bool) {
  // Both arguments are ignored. A new comparison replaces the former one, and pointers into that
  // one end.
  comparison_ = std::make_unique<VyrMultiPAD>(oldInputs_, newInputs_);
}

bool VyrContextForFastRunExt::IsTurned(int input) const {
  // Needs a comparison made by ComputeMultiPAD, and a position that it has.
  const VyrPAD& change = *GetMultiPAD()->Get(input);
  const VyrListPtrVyrCell& faces = change.GetElements(VyrPAD::kPersistent, VyrPAD::kFaces);
  return std::any_of(faces.begin(), faces.end(), [&](const VyrCell* face) {
    // Both senses start at 1 and are then read from the two bodies. One persistent face with 1
    // before and -1 now is enough for a turned input.
    short was = 1, is = 1;
    change.GetBody(1)->Owns(face, &was);
    change.GetBody(2)->Owns(face, &is);
    return was != is;
  });
}

void VyrContextForFastRunExt::SetFastJournal(VyrKroJournalList* journal) {
  // Takes over the caller's reference instead of adding one; the journal set before is released.
  fastJournal_ = VyrRef<VyrKroJournalList>::Adopt(journal);
}

// ---- Options

void VyrContextForFastRunExt::TransferFastRunAttribute(VyrBody* result) {
  if (!result) return;
  // A former attribute goes first, so that the result tells the options of the latest run alone.
  if (VyrKroAttribute* const former = result->GetAttribute(FastRunAttribute::id)) result->RemoveAttribute(former);
  auto* const attribute = new FastRunAttribute;
  result->PutAttribute(attribute);
  // The level has to come first: CheckOldRun reads it before it hands the rest to HasOptionsOf.
  attribute->GetBuffer().WriteShort(GetKroLevel(GetSoftwareConfiguration(), ""));
  FillFastRunBuffer(attribute->GetBuffer());
}

bool VyrContextForFastRunExt::CheckOldRun() {
  const VyrBody* const result = GetOldResult(1);
  if (auto* const attribute = result ? result->GetAttribute(FastRunAttribute::id) : nullptr) {
    VyrKroStream& buffer = static_cast<FastRunAttribute*>(attribute)->GetBuffer();
    // The buffer stays on the result and may have been read before, so each check starts from its
    // beginning.
    buffer.Rewind();
    short level = 0;
    buffer.ReadShort(level);
    // The options are read only when the levels agree, with the buffer standing right behind the
    // level.
    if (level == GetKroLevel(GetSoftwareConfiguration(), "") && HasOptionsOf(buffer)) return true;
  }
  SetFastRunStatusImpossible("The old run is unknown or had other options.");
  return false;
}
