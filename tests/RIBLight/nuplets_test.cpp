// Nuplets that are put on real faces by hand: their tracks, ends, copies, and what a journal changes in them.
#include "PlaneRib.h"
#include "TestBodies.h"
#include "TopologicalBasic.h"
#include "VyrCartesianPoint.h"
#include "VyrCreateTopAssemble.h"
#include "VyrErrors.h"
#include "VyrHybAssemble.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrMacroPoint.h"
#include "VyrMergedCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrTopRib.h"

namespace {

class Nuplets : public PlaneRibTest {
protected:
  // The two sheets stand at a right angle and meet along the y axis, from y = 0 to 8. Support 1
  // lies in the plane z = 0, support 2 in the plane x = 0.
  Nuplets() {
    SetSupports({Keep(MakeSheet(*factory_, {0, 0, 0}, {5, 0, 0}, {0, 8, 0})),
                 Keep(MakeSheet(*factory_, {0, 0, 0}, {0, 8, 0}, {0, 0, 5}))});
  }

  // An edge of the working body on a support, from y to y.
  VyrEdge* CreateTrackEdge(int support, double from, double to) {
    const VyrMathPoint start = support == 1 ? VyrMathPoint(2, from, 0) : VyrMathPoint(0, from, 2);
    const VyrMathPoint end = support == 1 ? VyrMathPoint(2, to, 0) : VyrMathPoint(0, to, 2);
    VyrEdgeCurve* const curve = CreateTrack(support, start, end);
    VyrEdge* const edge = body_->CreateEdge(curve);
    // The edge gets its vertices at the limits of its curve. They are the ends that a nuplet
    // reports when nothing cuts the track.
    BoundEdge(body_, edge, curve->GetLimits().GetLow(), curve->GetLimits().GetHigh());
    return edge;
  }
  // The tracks run from y = 1 to y = 7, the values that the tests below expect at the ends.
  std::unique_ptr<VyrTopRibNuplet> CreateNupletWithTracks() {
    auto nuplet = CreateNuplet(nullptr);
    for (const int i : {1, 2}) nuplet->AddTrack(CreateTrackEdge(i, 1, 7), i, false);
    return nuplet;
  }
  static double GetY(const VyrTopRibNuplet& nuplet, int side, int support) {
    return nuplet.GetEndVertex(side, support)->GetMathPoint().GetY();
  }
  VyrVertex* CreateVertex(const VyrMathPoint& at) {
    return body_->CreateVertex(factory_->CreateMacroPoint({factory_->CreateCartesianPoint(at)}));
  }
};

}  // namespace

TEST_F(Nuplets, EndAtTheirTracksUnlessAVertexCutsThem) {
  const auto nuplet = CreateNupletWithTracks();
  EXPECT_NEAR(GetY(*nuplet, -1, 1), 1, 1e-9);
  EXPECT_NEAR(GetY(*nuplet, 1, 1), 7, 1e-9);
  // Turning the nuplet swaps its sides while the edges stay as they are: side -1 moves from y = 1
  // to y = 7.
  nuplet->SetOrientation(-1);
  EXPECT_NEAR(GetY(*nuplet, -1, 1), 7, 1e-9);
  EXPECT_EQ(nuplet->GetEndPointOnEdgeCurve(-1, 1),
            TopologicalBasic::GetGeometryOn(nuplet->GetEndVertex(-1, 1), static_cast<VyrEdge*>(nuplet->GetTrack(1))));

  unsigned char isBounding = 0;
  nuplet->SetContactType(1, VyrSupContact::kOnLink, 1);
  nuplet->SetLinkCell(1, GetFace(2), 1);
  // A vertex set by hand takes precedence over the end of the track. It does not bound the edge,
  // and what was noted about the former end, the contact type and the link cell, no longer holds
  // and is cleared.
  nuplet->SwapEndVertex(CreateVertex({2, 3, 0}), 1, 1);
  EXPECT_NEAR(nuplet->GetEndVertex(1, 1, &isBounding)->GetMathPoint().GetY(), 3, 1e-9);
  EXPECT_FALSE(isBounding);
  EXPECT_EQ(nuplet->ReadContactType(1, 1), VyrSupContact::kEmpty);
  EXPECT_EQ(nuplet->GetLinkCell(1, 1), nullptr);
  // Null takes the cut away. The end is then that of the track again, at y = 1 and not 7, because
  // the nuplet is still turned.
  nuplet->SwapEndVertex(nullptr, 1, 1);
  EXPECT_NEAR(nuplet->GetEndVertex(1, 1, &isBounding)->GetMathPoint().GetY(), 1, 1e-9);
  EXPECT_TRUE(isBounding);
  EXPECT_THROW(nuplet->GetEndVertex(1, 3), QuillonInternalError);
}

