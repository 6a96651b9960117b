/*
 * Tests the operator that finds the least distance between two bodies, cells or domains, on a
 * factory and data taken from the base fixture. Most geometric cases go through Measure, which
 * runs a new operator, checks that the points it reports lie on the cells it reports, and compares
 * the distance with that of the old engine. Expected values come from closed forms, from dense
 * sampling or from the way the shapes were built. Other cases drive the operator directly: its
 * distance bound, replacement of operands, recording and replay, refused input and the choice of
 * engine. An operator made with VyrSkillAdvanced has no result before Run, while one made with
 * VyrSkillBasic can be asked at once.
 */
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "CellsTest.h"
#include "JoinedSheets.h"
#include "MovedBody.h"
#include "Replays.h"
#include "SurfaceSamples.h"
#include "TestBodies.h"
#include "VyrCircle.h"
#include "VyrCylinder.h"
#include "VyrDistanceMinBodyBody.h"
#include "VyrErrors.h"
#include "VyrFaceLocator.h"
#include "VyrGeoFactory.h"
#include "VyrKroOperator.h"
#include "VyrKroOutput.h"
#include "VyrKroReplayContext.h"
#include "VyrKroStream.h"
#include "VyrMathAxis.h"
#include "VyrMathConstants.h"
#include "VyrMathLine.h"
#include "VyrMathPlane.h"
#include "VyrNurbsSurface.h"
#include "VyrPoint.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrReplay.h"
#include "VyrSurface.h"
#include "VyrTorus.h"
#include "VyrVertexPointsMinDistance.h"

namespace {

using Distance = std::unique_ptr<VyrDistanceMinBodyBody>;

class MinimumDistance : public CellsTest {
protected:
  // Index 0 belongs to the first body handed to Measure and index 1 to the second. A support stays
  // null when the operator names no cell, and its point then keeps its default value.
  struct Answer {
    double distance;
    VyrCell* supports[2];
    VyrMathPoint points[2];
  };

  // Below this value a distance counts as contact and is compared with this tolerance instead of
  // 1e-7, since a search that stops early may leave a small remainder instead of zero.
  static constexpr double kContact = 5e-5;  // ends the search

  // Both operands share one T, so callers write Make<VyrCell> or Make<VyrDomain> when the pointers
  // have different types or when the overload for cells or domains is wanted. The result can be
  // null, and creation can throw.
  template <class T>
  Distance Make(T* first, T* second, VyrSkillValue skill = VyrSkillAdvanced) {
    return Distance(VyrCreateDistanceMinTopo(factory_, &data_, first, second, skill));
  }
  // The points lie at that distance on the cells that are named.
  Answer Measure(VyrBody* first, VyrBody* second) {
    const Distance op = Make(first, second);
    // Has to be set before Run, because the supports and points read below are results of that
    // run.
    op->SetPointComputationMode(1);
    EXPECT_EQ(op->Run(), 0);
    Answer answer{op->GetDistance(), {}, {}};
    op->GetSupportCells(answer.supports[0], answer.supports[1]);
    VyrPoint* points[2] = {};
    // The points stay with the operator here, unlike those from GetPoints, so nothing is kept or
    // removed; only their coordinates are copied into the answer, which outlives the operator.
    op->GetPoints_forDebug(points[0], points[1]);
    for (int i : {0, 1}) {
      // A cell and its point come together or not at all. The checks after this one need both, so
      // an index without a point is skipped.
      EXPECT_EQ(answer.supports[i] != nullptr, points[i] != nullptr);
      if (!points[i]) continue;
      answer.points[i] = points[i]->GetMathPoint();
      // The support must be a cell of the body on its own side, which catches swapped results as
      // well as cells of some temporary body.
      EXPECT_EQ((i == 0 ? first : second)->Owns(answer.supports[i]), 1);
      EXPECT_TRUE(LiesOn(answer.points[i], answer.supports[i]));
    }
    if (points[0]) {
      EXPECT_NEAR(answer.points[0].DistanceTo(answer.points[1]), answer.distance, 1e-7);
    }
    // With VyrSkillBasic the distance is there without a call to Run. The tolerance follows the
    // answer: a distance of 13 must agree within 1e-7, one of 0.00001 within 5e-5.
    const Distance old(VyrCreateDistanceMinBodyBodyImpl(factory_, &data_, first, second, VyrSkillBasic));
    EXPECT_NEAR(old->GetDistance(), answer.distance, answer.distance < kContact ? kContact : 1e-7) << "old engine";
    return answer;
  }
  // Uses one test per dimension of the cell. A vertex allows 1e-3 from its representative point.
  // On an edge the point must have exactly one parameter on the curve, and that must fall in the
  // limits of the edge, widened by 1e-3.
  static bool LiesOn(const VyrMathPoint& point, VyrCell* cell) {
    if (cell->GetDimension() == 0) return point.DistanceTo(cell->GetRepresentativePoint()) < 1e-3;
    if (cell->GetDimension() == 1) {
      VyrCrvParam at;
      return static_cast<VyrEdge*>(cell)->GetCurve()->GetParam(point, at) == 1 &&
             static_cast<VyrEdge*>(cell)->GetLimits().IsContaining(at, 1e-3);
    }
    // For a solid only the bounding box is tested, so this is a necessary condition and not a
    // proof that the point lies inside.
    if (cell->GetDimension() == 3) {
      VyrMathBox box;
      return cell->GetBoundingBox(box) && box.IsContaining(point);
    }
    const auto* const face = static_cast<VyrFace*>(cell);
    VyrSurParam at;
    // The parameter found is evaluated again, because finding one does not by itself show that the
    // point is on the surface. Then the face's own boundary decides: a point over the hole of a
    // sheet lies on the plane but gets another position than -1.
    return face->GetSurface()->GetParam(point, at) != 0 && face->GetSurface()->EvalPoint(at).DistanceTo(point) < 1e-6 &&
           VyrLocateInFace(face, at).position == -1;
  }

