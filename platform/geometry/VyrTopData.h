#pragma once
#include "VyrForward.h"
#include "VyrRef.h"
#include "VyrSoftwareConfiguration.h"

// Software configuration and journal that go to every operator; a plain value. It keeps a reference on the
// configuration. The journal is neither owned nor counted, since it may live on the stack: whoever deletes it takes it
// out here first.
class VyrTopData {
public:
  // Without a configuration the newest level holds.
  VyrTopData(VyrSoftwareConfiguration* configuration = nullptr, VyrKroJournalList* journal = nullptr)
      : configuration_(configuration ? configuration : GetNewestConfiguration()), journal_(journal) {}
  // A request to make journals stays with the original.
  VyrTopData(const VyrTopData& other) : configuration_(other.configuration_), journal_(other.journal_) {}
  VyrTopData& operator=(const VyrTopData& other) {
    configuration_ = other.configuration_;
    journal_ = other.journal_;
    return *this;
  }

  VyrSoftwareConfiguration* GetSoftwareConfiguration() const { return configuration_.get(); }
  void SetSoftwareConfiguration(VyrSoftwareConfiguration* configuration) { configuration_ = configuration; }
  // Null: nothing is reported.
  VyrKroJournalList* GetJournal() const { return journal_; }
  void SetJournal(VyrKroJournalList* journal) { journal_ = journal; }

  // Operators are to make journals although the caller gave none.
  bool IsJournalRequested() const { return journalRequested_; }
  void RequestJournal(bool on) { journalRequested_ = on; }

private:
  // One for all, so nobody changes its level.
  static VyrSoftwareConfiguration* GetNewestConfiguration();

  VyrRef<VyrSoftwareConfiguration> configuration_;
  VyrKroJournalList* journal_ = nullptr;
  bool journalRequested_ = false;
};
