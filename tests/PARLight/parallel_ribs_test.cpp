/*
 * Builds the rib of a parallel curve step by step and checks the wire that it exports. Start sets
 * up the law, the distance tool, the macro tool and the rib for one edge of a guide wire, finds a
 * first solution on a given face and follows it. MakeWire then exports the first wire into a body.
 * Settings such as step_ and twistCheck_ are read by Start, so a test has to set them before. The
 * expected lengths follow from plane geometry.
 */
#include "CellsTest.h"
#include "Cutting.h"
#include "JoinedSheets.h"
#include "TestBodies.h"
#include "VyrCreateTopDistanceTools.h"
#include "VyrInterpolatedLaw.h"
#include "VyrPCircle.h"
#include "VyrPLine.h"
#include "VyrParallelMacroTool.h"
#include "VyrParallelRib.h"
#include "VyrPiecewiseConstantLaw.h"
#include "VyrPlane.h"
#include "VyrSurface.h"
#include "VyrTopDistanceTool.h"
#include "VyrTopRibNuplet.h"
#include "VyrVertexInVolume.h"

namespace {

class ParallelRibs : public CellsTest {
protected:
  // The rib works on the macro tool, and that on bodies and the factory of the fixture, so they go
  // in this order before the base class cleans up.
  void TearDown() override {
    rib_.reset();
    macroTool_.reset();
    CellsTest::TearDown();
  }

  // A line, an arc that turns left by a right angle and a line, on a plane sheet.
  VyrBody* MakeTurn(VyrBody* sheet) {
    auto* const plane = static_cast<VyrPlane*>(CellAt<VyrFace>(ShellOf(sheet), {0, 0, 0})->GetSurface());
    // The curves on the plane take surface parameters, so points of space are converted first.
    const auto at = [plane](double x, double y) {
      VyrSurParam uv;
      plane->GetParam({x, y, 0}, uv);
      return uv;
    };
    // The arc about (0, 5) with radius 5 runs from -90 degrees, which is (0, 0), to 0 degrees,
    // which is (5, 5). It thus meets both lines without a kink.
    return Keep(MakeWireBody(*factory_, {factory_->CreatePLine(plane, at(-10, 0), at(0, 0)),
                                         factory_->CreatePCircle(plane, at(0, 5), 5, -VyrPIBY2, 0),
                                         factory_->CreatePLine(plane, at(5, 5), at(5, 15))}));
  }
  // The rib of the parallel of a wire, from its solution on the face nearest to a place.
  void Start(VyrBody* wire, VyrBody* shell, double distance, short side, const VyrMathPoint& place, int edge = 1) {
    rib_.reset();  // before the macro tool that it uses
    // Each edge of the wire has its part of the law, 100 apart.
    const double range[] = {-1e6, 50, 1e6}, values[] = {distance, distance + step_, distance + step_};
    // Below 50 the law gives the plain distance, from there on the distance with step_ added.
    law_ = std::make_unique<VyrPiecewiseConstantLaw>(nullptr, 3, range, values);
    for (int i = 0; i < 3; ++i) {
      // Moves the range 0 to 40 of edge 1 to itself, of edge 2 to 100 to 140 and of edge 3 to 200
      // to 240. Only the first stays below 50, so step_ acts from the second edge on.
      const double at[] = {0, 40}, mapped[] = {100.0 * i, 100.0 * i + 40};
      mappings_[i] = Keep(factory_->CreateInterpolatedLaw(2, at, mapped));
    }
    tool_.reset(
        static_cast<VyrTopDistanceTool*>(VyrCreateTopEuclidianDistanceTool(factory_, &data_, side, law_.get())));
    tool_->SetShellBody(shell);
    VyrListPtrVyrDomain wires;
    wire->GetAllDomains(wires, 1, 1);
    VyrListPtrVyrBody bodies{wire, shell};
    VyrListPtrVyrDomain domains{wires[1], ShellOf(shell)};
    VyrRawCollint senses{1, 1};
    body_ = Keep(factory_->CreateBody());
    macroTool_ = std::make_unique<VyrParallelMacroTool>(level_, factory_, tool_.get(), mappings_, body_, bodies,
                                                        domains, senses, nullptr, false);
    macroTool_->SetTwistCheck(twistCheck_);
    rib_ = std::make_unique<VyrParallelRib>(macroTool_.get());

    VyrListPtrVyrCell guides{CellsOf<VyrEdge>(wires[1])[edge]}, faces{CellAt<VyrFace>(ShellOf(shell), place)};
    VyrRawCollPV supports;
    supports.Append(&guides);
    supports.Append(&faces);
    VyrArrayOfNupletsLists solutions;
    VyrRawCollint firsts, lasts;
    // The search starts from one edge of the guide and one face. Each solution found comes with a
    // first and a last index, which are passed on below.
    rib_->FindInitialNuplet(supports, senses, nullptr, 0, solutions, firsts, lasts, 0, VyrTopRib::kCells, nullptr);
    ASSERT_GE(solutions.GetNbLists(), 1);
    rib_->SetList(solutions.GetList(1), firsts[1], lasts[1], 1);
    // Comes after the list has been handed over, and before MakeWire, which can only step through
    // wires that have been prepared.
    rib_->PrepareExport();
  }

