/*
 * Closes the slivers that remain where two faces cross at so flat an angle that they all but touch
 * up to a nearby edge or corner. Crossings there are dropped, or their ends are led by a short new
 * curve to a node on the edge or corner. The searching methods only read and hand back a plan, a
 * Closing or a Detour, and the changes to pieces_ and nodes_ are made afterwards, so a plan that
 * fails leaves nothing half done. Close runs the steps in a fixed order on main nodes and settles
 * the pieces last; it does nothing for operands with gaps.
 */
#include "VyrThinWedges.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <utility>

#include "VyrCurveFoot.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrNearestTurn.h"
#include "VyrPCurve.h"
#include "VyrResultCurves.h"
#include "VyrSolveInPlane.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrVertex.h"

namespace {

// In resolutions: from a crossing to what it all but touches, and from its end to a corner.
constexpr double kFarthest = 1000, kFarthestCorner = 100;

VyrMathPoint GetFoot(const VyrSurface& surface, const VyrMathPoint& point) {
  VyrSurParam at;
  surface.GetParam(point, at);
  return surface.EvalPoint(at);
}

double GetDistance(const VyrSurface& surface, const VyrMathPoint& point) {
  return GetFoot(surface, point).DistanceTo(point);
}

// At places of theirs.
bool RunAlongEachOther(const VyrContactPiece& piece, double at, const VyrContactPiece& other, double there) {
  // Corresponds to about 45 degrees. The absolute value below lets curves that run in opposite
  // directions count as along each other too.
  constexpr double kAlong = 0.7;  // cosine
  VyrMathVector way = piece.curve->EvalFirstDerivative({at, piece.curve}),
                next = other.curve->EvalFirstDerivative({there, other.curve});
  way.Normalize();
  next.Normalize();
  return std::abs(way * next) > kAlong;
}

// So far that no later cut takes it for a place on one.
bool IsClearOfEdges(const VyrFace* face, const VyrMathPoint& point) {
  const double room = 2 * VyrContactNodes::kReach * face->GetTolerance().GetResolution();
  const auto border = VyrFaceBorder::Get(face);
  // The box search only gives candidates, so the distance to the edge itself decides. Uses without
  // an edge do not count.
  return std::ranges::none_of(border->FindUsesNear({point, point}, room), [&](int use) {
    const VyrEdge* const edge = border->GetUses()[use].edge;
    return edge && VyrGetDistanceFrom(*edge, point) < room;
  });
}

// In the turn of another place.
VyrSurParam GetParamNear(const VyrSurface& surface, const VyrMathPoint& point, const VyrSurParam& near) {
  VyrSurParam at;
  surface.GetParam(point, at);
  return VyrGetNearestTurn(surface, at, near);
}

// Tells where the node is on a surface, and how its curve runs there.
void Lay(const VyrSurface& surface, const VyrSurParam& at, int first, VyrTraceNode& node) {
  VyrMathVector du, dv;
  surface.EvalFirstDerivatives(at, du, dv);
  node.x[first] = at.GetU();
  node.x[first + 1] = at.GetV();
  VyrSolveInPlane(du, dv, node.tangent, node.dx[first], node.dx[first + 1]);
}

}  // namespace

void VyrThinWedges::Close() {
  if (operands_.HasGaps()) return;
  // The steps below compare nodes by their number, so pieces must first refer to the main node of
  // each united group.
  pieces_.UseMainNodes();
  DropCaps();
  CloseBesideEdges();
  LeadToCorners();
  EndAtNodes();
  pieces_.Settle();
}

