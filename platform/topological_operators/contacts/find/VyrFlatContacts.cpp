/*
 * Finds the straight pieces along which the flat faces of two operands meet, each running between
 * two nodes held in nodes_. Run lets nodes_ find the places, joins those that two faces share into
 * pieces, and then looks for nodes that belong on further cells. Once such a step changes a node,
 * the pieces are thrown away and built afresh. Pieces between the same two nodes are merged, so
 * that one carries the supporting cells of both operands. piecesBetween_ holds indices into
 * pieces_, which fit only until SettleDetours closes the gaps. Throughout, k is 0 for the first
 * operand and 1 for the second.
 */
#include "VyrFlatContacts.h"

#include <algorithm>
#include <cmath>

#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrMathSegment.h"
#include "VyrPlane.h"

// models_ is taken from nodes_, so nodes_ has to be declared ahead of it: members are initialised
// in the order of their declaration.
VyrFlatContacts::VyrFlatContacts(double resolution)
    : resolution_(resolution), nodes_(resolution), models_(nodes_.GetModels()) {}

bool VyrFlatContacts::Run(const VyrFlatNodes::Operand& first, const VyrFlatNodes::Operand& second) {
  if (!nodes_.Find(first, second)) return false;
  // The steps in the condition are joined by ||, so a later one runs only if those before it
  // reported no change, and the first change starts over. Detours that are merely dropped don't
  // count as a change.
  do {
    pieces_.clear();
    piecesBetween_.clear();
    MakePieces();
  } while (SettleDetours() || MeetTouchedFaces() || MeetAlongEdges() || nodes_.MeetFacesAlongEdges());
  return true;
}

// What runs along an edge is there for the faces on both sides of it, so that it comes first.
void VyrFlatContacts::MakePieces() {
  nodes_.VisitShared([&](const std::pair<int, int>& faces, const std::vector<int>& nodes) {
    // One common node is a mere touch and gives no piece. Two are joined at once; with more it has
    // to be found out which are neighbours.
    if (nodes.size() == 2) AddPiece(faces, nodes[0], nodes[1], false);
    if (nodes.size() <= 2) return;
    // A closed ring has as many links as nodes: four nodes round a common square have four links
    // and make a rim. Three nodes in a row have two at most, and the gaps are filled along their
    // line.
    const Pairs alongEdges = FindLinksAlongEdges(faces, nodes);
    // All round the common part.
    const bool isRim = alongEdges.size() >= nodes.size();
    for (const auto& [start, end] : alongEdges) AddPiece(faces, start, end, isRim);
    if (!isRim) MakePiecesAlongLine(faces, nodes, alongEdges);
  });
}

// Groups the nodes by the border edge they lie on, orders each group along its edge and links
// neighbours. Nodes 5, 2 and 9 in this order on an edge give (2, 5) and (2, 9).
VyrFlatContacts::Pairs VyrFlatContacts::FindLinksAlongEdges(const std::pair<int, int>& faces,
                                                            const std::vector<int>& nodes) const {
  Pairs found;
  for (const int k : {0, 1}) {
    const Cell face{2, k == 0 ? faces.first : faces.second};
    std::map<int, std::vector<int>> nodesOf;
    for (const int node : nodes) {
      for (const int edge : nodes_.GetEdgesAt(k, node)) {
        if (models_[k].IsOn({1, edge}, face)) nodesOf[edge].push_back(node);
      }
    }
    for (auto& [edge, along] : nodesOf) {
      std::ranges::stable_sort(along, {},
                               [&, on = edge](int node) { return models_[k].FindFoot(on, nodes_[node].point); });
      // The smaller number comes first, so that a link found on edges of both faces gives equal
      // pairs and is counted once. The test for a rim relies on that count.
      for (std::size_t i = 1; i < along.size(); ++i) found.push_back(std::minmax(along[i - 1], along[i]));
    }
  }
  std::ranges::sort(found);
  found.erase(std::ranges::unique(found).begin(), found.end());
  return found;
}

