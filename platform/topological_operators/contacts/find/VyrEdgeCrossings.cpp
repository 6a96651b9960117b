/*
 * Finds where the edges of either operand meet the faces of the other one, and records single
 * places as nodes and common stretches as pieces between two nodes. CrossEdges runs once for each
 * operand: single places wait in crossings_, while stretches go through FollowStretch or
 * FollowBetweenSheets to FollowTied, which fills nodes_ and pieces_ at once. MakeNodesOfCrossings
 * then turns the waiting crossings into nodes, and the steps after it unite nodes that stand for
 * one place. A united node keeps its index and gets a main that is not negative, so whoever holds
 * an index has to go through GetMain or skip such nodes.
 */
#include "VyrEdgeCrossings.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>
#include <memory>
#include <optional>
#include <utility>

#include "VyrAs.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgePassage.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrFaceTrimmer.h"
#include "VyrFewList.h"
#include "VyrIntersectionCrvSur.h"
#include "VyrJointSides.h"
#include "VyrPCurve.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrVertex.h"
#include "VyrWiden.h"

void VyrEdgeCrossings::Run() {
  CrossEdges(0);
  CrossEdges(1);
  // The corners come from FollowTied, where an edge in the surface stays outside the face but
  // touches its border. They count only when neither operand gave a crossing or a node. The test
  // has to come after both passes, since the second one may still find something.
  if (crossings_.empty() && nodes_.Size() == 0) crossings_ = std::move(corners_);
  MakeNodesOfCrossings();
  nodes_.UniteCrossings();
  nodes_.UniteAcrossGaps();
  MakeNodesOfJoinedVertices();
}

// The key has the surface of operand 0 first. The result holds the indices as they were noted, so
// some may have been united with others since and some may occur twice. An unknown pair gives an
// empty list.
std::vector<int> VyrEdgeCrossings::GetNodesOf(const Surfaces& surfaces) const {
  const auto known = nodesOfSurfaces_.find(surfaces);
  return known == nodesOfSurfaces_.end() ? std::vector<int>() : known->second;
}

// A curve that belongs to the surface lies on it everywhere. Otherwise the stretches noted by
// FollowStretch decide, both ends included. Stretches from FollowBetweenSheets are not noted, so
// they do not count here.
bool VyrEdgeCrossings::LiesOn(const VyrEdge& edge, const VyrCrvParam& at, const VyrSurface* surface) const {
  if (FindCurveOn(*edge.GetCurve(), *surface)) return true;
  const auto known = lying_.find({&edge, surface});
  return known != lying_.end() && std::ranges::any_of(known->second, [&](const VyrCrvLimits& limits) {
           return limits.GetLow().GetParam() <= at.GetParam() && at.GetParam() <= limits.GetHigh().GetParam();
         });
}

void VyrEdgeCrossings::CrossEdges(int number) {
  const VyrContactOperands::Operand &own = operands_[number], &other = operands_[1 - number];
  const std::vector<std::pair<int, int>> pairs = own.edgeTree.FindPairs(other.faceTree, resolution_);
  // What is found out about a face serves all edges that come near it, and lasts until the last one.
  struct Shared {
    std::unique_ptr<VyrIntersectionCrvSur> crossing;
    // Counts the pairs of this face still to come. A face near three edges starts at 3 and gives
    // up its intersection after the third, so few of them exist at a time.
    int left = 0;
  };
  std::vector<Shared> shared(other.faces.Size());
  for (const auto& [edge, face] : pairs) ++shared[face].left;
  for (const auto& [edge, face] : pairs) {
    // The pairs count from 0, as do the boxes and the shared entries, but the lists of edges and
    // faces count from 1.
    VyrEdge* const one = own.edges[edge + 1];
    VyrFace* const crossed = other.faces[face + 1];
    // A bounding edge meets its own face along the border anyway. It is not skipped with continue,
    // because the count below has to go down for it as well.
    if (!one->IsBounding(crossed)) {
      std::unique_ptr<VyrIntersectionCrvSur>& crossing = shared[face].crossing;
      CrossEdge(number, one, own.edgeBoxes[edge], crossed, crossing);
      // Of two sheets hardly apart one may still be on the surface, and the other one clear of it.
      const double tight = operands_.HasGaps() ? resolution_ / 10 : resolution_;
      // With a resolution of 0.001, a gap of 0.0005 is enough if the operands have gaps, as the
      // bound is then 0.0001; without gaps it has to exceed 0.001.
      const bool isJoined = one->GetCurve() && VyrGetGapOf(one) > tight;
      // An edge on the surface crosses it nowhere.
      if (isJoined && crossing && !FindCurveOn(*one->GetCurve(), *crossed->GetSurface()))
        CrossFarSides(number, one, crossed, *crossing);
    }
    if (--shared[face].left == 0) shared[face].crossing.reset();
  }
}

