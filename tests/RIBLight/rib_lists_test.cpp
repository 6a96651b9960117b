// What a rib does with its list of nuplets, and where its parts begin and end.
#include "SmallRib.h"
#include "VyrErrors.h"
#include "VyrPlane.h"
#include "VyrTopRibNupletConnexion.h"

namespace {

// The section of a strip of five faces, each 10 long.
class RibLists : public SectionRibTest {
protected:
  void SetUp() override {
    SetShell(Keep(MakeStrip(*factory_, {{0, 0, 0}, {10, 0, 0}, {20, 0, 0}, {30, 0, 0}, {40, 0, 0}, {50, 0, 0}})),
             Keep(factory_->CreatePlane({0, 4, 0}, {1, 4, 0}, {0, 4, 1})));
    StartAt({5, 4, 0});
    Grow(1), Grow(-1);
    rib_->RemoveUnusedNuplets(0, true, true);  // those off the strip
    // With the pieces off the strip gone, indices 1 to 5 are the five faces in order, and no
    // extras stand at either end. The numbers in the tests rest on this.
    ASSERT_EQ(rib_->GetSize(), 5);
  }
  // Tells nuplets apart by where they lie, halfway between their end vertices on support 1. This
  // also works for copies, whose addresses differ.
  double GetMiddle(VyrTopRib& rib, int i) {
    const VyrTopRibNuplet& nuplet = *rib.GetNuplet(i);
    return (nuplet.GetEndVertex(-1, 1)->GetMathPoint().GetX() + nuplet.GetEndVertex(1, 1)->GetMathPoint().GetX()) / 2;
  }
  // An empty rib that shares the macro tool of the fixture.
  std::unique_ptr<VyrTopRib> CreateRib() {
    auto rib = std::make_unique<VyrTopRib>();
    rib->SetMacroTool(macroTool_.get());
    return rib;
  }
};

}  // namespace

TEST_F(RibLists, AreFilledInEitherOrder) {
  const double firstX = GetMiddle(*rib_, 1);
  bool isReversed = false;
  // With orientation -1 the list is turned round and start and end are mirrored: of five nuplets,
  // 1 to 3 become 6 - 3 = 3 to 6 - 1 = 5. The range 2 to 4 is symmetric and stays.
  const struct {
    int start, end, orientation, newStart, newEnd;
  } cases[] = {{2, 4, -1, 2, 4}, {1, 3, -1, 3, 5}, {1, 3, 1, 1, 3}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.start << " to " << c.end << ", orientation " << c.orientation);
    VyrListPtrVyrTopRibNuplet nuplets;
    rib_->ExtractNuplets(nuplets);
    EXPECT_EQ(rib_->GetSize(), 0);
    // The rib gives its nuplets back in its own order. After a round with orientation -1 they must
    // be turned again, or the next round would not start from the original order.
    if (isReversed) nuplets.Reverse();
    isReversed = c.orientation == -1;
    rib_->SetList(nuplets, c.start, c.end, c.orientation);
    EXPECT_EQ(rib_->GetStartOfRib(), c.newStart);
    EXPECT_EQ(rib_->GetEndOfRib(), c.newEnd);
    // The nuplet that was first at the outset is last after a turn.
    EXPECT_NEAR(GetMiddle(*rib_, c.orientation == 1 ? 1 : 5), firstX, 1e-6);
    // A second SetList right after the first throws. The next round empties the rib through
    // ExtractNuplets before it fills it again.
    EXPECT_THROW(rib_->SetList(nuplets, 1, 1, 1), QuillonInternalError);
  }
}

