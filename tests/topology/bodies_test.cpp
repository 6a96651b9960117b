// The shared bodies: what follows from their shapes must come out of their cells.
#include <gtest/gtest.h>

#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "FactoryGuard.h"
#include "SurfaceSamples.h"
#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrCircle.h"
#include "VyrDomainBorders.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrFaceLocator.h"
#include "VyrKroRunScope.h"
#include "VyrLine.h"
#include "VyrLoop.h"
#include "VyrMathBox.h"
#include "VyrMathConstants.h"
#include "VyrMathPlane.h"
#include "VyrNurbsSurface.h"
#include "VyrPCurve.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrSurface.h"
#include "VyrVertexIterator.h"
#include "WavySheets.h"

namespace {
// A shape with the measures that follow from its formulas. It holds a function and not a body, so
// that each test can build the shape anew in its own factory.
struct Expected {
  const char* name;
  std::function<VyrBody*(VyrGeoFactory&)> make;
  std::vector<int> counts;  // vertices, edges, faces, volumes
  // Edges that bound fewer than two faces. Those of a wire bound none and so all count.
  int freeEdges;
  double length, area, volume;
  VyrMathPoint low, high;
};

const VyrMathAxis kAxis;
// In general position.
const VyrMathAxis kTilted({5, 6, 7}, VyrMathVector(1, 2, 3), VyrMathVector(-2, 1, 0), VyrMathVector(-3, -6, 5));

// Reach of a circle along an axis when its normal has that component.
double Reach(double radius, double normal) {
  // The normal must have length 1. A component of 1 means that the circle lies across the axis and
  // reaches 0 along it, a component of 0 gives the full radius, and 0.6 gives 0.8 of it.
  return radius * std::sqrt(1 - normal * normal);
}

// The NURBS sheet 10 z = x * x, cut along its bottom.
VyrBody* MakeTrough(VyrGeoFactory& factory) {
  // Across x the poles form a parabola: the middle one lies at z = -10, but the surface itself
  // comes down only to z = 0. A bounding box taken from the poles would therefore be too large.
  // Halving the first parameter puts the cut at x = 0.
  const std::vector<VyrMathPoint> poles{{-10, 0, 10},  {0, 0, -10},  {10, 0, 10},
                                        {-10, 30, 10}, {0, 30, -10}, {10, 30, 10}};
  return MakeSurfaceBody(factory, factory.CreateNurbsSurface(2, {0, 30}, {3, 3}, 1, {0, 30}, {2, 2}, poles), 2, 1);
}

VyrBody* MakeHook(VyrGeoFactory& factory) {
  // With these directions the arc starts at (0, -10, 0), where the first line ends, passes (10, 0,
  // 0) and ends at (0, 10, 0), where the second line begins.
  const VyrMathPlane plane(VyrMathO, VyrMathVector(0, -1, 0), VyrMathVector(1, 0, 0));
  return MakeWireBody(
      factory, {factory.CreateLine({-30, -10, 0}, VyrMathPoint(0, -10, 0)), factory.CreateCircle(plane, 10, 0, VyrPI),
                factory.CreateLine({0, 10, 0}, VyrMathPoint(-20, 10, 0))});
}

std::vector<Expected> GetBodies() {
  const double pi = VyrPI;
  const VyrMathVector up = kTilted.GetThirdDirection();
  // The centres of the two ends of the cylinder; for the cone, the centre of the base and the
  // apex.
  const VyrMathPoint c = kTilted.GetOrigin(), e = c + up * 50;
  const VyrMathVector disc(Reach(20, up.GetX()), Reach(20, up.GetY()), Reach(20, up.GetZ()));
  // Length of z = x * x / 10 from -10 to 10, about 29.58. With u = x / 5 it is 10 times the
  // integral of sqrt(1 + u * u) from 0 to 2.
  const double parabola = 10 * std::sqrt(5) + 5 * std::asinh(2);
  const VyrMathVector ball(20, 20, 20), tube(10, 10, 10);
  // The box of the torus is that of its middle circle, of radius 40, widened on all sides by the
  // radius of the tube.
  const VyrMathVector ring(Reach(40, up.GetX()), Reach(40, up.GetY()), Reach(40, up.GetZ()));
  const auto lowest = [](const VyrMathPoint& a, const VyrMathPoint& b) {
    return VyrMathPoint(std::min(a.GetX(), b.GetX()), std::min(a.GetY(), b.GetY()), std::min(a.GetZ(), b.GetZ()));
  };
  const auto highest = [](const VyrMathPoint& a, const VyrMathPoint& b) {
    return VyrMathPoint(std::max(a.GetX(), b.GetX()), std::max(a.GetY(), b.GetY()), std::max(a.GetZ(), b.GetZ()));
  };
  // The counts follow from round shapes being made in halves. The cylinder has two half walls and
  // two ends: 4 half circles of 20 * pi and 2 lines of 50 give its length. The torus has two
  // circles round the tube, 40 * pi together, and two rings of radius 30 and 50, 160 * pi
  // together, each in halves.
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
      {"trough", MakeTrough, {6, 7, 2, 0}, 6, 2 * parabola + 90, 30 * parabola, 0, {-10, 0, 0}, {10, 30, 10}},
      {"lines and arcs", MakeHook, {4, 3, 0, 0}, 3, 50 + 10 * pi, 0, 0, {-30, -10, 0}, {10, 10, 0}},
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

// With those whose measures no formula tells.
std::vector<std::pair<std::string, VyrBody*>> MakeAllBodies(VyrGeoFactory& factory) {
  // The bodies are handed over without Keep. The callers have to keep or remove them.
  std::vector<std::pair<std::string, VyrBody*>> bodies;
  for (const Expected& expected : GetBodies()) bodies.emplace_back(expected.name, expected.make(factory));
  for (VyrBody* sheet : MakeWavySheets(factory, 2, 30, 1)) bodies.emplace_back("wavy sheet", sheet);
  for (VyrBody* sheet : MakeGridOfSheets(factory, 2, 10, 1)) bodies.emplace_back("sheet of a grid", sheet);
  return bodies;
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
    // Counts the faces within this body. An inner edge of a sheet or shell has two, a border edge
    // one.
    for (const VyrCell* edge : edges) freeEdges += edge->GetNbBoundedCells(body) < 2;
    EXPECT_EQ(freeEdges, expected.freeEdges);

    EXPECT_NEAR(MeasureLength(body), expected.length, 1e-6 * expected.length);
    // For wires both the area and the bound are 0, so nothing at all may be measured.
    EXPECT_NEAR(MeasureArea(body), expected.area, 1e-6 * expected.area);
    // The sign tells on which side the matter lies.
    if (expected.volume > 0) {
      // A solid turned inside out would measure a negative volume and fail here.
      EXPECT_NEAR(MeasureVolume(body), expected.volume, 1e-6 * expected.volume);
    }
    VyrMathBox box;
    VyrMathPoint low, high;
    ASSERT_TRUE(body->GetBoundingBox(box));
    box.GetExtremities(low, high);
    // The box has to be tight and not merely large enough: each corner must be met to 1e-6, also
    // for the tilted bodies.
    ExpectNear(low, expected.low);
    ExpectNear(high, expected.high);
    EXPECT_FALSE(body->IsInfinite());
    body->Freeze();
    EXPECT_TRUE(body->IsFrozen());
  }
}

// A step to the left of each border edge, as its loop runs, is inside the face, a step to the right outside.
TEST_F(Bodies, HaveTheFaceToTheLeftOfItsBorder) {
  for (const auto& [name, body] : MakeAllBodies(*factory_)) {
    SCOPED_TRACE(name);
    Keep(body);
    VyrListPtrVyrCell faces;
    body->GetAllCells(faces, 2);
    for (const VyrCell* cell : faces) {
      const auto* const face = static_cast<const VyrFace*>(cell);
      VyrSurParam inner;
      ASSERT_TRUE(face->GetInnerParam(inner));
      // A position of -1 stands for inside, 0 for the border and 1 for outside.
      EXPECT_EQ(VyrLocateInFace(face, inner).position, -1);
      for (int i = 1; i <= face->GetNbDomains(); ++i) {
        for (int j = 1; j <= face->GetDomain(i)->GetNbCells(); ++j) {
          short side = 0;
          auto* const edge = static_cast<VyrEdge*>(face->GetDomain(i)->GetCell(j, &side));
          EXPECT_EQ(edge->GetSideInFace(face), side);
          VyrCrvParam at;
          // A place off the middle. If some curve of the edge were read backwards, 0.4 would come
          // back as 0.6 and the comparison further down would fail.
          at.SetParam(0.4, edge->GetLimits());
          VyrPCurve* const pcurve = edge->GetPCurve(face, side);
          ASSERT_NE(pcurve, nullptr);
          // The pcurve has a parameter of its own, so the place on the edge is converted before it
          // is evaluated.
          const VyrSurParam on = pcurve->EvalSurParam(edge->GetCurve()->ConvertParam(at, pcurve));
          const VyrFacePlace place = VyrLocateInFace(face, on);
          EXPECT_EQ(place.position, 0);
          EXPECT_EQ(place.edge, edge);
          EXPECT_NEAR(place.onEdge.GetParam(), at.GetParam(), 1e-6);

          VyrMathVector tangent, normal;
          ASSERT_TRUE(edge->GetTangent(at, tangent) && face->EvalNormal(on, normal));
          for (int way : {1, -1}) {
            // The product of normal and tangent points to the left of the edge curve: for normal z
            // and tangent x it is y. The factor side turns it round where the loop runs against
            // the curve, and way chooses the left (1) or the right (-1) of the loop.
            const VyrMathPoint aim = face->GetSurface()->EvalPoint(on) + (normal ^ tangent) * (0.01 * side * way);
            VyrSurParam beside;
            face->GetSurface()->GetParam(aim, beside);
            // Where the surface ends at this border, the nearest point to the aim is on the border
            // itself, about 0.01 away, and the place is 0 instead of outside. On a curved surface
            // the step along the tangent also misses, but at a radius of 10 by only 0.000005, far
            // less than 0.009.
            const bool surfaceEnds = way == -1 && face->GetSurface()->EvalPoint(beside).DistanceTo(aim) > 0.009;
            EXPECT_EQ(VyrLocateInFace(face, beside).position, surfaceEnds ? 0 : -way);
          }
        }
      }
    }
  }
}

TEST_F(Bodies, HaveNeighboursThatAnswerEachOther) {
  for (const auto& [name, body] : MakeAllBodies(*factory_)) {
    SCOPED_TRACE(name);
    Keep(body);
    VyrListPtrVyrCell border;
    VyrTopDomainBoundingCells(body, border, 1);
    for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(body)) {
      VyrListPtrVyrCell faces;
      edge->GetBoundedCells(body, faces);
      // The domain's own list of its border and the faces found at the edge must tell the same.
      EXPECT_EQ(border.Locate(edge) > 0, faces.Size() < 2);
      int balance = 0;
      for (int i = 1; i <= faces.Size(); ++i) {
        auto* const face = static_cast<VyrFace*>(faces[i]);
        short inShell = 2;
        ASSERT_TRUE(ShellOf(body)->Owns(face, &inShell));
        // The sign of the face in the shell times that of the edge in the face tells which way the
        // shell runs through the edge. Two faces must cancel out, 1 and -1, while a border edge
        // leaves 1 or -1 and the edge of a wire 0.
        balance += inShell * edge->GetSideInFace(face);
        // The index 3 - i names the other face of a pair: 1 gives 2 and 2 gives 1.
        EXPECT_EQ(face->GetNeighbourCell(edge, body), faces[3 - i]);
        // A step to the next edge of the loop and one back must return to where it began.
        EXPECT_EQ(face->GetNeighbourEdge(face->GetNeighbourEdge(edge), 2, -1), edge);
      }
      EXPECT_EQ(std::abs(balance), faces.Size() % 2) << "a coherent shell runs through each inner edge both ways";
      // What follows needs two faces at each edge, which sheets and wires do not offer.
      if (body->GetDimension() < 3) continue;
      const VyrTopSharpness found =
          edge->GetSharpness(nullptr, static_cast<VyrFace*>(faces[1]), static_cast<VyrFace*>(faces[2]), ShellOf(body));
      // Two faces on the same surface continue each other smoothly, as the halves of a wall do. In
      // these solids two different surfaces always meet in a sharp, convex edge.
      const bool isOneSurface = faces[1]->GetGeometry() == faces[2]->GetGeometry();
      EXPECT_EQ(found.sharpness, isOneSurface ? 2 : 1);
      EXPECT_EQ(found.convexity, isOneSurface ? 0 : 1) << "the matter lies inside";
      VyrCrvParam ends[2];
      edge->GetEndParams(ends[0], ends[1]);
      for (const VyrCrvParam& end : ends) {  // an apex among them
        const double angle =
            edge->EvalSharpness(nullptr, end, static_cast<VyrFace*>(faces[1]), static_cast<VyrFace*>(faces[2]));
        // The angle is also checked at both ends, where smoothness must hold just as it does along
        // the edge.
        EXPECT_EQ(angle < 0.001, isOneSurface);
      }
    }
    for (VyrVertex* const vertex : VyrCellsOf<VyrVertex>(body)) {
      // The walk round the vertex is written down first, so that each face can be compared with
      // what comes before and after it.
      VyrVertexIterator around(vertex, body, nullptr);
      VyrListPtrVyrCell met;
      while (VyrCell* const cell = around.Next()) met.Append(cell);
      int edges = 0;
      for (int i = 1; i <= met.Size(); ++i) {
        edges += met[i]->GetDimension() == 1;
        if (met[i]->GetDimension() != 2) continue;
        // A face must stand between two edges that bound it. The index behind it wraps round: with
        // 6 cells met, place 6 is followed by place 1. The one before does not wrap, so the walk
        // has to begin with an edge.
        EXPECT_TRUE(met[i - 1]->IsBounding(met[i]) && met[i % met.Size() + 1]->IsBounding(met[i]));
      }
      // The walk must meet each edge at the vertex, and none twice.
      EXPECT_EQ(edges, vertex->GetNbBoundedCells(body));
    }
  }
}

