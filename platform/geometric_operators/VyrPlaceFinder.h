#pragma once
#include <functional>

#include "VyrGeoSearch.h"

// Parameters of two inputs together: those of the first one, then those of the second.
struct VyrPairRange {
  double low[4] = {0, 0, 0, 0}, high[4] = {0, 0, 0, 0};
};

// Finds the places inside two smooth pieces where their distance is stationary: square to both, or zero. It narrows and
// halves the range of all parameters until Newton is sure to find the only place left, or none is. Where places are not
// isolated (inputs that run side by side) it answers one for each part along which the distance stays the same.
class VyrPlaceFinder {
public:
  struct Found {
    VyrGeoPlace place;
    bool isolated = true;
    VyrPairRange range;  // the part that it stands for when it is not isolated
  };
  // What the finder is to look for, and what it asks on the way.
  struct Wishes {
    // No place farther apart than this is wanted. Read before each step, so that it may sink during the search.
    const double* bound = nullptr;
    // Only minima are wanted.
    bool minimaOnly = true;
    std::function<void(const Found&)> found;
    // Receives what Newton finds from the middle of ranges that stay open: where that is a better place than the bound
    // and, if wanted, where the inputs may run the same way. Need not be wanted, or lie in the range.
    std::function<void(const VyrGeoPlace&)> tried;
    bool tryParallel = false;
    // True for an open range of which nothing new is to be expected.
    std::function<bool(const VyrPairRange&)> isKnown;
    // Of the search that this is a part of; null when it stands for itself.
    VyrSearchLimit* limit = nullptr;
  };

  VyrPlaceFinder(const VyrGeoView& a, const VyrGeoView& b)
      : a_(a), b_(b), na_(a.GetDimension()), n_(na_ + b.GetDimension()) {}

  // Throws when the inputs run side by side in so many ways that there is no end to it.
  void Find(const VyrPiece& a, const VyrPiece& b, const Wishes& wishes);

  // Newton from a place to the stationary place nearby, anywhere: false when it does not settle.
  bool Refine(VyrGeoPlace& place) const;
  // Whether the distance is least there, up to rounding, as far as the second derivatives tell.
  bool IsMinimum(const VyrGeoPlace& place, double rounding = 1e-9) const;

  // False where a direction leads on to further stationary places.
  bool IsRegular(const VyrGeoPlace& place) const;

private:
  struct Local;
  struct Sizes;
  enum class Verdict { kEmpty, kOne, kNarrowed, kOpen, kSame };

  VyrPairRange Join(const VyrGeoRange& a, const VyrGeoRange& b) const;
  void LookAtBounds(const VyrPairRange& range);
  void Look(const VyrPairRange& range, Local& local) const;
  double GetLeastAlong(const VyrMathVector& direction, const Local& local) const;
  void FindSizes(const VyrGeoJet& jetA, const VyrGeoJet& jetB, Local& local, Sizes& sizes) const;
  // The function around the middle, with bounds for all that is left out.
  void Expand(const Sizes& sizes, Local& local) const;
  Verdict Judge(VyrPairRange& range, Local& local, const Wishes& wishes) const;
  bool Settle(const VyrPairRange& range, double* x, VyrGeoPlace& place, bool sideBySide = false) const;
  bool CutByGradient(Local& local) const;
  bool CutByDifference(Local& local, double bound) const;
  bool CutBySolution(Local& local, const double (&inverse)[4][4]) const;
  bool FallsAllOver(const Local& local) const;
  bool StaysRegular(const Local& local, const double (&inverse)[4][4]) const;
  bool RunsBeyond(const VyrPairRange& range, const Wishes& wishes) const;
  int FindWidest(const Local& local) const;
  int FindLongest(const Local& local) const;
  void Expand(const double* x, double (&gradient)[4], double (&hessian)[4][4], double* speeds = nullptr) const;
  void GetHessian(const VyrGeoPlace& place, double (&hessian)[4][4], double* speeds) const;
  bool IsTiny(const Local& local) const;
  bool IsSquare(const Local& local) const;
  VyrGeoPlace MakePlace(const double* x) const;

  const VyrGeoView &a_, &b_;
  const int na_, n_;
  VyrGeoBounds boundsA_, boundsB_;
};
