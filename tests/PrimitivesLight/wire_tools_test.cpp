/*
 * These tests lengthen an open polyline wire by a curve at one of its end vertices, with or
 * without dropping an edge there first, and check the corners and length of the new body. An input
 * body, a vertex and a curve go into VyrWireTools or into the operator from VyrCreateTopWire. Run
 * builds the result, and GetResult hands it over afterwards. The input body serves for several
 * runs, so it has to come through each of them unchanged. Input that cannot be continued ends in
 * an exception from Run.
 */
#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "PrimitiveFactories.h"
#include "TestBodies.h"
#include "VyrCircle.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrKroJournalList.h"
#include "VyrLine.h"
#include "VyrMathConstants.h"
#include "VyrTopWireExtr.h"
#include "VyrWireTools.h"

namespace {

class WireTools : public CellsTest {
protected:
  VyrCurve* Line(const VyrMathPoint& from, const VyrMathPoint& to) { return factory_->CreateLine(from, to); }
  // The cast is unchecked, so the body must have a wire as its first domain.
  static VyrWire* WireOf(const VyrBody* body) { return static_cast<VyrWire*>(body->GetDomain(1)); }
};

}  // namespace

TEST_F(WireTools, AWireGoesOnFromEitherEnd) {
  const VyrMathPoint a(0, 0, 0), b(10, 0, 0), c(10, 10, 0), far(20, 20, 0);
  struct Case {
    int vertex;    // of the old wire, from 0
    int replaced;  // edge, 0 none
    bool reaches;  // the line ends there instead of starting
    std::vector<VyrMathPoint> corners;
  };
  // In {1, 1, true} the vertex is b and edge 1 runs from a to b. Dropping that edge leaves b to c,
  // and the line from far to b makes the corners far, b, c. When an edge is replaced, the vertex
  // is therefore its inner end, not the end of the old wire.
  const Case cases[] = {
      {0, 0, true, {far, a, b, c}},  {0, 0, false, {far, a, b, c}}, {2, 0, true, {a, b, c, far}},
      {2, 0, false, {a, b, c, far}}, {1, 1, true, {far, b, c}},     {1, 2, false, {a, b, far}},
  };
  VyrBody* const old = Keep(MakePolyline(*factory_, {a, b, c}));
  // All twelve runs, six cases on two levels, start from this one frozen body.
  old->Freeze();
  const auto older = VyrRef<VyrSoftwareConfiguration>::Adopt(new VyrSoftwareConfiguration(1000));
  for (VyrSoftwareConfiguration* const level : {level_, older.get()}) {
    for (const Case& it : cases) {
      VyrVertex* const vertex = WireOf(old)->GetVertex(it.vertex);
      const VyrMathPoint at = vertex->GetMathPoint();
      VyrKroJournalList journal;
      VyrTopData data(level, &journal);
      // Cells count from 1, so replaced 0 asks for cell 0, which stands for no edge to replace.
      VyrWireTools tools(factory_, &data, old, vertex, it.reaches ? Line(far, at) : Line(at, far),
                         static_cast<VyrEdge*>(WireOf(old)->GetCell(it.replaced)));
      tools.Run();
      VyrBody* const body = Keep(tools.GetResult());
      EXPECT_EQ(FindFaults(body), "");
      const VyrWire* const wire = WireOf(body);
      // A wire of n edges has vertices 0 to n. This must hold before the loop, which uses the same
      // index for the corners.
      ASSERT_EQ(wire->GetNbCells() + 1, static_cast<int>(it.corners.size()));
      for (int i = 0; i <= wire->GetNbCells(); ++i) {
        ASSERT_NE(wire->GetVertex(i), nullptr);
        EXPECT_LT(wire->GetVertex(i)->GetMathPoint().DistanceTo(it.corners[i]), 1e-9);
      }
      // The new vertex takes the place of the one passed in, and the other vertex is the free end
      // of the line, whichever way the line runs.
      EXPECT_LT(tools.GetNewVertex()->GetMathPoint().DistanceTo(at), 1e-9);
      EXPECT_LT(tools.GetOtherVertex()->GetMathPoint().DistanceTo(far), 1e-9);
      if (level != level_) continue;  // whose journal names the new cells alone
      // The old end has moved away to the new one.
      VyrListPtrVyrGeometry images;
      // With an edge replaced, the old end is not the vertex passed in. In {1, 1, true} that is
      // vertex 1, but the end that moves to far is vertex 0; in {1, 2, false} it is vertex 2.
      journal.FindLasts(WireOf(old)->GetVertex(it.vertex == 0 || it.replaced == 1 ? 0 : 2), images);
      EXPECT_NE(images.Locate(tools.GetOtherVertex()), 0);
      VyrListPtrVyrGeometry origins;
      // Read backwards, the journal must lead from the new vertex to the vertex passed in and to
      // nothing else.
      journal.FindFirsts(tools.GetNewVertex(), origins);
      EXPECT_EQ(origins, VyrListPtrVyrGeometry{vertex});
    }
  }
  EXPECT_EQ(old->GetNbCells(1), 2);
  EXPECT_NEAR(MeasureLength(old), 20, 1e-9);
}