namespace {

// Between two places of it.
bool RunsAlong(const VyrEdgeCurve& curve, double from, double to, const VyrSurface& surface, double reach) {
  // Takes three places between the ends and leaves the ends out: from 2 to 6 it tests 3, 4 and 5.
  // It works in either direction, and it measures against the surface, whatever the borders of the
  // face are.
  return std::ranges::all_of(std::array{0.25, 0.5, 0.75}, [&](double ratio) {
    const VyrMathPoint point = curve.EvalPoint({std::lerp(from, to, ratio), &curve});
    VyrSurParam foot;
    surface.GetParam(point, foot);
    return surface.EvalPoint(foot).DistanceTo(point) < reach;
  });
}

// The search takes an edge hardly longer than the resolution for a single place on any surface that it meets.
bool IsShortOn(const VyrEdge& edge, const VyrMathBox& box, const VyrSurface& surface, double resolution) {
  constexpr double kShort = 5, kOn = 0.1;  // in resolutions
  const VyrCrvLimits limits = edge.GetLimits();
  // With a resolution of 0.001 the diagonal of the box has to be below 0.005 and the curve within
  // 0.0001 of the surface. The size goes first, as it spares the evaluation of the curve for
  // nearly all edges of ordinary length.
  return box.GetSize().Norm() < kShort * resolution &&
         RunsAlong(*edge.GetCurve(), limits.GetLow().GetParam(), limits.GetHigh().GetParam(), surface,
                   kOn * resolution);
}

}  // namespace

// An edge in the surface becomes one stretch over its whole length. Any other one is intersected
// with the surface, and the passage then judges from the faces beside the edge whether a solution
// stands as it is or is replaced by better places.
void VyrEdgeCrossings::CrossEdge(int number, VyrEdge* edge, const VyrMathBox& box, VyrFace* face,
                                 std::unique_ptr<VyrIntersectionCrvSur>& crossing) {
  VyrEdgeCurve* const curve = edge->GetCurve();
  VyrSurface* const surface = face->GetSurface();
  if (!curve || !surface) return;
  const VyrCrvLimits limits = edge->GetLimits();
  if (FindCurveOn(*curve, *surface) || IsShortOn(*edge, box, *surface, resolution_)) {
    return FollowStretch(number, edge, face, limits);
  }
  // Built for the first edge that needs it and then kept for the face. Limits and tolerance
  // therefore depend on the face and the resolution alone; what belongs to the edge is set anew
  // below.
  if (!crossing) {
    VyrSurLimits around;
    face->GetParamLimits(around);
    crossing.reset(VyrCreateIntersection(factory_, configuration_, curve, surface));
    crossing->SetLimits(VyrWiden(*surface, around));
    crossing->SetTolerance(kVyrOnePlace * resolution_);
  }
  // Has to come before the curve is set, so that an edge whose box rules out a meeting costs no
  // search.
  if (!crossing->MayMeet(box)) return;
  crossing->SetCurve(curve, limits);
  if (!crossing->HasSolution()) return;
  const VyrListPtrVyrFace beside = operands_.GetFacesBeside(number, edge);
  const VyrEdgePassage passage(edge, beside, surface);
  // These parameters come from the passage and not from the intersection, so the point is taken on
  // the curve and its foot on the surface. AddCrossing measures the distance between both as
  // doubt.
  const auto addPlaces = [&](const std::vector<double>& places) {
    for (const double place : places) {
      const VyrCrvParam onCurve(place, curve);
      const VyrMathPoint point = curve->EvalPoint(onCurve);
      VyrSurParam at;
      surface->GetParam(point, at);
      AddCrossing(number, edge, face, onCurve, at, point);
    }
  };
  crossing->BeginningPoint();
  while (crossing->NextPoint()) {
    const VyrCrvParam onCurve = crossing->GetCurveParam();
    const VyrSurParam at = crossing->GetSurParam();
    // An edge without faces beside it offers nothing to judge by, so its solutions are kept as
    // found. Otherwise an unclear solution is replaced by the places around it, and vanishes if
    // there are none.
    if (beside.Size() && !passage.CrossesClearly(onCurve.GetParam(), at)) {
      addPlaces(passage.FindPlacesAround(onCurve.GetParam()));
    } else {
      AddCrossing(number, edge, face, onCurve, at, crossing->GetMathPoint(1));
    }
  }
  crossing->BeginningCurve();
  while (crossing->NextCurve()) {
    VyrCrvParam start, end;
    crossing->GetCurveParams(1, start, end);
    const VyrEdgePassage::Way way = passage.FindWay(start.GetParam(), end.GetParam());
    // A stretch that lies on the surface is followed as it is. One that passes gives single places
    // and, between the sheets, the ways from one face to the next. In the remaining case both the
    // places and the whole stretch are taken.
    if (way != VyrEdgePassage::kLies) addPlaces(passage.FindPlaces(start.GetParam(), end.GetParam()));
    if (way == VyrEdgePassage::kPasses) {
      FollowBetweenSheets(number, edge, face, passage.FindWaysBetweenFaces(start.GetParam(), end.GetParam()));
    } else {
      FollowStretch(number, edge, face, {start, end});
    }
  }
}

namespace {

// The sheet on whose border the curve runs, and the face.
bool AreParallelAt(const VyrCurve& border, const VyrFace& face, const VyrMathPoint& point) {
  // The bound is about 0.6 degrees. The length of the cross product does not depend on the sign,
  // so normals that point in opposite directions count as parallel too.
  constexpr double kParallel = 0.01;  // sine
  const auto* const pcurve = VyrAs<VyrPCurve>(&border);
  // Without a surface behind the curve, or without a normal at the point, nothing can be told, and
  // the sheets count as not parallel.
  if (!pcurve) return false;
  VyrMathVector normals[2];
  const VyrSurface* const surfaces[] = {pcurve->GetSurface(), face.GetSurface()};
  for (const int i : {0, 1}) {
    VyrSurParam at;
    if (!surfaces[i]->GetParam(point, at) || !surfaces[i]->EvalNormal(at, normals[i])) return false;
  }
  return (normals[0] ^ normals[1]).Norm() < kParallel;
}

}  // namespace