void VyrFlatContacts::MakePiecesAlongLine(const std::pair<int, int>& faces, std::vector<int> nodes,
                                          const Pairs& alongEdges) {
  // Faces in one plane may meet along a bent border, which is no line: what edges connect needs no further piece.
  std::map<int, int> parents;
  // A node without an entry in parents stands for its group; the others lead to it step by step.
  const auto findFirst = [&](int node) {
    for (auto next = parents.find(node); next != parents.end(); next = parents.find(node)) node = next->second;
    return node;
  };
  for (const auto& [start, end] : alongEdges) {
    if (const int a = findFirst(start), b = findFirst(end); a != b) parents[b] = a;
  }
  // The longest stretch from the front or back node gives the direction, because small offsets of
  // the nodes turn a long one least.
  VyrMathVector way;
  for (const int a : nodes) {
    for (const int b : {nodes.front(), nodes.back()}) {
      const VyrMathVector between = nodes_[a].point - nodes_[b].point;
      if (between.Norm() > way.Norm()) way = between;
    }
  }
  std::ranges::stable_sort(nodes, {}, [&](int node) { return (nodes_[node].point - VyrMathO) * way; });
  for (std::size_t i = 1; i < nodes.size(); ++i) {
    // With A, B and C in a row and an edge linking B to C, only A to B is added.
    if (findFirst(nodes[i - 1]) != findFirst(nodes[i])) AddPiece(faces, nodes[i - 1], nodes[i], false);
  }
}

// On each operand the piece is carried by an edge of the face that holds both nodes, or else by
// the face itself. If a piece between these nodes is known already, the new supports are merged
// into it.
void VyrFlatContacts::AddPiece(const std::pair<int, int>& faces, int start, int end, bool isRim) {
  Piece piece{{start, end}, {}, isRim};
  for (const int k : {0, 1}) {
    const VyrMathPoint from = nodes_.GetPointOn(start, k), middle = from + (nodes_.GetPointOn(end, k) - from) * 0.5;
    const int number = k == 0 ? faces.first : faces.second;
    const VyrFlatModel::Face& face = models_[k].faces[number];
    const int edge = FindEdgeBetween(k, number, start, end);
    piece.faces[k] = number;
    piece.cells[k].push_back(edge < 0 ? Cell{2, number} : Cell{1, edge});
    // A face may have a notch or a hole between two nodes on its border, so the middle has to lie
    // in it. A triangle has neither, and along an edge there is nothing to test.
    if (edge < 0 && !face.isTriangle && !models_[k].Contains(number, middle)) return;
  }
  const auto [known, isNew] =
      piecesBetween_.try_emplace({std::min(start, end), std::max(start, end)}, static_cast<int>(pieces_.size()));
  if (isNew) return pieces_.push_back(piece);
  Piece& there = pieces_[known->second];
  // A rim needs the two faces it runs round, so they replace those of an earlier plain piece. A
  // rim that is there already keeps its own.
  if (isRim && !there.isRim) {
    there.isRim = true;
    std::ranges::copy(piece.faces, there.faces);
  }
  for (const int k : {0, 1}) AddSupport(there, k, piece.cells[k].front());
}

int VyrFlatContacts::FindEdgeBetween(int k, int face, int start, int end) const {
  for (const int edge : nodes_.GetEdgesAt(k, start)) {
    if (models_[k].IsOn({1, edge}, {2, face}) && nodes_.IsOn(k, end, {1, edge})) return edge;
  }
  return -1;
}

// Keeps the lowest cells: with face 4 known, its edge 7 takes its place, while a face that neither
// borders is added at the end. A face whose edge is known already adds nothing.
void VyrFlatContacts::AddSupport(Piece& piece, int k, const Cell& cell) const {
  for (Cell& known : piece.cells[k]) {
    if (models_[k].IsOn(known, cell)) return;
    if (!models_[k].IsOn(cell, known)) continue;
    known = cell;
    return;
  }
  piece.cells[k].push_back(cell);
}