  VyrWire* MakeWire() {
    // Goes back to the first wire. When there is none to export the answer is null, which the
    // tests assert on.
    rib_->InitExportIndex(1);
    if (!rib_->NextWire(1)) return nullptr;
    VyrWire* const wire = body_->CreateWire();
    // Only a helper while the edges are made: it is never added to the body and is removed again
    // below.
    VyrVertexInVolume* const points = body_->CreateVertexDomain();
    nbEdges_ = rib_->MakeWireEdges(nullptr, wire, points);
    body_->AddDomain(wire);
    factory_->Remove(points);
    return wire;
  }
  static double GetLength(const VyrWire& wire) {
    double length = 0;
    for (const VyrEdge* const edge : CellsOf<VyrEdge>(&wire)) length += edge->GetLength();
    return length;
  }

  int twistCheck_ = 1;
  double step_ = 0;  // of the distance, behind the first edge of the wire
  VyrLaw* mappings_[3] = {};
  VyrBody* body_ = nullptr;
  int nbEdges_ = 0;
  // Members are destroyed from the last to the first, so rib, macro tool, tool and law go in that
  // order, each before the one it uses.
  std::unique_ptr<VyrPiecewiseConstantLaw> law_;
  std::unique_ptr<VyrTopDistanceTool> tool_;
  std::unique_ptr<VyrParallelMacroTool> macroTool_;
  std::unique_ptr<VyrParallelRib> rib_;
};

}  // namespace

TEST_F(ParallelRibs, ShrinkWhereTheWireTurns) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-20, -20, 0}, {40, 0, 0}, {0, 40, 0}));
  VyrBody* const turn = MakeTurn(sheet);
  // The check is off because the last case expects the twisted piece to stay in the wire.
  twistCheck_ = 0;
  const struct {
    double distance, length;
    int edges, twisted;
  } cases[] = {{4, 21.5708, 3, 0}, {5, 20, 2, 0}, {6, 21.5708, 3, 2}};
  for (const auto& [distance, length, edges, twisted] : cases) {
    // The same wire must come out whichever of the three edges the search starts from.
    for (const int start : {1, 2, 3}) {
      SCOPED_TRACE(::testing::Message() << "distance " << distance << ", from edge " << start);
      Start(turn, sheet, distance, 1, {0, 0, 0}, start);
      VyrWire* const wire = MakeWire();
      ASSERT_TRUE(wire);
      EXPECT_EQ(nbEdges_, edges);
      EXPECT_NEAR(GetLength(*wire), length, 0.002);
      ASSERT_TRUE(rib_->GetWireNupletIndices());
      // Locate gives the place in the list, or 0 if the index is not there. Only edge 2 can be
      // twisted, and then it comes first.
      EXPECT_EQ(rib_->GetWireNupletIndices()->Locate(2), twisted ? 1 : 0);
      EXPECT_FALSE(rib_->NextWire(1));
    }
  }
}

// On both sides of an edge with a gap; the piece along the edge is to go.
TEST_F(ParallelRibs, MeetInTheMiddleOfAPieceThatGoes) {
  VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0})),
                           Keep(MakeSheet(*factory_, {10.05, 0, 0}, {9.95, 0, 0}, {0, 10, 0}))};
  // The gap of 0.05 lies between x = 10 and 10.05, within the tolerance of 0.1.
  VyrBody* const shell = Keep(JoinSheets(sheets, 0.1));
  // At distance 3 the parallel runs from about x = 9.9 to 10.1, so it starts on the left sheet and
  // ends on the right one.
  Start(LayDown(Keep(MakePolyline(*factory_, {{6.9, 1, 0}, {7.1, 9, 0}})), shell), shell, 3, -1, {5, 5, 0});
  // One piece on each sheet and, between them, the one along the edge.
  ASSERT_EQ(rib_->GetSize(), 3);
  // The states are set by hand to put the rib in the situation under test, and must be set before
  // MakeWire exports it.
  rib_->GetNuplet(2)->SetTransition(true);
  rib_->GetNuplet(3)->SetSolType(VyrTopRibSupport::kInside);
  VyrWire* const wire = MakeWire();
  ASSERT_TRUE(wire);
  ASSERT_EQ(nbEdges_, 2);
  EXPECT_EQ(FindFaults(body_), "");
  const VyrVertex* const joint = wire->GetVertex(1);
  ASSERT_TRUE(joint);
  // The parallel crosses the middle of the gap, x = 10.025, at y = 5.9625, and there both
  // remaining pieces must meet. Their total is that of the guide, the root of 0.2² + 8², or
  // 8.0025.
  EXPECT_LT(joint->GetMathPoint().DistanceTo({10.025, 5.9625, 0}), 0.03);
  EXPECT_NEAR(GetLength(*wire), 8.0025, 0.01);
}

TEST_F(ParallelRibs, StepWhereTheDistanceChanges) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {20, 0, 0}, {0, 20, 0}));
  VyrBody* const guide = LayDown(Keep(MakePolyline(*factory_, {{2, 5, 0}, {9, 5, 0}, {16, 5, 0}})), sheet);
  // Must be set before Start, which builds the law from it: the distance is 2 along the first edge
  // and 2.5 along the second.
  step_ = 0.5;
  for (const int start : {1, 2}) {
    SCOPED_TRACE(start);
    Start(guide, sheet, 2, 1, {10, 10, 0}, start);
    VyrWire* const wire = MakeWire();
    ASSERT_TRUE(wire);
    // Two pieces of 7 and a step of 0.5 between them make three edges and a length of 14.5,
    // whichever edge the search starts from.
    EXPECT_EQ(nbEdges_, 3);
    EXPECT_EQ(FindFaults(body_), "");
    EXPECT_NEAR(GetLength(*wire), 14.5, 1e-6);
  }
}