TEST_F(Nuplets, MayHaveAVertexAsTrack) {
  const auto nuplet = CreateNupletWithTracks();
  // Holds on to the cell, so that it can still be asked whether it is deleted once the nuplet has
  // dropped it.
  const VyrRef<VyrCell> edge(nuplet->GetTrack(1));
  VyrVertex* const vertex = CreateVertex({2, 4, 0});
  // A new track replaces the old one on that support, and the old edge is deleted because no other
  // nuplet uses it. A vertex has no extent, so it serves as the end on both sides.
  nuplet->AddTrack(vertex, 1, false);
  EXPECT_TRUE(edge->IsDeleted());
  EXPECT_EQ(nuplet->GetTrack(1), vertex);
  EXPECT_EQ(nuplet->GetEndVertex(-1, 1), vertex);
  EXPECT_EQ(nuplet->GetEndVertex(1, 1), vertex);
  EXPECT_TRUE(nuplet->IsVertexTrack(1));
  // Support 2 still has its edge.
  EXPECT_FALSE(nuplet->AreAllTracksVertices());
  nuplet->AddTrack(CreateTrackEdge(1, 2, 3), 1, false);
  EXPECT_FALSE(nuplet->IsVertexTrack(1));
}

TEST_F(Nuplets, ShareTheirTracksWithCopies) {
  auto nuplet = CreateNupletWithTracks();
  nuplet->SetGeoNuplet(
      new LineGeoNuplet({Keep(CreateTrack(1, {2, 1, 0}, {2, 7, 0})), Keep(CreateTrack(2, {0, 1, 2}, {0, 7, 2}))}));
  nuplet->SwapEndVertex(CreateVertex({2, 3, 0}), 1, 1);
  nuplet->SetContactType(-1, VyrSupContact::kOnLink, 2);
  nuplet->SetLinkCell(-1, GetFace(1), 2);
  // The value just has to come through the copy unchanged. The state on support 1 is never set, so
  // it has to stay unknown.
  nuplet->SetRelimState(1, 2, static_cast<VyrTopRibNuplet::StateOfNuplet>(5));
  const std::unique_ptr<VyrTopRibNuplet> copy(nuplet->Clone());
  const VyrRef<VyrCell> track(nuplet->GetTrack(2));
  // The copy uses the same solution as the original and does not duplicate it, so the number of
  // users rises to 2.
  EXPECT_EQ(copy->GetGeoNuplet()->GetNbOfUsers(), 2);
  // Deleting the original must not take the shared tracks along while the copy still uses them.
  nuplet.reset();

  EXPECT_EQ(copy->GetGeoNuplet()->GetNbOfUsers(), 1);
  EXPECT_FALSE(track->IsDeleted());
  EXPECT_EQ(copy->GetTrack(2), track.get());
  EXPECT_NEAR(GetY(*copy, 1, 1), 3, 1e-9);
  EXPECT_EQ(copy->ReadContactType(-1, 2), VyrSupContact::kOnLink);
  EXPECT_EQ(copy->GetLinkCell(-1, 2), GetFace(1));
  EXPECT_EQ(copy->GetRelimState(1, 2), 5);
  EXPECT_EQ(copy->GetRelimState(1, 1), VyrTopRibNuplet::kStateUnknown);

  // The copy is the last user now, so its tracks are deleted with its outputs. What the outputs
  // were computed from, the supports and the solution, stays.
  copy->ClearOutputs();
  EXPECT_TRUE(track->IsDeleted());
  for (const int i : {1, 2}) {
    EXPECT_EQ(copy->GetTrack(i), nullptr);
    EXPECT_EQ(copy->GetEndVertex(1, i), nullptr);
    EXPECT_EQ(copy->ReadContactType(-1, i), VyrSupContact::kEmpty);
    EXPECT_EQ(copy->GetSupp(i)->GetSuppCell(), GetFace(i));
  }
  EXPECT_NE(copy->ReadGeoNuplet(), nullptr);
}

