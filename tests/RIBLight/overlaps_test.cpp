// Ribs that have grown over themselves.
#include "SmallRib.h"
#include "TestBodies.h"
#include "VyrCylinder.h"
#include "VyrMathConstants.h"
#include "VyrPlane.h"
#include "VyrSphere.h"

namespace {

// Nuplets are put in by hand instead of letting the rib grow, which is how it can pass its own
// beginning and overlap itself. One full round of the box measures 10 + 8 + 10 + 8 = 36.
class Overlaps : public SectionRibTest {
protected:
  // Round a box, not closed; the places tell the faces in their order.
  void GoRound(const std::vector<VyrMathPoint>& places) {
    SetShell(Keep(MakeBox(*factory_, {0, 0, 0}, 10, 8, 6)),
             Keep(factory_->CreatePlane({0, 0, 2}, {1, 0, 2}, {0, 1, 2})));
    macroTool_->SetSuppPropagType(1, 1);
    StartAt(places.front());
    // Each further face is solved alone. It must give exactly one solution, whose first nuplet has
    // to continue the present end of the rib; that check also yields the connexion which the
    // insertion needs.
    for (std::size_t i = 1; i < places.size(); ++i) {
      VyrListPtrVyrCell faces{CellAt<VyrFace>(macroTool_->GetSupportDomain(1), places[i])};
      VyrArrayOfNupletsLists solutions;
      VyrRawCollint firsts, lasts;
      rib_->FindInitialNuplet({&faces}, {1}, nullptr, 0, solutions, firsts, lasts, 0, VyrTopRib::kCells, nullptr);
      ASSERT_EQ(solutions.GetNbLists(), 1);
      VyrTopRibNupletConnexion* connexion = nullptr;
      int end = rib_->GetEndOfRib(), first = firsts[1], last = lasts[1];
      ASSERT_TRUE(rib_->CheckContinuity(rib_->GetNuplet(end), 1, solutions.GetList(1)[first], -1, connexion, nullptr,
                                        false, nullptr));
      rib_->InsertAt(end, 1, connexion, solutions.GetList(1), first, last, false, nullptr);
    }
    ASSERT_EQ(rib_->GetEffectiveNumberOfNuplets(), static_cast<int>(places.size()));
  }
};

const VyrMathPoint kFront{5, 0, 3}, kRight{10, 4, 3}, kBack{5, 8, 3}, kLeft{0, 4, 3};

}  // namespace

TEST_F(Overlaps, AreCutOffWhereTheRibBegan) {
  for (const int direction : {1, -1}) {
    SCOPED_TRACE(direction);
    GoRound({kFront, kRight, kBack, kLeft, kFront});
    // The front wall is covered twice, so 36 + 10. The cut below takes the surplus 10 away again.
    EXPECT_NEAR(GetLength(), 46, 1e-6);
    // Bounds are a pair of nuplet indices for each direction; here they admit just the last nuplet
    // at that end.
    const int end = rib_->GetEndNupletIndex(direction);
    int bounds[] = {end, end};
    EXPECT_TRUE(rib_->RemoveSelfIntersecting(1, &direction, bounds, false));
    EXPECT_EQ(rib_->GetEffectiveNumberOfNuplets(), 4);
    EXPECT_NEAR(GetLength(), 36, 1e-6);
    EXPECT_LT(GetEnd(1).DistanceTo(GetEnd(-1)), 1e-6);
    EXPECT_FALSE(rib_->RemoveSelfIntersecting(1, &direction, bounds, false)) << "nothing is left to cut";
    rib_.reset();
  }
}

TEST_F(Overlaps, OfTwoFrontsCloseTheRib) {
  // The back wall stands at both ends, and both may be shortened, so they meet in its middle at x
  // = 5.
  GoRound({kBack, kLeft, kFront, kRight, kBack});
  const int directions[] = {1, -1};
  int bounds[] = {rib_->GetEndOfRib(), rib_->GetEndOfRib(), rib_->GetStartOfRib(), rib_->GetStartOfRib()};
  EXPECT_TRUE(rib_->RemoveSelfIntersecting(2, directions, bounds, false));
  EXPECT_EQ(rib_->GetType(), VyrTopRib::kClosed);
  // The ends must share one vertex, not merely have two at the same place.
  EXPECT_EQ(rib_->GetEndVertex(1, 1), rib_->GetEndVertex(-1, 1));
  EXPECT_LT(GetEnd(1).DistanceTo({5, 8, 2}), 1e-6);
}

// Starts in the middle of a face, also where its closed section closes and at the poles of the cutter.
TEST_F(Overlaps, EndWhereTheRibStarted) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  // The cylinder has its seam at (1, 9, 10), and the sphere has its poles at (1, 9, 10) and (1, 1,
  // 10). The third start is an ordinary point of both.
  const VyrMathAxis upright({1, 5, 0}, {0, 1, 0}, {-1, 0, 0}), lying({1, 5, 10}, {0, 0, 1}, {1, 0, 0}, {0, 1, 0});
  // Arc of radius 4 on the roof. Its centre is 1 away from the wall x = 0, so it spans 2 * (pi -
  // acos(1 / 4)).
  const double onTop = 8 * (VyrPI - std::acos(0.25));
  // The cylinder adds two lines of 10 on the wall and a second arc on the floor. The sphere is
  // centred on the roof and adds half a circle of radius sqrt(16 - 1).
  const struct {
    VyrSurface* cutter;
    double length;
  } cases[] = {{factory_->CreateCylinder(upright, 4, 0, Vyr2PI, -20, 20), 20 + 2 * onTop},
               {factory_->CreateSphere(lying, 4), std::sqrt(15) * VyrPI + onTop}};
  for (const auto& c : cases) {
    Keep(c.cutter);
    for (const VyrMathPoint& start : {VyrMathPoint(1, 9, 10), VyrMathPoint(1, 1, 10), VyrMathPoint(5, 5, 10)}) {
      for (const int direction : {1, -1}) {
        SCOPED_TRACE(testing::Message() << c.length << ", " << start.GetX() << ' ' << start.GetY() << ", "
                                        << direction);
        SetShell(box, c.cutter);
        macroTool_->SetSuppPropagType(1, 1);
        ASSERT_TRUE(StartFrom(CellAt<VyrFace>(box, {5, 5, 10}), start, direction));
        macroTool_->GetTool()->Clear();
        rib_->SetDirection(direction, false);
        for (bool isCut = false; !isCut && rib_->GetType() != VyrTopRib::kClosed;) {
          const VyrTopRibNuplet* const last = rib_->GetEndNuplet(direction);
          if (!rib_->StepOver(direction, 1)) break;
          // The old end is looked up again after the step, so that the bounds cover exactly the
          // nuplets which the step has added.
          int bounds[] = {rib_->GetNupletIndex(last) + direction, rib_->GetEndNupletIndex(direction)};
          isCut = rib_->RemoveSelfIntersecting(1, &direction, bounds, false);
        }
        EXPECT_TRUE(rib_->SplitTracksForExport(nullptr));
        EXPECT_NEAR(GetLength(), c.length, 1e-6);
        EXPECT_LT(GetEnd(1).DistanceTo(GetEnd(-1)), 1e-6);
        // Both ends only touch by now.
        const int ways[] = {1, -1}, end = rib_->GetEndOfRib(), begin = rib_->GetStartOfRib();
        int bounds[] = {end, end, begin, begin};
        EXPECT_TRUE(rib_->RemoveSelfIntersecting(2, ways, bounds, false));
        EXPECT_EQ(rib_->GetType(), VyrTopRib::kClosed);
        rib_.reset();
      }
    }
  }
}
