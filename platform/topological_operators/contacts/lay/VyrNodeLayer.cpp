/*
 * Settles on which vertex, edge or face of each operand the nodes lie, once pieces run between
 * them, and adjusts the pieces to match. BeginAtJoinedVertices moves piece ends onto vertices
 * where edges meet with a gap. LayBetweenCells first picks sides from the supports of the pieces
 * that end at a node, then lays nodes on joints and vertices, drops pieces that merely cross a
 * gap, and at last cuts pieces where they leave a face. The steps pass their results on through
 * nodes_ and pieces_, so later ones rely on the sides set before.
 */
#include "VyrNodeLayer.h"

#include <algorithm>
#include <map>
#include <memory>
#include <optional>
#include <utility>

#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrFewList.h"
#include "VyrIntersectionPCrvPCrv.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrVertex.h"

void VyrNodeLayer::BeginAtJoinedVertices(std::size_t first) {
  // What parts the tip of a sheet beside such an end stays where it is.
  std::vector<bool> partsTip(nodes_.Size(), false);
  for (const Piece& piece : pieces_) {
    if (piece.isDropped || piece.GetLength() > nodes_.GetReachAcross(operands_.GetWidestGap())) continue;
    if (!operands_.LieAcrossFace(nodes_[piece.nodes[0]], nodes_[piece.nodes[1]])) continue;
    for (const int node : piece.nodes) partsTip[node] = true;
  }
  for (std::size_t i = first; i < pieces_.size(); ++i) {
    const Piece& piece = pieces_[i];
    if (piece.isDropped || piece.nodes[0] == piece.nodes[1]) continue;
    for (const int k : {0, 1}) {
      VyrVertex* corners[2];
      VyrListPtrVyrEdge around[2];
      for (const int end : {0, 1}) {
        const VyrContactSide& side = nodes_[piece.nodes[end]].sides[k];
        corners[end] =
            side.vertex ? side.vertex : FindJoinedVertexAt(k, piece.nodes[end], VyrGetGapOf(piece.supports[1 - k]));
        if (corners[end]) around[end] = operands_.GetEdgesAround(k, *corners[end]);
        if (!corners[end] && side.edge) around[end].Append(side.edge);
      }
      const auto runsAlong = [&](VyrEdge* edge) {
        return around[1].Locate(edge) && pieces_.RunsAlongEdge(piece, k, *edge);
      };
      // With the same vertex at both ends, moving them there would shrink the piece to a point, so
      // it is left alone. So is a piece with no edge that is found at both ends and runs along it.
      if ((corners[0] && corners[0] == corners[1]) || std::ranges::none_of(around[0], runsAlong)) continue;
      for (const int end : {0, 1}) {
        if (!corners[end] || nodes_[piece.nodes[end]].sides[k].vertex || partsTip[piece.nodes[end]]) continue;
        VyrContactSide side;
        side.vertex = corners[end];
        nodes_.Join(piece.nodes[end], k, side);
      }
    }
  }
}

VyrVertex* VyrNodeLayer::FindJoinedVertexAt(int number, int node, double gapThere) const {
  const VyrContactSide& side = nodes_[node].sides[number];
  const VyrMathPoint& point = nodes_[node].point;
  // Around a vertex curves may end farther apart than the sheets beside any edge.
  const double farthest = nodes_.GetReachAcross(std::max(operands_[number].gap, gapThere));
  VyrListPtrVyrVertex vertices;
  const auto addEnds = [&](const VyrEdge* edge) {
    for (VyrVertex* const end : {edge->GetStartVertex(), edge->GetEndVertex()}) {
      if (end && end->GetMathPoint().DistanceTo(point) < farthest) vertices.AppendIfAbsent(end);
    }
  };
  if (side.edge) {
    addEnds(side.edge);
  } else if (side.face) {
    const auto border = VyrFaceBorder::Get(side.face);
    for (const int use : border->FindUsesNear({point, point}, farthest)) {
      if (const VyrEdge* const edge = border->GetUses()[use].edge) addEnds(edge);
    }
  }
  VyrVertex* nearest = nullptr;
  // The radius so far has just gathered candidates; each vertex must now pass with its own gap.
  // With candidates at 0.3 and 0.1 that both fit, the first sets reach to 0.3 and the second takes
  // over at 0.1. One that fails leaves reach as it was, so it can't hide a farther one that fits.
  double reach = farthest;
  for (VyrVertex* const vertex : vertices) {
    const double distance = vertex->GetMathPoint().DistanceTo(point);
    if (distance >= reach) continue;
    const double gap = std::max(operands_.GetGapAround(number, *vertex), gapThere);
    if (gap <= resolution_ || distance >= nodes_.GetRoomInGap(gap)) continue;
    nearest = vertex;
    reach = distance;
  }
  return nearest;
}

