/*
 * Lays one body onto another and finds the cell of the support under it. VyrGetCellByLayDown makes
 * the laid-down body: on a support of dimension 1 it tries to split the edges one by one at a
 * point, otherwise it runs the lay-down operator. VyrGetCellWithoutLayDown takes a body that is
 * already laid down and asks its first cell what it lies on.
 */
#include "PBELightLocalUtilities.h"

#include "VyrBody.h"
#include "VyrCartesianPoint.h"
#include "VyrCellsOf.h"
#include "VyrEdge.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrMacroPoint.h"
#include "VyrTopCutting.h"
#include "VyrTopLayDownVxOnShell.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"
#include "VyrVertexInVolume.h"

namespace {

// On the first edge of the wires that passes there; null when none does.
VyrBody* LayDownOnWires(const VyrMathPoint& place, VyrBody* wires, VyrGeoFactory* factory) {
  VyrBody* const result = factory->CreateBody();
  VyrVertexInVolume* const domain = result->CreateVertexDomain();
  VyrVertex* const vertex = result->CreateVertex(factory->CreateCartesianPoint(place));
  domain->AddCell(vertex);
  result->AddDomain(domain);
  VyrTopologicalOperator layer(factory, nullptr, result);
  for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(wires)) {
    short status = 1;
    layer.SplitVertex(result, edge, vertex, vertex->GetPoint()->GetPoint(1), &status);
    // A status of -1 ends the search with this edge; after any other value the same vertex is
    // tried on the next one.
    if (status != -1) continue;
    VyrTopCutting::DesactivateCutting(result);
    return result;
  }
  factory->Remove(result);
  return nullptr;
}

}  // namespace

VyrBody* VyrGetCellByLayDown(VyrBody* body, VyrBody* support, VyrGeoFactory* factory,
                             VyrSoftwareConfiguration* configuration) {
  if (VyrIsMissing({body, support, factory})) return nullptr;
  if (support->GetDimension() == 1) {
    const VyrListPtrVyrVertex vertices = VyrCellsOf<VyrVertex>(body);
    // Lists count from 1: just the first vertex is laid down, further ones are ignored, and a body
    // without vertices gives null.
    return vertices.Size() ? LayDownOnWires(vertices[1]->GetMathPoint(), support, factory) : nullptr;
  }
  VyrTopData data(configuration);
  VyrTopLayDownVxOnShell layDown(factory, &data, body, support);
  layDown.SetFreezeMode(0);
  layDown.Run();
  return layDown.GetResult();
}

VyrCell* VyrGetCellWithoutLayDown(VyrBody* laidDown, VyrBody* support) {
  // Accepts a single domain of dimension 0, so a laid-down wire or a set of several points gives
  // null.
  if (!laidDown || !support || laidDown->GetNbDomains() != 1 || laidDown->GetDomain(1)->GetDimension() != 0) {
    return nullptr;
  }
  VyrListPtrVyrCell carriers;
  laidDown->GetDomain(1)->GetCell(1)->GetLyingOnCells(support, carriers);
  return carriers[1];
}
