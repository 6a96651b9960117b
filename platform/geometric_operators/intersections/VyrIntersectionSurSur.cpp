/*
 * Finds the curves and single contacts that two bounded surfaces share, and hands them out as edge
 * curves, pcurves and parameters. Solve tries exact answers first and searches numerically where
 * they give none; AddBranches and AddContact store what was found. A trace node holds four
 * parameters, x[0] and x[1] on the first surface, x[2] and x[3] on the second, and results from
 * swapped or substituted surfaces are brought back to that order before they are stored. GetTree
 * builds the piece trees on demand. The getters read the current branch, and a closed one can be
 * given a new start until its edge curve exists.
 */
#include "VyrIntersectionSurSur.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "VyrEdgeCurve.h"
#include "VyrExactBranches.h"
#include "VyrExactDouble.h"
#include "VyrExactRulings.h"
#include "VyrFittedPipe.h"
#include "VyrGeoFactory.h"
#include "VyrGeoViews.h"
#include "VyrKronull.h"
#include "VyrMathConstants.h"
#include "VyrPCurve.h"
#include "VyrResultCurves.h"
#include "VyrSurSurEquations.h"
#include "VyrSurSurSearch.h"
#include "VyrSurface.h"
#include "VyrTouchGrowth.h"

namespace {

// A branch that was followed over a seam may lie whole turns beyond the range: its middle tells.
void MoveIntoRange(const VyrGeoView& view, int unknown, double tolerance, std::vector<VyrTraceNode>& nodes) {
  for (const int k : {0, 1}) {
    if (!view.IsWholeTurn(k) || nodes.empty()) continue;
    const double middle = 0.5 * (nodes.front().x[unknown + k] + nodes.back().x[unknown + k]);
    const VyrGeoRange& range = view.GetRange();
    // The tolerance keeps a middle that rounding puts just outside one end from being thrown a
    // whole turn away.
    if (middle > range.low[k] - tolerance && middle < range.high[k] + tolerance) continue;
    // With a range from 2 to 5 and a period of 10, a middle of 14 gives floor(12 / 10) = 1 turn
    // and lands at 4; a middle of -7 gives -1 and lands at 3. All nodes move by the same amount,
    // so the curve stays in one piece.
    const double turns = std::floor((middle - range.low[k]) / view.GetPeriod(k));
    for (VyrTraceNode& node : nodes) node.x[unknown + k] -= turns * view.GetPeriod(k);
  }
}

}  // namespace

VyrIntersectionSurSur::VyrIntersectionSurSur(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                             VyrSurface* s1, VyrSurface* s2)
    : VyrGeoSolutions(factory, configuration) {
  AddInput(s1);
  AddInput(s2);
}

VyrIntersectionSurSur::~VyrIntersectionSurSur() = default;

void VyrIntersectionSurSur::HoldDomain(const VyrSurLimits& on1, const VyrSurLimits& on2) {
  SetLimits(on1, 1);
  SetLimits(on2, 2);
}

// The trees are built from the limits, so both go and GetTree makes them again when next asked. A
// reference taken from GetTree earlier is dead after this.
void VyrIntersectionSurSur::LimitsChanged() {
  for (auto& tree : trees_) tree.reset();
}

