/*
 * Holds the pieces that the searches work on against the geometry they stand for, then runs two
 * searches on the sample surfaces. CheckPieces halves a view step by step and samples it inside
 * the pieces; surfaces and curves lying on them both reach it through VyrMakeView. The other tests
 * lay a curve into its own surface, and cut the surfaces with a plane to compare the two p-curves
 * that come out.
 */
#include <gtest/gtest.h>

#include "FactoryGuard.h"
#include "SurfaceSamples.h"
#include "VyrConfusionCrvCrv.h"
#include "VyrEdgeCurve.h"
#include "VyrGeoFactory.h"
#include "VyrGeoViews.h"
#include "VyrIntersectionCrvSur.h"
#include "VyrIntersectionSurSurGen.h"
#include "VyrMathPlane.h"
#include "VyrNurbsCurve.h"
#include "VyrNurbsSurface.h"
#include "VyrPLine.h"
#include "VyrPNurbsCurve.h"
#include "VyrPieceTree.h"
#include "VyrPlane.h"
#include "VyrSurface.h"

namespace {

// All searches rest on this: no point leaves the box of its piece or the spread about its tangents, and no derivative
// exceeds its bound.
void CheckPieces(const std::string& name, const std::shared_ptr<const VyrGeoView>& view) {
  SCOPED_TRACE(name);
  // Halving five times gives at most 63 pieces per view (1 + 2 + 4 + ... + 32). Four steps mean
  // five samples in a direction, so a surface piece is tried at 25 points, its corners included.
  constexpr int kSteps = 4, kMostDepth = 5;
  VyrPieceTree tree(view);
  const int n = view->GetDimension();
  std::vector<std::pair<int, int>> open{{VyrPieceTree::kWhole, 0}};
  while (!open.empty()) {
    const auto [index, depth] = open.back();
    open.pop_back();
    const VyrPiece& piece = tree[index];
    // The allowance grows with the parameters: a range of 1e6 in the first direction doubles it
    // from 1e-9 to 2e-9.
    const double rounding = 1e-9 + 1e-15 * piece.range.Size(0);
    for (int i = 0; i <= kSteps; ++i) {
      for (int j = 0; j <= (n > 1 ? kSteps : 0); ++j) {
        const double at[2] = {std::lerp(piece.range.low[0], piece.range.high[0], double(i) / kSteps),
                              std::lerp(piece.range.low[1], piece.range.high[1], double(j) / kSteps)};
        VyrGeoJet jet;
        view->Eval(at, 2, jet);
        ASSERT_TRUE(piece.box.IsContaining(jet.point, rounding));
        // A piece that is not smooth is held to its box alone.
        if (!piece.smooth) continue;
        // The point that the tangents at the middle of the piece predict for these parameters. Its
        // distance from the true point is what the spread has to cover.
        VyrMathPoint flat = piece.middle.point;
        for (int k = 0; k < n; ++k) {
          flat += piece.middle.d[k] * (at[k] - piece.range.Middle(k));
          ASSERT_LE(jet.d[k].Norm(), piece.bounds.d[k] * (1 + 1e-9) + 1e-9);
        }
        for (int k = 0; k < 2 * n - 1; ++k) ASSERT_LE(jet.dd[k].Norm(), piece.bounds.dd[k] * (1 + 1e-9) + 1e-9);
        ASSERT_LE(jet.point.DistanceTo(flat), piece.spread + rounding);
      }
    }
    // At the last depth Split is not called at all. After a split the halves are read through the
    // same reference, so the tree must keep a piece in place while it grows.
    if (depth == kMostDepth || !tree.Split(index)) continue;
    open.push_back({piece.firstHalf, depth + 1});
    open.push_back({piece.secondHalf, depth + 1});
  }
}

class Views : public FactoryTest {};

TEST_F(Views, PiecesHoldTheirInput) {
  std::vector<SurfaceSample> samples = MakeSurfaceSamples(*factory_);
  samples.push_back({"rational octant", MakeRationalOctant(*factory_, 10)});
  for (const SurfaceSample& sample : samples) {
    CheckPieces(sample.name, VyrMakeView(sample.surface));
    // A curve that crosses it aslant, patch after patch.
    const VyrSurLimits limits = sample.surface->GetLimits();
    // On a closed surface another one runs over the seam into the next turn.
    for (const double turn : {0.0, 0.75}) {
      // Three quarters of a period on, a curve from 0.1 to 0.9 of a full turn runs from 0.85 to
      // 1.65 and passes the seam at 1. Where neither direction has a period nothing would move,
      // and the second round is skipped.
      const double moveU = turn * sample.surface->GetPeriod(1), moveV = turn * sample.surface->GetPeriod(2);
      if (turn > 0 && moveU == 0 && moveV == 0) continue;
      std::vector<VyrSurParam> poles;
      for (const auto& [u, v] : {std::pair(0.1, 0.2), {0.3, 0.9}, {0.6, 0.1}, {0.9, 0.7}}) {
        const VyrSurParam pole = limits.GetParam(u, v);
        poles.push_back({pole.GetU() + moveU, pole.GetV() + moveV, sample.surface});
      }
      const double length = poles.front().DistanceTo(poles.back());
      const VyrRawColldouble weights{1, 2, 0.5, 1};
      CheckPieces(
          sample.name + ", curve on it",
          VyrMakeView(Keep(factory_->CreatePNurbsCurve(sample.surface, 3, {0, length}, {4, 4}, poles, &weights))));
    }
  }
}

// The surface is met all along the curve, in one stretch, whatever patches, seams and wrappers lie on the way.
TEST_F(Views, CurvesRunInTheirSurface) {
  for (const SurfaceSample& sample : MakeSurfaceSamples(*factory_)) {
    SCOPED_TRACE(sample.name);
    Keep(sample.surface);
    const VyrSurLimits limits = sample.surface->GetLimits();
    for (const auto& [u, v] : {std::pair(0.8, 0.3), {0.1, 0.8}, {0.7, 0.9}}) {
      const VyrSurParam start = limits.GetParam(0.1, 0.3), end = limits.GetParam(u, v);
      VyrCurve* curve = Keep(factory_->CreatePLine(sample.surface, {start.GetU(), start.GetV(), sample.surface},
                                                   {end.GetU(), end.GetV(), sample.surface}));
      VyrIntersectionCrvSur common(factory_, nullptr, curve, sample.surface);
      EXPECT_EQ(common.GetNumberOfPoints(), 0);
      ASSERT_EQ(common.GetNumberOfCurves(), 1);
      VyrCrvParam low, high;
      common.GetCurveParams(1, low, high);
      EXPECT_EQ(low, curve->GetLimits().GetLow());
      EXPECT_EQ(high, curve->GetLimits().GetHigh());
      EXPECT_NE(Keep(common.GetPCurve()), nullptr);
    }
  }
}

// The p-curves of an intersection are one place in space, however differently the surfaces are parametrised.
TEST_F(Views, CurvesOfAnIntersectionRunTogether) {
  int count = 0;
  for (const SurfaceSample& sample : MakeSurfaceSamples(*factory_)) {
    SCOPED_TRACE(sample.name);
    Keep(sample.surface);
    const VyrSurParam at = sample.surface->GetLimits().GetParam(0.4, 0.45);
    VyrMathVector du, dv;
    sample.surface->EvalFirstDerivatives(at, du, dv);
    // The plane's normal leans from the surface normal by atan(1 / 0.6), about 59 degrees, so at
    // this point the plane cuts through the surface instead of touching it.
    const VyrMathVector aslant = VyrMathDirection(du) + VyrMathDirection(du ^ dv) * 0.6;
    VyrPlane* plane = Keep(factory_->CreatePlane(VyrMathPlane(sample.surface->EvalPoint(at), aslant)));
    VyrIntersectionSurSurGen intersection(factory_, nullptr, sample.surface, plane);
    for (intersection.BeginningCurve(); intersection.NextCurve(); ++count) {
      VyrEdgeCurve* edgeCurve = Keep(intersection.GetEdgeCurve());
      VyrCurve *a = edgeCurve->GetCurve(1), *b = edgeCurve->GetCurve(2);
      const VyrCrvLimits onA = a->GetLimits(), onB = b->GetLimits();
      const std::unique_ptr<VyrConfusionCrvCrv> confusion(
          VyrCreateConfusion(factory_, nullptr, a, b, 1e-3, onA.GetLow(), onA.GetHigh(), onB.GetLow(), onB.GetHigh()));
      EXPECT_EQ(confusion->IsConfused(), 2);
    }
  }
  // The checks stand inside the loop, so a search that finds no curves would otherwise pass.
  EXPECT_GE(count, 15);
}

}  // namespace
