#pragma once
#include <vector>

#include "VyrForward.h"

// Makes one edge of two that join smoothly on one curve, by taking out the vertex between them. No edge closes on
// itself.
class VyrEdgeJoiner {
public:
  // Edges may have curves of their own that go on in one shape, straight ones only when `joinsLines` is set. The
  // journals may be null; the second one hears only of edges.
  VyrEdgeJoiner(VyrBody* body, VyrDomain* only, bool joinsLines, VyrKroJournalList* journal,
                VyrKroJournalList* edgeJournal);

  // The two edges at a vertex that nothing else uses.
  static bool GetEdges(const VyrVertex* vertex, const VyrTopology* within, VyrEdge*& a, VyrEdge*& b);
  // False when the edges do not go on in one curve; nothing has changed then.
  bool Remove(VyrVertex* vertex);

private:
  struct Ends {
    VyrVertex *first, *last;  // of the joined edge, as `a` runs
    bool startsAtVertex;      // `a` does
  };
  VyrEdge* JoinOnSameCurve(VyrEdge* a, VyrEdge* b, const Ends& ends) const;
  // How the joined edge lies on a face.
  struct Link {
    VyrFace* face;
    short side;
    VyrPCurve* pcurve;
  };
  VyrEdge* JoinOnSameShape(VyrEdge* a, VyrEdge* b, const Ends& ends, std::vector<Link>& links) const;
  // All along a new curve.
  VyrEdge* MakeEdge(VyrEdgeCurve* curve, const Ends& ends) const;
  void Replace(VyrVertex* vertex, VyrEdge* a, VyrEdge* b, VyrEdge* by, const std::vector<Link>& links);

  VyrBody* body_;
  const VyrTopology* within_;
  bool joinsLines_;
  VyrKroJournalList *journal_, *edgeJournal_;
};