// Looks for rings of flat crossings round a corner, with both surfaces within the resolution of
// each other all the way in. Three crossings a-b, b-c and c-a round a corner p go together with
// the pieces from a, b and c to p, and the three nodes are united with p.
void VyrThinWedges::DropCaps() {
  const std::vector<VyrFewList<int>> around = pieces_.FindAtNodes();
  std::map<int, std::vector<int>> rings;  // by the corner inside
  for (int i = 0; i < static_cast<int>(pieces_.size()); ++i) {
    if (pieces_[i].isDropped || pieces_[i].branches <= 0 || !IsFlat(pieces_[i])) continue;
    for (int node = 0; node < static_cast<int>(around.size()); ++node) {
      // What ends in a corner does not run round it.
      const bool endsThere = std::ranges::count(pieces_[i].nodes, node) > 0;
      if (!around[node].empty() && !endsThere && IsCapThin(pieces_[i], node)) rings[node].push_back(i);
    }
  }
  for (const auto& [corner, ring] : rings) {
    const auto isInRing = [&](int i) { return std::ranges::find(ring, i) != ring.end(); };
    const auto leadsToCorner = [&](int i) { return std::ranges::count(pieces_[i].nodes, corner) > 0; };
    const auto isWithin = [&](int node) {
      // The ring has to be closed at the node by two of its crossings, or stop there on an edge
      // that leads to the corner. Any further piece at the node must run to the corner, or
      // dropping the ring would cut off something that goes on outside.
      return (std::ranges::count_if(around[node], isInRing) == 2 || LeadsTo(node, corner)) &&
             std::ranges::all_of(around[node], [&](int i) { return isInRing(i) || leadsToCorner(i); });
    };
    // One node that does not fit keeps the whole ring, since part of a cap cannot go alone.
    if (!std::ranges::all_of(ring, [&](int i) { return std::ranges::all_of(pieces_[i].nodes, isWithin); })) continue;
    for (const int i : ring) {
      for (const int node : pieces_[i].nodes) {
        for (const int one : around[node]) pieces_[one].isDropped = true;
        GiveUp(node, corner);
      }
    }
  }
}

// One operand is enough: the node is on an edge that the corner's vertex bounds, or, where the
// corner is no vertex of that operand, on the same edge as the corner.
bool VyrThinWedges::LeadsTo(int node, int corner) const {
  return std::ranges::any_of(std::array{0, 1}, [&](int k) {
    const VyrContactSide &own = nodes_[node].sides[k], &there = nodes_[corner].sides[k];
    return own.edge && (there.vertex ? there.vertex->IsBounding(own.edge) : there.edge == own.edge);
  });
}

bool VyrThinWedges::IsCapThin(const Piece& crossing, int corner) const {
  const VyrContactNode& node = nodes_[corner];
  if (!node.sides[0].vertex && !node.sides[1].vertex) return false;
  // A vertex in both operands allows ten times the distance of a vertex in one. At a resolution of
  // 0.001 that is 1 against 0.1.
  const double farthest = node.sides[0].vertex && node.sides[1].vertex ? kFarthest : kFarthestCorner;
  const VyrSurface &own = *crossing.pcurves[0]->GetSurface(), &other = *crossing.pcurves[1]->GetSurface();
  // Three places along the crossing are tested, each halfway to the corner and at the corner
  // itself. Both surfaces must be within the resolution at all six, so that a gap opening between
  // crossing and corner is noticed.
  return std::ranges::all_of(std::array{0.25, 0.5, 0.75}, [&](double ratio) {
    const VyrMathPoint point =
        crossing.curve->EvalPoint({std::lerp(crossing.from, crossing.to, ratio), crossing.curve});
    const VyrMathVector way = node.point - point;
    return way.Norm() < farthest * resolution_ && std::ranges::all_of(std::array{0.5, 1.0}, [&](double across) {
             const VyrMathPoint between = point + way * across, foot = GetFoot(own, between);
             return foot.DistanceTo(between) < resolution_ && GetDistance(other, foot) < resolution_;
           });
  });
}

void VyrThinWedges::CloseBesideEdges() {
  std::optional<VyrBoxTree> tree;
  // Fixed before the loop, because Take appends pieces and those new ways are not to be closed
  // again.
  const int count = static_cast<int>(pieces_.size());
  for (int i = 0; i < count; ++i) {
    if (pieces_[i].isDropped || pieces_[i].branches <= 0 || !IsFlat(pieces_[i])) continue;
    // Built once, at the first flat crossing. Pieces dropped since then are still found in it, and
    // so are sorted out by the search.
    if (!tree) tree = pieces_.MakeTree();
    const Piece* const edge = FindEdgeBeside(pieces_[i], *tree);
    if (!edge) continue;
    // Works out all detours before anything changes; edge points into pieces_ and must not be used
    // once Take has appended to it.
    const std::optional<Closing> closing = FindClosing(i, *edge);
    if (!closing) continue;
    for (const int one : closing->dropped) pieces_[one].isDropped = true;
    for (const Detour& detour : closing->detours) Take(detour);
  }
}