// Limits that are wider than the surface are clipped, but for a closed direction, where they may lie across the seam.
VyrPieceTree& VyrIntersectionSurSur::GetTree(int i) const {
  if (!trees_[i]) {
    const VyrSurface& surface = *inputs_[i].surface;
    VyrSurLimits limits = inputs_[i].surfaceLimits;
    // A state other than 0 means that no usable limits were set: the surface's own are taken, and
    // Solve drops such a tree before each run.
    if (limits.GetState() != 0) {
      limits = surface.GetLimits();
    } else {
      double low[2], high[2], lowest[2], highest[2];
      limits.GetExtremities(low[0], low[1], high[0], high[1]);
      surface.GetMaxLimits().GetExtremities(lowest[0], lowest[1], highest[0], highest[1]);
      for (int k = 0; k < 2; ++k) {
        // The surface counts its directions from 1, the arrays here from 0.
        const double period = surface.GetPeriod(k + 1);
        // With a period of 360, limits from 350 to 370 stay as they are and cross the seam. Limits
        // as wide as a period or wider gain nothing from that and are clipped like those of an
        // open direction.
        if (period > 0 && high[k] - low[k] < period) continue;
        low[k] = std::max(low[k], lowest[k]);
        high[k] = std::min(high[k], highest[k]);
      }
      limits.SetExtremities(low[0], low[1], high[0], high[1], &surface);
    }
    trees_[i] = std::make_unique<VyrPieceTree>(VyrMakeView(inputs_[i].surface, &limits));
  }
  return *trees_[i];
}

VyrTracer VyrIntersectionSurSur::MakeTracer(const VyrTracedEquations& equations) const {
  // The smaller of the two surfaces sets the size, so that a small one against a huge one is still
  // traced in steps fit for it.
  double size = VyrMathInfinite;
  for (int i = 0; i < 2; ++i) size = std::min(size, GetTree(i)[VyrPieceTree::kWhole].box.GetSize().Norm());
  return VyrTracer(equations, VyrGetAxes({&GetTree(0).GetView(), &GetTree(1).GetView()}), GetResolution(), size / 20);
}

void VyrIntersectionSurSur::Solve() {
  branches_.clear();
  sameArea_ = false;
  // A surface may have grown since the last run.
  for (int i = 0; i < 2; ++i) {
    if (inputs_[i].surfaceLimits.GetState() != 0) trees_[i].reset();
    // Limits that were set but are empty leave nothing to meet: the run ends without branches and
    // without a common area.
    if (inputs_[i].surfaceLimits.IsEmpty() && inputs_[i].surfaceLimits.GetState() == 0) return;
  }
  // A search would measure each place against its neighbours all along the line where the limits meet.
  if (inputs_[0].surface->IsSameSurface(inputs_[1].surface)) {
    sameArea_ = true;
    return;
  }
  const VyrSurface* const surfaces[2] = {inputs_[0].surface, inputs_[1].surface};
  std::unique_ptr<VyrExactDouble> doubles[2];
  for (const int i : {0, 1}) {
    doubles[i] =
        VyrExactDouble::Make(*surfaces[i], GetTree(i).GetView(), surfaces[i]->GetTolerance().GetLengthTolerance());
  }
  const auto isExact = [&](int i) {
    return doubles[i] || VyrGetCanonicalShape(surfaces[i]).kind != VyrCanonicalShape::Other;
  };
  Section section;
  // Doubles pay off just where both sides are exact, by a double or by a canonical shape. One
  // double against a free surface goes the ordinary way with the surfaces as given.
  if ((doubles[0] || doubles[1]) && isExact(0) && isExact(1)) {
    section = FindSectionOfDoubles(doubles);
  } else {
    section = FindSection(inputs_[0].surface, GetTree(0), inputs_[1].surface, GetTree(1));
  }
  sameArea_ = section.isSameArea;
  // A common area has no curve to offer, so neither branches nor contacts are stored with it.
  if (sameArea_) return;
  AddBranches(std::move(section.branches));
  for (const VyrTraceNode& contact : section.contacts) AddContact(contact);
}

