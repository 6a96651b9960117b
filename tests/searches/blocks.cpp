// Blocks on a coarse grid, so that faces, edges and corners fall together: united, cut, and parted along the grid. With
// HAIR, GROW and TWIST they nearly do. BLOCKS tells how many there are.
#include "Search.h"

int main(int argc, char** argv) {
  return SearchSeeds(argc, argv, [](int seed) -> std::string {
    Workshop shop(seed);
    Dice& dice = shop.GetDice();
    const auto place = [&] { return VyrMathPoint(10. * dice.Below(3), 10. * dice.Below(3), 10. * dice.Below(3)); };
    const auto makeBlock = [&] {
      const VyrMathPoint corner = place();
      const double x = 10. * (1 + dice.Below(2)), y = 10. * (1 + dice.Below(2)), z = 10. * (1 + dice.Below(2));
      return shop.Block(corner, x, y, z);
    };
    try {
      VyrBody* body = makeBlock();
      for (int i = 1; i < GetSetting("BLOCKS", 4); ++i) {
        VyrBody* const block = makeBlock();
        if (VyrBody* const next = dice.Chance(0.6) ? shop.Unite(body, block) : shop.Cut(body, block)) body = next;
      }
      const VyrMathPoint at = place();
      shop.Part(body, shop.Sheet({at.GetX(), -50, -50}, {0, 200, 0}, {0, 0, 200}));
      shop.Part(body, shop.Sheet({-50, -50, at.GetZ()}, {200, 0, 0}, {0, 200, 0}));
    } catch (const Workshop::Fault& fault) {
      return fault;
    }
    return "";
  });
}
