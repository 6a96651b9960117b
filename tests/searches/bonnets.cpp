// Panels of a car's body as they are imported: a bonnet, a roof or a wing of 6 to 20 spline patches that end on each
// other's edges and lie apart by up to 0.01, with a rim that is folded down round its corners. The same panel in one
// face stands beside it. What users do with one must give the same with the other one, and parts must add up.
// GAP sets how far patches lie apart, STEP=3,5 runs these steps only, VERBOSE=1 tells each.
#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <functional>
#include <map>
#include <optional>
#include <vector>

#include "BodyMeasures.h"
#include "Former.h"
#include "JoinedSheets.h"
#include "MovedBody.h"
#include "PatchBody.h"
#include "QuillonAnalysis.h"
#include "QuillonConstruction.h"
#include "QuillonExtrapolation.h"
#include "QuillonGeodesic.h"
#include "TestBodies.h"
#include "VyrMathLine.h"

namespace {
const VyrMathVector kX(1, 0, 0), kY(0, 1, 0), kZ(0, 0, 1);

// A smooth surface over [0, length] x [0, width], of second degree in both, whose parameters are nearly lengths.
class Skin {
public:
  // terms_[i][j] is the factor of s to the power i times t to the power j. The first and second
  // degree terms pair up so that the arches come back to nothing at both ends: with along 0.4 and
  // length 600, the height is 0.4 * s * (1 - s / 600), which is 60 at s = 300 and 0 at s = 600. In
  // the same way bow is how far the middle of the width is pushed along x.
  Skin(Dice& dice, double length, double width) : length_(length), width_(width) {
    const double bow = dice.Between(-0.08, 0.08) * length, taper = dice.Between(-0.1, 0.1);
    const double along = dice.Between(0.1, 0.5), across = dice.Between(0.1, 0.5), twist = dice.Between(-0.1, 0.1);
    terms_[1][0] = kX + kZ * along;
    terms_[0][1] = kY + kX * (4 * bow / width) + kZ * across;
    terms_[2][0] = kZ * (-along / length);
    terms_[0][2] = kX * (-4 * bow / (width * width)) - kZ * (across / width);
    terms_[1][1] = kY * (taper / length) + kZ * (twist / length);
    terms_[1][2] = kZ * (dice.Between(-0.1, 0.1) / (length * width));
  }

  double GetLength() const { return length_; }
  double GetWidth() const { return width_; }
  VyrMathPoint At(double s, double t) const { return GetPole(s, s, t, t); }
  // For a polynomial of second degree a central difference has no error at any step, so a step of
  // 1 serves. At the outline it reads the polynomial just outside the panel, where it still holds.
  VyrMathVector GetAlong(double s, double t) const { return (At(s + 1, t) - At(s - 1, t)) * 0.5; }  // exact
  VyrMathVector GetAcross(double s, double t) const { return (At(s, t + 1) - At(s, t - 1)) * 0.5; }

  // The same surface over a part of the parameters, put off.
  VyrSurface* MakePart(VyrGeoFactory& factory, const std::array<double, 2>& s, const std::array<double, 2>& t,
                       const VyrMathVector& by) const {
    std::vector<VyrMathPoint> poles;
    // The nine poles of a Bezier patch are the blossom at the ends of the two ranges, with s
    // running fastest. The polynomial is only written anew, not fitted, so parts that share a
    // border agree there up to what they are put off by. Ranges beyond the panel work too, and
    // TrimByPanel uses such a one.
    for (const auto& [c, d] : {std::pair(t[0], t[0]), {t[0], t[1]}, {t[1], t[1]}}) {
      for (const auto& [a, b] : {std::pair(s[0], s[0]), {s[0], s[1]}, {s[1], s[1]}}) {
        poles.push_back(GetPole(a, b, c, d) + by);
      }
    }
    // The knots are the ends of the ranges themselves, so the surface keeps the skin's s and t as
    // its parameters. MakePatch relies on this when it places corners on the surface without
    // converting them.
    return factory.CreateNurbsSurface(2, {s[0], s[1]}, {3, 3}, 2, {t[0], t[1]}, {3, 3}, poles);
  }

private:
  // Blossom of the polynomial.
  VyrMathPoint GetPole(double a, double b, double c, double d) const {
    // These are the blossoms of 1, s and s * s. For the range 0 to 10, the middle pole takes 5 for
    // s and 0 for s * s, while equal arguments give the plain powers and so a point of the
    // surface.
    const double s[] = {1, (a + b) / 2, a * b}, t[] = {1, (c + d) / 2, c * d};
    VyrMathPoint at;
    for (const int i : {0, 1, 2}) {
      for (const int j : {0, 1, 2}) at += terms_[i][j] * (s[i] * t[j]);
    }
    return at;
  }

