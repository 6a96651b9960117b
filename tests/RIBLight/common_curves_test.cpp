// Ribs that follow the curve in which two shells meet.
#include "SmallRib.h"
#include "TestBodies.h"
#include "VyrIntRibGeoNuplet.h"
#include "VyrMathConstants.h"

namespace {

// The second support is what cuts the first one. Both have a track of their own on one curve.
class MeetingNuplet : public SectionNuplet {
public:
  VYR_META_CLASS(MeetingNuplet, SectionNuplet)
  using SectionNuplet::SectionNuplet;

protected:
  // The sense is the product of how the face lies on its surface and how the support takes the
  // face, so two reversals cancel out. A caller that needs only the surface passes null. The
  // second support must be on a face, as its cell is cast without a check.
  VyrSurface* GetCutter(int* sense) override {
    auto* const face = static_cast<VyrFace*>(GetSupp(2)->GetSuppCell());
    if (sense) *sense = face->GetGeometryOrientation() * GetSupp(2)->GetOrientation();
    return face->GetSurface();
  }
  VyrTopRibGeoNuplet* CreateSolution(VyrEdgeCurve* curve, int side) override {
    auto* const solution = new VyrIntRibGeoNuplet;
    solution->SetGeoFactory(GetFactory());
    solution->SetEdgeCurve(curve);
    solution->SetLeftSurface(static_cast<VyrFace*>(GetSupp(1)->GetSuppCell())->GetSurface());
    solution->SetRightSurface(GetCutter(nullptr));
    // Both surfaces get the same side, since one curve serves as the track on each of them.
    solution->SetMatterSideOnLeftSurface(side);
    solution->SetMatterSideOnRightSurface(side);
    return solution;
  }
};

class MeetingTool : public LineRibTool {
public:
  VYR_META_CLASS(MeetingTool, LineRibTool)
  using LineRibTool::LineRibTool;
  VyrTopRibNuplet* CreateEmptyNuplet() override { return new MeetingNuplet(2); }
  VyrTopRibGeoNuplet* CloneGeoNuplet(VyrTopRibGeoNuplet* geo) override {
    // The cast holds because CreateSolution makes solutions of this one class. A kind with another
    // solution class needs a clone of its own.
    return new VyrIntRibGeoNuplet(static_cast<VyrIntRibGeoNuplet*>(geo));
  }
};

class MeetingMacroTool : public LineMacroTool {
public:
  VYR_META_CLASS(MeetingMacroTool, LineMacroTool)
  using LineMacroTool::LineMacroTool;
  // The supports that are passed in make no difference: one tool serves wherever the rib goes.
  VyrTopRibTool* GetTool(VyrTopRibSupport** = nullptr, int = 0) override { return GetOnlyTool<MeetingTool>(); }
};

class CommonCurves : public CellsTest {
protected:
  // Begins where two faces meet, when they do.
  bool Start(VyrListPtrVyrBody bodies, VyrFace* onFirst, VyrFace* onSecond) {
    // These lists count from 1, so bodies[1] is the first shell's body, which is cut by the shell
    // of bodies[2].
    VyrListPtrVyrDomain shells{ShellOf(bodies[1]), ShellOf(bodies[2])};
    rib_.reset();  // before the macro tool that it uses
    macroTool_ = std::make_unique<MeetingMacroTool>(level_);
    macroTool_->Set(Keep(factory_->CreateBody()), 2, &bodies, &shells, nullptr, nullptr, nullptr);
    for (const int support : {1, 2}) macroTool_->SetSuppPropagType(support, 1);  // over sharp edges too
    rib_ = std::make_unique<VyrTopRib>();
    rib_->SetMacroTool(macroTool_.get());
    VyrListPtrVyrCell first{onFirst}, second{onSecond};
    VyrArrayOfNupletsLists solutions;
    VyrRawCollint firsts, lasts;
    rib_->FindInitialNuplet({&first, &second}, {1, 1}, nullptr, 0, solutions, firsts, lasts, 0, VyrTopRib::kCells,
                            nullptr);
    // A list alone is not enough: an index of 0 for its first nuplet also means that the two faces
    // gave no start.
    const bool isFound = solutions.GetNbLists() && firsts[1];
    if (isFound) {
      rib_->SetList(solutions.GetList(1), firsts[1], lasts[1], 1);
      // The rib has taken over these nuplets. The list is emptied so that the cleaning below
      // reaches only the solutions that were not used.
      solutions.GetList(1).RemoveAll();
    }
    solutions.CleanNuplets(0, false);
    return isFound;
  }
  // In both directions, and measures it.
  double Grow(int direction) {
    // An open rib needs both ways to get its full length, whichever face it began on. For one that
    // has closed on the first way, the second must add nothing.
    for (const int way : {direction, -direction}) {
      rib_->SetDirection(way, false);
      rib_->ContinueRibbon(way, VyrTopRibPropagationNormal);
    }
    double length = 0;
    // The rib's own bounds are used, as it may have grown at either end. Only the track on the
    // first support is measured, because the second has one on the same curve.
    for (int i = rib_->GetStartOfRib(); i <= rib_->GetEndOfRib(); ++i)
      length += static_cast<VyrEdge*>(rib_->GetNuplet(i)->GetTrack(1))->GetLength();
    return length;
  }

