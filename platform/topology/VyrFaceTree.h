#pragma once
#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "VyrBoxTree.h"
#include "VyrFaceNeighbours.h"
#include "VyrFacetTree.h"
#include "VyrForward.h"

// Faces of a shell in a tree of their loose boxes, counted from 0 in the shell's order. Made when it is first asked
// for; the shell keeps it until one of the faces changes, and a shell with the same faces shares it. Who walks the tree
// holds it meanwhile.
class VyrFaceTree {
public:
  static std::shared_ptr<const VyrFaceTree> Get(const VyrShell& shell);
  // Any faces, in their order. When they are those of a shell, its tree answers.
  static std::shared_ptr<const VyrFaceTree> Get(const VyrListPtrVyrFace& faces);
  // The tree that the only shell of a body, domain or volume keeps, being frozen; null when there is none yet.
  static std::shared_ptr<const VyrFaceTree> Find(const VyrTopology& whole);
  // The shell that holds all faces; null when there are several, or none.
  static const VyrShell* GetOnlyShell(const VyrTopology& whole);
  explicit VyrFaceTree(std::vector<VyrFace*> faces);

  // Edges of which the shell has one side only, in the order of a walk. A frozen shell keeps them with its tree.
  static VyrListPtrVyrCell GetFreeBorder(const VyrShell& shell);

  // The largest frozen shell among those that hold the face and have their trees; null when there is none.
  static std::shared_ptr<const VyrFaceTree> FindLargest(const VyrCell& face);
  // Found when first asked for. For frozen shells only.
  const VyrFaceNeighbours& GetNeighbours() const;
  bool HasNeighbours() const { return neighbours_.has_value(); }
  // Triangles that cover the faces and belong to them, by number. Null unless all faces are flat with straight edges.
  const VyrFacetTree* GetFacets() const;
  // The first face on the same surface, by number.
  int GetFirstOnSurface(int i) const;

  // Faces that the line through a point may meet, within the reach, in rising order.
  std::vector<int> FindOnWay(const VyrMathPoint& point, const VyrMathDirection& direction, double reach) const;
  // Faces from which something in the box, or as near to it as the resolution, may be seen along the normal, within the
  // reach, in rising order. The normals of many faces are looked at when the reach alone leaves out too little; they
  // may pass at an angle with that sine.
  std::vector<int> FindFacing(const VyrMathBox& box, double reach, double turn = 0) const;

  // Joined edges whose faces end apart by more than the resolution, looked for when first asked for.
  const VyrListPtrVyrEdge& GetGaps() const { return FindAllGaps().edges; }
  double GetWidestGap() const { return FindAllGaps().widest; }
  // Those of them in whose gaps, or as near to these as they are wide, something in a box may lie, in the order of all.
  VyrListPtrVyrEdge FindGapsNear(const VyrMathBox& box) const;
  // Those into which a point may come down within the reach: along a direction, or square to the faces when that is
  // null. There may then be room over edges without a gap, too, where faces turn a little.
  VyrListPtrVyrEdge FindGapsUnder(const VyrMathPoint& point, const VyrMathDirection* direction, double reach) const;

  const VyrBoxTree& GetTree() const { return tree_; }
  int GetNbFaces() const { return static_cast<int>(faces_.size()); }
  VyrFace* GetFace(int i) const { return faces_[i]; }

private:
  struct Gaps {
    VyrListPtrVyrEdge edges;
    VyrBoxTree tree;
    std::vector<std::vector<int>> ofFaces;  // none without gaps
    double widest = 0;
  };
  const Gaps& FindAllGaps() const;
  const Gaps& FindAllGapsAndFolds() const;
  Gaps FindEdges(bool (*isWanted)(const VyrEdge& edge)) const;
  static bool IsValid(const VyrShell& shell);
  // The tree that was made for the shell still holds, though something has changed in the model since.
  static bool StillHolds(const VyrShell& shell, const std::vector<VyrFace*>& faces);
  // False when the face is no polygon.
  static bool AddFacets(const VyrFace& face, int number, std::vector<VyrFacetTree::Facet>& facets);

  std::vector<VyrFace*> faces_;
  std::uint64_t signature_ = 0;  // of faces that may change
  mutable std::optional<VyrListPtrVyrCell> freeBorder_;
  mutable std::optional<Gaps> gaps_, gapsAndFolds_;
  mutable std::optional<VyrFaceNeighbours> neighbours_;
  mutable std::optional<VyrFacetTree> facets_;
  mutable bool isFaceted_ = true;  // until a look at the faces tells otherwise
  VyrBoxTree tree_;
  mutable std::vector<VyrMathBox> normals_;  // by place in the tree
  mutable std::vector<int> firstOnSurface_;
};
