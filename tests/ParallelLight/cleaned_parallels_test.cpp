#include <algorithm>
#include <cmath>

#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "JoinedSheets.h"
#include "TestBodies.h"
#include "VyrCompositeLaw.h"
#include "VyrCreateTopDistanceTools.h"
#include "VyrCreateTopParallel.h"
#include "VyrCylinder.h"
#include "VyrInterpolatedLaw.h"
#include "VyrKroJournalList.h"
#include "VyrLawUtilities.h"
#include "VyrLayDownOperator.h"
#include "VyrSimplifyParallelTool.h"
#include "VyrTopDistanceTool.h"
#include "VyrTopGeodesicDistanceTool.h"
#include "VyrTopParallelFreeze.h"

namespace {

// What a host gives to smooth wires: one segment takes the place of all that go the same way within the tolerance.
class Straightener : public VyrSimplifyParallelTool {
public:
  // The counter is the test's own variable and must outlive this tool and its copies, which all
  // add to it.
  Straightener(VyrGeoFactory* factory, VyrTopData* data, int& calls)
      : VyrSimplifyParallelTool(factory, data), calls_(calls) {}

  // The given wire keeps a vertex, so far along the wire beside its old place.
  void MoveVertex(int vertex, double along) {
    // Vertex 0 stands for "none", since the first vertex stays anyway.
    moved_ = vertex;
    along_ = along;
  }

  // Walks along the first domain and keeps the vertices that are fixed or too far out of line,
  // then builds a polyline through them. Null means that nothing could be dropped. Otherwise the
  // new body is returned, deformation is raised to the largest shift, and the lists that were
  // given are filled with the pairs of old and new cells.
  VyrBody* Simplify(VyrBody* body, VyrBody* support, VyrListPtrVyrCell* fixed, double tolerance, double,
                    const double[2], double& deformation, VyrListPtrVyrEdge* images, VyrListPtrVyrVertex* vertices,
                    VyrListPtrVyrVertex* vertexImages) override {
    ++calls_;
    const auto* const wire = static_cast<VyrWire*>(body->GetDomain(1));
    const int count = wire->GetNbCells();
    // The first vertex is put in here and the last one after the loop, so the ends of the wire
    // always stay.
    std::vector<int> kept{0};
    for (int i = 1; i < count; ++i) {
      const VyrMathPoint from = wire->GetVertex(kept.back())->GetMathPoint(), at = wire->GetVertex(i)->GetMathPoint();
      const VyrMathVector way = wire->GetVertex(i + 1)->GetMathPoint() - from;
      // The cross product divided by the length gives the distance of the vertex from the line
      // between the last kept vertex and the next one. For (2, 0.004) between (0, 0) and (4, 0)
      // that is 0.004 * 4 / 4 = 0.004, well within a tolerance of 0.05.
      const double off = (way ^ (at - from)).Norm() / way.Norm();
      // The vertex to be moved is held only when there is no support, so wires that come with a
      // support aren't affected by it.
      const bool isFixed = (fixed && fixed->Locate(wire->GetVertex(i))) || (!support && i == moved_);
      if (off > tolerance || isFixed)
        kept.push_back(i);
      else
        deformation = std::max(deformation, off);
    }
    kept.push_back(count);
    // A wire of count edges has count + 1 vertices; if all are kept there is nothing to simplify.
    if (static_cast<int>(kept.size()) == count + 1) return nullptr;
    std::vector<VyrMathPoint> points;
    for (const int i : kept) points.push_back(wire->GetVertex(i)->GetMathPoint());
    // The vertex to be moved is taken to be the second kept one with another after it, so
    // points[0] to points[2] gives the direction of the wire there.
    if (!support && moved_) {
      VyrMathVector way = points[2] - points[0];
      way.Normalize();
      points[1] = points[1] + way * along_;
      deformation = std::max(deformation, std::abs(along_));
    }
    VyrBody* simple = MakePolyline(*GetFactory(), points);
    if (support) {
      // These data carry no journal of this tool, whose reports are written further down from the
      // old wire straight to the final one.
      VyrTopData silent(GetSoftwareConfiguration());
      const std::unique_ptr<VyrLayDownOperator> layDown(VyrCreateTopLayDown(GetFactory(), &silent, simple, support));
      layDown->Run();
      VyrBody* const laid = layDown->GetResult();
      // Laying down may hand back the very same body, which must then not be removed. If it made
      // another one, the polyline is no longer needed.
      if (laid != simple) GetFactory()->Remove(simple);
      simple = laid;
    }
    const auto* const result = static_cast<VyrWire*>(simple->GetDomain(1));
    // Each old edge gets the new edge that covers it, so images has one entry per old edge, with
    // repeats. If {0, 4, 6} are kept, edges 1 to 4 go to part 1, and edges 5 and 6 to part 2.
    // Edges count from 1, vertices from 0.
    for (int part = 1, i = 1; i <= count; ++i) {
      if (i > kept[part]) ++part;
      VyrCell* const image = result->GetCell(part);
      if (images) images->Append(static_cast<VyrEdge*>(image));
      if (journal_) journal_->ReportModification({wire->GetCell(i)}, {image});
    }
    // Only kept vertices have an image. The two lists run in step: entry i of one belongs to entry
    // i of the other.
    for (std::size_t i = 0; i < kept.size(); ++i) {
      VyrVertex *const old = wire->GetVertex(kept[i]), *const image = result->GetVertex(static_cast<int>(i));
      if (vertices) vertices->Append(old);
      if (vertexImages) vertexImages->Append(image);
      if (journal_) journal_->ReportModification({old}, {image});
    }
    return simple;
  }
  // Until a journal is set here the pointer is null, and Simplify reports nothing.
  void SetReport(VyrKroJournalList* journal) override { journal_ = journal; }
  void GetReport(VyrKroJournalList*& journal) override { journal = journal_; }
  // The copy moves the same vertex and counts into the same variable, but starts without a
  // journal.
  void Transfer(VyrSimplifyParallelTool*& kept) override {
    auto* const copy = new Straightener(GetFactory(), GetTopData(), calls_);
    copy->MoveVertex(moved_, along_);
    kept = copy;
  }

private:
  VyrKroJournalList* journal_ = nullptr;
  int& calls_;
  int moved_ = 0;
  double along_ = 0;
};

class CleanedParallel : public CellsTest {};

}  // namespace

