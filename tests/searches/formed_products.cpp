// Products made by operators of all kinds, each with sizes from the dice: bodies that are swept, embossed within a
// parallel of a face's outline, engraved, and get their faces moved; panels that are joined, healed, parted and
// flanged; parts pressed of two skins; half shells of a housing; the box of a wing; solids of joined faces beside exact
// ones. Nearly all sizes follow from closed forms. PRODUCT=name takes one of them only, GAP sets how far faces lie
// apart.
#include <algorithm>
#include <cmath>
#include <functional>
#include <optional>
#include <tuple>
#include <utility>

#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Former.h"
#include "JoinedSheets.h"
#include "MovedBody.h"
#include "PatchBody.h"
#include "Search.h"
#include "TestBodies.h"
#include "VyrCircle.h"
#include "VyrLine.h"
#include "VyrMathConstants.h"
#include "VyrPCircle.h"
#include "VyrPLine.h"
#include "VyrPlane.h"
#include "VyrVertex.h"
#include "WavySheets.h"

namespace {
const VyrMathVector kX(1, 0, 0), kY(0, 1, 0), kZ(0, 0, 1);
// An expected area or volume may miss by about this much for each unit of edge length, since a
// boundary that lies slightly off changes the area by its length times the shift.
constexpr double kRoom = 0.02;  // of lengths, beside the resolution at each end

// A strip with two legs and a round bend between them, in profile along x and z.
struct Strip {
  // The outer radius of the bend is inner + thick. Its centre lies above the end of the first leg,
  // at x = first and z = inner + thick, with the underside of the strip at z = 0.
  double first, second, thick, inner, bend;  // lengths of the legs, radius inside the bend, its angle

