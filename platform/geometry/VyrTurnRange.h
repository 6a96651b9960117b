#pragma once

// Stretch on which a circular curve is defined: one turn around its present range. It slides along when the range grows
// over its end.
class VyrTurnRange {
public:
  VyrTurnRange(double low, double high, double turn);

  void Get(double& low, double& high) const { low = low_, high = low_ + turn_; }
  // Cuts the wanted range, which contains the present one, to one turn; both sides then lose in proportion.
  void Grow(double presentLow, double presentHigh, double& low, double& high);

private:
  double low_, turn_;
};
