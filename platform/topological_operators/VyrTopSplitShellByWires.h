#pragma once
#include "VyrTopOperator.h"

// Lays wires on a shell, prolongs what stops short of its border and disconnects the shell along them, all together: in
// any order, and where they part it only with each other. Without a result when none lies on it.
class VyrTopSplitShellByWires : public VyrTopOperator {
public:
  VYR_META_CLASS(VyrTopSplitShellByWires, VyrTopOperator)
  // Owns the tool, which may be null.
  VyrTopSplitShellByWires(VyrGeoFactory* factory, VyrTopData* data, VyrExtrapolTool* tool,
                          const VyrListPtrVyrBody& wires, VyrBody* shell);
  ~VyrTopSplitShellByWires() override;

  int RunOperator() override;
  void RequireDefinitionOfInputAndOutputObjects() override;

private:
  void LayDown(VyrBody* wires, VyrBody* cutting);

  std::unique_ptr<VyrExtrapolTool> tool_;
  VyrListPtrVyrBody wires_;
  VyrBody* shell_;
};

// Clones the tool at once and takes factory, data and shell from it.
VyrTopSplitShellByWires* VyrCreateSplitShellByWires(VyrExtrapolTool* tool, VyrListPtrVyrBody* wires);
VyrTopSplitShellByWires* VyrCreateSplitShellByWires(VyrGeoFactory* factory, VyrTopData* data, VyrListPtrVyrBody* wires,
                                                    VyrBody* shell);
