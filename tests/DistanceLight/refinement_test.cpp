/*
 * Checks the last stage of a distance run, which turns a rough pair of places into the exact
 * nearest pair, and the list that hands such starts over. The first test builds an evaluator for
 * each side, feeds both with the start points to the refinement, and compares distance and cells
 * with values worked out by hand. The second fills a start list in mixed order and reads it back
 * by rank, margin and bound. Bodies are handed to Keep of the fixture, and evaluators live for one
 * row.
 */
#include "CellsTest.h"
#include "TestBodies.h"
#include "VyrDistanceBodyBodyConvergeGen.h"
#include "VyrDistanceInitList.h"
#include "VyrGeoFactory.h"
#include "VyrMathConstants.h"
#include "VyrSurface.h"
#include "VyrTopoEvalKro.h"

namespace {

class DistanceRefinement : public CellsTest {
protected:
  static VyrMathAxis At(const VyrMathPoint& origin, const VyrMathVector& along = {0, 0, 1}) {
    return VyrMathAxis::FromNormal(origin, along);
  }
};

}  // namespace

TEST_F(DistanceRefinement, FindsTheNearestPlacesFromANearStart) {
  VyrGeoFactory& f = *factory_;
  VyrBody* const plate = Keep(MakeSheet(f, {0, 0, 0}, {20, 0, 0}, {0, 20, 0}));
  const auto sphere = [&](double x, double y, double z, double r) { return Keep(MakeSphere(f, At({x, y, z}), r)); };
  const auto line = [&](const VyrMathPoint& a, const VyrMathPoint& b) { return Keep(MakePolyline(f, {a, b})); };
  const struct {
    const char* name;
    VyrBody *first, *second;
    // Rough places, one for each side, which need not lie on the body: (3, 2, 4) is 5.39 from the
    // centre of a sphere of radius 5. For lines and points they also choose the cell that is
    // evaluated.
    VyrMathPoint starts[2];
    // Worked out by hand: the centres of the two spheres are sqrt(144 + 225 + 256) = 25 apart,
    // less the radii 5 and 10 leaves 10. The sphere beside the plate is hypot(5, 12) - 4 = 9 from
    // the border at x = 20.
    double distance;
  } rows[] = {
      {"two spheres", sphere(0, 0, 0, 5), sphere(12, 15, 16, 10), {{3, 2, 4}, {4, 12, 10}}, 10},
      {"from the side of a cone down to its foot",
       Keep(MakeCone(f, At({60, 0, 0}), 10, 20)),
       sphere(40, 0, 3, 4),
       {{54, 1, 9}, {43, 1, 5}},
       std::sqrt(109) - 4},
      {"a plate and a sphere", plate, sphere(8, 7, 9, 4), {{7, 6, 0}, {9, 8, 5}}, 5},
      {"a sphere beside a plate", plate, sphere(25, 7, 12, 4), {{12, 3, 0}, {22, 7, 9}}, 9},
      {"plates side by side",
       plate,
       Keep(MakeSheet(f, {5, 5, 6}, {20, 0, 0}, {0, 20, 0})),
       {{9, 9, 0}, {12, 12, 6}},
       6},
      {"plates that cross", plate, Keep(MakeSheet(f, {5, 5, -3}, {10, 0, 0}, {0, 1, 10})), {{9, 9, 0}, {9, 6, 5}}, 0},
      {"skew lines", line({0, 0, 0}, {10, 0, 0}), line({3, -5, 4}, {3, 9, 4}), {{9, 0, 0}, {3, 8, 4}}, 4},
      {"lines side by side", line({0, 0, 0}, {10, 0, 0}), line({2, 3, 4}, {9, 3, 4}), {{9, 0, 0}, {3, 3, 4}}, 5},
      {"lines in a row",
       line({0, 0, 0}, {10, 0, 0}),
       line({12, 0, 1}, {19, 3, 9}),
       {{5, 0, 0}, {15, 1, 4}},
       std::sqrt(5)},
      {"a line over a plate", plate, line({2, 3, 4}, {9, 12, 8}), {{9, 9, 0}, {9, 12, 8}}, 4},
      {"a point over a sphere", sphere(0, 0, 0, 5), Keep(MakePointBody(f, {3, 4, 12})), {{0, 5, 2}, {3, 4, 12}}, 8},
      {"a point beside a ring",
       Keep(MakeArcs(f, At({0, 0, 0}), 10, 0.5, 0.5 + Vyr2PI, 3)),
       Keep(MakePointBody(f, {15, 0, 12})),
       {{8, -6, 0}, {15, 0, 12}},
       13},
  };
  for (const auto& row : rows) {
    SCOPED_TRACE(row.name);
    VyrBody* const bodies[2] = {row.first, row.second};
    std::unique_ptr<VyrTopoEvalKro> evaluators[2];
    for (int side : {0, 1}) {
      VyrBody* const body = bodies[side];
      // Bodies with faces are evaluated as a whole, wires and points by the single cell at the
      // start. One branch is cast to VyrCell because the two arms of the conditional would
      // otherwise be unrelated pointer types.
      evaluators[side] =
          body->GetDimension() >= 2
              ? std::make_unique<VyrTopoEvalKro>(body, factory_, &data_, true)
              : std::make_unique<VyrTopoEvalKro>(body->GetDimension() == 1
                                                     ? static_cast<VyrCell*>(CellAt<VyrEdge>(body, row.starts[side]))
                                                     : CellAt<VyrVertex>(body, row.starts[side]),
                                                 factory_, &data_, true);
    }
    VyrDistanceBodyBodyConvergeGen refinement(evaluators[0].get(), evaluators[1].get(), row.starts[0], row.starts[1],
                                              factory_, &data_);
    EXPECT_EQ(refinement.Run(), 0);
    VyrMathPoint points[2];
    VyrCell* cells[2] = {};
    EXPECT_NEAR(refinement.GetBestPointsAndCells(points[0], points[1], cells[0], cells[1]), row.distance, 1e-5);
    // Cell i has to come from body i, so results with their sides swapped fail here.
    for (int side : {0, 1}) EXPECT_EQ(bodies[side]->Owns(cells[side]), 1);
  }
}

