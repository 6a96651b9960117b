/*
 * Joins the pieces of a wire's image into a chain in which neighbours share a node, where the wire
 * may lie some distance off the faces. JoinEnds takes the pieces pairwise and tries several ways
 * to close what lies between them, from a corner passed to lengthening one piece over a gap.
 * LayNodesBetweenFaces then settles on which cell a shared node lies, and FindLosses reports the
 * stretches between pieces whose nodes still differ. Both read the shared nodes, so they depend on
 * JoinEnds having run before. Distances are judged by layDown_, which must hold a value here.
 */
#include "VyrWireImagesLaidDown.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <utility>
#include <vector>

#include "VyrContactNodes.h"
#include "VyrCurveFoot.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrEdgesAt.h"
#include "VyrFace.h"
#include "VyrLyingLinks.h"
#include "VyrShellGaps.h"
#include "VyrSurface.h"
#include "VyrVertex.h"

// Where the faces are folded the two sides of a fold may be met at different places of the edge between them: the way
// there is a piece too. Other ends that lie near each other, or come from one vertex, become one vertex, on the border
// where one of them lies there.
void VyrWireImagesLaidDown::JoinEnds() {
  const auto isWithinReach = [this](const Piece& piece, const Piece& next) {
    // Measured on the wire itself, not between the images, which may lie farther apart across a
    // fold.
    const VyrMathPoint end = wire_.GetPoint(piece.step, piece.to), start = wire_.GetPoint(next.step, next.from);
    return end.DistanceTo(start) < 2 * *layDown_;
  };
  const auto isAtCorner = [this](const Piece& piece, const Piece& next) {
    const Step &before = wire_[piece.step], &after = wire_[next.step];
    const auto isThere = [this](int step, double a, double b) {
      return wire_.GetPoint(step, a).DistanceTo(wire_.GetPoint(step, b)) < resolution_;
    };
    // Holds where both pieces stop within the resolution of the corner between two successive
    // steps, however far apart their images are there.
    return next.step == wire_.GetNext(piece.step) && isThere(piece.step, piece.to, before.end) &&
           isThere(next.step, next.from, after.start);
  };
  // This erases pieces, so it has to come before they are counted.
  LeaveGapsToFaces();
  std::vector<Piece> joined;
  const int count = static_cast<int>(pieces_.size());
  for (int i = 0; i < count; ++i) {
    joined.push_back(pieces_[i]);
    const bool isLast = i + 1 == count;
    if (isLast && !wire_.IsClosed()) break;
    // This refers into joined, as does next in the last round of a closed wire, so neither may be
    // used once something has been appended. In the other rounds next is still in pieces_, and
    // what is changed in it is copied along one round later.
    const Piece& piece = joined.back();
    Piece& next = isLast ? joined.front() : pieces_[i + 1];
    if (piece.nodes[1] == next.nodes[0]) {
      MeetInGap(joined.back(), next);
      continue;
    }
    if (VyrVertex* const corner = FindCornerPassed(piece, next)) {
      std::vector<Piece> between;
      ways_.LeadRound(*corner, joined.back(), next, between);
      joined.insert(joined.end(), between.begin(), between.end());
      continue;
    }
    if (const std::optional<Piece> way = FindWayLeftInGap(piece, next)) {
      joined.push_back(*way);
      continue;
    }
    const VyrContactNode &from = nodes_[piece.nodes[1]], &to = nodes_[next.nodes[0]];
    const bool isNear = from.point.DistanceTo(to.point) <= 2 * *layDown_ + resolution_;
    VyrEdge* const fold = from.sides[1].edge;
    // Both ends lie on one edge but at different places of it, and the way between them is more
    // than a mere crossing of its gap.
    const bool isParted = fold && fold == to.sides[1].edge && from.sides[1].onEdge != to.sides[1].onEdge &&
                          !OnlyCrosses(*fold, from.point, to.point);
    // Along the edge only where the wire itself jumps there, or folds.
    const bool isOverGap =
        isParted && isNear &&
        (piece.step == next.step || piece.to != wire_[piece.step].end || next.from != wire_[next.step].start);
    // The order of these branches is one of preference. Shortening or lengthening the pieces comes
    // before a way along the fold, merging two near nodes comes after it, and going on over a gap
    // between ends that are not near is the last resort.
    if (EndInOverlap(joined.back(), next) || (isOverGap && ExtendOverGap(joined.back(), next))) {
      ShareNode(joined.back(), next);
    } else if (isParted && isNear) {
      joined.push_back(ways_.LeadAlong(joined.back(), next));
    } else if ((isNear && isWithinReach(piece, next)) || isAtCorner(piece, next)) {
      // The node on the cell of lower dimension stays: one at a vertex (0) wins over one on an
      // edge (1), and that over one in a face (2). With equal dimensions the earlier piece keeps
      // its node.
      const bool isToOnBorder = to.sides[1].GetCell()->GetDimension() < from.sides[1].GetCell()->GetDimension();
      (isToOnBorder ? joined.back().nodes[1] : next.nodes[0]) = isToOnBorder ? next.nodes[0] : piece.nodes[1];
    } else if (ExtendOverGap(joined.back(), next)) {
      ShareNode(joined.back(), next);
    }
  }
  pieces_ = std::move(joined);
  // The outer ends of an open wire have no neighbour to meet. They are led on if their piece
  // belongs to the first or last step; the images for a cut stay as they are.
  if (wire_.IsClosed() || pieces_.empty() || parts_.isForCut) return;
  if (pieces_.front().step == 0) ExtendToEnd(pieces_.front(), 0);
  if (pieces_.back().step + 1 == wire_.Size()) ExtendToEnd(pieces_.back(), 1);
}

