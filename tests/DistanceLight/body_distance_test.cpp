
/*
 * Measures minimum distances between bodies, cells, domains and lists of them and compares them
 * with values worked out by formula. An operator is made for two sides, may get options such as an
 * upper bound or a sign, and has to run before its distance, nearest points and support cells are
 * asked for. Run returns 0 on success; where nothing is found, the distance is the infinite value
 * of the factory. Other tests exchange bodies, offer unfit ones, replay a recorded run and stop
 * runs on their way.
 */
#include "CellsTest.h"
#include "JoinedSheets.h"
#include "PatchBody.h"
#include "Replays.h"
#include "StoppedRuns.h"
#include "TestBodies.h"
#include "VyrDistanceBodyBodyImpl.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrKroContainer.h"
#include "VyrKroOutput.h"
#include "VyrMathPlane.h"
#include "VyrNurbsSurface.h"
#include "VyrPlane.h"
#include "VyrPoint.h"
#include "VyrSphere.h"

namespace {

using Distance = VyrDistanceBodyBody;

// Minimum distances of whole bodies, as hosts ask for them.
class BodyDistance : public CellsTest {
protected:
  // Hands over the operator after its run, so that the caller can ask it for points and cells. A
  // failed run is noted with EXPECT, as ASSERT cannot be used in a function that returns a value.
  std::unique_ptr<Distance> Run(VyrBody* first, VyrBody* second) {
    std::unique_ptr<Distance> distance(VyrCreateDistanceBodyBodyOp(factory_, &data_, first, second));
    EXPECT_EQ(distance->Run(), 0);
    return distance;
  }

  static VyrMathAxis At(const VyrMathPoint& origin, const VyrMathVector& along = {0, 0, 1}) {
    return VyrMathAxis::FromNormal(origin, along);
  }
};

}  // namespace

TEST_F(BodyDistance, AgreesWithClosedForms) {
  VyrGeoFactory& f = *factory_;
  const auto sphere = [&](double x, double y, double z, double r) { return Keep(MakeSphere(f, At({x, y, z}), r)); };
  VyrBody* const box = Keep(MakeBox(f, {0, 0, 0}, 10, 10, 10));
  VyrBody* const balls = sphere(5, 5, 5, 1);  // the second one is nearer to the skin of the box
  // The first ball lies wholly inside, 4 away from the skin, while this one stands 1 above the
  // roof. Comparing skins alone would give 1 instead of 0.
  balls->AddDomain(sphere(5, 5, 12, 1)->GetDomain(1));
  const auto ballOfFaces = [&](const VyrMathPoint& centre, double r) {
    return Keep(MakeSurfaceBody(f, f.CreateSphere(At(centre), r), 12, 10));
  };
  // Most distances follow from the centres: 40^2 + 3^2 + 20^2 = 2009, less the radii 25 and 10.
  // Beside the cone the nearest place is its rim at (50, 0, 0), which is sqrt(10^2 + 3^2) from the
  // centre of the ball, less its radius 4.
  const struct {
    const char* name;
    VyrBody *first, *second;
    double distance;
  } rows[] = {
      {"balls of many faces", ballOfFaces({0, 0, 0}, 25), ballOfFaces({40, 3, 20}, 10), std::sqrt(2009) - 35},
      {"balls of many faces that cross", ballOfFaces({0, 0, 0}, 25), ballOfFaces({30, 3, 10}, 10), 0},
      {"beside a face", box, sphere(20, 5, 5, 3), 7},
      {"beside an edge", box, sphere(20, 20, 5, 3), 10 * std::sqrt(2) - 3},
      {"beside a corner", box, sphere(20, 20, 20, 3), 10 * std::sqrt(3) - 3},
      {"through a face", box, sphere(12, 5, 5, 3), 0},
      {"inside", box, sphere(5, 5, 5, 1), 0},
      {"one of two balls inside", box, balls, 0},
      {"a vertex in a solid", box, Keep(MakePointBody(f, {5, 5, 9})), 0},
      {"beside the foot of a cone", Keep(MakeCone(f, At({60, 0, 0}), 10, 20)), sphere(40, 0, 3, 4), std::sqrt(109) - 4},
      {"a small sphere beside a small box", Keep(MakeBox(f, {0, 0, 0}, 0.1, 0.1, 0.1)), sphere(0.2, 0.05, 0.05, 0.03),
       0.07},
      {"a ball of one face", Keep(MakeSurfaceBody(f, f.CreateSphere(VyrMathAxis(), 25))), sphere(-32, 0, 24, 5), 10},
      {"two rings", Keep(MakeTorus(f, At({0, 0, 0}), 20, 5)), Keep(MakeTorus(f, At({0, 0, 30}, {1, 0, 0}), 20, 3)),
       8.05551},
  };
  for (const auto& row : rows) {
    SCOPED_TRACE(row.name);
    // Both orders are tried, since the result must not depend on which body comes first.
    for (const bool exchanged : {false, true}) {
      VyrBody *const first = exchanged ? row.second : row.first, *const second = exchanged ? row.first : row.second;
      const auto distance = Run(first, second);
      EXPECT_NEAR(distance->GetDistance(), row.distance, 1e-5);
      VyrMathPoint points[2];
      distance->GetPoints(points[0], points[1]);
      // The points have to bear out the number. At distance 0 they must coincide, even where one
      // body lies wholly inside the other.
      EXPECT_NEAR(points[0].DistanceTo(points[1]), row.distance, 1e-5);
      VyrCell* cells[2] = {};
      distance->GetSupportCells(cells[0], cells[1]);
      // The cells come in the order of the arguments, so an exchange of the bodies exchanges them,
      // too.
      EXPECT_TRUE(first->Owns(cells[0]));
      EXPECT_TRUE(second->Owns(cells[1]));
    }
  }
}

