/*
 * Crosses the surfaces beneath the faces of two operands and cuts the curves found into pieces
 * between nodes. Each pair of surfaces is crossed once for all its face pairs; every curve then
 * becomes a branch whose stops, kept in order of the curve parameter, are gathered, thinned out
 * and completed before each two neighbours bound a piece. Nodes and pieces are shared by all
 * branches and grow on the way, so the order counts: plain crossings come before touches, which
 * are also cut at the nodes the crossings have made. The nodes that branches passed are noted, and
 * at the end curves are traced afresh from clear crossings among those left over.
 */
#include "VyrSurfaceCrossings.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <memory>
#include <optional>
#include <utility>

#include "VyrCurveFoot.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrFaceTrimmer.h"
#include "VyrInclusionPtCrv.h"
#include "VyrIntersectionSurSurWithInits.h"
#include "VyrPCurve.h"
#include "VyrSetOfSurParams.h"
#include "VyrSurface.h"
#include "VyrTangentSine.h"
#include "VyrVertex.h"
#include "VyrWiden.h"

namespace {

// Whether the surfaces only touch along the curve: as good as parallel, or the lowest line of a dip is beside it.
bool IsTouch(const std::pair<VyrSurface*, VyrSurface*>& surfaces, const VyrEdgeCurve& curve, double resolution) {
  const auto touchesAt = [&](double ratio) {
    VyrCrvParam at;
    at.SetParam(ratio, curve.GetLimits());
    const VyrMathPoint point = curve.EvalPoint(at);
    VyrMathVector along = curve.EvalFirstDerivative(at), normal;
    along.Normalize();
    const auto getSlope = [&](const VyrMathPoint& place) {
      VyrMathVector normals[2];
      for (const int k : {0, 1}) {
        const VyrSurface* const surface = k == 0 ? surfaces.first : surfaces.second;
        VyrSurParam there;
        // Without a parameter or a normal the slope counts as 1, that of a steep crossing.
        if (!surface->GetParam(place, there) || !surface->EvalNormal(there, normals[k])) return 1.0;
      }
      normal = normals[0];
      // The sine of the angle between the normals, with its sign taken along the curve.
      return (normals[0] ^ normals[1]) * along;
    };
    if (std::abs(getSlope(point)) < kVyrTangentSine) return true;
    // The normal is the one that getSlope(point) has just left behind, so this has to come before
    // the two calls below overwrite it.
    const VyrMathVector across = (normal ^ along) * (VyrContactNodes::kReach * resolution);
    // A change of sign means that the surfaces near each other on one side and part on the other.
    // Slopes of -0.02 and 0.03 are a touch, 0.02 and 0.03 a crossing.
    return getSlope(point - across) * getSlope(point + across) < 0;
  };
  // A narrow loop turns back where they touch, too.
  return std::ranges::all_of(std::array{0.25, 0.5, 0.75}, touchesAt);
}

// Rather than beside the edge, of which its nearest place is the end.
bool IsPastEnd(const VyrFacePlace& place, const VyrMathPoint& point, double resolution) {
  constexpr double kClearly = 0.1;  // in resolutions
  VyrMathVector along;
  // Without a tangent the place counts as beside the edge.
  if (!place.edge->GetTangent(place.onEdge, along)) return false;
  along.Normalize();
  // From a foot within the edge the way to the point is square to the tangent, so its part along
  // the tangent is nearly 0. Only at an end can a part along the edge be left over.
  return std::abs((point - place.edge->GetCurve()->EvalPoint(place.onEdge)) * along) > kClearly * resolution;
}

}  // namespace

void VyrSurfaceCrossings::Run() {
  struct Group {
    Surfaces surfaces;
    VyrSurLimits limits[2];
  };
  std::vector<Group> groups;
  // The map only tells the index of a group. The groups themselves stay in the order in which
  // their first face pair came, so the order of work does not hang on addresses.
  std::map<Surfaces, std::size_t> places;
  for (const auto& [i, j] : operands_.GetFacePairs()) {
    // The pairs count faces from 0, the lists of faces from 1.
    VyrFace* const faces[2] = {operands_[0].faces[i + 1], operands_[1].faces[j + 1]};
    const Surfaces surfaces(faces[0]->GetSurface(), faces[1]->GetSurface());
    if (!surfaces.first || !surfaces.second || surfaces.first == surfaces.second) continue;
    const auto [place, isNew] = places.emplace(surfaces, groups.size());
    if (isNew) groups.push_back({surfaces, {}});
    for (const int k : {0, 1}) {
      VyrSurLimits limits;
      faces[k]->GetParamLimits(limits);
      // The limits of a group gather those of all its faces, so that one crossing covers every
      // pair.
      groups[place->second].limits[k].AddInside(limits);
    }
  }
  for (const Group& group : groups) CrossSurfaces(group.surfaces, group.limits[0], group.limits[1]);
}

