/*
 * Runs a checker and counts the places it reports, and makes flat polygon sheets to check. Both
 * helpers keep the bodies they get through the fixture.
 */
#pragma once
#include <memory>
#include <utility>
#include <vector>

#include "FactoryGuard.h"
#include "PatchBody.h"
#include "VyrBody.h"
#include "VyrDomain.h"
#include "VyrPlane.h"

// Tests of what finds faults in bodies.
class CheckerTest : public FactoryTest {
protected:
  // The places where a checker finds something: vertex domains and wires.
  template <class Checker>
  std::pair<int, int> FindPlaces(Checker* made) {
    // Takes over the checker, so callers pass a new one and don't delete it.
    const std::unique_ptr<Checker> checker(made);
    checker->SetTopologicalResultMode(1);
    checker->Run();
    VyrBody* const places = checker->GetResult();
    // The logical answer must agree with the body: no body means that nothing was found, which
    // counts as {0, 0}.
    EXPECT_EQ(checker->GetLogicalResult(), places != nullptr);
    if (!places) return {0, 0};
    Keep(places);
    VyrListPtrVyrDomain points, stretches;
    places->GetAllDomains(points, 0, 0);
    places->GetAllDomains(stretches, 1, 1);
    return {points.Size(), stretches.Size()};
  }

  VyrBody* MakePolygonSheet(const std::vector<std::pair<double, double>>& corners) {
    PatchBody patch(*factory_);
    VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO));
    std::vector<VyrSurParam> params;
    for (const auto& [u, v] : corners) params.emplace_back(u, v, plane);
    patch.AddFace(plane, {patch.MakePolygon(plane, params)});
    return Keep(patch.MakeShell());
  }
};
