// What the debug display shows, and that nothing of it stays in the model or in the colours.
#include <sstream>

#include "PlaneRib.h"
#include "RibDebugDisplay.h"
#include "TestBodies.h"
#include "VyrCartesianPoint.h"
#include "VyrKroDebug.h"
#include "VyrKroOutput.h"
#include "VyrMacroPoint.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrShowGeometry.h"
#include "VyrTopRib.h"
#include "VyrTopologicalOperator.h"

namespace {
// Calls the debug display on small bodies and nuplets and looks at what it leaves behind: colours,
// geometry in the factory and text. For the length of a test the fixture turns the common output
// to trace_, so that a test can demand silence or look for a message. Showing and clearing come in
// pairs, and the state in between is checked too, so that a display which draws nothing does not
// pass.
class DebugDisplay : public PlaneRibTest {
protected:
  // trace_ is declared before before_ and so is constructed when the output is turned to it. The
  // stream in use until then is kept.
  DebugDisplay() : before_(VyrKroOutput::GetOut().ChangeOstream(&trace_)) {}
  // Gives the stream back while trace_ still exists, so the output never points to a dead one.
  ~DebugDisplay() override { VyrKroOutput::GetOut().ChangeOstream(before_); }

  std::ostringstream trace_;

private:
  std::ostream* before_;
};

// Red alone is enough, as the tests tell their colours apart by it.
int GetRed(VyrGeometry* object) {
  int red = 0, green = 0, blue = 0;
  VyrKroDebug::GetColor(object, red, green, blue);
  return red;
}
}  // namespace

TEST_F(DebugDisplay, GivesColoursBack) {
  VyrBody* const body = Keep(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}}));
  VyrEdge* const edge = CellsOf<VyrEdge>(body)[1];
  // A colour of its own shows whether undoing restores the old one or merely resets it.
  VyrKroDebug::PutColor(edge, 7);
  VyrShowGeometry show(nullptr, nullptr, 12, 0, 0, 0, nullptr, nullptr, nullptr, VyrShowGeometry::kRememberForUndo, 3,
                       1, body);
  show.Show(edge, nullptr);
  EXPECT_EQ(GetRed(edge), 12);
  // Showing an edge colours its vertices too.
  EXPECT_EQ(GetRed(edge->GetStartVertex()), 12);
  // Undoing through the end vertex alone must give the edge its 7 back as well.
  show.Show(edge->GetEndVertex(), nullptr, -1, -1, -1, -1, nullptr, VyrShowGeometry::kUndoAfterShow);
  EXPECT_EQ(GetRed(edge), 7);
  EXPECT_NE(GetRed(edge->GetEndVertex()), 12);
}

TEST_F(DebugDisplay, ShowsARibAndTakesItAway) {
  SetSupports({Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0})),
               Keep(MakeSheet(*factory_, {0, 0, 0}, {0, 10, 0}, {0, 0, 10}))});
  // One track on each sheet, from y = 1 to 9 and 2 away from the edge the sheets share.
  auto* const geo = new LineGeoNuplet({CreateTrack(1, {2, 1, 0}, {2, 9, 0}), CreateTrack(2, {0, 1, 2}, {0, 9, 2})});
  auto nuplet = CreateNuplet(geo);
  geo->SetCommonTrackOrientation(1);
  ASSERT_TRUE(static_cast<LineNuplet&>(*nuplet).CreateRawTracks(1, false));
  // Collects what is drawn, so that it can be counted and then removed.
  VyrListPtrVyrGeometry shown;
  ShowNuplet(factory_, nuplet.get(), 1, 0, 0, 1, "track", &shown, nullptr);
  // Two ends, the curve, its middle, the arrow and the two segments beside it.
  EXPECT_EQ(shown.Size(), 7);
  ClearDebugGeometry(shown);
  ShowNupletReport(factory_, nuplet.get(), &shown);
  EXPECT_EQ(shown.Size(), 16);
  ClearDebugGeometry(shown);
  // Drawing a sound nuplet writes nothing.
  EXPECT_EQ(trace_.str(), "");
}