  double length_, width_;
  VyrMathVector terms_[3][3];
};

// One patch of the panel: corners in the skin's parameters, counter-clockwise. The panel's own corners are round.
struct Patch {
  // The rectangle that the surface spans. A triangle keeps the full rectangle here and is cut out
  // of it by its three corners alone.
  std::array<double, 2> s, t;
  std::vector<std::array<double, 2>> corners;
};

// Builds the same panel twice from one skin and one set of rim measures: once out of patches that
// are each put off a little, and once with a single face. Both are made in the constructor, after
// the members below have drawn their values from the dice, so the order in which those are
// declared decides what a seed gives.
class Panel {
public:
  explicit Panel(Workshop& shop) : factory_(*shop.GetFactory()), dice_(shop.GetDice()), skin_(MakeSkin(dice_)) {
    // Slip moves a sheet by up to 0.3 of the gap in each direction, so two neighbours part by at
    // most 0.6 in each, about 1.04 gaps in all. With a gap of 0.01 that is 0.0104, well within the
    // 0.021 allowed here.
    imported_ = JoinSheets(MakeSheets(MakeGrid(), gap_), 2 * gap_ + 0.001);
    const double l = skin_.GetLength(), w = skin_.GetWidth();
    // One patch over the full ranges, with no gap. The strips of the rim are still sheets of their
    // own that only approximate the outline, so they too need a tolerance to be joined.
    whole_ = JoinSheets(MakeSheets({{{0, l}, {0, w}, {{0, 0}, {l, 0}, {l, w}, {0, w}}}}, 0), 0.002);
  }

  const Skin& GetSkin() const { return skin_; }
  double GetGap() const { return gap_; }
  bool HasRim() const { return hasRim_; }
  bool HasFold() const { return fold_ > 0; }
  VyrBody* GetImported() const { return imported_; }
  VyrBody* GetWhole() const { return whole_; }

private:
  static Skin MakeSkin(Dice& dice) {
    const double size = std::array{200, 600, 1300}[dice.Below(3)];
    const double length = size * dice.Between(0.8, 1.2);
    return {dice, length, size * dice.Between(0.8, 1.2)};
  }

  // Columns of patches, each with rows of its own. Some patches are two triangles.
  std::vector<Patch> MakeGrid() {
    std::vector<Patch> patches;
    const int columns = 2 + dice_.Below(3), rows = 3 + dice_.Below(3);
    const bool isEven = dice_.Chance(0.4);
    const auto getPlaces = [&](double size, int count) {
      std::vector<double> places{0};
      // Inner places move by at most a fifth of a cell, so they stay in order and at least 0.6 of
      // a cell apart. With size 600 and 3 cells the first one lies between 160 and 240.
      for (int i = 1; i < count; ++i) places.push_back(size / count * (i + (isEven ? 0 : dice_.Between(-0.2, 0.2))));
      places.push_back(size);
      return places;
    };
    const std::vector<double> s = getPlaces(skin_.GetLength(), columns), common = getPlaces(skin_.GetWidth(), rows);
    for (int i = 0; i < columns; ++i) {
      // A column with places of its own has patches that end in the middle of a neighbour's edge,
      // unlike columns that share the common places.
      const std::vector<double> t =
          dice_.Chance(0.6) ? common : getPlaces(skin_.GetWidth(), std::max(2, rows - dice_.Below(2)));
      for (std::size_t k = 0; k + 1 < t.size(); ++k) {
        const std::array across{s[i], s[i + 1]}, along{t[k], t[k + 1]};
        const std::vector<std::array<double, 2>> corners{
            {across[0], along[0]}, {across[1], along[0]}, {across[1], along[1]}, {across[0], along[1]}};
        if (!dice_.Chance(0.15)) {
          patches.push_back({across, along, corners});
          continue;
        }
        // The diagonal runs from corner "from" to the one opposite. If corner 0 or 2 is a round
        // one of the panel, it runs from 1 to 3 instead, so that the round corner belongs to one
        // triangle only and keeps its two square sides, which the quarter circle in MakePatch
        // needs. There are at least two columns and two rows, so no patch has more than one round
        // corner.
        const int from = IsRound(corners[0]) || IsRound(corners[2]) ? 1 : 0;
        const auto at = [&](int corner) { return corners[(from + corner) % 4]; };
        patches.push_back({across, along, {at(0), at(1), at(2)}});
        patches.push_back({across, along, {at(0), at(2), at(3)}});
      }
    }
    return patches;
  }
  bool IsRound(const std::array<double, 2>& corner) const {
    // Comparing for equality works because getPlaces puts 0 and the size in as they are, without
    // computing them.
    return (corner[0] == 0 || corner[0] == skin_.GetLength()) && (corner[1] == 0 || corner[1] == skin_.GetWidth());
  }

  VyrListPtrVyrBody MakeSheets(const std::vector<Patch>& patches, double gap) {
    VyrListPtrVyrBody sheets;
    for (const Patch& patch : patches) sheets.Append(MakePatch(patch, Slip(gap)));
    if (!hasRim_) return sheets;
    const double l = skin_.GetLength(), w = skin_.GetWidth(), r = round_;
    // The sides are walked counter-clockwise, each from its corner towards the next one.
    // PlaceOnRim finds the outward side from this direction, so turning the order round would fold
    // the rim inwards.
    const double corners[4][2] = {{0, 0}, {l, 0}, {l, w}, {0, w}};
    for (int i = 0; i < 4; ++i) {
      const auto [x, y] = corners[i];
      const double alongX[] = {1, 0, -1, 0}, alongY[] = {0, 1, 0, -1};
      const double dx = alongX[i], dy = alongY[i], size = i % 2 == 0 ? l : w;
      AddRim(sheets, gap, size - 2 * r, [=](double ratio) {
        const double at = r + ratio * (size - 2 * r);
        return std::array{x + dx * at, y + dy * at, dx, dy};
      });
      // Round the corner at the end of this side.
      const double cx = x + dx * (size - r) - dy * r, cy = y + dy * (size - r) + dx * r;
      AddRim(sheets, gap, VyrPIBY2 * r, [=](double ratio) {
        // The direction turns left by up to a right angle, and the place lies r to the right of
        // it, seen from the centre. In the example it goes from (580, 0) with direction (1, 0) to
        // (600, 20) with direction (0, 1), which is where the next side starts.
        const double turn = ratio * VyrPIBY2,
                     way[] = {dx * std::cos(turn) - dy * std::sin(turn), dy * std::cos(turn) + dx * std::sin(turn)};
        return std::array{cx + r * way[1], cy - r * way[0], way[0], way[1]};
      });
    }
    return sheets;
  }
  VyrMathVector Slip(double gap) {
    // Leaves before the dice are used, so making the panel in one face draws nothing.
    if (gap == 0) return {};
    return VyrMathVector(dice_.Between(-0.3, 0.3), dice_.Between(-0.3, 0.3), dice_.Between(-0.3, 0.3)) * gap;
  }

