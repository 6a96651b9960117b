// Faces that go on beyond their loops.
#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "NupletComparisons.h"
#include "NupletCuts.h"
#include "PatchBody.h"
#include "PlaneRib.h"
#include "SmallRib.h"
#include "TestBodies.h"
#include "VyrCylinder.h"
#include "VyrErrors.h"
#include "VyrLoop.h"
#include "VyrLoopExtension.h"
#include "VyrMathConstants.h"
#include "VyrNurbsCurve.h"
#include "VyrRibTopOp.h"
#include "VyrSurface.h"
#include "VyrTopologicalOperator.h"

namespace {
// Works with one operator at a time. An extension belongs to the operator in ribbon_, so a
// reference from Extend holds until the next call or a reset.
class LoopExtensions : public CellsTest {
protected:
  VyrLoopExtension& Extend(VyrBody* body, VyrFace* face, int loop, VyrSurLimits limits = {}) {
    // The old operator has to go before the new one is built, as the assignment alone would have
    // both at work on the body for a while. Its complementary faces go with it.
    ribbon_.reset();
    ribbon_ = std::make_unique<VyrRibTopOp>(level_, nullptr, body);
    ribbon_->AddDomainsToKeep();
    return *ribbon_->GetLoopExtension(ribbon_->CreateLoopExtension(face, face->GetDomain(loop), false, limits));
  }
  std::unique_ptr<VyrRibTopOp> ribbon_;
};
}  // namespace

TEST_F(LoopExtensions, ShareTheLoopWithTheFace) {
  VyrBody* const sheet = Keep(MakeHoledSheet(*factory_, 20, 10, 2));
  VyrFace* const face = CellsOf<VyrFace>(sheet)[1];
  VyrSurface* const plane = face->GetSurface();
  const double hole = 4 * VyrPI;
  const VyrSurLimits wide({-10, -10, plane}, {30, 20, plane});
  // Beyond loop 1 lies the wide rectangle, 40 by 30, less the 20 by 10 within the loop, which
  // makes 1000. Loop 2 is the hole of radius 2; its own edges bound what lies beyond it, so the
  // wide limits add nothing to the 12.57.
  const struct {
    int loop;
    double area;
  } cases[] = {{1, 40 * 30 - 200}, {2, hole}};
  for (const auto& it : cases) {
    VyrLoopExtension& extension = Extend(sheet, face, it.loop, wide);
    ASSERT_EQ(extension.GetNbComplFaces(), 1);
    VyrFace* const beyond = extension.GetComplementaryFace(1);
    EXPECT_NEAR(MeasureArea(beyond), it.area, 1e-4);
    for (VyrEdge* edge : CellsOf<VyrEdge>(face->GetDomain(it.loop)))
      EXPECT_EQ(edge->GetSideInFace(beyond), -edge->GetSideInFace(face));
    // Only the rectangle needs a new loop around it; the disc is closed by the edges of the hole.
    EXPECT_EQ(extension.GetCreatedLoop() != nullptr, it.loop == 1);
  }
  ribbon_.reset();  // takes the faces along
  EXPECT_NEAR(MeasureArea(sheet), 200 - hole, 1e-4);
  EXPECT_EQ(FindFaults(sheet), "");
}

