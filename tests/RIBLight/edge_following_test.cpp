// Where ribs start on two surfaces and how they follow edges.
#include "EdgeFollowing.h"

#include <sstream>

#include "CellsTest.h"
#include "TestBodies.h"
#include "VyrCone.h"
#include "VyrCylinder.h"
#include "VyrErrors.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrMathConstants.h"
#include "VyrMathDirection.h"
#include "VyrPlane.h"
#include "VyrTopSharpness.h"

namespace {

// Checks free functions that work on the geometry and borders of cells: the directions in which
// two surfaces intersect, the piece of a divided edge that holds a place, the widening of surface
// limits, and the meeting of edges, vertices and faces. Each test builds small bodies with the
// factory of the base fixture, calls one function and compares the result with values that follow
// from the dimensions. GetDirections shares its result through sharpness_, so a test has to read
// that field before it asks for the next pair of surfaces.
class EdgeFollowing : public CellsTest {
protected:
  // Takes one place in space and finds its parameters on each surface first, because the search
  // wants parameters and not points. The place should lie on both surfaces. Returns the number of
  // directions written, and the array needs room for two.
  int GetDirections(VyrSurface* a, VyrSurface* b, const VyrMathPoint& at, VyrMathDirection* directions) {
    VyrSurParam atA, atB;
    a->GetParam(at, atA), b->GetParam(at, atB);
    return GetInitDataOnIntersection(a, atA, b, atB, directions, sharpness_, level_);
  }
  // The axis runs through (0, 0, 5) and the radius is 5, so a pipe with a horizontal axis touches
  // the plane z = 0 along a line through the origin.
  VyrCylinder* MakePipe(const VyrMathVector& along) {
    return Keep(factory_->CreateCylinder(VyrMathAxis::FromNormal({0, 0, 5}, along), 5, 0, 2 * VyrPI, -10, 10));
  }
  // The index counts from 1. The wire is handed to Keep, since the caller gets only the edge and
  // no longer sees the body.
  VyrEdge* GetEdge(VyrBody* wire, int i = 1) { return CellsOf<VyrEdge>(Keep(wire))[i]; }

  VyrTopSharpness sharpness_;
};

}  // namespace

TEST_F(EdgeFollowing, IntersectionsHaveTheirDirections) {
  VyrMathDirection directions[2];
  VyrPlane* const floor = Keep(factory_->CreatePlane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}));
  VyrPlane* const wall = Keep(factory_->CreatePlane({0, 0, 0}, {1, 0, 0}, {0, 0, 1}));
  // The planes z = 0 and y = 0 share the x-axis, and (3, 0, 0) lies on it. IsParallel leaves the
  // sense of the direction open.
  EXPECT_EQ(GetDirections(floor, wall, {3, 0, 0}, directions), 1);
  EXPECT_TRUE(directions[0].IsParallel({1, 0, 0}));
  EXPECT_EQ(sharpness_.sharpness, 1);

  VyrCylinder* const alongX = MakePipe({1, 0, 0});
  EXPECT_EQ(GetDirections(floor, alongX, {3, 0, 0}, directions), 1) << "one contact line";
  EXPECT_TRUE(directions[0].IsParallel({1, 0, 0}));
  // Planes that cross gave 1 above; surfaces that only touch, with a common tangent plane, give 2.
  EXPECT_EQ(sharpness_.sharpness, 2);
  // Two pipes of one radius cross in two ellipses.
  VyrCylinder* const alongY = MakePipe({0, 1, 0});
  // The pipes are y² + (z-5)² = 25 and x² + (z-5)² = 25, hence x² = y². Both ellipses pass through
  // the origin, one along (1, 1, 0) and one along (1, -1, 0). Each unit direction has an x-part of
  // size sqrt(0.5), and their product is 0.
  EXPECT_EQ(GetDirections(alongX, alongY, {0, 0, 0}, directions), 2);
  EXPECT_NEAR(std::abs(directions[0] * VyrMathVector(1, 0, 0)), std::sqrt(0.5), 1e-6);
  EXPECT_NEAR(directions[0] * directions[1], 0, 1e-6);
}

