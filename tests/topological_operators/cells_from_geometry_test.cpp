/*
 * Checks the operators that turn surfaces, curves and points into skins, faces, wires, edges and
 * vertices. Most tests pass an operator to the fixture's Run, which runs it, looks for faults in
 * the result and returns its cell counts for comparison; areas and lengths then show that the
 * geometry is right too. Borders and wires that do not join up must throw instead. An operator has
 * to be run before its face, shell or wire can be asked for.
 */
#include "BodyMeasures.h"
#include "Cutting.h"
#include "FactoryGuard.h"
#include "SurfaceSamples.h"
#include "VyrBody.h"
#include "VyrCartesianPoint.h"
#include "VyrCircle.h"
#include "VyrCylinder.h"
#include "VyrEdge.h"
#include "VyrEdgeOperatorExt.h"
#include "VyrFace.h"
#include "VyrFaceOperatorExt.h"
#include "VyrKroJournalList.h"
#include "VyrLine.h"
#include "VyrMathConstants.h"
#include "VyrNurbsSurface.h"
#include "VyrPCircle.h"
#include "VyrPLine.h"
#include "VyrPlane.h"
#include "VyrShell.h"
#include "VyrSkinOperatorExt.h"
#include "VyrSphere.h"
#include "VyrTopOperator.h"
#include "VyrTorus.h"
#include "VyrVertex.h"
#include "VyrVertexOperatorExt.h"
#include "VyrWire.h"
#include "VyrWireOperatorExt.h"

namespace {

class CellsFromGeometry : public FactoryTest {
protected:
  // Vertices, edges and faces of a sound result.
  std::vector<int> Run(VyrExtTopOperator& maker) {
    EXPECT_EQ(maker.RunOperator(), 0);
    VyrBody* const body = Keep(maker.GetResult());
    EXPECT_EQ(FindFaults(body), "");
    return {body->GetNbCells(0), body->GetNbCells(1), body->GetNbCells(2)};
  }

  VyrLine* Line(const VyrMathPoint& from, const VyrMathPoint& to) { return factory_->CreateLine(from, to); }

  VyrMathAxis axis_{{1, 2, 3}, VyrMathVector(1, 0, 0), VyrMathVector(0, 1, 0), VyrMathVector(0, 0, 1)};
};

}  // namespace

TEST_F(CellsFromGeometry, ClosedSurfacesAreCutOnce) {
  struct Case {
    VyrSurface* surface;
    std::vector<int> cells;
    double area;
  };
  // A full turn is split into two halves. The whole cylinder thus has 4 vertices, 4 arcs, 2
  // straight seams and 2 faces, while the half one needs no cut. The torus is closed both ways and
  // gives 2 x 2 faces. The areas are 4 pi r^2, the angle times r times the height, and 4 pi^2 R r.
  const Case cases[] = {
      {factory_->CreateSphere(axis_, 3), {2, 2, 2}, 36 * VyrPI},
      {factory_->CreateCylinder(axis_, 3, 0, Vyr2PI, 0, 5), {4, 6, 2}, 30 * VyrPI},
      {factory_->CreateCylinder(axis_, 3, 0, VyrPI, 0, 5), {4, 4, 1}, 15 * VyrPI},
      {factory_->CreateTorus(axis_, 5, 2, 0, Vyr2PI, 0, Vyr2PI), {4, 8, 4}, 40 * VyrPI * VyrPI},
  };
  for (const Case& it : cases) {
    VyrSkinOperatorExt skin(factory_, nullptr, it.surface);
    EXPECT_EQ(Run(skin), it.cells);
    EXPECT_NEAR(MeasureArea(skin.GetShell()), it.area, 1e-5 * it.area);
  }
}