  // On the second leg, above its outer face.
  VyrMathPoint At(double along, double above) const {
    // The point is turned by the bend about the centre of the arcs, then carried along the leg.
    // With first 40, inner 3, thick 2 and a right angle, At(0, 0) is (45, 0, 5) and At(10, 2), on
    // the inner face, is (43, 0, 15).
    const double sine = std::sin(bend), cosine = std::cos(bend), out = inner + thick;
    return VyrMathPoint(first + (out - above) * sine + along * cosine, 0, out - (out - above) * cosine + along * sine);
  }
  VyrBody* MakeProfile(VyrGeoFactory& factory) const {
    VyrPlane* const plane = factory.CreatePlane(VyrMathPlane(VyrMathO, kX, kZ));
    const auto at = [&](const VyrMathPoint& point) { return VyrSurParam(point.GetX(), point.GetZ(), plane); };
    const auto line = [&](const VyrSurParam& a, const VyrSurParam& b) {
      return PatchBody::Side{factory.CreatePLine(plane, a, b)};
    };
    // Both arcs start straight below the centre, at -90 degrees, where the floor ends, and stop at
    // the bend less 90 degrees. The sense of -1 runs the inner one backwards, as the loop comes
    // back along the inner faces.
    const auto arc = [&](double radius, short sense) {
      const VyrSurParam centre(first, thick + inner, plane);
      return PatchBody::Side{factory.CreatePCircle(plane, centre, radius, -VyrPIBY2, bend - VyrPIBY2), sense};
    };
    PatchBody parts(factory);
    const VyrSurParam foot(0, 0, plane), low(first, 0, plane), high(first, thick, plane), top(0, thick, plane);
    // The loop goes out along the underside and the outer arc, crosses the end of the second leg,
    // and returns over the inner faces to the foot. Each side has to begin where the one before it
    // ends.
    parts.AddFace(plane,
                  {{line(foot, low), arc(inner + thick, 1), line(at(At(0, 0)), at(At(second, 0))),
                    line(at(At(second, 0)), at(At(second, thick))), line(at(At(second, thick)), at(At(0, thick))),
                    arc(inner, -1), line(high, top), line(top, foot)}});
    return parts.MakeShell();
  }
};

// A bent strip with holes in its legs, one of them where the bend begins, a gusset, a raised field and a longer leg.
void MakeBracket(Workshop& shop, Dice& dice) {
  Former former(shop);
  const Strip strip{dice.Between(30, 50), dice.Between(20, 40), dice.Between(2, 4), dice.Between(1, 6),
                    dice.Chance(0.5) ? VyrPIBY2 : dice.Between(0.4, 2)};
  const double wide = dice.Between(20, 30), thick = strip.thick, hole = dice.Between(2, 4);
  VyrBody* bracket = former.Push(strip.MakeProfile(*shop.GetFactory()), kY, wide);
  // The bend counts with the length of its middle line, which gives its exact area: with inner 3,
  // thick 2 and an angle of 1, (25 - 9) / 2 = 8 equals 2 * (3 + 1).
  double volume = wide * thick * (strip.first + strip.second + strip.bend * (strip.inner + thick / 2));
  shop.Expect("strip", shop.GetVolume(bracket), volume, 0.001 * volume);

  // The outline of the floor, 3 inwards, holds a field that goes down by 2.
  const double inset = 3, deep = 2;
  const VyrMathPoint middle(strip.first / 2, wide / 2, 0);
  // The pin starts 1 below the floor and ends 1 above it, so that its caps don't fall together
  // with the faces it pierces.
  bracket = shop.Cut(bracket, shop.Pin(middle - kZ, kZ, hole, thick + 2));
  VyrBody* const floor = former.Extract(bracket, {CellAt<VyrFace>(bracket, middle)});
  VyrBody* const inner = former.Offset(former.GetOutline(floor), floor, inset);
  VyrBody* const field = former.Split(floor, inner, POSITIVE_POSITIVE_SIDE);
  // The inset line moves inwards from the four edges but outwards from the hole, whose radius
  // grows by the inset. The widest hole gives 4 + 3 = 7, and the narrowest field has 10 - 3 = 7 on
  // each side of its middle, so the two lines don't cross.
  const double area = (strip.first - 2 * inset) * (wide - 2 * inset) - VyrPI * (hole + inset) * (hole + inset);
  shop.Expect("field", MeasureArea(field), area, kRoom * 4 * wide);
  volume = shop.GetVolume(bracket);
  // The field was taken from the underside, so pushing it down puts its volume outside the strip,
  // with one face in common with it. The union must then gain the whole of area * deep.
  bracket = shop.Unite(bracket, former.Push(field, kZ * -1, deep));
  shop.Expect("raised", shop.GetVolume(bracket), volume + area * deep, kRoom * 8 * wide);

  const double longer = dice.Between(1, 10);
  volume = shop.GetVolume(bracket);
  VyrFace* const end = CellAt<VyrFace>(bracket, {0, wide / 2, thick / 2});
  // The end of the first leg is the plane face at x = 0 with the area thick * wide. Moving it
  // towards negative x lengthens the leg, while the faces next to it have to follow.
  bracket = former.Move(bracket, {end}, kX * -longer);
  shop.Expect("longer", shop.GetVolume(bracket), volume + longer * thick * wide, kRoom * wide);

  // The normal of the second leg, from its outer face to its inner one. The pin starts 1 outside
  // the outer face, at an above of -1, and ends 1 beyond the inner face.
  const VyrMathVector out(-std::sin(strip.bend), 0, std::cos(strip.bend));
  bracket = shop.Cut(bracket, shop.Pin(strip.At(strip.second / 2, -1) + kY * (wide / 2), out, hole, thick + 2));
  // Here the inner faces of both legs would meet if the bend were sharp. The round leaves them
  // inner * tan(bend / 2) away from this corner, so an arm that is 3 to 8 longer ends on the flat
  // part of each leg. The sides of the gusset therefore lie in the leg faces and run past the
  // round, which the gusset fills.
  const VyrMathPoint corner(strip.first + strip.inner * std::tan(strip.bend / 2), 0, thick);
  const double arm = strip.inner * std::tan(strip.bend / 2) + dice.Between(3, 8);
  const VyrMathVector by = kY * (wide / 2 - 1), up(std::cos(strip.bend), 0, std::sin(strip.bend));
  bracket = shop.Unite(bracket, shop.Prism({corner + by, corner + up * arm + by, corner - kX * arm + by}, kY * 2));
  // The axis stands at x = first, so the hole cuts through the line where the flat floor passes
  // into the bend, and its edge runs over both surfaces.
  bracket = shop.Cut(bracket, shop.Pin({strip.first, 4, -5}, kZ, 2, thick + 6));
  // One cut goes through the axes of the first two holes and the middle of the gusset, the other
  // along the line where the floor touches the bend. Both meet edges or axes instead of passing at
  // a distance.
  shop.Part(bracket, shop.Sheet({-50, wide / 2, -50}, kX * 200, kZ * 200));
  shop.Part(bracket, shop.Sheet({strip.first, -50, -50}, kY * 200, kZ * 200));
}

// A turned bottle with a ring on its neck. A field of its wall is engraved, and a frame goes round it.
void MakeBottle(Workshop& shop, Dice& dice) {
  Former former(shop);
  const double radius = dice.Between(20, 35), body = dice.Between(40, 70), neck = dice.Between(8, 12),
               shoulder = dice.Between(5, 20), wall = dice.Between(2, 3);
  const double levels[] = {body, body + shoulder, body + shoulder + 15};
  // Makes a solid of revolution from a closed half profile whose last side is the axis. The radii
  // shrink by in, but the upper levels stay, so the hollow ends level with the bottle and the neck
  // is open after the cut. Only the floor is raised, to from.
  const auto turn = [&](double in, double from) {
    const std::vector<VyrMathPoint> points{{0, 0, from},
                                           {radius - in, 0, from},
                                           {radius - in, 0, levels[0]},
                                           {neck - in, 0, levels[1]},
                                           {neck - in, 0, levels[2]},
                                           {0, 0, levels[2]}};
    VyrPlane* const plane = shop.GetFactory()->CreatePlane(VyrMathPlane(VyrMathO, kX, kZ));
    std::vector<VyrSurParam> corners;
    for (const VyrMathPoint& point : points) corners.emplace_back(point.GetX(), point.GetZ(), plane);
    PatchBody parts(*shop.GetFactory());
    parts.AddFace(plane, {parts.MakePolygon(plane, corners)});
    return former.Turn(parts.MakeShell(), VyrMathAxis(VyrMathO));
  };
  // Cylinder, truncated cone and cylinder again, the last one 15 high like the neck. It takes the
  // same two arguments as turn, so that each solid has its volume in closed form.
  const auto getVolume = [&](double in, double from) {
    const double a = radius - in, b = neck - in;
    return VyrPI * (a * a * (levels[0] - from) + (a * a + a * b + b * b) * shoulder / 3 + b * b * 15);
  };
  VyrBody* bottle = shop.Cut(turn(0, 0), turn(wall, wall));
  shop.Expect("bottle", shop.GetVolume(bottle), getVolume(0, 0) - getVolume(wall, wall), 0.001 * getVolume(0, 0));
  // The middle of the ring's tube runs on the outer face of the neck. Its radius is at most 1.5
  // and the wall is at least 2, so it stands out on the outside but doesn't break through into the
  // hollow.
  bottle = shop.Unite(bottle, shop.Ring({0, 0, levels[1] + 7}, kZ, neck, dice.Between(0.5, 1.5)));

  // Seen along a way that may meet the edges of the wall.
  const double angle = dice.Chance(0.3) ? VyrPIBY2 * dice.Below(4) : dice.Between(0, Vyr2PI);
  const VyrMathVector out(std::cos(angle), std::sin(angle), 0), aside = kZ ^ out;
  // The width is at most the radius, which keeps the field within 30 degrees on either side of
  // out. The depth of 0.4 of the wall leaves material behind the engraving.
  const double wide = radius * dice.Between(0.3, 1), high = body * dice.Between(0.3, 0.6), deep = 0.4 * wall;
  VyrListPtrVyrCell walls;
  for (VyrFace* const face : VyrCellsOf<VyrFace>(bottle)) {
    VyrMathBox box;
    face->GetBoundingBox(box);
    const double size = box.GetSize().GetX() + box.GetSize().GetY();
    // The box of half a cylinder measures 2 and 1 radii across, 3 together, and that of a whole
    // one 4, so the wall is found whether it comes in halves or in one piece. The height singles
    // out the outer wall: the inner one starts on the floor and is lower by the wall's thickness.
    if (size > 3 * radius - 1 && std::abs(box.GetSize().GetZ() - body) < 0.01) walls.Append(face);
  }
  VyrBody* const skin = former.Extract(bottle, walls);
  shop.Expect("wall", MeasureArea(skin), Vyr2PI * radius * body, 1);
  // The beam starts at the axis and goes outwards, so that it meets the wall on one side only. It
  // is centred on out and on the height of the wall.
  const VyrMathPoint foot = VyrMathPoint(0, 0, (body - high) / 2) - aside * (wide / 2);
  VyrBody* const beam = shop.Prism(
      {foot, foot + out * (2 * radius), foot + out * (2 * radius) + kZ * high, foot + kZ * high}, aside * wide);
  VyrBody* const field = former.Split(skin, beam, POSITIVE_POSITIVE_SIDE);
  // The beam is wide across the chord, but the field follows the arc over it: with a radius of 30
  // and a width of 30 it is 60 * asin(0.5) = 31.4 long.
  const double bent = 2 * radius * std::asin(wide / 2 / radius);
  shop.Expect("field", MeasureArea(field), bent * high, kRoom * (wide + high));
  const double volume = shop.GetVolume(bottle);
  // The field is pushed along one straight direction instead of towards the axis. What is removed
  // is thus its area as seen along out, wide * high, times the depth, and not the larger area of
  // the bent field.
  bottle = shop.Cut(bottle, former.Push(field, out * -1, deep));
  shop.Expect("engraved", shop.GetVolume(bottle), volume - wide * high * deep, kRoom * (wide + high) * deep);

  // The frame lies 2 outside the field, on the wall as it was extracted before the engraving. Its
  // corners stay sharp, so each of the four sides grows by 2 at both ends, 16 in all.
  VyrBody* const frame = former.Offset(former.GetOutline(field), skin, 2, -1);
  shop.Expect("frame", MeasureLength(frame), 2 * (bent + high) + 16, kRoom);
  const double lower = dice.Between(2, 10);
  const double before = shop.GetVolume(bottle);
  // The floor of the hollow lies at z = wall. Moving it up fills a cylinder of the inner radius.
  // It rises by at most 10, so it stays well below the shoulder and the wall round it is still a
  // cylinder.
  VyrFace* const inside = CellAt<VyrFace>(bottle, {0, 0, wall});
  bottle = former.Move(bottle, {inside}, kZ * lower);
  shop.Expect("higher floor", shop.GetVolume(bottle), before + VyrPI * (radius - wall) * (radius - wall) * lower, 1);
  // The first cut contains the axis of the bottle and halves the engraving, the second lies at the
  // height where the wall meets the shoulder and so runs along existing edges.
  shop.Part(bottle, shop.Sheet(VyrMathPoint(0, 0, -50) - out * 100, out * 200, kZ * 200));
  shop.Part(bottle, shop.Sheet({-100, -100, levels[0]}, kX * 200, kY * 200));
}

// Panels of a dome, joined over gaps and healed, with a round hole, a rim along the border and a flange under it.
void MakeBonnet(Workshop& shop, Dice& dice) {
  Former former(shop);
  VyrGeoFactory& factory = *shop.GetFactory();
  const double length = dice.Between(700, 1400), width = dice.Between(700, 1400), gap = dice.Between(0.002, 0.05);
  const double x = length * dice.Between(0.3, 0.7), y = width * dice.Between(0.3, 0.7);
  // Each panel's border is off by up to a quarter of the gap, so two neighbours are apart, or
  // overlap, by up to half of it in plan. The joining below bridges 2 * gap, which leaves room for
  // the slope of the dome.
  const auto slip = [&] { return dice.Between(-0.25, 0.25) * gap; };
  VyrListPtrVyrBody panels;
  for (const auto& [left, right] : {std::pair(0.0, x), {x, length}}) {
    for (const auto& [front, rear] : {std::pair(0.0, y), {y, width}}) {
      panels.Append(MakePartOfDome(factory, length, width, {left + slip(), front + slip(), 0},
                                   {right + slip(), rear + slip(), 0}));
    }
  }
  VyrBody* bonnet = former.Join(panels, 2 * gap);
  // The area after joining is the measure for all that follows, since the dome's own area isn't
  // known here. The room is a strip of the gap's order along the borders and seams.
  const double area = MeasureArea(bonnet), room = 4 * gap * (length + width);
  if (dice.Chance(0.5)) bonnet = former.Heal(bonnet);
  shop.Expect("healed", MeasureArea(bonnet), area, room);

  const double radius = dice.Between(40, 80);
  // With its centre at x the hole lies across the seam of the panels, so the image of the circle
  // has to pass over joined edges. It stays 150 from the border in plan, more than the largest
  // radius of 80.
  const VyrMathPoint lamp(dice.Chance(0.5) ? x : dice.Between(150, length - 150), dice.Between(150, width - 150), 500);
  VyrBody* const circle = MakeArcs(factory, VyrMathAxis(lamp), radius, 0, Vyr2PI);
  VyrBody* const image = former.Project(circle, bonnet, kZ * -1);
  // Both sides of the split are made and their areas added, so it doesn't matter which of them is
  // the disc. Neither is kept: the steps below go on with the bonnet without a hole.
  VyrBody *const left = former.Split(bonnet, image, POSITIVE_POSITIVE_SIDE), *const right = former.Split(
                                                                                 bonnet, image, NEGATIVE_POSITIVE_SIDE);
  shop.Expect("with and without the hole", MeasureArea(left) + MeasureArea(right), area, room);

  VyrBody* const border = former.GetOutline(bonnet);
  const double around = MeasureLength(border), inset = dice.Between(5, 30);
  VyrBody* const line = former.Offset(border, bonnet, inset);
  // The border has four corners, and each of its sides loses the inset at both ends, 8 times the
  // inset in all: 80 for an inset of 10. This is exact in a plane, and the room of half the inset
  // is for the curvature of the dome.
  shop.Expect("inset", MeasureLength(line), around - 8 * inset, 0.5 * inset);
  VyrBody *const field = former.Split(bonnet, line, POSITIVE_POSITIVE_SIDE), *const rim = former.Split(
                                                                                 bonnet, line, NEGATIVE_POSITIVE_SIDE);
  shop.Expect("field and rim", MeasureArea(field) + MeasureArea(rim), area, room);
  // This line is made from the outline of the field, itself the result of an offset and a split,
  // so errors of the first inset would add up here. The total distance from the border is inset +
  // 7.
  VyrBody* const second = former.Offset(former.GetOutline(field), field, 7);
  shop.Expect("second inset", MeasureLength(second), around - 8 * (inset + 7), 0.5 * (inset + 7));

  const double high = dice.Between(10, 40);
  // The flange starts from the border of the bonnet itself, so the two share that line and joining
  // them must neither lose nor add area.
  VyrBody* const flange = former.Push(border, kZ * -1, high);
  VyrBody* const whole = former.Join({bonnet, flange}, 2 * gap);
  shop.Expect("flanged", MeasureArea(whole), area + MeasureArea(flange), room);
}

// A gasket of a curved cover: a frame between two insets of its outline, with bolt holes, thickened and made longer.
void MakeGasket(Workshop& shop, Dice& dice) {
  Former former(shop);
  VyrGeoFactory& factory = *shop.GetFactory();
  const double radius = dice.Between(60, 300), wide = radius * dice.Between(0.5, 2), high = dice.Between(60, 150);
  // The angle half is seen from the axis and lies between 0.25 and 1 radians. At times the middle
  // of the cover is turned to a multiple of 45 degrees, so that it falls on the main directions.
  const double turn = dice.Chance(0.3) ? VyrPIBY4 * dice.Below(8) : dice.Between(0, Vyr2PI), half = wide / 2 / radius;
  const VyrMathVector out(std::cos(turn), std::sin(turn), 0), aside = kZ ^ out;
  VyrBody* const arc = MakeArcs(factory, VyrMathAxis(VyrMathO), radius, turn - half, turn + half);
  VyrBody* const cover = former.Push(arc, kZ, high);
  shop.Expect("cover", MeasureArea(cover), wide * high, kRoom * (wide + high));

  // Bored aslant, holes are longer on the cover: they must not part the frame.
  const double rim = dice.Between(1, 4), band = dice.Between(6, 10), bolt = dice.Between(1, 2) * std::cos(half);
  // The first is the area on the cover itself, as if unrolled, the second the area seen along out,
  // where the width is a chord. Areas of sheets compare with the first, volumes pushed along out
  // with the second.
  const auto getArea = [&](double inset) { return (wide - 2 * inset) * (high - 2 * inset); };
  const auto getSeen = [&](double inset) { return 2 * radius * std::sin(half - inset / radius) * (high - 2 * inset); };
  VyrBody* const field =
      former.Split(cover, former.Offset(former.GetOutline(cover), cover, rim), POSITIVE_POSITIVE_SIDE);
  shop.Expect("field", MeasureArea(field), getArea(rim), kRoom * (wide + high));
  // The offset starts from the outline of the field, so the window lies rim + band inside the
  // cover. The narrowest cover is 30 wide, and 2 * (4 + 10) = 28 still leaves a window.
  VyrBody* const window = former.Offset(former.GetOutline(field), field, band);
  VyrBody* gasket = former.Split(field, window, NEGATIVE_POSITIVE_SIDE);
  shop.Expect("frame", MeasureArea(gasket), getArea(rim) - getArea(rim + band), 2 * kRoom * (wide + high));

  const double middle = rim + band / 2;
  for (const double z : {middle, high / 2, high - middle}) {
    for (const int side : {-1, 1}) {
      // The angle of the middle of the upright bands, on either side of out. With the three
      // heights this makes six holes, all on the middle line of the frame.
      const double at = side * (half - middle / radius);
      // The centre is 5 off the cover in the direction of out, so the circle hangs before it and
      // is projected back along the same direction.
      const VyrMathPoint centre =
          VyrMathPoint(0, 0, z) + out * (radius * std::cos(at) + 5) + aside * (radius * std::sin(at));
      VyrBody* const circle = MakeArcs(factory, VyrMathAxis(centre, aside, kZ, out), bolt, 0, Vyr2PI);
      const double before = MeasureArea(gasket);
      VyrBody* const image = former.Project(circle, gasket, out * -1);
      VyrBody *const left = former.Split(gasket, image, POSITIVE_POSITIVE_SIDE), *const right = former.Split(
                                                                                     gasket, image,
                                                                                     NEGATIVE_POSITIVE_SIDE);
      shop.Expect("with and without the hole", MeasureArea(left) + MeasureArea(right), before, kRoom * 8 * bolt);
      // Which side of the split is the disc depends on the direction of the projected curve, so
      // the larger piece is taken as the gasket. The next hole is then made in this result.
      gasket = MeasureArea(left) > MeasureArea(right) ? left : right;
    }
  }
  // A bead in its middle, round the holes, too.
  VyrBody* const bead = former.Offset(former.GetOutline(gasket), gasket, 0.4);
  VyrBody *const inner = former.Split(gasket, bead, POSITIVE_POSITIVE_SIDE), *const edge = former.Split(
                                                                                 gasket, bead, NEGATIVE_POSITIVE_SIDE);
  shop.Expect("bead and edge", MeasureArea(inner) + MeasureArea(edge), MeasureArea(gasket), 4 * kRoom * (wide + high));

  const double thick = dice.Between(1, 3), longer = dice.Between(0.5, 3);
  // The holes were projected along out, so seen that way each is a true circle of radius bolt,
  // however much it is stretched on the cover. Pushing along out gives this area times the
  // thickness.
  const double seen = getSeen(rim) - getSeen(rim + band) - 6 * VyrPI * bolt * bolt;
  VyrBody* solid = former.Push(gasket, out, thick);
  shop.Expect("solid", shop.GetVolume(solid), seen * thick, 4 * kRoom * (wide + high) * thick);
  VyrListPtrVyrFace top;  // a piece for each edge of the inset
  for (VyrFace* const face : VyrCellsOf<VyrFace>(solid)) {
    VyrMathBox box;
    VyrMathPoint low, up;
    face->GetBoundingBox(box);
    box.GetExtremities(low, up);
    // The upper edge of the frame lies at high - rim, and the faces swept from it lie at that
    // level throughout. Other faces reach further down, so the lowest point of the box tells them
    // apart. All these pieces must move together, as a single one would tear the upper side.
    if (low.GetZ() > high - rim - 0.01) top.Append(face);
  }
  solid = former.Move(solid, top, kZ * longer);
  // The frame grows by a strip over its whole upper edge, whose width seen along out is that of
  // the chord at the inset rim.
  const double strip = 2 * radius * std::sin(half - rim / radius) * longer;
  shop.Expect("longer", shop.GetVolume(solid), (seen + strip) * thick, 4 * kRoom * (wide + high) * thick);
  shop.Part(solid, shop.Sheet(VyrMathPoint(0, 0, high / 2) - out * 500 - aside * 500, out * 1000, aside * 1000));
}
// The upper side of a pressed part, bent down on its left and right, in profile along x and z.
struct Hat {
  // The upper side lies at z = 0 from x = 0 to x = wide, and the centres of both bends lie a
  // radius below its ends.
  double wide, leg, bend, radius;  // of the upper side, of the flanges, their angle, outside the bends

