/*
 * Closes contact branches along edges of two operands, above all along joints whose gap is wider
 * than the resolution. FollowGaps first adds nodes where such joints meet edges of the other
 * operand, turns neighbouring nodes on a joint into candidate ways, and follows these in rounds
 * until a round adds no piece; later passes take up what is left and drop pieces that lead
 * nowhere. FollowEdgesBetweenEnds is a separate entry that leads from loose branch ends to other
 * ends, seams or corners. Both get their pieces from MakePieceInGap, which ties a stretch of an
 * edge to a face of the other operand. The steps share nodes_ and pieces_ and steer by the number
 * of pieces at a node, so those counts have to keep up with the pieces added.
 */
#include "VyrJointFollower.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <numeric>
#include <optional>
#include <utility>

#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrJointSides.h"
#include "VyrNodeLayer.h"
#include "VyrPCurve.h"
#include "VyrSurface.h"
#include "VyrVertex.h"

namespace {
// Climbs from a vertex over its edges to their faces, or from an edge straight to its faces. Edges
// around one vertex share faces, so a face is appended only if it is absent. A null cell adds
// nothing.
void AddFacesAt(VyrCell* cell, VyrListPtrVyrCell& faces) {
  if (!cell || cell->GetDimension() > 2) return;
  if (cell->GetDimension() == 2) return void(faces.AppendIfAbsent(cell));
  VyrListPtrVyrCell bounded;
  cell->GetBoundedCells(nullptr, bounded);
  for (VyrCell* const upper : bounded) AddFacesAt(upper, faces);
}

// The place lies inside a face. A gap there may hold the next face as well.
VyrListPtrVyrEdge FindBordersBeside(const VyrContactSide& side, const VyrMathPoint& point, double gap) {
  VyrListPtrVyrEdge borders;
  if (side.vertex || side.edge || !side.face) return borders;
  const auto border = VyrFaceBorder::Get(side.face);
  // The lookup is only a first choice by nearness; the distance to the edge itself decides. An
  // edge that the border uses twice is returned once.
  for (const int use : border->FindUsesNear({point, point}, gap)) {
    VyrEdge* const edge = border->GetUses()[use].edge;
    if (edge && VyrGetDistanceFrom(*edge, point) <= gap) borders.AppendIfAbsent(edge);
  }
  return borders;
}

}  // namespace

// Free-form surfaces end with their sheets: in the gap between two of them nothing has a branch.
void VyrJointFollower::AddWaysAlongGaps(int number) {
  // Groups the nodes along a joint by the faces of the other operand, in their order on the joint,
  // and makes a way of each two neighbours in a group. With nodes A, B, C on the joint, a face
  // present at all three gives A-B and B-C, while a face present only at A and C gives A-C.
  const VyrContactOperands::Operand& other = operands_[1 - number];
  for (VyrEdge* const edge : operands_[number].edges) {
    const double gap = edge->GetCurve() ? VyrGetGapOf(edge) : 0;
    if (gap <= resolution_) continue;
    std::vector<int> nodes = nodes_.FindAlong(number, *edge);
    // United nodes count as one place, so they are replaced by their main node. Sorting by number
    // is needed for unique to find the repeats; the order along the joint comes after that.
    for (int& node : nodes) node = nodes_.GetMain(node);
    std::ranges::sort(nodes);
    nodes.erase(std::ranges::unique(nodes).begin(), nodes.end());
    if (nodes.size() < 2) continue;
    std::ranges::stable_sort(nodes, {}, [&](int node) { return VyrFindFootOn(*edge, nodes_[node].point).GetParam(); });
    // Nodes on each, and whether one is there only where the face touches what the node lies on.
    struct Along {
      std::vector<int> nodes;
      std::vector<bool> touch;
    };
    std::unordered_map<const VyrCell*, Along> onFaces;  // only looked up
    for (const int node : nodes) {
      VyrListPtrVyrCell faces;
      const VyrContactSide& side = nodes_[node].sides[1 - number];
      AddFacesAt(side.GetCell(), faces);
      for (VyrEdge* const border : FindBordersBeside(side, nodes_[node].point, gap)) AddFacesAt(border, faces);
      // Faces up to this count belong to the node itself, later ones come only from edges it
      // passes. With own = 2 and one more face from a pass, the third is marked as a touch. A face
      // found both ways keeps its earlier place and is no touch.
      const int own = faces.Size();
      for (const VyrContactSide& pass : nodes_[node].passes) {
        if (pass.edge) AddFacesAt(pass.edge, faces);
      }
      for (int i = 1; i <= faces.Size(); ++i) {
        onFaces[faces[i]].nodes.push_back(node);
        onFaces[faces[i]].touch.push_back(i > own);
      }
    }
    VyrMathBox box;
    edge->GetBoundingBox(box);
    // Going through the tree and not through the map keeps the order of the ways independent of
    // pointer values. The tree counts faces from 0, the list from 1. A face without nodes gets an
    // empty entry here, for which the inner loop does nothing.
    for (const int i : other.faceTree.Find(box, gap + resolution_)) {
      const auto& [along, touch] = onFaces[other.faces[i + 1]];
      for (std::size_t k = 1; k < along.size(); ++k) {
        contacts_.waysInGaps.push_back({number,
                                        {along[k - 1], along[k]},
                                        {nodes_[along[k - 1]].point, nodes_[along[k]].point},
                                        true,
                                        {touch[k - 1], touch[k]}});
      }
    }
  }
}

void VyrJointFollower::AddNodesInGaps(int number) {
  // Counted once for the operand: nodes added on the way get degree 0 by the resize below and so
  // stay open for the joints that follow.
  std::vector<int> degrees = pieces_.CountAtNodes();
  for (VyrEdge* const joint : operands_[number].edges) {
    if (!joint->GetCurve() || VyrGetGapOf(joint) <= resolution_) continue;
    degrees.resize(nodes_.Size(), 0);  // one added here may be at a corner of the next joint
    std::vector<int> open = nodes_.FindAlong(number, *joint);
    // Leaves out nodes united into another one and those where two or more pieces meet already,
    // since a branch leads on from there. What remains are loose ends and places that nothing
    // reaches.
    std::erase_if(open, [&](int node) { return nodes_[node].main >= 0 || degrees[node] > 1; });
    const auto getFoot = [&](int node) { return VyrFindFootOn(*joint, nodes_[node].point).GetParam(); };
    std::ranges::stable_sort(open, {}, getFoot);
    for (std::size_t i = 1; i < open.size(); ++i) AddNodesBetween(number, joint, open[i - 1], open[i]);
  }
}

