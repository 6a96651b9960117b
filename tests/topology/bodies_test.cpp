// The shared bodies: what follows from their shapes must come out of their cells.
#include <gtest/gtest.h>

#include "BodyMeasures.h"
#include "FactoryGuard.h"
#include "SurfaceSamples.h"
#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrFaceLocator.h"
#include "VyrLoop.h"
#include "VyrMathBox.h"
#include "VyrMathConstants.h"
#include "VyrNurbsSurface.h"
#include "VyrPCurve.h"
#include "VyrSurface.h"

namespace {
struct Expected {
  const char* name;
  std::function<VyrBody*(VyrGeoFactory&)> make;
  std::vector<int> counts;  // vertices, edges, faces, volumes
  int freeEdges;
  double length, area, volume;
  VyrMathPoint low, high;
};

const VyrMathAxis kAxis;
// In general position.
const VyrMathAxis kTilted({5, 6, 7}, VyrMathVector(1, 2, 3), VyrMathVector(-2, 1, 0), VyrMathVector(-3, -6, 5));

// Reach of a circle along an axis when its normal has that component.
double Reach(double radius, double normal) {
  return radius * std::sqrt(1 - normal * normal);
}

std::vector<Expected> GetBodies() {
  const double pi = VyrPI;
  const VyrMathVector up = kTilted.GetThirdDirection();
  const VyrMathPoint c = kTilted.GetOrigin(), e = c + up * 50;
  const VyrMathVector disc(Reach(20, up.GetX()), Reach(20, up.GetY()), Reach(20, up.GetZ()));
  const VyrMathVector ball(20, 20, 20), tube(10, 10, 10);
  const VyrMathVector ring(Reach(40, up.GetX()), Reach(40, up.GetY()), Reach(40, up.GetZ()));
  const auto lowest = [](const VyrMathPoint& a, const VyrMathPoint& b) {
    return VyrMathPoint(std::min(a.GetX(), b.GetX()), std::min(a.GetY(), b.GetY()), std::min(a.GetZ(), b.GetZ()));
  };
  const auto highest = [](const VyrMathPoint& a, const VyrMathPoint& b) {
    return VyrMathPoint(std::max(a.GetX(), b.GetX()), std::max(a.GetY(), b.GetY()), std::max(a.GetZ(), b.GetZ()));
  };
  return {
      {"sheet",
       [](auto& f) {
         return MakeSheet(f, VyrMathO, {9, 0, 0}, {0, 8, 0});
       },
       {4, 4, 1, 0},
       4,
       34,
       72,
       0,
       {0, 0, 0},
       {9, 8, 0}},
      {"sheet with hole",
       [](auto& f) { return MakeHoledSheet(f, 100, 60, 10); },
       {6, 6, 1, 0},
       6,
       320 + 20 * pi,
       6000 - 100 * pi,
       0,
       {0, 0, 0},
       {100, 60, 0}},
      {"grid", [](auto& f) { return MakeGridShell(f, 3); }, {16, 24, 9, 0}, 12, 240, 900, 0, {0, 0, 0}, {30, 30, 0}},
      {"box",
       [](auto& f) {
         return MakeBox(f, {1, 2, 3}, 3, 4, 5);
       },
       {8, 12, 6, 1},
       0,
       48,
       94,
       60,
       {1, 2, 3},
       {4, 6, 8}},
      {"cylinder",
       [](auto& f) { return MakeCylinder(f, kTilted, 20, 50); },
       {4, 6, 4, 1},
       0,
       80 * pi + 100,
       2800 * pi,
       20000 * pi,
       lowest(c - disc, e - disc),
       highest(c + disc, e + disc)},
      {"cone",
       [](auto& f) { return MakeCone(f, kTilted, 20, 50); },
       {3, 4, 3, 1},
       0,
       40 * pi + 2 * std::hypot(20, 50),
       400 * pi + 20 * pi * std::hypot(20, 50),
       20000 * pi / 3,
       lowest(c - disc, e),
       highest(c + disc, e)},
      {"sphere",
       [](auto& f) { return MakeSphere(f, kTilted, 20); },
       {2, 2, 2, 1},
       0,
       40 * pi,
       1600 * pi,
       32000 * pi / 3,
       c - ball,
       c + ball},
      {"torus",
       [](auto& f) { return MakeTorus(f, kTilted, 40, 10); },
       {4, 8, 4, 1},
       0,
       2 * 20 * pi + 160 * pi,
       1600 * pi * pi,
       8000 * pi * pi,
       c - ring - tube,
       c + ring + tube},
      {"triangle",
       [](auto& f) {
         return MakePolyline(f, {{0, 0, 0}, {9, 0, 0}, {9, 9, 0}}, true);
       },
       {3, 3, 0, 0},
       3,
       18 + std::sqrt(162),
       0,
       0,
       {0, 0, 0},
       {9, 9, 0}},
      {"arcs",
       [](auto& f) { return MakeArcs(f, kAxis, 20, 0, 3); },
       {3, 2, 0, 0},
       2,
       60,
       0,
       0,
       {20 * std::cos(3), 0, 0},
       {20, 20, 0}},
  };
}

void ExpectNear(const VyrMathPoint& a, const VyrMathPoint& b) {
  EXPECT_LT(a.DistanceTo(b), 1e-6);
}
}  // namespace