VyrIntersectionSurSur::Section VyrIntersectionSurSur::FindSection(VyrSurface* first, VyrPieceTree& inFirst,
                                                                  VyrSurface* second, VyrPieceTree& inSecond) const {
  // Pairs of canonical surfaces that have only lines and circles in common.
  VyrExactMeeting meeting = VyrFindExactMeeting(first, inFirst.GetView(), second, inSecond.GetView(), GetResolution());
  Section section{std::move(meeting.branches), std::move(meeting.contacts), meeting.answer == VyrExactSections::Same};
  // The rulings are tried just when the exact meeting has no answer, since the left side is tested
  // first. They write straight into section.branches.
  if (meeting.answer != VyrExactSections::Unknown || FindRulings(first, inFirst, second, inSecond, section.branches)) {
    return section;
  }
  // Declared ahead of the search that works on it, so it is also destroyed after it. The fitted
  // pipe stands in for the second surface during the search alone; the nodes added below are
  // measured against the real surfaces.
  std::optional<VyrPieceTree> fitted;
  if (std::shared_ptr<const VyrGeoView> pipe =
          VyrFitPipe(first, inFirst.GetView(), second, inSecond.GetView(), GetResolution())) {
    fitted.emplace(std::move(pipe));
  }
  VyrSurSurSearch search(inFirst, fitted ? *fitted : inSecond, GetResolution());
  search.Run();
  section.isSameArea = search.HasCommonArea();
  if (section.isSameArea) return section;
  section.branches = search.GetBranches();
  for (VyrSurSurBranch& branch : section.branches) {
    VyrAddNodes(branch.nodes, {first, second}, 0, GetResolution() / 20,
                [&](const VyrTraceNode& a, const VyrTraceNode& b, double ratio, VyrTraceNode& between) {
                  return search.FindBetween(branch, a, b, ratio, between);
                });
  }
  section.contacts = search.GetContacts();
  return section;
}

// Of the doubles, where there are any, led back to the surfaces.
VyrIntersectionSurSur::Section VyrIntersectionSurSur::FindSectionOfDoubles(
    const std::unique_ptr<VyrExactDouble> (&doubles)[2]) const {
  VyrSurface* surfaces[2];
  std::optional<VyrPieceTree> own[2];
  for (const int i : {0, 1}) {
    surfaces[i] = doubles[i] ? doubles[i]->GetSurface() : inputs_[i].surface;
    // The tree of a double lives in this call, beside the cached trees of the input surfaces,
    // which stay untouched.
    if (doubles[i]) own[i].emplace(doubles[i]->MakeView());
  }
  // Two different inputs may turn out to have the same double: then they share an area, and no
  // search is needed.
  if (surfaces[0]->IsSameSurface(surfaces[1])) return {{}, {}, true};
  VyrPieceTree &first = own[0] ? *own[0] : GetTree(0), &second = own[1] ? *own[1] : GetTree(1);
  Section section = FindSection(surfaces[0], first, surfaces[1], second);
  const auto leadBack = [&](VyrTraceNode& node) {
    for (const int i : {0, 1}) {
      if (doubles[i]) doubles[i]->LeadToSpline(node, 2 * i);
    }
  };
  // Where the surfaces hardly cross, the equations tell less of the curve than the nodes beside do.
  constexpr double kFlattest = 0.01;
  // Takes both nodes by value, because they are led from the parameters of the inputs to those of
  // the doubles before the work starts. The result is led the other way at the end.
  const auto findBetween = [&](VyrTraceNode a, VyrTraceNode b, double ratio, VyrTraceNode& between) {
    for (const int i : {0, 1}) {
      if (!doubles[i]) continue;
      doubles[i]->LeadFromSpline(a, 2 * i);
      doubles[i]->LeadFromSpline(b, 2 * i);
    }
    VyrInterpolate(a, b, ratio, between);
    VyrMathVector way = a.tangent + b.tangent;
    // Opposite tangents cancel out and give no direction to look along.
    if (way.Normalize() == 0) return false;
    VyrGeoJet jets[2];
    VyrEvalTurned(first.GetView(), between.x, 1, jets[0]);
    VyrEvalTurned(second.GetView(), between.x + 2, 1, jets[1]);
    const VyrMathVector normals[2] = {jets[0].d[0] ^ jets[0].d[1], jets[1].d[0] ^ jets[1].d[1]};
    // Compares the sine of the angle between the normals with 0.01, about 0.57 degrees. Above that
    // the place is solved for; below it the interpolated parameters stay, and just the tangent and
    // derivatives are set anew.
    if ((normals[0] ^ normals[1]).Norm() > kFlattest * normals[0].Norm() * normals[1].Norm()) {
      if (!PutOnCurve(first.GetView(), second.GetView(), between.point, way, between)) return false;
    } else {
      between.tangent = way;
      for (const int i : {0, 1}) {
        if (!VyrSolveInTangentPlane(jets[i], way, between.dx[2 * i], between.dx[2 * i + 1])) return false;
      }
    }
    leadBack(between);
    return true;
  };
  // The nodes must be back on the inputs before VyrAddNodes runs, as it measures against those and
  // findBetween expects their parameters. FindSection has added nodes already, but measured
  // against the doubles.
  std::ranges::for_each(section.contacts, leadBack);
  for (VyrSurSurBranch& branch : section.branches) {
    std::ranges::for_each(branch.nodes, leadBack);
    VyrAddNodes(branch.nodes, {inputs_[0].surface, inputs_[1].surface}, 0, GetResolution() / 20, findBetween);
  }
  return section;
}