  // Gives a moved copy, so the cells of the result are not those of the given body and supports
  // cannot be compared between the two.
  VyrBody* Move(VyrBody* body, const VyrMathTransformation& motion) { return Keep(MakeMoved(body, motion)); }

  static VyrMathAxis At(const VyrMathPoint& origin, const VyrMathVector& along = {0, 0, 1}) {
    return VyrMathAxis::FromNormal(origin, along);
  }
};

}  // namespace

TEST_F(MinimumDistance, AgreesWithClosedForms) {
  VyrGeoFactory& f = *factory_;
  const auto box = [&](double x, double y, double z, double side = 10) {
    return Keep(MakeBox(f, {x, y, z}, side, side, side));
  };
  const auto sphere = [&](double x, double y, double z, double radius) {
    return Keep(MakeSphere(f, At({x, y, z}), radius));
  };
  const auto point = [&](double x, double y, double z) { return Keep(MakePointBody(f, {x, y, z})); };
  // Spans x from 0 to 60 and y from 0 to 40 at z = 0, with a hole of radius 10 round (30, 20). The
  // rows that use it depend on these numbers.
  VyrBody* const sheet = Keep(MakeHoledSheet(f, 60, 40, 10));
  VyrBody* const cylinder = Keep(MakeCylinder(f, At({0, 0, 0}), 3, 50));
  VyrBody* const torus = Keep(MakeTorus(f, At({0, 0, 0}), 20, 5));
  VyrBody* const ring = Keep(MakeArcs(f, At({0, 0, 0}), 10, 0.5, 0.5 + Vyr2PI, 3));
  // Each distance can be worked out by hand. The boxes by their corners leave gaps of 3, 4 and 12,
  // hence 13. The spheres have centres 25 apart and radii 5 and 10, hence 10. The point over the
  // hole is 1 from its axis, so 9 from the rim and 12 above it, hence 15. Dimensions are given
  // only where the nearest cell is unambiguous; with parallel faces many pairs are equally near.
  const struct {
    const char* name;
    VyrBody *first, *second;
    double distance;
    int dimensions[2];  // of the cells that carry the points, -1 when nothing is said
  } rows[] = {
      {"boxes by their corners", box(0, 0, 0), box(13, 14, 22), 13, {0, 0}},
      {"boxes by their edges", box(0, 0, 0), box(13, 14, 5), 5, {-1, -1}},
      {"boxes by their faces", box(0, 0, 0), box(3, 4, 15), 5, {-1, -1}},
      {"boxes that touch", box(0, 0, 0), box(3, 4, 10), 0, {-1, -1}},
      {"boxes that cross", box(0, 0, 0), box(5, 5, 5), 0, {-1, -1}},
      {"a box in a box", box(0, 0, 0, 30), box(5, 5, 5), 0, {-1, -1}},
      {"spheres", sphere(0, 0, 0, 5), sphere(12, 15, 16, 10), 10, {-1, -1}},
      {"spheres that touch", sphere(0, 0, 0, 5), sphere(9, 12, 0, 10), 0, {-1, -1}},
      {"skew cylinders", cylinder, Keep(MakeCylinder(f, At({-30, 12, 25}, {1, 0, 0}), 4, 60)), 5, {-1, -1}},
      {"a sphere in the hole of a torus", torus, sphere(0, 0, 0, 4), 11, {-1, -1}},
      {"a wire in a solid", box(0, 0, 0, 30), Keep(MakePolyline(f, {{3, 3, 3}, {20, 8, 9}})), 0, {-1, -1}},
      {"a wire through a solid", box(0, 0, 0), Keep(MakePolyline(f, {{-5, 3, 3}, {20, 8, 9}})), 0, {-1, -1}},
      {"a point over a face", sheet, point(5, 5, 7), 7, {2, 0}},
      {"a point over a hole", sheet, point(30.6, 20.8, 12), 15, {1, 0}},
      {"a point beside a face", sheet, point(63, 44, 12), 13, {0, 0}},
      {"a sphere over a hole", sheet, sphere(30, 20, 24, 6), 20, {-1, -1}},
      {"a sphere through a hole", sheet, sphere(30, 20, 0, 6), 4, {-1, -1}},
      {"a sphere on a face", sheet, sphere(10, 10, 4, 4), 0, {2, -1}},
      {"a ball that bulges through a face", sheet, sphere(10, 10, 3, 4), 0, {-1, -1}},
      {"a ring round a cylinder", ring, cylinder, 7, {-1, -1}},
      {"a point in the middle of a ring", ring, point(0, 0, 0), 10, {-1, 0}},
      {"lines that pass each other",
       Keep(MakePolyline(f, {{-10, 0, 0}, {10, 0, 0}})),
       Keep(MakePolyline(f, {{2, -10, 6}, {2, 30, 6}})),
       6,
       {1, 1}},
      {"lines side by side",
       Keep(MakePolyline(f, {{0, 0, 0}, {10, 0, 0}})),
       Keep(MakePolyline(f, {{4, 3, 4}, {24, 3, 4}})),
       5,
       {1, 0}},
      {"lines in a row",
       Keep(MakePolyline(f, {{0, 0, 0}, {10, 0, 0}})),
       Keep(MakePolyline(f, {{24, 0, 0}, {12, 0, 0}})),
       2,
       {0, 0}},
      {"points", point(1, 2, 3), point(3, 5, 9), 7, {0, 0}},
  };
  // Only the matrix of the rotation is taken, and the translation is given anew. The motion is
  // rigid, so distances must survive it, while the shapes end up oblique and far from the origin.
  const VyrMathTransformation motion(
      VyrMathTransformation(1.1, VyrMathLine({3, 2, 1}, VyrMathVector(1, -2, 0.5))).GetMatrix(), {1000, -700, 300});
  for (const auto& row : rows) {
    SCOPED_TRACE(row.name);
    // Measuring in both orders shows that the answer does not depend on which body comes first:
    // supports and points must be swapped, and the distances must be equal to the last bit.
    const Answer answer = Measure(row.first, row.second), back = Measure(row.second, row.first);
    const double sharp = row.distance == 0 ? kContact : 1e-7;
    EXPECT_NEAR(answer.distance, row.distance, sharp);
    EXPECT_NEAR(Measure(Move(row.first, motion), Move(row.second, motion)).distance, row.distance, sharp);
    for (int i : {0, 1}) {
      if (row.dimensions[i] >= 0) {
        // An assertion and not an expectation, because the next line dereferences the support. A
        // failure ends the test with the remaining rows unmeasured.
        ASSERT_TRUE(answer.supports[i]);
        EXPECT_EQ(answer.supports[i]->GetDimension(), row.dimensions[i]) << i;
      }
      EXPECT_EQ(back.supports[i], answer.supports[1 - i]);
      EXPECT_NEAR(back.points[i].DistanceTo(answer.points[1 - i]), 0, 1e-9);
    }
    EXPECT_EQ(back.distance, answer.distance);
  }
}