  VyrBody* MakePatch(const Patch& patch, const VyrMathVector& by) {
    VyrSurface* const surface = skin_.MakePart(factory_, patch.s, patch.t, by);
    PatchBody::Loop loop;
    const int count = static_cast<int>(patch.corners.size());
    const auto place = [&](const std::array<double, 2>& at) { return VyrSurParam(at[0], at[1], surface); };
    // So far from a corner towards another one.
    const auto towards = [&](int from, int to) {
      const auto &a = patch.corners[(from + count) % count], &b = patch.corners[(to + count) % count];
      // As a share of the side: with a round of 20 and a side of 200 it is 0.1. Other corners give
      // 0 and so the corner itself. The round is at most a tenth of the panel's width, which is
      // less than the shortest side that MakeGrid can give.
      const double far = IsRound(a) ? round_ / std::hypot(b[0] - a[0], b[1] - a[1]) : 0;
      return place({a[0] + far * (b[0] - a[0]), a[1] + far * (b[1] - a[1])});
    };
    for (int i = 0; i < count; ++i) {
      loop.push_back({factory_.CreatePLine(surface, towards(i, i + 1), towards(i + 1, i))});
      if (!IsRound(patch.corners[(i + 1) % count])) continue;
      // With the corner as the middle pole and this weight, the curve of second degree is a true
      // quarter circle in the parameters, since both ends lie equally far from the corner on
      // square sides. It is the same circle that MakeSheets follows for the rim.
      const VyrRawColldouble weights{1, VyrINVSQRT2, 1};
      loop.push_back({factory_.CreatePNurbsCurve(
          surface, 2, {0, round_}, {3, 3},
          {towards(i + 1, i), place(patch.corners[(i + 1) % count]), towards(i + 1, i + 2)}, &weights)});
    }
    PatchBody parts(factory_);
    parts.AddFace(surface, {loop});
    return parts.MakeShell();
  }

  // Where the outline is and runs, in the skin's parameters.
  using Outline = std::function<std::array<double, 4>(double ratio)>;

  // The fold and the flange below a part of the outline.
  void AddRim(VyrListPtrVyrBody& sheets, double gap, double length, const Outline& outline) {
    // Places in a section: outwards and down.
    const auto onFold = [&](double turn, double ahead) {
      // The place on an arc of radius fold_ after the given turn, then so far ahead along its
      // tangent. With a fold of 4 and a turn of 90 degrees it is 4 outwards and 4 down, and ahead
      // leads straight down. Without a fold the arc shrinks to the outline itself.
      return std::array{fold_ * std::sin(turn) + ahead * std::cos(turn),
                        fold_ * (1 - std::cos(turn)) + ahead * std::sin(turn)};
    };
    // The length of the handles of a cubic that follows an arc: 4/3 * tan(angle / 4) * radius. The
    // fold is made of two such arcs of half the bend each, hence the eighth. For 90 degrees and a
    // fold of 4 it is about 1.06.
    const double reach = 4.0 / 3 * std::tan(bend_ / 8) * fold_;
    if (fold_ > 0) {
      // The six poles leave out the place where the two arcs meet. It is the middle between the
      // third and the fourth pole, which lie one reach before and behind it, and the double knot
      // there brings it out.
      AddStrip(sheets, gap, length, outline, {0, bend_ * fold_ / 2, bend_ * fold_},
               {onFold(0, 0), onFold(0, reach), onFold(bend_ / 2, -reach), onFold(bend_ / 2, reach),
                onFold(bend_, -reach), onFold(bend_, 0)});
    }
    // The flange goes on along the tangent at the end of the fold. Without a fold it starts on the
    // outline and leaves the panel with a sharp edge.
    AddStrip(sheets, gap, length, outline, {0, flange_}, {onFold(bend_, 0), onFold(bend_, flange_)});
  }
  void AddStrip(VyrListPtrVyrBody& sheets, double gap, double length, const Outline& outline,
                const VyrRawColldouble& heights, const std::vector<std::array<double, 2>>& section) {
    constexpr int kSpans = 10;
    constexpr double kStep = 1e-4;
    // Drawn once for each strip, so a fold and the flange below it lie apart like patches do.
    const VyrMathVector by = Slip(gap);
    std::vector<VyrMathPoint> poles;
    VyrRawColldouble knots;
    VyrRawCollint along;
    for (int i = 0; i <= kSpans; ++i) {
      knots.Append(length * i / kSpans);
      along.Append(i == 0 || i == kSpans ? 4 : 2);
    }
    for (const std::array<double, 2>& place : section) {
      const auto at = [&](double ratio) { return PlaceOnRim(outline(ratio), place) + by; };
      for (int i = 0; i <= kSpans; ++i) {
        const double ratio = static_cast<double>(i) / kSpans;
        // A third of the tangent over one span, which is what the poles of a cubic lie from its
        // ends. The tangent is measured by a difference, so the outline is also asked for ratios
        // just below 0 and just above 1 and must be defined there.
        const VyrMathVector third = (at(ratio + kStep) - at(ratio - kStep)) * (1 / (2 * kStep) / kSpans / 3);
        // Each place gives two poles, 22 in a row for the 11 places. Inside, the place itself is
        // no pole but the middle of its two, as the spans are equally long; the double knots make
        // the surface pass through it. At both ends the place is a pole.
        poles.push_back(i == 0 ? at(ratio) : at(ratio) - third);
        poles.push_back(i == kSpans ? at(ratio) : at(ratio) + third);
      }
    }
    const bool isFlat = section.size() == 2;
    // Two rows of poles make a flat section of first degree, six make the two cubic arcs of the
    // fold. The count of rows must match these multiplicities.
    const VyrRawCollint across = isFlat ? VyrRawCollint{2, 2} : VyrRawCollint{4, 2, 4};
    sheets.Append(MakeSurfaceBody(
        factory_, factory_.CreateNurbsSurface(3, knots, along, isFlat ? 1 : 3, heights, across, poles)));
  }
  VyrMathPoint PlaceOnRim(const std::array<double, 4>& outline, const std::array<double, 2>& place) const {
    const auto [s, t, ds, dt] = outline;
    const VyrMathVector u = skin_.GetAlong(s, t), v = skin_.GetAcross(s, t);
    // For an outline that runs counter-clockwise, direction ^ normal points away from the panel:
    // along x with the normal up it gives -y, which is outwards for the first side.
    VyrMathVector normal = u ^ v, out = (u * ds + v * dt) ^ normal;
    normal.Normalize();
    out.Normalize();
    return skin_.At(s, t) + out * place[0] - normal * place[1];
  }

