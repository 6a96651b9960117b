/*
 * Marks as dropped those pieces of a section between two operands that lead nowhere: overlaps,
 * ways there and back, what hangs on a ring, and dead ends. The passes count how many pieces meet
 * at a node, look for free ends, where that is one, and go inwards from there, since a dropped
 * piece may leave the node behind it free in turn. ComesBack and its helpers tell which pieces
 * along two walls have to stay. Indexes into pieces_ are held throughout a pass, so its size and
 * order must not change, and lists made earlier need a test of isDropped.
 */
#include "VyrPieceSifter.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "VyrDomain.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrFewList.h"
#include "VyrFlatBorder.h"
#include "VyrJointSides.h"
#include "VyrSurface.h"
#include "VyrUnitedSets.h"

// One and the same other piece has to pass all three samples within reach; several that cover a
// part each do not count. From 2 to 4 the samples are at 2.2, 3 and 3.8.
bool VyrPieceSifter::HasAnotherBeside(const Piece& piece, const VyrBoxTree& tree) const {
  const double reach = nodes_.GetReachAcross(operands_.GetWidestGap());
  const VyrMathPoint middle = piece.GetMiddle();
  // What passes all samples passes the middle as well, so a search around that point is enough to
  // find the candidates.
  return std::ranges::any_of(tree.Find({middle, middle}, reach), [&](int i) {
    const Piece& other = pieces_[i];
    if (&other == &piece || other.isDropped) return false;
    return std::ranges::all_of(std::array{0.1, 0.5, 0.9}, [&](double ratio) {
      const VyrMathPoint point = piece.curve->EvalPoint({std::lerp(piece.from, piece.to, ratio), piece.curve});
      return other.Passes(point, reach);
    });
  });
}

namespace {
// What lies on a joint may run on the other side of its gap, beside a narrow sheet on whose edges it ends.
bool RunsBesideSheet(const VyrContactPiece& piece, int k, const VyrContactSide& start, const VyrContactSide& end) {
  // Both ends are on the face, yet the middle of the piece, taken to the parameters of its
  // surface, falls outside its border.
  return std::ranges::any_of(piece.others[k], [&](const VyrWayInFace& way) {
    VyrSurParam at;
    way.face->GetSurface()->GetParam(piece.GetMiddle(), at);
    return start.IsOn(way.face) && end.IsOn(way.face) &&
           !VyrFaceBorder::Get(way.face)->GetFlatBorder().IsInside({at.GetU(), at.GetV()});
  });
}
}  // namespace

// Where the ends lie across a face of operand k, that alone decides for k, and the other faces the
// piece runs in are not asked.
bool VyrPieceSifter::PartsFace(const Piece& piece) const {
  const VyrContactNode &start = nodes_[piece.nodes[0]], &end = nodes_[piece.nodes[1]];
  const auto staysOn = [&](const VyrContactSide& side) {
    return side.edge && !side.vertex && piece.StaysOnEdge(*side.edge, resolution_);
  };
  return std::ranges::any_of(std::array{0, 1}, [&](int k) {
    const VyrContactSide &from = start.sides[k], &to = end.sides[k];
    if (operands_.LieAcrossFace(k, start, end)) {
      const bool isBeside = VyrGetGapOf(piece.supports[k]) > resolution_ && RunsBesideSheet(piece, k, from, to);
      // A piece that stays on the edge where one of its ends lies follows the border and divides
      // nothing. An end at a vertex does not count for this.
      return !isBeside && !staysOn(from) && !staysOn(to);
    }
    // Along an edge of one face, from hole to border of another one.
    return std::ranges::any_of(piece.others[k],
                               [&](const VyrWayInFace& way) { return from.IsCornerApartFrom(to, way.face); });
  });
}