TEST_F(EdgeFollowing, APlaceGoesToThePieceThatHoldsIt) {
  VyrEdge* const edge = GetEdge(MakePolyline(*factory_, {{0, 0, 0}, {4, 0, 0}}));
  // The same line from 0 to 4, divided at 3: the pieces are 3 and 1 long.
  VyrBody* const pieces = Keep(MakePolyline(*factory_, {{0, 0, 0}, {3, 0, 0}, {4, 0, 0}}));
  VyrEdge *const first = CellsOf<VyrEdge>(pieces)[1], *const second = CellsOf<VyrEdge>(pieces)[2];
  // The journal names this edge as a result, too, but it lies far from the line, so no ratio may
  // lead to it.
  VyrEdge* const stray = GetEdge(MakePolyline(*factory_, {{9, 9, 0}, {99, 9, 0}}));
  const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
  journal->ReportModification({edge}, {first, second, stray});
  const struct {
    double ratio;
    VyrEdge* piece;
    // Ratio 0.5 is x = 2, which is 2/3 of the first piece. Ratio 0.875 is x = 3.5, half of the
    // second piece, which runs from 3 to 4.
    double onPiece;
  } cases[] = {{0, first, 0}, {0.5, first, 2.0 / 3}, {0.875, second, 0.5}, {1, second, 1}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.ratio);
    VyrEdge* piece = nullptr;
    double ratio = 0;
    FollowEdgeAndRatio(&data_, edge, one.ratio, journal.get(), piece, ratio);
    EXPECT_EQ(piece, one.piece);
    EXPECT_NEAR(ratio, one.onPiece, 1e-9);
  }
}

TEST_F(EdgeFollowing, LimitsGrowUpToTheSeam) {
  const VyrMathAxis axis = VyrMathAxis::FromNormal({0, 0, 0}, {0, 0, 1});
  VyrSurface* const tower = Keep(factory_->CreateCylinder(axis, 5, 0, 2 * VyrPI, 0, 10));
  // Up there it is six times as wide as where its parameter is a length.
  VyrSurface* const funnel = Keep(factory_->CreateCone(axis, 1, 1.5, 0, 2 * VyrPI, 0, 10));
  const struct {
    const char* name;
    VyrSurface* surface;
    double u;
    bool isWidened, isSwitch;
    // The lower u that is expected afterwards. It stays at the 1 of the inner limits unless the
    // parameter widens them.
    double low;
  } cases[] = {{"inside", tower, 2, false, false, 1},
               {"on the seam", tower, 0, false, true, 1},
               {"beside the seam", tower, 0.5, true, false, 0.5},
               {"close to the seam", funnel, 0.0009, true, false, 0.0009}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.name);
    VyrSurface* const surface = one.surface;
    // The limits span u from 1 to 3 and v from 2 to 8. Each case has v = 5, which is within, so u
    // alone decides.
    const VyrSurLimits inner({1, 2, surface}, {3, 8, surface});
    const VyrSurParam at(one.u, 5, surface);
    VyrSurLimits working = inner;
    int isSwitch = 0;
    // The result tells whether the working limits grew, and isSwitch tells that the parameter lies
    // on the seam. At u = 0.5 the lower limit moves from 1 to 0.5; at u = 0 the seam is reported
    // and the limits stay as they were.
    EXPECT_EQ(IncludeParamAndTestUVSwitch(&at, &isSwitch, &inner, surface->GetLimits(), surface, working),
              one.isWidened);
    EXPECT_EQ(isSwitch != 0, one.isSwitch);
    double lowU, lowV, highU, highV;
    working.GetExtremities(lowU, lowV, highU, highV);
    EXPECT_DOUBLE_EQ(lowU, one.low);
  }
}

