/*
 * Runs VyrSimplifyOperator on sheets, wires, walls and solids and counts the vertices, edges and
 * faces that are left. The operator changes the body it is given, so each test counts and measures
 * that same body afterwards. Most cases go through Run of the fixture, which also holds the area
 * against its value from before. Tests that need a journal, a list of cells or a body parted by a
 * plane drive the operator themselves.
 */
#include "BodyMeasures.h"
#include "Cutting.h"
#include "FactoryGuard.h"
#include "PatchBody.h"
#include "SurfaceSamples.h"
#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrCircle.h"
#include "VyrCylinder.h"
#include "VyrDomain.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrHashTable.h"
#include "VyrKroJournalList.h"
#include "VyrMathConstants.h"
#include "VyrNurbsSurface.h"
#include "VyrPCircle.h"
#include "VyrPLine.h"
#include "VyrPlane.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSimplifyOperator.h"
#include "VyrSphere.h"
#include "VyrTopBooleanOperator.h"
#include "VyrTopCutting.h"
#include "VyrVertex.h"
#include "VyrWire.h"

namespace {
class Simplify : public FactoryTest {
protected:
  // Vertices, edges, faces.
  static std::vector<int> Count(const VyrBody* body) {
    int volumes;
    // CountCells fills four numbers. The volumes are dropped, so a solid and its bare shell
    // compare alike.
    std::vector<int> counts(3);
    body->CountCells(counts[0], counts[1], counts[2], volumes);
    return counts;
  }

  // The shape stays the same.
  std::vector<int> Run(VyrBody* body) {
    // Has to be measured before the operator runs, as the body itself is changed.
    const double area = MeasureArea(Keep(body));
    VyrSimplifyOperator simplify(factory_, nullptr, body);
    simplify.SetSpecialMode(2);
    EXPECT_EQ(simplify.Run(), 0);
    // The bound is relative. A wire has area 0 and so a bound of 0, which EXPECT_NEAR still
    // accepts when both areas are exactly 0.
    EXPECT_NEAR(MeasureArea(body), area, 1e-5 * area);
    return Count(body);
  }

  // Two half rings in one plane.
  VyrBody* MakeHalfRings() {
    PatchBody parts(*factory_);
    VyrPlane* plane = factory_->CreatePlane(VyrMathPlane(VyrMathO));
    const VyrSurParam center(0, 0);
    const auto at = [](double radius) { return VyrSurParam(radius, 0); };
    for (const double start : {0.0, VyrPI}) {
      // For start 0 the loop goes from 5 to 10, round the outer half circle to -10, on to -5 and
      // back along the inner one, which is therefore run backwards (-1). For start pi the signs
      // turn, and the other half uses the same two straight pieces.
      const double sign = start == 0 ? 1 : -1, end = start + VyrPI;
      const PatchBody::Loop loop = {{factory_->CreatePLine(plane, at(5 * sign), at(10 * sign))},
                                    {factory_->CreatePCircle(plane, center, 10, start, end)},
                                    {factory_->CreatePLine(plane, at(-10 * sign), at(-5 * sign))},
                                    {factory_->CreatePCircle(plane, center, 5, start, end), -1}};
      parts.AddFace(plane, {loop});
    }
    return parts.MakeShell();
  }
};
}  // namespace

TEST_F(Simplify, MakesOneCellOfWhatNothingSeparates) {
  using Counts = std::vector<int>;
  // The 16 sheets have 25 vertices and 40 edges. Only the four corners and the four sides of the
  // whole remain.
  EXPECT_EQ(Run(MakeGridShell(*factory_, 4)), (Counts{4, 4, 1})) << "sheets in one plane";
  EXPECT_EQ(Run(MakeSurfaceBody(*factory_, MakeWavySurface(*factory_), 3, 2)), (Counts{4, 4, 1}))
      << "pieces of a spline";
  // The vertex at x = 1 lies within a straight run and goes. The one at x = 3 is a corner and
  // stays.
  EXPECT_EQ(Run(MakePolyline(*factory_, {{0, 0, 0}, {1, 0, 0}, {3, 0, 0}, {3, 1, 0}})), (Counts{3, 2, 0})) << "lines";
  // The two straight edges go. The four arcs stay, since two halves joined would be a circle that
  // closes on itself.
  EXPECT_EQ(Run(MakeHalfRings()), (Counts{4, 4, 1})) << "half rings";
}

