// Initial solutions that a rib did not take, until other ribs cover them.
#include "NupletSorting.h"
#include "SmallRib.h"
#include "TestBodies.h"
#include "VyrErrors.h"
#include "VyrMathConstants.h"
#include "VyrPlane.h"
#include "VyrRibMultiInitManager.h"

namespace {

// A torus and a plane across it, which meet in two circles.
class MultipleInits : public SectionRibTest {
protected:
  void SetUp() override {
    // The plane z = 1 cuts the tube of radius 3 at height 1, so the circles have the radii 10 ±
    // √8, about 7.17 and 12.83.
    SetShell(Keep(MakeTorus(*factory_, {}, 10, 3)), Keep(factory_->CreatePlane({0, 0, 1}, {1, 0, 1}, {0, 1, 1})));
    Find(solutions_);
    // The tests address lists 1 and 2 directly. A fatal failure here keeps their bodies from
    // running with fewer.
    ASSERT_EQ(solutions_.GetNbLists(), 2);
  }
  // Every call refills firsts_ and lasts_ as well. A test that searches a second time therefore
  // uses the new positions with the old solutions_ too, which works as long as both searches find
  // the circles in the same order and at the same places.
  void Find(VyrArrayOfNupletsLists& solutions) {
    VyrListPtrVyrCell faces{CellAt<VyrFace>(macroTool_->GetSupportDomain(1), {0, 13, 1})};
    rib_->FindInitialNuplet({&faces}, {1}, nullptr, 0, solutions, firsts_, lasts_, 0, VyrTopRib::kCells, nullptr);
  }
  // Makes a rib out of solution i, counted from 1 as in firsts_ and lasts_, and grows it in
  // direction 1 alone. That is enough, because a circle leads back to its start, and the rib has
  // to report itself closed.
  std::unique_ptr<VyrTopRib> GrowFrom(VyrListPtrVyrTopRibNuplet& solution, int i) {
    auto rib = std::make_unique<VyrTopRib>();
    rib->SetMacroTool(macroTool_.get());
    rib->SetList(solution, firsts_[i], lasts_[i], 1);
    rib->SetDirection(1, false);
    rib->ContinueRibbon(1, VyrTopRibPropagationNormal);
    EXPECT_EQ(rib->IsClosed(), VyrTopRib::kClosed);
    return rib;
  }

  VyrArrayOfNupletsLists solutions_;
  VyrRawCollint firsts_, lasts_;
};

}  // namespace

TEST_F(MultipleInits, GoWhenAnotherRibCoversThem) {
  VyrArrayOfNupletsLists again;
  Find(again);
  const auto owner = GrowFrom(solutions_.GetList(1), 1);
  // The manager gets position lists of its own, so firsts_ and lasts_ stay usable for growing the
  // second rib. The 0 names the solution that the owner has taken, counted from 0, which is list
  // 1.
  VyrRibMultiInitManager manager(owner.get(), nullptr, 0, std::make_unique<VyrRawCollint>(firsts_),
                                 std::make_unique<VyrRawCollint>(lasts_), solutions_);
  VyrRawCollPV managers{&manager};
  // The manager is a local variable here, so the call must not delete it. GoWithoutTheirPositions
  // passes false as the third argument, and there the entry is null afterwards.
  EXPECT_FALSE(CheckAndCleanMultipleInits(managers, false, true, false));
  // The manager counts solutions from 0 and the lists count from 1, so 1 stands for the circle in
  // list 2.
  EXPECT_EQ(manager.GetNextNonRedundantSolution(), 1);
  ASSERT_TRUE(manager.GetListOfInits(1));

  // This rib grows from the second search's nuplets, since the manager still holds those of the
  // first search for the same circle.
  const auto other = GrowFrom(again.GetList(2), 2);
  again.CleanNuplets(2, false);
  manager.AppendNewRib(other.get());
  EXPECT_TRUE(CheckAndCleanMultipleInits(managers, false, true, false));
  EXPECT_EQ(manager.GetOwnerRibbon(), nullptr);
}

TEST_F(MultipleInits, AreLentToARibUntilTheyGo) {
  const auto owner = GrowFrom(solutions_.GetList(1), 1);
  {
    // The inner block limits the life of the manager. When it ends, the nuplets that it lent to
    // the owner must be gone from there, which the last line of the test checks.
    VyrRibMultiInitManager manager(owner.get(), nullptr, 0, std::make_unique<VyrRawCollint>(firsts_),
                                   std::make_unique<VyrRawCollint>(lasts_), solutions_);
    manager.SetLastSolNupletOnRibbon(owner.get(), 0);
    for (const int direction : {1, -1}) EXPECT_EQ(owner->GetNbLastSolNuplets(direction), 2);
    // Taking them from one direction must leave the other untouched: the counts go from 2 and 2 to
    // 0 and 2.
    owner->RemoveLastSolNuplet(-1);
    EXPECT_EQ(owner->GetNbLastSolNuplets(-1), 0);
    EXPECT_EQ(owner->GetNbLastSolNuplets(1), 2);
  }
  EXPECT_EQ(owner->GetNbLastSolNuplets(1), 0);
}

