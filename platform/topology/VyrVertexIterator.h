#pragma once
#include "VyrForward.h"
#include "VyrKroVirtual.h"

// Edges and faces around a vertex by turns, in turning order: edge, face, edge, face... An open fan of n faces gives
// n + 1 edges, border to border; a vertex of a wire its edges only. A non-manifold vertex is walked whole, fan after
// fan, and a cell may come again there.
class VyrVertexIterator : public VyrKroVirtual {
public:
  VyrVertexIterator(VyrVertex* vertex, VyrTopology* within, VyrTopData* data);

  // Null after one turn. `domain` is the shell or wire that holds the cell; `side` the vertex's side on an edge, the
  // face's orientation in the shell.
  VyrCell* Next(VyrDomain** domain = nullptr, short* side = nullptr);
  // Starts at the edge and goes on through the face; either may be null.
  void StartAt(VyrEdge* edge, VyrFace* face);
  // Back to its own start, or on to another vertex or body.
  void Reset(VyrVertex* vertex = nullptr, VyrTopology* within = nullptr);

private:
  struct Step {
    VyrCell* cell;
    VyrDomain* domain;
    short side;
  };
  VyrVertex* vertex_;
  VyrTopology* within_;
  VyrSoftwareConfiguration* configuration_ = nullptr;
  std::vector<Step> steps_;
  std::size_t next_ = 0;
};
