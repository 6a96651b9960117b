#pragma once
#include "VyrCellHashTableKro.h"
#include "VyrForward.h"

// Goes on from the last selected edges through their free vertex, from vertex to vertex, until it meets a selected edge
// again, a stopping edge or a branching that nothing decides.
class SelectEdgeChain {
public:
  SelectEdgeChain(VyrBody* body, VyrSoftwareConfiguration* configuration, VyrCellHashTable& selected);

  // Finds the free vertex: of the last selected edge, or, when only one edge is selected, of the first guide that
  // touches it. False when there is no second edge that touches the first.
  bool Start(const VyrEdgeHashTable& guides);
  void Run(const VyrEdgeHashTable& guides, const VyrEdgeHashTable& stops, double tangencyAngle);
  // The edges between which the chain could not decide.
  const VyrListPtrVyrEdge& GetTied() const { return tied_; }

private:
  bool StartAlong(const VyrEdge* previous, VyrEdge* edge);
  // None where the chain closes.
  VyrListPtrVyrEdge FindCandidates() const;
  VyrEdge* Choose(VyrListPtrVyrEdge candidates, double tangencyAngle);
  // The face along which the last two selected edges run.
  VyrFace* FindCommonFace() const;
  void KeepStraightest(VyrListPtrVyrEdge& candidates) const;

  VyrBody* body_;
  VyrSoftwareConfiguration* configuration_;
  VyrCellHashTable& selected_;
  VyrEdge* edge_ = nullptr;
  VyrVertex* vertex_ = nullptr;
  VyrListPtrVyrEdge tied_;
};