TEST_F(CellsFromGeometry, FacesHaveTheirBordersAndHolesWhicheverWayTheyRun) {
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO));
  const VyrSurParam corners[] = {{0, 0, plane}, {0, 10, plane}, {10, 10, plane}, {10, 0, plane}};
  VyrPCurve* square[4];  // clockwise
  for (int i = 0; i < 4; ++i) square[i] = factory_->CreatePLine(plane, corners[i], corners[(i + 1) % 4]);
  // Two half circles, run counterclockwise and so against the square's sides.
  VyrPCurve* hole[] = {factory_->CreatePCircle(plane, {5, 5, plane}, 2, 0, VyrPI),
                       factory_->CreatePCircle(plane, {5, 5, plane}, 2, VyrPI, Vyr2PI)};
  VyrFaceOperatorExt face(factory_, nullptr, 4, square);
  face.AddInternalLoop(2, hole);
  // There is no face before the operator has run.
  EXPECT_EQ(face.GetFace(), nullptr);
  EXPECT_EQ(Run(face), std::vector({6, 6, 1}));
  EXPECT_NEAR(MeasureArea(face.GetFace()), 100 - 4 * VyrPI, 1e-6);

  // Now the first side ends at (10, 0) while the second starts at (0, 10), so the loop falls
  // apart.
  std::swap(square[0], square[2]);
  VyrSkinOperatorExt broken(factory_, nullptr, 4, square, nullptr);
  EXPECT_THROW(broken.RunOperator(), VyrTopOpInError);
}

TEST_F(CellsFromGeometry, WiresCloseWhereTheirEndsMeet) {
  VyrCurve* const lines[] = {Line({0, 0, 0}, {10, 0, 0}), Line({10, 10, 0}, {10, 0, 0}), Line({10, 10, 0}, {0, 0, 0})};
  // The second line was made from (10, 10, 0) to (10, 0, 0); its sense of -1 lets the wire pass it
  // the other way and go on from the end of the first.
  short senses[] = {1, -1, 1};
  VyrKroJournalList journal;
  VyrTopData data(nullptr, &journal);
  VyrWireOperatorExt open(factory_, &data, 2, const_cast<VyrCurve**>(lines), nullptr, senses);
  open.SetUseGeometriesInJournalItems(1);
  EXPECT_EQ(Run(open), std::vector({3, 2, 0}));
  VyrListPtrVyrKroJournal reports;
  journal.SearchReportsAbout(lines[1], reports);
  EXPECT_EQ(reports.Size(), 2);  // its edge and the vertex at the free end

  VyrWireOperatorExt closed(factory_, nullptr, 3, const_cast<VyrCurve**>(lines), nullptr, senses);
  closed.ForceWireClosure();
  EXPECT_EQ(Run(closed), std::vector({3, 3, 0}));
  // Two of the three lines end at (10, 10, 0), away from the start, so a forced closure has
  // nothing to join.
  open.ForceWireClosure();
  EXPECT_THROW(open.RunOperator(), VyrTopOpInError);

  VyrCurve* circle = factory_->CreateCircle(VyrMathPlane(VyrMathO), 4, 0, Vyr2PI);
  VyrWireOperatorExt round(factory_, nullptr, 1, &circle, nullptr, nullptr);
  VyrCrvParam quarter;
  // The circle is split a quarter of the way round, so the first edge is 4 * pi / 2 = 2 pi long
  // and the second takes the rest.
  quarter.SetParam(0.25, circle->GetLimits());
  round.SetSemiClosureParam(quarter);
  EXPECT_EQ(Run(round), std::vector({2, 2, 0}));
  EXPECT_NEAR(static_cast<VyrEdge*>(round.GetWire()->GetCell(1))->GetLength(), 2 * VyrPI, 1e-6);
}

TEST_F(CellsFromGeometry, PointsAndEdgesGoIntoAGivenBody) {
  VyrPoint* const point = factory_->CreateCartesianPoint({1, 2, 3});
  VyrBody* const body = Keep(factory_->CreateBody());
  VyrVertexOperatorExt vertex(factory_, point, body, VyrBodyFreezeOff, nullptr);
  vertex.RunOperator();
  EXPECT_TRUE(vertex.GetVertex()->HasPoint(point));
  VyrEdgeOperatorExt edge(factory_, Line({0, 0, 0}, {3, 4, 0}), body, VyrBodyFreezeOff, nullptr);
  edge.RunOperator();
  EXPECT_NEAR(edge.GetEdge()->GetLength(), 5, 1e-9);
  EXPECT_EQ(edge.GetResult(), body);
  // Both operators add to the same body, where the vertex and the edge make one domain each.
  EXPECT_EQ(body->GetNbDomains(), 2);
  EXPECT_EQ(FindFaults(body), "");
}
