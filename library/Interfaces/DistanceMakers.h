#pragma once

#include "DistanceAdapters.h"
#include "VyrDistanceMinBodyBody.h"
#include "Wrap.h"

// Makers of operators behind interfaces: least distances.
template <class Base>
class DistanceMakers : public Base {
public:
  VyrIPGMDistanceMinBodyBody* VyrPGMCreateDistanceMinTopo(VyrGeoFactory* factory, VyrBody* body1, VyrBody* body2,
                                                          VyrSkillValue skill) override {
    return Wrap<VyrIPGMDistanceMinBodyBodyImpl>(CreateDistanceMinTopo(factory, body1, body2, skill));
  }
  VyrIPGMDistanceMinBodyBody* VyrPGMCreateDistanceMinTopo(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body1,
                                                          VyrBody* body2, VyrSkillValue skill) override {
    return Wrap<VyrIPGMDistanceMinBodyBodyImpl>(VyrCreateDistanceMinTopo(factory, topData, body1, body2, skill));
  }
  VyrIPGMDistanceMinBodyBody* VyrPGMCreateDistanceMinTopo(VyrGeoFactory* factory, VyrDomain* domain1,
                                                          VyrDomain* domain2, VyrSkillValue skill) override {
    return Wrap<VyrIPGMDistanceMinBodyBodyImpl>(CreateDistanceMinTopo(factory, domain1, domain2, skill));
  }
  VyrIPGMDistanceMinBodyBody* VyrPGMCreateDistanceMinTopo(VyrGeoFactory* factory, VyrTopData* topData,
                                                          VyrDomain* domain1, VyrDomain* domain2,
                                                          VyrSkillValue skill) override {
    return Wrap<VyrIPGMDistanceMinBodyBodyImpl>(VyrCreateDistanceMinTopo(factory, topData, domain1, domain2, skill));
  }
  VyrIPGMDistanceMinBodyBody* VyrPGMCreateDistanceMinTopo(VyrGeoFactory* factory, VyrCell* cell1, VyrCell* cell2,
                                                          VyrSkillValue skill) override {
    return Wrap<VyrIPGMDistanceMinBodyBodyImpl>(CreateDistanceMinTopo(factory, cell1, cell2, skill));
  }
  VyrIPGMDistanceMinBodyBody* VyrPGMCreateDistanceMinTopo(VyrGeoFactory* factory, VyrTopData* topData, VyrCell* cell1,
                                                          VyrCell* cell2, VyrSkillValue skill) override {
    return Wrap<VyrIPGMDistanceMinBodyBodyImpl>(VyrCreateDistanceMinTopo(factory, topData, cell1, cell2, skill));
  }
  VyrIKroDistanceMinBodyBody* VyrKroCreateDistanceMinTopo(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body1,
                                                          VyrBody* body2, VyrSkillValue skill) override {
    return Wrap<VyrIKroDistanceMinBodyBodyImpl>(VyrCreateDistanceMinTopo(factory, topData, body1, body2, skill));
  }
  VyrIPGMDistanceMinBodyBody* VyrPGMCreateDistanceMinBodyBody(VyrGeoFactory* factory, VyrTopData* topData,
                                                              VyrBody* body1, VyrBody* body2) override {
    return Wrap<VyrIPGMDistanceMinBodyBodyImpl>(new VyrDistanceMinBodyBody(factory, topData, body1, body2));
  }
  VyrIPGMDistanceBodyBody2* VyrPGMCreateDistanceBodyBody2Light(
      VyrTopData* topData, VyrGeoFactory* factory1, VyrDomain* domain1, const VyrMathTransformation& transformation1,
      VyrGeoFactory* factory2, VyrDomain* domain2, const VyrMathTransformation& transformation2,
      VyrDistanceBodyBodyType type, VyrDistanceBodyBodyMode mode, VyrSkillValue skill) override {
    return Wrap<VyrIPGMDistanceBodyBody2Impl>(VyrCreateDistanceBodyBody2Light(
        topData, factory1, domain1, transformation1, factory2, domain2, transformation2, type, mode, skill));
  }
  VyrIPGMDistanceBodyBody2* VyrPGMCreateDistanceBodyBody2Light(
      VyrTopData* topData, VyrGeoFactory* factory1, VyrCell* cell1, const VyrMathTransformation& transformation1,
      VyrGeoFactory* factory2, VyrCell* cell2, const VyrMathTransformation& transformation2,
      VyrDistanceBodyBodyType type, VyrDistanceBodyBodyMode mode, VyrSkillValue skill) override {
    return Wrap<VyrIPGMDistanceBodyBody2Impl>(VyrCreateDistanceBodyBody2Light(
        topData, factory1, cell1, transformation1, factory2, cell2, transformation2, type, mode, skill));
  }
  VyrIPGMDistanceBodyBody2* VyrPGMCreateDistanceBodyBody2Light(
      VyrTopData* topData, VyrGeoFactory* factory1, VyrBody* body1, const VyrMathTransformation& transformation1,
      VyrGeoFactory* factory2, VyrBody* body2, const VyrMathTransformation& transformation2,
      VyrDistanceBodyBodyType type, VyrDistanceBodyBodyMode mode, VyrSkillValue skill) override {
    return Wrap<VyrIPGMDistanceBodyBody2Impl>(VyrCreateDistanceBodyBody2Light(
        topData, factory1, body1, transformation1, factory2, body2, transformation2, type, mode, skill));
  }
  VyrIPGMDistanceBodyBody2* VyrPGMCreateDistanceBodyBody2Light(VyrTopData* topData, VyrGeoFactory* factory1,
                                                               VyrDomain* domain1,
                                                               const VyrMathTransformation& transformation1,
                                                               VyrGeoFactory* factory2, VyrDomain* domain2,
                                                               const VyrMathTransformation& transformation2,
                                                               VyrSkillValue skill) override {
    return Wrap<VyrIPGMDistanceBodyBody2Impl>(VyrCreateDistanceBodyBody2Light(
        topData, factory1, domain1, transformation1, factory2, domain2, transformation2, skill));
  }
  VyrIPGMDistanceBodyBody2* VyrPGMCreateDistanceBodyBody2Light(VyrTopData* topData, VyrGeoFactory* factory1,
                                                               VyrCell* cell1,
                                                               const VyrMathTransformation& transformation1,
                                                               VyrGeoFactory* factory2, VyrCell* cell2,
                                                               const VyrMathTransformation& transformation2,
                                                               VyrSkillValue skill) override {
    return Wrap<VyrIPGMDistanceBodyBody2Impl>(VyrCreateDistanceBodyBody2Light(topData, factory1, cell1, transformation1,
                                                                              factory2, cell2, transformation2, skill));
  }
  VyrIPGMDistanceBodyBody2* VyrPGMCreateDistanceBodyBody2Light(VyrTopData* topData, VyrGeoFactory* factory1,
                                                               VyrBody* body1,
                                                               const VyrMathTransformation& transformation1,
                                                               VyrGeoFactory* factory2, VyrBody* body2,
                                                               const VyrMathTransformation& transformation2,
                                                               VyrSkillValue skill) override {
    return Wrap<VyrIPGMDistanceBodyBody2Impl>(VyrCreateDistanceBodyBody2Light(topData, factory1, body1, transformation1,
                                                                              factory2, body2, transformation2, skill));
  }
  VyrIPGMDistanceBodyBody* VyrPGMCreateDistanceBodyBodyLight(VyrGeoFactory* factory, VyrTopData* topData,
                                                             VyrCell* cell1, VyrCell* cell2,
                                                             VyrDistanceBodyBodyType type, VyrDistanceBodyBodyMode mode,
                                                             VyrSkillValue skill) override {
    return Wrap<VyrIPGMDistanceBodyBodyImpl>(
        VyrCreateDistanceBodyBodyLight(factory, topData, cell1, cell2, type, mode, skill));
  }
  VyrIPGMDistanceBodyBody* VyrPGMCreateDistanceBodyBodyLight(VyrGeoFactory* factory, VyrTopData* topData,
                                                             VyrBody* body1, VyrBody* body2) override {
    return Wrap<VyrIPGMDistanceBodyBodyImpl>(VyrCreateDistanceBodyBodyLight(factory, topData, body1, body2));
  }
  VyrIPGMDistanceBodyBody* VyrPGMCreateDistanceBodyBodyLight(VyrGeoFactory* factory, VyrTopData* topData,
                                                             VyrDomain* domain1, VyrDomain* domain2,
                                                             VyrDistanceBodyBodyType type, VyrDistanceBodyBodyMode mode,
                                                             VyrSkillValue skill) override {
    return Wrap<VyrIPGMDistanceBodyBodyImpl>(
        VyrCreateDistanceBodyBodyLight(factory, topData, domain1, domain2, type, mode, skill));
  }
  VyrIPGMDistanceBodyBody* VyrPGMCreateDistanceBodyBodyLight(VyrGeoFactory* factory, VyrTopData* topData,
                                                             VyrBody* body1, VyrBody* body2,
                                                             VyrDistanceBodyBodyType type, VyrDistanceBodyBodyMode mode,
                                                             VyrSkillValue skill) override {
    return Wrap<VyrIPGMDistanceBodyBodyImpl>(
        VyrCreateDistanceBodyBodyLight(factory, topData, body1, body2, type, mode, skill));
  }
  VyrIKroDistancePointBody* VyrKroCreateDistancePointBody(VyrBody* body, VyrTopData* topData) override {
    return Wrap<VyrIKroDistancePointBodyImpl>(VyrCreateDistancePointBody(body, topData));
  }
  VyrIPGMDistancePointBody* VyrPGMCreateDistancePointBody(const VyrListPtrVyrCell& cells,
                                                          VyrTopData* topData) override {
    return Wrap<VyrIPGMDistancePointBodyImpl>(VyrCreateDistancePointBody(cells, topData));
  }
  VyrIPGMDistancePointBody* VyrPGMCreateDistancePointBody(VyrBody* body, VyrTopData* topData) override {
    return Wrap<VyrIPGMDistancePointBodyImpl>(VyrCreateDistancePointBody(body, topData));
  }
  VyrIPGMDistanceBodyBody* VyrPGMCreateDistanceBodyBodyOp(VyrGeoFactory* factory, VyrTopData* topData,
                                                          VyrListPtrVyrBody& bodies1,
                                                          VyrListPtrVyrBody& bodies2) override {
    return Wrap<VyrIPGMDistanceBodyBodyImpl>(VyrCreateDistanceBodyBodyOp(factory, topData, bodies1, bodies2));
  }
  VyrIPGMDistanceBodyBody* VyrPGMCreateDistanceBodyBodyOp(VyrGeoFactory* factory, VyrTopData* topData,
                                                          VyrListPtrVyrCell& cells1,
                                                          VyrListPtrVyrCell& cells2) override {
    return Wrap<VyrIPGMDistanceBodyBodyImpl>(VyrCreateDistanceBodyBodyOp(factory, topData, cells1, cells2));
  }
  VyrIPGMDistanceBodyBody* VyrPGMCreateDistanceBodyBodyOp(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body1,
                                                          VyrBody* body2) override {
    return Wrap<VyrIPGMDistanceBodyBodyImpl>(VyrCreateDistanceBodyBodyOp(factory, topData, body1, body2));
  }
  VyrIKroDistanceBodyBody* VyrKroCreateDistanceBodyBodyOp(VyrGeoFactory* factory, VyrTopData* topData,
                                                          VyrListPtrVyrBody& bodies1,
                                                          VyrListPtrVyrBody& bodies2) override {
    return Wrap<VyrIKroDistanceBodyBodyImpl>(VyrCreateDistanceBodyBodyOp(factory, topData, bodies1, bodies2));
  }
  VyrIKroDistanceBodyBody* VyrKroCreateDistanceBodyBodyOp(VyrGeoFactory* factory, VyrTopData* topData,
                                                          VyrListPtrVyrCell& cells1,
                                                          VyrListPtrVyrCell& cells2) override {
    return Wrap<VyrIKroDistanceBodyBodyImpl>(VyrCreateDistanceBodyBodyOp(factory, topData, cells1, cells2));
  }
  VyrIKroDistanceBodyBody* VyrKroCreateDistanceBodyBodyOp(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body1,
                                                          VyrBody* body2) override {
    return Wrap<VyrIKroDistanceBodyBodyImpl>(VyrCreateDistanceBodyBodyOp(factory, topData, body1, body2));
  }
  VyrIKroDistanceBodyBody* VyrKroCreateDistanceBodyBodyLight(VyrGeoFactory* factory, VyrTopData* topData,
                                                             VyrDomain* domain1, VyrDomain* domain2,
                                                             VyrDistanceBodyBodyType type, VyrDistanceBodyBodyMode mode,
                                                             VyrSkillValue skill) override {
    return Wrap<VyrIKroDistanceBodyBodyImpl>(
        VyrCreateDistanceBodyBodyLight(factory, topData, domain1, domain2, type, mode, skill));
  }
  VyrIKroDistanceBodyBody* VyrKroCreateDistanceBodyBodyLight(VyrGeoFactory* factory, VyrTopData* topData,
                                                             VyrCell* cell1, VyrCell* cell2,
                                                             VyrDistanceBodyBodyType type, VyrDistanceBodyBodyMode mode,
                                                             VyrSkillValue skill) override {
    return Wrap<VyrIKroDistanceBodyBodyImpl>(
        VyrCreateDistanceBodyBodyLight(factory, topData, cell1, cell2, type, mode, skill));
  }
  VyrIKroDistanceBodyBody* VyrKroCreateDistanceBodyBodyLight(VyrGeoFactory* factory, VyrTopData* topData,
                                                             VyrBody* body1, VyrBody* body2,
                                                             VyrDistanceBodyBodyType type, VyrDistanceBodyBodyMode mode,
                                                             VyrSkillValue skill) override {
    return Wrap<VyrIKroDistanceBodyBodyImpl>(
        VyrCreateDistanceBodyBodyLight(factory, topData, body1, body2, type, mode, skill));
  }
};
