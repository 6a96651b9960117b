#include "VyrSubdContextForFastRunExt.h"

#include "VyrBody.h"
#include "VyrKroAttribute.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrKroStream.h"

namespace {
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

void VyrSubdContextForFastRunExt::TransferFastRunAttribute(VyrBody* result) {
  if (!result) return;
  if (VyrKroAttribute* const former = result->GetAttribute(FastRunAttribute::id)) result->RemoveAttribute(former);
  auto* const attribute = new FastRunAttribute;
  result->PutAttribute(attribute);
  FillFastRunBuffer(attribute->GetBuffer());
}

VyrKroStream* VyrSubdContextForFastRunExt::GetFastRunBuffer(const VyrBody* result) {
  auto* const attribute = result ? static_cast<FastRunAttribute*>(result->GetAttribute(FastRunAttribute::id)) : nullptr;
  if (!attribute) return nullptr;
  attribute->GetBuffer().Rewind();
  return &attribute->GetBuffer();
}
