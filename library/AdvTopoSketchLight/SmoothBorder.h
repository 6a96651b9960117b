#pragma once
#include <memory>
#include <vector>

#include "GeodesicFan.h"
#include "VyrFaceBorder.h"
#include "VyrLoopBorder.h"
#include "VyrMassProperties1D.h"

// The border of a face from a place on it, on to the next corner or once around.
class SmoothBorder {
public:
  // Both ways from the place. Straight borders are left out.
  static std::vector<SmoothBorder> FindAt(VyrFace* face, const VyrMathPoint& place, double close);

  double GetLength() const { return length_; }
  // A line that follows the border that far and then leaves it straight on.
  GeodesicFan::Ray GetRay(double length) const;

private:
  struct Piece {
    VyrBorderUse use;
    VyrCrvParam from;
    double start, length;
    std::unique_ptr<VyrMassProperties1D> measure;
  };
  SmoothBorder(VyrFace* face, int sense) : face_(face), sense_(sense) {}
  // From a place on the first use on.
  void Follow(const VyrFaceBorder::Uses& uses, int first, const VyrCrvParam& foot);
  void Add(const VyrBorderUse& use, const VyrCrvParam& from, const VyrCrvParam& to);
  VyrMathVector GetDirection(const VyrBorderUse& use, const VyrCrvParam& at) const;

  VyrFace* face_;
  int sense_;  // with the walk of the border or against it
  std::vector<Piece> pieces_;
  double length_ = 0;
  bool isRound_ = false;
};
