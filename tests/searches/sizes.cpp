// Operators on bodies of many parts, once with three times as many along each side: work must grow with the parts, not
// with their square. FROM sets the fewer ones along a side, VERBOSE=1 tells each time.
#include <ctime>

#include "CellsTest.h"
#include "MovedBody.h"
#include "QuillonAnalysis.h"
#include "QuillonBodies.h"
#include "QuillonCuts.h"
#include "QuillonFlexible.h"
#include "QuillonPersistent.h"
#include "Search.h"
#include "SurfaceSamples.h"
#include "TestBodies.h"
#include "VyrHybProject.h"
#include "VyrNurbsSurface.h"

namespace {
// Feet stand 10 apart. Pins have a radius of 3, so neighbours leave a gap of 4 and never touch.
constexpr double kStep = 10;  // from part to part

// Takes over the operator and deletes it on return, also when Run throws. The result is fetched
// before that.
template <class Operator>
VyrBody* Run(Operator* made) {
  const std::unique_ptr<Operator> op(made);
  op->Run();
  return op->GetResult();
}

struct Scene {
  Workshop& shop;
  int count;  // of parts along a side
  VyrGeoFactory* factory = shop.GetFactory();
  // Made from count, so it must stay declared below it: members are set in the order of their
  // declaration.
  double side = kStep * count;

