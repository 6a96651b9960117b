/*
 * Finds where two operands of flat faces and straight edges meet, as nodes and pieces between
 * them. Run makes nodes from corners first, then from crossings, and passes over what has met
 * already. Nodes that prove to be one are merged by setting main, so code that walks the nodes
 * must skip merged ones or go through GetMain. Pieces join nodes that share a face of each
 * operand, and are made anew as long as a check brings a node onto a further cell. Corners and
 * edges of the models keep their nodes, in step with the cells held by the nodes.
 */
#include "VyrFlatContacts.h"

#include <algorithm>
#include <tuple>

#include "VyrAs.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrMathSegment.h"
#include "VyrPlane.h"
#include "VyrVertex.h"

namespace {

// The ends are left out, since they belong to the corners.
bool IsBetween(double ratio) {
  return ratio > 0 && ratio < 1;
}

// Where two lines come nearest to each other. False for parallel ones.
bool FindNearestPlaces(const VyrMathPoint (&a)[2], const VyrMathPoint (&b)[2], double (&at)[2]) {
  const VyrMathVector u = a[1] - a[0], v = b[1] - b[0], between = b[0] - a[0];
  const VyrMathVector normal = u ^ v;
  const double square = normal * normal;
  // The square equals the product on the right, without its factor, times the squared sine of the
  // angle. So the test doesn't depend on the lengths, and takes a sine below 1e-10 as parallel.
  if (square < 1e-20 * (u * u) * (v * v)) return false;
  // For a from (0,0,0) to (2,0,0) and b from (1,-1,1) to (1,1,1) the normal is (0,0,4) and the
  // square 16; both products give 8, so both ratios are 0.5.
  at[0] = (between ^ v) * normal / square;
  at[1] = (between ^ u) * normal / square;
  return true;
}

template <class List>
void AppendOnce(List& list, const List& others) {
  for (const auto& other : others) {
    if (std::ranges::find(list, other) == list.end()) list.push_back(other);
  }
}

}  // namespace

VyrFlatContacts::VyrFlatContacts(const Operand& first, const Operand& second, double resolution)
    : operands_{first, second}, resolution_(resolution), models_{VyrFlatModel(resolution), VyrFlatModel(resolution)} {}

// Returns false, before there is any node, if a model can't be read or the operands share a
// vertex.
bool VyrFlatContacts::Run() {
  for (const int k : {0, 1}) {
    if (!models_[k].Read(operands_[k].faces, operands_[k].edges)) return false;
  }
  if (HaveCommonVertices()) return false;
  const double reach = VyrContactNodes::kReach * resolution_;
  for (const int k : {0, 1}) edgeTrees_[k] = models_[k].MakeEdgeTree();
  const Pairs edges = edgeTrees_[0].FindPairs(edgeTrees_[1], reach);
  // Pairs are (edge of operand k, face of the other one), the order in which MeetCornersAndFaces
  // and CrossFaces read them.
  const Pairs edgesAndFaces[2] = {edgeTrees_[0].FindPairs(operands_[1].faceTree, resolution_),
                                  edgeTrees_[1].FindPairs(operands_[0].faceTree, resolution_)};
  for (const int k : {0, 1}) models_[k].UniteTwins(edgesAndFaces[k]);
  MeetCorners(edges);
  MeetCornersAndEdges(edges);
  CrossEdges(edges);
  for (const int k : {0, 1}) MeetCornersAndFaces(k, edgesAndFaces[k]);
  for (const int k : {0, 1}) CrossFaces(k, edgesAndFaces[k]);
  // Coming onto an edge can bring nodes together and the other way round, so both repeat until
  // neither changes anything. The single | lets both operands have their turn even if the first
  // has changed something.
  do {
    while (UniteNearNodes()) {
    }
  } while (MeetNearEdges(0) | MeetNearEdges(1));
  // Each check returns true if it has put a node on a further cell or merged it. The pieces are
  // then outdated and made again from the nodes; a later check runs only when those before it have
  // found nothing.
  do {
    pieces_.clear();
    piecesBetween_.clear();
    MakePieces();
  } while (SettleDetours() || MeetTouchedFaces() || MeetAlongEdges() || MeetFacesAlongEdges());
  return true;
}

// A node counts as on a face or an edge also when its own cell is an edge or corner of that one;
// the further cells count as much as the main one.
bool VyrFlatContacts::IsNodeOn(int k, int node, const Cell& upper) const {
  const auto isOn = [&](const Cell& cell) { return models_[k].IsOn(cell, upper); };
  return isOn(nodes_[node].cells[k]) || std::ranges::any_of(nodes_[node].further[k], isOn);
}

VyrFlatContacts::Numbers VyrFlatContacts::GetFacesAt(int k, int node) const {
  Numbers faces = models_[k].GetFacesAround(nodes_[node].cells[k]);
  for (const Cell& cell : nodes_[node].further[k]) AppendOnce(faces, models_[k].GetFacesAround(cell));
  return faces;
}

VyrFlatContacts::Numbers VyrFlatContacts::GetEdgesAt(int k, int node) const {
  Numbers edges = models_[k].GetEdgesAround(nodes_[node].cells[k]);
  for (const Cell& cell : nodes_[node].further[k]) AppendOnce(edges, models_[k].GetEdgesAround(cell));
  return edges;
}

