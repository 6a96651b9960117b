#pragma once
#include <functional>

#include "FrontWires.h"

// Gives a line at a distance from a wire sharp corners in place of its arcs about some places on the wire: from both
// ends of an arc it goes straight on, up to where the two ways meet. An arc stays where a way would leave the face,
// lead much farther away than the distance, or come over a place that is not free.
class SharpTips {
public:
  using IsFree = std::function<bool(int face, const VyrMathPoint2D& at)>;
  SharpTips(const ShellRays& rays, std::vector<VyrMathPoint> corners, double distance, double resolution, IsFree isFree)
      : rays_(rays),
        corners_(std::move(corners)),
        distance_(distance),
        resolution_(resolution),
        isFree_(std::move(isFree)) {}

  void Put(FrontWires::Chain& chain) const;

private:
  bool PutOne(std::vector<FrontWires::Piece>& pieces, std::size_t number, const VyrMathPoint& corner) const;
  bool IsFreeWay(int face, const VyrMathPoint2D& from, const VyrMathPoint2D& to) const;

  const ShellRays& rays_;
  std::vector<VyrMathPoint> corners_;
  double distance_, resolution_;
  IsFree isFree_;
};
