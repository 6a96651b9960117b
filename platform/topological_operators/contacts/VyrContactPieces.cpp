/*
 * Keeps the pieces of curve that join the nodes between two operands, each place in space held
 * once as far as the tests here can tell. A new piece is first laid on an edge it runs along, then
 * refused, united with a known piece between the same two nodes, or appended. Cutting and settling
 * send all that is left through the same steps again, which gives the pieces new numbers; the
 * rims, which hold such numbers, are translated along with them. Dropping just sets a flag and
 * splitting a closed piece appends its second half, so numbers hold until the next such rebuild.
 */
#include "VyrContactPieces.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "VyrCurveFoot.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrLyingLinks.h"
#include "VyrMathConstants.h"
#include "VyrPCurve.h"
#include "VyrSurface.h"
#include "VyrVertex.h"

namespace {

// Of two edges that leave a corner together, whether the first one is the nearer to an edge that runs there, too.
bool IsNearerEdge(const VyrCell& first, const VyrCell& second, const VyrCell& other, const VyrMathPoint& place) {
  // The casts below need three edges. With a face among them, neither is the nearer one.
  if (&first == &second || std::max({first.GetDimension(), second.GetDimension(), other.GetDimension()}) > 1)
    return false;
  // Both are measured from the foot on the other edge, not from the place itself, which may lie
  // off all three.
  const VyrMathPoint there = VyrGetFootOn(static_cast<const VyrEdge&>(other), place);
  return VyrGetDistanceFrom(static_cast<const VyrEdge&>(first), there) <
         VyrGetDistanceFrom(static_cast<const VyrEdge&>(second), there);
}

// Round a closed edge two ways lead from one place to another one.
bool IsOnlyWayAlong(const VyrCell& edge, const VyrContactPiece& piece) {
  // With two different nodes on an open edge just one stretch joins them, so two pieces there are
  // the same wherever their curves run.
  const auto& along = static_cast<const VyrEdge&>(edge);
  return piece.nodes[0] != piece.nodes[1] && along.GetStartVertex() != along.GetEndVertex();
}

}  // namespace

// One place in space between two nodes is one piece, however often it is found. What lies on an edge knows more, but
// faces that do not end there are noted, too. A piece no longer than a node is none: -1.
int VyrContactPieces::Add(Piece piece) {
  const VyrMathPoint middle = piece.GetMiddle();
  // A closed piece whose middle is still covered by its node does not get away from it.
  if (piece.nodes[0] == piece.nodes[1] && nodes_.Covers(piece.nodes[0], middle)) return -1;
  // This has to come before the tests below, which judge by the supports. The curve stays as it
  // is, so middle still holds.
  LayAlongEdges(piece);
  if (IsPassedByEdge(piece, middle)) return -1;
  // The lower node comes first in the key, so pieces found in opposite directions meet in one
  // list.
  std::vector<int>& ofNodes = piecesBetween_[std::minmax(piece.nodes[0], piece.nodes[1])];
  const auto known = std::ranges::find_if(ofNodes, [&](int i) { return IsSame(pieces_[i], piece, middle); });
  if (known != ofNodes.end()) {
    Unite(pieces_[*known], piece, middle);
    return *known;
  }
  // The size before the append is the number the new piece gets.
  ofNodes.push_back(static_cast<int>(pieces_.size()));
  pieces_.push_back(piece);
  return ofNodes.back();
}

// The key keeps the order of the faces: first and second swapped is another rim. The piece must be
// a number in the list, not the -1 of a refused one, since Replace looks it up in a table.
void VyrContactPieces::NoteRim(const VyrFace& first, const VyrFace& second, int piece) {
  rims_[{static_cast<int>(first.GetTag()), static_cast<int>(second.GetTag())}].push_back(piece);
}

void VyrContactPieces::AppendPart(const Piece& part, int whole) {
  // Each rim that holds the whole gets the part, too. Its number is the size of the list, so this
  // must be done before the part is appended.
  for (auto& [faces, rim] : rims_) {
    if (std::ranges::find(rim, whole) != rim.end()) rim.push_back(static_cast<int>(pieces_.size()));
  }
  pieces_.push_back(part);
}