TEST_F(BodyDistance, OfALineToAConeIsExactBesideItsTip) {
  // The slope is the length of the slant from the tip to the rim, by which the directions below
  // are divided to get unit length.
  const double radius = 3000, height = 4500, slope = std::hypot(radius, height), away = 7000;
  VyrBody* const cone = Keep(MakeFreeShells(MakeCone(*factory_, VyrMathAxis(), radius, height)));
  for (const auto& [angle, fromTip] : {std::pair(4.5, 30.0), {5.2, 5.0}, {1.7, 5.0}}) {
    const VyrMathVector out(std::cos(angle), std::sin(angle), 0), up(0, 0, 1), along = up ^ out;
    // Goes down the slant from the tip by 30 or 5, tiny steps against a slant of about 5408.
    const VyrMathPoint foot = VyrMathPoint(0, 0, height) + (out * radius - up * height) * (fromTip / slope);
    // The direction is at a right angle to the slant, as radius * height - height * radius is 0.
    // So this place is exactly 7000 away from the cone.
    const VyrMathPoint nearest = foot + (out * height + up * radius) * (away / slope);
    // The line runs level and at a right angle to that direction, so its nearest place is the one
    // just found. With 50 on one side and 70 on the other, that is neither its middle nor an end.
    VyrBody* const line = Keep(MakePolyline(*factory_, {nearest - along * 50, nearest + along * 70}));
    EXPECT_NEAR(Run(cone, line)->GetDistance(), away, 1e-6) << angle;
  }
}

