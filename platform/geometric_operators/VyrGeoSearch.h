#pragma once
#include <vector>

#include "VyrPieceTree.h"
#include "VyrSearchLimit.h"

// Common or nearest place of two inputs, with the parameters on each.
struct VyrGeoPlace {
  double a[2] = {0, 0}, b[2] = {0, 0};
  VyrMathPoint onA, onB;
  double distance = 0;
};

// Common stretch of a curve with another input, in rising parameter of the curve: parameters on both at its ends.
struct VyrGeoStretch {
  VyrGeoPlace start, end;
  VyrGeoPlace closest;
  // Largest distance of the two inputs along it.
  double distance = 0;
  // Pairs along it, both ends included, never so far apart that the inputs could part between them. Only a search for
  // common places fills them.
  std::vector<VyrGeoPlace> pairs = {};
};

enum class VyrPairFate {
  Drop,  // nothing wanted here, or all of it found
  Split  // look closer
};

// Hands every pair of pieces that may come within the margin of each other to `decide(i, j)`, from the whole downwards,
// and halves the one that is larger or bends more where the answer is Split. Always in the same order.
template <class Decide>
void VyrVisitPairs(VyrPieceTree& a, VyrPieceTree& b, double margin, VyrSearchLimit& limit, Decide decide);

// Splits the piece of the pair that is larger or bends more: 1 the first one, 2 the second one, 0 when both are too
// small.
int VyrSplitPair(VyrPieceTree& a, int i, VyrPieceTree& b, int j);

// The nearest place of a curve or surface to a point that Newton reaches from a start, in place, borders included.
// Answers the distance. Beyond: the input stops at a border before it comes square to the point.
double VyrFindNear(const VyrGeoView& view, const VyrMathPoint& point, double* at, bool* beyond = nullptr);
// The first corner on the way from one parameter to another, both included. A closed direction has its corners in every
// turn.
bool VyrFindCorner(const VyrGeoView& view, int direction, double from, double to, double& corner);

// The searches below answer inside both ranges, ends and borders included, each place once, on seams and at poles too.
// The first input has at most the dimension of the second. They throw when there is no end to the places.

// The global minimum of the distance, exact far below the resolution. False when nothing is nearer than maxDistance.
bool VyrFindNearest(VyrPieceTree& a, VyrPieceTree& b, double maxDistance, VyrGeoPlace& place);

// What counts in a search for feet, the places that are square to both inputs.
enum class VyrFeetKind {
  Minima,    // every local minimum of the distance: at the ends of a curve it need not be a foot
  NearFeet,  // the feet that are minima
  All        // those that are not too
};

// All of that kind up to maxDistance. A border is a foot when the inputs meet there, or when the foot lies outside by
// no more than the resolution. Where a curve stays at one distance that is a stretch. `known` are places where two
// surfaces touch: around them nothing else is looked for.
void VyrFindFeet(VyrPieceTree& a, VyrPieceTree& b, double maxDistance, VyrFeetKind kind, double resolution,
                 std::vector<VyrGeoPlace>& places, std::vector<VyrGeoStretch>& stretches,
                 const std::vector<VyrGeoPlace>& known = {});

// Where a curve meets a curve or a surface within the tolerance: isolated places and common stretches, told apart. What
// is cut off at both ends where inputs stop is a stretch from the shortest length on, by default ten resolutions.
void VyrFindCommon(VyrPieceTree& a, VyrPieceTree& b, double tolerance, double resolution,
                   std::vector<VyrGeoPlace>& places, std::vector<VyrGeoStretch>& stretches, double shortest = -1);

template <class Decide>
void VyrVisitPairs(VyrPieceTree& a, VyrPieceTree& b, double margin, VyrSearchLimit& limit, Decide decide) {
  std::vector<std::pair<int, int>> open{{VyrPieceTree::kWhole, VyrPieceTree::kWhole}};
  while (!open.empty()) {
    limit.CountStep();
    const auto [i, j] = open.back();
    open.pop_back();
    if (VyrAreApart(a[i], b[j], margin) || decide(i, j) == VyrPairFate::Drop) continue;
    const int halved = VyrSplitPair(a, i, b, j);
    if (halved == 1) {
      open.push_back({a[i].secondHalf, j});
      open.push_back({a[i].firstHalf, j});
    } else if (halved == 2) {
      open.push_back({i, b[j].secondHalf});
      open.push_back({i, b[j].firstHalf});
    }
  }
}
