// Where nothing of the shell lies beneath the wire, its image runs along edges of the faces beside it.
#include <algorithm>
#include <array>

#include "VyrCurveConfusion.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrGeoViews.h"
#include "VyrHashTable.h"
#include "VyrPCurve.h"
#include "VyrVertex.h"
#include "VyrWireImages.h"

void VyrWireImages::FollowEdges() {
  std::vector<Piece> found;
  auto piece = pieces_.begin();  // in the order of the steps
  int node = -1;
  for (int i = 0; i < static_cast<int>(steps_.size()); ++i) {
    double reached = steps_[i].start;
    for (; piece != pieces_.end() && piece->step == i; ++piece) {
      if (piece->nodes[0] != node) FollowEdges(i, reached, piece->from, found);
      reached = piece->to;
      node = piece->nodes[1];
    }
    if (piece == pieces_.end() || piece->nodes[0] != node) FollowEdges(i, reached, steps_[i].end, found);
  }
  if (found.empty()) return;
  pieces_.insert(pieces_.end(), found.begin(), found.end());
  std::stable_sort(pieces_.begin(), pieces_.end(), [&](const Piece& a, const Piece& b) { return IsInOrder(a, b); });
}

void VyrWireImages::FollowEdges(int number, double from, double to, std::vector<Piece>& found) {
  const bool rises = steps_[number].start < steps_[number].end;
  const auto isNear = [&](double a, double b) {
    return GetSourcePoint(number, a).DistanceTo(GetSourcePoint(number, b)) < 2 * resolution_;
  };
  if ((to > from) != rises || (isNear(from, to) && isNear(from, 0.5 * (from + to)))) return;

  // Each stretch goes on where the last one has ended, round the corners of the faces.
  const double low = std::min(from, to), high = std::max(from, to);
  std::vector<Piece> chain;
  double reached = low;
  for (const Beside& beside : FindEdgesBeside(number, low, high)) {
    const double start = std::max(reached, beside.pairs.front().first), end = beside.pairs.back().first;
    if (end <= reached || isNear(reached, end)) continue;
    VyrEdgeCurve* const curve = beside.edge->GetCurve();
    const Piece piece{number,
                      start,
                      end,
                      beside.face,
                      beside.edge,
                      curve->GetPCurve(beside.face->GetSurface()),
                      curve,
                      ConvertForth(beside.pairs, start),
                      ConvertForth(beside.pairs, end),
                      {},
                      beside.distance};
    const bool goesOn =
        chain.empty() ? isNear(start, low) : GetPoint(chain.back(), 1).DistanceTo(GetPoint(piece, 0)) < 2 * resolution_;
    if (!goesOn || !piece.pcurve) continue;
    chain.push_back(piece);
    reached = end;
  }
  if (chain.empty() || !isNear(reached, high)) return;
  for (Piece& piece : chain) {
    if (!rises) {
      std::swap(piece.from, piece.to);
      std::swap(piece.start, piece.end);
    }
    EndOnEdge(piece);
    found.push_back(piece);
  }
}

// In the order of their starts.
std::vector<VyrWireImages::Beside> VyrWireImages::FindEdgesBeside(int step, double low, double high) const {
  VyrEdgeCurve* const source = steps_[step].edge->GetCurve();
  const VyrCrvLimits part({low, source}, {high, source});
  VyrMathBox box;
  source->GetBoundingBox(box, &part);
  std::vector<Beside> found;
  VyrCellHashTable known;
  for (const int face : tree_->GetTree().Find(box, *layDown_)) {
    const auto border = VyrFaceBorder::Get(faces_[face + 1]);
    for (const int use : border->FindUsesNear(box, *layDown_)) {
      VyrEdge* const edge = border->GetUses()[use].edge;
      VyrMathBox around;
      if (!edge || !known.Insert(edge) || !edge->GetBoundingBox(around)) continue;
      if (around.SquareDistanceTo(box) > *layDown_ * *layDown_) continue;
      const VyrCrvLimits limits = edge->GetLimits();
      for (const VyrCurveConfusion& common : VyrFindConfusions(
               VyrMakeView(source, &part), VyrMakeView(edge->GetCurve(), &limits), *layDown_, resolution_)) {
        if (common.stretch.pairs.size() < 2) continue;
        Beside& beside = found.emplace_back(Beside{edge, faces_[face + 1], {}, common.stretch.distance});
        for (const VyrGeoPlace& pair : common.stretch.pairs) beside.pairs.emplace_back(pair.a[0], pair.b[0]);
      }
    }
  }
  std::stable_sort(found.begin(), found.end(),
                   [](const Beside& a, const Beside& b) { return a.pairs.front().first < b.pairs.front().first; });
  return found;
}