std::vector<int> VyrJointFollower::AddNodesBetween(int number, VyrEdge* joint, int from, int to) {
  // Adds nodes on the joint where an edge between the faces of the two given nodes comes within
  // its gap, and returns their numbers. The foot of the first node must come before that of the
  // second along the joint, or the range check below refuses every place.
  std::vector<int> added;
  const VyrContactSide &start = nodes_[from].sides[1 - number], &end = nodes_[to].sides[1 - number];
  // Only two places inside different faces have an edge to be crossed between them. These
  // references into nodes_ are not read again once the loop below begins to add nodes.
  if (start.edge || end.edge || start.vertex || end.vertex || !start.face || !end.face || start.face == end.face)
    return added;
  const VyrEdgeCurve* const curve = joint->GetCurve();
  const double first = VyrFindFootOn(*joint, nodes_[from].point).GetParam(),
               last = VyrFindFootOn(*joint, nodes_[to].point).GetParam();
  VyrListPtrVyrCell between;
  start.face->GetCommonCells(end.face, between, 1);
  for (VyrCell* const cell : between) {
    auto* const edge = static_cast<VyrEdge*>(cell);
    if (VyrGetGapOf(edge) > VyrContactOperands::kTightGap * resolution_) continue;  // where joints cross all ends unite
    constexpr int kSteps = 20;  // an edge across the joint needs few
    // Projects back and forth between joint and edge, from the middle of the stretch, until both
    // points settle where the curves are closest nearby. For straight lines that cross at 45
    // degrees each round halves the distance left, so 20 rounds reduce it to about a millionth; at
    // a right angle one round is enough.
    VyrMathPoint place = curve->EvalPoint({std::midpoint(first, last), curve}), beside;
    for (int i = 0; i < kSteps; ++i) {
      beside = VyrGetFootOn(*edge, place);
      place = VyrGetFootOn(*joint, beside);
    }
    const VyrCrvParam at = VyrFindFootOn(*joint, place);
    // A foot at or beyond one of the two nodes is no place between them, and would only repeat a
    // node or leave the stretch.
    if (at.GetParam() <= first || at.GetParam() >= last) continue;
    if (place.DistanceTo(beside) > VyrGetGapOf(joint) + resolution_) continue;
    VyrContactSide sides[2];
    sides[number] = operands_.MakeSide(joint, place, at);
    sides[1 - number] = operands_.MakeSide(edge, beside);
    added.push_back(nodes_.AddApart(place, sides[0], sides[1]));
    nodes_[added.back()].isPlace = false;
  }
  return added;
}

void VyrJointFollower::FollowGaps() {
  // Nodes come before ways for both operands, because the ways are built from the nodes found
  // along the joints. The table of known pieces below is also made for the number of nodes reached
  // by then.
  for (const int k : {0, 1}) AddNodesInGaps(k);
  for (const int k : {0, 1}) AddWaysAlongGaps(k);
  if (contacts_.waysInGaps.empty()) return;
  // Short ones first: the branch may pass the face across the gap between two of its stretches on this one.
  std::ranges::stable_sort(contacts_.waysInGaps, {},
                           [](const VyrWayInGap& way) { return way.points[0].DistanceTo(way.points[1]); });
  // FollowOrWait compares the two: the first leaves out some pieces as unusual, the second tells
  // how many there are at a node in all.
  std::vector<int> degrees = pieces_.CountUsualAtNodes(), counts = pieces_.CountAtNodes();
  // Pieces from this index on were added here; only those are looked at by the last two steps.
  const std::size_t first = pieces_.size();
  PiecesByPlace known(nodes_.Size());
  for (int i = 0; i < static_cast<int>(pieces_.size()); ++i) known.Add(i, pieces_[i]);
  // A copy, as the rounds below erase from it, while CloseCommonRegions and GoOnFromEnds go
  // through the whole list again.
  std::vector<VyrWayInGap> ways = contacts_.waysInGaps;
  std::size_t before;
  do {
    before = pieces_.size();
    // A way stays only while it has to wait for something to reach one of its ends. A round that
    // adds a piece also removes the way it came from, so the list shrinks and the loop ends.
    std::erase_if(ways, [&](const VyrWayInGap& way) { return !FollowOrWait(way, known, counts, degrees); });
  } while (pieces_.size() > before);
  FollowToEmptyCorners(ways, known, degrees);
  CloseCommonRegions(known, degrees);
  GoOnFromEnds(known, degrees);
  // Nodes may have been united above, and the steps that follow compare and count nodes by the
  // numbers stored in the pieces.
  pieces_.UseMainNodes();
  VyrNodeLayer(contacts_).BeginAtJoinedVertices(first);
  DropFreeWays(first, degrees);
}

VyrListPtrVyrFace VyrJointFollower::FindAllFacesAlong(const Piece& piece, int operand) const {
  const double gap = std::max(operands_.GetWidestGap(), resolution_);
  VyrListPtrVyrFace faces = VyrJointSides(contacts_).FindFacesAlong(piece, operand, gap);
  for (const VyrWayInFace& way : piece.others[operand]) faces.Append(way.face);
  for (VyrCell* const cell : piece.along[operand]) faces.Append(operands_.GetFacesAt(operand, cell));
  // FindOpenRegions toggles a region once for each face in this list. A face listed twice would
  // cancel itself there and hide an open region.
  faces.RemoveDuplicates();
  return faces;
}

