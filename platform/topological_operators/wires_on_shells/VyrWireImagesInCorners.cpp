// How images of wires pass and end in the corners of faces.
#include <algorithm>
#include <array>
#include <cmath>
#include <unordered_set>
#include <utility>

#include "VyrContactNodes.h"
#include "VyrContactOperands.h"
#include "VyrCurveFoot.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrShellGaps.h"
#include "VyrSurface.h"
#include "VyrVertex.h"
#include "VyrWireImages.h"

VyrVertex* VyrWireImages::FindCornerBetween(const Piece& piece, const Piece& next) const {
  VyrEdge *const from = nodes_[piece.nodes[1]].sides[1].edge, *const to = nodes_[next.nodes[0]].sides[1].edge;
  if (!from || !to || from == to || !from->IsBounding(piece.face) || !to->IsBounding(next.face)) return nullptr;
  const double gap = std::min(from->GetCurve()->GetGap(), to->GetCurve()->GetGap());
  const VyrMathPoint start = GetPoint(piece, 1), end = GetPoint(next, 0);
  VyrVertex* corners[2];
  from->GetVertices(corners[0], corners[1]);
  for (VyrVertex* const corner : corners) {
    if (!corner || !corner->IsBounding(to)) continue;
    // Square to the faces the wire is known to come down on both edges.
    if (!layDown_ && !direction_) return corner;
    // The gaps go on from one another there.
    if (gap <= resolution_) continue;
    const VyrMathPoint place = corner->GetMathPoint();
    if (start.DistanceTo(place) + place.DistanceTo(end) < 1.01 * start.DistanceTo(end) + gap) return corner;
  }
  return nullptr;
}

bool VyrWireImages::MeetInCorner(Piece& piece, Piece& next, std::vector<Piece>& between) {
  const VyrContactSide from = nodes_[piece.nodes[1]].sides[1], to = nodes_[next.nodes[0]].sides[1];
  if (!layDown_ || !from.edge || !to.edge || from.edge == to.edge || from.vertex || to.vertex) return false;
  const double gap = std::min(from.edge->GetCurve()->GetGap(), to.edge->GetCurve()->GetGap()) + resolution_;
  const bool isOnlyWay =
      from.edge->IsBounding(piece.face) && !from.edge->IsBounding(next.face) && to.edge->IsBounding(next.face);
  VyrListPtrVyrCell corners;
  from.edge->GetCommonCells(to.edge, corners, 0);
  for (VyrCell* const cell : corners) {
    auto* const corner = static_cast<VyrVertex*>(cell);
    const auto isNear = [&](const VyrEdge* edge, const VyrMathPoint& end) {
      return corner->GetPointOnEdge(edge)->GetMathPoint().DistanceTo(end) <= gap;
    };
    if (isNear(from.edge, GetPoint(piece, 1)) && isNear(to.edge, GetPoint(next, 0))) {
      nodes_[piece.nodes[1]].sides[1].vertex = corner;
      next.nodes[0] = piece.nodes[1];
      return true;
    }
    if (isOnlyWay) {
      LeadRound(*corner, piece, next, between);
      return true;
    }
  }
  return false;
}

VyrVertex* VyrWireImages::FindCornerPassed(const Piece& piece, const Piece& next) const {
  if (!endsOnBorders_) return nullptr;
  const VyrContactSide &from = nodes_[piece.nodes[1]].sides[1], &to = nodes_[next.nodes[0]].sides[1];
  const auto ends = [](const Piece& there, const VyrEdge* edge) {
    return there.along ? there.along == edge : edge->IsBounding(there.face);
  };
  if (!from.edge || !to.edge || (from.vertex && from.vertex == to.vertex)) return nullptr;
  // What ends in the corner has come past the edge there.
  if ((!from.vertex && ends(next, from.edge)) || (!to.vertex && ends(piece, to.edge))) return nullptr;
  VyrListPtrVyrEdge gaps = FindGapsNear(piece, 1);
  gaps.Append(FindGapsNear(next, 0));
  const Step &before = steps_[piece.step], &after = steps_[next.step];
  const bool isInGaps = piece.step == next.step ? RunsInGaps(piece.step, piece.to, next.from, gaps)
                                                : next.step == (piece.step + 1) % static_cast<int>(steps_.size()) &&
                                                      RunsInGaps(piece.step, piece.to, before.end, gaps) &&
                                                      RunsInGaps(next.step, after.start, next.from, gaps);
  if (!isInGaps) return nullptr;
  VyrListPtrVyrCell corners;
  from.edge->GetCommonCells(to.edge, corners, 0);
  const auto nearest = std::ranges::min_element(corners, {}, [end = GetPoint(piece, 1)](const VyrCell* corner) {
    return end.DistanceTo(static_cast<const VyrVertex*>(corner)->GetMathPoint());
  });
  return nearest == corners.end() ? nullptr : static_cast<VyrVertex*>(*nearest);
}

