// Supports of nuplets: what copies keep, and how far their geometry reaches.
#include "CellsTest.h"
#include "SurfaceSamples.h"
#include "TestBodies.h"
#include "VyrErrors.h"
#include "VyrExtandCrvLimits.h"
#include "VyrNurbsSurface.h"
#include "VyrSupContact.h"
#include "VyrSurface.h"
#include "VyrTopRibSupport.h"

namespace {

// Asks supports how far their geometry reaches and what of them survives copying. GetGeometry
// returns the limits of a face or an edge, widened by a ratio, towards a box or up to a given
// parameter, and ExtrapolOnBorder widens them across the border by which a ribbon leaves. Limits
// on planes are compared as boxes in space, those on cylinders as parameters, since there the seam
// matters: one place has two parameters. Plain sheets with sides of different length show which
// direction has grown.
class Supports : public CellsTest {
protected:
  // Keeps only the limits of what GetGeometry returns. The box, if given, is what the limits are
  // to grow towards.
  VyrSurLimits GetLimits(const VyrTopRibSupport& support, double ratio, bool extrapolate, VyrMathBox* box = nullptr) {
    VyrFace* face;
    VyrSurface* surface;
    int orientation;
    VyrSurLimits limits;
    support.GetGeometry(ratio, level_, face, surface, orientation, limits, extrapolate, nullptr, nullptr, nullptr, box);
    return limits;
  }
  // The part of the surface, in space.
  static void ExpectBox(const VyrSurface* surface, const VyrSurLimits& limits, const VyrMathPoint& low,
                        const VyrMathPoint& high) {
    VyrMathBox box;
    // Ratios 0 and 1 in both directions give the four corners of the limits. They bound the whole
    // part only because the surfaces passed here are planes.
    for (const double u : {0, 1}) {
      for (const double v : {0, 1}) box.AddInside(surface->EvalPoint(limits.GetParam(u, v)));
    }
    VyrMathPoint foundLow, foundHigh;
    // A failure here leaves only this function; the test that called it goes on.
    ASSERT_TRUE(box.GetLimits(foundLow, foundHigh));
    EXPECT_NEAR(foundLow.DistanceTo(low), 0, 1e-6) << foundLow.GetX() << " " << foundLow.GetY();
    EXPECT_NEAR(foundHigh.DistanceTo(high), 0, 1e-6) << foundHigh.GetX() << " " << foundHigh.GetY();
  }
};

}  // namespace

TEST_F(Supports, KeepTheirOriginAndTheirOwnLimits) {
  VyrBody* const body = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 8, 5));
  VyrFace* const face = CellAt<VyrFace>(body, {5, 4, 5});
  auto source = std::make_unique<VyrTopRibSupport>(face, 1, 1, VyrTopRibSupport::kInside);
  source->AddBumper(CellAt<VyrFace>(body, {0, 4, 2}), 1);
  source->SetExtension(face->GetSurface()->GetLimits());
  const VyrTopRibSupport copy(*source);
  const std::unique_ptr<VyrTopRibSupport> clone(source->Clone()), cloneOfClone(clone->Clone());
  // The tag is read while the source still exists. It has to stay known to the copies after the
  // source is gone.
  const unsigned int origin = source->GetTag();
  source.reset();
  // The copy constructor keeps the surface limits, the third alternative of the extension, whereas
  // Clone starts without an extension. Both know the origin, and a clone of a clone names the
  // first source, not the clone in between.
  EXPECT_EQ(copy.GetExtension().index(), 2u);
  EXPECT_EQ(clone->GetExtension().index(), 0u);
  EXPECT_EQ(clone->GetNumberOfBumpers(), 1);
  EXPECT_EQ(copy.GetOriginTag(), origin);
  EXPECT_EQ(cloneOfClone->GetOriginTag(), origin);
  clone->SetPartingType(3);
  // Setting the support anew cuts the tie to the origin and resets the parting type, but the
  // bumpers stay.
  clone->Set(face, -1, 2, VyrTopRibSupport::kOutside);
  EXPECT_EQ(clone->GetOriginTag(), 0u);
  EXPECT_EQ(clone->GetNumberOfBumpers(), 1);
  EXPECT_EQ(clone->GetPartingType(), VyrTopRibSupport::kNoPartingType);
  // A support on a face accepts limits on a surface only.
  EXPECT_THROW(clone->SetExtension(VyrCrvLimits()), QuillonInternalError);
  // Bumpers count from 1, so 0 is refused although there is one.
  EXPECT_THROW(clone->IsCoveredBumper(0), QuillonInternalError);
}

