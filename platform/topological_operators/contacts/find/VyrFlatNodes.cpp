/*
 * Finds the places where the corners, edges and faces of two flat models meet, and makes those
 * that are one place a single node. Find first adds nodes from corners up to faces, each step
 * leaving out what an earlier one has met, and then unites and attaches until nothing changes. A
 * node has a main cell and further cells on each operand; corners and edges in turn note the nodes
 * on them, and both sides have to be kept in step. Nodes aren't erased: one that gives way points
 * to another through main, and GetMain follows that chain. Later calls of ComeOn add cells in the
 * same way.
 */
#include "VyrFlatNodes.h"

#include <algorithm>
#include <cmath>
#include <tuple>

#include "VyrContactNodes.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrPlane.h"
#include "VyrVertex.h"

namespace {

bool IsBetween(double ratio) {
  return ratio > 0 && ratio < 1;
}

// Where two lines come nearest to each other. False for parallel ones.
bool FindNearestPlaces(const VyrMathPoint (&a)[2], const VyrMathPoint (&b)[2], double (&at)[2]) {
  // The cross products solve for the two shares directly. For a from (0, 0, 0) to (2, 0, 0) and b
  // from (1, -1, 1) to (1, 1, 1), normal is (0, 0, 4), square is 16 and both products are 8, so
  // that both shares are 0.5.
  const VyrMathVector u = a[1] - a[0], v = b[1] - b[0], between = b[0] - a[0];
  const VyrMathVector normal = u ^ v;
  const double square = normal * normal;
  // The square of the sine is compared, so lines count as parallel if the sine of their angle is
  // below 1e-10, whatever their lengths.
  if (square < 1e-20 * (u * u) * (v * v)) return false;
  at[0] = (between ^ v) * normal / square;
  at[1] = (between ^ u) * normal / square;
  return true;
}

// Keeps the order of what is there and adds the new ones behind it.
template <class List>
void AppendOnce(List& list, const List& others) {
  for (const auto& other : others) {
    if (std::ranges::find(list, other) == list.end()) list.push_back(other);
  }
}

}  // namespace

VyrFlatNodes::VyrFlatNodes(double resolution)
    : resolution_(resolution), models_{VyrFlatModel(resolution), VyrFlatModel(resolution)} {}

bool VyrFlatNodes::Find(const Operand& first, const Operand& second) {
  const Operand* const operands[] = {&first, &second};
  for (const int k : {0, 1}) {
    if (!models_[k].Read(operands[k]->faces, operands[k]->edges)) return false;
  }
  // A vertex that belongs to both operands means they are joined already, which isn't handled
  // here.
  if (HaveCommonVertices()) return false;
  const double reach = VyrContactNodes::kReach * resolution_;
  for (const int k : {0, 1}) edgeTrees_[k] = models_[k].MakeEdgeTree();
  // Edges are paired within the wider reach, edges and faces within the resolution. Entry k of
  // edgesAndFaces has the edges of operand k with the faces of the other.
  const Pairs edges = edgeTrees_[0].FindPairs(edgeTrees_[1], reach);
  const Pairs edgesAndFaces[2] = {edgeTrees_[0].FindPairs(second.faceTree, resolution_),
                                  edgeTrees_[1].FindPairs(first.faceTree, resolution_)};
  // Twins have to be one corner before the first node is made, since a corner notes a single node.
  for (const int k : {0, 1}) models_[k].UniteTwins(edgesAndFaces[k]);
  // The order matters: a corner that has met a corner is passed over for edges and faces, and a
  // crossing at a place known already isn't added again.
  MeetCorners(edges);
  MeetCornersAndEdges(edges);
  CrossEdges(edges);
  for (const int k : {0, 1}) MeetCornersAndFaces(k, edgesAndFaces[k]);
  for (const int k : {0, 1}) CrossFaces(k, edgesAndFaces[k]);
  // Uniting can bring a node near another edge, and coming on an edge can bring nodes together, so
  // the two alternate until neither finds anything. Both operands are looked at in each round,
  // even if the first has met something.
  for (bool hasMet = true; hasMet;) {
    while (UniteNear()) {
    }
    hasMet = MeetNearEdges(0);
    if (MeetNearEdges(1)) hasMet = true;
  }
  return true;
}

