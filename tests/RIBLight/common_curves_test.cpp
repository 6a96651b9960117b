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
    return new VyrIntRibGeoNuplet(static_cast<VyrIntRibGeoNuplet*>(geo));
  }
};

class MeetingMacroTool : public LineMacroTool {
public:
  VYR_META_CLASS(MeetingMacroTool, LineMacroTool)
  using LineMacroTool::LineMacroTool;
  VyrTopRibTool* GetTool(VyrTopRibSupport** = nullptr, int = 0) override { return GetOnlyTool<MeetingTool>(); }
};

using CommonCurves = CellsTest;

}  // namespace

TEST_F(CommonCurves, AreFollowedFromEveryPairOfFaces) {
  const auto shellsOf = [&](VyrBody* solid) { return Keep(MakeFreeShells(solid)); };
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
    VyrListPtrVyrBody bodies{c.first, c.second};
    VyrListPtrVyrDomain shells{ShellOf(c.first), ShellOf(c.second)};
    for (const int direction : {1, -1}) {
      SCOPED_TRACE(testing::Message() << c.what << ", direction " << direction);
      int pairs = 0;
      for (VyrFace* const onFirst : CellsOf<VyrFace>(c.first)) {
        for (VyrFace* const onSecond : CellsOf<VyrFace>(c.second)) {
          MeetingMacroTool macroTool(level_);
          macroTool.Set(Keep(factory_->CreateBody()), 2, &bodies, &shells, nullptr, nullptr, nullptr);
          for (const int support : {1, 2}) macroTool.SetSuppPropagType(support, 1);  // over sharp edges too
          VyrTopRib rib;
          rib.SetMacroTool(&macroTool);
          VyrListPtrVyrCell first{onFirst}, second{onSecond};
          VyrArrayOfNupletsLists solutions;
          VyrRawCollint firsts, lasts;
          rib.FindInitialNuplet({&first, &second}, {1, 1}, nullptr, 0, solutions, firsts, lasts, 0, VyrTopRib::kCells,
                                nullptr);
          const bool isFound = solutions.GetNbLists() && firsts[1];
          if (isFound) {
            rib.SetList(solutions.GetList(1), firsts[1], lasts[1], 1);
            solutions.GetList(1).RemoveAll();
          }
          solutions.CleanNuplets(0, false);
          if (!isFound) continue;
          ++pairs;
          for (const int way : {direction, -direction}) {
            rib.SetDirection(way, false);
            rib.ContinueRibbon(way, VyrTopRibPropagationNormal);
          }
          EXPECT_EQ(rib.GetType() == VyrTopRib::kClosed, c.isClosed);
          double length = 0;
          for (int i = rib.GetStartOfRib(); i <= rib.GetEndOfRib(); ++i)
            length += static_cast<VyrEdge*>(rib.GetNuplet(i)->GetTrack(1))->GetLength();
          EXPECT_NEAR(length, c.length, 1e-5);
        }
      }
      EXPECT_EQ(pairs, c.pairs);
    }
  }
}
