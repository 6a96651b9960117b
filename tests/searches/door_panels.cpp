// Inner panels of doors: free-form patches joined over gaps and mostly healed, cut to an outline, with windows, beads
// round these and along a geodesic, and a folded flange. As solids they get towers for clips that end on their skins,
// and a mould that is parted in the middle of the sheet. Areas and volumes follow from those of the parts.
#include <algorithm>
#include <cmath>
#include <utility>

#include "BodyMeasures.h"
#include "Former.h"
#include "MovedBody.h"
#include "QuillonConstruction.h"
#include "QuillonGeodesic.h"
#include "TestBodies.h"

namespace {
// Builds a random door panel step by step and holds the area or volume after the main steps
// against the sum of its parts. Patches are joined to a sheet, which is cut to its outline and
// windows and gets raised beads; the plain sheet from before the beads is kept for the flange and
// the solid. The steps hand on their work in members, so their order in Run matters: the solid
// needs the plain sheet and the recorded beads, and the mould needs the finished solid with its
// expected volume.
const VyrMathVector kX(1, 0, 0), kY(0, 1, 0), kZ(0, 0, 1);
// Outlines and points are laid out at this height and projected straight down on the panel.
constexpr double kAbove = 1000;

class Door {
public:
  Door(Workshop& shop, Dice& dice) : shop_(shop), dice_(dice), former_(shop), factory_(*shop.GetFactory()) {}

  void Run() {
    JoinPatches();
    const double margin = 10, round = dice_.Between(20, 60);
    const VyrMathPoint middle(long_ / 2, wide_ / 2, kAbove);
    // Only the inside is kept, which takes off the uneven edges of the joined patches, 10 wide on
    // each side.
    panel_ = Cut("outline", middle, long_ - 2 * margin, wide_ - 2 * margin, round, 0).first;
    VyrBody* windows[2];
    for (const int i : {0, 1}) {
      const double x = dice_.Between(60, 100), y = dice_.Between(50, 90), corner = dice_.Between(6, 20);
      const double turn = dice_.Chance(0.5) ? 0 : dice_.Between(-0.3, 0.3);
      // Each window sits on a joint along x. In half of the cases it is also on the one along y,
      // where four patches meet.
      const VyrMathPoint at(joints_[i], dice_.Chance(0.5) ? joints_[2] : (i ? 0.4 : 0.65) * wide_, kAbove);
      std::tie(windows[i], panel_) = Cut("window", at, x, y, corner, turn);
    }
    // Kept before the beads change the panel. Flange, solid and towers start from this sheet.
    plain_ = panel_;
    area_ = MeasureArea(panel_);
    for (VyrBody* const window : windows) AddRing(window);
    AddBead();
    shop_.Expect("with beads", MeasureArea(panel_), area_, GetRoom());
    VyrBody* const flange = former_.Push(former_.GetOutline(plain_), kZ * -1, dice_.Between(8, 20));
    VyrBody* const folded = former_.Join({plain_, flange}, 0.01);
    shop_.Expect("folded", MeasureArea(folded), MeasureArea(plain_) + MeasureArea(flange), GetRoom());
    MakeSolid();
    if (dice_.Chance(0.3)) PartMould();
  }

private:
  // Gaps cost area along the joints and borders, so the room follows gap and lengths. A gap of
  // 0.05 on 800 by 400 allows 10 * 0.052 * 1200 = 624, beside an area of about 320000.
  double GetRoom() const { return 10 * (gap_ + 0.002) * (long_ + wide_); }