// It is enough that one of the node's cells is the upper one or borders it, so a node at a corner
// is also on the edges and faces there.
bool VyrFlatNodes::IsOn(int k, int node, const Cell& upper) const {
  const auto isOn = [&](const Cell& cell) { return models_[k].IsOn(cell, upper); };
  return isOn(nodes_[node].cells[k]) || std::ranges::any_of(nodes_[node].further[k], isOn);
}

VyrFlatNodes::Numbers VyrFlatNodes::GetFacesAt(int k, int node) const {
  Numbers faces = models_[k].GetFacesAround(nodes_[node].cells[k]);
  for (const Cell& cell : nodes_[node].further[k]) AppendOnce(faces, models_[k].GetFacesAround(cell));
  return faces;
}

VyrFlatNodes::Numbers VyrFlatNodes::GetEdgesAt(int k, int node) const {
  Numbers edges = models_[k].GetEdgesAround(nodes_[node].cells[k]);
  for (const Cell& cell : nodes_[node].further[k]) AppendOnce(edges, models_[k].GetEdgesAround(cell));
  return edges;
}

// Vertices are compared by identity, not by place.
bool VyrFlatNodes::HaveCommonVertices() const {
  VyrObjectTable<bool> own;
  for (const VyrFlatModel::Corner& corner : models_[0].corners) own[corner.vertex] = true;
  return std::ranges::any_of(models_[1].corners,
                             [&](const auto& corner) { return own.Find(corner.vertex) != nullptr; });
}

int VyrFlatNodes::GetMain(int node) const {
  while (node >= 0 && nodes_[node].main >= 0) node = nodes_[node].main;
  // An unset number of -1 comes back as it is, so callers may pass the node of a corner that has
  // none.
  return node;
}