double VyrWireImages::GetWidthOf(const VyrVertex& corner) const {
  VyrListPtrVyrCell cells;
  corner.GetBoundedCells(nullptr, cells);
  VyrListPtrVyrEdge around;
  for (VyrCell* const cell : cells) {
    if (cell->GetDimension() == 1) around.Append(static_cast<VyrEdge*>(cell));
  }
  return VyrGetGapAround(corner, around, corner.GetMathPoint());
}

std::optional<VyrWireImages::Piece> VyrWireImages::FindWayLeftInGap(const Piece& piece, const Piece& next) const {
  const VyrVertex *const from = nodes_[piece.nodes[1]].sides[1].vertex, *const to =
                                                                            nodes_[next.nodes[0]].sides[1].vertex;
  if (!from || !to || from == to) return std::nullopt;
  const Step &before = steps_[piece.step], &after = steps_[next.step];
  const bool isOneStep = piece.step == next.step;
  if (!isOneStep && next.step != (piece.step + 1) % static_cast<int>(steps_.size())) return std::nullopt;
  const double width = std::max(GetWidthOf(*from), GetWidthOf(*to)) + resolution_;
  VyrListPtrVyrCell around;
  from->GetBoundedCells(nullptr, around);
  for (VyrCell* const cell : around) {
    auto* const edge = static_cast<VyrEdge*>(cell);
    if (cell->GetDimension() != 1 || !to->IsBounding(cell) || CountSides(*edge) != 1) continue;
    const auto runsBeside = [&](int step, double start, double end) {
      return std::ranges::all_of(std::array{0.0, 0.5, 1.0}, [&](double ratio) {
        return VyrGetDistanceFrom(*edge, GetSourcePoint(step, std::lerp(start, end, ratio))) < width;
      });
    };
    const bool isBeside =
        isOneStep ? runsBeside(piece.step, piece.to, next.from)
                  : runsBeside(piece.step, piece.to, before.end) && runsBeside(next.step, after.start, next.from);
    Piece way = piece;
    way.from = piece.to;
    way.to = isOneStep ? next.from : piece.to;
    way.nodes[0] = piece.nodes[1], way.nodes[1] = next.nodes[0];
    if (isBeside && LayAlong(way, *edge)) return way;
  }
  return std::nullopt;
}

void VyrWireImages::LeadRound(VyrVertex& corner, Piece& piece, Piece& next, std::vector<Piece>& between) {
  PutInOrder(piece, next);
  const bool isOneStep = piece.step == next.step;
  const double middle = 0.5 * (piece.to + next.from);
  // From the end of the piece to the corner, from there to the start of the next one.
  int node = -1;
  for (const int end : {piece.nodes[1], next.nodes[0]}) {
    if (nodes_[end].sides[1].vertex == &corner) node = end;
  }
  for (const int end : {1, 0}) {
    Piece way = end == 1 ? piece : next;
    if (way.nodes[end] == node) continue;
    const VyrContactSide there = nodes_[way.nodes[end]].sides[1];
    const Step& step = steps_[way.step];
    VyrFacePlace place{0, &corner, there.edge, 0, {}};
    corner.GetParamOnEdge(there.edge, place.onEdge);
    way.along = there.edge;
    way.curve = there.edge->GetCurve();
    way.pcurve = way.curve->GetPCurve(way.face->GetSurface());
    const double atCorner = isOneStep ? middle : end == 1 ? step.end : step.start;
    if (node < 0) {
      node = AddNode(way.step, atCorner, way.face, place,
                     way.pcurve->EvalSurParam(way.curve->ConvertParam(place.onEdge, way.pcurve)));
    }
    way.nodes[1 - end] = way.nodes[end], way.nodes[end] = node;
    way.start = there.onEdge.GetParam(), way.end = place.onEdge.GetParam();
    way.from = end == 1 ? piece.to : next.from, way.to = atCorner;
    if (end == 0) std::swap(way.start, way.end), std::swap(way.from, way.to);
    between.push_back(way);
  }
}

