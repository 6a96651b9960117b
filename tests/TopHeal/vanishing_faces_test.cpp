#include <gtest/gtest.h>

#include "BodyMeasures.h"
#include "CellsTest.h"
#include "PatchBody.h"
#include "VyrCheckerBody.h"
#include "VyrCreateFlexibleOperators.h"
#include "VyrErrors.h"
#include "VyrKroJournalList.h"
#include "VyrLine.h"
#include "VyrPlane.h"
#include "VyrTopFlexibleBRep.h"
#include "VyrTopFlexibleBRepImp.h"

namespace {
struct Side {
  VyrMathPoint through;
  VyrMathVector outwards;

  double GetHeight(const VyrMathPoint& point) const { return (point - through) * outwards; }
};

// False for sides without one common corner.
bool Meet(const Side& a, const Side& b, const Side& c, VyrMathPoint& corner) {
  const double volume = (a.outwards ^ b.outwards) * c.outwards;
  if (std::abs(volume) < 1e-9) return false;
  const auto height = [](const Side& side) { return (side.through - VyrMathO) * side.outwards; };
  corner = VyrMathO + ((b.outwards ^ c.outwards) * height(a) + (c.outwards ^ a.outwards) * height(b) +
                       (a.outwards ^ b.outwards) * height(c)) /
                          volume;
  return true;
}

// The convex body inside all its sides, of which many may meet in one corner.
class Polytope {
public:
  Polytope(VyrGeoFactory& factory, const std::vector<Side>& sides) : sides_(sides) {
    FindCorners();
    PatchBody parts(factory);
    for (const Side& side : sides_) AddFace(factory, parts, side);
    body_ = parts.MakeSolid();
  }

  VyrBody* GetBody() const { return body_; }
  VyrSurface* GetSurface(std::size_t side) const { return planes_[side]; }
  VyrFace* GetFace(std::size_t side) const {
    for (VyrFace* const face : VyrCellsOf<VyrFace>(body_)) {
      if (face->GetSurface() == planes_[side]) return face;
    }
    return nullptr;
  }
  VyrEdge* GetEdge(std::size_t first, std::size_t second) const {
    for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(GetFace(first))) {
      if (edge->IsIn(GetFace(second))) return edge;
    }
    return nullptr;
  }

private:
  void FindCorners() {
    const std::size_t count = sides_.size();
    for (std::size_t i = 0; i < count; ++i) {
      for (std::size_t j = i + 1; j < count; ++j) {
        for (std::size_t k = j + 1; k < count; ++k) AddCorner(sides_[i], sides_[j], sides_[k]);
      }
    }
  }
  void AddCorner(const Side& a, const Side& b, const Side& c) {
    VyrMathPoint corner;
    if (!Meet(a, b, c, corner)) return;
    const auto isOutside = [&](const Side& side) { return side.GetHeight(corner) > 1e-6; };
    const auto isHere = [&](const VyrMathPoint& other) { return other.DistanceTo(corner) < 1e-4; };
    if (std::ranges::any_of(sides_, isOutside) || std::ranges::any_of(corners_, isHere)) return;
    corners_.push_back(corner);
  }

  // Round the middle, seen from outside.
  void AddFace(VyrGeoFactory& factory, PatchBody& parts, const Side& side) {
    std::vector<VyrMathPoint> corners;
    VyrMathVector sum;
    for (const VyrMathPoint& corner : corners_) {
      if (std::abs(side.GetHeight(corner)) > 1e-6) continue;
      corners.push_back(corner);
      sum += corner - VyrMathO;
    }
    const VyrMathPoint middle = VyrMathO + sum / static_cast<double>(corners.size());
    const VyrMathVector first = corners[0] - middle, second = side.outwards ^ first;
    const auto turn = [&](const VyrMathPoint& corner) {
      return std::atan2((corner - middle) * second / second.Norm(), (corner - middle) * first / first.Norm());
    };
    std::ranges::sort(corners, {}, turn);
    VyrPlane* const plane = factory.CreatePlane(middle, middle + first, middle + second);
    std::vector<VyrSurParam> places(corners.size());
    for (std::size_t i = 0; i < corners.size(); ++i) plane->GetParam(corners[i], places[i]);
    parts.AddFace(plane, {parts.MakePolygon(plane, places)});
    planes_.push_back(plane);
  }