  std::unique_ptr<MeetingMacroTool> macroTool_;
  std::unique_ptr<VyrTopRib> rib_;
};

}  // namespace

TEST_F(CommonCurves, AreFollowedFromEveryPairOfFaces) {
  const auto shellsOf = [&](VyrBody* solid) { return Keep(MakeFreeShells(solid)); };
  // The boxes share a cube of side 5, and their shells meet along six of its edges: 6 * 5 = 30.
  // Three faces of each box take part, and each meets the two of the other that are not parallel
  // to it, hence 6 pairs. The pipe leaves through the top alone, so its 2 pairs come from two
  // faces of its wall. The wall rises by 0.5 over 20, so by 0.3 over the 12 of the strip.
  const struct {
    const char* what;
    VyrBody *first, *second;
    double length;
    bool isClosed;
    int pairs;
  } cases[] = {
      {"two boxes", shellsOf(MakeBox(*factory_, VyrMathO, 10, 10, 10)),
       shellsOf(MakeBox(*factory_, {5, 5, 5}, 10, 10, 10)), 30, true, 6},
      {"a pipe that leaves a box", shellsOf(MakeBox(*factory_, VyrMathO, 10, 10, 10)),
       shellsOf(MakeCylinder(*factory_, VyrMathAxis({5, 5, 5}, {1, 0, 0}, {0, 1, 0}), 3, 10)), 6 * VyrPI, true, 2},
      {"a wall that is longer than its strip",
       Keep(MakeStrip(*factory_, {{0, 0, 0}, {3, 0, 0}, {8, 0, 0}, {12, 0, 0}})),
       Keep(MakeSheet(*factory_, {-1, 4, -3}, {20, 0.5, 0}, {0, 0, 6})), std::hypot(12, 0.3), false, 3}};
  for (const auto& c : cases) {
    for (const int direction : {1, -1}) {
      SCOPED_TRACE(testing::Message() << c.what << ", direction " << direction);
      int pairs = 0;
      for (VyrFace* const onFirst : CellsOf<VyrFace>(c.first)) {
        for (VyrFace* const onSecond : CellsOf<VyrFace>(c.second)) {
          if (!Start({c.first, c.second}, onFirst, onSecond)) continue;
          ++pairs;
          EXPECT_NEAR(Grow(direction), c.length, 1e-5);
          EXPECT_EQ(rib_->GetType() == VyrTopRib::kClosed, c.isClosed);
        }
      }
      // Pairs that do not meet are skipped above, so this count is what notices a start that was
      // not found.
      EXPECT_EQ(pairs, c.pairs);
    }
  }
}

// At the border of the face on which the rib begins.
TEST_F(CommonCurves, EndWhereTheirSolutionTurnsOver) {
  VyrBody* const strip = Keep(MakeStrip(*factory_, {{0, 0, 0}, {3, 0, 0}, {8, 0, 0}, {12, 0, 0}}));
  VyrBody* const wall = Keep(MakeSheet(*factory_, {-1, 4, -3}, {20, 0, 0}, {0, 0, 6}));
  for (const int side : {1, -1}) {
    ASSERT_TRUE(Start({strip, wall}, CellAt<VyrFace>(strip, {5, 4, 0}), CellsOf<VyrFace>(wall)[1]));
    VyrTopRibNuplet& first = *rib_->GetEndNuplet(1);
    auto& solution = static_cast<VyrIntRibGeoNuplet&>(*first.GetGeoNuplet());
    // Turns a side of the nuplet into an end of its solution: when the common track runs against
    // the nuplet, side 1 is end -1.
    const int end = side * solution.GetCommonTrackOrientation();
    VyrCrvParam place;
    int track = 0;
    // The fold is put exactly at the end that the nuplet already has, so the first nuplet keeps
    // its length of 5 from x = 3 to x = 8.
    ASSERT_TRUE(first.GetEndParam(side, place, &track));
    solution.SetEndParam(end, place);
    solution.SetFold(end);
    // The rib must not pass the fold but goes on at its other end. Folded at x = 8 it covers 0 to
    // 8, folded at x = 3 it covers 3 to 12, which is 9.
    EXPECT_NEAR(Grow(1), first.GetEndVertex(side, 1)->GetMathPoint().GetX() > 5 ? 8 : 9, 1e-6);
  }
}
