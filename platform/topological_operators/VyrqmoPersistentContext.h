#pragma once
#include <memory>
#include <vector>

#include "VyrqmoChainMaster.h"
#include "VyrqmoContext.h"

// Context of a run on persistent bodies. It works on an infrastructure that outlives it, or makes its own.
class VyrqmoPersistentContext : public VyrqmoContext {
public:
  VYR_META_CLASS(VyrqmoPersistentContext, VyrqmoContext)
  VyrqmoPersistentContext(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                          VyrPersistentCellInfra& infrastructure, VyrPersistentExtTopOperator* running = nullptr);
  ~VyrqmoPersistentContext() override;

  VyrPersistentCellInfra& GetPersistentCellInfra() const { return infrastructure_; }
  // Null when no persistent operator runs.
  VyrPersistentExtTopOperator* GetPersistentExtTopOperator() const { return running_; }

  // Bar of the whole run, which stays its owner's.
  void SetProgressBar(VyrKroProgressBar* bar) { bar_ = bar; }
  // Null when the run has no bar.
  VyrKroProgressBar* CreateAChildProgressBar(double low, double high, void* = nullptr) const;
  // The user has stopped a check: the rest of the run may ask.
  void SetInterruptionRequested(bool on) { isInterrupted_ = on; }
  bool IsInterruptionRequested() const { return isInterrupted_; }

  // The context owns the chain from then on.
  void AttachChainMaster(VyrqmoChainMaster* chain) { chains_.emplace_back(chain); }
  // Null for an unknown name.
  VyrqmoChainMaster* GetChainMaster(const char* name) const;
  void DumpChain(VyrKroOutput& out) const;

  // For debugging.
  void PutNameAndColorOnInternalPBody(VyrPersistentBody* body, const char* name);
  // Takes persistent and plain bodies out, but no cell that another body shares.
  void MyRemoveBodyWithCheck(const VyrListPtrVyrPersistentBody& bodies);

private:
  VyrPersistentCellInfra& infrastructure_;
  VyrPersistentExtTopOperator* running_;
  VyrKroProgressBar* bar_ = nullptr;
  bool isInterrupted_ = false;
  std::vector<std::unique_ptr<VyrqmoChainMaster>> chains_;
};
