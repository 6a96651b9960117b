// Long hollow bodies of a free-form section, as the box of a wing that does not taper, united with a copy of themselves
// that slid along their span: by part of it, by a hair's breadth, or so far that both hardly touch. Their surfaces lie
// on each other, and edges run along each other. SLIDE sets how far it goes, as a share of the span.
#include <cmath>

#include "Former.h"
#include "MovedBody.h"
#include "TestBodies.h"

namespace {
const VyrMathVector kX(1, 0, 0), kZ(0, 0, 1);

class Slide {
public:
  explicit Slide(unsigned seed) : shop_(seed), dice_(shop_.GetDice()), former_(shop_), factory_(*shop_.GetFactory()) {}

  void Run() {
    const double wall = dice_.Between(0.02, 0.08) * thick_ * wide_;
    VyrBody* body = MakeSolid(0);
    if (dice_.Chance(0.8)) body = former_.Trim(body, MakeSolid(wall), NEGATIVE_POSITIVE_SIDE);
    const double share = GetSetting("SLIDE", PickShare());
    const VyrMathVector by = along_ * (dice_.Chance(0.5) ? share : -share);
    const double volume = shop_.GetVolume(body);
    VyrBody* const whole = shop_.Unite(body, MakeMoved(body, VyrMathTransformation({}, by)));
    shop_.Expect("whole", shop_.GetVolume(whole), volume * (1 + share), 0.001 * volume);
  }

private:
  double PickShare() {
    const double part = dice_.Between(0.05, 0.95), hair = dice_.Between(0.002, 0.1) / along_.Norm();
    const int kind = dice_.Below(10);
    return kind < 6 ? part : kind < 8 ? hair : 1 - hair;
  }
  // Round a nose, from the back of the lower side to that of the upper one.
  std::vector<VyrMathPoint> GetPoles(int part) const {
    const auto at = [&](int i, int side) {
      constexpr double kAlong[] = {0.03, 0.12, 0.35, 0.6, 0.85, 1}, kHigh[] = {0.28, 0.52, 0.68, 0.42, 0.3, 0.2};
      return VyrMathPoint(wide_ * kAlong[i], 0, wide_ * thick_ * side * kHigh[i] + (side < 0 ? bent_ * i : 0));
    };
    if (part == 1) {
      const VyrMathPoint low = at(0, -1), high = at(0, 1);
      return {low, low - (at(1, -1) - low) * bulge_, high - (at(1, 1) - high) * bulge_, high};
    }
    std::vector<VyrMathPoint> poles;
    for (int i = 0; i < 6; ++i) poles.push_back(part == 0 ? at(5 - i, -1) : at(i, 1));
    return poles;
  }
  VyrSurface* MakeSurface(int part) {
    std::vector<VyrMathPoint> poles;
    const std::vector<VyrMathPoint> row = GetPoles(part);
    for (const double share : {-0.05, 1.05}) {
      for (const VyrMathPoint& pole : row) poles.push_back(pole + along_ * share);
    }
    const int count = static_cast<int>(row.size());
    const double across = part == 1 ? 0.1 * wide_ : wide_;
    return factory_.CreateNurbsSurface(count - 1, {0, across}, {count, count}, 1, {0, length_}, {2, 2}, poles);
  }
  // All within the skins, so much thinner on all sides but at the ends.
  VyrBody* MakeSolid(double wall) {
    VyrListPtrVyrBody sheets;
    for (int part = 0; part < 3; ++part) {
      VyrSurface* const surface = MakeSurface(part);
      sheets.Append(MakeSurfaceBody(factory_, wall == 0 ? surface : factory_.CreateOffsetSurface(surface, -wall)));
    }
    const double far = 3 * wide_, back = back_ * wide_ - wall;
    const VyrMathVector level(along_.GetX(), along_.GetY(), 0);
    const VyrMathPoint front(-far, 0, -far), rear(back, 0, -far);
    VyrBody* const room = shop_.Prism({front, rear, rear + level, front + level}, kZ * 2 * far);
    return former_.Trim(room, former_.Join(sheets, 0.01), NEGATIVE_POSITIVE_SIDE);
  }

  Workshop shop_;
  Dice& dice_;
  Former former_;
  VyrGeoFactory& factory_;
  const double wide_ = dice_.Between(100, 400), length_ = dice_.Between(200, 3000), thick_ = dice_.Between(0.1, 0.25);
  const double bent_ = dice_.Chance(0.5) ? 0 : dice_.Between(0, 0.002) * wide_, bulge_ = dice_.Between(0.3, 0.7);
  const double back_ = dice_.Between(0.5, 0.95);
  const VyrMathVector along_{dice_.Between(-0.2, 0.2) * length_, length_, dice_.Between(0, 0.1) * length_};
};
}  // namespace

int main(int argc, char** argv) {
  return SearchSeeds(
      argc, argv,
      [](int seed) -> std::string {
        Slide(seed).Run();
        return "";
      },
      120);
}
