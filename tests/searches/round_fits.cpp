// Round parts that fit into each other, but stand up to 0.005 beside their place or are larger or smaller by that:
// united, cut and parted, and the halves once more. FAMILY picks 0 a dowel between two halves, 1 a pin in a bore, 2 a
// ball in a cup, 3 a disc in a ball, 4 a stack of discs, 5 a ring round a pin, 6 a bearing.
#include <array>
#include <cmath>

#include "Search.h"
#include "VyrError.h"
#include "VyrMathConstants.h"

namespace {
const VyrMathVector kX(1, 0, 0), kY(0, 1, 0), kZ(0, 0, 1);

class Fits {
public:
  explicit Fits(unsigned seed) : shop(seed), dice(shop.GetDice()) {
    if (dice.Chance(0.5)) return;
    const double turn = dice.Between(0, Vyr2PI), lean = dice.Between(0, VyrPI);
    const VyrMathVector up(std::sin(lean) * std::cos(turn), std::sin(lean) * std::sin(turn), std::cos(lean));
    shop.SetFrame(VyrMathAxis::FromNormal({dice.Between(-50, 50), dice.Between(-50, 50), 7}, up));
  }

  void Run(int family) {
    constexpr std::array<void (Fits::*)(), 7> kFamilies{&Fits::Dowel,      &Fits::PinInBore, &Fits::BallInCup,
                                                        &Fits::DiscInBall, &Fits::Stack,     &Fits::RingRoundPin,
                                                        &Fits::Bearing};
    try {
      (this->*kFamilies.at(family))();
    } catch (const Apart&) {
    } catch (const VyrError& error) {
      if (!std::string(error.GetMsgId()).ends_with("7550")) throw;  // a sheet that passes by or only touches
    }
  }

private:
  // Parts with room between them stay two: that ends the run.
  struct Apart {};

  // Often by whole thousandths, as rounded dimensions put parts off.
  double Off() {
    return dice.Chance(0.4) ? 0 : dice.Chance(0.5) ? (dice.Below(11) - 5) * 1e-3 : dice.Between(-5e-3, 5e-3);
  }
  VyrMathPoint At(double x, double y, double z) {
    const double offX = Off(), offY = Off(), offZ = Off();
    return {x + offX, y + offY, z + offZ};
  }
  VyrBody* Slab(double low, double high) { return shop.Block(At(-20, -20, low), 40, 40, high - low); }
  VyrBody* Pin(double low, double radius, double height) { return shop.Pin(At(0, 0, low), kZ, radius, height); }

  VyrBody* Unite(VyrBody* first, VyrBody* second) {
    try {
      return shop.Unite(first, second);
    } catch (const Workshop::Fault& fault) {
      if (fault.ends_with("do not cut each other'") && shop.AreApart(first, second)) throw Apart();
      throw;
    }
  }
  // Along the axis or beside it, at a level of the fit or beside that; then the half across.
  void Part(VyrBody* body, double level) {
    if (!body) return;
    const double aside = dice.Chance(0.5) ? 0 : dice.Between(-3, 3);
    VyrBody* const half = dice.Chance(0.5)
                              ? shop.Part(body, shop.Sheet(At(-60, aside, -60), kX * 120, kZ * 120)).first
                              : shop.Part(body, shop.Sheet(At(-60, -60, level + aside), kX * 120, kY * 120)).second;
    if (half) shop.Part(half, shop.Sheet(At(0, -60, -60), kY * 120, kZ * 120));
  }

