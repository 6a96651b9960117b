#pragma once
#include <memory>

#include "VyrKroJournal.h"
#include "VyrRef.h"
#include "VyrSoftwareConfiguration.h"

class VyrJournalIndex;

// Ordered journal of one operation: what became of the objects that were there before, and where new ones come from.
// Searches follow all active items, those of nested journals too, as a graph: the order of writing decides nothing but
// the order of the answers. A journal is counted and never deleted by hand; one on the stack may be written, read and
// copied, but not inserted.
class VyrKroJournalList : public VyrKroJournal {
public:
  VYR_META_CLASS(VyrKroJournalList, VyrKroJournal)
  // Its maker releases it. With a parent it is inserted there at once and belongs to it alone.
  explicit VyrKroJournalList(VyrSoftwareConfiguration* configuration = nullptr, VyrKroJournalList* parent = nullptr);
  VyrKroJournalList(const VyrKroJournalList&) = delete;
  VyrKroJournalList& operator=(const VyrKroJournalList&) = delete;
  ~VyrKroJournalList() override;

  Type GetType() const override { return Nested; }
  VyrKroJournalList* GetJournalList() override { return this; }
  void SetConfiguration(VyrSoftwareConfiguration* configuration) { configuration_ = configuration; }
  VyrSoftwareConfiguration* GetConfiguration() const { return configuration_.get(); }

  // ---- Reporting. Lists are copied, either may be empty; the item takes the info.
  void Report(Type type, const VyrListPtrVyrGeometry& firsts, const VyrListPtrVyrGeometry& lasts,
              VyrKroJournalInfo* info = nullptr);
  void ReportCreation(const VyrListPtrVyrGeometry& parents, VyrGeometry* created, VyrKroJournalInfo* info = nullptr);
  // One item for the whole list, none for an empty one.
  void ReportDeletion(const VyrListPtrVyrGeometry& objects, VyrKroJournalInfo* info = nullptr);
  // The numbers of objects give the type.
  void ReportModification(const VyrListPtrVyrGeometry& firsts, const VyrListPtrVyrGeometry& lasts,
                          VyrKroJournalInfo* info = nullptr);
  void ReportKeeping(VyrGeometry* object);
  // Body to body: 40 from the cut body, 41 from another input. Says nothing about cells.
  void ReportCopy(Type type, VyrGeometry* from, VyrGeometry* to);

  // ---- Joining journals
  // Nests the journal after the present entries, with a reference of its own. Null, a journal that is already inside
  // and one that contains this one do nothing.
  void InsertJournal(VyrKroJournalList* journal);
  // The entries change journal; the other one is empty afterwards.
  void TakeEntries(VyrKroJournalList& from);
  // Appends independent copies of all active items, nested ones flattened, to `into` or to a new journal, which the
  // caller releases.
  VyrKroJournalList* Duplicate(VyrKroJournalList* into = nullptr, int unused = 1) const;

  // ---- Reading
  // Direct entries in writing order, from null to null.
  VyrKroJournal* Next(const VyrKroJournal* previous) const;
  bool HasItems() const;
  // The journal stands in this one at any depth.
  bool Contains(const VyrKroJournalList* journal) const;
  // Active items that name the object, or objects of the type, on either side, in writing order. Answers their number.
  int SearchReportsAbout(const VyrGeometry* object, VyrListPtrVyrKroJournal& reports) const;
  int SearchReportsAbout(int typeId, VyrListPtrVyrKroJournal& reports) const;
  // Last images. What nothing changes is its own image, what is deleted has none. Creations are not followed, except
  // where one from a single object to one of the same dimension is all that is said of it. Request 4 gives the last
  // images of what was created from the object.
  void FindLasts(VyrGeometry* object, VyrListPtrVyrGeometry& lasts, int request = 0) const;
  // First origins, through creations too; none for what was made from nothing. What no item made answers itself for the
  // requests 0 and 5, nothing for request 1.
  void FindFirsts(VyrGeometry* object, VyrListPtrVyrGeometry& firsts, int request = 0) const;

  // ---- Editing
  // Compacts the journal into one flat level: one step from what was there before to what is there now. What it says
  // about either stays the same; only request 4 may leave out what the object itself has become. A second call changes
  // nothing.
  void Tass();
  // Takes an item out, of a nested journal too, without freeing it: the caller releases the reference that it had
  // there.
  void RemoveReport(VyrKroJournalItem* item);
  // Takes every mention of the objects out, nested journals included.
  void ForgetObjects(const VyrListPtrVyrGeometry& objects);

  void Dump(VyrKroOutput& out, int indentation = 0) override;

private:
  friend class VyrKroJournalItem;
  friend class VyrJournalIndex;

  void Append(VyrRef<VyrKroJournal> entry);
  void TakeOut(VyrKroJournal& entry);
  void CloseGaps();
  void Clear();
  void LeaveHeir();
  // Visits this journal and all that hold it, at any depth.
  template <class Visit>
  void ForAllAround(Visit visit);
  bool EndsWith(const VyrKroJournalList* journal) const;
  const VyrJournalIndex& GetIndex() const;
  void DropIndexes();
  // Nothing has changed since the journal was compacted.
  bool IsCompact() const;
  // Appends the active items at any depth; a journal counts in its first place. True when they all stand in one
  // compact journal.
  bool CollectItems(std::vector<const VyrKroJournalItem*>& items) const;

  VyrRef<VyrSoftwareConfiguration> configuration_;
  std::vector<VyrRef<VyrKroJournal>> entries_;  // null where one was taken out
  int gaps_ = 0;
  bool isCompact_ = false;
  mutable std::unique_ptr<VyrJournalIndex> index_;
};