// Compares the vertices themselves, not their places.
bool VyrFlatContacts::HaveCommonVertices() const {
  VyrObjectTable<bool> own;
  for (const VyrFlatModel::Corner& corner : models_[0].corners) own[corner.vertex] = true;
  return std::ranges::any_of(models_[1].corners,
                             [&](const auto& corner) { return own.Find(corner.vertex) != nullptr; });
}

// ---- Places

int VyrFlatContacts::GetMain(int node) const {
  while (node >= 0 && nodes_[node].main >= 0) node = nodes_[node].main;
  // A negative number comes back unchanged, which Unite needs for a corner that has no node yet.
  return node;
}

int VyrFlatContacts::AddNode(const VyrMathPoint& point, int k, const Cell& own, double ownAt, const Cell& other,
                             double otherAt) {
  const int number = static_cast<int>(nodes_.size());
  Node& node = nodes_.emplace_back();
  node.point = point;
  node.cells[k] = own;
  node.at[k] = ownAt;
  node.cells[1 - k] = other;
  node.at[1 - k] = otherAt;
  NoteOnCell(number, 0);
  NoteOnCell(number, 1);
  return number;
}

// A corner holds one node, an edge a list. Nothing is taken off the list when a node moves away;
// UniteOnEdge clears it later.
void VyrFlatContacts::NoteOnCell(int node, int k) {
  const Cell& cell = nodes_[node].cells[k];
  if (cell.dimension == 0) models_[k].corners[cell.number].node = node;
  if (cell.dimension == 1) models_[k].edges[cell.number].nodes.push_back(node);
}

VyrFlatContacts::Pairs VyrFlatContacts::FindMet(int k, int dimension) const {
  Pairs met;
  for (int node = 0; node < GetNbNodes(); ++node) {
    const Numbers others = dimension == 1 ? GetEdgesAt(1 - k, node) : GetFacesAt(1 - k, node);
    for (const int edge : GetEdgesAt(k, node)) {
      for (const int other : others) met.emplace_back(edge, other);
    }
  }
  // The callers search the pairs by halving, which needs them sorted.
  std::ranges::sort(met);
  return met;
}

// The nearest ones first: each corner has one partner at most.
void VyrFlatContacts::MeetCorners(const Pairs& edges) {
  std::vector<std::tuple<double, int, int>> near;
  for (const auto& [i, j] : edges) {
    for (const int a : models_[0].edges[i].corners) {
      for (const int b : models_[1].edges[j].corners) {
        const double distance = models_[0].corners[a].point.DistanceTo(models_[1].corners[b].point);
        if (distance < resolution_) near.emplace_back(distance, a, b);
      }
    }
  }
  std::ranges::sort(near);
  for (const auto& [distance, a, b] : near) {
    // Pairs come by rising distance, so a corner taken by a nearer partner is passed over here.
    if (models_[0].corners[a].node >= 0 || models_[1].corners[b].node >= 0) continue;
    AddNode(models_[0].corners[a].point, 0, {0, a}, 0, {0, b}, 0);
  }
}

void VyrFlatContacts::MeetCornersAndEdges(const Pairs& edges) {
  for (const int k : {0, 1}) {
    // The best edge for each corner is sought before any node is made, as a corner can be near to
    // several edges and may get one node only. Its number stays negative if no edge is within the
    // resolution.
    std::vector<Nearest> nearest(models_[k].corners.size(), {resolution_});
    for (const auto& pair : edges) {
      const int own = k == 0 ? pair.first : pair.second, other = k == 0 ? pair.second : pair.first;
      for (const int corner : models_[k].edges[own].corners) {
        const VyrMathPoint& point = models_[k].corners[corner].point;
        if (models_[k].corners[corner].node >= 0) continue;
        const double at = models_[1 - k].FindFoot(other, point);
        const double distance = models_[1 - k].EvalEdge(other, at).DistanceTo(point);
        Nearest& best = nearest[corner];
        if (IsBetween(at) && distance < best.distance) best = {distance, other, at};
      }
    }
    for (int corner = 0; corner < static_cast<int>(nearest.size()); ++corner) {
      const Nearest& best = nearest[corner];
      if (best.number < 0) continue;
      AddNode(models_[k].corners[corner].point, k, {0, corner}, 0, {1, best.number}, best.at);
    }
  }
}

void VyrFlatContacts::CrossEdges(const Pairs& edges) {
  // Taken before crossings are added: two straight edges cross once at most, so a pair that has
  // met at a corner gets no second node.
  const Pairs met = FindMet(0, 1);
  for (const auto& [i, j] : edges) {
    double at[2];
    if (!FindNearestPlaces(models_[0].edges[i].ends, models_[1].edges[j].ends, at)) continue;
    if (!IsBetween(at[0]) || !IsBetween(at[1])) continue;
    const VyrMathPoint place = models_[0].EvalEdge(i, at[0]), other = models_[1].EvalEdge(j, at[1]);
    if (place.DistanceTo(other) >= resolution_ || std::ranges::binary_search(met, std::pair(i, j))) continue;
    // The node lies halfway between the two edges, while at keeps its place on each of them.
    AddNode(place + (other - place) * 0.5, 0, {1, i}, at[0], {1, j}, at[1]);
  }
}