// CrossEdge has tried the curve of the edge as such; this one tries the curves from the second on,
// with the intersection already set up for the face. What it finds is converted back to parameters
// of the edge's curve, so the results of all sheets can be compared and united.
void VyrEdgeCrossings::CrossFarSides(int number, VyrEdge* edge, VyrFace* face, VyrIntersectionCrvSur& crossing) {
  VyrEdgeCurve* const curve = edge->GetCurve();
  const double gap = curve->GetGap(), near = gap + VyrContactNodes::kReach * resolution_;
  // Both sheets cross the face where the edge does, but one of them may lie on it alone.
  const bool isTight = gap <= resolution_;
  VyrCrvParam halfway;
  halfway.SetParam(0.5, edge->GetLimits());
  // Those of the edge itself were found just before.
  const int end = static_cast<int>(crossings_.size());
  // AddCrossing appends at the end, so the crossings of this edge and face form the tail of the
  // list. The range from first to end stays fixed while more are added, and indices remain valid
  // when the list moves in memory.
  int first = end;
  while (first > 0 && crossings_[first - 1].edge == edge && crossings_[first - 1].face == face) --first;
  for (int i = 2; i <= curve->GetNbCurves(); ++i) {
    VyrCurve* const side = curve->GetCurve(i);
    // For a tight gap a sheet matters just where it is nearly parallel to the face, tested once,
    // halfway along the edge. Its single places are not asked for at all in that case, as the loop
    // below shows.
    if (isTight && !AreParallelAt(*side, *face, curve->EvalPoint(halfway))) continue;
    crossing.SetCurve(side, curve->ConvertLimits(edge->GetLimits(), side));
    crossing.BeginningPoint();
    while (!isTight && crossing.NextPoint()) {
      const VyrMathPoint point = crossing.GetMathPoint(1);
      const VyrCrvParam onCurve = curve->ConvertParam(crossing.GetCurveParam(), curve);
      const std::size_t count = crossings_.size();
      AddCrossing(number, edge, face, onCurve, crossing.GetSurParam(), point);
      // AddCrossing adds nothing for a place outside the face. Without the comparison of sizes,
      // back() would then be an older crossing and be linked by mistake.
      for (int k = first; k < end && crossings_.size() > count; ++k) {
        const VyrContactSide &here = crossings_[k].sides[number], &there = crossings_.back().sides[number];
        const double apart = crossings_[k].point.DistanceTo(point);
        // Two sheets crossed by one face give two places of one passage if they are farther apart
        // than near, still within reach across the gap, and the curve keeps within the gap of the
        // surface between them. A place at a vertex is left out.
        const bool isOnePlace = !here.vertex && !there.vertex && apart > near && apart < nodes_.GetReachAcross(gap) &&
                                RunsAlong(*curve, here.onEdge.GetParam(), onCurve.GetParam(), *face->GetSurface(), gap);
        // The index serves as a mere label. Sorting moves the crossings later, but both partners
        // still carry the same number, and MakeNodesOfCrossings unites them by it.
        if (isOnePlace) crossings_[k].passage = crossings_.back().passage = k;
      }
    }
    crossing.BeginningCurve();
    while (crossing.NextCurve()) {
      VyrCrvParam from, to;
      crossing.GetCurveParams(1, from, to);
      const VyrCrvLimits limits = curve->ConvertLimits({from, to}, curve);
      VyrCrvParam middle;
      middle.SetParam(0.5, limits);
      // The middle stands for the stretch: if the edge is known to lie on the surface there, the
      // stretch has been followed before. A sheet that meets the face at an angle has no stretch
      // in common with it.
      if (LiesOn(*edge, middle, face->GetSurface()) || !AreParallelAt(*side, *face, curve->EvalPoint(middle))) continue;
      FollowStretch(number, edge, face, limits, gap);
    }
  }
}

namespace {
// Halfway over a narrow part of the face a place is beside both its sides, and on neither.
bool IsBetweenEdges(const VyrFace& face, const VyrFacePlace& place, const VyrMathPoint& point) {
  const double resolution = face.GetTolerance().GetResolution();
  const auto border = VyrFaceBorder::Get(&face);
  return !place.vertex && std::ranges::any_of(border->FindUsesNear({point, point}, resolution), [&](int use) {
    const VyrEdge* const edge = border->GetUses()[use].edge;
    // The edge of the place itself is left out, so a second edge has to be within the resolution.
    // A place at a vertex has two edges nearby by nature and is ruled out before.
    return edge && edge != place.edge && VyrGetDistanceFrom(*edge, point) < resolution;
  });
}
}  // namespace