// The points that are answered are as far apart as it says, so only a nearer pair could prove it wrong.
TEST_F(MinimumDistance, NoSampleOfAnyTwoShapesIsNearer) {
  // Takes a grid of 13 by 13 parameters on each face and 49 points along each edge. The points lie
  // on the body, so the distance between two samples can never be less than the true minimum.
  const auto sample = [](VyrBody* body) {
    constexpr int kSteps = 12;
    std::vector<VyrMathPoint> points;
    for (const VyrFace* face : CellsOf<VyrFace>(body)) {
      VyrSurLimits limits;
      face->GetParamLimits(limits);
      for (int i = 0; i <= kSteps; ++i) {
        for (int j = 0; j <= kSteps; ++j) {
          const VyrSurParam at = limits.GetParam(double(i) / kSteps, double(j) / kSteps);
          // The parameter limits of a face form a rectangle that may reach beyond its boundary, as
          // at the hole of the sheet, so samples outside are dropped. Position 0 is accepted too,
          // where LiesOn insists on -1.
          if (VyrLocateInFace(face, at).position <= 0) points.push_back(face->GetSurface()->EvalPoint(at));
        }
      }
    }
    for (const VyrEdge* edge : CellsOf<VyrEdge>(body)) {
      for (int i = 0; i <= 4 * kSteps; ++i) {
        VyrCrvParam at;
        at.SetParam(double(i) / (4 * kSteps), edge->GetLimits());
        points.push_back(edge->GetCurve()->EvalPoint(at));
      }
    }
    return points;
  };
  struct Shape {
    std::string name;
    VyrBody* body;
    std::vector<VyrMathPoint> points;
  };
  std::vector<Shape> shapes;
  // The members of the braced list are evaluated from left to right, so the body is handed to Keep
  // before it is sampled.
  const auto add = [&](const std::string& name, VyrBody* body) { shapes.push_back({name, Keep(body), sample(body)}); };
  for (const SurfaceSample& surface : MakeSurfaceSamples(*factory_)) {
    if (surface.name == "plane") {
      Keep(surface.surface);  // as large as the model
    } else {
      add(surface.name, MakeSurfaceBody(*factory_, surface.surface, 2, 2));
    }
  }
  add("sheet", MakeHoledSheet(*factory_, 60, 40, 10));
  add("polyline", MakePolyline(*factory_, {{0, 0, 0}, {20, 5, 0}, {30, 30, 30}}));
  add("arcs", MakeArcs(*factory_, At({3, 2, 1}), 17, 0.3, 4, 3));

  const VyrMathTransformation motion(
      VyrMathTransformation(2, VyrMathLine(VyrMathO, VyrMathVector(3, 1, 2))).GetMatrix(), {70, 60, 90});
  // Each shape meets a moved copy of each shape, itself included. Only the body is moved; its
  // samples stay in the old place and get the same motion below, which avoids sampling again.
  for (const Shape& other : shapes) {
    VyrBody* const moved = Move(other.body, motion);
    for (const Shape& shape : shapes) {
      SCOPED_TRACE(shape.name + " and " + other.name);
      const double distance = Measure(shape.body, moved).distance;
      double least = VyrMathInfinite;
      for (const VyrMathPoint& point : other.points) {
        const VyrMathPoint there = motion * point;
        // Squares are compared in the inner loop and the root is taken once at the end, as the
        // number of pairs is the product of both sample counts.
        for (const VyrMathPoint& here : shape.points) least = std::min(least, here.SquareDistanceTo(there));
      }
      EXPECT_GE(distance, 0);
      // This is a bound from one side only: samples are coarse, so the true distance may be well
      // below the least one found.
      EXPECT_LE(distance, std::sqrt(least) + 1e-7);
    }
  }
}