void VyrWireImagesLaidDown::LayNodesBetweenFaces() {
  struct Meeting {
    VyrListPtrVyrCell carriers;
    std::vector<VyrMathPoint> ends;  // of the pieces there
  };
  ByNode<Meeting> meetings;
  for (const Piece& piece : pieces_) {
    for (const int end : {0, 1}) {
      Meeting& meeting = meetings[piece.nodes[end]];
      // Two pieces on the same face count as one carrier but as two ends, which is how the second
      // case below recognises a wire that stays on one sheet.
      meeting.carriers.AppendIfAbsent(piece.along ? static_cast<VyrCell*>(piece.along) : piece.face);
      meeting.ends.push_back(piece.GetPoint(end));
    }
  }
  const double reach = GetWidestReach();
  for (const auto& [node, meeting] : meetings) {
    VyrContactSide& side = nodes_[node].sides[1];
    const VyrCell* const known = side.GetCell();
    const auto liesOn = [&](const VyrCell* cell) { return cell == known || known->IsBounding(cell); };
    // A node with a single end is a loose end of the chain and keeps its place. This check also
    // has to come before liesOn is called, which reads the known cell.
    if (meeting.ends.size() < 2 || !known) continue;
    if (!std::ranges::all_of(meeting.carriers, liesOn)) {
      // If the carriers have no common place within reach, the node stays where it was.
      if (const auto common = VyrFindCommonPlace(meeting.carriers, nodes_[node].point, reach)) side = *common;
    } else if (meeting.carriers.Size() == 1 && known != meeting.carriers[1] &&
               meeting.carriers[1]->GetDimension() == 2) {
      // The other sheet has ended there, but the wire stays on this one.
      VyrContactSide inside;
      inside.face = static_cast<VyrFace*>(meeting.carriers[1]);
      // The node moves into the face only if the ends meeting there all lie inside it. It then has
      // the parameters of the last end tested, as each test overwrites them.
      const bool staysInside = std::ranges::all_of(meeting.ends, [&](const VyrMathPoint& end) {
        inside.face->GetSurface()->GetParam(end, inside.onFace);
        return VyrLocateBesideGaps(inside.face, inside.onFace).position == -1;
      });
      if (staysInside) side = inside;
    }
  }
  // Comes last because it asks for the cells of the nodes, which the loop may just have changed.
  DropStumpsInOverlaps();
}

// What lies between two pieces is lost unless they are joined.
void VyrWireImagesLaidDown::FindLosses(std::vector<VyrWireImages::Loss>& losses) const {
  if (wire_.Size() == 0) return;
  // In a ring the walk starts with the node of the first piece, so nothing is reported before that
  // piece or after the last one. Otherwise -1 differs from the node of the first piece, and the
  // stretch before it is looked at as well.
  const bool isRing = wire_.IsClosed() && !pieces_.empty() && pieces_.back().nodes[1] == pieces_.front().nodes[0];
  Place reached{0, wire_[0].start};
  int node = isRing ? pieces_.front().nodes[0] : -1;
  for (const Piece& piece : pieces_) {
    if (piece.nodes[0] != node) AddLosses(reached, {piece.step, piece.from}, losses);
    reached = {piece.step, piece.to};
    node = piece.nodes[1];
  }
  // Without pieces this covers the whole wire, from the start of its first step to the end of its
  // last.
  if (!isRing) AddLosses(reached, {wire_.Size() - 1, wire_[wire_.Size() - 1].end}, losses);
}

