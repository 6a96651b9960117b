#pragma once
#include "VyrForward.h"

class VyrRibTopOp;

// Puts each edge into the body as a wire; the ribbon operator, which may be null, keeps the new wires.
void AddEdgesInsideBody(VyrBody* body, VyrListPtrVyrEdge& edges, VyrRibTopOp* ribbonOperator);