void VyrSurfaceCrossings::CrossSurfaces(const Surfaces& surfaces, const VyrSurLimits& first,
                                        const VyrSurLimits& second) {
  const std::unique_ptr<VyrIntersectionSurSurWithInits> crossing(
      VyrCreateIntersection(factory_, configuration_, surfaces.first, surfaces.second));
  // The domain has to be set before Run, and is a little wider than the faces so that curves do
  // not stop short of their borders.
  crossing->HoldDomain(VyrWiden(*surfaces.first, first), VyrWiden(*surfaces.second, second));
  crossing->Run();
  if (crossing->GetDiagnostic() == 1) return;  // one surface: the edges tell the common region
  std::vector<int> nodes = edges_.GetNodesOf(surfaces);
  std::vector<int> crossings;
  // A node united with another one is replaced by its main node. If that is a corner, the node's
  // own number is kept in crossings, because its own point is where the edge was crossed. With 9
  // united into corner 3, nodes 7, 3, 9 become 3, 7, and crossings holds 9.
  for (int& node : nodes) {
    const int main = nodes_.GetMain(node);
    if (main != node && nodes_[main].isCorner) crossings.push_back(node);
    node = main;
  }
  std::sort(nodes.begin(), nodes.end());
  nodes.erase(std::unique(nodes.begin(), nodes.end()), nodes.end());
  std::vector<VyrEdgeCurve*> curves;
  crossing->BeginningCurve();
  while (crossing->NextCurve()) {
    // A closed curve begins where it is cut anyhow.
    if (crossing->IsClosedCurve()) {
      // The nodes are tried in turn until one is accepted as the place of the cut, so that the
      // ends of the curve fall on a known node rather than somewhere within a face.
      for (const int node : nodes) {
        if (crossing->BeginClosedCurveAt(nodes_[node].point)) break;
      }
    }
    if (VyrEdgeCurve* const curve = crossing->GetEdgeCurve()) curves.push_back(curve);
  }
  // Branches that end on a touch cut it there.
  const auto touches = std::ranges::stable_partition(
      curves, [&](const VyrEdgeCurve* curve) { return !IsTouch(surfaces, *curve, resolution_); });
  // Nodes from this number on are made by the branches below.
  const int known = nodes_.Size();
  std::vector<int> passed;
  for (VyrEdgeCurve* const curve : curves) {
    // Reached once, at the first touch: from here on the nodes made by the crossings may cut the
    // touches as well.
    if (!touches.empty() && curve == touches.front()) {
      for (int node = known; node < nodes_.Size(); ++node) nodes.push_back(node);
    }
    FollowBranch(surfaces, curve, nodes, crossings, passed);
  }
  // Single points have no branch. Each becomes a node if both operands have a face there.
  crossing->BeginningPoint();
  while (crossing->NextPoint()) {
    const VyrMathPoint point = crossing->GetMathPoint(1);
    VyrFace* faces[2] = {nullptr, nullptr};
    for (const int k : {0, 1}) {
      VyrMathBox box(point, point);
      for (const int i : operands_[k].faceTree.Find(box, resolution_)) {
        VyrFace* const face = operands_[k].faces[i + 1];
        const VyrSurface* const surface = k == 0 ? surfaces.first : surfaces.second;
        // The first face of the right surface is taken on which the point is not outside: position
        // is -1 inside, 1 outside, anything else is on the border.
        if (!faces[k] && face->GetSurface() == surface &&
            VyrLocateBesideGaps(face, crossing->GetSurParam(k + 1)).position != 1) {
          faces[k] = face;
        }
      }
    }
    // No branch is missed there, though one may lead on from a border within the tolerance.
    if (faces[0] && faces[1]) passed.push_back(AddNodeOnFaces(point, faces[0], faces[1]));
  }
  // This comes last, as it needs the nodes passed by all branches, and runs the same crossing once
  // more.
  FollowMissed(surfaces, *crossing, nodes, crossings, passed);
}

// Passed grows with each branch followed here, so a second curve through the same place is found
// to be known and is left out.
void VyrSurfaceCrossings::FollowMissed(const Surfaces& surfaces, VyrIntersectionSurSurWithInits& crossing,
                                       const std::vector<int>& nodes, const std::vector<int>& crossings,
                                       std::vector<int>& passed) {
  // A curve that goes on into one that is known is no other.
  const auto isKnown = [&](const VyrEdgeCurve* curve) {
    const VyrCrvLimits limits = curve->GetLimits();
    return std::ranges::any_of(passed, [&](int node) {
      // Ends of branches without a node are noted as -1.
      if (node < 0) return false;
      const VyrMathPoint& point = nodes_[node].point;
      // The curve is known if it comes within two resolutions of any passed node, wherever along
      // it that is.
      const double foot = VyrFindNearest(*curve, point, limits.GetLow().GetParam(), limits.GetHigh().GetParam());
      return curve->EvalPoint({foot, curve}).DistanceTo(point) < 2 * resolution_;
    });
  };
  for (VyrEdgeCurve* const curve : TraceFrom(FindMissed(surfaces, nodes, passed), crossing, surfaces)) {
    if (!isKnown(curve) && RunsInside(surfaces, *curve)) FollowBranch(surfaces, curve, nodes, crossings, passed);
  }
}

// Treats the whole curve as one piece and asks that, for each operand on its own, one of the
// places sampled by FindBeneath is inside a face. Running along a border alone is not enough.
bool VyrSurfaceCrossings::RunsInside(const Surfaces& surfaces, VyrEdgeCurve& curve) const {
  const VyrCrvLimits limits = curve.GetLimits();
  const Piece whole{&curve,
                    limits.GetLow().GetParam(),
                    limits.GetHigh().GetParam(),
                    {},
                    {},
                    {curve.GetPCurve(surfaces.first), curve.GetPCurve(surfaces.second)}};
  return std::ranges::all_of(std::array{0, 1}, [&](int k) {
    Beneath beneath;
    return FindBeneath(k, whole, beneath) && beneath.isInside;
  });
}

// Takes main nodes that no branch passed and where the surfaces clearly cross. Passed comes by
// value, as it is sorted here for the binary search while the caller goes on appending to its own.
std::vector<int> VyrSurfaceCrossings::FindMissed(const Surfaces& surfaces, const std::vector<int>& nodes,
                                                 std::vector<int> passed) const {
  constexpr double kClearly = 0.1;  // sine
  std::ranges::sort(passed);
  std::vector<int> missed;
  for (const int node : nodes) {
    if (nodes_.GetMain(node) != node || std::ranges::binary_search(passed, node)) continue;
    const VyrMathPoint& point = nodes_[node].point;
    VyrSurParam at[2];
    VyrMathVector normals[2];
    // Both surfaces must have a parameter and a normal there, their points must be nearer than the
    // resolution, and the angle must be clear: at 10 degrees the sine is 0.17 and the node is
    // taken, at 5 degrees it is 0.087 and the node is left out, since tracing from a near touch
    // would tell little.
    if (surfaces.first->GetParam(point, at[0]) && surfaces.second->GetParam(point, at[1]) &&
        surfaces.first->EvalNormal(at[0], normals[0]) && surfaces.second->EvalNormal(at[1], normals[1]) &&
        surfaces.first->EvalPoint(at[0]).DistanceTo(surfaces.second->EvalPoint(at[1])) < resolution_ &&
        (normals[0] ^ normals[1]).Norm() > kClearly) {
      missed.push_back(node);
    }
  }
  return missed;
}

std::vector<VyrEdgeCurve*> VyrSurfaceCrossings::TraceFrom(const std::vector<int>& nodes,
                                                          VyrIntersectionSurSurWithInits& crossing,
                                                          const Surfaces& surfaces) const {
  std::vector<VyrEdgeCurve*> curves;
  if (nodes.empty()) return curves;
  const int count = static_cast<int>(nodes.size());
  VyrSetOfSurParams on1(surfaces.first, count), on2(surfaces.second, count);
  for (int i = 0; i < count; ++i) {
    VyrSurParam first, second;
    // The results need no check, because FindMissed has found both parameters for each of these
    // nodes.
    surfaces.first->GetParam(nodes_[nodes[i]].point, first);
    surfaces.second->GetParam(nodes_[nodes[i]].point, second);
    on1.SetPoint(i, first);
    on2.SetPoint(i, second);
  }
  // The object has been run before by CrossSurfaces, so all its curves and points must have been
  // taken from it by now.
  crossing.SetStartingPoints(&on1, &on2, nullptr, nullptr, false);
  crossing.SetNonCutting(true);
  crossing.Run();
  crossing.BeginningCurve();
  while (crossing.NextCurve()) {
    if (VyrEdgeCurve* const curve = crossing.GetEdgeCurve()) curves.push_back(curve);
  }
  return curves;
}