TEST_F(Supports, AreEquivalentBySenseAndSolution) {
  VyrFace* const face = CellsOf<VyrFace>(Keep(MakeSheet(*factory_, {0, 0, 0}, {5, 0, 0}, {0, 8, 0})))[1];
  const struct {
    int sense, otherSense, type, otherType;
    // Sense 0 agrees with either sense, opposite senses never match. Types 1 and 5 are equivalent
    // only in the relaxed comparison, types 1 and 2 in neither.
    bool strict, relaxed;
  } cases[] = {{1, 1, 1, 1, true, true},
               {1, -1, 1, 1, false, false},
               {1, 0, 1, 1, true, true},
               {1, 1, 1, 5, false, true},
               {1, 1, 1, 2, false, false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    const VyrTopRibSupport support(face, c.sense, 1, c.type), other(face, c.otherSense, 1, c.otherType);
    EXPECT_EQ(support.IsEquivalentTo(&other, false), c.strict);
    EXPECT_EQ(support.IsEquivalentTo(&other, true), c.relaxed);
  }
}

TEST_F(Supports, ReachBeyondTheirFaces) {
  VyrBody* const body = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 20, 0}));
  VyrFace* const face = CellsOf<VyrFace>(body)[1];
  const VyrSurface* const surface = face->GetSurface();
  VyrTopRibSupport support(face, 1, 1, VyrTopRibSupport::kInside);
  ExpectBox(surface, GetLimits(support, 0, true), {0, 0, 0}, {10, 20, 0});
  // The ratio applies to each direction by itself and at both ends: half of 10 adds 5 on either
  // side in x, half of 20 adds 10 in y.
  ExpectBox(surface, GetLimits(support, 0.5, true), {-5, -10, 0}, {15, 30, 0});
}

TEST_F(Supports, TellWhichSideOfARectangleAnEdgeRunsAlong) {
  VyrBody* const body = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 20, 0}));
  VyrFace* const face = CellsOf<VyrFace>(body)[1];
  const VyrSurface* const surface = face->GetSurface();
  VyrSurLimits whole;
  face->GetParamLimits(whole);
  // Covers only x from 0 to 5, so the edge at x = 10 lies on none of its sides and gives 0.
  VyrSurLimits narrow({0, 0, surface}, {5, 20, surface});
  const struct {
    VyrMathPoint edge;
    // Each side has a bit of its own: 1 and 2 for the low and high x, 4 and 8 for the low and high
    // y.
    int side, ofNarrow;
  } cases[] = {{{0, 10, 0}, 1, 1}, {{10, 10, 0}, 2, 0}, {{5, 0, 0}, 4, 4}, {{5, 20, 0}, 8, 8}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.side);
    int start = -1, end = -1;
    VyrSurParam from, to;
    const auto locate = [&](VyrSurLimits& limits) {
      return VyrTopRibSupport::GetEdgeLocationVsSurfaceBoxLimits(factory_, level_, CellAt<VyrEdge>(body, c.edge), face,
                                                                 limits, factory_->GetResolution(), start, end, from,
                                                                 to);
    };
    // The narrow limits come first, because each call overwrites the ends and their parameters,
    // and the checks below need those of the whole face.
    EXPECT_EQ(locate(narrow), c.ofNarrow);
    EXPECT_EQ(locate(whole), c.side);
    // An end in a corner lies on two sides at once; what both ends have in common is the side of
    // the edge. For the edge at x = 0, ends with 1 + 4 and 1 + 8 leave 1.
    EXPECT_EQ(start & end, c.side);
    EXPECT_LT((surface->EvalPoint(from) + (surface->EvalPoint(to) - surface->EvalPoint(from)) * 0.5).DistanceTo(c.edge),
              1e-6);
  }
}

TEST_F(Supports, GrowAsFarAsWhatTheRibbonCrosses) {
  VyrBody* const body = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  // The wall stands at x = 14 and runs from y = 2 to y = 14. The ratio of 0.1 alone would lead
  // only to 11, so the limits must follow the wall: up to 14 in both directions, while the low
  // ends stay at 0.
  VyrBody* const wall = Keep(MakeSheet(*factory_, {14, 2, -5}, {0, 12, 0}, {0, 0, 10}));
  VyrFace* const face = CellsOf<VyrFace>(body)[1];
  VyrTopRibSupport support(face, 1, 1, VyrTopRibSupport::kInside);
  VyrEdge* const edge = CellAt<VyrEdge>(body, {10, 5, 0});
  VyrSurLimits grown;
  support.ExtrapolOnBorder(0.1, edge, edge, level_, 3, nullptr, nullptr, ShellOf(body), ShellOf(wall), nullptr, &grown);
  ExpectBox(face->GetSurface(), grown, {0, 0, 0}, {14, 14, 0});
}