// What is beside a face and nearly over its border is on that, though it is farther from it than from the face.
VyrFlatContacts::Cell VyrFlatContacts::FindCellBeneath(int k, int face, const VyrMathPoint& point) const {
  const VyrMathPoint foot = models_[k].faces[face].plane->Project(point);
  Cell found{2, face};
  double nearest = resolution_;
  for (const int edge : edgeTrees_[k].Find({foot, foot}, resolution_)) {
    // The tree knows the edges of the whole operand, and those of other faces don't matter here.
    if (!models_[k].IsOn({1, edge}, {2, face})) continue;
    for (const int corner : models_[k].edges[edge].corners) {
      // A corner goes before any edge, even a nearer one. One that has a node is passed over,
      // since a second node would take its place.
      if (models_[k].corners[corner].node < 0 && models_[k].corners[corner].point.DistanceTo(foot) < resolution_)
        return {0, corner};
    }
    const double at = models_[k].FindFoot(edge, foot), distance = models_[k].EvalEdge(edge, at).DistanceTo(foot);
    if (!IsBetween(at) || distance >= nearest) continue;
    nearest = distance;
    found = {1, edge};
  }
  return found;
}

void VyrFlatContacts::MeetCornersAndFaces(int k, const Pairs& edgesAndFaces) {
  // As with the edges, the nearest face is chosen first. FindCellBeneath then replaces it by an
  // edge or corner of it where the foot is close to one.
  std::vector<Nearest> nearest(models_[k].corners.size(), {resolution_});
  for (const auto& [edge, face] : edgesAndFaces) {
    for (const int corner : models_[k].edges[edge].corners) {
      if (models_[k].corners[corner].node >= 0) continue;
      const VyrMathPoint& point = models_[k].corners[corner].point;
      const double distance = models_[1 - k].faces[face].plane->DistanceTo(point);
      Nearest& best = nearest[corner];
      if (distance < best.distance && models_[1 - k].Contains(face, point)) best = {distance, face};
    }
  }
  for (int corner = 0; corner < static_cast<int>(nearest.size()); ++corner) {
    const int face = nearest[corner].number;
    if (face < 0) continue;
    const VyrMathPoint& point = models_[k].corners[corner].point;
    const Cell cell = FindCellBeneath(1 - k, face, point);
    AddNode(point, k, {0, corner}, 0, cell, cell.dimension == 1 ? models_[1 - k].FindFoot(cell.number, point) : 0);
  }
}

void VyrFlatContacts::CrossFaces(int k, const Pairs& edgesAndFaces) {
  const Pairs met = FindMet(k, 2);
  for (const auto& [edge, face] : edgesAndFaces) {
    const VyrMathPlane& plane = *models_[1 - k].faces[face].plane;
    double heights[2];
    for (const int end : {0, 1}) {
      heights[end] = (models_[k].edges[edge].ends[end] - plane.GetOrigin()) * plane.GetNormal();
    }
    // A height of 0 counts as not above: 0 and 3 cross, 0 and -2 do not. Ends on different sides
    // also keep the divisor below from being 0.
    if ((heights[0] > 0) == (heights[1] > 0) || std::ranges::binary_search(met, std::pair(edge, face))) continue;
    // Heights of 3 and -1 give 3 / 4 = 0.75 of the way from the first end.
    const double at = heights[0] / (heights[0] - heights[1]);
    const VyrMathPoint point = models_[k].EvalEdge(edge, at);
    if (models_[1 - k].Contains(face, point)) AddNode(point, k, {1, edge}, at, {2, face}, 0);
  }
}

// ---- Places that are one

bool VyrFlatContacts::UniteNearNodes() {
  bool any = false;
  for (const int k : {0, 1}) {
    for (int edge = 0; edge < static_cast<int>(models_[k].edges.size()); ++edge) {
      if (!models_[k].edges[edge].nodes.empty()) any |= UniteOnEdge(k, edge);
    }
  }
  VisitSharedNodes([&](const std::pair<int, int>&, const std::vector<int>& nodes) {
    for (std::size_t i = 1; i < nodes.size(); ++i) {
      // The list was made before the visits, and an earlier union may have merged these nodes
      // meanwhile.
      const int a = GetMain(nodes[i - 1]), b = GetMain(nodes[i]);
      if (a != b && nodes_[a].point.DistanceTo(nodes_[b].point) < resolution_) any |= Unite(a, b, resolution_);
    }
  });
  // Nodes on common cells are united first; the search over all places runs once that finds
  // nothing more.
  return any || UniteInPlaces();
}

// Whatever cells they lie on.
bool VyrFlatContacts::UniteInPlaces() {
  std::vector<int> numbers;
  std::vector<VyrMathBox> boxes;
  for (int node = 0; node < GetNbNodes(); ++node) {
    if (nodes_[node].main >= 0) continue;
    numbers.push_back(node);
    boxes.emplace_back(nodes_[node].point, nodes_[node].point);
  }
  const VyrBoxTree tree(boxes);
  bool any = false;
  for (const auto& [i, j] : tree.FindPairs(tree, resolution_)) {
    const int a = GetMain(numbers[i]), b = GetMain(numbers[j]);
    // The tree is searched against itself, so i < j leaves out a node with itself and the second
    // copy of a pair.
    if (i < j && a != b && nodes_[a].point.DistanceTo(nodes_[b].point) < resolution_) any |= Unite(a, b, resolution_);
  }
  return any;
}