  VyrGeoFactory& factory_;
  Dice& dice_;
  const Skin skin_;
  // The fallback is drawn from the dice even when GAP is set, so setting it leaves the later draws
  // of a seed as they were. The same holds for RIM below.
  const double gap_ = GetSetting("GAP", dice_.Between(0.001, 0.01)), round_ = dice_.Between(15, 0.1 * skin_.GetWidth());
  const bool hasRim_ = GetSetting("RIM", dice_.Chance(0.8)) > 0;
  const double fold_ = dice_.Chance(0.4) ? dice_.Between(2, 5) : 0, flange_ = dice_.Between(10, 20),
               bend_ = dice_.Between(60, 110) * VyrPI / 180;
  VyrBody *imported_ = nullptr, *whole_ = nullptr;
};

// One thing of the imported panel and of the one in a single face.
using Twins = std::array<VyrBody*, 2>;

// Runs the steps on both panels of a seed. Most steps make a thing twice through Both, once for
// each panel, and then compare the two by count, length or area, so the panel in one face serves
// as the measure for the imported one.
class Workday {
public:
  explicit Workday(int seed) : seed_(seed), shop_(seed), former_(shop_), panel_(shop_) {}

  std::string Run() {
    // The place in this table is the number that STEP asks for and that the dice are seeded with.
    // A step put in the middle would change the draws of those behind it, so new ones belong at
    // the end.
    static constexpr std::pair<const char*, void (Workday::*)()> kSteps[] = {
        {"join", &Workday::Compare},         {"heal", &Workday::Heal},          {"sections", &Workday::CrossPlanes},
        {"plane", &Workday::CutByPlane},     {"pin", &Workday::CutByPin},       {"window", &Workday::CutWindow},
        {"line", &Workday::CutByLine},       {"inset", &Workday::InsetBorder},  {"holes", &Workday::CutHoles},
        {"geodesic", &Workday::MeasureWay},  {"carried on", &Workday::CarryOn}, {"strip", &Workday::CutStrip},
        {"healed half", &Workday::HealHalf}, {"trim", &Workday::TrimByPanel},   {"rows", &Workday::CrossInRows},
        {"rim", &Workday::MoveRim}};
    std::string silent, refused;
    int step = 0;
    for (const auto& [name, run] : kSteps) {
      if (!IsWanted(++step)) continue;
      // Each step has dice of its own, so it draws the same whether it runs alone or after others.
      // With fewer than 100 steps no two seeds share them: seed 2 and step 5 give 205.
      dice_ = Dice(static_cast<unsigned>(seed_ * 100 + step));
      try {
        (this->*run)();
      } catch (const Workshop::Fault& fault) {
        // A fault that begins with "R " is a refusal, where an operation says that it cannot do
        // something. The others are wrong results that nobody reported.
        const bool isRefusal = fault.starts_with("R ");
        std::string& faults = isRefusal ? refused : silent;
        faults += (faults.empty() ? "" : "\n  ") + std::string(isRefusal ? "R " : "") + name + ": " +
                  fault.substr(isRefusal ? 2 : 0);
      }
    }
    // The wrong results come first, so the text begins with "R " only if there was nothing but
    // refusals.
    return silent.empty() || refused.empty() ? silent + refused : silent + "\n  " + refused;
  }

private:
  static bool IsWanted(int step) {
    const char* const only = std::getenv("STEP");
    // The commas on both sides keep step 1 from being found in "11" or "15". Blanks in the list
    // would hide a step.
    return !only || ("," + std::string(only) + ",").find("," + std::to_string(step) + ",") != std::string::npos;
  }