void VyrContactPieces::LayAlongEdges(Piece& piece) const {
  // Side 0 gets a second try, because its room depends on the support of side 1: if that has just
  // become an edge with a gap, the room is wider than at first.
  for (const int k : {0, 1, 0}) {
    VyrEdge* const edge = FindEdgeAlong(k, piece, false);
    if (!edge) continue;
    // The sheets of a joined edge end apart: each at its own branch.
    if (piece.branches > 0 && VyrGetGapOf(edge) > resolution_) piece.others[k].push_back(piece.GetWay(k));
    // The way noted above still needs the face as support, so the edge replaces it last.
    piece.supports[k] = edge;
  }
}

// Two nodes of an edge may lie beside one place of a branch. The edge leads from one to the other without it.
bool VyrContactPieces::IsPassedByEdge(const Piece& piece, const VyrMathPoint& middle) const {
  if (piece.branches < 0) return false;  // a part of an edge, which may end at a touch beside it
  const auto measure = [&](double end) { return piece.curve->EvalPoint({end, piece.curve}).DistanceTo(middle); };
  // The sum of the two chords over the middle stands for the length. With 4 here and nodes 10
  // apart, the first test holds as 4 < 5, and the edge passes the piece if the feet of the nodes
  // on it are more than 8 apart.
  const double length = measure(piece.from) + measure(piece.to);
  const VyrMathPoint &start = nodes_[piece.nodes[0]].point, &end = nodes_[piece.nodes[1]].point;
  return length < start.DistanceTo(end) / 2 && std::ranges::any_of(piece.supports, [&](const VyrCell* support) {
           if (support->GetDimension() != 1 || length > nodes_.GetReachAcross(VyrGetGapOf(support))) return false;
           const auto& edge = static_cast<const VyrEdge&>(*support);
           return length < VyrGetFootOn(edge, start).DistanceTo(VyrGetFootOn(edge, end)) / 2;
         });
}

// Where the two curves run is not compared. Equal supports and a length that fits into the widest
// gap are enough.
bool VyrContactPieces::IsBesideInGap(const Piece& piece, const Piece& within) const {
  return piece.branches == 0 && within.branches > 0 && std::ranges::equal(piece.supports, within.supports) &&
         piece.GetLength() < nodes_.GetRoomInGap(operands_.GetWidestGap());
}

bool VyrContactPieces::IsSame(const Piece& known, const Piece& piece, const VyrMathPoint& middle) const {
  // The relation is one-sided, so it is asked both ways.
  if (IsBesideInGap(known, piece) || IsBesideInGap(piece, known)) return true;
  const double gap = GetGapBetween(known, piece);
  const auto areOnOneEdge = [&](int k) {
    return known.supports[k] == piece.supports[k] && piece.supports[k]->GetDimension() == 1;
  };
  // Wherever the curves end beside a joined corner.
  const auto isOneWay = [&](int k) { return areOnOneEdge(k) && IsOnlyWayAlong(*piece.supports[k], piece); };
  if (isOneWay(0) || isOneWay(1)) return true;
  const bool mayEndApart = gap > 0 || areOnOneEdge(0) || areOnOneEdge(1);
  // Off any common edge and without a gap the curves must agree within twice the resolution.
  // Otherwise they may run on different sheets of the joint, and the reach across the gap is
  // allowed.
  const double room = mayEndApart ? nodes_.GetReachAcross(gap) : 2 * resolution_;
  VyrCrvParam at;
  // One may be longer than the other one then, also past their common ends.
  return middle.DistanceTo(known.GetMiddle()) < room || (mayEndApart && known.Passes(middle, room)) ||
         (known.curve->GetParam(middle, at) && known.from < at.GetParam() && at.GetParam() < known.to);
}

