#pragma once
#include "VyrCrvParam.h"
#include "VyrMathVector.h"

// Where a vertex lies on a wire. Without an edge it lies beside it.
struct PlaceOnWire {
  VyrEdge* edge = nullptr;
  int position = 0;       // of the edge
  short orientation = 1;  // of the edge in the wire
  VyrCrvParam at;         // on the edge's curve; unset when the vertex has no point there

  // Along the wire.
  VyrMathVector GetTangent() const;
};

// On the first wire of a body, by what the vertex bounds and lies on. Nothing is projected.
PlaceOnWire FindPlaceOnWire(VyrVertex* vertex, VyrBody* body);
// Of the shell's face beneath a vertex or beside its gap, as the face is oriented in the shell.
VyrMathVector EvalShellNormal(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* shell, VyrVertex* vertex);
