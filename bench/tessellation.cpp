// Triangles of one wavy face ever finer, of ever more faces, and of one with ever more holes: the time for one triangle
// stays the same.
#include <benchmark/benchmark.h>

#include "PatchBody.h"
#include "SurfaceSamples.h"
#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrGeoFactory.h"
#include "VyrIPolyMesh.h"
#include "VyrKroContainer.h"
#include "VyrMathConstants.h"
#include "VyrNurbsSurface.h"
#include "VyrPlane.h"
#include "VyrRef.h"
#include "VyrTessPolyMeshTessellator.h"
#include "VyrTessSettings.h"

namespace {
// Meshes one body again and again and reports the time for each triangle, which lets runs of very
// different size be compared. The benchmarks differ in what makes the mesh grow: a finer tolerance
// on one face, more faces, or more holes in one face. Each builds its body before calling
// Tessellate and closes the factory after it. Every iteration fills a new mesh, so no triangles
// are carried over.
void Tessellate(benchmark::State& state, VyrBody* body, const VyrTessSettings& settings) {
  int triangles = 0;
  for (auto _ : state) {
    const VyrRef<VyrIPolyMesh> mesh = VyrRef<VyrIPolyMesh>::Adopt(new VyrIPolyMesh);
    VyrTessPolyMeshTessellator().Compute(settings, 1, body, mesh.get(), nullptr, nullptr);
    triangles = mesh->GetNbTriangles();
  }
  state.counters["triangles"] = triangles;
  state.counters["per triangle"] =
      benchmark::Counter(triangles, benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

void OneFace(benchmark::State& state) {
  VyrGeoFactory* factory = VyrCreateKroContainer();
  VyrBody* body = MakeSurfaceBody(*factory, MakeWavySurface(*factory, 8));
  Tessellate(state, body, VyrTessSettings(1.0 / static_cast<double>(state.range(0)), VyrMathInfinite, VyrPIBY4));
  VyrCloseKroContainer(factory);
}
// The multiplier must be set before the range that uses it. The arguments 1, 10, 100, 1000 and
// 10000 make the tolerance 1 down to 0.0001.
BENCHMARK(OneFace)->RangeMultiplier(10)->Range(1, 10000)->Unit(benchmark::kMillisecond);

void ManyFaces(benchmark::State& state) {
  VyrGeoFactory* factory = VyrCreateKroContainer();
  VyrBody* body = MakeGridShell(*factory, static_cast<int>(state.range(0)));
  Tessellate(state, body, VyrTessSettings(0.1, VyrMathInfinite, VyrPIBY4));
  VyrCloseKroContainer(factory);
}
BENCHMARK(ManyFaces)->Arg(10)->Arg(32)->Arg(100)->Unit(benchmark::kMillisecond);

void ManyHoles(benchmark::State& state) {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  VyrPlane* const plane = factory->CreatePlane(VyrMathPlane(VyrMathO));
  PatchBody parts(*factory);
  const int count = static_cast<int>(state.range(0));
  const double side = 10 * count;
  std::vector<PatchBody::Loop> loops{parts.MakePolygon(plane, {{0, 0}, {side, 0}, {side, side}, {0, side}})};
  for (int i = 0; i < count * count; ++i) {
    // Whole-number division gives the column before the result is scaled: with count = 10, hole 27
    // starts at (23, 73) and ends at (27, 77). A margin of 3 all round keeps the holes apart.
    const double u = i / count * 10 + 3, v = i % count * 10 + 3;
    // The corners turn the other way from those of the outer square, as befits a hole.
    loops.push_back(parts.MakePolygon(plane, {{u, v}, {u, v + 4}, {u + 4, v + 4}, {u + 4, v}}));
  }
  parts.AddFace(plane, loops);
  Tessellate(state, parts.MakeShell(), VyrTessSettings(0.1, VyrMathInfinite, VyrPIBY4));
  VyrCloseKroContainer(factory);
}
BENCHMARK(ManyHoles)->Arg(10)->Arg(32)->Arg(100)->Unit(benchmark::kMillisecond);
}  // namespace