// What is not in the face is beyond its loop, wherever the seam lies.
TEST_F(LoopExtensions, CoverTheRestOfClosedSurfaces) {
  const VyrMathAxis up;
  // The first and the last pole coincide, so the profile is closed, and turned about the axis it
  // gives a surface that closes in both directions. The multiplicities add up to 10: six poles,
  // the degree 3, and 1.
  VyrCurve* const profile = Keep(factory_->CreateNurbsCurve(
      3, {0, 1, 2}, {4, 2, 4}, {{13, 0, 0}, {13, 0, 2}, {8, 0, 3}, {8, 0, -3}, {13, 0, -2}, {13, 0, 0}}));
  VyrListPtrVyrBody bodies{MakeSurfaceBody(*factory_, factory_->CreateRevolutionSurface(profile, up, 0, Vyr2PI), 2, 2)};
  for (VyrBody* solid : {MakeCylinder(*factory_, up, 5, 20), MakeSphere(*factory_, up, 5),
                         MakeTorus(*factory_, up, 10, 3), MakeCone(*factory_, up, 5, 10)})
    bodies.Append(MakeFreeShells(solid));
  for (VyrBody* const body : bodies) {
    Keep(body);
    for (VyrFace* const face : CellsOf<VyrFace>(body)) {
      if (!face->GetSurface()->IsClosedU()) continue;
      const VyrSurLimits all = face->GetSurface()->GetLimits();
      VyrFace* const beyond = Extend(body, face, 1).GetComplementaryFace(1);
      VyrTopologicalOperator op(factory_, &data_, body);
      for (const double u : {0.05, 0.2, 0.45, 0.55, 0.95}) {
        for (const double v : {0.05, 0.3, 0.55, 0.95}) {
          const VyrSurParam at = all.GetParam(u, v);
          EXPECT_EQ(op.CalculatePosition(face, at, nullptr, nullptr),
                    -op.CalculatePosition(beyond, at, nullptr, nullptr));
        }
      }
    }
  }
}

// Along a surface that closes on a frontier the extension goes round, and not much farther than the face.
TEST_F(LoopExtensions, StayNearTheFaceOnALongSurface) {
  const double radius = 50, height = 100, margin = 2 * height + factory_->GetModelSize() / 1000;
  for (const double start : {1e5, 500.0}) {
    PatchBody parts(*factory_);
    VyrSurface* const tube = factory_->CreateCylinder(VyrMathAxis(), radius, 0, Vyr2PI, 0, 3e5);
    const double turn = tube->GetPeriod(1), from = 0.1 * turn, to = 0.35 * turn, end = start + height;
    parts.AddFace(
        tube, {parts.MakePolygon(tube, {{from, start, tube}, {to, start, tube}, {to, end, tube}, {from, end, tube}})});
    VyrBody* const body = Keep(parts.MakeShell());
    VyrFace* const face = CellsOf<VyrFace>(body)[1];
    VyrRibTopOp ribbon(level_, nullptr, body);
    ribbon.AddDomainsToKeep();
    ribbon.AddLyingOnCompl2Surface(tube);
    VyrSurLimits none;
    const int made = ribbon.CreateLoopExtension(face, face->GetDomain(1), false, none);
    // Far from the tube's start this is the height plus a margin at both ends. If the start is
    // nearer than the margin, the length is cut off at 0, where the tube begins.
    const double length = end + margin - std::max(0.0, start - margin);
    // Full turns over that length, less the face: a quarter turn 100 high, from 0.1 to 0.35 of the
    // period, covers as much as a full turn 25 high, hence height / 4.
    EXPECT_NEAR(MeasureArea(ribbon.GetLoopExtension(made)->GetComplementaryFace(1)),
                Vyr2PI * radius * (length - height / 4), 1);
  }
}

TEST_F(LoopExtensions, StayWhenTheyAreExported) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, VyrMathO, {10, 0, 0}, {0, 10, 0}));
  VyrFace* const face = CellsOf<VyrFace>(sheet)[1];
  // The reference keeps the object readable after the operator has deleted the face, so that
  // IsDeleted can still be asked.
  const VyrRef<VyrFace> takenBack(Extend(sheet, face, 1).ExportComplementaryFace(1));
  EXPECT_EQ(ribbon_->GetLoopExtension(1)->UnExportComplementaryFace(1), takenBack.get());
  // The face was taken back, so it belongs to the first operator again and goes when Extend drops
  // that one.
  VyrLoopExtension& extension = Extend(sheet, face, 1);
  EXPECT_TRUE(takenBack->IsDeleted());
  VyrSurLimits box;
  extension.Get2DBoundingBox(box);
  const double size = factory_->GetModelSize();
  EXPECT_NEAR(box.GetLow().GetU(), -size, 1e-3) << "an unbounded plane is taken as far as the model";
  EXPECT_NEAR(box.GetHigh().GetV(), size, 1e-3);
  // This time the face is not given back. It outlives its extension, and the test has to keep it.
  VyrFace* const beyond = Keep(extension.ExportComplementaryFace(1));
  EXPECT_TRUE(extension.HasComplFaceBeenExported(1));
  VyrLoopExtension* given = &extension;
  EXPECT_EQ(ribbon_->RemoveLoopExtension(given), 0);
  EXPECT_FALSE(beyond->IsDeleted());
  EXPECT_EQ(beyond->GetNbDomains(), 2);
}