// What crosses a gap at a flat angle seems to follow its edge there, though it only passes from one face to the next.
void VyrWireImagesLaidDown::LeaveGapsToFaces() {
  const auto seemsToFollow = [this](const Piece& piece) {
    if (!piece.along || piece.along->GetCurve()->GetGap() <= resolution_) return false;
    // The larger offset decides: with one end on the wire and the other three resolutions off, the
    // way still counts as only seeming to follow the edge.
    return std::max(wire_.GetPoint(piece.step, piece.from).DistanceTo(piece.GetPoint(0)),
                    wire_.GetPoint(piece.step, piece.to).DistanceTo(piece.GetPoint(1))) > 2 * resolution_;
  };
  const auto passes = [this](const Piece& piece, const Piece& face, int end) {
    if (face.along || face.step != piece.step || face.nodes[end] != piece.nodes[1 - end]) return false;
    // Tried on a copy, since this only asks whether the face could take over; the piece itself is
    // left for JoinEnds to lengthen.
    Piece longer = face;
    return Extend(longer, end, end == 0 ? piece.from : piece.to, &piece);
  };
  // Going from back to front keeps the positions still to come valid when pieces are erased.
  // Successive ways are first judged as one run; if a run from 3 to 5 stays, the next round looks
  // at 3 to 4.
  for (std::size_t last = pieces_.size(); last-- > 0;) {
    if (!seemsToFollow(pieces_[last])) continue;
    std::size_t first = last;
    while (first > 0 && seemsToFollow(pieces_[first - 1])) --first;
    const bool hasBefore = first > 0, hasAfter = last + 1 < pieces_.size();
    // What leads a cut to the border of the faces has nothing that takes its place.
    const auto endsOnBorder = [&](int node) {
      const VyrVertex* const corner = nodes_[node].sides[1].vertex;
      return corner && faces_.IsOnFreeBorder(*corner);
    };
    const bool leadsToBorder =
        (!hasBefore && endsOnBorder(pieces_[first].nodes[0])) || (!hasAfter && endsOnBorder(pieces_[last].nodes[1]));
    if (parts_.isForCut && !wire_.IsClosed() && leadsToBorder) continue;
    if (!hasBefore || !hasAfter ||
        !OnlyCrosses(*pieces_[last].along, pieces_[first].GetPoint(0), pieces_[last].GetPoint(1))) {
      const Piece& piece = pieces_[last];
      const bool isPassed =
          (hasAfter && passes(piece, pieces_[last + 1], 0)) || (last > 0 && passes(piece, pieces_[last - 1], 1));
      if (!isPassed) continue;
      // The run as a whole stays, but its last way can go, since a face beside it reaches over its
      // stretch.
      first = last;
    }
    pieces_.erase(pieces_.begin() + static_cast<std::ptrdiff_t>(first),
                  pieces_.begin() + static_cast<std::ptrdiff_t>(last) + 1);
    last = first;
  }
}

// A wire that crosses a gap has none itself: the longer piece goes on to the other one.
void VyrWireImagesLaidDown::MeetInGap(Piece& piece, Piece& next) const {
  // The two already share a node, so just the places on the wire and on the curves are brought
  // together, and only within one step.
  if (piece.step != next.step || piece.along || next.along || piece.to == next.from ||
      !faces_.FindGapsNear(piece, 1).Size()) {
    return;
  }
  // If the longer piece has no image where the other one starts, the other one is moved to where
  // this one ends.
  if (IsLongerCut(piece, next)) {
    if (const std::optional<double> end = FindImageOf(next.from, piece)) {
      piece.to = next.from;
      piece.end = *end;
      return;
    }
  }
  const std::optional<double> start = FindImageOf(piece.to, next);
  if (!start) return;
  next.from = piece.to;
  next.start = *start;
}

