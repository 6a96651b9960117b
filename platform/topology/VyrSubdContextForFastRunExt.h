#pragma once
#include "VyrContextForFastRunExt.h"

// Context of the cutting operators.
class VyrSubdContextForFastRunExt : public VyrContextForFastRunExt {
public:
  VYR_META_CLASS(VyrSubdContextForFastRunExt, VyrContextForFastRunExt)

  // Refuses when the old journal holds a creation without origin.
  void CheckNoOrphanCreationInOldJournal();

  // ---- Questions to the subclass
  virtual bool CheckForbiddenOptions() { return true; }
  virtual void TransferFastRunAttributeToResult() {}
};
