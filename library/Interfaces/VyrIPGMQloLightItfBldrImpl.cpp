#include "VyrIPGMQloLightItfBldr.h"

#include "BodiesFromCells.h"
#include "CellBoxes.h"
#include "ComplementaryCell.h"
#include "ConstructionAdapters.h"
#include "CreateExtrapolParallelTool.h"
#include "DistanceAdapters.h"
#include "EdgeCurveUtilities.h"
#include "FaceBorders.h"
#include "FaceChecks.h"
#include "HybridAdapters.h"
#include "HybridFactories.h"
#include "LocalAngles.h"
#include "ParallelAdapters.h"
#include "PrimitiveFactories.h"
#include "ServiceAdapters.h"
#include "SkinChecks.h"
#include "SkinErrors.h"
#include "SplitFactories.h"
#include "TrimFactories.h"
#include "VyrCompositeLaw.h"
#include "VyrCreateTopAssemble.h"
#include "VyrCreateTopCircle.h"
#include "VyrCreateTopDistanceTools.h"
#include "VyrCreateTopHealOperator.h"
#include "VyrCreateTopParallel.h"
#include "VyrDistanceBodyBody.h"
#include "VyrDistanceBodyBody2.h"
#include "VyrDistanceMinBodyBody.h"
#include "VyrDistancePointBody.h"
#include "VyrDynMassProperties1DOnEdgeKro.h"
#include "VyrEdgeOperator.h"
#include "VyrEuclidianDistanceTool.h"
#include "VyrExtrapParCornerTool.h"
#include "VyrExtrapParTangencyTool.h"
#include "VyrExtrapolOpWireOnShell.h"
#include "VyrFaceOperator.h"
#include "VyrFillDictionary.h"
#include "VyrLayDownOperator.h"
#include "VyrOperatorIds.h"
#include "VyrSelectEdgeOpe.h"
#include "VyrSimplifyToolSetters.h"
#include "VyrSketchGeodesic.h"
#include "VyrSkinOperator.h"
#include "VyrSplitBySurfaceOperator.h"
#include "VyrToolBehind.h"
#include "VyrTopBoundaryHomogenize.h"
#include "VyrTopCoincidentEdgesFinder.h"
#include "VyrTopCurveChecker.h"
#include "VyrTopGeodesicDistanceTool.h"
#include "VyrTopGeodesicPtPt.h"
#include "VyrTopParallelFreeze.h"
#include "VyrTopProjection.h"
#include "VyrVertexOperator.h"
#include "VyrWireAnalysis.h"
#include "VyrWireOperator.h"
#include "VyrWireStatus.h"
#include "Wrap.h"

