#pragma once

#include "BodiesFromCells.h"
#include "CellBoxes.h"
#include "ComplementaryCell.h"
#include "EdgeCurveUtilities.h"
#include "FaceBorders.h"
#include "FaceChecks.h"
#include "LocalAngles.h"
#include "ServiceAdapters.h"
#include "SkinChecks.h"
#include "SkinErrors.h"
#include "VyrCreateTopHealOperator.h"
#include "VyrDynMassProperties1DOnEdgeKro.h"
#include "VyrLayDownOperator.h"
#include "VyrSimplifyToolSetters.h"
#include "VyrTopBoundaryHomogenize.h"
#include "VyrTopCoincidentEdgesFinder.h"
#include "VyrTopCurveChecker.h"
#include "VyrWireAnalysis.h"
#include "VyrWireStatus.h"
#include "Wrap.h"

// Makers of operators behind interfaces: wires laid down or carried on, healing and selection, and of questions about
// cells.
template <class Base>
class ServiceMakers : public Base {
public:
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
  VyrIPGMTopBoundaryHomogenize* VyrPGMCreateTopBoundaryHomogenize(VyrGeoFactory* factory, VyrTopData* topData,
                                                                  VyrBody* extraBody, VyrListPtrVyrBody& bodies,
                                                                  double tolerance) override {
    return Wrap<VyrIPGMTopBoundaryHomogenizeImpl>(
        VyrTopBoundaryHomogenize::Create(factory, topData, extraBody, bodies, tolerance));
  }
  VyrIPGMTopProjection* VyrPGMCreateTopEuclideanProjection(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body,
                                                           VyrBody* support, VyrMathDirection* direction) override {
    return Wrap<VyrIPGMTopProjectionImpl>(VyrCreateTopEuclideanProjection(factory, topData, body, support, direction));
  }
  VyrPGMWireAnalysis* VyrPGMCreateWireAnalysis(VyrWire* wire, VyrLaw* law, int mode) override {
    return new VyrWireAnalysis(wire, law, mode, nullptr);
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
  VyrIPGMSplitBySurfaceOperator* VyrPGMCreateSplitBySurfaceOperator(VyrGeoFactory* factory, VyrTopData* topData,
                                                                    VyrSurface* surface, VyrBody* body) override {
    return Wrap<VyrIPGMSplitBySurfaceOperatorImpl>(VyrCreateSplitBySurfaceOperator(factory, topData, surface, body));
  }
  VyrIPGMExtrapolOpWireOnShell* VyrPGMCreateExtrapolOpWireOnShell(VyrGeoFactory* factory, VyrTopData* topData,
                                                                  VyrBody* wire, VyrBody* shell) override {
    return Wrap<VyrIPGMExtrapolOpWireOnShellImpl>(VyrCreateExtrapolOpWireOnShell(factory, topData, wire, shell));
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
