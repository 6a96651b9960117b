// Small questions and steps of ribs on real bodies: junctions, lengths, links through vertices, lists of solutions.
#include "JunctionSharpness.h"
#include "NupletComparisons.h"
#include "NupletLinks.h"
#include "NupletSorting.h"
#include "NupletTracks.h"
#include "SmallRib.h"
#include "TestBodies.h"
#include "VyrErrors.h"
#include "VyrPlane.h"
#include "VyrTopRibNupletConnexion.h"

namespace {

class RibServices : public SectionRibTest {
protected:
  void SetBody(VyrBody* body, const VyrMathPoint& a, const VyrMathPoint& b, const VyrMathPoint& c) {
    SetShell(Keep(body), Keep(factory_->CreatePlane(a, b, c)));
    macroTool_->SetSuppPropagType(1, 1);  // passes sharp edges
  }
  template <class T>
  T* At(const VyrMathPoint& place) {
    return CellAt<T>(macroTool_->GetSupportDomain(1), place);
  }
  // Owns the computed nuplets and deletes them at the end of its scope. Whoever hands a list on to
  // a rib must empty it here first, or its nuplets would be deleted twice.
  struct Solutions {
    VyrArrayOfNupletsLists lists;
    VyrRawCollint firsts, lasts;
    ~Solutions() { lists.CleanNuplets(0, true); }
  };
  // Cuts a single face with the section, without any rib. For each list found, firsts and lasts
  // hold the range of nuplets that make up the solution; the others in the list lie outside it.
  void Compute(const VyrMathPoint& face, Solutions& solutions) {
    VyrTopRibSupport support(At<VyrFace>(face), 1, 1, 0);
    VyrTopRibSupport* supports[] = {&support};
    CreateResultingNuplets(1, macroTool_->GetTool(), supports, 1, solutions.lists, solutions.firsts, solutions.lasts,
                           nullptr, false);
  }
};

}  // namespace

TEST_F(RibServices, MeasureAClosedRibOnce) {
  SetBody(MakeBox(*factory_, {0, 0, 0}, 10, 8, 6), {0, 0, 3}, {1, 0, 3}, {0, 1, 3});
  StartAt({0, 4, 3});
  // Growing one way is enough here, as the section runs round the box and comes back to its start.
  ASSERT_TRUE(Grow(1));
  ASSERT_EQ(rib_->IsClosed(), VyrTopRib::kClosed);
  const int start = rib_->GetStartOfRib(), end = rib_->GetEndOfRib();
  // The section at z = 3 is a rectangle of 10 by 8, so the whole way round is 2 * (10 + 8) = 36.
  EXPECT_NEAR(GetLengthOfATrack(rib_.get(), start, end, 1), 36, 1e-6);
  // When the first index is greater than the last, the measure runs on over the closing point.
  // From the third nuplet to the second it passes all four, from the last to the first just two
  // neighbours, 10 + 8 = 18.
  EXPECT_NEAR(GetLengthOfATrack(rib_.get(), start + 2, start + 1, 1), 36, 1e-6);
  EXPECT_NEAR(GetLengthOfATrack(rib_.get(), end, start, 1), 18, 1e-6);
  VyrListPtrVyrCell ends;
  EXPECT_TRUE(HasContacts(2, 1, rib_->GetNupletList(), start, end, &ends));
  // Compares the list with its own first entry twice, which also demands that it has exactly two
  // entries.
  EXPECT_EQ(ends, (VyrListPtrVyrCell{ends[1], ends[1]})) << "it closes on one edge";
  for (int i = start; i <= end; ++i) {
    VyrCell* const link = rib_->GetNuplet(i)->GetContactLinkCell(1, 1, VyrTopRibPropagationNormal);
    EXPECT_EQ(FindSuppFromLinkCell(rib_.get(), i, link), 1);
    // This edge bounds the bottom of the box, which the section at z = 3 does not touch, so it
    // links to no support and the answer is 0.
    EXPECT_EQ(FindSuppFromLinkCell(rib_.get(), i, At<VyrEdge>({5, 0, 0})), 0);
  }
}