bool VyrFlatContacts::MeetNearEdges(int k) {
  bool any = false;
  for (int number = 0; number < GetNbNodes(); ++number) {
    if (nodes_[number].main >= 0) continue;
    const VyrMathPoint point = nodes_[number].point;
    for (const int edge : edgeTrees_[k].Find({point, point}, resolution_)) {
      const double at = models_[k].FindFoot(edge, point);
      // ComeOn may have merged the node at an earlier edge of this loop, so main is asked again.
      if (nodes_[number].main >= 0 || models_[k].EvalEdge(edge, at).DistanceTo(point) >= resolution_) continue;
      // A node known to lie inside a face of this edge stays there, though the edge is near.
      const auto isInside = [&](int face) { return nodes_[number].cells[k] == Cell{2, face}; };
      if (IsNodeOn(k, number, {1, edge}) || std::ranges::any_of(models_[k].edges[edge].faces, isInside)) continue;
      any |= ComeOn(number, k, {1, edge});
    }
  }
  return any;
}

// Makes one change at most and then returns true, because the sorted copy of the nodes is outdated
// after it. UniteNearNodes is called until nothing changes.
bool VyrFlatContacts::UniteOnEdge(int k, int edge) {
  VyrFlatModel::Edge& line = models_[k].edges[edge];
  // Drops nodes that were merged or have moved to other cells.
  line.nodes.EraseIf([&](int node) { return nodes_[node].main >= 0 || !IsNodeOn(k, node, {1, edge}); });
  Numbers nodes = line.nodes;
  // The ratio in at belongs to the main cell, so nodes with this edge among their further cells
  // can't be sorted by it.
  nodes.EraseIf([&](int node) { return nodes_[node].cells[k] != Cell{1, edge}; });
  std::ranges::sort(nodes, {}, [&](int node) { return nodes_[node].at[k]; });
  // The resolution as a ratio of the edge: 0.01 on a length of 2 gives 0.005, so nodes below 0.005
  // or above 0.995 go to a corner.
  const double near = resolution_ / models_[k].GetLength(edge);
  for (const int node : nodes) {
    const double at = nodes_[node].at[k];
    if (at >= near && at <= 1 - near) continue;
    VyrFlatModel::Corner& corner = models_[k].corners[line.corners[at < near ? 0 : 1]];
    if (corner.node >= 0) {
      // A refused union isn't the end, as other nodes may still have something to unite.
      if (Unite(GetMain(corner.node), node, resolution_)) return true;
      continue;
    }
    MoveOnto(node, k, {0, line.corners[at < near ? 0 : 1]});
    return true;
  }
  for (std::size_t i = 1; i < nodes.size(); ++i) {
    const int a = nodes[i - 1], b = nodes[i];
    // What passes two edges so closely, near to where they meet, passes their corner.
    const bool areOnEdges = nodes_[a].cells[1 - k].dimension == 1 && nodes_[b].cells[1 - k].dimension == 1;
    const double reach = areOnEdges ? VyrContactNodes::kReach * near : near;
    // Being near along this edge isn't enough: Unite still refuses if the cells have nothing in
    // common and the points are not within the resolution.
    if (nodes_[b].at[k] - nodes_[a].at[k] < reach && Unite(a, b, resolution_)) return true;
  }
  return false;
}

// Puts the place on one more cell of operand k. If a known cell and the new one have a common cell
// there, that one takes the place of the known; otherwise the new one becomes a further cell,
// provided mayTouch allows it. False means that the place can't be on both.
bool VyrFlatContacts::AddCell(int k, Node& place, const Cell& cell, bool mayTouch) const {
  const auto join = [&](Cell& known) {
    const Cell common = models_[k].FindCommonCell(known, cell, place.point);
    if (common.dimension >= 0) known = common;
    return common.dimension >= 0;
  };
  const bool isJoined = join(place.cells[k]) || std::ranges::any_of(place.further[k], join);
  if (!isJoined && mayTouch) place.further[k].push_back(cell);
  DropUpperCells(k, place);
  return isJoined || mayTouch;
}

// Keeps the lowest cells only: with an edge and a face it bounds, the edge remains, as it stands
// for the face too. The main cell goes in first, so it stays the main one unless a lower cell
// replaces it.
void VyrFlatContacts::DropUpperCells(int k, Node& place) const {
  if (place.further[k].empty()) return;
  VyrFewList<Cell> all = place.further[k], kept;
  all.insert(0, place.cells[k]);
  for (const Cell& cell : all) {
    const auto isBelow = [&](const Cell& other) { return other != cell && models_[k].IsOn(other, cell); };
    if (std::ranges::none_of(all, isBelow) && std::ranges::find(kept, cell) == kept.end()) kept.push_back(cell);
  }
  place.cells[k] = kept.front();
  place.further[k] = {kept.begin() + 1, kept.end()};
}

