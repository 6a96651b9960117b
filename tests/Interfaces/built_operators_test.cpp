/*
 * Runs the operators that the two builder interfaces make on small bodies and compares the size of
 * what comes out with numbers that can be worked out by hand. A test builds its bodies, then hands
 * Check a list of rows; a row holds a builder call as text, the same call as a lambda, and the
 * expected size. Running a row makes the operator, sets its options, runs it and measures its
 * bodies, or the rise between its two points if it is a distance operator. The rows capture the
 * test's variables by reference and run one after another inside Check, so the arguments have to
 * live until Check returns, and lists that a row fills can be read after it. What the rows cannot
 * express, such as tags, journals, tools and refusals, is checked beside them.
 */
#include "BodyMeasures.h"
#include "CellsTest.h"
#include "TestBodies.h"
#include "VyrCartesianPoint.h"
#include "VyrCircle.h"
#include "VyrCylinder.h"
#include "VyrDistanceBodyBody.h"
#include "VyrErrors.h"
#include "VyrFillDictionary.h"
#include "VyrHybExtrapolationMode.h"
#include "VyrHybPropagateMode.h"
#include "VyrHybSelectionMode.h"
#include "VyrIPGMQloLightItfBldr.h"
#include "VyrIPGMVesnelGMOpeItfBldr.h"
#include "VyrInterpolatedLaw.h"
#include "VyrKroContainer.h"
#include "VyrLine.h"
#include "VyrMathAxis.h"
#include "VyrMathConstants.h"
#include "VyrMathTransformation.h"
#include "VyrPCircle.h"
#include "VyrPGMWireAnalysis.h"
#include "VyrPGMWireStatus.h"
#include "VyrPLine.h"
#include "VyrPlane.h"
#include "VyrSimplifyToolSetters.h"