void VyrThinWedges::LeadToCorners() {
  const std::vector<VyrFewList<int>> around = pieces_.FindAtNodes();
  for (int node = 0; node < static_cast<int>(around.size()); ++node) {
    int corner = around[node].empty() ? -1 : FindCornerBefore(node);
    if (corner < 0 && around[node].size() == 1) corner = FindNextOnEdge(node, around);
    if (corner < 0) continue;
    // Along the edges there may be pieces back to the corner.
    const auto leadsBack = [&](int i) { return std::ranges::count(pieces_[i].nodes, corner) > 0; };
    const auto leadsOn = [&](int i) { return !leadsBack(i); };
    const auto piece = std::ranges::find_if(around[node], leadsOn);
    // The count is checked first, so piece is dereferenced only when exactly one piece leads on.
    // With more of them, moving one would tear the node apart.
    if (std::ranges::count_if(around[node], leadsOn) != 1 || pieces_[*piece].branches <= 0) continue;
    const std::optional<Detour> detour = FindDetour(*piece, pieces_[*piece].nodes[1] == node, corner);
    if (!detour) continue;
    // Has to come before Take, which gives up the old node only if no remaining piece ends there.
    for (const int i : around[node]) pieces_[i].isDropped = pieces_[i].isDropped || leadsBack(i);
    Take(*detour);
  }
}

// Handles crossings whose curve stops a resolution or more away from the node they are said to end
// in. The detour leads to that same node, so Take finds the new way ending there and does not give
// the node up.
void VyrThinWedges::EndAtNodes() {
  if (operands_.HasGaps()) return;
  const auto isOnEdge = [](const VyrContactSide& side) { return side.vertex || side.edge; };
  const int count = static_cast<int>(pieces_.size());
  for (int i = 0; i < count; ++i) {
    for (const int end : {0, 1}) {
      const int node = pieces_[i].nodes[end];
      if (pieces_[i].isDropped || pieces_[i].branches <= 0 || !std::ranges::all_of(nodes_[node].sides, isOnEdge) ||
          pieces_[i].GetEnd(node).DistanceTo(nodes_[node].point) < resolution_) {
        continue;
      }
      if (const std::optional<Detour> detour = FindDetour(i, end, node)) Take(*detour);
    }
  }
}

// Shrinks reach with every hit, so what remains is the nearest node over both operands, at less
// than 100 resolutions. Nodes already united with another and nodes without pieces are passed
// over; -1 means none.
int VyrThinWedges::FindNextOnEdge(int node, const std::vector<VyrFewList<int>>& around) const {
  const VyrContactNode& own = nodes_[node];
  if (operands_.IsOnFreeBorder(own)) return -1;
  int nearest = -1;
  double reach = kFarthestCorner * resolution_;
  for (const int k : {0, 1}) {
    if (own.sides[k].vertex || !own.sides[k].edge) continue;
    for (const int other : nodes_.FindAlong(k, *own.sides[k].edge)) {
      const double distance = nodes_[other].point.DistanceTo(own.point);
      if (other == node || nodes_[other].main >= 0 || around[other].empty() || distance >= reach) continue;
      nearest = other;
      reach = distance;
    }
  }
  return nearest;
}

// Applies where the node is inside an edge of both operands. It looks for a node at an end of the
// first edge that is also at an end of the second, with both edges running together from there to
// here, so that the stretch between them is contact and not a crossing.
int VyrThinWedges::FindCornerBefore(int node) const {
  const VyrContactNode& own = nodes_[node];
  for (const int k : {0, 1}) {
    if (own.sides[k].vertex || !own.sides[k].edge) return -1;
  }
  const VyrEdge &edge = *own.sides[0].edge, &other = *own.sides[1].edge;
  for (const VyrVertex* const end : {edge.GetStartVertex(), edge.GetEndVertex()}) {
    for (const int place : nodes_.FindOn(0, end)) {
      const VyrVertex* const there = nodes_[place].sides[1].vertex;
      const VyrMathPoint& point = nodes_[place].point;
      if (nodes_[place].main < 0 && there && there->IsBounding(&other) &&
          point.DistanceTo(own.point) < kFarthestCorner * resolution_ &&
          VyrRunTogether(edge, other, point, own.point, resolution_)) {
        return place;
      }
    }
  }
  return -1;
}