// Puts a node on a cell of operand k, or on an edge or corner of that cell if one is close. If a
// node is there already, the two are united instead. Returns whether anything changed, which keeps
// the loops in Run going, so a refused union must give false.
bool VyrFlatContacts::ComeOn(int node, int k, Cell cell) {
  if (cell.dimension == 2) cell = FindCellBeneath(k, cell.number, nodes_[node].point);
  if (cell.dimension == 1) {
    const VyrMathPoint &point = nodes_[node].point, foot = models_[k].GetNearestOn(cell.number, point);
    for (const int corner : models_[k].edges[cell.number].corners) {
      const VyrMathPoint& end = models_[k].corners[corner].point;
      // Either the point or its foot on the edge may be close to the end. The foot matters for a
      // node beside the edge, which can be farther from the corner than the resolution.
      if (std::min(end.DistanceTo(point), end.DistanceTo(foot)) >= resolution_) continue;
      cell = {0, corner};
      break;
    }
    // Two that lie across the edge from each other are one place: no way on it leads from one to the other.
    const auto isThere = [&](int other) {
      const VyrMathPoint& there = nodes_[GetMain(other)].point;
      return GetMain(other) != node && IsNodeOn(k, GetMain(other), cell) &&
             models_[k].GetNearestOn(cell.number, there).DistanceTo(foot) < resolution_;
    };
    if (cell.dimension == 1) {
      const Numbers& nodes = models_[k].edges[cell.number].nodes;
      const auto known = std::ranges::find_if(nodes, isThere);
      if (known != nodes.end()) return Unite(node, GetMain(*known), VyrContactNodes::kReach * resolution_);
    }
  }
  if (cell.dimension == 0) {
    int& present = models_[k].corners[cell.number].node;
    const double reach = VyrContactNodes::kReach * resolution_;
    // A node that is already at the corner counts as no change.
    if (present >= 0) return GetMain(present) != node && Unite(node, GetMain(present), reach);
    // Set here because the corner may end up among the further cells, and NoteOnCell sees the main
    // cell only.
    present = node;
  }
  Node place = nodes_[node];
  place.further[k].push_back(cell);
  DropUpperCells(k, place);
  SetCells(node, k, place);
  return true;
}

// All or nothing: a corner has one place on the other operand, so that its node comes along.
bool VyrFlatContacts::Unite(int node, int other, double within) {
  // Works on a copy of the place, and the nodes are written after the last possible refusal. The
  // list grows while it is walked: a corner reached on the way brings in its own node, which must
  // fit as well.
  std::vector<int> all{node, other};
  Node place = nodes_[node];
  for (std::size_t i = 1; i < all.size(); ++i) {
    const Node& added = nodes_[all[i]];
    // The limit of the caller holds for the two nodes it named; nodes that come along with a
    // corner get the wider one.
    const double reach = i == 1 ? within : VyrContactNodes::kReach * resolution_;
    const bool mayTouch = added.point.DistanceTo(place.point) < reach;
    for (const int k : {0, 1}) {
      if (!AddCell(k, place, added.cells[k], mayTouch)) return false;
      for (const Cell& cell : added.further[k]) {
        if (!AddCell(k, place, cell, mayTouch)) return false;
      }
      const int present = place.cells[k].dimension == 0 ? GetMain(models_[k].corners[place.cells[k].number].node) : -1;
      if (present >= 0 && std::ranges::find(all, present) == all.end()) all.push_back(present);
    }
  }
  // All point straight at the node that stays, which itself has no main.
  for (const int one : all) nodes_[one].main = one == node ? -1 : node;
  for (const int k : {0, 1}) SetCells(node, k, place);
  return true;
}

void VyrFlatContacts::SetCells(int node, int k, const Node& place) {
  for (const Cell& cell : place.further[k]) {
    // Compares with the cells the node had before, so it must come ahead of the assignments below.
    // Edges new to the node get it on their lists.
    const bool isKnown = cell == nodes_[node].cells[k] || std::ranges::count(nodes_[node].further[k], cell) > 0;
    if (cell.dimension == 1 && !isKnown) models_[k].edges[cell.number].nodes.push_back(node);
  }
  nodes_[node].further[k] = place.further[k];
  // Comes last, as MoveOnto looks for crossings by the further cells too.
  if (nodes_[node].cells[k] != place.cells[k]) MoveOnto(node, k, place.cells[k]);
}

void VyrFlatContacts::MoveOnto(int node, int k, const Cell& cell) {
  Node& it = nodes_[node];
  it.cells[k] = cell;
  // The node takes the exact point of the corner. With a corner on both operands the point stays,
  // since it can't be on both.
  if (cell.dimension == 0 && it.cells[1 - k].dimension > 0) it.point = models_[k].corners[cell.number].point;
  for (const int i : {0, 1}) {
    // The point may have moved, so the ratios on both operands are found again.
    if (it.cells[i].dimension == 1) it.at[i] = models_[i].FindFoot(it.cells[i].number, it.point);
  }
  NoteOnCell(node, k);
  TakeOverCrossings(node, k);
}

// An edge crosses an edge or a face once: where the node has come on both.
void VyrFlatContacts::TakeOverCrossings(int node, int k) {
  for (const int edge : GetEdgesAt(k, node)) {
    for (const int crossing : models_[k].edges[edge].nodes) {
      Node& it = nodes_[crossing];
      // Nodes at a corner are left alone, as are those whose main cell is another edge: they are
      // no crossings of this one.
      if (crossing == node || it.main >= 0 || it.cells[k] != Cell{1, edge}) continue;
      if (it.cells[1 - k].dimension > 0 && IsNodeOn(1 - k, node, it.cells[1 - k])) it.main = node;
    }
  }
}

// ---- Pieces

