// Round solids in special positions: they touch along a line or a circle, share a tip, go on from each other; blocks
// with a rounded edge are cut along it. SPLINES=1 makes some of them as other systems write them. SCENE chooses one.
#include <cmath>

#include "PatchBody.h"
#include "Search.h"
#include "SurfaceSamples.h"
#include "TestBodies.h"
#include "VyrGeoFactory.h"
#include "VyrMathConstants.h"
#include "VyrNurbsSurface.h"
#include "VyrPCircle.h"
#include "VyrPlane.h"

namespace {
using Point = VyrMathPoint;
using Vector = VyrMathVector;
const Vector kX(1, 0, 0), kY(0, 1, 0), kZ(0, 0, 1);

Vector Lean(double angle) {
  return {std::sin(angle), 0, std::cos(angle)};
}

// Makes each solid exactly or of splines.
class Parts {
public:
  Parts(Workshop& shop, const VyrMathAxis& frame) : shop_(shop), frame_(frame) { shop.SetFrame(frame); }

  VyrBody* Pin(const Point& foot, const Vector& along, double r, double high) {
    return IsSpline() ? Turn(foot, along, {{r, 0}, {r, high}}) : shop_.Pin(foot, along, r, high);
  }
  VyrBody* Cone(const Point& foot, const Vector& along, double r, double high) {
    return IsSpline() ? Turn(foot, along, {{r, 0}, {0, high}}) : shop_.Cone(foot, along, r, high);
  }
  VyrBody* Ball(const Point& centre, double r) {
    return IsSpline() ? Turn(centre, kZ, {{0, -r}, {r, -r}, {r, 0}, {r, r}, {0, r}}) : shop_.Ball(centre, r);
  }
  // With a quarter of a cylinder between the faces at the greatest x and z; along y.
  VyrBody* Rounded(double wide, double high, double r, double along) {
    VyrBody* const block = shop_.Block({0, 0, 0}, wide, along, high);
    VyrBody* const corner = shop_.Block({wide - r, -1, high - r}, r + 1, along + 2, r + 1);
    return shop_.Cut(block, shop_.Cut(corner, Pin({wide - r, -2, high - r}, kY, r, along + 4)));
  }

private:
  bool IsSpline() { return shop_.GetDice().Chance(0.5) && GetSetting("SPLINES", 0) > 0; }

  // A meridian from below, of distances and heights, and the discs that close it.
  VyrBody* Turn(const Point& foot, const Vector& along, const std::vector<std::pair<double, double>>& meridian) {
    const auto lead = [&](const Vector& v) {
      return frame_.GetFirstDirection() * v.GetX() + frame_.GetSecondDirection() * v.GetY() +
             frame_.GetThirdDirection() * v.GetZ();
    };
    VyrGeoFactory& factory = *shop_.GetFactory();
    const VyrMathAxis axis =
        VyrMathAxis::FromNormal(frame_.FromFrame(foot.GetX(), foot.GetY(), foot.GetZ()), lead(along));
    PatchBody parts(factory);
    parts.AddPatches(MakeTurnedSpline(factory, axis, meridian), 2, 1);
    for (const bool isTop : {false, true}) {
      const auto [r, height] = isTop ? meridian.back() : meridian.front();
      if (r == 0) continue;
      VyrPlane* const plane = factory.CreatePlane(VyrMathPlane(axis.FromFrame(0, 0, height), axis.GetFirstDirection(),
                                                               axis.GetSecondDirection() * (isTop ? 1. : -1.)));
      parts.AddFace(plane, {{{factory.CreatePCircle(plane, {0, 0}, r, 0, VyrPI)},
                             {factory.CreatePCircle(plane, {0, 0}, r, VyrPI, Vyr2PI)}}});
    }
    return MakeFreeShells(parts.MakeSolid());
  }

