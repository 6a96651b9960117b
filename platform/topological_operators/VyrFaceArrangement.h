#pragma once
#include <array>
#include <vector>

#include "VyrAssocTable.h"
#include "VyrEdgeOnSurface.h"
#include "VyrFewList.h"
#include "VyrUnitedSets.h"

class VyrFlatBorder;

// Parts a region of a surface along segments that lie in it. Uses around the region have it on their left, as seen from
// the tip of the surface's normal times `orientation`; segments have it on both sides. A segment that separates nothing
// takes no part. Works on edges that share their vertices; it edits no cell.
class VyrFaceArrangement {
public:
  // Side 1: the region lies to the left of the edge as it runs.
  struct Use {
    VyrEdgeOnSurface edge;
    short side;
  };
  struct Loop {
    std::vector<Use> uses;
    VyrLoop* whole = nullptr;  // in place of them: one that no segment has reached
    bool isHole = false;       // in a region without an outer loop the first one is, too
    bool isFlat = false;       // runs the wrong way round a region without width
  };
  // The outer loop first.
  using Region = std::vector<Loop>;

  VyrFaceArrangement(VyrSurface* surface, short orientation) : surface_(surface), orientation_(orientation) {}

  void AddBorder(const VyrEdgeOnSurface& edge, short side);
  // All of a face, which stays as it is meanwhile, and the segments that part it. Its pieces share the loops that these
  // do not reach. Folds are edges that two sides of the border have become: the face ends before them.
  void AddParted(const VyrFace& face, const std::vector<VyrEdgeOnSurface>& segments,
                 const VyrListPtrVyrEdge& folds = {});
  void AddSegment(const VyrEdgeOnSurface& edge);

  // Throws the error of a shell cut by several wires when segments cross without a common vertex. The region that keeps
  // the first border use comes first, the others in the order of their first uses.
  std::vector<Region> Run();
  const VyrListPtrVyrEdge& GetIdleSegments() const { return idle_; }

private:
  // An edge with what there is of the region to its left (0) and to its right (1).
  struct Member {
    VyrEdgeOnSurface edge[2];  // a seam has a p-curve for each side
    bool isUsed[2] = {false, false};
    int loop[2] = {-1, -1};
    bool isSegment = false;
  };
  // One side of a member, as the region runs round it: along the edge on its left, against it on its right.
  struct Half {
    int member, side;
  };
  using Halves = VyrFewList<Half, 6>;  // all round a region
  // The ends of members at one vertex, counter-clockwise round the surface's normal.
  using Star = VyrFewList<std::pair<int, int>, 4>;
  struct Place {
    int star, position;
  };
  struct WholeLoop {
    VyrLoop* loop;
    int number;  // in the parted face, from 0
    int before;  // the first member that comes after it
  };

  void CheckCrossings() const;
  // Where some ten lines cross in a plane, their ends tell.
  void CheckFewCrossings() const;
  bool HaveCommonEnd(int member, int other) const;
  // Empty for what no segment comes near. Edges of whole loops that one does come near are appended.
  std::vector<VyrMathBox> GetBoxesBesideSegments(std::vector<VyrEdgeOnSurface>& ofWholeLoops) const;
  void CheckCrossing(const VyrEdgeOnSurface& a, const VyrEdgeOnSurface& b) const;
  // Without order.
  void CollectStars();
  void SortStars();
  // Of three ends or more.
  VyrFewList<int, 4> SortAround(const Star& star) const;
  bool EnclosesRegion(const Star& star, const VyrFewList<int, 4>& order) const;
  void PutShortOnesRight(const Star& star, VyrFewList<int, 4>& order) const;
  std::vector<Halves> WalkLoops();
  // The half that goes on where this one ends: the first one clockwise from the way back.
  Half GetNext(const Half& half) const;
  bool DropIdleSegments();
  // What takes part hangs together, and the surface is a plane: then one loop runs round each region of a face.
  bool HasOneLoopForEachRegion() const;
  // Of loops that hang together one at most is a hole, round all others. What else seems to be one by rounding is a
  // region without width.
  std::vector<bool> FindFlatLoops(const std::vector<const Halves*>& loops, const VyrFlatBorder& border) const;
  // Stars that hang together.
  VyrUnitedSets GroupStars() const;
  std::vector<Region> GroupRegions(const std::vector<Halves>& loops) const;
  Loop MakeLoop(const Halves& halves) const;

  VyrSurface* surface_;
  short orientation_;
  std::vector<Member> members_;
  VyrAssocTable<int, VyrEdge> borderMembers_;  // their numbers, from 1
  std::vector<Star> stars_;
  std::vector<std::array<Place, 2>> places_;  // of each member's start and end
  VyrListPtrVyrEdge idle_;
  const VyrFace* parted_ = nullptr;  // whose border this is
  std::vector<WholeLoop> wholeLoops_;
};

// A new face on a surface with the loops of one region.
VyrFace* VyrMakeFace(VyrBody* body, VyrSurface* surface, short orientation, const VyrFaceArrangement::Region& region);
