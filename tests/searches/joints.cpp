// Finger joints: plates with fingers and pockets that mesh, united, and parted again.
#include "Search.h"

// Builds two plates whose fingers fill the space between them in turn, unites them, checks the
// volume and parts the whole with two sheets. A fault thrown on the way becomes the result of the
// seed.
int main(int argc, char** argv) {
  return SearchSeeds(argc, argv, [](int seed) -> std::string {
    Workshop shop(seed);
    Dice& dice = shop.GetDice();
    try {
      const int fingers = 2 + dice.Below(3);
      const double width = 5 + dice.Below(6), depth = 5 + dice.Below(6), high = 4 + dice.Below(5);
      VyrBody* left = shop.Block({-30, 0, 0}, 30, width * 2 * fingers, high);
      VyrBody* right = shop.Block({depth, 0, 0}, 30, width * 2 * fingers, high);
      for (int i = 0; i < fingers; ++i) {
        left = shop.Unite(left, shop.Block({0, 2 * i * width, 0}, depth, width, high));
        right = shop.Unite(right, shop.Block({0, (2 * i + 1) * width, 0}, depth, width, high));
      }
      VyrBody* const whole = shop.Unite(left, right);
      // Fingers leave no space free, so the whole is a plain block: 2 fingers, width 5, depth 5
      // and height 4 give 65 * 20 * 4 = 5200.
      shop.Expect("whole", shop.GetVolume(whole), (60 + depth) * width * 2 * fingers * high, 5);
      shop.Part(whole, shop.Sheet({depth / 2, -10, -10}, {0, 200, 0}, {0, 0, 50}));
      // This sheet lies in the top faces.
      shop.Part(whole, shop.Sheet({-50, -10, high}, {200, 0, 0}, {0, 200, 0}));
    } catch (const Workshop::Fault& fault) {
      return fault;
    }
    return "";
  });
}
