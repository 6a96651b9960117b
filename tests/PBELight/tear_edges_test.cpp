/*
 * Tears shells open along chosen edges and checks both the choice and the cut. An operator gets
 * the faces and the unfold type, then a proposal of edges, and answers with what is still open,
 * what it refuses and in which order the faces hang together; Run then changes the input body
 * itself. Other tests take rule lines, smooth edges torn as one, a face that meets a vertex twice,
 * and faces held by a frozen body.
 */
#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "PatchBody.h"
#include "SplitFactories.h"
#include "TestBodies.h"
#include "VyrErrors.h"
#include "VyrHybDisconnect.h"
#include "VyrKroDiagnosis.h"
#include "VyrKroJournalList.h"
#include "VyrPlane.h"
#include "VyrTopTearEdges.h"

namespace {

class Tearing : public CellsTest {
protected:
  enum Unfolding : short { kByRules = 1, kByConnection = 2 };
  struct Choice {
    bool isSound;
    int ambiguities;
    VyrListPtrVyrEdge candidates, refused, nearCorner, others;
  };
  // SetEdgesToTear answers through its arguments and returns nonzero for a sound proposal. Each
  // call starts with empty lists, so answers to earlier proposals do not mix in.
  static Choice Choose(VyrTopTearEdges& op, const VyrListPtrVyrEdge& proposal) {
    Choice made;
    made.isSound = op.SetEdgesToTear(proposal, made.ambiguities, made.candidates, made.refused, &made.nearCorner,
                                     &made.others) != 0;
    return made;
  }
  static VyrListPtrVyrEdge EdgesAt(const VyrBody* body, const std::vector<VyrMathPoint>& places) {
    VyrListPtrVyrEdge edges;
    for (const VyrMathPoint& place : places) edges.Append(CellAt<VyrEdge>(body, place));
    return edges;
  }
  VyrBody* MakeShellOfBox() { return Keep(MakeFreeShells(MakeBox(*factory_, VyrMathO, 10, 10, 10))); }
  // As if another operator had made a body with this face, too.
  void FreezeFace(VyrFace* face) {
    VyrBody* const other = Keep(factory_->CreateBody());
    VyrShell* const shell = other->CreateShell();
    shell->AddCell(face);
    other->AddDomain(shell);
    other->Freeze();
  }
};

// Middles of edges of a box of side 10, since CellAt finds a cell by a point on it. Of the top,
// the edge at x = 0 is left out and stays as a hinge.
const std::vector<VyrMathPoint> kUpright = {{0, 0, 5}, {10, 0, 5}, {10, 10, 5}, {0, 10, 5}};
const std::vector<VyrMathPoint> kThreeOfTop = {{5, 0, 10}, {10, 5, 10}, {5, 10, 10}};

}  // namespace