// One vertex is touched, or all is copied. The copy measures the same when the frozen original has gone.
TEST_F(Bodies, AreDuplicatedAndOutlivedByTheirCopies) {
  for (const bool isFull : {false, true}) {
    for (const auto& [name, body] : MakeAllBodies(*factory_)) {
      SCOPED_TRACE(name);
      body->Freeze();
      // Taken now, because the original is removed below and the copy is compared with these
      // numbers.
      const double length = MeasureLength(body), area = MeasureArea(body), volume = MeasureVolume(body);
      VyrVertex* const touched = VyrCellsOf<VyrVertex>(body)[1];
      // Without full duplication this mark decides what is copied: the vertex and the cells it is
      // in. In a box these are three edges, three faces and the volume, while the rest is shared
      // by both bodies.
      touched->Touch(body);
      VyrBody* const copy = Keep(factory_->CreateBody());
      VyrSmartBodyDuplicator duplicator(factory_, nullptr, body, copy);
      duplicator.SetFullDuplication(isFull);
      duplicator.Run();
      VyrListPtrVyrCell cells, images;
      body->GetAllCells(cells);
      copy->GetAllCells(images);
      ASSERT_EQ(images.Size(), cells.Size());
      for (int i = 1; i <= cells.Size(); ++i) {
        // Both lists run in the same order, so cell i and image i belong together. A shared cell
        // is its own image and may not be changed in the copy.
        const bool isNew = isFull || touched->IsIn(cells[i]);
        EXPECT_EQ(duplicator.GetImage(cells[i]), images[i]);
        EXPECT_EQ(images[i] != cells[i], isNew);
        EXPECT_EQ(images[i]->CanBeChangedIn(copy), isNew);
      }
      EXPECT_EQ(copy->IsPolyhedral(), body->IsPolyhedral());
      // The harder case is the partial copy, which still uses cells of the body that is removed
      // here. They have to survive for the copy.
      factory_->Remove(body);
      // The touched vertex has an image of its own in the copy, so nothing holds the old one any
      // longer.
      EXPECT_TRUE(touched->IsDeleted());
      EXPECT_NEAR(MeasureLength(body), length, 1e-9) << "what is removed stays readable";
      { const VyrKroRunScope run; }
      { const VyrKroRunScope run; }
      // From here on only the copy is asked, since two run scopes have been opened and closed
      // after the removal.
      copy->Freeze();
      EXPECT_EQ(FindFaults(copy), "");
      EXPECT_NEAR(MeasureLength(copy), length, 1e-9);
      EXPECT_NEAR(MeasureArea(copy), area, 1e-9);
      EXPECT_NEAR(MeasureVolume(copy), volume, 1e-9);
    }
  }
}
