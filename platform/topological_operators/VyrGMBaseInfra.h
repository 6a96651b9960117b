#pragma once
#include "VyrErrors.h"
#include "VyrForward.h"
#include "VyrKroVirtual.h"

// Base of the direct-modelling runs. Its configuration may differ from the context's.
class VyrGMBaseInfra : public VyrKroVirtual {
public:
  VYR_META_CLASS(VyrGMBaseInfra, VyrKroVirtual)
  VyrGMBaseInfra(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration);
  ~VyrGMBaseInfra() override;

  VyrGeoFactory& GetFactory(int);
  VyrSoftwareConfiguration* GetSoftwareConfiguration();
  // Runs an operator and gives its plain result, null without one. Errors reach the caller.
  void RunTopOperator(VyrTopOperator* op, VyrBody*& result, VyrqmoContext* context, bool, bool);
  // For operators that are asked for their answer afterwards.
  void RunTopOperatorWithoutResult(VyrTopOperator* op, VyrqmoContext* context, bool);
  void SetLastError(const VyrError& error, const VyrListPtrVyrCell& cells, int level = 3);
  // Shows the faulty cells through small bodies made of them; 0 when they were attached.
  static int SetLocationToError(VyrSoftwareConfiguration* configuration, VyrGeoFactory* factory,
                                VyrKroDiagnosis* diagnosis, const VyrListPtrVyrCell& cells, void* = nullptr,
                                void* = nullptr);
};