// In the middle of the free part of a closed direction, but not on its seam.
TEST_F(LoopExtensions, FindAPlaceFarFromTheFace) {
  class Extension : public VyrLoopExtension {
  public:
    using VyrLoopExtension::ComputeFarIdealParam;
  };
  // The closed direction runs from 0 to 10. With 0 to 1 taken, the free part is 1 to 10 and its
  // middle 5.5. With 4 to 6 taken, the free part runs from 6 over the seam to 4; its middle, 10,
  // is the seam itself, so 9.9 comes out. Between 9.95 and 0.05 only 0.1 is free: no place is
  // found and far keeps its -1.
  const struct { double low, high, far; } cases[] = {{0, 1, 5.5}, {8, 10, 4}, {4, 6, 9.9}, {0.05, 9.95, -1}};
  for (const auto& it : cases) {
    double far = -1;
    Extension().ComputeFarIdealParam(false, it.low, it.high, 0, 10, 0.001, false, 0, far);
    EXPECT_NEAR(far, it.far, 1e-9) << it.low;
  }
}

// A shell in the body holds the complementary faces, made before them or after, and goes with the last one.
TEST_F(LoopExtensions, StandInAShellOfTheirOwn) {
  for (const bool isFirst : {true, false}) {
    SCOPED_TRACE(isFirst);
    VyrBody* const sheet = Keep(MakeHoledSheet(*factory_, 20, 10, 2));
    VyrFace* const face = CellsOf<VyrFace>(sheet)[1];
    VyrRibTopOp ribbon(level_, nullptr, sheet);
    ribbon.AddDomainsToKeep();
    if (isFirst) ribbon.CreateComplementaryShell();
    VyrSurLimits none;
    for (const int loop : {1, 2}) ribbon.CreateLoopExtension(face, face->GetDomain(loop), false, none);
    // Once the shell exists, asking for it here is refused with an error. Otherwise it is made
    // now, from the extensions there are.
    EXPECT_EQ(GetErrorOf([&] { ribbon.UpdateComplementaryShell(); }), isFirst ? "TopOpIntInvalidInput" : "");
    ASSERT_EQ(sheet->GetNbDomains(), 2);
    EXPECT_EQ(sheet->GetDomain(2)->GetNbCells(), 2);
    for (int i = 1; i <= 2; ++i) {
      // An index stays valid when an earlier extension has gone: the second one is still number 2
      // after the first was removed.
      VyrLoopExtension* extension = ribbon.GetLoopExtension(i);
      EXPECT_TRUE(sheet->GetDomain(2)->GetPosition(extension->GetComplementaryFace(1)));
      EXPECT_EQ(ribbon.RemoveLoopExtension(extension), 0);
      EXPECT_EQ(sheet->GetNbDomains(), 3 - i);
    }
  }
}