std::optional<double> VyrWireImagesLaidDown::FindImageOf(double onSource, const Piece& piece) const {
  const VyrMathPoint place = wire_.GetPoint(piece.step, onSource);
  // The search covers the limits of the whole curve, not just the part the piece uses, which is
  // what allows a piece to be lengthened.
  const VyrCrvParam at(VyrFindNearest(*piece.curve, place, piece.curve->GetLimits()), piece.curve);
  VyrMathVector tangent = piece.curve->EvalFirstDerivative(at);
  tangent.Normalize();
  const VyrMathVector way = place - piece.curve->EvalPoint(at);
  // The way to the nearest point must be short and square to the curve. Beyond the end of the
  // curve the nearest point is that end, and the way has a part along the tangent: a place 3
  // straight past it is refused even if 5 would be near enough.
  if (way.Norm() > *layDown_ || std::abs(way * tangent) > resolution_) return std::nullopt;
  return at.GetParam();
}

bool VyrWireImagesLaidDown::EndInOverlap(Piece& piece, const Piece& next) const {
  if (!wire_.Overlaps(piece, next)) return false;
  const VyrListPtrVyrEdge gaps = faces_.FindGapsBetween(piece, next);
  if (!GoOnTo(piece, 1, next.GetPoint(0), gaps)) return false;
  piece.to = next.from;
  return true;
}

bool VyrWireImagesLaidDown::ExtendOverGap(Piece& piece, Piece& next) const {
  if (wire_.GoesRound(piece, next)) return false;  // the rest of the ring lies between them
  const Step &before = wire_[piece.step], &after = wire_[next.step];
  if (piece.step != next.step) {
    // Round a corner of the wire both have to reach it, the first at the end of its step and the
    // other at the start of its own.
    return next.step == wire_.GetNext(piece.step) && Extend(piece, 1, before.end, &next) &&
           Extend(next, 0, after.start, &piece);
  }
  if (IsLongerCut(next, piece) && Extend(next, 0, piece.to, &piece)) return true;
  if (Extend(piece, 1, next.from, &next) || Extend(next, 0, piece.to, &piece)) return true;
  // Extend refuses pieces along edges unless they are already there, so two of them are dealt with
  // here.
  if (piece.along && next.along) {
    const VyrListPtrVyrEdge gaps = faces_.FindGapsBetween(piece, next);
    if (!RunsInGaps(piece.step, piece.to, next.from, gaps)) return false;
    // On one edge the first one ends where the next one starts, also where both have come down on a stretch.
    if (piece.curve == next.curve && (next.start - piece.start) * (piece.end - piece.start) > 0) {
      // Taken if the next start lies ahead of this one's start in its own sense: a piece from 2 to
      // 8 may end at 5 or at 10, but not at 1.
      piece.end = next.start;
      piece.to = next.from;
    }
    // What follows two edges may have a way to go to their corner yet.
    return piece.GetPoint(1).DistanceTo(next.GetPoint(0)) <= GetWidestReach();
  }
  // Past a corner of the sheets neither surface may reach all the way: they meet as far out as the first one goes.
  double low = 0, high = 1;
  // Twenty halvings find to about a millionth how far the first piece has an image. The ratio
  // stays 0 if there is none at the places tried, and the joining is refused.
  for (int i = 0; i < 20; ++i) {
    const double middle = 0.5 * (low + high);
    (FindImageOf(std::lerp(piece.to, next.from, middle), piece) ? low : high) = middle;
  }
  const double farthest = std::lerp(piece.to, next.from, low);
  // What follows a joint does not leave it for that: then the first one stays where it ended, too.
  Piece longer = piece;
  // Extend changes nothing when it fails, and the first piece is lengthened as a copy, so a
  // refusal leaves both as they were.
  if (low <= 0 || !Extend(longer, 1, farthest, &next) || !Extend(next, 0, farthest, &longer)) return false;
  piece = longer;
  return true;
}

// Where a wire runs beside a joined edge for a long way, pieces that go on until they meet leave their nodes behind.
void VyrWireImagesLaidDown::ShareNode(Piece& piece, Piece& next) {
  const VyrMathPoint place = next.GetPoint(0);
  const auto isThere = [&](int node) {
    return nodes_[node].point.DistanceTo(place) <= 2 * *layDown_ + GetWidestReach();
  };
  VyrSurParam at;
  // The node of the next piece is preferred if it is near where that piece now starts, then the
  // node of the first piece. If both were left behind, a new one is made on the next face,
  // provided its surface has parameters for the place.
  if (!isThere(next.nodes[0]) && isThere(piece.nodes[1])) {
    next.nodes[0] = piece.nodes[1];
  } else if (!isThere(next.nodes[0]) && next.face->GetSurface()->GetParam(place, at)) {
    next.nodes[0] = AddNode(next.step, next.from, next.face, {}, at);
  }
  piece.nodes[1] = next.nodes[0];
}