// Known is changed in place, so its number stays valid. The other piece comes as a copy because
// the two may change roles.
void VyrContactPieces::Unite(Piece& known, Piece piece, const VyrMathPoint& middle) const {
  // In the gap beside the end of a narrow sheet another one may reach over it: the way across parts the narrow one.
  const auto countParted = [&](const Piece& one) { return PartsNarrowSheet(one, 0) + PartsNarrowSheet(one, 1); };
  const bool reachesOver = IsBesideInGap(known, piece) || countParted(piece) > countParted(known);
  // From here on known is the one that reaches over, and the former known is merged into it.
  if (reachesOver) std::swap(known, piece);
  // Where a sheet reaches into the gap, it ends exactly where the other one passes.
  const bool isExact = !reachesOver && known.branches < 0 && piece.branches > 0;
  // A negative count wins: -1 and 3 give -1, while 1 and 2 give 3. The choice of the exact curve
  // above needs the counts as they were before this.
  known.branches = std::min(known.branches, piece.branches) < 0 ? -1 : known.branches + piece.branches;
  for (const int k : {0, 1}) {
    // The narrow sheet stays the support of this side, even if the other piece lies on an edge
    // there.
    if (PartsNarrowSheet(known, k)) {
      // One that only touches it there is parted, too.
      if (AreApart(known, piece, k)) known.others[k].push_back(piece.GetWay(k));
      continue;
    }
    // An edge is preferred to a face. Of two edges, the one nearer to the edge on the other side
    // wins.
    const bool isBetter = piece.supports[k]->GetDimension() < known.supports[k]->GetDimension() ||
                          IsNearerEdge(*piece.supports[k], *known.supports[k], *piece.supports[1 - k], middle);
    const Piece& other = isBetter ? known : piece;
    known.others[k].insert(known.others[k].end(), piece.others[k].begin(), piece.others[k].end());
    known.along[k].insert(known.along[k].end(), piece.along[k].begin(), piece.along[k].end());
    // Two different faces that meet at a joined edge along which the piece runs give way to that
    // edge. Both are then noted as others: known's own here, the second one below.
    const bool areSheets = known.supports[k] != piece.supports[k] && known.supports[k]->GetDimension() == 2 &&
                           piece.supports[k]->GetDimension() == 2;
    VyrEdge* const joint = areSheets && !AreApart(known, piece, k) ? FindEdgeBetween(known, piece, k) : nullptr;
    if (joint) known.others[k].push_back(known.GetWay(k));
    // When the new support is better, other is known itself, so its way must be noted before its
    // support is overwritten. A face is noted with its course, an edge just as a cell.
    if (other.supports[k]->GetDimension() == 2) {
      known.others[k].push_back(other.GetWay(k));
    } else if (piece.supports[k] != known.supports[k]) {
      known.along[k].push_back(other.supports[k]);
    }
    if (isBetter) known.supports[k] = piece.supports[k];
    if (joint) known.supports[k] = joint;
  }
  const auto isJoint = [&](const VyrCell* cell) { return VyrGetGapOf(cell) > resolution_; };
  const auto isOnOtherSheet = [&](int k) {
    return known.supports[k]->GetDimension() == 2 && known.supports[k] != piece.supports[k];
  };
  // The more exact course is taken over just beside a gap, and not if a side would then run on
  // another face than its support.
  if (!isExact || isOnOtherSheet(0) || isOnOtherSheet(1) || std::ranges::none_of(known.supports, isJoint)) return;
  // Curve, limits, nodes and pcurves belong together and move as one, since the piece may run the
  // other way round. The pair of nodes is the same, so known stays in the right list.
  known.curve = piece.curve;
  known.from = piece.from;
  known.to = piece.to;
  std::ranges::copy(piece.nodes, known.nodes);
  std::ranges::copy(piece.pcurves, known.pcurves);
}