bool VyrThinWedges::IsFlat(const Piece& crossing) const {
  // About 14 degrees for unit normals. Normals that point in opposite directions count as flat
  // too, as the sine is small for both.
  constexpr double kFlattest = 0.25;  // sine
  if (crossing.supports[0]->GetDimension() != 2 || crossing.supports[1]->GetDimension() != 2) return false;
  VyrMathVector normals[2];
  for (const int k : {0, 1}) {
    VyrSurParam at;
    const VyrSurface* const surface = crossing.pcurves[k]->GetSurface();
    if (!surface->GetParam(crossing.GetMiddle(), at) || !surface->EvalNormal(at, normals[k])) return false;
  }
  return (normals[0] ^ normals[1]).Norm() < kFlattest;
}

// Tests at a quarter, three quarters and the middle, for limits 0 and 8 at 2, 6 and 4. Each place
// needs a thin wedge, though maybe beside another edge, and the piece found last, at the middle,
// is returned.
const VyrContactPiece* VyrThinWedges::FindEdgeBeside(const Piece& crossing, const VyrBoxTree& tree) const {
  const Piece* beside = nullptr;
  // The touch may go on along the next edge.
  for (const double ratio : {0.25, 0.75, 0.5}) {
    beside = FindEdgeBeside(crossing, std::lerp(crossing.from, crossing.to, ratio), tree);
    if (!beside) return nullptr;
  }
  return beside;
}

const VyrContactPiece* VyrThinWedges::FindEdgeBeside(const Piece& crossing, double at, const VyrBoxTree& tree) const {
  const VyrMathPoint point = crossing.curve->EvalPoint({at, crossing.curve});
  for (const int i : tree.Find({point, point}, kFarthest * resolution_)) {
    const Piece& piece = pieces_[i];
    if (piece.isDropped || piece.branches > 0) continue;
    for (const int k : {0, 1}) {
      if (piece.supports[k]->GetDimension() == 1 && IsWedgeThin(crossing, at, piece, k)) return &piece;
    }
  }
  return nullptr;
}

// Tells whether the faces all but touch from the crossing to the edge and on beyond it. With the
// crossing at 0 and the edge at 10, the crossing's own face is measured at 5 and 10, and another
// face at the edge at 10 and 20. If only the first held, the surfaces would part at the edge and
// the crossing would be a real one.
bool VyrThinWedges::IsWedgeThin(const Piece& crossing, double at, const Piece& piece, int number) const {
  const auto* const edge = static_cast<const VyrEdge*>(piece.supports[number]);
  const VyrListPtrVyrFace own = operands_.GetFacesBeside(number, edge),
                          others = operands_.GetFacesAt(1 - number, piece.supports[1 - number]);
  auto *const face = static_cast<VyrFace*>(crossing.supports[number]), *const other = static_cast<VyrFace*>(
                                                                           crossing.supports[1 - number]);
  // Both faces of the crossing must meet at the piece beside it; a nearby edge of other faces says
  // nothing about this wedge.
  if (!own.Locate(face) || !others.Locate(other)) return false;
  const VyrMathPoint point = crossing.curve->EvalPoint({at, crossing.curve});
  const std::optional<double> there = piece.FindBeside(point);
  if (!there || !RunAlongEachOther(crossing, at, piece, *there)) return false;
  const VyrMathVector way = piece.curve->EvalPoint({*there, piece.curve}) - point;
  const VyrSurface& crossed = *other->GetSurface();
  const auto isNear = [&](const VyrFace* sheet, double across) {
    return GetDistance(crossed, GetFoot(*sheet->GetSurface(), point + way * across)) < resolution_;
  };
  // An operand that touches itself there has more than two faces at the edge.
  return isNear(face, 0.5) && isNear(face, 1) && std::ranges::any_of(own, [&](const VyrFace* next) {
           return next != face && isNear(next, 1) && isNear(next, 2);
         });
}