  void Dowel() {
    const double radius = 2 + dice.Below(5), deep = 3 + dice.Below(5);
    VyrBody* const low = shop.Cut(Slab(-10, 0), Pin(-deep, radius, deep + 5));
    VyrBody* const high = shop.Cut(Slab(0, 10), Pin(-5, radius, deep + 5));
    VyrBody* const dowel = Pin(-deep, radius + Off(), 2 * deep);
    Part(dice.Chance(0.5) ? Unite(Unite(low, dowel), high) : Unite(Unite(low, high), dowel), 0);
  }
  void PinInBore() {
    const double radius = 2 + dice.Below(5), deep = 3 + dice.Below(5);
    VyrBody* const plate = shop.Cut(Slab(-10, 0), Pin(-deep, radius, deep + 5));
    VyrBody* const whole = Unite(plate, Pin(-deep, radius + Off(), deep + dice.Below(3)));
    Part(whole, dice.Chance(0.5) ? 0 : -deep);
    if (dice.Chance(0.5)) shop.Cut(whole, Pin(-15, dice.Chance(0.5) ? radius : radius / 2, 30));
  }
  void BallInCup() {
    const double radius = 3 + dice.Below(5), level = dice.Below(3) - 1, high = dice.Chance(0.3) ? 0.02 : 0;
    VyrBody* const cup = shop.Cut(Slab(-10, 0), shop.Ball(At(0, 0, level), radius));
    VyrBody* const whole = Unite(cup, shop.Ball(At(0, 0, level + dice.Between(0, high)), radius + Off()));
    Part(whole, 0);
    if (dice.Chance(0.5)) Unite(whole, Pin(level, radius / 2, 12));
  }
  void DiscInBall() {
    const double radius = 5 + dice.Below(5), level = dice.Below(4), rim = std::sqrt(radius * radius - level * level);
    VyrBody* const ball = shop.Ball(At(0, 0, 0), radius);
    VyrBody* const disc = dice.Chance(0.5) ? Pin(level, rim + Off(), 2) : Pin(-level, rim + Off(), 2 * level + 0.5);
    Part(dice.Chance(0.7) ? Unite(ball, disc) : shop.Cut(ball, disc), level);
  }
  void Stack() {
    const double radius = 3 + dice.Below(5);
    double level = 1 + dice.Below(4);
    VyrBody* whole = Pin(0, radius, level);
    for (int i = 1 + dice.Below(3); i > 0; --i) {
      const double high = 1 + dice.Below(4);
      whole = Unite(whole, Pin(level, radius + Off(), high));
      if (i > 1) level += high;
    }
    Part(whole, level);
    if (dice.Chance(0.5)) shop.Cut(whole, Pin(-5, radius / 2, 40));
  }
  void RingRoundPin() {
    const double radius = 3 + dice.Below(4), low = 2 + dice.Below(3), high = 2 + dice.Below(3);
    VyrBody* const ring = shop.Cut(Pin(low, radius + 1 + dice.Below(3), high), Pin(-5, radius, 30));
    Part(Unite(Pin(0, radius + Off(), dice.Chance(0.5) ? 12 : low + high), ring), low + high * dice.Below(2));
  }
  void Bearing() {
    const double radius = 6 + dice.Below(4), ball = 1.5 + 0.5 * dice.Below(2);
    VyrBody* whole = shop.Cut(Pin(-ball, radius - ball / 2, 2 * ball), shop.Ring(At(0, 0, 0), kZ, radius, ball));
    const int count = 3 + dice.Below(3);
    for (int i = 0; i < count; ++i) {
      const double angle = Vyr2PI * i / count;
      const VyrMathPoint centre = At(radius * std::cos(angle), radius * std::sin(angle), 0);
      whole = Unite(whole, shop.Ball(centre, ball + Off()));
    }
    VyrBody* const outer = shop.Cut(Pin(-ball, radius + 2 * ball, 2 * ball), Pin(-10, radius + ball / 2, 20));
    Part(Unite(whole, shop.Cut(outer, shop.Ring(At(0, 0, 0), kZ, radius, ball))), 0);
  }

  Workshop shop;
  Dice& dice;
};
}  // namespace

int main(int argc, char** argv) {
  return SearchSeeds(
      argc, argv,
      [](int seed) -> std::string {
        Fits(seed).Run(static_cast<int>(GetSetting("FAMILY", seed % 7)));
        return "";
      },
      300);
}