std::vector<std::vector<int>> VyrJointFollower::FindOpenRegions() const {
  // A region is a pair of faces, one of each operand, that lie on the same surface. For each main
  // node the result lists the regions with an odd number of pieces ending there, which are those
  // whose border is not closed yet.
  std::vector<std::vector<int>> openAt(nodes_.Size());
  std::map<std::pair<const VyrFace*, const VyrFace*>, int> regions;  // only looked up
  for (const Piece& piece : pieces_) {
    if (piece.isDropped) continue;
    const VyrListPtrVyrFace others = FindAllFacesAlong(piece, 1);
    for (const VyrFace* const face : FindAllFacesAlong(piece, 0)) {
      for (const VyrFace* const other : others) {
        if (!face->GetSurface()->IsSameSurface(other->GetSurface())) continue;
        // The map's size before the insertion is the new number, so pairs get 0, 1, 2 in the order
        // they are met, and a pair seen before keeps its number.
        const int region = regions.try_emplace({face, other}, static_cast<int>(regions.size())).first->second;
        // An even number of pieces leads there and on.
        for (const int node : piece.nodes) {
          std::vector<int>& open = openAt[nodes_.GetMain(node)];
          // The first piece at a node enters the region, the second removes it, a third enters it
          // again. A piece that starts and ends at one node toggles twice and leaves nothing open.
          if (std::erase(open, region) == 0) open.push_back(region);
        }
      }
    }
  }
  return openAt;
}

void VyrJointFollower::CloseCommonRegions(PiecesByPlace& known, std::vector<int>& degrees) {
  std::vector<std::vector<int>> openAt = FindOpenRegions();
  // Each way is taken as a copy, so clearing isGuess below does not change the stored one. With it
  // cleared, AddPieceAlong no longer asks whether the piece parts joined faces: the region open at
  // both ends is reason enough.
  for (VyrWayInGap way : contacts_.waysInGaps) {
    const int nodes[] = {nodes_.GetMain(way.nodes[0]), nodes_.GetMain(way.nodes[1])};
    if (nodes[0] == nodes[1] || openAt[nodes[0]].empty() || openAt[nodes[1]].empty()) continue;
    const auto isCommon = [&](int region) { return std::ranges::count(openAt[nodes[1]], region) > 0; };
    if (std::ranges::none_of(openAt[nodes[0]], isCommon)) continue;
    way.isGuess = false;
    const std::size_t before = pieces_.size();
    FollowJoint(way, nodes, known, degrees);
    // Nothing was added, so the regions stay open for another way.
    if (pieces_.size() == before) continue;
    std::vector<int> closed;
    // The common regions are copied out first, because isCommon reads the list of the second node,
    // which the next line changes. With {2, 5} and {5, 7} open, region 5 is closed and {2} and {7}
    // remain.
    std::ranges::copy_if(openAt[nodes[0]], std::back_inserter(closed), isCommon);
    for (const int node : nodes) std::erase_if(openAt[node], [&](int i) { return std::ranges::count(closed, i) > 0; });
  }
}

void VyrJointFollower::GoOnFromEnds(PiecesByPlace& known, std::vector<int>& degrees) {
  for (VyrWayInGap way : contacts_.waysInGaps) {
    const int nodes[] = {nodes_.GetMain(way.nodes[0]), nodes_.GetMain(way.nodes[1])};
    // Picks the loose end. Degrees 1 and 3 give end 0, degrees 3 and 1 give end 1. With 1 and 1
    // the other end has fewer than two pieces, and the way is left out. A loose end on a free
    // border may stay one, as the sheet ends there.
    const int end = degrees[nodes[0]] == 1 ? 0 : 1;
    if (degrees[nodes[end]] != 1 || degrees[nodes[1 - end]] < 2 || operands_.IsOnFreeBorder(nodes_[nodes[end]]))
      continue;
    way.isGuess = false;
    FollowJoint(way, nodes, known, degrees);
  }
}

void VyrJointFollower::FollowToEmptyCorners(const std::vector<VyrWayInGap>& ways, PiecesByPlace& known,
                                            std::vector<int>& degrees) {
  // The ways given here still wait, since nothing usable led to one of their ends. They are
  // followed on trial: a corner so far empty needs one piece in and another out.
  const std::size_t first = pieces_.size();
  for (const VyrWayInGap& way : ways) {
    const int nodes[] = {nodes_.GetMain(way.nodes[0]), nodes_.GetMain(way.nodes[1])};
    if (nodes[0] != nodes[1] && !way.touches[0] && !way.touches[1]) FollowJoint(way, nodes, known, degrees);
  }
  // Checked only after all ways had their turn, since the piece that leads on from a corner may be
  // added later than the one that leads to it.
  for (std::size_t i = first; i < pieces_.size(); ++i) {
    if (std::ranges::any_of(pieces_[i].nodes, [&](int node) { return degrees[node] == 1; }))
      pieces_.DropWithPlaces(pieces_[i], degrees);
  }
}

