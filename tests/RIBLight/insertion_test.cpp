// Nuplets that are put into a rib, and those that it holds already.
#include "JoinedSheets.h"
#include "SmallRib.h"
#include "TestBodies.h"
#include "VyrCartesianPoint.h"
#include "VyrCylinder.h"
#include "VyrMathConstants.h"
#include "VyrPlane.h"
#include "VyrPointOnSurface.h"
#include "VyrTopRibNupletConnexion.h"
#include "VyrXParam.h"

namespace {

// Passed to InsertAt in place of 1 or -1, which mean the two ends: the list goes in behind the
// nuplet at the given position, so that position 1 yields index 2.
constexpr int kInsideRib = 2;

class Insertion : public SectionRibTest {
protected:
  // A rib over five faces, from x = 0 to 20 or back.
  void SetUp() override {
    // The plane y = 4 cuts the strip along x, with one nuplet to a face: 3 + 5 + 4 + 2 + 6 = 20.
    SetShell(Keep(MakeStrip(*factory_, {{0, 0, 0}, {3, 0, 0}, {8, 0, 0}, {12, 0, 0}, {14, 0, 0}, {20, 0, 0}})),
             Keep(factory_->CreatePlane({0, 4, 0}, {1, 4, 0}, {0, 4, 1})));
    // x = 10 lies in the third face, from 8 to 12, so the rib has to grow by two nuplets each way.
    StartAt({10, 4, 0});
    Grow(1), Grow(-1);
    rib_->RemoveUnusedNuplets(0, false, true);
  }
  // Size, bounds and length would not tell of nuplets that stand beside the wrong ones. That
  // neighbours have the very same vertex between them does.
  void ExpectWholeRib() {
    EXPECT_EQ(rib_->GetSize(), 5);
    EXPECT_EQ(rib_->GetStartOfRib(), 1);
    EXPECT_EQ(rib_->GetEndOfRib(), 5);
    EXPECT_NEAR(GetLength(), 20, 1e-6);
    for (int i = 1; i < rib_->GetSize(); ++i) {
      EXPECT_EQ(rib_->GetNuplet(i)->GetEndVertex(1, 1), rib_->GetNuplet(i + 1)->GetEndVertex(-1, 1));
    }
  }
  bool Holds(VyrTopRibNuplet* nuplet) { return rib_->Contains(nuplet, nullptr, 0, 0, 0, nullptr, false); }

  VyrTopRibNupletConnexion* connexion_ = nullptr;
};

}  // namespace

TEST_F(Insertion, GivesBackWhatWasTakenOffAnEnd) {
  ExpectWholeRib();
  for (const int direction : {1, -1}) {
    SCOPED_TRACE(direction);
    int index = 3, first, last;
    VyrListPtrVyrTopRibNuplet taken;
    // Nuplet 3 stays. Direction 1 takes off 4 and 5, direction -1 takes off 1 and 2, and the list
    // keeps the order of the rib in both cases.
    rib_->ExtractFrom(index, direction, first, last, taken);
    ASSERT_EQ(taken.Size(), 2);
    for (VyrTopRibNuplet* const nuplet : taken) EXPECT_FALSE(Holds(nuplet));

    // The nearest one comes first.
    first = direction == 1 ? 1 : 2, last = 3 - first;
    // Fetched before the insertion, since that leaves nulls in the list: the rib has the nuplets
    // from then on.
    VyrTopRibNuplet* const nearest = taken[first];
    const int inserted = rib_->InsertAt(index, direction, connexion_, taken, first, last, false, nullptr);
    EXPECT_EQ(rib_->GetNuplet(inserted), nearest);
    EXPECT_EQ(taken.RemoveNulls(), 2);
    rib_->SetEndOfRib(direction == 1 ? 5 : 1, direction);
    ExpectWholeRib();
  }
}

