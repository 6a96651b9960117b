// Products in part of triangles, as they come from scanners and other systems: pins in bores that have sides of their
// own, plates stacked on a pin, and scans whose points are off by up to the resolution, with exact parts set in and on
// them. PRODUCT picks one: pin, stack or scan; or crossed, scans with a bore that another one crosses, bored again and
// filled; or tip, slender pyramids cut right behind their point.
#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <map>

#include "Search.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCreatePolyBody.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrMathConstants.h"
#include "VyrShell.h"
#include "VyrSurParam.h"
#include "VyrTessSettings.h"
#include "VyrTopData.h"
#include "VyrVertex.h"

namespace {
constexpr double kResolution = 1e-3;

// The sag is how far triangles may stray from the exact body. The other two settings are given so
// wide that they should not make the mesh finer.
VyrBody* MakeTriangles(VyrBody* exact, double sag = 0.02) {
  VyrTopData data;
  return VyrCreatePolyBody(exact->GetFactory(), &data, exact, VyrTessSettings(sag, VyrMathInfinite, VyrPI));
}

// Of triangles with so many sides, or exact with none.
VyrBody* MakeColumn(Workshop& shop, double foot, double radius, double height, int sides, double turn) {
  if (sides == 0) return shop.Pin({0, 0, foot}, {0, 0, 1}, radius, height);
  std::vector<VyrMathPoint> outline;
  for (int i = 0; i < sides; ++i) {
    // Corners lie on the circle, so the sides run inside it: with 5 sides their middles are at
    // 0.81 of the radius. Columns of one radius but another turn or number of sides therefore
    // cross each other.
    const double angle = turn + Vyr2PI * i / sides;
    outline.emplace_back(radius * std::cos(angle), radius * std::sin(angle), foot);
  }
  return MakeTriangles(shop.Prism(outline, {0, 0, height}));
}

// With each point off by up to so much.
VyrBody* Scan(VyrBody* exact, double noise, Dice& dice) {
  std::vector<VyrMathPoint> points;
  std::vector<std::vector<int>> faces;
  // From a corner to its place in points. Triangles that share a corner find the same number, so
  // it is moved once and the scan stays closed.
  std::map<VyrCell*, int> numbers;
  VyrListPtrVyrDomain shells;
  VyrBody* const copy = MakeTriangles(exact);
  copy->GetAllDomains(shells, 2, 2);
  for (VyrDomain* const domain : shells) {
    auto* const shell = static_cast<VyrShell*>(domain);
    for (VyrFace* const face : VyrCellsOf<VyrFace>(shell)) {
      VyrListPtrVyrCell corners;
      face->GetAllCells(corners, 0);
      std::vector<int>& triangle = faces.emplace_back();
      VyrMathPoint at[3];
      for (int i = 0; i < 3; ++i) {
        // The places before they are moved, which the test of the sense below needs. Lists count
        // from 1, hence i + 1.
        at[i] = static_cast<VyrVertex*>(corners[i + 1])->GetMathPoint();
        // The size of points is the number of the next one, so this must come before the
        // push_back.
        const auto [number, isNew] = numbers.try_emplace(corners[i + 1], static_cast<int>(points.size()));
        VyrMathVector off(dice.Between(-1, 1), dice.Between(-1, 1), dice.Between(-1, 1));
        // A vector with coordinates up to 1 is at most the root of 3 long. Divided by that, no
        // point moves further than the noise.
        if (isNew) points.push_back(at[i] + off * (noise / std::sqrt(3)));
        triangle.push_back(number->second);
      }
      short sense = 1;
      VyrSurParam inside;
      VyrMathVector normal;
      shell->Owns(face, &sense);
      // Without a normal the corners keep the order in which they came.
      if (!face->GetInnerParam(inside) || !face->EvalNormal(inside, normal)) continue;
      // Corners have to turn about the normal of the face as the shell uses it. If (0,0), (1,0),
      // (0,1) turn about +z but the normal points down, the product is negative and two of them
      // change places.
      if (((at[1] - at[0]) ^ (at[2] - at[0])) * normal * sense < 0) std::swap(triangle[0], triangle[1]);
    }
  }
  return exact->GetFactory()->CreatePolyBody(points, faces);
}

// 0 stands for an exact round column, else there are 5 to 24 sides.
int PickSides(Dice& dice) {
  return dice.Chance(0.3) ? 0 : 5 + dice.Below(20);
}

// Half of them are not turned, so that columns with the same number of sides lie on each other
// exactly.
double PickTurn(Dice& dice) {
  return dice.Chance(0.5) ? 0 : dice.Between(0, 6);
}

void PutPinInBore(Workshop& shop, Dice& dice) {
  // The block reaches from 0 to 2, so each end of the pin is either flush with it or stands out by
  // 1.
  const double radius = dice.Between(0.2, 2), foot = dice.Chance(0.5) ? 0 : -1, top = dice.Chance(0.5) ? 2 : 3;
  VyrBody* const block = shop.Block({-3, -3, 0}, 6, 6, 2);
  // The bore starts at the foot of the pin and is 4 high, which brings it above the top of the
  // block from either foot.
  VyrBody* const bored = shop.Cut(dice.Chance(0.5) ? block : MakeTriangles(block),
                                  MakeColumn(shop, foot, radius, 4, 5 + dice.Below(20), PickTurn(dice)));
  VyrBody* const pin = MakeColumn(shop, foot, radius, top - foot, PickSides(dice), PickTurn(dice));
  shop.Cut(bored, pin);
  VyrBody* const whole = shop.Unite(bored, pin);
  shop.Part(whole, shop.Sheet({-50, -50, 1}, {100, 0, 0}, {0, 100, 0}));
  shop.Part(whole, shop.Sheet({-50, 0, -50}, {100, 0, 0}, {0, 0, 100}));
}

void StackPlates(Workshop& shop, Dice& dice) {
  const double radius = dice.Between(0.4, 2);
  VyrBody* whole = MakeColumn(shop, 0, radius, 5, PickSides(dice), PickTurn(dice));
  // Plates from 1 to 2 and from 2 to 3 meet at z = 2, where the whole is parted in the end. Each
  // has a hole with sides of its own.
  for (const double level : {1, 2}) {
    VyrBody* const hole = MakeColumn(shop, 0, radius, 5, PickSides(dice), PickTurn(dice));
    whole = shop.Unite(whole, shop.Cut(shop.Block({-3, -3, level}, 6, 6, 1), hole));
  }
  shop.Part(whole, shop.Sheet({-50, -50, 2}, {100, 0, 0}, {0, 100, 0}));
}

void FillCrossedScan(Workshop& shop, Dice& dice) {
  const double size = dice.Between(5, 20), high = dice.Chance(0.5) ? 5 : dice.Between(2, 10);
  const double bore = size * dice.Between(0.1, 0.3);
  const auto makePin = [&](double from, double to) {
    return shop.Pin({size / 2, size / 2, from}, {0, 0, 1}, bore, to - from);
  };
  VyrBody* const scan = Scan(shop.Cut(shop.Block({0, 0, 0}, size, size, high), makePin(-1, high + 1)),
                             dice.Between(0, kResolution), dice);
  // The radius is below half the height, so the bore breaks through neither top nor bottom: at
  // height 10 it is at most 4.5.
  VyrBody* const across = shop.Pin({-1, size / 2, high / 2}, {1, 0, 0}, high * dice.Between(0.1, 0.45), 2 * size);
  shop.Unite(shop.Cut(shop.Cut(scan, across), makePin(-1, high + 1)), makePin(0, high));
}

void CompleteScan(Workshop& shop, Dice& dice) {
  const double size = dice.Between(5, 20), high = dice.Chance(0.5) ? 5 : dice.Between(2, 10);
  const double bore = size * dice.Between(0.1, 0.3);
  const VyrMathVector up(0, 0, 1);
  VyrBody* whole =
      Scan(shop.Cut(shop.Block({0, 0, 0}, size, size, high), shop.Pin({size / 2, size / 2, -1}, up, bore, high + 2)),
           dice.Between(0, kResolution), dice);
  // Steps may come repeatedly, so a bore can be cut where there is one already. Each step works on
  // the result of the last, and none is tried once there is no body.
  for (int i = 0; i < 4 && whole; ++i) {
    const int way = dice.Below(6);
    if (way == 0) whole = shop.Cut(whole, shop.Pin({size / 2, size / 2, -1}, up, bore, high + 2));
    if (way == 1) whole = shop.Unite(whole, shop.Pin({size / 2, size / 2, 0}, up, bore, high));
    if (way == 2) whole = shop.Unite(whole, shop.Block({size, 0, 0}, size / 2, size, high));
    if (way == 3) whole = shop.Unite(whole, shop.Block({0, 0, high}, size / 2, size, high / 2));
    // Twice the size is long enough to leave also through the block that way 2 sets beside the
    // scan, which ends at 1.5 times the size.
    if (way == 4) whole = shop.Cut(whole, shop.Pin({-1, size / 2, high / 2}, {1, 0, 0}, high / 4, 2 * size));
    if (way == 5) shop.Part(whole, shop.Sheet({-50, -50, high / 2}, {150, 0, 0}, {0, 150, 0}));
  }
}

void CutTip(Workshop& shop, Dice& dice) {
  const int count = 3 + dice.Below(4);
  const double lean = dice.Between(0, 3), height = 10, radius = 0.6;
  std::vector<VyrMathPoint> points{{0, 0, 0}};
  std::vector<std::vector<int>> faces(1);
  for (int i = 0; i < count; ++i) {
    // Each angle is off by 0.4 at most. Even with six corners, which are 1.05 apart, they keep
    // their order.
    const double angle = Vyr2PI * i / count + dice.Between(-0.4, 0.4);
    points.emplace_back(lean + radius * std::cos(angle), radius * std::sin(angle), height);
    // Point 0 is the tip, so corners count from 1. The base gets them backwards: with three it is
    // 3, 2, 1 and a side is 0, 1, 2, so each shared edge is run both ways.
    faces[0].insert(faces[0].begin(), i + 1);
    faces.push_back({0, i + 1, (i + 1) % count + 1});
  }
  VyrBody* const pyramid = shop.GetFactory()->CreatePolyBody(points, faces);
  // At a height of 0.05 the pyramid has a radius of about 0.003, at 0.002 only 0.00012, which is
  // less than the resolution.
  shop.Cut(pyramid, shop.Block({-5, -5, -5}, 10, 10, 5 + dice.Between(0.002, 0.05)));
}
}  // namespace

int main(int argc, char** argv) {
  const char* const asked = std::getenv("PRODUCT");
  const std::string product = asked ? asked : "";
  return SearchSeeds(argc, argv, [&](int seed) -> std::string {
    Workshop shop(seed);
    static const std::vector<std::string> kNames{"pin", "stack", "scan", "crossed", "tip"};
    constexpr void (*kProducts[])(Workshop&, Dice&) = {PutPinInBore, StackPlates, CompleteScan, FillCrossedScan,
                                                       CutTip};
    const auto picked = std::ranges::find(kNames, product) - kNames.begin();
    // Without a known name, find returns the end and the seed picks one of the first three. The
    // last two are made only when asked for by name. Both lists must keep the same order.
    kProducts[picked < std::ssize(kNames) ? picked : seed % 3](shop, shop.GetDice());
    return "";
  });
}