  // Cubic along x and along y, and twisted: the poles of a part are its blossoms.
  double GetPole(const double (&x)[3], const double (&y)[3]) const {
    // The three values may differ, as a pole needs it. If all three are equal this is the cubic
    // itself: for 2 it gives 2, 4 and 8 times the coefficients. AddTower uses that to get the
    // height of the skin.
    const auto blossom = [](const double(&c)[3], const double(&t)[3]) {
      return c[0] * (t[0] + t[1] + t[2]) / 3 + c[1] * (t[0] * t[1] + t[1] * t[2] + t[2] * t[0]) / 3 +
             c[2] * t[0] * t[1] * t[2];
    };
    return blossom(alongX_, x) + blossom(alongY_, y) + twist_ * (x[0] + x[1] + x[2]) * (y[0] + y[1] + y[2]) / 9;
  }
  VyrBody* MakePatch(double x0, double x1, double y0, double y1) {
    std::vector<VyrMathPoint> poles;
    for (int pole = 0; pole < 16; ++pole) {
      double x[3], y[3];
      // Pole 6 takes x1 twice and x0 once, as 6 % 4 is 2, and y1 once and y0 twice, as 6 / 4 is 1.
      // Since all patches come from the same polynomial, neighbours fit exactly until they are
      // moved.
      for (int k = 0; k < 3; ++k) x[k] = k < pole % 4 ? x1 : x0, y[k] = k < pole / 4 ? y1 : y0;
      poles.emplace_back((x[0] + x[1] + x[2]) / 3, (y[0] + y[1] + y[2]) / 3, GetPole(x, y));
    }
    // Degree 3 with just the end knots, each four times, is a single Bezier patch with 4 by 4
    // poles.
    return MakeSurfaceBody(factory_, factory_.CreateNurbsSurface(3, {0, 1}, {4, 4}, 3, {0, 1}, {4, 4}, poles));
  }
  void JoinPatches() {
    const double x[] = {0, joints_[0], joints_[1], long_}, y[] = {0, joints_[2], wide_};
    // Two patches can slip apart by half the gap along each axis, about 0.87 of it in all, which
    // is well below the tolerance of the join.
    const auto slip = [&] { return dice_.Between(-0.25, 0.25) * gap_; };
    VyrListPtrVyrBody patches;
    double area = 0;
    for (int i = 0; i < 6; ++i) {
      const double dx = slip(), dy = slip(), dz = slip();
      patches.Append(MakeMoved(MakePatch(x[i / 2], x[i / 2 + 1], y[i % 2], y[i % 2 + 1]), {{}, {dx, dy, dz}}));
      area += MeasureArea(patches[i + 1]);
    }
    panel_ = former_.Join(patches, 2 * gap_);
    if (dice_.Chance(0.7)) panel_ = former_.Heal(panel_);
    shop_.Expect("joined", MeasureArea(panel_), area, GetRoom());
  }

  // What lies below a rectangle with round corners, and the rest of the panel.
  std::pair<VyrBody*, VyrBody*> Cut(const char* what, VyrMathPoint middle, double x, double y, double round,
                                    double turn) {
    // The directions go round counterclockwise by quarter turns, so the one before number i is at
    // (i + 3) % 4.
    const VyrMathVector u(std::cos(turn), std::sin(turn), 0), v = kZ ^ u, ways[] = {u, v, u * -1, v * -1};
    const double a = x / 2 - round, b = y / 2 - round;
    const VyrMathPoint centres[] = {middle + u * a - v * b, middle + u * a + v * b, middle - u * a + v * b,
                                    middle - u * a - v * b};
    VyrListPtrVyrCurve curves;
    for (int i = 0; i < 4; ++i) {
      const VyrMathVector out = ways[(i + 3) % 4];
      curves.Append(factory_.CreateLine(centres[(i + 3) % 4] + out * round, centres[i] + out * round));
      // Each round starts with the straight side and ends with the quarter circle that follows it.
      // For i = 0 this is the side towards -v and the arc from there to u, which ends where the
      // next side starts.
      curves.Append(factory_.CreateCircle(VyrMathPlane(centres[i], out, ways[i]), round, 0, VyrPIBY2));
    }
    VyrBody* const image = former_.Project(MakeWireBody(factory_, curves), panel_, kZ * -1);
    VyrBody *const inside = former_.Split(panel_, image, POSITIVE_POSITIVE_SIDE), *const outside = former_.Split(
                                                                                      panel_, image,
                                                                                      NEGATIVE_POSITIVE_SIDE);
    shop_.Expect(what, MeasureArea(inside) + MeasureArea(outside), MeasureArea(panel_), GetRoom());
    // Pushed straight up by 1, the piece has a volume equal to its area seen from above, however
    // curved it is. A window of 80 by 60 with radius 10 must give 4800 - 85.8 = 4714.2.
    const double seen = shop_.GetVolume(former_.Push(inside, kZ, 1));
    shop_.Expect(what, seen, x * y - (4 - VyrPI) * round * round, GetRoom());
    return {inside, outside};
  }

