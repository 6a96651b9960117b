/*
 * Checks how the options of a topological healing operator are accepted, refused and recorded. The
 * fixture makes one box and an operator on its shell. Some tests set options on that operator
 * through its implementation object, while those that need a run to fail create operators of their
 * own. A bad value or a setter that clashes with an earlier one throws at once, but a clash
 * between options that are fine by themselves shows up only in Run. The last test runs the
 * operator while it is recorded and compares its dump with that of the replayed one.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <sstream>

#include "CellsTest.h"
#include "JoinedSheets.h"
#include "Replays.h"
#include "TestBodies.h"
#include "VyrCreateTopHealOperator.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrKroOutput.h"
#include "VyrTopHealContext.h"
#include "VyrTopHealOpeImp.h"
#include "VyrTopHealOperator.h"

namespace {

using Healing = VyrTopHealOpeImp;

class HealingOptions : public CellsTest {
protected:
  // Members are initialised in the order of declaration: the cells are looked up in box_, healing_
  // is created on it, and options_ refers into healing_, so this order has to stay.
  VyrBody* const box_ = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 20, 30));
  VyrFace* const top_ = CellAt<VyrFace>(box_, {5, 10, 30});
  VyrEdge* const edge_ = CellAt<VyrEdge>(box_, {5, 0, 30});
  VyrVertex* const vertex_ = CellAt<VyrVertex>(box_, {0, 0, 30});
  const std::unique_ptr<VyrTopHealOperator> healing_{VyrCreateTopHealOperator(factory_, &data_, box_, ShellOf(box_))};
  Healing& options_ = *healing_->GetImplementation();
};

// Each option is taken, and only the run finds that they do not go together. It leaves nothing in the factory.
TEST_F(HealingOptions, ThatExcludeOneAnotherEndTheRun) {
  const std::pair<const char*, std::function<void(Healing&)>> cases[] = {
      {"edges only of no global healing", [](Healing& it) { it.SetHealEdgesOnly(); }},
      {"global and flexible", [](Healing& it) { it.SetGlobalHealing(1), it.SetFlexibleMode(); }},
      {"faces to merge in a rigid run", [](Healing& it) { it.SetXSimplifMode(1), it.SetSimplifFaceMode(1); }},
      {"working body of a rigid run", [&](Healing& it) { it.SetWorkingBody(box_); }},
      {"vanishing face without its level",
       [&](Healing& it) { it.SetFlexibleMode(), it.Vanish(top_), it.Vanish(edge_); }},
      {"lay-down with isoparametric edges",
       [&](Healing& it) {
         it.SetFlexibleMode(), it.SetIsoParametricCurve(edge_);
         it.SetLaydownEdge(edge_, edge_->GetCurve(), edge_->GetCurve()->GetLimits());
       }},
      {"edge of another body in a flexible run", [&](Healing& it) {
         it.SetFlexibleMode();
         it.AddScarEdge(CellAt<VyrEdge>(Keep(MakeBox(*factory_, {50, 0, 0}, 1, 1, 1)), {50, 0, 0}));
       }}};
  for (const auto& [name, set] : cases) {
    SCOPED_TRACE(name);
    // A new operator for each case keeps the options of one case from causing the failure of the
    // next. The setters run outside EXPECT_THROW, so one that throws by itself fails the test.
    const std::unique_ptr<VyrTopHealOperator> healing(VyrCreateTopHealOperator(factory_, &data_, box_, ShellOf(box_)));
    set(*healing->GetImplementation());
    EXPECT_THROW(healing->Run(), VyrTopOpIntError);
  }
  // Without a shell, and with no option set, the run is refused too.
  const std::unique_ptr<VyrTopHealOperator> wholeBody(VyrCreateTopHealOperator(factory_, &data_, box_));
  EXPECT_THROW(wholeBody->Run(), VyrTopOpIntError);
}

TEST_F(HealingOptions, TellThatEdgesAreHealedWithTheirCorners) {
  const std::unique_ptr<VyrTopHealOperator> healing(
      VyrCreateTopHealOperator(factory_, &data_, Keep(JoinShiftedFaces(box_))));
  healing->SetGlobalHealing(1);
  healing->SetHealEdgesOnly();
  healing->SetSharpAndSmoothMode();
  // Stays empty if Run doesn't throw; the search below then finds nothing and the test fails.
  std::string reason;
  try {
    healing->Run();
  } catch (const VyrError& error) {
    reason = error.what();
  }
  EXPECT_NE(reason.find("leave SetHealEdgesOnly out"), std::string::npos) << reason;
}

TEST_F(HealingOptions, AreRefusedOneByOne) {
  const double resolution = factory_->GetTolerance().GetResolution();
  const VyrCrvLimits limits = edge_->GetLimits();
  // With a resolution of 0.001, 0.00098 is refused and 0.000995 still passes. NaN needs its own
  // case because every ordered comparison with it is false.
  for (const double gap : {0.98 * resolution, std::nan("")}) {
    EXPECT_THROW(options_.SetEdgeGapTriggerValue(gap), VyrTopOpIntError);
  }
  EXPECT_NO_THROW(options_.SetEdgeGapTriggerValue(0.995 * resolution));
  EXPECT_THROW(options_.SetCRT(200), VyrTopOpIntError);
  // Refused with 1 as last argument before flexible mode, and below with 0 once that mode is on,
  // so the place of SetFlexibleMode matters.
  EXPECT_THROW(options_.SetResCurve(edge_, edge_->GetCurve(), &limits, 1), VyrTopOpIntError);
  options_.SetFlexibleMode();
  EXPECT_THROW(options_.SetResCurve(edge_, edge_->GetCurve(), &limits, 0), VyrTopOpIntError);
  // This call has to succeed: it is what makes the approximate point for the same vertex clash.
  options_.SetTargetPoint(vertex_, {0, 0, 31}, {0, 0, 30});
  EXPECT_THROW(options_.SetApproxPoint(vertex_, {0, 0, 31}), VyrTopOpIntError);
  EXPECT_THROW(options_.SetXSimplifMode(4), VyrTopOpIntError);
  // The refused mode has not been stored.
  EXPECT_EQ(options_.GetContext()->GetXSimplifMode(), 0);
  // The same level passes once, so the repetition is refused, not the value.
  options_.SetFrsLevel(1);
  EXPECT_THROW(options_.SetFrsLevel(1), VyrTopOpIntError);
}

TEST_F(HealingOptions, AreRecordedWithTheCellsToHeal) {
  healing_->AddScarEdge(edge_);
  healing_->AddScarVertex(vertex_);
  healing_->SetNoHealForFreeBorders();
  healing_->SetEdgeGapTriggerValue(0.05);
  const std::unique_ptr<VyrKroOperator> replayed = ReloadFromRecord(factory_, [&] { healing_->Run(); });
  ASSERT_TRUE(replayed);
  Keep(healing_->GetResult());
  const auto dump = [](VyrKroOperator& it) {
    std::ostringstream text;
    VyrKroOutput out(text);
    static_cast<VyrTopHealOperator&>(it).GetImplementation()->Dump(out);
    return text.str();
  };
  const std::string before = dump(*healing_);
  EXPECT_NE(before.find("- HealFreeBorders : FALSE"), std::string::npos);
  // Only the text from the first scar entry on has to match. If a dump had none, substr would
  // throw on npos and fail the test.
  EXPECT_EQ(dump(*replayed).substr(dump(*replayed).find("- Scar")), before.substr(before.find("- Scar")));
}

}  // namespace