  std::vector<Side> sides_;
  std::vector<VyrMathPoint> corners_;
  std::vector<VyrPlane*> planes_;
  VyrBody* body_ = nullptr;
};

// A house whose roof is two halves with a band between them. The walls at both ends stand on the band's corners.
struct Case {
  const char* name;
  std::vector<Side> front;  // walls from left to right, the outer two beside the band
  double ridge;             // where the halves meet when the band has gone
  std::function<void(std::vector<Side>& front, const Side& left, const Side& right)> change;
  std::vector<std::size_t> vanishing;                     // walls whose edges with the band go
  std::vector<std::pair<std::size_t, std::size_t>> moved;  // walls whose edges with the band pass to another side
};

constexpr std::size_t kBand = 0, kLeft = 1, kRight = 2, kFront = 6;
Side Wall(double x, double y, double headingX, double headingY) {
  const double length = std::hypot(headingX, headingY);
  return {{x, y, 10}, {headingX / length, headingY / length, 0.12}};
}

std::vector<Side> MakeSides(const std::vector<Side>& front, const Side& left, const Side& right) {
  std::vector<Side> sides = {{{0, 0, 10}, {0, 0, 1}}, left, right, {{0, 0, 0}, {0, 0, -1}}, {{-12, 0, 0}, {-1, 0, 0}},
                             {{12, 0, 0}, {1, 0, 0}}};
  sides.insert(sides.end(), front.begin(), front.end());
  for (const Side& wall : front) {
    const VyrMathPoint& at = wall.through;
    const VyrMathVector& out = wall.outwards;
    sides.push_back({{at.GetX(), 20 - at.GetY(), at.GetZ()}, {out.GetX(), -out.GetY(), out.GetZ()}});
  }
  return sides;
}

class VanishingBandTest : public CellsTest, public testing::WithParamInterface<Case> {};

TEST_P(VanishingBandTest, RoofClosesOverIt) {
  const Case& it = GetParam();
  constexpr double kFlat = 0.004, kSteep = 0.25;
  const Polytope solid(*factory_, MakeSides(it.front, {{-2, 0, 10}, {-kFlat, 0, 1}}, {{2, 0, 10}, {kFlat, 0, 1}}));
  VyrBody* const input = Keep(solid.GetBody());
  const Side left{{it.ridge, 0, 10}, {-kSteep, 0, 1}}, right{{it.ridge, 0, 10}, {kSteep, 0, 1}};
  std::vector<Side> front = it.front;
  it.change(front, left, right);
  std::vector<Side> sides = MakeSides(front, left, right);
  sides.erase(sides.begin());
  const Polytope wanted(*factory_, sides);
  Keep(wanted.GetBody());

  const std::unique_ptr<VyrTopFlexibleBRep> flexible(VyrCreateFlexibleBRepOperator(factory_, &data_, input));
  VyrTopFlexibleBRepImp& imp = *flexible->GetImplementation();
  imp.SetCRT(100);
  imp.Vanish(solid.GetFace(kBand));
  VyrEdge* const ridge = wanted.GetEdge(kLeft - 1, kRight - 1);
  for (const std::size_t i : {kLeft, kRight}) {
    flexible->SetNewSurface(solid.GetFace(i), wanted.GetSurface(i - 1));
    flexible->SetLaydownEdge(solid.GetEdge(kBand, i), ridge->GetCurve(), ridge->GetLimits());
  }
  for (std::size_t i = kFront; i < kFront + 2 * front.size(); ++i) {
    flexible->SetNewSurface(solid.GetFace(i), wanted.GetSurface(i - 1));
  }
  for (const std::size_t end : {kFront, kFront + front.size()}) {
    for (const std::size_t wall : it.vanishing) imp.Vanish(solid.GetEdge(kBand, end + wall));
    for (const auto& [wall, side] : it.moved) {
      imp.ChangeAdjFace(solid.GetEdge(kBand, end + wall), solid.GetFace(kBand),
                        solid.GetFace(side < kFront ? side : side - kFront + end));
    }
  }
  for (VyrVertex* const corner : CellsOf<VyrVertex>(solid.GetFace(kBand))) {
    // Three faces find their corner by themselves.
    const VyrVertex* const place = CellAt<VyrVertex>(wanted.GetBody(), corner->GetMathPoint());
    if (place->GetNbBoundedCells(wanted.GetBody()) > 3) flexible->SetTargetPoint(corner, place->GetMathPoint());
  }
  flexible->Run();
  VyrBody* const body = Keep(flexible->GetResult());
  ASSERT_TRUE(body);
  const std::unique_ptr<VyrCheckerBody> checker(VyrCreateBodyChecker(factory_, &data_, body, nullptr));
  checker->SetExhaustiveCheck(1);
  checker->Run();
  EXPECT_TRUE(checker->GetLogicalResult());
  EXPECT_NEAR(MeasureVolume(body), MeasureVolume(wanted.GetBody()), 1e-3);
  EXPECT_NEAR(MeasureArea(body), MeasureArea(wanted.GetBody()), 1e-3);
  EXPECT_EQ(CellsOf<VyrFace>(body).Size(), CellsOf<VyrFace>(wanted.GetBody()).Size());
  EXPECT_EQ(CellsOf<VyrEdge>(body).Size(), CellsOf<VyrEdge>(wanted.GetBody()).Size());
  EXPECT_EQ(CellsOf<VyrVertex>(body).Size(), CellsOf<VyrVertex>(wanted.GetBody()).Size());
}

