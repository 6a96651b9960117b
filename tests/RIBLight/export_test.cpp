// What becomes of the tracks of a rib that is final.
#include "RibWireUtilities.h"
#include "SmallRib.h"
#include "TestBodies.h"
#include "VyrAs.h"
#include "VyrCartesianPoint.h"
#include "VyrErrors.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrMacroPoint.h"
#include "VyrPlane.h"
#include "VyrRibContact.h"

namespace {

// Exports the tracks of finished ribs as domains and checks the wires, the journal entries and the
// searches that lead from a cell back to its nuplet. The strip tests call CutStrip first, which
// leaves three nuplets with one track on each face, and then use rib_ by index from 1. Another
// test cuts a box all round and leaves one nuplet out. PointTracks needs no growth: it builds
// nuplets whose track is a vertex and puts them into a rib by hand.
class RibTracks : public SectionRibTest {
protected:
  // Three faces in a row, cut lengthwise.
  void CutStrip() {
    // The plane y = 4 runs along the strip, so it crosses all three faces, each 10 long in x.
    SetShell(Keep(MakeStrip(*factory_, {{0, 0, 0}, {10, 0, 0}, {20, 0, 0}, {30, 0, 0}})),
             Keep(factory_->CreatePlane({0, 4, 0}, {1, 4, 0}, {0, 4, 1})));
    StartAt({15, 4, 0});
    // The start lies in the middle face, so the rib has to grow both ways to reach the outer two.
    Grow(1), Grow(-1);
    rib_->RemoveUnusedNuplets(0, true, true);
    ASSERT_EQ(rib_->GetSize(), 3);
  }
  VyrEdge* GetEdge(int i) { return VyrAs<VyrEdge>(rib_->GetNuplet(i)->GetTrack(1)); }
  static int CountReports(const VyrKroJournalList& journal, const VyrGeometry* object) {
    VyrListPtrVyrKroJournal reports;
    int created = 0;
    journal.SearchReportsAbout(object, reports);
    // A report may also name the object as an origin. Only those in which it is the constructed
    // object are counted.
    for (VyrKroJournal* const report : reports) created += report->GetItem()->GetConstructedObject() == object;
    return created;
  }
};

// A rib that is a mere point.
class PointTracks : public PlaneRibTest {
protected:
  // The vertex serves twice: its point stands in the solution where other nuplets have a curve,
  // and the vertex itself is the track. The caller receives the nuplet without an owner and has to
  // hand it on to a rib.
  VyrTopRibNuplet* CreatePoint(const VyrMathPoint& at) {
    VyrVertex* const vertex = body_->CreateVertex(factory_->CreateMacroPoint({factory_->CreateCartesianPoint(at)}));
    VyrTopRibNuplet* const nuplet = CreateNuplet(new LineGeoNuplet({vertex->GetPoint()})).release();
    nuplet->AddTrack(vertex, 1, false);
    nuplet->SetSolType(VyrTopRibSupport::kInside);
    return nuplet;
  }
};

}  // namespace

TEST_F(RibTracks, BecomeAWireMadeFromTheFaces) {
  CutStrip();
  VyrKroJournalList journal(level_);
  VyrListPtrVyrDomain* domains = nullptr;
  rib_->ExportRibbonTracks(&journal, domains, -1, 0, 0, nullptr, true, 0, false);
  // The export allocates the list and leaves it to the caller.
  const std::unique_ptr<VyrListPtrVyrDomain> held(domains);
  ASSERT_EQ(domains->Size(), 1);
  EXPECT_EQ((*domains)[1]->GetNbCells(), 3);
  EXPECT_TRUE((*domains)[1]->GetHolders().Size());
  VyrVertex *first = nullptr, *last = nullptr;
  (*domains)[1]->GetExtremities(first, last);
  // The ends lie at x = 0 and x = 30, so the three edges form one connected wire.
  EXPECT_NEAR(first->GetMathPoint().DistanceTo(last->GetMathPoint()), 30, 1e-6);
  for (int i = 1; i <= 3; ++i) {
    SCOPED_TRACE(i);
    VyrListPtrVyrGeometry origins;
    journal.FindFirsts(GetEdge(i), origins);
    // Going back through the journal from an edge must end at the face it was cut on, and at no
    // other cell.
    EXPECT_EQ(origins, (VyrListPtrVyrGeometry{rib_->GetNuplet(i)->GetSupp(1)->GetSuppCell()}));
    EXPECT_EQ(CountReports(journal, GetEdge(i)), 1);
  }
  EXPECT_EQ(CountReports(journal, first), 1);
  EXPECT_EQ(CountReports(journal, last), 1);
}