// Plans what happens to the pieces that met the crossing once it is gone. From an end that is not
// on the edge piece, a piece that runs straight to the new node is dropped and others get a detour
// to it. One impossible detour cancels the whole plan, so no piece is left hanging.
std::optional<VyrThinWedges::Closing> VyrThinWedges::FindClosing(int number, const Piece& edge) const {
  const Piece& crossing = pieces_[number];
  Closing closing{{number}, {}};
  for (const int node : crossing.nodes) {
    if (edge.Passes(nodes_[node].point, resolution_)) continue;
    const auto getDistance = [&](int end) { return nodes_[end].point.DistanceTo(nodes_[node].point); };
    const int to = FollowEdges(*std::ranges::min_element(edge.nodes, {}, getDistance), nodes_[node].point);
    for (int i = 0; i < static_cast<int>(pieces_.size()); ++i) {
      const Piece& piece = pieces_[i];
      // Only pieces that go on in the same face, from a node in its inside, lose their hold when
      // the crossing goes.
      const auto endsInside = [&](int k) {
        const VyrContactSide& side = nodes_[node].sides[k];
        return !side.vertex && !side.edge && piece.supports[k] == crossing.supports[k];
      };
      if (i == number || piece.isDropped || node == to || !(endsInside(0) || endsInside(1))) continue;
      for (const int end : {0, 1}) {
        if (piece.nodes[end] != node) continue;
        if (piece.nodes[1 - end] == to) {
          closing.dropped.push_back(i);
          continue;
        }
        const std::optional<Detour> detour = FindDetour(i, end, to);
        if (!detour) return std::nullopt;
        closing.detours.push_back(*detour);
      }
    }
  }
  return closing;
}

// Walks from node to node along edge pieces as long as a neighbour is closer to the target. With
// distances 5, 3, 1 and 2 along the edges it stops at 1.
int VyrThinWedges::FollowEdges(int from, const VyrMathPoint& target) const {
  const auto getDistance = [&](int node) { return nodes_[node].point.DistanceTo(target); };
  int last = -1, nearest = from;
  while (last != nearest) {
    last = nearest;
    for (const Piece& piece : pieces_) {
      if (piece.isDropped || piece.branches > 0 || !std::ranges::count(piece.nodes, last)) continue;
      // On a tie std::min returns the first value, the present node, so every move is strictly
      // closer and the walk ends.
      nearest = std::min({nearest, piece.nodes[0], piece.nodes[1]},
                         [&](int a, int b) { return getDistance(a) < getDistance(b); });
    }
  }
  return nearest;
}