VyrWireImages::ByNode<const VyrFace*> VyrWireImages::FindFacesBeside(int end) const {
  ByNode<const VyrFace*> faces;
  const std::size_t count = pieces_.size();
  for (std::size_t i = 0; i < 2 * count; ++i) {  // twice, as a closed wire may begin on a joint
    const Piece& piece = pieces_[end == 0 ? i % count : count - 1 - i % count];
    const VyrFace* const from = piece.along ? faces[piece.nodes[end]] : piece.face;
    const VyrFace*& face = faces[piece.nodes[1 - end]];
    if (!face) face = from;
  }
  return faces;
}

bool VyrWireImages::ComeBackAlongJoint(Piece& piece, Piece& next, const VyrListPtrVyrEdge& gaps,
                                       std::vector<Piece>& between) {
  const VyrContactSide &from = nodes_[piece.nodes[1]].sides[1], &to = nodes_[next.nodes[0]].sides[1];
  if (piece.face != next.face || !from.edge || from.vertex || !to.edge || to.vertex) return false;
  if (GetPoint(piece, 1).DistanceTo(GetPoint(next, 0)) <= GetReach(gaps)) return false;
  if (from.edge == to.edge) {
    between.push_back(LeadAlong(piece, next));
    return true;
  }
  VyrListPtrVyrCell corners;
  from.edge->GetCommonCells(to.edge, corners, 0);
  if (corners.Size() != 1) return false;
  LeadRound(static_cast<VyrVertex&>(*corners[1]), piece, next, between);
  return true;
}

void VyrWireImages::DropWaysBackToCorners() {
  const double reach = GetWidestReach();
  for (std::size_t first = 0; first < pieces_.size(); ++first) {
    const int start = pieces_[first].nodes[0];
    const VyrVertex* const corner = nodes_[start].sides[1].vertex;
    if (!corner) continue;
    std::size_t end = first;
    int reached = start;
    while (end < pieces_.size() && pieces_[end].nodes[0] == reached && IsShorter(pieces_[end], reach)) {
      reached = pieces_[end++].nodes[1];
      if (nodes_[reached].sides[1].vertex == corner) break;
    }
    if (end < first + 2 || end - first == pieces_.size() || nodes_[reached].sides[1].vertex != corner) continue;
    pieces_.erase(pieces_.begin() + static_cast<std::ptrdiff_t>(first),
                  pieces_.begin() + static_cast<std::ptrdiff_t>(end));
    for (Piece& piece : pieces_) std::ranges::replace(piece.nodes, reached, start);
  }
}

void VyrWireImages::DropWithinCorners() {
  DropWaysBackToCorners();
  for (std::size_t i = pieces_.size(); i-- > 0;) {
    const auto [first, last] = std::to_array(pieces_[i].nodes);
    if (first != last) {
      VyrVertex* const corner = FindCornerOf(pieces_[i]);
      if (!corner) continue;
      VyrContactSide there;
      there.vertex = corner;
      nodes_.Join(first, 1, there);
    } else if (!nodes_.Covers(first, GetPoint(pieces_[i], 0.5)) &&
               !(nodes_[first].sides[1].vertex && IsShorter(pieces_[i], GetWidestReach()))) {
      continue;
    }
    const Piece dropped = pieces_[i];
    pieces_.erase(pieces_.begin() + static_cast<std::ptrdiff_t>(i));
    // Its part of the wire is not lost.
    if (i > 0 && pieces_[i - 1].step == dropped.step && pieces_[i - 1].nodes[1] == first) {
      pieces_[i - 1].to = dropped.to;
    } else if (i < pieces_.size() && pieces_[i].step == dropped.step && pieces_[i].nodes[0] == last) {
      pieces_[i].from = dropped.from;
    }
    for (Piece& piece : pieces_) std::ranges::replace(piece.nodes, last, first);
  }
}