TEST_F(RibTracks, LeaveAGapWhereNupletsAreLeftOut) {
  // The plane z = 2 cuts the four upright sides of the box, which gives a ring of four nuplets.
  SetShell(Keep(MakeBox(*factory_, {0, 0, 0}, 10, 8, 6)), Keep(factory_->CreatePlane({0, 0, 2}, {1, 0, 2}, {0, 1, 2})));
  macroTool_->SetSuppPropagType(1, 1);
  StartAt({5, 0, 3});
  // One direction is enough, since the rib closes on itself.
  Grow(1);
  ASSERT_EQ(rib_->GetType(), VyrTopRib::kClosed);
  VyrListPtrVyrTopRibNuplet leftOut{rib_->GetNuplet(2)};
  VyrKroJournalList journal(level_);
  VyrListPtrVyrDomain* domains = nullptr;
  rib_->ExportRibbonTracks(&journal, domains, -1, 0, 0, &leftOut, false, 1, false);
  const std::unique_ptr<VyrListPtrVyrDomain> held(domains);
  int exported = 0;
  for (const VyrDomain* const domain : *domains) exported += domain->GetNbCells();
  EXPECT_EQ(exported, 3);
  // The track of nuplet 2 is left out, so the journal must not claim that it was created.
  for (int i = 1; i <= 4; ++i) EXPECT_EQ(CountReports(journal, GetEdge(i)), i == 2 ? 0 : 1);
  // Of the vertices only the two beside the gap are ends.
  for (int i = 1; i <= 4; ++i) {
    // The end of nuplet 1 is where the gap begins, and the end of nuplet 2 is where the track
    // starts again. The ends of 3 and 4 lie inside the wire and are not reported.
    EXPECT_EQ(CountReports(journal, rib_->GetNuplet(i)->GetEndVertex(1, 1)), i == 1 || i == 2) << i;
  }
}

TEST_F(RibTracks, AreKnownByTheCellsBesideThem) {
  CutStrip();
  VyrKroJournalList journal(level_);
  // Both start with values other than the expected ones, so the checks show that the call wrote
  // them.
  int support = 0, position = -1;
  VyrCell* const face = rib_->GetNuplet(2)->GetSupp(1)->GetSuppCell();
  EXPECT_TRUE(rib_->RecongniseCellAsSupport(&journal, face, support, position, 0));
  EXPECT_EQ(support, 1);
  // Positions count from 0 but nuplets from 1, so nuplet 2 is at position 1. A search that starts
  // at position 2 has already passed it.
  EXPECT_EQ(position, 1);
  EXPECT_FALSE(rib_->RecongniseCellAsSupport(&journal, face, support, position, 2)) << "only an earlier one lies there";
  VyrRawCollint indexes, supports;
  rib_->NupletsUsingCell(face, indexes, supports);
  EXPECT_EQ(indexes, VyrRawCollint{2});
}

TEST_F(RibTracks, AreMeasuredAlongTheRib) {
  CutStrip();
  // The utilities have to be created before they can be asked for a length.
  ASSERT_TRUE(rib_->CreateWireUtilities(1));
  EXPECT_NEAR(rib_->GetWireUtilites()->GetTotalLength(), 30, 1e-6);
}

TEST_F(RibTracks, AreFoundAgain) {
  CutStrip();
  VyrListPtrVyrDomain wires;
  rib_->CreateWiresWithTracks(wires, true, 0, true);
  ASSERT_EQ(wires.Size(), 1);
  VyrVertex *first = nullptr, *last = nullptr;
  wires[1]->GetExtremities(first, last);
  EXPECT_NEAR(first->GetMathPoint().DistanceTo(last->GetMathPoint()), 30, 1e-6);

  int support = 0, index = 0, orientation = 0;
  // The edge and its end vertex belong to nuplet 2, so the search must give back this index and
  // support 1.
  EXPECT_TRUE(rib_->TouchRib(GetEdge(2), rib_->GetNuplet(2)->GetEndVertex(1, 1), support, index, orientation, 1));
  EXPECT_EQ(index, 2);
  EXPECT_EQ(support, 1);
  VyrVertex* const foreign = Keep(body_->CreateVertex(factory_->CreateCartesianPoint({5, 5, 5})));
  EXPECT_FALSE(rib_->TouchRib(foreign, foreign, support, index, orientation, 0));
  // The last argument decides what a miss does: with 0 the call returns false, with 1 it throws.
  EXPECT_THROW(rib_->TouchRib(foreign, foreign, support, index, orientation, 1), QuillonInternalError);
}

TEST_F(RibTracks, GiveContacts) {
  CutStrip();
  VyrVertex* const last = rib_->GetEndVertex(1, 1);
  // The vertex at the end of the rib and the last edge both belong to nuplet 3, whose index the
  // contact takes over.
  EXPECT_EQ(rib_->CreateRibContactFromVertexAndTrack(last, GetEdge(3), 1)->GetNupletIndex(), 3);
}

TEST_F(PointTracks, BecomeVertexDomains) {
  SetSupports({Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}))});
  for (const int count : {1, 2}) {
    VyrTopRib rib;
    rib.SetMacroTool(macroTool_.get());
    VyrListPtrVyrTopRibNuplet nuplets;
    // The points lie at (1, 2, 0) and (2, 2, 0), inside the sheet.
    for (int i = 1; i <= count; ++i) nuplets.Append(CreatePoint({1. * i, 2, 0}));
    rib.SetList(nuplets, 1, count, 1);
    VyrKroJournalList journal(level_);
    VyrListPtrVyrDomain* domains = nullptr;
    const auto run = [&] { rib.ExportRibbonTracks(&journal, domains, 0, 0, 0, nullptr, true, 0, false); };
    if (count == 2) {
      EXPECT_THROW(run(), QuillonInternalError) << "two points are no track";
      // The export threw, so there is no domain to look at.
      continue;
    }
    run();
    const std::unique_ptr<VyrListPtrVyrDomain> held(domains);
    ASSERT_EQ(domains->Size(), 1);
    // The domain holds the very vertex that was the track, not a copy.
    EXPECT_EQ((*domains)[1]->GetCell(1), rib.GetNuplet(1)->GetTrack(1));
    VyrListPtrVyrGeometry origins;
    journal.FindFirsts(rib.GetNuplet(1)->GetTrack(1), origins);
    EXPECT_EQ(origins, VyrListPtrVyrGeometry{GetFace(1)});
  }
}