namespace {

// A row names a call of the builder and tells what its operator measures: the area, length or number of vertices of its
// result, or how far the second body lies above the first.
struct Row {
  // The source text of the call, which Check prints on failure, since all rows share the same
  // EXPECT_NEAR.
  const char* call;
  std::function<double()> run;
  // Compared with an absolute tolerance of 1e-6, whatever the magnitude.
  double size;
};
// The call sits inside the lambda, so the operator is made when Check runs the row, and an error
// thrown by the maker is reported under the text of that row. Commas within the call do no harm,
// as its own parentheses keep it one macro argument.
#define ROW(call, size) \
  Row(                  \
      #call, [&] { return Measure(builder_->call); }, size)
// With options, which are set on `op`.
#define ROW_WITH(call, options, size) \
  Row(                                \
      #call, [&] { return Measure(builder_->call, [&](auto& op) { options; }); }, size)
// The makers of both families.
#define ROWS(call, size) ROW(VyrKro##call, size), ROW(VyrPGM##call, size)

// The interface and its IID have to match: the instance comes back as a void pointer and is cast
// to Builder without a check.
template <class Builder, const GUID& iid>
class BuilderTest : public CellsTest {
protected:
  BuilderTest() {
    void* found = nullptr;
    VyrCreateClassInstance("VyrKroObjectBuilder", iid, &found);
    builder_ = Adopt(static_cast<Builder*>(found));
  }

  // Lets the interface type be deduced from the pointer, so that rows and tests need not spell it
  // out.
  template <class Itf>
  static VyrRef<Itf> Adopt(Itf* itf) {
    return VyrRef<Itf>::Adopt(itf);
  }
  // The default for callers without options. Its call operator takes any operator type, so Run and
  // Measure can call setOptions without asking whether there is anything to set.
  struct NoOptions {
    void operator()(auto&) const {}
  };
  // All results of an operator, which goes with its interface.
  template <class Itf, class Options = NoOptions>
  VyrListPtrVyrBody Run(Itf* op, const Options& setOptions = {}) {
    // Holds the interface until the function is left, also when Run throws or the operator is
    // null. The results are passed to Keep separately, so they are still usable by the caller.
    const auto held = Adopt(op);
    VyrListPtrVyrBody results;
    EXPECT_TRUE(op);
    // The expectation above has already failed the test; the empty list merely avoids a call on
    // null.
    if (!op) return results;
    // Options come before the run so that they count in it: the line at height 0.05 is laid down
    // because its tolerance of 0.1 is set here.
    setOptions(*op);
    op->Run();
    // Decided at compile time for each interface, because the branch that is not taken would not
    // compile. With several results, BeginningResult has to come before the first NextResult, and
    // NextResult before each GetResult.
    if constexpr (requires { op->NextResult(); }) {
      for (op->BeginningResult(); op->NextResult();) results.Append(op->GetResult());
    } else {
      results.Append(op->GetResult());
    }
    // An operator without a result leaves a null here. Dropping it protects Keep and GetSize, and
    // makes the measured size 0, which is what the rows that expect 0 rely on.
    results.RemoveNulls();
    for (VyrBody* const result : results) Keep(result);
    return results;
  }

  // Chooses by interface: whatever has GetDistance is measured by its two points, everything else
  // by the summed sizes of its results.
  template <class Itf, class Options = NoOptions>
  double Measure(Itf* op, const Options& setOptions = {}) {
    if constexpr (requires { op->GetDistance(); }) {
      const auto held = Adopt(op);
      if (op) setOptions(*op);
      // NaN is near no number, so a missing distance operator fails its row instead of passing as
      // a distance of 0.
      return op ? MeasureRise(*op) : std::nan("");
    } else {
      double size = 0;
      for (const VyrBody* const result : Run(op, setOptions)) size += GetSize(result);
      return size;
    }
  }
  // Being no template, this overload wins for a plain VyrBody pointer, so rows can also name
  // builder calls that give a body at once instead of an operator.
  double Measure(VyrBody* body) { return body ? GetSize(Keep(body)) : 0; }

  // Measures by the highest dimension found: area if there are faces, else length if there are
  // edges, else the number of vertices. A solid therefore counts with its skin and not its volume:
  // a box of 10 by 10 by 5 has 2 * 100 + 4 * 50 = 400.
  static double GetSize(const VyrBody* body) {
    if (body->GetNbCells(2)) return MeasureArea(body);
    return body->GetNbCells(1) ? MeasureLength(body) : body->GetNbCells(0);
  }
  // Answers a signed height where GetDistance has no sign, so that swapped bodies show. From a
  // sheet at z = 7 to one at z = 3 the distance is 4 and the rise is -4. The whole distance
  // appears in z only because the bodies compared here lie straight above each other.
  template <class Itf>
  double MeasureRise(Itf& op) {
    op.Run();
    VyrMathPoint first, second;
    // The interfaces hand out their points in three ways, and the first one that compiles is
    // taken. The last gives point objects instead of coordinates, and is run a second time with
    // point computation switched on before they are asked for.
    if constexpr (requires { op.GetResultPoints(first, second); }) {
      op.GetResultPoints(first, second);
    } else if constexpr (requires { op.GetPoints(first, second); }) {
      op.GetPoints(first, second);
    } else {
      op.SetPointComputationMode(true);
      op.Run();
      VyrPoint *start = nullptr, *end = nullptr;
      op.GetPoints(start, end);
      // Without both points there is nothing to subtract; NaN makes the row fail.
      if (!start || !end) return std::nan("");
      first = Keep(start)->GetMathPoint(), second = Keep(end)->GetMathPoint();
    }
    // Ties the two answers of the operator together: its distance has to be the length between its
    // own points.
    EXPECT_NEAR(op.GetDistance(), first.DistanceTo(second), 1e-9);
    return (second - first).GetZ();
  }

  // Goes on after a row that fails or throws a VyrError, so that one run tells of all such rows.
  // Other exceptions leave the function and end the test.
  static void Check(const std::vector<Row>& rows) {
    for (const Row& row : rows) {
      try {
        EXPECT_NEAR(row.run(), row.size, 1e-6) << row.call;
      } catch (const VyrError& error) {
        ADD_FAILURE() << row.call << ": " << error.GetMsgId();
      }
    }
  }

  // Shared by the rows of a test, which reach it through the captured this pointer.
  VyrRef<Builder> builder_;
};
using BuiltOperatorsTest = BuilderTest<VyrIPGMQloLightItfBldr, IID_VyrIPGMQloLightItfBldr>;
using BuiltPlatformOperatorsTest = BuilderTest<VyrIPGMVesnelGMOpeItfBldr, IID_VyrIPGMVesnelGMOpeItfBldr>;

}  // namespace

// A floor of 10 by 6, a wall of height 3 that stands 1 below it at x = 4, and two lines on the floor that cross 1
// beside its border.
TEST_F(BuiltOperatorsTest, CutsTakeTheirBodiesAndSidesInOrder) {
  VyrGeoFactory* const f = factory_;
  VyrTopData* const d = &data_;
  // Area 60, which the wall parts into 4 * 6 = 24 and 6 * 6 = 36.
  VyrBody* const floor = Keep(MakeSheet(*f, {0, 0, 0}, {10, 0, 0}, {0, 6, 0}));
  // Area 18, of which the floor leaves 6 below it and 12 above.
  VyrBody* const wall = Keep(MakeSheet(*f, {4, 0, -1}, {0, 6, 0}, {0, 0, 3}));
  VyrBody* const along = Keep(MakePolyline(*f, {{0, 1, 0}, {10, 1, 0}}));
  VyrBody* const across = Keep(MakePolyline(*f, {{4, 0, 0}, {4, 6, 0}}));
  // Reaches only half across the floor, from y = 0 to 3. The rows that cut with it expect a full
  // cut of 36, so they depend on its being extrapolated along its tangent to the border.
  VyrBody* const half = Keep(MakePolyline(*f, {{4, 0, 0}, {4, 3, 0}}));
  VyrBody* const leg1 = Keep(MakePolyline(*f, {{0, 1, 0}, {4, 1, 0}}));
  VyrBody* const leg2 = Keep(MakePolyline(*f, {{4, 1, 0}, {4, 6, 0}}));
  // Lists count from 1, so this is the first result: the intersection along x = 4, of length 6.
  VyrBody* const seam = Run(builder_->VyrPGMCreateTopIntersect(f, d, floor, wall))[1];
  // The rows on a support take lines that have been laid on the floor, not the free polylines they
  // come from.
  VyrBody* const line1 = Run(builder_->VyrPGMCreateTopLayDown(f, d, along, floor))[1];
  VyrBody* const line2 = Run(builder_->VyrPGMCreateTopLayDown(f, d, across, floor))[1];
  // The vertex at x = 0 stands for the piece of the line that is 4 long. Named in the first list
  // of SetSelectedCells it leaves the other 6, named in the second it leaves the 4.
  VyrListPtrVyrCell start{CellAt<VyrVertex>(along, {0, 1, 0})}, none;
  // The side depends on the cutter as well: the same value leaves 24 of the floor against the
  // wall, but 36 against the half line.
  const auto side = NEGATIVE_POSITIVE_SIDE;
  const auto extrapolated = TANGENT_DIRECTION;
  // Rows that name no side keep all pieces: 60 for a split floor, and 60 + 18 = 78 when the wall
  // is trimmed too. The lines cross at (4, 1, 0), which parts the first into 4 and 6 and the
  // second into 1 and 5; trimming both leaves 6 + 5.
  Check({
      ROWS(CreateTopSplit(f, d, floor, 1, wall, nullptr), 24),
      ROWS(CreateTopSplit(f, d, floor, -1, wall, seam), 36),
      ROW(VyrPGMCreateTopSplit(f, d, floor, wall, nullptr), 60),
      ROWS(CreateTopSplitOnSupport(f, d, line1, 1, line2, floor), 6),
      ROWS(CreateTopSplitShell(f, d, floor, wall, side, extrapolated), 24),
      ROWS(CreateTopSplitShell(f, d, floor, half, side, extrapolated, 0.01), 36),
      ROWS(CreateTopNewSplitShell(f, d, floor, half, side, extrapolated, 0.01), 36),
      ROW(VyrPGMCreateTopNewSplitShell(f, d, floor, half, side, extrapolated, 0.01, 1), 36),
      ROWS(CreateTopSplitShellWithKeepRemove(f, d, floor, wall), 60),
      ROWS(CreateTopSplitShellWithKeepRemove(f, d, floor, wall, extrapolated), 60),
      ROWS(CreateTopSplitShellWithKeepRemove(f, d, floor, half, extrapolated, 0.01), 60),
      ROWS(CreateTopSplitWire(f, d, along, wall, side), 4),
      ROWS(CreateTopNewSplitWire(f, d, along, wall, side), 4),
      ROWS(CreateTopSplitWireWithKeepRemove(f, d, along, wall), 10),
      ROW_WITH(VyrPGMCreateTopSplitWireWithKeepRemove(f, d, along, wall), op.SetSelectedCells(start, none), 6),
      ROW_WITH(VyrKroCreateTopSplitWireWithKeepRemove(f, d, along, wall), op.SetSelectedCells(none, start), 4),
      ROWS(CreateTopTrim(f, d, floor, 1, wall, -1, nullptr), 24 + 12),
      ROW(VyrPGMCreateTopTrim(f, d, floor, wall, nullptr), 78),
      ROWS(CreateTopTrimOnSupport(f, d, line1, 1, line2, -1, floor), 6 + 5),
      ROWS(CreateTopTrimShell(f, d, floor, wall, side, extrapolated), 24 + 12),
      ROWS(CreateTopTrimShellWithKeepRemove(f, d, floor, wall), 78),
      ROWS(CreateTopTrimShellWithKeepRemove(f, d, floor, wall, extrapolated), 78),
      ROW(VyrPGMCreateTopTrimShellWithWirePositionning(f, d, floor, wall, seam, side), 24 + 6),
      ROWS(CreateTopTrimWire(f, d, along, across, side), 6 + 5),
      ROWS(CreateTopTrimWireWithKeepRemove(f, d, leg1, leg2), 4 + 5),
      ROWS(CreateTopDisconnect(f, d, floor, across, nullptr), 60),
      ROWS(CreateTopDisconnectShell(f, d, floor, across), 60),
      ROWS(CreateTopDisconnectWire(f, d, along, Keep(MakePointBody(*f, {4, 1, 0}))), 10),
      ROWS(CreateTopIntersect(f, d, floor, wall), 6),
  });
}

// Heights are chosen around the tolerances, while the shadow of each line on the floor stays the
// same, so a row gives either the full length or 0.
TEST_F(BuiltOperatorsTest, BodiesAreProjectedJoinedAndBounded) {
  VyrGeoFactory* const f = factory_;
  VyrTopData* const d = &data_;
  VyrBody* const floor = Keep(MakeSheet(*f, {0, 0, 0}, {10, 0, 0}, {0, 6, 0}));
  VyrBody* const next = Keep(MakeSheet(*f, {10, 0, 0}, {7, 0, 0}, {0, 6, 0}));
  // Runs 3 in x and 4 in y, so its projection is 5 long although the line itself climbs from 5 to
  // 6. With a maximum distance of 1 it is out of reach and gives nothing.
  VyrBody* const slope = Keep(MakePolyline(*f, {{1, 1, 5}, {4, 5, 6}}));
  // Close enough to be laid down with the tolerance the operators start with. The next line, at
  // 0.05, is not, and needs a tolerance of 0.1.
  VyrBody* const near = Keep(MakePolyline(*f, {{1, 1, 0.0005}, {4, 5, 0.0005}}));
  VyrBody* const above = Keep(MakePolyline(*f, {{1, 1, 0.05}, {4, 5, 0.05}}));
  VyrListPtrVyrBody both{floor, next};
  VyrListPtrVyrBody* const list = &both;
  VyrMathDirection leaning(0, 0, 1);
  VyrMathDirection* const up = &leaning;
  // Limits the boundary to the border at x = 0, of length 6. Without it the rows expect the whole
  // outline, 2 * (10 + 6) = 32.
  VyrEdge* const side = CellAt<VyrEdge>(floor, {0, 3, 0});
  VyrListPtrVyrCell one{CellsOf<VyrFace>(floor)[1]};
  Check({
      ROWS(CreateTopProject(f, d, slope, floor, up), 5),
      ROW(VyrPGMCreateTopProjectTrapError(f, d, slope, floor, nullptr), 5),
      ROW(VyrPGMCreateTopPoseSur(f, d, near, floor), 5),
      ROWS(CreateTopLayDown(f, d, near, floor), 5),
      ROW(VyrPGMCreateLayDownOperator(f, d, near, floor), 5),
      ROW(VyrPGMCreateLayDownOperator(f, near, floor, nullptr), 5),
      ROW(VyrPGMCreateTopEuclideanProjection(f, d, slope, floor, nullptr), 5),
      ROW(VyrPGMCreateLayDownOperator(f, d, above, floor), 0),
      ROW_WITH(VyrPGMCreateLayDownOperator(f, d, above, floor), op.SetTolerance(0.1), 5),
      ROW_WITH(VyrPGMCreateTopPoseSur(f, d, above, floor), op.SetTolerance(0.1), 5),
      ROW_WITH(VyrPGMCreateTopEuclideanProjection(f, d, slope, floor, nullptr), op.SetMaxDistance(1), 0),
      ROWS(CreateTopAssemble(f, d, list), 102),
      ROWS(CreateNewTopAssemble(f, d, list), 102),
      ROW(VyrPGMCreateNewTopAssembleForCVM(f, d, list), 102),
      ROWS(CreateTopBoundary(f, d, floor, nullptr, side, TANGENT_CONTINUITY), 6),
      ROWS(CreateTopBoundary(f, d, floor, nullptr, nullptr, NO_CONTINUITY), 32),
  });
  // The free function has to reach the tolerance through the interface. 0.25 is exact in binary,
  // so plain equality will do.
  const auto projection = Adopt(builder_->VyrKroCreateTopProject(f, d, slope, floor, up));
  SetSimplifyToolParameters(projection.get(), 0.25, 1, 0);
  EXPECT_EQ(projection->GetTolerance(), 0.25);
}

TEST_F(BuiltOperatorsTest, GeometryBecomesCells) {
  VyrGeoFactory* const f = factory_;
  VyrTopData* const d = &data_;
  VyrPoint* const point = f->CreateCartesianPoint({1, 2, 3});
  VyrCurve* curves[] = {f->CreateLine(VyrMathPoint(0, 0, 0), VyrMathPoint(10, 0, 0)),
                        f->CreateLine(VyrMathPoint(10, 7, 0), VyrMathPoint(10, 0, 0))};
  // The second line runs from y = 7 down to the point where the first one ends. It has to be
  // walked backwards for the two to follow each other in one wire of 10 + 7 = 17.
  short senses[] = {1, -1};
  VyrCrvLimits whole[] = {curves[0]->GetLimits(), curves[1]->GetLimits()};
  VyrPlane* const plane = f->CreatePlane(VyrMathPlane(VyrMathO));
  // A right triangle with legs of 30, so its area is 450.
  const VyrSurParam corners[] = {{0, 0, plane}, {30, 0, plane}, {0, 30, plane}};
  VyrPCurve* border[3];
  VyrCrvLimits ends[3];
  short forward[] = {1, 1, 1};
  for (int i = 0; i < 3; ++i) {
    // The remainder closes the loop: the third line goes from corner 2 back to corner 0.
    border[i] = f->CreatePLine(plane, corners[i], corners[(i + 1) % 3]);
    ends[i] = border[i]->GetLimits();
  }
  // Lies wholly within the triangle, so as an inner loop it takes away 9 pi. It is a named
  // variable because AddInternalLoop gets its address as an array of one curve.
  VyrPCurve* hole = f->CreatePCircle(plane, {8, 8, plane}, 3, 0, Vyr2PI);
  const VyrMathAxis axis({1, 2, 3}, VyrMathVector(1, 0, 0), VyrMathVector(0, 1, 0), VyrMathVector(0, 0, 1));
  // Radius 5 and height 20 give 2 pi * 5 * 20 = 200 pi.
  VyrSurface* const tube = f->CreateCylinder(axis, 5, 0, Vyr2PI, 0, 20);
  // Half the turn and half the height, hence 50 pi. Forcing closure in U restores the full turn
  // but not the height, which gives 100 pi.
  const VyrSurLimits quarter(tube->GetLimits().GetParam(0, 0), tube->GetLimits().GetParam(0.5, 0.5));
  // 20 long. The rows that add the first line at its start, where both begin at the origin, expect
  // 30.
  VyrBody* const path = Keep(MakePolyline(*f, {{0, 0, 0}, {0, 10, 0}, {0, 10, 10}}));
  VyrVertex* const pathStart = CellAt<VyrVertex>(path, {0, 0, 0});
  // A null that has a type, so that overload resolution sees a body; the wire then consists of the
  // curve alone.
  VyrBody* const noBody = nullptr;
  // Flat in z, so on the plane it bounds a rectangle of 3 * 4 = 12.
  VyrMathBox box({0, 0, 0}, {3, 4, 0});
  const auto off = VyrBodyFreezeMode(0);
  Check({
      ROWS(CreateTopVertex(f, d, point), 1),
      ROW(VyrCreateVertex(f, d, point), 1),
      ROW(VyrPGMCreateVertexOperator(f, d, point), 1),
      ROW(VyrPGMCreateVertexOperator(f, point, nullptr, off, nullptr), 1),
      ROWS(CreateTopWire(f, d, 2, curves, whole, senses), 17),
      ROW(VyrCreateWire(f, d, 2, curves, whole, senses), 17),
      ROW(VyrPGMCreateTopOldWire(f, d, 2, curves, whole, senses), 17),
      ROW(VyrPGMCreateWireOperator(f, 2, curves, whole, senses, nullptr, off, nullptr), 17),
      ROW(VyrPGMCreateWireOperator(f, d, 2, curves, whole, senses), 17),
      ROW(VyrPGMCreateWireOperator(f, curves[1], whole[1], -1, nullptr, off, nullptr), 7),
      ROW(VyrPGMCreateWireOperator(f, 1, curves, nullptr, off, nullptr), 10),
      ROW(VyrPGMCreateWireOperator(f, curves[1], nullptr, off, nullptr), 7),
      ROW(VyrPGMCreateWireOperator(f, 2, curves, senses, nullptr, off, nullptr), 17),
      ROW(VyrPGMCreateWireOperator(f, noBody, curves[1], -1, off, nullptr), 7),
      ROW(VyrPGMCreateTopWire(f, d, path, pathStart, curves[0]), 30),
      ROW(VyrPGMCreateWireOperator(f, d, path, pathStart, curves[0]), 30),
      ROW(VyrPGMCreateWireOperator(f, path, pathStart, curves[0], off, nullptr), 30),
      ROW(VyrPGMCreateEdgeOperator(f, d, curves[1], nullptr), 7),
      ROW(VyrPGMCreateEdgeOperator(f, curves[1], nullptr, off, nullptr), 7),
      ROW(VyrPGMCreateEdgeOperator(f, d, curves[1], whole[1]), 7),
      ROW(VyrPGMCreateFaceOperator(f, 3, border, nullptr, off, nullptr), 450),
      ROW(VyrPGMCreateFaceOperator(f, d, 3, border), 450),
      ROWS(CreateTopSkin(f, d, plane, 3, border, ends, forward), 450),
      ROW(VyrPGMCreateTopSkin(f, d, plane, box), 12),
      ROW(VyrPGMCreateTopOldSkin(f, d, plane, box, nullptr), 12),
      ROW(VyrPGMCreateTopOldSkin(f, d, plane, 3, border, nullptr), 450),
      ROW(VyrPGMCreateTopOldSkin(f, d, plane, 3, border, ends, nullptr), 450),
      ROW(VyrPGMCreateSkinOperator(f, 3, border, ends, forward, nullptr, off, nullptr), 450),
      ROW(VyrPGMCreateSkinOperator(f, d, 3, border, ends, forward), 450),
      ROW(VyrPGMCreateSkinOperator(f, plane, box, nullptr, off, nullptr), 12),
      ROW(VyrPGMCreateSkinOperator(f, d, plane, box), 12),
      ROW(VyrPGMCreateSkinOperator(f, 3, border, ends, nullptr, off, nullptr), 450),
      ROW(VyrPGMCreateSkinOperator(f, d, 3, border, ends), 450),
      ROW(VyrPGMCreateSkinOperator(f, 3, border, nullptr, off, nullptr), 450),
      ROW(VyrPGMCreateSkinOperator(f, 3, border, forward, nullptr, off, nullptr), 450),
      ROW_WITH(VyrPGMCreateTopSkin(f, d, plane, 3, border, ends, forward), op.AddInternalLoop(1, &hole, nullptr),
               450 - 9 * VyrPI),
      ROW_WITH(VyrPGMCreateFaceOperator(f, d, 3, border), op.AddInternalLoop(1, &hole), 450 - 9 * VyrPI),
      ROW_WITH(VyrPGMCreateSkinOperator(f, d, 3, border, ends), op.AddInternalLoop(1, &hole), 450 - 9 * VyrPI),
      ROW(VyrCreateSkin(f, d, tube, nullptr), 200 * VyrPI),
      ROWS(CreateTopSkin(f, d, tube, &quarter), 50 * VyrPI),
      ROW_WITH(VyrPGMCreateTopSkin(f, d, tube, &quarter), op.ForceSkinClosureInU(), 100 * VyrPI),
      ROW_WITH(VyrPGMCreateSkinOperator(f, d, tube), op.SetLimits(quarter), 50 * VyrPI),
      ROW(VyrPGMCreateSkinOperator(f, tube, nullptr, off, nullptr), 200 * VyrPI),
      ROW(VyrPGMCreateFaceOperator(f, tube, nullptr, off, nullptr), 200 * VyrPI),
      ROW(VyrPGMCreateFaceOperator(f, d, tube), 200 * VyrPI),
      ROWS(CreateSolidSphere(f, d, {1, 2, 3}, 5), 100 * VyrPI),
      ROWS(TopCreateSolidSphere(f, d, {1, 2, 3}, 5), 100 * VyrPI),
  });
}

// Three equal sheets at z = 0, 3 and 7, so that the expected rise is the difference of two heights
// and its sign tells which body was taken as the first.
TEST_F(BuiltOperatorsTest, DistancesGoFromTheFirstBodyToTheSecond) {
  VyrGeoFactory* const f = factory_;
  VyrTopData* const d = &data_;
  VyrBody* const low = Keep(MakeSheet(*f, {0, 0, 0}, {10, 0, 0}, {0, 6, 0}));
  VyrBody* const high = Keep(MakeSheet(*f, {0, 0, 3}, {10, 0, 0}, {0, 6, 0}));
  VyrBody* const higher = Keep(MakeSheet(*f, {0, 0, 7}, {10, 0, 0}, {0, 6, 0}));
  VyrShell *const shell1 = ShellOf(low), *const shell2 = ShellOf(high);
  VyrFace *const face1 = CellsOf<VyrFace>(low)[1], *const face2 = CellsOf<VyrFace>(high)[1];
  VyrListPtrVyrBody bodies1{low}, bodies2{high};
  VyrListPtrVyrCell cells1{face1}, cells2{face2};
  const auto skill = VyrSkillAdvanced;
  const auto type = VyrDistanceBodyBody::Minimum;
  const auto mode = VyrDistanceBodyBody::General;
  // A second factory, for the operators that take a body from each of two. Its body is not handed
  // to Keep, and the factory is closed by hand after the rows have run.
  VyrGeoFactory* const f2 = VyrCreateKroContainer();
  VyrBody* const far = MakeSheet(*f2, {0, 0, 3}, {10, 0, 0}, {0, 6, 0});
  VyrShell* const farShell = ShellOf(far);
  VyrFace* const farFace = CellsOf<VyrFace>(far)[1];
  // The transformation lifts the second body from 3 to 5, so the rise from 0 is 5. When the first
  // body is replaced by the one at 7, it becomes 5 - 7 = -2.
  const VyrMathTransformation still, up(VyrMath3x3Matrix(), VyrMathVector(0, 0, 2));
  Check({
      ROW(VyrPGMCreateDistanceMinTopo(f, low, high, skill), 3),
      ROWS(CreateDistanceMinTopo(f, d, low, high, skill), 3),
      ROW(VyrPGMCreateDistanceMinTopo(f, shell1, shell2, skill), 3),
      ROW(VyrPGMCreateDistanceMinTopo(f, d, shell1, shell2, skill), 3),
      ROW(VyrPGMCreateDistanceMinTopo(f, face1, face2, skill), 3),
      ROW(VyrPGMCreateDistanceMinTopo(f, d, face1, face2, skill), 3),
      ROW(VyrPGMCreateDistanceMinBodyBody(f, d, low, high), 3),
      ROW_WITH(VyrPGMCreateDistanceMinBodyBody(f, d, low, high), op.ReplaceBody(high, higher), 7),
      ROW(VyrPGMCreateDistanceBodyBodyLight(f, d, low, high), 3),
      ROW_WITH(VyrPGMCreateDistanceBodyBodyOp(f, d, low, high), op.ReplaceBody(low, higher), -4),
      ROW_WITH(VyrPGMCreateDistanceBodyBody2Light(d, f, low, still, f2, far, up, skill),
               op.ReplaceBody(low, f, higher, still), -2),
      ROWS(CreateDistanceBodyBodyLight(f, d, low, high, type, mode, skill), 3),
      ROWS(CreateDistanceBodyBodyLight(f, d, shell1, shell2, type, mode, skill), 3),
      ROWS(CreateDistanceBodyBodyLight(f, d, face1, face2, type, mode, skill), 3),
      ROWS(CreateDistanceBodyBodyOp(f, d, low, high), 3),
      ROWS(CreateDistanceBodyBodyOp(f, d, bodies1, bodies2), 3),
      ROWS(CreateDistanceBodyBodyOp(f, d, cells1, cells2), 3),
      ROW(VyrPGMCreateDistanceBodyBody2Light(d, f, low, still, f2, far, up, skill), 5),
      ROW(VyrPGMCreateDistanceBodyBody2Light(d, f, shell1, still, f2, farShell, up, skill), 5),
      ROW(VyrPGMCreateDistanceBodyBody2Light(d, f, face1, still, f2, farFace, up, skill), 5),
      ROW(VyrPGMCreateDistanceBodyBody2Light(d, f, low, still, f2, far, up, type, mode, skill), 5),
      ROW(VyrPGMCreateDistanceBodyBody2Light(d, f, shell1, still, f2, farShell, up, type, mode, skill), 5),
      ROW(VyrPGMCreateDistanceBodyBody2Light(d, f, face1, still, f2, farFace, up, type, mode, skill), 5),
  });
  // Is not run: only the type and mode are read back. They differ from those in the rows, so a
  // maker that ignored its arguments would show.
  const auto deviation = Adopt(builder_->VyrPGMCreateDistanceBodyBody2Light(
      d, f, low, still, f2, far, up, VyrDistanceBodyBody::Deviation, VyrDistanceBodyBody::Perpendicular, skill));
  EXPECT_EQ(deviation->GetDistanceType(), VyrDistanceBodyBody::Deviation);
  EXPECT_EQ(deviation->GetDistanceMode(), VyrDistanceBodyBody::Perpendicular);
  CloseFactoryOfBodies(f2);

  // The point is at height 4, above the inside of both sheets: 4 from the low one and 1 from the
  // high one. The list of cells holds the face of the low sheet, so it gives 4 again.
  const auto measure = [](const auto& op) {
    op->SetPoint({2, 3, 4});
    op->Run();
    return op->GetResultDistance();
  };
  EXPECT_NEAR(measure(Adopt(builder_->VyrKroCreateDistancePointBody(low, d))), 4, 1e-9);
  EXPECT_NEAR(measure(Adopt(builder_->VyrPGMCreateDistancePointBody(high, d))), 1, 1e-9);
  EXPECT_NEAR(measure(Adopt(builder_->VyrPGMCreateDistancePointBody(cells1, d))), 4, 1e-9);
}

// A line 1 beside the border of a floor of 10 by 6, and its parallels at 2.
TEST_F(BuiltOperatorsTest, LinesOnAShell) {
  VyrGeoFactory* const f = factory_;
  VyrTopData* const d = &data_;
  VyrBody* const floor = Keep(MakeSheet(*f, {0, 0, 0}, {10, 0, 0}, {0, 6, 0}));
  VyrBody* const line = Keep(MakePolyline(*f, {{2, 1, 0}, {7, 1, 0}}));
  VyrBody* const start = Keep(MakePointBody(*f, {1, 1, 0}));
  VyrBody* const end = Keep(MakePointBody(*f, {4, 5, 0}));
  VyrBody* const middle = Keep(MakePointBody(*f, {5, 3, 0}));
  VyrBody* const east = Keep(MakePointBody(*f, {7, 3, 0}));
  VyrBody* const north = Keep(MakePointBody(*f, {5, 5, 0}));
  VyrBody* const onFloor = Run(builder_->VyrPGMCreateTopLayDown(f, d, line, floor))[1];
  // Equal values at both ends make the law a constant distance of 2.
  const double at[2] = {0, 1}, value[2] = {2, 2};
  VyrLaw* const law = Keep(f->CreateInterpolatedLaw(2, at, value));
  VyrFace* const face = CellsOf<VyrFace>(floor)[1];
  VyrSurParam inside;
  // Takes a point inside the face as the start of the geodesic, which then runs 3 along x.
  face->GetInnerParam(inside);
  VyrMathVector along(1, 0, 0);
  const auto skill = VyrSkillAdvanced;
  // On a flat floor the Euclidean and the geodesic distance agree, which is why the parallels made
  // with either tool are expected to be 5 long.
  const auto euclidean = Adopt(builder_->VyrKroCreateTopEuclidianDistanceTool(f, d, 1, law));
  const auto geodesic = Adopt(builder_->VyrKroCreateTopGeodesicDistanceTool(f, d, 1, law));
  const auto corner = Adopt(builder_->VyrKroCreateExtrapolParallelTool(f, d, euclidean.get(), floor, 0));
  const auto tangent = Adopt(builder_->VyrKroCreateExtrapolParallelTool(f, d, geodesic.get(), floor, 1));
  // The rows pass these on as raw pointers, so the test stops here if one is missing, and the
  // references have to outlive Check.
  ASSERT_TRUE(euclidean && geodesic && corner && tangent);
  // Around (5, 3, 0) with radius 2, the arc from east to north is a quarter, pi, and from north to
  // east it is the rest, 3 pi. The extrapolated line goes on from x = 7 to the border at x = 10,
  // which makes 5 + 3 = 8. The two settings of a circle stand in parentheses, since a bare comma
  // would end the macro argument.
  Check({
      ROWS(CreateTopParallel(corner.get(), line), 5),
      ROWS(CreateTopParallel(tangent.get(), line), 5),
      ROW(VyrPGMCreateTopParallel(f, d, line, floor, geodesic.get()), 5),
      ROW(VyrPGMCreateNONL1Parallel(corner.get(), line), 5),
      ROW(VyrPGMCreateNONL1ParallelLight(tangent.get(), line), 5),
      ROW_WITH(VyrPGMCreateTopCircle(f, d, middle, floor, 2.0),
               (op.SetStartingPoint(east, nullptr), op.SetEndingPoint(north, nullptr)), VyrPI),
      ROW_WITH(VyrPGMCreateTopCircle(f, d, middle, floor, euclidean.get()),
               (op.SetStartingPoint(north, nullptr), op.SetEndingPoint(east, nullptr)), 3 * VyrPI),
      ROW_WITH(VyrPGMCreateExtrapolOpWireOnShell(f, d, onFloor, floor),
               op.Append(CellAt<VyrVertex>(onFloor, {7, 1, 0}), 0), 8),
      ROW(VyrPGMCreateTopGeodesicPtPt(f, d, start, end, floor), 5),
      ROWS(CreateGeodesicPointDir(f, d, floor, face, &inside, &along, 3, skill), 3),
  });
}

TEST_F(BuiltOperatorsTest, ShellsAreOpenedPartedAndMended) {
  VyrGeoFactory* const f = factory_;
  VyrTopData* const d = &data_;
  // The skin measures 400, and 300 once the lid is off.
  VyrBody* const box = Keep(MakeBox(*f, {0, 0, 0}, 10, 10, 5));
  // Cuts the box at x = 4 in a section of 10 * 5 = 50. The expected 450 counts that section once
  // beside the skin of 400.
  VyrPlane* const wall = Keep(f->CreatePlane(VyrMathPlane({4, 0, 0}, VyrMathVector(0, 1, 0), VyrMathVector(0, 0, 1))));
  VyrBody* const left = Keep(MakeSheet(*f, {0, 0, 0}, {10, 0, 0}, {0, 6, 0}));
  // Starts at y = 2, so it shares the border at x = 10 with the left sheet only from y = 2 to 6.
  // That is the length of 4 that the finder of coincident edges gives.
  VyrBody* const right = Keep(MakeSheet(*f, {10, 2, 0}, {7, 0, 0}, {0, 6, 0}));
  VyrListPtrVyrBody bodies{left, right};
  VyrListPtrVyrCell lid{CellAt<VyrFace>(box, {5, 5, 5})};
  Check({
      ROWS(CreateRemoveFacesInShell(f, d, box, &lid), 300),
      ROW(VyrPGMCreateSplitBySurfaceOperator(f, d, wall, box), 450),
      ROW(VyrPGMCreateTopologicalHealing(f, d, left, ShellOf(left)), 60),
      ROW(VyrPGMCreateTopBoundaryHomogenize(f, d, nullptr, bodies, 0.001), 102),
      ROW(VyrPGMCreateTopCoincidentEdgesFinder(f, d, &bodies), 4),
      ROW(VyrPGMCreateTopCurveChecker(f, d, {left, right}), 0),
      ROW(CreateBodyMonoWireMonoEdge(CellAt<VyrEdge>(left, {10, 3, 0}), f, nullptr, 1), 6),
      ROW(CreateBodyMonoShellMonoFace(CellsOf<VyrFace>(left)[1], f, nullptr, 1), 60),
      ROW(CreateBodyMonoShell(ShellOf(right), f, nullptr), 42),
  });
  VyrBody* const bent = Keep(MakePolyline(*f, {{0, 0, 0}, {4, 0, 0}, {4, 3, 0}}));
  auto* const wire = static_cast<VyrWire*>(bent->GetDomain(1));
  // The status and the analysis are plain objects, deleted by unique_ptr, where the operators are
  // interfaces that go through Adopt.
  const std::unique_ptr<VyrPGMWireStatus> status(builder_->VyrPGMCreateWireStatus(wire));
  EXPECT_NEAR(status->GetLength(), 7, 1e-9);
  const std::unique_ptr<VyrPGMWireAnalysis> analysis(builder_->VyrPGMCreateWireAnalysis(wire, nullptr, 0));
  // The right angle at (4, 0, 0) is far beyond the tolerance of 0.1, so the wire falls apart into
  // its two legs.
  EXPECT_EQ(Keep(analysis->SplitToG1Wires(f, 0.1))->GetNbDomains(), 2);
}

// Two boxes that touch in half a side.
TEST_F(BuiltPlatformOperatorsTest, BodiesAreMadeCompatibleAndPositioned) {
  VyrGeoFactory* const f = factory_;
  VyrTopData* const d = &data_;
  VyrBody* const box = Keep(MakeBox(*f, {0, 0, 0}, 10, 10, 10));
  // Touches the first box at x = 10 from y = 5 to 10, in an area of 5 * 10 = 50. Two skins of 600
  // make 1200 as long as both keep their own copy of it, and 1150 when it counts once.
  VyrBody* const next = Keep(MakeBox(*f, {10, 5, 0}, 10, 10, 10));
  VyrBody* const left = Keep(MakeSheet(*f, {0, 0, 0}, {10, 0, 0}, {0, 6, 0}));
  VyrBody* const right = Keep(MakeSheet(*f, {10, 0, 0}, {7, 0, 0}, {0, 6, 0}));
  VyrListPtrVyrBody boxes{box, next}, wires{Keep(MakePolyline(*f, {{4, 0, 0}, {4, 6, 0}}))};
  Check({
      ROWS(CreateSewSkin(f, d, left, right), 102),
      ROWS(CreateCompatibleForKro(f, d, box, next), 1200),
      ROW(VyrPGMCreateCompatibleForKro(f, d, &boxes), 1200),
      ROW(VyrPGMCreateCompatibleForCVM(f, d, &boxes), 1200),
      ROW(VyrPGMCreateCompatibleForCVM(f, d, box, next), 1200),
      ROW(VyrPGMCreateCompatibleFull(f, d, box, next), 1150),
      ROW(VyrPGMCreateCompatible_Kernel(f, d, &boxes, 0, 0), 1200),
      ROW(VyrPGMCreateSplitShellByWires(f, d, &wires, left), 60),
      ROWS(CreateRecomposeShells(f, d, left), 60),
  });
  EXPECT_EQ(builder_->VyrTopOriShellVsVolume(f, ShellOf(box), level_), 1);
  VyrListPtrVyrFace flat;
  // Neighbouring faces of a box meet at right angles, far more than 0.1, so the selection does not
  // spread beyond the face it starts from.
  builder_->VyrGMMorphantSelectFacesWithAnglePropagationBasic(box, {CellsOf<VyrFace>(box)[1]}, 0.1, flat, level_, 0,
                                                              nullptr);
  EXPECT_EQ(flat.Size(), 1);
}

TEST_F(BuiltPlatformOperatorsTest, FacesAreSelectedAndFollowed) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  VyrFace* const lid = CellAt<VyrFace>(box, {5, 5, 10});
  // The bottom stops the spread over connected faces: 600 - 100 = 500.
  VyrListPtrVyrCell barriers{CellAt<VyrFace>(box, {5, 5, 0})};
  VyrListPtrVyrFace selected, around;
  Check({
      ROW(VyrPGMCreateLiveSelectFaceBasicOpe(&data_, box, {lid}, VyrGMMorphantSelectTangentFaces, &selected), 100),
      ROW(VyrPGMCreateLiveSelectFaceBasicOpe(&data_, box, {lid}, VyrGMMorphantSelectConnectedFaces, &barriers), 500),
  });
  // The first row has filled this list while Check ran. No face is tangent to the lid, so it holds
  // the lid alone.
  EXPECT_EQ(selected, VyrListPtrVyrFace{lid});
  // Starts from the selected lid and gives the faces around it, which are the four sides.
  EXPECT_EQ(builder_->VyrGMMorphantSelectFacesBasic(box, {lid}, VyrGMMorphantSelectGivenFaces, selected, &around, 0,
                                                    level_, 0),
            S_OK);
  EXPECT_EQ(around.Size(), 4);

  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 6, 0}));
  VyrListPtrVyrBody wires{Keep(MakePolyline(*factory_, {{4, 0, 0}, {4, 6, 0}}))};
  VyrKroJournalList journal(level_), tracked(level_);
  // Has a journal of its own, so that the split below writes into it what became of the face. The
  // tracker reads it afterwards, so the split has to run first.
  VyrTopData data(level_, &journal);
  VyrBody* const cut = Run(builder_->VyrPGMCreateSplitShellByWires(factory_, &data, &wires, sheet))[1];
  VyrFace* const face = CellsOf<VyrFace>(sheet)[1];
  // Follows one face of the sheet, named by its tag, into the cut sheet and writes what it finds
  // into the tracked journal.
  const auto follow = [&](unsigned int tag) {
    return builder_->VyrGMMorphantManifoldTracker({sheet}, {cut}, journal, {tag}, *level_, tracked);
  };
  EXPECT_EQ(follow(face->GetTag()), S_OK);
  VyrListPtrVyrGeometry images;
  tracked.FindLasts(face, images);
  // The wire at x = 4 has parted the face in two.
  EXPECT_EQ(images.Size(), 2);
  // The lid belongs to the box and not to the sheet, so its tag cannot be followed.
  EXPECT_EQ(follow(lid->GetTag()), E_FAIL);

  VyrKroJournalList growth(level_), grown(level_);
  // Written by hand, without an operator: the face lives on and the lid counts as grown from it.
  // Both have to be found, which is why the box is among the bodies followed into.
  growth.ReportModification({face}, {face, lid});
  EXPECT_EQ(builder_->VyrGMMorphantManifoldTracker({sheet}, {sheet, box}, growth, {face->GetTag()}, *level_, grown),
            S_OK);
  // Emptied so that the count below tells of this search alone.
  images.RemoveAll();
  grown.FindLasts(face, images);
  EXPECT_EQ(images.Size(), 2);
}

