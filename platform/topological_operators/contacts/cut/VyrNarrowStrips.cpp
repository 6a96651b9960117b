/*
 * Lays contact pieces that run on a face close beside a joint onto the edges of that joint. For
 * each operand it finds the edges along every piece, links such pieces through their common nodes
 * to strips, and treats only strips that already touch one of these edges at a node. End nodes are
 * joined to the edges at once, while cuts at corners between edges are gathered by piece number
 * for both operands and made in one go, since cutting may change the numbers.
 */
#include "VyrNarrowStrips.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "VyrCurveFoot.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrLyingLinks.h"
#include "VyrPCurve.h"
#include "VyrSurface.h"
#include "VyrUnitedSets.h"
#include "VyrVertex.h"

bool VyrNarrowStrips::Close() {
  VyrContactPieces::Cuts cuts;
  bool hasLaid = false;
  // The |= does not stop at the first success, so both operands are always treated.
  for (const int k : {0, 1}) hasLaid |= CloseOn(k, cuts);
  if (hasLaid) pieces_.Cut(cuts);
  return hasLaid;
}

bool VyrNarrowStrips::CloseOn(int operand, VyrContactPieces::Cuts& cuts) {
  if (operands_[operand].gap <= VyrContactOperands::kTightGap * resolution_) return false;
  std::vector<Edges> borders;
  VyrUnitedSets strips(nodes_.Size());
  for (const Piece& piece : pieces_) {
    // Dropped pieces get an empty entry, too, so that borders and pieces share their numbers.
    borders.push_back(FindBordersAlong(piece, operand));
    // Pieces from node 3 to 4 and from 4 to 7 make one strip of 3, 4 and 7.
    if (!borders.back().empty()) strips.Unite(piece.nodes[0], piece.nodes[1]);
  }
  const std::vector<bool> touches = FindTouching(strips, operand, borders);
  const std::vector<VyrFewList<int>> around = pieces_.FindAtNodes();
  bool hasLaid = false;
  for (int i = 0; i < static_cast<int>(borders.size()); ++i) {
    const Piece& piece = pieces_[i];
    if (borders[i].empty() || !touches[strips.Find(piece.nodes[0])]) continue;
    // A node may go to the edge only if no piece there stays behind on the same face: each has
    // another support or runs along a border itself.
    const auto staysThere = [&](int other) {
      return pieces_[other].supports[operand] != piece.supports[operand] || !borders[other].empty();
    };
    if (borders[i].size() > 1) CutAtCorners(i, operand, borders[i], cuts);
    for (const int end : {0, 1}) {
      const int node = piece.nodes[end];
      // The borders are in the order of the piece, so the first belongs to its start and the last
      // to its end.
      VyrEdge* const edge = end == 0 ? borders[i].front() : borders[i].back();
      if (operands_.GetEdgesAt(operand, nodes_[node]).Locate(edge) || !std::ranges::all_of(around[node], staysThere))
        continue;
      const VyrMathPoint& point = nodes_[node].point;
      nodes_.Join(node, operand, operands_.MakeSide(edge, point));
      hasLaid = true;
    }
  }
  return hasLaid || !cuts.empty();
}

bool VyrNarrowStrips::IsJoint(int operand, const VyrEdge& edge) const {
  constexpr double kSmooth = 0.1;  // sine
  const double gap = VyrGetGapOf(&edge);
  // A gap above the resolution makes a joint, a tight one does not. Only between both does the
  // angle of the faces decide.
  if (gap > resolution_ || gap <= VyrContactOperands::kTightGap * resolution_) return gap > resolution_;
  VyrCrvParam middle;
  middle.SetParam(0.5, edge.GetLimits());
  const VyrMathPoint point = edge.GetCurve()->EvalPoint(middle);
  const VyrListPtrVyrFace faces = operands_.GetFacesBeside(operand, &edge);
  std::vector<VyrMathVector> normals;
  for (const VyrFace* const face : faces) {
    VyrSurParam at;
    VyrMathVector normal;
    if (face->GetSurface()->GetParam(point, at) && face->EvalNormal(at, normal)) normals.push_back(normal);
  }
  // Faces that meet at 3 degrees (sine 0.05) make a joint, at 30 degrees (0.5) they do not. An
  // edge without exactly two normals counts as one, also where a normal could not be found.
  return normals.size() != 2 || (normals[0] ^ normals[1]).Norm() < kSmooth;
}

