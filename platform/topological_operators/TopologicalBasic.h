#pragma once
#include "VyrForward.h"

// Queries and small edits on cells. A body that shares cells with others never mixes in their neighbours, and lists
// come in a fixed order, each cell once.
class TopologicalBasic {
public:
  // Neighbours
  static void GetBnddFaces(VyrEdge* edge, VyrBody* body, VyrListPtrVyrFace& faces);
  static void GetBnddCells(VyrCell* cell, VyrBody* body, VyrListPtrVyrCell& cells);
  static void GetAllBnddCell(VyrVertex* vertex, VyrBody* body, VyrListPtrVyrEdge& edges, VyrRawCollint& sides,
                             VyrListPtrVyrFace& faces);
  // Cells that this one bounds with the sense OPPOSITE to `side`.
  static void GetBoundedCellsOnSide(VyrCell* cell, short side, VyrBody* body, VyrListPtrVyrCell& cells);
  static void GetCommonBorderCells(VyrCell* a, VyrCell* b, int mode, VyrListPtrVyrCell& cells);
  static VyrDomain* GetDomain(VyrFace* face, VyrBody* body);
  static VyrLoop* GetDomainOfBorderCell(VyrBody* body, VyrCell* border, VyrFace* face);

  // Geometry of one cell on another
  static VyrPCurve* GetGeometryOn(VyrSoftwareConfiguration* configuration, VyrEdge* edge, VyrFace* face,
                                  short& orientation);
  static bool GetGeometryOn(VyrSoftwareConfiguration* configuration, VyrVertex* vertex, VyrEdge* edge, VyrFace* face,
                            VyrCrvParam& param, VyrPCurve*& pcurve);
  // The vertex's own point on the edge's curve; null when it has none. Nothing is projected.
  static VyrPointOnEdgeCurve* GetGeometryOn(VyrVertex* vertex, VyrEdge* edge);
  // Throws when the vertex has no point there.
  static bool GetGeometryOn(VyrVertex* vertex, VyrEdge* edge, VyrCrvParam& param);
  // A point made for a vertex that is no end of the edge is the caller's.
  static VyrGeometry* GetGeometryOn(VyrSoftwareConfiguration* configuration, VyrCell* cell, VyrCell* support);
  static bool IsRectangularShape(VyrSoftwareConfiguration* configuration, VyrFace* face, VyrSurLimits& rectangle);

  // Continuity: 2 smooth, 1 sharp, 0 not known.
  static int CheckNormalContinuity(VyrSoftwareConfiguration* configuration, VyrFace* a, VyrFace* b, VyrVertex* vertex,
                                   int* orientation = nullptr);
  static int CheckTangencyContinuity(VyrEdge* edge, VyrEdge* next, VyrVertex* vertex, double tolerance = 0.0,
                                     double* angle = nullptr);
  static int CheckTangencyContinuity(VyrSoftwareConfiguration* configuration, VyrCell* base, VyrCell* candidate,
                                     VyrBody* body, VyrVertex* vertex);
  static void GetGlobalSharpness(VyrSoftwareConfiguration* configuration, VyrEdge* edge, VyrCell* first,
                                 VyrCell* second, VyrTopSharpness& sharpness, short* convexity = nullptr,
                                 VyrShell* shell = nullptr);
  // 1 when the two faces are oriented alike across their common edge, -1 when not, 0 when it cannot be told.
  static int GetGoodOrientation(VyrCell* from, VyrCell* to, VyrCell* link);
  static short GetSideEdgeVsShell(VyrBody* body, VyrDomain* domain, VyrEdge* edge);

  // Small edits
  static void CreateBorder(VyrBody* body, VyrEdge* edge, VyrPointOnEdgeCurve* start, VyrPointOnEdgeCurve* end,
                           VyrVertex** startVertex, VyrVertex** endVertex);
  static VyrVertex* CreateVertexOnEdge(VyrBody* body, VyrEdge* edge, const VyrCrvParam& at);
  static void DuplicateSharpnessDataForEdgeAndVertices(VyrEdge* from, VyrEdge* to);
};
