#pragma once
#include <memory>

#include "VyrMathDirection.h"
#include "VyrPolyTopOper.h"

// Projects vertices on a shell or a wire, and wires on a shell: along a direction, or where they are nearest.
class VyrPolyProjectOper : public VyrPolyTopOper {
public:
  VYR_META_CLASS(VyrPolyProjectOper, VyrPolyTopOper)
  // Without a direction the projection is normal.
  VyrPolyProjectOper(VyrGeoFactory* factory, VyrTopData* data, VyrBody* projected, VyrBody* support,
                     const VyrMathDirection* direction);
  // Leave out what is farther away, and all but the nearest solution.
  void SetMaxDistanceValue(double distance) { maxDistance_ = distance; }
  void SetNearestMode(int on) { nearest_ = on != 0; }
  // Parallel lists; a domain's distance is the largest of its cells.
  void GetResultDomainsAndDistances(VyrListPtrVyrDomain& domains, VyrRawColldouble& distances) const;

protected:
  VyrBody* Work(const VyrListPtrVyrBody& inputs, VyrTopData& data) override;

private:
  VyrBody* ProjectVertices(const VyrListPtrVyrBody& inputs, VyrTopData& data);
  VyrBody* ProjectWires(const VyrListPtrVyrBody& inputs, VyrTopData& data);

  std::unique_ptr<VyrMathDirection> direction_;
  double maxDistance_;
  bool nearest_ = false;
  VyrListPtrVyrDomain domains_;
  VyrRawColldouble distances_;
};

VyrPolyProjectOper* VyrCreatePolyDirectionalProjectionTopOper(VyrGeoFactory* factory, VyrTopData* data,
                                                              VyrBody* projected, VyrBody* support,
                                                              const VyrMathDirection* direction);
VyrPolyProjectOper* VyrCreatePolyNormalProjectionTopOper(VyrGeoFactory* factory, VyrTopData* data, VyrBody* projected,
                                                         VyrBody* support);
