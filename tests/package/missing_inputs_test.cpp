/*
 * Calls makers of operators with a null body among their inputs and checks two things for each: no
 * operator comes back, and the number from VyrGetNbKronull goes up. The calls run through one
 * helper, which reads the number just before and just after. Nothing is run, as there is no
 * operator to run.
 */
#include "CellsTest.h"
#include "QuillonAnalysis.h"
#include "QuillonBodies.h"
#include "QuillonCuts.h"
#include "QuillonJoin.h"
#include "QuillonProjection.h"
#include "TestBodies.h"
#include "VyrKronull.h"

using MissingInputs = CellsTest;

// A result that is null goes on to the next maker, which gives no operator: a tester is told where that began.
TEST_F(MissingInputs, AreToldWhereNoOperatorComes) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, VyrMathO, {10, 0, 0}, {0, 10, 0}));
  VyrBody* const none = nullptr;
  // One good sheet and one null: a single gap in the list must be enough for the join to be
  // refused.
  VyrListPtrVyrBody sheets{sheet, none};
  // Takes the call as a lambda, so that the number can be read before the maker starts. The name
  // is printed on failure, since the checks for all makers stand on the same lines.
  const auto expectTold = [](const char* maker, const auto& make) {
    // The number is not set back between calls, so only its growth tells something about this one.
    const long before = VyrGetNbKronull();
    EXPECT_FALSE(make()) << maker;
    EXPECT_GT(VyrGetNbKronull(), before) << maker;
  };
  expectTold("trim", [&] {
    return VyrCreateTopTrimShell(factory_, &data_, sheet, none, POSITIVE_POSITIVE_SIDE, NO_EXTRAPOLATION);
  });
  // Here both wires are null, while the trim above still has one good body.
  expectTold("trim of wires",
             [&] { return VyrCreateTopTrimWire(factory_, &data_, none, none, POSITIVE_POSITIVE_SIDE); });
  expectTold("split", [&] {
    return VyrCreateTopSplitShell(factory_, &data_, sheet, none, POSITIVE_POSITIVE_SIDE, NO_EXTRAPOLATION);
  });
  expectTold("join", [&] { return VyrCreateTopAssemble(factory_, &data_, &sheets); });
  expectTold("intersection", [&] { return VyrCreateTopIntersect(factory_, &data_, sheet, none); });
  expectTold("projection", [&] { return VyrCreateTopProject(factory_, &data_, none, sheet, nullptr); });
  expectTold("least distance",
             [&] { return VyrCreateDistanceMinTopo(factory_, &data_, sheet, none, VyrSkillAdvanced); });
  expectTold("distance", [&] { return VyrCreateDistanceBodyBodyOp(factory_, &data_, sheet, none); });
  expectTold("deviation", [&] { return VyrCreateDistanceBodyBodyLight(factory_, &data_, sheet, none); });
  expectTold("distance of a point", [&] { return VyrCreateDistancePointBody(none, &data_); });
  expectTold("check", [&] { return VyrCreateBodyChecker(factory_, &data_, none, nullptr); });
  expectTold("triangles", [&] { return VyrKroCreateTessBody(none, nullptr, VyrKroTessellateParam(0.1)); });
}
