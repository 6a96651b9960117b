/*
 * Adapts a rib nuplet with two supports to parallels, mostly by wrapping the base class behaviour.
 * It refers to a connection operator that the macro tool owns, and it cleans up points on edge
 * curves that its tracks leave behind. Parameters on the edge curve are optional and stay unset
 * until they are given.
 */
#include "VyrParallelNuplet.h"

#include "ParallelNuplets.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrKronull.h"
#include "VyrParallelMacroTool.h"
#include "VyrParallelTool.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrShell.h"
#include "VyrTopTools.h"

namespace {
constexpr int kSupports = 2;
constexpr int kSides[] = {-1, 1};
}  // namespace

VyrParallelNuplet::VyrParallelNuplet() : VyrTopRibNuplet(kSupports) {}

VyrParallelNuplet::~VyrParallelNuplet() = default;

void VyrParallelNuplet::SetSupport(int i, const VyrTopRibSupport& support) {
  // The operator was built for the old support, so it is deleted through its owner before the base
  // class stores the new one.
  if (connect_) {
    if (VyrTopRibMacroTool* const macroTool = GetMacroTool()) macroTool->GetAsParallelMacroTool()->DeleteTool(connect_);
    connect_ = nullptr;
  }
  VyrTopRibNuplet::SetSupport(i, support);
}

short VyrParallelNuplet::ComputeConventionalOrientation() {
  const short orientation = VyrTopRibNuplet::ComputeConventionalOrientation();
  // Only a coupled start turns -1 into 1; other values pass unchanged.
  return coupledStart_ && orientation == -1 ? 1 : orientation;
}

// The points on the tracks go with them, unless something else ends there.
void VyrParallelNuplet::ClearOutputs() {
  // The points must be gathered before the base class clears the tracks, since they are reached
  // through them. One shared by two ends is listed once, so it is not given up twice.
  VyrListPtrVyrPointOnEdgeCurve points;
  for (int i = 1; i <= GetDimension(); ++i) {
    for (const int side : kSides) {
      VyrPointOnEdgeCurve* const point = GetEndPointOnEdgeCurve(side, i);
      if (point) points.AppendIfAbsent(point);
    }
  }
  VyrTopRibNuplet::ClearOutputs();
  for (VyrPointOnEdgeCurve* const point : points) {
    // Clearing the tracks may already have deleted a point.
    if (!point->IsDeleted()) point->GetFactory()->GiveUp(point);
  }
}

void VyrParallelNuplet::DuplicateContents(VyrTopRibNuplet* other) {
  VyrTopRibNuplet::DuplicateContents(other);
  if (other) degenerateSolution_ = static_cast<VyrParallelNuplet*>(other)->degenerateSolution_;
}

bool VyrParallelNuplet::DegenerateTrackEdgeMustBeFixed(int support, bool useNupletEnds) {
  return support == kRolling && VyrTopRibNuplet::DegenerateTrackEdgeMustBeFixed(support, useNupletEnds);
}

bool VyrParallelNuplet::GetOtherBoundingFace(VyrEdge* edge, VyrFace** known, VyrFace*& other) {
  const VyrTopRibMacroTool* const macroTool = GetMacroTool();
  if (!macroTool) return false;
  auto* const shell = VyrAs<VyrShell>(macroTool->GetSupportDomain(kRolling));
  VyrFace* faces[2] = {nullptr, nullptr};
  VyrTopTools::GetBnddFacesOnShell(edge, shell, macroTool->GetSupportBody(kRolling), faces, 2);
  if (!faces[0] || !faces[1]) return false;
  // A null *known is filled with the first face, and other then becomes the second. If *known is
  // the second face, other is the first. An edge without two faces on the shell gives false and
  // leaves both untouched.
  if (known && !*known) *known = faces[0];
  other = known && *known == faces[0] ? faces[1] : faces[0];
  return true;
}

void VyrParallelNuplet::SetParamsOnEdgeCurve(const VyrCrvParam& start, const VyrCrvParam& end) {
  paramsOnEdgeCurve_ = {start, end};
}

void VyrParallelNuplet::GetParamsOnEdgeCurve(VyrCrvParam& start, VyrCrvParam& end) const {
  // Without stored parameters, start and end stay as the caller passed them.
  if (!paramsOnEdgeCurve_) return VyrKronull();
  start = paramsOnEdgeCurve_->front();
  end = paramsOnEdgeCurve_->back();
}
