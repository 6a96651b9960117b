// What a rib crosses on its way, and at which borders it ends.
#include "SmallRib.h"
#include "TestBodies.h"
#include "VyrPlane.h"

namespace {

class RibBorders : public SectionRibTest {
protected:
  // A floor of two faces and a wall; the section runs along x.
  void SetUp() override {
    // The plane y = 4 cuts all three faces, so the full section measures 5 + 5 on the floor and 6
    // up the wall.
    SetShell(Keep(MakeStrip(*factory_, {{0, 0, 0}, {5, 0, 0}, {10, 0, 0}, {10, 0, 6}})),
             Keep(factory_->CreatePlane({0, 4, 0}, {1, 4, 0}, {0, 4, 1})));
  }
  VyrEdge* GetEdge(const VyrMathPoint& place) const { return CellAt<VyrEdge>(macroTool_->GetSupportDomain(1), place); }
  void GrowBothWays() {
    StartAt({7, 4, 0});
    EXPECT_TRUE(Grow(1));
    EXPECT_TRUE(Grow(-1));
    rib_->RemoveUnusedNuplets(0, false, true);
  }
  // Where the rib ends at a place on x.
  int GetDirectionTo(double x) { return std::abs(GetEnd(1).GetX() - x) < 0.01 ? 1 : -1; }
};

}  // namespace

TEST_F(RibBorders, AreFreeWhereTheShellEnds) {
  // With this set before growing, the rib passes the corner at x = 10 and reaches 16. The test
  // below leaves it out and stops at 10.
  macroTool_->SetSuppPropagType(1, 1);
  GrowBothWays();
  EXPECT_EQ(rib_->GetEffectiveNumberOfNuplets(), 3);
  EXPECT_NEAR(GetLength(), 16, 1e-6);
  for (const int direction : {1, -1}) {
    EXPECT_TRUE(rib_->IsOnFreeBrdr(direction));
    EXPECT_FALSE(rib_->IsOnSharpBrdr(direction));
  }
  VyrEdge *const smooth = GetEdge({5, 4, 0}), *const sharp = GetEdge({10, 4, 0});
  EXPECT_TRUE(rib_->IsCrossingEdge(1, smooth));
  EXPECT_TRUE(rib_->IsCrossingEdge(1, sharp));
  // The rib ends on this edge without going over it, so it does not count as crossed.
  EXPECT_FALSE(rib_->IsCrossingEdge(1, GetEdge({0, 4, 0})));

  VyrListPtrVyrEdge crossed;
  rib_->GetCrossedSharpEdges(1, crossed);
  EXPECT_EQ(crossed, VyrListPtrVyrEdge{sharp});
  VyrListPtrVyrGeometry excluded;
  // The list is empty in the first pass. The second finds the only crossed sharp edge in it, and
  // nothing is left to report.
  for (const bool expected : {true, false}) {
    EXPECT_EQ(rib_->IsCrossingSharpEdge(1, &excluded), expected);
    EXPECT_EQ(rib_->IsCrossingSharpEdgeOnSupport(1, &excluded), expected);
    excluded.Append(sharp);
  }
}

TEST_F(RibBorders, AreSharpWhereARibStopsAtACorner) {
  StartAt({7, 4, 0});
  Grow(1), Grow(-1);
  EXPECT_NEAR(GetLength(), 10, 1e-6);
  const int corner = GetDirectionTo(10);
  EXPECT_TRUE(rib_->IsOnSharpBrdr(corner));
  EXPECT_FALSE(rib_->IsOnFreeBrdr(corner));
  EXPECT_TRUE(rib_->IsOnFreeBrdr(-corner));
  // Ending on the sharp edge at x = 10 is not crossing it.
  EXPECT_FALSE(rib_->IsCrossingSharpEdge(1, nullptr));
}
