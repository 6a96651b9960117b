// What one question costs on a surface of each kind, and on splines of ever more spans.
#include <benchmark/benchmark.h>

#include "SurfaceSamples.h"
#include "VyrGeoFactory.h"
#include "VyrKroContainer.h"
#include "VyrMathBox.h"
#include "VyrNurbsSurface.h"

namespace {

// Walks over the domain, so that no span or angle stays the same.
template <class Work>
void Walk(benchmark::State& state, const VyrSurface& surface, Work work) {
  // A surface may reach very far or have no end, so the walk is kept to the part of its domain
  // within 200 of the origin.
  VyrSurLimits limits = surface.GetLimits(), near;
  near.SetExtremities(-200, -200, 200, 200);
  limits.SetToIntersection(near);
  double u = 0, v = 0;
  for (auto _ : state) {
    u += 0.3819660112501051, v += 0.2360679774997897;
    // Each comparison gives 1 or 0, so a sum that has reached 1 drops back by 1. The steps are
    // below 1, so one subtraction is enough to keep both fractions from 0 up to 1: u goes 0.382,
    // 0.764, then 1.146, which becomes 0.146.
    u -= u >= 1, v -= v >= 1;
    work(limits.GetParam(u, v));
  }
}

void PointWithSecondDerivatives(benchmark::State& state, const VyrSurface& surface) {
  VyrSurEvalLocal result;
  Walk(state, surface, [&](const VyrSurParam& at) {
    surface.Eval(at, 11, result);
    benchmark::DoNotOptimize(result);
  });
}

void ParameterOfPoint(benchmark::State& state, const VyrSurface& surface) {
  VyrSurParam found;
  Walk(state, surface, [&](const VyrSurParam& at) {
    // The point is pushed about 0.17 away from where it was evaluated, so it is in general off the
    // surface and the search has to find its own foot. The time includes evaluating the point.
    benchmark::DoNotOptimize(surface.GetParam(surface.EvalPoint(at) + VyrMathVector(0.1, 0.1, 0.1), found));
  });
}

void BoxOfPart(benchmark::State& state, const VyrSurface& surface) {
  VyrMathBox box;
  Walk(state, surface, [&](const VyrSurParam& at) {
    // The part is 10 by 10 in parameters, a hundredth of a domain of 100 by 100.
    const VyrSurLimits part(at, {at.GetU() + 10, at.GetV() + 10});
    benchmark::DoNotOptimize(surface.GetBoundingBox(box, &part));
  });
}

// Registered before main; the factory stays until the end of the program.
const bool registered = [] {
  VyrGeoFactory& factory = *VyrCreateKroContainer();
  for (const auto& [name, surface] : MakeSurfaceSamples(factory)) {
    // The lambdas below run long after this loop. They refer to the surface itself, which the open
    // factory keeps, and not to the loop's variables. The name may be a temporary string, because
    // the library copies it.
    const VyrSurface& it = *surface;
    benchmark::RegisterBenchmark(("point and derivatives/" + name).c_str(),
                                 [&it](benchmark::State& state) { PointWithSecondDerivatives(state, it); });
    benchmark::RegisterBenchmark(("parameter of a point/" + name).c_str(),
                                 [&it](benchmark::State& state) { ParameterOfPoint(state, it); });
  }
  // Four times the spans at each step, so a cost that follows the number of spans stands out from
  // one that hardly grows.
  for (const int spans : {4, 16, 64}) {
    const VyrSurface& it = *MakeWavySurface(factory, spans);
    const std::string size = "/nurbs with spans/" + std::to_string(spans);
    benchmark::RegisterBenchmark(("point and derivatives" + size).c_str(),
                                 [&it](benchmark::State& state) { PointWithSecondDerivatives(state, it); });
    benchmark::RegisterBenchmark(("parameter of a point" + size).c_str(),
                                 [&it](benchmark::State& state) { ParameterOfPoint(state, it); });
    benchmark::RegisterBenchmark(("box of a hundredth" + size).c_str(),
                                 [&it](benchmark::State& state) { BoxOfPart(state, it); });
  }
  return true;
}();

}  // namespace
