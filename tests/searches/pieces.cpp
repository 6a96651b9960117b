// Pieces that fill a block, cut from it by blocks, pins, balls and cones, taken apart into sheets that slip, and joined
// into solids again. CUTS is the largest number of cuts, SLIP how far sheets slip, as a share of the tolerance.
#include <cmath>
#include <numeric>

#include "JoinedSolids.h"
#include "MovedBody.h"
#include "Search.h"
#include "VyrFace.h"

namespace {

VyrBody* MakeTool(Workshop& shop) {
  Dice& dice = shop.GetDice();
  const VyrMathPoint place(5 * dice.Below(5), 5 * dice.Below(5), 5 * dice.Below(3));
  const double radius = 2 + dice.Below(5);
  switch (dice.Below(4)) {
    case 0:
      return shop.Block(place, 5 + dice.Below(15), 5 + dice.Below(15), 5 + dice.Below(15));
    case 1:
      return shop.Pin(place, {0, 0, 1}, radius, 60);
    case 2:
      return shop.Ball(place, radius + 1);
    default:
      return shop.Cone({place.GetX(), place.GetY(), 0}, {0, 0, 1}, radius + 2, 12);
  }
}

std::vector<VyrBody*> CutBlock(Workshop& shop, VyrBody* block) {
  Dice& dice = shop.GetDice();
  std::vector<VyrBody*> pieces{block};
  for (int cuts = 1 + dice.Below(static_cast<int>(GetSetting("CUTS", 2))); cuts > 0; --cuts) {
    VyrBody* const tool = MakeTool(shop);
    std::vector<VyrBody*> next;
    for (VyrBody* const piece : pieces) {
      VyrBody* const common = shop.Common(piece, tool);
      VyrBody* const rest = common && common != piece ? shop.Cut(piece, tool) : piece;
      if (common && common != piece) next.push_back(common);
      if (rest) next.push_back(rest);
    }
    pieces = next;
  }
  return pieces;
}

}  // namespace

int main(int argc, char** argv) {
  return SearchSeeds(argc, argv, [](int seed) -> std::string {
    Workshop shop(seed);
    Dice& dice = shop.GetDice();
    VyrBody* const block = shop.Block({0, 0, 0}, 20, 20, 10 + 5 * dice.Below(3));
    std::vector<VyrBody*> pieces;
    try {
      pieces = CutBlock(shop, block);
    } catch (const Workshop::Fault&) {
      return "";  // other searches look at cuts
    }
    const double tolerance = std::pow(10, dice.Between(-2.5, -1.5));
    const double slip = tolerance * GetSetting("SLIP", 0.8) / std::sqrt(12.0);
    VyrListPtrVyrBody sheets;
    std::vector<double> expected;
    double area = 0;
    for (VyrBody* const piece : pieces) {
      // One may have come apart, or have a void.
      for (const double volume : GetVolumes(JoinSolids({piece}, 0.001))) expected.push_back(volume);
      area += MeasureArea(piece);
      VyrListPtrVyrCell faces;
      piece->GetAllCells(faces, 2);
      for (VyrCell* const face : faces) {
        VyrBody* const alone = shop.GetFactory()->CreateBody();
        VyrShell* const shell = alone->CreateShell();
        shell->AddCell(face, dice.Chance(0.5) ? 1 : -1);
        alone->AddDomain(shell);
        const VyrMathVector move(dice.Between(-slip, slip), dice.Between(-slip, slip), dice.Between(-slip, slip));
        sheets.Append(MakeMoved(alone, VyrMathTransformation({}, move)));
      }
    }
    const double filled = std::accumulate(expected.begin(), expected.end(), 0.0);
    if (std::abs(filled - shop.GetVolume(block)) > 1) return "";  // one lies in a void of another
    try {
      return CompareVolumes(GetVolumes(JoinSolids(sheets, tolerance)), expected, 2 * area * tolerance);
    } catch (const std::string& fault) {
      return fault;
    }
  });
}