  // So far down a flange, and so far below its outer skin.
  VyrMathPoint At(bool isRight, double along, double below) const {
    // A smaller radius about the same centre gives the inner skin. For a right angle, a radius of
    // 5 and a wide of 80, 10 down the right flange and 1 below the skin is (84, 0, -15), and on
    // the left x is -4.
    const double sine = std::sin(bend), cosine = std::cos(bend), r = radius - below;
    const double out = r * sine + along * cosine;
    return VyrMathPoint(isRight ? wide + out : -out, 0, r * cosine - radius - along * sine);
  }
  VyrBody* MakeProfile(VyrGeoFactory& factory) const {
    // Both planes have up as their first direction and x as the second, so an angle of 0 is the
    // top of the bend. The left arc runs from -bend up to it and the right one down from it, which
    // keeps the wire in one direction from end to end.
    const VyrMathPlane left({0, 0, -radius}, kZ, kX), right({wide, 0, -radius}, kZ, kX);
    return MakeWireBody(
        factory, {factory.CreateLine(At(false, leg, 0), At(false, 0, 0)), factory.CreateCircle(left, radius, -bend, 0),
                  factory.CreateLine(VyrMathO, VyrMathO + kX * wide), factory.CreateCircle(right, radius, 0, bend),
                  factory.CreateLine(At(true, 0, 0), At(true, leg, 0))});
  }
};

// A sheet moved by up to a quarter of the gap.
VyrBody* Slip(VyrBody* sheet, double gap, Dice& dice) {
  // Two sheets differ by at most half the gap in each direction, 0.87 of it in space, which is
  // less than the 2 * gap their callers allow for closing.
  const double x = dice.Between(-0.25, 0.25), y = dice.Between(-0.25, 0.25), z = dice.Between(-0.25, 0.25);
  return MakeMoved(sheet, VyrMathTransformation({}, VyrMathVector(x, y, z) * gap));
}

// What a bead with round ends holds above a level, on a middle line of this length.
double GetHeld(double radius, double level, double length) {
  // The area of a circle's segment above the level times the length, and a cap of a ball for the
  // two half ends together. With a radius of 10, a level of 0 and a length of 30 this is half a
  // cylinder, 4712, and half a ball, 2094. A level below the axis is negative and works as well.
  const double high = radius - level;
  return (radius * radius * std::acos(level / radius) - level * std::sqrt(radius * radius - level * level)) * length +
         VyrPI * high * high * (3 * radius - high) / 3;
}

// Two skins with a bead and bent flanges, closed to a solid over small gaps, drilled, and cut by its neighbour.
void MakePressing(Workshop& shop, Dice& dice) {
  Former former(shop);
  VyrGeoFactory& factory = *shop.GetFactory();
  const double thick = dice.Between(0.7, 2), length = dice.Between(80, 150);
  // The bend's outer radius exceeds the thickness by at least 1, so the inner skin still has a
  // round of its own.
  const Hat hat{dice.Between(60, 120), dice.Between(10, 25), dice.Chance(0.5) ? VyrPIBY2 : dice.Between(0.5, 1.5),
                thick + dice.Between(1, 5)};
  const double gap = GetSetting("GAP", dice.Chance(0.5) ? 0 : dice.Between(0.002, 0.02));
  const double outline = hat.wide + 2 * (hat.leg + hat.bend * hat.radius);
  VyrBody* const ground = MakeSheet(factory, {-200, 0, -200}, kX * 600, kZ * 400);
  // The inner profile is as long as the outer one but for the bends, whose radii are smaller by
  // the thickness: each loses bend * thick.
  VyrBody *const over = hat.MakeProfile(factory), *const under = former.Offset(over, ground, thick, -1);
  shop.Expect("inner profile", MeasureLength(under), outline - 2 * hat.bend * thick, kRoom);

  // The axis of the bead lies at or below the upper skin, by at most 0.6 of its radius, so that a
  // ridge stands out. Its place and length keep it clear of the bends and of both ends.
  const double radius = dice.Between(6, 12), deep = dice.Between(0, 0.6) * radius,
               run = dice.Between(0.2, 0.5) * length;
  const VyrMathPoint foot(hat.wide * dice.Between(0.35, 0.65), 0.25 * length, -deep);
  // Sweeps a profile to a skin and trims it with a bar that has balls on both ends. Outer and
  // inner skin use the same axis with radii that differ by the thickness, so the sheet is equally
  // thick over the bead.
  const auto press = [&](VyrBody* profile, double r) {
    VyrBody* const bar = shop.Unite(shop.Pin(foot, kY, r, run), shop.Ball(foot, r));
    return former.Trim(former.Push(profile, kY, length), shop.Unite(bar, shop.Ball(foot + kY * run, r)),
                       NEGATIVE_POSITIVE_SIDE);
  };
  const auto makeRim = [&](bool isRight) {
    return MakeWireBody(factory, {factory.CreateLine(hat.At(isRight, hat.leg, 0), hat.At(isRight, hat.leg, thick))});
  };
  VyrBody *const left = makeRim(false), *const right = makeRim(true);
  // The two profiles and the short lines at the flange ends form one closed outline. The piece of
  // the ground that it encloses closes the part at y = 0, and its copy does so at y = length.
  VyrBody* const end = former.Split(ground, former.Join({over, right, under, left}, 0.002), NEGATIVE_POSITIVE_SIDE);
  VyrListPtrVyrBody skins;
  // Outer and inner skin, two ends and two flange edges: six sheets, each moved on its own. The
  // profiles meet exactly before that, so with a gap of 0 the sheets fit.
  for (VyrBody* const skin :
       {press(over, radius), press(under, radius - thick), end, MakeMoved(end, VyrMathTransformation({}, kY * length)),
        former.Push(left, kY, length), former.Push(right, kY, length)}) {
    skins.Append(Slip(skin, gap, dice));
  }
  VyrBody* part = former.Close(skins, std::max(2 * gap, 0.001));
  const double room = 2 * (gap + 0.002) * outline * length;
  // The ridge adds volume outside and takes it away inside. The inner skin is thick lower, so its
  // level above the axis is deep - thick: with a radius of 10, a deep of 4 and a thickness of 1
  // both ridges are 6 high.
  const double bead = GetHeld(radius, deep, run) - GetHeld(radius - thick, deep - thick, run);
  // The section without the bead is the mean length of both profiles, outline - bend * thick,
  // times the thickness.
  shop.Expect("closed", shop.GetVolume(part), (outline - hat.bend * thick) * thick * length + bead, room);

  // The first hole goes through the middle of the bead. The second has its axis at x = wide, where
  // the flat side touches the bend, so that its edge crosses that line.
  part = shop.Cut(part, shop.Pin(foot + kY * (run / 2) - kZ * 30, kZ, dice.Between(1, 3), 60));
  part = shop.Cut(part, shop.Pin({hat.wide, dice.Between(10, 20), -30}, kZ, dice.Between(1, 3), 60));
  // The first way raises the neighbour by exactly the thickness, so its lower skin lies on the
  // upper one of this part. The others let the two run into each other aslant, with thin overlaps
  // between nearly parallel faces.
  const VyrMathVector ways[] = {kY * (length / 2) + kZ * thick, kX * dice.Between(10, 50) + kZ,
                                kY * dice.Between(10, 50) - kZ * dice.Between(0.3, 3)};
  VyrBody* const neighbour = MakeMoved(part, VyrMathTransformation({}, ways[dice.Below(3)]));
  shop.Unite(part, neighbour);
  shop.Part(shop.Cut(part, neighbour), shop.Sheet({hat.wide / 2, -500, -500}, kY * 1000, kZ * 1000));
}

// A solid and its twin, whose faces came apart and were joined again over gaps: what is done to both comes out alike.
class Twins {
public:
  Twins(Workshop& shop, Dice& dice) : shop_(shop), dice_(dice), former_(shop), factory_(*shop.GetFactory()) {}