// Six faces that hang together as a cross have one common border of fourteen edges.
TEST_F(Tearing, UnfoldsABox) {
  VyrBody* const box = MakeShellOfBox();
  VyrTopTearEdges op(factory_, &data_, box, nullptr);
  op.SetInputFaceList(CellsOf<VyrFace>(box));
  op.SetUnfoldType(kByConnection);

  const Choice none = Choose(op, {});
  EXPECT_TRUE(none.isSound);
  // Six faces hang together by five hinges, so 7 of the 12 edges have to be torn, and none is
  // chosen yet.
  EXPECT_EQ(none.ambiguities, 7);
  EXPECT_EQ(none.candidates.Size(), 12);
  EXPECT_EQ(none.nearCorner.Size(), 12);

  VyrListPtrVyrEdge aroundTop = EdgesAt(box, kThreeOfTop);
  aroundTop.Append(CellAt<VyrEdge>(box, {0, 5, 10}));
  const Choice apart = Choose(op, aroundTop);
  // Tearing the whole border of the top would part it from the rest, so the four edges are refused
  // together.
  EXPECT_FALSE(apart.isSound);
  EXPECT_EQ(apart.refused, aroundTop);

  VyrListPtrVyrEdge cross = EdgesAt(box, kUpright);
  cross.Append(EdgesAt(box, kThreeOfTop));
  const Choice whole = Choose(op, cross);
  EXPECT_TRUE(whole.isSound);
  EXPECT_EQ(whole.ambiguities, 0);
  EXPECT_EQ(whole.candidates.Size(), 0);
  const VyrListPtrVyrFace order = op.GetFacesInAsslyOrder(), bases = op.GetBaseFacesForAssly();
  const VyrListPtrVyrCell hinges = op.GetCommEdgesForAssly();
  ASSERT_EQ(order.Size(), 6);
  // Lists count from 1. The first face has no base; each later one hangs by its hinge on a face
  // that comes before it, and that hinge is not among the torn edges.
  for (int i = 2; i <= 6; ++i) {
    EXPECT_LT(order.Locate(bases[i]), i);
    EXPECT_TRUE(hinges[i]->IsBounding(bases[i]) && hinges[i]->IsBounding(order[i]));
    EXPECT_FALSE(cross.Locate(static_cast<VyrEdge*>(hinges[i])));
  }

  const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
  op.SetLocalJournal(journal.get());
  op.SetJournalOptions(1, VyrKroJournal::Creation);
  EXPECT_EQ(op.Run(), 0);
  EXPECT_EQ(FindFaults(box), "");
  EXPECT_NEAR(MeasureArea(box), 600, 1e-9);
  // Each torn edge becomes two: 5 + 2 * 7 = 19. The four lower corners keep one vertex each, the
  // upper ones get 2, 2, 3 and 3, together 14.
  EXPECT_EQ(box->GetNbCells(1), 12 + 7);
  EXPECT_EQ(box->GetNbCells(0), 14);
  VyrTopTearEdges::InputToOutputTearEdgesMap* torn = nullptr;
  ASSERT_EQ(op.GetInputToOutputTearEdgesMap(torn), 7);
  // The map is a plain array from 0, while cross counts from 1. New edge k belongs to face k, and
  // the journal names that face as its origin.
  for (int i = 0; i < 7; ++i) {
    EXPECT_EQ(torn[i].inputEdge, cross[i + 1]);
    ASSERT_EQ(torn[i].outputEdges.Size(), 2);
    for (const int k : {1, 2}) {
      VyrEdge* const made = torn[i].outputEdges[k];
      EXPECT_TRUE(made->IsIn(box) && made->GetNbBoundedCells(box) == 1 && made->IsBounding(torn[i].faces[k]));
      VyrListPtrVyrGeometry origins;
      journal->FindFirsts(made, origins, 1);
      EXPECT_EQ(origins, VyrListPtrVyrGeometry{torn[i].faces[k]});
    }
  }
  VyrTopTearEdges::InputToOutputTearVerticesMap* separated = nullptr;
  EXPECT_EQ(op.GetInputToOutputTearVerticesMap(separated), 8);
}

// Faces that roll out along straight lines keep only straight hinges.
TEST_F(Tearing, KeepsEdgesAlongRuleLines) {
  VyrBody* const bend = Keep(MakeBend(*factory_));
  VyrTopTearEdges op(factory_, &data_, bend, nullptr);
  op.SetInputFaceList(CellsOf<VyrFace>(bend));
  op.SetUnfoldType(kByRules);
  VyrRawCollint along, across;
  for (int i = 0; i < 4; ++i) along.Append(1), across.Append(2);
  op.SetOrigRuleDirList(along);
  EXPECT_EQ(op.FindCandidateEdgesToTear(1).Size(), 0);
  EXPECT_EQ(op.GetEdgesMustToTear().Size(), 0);
  EXPECT_EQ(op.GetNbCommonEdges(), 3);
  // With the rule lines the other way, the sheet would fall apart, which is an error and not an
  // empty answer.
  op.SetOrigRuleDirList(across);
  try {
    op.FindCandidateEdgesToTear(1);
    ADD_FAILURE() << "no error";
  } catch (const VyrError& error) {
    EXPECT_STREQ(error.GetMsgId(), "TopOpInTearingLeadsToNonConnexResult_ERR_7660");
    VyrListPtr<VyrKroDiagnosis> diagnoses;
    error.GetDiagnosisList(diagnoses, 1);
    VyrListPtrVyrBody shown, others;
    diagnoses[1]->GetLocation(shown, others);
    ASSERT_EQ(shown.Size(), 1);
    EXPECT_NEAR(MeasureLength(Keep(shown[1])), 8, 1e-9);
  }
}