// An extrusion and a plane along it.
bool VyrIntersectionSurSur::FindRulings(VyrSurface* first, const VyrPieceTree& inFirst, VyrSurface* second,
                                        const VyrPieceTree& inSecond, std::vector<VyrSurSurBranch>& branches) const {
  const VyrGeoRange &onFirst = inFirst.GetView().GetRange(), &onSecond = inSecond.GetView().GetRange();
  if (VyrFindRulings(first, onFirst, second, onSecond, GetResolution(), branches)) return true;
  // Tried with the roles exchanged, the nodes come back with the second surface's pair in front:
  // {5, 6, 1, 2} has to become {1, 2, 5, 6}. The swap runs over all branches in the vector, so one
  // that was there before would be swapped too.
  if (!VyrFindRulings(second, onSecond, first, onFirst, GetResolution(), branches)) return false;
  for (VyrSurSurBranch& branch : branches) {
    for (VyrTraceNode& node : branch.nodes) {
      std::swap_ranges(node.x, node.x + 2, node.x + 2);
      std::swap_ranges(node.dx, node.dx + 2, node.dx + 2);
    }
  }
  return true;
}

void VyrIntersectionSurSur::AddBranches(std::vector<VyrSurSurBranch> branches) {
  for (VyrSurSurBranch& branch : branches) {
    // Each surface is moved by its own whole turns, since a curve may cross the seam of one and
    // not of the other.
    for (int i = 0; i < 2; ++i) MoveIntoRange(GetTree(i).GetView(), 2 * i, GetResolution(), branch.nodes);
    VyrJoinCrowded(branch.nodes, GetResolution());
    VyrDropEndCorners(branch.nodes);
    // Joining and dropping nodes can use up a very short branch; what is left has no direction and
    // gets no stretch.
    if (branch.nodes.size() < 2) continue;
    VyrSmoothFlatEnds(branch.nodes, *inputs_[0].surface, *inputs_[1].surface);
    Stretch stretch;
    // The index the branch is about to get in branches_, so the number has to be read before
    // emplace_back.
    stretch.number = static_cast<int>(branches_.size());
    for (int i = 0; i < 2; ++i) {
      for (int k = 0; k < 2; ++k) {
        stretch.start.at[i][k] = branch.nodes.front().x[2 * i + k];
        stretch.end.at[i][k] = branch.nodes.back().x[2 * i + k];
      }
      stretch.start.points[i] = branch.nodes.front().point;
      stretch.end.points[i] = branch.nodes.back().point;
    }
    stretches_.push_back(stretch);
    branches_.emplace_back();
    // Moves just the base part; the edge curve of the new Branch stays unset until it is asked
    // for. The stretch was filled first, because the nodes are gone from `branch` after this.
    static_cast<VyrSurSurBranch&>(branches_.back()) = std::move(branch);
  }
}