  // Each face of the exact solid becomes a sheet of its own that slips by itself before all are
  // closed again. Four steps drawn from the table, with repeats, then act on both solids, and a
  // step may build on what an earlier one changed.
  void Run() {
    exact_ = MakeSolid();
    VyrListPtrVyrBody sheets;
    for (VyrFace* const face : VyrCellsOf<VyrFace>(exact_)) {
      sheets.Append(Slip(former_.Extract(exact_, VyrListPtrVyrCell{face}), gap_, dice_));
    }
    joined_ = former_.Close(sheets, std::max(2 * gap_, 0.001));
    if (dice_.Chance(0.5)) joined_ = former_.Heal(joined_);
    constexpr void (Twins::*kSteps[])() = {&Twins::AddTool, &Twins::MoveWall, &Twins::LayCopy,
                                           &Twins::Cross,   &Twins::Project,  &Twins::InsetFloor};
    for (int i = 0; i < 4; ++i) (this->*kSteps[dice_.Below(6)])();
  }

private:
  using Make = std::function<VyrBody*(VyrBody*)>;

  // A block, some of whose edges along y are round, with a pin, a bore or a slot.
  VyrBody* MakeSolid() {
    const double x = size_.GetX(), z = size_.GetZ();
    VyrPlane* const plane = factory_.CreatePlane(VyrMathPlane(VyrMathO, kX, kZ));
    const auto at = [&](const VyrMathPoint& point) { return VyrSurParam(point.GetX(), point.GetZ(), plane); };
    const VyrMathPoint corners[] = {{0, 0, 0}, {x, 0, 0}, {x, 0, z}, {0, 0, z}};
    const VyrMathVector ways[] = {kX, kZ, -kX, -kZ};
    double radii[4];
    // Two rounds on one side take at most 0.9 of z, so a straight piece is left between them. The
    // length x is no shorter than z, hence the same holds there. A radius of 0 stands for a sharp
    // edge.
    for (double& radius : radii) radius = dice_.Chance(0.4) ? dice_.Between(0.1, 0.45) * z : 0;
    PatchBody::Loop loop;
    for (int i = 0; i < 4; ++i) {
      const int next = (i + 1) % 4;
      // The straight side stops one radius before the next corner, and the centre of the round
      // lies one radius further along the next side. For i = 0, the lower right corner, the arc
      // runs from -90 to 0 degrees. At a sharp corner the side ends in the corner and no arc is
      // added.
      const VyrMathPoint to = corners[next] - ways[i] * radii[next];
      loop.push_back({factory_.CreatePLine(plane, at(corners[i] + ways[i] * radii[i]), at(to))});
      if (radii[next] == 0) continue;
      const VyrSurParam centre = at(to + ways[next] * radii[next]);
      loop.push_back({factory_.CreatePCircle(plane, centre, radii[next], VyrPIBY2 * (i - 1), VyrPIBY2 * i)});
    }
    PatchBody parts(factory_);
    parts.AddFace(plane, {loop});
    VyrBody* const block = former_.Push(parts.MakeShell(), kY, size_.GetY());
    const VyrMathPoint foot = Pick();
    const double r = dice_.Between(1, 4);
    const int kind = dice_.Below(3);
    // The bore is 100 long and starts 50 below a place in the block, so it goes right through. The
    // pin, as high as the block, starts inside and stands out on top, and the slot is open towards
    // x and upwards.
    if (kind == 0) return shop_.Cut(block, shop_.Pin(foot - kZ * 50, kZ, r, 100));
    return kind == 1 ? shop_.Unite(block, shop_.Pin(foot, kZ, r, z)) : shop_.Cut(block, shop_.Block(foot, x, 2 * r, z));
  }
  VyrMathPoint Pick() {
    const double x = dice_.Between(0.1, 0.9), y = dice_.Between(0.1, 0.9), z = dice_.Between(0.1, 0.9);
    return {size_.GetX() * x, size_.GetY() * y, size_.GetZ() * z};
  }

