#pragma once
#include <vector>

#include "VyrForward.h"
#include "VyrHashTable.h"
#include "VyrHybPotentialMerge.h"

class JoinCells;
class JoinMerges;
class VyrExtHybAssemble;
class VyrMathBox;

// The second phase of a join: vertices within the tolerance become one, edges that run together become one between
// their faces, and what keeps nothing apart shrinks to a point.
class JoinMerger {
public:
  explicit JoinMerger(JoinCells& cells);

  void MergeVertices(VyrHybMergeFilters& filter);
  void MergeEdges();
  // Where walls of solids meet with gaps, pairs may leave an edge free or mix up the solids: all that run together
  // become one edge. So do those of solids that have slipped into each other, which would cross, unless these are to be
  // left alone. Answers whether there were some.
  bool MergeWalls(bool holdsSunk);
  void RemovePassedFaces();
  void Regularize();
  void CollapseShortEdges();
  // In place of all these, for a single body whose borders alone are to be cleaned.
  void CleanBorders();

  // Pairs with at least one edge after the first `known` ones. The progress is told of the search; it is the caller's.
  void IdentifyPotentialMerges(VyrHybMergeFilters& filter, VyrHybPotentialMerge::List& list, std::size_t known,
                               VyrKroProgressBar* progress = nullptr);
  // Merges the two and goes on with what then runs together at the ends of the new edge.
  void Execute(VyrHybPotentialMerge& merge, VyrHybMergeFilters& filter);

private:
  using Edges = VyrHashTable<VyrHybNewEdge>;
  class Joints;

  std::vector<std::vector<VyrHybNewVertex*>> FindMatchingVertices() const;
  std::vector<VyrHybNewVertex*> MergeMatchingVertices();
  void MergeNearVertices(VyrHybMergeFilters& filter, const std::vector<VyrHybNewVertex*>& vertices);
  // In their order along the longest side of the model.
  std::vector<VyrHybNewVertex*> SelectVertices(VyrHybMergeFilters& filter);
  void PropagateMergeFromVertex(VyrHybNewVertex* vertex, VyrHybMergeFilters& filter, int stamp, bool onlySimple,
                                bool leavesDoubtful);
  // A merge that is hardly longer than wide waits for the list of all merges, where safer ones come first.
  bool LeaveDoubtful(VyrHybPotentialMerge& merge);
  VyrHybNewEdge* MergeAround(VyrHybNewVertex* vertex, VyrHybMergeFilters& filter, bool onlyTangent,
                             bool leavesDoubtful);
  // Begins with the merges of the list, if they have been found already.
  void MergeEdgesWithTol(VyrHybMergeFilters& filter, int progress, VyrHybPotentialMerge::List list = {});
  int CountPieces(VyrHybNewEdge& edge, const VyrMathBox& model, int nbVertices) const;
  void ProposeMerge(VyrHybNewEdge* edge1, VyrHybNewEdge* edge2, VyrHybMergeFilters& filter,
                    VyrHybPotentialMerge::List& list);
  void RemovePassedStrips(Joints& joints);
  void KeepThinWalls(Edges& small) const;
  void KeepScrapsAttached(Edges& small) const;
  void CloseHoles(const Edges& small);
  void MergeFreeTwins();

  // ---- At older levels
  void IdentifyMergesOfNewEdges(VyrHybMergeFilters& filter, VyrHybPotentialMerge::List& list, std::size_t known);
  // Of faces near each other that take part in the join.
  template <class Use>
  void ForEachPairOfFaces(Use use);
  void IdentifyMergesOfFaces(VyrHybMergeFilters& filter, VyrHybPotentialMerge::List& list);
  void MergeEdgesOfFaces(VyrHybMergeFilters& filter, int progress);
  void MergeWithBestPartner(VyrHybNewEdge* edge, const VyrHybNewFace& face, VyrHybMergeFilters& filter);

  JoinCells& cells_;
  JoinMerges& merges_;
  VyrExtHybAssemble& join_;
};
