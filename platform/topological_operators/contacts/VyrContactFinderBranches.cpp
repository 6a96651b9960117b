/*
 * Intersects the surfaces of face pairs and makes pieces between nodes of the resulting curves.
 * Pairs on the same two surfaces are intersected once, within the joined limits of their faces.
 * Along each curve the known nodes become stops, ordered by parameter; the ends of the curve are
 * added, and each span between neighbouring stops is tried against the faces of both operands. A
 * stop without a node has -1 until its span is accepted, when it gets a new one. Isolated points
 * of intersection become nodes. The nodes from the edges must be there before, since curves are
 * cut only at those.
 */
#include <algorithm>
#include <array>

#include "VyrBody.h"
#include "VyrContactFinder.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrFaceTrimmer.h"
#include "VyrGeoFactory.h"
#include "VyrInclusionPtCrv.h"
#include "VyrIntersectionSurSurWithInits.h"
#include "VyrPCurve.h"
#include "VyrSurface.h"
#include "VyrVertex.h"
#include "VyrWiden.h"

// Surfaces against surfaces: their branches, cut at the nodes that the edges have given, lie in one face of each
// operand or in none.

void VyrContactFinder::CrossSurfaces() {
  // One intersection to be run. The limits of each operand cover all its faces that come up in a
  // pair with these surfaces.
  struct Group {
    Surfaces surfaces;
    VyrSurLimits limits[2];
  };
  std::vector<Group> groups;
  std::map<Surfaces, std::size_t> places;
  for (const auto& [i, j] : facePairs_) {
    // Pairs count faces from 0, the lists from 1.
    VyrFace* const faces[2] = {operands_[0].faces[i + 1], operands_[1].faces[j + 1]};
    const Surfaces surfaces(faces[0]->GetSurface(), faces[1]->GetSurface());
    if (!surfaces.first || !surfaces.second || surfaces.first == surfaces.second) continue;
    // The size before the addition is the index that the new group gets: a third pair of surfaces
    // is entered as 2 and then stands at 2. Indices stay valid when the vector grows, which
    // pointers would not.
    const auto [place, isNew] = places.emplace(surfaces, groups.size());
    if (isNew) groups.push_back({surfaces, {}});
    for (const int k : {0, 1}) {
      VyrSurLimits limits;
      faces[k]->GetParamLimits(limits);
      groups[place->second].limits[k].AddInside(limits);
    }
  }
  for (const Group& group : groups) CrossSurfaces(group.surfaces, group.limits[0], group.limits[1]);
}

void VyrContactFinder::CrossSurfaces(const Surfaces& surfaces, const VyrSurLimits& first, const VyrSurLimits& second) {
  const std::unique_ptr<VyrIntersectionSurSurWithInits> crossing(
      VyrCreateIntersection(into_->GetFactory(), configuration_, surfaces.first, surfaces.second));
  crossing->HoldDomain(VyrWiden(*surfaces.first, first), VyrWiden(*surfaces.second, second));
  crossing->Run();
  if (crossing->GetDiagnostic() == 1) return;  // one surface: the edges tell the common region
  std::vector<int>& nodes = nodesOfSurfaces_[surfaces];
  std::vector<int> crossings;
  // Merged nodes are replaced by their main ones, also in the stored list. Where the main one is a
  // corner, the old number is kept aside first, since its own point is needed later in FindStops.
  for (int& node : nodes) {
    const int main = nodes_.GetMain(node);
    if (main != node && nodes_[main].isCorner) crossings.push_back(node);
    node = main;
  }
  // Several nodes may have become the same one. Only equal neighbours are removed, so sorting has
  // to come first: 7, 3, 7 becomes 3, 7.
  std::sort(nodes.begin(), nodes.end());
  nodes.erase(std::unique(nodes.begin(), nodes.end()), nodes.end());
  crossing->BeginningCurve();
  while (crossing->NextCurve()) {
    // A closed curve begins where it is cut anyhow.
    if (crossing->IsClosedCurve()) {
      for (const int node : nodes) {
        if (crossing->BeginClosedCurveAt(nodes_[node].point)) break;
      }
    }
    if (VyrEdgeCurve* const curve = crossing->GetEdgeCurve()) FollowBranch(surfaces, curve, nodes, crossings);
  }
  crossing->BeginningPoint();
  while (crossing->NextPoint()) {
    const VyrMathPoint point = crossing->GetMathPoint(1);
    VyrFace* faces[2] = {nullptr, nullptr};
    for (const int k : {0, 1}) {
      VyrMathBox box(point, point);
      for (const int i : operands_[k].faceTree.Find(box, resolution_)) {
        VyrFace* const face = operands_[k].faces[i + 1];
        const VyrSurface* const surface = k == 0 ? surfaces.first : surfaces.second;
        // The first face on this surface where the point is not outside is taken, so a point on a
        // border counts. A node needs such a face in both operands.
        if (!faces[k] && face->GetSurface() == surface &&
            VyrLocateBesideGaps(face, crossing->GetSurParam(k + 1)).position != 1) {
          faces[k] = face;
        }
      }
    }
    if (faces[0] && faces[1]) AddNodeOnFaces(point, faces[0], faces[1]);
  }
}

