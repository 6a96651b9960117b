#pragma once
#include "VyrForward.h"

// Chain of edges along which a ribbon runs, each with its orientation, 1 or -1.
class VyrTopPropagationEdge {
public:
  VyrTopPropagationEdge(const VyrListPtrVyrEdge& edges, const VyrRawCollint& orientations)
      : edges_(edges), orientations_(orientations) {}

  const VyrListPtrVyrEdge& GetEdges() const { return edges_; }
  const VyrRawCollint& GetOrientations() const { return orientations_; }
  void RemoveEdge(VyrEdge* edge) {
    const int position = edges_.Locate(edge);
    edges_.RemovePosition(position);
    orientations_.RemovePosition(position);
  }

private:
  VyrListPtrVyrEdge edges_;
  VyrRawCollint orientations_;
};
