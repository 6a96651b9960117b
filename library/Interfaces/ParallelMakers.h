#pragma once
#include <memory>

#include "CreateExtrapolParallelTool.h"
#include "ParallelAdapters.h"
#include "VyrCompositeLaw.h"
#include "VyrCreateTopCircle.h"
#include "VyrCreateTopDistanceTools.h"
#include "VyrCreateTopParallel.h"
#include "VyrEuclidianDistanceTool.h"
#include "VyrExtrapParCornerTool.h"
#include "VyrExtrapParTangencyTool.h"
#include "VyrToolBehind.h"
#include "VyrTopGeodesicDistanceTool.h"
#include "VyrTopParallelFreeze.h"
#include "Wrap.h"

// As `Wrap`, where the interface is found by its identifier.
template <class Interface>
Interface* Ask(VyrKroVirtual* made, const GUID& iid) {
  std::unique_ptr<VyrKroVirtual> held(made);
  VyrKroVirtualItf* const found = VyrKroItfProtectedServices::QueryInterface(made, iid, VyrKroItfDeletesObject);
  if (found) held.release();
  return static_cast<Interface*>(found);
}

template <class Tool>
Tool* Hold(VyrIKroDistanceTool* distanceTool, Tool* made) {
  made->HoldDistanceTool(distanceTool);
  return made;
}