// Every face competes with those around its opposite one.
TEST_F(MinimumDistance, OfTheSidesOfAWallIsItsThickness) {
  const auto cut = [this](VyrSurface* surface) { return Keep(MakeSurfaceBody(*factory_, surface, 6, 6)); };
  VyrSurface* const wave = MakeWavySurface(*factory_, 6, 100, 5);
  EXPECT_NEAR(Measure(cut(wave), cut(factory_->CreateOffsetSurface(wave, 3))).distance, 3, 1e-6);
  const VyrMathAxis axis = At({1, 2, 3}, VyrMathVector(0.6, 0, 0.8));
  // Coaxial cylinders of radius 10 and 7 leave a wall of 3. The second starts at another angle and
  // another height, so the borders of its faces do not line up with those of the first. The tori
  // below share their centre circle and differ by 10 - 8 = 2.
  EXPECT_NEAR(Measure(cut(factory_->CreateCylinder(axis, 10, 0, Vyr2PI, 0, 50)),
                      cut(factory_->CreateCylinder(axis, 7, 1, 1 + Vyr2PI, 10, 60)))
                  .distance,
              3, 1e-6);
  EXPECT_NEAR(Measure(cut(factory_->CreateTorus(axis, 40, 10, 0, Vyr2PI, 0, Vyr2PI)),
                      cut(factory_->CreateTorus(axis, 40, 8, 0, Vyr2PI, 0, Vyr2PI)))
                  .distance,
              2, 1e-6);
}

