// Nuplets that are put into a rib, and those that it holds already.
#include "SmallRib.h"
#include "TestBodies.h"
#include "VyrCartesianPoint.h"
#include "VyrPlane.h"
#include "VyrPointOnSurface.h"
#include "VyrTopRibNupletConnexion.h"
#include "VyrXParam.h"

namespace {

constexpr int kInsideRib = 2;

class Insertion : public SectionRibTest {
protected:
  // A rib over five faces, from x = 0 to 20 or back.
  void SetUp() override {
    SetShell(Keep(MakeStrip(*factory_, {{0, 0, 0}, {3, 0, 0}, {8, 0, 0}, {12, 0, 0}, {14, 0, 0}, {20, 0, 0}})),
             Keep(factory_->CreatePlane({0, 4, 0}, {1, 4, 0}, {0, 4, 1})));
    StartAt({10, 4, 0});
    Grow(1), Grow(-1);
    rib_->RemoveUnusedNuplets(0, false, true);
  }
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
    rib_->ExtractFrom(index, direction, first, last, taken);
    ASSERT_EQ(taken.Size(), 2);
    for (VyrTopRibNuplet* const nuplet : taken) EXPECT_FALSE(Holds(nuplet));

    // The nearest one comes first.
    first = direction == 1 ? 1 : 2, last = 3 - first;
    VyrTopRibNuplet* const nearest = taken[first];
    const int inserted = rib_->InsertAt(index, direction, connexion_, taken, first, last, false, nullptr);
    EXPECT_EQ(rib_->GetNuplet(inserted), nearest);
    EXPECT_EQ(taken.RemoveNulls(), 2);
    rib_->SetEndOfRib(direction == 1 ? 5 : 1, direction);
    ExpectWholeRib();
  }
}

TEST_F(Insertion, FillsAHole) {
  VyrTopRibNuplet* const copy = macroTool_->GetTool()->CloneNuplet(rib_->GetNuplet(2));
  EXPECT_TRUE(Holds(copy));
  rib_->RemoveNuplet(2, true);
  VyrListPtrVyrTopRibNuplet list{copy};
  int position = 1, first = 1, last = 1;
  EXPECT_EQ(rib_->InsertAt(position, kInsideRib, connexion_, list, first, last, false, nullptr), 2);
  ExpectWholeRib();
}

TEST_F(Insertion, IsRefusedWithoutHarm) {
  VyrListPtrVyrTopRibNuplet nothing;
  int position = 2, first = 1, last = 1;
  for (const int direction : {0, 1, -1}) {
    EXPECT_EQ(rib_->InsertAt(position, direction, connexion_, nothing, first, last, false, nullptr), 0);
  }
  ExpectWholeRib();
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
    length += GetLength();
  }
  EXPECT_NEAR(length, 5, 1e-6);
}