  Workshop& shop_;
  const VyrMathAxis frame_;
};

std::pair<VyrBody*, VyrBody*> MakePair(int scene, Parts& parts, Workshop& shop) {
  Dice& dice = shop.GetDice();
  const double r = dice.Between(3, 9), high = dice.Between(5, 15), s = dice.Between(1, r),
               turn = dice.Between(0.2, 1.5);
  const double a = std::atan(r / high), b = std::atan(s / high), some = dice.Chance(0.5) ? 0 : dice.Between(-3, 3);
  const Point tip(0, 0, 0);
  switch (scene) {
    case 0: {  // cones that touch along a line
      const Vector axis = Lean(dice.Chance(0.5) ? b : -b);
      return {parts.Cone(tip + Lean(a) * high, -Lean(a), r, high),
              parts.Cone(tip + kZ * some + axis * high, -axis, s, high)};
    }
    case 1:  // from one tip
      return {parts.Cone({0, 0, high}, -kZ, r, high), parts.Cone(tip + Lean(turn) * high, -Lean(turn), s, high)};
    case 2:  // a pin through a tip
      return {parts.Cone({0, 0, 0}, kZ, r, high), parts.Pin(Point(0, some, high) + kX * -20, kX, s, 40)};
    case 3:  // balls that touch from within
      return {parts.Ball(tip, r), parts.Ball(tip + Lean(turn) * (r - s), s)};
    case 4:  // a ring round a ball
      return {shop.Ring(tip, kZ, r + s, s), parts.Ball({0, 0, some}, std::hypot(r + s, some) - s)};
    case 5:  // equal pins
      return {parts.Pin({0, 0, -25}, kZ, r, 50),
              parts.Pin(tip + Lean(turn) * (some == 0 ? 0 : -25), Lean(turn), r, 30)};
    case 6:  // pins side by side
      return {parts.Pin(tip, kZ, r, high), parts.Pin({dice.Chance(0.5) ? r - s : r + s, 0, some}, kZ, s, high)};
    case 7:  // a ball that ends a pin
      return {parts.Pin(tip, kZ, r, high), parts.Ball({0, 0, high + std::min(some, 0.0)}, r)};
    case 8:  // a pin that goes on from a ring
      return {shop.Ring(tip, kZ, r + s, s), parts.Pin({r + s, some == 0 ? 0 : -15., 0}, kY, s, 15)};
    default: {  // a block set on a rounded edge, a little askew
      VyrBody* const block = parts.Rounded(2 * r, r + high, r, 20);
      const double askew = std::pow(10, dice.Between(-4, -1));
      const Vector along(0, 1, dice.Chance(0.5) ? askew : 0), down = Vector(some == 0 ? 0 : askew, 0, -1);
      const Point at(2 * r, -20, high + dice.Between(-1, 1));
      return {block, shop.Prism({at, at + along * 60, at + along * 60 + down * 30, at + down * 30},
                                (along ^ down) * (dice.Chance(0.5) ? 5. : -5.))};
    }
  }
}
}  // namespace

int main(int argc, char** argv) {
  constexpr int kScenes = 10;
  return SearchSeeds(argc, argv, [](int seed) -> std::string {
    Workshop shop(seed);
    Dice& dice = shop.GetDice();
    const Vector up(dice.Between(-1, 1), dice.Between(-1, 1), dice.Between(0.1, 1));
    Parts parts(shop, dice.Chance(0.5) ? VyrMathAxis() : VyrMathAxis::FromNormal({dice.Between(-99, 99), 20, 50}, up));
    const int scene = static_cast<int>(GetSetting("SCENE", seed % kScenes));
    try {
      const auto [first, second] = MakePair(scene, parts, shop);
      VyrBody* const whole = dice.Chance(0.5) ? shop.Unite(first, second) : shop.Cut(first, second);
      if (whole) shop.Cut(whole, shop.Block({0, -40, -40}, 40, 80, 80));
    } catch (const Workshop::Fault& fault) {
      return fault + " (scene " + std::to_string(scene) + ")";
    }
    return "";
  });
}