bool VyrJointFollower::FollowOrWait(const VyrWayInGap& way, PiecesByPlace& known, std::vector<int>& counts,
                                    std::vector<int>& degrees) {
  // Returns true if the way is to be tried again in a later round, and false if it is done with,
  // be it followed, refused or replaced by uniting its nodes.
  const int nodes[] = {nodes_.GetMain(way.nodes[0]), nodes_.GetMain(way.nodes[1])};
  // Nothing leads yet from where a face only touches the node.
  const auto getDegree = [&](int end) {
    const int node = nodes[end];
    if (way.touches[end]) return 0;
    // Where more faces meet than pieces, another branch may still start, so the node counts as a
    // loose end. With degree 2, two pieces and three faces the result is 1.
    return degrees[node] > 1 && counts[node] < pieces_.CountFacesAt(node) ? 1 : degrees[node];
  };
  // The braces matter: minmax over a list returns values, while the form with two arguments would
  // return references to temporaries that are gone after this line.
  const auto [least, most] = std::minmax({getDegree(0), getDegree(1)});
  // Between sheets on both sides of what they meet the joint leads on, whatever else is there.
  if (nodes[0] == nodes[1] || (most > 1 && !way.isGuess)) return false;
  // Several pieces meet at one end and nothing leads to the other. A later round may bring a piece
  // there, which makes the way one between a loose end and a junction.
  if (most > 1 && least == 0) return true;
  const std::size_t before = pieces_.size();
  const bool isFollowed = FollowJoint(way, nodes, known, degrees);
  // Raised only for a new piece; a joint found to be followed already changes no count.
  for (const int node : nodes) counts[node] += pieces_.size() > before;
  if (isFollowed) return false;
  // Where a branch passes beside a corner or squarely over the gap, no joint leads from one to the other.
  const double apart = nodes_[nodes[0]].point.DistanceTo(nodes_[nodes[1]].point);
  if (degrees[nodes[0]] == 1 && degrees[nodes[1]] == 1 &&
      apart <= nodes_.GetReachAcross(2 * operands_[way.operand].gap)) {
    // Each of the two loose ends brings one piece to the united place, so the node that is kept
    // has two and is no end any more.
    nodes_.UniteFar(nodes[0], nodes[1]);
    degrees[nodes[0]] = 2;
  }
  return false;
}

bool VyrJointFollower::FollowJoint(const VyrWayInGap& way, const int (&nodes)[2], PiecesByPlace& known,
                                   std::vector<int>& degrees) {
  // Returns true if one of the joints common to both nodes has been followed already or gives a
  // piece now, and false if none does. Only a new piece changes the degrees.
  const VyrListPtrVyrEdge joints = operands_.GetCommonGaps(way.operand, nodes_[nodes[0]], nodes_[nodes[1]]);
  const auto isKnown = [&](const VyrEdge* joint) {
    // IsFollowed looks only at pieces that end at its first node, so it is asked from both sides.
    // IsCutBetween finds those that run past without ending at either node.
    return IsFollowed(known, *joint, nodes[0], nodes[1]) || IsFollowed(known, *joint, nodes[1], nodes[0]) ||
           IsCutBetween(known, way.operand, *joint, nodes);
  };
  if (std::ranges::any_of(joints, isKnown)) return true;
  // The faces on both sides of the gap may tell of one way.
  const std::size_t before = pieces_.size();
  for (VyrEdge* const joint : joints) {
    const int added = AddPieceAlong(way, joint);
    if (added < 0) continue;
    known.Add(added, pieces_[added]);
    // Adding may give back the number of a piece that exists already; then the list has not grown
    // and the degrees must stay.
    for (const int node : nodes) degrees[node] += pieces_.size() > before;
    return true;
  }
  return false;
}

int VyrJointFollower::AddPieceAlong(const VyrWayInGap& way, VyrEdge* joint) {
  // Returns the number of the piece, or -1 if the edge gives none or the sheets beside it rule it
  // out. A guessed way has to pass one more test than one that is known to be needed.
  const std::optional<Piece> piece = MakePieceInGap(way, joint);
  const VyrJointSides sides(contacts_);
  if (!piece || sides.AreSheetsOnOneSide(*piece, way.operand)) return -1;
  if (way.isGuess && !sides.PartsJoinedFaces(*piece)) return -1;
  // Beside its node the edge may end at a corner of the other operand.
  for (const int end : {0, 1}) {
    const VyrMathPoint point = piece->curve->EvalPoint({end == 0 ? piece->from : piece->to, piece->curve});
    // End 0 belongs to the piece's from and end 1 to its to, as MakePieceInGap swaps nodes and
    // limits together. An end outside the reach of its node tells nothing about the node, so it is
    // not joined.
    if (!nodes_.Covers(piece->nodes[end], point)) continue;
    auto* const face = static_cast<VyrFace*>(piece->supports[1 - way.operand]);
    nodes_.Join(piece->nodes[end], 1 - way.operand, operands_.MakeSide(face, point));
  }
  return pieces_.Add(*piece);
}

void VyrJointFollower::DropFreeWays(std::size_t first, const std::vector<int>& degrees) {
  // Where a joint passes another one beside the section, a way leads from nothing to nothing.
  for (std::size_t i = first; i < pieces_.size(); ++i) {
    Piece& piece = pieces_[i];
    const auto isFree = [&](int node) { return degrees[node] == 1; };
    // A drop made earlier is kept. The degrees are not changed in this loop, so dropping one piece
    // does not turn its neighbour into a free one, and the order of the pieces has no effect on
    // this test.
    piece.isDropped |= std::ranges::all_of(
        piece.nodes, [&](int node) { return isFree(node) && !operands_.IsOnFreeBorder(nodes_[node]); });
    // What ends within the gap leads to no other place.
    const double gap = std::max(VyrGetGapOf(piece.supports[0]), VyrGetGapOf(piece.supports[1]));
    if (piece.isDropped || piece.nodes[0] == piece.nodes[1] || std::ranges::none_of(piece.nodes, isFree) ||
        piece.GetLength() >= nodes_.GetRoomInGap(gap) ||
        nodes_[piece.nodes[0]].IsOnOtherCornerThan(nodes_[piece.nodes[1]])) {
      continue;
    }
    // A short piece with a loose end is given up, and the loose node goes into the one at its
    // other end, which keeps the place where other pieces may meet.
    piece.isDropped = true;
    const int end = isFree(piece.nodes[0]) ? 0 : 1;
    nodes_.UniteFar(piece.nodes[1 - end], piece.nodes[end]);
  }
  // The loop may have united nodes, so the pieces have to take over the main numbers once more.
  pieces_.UseMainNodes();
}

bool VyrJointFollower::RunsWithEdge(int number, const VyrEdge& edge, int from, int to) const {
  const VyrEdge* const other = nodes_[from].sides[1 - number].edge;
  return operands_.HasGaps() && other && other == nodes_[to].sides[1 - number].edge &&
         VyrRunTogether(edge, *other, nodes_[from].point, nodes_[to].point, resolution_);
}

