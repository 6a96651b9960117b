#pragma once
#include "VyrTopOperator.h"

// Keeps the part of a shell, also an unbounded one, that lies inside a volume. The body that holds volumes is the
// volume, without any the one of closed shells, and the second one when both do. Links between result and volume stay.
class VyrTopRelimitByVolume : public VyrTopOperator {
public:
  VYR_META_CLASS(VyrTopRelimitByVolume, VyrTopOperator)
  VyrTopRelimitByVolume(VyrGeoFactory* factory, VyrTopData* data, VyrBody* relimited, VyrBody* volume);

  // 1 keeps what lies inside the volume, any other mode what lies outside.
  virtual void SetMode(int mode) { keepsInside_ = mode == 1; }
  int RunOperator() override;

private:
  VyrBody* relimited_;
  VyrBody* volume_;
  bool keepsInside_ = true;
};

VyrTopRelimitByVolume* VyrCreateRelimitByVolume(VyrGeoFactory* factory, VyrTopData* data, VyrBody* relimited,
                                                VyrBody* volume);
