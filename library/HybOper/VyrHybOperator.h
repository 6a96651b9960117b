#pragma once
#include <functional>
#include <type_traits>

#include "VyrKronull.h"
#include "VyrTopMultiResult.h"

// Base of the fronts that callers of the hybrid operators hold. A front has no state of its own: every option and
// result goes to its extension.
class VyrHybOperator : public VyrTopMultiResult {
public:
  VYR_META_CLASS(VyrHybOperator, VyrTopMultiResult)

  virtual short GetFreezeMode() = 0;
  virtual void SetFreezeMode(short mode) = 0;
  virtual void SetTolerance(double tolerance) = 0;  // trims, disconnections, sections and splits of wires ignore it
  virtual double GetTolerance() = 0;
  VyrBody* GetResult() override = 0;
  VyrBody* GetResult(VyrKroJournalList* journal) override = 0;
  virtual double GetDistance(VyrDomain*) { return 0.0; }

protected:
  VyrHybOperator(VyrGeoFactory* factory, VyrTopData* topData, VyrExtTopOperator* extension);

  // Calls an operation of the extension. A missing extension is reported; the answer is then 0 or null.
  template <class Extension, class Operation, class... Arguments>
  auto Forward(Operation Extension::*operation, Arguments&&... arguments) {
    using Result = std::invoke_result_t<Operation Extension::*, Extension&, Arguments...>;
    if (auto* extension = static_cast<Extension*>(GetExtensible())) {
      return std::invoke(operation, *extension, std::forward<Arguments>(arguments)...);
    }
    VyrKronull();
    if constexpr (!std::is_void_v<Result>) return std::remove_cvref_t<Result>();
  }
};