// Looks for the node on a joined edge with a gap at which the branch may end, or returns -1. The
// edge must belong to a face on one of the two surfaces, and the end must lie no farther from it
// than the gap and one resolution. Of several such nodes the nearest wins.
int VyrContactFinder::FindSeamNode(const Branch& branch, double end) const {
  constexpr double kFlattest = 0.02;  // sine between edge and crossed surface
  constexpr double kTight = 0.01;     // in resolutions, of a gap that is none
  const VyrMathPoint point = branch.GetPoint(end);
  const auto isOfSurface = [&](int k, const VyrEdge* edge) {
    const VyrSurface* const own = k == 0 ? branch.surfaces.first : branch.surfaces.second;
    return std::ranges::any_of(GetFacesBeside(k, edge), [&](const VyrFace* face) { return face->GetSurface() == own; });
  };
  int nearest = -1;
  for (const int node : branch.nodes) {
    const double distance = nodes_[node].point.DistanceTo(point);
    if (nearest >= 0 && distance >= nodes_[nearest].point.DistanceTo(point)) continue;
    for (const int k : {0, 1}) {
      const VyrContactSide& side = nodes_[node].sides[k];
      const double gap = side.edge && isOfSurface(k, side.edge) ? side.edge->GetCurve()->GetGap() : 0;
      // Also where the sheets lie nearer to each other than the resolution.
      const double reach = gap > resolution_ ? nodes_.GetReachAcross(gap) : 2 * resolution_ + gap;
      // A side without an edge has gap 0 and goes here, so the edge can be used below. The second
      // test is a cheap bound: the last one multiplies the distance by at least 0.02, so a node
      // farther than 50 reaches could not pass it.
      if (gap <= kTight * resolution_ || distance > reach / kFlattest) continue;
      const VyrCrvParam foot = VyrFindFootOn(*side.edge, point);
      VyrMathVector along;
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
      // Along a flat crossing a small gap shifts the end far, so the distance counts only by the
      // sine. With a reach of 0.0025, a distance of 0.1 passes at a sine of 0.02, as 0.002, but
      // not at 0.5, as 0.05.
      if (distance * std::max(std::abs(along * normal), kFlattest) <= reach) nearest = node;
    }
  }
  return nearest;
}

double VyrContactFinder::GetReach(int node) const {
  double gap = 0;
  for (const VyrContactSide& side : nodes_[node].sides) {
    if (side.edge) gap = std::max(gap, side.edge->GetCurve()->GetGap());
  }
  // The larger of what the gaps of its edges allow and the node's own reach. With a resolution of
  // 0.001, no gap and an own reach of 0.003 this is 0.003; without an own reach it is 0.002.
  return std::max(gap > resolution_ ? nodes_.GetReachAcross(gap) : 2 * resolution_ + gap, nodes_[node].reach);
}

