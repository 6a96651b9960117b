/*
 * Wraps the geometry that an extruder makes for one pair of a profile cell and a center cell. Init
 * runs the extruder and keeps its result, and the queries then read that result through Require,
 * which prints a message and throws while there is none. Init hands on the results of the
 * neighbours, so theirs must run first.
 */
#include "VyrSweepGeo2.h"

#include "VyrErrors.h"
#include "VyrGeometry.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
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

void VyrSweepGeo2::Init(VyrGeometry* profile, const VyrCrvLimits& profileLimits, VyrGeometry* center,
                        const VyrCrvLimits& centerLimits, VyrListPtrVyrSweepGeo2& neighbours,
                        VyrListPtrVyrGeometry& shared, VyrRawCollint& orientations, bool isSmooth,
                        VyrSweepGeo2Def* definition) {
  // A missing input leaves extruded_ as it was, so on a new object the later queries throw.
  if (VyrIsMissing({profile, center, definition})) return;
  VyrListPtr<VyrPGMExtruded> extruded;
  for (const VyrSweepGeo2* neighbour : neighbours) extruded.Append(neighbour->GetExtruded());
  // Null limits mark a cell that is no edge: for a profile vertex on a center edge, just
  // centerLimits is passed on.
  extruded_.reset(definition->GetExtruder()->Extrude(profile, profile->GetDimension() == 1 ? &profileLimits : nullptr,
                                                     center, center->GetDimension() == 1 ? &centerLimits : nullptr,
                                                     extruded, shared, orientations, isSmooth));
}

VyrGeometry* VyrSweepGeo2::GetResult() const {
  return Require().GetResult();
}

VyrGeometry* VyrSweepGeo2::GetResult(const VyrSweepGeo2* neighbour) const {
  if (VyrIsMissing({neighbour})) return nullptr;
  return Require().GetResult(nullptr, nullptr, neighbour->GetExtruded(), nullptr);
}

bool VyrSweepGeo2::IsOrientationChanged() const {
  return Require().IsOrientationChanged();
}

void VyrSweepGeo2::GetCuttingParams(VyrSetOfCrvParams*& params, VyrRawCollint** sides) const {
  Require().GetCuttingParams(params, sides);
}
