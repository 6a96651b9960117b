// Flat profiles of lines and arcs, moved along a line or turned about an axis that they may touch or lie on: volumes
// and areas follow from the profile. The solids are parted by planes in special places. KIND=0 makes prisms only,
// KIND=1 turned bodies.
#include <cmath>
#include <memory>

#include "BodyMeasures.h"
#include "Cutting.h"
#include "Search.h"
#include "SweptProfile.h"
#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrGeoFactory.h"
#include "VyrMathConstants.h"
#include "VyrMathDirection.h"
#include "VyrPrismBasic.h"
#include "VyrRevolBasic.h"
#include "VyrTopData.h"

namespace {
// The solid, by a plane through the axis or square to it.
void PartIt(Workshop& shop, Dice& dice, VyrBody* body, const VyrMathAxis& axis, const SweptProfile::Corner& at) {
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
  const VyrMathAxis axis = SweptProfile::PickAxis(dice);
  const SweptProfile drawn(dice);
  const SweptProfile::Measures measures = drawn.Measure();
  VyrBody* const profile = drawn.Make(*factory, axis);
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
  PartIt(shop, dice, body, axis, drawn.GetCorners()[dice.Below(static_cast<int>(drawn.GetCorners().size()))]);
}
}  // namespace

int main(int argc, char** argv) {
  return SearchSeeds(argc, argv, [](int seed) -> std::string {
    Workshop shop(seed);
    Sweep(shop, shop.GetDice(), PickKind(seed, 2) == 1);
    return "";
  });
}