// The wire's small steps go before it is offset, and those of the parallel afterwards.
TEST_F(CleanedParallel, HasFewerEdges) {
  // The wire zigzags by 0.004 up to x = 8 and is straight from there to x = 20. All of this lies
  // within the tolerance of 0.05, so a cleaned line can do with a single edge.
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-20, -20, 0}, {60, 0, 0}, {0, 60, 0}));
  std::vector<VyrMathPoint> points{{0, 0, 0}};
  for (int i = 1; i < 5; ++i) points.emplace_back(2 * i, i % 2 ? 0.004 : 0, 0);
  points.emplace_back(10, 0, 0);
  points.emplace_back(20, 0.0, 0);
  VyrBody* const wire = Keep(MakePolyline(*factory_, points));
  // Cleaning is tried with two modes of smoothing, without any, and with a distance that changes
  // its slope. There the parallel has a real corner, so two edges must remain.
  const struct {
    int smoothing, in3D;
    double kink;  // of the distance, which grows up to there
    int edges;    // 0: many
  } cases[] = {{1, 0, 0, 1}, {2, 1, 0, 1}, {0, 0, 0, 0}, {1, 0, 0.25, 2}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.smoothing);
    const double places[3] = {0, one.kink, 1}, values[3] = {1, 3, 3};
    VyrRawCollPV pieces;
    // With the kink at 0 the rising piece would have no length, so the law consists of the
    // constant piece alone.
    if (one.kink > 0) pieces.Append(Keep(factory_->CreateInterpolatedLaw(2, places, values)));
    pieces.Append(Keep(factory_->CreateInterpolatedLaw(2, places + 1, values + 1)));
    VyrLaw* const law = Keep(VyrLawUtilities(factory_).CreateCompositeLaw(pieces));
    const std::unique_ptr<VyrDistanceTool> distance(VyrCreateTopEuclidianDistanceTool(factory_, &data_, 1, law));
    VyrTopDistanceTool* const tool = VyrTopDistanceTool::CastToTopDistanceTool(distance.get());
    // The settings are made before the operator is created from this tool.
    tool->SetTolerance(0.05);
    tool->SetNewSmoothing(one.smoothing);
    tool->SetOutputWireCleaning3DMode(one.in3D);
    const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
    VyrTopData data(level_, journal.get());
    const std::unique_ptr<VyrTopParallel> op(VyrCreateTopParallel(factory_, &data, wire, sheet, tool));
    int calls = 0;
    Straightener straightener(factory_, &data_, calls);
    // The simplifier is set through VyrTopParallelFreeze. The cast isn't checked, so the factory
    // must have made an operator of that type.
    static_cast<VyrTopParallelFreeze&>(*op).SetSimplifyTool(&straightener);
    ASSERT_EQ(op->Run(), 0);
    VyrBody* const result = op->GetResult();
    ASSERT_TRUE(result);
    EXPECT_EQ(FindFaults(Keep(result)), "");
    EXPECT_EQ(result->GetNbDomains(), 1);
    // A kink at 0.25 lies 5 along the wire of 20. The distance grows from 1 to 3 up to there,
    // which gives a slanted piece of sqrt(5 * 5 + 2 * 2) = sqrt(29), and the other 15 run
    // straight.
    EXPECT_NEAR(MeasureLength(result), one.kink > 0 ? std::sqrt(29) + 15 : 20, 0.01);
    const int edges = CellsOf<VyrEdge>(result).Size();
    EXPECT_TRUE(one.edges ? edges == one.edges : edges > 2) << edges;
    // With smoothing the simplifier must be called more than once, for the wire and for its
    // parallel. Without it a single call would still pass.
    EXPECT_EQ(calls > 1, one.smoothing > 0);
    for (VyrEdge* const edge : CellsOf<VyrEdge>(result)) {
      VyrListPtrVyrGeometry origins;
      // The origins must still lead to the given wire, although the operator worked on a
      // simplified one.
      journal->FindFirsts(edge, origins, 1);
      EXPECT_TRUE(std::any_of(origins.begin(), origins.end(),
                              [&](VyrGeometry* origin) { return static_cast<VyrTopology*>(origin)->IsIn(wire); }));
    }
  }
}

