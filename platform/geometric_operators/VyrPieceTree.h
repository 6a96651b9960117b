#pragma once
#include <deque>
#include <memory>

#include "VyrGeoView.h"

// One piece of an input: its parameters, what surely holds it, and how much it bends.
struct VyrPiece {
  VyrGeoRange range;
  VyrMathBox box;
  // No break inside. What follows is only set then.
  bool smooth = false;
  VyrGeoJet middle;
  VyrGeoBounds bounds;
  // No point of the piece is farther than this from the tangent segment or parallelogram over its range.
  double spread = 0;
  // No tangent of a curve, no normal of a surface turns farther than this away from the one in the middle; pi when that
  // is not known, as at a pole.
  double turn = 0;
  // From the middle to the ends of the tangent segment or parallelogram, and one over their squares, 0 for none.
  VyrMathVector sides[2];
  double ofSquares[2] = {0, 0};

  int firstHalf = 0, secondHalf = 0;  // 0 until it is split
  VyrMathBox slopes[2];               // empty until they are asked for

  double GetDiagonal() const { return box.GetSize().Norm(); }
};

class VyrPieceTree;

// A border line of a surface that is one point.
struct VyrPole {
  int direction;
  double constant;
  VyrMathPoint point;
  double speed;          // of the other parameter
  VyrMathVector normal;  // null where the surface has a peak
  double curvature;      // the greatest one
  double bends[2];       // the least and the greatest one across the surface, positive towards the normal
};

// What bounds an input: the ends of a curve, the border lines of a surface, and inner places where the first derivative
// jumps. The parameter of one direction is held.
struct VyrBorder {
  int direction;
  double constant;
  int side;  // -1 low end, 1 high end, 0 inside
  // Of a pole: the place that stands for it, in the other direction. Its tree has no direction left.
  bool isPole;
  double place;
  std::unique_ptr<VyrPieceTree> tree;
};

// Binary tree of the pieces of one input, split on demand: at breaks first, then where the piece bends most. Kept from
// run to run. Pieces are named by index, the whole is 1; they keep their address.
class VyrPieceTree {
public:
  // Where a piece that bends is halved. Narrow strips that turn across fall into squares along their length first,
  // unless they are asked for by their turn: the pieces then are far longer than wide.
  enum Halving { kByLength, kByTurn };
  explicit VyrPieceTree(std::shared_ptr<const VyrGeoView> view, Halving halving = kByLength);

  static constexpr int kWhole = 1;
  const VyrGeoView& GetView() const { return *view_; }
  const VyrPiece& operator[](int piece) const { return pieces_[piece]; }
  // Makes the two halves when they are not there yet. False when the piece is too small to be halved.
  bool Split(int piece);
  // False for a box that has nothing of the input within the room. Pieces that are larger than the box are halved.
  bool MayMeet(const VyrMathBox& box, double room);
  // Holds the first derivatives in one direction over the whole piece, breaks or not.
  const VyrMathBox& GetSlopes(int piece, int direction);
  // Made when first asked for. The two ends of a whole turn are none.
  const std::vector<VyrBorder>& GetBorders();
  const std::vector<VyrPole>& GetPoles() {
    GetBorders();
    return poles_;
  }
  // The pole next to a range of parameters: null unless no place in the range is farther away than a part of the radius
  // of curvature there.
  const VyrPole* FindPole(const double* low, const double* high, double& farthest);

private:
  int Add(const VyrGeoRange& range);
  int FindLongest(const VyrPiece& piece) const;
  bool AddPole(int direction, double constant);
  bool FindBreak(const VyrGeoRange& range, int& direction, double& place) const;

  std::shared_ptr<const VyrGeoView> view_;
  const Halving halving_;
  std::deque<VyrPiece> pieces_;
  std::vector<VyrBorder> borders_;
  std::vector<VyrPole> poles_;
  bool hasBorders_ = false;
};

// Never above the true distance of the two pieces; 0 when they may meet.
double VyrLowerDistance(const VyrPiece& a, const VyrPiece& b);
// Whether that is greater than a margin: sooner known than how great it is.
bool VyrAreApart(const VyrPiece& a, const VyrPiece& b, double margin);