// Two edges of a box that go on from each other count as one.
TEST_F(Tearing, TearsSmoothChainsAsOne) {
  VyrBody *const box = MakeShellOfBox(), *const point = Keep(MakePointBody(*factory_, {5, 0, 0}));
  const std::unique_ptr<VyrHybDisconnect> split(VyrCreateTopDisconnectShell(factory_, &data_, box, point));
  split->SetFreezeMode(0);
  split->Run();
  VyrBody* const parted = Keep(split->GetResult());
  ASSERT_EQ(parted->GetNbCells(1), 13);
  VyrTopTearEdges op(factory_, &data_, parted, nullptr);
  op.SetInputFaceList(CellsOf<VyrFace>(parted));
  op.SetUnfoldType(kByConnection);
  op.TreatEdgesToTearAsCluster(1);
  // The point at {5, 0, 0} parts one edge in two. Proposing one half takes the other along, so 6
  // of the 7 tears stay open. The second round shows that the same proposal adds nothing when it
  // is repeated.
  for (int i = 0; i < 2; ++i) {
    EXPECT_EQ(Choose(op, {CellAt<VyrEdge>(parted, {2.5, 0, 0})}).ambiguities, 6);
    EXPECT_EQ(op.GetEdgesToTearList().Size(), 2);
  }
  EXPECT_EQ(op.GetCommonEdgesCluster().Size(), 3);
}

// The hole of a face begins at its border, so that the face has two corners in one place. That stays whole where a
// frozen face holds it.
TEST_F(Tearing, SeparatesFacesThatPassAVertexTwice) {
  for (const bool isHeld : {false, true}) {
    VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO, {1, 0, 0}, {0, 1, 0}));
    PatchBody parts(*factory_);
    const auto draw = [&](const std::vector<VyrSurParam>& corners) { return parts.MakePolygon(plane, corners); };
    parts.AddFace(plane, {draw({{0, 0}, {5, 0}, {10, 0}, {10, 10}, {0, 10}}), draw({{5, 0}, {3, 3}, {7, 3}})});
    parts.AddFace(plane, {draw({{5, 0}, {7, 3}, {3, 3}})});
    parts.AddFace(plane, {draw({{0, -5}, {10, -5}, {10, 0}, {5, 0}, {0, 0}})});
    VyrBody* const sheet = Keep(parts.MakeShell());
    if (isHeld) FreezeFace(CellAt<VyrFace>(sheet, {5, -2.5, 0}));
    const VyrListPtrVyrEdge hole = EdgesAt(sheet, {{4, 1.5, 0}, {5, 3, 0}, {6, 1.5, 0}});
    VyrTopTearEdges op(factory_, &data_, sheet, &hole);
    EXPECT_EQ(op.Run(), 0);
    const std::unique_ptr<VyrError> warning(op.GetWarning());
    EXPECT_EQ(warning != nullptr, isHeld);
    EXPECT_EQ(FindFaults(sheet), "");
    // As the inner triangle comes loose, the three corners of the hole get a second vertex each.
    // With the lower face frozen, the corner at {5, 0} stays shared, which leaves two more and a
    // warning.
    EXPECT_EQ(sheet->GetNbCells(0), 9 + (isHeld ? 2 : 3));
  }
}

// A shell that shares faces with a frozen body would be torn in part.
TEST_F(Tearing, RefusesWhatItCannotTearWholly) {
  VyrBody* const box = MakeShellOfBox();
  FreezeFace(CellAt<VyrFace>(box, {5, 5, 10}));
  const VyrListPtrVyrEdge edges = EdgesAt(box, {{5, 0, 0}, {5, 0, 10}});
  VyrTopTearEdges op(factory_, &data_, box, &edges);
  EXPECT_EQ(GetErrorOf([&] { op.Run(); }), "TopOpIntFrozenObject");
  // The edge at the bottom does not touch the frozen top, yet it is not torn either.
  EXPECT_EQ(box->GetNbCells(1), 12);
}