VyrVertex* VyrWireImages::FindCornerOf(const Piece& piece) const {
  const double reach = GetWidestReach();
  const VyrMathPoint start = GetPoint(piece, 0);
  const VyrMathVector way = GetPoint(piece, 1) - start;
  if (way.Norm() > reach) return nullptr;
  const VyrContactSide &from = nodes_[piece.nodes[0]].sides[1], &to = nodes_[piece.nodes[1]].sides[1];
  if (from.vertex && from.vertex == to.vertex) return from.vertex;
  VyrCell *const first = from.GetCell(), *const last = to.GetCell();
  if (first == last || first->GetDimension() == 2 || last->GetDimension() == 2) return nullptr;
  const auto corner = VyrFindCommonPlace({first, last}, start, reach);
  if (!corner || !corner->vertex) return nullptr;
  // What counts as being there already may have passed it farther off.
  const bool isAtEnd = corner->vertex == from.vertex || corner->vertex == to.vertex;
  if (isAtEnd && way.Norm() < 2 * resolution_) return corner->vertex;
  const VyrMathVector apart = corner->vertex->GetMathPoint() - start;
  const double ratio = std::clamp(apart * way / way.SquareNorm(), 0.0, 1.0);
  return (apart - way * ratio).Norm() < resolution_ ? corner->vertex : nullptr;
}

// What lies between may be too short for an image.
void VyrWireImages::MeetBesideCorners() {
  const double reach = GetWidestReach();
  const auto isNear = [&](const VyrMathPoint& a, const VyrMathPoint& b) { return a.DistanceTo(b) < reach; };
  const auto follows = [&](const Piece& next, const Piece& piece) {
    return next.step == piece.step || next.step == (piece.step + 1) % static_cast<int>(steps_.size());
  };
  for (std::size_t i = isClosed_ ? 0 : 1; i < pieces_.size(); ++i) {
    const Piece &next = pieces_[i], &piece = i > 0 ? pieces_[i - 1] : pieces_.back();
    const int from = piece.nodes[1], to = next.nodes[0];
    if (from == to || !follows(next, piece) || !isNear(nodes_[from].point, nodes_[to].point) ||
        !isNear(GetSourcePoint(piece.step, piece.to), GetSourcePoint(next.step, next.from))) {
      continue;
    }
    // All the rest of a closed wire may lie between the ends of one piece that cuts off a tip.
    if (&piece == &next && IsShorter(piece, 2 * reach)) continue;
    const VyrContactSide &end = nodes_[from].sides[1], &start = nodes_[to].sides[1];
    if (end.GetCell()->GetDimension() == 2 || start.GetCell()->GetDimension() == 2) continue;
    const auto corner = VyrFindCommonPlace({end.GetCell(), start.GetCell()}, nodes_[from].point, reach);
    if (!corner || !corner->vertex) continue;
    const int kept = start.vertex ? to : from, other = start.vertex ? from : to;
    nodes_.Join(kept, 1, *corner);
    for (Piece& one : pieces_) std::ranges::replace(one.nodes, other, kept);
  }
}

