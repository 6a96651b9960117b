// Dowels, pins, bushes and keys in bores of their size or nearly, up to two resolutions beside their place and turned
// by any angle. All of them stand upright, so that each step has its volume from the outlines. KIND picks 0 a dowel
// between two halves, 1 a pin in one of two bores that cross, 2 a pin in a stepped bore, 3 a bush and its pin, 4 a
// shaft with its key in a hub.
#include <array>
#include <cmath>
#include <functional>
#include <set>
#include <vector>

#include "BodyMeasures.h"
#include "Search.h"
#include "VyrBody.h"
#include "VyrMathConstants.h"

namespace {
// Where a line through an outline enters it and leaves it again, and so on.
using Spans = std::vector<double>;

// Merges two ascending lists of borders and keeps those at which the combined state flips; an odd
// count of borders passed means inside. At equal borters the second list goes first: a union of
// {0, 5} and {5, 9} gives {0, 9}, their common part the empty span {5, 5}. isIn must be false
// outside both, or the last span would stay open.
Spans Combine(const Spans& first, const Spans& second, const std::function<bool(bool, bool)>& isIn) {
  Spans spans;
  std::size_t i = 0, j = 0;
  while (i < first.size() || j < second.size()) {
    const bool isFirst = j == second.size() || (i < first.size() && first[i] < second[j]);
    const double at = isFirst ? first[i++] : second[j++];
    if (isIn(i % 2 == 1, j % 2 == 1) != (spans.size() % 2 == 1)) spans.push_back(at);
  }
  return spans;
}

// Pairs a body with a formula for its outline, so that the modeller's volume can be held against
// one that is found without it.
struct Solid {
  VyrBody* body;
  std::set<double> levels, turns;  // the outline changes at no other heights, and leaps only at these y
  std::function<Spans(double y, double z)> cross;

  // Between neighbouring levels the outline stays the same, so its area halfway up times the
  // height is that layer's volume. Neither set may be empty, since both loops start at the second
  // entry.
  double GetVolume() const {
    double volume = 0;
    for (auto high = std::next(levels.begin()); high != levels.end(); ++high) {
      const double low = *std::prev(high);
      for (auto end = std::next(turns.begin()); end != turns.end(); ++end)
        volume += GetArea(*std::prev(end), *end, (low + *high) / 2) * (*high - low);
    }
    return volume;
  }

private:
  double GetArea(double from, double to, double z) const {
    // Strips are at most 0.01 wide and end at the turns, so that none straddles a leap; a stretch
    // of 0.025 takes 3. Neighbours in a set differ, so there is at least one.
    const int count = static_cast<int>(std::ceil((to - from) / 0.01));
    const double step = (to - from) / count;
    double area = 0;
    for (int k = 0; k < count; ++k) {
      const Spans spans = cross(from + (k + 0.5) * step, z);
      // Relies on an even number of borders, as Combine and the outlines below return them.
      for (std::size_t i = 0; i < spans.size(); i += 2) area += (spans[i + 1] - spans[i]) * step;
    }
    return area;
  }
};

// Every scene builds its solids through Pin, Block and Combine, and Combine compares volumes after
// each step. All draws come from one Dice, so a draw that is added, dropped or moved changes the
// scene that a seed stands for.
class Dowels {
public:
  explicit Dowels(unsigned seed) : shop_(seed), dice_(shop_.GetDice()) {
    if (dice_.Chance(0.5)) return;
    const double turn = dice_.Between(0, Vyr2PI), lean = dice_.Between(0, VyrPI);
    const VyrMathVector up(std::sin(lean) * std::cos(turn), std::sin(lean) * std::sin(turn), std::cos(lean));
    frame_ = VyrMathAxis::FromNormal({dice_.Between(-50, 50), dice_.Between(-50, 50), 7}, up);
  }

  void Run(int kind) {
    // The position in this table is the kind; at() throws for a number outside 0 to 4.
    constexpr std::array<void (Dowels::*)(), 5> kKinds{&Dowels::BetweenHalves, &Dowels::InCrossingBores,
                                                       &Dowels::InSteppedBore, &Dowels::InBush, &Dowels::WithKey};
    (this->*kKinds.at(kind))();
  }

private:
  enum Way { kUnion, kCut, kCommon };