bool VyrWireImagesLaidDown::Extend(Piece& piece, int end, double to, const Piece* neighbour) const {
  double& reached = end == 0 ? piece.from : piece.to;
  if (reached == to) return true;
  if (piece.along) return false;
  VyrListPtrVyrEdge gaps = faces_.FindGapsNear(piece, end);
  // The neighbour's gaps are those at its facing end, hence 1 - end: the start of what follows for
  // an end, the end of what comes before for a start.
  if (neighbour) gaps.Append(faces_.FindGapsNear(*neighbour, 1 - end));
  if (!RunsInGaps(piece.step, reached, to, gaps)) return false;
  const std::optional<double> at = FindImageOf(to, piece);
  if (!at) return false;
  // Both limits are set after the last check, so the callers may try one piece after the other
  // without undoing anything.
  reached = to;
  (end == 0 ? piece.start : piece.end) = *at;
  return true;
}

// The wire ends where it did, not at the joined edge.
void VyrWireImagesLaidDown::ExtendToEnd(Piece& piece, int end) {
  const double wanted = end == 0 ? wire_[piece.step].start : wire_[piece.step].end;
  VyrSurParam at;
  // Extend moves the end within this condition, so the surface parameters asked for after it
  // belong to the new place.
  if (wanted == (end == 0 ? piece.from : piece.to) || !Extend(piece, end, wanted, nullptr) ||
      !piece.face->GetSurface()->GetParam(piece.GetPoint(end), at)) {
    return;
  }
  // Where that is known to be their corner, it is there.
  const VyrCell* const corner = nodes_[piece.nodes[end]].sides[1].vertex;
  VyrVertex* ends[2];
  wire_[piece.step].edge->GetVertices(ends[0], ends[1]);
  for (VyrVertex* const source : ends) {
    // If the vertex of the node is linked to an end vertex of the source edge, the two are known
    // to lie on each other, and a node of its own would part them.
    if (corner && source && source->HasLyingLinks() && source->GetLyingLinks().Find(corner)) return;
  }
  piece.nodes[end] = AddNode(piece.step, wanted, piece.face, {}, at);
}

bool VyrWireImagesLaidDown::RunsInGaps(int step, double from, double to, const VyrListPtrVyrEdge& gaps) const {
  return VyrRunsInGaps(
      gaps, [&](double ratio) { return wire_.GetPoint(step, std::lerp(from, to, ratio)); }, *layDown_);
}

VyrVertex* VyrWireImagesLaidDown::FindCornerPassed(const Piece& piece, const Piece& next) const {
  if (!parts_.isForCut) return nullptr;
  const VyrContactSide &from = nodes_[piece.nodes[1]].sides[1], &to = nodes_[next.nodes[0]].sides[1];
  const auto ends = [](const Piece& there, const VyrEdge* edge) {
    return there.along ? there.along == edge : edge->IsBounding(there.face);
  };
  // Both ends must lie on edges, and not already in the same vertex; otherwise there is no corner
  // left to go round.
  if (!from.edge || !to.edge || (from.vertex && from.vertex == to.vertex)) return nullptr;
  // What ends in the corner has come past the edge there.
  if ((!from.vertex && ends(next, from.edge)) || (!to.vertex && ends(piece, to.edge))) return nullptr;
  const VyrListPtrVyrEdge gaps = faces_.FindGapsBetween(piece, next);
  const Step &before = wire_[piece.step], &after = wire_[next.step];
  // Within one step the wire between the pieces is tested in one go; over two steps the parts
  // before and after their common corner both have to run in the gaps.
  const bool isInGaps = piece.step == next.step ? RunsInGaps(piece.step, piece.to, next.from, gaps)
                                                : next.step == wire_.GetNext(piece.step) &&
                                                      RunsInGaps(piece.step, piece.to, before.end, gaps) &&
                                                      RunsInGaps(next.step, after.start, next.from, gaps);
  if (!isInGaps) return nullptr;
  VyrListPtrVyrCell corners;
  from.edge->GetCommonCells(to.edge, corners, 0);
  // Two edges may share both of their vertices, so the one nearest to where the first piece ends
  // is taken.
  const auto nearest = std::ranges::min_element(corners, {}, [end = piece.GetPoint(1)](const VyrCell* corner) {
    return end.DistanceTo(static_cast<const VyrVertex*>(corner)->GetMathPoint());
  });
  return nearest == corners.end() ? nullptr : static_cast<VyrVertex*>(*nearest);
}

