#include "EdgesInRibbon.h"

#include "BodiesFromCells.h"
#include "VyrKronull.h"
#include "VyrRibTopOp.h"
#include "VyrWire.h"

void AddEdgesInsideBody(VyrBody* body, VyrListPtrVyrEdge& edges, VyrRibTopOp* ribbonOperator) {
  if (!body) {
    VyrKronull();
    return;
  }
  for (VyrEdge* edge : edges) {
    VyrWire* wire = AddWire(*body, edge);
    if (wire && ribbonOperator) ribbonOperator->AddDomainsToKeep(wire);
  }
}