void VyrNodeLayer::LayBetweenCells() {
  if (!operands_.HasGaps()) return;
  // The list holds pointers into pieces_, so pieces must not be added while it is in use. A piece
  // that starts and ends at one node stands in it twice.
  std::vector<std::vector<PieceEnd>> around(nodes_.Size());
  for (const Piece& piece : pieces_) {
    if (piece.isDropped) continue;
    for (const int end : {0, 1}) around[piece.nodes[end]].push_back({&piece, end});
  }
  for (int i = 0; i < nodes_.Size(); ++i) {
    if (around[i].empty()) continue;
    for (const int k : {0, 1}) {
      VyrContactSide& own = nodes_[i].sides[k];
      if (const std::optional<VyrContactSide> side = FindSideBetween(around[i], i, k)) own = *side;
      // Several nodes of a joint may have been taken for one place on it.
      if (own.edge && !own.vertex && (VyrGetGapOf(own.edge) > resolution_ || nodes_[i].reach > 0))
        own.onEdge = VyrFindFootOn(*own.edge, nodes_[i].point);
      LayOverNarrowFaces(around[i], i, k);
    }
  }
  // The order matters. Nodes must lie on a joint before they can be laid on its ends, and pieces
  // across a joint are recognised by the edge or vertex that both their nodes then share.
  // EndOnBorders comes last, because it looks at the joints chosen so far and adds new pieces.
  LayNodesOnJoints();
  LayNodesOnVertices();
  for (int i = 0; i < nodes_.Size(); ++i) nodes_.DropPassesAtCorner(i);
  DropPassesBesideNodes();
  DropPiecesAcrossJoints();
  for (Piece& piece : pieces_) {
    if (!piece.isDropped) pieces_.LayAlongEdges(piece);
  }
  EndOnBorders();
}

void VyrNodeLayer::DropPassesBesideNodes() {
  for (const Piece& piece : pieces_) {
    if (piece.isDropped || piece.nodes[0] == piece.nodes[1]) continue;
    for (const int end : {0, 1}) {
      VyrContactNode& own = nodes_[piece.nodes[end]];
      const VyrContactNode& other = nodes_[piece.nodes[1 - end]];
      // A pass is dropped when the node at the other end of the piece lies on the same edge with
      // the same foot, as that node already stands for the place. Passes without an edge stay.
      std::erase_if(own.passes, [&](const VyrContactSide& pass) {
        const auto isThere = [&](const VyrContactSide& side) { return pass.edge && side.edge == pass.edge; };
        if (std::ranges::none_of(other.sides, isThere)) return false;
        return VyrGetFootOn(*pass.edge, own.point).DistanceTo(VyrGetFootOn(*pass.edge, other.point)) < resolution_;
      });
    }
  }
}

