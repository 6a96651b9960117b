#pragma once
#include "VyrDistanceToolProtected.h"
#include "VyrRef.h"
#include "VyrSoftwareConfiguration.h"

// Base of the library's distance tools, those with a type from 3 on.
class VyrEnhancedDistanceTool : public VyrDistanceToolProtected {
public:
  VYR_META_CLASS(VyrEnhancedDistanceTool, VyrDistanceToolProtected)
  VyrEnhancedDistanceTool(VyrSoftwareConfiguration* configuration, VyrGeoFactory* factory, VyrLaw* law);

  // 1 when the point of the surface lies on the tool's side of the guide, 0 when not, -1 when the tool cannot tell, as
  // here.
  virtual int ValidateInitSide(VyrCurve* guide, VyrCrvParam& onGuide, VyrSurface* surface, VyrSurParam& onSurface,
                               double distance, double* unused, double* measure);
  // The faces that carry an edge of the guide, each with its orientation; none for a tool that knows of no faces, as
  // here.
  virtual void FindSupportFaces(VyrEdge* edge, VyrListPtrVyrCell& faces, VyrRawCollint& orientations);

protected:
  VyrSoftwareConfiguration* GetConfiguration() const { return configuration_.get(); }

private:
  VyrRef<VyrSoftwareConfiguration> configuration_;
};
