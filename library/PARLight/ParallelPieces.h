#pragma once
#include <vector>

#include "OffsetBand.h"
#include "ParallelCrossings.h"
#include "VyrScratch.h"

// The pieces into which raw parallels fall at their crossings, each a wire of one body. Of pieces that run along one
// another one is left, or none when they run against each other.
class ParallelPieces {
public:
  ParallelPieces(VyrGeoFactory* factory, const VyrTopData& data, const ParallelCrossings& crossings);

  void CutWires();
  // The ends at which the parallel may end, in the order of the pieces; the original end becomes each of them.
  void FindExtremities(const std::vector<VyrRelimitPiece>& pieces);
  void DropOverlaps(bool thickWire);
  // Wires that run forth and back over the same edges.
  void DropReturns();
  // The same for edges that lie within the resolution of each other without an overlap, where wires cross at a small
  // angle.
  void DropConfusedEdges();
  // Behind the gap of a joined edge a parallel may go on a little aside and cross itself before it has come over, and
  // where its guide jumps over a gap it jumps, too, perhaps back.
  void DropKnotsInGaps(VyrBody* support);
  // Those that lie in the bands all along. Where the shell ends before two lines meet, nothing else tells.
  void DropInBands(const std::vector<OffsetBand>& bands);

  VyrBody* GetBody() const { return body_.Get(); }
  const VyrListPtrVyrVertex& GetExtremities() const { return extremities_; }

private:
  // An edge of each piece along one stretch of an overlap, as the pieces run through it.
  struct Pair {
    VyrEdge* edges[2];
    int pieces[2];
    bool runsAlike;
    const VyrWire* overlap;
  };
  std::vector<Pair> FindPairs() const;
  void DropSurplus(const std::vector<Pair>& pairs);
  void DropSurplusOfThickWire(const std::vector<Pair>& pairs);
  // The wire that the edge makes.
  VyrWire* FindWire(const VyrEdge* edge) const;
  void Drop(const VyrListPtrVyrWire& wires);

  VyrGeoFactory* factory_;
  VyrKroJournalList* journal_;
  const ParallelCrossings& crossings_;
  VyrSoftwareConfiguration* configuration_;
  VyrScratch<VyrBody> body_;
  VyrListPtrVyrVertex extremities_;
};
