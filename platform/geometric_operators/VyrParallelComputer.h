#pragma once
#include "VyrForward.h"
#include "VyrKroVirtual.h"
#include "VyrRawColl.h"

// Solves the offset of a guide on one surface; made by a distance tool, run by a VyrConnect.
class VyrParallelComputer : public VyrKroVirtual {
public:
  VYR_META_CLASS(VyrParallelComputer, VyrKroVirtual)
  // -1: a tenth of the resolution.
  void SetTolerance(double tolerance) { tolerance_ = tolerance; }
  void ToggleSmooth(bool on) { smooth_ = on; }
  // Keeps a parallel that shrinks to a point.
  void ToggleAcceptPointSol(bool on) { acceptPoint_ = on; }
  virtual void Compute(VyrListPtr<VyrConnectSolution>& solutions) = 0;

protected:
  double tolerance_ = -1;
  bool smooth_ = false, acceptPoint_ = false;
};
