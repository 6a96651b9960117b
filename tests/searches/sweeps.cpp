// Flat profiles of lines and arcs, moved along a line or turned about an axis that they may touch or lie on: volumes
// and areas follow from the profile. The solids are parted by planes in special places. KIND=0 makes prisms only,
// KIND=1 turned bodies.
#include <cmath>
#include <memory>

#include "BodyMeasures.h"
#include "Cutting.h"
#include "PatchBody.h"
#include "Search.h"
#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrGeoFactory.h"
#include "VyrMathConstants.h"
#include "VyrMathDirection.h"
#include "VyrPCircle.h"
#include "VyrPLine.h"
#include "VyrPlane.h"
#include "VyrPrismBasic.h"
#include "VyrRevolBasic.h"
#include "VyrTopData.h"

namespace {
constexpr double kResolution = 1e-3;

// In the plane of an axis: x tells how far from it, y where along it.
struct Corner {
  double x, y;
  double bulge = 0;  // height of the arc to the next corner over its chord, as a part of that; above 0 to the right
};

// Arcs would cross their neighbours there.
void FlattenAtSharpCorners(std::vector<Corner>& corners) {
  constexpr double kLeast = 0.5;
  const std::size_t count = corners.size();
  for (std::size_t i = 0; i < count; ++i) {
    Corner &before = corners[(i + count - 1) % count], &corner = corners[i], &after = corners[(i + 1) % count];
    const double back = std::atan2(before.y - corner.y, before.x - corner.x),
                 on = std::atan2(after.y - corner.y, after.x - corner.x);
    if (std::abs(std::remainder(back - on, Vyr2PI)) < kLeast) before.bulge = corner.bulge = 0;
  }
}

// Counter-clockwise: up along the outer side, then down along the inner one.
std::vector<Corner> DrawProfile(Dice& dice) {
  const double size = dice.Chance(0.5) ? 10 : dice.Between(1, 60);
  const int levels = 2 + dice.Below(3);
  const auto pick = [&](double low, double high) {
    return low + (high - low) * (dice.Chance(0.4) ? dice.Between(0.1, 1) : (1 + dice.Below(4)) / 4.);
  };
  std::vector<double> heights{0}, inner, outer;
  while (static_cast<int>(heights.size()) < levels) heights.push_back(heights.back() + pick(0, size));
  const bool isOnAxis = dice.Chance(0.5);
  for (int i = 0; i < levels; ++i) {
    const bool touches = isOnAxis || dice.Chance(0.2);
    inner.push_back(touches ? 0 : dice.Chance(0.5) ? size : pick(size, 2 * size));
    outer.push_back(dice.Chance(0.5) ? 3 * size : pick(2 * size, 4 * size));
  }
  std::vector<Corner> corners;
  const auto bulge = [&] { return dice.Chance(0.3) ? (dice.Chance(0.5) ? 1 : -1) * dice.Between(0.02, 0.05) : 0; };
  for (int i = 0; i < levels; ++i) corners.push_back({outer[i], heights[i], i + 1 < levels ? bulge() : 0});
  for (int i = levels; i > 0; --i) {
    const bool staysClear = i > 1 && inner[i - 1] > size / 2 && inner[i - 2] > size / 2;
    corners.push_back({inner[i - 1], heights[i - 1], staysClear ? bulge() : 0});
  }
  std::erase_if(corners, [&](const Corner& corner) {
    const Corner& next = &corner == &corners.back() ? corners.front() : *(&corner + 1);
    return std::hypot(next.x - corner.x, next.y - corner.y) < kResolution;
  });
  FlattenAtSharpCorners(corners);
  return corners;
}

// The arc over a side: its centre, radius, and where it begins and ends.
struct Arc {
  Arc(const Corner& from, const Corner& to) {
    const double dx = to.x - from.x, dy = to.y - from.y, chord = std::hypot(dx, dy),
                 high = std::abs(from.bulge) * chord;
    radius = chord * chord / (8 * high) + high / 2;
    const double in = (radius - high) * (from.bulge > 0 ? 1 : -1) / chord;
    x = (from.x + to.x) / 2 - dy * in, y = (from.y + to.y) / 2 + dx * in;
    start = std::atan2(from.y - y, from.x - x), end = std::atan2(to.y - y, to.x - x);
    if (from.bulge > 0 && end < start) end += Vyr2PI;
    if (from.bulge < 0 && end > start) end -= Vyr2PI;
  }
  double x, y, radius, start, end;
};

struct Measures {
  double length = 0, area = 0;       // of the profile
  double ofSides = 0, ofInside = 0;  // their first moments about the axis
};

Measures Measure(const std::vector<Corner>& corners) {
  constexpr int kSteps = 2000;
  Measures sums;
  for (std::size_t i = 0; i < corners.size(); ++i) {
    const Corner &from = corners[i], &to = corners[(i + 1) % corners.size()];
    const int steps = from.bulge == 0 ? 1 : kSteps;
    double x = from.x, y = from.y;
    for (int k = 1; k <= steps; ++k) {
      double nextX = to.x, nextY = to.y;
      if (k < steps) {
        const Arc arc(from, to);
        const double angle = arc.start + (arc.end - arc.start) * k / steps;
        nextX = arc.x + arc.radius * std::cos(angle), nextY = arc.y + arc.radius * std::sin(angle);
      }
      const double length = std::hypot(nextX - x, nextY - y);
      sums.length += length, sums.ofSides += length * (x + nextX) / 2;
      sums.area += (x + nextX) / 2 * (nextY - y);
      sums.ofInside += (x * x + x * nextX + nextX * nextX) / 6 * (nextY - y);
      x = nextX, y = nextY;
    }
  }
  return sums;
}

VyrBody* MakeProfile(VyrGeoFactory& factory, const VyrMathAxis& axis, const std::vector<Corner>& corners) {
  PatchBody parts(factory);
  VyrPlane* const plane =
      factory.CreatePlane(VyrMathPlane(axis.GetOrigin(), axis.GetFirstDirection(), axis.GetThirdDirection()));
  PatchBody::Loop loop;
  for (std::size_t i = 0; i < corners.size(); ++i) {
    const Corner &from = corners[i], &to = corners[(i + 1) % corners.size()];
    if (from.bulge == 0) {
      loop.push_back({factory.CreatePLine(plane, {from.x, from.y, plane}, {to.x, to.y, plane})});
    } else {
      const Arc arc(from, to);
      const short sense = arc.start < arc.end ? 1 : -1;
      loop.push_back({factory.CreatePCircle(plane, {arc.x, arc.y, plane}, arc.radius, std::min(arc.start, arc.end),
                                            std::max(arc.start, arc.end)),
                      sense});
    }
  }
  parts.AddFace(plane, {loop});
  return parts.MakeShell();
}

// The solid, by a plane through the axis or square to it.
void PartIt(Workshop& shop, Dice& dice, VyrBody* body, const VyrMathAxis& axis, const Corner& at) {
  constexpr double kWide = 1000;
  const double angle = VyrPI / 6 * dice.Below(12);
  const VyrMathVector out = axis.GetFirstDirection() * std::cos(angle) + axis.GetSecondDirection() * std::sin(angle);
  const VyrMathVector up = axis.GetThirdDirection(), u = out * kWide, v = (dice.Chance(0.5) ? up : up ^ out) * kWide;
  const VyrMathPoint middle = axis.GetOrigin() + up * at.y;
  shop.Part(body, MakeSheet(*shop.GetFactory(), middle - u * 0.5 - v * 0.5, u, v));
}

void Sweep(Workshop& shop, Dice& dice, bool isTurned) {
  VyrGeoFactory* const factory = shop.GetFactory();
  VyrTopData data;
  const auto vector = [&] { return VyrMathVector(dice.Between(-1, 1), dice.Between(-1, 1), dice.Between(-1, 1)); };
  VyrMathAxis axis;
  if (dice.Chance(0.5)) {
    const VyrMathVector x = vector(), z = vector();
    axis = VyrMathAxis(VyrMathO + vector() * 50, x, z ^ x, z);
  }
  const std::vector<Corner> corners = DrawProfile(dice);
  const Measures measures = Measure(corners);
  VyrBody* const profile = MakeProfile(*factory, axis, corners);
  std::unique_ptr<VyrSweepBasic> op;
  double volume = 0, area = 2 * measures.area;
  if (isTurned) {
    const auto angle = [&] { return dice.Chance(0.3) ? dice.Between(0.1, 6) : VyrPI / 6 * (1 + dice.Below(12)); };
    const double start = dice.Chance(0.5) ? 0 : angle(), turn = angle() * (dice.Chance(0.3) ? -1 : 1);
    op = std::make_unique<VyrRevolBasic>(factory, &data, profile, axis, start, start + turn, dice.Chance(0.3));
    volume = std::abs(turn) * measures.ofInside;
    area = (std::abs(turn) > Vyr2PI - 1e-6 ? 0 : area) + std::abs(turn) * measures.ofSides;
  } else {
    const VyrMathDirection way(axis.GetSecondDirection() +
                               (dice.Chance(0.5) ? VyrMathVector() : axis.GetFirstDirection() * dice.Below(3)));
    const double from = dice.Chance(0.5) ? 0 : dice.Between(-20, 20), to = from + dice.Between(0.5, 30);
    op = std::make_unique<VyrPrismBasic>(factory, &data, profile, way, from, to);
    volume = measures.area * (to - from) * std::abs(way * axis.GetSecondDirection());
    area = 0;  // of a slanted one there is no simple form
  }
  op->SetSurfacicResult(0);
  op->Run();
  VyrBody* const body = op->GetResult();
  if (const std::string faults = FindFaults(body); !faults.empty()) throw Workshop::Fault(faults);
  shop.Expect("volume", MeasureVolume(body), volume, 1e-5 * volume);
  if (area > 0) shop.Expect("area", MeasureArea(body), area, 1e-5 * area);
  PartIt(shop, dice, body, axis, corners[dice.Below(static_cast<int>(corners.size()))]);
}
}  // namespace

int main(int argc, char** argv) {
  return SearchSeeds(argc, argv, [](int seed) -> std::string {
    Workshop shop(seed);
    try {
      Sweep(shop, shop.GetDice(), PickKind(seed, 2) == 1);
    } catch (const Workshop::Fault& fault) {
      return fault;
    }
    return "";
  });
}