  VyrBody* Trim(VyrBody* body, VyrBody* tool, VyrHybSelectionMode sides) const {
    VyrTopData data;
    return Run(VyrCreateTopTrimShell(factory, &data, body, tool, sides, NO_EXTRAPOLATION));
  }
  // One part at each place of a grid, in one body.
  template <class Make>
  VyrBody* Repeat(Make make) const {
    VyrBody* const all = factory->CreateBody();
    for (int i = 0; i < count * count; ++i) {
      // The place runs along x first, then y. With count 8, part 10 is in column 2 of row 1, so
      // its foot is at (25, 15, 0). Only the first domain of each made body goes into the whole.
      all->AddDomain(make(VyrMathPoint(kStep * (i % count + 0.5), kStep * (i / count + 0.5), 0))->GetDomain(1));
    }
    return all;
  }
};

const VyrMathVector kUp(0, 0, 1);
constexpr const char* kBodies[] = {"holes", "pins", "sinks", "balls", "grooves", "sieve"};

// The kind is the index in kBodies, so the numbers compared here and the order of the names must
// change together.
VyrBody* MakeBody(const Scene& scene, int kind) {
  Workshop& shop = scene.shop;
  const auto at = [](const VyrMathPoint& foot, double z) { return foot + kUp * z; };
  if (kind == 5) {
    VyrBody* const waves = MakeSurfaceBody(*scene.factory, MakeWavySurface(*scene.factory, 6, scene.side, 2));
    VyrBody* const pins = scene.Repeat([&](VyrMathPoint foot) { return shop.Pin(at(foot, -5), kUp, 3, 10); });
    return scene.Trim(waves, pins, NEGATIVE_POSITIVE_SIDE);
  }
  VyrBody* const plate = shop.Block({0, 0, 0}, scene.side, scene.side, 5);
  // The plate fills z from 0 to 5. Holes run from -1 to 6, so that they come out on both sides,
  // while pins stand right on the top from 5 to 12.
  VyrBody* const tools = scene.Repeat([&](VyrMathPoint foot) {
    if (kind == 0) return shop.Pin(at(foot, -1), kUp, 3, 7);
    if (kind == 1) return shop.Pin(at(foot, 5), kUp, 3, 7);
    if (kind == 2) return shop.Cone(at(foot, 6), kUp * -1, 3.5, 5);
    return kind == 3 ? shop.Ball(at(foot, 4.5), 3) : shop.Ring(at(foot, 5), kUp, 3, 1);
  });
  // Pins and balls are added to the plate, the other tools are taken away from it.
  return scene.Trim(plate, tools, kind == 1 || kind == 3 ? NEGATIVE_NEGATIVE_SIDE : NEGATIVE_POSITIVE_SIDE);
}

// The index is the kind that Operate compares with. The first one has no branch there, as Measure
// times the making of the body for it.
constexpr const char* kOperators[] = {"make",   "drill",   "level", "part", "project", "project square",
                                      "lay on", "extract", "check", "move", "measure", "mesh"};

void Operate(const Scene& scene, int kind, VyrBody* body) {
  VyrGeoFactory* const factory = scene.factory;
  VyrTopData data;
  const double side = scene.side;
  VyrMathDirection down(0, 0, -1);
  // A little slanted and close to the middle, so that it runs over many parts: with side 80 it
  // goes from y = 34.4 to 37.6, along the row whose feet are at 35.
  const auto line = [&](double z) { return MakePolyline(*factory, {{1, 0.43 * side, z}, {side - 1, 0.47 * side, z}}); };
  // The corner between four places is 7.07 from their feet, so a drill of radius 1 misses pins of
  // radius 3. The work is at one place, however many parts there are.
  if (kind == 1) scene.Trim(body, scene.shop.Pin({kStep, kStep, -9}, kUp, 1, 30), NEGATIVE_POSITIVE_SIDE);
  if (kind == 2)
    scene.Trim(body, scene.shop.Sheet({-5, -5, 4.2}, {side + 10, 0, 0}, {0, side + 10, 0}), NEGATIVE_POSITIVE_SIDE);
  // One off the middle: with 8 along a side this is x = 41, between the feet at 35 and 45.
  if (kind == 3)
    scene.Trim(body, scene.shop.Sheet({side / 2 + 1, -5, -9}, {0, side + 10, 0}, {0, 0, 30}), POSITIVE_POSITIVE_SIDE);
  if (kind == 4) Run(VyrCreateTopProject(factory, &data, line(20), body, &down));
  if (kind == 5) Run(VyrCreateTopProject(factory, &data, line(15), body, nullptr));
  if (kind == 6) {
    // A square on the underside of the plate. Its corner (9, 9) is 5.66 from the foot at (5, 5),
    // thus outside a hole of radius 3.
    VyrBody* const loop = MakePolyline(*factory, {{9, 9, 0}, {9, 11, 0}, {11, 11, 0}, {11, 9, 0}}, true);
    Run(VyrCreateTopDisconnectShell(factory, &data, body, loop));
  }
  if (kind == 7) Run(VyrCreateExtractCellsOpe(factory, &data, body, VyrListPtrVyrCell{VyrCellsOf<VyrFace>(body)[1]}));
  if (kind == 8) std::unique_ptr<VyrCheckerBody>(VyrCreateBodyChecker(factory, &data, body, nullptr))->Run();
  if (kind == 9) {
    VyrListPtrVyrFace moved{CellAt<VyrFace>(body, {side / 2, side / 2, 20})};
    const std::unique_ptr<VyrTopFlexiblePlus> move(VyrCreateFlexiblePlusOperator(factory, &data, body));
    move->SetFacesTransfo(moved, VyrMathTransformation({}, kUp * 0.1));
    move->Run();
  }
  if (kind == 10) {
    VyrBody* const ball = MakeSphere(*factory, VyrMathAxis(VyrMathPoint(side / 2, side / 2, 30)), 6);
    // Never run: with the basic skill the work is done on creation, as CheckDistances in wires.cpp
    // also reads it without Run.
    std::unique_ptr<VyrDistanceMinBodyBody>(VyrCreateDistanceMinTopo(factory, &data, body, ball, VyrSkillBasic));
  }
  if (kind == 11) {
    const auto mesh = VyrRef<VyrKroTessBody>::Adopt(VyrKroCreateTessBody(body, nullptr, VyrKroTessellateParam(0.05)));
    VyrKroFaceTess* ofFace = nullptr;
    for (VyrFace* const face : VyrCellsOf<VyrFace>(body)) mesh->GetFaceTess(face, ofFace);
  }
}

// In seconds of the processor. A refusal takes its time, too.
double Measure(unsigned seed, int body, int kind, int count) {
  Workshop shop(seed);
  const Scene scene{shop, count};
  std::clock_t start = std::clock();
  try {
    VyrBody* const made = MakeBody(scene, body);
    // Kind 0 keeps the earlier start and so times the making itself. For the others the clock
    // starts anew once the body is there.
    if (kind > 0) start = std::clock();
    Operate(scene, kind, made);
  } catch (const VyrError&) {
  }
  return static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
}
}  // namespace

int main(int argc, char** argv) {
  return SearchSeeds(
      argc, argv,
      [](int seed) -> std::string {
        constexpr int kTimes = 3;
        constexpr double kMost = 2.5 * kTimes * kTimes, kNoise = 0.02;
        // The body changes with each seed, the operator after every six, so 72 seeds meet all
        // pairs. Seed 20 gives body 2 and operator 3: sinks, part.
        const int body = seed % std::size(kBodies), kind = seed / std::size(kBodies) % std::size(kOperators);
        const int count = static_cast<int>(GetSetting("FROM", 8));
        const double few = Measure(seed, body, kind, count), many = Measure(seed, body, kind, kTimes * count);
        char words[200];
        std::snprintf(words, sizeof words, "%s, %s: %.3f s, with nine times the parts %.3f s", kBodies[body],
                      kOperators[kind], few, many);
        if (GetSetting("VERBOSE", 0) > 0) std::fprintf(stderr, "%d: %s\n", seed, words);
        // Nine times the parts may take 22.5 times as long: even growth gives 9, growth with the
        // square 81. Times below 0.02 s count as 0.02 s, so nothing under 0.45 s is ever told.
        return many > kMost * std::max(few, kNoise) ? words : "";
      },
      600);
}
