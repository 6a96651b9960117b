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
// A loaf along y with a band of some width on top, between two halves of the roof. Its ends are bevelled left and
// right of the band, so that four faces meet in each of the band's corners.
class Loaf {
public:
  Loaf(double width, double slope) : half_(width / 2), slope_(slope) {}

  VyrBody* Make(VyrGeoFactory& factory) const {
    PatchBody parts(factory);
    const auto add = [&](std::vector<VyrMathPoint> corners) {
      VyrPlane* const plane = factory.CreatePlane(corners[0], corners[1], corners[2]);
      std::vector<VyrSurParam> places;
      for (const VyrMathPoint& corner : corners) plane->GetParam(corner, places.emplace_back());
      parts.AddFace(plane, {parts.MakePolygon(plane, places)});
    };
    // Four quarters, each seen from outside.
    const auto at = [](VyrMathPoint point, bool isRight, bool isBack) {
      return VyrMathPoint(isRight ? -point.GetX() : point.GetX(), isBack ? 20 - point.GetY() : point.GetY(),
                          point.GetZ());
    };
    const auto addTurned = [&](std::vector<VyrMathPoint> corners, bool isTurned) {
      if (isTurned) std::ranges::reverse(corners);
      add(corners);
    };
    for (const bool isRight : {false, true}) {
      for (const bool isBack : {false, true}) {
        addTurned({at(Top(), isRight, isBack), at(Eave(), isRight, isBack), at(Corner(), isRight, isBack),
                   at(Foot(), isRight, isBack)},
                  isRight != isBack);
      }
      addTurned({at(Top(), isRight, false), at(Top(), isRight, true), at(Eave(), isRight, true),
                 at(Eave(), isRight, false)},
                isRight);
      addTurned({at(Eave(), isRight, false), at(Eave(), isRight, true), at(Corner(), isRight, true),
                 at(Corner(), isRight, false)},
                isRight);
    }
    for (const bool isBack : {false, true}) {
      std::vector<VyrMathPoint> end{at(Foot(), false, isBack), at(Foot(), true, isBack), at(Top(), true, isBack)};
      if (half_ > 0) end.push_back(at(Top(), false, isBack));
      addTurned(end, isBack);
    }
    add({at(Foot(), true, false), at(Foot(), false, false), at(Corner(), false, false), at(Corner(), false, true),
         at(Foot(), false, true), at(Foot(), true, true), at(Corner(), true, true), at(Corner(), true, false)});
    if (half_ > 0) add({at(Top(), false, false), at(Top(), true, false), at(Top(), true, true), at(Top(), false, true)});
    return parts.MakeSolid();
  }

  // Corners of the front left quarter.
  VyrMathPoint Top() const { return {-half_, 0, 10}; }
  VyrMathPoint Foot() const { return {-half_ - 4, 0, 0}; }
  VyrMathPoint Eave() const { return {-12, BevelAt(-12, 10 - 12 * slope_), 10 - 12 * slope_}; }
  VyrMathPoint Corner() const { return {-12, BevelAt(-12, 0), 0}; }

private:
  double BevelAt(double x, double z) const { return (12 * (z - 10) - 30 * (x + half_)) / 100; }

  double half_, slope_;
};
}  // namespace

class VanishingFacesTest : public CellsTest {};

TEST_F(VanishingFacesTest, Loafs) {
  for (const auto& loaf : {Loaf(4, 0), Loaf(0, 0.25)}) {
    VyrBody* const body = Keep(loaf.Make(*factory_));
    const std::unique_ptr<VyrCheckerBody> checker(VyrCreateBodyChecker(factory_, &data_, body, nullptr));
    checker->SetExhaustiveCheck(1);
    checker->Run();
    EXPECT_TRUE(checker->GetLogicalResult());
    printf("%g %g\n", MeasureVolume(body), MeasureArea(body));
  }
}

TEST_F(VanishingFacesTest, BandBetweenTwoRoofs) {
  VyrBody* const solid = Keep(Loaf(4, 0).Make(*factory_));
  VyrBody* const wanted = Keep(Loaf(0, 0.25).Make(*factory_));
  const std::unique_ptr<VyrTopFlexibleBRep> flexible(VyrCreateFlexibleBRepOperator(factory_, &data_, solid));
  VyrTopFlexibleBRepImp& imp = *flexible->GetImplementation();
  imp.SetCRT(100);
  imp.Vanish(CellAt<VyrFace>(solid, {0, 10, 10}));
  for (const double y : {0, 20}) {
    imp.Vanish(CellAt<VyrEdge>(solid, {0, y, 10}));
    flexible->SetNewSurface(CellAt<VyrFace>(solid, {0, y, 5}), CellAt<VyrFace>(wanted, {0, y, 5})->GetSurface());
  }
  VyrLine* const ridge = Keep(factory_->CreateLine(VyrMathPoint(0, -50, 10), VyrMathPoint(0, 50, 10)));
  for (const int side : {-1, 1}) {
    flexible->SetLaydownEdge(CellAt<VyrEdge>(solid, {2.0 * side, 10, 10}), ridge, ridge->GetLimits());
    flexible->SetNewSurface(CellAt<VyrFace>(solid, {7.0 * side, 10, 10}),
                            CellAt<VyrFace>(wanted, {6.0 * side, 10, 8.5})->GetSurface());
    for (const double y : {0, 20}) {
      flexible->SetTargetPoint(CellAt<VyrVertex>(solid, {2.0 * side, y, 10}), {0, y, 10});
      flexible->SetNewSurface(CellAt<VyrFace>(solid, {7.0 * side, y, 5}),
                              CellAt<VyrFace>(wanted, {6.0 * side, y, 5})->GetSurface());
    }
  }
  flexible->Run();
  VyrBody* const body = Keep(flexible->GetResult());
  ASSERT_TRUE(body);
  const std::unique_ptr<VyrCheckerBody> checker(VyrCreateBodyChecker(factory_, &data_, body, nullptr));
  checker->SetExhaustiveCheck(1);
  checker->Run();
  EXPECT_TRUE(checker->GetLogicalResult());
  EXPECT_NEAR(MeasureVolume(body), MeasureVolume(wanted), 1e-3);
  EXPECT_NEAR(MeasureArea(body), MeasureArea(wanted), 1e-3);
}