void VyrNodeLayer::EndOnBorders() {
  // The count is taken beforehand, because GoOnAlongJoint appends pieces that are not to be cut in
  // their turn. Pieces are reached by index, since a reference might not outlive the append.
  const std::size_t count = pieces_.size();
  for (std::size_t i = 0; i < count; ++i) {
    if (pieces_[i].isDropped || pieces_[i].nodes[0] == pieces_[i].nodes[1]) continue;
    for (const int k : {0, 1}) {
      const double ends[] = {FindEndOnBorder(pieces_[i], 0, k), FindEndOnBorder(pieces_[i], 1, k)};
      if (ends[0] >= ends[1]) continue;
      // GoOnAlongJoint copies the piece, so it has to run while the old limits are in place. For a
      // piece from 0 to 10 with ends found at 2 and 10, the rest from 0 to 2 goes to the joint and
      // the piece keeps 2 to 10.
      if (ends[0] != pieces_[i].from) GoOnAlongJoint(i, 0, k, ends[0]);
      if (ends[1] != pieces_[i].to) GoOnAlongJoint(i, 1, k, ends[1]);
      pieces_[i].from = ends[0];
      pieces_[i].to = ends[1];
    }
  }
}

void VyrNodeLayer::GoOnAlongJoint(std::size_t number, int end, int k, double from) {
  Piece rest = pieces_[number];
  (end == 0 ? rest.to : rest.from) = from;
  const VyrContactNode& node = nodes_[rest.nodes[end]];
  VyrEdge* const joint = node.sides[k].edge;
  if (!joint || rest.from >= rest.to) return;
  if (rest.GetLength() < std::max(node.reach, nodes_.GetReachAcross(VyrGetGapOf(joint)))) return;
  const VyrMathPoint place = rest.curve->EvalPoint({from, rest.curve});
  VyrContactSide sides[2];
  sides[k] = operands_.MakeSide(joint, place);
  sides[1 - k] = operands_.MakeSide(rest.supports[1 - k], place);
  // One new node links the rest and the piece. With end 0 the rest runs from the old node to the
  // new one and the piece goes on from there; with end 1 the piece stops at the new node and the
  // rest follows.
  pieces_[number].nodes[end] = rest.nodes[1 - end] = nodes_.AddApart(place, sides[0], sides[1]);
  rest.others[k].push_back(rest.GetWay(k));
  rest.supports[k] = joint;
  pieces_.AppendPart(rest, static_cast<int>(number));
}

double VyrNodeLayer::FindEndOnBorder(const Piece& piece, int end, int k) const {
  constexpr double kFlat = 0.25;  // sine
  const VyrContactNode& node = nodes_[piece.nodes[end]];
  VyrEdge* const joint = node.sides[k].edge;
  const VyrCrvParam last(end == 0 ? piece.from : piece.to, piece.curve);
  // Without a cut the end's own parameter is returned unchanged, and the caller compares it for
  // equality to see that nothing has to be split off.
  if (node.reach <= 0 || piece.supports[k]->GetDimension() != 2 || !joint || !joint->IsBounding(piece.supports[k]))
    return last.GetParam();
  VyrMathVector way = piece.curve->EvalFirstDerivative(last), along;
  way.Normalize();
  if (!joint->GetTangent(VyrFindFootOn(*joint, piece.curve->EvalPoint(last)), along)) return last.GetParam();
  along.Normalize();
  // The cross product of two unit vectors has the sine of their angle as its length, so 0.25
  // allows about 14 degrees, whether the piece runs with the joint or against it. Steeper pieces
  // keep their end.
  if ((way ^ along).Norm() > kFlat) return last.GetParam();
  const VyrWayInFace own = piece.GetWay(k);
  VyrPCurve* const border = joint->GetPCurve(own.face);
  const std::unique_ptr<VyrIntersectionPCrvPCrv> meeting(
      VyrCreateIntersection(factory_, configuration_, own.pcurve, own.limits, border,
                            joint->GetCurve()->ConvertLimits(joint->GetLimits(), border)));
  meeting->Run();
  meeting->BeginningPoint();
  while (meeting->NextPoint()) {
    // Not where it comes back to the joint.
    const double crossing = piece.curve->ConvertParam(meeting->GetCurveParam(1), piece.curve).GetParam();
    // Each end takes just a crossing in its own half. With limits 0 and 10, a crossing at 3 serves
    // end 0 and one at 8 serves end 1.
    if ((crossing < 0.5 * (piece.from + piece.to)) == (end == 0)) return crossing;
  }
  return last.GetParam();
}