// The section crosses the sheet on both sides of its hole.
TEST_F(RibServices, GiveEachSolutionAListOfItsOwn) {
  SetBody(MakeHoledSheet(*factory_, 10, 8, 2), {0, 4, 0}, {1, 4, 0}, {0, 4, 1});
  Solutions found;
  Compute({5, 4, 0}, found);
  ASSERT_EQ(found.lists.GetNbLists(), 1);
  ASSERT_EQ(found.lists.GetNbNupletsInList(1), 5);
  // Along the line y = 4 come a piece before the sheet, 3 on the sheet, 4 over the hole, 3 on the
  // sheet and a piece behind it. The solution thus begins at the second of five.
  EXPECT_EQ(found.firsts[1], 2);
  // No rib could go on from one to the other over the free border.
  SortNupletLists(level_, found.lists, found.firsts, found.lasts, true, macroTool_.get());
  ASSERT_EQ(found.lists.GetNbLists(), 1);
  ASSERT_EQ(found.lists.GetNbNupletsInList(1), 5);
  // Without a macro tool there is nothing to ask whether a rib could go on, and the two inside
  // pieces are parted.
  SortNupletLists(level_, found.lists, found.firsts, found.lasts, true, nullptr);
  ASSERT_EQ(found.lists.GetNbLists(), 2);
  for (const int i : {1, 2}) {
    // Each of the new lists has one nuplet in its solution, a piece of 3 beside the hole.
    EXPECT_EQ(found.firsts[i], found.lasts[i]);
    VyrTopRibNuplet* const nuplet = found.lists.GetNupletInList(i, found.firsts[i]);
    EXPECT_EQ(nuplet->GetSolTypeOnSupport(1), VyrTopRibSupport::kInside);
    EXPECT_NEAR(GetLengthOfATrack(nuplet, 1), 3, 1e-6);
  }
  // Both need the piece over the hole.
  VyrListPtrVyrTopRibNuplet common;
  found.lists.GetList(1).Intersection(found.lists.GetList(2), common);
  EXPECT_EQ(common.Size(), 0);
  // Five nuplets became 6 because the piece over the hole was copied. The lists must not share it,
  // since each one deletes what it holds.
  EXPECT_EQ(found.lists.GetNbNupletsInList(1) + found.lists.GetNbNupletsInList(2), 6);
}

// Nothing does over a hole.
TEST_F(RibServices, KnowWhetherAnythingLeadsOverAGap) {
  // The sheet has the hole at nuplet 3, between 2 and 4. The strip has a real face at nuplet 2,
  // between 1 and 3. The answer is true over the hole and false where a face fills the gap,
  // whichever way one looks.
  const struct {
    VyrBody* body;
    int first, second;
    bool isHole;
  } cases[] = {{MakeHoledSheet(*factory_, 10, 8, 2), 2, 4, true},
               {MakeStrip(*factory_, {{0, 0, 0}, {10, 0, 0}, {20, 0, 0}, {30, 0, 0}}), 1, 3, false}};
  for (const auto& c : cases) {
    SetBody(c.body, {0, 4, 0}, {1, 4, 0}, {0, 4, 1});
    StartAt({5, 4, 0});
    Grow(1), Grow(-1);
    // On the strip the pieces off its ends must go, so that the three faces are numbers 1 to 3. On
    // the sheet they stay, which makes the inside pieces 2 and 4.
    if (!c.isHole) rib_->RemoveUnusedNuplets(0, true, true);
    EXPECT_EQ(rib_->HasCandidatesInGap(1, VyrTopRibPropagationNormal, c.first, c.second), c.isHole);
    EXPECT_EQ(rib_->HasCandidatesInGap(-1, VyrTopRibPropagationNormal, c.second, c.first), c.isHole);
    EXPECT_FALSE(rib_->HasCandidatesInGap(1, VyrTopRibPropagationNormal, c.first, c.first + 1)) << "no gap";
  }
}