// Makers of operators behind interfaces: parallels, geodesics and their tools.
template <class Base>
class ParallelMakers : public Base {
public:
  VyrIKroDistanceTool* VyrKroCreateTopEuclidianDistanceTool(VyrGeoFactory* factory, VyrTopData* topData,
                                                            short orientation, VyrLaw* law) override {
    return Wrap<VyrIKroDistanceToolImpl>(VyrCreateTopEuclidianDistanceTool(factory, topData, orientation, law));
  }
  VyrIPGMEuclidianDistanceTool* VyrPGMCreateEuclidianDistanceTool(VyrGeoFactory* factory,
                                                                  VyrSoftwareConfiguration* configuration,
                                                                  short orientation, VyrCompositeLaw* law) override {
    return Wrap<VyrIPGMEuclidianDistanceToolImpl>(
        new VyrEuclidianDistanceTool(factory, configuration, orientation, law));
  }
  VyrIPGMEuclidianDistanceTool* VyrPGMCreateEuclidianDistanceTool(VyrGeoFactory* factory,
                                                                  VyrSoftwareConfiguration* configuration,
                                                                  short orientation, VyrLaw* law) override {
    return Wrap<VyrIPGMEuclidianDistanceToolImpl>(
        new VyrEuclidianDistanceTool(factory, configuration, orientation, law));
  }
  VyrIPGMEuclidianDistanceTool* VyrPGMCreateEuclidianDistanceTool(VyrGeoFactory* factory, short orientation,
                                                                  VyrLaw* law) override {
    return Wrap<VyrIPGMEuclidianDistanceToolImpl>(new VyrEuclidianDistanceTool(factory, orientation, law));
  }
  VyrIPGMEuclidianDistanceTool* VyrPGMCreateEuclidianDistanceTool(VyrGeoFactory* factory, short orientation,
                                                                  VyrCompositeLaw* law) override {
    return Wrap<VyrIPGMEuclidianDistanceToolImpl>(new VyrEuclidianDistanceTool(factory, orientation, law));
  }
  VyrIPGMExtrapParCornerTool* VyrPGMCreateExtrapParCornerTool(VyrGeoFactory* factory, VyrTopData* topData,
                                                              VyrIKroDistanceTool* distanceTool,
                                                              VyrBody* support) override {
    return Wrap<VyrIPGMExtrapParCornerToolImpl>(
        Hold(distanceTool,
             new VyrExtrapParCornerTool(factory, topData, VyrToolBehind<VyrDistanceTool>(distanceTool), support)));
  }
  VyrIPGMExtrapParTangencyTool* VyrPGMCreateExtrapParTangencyTool(VyrGeoFactory* factory, VyrTopData* topData,
                                                                  VyrIKroDistanceTool* distanceTool,
                                                                  VyrBody* support) override {
    return Wrap<VyrIPGMExtrapParTangencyToolImpl>(
        Hold(distanceTool,
             new VyrExtrapParTangencyTool(factory, topData, VyrToolBehind<VyrDistanceTool>(distanceTool), support)));
  }
  VyrIKroExtrapolParallelTool* VyrKroCreateExtrapolParallelTool(VyrGeoFactory* factory, VyrTopData* topData,
                                                                VyrIKroDistanceTool* distanceTool, VyrBody* support,
                                                                int kind) override {
    return Wrap<VyrIKroExtrapolParallelToolImpl>(
        CreateExtrapolParallelTool(factory, topData, distanceTool, support, kind));
  }
  VyrIPGMExtrapolParallelTool* VyrPGMCreateExtrapolParallelTool(VyrGeoFactory* factory, VyrTopData* topData,
                                                                VyrIKroDistanceTool* distanceTool, VyrBody* support,
                                                                int kind) override {
    return Wrap<VyrIPGMExtrapolParallelToolImpl>(
        CreateExtrapolParallelTool(factory, topData, distanceTool, support, kind));
  }
  VyrIKroDistanceTool* VyrKroCreateTopGeodesicDistanceTool(VyrGeoFactory* factory, VyrTopData* topData,
                                                           short orientation, VyrLaw* law) override {
    return Ask<VyrIKroDistanceTool>(VyrCreateTopGeodesicDistanceTool(factory, topData, orientation, law),
                                    IID_VyrIKroDistanceTool);
  }
  VyrIPGMTopCircle* VyrPGMCreateTopCircle(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* centre,
                                          VyrBody* support, double radius) override {
    return Wrap<VyrIPGMTopCircleImpl>(VyrCreateTopCircle(factory, topData, centre, support, radius));
  }
  VyrIPGMTopCircle* VyrPGMCreateTopCircle(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* centre,
                                          VyrBody* support, VyrIKroDistanceTool* radius) override {
    return Wrap<VyrIPGMTopCircleImpl>(VyrCreateTopCircle(factory, topData, centre, support, radius));
  }
  VyrIPGMTopGeodesicPtPt* VyrPGMCreateTopGeodesicPtPt(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* startPoint,
                                                      VyrBody* endPoint, VyrBody* shell) override {
    return Ask<VyrIPGMTopGeodesicPtPt>(VyrCreateTopGeodesicPtPt(factory, topData, startPoint, endPoint, shell),
                                       IID_VyrIPGMTopGeodesicPtPt);
  }
  VyrIKroSketchGeodesic* VyrKroCreateGeodesicPointDir(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* support,
                                                      VyrFace* startFace, VyrSurParam* startParameter,
                                                      VyrMathVector* direction, double length,
                                                      VyrSkillValue skill) override {
    return Ask<VyrIKroSketchGeodesic>(
        VyrCreateGeodesicPointDir(factory, topData, support, startFace, startParameter, direction, length, skill),
        IID_VyrIKroSketchGeodesic);
  }
  VyrIPGMSketchGeodesic* VyrPGMCreateGeodesicPointDir(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* support,
                                                      VyrFace* startFace, VyrSurParam* startParameter,
                                                      VyrMathVector* direction, double length,
                                                      VyrSkillValue skill) override {
    return Ask<VyrIPGMSketchGeodesic>(
        VyrCreateGeodesicPointDir(factory, topData, support, startFace, startParameter, direction, length, skill),
        IID_VyrIPGMSketchGeodesic);
  }
  VyrIKroTopParallel* VyrKroCreateTopParallel(VyrIKroExtrapolParallelTool* tool, VyrBody* wires) override {
    return Wrap<VyrIKroTopParallelImpl>(VyrCreateTopParallel(tool, wires));
  }
  VyrIPGMTopParallel* VyrPGMCreateTopParallel(VyrIKroExtrapolParallelTool* tool, VyrBody* wires) override {
    return Wrap<VyrIPGMTopParallelImpl>(VyrCreateTopParallel(tool, wires));
  }
  VyrIPGMTopParallel* VyrPGMCreateTopParallel(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire,
                                              VyrBody* shell, VyrIKroDistanceTool* distanceTool) override {
    return Wrap<VyrIPGMTopParallelImpl>(VyrCreateTopParallel(factory, topData, wire, shell, distanceTool));
  }
  VyrIPGMTopParallelFreeze* VyrPGMCreateNONL1Parallel(VyrIKroExtrapolParallelTool* tool, VyrBody* wires) override {
    return Wrap<VyrIPGMTopParallelFreezeImpl>(CreateNONL1Parallel(tool, wires));
  }
  void GetMappings(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire, int& count, VyrLaw**& laws) override {
    VyrTopParallelFreeze::GetMappings(factory, topData, wire, count, laws);
  }
  VyrIPGMTopParallelFreeze* VyrPGMCreateNONL1ParallelLight(VyrIKroExtrapolParallelTool* tool, VyrBody* wires) override {
    return Wrap<VyrIPGMTopParallelFreezeImpl>(CreateNONL1ParallelLight(tool, wires));
  }
  VyrIPGMDistanceTool* VyrPGMCreateTopEuclidianDistanceTool(VyrGeoFactory* factory, VyrTopData* topData,
                                                            short orientation, VyrLaw* law) override {
    return Wrap<VyrIPGMDistanceToolImpl>(VyrCreateTopEuclidianDistanceTool(factory, topData, orientation, law));
  }
  VyrIPGMDistanceTool* VyrPGMCreateTopGeodesicDistanceTool(VyrGeoFactory* factory, VyrTopData* topData,
                                                           short orientation, VyrLaw* law) override {
    return Wrap<VyrIPGMDistanceToolImpl>(VyrCreateTopGeodesicDistanceTool(factory, topData, orientation, law));
  }
  VyrIPGMDistanceTool* VyrPGMCreateTopDirectionalDistanceTool(VyrGeoFactory* factory, VyrTopData* topData,
                                                              VyrMathDirection& direction, short orientation,
                                                              VyrLaw* law) override {
    return Wrap<VyrIPGMDistanceToolImpl>(
        VyrCreateTopDirectionalDistanceTool(factory, topData, direction, orientation, law));
  }
};