VyrMathPoint VyrContactFinder::Branch::GetPoint(double at) const {
  return curve->EvalPoint({at, curve});
}

bool VyrContactFinder::AreOnePlace(const Branch& branch, double a, double b) const {
  // Measured in space, not along the parameter, so both ends of a closed curve are one place.
  return branch.GetPoint(a).DistanceTo(branch.GetPoint(b)) < 2 * resolution_;
}

void VyrContactFinder::FollowBranch(const Surfaces& surfaces, VyrEdgeCurve* curve, const std::vector<int>& nodes,
                                    const std::vector<int>& crossings) {
  Branch branch{surfaces, curve,     {curve->GetPCurve(surfaces.first), curve->GetPCurve(surfaces.second)},
                nodes,    crossings, {}};
  // The order matters: AddEnds compares the first and last stops with the limits of the curve, so
  // they must be sorted and thinned by then. Three stops give two spans, a single one gives none.
  FindStops(branch);
  DropStopsBeside(branch);
  AddEnds(branch);
  for (std::size_t i = 1; i < branch.stops.size(); ++i) AddPieceOf(branch, branch.stops[i - 1], branch.stops[i]);
}

void VyrContactFinder::FindStops(Branch& branch) const {
  double widest = 0;
  // The search is set up once with the widest reach of all nodes. It may therefore find places too
  // far for a single node, which addStops sorts out by that node's own reach.
  for (const int node : branch.nodes) widest = std::max(widest, GetReach(node));
  const double low = branch.curve->GetLimits().GetLow().GetParam();
  const std::unique_ptr<VyrInclusionPtCrv> inclusion(
      VyrCreateInclusion(into_->GetFactory(), configuration_, branch.GetPoint(low), branch.curve, widest));
  const auto addStops = [&](int node) {
    inclusion->SetPoint(nodes_[node].point);
    inclusion->Run();
    inclusion->BeginningPoint();
    while (inclusion->NextPoint()) {
      const double at = inclusion->GetCurveParam().GetParam();
      const double distance = branch.GetPoint(at).DistanceTo(nodes_[node].point);
      if (distance <= GetReach(node)) branch.stops.push_back({at, nodes_.GetMain(node), distance});
    }
  };
  // A corner is where the edges around are crossed, else where the branch comes nearest to it.
  std::ranges::for_each(branch.crossings, addStops);
  for (const int node : branch.nodes) {
    // Stops carry main numbers, so this finds a corner that already got a stop from one of its
    // crossings. It is not searched for again.
    const bool isKnown = nodes_[node].isCorner && std::ranges::count(branch.stops, node, &Stop::node);
    if (!isKnown) addStops(node);
  }
  std::ranges::stable_sort(branch.stops, {}, &Stop::at);
}

void VyrContactFinder::DropStopsBeside(Branch& branch) const {
  std::vector<Stop>& stops = branch.stops;
  // Of two neighbouring stops at one place but of different nodes, the worse goes if it is over a
  // resolution off the branch and the other less than half as far. With a resolution of 0.001, of
  // 0.003 and 0.001 the first goes, while 0.003 and 0.002 both stay. After an erasure the index
  // stands still, so that the stop which moved up is compared next.
  for (std::size_t i = 1; i < stops.size();) {
    const Stop &a = stops[i - 1], &b = stops[i];
    const double farther = std::max(a.distance, b.distance);
    if (a.node != b.node && AreOnePlace(branch, a.at, b.at) && farther > resolution_ &&
        std::min(a.distance, b.distance) < farther / 2) {
      stops.erase(stops.begin() + static_cast<std::ptrdiff_t>(a.distance > b.distance ? i - 1 : i));
    } else {
      ++i;
    }
  }
}

