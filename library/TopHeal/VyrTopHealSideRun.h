#pragma once
#include <source_location>

#include "VyrTopHealForward.h"

// One side of a vanishing face: the one to three edges between its two borders, which vanish or go to another face. The
// vertices there get the rings that they have once the borders are one.
class VyrTopHealSideRun {
public:
  // The kept border stands for both.
  VyrTopHealSideRun(VyrTopHealFace* vanished, VyrTopHealEdge* kept, VyrTopHealEdge* merged)
      : vanished_(vanished), kept_(kept), merged_(merged) {}

  void Remodel(const VyrListPtrVyrTopHealEdge& run);

private:
  // An edge of the side that ends at a border, the vertex there, the border and the face beyond it.
  struct End {
    VyrTopHealEdge* edge;
    VyrTopHealVertex* vertex;
    VyrTopHealEdge* border;
    VyrTopHealFace* beyond;
  };
  // From an end two edges round the corner: the edge on the face beyond the border, the face behind it, the next edge.
  struct Way {
    VyrTopHealEdge* first;
    VyrTopHealFace* between;
    VyrTopHealEdge* second;
  };

  void Require(bool isAllowed, const char* reason = nullptr,
               std::source_location place = std::source_location::current()) const;
  VyrTopHealFace* GetNeighbour(VyrTopHealEdge* edge) const;
  End MakeEnd(VyrTopHealEdge* edge, VyrTopHealVertex* vertex) const;
  Way GoRound(const End& end) const;
  Way GoRound(VyrTopHealVertex* vertex, VyrTopHealEdge* edge, VyrTopHealFace* face) const;
  void Remove(VyrTopHealVertex* vertex, VyrTopHealEdge* edge) const;

  void VanishOne(VyrTopHealEdge* edge) const;
  void VanishTwo(VyrTopHealVertex* middle, const End& a, const End& b) const;
  // The border at `from` ends at `to` from now on, or at the middle where the side was.
  void MoveBorder(const End& from, const End& to, VyrTopHealFace* face) const;
  void ReplaceOne(VyrTopHealEdge* edge) const;
  void ReplaceTwo(VyrTopHealVertex* middle, VyrTopHealEdge* rest, const End& a, const End& b) const;
  void ReplaceCrossed(VyrTopHealVertex* middle, const End& p, const End& q) const;
  void ReplaceApart(VyrTopHealVertex* middle, VyrTopHealEdge* rest, const End& a, const End& b) const;
  // One edge vanishes, the other one is replaced.
  void RemodelMixed(VyrTopHealVertex* middle, VyrTopHealEdge* rest, const End& vanishing, const End& replaced) const;
  void RemodelFiveEdges(VyrTopHealVertex* middle, const End& vanishing, const End& replaced) const;
  void RemodelThree(const VyrListPtrVyrTopHealEdge& run) const;

  VyrTopHealFace* vanished_;
  VyrTopHealEdge* kept_;
  VyrTopHealEdge* merged_;
};
