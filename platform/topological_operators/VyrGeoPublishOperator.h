#pragma once
#include "VyrGeometry.h"
#include "VyrKroOperator.h"

// Publication of geometry; no topological operator. It has no implementation here: each operation throws.
class VyrGeoPublishOperator : public VyrKroOperator {
public:
  VYR_META_CLASS(VyrGeoPublishOperator, VyrKroOperator)
  explicit VyrGeoPublishOperator(VyrGeoFactory* factory);

  virtual int Operation1();
  virtual int Operation2();
  int RunOperator() override;
};

VyrGeoPublishOperator* VyrCreateGeoPublishOperator(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                                   VyrIKroObject* object);
