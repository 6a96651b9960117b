#pragma once
#include "VyrqmoContext.h"

// Context of a run on persistent bodies.
class VyrqmoPersistentContext : public VyrqmoContext {
public:
  VYR_META_CLASS(VyrqmoPersistentContext, VyrqmoContext)
  VyrqmoPersistentContext(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                          VyrPersistentCellInfra& infra, VyrPersistentExtTopOperator* extension);
  ~VyrqmoPersistentContext() override;

  VyrPersistentCellInfra& GetPersistentCellInfra() { return infra_; }
  // Null when no persistent operator runs.
  VyrPersistentExtTopOperator* GetPersistentExtTopOperator() { return extension_; }
  // Null is allowed and accepted by whoever gets the bar.
  VyrKroProgressBar* CreateAChildProgressBar(double low, double high, void* = nullptr);
  void SetInterruptionRequested(bool on) { interrupted_ = on; }
  bool IsInterruptionRequested() const { return interrupted_; }

  // Owns the chain and its elements, beyond the operator's life if need be.
  void AttachChainMaster(VyrqmoChainMaster* chain);
  VyrqmoChainMaster* GetChainMaster(const char* name);
  void DumpChain(VyrKroOutput& output);

  // Debug name only.
  void PutNameAndColorOnInternalPBody(VyrPersistentBody* body, const char* name, int = 0, int = 0, int = 0);
  // Takes persistent and plain bodies out of the factory, but not the cells that a merged result shares.
  void MyRemoveBodyWithCheck(const VyrListPtrVyrPersistentBody& bodies);

private:
  VyrPersistentCellInfra& infra_;
  VyrPersistentExtTopOperator* extension_;
  bool interrupted_ = false;
};