TEST_F(Nuplets, TakeOverWhereAnotherOneEndsOnASupport) {
  const auto nuplet = CreateNupletWithTracks(), other = CreateNupletWithTracks();
  // The arguments of DuplicateOutputsOnSupport are the other nuplet, its support and the support
  // here. What stands on support 1 of the other one arrives on support 2, on the same side 1, and
  // nothing else changes.
  other->SetContactType(1, VyrSupContact::kOnLink, 1);
  other->SetLinkCell(1, GetFace(1), 1);
  nuplet->DuplicateOutputsOnSupport(other.get(), 1, 2);
  EXPECT_EQ(nuplet->ReadContactType(1, 2), VyrSupContact::kOnLink);
  EXPECT_EQ(nuplet->GetLinkCell(1, 2), GetFace(1));
  EXPECT_EQ(nuplet->GetLinkCell(-1, 2), nullptr);
  EXPECT_EQ(nuplet->GetLinkCell(1, 1), nullptr);
}

// The track has a curve of two lines, and both grow.
TEST_F(Nuplets, FollowTheCurvesUnderTheirTracks) {
  VyrEdgeCurve* const solution = Keep(CreateTrack(1, {2, 1, 0}, {2, 7, 0}));
  const auto nuplet = CreateNuplet(new LineGeoNuplet({solution, solution}));
  VyrEdgeCurve* const twin = Keep(CreateTrack(1, {2, 1, 0}, {2, 7, 0}));
  VyrMergedCurve* const merged = factory_->CreateMergedCurve(solution, twin);
  VyrEdge* const edge = body_->CreateEdge(merged);
  BoundEdge(body_, edge, merged->GetLimits().GetLow(), merged->GetLimits().GetHigh());
  nuplet->AddTrack(edge, 1, false);
  // Both lines grow from 6 to 9 in length, but the merged curve keeps its own limits. It still
  // ends at 6 until UpdateMergedCurves brings it up to date.
  for (VyrEdgeCurve* const curve : {solution, twin}) curve->Extend({{0, curve}, {9, curve}});
  EXPECT_NEAR(merged->GetLimits().GetHigh().GetParam(), 6, 1e-6);
  EXPECT_TRUE(nuplet->UpdateMergedCurves());
  EXPECT_NEAR(merged->GetLimits().GetHigh().GetParam(), 9, 1e-6);
}