  void AddRing(VyrBody* window) {
    VyrBody* const border = former_.GetOutline(window);
    // The ring begins 3 to 6 away from the window and ends 8 to 16 away from it, so a strip of the
    // plain panel remains between them.
    const double near = dice_.Between(3, 6), far = near + dice_.Between(5, 10);
    VyrBody *const inner = former_.Offset(border, panel_, near, -1), *const outer =
                                                                         former_.Offset(border, panel_, far, -1);
    Raise(former_.Split(former_.Split(panel_, outer, POSITIVE_POSITIVE_SIDE), inner, NEGATIVE_POSITIVE_SIDE));
  }
  // The band goes up, with walls along its border. The tool starts below the panel.
  void Raise(VyrBody* band) {
    const double high = dice_.Between(2, 5), deep = 5;
    VyrBody* const tool = former_.Push(MakeMoved(band, {{}, kZ * -deep}), kZ, deep + high);
    panel_ = former_.Trim(panel_, tool, NEGATIVE_POSITIVE_SIDE);
    // The raised band has the same area as the one it replaces, so only the walls are added, as
    // high as the band goes up.
    area_ += MeasureArea(former_.Push(former_.GetOutline(band), kZ, high));
    // MakeSolid makes the same bead again from band and height, as a body of its own.
    beads_.emplace_back(band, high);
  }
  void AddBead() {
    VyrTopData data;
    const double half = dice_.Between(3, 6), y = dice_.Between(0.1, 0.14) * wide_;
    const auto put = [&](double x) {
      return former_.Project(MakePointBody(factory_, {x, y, kAbove}), panel_, kZ * -1);
    };
    VyrBody *const from = put(0.15 * long_), *const to = put(0.85 * long_), *line = nullptr;
    try {
      line = Former::Run("geodesic", [&] { return VyrCreateTopGeodesicPtPt(&factory_, &data, from, to, panel_); });
    } catch (const Workshop::Fault&) {
      return;  // the straightest way leaves the panel
    }
    VyrMathBox box;
    VyrMathPoint low, high;
    line->GetBoundingBox(box);
    box.GetExtremities(low, high);
    // The outline begins at y = 10. The bead reaches half its width to each side of the line, so
    // at least 2 of the panel remain beside it.
    if (low.GetY() < 12 + half || high.GetY() > 0.2 * wide_) return;  // no room for a bead
    const auto split = [&](VyrBody* shell, short side) {
      VyrBody* const beside = former_.Offset(line, panel_, half, side);
      const VyrHybSelectionMode kept = side > 0 ? NEGATIVE_POSITIVE_SIDE : POSITIVE_POSITIVE_SIDE;
      return Former::Run(
          "band", [&] { return VyrCreateTopSplitShell(&factory_, &data, shell, beside, kept, TANGENT_DIRECTION); });
    };
    // The first split cuts along one side of the line and the second along the other, which leaves
    // a band of twice the half width.
    Raise(split(split(panel_, 1), -1));
  }