// Holds for a short piece on a face with both nodes on edges that bound it, lying across the face
// from each other. The limit on the length keeps a way over a broad face from counting.
bool VyrContactPieces::PartsNarrowSheet(const Piece& piece, int k) const {
  const VyrCell* const sheet = piece.supports[k];
  if (!operands_.HasGaps() || sheet->GetDimension() < 2) return false;
  if (piece.GetLength() > nodes_.GetReachAcross(operands_.GetWidestGap())) return false;
  const VyrContactNode &start = nodes_[piece.nodes[0]], &end = nodes_[piece.nodes[1]];
  const auto isOnBorder = [&](const VyrContactNode& node) {
    return node.sides[k].edge && node.sides[k].edge->IsBounding(sheet);
  };
  return isOnBorder(start) && isOnBorder(end) && operands_.LieAcrossFace(k, start, end);
}

// With a resolution of 0.001, a gap of 0.05 at the edge and one of 0.02 on the other side, the
// room is 0.051 + 0.02 = 0.071. Gaps within the resolution do not count.
double VyrContactPieces::GetRoomAlong(const VyrEdge& edge, const VyrCell* other) const {
  const double gap = VyrGetGapOf(&edge), across = VyrGetGapOf(other);
  const double room = gap > resolution_ ? gap + resolution_ : kVyrAlongEdge * resolution_;
  return across > resolution_ ? room + across : room;
}

// On the face: over a gap both curves lie beside it. Where joined sheets overlap, it is in their gap beside the end of
// either one.
bool VyrContactPieces::RunsAlongEdge(const Piece& piece, int number, const VyrEdge& edge, double room) const {
  // The support of this side must be a face that the edge bounds, as its pcurve there is used
  // without a test.
  VyrPCurve *const pcurve = piece.pcurves[number], *const border =
                                                       edge.GetPCurve(static_cast<VyrFace*>(piece.supports[number]));
  const VyrSurface& surface = *border->GetSurface();
  const VyrEdgeCurve& joint = *edge.GetCurve();
  const auto runsBeside = [&](const VyrCurve& side) {
    const VyrCrvLimits limits = joint.ConvertLimits(edge.GetLimits(), &side);
    // The ends are left out: they may lie at the edge though the piece leaves it between them.
    return std::ranges::all_of(std::array{0.5, 0.25, 0.75}, [&](double ratio) {
      const VyrCrvParam at(std::lerp(piece.from, piece.to, ratio), piece.curve);
      const VyrMathPoint point =
          pcurve ? pcurve->EvalPoint(piece.curve->ConvertParam(at, pcurve)) : piece.curve->EvalPoint(at);
      const double foot = VyrFindNearest(side, point, limits);
      const VyrMathVector way = side.EvalPoint({foot, &side}) - point;
      // On the face's own border the plain distance decides. The other curves of the edge get the
      // second test below.
      if (way.Norm() < room || &side == border) return way.Norm() < room;
      VyrSurParam there;
      VyrMathVector normal;
      // Height over the surface is taken out of the distance here. With a room of 0.05, a way of
      // 0.08 that rises 0.07 along the unit normal leaves about 0.039 and passes.
      return way.Norm() < 2 * room && surface.GetParam(point, there) && surface.EvalNormal(there, normal) &&
             (way - normal * (way * normal)).Norm() < room;
    });
  };
  if (runsBeside(*border)) return true;
  // Without a gap the other curves tell nothing new. A strict search has just the resolution as
  // room and stops here, too.
  if (VyrGetGapOf(&edge) <= resolution_ || room <= resolution_) return false;
  for (int i = 1; i <= joint.GetNbCurves(); ++i) {
    if (joint.GetCurve(i) != border && runsBeside(*joint.GetCurve(i))) return true;
  }
  return false;
}

