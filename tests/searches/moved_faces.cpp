// Parts with bores, pockets, slots and bosses, of which one feature or an outer wall is moved. What comes out must be
// the same part as when it is built with the new dimension, also with one of the operator's options or with new
// surfaces, as KIND says, and the way back leads to the first part. Moves that leave a face with other neighbours are
// left out.
#include <algorithm>
#include <cmath>

#include "BodyMeasures.h"
#include "Cutting.h"
#include "MovedBody.h"
#include "Search.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCreateFlexibleOperators.h"
#include "VyrEdge.h"
#include "VyrError.h"
#include "VyrFace.h"
#include "VyrMathTransformation.h"
#include "VyrSurface.h"
#include "VyrTopData.h"
#include "VyrTopFlexibleBRep.h"
#include "VyrTopFlexiblePlus.h"
#include "VyrTopTools.h"
#include "VyrVertex.h"

namespace {

constexpr double kHeight = 20;
// A move by which walls part that the resolution leaves one.
constexpr double kHair = 0.002;

// A block or a pin that is cut out of the plate or put on it.
struct Feature {
  bool isRound, isBoss;
  double x, y, a, b;  // middle and half sizes, or radius
  double low, high;   // its heights

  // Bits of the sides on which a point lies: its two ends, then the walls.
  int GetSides(const VyrMathPoint& point, double room = 1e-6) const {
    const double u = point.GetX() - x, v = point.GetY() - y, z = point.GetZ();
    const double beyond = isRound ? std::hypot(u, v) - a : std::max(std::abs(u) - a, std::abs(v) - b);
    if (beyond > room || z < low - room || z > high + room) return 0;
    const auto isAt = [room](double value, double place) { return std::abs(value - place) < room; };
    const int ends = isAt(z, low) + 2 * isAt(z, high);
    if (isRound) return ends + 4 * isAt(beyond, 0);
    return ends + 4 * isAt(u, -a) + 8 * isAt(u, a) + 16 * isAt(v, -b) + 32 * isAt(v, b);
  }
  bool IsOnWall(const VyrMathPoint& point) const { return GetSides(point) > 3; }
};

struct Part {
  double length = 100, width = 60;
  std::vector<Feature> features;

  VyrBody* Build(Workshop& shop) const {
    VyrBody* body = shop.Block({0, 0, 0}, length, width, kHeight);
    for (const Feature& f : features) {
      VyrBody* const tool = f.isRound ? shop.Pin({f.x, f.y, f.low}, {0, 0, 1}, f.a, f.high - f.low)
                                      : shop.Block({f.x - f.a, f.y - f.b, f.low}, 2 * f.a, 2 * f.b, f.high - f.low);
      body = f.isBoss ? shop.Unite(body, tool) : shop.Cut(body, tool);
    }
    return body;
  }