TEST_F(Nuplets, FollowTheJournalOfTheirCells) {
  const auto nuplet = CreateNupletWithTracks();
  // The two pieces into which the journal says that the track was split, at y = 3.
  VyrEdge* const first = CreateTrackEdge(1, 1, 3);
  VyrEdge* const rest = CreateTrackEdge(1, 3, 7);
  nuplet->SwapEndVertex(first->GetEndVertex(), 1, 1);
  nuplet->SetContactType(-1, VyrSupContact::kOnLink, 1);
  // Names the pieces that are meant for other nuplets. With rest in this list, first is what the
  // nuplet takes.
  VyrListPtrVyrEdge others{rest};
  {
    VyrKroJournalList journal(level_);
    journal.ReportModification({nuplet->GetTrack(1)}, {first, rest});
    journal.ReportModification({GetFace(1)}, {GetFace(2)});
    journal.ReportDeletion({nuplet->GetTrack(2)});
    nuplet->UpdateWithJournal(&journal, others, nullptr);
  }
  EXPECT_EQ(nuplet->GetTrack(1), first);
  // Contacts were noted for the old track, so they are dropped when it is replaced.
  EXPECT_EQ(nuplet->ReadContactType(-1, 1), VyrSupContact::kEmpty);
  EXPECT_EQ(nuplet->GetSupp(1)->GetSuppCell(), GetFace(2));
  EXPECT_EQ(nuplet->GetTrack(2), nullptr);

  VyrKroJournalList journal(level_);
  // Now neither result is set aside for another nuplet, and one of them is not even an edge. The
  // update throws rather than pick one.
  journal.ReportModification({first}, {rest, GetFace(1)});
  others.RemoveAll();
  EXPECT_THROW(nuplet->UpdateWithJournal(&journal, others, nullptr), QuillonInternalError);
  // No nuplet took this edge as its track, so the test removes it.
  factory_->Remove(rest);
}

TEST_F(Nuplets, GiveTheirTracksAsBodies) {
  const auto nuplet = CreateNupletWithTracks();
  nuplet->SetOrientation(-1);
  // The second track becomes a point, which has to give a body with a single vertex.
  nuplet->AddTrack(CreateVertex({0, 4, 2}), 2, false);
  VyrListPtrVyrBody bodies;
  nuplet->CreateBodiesWithTracks(bodies);
  ASSERT_EQ(bodies.Size(), 2);
  const VyrEdge* const edge = VyrCellsOf<VyrEdge>(Keep(bodies[1]))[1];
  // The edge is as long as the track, 7 - 1 = 6, but it starts at y = 7 because it follows the
  // turned nuplet.
  EXPECT_NEAR(edge->GetLength(), 6, 1e-9);
  EXPECT_NEAR(edge->GetStartVertex()->GetMathPoint().GetY(), 7, 1e-9);
  EXPECT_EQ(VyrCellsOf<VyrVertex>(Keep(bodies[2])).Size(), 1);
  // A nuplet that lies outside on both supports is no part of the result, so it gives no bodies.
  nuplet->GetSupp(1)->SetSolType(VyrTopRibSupport::kOutside);
  nuplet->GetSupp(2)->SetSolType(VyrTopRibSupport::kOutside);
  bodies.RemoveAll();
  nuplet->CreateBodiesWithTracks(bodies);
  EXPECT_EQ(bodies.Size(), 0);
}

TEST_F(Nuplets, ReportTracksThatRunAgainstTheirSolution) {
  VyrEdgeCurve* const curves[] = {Keep(CreateTrack(1, {2, 1, 0}, {2, 7, 0})),
                                  Keep(CreateTrack(2, {0, 1, 2}, {0, 7, 2}))};
  const auto nuplet = CreateNuplet(new LineGeoNuplet({curves[0], curves[1]}));
  // States that the tracks run along the curves of the solution, which holds for the edges made
  // below.
  nuplet->GetGeoNuplet()->SetCommonTrackOrientation(1);
  for (const int i : {1, 2}) {
    VyrEdge* const edge = body_->CreateEdge(curves[i - 1]);
    BoundEdge(body_, edge, curves[i - 1]->GetLimits().GetLow(), curves[i - 1]->GetLimits().GetHigh());
    nuplet->AddTrack(edge, i, false);
  }
  // The number of failed checks is shared by the whole program, so just its growth says something
  // about this nuplet.
  const int before = VyrTopRibObject::GetNbCheckKO();
  nuplet->Check();
  EXPECT_EQ(VyrTopRibObject::GetNbCheckKO(), before);
  // Turning the nuplet but not its edges makes both tracks run the wrong way, and each of them is
  // reported once: 2 more.
  nuplet->SetOrientation(-1);
  nuplet->Check();
  EXPECT_EQ(VyrTopRibObject::GetNbCheckKO(), before + 2);

  std::ostringstream text;
  VyrKroOutput out(text);
  nuplet->Dump(out);
  EXPECT_NE(text.str().find("Track 2 = Edge " + std::to_string(nuplet->GetTrack(2)->GetTag())), std::string::npos);
}

