// Whole products, built as a modeller's users do, each with sizes from the dice: PRODUCT=name takes one of them only.
#include <cmath>

#include "Search.h"
#include "VyrMathConstants.h"

namespace {
// Builds products from simple solids by union, cut and common, passing the body on from step to
// step, then parts them with sheets or compares volumes with a known sum. Measures are derived
// from one another so that faces coincide, round walls touch flat ones and sheets lie in faces or
// through axes, which are delicate cases for such operations. The makers share only the three
// axes; main pairs each with a name and hands the table to SearchProducts.
const VyrMathVector kX(1, 0, 0), kY(0, 1, 0), kZ(0, 0, 1);

// A flight of steps between two cheeks, with a rail on posts.
void MakeStairs(Workshop& shop, Dice& dice) {
  const int count = 3 + dice.Below(3);
  const double tread = dice.Between(8, 14), rise = dice.Between(5, 9), width = dice.Between(20, 40);
  VyrBody* stairs = shop.Block({0, 0, 0}, tread, width, rise);
  // Each step is a full block from the ground up, so it shares part of the face x = i * tread with
  // the one before.
  for (int i = 1; i < count; ++i) {
    stairs = shop.Unite(stairs, shop.Block({i * tread, 0, 0}, tread, width, (i + 1) * rise));
  }
  // The cheeks are 4 thick and touch the flight from outside, at y = 0 and y = width. They end one
  // rise above the top step: 3 steps of 6 reach 18, the cheeks 24.
  for (const double y : {-4.0, width}) {
    stairs = shop.Unite(stairs, shop.Block({0, y, 0}, count * tread, 4, (count + 1) * rise));
  }
  // Posts stand on the front cheek, in its middle at y = -2, over every other step; they are 10
  // high and end where the rail begins.
  for (int i = 0; i < count; i += 2) {
    stairs = shop.Unite(stairs, shop.Pin({(i + 0.5) * tread, -2, (count + 1) * rise}, kZ, 1, 10));
  }
  stairs = shop.Unite(stairs, shop.Block({0, -4, (count + 1) * rise + 10}, count * tread, 4, 3));
  // Both sheets lie in faces of the stairs: the top of the first step and the front of the second.
  shop.Part(stairs, shop.Sheet({-50, -50, rise}, kX * 300, kY * 300));
  shop.Part(stairs, shop.Sheet({tread, -50, -50}, kY * 300, kZ * 300));
}

// Two webs on a shaft with a crank pin between them.
void MakeCrank(Workshop& shop, Dice& dice) {
  const double shaft = dice.Between(4, 7), pin = dice.Between(3, 6), web = dice.Between(4, 8),
               throwBy = dice.Between(12, 18);
  const double gap = dice.Between(8, 16);
  VyrBody* crank = shop.Pin({0, 0, -30}, kZ, shaft, 30);
  crank = shop.Unite(crank, shop.Pin({0, 0, 0}, kZ, 10, web));
  // The arm is as wide as the crank pin, so its sides run into the pin as tangents and the pin
  // rounds off its end.
  crank = shop.Unite(crank, shop.Block({0, -pin, 0}, throwBy, 2 * pin, web));
  // The pin goes through both webs and ends flush with their outer faces: web 5 and gap 10 make it
  // 20 long, and the second web fills 15 to 20.
  crank = shop.Unite(crank, shop.Pin({throwBy, 0, 0}, kZ, pin, 2 * web + gap));
  crank = shop.Unite(crank, shop.Block({0, -pin, web + gap}, throwBy, 2 * pin, web));
  crank = shop.Unite(crank, shop.Pin({0, 0, web + gap}, kZ, 10, web));
  crank = shop.Unite(crank, shop.Pin({0, 0, 2 * web + gap}, kZ, shaft, 30));
  // The bore sticks out by 1 at both ends, so its end faces do not coincide with those of the
  // webs.
  crank = shop.Cut(crank, shop.Pin({throwBy, 0, -1}, kZ, pin / 2, 2 * web + gap + 2));
  crank = shop.Cut(crank, shop.Block({-shaft, -1, -30}, shaft, 2, 20));  // a keyway that ends on the axis
  // This sheet holds the axes of shaft and pin and halves the keyway; the next lies in the inner
  // face of the first web.
  shop.Part(crank, shop.Sheet({-50, 0, -50}, kX * 100, kZ * 200));
  shop.Part(crank, shop.Sheet({-50, -50, web}, kX * 100, kY * 100));
}

// A hexagon with a bore, its corners turned off by a cone.
void MakeNut(Workshop& shop, Dice& dice) {
  const double size = dice.Between(6, 14), high = dice.Between(4, 9), bore = size * dice.Between(0.4, 0.6);
  std::vector<VyrMathPoint> outline;
  for (int i = 0; i < 6; ++i) outline.push_back({size * std::cos(i * VyrPI / 3), size * std::sin(i * VyrPI / 3), 0});
  VyrBody* nut = shop.Prism(outline, kZ * high);
  // The radius is a third of the height whatever the dice give: size 9 and high 6 make 11 and 33.
  // A side that runs to a tip there has come in to 9, the reach of the corners, at the top of the
  // prism.
  nut = shop.Common(nut, shop.Cone({0, 0, 0}, kZ, size + high / 3, 3 * size + high));
  nut = shop.Cut(nut, shop.Pin({0, 0, 0}, kZ, bore, high));
  nut = shop.Unite(nut, shop.Pin({0, 0, -2}, kZ, size * std::sqrt(0.75), 2));  // a collar that touches the sides
  // The collar came on as a full disc after the nut was bored, so it needs a bore of its own; the
  // same radius carries the wall on.
  nut = shop.Cut(nut, shop.Pin({0, 0, -2}, kZ, bore, 2));
  // The hole starts on the axis and leaves on one side only, through the upright edge at angle 0.
  nut = shop.Cut(nut, shop.Pin({0, 0, high / 2}, kX, high / 5, 2 * size));
  shop.Part(nut, shop.Sheet({-50, 0, -50}, kX * 100, kZ * 100));
  shop.Part(nut, shop.Sheet({-50, -50, 0}, kX * 100, kY * 100));
  // The bolt fills the bore without play, and its head lies on the nut with a rim that passes over
  // the corners of the hexagon.
  VyrBody* const bolt = shop.Unite(shop.Pin({0, 0, -20}, kZ, bore, 40), shop.Pin({0, 0, high}, kZ, size, 4));
  VyrBody* const both = shop.Unite(nut, bolt);
  shop.Part(both, shop.Sheet({-50, -50, high}, kX * 100, kY * 100));
}

// A building brick with studs above and tubes below, and another one on its studs.
void MakeBrick(Workshop& shop, Dice& dice) {
  const int nx = 1 + dice.Below(3), ny = 1 + dice.Below(2);
  // A stud stands in the middle of a field of 8 by 8, so this wall makes it touch the hollow of
  // the brick above: stud 2.5 spans 1.5 to 6.5, and the wall is 1.5.
  const double stud = dice.Between(2, 3), wall = 4 - stud, high = dice.Between(6, 10);
  const auto make = [&](double z) {
    // The hollow is open below and leaves a roof of 1.5. It is at least 4.5 deep, enough for studs
    // of 1.8.
    VyrBody* brick = shop.Cut(shop.Block({0, 0, z}, 8 * nx, 8 * ny, high),
                              shop.Block({wall, wall, z}, 8 * nx - 2 * wall, 8 * ny - 2 * wall, high - 1.5));
    for (int i = 0; i < nx * ny; ++i) {
      brick = shop.Unite(brick, shop.Pin({8 * (i % nx) + 4., 8 * (i / nx) + 4., z + high}, kZ, stud, 1.8));
    }
    return brick;
  };
  VyrBody* const low = make(0);
  VyrBody* const high2 = make(high);
  VyrBody* const both = shop.Unite(low, high2);
  shop.Part(both, shop.Sheet({-50, -50, high}, kX * 100, kY * 100));
  shop.Part(both, shop.Sheet({4, -50, -50}, kY * 100, kZ * 100));
}

// Rings with a groove, balls in it, a shaft through it.
void MakeBearing(Workshop& shop, Dice& dice) {
  // With in 6 and ball 2, middle is 9, out 12 and high 5: the rings span 6 to 8 and 10 to 12, and
  // a ball from 7 to 11 sinks 1 into both.
  const double in = dice.Between(5, 8), ball = dice.Between(2, 3), middle = in + ball + 1, out = middle + ball + 1,
               high = 2 * ball + 1;
  VyrBody* inner = shop.Cut(shop.Pin({0, 0, 0}, kZ, middle - ball / 2, high), shop.Pin({0, 0, 0}, kZ, in, high));
  VyrBody* outer = shop.Cut(shop.Pin({0, 0, 0}, kZ, out, high), shop.Pin({0, 0, 0}, kZ, middle + ball / 2, high));
  // The groove has the radius of the balls, so they lie against it along a curve and not just at a
  // point.
  VyrBody* const groove = shop.Ring({0, 0, high / 2}, kZ, middle, ball);
  inner = shop.Cut(inner, groove), outer = shop.Cut(outer, groove);
  const int count = 3 + dice.Below(3);
  for (int i = 0; i < count; ++i) {
    const double angle = Vyr2PI * i / count;
    inner = shop.Unite(inner, shop.Ball({middle * std::cos(angle), middle * std::sin(angle), high / 2}, ball));
  }
  VyrBody* all = shop.Unite(inner, outer);
  shop.Part(all, shop.Sheet({-50, -50, high / 2}, kX * 100, kY * 100));
  // The shaft fills the bore of the inner ring exactly and stands out by 10 at both ends.
  all = shop.Unite(all, shop.Pin({0, 0, -10}, kZ, in, 20 + high));
  shop.Part(all, shop.Sheet({-50, 0, -50}, kX * 100, kZ * 100));
}

// A tray with bosses and ribs, and the lid that fits into it.
void MakeHousing(Workshop& shop, Dice& dice) {
  const double x = dice.Between(40, 60), y = dice.Between(30, 40), z = dice.Between(12, 20),
               wall = dice.Between(1.5, 3);
  VyrBody* tray =
      shop.Cut(shop.Block({0, 0, 0}, x, y, z), shop.Block({wall, wall, wall}, x - 2 * wall, y - 2 * wall, z - wall));
  const double boss = dice.Between(2, 4);
  for (const double u : {wall + boss, x - wall - boss}) {  // touch two walls
    for (const double v : {wall + boss, y - wall - boss}) {
      tray = shop.Unite(tray, shop.Pin({u, v, wall}, kZ, boss, z - 2 * wall));
      // The hole runs through floor and boss in one, so the boss must be there first; added later,
      // it would close the hole.
      tray = shop.Cut(tray, shop.Pin({u, v, 0}, kZ, boss / 2, z - wall));
    }
  }
  tray = shop.Unite(tray, shop.Block({x / 2, wall, wall}, wall, y - 2 * wall, z / 2));
  tray = shop.Unite(tray, shop.Block({wall, y / 2, wall}, x - 2 * wall, wall, z / 2));
  VyrBody* lid = shop.Block({0, 0, z}, x, y, wall);
  // The plug fills the mouth of the tray without play and rests on the bosses: with z 15 and wall
  // 2, they end at 13, where it starts.
  lid = shop.Unite(lid, shop.Block({wall, wall, z - wall}, x - 2 * wall, y - 2 * wall, wall));
  lid = shop.Cut(lid, shop.Pin({x / 2, y / 2, z - wall}, kZ, 5, 2 * wall));
  VyrBody* const all = shop.Unite(tray, lid);
  shop.Part(all, shop.Sheet({-50, -50, z}, kX * 200, kY * 200));
  // This plane holds a side of the first rib and the axis of the hole in the lid.
  shop.Part(all, shop.Sheet({x / 2, -50, -50}, kY * 200, kZ * 200));
}

// A tray with bosses and ribs, and the two halves of its mould: all three fit together to a block.
void MakeMould(Workshop& shop, Dice& dice) {
  const double x = dice.Between(40, 60), y = dice.Between(30, 40), z = dice.Between(12, 20),
               wall = dice.Between(1.5, 3), rest = 10;
  const VyrMathPoint corner(wall, wall, wall);
  const double inX = x - 2 * wall, inY = y - 2 * wall, inZ = z - wall;
  VyrBody* tray = shop.Cut(shop.Block({0, 0, 0}, x, y, z), shop.Block(corner, inX, inY, inZ));
  // The die is open at the top, level with the tray's rim, where the plate of the core closes it.
  VyrBody* die =
      shop.Cut(shop.Block({-rest, -rest, -rest}, x + 2 * rest, y + 2 * rest, z + rest), shop.Block({0, 0, 0}, x, y, z));
  VyrBody* core =
      shop.Unite(shop.Block({-rest, -rest, z}, x + 2 * rest, y + 2 * rest, rest), shop.Block(corner, inX, inY, inZ));
  const double boss = dice.Between(2, 4), high = inZ * dice.Between(0.4, 1), bore = wall + boss / 2;
  for (const double u : {wall + boss, x / 2, x - wall - boss}) {
    const VyrMathPoint foot(u, dice.Chance(0.5) ? wall + boss : dice.Between(wall + boss, y / 2), wall);
    VyrBody* const pin = shop.Pin(foot, kZ, boss, high);
    // What the tray gains the core loses, and the other way round for the pit. Both must get the
    // same bodies in the same order, or they would overlap or leave gaps.
    tray = shop.Unite(tray, pin), core = shop.Cut(core, pin);
    // The pit goes down bore / 2 from the top of the boss. That is at most 2.5, while a boss is at
    // least 3.6 high, so it stays blind.
    VyrBody* const pit = shop.Pin(foot + kZ * (high - bore / 2), kZ, boss / 2, bore / 2);
    tray = shop.Cut(tray, pit), core = shop.Unite(core, pit);
  }
  VyrBody* const rib = shop.Block({wall, y / 2, wall}, inX, wall, inZ / 2);
  tray = shop.Unite(tray, rib), core = shop.Cut(core, rib);
  // The mould stands out by rest on all sides: a tray of 50 by 30 by 15 gives 70 * 50 * 35 =
  // 122500.
  const double whole = (x + 2 * rest) * (y + 2 * rest) * (z + 2 * rest);
  shop.Expect("parts", shop.GetVolume(tray) + shop.GetVolume(die) + shop.GetVolume(core), whole, 1);
  // The tray lies in the die, and the core closes it; or the tray hangs on the core.
  VyrBody* const block =
      dice.Chance(0.5) ? shop.Unite(shop.Unite(die, tray), core) : shop.Unite(die, shop.Unite(core, tray));
  shop.Expect("block", shop.GetVolume(block), whole, 1);
  shop.Part(core, shop.Sheet({-50, -50, wall + high}, kX * 200, kY * 200));
  shop.Part(shop.Unite(die, core), shop.Sheet({x / 2, -50, -50}, kY * 200, kZ * 200));
}

// Pipes of one size that meet, bored through, with flanges.
void MakeJunction(Workshop& shop, Dice& dice) {
  const double out = dice.Between(6, 9), in = out - dice.Between(1, 2), flange = out + dice.Between(2, 5);
  const VyrMathVector ways[] = {kX, kY, kX * -1, kZ};
  // Two pipes make an elbow, three a tee, and the fourth rises from it.
  const int count = 2 + dice.Below(3);
  VyrBody *pipes = nullptr, *bores = nullptr;
  for (int i = 0; i < count; ++i) {
    VyrBody* pipe = shop.Unite(shop.Pin({0, 0, 0}, ways[i], out, 30),
                               shop.Pin(VyrMathPoint(0, 0, 0) + ways[i] * 26, ways[i], flange, 4));
    VyrBody* const bore = shop.Pin({0, 0, 0}, ways[i], in, 30);
    pipes = pipes ? shop.Unite(pipes, pipe) : pipe;
    bores = bores ? shop.Unite(bores, bore) : bore;
  }
  // The bores are joined first and cut from all pipes at once; a pipe bored alone would be blocked
  // again by the walls of the others.
  VyrBody* all = shop.Cut(pipes, bores);
  for (int k = 0; k < 4; ++k) {
    // The holes sit midway between pipe and flange edge, in the flange on kX only. With out 7 and
    // flange 10 they span 7.3 to 9.7, clear of both.
    const double a = VyrPIBY2 * k + VyrPIBY4, away = (out + flange) / 2;
    all = shop.Cut(all, shop.Pin({26, away * std::cos(a), away * std::sin(a)}, kX, (flange - out) / 2.5, 4));
  }
  shop.Part(all, shop.Sheet({-50, -50, 0}, kX * 200, kY * 200));
  shop.Part(all, shop.Sheet({26, -50, -50}, kY * 200, kZ * 200));
}

// A turned shaft with steps, grooves, keyways and a cross hole.
void MakeShaft(Workshop& shop, Dice& dice) {
  VyrBody* shaft = nullptr;
  double at = 0, radius = 0, widest = 0;
  for (int i = 0; i < 4; ++i) {
    const double length = dice.Between(8, 20);
    // Radii are whole numbers from 4 to 8, so neighbours can come out equal and their walls run on
    // without a step.
    radius = 4 + dice.Below(5);
    widest = std::max(widest, radius);
    VyrBody* const part = shop.Pin({at, 0, 0}, kX, radius, length);
    shaft = shaft ? shop.Unite(shaft, part) : part;
    // The ring is centred on the wall, so half of it cuts in, 1 deep. The keyway below is 2 deep
    // and opens at the start of its section.
    if (i % 2) shaft = shop.Cut(shaft, shop.Ring({at + length / 2, 0, 0}, kX, radius, 1));
    if (i % 2 == 0) shaft = shop.Cut(shaft, shop.Block({at, -1, radius - 2}, length / 2, 2, 4));
    at += length;
  }
  shaft = shop.Cut(shaft, shop.Pin({at - 4, 0, -20}, kZ, 1.5, 40));
  // Centred on the end with the last section's radius, the ball caps it smoothly. It also reaches
  // back into the shaft and fills whatever part of the cross hole lies inside it.
  shaft = shop.Unite(shaft, shop.Ball({at, 0, 0}, radius));
  shop.Part(shaft, shop.Sheet({-50, -50, 0}, kX * 200, kY * 200));
  shop.Part(shaft, shop.Sheet({-50, -50, 1}, kX * 200, kY * 200));
}

// A wheel: rim, hub, spokes.
void MakeWheel(Workshop& shop, Dice& dice) {
  const double rim = dice.Between(20, 30), hub = dice.Between(4, 7), high = dice.Between(4, 8),
               spoke = dice.Between(1, high / 2);
  VyrBody* wheel = shop.Cut(shop.Pin({0, 0, 0}, kZ, rim + 3, high), shop.Pin({0, 0, 0}, kZ, rim, high));
  VyrBody* core = shop.Pin({0, 0, 0}, kZ, hub, high);
  const int count = 3 + dice.Below(4);
  for (int i = 0; i < count; ++i) {
    const double a = Vyr2PI * i / count;
    // A spoke runs from the axis to 1 inside the rim, which is 3 thick, so its flat end is buried
    // there.
    core = shop.Unite(core, shop.Pin({0, 0, high / 2}, {std::cos(a), std::sin(a), 0}, spoke, rim + 1));
  }
  wheel = shop.Unite(wheel, core);
  // This has to follow the spokes, which start on the axis and would fill the bore.
  wheel = shop.Cut(wheel, shop.Pin({0, 0, 0}, kZ, hub / 2, high));
  // The groove takes the full width of the rim and is half as deep as it is wide.
  wheel = shop.Cut(wheel, shop.Ring({0, 0, high / 2}, kZ, rim + 3, high / 2));
  shop.Part(wheel, shop.Sheet({-50, -50, high / 2}, kX * 100, kY * 100));
  shop.Part(wheel, shop.Sheet({-50, 0, -50}, kX * 100, kZ * 100));
}

// A block cut into pieces by sheets and put together again in another order.
void MakePuzzle(Workshop& shop, Dice& dice) {
  VyrBody* block = shop.Cut(shop.Block({0, 0, 0}, 30, 30, 20), shop.Pin({15, 15, 0}, kZ, 6, 20));
  const double volume = shop.GetVolume(block);
  std::vector<VyrBody*> pieces{block};
  for (int k = 0; k < 2; ++k) {
    // The offsets 0, 3 and 6 matter for the hole of radius 6 around 15: an upright sheet square to
    // the block goes through its axis, cuts it off centre or just touches its wall.
    const VyrMathPoint at(15 + 3 * dice.Below(3), 15 + 3 * dice.Below(3), 10);
    const VyrMathVector u = k ? kX : dice.Chance(0.5) ? kY : kY + kX * 0.5, v = dice.Chance(0.5) ? kZ : kZ + kY * 0.3;
    std::vector<VyrBody*> next;
    for (VyrBody* const piece : pieces) {
      // The sheet is centred on at and far larger than the block, so it cuts right through. Two
      // rounds leave four pieces, the halves of one first cut side by side in the list.
      const auto [above, below] = shop.Part(piece, shop.Sheet(at + u * -100 + v * -100, u * 200, v * 200));
      next.push_back(above), next.push_back(below);
    }
    pieces = next;
  }
  VyrBody* whole = pieces[0];
  // 0 and 1 restore one half of the first cut; 3 then leaves a notch that 2 has to fill, touching
  // faces of both halves.
  for (const int i : {1, 3, 2}) whole = shop.Unite(whole, pieces[i]);
  shop.Expect("whole", shop.GetVolume(whole), volume, 2);
}

}  // namespace

int main(int argc, char** argv) {
  // A new maker has to be listed here with its name, and takes the same two parameters.
  return SearchProducts(argc, argv,
                        {{"stairs", MakeStairs},
                         {"crank", MakeCrank},
                         {"nut", MakeNut},
                         {"brick", MakeBrick},
                         {"bearing", MakeBearing},
                         {"housing", MakeHousing},
                         {"mould", MakeMould},
                         {"junction", MakeJunction},
                         {"shaft", MakeShaft},
                         {"wheel", MakeWheel},
                         {"puzzle", MakePuzzle}});
}
