// Tubes that run round an axis while their round sections grow, as the casing of a pump does, with its outlet, chamber,
// ribs and lugs, hollowed out and parted. Some tubes lie in one another and differ by a trifle, which OFF sets.
// PRODUCT=name takes one of them only.
#include <array>
#include <cmath>

#include "Former.h"
#include "PrimitiveFactories.h"
#include "Search.h"
#include "VyrMathConstants.h"
#include "VyrNurbsSurface.h"
#include "VyrPCircle.h"
#include "VyrPlane.h"
#include "VyrTopSkin.h"

namespace {
const VyrMathVector kX(1, 0, 0), kY(0, 1, 0), kZ(0, 0, 1);

VyrMathVector GetWayOut(double angle) {
  return {std::cos(angle), std::sin(angle), 0};
}

// Its sections lie in planes through the axis and touch one cylinder about it.
struct Tube {
  double cylinder;  // its radius
  double from, step;
  int parts;
  double sizes[2];  // radii of the first section and of the last one
  double wall = 0;  // added to all radii, the middles stay

  double GetEnd() const { return from + parts * step; }
  double GetSize(double part) const { return std::lerp(sizes[0], sizes[1], part / parts); }
  VyrMathPoint GetMiddle(int part) const {
    return VyrMathO + GetWayOut(from + part * step) * (cylinder + GetSize(part));
  }
  Tube GetPart(int first, int last, double off) const {
    return {cylinder, from + first * step, step, last - first, {GetSize(first) + off, GetSize(last) - off}, wall};
  }

  // The area of each section times the way of its middle.
  double GetVolume() const {
    constexpr int kSteps = 200;
    const double slope = std::tan(step / 4);
    double volume = 0;
    for (int i = 0; i < kSteps * parts; ++i) {
      const double part = (i + 0.5) / kSteps, ratio = slope * (2 * (part - std::floor(part)) - 1);
      const double turn = 4 * slope / (1 + ratio * ratio) / kSteps, radius = GetSize(part) + wall;
      volume += VyrPI * radius * radius * (cylinder + GetSize(part)) * turn;
    }
    return volume;
  }

