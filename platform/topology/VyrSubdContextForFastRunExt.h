#pragma once
#include "VyrContextForFastRunExt.h"

// Context of the cutting operators. A result carries how it was made, so that a later run can tell whether it may start
// from it.
class VyrSubdContextForFastRunExt : public VyrContextForFastRunExt {
public:
  VYR_META_CLASS(VyrSubdContextForFastRunExt, VyrContextForFastRunExt)

  // Refuses when the old journal holds a creation without origin.
  void CheckNoOrphanCreationInOldJournal();
  // Puts the buffer filled by FillFastRunBuffer on the result as an attribute.
  void TransferFastRunAttribute(VyrBody* result);
  // That buffer, ready to be read; null when the result has none.
  static VyrKroStream* GetFastRunBuffer(const VyrBody* result);

  // ---- Questions to the subclass
  virtual bool CheckForbiddenOptions() { return true; }
  virtual void FillFastRunBuffer(VyrKroStream&) {}
  virtual void TransferFastRunAttributeToResult() {}
};