std::optional<VyrContactSide> VyrNodeLayer::FindSideBetween(const std::vector<PieceEnd>& ends, int node,
                                                            int number) const {
  VyrCell* const known = nodes_[node].sides[number].GetCell();
  if (!known) return std::nullopt;
  VyrListPtrVyrCell cells;
  for (const PieceEnd& end : ends) cells.AppendIfAbsent(end.piece->supports[number]);
  if (cells.Size() == 1 && cells[1]->GetDimension() == 2) {
    // Another face that lies on it may end there.
    const auto endsAnother = [&](const PieceEnd& end) {
      return std::ranges::any_of(end.piece->others[number],
                                 [&](const VyrWayInFace& way) { return known->IsBounding(way.face); });
    };
    // The pieces share one face as support, so the node belongs inside it, unless it is placed in
    // that face already, a single piece ends there, or the known cell bounds another face that a
    // piece also runs in.
    const bool liesWell = known == cells[1] || ends.size() < 2 || std::ranges::any_of(ends, endsAnother);
    return liesWell ? std::nullopt : FindSideInside(ends, number);
  }
  VyrListPtrVyrCell supports;  // of an operand that stands on itself there
  known->GetLyingOnCells(nullptr, supports);
  const std::vector<VyrContactSide>& passes = nodes_[node].passes;
  // A support is accounted for if the node's cell is it or bounds it, if that cell lies on it, or
  // if a pass reaches it. When this holds for each support, the node already joins them and keeps
  // its side.
  const auto liesIn = [&](VyrCell* one) {
    const auto isOn = [one](const VyrCell* cell) { return cell == one || (cell && cell->IsBounding(one)); };
    return isOn(known) || supports.Locate(one) ||
           std::ranges::any_of(passes, isOn, [](const VyrContactSide& pass) { return pass.GetCell(); });
  };
  if (std::ranges::all_of(cells, liesIn)) return std::nullopt;
  // Where sheets lie on each other one may take over from the next one inside both.
  const auto liesInAll = [&](const PieceEnd& end) {
    return std::ranges::all_of(cells, [&](const VyrCell* one) {
      return one->GetDimension() == 2 && (end.piece->supports[number] == one ||
                                          std::ranges::count(end.piece->others[number], one, &VyrWayInFace::face) > 0);
    });
  };
  if (known->GetDimension() == 2 && std::ranges::any_of(ends, liesInAll)) return std::nullopt;
  double reach = nodes_.GetReach(node);
  for (const VyrCell* const cell : cells) {
    const double gap =
        cell->GetDimension() == 1 ? VyrGetGapOf(cell) : VyrGetWidestGapAround(static_cast<const VyrFace*>(cell));
    if (gap > resolution_) reach = std::max(reach, nodes_.GetReachAcross(gap));
  }
  return VyrFindCommonPlace(cells, nodes_[node].point, reach);
}

VyrListPtrVyrEdge VyrNodeLayer::FindBordersNear(const VyrFace* face, int node) const {
  const VyrMathPoint& point = nodes_[node].point;
  const double reach = nodes_.GetReach(node);
  const auto border = VyrFaceBorder::Get(face);
  VyrListPtrVyrEdge near;
  for (const int use : border->FindUsesNear({point, point}, reach)) {
    VyrEdge* const edge = border->GetUses()[use].edge;
    if (edge && VyrGetDistanceFrom(*edge, point) < reach) near.AppendIfAbsent(edge);
  }
  return near;
}

