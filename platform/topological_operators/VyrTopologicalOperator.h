#pragma once
#include "VyrBody.h"
#include "VyrCutOperands.h"
#include "VyrRef.h"
#include "VyrTopOperator.h"

class VyrWireSolutions;

// Edits one body in place and answers questions about its cells and about cells of any body. Light enough to be made
// for a single call; many may work on one body side by side, since what they find is kept by the cells. Raw arrays that
// it hands out are the caller's (std::free).
class VyrTopologicalOperator : public VyrTopOperator {
public:
  VYR_META_CLASS(VyrTopologicalOperator, VyrTopOperator)
  VyrTopologicalOperator(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body = nullptr,
                         VyrSubdContextForFastRunExt* context = nullptr);
  ~VyrTopologicalOperator() override;

  // The body in which neighbours are searched and new cells are made.
  void SetWorkingBody(VyrBody* body);
  VyrBody* GetWorkingBody() const;
  // Which removed cells are reported deleted; at first faces only.
  void SetReporting(bool edges, bool faces);

  // Where things lie. -1 inside, 0 on the border, 1 outside.
  int CalculatePosition(VyrFace* face, const VyrSurParam& param, VyrEdge** edge, VyrCrvParam* onEdge,
                        const double* tolerance = nullptr);
  // The same, but 2 on the border.
  short CalculatePosition(VyrFace* face, const VyrSurParam& param, double* tolerance = nullptr);
  int CalculatePosition(VyrVolume* volume, const VyrMathPoint& point);
  // Mode 0: the cells on which a cell lies; 1: their carriers too; 2: only the ends of these chains.
  static void GetAllCellSupports(const VyrCell* cell, VyrListPtrVyrCell& supports, int mode = 0);
  // The carrier that is the reference or bounds it, lowest dimension first; without a reference the first carrier.
  VyrCell* GetCellSupport(const VyrCell* cell, const VyrCell* reference = nullptr, int* count = nullptr);
  // The face of the other body with which this one coincides after a disconnection, or null.
  VyrFace* IsConfused(VyrFace* face);
  // Not 0 when the wire lies wholly on the shell.
  int IsCutting(VyrBody* shellBody, VyrShell* shell, VyrWire* wire, int unused = 0);
  // Which ends of the wire reach the free border of the shell; answers whether the wire parts the shell.
  int ShellDisconnectable(VyrShell* shell, VyrWire* wire, unsigned char& startOnBorder, unsigned char& endOnBorder);
  int IsIntersecting(VyrBody* a, VyrBody* b);
  // Common part of two face bodies on one surface.
  VyrBody* Inter(VyrBody* a, VyrBody* b);
  bool CheckOverlapInEdgeCurve(VyrEdgeCurve* curve);

  // Declaring what cuts: an edge inside a face, a vertex on a border edge or on a border vertex, an edge along one.
  void SetCutting(VyrFace* face, VyrEdge* cutting, VyrPCurve* pcurve);
  void SetCutting(VyrFace* face, VyrEdge* border, short side, VyrVertex* cutting, VyrPointOnEdgeCurve* point,
                  VyrEdge* track = nullptr);
  void SetCutting(VyrFace* face, VyrVertex* border, VyrVertex* cutting, VyrEdge* track = nullptr);
  void SetCutting(VyrDomain* shell, VyrFace* face, VyrEdge* border, short side, VyrEdge* cutting, VyrCell* startOn,
                  VyrCell* endOn, VyrPointOnEdgeCurve* start, VyrPointOnEdgeCurve* end);
  void UnsetCutting(VyrFace* face, VyrEdge* cutting);
  void UnsetCutting(VyrFace* face, VyrEdge* border, short side, VyrVertex* cutting);
  void UnsetCutting(VyrFace* face, VyrVertex* border, VyrVertex* cutting);
  void UnsetCutting(VyrEdge* border, VyrEdge* cutting, VyrDomain* in);
  void UnsetCutting(VyrDomain* domain, VyrCell* cutting);
  // 0 no such link, 1 a quiet one, 2 an active one.
  int RetrieveCuttingStatus(VyrFace* face, VyrEdge* border, short side, VyrVertex* cutting);
  int RetrieveCuttingStatus(VyrFace* face, VyrVertex* border, VyrVertex* cutting);
  // Cells declared inside the face, or on one cell of its border.
  void DumpCutting(VyrFace* face, VyrListPtrVyrCell& cells);
  void DumpCutting(VyrFace* face, VyrCell* border, VyrListPtrVyrCell& cells);
  void DumpCutting(VyrCell* cell);
  // Ends the marks on the object and all that it holds; what active links reach stays touched.
  void RecalculateTouched(VyrTopology* object);
  // Ends a disconnection, so that the domain can be cut again.
  void CleanDisconnectInfo(VyrTopology* domainOrEdge, int withVertices = 0, int withLinks = 0);

  // Intersecting. The edges come string by string, head to tail.
  VyrBody* IntersectShells(VyrShell* first, VyrShell* second, VyrBody* firstBody, VyrBody* secondBody, int, int,
                           int& strings, VyrEdge**& edges, int*& counts, int*& closed, VyrVertex**& starts,
                           VyrVertex**& ends, VyrListPtrVyrFace* onlyFirst = nullptr,
                           VyrListPtrVyrFace* onlySecond = nullptr, VyrBody* result = nullptr);
  VyrBody* IntersectWires(VyrWire* first, VyrWire* second, VyrBody* firstBody, VyrBody* secondBody, int,
                          int tangentMarks, unsigned char booleanFollows, int stabilise);
  void IntersectCuttingEdges(VyrFace* face, VyrEdge* cutting, VyrEdge* edge, int& count, VyrVertex*** vertices,
                             int skipTangent, int manageConfusion, int* edgeCount = nullptr,
                             VyrEdge*** edges = nullptr);