TEST_F(DebugDisplay, ShowsTheOnlyTrackOfANuplet) {
  SetSupports({Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}))});
  auto* const geo = new LineGeoNuplet({CreateTrack(1, {2, 1, 0}, {2, 9, 0})});
  auto nuplet = CreateNuplet(geo);
  geo->SetCommonTrackOrientation(1);
  ASSERT_TRUE(static_cast<LineNuplet&>(*nuplet).CreateRawTracks(1, false));
  // Walks to the last object in the factory; whatever is drawn later comes after it.
  VyrGeometry* last = nullptr;
  while (VyrGeometry* const next = factory_->Next(last)) last = next;
  nuplet->ShowTrack(factory_, nullptr, nullptr, nullptr);
  EXPECT_TRUE(factory_->Next(last));
  nuplet->CleanDebug(nullptr);
  // Nothing may follow the old last object once the display is cleaned.
  EXPECT_FALSE(factory_->Next(last));
}

TEST_F(DebugDisplay, FindsPointsThatLieApart) {
  VyrBody* const body = Keep(factory_->CreateBody());
  // Two points in the same place make a sound vertex. The third, added later at a distance of 1,
  // must make the same check fail.
  VyrMacroPoint* const point = factory_->CreateMacroPoint(
      {factory_->CreateCartesianPoint({0, 0, 0}), factory_->CreateCartesianPoint({0, 0, 0})});
  VyrVertex* const vertex = Keep(body->CreateVertex(point));
  EXPECT_TRUE(RibDbgCheckIsOK(vertex));
  point->AddPoint(factory_->CreateCartesianPoint({1, 0, 0}));
  EXPECT_FALSE(RibDbgCheckIsOK(vertex));
  EXPECT_NE(trace_.str().find("AIEAIEAIE : vertex foireux : "), std::string::npos);
}

TEST_F(DebugDisplay, FindsVerticesThatCutOneFaceOnly) {
  VyrBody* const bend = Keep(MakeBend(*factory_));
  VyrShell* const shell = ShellOf(bend);
  VyrEdge* const corner = CellAt<VyrEdge>(bend, {15, 4, 15});
  VyrFace* const roof = CellAt<VyrFace>(bend, {10, 4, 15});
  // The untouched shell gives no message, so those below come from the vertex that is added.
  CheckInsideShellCutting(bend, level_, shell, nullptr, nullptr);
  EXPECT_EQ(trace_.str(), "");

  VyrCrvParam start, end, middle;
  corner->GetEndParams(start, end);
  middle.SetParam(0.5, start, end);
  VyrPointOnEdgeCurve* const point = factory_->CreatePointOnEdgeCurve(corner->GetCurve(), corner->GetCurve(), middle);
  VyrVertex* const vertex = Keep(bend->CreateVertex(factory_->CreateMacroPoint({point})));
  VyrTopologicalOperator op(factory_, &data_, bend);
  // The vertex cuts the corner edge as seen from the roof only; the other face at that edge is not
  // told.
  op.SetCutting(roof, corner, corner->GetSideInFace(roof), vertex, point);
  // The counter is shared by the whole program, so only its growth counts.
  const int before = VyrTopRibObject::GetNbCheckKO();
  CheckInsideShellCutting(bend, level_, shell, roof, nullptr);
  EXPECT_EQ(VyrTopRibObject::GetNbCheckKO(), before + 1);
  EXPECT_NE(trace_.str().find("non coupant vu de la Face"), std::string::npos);
  DumpCuttingOnFace(roof, bend, level_);
  EXPECT_NE(trace_.str().find("    CuttingVertexOnEdge : " + std::to_string(vertex->GetTag())), std::string::npos);
  // Undone before the vertex and the body are cleaned up.
  op.UnsetCutting(roof, corner, corner->GetSideInFace(roof), vertex);
}