// Faces on offsets of one surface are as far apart as the offsets say, unless the surface comes back on itself.
TEST_F(BodyDistance, OfOffsetFacesOfAFoldIsThatOfItsLegs) {
  std::vector<VyrMathPoint> poles;
  // A row of poles runs down at x = 0 and back up at x = 4, which makes a fold with two legs. The
  // second row repeats it at z = 30.
  for (const double z : {0.0, 30.0}) {
    for (const double y : {60, 40, 20, 0}) poles.emplace_back(0, y, z);
    for (const double y : {0, 20, 40, 60}) poles.emplace_back(4, y, z);
  }
  // Eight poles of degree 3 need 12 knots, which the multiplicities 4 + 1 + 1 + 1 + 1 + 4 give.
  // The first span depends on the four poles at x = 0 and the last one on those at x = 4, so the
  // legs are flat there.
  VyrSurface* const fold =
      factory_->CreateNurbsSurface(3, {0, 1, 2, 3, 4, 5}, {4, 1, 1, 1, 1, 4}, 1, {0, 1}, {2, 2}, poles);
  VyrBody* const legs = Keep(MakeSurfaceBody(*factory_, fold, 5, 1));
  for (const double offset : {3.0, -3.0}) {
    VyrBody* const layer = Keep(MakeSurfaceBody(*factory_, factory_->CreateOffsetSurface(fold, offset), 5, 3));
    VyrFace* const over = CellAt<VyrFace>(layer, {2, 60, 15});
    for (const double x : {0, 4}) {
      VyrFace* const leg = CellAt<VyrFace>(legs, {x, 60, 15});
      // Both faces are flat and upright, so their difference in x is the distance. For the leg
      // from which the layer was offset it is 3; for the other leg the offset says nothing about
      // it.
      const double expected = std::abs(over->GetRepresentativePoint().GetX() - x);
      const std::unique_ptr<Distance> distance(
          VyrCreateDistanceBodyBodyOp(factory_, &data_, VyrListPtrVyrCell{leg}, VyrListPtrVyrCell{over}));
      // The bound lies only 0.5 above the expected value, so a search that relies on a wrong
      // estimate would find nothing or too much.
      distance->SetDistanceUpperBound(expected + 0.5);
      EXPECT_EQ(distance->Run(), 0);
      EXPECT_NEAR(distance->GetDistance(), expected, 1e-6) << offset;
    }
  }
}

TEST_F(BodyDistance, OfManyFlatFacesLooksIntoTheirBays) {
  // Corners of a frame that lies open towards small triangles above. One of them is lower than the others.
  constexpr int kFaces = 80, kLow = 47;
  std::vector<VyrMathPoint> frames, above;
  std::vector<std::vector<int>> frameCorners, aboveCorners;
  for (int i = 0; i < kFaces; ++i) {
    const double x = 8 * i, height = i == kLow ? 2 : 3;
    // The corner lists count through one common array of points, so the numbers of a new polygon
    // start at what is already there.
    const int first = static_cast<int>(frames.size()), last = static_cast<int>(above.size());
    for (const auto& [dx, y] : {std::pair(0, 0), {8, 0}, {8, 2}, {2, 2}, {2, 8}, {0, 8}})
      frames.emplace_back(x + dx, y);
    // The triangle hangs over the open bay of its frame, 3 from the upright bar at its left but
    // just 1 from the next frame, which begins at dx = 8.
    for (const auto& [dx, y] : {std::pair(6, 5), {7, 5}, {7, 6}}) above.emplace_back(x + dx, y, height);
    frameCorners.push_back({first, first + 1, first + 2, first + 3, first + 4, first + 5});
    aboveCorners.push_back({last, last + 1, last + 2});
  }
  VyrBody* const low = Keep(factory_->CreatePolyBody(frames, frameCorners));
  VyrBody* const high = Keep(factory_->CreatePolyBody(above, aboveCorners));
  // The frozen state comes second, because it stays on the bodies. Both states must give the same
  // distance.
  for (const bool isFrozen : {false, true}) {
    if (isFrozen) low->Freeze(), high->Freeze();
    // The low triangle is 1 beside and 2 above the next frame, hence sqrt(5). The others, at
    // height 3, are at least sqrt(10) away, so one pair among 80 faces on either side decides.
    EXPECT_NEAR(Run(low, high)->GetDistance(), std::sqrt(1 + 2 * 2), 1e-9);
    EXPECT_NEAR(Run(high, low)->GetDistance(), std::sqrt(1 + 2 * 2), 1e-9);
  }
}

// The steps between neighbours are gaps of the join: a vertex lies beside most of its faces.
TEST_F(BodyDistance, OfPanelsJoinedOverStepsIsThatOfTheHighestOne) {
  constexpr int kSide = 9;
  constexpr double kStep = 0.012;
  // Lays 9 by 9 squares of side 10 and joins them. They may rise along x and differ in height by
  // up to five steps.
  const auto join = [&](const VyrMathPoint& corner, double slope, double step) {
    VyrListPtrVyrBody panels;
    for (int i = 0; i < kSide; ++i) {
      for (int j = 0; j < kSide; ++j) {
        // For i = 2 and j = 5 the remainder is 11 % 6 = 5, one of the highest panels. Five steps
        // are 0.06, still within the 0.1 given for the join.
        const VyrMathVector way(10 * i, 10 * j, 10 * i * slope + step * ((3 * i + j) % 6));
        panels.Append(Keep(MakeSheet(*factory_, corner + way, {10, 0, 10 * slope}, {0, 10, 0})));
      }
    }
    return Keep(JoinSheets(panels, 0.1));
  };
  const auto distance = Run(join({0, 0, 0}, 0, kStep), join({23, 0, 30}, 0.1, 0));
  // The upper sheet rises from its edge at x = 23, which is its lowest place at z = 30. Below that
  // edge lies the panel i = 2, j = 5 at height 0.06, so the distance is 29.94.
  EXPECT_NEAR(distance->GetDistance(), 30 - 5 * kStep, 1e-6);
}