// Looks for the nearest node on an edge with a gap, from which the branch may be away because the
// edge and the other surface meet at a flat angle. Returns -1 if there is none.
int VyrSurfaceCrossings::FindSeamNode(const Branch& branch, double end) const {
  constexpr double kFlattest = VyrContactOperands::kFlattestCrossing;
  constexpr double kTight = 0.01;  // in resolutions, of a gap that is none
  const VyrMathPoint point = branch.GetPoint(end);
  const auto isOfSurface = [&](int k, const VyrEdge* edge) {
    const VyrSurface* const own = k == 0 ? branch.surfaces.first : branch.surfaces.second;
    return std::ranges::any_of(operands_.GetFacesBeside(k, edge),
                               [&](const VyrFace* face) { return face->GetSurface() == own; });
  };
  int nearest = -1;
  for (const int node : branch.nodes) {
    const double distance = nodes_[node].point.DistanceTo(point);
    // Only a node nearer than the best one so far is worth the search for its foot; of equals the
    // first stays.
    if (nearest >= 0 && distance >= nodes_[nearest].point.DistanceTo(point)) continue;
    for (const int k : {0, 1}) {
      const VyrContactSide& side = nodes_[node].sides[k];
      // An edge beside no face of the branch's own surface counts as having no gap, and is skipped
      // below.
      const double gap = side.edge && isOfSurface(k, side.edge) ? VyrGetGapOf(side.edge) : 0;
      // Also where the sheets lie nearer to each other than the resolution.
      const double reach = gap > resolution_ ? nodes_.GetReachAcross(gap) : 2 * resolution_ + gap;
      // The cheap test comes first: no angle lets a node be farther off than the reach divided by
      // the flattest sine.
      if (gap <= kTight * resolution_ || distance > reach / kFlattest) continue;
      const VyrCrvParam foot = VyrFindFootOn(*side.edge, point);
      VyrMathVector along;
      // The point itself must be at the edge, within its gap and the resolution; only along the
      // edge may the node be farther away.
      if (side.edge->GetCurve()->EvalPoint(foot).DistanceTo(point) > gap + resolution_ ||
          !side.edge->GetTangent(foot, along)) {
        continue;
      }
      along.Normalize();
      const VyrSurface* const crossed = k == 0 ? branch.surfaces.second : branch.surfaces.first;
      VyrSurParam there;
      VyrMathVector normal;
      crossed->GetParam(point, there);
      if (!crossed->EvalNormal(there, normal)) continue;
      // The product of the distance and the sine of the angle between edge and surface is how far
      // the node is off across the surface. With a reach of 0.02 and a sine of 0.5, a node 0.04
      // away is just taken. The sine is held at kFlattest or above, or an edge along the surface
      // would take any node.
      if (distance * std::max(std::abs(along * normal), kFlattest) <= reach) nearest = node;
    }
  }
  return nearest;
}

VyrMathPoint VyrSurfaceCrossings::Branch::GetPoint(double at) const {
  return curve->EvalPoint({at, curve});
}

// Compares the points, not the way between them, so both ends of a closed curve are one place too.
bool VyrSurfaceCrossings::AreOnePlace(const Branch& branch, double a, double b) const {
  return branch.GetPoint(a).DistanceTo(branch.GetPoint(b)) < 2 * resolution_;
}

// Turns one curve into pieces. Stops carry a parameter on the curve, a node or -1, and the
// distance between the two.
void VyrSurfaceCrossings::FollowBranch(const Surfaces& surfaces, VyrEdgeCurve* curve, const std::vector<int>& nodes,
                                       const std::vector<int>& crossings, std::vector<int>& passed) {
  Branch branch{surfaces, curve,     {curve->GetPCurve(surfaces.first), curve->GetPCurve(surfaces.second)},
                nodes,    crossings, {}};
  // The steps build on each other: touches only need places that FindStops has not found, the
  // thinning reads the node of each stop and so must come before AddEnds may add stops without
  // one, and the search between faces needs the ends to see every section.
  FindStops(branch);
  FindStopsOnTouch(branch);
  DropStopsBeside(branch);
  AddEnds(branch);
  AddStopsBetweenFaces(branch);
  // Noted before the pieces are made, which may still move the ends or give them nodes.
  for (const Stop& stop : branch.stops) passed.push_back(stop.node);
  // A stop is the end of one piece and the start of the next and is handed on by reference, so a
  // node given to it or a move is seen by both.
  for (std::size_t i = 1; i < branch.stops.size(); ++i) AddPieceOf(branch, branch.stops[i - 1], branch.stops[i]);
}

void VyrSurfaceCrossings::FindStops(Branch& branch) const {
  double widest = 0;
  for (const int node : branch.nodes) widest = std::max(widest, nodes_.GetReach(node));
  const double low = branch.curve->GetLimits().GetLow().GetParam();
  // One inclusion serves all nodes, with the widest reach of them as its tolerance. Its first
  // point is only a beginning; addStops sets the place of each node.
  const std::unique_ptr<VyrInclusionPtCrv> inclusion(
      VyrCreateInclusion(factory_, configuration_, branch.GetPoint(low), branch.curve, widest));
  const auto addStops = [&](int node) {
    const VyrMathPoint place = FindPlaceOn(branch, node);
    inclusion->SetPoint(place);
    inclusion->Run();
    inclusion->BeginningPoint();
    while (inclusion->NextPoint()) {
      const double at = inclusion->GetCurveParam().GetParam();
      const double distance = branch.GetPoint(at).DistanceTo(place);
      // The tolerance was that of the widest node, so each hit is measured against the reach of
      // its own. A branch that passes a node twice gets two stops, both under the main number.
      if (distance <= nodes_.GetReach(node)) branch.stops.push_back({at, nodes_.GetMain(node), distance});
    }
  };
  // A corner is where the edges around are crossed, else where the branch comes nearest to it.
  std::ranges::for_each(branch.crossings, addStops);
  for (const int node : branch.nodes) {
    // If node 9 was united into corner 3 and has given a stop, that stop bears number 3, and the
    // corner's own point is not looked for again.
    const bool isKnown = nodes_[node].isCorner && std::ranges::count(branch.stops, node, &Stop::node);
    if (!isKnown) addStops(node);
  }
  std::ranges::stable_sort(branch.stops, {}, &Stop::at);
}