TEST_F(Supports, GrowTheirOwnLimitsOnlyTowardsABoxInReach) {
  VyrBody* const body = Keep(MakeSurfaceBody(*factory_, MakeWavySurface(*factory_, 4, 100, 1)));
  VyrFace* const face = CellsOf<VyrFace>(body)[1];
  const VyrSurLimits before = face->GetSurface()->GetMaxLimits();
  VyrTopRibSupport support(face, 1, 1, VyrTopRibSupport::kInside);
  support.SetExtension(before);
  VyrMathBox inside({40, 40, -5}, {60, 60, 5}), acrossBorder({90, 40, -5}, {110, 60, 5});
  // This box lies well within the surface of 100 by 100, so the limits have no reason to grow,
  // whatever the ratio.
  EXPECT_TRUE(before.IsContaining(GetLimits(support, 0.1, true, &inside)));
  // Done on a copy, which keeps the extension, because the last check needs the support as it was.
  // After the call the limits stay put even for a box that crosses the border.
  VyrTopRibSupport fixed(support);
  fixed.ExtendSurfaceOnReducedLimits();
  EXPECT_TRUE(before.IsContaining(GetLimits(fixed, 0.1, true, &acrossBorder)));
  EXPECT_FALSE(before.IsContaining(GetLimits(support, 0.1, true, &acrossBorder)));
}

TEST_F(Supports, GoOnAcrossTheSeamOfACylinder) {
  VyrBody* const body = Keep(MakeCylinder(*factory_, {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, 5, 8));
  VyrFace* const face = CellAt<VyrFace>(body, {0, 4, 4});
  const VyrSurface* const surface = face->GetSurface();
  double lowU, lowV, highU, highV, seam, unused, end;
  // The results come as low u, low v, high u, high v. The lowest and the highest u are the two
  // parameters of the seam.
  surface->GetMaxLimits().GetExtremities(seam, unused, end, unused);
  const VyrTopRibSupport support(face, 1, 1, VyrTopRibSupport::kInside);
  GetLimits(support, 0, false).GetExtremities(lowU, lowV, highU, highV);
  ASSERT_NEAR(lowU, seam, 1e-9);
  // The contact lies on the seam, at the upper corner of the face, whose low u is the seam.
  const VyrSupContact contact(CellAt<VyrVertex>(body, surface->EvalPoint({seam, highV, surface})), face);
  const std::unique_ptr<VyrTopRibSupport> beyond(VyrTopRibSupport::Create(&support, &contact, level_));
  EXPECT_EQ(beyond->GetSolType(), VyrTopRibSupport::kOnBorder);
  GetLimits(*beyond, 0, false).GetExtremities(lowU, lowV, highU, highV);
  // The neighbour across the seam touches it from the other side, so its limits end at the highest
  // u instead of starting at the lowest.
  EXPECT_NEAR(highU, end, 1e-9);
}

TEST_F(Supports, TakeAPlaceInExceptAcrossASeam) {
  VyrBody* const body = Keep(MakeCylinder(*factory_, {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, 5, 8));
  const VyrTopRibSupport support(CellAt<VyrFace>(body, {0, 4, 4}), 1, 1, VyrTopRibSupport::kInside);
  VyrFace* face;
  VyrSurface* surface;
  int orientation;
  VyrSurLimits limits;
  double lowU, lowV, highU, highV, seam, end, unused;
  support.GetGeometry(0, level_, face, surface, orientation, limits, false);
  limits.GetExtremities(lowU, lowV, highU, highV);
  surface->GetMaxLimits().GetExtremities(seam, unused, end, unused);
  ASSERT_NEAR(lowU, seam, 1e-9);
  const struct {
    double at, expectedHigh;
    int isAcross;
  } cases[] = {{highU + 1, highU + 1, 0}, {end, highU, 1}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.at);
    VyrSurParam param(c.at, (lowV + highV) / 2, surface);
    int isAcross = -1;
    support.GetGeometry(0, level_, face, surface, orientation, limits, false, nullptr, &param, &isAcross);
    EXPECT_EQ(isAcross, c.isAcross);
    EXPECT_NEAR(limits.GetHigh().GetU(), c.expectedHigh, 1e-9);
    EXPECT_NEAR(limits.GetLow().GetU(), lowU, 1e-9);
  }
}

TEST_F(Supports, ReachBeyondTheirEdgesAlongTheirOwnSense) {
  VyrEdge* const line = CellsOf<VyrEdge>(Keep(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}})))[1];
  for (const int sense : {1, -1}) {
    SCOPED_TRACE(sense);
    const VyrTopRibSupport support(line, sense, 1, VyrTopRibSupport::kInside);
    VyrEdge* edge;
    VyrEdgeCurve* curve;
    int orientation;
    // Ahead means along the sense of the support. Half of the length 10 is added at x = 10 for
    // sense 1, giving 0 to 15, and at x = 0 for sense -1, giving -5 to 10.
    double behind = 0, ahead = 0.5;
    VyrCrvLimits limits;
    support.GetGeometry(level_, edge, curve, orientation, 0, limits, true, &behind, &ahead);
    EXPECT_NEAR(curve->EvalPoint(limits.GetLow()).GetX(), sense == 1 ? 0 : -5, 1e-9);
    EXPECT_NEAR(curve->EvalPoint(limits.GetHigh()).GetX(), sense == 1 ? 15 : 10, 1e-9);
  }
}

