#pragma once
#include <vector>

#include "VyrForward.h"
#include "VyrKroVirtual.h"

// Edges and faces around a vertex by turns, in turning order: edge, face, edge, face... An open fan of n faces gives
// n + 1 edges, border to border; a vertex of a wire its edges only. A non-manifold vertex is walked whole, fan after
// fan, and a cell may come again there. Where three or more faces meet at an edge the walk goes on with the next one
// by angle, so it stays in one region of space.
class VyrVertexIterator : public VyrKroVirtual {
public:
  VyrVertexIterator(VyrVertex* vertex, VyrTopology* within, VyrTopData* data);

  // Null after one turn. `domain` is the shell or wire that holds the cell; `side` the vertex's side on an edge, the
  // face's orientation in the shell.
  VyrCell* Next(VyrDomain** domain = nullptr, short* side = nullptr);
  // Starts at the edge and goes on through the face; either may be null.
  void StartAt(const VyrEdge* edge, const VyrFace* face);
  // Back to its own start, or on to another vertex or body.
  void Reset(VyrVertex* vertex = nullptr, VyrTopology* within = nullptr);

  // An edge or a face as the walk meets it.
  struct Step {
    VyrCell* cell;
    short side;
  };

  // Those without a border are closed, and come last.
  struct Fan {
    std::vector<Step> steps;
    bool isClosed;
  };
  const std::vector<Fan>& GetFans() const { return fans_; }

private:
  VyrDomain* FindDomain(const VyrCell& cell, short* sense) const;

  VyrVertex* vertex_;
  VyrTopology* within_;
  std::vector<Fan> fans_;
  std::vector<Step> steps_;
  std::size_t next_ = 0;
};