// Each direction has a list of its own of what neither has taken.
TEST_F(MultipleInits, MayStandForBothDirections) {
  const auto owner = GrowFrom(solutions_.GetList(1), 1);
  // The owner has taken circle 1, so just list 2 is left to be handed out.
  solutions_.GetList(1).RemoveAll();
  for (const int direction : {1, -1}) {
    // Checked before either direction has a list, and again when direction 1 alone has one. Both
    // states count as different.
    EXPECT_FALSE(owner->AreLastSolsIdentical());
    VyrArrayOfNupletsLists own(solutions_);
    owner->SetLastSolNuplet(direction, own, true);
  }
  EXPECT_TRUE(owner->AreLastSolsIdentical());
  owner->RemoveLastSolNuplet(1);
  EXPECT_FALSE(owner->AreLastSolsIdentical());
  EXPECT_EQ(owner->GetNbLastSolNuplets(-1), solutions_.GetNbNupletsInList(2));
}

// What no rib covers becomes a rib of its own; a further search then finds nothing new.
TEST_F(MultipleInits, BecomeRibsOneAfterTheOther) {
  VyrArrayOfNupletsLists again;
  Find(again);
  const auto owner = GrowFrom(solutions_.GetList(1), 1);
  // The manager takes position lists by unique_ptr, so each use needs a fresh copy.
  const auto copy = [](const VyrRawCollint& list) { return std::make_unique<VyrRawCollint>(list); };
  VyrRibMultiInitManager manager(owner.get(), nullptr, 0, copy(firsts_), copy(lasts_), solutions_);
  ASSERT_FALSE(manager.CheckAndCleanInits(false, true));
  const int next = manager.GetNextNonRedundantSolution();
  int first = 0, last = 0;
  // Besides the list, the manager returns the positions of its initial nuplets. Its index next,
  // counted from 0, belongs to entry next + 1 of firsts_ and lasts_.
  VyrListPtrVyrTopRibNuplet* const inits = manager.GetListOfInits(next, &first, &last);
  ASSERT_TRUE(inits);
  EXPECT_EQ(first, firsts_[next + 1]);
  EXPECT_EQ(last, lasts_[next + 1]);
  const auto second = GrowFrom(*inits, next + 1);
  // The second rib has these nuplets now, so the manager has to let go of them. After that nothing
  // is left to offer, which -1 tells.
  manager.EmptyInitialList(next);
  EXPECT_EQ(manager.GetNextNonRedundantSolution(), -1);
  manager.AppendNewRib(second.get());
  // With -1 in place of 0, none of the new lists counts as taken by the owner. Both circles are
  // compared with the two ribs, and both turn out to be covered.
  manager.SetNupletsToCheck(-1, copy(firsts_), copy(lasts_), again);
  EXPECT_TRUE(manager.CheckAndCleanInits(false, true));
}

// The first circle is a rib's by then.
TEST_F(MultipleInits, StayWhenAFurtherSearchFails) {
  class FailingRib : public VyrTopRib {
    void FindInitialNupletLow(RibArgType, const VyrRawCollPV&, const VyrRawCollint&, VyrXParam*, int,
                              VyrArrayOfNupletsLists&, VyrRawCollint&, VyrRawCollint&) override {
      throw QuillonInternalError(QuillonFault::BadState);
    }
  } other;
  other.SetMacroTool(macroTool_.get());
  // Keeps the pointers from before the call, so that the clean-up at the end does not depend on
  // what the failed search leaves in solutions_.
  const VyrArrayOfNupletsLists found(solutions_);
  const auto owner = GrowFrom(solutions_.GetList(1), 1);
  VyrListPtrVyrCell faces{CellAt<VyrFace>(macroTool_->GetSupportDomain(1), {0, 13, 1})};
  EXPECT_THROW(
      other.FindInitialNuplet({&faces}, {1}, nullptr, 0, solutions_, firsts_, lasts_, 0, VyrTopRib::kCells, nullptr),
      QuillonInternalError);
  // The owner still uses the nuplets of circle 1, so the failing search must not have deleted
  // them.
  EXPECT_EQ(owner->GetNuplet(1)->GetDimension(), 1);
  for (const VyrTopRibNuplet* const nuplet : found.GetList(2)) delete nuplet;
}

// None was used, and nobody has noted where the initial nuplets stand.
TEST_F(MultipleInits, GoWithoutTheirPositions) {
  const auto owner = GrowFrom(solutions_.GetList(1), 1);
  VyrArrayOfNupletsLists again;
  again.AppendSize(1);
  again.AddNextList();
  // A clone of the owner's own nuplet lies on the owner by construction, so the check has to find
  // it covered even without positions.
  again.GetList(1).Append(macroTool_->GetTool()->CloneNuplet(owner->GetNuplet(1)));
  VyrRawCollPV managers{new VyrRibMultiInitManager(owner.get(), nullptr, -1, nullptr, nullptr, again)};
  EXPECT_TRUE(CheckAndCleanMultipleInits(managers, false, false, false));
  EXPECT_EQ(managers[1], nullptr);
  // No rib or manager was given circle 2 in this test, so its nuplets are deleted here.
  for (const VyrTopRibNuplet* const nuplet : solutions_.GetList(2)) delete nuplet;
}