std::optional<VyrWireImagePiece> VyrWireImagesLaidDown::FindWayLeftInGap(const Piece& piece, const Piece& next) const {
  const VyrVertex *const from = nodes_[piece.nodes[1]].sides[1].vertex, *const to =
                                                                            nodes_[next.nodes[0]].sides[1].vertex;
  if (!from || !to || from == to) return std::nullopt;
  const Step &before = wire_[piece.step], &after = wire_[next.step];
  const bool isOneStep = piece.step == next.step;
  if (!isOneStep && next.step != wire_.GetNext(piece.step)) return std::nullopt;
  // The wider of the two corners sets how far the wire may stray from the edge between them.
  const double width = std::max(VyrGetWidthOf(*from), VyrGetWidthOf(*to)) + resolution_;
  for (VyrEdge* const edge : VyrEdgesAt(*from)) {
    // The edge has to lead from one vertex to the other and have faces on one side only.
    if (!to->IsBounding(edge) || faces_.CountSides(*edge) != 1) continue;
    const auto runsBeside = [&](int step, double start, double end) {
      return std::ranges::all_of(std::array{0.0, 0.5, 1.0}, [&](double ratio) {
        return VyrGetDistanceFrom(*edge, wire_.GetPoint(step, std::lerp(start, end, ratio))) < width;
      });
    };
    const bool isBeside =
        isOneStep ? runsBeside(piece.step, piece.to, next.from)
                  : runsBeside(piece.step, piece.to, before.end) && runsBeside(next.step, after.start, next.from);
    Piece way = piece;
    way.from = piece.to;
    // A piece belongs to one step, so over two steps the way takes up no length of the wire and
    // begins and ends at the same place.
    way.to = isOneStep ? next.from : piece.to;
    way.nodes[0] = piece.nodes[1], way.nodes[1] = next.nodes[0];
    if (isBeside && ways_.LayAlong(way, *edge)) return way;
  }
  return std::nullopt;
}

void VyrWireImagesLaidDown::DropStumpsInOverlaps() {
  if (std::ranges::all_of(pieces_, [](const Piece& piece) { return piece.others.empty(); })) return;
  ByNode<std::vector<const VyrFace*>> cut;  // by what meets there
  ByNode<int> degrees;
  for (const Piece& piece : pieces_) {
    for (const int node : piece.nodes) {
      ++degrees[node];
      cut[node].push_back(piece.face);
      for (const VyrWayInFace& way : piece.others) cut[node].push_back(way.face);
    }
  }
  // The counts were taken before anything is removed, so the result does not depend on the order
  // of the pieces.
  for (Piece& piece : pieces_) {
    std::erase_if(piece.others, [&](const VyrWayInFace& way) {
      return std::ranges::any_of(piece.nodes, [&](int node) {
        const VyrCell* const place = nodes_[node].sides[1].GetCell();
        // Where pieces on F and G meet and one of them has another way in H, H is counted once
        // there. That way goes, unless the node lies on the border of H or a second way in H
        // continues it.
        return degrees[node] > 1 && !place->IsBounding(way.face) && std::ranges::count(cut[node], way.face) < 2;
      });
    });
  }
}

void VyrWireImagesLaidDown::AddLosses(const Place& from, const Place& to,
                                      std::vector<VyrWireImages::Loss>& losses) const {
  for (int i = from.step; i <= to.step; ++i) {
    const Step& step = wire_[i];
    // Just the first and last step are cut to the given places; the steps between them are taken
    // whole.
    const double start = i == from.step ? from.at : step.start, end = i == to.step ? to.at : step.end;
    const VyrMathPoint middle = wire_.GetPoint(i, 0.5 * (start + end));
    // Measured by way of the middle, so that a stretch which returns to its start does not seem to
    // have no length.
    const double length = wire_.GetPoint(i, start).DistanceTo(middle) + middle.DistanceTo(wire_.GetPoint(i, end));
    // What is shorter than the tolerance is still near the end of the image.
    if ((end - start) * (step.end - step.start) <= 0 || length < std::max(2 * resolution_, *layDown_)) continue;
    const auto add = [&](double at) { losses.push_back({step.edge, {at, step.edge->GetCurve()}}); };
    // A loss is marked where it borders on what is left. On a step from 0 to 10, losing 0 to 4 or
    // 4 to 10 adds 4, losing 3 to 6 adds both, and losing all of it adds 0 alone.
    if (start != step.start || end == step.end) add(start);
    if (end != step.end) add(end);
  }
}
