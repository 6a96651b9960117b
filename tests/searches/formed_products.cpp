// Products made by operators of all kinds, each with sizes from the dice: bodies that are swept, embossed within a
// parallel of a face's outline, engraved, and get their faces moved; panels that are joined, healed, parted and
// flanged. Nearly all sizes follow from closed forms. PRODUCT=name takes one of them only.
#include <cmath>

#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "JoinedSheets.h"
#include "PatchBody.h"
#include "QuillonCuts.h"
#include "QuillonFlexible.h"
#include "QuillonHealing.h"
#include "QuillonJoin.h"
#include "QuillonParallel.h"
#include "QuillonPersistent.h"
#include "QuillonProjection.h"
#include "QuillonSweep.h"
#include "Search.h"
#include "TestBodies.h"
#include "VyrMathConstants.h"
#include "VyrPCircle.h"
#include "VyrPLine.h"
#include "VyrPlane.h"
#include "VyrTopGeodesicDistanceTool.h"
#include "WavySheets.h"

namespace {
const VyrMathVector kX(1, 0, 0), kY(0, 1, 0), kZ(0, 0, 1);
constexpr double kRoom = 0.02;  // of lengths, beside the resolution at each end

// Runs operators on one product. Results are checked, and refusals tell their step.
class Former {
public:
  explicit Former(Workshop& shop) : factory_(*shop.GetFactory()) {}

  VyrBody* Push(VyrBody* profile, const VyrMathVector& along, double height) {
    return Sweep("push", std::make_unique<VyrPrismBasic>(&factory_, &data_, profile, along, 0, height));
  }
  VyrBody* Turn(VyrBody* profile, const VyrMathAxis& axis) {
    return Sweep("turn", std::make_unique<VyrRevolBasic>(&factory_, &data_, profile, axis, 0, Vyr2PI, 0));
  }
  VyrBody* Extract(VyrBody* body, const VyrListPtrVyrCell& faces) {
    return Run("extraction", [&] { return VyrCreateExtractCellsOpe(&factory_, &data_, body, faces); });
  }
  VyrBody* GetOutline(VyrBody* shell) {
    return Run("outline",
               [&] { return VyrCreateTopBoundary(&factory_, &data_, shell, nullptr, nullptr, NO_CONTINUITY); });
  }
  VyrBody* Project(VyrBody* wire, VyrBody* shell, VyrMathDirection along) {
    return Run("projection", [&] { return VyrCreateTopProject(&factory_, &data_, wire, shell, &along); });
  }
  VyrBody* Split(VyrBody* shell, VyrBody* cutter, VyrHybSelectionMode side) {
    return Run("split",
               [&] { return VyrCreateTopSplitShell(&factory_, &data_, shell, cutter, side, NO_EXTRAPOLATION); });
  }
  VyrBody* Join(VyrListPtrVyrBody sheets, double tolerance) {
    return Run("join", [&] {
      VyrHybAssemble* const join = VyrCreateTopAssemble(&factory_, &data_, &sheets);
      join->SetTolerance(tolerance);
      return join;
    });
  }
  VyrBody* Heal(VyrBody* body) {
    return Run("healing", [&] {
      VyrTopHealOperator* const heal = VyrCreateTopHealOperator(&factory_, &data_, body);
      heal->SetGlobalHealing(1);
      return heal;
    });
  }
  VyrBody* Move(VyrBody* body, VyrListPtrVyrFace faces, const VyrMathVector& by) {
    return Run("move", [&] {
      VyrTopFlexiblePlus* const move = VyrCreateFlexiblePlusOperator(&factory_, &data_, body);
      move->SetFacesTransfo(faces, VyrMathTransformation({}, by));
      return move;
    });
  }
  // Measured along the shell, to the left of the wires for side 1.
  VyrBody* Offset(VyrBody* wires, VyrBody* shell, double distance, short side = 1, int corners = VyrExtrapolTangency) {
    const double places[] = {0, 1}, distances[] = {distance, distance};
    VyrLaw* const law = factory_.CreateInterpolatedLaw(2, places, distances);
    const std::unique_ptr<VyrDistanceTool> tool(VyrCreateTopGeodesicDistanceTool(&factory_, &data_, side, law));
    const std::unique_ptr<VyrExtrapolParallelTool> joints(
        CreateExtrapolParallelTool(&factory_, &data_, tool.get(), shell, corners));
    return Run("parallel", [&] { return VyrCreateTopParallel(joints.get(), wires); });
  }

private:
  template <class Make>
  static VyrBody* Run(const char* what, const Make& make) {
    try {
      const std::unique_ptr<std::remove_pointer_t<decltype(make())>> op(make());
      op->Run();
      return Check(what, op->GetResult());
    } catch (const VyrError& error) {
      throw Workshop::Fault(std::string("R ") + what + ": " + error.what());
    }
  }
  static VyrBody* Sweep(const char* what, std::unique_ptr<VyrSweepBasic> sweep) {
    sweep->SetSurfacicResult(0);
    return Run(what, [&] { return sweep.release(); });
  }
  static VyrBody* Check(const std::string& what, VyrBody* body) {
    if (!body) throw Workshop::Fault(what + " gives nothing");
    if (const std::string faults = FindFaults(body); !faults.empty()) throw Workshop::Fault(what + ": " + faults);
    return body;
  }