  // Splitting. By the border of a face: pieces in the edge's order with their position, -1, 0 or 1.
  VyrEdge** SplitEdge(VyrEdge* edge, VyrFace* face, int& count, short** positions, int = 0, int = 0, int = 0,
                      VyrLoop* only = nullptr, int = 0, bool updateTouched = true);
  // At one place: two edges take the edge's place in every wire of the body.
  VyrEdge** SplitEdge(VyrEdge* edge, const VyrCrvParam& at, int& count);
  VyrEdge** SplitEdge(VyrEdge* edge, VyrPointOnEdgeCurve* at, int& count);
  // At the vertices declared on it, with the side of each piece in mode 1.
  VyrEdge** SplitCuttingEdge(VyrFace* face, VyrEdge* edge, int& count, short** sides, int mode);
  // Puts a new vertex on a face or edge; status -1 done, 1 refused because the point lies outside.
  void SplitVertex(VyrBody* body, VyrCell* support, VyrVertex* vertex, VyrPoint* point, short* status = nullptr);
  void SplitSingleEdgeWire(VyrWire* wire);
  VyrFace** DisconnectFace(VyrFace* face, int& count, VyrBody* body, VyrShell* shell, int, VyrListPtrVyrEdge* newEdges);
  void DisconnectShell(VyrShell* shell, int = 1, VyrBody* = nullptr, VyrBody* = nullptr, int = 0);
  void DisconnectShellEdges(VyrShell* shell, int);
  void DisconnectWire(VyrWire* wire);
  void DisconnectWireOnShell(VyrWire* wire) { DisconnectWire(wire); }

  // What other bodies make of the cells of these tells nothing about sides. Without operands every body counts.
  // False says that the body of which a copy is cut is not among them.
  void SetOperands(const VyrListPtrVyrBody& operands, bool mayHoldOriginal = true);
  // Packs: what is reached from the seed without crossing a cutting cell, and on which side of the reference it lies.
  VyrFace** PropagatePositionVsDisconnector(VyrFace* seed, int& count, VyrShell* shell, VyrBody* working = nullptr,
                                            short* position = nullptr, VyrTopology* reference = nullptr,
                                            short* confusedSense = nullptr, short* flattened = nullptr,
                                            bool sewing = false);
  void PropagatePositionVsDisconnector(VyrWire* wire, VyrEdge* seed, bool stopAtClosure, bool computePosition,
                                       VyrListPtrVyrEdge& edges, short& position, short& flag);
  VyrFace** GetPropagationResult(VyrFace* seed, int& count, short* position = nullptr);

  // Merging and removing
  VyrVertex* MergeVertices(VyrVertex* kept, VyrVertex* merged, int mode = 0, VyrBody* = nullptr,
                           VyrListPtrVyrTopology* = nullptr);
  void MergeEdges(VyrEdge* kept, VyrEdge* merged, int reversed, VyrBody* = nullptr, VyrListPtrVyrTopology* = nullptr);
  void SimplifyECrvs(const VyrListPtrVyrEdge& edges, VyrBody* body, int);
  void DestroyVertex(VyrVertex* vertex);
  // Mode 1 spares an edge that a domain still uses.
  void DestroyEdge(VyrEdge* edge, int mode = 0, VyrFace* only = nullptr, bool keepVertices = false,
                   bool updateTouched = true);
  void RemoveCell(VyrCell* cell);
  void RemoveCellFromBody(VyrCell* cell) { RemoveCell(cell); }
  void RemoveBody(VyrBody* body);

  // Prepares two bodies to be cut by each other. When they share cells, `a` becomes a working copy, which the caller
  // removes, and the answer is not 0.
  int ActivateBodies(VyrBody*& a, VyrBody* b, VyrDomain** domainA = nullptr, VyrDomain* domainB = nullptr,
                     VyrListPtrVyrCell* initial = nullptr, VyrListPtrVyrCell* activated = nullptr);
  void ActivateBodiesInSession(VyrBody* a, VyrBody* b);
  void ForceActivate(VyrBody* body);
  void OpenBooleanEnvironment();
  void CloseBooleanEnvironment();
  void ReportContents(VyrEdge* edge);
  void CreateWiresFromWiresProjection(VyrBody* support, VyrShell* shell, VyrBody* toProject,
                                      VyrListPtrVyrVertex* vertices, bool layDown, bool suppressFlatten, bool smart,
                                      int, VyrBody* into);

protected:
  // Images of wires that wait for CreateWiresFromWiresProjection.
  VyrWireSolutions& GetWireSolutions();

private:
  // The working body, else the first one that holds the object.
  VyrBody* GetBodyOf(const VyrTopology* object) const;
  // Side of a piece of an edge against the edge that has cut it: -1 left, 1 right, 0 on it, 10 undecided.
  short FindSideOfTrack(VyrFace* face, VyrEdge* piece) const;
  void RemoveUnused(VyrCell* cell);

  VyrRef<VyrBody> body_;
  VyrCutOperands operands_;
  std::unique_ptr<VyrWireSolutions> wireSolutions_;
  bool reportsEdges_ = false, reportsFaces_ = true;
};

VyrTopologicalOperator* VyrCreateTopologicalOperator(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body = nullptr,
                                                     VyrSubdContextForFastRunExt* context = nullptr);
