#include "VyrCommonArea.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "VyrMathConstants.h"
#include "VyrTouchGrowth.h"

namespace {
constexpr double kApart = 1.01;  // in resolutions, of surfaces that are two
}

// Flat surfaces stay within the resolution for long where they only touch or cross at a saddle. Farther out they part,
// as the difference of their curvatures tells.
bool VyrCommonArea::HoldsAt(const VyrTraceNode& at) const {
  const double near = size_ / 20, far = size_ / 4;
  return IsTogetherAround(at, near) && (!MayPart(at, far) || CompareAround(at, far).value_or(true)) &&
         (IsExactAround(at, near) || !PartsFarther(at));
}

bool VyrCommonArea::HoldsAround(const VyrTraceNode& at, double radius) const {
  return IsTogetherAround(at, radius) && (IsExactAround(at, radius) || !PartsFarther(at));
}

// Surfaces that are made of one another may well part beyond what they have in common. From a place beside a limit no
// way may lead to where both are.
bool VyrCommonArea::IsExactAround(const VyrTraceNode& at, double distance) const {
  bool isTold = false;
  for (int i = 0; i < 8; ++i) {
    const double angle = i * VyrPIBY4;
    double x[4];
    const std::optional<double> gap = MeasureBeside(at, distance * std::cos(angle), distance * std::sin(angle), x);
    if (!gap || !IsClearOfLimits(x)) continue;
    if (*gap > resolution_ / 1000) return false;
    isTold = true;
  }
  return isTold;
}

bool VyrCommonArea::IsClearOfLimits(const double* x) const {
  const VyrGeoRange& b = b_.GetRange();
  return std::ranges::all_of(std::array{0, 1},
                             [&](int i) { return b_.IsWholeTurn(i) || (x[2 + i] > b.low[i] && x[2 + i] < b.high[i]); });
}

// From place to place all over both, each foot being near to that of the one before.
bool VyrCommonArea::PartsFarther(const VyrTraceNode& at) const {
  constexpr int kPlaces = 16;
  const double length = size_ / kPlaces;
  const auto leadsOn = [&](VyrTraceNode& from, int way, double step, bool& parts) {
    double x[4];
    const std::optional<double> gap = MeasureBeside(from, way == 0 ? step : 0, way == 1 ? step : 0, x);
    if (!gap || !IsClearOfLimits(x)) return false;
    parts = *gap > kApart * resolution_;
    std::copy(x, x + 4, from.x);
    return !parts;
  };
  bool parts = false;
  const auto follow = [&](VyrTraceNode from, int way, double step, const auto& visit) {
    for (int i = 0; i < kPlaces && !parts && leadsOn(from, way, step, parts); ++i) visit(from);
  };
  const auto followAcross = [&](const VyrTraceNode& from) {
    for (const double side : {-length, length}) follow(from, 0, side, [](const VyrTraceNode&) {});
  };
  followAcross(at);
  for (const double side : {-length, length}) follow(at, 1, side, followAcross);
  return parts;
}

// Where another branch crosses a curve of contact the difference of the curvatures changes its sign: there is none at
// the place itself, but beside it.
bool VyrCommonArea::MayPart(const VyrTraceNode& at, double radius) const {
  const double beside = size_ / 20;
  const double ways[][2] = {{0, 0}, {beside, 0}, {-beside, 0}, {0, beside}, {0, -beside}};
  return std::ranges::any_of(ways, [&](const double(&way)[2]) {
    double x[4];
    VyrTouchGrowth growth;
    const std::optional<double> gap = MeasureBeside(at, way[0], way[1], x);
    return gap && *gap <= resolution_ && VyrGetTouchGrowth(a_, b_, x, growth) &&
           std::abs(growth.curvature[0]) * radius * radius > 4 * resolution_;
  });
}

// Whether the surfaces are together all round a place, as far as both reach there. Small ones have to be together
// farther round, since a few resolutions off nothing parts from anything.
bool VyrCommonArea::IsTogetherAround(const VyrTraceNode& at, double radius) const {
  return CompareAround(at, std::max(radius, std::min(size_ / 4, kTelling * resolution_))).value_or(false);
}

// The gap at a place of the first surface and its parameters on both; nothing beyond the range.
std::optional<double> VyrCommonArea::MeasureBeside(const VyrTraceNode& at, double u, double v, double* x) const {
  const VyrGeoRange &a = a_.GetRange(), &b = b_.GetRange();
  x[0] = at.x[0] + u, x[1] = at.x[1] + v, x[2] = at.x[2], x[3] = at.x[3];
  double low[4] = {x[0], x[1]}, high[4] = {x[0], x[1]};
  // Closed surfaces go on beyond their seam.
  for (const int i : {0, 1}) {
    if (!a_.IsWholeTurn(i) && (x[i] < a.low[i] || x[i] > a.high[i])) return std::nullopt;
    low[2 + i] = b_.IsWholeTurn(i) ? -VyrMathInfinite : b.low[i];
    high[2 + i] = b_.IsWholeTurn(i) ? VyrMathInfinite : b.high[i];
  }
  return VyrRefine(meeting_, x, low, high).residual;
}

// Each way out counts as far as both surfaces reach: they may have no more than a narrow strip in common, as long ones
// do that slid along each other. Nothing where too few ways lead into both.
std::optional<bool> VyrCommonArea::CompareAround(const VyrTraceNode& at, double distance) const {
  int together = 0;
  for (int i = 0; i < 8; ++i) {
    const double angle = i * VyrPIBY4;
    for (double way = distance; way >= std::min(distance, kTelling * resolution_); way /= 2) {
      double x[4];
      const std::optional<double> gap = MeasureBeside(at, way * std::cos(angle), way * std::sin(angle), x);
      if (!gap) continue;
      if (*gap <= resolution_) {
        ++together;
        break;
      }
      if (IsClearOfLimits(x)) return false;
    }
  }
  return together >= 3 ? std::optional(true) : std::nullopt;
}