TEST_F(Insertion, FillsAHole) {
  // Cloned while nuplet 2 is still there. The clone refers to the same end vertices, without which
  // ExpectWholeRib would fail after the insertion.
  VyrTopRibNuplet* const copy = macroTool_->GetTool()->CloneNuplet(rib_->GetNuplet(2));
  EXPECT_TRUE(Holds(copy));
  rib_->RemoveNuplet(2, true);
  VyrListPtrVyrTopRibNuplet list{copy};
  int position = 1, first = 1, last = 1;
  EXPECT_EQ(rib_->InsertAt(position, kInsideRib, connexion_, list, first, last, false, nullptr), 2);
  ExpectWholeRib();
}

// What leads into the middle of the rib does, what only follows its end does not.
TEST_F(Insertion, KnowsWhatRunsBackIntoTheRib) {
  const struct {
    int direction, copied;
    bool runsBack;
  } cases[] = {{1, 2, true}, {1, 5, false}, {-1, 4, true}, {-1, 1, false}};
  for (const auto& c : cases) {
    // It is never inserted, so the clone has to be deleted here.
    const std::unique_ptr<VyrTopRibNuplet> copy(macroTool_->GetTool()->CloneNuplet(rib_->GetNuplet(c.copied)));
    EXPECT_EQ(rib_->IsSigmaConfigVsNuplet(c.direction, copy.get()), c.runsBack) << c.copied;
  }
}

TEST_F(Insertion, IsRefusedWithoutHarm) {
  VyrListPtrVyrTopRibNuplet nothing;
  int position = 2, first = 1, last = 1;
  // The list is empty, so first and last point at nothing. The answer is 0, which is no index, as
  // these begin at 1.
  for (const int direction : {0, 1, -1}) {
    EXPECT_EQ(rib_->InsertAt(position, direction, connexion_, nothing, first, last, false, nullptr), 0);
  }
  ExpectWholeRib();
}

// Two lines that end in one place, as far from their starts, are two.
using ConfusedNuplets = PlaneRibTest;
// Each line is 4 long and ends in (5, 5, 0); own and mirrored differ in where they start, x = 1
// against x = 9. The copy has a curve of its own, so it is the geometry that is compared.
TEST_F(ConfusedNuplets, AreOtherOnesWhenTheyOnlyEndTogether) {
  SetSupports({Keep(MakeSheet(*factory_, VyrMathO, {10, 0, 0}, {0, 10, 0}))});
  VyrTopRib rib;
  rib.SetMacroTool(macroTool_.get());
  const auto make = [&](const VyrMathPoint& from) {
    auto nuplet = CreateNuplet(new LineGeoNuplet({CreateTrack(1, from, {5, 5, 0})}));
    nuplet->GetGeoNuplet()->SetCommonTrackOrientation(1);
    EXPECT_TRUE(static_cast<LineNuplet&>(*nuplet).CreateRawTracks(1, false));
    return nuplet;
  };
  const auto own = make({1, 5, 0}), copy = make({1, 5, 0}), mirrored = make({9, 5, 0});
  EXPECT_TRUE(rib.ContainsConfusedNuplet(own.get(), copy.get()));
  EXPECT_FALSE(rib.ContainsConfusedNuplet(own.get(), mirrored.get()));
}

// From the middle of a face to its border in either direction.
TEST_F(Insertion, BeginsAtAContactOfTheTool) {
  auto* const face = CellAt<VyrFace>(macroTool_->GetSupportDomain(1), {6, 4, 0});
  double length = 0;
  for (const int direction : {1, -1}) {
    macroTool_->GetTool()->Clear();
    EXPECT_TRUE(StartFrom(face, {5, 4, 0}, direction));
    EXPECT_EQ(rib_->GetEffectiveNumberOfNuplets(), 1);
    EXPECT_EQ(rib_->GetEndVertex(-direction, 1), macroTool_->GetTool()->GetInitContact()->GetEndVertex());
    // Which direction leads up in x is left open: the face reaches from 3 to 8, so the two ribs
    // are 2 and 3 long in either order.
    length += GetLength();
  }
  EXPECT_NEAR(length, 5, 1e-6);
}