TEST_F(MinimumDistance, KeepsABoundAndRunsAgainOnOtherBodies) {
  for (const short level : {short{7000}, VyrNewestKroLevel}) {
    SCOPED_TRACE(level);
    // The level is set before the bodies are made, so that they are built at the level under test.
    level_->SetLevel(level);
    VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
    VyrBody* const near = Keep(MakeBox(*factory_, {14, 0, 0}, 10, 10, 10));
    VyrBody* const far = Keep(MakeSphere(*factory_, At({40, 5, 5}), 10));
    const Distance op = Make(box, far);
    EXPECT_EQ(op->GetDistance(), -1);
    op->SetPointComputationMode(1);
    VyrPoint *first = nullptr, *second = nullptr;
    // The rows run in order on one operator, so each starts from the operands the previous one
    // left. The sphere begins at x = 30, 20 from the box: a bound of 19 gives -1, while a bound of
    // 20 still includes it. Replacing it by the near box gives 14 - 10 = 4. In the fifth row far
    // is no longer an operand, so nothing changes. The last row brings it back, beyond the bound
    // of 3.
    const struct {
      double bound;
      VyrBody *old, *now;
      double distance;
    } steps[] = {{-1, nullptr, nullptr, 20}, {19, nullptr, nullptr, -1}, {20, nullptr, nullptr, 20},
                 {5, far, near, 4},          {5, far, box, 4},           {3, near, far, -1}};
    for (const auto& step : steps) {
      op->ReplaceBody(step.old, step.now);
      op->SetDistanceMax(step.bound);
      op->Run();
      EXPECT_NEAR(op->GetDistance(), step.distance, 1e-9) << step.bound;
      op->GetPoints_forDebug(first, second);
      // The pointers carry over from the row before, so this also shows that a run without a
      // result sets them back to null.
      EXPECT_EQ(first != nullptr, step.distance >= 0);
    }
    // The bound is still 3, less than the distance of 4, so this run finds nothing. Lifting the
    // bound with -1 and running again must give points without a new operator.
    op->ReplaceBody(far, near);
    op->Run();
    op->SetDistanceMax(-1);
    op->Run();
    op->GetPoints(first, second);  // the caller's from now on
    Keep(first);
    Keep(second);
    // The operands are box and near by now, so this would leave the box on both sides, which is
    // refused just as at creation.
    EXPECT_THROW(op->ReplaceBody(near, box), VyrTopOpInError);
  }

  // Their boxes meet, they don't.
  const Distance slanted = Make(Keep(MakePolyline(*factory_, {{0, 0, 0}, {20, 20, 0}})),
                                Keep(MakePolyline(*factory_, {{10, 0, 0}, {30, 20, 0}})));
  // The lines are parallel, 10 / sqrt(2) or about 7.07 apart, so the bound of 5 excludes them.
  // Overlapping bounding boxes alone cannot tell that; the bound has to be applied to the real
  // distance.
  slanted->SetDistanceMax(5);
  slanted->Run();
  EXPECT_EQ(slanted->GetDistance(), -1);
}

TEST_F(MinimumDistance, OfCellsAndDomainsLeavesThemAsTheyAre) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 20, 30));
  VyrBody* const sheet = Keep(MakeHoledSheet(*factory_, 60, 40, 10));
  VyrBody* const empty = Keep(factory_->CreateBody());
  VyrFace *const floor = CellAt<VyrFace>(box, {5, 10, 0}), *const roof = CellAt<VyrFace>(box, {5, 10, 30});
  VyrEdge* const edge = CellAt<VyrEdge>(box, {0, 0, 15});
  {
    // Declared before the operators, so it is destroyed after them.
    const FactoryGuard guard(factory_);
    const Distance faces = Make<VyrCell>(floor, roof, VyrSkillBasic);
    EXPECT_NEAR(faces->GetDistance(), 30, 1e-9);
    faces->Run();
    VyrCell *first = nullptr, *second = nullptr;
    faces->GetSupportCells(first, second);
    EXPECT_TRUE(floor->Owns(first));
    EXPECT_TRUE(roof->Owns(second));
    // Besides the box, the roof belongs to a body that the operator made to hold it. Replacing
    // that holder by the sheet leaves the floor against the sheet. Both lie at z = 0 and overlap,
    // hence the 0 below.
    VyrListPtrVyrBody holders;
    roof->GetBodies(holders);
    for (VyrBody* holder : holders) {
      if (holder != box) faces->ReplaceBody(holder, sheet);
    }
    faces->Run();
    EXPECT_EQ(faces->GetDistance(), 0);
    EXPECT_NEAR(Make<VyrCell>(CellAt<VyrVertex>(box, {10, 20, 0}), edge, VyrSkillBasic)->GetDistance(),
                std::hypot(10, 20), 1e-9);
    EXPECT_EQ(Make<VyrDomain>(ShellOf(box), ShellOf(sheet), VyrSkillBasic)->GetDistance(), 0);
    // The same object twice throws at creation, even with VyrSkillAdvanced, before any Run. An
    // empty body or a null cell does not throw but yields a null operator, so callers have to
    // handle both outcomes.
    EXPECT_THROW(Make<VyrCell>(floor, floor), VyrTopOpInError);
    EXPECT_THROW(Make<VyrDomain>(ShellOf(box), ShellOf(box)), VyrTopOpInError);
    EXPECT_THROW(Make(box, box), VyrTopOpInError);
    EXPECT_FALSE(Make(box, empty));
    EXPECT_FALSE(Make<VyrCell>(floor, nullptr));
  }
  VyrListPtrVyrBody bodies;
  floor->GetBodies(bodies);
  // Once the operators are gone the box is again the only body that holds the floor.
  EXPECT_EQ(bodies.Size(), 1);
}

