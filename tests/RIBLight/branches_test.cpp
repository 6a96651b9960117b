// Ribs on a section that crosses itself, where several solutions may go on.
#include "PatchBody.h"
#include "SmallRib.h"
#include "TestBodies.h"
#include "VyrMathConstants.h"
#include "VyrPlane.h"
#include "VyrPointOnSurface.h"
#include "VyrTorus.h"
#include "VyrXParam.h"

namespace {

// The plane z = 0 touches a torus from within: a figure of eight with its crossing in the origin. The rib begins on a
// face that holds half of the left loop, from its far end to the crossing.
class Branches : public SectionRibTest {
protected:
  static constexpr double kHalfLoop = 13.2572672, kShortPiece = 5.6807023;  // the latter from the crossing to x = 5
  static constexpr double kY = 2.6545254;                                   // of the section at x = 5

  void SetFaces(const std::vector<std::vector<VyrSurParam>>& others) {
    PatchBody parts(*factory_);
    VyrPlane* const plane = factory_->CreatePlane({0, 0, 0}, {1, 0, 0}, {0, 1, 0});
    parts.AddFace(plane, {parts.MakePolygon(plane, {{-15, -8}, {0, -8}, {0, 0}, {-15, 0}})});
    for (const auto& corners : others) parts.AddFace(plane, {parts.MakePolygon(plane, corners)});
    SetShell(Keep(parts.MakeShell()),
             Keep(factory_->CreateTorus(VyrMathAxis::FromNormal({0, 0, -7}, {0, 1, 0}), 10, 3, 0, Vyr2PI, 0, Vyr2PI)));
    StartAt({-5, -kY, 0});
    ASSERT_NEAR(GetLength(), kHalfLoop, 1e-6);
  }
  void SetExit(VyrFace* face, const VyrMathPoint& place) {
    VyrTopRibTool* const tool = macroTool_->GetTool();
    VyrSurParam at;
    face->GetSurface()->GetParam(place, at);
    auto contacts = std::make_unique<VyrSupContact[]>(1);
    contacts[0] = VyrSupContact(body_->CreateVertex(factory_->CreatePointOnSurface(face->GetSurface(), at)), face);
    const int exit = tool->SetExitContact(std::move(contacts), true);
    *tool->GetContactXParam(exit, 1)->GetSurParam() = at;
    tool->SetTopQuality(exit, true);
  }
};

}  // namespace

TEST_F(Branches, AreChosenByTheirExit) {
  const struct {
    const char* exit;
    VyrMathPoint place;
    double length;
  } cases[] = {{"none, so neither is taken", VyrMathO, 0},
               {"straight below", {5, -kY, 0}, kShortPiece},
               {"round the other loop", {5, kY, 0}, 2 * kHalfLoop - kShortPiece},
               {"back on the own loop", {-5, kY, 0}, kShortPiece}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.exit);
    SetFaces({{{0, 0}, {0, -8}, {15, -8}, {15, 8}, {-15, 8}, {-15, 0}}});
    if (c.length > 0) SetExit(CellAt<VyrFace>(macroTool_->GetSupportDomain(1), {5, 4, 0}), c.place);
    EXPECT_EQ(Grow(1), c.length > 0);
    EXPECT_NEAR(GetLength(), kHalfLoop + c.length, 1e-6);
    EXPECT_LT(GetEnd(1).DistanceTo(c.place), 1e-6);
    rib_.reset();
  }
}

// Two solutions begin in the crossing, each way.
TEST_F(Branches, AreChosenByTheirExitFromTheStart) {
  const struct {
    VyrMathPoint exit;
    int direction;
    double length;
  } cases[] = {{{5, -kY, 0}, 1, kShortPiece},
               {{5, kY, 0}, 1, 2 * kHalfLoop - kShortPiece},
               {{-5, kY, 0}, 1, kShortPiece},
               {{5, kY, 0}, -1, kShortPiece},
               {{5, -kY, 0}, -1, 2 * kHalfLoop - kShortPiece}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.exit.GetX() << ' ' << c.exit.GetY() << ", direction " << c.direction);
    SetFaces({{{0, 0}, {0, -8}, {15, -8}, {15, 8}, {-15, 8}, {-15, 0}}});
    macroTool_->GetTool()->Clear();
    auto* const face = CellAt<VyrFace>(macroTool_->GetSupportDomain(1), {5, 4, 0});
    SetExit(face, c.exit);
    EXPECT_TRUE(StartFrom(face, VyrMathO, c.direction));
    EXPECT_NEAR(GetLength(), c.length, 1e-6);
    EXPECT_LT(GetEnd(c.direction).DistanceTo(c.exit), 1e-6);
    rib_.reset();
  }
}

TEST_F(Branches, ThatComeBackIntoTheirRibAreKnown) {
  for (const bool isOneFace : {true, false}) {
    SCOPED_TRACE(isOneFace);
    if (isOneFace) {
      SetFaces({{{0, 0}, {0, -8}, {15, -8}, {15, 8}, {0, 8}}});
    } else {
      SetFaces({{{0, -8}, {15, -8}, {15, 0}, {0, 0}}, {{0, 0}, {15, 0}, {15, 8}, {0, 8}}});
    }
    EXPECT_FALSE(rib_->CheckIfSigma(1, VyrTopRibPropagationNormal));
    rib_->SetDirection(1, false);
    EXPECT_TRUE(rib_->StepOver(1, 2));  // once round the right loop
    EXPECT_NEAR(GetLength(), 3 * kHalfLoop, 1e-6);
    EXPECT_LT(GetEnd(1).DistanceTo(VyrMathO), 1e-6);
    EXPECT_TRUE(rib_->IsSigmaConfig(1));
    // Looks only at nuplets on the support of the end.
    EXPECT_EQ(rib_->CheckIfSigma(1, VyrTopRibPropagationNormal), isOneFace);
    EXPECT_FALSE(rib_->CheckIfSigma(-1, VyrTopRibPropagationNormal));
    rib_.reset();
  }
}