// The surface touches the plane along x = 0, where neither face lies, and dips again over their common place.
TEST_F(BodyDistance, OfFacesWhoseSurfacesTouchBesideThem) {
  // z = x^2 (0.0005 (x - 20)^2 + 0.0025 + 0.001 (y - 5)^2), by the poles of its factors over x from -5 to 25, y from
  // -20 to 20.
  constexpr double kLowest[] = {7.875, -20.4375, 37.875, -19.6875, 9.375}, kSquareX[] = {25, -50, 25, 250, 625};
  // The poles of (y - 5)^2: 625 and 225 are its values at y = -20 and 20, and the middle one is
  // 625 - 50 * 40 / 2 = -375, from the slope of -50 at the start.
  constexpr double kSquareY[] = {625, -375, 225};
  std::vector<VyrMathPoint> poles;
  for (int j = 0; j < 3; ++j) {
    for (int i = 0; i < 5; ++i) {
      // The poles are evenly spaced in x and y, which makes both run linearly with the parameters.
      // Only then do the heights give the polynomial above.
      poles.emplace_back(-5 + 7.5 * i, -20 + 20 * j, kLowest[i] + 0.001 * kSquareX[i] * kSquareY[j]);
    }
  }
  VyrNurbsSurface* const dip = factory_->CreateNurbsSurface(4, VyrRawColldouble{-5.0, 25.0}, VyrRawCollint{5, 5}, 2,
                                                            VyrRawColldouble{-20.0, 20.0}, VyrRawCollint{3, 3}, poles);
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane());
  double lowU, lowV, highU, highV;
  dip->GetLimits().GetExtremities(lowU, lowV, highU, highV);
  // Takes corners by x and y for either surface. The plane uses them directly, while for the dip
  // they are scaled to its limits: x = 10 lies at (10 + 5) / 30, the middle of its range.
  const auto makeShell = [&](VyrSurface* surface, const std::vector<std::pair<double, double>>& corners) {
    std::vector<VyrSurParam> places;
    for (const auto& [x, y] : corners) {
      if (surface == plane)
        places.emplace_back(x, y, plane);
      else
        places.emplace_back(std::lerp(lowU, highU, (x + 5) / 30), std::lerp(lowV, highV, (y + 20) / 40), dip);
    }
    PatchBody body(*factory_);
    body.AddFace(surface, {body.MakePolygon(surface, places)});
    return Keep(body.MakeShell());
  };
  // The two faces are L shapes that overlap, seen from above, just where x is from 10 to 25 and y
  // from 0 to 10.
  VyrBody* const above = makeShell(dip, {{10, 0}, {25, 0}, {25, 20}, {-5, 20}, {-5, 10}, {10, 10}});
  VyrBody* const below = makeShell(plane, {{-5, -20}, {25, -20}, {25, 10}, {10, 10}, {10, 0}, {-5, 0}});

  // At y = 5 the height is least where its derivative in x vanishes: (x - 20)(2x - 20) + 5 = 0.
  // The greater root is about 19.743, inside the common place, and the height there is about
  // 0.987.
  const double x = 15 + std::sqrt(360) / 4;
  EXPECT_NEAR(Run(above, below)->GetDistance(), x * x * (0.0005 * (x - 20) * (x - 20) + 0.0025), 1e-5);
}

