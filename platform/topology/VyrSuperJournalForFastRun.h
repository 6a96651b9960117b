#pragma once
#include <memory>
#include <unordered_map>

#include "VyrCellHashTableKro.h"
#include "VyrForward.h"
#include "VyrRef.h"
#include "VyrSoftwareConfiguration.h"

// Old journal and comparison in one: gives every topology of the old input, domains included, its images in the old
// result. It keeps both and owns neither.
class VyrSuperJournalForFastRun {
public:
  VyrSuperJournalForFastRun(VyrKroJournalList* old, VyrPAD* inputToResult, VyrSoftwareConfiguration* configuration);

  void Compute(int scenarioType);
  // Null when there are none.
  VyrListPtr<VyrTopology>* LocateItem(const VyrTopology* topology);

private:
  void AddImagesOfDomain(const VyrDomain& domain, const VyrBody& result);
  void AddImagesOfVolume(const VyrCell& volume, const VyrBody& result);

  VyrKroJournalList* journal_;
  VyrPAD* inputToResult_;
  VyrRef<VyrSoftwareConfiguration> configuration_;
  std::unordered_map<const VyrTopology*, VyrListPtr<VyrTopology>> images_;
};