// A maker answers null, or the operator does without or refuses to run.
TEST_F(BuiltOperatorsTest, MissingArgumentsAreTold) {
  VyrBody* const floor = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 6, 0}));
  VyrBody* const high = Keep(MakeSheet(*factory_, {0, 0, 3}, {10, 0, 0}, {0, 6, 0}));
  VyrBody* const line = Keep(MakePolyline(*factory_, {{1, 1, 0}, {4, 5, 0}}));
  // Accepts three outcomes: no operator, an operator whose run leaves no result, or a VyrError
  // from making or running it. Any other exception fails the test.
  const auto expectNothing = [](const auto& make) {
    try {
      if (const auto op = Adopt(make())) {
        op->Run();
        EXPECT_FALSE(op->GetResult());
      }
    } catch (const VyrError&) {
    }
  };
  expectNothing([&] { return builder_->VyrPGMCreateLayDownOperator(factory_, &data_, nullptr, floor); });
  expectNothing([&] { return builder_->VyrPGMCreateLayDownOperator(factory_, &data_, line, nullptr); });
  expectNothing([&] { return builder_->VyrPGMCreateDistanceMinBodyBody(nullptr, &data_, floor, high); });
  expectNothing([&] { return builder_->VyrPGMCreateTopologicalHealing(nullptr, &data_, floor, ShellOf(floor)); });
  expectNothing([&] { return builder_->VyrPGMCreateTopologicalHealing(factory_, &data_, nullptr, ShellOf(floor)); });
}