// Bands beside the rectangle of the first complementary face, which share a side with it.
TEST_F(LoopExtensions, GrowBySupplementaryFaces) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, VyrMathO, {10, 0, 0}, {0, 10, 0}));
  VyrFace* const face = CellsOf<VyrFace>(sheet)[1];
  VyrSurface* const plane = face->GetSurface();
  const VyrSurLimits inner({-5, -5, plane}, {15, 25, plane}), outer({-8, -9, plane}, {17, 31, plane});
  // Low u, low v, high u, high v. A band is as wide as the distance from inner to outer on its
  // side and as long as the inner rectangle, without the corners: u from -8 to -5 over v from -5
  // to 25 gives 3 * 30.
  const double areas[] = {3 * 30, 4 * 20, 2 * 30, 6 * 20};
  for (int side = 0; side < 4; ++side) {
    SCOPED_TRACE(side);
    VyrLoopExtension& extension = Extend(sheet, face, 1, inner);
    unsigned char sides[4] = {0, 0, 0, 0};
    EXPECT_THROW(extension.AddSupplementaryFace(sides, inner, outer, inner.GetLow()), VyrTopOpIntError);
    sides[side] = 1;
    ASSERT_TRUE(extension.AddSupplementaryFace(sides, inner, outer, inner.GetLow()));
    // Number 1 is the rectangle itself, so the first band is number 2.
    VyrFace* const band = extension.GetComplementaryFace(2);
    EXPECT_NEAR(MeasureArea(band), areas[side], 1e-6);
    VyrListPtrVyrCell common;
    band->GetCommonCells(extension.GetComplementaryFace(1), common, 1);
    EXPECT_EQ(common.Size(), 1);

    // A rib that has come to the band may go back to the face, where it sees the surface from the other side.
    VyrTopRibSupport support(band, 1, 1, VyrTopRibSupport::kOutside);
    support.SetLoopExtension(&extension);
    EXPECT_EQ(support.GetComplementaryFace(), band);
    support.SwitchBackToInitial();
    EXPECT_EQ(support.GetSuppCell(), face);
    EXPECT_EQ(support.GetOrientation(), -1);
    EXPECT_EQ(support.GetSolType(), VyrTopRibSupport::kInside);
  }
}

// A track that leaves its face lies on the complementary one from there on.
using TracksBeyondBorders = PlaneRibTest;
TEST_F(TracksBeyondBorders, GoOnOnTheExtension) {
  SetSupports({Keep(MakeSheet(*factory_, VyrMathO, {10, 0, 0}, {0, 10, 0}))});
  VyrRibTopOp ribbon(level_, nullptr, body_);
  ribbon.AddDomainsToKeep();
  macroTool_->SetRibTopOp(&ribbon);
  VyrEdgeCurve* const curve = CreateTrack(1, {5, 5, 0}, {15, 5, 0});
  const auto nuplet = CreateNuplet(new LineGeoNuplet({curve}));
  VyrCrvLimits limits = curve->GetLimits();
  VyrListPtrVyrTopRibSupport supports;
  nuplet->GetSupp(1)->SetSolType(VyrTopRibSupport::kOutside);
  macroTool_->SwitchToLoopExtension(nuplet->GetSupp(1), supports, 1, CellAt<VyrEdge>(GetFace(1), {10, 5, 0}), curve,
                                    &limits);
  EXPECT_TRUE(nuplet->GetSupp(1)->HasLoopExtension());
  nuplet->GetSupp(1)->GetLoopExtension()->SetSplitAllLoops(true);
  static_cast<LineNuplet&>(*nuplet).CreateRawTracks(1, false);
  VyrListPtrVyrCell pieces;
  VyrRawCollint types;
  CutTrackWithSupport(*nuplet, 1, 1, pieces, types, nullptr, nullptr);
  // Told as seen from the complementary face: x from 5 to 10 is outside it, over the sheet, and 10
  // to 15 inside. Both pieces are 5 long, so only the types show their order.
  EXPECT_EQ(types, (VyrRawCollint{VyrTopRibSupport::kOutside, VyrTopRibSupport::kInside}));
  for (VyrCell* const piece : pieces) {
    EXPECT_NEAR(static_cast<VyrEdge*>(piece)->GetLength(), 5, 1e-6);
    macroTool_->GetTopologicalOperator().DestroyEdge(static_cast<VyrEdge*>(piece));
  }
}