// The wire goes on over a face that has no room for an image up to the border.
void VyrWireImages::EndBesideBorder() {
  const double reach = GetWidestReach();
  ByNode<int> ends;
  for (const Piece& piece : pieces_) {
    for (const int node : piece.nodes) ++ends[node];
  }
  const int last = static_cast<int>(steps_.size()) - 1;
  std::vector<Piece> ways;
  std::unordered_set<const Piece*> leadsBack;
  for (Piece& piece : pieces_) {
    for (const int end : {0, 1}) {
      const VyrContactSide& side = nodes_[piece.nodes[end]].sides[1];
      const bool goesOn = isClosed_ || (end == 0 ? piece.step != 0 || piece.from != steps_.front().start
                                                 : piece.step != last || piece.to != steps_.back().end);
      if (ends[piece.nodes[end]] != 1 || !goesOn || !side.edge || side.vertex) continue;
      for (VyrVertex* const corner : {side.edge->GetStartVertex(), side.edge->GetEndVertex()}) {
        if (!corner || CountSides(*side.edge) == 1 || !IsOnFreeBorder(*corner)) continue;
        if (corner->GetMathPoint().DistanceTo(GetPoint(piece, end)) < reach) {
          VyrContactSide there;
          there.vertex = corner;
          nodes_.Join(piece.nodes[end], 1, there);
          break;
        }
        if (!IsInTip(GetPoint(piece, end), *side.edge, *corner)) continue;
        // What comes from that corner along the joint would only go back.
        if (piece.along == side.edge && nodes_[piece.nodes[1 - end]].sides[1].vertex == corner) {
          leadsBack.insert(&piece);
        } else {
          EndAt(*corner, piece, end, *side.edge, ways);
        }
        break;
      }
    }
  }
  if (ways.empty() && leadsBack.empty()) return;
  std::erase_if(pieces_, [&](const Piece& piece) { return leadsBack.contains(&piece); });
  pieces_.insert(pieces_.end(), ways.begin(), ways.end());
  std::stable_sort(pieces_.begin(), pieces_.end(), [&](const Piece& a, const Piece& b) { return IsInOrder(a, b); });
}

bool VyrWireImages::IsInTip(const VyrMathPoint& place, const VyrEdge& edge, const VyrVertex& corner) const {
  // The face of the tip may lie on the other side of the joint's gap.
  const double room = 2 * resolution_ + edge.GetCurve()->GetGap();
  VyrListPtrVyrCell around;
  corner.GetBoundedCells(nullptr, around);
  return std::ranges::any_of(around, [&](VyrCell* cell) {
    const auto& border = static_cast<const VyrEdge&>(*cell);
    const auto isBetween = [&](const VyrFace* face) { return edge.IsBounding(face) && border.IsBounding(face); };
    return &border != &edge && CountSides(border) == 1 && std::ranges::any_of(faces_, isBetween) &&
           VyrGetDistanceFrom(border, place) < room;
  });
}

void VyrWireImages::DropStumps() {
  const double reach = GetWidestReach();
  const auto getChord = [this](const Piece& piece) { return GetPoint(piece, 0).DistanceTo(GetPoint(piece, 1)); };
  ByNode<std::vector<int>> meeting;
  for (int i = 0; i < static_cast<int>(pieces_.size()); ++i) {
    for (const int node : pieces_[i].nodes) meeting[node].push_back(i);
  }
  // Feet on both sides of a ring may run the same way, each for another part of the wire.
  const auto isOfSamePart = [](const Piece& piece, const Piece& other) {
    const double middle = (piece.from + piece.to) / 2;
    return other.step == piece.step && (middle - other.from) * (middle - other.to) < 0;
  };
  // But for the end that both have in common.
  const auto isBeside = [&](const Piece& piece, const Piece& other, int end, double room) {
    const auto [low, high] = std::minmax(other.start, other.end);
    return isOfSamePart(piece, other) && std::ranges::all_of(std::array{0.5, 1.0}, [&](double ratio) {
             const VyrMathPoint point = GetPoint(piece, end == 0 ? ratio : 1 - ratio);
             const double foot = VyrFindNearest(*other.curve, point, low, high);
             return other.curve->EvalPoint({foot, other.curve}).DistanceTo(point) < room;
           });
  };
  // Along a joint both sheets, or one of them and the joint itself, have an image of what stays within its gap.
  const auto getRoom = [&](const Piece& piece, int end) {
    const VyrEdge* const joint = piece.along ? piece.along : nodes_[piece.nodes[end]].sides[1].edge;
    return 2 * resolution_ + (joint ? VyrGetGapOf(joint) : 0);
  };
  const auto isStump = [&](int number, int end) {
    const Piece& piece = pieces_[number];
    return std::ranges::any_of(meeting[piece.nodes[end]], [&](int i) {
      const Piece& other = pieces_[i];
      if (i == number || other.nodes[end] != piece.nodes[end] || getChord(other) < getChord(piece)) return false;
      const bool isLoose = meeting[piece.nodes[1 - end]].size() == 1;
      return (isLoose && getChord(piece) <= reach) || (isLoose && isBeside(piece, other, end, getRoom(piece, end))) ||
             (other.nodes[1 - end] == piece.nodes[1 - end] && isBeside(piece, other, end, 2 * resolution_));
    });
  };
  for (int i = static_cast<int>(pieces_.size()); i-- > 0;) {
    if (!isStump(i, 0) && !isStump(i, 1)) continue;
    for (const int node : pieces_[i].nodes) std::erase(meeting[node], i);
    pieces_[i].nodes[0] = -1;
  }
  std::erase_if(pieces_, [](const Piece& piece) { return piece.nodes[0] < 0; });
}