using Bodies = FactoryTest;

TEST_F(Bodies, AgreeWithTheirShapes) {
  for (const Expected& expected : GetBodies()) {
    SCOPED_TRACE(expected.name);
    VyrBody* const body = Keep(expected.make(*factory_));
    int counts[4];
    body->CountCells(counts[0], counts[1], counts[2], counts[3]);
    EXPECT_EQ(std::vector<int>(counts, counts + 4), expected.counts);
    VyrListPtrVyrCell edges;
    body->GetAllCells(edges, 1);
    int freeEdges = 0;
    for (const VyrCell* edge : edges) freeEdges += edge->GetNbBoundedCells(body) < 2;
    EXPECT_EQ(freeEdges, expected.freeEdges);

    EXPECT_NEAR(MeasureLength(body), expected.length, 1e-6 * expected.length);
    EXPECT_NEAR(MeasureArea(body), expected.area, 1e-6 * expected.area);
    // The sign tells on which side the matter lies.
    if (expected.volume > 0) {
      EXPECT_NEAR(MeasureVolume(body), expected.volume, 1e-6 * expected.volume);
    }
    VyrMathBox box;
    VyrMathPoint low, high;
    ASSERT_TRUE(body->GetBoundingBox(box));
    box.GetExtremities(low, high);
    ExpectNear(low, expected.low);
    ExpectNear(high, expected.high);
    EXPECT_FALSE(body->IsInfinite());
    body->Freeze();
    EXPECT_TRUE(body->IsFrozen());
  }
}

// A step to the left of each border edge, as its loop runs, is inside the face, a step to the right outside.
TEST_F(Bodies, HaveTheFaceToTheLeftOfItsBorder) {
  for (const Expected& expected : GetBodies()) {
    SCOPED_TRACE(expected.name);
    VyrBody* const body = Keep(expected.make(*factory_));
    VyrListPtrVyrCell faces;
    body->GetAllCells(faces, 2);
    for (const VyrCell* cell : faces) {
      const auto* const face = static_cast<const VyrFace*>(cell);
      VyrSurParam inner;
      ASSERT_TRUE(face->GetInnerParam(inner));
      EXPECT_EQ(VyrLocateInFace(face, inner).position, -1);
      for (int i = 1; i <= face->GetNbDomains(); ++i) {
        for (int j = 1; j <= face->GetDomain(i)->GetNbCells(); ++j) {
          short side = 0;
          auto* const edge = static_cast<VyrEdge*>(face->GetDomain(i)->GetCell(j, &side));
          EXPECT_EQ(edge->GetSideInFace(face), side);
          VyrCrvParam at;
          at.SetParam(0.4, edge->GetLimits());
          VyrPCurve* const pcurve = edge->GetPCurve(face, side);
          ASSERT_NE(pcurve, nullptr);
          const VyrSurParam on = pcurve->EvalSurParam(edge->GetCurve()->ConvertParam(at, pcurve));
          const VyrFacePlace place = VyrLocateInFace(face, on);
          EXPECT_EQ(place.position, 0);
          EXPECT_EQ(place.edge, edge);
          EXPECT_NEAR(place.onEdge.GetParam(), at.GetParam(), 1e-6);

          VyrMathVector tangent, normal;
          ASSERT_TRUE(edge->GetTangent(at, tangent) && face->EvalNormal(on, normal));
          for (int way : {1, -1}) {
            VyrSurParam beside;
            face->GetSurface()->GetParam(face->GetSurface()->EvalPoint(on) + (normal ^ tangent) * (0.01 * side * way),
                                         beside);
            EXPECT_EQ(VyrLocateInFace(face, beside).position, -way);
          }
        }
      }
    }
  }
}