void VyrNodeLayer::LayOverNarrowFaces(const std::vector<PieceEnd>& ends, int node, int k) {
  const VyrCell* const from = ends.front().piece->supports[k];
  const VyrCell* const to = ends.back().piece->supports[k];
  if (ends.size() != 2 || from == to || from->GetDimension() < 2 || to->GetDimension() < 2) return;
  if (nodes_[node].sides[k].vertex) return;
  const VyrListPtrVyrEdge first = FindBordersNear(static_cast<const VyrFace*>(from), node),
                          last = FindBordersNear(static_cast<const VyrFace*>(to), node);
  // A border near the node that both faces share is crossed directly, with nothing between them.
  if (std::ranges::any_of(first, [&](const VyrEdge* edge) { return last.Locate(edge) != 0; })) return;
  // A narrow face may lie between the two. If A borders on a strip S, and S on B, the node is
  // joined both to the edge between A and S and to the one between S and B. The first such pair is
  // enough.
  for (VyrEdge* const edge : first) {
    const VyrListPtrVyrFace between = operands_.GetFacesBeside(k, edge);
    const auto next = std::ranges::find_if(last, [&](const VyrEdge* other) {
      return std::ranges::any_of(between, [&](const VyrFace* face) { return other->IsBounding(face); });
    });
    if (next == last.end()) continue;
    for (VyrEdge* const side : {edge, *next}) nodes_.Join(node, k, operands_.MakeSide(side, nodes_[node].point));
    return;
  }
}

std::optional<VyrContactSide> VyrNodeLayer::FindSideInside(const std::vector<PieceEnd>& ends, int number) const {
  std::optional<VyrContactSide> first;
  for (const PieceEnd& end : ends) {
    const Piece& piece = *end.piece;
    const VyrCrvParam at(end.number == 0 ? piece.from : piece.to, piece.curve);
    const VyrPCurve* const pcurve = piece.pcurves[number];
    const VyrSurParam there = pcurve->EvalSurParam(piece.curve->ConvertParam(at, pcurve));
    auto* const face = static_cast<VyrFace*>(piece.supports[number]);
    const VyrFacePlace place = VyrLocateBesideGaps(face, there);
    // One end at another position than -1 spoils the result, since the node can then not be placed
    // inside the face. Otherwise the first end gives the side, as they all meet in one node.
    if (place.position != -1) return std::nullopt;
    if (!first) first = operands_.MakeSide(face, place, there);
  }
  return first;
}

void VyrNodeLayer::DropPiecesAcrossJoints() {
  for (Piece& piece : pieces_) {
    const int start = nodes_.GetMain(piece.nodes[0]), end = nodes_.GetMain(piece.nodes[1]);
    const auto isAcross = [&](int k) {
      const VyrContactSide &own = nodes_[start].sides[k], &other = nodes_[end].sides[k];
      if (own.vertex && own.vertex == other.vertex)
        return piece.GetLength() < nodes_.GetRoomInGap(operands_.GetGapAround(k, *own.vertex));
      // On an edge, unlike at a vertex, the length alone doesn't decide. A short piece that runs
      // along the joint has its feet apart and must stay, while one straight across the gap has
      // both feet in one place.
      if (!own.edge || own.edge != other.edge || own.vertex || other.vertex || VyrGetGapOf(own.edge) <= resolution_)
        return false;
      const VyrMathPoint feet[] = {VyrGetFootOn(*own.edge, piece.GetEnd(piece.nodes[0])),
                                   VyrGetFootOn(*own.edge, piece.GetEnd(piece.nodes[1]))};
      return feet[0].DistanceTo(feet[1]) < resolution_ &&
             piece.GetLength() < nodes_.GetRoomInGap(VyrGetGapOf(own.edge));
    };
    if (piece.isDropped || start == end || !(isAcross(0) || isAcross(1))) continue;
    piece.isDropped = true;
    nodes_.UniteFar(start, end);
  }
  pieces_.UseMainNodes();
}