void VyrIntersectionSurSur::AddContact(const VyrTraceNode& at) {
  Place place;
  for (int i = 0; i < 2; ++i) {
    place.at[i][0] = at.x[2 * i];
    place.at[i][1] = at.x[2 * i + 1];
    // Each surface is evaluated by itself, so the distance below is the gap that is left between
    // them at the contact.
    place.points[i] = inputs_[i].surface->EvalPoint({place.at[i][0], place.at[i][1], inputs_[i].surface});
  }
  place.distance = place.points[0].DistanceTo(place.points[1]);
  places_.push_back(place);
}

VyrEdgeCurve* VyrIntersectionSurSur::GetEdgeCurve() {
  if (GetNumberOfCurves() == 0) return nullptr;
  if (!GetFactory()) return VyrKronull(), nullptr;
  Branch& branch = GetBranch();
  // Made once for each branch and kept, so repeated calls return the same curve. From then on
  // BeginClosedCurveAt refuses the branch.
  if (!branch.edgeCurve) {
    branch.edgeCurve = VyrMakeEdgeCurve(GetFactory(), inputs_[0].surface, inputs_[1].surface, branch.nodes);
  }
  return branch.edgeCurve;
}

VyrSurParam VyrIntersectionSurSur::GetMiddleParam(int which) {
  const std::vector<VyrTraceNode>& nodes = GetBranch().nodes;
  // The middle by count, not by length: of five nodes the third, of two the last. There must be a
  // current branch, and `which` must be 1 or 2, as neither is checked.
  const double* at = nodes[nodes.size() / 2].x;
  return {at[2 * which - 2], at[2 * which - 1], inputs_[which - 1].surface};
}

VyrPCurve* VyrIntersectionSurSur::GetPCurve(int which) {
  if (GetNumberOfCurves() == 0 || which < 1 || which > 2) return nullptr;
  if (!GetFactory()) return VyrKronull(), nullptr;
  VyrSurface* const surface = inputs_[which - 1].surface;
  // Unlike the edge curve, this is made anew at each call. For `which` = 2 the track starts at
  // offset 2, the second surface's pair.
  return VyrMakePCurve(GetFactory(), surface, VyrGetTrack(GetBranch().nodes, surface, 2 * which - 2));
}

bool VyrIntersectionSurSur::IsClosedCurve() {
  return GetNumberOfCurves() > 0 && GetBranch().closed;
}