// Where surfaces only touch, the place where an edge meets the other surface is ill defined, and
// its node may lie far along the edge from the branch. For each node without a stop, the place
// where the branch passes its edge is looked for and united with the node.
void VyrSurfaceCrossings::FindStopsOnTouch(Branch& branch) {
  if (!IsTouch(branch.surfaces, *branch.curve, resolution_)) return;
  std::vector<Stop> passages;
  for (const int known : branch.nodes) {
    const int node = nodes_.GetMain(known);
    if (std::ranges::count(branch.stops, node, &Stop::node)) continue;
    std::optional<Stop> passage = FindPassage(branch, node, 0);
    if (!passage) passage = FindPassage(branch, node, 1);
    if (!passage) continue;
    const auto isThere = [&](const Stop& stop) { return AreOnePlace(branch, stop.at, passage->at); };
    // If a stop is there already no other is added, and the nodes are united only if they share an
    // edge.
    if (const auto stop = std::ranges::find_if(branch.stops, isThere); stop != branch.stops.end()) {
      if (stop->node >= 0 && AreAlongOneEdge(stop->node, node)) UniteOnTouch(branch, stop->node, node);
      continue;
    }
    const auto same = std::ranges::find_if(passages, isThere);
    // The first node at a passage makes a new place on the branch; later ones with the same
    // passage join it.
    passage->node = same == passages.end() ? AddPlaceBeside(node, branch.GetPoint(passage->at)) : same->node;
    UniteOnTouch(branch, passage->node, node);
    if (same == passages.end()) passages.push_back(*passage);
  }
  if (passages.empty()) return;
  // Added only now, so that the loop above tells the stops it began with from the passages it has
  // found.
  branch.stops.insert(branch.stops.end(), passages.begin(), passages.end());
  std::ranges::stable_sort(branch.stops, {}, &Stop::at);
}

// The two are not alike: the other node must be on an edge, while this one may be on the same edge
// or at a vertex that bounds it.
bool VyrSurfaceCrossings::AreAlongOneEdge(int node, int other) const {
  return std::ranges::any_of(std::array{0, 1}, [&](int k) {
    const VyrContactSide &own = nodes_[node].sides[k], &there = nodes_[other].sides[k];
    return there.edge && (own.vertex ? own.vertex->IsBounding(there.edge) : own.edge == there.edge);
  });
}

// Seams that cross the edge between both do so in that place, too.
void VyrSurfaceCrossings::UniteOnTouch(const Branch& branch, int place, int node) {
  for (const int k : {0, 1}) {
    const VyrContactSide& own = nodes_[node].sides[k];
    if (!own.edge || own.vertex) continue;
    const VyrSurface* const other = k == 0 ? branch.surfaces.second : branch.surfaces.first;
    // Such an edge parts faces of the other surface only, so the touch runs on across it.
    const auto isSeam = [&](const VyrEdge* edge) {
      return edge && std::ranges::all_of(operands_.GetFacesBeside(1 - k, edge),
                                         [&](const VyrFace* face) { return face->GetSurface() == other; });
    };
    // The stretch of the edge from the node to the foot of the new place, whichever comes first.
    const auto [low, high] =
        std::minmax({own.onEdge.GetParam(), VyrFindFootOn(*own.edge, nodes_[place].point).GetParam()});
    for (const int between : nodes_.FindOn(k, own.edge)) {
      const VyrContactSide &there = nodes_[between].sides[k], &across = nodes_[between].sides[1 - k];
      // The bounds are left out: on a stretch from 2 to 5 a node at 3.5 is between, one at 5 is
      // not.
      const bool isBetween = !there.vertex && low < there.onEdge.GetParam() && there.onEdge.GetParam() < high;
      if (isBetween && !across.vertex && isSeam(across.edge)) nodes_.UniteFar(place, between);
    }
  }
  // The node itself is united last, after the stretch has been read from its side.
  nodes_.UniteFar(place, node);
}

// The new node has the same cells as the old one on both operands, but with their places taken at
// the new point.
int VyrSurfaceCrossings::AddPlaceBeside(int node, const VyrMathPoint& point) {
  VyrContactSide sides[2];
  for (const int k : {0, 1}) sides[k] = operands_.MakeSide(nodes_[node].sides[k].GetCell(), point);
  return nodes_.Add(point, sides[0], sides[1]);
}

// Goes to and fro between the branch and the node's edge on operand k, each time to the nearest
// place on the other one, until they meet. Gives nothing if they do not meet near enough.
std::optional<VyrSurfaceCrossings::Stop> VyrSurfaceCrossings::FindPassage(const Branch& branch, int node, int k) const {
  constexpr int kTurns = 50;
  const double far = 1000 * resolution_;
  const VyrContactSide &own = nodes_[node].sides[k], &across = nodes_[node].sides[1 - k];
  // The node must be within an edge of operand k, not at a vertex of either operand, and on some
  // cell of the other one.
  if (!own.edge || own.vertex || across.vertex || !across.GetCell()) return std::nullopt;
  const VyrCrvLimits limits = branch.curve->GetLimits();
  const double low = limits.GetLow().GetParam(), high = limits.GetHigh().GetParam();
  const VyrMathPoint from = nodes_[node].point;
  VyrMathPoint onEdge = from, point = from;
  double at = low, step = far;
  // The step begins at far so that the loop is entered. With a resolution of 0.001 it ends once a
  // step is no longer than 0.00001, after 50 turns, or when it has gone more than 1 from the node.
  for (int turn = 0; turn < kTurns && step > resolution_ / 100 && point.DistanceTo(from) <= far; ++turn) {
    at = VyrFindNearest(*branch.curve, onEdge, low, high);
    step = branch.GetPoint(at).DistanceTo(point);
    point = branch.GetPoint(at);
    onEdge = VyrGetFootOn(*own.edge, point);
  }
  const double distance = onEdge.DistanceTo(point);
  // Either it ran away from the node, or branch and edge stay too far apart to be one place.
  if (point.DistanceTo(from) > far || distance > resolution_) return std::nullopt;
  // Edges that cross do so at the node only, unless they run along each other.
  if (across.edge && VyrGetDistanceFrom(*across.edge, onEdge) > resolution_) return std::nullopt;
  // On the way there the edge stays on the other surface.
  const VyrSurface* const other = k == 0 ? branch.surfaces.second : branch.surfaces.first;
  // A sample in the middle stands for the whole way. The foot is taken because the middle of the
  // chord is not on a curved edge.
  const VyrMathPoint halfway = VyrGetFootOn(*own.edge, from + (onEdge - from) * 0.5);
  VyrSurParam there;
  if (!other->GetParam(halfway, there) || other->EvalPoint(there).DistanceTo(halfway) > resolution_)
    return std::nullopt;
  return Stop{at, node, distance};
}