TEST_F(RibServices, FindSolutionsThatTheRibHolds) {
  SetBody(MakeBox(*factory_, {0, 0, 0}, 10, 8, 6), {0, 0, 3}, {1, 0, 3}, {0, 1, 3});
  StartAt({0, 4, 3});
  // The rib lies on the face x = 0 alone, as it was not grown. The same face computed again gives
  // a solution it already holds, the opposite face a new one.
  const struct {
    VyrMathPoint face;
    bool isHeld;
  } cases[] = {{{0, 4, 3}, true}, {{10, 4, 3}, false}};
  for (const auto& c : cases) {
    Solutions found;
    Compute(c.face, found);
    ASSERT_EQ(found.lists.GetNbLists(), 1);
    VyrRawCollint redundant;
    InitialSolutionAnalysis(rib_.get(), found.lists, &found.firsts, &found.lasts, redundant, nullptr, true, false);
    EXPECT_EQ(redundant.Size(), c.isHeld ? 1 : 0);
  }
}

TEST_F(RibServices, ConnectTwoRibsAtACommonEdge) {
  SetBody(MakeBox(*factory_, {0, 0, 0}, 10, 8, 6), {0, 0, 3}, {1, 0, 3}, {0, 1, 3});
  StartAt({0, 4, 3});
  VyrTopRib other;
  other.SetMacroTool(macroTool_.get());
  Solutions found;
  Compute({5, 0, 3}, found);
  // The rib now has the nuplets, so the list is emptied at once. Otherwise the destructor of found
  // would delete them while the rib still uses them.
  other.SetList(found.lists.GetList(1), found.firsts[1], found.lasts[1], 1);
  found.lists.GetList(1).RemoveAll();
  const VyrEdge* const edge = At<VyrEdge>({0, 0, 3});
  // Tells which end of a rib lies on the common edge. If it is not the end on side 1 it is taken
  // to be the other one, which holds here because both faces border on that edge.
  const auto getSide = [&](VyrTopRib& rib) {
    const VyrCell* const link = rib.GetEndNuplet(1)->GetContactLinkCell(1, 1, VyrTopRibPropagationNormal);
    return link == edge ? 1 : -1;
  };
  const int side1 = getSide(*rib_), side2 = getSide(other);
  int index1 = rib_->GetEndOfRib(), index2 = other.GetEndOfRib();
  VyrTopRibNupletConnexion* connexion = nullptr;
  // Fills in the connexion that the call below needs to join the two ends.
  ASSERT_TRUE(rib_->CheckContinuity(rib_->GetNuplet(index1), side1, other.GetNuplet(index2), side2, connexion, nullptr,
                                    false, nullptr));
  // Up to here both ribs have a vertex of their own at the common place. Connecting replaces this
  // pair by a single shared vertex.
  EXPECT_NE(rib_->GetEndVertex(side1, 1), other.GetEndVertex(side2, 1));
  ConnectThisRib(rib_.get(), index1, side1, &other, index2, side2, connexion);
  EXPECT_EQ(rib_->GetEndVertex(side1, 1), other.GetEndVertex(side2, 1));
}