// From a place that is interpolated between two nodes to the one on both surfaces that lies beside the point, with its
// derivatives along the way.
bool VyrIntersectionSurSur::PutOnCurve(const VyrGeoView& first, const VyrGeoView& second, const VyrMathPoint& point,
                                       const VyrMathVector& way, VyrTraceNode& at) const {
  constexpr int kTurns = 10;
  // Works on a copy: callers may pass at.point itself as `point`, which must hold still during the
  // turns, and a failure leaves `at` as it was.
  VyrTraceNode node = at;
  VyrGeoJet jets[2];
  for (int turn = 0; turn < kTurns; ++turn) {
    VyrEvalTurned(first, node.x, 1, jets[0]);
    VyrEvalTurned(second, node.x + 2, 1, jets[1]);
    const VyrMathVector apart = jets[0].point - jets[1].point;
    // Four equations for four parameters: the two points coincide in x, y and z, and the first
    // lies in the plane through `point` square to `way`. Without the last one the place could
    // slide along the curve.
    const double values[4] = {apart.GetX(), apart.GetY(), apart.GetZ(), (jets[0].point - point) * way};
    double matrix[16], step[4];
    for (int k = 0; k < 4; ++k) {
      // The second surface's derivatives are negated because its point is subtracted in `apart`.
      // They have no part in the last row, which holds the first surface to the plane.
      const VyrMathVector& d = k < 2 ? jets[0].d[k] : -jets[1].d[k - 2];
      matrix[k] = d.GetX(), matrix[4 + k] = d.GetY(), matrix[8 + k] = d.GetZ();
      matrix[12 + k] = k < 2 ? d * way : 0;
    }
    // Solved by least squares, since the matrix loses rank where the surfaces touch and a plain
    // solution would fail there.
    VyrSolveLeast(4, 4, matrix, values, step, 1e-9);
    for (int k = 0; k < 4; ++k) node.x[k] -= step[k];
  }
  // Written as a negated "less than" so that a result that is not a number is refused as well. The
  // second test refuses a place that has wandered off to another part of the intersection.
  if (!(jets[0].point.DistanceTo(jets[1].point) < GetResolution() / 1000 &&
        jets[0].point.DistanceTo(at.point) < GetResolution())) {
    return false;
  }
  // The curve runs square to both normals, so their cross product gives its direction. Its length
  // relative to the normals is the sine of the angle between them and vanishes where the surfaces
  // touch.
  VyrMathVector along = (jets[0].d[0] ^ jets[0].d[1]) ^ (jets[1].d[0] ^ jets[1].d[1]);
  const double sines = along.Norm() / ((jets[0].d[0] ^ jets[0].d[1]).Norm() * (jets[1].d[0] ^ jets[1].d[1]).Norm());
  if (sines <= VyrMathh2) {
    // Where they touch all along, they stay together.
    VyrTouchGrowth growth;
    along = VyrGetTouchGrowth(first, second, node.x, growth) ? growth.direction[1] : way;
  }
  // The cross product may point either way along the curve; it is turned to agree with `way`, so
  // the tangents of neighbouring nodes do not flip.
  node.tangent = along.Normalize() > 0 ? along * (along * way > 0 ? 1.0 : -1.0) : way;
  for (const int i : {0, 1}) {
    if (!VyrSolveInTangentPlane(jets[i], node.tangent, node.dx[2 * i], node.dx[2 * i + 1])) return false;
  }
  node.point = jets[0].point;
  at = node;
  return true;
}

namespace {

// The nearest place of a traced curve, and the node before it. Answers how far away it is.
double FindNearest(const VyrGeoView& view, const std::vector<VyrTraceNode>& nodes, const VyrMathPoint& place,
                   VyrTraceNode& found, std::size_t& span) {
  VyrTraceNode at;
  double nearest = VyrMathInfinite;
  const auto interpolate = [&](std::size_t i, double ratio) {
    VyrGeoJet jet;
    VyrInterpolate(nodes[i], nodes[i + 1], ratio, at);
    VyrEvalTurned(view, at.x, 0, jet);
    at.point = jet.point;
    return at.point.DistanceTo(place);
  };
  // The nearest node gives a bound before any span is searched, so that far spans can be skipped
  // from the first one on.
  double nearestNode = VyrMathInfinite;
  for (const VyrTraceNode& node : nodes) nearestNode = std::min(nearestNode, node.point.DistanceTo(place));
  for (std::size_t i = 0; i + 1 < nodes.size(); ++i) {
    double low = 0, high = 1;
    // With a best distance of 3 and a span of length 2, a span whose nearer end is 6 away is
    // skipped, as 6 > 3 + 2.
    if (std::min(nodes[i].point.DistanceTo(place), nodes[i + 1].point.DistanceTo(place)) >
        std::min(nearest, nearestNode) + VyrGetSpanLength(nodes[i], nodes[i + 1])) {
      continue;
    }
    // By thirds of the way between neighbouring nodes.
    while (high - low > 1e-9) {
      // From 0 to 1 the probes are 1/3 and 2/3; if the first is nearer, the search goes on from 0
      // to 2/3. Some 52 rounds reach 1e-9. This relies on the distance having one minimum within
      // the span.
      const double first = low + (high - low) / 3, second = high - (high - low) / 3;
      const bool isFirst = interpolate(i, first) < interpolate(i, second);
      (isFirst ? high : low) = isFirst ? second : first;
    }
    // Evaluated once more because `at` still holds the last probe, not the place that was settled
    // on.
    const double distance = interpolate(i, low);
    if (distance >= nearest) continue;
    nearest = distance;
    found = at;
    span = i;
  }
  return nearest;
}

// A closed curve that begins anew between two of its nodes, where `start` and `end` are one place. Unknowns run on, so
// what now comes after the former end is moved by what lies between that and the former start.
std::vector<VyrTraceNode> TurnRound(const std::vector<VyrTraceNode>& nodes, const VyrTraceNode& start,
                                    std::size_t first, std::size_t last, const VyrTraceNode& end) {
  std::vector<VyrTraceNode> turned{start};
  turned.insert(turned.end(), nodes.begin() + first, nodes.end());
  double turn[4];
  // On a curve that runs from 0 to 10 round a period of 10, the turn is 10. Begun anew at 4 it
  // runs from 4 to 10 and on to 14, without a jump. A direction that comes back to its own value
  // has a turn of 0.
  for (int k = 0; k < 4; ++k) turn[k] = nodes.back().x[k] - nodes.front().x[k];
  const auto append = [&](VyrTraceNode node) {
    for (int k = 0; k < 4; ++k) node.x[k] += turn[k];
    turned.push_back(node);
  };
  // Where the curve closes in a corner, both its ends stay.
  for (std::size_t i = 0; i <= last; ++i) append(nodes[i]);
  append(end);
  return turned;
}

}  // namespace