// A joint has a gap wider than the resolution and more than one face of this operand beside it. On
// an edge, the support is asked first and then the edges noted along it; on a face, its border is
// searched.
VyrEdge* VyrContactPieces::FindJointAlong(const Piece& piece, int number) const {
  const auto isJoint = [&](const VyrEdge* edge) {
    return edge && VyrGetGapOf(edge) > resolution_ && operands_.GetFacesBeside(number, edge).Size() > 1;
  };
  VyrCell* const support = piece.supports[number];
  if (support->GetDimension() == 1) {
    if (isJoint(static_cast<VyrEdge*>(support))) return static_cast<VyrEdge*>(support);
    const auto joint = std::ranges::find_if(
        piece.along[number], [&](const VyrCell* cell) { return isJoint(static_cast<const VyrEdge*>(cell)); });
    return joint == piece.along[number].end() ? nullptr : static_cast<VyrEdge*>(*joint);
  }
  auto* const face = static_cast<VyrFace*>(support);
  const double widest = VyrGetWidestGapAround(face);
  // No edge around the face can be a joint then, which spares the search of the border.
  if (widest <= resolution_) return nullptr;
  const auto border = VyrFaceBorder::Get(face);
  const VyrMathPoint middle = piece.GetMiddle();
  // The search around the middle just gathers candidates; whether the piece runs along one is
  // tested for each.
  for (const int use : border->FindUsesNear({middle, middle}, nodes_.GetRoomInGap(widest))) {
    VyrEdge* const edge = border->GetUses()[use].edge;
    if (isJoint(edge) && RunsAlongEdge(piece, number, *edge)) return edge;
  }
  return nullptr;
}

// What was led to both corners of an edge from beside them runs as far beside the edge. Sheets are cut where it is.
double VyrContactPieces::GetRoomBetweenCorners(const Piece& piece, int number) const {
  double room = VyrMathInfinite;
  for (const int end : piece.nodes) {
    const VyrContactNode& node = nodes_[end];
    // Zero adds nothing, as the caller takes the greatest of several rooms. It is the answer
    // unless both ends are corners, and with gaps or a free border as well.
    if (!node.sides[number].vertex || operands_.HasGaps() || operands_.IsOnFreeBorder(number, node)) return 0;
    // The end with the smaller offset decides, so a piece that meets one of its corners exactly
    // gets no extra room.
    room = std::min(room, kVyrOnePlace * piece.GetEnd(end).DistanceTo(node.point));
  }
  return room;
}

// From one sheet to the other, at one place of the edge.
bool VyrContactPieces::LeadsAcrossGap(const Piece& piece, const VyrEdge& edge) const {
  const double gap = VyrGetGapOf(&edge), length = piece.GetLength();
  if (gap <= resolution_ || length <= 2 * resolution_ || length > nodes_.GetReachAcross(gap)) return false;
  const VyrMathPoint &start = nodes_[piece.nodes[0]].point, &end = nodes_[piece.nodes[1]].point;
  // Inside a wide room such a piece would pass for one that runs along. What tells them apart is
  // that the feet of its nodes fall together: with a resolution of 0.001, feet 0.0005 apart mean a
  // way across, feet 0.03 apart do not.
  return piece.nodes[0] != piece.nodes[1] &&
         VyrGetFootOn(edge, start).DistanceTo(VyrGetFootOn(edge, end)) < resolution_;
}

// What leads from one place of an edge to another one and never gets clear of it would leave a face without width.
VyrEdge* VyrContactPieces::FindEdgeAlong(int number, const Piece& piece, bool isStrict) const {
  // A piece that already lies on an edge keeps it.
  if (piece.supports[number]->GetDimension() < 2) return nullptr;
  const VyrContactSide &start = nodes_[piece.nodes[0]].sides[number], &end = nodes_[piece.nodes[1]].sides[number];
  VyrListPtrVyrCell edges;
  // Candidates come from the start alone: all that a corner bounds, or the one edge the node lies
  // on. A start inside the face gives none.
  if (start.vertex) {
    start.vertex->GetBoundedCells(nullptr, edges);
  } else if (start.edge) {
    edges.Append(start.edge);
  }
  // Around a joined corner curves end farther apart than beside the edge.
  double atCorners = 0;
  for (const VyrVertex* const corner : {start.vertex, end.vertex}) {
    if (corner && !isStrict && operands_.HasGaps())
      atCorners = std::max(atCorners, operands_.GetGapAround(number, *corner));
  }
  const double beside = isStrict ? 0 : GetRoomBetweenCorners(piece, number);
  for (VyrCell* const cell : edges) {
    // A corner also bounds faces, and edges that do not belong to this face.
    if (cell->GetDimension() != 1 || !cell->IsBounding(piece.supports[number])) continue;
    auto* const edge = static_cast<VyrEdge*>(cell);
    // The end must lie on the same edge, at one of its corners or between them.
    if (!(end.vertex ? end.vertex->IsBounding(edge) : end.edge == edge)) continue;
    const double along = GetRoomAlong(*edge, piece.supports[1 - number]);
    // A strict search ignores gaps and corners. Otherwise the widest of the allowances counts;
    // they are not added up.
    const double room = isStrict ? resolution_ : std::max({along, atCorners + resolution_, beside});
    if (RunsAlongEdge(piece, number, *edge, room) && !LeadsAcrossGap(piece, *edge)) return edge;
  }
  return nullptr;
}