namespace {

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

class VyrIPGMQloLightItfBldrImpl final : public VyrIPGMQloLightItfBldr {
public:
  VYR_META_CLASS(VyrIPGMQloLightItfBldrImpl, VyrIPGMQloLightItfBldr)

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
  VyrIKroDistanceTool* VyrKroCreateTopGeodesicDistanceTool(VyrGeoFactory* factory, VyrTopData* topData,
                                                           short orientation, VyrLaw* law) override {
    return Ask<VyrIKroDistanceTool>(VyrCreateTopGeodesicDistanceTool(factory, topData, orientation, law),
                                    IID_VyrIKroDistanceTool);
  }
  VyrIKroHybAssemble* VyrKroCreateNewTopAssemble(VyrGeoFactory* factory, VyrTopData* topData,
                                                 VyrListPtrVyrBody* bodies) override {
    return Wrap<VyrIKroHybAssembleImpl>(VyrCreateNewTopAssemble(factory, topData, bodies));
  }
  VyrIKroHybAssemble* VyrKroCreateTopAssemble(VyrGeoFactory* factory, VyrTopData* topData,
                                              VyrListPtrVyrBody* bodies) override {
    return Wrap<VyrIKroHybAssembleImpl>(VyrCreateTopAssemble(factory, topData, bodies));
  }
  VyrIPGMHybAssemble* VyrPGMCreateNewTopAssemble(VyrGeoFactory* factory, VyrTopData* topData,
                                                 VyrListPtrVyrBody* bodies) override {
    return Wrap<VyrIPGMHybAssembleImpl>(VyrCreateNewTopAssemble(factory, topData, bodies));
  }
  VyrIPGMHybAssemble* VyrPGMCreateTopAssemble(VyrGeoFactory* factory, VyrTopData* topData,
                                              VyrListPtrVyrBody* bodies) override {
    return Wrap<VyrIPGMHybAssembleImpl>(VyrCreateTopAssemble(factory, topData, bodies));
  }
  VyrIKroHybBoundary* VyrKroCreateTopBoundary(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body,
                                              VyrDomain* domain, VyrCell* cell, VyrHybPropagateMode mode) override {
    return Wrap<VyrIKroHybBoundaryImpl>(VyrCreateTopBoundary(factory, topData, body, domain, cell, mode));
  }
  VyrIPGMHybBoundary* VyrPGMCreateTopBoundary(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body,
                                              VyrDomain* domain, VyrCell* cell, VyrHybPropagateMode mode) override {
    return Wrap<VyrIPGMHybBoundaryImpl>(VyrCreateTopBoundary(factory, topData, body, domain, cell, mode));
  }
  VyrIKroHybDisconnect* VyrKroCreateTopDisconnect(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body,
                                                  VyrBody* disconnectingBody, VyrBody* cuttingBody) override {
    return Wrap<VyrIKroHybDisconnectImpl>(
        VyrCreateTopDisconnect(factory, topData, body, disconnectingBody, cuttingBody));
  }
  VyrIPGMHybDisconnect* VyrPGMCreateTopDisconnect(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body,
                                                  VyrBody* disconnectingBody, VyrBody* cuttingBody) override {
    return Wrap<VyrIPGMHybDisconnectImpl>(
        VyrCreateTopDisconnect(factory, topData, body, disconnectingBody, cuttingBody));
  }
  VyrIKroHybDisconnect* VyrKroCreateTopDisconnectShell(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body,
                                                       VyrBody* disconnectingBody) override {
    return Wrap<VyrIKroHybDisconnectImpl>(VyrCreateTopDisconnectShell(factory, topData, body, disconnectingBody));
  }
  VyrIKroHybDisconnect* VyrKroCreateTopDisconnectWire(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire,
                                                      VyrBody* disconnectingBody) override {
    return Wrap<VyrIKroHybDisconnectImpl>(VyrCreateTopDisconnectWire(factory, topData, wire, disconnectingBody));
  }
  VyrIPGMHybDisconnect* VyrPGMCreateTopDisconnectShell(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body,
                                                       VyrBody* disconnectingBody) override {
    return Wrap<VyrIPGMHybDisconnectImpl>(VyrCreateTopDisconnectShell(factory, topData, body, disconnectingBody));
  }
  VyrIPGMHybDisconnect* VyrPGMCreateTopDisconnectWire(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire,
                                                      VyrBody* disconnectingBody) override {
    return Wrap<VyrIPGMHybDisconnectImpl>(VyrCreateTopDisconnectWire(factory, topData, wire, disconnectingBody));
  }
  VyrIKroHybIntersect* VyrKroCreateTopIntersect(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body1,
                                                VyrBody* body2) override {
    return Wrap<VyrIKroHybIntersectImpl>(VyrCreateTopIntersect(factory, topData, body1, body2));
  }
  VyrIPGMHybIntersect* VyrPGMCreateTopIntersect(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body1,
                                                VyrBody* body2) override {
    return Wrap<VyrIPGMHybIntersectImpl>(VyrCreateTopIntersect(factory, topData, body1, body2));
  }
  VyrIKroHybProject* VyrKroCreateTopProject(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body,
                                            VyrBody* support, VyrMathDirection* direction) override {
    return Wrap<VyrIKroHybProjectImpl>(VyrCreateTopProject(factory, topData, body, support, direction));
  }
  VyrIPGMHybProject* VyrPGMCreateTopProject(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body,
                                            VyrBody* support, VyrMathDirection* direction) override {
    return Wrap<VyrIPGMHybProjectImpl>(VyrCreateTopProject(factory, topData, body, support, direction));
  }
  VyrIPGMHybProject* VyrPGMCreateTopPoseSur(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body,
                                            VyrBody* support) override {
    return Wrap<VyrIPGMHybProjectImpl>(VyrCreateTopPoseSur(factory, topData, body, support));
  }
  VyrIKroHybSplit* VyrKroCreateTopSplitWireWithKeepRemove(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire,
                                                          VyrBody* splittingBody) override {
    return Wrap<VyrIKroHybSplitImpl>(VyrCreateTopSplitWireWithKeepRemove(factory, topData, wire, splittingBody));
  }
  VyrIKroHybSplit* VyrKroCreateTopSplitShellWithKeepRemove(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* shell,
                                                           VyrBody* splittingBody) override {
    return Wrap<VyrIKroHybSplitImpl>(VyrCreateTopSplitShellWithKeepRemove(factory, topData, shell, splittingBody));
  }
  VyrIKroHybSplit* VyrKroCreateTopSplitShellWithKeepRemove(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* shell,
                                                           VyrBody* splittingBody,
                                                           VyrHybExtrapolationMode extrapolation) override {
    return Wrap<VyrIKroHybSplitImpl>(
        VyrCreateTopSplitShellWithKeepRemove(factory, topData, shell, splittingBody, extrapolation));
  }
  VyrIKroHybSplit* VyrKroCreateTopSplitShellWithKeepRemove(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* shell,
                                                           VyrBody* splittingBody,
                                                           VyrHybExtrapolationMode extrapolation,
                                                           double tolerance) override {
    return Wrap<VyrIKroHybSplitImpl>(
        VyrCreateTopSplitShellWithKeepRemove(factory, topData, shell, splittingBody, extrapolation, tolerance));
  }
  VyrIKroHybSplit* VyrKroCreateTopSplitShell(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* shell,
                                             VyrBody* splittingBody, VyrHybSelectionMode selection,
                                             VyrHybExtrapolationMode extrapolation) override {
    return Wrap<VyrIKroHybSplitImpl>(
        VyrCreateTopSplitShell(factory, topData, shell, splittingBody, selection, extrapolation));
  }
  VyrIKroHybSplit* VyrKroCreateTopSplitShell(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* shell,
                                             VyrBody* splittingBody, VyrHybSelectionMode selection,
                                             VyrHybExtrapolationMode extrapolation, double tolerance) override {
    return Wrap<VyrIKroHybSplitImpl>(
        VyrCreateTopSplitShell(factory, topData, shell, splittingBody, selection, extrapolation, tolerance));
  }
  VyrIPGMHybSplit* VyrPGMCreateTopSplitWireWithKeepRemove(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire,
                                                          VyrBody* splittingBody) override {
    return Wrap<VyrIPGMHybSplitImpl>(VyrCreateTopSplitWireWithKeepRemove(factory, topData, wire, splittingBody));
  }
  VyrIPGMHybSplit* VyrPGMCreateTopSplitShellWithKeepRemove(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* shell,
                                                           VyrBody* splittingBody) override {
    return Wrap<VyrIPGMHybSplitImpl>(VyrCreateTopSplitShellWithKeepRemove(factory, topData, shell, splittingBody));
  }
  VyrIPGMHybSplit* VyrPGMCreateTopSplitShellWithKeepRemove(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* shell,
                                                           VyrBody* splittingBody,
                                                           VyrHybExtrapolationMode extrapolation) override {
    return Wrap<VyrIPGMHybSplitImpl>(
        VyrCreateTopSplitShellWithKeepRemove(factory, topData, shell, splittingBody, extrapolation));
  }
  VyrIPGMHybSplit* VyrPGMCreateTopSplitShellWithKeepRemove(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* shell,
                                                           VyrBody* splittingBody,
                                                           VyrHybExtrapolationMode extrapolation,
                                                           double tolerance) override {
    return Wrap<VyrIPGMHybSplitImpl>(
        VyrCreateTopSplitShellWithKeepRemove(factory, topData, shell, splittingBody, extrapolation, tolerance));
  }
  VyrIPGMHybSplit* VyrPGMCreateTopSplitWire(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire,
                                            VyrBody* splittingBody, VyrHybSelectionMode selection) override {
    return Wrap<VyrIPGMHybSplitImpl>(VyrCreateTopSplitWire(factory, topData, wire, splittingBody, selection));
  }
  VyrIPGMHybSplit* VyrPGMCreateTopSplitShell(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* shell,
                                             VyrBody* splittingBody, VyrHybSelectionMode selection,
                                             VyrHybExtrapolationMode extrapolation) override {
    return Wrap<VyrIPGMHybSplitImpl>(
        VyrCreateTopSplitShell(factory, topData, shell, splittingBody, selection, extrapolation));
  }
  VyrIPGMHybSplit* VyrPGMCreateTopSplitShell(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* shell,
                                             VyrBody* splittingBody, VyrHybSelectionMode selection,
                                             VyrHybExtrapolationMode extrapolation, double tolerance) override {
    return Wrap<VyrIPGMHybSplitImpl>(
        VyrCreateTopSplitShell(factory, topData, shell, splittingBody, selection, extrapolation, tolerance));
  }
  VyrIKroHybSplit* VyrKroCreateTopSplitWire(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire,
                                            VyrBody* splittingBody, VyrHybSelectionMode selection) override {
    return Wrap<VyrIKroHybSplitImpl>(VyrCreateTopSplitWire(factory, topData, wire, splittingBody, selection));
  }
  VyrIKroHybSplit* VyrKroCreateTopSplit(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* bodyToSplit, short side,
                                        VyrBody* splittingBody, VyrBody* cuttingBody) override {
    return Wrap<VyrIKroHybSplitImpl>(
        VyrCreateTopSplit(factory, topData, bodyToSplit, side, splittingBody, cuttingBody));
  }
  VyrIPGMHybSplit* VyrPGMCreateTopSplit(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* bodyToSplit, short side,
                                        VyrBody* splittingBody, VyrBody* cuttingBody) override {
    return Wrap<VyrIPGMHybSplitImpl>(
        VyrCreateTopSplit(factory, topData, bodyToSplit, side, splittingBody, cuttingBody));
  }
  VyrIPGMHybSplit* VyrPGMCreateTopSplit(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* bodyToSplit,
                                        VyrBody* splittingBody, VyrBody* cuttingBody) override {
    return Wrap<VyrIPGMHybSplitImpl>(VyrCreateTopSplit(factory, topData, bodyToSplit, splittingBody, cuttingBody));
  }
  VyrIKroHybSplit* VyrKroCreateTopSplitOnSupport(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire, short side,
                                                 VyrBody* cuttingWire, VyrBody* support) override {
    return Wrap<VyrIKroHybSplitImpl>(VyrCreateTopSplitOnSupport(factory, topData, wire, side, cuttingWire, support));
  }
  VyrIPGMHybSplit* VyrPGMCreateTopSplitOnSupport(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire, short side,
                                                 VyrBody* cuttingWire, VyrBody* support) override {
    return Wrap<VyrIPGMHybSplitImpl>(VyrCreateTopSplitOnSupport(factory, topData, wire, side, cuttingWire, support));
  }
  VyrIKroHybSplit* VyrKroCreateTopNewSplitShell(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* shell,
                                                VyrBody* splittingBody, VyrHybSelectionMode selection,
                                                VyrHybExtrapolationMode extrapolation, double tolerance) override {
    return Wrap<VyrIKroHybSplitImpl>(
        VyrCreateTopNewSplitShell(factory, topData, shell, splittingBody, selection, extrapolation, tolerance, 0));
  }
  VyrIKroHybSplit* VyrKroCreateTopNewSplitWire(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire,
                                               VyrBody* splittingBody, VyrHybSelectionMode selection) override {
    return Wrap<VyrIKroHybSplitImpl>(VyrCreateTopNewSplitWire(factory, topData, wire, splittingBody, selection));
  }
  VyrIPGMHybSplit* VyrPGMCreateTopNewSplitShell(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* shell,
                                                VyrBody* splittingBody, VyrHybSelectionMode selection,
                                                VyrHybExtrapolationMode extrapolation, double tolerance,
                                                unsigned char singleExtrapolation) override {
    return Wrap<VyrIPGMHybSplitImpl>(VyrCreateTopNewSplitShell(factory, topData, shell, splittingBody, selection,
                                                               extrapolation, tolerance, singleExtrapolation));
  }
  VyrIPGMHybSplit* VyrPGMCreateTopNewSplitShell(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* shell,
                                                VyrBody* splittingBody, VyrHybSelectionMode selection,
                                                VyrHybExtrapolationMode extrapolation, double tolerance) override {
    return Wrap<VyrIPGMHybSplitImpl>(
        VyrCreateTopNewSplitShell(factory, topData, shell, splittingBody, selection, extrapolation, tolerance, 0));
  }
  VyrIPGMHybSplit* VyrPGMCreateTopNewSplitWire(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire,
                                               VyrBody* splittingBody, VyrHybSelectionMode selection) override {
    return Wrap<VyrIPGMHybSplitImpl>(VyrCreateTopNewSplitWire(factory, topData, wire, splittingBody, selection));
  }
  VyrIKroHybTrim* VyrKroCreateTopTrimWireWithKeepRemove(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire1,
                                                        VyrBody* wire2) override {
    return Wrap<VyrIKroHybTrimImpl>(VyrCreateTopTrimWireWithKeepRemove(factory, topData, wire1, wire2));
  }
  VyrIKroHybTrim* VyrKroCreateTopTrimShellWithKeepRemove(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* shell1,
                                                         VyrBody* shell2) override {
    return Wrap<VyrIKroHybTrimImpl>(VyrCreateTopTrimShellWithKeepRemove(factory, topData, shell1, shell2));
  }
  VyrIKroHybTrim* VyrKroCreateTopTrimShellWithKeepRemove(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* shell1,
                                                         VyrBody* shell2,
                                                         VyrHybExtrapolationMode extrapolation) override {
    return Wrap<VyrIKroHybTrimImpl>(
        VyrCreateTopTrimShellWithKeepRemove(factory, topData, shell1, shell2, extrapolation));
  }
  VyrIKroHybTrim* VyrKroCreateTopTrimWire(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire1, VyrBody* wire2,
                                          VyrHybSelectionMode selection) override {
    return Wrap<VyrIKroHybTrimImpl>(VyrCreateTopTrimWire(factory, topData, wire1, wire2, selection));
  }
  VyrIKroHybTrim* VyrKroCreateTopTrimShell(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* shell1,
                                           VyrBody* shell2, VyrHybSelectionMode selection,
                                           VyrHybExtrapolationMode extrapolation) override {
    return Wrap<VyrIKroHybTrimImpl>(VyrCreateTopTrimShell(factory, topData, shell1, shell2, selection, extrapolation));
  }
  VyrIPGMHybTrim* VyrPGMCreateTopTrimWireWithKeepRemove(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire1,
                                                        VyrBody* wire2) override {
    return Wrap<VyrIPGMHybTrimImpl>(VyrCreateTopTrimWireWithKeepRemove(factory, topData, wire1, wire2));
  }
  VyrIPGMHybTrim* VyrPGMCreateTopTrimShellWithKeepRemove(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* shell1,
                                                         VyrBody* shell2) override {
    return Wrap<VyrIPGMHybTrimImpl>(VyrCreateTopTrimShellWithKeepRemove(factory, topData, shell1, shell2));
  }
  VyrIPGMHybTrim* VyrPGMCreateTopTrimShellWithKeepRemove(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* shell1,
                                                         VyrBody* shell2,
                                                         VyrHybExtrapolationMode extrapolation) override {
    return Wrap<VyrIPGMHybTrimImpl>(
        VyrCreateTopTrimShellWithKeepRemove(factory, topData, shell1, shell2, extrapolation));
  }
  VyrIPGMHybTrim* VyrPGMCreateTopTrimWire(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire1, VyrBody* wire2,
                                          VyrHybSelectionMode selection) override {
    return Wrap<VyrIPGMHybTrimImpl>(VyrCreateTopTrimWire(factory, topData, wire1, wire2, selection));
  }
  VyrIPGMHybTrim* VyrPGMCreateTopTrimShellWithWirePositionning(VyrGeoFactory* factory, VyrTopData* topData,
                                                               VyrBody* shell1, VyrBody* shell2,
                                                               VyrBody* positioningBody,
                                                               VyrHybSelectionMode selection) override {
    return Wrap<VyrIPGMHybTrimImpl>(
        VyrCreateTopTrimShellWithWirePositionning(factory, topData, shell1, shell2, positioningBody, selection));
  }
  VyrIPGMHybTrim* VyrPGMCreateTopTrimShell(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* shell1,
                                           VyrBody* shell2, VyrHybSelectionMode selection,
                                           VyrHybExtrapolationMode extrapolation) override {
    return Wrap<VyrIPGMHybTrimImpl>(VyrCreateTopTrimShell(factory, topData, shell1, shell2, selection, extrapolation));
  }
  VyrIKroHybTrim* VyrKroCreateTopTrim(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body1, short side1,
                                      VyrBody* body2, short side2, VyrBody* cuttingBody) override {
    return Wrap<VyrIKroHybTrimImpl>(VyrCreateTopTrim(factory, topData, body1, side1, body2, side2, cuttingBody));
  }
  VyrIPGMHybTrim* VyrPGMCreateTopTrim(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body1, short side1,
                                      VyrBody* body2, short side2, VyrBody* cuttingBody) override {
    return Wrap<VyrIPGMHybTrimImpl>(VyrCreateTopTrim(factory, topData, body1, side1, body2, side2, cuttingBody));
  }
  VyrIPGMHybTrim* VyrPGMCreateTopTrim(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body1, VyrBody* body2,
                                      VyrBody* cuttingBody) override {
    return Wrap<VyrIPGMHybTrimImpl>(VyrCreateTopTrim(factory, topData, body1, body2, cuttingBody));
  }
  VyrIKroHybTrim* VyrKroCreateTopTrimOnSupport(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire1, short side1,
                                               VyrBody* wire2, short side2, VyrBody* support) override {
    return Wrap<VyrIKroHybTrimImpl>(VyrCreateTopTrimOnSupport(factory, topData, wire1, side1, wire2, side2, support));
  }
  VyrIPGMHybTrim* VyrPGMCreateTopTrimOnSupport(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire1, short side1,
                                               VyrBody* wire2, short side2, VyrBody* support) override {
    return Wrap<VyrIPGMHybTrimImpl>(VyrCreateTopTrimOnSupport(factory, topData, wire1, side1, wire2, side2, support));
  }
  const std::string* GetLayDownOperatorId() override { return &VyrOperatorId_TopLayDownOperator; }
  VyrIPGMLayDownOperator* VyrPGMCreateLayDownOperator(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire,
                                                      VyrBody* support) override {
    return Wrap<VyrIPGMLayDownOperatorImpl>(new VyrLayDownOperator(factory, topData, wire, support, 1));
  }
  VyrIPGMLayDownOperator* VyrPGMCreateLayDownOperator(VyrGeoFactory* factory, VyrBody* wire, VyrBody* support,
                                                      VyrKroJournalList* journal) override {
    return Wrap<VyrIPGMLayDownOperatorImpl>(new VyrLayDownOperator(factory, wire, support, journal, 1));
  }
  VyrIKroLayDownOperator* VyrKroCreateTopLayDown(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire,
                                                 VyrBody* support) override {
    return Wrap<VyrIKroLayDownOperatorImpl>(VyrCreateTopLayDown(factory, topData, wire, support));
  }
  VyrIPGMLayDownOperator* VyrPGMCreateTopLayDown(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire,
                                                 VyrBody* support) override {
    return Wrap<VyrIPGMLayDownOperatorImpl>(VyrCreateTopLayDown(factory, topData, wire, support));
  }
  const std::string* GetRemoveFacesInShellOperatorId() override { return &VyrOperatorId_VyrRemoveFacesInShell; }
  VyrIPGMRemoveFacesInShell* VyrPGMCreateRemoveFacesInShell(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body,
                                                            VyrListPtrVyrCell* faces) override {
    return Wrap<VyrIPGMRemoveFacesInShellImpl>(VyrCreateRemoveFacesInShell(factory, topData, body, faces));
  }
  VyrIPGMTopBoundaryHomogenize* VyrPGMCreateTopBoundaryHomogenize(VyrGeoFactory* factory, VyrTopData* topData,
                                                                  VyrBody* extraBody, VyrListPtrVyrBody& bodies,
                                                                  double tolerance) override {
    return Wrap<VyrIPGMTopBoundaryHomogenizeImpl>(
        VyrTopBoundaryHomogenize::Create(factory, topData, extraBody, bodies, tolerance));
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
  VyrIPGMTopProjection* VyrPGMCreateTopEuclideanProjection(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body,
                                                           VyrBody* support, VyrMathDirection* direction) override {
    return Wrap<VyrIPGMTopProjectionImpl>(VyrCreateTopEuclideanProjection(factory, topData, body, support, direction));
  }
  void GetMappings(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire, int& count, VyrLaw**& laws) override {
    VyrTopParallelFreeze::GetMappings(factory, topData, wire, count, laws);
  }
  VyrIPGMTopParallelFreeze* VyrPGMCreateNONL1ParallelLight(VyrIKroExtrapolParallelTool* tool, VyrBody* wires) override {
    return Wrap<VyrIPGMTopParallelFreezeImpl>(CreateNONL1ParallelLight(tool, wires));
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
  VyrPGMWireAnalysis* VyrPGMCreateWireAnalysis(VyrWire* wire, VyrLaw* law, int mode) override {
    return new VyrWireAnalysis(wire, law, mode, nullptr);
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
  VyrPGMWireStatus* VyrPGMCreateWireStatus(VyrWire* wire) override { return new VyrWireStatus(wire); }
  void VyrDynMassProperties1DOnEdgeFixed(VyrDynMassProperties1DOnEdge* properties) override {
    ::VyrDynMassProperties1DOnEdgeFixed(properties);
  }
  void SetSimplifyTool(VyrIKroHybProject* projection, VyrSimplifyParallelTool* tool) override {
    ::SetSimplifyTool(projection, tool);
  }
  void SetSimplifyToolParameters(VyrIKroHybProject* projection, double tolerance, int newSmoothing,
                                 int outputWireCleaning3D) override {
    ::SetSimplifyToolParameters(projection, tolerance, newSmoothing, outputWireCleaning3D);
  }
  unsigned char CheckFace(VyrBody* body, VyrFace* face, VyrListPtrVyrEdge* degenerateEdges) override {
    return ::CheckFace(body, face, degenerateEdges);
  }
  unsigned char CheckBodyShellConnexity(VyrSoftwareConfiguration* configuration, VyrGeoFactory* factory,
                                        VyrBody* body) override {
    return ::CheckBodyShellConnexity(configuration, factory, body);
  }
  unsigned char CheckMaxGapOnShell(VyrBody* body, VyrShell* shell, VyrKroDiagnosis*& diagnosis, GapCheckMode mode,
                                   VyrListPtrVyrEdge* gapEdges) override {
    return ::CheckMaxGapOnShell(body, shell, diagnosis, mode, gapEdges);
  }
  unsigned char CheckMaxGapOnShell(VyrBody* body, VyrShell* shell, VyrKroDiagnosis*& diagnosis, GapCheckMode mode,
                                   VyrListPtrVyrEdge* gapEdges, const VyrListPtrVyrEdge& skipped) override {
    return ::CheckMaxGapOnShell(body, shell, diagnosis, mode, gapEdges, skipped, nullptr);
  }
  void UpdateListOfSkinFaces(VyrListPtrVyrFace& faces, VyrRawCollint& numbers, VyrBody* body,
                             VyrKroJournalList* journal) override {
    ::UpdateListOfSkinFaces(faces, numbers, body, journal);
  }
  VyrTopOpInError* MakeDiagError(int diagnosisId, VyrGeoFactory* factory, const VyrListPtrVyrCell& cells) override {
    return ::MakeDiagError(diagnosisId, factory, cells);
  }
  VyrTopOpInError* MakeDiagError(const char* diagnosisId, VyrGeoFactory* factory,
                                 const VyrListPtrVyrCell& cells) override {
    return ::MakeDiagError(diagnosisId, factory, cells);
  }
  int CheckValidSkin(VyrSoftwareConfiguration* configuration, VyrGeoFactory* factory, VyrBody* body,
                     VyrListPtrVyrBody& draftShells) override {
    return ::CheckValidSkin(configuration, factory, body, draftShells);
  }
  void GetNbDomainsPerDimension(VyrBody* body, int& volumes, int& shells, int& wires, int& vertexDomains) override {
    ::GetNbDomainsPerDimension(body, volumes, shells, wires, vertexDomains);
  }
  unsigned char CheckUnhermeticSkin(VyrSoftwareConfiguration* configuration, VyrBody* body, VyrShell* shell,
                                    VyrBody** bodyOut) override {
    return ::CheckUnhermeticSkin(configuration, body, shell, bodyOut);
  }
  unsigned char IsFaceOffsetable(VyrFace* face, VyrSoftwareConfiguration* configuration, double offset) override {
    return ::IsFaceOffsetable(face, configuration, offset);
  }
  unsigned char IsTwistedFace(VyrFace* face, unsigned char useTwistAnalysis, VyrSoftwareConfiguration* configuration,
                              unsigned char checkInside) override {
    return ::IsTwistedFace(face, useTwistAnalysis, configuration, checkInside);
  }
  unsigned char IsTwistedFace(VyrFace* face, unsigned char useTwistAnalysis,
                              VyrSoftwareConfiguration* configuration) override {
    return ::IsTwistedFace(face, useTwistAnalysis, configuration, 0);
  }
  VyrTopOpInError* MakeCollisionError(VyrShell* shell, VyrListPtrVyrBody& bodies, VyrGeoFactory* factory,
                                      unsigned char vertexBlend) override {
    return ::MakeCollisionError(shell, bodies, factory, vertexBlend);
  }
  VyrTopOpInError* MakeTwistError(VyrShell* shell, VyrListPtrVyrFace& twistedFaces, VyrGeoFactory* factory) override {
    return ::MakeTwistError(shell, twistedFaces, factory);
  }
  VyrFace* CheckTwistedSkin(VyrCellHashTable* faces, VyrSoftwareConfiguration* configuration,
                            VyrListPtrVyrFace* twistedFaces, unsigned char checkInside) override {
    return ::CheckTwistedSkin(faces, configuration, twistedFaces, checkInside);
  }
  VyrFace* CheckTwistedSkin(VyrShell* faces, VyrSoftwareConfiguration* configuration, VyrListPtrVyrFace* twistedFaces,
                            unsigned char checkInside) override {
    return ::CheckTwistedSkin(faces, configuration, twistedFaces, checkInside);
  }
  VyrFace* CheckTwistedSkin(VyrCellHashTable* faces, VyrSoftwareConfiguration* configuration,
                            VyrListPtrVyrFace* twistedFaces) override {
    return ::CheckTwistedSkin(faces, configuration, twistedFaces, 0);
  }
  VyrFace* CheckTwistedSkin(VyrShell* faces, VyrSoftwareConfiguration* configuration,
                            VyrListPtrVyrFace* twistedFaces) override {
    return ::CheckTwistedSkin(faces, configuration, twistedFaces, 0);
  }
  VyrIPGMHybAssemble* VyrPGMCreateNewTopAssembleForCVM(VyrGeoFactory* factory, VyrTopData* topData,
                                                       VyrListPtrVyrBody* bodies) override {
    return Wrap<VyrIPGMHybAssembleImpl>(VyrCreateNewTopAssembleForCVM(factory, topData, bodies));
  }
  VyrIPGMSplitBySurfaceOperator* VyrPGMCreateSplitBySurfaceOperator(VyrGeoFactory* factory, VyrTopData* topData,
                                                                    VyrSurface* surface, VyrBody* body) override {
    return Wrap<VyrIPGMSplitBySurfaceOperatorImpl>(VyrCreateSplitBySurfaceOperator(factory, topData, surface, body));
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
  VyrIPGMExtrapolOpWireOnShell* VyrPGMCreateExtrapolOpWireOnShell(VyrGeoFactory* factory, VyrTopData* topData,
                                                                  VyrBody* wire, VyrBody* shell) override {
    return Wrap<VyrIPGMExtrapolOpWireOnShellImpl>(VyrCreateExtrapolOpWireOnShell(factory, topData, wire, shell));
  }
  VyrIPGMHybProject* VyrPGMCreateTopProjectTrapError(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body,
                                                     VyrBody* support, VyrMathDirection* direction) override {
    return Wrap<VyrIPGMHybProjectImpl>(VyrCreateTopProjectTrapError(factory, topData, body, support, direction));
  }
  VyrIKroRemoveFacesInShell* VyrKroCreateRemoveFacesInShell(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body,
                                                            VyrListPtrVyrCell* faces) override {
    return Wrap<VyrIKroRemoveFacesInShellImpl>(VyrCreateRemoveFacesInShell(factory, topData, body, faces));
  }
  VyrBody* CreateBodyMonoWireMonoEdge(VyrEdge* edge, VyrGeoFactory* factory, VyrBody* body,
                                      unsigned char duplicate) override {
    return ::CreateBodyMonoWireMonoEdge(edge, factory, body, duplicate);
  }
  VyrBody* CreateBodyMonoShellMonoFace(VyrFace* face, VyrGeoFactory* factory, VyrBody* body,
                                       unsigned char duplicate) override {
    return ::CreateBodyMonoShellMonoFace(face, factory, body, duplicate);
  }
  void Get2DBoundingBox(VyrSoftwareConfiguration* configuration, VyrEdge* edge, VyrFace* face, VyrSurLimits& box,
                        VyrVertex* vertex1, VyrVertex* vertex2) override {
    ::Get2DBoundingBox(configuration, edge, face, box, vertex1, vertex2);
  }
  void GetLimits(VyrEdge* edge, VyrCrvLimits& limits, VyrCurve* curve) override { ::GetLimits(edge, limits, curve); }
  int GetRelativeOrient(VyrFace* face, VyrMathDirection& direction, short sign, VyrShell* shell, VyrBody* body,
                        VyrVertex* vertex, VyrEdge* edge, double tolerance) override {
    return ::GetRelativeOrient(face, direction, sign, shell, body, vertex, edge, tolerance);
  }
  long EvalTopoAreaOrientation(VyrSoftwareConfiguration* configuration, VyrTopology* topology,
                               const VyrMathDirection& direction, short& orientation) override {
    return ::EvalTopoAreaOrientation(configuration, topology, direction, orientation);
  }
  VyrMathAdvancedBox* ComputeTopoAdvancedBox(VyrSoftwareConfiguration* configuration, VyrTopology* topology) override {
    return ::ComputeTopoAdvancedBox(configuration, topology);
  }
  void GetComplementaryCell(VyrBody* body, VyrSoftwareConfiguration* configuration, VyrCell* cell, VyrCell* border,
                            VyrListPtrVyrCell& result, VyrBody* targetBody, VyrDomain* domain) override {
    ::GetComplementaryCell(body, configuration, cell, border, result, targetBody, domain);
  }
  void GetMaxPCurvesBoxUV(VyrSoftwareConfiguration* configuration, VyrFace* face, VyrSurLimits& box) override {
    ::GetMaxPCurvesBoxUV(configuration, face, box);
  }
  VyrEdgeCurve* MergePCurveWithEdgeCurve(VyrSoftwareConfiguration* configuration, VyrPCurve* pcurve,
                                         VyrCrvLimits& pcurveLimits, VyrEdgeCurve* edgeCurve,
                                         VyrCrvLimits& edgeCurveLimits, double tolerance, VyrPCurve* reference,
                                         short& orientation) override {
    return ::MergePCurveWithEdgeCurve(configuration, pcurve, pcurveLimits, edgeCurve, edgeCurveLimits, tolerance,
                                      reference, orientation);
  }
  void ReplaceEdgeCurve(VyrEdge* edge, VyrEdgeCurve* newEdgeCurve, short orientation, VyrCurve* curve) override {
    ::ReplaceEdgeCurve(edge, newEdgeCurve, orientation, curve);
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
  VyrBody* CreateBodyMonoShell(VyrShell* shell, VyrGeoFactory* factory, VyrBody* body) override {
    return ::CreateBodyMonoShell(shell, factory, body);
  }
  void GetAllAdjacentFaces(VyrSoftwareConfiguration* configuration, VyrBody* body, VyrFace* face,
                           VyrListPtrVyrFace* adjacent, VyrDomain* domain, int mode, VyrListPtrVyrFace* sharpFaces,
                           VyrListPtrVyrEdge* crossed, VyrListPtrVyrEdge* kept, unsigned char blankUnkept,
                           VyrListPtrVyrEdge* others, VyrListPtrVyrEdge* forbidden) override {
    ::GetAllAdjacentFaces(configuration, body, face, adjacent, domain, mode, sharpFaces, crossed, kept, blankUnkept,
                          others, forbidden);
  }
  VyrIKroSolidSphere* VyrKroTopCreateSolidSphere(VyrGeoFactory* factory, VyrTopData* topData,
                                                 const VyrMathPoint& centre, double radius) override {
    return Wrap<VyrIKroSolidSphereImpl>(VyrTopCreateSolidSphere(factory, topData, centre, radius));
  }
  VyrIPGMSolidSphere* VyrPGMTopCreateSolidSphere(VyrGeoFactory* factory, VyrTopData* topData,
                                                 const VyrMathPoint& centre, double radius) override {
    return Wrap<VyrIPGMSolidSphereImpl>(VyrTopCreateSolidSphere(factory, topData, centre, radius));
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
  VyrIPGMTopCurveChecker* VyrPGMCreateTopCurveChecker(VyrGeoFactory* factory, VyrTopData* topData,
                                                      const VyrListPtrVyrTopology& topologies) override {
    return Wrap<VyrIPGMTopCurveCheckerImpl>(VyrTopCurveChecker::Create(factory, topData, topologies));
  }
  VyrIPGMTopCoincidentEdgesFinder* VyrPGMCreateTopCoincidentEdgesFinder(VyrGeoFactory* factory, VyrTopData* topData,
                                                                        VyrListPtrVyrBody* bodies) override {
    return Wrap<VyrIPGMTopCoincidentEdgesFinderImpl>(VyrTopCoincidentEdgesFinder::Create(factory, topData, bodies));
  }
  VyrIPGMTopCoincidentEdgesFinder* VyrPGMCreateTopCoincidentEdgesFinder(VyrGeoFactory* factory, VyrTopData* topData,
                                                                        VyrBody* support, VyrListPtrVyrBody* bodies,
                                                                        VyrListPtrVyrBody* extraBodies,
                                                                        double tolerance) override {
    return Wrap<VyrIPGMTopCoincidentEdgesFinderImpl>(
        VyrTopCoincidentEdgesFinder::CreateWithReport(factory, topData, support, bodies, extraBodies, tolerance));
  }
  VyrIPGMExtractCellsOpe* VyrPGMCreateExtractCellsOpe(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body,
                                                      const VyrListPtrVyrCell& cells) override {
    return Wrap<VyrIPGMExtractCellsOpeImpl>(VyrCreateExtractCellsOpe(factory, topData, body, cells));
  }
  VyrIPGMSelectEdgeOpe* VyrPGMCreateSelectEdgeOpe(VyrTopData* topData, VyrBody* body, const VyrListPtrVyrEdge& edges,
                                                  VyrSelectEdgePropagateMode mode, const VyrListPtrVyrEdge* guides,
                                                  const VyrListPtrVyrEdge* stops) override {
    return Wrap<VyrIPGMSelectEdgeOpeImpl>(VyrCreateSelectEdgeOpe(topData, body, edges, mode, guides, stops));
  }
  VyrIPGMTopHealOperator* VyrPGMCreateTopologicalHealing(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body,
                                                         VyrShell* shell) override {
    return Wrap<VyrIPGMTopHealOperatorImpl>(VyrCreateTopologicalHealing(factory, topData, body, shell));
  }
};

void* MakeQloBuilder() {
  return static_cast<VyrIPGMQloLightItfBldr*>(new VyrIPGMQloLightItfBldrImpl);
}
const VyrFillDictionary qloEntry("VyrKroObjectBuilder", IID_VyrIPGMQloLightItfBldr, &MakeQloBuilder);

}  // namespace
