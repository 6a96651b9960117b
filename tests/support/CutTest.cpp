/*
 * Makes the bodies that cutting tests need and runs split, trim and lay-down operators on them. A
 * Maker holds only the measures and builds its body when it is called with a factory. The sides
 * that tests give as signs become selection modes through SelectionOf, and the operators then run
 * on the bodies. CheckParts builds on SplitShell, and RunToError on GetShownBody.
 */
#include "CutTest.h"

#include <memory>

#include "BodyMeasures.h"
#include "Cutting.h"
#include "HybridFactories.h"
#include "SplitFactories.h"
#include "TestBodies.h"
#include "TrimFactories.h"
#include "VyrError.h"
#include "VyrHybSplit.h"
#include "VyrHybTrim.h"
#include "VyrKroDiagnosis.h"
#include "VyrTopLayDownWiresOnShell.h"

VyrMathAxis AxisAt(const VyrMathPoint& origin, const VyrMathVector& x, const VyrMathVector& y) {
  // The third direction has length 1 only if x and y are perpendicular and of length 1.
  return VyrMathAxis(origin, x, y, x ^ y);
}

Maker Shells(const Maker& makeSolid) {
  // Captured by value, since the maker is called after the arguments are gone.
  return [=](VyrGeoFactory& f) { return MakeFreeShells(makeSolid(f)); };
}
Maker Box(const VyrMathPoint& corner, double size) {
  return Shells([=](VyrGeoFactory& f) { return MakeBox(f, corner, size, size, size); });
}
Maker Cylinder(const VyrMathAxis& axis, double radius, double height) {
  return Shells([=](VyrGeoFactory& f) { return MakeCylinder(f, axis, radius, height); });
}
Maker Sphere(const VyrMathPoint& centre, double radius) {
  return Shells([=](VyrGeoFactory& f) { return MakeSphere(f, AxisAt(centre, kX, kY), radius); });
}

Maker Level(double z) {
  // Spans -20 to 20 in x and y, so a body must stay within that to be cut right through.
  return [=](VyrGeoFactory& f) { return MakeSheet(f, {-20, -20, z}, {40, 0, 0}, {0, 40, 0}); };
}
Maker Wall(double x) {
  return [=](VyrGeoFactory& f) { return MakeSheet(f, {x, -20, -20}, {0, 40, 0}, {0, 0, 40}); };
}

VyrHybSelectionMode CutTest::SelectionOf(int side) {
  return side < 0 ? POSITIVE_POSITIVE_SIDE : NEGATIVE_POSITIVE_SIDE;
}

VyrHybSelectionMode CutTest::SelectionOf(int side1, int side2, bool withConfusion) {
  // Counts through the modes from 1 to 8, so it relies on the numeric order of the enum: sides -1,
  // -1 with confusion give 1 + 0 + 0 = 1, sides 1, 1 without it give 2 + 2 + 4 = 8.
  const int mode = (side1 < 0 ? 1 : 2) + (side2 < 0 ? 0 : 2) + (withConfusion ? 0 : 4);
  return static_cast<VyrHybSelectionMode>(mode);
}

VyrBody* CutTest::SplitShell(VyrBody* shell, VyrBody* splitting, int side) {
  const std::unique_ptr<VyrHybSplit> op(
      VyrCreateTopSplitShell(factory_, NewData(), shell, splitting, SelectionOf(side), NO_EXTRAPOLATION));
  return Run(*op, {shell, splitting});
}

VyrBody* CutTest::SplitWire(VyrBody* wire, VyrBody* splitting, int side) {
  const std::unique_ptr<VyrHybSplit> op(VyrCreateTopSplitWire(factory_, NewData(), wire, splitting, SelectionOf(side)));
  return Run(*op, {wire, splitting});
}

VyrBody* CutTest::Trim(VyrBody* first, VyrBody* second, int side1, int side2, bool withConfusion) {
  const std::unique_ptr<VyrHybTrim> op(VyrCreateTopTrimShell(
      factory_, NewData(), first, second, SelectionOf(side1, side2, withConfusion), NO_EXTRAPOLATION));
  return Run(*op, {first, second});
}

void CutTest::CheckParts(VyrBody* body, VyrBody* cutter, double area, double room) {
  double whole = 0;
  for (const int side : {-1, 1}) {
    VyrBody* const result = SplitShell(body, cutter, side);
    // Leaves this function only: the sum below goes unchecked, but the calling test runs on.
    ASSERT_TRUE(result);
    EXPECT_EQ(FindFaults(result), "");
    whole += MeasureArea(result);
  }
  // Both sides together must give back the whole: a body of area 100 may fall into 30 and 70, but
  // not into 30 and 60.
  EXPECT_NEAR(whole, area, room);
}

VyrBody* CutTest::LayOn(VyrBody* shell, const std::vector<VyrMathPoint>& points) {
  VyrTopLayDownWiresOnShell layDown(factory_, &data_, nullptr, Keep(MakePolyline(*factory_, points)), shell);
  layDown.Run();
  return Keep(layDown.GetResult());
}

VyrBody* CutTest::RunToError(VyrHybOperatorImp& op, const char* key) {
  try {
    op.Run();
    ADD_FAILURE() << "no error";
  } catch (const VyrError& error) {
    EXPECT_STREQ(error.GetMsgId(), key);
    for (const char* const ofMany : {"ERR_7550", "ERR_6605", "ERR_6250"}) {
      // Errors with these endings must also carry a first parameter, the reason; other keys pass
      // without one.
      EXPECT_TRUE(!std::string(key).ends_with(ofMany) || error.GetNLSParameter(1)) << "no reason";
    }
    return GetShownBody(error);
  }
  return nullptr;
}

VyrBody* CutTest::GetShownBody(const VyrError& error) {
  VyrListPtr<VyrKroDiagnosis> diagnoses;
  error.GetDiagnosisList(diagnoses, 1);
  VyrListPtrVyrBody located, others;
  for (const VyrKroDiagnosis* const diagnosis : diagnoses) diagnosis->GetLocation(located, others);
  for (const VyrListPtrVyrBody* const bodies : {&located, &others}) {
    // Every body that the diagnoses name is kept, not just the one returned.
    for (VyrBody* const body : *bodies) Keep(body);
  }
  return located[1];
}
