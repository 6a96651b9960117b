#pragma once
#include <utility>
#include <vector>

// Parameters on one curve, rising, with those on another one that belong to them. Between two of them both run evenly.
class VyrTiedParams {
public:
  void Add(double first, double second) { pairs_.emplace_back(first, second); }
  bool HasRange() const { return pairs_.size() > 1; }
  const std::pair<double, double>& GetFirst() const { return pairs_.front(); }
  const std::pair<double, double>& GetLast() const { return pairs_.back(); }

  double ConvertForth(double first) const;
  double ConvertBack(double second) const;

private:
  std::vector<std::pair<double, double>> pairs_;
};