// The caller knows the face and the vertex in which the rib begins.
TEST_F(Insertion, BeginsAtAKnownContact) {
  auto* face = CellAt<VyrFace>(macroTool_->GetSupportDomain(1), {6, 4, 0});
  VyrSurParam at;
  face->GetSurface()->GetParam({5, 4, 0}, at);
  // The call takes arrays with an entry for each support. There is one support, so the addresses
  // of single variables do.
  const int one = 1, inside = VyrTopRibSupport::kInside, noContact = 0;
  VyrLoopExtension* noExtension = nullptr;
  VyrCell* noCell = nullptr;
  for (const int direction : {1, -1}) {
    VyrTopRibTool* const tool = macroTool_->GetTool();
    tool->Clear();
    *tool->GetContactXParam(0, 1)->GetSurParam() = at;
    tool->SetTopQuality(0, true);
    VyrVertex* start = body_->CreateVertex(factory_->CreatePointOnSurface(face->GetSurface(), at));
    rib_ = std::make_unique<VyrTopRib>();
    rib_->SetMacroTool(macroTool_.get());
    EXPECT_TRUE(rib_->MakeAndAddNupletWithInits(direction, &one, &inside, &one, &face, &noExtension, &noContact, &start,
                                                &noCell, &noCell, nullptr, true));
    EXPECT_EQ(rib_->GetEndVertex(-direction, 1), start);
    Grow(direction);
    const bool goesUp = GetEnd(direction).GetX() > 5;
    EXPECT_NEAR(GetLength(), goesUp ? 15 : 5, 1e-6);
  }
}

// The section passes the border between two joined sheets where these lie 0.1 apart, by no more than that, and comes
// back. Kinds of ribs may take such a piece along.
TEST_F(Insertion, TakesPiecesWithinAGapAlong) {
  class Taking : public VyrTopRib {
    bool TryAddConfusedNuplet() override { return true; }
  };
  for (const double depth : {0.02, 0.03, 0.05, 0.07}) {
    for (const int direction : {1, -1}) {
      SCOPED_TRACE(testing::Message() << depth << " deep, direction " << direction);
      VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0, -4, 0}, {10, 0, 0}, {0, 8, 0})),
                               Keep(MakeSheet(*factory_, {0, 4.1, 0}, {10, 0, 0}, {0, 8, 0}))};
      // The cylinder's lowest point is at y = 4.1 - depth, below the upper sheet's border at 4.1
      // but above the lower one's at 4. With a depth of 0.02 the section is in the gap for about
      // 0.89 to either side of x = 5.
      const double radius = 20;
      VyrSurface* const cutter = factory_->CreateCylinder(
          VyrMathAxis({5, 4.1 - depth + radius, 0}, {0, 1, 0}, {1, 0, 0}), radius, 0, Vyr2PI, -20, 20);
      SetShell(Keep(JoinSheets(sheets, 0.5)), Keep(cutter));
      VyrListPtrVyrCell faces{CellAt<VyrFace>(macroTool_->GetSupportDomain(1), {5, 8, 0})};
      VyrArrayOfNupletsLists solutions;
      VyrRawCollint firsts, lasts;
      rib_ = std::make_unique<Taking>();
      rib_->SetMacroTool(macroTool_.get());
      rib_->FindInitialNuplet({&faces}, {1}, nullptr, 0, solutions, firsts, lasts, 0, VyrTopRib::kCells, nullptr);
      ASSERT_EQ(solutions.GetNbLists(), 1);
      const int start = direction == 1 ? firsts[1] : solutions.GetNbNupletsInList(1);
      rib_->SetList(solutions.GetList(1), start, start, 1);
      // The rib has these nuplets now; the list lets go of them so that they are not held twice.
      solutions.GetList(1).RemoveAll();
      Grow(direction);
      // The arc over x from 0 to 10 has half a chord of 5, so it is 40 * asin(0.25), about 10.107,
      // long, the piece in the gap included.
      EXPECT_NEAR(GetLength(), 2 * radius * std::asin(5 / radius), 1e-3);
    }
  }
}