  VyrGeoFactory& factory_;
  VyrTopData data_;
};

// A strip with two legs and a round bend between them, in profile along x and z.
struct Strip {
  double first, second, thick, inner, bend;  // lengths of the legs, radius inside the bend, its angle

  // On the second leg, above its outer face.
  VyrMathPoint At(double along, double above) const {
    const double sine = std::sin(bend), cosine = std::cos(bend), out = inner + thick;
    return VyrMathPoint(first + (out - above) * sine + along * cosine, 0, out - (out - above) * cosine + along * sine);
  }
  VyrBody* MakeProfile(VyrGeoFactory& factory) const {
    VyrPlane* const plane = factory.CreatePlane(VyrMathPlane(VyrMathO, kX, kZ));
    const auto at = [&](const VyrMathPoint& point) { return VyrSurParam(point.GetX(), point.GetZ(), plane); };
    const auto line = [&](const VyrSurParam& a, const VyrSurParam& b) {
      return PatchBody::Side{factory.CreatePLine(plane, a, b)};
    };
    const auto arc = [&](double radius, short sense) {
      const VyrSurParam centre(first, thick + inner, plane);
      return PatchBody::Side{factory.CreatePCircle(plane, centre, radius, -VyrPIBY2, bend - VyrPIBY2), sense};
    };
    PatchBody parts(factory);
    const VyrSurParam foot(0, 0, plane), low(first, 0, plane), high(first, thick, plane), top(0, thick, plane);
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
  double volume = wide * thick * (strip.first + strip.second + strip.bend * (strip.inner + thick / 2));
  shop.Expect("strip", shop.GetVolume(bracket), volume, 0.001 * volume);

  // The outline of the floor, 3 inwards, holds a field that goes down by 2.
  const double inset = 3, deep = 2;
  const VyrMathPoint middle(strip.first / 2, wide / 2, 0);
  bracket = shop.Cut(bracket, shop.Pin(middle - kZ, kZ, hole, thick + 2));
  VyrBody* const floor = former.Extract(bracket, {CellAt<VyrFace>(bracket, middle)});
  VyrBody* const inner = former.Offset(former.GetOutline(floor), floor, inset);
  VyrBody* const field = former.Split(floor, inner, POSITIVE_POSITIVE_SIDE);
  const double area = (strip.first - 2 * inset) * (wide - 2 * inset) - VyrPI * (hole + inset) * (hole + inset);
  shop.Expect("field", MeasureArea(field), area, kRoom * 4 * wide);
  volume = shop.GetVolume(bracket);
  bracket = shop.Unite(bracket, former.Push(field, kZ * -1, deep));
  shop.Expect("raised", shop.GetVolume(bracket), volume + area * deep, kRoom * 8 * wide);

  const double longer = dice.Between(1, 10);
  volume = shop.GetVolume(bracket);
  VyrFace* const end = CellAt<VyrFace>(bracket, {0, wide / 2, thick / 2});
  bracket = former.Move(bracket, {end}, kX * -longer);
  shop.Expect("longer", shop.GetVolume(bracket), volume + longer * thick * wide, kRoom * wide);

  const VyrMathVector out(-std::sin(strip.bend), 0, std::cos(strip.bend));
  bracket = shop.Cut(bracket, shop.Pin(strip.At(strip.second / 2, -1) + kY * (wide / 2), out, hole, thick + 2));
  const VyrMathPoint corner(strip.first + strip.inner * std::tan(strip.bend / 2), 0, thick);
  const double arm = strip.inner * std::tan(strip.bend / 2) + dice.Between(3, 8);
  const VyrMathVector by = kY * (wide / 2 - 1), up(std::cos(strip.bend), 0, std::sin(strip.bend));
  bracket = shop.Unite(bracket, shop.Prism({corner + by, corner + up * arm + by, corner - kX * arm + by}, kY * 2));
  bracket = shop.Cut(bracket, shop.Pin({strip.first, 4, -5}, kZ, 2, thick + 6));
  shop.Part(bracket, shop.Sheet({-50, wide / 2, -50}, kX * 200, kZ * 200));
  shop.Part(bracket, shop.Sheet({strip.first, -50, -50}, kY * 200, kZ * 200));
}

// A turned bottle with a ring on its neck. A field of its wall is engraved, and a frame goes round it.
void MakeBottle(Workshop& shop, Dice& dice) {
  Former former(shop);
  const double radius = dice.Between(20, 35), body = dice.Between(40, 70), neck = dice.Between(8, 12),
               shoulder = dice.Between(5, 20), wall = dice.Between(2, 3);
  const double levels[] = {body, body + shoulder, body + shoulder + 15};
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
  const auto getVolume = [&](double in, double from) {
    const double a = radius - in, b = neck - in;
    return VyrPI * (a * a * (levels[0] - from) + (a * a + a * b + b * b) * shoulder / 3 + b * b * 15);
  };
  VyrBody* bottle = shop.Cut(turn(0, 0), turn(wall, wall));
  shop.Expect("bottle", shop.GetVolume(bottle), getVolume(0, 0) - getVolume(wall, wall), 0.001 * getVolume(0, 0));
  bottle = shop.Unite(bottle, shop.Ring({0, 0, levels[1] + 7}, kZ, neck, dice.Between(0.5, 1.5)));

  // Seen along a way that may meet the edges of the wall.
  const double angle = dice.Chance(0.3) ? VyrPIBY2 * dice.Below(4) : dice.Between(0, Vyr2PI);
  const VyrMathVector out(std::cos(angle), std::sin(angle), 0), aside = kZ ^ out;
  const double wide = radius * dice.Between(0.3, 1), high = body * dice.Between(0.3, 0.6), deep = 0.4 * wall;
  VyrListPtrVyrCell walls;
  for (VyrFace* const face : VyrCellsOf<VyrFace>(bottle)) {
    VyrMathBox box;
    face->GetBoundingBox(box);
    const double size = box.GetSize().GetX() + box.GetSize().GetY();
    if (size > 3 * radius - 1 && std::abs(box.GetSize().GetZ() - body) < 0.01) walls.Append(face);
  }
  VyrBody* const skin = former.Extract(bottle, walls);
  shop.Expect("wall", MeasureArea(skin), Vyr2PI * radius * body, 1);
  const VyrMathPoint foot = VyrMathPoint(0, 0, (body - high) / 2) - aside * (wide / 2);
  VyrBody* const beam = shop.Prism(
      {foot, foot + out * (2 * radius), foot + out * (2 * radius) + kZ * high, foot + kZ * high}, aside * wide);
  VyrBody* const field = former.Split(skin, beam, POSITIVE_POSITIVE_SIDE);
  const double bent = 2 * radius * std::asin(wide / 2 / radius);
  shop.Expect("field", MeasureArea(field), bent * high, kRoom * (wide + high));
  const double volume = shop.GetVolume(bottle);
  bottle = shop.Cut(bottle, former.Push(field, out * -1, deep));
  shop.Expect("engraved", shop.GetVolume(bottle), volume - wide * high * deep, kRoom * (wide + high) * deep);

  VyrBody* const frame = former.Offset(former.GetOutline(field), skin, 2, -1);
  shop.Expect("frame", MeasureLength(frame), 2 * (bent + high) + 16, kRoom);
  const double lower = dice.Between(2, 10);
  const double before = shop.GetVolume(bottle);
  VyrFace* const inside = CellAt<VyrFace>(bottle, {0, 0, wall});
  bottle = former.Move(bottle, {inside}, kZ * lower);
  shop.Expect("higher floor", shop.GetVolume(bottle), before + VyrPI * (radius - wall) * (radius - wall) * lower, 1);
  shop.Part(bottle, shop.Sheet(VyrMathPoint(0, 0, -50) - out * 100, out * 200, kZ * 200));
  shop.Part(bottle, shop.Sheet({-100, -100, levels[0]}, kX * 200, kY * 200));
}

// Panels of a dome, joined over gaps and healed, with a round hole, a rim along the border and a flange under it.
void MakeBonnet(Workshop& shop, Dice& dice) {
  Former former(shop);
  VyrGeoFactory& factory = *shop.GetFactory();
  const double length = dice.Between(700, 1400), width = dice.Between(700, 1400), gap = dice.Between(0.002, 0.05);
  const double x = length * dice.Between(0.3, 0.7), y = width * dice.Between(0.3, 0.7);
  const auto slip = [&] { return dice.Between(-0.25, 0.25) * gap; };
  VyrListPtrVyrBody panels;
  for (const auto& [left, right] : {std::pair(0.0, x), {x, length}}) {
    for (const auto& [front, rear] : {std::pair(0.0, y), {y, width}}) {
      panels.Append(MakePartOfDome(factory, length, width, {left + slip(), front + slip(), 0},
                                   {right + slip(), rear + slip(), 0}));
    }
  }
  VyrBody* bonnet = former.Join(panels, 2 * gap);
  const double area = MeasureArea(bonnet), room = 4 * gap * (length + width);
  if (dice.Chance(0.5)) bonnet = former.Heal(bonnet);
  shop.Expect("healed", MeasureArea(bonnet), area, room);

  const double radius = dice.Between(40, 80);
  const VyrMathPoint lamp(dice.Chance(0.5) ? x : dice.Between(150, length - 150), dice.Between(150, width - 150), 500);
  VyrBody* const circle = MakeArcs(factory, VyrMathAxis(lamp), radius, 0, Vyr2PI);
  VyrBody* const image = former.Project(circle, bonnet, kZ * -1);
  VyrBody *const left = former.Split(bonnet, image, POSITIVE_POSITIVE_SIDE), *const right = former.Split(
                                                                                 bonnet, image, NEGATIVE_POSITIVE_SIDE);
  shop.Expect("with and without the hole", MeasureArea(left) + MeasureArea(right), area, room);

  VyrBody* const border = former.GetOutline(bonnet);
  const double around = MeasureLength(border), inset = dice.Between(5, 30);
  VyrBody* const line = former.Offset(border, bonnet, inset);
  shop.Expect("inset", MeasureLength(line), around - 8 * inset, 0.5 * inset);
  VyrBody *const field = former.Split(bonnet, line, POSITIVE_POSITIVE_SIDE), *const rim = former.Split(
                                                                                 bonnet, line, NEGATIVE_POSITIVE_SIDE);
  shop.Expect("field and rim", MeasureArea(field) + MeasureArea(rim), area, room);
  VyrBody* const second = former.Offset(former.GetOutline(field), field, 7);
  shop.Expect("second inset", MeasureLength(second), around - 8 * (inset + 7), 0.5 * (inset + 7));

  const double high = dice.Between(10, 40);
  VyrBody* const flange = former.Push(border, kZ * -1, high);
  VyrBody* const whole = former.Join({bonnet, flange}, 2 * gap);
  shop.Expect("flanged", MeasureArea(whole), area + MeasureArea(flange), room);
}

// A gasket of a curved cover: a frame between two insets of its outline, with bolt holes, thickened and made longer.
void MakeGasket(Workshop& shop, Dice& dice) {
  Former former(shop);
  VyrGeoFactory& factory = *shop.GetFactory();
  const double radius = dice.Between(60, 300), wide = radius * dice.Between(0.5, 2), high = dice.Between(60, 150);
  const double turn = dice.Chance(0.3) ? VyrPIBY4 * dice.Below(8) : dice.Between(0, Vyr2PI), half = wide / 2 / radius;
  const VyrMathVector out(std::cos(turn), std::sin(turn), 0), aside = kZ ^ out;
  VyrBody* const arc = MakeArcs(factory, VyrMathAxis(VyrMathO), radius, turn - half, turn + half);
  VyrBody* const cover = former.Push(arc, kZ, high);
  shop.Expect("cover", MeasureArea(cover), wide * high, kRoom * (wide + high));

  // Bored aslant, holes are longer on the cover: they must not part the frame.
  const double rim = dice.Between(1, 4), band = dice.Between(6, 10), bolt = dice.Between(1, 2) * std::cos(half);
  const auto getArea = [&](double inset) { return (wide - 2 * inset) * (high - 2 * inset); };
  const auto getSeen = [&](double inset) { return 2 * radius * std::sin(half - inset / radius) * (high - 2 * inset); };
  VyrBody* const field =
      former.Split(cover, former.Offset(former.GetOutline(cover), cover, rim), POSITIVE_POSITIVE_SIDE);
  shop.Expect("field", MeasureArea(field), getArea(rim), kRoom * (wide + high));
  VyrBody* const window = former.Offset(former.GetOutline(field), field, band);
  VyrBody* gasket = former.Split(field, window, NEGATIVE_POSITIVE_SIDE);
  shop.Expect("frame", MeasureArea(gasket), getArea(rim) - getArea(rim + band), 2 * kRoom * (wide + high));

  const double middle = rim + band / 2;
  for (const double z : {middle, high / 2, high - middle}) {
    for (const int side : {-1, 1}) {
      const double at = side * (half - middle / radius);
      const VyrMathPoint centre =
          VyrMathPoint(0, 0, z) + out * (radius * std::cos(at) + 5) + aside * (radius * std::sin(at));
      VyrBody* const circle = MakeArcs(factory, VyrMathAxis(centre, aside, kZ, out), bolt, 0, Vyr2PI);
      const double before = MeasureArea(gasket);
      VyrBody* const image = former.Project(circle, gasket, out * -1);
      VyrBody *const left = former.Split(gasket, image, POSITIVE_POSITIVE_SIDE), *const right = former.Split(
                                                                                     gasket, image,
                                                                                     NEGATIVE_POSITIVE_SIDE);
      shop.Expect("with and without the hole", MeasureArea(left) + MeasureArea(right), before, kRoom * 8 * bolt);
      gasket = MeasureArea(left) > MeasureArea(right) ? left : right;
    }
  }
  // A bead in its middle, round the holes, too.
  VyrBody* const bead = former.Offset(former.GetOutline(gasket), gasket, 0.4);
  VyrBody *const inner = former.Split(gasket, bead, POSITIVE_POSITIVE_SIDE), *const edge = former.Split(
                                                                                 gasket, bead, NEGATIVE_POSITIVE_SIDE);
  shop.Expect("bead and edge", MeasureArea(inner) + MeasureArea(edge), MeasureArea(gasket), 4 * kRoom * (wide + high));

  const double thick = dice.Between(1, 3), longer = dice.Between(0.5, 3);
  const double seen = getSeen(rim) - getSeen(rim + band) - 6 * VyrPI * bolt * bolt;
  VyrBody* solid = former.Push(gasket, out, thick);
  shop.Expect("solid", shop.GetVolume(solid), seen * thick, 4 * kRoom * (wide + high) * thick);
  VyrListPtrVyrFace top;  // a piece for each edge of the inset
  for (VyrFace* const face : VyrCellsOf<VyrFace>(solid)) {
    VyrMathBox box;
    VyrMathPoint low, up;
    face->GetBoundingBox(box);
    box.GetExtremities(low, up);
    if (low.GetZ() > high - rim - 0.01) top.Append(face);
  }
  solid = former.Move(solid, top, kZ * longer);
  const double strip = 2 * radius * std::sin(half - rim / radius) * longer;
  shop.Expect("longer", shop.GetVolume(solid), (seen + strip) * thick, 4 * kRoom * (wide + high) * thick);
  shop.Part(solid, shop.Sheet(VyrMathPoint(0, 0, high / 2) - out * 500 - aside * 500, out * 1000, aside * 1000));
}
}  // namespace

int main(int argc, char** argv) {
  return SearchProducts(
      argc, argv, {{"bonnet", MakeBonnet}, {"bottle", MakeBottle}, {"bracket", MakeBracket}, {"gasket", MakeGasket}});
}