void VyrWireImages::EndOnEdge(Piece& piece) {
  VyrVertex* ends[2];
  piece.along->GetVertices(ends[0], ends[1]);
  // Where the wire itself ends it stays apart from all else in the gap, and comes last.
  const int last = static_cast<int>(steps_.size()) - 1;
  const bool isOwn[] = {!isClosed_ && piece.step == 0 && piece.from == steps_.front().start,
                        !isClosed_ && piece.step == last && piece.to == steps_.back().end};
  for (const int end : {isOwn[0] ? 1 : 0, isOwn[0] ? 0 : 1}) {
    VyrFacePlace place;
    place.position = 0;
    place.edge = piece.along;
    place.onEdge = {end == 0 ? piece.start : piece.end, piece.curve};
    for (VyrVertex* const vertex : ends) {
      if (vertex && vertex->GetMathPoint().DistanceTo(GetPoint(piece, end)) < resolution_) place.vertex = vertex;
    }
    const VyrSurParam at = piece.pcurve->EvalSurParam(piece.curve->ConvertParam(place.onEdge, piece.pcurve));
    piece.nodes[end] = AddNode(piece.step, end == 0 ? piece.from : piece.to, piece.face, place, at, isOwn[end]);
  }
}

bool VyrWireImages::LayAlong(Piece& piece, VyrEdge& edge) const {
  double places[2];
  for (const int end : {0, 1}) {
    VyrCrvParam at = VyrFindFootOn(edge, GetPoint(piece, end));
    if (const VyrVertex* const corner = nodes_[piece.nodes[end]].sides[1].vertex) corner->GetParamOnEdge(&edge, at);
    places[end] = at.GetParam();
  }
  if (places[0] == places[1]) return false;
  piece.along = &edge;
  piece.curve = edge.GetCurve();
  piece.face = *std::ranges::find_if(faces_, [&](const VyrFace* face) { return edge.IsBounding(face); });
  piece.pcurve = piece.curve->GetPCurve(piece.face->GetSurface());
  piece.others.clear();
  piece.start = places[0], piece.end = places[1];
  return true;
}

bool VyrWireImages::LayBetweenCorners(Piece& piece) const {
  const VyrVertex *const from = nodes_[piece.nodes[0]].sides[1].vertex, *const to =
                                                                            nodes_[piece.nodes[1]].sides[1].vertex;
  if (!from || !to || from == to) return false;
  VyrListPtrVyrCell around;
  from->GetBoundedCells(nullptr, around);
  return std::ranges::any_of(around, [&](VyrCell* cell) {
    if (cell->GetDimension() != 1 || !to->IsBounding(cell) || !cell->IsBounding(piece.face)) return false;
    auto* const edge = static_cast<VyrEdge*>(cell);
    const auto isBeside = [&](double ratio) { return VyrGetDistanceFrom(*edge, GetPoint(piece, ratio)) < resolution_; };
    return std::ranges::all_of(std::array{0.0, 0.25, 0.5, 0.75, 1.0}, isBeside) && LayAlong(piece, *edge);
  });
}

void VyrWireImages::LayAlongJoints() {
  for (Piece& piece : pieces_) {
    if (piece.along || LayBetweenCorners(piece)) continue;
    for (VyrEdge* const joint : FindGapsNear(piece, 0)) {
      const double gap = joint->GetCurve()->GetGap();
      const auto isOnJoint = [&](int node) {
        const VyrContactSide& side = nodes_[node].sides[1];
        return side.vertex ? side.vertex->IsBounding(joint) : side.edge == joint;
      };
      const auto isInGap = [&](double ratio) { return VyrGetDistanceFrom(*joint, GetPoint(piece, ratio)) <= gap; };
      if (gap <= resolution_ || !isOnJoint(piece.nodes[0]) || !isOnJoint(piece.nodes[1])) continue;
      if (std::ranges::all_of(std::array{0.1, 0.25, 0.5, 0.75, 0.9}, isInGap) && LayAlong(piece, *joint)) break;
    }
  }
}

void VyrWireImages::LeaveBordersOfTips() {
  for (Piece& piece : pieces_) {
    if (!piece.along || CountSides(*piece.along) != 1) continue;
    const auto isBeside = [&](const VyrEdge& edge) {
      return std::ranges::all_of(std::array{0.0, 0.25, 0.5, 0.75, 1.0}, [&](double ratio) {
        return VyrGetDistanceFrom(edge, GetPoint(piece, ratio)) < resolution_;
      });
    };
    VyrListPtrVyrCell corners, around;
    piece.along->GetAllCells(corners, 0);
    for (const VyrCell* const corner : corners) corner->GetBoundedCells(nullptr, around);
    for (VyrCell* const cell : around) {
      if (cell->GetDimension() != 1 || cell == piece.along || !cell->IsBounding(piece.face)) continue;
      auto* const edge = static_cast<VyrEdge*>(cell);
      if (CountSides(*edge) != 2 || !isBeside(*edge) || !LayAlong(piece, *edge)) continue;
      for (const int node : piece.nodes) {
        VyrContactSide& side = nodes_[node].sides[1];
        if (!side.vertex) side.edge = edge, side.onEdge = VyrFindFootOn(*edge, nodes_[node].point);
      }
      break;
    }
  }
}
