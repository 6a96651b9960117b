// Whether a point lies in the band that the offset of a wire sweeps.
#include <algorithm>
#include <cmath>
#include <optional>

#include "ParallelJunction.h"
#include "PlaceOnWire.h"
#include "PrimitiveFactories.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCompositeLaw.h"
#include "VyrDistanceMinBodyBody.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrExtrapolParallelTool.h"
#include "VyrHybProject.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrLawUtilities.h"
#include "VyrMathBox.h"
#include "VyrMathConstants.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrScratch.h"
#include "VyrSelectCurveParallelTool.h"
#include "VyrTopDistanceTool.h"
#include "VyrVertex.h"
#include "VyrWire.h"
#include "VyrWireAnalysis.h"

namespace {

// Decides whether a point, or the point of a target wire nearest to the tested wire, lies in the
// band between that wire and its offset on a support. ComputeInMatter checks the input and runs
// one InMatterTest, which reduces the target to a point, tries the corners that the offset rounds,
// and then projects the point onto the smooth pieces of the wire. Corners and pieces write one
// shared answer and the nearest distance with its offset. In matter ends the search, while out of
// matter may still be overturned. Undecided means too close to call or unable to go on.
enum InMatter : int { kOutOfMatter = -1, kUndecided = 0, kInMatter = 1 };

// One object serves one Run: the answer, the nearest distance and the widened tolerance are not
// reset, and FindPoint may replace the target. It keeps references to the top data and the tool,
// so both must outlive it.
class InMatterTest {
public:
  InMatterTest(VyrGeoFactory* factory, VyrTopData& topData, VyrDistanceTool& tool, VyrBody* support, VyrBody* wire,
               VyrLaw** mappings, VyrBody* target)
      : factory_(factory),
        topData_(topData),
        tool_(tool),
        topTool_(VyrTopDistanceTool::CastToTopDistanceTool(&tool)),
        support_(support),
        body_(wire),
        wire_(wire->GetNbDomains() == 1 ? VyrAs<VyrWire>(wire->GetDomain(1)) : nullptr),
        mappings_(mappings),
        pointBody_(factory, nullptr),
        target_(target),
        tolerance_(factory->GetResolution()) {
    double own;
    // The resolution stays as the tolerance when the tool is no VyrTopDistanceTool or has no
    // tolerance of its own.
    if (topTool_ && (tool.GetType() > 4 ? topTool_->GetComputeParallelTolerance(own) : topTool_->GetTolerance(own)))
      tolerance_ = own;
  }

  void Run() {
    if (VyrIsMissing({tool_.GetCompositeLaw()}) || !FindPoint()) return;
    if (!wire_ || !wire_->GetNbCells()) return;
    const int count = wire_->GetNbCells();
    // A closed wire also has the corner from its last edge to its first: with 4 edges the pairs
    // are 4-1, 1-2, 2-3 and 3-4, while an open wire begins at 1-2. When a corner's test has to
    // end, the pieces are not tried either and the answer is undecided.
    for (int i = wire_->IsClosed() ? 1 : 2; i <= count && result_ != kInMatter; ++i) {
      if (!TestCorner(i == 1 ? count : i - 1, i)) return;
    }
    if (result_ != kInMatter) TestPieces();
  }