void VyrEdgeCrossings::AddCrossing(int number, VyrEdge* edge, VyrFace* face, const VyrCrvParam& onCurve,
                                   const VyrSurParam& at, const VyrMathPoint& point) {
  const VyrFacePlace place = VyrLocateBesideGaps(face, at);
  // Position 1 is outside the face, and 0 is on its border; in the latter case the place names a
  // vertex or an edge, which the code below relies on.
  if (place.position == 1) return;
  VyrContactSide sides[2];
  sides[number] = operands_.MakeSide(edge, point, onCurve);
  sides[1 - number] = operands_.MakeSide(face, place, at);
  double doubt = face->GetSurface()->EvalPoint(at).DistanceTo(point);
  // The foot may be beside the border that it was assigned to, either outside the flat border or
  // between two sides of a narrow part. The distance to the vertex or edge then adds to the doubt,
  // so better founded crossings make their nodes first.
  if (place.position == 0 && (!VyrFaceBorder::Get(face)->GetFlatBorder().IsInside({at.GetU(), at.GetV()}) ||
                              IsBetweenEdges(*face, place, point))) {
    doubt += place.vertex ? place.vertex->GetMathPoint().DistanceTo(point)
                          : place.edge->GetCurve()->EvalPoint(place.onEdge).DistanceTo(point);
  }
  constexpr double kExact = 0.01;
  // With a resolution of 0.001 a doubt of 0.000008 becomes 0 and one of 0.00002 stays. Mere
  // rounding thus does not change the order among exact crossings in the stable sort.
  crossings_.push_back({number, edge, face, point, {sides[0], sides[1]}, doubt < kExact * resolution_ ? 0 : doubt});
}

void VyrEdgeCrossings::UniteWithPlacesBefore() {
  // Lists for each main node the far ends of the pieces that start or end there. FindPlaceBefore
  // needs them to see where the node leads.
  std::vector<VyrFewList<int>> reached(nodes_.Size());
  for (const Piece& piece : pieces_) {
    for (const int end : {0, 1}) reached[nodes_.GetMain(piece.nodes[end])].push_back(piece.nodes[1 - end]);
  }
  for (int node = 0; node < nodes_.Size(); ++node) {
    if (nodes_[node].main >= 0) continue;
    const int place = FindPlaceBefore(node, reached[node]);
    if (place < 0) continue;
    nodes_.UniteFar(place, node);
    // The place inherits what the united node led to; otherwise a later node would be judged by an
    // incomplete list.
    for (const int end : reached[node]) reached[place].push_back(end);
  }
}

int VyrEdgeCrossings::FindPlaceBefore(int node, const VyrFewList<int>& reached) const {
  const VyrContactNode& own = nodes_[node];
  // Just crossings of two edges away from any vertex are candidates; with a face or a vertex on
  // either side the answer is -1.
  if (own.sides[0].vertex || own.sides[1].vertex || !own.sides[0].edge || !own.sides[1].edge) return -1;
  // What dips into a closed wire at a flat angle crosses that twice.
  const bool isOnFaces = operands_.HasFaces();
  // With a resolution of 0.001 this is 0.05 if the operands have faces and 0.01 otherwise. Such
  // distances are bearable because the two edges also have to run together all the way between
  // both places.
  const double farthest = (isOnFaces ? 50 : 10) * resolution_;
  // A node whose piece leads elsewhere is the true end of a stretch and must stay. A node without
  // pieces passes this test.
  const auto leadsOnlyTo = [&](int place) {
    return std::ranges::all_of(reached, [&](int end) { return nodes_.GetMain(end) == place; });
  };
  for (const int k : {0, 1}) {
    const VyrEdge &edge = *own.sides[k].edge, &other = *own.sides[1 - k].edge;
    std::vector<int> places;
    VyrVertex* ends[2];
    edge.GetVertices(ends[0], ends[1]);
    for (const VyrVertex* const end : ends) {
      if (end) std::ranges::copy(nodes_.FindOn(k, end), std::back_inserter(places));
    }
    // Without pieces an earlier crossing on the same edge may be the other half of a flat dip.
    // Taking lower indices alone keeps two such nodes from each choosing the other.
    if (reached.empty() && isOnFaces) {
      const auto isCorner = [](const VyrContactSide& side) { return side.vertex != nullptr; };
      for (const int crossing : nodes_.FindOnNear(k, &edge, own.point, farthest)) {
        if (crossing < node && std::ranges::none_of(nodes_[crossing].sides, isCorner)) places.push_back(crossing);
      }
    }
    for (const int place : places) {
      const VyrContactSide& there = nodes_[place].sides[1 - k];
      const bool isOnOther = there.vertex ? there.vertex->IsBounding(&other) : there.edge == &other;
      const VyrMathPoint& point = nodes_[place].point;
      if (nodes_[place].main >= 0 || !isOnOther || point.DistanceTo(own.point) > farthest) continue;
      if (VyrRunTogether(edge, other, point, own.point, resolution_) && leadsOnlyTo(place)) return place;
    }
  }
  return -1;
}