// Where a track ends in a corner, the side to keep tells across which of the two edges the rib goes on: at both ends
// the one on the same side of the track.
TEST_F(RibServices, TurnAVertexLinkIntoAnEdge) {
  // The plane x = y cuts the top along its diagonal, so the track runs from corner to corner and
  // meets two edges of the top at either end.
  SetBody(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10), {0, 0, 0}, {1, 1, 0}, {0, 0, 1});
  StartAt({5, 5, 10});
  VyrTopRibNuplet& nuplet = *rib_->GetEndNuplet(1);
  VyrFace* const top = At<VyrFace>({5, 5, 10});
  // Tells on which side of the diagonal an edge lies: the middle (10, 5, 10) is beside it in this
  // sense, (5, 10, 10) is not.
  const auto isBeside = [](const VyrCell* edge) {
    const VyrMathPoint middle = edge->GetRepresentativePoint();
    return middle.GetX() > middle.GetY();
  };
  VyrRawCollint sides;
  for (const int direction : {-1, 1}) {
    for (const short keep : {-1, 1}) {
      SCOPED_TRACE(testing::Message() << "direction " << direction << ", side " << keep);
      VyrSupContact contact;
      nuplet.GetSupContact(direction, VyrTopRibPropagationNormal, 1, &contact);
      // The case depends on a link that is a vertex at first. FindEdgeAsLink then puts one of the
      // two edges in its place.
      ASSERT_EQ(contact.GetLinkCell()->GetDimension(), 0);
      int orientation = 0;
      FindEdgeAsLink(direction, &nuplet, 1, keep, contact, orientation);
      VyrCell* const link = contact.GetLinkCell();
      EXPECT_EQ(contact.GetBaseCell(), top);
      ASSERT_EQ(link->GetDimension(), 1);
      // Notes which value of keep stands for the side x > y. If keep 1 gives that side and keep -1
      // the other, both note 1. One value after four rounds means that the rule holds at both
      // ends.
      sides.AppendIfAbsent(isBeside(link) ? keep : -keep);
      // An edge stays.
      FindEdgeAsLink(direction, &nuplet, 1, static_cast<short>(-keep), contact, orientation);
      EXPECT_EQ(contact.GetLinkCell(), link);
    }
  }
  EXPECT_EQ(sides.Size(), 1);
}

TEST_F(RibServices, TellHowEdgesMeetAtAVertex) {
  // A square of 10 by 10. Divided in two both ways, it gives four patches that meet at (5, 5, 0).
  const auto plane = [&] {
    VyrPlane* const surface = factory_->CreatePlane({0, 0, 0}, {1, 0, 0}, {0, 1, 0});
    surface->SetLimits({VyrSurParam(0, 0, surface), VyrSurParam(10, 10, surface)});
    return surface;
  };
  // State 2 stands where the faces go on smoothly, state 1 where they meet at a sharp edge. The
  // second case shows that the faces decide and not the edges: these turn by a right angle within
  // one plane, and the state is still 2.
  const struct {
    const char* name;
    VyrBody* body;
    VyrMathPoint vertex, edge1, edge2;
    short state;
  } cases[] = {
      {"straight on", MakeSurfaceBody(*factory_, plane(), 2, 2), {5, 5, 0}, {2.5, 5, 0}, {7.5, 5, 0}, 2},
      {"round a corner of a plane", MakeSurfaceBody(*factory_, plane(), 2, 2), {5, 5, 0}, {2.5, 5, 0}, {5, 7.5, 0}, 2},
      {"corner of a box", MakeBox(*factory_, {0, 0, 0}, 10, 10, 10), {10, 10, 10}, {5, 10, 10}, {10, 5, 10}, 1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    VyrBody* const body = Keep(c.body);
    VyrVertex* const vertex = CellAt<VyrVertex>(body, c.vertex);
    int side = 0;
    EXPECT_EQ(VyrTopRibEvalSharpness(level_, CellAt<VyrEdge>(body, c.edge1), vertex, CellAt<VyrEdge>(body, c.edge2),
                                     body, side),
              c.state);
    // The side is tested for the smooth state alone, where it must be one or the other.
    if (c.state == 2) {
      EXPECT_EQ(std::abs(side), 1);
    }
    // Without edges there is nothing to compare, and the state is 0.
    EXPECT_EQ(VyrTopRibEvalSharpness(level_, nullptr, vertex, nullptr, body, side), 0);
  }
}
