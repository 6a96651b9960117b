#pragma once
#include "VyrForward.h"
#include "VyrKroJournalList.h"

// What a sweep reports: creations only. Without top data nothing is reported.
class VyrSweepJournal {
public:
  // The report stands in the journal of the data, when that has one.
  explicit VyrSweepJournal(const VyrTopData* data);

  VyrKroJournalList* GetReport() const { return report_.get(); }
  // Of a cell from a center cell and a profile cell, which may be null.
  void AddItem(VyrCell* center, VyrCell* profile, VyrCell* created);
  void AddCreation(VyrGeometry* from, VyrGeometry* created);
  // Of a cell of the center, from nothing; the number tells it apart from others.
  void AddCenterEdge(int number, VyrCell* created);
  void AddCenterVertex(int number, VyrCell* created) { AddCenterEdge(number, created); }

private:
  VyrRef<VyrKroJournalList> report_;
};