// Gives the point at which a node is to be looked for on the branch. In a gap between two faces of
// one surface, that is the place on the edge's curve within this surface, as the node's point may
// be off it by up to the gap.
VyrMathPoint VyrSurfaceCrossings::FindPlaceOn(const Branch& branch, int node) const {
  for (const int k : {0, 1}) {
    const VyrContactSide& side = nodes_[node].sides[k];
    if (side.vertex || !side.edge || side.onEdge.IsUnset() || VyrGetGapOf(side.edge) <= resolution_) continue;
    const VyrSurface* const surface = k == 0 ? branch.surfaces.first : branch.surfaces.second;
    const auto isThere = [&](const VyrFace* face) { return face->GetSurface() == surface; };
    // Both sides of the edge must be on the branch's surface; otherwise the node's point stands.
    if (std::ranges::count_if(operands_.GetFacesBeside(k, side.edge), isThere) < 2) continue;
    const VyrEdgeCurve* const curve = side.edge->GetCurve();
    const VyrPCurve* const border = curve->GetPCurve(surface);
    return border->EvalPoint(curve->ConvertParam(side.onEdge, border));
  }
  return nodes_[node].point;
}

// Two nodes at one place on the branch would leave a tiny piece between them. The stop clearly
// farther from its node is dropped, unless the branch crosses a face between both.
void VyrSurfaceCrossings::DropStopsBeside(Branch& branch) const {
  constexpr double kRounding = 0.01;  // in resolutions
  std::vector<Stop>& stops = branch.stops;
  // Not where the branch ends before it comes to the other edge.
  const auto runsAcrossFace = [&](const Stop& a, const Stop& b) {
    const VyrContactNode &first = nodes_[a.node], &last = nodes_[b.node];
    const bool isOnWay = branch.GetPoint(a.at).DistanceTo(branch.GetPoint(b.at)) > kRounding * resolution_;
    return isOnWay && (first.IsOnOtherCornerThan(last) || operands_.LieAcrossFace(first, last, 0));
  };
  // After a drop i stays, so that the stop left over is compared with its new neighbour.
  for (std::size_t i = 1; i < stops.size();) {
    const Stop &a = stops[i - 1], &b = stops[i];
    const double farther = std::max(a.distance, b.distance);
    // With a resolution of 0.001, distances of 0.0002 and 0.0015 drop the second stop, while 0.001
    // and 0.0015 keep both, as the smaller one is not below half of the larger.
    if (AreOnePlace(branch, a.at, b.at) && farther > resolution_ && std::min(a.distance, b.distance) < farther / 2 &&
        !runsAcrossFace(a, b)) {
      stops.erase(stops.begin() + static_cast<std::ptrdiff_t>(a.distance > b.distance ? i - 1 : i));
    } else {
      ++i;
    }
  }
}

// Makes sure that the first and last stop stand for the ends of the curve. An end gets the node it
// belongs to, or -1 if it is free, in which case AddPieceOf finds its node later.
void VyrSurfaceCrossings::AddEnds(Branch& branch) const {
  std::vector<Stop>& stops = branch.stops;
  const auto isAt = [&](int node, double at) {
    return node >= 0 && nodes_[node].reach > 0 && nodes_.Covers(node, branch.GetPoint(at));
  };
  // Where a face ends at the node, as at a corner beside the gap, the branch goes on without it.
  const auto leavesFace = [&](int node, double end) {
    // Tests the way from the node's first stop to the end; without such a stop there is nothing to
    // leave.
    const auto stop = std::ranges::find(stops, node, &Stop::node);
    if (stop == stops.end()) return false;
    const Piece rest{
        branch.curve, std::min(stop->at, end), std::max(stop->at, end), {}, {}, {branch.pcurves[0], branch.pcurves[1]}};
    Beneath beneath;
    return !FindBeneath(0, rest, beneath) || !FindBeneath(1, rest, beneath);
  };
  const VyrCrvLimits limits = branch.curve->GetLimits();
  const double low = limits.GetLow().GetParam(), high = limits.GetHigh().GetParam();
  // What dips into a sheet beside the node comes back to its joint in two places: the nearer one is at the node.
  const auto isAtOtherEnd = [&](int node, double end) {
    const double other = end == low ? high : low;
    const VyrMathPoint& place = nodes_[node].point;
    return branch.GetPoint(other).DistanceTo(place) < branch.GetPoint(end).DistanceTo(place) &&
           FindSeamNode(branch, other) == node;
  };
  const auto makeEnd = [&](double end) {
    // A node that covers the end is taken at once; all the tests below are for a node on an edge
    // with a gap, which may be farther away.
    const auto near = std::ranges::find_if(branch.nodes, [&](int node) { return isAt(node, end); });
    if (near != branch.nodes.end()) return Stop{end, *near, branch.GetPoint(end).DistanceTo(nodes_[*near].point)};
    const int node = FindSeamNode(branch, end);
    if (node < 0 || isAtOtherEnd(node, end) || leavesFace(node, end)) return Stop{end, -1};
    // The branch passes the node itself. Where that stands for a gap the end is in it, too.
    const auto isThere = [&](const Stop& stop) { return stop.node == node && stop.distance < resolution_; };
    if (!operands_.HasGaps() && std::ranges::any_of(stops, isThere)) return Stop{end, -1};
    // A closed branch comes back to the place, and ends there once more.
    const VyrMathPoint point = branch.GetPoint(end);
    const auto isNear = [&](double at) { return branch.GetPoint(at).DistanceTo(point) <= nodes_.GetReach(node); };
    // Stops of this node near the end are replaced by the end itself. The test halfway keeps those
    // from which the branch leaves the node before it comes back.
    std::erase_if(
        stops, [&](const Stop& stop) { return stop.node == node && isNear(stop.at) && isNear(0.5 * (stop.at + end)); });
    // Beside the edge the branch goes on past its node.
    if (std::ranges::count(stops, node, &Stop::node)) return Stop{end, -1};
    return Stop{end, node, point.DistanceTo(nodes_[node].point)};
  };
  const auto reaches = [&](const Stop& stop, double end) {
    // Being near at the middle as well tells a short rest within the node from a loop that leaves
    // it and returns.
    if (isAt(stop.node, end) && isAt(stop.node, 0.5 * (stop.at + end))) return true;
    return std::abs(stop.at - end) <= resolution_ && AreOnePlace(branch, stop.at, end);
  };
  if (stops.empty() || !reaches(stops.front(), low)) {
    // Kept in a variable first, because makeEnd may erase stops and so move the beginning of the
    // list.
    const Stop first = makeEnd(low);
    stops.insert(stops.begin(), first);
  }
  if (!reaches(stops.back(), high)) {
    const Stop last = makeEnd(high);
    stops.push_back(last);
  }
}

