#pragma once
#include <memory>

#include "VyrForward.h"
#include "VyrKroVirtual.h"
#include "VyrRawColl.h"
#include "VyrRef.h"
#include "VyrSoftwareConfiguration.h"

class VyrError;

// Services for runs that change bodies directly. The configuration may differ from that of a run's context.
class VyrGMBaseInfra : public VyrKroVirtual {
public:
  VYR_META_CLASS(VyrGMBaseInfra, VyrKroVirtual)
  VyrGMBaseInfra(VyrGeoFactory& factory, VyrSoftwareConfiguration* configuration);
  ~VyrGMBaseInfra() override;

  VyrGeoFactory& GetFactory(int) const { return factory_; }
  VyrSoftwareConfiguration* GetSoftwareConfiguration() const { return configuration_.get(); }

  // Runs the operator and hands its plain result over, null without one. Errors reach the caller.
  void RunTopOperator(VyrTopOperator* op, VyrBody*& result, VyrqmoContext* context, bool, bool);
  // For operators whose answer is asked afterwards.
  void RunTopOperatorWithoutResult(VyrTopOperator* op, VyrqmoContext* context, bool);

  // Keeps copies of the error and of the cells that show it.
  void SetLastError(const VyrError& error, const VyrListPtrVyrCell& cells, int level = 3);
  const VyrError* GetLastError() const { return lastError_.get(); }
  const VyrListPtrVyrCell& GetCellsOfLastError() const { return cellsOfLastError_; }

  // Shows the cells in the diagnosis, each through a new body that holds it alone. 0 when they were attached; on
  // failure nothing is left behind. The last two arguments are not used.
  static int SetLocationToError(VyrSoftwareConfiguration* configuration, VyrGeoFactory* factory,
                                VyrKroDiagnosis* diagnosis, const VyrListPtrVyrCell& cells, void* = nullptr,
                                void* = nullptr);

private:
  VyrGeoFactory& factory_;
  VyrRef<VyrSoftwareConfiguration> configuration_;
  std::unique_ptr<VyrError> lastError_;
  VyrListPtrVyrCell cellsOfLastError_;
};
