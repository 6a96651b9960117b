/*
 * Collects the border cells of a body's domains and answers small checks on edges, vertices and
 * domain dimensions. A given domain is taken alone, otherwise those of the body follow one
 * another, and their border cells go into one list. The functions share no state.
 */
#include "VyrDomainBorders.h"

#include "VyrBody.h"
#include "VyrCellWalk.h"
#include "VyrDomain.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrFaceTree.h"
#include "VyrHashTable.h"
#include "VyrIsMissing.h"
#include "VyrKronull.h"
#include "VyrShell.h"
#include "VyrSpatialHashTable.h"
#include "VyrVertex.h"

void VyrTopDomainBoundingCells(const VyrBody* body, VyrListPtrVyrCell& cells, int dimension, const VyrDomain* domain) {
  if (!body && !domain) return VyrKronull();
  VyrListPtrVyrDomain domains;
  if (domain) {
    domains.Append(const_cast<VyrDomain*>(domain));
  } else {
    body->GetAllDomains(domains, 0, 2);
  }
  // Cells already in the caller's list are known from the start, and a cell on the border of two
  // domains is appended once.
  VyrCellHashTable known;
  known.Insert(cells);
  for (const VyrDomain* const one : domains) {
    VyrListPtrVyrCell border;
    if (dimension == 1 && one->GetTypeId() == VyrShell::kTypeId) {
      border = VyrFaceTree::GetFreeBorder(static_cast<const VyrShell&>(*one));
    } else {
      VyrWalkCells(*one, dimension, [&](VyrCell* cell) {
        if (cell->GetNbBoundedCells(one) < 2) border.Append(cell);
      });
    }
    for (VyrCell* const cell : border) {
      if (known.Insert(cell)) cells.Append(cell);
    }
  }
}

bool IsEdgeDegenerate(VyrSoftwareConfiguration*, const VyrEdge* edge, double resolution, double* length) {
  if (VyrIsMissing({edge})) return false;
  const double own = edge->GetLength();
  if (length) *length = own;
  // An edge without a curve has length 0 and so counts as degenerate for any positive resolution,
  // while a length equal to the resolution does not.
  return own < resolution;
}

VyrSpatialHashTable<VyrVertex>* CreateAndFillSpatialTableFromVertexList(const VyrListPtrVyrVertex& vertices,
                                                                        double tolerance) {
  auto table = std::make_unique<VyrSpatialHashTable<VyrVertex>>(tolerance);
  for (VyrVertex* const vertex : vertices) {
    vertex && vertex->GetPoint() ? table->Insert(vertex, vertex->GetMathPoint()) : VyrKronull();
  }
  return table.release();
}

bool BodyCheckDomainDimension(const VyrBody* body, int volumes, int faces, int edges, int vertices) {
  if (!body) return false;
  // Indexed by dimension, so the arguments stand in reverse: (0, 1, 0, 0) sets only isAllowed[2].
  const int isAllowed[] = {vertices, edges, faces, volumes};
  for (VyrDomain* const domain : VyrDomainsOf(body)) {
    if (!isAllowed[domain->GetDimension()]) return false;
  }
  return true;
}
