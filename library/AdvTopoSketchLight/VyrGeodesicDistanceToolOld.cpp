/*
 * Builds geodesic parallels like the plain distance tool, but first chooses on which face the
 * lines start and shares one store of lines among its functions. GetParallelComputer and
 * ComputeExplicitFunction both go through MakeFunction; the first wraps the function in a
 * computer, the second keeps it as the explicit function and passes a list of distances. Which
 * face is chosen depends on the configuration's level and on whether such a list is given.
 */
#include "VyrGeodesicDistanceToolOld.h"

#include <cstdlib>

#include "FaceSupports.h"
#include "GeodesicGuide.h"
#include "VyrCompositeLaw.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrGeodesicParallelComputer.h"
#include "VyrGeodesicParallelFunction.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrParallelConnectTool.h"
#include "VyrShell.h"
#include "VyrTopDistanceTool.h"

namespace {

// Of several faces that carry the edge the one that is searched, when it is among them, or else the one on its surface.
VyrFace* ChooseByTarget(const GeodesicGuide& guide, const VyrListPtrVyrFace& faces, bool bySurface) {
  // The tests run from the strongest match to the weakest: the same face, the same surface, then
  // the target among the faces at the edge. The guide's own support is the answer whenever nothing
  // better is found.
  if (guide.target == guide.support) return guide.support;
  if (guide.support && guide.target->GetSurface() == guide.support->GetSurface()) return guide.support;
  if (faces.Locate(guide.target)) return guide.target;
  if (!bySurface) return guide.support;
  VyrListPtrVyrSurface surfaces;
  for (const VyrFace* const face : faces) surfaces.Append(face->GetSurface());
  const int position = surfaces.Locate(guide.target->GetSurface());
  // Positions count from 1, and 0 means not found. The match counts only if no surface occurs
  // twice, since otherwise it would not single out a face. With surfaces S1, S2, S3 and a target
  // on S3 the third face is taken; with S1, S2, S2 and a target on S2 the support stays.
  return surfaces.RemoveDuplicates() == 0 && position ? faces[position] : guide.support;
}

// The first face that the parallel's own distance tool names.
VyrFace* ChooseByTool(const GeodesicGuide& guide, const VyrListPtrVyrFace& faces,
                      const VyrParallelConnectTool& connectTool) {
  VyrTopDistanceTool* const tool = VyrTopDistanceTool::CastToTopDistanceTool(connectTool.GetDistanceTool());
  VyrListPtrVyrCell named;
  VyrRawCollint orientations;
  if (tool) tool->FindSupportFaces(guide.edge, named, orientations);
  // Only the first named cell is tried, and it must also be among the faces found at the edge. If
  // the cast gave no tool, the list is empty, the position is 0 and the guide's support is used.
  const int position = named.Size() ? faces.Locate(static_cast<VyrFace*>(named[1])) : 0;
  return position ? faces[position] : guide.support;
}

// Below the first level the guide's support is taken unchanged. Above it, a function made for a
// computer may follow the distance tool or match by surface, depending on two further levels,
// while a function made alone uses neither and accepts only a direct match with the target.
VyrFace* ChooseSupport(const VyrSoftwareConfiguration* configuration, const GeodesicGuide& guide,
                       const VyrParallelConnectTool& connectTool, bool forFunctionAlone) {
  if (!VyrIsAtLevel(configuration, VyrKroVersionLevel_GeodesicDistTool_FixParallelFaceSupportInShell)) {
    return guide.support;
  }
  VyrListPtrVyrFace faces;
  VyrListPtrVyrGeometry pcurves;
  short *cellOrientations = nullptr, *faceOrientations = nullptr;
  FindAllFacesSupportInShell(guide.edge, guide.shell, faces, pcurves, cellOrientations, faceOrientations);
  // The orientations are not needed here, but the call hands over both arrays and they must be
  // released with free. Null is harmless to free.
  std::free(cellOrientations);
  std::free(faceOrientations);
  if (!forFunctionAlone &&
      VyrIsAtLevel(configuration, VyrKroVersionLevel_ParallelGeoDistTool_UseSupportFaceThroughMap)) {
    return ChooseByTool(guide, faces, connectTool);
  }
  return ChooseByTarget(guide, faces,
                        !forFunctionAlone && VyrIsAtLevel(configuration, VyrKroVersionLevel_ParallelMaintenance_R24));
}

}  // namespace

// The store of lines is created once per tool and given to each function that MakeFunction builds,
// so that they can reuse one another's lines.
VyrGeodesicDistanceToolOld::VyrGeodesicDistanceToolOld(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                                       short orientation, VyrLaw* law)
    : VyrDistanceToolProtected(factory, law),
      lines_(std::make_shared<GeodesicLines>()),
      orientation_(orientation),
      configuration_(configuration) {
  SetSide(orientation == -1 ? -1 : 1);
}

VyrParallelComputer* VyrGeodesicDistanceToolOld::GetParallelComputer(
    VyrCurve* guide, VyrCrvLimits& guideLimits, int guideSense, unsigned char flag1, VyrSurface* surface,
    VyrSurLimits& surfaceLimits, int surfaceSense, unsigned char flag2, VyrParallelConnectTool* connectTool,
    VyrMathSetOfPointsND* initialPoints, unsigned char flag3) {
  if (VyrIsMissing({connectTool}) || VyrIsMissing({connectTool->GetVariableAttribute()})) return nullptr;
  auto function = MakeFunction(configuration_.get(), GetFactory(), *connectTool, nullptr);
  // Ownership of the function leaves the unique pointer here, so nothing in this method deletes it
  // afterwards.
  auto* const computer = new VyrGeodesicParallelComputer(configuration_.get(), GetFactory(), guide, guideLimits,
                                                         guideSense, flag1, surface, surfaceLimits, surfaceSense, flag2,
                                                         initialPoints, function.release(), flag3);
  if (VyrIsAtLevel(configuration_.get(), VyrKroVersionLevel_Parallel_PreciseTwist))
    computer->ToggleAcceptPointSol(true);
  return computer;
}

void VyrGeodesicDistanceToolOld::ComputeExplicitFunction(VyrSoftwareConfiguration* configuration,
                                                         VyrGeoFactory* factory, VyrParallelConnectTool* connectTool,
                                                         VyrRawColldouble& distances) {
  if (VyrIsMissing({connectTool, factory}) || VyrIsMissing({connectTool->GetVariableAttribute()})) return;
  // The configuration and factory come from the arguments, not from the members. The address of
  // the list is passed down to the function's end point, so the list must outlive the use of the
  // function.
  SetExplicitFunction(MakeFunction(configuration, factory, *connectTool, &distances).release());
}

std::unique_ptr<VyrMathQuickDiscretizeFunctionX> VyrGeodesicDistanceToolOld::MakeFunction(
    VyrSoftwareConfiguration* configuration, VyrGeoFactory* factory, VyrParallelConnectTool& connectTool,
    VyrRawColldouble* distances) {
  const GeodesicGuide guide(connectTool, "VyrGeodesicDistanceToolOld::GetParallelComputer");
  // A list of distances has two effects: it marks the function as standing alone when the support
  // is chosen, and it sets the length of the line in place of the law.
  auto function = std::make_unique<VyrGeodesicParallelFunction>(
      factory, configuration, guide.body, guide.shell,
      ChooseSupport(configuration, guide, connectTool, distances != nullptr), guide.target, guide.edge,
      guide.orientation, GetCompositeLaw(), orientation_ == -1 ? -1 : 1, &connectTool, factory->GetTolerance(),
      distances);
  function->SetKnownLines(lines_);
  return function;
}