// Cuts the crossing some way before its end and makes a curve from there to the node. Gives
// nothing if a support is not a face, if the middle of the piece is not far enough off, or if the
// new curve strays from the surfaces by more than the resolution.
std::optional<VyrThinWedges::Detour> VyrThinWedges::FindDetour(int number, int end, int to) const {
  constexpr double kAway = 3, kLeast = 20;  // in distances between both nodes, and in resolutions
  constexpr int kHalvings = 30;
  const Piece& piece = pieces_[number];
  if (piece.supports[0]->GetDimension() != 2 || piece.supports[1]->GetDimension() != 2) return std::nullopt;
  const VyrMathPoint last = piece.GetEnd(piece.nodes[end]), target = nodes_[to].point;
  double near = end == 0 ? piece.from : piece.to, far = end == 0 ? piece.to : piece.from;
  // A bend needs room: nodes 10 resolutions apart give 30, while nodes 2 apart would give 6 and
  // are raised to 20.
  const double away = std::max(kAway * last.DistanceTo(target), kLeast * resolution_);
  const auto isAway = [&](double at) {
    const VyrMathPoint point = piece.curve->EvalPoint({at, piece.curve});
    return point.DistanceTo(last) > away && std::ranges::all_of(piece.supports, [&](const VyrCell* face) {
             return IsClearOfEdges(static_cast<const VyrFace*>(face), point);
           });
  };
  if (!isAway(0.5 * (near + far))) return std::nullopt;
  far = 0.5 * (near + far);
  // Throughout the halving far passes isAway and near does not, the end itself being at distance
  // zero. Far thus closes in on a place where the test changes, and is still valid when the loop
  // stops.
  for (int i = 0; i < kHalvings; ++i) {
    const double middle = 0.5 * (near + far);
    (isAway(middle) ? far : near) = middle;
  }
  // The derivative follows growing parameters, so it is turned round at end 0 to point towards the
  // end being replaced.
  VyrMathVector way = piece.curve->EvalFirstDerivative({far, piece.curve}) * (end == 0 ? -1 : 1);
  VyrTraceNode ends[2];
  ends[0].point = piece.curve->EvalPoint({far, piece.curve});
  ends[1].point = target;
  VyrMathVector chord = ends[1].point - ends[0].point;
  way.Normalize();
  chord.Normalize();
  ends[0].tangent = way;
  // Mirrors the starting direction at the chord, which gives an even bend. For a chord (1, 0) and
  // a way (0.8, 0.6) the result is (0.8, -0.6).
  ends[1].tangent = chord * (2 * (way * chord)) - way;
  VyrSurface* const surfaces[] = {piece.pcurves[0]->GetSurface(), piece.pcurves[1]->GetSurface()};
  for (const int k : {0, 1}) {
    const VyrSurParam start =
        piece.pcurves[k]->EvalSurParam(piece.curve->ConvertParam({far, piece.curve}, piece.pcurves[k]));
    Lay(*surfaces[k], start, 2 * k, ends[0]);
    // On a closed surface the target might come out a full turn away from the start, and the curve
    // would then run round the surface.
    Lay(*surfaces[k], GetParamNear(*surfaces[k], target, start), 2 * k, ends[1]);
  }
  VyrEdgeCurve* const curve = VyrMakeEdgeCurve(factory_, surfaces[0], surfaces[1], {ends[0], ends[1]});
  if (!curve || curve->GetGap() > resolution_) return std::nullopt;
  return Detour{number, end, to, far, curve};
}

// Shortens the crossing to where the detour leaves it, puts a new node there and appends the
// detour as a piece of its own. That piece is a copy, so it keeps the supports and branches, and
// it runs from the new node to the target whichever end was cut.
void VyrThinWedges::Take(const Detour& detour) {
  Piece& piece = pieces_[detour.piece];
  Piece way = piece;
  const VyrMathPoint point = piece.curve->EvalPoint({detour.from, piece.curve});
  const int node = nodes_.AddApart(point, operands_.MakeSide(static_cast<VyrFace*>(piece.supports[0]), point),
                                   operands_.MakeSide(static_cast<VyrFace*>(piece.supports[1]), point));
  (detour.end == 0 ? piece.from : piece.to) = detour.from;
  const int left = std::exchange(piece.nodes[detour.end], node);
  way.curve = detour.curve;
  const VyrCrvLimits limits = way.curve->GetLimits();
  way.from = limits.GetLow().GetParam();
  way.to = limits.GetHigh().GetParam();
  way.nodes[0] = node;
  way.nodes[1] = detour.to;
  // The copied ones belong to the old curve; these are looked up by the same surfaces, so their
  // order stays that of the operands.
  for (const int k : {0, 1}) way.pcurves[k] = way.curve->GetPCurve(piece.pcurves[k]->GetSurface());
  pieces_.Append(way);
  const auto endsThere = [&](const Piece& one) { return !one.isDropped && std::ranges::count(one.nodes, left) > 0; };
  // Other pieces may still end in the old node, and uniting it would move them as well. The new
  // way counts too when it leads back to that node.
  if (std::ranges::none_of(pieces_, endsThere)) GiveUp(left, detour.to);
}

// Unites with the main node of the other, so no chain arises: giving up 4 to 7, where 7 belongs to
// 2, unites 4 with 2. A node that is that main node itself, or is already united, is left alone.
void VyrThinWedges::GiveUp(int node, int other) {
  const int main = nodes_.GetMain(other);
  if (main != node && nodes_[node].main < 0) nodes_.Unite(main, node);
}
