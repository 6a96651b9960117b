/*
 * Creates and deletes geodesics that start at a point in a given direction. The creating functions
 * build a VyrSketchGeodesicCx2, run it at once if the skill is basic, and hand it over as a raw
 * pointer. The caller owns it and gives it back through Remove.
 */
#include "VyrSketchGeodesic.h"

#include "SketchTrace.h"
#include "VyrBody.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrSketchGeodesicCx2.h"

VyrSketchGeodesic::VyrSketchGeodesic(VyrGeoFactory* factory, VyrKroJournalList* journal)
    : VyrSketchOperators(factory, journal) {}
VyrSketchGeodesic::VyrSketchGeodesic(VyrGeoFactory* factory, VyrTopData* topData)
    : VyrSketchOperators(factory, topData) {}

VyrSketchGeodesic::~VyrSketchGeodesic() {
  const SketchTraceScope trace("VyrSketchGeodesic::Destructeur");
}

namespace {

void RequireFactory(const VyrGeoFactory* factory) {
  if (!factory)
    throw VyrWembraInputError(VyrWembraInputError::MissingArgument, "VyrTopoGeodesicPointDir", "VyrGeoFactory");
}

// With any other skill the caller has to run the operator, and can change its input before. If the
// run throws, the unique_ptr still deletes the operator.
VyrSketchGeodesic* Finish(std::unique_ptr<VyrSketchGeodesic> geodesic, VyrSkillValue skill) {
  if (skill == VyrSkillBasic) geodesic->Run();
  return geodesic.release();
}

}  // namespace

VyrSketchGeodesic* VyrCreateGeodesicPointDir(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* support,
                                             VyrFace* startFace, VyrSurParam* startParameter, VyrMathVector* direction,
                                             double length, VyrSkillValue skill) {
  // Created as advanced whatever the skill asked for: the start is still missing, and a run now
  // would fail on it. The real skill is applied by Finish, once ChangePoint has set the face and
  // parameter.
  std::unique_ptr<VyrSketchGeodesic> geodesic(
      CreateGeodesicPointDir(factory, topData, support, nullptr, direction, length, nullptr, VyrSkillAdvanced, 1));
  geodesic->ChangePoint(startFace, startParameter);
  return Finish(std::move(geodesic), skill);
}

VyrSketchGeodesic* CreateGeodesicPointDir(VyrGeoFactory* factory, VyrGeometry* support, VyrGeometry* startPoint,
                                          VyrMathVector* direction, double length, VyrBody* givenBody,
                                          VyrKroJournalList* journal, VyrSkillValue skill) {
  RequireFactory(factory);
  return Finish(
      std::make_unique<VyrSketchGeodesicCx2>(factory, support, startPoint, direction, length, givenBody, journal),
      skill);
}

VyrSketchGeodesic* CreateGeodesicPointDir(VyrGeoFactory* factory, VyrTopData* topData, VyrGeometry* support,
                                          VyrGeometry* startPoint, VyrMathVector* direction, double length,
                                          VyrBody* givenBody, VyrSkillValue skill, int reportMode) {
  RequireFactory(factory);
  return Finish(std::make_unique<VyrSketchGeodesicCx2>(factory, topData, support, startPoint, direction, length,
                                                       givenBody, reportMode),
                skill);
}

void Remove(VyrSketchGeodesic*& geodesic) {
  const SketchTraceScope trace("Remove VyrSketchGeodesic", geodesic);
  // The caller's pointer is null before the destructor starts, so a second Remove on the same
  // variable deletes nothing.
  delete std::exchange(geodesic, nullptr);
}