template <class Visit>
void VyrFlatContacts::VisitSharedNodes(Visit visit) const {
  // Groups the nodes by pairs of faces: ((0,3),5), ((0,3),8) and ((1,3),5) give one visit for
  // (0,3) with 5 and 8 and one for (1,3) with 5. The list is complete before the first visit, so a
  // visitor may merge nodes.
  std::vector<std::pair<std::pair<int, int>, int>> shared;
  for (int node = 0; node < GetNbNodes(); ++node) {
    if (GetMain(node) != node) continue;
    const Numbers others = GetFacesAt(1, node);
    for (const int face : GetFacesAt(0, node)) {
      for (const int other : others) shared.push_back({{face, other}, node});
    }
  }
  std::ranges::sort(shared);
  std::vector<int> nodes;
  for (auto next = shared.begin(); next != shared.end();) {
    const std::pair<int, int> faces = next->first;
    nodes.clear();
    for (; next != shared.end() && next->first == faces; ++next) nodes.push_back(next->second);
    visit(faces, nodes);
  }
}

// What runs along an edge is there for the faces on both sides of it, so that it comes first.
void VyrFlatContacts::MakePieces() {
  VisitSharedNodes([&](const std::pair<int, int>& faces, const std::vector<int>& nodes) {
    // Two nodes are the ends of one straight piece; a single one is a touch without a piece.
    if (nodes.size() == 2) AddPiece(faces, nodes[0], nodes[1], false);
    if (nodes.size() <= 2) return;
    const Pairs alongEdges = FindLinksAlongEdges(faces, nodes);
    // All round the common part.
    const bool isRim = alongEdges.size() >= nodes.size();
    for (const auto& [start, end] : alongEdges) AddPiece(faces, start, end, isRim);
    if (!isRim) MakePiecesAlongLine(faces, nodes, alongEdges);
  });
}

VyrFlatContacts::Pairs VyrFlatContacts::FindLinksAlongEdges(const std::pair<int, int>& faces,
                                                            const std::vector<int>& nodes) const {
  Pairs found;
  for (const int k : {0, 1}) {
    const Cell face{2, k == 0 ? faces.first : faces.second};
    std::map<int, std::vector<int>> nodesOf;
    for (const int node : nodes) {
      for (const int edge : GetEdgesAt(k, node)) {
        if (models_[k].IsOn({1, edge}, face)) nodesOf[edge].push_back(node);
      }
    }
    for (auto& [edge, along] : nodesOf) {
      std::ranges::stable_sort(along, {},
                               [&, on = edge](int node) { return models_[k].FindFoot(on, nodes_[node].point); });
      // Links join neighbours only, so three nodes on an edge give two of them. The smaller number
      // goes first, so that a link found on edges of both operands is the same pair and is dropped
      // as a copy below.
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
  // Nodes connected by links along edges lead to the same first node.
  const auto findFirst = [&](int node) {
    for (auto next = parents.find(node); next != parents.end(); next = parents.find(node)) node = next->second;
    return node;
  };
  for (const auto& [start, end] : alongEdges) {
    if (const int a = findFirst(start), b = findFirst(end); a != b) parents[b] = a;
  }
  VyrMathVector way;
  // The longest way from the first or the last node to another gives the direction of the line, so
  // that rounding bends it least.
  for (const int a : nodes) {
    for (const int b : {nodes.front(), nodes.back()}) {
      const VyrMathVector between = nodes_[a].point - nodes_[b].point;
      if (between.Norm() > way.Norm()) way = between;
    }
  }
  std::ranges::stable_sort(nodes, {}, [&](int node) { return (nodes_[node].point - VyrMathO) * way; });
  for (std::size_t i = 1; i < nodes.size(); ++i) {
    // With nodes 1, 2, 3, 4 in order and a link from 2 to 3, this adds 1 to 2 and 3 to 4.
    if (findFirst(nodes[i - 1]) != findFirst(nodes[i])) AddPiece(faces, nodes[i - 1], nodes[i], false);
  }
}

// Both nodes must be on the same edge of this face; -1 means that the piece runs through its
// inside.
int VyrFlatContacts::FindEdgeBetween(int k, int face, int start, int end) const {
  for (const int edge : GetEdgesAt(k, start)) {
    if (models_[k].IsOn({1, edge}, {2, face}) && IsNodeOn(k, end, {1, edge})) return edge;
  }
  return -1;
}

void VyrFlatContacts::AddPiece(const std::pair<int, int>& faces, int start, int end, bool isRim) {
  Piece piece{{start, end}, {}, isRim};
  for (const int k : {0, 1}) {
    const VyrMathPoint from = GetPointOn(start, k), middle = from + (GetPointOn(end, k) - from) * 0.5;
    const int number = k == 0 ? faces.first : faces.second;
    const VyrFlatModel::Face& face = models_[k].faces[number];
    const int edge = FindEdgeBetween(k, number, start, end);
    piece.faces[k] = number;
    piece.cells[k].push_back(edge < 0 ? Cell{2, number} : Cell{1, edge});
    // Between two nodes the line may leave a face that is hollow or has a hole, and then there is
    // no piece. A triangle can't be left that way, which saves the test.
    if (edge < 0 && !face.isTriangle && !models_[k].Contains(number, middle)) return;
  }
  // There is one piece between two nodes, whichever faces they share. Further pairs of faces add
  // their cells to it.
  const auto [known, isNew] =
      piecesBetween_.try_emplace({std::min(start, end), std::max(start, end)}, static_cast<int>(pieces_.size()));
  if (isNew) return pieces_.push_back(piece);
  Piece& there = pieces_[known->second];
  if (isRim && !there.isRim) {
    // The piece takes the faces of the pair whose rim it is on.
    there.isRim = true;
    std::ranges::copy(piece.faces, there.faces);
  }
  for (const int k : {0, 1}) AddSupport(there, k, piece.cells[k].front());
}

// Keeps the lowest cells, as DropUpperCells does for nodes: an edge replaces a face it bounds, and
// such a face isn't added beside its edge. Cells that don't bound one another stand side by side.
void VyrFlatContacts::AddSupport(Piece& piece, int k, const Cell& cell) const {
  for (Cell& known : piece.cells[k]) {
    if (models_[k].IsOn(known, cell)) return;
    if (!models_[k].IsOn(cell, known)) continue;
    known = cell;
    return;
  }
  piece.cells[k].push_back(cell);
}

// Tells whether an edge or corner at the node goes from one side of the other operand's face to
// the other, farther than the reach on both. The node counts as height 0: with a reach of 0.02,
// heights of -0.5 and 0.3 pass through, 0 and 0.3 do not.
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
    // For a corner all corners of the faces around it are looked at; for an edge the list is
    // empty.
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
      if (!IsNodeOn(k, node, cell)) any |= ComeOn(node, k, cell);
    }
  }
  return any;
}