// As bodies from elsewhere come: each quarter of a tube has a cylinder of its own, made for that quarter alone.
TEST_F(Simplify, JoinsNeighboursWithSurfacesOfTheirOwn) {
  const auto makeTube = [&](int quarters) {
    PatchBody parts(*factory_);
    for (int i = 0; i < quarters; ++i) {
      // Each cylinder covers the angles 0 to 90 degrees of its own axis system, which is turned by
      // 90 degrees per quarter: for i = 1 first is (0, 1, 0) and up ^ first is (-1, 0, 0).
      const VyrMathVector first(std::cos(VyrPIBY2 * i), std::sin(VyrPIBY2 * i), 0), up(0, 0, 1);
      parts.AddPatches(factory_->CreateCylinder(VyrMathAxis(VyrMathO, first, up ^ first), 10, 0, VyrPIBY2, 0, 20), 1,
                       1);
    }
    return parts.MakeShell();
  };
  EXPECT_EQ(Run(makeTube(3)), (std::vector<int>{4, 4, 1}));
  // Three quarters still have two free sides and become one face. Four go all the way round, so
  // two faces stay, with two lines between them and two arcs on each rim: 4 vertices, 6 edges.
  EXPECT_EQ(Run(makeTube(4)), (std::vector<int>{4, 6, 2})) << "no face closes on itself";
}

TEST_F(Simplify, ClosesNoCellOnItself) {
  using Counts = std::vector<int>;
  EXPECT_EQ(Run(MakeCylinder(*factory_, VyrMathAxis(), 10, 20)), (Counts{4, 6, 4}));
  VyrCylinder* cylinder = factory_->CreateCylinder(VyrMathAxis(), 10, 0, Vyr2PI, 0, 20);
  EXPECT_EQ(Run(MakeSurfaceBody(*factory_, cylinder, 5, 3)), (Counts{4, 6, 2}));
  EXPECT_EQ(Run(MakeBox(*factory_, VyrMathO, 1, 2, 3)), (Counts{8, 12, 6}));
}

// A wall of four quarters with a notch in one of them. What must stay of the lines between them ends at the notch,
// whichever quarter it is.
TEST_F(Simplify, ClosedWallsKeepTheLinesWhoseEndsStayAnyway) {
  // Each wall has two rows of four patches, the upper one from height 5 to 10, and loses one patch
  // of that row.
  for (int notched = 0; notched < 4; ++notched) {
    VyrBody* const wall =
        MakeSurfaceBody(*factory_, factory_->CreateCylinder(VyrMathAxis(), 10, 0, Vyr2PI, 0, 10), 4, 2);
    const double angle = (notched + 0.5) * VyrPIBY2;
    const VyrMathPoint middle(10 * std::cos(angle), 10 * std::sin(angle), 7.5);
    VyrListPtrVyrCell faces;
    wall->GetAllCells(faces, 2);
    for (VyrCell* const face : faces) {
      // The middle of the patch below is 5 away and those beside are farther still, so a distance
      // of 1 picks a single face.
      if (face->GetRepresentativePoint().DistanceTo(middle) > 1) continue;
      wall->GetDomain(1)->RemoveCell(face);
      factory_->Remove(face);
    }
    // The notch has 4 corners, and a line runs from each of its two lower ones down to the bottom
    // rim: 6 vertices. Its 3 sides, the rest of the top rim, 2 arcs below and the 2 lines make 8
    // edges.
    EXPECT_EQ(Run(wall), (std::vector{6, 8, 2})) << notched;
  }
}