TEST_F(Nuplets, LeaveTheVerticesOfTheirSupportsAlone) {
  const auto nuplet = CreateNupletWithTracks();
  VyrVertex* const corner = VyrCellsOf<VyrVertex>(GetFace(1))[1];
  // The number of points of the corner is noted, because joining the track's end to it would add
  // points to a vertex that belongs to the support.
  const int points = corner->GetPoint()->GetNbPoints();
  for (const int i : {1, 2}) nuplet->SwapEndVertex(corner, i, 1);
  VyrVertex* end = nullptr;
  // Gives the nuplet a vertex of its own at the place of the corner, and returns the corner
  // through the last argument. The same vertex serves both supports, as both end there.
  VyrVertex* const own = nuplet->GetVertexInNuplet(1, 1, &end);
  EXPECT_EQ(end, corner);
  ASSERT_NE(own, corner);
  EXPECT_EQ(nuplet->GetVertexInNuplet(1, 2), own);
  EXPECT_NEAR(own->GetMathPoint().DistanceTo(corner->GetMathPoint()), 0, 1e-9);
  EXPECT_EQ(corner->GetPoint()->GetNbPoints(), points);
}

TEST_F(Nuplets, KeepExtraNupletsInAChainBeyondEachEnd) {
  const auto nuplet = CreateNupletWithTracks();
  VyrTopRibNuplet* const first = nuplet->Clone();
  VyrTopRibNuplet* const second = nuplet->Clone();
  // The second one does not replace the first but is hung behind it; the other side stays empty.
  nuplet->SetExtraNuplet(1, first);
  nuplet->SetExtraNuplet(1, second);
  EXPECT_EQ(nuplet->NextExtraNuplet(-1), nullptr);
  EXPECT_EQ(first->NextExtraNuplet(1), second);
  // Extracting takes the whole chain off the nuplet and not just its head, although two had been
  // set. The caller owns what it gets.
  const std::unique_ptr<VyrTopRibNuplet> extracted(nuplet->ExtractExtraNuplet(1));
  EXPECT_EQ(extracted.get(), first);
  EXPECT_EQ(nuplet->NextExtraNuplet(1), nullptr);
}

// Two more nuplets share the tracks of the first one. They hang on it, or the one between is a point on a support.
TEST_F(Nuplets, LeaveTheRestOfASplitTrackToAllOthers) {
  for (const bool hasPoint : {false, true}) {
    SCOPED_TRACE(hasPoint);
    // The nuplets are released, as they go into a rib through SetList.
    VyrTopRibNuplet *const first = CreateNupletWithTracks().release(), *second = nullptr, *third = nullptr;
    VyrCurve* const curves[2] = {static_cast<VyrEdge*>(first->GetTrack(1))->GetCurve(),
                                 static_cast<VyrEdge*>(first->GetTrack(2))->GetCurve()};
    first->SetSolType(VyrTopRibSupport::kInside);
    first->SetGeoNuplet(new LineGeoNuplet({curves[0], curves[1]}));
    // The tracks run from 0 to 6. The splits leave the second nuplet 2 to 4, or the tiny piece 2
    // to 2.01 that is to become a point, and the third one the rest up to 6.
    VyrCrvParam end(2, curves[0]), nextEnd(hasPoint ? 2.01 : 4, curves[0]);
    first->SplitAtParam(end, 1, second, nullptr);
    second->SplitAtParam(nextEnd, 1, third, nullptr);

    VyrTopRib rib;
    rib.SetMacroTool(macroTool_.get());
    VyrListPtrVyrTopRibNuplet list{first, second, third};
    rib.SetList(list, 1, 3, 1);
    int index = 1;
    if (hasPoint) {
      rib.ReplaceEdgeByVertex(1, 2, 1, true);
    } else {
      rib.RemoveFrom(index, 1, true);
    }
    // The first track ends at 2, so the third one has to reach back to there and be 6 - 2 = 4
    // long. After the splits it had a length of 2, or 3.99 with the point.
    rib.SplitTrackOnNuplet(1, 1, false, false, nullptr);
    EXPECT_NEAR(static_cast<VyrEdge*>(third->GetTrack(1))->GetLength(), 4, 1e-9);
  }
}

