// Parallels of sections that pass the pole of a ball by a hair or, with CONE=1, the tip of a cone. SPACE=1 measures the
// distance in space. Lengths follow from the faces laid out flat.
#include <cmath>
#include <cstdio>

#include "BodyMeasures.h"
#include "CreateExtrapolParallelTool.h"
#include "Cutting.h"
#include "HybridFactories.h"
#include "PatchBody.h"
#include "Search.h"
#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrCone.h"
#include "VyrCreateTopDistanceTools.h"
#include "VyrCreateTopParallel.h"
#include "VyrDistanceTool.h"
#include "VyrDomain.h"
#include "VyrError.h"
#include "VyrExtrapolParallelTool.h"
#include "VyrGeoFactory.h"
#include "VyrHybIntersect.h"
#include "VyrInterpolatedLaw.h"
#include "VyrMathConstants.h"
#include "VyrSphere.h"
#include "VyrTopData.h"
#include "VyrTopGeodesicDistanceTool.h"
#include "VyrTopParallel.h"

namespace {

// Cuts a patched ball or cone with a plane that misses its pole or tip by 0.001 to 0.01, offsets
// the section on the surface and checks the outcome against a length known in closed form.
// Intersect yields the guide, and Offset moves it over the same shell by one constant distance.
// The result must have no faults, be a single wire and, except on a cone measured in space, match
// the expected length.
VyrBody* Intersect(VyrGeoFactory* factory, VyrBody* shell, VyrBody* sheet) {
  VyrTopData data;
  const std::unique_ptr<VyrHybIntersect> section(VyrCreateTopIntersect(factory, &data, shell, sheet));
  section->Run();
  return section->GetResult();
}

VyrBody* Offset(VyrGeoFactory* factory, VyrBody* guide, VyrBody* shell, double distance, short side, int corners) {
  VyrTopData data;
  const double places[2] = {0, 1}, values[2] = {distance, distance};
  VyrLaw* const law = factory->CreateInterpolatedLaw(2, places, values);
  const std::unique_ptr<VyrDistanceTool> tool(GetSetting("SPACE", 0) != 0
                                                  ? VyrCreateTopEuclidianDistanceTool(factory, &data, side, law)
                                                  : VyrCreateTopGeodesicDistanceTool(factory, &data, side, law));
  // Each tool works through a bare pointer to the one before, so the order of these locals counts:
  // they go in reverse, the parallel first and data last.
  const std::unique_ptr<VyrExtrapolParallelTool> joints(
      CreateExtrapolParallelTool(factory, &data, tool.get(), shell, corners));
  const std::unique_ptr<VyrTopParallel> parallel(VyrCreateTopParallel(joints.get(), guide));
  parallel->Run();
  return parallel->GetResult();
}

}  // namespace

int main(int argc, char** argv) {
  // Offset reads SPACE again for itself, so both places must keep the same default, or distance
  // would be worked out for the wrong measure.
  const bool isCone = GetSetting("CONE", 0) != 0, inSpace = GetSetting("SPACE", 0) != 0;
  return SearchSeeds(argc, argv, [&](int seed) -> std::string {
    Workshop shop(static_cast<unsigned>(seed));
    Dice& dice = shop.GetDice();
    VyrGeoFactory* const factory = shop.GetFactory();
    const double radius = dice.Chance(0.5) ? 30 : dice.Between(3, 100), half = dice.Between(0.4, 1.4);
    const int around = 1 + dice.Below(4), along = 1 + dice.Below(3);
    PatchBody parts(*factory);
    if (isCone) {  // it stands on its tip
      const VyrMathAxis rim({0, 0, radius * std::cos(half)}, {1, 0, 0}, {0, 1, 0});
      parts.AddPatches(factory->CreateCone(rim, radius * std::sin(half), half, 0, Vyr2PI, -radius, 0), around, along);
    } else {
      parts.AddPatches(factory->CreateSphere({}, radius, 0, Vyr2PI, -VyrPI / 2, VyrPI / 2), around, along);
    }
    VyrBody* const shell = parts.MakeShell();

    // On the ball, aside becomes an angle: radius 30 and aside 0.003 lean the plane by 0.0001,
    // which takes it past the pole at 0.003 along the surface.
    const double turn = dice.Between(0, Vyr2PI), aside = std::pow(10, dice.Between(-3, -2)), lean = aside / radius;
    const VyrMathVector up(0, 0, 1), out(std::cos(turn), std::sin(turn), 0), way = up ^ out;
    // Through the middle of the ball, or beside the axis of the cone.
    const VyrMathVector rise = isCone ? up : up * std::cos(lean) + out * std::sin(lean);
    const VyrMathPoint middle = isCone ? VyrMathO + out * aside : VyrMathO;
    // The sheet reaches 2 * radius each way from middle, so its edges stay clear of the shell.
    VyrBody* const sheet =
        MakeSheet(*factory, middle - (way + rise) * (2 * radius), way * (4 * radius), rise * (4 * radius));

    const short side = dice.Chance(0.5) ? 1 : -1;
    const int corners = dice.Chance(0.5) ? VyrExtrapolCorner : VyrExtrapolTangency;
    // Laid flat, the cone is a sector of angle 2 * pi * sin(half), which the section splits into
    // two wedges of about wide each.
    const double wide = VyrPI * std::sin(half), angle = dice.Between(0.02, 1.35);
    // Below radius * sin(wide / 2) the parallel still fits into the wedge. On the ball, angle 1 at
    // radius 30 is 30 along the surface or 28.77 straight through space.
    const double distance = isCone    ? radius * std::sin(wide / 2) * dice.Between(0.02, 0.9)
                            : inSpace ? 2 * radius * std::sin(angle / 2)
                                      : radius * angle;
    // In the wedge, two lines run beside its edges from their corner, distance / tan(wide / 2)
    // out, to the rim. Radius 30, wide pi / 2 and distance 10 give 2 * (28.28 - 10) = 36.57. On
    // the ball the parallel is a circle of radius * cos(angle).
    const double expected = isCone
                                ? 2 * (std::sqrt(radius * radius - distance * distance) - distance / std::tan(wide / 2))
                                : Vyr2PI * radius * std::cos(angle);
    char what[200];
    std::snprintf(what, sizeof what,
                  "radius %g half %g %dx%d turn %g aside %g distance %g side %d corners %d: ", radius, half, around,
                  along, turn, aside, distance, side, corners);
    try {
      VyrBody* const result = Offset(factory, Intersect(factory, shell, sheet), shell, distance, side, corners);
      if (!result) return std::string(what) + "nothing";
      if (const std::string faults = FindFaults(result); !faults.empty()) return what + faults;
      const double length = MeasureLength(result), room = isCone ? 0.03 + 2 * aside / std::tan(half) : 0.01;
      const bool isRight = (isCone && inSpace) || std::abs(length - expected) < room;
      if (isRight && result->GetNbDomains() == 1) return "";
      return what + std::to_string(length) + " long in " + std::to_string(result->GetNbDomains()) + " wires, not " +
             std::to_string(expected);
    } catch (const VyrError& error) {
      return std::string("R ") + what + error.what();
    }
  });
}