// A pin with a round end, parted by a plane: both still have their lines in common.
TEST_F(Simplify, APartedWallGetsBackTheLinesThatGoOnBeyondItsRim) {
  PatchBody parts(*factory_);
  parts.AddPatches(factory_->CreateCylinder(VyrMathAxis(), 2, 0, Vyr2PI, 0, 4), 2, 1);
  parts.AddPatches(factory_->CreateSphere(VyrMathAxis({0, 0, 4}), 2, 0, Vyr2PI, 0, VyrPIBY2), 2, 1);
  VyrBody* const pin = Keep(parts.MakeShell());
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {1, -9, -9}, {0, 18, 0}, {0, 0, 18}));
  VyrTopBooleanOperator intersect(factory_);
  VyrBody* const cutting = Keep(intersect.IntersectShells(pin, sheet, nullptr, nullptr, 0, nullptr));
  VyrTopCutting::DesactivateCutting(cutting);
  const CutCopy parted(pin, cutting);
  // The whole pin has 4 faces. More than that proves that the plane did part it, without which the
  // last check would say nothing.
  EXPECT_GT(parted.GetBody()->GetNbCells(2), 4);
  VyrSimplifyOperator(factory_, nullptr, parted.GetBody()).Run();
  EXPECT_EQ(Count(parted.GetBody()), Count(pin));
}

// One of the vertices stands where the circle starts.
TEST_F(Simplify, KeepsTheWayRoundAClosedCurve) {
  VyrEdgeCurve* const curve = factory_->CreateEdgeCurve({factory_->CreateCircle(VyrMathPlane(VyrMathO), 5)});
  const double low = curve->GetLimits().GetLow().GetParam(), high = curve->GetLimits().GetHigh().GetParam();
  VyrBody* const ring = Keep(factory_->CreateBody());
  VyrWire* const wire = ring->CreateWire();
  ring->AddDomain(wire);
  VyrVertex* const vertices[3] = {ring->CreateVertex(), ring->CreateVertex(), ring->CreateVertex()};
  for (int i = 0; i < 3; ++i) {
    VyrEdge* const edge = ring->CreateEdge(curve);
    for (const int end : {0, 1}) {
      // Edge i covers the i-th third of the parameters. The last one ends at high but takes vertex
      // 0, (2 + 1) % 3, the same vertex from which the first one starts at low.
      const VyrCrvParam at(low + (high - low) * (i + end) / 3, curve);
      edge->SetVertex(vertices[(i + end) % 3], end == 0 ? 1 : -1, factory_->CreatePointOnEdgeCurve(curve, curve, at));
    }
    wire->AddCell(edge);
  }
  ring->Completed();
  VyrSimplifyOperator simplify(factory_, nullptr, ring);
  simplify.SetSpecialMode(2);
  EXPECT_EQ(simplify.Run(), 0);
  EXPECT_EQ(Count(ring)[1], 2);
  // The full circle, 2 * pi * 5. An edge joined from two thirds must span 240 degrees; taken the
  // other way between the same vertices it would span 120, and the length would fall short.
  EXPECT_NEAR(MeasureLength(ring), 10 * VyrPI, 1e-9);
}

TEST_F(Simplify, TakesOutOnlyWhatIsListedAndReportsIt) {
  VyrBody* body = Keep(MakeGridShell(*factory_, 2));
  VyrListPtrVyrCell faces;
  body->GetAllCells(faces, 2);
  VyrListPtrVyrCell common;
  faces[1]->GetCommonCells(faces[2], common, 1);
  ASSERT_EQ(common.Size(), 1);
  const VyrRef<VyrKroJournalList> journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList);
  VyrTopData data(nullptr, journal.get());
  VyrSimplifyOperator simplify(factory_, &data, body);
  VyrCellHashTable cells;
  // An empty table means that no cell may go, not that there is no restriction: all 9, 12 and 4
  // cells must still be there.
  simplify.SimplifyByCells(cells);
  EXPECT_EQ(simplify.Run(), 0);
  EXPECT_EQ(Count(body), (std::vector<int>{9, 12, 4}));
  cells.Insert(common);
  simplify.SimplifyByCells(cells);
  EXPECT_EQ(simplify.Run(), 0);
  EXPECT_EQ(Count(body)[2], 3);
  VyrListPtrVyrGeometry first, second;
  // Both old faces serve as keys and must lead to one and the same new face, which the body owns.
  journal->FindLasts(faces[1], first);
  journal->FindLasts(faces[2], second);
  ASSERT_EQ(first.Size(), 1);
  EXPECT_EQ(first, second);
  EXPECT_EQ(body->Owns(static_cast<VyrCell*>(first[1])), 1);
}