VyrVertex* VyrWireImages::FindCornerLeft(const Piece& piece, int end, VyrEdge& joint) const {
  constexpr int kMostProbes = 200;
  const int count = static_cast<int>(steps_.size());
  const double probe = (joint.GetCurve()->GetGap() + resolution_) / 2;
  const VyrMathDirection* const direction = direction_ ? &*direction_ : nullptr;
  Place at{piece.step, end == 0 ? piece.from : piece.to};
  VyrMathPoint reached = GetPoint(piece, end);
  for (int i = 0; i < kMostProbes; ++i) {
    // On by a probe, or into the next edge of the wire.
    const Step& step = steps_[at.step];
    const VyrEdgeCurve* const source = step.edge->GetCurve();
    const double limit = end == 0 ? step.start : step.end, left = std::abs(limit - at.at);
    const double speed = source->EvalFirstDerivative({at.at, source}).Norm();
    if (left * speed > probe) {
      at.at += std::copysign(probe / speed, limit - at.at);
    } else {
      const int next = at.step + (end == 0 ? -1 : 1);
      if (!isClosed_ && (next < 0 || next == count)) return nullptr;
      at.step = (next + count) % count;
      at.at = end == 0 ? steps_[at.step].end : steps_[at.step].start;
    }
    const std::optional<VyrPlaceInGap> place = VyrFindPlaceInGap(joint, GetSourcePoint(at.step, at.at), direction);
    if (!place) break;
    reached = joint.GetCurve()->EvalPoint(place->onEdge);
  }
  // Beside it the next sheet may have ended already.
  VyrVertex* corners[2];
  joint.GetVertices(corners[0], corners[1]);
  const double reach = GetReach({&joint});
  for (VyrVertex* const corner : corners) {
    const bool isThere = corner && corner->GetPointOnEdge(&joint)->GetMathPoint().DistanceTo(reached) < reach;
    if (isThere && IsOnFreeBorder(*corner)) return corner;
  }
  return nullptr;
}

bool VyrWireImages::IsOnFreeBorder(const VyrVertex& corner) const {
  VyrListPtrVyrCell around;
  corner.GetBoundedCells(nullptr, around);
  return std::ranges::any_of(around,
                             [&](const VyrCell* edge) { return CountSides(static_cast<const VyrEdge&>(*edge)) == 1; });
}

bool VyrWireImages::IsOnFreeEdge(int node) const {
  const VyrContactSide& side = nodes_[node].sides[1];
  return side.edge && !side.vertex && CountSides(*side.edge) == 1;
}

bool VyrWireImages::PartsStrip(const Piece& piece) const {
  const auto isOnJoint = [&](int node) {
    const VyrContactSide& side = nodes_[node].sides[1];
    return side.edge && !side.vertex && CountSides(*side.edge) == 2;
  };
  return !piece.along && ((IsOnFreeEdge(piece.nodes[0]) && isOnJoint(piece.nodes[1])) ||
                          (isOnJoint(piece.nodes[0]) && IsOnFreeEdge(piece.nodes[1])));
}