TEST_F(MinimumDistance, OfBodiesThatShareACellIsNothing) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  // Builds a body from cells that still belong to the box, so two results can have the very same
  // cell in common. Lists count from 1, and the first cell sets the dimension of the domain, so
  // the cells handed in must share one dimension.
  const auto take = [&](const VyrListPtrVyrCell& cells) {
    VyrBody* const body = Keep(factory_->CreateBody());
    VyrDomain* const domain = body->CreateDomain(cells[1]->GetDimension());
    for (VyrCell* const cell : cells) domain->AddCell(cell);
    body->AddDomain(domain);
    return body;
  };
  VyrCell *const floor = CellAt<VyrFace>(box, {5, 5, 0}), *const wall = CellAt<VyrFace>(box, {5, 0, 5});
  VyrCell *const roof = CellAt<VyrFace>(box, {5, 5, 10}), *const edge = CellAt<VyrEdge>(box, {10, 5, 0});
  VyrCell *const post = CellAt<VyrEdge>(box, {10, 10, 5}), *const corner = CellAt<VyrVertex>(box, {0, 0, 0});
  EXPECT_EQ(Measure(take({floor, wall}), take({roof, wall})).distance, 0);
  EXPECT_EQ(Measure(take({edge, post}), take({edge})).distance, 0);
  EXPECT_EQ(Measure(take({corner}), take({corner})).distance, 0);
}

// Copies share their curves and surfaces.
TEST_F(MinimumDistance, OfEdgesOnOneCurveIsThatOfTheirRanges) {
  VyrCurve* const circle = factory_->CreateCircle(VyrMathPlane(VyrMathO), 10);
  VyrEdgeCurve* const shared = factory_->CreateEdgeCurve({circle});
  // Cuts the part between two fractions of the full circle. Each call makes its own vertices and
  // edge, so two results have only the edge curve and the circle in common. Side 1 is the start of
  // the edge and -1 its end.
  const auto cut = [&](double from, double to) {
    VyrBody* const body = Keep(factory_->CreateBody());
    VyrEdge* const edge = body->CreateEdge(shared);
    for (const short side : {1, -1}) {
      VyrCrvParam at;
      at.SetParam(side == 1 ? from : to, circle->GetLimits());
      edge->AddBoundingCell(body->CreateVertex(), side, factory_->CreatePointOnEdgeCurve(shared, circle, at));
    }
    VyrWire* const wire = body->CreateWire();
    wire->AddCell(edge);
    body->AddDomain(wire);
    return body;
  };
  VyrBody* const half = cut(0, 0.5);
  const Answer overlap = Measure(half, cut(0.25, 0.75));
  EXPECT_EQ(overlap.distance, 0);
  VyrCrvParam common[2], place;
  // The ranges 0 to 0.5 and 0.25 to 0.75 share 0.25 to 0.5, and the loop sets just these two
  // limits. The reported point has to lie between them, since elsewhere on the circle it would
  // miss one of the edges.
  for (int i : {0, 1}) common[i].SetParam(0.25 * (i + 1), circle->GetLimits());
  ASSERT_EQ(circle->GetParam(overlap.points[0], place), 1);
  EXPECT_TRUE(VyrCrvLimits(common[0], common[1]).IsContaining(place, 1e-6));
  // The nearer ends are 0.875 and 1, which is the start of the half: an eighth of a turn, so the
  // chord is 2 * 10 * sin(pi / 8), about 7.65. At the other side the gap is a quarter turn.
  EXPECT_NEAR(Measure(half, cut(0.75, 0.875)).distance, 20 * std::sin(VyrPI / 8), 1e-9);
}

TEST_F(MinimumDistance, OfVerticesIsThatOfTheirNearestPoints) {
  VyrBody* const strip = Keep(MakePolyline(*factory_, {{0, 0, 0}, {3, 4, 0}}));
  const VyrListPtrVyrVertex ends = CellsOf<VyrVertex>(strip);
  double distance = 0;
  int isSame = 0;
  VyrVertexPointsMinDistance(ends[1], ends[2], distance, isSame);
  EXPECT_NEAR(distance, 5, 1e-9);
  EXPECT_EQ(isSame, 0);
  VyrVertexPointsMinDistance(ends[1], ends[1], distance, isSame);
  EXPECT_EQ(distance, 0);
  EXPECT_EQ(isSame, 1);
  // Without a second vertex the distance is -1, and the flag is cleared again after the call
  // before had set it to 1.
  VyrVertexPointsMinDistance(ends[1], nullptr, distance, isSame);
  EXPECT_EQ(distance, -1);
  EXPECT_EQ(isSame, 0);
}

// One of the two points of the vertex between the sheets lies in the solid.
TEST_F(MinimumDistance, OfAVertexOverAGapIsThatOfItsNearestPoint) {
  level_->SetLevel(7000);
  // The sheets end at x = 10 and begin again at 10.06, a gap of 0.06 that the tolerance of 0.1
  // closes, so one vertex stands for both corners.
  VyrBody* const sheets = Keep(JoinSheets({Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0})),
                                           Keep(MakeSheet(*factory_, {10.06, 0, 0}, {10, 0, 0}, {0, 10, 0}))},
                                          0.1));
  // The first box spans x from 10.03 to 20.03 and holds only the point at 10.06; the second ends
  // at 10.03 and holds only the one at 10. Looking at just one of the points would fail for one of
  // the boxes.
  for (const double x : {10.03, 0.03}) {
    VyrBody* const box = Keep(MakeBox(*factory_, {x, -5, -5}, 10, 10, 10));
    const Distance op = Make<VyrCell>(CellAt<VyrVertex>(sheets, {10, 0, 0}), box->GetDomain(1)->GetCell(1));
    op->Run();
    EXPECT_EQ(op->GetDistance(), 0) << x;
  }
}