bool VyrContactPieces::RunsAlongEdge(const Piece& piece, int number, const VyrEdge& edge) const {
  const VyrCell* const support = piece.supports[number];
  // On an edge nothing is measured: it has to be that very edge.
  if (support->GetDimension() == 1) return support == &edge;
  return edge.IsBounding(support) && RunsAlongEdge(piece, number, edge, GetRoomAlong(edge, piece.supports[1 - number]));
}

// Two faces are together just where a joined edge with a gap lies between them and the first piece
// runs along it. One and the same face has no edge between, so it counts as apart.
bool VyrContactPieces::AreApart(const Piece& first, const Piece& second, int number) const {
  if (first.supports[number]->GetDimension() < 2 || second.supports[number]->GetDimension() < 2) return false;
  const VyrEdge* const between = FindEdgeBetween(first, second, number);
  return !between || VyrGetGapOf(between) <= resolution_ || !RunsAlongEdge(first, number, *between);
}

VyrEdge* VyrContactPieces::FindEdgeBetween(const Piece& first, const Piece& second, int number) const {
  VyrCell *const own = first.supports[number], *const other = second.supports[number];
  // A common edge is its own answer, so its gap counts in GetGapBetween. A common face gives none.
  if (own == other) return own->GetDimension() == 1 ? static_cast<VyrEdge*>(own) : nullptr;
  const VyrMathPoint middle = first.GetMiddle();
  // The place is sought around the middle of the first piece, so the order of the two can matter.
  const auto common = VyrFindCommonPlace({own, other}, middle, nodes_.GetReachAcross(operands_.GetWidestGap()));
  return common ? common->edge : nullptr;
}

double VyrContactPieces::GetGapBetween(const Piece& first, const Piece& second) const {
  double gap = 0;
  for (const int k : {0, 1}) {
    const VyrEdge* const edge = FindEdgeBetween(first, second, k);
    // Supports that differ without an edge between them rule out any allowance, whatever gap the
    // other side has.
    if (!edge && first.supports[k] != second.supports[k]) return 0;
    if (edge) gap = std::max(gap, VyrGetGapOf(edge));
  }
  // A gap up to the tight limit is taken as none, so that IsSame does not widen its room for it.
  return operands_.HasGaps() && gap > VyrContactOperands::kTightGap * resolution_ ? gap : 0;
}

