#pragma once
#include <map>
#include <unordered_map>
#include <vector>

#include "VyrEdgeChain.h"
#include "VyrForward.h"

// Puts cells in the place of others in all that they bound, with points, p-curves, senses and links, and reports each
// exchange once. It edits one domain or face, or a body, or whatever is not frozen when neither is given. What is
// frozen there stays as it is, and a changeable copy takes its place. What is replaced and used no more is given up.
class VyrSubstitution {
public:
  explicit VyrSubstitution(VyrBody* body, VyrKroJournalList* journal = nullptr, VyrTopology* only = nullptr);

  // Each edge keeps its own point at the end that changes hands.
  void ReplaceVertex(VyrVertex* old, VyrVertex* by);
  // The chain runs from the start of the old edge to its end. It is empty for an edge that has shrunk to its vertex.
  void ReplaceEdge(VyrEdge* old, const VyrEdgeChain& chain);
  // The pieces take the face's place in the order given, with its orientation.
  void ReplaceFace(VyrFace* old, const VyrListPtrVyrFace& pieces) { ReplaceFaces({{old, pieces}}); }
  void ReplaceFaces(const std::vector<std::pair<VyrFace*, VyrListPtrVyrFace>>& faces);

  // The face itself, or the changeable copy that has taken its place.
  VyrFace* GetPresent(VyrFace* face) const;
  VyrEdge* GetPresent(VyrEdge* edge) const;
  // That copy, made now for what is frozen.
  VyrEdge* Open(VyrEdge* edge);

  // New edges on the curve of an edge, joined at the vertices, in the place of it. The points lie on the curve, in the
  // order in which the edge runs. Without any stop the edge stays.
  struct Stop {
    VyrVertex* vertex;
    VyrPointOnEdgeCurve* point;
  };
  VyrEdgeChain SplitEdge(VyrEdge* edge, const std::vector<Stop>& stops);
  // The same by the part of the edge's parameters that lies before each vertex.
  void SplitEdge(VyrEdge* edge, const std::multimap<double, VyrVertex*>& at);

private:
  bool IsInScope(const VyrTopology* object) const;
  VyrFace* Open(VyrFace* face);
  void ReplaceInDomain(VyrDomain* domain, VyrCell* old, const VyrListPtrVyrCell& by, const VyrRawCollint& senses);
  void Finish(VyrCell* old, const VyrListPtrVyrCell& by);

  VyrBody* body_;
  VyrKroJournalList* journal_;
  VyrTopology* only_;
  std::unordered_map<const VyrFace*, VyrFace*> copies_;
  std::unordered_map<const VyrEdge*, VyrEdge*> edgeCopies_;
};

// A new edge like another one, between other ends on the same curve. Null points: the ends of the other one.
VyrEdge* VyrMakeEdgeOnSameCurve(VyrBody* body, VyrEdge* like, VyrVertex* start, VyrPointOnEdgeCurve* startPoint,
                                VyrVertex* end, VyrPointOnEdgeCurve* endPoint);