  // What fails with the exact one, too, is for other searches.
  std::optional<std::pair<VyrBody*, VyrBody*>> MakeBoth(const Make& make) {
    // The exact solid goes first, and its fault ends the step for both. A fault of the joined one
    // isn't caught here and reaches the caller, as then the gaps alone make the difference.
    VyrBody* exact = nullptr;
    try {
      exact = make(exact_);
    } catch (const Workshop::Fault&) {
      return std::nullopt;
    }
    return std::pair(exact, make(joined_));
  }
  // Applies a step to both solids and keeps the results. Sizes are thrown before make is built,
  // not inside it: it runs twice, and the twins would otherwise get different tools.
  void Change(const char* what, const Make& make) {
    const auto both = MakeBoth(make);
    // What only touches may be united or not.
    if (!both || both->first == exact_ || !both->first || !both->second) return;
    // Both are replaced at once, after both results exist. FindFloor looks up the floor in exact_
    // even for the joined solid, so a new exact_ beside an old joined_ would point it to the wrong
    // place.
    std::tie(exact_, joined_) = *both;
    // Each face may be off by the order of the gap, so the room is the whole surface times this
    // distance.
    shop_.Expect(what, shop_.GetVolume(joined_), shop_.GetVolume(exact_), 4 * (gap_ + 0.001) * MeasureArea(exact_));
  }
  // Measures both results but leaves the solids as they are, unlike Change.
  void Compare(const char* what, double (*measure)(const VyrTopology*), double room, const Make& make) {
    const auto both = MakeBoth(make);
    if (both) shop_.Expect(what, measure(both->second), measure(both->first), room);
  }
  double GetRoomOfLengths() const { return 0.3 + 20 * gap_; }
  void CompareLengths(const char* what, const Make& make) { Compare(what, MeasureLength, GetRoomOfLengths(), make); }

