/*
 * Throws an error, adds parameters and a diagnosis while it is caught, and raises a clone of it
 * later, to see that nothing is lost on the way.
 */
#include <gtest/gtest.h>

#include "VyrErrors.h"
#include "VyrKroDiagnosis.h"

TEST(Errors, KeptErrorLeavesWithItsClassPlaceAndDiagnoses) {
  std::unique_ptr<VyrError> kept;
  // The place expected is the line of the throw, two below this one; a line put between them
  // breaks the test.
  const unsigned line = __LINE__ + 2;
  try {
    throw VyrTopOpInError(33, "TopOpInNotPlanar_ERR_5001");
  } catch (VyrError& error) {
    VyrRef<VyrKroDiagnosis> diagnosis = VyrRef<VyrKroDiagnosis>::Adopt(new VyrKroDiagnosis("Warning"));
    error.SetNLSParameters(2, "1 / 2", "VyrFace");
    error.AppendDiagnosis(diagnosis.get());
    // The caught error ends with this handler, so the clone must carry all by itself.
    kept = error.Clone();
  }
  try {
    kept->Raise();
  } catch (const VyrTopOpInError& error) {
    EXPECT_EQ(error.GetIdentifier(), 33);
    EXPECT_EQ(error.GetPlace().line(), line);
    EXPECT_STREQ(error.GetMsgId(), "TopOpInNotPlanar_ERR_5001");
    EXPECT_STREQ(error.GetNLSParameter(2), "VyrFace");
    EXPECT_EQ(error.GetNLSParameter(3), nullptr);
    EXPECT_TRUE(error.IsAKindOf("VyrKroInputError"));
    EXPECT_TRUE(error.IsAKindOf("VyrError"));
    EXPECT_FALSE(error.IsAKindOf("VyrKroInternalError"));
    EXPECT_FALSE(error.IsEmpty());
    return;
  }
  FAIL() << "the error lost its class";
}
