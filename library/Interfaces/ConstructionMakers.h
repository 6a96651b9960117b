#pragma once

#include "ConstructionAdapters.h"
#include "PrimitiveFactories.h"
#include "VyrEdgeOperator.h"
#include "VyrFaceOperator.h"
#include "VyrSkinOperator.h"
#include "VyrVertexOperator.h"
#include "VyrWireOperator.h"
#include "Wrap.h"

// Makers of operators behind interfaces: vertices, edges, wires, skins and spheres.
template <class Base>
class ConstructionMakers : public Base {
public:
  VyrIPGMEdgeOperator* VyrPGMCreateEdgeOperator(VyrGeoFactory* factory, VyrTopData* topData, VyrCurve* curve,
                                                VyrBody* body) override {
    return Wrap<VyrIPGMEdgeOperatorImpl>(new VyrEdgeOperator(factory, topData, curve, body));
  }
  VyrIPGMEdgeOperator* VyrPGMCreateEdgeOperator(VyrGeoFactory* factory, VyrCurve* curve, VyrBody* body,
                                                VyrBodyFreezeMode freezeMode, VyrKroJournalList* journal) override {
    return Wrap<VyrIPGMEdgeOperatorImpl>(new VyrEdgeOperator(factory, curve, body, freezeMode, journal));
  }
  VyrIPGMEdgeOperator* VyrPGMCreateEdgeOperator(VyrGeoFactory* factory, VyrTopData* topData, VyrCurve* curve,
                                                const VyrCrvLimits& limits) override {
    return Wrap<VyrIPGMEdgeOperatorImpl>(VyrCreateEdgeOperator(factory, topData, curve, limits));
  }
  VyrIPGMFaceOperator* VyrPGMCreateFaceOperator(VyrGeoFactory* factory, VyrSurface* surface, VyrBody* body,
                                                VyrBodyFreezeMode freezeMode, VyrKroJournalList* journal) override {
    return Wrap<VyrIPGMFaceOperatorImpl>(new VyrFaceOperator(factory, surface, body, freezeMode, journal));
  }
  VyrIPGMFaceOperator* VyrPGMCreateFaceOperator(VyrGeoFactory* factory, VyrTopData* topData,
                                                VyrSurface* surface) override {
    return Wrap<VyrIPGMFaceOperatorImpl>(new VyrFaceOperator(factory, topData, surface));
  }
  VyrIPGMFaceOperator* VyrPGMCreateFaceOperator(VyrGeoFactory* factory, int count, VyrPCurve* const* pcurves,
                                                VyrBody* body, VyrBodyFreezeMode freezeMode,
                                                VyrKroJournalList* journal) override {
    return Wrap<VyrIPGMFaceOperatorImpl>(new VyrFaceOperator(factory, count, pcurves, body, freezeMode, journal));
  }
  VyrIPGMFaceOperator* VyrPGMCreateFaceOperator(VyrGeoFactory* factory, VyrTopData* topData, int count,
                                                VyrPCurve* const* pcurves) override {
    return Wrap<VyrIPGMFaceOperatorImpl>(new VyrFaceOperator(factory, topData, count, pcurves));
  }
  const std::string* GetRemoveFacesInShellOperatorId() override { return &VyrOperatorId_VyrRemoveFacesInShell; }
  VyrIPGMRemoveFacesInShell* VyrPGMCreateRemoveFacesInShell(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body,
                                                            VyrListPtrVyrCell* faces) override {
    return Wrap<VyrIPGMRemoveFacesInShellImpl>(VyrCreateRemoveFacesInShell(factory, topData, body, faces));
  }
  VyrIPGMSkinOperator* VyrPGMCreateSkinOperator(VyrGeoFactory* factory, VyrSurface* surface, VyrBody* body,
                                                VyrBodyFreezeMode freezeMode, VyrKroJournalList* journal) override {
    return Wrap<VyrIPGMSkinOperatorImpl>(new VyrSkinOperator(factory, surface, body, freezeMode, journal));
  }
  VyrIPGMSkinOperator* VyrPGMCreateSkinOperator(VyrGeoFactory* factory, VyrTopData* topData,
                                                VyrSurface* surface) override {
    return Wrap<VyrIPGMSkinOperatorImpl>(new VyrSkinOperator(factory, topData, surface));
  }
  VyrIPGMSkinOperator* VyrPGMCreateSkinOperator(VyrGeoFactory* factory, int count, VyrPCurve** pcurves,
                                                VyrCrvLimits* limits, short* orientations, VyrBody* body,
                                                VyrBodyFreezeMode freezeMode, VyrKroJournalList* journal) override {
    return Wrap<VyrIPGMSkinOperatorImpl>(
        new VyrSkinOperator(factory, count, pcurves, limits, orientations, body, freezeMode, journal));
  }
  VyrIPGMSkinOperator* VyrPGMCreateSkinOperator(VyrGeoFactory* factory, VyrTopData* topData, int count,
                                                VyrPCurve** pcurves, VyrCrvLimits* limits,
                                                short* orientations) override {
    return Wrap<VyrIPGMSkinOperatorImpl>(new VyrSkinOperator(factory, topData, count, pcurves, limits, orientations));
  }
  VyrIPGMSkinOperator* VyrPGMCreateSkinOperator(VyrGeoFactory* factory, VyrPlane* plane, VyrMathBox& box, VyrBody* body,
                                                VyrBodyFreezeMode freezeMode, VyrKroJournalList* journal) override {
    return Wrap<VyrIPGMSkinOperatorImpl>(new VyrSkinOperator(factory, plane, box, body, freezeMode, journal));
  }
  VyrIPGMSkinOperator* VyrPGMCreateSkinOperator(VyrGeoFactory* factory, VyrTopData* topData, VyrPlane* plane,
                                                VyrMathBox& box) override {
    return Wrap<VyrIPGMSkinOperatorImpl>(new VyrSkinOperator(factory, topData, plane, box));
  }
  VyrIPGMSkinOperator* VyrPGMCreateSkinOperator(VyrGeoFactory* factory, int count, VyrPCurve** pcurves,
                                                VyrCrvLimits* limits, VyrBody* body, VyrBodyFreezeMode freezeMode,
                                                VyrKroJournalList* journal) override {
    return Wrap<VyrIPGMSkinOperatorImpl>(
        new VyrSkinOperator(factory, count, pcurves, limits, body, freezeMode, journal));
  }
  VyrIPGMSkinOperator* VyrPGMCreateSkinOperator(VyrGeoFactory* factory, VyrTopData* topData, int count,
                                                VyrPCurve** pcurves, VyrCrvLimits* limits) override {
    return Wrap<VyrIPGMSkinOperatorImpl>(new VyrSkinOperator(factory, topData, count, pcurves, limits));
  }
  VyrIPGMSkinOperator* VyrPGMCreateSkinOperator(VyrGeoFactory* factory, int count, VyrPCurve** pcurves, VyrBody* body,
                                                VyrBodyFreezeMode freezeMode, VyrKroJournalList* journal) override {
    return Wrap<VyrIPGMSkinOperatorImpl>(new VyrSkinOperator(factory, count, pcurves, body, freezeMode, journal));
  }
  VyrIPGMSkinOperator* VyrPGMCreateSkinOperator(VyrGeoFactory* factory, int count, VyrPCurve** pcurves,
                                                short* orientations, VyrBody* body, VyrBodyFreezeMode freezeMode,
                                                VyrKroJournalList* journal) override {
    return Wrap<VyrIPGMSkinOperatorImpl>(
        new VyrSkinOperator(factory, count, pcurves, orientations, body, freezeMode, journal));
  }
  VyrIKroSolidSphere* VyrKroCreateSolidSphere(VyrGeoFactory* factory, VyrTopData* topData, const VyrMathPoint& centre,
                                              double radius) override {
    return Wrap<VyrIKroSolidSphereImpl>(VyrCreateSolidSphere(factory, topData, centre, radius));
  }
  VyrIPGMSolidSphere* VyrPGMCreateSolidSphere(VyrGeoFactory* factory, VyrTopData* topData, const VyrMathPoint& centre,
                                              double radius) override {
    return Wrap<VyrIPGMSolidSphereImpl>(VyrCreateSolidSphere(factory, topData, centre, radius));
  }
  VyrIKroTopSkin* VyrKroCreateTopSkin(VyrGeoFactory* factory, VyrTopData* topData, VyrSurface* surface,
                                      const VyrSurLimits* limits) override {
    return Wrap<VyrIKroTopSkinImpl>(VyrCreateTopSkin(factory, topData, surface, limits));
  }
  VyrIKroTopSkin* VyrKroCreateTopSkin(VyrGeoFactory* factory, VyrTopData* topData, VyrSurface* surface, int n,
                                      VyrPCurve** pcurves, VyrCrvLimits* limits, short* orientations) override {
    return Wrap<VyrIKroTopSkinImpl>(VyrCreateTopSkin(factory, topData, surface, n, pcurves, limits, orientations));
  }
  VyrIPGMTopSkin* VyrPGMCreateTopSkin(VyrGeoFactory* factory, VyrTopData* topData, VyrPlane* surface,
                                      VyrMathBox& limits) override {
    return Wrap<VyrIPGMTopSkinImpl>(VyrCreateTopSkin(factory, topData, surface, limits));
  }
  VyrIPGMTopSkin* VyrPGMCreateTopSkin(VyrGeoFactory* factory, VyrTopData* topData, VyrSurface* surface,
                                      const VyrSurLimits* limits) override {
    return Wrap<VyrIPGMTopSkinImpl>(VyrCreateTopSkin(factory, topData, surface, limits));
  }
  VyrIPGMTopSkin* VyrPGMCreateTopSkin(VyrGeoFactory* factory, VyrTopData* topData, VyrSurface* surface, int n,
                                      VyrPCurve** pcurves, VyrCrvLimits* limits, short* orientations) override {
    return Wrap<VyrIPGMTopSkinImpl>(VyrCreateTopSkin(factory, topData, surface, n, pcurves, limits, orientations));
  }
  VyrBody* VyrCreateSkin(VyrGeoFactory* factory, VyrTopData* topData, VyrSurface* surface,
                         const VyrSurLimits* limits) override {
    return ::VyrCreateSkin(factory, topData, surface, limits);
  }
  VyrIPGMTopSkin* VyrPGMCreateTopOldSkin(VyrGeoFactory* factory, VyrTopData* topData, VyrPlane* plane, VyrMathBox& box,
                                         VyrBody* target) override {
    return Wrap<VyrIPGMTopSkinImpl>(VyrCreateTopOldSkin(factory, topData, plane, box, target));
  }
  VyrIPGMTopSkin* VyrPGMCreateTopOldSkin(VyrGeoFactory* factory, VyrTopData* topData, VyrSurface* surface, int n,
                                         VyrPCurve** pcurves, VyrBody* target) override {
    return Wrap<VyrIPGMTopSkinImpl>(VyrCreateTopOldSkin(factory, topData, surface, n, pcurves, target));
  }
  VyrIPGMTopSkin* VyrPGMCreateTopOldSkin(VyrGeoFactory* factory, VyrTopData* topData, VyrSurface* surface, int n,
                                         VyrPCurve** pcurves, VyrCrvLimits* limits, VyrBody* target) override {
    return Wrap<VyrIPGMTopSkinImpl>(VyrCreateTopOldSkin(factory, topData, surface, n, pcurves, limits, target));
  }
  VyrIKroTopVertex* VyrKroCreateTopVertex(VyrGeoFactory* factory, VyrTopData* topData, VyrPoint* point) override {
    return Wrap<VyrIKroTopVertexImpl>(VyrCreateTopVertex(factory, topData, point));
  }
  VyrBody* VyrCreateVertex(VyrGeoFactory* factory, VyrTopData* topData, VyrPoint* point) override {
    return ::VyrCreateVertex(factory, topData, point);
  }
  VyrIPGMTopVertex* VyrPGMCreateTopVertex(VyrGeoFactory* factory, VyrTopData* topData, VyrPoint* point) override {
    return Wrap<VyrIPGMTopVertexImpl>(VyrCreateTopVertex(factory, topData, point));
  }
  VyrIPGMVertexOperator* VyrPGMCreateVertexOperator(VyrGeoFactory* factory, VyrPoint* point, VyrBody* body,
                                                    VyrBodyFreezeMode freezeMode, VyrKroJournalList* journal) override {
    return Wrap<VyrIPGMVertexOperatorImpl>(new VyrVertexOperator(factory, point, body, freezeMode, journal));
  }
  VyrIPGMVertexOperator* VyrPGMCreateVertexOperator(VyrGeoFactory* factory, VyrTopData* topData,
                                                    VyrPoint* point) override {
    return Wrap<VyrIPGMVertexOperatorImpl>(new VyrVertexOperator(factory, topData, point));
  }
  VyrIKroTopWire* VyrKroCreateTopWire(VyrGeoFactory* factory, VyrTopData* topData, int n, VyrCurve** curves,
                                      VyrCrvLimits* limits, short* orientations) override {
    return Wrap<VyrIKroTopWireImpl>(VyrCreateTopWire(factory, topData, n, curves, limits, orientations));
  }
  VyrBody* VyrCreateWire(VyrGeoFactory* factory, VyrTopData* topData, int n, VyrCurve** curves, VyrCrvLimits* limits,
                         short* orientations) override {
    return ::VyrCreateWire(factory, topData, n, curves, limits, orientations);
  }
  VyrIPGMTopWireExtr* VyrPGMCreateTopWire(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire, VyrVertex* vertex,
                                          VyrCurve* curve) override {
    return Wrap<VyrIPGMTopWireExtrImpl>(VyrCreateTopWire(factory, topData, wire, vertex, curve));
  }
  VyrIPGMTopWire* VyrPGMCreateTopWire(VyrGeoFactory* factory, VyrTopData* topData, int n, VyrCurve** curves,
                                      VyrCrvLimits* limits, short* orientations) override {
    return Wrap<VyrIPGMTopWireImpl>(VyrCreateTopWire(factory, topData, n, curves, limits, orientations));
  }
  VyrIPGMTopWireExtr* VyrPGMCreateTopOldWire(VyrGeoFactory* factory, VyrTopData* topData, int n, VyrCurve** curves,
                                             VyrCrvLimits* limits, short* orientations) override {
    return Wrap<VyrIPGMTopWireExtrImpl>(VyrCreateTopOldWire(factory, topData, n, curves, limits, orientations));
  }
  VyrIPGMWireOperator* VyrPGMCreateWireOperator(VyrGeoFactory* factory, int count, VyrCurve** curves,
                                                VyrCrvLimits* limits, short* orientations, VyrBody* body,
                                                VyrBodyFreezeMode freezeMode, VyrKroJournalList* journal) override {
    return Wrap<VyrIPGMWireOperatorImpl>(
        new VyrWireOperator(factory, count, curves, limits, orientations, body, freezeMode, journal));
  }
  VyrIPGMWireOperator* VyrPGMCreateWireOperator(VyrGeoFactory* factory, VyrTopData* topData, int count,
                                                VyrCurve** curves, VyrCrvLimits* limits, short* orientations) override {
    return Wrap<VyrIPGMWireOperatorImpl>(new VyrWireOperator(factory, topData, count, curves, limits, orientations));
  }
  VyrIPGMWireOperator* VyrPGMCreateWireOperator(VyrGeoFactory* factory, VyrCurve* curve, const VyrCrvLimits& limits,
                                                short orientation, VyrBody* body, VyrBodyFreezeMode freezeMode,
                                                VyrKroJournalList* journal) override {
    return Wrap<VyrIPGMWireOperatorImpl>(
        new VyrWireOperator(factory, curve, limits, orientation, body, freezeMode, journal));
  }
  VyrIPGMWireOperator* VyrPGMCreateWireOperator(VyrGeoFactory* factory, int count, VyrCurve** curves, VyrBody* body,
                                                VyrBodyFreezeMode freezeMode, VyrKroJournalList* journal) override {
    return Wrap<VyrIPGMWireOperatorImpl>(new VyrWireOperator(factory, count, curves, body, freezeMode, journal));
  }
  VyrIPGMWireOperator* VyrPGMCreateWireOperator(VyrGeoFactory* factory, VyrCurve* curve, VyrBody* body,
                                                VyrBodyFreezeMode freezeMode, VyrKroJournalList* journal) override {
    return Wrap<VyrIPGMWireOperatorImpl>(new VyrWireOperator(factory, curve, body, freezeMode, journal));
  }
  VyrIPGMWireOperator* VyrPGMCreateWireOperator(VyrGeoFactory* factory, int count, VyrCurve** curves,
                                                short* orientations, VyrBody* body, VyrBodyFreezeMode freezeMode,
                                                VyrKroJournalList* journal) override {
    return Wrap<VyrIPGMWireOperatorImpl>(
        new VyrWireOperator(factory, count, curves, orientations, body, freezeMode, journal));
  }
  VyrIPGMWireOperator* VyrPGMCreateWireOperator(VyrGeoFactory* factory, VyrBody* wire, VyrVertex* vertex,
                                                VyrCurve* curve, VyrBodyFreezeMode mode,
                                                VyrKroJournalList* journal) override {
    return Wrap<VyrIPGMWireOperatorImpl>(new VyrWireOperator(factory, wire, vertex, curve, mode, journal));
  }
  VyrIPGMWireOperator* VyrPGMCreateWireOperator(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire,
                                                VyrVertex* vertex, VyrCurve* curve) override {
    return Wrap<VyrIPGMWireOperatorImpl>(new VyrWireOperator(factory, topData, wire, vertex, curve));
  }
  VyrIPGMWireOperator* VyrPGMCreateWireOperator(VyrGeoFactory* factory, VyrBody* wire, VyrCurve* curve,
                                                short orientation, VyrBodyFreezeMode freezeMode,
                                                VyrKroJournalList* journal) override {
    return Wrap<VyrIPGMWireOperatorImpl>(new VyrWireOperator(factory, wire, curve, orientation, freezeMode, journal));
  }
  VyrIKroRemoveFacesInShell* VyrKroCreateRemoveFacesInShell(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body,
                                                            VyrListPtrVyrCell* faces) override {
    return Wrap<VyrIKroRemoveFacesInShellImpl>(VyrCreateRemoveFacesInShell(factory, topData, body, faces));
  }
  VyrIKroSolidSphere* VyrKroTopCreateSolidSphere(VyrGeoFactory* factory, VyrTopData* topData,
                                                 const VyrMathPoint& centre, double radius) override {
    return Wrap<VyrIKroSolidSphereImpl>(VyrTopCreateSolidSphere(factory, topData, centre, radius));
  }
  VyrIPGMSolidSphere* VyrPGMTopCreateSolidSphere(VyrGeoFactory* factory, VyrTopData* topData,
                                                 const VyrMathPoint& centre, double radius) override {
    return Wrap<VyrIPGMSolidSphereImpl>(VyrTopCreateSolidSphere(factory, topData, centre, radius));
  }
};