TEST_F(MinimumDistance, IsReplayedFromItsRecord) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  VyrBody* const sphere = Keep(MakeSphere(*factory_, At({40, 5, 5}), 10));
  const Distance op = Make(box, sphere);
  op->SetPointComputationMode(1);
  op->SetDistanceMax(100);
  // Recording covers the Run inside the lambda, so the mode and the bound must be set before it to
  // be part of the record.
  const auto replayed = ReloadFromRecord<VyrDistanceMinBodyBody>(factory_, [&] { op->Run(); });
  ASSERT_TRUE(replayed);
  const auto describe = [](VyrKroOperator& any) {
    std::ostringstream text;
    VyrKroOutput out(text);
    any.Dump(out);
    any.DumpOutput(out);
    return text.str();
  };

  replayed->Run();
  EXPECT_EQ(describe(*replayed), describe(*op));
  EXPECT_NE(describe(*op).find("\nDistance: 20\n"), std::string::npos) << describe(*op);
  EXPECT_TRUE(HasOutputOf(factory_, *op, *replayed));

  // Another distance than the recorded one is told.
  replayed->SetDistanceMax(1);
  // The gap is 20, so with a bound of 1 this run finds nothing and its output differs from that of
  // op.
  replayed->Run();
  EXPECT_FALSE(HasOutputOf(factory_, *op, *replayed));
}

// As far as this version knows them.
TEST_F(MinimumDistance, ReadsRecordsOfAnotherVersion) {
  VyrBody* const boxes[] = {Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10)),
                            Keep(MakeBox(*factory_, {14, 0, 0}, 10, 10, 10))};
  // The record is written by hand, and its parts must come in this order: the names, two version
  // numbers, two switches, the operands, then the operator's own data.
  VyrKroStream stream;
  stream.Write(std::string("VyrQuillonLight"), "Library");
  stream.Write(std::string("DistanceMinBodyBody"), "Operator");
  for (const char* const version : {"Major", "Minor"}) stream.WriteShort(1, version);
  stream.WriteLong(0, "WarningMode");
  stream.WriteBoolean(false, "Failsafe");
  // A plain operator serves only to write the two bodies the way an operator's input lists them.
  VyrTopOperator generic(factory_, &data_);
  generic.DefineInputAndOutputObjects({}, {boxes[0], boxes[1]});
  generic.WriteInput(stream);
  long position = 0;
  short version = 2;
  // Opening fills in the position that closing needs, so both calls must use the same variables,
  // with the settings written between them.
  stream.OpenWriteStreamHeader(position, version);
  stream.WriteShort(version, "iVersion");
  stream.WriteDouble(-1, "DistanceMax");
  stream.WriteBoolean(true, "PointComputationMode");
  stream.WriteLong(1, "MaxNumberOfTests");
  stream.CloseWriteStreamHeader(position, version);
  VyrKroReplayContext context(factory_);
  stream.Rewind(&context);
  const std::unique_ptr<VyrKroOperator> loaded(VyrReplayOperator(stream));
  auto* const op = dynamic_cast<VyrDistanceMinBodyBody*>(loaded.get());
  ASSERT_TRUE(op);
  op->Run();
  EXPECT_NEAR(op->GetDistance(), 4, 1e-9);
}

TEST_F(MinimumDistance, IsCheckedAgainstTheNewerEngine) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  const Distance op = Make(box, Keep(MakeBox(*factory_, {13, 0, 0}, 10, 10, 10)));
  op->Run();
  std::ostringstream text;
  VyrKroOutput out(text);
  // The check computes the distance a second time and writes both results down: 13 - 10 = 3, with
  // no difference. The text is compared literally, so a change of its wording breaks this test.
  EXPECT_EQ(op->CheckOutput(out), 0);
  EXPECT_NE(text.str().find("R19 Distance Ope returned distance = 3\nDiff (R16 - R19) = 0\n"), std::string::npos)
      << text.str();
}

