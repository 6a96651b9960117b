#pragma once
#include <vector>

// Strictly monotone map from the parameters of one curve to those of another that runs along the same place: the same
// numbers, linear, or a table of pairs read with a monotone cubic. Pairs are met exactly both ways; beyond its ends the
// map goes on straight.
class VyrParamMap {
public:
  enum Kind : int { kSame = 1, kLinear = 2, kTable = 3 };

  VyrParamMap() = default;
  // Takes t0 to s0 and t1 to s1; s1 lies below s0 when the curves run opposite ways.
  VyrParamMap(double t0, double t1, double s0, double s1);
  // Rising t, and s strictly monotone. Slopes are estimated where none are given.
  VyrParamMap(std::vector<double> t, std::vector<double> s, std::vector<double> slopes = {});

  Kind GetKind() const { return kind_; }
  bool IsReversed() const { return kind_ != kSame && s_.back() < s_.front(); }
  double Eval(double t) const;
  double EvalSlope(double t) const;
  double Invert(double s) const;
  // The parameters of the pairs, none for the same numbers.
  const std::vector<double>& GetNodes() const { return t_; }

private:
  Kind kind_ = kSame;
  std::vector<double> t_, s_, slopes_;
};