void VyrEdgeCrossings::MakeNodesOfCrossings() {
  // The most exact crossing of a place makes its node, and doubtful ones come to it later. The
  // sort has to precede the loop, since nodes runs parallel to crossings_ from then on.
  std::ranges::stable_sort(crossings_, {}, &Crossing::doubt);
  std::map<std::pair<const VyrVertex*, const VyrFace*>, int> atVertices;  // only looked up
  std::map<int, int> passages;
  std::vector<int> nodes;
  for (const Crossing& it : crossings_) {
    const int node = nodes.emplace_back(nodes_.Add(it.point, it.sides[0], it.sides[1]));
    NoteOnSurfaces(it.operand, it.edge, it.face, node);
    // The first node of a passage is kept and handed back for the later ones: if label 4 occurs at
    // nodes 7 and 9, node 9 is united with 7.
    if (it.passage >= 0) nodes_.UniteFar(passages.emplace(it.passage, node).first->second, node);
    // Because of the sort, the entry kept for a vertex and a face is the one with the least doubt.
    if (const VyrVertex* const vertex = it.sides[it.operand].vertex)
      atVertices.emplace(std::pair(vertex, it.face), node);
  }
  UniteWithPlacesBefore();
  // Joins a crossing close to a vertex with the node of that vertex, if the edge stays on the face
  // in between. Nodes may have been united already, hence the detour through GetMain.
  for (std::size_t i = 0; i < crossings_.size() && !atVertices.empty(); ++i) {
    const Crossing& it = crossings_[i];
    VyrVertex* ends[2];
    it.edge->GetVertices(ends[0], ends[1]);
    for (const VyrVertex* const end : ends) {
      // An end may be null. No such key was entered, so the lookup fails before the vertex is
      // dereferenced.
      const auto known = atVertices.find({end, it.face});
      if (known == atVertices.end() || !StaysOnFace(it, *end)) continue;
      const int corner = nodes_.GetMain(known->second), node = nodes_.GetMain(nodes[i]);
      if (corner == node) break;
      const VyrEdge* const passing = nodes_[node].sides[1 - it.operand].edge;
      if (IsAtPole(it.operand, it.edge, *end)) {
        // From farther off no curve leads there: in the parameters of the surface it would turn round the pole.
        constexpr double kFarthest = 2;  // in resolutions
        if (nodes_[corner].point.DistanceTo(nodes_[node].point) > kFarthest * resolution_) continue;
        nodes_[corner].isCorner = true;
      } else if (nodes_[node].sides[0].vertex || nodes_[node].sides[1].vertex ||
                 (passing && VyrGetDistanceFrom(*passing, nodes_[corner].point) > resolution_)) {
        continue;  // another corner, or a crossing of edges beside the vertex
      }
      nodes_.UniteFar(corner, node);
      break;
    }
  }
}

// Of a surface beside the edge.
bool VyrEdgeCrossings::IsAtPole(int number, const VyrEdge* edge, const VyrVertex& vertex) const {
  return std::ranges::any_of(operands_.GetFacesBeside(number, edge), [&](const VyrFace* face) {
    const VyrSurface& surface = *face->GetSurface();
    if (!surface.IsClosedU() && !surface.IsClosedV()) return false;
    VyrSurParam at;
    VyrMathVector du, dv;
    surface.GetParam(vertex.GetMathPoint(), at);
    surface.EvalFirstDerivatives(at, du, dv);
    // The derivative times the period is about the length of one turn round the surface. On a
    // sphere of radius 10 that is about 63 at the equator and 0 at the pole, where it falls below
    // the resolution.
    return (surface.IsClosedU() && du.Norm() * surface.GetPeriod(1) < resolution_) ||
           (surface.IsClosedV() && dv.Norm() * surface.GetPeriod(2) < resolution_);
  });
}

bool VyrEdgeCrossings::StaysOnFace(const Crossing& crossing, const VyrVertex& end) const {
  // A strip beside the border of a sheet lies on the face as a whole, but of two faces at an edge each leaves it alone.
  constexpr double kFarthestOnBorder = 10;  // in resolutions
  // Fewer than two faces means a border or a wire. With a resolution of 0.001 such an edge may
  // bridge up to 0.01, while an edge between two faces gets the usual reach of the nodes.
  const bool isBorder = operands_.GetFacesBeside(crossing.operand, crossing.edge).Size() < 2;
  const double farthest = isBorder ? kFarthestOnBorder : VyrContactNodes::kReach;
  if (end.GetMathPoint().DistanceTo(crossing.point) > farthest * resolution_) return false;
  VyrCrvParam at;
  if (!end.GetParamOnEdge(crossing.edge, at)) return false;
  const VyrEdgeCurve* const curve = crossing.edge->GetCurve();
  const double from = at.GetParam(), to = crossing.sides[crossing.operand].onEdge.GetParam();
  return RunsAlong(*curve, from, to, *crossing.face->GetSurface(), resolution_);
}

// Notes the node for each face beside the edge, so two neighbours on one surface enter it twice,
// and an edge without faces enters nothing. The order of the key has to match the one in
// GetNodesOf.
void VyrEdgeCrossings::NoteOnSurfaces(int number, const VyrEdge* edge, const VyrFace* face, int node) {
  for (VyrFace* const neighbour : operands_.GetFacesBeside(number, edge)) {
    VyrSurface *const own = neighbour->GetSurface(), *const other = face->GetSurface();
    nodesOfSurfaces_[number == 0 ? Surfaces(own, other) : Surfaces(other, own)].push_back(node);
  }
}

// Just the parts that turn out to be in the face or on its border are noted as lying, in
// parameters of the edge's curve, which is what LiesOn compares with.
void VyrEdgeCrossings::FollowStretch(int number, VyrEdge* edge, VyrFace* face, const VyrCrvLimits& limits, double gap) {
  std::vector<VyrCrvLimits>& lying = lying_[{edge, face->GetSurface()}];
  for (const Tied& tied : TieToSurface(edge, face, limits, gap))
    std::ranges::copy(FollowTied(number, edge, face, tied), std::back_inserter(lying));
}

void VyrEdgeCrossings::FollowBetweenSheets(int number, VyrEdge* edge, VyrFace* face,
                                           const std::vector<std::pair<double, double>>& ways) {
  const VyrEdgeCurve* const curve = edge->GetCurve();
  const auto getPoint = [&](double at) { return curve->EvalPoint({at, curve}); };
  for (const auto& [from, to] : ways) {
    // A way counts as too short by the distance of its two end points, not by its length.
    if (getPoint(from).DistanceTo(getPoint(to)) < resolution_) continue;
    // The result is dropped on purpose: between the sheets the edge is merely within the gap of
    // the surface, and LiesOn must not take that for lying on it.
    for (const Tied& tied : TieToSurface(edge, face, {{from, curve}, {to, curve}}, curve->GetGap()))
      FollowTied(number, edge, face, tied);
  }
}