TEST_F(BodyDistance, OfCellsDomainsAndListsOfBodies) {
  VyrGeoFactory& f = *factory_;
  VyrBody* const box = Keep(MakeBox(f, {0, 0, 0}, 10, 20, 30));
  VyrBody* const near = Keep(MakePointBody(f, {5, 5, 34}));
  VyrBody* const far = Keep(MakePolyline(f, {{-9, 5, 1}, {-9, 5, 8}}));
  VyrFace *const floor = CellAt<VyrFace>(box, {5, 10, 0}), *const roof = CellAt<VyrFace>(box, {5, 10, 30});
  const FactoryGuard guard(factory_);
  // Takes over the operator and deletes it after the run. A missing operator and a failed run both
  // give -1, which no expected distance equals.
  const auto run = [&](Distance* made) {
    const std::unique_ptr<Distance> distance(made);
    return distance && distance->Run() == 0 ? distance->GetDistance() : -1.0;
  };
  const auto type = Distance::Minimum;
  const auto mode = Distance::General;
  EXPECT_NEAR(run(VyrCreateDistanceBodyBodyLight(&f, &data_, floor, roof, type, mode, VyrSkillBasic)), 30, 1e-9);
  EXPECT_NEAR(
      run(VyrCreateDistanceBodyBodyLight(&f, &data_, ShellOf(box), far->GetDomain(1), type, mode, VyrSkillAdvanced)), 9,
      1e-9);
  // The point is 4 above the roof, the line 9 beside the wall.
  EXPECT_NEAR(run(VyrCreateDistanceBodyBodyOp(&f, &data_, VyrListPtrVyrBody{box}, VyrListPtrVyrBody{far, near})), 4,
              1e-9);
  // The floor is listed twice on purpose: a repeated cell must not disturb the result.
  EXPECT_NEAR(run(VyrCreateDistanceBodyBodyOp(&f, &data_, VyrListPtrVyrCell{floor, floor}, VyrListPtrVyrCell{roof})),
              30, 1e-9);
  VyrListPtrVyrCell all;  // the volume, too, and its faces
  box->GetAllCells(all);
  EXPECT_NEAR(run(VyrCreateDistanceBodyBodyOp(&f, &data_, all, VyrListPtrVyrCell{CellAt<VyrVertex>(near, {5, 5, 34})})),
              4, 1e-9);

  // Where both sides are the same object or one is null, these calls make no operator at all.
  EXPECT_EQ(VyrCreateDistanceBodyBodyOp(&f, &data_, box, box), nullptr);
  EXPECT_EQ(VyrCreateDistanceBodyBodyOp(&f, &data_, box, nullptr), nullptr);
  EXPECT_EQ(VyrCreateDistanceBodyBodyLight(&f, &data_, floor, floor, type, mode, VyrSkillBasic), nullptr);
  // The typed variable selects the overload for bodies, which a bare nullptr could not do. That
  // form does make an operator without bodies, but its run fails until both have been set.
  VyrBody* const none = nullptr;
  const std::unique_ptr<Distance> later(
      VyrCreateDistanceBodyBodyLight(&f, &data_, none, none, type, mode, VyrSkillAdvanced));
  EXPECT_NE(later->Run(), 0);
  // Both sides are null at first. This call fills one of them, so the next one finds the null on
  // the other side.
  later->ReplaceBody(none, box);
  later->ReplaceBody(none, far);
  EXPECT_EQ(later->Run(), 0);
  EXPECT_NEAR(later->GetDistance(), 9, 1e-9);
  // The greatest distance is not supported.
  EXPECT_THROW(VyrCreateDistanceBodyBodyLight(&f, &data_, box, far, Distance::Maximum, mode, VyrSkillBasic),
               VyrTopOpIntError);
}

// A distance to what is no longer there, or stands elsewhere, is no great distance.
TEST_F(BodyDistance, RefusesUnfitBodies) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  VyrGeoFactory* const other = VyrCreateKroContainer();
  // Three kinds of unfit bodies: from another factory, without any content, and removed. The
  // makers are called in each round, so that each operator gets an unfit body of its own.
  const std::function<VyrBody*()> makers[] = {
      [&] {
        return MakeBox(*other, {15, 0, 0}, 10, 10, 10);
      },
      [&] { return Keep(factory_->CreateBody()); },
      [&] {
        VyrBody* const removed = MakeBox(*factory_, {15, 0, 0}, 10, 10, 10);
        factory_->Remove(removed);
        return removed;
      },
  };
  for (const auto& make : makers) {
    for (const bool isFirst : {true, false}) {
      VyrBody* const unfit = make();
      const std::unique_ptr<Distance> distance(
          VyrCreateDistanceBodyBodyOp(factory_, &data_, isFirst ? unfit : box, isFirst ? box : unfit));
      // The operator can still be made with such a body; it refuses when it runs.
      EXPECT_THROW(distance->Run(), VyrTopOpIntError);
    }
  }
  // The other factory is closed last, after the operators that refer to its bodies are gone.
  VyrCloseKroContainer(other);
}