// Adds stops where the branch crosses a border at which no node was known. Operand 0 is tried
// before 1, and at most one find is added for a section.
void VyrSurfaceCrossings::AddStopsBetweenFaces(Branch& branch) {
  std::vector<Stop>& stops = branch.stops;
  // New stops go in before stops[i], and the next round begins at the first of them, so the rest
  // of the section is looked at as well.
  for (std::size_t i = 1; i < stops.size(); ++i) {
    for (const int k : {0, 1}) {
      if (const std::vector<Stop> turn = AddStopsOfTurn(branch, stops[i - 1], stops[i], k); !turn.empty()) {
        stops.insert(stops.begin() + static_cast<std::ptrdiff_t>(i), turn.begin(), turn.end());
        break;
      }
      const std::optional<Stop> missed = FindStopBetweenFaces(branch, stops[i - 1], stops[i], k);
      if (!missed) continue;
      stops.insert(stops.begin() + static_cast<std::ptrdiff_t>(i), *missed);
      break;
    }
  }
}

// Cuts the way between two stops by the borders of a face, in parameters of the curve on that
// surface. The parts come in the order from start to end, and EndAtJoint also asks for them
// backwards.
std::vector<VyrFaceTrimmer::Piece> VyrSurfaceCrossings::TrimWay(const Branch& branch, const Stop& start,
                                                                const Stop& end, int k, const VyrFace* face) {
  VyrPCurve* const pcurve = branch.pcurves[k];
  const auto getPlace = [&](const Stop& stop) {
    return branch.curve->ConvertParam({stop.at, branch.curve}, pcurve).GetParam();
  };
  return VyrFaceTrimmer(face).Trim(pcurve, getPlace(start), getPlace(end));
}

// Brings a place from the curve on the surface back to the branch and puts a node there. The stop
// keeps its distance, for the node may be one that lies beside the place.
VyrSurfaceCrossings::Stop VyrSurfaceCrossings::AddStop(const Branch& branch, double onPCurve, int k, VyrFace* own,
                                                       VyrFace* other) {
  const double at = branch.curve->ConvertParam({onPCurve, branch.pcurves[k]}, branch.curve).GetParam();
  const VyrMathPoint point = branch.GetPoint(at);
  // The face of operand 0 comes first, whichever operand was trimmed.
  const int node = k == 0 ? AddNodeOnFaces(point, own, other) : AddNodeOnFaces(point, other, own);
  return {at, node, nodes_[node].point.DistanceTo(point)};
}

// Finds a face that the branch enters and leaves between two stops, neither of which is on it. If
// it is inside from 4 to 6 between stops at 0 and 10, the new stops are at 4 and 6.
std::vector<VyrSurfaceCrossings::Stop> VyrSurfaceCrossings::AddStopsOfTurn(const Branch& branch, const Stop& start,
                                                                           const Stop& end, int k) {
  if (operands_.HasGaps() || start.node < 0 || end.node < 0) return {};
  Beneath beneath, other;
  const Piece way{branch.curve, start.at, end.at, {}, {}, {branch.pcurves[0], branch.pcurves[1]}};
  if (!FindBeneath(k, way, beneath) || !beneath.isInside || !FindBeneath(1 - k, way, other)) return {};
  const auto isThere = [&](const Stop& stop) { return nodes_[stop.node].sides[k].IsOn(beneath.face); };
  if (isThere(start) || isThere(end)) return {};
  const auto parts = TrimWay(branch, start, end, k, beneath.face);
  const auto inside = std::ranges::find(parts, -1, &VyrFaceTrimmer::Piece::position);
  if (inside == parts.end()) return {};
  const Stop there = AddStop(branch, inside->start.at, k, beneath.face, other.face),
             back = AddStop(branch, inside->end.at, k, beneath.face, other.face);
  // Either both borders are new places strictly between the stops, or none is added, since one
  // alone would leave the turn half cut.
  const auto isNew = [&](const Stop& stop) {
    return stop.node != start.node && stop.node != end.node && start.at < stop.at && stop.at < end.at;
  };
  return isNew(there) && isNew(back) ? std::vector{there, back} : std::vector<Stop>();
}

// If both stops are within different faces of one surface, a border between them was passed. The
// stop is put where the branch leaves the first face.
std::optional<VyrSurfaceCrossings::Stop> VyrSurfaceCrossings::FindStopBetweenFaces(const Branch& branch,
                                                                                   const Stop& start, const Stop& end,
                                                                                   int k) {
  if (start.node < 0 || end.node < 0) return std::nullopt;
  const VyrContactSide &own = nodes_[start.node].sides[k], &next = nodes_[end.node].sides[k];
  // Within the face itself, not on one of its edges or vertices.
  const auto isInside = [&](const VyrContactSide& side) {
    return side.face && side.GetCell() == side.face && side.face->GetSurface() == branch.pcurves[k]->GetSurface();
  };
  Beneath beneath;
  const Piece way{branch.curve, start.at, end.at, {}, {}, {branch.pcurves[0], branch.pcurves[1]}};
  if (!isInside(own) || !isInside(next) || own.face == next.face || !FindBeneath(1 - k, way, beneath))
    return std::nullopt;
  const auto parts = TrimWay(branch, start, end, k, own.face);
  // The way has to begin inside the first face and leave it over an edge, else there is no border
  // to put a stop on.
  if (parts.empty() || parts.front().position != -1 || !parts.front().end.place.edge) return std::nullopt;
  const Stop stop = AddStop(branch, parts.front().end.at, k, own.face, beneath.face);
  // A node that is one of the two already would only make an empty section.
  return stop.node == start.node || stop.node == end.node ? std::nullopt : std::optional(stop);
}