// The owner of a rib lets it out of its sheet, and it comes back over the rectangle around the sheet and the bands
// beside that.
using RibsBeyondBorders = SectionRibTest;
TEST_F(RibsBeyondBorders, ComeBackToTheirSheet) {
  // The sheet ends at 10, the rectangle at 15 and the bands at 25. Around (10, 10) a radius of 4
  // reaches 14, and one of 6 reaches 16, into the bands. (8, 14) is sqrt(4 + 16) from the corner
  // (10, 10), and (10, 10) is sqrt(25 + 25) from (15, 15). Around (9, 15) the circle touches x =
  // 15 exactly in (15, 15).
  const struct {
    const char* name;
    double x, y, radius;
  } cases[] = {{"over the rectangle", 10, 10, 4},
               {"over a band, too", 10, 10, 6},
               {"through a corner of the sheet", 8, 14, std::sqrt(20)},
               {"from band to band through a corner of the rectangle", 10, 10, std::sqrt(50)},
               {"touching a band in that corner", 9, 15, 6}};
  for (const auto& one : cases) {
    for (const int direction : {1, -1}) {
      SCOPED_TRACE(testing::Message() << one.name << ", direction " << direction);
      // Turned by 0.3, the cylinder has its seam away from the corners; in the last case it would
      // otherwise lie right where the circle touches the band.
      const VyrMathAxis axis({one.x, one.y, -5}, {std::cos(0.3), std::sin(0.3), 0}, {-std::sin(0.3), std::cos(0.3), 0});
      SetShell(Keep(MakeSheet(*factory_, VyrMathO, {10, 0, 0}, {0, 10, 0})),
               Keep(factory_->CreateCylinder(axis, one.radius, 0, Vyr2PI, 0, 10)));
      VyrRibTopOp ribbon(level_, nullptr, body_);
      ribbon.AddDomainsToKeep();
      macroTool_->SetRibTopOp(&ribbon);
      VyrFace* const face = CellsOf<VyrFace>(macroTool_->GetSupportDomain(1))[1];
      VyrSurface* const plane = face->GetSurface();
      VyrSurLimits inner({-5, -5, plane}, {15, 15, plane}), outer({-9, -9, plane}, {25, 25, plane});
      VyrLoopExtension& extension =
          *ribbon.GetLoopExtension(ribbon.CreateLoopExtension(face, face->GetDomain(1), false, inner));
      for (const int side : {2, 3}) {
        unsigned char sides[4] = {0, 0, 0, 0};
        sides[side] = 1;
        ASSERT_TRUE(extension.AddSupplementaryFace(sides, inner, outer, inner.GetLow()));
      }
      StartAt({8, 9, 0});
      Grow(direction);
      VyrTopRibNuplet& last = *rib_->GetEndNuplet(direction);
      // The rib has come to the sheet's border. To lead it on, a copy of the last support, turned
      // to the outside, is entered as the next candidate and locked, so that Grow takes it.
      VyrTopRibSupCand& next = *last.GetSupCand(direction, 1);
      next.Add(new VyrTopRibSupport(last.GetSupp(1), VyrTopRibSupport::kOutside), false, false);
      next.Lock(VyrTopRibPropagationNormal);
      EXPECT_TRUE(Grow(direction));
      EXPECT_EQ(rib_->IsClosed(), VyrTopRib::kClosed);
      EXPECT_NEAR(GetLength(), Vyr2PI * one.radius, 1e-4);
      // Neighbours are asked in pairs, so the loop stops one before the end. The single extension
      // has three faces, so the answer depends on whether both nuplets are on it.
      for (int i = rib_->GetStartOfRib(); i < rib_->GetEndOfRib(); ++i) {
        VyrTopRibNuplet &nuplet = *rib_->GetNuplet(i), &after = *rib_->GetNuplet(i + 1);
        VyrListPtrVyrTopRibSupport supports[2];
        VyrListPtrVyrLoopExtension extensions[2];
        const bool areBeyond = nuplet.GetSupp(1)->HasLoopExtension() && after.GetSupp(1)->HasLoopExtension();
        EXPECT_EQ(NupletSuppOnSameLoopWithAtLeastOneMultiComplLoop(&nuplet, &after, supports[0], supports[1],
                                                                   extensions[0], extensions[1]),
                  areBeyond);
      }
      // The nuplets refer to the extension, which belongs to the local operator, so the rib has to
      // go first.
      rib_.reset();
    }
  }
}

