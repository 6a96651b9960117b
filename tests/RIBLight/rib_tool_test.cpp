// What a rib tool tells about the cells around a place, and about the contacts at which ribs begin and end.
#include "PlaneRib.h"
#include "TestBodies.h"
#include "VyrBoxedBlendUtilities.h"
#include "VyrErrors.h"
#include "VyrLine.h"
#include "VyrLoop.h"
#include "VyrLoopExtension.h"
#include "VyrXParam.h"

namespace {

class RibTool : public PlaneRibTest {
protected:
  // Returns the shell that the tool works on. Cells for questions to the tool are looked up there.
  VyrDomain* SetSupport(VyrBody* body) {
    SetSupports({Keep(body)});
    return macroTool_->GetSupportDomain(1);
  }
  VyrTopRibTool& GetTool() { return *macroTool_->GetTool(); }

  // Two lists in step: the edge at a position bounds the face at the same position and the one
  // before it. Either entry may be null.
  struct Around {
    VyrListPtrVyrEdge edges;
    VyrListPtrVyrFace faces;
  };
  // A question about the cells at a vertex. Without checkStart a walk that the tool has kept may
  // answer, even if it began at another edge.
  Around Walk(VyrVertex* vertex, VyrEdge* edge, VyrFace* face, bool oneSector = false, bool checkStart = true) {
    Around found;
    GetTool().GetAdjacentCells(body_, vertex, checkStart, edge, face, oneSector, 1, found.edges, found.faces, nullptr);
    return found;
  }
  // A nuplet that has a support but no solution yet, which is enough for questions about faces and
  // orientation.
  std::unique_ptr<VyrTopRibNuplet> CreateNupletOn(VyrFace* face, int orientation = 1) {
    auto nuplet = std::make_unique<LineNuplet>(1);
    nuplet->SetTool(&GetTool());
    nuplet->SetSupport(1, {face, orientation, 1, 0});
    return nuplet;
  }
};

}  // namespace

// From any start every face at the vertex is reached, each across an edge from the one before it; on an open border the
// walk comes back to its start and goes the other way.
TEST_F(RibTool, WalksAroundAVertex) {
  // All three bodies have a vertex at (10, 0, 0), and it is there that the given number of faces
  // meet.
  const struct {
    const char* name;
    VyrBody* body;
    int faces;
  } cases[] = {{"box", MakeBox(*factory_, {0, 0, 0}, 10, 10, 10), 3},
               {"border of two faces", MakeBend(*factory_), 2},
               {"corner of a sheet", MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}), 1}};
  for (const auto& c : cases) {
    const VyrDomain* const shell = SetSupport(c.body);
    VyrVertex* const vertex = CellAt<VyrVertex>(shell, {10, 0, 0});
    VyrListPtrVyrCell edges;
    vertex->GetBoundedCells(shell, edges);
    // The null entry adds a start for which the face alone is given.
    edges.Append(nullptr);
    for (VyrFace* const face : CellsOf<VyrFace>(shell)) {
      if (!vertex->IsBounding(face)) continue;
      for (VyrCell* const start : edges) {
        // A start needs an edge that bounds its face, so other pairs at this vertex are passed
        // over.
        if (start && !start->IsBounding(face)) continue;
        SCOPED_TRACE(testing::Message() << c.name << ", face " << face->GetTag() << (start ? ", with an edge" : ""));
        const Around found = Walk(vertex, static_cast<VyrEdge*>(start), face);
        // A given start must come first in both lists. Without an edge the walk may begin where it
        // likes.
        if (start) {
          EXPECT_EQ(found.edges[1], start);
          EXPECT_EQ(found.faces[1], face);
        }
        // Holds different faces only, because on an open border the walk passes some of them
        // twice.
        VyrListPtrVyrFace met;
        for (int i = 1; i <= found.faces.Size(); ++i) {
          if (!found.faces[i]) continue;
          met.AppendIfAbsent(found.faces[i]);
          if (!found.edges[i]) continue;
          EXPECT_TRUE(found.edges[i]->IsBounding(found.faces[i]));
          // The first entry and one after a null face have no neighbour to be compared with.
          EXPECT_TRUE(i == 1 || !found.faces[i - 1] || found.edges[i]->IsBounding(found.faces[i - 1]));
        }
        EXPECT_EQ(met.Size(), c.faces);
      }
    }
  }
}