const std::vector<Side> kOneWall = {Wall(-2, 0, -0.3, -1), Wall(0, 0, 0, -1), Wall(2, 0, 0.3, -1)};
const std::vector<Side> kTwoWalls = {Wall(-2, 0, -0.5, -1), Wall(0, -0.4, -0.2, -1), Wall(0, -0.4, 0.2, -1), Wall(2, 0, 0.5, -1)};
const std::vector<Side> kThreeWalls = {Wall(-2, 0, -0.5, -1), Wall(-1, -0.3, -0.3, -1), Wall(0, -0.3, 0, -1),
                                       Wall(1, -0.3, 0.3, -1), Wall(2, 0, 0.5, -1)};
const auto kStay = [](std::vector<Side>&, const Side&, const Side&) {};
const auto kGather = [](std::vector<Side>& front, const Side&, const Side&) {
  for (Side& wall : front) wall.through = {0, 0, 10};
};

INSTANTIATE_TEST_SUITE_P(Ends, VanishingBandTest,
                         testing::Values(Case{"OneGoes", kOneWall, 0, kGather, {1}, {}},
                                         Case{"TwoGo", kTwoWalls, 0, kGather, {1, 2}, {}},
                                         Case{"OneToTheRoof", kOneWall, 2, kStay, {}, {{1, kLeft}}},
                                         Case{"TwoToOneHalf", kTwoWalls, 2, kStay, {}, {{1, kLeft}, {2, kLeft}}},
                                         Case{"TwoToBothHalves", kTwoWalls, 0, kStay, {}, {{1, kLeft}, {2, kRight}}},
                                         Case{"OneToItsHalf",
                                              kTwoWalls,
                                              0,
                                              [](std::vector<Side>& front, const Side&, const Side&) {
                                                front[3].through = front[2].through;
                                              },
                                              {2},
                                              {{1, kLeft}}},
                                         Case{"OneToTheOtherHalf",
                                              kTwoWalls,
                                              -2,
                                              [](std::vector<Side>& front, const Side&, const Side& right) {
                                                Meet(front[1], front[2], right, front[3].through);
                                              },
                                              {2},
                                              {{1, kRight}}},
                                         Case{"MiddleOfThreeToTheRoof",
                                              kThreeWalls,
                                              1,
                                              [](std::vector<Side>& front, const Side& left, const Side&) {
                                                Meet(front[1], front[2], left, front[0].through);
                                                front[4].through = front[3].through;
                                              },
                                              {1, 3},
                                              {{2, kLeft}}}),
                         [](const auto& test) { return test.param.name; });
}  // namespace
