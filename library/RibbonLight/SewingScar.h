#pragma once
#include <vector>

#include "VyrRef.h"
#include "VyrRibForward.h"

// Edges that keep what only a disconnection needed until the sewing is done: those along which the skin touches the
// support with both their ends, and those that the owner names.
class SewingScar {
public:
  // As they are, or what they have become.
  void AddEdges(const VyrListPtrVyrEdge& edges) { edges_.Append(edges); }
  void AddEdgesCleanedFirst(const VyrListPtrVyrEdge& edges) { cleanedFirst_.Append(edges); }
  // These are never taken.
  void Exclude(const VyrListPtrVyrEdge& edges) { excluded_.Append(edges); }
  void ForgetExcluded() { excluded_.RemoveAll(); }
  // Edges without a use are merged, too.
  void SetMerging(bool on) { isMerging_ = on; }

  void Take(VyrEdge* edge, const VyrBody* body);
  // Pieces of a cut.
  void TakePieces(const VyrListPtrVyrEdge& edges, const VyrBody* body);
  // Gives each list to a function that may replace its edges.
  template <class Follow>
  void FollowEdges(Follow follow) {
    for (VyrListPtrVyrEdge* const edges : {&edges_, &cleanedFirst_, &excluded_}) follow(*edges);
  }
  VyrListPtrVyrEdge& GetEdges() { return edges_; }

  // The journal of the edges may be null.
  void Clean(VyrTopologicalOperator& op, VyrBody* body, VyrKroJournalList* edgesJournal);

private:
  VyrListPtrVyrEdge edges_;
  VyrListPtrVyrEdge cleanedFirst_;
  VyrListPtrVyrEdge excluded_;
  std::vector<VyrRef<VyrEdge>> taken_;
  std::vector<VyrRef<VyrEdge>> pieces_;
  bool isMerging_ = true;
};