  Feature GetBlock() const { return {false, true, length / 2, width / 2, length / 2, width / 2, 0, kHeight}; }
};

Part MakePart(Dice& dice) {
  Part part;
  const int count = 2 + dice.Below(4);
  for (int i = 0; i < count; ++i) {
    Feature f;
    f.isRound = dice.Chance(0.5);
    f.isBoss = dice.Chance(0.3);
    // On a grid, so that walls fall together often.
    f.x = 5 * (1 + dice.Below(19));
    f.y = 5 * (1 + dice.Below(11));
    f.a = 2.5 * (1 + dice.Below(4));
    f.b = 2.5 * (1 + dice.Below(4));
    if (f.isRound) f.a += 0.7;  // else they touch each other along lines
    if (std::min({f.x - f.a, f.y - f.b, 100 - f.x - f.a, 60 - f.y - f.b}) == 0) continue;
    f.low = f.isBoss ? (dice.Chance(0.5) ? kHeight : 10) : (dice.Chance(0.5) ? -5 : 5.0 * (1 + dice.Below(3)));
    f.high = f.isBoss ? 30 + 5 * dice.Below(2) : 40;
    part.features.push_back(f);
  }
  return part;
}

// The walls of one feature; none where they are also walls of something else.
VyrListPtrVyrFace FindWalls(VyrBody* body, const Part& part, const Feature& feature) {
  VyrListPtrVyrFace walls;
  for (VyrFace* const face : VyrCellsOf<VyrFace>(body)) {
    if (!feature.IsOnWall(face->GetRepresentativePoint())) continue;
    std::vector<VyrMathPoint> corners;
    for (const VyrVertex* const vertex : VyrCellsOf<VyrVertex>(face)) corners.push_back(vertex->GetMathPoint());
    const auto isWallOf = [&](const Feature& other) {
      return std::ranges::all_of(corners, [&](const VyrMathPoint& corner) { return other.IsOnWall(corner); });
    };
    if (std::ranges::count_if(part.features, isWallOf) != 1 || !isWallOf(feature)) return {};
    walls.Append(face);
  }
  return walls;
}

// On which sides of the block and of each feature the corners of the body lie.
std::vector<std::vector<int>> FindCorners(const Part& part, VyrBody* body) {
  std::vector<std::vector<int>> corners;
  for (const VyrVertex* const vertex : VyrCellsOf<VyrVertex>(body)) {
    const VyrMathPoint place = vertex->GetMathPoint();
    std::vector<int>& sides = corners.emplace_back(1, part.GetBlock().GetSides(place, kHair));
    for (const Feature& f : part.features) sides.push_back(f.GetSides(place, kHair));
  }
  std::ranges::sort(corners);
  return corners;
}

bool IsSmooth(VyrBody* body, VyrEdge* edge, VyrFace* face, VyrFace* neighbour) {
  VyrTopData data;
  return edge->GetSharpness(&data, face, neighbour, VyrTopTools::GetShell(body, face)).sharpness == 2;
}

// Not where a face would part from one that it runs smoothly into, nor for faces of several shells.
bool CanMove(VyrBody* body, const VyrListPtrVyrFace& faces) {
  VyrShell* const shell = VyrTopTools::GetShell(body, faces[1]);
  for (VyrFace* const face : faces) {
    if (VyrTopTools::GetShell(body, face) != shell) return false;
    for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(face)) {
      VyrListPtrVyrCell beside;
      edge->GetBoundedCells(body, beside);
      for (VyrCell* const other : beside) {
        auto* const neighbour = static_cast<VyrFace*>(other);
        if (!faces.Locate(neighbour) && IsSmooth(body, edge, face, neighbour)) return false;
      }
    }
  }
  return true;
}

struct Option {
  const char* name;
  void (*set)(VyrTopFlexiblePlus&);
};
constexpr Option kOptions[] = {
    {"crossings checked", [](VyrTopFlexiblePlus& move) { move.SetCheckResultMode(1); }},
    {"all checked", [](VyrTopFlexiblePlus& move) { move.SetCheckResultMode(2); }},
    {"input left open", [](VyrTopFlexiblePlus& move) { move.SetFreezeOff(); }},
    {"body of a failure wanted", [](VyrTopFlexiblePlus& move) { move.SetCreateErrorBody(); }},
    {"rejected result wanted", [](VyrTopFlexiblePlus& move) { move.SetAATICR(); }},
    {"no gaps allowed", [](VyrTopFlexiblePlus& move) { move.SetMeanDimension(); }},
    {"gaps allowed", [](VyrTopFlexiblePlus& move) { move.SetGapCreationTol(0.01); }}};

template <class Operator>
VyrBody* RunSoundly(Operator& flexible, const std::string& how) {
  try {
    flexible.Run();
  } catch (const VyrError& error) {
    throw "R " + std::string(error.what()) + ", " + how;
  }
  VyrBody* const result = flexible.GetResult();
  if (!result) throw "nothing made, " + how;
  if (const std::string faults = FindFaults(result); !faults.empty()) throw faults + ", " + how;
  return result;
}

VyrBody* Move(Workshop& shop, VyrBody* body, VyrListPtrVyrFace faces, const VyrMathVector& way,
              const Option& option = {"moved", nullptr}) {
  VyrTopData data;
  body->Completed(1);
  const std::unique_ptr<VyrTopFlexiblePlus> move(VyrCreateFlexiblePlusOperator(shop.GetFactory(), &data, body));
  move->SetFacesTransfo(faces, VyrMathTransformation({}, way));
  if (option.set) option.set(*move);
  return RunSoundly(*move, option.name);
}

