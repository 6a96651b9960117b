/*
 * Checks which way round the loops of a face run. One check asks about the two domains of a holed
 * sheet's face, where the outer loop must answer 1 and the hole -1. The other builds a loop from
 * two bare half circles on a plane, with no face at all.
 */
#include <gtest/gtest.h>

#include <memory>

#include "FactoryGuard.h"
#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrCrvLimits.h"
#include "VyrFace.h"
#include "VyrLoop.h"
#include "VyrLoopOrientation.h"
#include "VyrMathConstants.h"
#include "VyrPCircle.h"
#include "VyrPlane.h"

namespace {

class LoopOrientation : public FactoryTest {};

TEST_F(LoopOrientation, TellsTheOuterLoopFromTheHole) {
  const VyrBody* const sheet = Keep(MakeHoledSheet(*factory_, 20, 10, 3));
  VyrListPtrVyrCell faces;
  sheet->GetAllCells(faces, 2);
  auto* const face = static_cast<VyrFace*>(faces[1]);
  for (const int i : {1, 2}) {
    const std::unique_ptr<VyrLoopOrientation> turn(
        CreateLoopOrientationOperator(factory_, nullptr, face, face->GetDomain(i)));
    turn->Run();
    EXPECT_EQ(turn->GetResult(), i == 1 ? 1 : -1);
  }
}

TEST_F(LoopOrientation, FollowsCurvesFromEndToEnd) {
  VyrPlane* const plane = Keep(factory_->CreatePlane(VyrMathPlane()));
  // The second half begins at pi, where the first one ends, and ends where the first began, so the
  // two close into a circle.
  VyrPCurve* halves[] = {Keep(factory_->CreatePCircle(plane, {0, 0}, 5, 0, VyrPI)),
                         Keep(factory_->CreatePCircle(plane, {0, 0}, 5, VyrPI, Vyr2PI))};
  VyrCrvLimits limits[] = {halves[0]->GetLimits(), halves[1]->GetLimits()};
  const std::unique_ptr<VyrLoopOrientation> turn(VyrCreateOrientationLoop(factory_, nullptr, 2, halves, limits));
  turn->Run();
  EXPECT_NE(turn->GetResult(), 0);
}

}  // namespace