TEST_F(Nuplets, CountTheRollingSupportsThatTheyHaveLeft) {
  const auto nuplet = CreateNuplet(nullptr);
  nuplet->GetSupp(1)->SetSolType(VyrTopRibSupport::kInside);
  nuplet->GetSupp(2)->SetSolType(VyrTopRibSupport::kOutside);
  EXPECT_EQ(nuplet->GetNbOutRollingSupports(), 1);
  EXPECT_FALSE(nuplet->AreAllRollingSupportsOut());
  // The support that is named is left out. Without support 2 just the inner one remains, so the
  // answer is yes; without support 1 the outer one remains, and it is no.
  EXPECT_TRUE(nuplet->IsNupletInOnAllOtherRollingSupports(2));
  EXPECT_FALSE(nuplet->IsNupletInOnAllOtherRollingSupports(1));
}

TEST_F(Nuplets, FollowSheetsThatAreJoined) {
  // The sheets end at x = 5 and start at x = 5.05. The gap of 0.05 is smaller than the tolerance
  // of 0.1 below, so they can be joined.
  VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0, 0, 0}, {5, 0, 0}, {0, 8, 0})),
                           Keep(MakeSheet(*factory_, {5.05, 0, 0}, {5, 0, 0}, {0, 8, 0}))};
  auto nuplet = CreateNuplet(nullptr);
  for (const int i : {1, 2}) {
    nuplet->SetSupport(i, {VyrCellsOf<VyrFace>(sheets[i])[1], 1, 1, VyrTopRibSupport::kInside});
    // The tracks are border edges of the sheets themselves, not edges of the working body. After
    // the join they belong to the result.
    nuplet->AddTrack(CellAt<VyrEdge>(sheets[i], {i == 1 ? 2.5 : 7.5, 0, 0}), i, false);
  }
  const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
  VyrTopData data(level_, journal.get());
  const std::unique_ptr<VyrHybAssemble> join(VyrCreateTopAssemble(factory_, &data, &sheets));
  join->SetTolerance(0.1);
  join->Run();
  VyrBody* const joined = Keep(join->GetResult());
  // No edge is set aside for another nuplet.
  VyrListPtrVyrEdge none;
  nuplet->UpdateWithJournal(journal.get(), none, nullptr);
  for (const int i : {1, 2}) {
    EXPECT_TRUE(nuplet->GetSupp(i)->GetSuppCell()->IsIn(joined));
    ASSERT_TRUE(nuplet->GetTrack(i));
    EXPECT_TRUE(nuplet->GetTrack(i)->IsIn(joined));
  }
  // The tracks meet at one vertex, in the gap.
  EXPECT_EQ(nuplet->GetEndVertex(1, 1), nuplet->GetEndVertex(-1, 2));
  // The vertex is shared, but each track keeps its own point on its curve, so the two ends still
  // lie 0.05 apart.
  EXPECT_NEAR(nuplet->GetEndPointOnEdgeCurve(1, 1)->GetMathPoint().GetX(), 5, 1e-3);
  EXPECT_NEAR(nuplet->GetEndPointOnEdgeCurve(-1, 2)->GetMathPoint().GetX(), 5.05, 1e-3);
  nuplet.reset();
  // Two sheets with four edges each share one after the join: 4 + 4 - 1 = 7. All of them must
  // still be there when the nuplet is gone, though two were its tracks.
  EXPECT_EQ(joined->GetNbCells(1), 7);
}