TEST_F(Supports, GrowAcrossTheBorderThatARibbonLeavesBy) {
  const struct {
    VyrMathPoint border;
    VyrMathPoint low, high;
  } cases[] = {{{10, 10, 0}, {0, 0, 0}, {15, 20, 0}},
               {{5, 0, 0}, {0, -10, 0}, {10, 20, 0}},
               {{0, 10, 0}, {-5, 0, 0}, {10, 20, 0}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    VyrBody* const body = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 20, 0}));
    VyrFace* const face = CellsOf<VyrFace>(body)[1];
    VyrTopRibSupport support(face, 1, 1, VyrTopRibSupport::kInside);
    unsigned char done = 0;
    VyrSurLimits grown;
    VyrEdge* const edge = CellAt<VyrEdge>(body, c.border);
    support.ExtrapolOnBorder(0.5, edge, edge, level_, 1.2, nullptr, nullptr, nullptr, nullptr, &done, &grown);
    EXPECT_TRUE(done);
    ExpectBox(face->GetSurface(), grown, c.low, c.high);
  }
  // A corner leads across both of its borders.
  VyrBody* const body = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 20, 0}));
  VyrTopRibSupport support(CellsOf<VyrFace>(body)[1], 1, 1, VyrTopRibSupport::kInside);
  VyrSurLimits grown;
  // The vertex is what the ribbon leaves by, the edge just one of the two that meet there. Still
  // both directions grow, to 15 and to 30.
  support.ExtrapolOnBorder(0.5, CellAt<VyrVertex>(body, {10, 20, 0}), CellAt<VyrEdge>(body, {10, 10, 0}), level_, 1.2,
                           nullptr, nullptr, nullptr, nullptr, nullptr, &grown);
  ExpectBox(CellsOf<VyrFace>(body)[1]->GetSurface(), grown, {0, 0, 0}, {15, 30, 0});
}

TEST_F(Supports, GrowArcsUpToTheWholeCircle) {
  for (const double ratio : {0.1, 0.5}) {
    SCOPED_TRACE(ratio);
    const double angle = 4;
    VyrEdge* const arc = CellsOf<VyrEdge>(Keep(MakeArcs(*factory_, VyrMathAxis(), 5, 1, 1 + angle, 1)))[1];
    VyrCrvLimits limits;
    VyrExtandCrvLimits(level_, arc->GetLimits(), arc->GetCurve()->GetLimits(), ratio, limits, arc->GetCurve());
    // Parameters on the arc are lengths, so dividing by the radius 5 gives the angle.
    const double length = limits.GetHigh().GetParam() - limits.GetLow().GetParam();
    // The low end grows a little further than it must.
    EXPECT_NEAR(length / 5, std::min(angle * (1 + 2 * ratio), Vyr2PI), 0.01 * angle * ratio + 1e-3);
    // The tolerance above would let a little more than a circle pass, which would make the arc
    // overlap itself.
    EXPECT_LE(length / 5, Vyr2PI + 1e-9);
  }
}