TEST_F(WireTools, TheOnlyEdgeMayBeReplaced) {
  VyrBody* const old = Keep(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}}));
  // Once the only edge is dropped, no old edge is left to show which way the wire runs. The kept
  // vertex must still have its old index, 0 or 1, for both directions of the line.
  for (const int end : {0, 1}) {
    VyrVertex* const vertex = WireOf(old)->GetVertex(end);
    const VyrMathPoint at = vertex->GetMathPoint(), to(5, 5, 0);
    for (VyrCurve* const line : {Line(at, to), Line(to, at)}) {
      VyrWireTools tools(factory_, &data_, old, vertex, line, static_cast<VyrEdge*>(WireOf(old)->GetCell(1)));
      tools.Run();
      VyrBody* const body = Keep(tools.GetResult());
      EXPECT_EQ(FindFaults(body), "");
      EXPECT_EQ(WireOf(body)->GetVertex(end), tools.GetNewVertex());
      // The point (5, 5, 0) is equally far from both ends: 5 along x and 5 along y, hence the root
      // of 50.
      EXPECT_NEAR(MeasureLength(body), std::sqrt(50), 1e-9);
    }
  }
}

TEST_F(WireTools, TheWireOperatorExtendsWhenItIsMade) {
  VyrBody* const old = Keep(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}}));
  VyrVertex* const end = WireOf(old)->GetVertex(1);
  VyrCurve* const line = Line({10, 0, 0}, {10, 30, 0});
  const std::unique_ptr<VyrTopWireExtr> op(VyrCreateTopWire(factory_, &data_, old, end, line));
  // The mode has to be set before Run, which builds the body whose frozen state is checked below.
  op->SetFreezeMode(VyrBodyFreezeOff);
  op->Run();
  VyrBody* const body = Keep(op->GetResult());
  EXPECT_FALSE(body->IsFrozen());
  EXPECT_EQ(op->GetWire(), WireOf(body));
  // The old edge of 10 and the line of 30 add up to 40.
  EXPECT_NEAR(MeasureLength(body), 40, 1e-9);

  // An operator that is never run leaves nothing but its input.
  VyrCurve* const unused = Keep(Line({10, 0, 0}, {20, 0, 0}));
  delete VyrCreateTopWire(factory_, &data_, old, end, unused);
  EXPECT_FALSE(unused->IsDeleted());
  // Without a curve no operator is made at all, whereas a missing vertex still yields one, and the
  // error comes only from Run.
  EXPECT_EQ(VyrCreateTopWire(factory_, &data_, old, end, nullptr), nullptr);
  const std::unique_ptr<VyrTopWireExtr> nowhere(VyrCreateTopWire(factory_, &data_, old, nullptr, line));
  EXPECT_THROW(nowhere->Run(), VyrTopOpInError);
}

TEST_F(WireTools, RefusesWhatDoesNotGoOn) {
  VyrBody* const open = Keep(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}}));
  VyrBody* const closed = Keep(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}}, true));
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  VyrCurve* const line = Keep(Line({0, 0, 0}, {0, 0, 9}));
  VyrCurve* const apart = Keep(Line({0, 0, 1}, {0, 0, 9}));
  const auto edge = [&](int i) { return static_cast<VyrEdge*>(WireOf(open)->GetCell(i)); };
  VyrVertex *const first = WireOf(open)->GetVertex(0), *const second = WireOf(open)->GetVertex(1);
  struct Case {
    VyrBody* body;
    VyrVertex* vertex;
    VyrCurve* curve;
    VyrEdge* replaced;
  };
  // In order: an inner vertex; a line that starts 1 above the vertex; the middle edge, which does
  // not touch it; the edge whose loss would leave the line apart from the rest; the edge at the
  // opposite end; a closed wire, which has no end; and a body that is a sheet instead of a wire.
  const Case cases[] = {{open, second, line, nullptr},
                        {open, first, apart, nullptr},
                        {open, first, line, edge(2)},
                        {open, first, line, edge(1)},
                        {open, first, line, edge(3)},
                        {closed, WireOf(closed)->GetVertex(0), line, nullptr},
                        {sheet, VyrCellsOf<VyrVertex>(sheet)[1], line, nullptr}};
  for (const Case& it : cases) {
    VyrWireTools tools(factory_, &data_, it.body, it.vertex, it.curve, it.replaced);
    try {
      tools.Run();
      // The pointer difference is the index of the case, which tells the failures in this loop
      // apart.
      ADD_FAILURE() << &it - cases;
    } catch (const VyrTopOpIntError& error) {
      EXPECT_STREQ(error.GetMsgId(), "TopOpIntBadTopology");
    }
    EXPECT_EQ(tools.GetResult(), nullptr);
  }
}
