/*
 * Carries the factory and the software configuration through a run and hands out the same two
 * pointers to whoever asks.
 */
#pragma once
#include "VyrForward.h"
#include "VyrKroVirtual.h"
#include "VyrRef.h"
#include "VyrSoftwareConfiguration.h"

// Context of a direct-modelling run. The factory may be null.
class VyrqmoContext : public VyrKroVirtual {
public:
  VYR_META_CLASS(VyrqmoContext, VyrKroVirtual)
  VyrqmoContext(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration)
      : factory_(factory), configuration_(configuration) {}

  // The number passed in has no influence on the result.
  VyrGeoFactory* GetFactory(int) const { return factory_; }
  VyrSoftwareConfiguration* GetSoftwareConfiguration() const { return configuration_.get(); }

private:
  // Held as a plain pointer, so destroying the context leaves the factory alone.
  VyrGeoFactory* factory_;
  VyrRef<VyrSoftwareConfiguration> configuration_;
};
