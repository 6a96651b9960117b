#pragma once
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "VyrEdgeChain.h"
#include "VyrFaceArrangement.h"

// Regions of parted faces that have no width: no face is made of them, and the longest edge round each gives way to the
// others. Of two that run together the one that cuts stays, or else the first one.
class VyrNarrowRegions {
public:
  // The barriers are what cuts the scope, a part of the body.
  VyrNarrowRegions(const VyrBody* body, const VyrTopology* scope, const std::unordered_set<const VyrCell*>& barriers)
      : body_(body), scope_(scope), barriers_(barriers) {}

  // False for one that has some width, or has to stay all the same.
  bool Add(const VyrFaceArrangement::Region& region);
  // The region without the slits in its border: two edges that lead there and back become one where nothing has room
  // between them.
  VyrFaceArrangement::Region CloseSlits(VyrFaceArrangement::Region region);

  struct Exchange {
    VyrEdge* old;
    VyrEdgeChain by;
    bool isDrawnAnew;  // on the faces beside the old one; else it has run along that
  };
  // One after another: later ones may replace what came with earlier ones.
  const std::vector<Exchange>& GetExchanges() const { return exchanges_; }
  // Edges round the regions that stay in the place of none and cut nothing.
  VyrListPtrVyrEdge GetLeftOver() const;

private:
  bool AddTip(const VyrListPtrVyrEdge& border);
  // Of what runs the wrong way round nothing is left, however wide the gap is in which it lies.
  bool GiveUp(const VyrFaceArrangement::Loop& loop);
  bool IsWithoutWidth(const VyrSurface* surface, const VyrListPtrVyrEdge& border) const;
  static bool CanUnite(const VyrListPtrVyrEdge& one, const VyrListPtrVyrEdge& other, double reach);
  // With all that is one with them.
  VyrListPtrVyrEdge GetUnited(VyrEdge* edge) const;
  void AddPresent(VyrEdge* edge, VyrListPtrVyrEdge& all) const;
  VyrEdge* FindReplaced(const VyrListPtrVyrEdge& present) const;
  bool CanLieBeside(const VyrEdge& edge, const VyrEdge& replaced) const;

  const VyrBody* body_;
  const VyrTopology* scope_;
  const std::unordered_set<const VyrCell*>& barriers_;
  std::vector<Exchange> exchanges_;
  std::unordered_map<const VyrEdge*, VyrListPtrVyrEdge> heirs_;  // of replaced edges
  std::unordered_map<const VyrEdge*, VyrListPtrVyrEdge> united_;
  VyrListPtrVyrEdge all_;
};