// Trims the stretch by the borders of the face and makes a piece with two nodes of each part that
// is not outside. Three parametrisations meet here: the trimmer works on the curve in the face's
// surface, pieces use the tied curve, and sides and the returned limits use the edge's curve.
std::vector<VyrCrvLimits> VyrEdgeCrossings::FollowTied(int number, VyrEdge* edge, VyrFace* face, const Tied& tied) {
  VyrEdgeCurve* const curve = tied.curve;
  VyrPCurve* const pcurve = tied.pcurve;
  // Faces of the edge that share the other one's surface coincide with it beside the edge.
  VyrPCurve* ownPCurve = nullptr;
  VyrFewList<VyrFace*, 2> coplanar;
  for (VyrFace* const neighbour : operands_.GetFacesBeside(number, edge)) {
    if (!ownPCurve) ownPCurve = edge->GetPCurve(neighbour);
    VyrSurface* const own = neighbour->GetSurface();
    if (own == face->GetSurface() || own->IsSameSurface(face->GetSurface())) coplanar.push_back(neighbour);
  }

  const VyrCrvParam start = curve->ConvertParam(tied.limits.GetLow(), pcurve),
                    end = curve->ConvertParam(tied.limits.GetHigh(), pcurve);
  std::vector<VyrFaceTrimmer::Stop> touches;
  const auto makeCrossing = [&](const VyrFaceTrimmer::Stop& stop) {
    const VyrCrvParam at(stop.at, pcurve);
    Crossing place{number, edge, face, pcurve->EvalPoint(at), {}, 0};
    place.sides[number] = operands_.MakeSide(edge, place.point, curve->ConvertParam(at, edge->GetCurve()));
    place.sides[1 - number] = operands_.MakeSide(face, stop.place, pcurve->EvalSurParam(at));
    return place;
  };
  const auto addNode = [&](const VyrFaceTrimmer::Stop& stop) {
    const Crossing place = makeCrossing(stop);
    const int node = nodes_.Add(place.point, place.sides[0], place.sides[1]);
    NoteOnSurfaces(number, edge, face, node);
    return node;
  };
  const VyrCrvLimits whole = edge->GetLimits();
  // Tells which ends of the stretch fall short of the ends of the edge. The trimmer loosens just
  // those and is given the whole curve in that case.
  const bool isPart[] = {tied.limits.GetLow().GetParam() > whole.GetLow().GetParam(),
                         tied.limits.GetHigh().GetParam() < whole.GetHigh().GetParam()};
  VyrFaceTrimmer trimmer(face);
  trimmer.LoosenEnds(isPart[0], isPart[1]);
  if (isPart[0] || isPart[1]) trimmer.SetWhole(curve);
  std::vector<VyrCrvLimits> inFace;
  for (const VyrFaceTrimmer::Piece& part : trimmer.Trim(pcurve, start.GetParam(), end.GetParam(), &touches)) {
    if (part.position == 1) {
      for (const VyrFaceTrimmer::Stop& stop : {part.start, part.end}) {
        if (stop.place.vertex || stop.place.edge) corners_.push_back(makeCrossing(stop));
      }
      continue;
    }
    const VyrCrvParam ends[] = {{part.start.at, pcurve}, {part.end.at, pcurve}};
    inFace.push_back(curve->ConvertLimits({ends[0], ends[1]}, edge->GetCurve()));
    Piece piece{curve, 0, 0, {addNode(part.start), addNode(part.end)}, {}, {}};
    piece.from = curve->ConvertParam({part.start.at, pcurve}, curve).GetParam();
    piece.to = curve->ConvertParam({part.end.at, pcurve}, curve).GetParam();
    // The curves may run against each other. Parameters and nodes are swapped together: from 5 to
    // 2 with nodes 8 and 9 becomes from 2 to 5 with nodes 9 and 8.
    if (piece.from > piece.to) {
      std::swap(piece.from, piece.to);
      std::swap(piece.nodes[0], piece.nodes[1]);
    }
    piece.supports[number] = edge;
    // A part along the border of the face is a contact of two edges, so the border edge supports
    // it instead of the face.
    piece.supports[1 - number] = part.along ? static_cast<VyrCell*>(part.along) : face;
    piece.pcurves[number] = ownPCurve;
    piece.pcurves[1 - number] = pcurve;
    // The index that the piece gets if it is appended. If the size is still the same afterwards,
    // nothing was added, and the loop below lays the faces on each other but notes no rim.
    const int found = static_cast<int>(pieces_.size());
    pieces_.Add(piece);
    for (VyrFace* const own : coplanar) {
      // Along a common border, faces in one surface overlap just if both are on the same side of
      // it; on opposite sides they merely touch.
      if (part.along && !VyrJointSides::AreOnOneSide(*edge, *own, *part.along, *face)) continue;
      VyrFace *const first = number == 0 ? own : face, *const second = number == 0 ? face : own;
      VyrLayFaceOn(first, second);
      if (found == static_cast<int>(pieces_.size())) continue;
      pieces_.NoteRim(*first, *second, found);
    }
  }
  // Places where the curve touches the border without a part of its own become nodes with no
  // piece.
  for (const VyrFaceTrimmer::Stop& touch : touches) addNode(touch);
  return inFace;
}