// The tool that an interface stands for is found behind the interfaces of both families.
TEST_F(BuiltOperatorsTest, ToolsTellWhatTheyWereMadeWith) {
  VyrGeoFactory* const f = factory_;
  VyrTopData* const d = &data_;
  VyrBody* const floor = Keep(MakeSheet(*f, {0, 0, 0}, {10, 0, 0}, {0, 6, 0}));
  const double at[2] = {0, 1}, value[2] = {2, 2};
  VyrLaw* const law = Keep(f->CreateInterpolatedLaw(2, at, value));
  VyrMathDirection up(0, 0, 1);
  // The last two makers are called without the top data, with or without a level. Their tools are
  // wrapped again from the raw pointer to fit the type of the array, while the temporary lets go
  // at the end of its expression.
  const VyrRef<VyrIPGMDistanceTool> tools[] = {
      Adopt(builder_->VyrPGMCreateTopEuclidianDistanceTool(f, d, -1, law)),
      Adopt(builder_->VyrPGMCreateTopGeodesicDistanceTool(f, d, -1, law)),
      Adopt(builder_->VyrPGMCreateTopDirectionalDistanceTool(f, d, up, -1, law)),
      VyrRef<VyrIPGMDistanceTool>(Adopt(builder_->VyrPGMCreateEuclidianDistanceTool(f, level_, -1, law)).get()),
      VyrRef<VyrIPGMDistanceTool>(Adopt(builder_->VyrPGMCreateEuclidianDistanceTool(f, -1, law)).get()),
  };
  for (const auto& tool : tools) {
    ASSERT_TRUE(tool);
    // Made with -1, so that a side that was dropped or turned to 1 would show.
    EXPECT_EQ(tool->GetSide(), -1);
    void* found = nullptr;
    // Stops the test on failure, since the pointer found is used right below.
    ASSERT_EQ(tool->QueryInterface(IID_VyrIKroDistanceTool, &found), S_OK);
    const auto distance = Adopt(static_cast<VyrIKroDistanceTool*>(found));
    // Asks an extrapolation tool for what it was made with. The distance tool has to be the very
    // same object, not an equal one; it comes with a reference, hence Adopt. The support is a body
    // of the factory and is compared as a raw pointer.
    const auto check = [&](const auto& extrapolation) {
      VyrIKroDistanceTool* its = nullptr;
      extrapolation->GetDistanceTool(its);
      EXPECT_EQ(Adopt(its), distance);
      VyrBody* support = nullptr;
      extrapolation->GetSupport(support);
      EXPECT_EQ(support, floor);
    };
    check(Adopt(builder_->VyrPGMCreateExtrapParCornerTool(f, d, distance.get(), floor)));
    check(Adopt(builder_->VyrPGMCreateExtrapParTangencyTool(f, d, distance.get(), floor)));
    check(Adopt(builder_->VyrPGMCreateExtrapolParallelTool(f, d, distance.get(), floor, 1)));
  }
}