TEST_F(DistanceRefinement, ReadsItsStartsFromTheNearestOn) {
  VyrFace* const face = CellsOf<VyrFace>(Keep(MakeSheet(*factory_, {0, 0, 0}, {20, 0, 0}, {0, 20, 0})))[1];
  VyrEdge* const edge = CellsOf<VyrEdge>(Keep(MakePolyline(*factory_, {{0, 0, 1}, {20, 0, 21}})))[1];
  VyrDistanceInitList inits(factory_, face, edge, VyrdoubleMax, level_, false);
  // Added in the order far, near, middle, so that rank 0 can only be t = 1 if the list sorts. The
  // height above the face is 1 + t / sqrt(2), which gives about 7.36, 1.71 and 4.54.
  for (const double t : {9.0, 1.0, 5.0}) {
    const VyrMathPoint onEdge = edge->GetCurve()->EvalPoint(VyrCrvParam(t, edge->GetCurve()));
    const VyrMathPoint below(onEdge.GetX(), onEdge.GetY(), 0);
    VyrSurParam onFace;
    const VyrCrvParam at(t, edge->GetCurve());
    face->GetSurface()->GetParam(below, onFace);
    ASSERT_TRUE(
        inits.AddInit(below, onEdge, face, edge, below.SquareDistanceTo(onEdge), nullptr, &at, &onFace, nullptr));
  }
  inits.SetMargin(1.5);
  VyrTopoParam* params[2] = {};
  double value = 0;
  EXPECT_TRUE(inits.GetInit(0, params[0], params[1], 100));
  EXPECT_TRUE(inits.GetInitCrvParam(0, VyrDistanceSide2, value));
  EXPECT_EQ(value, 1.0);
  // Side 1 is the face, which was entered with surface parameters only, so it has no curve
  // parameter to give.
  EXPECT_FALSE(inits.GetInitCrvParam(0, VyrDistanceSide1, value));
  EXPECT_TRUE(inits.GetInit(1, params[0], params[1], 100));   // 2.8 farther than the best: within both margins
  EXPECT_FALSE(inits.GetInit(2, params[0], params[1], 100));  // 5.6 farther
  EXPECT_FALSE(inits.GetInit(1, params[0], params[1], 4));    // beyond the bound
}