  void MakeSolid() {
    // Pushed down, so the plain sheet is the upper skin of the solid.
    solid_ = former_.Push(plain_, kZ * -1, thick_);
    volume_ = shop_.GetVolume(solid_);
    for (const auto& [band, high] : beads_) {
      // A bead stands on the upper skin without reaching into the sheet, so its whole volume is
      // added.
      VyrBody* const bead = former_.Push(band, kZ, high);
      solid_ = former_.Trim(solid_, bead, NEGATIVE_NEGATIVE_SIDE);
      volume_ += shop_.GetVolume(bead);
    }
    for (int i = 0; i < 3; ++i) AddTower();
    shop_.Expect("solid", shop_.GetVolume(solid_), volume_, GetRoom());
  }
  // Hollow, from below up to one of the skins, with a gusset.
  void AddTower() {
    const double x = dice_.Between(0.12, 0.88) * long_, y = dice_.Between(0.86, 0.91) * wide_;
    const double radius = dice_.Between(4, 7), level = GetPole({x, x, x}, {y, y, y}) - dice_.Between(15, 30);
    VyrBody* const lower = MakeMoved(plain_, {{}, kZ * -thick_});
    // The tower ends either on the near skin or on the far one. The bore further down always ends
    // on the lower one, so it does not open the sheet.
    VyrBody* const upper = dice_.Chance(0.5) ? plain_ : lower;
    const auto change = [&](VyrBody* post, VyrBody* skin, bool adds) {
      VyrBody* const tool = former_.Trim(post, skin, NEGATIVE_POSITIVE_SIDE);
      const double before = shop_.GetVolume(tool);
      VyrBody* const own = former_.Trim(tool, solid_, NEGATIVE_POSITIVE_SIDE);
      // Only the part of the tool outside the solid adds volume. When material is taken away, a
      // tool of 100 with 30 outside the solid changes the volume by 30 - 100 = -70. This must be
      // measured before the solid is changed in the next line.
      volume_ += shop_.GetVolume(own) - (adds ? 0 : before);
      solid_ = former_.Trim(solid_, tool, adds ? NEGATIVE_NEGATIVE_SIDE : NEGATIVE_POSITIVE_SIDE);
    };
    change(shop_.Pin({x, y, level}, kZ, radius, 80), upper, true);
    // Starts 1 below the post and ends at the same height, so it opens the foot cleanly, and
    // leaves a wall of 1.5.
    change(shop_.Pin({x, y, level - 1}, kZ, radius - 1.5, 81), lower, false);
    const double turn = dice_.Chance(0.5) ? 0 : dice_.Between(0, VyrPI);
    const VyrMathVector along(std::cos(turn), std::sin(turn), 0), aside = kZ ^ along;
    // The gusset starts 0.5 inside the outer face of the post. The wall is 1.5 thick, so it is
    // rooted in the wall and stays out of the bore.
    const VyrMathPoint foot = VyrMathPoint(x, y, level + 5) + along * (radius - 0.5) - aside * 0.75;
    const VyrMathVector arm = along * dice_.Between(4, 10), up = kZ * 70;
    change(shop_.Prism({foot, foot + arm + kZ * 5, foot + arm + up, foot + up}, aside * 1.5), upper, true);
  }
  void PartMould() {
    VyrMathBox box;
    VyrMathPoint low, high;
    solid_->GetBoundingBox(box);
    box.GetExtremities(low, high);
    const VyrMathVector size = high - low + (kX + kY + kZ) * 40;
    // The box of the solid with 20 more on each side, hence the corner moved by 20 and the size by
    // 40.
    VyrBody* const block = shop_.Block(low - (kX + kY + kZ) * 20, size.GetX(), size.GetY(), size.GetZ());
    // The same polynomial as the panel, half a thickness lower, so it runs between the two skins.
    // It goes 60 beyond the patches, farther than the block, and so parts the whole block.
    VyrBody* const parting = MakeMoved(MakePatch(-60, long_ + 60, -60, wide_ + 60), {{}, kZ * (-0.5 * thick_)});
    double volume = 0;
    for (const VyrHybSelectionMode side : {POSITIVE_POSITIVE_SIDE, NEGATIVE_POSITIVE_SIDE}) {
      VyrBody* const half = former_.Trim(former_.Trim(block, parting, side), solid_, NEGATIVE_POSITIVE_SIDE);
      volume += shop_.GetVolume(half);
    }
    // Both halves together are the block without the solid, so the expected volume of the solid is
    // tested once more, from outside.
    shop_.Expect("mould", volume, shop_.GetVolume(block) - volume_, GetRoom());
  }

  Workshop& shop_;
  Dice& dice_;
  Former former_;
  VyrGeoFactory& factory_;
  // These are set in the order of declaration, and later members divide by the lengths or are
  // multiplied by them. The references above must come first, since the values are drawn from the
  // dice.
  const double long_ = dice_.Between(600, 900), wide_ = dice_.Between(350, 500), gap_ = dice_.Between(0.002, 0.05);
  const double thick_ = dice_.Between(1.5, 3), twist_ = dice_.Between(-0.2, 0.2) / long_;
  // Divided by powers of the length, so the shape keeps its proportions at any size. With a length
  // of 800 and 0.3, -0.5 / 800 and 0, the far end is at 240 - 400 = -160.
  const double alongX_[3] = {dice_.Between(0.1, 0.5), dice_.Between(-0.8, -0.3) / long_,
                             dice_.Between(-0.1, 0.1) / long_ / long_};
  const double alongY_[3] = {dice_.Between(0.1, 0.8), dice_.Between(-1.2, -0.4) / wide_,
                             dice_.Between(-0.2, 0.2) / wide_ / wide_};
  // Between the patches: two along x, one along y.
  const double joints_[3] = {dice_.Between(0.25, 0.4) * long_, dice_.Between(0.55, 0.75) * long_,
                             dice_.Between(0.35, 0.65) * wide_};
  VyrBody *panel_ = nullptr, *plain_ = nullptr, *solid_ = nullptr;
  std::vector<std::pair<VyrBody*, double>> beads_;
  // Expected values, carried along from step to step and compared with measured ones.
  double area_ = 0, volume_ = 0;
};

void MakeDoor(Workshop& shop, Dice& dice) {
  Door(shop, dice).Run();
}
}  // namespace

int main(int argc, char** argv) {
  return SearchProducts(argc, argv, {{"door", MakeDoor}});
}