  void AddTool() {
    const double r = dice_.Between(1, 5);
    const VyrMathPoint at = Pick();
    // The pin starts inside the block and is 50 long, while the block measures 40 at most, so it
    // comes out on the far side.
    VyrBody* const tool = dice_.Chance(0.5) ? shop_.Ball(at, r) : shop_.Pin(at, dice_.Chance(0.5) ? kX : kY, r, 50);
    const bool isCut = dice_.Chance(0.5);
    Change("tool", [&](VyrBody* body) { return isCut ? shop_.Cut(body, tool) : shop_.Unite(body, tool); });
  }
  void MoveWall() {
    const double by = dice_.Between(-3, 3);
    Change("wall", [&](VyrBody* body) { return former_.Move(body, {FindFloor(body)}, kZ * by); });
  }
  // Along one of its walls, or two.
  void LayCopy() {
    const auto part = [&] { return dice_.Chance(0.5) ? 0 : dice_.Between(0.05, 0.9); };
    // A share of 0 leaves the copy flush with the original in that direction, so their walls lie
    // in the same planes. If both x and y are 0 the copy is raised by 0.3 of the height, since it
    // would otherwise coincide with the original.
    const double x = part(), y = part(), z = x + y > 0 ? part() : 0.3;
    const VyrMathTransformation motion({}, {size_.GetX() * x, size_.GetY() * y, size_.GetZ() * z});
    const bool isCut = dice_.Chance(0.5);
    Change("copy", [&](VyrBody* body) {
      // The copy is made from the body at hand, so the joined solid meets a twin with the same
      // gaps and not an exact one.
      VyrBody* const copy = MakeMoved(body, motion);
      return isCut ? shop_.Cut(body, copy) : shop_.Unite(body, copy);
    });
  }
  void Cross() {
    // The plane goes through a place in the block, and all parts of its normal are positive, so it
    // lies aslant to each of the block's flat walls.
    const VyrMathAxis axis = VyrMathAxis::FromNormal(Pick(), Pick() - VyrMathO);
    const VyrMathVector u = axis.GetFirstDirection() * 200, v = axis.GetSecondDirection() * 200;
    VyrBody* const sheet = MakeSheet(factory_, axis.GetOrigin() - (u + v) * 0.5, u, v);
    // Where a joined sheet stands out beyond the next one the section is longer, but holds no more.
    Compare("section", MeasureArea, 0.3 + 150 * gap_, [&](VyrBody* body) {
      const VyrBody* const section = former_.Cross(body, sheet);
      for (const VyrVertex* const vertex : VyrCellsOf<VyrVertex>(section)) {
        // In a closed section each vertex joins an even number of edges. An odd number means a
        // line that ends in a gap. With the exact solid this skips the step, with the joined one
        // it counts as a fault.
        if (vertex->GetNbBoundedCells(section) % 2) throw Workshop::Fault("the section is open");
      }
      return former_.Split(sheet, body, NEGATIVE_POSITIVE_SIDE);
    });
  }
  void Project() {
    // The circle hangs 60 above a place in the block and is projected aslant, so that its image
    // can run over the side walls as well as the top.
    VyrBody* const circle = MakeArcs(factory_, VyrMathAxis(Pick() + kZ * 60), dice_.Between(1, 6), 0, Vyr2PI);
    const VyrMathVector down(dice_.Between(0.2, 0.5), dice_.Between(0.2, 0.5), -1);
    CompareLengths("projection", [&](VyrBody* body) { return former_.Project(circle, body, down); });
  }
  void InsetFloor() {
    const double inset = dice_.Between(0.2, 1);
    const auto makeOutline = [&](VyrBody* floor) { return former_.GetOutline(floor); };
    // Both floors are extracted beforehand, since their outlines are compared before any offset is
    // made. If these already differ in length, the insets would differ for that reason, and the
    // step is left out.
    VyrBody* const floors[] = {former_.Extract(exact_, {FindFloor(exact_)}),
                               former_.Extract(joined_, {FindFloor(joined_)})};
    // What a tool only grazes may be parted in one of them.
    if (std::abs(MeasureLength(makeOutline(floors[0])) - MeasureLength(makeOutline(floors[1]))) > GetRoomOfLengths())
      return;
    CompareLengths("inset", [&](VyrBody* body) {
      // The comparison yields 0 for the exact solid and 1 for the joined one, the order of the
      // array.
      VyrBody* const floor = floors[body == joined_];
      return former_.Offset(makeOutline(floor), floor, inset);
    });
  }
  // The largest of the lowest faces of the exact solid, or its twin.
  VyrFace* FindFloor(VyrBody* body) const {
    // The search runs over exact_ whichever body is asked for, so both twins get the same choice.
    // Centres of boxes within 0.1 of each other in height count as level, and then the larger area
    // wins; otherwise the lower face does.
    VyrFace* floor = nullptr;
    double lowest = 0, largest = 0;
    for (VyrFace* const face : VyrCellsOf<VyrFace>(exact_)) {
      const double level = GetBox(face).GetCenter().GetZ(), area = MeasureArea(face);
      const bool isLevel = floor && std::abs(level - lowest) < 0.1;
      if (floor && (isLevel ? area <= largest : level > lowest)) continue;
      floor = face, lowest = level, largest = area;
    }
    const VyrListPtrVyrFace faces = VyrCellsOf<VyrFace>(body);
    // The faces of the joined solid are moved copies, so the match is the one whose box is
    // nearest. For the exact solid itself the distance is 0 and the same floor, or one with an
    // equal box, comes back.
    return *std::ranges::min_element(faces, {},
                                     [&](VyrFace* face) { return GetDistance(GetBox(face), GetBox(floor)); });
  }
  static VyrMathBox GetBox(VyrFace* face) {
    VyrMathBox box;
    face->GetBoundingBox(box);
    return box;
  }
  // The sum of the distances between the low and the high corners, 0 for equal boxes. It compares
  // place and size together, where centres alone would confuse a small face with a large one round
  // it.
  static double GetDistance(const VyrMathBox& box, const VyrMathBox& other) {
    VyrMathPoint low, high, otherLow, otherHigh;
    box.GetExtremities(low, high);
    other.GetExtremities(otherLow, otherHigh);
    return low.DistanceTo(otherLow) + high.DistanceTo(otherHigh);
  }

  Workshop& shop_;
  Dice& dice_;
  Former former_;
  VyrGeoFactory& factory_;
  // The dice are thrown for the argument even if GAP is set, so the setting doesn't shift the
  // sizes that follow. This and size_ use dice_, which must stay declared above them, as members
  // are set up in that order.
  const double gap_ = GetSetting("GAP", dice_.Between(0.0005, 0.02));
  const VyrMathVector size_{20.0 + 10 * dice_.Below(3), 30, 10.0 + 5 * dice_.Below(3)};
  VyrBody *exact_ = nullptr, *joined_ = nullptr;
};

void MakeTwins(Workshop& shop, Dice& dice) {
  Twins(shop, dice).Run();
}
// The half shells of a motor's housing, parted by a wavy sheet: the upper one has a lip that the lower one leaves room
// for, both hold the motor in ribs, and a screw joins them. Put together they are the whole again.
class Housing {
public:
  Housing(Workshop& shop, Dice& dice) : shop_(shop), dice_(dice), former_(shop), factory_(*shop.GetFactory()) {}

  // Outer shape and hollow are parted by the same sheet, and each half keeps its own piece of the
  // hollow to bound ribs and bosses later. The lip comes first, while the parting still bounds
  // both shells, and the vent last.
  void Run() {
    VyrBody *const outer = Turn(0), *const inner = Turn(wall_), *const parting = MakeParting();
    for (const int side : {0, 1}) {
      const VyrHybSelectionMode kept = side == 0 ? POSITIVE_POSITIVE_SIDE : NEGATIVE_POSITIVE_SIDE;
      VyrBody* const hollow = former_.Trim(inner, parting, kept);
      halves_[side] = {Cut(former_.Trim(outer, parting, kept), hollow), hollow};
    }
    ExpectTogether("halves", shop_.GetVolume(outer) - shop_.GetVolume(inner));
    AddLip(former_.Split(parting, outer, POSITIVE_POSITIVE_SIDE));
    // Added parts must not overlap, since their volumes are summed. With a length of 60 the first
    // rib ends by 27 + 3 = 30, where the second begins at the earliest. The second ends by 39 + 3
    // = 42, and the boss starts no earlier than 60 - 3 - 10 = 47.
    AddRib(dice_.Between(0.2, 0.45) * length_);
    AddRib(dice_.Between(0.5, 0.65) * length_);
    AddScrew();
    const VyrMathPoint vent(0.4 * length_, dice_.Chance(0.5) ? 0 : dice_.Between(-0.4, 0.4) * radius_, 0);
    halves_[0].shell = Cut(halves_[0].shell, shop_.Pin(vent, kZ, dice_.Between(1, 3), 2 * radius_));
    const double volume = shop_.GetVolume(halves_[0].shell) + shop_.GetVolume(halves_[1].shell);
    // The halves must share no volume and must still fit each other after all steps, so the volume
    // of their union is the sum of both.
    shop_.Expect("together", shop_.GetVolume(Unite(halves_[0].shell, halves_[1].shell)), volume, 0.1);
  }

private:
  struct Half {
    VyrBody *shell = nullptr, *hollow = nullptr;
  };

  // Only the sums are measured, since each of these many steps takes its time.
  VyrBody* Unite(VyrBody* a, VyrBody* b) { return former_.Trim(a, b, NEGATIVE_NEGATIVE_SIDE); }
  VyrBody* Cut(VyrBody* a, VyrBody* b) { return former_.Trim(a, b, NEGATIVE_POSITIVE_SIDE); }
  VyrBody* Common(VyrBody* a, VyrBody* b) { return former_.Trim(a, b, POSITIVE_POSITIVE_SIDE); }

