#pragma once
#include <vector>

#include "VyrFewList.h"
#include "VyrGeoSearch.h"

// An input of a search, or one of the borders below it, with the way back to the parameters of the input. All sides of
// an input together hold every place at which something may be least.
struct VyrSearchSide {
  struct Held {
    int direction;  // of the input's own parameters
    double constant;
    int side;  // -1 low end, 1 high end, 0 a corner inside
  };

  VyrPieceTree* tree;
  VyrFewList<Held, 2> held;  // never more

  int GetDimension() const { return tree->GetView().GetDimension(); }
  // Turns parameters on the side into those of the input, in place.
  void Lift(double* at) const;
};

// The input itself first.
std::vector<VyrSearchSide> VyrGetSearchSides(VyrPieceTree& tree);

// Pieces that bend more are halved before the finder looks at them. A pole bends nothing: what counts is how far the
// piece leaves its tangents against its size.
bool VyrIsReadyForFinder(const VyrPiece& piece);

// Near a pole the parameters of a surface tell little, but the surface itself is nearly flat there: at most one place
// near the pole is square to a short piece of the other input. True when nothing more is to be looked for in the range;
// `place` is then a start for that one place, unless there is none (its distance is negative).
struct VyrPairRange;
bool VyrSettlesAtPole(const VyrSearchSide& a, const VyrSearchSide& b, const VyrPairRange& range, bool minimaOnly,
                      double resolution, VyrGeoPlace& place);

// The parameter round a smooth pole at which the surface leaves it in a direction of its tangent plane, or as near to
// that as it reaches. `speed` is that of the other parameter, negative where it falls.
double VyrFindWayFromPole(const VyrGeoView& surface, const VyrPole& pole, const VyrMathVector& way, double& speed);

// False when nowhere in the pair both inputs are square to the way between them.
bool VyrMayBeStationary(VyrPieceTree& a, int i, VyrPieceTree& b, int j);

// False when the normals of two surface pieces are nowhere parallel: the pieces may then cross, but have no other place
// where both are square to the way between them.
bool VyrMayBeParallel(const VyrPiece& a, const VyrPiece& b);

// Adds the place unless it is there already: two are one when the inputs stay within the resolution between them. The
// nearer one stays.
void VyrAddPlace(const VyrGeoView& a, const VyrGeoView& b, const VyrGeoPlace& place, double resolution,
                 std::vector<VyrGeoPlace>& places);
