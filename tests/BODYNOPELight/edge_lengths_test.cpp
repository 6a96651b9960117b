/*
 * Checks the lengths measured on edges that lie on curves, on polyhedral edges and on edges of a
 * foreign class. For each edge a measuring object is created, which the caller owns, and it gives
 * the length of the whole edge or between two parameters. The creating functions differ in what
 * they accept: one throws on null where another returns null, and foreign edges depend on a
 * creator registered under a name.
 */
#include "CellsTest.h"
#include "TestBodies.h"
#include "VyrCircle.h"
#include "VyrCylinder.h"
#include "VyrDynMassProperties1DOnEdgeKro.h"
#include "VyrEntryPoint.h"
#include "VyrErrors.h"
#include "VyrInternalDynCreateMassProperties1DOnEdge.h"
#include "VyrLine.h"
#include "VyrMathConstants.h"
#include "VyrPLine.h"
#include "VyrSimCurve.h"

namespace {

class EdgeLengths : public CellsTest {
protected:
  using Lengths = std::unique_ptr<VyrDynMassProperties1DOnEdge>;

  // An edge that runs along its curve, or against it.
  VyrEdge* MakeEdge(VyrCurve* on, short orientation) {
    VyrBody* const body = Keep(factory_->CreateBody());
    VyrSimCurve* const curve = factory_->CreateSimCurve(on);
    VyrEdge* const edge = body->CreateEdge(curve, orientation);
    const VyrCrvLimits limits = curve->GetLimits();
    // The vertex at the low end of the curve gets the sign of the orientation, so an edge with -1
    // starts at the high end.
    edge->SetVertex(body->CreateVertex(), orientation, factory_->CreatePointOnEdgeCurve(curve, curve, limits.GetLow()));
    edge->SetVertex(body->CreateVertex(), -orientation,
                    factory_->CreatePointOnEdgeCurve(curve, curve, limits.GetHigh()));
    VyrWire* const wire = body->CreateWire();
    wire->AddCell(edge);
    body->AddDomain(wire);
    return edge;
  }
};

// Kinds of edges that come from another model.
class VyrElement : public VyrEdge {
public:
  VYR_META_CLASS(VyrElement, VyrEdge)
  using VyrEdge::VyrEdge;
};

}  // namespace

TEST_F(EdgeLengths, AreThoseOfTheirShapes) {
  const VyrMathAxis axis({1, 2, 3}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1});
  VyrSurface* const cylinder = factory_->CreateCylinder(axis, 5, 0, VyrPI, 0, 20);
  const VyrSurLimits all = cylinder->GetLimits();
  // A distance with legs 3 and 4, an arc of 2 radians at radius 10, and the diagonal of the
  // unrolled cylinder, which is 5 pi wide and 20 high.
  const std::pair<VyrCurve*, double> cases[] = {
      {factory_->CreateLine(VyrMathPoint(1, 1, 1), VyrMathPoint(4, 5, 1)), 5},
      {factory_->CreateCircle(VyrMathPlane(VyrMathO), 10, 1, 3), 20},
      {factory_->CreatePLine(cylinder, all.GetParam(0, 0), all.GetParam(1, 1)), std::hypot(5 * VyrPI, 20)}};
  for (const auto& [curve, expected] : cases) {
    for (const short orientation : {1, -1}) {
      VyrEdge* const edge = MakeEdge(curve, orientation);
      const Lengths lengths(VyrDynCreateMassProperties1DOnEdge(&data_, edge));
      ASSERT_NE(lengths, nullptr);
      EXPECT_NEAR(lengths->GetLength(), expected, 1e-6);
      VyrCrvParam start, end, middle;
      edge->GetEndParams(start, end);
      middle.SetParam(0.5, start, end);  // all three run at constant speed
      // This length is signed along the curve: from the start of an edge that runs against it, it
      // is negative.
      EXPECT_NEAR(lengths->GetLengthFromParams(start, middle), orientation * expected / 2, 1e-6);
    }
  }
}

TEST_F(EdgeLengths, OfPolyhedralEdgesAreDifferencesOfParameters) {
  VyrBody* const body = Keep(MakeGridShell(*factory_, 1, 7));
  VyrEdge* const edge = VyrCellsOf<VyrEdge>(body)[1];
  const Lengths lengths(CreateMassProperties1DOnEdgeDorvu(edge));
  EXPECT_NEAR(lengths->GetLength(), 7, 1e-9);
  VyrCrvParam start, end;
  edge->GetEndParams(start, end);
  EXPECT_NEAR(lengths->GetLengthFromParams(start, end), 7, 1e-9);
  // Unlike on the curves above, the length is positive both ways.
  EXPECT_NEAR(lengths->GetLengthFromParams(end, start), 7, 1e-9);
  VyrCrvParam foreign, unused;
  VyrCellsOf<VyrEdge>(body)[2]->GetEndParams(foreign, unused);
  // A parameter that belongs to another edge is refused.
  EXPECT_THROW(lengths->GetLengthFromParams(start, foreign), VyrGeometricObjectsInternalError);
}

TEST_F(EdgeLengths, OfAnotherModelComeFromItsLibrary) {
  EXPECT_THROW(CreateMassProperties1DOnEdge(&data_, nullptr), QuillonInputError);
  EXPECT_EQ(VyrInternalDynCreateMassProperties1DOnEdge(&data_, nullptr), nullptr);
  EXPECT_EQ(BODynFindMode(nullptr), VyrModeUnknown);
  EXPECT_EQ(BODynFindMode(factory_), VyrModeKro);

  VyrEdge* const own = VyrCellsOf<VyrEdge>(Keep(MakePolyline(*factory_, {{0, 0, 0}, {3, 0, 0}})))[1];
  EXPECT_NEAR(Lengths(VyrInternalDynCreateMassProperties1DOnEdge(&data_, own))->GetLength(), 3, 1e-9);
  VyrElement* const foreign = Keep(new VyrElement(factory_, nullptr));
  // Both calls have to come before the registration below, as long as there is no creator for such
  // an edge.
  EXPECT_THROW(VyrInternalDynCreateMassProperties1DOnEdge(&data_, foreign), QuillonInternalError);
  EXPECT_THROW(VyrInternalDynCreateMassProperties1DOnEdge(foreign), QuillonInternalError);
  static VyrEdge* asked;
  // Only a lambda without captures converts to a plain function pointer, so the edge is handed out
  // through a static variable. The null result does not matter, since the test asks only whether
  // the edge arrives.
  const VyrEntryPoint creator(
      "Other", "CreateMassProperties1DOnEdgeTelvoOld",
      +[](VyrEdge* edge) -> VyrDynMassProperties1DOnEdge* { return asked = edge, nullptr; });
  VyrInternalDynCreateMassProperties1DOnEdge(foreign);
  EXPECT_EQ(asked, foreign);
}
