#pragma once
#include "VyrKroUseCounted.h"

// Carries the version level of a model. One is shared by all operators, journals and data of a run; nobody owns it,
// each holder keeps a reference. Null is legal nearly everywhere and means the newest level.
class VyrSoftwareConfiguration : public VyrKroUseCounted {
public:
  VYR_META_CLASS(VyrSoftwareConfiguration, VyrKroUseCounted)
  explicit VyrSoftwareConfiguration(short level = 32000) : level_(level) {}

  short GetLevel() const { return level_; }
  void SetLevel(short level) { level_ = level; }

private:
  short level_;
};
