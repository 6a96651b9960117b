/*
 * Lists the edges around a vertex of a body, other than two that are already known, by a radial
 * walk about that vertex.
 */
#include "VyrFilletCrossPartingLinker.h"

#include <memory>

#include "TopoUtilitiesForLight.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrTopData.h"
#include "VyrVertex.h"
#include "VyrVertexIterator.h"

void VyrFilletCrossPartingLinker::GetEdges(VyrBody* body, VyrVertex*& vertex, VyrEdge* edge1, VyrEdge* edge2,
                                           VyrListPtrVyrEdge& edges) {
  edges.RemoveAll();
  for (const VyrCell* const cell :
       {static_cast<VyrCell*>(vertex), static_cast<VyrCell*>(edge1), static_cast<VyrCell*>(edge2)}) {
    // The list is already empty here, so a null argument or a cell outside the body gives an empty
    // result.
    if (!body || !cell || !cell->IsIn(body)) return;
  }
  VyrTopData data(configuration_);
  const std::unique_ptr<VyrVertexIterator> around(CreateRadialIterator(vertex, body, &data));
  while (VyrCell* const cell = around ? around->Next() : nullptr) {
    if (cell->GetDimension() == 1 && cell != edge1 && cell != edge2) edges.Append(static_cast<VyrEdge*>(cell));
  }
}