bool VyrIntersectionSurSur::BeginClosedCurveAt(const VyrMathPoint& place) {
  // An edge curve that was already handed out was built from the present nodes and would no longer
  // fit them.
  if (!IsClosedCurve() || GetBranch().edgeCurve) return false;
  std::vector<VyrTraceNode>& nodes = GetBranch().nodes;
  VyrTraceNode start;
  std::size_t span = 0;
  if (FindNearest(GetTree(0).GetView(), nodes, place, start, span) > GetResolution()) return false;
  VyrMathVector way = nodes[span].tangent + nodes[span + 1].tangent;
  if (way.Normalize() == 0 || !PutOnCurve(GetTree(0).GetView(), GetTree(1).GetView(), place, way, start)) return false;
  // A node that stands there already is the new start; a corner has two.
  const auto stands = [&](std::size_t i) {
    return i < nodes.size() && nodes[i].point.DistanceTo(start.point) < GetResolution() / 10;
  };
  // For a start between two nodes, the new curve goes on with the node after it and finishes with
  // the node before it.
  std::size_t first = span + 1, last = span;
  VyrTraceNode end = start;
  if (stands(span) || stands(span + 1)) {
    last = stands(span) ? span : span + 1;
    // Both indices spread over all nodes at the place. For a corner at nodes 4 and 5, `start`
    // becomes node 5 and `end` node 4, and the nodes between run from 6 round to 3.
    first = last;
    while (stands(first + 1)) ++first;
    while (last > 0 && stands(last - 1)) --last;
    // The curve begins there already, so nothing has to change. This also keeps the steps below
    // from running off either end of the nodes.
    if (last == 0 || first + 1 == nodes.size()) return true;
    start = nodes[first++];
    end = nodes[last--];
  }
  std::vector<VyrTraceNode> turned = TurnRound(nodes, start, first, last, end);
  VyrJoinCrowded(turned, GetResolution());
  VyrDropEndCorners(turned);
  nodes = std::move(turned);
  // The stretch holds its own copy of the ends, which must follow the new nodes. The end
  // parameters may differ from the start by a whole turn, but the point is the same.
  Stretch& stretch = stretches_[GetStretch().number];
  for (int i = 0; i < 2; ++i) {
    for (int k = 0; k < 2; ++k) {
      stretch.start.at[i][k] = nodes.front().x[2 * i + k];
      stretch.end.at[i][k] = nodes.back().x[2 * i + k];
    }
    stretch.start.points[i] = stretch.end.points[i] = nodes.front().point;
  }
  return true;
}