  // Round about x, thicker in the middle, and so much smaller all round.
  VyrBody* Turn(double in) {
    VyrPlane* const plane = factory_.CreatePlane(VyrMathPlane(VyrMathO, kX, kZ));
    const double end = length_ - in, middle = length_ / 2;
    const auto line = [&](double x0, double z0, double x1, double z1) {
      return PatchBody::Side{factory_.CreatePLine(plane, {x0, z0, plane}, {x1, z1, plane})};
    };
    double rim = radius_ - in;
    PatchBody::Side back = line(end, rim, in, rim);
    if (bow_ > 0) {
      // The radius of an arc that rises by bow_ over the whole length: for a length of 100 and a
      // bow of 5 it is (2500 + 25) / 10 = 252.5. Its top lies at radius_, so the ends are thinner
      // by the bow.
      const double bend = (middle * middle + bow_ * bow_) / (2 * bow_), low = radius_ - bend;
      // The hollow has an arc about the same centre, smaller by in, which keeps the wall equally
      // thick along the bow. As its ends are moved inwards too, their angle and height are worked
      // out anew, and the end faces take this height as rim.
      const double half = std::asin((middle - in) / (bend - in));
      rim = low + (bend - in) * std::cos(half);
      back = {factory_.CreatePCircle(plane, {middle, low, plane}, bend - in, VyrPIBY2 - half, VyrPIBY2 + half)};
    }
    PatchBody parts(factory_);
    parts.AddFace(plane, {{line(in, 0, end, 0), line(end, 0, end, rim), back, line(in, rim, in, 0)}});
    return former_.Turn(parts.MakeShell(), VyrMathAxis::FromNormal(VyrMathO, kX));
  }
  VyrBody* MakeParting() {
    const double high = dice_.Chance(0.2) ? 0 : dice_.Between(0.1, 4), wide = radius_ + 20;
    std::vector<VyrMathPoint> poles;
    // Five poles along x and four across, 20 beyond the housing on each side. The surface stays
    // between its poles, so it swings by no more than high, at most 4. A high of 0 makes it flat.
    for (int i = 0; i < 20; ++i) {
      const double turn = 2.1 * (i % 5) + 1.3 * (i / 5);
      poles.emplace_back(-20 + (length_ + 40) / 4 * (i % 5), wide * (i / 5 - 1.5) / 1.5, high * std::sin(turn));
    }
    return MakeSurfaceBody(factory_, factory_.CreateNurbsSurface(4, {0, 1}, {5, 5}, 3, {0, 1}, {4, 4}, poles));
  }

  void ExpectTogether(const char* what, double volume) {
    shop_.Expect(what, shop_.GetVolume(halves_[0].shell) + shop_.GetVolume(halves_[1].shell), volume, 0.1);
  }
  // Along the outline, or as a tongue in the middle of the wall.
  void AddLip(VyrBody* field) {
    VyrBody* const outline = former_.GetOutline(field);
    // The field spans the whole section, hollow included, so this line runs inside the wall at 0.6
    // of its thickness. The band is then the outer part of the wall, or with the second split a
    // tongue: for a wall of 2.5, from 0.75 to 1.5.
    VyrBody* const inside = former_.Offset(outline, field, 0.6 * wall_);
    VyrBody* band = former_.Split(field, inside, NEGATIVE_POSITIVE_SIDE);
    if (dice_.Chance(0.5)) {
      band = former_.Split(band, former_.Offset(outline, field, 0.3 * wall_), POSITIVE_POSITIVE_SIDE);
    }
    const double before = shop_.GetVolume(halves_[0].shell) + shop_.GetVolume(halves_[1].shell);
    VyrBody* const layer = former_.Push(band, kZ * -1, dice_.Between(0.5, 1.5));
    // The lip is just what the layer has in common with the lower shell. The upper half gains it
    // and the lower one loses it, so the sum of the volumes stays the same.
    VyrBody* const lip = Common(halves_[1].shell, layer);
    halves_[0].shell = Unite(halves_[0].shell, lip);
    halves_[1].shell = Cut(halves_[1].shell, lip);
    ExpectTogether("with a lip", before);
  }
  // What of it lies within the walls.
  void AddToBoth(const char* what, VyrBody* part) {
    double volume = shop_.GetVolume(halves_[0].shell) + shop_.GetVolume(halves_[1].shell);
    for (Half& half : halves_) {
      // Each half takes the piece that lies in its own hollow, so the part is cut to the shape of
      // the walls and divided along the parting at once. The hollows aren't reduced by what is
      // added, hence parts that overlap would be counted twice.
      VyrBody* const inside = Common(part, half.hollow);
      volume += shop_.GetVolume(inside);
      half.shell = Unite(half.shell, inside);
    }
    ExpectTogether(what, volume);
  }
  void AddRib(double x) {
    // The plate is larger than the housing all round, and its outline comes from the hollow. The
    // pin for the bore sticks out by 1 on both sides of the plate.
    const double bore = dice_.Between(0.4, 0.7) * radius_, thick = dice_.Between(1, 3), wide = 2 * radius_ + 10;
    VyrBody* const plate =
        Cut(shop_.Block({x, -wide / 2, -wide / 2}, thick, wide, wide), shop_.Pin({x - 1, 0, 0}, kX, bore, thick + 2));
    AddToBoth("with a rib", plate);
  }
  void AddScrew() {
    // At a distance of one radius the boss just touches the inner face of the end wall along a
    // line, and at 1.5 radii a narrow slit stays between them.
    const double radius = dice_.Between(2.5, 4), x = length_ - wall_ - (dice_.Chance(0.3) ? radius : 1.5 * radius);
    const double y = dice_.Chance(0.5) ? 0 : dice_.Between(-0.5, 0.5) * radius_, deep = 0.4 * radius_;
    VyrBody* const boss = shop_.Pin({x, y, -2 * radius_}, kZ, radius, 4 * radius_);
    AddToBoth("with a boss", boss);
    const double before = shop_.GetVolume(halves_[0].shell) + shop_.GetVolume(halves_[1].shell);
    // The hole reaches equally far to both sides of z = 0 and has 0.4 of the boss's radius, so its
    // section is 0.16 * pi * radius^2. Both halves are cut with the same pin.
    VyrBody* const hole = shop_.Pin({x, y, -deep}, kZ, 0.4 * radius, 2 * deep);
    for (Half& half : halves_) half.shell = Cut(half.shell, hole);
    ExpectTogether("with a blind hole", before - VyrPI * 0.16 * radius * radius * 2 * deep);
  }

  Workshop& shop_;
  Dice& dice_;
  Former former_;
  VyrGeoFactory& factory_;
  // These members draw from dice_ while the object is set up, so their order decides which throw
  // each one gets, and dice_ has to stand before them.
  const double length_ = dice_.Between(60, 140), radius_ = dice_.Between(20, 40), wall_ = dice_.Between(2, 3);
  const double bow_ = dice_.Chance(0.3) ? 0 : dice_.Between(2, 8);
  Half halves_[2];  // above and below
};

void MakeHousing(Workshop& shop, Dice& dice) {
  Housing(shop, dice).Run();
}

// The box of a wing: free-form skins round a nose, hollow, tapered and twisted. Its parts are cut and added where faces
// run into each other smoothly, and where what is cut lies in a skin already.
class Wing {
public:
  Wing(Workshop& shop, Dice& dice) : shop_(shop), dice_(dice), former_(shop), factory_(*shop.GetFactory()) {}

