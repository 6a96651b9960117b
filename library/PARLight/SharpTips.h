#pragma once
#include <functional>

#include "FrontWires.h"
#include "VyrBoxTree.h"

// Gives a line at a distance from a wire sharp corners in place of its arcs about some places on the wire: from both
// ends of an arc it goes straight on, over folds as well, up to where the two ways meet. An arc stays where a way would
// leave the shell, lead much farther away than the distance, or come over a place that is not free.
class SharpTips {
public:
  using IsFree = std::function<bool(int face, const VyrMathPoint2D& at)>;
  SharpTips(const ShellRays& rays, std::vector<VyrMathPoint> corners, double distance, double resolution, IsFree isFree,
            bool measuresInSpace);

  void Put(FrontWires::Chain& chain) const;

private:
  // On one face: by the numbers of its first and its last node.
  struct Arc {
    std::size_t piece, first, last;
    VyrMathVector start, across;  // of length 1, from the corner
    double from, turn;            // angles
  };
  using Pieces = std::vector<FrontWires::Piece>;
  // The first one is asked where its line arrives, the others begin on a fold.
  std::optional<Arc> FindArc(const Pieces& pieces, std::size_t number, const VyrMathPoint& corner, bool isFirst) const;
  // By their numbers; all others are farther from the piece than the distance.
  std::vector<int> FindCornersBeside(const FrontWires::Piece& piece) const;
  bool PutAt(Pieces& pieces, std::size_t number, const VyrMathPoint& corner) const;
  FrontWires::Piece MakeLine(const FrontWires::Piece& piece, const VyrMathPoint& from, const VyrMathPoint& to) const;
  bool IsFreeWay(const FrontWires::Piece& line) const;

  const ShellRays& rays_;
  std::vector<VyrMathPoint> corners_;
  VyrBoxTree tree_;  // of the corners
  double distance_, resolution_;
  IsFree isFree_;
  bool measuresInSpace_;  // or along the shell
};