// Looks for a node with exactly two pieces whose far ends are also joined directly, with the node
// nearer to that straight piece than the resolution. Such a node is either led onto the cells of
// the straight piece or given up together with its two pieces.
bool VyrFlatContacts::SettleDetours() {
  bool isAnyNew = false;
  std::vector<VyrFewList<int>> around(nodes_.Size());
  for (int i = 0; i < static_cast<int>(pieces_.size()); ++i) {
    for (const int node : pieces_[i].nodes) around[node].push_back(i);
  }
  std::vector<bool> isDropped(pieces_.size(), false);
  for (int node = 0; node < nodes_.Size(); ++node) {
    if (around[node].size() != 2) continue;
    // Two edges that cross go on there.
    if (nodes_[node].cells[0].dimension == 1 && nodes_[node].cells[1].dimension == 1) continue;
    int ends[2];
    for (const int k : {0, 1}) {
      const int(&nodes)[2] = pieces_[around[node][k]].nodes;
      ends[k] = nodes[nodes[0] == node ? 1 : 0];
    }
    const auto straight = piecesBetween_.find({std::min(ends[0], ends[1]), std::max(ends[0], ends[1])});
    if (ends[0] == ends[1] || straight == piecesBetween_.end() || isDropped[straight->second]) continue;
    const VyrMathPoint &start = nodes_[ends[0]].point, &end = nodes_[ends[1]].point, &point = nodes_[node].point;
    if (DistanceMinToSegment(point, start, end) >= resolution_) continue;
    // Where one operand goes right through the other, the node is a real crossing and has to stay.
    if (PassesThrough(node)) {
      isAnyNew |= ComeOnAll(node, pieces_[straight->second]);
      continue;
    }
    nodes_.Replace(node, ends[0]);
    for (const int piece : around[node]) isDropped[piece] = true;
    pieces_[straight->second].isRim = false;
    // The far ends forget the dropped pieces, so that nodes later in this loop are judged by what
    // is left.
    for (const int k : {0, 1}) {
      around[ends[k]].EraseIf([&](int piece) { return piece == around[node][k]; });
    }
  }
  std::vector<Piece> kept;
  for (std::size_t i = 0; i < pieces_.size(); ++i) {
    if (!isDropped[i]) kept.push_back(pieces_[i]);
  }
  pieces_ = kept;
  return isAnyNew;
}

// Asks whether the edge or corner at the node reaches beyond the other operand's face on both
// sides. Heights of 5 and -3 with a reach of 1 pass through; 5 and -0.5 only touch.
bool VyrFlatContacts::PassesThrough(int node) const {
  const double reach = VyrContactNodes::kReach * resolution_;
  for (const int k : {0, 1}) {
    const Cell &own = nodes_[node].cells[k], &other = nodes_[node].cells[1 - k];
    if (own.dimension == 2 || other.dimension != 2) continue;
    const VyrMathPlane& plane = *models_[1 - k].faces[other.number].plane;
    double low = 0, high = 0;
    const auto look = [&](const VyrMathPoint& point) {
      const double height = (point - plane.GetOrigin()) * plane.GetNormal();
      low = std::min(low, height);
      high = std::max(high, height);
    };
    if (own.dimension == 1) std::ranges::for_each(models_[k].edges[own.number].ends, look);
    // A corner has no extent of its own, so the corners of the faces round it are measured
    // instead.
    for (const int face : own.dimension == 0 ? models_[k].GetFacesAround(own) : Numbers()) {
      for (const int corner : models_[k].faces[face].corners) look(models_[k].corners[corner].point);
    }
    if (low < -reach && high > reach) return true;
  }
  return false;
}

bool VyrFlatContacts::ComeOnAll(int node, const Piece& piece) {
  bool any = false;
  for (const int k : {0, 1}) {
    for (const Cell& cell : piece.cells[k]) {
      // IsOn comes first, since ComeOn may report a change even for a cell the node is on already,
      // and Run would then go round again.
      if (!nodes_.IsOn(k, node, cell)) any |= nodes_.ComeOn(node, k, cell);
    }
  }
  return any;
}

