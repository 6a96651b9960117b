#pragma once
#include "VyrRunnerFrame.h"

// The frame of a runner on persistent bodies: their current plain bodies, and the way back. The configuration is the
// context's unless another one is given.
class VyrPersistentRunner : public VyrRunnerFrame {
public:
  VyrPersistentRunner(VyrqmoPersistentContext& context, const VyrListPtrVyrPersistentBody& inputs)
      : VyrPersistentRunner(context, inputs, context.GetSoftwareConfiguration()) {}
  VyrPersistentRunner(VyrqmoPersistentContext& context, const VyrListPtrVyrPersistentBody& inputs,
                      VyrSoftwareConfiguration* configuration)
      : VyrRunnerFrame(configuration), context_(context), inputs_(inputs) {
    for (const VyrPersistentBody* const input : inputs) bodies_.Append(GetInfra().GetBodyFromPersistentBody(input));
  }

  VyrPersistentCellInfra& GetInfra() const { return context_.GetPersistentCellInfra(); }
  VyrGeoFactory* GetFactory() const { return context_.GetFactory(1); }
  // In the order of the inputs; null for one that is missing.
  const VyrListPtrVyrBody& GetBodies() const { return bodies_; }
  VyrBody* GetBody(int i) const { return bodies_[i]; }

  bool HasBodies() const { return !bodies_.Locate(nullptr); }
  void RequireBodies(std::source_location place = std::source_location::current()) const {
    if (!HasBodies()) throw VyrqmoCreateInvalidInternalDataError(place);
  }
  void RequireFactory(std::source_location place = std::source_location::current()) const {
    VyrRequire({GetFactory()}, place);
  }

  // Runs the operator; the cells of its result carry on the identities of the inputs' cells.
  VyrPersistentBody* MakePersistent(VyrTopOperator* op) const {
    VyrPersistentBody* result = nullptr;
    GetInfra().RunTopOperator(op, inputs_, result, context_, nullptr, false, false, false, false);
    return result;
  }

private:
  VyrqmoPersistentContext& context_;
  const VyrListPtrVyrPersistentBody inputs_;
  VyrListPtrVyrBody bodies_;
};
