/*
 * Passes the creations of a sweep on to a journal list made at construction; without top data
 * there is no list and the calls report nothing.
 */
#include "VyrSweepJournal.h"

#include "VyrCell.h"
#include "VyrKroJournalInfo.h"
#include "VyrTopData.h"

VyrSweepJournal::VyrSweepJournal(const VyrTopData* data) {
  if (!data) return;
  auto* const report = new VyrKroJournalList(data->GetSoftwareConfiguration(), data->GetJournal());
  // Without a journal nobody else holds the new list, so the reference adopts it.
  report_ = data->GetJournal() ? VyrRef<VyrKroJournalList>(report) : VyrRef<VyrKroJournalList>::Adopt(report);
}

void VyrSweepJournal::AddItem(VyrCell* center, VyrCell* profile, VyrCell* created) {
  VyrListPtrVyrGeometry parents{center};
  if (profile) parents.Append(profile);
  if (report_) report_->ReportCreation(parents, created);
}

void VyrSweepJournal::AddCreation(VyrGeometry* from, VyrGeometry* created) {
  if (report_) report_->ReportCreation({from}, created);
}

void VyrSweepJournal::AddCenterEdge(int number, VyrCell* created) {
  if (report_) report_->ReportCreation({}, created, new VyrKroJournalInfo(number));
}
