#pragma once
#include <map>
#include <set>
#include <unordered_map>
#include <vector>

#include "VyrForward.h"
#include "VyrHashTable.h"
#include "VyrSubstitution.h"
#include "VyrUnitedSets.h"

// Makes one face of neighbours that go on in one surface, by taking out the edges between them. No face closes on
// itself, and an edge that must stay never ends up inside a face.
class VyrFaceJoiner {
public:
  // The journals may be null; the second one hears what became of the edges.
  VyrFaceJoiner(VyrBody* body, VyrDomain* only, VyrKroJournalList* journal, VyrKroJournalList* edgeJournal);

  // Parameters of a surface, with the whole turns there; 0 where there are none.
  struct Range {
    double low[2], high[2], turn[2];
  };
  // Two faces at the edge on one surface.
  static bool IsRemovable(const VyrEdge* edge, const VyrTopology* within);
  // Takes out as many of the edges as it can. Each one is removable.
  void Remove(const VyrListPtrVyrEdge& edges);

private:
  // Faces that become one.
  struct Group {
    VyrListPtrVyrFace faces;
    std::set<int> forbidden;  // groups with an edge between that must stay
    VyrSurface* surface;      // for all of them: that of the first one, or one that leads over its seam
    Range range;              // there
  };

  int FindGroup(VyrFace* face);
  void ForbidAcross(const VyrListPtrVyrEdge& removable);
  void ForbidAcrossSlits(const VyrHashTable<VyrCell>& edges);
  void ForbidAcrossTouches();
  // Edges in the order in which they are tried.
  using Ranked = std::vector<std::pair<int, VyrEdge*>>;
  // Those whose ends go with them come first.
  Ranked RankByEnds(const VyrListPtrVyrEdge& edges) const;
  // Of these, the ones that meet others which are left come last.
  void RankByOthers(Ranked& edges);
  void Forbid(VyrFace* a, VyrFace* b);
  void TryToJoin(int a, int b);
  void JoinFaces(Group& group, const VyrListPtrVyrEdge& removable);

  VyrBody* body_;
  const VyrTopology* within_;
  VyrKroJournalList *journal_, *edgeJournal_;
  VyrSubstitution substitution_;
  std::unordered_map<const VyrFace*, int> numbers_;
  VyrUnitedSets together_;  // of the groups
  std::vector<Group> groups_;
};