std::optional<VyrContactPiece> VyrJointFollower::FollowEdge(int number, VyrEdge& edge, int end, int to) const {
  // Returns a piece along the edge between the two nodes, or nothing if the edge leaves the other
  // operand on its way or the piece stops short of a node.
  const VyrContactSide& there = nodes_[end].sides[1 - number];
  const VyrMathPoint points[] = {nodes_[end].point, nodes_[to].point};
  const bool isOnEdge = RunsWithEdge(number, edge, end, to);
  // One point halfway is the test for the whole stretch. If the edge runs along an edge of the
  // other operand, this test is not needed, and the middle may lie in the gap beside the faces.
  const double middle =
      std::midpoint(VyrFindFootOn(edge, points[0]).GetParam(), VyrFindFootOn(edge, points[1]).GetParam());
  const VyrMathPoint point = edge.GetCurve()->EvalPoint({middle, edge.GetCurve()});
  const auto holdsMiddle = [&](const VyrFace* face) {
    VyrSurParam foot;
    // The surface must have a foot for the point, closer than the resolution, and the foot must
    // not have position 1 in the face. The list may hold a null face, which is refused first.
    return face && face->GetSurface()->GetParam(point, foot) != 0 &&
           face->GetSurface()->EvalPoint(foot).DistanceTo(point) < resolution_ &&
           VyrLocateInFace(face, foot).position != 1;
  };
  // From a seam the way may lead into either face.
  const VyrListPtrVyrFace faces =
      there.edge && !there.vertex ? operands_.GetFacesBeside(1 - number, there.edge) : VyrListPtrVyrFace{there.face};
  if (!isOnEdge && std::ranges::none_of(faces, holdsMiddle)) return std::nullopt;
  const std::optional<Piece> piece = MakePieceInGap({number, {end, to}, {points[0], points[1]}}, &edge);
  const auto isReached = [&](int node, double at) {
    return nodes_.Covers(node, piece->curve->EvalPoint({at, piece->curve}));
  };
  // The order of the conditions is needed, as isReached reads the piece. Either node may be the
  // first along the edge: from and to are matched with the nodes in the order the piece has them.
  const bool isWhole = piece && isReached(piece->nodes[0], piece->from) && isReached(piece->nodes[1], piece->to);
  return isWhole ? piece : std::nullopt;
}

// Follows edges from the places at which branches end.
class VyrJointFollower::EndFollower {
public:
  // Takes the state of the pieces once. Afterwards degrees_ stays as it is, while isOpen_ and
  // isEnd_ are cleared for ends that have been followed, so an end is not used twice.
  explicit EndFollower(VyrJointFollower& owner)
      : owner_(owner),
        degrees_(owner.pieces_.CountAtNodes()),
        isOpen_(degrees_.size()),
        isEnd_(degrees_.size()),
        lastAt_(degrees_.size()) {
    for (std::size_t i = 0; i < owner.pieces_.size(); ++i) {
      const Piece& piece = owner.pieces_[i];
      for (const int node : piece.nodes) {
        lastAt_[node] = i;
        // What both sheets of an edge tell of a way along it goes on where another piece has led there.
        const bool isLedTo = piece.branches > 1 && degrees_[piece.nodes[piece.nodes[0] == node]] == 2;
        isOpen_[node] = degrees_[node] == 1 && (piece.branches == 1 || isLedTo);
        isEnd_[node] = isOpen_[node] || (degrees_[node] == 1 && piece.branches < 0);
      }
    }
  }

  void Run() {
    for (int end = 0; end < GetCount(); ++end) {
      for (const int k : {0, 1}) {
        VyrEdge* const edge = nodes_[end].sides[k].vertex ? nullptr : nodes_[end].sides[k].edge;
        // Asked anew for each operand, because following the edge of the first one may have closed
        // the end. An end at a vertex is not followed from here.
        if (isEnd_[end] && edge) FollowFrom(k, *edge, end);
      }
    }
  }

private:
  int GetCount() const { return static_cast<int>(degrees_.size()); }
  // Nodes added since the start have higher numbers and no entry in the lists of this class, so
  // this must be asked before these are read.
  bool IsKnown(int node) const { return node < GetCount() && nodes_[node].main < 0; }

  void Add(std::initializer_list<Piece> way, int end, int other) {
    // Joins both outer places of a way. A node in the middle, such as one on a seam, is not
    // marked; it was no open end before.
    for (const Piece& piece : way) owner_.pieces_.Add(piece);
    for (const int node : {end, other}) isOpen_[node] = isEnd_[node] = false;
  }

  // Whether the piece that ends there has come from the other place along the edge: that does not lead on.
  bool ComesFrom(int other, int k, const VyrEdge& edge, int end) const {
    const Piece& piece = owner_.pieces_[lastAt_[end]];
    return std::ranges::count(piece.nodes, other) > 0 && owner_.pieces_.RunsAlongEdge(piece, k, edge);
  }

  int FindNearestEnd(int k, const VyrEdge* edge, int end) {
    // The nodes along an edge are looked up once and kept. Ends are only ever closed here, never
    // opened again, so those erased from the list need not come back. Returns -1 if no other end
    // is left.
    const auto [found, isNew] = endsOn_[k].try_emplace(edge);
    std::vector<int>& ends = found->second;
    if (isNew) ends = nodes_.FindAlong(k, *edge);
    // Nodes at seams may have come since.
    std::erase_if(ends, [&](int i) { return i >= GetCount() || !isEnd_[i]; });
    int nearest = -1;
    const auto getDistance = [&](int i) { return nodes_[i].point.DistanceTo(nodes_[end].point); };
    for (const int i : ends) {
      const bool isNearer = nearest < 0 || getDistance(i) < getDistance(nearest);
      if (i != end && isNearer && !ComesFrom(i, k, *edge, end)) nearest = i;
    }
    return nearest;
  }