// True if the piece takes a section that already runs in a face from inside it to its border.
// `without` is the index of a piece not to be counted as that section, or -1 for none.
bool VyrPieceSifter::LeadsToBorder(const Piece& piece, const std::vector<VyrFewList<int>>& around, int without) const {
  const auto leadsOn = [&](int k, const VyrFace* face, int from, int to) {
    const auto isOnBorder = [&](int node) {
      const VyrCell* const cell = nodes_[node].sides[k].GetCell();
      return cell && cell->IsBounding(face);
    };
    // The start has to be clear of the border of the face and the end on it, so the order of the
    // nodes matters and the caller tries both.
    return !isOnBorder(from) && isOnBorder(to) && std::ranges::any_of(around[from], [&](int i) {
      return i != without && &pieces_[i] != &piece && !pieces_[i].isDropped && pieces_[i].supports[k] == face;
    });
  };
  return std::ranges::any_of(std::array{0, 1}, [&](int k) {
    const auto leadsOnIn = [&](const VyrFace* face) {
      return leadsOn(k, face, piece.nodes[0], piece.nodes[1]) || leadsOn(k, face, piece.nodes[1], piece.nodes[0]);
    };
    const VyrCell* const own = piece.supports[k];
    // The dimension is tested before the cast, as a support may also be an edge; then only the
    // faces in `others` are asked.
    return (own->GetDimension() == 2 && leadsOnIn(static_cast<const VyrFace*>(own))) ||
           std::ranges::any_of(piece.others[k], leadsOnIn, &VyrWayInFace::face);
  });
}

namespace {
// Along two walls: there and back.
bool IsTwice(const VyrContactPiece& piece) {
  return piece.branches > 1 || !piece.others[0].empty() || !piece.others[1].empty();
}
}  // namespace

bool VyrPieceSifter::ComesBack(const Piece& piece, const std::vector<VyrFewList<int>>& around, int without) const {
  return IsTwice(piece) && (PartsFace(piece) || LeadsToBorder(piece, around, without));
}

void VyrPieceSifter::DropOverlaps() {
  std::vector<int> degrees = pieces_.CountAtNodes();
  const std::vector<VyrFewList<int>> around = pieces_.FindAtNodes();
  std::optional<VyrBoxTree> tree;
  const auto isOverlap = [&](const Piece& piece, int last) {
    // This comes first: even a short or doubled piece stays if it parts a face or leads to a
    // border. The piece walked before it would go as well, so it must not serve as a reason to
    // stay.
    if (ComesBack(piece, around, last)) return false;
    // What ends within the gap leads nowhere else, either.
    if (piece.GetLength() < nodes_.GetReachAcross(operands_.GetWidestGap()) || pieces_.FindJointAlong(piece, 0) ||
        pieces_.FindJointAlong(piece, 1)) {
      return true;
    }
    if (!operands_.HasGaps()) return false;
    // Made once and only when needed. Pieces dropped later are still in it, which is why
    // HasAnotherBeside tests for them.
    if (!tree) tree = pieces_.MakeTree();
    return HasAnotherBeside(piece, *tree);
  };
  // From a free end to where the section branches, or leaves a sheet for good.
  const auto findSpur = [&](int end) {
    std::vector<int> spur;
    // The length of the spur when it last reached a free border; up to there it may go even if
    // what follows has to stay.
    std::size_t upToBorder = 0;
    for (int node = end, last = -1; degrees[node] <= 2;) {
      const auto next = std::ranges::find_if(around[node], [&](int i) { return i != last && !pieces_[i].isDropped; });
      if (next == around[node].end() || !isOverlap(pieces_[*next], last)) {
        // With three overlapping pieces, a free border behind the second and then one that has to
        // stay, the first two are given back. Without such a border the list becomes empty. A spur
        // that reaches a branching node skips this and goes as a whole.
        spur.resize(upToBorder);
        break;
      }
      last = *next;
      spur.push_back(last);
      // The comparison serves as an index: 1 if the walk came from node 0 of the piece, else 0, so
      // this is the far end.
      node = pieces_[last].nodes[pieces_[last].nodes[0] == node];
      if (operands_.IsOnFreeBorder(nodes_[node])) upToBorder = spur.size();
    }
    return spur;
  };
  for (int end = 0; end < nodes_.Size(); ++end) {
    // On a free border of a sheet the section may well end, so no spur starts there.
    if (degrees[end] != 1 || operands_.IsOnFreeBorder(nodes_[end])) continue;
    for (const int i : findSpur(end)) pieces_.DropWithPlaces(pieces_[i], degrees);
  }
}