VyrVertex* VyrNodeLayer::FindEndBeside(const VyrEdge& edge, const VyrMathPoint& point) const {
  const VyrMathPoint foot = VyrGetFootOn(edge, point);
  for (VyrVertex* const end : {edge.GetStartVertex(), edge.GetEndVertex()}) {
    VyrCrvParam at;
    // The foot is compared with the end of the edge's curve and not with the vertex, which may lie
    // off the curve where there is a gap.
    if (end && end->GetParamOnEdge(&edge, at) && edge.GetCurve()->EvalPoint(at).DistanceTo(foot) < 2 * resolution_)
      return end;
  }
  return nullptr;
}

void VyrNodeLayer::LayNodesOnVertices() {
  for (int i = 0; i < nodes_.Size(); ++i) {
    if (nodes_[i].main >= 0 || nodes_[i].reach <= 0) continue;
    for (const int k : {0, 1}) {
      VyrContactSide& side = nodes_[i].sides[k];
      if (!side.edge || side.vertex) continue;
      VyrVertex* const end = FindEndBeside(*side.edge, nodes_[i].point);
      const auto isThere = [&](int node) { return nodes_[node].main < 0 && node != i; };
      // A vertex that already has another main node is left to it, or two nodes would claim the
      // same corner.
      if (end && std::ranges::none_of(nodes_.FindOn(k, end), isThere)) side.vertex = end;
    }
  }
}

void VyrNodeLayer::LayNodesOnJoints() {
  const std::vector<VyrFewList<int>> around = pieces_.FindAtNodes();
  for (const int k : {0, 1}) {
    std::vector<VyrEdge*> joints;
    // Dropped pieces get a null entry, so that joints keeps the same numbering as pieces_.
    for (const Piece& piece : pieces_) joints.push_back(piece.isDropped ? nullptr : pieces_.FindJointAlong(piece, k));
    const auto isLong = [&](int i) {
      return pieces_[i].GetLength() > nodes_.GetReachAcross(joints[i] ? VyrGetGapOf(joints[i]) : operands_[k].gap);
    };
    // What only reaches a little over a joint has a place of its own.
    const auto leadsOn = [&](int i) {
      const auto getFoot = [&](int end) { return VyrGetFootOn(*joints[i], nodes_[pieces_[i].nodes[end]].point); };
      return isLong(i) || (joints[i] && getFoot(0).DistanceTo(getFoot(1)) > VyrContactNodes::kReach * resolution_);
    };
    std::map<int, VyrContactSide> laid;
    for (int node = 0; node < nodes_.Size(); ++node) {
      const VyrContactSide& side = nodes_[node].sides[k];
      const auto isLongThere = [&](int i) { return joints[i] && isLong(i); };
      // A node with neither edge nor vertex is a candidate if at least one long piece follows a
      // joint from it and no piece there is a mere short step. Candidates wait in laid until it is
      // known which of their neighbours are candidates, too.
      if (side.edge || side.vertex || std::ranges::none_of(around[node], isLongThere)) continue;
      if (!std::ranges::all_of(around[node], leadsOn)) continue;
      VyrListPtrVyrCell along;
      double gap = 0;
      for (const int i : around[node]) {
        if (!joints[i]) continue;
        along.AppendIfAbsent(joints[i]);
        gap = std::max(gap, VyrGetGapOf(joints[i]));
      }
      std::optional<VyrContactSide> common = VyrFindCommonPlace(along, nodes_[node].point, nodes_.GetRoomInGap(gap));
      if (common && common->edge) common->vertex = FindEndBeside(*common->edge, nodes_[node].point);
      if (common) laid.emplace(node, *common);
    }
    // The way on from there lies on it, too.
    for (const auto& [node, side] : laid) {
      // A node is moved if some piece leads to another that is laid as well or already lies on the
      // joint. Otherwise its pieces would touch the joint at this end and leave it at the next.
      const auto staysThere = [&](int i) {
        const int next = pieces_[i].nodes[pieces_[i].nodes[0] == node];
        return laid.contains(next) || operands_.GetEdgesAt(k, nodes_[next]).Locate(joints[i]) != 0;
      };
      if (std::ranges::any_of(around[node], staysThere)) nodes_[node].sides[k] = side;
    }
  }
}
