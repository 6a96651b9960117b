/*
 * Makes one wire per edge; a missing body ends it before any change, and only wires that were
 * really made are registered.
 */
#include "EdgesInRibbon.h"

#include "BodiesFromCells.h"
#include "VyrIsMissing.h"
#include "VyrRibTopOp.h"
#include "VyrWire.h"

void AddEdgesInsideBody(VyrBody* body, VyrListPtrVyrEdge& edges, VyrRibTopOp* ribbonOperator) {
  if (VyrIsMissing({body})) return;
  for (VyrEdge* edge : edges) {
    VyrWire* wire = AddWire(*body, edge);
    if (wire && ribbonOperator) ribbonOperator->AddDomainsToKeep(wire);
  }
}