void VyrPieceSifter::DropReturns() {
  const std::vector<VyrFewList<int>> around = pieces_.FindAtNodes();
  std::vector<int> degrees = pieces_.CountAtNodes();
  const auto returnsIn = [&](const Piece& piece, int k) {
    // The piece also lies in a face other than its support, and no shell of this operand is open.
    // With no shells at all the second test holds, too.
    return std::ranges::any_of(piece.others[k], [&](const auto& way) { return way.face != piece.supports[k]; }) &&
           std::ranges::all_of(operands_[k].shells, [](const VyrDomain* shell) { return shell->IsClosed(); });
  };
  const auto isReturn = [&](int i) {
    const Piece& piece = pieces_[i];
    // An even number of branches, but not 0.
    return !piece.isDropped && piece.branches > 0 && piece.branches % 2 == 0 &&
           (returnsIn(piece, 0) || returnsIn(piece, 1));
  };
  for (int end = 0; end < nodes_.Size(); ++end) {
    // Here pieces go during the walk, so the far node is judged by what is left: from 2 it comes
    // down to 1 and the walk goes on.
    for (int node = end; degrees[node] == 1 && !operands_.IsOnFreeBorder(nodes_[node]);) {
      const auto next = std::ranges::find_if(around[node], isReturn);
      if (next == around[node].end()) break;
      Piece& piece = pieces_[*next];
      node = piece.nodes[piece.nodes[0] == node];
      pieces_.DropWithPlaces(piece, degrees);
    }
  }
}

bool VyrPieceSifter::AreOperandsClosed() const {
  return std::ranges::all_of(std::array{0, 1}, [&](int k) {
    // An empty list would pass all_of, so it is ruled out explicitly.
    return !operands_[k].only && !operands_[k].shells.empty() &&
           std::ranges::all_of(operands_[k].shells, [](const VyrDomain* shell) { return shell->IsClosed(); });
  });
}

// Peels the section from its free ends without dropping anything. For nodes a, b and c with 1, 2
// and 3 pieces, a-b is marked, then b has 1 and b-c is marked, then c has 2 and the walk stops.
// What remains unmarked are rings and the ways between them.
std::vector<bool> VyrPieceSifter::FindHanging() const {
  const std::vector<VyrFewList<int>> around = pieces_.FindAtNodes();
  std::vector<int> degrees = pieces_.CountAtNodes();
  std::vector<bool> isHanging(pieces_.size(), false);
  for (int end = 0; end < nodes_.Size(); ++end) {
    for (int node = end; degrees[node] == 1;) {
      // Marks and counts have to change together: a count of 1 then means that one unmarked piece
      // is left, and the search needs no test for its end.
      const int last = *std::ranges::find_if(around[node], [&](int i) { return !isHanging[i]; });
      isHanging[last] = true;
      for (const int side : pieces_[last].nodes) --degrees[side];
      node = pieces_[last].nodes[pieces_[last].nodes[0] == node];
    }
  }
  return isHanging;
}

// Applies only to connected parts that have a ring. An open chain on its own stays, as do hanging
// pieces that run along two walls.
void VyrPieceSifter::DropHangingOnRings() {
  if (!AreOperandsClosed()) return;
  const std::vector<bool> isHanging = FindHanging();
  VyrUnitedSets connected(nodes_.Size());
  for (const Piece& piece : pieces_) {
    if (!piece.isDropped) connected.Unite(piece.nodes[0], piece.nodes[1]);
  }
  std::vector<bool> hasRing(nodes_.Size(), false);
  for (std::size_t i = 0; i < pieces_.size(); ++i) {
    // Any piece left over by the peeling shows that its whole connected part has a ring.
    if (!pieces_[i].isDropped && !isHanging[i]) hasRing[connected.Find(pieces_[i].nodes[0])] = true;
  }
  // Counted anew, since FindHanging has used up a copy of its own.
  std::vector<int> degrees = pieces_.CountAtNodes();
  for (std::size_t i = 0; i < pieces_.size(); ++i) {
    if (isHanging[i] && !IsTwice(pieces_[i]) && hasRing[connected.Find(pieces_[i].nodes[0])])
      pieces_.DropWithPlaces(pieces_[i], degrees);
  }
}