void VyrContactFinder::AddEnds(Branch& branch) const {
  std::vector<Stop>& stops = branch.stops;
  const auto isAt = [&](int node, double at) {
    return node >= 0 && nodes_[node].reach > 0 && nodes_.Covers(node, branch.GetPoint(at));
  };
  // Where a face ends at the node, as at a corner beside the gap, the branch goes on without it.
  const auto leavesFace = [&](int node, double end) {
    // The stretch between the node and the end is tried as a piece of its own. If either operand
    // has no face beneath it, the end must not be drawn to this node.
    const auto stop = std::ranges::find(stops, node, &Stop::node);
    if (stop == stops.end()) return false;
    const Piece rest{
        branch.curve, std::min(stop->at, end), std::max(stop->at, end), {}, {}, {branch.pcurves[0], branch.pcurves[1]}};
    Beneath beneath;
    return !FindBeneath(0, rest, beneath) || !FindBeneath(1, rest, beneath);
  };
  const auto makeEnd = [&](double end) {
    // A node that covers the end comes first, then one on a joined edge. With neither, the end has
    // no node yet.
    const auto near = std::ranges::find_if(branch.nodes, [&](int node) { return isAt(node, end); });
    if (near != branch.nodes.end()) return Stop{end, *near, branch.GetPoint(end).DistanceTo(nodes_[*near].point)};
    const int node = FindSeamNode(branch, end);
    if (node < 0 || leavesFace(node, end)) return Stop{end, -1};
    const VyrMathPoint point = branch.GetPoint(end);
    // The end takes the place of these stops; left there, they would part off a short piece from
    // the node to itself.
    std::erase_if(stops, [&](const Stop& stop) {
      return stop.node == node && branch.GetPoint(stop.at).DistanceTo(point) <= GetReach(node);
    });
    // Beside the edge the branch goes on past its node.
    if (std::ranges::count(stops, node, &Stop::node)) return Stop{end, -1};
    return Stop{end, node, point.DistanceTo(nodes_[node].point)};
  };
  const auto reaches = [&](const Stop& stop, double end) {
    // The middle is tried too, so that a branch which leaves the node and comes back to it is not
    // taken as ending there. Failing that, the stop must be near both in parameter and in space,
    // as on a closed curve either alone would not do.
    if (isAt(stop.node, end) && isAt(stop.node, 0.5 * (stop.at + end))) return true;
    return std::abs(stop.at - end) <= resolution_ && AreOnePlace(branch, stop.at, end);
  };
  const VyrCrvLimits limits = branch.curve->GetLimits();
  const double low = limits.GetLow().GetParam(), high = limits.GetHigh().GetParam();
  if (stops.empty() || !reaches(stops.front(), low)) {
    // Called before the insertion, since makeEnd may erase stops and so make an iterator taken
    // earlier invalid.
    const Stop first = makeEnd(low);
    stops.insert(stops.begin(), first);
  }
  // There is at least one stop by now, so the last one can be read.
  if (!reaches(stops.back(), high)) {
    const Stop last = makeEnd(high);
    stops.push_back(last);
  }
}