TEST_F(MinimumDistance, OfPlanesWithoutEndIsRefusedWhereTheyCross) {
  const VyrMathVector x(2e6, 0, 0), y(0, 2e6, 0), z(0, 0, 2e6);
  VyrBody* const floor = Keep(MakeSheet(*factory_, {-1e6, -1e6, 0}, x, y));
  EXPECT_NEAR(Measure(floor, Keep(MakeSheet(*factory_, {-1e6, -1e6, 5}, x, y))).distance, 5, 1e-9);
  // The same plane with its two directions exchanged, so the normals are opposite; the distance
  // must still be 0.
  EXPECT_NEAR(Measure(floor, Keep(MakeSheet(*factory_, {-1e6, -1e6, 0}, y, x))).distance, 0, 1e-9);
  EXPECT_NEAR(Measure(floor, Keep(MakeBox(*factory_, {3, 4, 7}, 1, 1, 1))).distance, 7, 1e-9);
  // VyrSkillBasic does the work at creation, so the exception comes out of Make itself.
  EXPECT_THROW(Make(floor, Keep(MakeSheet(*factory_, {0, -1e6, -1e6}, y, z)), VyrSkillBasic), VyrTopOpInError);
}

TEST_F(MinimumDistance, NeedsNoData) {
  VyrBody* const point = Keep(MakePointBody(*factory_, {5, 5, 7}));
  for (VyrBody* const body : {Keep(MakeGridShell(*factory_, 2)), Keep(MakeHoledSheet(*factory_, 60, 40, 10))}) {
    // The data pointer is null here, in place of the fixture's data that Make would pass.
    const Distance distance(VyrCreateDistanceMinTopo(factory_, nullptr, body, point, VyrSkillBasic));
    EXPECT_NEAR(distance->GetDistance(), 7, 1e-7);
  }
}

// Without a word from the environment.
TEST_F(MinimumDistance, ChoosesTheNewerEngineForFiniteBodies) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  VyrBody* const sheet = Keep(MakeHoledSheet(*factory_, 60, 40, 10));
  VyrBody* const grid = Keep(MakeGridShell(*factory_, 2));
  VyrBody* const plane =
      Keep(MakeSheet(*factory_, {-1e6, -1e6, 50}, VyrMathVector(2e6, 0, 0), VyrMathVector(0, 2e6, 0)));
  // This call and the next three differ in one argument each: the mode, the second body, then the
  // data. With the grid the newer engine is chosen even for the infinite mode without data, but
  // asking for the old engine overrides that.
  EXPECT_TRUE(UseNewDistImpl(&data_, VyrDistanceMinNormal, box, sheet));
  EXPECT_FALSE(UseNewDistImpl(&data_, VyrDistanceMinInfinite, box, sheet));
  EXPECT_FALSE(UseNewDistImpl(&data_, VyrDistanceMinNormal, box, plane));
  EXPECT_FALSE(UseNewDistImpl(nullptr, VyrDistanceMinNormal, box, sheet));
  EXPECT_TRUE(UseNewDistImpl(nullptr, VyrDistanceMinInfinite, box, grid));
  EXPECT_FALSE(UseNewDistImpl(&data_, VyrDistanceMinOldEngine, box, grid));
}

// The switches are read when the library is loaded, so another process runs with them.
TEST_F(MinimumDistance, IsWrittenDownBesideThatOfTheOldEngine) {
  // The process number keeps test runs at the same time out of each other's folder, and whatever
  // an earlier process with that number left is removed first, so that only fresh lines are
  // counted.
  const std::filesystem::path folder =
      std::filesystem::path(testing::TempDir()) / ("old_vs_new" + std::to_string(getpid()));
  std::filesystem::remove_all(folder);
  std::filesystem::create_directories(folder);
  const std::string program = std::filesystem::read_symlink("/proc/self/exe");
  // The variables stand before the program, so the shell sets them for the child alone. The filter
  // names one other test; were this one included, the child would start children of its own.
  const std::string command = "DumpOldVsNewDistTraces=1 DumpOldVsNewDistTraces_DumpPath='" + folder.string() +
                              "' Yrk_LOG_NAME=case '" + program +
                              "' --gtest_filter=MinimumDistance.KeepsABoundAndRunsAgainOnOtherBodies >/dev/null";
  ASSERT_EQ(std::system(command.c_str()), 0);
  std::ifstream file(folder / "case.dump.csv");
  int count = 0;
  for (std::string line; std::getline(file, line); ++count) {
    std::vector<std::string> fields;
    std::istringstream text(line);
    for (std::string field; std::getline(text, field, ',');) fields.push_back(field);
    // Must hold before fields are read by index. Empty fields between commas count, but a comma at
    // the end of the line would add none.
    ASSERT_EQ(fields.size(), 43);
    EXPECT_EQ(fields[1], "case");
    EXPECT_EQ(fields[2], std::to_string(count + 1));
    EXPECT_NEAR(std::stod(fields[16]), std::stod(fields[30]), 1e-6);
  }
  // The number depends on the test the child runs. Run is called 17 times there, eight times per
  // level and once for the slanted lines, so not every run leaves a line.
  EXPECT_EQ(count, 9);
  std::filesystem::remove_all(folder);
}
