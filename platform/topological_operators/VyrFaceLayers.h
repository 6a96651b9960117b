#pragma once
#include <functional>
#include <map>
#include <utility>
#include <vector>

#include "VyrBlade.h"
#include "VyrForward.h"

// On which side of each other faces lie that lie on each other, as walls of solids that touch do. What leaves one of
// them inside the other one's border tells it. Where nothing does so, as with the equal sides of two bricks, either
// answer serves: it is the same at all their edges.
class VyrFaceLayers {
public:
  // All faces that meet at a place on an edge, the one that was asked for first.
  using Around = std::vector<VyrBlade>;
  using GetFace = std::function<const VyrFace&(int)>;
  // Places on all edges of a face.
  using GetBorder = std::function<std::vector<Around>(int)>;

  // Faces may lie apart by the gap, or by those of their borders.
  VyrFaceLayers(GetFace getFace, GetBorder getBorder, double gap = 0)
      : getFace_(std::move(getFace)), getBorder_(std::move(getBorder)), gap_(gap) {}

  // Of two that leave an edge in one direction, each with the edge's side in it: 1 where the first one comes first
  // round the edge, -1 where the other one does, 0 where they don't lie on each other.
  int Compare(int face, short side, int other, short otherSide);

private:
  struct Pair {
    int face, other;  // the first one has the higher number
    int turn;         // of the answer against that of the first pair
  };
  // 1 where the first face lies on the side to which the normal of the other one looks, -1 on the other side, 0 on
  // none.
  int GetSide(int face, int other);
  // The same, 0 where nothing tells. Adds the pairs that lie as this one does.
  int FindSide(const Pair& pair, std::vector<Pair>& alike);
  // Gives the normal there.
  bool LiesInside(const VyrMathPoint& place, int face, VyrMathVector& normal) const;
  bool LiesOn(int face, int other) const;

  GetFace getFace_;
  GetBorder getBorder_;
  double gap_;
  std::map<int, std::vector<Around>> borders_;
  std::map<std::pair<int, int>, int> sides_;
};