// Tells whether the span has to be dropped because it starts outside a face, and moves the stop to
// where the curve enters it if it can. Stops that have a node are left alone. The operands are
// tried in turn, so the second one sees a stop that the first has moved.
bool VyrContactFinder::EndsOutside(const Branch& branch, Stop& stop, const Stop& next,
                                   const Beneath (&beneath)[2]) const {
  if (stop.node >= 0) return false;
  return std::ranges::any_of(std::array{0, 1}, [&](int k) {
    const VyrFace* const face = beneath[k].face;
    VyrPCurve* const pcurve = branch.pcurves[k];
    const VyrCrvParam at = branch.curve->ConvertParam({stop.at, branch.curve}, pcurve);
    if (VyrLocateBesideGaps(face, pcurve->EvalSurParam(at)).position != 1) return false;
    const double to = branch.curve->ConvertParam({next.at, branch.curve}, pcurve).GetParam();
    // Trimmed from the stop towards the other end, so the first part with position -1 begins where
    // the face is entered. Without such a part the whole span lies off the face.
    const auto parts = VyrFaceTrimmer(face).Trim(pcurve, at.GetParam(), to);
    const auto inside = std::ranges::find(parts, -1, &VyrFaceTrimmer::Piece::position);
    if (inside == parts.end()) return true;
    const VyrCrvParam border(inside->start.at, pcurve);
    stop.at = branch.curve->ConvertParam(border, branch.curve).GetParam();
    // At a flat angle the node on a joined edge lies farther along that than it reaches.
    if (const int node = FindSeamNode(branch, stop.at); node >= 0 && node != next.node) {
      stop = {stop.at, node, branch.GetPoint(stop.at).DistanceTo(nodes_[node].point)};
      // The stop now has a node, but the other operand is still to be asked.
      return false;
    }
    // At a joined corner the span goes on from the moved stop, which gets its node later.
    // Elsewhere it is given up.
    return !nodes_.FindJoinedCorner(inside->start.place.edge, pcurve->EvalPoint(border));
  });
}

double VyrContactFinder::FindEndBeforeTurn(const Branch& branch, const Stop& stop, double to) const {
  constexpr double kBefore = 3;  // in distances from the vertex
  constexpr double kSameWay = 0.8;
  constexpr int kHalvings = 30;
  const VyrContactSide* const sides = nodes_[stop.node].sides.data();
  const VyrVertex* const vertex = sides[0].vertex ? sides[0].vertex : sides[1].vertex;
  // Only beside a vertex can the end be moved. The node of the stop is read above, so it must not
  // be -1.
  if (!vertex) return stop.at;
  const auto getDistance = [&](double at) { return branch.GetPoint(at).DistanceTo(vertex->GetMathPoint()); };
  const auto getWay = [&](double at) {
    VyrMathVector way = branch.curve->EvalFirstDerivative({at, branch.curve});
    way.Normalize();
    return way;
  };
  const double beside = getDistance(stop.at);
  double near = stop.at, far = to;
  // Halves the span until it finds where the branch is three times as far from the vertex as at
  // the stop: from 0.002 to 0.006. If it is nearer all along, the far end stays where it was. The
  // search also works backwards, with the other end at a lower parameter.
  for (int i = 0; i < kHalvings; ++i) {
    const double middle = 0.5 * (near + far);
    (getDistance(middle) < kBefore * beside ? near : far) = middle;
  }
  // Both ways have length one, so their product is the cosine of the turn. Below 0.8, a turn of
  // more than about 37 degrees, the piece ends beyond the bend.
  return getWay(stop.at) * getWay(far) < kSameWay ? far : stop.at;
}