  // Mostly by parts of the resolution, as other systems round.
  double Off() {
    // Zero stands here three times in eight, so with the other branch about 26 of 100 offsets are
    // exactly zero.
    constexpr double kOff[] = {0, 0, 0, 1e-6, 0.0005, 0.001, 0.0015, 0.002};
    const double off = dice_.Chance(0.3) ? dice_.Between(0, 0.002) : kOff[dice_.Below(8)];
    return dice_.Chance(0.5) ? off : -off;
  }
  // Turns the first two axes about the third. The origin and the heights stay as they were.
  void SetTurn(double turn) {
    const VyrMathVector x = frame_.GetFirstDirection(), y = frame_.GetSecondDirection();
    shop_.SetFrame(VyrMathAxis(frame_.GetOrigin(), x * std::cos(turn) + y * std::sin(turn),
                               y * std::cos(turn) - x * std::sin(turn), frame_.GetThirdDirection()));
  }

  Solid Pin(double x, double y, double radius, double low, double high) {
    // The offset must be added before the lambda copies x and y, so that the expected outline is
    // moved just as the body is.
    x += Off(), y += Off();
    const double turn = dice_.Chance(0.5) ? 0 : dice_.Between(0, Vyr2PI);
    SetTurn(turn);
    // The place in the turned frame, so that only the directions turn and the pin stays put. With
    // a quarter turn (1, 0) becomes (0, -1), which lies at (1, 0) again.
    const VyrMathPoint foot(x * std::cos(turn) + y * std::sin(turn), y * std::cos(turn) - x * std::sin(turn), low);
    return {shop_.Pin(foot, {0, 0, 1}, radius, high - low),
            {low, high},
            {y - radius, y + radius},
            [=](double at, double z) -> Spans {
              // Half the chord at this y. The maximum keeps the root from a negative number where
              // the line passes beside the pin.
              const double half = std::sqrt(std::max(0., radius * radius - (at - y) * (at - y)));
              if (half == 0 || z < low || z > high) return {};
              return {x - half, x + half};
            }};
  }
  Solid Block(double x, double y, double wide, double deep, double low, double high) {
    // An earlier Pin may have left its own turn in the workshop.
    SetTurn(0);
    return {shop_.Block({x, y, low}, wide, deep, high - low),
            {low, high},
            {y, y + deep},
            [=](double at, double z) -> Spans {
              if (at < y || at > y + deep || z < low || z > high) return {};
              return {x, x + wide};
            }};
  }
  Solid Slab(double low, double high) { return Block(-20, -20, 40, 40, low, high); }

  Solid Combine(const Solid& first, const Solid& second, Way way) {
    const auto isIn = [way](bool a, bool b) { return way == kUnion ? a || b : way == kCut ? a && !b : a && b; };
    // The lambda holds copies of both operands, so the outline outlives them; each further step
    // nests one level deeper.
    Solid result{nullptr, first.levels, first.turns,
                 [=](double y, double z) { return ::Combine(first.cross(y, z), second.cross(y, z), isIn); }};
    result.levels.insert(second.levels.begin(), second.levels.end());
    result.turns.insert(second.turns.begin(), second.turns.end());
    result.body = way == kUnion ? shop_.Unite(first.body, second.body)
                  : way == kCut ? shop_.Cut(first.body, second.body)
                                : shop_.Common(first.body, second.body);
    // When the union hands back the first body and the two are apart, the outline must leave out
    // the second solid as well, so the first is returned as it was.
    if (way == kUnion && result.body == first.body && shop_.AreApart(first.body, second.body)) return first;
    // Where the smaller one meets the other one each place may be the resolution off.
    constexpr double kResolution = 1e-3;
    // For a pin of radius 2 and height 3 the area is 20 pi, about 63, and the room about 0.063.
    const double room = kResolution * std::min(MeasureArea(first.body), MeasureArea(second.body));
    if (way == kCommon) {
      shop_.Expect("common part by outlines", shop_.GetVolume(result.body), result.GetVolume(), room);
    } else {
      // Compares the change against the first body, so that what earlier steps left in its volume
      // is not counted again.
      shop_.Expect(way == kUnion ? "added" : "left", shop_.GetVolume(result.body) - shop_.GetVolume(first.body),
                   result.GetVolume() - first.GetVolume(), room);
    }
    return result;
  }
  Solid Unite(const Solid& first, const Solid& second) { return Combine(first, second, kUnion); }
  Solid Cut(const Solid& first, const Solid& second) { return Combine(first, second, kCut); }
  // The results are dropped, since the checks happen inside Combine.
  void Fit(const Solid& whole, const Solid& part) {
    Cut(whole, part);
    Combine(whole, part, kCommon);
    Unite(whole, part);
  }