  int GetResult() const { return result_; }
  // Of the nearest place that was looked at, and the offset there.
  double GetDistance() const { return distance_; }
  double GetOffset() const { return offset_; }

private:
  // ---- Measures
  std::unique_ptr<VyrDistanceMinBodyBody> MeasureTo(VyrBody* from, VyrBody* to) const {
    std::unique_ptr<VyrKroOperator> op(tool_.GetDistOpe(factory_, &topData_, from, to));
    // Ownership passes to the result only if the cast succeeds. Otherwise op still deletes the
    // operator and the caller gets null, which it has to check.
    auto* const distance = dynamic_cast<VyrDistanceMinBodyBody*>(op.get());
    if (distance) op.release();
    return std::unique_ptr<VyrDistanceMinBodyBody>(distance);
  }
  // A wire stands for its nearest point.
  bool FindPoint() {
    if (target_->GetDimension() == 1) {
      const auto distance = MeasureTo(target_, body_);
      if (VyrIsMissing({distance.get()})) return false;
      distance->SetPointComputationMode(1);
      distance->Run();
      VyrPoint *nearest = nullptr, *onWire = nullptr;
      distance->GetPoints(nearest, onWire);
      // The scratch body takes the new vertex body, and from here on the target is that point.
      // Without a nearest point the target keeps dimension 1 and the check below ends the test.
      if (nearest) pointBody_.Replace(target_ = VyrCreateVertex(factory_, &topData_, nearest));
      factory_->Remove(onWire);
      factory_->Remove(nearest);
    }
    if (VyrIsMissing({target_ && target_->GetDimension() == 0 ? target_ : nullptr})) return false;
    VyrVertex* const vertex = VyrCellsOf<VyrVertex>(target_)[1];
    point_ = vertex->GetMathPoint();
    // Along an edge whose curves lie apart the place is anywhere between them, and where edges end apart between those.
    tolerance_ = std::max(tolerance_, GetJump(*vertex));
    VyrListPtrVyrCell edges;
    vertex->GetBoundedCells(nullptr, edges);
    vertex->GetLyingOnCells(support_, edges);
    for (const VyrCell* const cell : edges) {
      const auto* const edge = VyrAs<const VyrEdge>(cell);
      // The tolerance only grows: with 0.001 so far, an edge whose curves lie 0.01 apart makes it
      // 0.01.
      if (edge && edge->GetCurve()) tolerance_ = std::max(tolerance_, edge->GetCurve()->GetGap());
    }
    return true;
  }
  // Negative on the other side. Without a mapping the middle of the law counts.
  double EvalOffset(int edge, const VyrCrvParam& at) const {
    // Edges count from 1, mappings from 0. Single entries may be null, too.
    VyrLaw* const mapping = mappings_ ? mappings_[edge - 1] : nullptr;
    const VyrCompositeLaw& law = *tool_.GetCompositeLaw();
    return mapping ? law.EvalThrough(*mapping, at.GetParam()) : law.Eval(0.5);
  }
  // Where the distance jumps the end of the narrow band lies on the border of the wide one.
  double EvalLeastOffset(VyrVertex* vertex, double offset) const {
    VyrListPtrVyrCell edges;
    vertex->GetBoundedCells(wire_, edges);
    for (VyrCell* const edge : edges) {
      VyrCrvParam at;
      if (!vertex->GetParamOnEdge(static_cast<VyrEdge*>(edge), at)) continue;
      const double own = EvalOffset(wire_->GetPosition(edge), at);
      // Sizes are compared but the sign is kept, as callers take the side from it: 5 and -3 give
      // -3.
      if (std::abs(own) < std::abs(offset)) offset = own;
    }
    return offset;
  }
  // Where the edges of the wire end beside each other, half of that gap may be missing.
  double GetGap(VyrVertex* vertex) const {
    VyrListPtrVyrCell edges;
    vertex->GetBoundedCells(wire_, edges);
    double gap = tolerance_;
    if (edges.Size() < 2 || !VyrIsAtLevel(GetConfiguration(), VyrKroVersionLevel_Parallel_ExtrapolWithGap)) return gap;
    const VyrPoint* const a = vertex->GetPointOnEdge(static_cast<VyrEdge*>(edges[1]));
    const VyrPoint* const b = vertex->GetPointOnEdge(static_cast<VyrEdge*>(edges[2]));
    // Ends 0.04 apart give 0.02, unless the tolerance is already larger.
    return a && b ? std::max(gap, a->GetMathPoint().DistanceTo(b->GetMathPoint()) / 2) : gap;
  }
  VyrSoftwareConfiguration* GetConfiguration() const { return topData_.GetSoftwareConfiguration(); }
  void Note(double distance, double offset) {
    // Only a nearer place replaces the noted one, so distance and offset belong to the same place.
    if (distance >= distance_) return;
    distance_ = distance;
    offset_ = std::abs(offset);
  }

