#pragma once
#include <memory>

#include "VyrGeometry.h"
#include "VyrKroJournal.h"
#include "VyrKroJournalInfo.h"
#include "VyrRef.h"

// One report: what was there before, and what came of it. It holds a reference on every object that it names. Objects
// are of any kind and may be null.
class VyrKroJournalItem : public VyrKroJournal {
public:
  VYR_META_CLASS(VyrKroJournalItem, VyrKroJournal)
  Type GetType() const override { return type_; }
  VyrKroJournalItem* GetItem() override { return this; }

  // Parents of a creation, the deleted objects, the kept object. Appended in order.
  void GetFirstObjs(VyrListPtrVyrGeometry& objects) const;
  void GetOldObjects(VyrListPtrVyrGeometry& objects) const { GetFirstObjs(objects); }
  void GetConstructionObjects(VyrListPtrVyrGeometry& objects) const { GetFirstObjs(objects); }
  // None for a deletion.
  void GetLastObjs(VyrListPtrVyrGeometry& objects) const;
  void GetNewObjects(VyrListPtrVyrGeometry& objects) const { GetLastObjs(objects); }
  // First of the last objects; null for a deletion.
  VyrGeometry* GetConstructedObject() const;
  void SetFirstObjs(const VyrListPtrVyrGeometry& objects);

  void ChangeType(Type type);
  VyrKroJournalInfo* GetAssociatedInfo() const { return info_.get(); }
  // The item takes the new one and frees the old one.
  void SetAssociatedInfo(VyrKroJournalInfo* info);
  // Appends a copy with its info to another journal.
  void DuplicateItem(VyrKroJournalList* into) const;

  void Dump(VyrKroOutput& out, int indentation = 0) override;

private:
  friend class VyrKroJournalList;
  friend class VyrJournalIndex;
  using Objects = VyrFewList<VyrRef<VyrGeometry>>;

  VyrKroJournalItem(Type type, const VyrListPtrVyrGeometry& firsts, const VyrListPtrVyrGeometry& lasts,
                    VyrKroJournalInfo* info);

  Type type_;
  Objects firsts_, lasts_;
  std::unique_ptr<VyrKroJournalInfo> info_;
};