// Copies have tracks of their own, and lose nothing when the source goes.
TEST_F(RibLists, AreCopiedWholeOrInPart) {
  // Nuplets 2 and 3 count as exported. Of these the part from 3 to 5 holds just the third, which
  // is number 1 there, so both ends of its exported range are 1.
  rib_->UpdateExportedPart(1, 2, 3, false);
  const auto part = CreateRib(), whole = CreateRib();
  part->DuplicateContents(rib_.get(), 3, 5);
  whole->DuplicateContents(rib_.get());
  EXPECT_EQ(part->GetSize(), 3);
  EXPECT_EQ(part->GetEndOfRib(), 3);
  EXPECT_EQ(part->LastExported(-1), 1);
  EXPECT_EQ(part->LastExported(1), 1);
  EXPECT_EQ(whole->GetEndOfRib(), rib_->GetEndOfRib());
  EXPECT_EQ(whole->HasToPropag(-1), rib_->HasToPropag(-1));
  // The fourth nuplet of the source is the second of the part and still the fourth of the whole
  // copy.
  const double x = GetMiddle(*rib_, 4);
  rib_->RemoveAllNuplets();
  EXPECT_NEAR(GetMiddle(*part, 2), x, 1e-6);
  EXPECT_NEAR(GetMiddle(*whole, 4), x, 1e-6);
}

TEST_F(RibLists, PassToTheEndOfAnotherRib) {
  const auto head = CreateRib(), tail = CreateRib();
  head->DuplicateContents(rib_.get(), 1, 2);
  tail->DuplicateContents(rib_.get(), 3, 5);
  // Switches direction -1 off in the tail alone. After the transfer the joined rib begins where
  // the head began, so the head's own setting for that side must survive.
  tail->SetDirection(-1, false);
  // Side 0 names no end of the head, and the call fails without moving anything.
  EXPECT_FALSE(tail->TransferNupletsTo(0, head.get()));
  EXPECT_TRUE(tail->TransferNupletsTo(1, head.get()));
  EXPECT_EQ(tail->GetSize(), 0);
  EXPECT_EQ(head->GetStartOfRib(), 1);
  EXPECT_EQ(head->GetEndOfRib(), 5);
  EXPECT_TRUE(head->HasToPropag(-1));
  // The count of faults is shared by all ribs, so the test compares it before and after the check
  // instead of expecting zero.
  const int faults = VyrTopRib::GetNbCheckKO();
  head->Check();
  EXPECT_EQ(VyrTopRib::GetNbCheckKO(), faults);
  for (int i = 1; i <= 5; ++i) EXPECT_NEAR(GetMiddle(*head, i), GetMiddle(*rib_, i), 1e-6);
}

TEST_F(RibLists, AreCutAtAnyNuplet) {
  const double x = GetMiddle(*rib_, 3);
  int index = 3;
  // The nuplet at the index stays and those before it go. The index is passed by reference and
  // follows its nuplet from 3 to 1.
  rib_->RemoveFrom(index, -1, true);
  EXPECT_EQ(index, 1);
  EXPECT_NEAR(GetMiddle(*rib_, 1), x, 1e-6);
  EXPECT_EQ(rib_->GetEndOfRib(), 3);
  EXPECT_EQ(rib_->ExtrapolWithExtraNuplets(-1, false), 2);  // they had stayed as extras
  EXPECT_EQ(rib_->GetSize(), 5);
  EXPECT_EQ(rib_->GetStartOfRib(), 2);  // the nearest one belongs to the rib proper again
  EXPECT_NEAR(GetMiddle(*rib_, 3), x, 1e-6);

  VyrListPtrVyrTopRibNuplet extracted;
  int first = 0, last = 0;
  index = 2;
  // The cut behind nuplet 2 would take junction 4 along. While that holds data the call throws,
  // and the size shows that it does so before it takes anything out.
  rib_->SetConnexionData(4, 1, {}, {}, 1, false);
  EXPECT_THROW(rib_->ExtractFrom(index, 1, first, last, extracted), QuillonInternalError) << "a junction holds data";
  EXPECT_EQ(rib_->GetSize(), 5);
  // Support 0 with mode 0 clears the junction.
  rib_->SetConnexionData(4, 0, {}, {}, 0, false);
  rib_->ExtractFrom(index, 1, first, last, extracted);
  EXPECT_EQ(rib_->GetEndOfRib(), 2);
  // The range is counted in the extracted list: nuplets 3 to 5 of the rib are 1 to 3 there.
  EXPECT_EQ(first, 1);
  EXPECT_EQ(last, 3);
  ASSERT_EQ(extracted.Size(), 3);
  // Extracted nuplets belong to the caller.
  for (const VyrTopRibNuplet* const nuplet : extracted) delete nuplet;
}

