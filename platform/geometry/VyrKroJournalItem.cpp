#include "VyrKroJournalItem.h"

#include "VyrKroJournalList.h"

VyrKroJournalItem::VyrKroJournalItem(Type type, const VyrListPtrVyrGeometry& firsts, const VyrListPtrVyrGeometry& lasts,
                                     VyrKroJournalInfo* info)
    : type_(type), firsts_(firsts.begin(), firsts.end()), lasts_(lasts.begin(), lasts.end()), info_(info) {
  // What is kept stands on both sides, also when only one was given.
  if (type == Keeping && lasts_.empty()) lasts_ = firsts_;
}

void VyrKroJournalItem::GetFirstObjs(VyrListPtrVyrGeometry& objects) const {
  for (const VyrRef<VyrGeometry>& object : firsts_) objects.Append(object.get());
}

void VyrKroJournalItem::GetLastObjs(VyrListPtrVyrGeometry& objects) const {
  for (const VyrRef<VyrGeometry>& object : lasts_) objects.Append(object.get());
}

VyrGeometry* VyrKroJournalItem::GetConstructedObject() const {
  return lasts_.empty() ? nullptr : lasts_[0].get();
}

void VyrKroJournalItem::SetFirstObjs(const VyrListPtrVyrGeometry& objects) {
  firsts_ = Objects(objects.begin(), objects.end());
  for (const Place& place : places_) place.list->DropIndexes();
}

void VyrKroJournalItem::ChangeType(Type type) {
  type_ = type;
  for (const Place& place : places_) place.list->DropIndexes();
}

void VyrKroJournalItem::SetAssociatedInfo(VyrKroJournalInfo* info) {
  if (info != info_.get()) info_.reset(info);
}

void VyrKroJournalItem::DuplicateItem(VyrKroJournalList* into) const {
  if (!into) return;
  VyrListPtrVyrGeometry firsts, lasts;
  GetFirstObjs(firsts);
  GetLastObjs(lasts);
  into->Report(type_, firsts, lasts, info_ ? new VyrKroJournalInfo(*info_) : nullptr);
}
