#include <gtest/gtest.h>

#include "BodyMeasures.h"
#include "Cutting.h"
#include "SurfaceSamples.h"
#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrKroContainer.h"
#include "VyrNurbsSurface.h"
#include "VyrTopBooleanOperator.h"
#include "VyrTopCutting.h"

namespace {

void Cut(VyrGeoFactory* f, const char* name, VyrBody* a, VyrBody* b) {
  try {
    std::string s = FindFaults(a) + FindFaults(b);
    if (!s.empty()) printf("%s INPUT %s\n", name, s.c_str());
    VyrTopBooleanOperator op(f);
    VyrBody* c = op.IntersectShells(a, b, nullptr, nullptr, 0, nullptr);
    if (!c) {
      printf("%-22s no contact\n", name);
      return;
    }
    int v, e, fc, vo;
    c->CountCells(v, e, fc, vo);
    printf("%-22s domains %d edges %d length %.4f %s\n", name, c->GetNbDomains(), e, MeasureLength(c),
           FindFaults(c).c_str());
    VyrTopCutting::DesactivateCutting(c);
    for (VyrBody* body : {a, b}) {
      CutCopy copy(body, c);
      printf("    faces %d area %.6f of %.6f:", copy.GetBody()->GetNbCells(2), MeasureArea(copy.GetBody()),
             MeasureArea(body));
      for (auto& pack : copy.GetPacks()) printf(" [%d faces, %.4f, side %d]", pack.faces, pack.area, pack.side);
      std::string faults = FindFaults(copy.GetBody());
      printf("%s%s\n", faults.empty() ? "" : "\n    FAULTS ", faults.c_str());
    }
  } catch (const std::exception& error) {
    printf("%-22s THROWS %s\n", name, error.what());
  }
}

}  // namespace

TEST(Cuts, Look) {
  setvbuf(stdout, nullptr, _IONBF, 0);
  VyrGeoFactory* f = VyrCreateKroContainer();
  const auto axis = [](double x, double y, double z) {
    return VyrMathAxis({x, y, z}, VyrMathVector(1, 0, 0), VyrMathVector(0, 1, 0), VyrMathVector(0, 0, 1));
  };
  Cut(f, "boxes", MakeBox(*f, {0, 0, 0}, 10, 10, 10), MakeBox(*f, {5, 5, 5}, 10, 10, 10));
  Cut(f, "boxes on each other", MakeBox(*f, {0, 0, 0}, 10, 10, 10), MakeBox(*f, {2, 2, 10}, 5, 5, 5));
  Cut(f, "boxes side by side", MakeBox(*f, {0, 0, 0}, 10, 10, 10), MakeBox(*f, {10, 5, 5}, 10, 10, 10));
  Cut(f, "edge on edge", MakeBox(*f, {0, 0, 0}, 10, 10, 10), MakeBox(*f, {10, 10, 0}, 10, 10, 10));
  Cut(f, "corner on corner", MakeBox(*f, {0, 0, 0}, 10, 10, 10), MakeBox(*f, {10, 10, 10}, 10, 10, 10));
  Cut(f, "same box", MakeBox(*f, {0, 0, 0}, 10, 10, 10), MakeBox(*f, {0, 0, 0}, 10, 10, 10));
  Cut(f, "box in corner", MakeBox(*f, {0, 0, 0}, 10, 10, 10), MakeBox(*f, {0, 0, 0}, 5, 5, 5));
  Cut(f, "box and plate", MakeBox(*f, {0, 0, 0}, 10, 10, 10), MakeSheet(*f, {-5, -5, 5}, {20, 0, 0}, {0, 20, 0}));
  Cut(f, "plate on edges", MakeBox(*f, {0, 0, 0}, 10, 10, 10), MakeSheet(*f, {0, 0, 0}, {10, 10, 0}, {0, 0, 10}));
  Cut(f, "cylinder box", MakeCylinder(*f, axis(5, 5, -5), 3, 20), MakeBox(*f, {0, 0, 0}, 10, 10, 10));
  Cut(f, "cylinder corner", MakeCylinder(*f, axis(0, 0, -5), 3, 20), MakeBox(*f, {0, 0, 0}, 10, 10, 10));
  Cut(f, "cylinder touches", MakeCylinder(*f, axis(-3, 5, -5), 3, 20), MakeBox(*f, {0, 0, 0}, 10, 10, 10));
  Cut(f, "cylinders", MakeCylinder(*f, axis(0, 0, -10), 3, 20),
      MakeCylinder(*f, VyrMathAxis({-10, 0, 0}, VyrMathVector(0, 1, 0), VyrMathVector(0, 0, 1), VyrMathVector(1, 0, 0)), 2, 20));
  Cut(f, "cone box", MakeCone(*f, axis(5, 5, 0), 4, 12), MakeBox(*f, {0, 0, 3}, 10, 10, 3));
  Cut(f, "cone apex cut", MakeCone(*f, axis(0, 0, 0), 4, 12), MakeSheet(*f, {0, -10, -5}, {0, 20, 0}, {0, 0, 30}));
  Cut(f, "sphere pole cut", MakeSphere(*f, axis(0, 0, 0), 5), MakeSheet(*f, {0, -10, -10}, {0, 20, 0}, {0, 0, 20}));
  Cut(f, "sphere plate", MakeSphere(*f, axis(0, 0, 0), 5), MakeSheet(*f, {-10, -10, 2}, {20, 0, 0}, {0, 20, 0}));
  Cut(f, "sphere touch", MakeSphere(*f, axis(0, 0, 0), 5), MakeSheet(*f, {-10, -10, 5}, {20, 0, 0}, {0, 20, 0}));
  Cut(f, "torus plate", MakeTorus(*f, axis(0, 0, 0), 6, 2), MakeSheet(*f, {-10, -10, 1}, {20, 0, 0}, {0, 20, 0}));
  Cut(f, "torus upright", MakeTorus(*f, axis(0, 0, 0), 6, 2), MakeSheet(*f, {1, -10, -10}, {0, 20, 0}, {0, 0, 20}));
  Cut(f, "sphere box", MakeSphere(*f, axis(10, 10, 10), 5), MakeBox(*f, {0, 0, 0}, 10, 10, 10));
  Cut(f, "sphere sphere", MakeSphere(*f, axis(0, 0, 0), 5), MakeSphere(*f, axis(3, 2, 1), 4));
  Cut(f, "waves", MakeSurfaceBody(*f, MakeWavySurface(*f, 4), 3, 3), MakeSheet(*f, {-10, -10, 1}, {120, 0, 0}, {0, 120, 0}));
  VyrCloseKroContainer(f);
}
