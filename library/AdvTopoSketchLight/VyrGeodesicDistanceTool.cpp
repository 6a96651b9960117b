/*
 * Builds the computer for a parallel whose distance is measured along geodesics of a shell. The
 * guide's edge, faces and shell are read from the connect tool, put into a new function together
 * with the law and the side, and that function is handed to the computer, which is returned to the
 * caller.
 */
#include "VyrGeodesicDistanceTool.h"

#include "GeodesicGuide.h"
#include "VyrCompositeLaw.h"
#include "VyrGeodesicParallelComputer.h"
#include "VyrGeodesicParallelFunction.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrParallelConnectTool.h"
#include "VyrTolerance.h"

VyrGeodesicDistanceTool::VyrGeodesicDistanceTool(VyrGeoFactory* factory, short orientation, VyrLaw* law)
    : VyrGeodesicDistanceTool(factory, nullptr, orientation, law) {
  configuration_ = VyrRef<VyrSoftwareConfiguration>::Adopt(VyrCreateSoftwareConfiguration());
}

VyrGeodesicDistanceTool::VyrGeodesicDistanceTool(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                                 short orientation, VyrLaw* law)
    : VyrDistanceTool(factory, law), orientation_(orientation), configuration_(configuration) {
  // Only -1 selects the negative side; 0 or any other value counts as 1.
  SetSide(orientation == -1 ? -1 : 1);
}

VyrParallelComputer* VyrGeodesicDistanceTool::GetParallelComputer(
    VyrCurve* guide, VyrCrvLimits& guideLimits, int guideSense, unsigned char flag1, VyrSurface* surface,
    VyrSurLimits& surfaceLimits, int surfaceSense, unsigned char flag2, VyrParallelConnectTool* connectTool,
    VyrMathSetOfPointsND* initialPoints, unsigned char flag3) {
  // The connect tool is tested first because the second test already calls a method on it.
  if (VyrIsMissing({connectTool}) || VyrIsMissing({connectTool->GetVariableAttribute()})) return nullptr;
  const GeodesicGuide found(*connectTool, "VyrGeodesicDistanceTool::GetParallelComputer");
  // The last argument is the list of distances; with null the function takes its length from the
  // law.
  auto* const function = new VyrGeodesicParallelFunction(
      GetFactory(), configuration_.get(), found.body, found.shell, found.support, found.target, found.edge,
      found.orientation, GetCompositeLaw(), GetSign(), connectTool, VyrGetDefaultTolerance(), nullptr);
  auto* const computer =
      new VyrGeodesicParallelComputer(configuration_.get(), GetFactory(), guide, guideLimits, guideSense, flag1,
                                      surface, surfaceLimits, surfaceSense, flag2, initialPoints, function, flag3);
  if (VyrIsAtLevel(configuration_.get(), VyrKroVersionLevel_Parallel_PreciseTwist))
    computer->ToggleAcceptPointSol(true);
  return computer;
}