// No edge is closed on one vertex.
void VyrContactPieces::SplitClosed() {
  // The list grows inside the loop, hence the index and the copy of the piece. Appended halves
  // join two different nodes and are passed over.
  for (std::size_t i = 0; i < pieces_.size(); ++i) {
    if (pieces_[i].isDropped || pieces_[i].nodes[0] != pieces_[i].nodes[1]) continue;
    Piece second = pieces_[i];
    // What never leaves its place is none.
    const double gap = std::max(VyrGetGapOf(second.supports[0]), VyrGetGapOf(second.supports[1]));
    const double reach = std::max(nodes_[second.nodes[0]].reach, nodes_.GetRoomInGap(gap > resolution_ ? gap : 0));
    // A loop has to go out and come back: with a reach of 0.01, one shorter than 0.02 is dropped.
    if (second.GetLength() < 2 * reach) {
      pieces_[i].isDropped = true;
      continue;
    }
    const double middle = 0.5 * (second.from + second.to);
    VyrContactSide sides[2];
    const VyrMathPoint point = second.curve->EvalPoint({middle, second.curve});
    for (const int k : {0, 1}) {
      if (second.supports[k]->GetDimension() == 1) {
        auto* const edge = static_cast<VyrEdge*>(second.supports[k]);
        VyrCrvParam at;
        edge->GetCurve()->GetParam(point, at);
        sides[k] = operands_.MakeSide(edge, point, at);
      } else {
        // On a face the place comes from the pcurve, so it fits the piece's own course there. The
        // side must have one.
        sides[k].face = static_cast<VyrFace*>(second.supports[k]);
        sides[k].onFace =
            second.pcurves[k]->EvalSurParam(second.curve->ConvertParam({middle, second.curve}, second.pcurves[k]));
      }
    }
    const int node = nodes_.Add(point, sides[0], sides[1]);
    if (node == second.nodes[0]) {  // it never leaves the gap of a joined corner
      pieces_[i].isDropped = true;
      continue;
    }
    // A loop from 0 to 10 at node 3 with new node 8 becomes 0 to 5 from 3 to 8 under the old
    // number, and 5 to 10 from 8 to 3 as the appended part.
    second.from = pieces_[i].to = middle;
    second.nodes[0] = pieces_[i].nodes[1] = node;
    AppendPart(second, static_cast<int>(i));
  }
}

// Each stop is a parameter on the piece with the node there. Numbers of pieces taken before this
// call do not hold after it.
void VyrContactPieces::Cut(Cuts& cuts) {
  std::vector<std::vector<Piece>> parts;
  for (int i = 0; i < static_cast<int>(pieces_.size()); ++i) {
    std::vector<std::pair<double, int>>& stops = cuts[i];
    // The parts are taken off from the front, which needs ascending parameters.
    std::sort(stops.begin(), stops.end());
    Piece rest = pieces_[i];
    std::vector<Piece>& ofPiece = parts.emplace_back();
    // Its empty list stays, so that the lists keep the numbers of the pieces.
    if (rest.isDropped) continue;
    for (const auto& [at, node] : stops) {
      Piece& part = ofPiece.emplace_back(rest);
      // A piece from 0 to 10 with stops at 3 and 7 gives 0 to 3 and 3 to 7 here; the rest from 7
      // to 10 follows after the loop.
      part.to = rest.from = at;
      part.nodes[1] = rest.nodes[0] = node;
    }
    ofPiece.push_back(rest);
  }
  Replace(parts);
}

// Those that overlap are the same now.
void VyrContactPieces::Replace(const std::vector<std::vector<Piece>>& parts) {
  pieces_.clear();
  piecesBetween_.clear();
  std::vector<std::vector<int>> numbers(parts.size());
  for (std::size_t i = 0; i < parts.size(); ++i) {
    for (const Piece& part : parts[i]) {
      // What Add refuses disappears from the rims. What it unites gives the same number again, so
      // a rim may name a piece twice.
      if (const int piece = Add(part); piece >= 0) numbers[i].push_back(piece);
    }
  }
  for (auto& [faces, rim] : rims_) {
    std::vector<int> now;
    for (const int piece : rim) now.insert(now.end(), numbers[piece].begin(), numbers[piece].end());
    rim = now;
  }
}

bool VyrContactPieces::UseMainNodes() {
  bool haveMoved = false;
  for (Piece& piece : pieces_) {
    for (int& node : piece.nodes) haveMoved |= std::exchange(node, nodes_.GetMain(node)) != node;
  }
  return haveMoved;
}