// A detour is a node with two pieces whose far ends are also joined by a straight piece that
// passes within the resolution. It is dropped, unless something passes through there; then the
// node comes onto the cells of the straight piece, which the next round can divide. Only the
// latter returns true, since a dropped detour needs no new pieces.
bool VyrFlatContacts::SettleDetours() {
  bool isAnyNew = false;
  std::vector<VyrFewList<int>> around(nodes_.size());
  for (int i = 0; i < static_cast<int>(pieces_.size()); ++i) {
    for (const int node : pieces_[i].nodes) around[node].push_back(i);
  }
  std::vector<bool> isDropped(pieces_.size(), false);
  for (int node = 0; node < GetNbNodes(); ++node) {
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
    if (PassesThrough(node)) {
      isAnyNew |= ComeOnAll(node, pieces_[straight->second]);
      continue;
    }
    // A merged node takes no part in later rounds, so the detour can't come back.
    nodes_[node].main = ends[0];
    for (const int piece : around[node]) isDropped[piece] = true;
    pieces_[straight->second].isRim = false;
    for (const int k : {0, 1}) {
      // The counts at both ends must be right for the nodes still to come, which may be the next
      // detour.
      around[ends[k]].EraseIf([&](int piece) { return piece == around[node][k]; });
    }
  }
  std::vector<Piece> kept;
  for (std::size_t i = 0; i < pieces_.size(); ++i) {
    if (!isDropped[i]) kept.push_back(pieces_[i]);
  }
  // The numbers in piecesBetween_ still belong to the longer list after this.
  pieces_ = kept;
  return isAnyNew;
}

// Looks for nodes close to the inner part of a piece that are on one of its two faces but not on
// the other. They are brought onto the missing one, so that the next round can lead the piece
// through them.
bool VyrFlatContacts::MeetTouchedFaces() {
  std::vector<VyrMathBox> boxes;
  boxes.reserve(pieces_.size());
  for (const Piece& piece : pieces_) boxes.emplace_back(nodes_[piece.nodes[0]].point, nodes_[piece.nodes[1]].point);
  const VyrBoxTree tree(boxes);
  bool any = false;
  for (int number = 0; number < GetNbNodes(); ++number) {
    const VyrMathPoint& point = nodes_[number].point;
    if (nodes_[number].main >= 0) continue;
    for (const int i : tree.Find({point, point}, resolution_)) {
      const Piece& piece = pieces_[i];
      const auto isOn = [&](int k) { return IsNodeOn(k, number, {2, piece.faces[k]}); };
      // The operand whose face may be missing; the test below then makes sure that the node is on
      // the other face.
      const int k = isOn(0) ? 1 : 0;
      if (!isOn(1 - k) || isOn(k) || piece.cells[k].front().dimension != 2) continue;
      const VyrMathPoint &start = nodes_[piece.nodes[0]].point, &end = nodes_[piece.nodes[1]].point;
      VyrMathPoint nearest;
      double at;
      // At the ends of the piece the node would be beside one of its own nodes.
      if (DistanceMinToSegment(point, start, end, nearest, at) >= resolution_ || !IsBetween(at)) continue;
      any |= ComeOn(number, k, {2, piece.faces[k]});
    }
  }
  return any;
}

// Lists for each edge of the operand the nodes on it with their ratios, in order from its first
// end.
std::vector<VyrFlatContacts::Along> VyrFlatContacts::FindNodesAlongEdges(int k) const {
  std::vector<Along> nodesOf(models_[k].edges.size());
  for (int node = 0; node < GetNbNodes(); ++node) {
    if (nodes_[node].main >= 0) continue;
    for (const int edge : GetEdgesAt(k, node)) {
      nodesOf[edge].emplace_back(models_[k].FindFoot(edge, nodes_[node].point), node);
    }
  }
  for (Along& along : nodesOf) std::ranges::sort(along);
  return nodesOf;
}