// Draws a free end that is outside a face up to where the branch first comes inside, on the way to
// the other stop. False means that no piece is worth keeping.
bool VyrSurfaceCrossings::MoveInside(const Branch& branch, Stop& stop, const Stop& next,
                                     const Beneath (&beneath)[2]) const {
  // An end with a node stays where it is.
  if (stop.node >= 0) return true;
  return std::ranges::all_of(std::array{0, 1}, [&](int k) {
    const VyrFace* const face = beneath[k].face;
    VyrPCurve* const pcurve = branch.pcurves[k];
    const VyrCrvParam at = branch.curve->ConvertParam({stop.at, branch.curve}, pcurve);
    if (VyrLocateBesideGaps(face, pcurve->EvalSurParam(at)).position != 1) return true;
    const double to = branch.curve->ConvertParam({next.at, branch.curve}, pcurve).GetParam();
    const auto parts = VyrFaceTrimmer(face).Trim(pcurve, at.GetParam(), to);
    const auto inside = std::ranges::find(parts, -1, &VyrFaceTrimmer::Piece::position);
    // The branch never comes into the face, so there is no piece on it.
    if (inside == parts.end()) return false;
    const VyrCrvParam border(inside->start.at, pcurve);
    // Moved for this operand first; the other one then begins from the moved place, so the end
    // only goes further inwards.
    stop.at = branch.curve->ConvertParam(border, branch.curve).GetParam();
    // At a flat angle the node on a joined edge lies farther along that than it reaches.
    if (const int node = FindSeamNode(branch, stop.at); node >= 0 && node != next.node) {
      stop = {stop.at, node, branch.GetPoint(stop.at).DistanceTo(nodes_[node].point)};
      return true;
    }
    if (nodes_.FindJoinedCorner(inside->start.place.edge, pcurve->EvalPoint(border))) return true;
    // A touch may come over an edge that meets the other surface on both sides of it.
    constexpr double kFar = 100;  // in resolutions
    // Without a node at hand, a part is kept only if its ends are far enough apart: at least 0.1
    // for a resolution of 0.001.
    return pcurve->EvalPoint({inside->end.at, pcurve}).DistanceTo(pcurve->EvalPoint(border)) >= kFar * resolution_;
  });
}

// Draws a free end back to the joint where the branch leaves a face beside the edge of the other
// stop's node. It changes the stop only if it finds a node there.
bool VyrSurfaceCrossings::EndAtJoint(const Branch& branch, Stop& stop, const Stop& from) const {
  if (stop.node >= 0 || from.node < 0) return false;
  return std::ranges::any_of(std::array{0, 1}, [&](int k) {
    const VyrEdge* const edge = nodes_[from.node].sides[k].edge;
    if (!edge || operands_[k].gap <= 0) return false;
    return std::ranges::any_of(operands_.GetFacesBeside(k, edge), [&](const VyrFace* face) {
      if (face->GetSurface() != branch.pcurves[k]->GetSurface()) return false;
      const auto parts = TrimWay(branch, from, stop, k, face);
      // The branch must begin inside the face and leave it before the end; a single part has no
      // border to end at.
      if (parts.size() < 2 || parts.front().position != -1) return false;
      const VyrCrvParam border(parts.front().end.at, branch.pcurves[k]);
      const double at = branch.curve->ConvertParam(border, branch.curve).GetParam();
      const int node = FindSeamNode(branch, at);
      // Ending at the node it came from would leave no piece.
      if (node < 0 || node == from.node) return false;
      stop = {at, node, branch.GetPoint(at).DistanceTo(nodes_[node].point)};
      return true;
    });
  });
}

// Close beside a vertex the branch may turn sharply, and its direction there says little about the
// way it goes. The piece then ends where the turn is over. The stop must have a node by now.
double VyrSurfaceCrossings::FindEndBeforeTurn(const Branch& branch, const Stop& stop, double to) const {
  constexpr double kBefore = 3;  // in distances from the vertex
  constexpr double kSameWay = 0.8;
  constexpr int kHalvings = 30;
  const VyrContactSide* const sides = nodes_[stop.node].sides.data();
  const VyrVertex* const vertex = sides[0].vertex ? sides[0].vertex : sides[1].vertex;
  if (!vertex) return stop.at;
  const auto getDistance = [&](double at) { return branch.GetPoint(at).DistanceTo(vertex->GetMathPoint()); };
  const auto getWay = [&](double at) {
    VyrMathVector way = branch.curve->EvalFirstDerivative({at, branch.curve});
    way.Normalize();
    return way;
  };
  const double beside = getDistance(stop.at);
  double near = stop.at, far = to;
  // Halves the way until far is about where the branch gets three times as far from the vertex as
  // at the stop: 0.006 for 0.002. If it never does, far stays at the other end. It also works
  // backwards, when to is before the stop.
  for (int i = 0; i < kHalvings; ++i) {
    const double middle = 0.5 * (near + far);
    (getDistance(middle) < kBefore * beside ? near : far) = middle;
  }
  // The product is the cosine of the angle between both directions; below 0.8, about 37 degrees,
  // it is a turn.
  return getWay(stop.at) * getWay(far) < kSameWay ? far : stop.at;
}