// Pieces whose nodes have become one may now be the same or shrink to nothing. Add finds that out,
// so all that are left go through it again.
void VyrContactPieces::Settle() {
  if (!UseMainNodes() && std::ranges::none_of(pieces_, &Piece::isDropped)) return;
  std::vector<std::vector<Piece>> left;
  for (const Piece& piece : pieces_) {
    // A dropped piece leaves an empty list, which takes its number out of the rims.
    left.emplace_back();
    if (!piece.isDropped) left.back().push_back(piece);
  }
  Replace(left);
}

// Degrees must hold the ends of all pieces not yet dropped, as CountAtNodes gives them. A second
// call for one piece would take its ends off twice.
void VyrContactPieces::DropWithPlaces(Piece& piece, std::vector<int>& degrees) {
  piece.isDropped = true;
  for (const int node : piece.nodes) {
    // A closed piece alone at its node takes both its ends off: 2, 1, 0, and the node is no place
    // any more.
    if (--degrees[node] == 0) nodes_[node].isPlace = false;
  }
}

std::vector<VyrFewList<int>> VyrContactPieces::FindAtNodes() const {
  std::vector<VyrFewList<int>> around(nodes_.Size());
  for (int i = 0; i < static_cast<int>(pieces_.size()); ++i) {
    if (pieces_[i].isDropped) continue;
    // A closed piece is entered twice at its node, once for each end.
    for (const int node : pieces_[i].nodes) around[node].push_back(i);
  }
  return around;
}

std::vector<int> VyrContactPieces::CountAtNodes() const {
  std::vector<int> counts(nodes_.Size(), 0);
  for (const Piece& piece : pieces_) {
    if (piece.isDropped) continue;
    for (const int node : piece.nodes) ++counts[node];
  }
  return counts;
}

int VyrContactPieces::CountFacesAt(int node) const {
  // Two is the least, also away from edges, so an ordinary place takes nothing off in
  // CountUsualAtNodes.
  int most = 2;
  for (const int k : {0, 1}) {
    for (const VyrEdge* const edge : operands_.GetEdgesAt(k, nodes_[node]))
      most = std::max(most, operands_.GetFacesBeside(k, edge).Size());
  }
  return most;
}

// Counts the ends at each node as if at most two faces met at an edge there. With 5 ends, 2 of
// them passing an edge, and 3 faces, 5 - 2 = 3 and then 3 - 1 = 2 are left.
std::vector<int> VyrContactPieces::CountUsualAtNodes() const {
  std::vector<int> counts = CountAtNodes(), passing(counts.size(), 0);
  for (const Piece& piece : pieces_) {
    for (const int node : piece.nodes) passing[node] += !piece.isDropped && PassesEdgeAt(piece, node);
  }
  for (int node = 0; node < nodes_.Size(); ++node) {
    // A single end that passes is not taken off.
    if (passing[node] > 1) counts[node] -= passing[node];
    // Further faces do not bring the count below one, so a node with several ends does not look
    // empty.
    if (counts[node] > 1) counts[node] = std::max(counts[node] - (CountFacesAt(node) - 2), 1);
  }
  return counts;
}

// The node lies within an edge, not at a corner, while the piece runs on a face which that edge
// does not bound. One side where this holds is enough.
bool VyrContactPieces::PassesEdgeAt(const Piece& piece, int node) const {
  return std::ranges::any_of(std::array{0, 1}, [&](int k) {
    const VyrContactSide& side = nodes_[node].sides[k];
    return side.edge && !side.vertex && piece.supports[k]->GetDimension() == 2 &&
           !side.edge->IsBounding(piece.supports[k]);
  });
}

// Dropped pieces get a box, too, so that the place of a box in the list is the number of its
// piece.
VyrBoxTree VyrContactPieces::MakeTree() const {
  std::vector<VyrMathBox> boxes;
  for (const Piece& piece : pieces_) {
    const VyrCrvLimits limits({piece.from, piece.curve}, {piece.to, piece.curve});
    piece.curve->GetBoundingBox(boxes.emplace_back(), &limits);
  }
  return VyrBoxTree(boxes);
}