  // The same recipe gives the wing and its hollow, the latter smaller by the wall at the covers
  // and the back. Both rooms end at 0 and length_, so the hollow is open at root and tip. Of the
  // five steps two are done, and some of them change skin_ for the next.
  void Run() {
    for (int part = 0; part < 3; ++part) outer_[part] = MakeSurface(part);
    VyrBody* const solid = former_.Trim(MakeRoom(0, length_, 0), MakeCover(0), NEGATIVE_POSITIVE_SIDE);
    inner_ = former_.Trim(MakeRoom(0, length_, wall_), MakeCover(wall_), NEGATIVE_POSITIVE_SIDE);
    skin_ = shop_.Cut(solid, inner_);
    constexpr void (Wing::*kSteps[])() = {&Wing::AddRib, &Wing::CutNose, &Wing::AddOther, &Wing::SetRivet, &Wing::Line};
    for (int i = 0; i < 2; ++i) (this->*kSteps[dice_.Below(5)])();
  }

private:
  // Places on the lower skin from the back to the nose, round it, and on the upper one, at a share of the length.
  std::vector<VyrMathPoint> GetPoles(int part, double share) const {
    constexpr double kAlong[] = {0.03, 0.12, 0.35, 0.6, 0.85, 1}, kHigh[] = {0.28, 0.52, 0.68, 0.42, 0.3, 0.2};
    constexpr double kBulge = 0.5;
    // The size shrinks evenly towards the tip: with a taper of 0.5 it is 0.75 halfway. The twist
    // turns the section about a quarter of its width, as x is measured from there, before sweep
    // and rise move it.
    const double size = 1 - share * (1 - taper_), turn = share * twist_;
    const auto at = [&](int i, int side) {
      const double x = wide_ * size * (kAlong[i] - 0.25), z = wide_ * size * side * thick_ * kHigh[i];
      return VyrMathPoint(x * std::cos(turn) + z * std::sin(turn) + share * sweep_, share * length_,
                          z * std::cos(turn) - x * std::sin(turn) + share * rise_);
    };
    if (part == 1) {
      const VyrMathPoint low = at(0, -1), high = at(0, 1);
      // The two inner poles continue the first legs of the lower and the upper skin backwards. The
      // legs on both sides of each seam thus lie on one line, and the nose passes into the skins
      // without a kink.
      return {low, low - (at(1, -1) - low) * kBulge, high - (at(1, 1) - high) * kBulge, high};
    }
    std::vector<VyrMathPoint> poles;
    // The lower skin runs from the back to the nose and the upper one from the nose to the back.
    // With the nose between them the three surfaces follow each other end to end, all in one
    // sense.
    for (int i = 0; i < 6; ++i) poles.push_back(part == 0 ? at(5 - i, -1) : at(i, 1));
    return poles;
  }
  // Straight from end to end, and somewhat longer than the wing.
  VyrSurface* MakeSurface(int part) {
    std::vector<VyrMathPoint> poles;
    const std::vector<VyrMathPoint> root = GetPoles(part, 0), tip = GetPoles(part, 1);
    // Root and tip are prolonged by a twentieth in a straight line, so that the skins stick out
    // beyond the room that trims them and no edges fall together at the ends.
    for (const double share : {-0.05, 1.05}) {
      for (std::size_t i = 0; i < root.size(); ++i) poles.push_back(root[i] + (tip[i] - root[i]) * share);
    }
    const int count = static_cast<int>(root.size());
    const double across = part == 1 ? 0.1 * wide_ : wide_;
    return factory_.CreateNurbsSurface(count - 1, {0, across}, {count, count}, 1, {0, length_}, {2, 2}, poles);
  }
  VyrBody* MakeCover(double depth) {
    VyrListPtrVyrBody sheets;
    for (VyrSurface* const surface : outer_) {
      // The hollow uses parallels of the same surfaces on their inner side. Where the nose runs
      // smoothly into the skins these still meet, so they can be joined like the outer ones.
      sheets.Append(MakeSurfaceBody(factory_, depth == 0 ? surface : factory_.CreateOffsetSurface(surface, -depth)));
    }
    return former_.Join(sheets, 0.01);
  }
  // All between two places along the wing, and between a share of its width and the same at the tip.
  VyrBody* MakeRoom(double from, double to, double wall, double share = 0.9) {
    // The back wall follows taper and sweep in a straight line, with the width measured from the
    // same quarter as in GetPoles. At the root, 0.9 of a width of 300 lies at x = 195. The other
    // sides are 3 widths away, where they don't touch the wing.
    const auto at = [&](double y) {
      const double part = y / length_;
      return (share - 0.25) * wide_ * (1 - part * (1 - taper_)) + part * sweep_ - wall;
    };
    const double far = 3 * wide_;
    return shop_.Prism({{-far, from, -far}, {at(from), from, -far}, {at(to), to, -far}, {-far, to, -far}},
                       kZ * 2 * far);
  }
  // A place where the nose meets the upper skin.
  VyrMathPoint GetSeam(double share) const {
    // The seam goes straight from root to tip as the surfaces do. GetPoles at the share in
    // question would turn the section by the twist and give a point beside the surface.
    const VyrMathPoint root = GetPoles(2, 0)[0], tip = GetPoles(2, 1)[0];
    return root + (tip - root) * share;
  }

  // With a flange along the skin, which it leaves or enters by the wing's taper.
  void AddRib() {
    const double y = dice_.Between(0.1, 0.9) * length_;
    VyrBody* const plane = shop_.Sheet({-3 * wide_, y, -3 * wide_}, kZ * 6 * wide_, kX * 6 * wide_);
    // The piece of the plane within the hollow has the skin's inner face as its outline. Web and
    // flange both start from this plane and share the inset line, the web 2 and the flange 6 deep
    // along y. The result isn't kept, so later steps go on without the rib.
    VyrBody* const rib = former_.Split(plane, inner_, POSITIVE_POSITIVE_SIDE);
    VyrBody* const inset = former_.Offset(former_.GetOutline(rib), rib, dice_.Between(1, 4));
    VyrBody* const web = former_.Push(former_.Split(rib, inset, POSITIVE_POSITIVE_SIDE), kY, 2);
    VyrBody* const flange = former_.Push(former_.Split(rib, inset, NEGATIVE_POSITIVE_SIDE), kY, 6);
    shop_.Unite(skin_, shop_.Unite(web, flange));
  }
  // Along the seam.
  void CutNose() {
    const VyrMathPoint root = GetSeam(-0.1);
    // The part of kZ along the seam is taken away, which leaves a direction square to it. The
    // sheet spanned by both contains the whole seam and goes beyond its ends, so the cut follows
    // the edges between nose and skin.
    const VyrMathVector along = GetSeam(1.1) - root, up = kZ - along * ((along * kZ) / (along * along));
    shop_.Part(skin_, shop_.Sheet(root - up * wide_, along, up * 3 * wide_));
  }
  // The wing of the other side.
  void AddOther() {
    // Both wings touch in the plane y = 0 with equal sections that are mirror images, so the union
    // has to join them along whole faces and edges.
    const VyrMathTransformation mirror({kX, kY * -1, kZ}, {});
    shop_.Unite(skin_, MakeMoved(skin_, mirror));
  }
  // Its axis on the seam, or so far beside it that it touches.
  void SetRivet() {
    const double share = dice_.Between(0.1, 0.9), radius = dice_.Between(0.5, 3);
    const VyrMathVector along = GetSeam(1) - GetSeam(0);
    // Seam and first leg of the upper skin's poles both touch the surface at the seam, so their
    // product is its normal there. The direction beside lies in the skin, square to the seam.
    VyrMathVector normal = along ^ (GetPoles(2, share)[1] - GetPoles(2, share)[0]);
    normal.Normalize();
    VyrMathVector beside = normal ^ along;
    beside.Normalize();
    // Moved aside by its own radius the hole touches the seam without crossing it, else the seam
    // goes through its middle. The pin reaches 6 to both sides of the skin, more than the wall's
    // 1.2.
    const VyrMathPoint at = GetSeam(share) + beside * (dice_.Chance(0.4) ? radius : 0);
    skin_ = shop_.Cut(skin_, shop_.Pin(at - normal * 6, normal, radius, 12));
  }
  // A second layer inside.
  void Line() {
    VyrBody* const room = MakeRoom(0, length_, wall_);
    // What remains of the hollow below a cover that lies 0.5 to 1 deeper. Cutting it from inner_
    // leaves a layer of this thickness against the skin. The room is the same as that of the
    // hollow, so the layer gets no back wall.
    VyrBody* const rest = former_.Trim(room, MakeCover(wall_ + dice_.Between(0.5, 1)), NEGATIVE_POSITIVE_SIDE);
    skin_ = shop_.Unite(skin_, shop_.Cut(inner_, rest));
  }

  Workshop& shop_;
  Dice& dice_;
  Former former_;
  VyrGeoFactory& factory_;
  const double wide_ = dice_.Between(250, 400), length_ = dice_.Between(200, 600), thick_ = dice_.Between(0.1, 0.18);
  const double taper_ = dice_.Chance(0.2) ? 1 : dice_.Between(0.5, 1), twist_ = dice_.Between(-0.08, 0.04);
  const double sweep_ = dice_.Between(-20, 80), rise_ = dice_.Between(0, 40), wall_ = dice_.Between(0.5, 1.2);
  VyrSurface* outer_[3] = {};
  VyrBody *inner_ = nullptr, *skin_ = nullptr;
};

void MakeWing(Workshop& shop, Dice& dice) {
  Wing(shop, dice).Run();
}
}  // namespace

int main(int argc, char** argv) {
  // Each product is found by its name here, which is what the PRODUCT setting refers to, and comes
  // with the function that builds and checks one of its kind.
  return SearchProducts(argc, argv,
                        {{"bonnet", MakeBonnet},
                         {"bottle", MakeBottle},
                         {"bracket", MakeBracket},
                         {"gasket", MakeGasket},
                         {"housing", MakeHousing},
                         {"pressing", MakePressing},
                         {"twins", MakeTwins},
                         {"wing", MakeWing}});
}