  template <class Make>
  static Twins Both(const Make& make) {
    // Both panels are tried even if the first one fails, as the text tells whether one of them or
    // both had the fault.
    Twins made{};
    std::string faults[2];
    for (const int i : {0, 1}) {
      try {
        made[i] = make(i);
      } catch (const Workshop::Fault& fault) {
        faults[i] = fault;
      }
    }
    if (faults[0].empty() && faults[1].empty()) return made;
    const std::string who = faults[1].empty() ? "imported: " : faults[0].empty() ? "whole: " : "both: ";
    const std::string& fault = faults[0].empty() ? faults[1] : faults[0];
    // The mark of a refusal has to stay in front, since Run and other callers look for it at the
    // start. If both fail, only the fault of the imported panel is told, and it decides whether
    // this is a refusal.
    throw Workshop::Fault(fault.starts_with("R ") ? "R " + who + fault.substr(2) : who + fault);
  }
  Twins Get() const { return {panel_.GetImported(), panel_.GetWhole()}; }

  void Expect(const std::string& what, double value, double expected, double room) const {
    if (std::getenv("VERBOSE")) std::fprintf(stderr, "%s: %.6f, %.6f\n", what.c_str(), value, expected);
    shop_.Expect(what.c_str(), value, expected, room);
  }
  // Where patches overlap by the gap, so many lengths of the panel.
  double GetRoom(double lengths = 10) const { return (panel_.GetGap() + 0.002) * lengths * GetSize(); }
  double GetSize() const { return std::max(panel_.GetSkin().GetLength(), panel_.GetSkin().GetWidth()); }
  // Unlike the room for areas this does not grow with the panel. A gap of 0.01 gives 0.25 for
  // lengths, while areas on a panel of size 600 get 0.012 * 10 * 600 = 72.
  double GetRoomOfLengths() const { return 0.05 + 20 * panel_.GetGap(); }

  void CompareAreas(const std::string& what, const Twins& twins) const {
    Expect(what + ", area", MeasureArea(twins[0]), MeasureArea(twins[1]), GetRoom());
  }
  void CompareLengths(const std::string& what, const Twins& twins) const {
    Expect(what + ", length", MeasureLength(twins[0]), MeasureLength(twins[1]), GetRoomOfLengths());
    Expect(what + ", wires", twins[0]->GetNbDomains(), twins[1]->GetNbDomains(), 0);
  }
  Twins GetBorders(const Twins& shells) {
    return Both([&](int i) { return former_.GetOutline(shells[i]); });
  }
  static double MeasureBorder(const VyrBody* shells) {
    double length = 0;
    for (const VyrEdge* const edge : VyrCellsOf<VyrEdge>(shells)) {
      // An edge with one face only is free. Where two patches were not joined, the edges of both
      // count, so a seam left open shows up as extra border.
      if (edge->GetNbBoundedCells(shells) == 1) length += edge->GetLength();
    }
    return length;
  }
  void CompareShells(const std::string& what, const Twins& shells) const {
    Expect(what + ", shells", shells[0]->GetNbDomains(), shells[1]->GetNbDomains(), 0);
    CompareAreas(what, shells);
    Expect(what + ", border", MeasureBorder(shells[0]), MeasureBorder(shells[1]), GetRoomOfLengths());
  }

  void Compare() { CompareShells("panel", Get()); }
  void Heal() {
    VyrBody* const healed = former_.Heal(panel_.GetImported());
    CompareShells("healed", {healed, panel_.GetWhole()});
  }

  // Clear of the rim, and on a vertex of the panel at times.
  VyrMathPoint PickPlace() {
    constexpr double kMargin = 0.2;
    const Skin& skin = panel_.GetSkin();
    const double length = skin.GetLength(), width = skin.GetWidth();
    const VyrMathPoint any =
        skin.At(length * dice_.Between(kMargin, 1 - kMargin), width * dice_.Between(kMargin, 1 - kMargin));
    if (!dice_.Chance(0.3)) return any;
    const VyrListPtr<VyrVertex> vertices = VyrCellsOf<VyrVertex>(panel_.GetImported());
    // The vertex is taken from the imported panel, but the place is then used for both. It may lie
    // on the rim or near the outline, so it is taken only if it is within 0.3 of the length and
    // width from the middle.
    const VyrMathPoint at = vertices[1 + dice_.Below(vertices.Size())]->GetPoint()->GetMathPoint();
    const VyrMathVector away = at - skin.At(length / 2, width / 2);
    const double reach = 0.5 - kMargin;
    return std::abs(away.GetX()) < reach * length && std::abs(away.GetY()) < reach * width ? at : any;
  }
  // Steep, and square to the ground at times.
  VyrBody* MakePlaneSheet(const VyrMathPoint& through, double turn, double tilt) const {
    const VyrMathVector along(std::cos(turn), std::sin(turn), 0), aside = kZ ^ along;
    // A tilt of 0 gives an upright sheet; the largest one of 0.8 leans it by about 46 degrees.
    const VyrMathVector up = kZ * std::cos(tilt) + aside * std::sin(tilt);
    // The sheet reaches three sizes from the place each way, so it goes beyond the panel on every
    // side and parts it fully.
    const double size = 3 * GetSize();
    return MakeSheet(factory_, through - along * size - up * size, along * (2 * size), up * (2 * size));
  }
  double PickTurn() { return dice_.Chance(0.4) ? VyrPIBY2 * dice_.Below(4) : dice_.Between(0, Vyr2PI); }
  double PickTilt() { return dice_.Chance(0.4) ? 0 : dice_.Between(-0.8, 0.8); }

