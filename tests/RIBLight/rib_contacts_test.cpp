// Where ribs cross: contacts in order along a rib, and couples of them.
#include "SmallRib.h"
#include "TestBodies.h"
#include "VyrErrors.h"
#include "VyrPCircle.h"
#include "VyrPlane.h"
#include "VyrRibContactCouple.h"
#include "VyrTopologicalOperator.h"

namespace {
// A rib that runs along x over three faces, each 10 long. What was cut off stands before and behind its nuplets.
class RibContacts : public SectionRibTest {
protected:
  // The plane y = 4 cuts the strip lengthwise. The rib starts on the middle face and grows both
  // ways, so that its proper part spans all three faces and is 30 long.
  void SetUp() override {
    SetShell(Keep(MakeStrip(*factory_, {{0, 0, 0}, {10, 0, 0}, {20, 0, 0}, {30, 0, 0}})),
             Keep(factory_->CreatePlane(VyrMathPoint(0, 4, 0), {1, 4, 0}, {0, 4, 1})));
    StartAt({15, 4, 0});
    Grow(1), Grow(-1);
  }
  // The rib is released first, so that the macro tool outlives it.
  void TearDown() override { rib_.reset(), macroTool_.reset(); }
  // Turns a place within the rib proper, counted from 1, into an index in the whole list. With the
  // start at 2, nuplet 3 gives 2 - 1 + 3 = 4.
  int GetIndex(int nuplet) const { return rib_->GetStartOfRib() - 1 + nuplet; }
  // Side -1 gives the vertex at the start of the nuplet, side 1 the one at its end, both on
  // support 1.
  VyrRibContact ContactAt(int nuplet, int side) {
    const int index = GetIndex(nuplet);
    return {rib_.get(), index, VyrSupContact(rib_->GetNuplet(index)->GetEndVertex(side, 1)), 1};
  }
};
}  // namespace

TEST_F(RibContacts, StandInOrderAlongTheirRib) {
  ASSERT_EQ(rib_->GetEffectiveNumberOfNuplets(), 3);
  const VyrRibContact first = ContactAt(1, -1), inner = ContactAt(2, -1), innerEnd = ContactAt(2, 1),
                      last = ContactAt(3, 1);
  // The order is 1 when b lies further along the rib than a, -1 when it lies behind, and 0 when
  // both are at one place.
  const struct {
    const VyrRibContact &a, &b;
    int order;
  } cases[] = {{first, last, 1}, {last, inner, -1}, {inner, innerEnd, 1}, {innerEnd, inner, -1}, {inner, inner, 0}};
  for (const auto& it : cases) {
    EXPECT_EQ(it.a.CompareWithContact(&it.b, 1, 0.001), it.order);
    // Looking against the rib swaps before and behind.
    EXPECT_EQ(it.a.CompareWithContact(&it.b, -1, 0.001), -it.order);
    // A tolerance of 40 exceeds the whole length of 30, so even first and last count as one place.
    EXPECT_EQ(it.a.CompareWithContact(&it.b, 1, 40), 0);
  }
  // Direction 0 names no way along the rib and is refused.
  EXPECT_THROW(first.CompareWithContact(&last, 0, 0.001), QuillonInternalError);
}

TEST_F(RibContacts, MakeCouples) {
  VyrTopRib other;
  // The start and the end of the second nuplet, 10 apart. The couples below share them and differ
  // in ribs and indices.
  const VyrSupContact contacts[2] = {VyrSupContact(ContactAt(2, -1).GetVertex()),
                                     VyrSupContact(ContactAt(2, 1).GetVertex())};
  const int i1 = GetIndex(1), i2 = GetIndex(2), i3 = GetIndex(3);
  const VyrRibContactCouple couple(rib_.get(), &other, contacts, i2, 1), turned(&other, rib_.get(), contacts, 1, i2),
      own(rib_.get(), rib_.get(), contacts, i2, i3);
  // The order of the two ribs does not matter, but a couple of one rib with itself differs from
  // one of two ribs.
  EXPECT_TRUE(couple.HasSameRibs(&turned));
  EXPECT_FALSE(couple.HasSameRibs(&own));
  EXPECT_EQ(couple.DistanceTo(&own), 0);
  EXPECT_TRUE(own.IsUsingVertex(contacts[1].GetEndVertex()));
  // A contact at the start of the second nuplet is also one at the end of the first.
  const VyrRibContactCouple same(rib_.get(), rib_.get(), contacts, i3, i2),
      before(rib_.get(), rib_.get(), contacts, i1, i3);
  EXPECT_TRUE(own.HasSameNuplets(&same));
  EXPECT_TRUE(own.HasSameNuplets(&before));

  VyrListPtrVyrSupContact exits;
  VyrListPtrVyrTopRib ribs1, ribs2;
  VyrRawCollint indices1, indices2;
  // The returned number fits the place where a couple went in: own at 1, couple at 1 ahead of it,
  // own again at 2. Equal couples are not merged, hence three exit contacts.
  EXPECT_EQ(own.FillInContactArrays(exits, ribs1, ribs2, indices1, indices2, macroTool_.get()), 1);
  EXPECT_EQ(couple.FillInContactArrays(exits, ribs1, ribs2, indices1, indices2, macroTool_.get()), 1);
  EXPECT_EQ(own.FillInContactArrays(exits, ribs1, ribs2, indices1, indices2, macroTool_.get()), 2);
  EXPECT_EQ(indices2, (VyrRawCollint{1, i3, i3}));
  EXPECT_EQ(macroTool_->GetNbExitContact(), 3);
  EXPECT_EQ(exits[2][1].GetEndVertex(), contacts[1].GetEndVertex());
}

TEST_F(RibContacts, KnowEqualCircles) {
  VyrPlane* const plane = Keep(factory_->CreatePlane(VyrMathPlane()));
  // The arcs have other limits than the circle, 0 to 5 or 1 to 6 against 0 to 6, so what counts is
  // the circle they lie on. A radius off by 0.0004 is within tolerance, one off by 2 is not.
  const struct {
    double radius, start;
    bool isSame;
  } cases[] = {{10, 0, true}, {10.0004, 0, true}, {10, 1, true}, {12, 0, false}};
  VyrCurve* const circle = Keep(factory_->CreatePCircle(plane, {0, 0, plane}, 10, 0, 6));
  for (const auto& it : cases) {
    VyrCurve* const other = Keep(factory_->CreatePCircle(plane, {0, 0, plane}, it.radius, it.start, it.start + 5));
    EXPECT_EQ(VyrRibContactCouple::CheckIfConfused(factory_, level_, circle, other), it.isSame) << it.radius;
  }
}