// Ribs over a complementary face are needless when they come back to the loop or close on themselves.
class NeedlessRibs : public PlaneRibTest {
protected:
  // Notes the call with which the extension has a nuplet of a needless rib removed, and removes
  // nothing.
  class Nuplet : public LineNuplet {
  public:
    Nuplet() : LineNuplet(1) {}
    void RemoveExtrapolationEdgeRibbonNew(VyrComplFace*) override { isRemoved = true; }
    bool isRemoved = false;
  };
  // One nuplet for each edge, each appended as a chain of its own; tells which were removed.
  std::string RemoveFrom(VyrLoopExtension& extension, const VyrListPtrVyrEdge& edges) {
    std::vector<std::unique_ptr<Nuplet>> nuplets;
    for (VyrEdge* const edge : edges) {
      nuplets.push_back(std::make_unique<Nuplet>());
      nuplets.back()->SetTool(macroTool_->GetTool());
      nuplets.back()->SetSupport(1, {extension.GetInitialFace(), 1, 1, VyrTopRibSupport::kInside});
      nuplets.back()->AddTrack(edge, 1, false);
      // Begins with a value that AppendNuplet must overwrite, so the 1 is sure to come from there.
      short orientation = 2;
      extension.AppendNuplet(1, nuplets.back().get(), 1, nullptr, nullptr, &orientation);
      EXPECT_EQ(orientation, 1);
    }
    extension.RemoveUnnecessaryExtrRib(1);
    std::string removed;
    for (const auto& nuplet : nuplets) removed += nuplet->isRemoved ? '1' : '0';
    // The extension has to forget the nuplets before they are destroyed on return.
    for (const auto& nuplet : nuplets) extension.RemoveNup(nuplet.get());
    return removed;
  }
};

TEST_F(NeedlessRibs, AreJoinedInAnyOrder) {
  SetSupports({Keep(MakeSheet(*factory_, VyrMathO, {10, 0, 0}, {0, 10, 0}))});
  VyrFace* const face = GetFace(1);
  VyrRibTopOp ribbon(level_, nullptr, body_);
  ribbon.AddDomainsToKeep();
  VyrSurLimits none;
  VyrLoopExtension& extension =
      *ribbon.GetLoopExtension(ribbon.CreateLoopExtension(face, face->GetDomain(1), false, none));
  const VyrListPtrVyrEdge ring =
      CellsOf<VyrEdge>(Keep(MakePolyline(*factory_, {{20, 0, 0}, {30, 0, 0}, {30, 5, 0}, {20, 5, 0}}, true)));
  ASSERT_EQ(ring.Size(), 4);
  // The ring lies apart from the face, at x from 20 to 30. It is needless only because its four
  // edges close it, in whatever order they come; with one missing, as in the next call, it stays.
  EXPECT_EQ(RemoveFrom(extension, {ring[1], ring[3], ring[2], ring[4]}), "1111");
  EXPECT_EQ(RemoveFrom(extension, {ring[1], ring[4], ring[2]}), "000") << "it ends off the loop";
  // An edge of the face starts and ends on the loop and is needless by itself; a single edge of
  // the ring does neither.
  EXPECT_EQ(RemoveFrom(extension, {CellsOf<VyrEdge>(face)[1], ring[2]}), "10");
}
