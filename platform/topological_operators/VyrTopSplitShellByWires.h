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

  virtual int Operation1(void*);
  virtual int Operation2();
  virtual int Operation3(void*, void*);
  virtual int Operation4(void*, void*, void*);
  virtual int Operation5(void*, void*, void*);
  virtual int Operation6(void*, int, void*);
  virtual int Operation7(void*, void*, void*);
  virtual int Operation8(void*, unsigned char);
  virtual int Operation9(unsigned char);
  virtual int Operation10(unsigned char);
  virtual int Operation11(unsigned char);
  virtual int Operation12(void*, void*);
  virtual int Operation13(void*, void*);
  virtual int Operation14(void*, void*, void*);
  virtual int Operation15(void*);
  virtual int Operation16(int);
  virtual int Operation17(void*);
  int RunOperator() override;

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