  // ---- In front of a corner that turns away from the offset's side the offset is round its vertex. False when the
  // test has to end.
  bool TestCorner(int before, int after) {
    // Vertices count from 0 here: the edge after starts at vertex after - 1, which is 0 for the
    // first edge of a closed wire.
    VyrVertex* const vertex = wire_->GetVertex(after - 1);
    const VyrMathVector arriving = wire_->GetTangentAtEnd(before, -1), leaving = wire_->GetTangentAtEnd(after, 1);
    const VyrMathVector way = point_ - vertex->GetMathPoint();
    // Only the wedge beyond the end of one edge and before the start of the next is of interest.
    // With arriving (1,0) and leaving (0,1), a point at (1,-1) from the vertex gives 1 and -1 and
    // goes on; one at (-1,-1) gives -1 and is left to the pieces.
    if (way * arriving <= 0 || way * leaving >= 0) return true;
    const VyrMathVector normal = EvalShellNormal(factory_, &topData_, support_, vertex);
    if (VyrIsMissing({normal.Norm() > 0 ? vertex : nullptr})) return Stop();
    short sense = 1;
    const auto* const edge = static_cast<VyrEdge*>(wire_->GetCell(after, &sense));
    VyrCrvParam start, end;
    edge->GetEndParams(start, end);
    // An edge that the wire runs backwards starts, for the wire, at its end parameter.
    const double offset = EvalOffset(after, sense == 1 ? start : end);

    const VyrMathVector aside = (normal ^ arriving) * (offset < 0 ? -tool_.GetSide() : tool_.GetSide());
    // The wire has to turn away from the offset's side, and the point has to lie on that side. In
    // the example above with normal (0,0,1), side 1 and offset -2, aside is (0,-1): leaving gives
    // -1 and way gives 1, so the vertex is measured.
    if (leaving * aside >= 0 || way * aside <= 0) return true;
    const VyrScratch<VyrBody> corner(factory_, MakeVertexBody(factory_, vertex));
    const auto measure = MeasureTo(target_, corner.Get());
    if (VyrIsMissing({measure.get()})) return Stop();
    measure->Run();
    const double distance = measure->GetDistance();
    // A point 1.41 from the vertex is in matter for an offset of 2, but not for one of 1. There is
    // no undecided zone here.
    result_ = distance < std::abs(offset) - GetGap(vertex) ? kInMatter : kOutOfMatter;
    Note(distance, offset);
    return true;
  }
  bool Stop() {
    // What was noted as nearest stays; only the answer is withdrawn.
    result_ = kUndecided;
    return false;
  }

  // ---- Beside the smooth pieces of the wire
  VyrBody* SplitWire() const {
    double angle = 0;
    const double least = factory_->GetTolerance().GetSharpnessAngle();
    const bool hasAngle = VyrIsAtLevel(GetConfiguration(), VyrKroVersionLevel_Parallel_Hermetisation) && topTool_ &&
                          topTool_->GetAngleTolerance(angle);
    // The sharpness angle is the lower bound, also for the division below when the tool gives no
    // angle. A resolution of 0.001 and an angle of 0.1 give a gap of 0.01.
    angle = std::max(angle, least);
    const double range[2] = {-VyrMathInfinite, VyrMathInfinite}, gap = factory_->GetResolution() / angle,
                 gaps[2] = {gap, gap};
    const VyrScratch<VyrLaw> constant(
        factory_, hasAngle ? VyrLawUtilities(factory_).CreatePiecewiseConstantLaw(2, range, gaps) : nullptr);
    const bool isMapped = !hasAngle && VyrIsAtLevel(GetConfiguration(), VyrKroVersionLevel_Parallel_MappingLaw);
    // With an angle from the tool a piecewise constant law stands in for the tool's own, and
    // mappings are not used. The scratch law has to live until the wire is split.
    VyrLaw* const law = hasAngle ? constant.Get() : tool_.GetCompositeLaw();
    VyrWireAnalysis analysis(wire_, law, isMapped, GetConfiguration());
    analysis.SetSupport(support_);
    if (hasAngle) analysis.AcceptSmoothVertices(true);
    VyrSelectCurveParallelTool selection(factory_, &topData_, body_, support_, &tool_);
    if (VyrIsAtLevel(GetConfiguration(), VyrKroVersionLevel_Parallel_CurveConsistency))
      analysis.SetSelectTool(&selection);
    return analysis.SplitWireToG1Wires(factory_, hasAngle ? angle : least);
  }

  void TestPieces() {
    const VyrScratch<VyrBody> pieces(factory_, SplitWire());
    if (VyrIsMissing({pieces.Get()})) return;
    double least = 0, greatest = 0;
    tool_.GetCompositeLaw()->GetExtrema(least, greatest);
    // The law may change sign: extremes of -3 and 2 make the band at most 3 wide.
    const double farthest = std::max(std::abs(least), std::abs(greatest));
    // The nearest one first. What lies farther away than the band is wide, and than the nearest place so far, changes
    // no answer.
    std::vector<std::pair<double, VyrDomain*>> byDistance;
    for (VyrDomain* const domain : VyrDomainsOf(pieces.Get())) {
      VyrMathBox box;
      // A domain without a box counts as distance 0, so it comes early and is not passed over.
      byDistance.emplace_back(domain->GetBoundingBox(box) ? box.DistanceTo(point_) : 0, domain);
    }
    std::ranges::stable_sort(byDistance, {}, &std::pair<double, VyrDomain*>::first);
    for (const auto& [away, domain] : byDistance) {
      // Boxes come in rising distance, so the first one too far ends the loop. With a band of 3
      // and a nearest place at 5, a box at 4 is still tried, since it may hold a nearer place to
      // report; one at 6 is not. While undecided, distance ends nothing.
      if (result_ == kInMatter || (result_ == kOutOfMatter && away > std::max(farthest, distance_))) return;
      const VyrScratch<VyrBody> piece(factory_, factory_->CreateBody());
      piece.Get()->AddDomain(domain, 3);
      const std::unique_ptr<VyrKroOperator> op(tool_.GetProjectOpe(factory_, &topData_, target_, piece.Get()));
      auto* const projection = dynamic_cast<VyrHybProject*>(op.get());
      if (!projection) {
        Stop();
        // If even the nearest piece cannot be projected on, distance 0 and an infinite offset
        // replace what the corners noted. For a later piece the noted values stay.
        if (domain == byDistance.front().second) distance_ = 0, offset_ = VyrMathInfinite;
        return;
      }
      projection->Run();
      const VyrScratch<VyrBody> feet(factory_, projection->GetResult());
      // A projection without a result leaves the answer as it is, and the next piece follows.
      if (feet.Get() && !TestFeet(*projection, feet.Get(), piece.Get())) return;
    }
  }