// Between faces that run smoothly into each other.
VyrListPtrVyrEdge FindSeams(VyrBody* body, const VyrListPtrVyrFace& faces) {
  VyrListPtrVyrEdge seams;
  for (VyrFace* const face : faces) {
    for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(face)) {
      const auto isBeyond = [&](VyrFace* other) {
        return other != face && edge->IsBounding(other) && IsSmooth(body, edge, face, other);
      };
      if (std::ranges::any_of(faces, isBeyond)) seams.AppendIfAbsent(edge);
    }
  }
  return seams;
}

// The same by surfaces in the new place.
VyrBody* Replace(Workshop& shop, VyrBody* body, const VyrListPtrVyrFace& faces, const VyrMathVector& way) {
  VyrTopData data;
  const std::unique_ptr<VyrTopFlexibleBRep> flexible(VyrCreateFlexibleBRepOperator(shop.GetFactory(), &data, body));
  const VyrListPtrVyrFace all = VyrCellsOf<VyrFace>(body);
  const VyrListPtrVyrFace moved = VyrCellsOf<VyrFace>(MakeMoved(body, VyrMathTransformation({}, way)));
  for (VyrFace* const face : faces) flexible->SetNewSurface(face, moved[all.Locate(face)]->GetSurface());
  for (VyrEdge* const seam : FindSeams(body, faces)) flexible->SetCanonicalTangentEdge(seam);
  return RunSoundly(*flexible, "replaced");
}

std::string Run(int seed) {
  Workshop shop(seed);
  Dice dice(seed + 77);
  const Part part = MakePart(dice);
  VyrBody* const body = part.Build(shop);
  Part changed = part;
  VyrListPtrVyrFace faces;
  const int which = dice.Below(static_cast<int>(part.features.size()) + 1);
  const double far = dice.Chance(0.3) ? kHair : dice.Chance(0.5) ? 0.3 : 1.7;
  const double angle = dice.Chance(0.5) ? 0 : dice.Between(0, 6.28);
  VyrMathVector way(far, 0, 0);
  if (which == static_cast<int>(part.features.size())) {
    changed.length += far;
    for (VyrFace* const face : VyrCellsOf<VyrFace>(body)) {
      if (std::abs(face->GetRepresentativePoint().GetX() - part.length) < 1e-6) faces.Append(face);
    }
  } else {
    way = {far * std::cos(angle), far * std::sin(angle), 0};
    changed.features[which].x += way.GetX();
    changed.features[which].y += way.GetY();
    faces = FindWalls(body, part, part.features[which]);
  }
  if (!faces.Size() || !CanMove(body, faces)) return {};
  VyrBody* const expected = changed.Build(shop);
  for (const int dimension : {1, 2}) {
    if (expected->GetNbCells(dimension) != body->GetNbCells(dimension)) return {};
  }
  if (FindCorners(changed, expected) != FindCorners(part, body)) return {};
  double room = 0.01;
  for (const VyrFace* const face : faces) room += far > kHair ? 0 : far * MeasureArea(face);
  VyrBody* const moved = Move(shop, body, faces, way);
  shop.Expect("volume", shop.GetVolume(moved), shop.GetVolume(expected), room);

  const int kind = PickKind(dice.Below(1000), std::size(kOptions) + 1);
  const bool isReplaced = kind == std::size(kOptions);
  const Option& option = kOptions[kind % std::size(kOptions)];
  VyrBody* const other = isReplaced ? Replace(shop, body, faces, way) : Move(shop, body, faces, way, option);
  shop.Expect(isReplaced ? "replaced" : option.name, shop.GetVolume(other), shop.GetVolume(expected), room);
  VyrListPtrVyrFace back;
  for (VyrFace* const face : faces) {
    const VyrMathPoint place = face->GetRepresentativePoint() + way;
    for (VyrFace* const image : VyrCellsOf<VyrFace>(moved)) {
      if (image->GetRepresentativePoint().DistanceTo(place) < 1e-3) back.AppendIfAbsent(image);
    }
  }
  if (back.Size() != faces.Size()) return {};
  shop.Expect("volume back", shop.GetVolume(Move(shop, moved, back, way * -1)), shop.GetVolume(body), 2 * room);
  return {};
}

}  // namespace

int main(int argc, char** argv) {
  return SearchSeeds(argc, argv, Run);
}