void VyrContactFinder::AddPieceOf(const Branch& branch, Stop& start, Stop& end) {
  // A tiny span from a node to itself is no piece. A long one is kept, since a closed branch may
  // begin and end at one node.
  if (end.at - start.at < resolution_ && start.node == end.node) return;
  Piece piece{branch.curve, start.at, end.at, {}, {}, {branch.pcurves[0], branch.pcurves[1]}};
  Beneath beneath[2];
  if (!FindBeneath(0, piece, beneath[0]) || !FindBeneath(1, piece, beneath[1])) return;
  if (EndsOutside(branch, start, end, beneath) || EndsOutside(branch, end, start, beneath)) return;
  // EndsOutside may have moved the stops since the piece was made.
  piece.from = start.at;
  piece.to = end.at;
  for (Stop* const stop : {&start, &end}) {
    const VyrMathPoint point = branch.GetPoint(stop->at);
    if (stop->node < 0) stop->node = AddNodeOnFaces(point, beneath[0].face, beneath[1].face);
    if (stop->distance < resolution_ / 10) continue;
    // Beside its node the branch may be on an edge that the node is too far from.
    for (const int k : {0, 1}) nodes_[stop->node].sides[k].Join(MakeSide(beneath[k].face, point));
  }
  piece.nodes[0] = start.node;
  piece.nodes[1] = end.node;
  for (const int k : {0, 1}) piece.supports[k] = beneath[k].face;
  piece.branches = beneath[0].isInside && beneath[1].isInside ? 1 : 0;
  // Beside a face there is nothing, unless its edge is as near as makes one place or leaves a gap there.
  bool meetsGap[2];
  for (const int k : {0, 1}) {
    const bool isOnEdge = !beneath[k].isInside && FindEdgeAlong(k, piece, true);
    meetsGap[k] = !isOnEdge && VyrFaceBorder::Get(beneath[k].face)->GetGap() > resolution_;
    if (!beneath[k].isInside && !isOnEdge && !meetsGap[k]) return;
  }
  // Starts as the whole stretch. Where both operands have gaps, the second parts what the first
  // has left.
  std::vector<Span> spans{{start, end}};
  for (const int k : {0, 1}) {
    if (meetsGap[k]) spans = PartAtGaps(branch, k, beneath, spans);
  }
  for (const Span& span : spans) {
    // Each end is sought towards the other one, so the call for the second runs backwards.
    piece.from = FindEndBeforeTurn(branch, span.start, span.end.at);
    piece.to = FindEndBeforeTurn(branch, span.end, span.start.at);
    piece.nodes[0] = span.start.node;
    piece.nodes[1] = span.end.node;
    if (span.isInside) piece.branches = 1;
    AddPiece(piece);
  }
}

bool VyrContactFinder::LiesOn(const VyrEdge& edge, const VyrCrvParam& at, const VyrSurface* surface) const {
  // An edge with a curve in the surface lies on it all along. Otherwise it does so only within the
  // recorded ranges, whose ends count: 0 to 0.4 holds 0.4 but not 0.5.
  if (edge.GetCurve()->GetPCurve(surface)) return true;
  const auto known = lying_.find({&edge, surface});
  return known != lying_.end() && std::ranges::any_of(known->second, [&](const VyrCrvLimits& limits) {
           return limits.GetLow().GetParam() <= at.GetParam() && at.GetParam() <= limits.GetHigh().GetParam();
         });
}

// Finds the face of one operand in which the piece lies, by trying three places. One place clearly
// inside a face settles it at once. If at any place tried before that there is no face at all, the
// piece has none. Both curves in the surfaces must be set, as the other one names the surface to
// compare edges with.
bool VyrContactFinder::FindBeneath(int number, const Piece& piece, Beneath& beneath) const {
  VyrPCurve* const pcurve = piece.pcurves[number];
  const VyrSurface* const other = piece.pcurves[1 - number]->GetSurface();
  bool isOnLyingEdge = false;
  // Below any distance, so that the first place is taken even when it lies exactly on a border.
  double farthest = -1;
  for (const double ratio : {0.5, 0.31, 0.77}) {
    // From 2 to 4 the places are 3, 2.62 and 3.54.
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
      if (place.edge && LiesOn(*place.edge, place.onEdge, other)) isOnLyingEdge = true;
      const double away = place.edge ? place.edge->GetCurve()->EvalPoint(place.onEdge).DistanceTo(point) : 0;
      const bool isInside = VyrFaceBorder::Get(face)->GetFlatBorder().IsInside({uv.GetU(), uv.GetV()});
      // Where several faces end at a gap, it is the nearest one.
      if (there.face && (there.isInside != isInside ? there.isInside : away > aside + resolution_)) continue;
      there = {face, isInside};
      aside = away;
    }
    if (!there.face) return false;
    if (aside > farthest) beneath = there;
    farthest = std::max(farthest, aside);
  }
  // No place was clearly inside. If an edge found there lies on the other surface, the branch only
  // runs beside that edge and gives no piece.
  return !isOnLyingEdge;
}
