#pragma once
#include "VyrPolyTopOper.h"

// Joins copies of shells, or of wires, along everything that runs together within the tolerance.
class VyrPolyJoinOper : public VyrPolyTopOper {
public:
  VYR_META_CLASS(VyrPolyJoinOper, VyrPolyTopOper)
  VyrPolyJoinOper(VyrGeoFactory* factory, VyrTopData* data, const VyrListPtrVyrBody& bodies, int dimension);
  // Closed shells become volumes.
  void SetVolumeCreationMode(int on) { volumes_ = on != 0; }

protected:
  VyrBody* Work(const VyrListPtrVyrBody& inputs, VyrTopData& data) override;

private:
  int dimension_;
  bool volumes_ = false;
};

VyrPolyJoinOper* VyrCreatePolyBodyJoinTopOper(VyrGeoFactory* factory, VyrTopData* data,
                                              const VyrListPtrVyrBody& bodies);
VyrPolyJoinOper* VyrCreatePolyBodyJoinWiresTopOper(VyrGeoFactory* factory, VyrTopData* data,
                                                   const VyrListPtrVyrBody& bodies);
