/*
 * Coarse tests on bounding boxes that tell blend code when geometries, or a geometry and a point,
 * lie apart. False means apart; true only means that contact is possible, and missing input or a
 * filtered error gives true as well. The last two functions stand aside from this and read from
 * the configuration whether certain behaviour is on.
 */
#include "VyrBoxedBlendUtilities.h"

#include "VyrCell.h"
#include "VyrDomain.h"
#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrMathAxis.h"
#include "VyrMathBox.h"
#include "VyrMathOBB.h"
#include "VyrTopRibSupport.h"
#include "VyrTopRibTool.h"

namespace {
VyrMathBox GetBox(const VyrGeometry& geometry) {
  VyrMathBox box;
  geometry.GetBoundingBox(box);
  return box;
}
}  // namespace

// Unites the boxes of the rolling supports and inflates the union once at the end. Supports
// without a domain add nothing; without a tool the result is null.
std::unique_ptr<VyrMathBox> VyrBoxedBlendUtilities::ComputeWorkingBox(VyrTopRibTool* tool, double inflation) {
  if (!tool) return nullptr;
  auto box = std::make_unique<VyrMathBox>();
  for (int i = 1; i <= tool->GetNbRollingSupp(); ++i) {
    if (const VyrDomain* const domain = tool->GetSupportDomain(tool->GetPosRolling(i))) box->AddInside(GetBox(*domain));
  }
  box->Inflate(inflation);
  return box;
}

// Each box is held against the earlier ones, C against A and B, so a single pair lying apart is
// enough for false.
bool VyrBoxedBlendUtilities::DoBoxesIntersect(VyrSoftwareConfiguration* configuration, int count,
                                              VyrTopRibSupport* const* supports, double tolerance) {
  try {
    const bool isForFacesOnly = !VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_NewNotches_Four);
    VyrListPtrVyrCell cells;
    VyrGeoFactory* factory = nullptr;
    for (int i = 0; i < count; ++i) {
      if (!supports[i]) VyrTopRibObject::ThrowInternalError();
      VyrCell* const cell = supports[i]->GetSuppCell();
      // Below this level, one support that has no cell of dimension 2 ends the test with true.
      // From this level on, other dimensions take part and missing cells are skipped.
      if (isForFacesOnly && (!cell || cell->GetDimension() != 2)) return true;
      if (!cell) continue;
      cells.Append(cell);
      if (!factory) factory = cell->GetFactory();
    }
    if (!factory) return true;
    std::vector<VyrMathBox> boxes;
    for (const VyrCell* const cell : cells) {
      const VyrMathBox box = GetBox(*cell);
      const auto isNear = [&](const VyrMathBox& other) {
        return box.IsIntersecting(other, tolerance + factory->GetResolution());
      };
      if (!std::all_of(boxes.begin(), boxes.end(), isNear)) return false;
      boxes.push_back(box);
    }
    return true;
  } catch (const VyrError& error) {
    if (!VyrTopRibObject::FilteredFlush(error)) throw;
    return true;
  }
}

bool VyrBoxedBlendUtilities::IsContainmentPossible(VyrSoftwareConfiguration* configuration, const VyrGeometry* geometry,
                                                   const VyrMathPoint& point, double tolerance) {
  if (VyrIsMissing({geometry})) return true;
  if (!GetBox(*geometry).IsContaining(point, tolerance)) return false;
  VyrMathOBB box{VyrMathAxis()};
  // The oriented box can only sharpen a true from the first box; if it cannot be computed, the
  // answer stays true.
  return !VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_OBBFiltering) || !geometry->ComputeOBB(box) ||
         box.IsContaining(point, tolerance);
}

bool VyrBoxedBlendUtilities::IsIntersectionPossible(VyrSoftwareConfiguration*, const VyrGeometry* geometry1,
                                                    const VyrGeometry* geometry2, double tolerance, double gap, bool) {
  if (VyrIsMissing({geometry1, geometry2})) return true;
  // The tolerance counts once for each geometry: 0.01 with a gap of 0.1 gives 0.12.
  return GetBox(*geometry1).IsIntersecting(GetBox(*geometry2), 2 * tolerance + gap);
}

bool VyrComplementairesFix_2(VyrSoftwareConfiguration* configuration) {
  return !VyrIsMissing({configuration}) &&
         VyrIsAtLevel(configuration, VyrKroVersionLevel_Rib_Relim_ClosedSurfaceLoopExtension);
}

bool VyrComplementairesFixed(VyrSoftwareConfiguration* configuration) {
  // Read once, at the first call. Only the low byte counts, so 256 leaves the switch off and 257
  // turns it on.
  static const int isSwitchedOn = VyrKroDebugAvailable() ? VyrMathDebug::_integerGetEnv("VyrComplFixed") & 0xFF : 0;
  return !VyrIsMissing({configuration}) &&
         (isSwitchedOn || VyrIsAtLevel(configuration, VyrKroVersionLevel_Rib_Relim_ClosedSurfaceLoopExtension2));
}