TEST_F(RibTool, KeepsAWalkForTheSameQuestionOnly) {
  const VyrDomain* const shell = SetSupport(MakeBend(*factory_));
  VyrVertex* const vertex = CellAt<VyrVertex>(shell, {10, 0, 0});
  VyrFace* const floor = CellAt<VyrFace>(shell, {5, 4, 0});
  VyrEdge* const border = CellAt<VyrEdge>(shell, {5, 0, 0});
  VyrEdge* const between = CellAt<VyrEdge>(shell, {10, 4, 0});
  // This is the walk that the tool keeps for the question below.
  const Around whole = Walk(vertex, between, floor);
  // The start is another edge, but it is not checked, so the kept walk is the answer. With the
  // check, one line on, the tool has to walk anew from the border.
  EXPECT_EQ(Walk(vertex, border, floor, false, false).edges, whole.edges);
  EXPECT_NE(Walk(vertex, border, floor).edges, whole.edges);
  // One sector ends at the free border.
  EXPECT_EQ(Walk(vertex, between, floor, true, false).edges.Size(), 2);
}

TEST_F(RibTool, WalksAgainWhenACellIsGone) {
  SetSupport(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  // The bend is not a support of the tool. It goes into the calls as a body of its own, and its
  // face can be removed without touching the supports.
  VyrBody* const bend = Keep(MakeBend(*factory_));
  VyrVertex* const vertex = CellAt<VyrVertex>(bend, {10, 0, 0});
  VyrFace* const floor = CellAt<VyrFace>(bend, {5, 4, 0});
  VyrFace* const round = CellAt<VyrFace>(bend, {13, 4, 2});
  // Compares addresses alone, so it may still be asked once the face no longer exists.
  const auto countRound = [&] {
    VyrListPtrVyrEdge edges;
    VyrListPtrVyrFace faces;
    GetTool().GetAdjacentCells(bend, vertex, true, nullptr, floor, false, 1, edges, faces, nullptr);
    return faces.RemoveValue(round);
  };
  // Makes the tool keep a walk that contains the face. Without this first call the last check
  // would prove nothing.
  EXPECT_GT(countRound(), 0);
  // The shell has to let go of the face before the factory deletes it.
  ShellOf(bend)->RemoveCell(round);
  factory_->Remove(round);
  EXPECT_EQ(countRound(), 0);
}

// Beyond its border a face may go on in a complementary face.
TEST_F(RibTool, FindsTheFacesAroundAnEdge) {
  const VyrDomain* const shell = SetSupport(MakeStrip(*factory_, {{0, 0, 0}, {10, 0, 0}, {20, 0, 0}}));
  VyrFace* const face = CellAt<VyrFace>(shell, {5, 4, 0});
  // Built for the first loop of the face, but handed over in the last case alone.
  VyrLoopExtension extension;
  extension.SetLoopExtData(body_, face, face->GetDomain(1), level_, true, nullptr);
  // The edge at x = 10 lies between two faces. The one at x = 0 is a free border with a single
  // face, and the extension adds the complementary face as the second.
  const struct {
    VyrMathPoint edge;
    bool isExtended;
    int faces;
  } cases[] = {{{10, 4, 0}, false, 2}, {{0, 4, 0}, false, 1}, {{0, 4, 0}, true, 2}};
  for (const auto& c : cases) {
    VyrEdge* const edge = CellAt<VyrEdge>(shell, c.edge);
    VyrListPtrVyrEdge edges;
    VyrListPtrVyrFace faces;
    GetTool().GetAdjacentCells(body_, edge, face, edges, faces, c.isExtended ? &extension : nullptr);
    EXPECT_EQ(edges, VyrListPtrVyrEdge{edge});
    EXPECT_EQ(faces.Size(), c.faces);
  }
}

TEST_F(RibTool, FindsWhatCellsHaveInCommon) {
  const VyrDomain* const shell = SetSupport(MakeCylinder(*factory_, {}, 5, 10));
  const auto faces = CellsOf<VyrFace>(shell);
  VyrFace* const bottom = CellAt<VyrFace>(shell, {0, 0, 0});
  VyrFace* const top = CellAt<VyrFace>(shell, {0, 0, 10});
  // Without bottom and top the two halves of the side are left, which share one surface.
  VyrListPtrVyrFace sides(faces);
  sides.Remove(bottom), sides.Remove(top);
  ASSERT_EQ(sides.Size(), 2);
  // Returns a copy of the list, so that an answer can still be compared after further questions.
  const auto getCommon = [&](VyrCell* cell1, VyrCell* cell2) { return *GetTool().GetCommonCells(cell1, cell2); };
  EXPECT_EQ(getCommon(bottom, top).Size(), 0);
  const VyrListPtrVyrCell rim = getCommon(sides[1], bottom);
  ASSERT_EQ(rim.Size(), 1);
  // An edge and a face that it bounds have the edge itself in common.
  EXPECT_EQ(getCommon(rim[1], bottom)[1], rim[1]);
  EXPECT_EQ(getCommon(rim[1], top).Size(), 0);
  // The other half of the cylinder lies on the same surface and stands for the first one.
  const VyrListPtrVyrCell other = getCommon(sides[2], bottom);
  VyrDomain* const domain = macroTool_->GetSupportDomain(1);
  // The edge belongs to the second half and the question names the first. With the body and the
  // domain given, the tool accepts it because both halves lie on the same surface.
  EXPECT_EQ((*GetTool().GetCommonCells(sides[1], other[1], body_, domain))[1], other[1]);
}

// The cell that both had in common has gone; its place in memory may be taken.
TEST_F(RibTool, ForgetsCommonCellsThatAreGone) {
  SetSupport(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  // A chain of two loose edges: the first runs from vertex 0 to 1, the second from 1 to 2, so
  // vertex 1 is what they share.
  VyrVertex* const vertices[] = {body_->CreateVertex(), body_->CreateVertex(), body_->CreateVertex()};
  VyrEdge* const edges[] = {body_->CreateEdge(), body_->CreateEdge()};
  for (int i = 0; i < 2; ++i) edges[i]->SetVertex(vertices[i], 1), edges[i]->SetVertex(vertices[i + 1], -1);
  EXPECT_EQ(*GetTool().GetCommonCells(edges[0], edges[1]), VyrListPtrVyrCell{vertices[1]});
  // Both edges must let go of the vertex before it is deleted, or they would keep a pointer to it.
  // The same question as before must then find nothing.
  edges[0]->RemoveVertex(vertices[1]), edges[1]->RemoveVertex(vertices[1]);
  factory_->Remove(vertices[1]);
  EXPECT_EQ(GetTool().GetCommonCells(edges[0], edges[1])->Size(), 0);
  for (VyrEdge* const edge : edges) factory_->Remove(edge);
}

// ---- Contacts

TEST_F(RibTool, KeepsContactsAndTheirQuality) {
  SetSupport(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  VyrTopRibTool& tool = GetTool();
  // One contact per support, and here there is one support.
  const auto create = [] { return std::make_unique<VyrSupContact[]>(1); };
  EXPECT_EQ(tool.GetNbExitContact(), 0);
  EXPECT_EQ(tool.SetExitContact(create(), true), 1);
  VyrXParam* const known = tool.GetContactXParam(1);
  // The value 7 marks the parameter of the first contact. After a second contact is added it must
  // be found at the same address with the same value.
  known->GetCrvParam()->SetParam(7);
  EXPECT_EQ(tool.SetExitContact(create(), false), 2);
  EXPECT_TRUE(tool.GetContactXParam(2)->IsEmpty());
  EXPECT_EQ(tool.GetContactXParam(1), known);
  EXPECT_EQ(known->GetCrvParam()->GetParam(), 7);
  // Neither a third contact nor a second support exists, and both questions give null.
  EXPECT_FALSE(tool.GetContactXParam(3));
  EXPECT_FALSE(tool.GetContactXParam(1, 2));

  unsigned char top = 0, math = 0, singular = 0, status = 0;
  tool.GetQuality(2, top, math, singular, status);
  // The second contact was added with false, and nothing has been set for it yet.
  EXPECT_FALSE(status);
  tool.SetTopQuality(0, true), tool.SetTopQuality(1, true), tool.SetMathQuality(1, true);
  tool.GetQuality(1, top, math, singular, status);
  EXPECT_TRUE(top && math && !singular && status);
  // Of the two contacts just the first has its mathematical quality set, so one is left over.
  EXPECT_EQ(tool.GetNbNotValidMathContact(), 1);

  tool.SetInitContact(create());
  // An initial contact is not replaced silently. Clear has to come between two of them.
  EXPECT_THROW(tool.SetInitContact(create()), QuillonInternalError);
  tool.Clear();
  EXPECT_EQ(tool.GetNbExitContact(), 0);
  EXPECT_FALSE(tool.GetInitContact());
  // The parameter stays readable through the old pointer, although the contact it came from is no
  // longer listed.
  EXPECT_EQ(known->GetCrvParam()->GetParam(), 7);
}

// A contact on the top of a box goes over to the face beyond its link, and to no other.
TEST_F(RibTool, PutsContactsOnTheNextFace) {
  const VyrDomain* const shell = SetSupport(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  VyrFace* const top = CellAt<VyrFace>(shell, {5, 5, 10});
  VyrEdge* const edge = CellAt<VyrEdge>(shell, {10, 5, 10});
  // With type 0 the contact fits the face it stands on, with type 16 the one on the other side of
  // its link. The face x = 0 does not border on that edge and fits in neither way.
  const struct {
    VyrMathPoint face;
    int type;
    bool fits;
  } cases[] = {{{5, 5, 10}, 0, true}, {{10, 5, 5}, 16, true}, {{10, 5, 5}, 0, false}, {{0, 5, 5}, 16, false}};
  for (const auto& c : cases) {
    auto contacts = std::make_unique<VyrSupContact[]>(1);
    contacts[0].Set(edge->GetStartVertex(), edge, nullptr, top, c.type, false);
    GetTool().SetInitContact(std::move(contacts));
    VyrSupContact found;
    const auto nuplet = CreateNupletOn(CellAt<VyrFace>(shell, c.face));
    // Index 0 asks for the initial contact.
    EXPECT_EQ(GetTool().GetContacts(0, 1, nuplet.get(), &found), c.fits);
    // Needed before the next round sets its own initial contact. It also shows that without one
    // there is no answer.
    GetTool().Clear();
    EXPECT_FALSE(GetTool().GetContacts(0, 1, nuplet.get(), &found));
  }
}

TEST_F(RibTool, UsesTheSolutionAgainOnTheSameGeometry) {
  const VyrDomain* const shell = SetSupport(MakeCylinder(*factory_, {}, 5, 10));
  VyrFace* const bottom = CellAt<VyrFace>(shell, {0, 0, 0});
  VyrListPtrVyrFace sides = CellsOf<VyrFace>(shell);
  sides.Remove(bottom), sides.Remove(CellAt<VyrFace>(shell, {0, 0, 10}));
  const auto previous = CreateNupletOn(sides[1]);
  VyrTopRibGeoNuplet* const solution =
      new LineGeoNuplet({Keep(factory_->CreateLine({0, 0, 0}, VyrMathDirection(0, 0, 1)))});
  previous->SetGeoNuplet(solution);
  GetTool().SetPrevNuplet(previous.get());
  // The nuplet that asks lives for this call alone. The pointer that comes back belongs to the
  // previous solution and outlasts it.
  const auto getUsed = [&](VyrFace* face, int orientation) {
    return GetTool().ReUsePrevSol(CreateNupletOn(face, orientation).get());
  };
  EXPECT_EQ(getUsed(sides[1], 1), solution);
  // Another face, but the same cylinder, so the solution still holds. A turned orientation or
  // another surface, as below, rules it out.
  EXPECT_EQ(getUsed(sides[2], 1), solution);
  EXPECT_FALSE(getUsed(sides[1], -1));
  EXPECT_FALSE(getUsed(bottom, 1));
  // A locked solution is not given away, even for the very face it was made for.
  previous->LockSol();
  EXPECT_FALSE(getUsed(sides[1], 1));
  // Clears the tool while the previous nuplet, a local of this test, is still alive.
  GetTool().Clear();
}

TEST_F(RibTool, TellsSupportsThatCannotMeet) {
  SetSupport(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  const VyrDomain* const shell = macroTool_->GetSupportDomain(1);
  VyrTopRibSupport top(CellAt<VyrFace>(shell, {5, 5, 10}), 1, 1, 0), bottom(CellAt<VyrFace>(shell, {5, 5, 0}), 1, 1, 0),
      side(CellAt<VyrFace>(shell, {0, 5, 5}), 1, 1, 0);
  const auto meet = [&](std::vector<VyrTopRibSupport*> supports, double tolerance) {
    return VyrBoxedBlendUtilities::DoBoxesIntersect(level_, static_cast<int>(supports.size()), supports.data(),
                                                    tolerance);
  };
  EXPECT_TRUE(meet({&top}, 0));
  EXPECT_TRUE(meet({&top, &side}, 0));
  // The side touches both others, but top and bottom are 10 apart. One pair out of reach is enough
  // for a no, so the answer changes between a tolerance of 9.9 and 10.
  EXPECT_FALSE(meet({&top, &side, &bottom}, 9.9));
  EXPECT_TRUE(meet({&top, &side, &bottom}, 10));

  using Boxes = VyrBoxedBlendUtilities;
  const VyrCell *const roof = top.GetSuppCell(), *const floor = bottom.GetSuppCell();
  // The point lies 1 above the roof, just within 1.01 and just beyond 0.99.
  EXPECT_TRUE(Boxes::IsContainmentPossible(level_, roof, {5, 5, 11}, 1.01));
  EXPECT_FALSE(Boxes::IsContainmentPossible(level_, roof, {5, 5, 11}, 0.99));
  // Roof and floor are 10 apart. A reach of 4 from both leaves 2 between them, which 2.01 bridges
  // and 1.99 does not.
  EXPECT_TRUE(Boxes::IsIntersectionPossible(level_, roof, floor, 4, 2.01, false));
  EXPECT_FALSE(Boxes::IsIntersectionPossible(level_, roof, floor, 4, 1.99, false));
  // The box around the supports ends at z = 10 and is widened by 2, so its upper limit is 12.
  const std::unique_ptr<VyrMathBox> room = Boxes::ComputeWorkingBox(&GetTool(), 2);
  EXPECT_TRUE(room->IsContaining({5, 5, 11.99}));
  EXPECT_FALSE(room->IsContaining({5, 5, 12.01}));
}