TEST_F(EdgeFollowing, EdgesMeetFacesOnlyInsideTheirBorders) {
  VyrListPtrVyrFace faces = CellsOf<VyrFace>(Keep(MakeHoledSheet(*factory_, 10, 10, 2)));
  const struct {
    const char* name;
    VyrMathPoint from, to;
    // The last flag of a case is the answer when confused is set. The line "along" lies within the
    // sheet, and it counts as a meeting only then.
    bool meets, meetsConfused;
  } cases[] = {{"through", {1, 1, -1}, {1, 1, 1}, true, true},
               {"through the hole", {5, 5, -1}, {5, 5, 1}, false, false},
               {"too short", {1, 1, 1}, {1, 1, 2}, false, false},
               {"along", {1, 1, 0}, {1, 3, 0}, false, true}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.name);
    VyrEdge* const edge = GetEdge(MakePolyline(*factory_, {one.from, one.to}));
    const auto meets = [&](bool confused) {
      return IntersectEdgeWithListFaces(level_, edge, edge->GetStartVertex(), edge->GetEndVertex(), faces, confused);
    };
    EXPECT_EQ(meets(false), one.meets);
    EXPECT_EQ(meets(true), one.meetsConfused);
  }
}

TEST_F(EdgeFollowing, VerticesKnowTheirPlaceOnFacesAndEdges) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 8, 6));
  for (VyrFace* const face : CellsOf<VyrFace>(box)) {
    for (VyrVertex* const vertex : CellsOf<VyrVertex>(box)) {
      VyrSurParam at;
      VyrSurface* surface = nullptr;
      int found = 0;
      GetVertexGeometryOnFace(vertex, face, at, &surface, &found);
      // Every vertex is tried on every face, so both answers occur: a corner of a box bounds three
      // of the six faces.
      EXPECT_EQ(found != 0, vertex->IsBounding(face));
      if (found) {
        EXPECT_LT(surface->EvalPoint(at).DistanceTo(vertex->GetMathPoint()), 1e-6);
      } else {
        // Without the argument for found there is no way to report a miss, so the same question
        // throws.
        EXPECT_THROW(GetVertexGeometryOnFace(vertex, face, at), QuillonInternalError);
      }
    }
  }
  VyrEdge* const edge = CellsOf<VyrEdge>(box)[1];
  EXPECT_TRUE(GetVertexPointOnCurve(edge->GetStartVertex(), edge));
}

TEST_F(EdgeFollowing, TheSkinGoesOnAlongOneEdge) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 8, 6));
  VyrEdge* const edge = CellAt<VyrEdge>(box, {5, 0, 0});
  // The face in z = 0, which the edge bounds along y = 0.
  VyrFace* top = CellAt<VyrFace>(box, {5, 4, 0});
  for (VyrVertex* const vertex : {edge->GetStartVertex(), edge->GetEndVertex()}) {
    VyrFace* face = nullptr;
    VyrEdge* next = nullptr;
    int found = 0, orientation = 0;
    // The factor picks the side of the edge. Both sides are tried and the hits added up, so the
    // test need not know on which side the face lies.
    for (const int factor : {1, -1}) {
      found += FindEdgeCoveredBySkin(1, top, &top, 1, edge, vertex, 1, 1, factor, face, next, orientation);
    }
    EXPECT_EQ(found, 1) << "the face lies on one side only";
    // The skin must go on along another edge of the same face that starts at the vertex just
    // reached.
    EXPECT_TRUE(next && next != edge && vertex->IsBounding(next) && next->IsBounding(top));
  }
}

TEST_F(EdgeFollowing, CutsArePrinted) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  std::ostringstream text;
  std::ostream* const before = VyrKroOutput::GetOut().ChangeOstream(&text);
  DumpCutting(level_, sheet, nullptr, CellsOf<VyrEdge>(sheet)[1], nullptr);
  // The output is shared by the whole program. It gets its former stream back before text is
  // destroyed, or later output would go to a dead stream.
  VyrKroOutput::GetOut().ChangeOstream(before);
  EXPECT_NE(text.str().find("Aucune Cell coupante"), std::string::npos);
}