// Hosts may set any number.
TEST_F(BodyDistance, OfAnUnknownKindIsNone) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  const auto distance = Run(box, Keep(MakePointBody(*factory_, {15, 5, 5})));
  // The operator has already found 5. A kind that is not in the enumeration must not leave that
  // value behind: the run returns 1 and the distance is infinite.
  distance->SetDistanceType(static_cast<Distance::VyrDistanceType>(900'000));
  EXPECT_EQ(distance->Run(), 1);
  EXPECT_EQ(distance->GetDistance(), factory_->GetInfinite());
  std::ostringstream text;
  VyrKroOutput out(text);
  // The text is not compared. Writing out the unknown kind merely has to work.
  distance->Dump(out);

  // The setter accepts this kind and the getter returns it; the refusal comes with the run, as an
  // error with the number 14.
  distance->SetDistanceType(Distance::Maximum);
  EXPECT_EQ(distance->GetDistanceType(), Distance::Maximum);
  EXPECT_EQ(distance->GetDistanceMode(), Distance::General);
  try {
    distance->Run();
    FAIL() << "the greatest distance is not supported";
  } catch (const VyrTopOpIntError& error) {
    EXPECT_EQ(error.GetIdentifier(), 14);
  }
}

TEST_F(BodyDistance, KeepsToItsOptions) {
  VyrGeoFactory& f = *factory_;
  VyrBody* const box = Keep(MakeBox(f, {0, 0, 0}, 10, 10, 10));
  VyrBody* const inside = Keep(MakePointBody(f, {5, 5, 8}));
  VyrBody* const outside = Keep(MakePointBody(f, {5, 5, 17}));
  for (const bool exchanged : {false, true}) {
    SCOPED_TRACE(exchanged);
    const std::unique_ptr<Distance> distance(exchanged ? VyrCreateDistanceBodyBodyOp(factory_, &data_, inside, box)
                                                       : VyrCreateDistanceBodyBodyOp(factory_, &data_, box, inside));
    // The sign and the check for containment are switched on the implementation, so the cast has
    // to match what the factory function returns.
    auto& impl = static_cast<VyrDistanceBodyBodyImpl&>(*distance);
    const auto run = [&] { return distance->Run() == 0 ? distance->GetDistance() : f.GetInfinite(); };
    EXPECT_EQ(run(), 0);
    // The point lies 2 below the roof, outside this bound, but it is inside the solid, and that
    // counts as 0.
    distance->SetDistanceUpperBound(1);  // the skin is farther away
    EXPECT_EQ(run(), 0);
    // A negative value takes the bound away. Otherwise the distance of 2 to the skin would be out
    // of reach in the next runs.
    distance->SetDistanceUpperBound(-1);
    impl.ActivateSignedDistance(true);
    EXPECT_NEAR(run(), -2, 1e-9);
    // Without this check the box is no more than its skin, and the 2 loses its sign.
    impl.ActivateVolumeContainmentCheck(false);
    EXPECT_NEAR(run(), 2, 1e-9);

    // Another body, with and without a bound; one just within it counts.
    distance->ReplaceBody(inside, outside);
    // Replacing a body drops the old result, so until the next run the distance is infinite.
    EXPECT_EQ(distance->GetDistance(), f.GetInfinite());
    // The new point is 7 above the roof: a bound of 6.9 misses it, 7.0 includes it, and -1 means
    // no bound.
    for (const auto& [bound, expected] : {std::pair(6.9, f.GetInfinite()), std::pair(7.0, 7.0), std::pair(-1.0, 7.0)}) {
      distance->SetDistanceUpperBound(bound);
      EXPECT_NEAR(run(), expected, 1e-9) << bound;
    }
    // A body that is on neither side replaces nothing.
    distance->ReplaceBody(inside, Keep(MakePointBody(f, {5, 5, 30})));
    distance->ActivateMultipleUse(true);
    EXPECT_NEAR(run(), 7, 1e-9);

    distance->EnableNormalProjectionInfo();
    // The nearest place of the box is (10, 5, 10), on an edge. The centre is sqrt(9^2 + 12^2) = 15
    // away from it, and less the radius of 10 that leaves 5.
    distance->ReplaceBody(outside, Keep(MakeSphere(f, At({19, 5, 22}, {1, 2, 3}), 10)));
    EXPECT_NEAR(run(), 5, 1e-9);
    unsigned char isNormal[2] = {};
    EXPECT_EQ(distance->GetNormalProjectionInfo(isNormal[0], isNormal[1]), 0);
    EXPECT_EQ(isNormal[exchanged ? 1 : 0], 0);  // the nearest place of the box is an edge
    // On the ball the connection stands at a right angle to the surface. The indices follow the
    // order in which the bodies were given.
    EXPECT_EQ(isNormal[exchanged ? 0 : 1], 1);
  }
}

// An exact body has nothing within a bound of 0; for triangles that is none.
TEST_F(BodyDistance, HasNoBoundOfZeroBetweenTriangles) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  VyrBody* const far = Keep(MakeBox(*factory_, {15, 0, 0}, 10, 10, 10));
  VyrBody* const mesh = Keep(factory_->CreatePolyBody({{15, 0, 0}, {25, 0, 0}, {15, 10, 0}}, {{0, 1, 2}}));
  for (VyrBody* const other : {far, mesh}) {
    const std::unique_ptr<Distance> distance(VyrCreateDistanceBodyBodyOp(factory_, &data_, box, other));
    distance->SetDistanceUpperBound(0);
    // The returned value is not checked, since for the exact body this run finds nothing. Both
    // others are 5 away from the box, so the bound alone makes the difference.
    distance->Run();
    EXPECT_NEAR(distance->GetDistance(), other == mesh ? 5 : factory_->GetInfinite(), 1e-9);
  }
}