void VyrPieceSifter::DropDeadEnds() {
  const std::vector<VyrFewList<int>> around = pieces_.FindAtNodes();
  std::vector<int> degrees = pieces_.CountAtNodes(), open;
  for (int i = 0; i < static_cast<int>(pieces_.size()); ++i) {
    if (!pieces_[i].isDropped) open.push_back(i);
  }
  const VyrJointSides sides(contacts_);
  // Beside no edge both branches run through faces so close to each other that they part a wedge there.
  const auto partsWedge = [](const Piece& piece) {
    return piece.branches > 0 &&
           std::ranges::all_of(piece.supports, [](const VyrCell* support) { return support->GetDimension() == 2; });
  };
  // All the way from one free end to the other one.
  const auto grazes = [&](const Piece& piece) {
    // Follows the chain from both ends of the piece. Each piece on it has to graze, and both walks
    // have to end at free nodes off the free borders; a branch on the way rules it out.
    if (!operands_.HasGaps()) return false;
    const auto grazesHere = [&](const Piece& one) {
      return one.GetLength() < nodes_.GetReachAcross(operands_.GetWidestGap()) || sides.OnlyGrazesJoint(one, 0) ||
             sides.OnlyGrazesJoint(one, 1);
    };
    for (const int end : {0, 1}) {
      const Piece* last = &piece;
      int node = piece.nodes[end];
      while (degrees[node] == 2) {
        const auto next = std::ranges::find_if(
            around[node], [&](int i) { return !pieces_[i].isDropped && &pieces_[i] != last && &pieces_[i] != &piece; });
        // In a closed chain the walk comes back to the starting piece, which is left out of the
        // search, so it ends here.
        if (next == around[node].end() || !grazesHere(pieces_[*next])) return false;
        last = &pieces_[*next];
        node = last->nodes[last->nodes[0] == node];
      }
      if (degrees[node] != 1 || operands_.IsOnFreeBorder(nodes_[node])) return false;
    }
    return grazesHere(piece);
  };
  // On the border of one sheet the section may go on to where the other one ends.
  const auto endsWithFace = [&](const Piece& piece) {
    return std::ranges::any_of(std::array{0, 1}, [&](int k) {
      const int node = piece.nodes[k], other = piece.nodes[1 - k];
      // One end is free and the other goes on. The free one has to be on the border of the same
      // operand in whose face the piece runs.
      return degrees[node] == 1 && degrees[other] > 1 && std::ranges::any_of(std::array{0, 1}, [&](int operand) {
               return piece.supports[operand]->GetDimension() == 2 && operands_.IsOnFreeBorder(operand, nodes_[node]);
             });
    });
  };
  while (!open.empty()) {
    Piece& piece = pieces_[open.back()];
    open.pop_back();
    // The list may name a piece twice, or one dropped since, because whole neighbourhoods are
    // added below.
    if (piece.isDropped || piece.branches < 0) continue;
    if (degrees[piece.nodes[0]] != 1 && degrees[piece.nodes[1]] != 1) continue;
    // An odd number of branches or a wedge keeps the piece, unless the whole chain only grazes.
    if ((piece.branches % 2 == 1 || partsWedge(piece)) && !grazes(piece)) continue;
    if (endsWithFace(piece) || sides.PartsJoinedFaces(piece) || ComesBack(piece, around)) continue;
    piece.isDropped = true;
    for (const int node : piece.nodes) {
      // Counts of 1 and 2 become 0 and 1: only the second node is newly free, and its pieces are
      // looked at again, even if they were passed over before.
      if (--degrees[node] == 1) open.insert(open.end(), around[node].begin(), around[node].end());
    }
  }
}