// Creates a node with one cell on each operand and notes it on both. The shares along the cells
// count only where the cell is an edge.
int VyrFlatNodes::Add(const VyrMathPoint& point, int k, const Cell& own, double ownAt, const Cell& other,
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

void VyrFlatNodes::NoteOnCell(int node, int k) {
  const Cell& cell = nodes_[node].cells[k];
  // A corner has one node, so this replaces an earlier one, whereas an edge collects them. Faces
  // keep no list; VisitShared works theirs out.
  if (cell.dimension == 0) models_[k].corners[cell.number].node = node;
  if (cell.dimension == 1) models_[k].edges[cell.number].nodes.push_back(node);
}

// Lists the pairs of an edge of operand k and an edge or a face of the other that share a node
// already. Sorted, because the callers search it by halving; repeated pairs do no harm there.
VyrFlatNodes::Pairs VyrFlatNodes::FindMet(int k, int dimension) const {
  Pairs met;
  for (int node = 0; node < Size(); ++node) {
    const Numbers others = dimension == 1 ? GetEdgesAt(1 - k, node) : GetFacesAt(1 - k, node);
    for (const int edge : GetEdgesAt(k, node)) {
      for (const int other : others) met.emplace_back(edge, other);
    }
  }
  std::ranges::sort(met);
  return met;
}

// The nearest ones first: each corner has one partner at most.
void VyrFlatNodes::MeetCorners(const Pairs& edges) {
  std::vector<std::tuple<double, int, int>> near;
  for (const auto& [i, j] : edges) {
    for (const int a : models_[0].edges[i].corners) {
      for (const int b : models_[1].edges[j].corners) {
        const double distance = models_[0].corners[a].point.DistanceTo(models_[1].corners[b].point);
        if (distance < resolution_) near.emplace_back(distance, a, b);
      }
    }
  }
  // If b1 is 0.3 from a and b2 is 0.1 from it, b2 comes first and gets the node, and the pair with
  // b1 is then passed over. Pairs listed twice through several edges drop out the same way.
  std::ranges::sort(near);
  for (const auto& [distance, a, b] : near) {
    if (models_[0].corners[a].node >= 0 || models_[1].corners[b].node >= 0) continue;
    Add(models_[0].corners[a].point, 0, {0, a}, 0, {0, b}, 0);
  }
}

void VyrFlatNodes::MeetCornersAndEdges(const Pairs& edges) {
  for (const int k : {0, 1}) {
    // Each corner starts with the resolution as the distance to beat and no edge, so that only an
    // edge nearer than that is taken.
    std::vector<Nearest> nearest(models_[k].corners.size(), {resolution_});
    for (const auto& pair : edges) {
      const int own = k == 0 ? pair.first : pair.second, other = k == 0 ? pair.second : pair.first;
      for (const int corner : models_[k].edges[own].corners) {
        const VyrMathPoint& point = models_[k].corners[corner].point;
        if (models_[k].corners[corner].node >= 0) continue;
        const double at = models_[1 - k].FindFoot(other, point);
        const double distance = models_[1 - k].EvalEdge(other, at).DistanceTo(point);
        Nearest& best = nearest[corner];
        // The ends of an edge are left to MeetCorners, which is why the foot has to lie strictly
        // between them.
        if (IsBetween(at) && distance < best.distance) best = {distance, other, at};
      }
    }
    // Nodes are added only after the pairs have been seen, so that a corner gets its nearest edge
    // and not the first one near enough.
    for (int corner = 0; corner < static_cast<int>(nearest.size()); ++corner) {
      const Nearest& best = nearest[corner];
      if (best.number < 0) continue;
      Add(models_[k].corners[corner].point, k, {0, corner}, 0, {1, best.number}, best.at);
    }
  }
}

void VyrFlatNodes::CrossEdges(const Pairs& edges) {
  // Taken before the loop: it holds what the corners have met, so that edges which meet at a
  // corner don't get a second node beside it.
  const Pairs met = FindMet(0, 1);
  for (const auto& [i, j] : edges) {
    double at[2];
    if (!FindNearestPlaces(models_[0].edges[i].ends, models_[1].edges[j].ends, at)) continue;
    if (!IsBetween(at[0]) || !IsBetween(at[1])) continue;
    const VyrMathPoint place = models_[0].EvalEdge(i, at[0]), other = models_[1].EvalEdge(j, at[1]);
    if (place.DistanceTo(other) >= resolution_ || std::ranges::binary_search(met, std::pair(i, j))) continue;
    // Neither edge has precedence, so the node lies halfway between them.
    Add(place + (other - place) * 0.5, 0, {1, i}, at[0], {1, j}, at[1]);
  }
}

// What is beside a face and nearly over its border is on that, though it is farther from it than from the face.
VyrFlatNodes::Cell VyrFlatNodes::FindCellBeneath(int k, int face, const VyrMathPoint& point) const {
  // Distances are taken from the foot on the plane and not from the point itself, whose height
  // above the face would otherwise keep it off the border.
  const VyrMathPoint foot = models_[k].faces[face].plane->Project(point);
  Cell found{2, face};
  double nearest = resolution_;
  for (const int edge : edgeTrees_[k].Find({foot, foot}, resolution_)) {
    if (!models_[k].IsOn({1, edge}, {2, face})) continue;
    for (const int corner : models_[k].edges[edge].corners) {
      // A free corner wins over an edge at once. One that has a node is passed over, as it can't
      // take a second.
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

void VyrFlatNodes::MeetCornersAndFaces(int k, const Pairs& edgesAndFaces) {
  std::vector<Nearest> nearest(models_[k].corners.size(), {resolution_});
  for (const auto& [edge, face] : edgesAndFaces) {
    for (const int corner : models_[k].edges[edge].corners) {
      // Corners that lie on a corner or an edge of the other operand already have their node.
      if (models_[k].corners[corner].node >= 0) continue;
      const VyrMathPoint& point = models_[k].corners[corner].point;
      const double distance = models_[1 - k].faces[face].plane->DistanceTo(point);
      Nearest& best = nearest[corner];
      // The cheap distance is tested first, so that Contains is asked only for a face that would
      // be the nearest so far.
      if (distance < best.distance && models_[1 - k].Contains(face, point)) best = {distance, face};
    }
  }
  for (int corner = 0; corner < static_cast<int>(nearest.size()); ++corner) {
    const int face = nearest[corner].number;
    if (face < 0) continue;
    const VyrMathPoint& point = models_[k].corners[corner].point;
    // The face found may be reached right at its border, so the node goes on the edge or corner
    // there if one is near enough.
    const Cell cell = FindCellBeneath(1 - k, face, point);
    Add(point, k, {0, corner}, 0, cell, cell.dimension == 1 ? models_[1 - k].FindFoot(cell.number, point) : 0);
  }
}

void VyrFlatNodes::CrossFaces(int k, const Pairs& edgesAndFaces) {
  // An edge whose corner or crossing lies on the face already isn't crossed with it again.
  const Pairs met = FindMet(k, 2);
  for (const auto& [edge, face] : edgesAndFaces) {
    const VyrMathPlane& plane = *models_[1 - k].faces[face].plane;
    double heights[2];
    for (const int end : {0, 1}) {
      heights[end] = (models_[k].edges[edge].ends[end] - plane.GetOrigin()) * plane.GetNormal();
    }
    // Ends on one side of the plane don't cross it; a height of 0 counts as not above. The heights
    // therefore differ below and the division is sound.
    if ((heights[0] > 0) == (heights[1] > 0) || std::ranges::binary_search(met, std::pair(edge, face))) continue;
    // Heights of 3 and -1 give 3 / 4, a crossing three quarters along the edge.
    const double at = heights[0] / (heights[0] - heights[1]);
    const VyrMathPoint point = models_[k].EvalEdge(edge, at);
    if (models_[1 - k].Contains(face, point)) Add(point, k, {1, edge}, at, {2, face}, 0);
  }
}

// ---- Places that are one

bool VyrFlatNodes::UniteNear() {
  bool any = false;
  for (const int k : {0, 1}) {
    for (int edge = 0; edge < static_cast<int>(models_[k].edges.size()); ++edge) {
      if (!models_[k].edges[edge].nodes.empty()) any |= UniteOnEdge(k, edge);
    }
  }
  VisitShared([&](const std::pair<int, int>&, const std::vector<int>& nodes) {
    // An earlier union in this loop may have replaced either node, so the main ones are asked for
    // afresh.
    for (std::size_t i = 1; i < nodes.size(); ++i) {
      const int a = GetMain(nodes[i - 1]), b = GetMain(nodes[i]);
      if (a != b && nodes_[a].point.DistanceTo(nodes_[b].point) < resolution_) any |= Unite(a, b, resolution_);
    }
  });
  // The search by place alone runs only when edges and faces had nothing left to unite, so the
  // unions that rest on common cells come first.
  return any || UniteInPlaces();
}

// Whatever cells they lie on.
bool VyrFlatNodes::UniteInPlaces() {
  std::vector<int> numbers;
  std::vector<VyrMathBox> boxes;
  for (int node = 0; node < Size(); ++node) {
    if (nodes_[node].main >= 0) continue;
    // Box i stands for node numbers[i], as nodes that gave way have no box.
    numbers.push_back(node);
    boxes.emplace_back(nodes_[node].point, nodes_[node].point);
  }
  const VyrBoxTree tree(boxes);
  bool any = false;
  for (const auto& [i, j] : tree.FindPairs(tree, resolution_)) {
    const int a = GetMain(numbers[i]), b = GetMain(numbers[j]);
    // The tree is paired with itself; i < j drops a node's pair with itself and the second order
    // of each pair.
    if (i < j && a != b && nodes_[a].point.DistanceTo(nodes_[b].point) < resolution_) any |= Unite(a, b, resolution_);
  }
  return any;
}

// Brings nodes onto edges of operand k that pass within the resolution but aren't noted at them
// yet.
bool VyrFlatNodes::MeetNearEdges(int k) {
  bool any = false;
  for (int number = 0; number < Size(); ++number) {
    if (nodes_[number].main >= 0) continue;
    // A copy, because ComeOn may move the node while the edges near its old place are still being
    // gone through.
    const VyrMathPoint point = nodes_[number].point;
    for (const int edge : edgeTrees_[k].Find({point, point}, resolution_)) {
      const double at = models_[k].FindFoot(edge, point);
      // ComeOn may have united this node with another for an earlier edge, so main is looked at
      // again here.
      if (nodes_[number].main >= 0 || models_[k].EvalEdge(edge, at).DistanceTo(point) >= resolution_) continue;
      // A node whose main cell is a face bordered by the edge stays inside that face.
      const auto isInside = [&](int face) { return nodes_[number].cells[k] == Cell{2, face}; };
      if (IsOn(k, number, {1, edge}) || std::ranges::any_of(models_[k].edges[edge].faces, isInside)) continue;
      any |= ComeOn(number, k, {1, edge});
    }
  }
  return any;
}

// Makes one change at most and returns true, since the order and shares taken here no longer hold
// after it. UniteNear is called again until there is nothing left.
bool VyrFlatNodes::UniteOnEdge(int k, int edge) {
  VyrFlatModel::Edge& line = models_[k].edges[edge];
  line.nodes.EraseIf([&](int node) { return nodes_[node].main >= 0 || !IsOn(k, node, {1, edge}); });
  Numbers nodes = line.nodes;
  // Nodes that reach the edge from a corner or by a further cell have no share on it in at, so
  // only those with the edge as main cell can be ordered.
  nodes.EraseIf([&](int node) { return nodes_[node].cells[k] != Cell{1, edge}; });
  std::ranges::sort(nodes, {}, [&](int node) { return nodes_[node].at[k]; });
  // The resolution as a share of the edge: with 0.01 on a length of 50, near is 0.0002.
  const double near = resolution_ / models_[k].GetLength(edge);
  for (const int node : nodes) {
    const double at = nodes_[node].at[k];
    if (at >= near && at <= 1 - near) continue;
    VyrFlatModel::Corner& corner = models_[k].corners[line.corners[at < near ? 0 : 1]];
    // Near an end the node belongs to the corner: it joins the corner's node, or becomes that node
    // if there is none.
    if (corner.node >= 0) {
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
    // Unite still measures by the resolution. Nodes farther apart become one only if their cells
    // on both operands have a common cell.
    if (nodes_[b].at[k] - nodes_[a].at[k] < reach && Unite(a, b, resolution_)) return true;
  }
  return false;
}

// Adds a cell to the place by narrowing a known one to what they have in common, or puts it beside
// the others if mayTouch allows that. False means the cell doesn't fit; the place may have changed
// by then, so callers pass a copy.
bool VyrFlatNodes::AddCell(int k, Node& place, const Cell& cell, bool mayTouch) const {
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

// Leaves only cells that no other one here borders: with face 3 as main cell and its edge 7 as a
// further one, edge 7 becomes the main cell and face 3 goes. The lowest cell always stays, so
// there is a main cell afterwards.
void VyrFlatNodes::DropUpperCells(int k, Node& place) const {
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

// Puts the node on one more cell of operand k, first going down to the edge or corner it is really
// at. If another node is there already the two are united instead. False means nothing changed.
// Callers ask IsOn beforehand, because the last way out returns true in any case, and loops run on
// as long as changes are reported.
bool VyrFlatNodes::ComeOn(int node, int k, Cell cell) {
  if (cell.dimension == 2) cell = FindCellBeneath(k, cell.number, nodes_[node].point);
  if (cell.dimension == 1) {
    const VyrMathPoint &point = nodes_[node].point, foot = models_[k].GetNearestOn(cell.number, point);
    for (const int corner : models_[k].edges[cell.number].corners) {
      const VyrMathPoint& end = models_[k].corners[corner].point;
      // Either the node or its foot may be near the corner: the foot can be close to the end while
      // the node lies off to the side.
      if (std::min(end.DistanceTo(point), end.DistanceTo(foot)) >= resolution_) continue;
      cell = {0, corner};
      break;
    }
    // Two that lie across the edge from each other are one place: no way on it leads from one to the other.
    const auto isThere = [&](int other) {
      const VyrMathPoint& there = nodes_[GetMain(other)].point;
      return GetMain(other) != node && IsOn(k, GetMain(other), cell) &&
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
    if (present >= 0) return GetMain(present) != node && Unite(node, GetMain(present), reach);
    // Set here and not left to MoveOnto, which notes the main cell alone: the corner may end up as
    // a further cell.
    present = node;
  }
  Node place = nodes_[node];
  // Where the new cell borders the old main cell, DropUpperCells moves it to the front.
  place.further[k].push_back(cell);
  DropUpperCells(k, place);
  SetCells(node, k, place);
  return true;
}

// All or nothing: a corner has one place on the other operand, so that its node comes along.
bool VyrFlatNodes::Unite(int node, int other, double within) {
  std::vector<int> all{node, other};
  // The cells are gathered in a copy and written back only once all nodes have fitted, so a
  // refusal leaves the nodes as they were.
  Node place = nodes_[node];
  // The list grows in the loop when the place lands on a corner that has another node. It is gone
  // through by index, as push_back may move its elements.
  for (std::size_t i = 1; i < all.size(); ++i) {
    const Node& added = nodes_[all[i]];
    // The caller's distance holds for the two nodes it named; those drawn in by a corner are
    // allowed the wider reach.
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
  // The first node stays main and the others point to it directly.
  for (const int one : all) nodes_[one].main = one == node ? -1 : node;
  for (const int k : {0, 1}) SetCells(node, k, place);
  return true;
}

void VyrFlatNodes::SetCells(int node, int k, const Node& place) {
  for (const Cell& cell : place.further[k]) {
    // Compared with the old cells before they are overwritten, so that an edge doesn't list the
    // node twice.
    const bool isKnown = cell == nodes_[node].cells[k] || std::ranges::count(nodes_[node].further[k], cell) > 0;
    if (cell.dimension == 1 && !isKnown) models_[k].edges[cell.number].nodes.push_back(node);
  }
  nodes_[node].further[k] = place.further[k];
  if (nodes_[node].cells[k] != place.cells[k]) MoveOnto(node, k, place.cells[k]);
}

void VyrFlatNodes::MoveOnto(int node, int k, const Cell& cell) {
  Node& it = nodes_[node];
  it.cells[k] = cell;
  // A corner is an exact place, so the node moves there, unless it is at a corner of the other
  // operand too; then it keeps its point.
  if (cell.dimension == 0 && it.cells[1 - k].dimension > 0) it.point = models_[k].corners[cell.number].point;
  for (const int i : {0, 1}) {
    // The point may have moved, which changes the share on both operands and not only on k.
    if (it.cells[i].dimension == 1) it.at[i] = models_[i].FindFoot(it.cells[i].number, it.point);
  }
  NoteOnCell(node, k);
  TakeOverCrossings(node, k);
}

// An edge crosses an edge or a face once: where the node has come on both.
void VyrFlatNodes::TakeOverCrossings(int node, int k) {
  for (const int edge : GetEdgesAt(k, node)) {
    for (const int crossing : models_[k].edges[edge].nodes) {
      Node& it = nodes_[crossing];
      if (crossing == node || it.main >= 0 || it.cells[k] != Cell{1, edge}) continue;
      if (it.cells[1 - k].dimension > 0 && IsOn(1 - k, node, it.cells[1 - k])) it.main = node;
    }
  }
}

// Calls visit for each pair of faces, one from each operand, that has nodes in common. The pairs
// are gathered before the first call, so visit may unite nodes, but the numbers it gets later can
// then be of nodes that gave way.
void VyrFlatNodes::VisitShared(const Visit& visit) const {
  std::vector<std::pair<std::pair<int, int>, int>> shared;
  for (int node = 0; node < Size(); ++node) {
    if (GetMain(node) != node) continue;
    const Numbers others = GetFacesAt(1, node);
    for (const int face : GetFacesAt(0, node)) {
      for (const int other : others) shared.push_back({{face, other}, node});
    }
  }
  // Sorting brings equal pairs of faces together, with their nodes in rising order of number and
  // not of place.
  std::ranges::sort(shared);
  std::vector<int> nodes;
  for (auto next = shared.begin(); next != shared.end();) {
    const std::pair<int, int> faces = next->first;
    nodes.clear();
    for (; next != shared.end() && next->first == faces; ++next) nodes.push_back(next->second);
    visit(faces, nodes);
  }
}

// The shares are worked out from the points and not read from at, which holds for the main cell
// only.
std::vector<VyrFlatNodes::Along> VyrFlatNodes::FindAlongEdges(int k) const {
  std::vector<Along> nodesOf(models_[k].edges.size());
  for (int node = 0; node < Size(); ++node) {
    if (nodes_[node].main >= 0) continue;
    for (const int edge : GetEdgesAt(k, node)) {
      nodesOf[edge].emplace_back(models_[k].FindFoot(edge, nodes_[node].point), node);
    }
  }
  for (Along& along : nodesOf) std::ranges::sort(along);
  return nodesOf;
}

// Carries faces from one node to its neighbour on an edge, in both directions: if the neighbour is
// in the plane within the resolution and inside the face, it comes on that face as well.
bool VyrFlatNodes::MeetFacesAlongEdges() {
  bool any = false;
  for (const int k : {0, 1}) {
    const auto lead = [&](int from, int to) {
      const VyrMathPoint point = nodes_[to].point;
      for (const int face : GetFacesAt(1 - k, from)) {
        const Cell cell{2, face};
        if (IsOn(1 - k, to, cell) || models_[1 - k].faces[face].plane->DistanceTo(point) >= resolution_) continue;
        if (models_[1 - k].Contains(face, point)) any |= ComeOn(to, 1 - k, cell);
      }
    };
    for (const Along& along : FindAlongEdges(k)) {
      for (std::size_t i = 1; i < along.size(); ++i) {
        lead(along[i - 1].second, along[i].second);
        lead(along[i].second, along[i - 1].second);
      }
    }
  }
  return any;
}

// ---- Answers

VyrMathPoint VyrFlatNodes::GetPointOn(int node, int k) const {
  const Cell& cell = nodes_[node].cells[k];
  if (cell.dimension == 0) return models_[k].corners[cell.number].point;
  return cell.dimension == 1 ? models_[k].EvalEdge(cell.number, nodes_[node].at[k]) : nodes_[node].point;
}

const VyrFewList<VyrVertex*>& VyrFlatNodes::GetTwins(int node, int k) const {
  // A static empty list, so that the reference returned stays good.
  static const VyrFewList<VyrVertex*> kNone;
  const Cell& cell = nodes_[node].cells[k];
  return cell.dimension == 0 ? models_[k].corners[cell.number].twins : kNone;
}

std::vector<VyrContactSide> VyrFlatNodes::GetFurtherSides(int node, int k) const {
  std::vector<VyrContactSide> sides;
  for (const Cell& cell : nodes_[node].further[k]) sides.push_back(MakeSide(node, k, cell));
  return sides;
}

VyrContactSide VyrFlatNodes::MakeSide(int node, int k, const Cell& cell) const {
  VyrContactSide side;
  if (cell.dimension == 0) {
    side.vertex = models_[k].corners[cell.number].vertex;
  } else if (cell.dimension == 1) {
    const VyrFlatModel::Edge& line = models_[k].edges[cell.number];
    side.edge = line.edge;
    VyrCrvParam start, end;
    line.edge->GetEndParams(start, end);
    const bool isOwn = cell == nodes_[node].cells[k];
    // The stored share belongs to the main cell; for a further edge it has to be found from the
    // point.
    const double at = isOwn ? nodes_[node].at[k] : models_[k].FindFoot(cell.number, nodes_[node].point);
    // The share becomes a parameter of the curve: 0.25 between 2 and 6 gives 3.
    side.onEdge = {std::lerp(start.GetParam(), end.GetParam(), at), line.edge->GetCurve()};
  } else {
    side.face = models_[k].faces[cell.number].face;
    side.face->GetSurface()->GetParam(nodes_[node].point, side.onFace);
  }
  return side;
}