// In the oldest models wires take the older engine, which knows no bound. The switch is read once for the process, so a
// new one runs this.
TEST_F(BodyDistance, OfWiresInOldModelsMayTakeTheNewerEngine) {
  // In this style the test program is started again for each EXPECT_EXIT, so the switch is read
  // afresh and not inherited from an earlier run.
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  const auto measure = [this](const char* value) {
    // The environment has to be set before the operator is made and run, as the switch keeps the
    // value that it is first read with.
    setenv("VyrDevelopmentStage", "TRUE", 1);
    setenv("HYX_WIREBODYNEWIMPL", value, 1);
    level_->SetLevel(7000);
    const std::unique_ptr<Distance> distance(
        VyrCreateDistanceBodyBodyOp(factory_, &data_, Keep(MakePolyline(*factory_, {{0, 0, 0}, {9, 0, 0}})),
                                    Keep(MakePolyline(*factory_, {{0, 2, 0}, {9, 2, 0}}))));
    distance->SetDistanceUpperBound(1);
    distance->Run();
    // The wires are 2 apart and the bound is 1. An engine without a bound still finds 2, which
    // gives exit code 0; one that keeps to it finds nothing, and its infinite distance gives 2.
    std::_Exit(distance->GetDistance() < 3 ? 0 : 2);
  };
  EXPECT_EXIT(measure("0"), testing::ExitedWithCode(0), "");
  EXPECT_EXIT(measure("1"), testing::ExitedWithCode(2), "");
}

