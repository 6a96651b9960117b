// The shared bodies: counts, borders and signs follow from their shapes.
#include <gtest/gtest.h>

#include "FactoryGuard.h"
#include "SurfaceSamples.h"
#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrNurbsSurface.h"

namespace {
struct Expected {
  const char* name;
  std::function<VyrBody*(VyrGeoFactory&)> make;
  std::vector<int> counts;  // vertices, edges, faces, volumes
  int freeEdges;
};

const VyrMathAxis kAxis;

const Expected kBodies[] = {
    {"sheet",
     [](auto& f) {
       return MakeSheet(f, VyrMathO, {9, 0, 0}, {0, 9, 0});
     },
     {4, 4, 1, 0},
     4},
    {"sheet with hole", [](auto& f) { return MakeHoledSheet(f, 100, 60, 10); }, {6, 6, 1, 0}, 6},
    {"grid", [](auto& f) { return MakeGridShell(f, 3); }, {16, 24, 9, 0}, 12},
    {"wavy sheet", [](auto& f) { return MakeSurfaceBody(f, MakeWavySurface(f), 2, 1); }, {6, 7, 2, 0}, 6},
    {"box", [](auto& f) { return MakeBox(f, VyrMathO, 3, 4, 5); }, {8, 12, 6, 1}, 0},
    {"cylinder", [](auto& f) { return MakeCylinder(f, kAxis, 20, 50); }, {4, 6, 4, 1}, 0},
    {"cone", [](auto& f) { return MakeCone(f, kAxis, 20, 50); }, {3, 4, 3, 1}, 0},
    {"sphere", [](auto& f) { return MakeSphere(f, kAxis, 20); }, {2, 2, 2, 1}, 0},
    {"torus", [](auto& f) { return MakeTorus(f, kAxis, 40, 10); }, {4, 8, 4, 1}, 0},
    {"triangle",
     [](auto& f) {
       return MakePolyline(f, {{0, 0, 0}, {9, 0, 0}, {9, 9, 0}}, true);
     },
     {3, 3, 0, 0},
     3},
    {"half circle", [](auto& f) { return MakeArcs(f, kAxis, 20, 0, 3); }, {3, 2, 0, 0}, 2},
};
}  // namespace

using Bodies = FactoryTest;

TEST_F(Bodies, HaveTheCellsOfTheirShapes) {
  for (const Expected& expected : kBodies) {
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
  }
}