bool VyrFlatContacts::MeetTouchedFaces() {
  std::vector<VyrMathBox> boxes;
  boxes.reserve(pieces_.size());
  // Box i belongs to piece i, so that what the tree finds can index pieces_.
  for (const Piece& piece : pieces_) boxes.emplace_back(nodes_[piece.nodes[0]].point, nodes_[piece.nodes[1]].point);
  const VyrBoxTree tree(boxes);
  bool any = false;
  for (int number = 0; number < nodes_.Size(); ++number) {
    const VyrMathPoint& point = nodes_[number].point;
    if (nodes_[number].main >= 0) continue;
    for (const int i : tree.Find({point, point}, resolution_)) {
      const Piece& piece = pieces_[i];
      const auto isOn = [&](int k) { return nodes_.IsOn(k, number, {2, piece.faces[k]}); };
      // k is the operand whose face the node lacks. If it is on both, k is 1 and isOn(k) skips it;
      // if on neither, k is 0 and isOn(1) fails.
      const int k = isOn(0) ? 1 : 0;
      if (!isOn(1 - k) || isOn(k) || piece.cells[k].front().dimension != 2) continue;
      const VyrMathPoint &start = nodes_[piece.nodes[0]].point, &end = nodes_[piece.nodes[1]].point;
      VyrMathPoint nearest;
      double at;
      if (DistanceMinToSegment(point, start, end, nearest, at) >= resolution_ || at <= 0 || at >= 1) continue;
      any |= nodes_.ComeOn(number, k, {2, piece.faces[k]});
    }
  }
  return any;
}

bool VyrFlatContacts::MeetAlongEdges() {
  // In their order along each edge, which may pass thousands of faces.
  const std::vector<VyrFlatNodes::Along> nodesOf[2] = {nodes_.FindAlongEdges(0), nodes_.FindAlongEdges(1)};
  bool any = false;
  for (const Piece& piece : pieces_) {
    // A node on the edge between the ends of a piece lies on the piece too, so it is brought onto
    // the other supports within reach.
    const auto meetAll = [&](int node) {
      for (const int k : {0, 1}) {
        for (const Cell& cell : piece.cells[k]) {
          const VyrMathPoint& point = nodes_[node].point;
          const double apart = cell.dimension == 1 ? models_[k].GetNearestOn(cell.number, point).DistanceTo(point)
                                                   : models_[k].faces[cell.number].plane->DistanceTo(point);
          if (!nodes_.IsOn(k, node, cell) && apart < VyrContactNodes::kReach * resolution_)
            any |= nodes_.ComeOn(node, k, cell);
        }
      }
    };
    for (const int k : {0, 1}) {
      for (const Cell& cell : piece.cells[k]) {
        if (cell.dimension != 1) continue;
        const auto find = [&](int node) { return models_[k].FindFoot(cell.number, nodes_[node].point); };
        // With braces minmax returns values; given the two results directly it would return
        // references to temporaries.
        const auto [from, to] = std::minmax({find(piece.nodes[0]), find(piece.nodes[1])});
        const auto& along = nodesOf[k][cell.number];
        const auto first = std::ranges::upper_bound(along, from, {}, &std::pair<double, int>::first);
        for (auto place = first; place != along.end() && place->first < to; ++place) {
          const int node = place->second;
          if (node != piece.nodes[0] && node != piece.nodes[1]) meetAll(node);
        }
      }
    }
  }
  return any;
}

VyrListPtrVyrCell VyrFlatContacts::GetSupports(int k, const Piece& piece) const {
  VyrListPtrVyrCell supports;
  for (const Cell& cell : piece.cells[k]) {
    // The cast gives both branches a common type; the order of piece.cells is kept.
    supports.Append(cell.dimension == 1 ? static_cast<VyrCell*>(models_[k].edges[cell.number].edge)
                                        : models_[k].faces[cell.number].face);
  }
  return supports;
}