// ---- Vertices that several sheets share within a gap. What crosses the sheets ends there at as many places.

void VyrEdgeCrossings::MakeNodesOfJoinedVertices() {
  for (const int k : {0, 1}) {
    const double widest = operands_[k].gap;
    if (widest <= resolution_) continue;
    VyrListPtrVyrVertex vertices;
    for (const VyrEdge* const edge : operands_[k].edges) {
      for (VyrVertex* const end : {edge->GetStartVertex(), edge->GetEndVertex()}) {
        if (!end) continue;
        const VyrMathPoint point = end->GetMathPoint();
        // A coarse choice by the widest gap of the operand. The gap around the single vertex is
        // looked up later and may be smaller.
        const bool isNear = !operands_[1 - k].faceTree.Find({point, point}, nodes_.GetReachAcross(widest)).empty();
        if (isNear) vertices.Append(end);
      }
    }
    // Neighbouring edges share their vertices, and each of them would otherwise get its corners
    // several times.
    vertices.RemoveDuplicates();
    for (VyrVertex* const vertex : vertices) MakeNodesOfJoinedVertex(k, vertex);
  }
  // Where two joined vertices meet, each has told of it for some of the faces around.
  std::map<std::pair<const VyrVertex*, const VyrVertex*>, int> met;  // only looked up
  for (int i = 0; i < nodes_.Size(); ++i) {
    const VyrVertex *const own = nodes_[i].sides[0].vertex, *const other = nodes_[i].sides[1].vertex;
    if (nodes_[i].main >= 0 || !nodes_[i].isCorner || !own || !other) continue;
    // The first corner of a pair of vertices stays, and later ones are united with it. Whether it
    // is a real place has to be carried over by hand.
    const auto [known, isFirst] = met.emplace(std::pair(own, other), i);
    if (isFirst) continue;
    nodes_.Unite(known->second, i);
    nodes_[known->second].isPlace |= nodes_[i].isPlace;
  }
  for (int i = 0; i < nodes_.Size(); ++i) {
    if (nodes_[i].main < 0 && nodes_[i].isCorner) UniteWithCornersThatTouch(i);
  }
}

// Where an operand touches itself, an edge that ends at one corner may have come to the place by the other one.
void VyrEdgeCrossings::UniteWithCornersThatTouch(int node) {
  // Works on a copy, since uniting may change the passes of this very node during the loop.
  for (const VyrContactSide& pass : std::vector(nodes_[node].passes)) {
    if (!pass.edge || pass.vertex) continue;
    for (const VyrVertex* const end : {pass.edge->GetStartVertex(), pass.edge->GetEndVertex()}) {
      for (const int k : {0, 1}) {
        for (const int other : end ? nodes_.FindOn(k, end) : std::vector<int>()) {
          if (other == node || nodes_[other].main >= 0 || !nodes_.Covers(node, nodes_[other].point)) continue;
          nodes_.Unite(node, other);
          nodes_[node].isPlace |= nodes_[other].isPlace;
        }
      }
    }
  }
}

void VyrEdgeCrossings::MakeNodesOfJoinedVertex(int number, VyrVertex* vertex) {
  const VyrListPtrVyrEdge around = operands_.GetEdgesAround(number, *vertex);
  const double gap = operands_.GetGapAround(number, *vertex);
  if (gap <= resolution_) return;
  // The farthest curve ends a gap away. What passes nearer may miss the edges around, all else crosses them.
  const double near = gap + resolution_;
  VyrListPtrVyrFace own;
  for (const VyrEdge* const edge : around) own.Append(operands_.GetFacesBeside(number, edge));
  own.RemoveDuplicates();
  const VyrMathPoint point = vertex->GetMathPoint();
  const VyrContactOperands::Operand& other = operands_[1 - number];
  const bool isPole = std::ranges::any_of(around, [&](const VyrEdge* edge) { return IsAtPole(number, edge, *vertex); });
  // Round a pole the sheets are hardly wider than the gap a way off.
  const double reach = isPole ? nodes_.GetReachAcross(gap) : nodes_.GetRoomInGap(gap);
  VyrListPtrVyrFace known;
  std::vector<int> corners;
  for (const int i : other.faceTree.Find({point, point}, near)) {
    VyrFace* const face = other.faces[i + 1];
    VyrContactSide sides[2];
    sides[number].vertex = vertex;
    sides[1 - number] = operands_.MakeSide(face, point);
    const VyrMathPoint foot = face->GetSurface()->EvalPoint(sides[1 - number].onFace);
    // Skips faces that an earlier corner of this vertex has covered already, and faces whose box
    // is near while the surface is not.
    if (known.Locate(face) || foot.DistanceTo(point) > near) continue;
    if (VyrLocateInFace(face, sides[1 - number].onFace, near).position == 1) continue;
    VyrListPtrVyrFace passing{face};
    if (VyrEdge* const joint = sides[1 - number].edge) passing.Append(operands_.GetFacesBeside(1 - number, joint));
    passing.RemoveDuplicates();
    const int node = AddCorner(point, sides, number, around, passing, reach);
    for (const VyrFace* const one : own) {
      for (const VyrFace* const there : passing) {
        const Surfaces surfaces(one->GetSurface(), there->GetSurface());
        nodesOfSurfaces_[number == 0 ? surfaces : Surfaces(surfaces.second, surfaces.first)].push_back(node);
      }
    }
    // AddCorner may have added faces to passing, so this has to come after it; those faces then
    // get no corner of their own.
    known.Append(passing);
    // A corner that was united with an earlier one is not listed, so later faces are compared with
    // the remaining ones.
    if (!JoinToCorner(corners, number, node, reach)) corners.push_back(node);
  }
}