// The exported part is known by its nuplets and only grows.
TEST_F(RibLists, RememberWhatWasExported) {
  int from = 0, to = 0;
  // Nothing is exported yet, so the range reaches up to the last nuplet.
  EXPECT_TRUE(rib_->PartToExport(-1, from, to));
  EXPECT_EQ(to, 5);
  rib_->UpdateExportedPart(-1, 2, 4, false);
  // A range that ends at 3 does not shrink the known one of 2 to 4.
  rib_->UpdateExportedPart(1, 0, 3, false);
  EXPECT_EQ(rib_->LastExported(1), 4);
  EXPECT_TRUE(rib_->PartToExport(1, from, to));
  EXPECT_EQ(from, 5);
  EXPECT_TRUE(rib_->RemoveNuplet(1, false));
  // With the first nuplet gone, the exported range moves from 2 to 4 down to 1 to 3. It now begins
  // at the first nuplet, so nothing is left to export on side -1.
  EXPECT_EQ(rib_->LastExported(-1), 1);
  EXPECT_EQ(rib_->LastExported(1), 3);
  EXPECT_FALSE(rib_->PartToExport(-1, from, to));
}

TEST_F(RibLists, DivideANupletAtAPlace) {
  VyrTopRibNuplet& nuplet = *rib_->GetNuplet(5);
  VyrCrvParam start, end;
  ASSERT_TRUE(nuplet.GetEndParam(-1, 1, start) && nuplet.GetEndParam(1, 1, end));
  int before = 0, after = 0;
  // A place at the very start divides nothing: there is no nuplet before it, and the whole of
  // nuplet 5 lies after it.
  EXPECT_FALSE(rib_->Split(5, start, 1, before, after, true, nullptr, false));
  EXPECT_EQ(before, 0);
  EXPECT_EQ(after, 5);
  VyrCrvParam middle = start;
  // Three tenths of the way along a track of 10, so the first piece is 3 long and the total of 50
  // must not change.
  middle.SetParam(0.3, start, end);
  EXPECT_TRUE(rib_->Split(5, middle, 1, before, after, true, nullptr, false));
  EXPECT_EQ(after, 6);
  EXPECT_EQ(rib_->GetEndOfRib(), 6);
  EXPECT_NEAR(static_cast<VyrEdge*>(rib_->GetNuplet(5)->GetTrack(1))->GetLength(), 3, 1e-6);
  EXPECT_NEAR(GetLength(), 50, 1e-6);
  const int faults = VyrTopRib::GetNbCheckKO();
  rib_->Check();
  EXPECT_EQ(VyrTopRib::GetNbCheckKO(), faults);
}

TEST_F(RibLists, KeepDataOfTheirJunctions) {
  const VyrCrvParam a(1, nullptr), b(2, nullptr);
  // Refused are indices outside the five nuplets, support 0 together with a mode other than 0,
  // support 2 and a negative mode. Support 0 with mode 0 is accepted, as it clears the junction.
  const struct {
    int index, support, mode;
    bool healing, accepted;
  } cases[] = {{0, 1, 3, false, false},  {9, 1, 3, false, false}, {2, 0, 3, false, false}, {2, 2, 3, false, false},
               {2, 1, -1, false, false}, {2, 1, 3, false, true},  {2, 0, 0, false, true}};
  for (const auto& c : cases) {
    EXPECT_EQ(rib_->SetConnexionData(c.index, c.support, a, b, c.mode, c.healing), c.accepted)
        << c.index << ", support " << c.support << ", mode " << c.mode;
  }
}
