// All that a host needs who loads the library by name.
#include "QuillonInterfaces.h"

// Test support comes after it.
#include "FactoryGuard.h"

using HostOfInterfaces = FactoryTest;

// A line 5 above a floor is projected there, but does not lie there.
TEST_F(HostOfInterfaces, NamesAllChoicesAndAnswers) {
  void* found = nullptr;
  // The interface comes back as an untyped pointer, so the assertion has to pass before the cast
  // below may use it.
  ASSERT_EQ(VyrCreateClassInstance("VyrKroObjectBuilder", IID_VyrIPGMQloLightItfBldr, &found), S_OK);
  const auto builder = VyrRef<VyrIPGMQloLightItfBldr>::Adopt(static_cast<VyrIPGMQloLightItfBldr*>(found));
  const auto level = VyrRef<VyrSoftwareConfiguration>::Adopt(VyrCreateSoftwareConfiguration());
  VyrTopData data(level.get());
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO));
  const VyrSurLimits limits({0, 0, plane}, {10, 10, plane});
  VyrBody* const floor = Keep(builder->VyrCreateSkin(factory_, &data, plane, &limits));
  VyrCurve* curve = factory_->CreateLine(VyrMathPoint(1, 1, 5), VyrMathPoint(4, 5, 5));
  VyrCrvLimits whole = curve->GetLimits();
  short sense = 1;
  VyrBody* const line = Keep(builder->VyrCreateWire(factory_, &data, 1, &curve, &whole, &sense));

  // The same line and floor are projected in both contexts. The line runs from (1, 1) to (4, 5) at
  // height 5, over the inside of the floor, so PROJECTION gives a body. POSAGE asks for a line
  // that lies on the floor already and has to give null.
  for (const VyrHybProjectionContext context : {PROJECTION, POSAGE}) {
    const auto projection =
        VyrRef<VyrIPGMHybProject>::Adopt(builder->VyrPGMCreateTopProject(factory_, &data, line, floor, nullptr));
    projection->SetContext(context);
    projection->Run();
    EXPECT_EQ(Keep(projection->GetResult()) != nullptr, context == PROJECTION);
  }
  const auto layDown =
      VyrRef<VyrIPGMLayDownOperator>::Adopt(builder->VyrPGMCreateLayDownOperator(factory_, &data, line, floor));
  layDown->Run();
  // The line stays 5 above the floor over its whole length, so no part of it can be laid down.
  // That is an ordinary answer, read from the diagnostic, and must not bring a warning as well.
  EXPECT_EQ(layDown->GetDiagnostic(), NoLayDown);
  EXPECT_EQ(std::unique_ptr<VyrError>(layDown->GetWarning()), nullptr);
  const auto distance =
      VyrRef<VyrIPGMDistanceBodyBody>::Adopt(builder->VyrPGMCreateDistanceBodyBodyOp(factory_, &data, line, floor));
  distance->SetDistanceType(VyrDistanceBodyBody::Minimum);
  distance->Run();
  EXPECT_NEAR(distance->GetDistance(), 5, 1e-9);

  // This floor spans x from 10 to 20 and y from 2 to 8. It touches the first one only along x = 10
  // between y = 2 and y = 8, so one entry is expected.
  const VyrSurLimits besideLimits({10, 2, plane}, {20, 8, plane});
  VyrListPtrVyrBody floors{floor, Keep(builder->VyrCreateSkin(factory_, &data, plane, &besideLimits))};
  const auto search = VyrRef<VyrIPGMTopCoincidentEdgesFinder>::Adopt(
      builder->VyrPGMCreateTopCoincidentEdgesFinder(factory_, &data, &floors));
  search->Run();
  VyrListPtrVyrCEFCoincidentEdges borders;
  search->GetCoincidentEdges(borders);
  ASSERT_EQ(borders.Size(), 1);
  // Lists count from 1, so this is the first and only entry. The test has to delete it.
  const std::unique_ptr<VyrCEFCoincidentEdges> border(borders[1]);
  const std::unique_ptr<VyrMathAdvancedBox> box(
      builder->ComputeTopoAdvancedBox(level.get(), Keep(border->GetWireBody())));
  // The middle of the common stretch: y = (2 + 8) / 2 = 5 at x = 10.
  EXPECT_TRUE(box->IsContaining({10, 5, 0}, 0.01));
}