namespace {
// Faces that touch in their common edge may both be there still a long way beside it.
bool RunTogetherFrom(const VyrMathPoint& point, VyrCell& cell, VyrCell& other, double reach) {
  constexpr double kFarthest = 100;  // in distances between both
  // The casts to faces below rely on this check.
  if (cell.GetDimension() < 2 || other.GetDimension() < 2) return false;
  // With a reach of 0.02 the common edge may be up to 2 away. If it is 1 away, both surfaces are
  // tested at 0.5 and have to pass within 0.02 of that point.
  const std::optional<VyrContactSide> common = VyrFindCommonPlace({&cell, &other}, point, kFarthest * reach);
  if (!common || !common->edge) return false;
  const VyrMathPoint halfway = point + (VyrGetFootOn(*common->edge, point) - point) * 0.5;
  return std::ranges::all_of(std::array{&cell, &other}, [&](const VyrCell* one) {
    const VyrSurface& surface = *static_cast<const VyrFace*>(one)->GetSurface();
    VyrSurParam foot;
    return surface.GetParam(halfway, foot) && surface.EvalPoint(foot).DistanceTo(halfway) < reach;
  });
}
}  // namespace

// Unites the node with the first corner whose cell on the other operand has a place in common with
// its own within reach, or runs together with it. In the first case the corner also moves to that
// common place.
bool VyrEdgeCrossings::JoinToCorner(const std::vector<int>& corners, int number, int node, double reach) {
  VyrCell* const cell = nodes_[node].sides[1 - number].GetCell();
  for (const int corner : corners) {
    const int main = nodes_.GetMain(corner);
    VyrCell* const other = nodes_[main].sides[1 - number].GetCell();
    if (main == node || !cell || !other) continue;
    const std::optional<VyrContactSide> common = VyrFindCommonPlace({cell, other}, nodes_[node].point, reach);
    if (!common && !RunTogetherFrom(nodes_[node].point, *cell, *other, reach)) continue;
    nodes_[main].isPlace |= nodes_[node].isPlace;
    nodes_.Unite(main, node);
    if (common) nodes_.Join(main, 1 - number, *common);
    return true;
  }
  return false;
}

std::vector<int> VyrEdgeCrossings::FindNodesAround(int number, const VyrVertex& vertex, const VyrListPtrVyrEdge& around,
                                                   const VyrFace* face, double reach) const {
  const VyrMathPoint point = vertex.GetMathPoint();
  std::vector<int> nodes;
  const auto addNodesOn = [&](int operand, const VyrCell* cell) {
    std::ranges::copy(nodes_.FindOnNear(operand, cell, point, reach), std::back_inserter(nodes));
  };
  addNodesOn(number, &vertex);
  for (const VyrEdge* const edge : around) addNodesOn(number, edge);
  const auto border = VyrFaceBorder::Get(face);
  for (const int use : border->FindUsesNear({point, point}, reach)) addNodesOn(1 - number, border->GetUses()[use].edge);
  // Gives each main node once, in ascending order. This is the state at the time of the call;
  // uniting afterwards does not update the list.
  std::erase_if(nodes, [&](int i) { return nodes_[i].main >= 0; });
  std::ranges::sort(nodes);
  nodes.erase(std::ranges::unique(nodes).begin(), nodes.end());
  return nodes;
}

int VyrEdgeCrossings::AddCorner(const VyrMathPoint& point, const VyrContactSide (&sides)[2], int number,
                                const VyrListPtrVyrEdge& around, VyrListPtrVyrFace& passing, double reach) {
  const int corner = nodes_.AddApart(point, sides[0], sides[1]);
  nodes_[corner].reach = reach;
  nodes_[corner].isCorner = true;
  // A corner is made on suspicion and becomes a real place as soon as it takes in a node that was
  // found by itself.
  nodes_[corner].isPlace = false;
  const auto isAround = [&](const VyrContactNode& node) {
    const VyrContactSide &own = node.sides[number], &there = node.sides[1 - number];
    // A node at another vertex belongs to that one's corner, however near it is.
    if (own.vertex) return own.vertex == sides[number].vertex;
    // An edge of the other operand may pass beside the gap as closely as the gap is wide.
    if (there.edge && !own.edge && own.face) return sides[number].vertex->IsBounding(own.face);
    return own.edge && around.Locate(own.edge);
  };
  // Where an edge passes, the faces on both sides of it do.
  for (int k = 1; k <= passing.Size(); ++k) {
    const VyrFace* const face = passing[k];
    for (const int i : FindNodesAround(number, *sides[number].vertex, around, face, reach)) {
      const VyrContactSide& there = nodes_[i].sides[1 - number];
      if (i == corner || !there.IsOn(face) || !isAround(nodes_[i])) continue;
      // Has to come before uniting, which may change the side that is read here.
      if (there.edge) passing.Append(operands_.GetFacesBeside(1 - number, there.edge));
      passing.RemoveDuplicates();
      nodes_.Unite(corner, i);
      nodes_[corner].isPlace = true;
    }
  }
  return corner;
}