  void BetweenHalves() {
    // The bore is at most 6 deep in halves of 10, so it stays blind. The upper half starts at 0 or
    // a hair below, so the halves touch or overlap but never gape.
    const double radius = 2 + dice_.Below(4), deep = 3 + dice_.Below(4);
    const Solid low = Cut(Slab(-10, 0), Pin(0, 0, radius, -deep, 5)),
                high = Cut(Slab(-std::abs(Off()), 10), Pin(0, 0, radius, -5, deep));
    Fit(Unite(low, high), Pin(0, 0, radius + Off(), -deep, deep));
  }
  void InCrossingBores() {
    // Equal bores always overlap, being less than two radii apart. One of half the radius lies
    // within the first up to 0.5 radii aside and clear of it from 1.5 on.
    const double radius = 2 + dice_.Below(4), aside = radius * dice_.Between(0.2, 1.8), deep = 3 + dice_.Below(4);
    const double other = dice_.Chance(0.5) ? radius : radius * dice_.Between(0.5, 1.2);
    const Solid plate = Cut(Slab(-10, 0), Pin(0, 0, radius, -deep, 5));
    const Solid bored = Cut(plate, Pin(aside, 0, other, dice_.Chance(0.5) ? -deep : -deep - 1, 5));
    Fit(bored, Pin(0, 0, radius + Off(), -deep, dice_.Below(3)));
  }
  void InSteppedBore() {
    // Moved by aside, the wide bore touches the narrow one from within: radii 3 and 5 give 2
    // aside, and both reach x = -3. With equal radii the two coincide.
    const double radius = 2 + dice_.Below(4), wide = radius + dice_.Below(3), aside = wide - radius;
    const double step = 2 + dice_.Below(3), deep = step + 1 + dice_.Below(3);
    const Solid plate = Cut(Slab(-10, 0), Pin(0, 0, radius, -deep, 5));
    const Solid bored = Cut(plate, Pin(dice_.Chance(0.5) ? 0 : aside, 0, wide, -step, 5));
    if (dice_.Chance(0.5)) return Fit(bored, Pin(0, 0, radius + Off(), -deep, dice_.Below(3)));
    Fit(bored, Pin(0, 0, wide + Off(), -step, dice_.Below(3)));
  }
  void InBush() {
    const double inner = 2 + dice_.Below(3), outer = inner + 1 + dice_.Below(3), deep = 3 + dice_.Below(4);
    const Solid plate = Cut(Slab(-10, 0), Pin(0, 0, outer, -deep, 5));
    // The inner bore runs from -10 to 5, past both ends of the bush, which is at most 6 long.
    const Solid bush = Cut(Pin(0, 0, outer + Off(), -deep, 0), Pin(0, 0, inner, -10, 5));
    Fit(plate, bush);
    Fit(Unite(plate, bush), Pin(0, 0, inner + Off(), -deep, dice_.Below(3)));
  }
  void WithKey() {
    const double radius = 3 + dice_.Below(3), wide = 1 + 0.5 * dice_.Below(3), deep = radius + 1 + dice_.Below(2);
    // Each call draws new offsets, so both slots and the key differ by hairs. The depth is taken
    // from the moved y, so the far side lies at deep plus its own offset only.
    const auto makeKey = [&](double low, double high) {
      const double x = -wide / 2 + Off(), y = radius - 1 + Off();
      return Block(x, y, wide, deep - y + Off(), low, high);
    };
    const Solid hub = Cut(Cut(Slab(0, 8), Pin(0, 0, radius, -5, 15)), makeKey(-5, 15));
    // The shaft is never thinner than the nominal bore, and its slot ends at 0 and 8, whereas the
    // hub's runs right through.
    const Solid shaft = Cut(Pin(0, 0, radius + std::abs(Off()), -5, 15), makeKey(0, 8));
    const Solid key = makeKey(0, 8);
    dice_.Chance(0.5) ? Fit(hub, Unite(shaft, key)) : Fit(Unite(hub, shaft), key);
  }

  // Must stay before dice_, which refers into it; members are initialised in the order they are
  // declared.
  Workshop shop_;
  Dice& dice_;
  VyrMathAxis frame_;
};
}  // namespace

int main(int argc, char** argv) {
  return SearchSeeds(argc, argv, [](int seed) -> std::string {
    Dowels(seed).Run(PickKind(seed, 5));
    return "";
  });
}
