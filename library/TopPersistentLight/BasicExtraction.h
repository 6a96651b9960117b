#pragma once
#include <vector>

#include "VyrForward.h"
#include "VyrRawColl.h"

// Extracts cells of one dimension from one body. Faces are sorted by the shells that use them: what these disagree
// about is settled by the priority domains, then by shells that have faces of their own beside common ones, then by the
// body's order.
class BasicExtraction {
public:
  static constexpr short kFree = 2;  // in the place of a sense: none is imposed

  BasicExtraction(VyrqmoPersistentContext& context, VyrPersistentBody* input, const VyrListPtrVyrCell& cells,
                  const VyrListPtrVyrDomain& priorityDomains);
  // One for each cell: its sense in the first domain of the body that uses it.
  const VyrRawCollint& GetOrientations() const { return orientations_; }

  // The result, null when no cell belongs to the body.
  VyrPersistentBody* Run() const;
  // As older models have it: extracts from one shell after the other and joins the parts; wires run like the priority
  // wires that they have edges of. 0 with a result.
  int RunDomainByDomain(VyrPersistentBody*& result) const;

private:
  struct Group {
    VyrListPtrVyrCell cells;
    VyrRawCollint senses;
  };
  class Parts;

  void SortFaces();
  void SortVertices();
  // Edges and volumes. Throws for one that is outside every domain.
  void SortByDomains(int dimension);
  VyrPersistentBody* Extract(VyrPersistentBody* from, const Group& group) const;
  void FollowPriorityWires(Parts& parts) const;

  VyrqmoPersistentContext& context_;
  VyrPersistentBody* input_;
  const VyrBody* body_;
  const VyrListPtrVyrCell& cells_;
  const VyrListPtrVyrDomain& priorityDomains_;
  VyrRawCollint orientations_;
  std::vector<Group> groups_;
};