  void CrossPlanes() {
    const double turn = PickTurn(), tilt = PickTilt();
    const VyrMathPoint middle = PickPlace();
    const VyrMathVector across = kZ ^ VyrMathVector(std::cos(turn), std::sin(turn), 0);
    for (const int k : {-1, 0, 1}) {
      VyrBody* const sheet = MakePlaneSheet(middle + across * (0.1 * k * GetSize()), turn, tilt);
      CompareLengths("section", Both([&](int i) { return former_.Cross(Get()[i], sheet); }));
    }
  }

  // Both halves, which belong together again.
  std::array<Twins, 2> Cut(const Twins& shells, const Twins& cutters) {
    // The first index is the side of the cutter, the second the panel: 0 for the imported one, 1
    // for the whole one.
    std::array<Twins, 2> halves;
    for (const int side : {0, 1}) {
      halves[side] = Both([&](int i) {
        return former_.Split(shells[i], cutters[i], side == 0 ? POSITIVE_POSITIVE_SIDE : NEGATIVE_POSITIVE_SIDE);
      });
    }
    for (const int side : {0, 1}) CompareShells("half " + std::to_string(side), halves[side]);
    Expect("halves, area", MeasureArea(halves[0][0]) + MeasureArea(halves[1][0]), MeasureArea(shells[0]), GetRoom());
    // Needs the same tolerance as the first joining, since the halves still have the gaps between
    // their patches.
    const Twins sewn = Both([&](int i) {
      return former_.Join({halves[0][i], halves[1][i]}, 2 * panel_.GetGap() + 0.001);
    });
    // The imported panel, cut and sewn, is held against the whole one before the cut. Sewing the
    // whole one only has to succeed.
    CompareShells("sewn", {sewn[0], shells[1]});
    return halves;
  }
  void CutByPlane() {
    VyrBody* const sheet = MakePlaneSheet(PickPlace(), PickTurn(), PickTilt());
    Cut(Get(), {sheet, sheet});
  }
  void CutByPin() {
    const VyrMathVector along(dice_.Between(-0.5, 0.5), dice_.Between(-0.5, 0.5), 1);
    const double size = GetSize();
    VyrBody* const pin = shop_.Pin(PickPlace() - along * size, along, size * dice_.Between(0.02, 0.4), 3 * size);
    Cut(Get(), {pin, pin});
  }

  VyrBody* Raise(const std::vector<VyrMathPoint>& points, bool isClosed = false) const {
    std::vector<VyrMathPoint> raised;
    // At this height the points lie above the panel, so that projecting them down meets it.
    for (const VyrMathPoint& point : points) raised.emplace_back(point.GetX(), point.GetY(), GetSize());
    return MakePolyline(factory_, raised, isClosed);
  }
  Twins Project(VyrBody* wire, const Twins& shells) {
    return Both([&](int i) { return former_.Project(wire, shells[i], kZ * -1); });
  }
  static bool IsOneRing(const VyrBody* wires) { return wires->GetNbDomains() == 1 && wires->GetDomain(1)->IsClosed(); }
  // Seen from above, a rim that is folded under the panel has its left on the right: what reaches it is cut by a wall.
  Twins Draw(VyrBody* outline) {
    const Twins wires = Project(outline, Get());
    // The whole panel decides for both, so that the two are drawn in the same way and can be
    // compared.
    if (!panel_.HasRim() || IsOneRing(wires[1])) return wires;
    // From one size above the ground to one size below it, which takes in the panel and its rim.
    VyrBody* const wall = former_.Push(outline, kZ * -1, 2 * GetSize());
    return Both([&](int i) { return former_.Cross(Get()[i], wall); });
  }
  // With round corners, seen from above.
  VyrBody* MakeWindow(const VyrMathPoint& middle, double turn, double length, double width, double radius) const {
    const VyrMathVector x(std::cos(turn), std::sin(turn), 0), y = kZ ^ x;
    const VyrMathPoint centre(middle.GetX(), middle.GetY(), GetSize());
    // Half the straight parts of the sides. A window of 100 x 60 with a radius of 10 has 40 and
    // 20, and its corners are centred there.
    const double a = length / 2 - radius, b = width / 2 - radius;
    VyrListPtrVyrCurve curves;
    for (int i = 0; i < 4; ++i) {
      const VyrMathVector out = i == 0 ? -y : i == 1 ? x : i == 2 ? y : -x, way = kZ ^ out;
      const double half = i % 2 == 0 ? a : b, far = i % 2 == 0 ? b : a;
      const VyrMathPoint corner = centre + out * far + way * half;
      // A side as short as two radii has no straight part, and a line without length must not be
      // made. CutHoles asks for such windows: full circles and slots with round ends.
      if (half > 0) {
        curves.Append(factory_.CreateLine(corner + out * radius - way * (2 * half), corner + out * radius));
      }
      // From this side's end to the start of the next side, whose outward direction is this side's
      // way. The curves so form one closed wire in order.
      curves.Append(factory_.CreateCircle(VyrMathPlane(corner, out, way), radius, 0, VyrPIBY2));
    }
    return MakeWireBody(factory_, curves);
  }

