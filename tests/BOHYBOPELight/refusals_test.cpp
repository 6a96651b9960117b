/*
 * Feeds shell and wire operators input that they must refuse, and checks the error each one
 * throws. One test runs a table of calls whose errors share a message key, so the text tells them
 * apart; the other cuts with two overlapping slots and expects a key of its own. Input bodies come
 * from the fixture's factory, and a call that is not refused is recorded as a failure without
 * ending the test.
 */
#include <cmath>

#include "HybridFactories.h"
#include "HybridTest.h"
#include "SplitFactories.h"
#include "TestBodies.h"
#include "TrimFactories.h"
#include "VyrCreateTopAssemble.h"
#include "VyrError.h"
#include "VyrExtrapolWireToShellBoundary.h"
#include "VyrHybAssemble.h"
#include "VyrHybBoundary.h"
#include "VyrHybIntersect.h"
#include "VyrHybSplit.h"
#include "VyrHybTrim.h"
#include "VyrRemoveLocated.h"
#include "VyrSolidSphere.h"

namespace {

class Refusals : public HybridTest {};

// One key stands for many reasons.
TEST_F(Refusals, TellTheirReason) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  // Stands upright at x = 50 while the sheet ends at x = 10, so the two cannot meet.
  VyrBody* const far = Keep(MakeSheet(*factory_, {50, 0, -5}, {0, 10, 0}, {0, 0, 10}));
  const VyrListPtrVyrBody grid = MakeGridOfSheets(*factory_, 2);
  for (VyrBody* const square : grid) Keep(square);
  VyrBody* const polySheet = Keep(factory_->CreatePolyBody({{0, 0, 0}, {10, 0, 0}, {0, 10, 0}}, {{0, 1, 2}}));
  VyrBody* const polyFar = Keep(factory_->CreatePolyBody({{50, 0, -5}, {50, 10, 0}, {50, 0, 10}}, {{0, 1, 2}}));
  VyrBody* const line = Keep(MakePolyline(*factory_, {{0, 0, 0}, {9, 0, 0}}));
  VyrSolidSphere ball(factory_, NewData(), {0, 0, 0}, 5);
  VyrBody* const solid = Keep(ball.GetResult());
  // Takes ownership of the operator, which is therefore deleted also when Run throws. An error
  // thrown while the operator is created reaches the same handler, as the argument is evaluated
  // inside act.
  const auto run = [](VyrTopOperator* made) { std::unique_ptr<VyrTopOperator>(made)->Run(); };
  const struct {
    const char* reason;
    std::function<void()> act;
  } rows[] = {
      {"the splitting body does not cut the shell",
       [&] { run(VyrCreateTopSplitShell(factory_, NewData(), sheet, far, POSITIVE_POSITIVE_SIDE, NO_EXTRAPOLATION)); }},
      {"the bodies do not cut each other",
       [&] { run(VyrCreateTopTrimShell(factory_, NewData(), sheet, far, POSITIVE_POSITIVE_SIDE, NO_EXTRAPOLATION)); }},
      {"the bodies do not cut each other",
       [&] {
         // Triangles get the reason that trimming gives above, not the one for splitting two
         // sheets, so the expected text depends on the kind of body too.
         run(VyrCreateTopSplitShell(factory_, NewData(), polySheet, polyFar, POSITIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
       }},
      {"both bodies must be shells; give the shell of a volume",
       [&] {
         run(VyrCreateTopTrimShell(factory_, NewData(), solid, sheet, POSITIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
       }},
      {"the same body is given twice", [&] { run(VyrCreateTopIntersect(factory_, NewData(), sheet, sheet)); }},
      {"the bodies have different dimensions",
       [&] { run(VyrCreateTopTrim(factory_, NewData(), sheet, 1, line, 1, nullptr)); }},
      {"no edge of the border is given to start from",
       [&] { run(VyrCreateTopBoundary(factory_, NewData(), sheet, nullptr, nullptr, POINT_CONTINUITY)); }},
      {"the chosen domain is not one of the body",
       [&] { run(VyrCreateTopBoundary(factory_, NewData(), sheet, line->GetDomain(1), nullptr, NO_CONTINUITY)); }},
      {"one wire and one shell are needed, in this order",
       [&] { run(VyrCreateExtrapolWireToShellBoundary(factory_, NewData(), sheet, line, DYN_TANGENT_DIRECTION)); }},
      {"all faces are smaller than the tolerance of the join",
       [&] {
         // The factory takes the address of a list that is not const, so each row that joins
         // passes its own copy of the grid.
         VyrListPtrVyrBody sheets = grid;
         VyrHybAssemble* const join = VyrCreateTopAssemble(factory_, NewData(), &sheets);
         join->SetTolerance(100);
         run(join);
       }},
      {"the tolerance is not a number",
       [&] {
         // Run is not called here: the refusal has to come by the time the tolerance is set.
         VyrListPtrVyrBody sheets = grid;
         std::unique_ptr<VyrHybAssemble>(VyrCreateTopAssemble(factory_, NewData(), &sheets))
             ->SetTolerance(std::nan(""));
       }},
      {"factory, data or bodies are missing", [&] { run(VyrCreateTopAssemble(factory_, NewData(), nullptr)); }},
  };
  for (const auto& [reason, act] : rows) {
    SCOPED_TRACE(reason);
    try {
      act();
      ADD_FAILURE() << "is not refused";
    } catch (const VyrError& error) {
      EXPECT_STREQ(error.GetMsgId(), "TopOpIntHybOpUnexpectedOperatorInput_ERR_7550");
      EXPECT_NE(std::string(error.what()).find(reason), std::string::npos) << error.what();
    }
  }
}

// Moving one of the bodies would not help.
TEST_F(Refusals, TellThatSlotsOverlap) {
  VyrBody* const block = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 60, 40, 10)));
  VyrBody* const slots = Keep(MakeFreeShells(MakeBox(*factory_, {10, 15, 5}, 40, 10, 10)));
  // The slots cross without being united: both fill x 25 to 35, y 15 to 25 and z 5 to 15.
  slots->AddDomain(Keep(MakeFreeShells(MakeBox(*factory_, {25, 5, 5}, 10, 30, 10)))->GetDomain(1), 3);
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 8}, {60, 0, 0}, {0, 40, 0}));
  // The closed block and the open sheet must both be refused. At z = 8 the sheet passes through
  // both slots, which reach from 5 to 15.
  for (VyrBody* const body : {block, sheet}) {
    const std::unique_ptr<VyrHybTrim> cut(
        VyrCreateTopTrimShell(factory_, NewData(), body, slots, NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
    // The operator is made before this block, so only an error from Run counts as the expected
    // refusal.
    try {
      cut->Run();
      ADD_FAILURE() << "is not refused";
    } catch (const VyrError& error) {
      EXPECT_STREQ(error.GetMsgId(), "TopOpInHybOpInvalidPosition_ERR_6605");
      EXPECT_NE(std::string(error.what()).find("unite its parts first"), std::string::npos) << error.what();
      VyrRemoveLocated(error);
    }
  }
}

}  // namespace