// Neighbours on an edge should share the faces of the other operand that the edge runs in. A node
// that lies within the resolution of such a face, but isn't known to be on it, is brought onto it.
bool VyrFlatContacts::MeetFacesAlongEdges() {
  bool any = false;
  for (const int k : {0, 1}) {
    const auto lead = [&](int from, int to) {
      const VyrMathPoint point = nodes_[to].point;
      for (const int face : GetFacesAt(1 - k, from)) {
        const Cell cell{2, face};
        if (IsNodeOn(1 - k, to, cell) || models_[1 - k].faces[face].plane->DistanceTo(point) >= resolution_) continue;
        if (models_[1 - k].Contains(face, point)) any |= ComeOn(to, 1 - k, cell);
      }
    };
    for (const Along& along : FindNodesAlongEdges(k)) {
      for (std::size_t i = 1; i < along.size(); ++i) {
        // Both ways, as each of the two may know a face that the other lacks.
        lead(along[i - 1].second, along[i].second);
        lead(along[i].second, along[i - 1].second);
      }
    }
  }
  return any;
}

bool VyrFlatContacts::MeetAlongEdges() {
  // In their order along each edge, which may pass thousands of faces.
  const std::vector<Along> nodesOf[2] = {FindNodesAlongEdges(0), FindNodesAlongEdges(1)};
  bool any = false;
  for (const Piece& piece : pieces_) {
    // A node passed by the piece belongs to it, so it comes onto every cell of the piece within
    // reach. The next round then makes two pieces in place of one.
    const auto meetAll = [&](int node) {
      for (const int k : {0, 1}) {
        for (const Cell& cell : piece.cells[k]) {
          const VyrMathPoint& point = nodes_[node].point;
          const double apart = cell.dimension == 1 ? models_[k].GetNearestOn(cell.number, point).DistanceTo(point)
                                                   : models_[k].faces[cell.number].plane->DistanceTo(point);
          if (!IsNodeOn(k, node, cell) && apart < VyrContactNodes::kReach * resolution_) any |= ComeOn(node, k, cell);
        }
      }
    };
    for (const int k : {0, 1}) {
      for (const Cell& cell : piece.cells[k]) {
        if (cell.dimension != 1) continue;
        const auto find = [&](int node) { return models_[k].FindFoot(cell.number, nodes_[node].point); };
        // The braces matter: minmax of a list returns values, while with two arguments it would
        // return references to results that are gone.
        const auto [from, to] = std::minmax({find(piece.nodes[0]), find(piece.nodes[1])});
        const auto& along = nodesOf[k][cell.number];
        // The nodes on the edge are sorted by ratio, so the search starts just behind the nearer
        // end and stops before the farther one.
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

// ---- Answers

VyrListPtrVyrCell VyrFlatContacts::GetSupports(int k, const Piece& piece) const {
  VyrListPtrVyrCell supports;
  for (const Cell& cell : piece.cells[k]) {
    supports.Append(cell.dimension == 1 ? static_cast<VyrCell*>(models_[k].edges[cell.number].edge)
                                        : models_[k].faces[cell.number].face);
  }
  return supports;
}

// The operands can be apart by up to the reach, so a node has its own point on each: that of the
// corner, or the place on the edge. Inside a face the common point serves.
VyrMathPoint VyrFlatContacts::GetPointOn(int node, int k) const {
  const Cell& cell = nodes_[node].cells[k];
  if (cell.dimension == 0) return models_[k].corners[cell.number].point;
  return cell.dimension == 1 ? models_[k].EvalEdge(cell.number, nodes_[node].at[k]) : nodes_[node].point;
}

const VyrFewList<VyrVertex*>& VyrFlatContacts::GetTwins(int node, int k) const {
  // The result is a reference, so the empty list must outlive the call.
  static const VyrFewList<VyrVertex*> kNone;
  const Cell& cell = nodes_[node].cells[k];
  return cell.dimension == 0 ? models_[k].corners[cell.number].twins : kNone;
}

std::vector<VyrContactSide> VyrFlatContacts::GetFurtherSides(int node, int k) const {
  std::vector<VyrContactSide> sides;
  for (const Cell& cell : nodes_[node].further[k]) sides.push_back(MakeSide(node, k, cell));
  return sides;
}

// Describes one cell at the node in terms of the operand itself: the vertex, the edge with a
// parameter, or the face with its surface parameters.
VyrContactSide VyrFlatContacts::MakeSide(int node, int k, const Cell& cell) const {
  VyrContactSide side;
  if (cell.dimension == 0) {
    side.vertex = models_[k].corners[cell.number].vertex;
  } else if (cell.dimension == 1) {
    const VyrFlatModel::Edge& line = models_[k].edges[cell.number];
    side.edge = line.edge;
    VyrCrvParam start, end;
    line.edge->GetEndParams(start, end);
    const bool isOwn = cell == nodes_[node].cells[k];
    // The stored ratio is for the main cell; on a further edge it must be found from the point.
    const double at = isOwn ? nodes_[node].at[k] : models_[k].FindFoot(cell.number, nodes_[node].point);
    // Ratios become parameters of the curve: 0.25 between 2 and 6 gives 3.
    side.onEdge = {std::lerp(start.GetParam(), end.GetParam(), at), line.edge->GetCurve()};
  } else {
    side.face = models_[k].faces[cell.number].face;
    side.face->GetSurface()->GetParam(nodes_[node].point, side.onFace);
  }
  return side;
}
