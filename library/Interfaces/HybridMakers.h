#pragma once

#include "HybridAdapters.h"
#include "HybridFactories.h"
#include "SplitFactories.h"
#include "TrimFactories.h"
#include "VyrCreateTopAssemble.h"
#include "Wrap.h"

// Makers of operators behind interfaces: joins, cuts, sections, borders and projections.
template <class Base>
class HybridMakers : public Base {
public:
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
  VyrIPGMHybAssemble* VyrPGMCreateNewTopAssembleForCVM(VyrGeoFactory* factory, VyrTopData* topData,
                                                       VyrListPtrVyrBody* bodies) override {
    return Wrap<VyrIPGMHybAssembleImpl>(VyrCreateNewTopAssembleForCVM(factory, topData, bodies));
  }
  VyrIPGMHybProject* VyrPGMCreateTopProjectTrapError(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body,
                                                     VyrBody* support, VyrMathDirection* direction) override {
    return Wrap<VyrIPGMHybProjectImpl>(VyrCreateTopProjectTrapError(factory, topData, body, support, direction));
  }
};
