#pragma once
#include <vector>

#include "VyrGeoRange.h"
#include "VyrMathBox.h"
#include "VyrNurbsBasis.h"

// The poles of a spline curve or surface and those of its derivatives up to the third: they surround what they belong
// to, part by part, and so bound it without a single evaluation.
class VyrSplineBounds {
public:
  VyrSplineBounds(const VyrNurbsBasis& basis, const VyrNurbsPoles& poles, bool isClosed = false);
  // Poles with u running fastest.
  VyrSplineBounds(const VyrNurbsBasis& u, const VyrNurbsBasis& v, const VyrNurbsPoles& poles, bool isClosedU,
                  bool isClosedV);

  // Over any range, in any turn of a closed direction; close when it is a part of one span. With a coordinate (0 to 2)
  // only that one is measured.
  VyrGeoBounds GetBounds(const VyrGeoRange& range, int coordinate = -1) const;
  VyrMathBox GetBox(const VyrGeoRange& range) const;

private:
  // Poles of the derivative of order i in u and j in v, u running fastest.
  struct Net {
    int i = 0, j = 0, countU = 0;
    VyrNurbsPoles poles;
  };
  struct Direction {
    int degree = 0;
    bool isClosed = false;
    std::vector<double> knots;
    // Into the first turn; one that runs over the seam becomes all of it.
    void GoRound(double& low, double& high) const;
    // First and last span that a range touches.
    void FindSpans(double low, double high, int& first, int& last) const;
    // Appends the share of each pole over a span in each one over [low, high], row by row, for the derivative of an
    // order.
    void AddShares(int order, int span, double low, double high, std::vector<double>& shares) const;
  };
  static Direction ReadBasis(const VyrNurbsBasis& basis, bool isClosed);
  static constexpr int GetIndex(int i, int j) { return (i + j) * (i + j + 1) / 2 + j; }
  void Fill(const VyrNurbsPoles& poles);
  static constexpr int kMostOrder = 3;
  // The spans that a range touches, and whether it is much smaller than one of them: then how its poles follow from
  // theirs.
  struct Reach {
    VyrGeoRange range;
    int spans[2][2];
    bool isNarrow;
    std::vector<double> shares;
    int firstShares[2][kMostOrder + 1];
    VyrNurbsPoles part;  // room for its poles
  };
  Reach GetReach(const VyrGeoRange& range, int mostOrder) const;
  template <class Visit>
  void VisitPoles(const Net& net, Reach& reach, Visit visit) const;

  Direction directions_[2];
  Net nets_[10];
  bool rational_ = false;
};