  VyrBody* Make(Workshop& shop) const {
    Former former(shop);
    VyrTopData data;
    VyrListPtrVyrBody sheets{VyrCreateSkin(shop.GetFactory(), &data, MakeSurface(*shop.GetFactory()), nullptr)};
    for (const int end : {0, parts}) {
      VyrPlane* const plane =
          shop.GetFactory()->CreatePlane(VyrMathPlane(GetMiddle(end), kZ ^ GetWayOut(from + end * step)));
      VyrPCurve* rim = shop.GetFactory()->CreatePCircle(plane, {0, 0, plane}, GetSize(end) + wall, 0, Vyr2PI);
      sheets.Append(Former::Run(
          "end", [&] { return VyrCreateTopSkin(shop.GetFactory(), &data, plane, 1, &rim, nullptr, nullptr); }));
    }
    VyrBody* const tube = former.Close(sheets, 0.005);
    shop.Expect("tube", shop.GetVolume(tube), GetVolume(), 1e-4 * GetVolume());
    return tube;
  }

private:
  // Cubic along the way: a circular arc times a size that grows evenly.
  VyrNurbsSurface* MakeSurface(VyrGeoFactory& factory) const {
    constexpr int kRow = 9;
    const double bend = std::cos(step / 2), turn = 0.7;  // where the seam stands in the sections
    std::vector<VyrMathPoint> poles;
    VyrRawColldouble weights, around, along;
    VyrRawCollint aroundMany, alongMany;
    for (int i = 0; i <= 4; ++i) around.Append(i), aroundMany.Append(i % 4 ? 2 : 3);
    for (int i = 0; i <= parts; ++i) along.Append(i), alongMany.Append(i % parts ? 3 : 4);
    for (int row = 0; row <= 3 * parts; ++row) {
      const int part = std::min(row / 3, parts - 1), k = row - 3 * part;
      const double angle = from + part * step;
      const std::array arc{GetWayOut(angle), GetWayOut(angle + step / 2), GetWayOut(angle + step)};
      const std::array<double, 3> arcWeights{1, bend, 1};
      const auto multiply = [k](double start, double end, const auto& by) {
        return k == 0   ? by[0] * start
               : k == 1 ? (by[0] * end + by[1] * (2 * start)) * (1 / 3.0)
               : k == 2 ? (by[1] * (2 * end) + by[2] * start) * (1 / 3.0)
                        : by[2] * end;
      };
      const double low = GetSize(part), high = GetSize(part + 1), weight = multiply(1, 1, arcWeights);
      const VyrMathVector middle = multiply(cylinder + low, cylinder + high, arc),
                          out = multiply(low + wall, high + wall, arc);
      const double up = multiply(low + wall, high + wall, arcWeights);
      for (int i = 0; i < kRow; ++i) {
        const double corner = i % 2 ? std::sqrt(0.5) : 1, at = turn + i * VyrPIBY4;
        const VyrMathVector pole = middle * corner + out * std::cos(at) + kZ * (up * std::sin(at));
        poles.push_back(VyrMathO + pole * (1 / (corner * weight)));
        weights.Append(corner * weight);
      }
    }
    return factory.CreateNurbsSurface(2, around, aroundMany, 3, along, alongMany, poles, &weights);
  }
};

Tube RollTube(Dice& dice, double to) {
  const double from = dice.Chance(0.3) ? 0 : dice.Between(0.1, 0.5), small = dice.Between(8, 16);
  const int parts = 2 + dice.Below(3);
  return {dice.Between(50, 130), from, (to - from) / parts, parts, {small, small + dice.Between(3, 15)}};
}

// One tube lies in the other, on the same surface or so near to it that they cross at a very small angle.
void MakeTubes(Workshop& shop, Dice& dice) {
  const Tube tube = RollTube(dice, dice.Between(2, 4));
  const int first = dice.Below(tube.parts), last = first + 1 + dice.Below(tube.parts - first);
  const double off = dice.Chance(0.3) ? 0 : dice.Between(0.3, 1) * GetSetting("OFF", 0.1);
  VyrBody *const whole = tube.Make(shop), *const part = tube.GetPart(first, last, off).Make(shop);
  VyrBody* const both = shop.Unite(whole, part);
  const double volume = tube.GetVolume();
  shop.Expect("united", shop.GetVolume(both), volume, 1e-4 * volume + off * 10 * tube.sizes[1] * 2 * tube.cylinder);
  shop.Cut(whole, part);
}

// The outer form and what it holds are made alike, the casing is one without the other.
void MakeCasing(Workshop& shop, Dice& dice) {
  const Tube start = RollTube(dice, VyrPI);
  const double wall = dice.Between(3, 8), size = start.sizes[1] + dice.Between(3, 15);
  const Tube end{start.cylinder, VyrPI, VyrPI / 3, 3, {start.sizes[1], size}};
  const double far = start.cylinder + (dice.Chance(0.3) ? 2 * start.sizes[0] : dice.Between(2, 10));
  const double high = dice.Chance(0.3) ? size : dice.Between(8, 20), length = far + dice.Between(20, 80);
  const auto makeForm = [&](double more) {
    Tube first = start, second = end;
    first.wall = second.wall = more;
    VyrBody* const way = shop.Unite(first.Make(shop), second.Make(shop));
    const VyrMathPoint outlet(start.cylinder + size, 0, 0);
    VyrBody* const open = shop.Unite(way, shop.Pin(outlet, kY, size + more, length + (more > 0 ? 0 : 1)));
    return shop.Unite(open, shop.Pin({0, 0, -high - more}, kZ, far + more, 2 * (high + more)));
  };
  VyrBody* casing = shop.Cut(makeForm(wall), makeForm(0));
  const int lugs = 3 + dice.Below(3);
  for (int i = 0; i < lugs; ++i) {
    const double angle = 1.2 + 4 * i / double(lugs), radius = dice.Between(6, 10);
    const Tube& tube = angle > VyrPI ? end : start;
    const double beyond = tube.cylinder + 2 * tube.GetSize((angle - tube.from) / tube.step) + wall / 2 + radius;
    const VyrMathPoint foot = VyrMathO + GetWayOut(angle) * beyond - kZ * 10;
    casing = shop.Unite(casing, shop.Cut(shop.Pin(foot, kZ, radius, 20), shop.Pin(foot - kZ, kZ, radius / 3, 22)));
  }
  const VyrMathVector up = dice.Chance(0.5) ? kY : kZ;
  shop.Part(casing, shop.Sheet(VyrMathO - kX * 400 - up * 400, kX * 800, up * 800));
}
}  // namespace

int main(int argc, char** argv) {
  return SearchProducts(argc, argv, {{"tubes", MakeTubes}, {"casing", MakeCasing}});
}