// Makes the piece between two stops, if it lies on faces of both operands. The stops may be moved
// or given nodes, which the next piece takes over.
void VyrSurfaceCrossings::AddPieceOf(const Branch& branch, Stop& start, Stop& end) {
  // Nothing lies between, only a stop counted twice at one node. A longer way back to the same
  // node goes on.
  if (end.at - start.at < resolution_ && start.node == end.node) return;
  Piece piece{branch.curve, start.at, end.at, {}, {}, {branch.pcurves[0], branch.pcurves[1]}};
  Beneath beneath[2];
  // Reads the current range of the piece, so it has to be asked again after each change of that.
  const auto isOnBoth = [&] { return FindBeneath(0, piece, beneath[0]) && FindBeneath(1, piece, beneath[1]); };
  if (!isOnBoth()) {
    // One of the ends may be free and lie beyond a joint. The second is only tried if the first
    // gives nothing.
    if (!EndAtJoint(branch, start, end) && !EndAtJoint(branch, end, start)) return;
    piece.from = start.at;
    piece.to = end.at;
    if (!isOnBoth()) return;
  }
  if (!MoveInside(branch, start, end, beneath) || !MoveInside(branch, end, start, beneath)) return;
  // The ends may have moved to the border of one face, beyond that of the other one.
  const bool isWhole = piece.from == start.at && piece.to == end.at;
  piece.from = start.at;
  piece.to = end.at;
  if (!isWhole && !isOnBoth()) return;
  for (Stop* const stop : {&start, &end}) {
    const VyrMathPoint point = branch.GetPoint(stop->at);
    // Free ends get their nodes only here, once it is known which faces they are on.
    if (stop->node < 0) stop->node = AddNodeOnFaces(point, beneath[0].face, beneath[1].face);
    // So near to its node the branch can be on no edge that the node does not know.
    if (stop->distance < resolution_ / 10) continue;
    // Beside its node the branch may be on an edge that the node is too far from.
    for (const int k : {0, 1}) {
      VyrContactSide side = operands_.MakeSide(beneath[k].face, point);
      // No corner is in two places.
      const auto isElsewhere = [&](int node) { return nodes_.GetMain(node) != nodes_.GetMain(stop->node); };
      if (side.vertex && std::ranges::any_of(nodes_.FindOn(k, side.vertex), isElsewhere)) side.vertex = nullptr;
      // Where the branch comes to the next edge round a corner, that corner is another place.
      VyrContactSide& known = nodes_[stop->node].sides[k];
      VyrListPtrVyrCell corners;
      const bool areEdges = known.edge && side.edge && !known.vertex && !side.vertex && known.edge != side.edge;
      if (areEdges) known.edge->GetCommonCells(side.edge, corners, 0);
      // Edges with a common corner are joined in this side only; otherwise the nodes as a whole
      // take the side in, which may unite them with others.
      corners.Size() ? known.Join(side) : nodes_.Join(stop->node, k, side);
    }
  }
  piece.nodes[0] = start.node;
  piece.nodes[1] = end.node;
  for (const int k : {0, 1}) piece.supports[k] = beneath[k].face;
  // One branch if the piece runs inside faces of both operands, none if it runs along a border.
  piece.branches = beneath[0].isInside && beneath[1].isInside ? 1 : 0;
  // Beside a face there is nothing, unless its edge is as near as makes one place or leaves a gap there.
  bool meetsGap[2];
  for (const int k : {0, 1}) {
    const bool isOnEdge = !beneath[k].isInside && pieces_.FindEdgeAlong(k, piece, true);
    meetsGap[k] = !isOnEdge && VyrGetWidestGapAround(beneath[k].face) > resolution_;
    if (!beneath[k].isInside && !isOnEdge && !meetsGap[k]) return;
  }
  std::vector<Span> spans{{start, end}};
  for (const int k : {0, 1}) {
    // The spans of the first operand are parted again by the second, so in the end each is whole
    // for both.
    if (meetsGap[k]) spans = PartAtGaps(branch, k, beneath, spans);
  }
  for (const Span& span : spans) {
    // The turns are cut off from the range of the piece alone; the nodes stay those of the span.
    piece.from = FindEndBeforeTurn(branch, span.start, span.end.at);
    piece.to = FindEndBeforeTurn(branch, span.end, span.start.at);
    // So short that it is nothing but turns.
    if (piece.from >= piece.to) piece.from = span.start.at, piece.to = span.end.at;
    piece.nodes[0] = span.start.node;
    piece.nodes[1] = span.end.node;
    // On a long way round each face may hold another part.
    if ((span.start.at > start.at || span.end.at < end.at) && !isOnBoth()) continue;
    if (span.isInside) piece.branches = 1;
    // A piece that is not taken may still lead through a gap, and is then kept as a way there.
    if (pieces_.Add(piece) < 0) AddWayOfJoint(piece);
  }
}

// Notes the way for each operand on which both nodes share an edge with a gap. Only the points at
// its ends are kept, not the curve.
void VyrSurfaceCrossings::AddWayOfJoint(const Piece& piece) {
  const auto& [start, end] = piece.nodes;
  if (start == end) return;
  const auto getPoint = [&](double at) { return piece.curve->EvalPoint({at, piece.curve}); };
  for (const int k : {0, 1}) {
    if (operands_.GetCommonGaps(k, nodes_[start], nodes_[end]).Size())
      contacts_.waysInGaps.push_back({k, {start, end}, {getPoint(piece.from), getPoint(piece.to)}});
  }
}

// Finds the face of one operand that a piece lies on, from three samples. A single sample inside a
// face settles it at once; otherwise the piece is near a border, and the face comes from the
// sample farthest from that. False if there is no face, or if the piece runs along an edge that
// itself lies on the other surface.
bool VyrSurfaceCrossings::FindBeneath(int number, const Piece& piece, Beneath& beneath) const {
  VyrPCurve* const pcurve = piece.pcurves[number];
  const VyrSurface* const other = piece.pcurves[1 - number]->GetSurface();
  bool isOnLyingEdge = false, leavesFaces = false;
  // Below any distance, so that the first sample counts even if it is right on the border.
  double farthest = -1;
  // The middle comes first as the likeliest to be inside, and the others are not symmetric about
  // it. A piece from 2 to 4 is sampled at 3, 2.62 and 3.54.
  for (const double ratio : {0.5, 0.31, 0.77}) {
    const VyrCrvParam at = piece.curve->ConvertParam({std::lerp(piece.from, piece.to, ratio), piece.curve}, pcurve);
    const VyrMathPoint point = pcurve->EvalPoint(at);
    const VyrSurParam uv = pcurve->EvalSurParam(at);
    // So near to a border the exact place tells, best where the piece is farthest from it.
    Beneath there;
    double aside = 0;
    for (const int i : operands_[number].faceTree.Find(VyrMathBox(point, point), resolution_)) {
      VyrFace* const face = operands_[number].faces[i + 1];
      if (face->GetSurface() != pcurve->GetSurface()) continue;
      const VyrFacePlace place = VyrLocateBesideGaps(face, uv);
      if (place.position == -1) beneath = {face, true};
      if (place.position == -1) return true;
      if (place.position == 1) continue;
      // Only a mark for now: a later sample inside a face still outweighs it.
      if (place.edge && !IsPastEnd(place, point, resolution_) && edges_.LiesOn(*place.edge, place.onEdge, other)) {
        isOnLyingEdge = true;
      }
      const double away = place.edge ? place.edge->GetCurve()->EvalPoint(place.onEdge).DistanceTo(point) : 0;
      const bool isInside = VyrFaceBorder::Get(face)->GetFlatBorder().IsInside({uv.GetU(), uv.GetV()});
      // Where several faces end at a gap, it is the nearest one.
      if (there.face && (there.isInside != isInside ? there.isInside : away > aside + resolution_)) continue;
      there = {face, isInside};
      aside = away;
    }
    // In the gap of a joint it may lie on a face farther on.
    leavesFaces |= !there.face;
    // Without gaps one sample off all faces ends the search. With gaps the others are still tried,
    // but then only one inside a face can make the answer true.
    if (leavesFaces && operands_[number].gap <= resolution_) return false;
    if (leavesFaces) continue;
    if (aside > farthest) beneath = there;
    farthest = std::max(farthest, aside);
  }
  return !leavesFaces && !isOnLyingEdge;
}