  void FollowFrom(int k, VyrEdge& edge, int end) {
    const int other = FindNearestEnd(k, &edge, end);
    // An end that is not open is followed only if the edge runs along an edge of the other operand
    // up to the nearest end.
    if (!isOpen_[end] && (other < 0 || !owner_.RunsWithEdge(k, edge, end, other))) return;
    const std::optional<Piece> piece = other < 0 ? std::nullopt : owner_.FollowEdge(k, edge, end, other);
    // The direct way comes first, then the one over a seam, then over a corner. FollowOverCorner
    // reports nothing back, so whether the end is still open tells if the last attempt is needed.
    if (piece) {
      Add({*piece}, end, other);
    } else if (other < 0 || !FollowOverSeam(k, edge, end, other)) {
      FollowOverCorner(k, edge, end);
      if (isOpen_[end]) FollowToNext(k, edge, end);
    }
  }

  // Where a seam of the other operand passes; the edge may run beside that without a crossing.
  std::vector<int> FindSeamsBetween(int k, VyrEdge& edge, int end, int other) {
    const auto getFoot = [&](int node) { return VyrFindFootOn(edge, nodes_[node].point).GetParam(); };
    const bool isRising = getFoot(end) < getFoot(other);
    const int first = isRising ? end : other, last = isRising ? other : end;
    const double low = getFoot(first), high = getFoot(last);
    std::vector<int> seams = nodes_.FindOn(k, &edge);
    std::erase_if(seams, [&](int node) { return !IsKnown(node) || getFoot(node) <= low || getFoot(node) >= high; });
    // AddNodesBetween needs its nodes in rising order along the edge, which is why first and last
    // were sorted by their feet. New nodes are made only if none is known strictly between the
    // two.
    if (seams.empty()) return owner_.AddNodesBetween(k, &edge, first, last);
    // By way of any other one something leads there already.
    std::erase_if(seams, [&](int node) { return degrees_[node] > 0; });
    return seams;
  }

  // Each of the faces beside the seam tells one half of the way.
  bool FollowOverSeam(int k, VyrEdge& edge, int end, int other) {
    for (const int node : FindSeamsBetween(k, edge, end, other)) {
      const std::optional<Piece> first = owner_.FollowEdge(k, edge, end, node);
      // Both halves lead to the seam node, one from each end. Nothing is added unless both exist,
      // as half a way would only move the loose end to the seam.
      const std::optional<Piece> second = first ? owner_.FollowEdge(k, edge, other, node) : std::nullopt;
      if (!second) continue;
      Add({*first, *second}, end, other);
      return true;
    }
    return false;
  }

  void FollowOverCorner(int k, VyrEdge& edge, int end) {
    for (const VyrVertex* const corner : {edge.GetStartVertex(), edge.GetEndVertex()}) {
      for (const int node : nodes_.FindOn(k, corner)) {
        if (!IsKnown(node) || ComesFrom(node, k, edge, end)) continue;
        // The corner lies on a free border but the end does not, so a branch may stop at the
        // corner without leading on.
        const bool endsSheet = IsOnFreeBorder(k, node) && !IsOnFreeBorder(k, end);
        const std::optional<Piece> first = owner_.FollowEdge(k, edge, end, node);
        if (!first && endsSheet && FollowOverSeam(k, edge, end, node)) return;
        if (!first) continue;
        // Leading on past the corner is preferred to stopping there. If neither is possible, the
        // next node or the other vertex is tried.
        if (FollowBeyond(k, edge, *corner, node, end, *first)) return;
        // Other pieces may pass there already, or the sheet ends.
        if (degrees_[node] > 1 || endsSheet) return Add({*first}, end, node);
      }
    }
  }

  bool IsOnFreeBorder(int k, int node) const { return owner_.operands_.IsOnFreeBorder(k, nodes_[node]); }

  // From the corner, to which the first piece leads, along another edge to an end there.
  bool FollowBeyond(int k, const VyrEdge& edge, const VyrVertex& corner, int atCorner, int end, const Piece& first) {
    for (VyrEdge* const next : owner_.operands_.GetEdgesAround(k, corner)) {
      const int other = next == &edge ? -1 : FindNearestEnd(k, next, end);
      // The second piece is followed from its own end towards the corner, so both meet at that
      // node. They are added together or not at all.
      const std::optional<Piece> second = other < 0 ? std::nullopt : owner_.FollowEdge(k, *next, other, atCorner);
      if (!second) continue;
      Add({first, *second}, end, other);
      return true;
    }
    return false;
  }

  // Three may end side by side, where a touch leads between two sections: the third one goes on to the next of them.
  void FollowToNext(int k, VyrEdge& edge, int end) {
    std::vector<int> others = nodes_.FindOn(k, &edge);
    // Ends already joined still have degree 1 in degrees_ but are no ends in isEnd_. If A and B of
    // three ends side by side have been joined, C finds the nearer of these two here.
    std::erase_if(others, [&](int i) { return i == end || !IsKnown(i) || degrees_[i] != 1 || isEnd_[i]; });
    const auto nearest =
        std::ranges::min_element(others, {}, [&](int i) { return nodes_[i].point.DistanceTo(nodes_[end].point); });
    const std::optional<Piece> piece =
        nearest == others.end() ? std::nullopt : owner_.FollowEdge(k, edge, end, *nearest);
    if (piece) Add({*piece}, end, *nearest);
  }

  VyrJointFollower& owner_;
  VyrContactNodes& nodes_ = owner_.nodes_;
  // Declared before the lists that take their size from it, as members are initialised in the
  // order of declaration. nodes_ likewise needs owner_ before it.
  const std::vector<int> degrees_;
  // What only grazes an edge ends there, what lies on one may have to be reached.
  std::vector<bool> isOpen_, isEnd_;
  std::vector<std::size_t> lastAt_;                                 // the piece that ends there
  std::unordered_map<const VyrEdge*, std::vector<int>> endsOn_[2];  // only looked up
};

bool VyrJointFollower::FollowEdgesBetweenEnds() {
  const std::size_t before = pieces_.size();
  // A new follower for each call, because its counts hold only for the pieces that existed when it
  // was made.
  EndFollower(*this).Run();
  return pieces_.size() > before;
}

