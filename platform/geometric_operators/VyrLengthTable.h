#pragma once
#include <vector>

#include "VyrForward.h"

// Arc lengths along a curve in space by plain parameters, exact far below the resolution. The sums up to each piece are
// kept, so that a length costs two short integrals and its inverse a look-up and a few Newton steps. Beyond the range
// the curve goes on.
class VyrLengthTable {
public:
  VyrLengthTable(const VyrCurve& curve, double low, double high);

  double GetLow() const { return ends_.front(); }
  double GetHigh() const { return ends_.back(); }
  // Signed: negative when `to` lies before `from`.
  double GetLength(double from, double to) const;
  // The parameter at that signed length from the start.
  double GetParam(double from, double length) const;

private:
  double GetSpeed(double t) const;
  double Integrate(double from, double to) const;
  double IntegrateFinely(double from, double to, double whole, int depth) const;
  void AddPiece(double from, double to, double whole, int depth);
  // Length from the low end, negative before it.
  double GetSum(double t) const;

  const VyrCurve& curve_;
  double evenSpeed_;  // 0 where it varies; else no piece is measured
  std::vector<double> ends_, sums_;
};
