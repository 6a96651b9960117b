#include "VyrSweepGeo2.h"

#include "VyrErrors.h"
#include "VyrKroOutput.h"
#include "VyrKronull.h"
#include "VyrPGMExtruded.h"
#include "VyrPGMExtruder.h"
#include "VyrSweepGeo2Def.h"

VyrSweepGeo2::VyrSweepGeo2() = default;
VyrSweepGeo2::~VyrSweepGeo2() = default;

VyrPGMExtruded& VyrSweepGeo2::Require() const {
  if (extruded_) return *extruded_;
  VyrKroOutput::GetOut() << "Functional Error in VyrSweepGeo2:: Wrong type\n";
  throw VyrTopOpInError(2, "TopOpInInvalidProfileBody");
}

void VyrSweepGeo2::Init(int profileDimension, VyrGeometry* profile, const VyrCrvLimits& profileLimits,
                        int centerDimension, VyrGeometry* center, const VyrCrvLimits& centerLimits,
                        unsigned char isSmooth, VyrListPtrVyrSweepGeo2& neighbours, VyrListPtrVyrGeometry& shared,
                        VyrRawCollint& orientations, VyrSweepGeo2Def* definition) {
  if (!definition) return VyrKronull();
  VyrListPtr<VyrPGMExtruded> extruded;
  for (const VyrSweepGeo2* neighbour : neighbours) extruded.Append(neighbour->GetExtruded());
  extruded_.reset(definition->GetExtruder()->Extrude(profile, profileDimension == 1 ? &profileLimits : nullptr, center,
                                                     centerDimension == 1 ? &centerLimits : nullptr, extruded, shared,
                                                     orientations, centerDimension != 0 || isSmooth));
}

VyrGeometry* VyrSweepGeo2::GetResult() const {
  return Require().GetResult();
}

VyrGeometry* VyrSweepGeo2::GetResult(const VyrSweepGeo2* neighbour) const {
  if (!neighbour) return VyrKronull(), nullptr;
  return Require().GetResult(nullptr, nullptr, neighbour->GetExtruded(), nullptr);
}

bool VyrSweepGeo2::IsOrientationChanged() const {
  return Require().IsOrientationChanged();
}

void VyrSweepGeo2::GetCuttingParams(VyrSetOfCrvParams*& params, VyrRawCollint** sides) const {
  Require().GetCuttingParams(params, sides);
}