// Gives the joint edges along the piece from its start to its end, or none if any part tested has
// no joint within reach.
VyrNarrowStrips::Edges VyrNarrowStrips::FindBordersAlong(const Piece& piece, int operand) const {
  if (piece.isDropped || piece.supports[operand]->GetDimension() != 2) return {};
  // What leads across a strip runs along neither edge, unless it is no longer than the resolution.
  if (operands_.LieAcrossFace(operand, nodes_[piece.nodes[0]], nodes_[piece.nodes[1]], 1)) return {};
  const auto border = VyrFaceBorder::Get(static_cast<VyrFace*>(piece.supports[operand]));
  const double room = kVyrAlongEdge * resolution_;
  // On this face: the joint's other sheet may end farther off.
  const auto getDistance = [](const VyrBorderUse& use, const VyrMathPoint& point) {
    const auto [low, high] = std::minmax({use.start.GetParam(), use.end.GetParam()});
    const double foot = VyrFindNearest(*use.pcurve, point, low, high);
    return use.pcurve->EvalPoint({foot, use.pcurve}).DistanceTo(point);
  };
  const auto findNearest = [&](double ratio) {
    const VyrMathPoint point = piece.curve->EvalPoint({std::lerp(piece.from, piece.to, ratio), piece.curve});
    VyrBorderUse nearest;
    // Starting with the room makes it the limit as well: without a closer use the edge stays null.
    double least = room;
    for (const int number : border->FindUsesNear({point, point}, room)) {
      const VyrBorderUse use = border->GetUses()[number];
      if (!use.edge || !IsJoint(operand, *use.edge)) continue;
      const double distance = getDistance(use, point);
      if (distance >= least) continue;
      nearest = use;
      least = distance;
    }
    return nearest;
  };
  // The middle alone rules out most pieces that lead away, before the other places are searched.
  if (!findNearest(0.5).edge) return {};
  std::vector<VyrBorderUse> uses;
  for (const double ratio : {0.1, 0.25, 0.5, 0.75, 0.9}) {
    uses.push_back(findNearest(ratio));
    if (!uses.back().edge) return {};
  }
  // Its ends may lie on edges that it crosses there, or beside the next joint.
  const auto addEnd = [&](double ratio, std::vector<VyrBorderUse>::iterator last,
                          std::vector<VyrBorderUse>::iterator at) {
    const VyrMathPoint end = piece.curve->EvalPoint({std::lerp(piece.from, piece.to, ratio), piece.curve});
    // An end still beside the edge of its neighbouring place adds nothing. Otherwise another joint
    // must be near, or the piece does not count.
    if (getDistance(*last, end) < room) return true;
    const VyrBorderUse next = findNearest(ratio);
    if (next.edge) uses.insert(at, next);
    return next.edge != nullptr;
  };
  // The second call takes its iterators only after the first has inserted, which may have moved
  // the elements.
  if (!addEnd(0, uses.begin(), uses.begin()) || !addEnd(1, uses.end() - 1, uses.end())) return {};
  Edges borders;
  for (const VyrBorderUse& use : uses) {
    // Only repeats in a row are left out: A, A, B, B gives A, B.
    if (borders.empty() || borders.back() != use.edge) borders.push_back(use.edge);
  }
  return borders;
}

// The answer is indexed by the node that stands for the strip, so ask it through strips.Find. All
// pieces must be united before; one touching end is enough for the whole strip.
std::vector<bool> VyrNarrowStrips::FindTouching(const VyrUnitedSets& strips, int operand,
                                                const std::vector<Edges>& borders) const {
  std::vector<bool> touches(strips.Size(), false);
  for (std::size_t i = 0; i < borders.size(); ++i) {
    for (const int end : {0, 1}) {
      if (borders[i].empty()) continue;
      const int node = pieces_[i].nodes[end];
      VyrEdge* const edge = end == 0 ? borders[i].front() : borders[i].back();
      if (operands_.GetEdgesAt(operand, nodes_[node]).Locate(edge)) touches[strips.Find(node)] = true;
    }
  }
  return touches;
}

void VyrNarrowStrips::CutAtCorners(int number, int operand, const Edges& borders, VyrContactPieces::Cuts& cuts) {
  const Piece& piece = pieces_[number];
  for (std::size_t i = 1; i < borders.size(); ++i) {
    VyrListPtrVyrCell corners;
    // Where the piece passes from one edge to the next, their common vertices are the corners.
    borders[i - 1]->GetCommonCells(borders[i], corners, 0);
    for (VyrCell* const cell : corners) {
      auto* const corner = static_cast<VyrVertex*>(cell);
      const std::optional<double> at = piece.FindBeside(corner->GetMathPoint());
      if (!at) continue;
      const VyrMathPoint point = piece.curve->EvalPoint({*at, piece.curve});
      // The node lies on the piece, but on this operand it stands for the corner itself; the other
      // side comes from the other support.
      VyrContactSide sides[2];
      sides[operand].vertex = corner;
      sides[1 - operand] = operands_.MakeSide(piece.supports[1 - operand], point);
      const int node = nodes_.Add(point, sides[0], sides[1]);
      // Add may give a node in which the piece already ends, and there is nothing to cut there.
      if (std::ranges::find(piece.nodes, node) == std::end(piece.nodes)) cuts[number].emplace_back(*at, node);
    }
  }
}
