#pragma once
#include "VyrCellHashTableKro.h"
#include "VyrForward.h"

// Queries on sets of cells; lists are filled in a stable order, each cell once.
class VyrGMTopoUtilities {
public:
  // Border cells that bound one member only, once. A seam edge is no border.
  static void GetBorders(VyrCellHashTable& cells, VyrCellHashTable& out);
  static void GetBoundaryCells(VyrCell* cell, VyrListPtrVyrCell& cells);
  static void GetBoundaryCells(VyrFace* face, VyrListPtrVyrEdge& edges);
  static void GetEdges(VyrCellHashTable& cells, VyrCellHashTable& out);
  static void GetBoundedCells(VyrEdge* edge, VyrBody* body, VyrListPtrVyrFace& faces);
  static void GetBoundedCells(VyrVertex* vertex, VyrBody* body, VyrListPtrVyrEdge& edges);
  static void GetAdjacentFaces(VyrSoftwareConfiguration* configuration, VyrVertex* vertex, VyrBody* body,
                               VyrListPtrVyrFace& faces);
  // Reorders the table along the chain, beginning with the start edge where it ends the chain or the chain is closed;
  // negative for branching or disconnected edges.
  static int FastEdgeOrdering(VyrEdgeHashTable& edges, VyrEdge* start);
};