bool VyrJointFollower::IsFollowed(const PiecesByPlace& known, const VyrEdge& edge, int from, int to) const {
  const VyrEdgeCurve& curve = *edge.GetCurve();
  const auto findFoot = [&](const VyrMathPoint& point) { return VyrFindFootOn(edge, point).GetParam(); };
  const auto isBetween = [](double start, double at, double end) {
    // Works in both directions and counts the end but not the start. From 2 to 5 a foot at 5 is
    // between and one at 2 is not; from 5 to 2 it is the other way round.
    return (start < at && at <= end) || (end <= at && at < start);
  };
  const double start = findFoot(nodes_[from].point), end = findFoot(nodes_[to].point);
  return std::ranges::any_of(known.GetAt(from), [&](int i) {
    const Piece& piece = pieces_[i];
    if (piece.isDropped) return false;
    const VyrMathPoint middle = piece.GetMiddle();
    const int other = piece.nodes[piece.nodes[0] == from ? 1 : 0];
    const double foot = findFoot(middle), next = findFoot(nodes_[other].point);
    // What leads across the joint does not follow it, nor does what ends in its gap on another way.
    const auto getPoint = [&](double at) { return curve.EvalPoint({at, &curve}); };
    const auto getEndPoint = [&](int node) { return getPoint(findFoot(piece.GetEnd(node))); };
    const double along = getEndPoint(from).DistanceTo(getEndPoint(other)), room = nodes_.GetRoomInGap(curve.GetGap());
    // A piece whose ends, projected on the joint, are less than half its length apart runs across
    // rather than along. One that stops at another node must also get further than the room in the
    // gap.
    if (along < piece.GetLength() / 2 || (other != to && along < room)) return false;
    // It may end a little past the other node.
    return isBetween(start, foot, end) && (start < end) == (start < next) && start != next &&
           getPoint(foot).DistanceTo(middle) < room;
  });
}

void VyrJointFollower::PiecesByPlace::Add(int number, const Piece& piece) {
  for (const int node : piece.nodes) atNodes_[node].push_back(number);
  // Entries and boxes grow together, so one index means the same piece in both, and in the tree
  // built from the boxes.
  entries_.push_back({number, {piece.supports[0], piece.supports[1]}});
  const VyrCrvLimits limits({piece.from, piece.curve}, {piece.to, piece.curve});
  piece.curve->GetBoundingBox(boxes_.emplace_back(), &limits);
}

template <class Visit>
bool VyrJointFollower::PiecesByPlace::VisitNear(const VyrMathBox& box, double room, Visit visit) {
  const std::size_t added = boxes_.size() - inTree_;
  // The tree is rebuilt only when the boxes added since outnumber the square root of all. Of 100
  // boxes, 10 new ones are still searched one by one, 11 lead to a new tree. This keeps the tail
  // short without a rebuild for each piece.
  if (added * added > boxes_.size()) {
    tree_ = VyrBoxTree(boxes_);
    inTree_ = boxes_.size();
  }
  const auto isMeant = [&](int i) { return visit(entries_[i].number, entries_[i].supports); };
  if (std::ranges::any_of(tree_.Find(box, room), isMeant)) return true;
  // Boxes from here on are not in the tree yet and would be missed without this loop.
  for (std::size_t i = inTree_; i < boxes_.size(); ++i) {
    if (boxes_[i].IsIntersecting(box, room) && isMeant(static_cast<int>(i))) return true;
  }
  return false;
}

bool VyrJointFollower::IsCutBetween(PiecesByPlace& known, int number, const VyrEdge& edge,
                                    const int (&nodes)[2]) const {
  const VyrEdgeCurve& curve = *edge.GetCurve();
  const double room = nodes_.GetRoomInGap(curve.GetGap());
  const auto getPoint = [&](double at) { return curve.EvalPoint({at, &curve}); };
  const auto getRange = [&](const VyrMathPoint& first, const VyrMathPoint& last) {
    const double from = VyrFindFootOn(edge, first).GetParam(), to = VyrFindFootOn(edge, last).GetParam();
    return std::pair(std::min(from, to), std::max(from, to));
  };
  const auto [start, end] = getRange(nodes_[nodes[0]].point, nodes_[nodes[1]].point);
  if (start >= end) return false;
  const auto getPointOn = [](const Piece& piece, double at) { return piece.curve->EvalPoint({at, piece.curve}); };
  const auto cuts = [&](int i) {
    const Piece& piece = pieces_[i];
    if (piece.isDropped) return false;
    // It may end before its node, or past that.
    const auto [first, last] = getRange(nodes_[piece.nodes[0]].point, nodes_[piece.nodes[1]].point);
    const auto [from, to] = getRange(getPointOn(piece, piece.from), getPointOn(piece, piece.to));
    // Keeps what the way, the nodes of the piece and its own ends have in common. With 2 to 8, 1
    // to 5 and 3 to 6 this is 3 to 5. If no more than the room in the gap is left, the piece does
    // not count.
    const double low = std::max({start, first, from}), high = std::min({end, last, to});
    if (low >= high || getPoint(low).DistanceTo(getPoint(high)) <= room) return false;
    // One that only begins there leads away.
    return std::ranges::all_of(std::array{0.1, 0.5, 0.9},
                               [&](double ratio) { return piece.Passes(getPoint(std::lerp(low, high, ratio)), room); });
  };
  VyrMathBox box;
  const VyrCrvLimits limits({start, &curve}, {end, &curve});
  curve.GetBoundingBox(box, &limits);
  return known.VisitNear(box, room, [&](int i, const auto& supports) {
    const VyrCell* const support = supports[number];
    // The support must be the edge itself or a face it bounds. This cheap test stands before cuts,
    // which needs several projections.
    return (support == &edge || edge.IsBounding(support)) && cuts(i);
  });
}