// The straight wire between two faces was laid now on the one, now on the other.
TEST_F(CleanedParallel, StartsInAGap) {
  // The faces end at angle 1 and begin again at 1.002. On a radius of 10 that is a gap of 0.02,
  // which the joining tolerance of 0.05 covers.
  VyrListPtrVyrBody halves{
      Keep(MakeSurfaceBody(*factory_, factory_->CreateCylinder(VyrMathAxis(), 10, 0, 1, 0, 20))),
      Keep(MakeSurfaceBody(*factory_, factory_->CreateCylinder(VyrMathAxis(), 10, 1.002, 2, 0, 20)))};
  VyrBody* const shell = Keep(JoinSheets(halves, 0.05));
  std::vector<VyrMathPoint> points;
  for (int i = 0; i <= 8; ++i) {
    // Both ends lie in the middle of the gap at 1.001. Between them odd points are at 1.0022 over
    // the second face and even ones at 0.9998 over the first, so neighbouring points lie over
    // different faces.
    const double angle = 1.001 + (i % 8 == 0 ? 0 : i % 2 ? 0.0012 : -0.0012);
    points.emplace_back(10 * std::cos(angle), 10 * std::sin(angle), 2 + 2 * i);
  }
  VyrBody* const wire = Keep(MakePolyline(*factory_, points));
  const double places[2] = {0, 1}, values[2] = {2, 2};
  VyrLaw* const law = Keep(factory_->CreateInterpolatedLaw(2, places, values));
  for (const short side : {1, -1}) {
    SCOPED_TRACE(side);
    const std::unique_ptr<VyrDistanceTool> distance(VyrCreateTopGeodesicDistanceTool(factory_, &data_, side, law));
    VyrTopDistanceTool* const tool = VyrTopDistanceTool::CastToTopDistanceTool(distance.get());
    tool->SetTolerance(0.05);
    tool->SetNewSmoothing(1);
    const std::unique_ptr<VyrTopParallel> op(VyrCreateTopParallel(factory_, &data_, wire, shell, tool));
    int calls = 0;
    Straightener straightener(factory_, &data_, calls);
    static_cast<VyrTopParallelFreeze&>(*op).SetSimplifyTool(&straightener);
    ASSERT_EQ(op->Run(), 0);
    VyrBody* const result = Keep(op->GetResult());
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), 1);
    // The wire climbs from z = 2 to z = 18, so a straight parallel is 16 long.
    EXPECT_NEAR(MeasureLength(result), 16, 0.1);
    for (const VyrVertex* const vertex : CellsOf<VyrVertex>(result)) {
      const VyrMathPoint at = vertex->GetMathPoint();
      // A distance of 2 along a radius of 10 is an angle of 0.2, which leads from 1.001 to 0.801
      // or 1.201.
      EXPECT_NEAR(std::atan2(at.GetY(), at.GetX()), side == 1 ? 0.801 : 1.201, 0.003);
    }
  }
}

