#pragma once
#include "VyrTopologicalOperator.h"

// How many edges of a wire already lie on a shell.
enum VyrTopLyingOnDiagnostic : int {
  VyrTopLyingOnNone = 0,
  VyrTopLyingOnSome = 1,
  VyrTopLyingOnAll = 2,
};

// The topological operator with the intersections of whole bodies: one object merges, removes, intersects and
// simplifies for an operator that cuts and joins.
class VyrTopBooleanOperator : public VyrTopologicalOperator {
public:
  VYR_META_CLASS(VyrTopBooleanOperator, VyrTopologicalOperator)
  VyrTopBooleanOperator(VyrGeoFactory* factory, VyrTopData* data = nullptr, VyrBody* body = nullptr);
  ~VyrTopBooleanOperator() override;

  using VyrTopologicalOperator::IntersectShells;
  using VyrTopologicalOperator::IntersectWires;
  // All common curves and isolated touching points in a new body that the caller removes; null when there are none.
  // When a cut follows they also part walls that lie within the resolution of each other. `confusionBorders` gets one
  // list of edges (VyrListPtrVyrEdge*) for each region in which the shells coincide.
  VyrBody* IntersectShells(VyrBody* a, VyrBody* b, VyrShell* onlyA, VyrShell* onlyB, int cutFollows,
                           VyrListPtrKroVoidP* confusionBorders);
  // How near to each other places of both shells are one for that, in resolutions.
  void SetRoom(double room) { room_ = room; }
  VyrBody* IntersectWiresShells(VyrBody* wires, VyrBody* shells, VyrWire* onlyWire, VyrShell* onlyShell);
  // As IntersectWires, but computed in the surfaces of the shell on which both wires lie.
  VyrBody* IntersectWiresOnShell(VyrShell* support, VyrWire* first, VyrWire* second, VyrBody* firstBody,
                                 VyrBody* secondBody, unsigned char booleanFollows, int tangentMarks = 0);
  // 1 when the wires, as they lie on the shell and all together, part it into separate pieces.
  int BodyDisconnectable(VyrBody* shell, VyrBody* wire);

  void FlattenVertexInFace(VyrVertex* vertex, VyrFace* face);
  void TransferConfusedIEFromFace(VyrEdge* edge, VyrFace* from, VyrFace* to);
  void RetrieveLyingOnOrCuttingPoint(VyrVertex* vertex, VyrListPtrVyrPoint& points);
  VyrTopLyingOnDiagnostic DuplicateLyingEdges(VyrWire* wire, VyrShell* shell, int, VyrListPtrVyrFace& covered,
                                              VyrListPtrVyrEdge& toProject, VyrListPtrVyrCell& references,
                                              VyrListPtrVyrCell& results, VyrListPtrVyrCell& supports,
                                              VyrRawColldouble& distances);
  void RelimitWireProjection(VyrEdge* edge, VyrWire* wire, VyrFace* face, VyrPCurve* pcurve, VyrEdgeCurve* curve,
                             const VyrCrvParam& start, const VyrCrvParam& end, VyrMathDirection* direction, short sense,
                             VyrMathSetOfPointsND** map, VyrListPtrVyrEdge& edges, VyrListPtrVyrVertex& vertices,
                             VyrRawColldouble& distances);
  void InsertDegenerateWireProjection(VyrEdge* edge, VyrWire* wire, VyrFace* face, VyrVertex* vertex,
                                      VyrMathDirection* direction);

private:
  double room_ = 1;
};

VyrTopBooleanOperator* VyrCreateTopBooleanOperator(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body);
