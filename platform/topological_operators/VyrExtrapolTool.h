#pragma once
#include "VyrTopOperator.h"

// Prolongs wires that stop short of a shell's border. Abstract; its Run does nothing.
class VyrExtrapolTool : public VyrTopOperator {
public:
  VYR_META_CLASS(VyrExtrapolTool, VyrTopOperator)
  VyrExtrapolTool(VyrGeoFactory* factory, VyrTopData* data) : VyrTopOperator(factory, data) {}
  int Run() override { return 0; }
  using VyrTopOperator::GetResult;
  VyrBody* GetResult() override { return nullptr; }

  virtual VyrBody* ExtrapolateWires(VyrBody* wires, VyrKroJournalList* journal, int mode) = 0;
  virtual VyrBody* GetShell(VyrBody*& shell) = 0;
  // A new tool of the same kind; may be null.
  virtual VyrExtrapolTool* Clone() = 0;
  virtual int SetShell(VyrBody* shell) = 0;
  virtual void SetVertices(VyrListPtrVyrVertex* vertices) = 0;
  virtual void SetPartialExtrapol(short mode) = 0;
};

// How a wire goes on beyond its end. Passed as a short; any other value means none.
enum VyrDynExtrapolationMode : int {
  DYN_NO_EXTRAPOLATION = 0,
  DYN_TANGENT_DIRECTION = 1,
  DYN_CURVATURE_EXTRAPOLATION = 2,
};