TEST_F(BodyDistance, PointsAreTheCallersOnceTheyAreTaken) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  VyrBody* const sphere = Keep(MakeSphere(*factory_, At({20, 5, 5}), 3));
  VyrPoint* points[2] = {};
  {
    const FactoryGuard guard(factory_);
    // The operator is deleted at the end of this statement, without anybody having taken its
    // points.
    Run(box, sphere);
  }
  // Here, too, the operator ends with the statement, but the points taken from it have to live on.
  Run(box, sphere)->GetPoints(points[0], points[1]);
  EXPECT_NEAR(Keep(points[0])->GetMathPoint().DistanceTo({10, 5, 5}), 0, 1e-6);
  EXPECT_NEAR(Keep(points[1])->GetMathPoint().DistanceTo({17, 5, 5}), 0, 1e-6);

  // The places stay known when the caller has removed the points.
  const auto distance = Run(box, sphere);
  distance->GetPoints(points[0], points[1]);
  for (VyrPoint* const point : points) factory_->Remove(point);
  std::vector<std::unique_ptr<Distance>> others;
  // These runs make new points after the removal. If the operator still looked at the removed ones
  // instead of at places of its own, the values below could be wrong.
  for (const double x : {20.0, 30.0, 40.0}) others.push_back(Run(box, Keep(MakeSphere(*factory_, At({x, 0, 0}), 3))));
  VyrMathPoint places[2];
  distance->GetPoints(places[0], places[1]);
  EXPECT_NEAR(places[0].DistanceTo({10, 5, 5}), 0, 1e-6);
  EXPECT_NEAR(places[1].DistanceTo({17, 5, 5}), 0, 1e-6);
}

TEST_F(BodyDistance, IsReplayedFromItsRecord) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  VyrBody* const point = Keep(MakePointBody(*factory_, {5, 5, 8}));
  // Writes input and output of an operator as text, so that two of them can be compared as a
  // whole.
  const auto describe = [](VyrKroOperator& any) {
    std::ostringstream text;
    VyrKroOutput out(text);
    any.Dump(out);
    any.DumpOutput(out);
    // Each run makes points of its own.
    std::string told = text.str();
    const std::string name = "le point ";
    for (std::size_t at = told.find(name); at != std::string::npos; at = told.find(name, at)) {
      // The number ends at the first character that is no digit, or at the end of the text. After
      // the removal the search goes on at the same place, since what followed has moved up.
      const std::size_t end = told.find_first_not_of("0123456789", at + name.size());
      told.erase(at, std::min(end, told.size()) - at);
    }
    return told;
  };
  const std::unique_ptr<Distance> distances[] = {
      std::unique_ptr<Distance>(VyrCreateDistanceBodyBodyOp(factory_, &data_, box, point)),
      std::unique_ptr<Distance>(VyrCreateDistanceBodyBodyOp(factory_, &data_,
                                                            VyrListPtrVyrCell{CellAt<VyrFace>(box, {5, 5, 0})},
                                                            VyrListPtrVyrCell{CellsOf<VyrVertex>(point)[1]}))};
  for (const auto& distance : distances) {
    auto& impl = static_cast<VyrDistanceBodyBodyImpl&>(*distance);
    impl.ActivateSignedDistance(true);
    // The bound leaves room for the second pair, where the point is 8 above the floor.
    distance->SetDistanceUpperBound(9);
    distance->SetReferencePoint({1, 2, 3});
    // The lambda runs the original while it is recorded; the new operator is then built from that
    // record alone and has to run by itself.
    const auto replayed = ReloadFromRecord<Distance>(factory_, [&] { ASSERT_EQ(distance->Run(), 0); });
    ASSERT_TRUE(replayed);
    replayed->Run();
    EXPECT_EQ(describe(*replayed), describe(*distance));
    EXPECT_TRUE(HasOutputOf(factory_, *distance, *replayed));
    std::ostringstream text;
    VyrKroOutput out(text);
    EXPECT_EQ(impl.CheckOutput(out), 0) << text.str();

    // With a bound of 1 the outcome has to differ. This shows that the comparison above is able to
    // fail.
    replayed->SetDistanceUpperBound(1);
    replayed->Run();
    EXPECT_FALSE(HasOutputOf(factory_, *distance, *replayed));
  }
}

TEST_F(BodyDistance, CanBeStoppedAtEachFace) {
  VyrBody *const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10)), *const ball = Keep(
                                                                            MakeSphere(*factory_, At({20, 5, 5}), 3));
  // Gives a new operator for the same two bodies at each call, so that a stopped one need not be
  // used again.
  const auto make = [&] {
    return std::unique_ptr<VyrKroOperator>(VyrCreateDistanceBodyBodyOp(factory_, &data_, box, ball));
  };
  // The returned count has to exceed twice the number of faces of both bodies together, so it
  // grows with the faces instead of being a fixed few for the whole run.
  EXPECT_GT(RunWithStops(factory_, make), 2 * (box->GetNbCells(2) + ball->GetNbCells(2)));
}