VyrListPtrVyrEdge VyrWireImages::FindWaysOut(const Piece& piece, int end) const {
  VyrListPtrVyrEdge joints = FindGapsNear(piece, end);
  VyrListPtrVyrCell corners;
  if (VyrVertex* const known = nodes_[piece.nodes[end]].sides[1].vertex) corners.Append(known);
  for (const VyrEdge* const joint : joints) {
    VyrListPtrVyrCell ends;
    joint->GetAllCells(ends, 0);
    corners.Append(ends);
  }
  for (const VyrCell* const corner : corners) {
    VyrListPtrVyrCell around;
    corner->GetBoundedCells(nullptr, around);
    for (VyrCell* const cell : around) {
      auto* const edge = static_cast<VyrEdge*>(cell);
      if (CountSides(*edge) == 2 && edge->GetLength() < GetLongestWayOut(*edge)) joints.AppendIfAbsent(edge);
    }
  }
  return joints;
}

void VyrWireImages::EndAt(VyrVertex& corner, Piece& piece, int end, VyrEdge& joint, std::vector<Piece>& ways) {
  const VyrMathPoint place = corner.GetPointOnEdge(&joint)->GetMathPoint(), reached = GetPoint(piece, end);
  if (reached.DistanceTo(place) <= joint.GetCurve()->GetGap() + resolution_) {
    nodes_[piece.nodes[end]].sides[1].vertex = &corner;
    return;
  }
  Piece& way = ways.emplace_back(piece);
  way.along = &joint;
  way.curve = joint.GetCurve();
  way.face = *std::ranges::find_if(faces_, [&](const VyrFace* face) { return joint.IsBounding(face); });
  way.pcurve = way.curve->GetPCurve(way.face->GetSurface());
  way.others.clear();
  way.from = way.to = end == 0 ? piece.from : piece.to;
  way.start = VyrFindFootOn(joint, reached).GetParam();
  VyrFacePlace there{0, &corner, &joint, 0, {}};
  corner.GetParamOnEdge(&joint, there.onEdge);
  way.end = there.onEdge.GetParam();
  way.nodes[1 - end] = piece.nodes[end];
  way.nodes[end] = AddNode(way.step, way.to, way.face, there,
                           way.pcurve->EvalSurParam(way.curve->ConvertParam(there.onEdge, way.pcurve)), true);
  if (end == 0) std::swap(way.start, way.end);
}

bool VyrWireImages::IsShorter(const Piece& piece, double length) const {
  const VyrMathPoint middle = GetPoint(piece, 0.5);
  return GetPoint(piece, 0).DistanceTo(middle) + middle.DistanceTo(GetPoint(piece, 1)) < length;
}

void VyrWireImages::EndAtCorners() {
  ByNode<int> ends;
  for (const Piece& piece : pieces_) {
    for (const int node : piece.nodes) ++ends[node];
  }
  std::vector<Piece> ways;
  std::erase_if(pieces_, [&](Piece& piece) {
    for (const int end : {0, 1}) {
      if (ends[piece.nodes[end]] != 1) continue;
      const auto& [known, edge, onEdge, face, onFace] = nodes_[piece.nodes[end]].sides[1];
      if (known && IsOnFreeBorder(*known)) continue;
      const bool isOnBorder = !known && edge && CountSides(*edge) == 1;
      const VyrListPtrVyrEdge joints = FindWaysOut(piece, end);
      for (VyrEdge* const joint : joints) {
        VyrVertex* const corner = FindCornerLeft(piece, end, *joint);
        if (!corner || corner == known) continue;
        if (corner == nodes_[piece.nodes[1 - end]].sides[1].vertex && IsShorter(piece, GetReach({joint}))) return true;
        if (isOnBorder) continue;
        EndAt(*corner, piece, end, *joint, ways);
        break;
      }
    }
    return false;
  });
  pieces_.insert(pieces_.end(), ways.begin(), ways.end());
  std::stable_sort(pieces_.begin(), pieces_.end(), [&](const Piece& a, const Piece& b) { return IsInOrder(a, b); });
}