// Two wires over a gap became one; its lines start beside the border there, on the face ahead of them.
TEST_F(CleanedParallel, CrossesAGapAtAnAngle) {
  // The radius is so large that the shell is almost flat, and lengths along it can be compared
  // with plain distances.
  constexpr double kRadius = 20000, kHalf = 20, kGap = 0.02, kLength = 9, kDistance = 3, kAngle = VyrPI / 3;
  // The limits are given as lengths along the arc and divided by the radius to get angles.
  const auto makeHalf = [&](double from, double to) {
    return Keep(MakeSurfaceBody(
        *factory_, factory_->CreateCylinder(VyrMathAxis(), kRadius, from / kRadius, to / kRadius, -kHalf, kHalf)));
  };
  VyrBody* const shell = Keep(JoinSheets({makeHalf(-kHalf, 0), makeHalf(kGap, kHalf)}, 0.05));
  // Positions are lengths along a line that leans by kAngle: at 9 it is about 7.79 across and 4.5
  // up. The middle point gives each wire two edges.
  const auto makeWire = [&](double from, double to) {
    std::vector<VyrMathPoint> points;
    for (const double share : {0.0, 0.5, 1.0}) {
      const double at = std::lerp(from, to, share), turn = at * std::sin(kAngle) / kRadius;
      points.emplace_back(kRadius * std::cos(turn), kRadius * std::sin(turn), at * std::cos(kAngle));
    }
    return Keep(MakePolyline(*factory_, points));
  };
  // The second wire starts at kGap / sin(kAngle), about 0.023 along the line. That is 0.02 across,
  // just where the second face begins.
  VyrBody* const wire = Keep(JoinSheets({makeWire(-kLength, 0), makeWire(kGap / std::sin(kAngle), kLength)}, 0.05));
  const double places[2] = {0, 1}, values[2] = {kDistance, kDistance};
  VyrLaw* const law = Keep(factory_->CreateInterpolatedLaw(2, places, values));
  for (const short side : {1, -1}) {
    for (const double along : {0.01, -0.01}) {
      SCOPED_TRACE(side * along);
      const std::unique_ptr<VyrDistanceTool> distance(VyrCreateTopGeodesicDistanceTool(factory_, &data_, side, law));
      VyrTopDistanceTool* const tool = VyrTopDistanceTool::CastToTopDistanceTool(distance.get());
      tool->SetTolerance(0.05);
      tool->SetNewSmoothing(1);
      const std::unique_ptr<VyrTopParallel> op(VyrCreateTopParallel(factory_, &data_, wire, shell, tool));
      int calls = 0;
      Straightener straightener(factory_, &data_, calls);
      // Each of the two wires has two edges, so vertex 2 is where they were joined. It is shifted
      // 0.01 forwards or back along the line.
      straightener.MoveVertex(2, along);
      static_cast<VyrTopParallelFreeze&>(*op).SetSimplifyTool(&straightener);
      ASSERT_EQ(op->Run(), 0);
      VyrBody* const result = Keep(op->GetResult());
      ASSERT_TRUE(result);
      EXPECT_EQ(result->GetNbDomains(), 1);
      EXPECT_NEAR(MeasureLength(result), 2 * kLength, 1e-3);
      for (const VyrVertex* const vertex : CellsOf<VyrVertex>(result)) {
        const VyrMathPoint at = vertex->GetMathPoint();
        // This is the distance from the slanted line with its sign: it is 0 on the wire itself,
        // and side 1 must give -3. The shift of the vertex along the wire must not show here.
        EXPECT_NEAR(at.GetY() * std::cos(kAngle) - at.GetZ() * std::sin(kAngle), -side * kDistance, 1e-3);
      }
    }
  }
}