VyrListPtrVyrFace VyrJointFollower::FindFacesAround(int number, int operand, double gap) const {
  const VyrContactNode& node = nodes_[number];
  const VyrContactSide& side = node.sides[operand];
  VyrListPtrVyrFace faces;
  // Collects faces from the edges the node passes, from borders within the gap and from the place
  // itself. Only the way through a vertex removes repeats, so callers have to bear a face listed
  // twice, or a null one if the side has no face.
  for (const VyrContactSide& pass : node.passes) {
    if (pass.edge) faces.Append(operands_.GetFacesBeside(operand, pass.edge));
  }
  for (VyrEdge* const border : FindBordersBeside(side, node.point, gap))
    faces.Append(operands_.GetFacesBeside(operand, border));
  if (!side.vertex) {
    faces.Append(side.edge ? operands_.GetFacesBeside(operand, side.edge) : VyrListPtrVyrFace{side.face});
    return faces;
  }
  for (const VyrEdge* const around : operands_.GetEdgesAround(operand, *side.vertex))
    faces.Append(operands_.GetFacesBeside(operand, around));
  faces.RemoveDuplicates();
  return faces;
}

std::vector<VyrFace*> VyrJointFollower::FindFacesOnWay(const int (&nodes)[2], int operand, const VyrEdge& edge,
                                                       const VyrMathPoint& middle) const {
  const double gap = VyrGetGapOf(&edge);
  const VyrListPtrVyrFace others = FindFacesAround(nodes[1], operand, gap);
  std::vector<VyrFace*> faces;
  // A face can carry the piece only if it is present at both nodes.
  std::ranges::copy_if(FindFacesAround(nodes[0], operand, gap), std::back_inserter(faces),
                       [&](VyrFace* face) { return face && others.Locate(face); });
  const auto locate = [&](const VyrFace* face) {
    VyrSurParam at;
    face->GetSurface()->GetParam(middle, at);
    return VyrLocateBesideGaps(face, at).position;
  };
  // A node at a seam stands for the way up to that, too.
  const auto isBesideSeam = [&](const VyrFace* face) {
    return std::ranges::any_of(nodes, [&](int node) {
      const VyrEdge* const seam = nodes_[node].sides[operand].edge;
      return seam && seam->IsBounding(face) && operands_.GetFacesBeside(operand, seam).Size() > 1 &&
             VyrGetDistanceFrom(*seam, middle) < nodes_.GetRoomInGap(gap);
    });
  };
  // Both nodes may lie on a joint of the operand that the edge passes on one side: it runs in the face there. Or they
  // lie on both sides of a notch.
  std::erase_if(faces, [&](const VyrFace* face) { return locate(face) == 1 && !isBesideSeam(face); });
  // Faces with the lowest position are tried first, and equal ones keep their order, as
  // MakePieceInGap takes the first face that works.
  std::ranges::stable_sort(faces, {}, locate);
  return faces;
}

double VyrJointFollower::GetGapAtCorners(const int (&nodes)[2], int operand) const {
  // Stays 0 if neither node is at a vertex of the operand; otherwise the wider of the gaps around
  // the corners counts.
  double gap = 0;
  for (const int node : nodes) {
    const VyrVertex* const corner = nodes_[node].sides[operand].vertex;
    if (corner) gap = std::max(gap, operands_.GetGapAround(operand, *corner));
  }
  return gap;
}

std::optional<VyrContactPiece> VyrJointFollower::MakePieceInGap(const VyrWayInGap& way, VyrEdge* edge) const {
  const int nodes[] = {nodes_.GetMain(way.nodes[0]), nodes_.GetMain(way.nodes[1])};
  const auto findFoot = [&](const VyrMathPoint& point) { return VyrFindFootOn(*edge, point).GetParam(); };
  const double whole[] = {findFoot(nodes_[nodes[0]].point), findFoot(nodes_[nodes[1]].point)};
  // Puts the ends in rising order along the edge, whatever the direction of the way. Nodes at 9
  // and 2 give first = 1 and last = 0.
  const int first = whole[0] < whole[1] ? 0 : 1, last = 1 - first;
  // Towards a corner the branch may turn away before.
  const double inner[] = {std::max(whole[first], findFoot(way.points[first])),
                          std::min(whole[last], findFoot(way.points[last]))};
  if (inner[0] >= inner[1]) return std::nullopt;
  const VyrEdgeCurve* const own = edge->GetCurve();
  const VyrMathPoint middle = own->EvalPoint({std::midpoint(whole[0], whole[1]), own});
  for (VyrFace* const face : FindFacesOnWay(nodes, 1 - way.operand, *edge, middle)) {
    const auto tie = [&](double from, double to, double gap) {
      return TieToSurface(edge, face, {{from, own}, {to, own}}, gap);
    };
    // Exactly one result is wanted, since none or several mean that the edge does not stay with
    // the face throughout. The whole stretch is tried first, then the inner one, then the whole
    // again with the gap of the corners added.
    std::vector<Tied> all = tie(whole[first], whole[last], own->GetGap());
    if (all.size() != 1) all = tie(inner[0], inner[1], own->GetGap());
    // The corner of several sheets may be wider than the gap of any joint there.
    if (all.size() != 1) all = tie(whole[first], whole[last], own->GetGap() + GetGapAtCorners(nodes, way.operand));
    if (all.size() != 1) continue;
    VyrEdgeCurve* const curve = all.front().curve;
    Piece piece{curve, 0, 0, {nodes[first], nodes[last]}, {}, {}};
    piece.from = curve->ConvertParam(all.front().limits.GetLow(), curve).GetParam();
    piece.to = curve->ConvertParam(all.front().limits.GetHigh(), curve).GetParam();
    // The tied curve may run against the edge. Limits and nodes are swapped together, so that from
    // always belongs to the first node of the piece.
    if (piece.from > piece.to) {
      std::swap(piece.from, piece.to);
      std::swap(piece.nodes[0], piece.nodes[1]);
    }
    piece.supports[way.operand] = edge;
    piece.supports[1 - way.operand] = face;
    piece.pcurves[way.operand] = edge->GetPCurve(operands_.GetFacesBeside(way.operand, edge)[1]);
    piece.pcurves[1 - way.operand] = all.front().pcurve;
    return piece;
  }
  return std::nullopt;
}