  void CutWindow() {
    const double size = GetSize(), radius = size * dice_.Between(0.02, 0.05);
    const double length = size * dice_.Between(0.12, 0.35), width = size * dice_.Between(0.12, 0.35);
    const Twins wires = Draw(MakeWindow(PickPlace(), PickTurn(), length, width, radius));
    CompareLengths("window", wires);
    const std::array<Twins, 2> halves = Cut(Get(), wires);
    // A window that ran off the panel has no closed ring and so no frame round it.
    if (!IsOneRing(wires[1])) return;
    // The frame of what is left, beside the window.
    const short outside = MeasureArea(halves[0][1]) > MeasureArea(halves[1][1]) ? 0 : 1;
    const Twins& rest = halves[outside];
    const double distance = dice_.Between(0.005, 0.05) * size;
    // The sign leads away from the window: 1 if the rest is on the positive side of the wire, -1
    // if it is on the other.
    const Twins frames =
        Both([&](int i) { return former_.Offset(wires[i], rest[i], distance, outside == 0 ? 1 : -1); });
    CompareLengths("frame", frames);
    Cut(rest, frames);
  }
  void CutByLine() {
    const double turn = PickTurn();
    const VyrMathVector along(std::cos(turn), std::sin(turn), 0), aside = kZ ^ along;
    const VyrMathPoint middle = PickPlace();
    // Half of the lines are straight though they have a point in the middle; the others bend there
    // by up to a tenth of the size.
    const double far = 2 * GetSize(), off = dice_.Chance(0.5) ? 0 : dice_.Between(-0.1, 0.1) * GetSize();
    const Twins wires = Draw(Raise({middle - along * far, middle + aside * off, middle + along * far}));
    CompareLengths("line", wires);
    Cut(Get(), wires);
  }

  void InsetBorder() {
    const Twins borders = GetBorders(Get());
    // A flange is 10 to 20 wide, so on a panel with a rim a small distance stays on the flange and
    // a large one comes over the fold or edge onto the panel.
    const double distance = dice_.Between(5, 40);
    const Twins insets = Both([&](int i) { return former_.Offset(borders[i], Get()[i], distance); });
    CompareLengths("inset", insets);
    Cut(Get(), insets);
  }
  // None for what lies in an earlier hole.
  std::optional<Twins> ProjectBesideHoles(VyrBody* wire, const Twins& shells) {
    try {
      return Project(wire, shells);
    } catch (const Workshop::Fault& fault) {
      // Only if neither panel is met does the window lie in a hole. If just one of them gives
      // nothing, the text begins with that one's name and the fault goes on. The comparison
      // depends on the exact words that Both puts in front.
      if (fault == "both: projection gives nothing") return std::nullopt;
      throw;
    }
  }
  void CutHoles() {
    Twins shells = Get();
    const double size = GetSize();
    for (int k = 0; k < 3; ++k) {
      const double radius = size * dice_.Between(0.01, 0.03), length = dice_.Chance(0.5) ? 2 * radius : 5 * radius;
      VyrBody* const wire = MakeWindow(PickPlace(), PickTurn(), length, 2 * radius, radius);
      const std::optional<Twins> wires = ProjectBesideHoles(wire, shells);
      if (!wires) continue;
      const std::array<Twins, 2> halves = Cut(shells, *wires);
      // Goes on with the larger half, the panel with one more hole; the comparison gives 0 or 1 as
      // the index. Both panels follow the choice made on the whole one.
      shells = halves[MeasureArea(halves[0][1]) < MeasureArea(halves[1][1])];
    }
    const Twins borders = GetBorders(shells);
    CompareLengths("borders of all", borders);
  }
  void MeasureWay() {
    const VyrMathPoint places[] = {PickPlace(), PickPlace()};
    const Twins ways = Both([&](int i) {
      const auto image = [&](int k) {
        VyrBody* const point = MakePointBody(factory_, places[k] + kZ * GetSize());
        return former_.Project(point, Get()[i], kZ * -1);
      };
      VyrBody *const start = image(0), *const end = image(1);
      return former_.Run("geodesic", [&] { return VyrCreateTopGeodesicPtPt(&factory_, &data_, start, end, Get()[i]); });
    });
    CompareLengths("geodesic", ways);
  }
  void CarryOn() {
    const VyrMathPoint from = PickPlace();
    const double turn = PickTurn();
    const VyrMathVector way(std::cos(turn), std::sin(turn), 0);
    const Twins wires = Project(Raise({from, from + way * (0.05 * GetSize())}), Get());
    const Twins lines = Both([&](int i) {
      return former_.Run("carried on",
                         [&] { return VyrCreateExtrapolOpWireOnShell(&factory_, &data_, wires[i], Get()[i]); });
    });
    CompareLengths("carried on", lines);
  }