  bool TestFeet(VyrHybProject& projection, VyrBody* feet, VyrBody* piece) {
    for (int j = 1; j <= feet->GetNbDomains() && result_ != kInMatter; ++j) {
      VyrDomain* const foot = feet->GetDomain(j);
      const double distance = projection.GetDistance(foot);
      double offset = 0;
      for (VyrVertex* const vertex : VyrCellsOf<VyrVertex>(foot)) {
        const PlaceOnWire place = FindPlaceOnWire(vertex, piece);
        const VyrMathVector normal = EvalShellNormal(factory_, &topData_, support_, vertex);
        if (!place.edge || place.at.IsUnset() || normal.Norm() == 0) return Stop();
        offset = EvalOffset(wire_->GetPosition(place.edge), place.at);
        double gap = tolerance_;
        VyrListPtrVyrCell cells;
        vertex->GetLyingOnCells(piece, cells);
        if (auto* const onVertex = VyrAs<VyrVertex>(cells[1])) {
          gap = GetGap(onVertex);
          offset = EvalLeastOffset(onVertex, offset);
        }
        // Each foot overwrites the answer before it, including that of a corner; only in matter
        // ends the loop.
        result_ = Compare(vertex->GetMathPoint(), normal ^ place.GetTangent(), distance, offset, gap);
      }
      Note(distance, offset);
    }
    return true;
  }
  int Compare(const VyrMathPoint& foot, const VyrMathVector& left, double distance, double offset, double gap) const {
    if (std::abs(offset) - gap <= distance) return kOutOfMatter;
    // Positive on the side where the offset lies. With side 1, a unit vector to the left and a
    // point 2 to the left of its foot, an offset of 5 gives 2 and is in matter, while -5 gives -2
    // and is out.
    const double aside = (point_ - foot) * left * (offset < 0 ? -tool_.GetSide() : tool_.GetSide());
    const double least = gap + std::abs(aside) * factory_->GetTolerance().GetRelativePrecision();
    // A point on the wire itself gives 0 and stays undecided, as both sides are equally near.
    return aside > least ? kInMatter : aside < -least ? kOutOfMatter : kUndecided;
  }

  VyrGeoFactory* factory_;
  VyrTopData& topData_;
  VyrDistanceTool& tool_;
  const VyrTopDistanceTool* topTool_;
  VyrBody *support_, *body_;
  // Null unless the body has exactly one domain; Run then ends undecided.
  VyrWire* wire_;
  VyrLaw** mappings_;
  VyrScratch<VyrBody> pointBody_;
  VyrBody* target_;
  VyrMathPoint point_;
  double tolerance_;
  int result_ = kUndecided;
  double distance_ = VyrMathInfinite, offset_ = -VyrMathInfinite;
};

}  // namespace

int VyrExtrapolParallelTool::ComputeInMatter(VyrBody* wire, VyrLaw** mappings, VyrBody* target, double& offset,
                                             double& distance) {
  const bool isUsable = target && target->GetNbDomains() == 1 && target->GetDimension() <= 1;
  // On missing input the function returns before offset and distance are written.
  if (VyrIsMissing({support_, wire, isUsable ? target : nullptr, factory_, distanceTool_})) return kUndecided;
  // The operators of the test get this top data instead of the member, with the same
  // configuration. It is declared before the test, which refers to it.
  VyrTopData silent(topData_.GetSoftwareConfiguration());
  InMatterTest test(factory_, silent, *distanceTool_, support_, wire, mappings, target);
  try {
    test.Run();
  } catch (const VyrError&) {
    // What has been found so far counts.
  }
  // If no place was looked at, distance is infinite and offset negative infinite; a noted offset
  // is never negative.
  distance = test.GetDistance();
  offset = test.GetOffset();
  return test.GetResult();
}
