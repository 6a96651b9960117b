#include "CellsTest.h"
#include "TestBodies.h"
#include "ThicknessErrors.h"
#include "VyrErrors.h"
#include "VyrGMBaseInfra.h"
#include "VyrKroDiagnosis.h"

namespace {

using ErrorLocationTest = CellsTest;

// Each faulty cell is shown by a body of its own, and the body that it comes from stays whole.
TEST_F(ErrorLocationTest, ShowsCellsInBodiesOfTheirOwn) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 20, 30));
  const VyrListPtrVyrCell cells{CellAt<VyrFace>(box, {5, 10, 30}), CellAt<VyrEdge>(box, {0, 0, 15}),
                                CellAt<VyrVertex>(box, {0, 0, 0})};
  const auto diagnosis = VyrRef<VyrKroDiagnosis>::Adopt(new VyrKroDiagnosis("TopOpInFlexible_ERR_8721"));
  EXPECT_NE(VyrGMBaseInfra::SetLocationToError(level_, factory_, diagnosis.get(), {}), 0);
  ASSERT_EQ(VyrGMBaseInfra::SetLocationToError(level_, factory_, diagnosis.get(), cells), 0);
  VyrListPtrVyrBody located, others;
  diagnosis->GetLocation(located, others);
  ASSERT_EQ(located.Size(), 3);
  for (int i = 1; i <= 3; ++i) EXPECT_EQ(Keep(located[i])->GetDomain(1)->GetCell(1), cells[i]);
  EXPECT_EQ(box->GetNbCells(2), 6);
}

// Other modules throw by these functions, and rely on it that none of them comes back.
TEST_F(ErrorLocationTest, ThrowsWithTheCallersPlaceOrWithout) {
  VyrTopOpInError given("TopOpInNull");
  const std::pair<std::function<void()>, const char*> cases[] = {
      {[&] { VyrErrThrower(&given); }, "TopOpInNull"},
      {[] { VyrErrThrower(nullptr); }, "TopOpIntShell"},
      {[] { VyrThrowForNullPointerThickness(1, "caller"); }, "TopOpIntShell"},
      {[] { VyrhkbftierThrowErr(1, "caller", 13, "Shell", &VyrErrThrower); }, "TopOpIntShell"},
      {[] { VyrhkbftierThrowInputErr(1, "caller", 51, "Null", nullptr); }, "TopOpInNull"}};
  for (const auto& [call, key] : cases) EXPECT_EQ(GetErrorOf(call), key);
}

}  // namespace