  // Between two parallels of a window.
  void CutStrip() {
    const double size = GetSize(), length = size * dice_.Between(0.05, 0.15), width = size * dice_.Between(0.05, 0.15);
    const Twins window = Project(MakeWindow(PickPlace(), PickTurn(), length, width, 0.02 * size), Get());
    // Tells which sign of the offset leads out of the window: the side of the wire with more area
    // is outside.
    const short outwards = MeasureArea(former_.Split(panel_.GetWhole(), window[1], POSITIVE_POSITIVE_SIDE)) >
                                   MeasureArea(former_.Split(panel_.GetWhole(), window[1], NEGATIVE_POSITIVE_SIDE))
                               ? 1
                               : -1;
    const double near = size * dice_.Between(0.003, 0.02), far = near + size * dice_.Between(0.003, 0.02);
    Twins shells = Get();
    for (const double distance : {far, near}) {
      const Twins ring = Both([&](int i) { return former_.Offset(window[i], Get()[i], distance, outwards); });
      CompareLengths("ring", ring);
      const std::array<Twins, 2> halves = Cut(shells, ring);
      const bool isInside = distance == far;
      // Inside the far ring and outside the near one. If outwards is 1, half 0 is the outer one:
      // the far ring then keeps half 1, and the near ring keeps half 0. With -1 it is the other
      // way round.
      shells = halves[(outwards == 1) == isInside ? 1 : 0];
    }
    CompareShells("strip", shells);
  }
  void HealHalf() {
    VyrBody* const sheet = MakePlaneSheet(PickPlace(), PickTurn(), PickTilt());
    const Twins half = Both([&](int i) { return former_.Split(Get()[i], sheet, POSITIVE_POSITIVE_SIDE); });
    CompareShells("healed half", {former_.Heal(half[0]), half[1]});
  }
  // Of a second panel, which crosses the first one.
  void TrimByPanel() {
    const VyrMathPoint middle = PickPlace();
    const VyrMathVector axis(std::cos(PickTurn()), std::sin(PickTurn()), 0);
    const VyrMathTransformation turn(dice_.Between(0.3, 1.3), VyrMathLine(middle, VyrMathDirection(axis)));
    // One that goes on beyond the first one all round parts it.
    const Skin& skin = panel_.GetSkin();
    const double l = skin.GetLength(), w = skin.GetWidth();
    // The same polynomial over three times the length and width, with the panel in its middle
    // third, then turned about an axis through a place on or very near the panel.
    VyrBody* const wide =
        MakeMoved(MakeSurfaceBody(factory_, skin.MakePart(factory_, {-l, 2 * l}, {-w, 2 * w}, {})), turn);
    CompareLengths("crossing", Both([&](int i) { return former_.Cross(Get()[i], wide); }));
    const std::array<Twins, 2> halves = Cut(Get(), {wide, wide});
    for (const int side : {0, 1}) {
      const Twins trimmed = Both([&](int i) {
        return former_.Trim(Get()[i], wide, side == 0 ? POSITIVE_POSITIVE_SIDE : NEGATIVE_POSITIVE_SIDE);
      });
      CompareShells("trim", trimmed);
      // The sheet counts in full here, so the trim is expected to cut the panel only and to keep
      // the sheet as it is beside the half that stays.
      Expect("trim, whole area", MeasureArea(trimmed[1]), MeasureArea(halves[side][1]) + MeasureArea(wide), GetRoom());
    }
    // One of the same size ends inside it: such trims may be refused, but not give faces that cross.
    VyrBody* const other = MakeMoved(panel_.GetWhole(), turn);
    for (VyrBody* const panel : Get()) {
      try {
        former_.Trim(panel, other, POSITIVE_POSITIVE_SIDE);
      } catch (const Workshop::Fault& fault) {
        if (!fault.starts_with("R ")) throw;
      }
    }
  }
  void CrossInRows() {
    constexpr int kCount = 30;
    const double turn = PickTurn(), tilt = PickTilt();
    const VyrMathVector across = kZ ^ VyrMathVector(std::cos(turn), std::sin(turn), 0);
    const Skin& skin = panel_.GetSkin();
    const VyrMathPoint middle = skin.At(skin.GetLength() / 2, skin.GetWidth() / 2);
    for (int k = 0; k < kCount; ++k) {
      // From 0.3 of the size on one side of the middle to 0.28 on the other, in steps of 0.02.
      VyrBody* const sheet = MakePlaneSheet(middle + across * ((k - kCount / 2) * 0.02 * GetSize()), turn, tilt);
      CompareLengths("row " + std::to_string(k), Both([&](int i) { return former_.Cross(Get()[i], sheet); }));
    }
  }

  // Down and back. Where edges between patches end side by side on the rim it has to stay.
  void MoveRim() {
    // With a fold, the flange would not meet the panel itself, and without a rim the faces picked
    // below would be patches of the panel.
    if (!panel_.HasRim() || panel_.HasFold()) return;
    for (VyrBody* const panel : Get()) {
      const auto move = [&](VyrBody* body, double by) {
        VyrListPtrVyrFace flanges;
        for (VyrFace* const face : VyrCellsOf<VyrFace>(body)) {
          const VyrListPtrVyrEdge edges = VyrCellsOf<VyrEdge>(face);
          const auto isFree = [&](const VyrEdge* edge) { return edge->GetNbBoundedCells(body) == 1; };
          // On a panel with a sharp rim only the flanges have a free edge, the lower one. They are
          // looked up in the body at hand, since moving back starts from the moved body and not
          // from the panel.
          if (std::ranges::any_of(edges, isFree)) flanges.Append(face);
        }
        return former_.Move(body, flanges, kZ * by);
      };
      try {
        VyrBody* const moved = move(panel, -1);
        Expect("moved rim, border", MeasureBorder(moved), MeasureBorder(panel), GetRoomOfLengths());
        Expect("rim moved back, area", MeasureArea(move(moved, 1)), MeasureArea(panel), GetRoom());
      } catch (const Workshop::Fault& fault) {
        // The whole panel has no edges between patches that could stand in the way, so it must not
        // refuse. A wrong result goes on for either panel.
        if (panel == panel_.GetWhole() || !fault.starts_with("R ")) throw;
      }
    }
  }

  const int seed_;
  Workshop shop_;
  Former former_;
  VyrGeoFactory& factory_ = *shop_.GetFactory();
  VyrTopData data_;
  Panel panel_;
  // Only a start value: Run seeds these dice anew for each step. The panel above is drawn from the
  // dice of the shop instead.
  Dice dice_{0};
};
}  // namespace

int main(int argc, char** argv) {
  return SearchSeeds(argc, argv, [](int seed) { return Workday(seed).Run(); });
}
