/*
 * Keeps the places where two operands touch, and makes one node of what belongs together. A node
 * has a point and one side for each operand, naming the face, edge or vertex there. Add looks for
 * a known node in a grid of cubes, then across the gaps of joined edges, and makes a new one if
 * both fail. United nodes stay in the list and point to their main node, so indices remain valid
 * but have to be followed with GetMain. The free functions find places that cells share and record
 * on the cells what lies on what.
 */
#include "VyrContactNodes.h"

#include <algorithm>
#include <iterator>
#include <map>
#include <memory>
#include <optional>
#include <utility>

#include "VyrContactOperands.h"
#include "VyrCrvLimits.h"
#include "VyrCurveFoot.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrEdgeOnSurface.h"
#include "VyrEdgesAt.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrGeoFactory.h"
#include "VyrLyingLinks.h"
#include "VyrMacroPoint.h"
#include "VyrMathBox.h"
#include "VyrMathConstants.h"
#include "VyrNearestTurn.h"
#include "VyrPCurve.h"
#include "VyrPLine.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrPointOnSurface.h"
#include "VyrProjectionCrvSur.h"
#include "VyrSurface.h"
#include "VyrVertex.h"
#include "VyrWiden.h"

// Climbs from the cell to what it bounds until it reaches faces, so a vertex goes by way of its
// edges. At each face the other cell is asked whether it belongs to it.
bool VyrHaveCommonFace(const VyrCell& cell, const VyrCell& other) {
  if (cell.GetDimension() == 2) return other.IsIn(&cell);
  VyrListPtrVyrCell bounded;
  cell.GetBoundedCells(nullptr, bounded);
  return std::ranges::any_of(bounded, [&](const VyrCell* one) { return VyrHaveCommonFace(*one, other); });
}

// The tip is a corner of both edges. For a width of 0.2, a place less than 0.6 from such a corner
// is at the tip; edges without a common corner have none.
bool VyrIsAwayFromTip(const VyrEdge& edge, const VyrEdge& other, const VyrMathPoint& place, double width) {
  constexpr double kAway = 3;  // in widths of the face
  VyrListPtrVyrCell corners;
  edge.GetCommonCells(&other, corners, 0);
  return std::ranges::none_of(corners, [&](const VyrCell* corner) {
    return static_cast<const VyrVertex*>(corner)->GetMathPoint().DistanceTo(place) < kAway * width;
  });
}

namespace {
bool AreOneOnEdge(const VyrContactSide& a, const VyrContactSide& b, double resolution) {
  if (a.vertex && a.vertex == b.vertex) return true;
  // Without a parameter on both sides the places can't be compared, and they count as different.
  if (!a.edge || a.edge != b.edge || a.onEdge.IsUnset() || b.onEdge.IsUnset()) return false;
  const VyrEdgeCurve* const curve = a.edge->GetCurve();
  return curve->EvalPoint(a.onEdge).DistanceTo(curve->EvalPoint(b.onEdge)) < resolution;
}

// Halfway between two corners a place is at both, which a known one beside it need not be. Over a gap each sheet ends
// in a place of its own.
VyrContactSide WithoutFarCorner(VyrContactSide side, const VyrMathPoint& point, const VyrMathPoint& known) {
  // The corner is given up only if an edge remains to say where the place is.
  if (!side.vertex || !side.edge) return side;
  const VyrMathPoint corner = side.vertex->GetMathPoint();
  const double reach = kVyrOnePlace * side.vertex->GetTolerance().GetResolution();
  if (corner.DistanceTo(point) < reach && corner.DistanceTo(known) >= reach + VyrGetGapOf(side.edge)) {
    side.vertex = nullptr;
  }
  return side;
}

// Whether they are on one edge or vertex, or one on an edge and the other one in a face beside it.
bool AreBesideOneEdge(const VyrContactSide& a, const VyrContactSide& b) {
  if (a.vertex && a.vertex == b.vertex) return true;
  // Two different edges end the matter here, even if they bound the same face.
  if (a.edge && b.edge) return a.edge == b.edge;
  return (a.edge && b.face && a.edge->IsBounding(b.face)) || (b.edge && a.face && b.edge->IsBounding(a.face));
}

// Or in one face, or one of them in a corner at the other one's edge.
bool AreBesideOneCell(const VyrContactSide& a, const VyrContactSide& b) {
  const auto isAtEnd = [](const VyrContactSide& corner, const VyrContactSide& side) {
    return corner.vertex && side.edge && corner.vertex->IsBounding(side.edge);
  };
  return (a.GetCell() && a.GetCell() == b.GetCell()) || isAtEnd(a, b) || isAtEnd(b, a) || AreBesideOneEdge(a, b);
}

// Of both edges; halves of a circle have two. Null for none.
VyrVertex* FindCorner(const VyrEdge& edge, const VyrEdge& other, const VyrMathPoint& point) {
  VyrListPtrVyrCell corners;
  edge.GetCommonCells(&other, corners, 0);
  VyrVertex* nearest = nullptr;
  for (VyrCell* const cell : corners) {
    auto* const corner = static_cast<VyrVertex*>(cell);
    if (!nearest || corner->GetMathPoint().DistanceTo(point) < nearest->GetMathPoint().DistanceTo(point))
      nearest = corner;
  }
  return nearest;
}

// On both sides of a narrow face, away from its tip.
bool PassEachOther(const VyrEdge& edge, const VyrEdge& other, const VyrMathPoint& point) {
  const VyrMathPoint foot = VyrGetFootOn(edge, point);
  // The width of the face is measured at this very place, from the foot on one edge to the other
  // edge.
  return VyrIsAwayFromTip(edge, other, foot, VyrGetDistanceFrom(other, foot));
}

// Whether a face of one operand runs between the node and another place, and an edge of the other operand squarely
// through it: that has one foot for both. An edge at an angle would have a piece without a length between two feet.
bool LieAcrossFace(const VyrContactNode& known, int k, const VyrContactSide& side, const VyrContactSide& passing,
                   double resolution) {
  constexpr double kOneFoot = 0.1;  // in resolutions
  const VyrEdge *const edge = known.sides[k].edge, *const other = side.edge;
  if (known.sides[k].vertex || side.vertex || !edge || !other || edge == other) return false;
  // The passing edge must have practically one foot for both places, the two edges must be a real
  // distance apart and bound one face, and the place must not be at its tip. Add then refuses the
  // known node, so that each side of the narrow face keeps its own.
  return AreOneOnEdge(known.sides[1 - k], passing, kOneFoot * resolution) &&
         VyrGetDistanceFrom(*other, known.point) >= kVyrOnePlace * resolution && VyrHaveCommonFace(*edge, *other) &&
         PassEachOther(*edge, *other, known.point);
}

// Whether two places are one but for their vertex: not where a wire crosses itself, or the borders of two sheets cross,
// or where edges of a face pass each other without a gap.
bool AreOnePass(const VyrContactSide& a, const VyrContactSide& b, const VyrMathPoint& point, double resolution) {
  const VyrCell *const first = a.GetCell(), *const second = b.GetCell();
  // Nothing known yet, the same cell, or a cell and its own border don't contradict each other.
  if (!first || !second || first == second || first->IsBounding(second) || second->IsBounding(first)) return true;
  if (first->GetDimension() == 2 || second->GetDimension() == 2) return true;
  if (a.vertex && b.vertex) return false;
  // Faces have been dealt with above, so a side without a vertex has an edge here. A vertex counts
  // as having a gap.
  const auto hasGap = [&](const VyrContactSide& side) { return side.vertex || VyrGetGapOf(side.edge) > resolution; };
  if ((!a.face && !b.face) || !(hasGap(a) || hasGap(b)) || !VyrHaveCommonFace(*first, *second)) return false;
  return a.vertex || b.vertex || !PassEachOther(*a.edge, *b.edge, point);
}
}  // namespace

// The most exact place wins: a vertex before an edge, an edge before a face. Null if the side is
// empty.
VyrCell* VyrContactSide::GetCell() const {
  if (vertex) return vertex;
  return edge ? static_cast<VyrCell*>(edge) : face;
}

bool VyrContactSide::IsOn(const VyrFace* of) const {
  const VyrCell* const cell = GetCell();
  return cell && (cell == of || cell->IsBounding(of));
}

// True for two different vertices that no edge connects. If a face is given, both must be on it,
// and only its own edges count as a connection.
bool VyrContactSide::IsCornerApartFrom(const VyrContactSide& other, const VyrFace* of) const {
  if (!vertex || !other.vertex || vertex == other.vertex) return false;
  if (of && !(vertex->IsBounding(of) && other.vertex->IsBounding(of))) return false;
  return std::ranges::none_of(VyrEdgesAt(*vertex), [&](const VyrEdge* way) {
    return other.vertex->IsBounding(way) && (!of || way->IsBounding(of));
  });
}

// Only what is missing is filled in, and a parameter comes together with its cell. Taking one
// without the other would leave a parameter that belongs to a different edge or face.
void VyrContactSide::Join(const VyrContactSide& other) {
  if (!face) {
    face = other.face;
    onFace = other.onFace;
  }
  if (!edge) {
    edge = other.edge;
    onEdge = other.onEdge;
  }
  if (!vertex) vertex = other.vertex;
}

// Different vertices on one operand tell nodes apart, unless both are at the same vertex of the
// other operand.
bool VyrContactNode::IsOnOtherCornerThan(const VyrContactNode& other) const {
  return std::ranges::any_of(std::array{0, 1}, [&](int k) {
    const VyrVertex *const corner = sides[k].vertex, *const there = other.sides[k].vertex;
    const VyrVertex* const across = sides[1 - k].vertex;
    return corner && there && corner != there && !(across && across == other.sides[1 - k].vertex);
  });
}

VyrVertex* VyrFindEndAt(const VyrEdge& edge, const VyrMathPoint& place) {
  for (VyrVertex* const end : {edge.GetStartVertex(), edge.GetEndVertex()}) {
    VyrCrvParam at;
    if (!end || !end->GetParamOnEdge(&edge, at)) continue;
    const VyrMathPoint own = edge.GetCurve()->EvalPoint(at);
    const double width = own.DistanceTo(end->GetMathPoint());
    if (own.DistanceTo(place) < edge.GetTolerance().GetResolution() + width) return end;
  }
  return nullptr;
}

// Looks for a cell that is, or bounds, every one of the given cells: two faces share an edge or a
// vertex, a face and its own edge share the edge. Higher dimensions come first, and a lower one is
// tried only if they gave nothing within reach. The list must not be empty, as candidates are
// taken from its first cell.
std::optional<VyrContactSide> VyrFindCommonPlace(const VyrListPtrVyrCell& cells, const VyrMathPoint& point,
                                                 double reach) {
  std::optional<VyrContactSide> nearest;
  for (const int dimension : {2, 1, 0}) {
    VyrListPtrVyrCell candidates;
    cells[1]->GetAllCells(candidates, dimension);
    if (cells[1]->GetDimension() == dimension) candidates.AppendIfAbsent(cells[1]);
    for (VyrCell* const cell : candidates) {
      const auto isIn = [&](const VyrCell* one) { return one == cell || cell->IsBounding(one); };
      if (!std::ranges::all_of(cells, isIn)) continue;
      VyrContactSide side;
      VyrMathPoint foot = point;
      if (dimension == 2) {
        side.face = static_cast<VyrFace*>(cell);
        // For a face the foot remains the point itself, so its distance is 0 and a gap to the
        // surface doesn't count.
        side.face->GetSurface()->GetParam(point, side.onFace);
      } else if (dimension == 1) {
        side.edge = static_cast<VyrEdge*>(cell);
        side.onEdge = VyrFindFootOn(*side.edge, point);
        foot = side.edge->GetCurve()->EvalPoint(side.onEdge);
        // A foot at the end of the edge names the vertex as well, so the result may hold both.
        side.vertex = VyrFindEndAt(*side.edge, foot);
      } else {
        side.vertex = static_cast<VyrVertex*>(cell);
        foot = side.vertex->GetMathPoint();
      }
      if (foot.DistanceTo(point) >= reach) continue;
      // The reach shrinks with each find, which leaves the nearest of several, as where two faces
      // meet in more than one edge.
      reach = foot.DistanceTo(point);
      nearest = side;
    }
    if (nearest) return nearest;
  }
  return std::nullopt;
}

// Records that the vertex lies on the side's most exact cell and gives it a point there. A side
// without a cell changes nothing.
void VyrLayVertexOn(VyrVertex* vertex, const VyrContactSide& side, bool active) {
  VyrLyingLink link;
  link.cell = vertex;
  link.support = side.GetCell();
  link.active = active;
  if (!link.support) return;
  VyrGeoFactory* const factory = vertex->GetFactory();
  VyrPoint* point = nullptr;
  if (side.vertex) {
    point = side.vertex->GetPoint()->GetPoint(1);
  } else if (side.edge && !side.onEdge.IsUnset()) {
    VyrEdgeCurve* const curve = side.edge->GetCurve();
    // The same new point serves as the link's place and, below, as a point of the vertex.
    link.place = point = factory->CreatePointOnEdgeCurve(curve, curve, side.onEdge);
  } else if (side.face) {
    link.place = point = factory->CreatePointOnSurface(side.face->GetSurface(), side.onFace);
  }
  if (point) vertex->JoinPoint(point);
  // The edge that ends there is asked for the place, too.
  if (side.vertex && side.edge) vertex->JoinPoint(side.vertex->GetPointOnEdge(side.edge));
  vertex->GetLyingLinks().Add(link);
}

// A curve that the edge already has on this surface is kept, and the given one is then not used.
// Throws if the new one can't be tied to the edge.
void VyrGivePCurve(VyrEdge* edge, const VyrWayInFace& way) {
  if (edge->GetCurve()->GetPCurve(way.face->GetSurface())) return;
  if (!VyrTiePCurve(edge, way.pcurve, way.limits)) throw VyrTopOpIntError(15, "TopOpIntCurveOffEdge");
}

namespace {
// From end to end. An end on the seam of the surface is on the side from which the edge comes.
VyrPCurve* DrawStraight(const VyrEdge& edge, VyrSurface* surface) {
  const VyrCrvLimits limits = edge.GetLimits();
  VyrSurParam middle, ends[2];
  VyrCrvParam halfway;
  halfway.SetParam(0.5, limits);
  surface->GetParam(edge.GetCurve()->EvalPoint(halfway), middle);
  for (const int end : {0, 1}) {
    surface->GetParam(edge.GetCurve()->EvalPoint(end == 0 ? limits.GetLow() : limits.GetHigh()), ends[end]);
    // The surface may give either side of its seam. With a full turn of 6.28 and the middle at
    // 6.0, an end reported at 0 is moved to 6.28; otherwise the line would run back around the
    // surface.
    ends[end] = VyrGetNearestTurn(*surface, ends[end], middle);
  }
  return edge.GetFactory()->CreatePLine(surface, ends[0], ends[1]);
}

// Whether it passes where the middle of the edge lies on the surface, which may be a gap away.
bool RunsAsEdge(const VyrPCurve& line, const VyrEdge& edge) {
  VyrCrvParam halfway;
  VyrSurParam foot;
  // Testing the middle is enough to tell a straight line from a bent one here, since DrawStraight
  // took both ends from the edge itself.
  halfway.SetParam(0.5, edge.GetLimits());
  line.GetSurface()->GetParam(edge.GetCurve()->EvalPoint(halfway), foot);
  const VyrMathPoint point = line.GetSurface()->EvalPoint(foot);
  const VyrCrvLimits limits = line.GetLimits();
  const double at = VyrFindNearest(line, point, limits);
  return line.EvalPoint({at, &line}).DistanceTo(point) < kVyrOnePlace * edge.GetTolerance().GetResolution();
}

// Projects the edge onto the surface of the face, for edges whose image is not a straight line in
// its parameters.
VyrWayInFace DrawAsItRuns(VyrEdge* edge, VyrFace* face) {
  VyrSurLimits around;
  face->GetParamLimits(around);
  const std::unique_ptr<VyrProjectionCrvSur> image(CreateProjection(edge->GetFactory(), edge->GetCurve(),
                                                                    edge->GetLimits(), face->GetSurface(),
                                                                    VyrWiden(*face->GetSurface(), around)));
  image->BeginningCurve();
  while (image->NextCurve()) {
    VyrCrvParam from, to;
    image->GetCurveParams(1, from, to);
    // An image that covers only a part of the edge won't do. If none covers it all, the function
    // throws.
    if (!VyrCrvLimits(from, to).IsContaining(edge->GetLimits())) continue;
    VyrPCurve* const pcurve = image->GetPCurve();
    return {face, pcurve, pcurve->GetLimits()};
  }
  throw VyrTopOpIntError(15, "TopOpIntCurveOffEdge");
}
}  // namespace

// Gives each edge a curve on the surface of each face. The straight line is tried first, and the
// projection is made only if the line misses the middle of the edge.
void VyrLayOnFaces(const VyrListPtrVyrEdge& edges, const VyrListPtrVyrCell& faces) {
  for (VyrCell* const cell : faces) {
    auto* const face = static_cast<VyrFace*>(cell);
    for (VyrEdge* const edge : edges) {
      if (edge->GetCurve()->GetPCurve(face->GetSurface())) continue;
      VyrPCurve* const line = DrawStraight(*edge, face->GetSurface());
      if (!line) continue;
      if (RunsAsEdge(*line, *edge)) {
        VyrGivePCurve(edge, {face, line, line->GetLimits()});
      } else {
        edge->GetFactory()->GiveUp(line);
        VyrGivePCurve(edge, DrawAsItRuns(edge, face));
      }
    }
  }
}

void VyrLayEdgeIn(VyrEdge* edge, const VyrWayInFace& way, bool active) {
  VyrGivePCurve(edge, way);
  VyrLyingLink link;
  link.cell = edge;
  link.support = way.face;
  link.active = active;
  // Asked for again instead of taken from way, because the edge may have had a curve on this
  // surface before.
  link.place = edge->GetCurve()->GetPCurve(way.face->GetSurface());
  edge->GetLyingLinks().Add(link);
}

// Compares the normals at one inner point of the face and at its foot on the other one. The side
// is 1 if they point the same way and -1 otherwise. Without an inner point or a normal no link is
// made.
void VyrLayFaceOn(VyrFace* face, VyrFace* other) {
  VyrSurParam inner, at;
  VyrMathVector own, there;
  if (!face->GetInnerParam(inner) || !face->EvalNormal(inner, own)) return;
  other->GetSurface()->GetParam(face->GetSurface()->EvalPoint(inner), at);
  if (!other->EvalNormal(at, there)) return;
  VyrLyingLink link;
  link.cell = face;
  link.support = other;
  link.side = own * there > 0 ? 1 : -1;
  face->GetLyingLinks().Add(link);
}

VyrContactNodes::Cube VyrContactNodes::GetCube(const VyrMathPoint& point, int x, int y, int z) const {
  // Rounds down, not towards zero: with cubes of size 1, 0.5 is in cube 0 and -0.5 in cube -1.
  // Rounding towards zero would put both in one cube of double width.
  const auto index = [&](double at) { return static_cast<long>(std::floor(at / (kReach * resolution_))); };
  return {index(point.GetX()) + x, index(point.GetY()) + y, index(point.GetZ()) + z};
}

// A node covers at least the usual reach, and more once uniting has widened it.
bool VyrContactNodes::Covers(int node, const VyrMathPoint& point) const {
  return nodes_[node].point.DistanceTo(point) < std::max(kReach * resolution_, nodes_[node].reach);
}

// Joined edges end beside their corner.
bool VyrContactNodes::IsAtCorner(int node, const VyrVertex& corner, std::array<const VyrEdge*, 2> edges) const {
  const VyrMathPoint place = corner.GetMathPoint();
  double gap = 0;
  for (const VyrEdge* const edge : edges) {
    const VyrPointOnEdgeCurve* const end = corner.GetPointOnEdge(edge);
    // The gap is the widest of the edges' own gaps and the distances between their ends and the
    // corner. An edge without a point at the corner adds no such distance.
    gap = std::max({gap, VyrGetGapOf(edge), end ? end->GetMathPoint().DistanceTo(place) : 0});
  }
  return Covers(node, place) || (gap > resolution_ && nodes_[node].point.DistanceTo(place) < GetRoomInGap(gap));
}

// What lies on two edges, close to where they meet, is at their corner.
void VyrContactNodes::Join(int node, int operand, const VyrContactSide& side) {
  VyrContactSide& known = nodes_[node].sides[operand];
  // Remembered before anything changes, so that Register can tell a newly gained cell from one the
  // node had already.
  const VyrCell *const edge = known.edge, *const vertex = known.vertex;
  if (!known.vertex && !side.vertex && known.edge && side.edge && known.edge != side.edge) {
    VyrVertex* const corner = FindCorner(*known.edge, *side.edge, nodes_[node].point);
    const bool isAtTip = std::max(GetGap(known), GetGap(side)) > 0 && VyrHaveCommonFace(*known.edge, *side.edge) &&
                         !PassEachOther(*known.edge, *side.edge, nodes_[node].point);
    // With the corner set, AreOnePass accepts the second edge, because the corner bounds it.
    // Without it the two edges could count as separate passes.
    if (corner && (isAtTip || IsAtCorner(node, *corner, {known.edge, side.edge}))) known.vertex = corner;
  }
  if (AreOnePass(known, side, nodes_[node].point, resolution_)) {
    known.Join(side);
  } else {
    // A place that contradicts the known one is kept beside it, and the node's own side stays as
    // it is.
    nodes_[node].passes.push_back(side);
  }
  Register(node, operand, edge, known.edge);
  Register(node, operand, vertex, known.vertex);
}

// Lists the node under a cell it has just gained, which FindOn and the searches across gaps rely
// on. The widest gap only grows, so it remains a bound for the registered edges.
void VyrContactNodes::Register(int node, int operand, const VyrCell* known, const VyrCell* cell) {
  if (!cell || cell == known) return;
  onCells_[operand].try_emplace(cell, *cell).first->second.Add(node, *this);
  if (cell->GetDimension() != 1) return;
  widestGap_ = std::max(widestGap_, VyrGetGapOf(cell));
}

double VyrContactNodes::OnCell::GetPlace(const VyrMathPoint& point) const {
  return axis_ == 0 ? point.GetX() : axis_ == 1 ? point.GetY() : point.GetZ();
}

// A few nodes are kept as a plain list. Once there are more than kFew, all are also sorted along
// the longest side of the cell's box: sizes of 2, 5 and 3 choose Y, since 5 exceeds 2 and 3
// doesn't exceed 5.
void VyrContactNodes::OnCell::Add(int node, const VyrContactNodes& all) {
  nodes_.push_back(node);
  if (nodes_.size() <= kFew) return;
  if (!byPlace_.empty()) return void(byPlace_.emplace(GetPlace(all[node].point), node));
  VyrMathBox box;
  cell_.GetBoundingBox(box);
  const VyrMathVector size = box.GetSize();
  if (size.GetY() > size.GetX()) axis_ = 1;
  if (size.GetZ() > std::max(size.GetX(), size.GetY())) axis_ = 2;
  // The new node is in the list by now and is sorted in with the others.
  for (const int known : nodes_) byPlace_.emplace(GetPlace(all[known].point), known);
}

// May also visit nodes out of reach: a plain list is visited whole, and the sorted one compares a
// single coordinate. Visitors have to measure the distance themselves and mustn't rely on the
// order.
template <class Visit>
void VyrContactNodes::OnCell::VisitNear(const VyrMathPoint& point, double reach, Visit visit) const {
  if (byPlace_.empty()) return void(std::ranges::for_each(nodes_, visit));
  const double place = GetPlace(point);
  const auto end = byPlace_.upper_bound(place + reach);
  for (auto next = byPlace_.lower_bound(place - reach); next != end; ++next) visit(next->second);
}

// In ascending order, so that results don't depend on how the nodes were stored. Nodes united with
// others since are still among them.
std::vector<int> VyrContactNodes::FindOn(int operand, const VyrCell* cell) const {
  const auto found = onCells_[operand].find(cell);
  if (found == onCells_[operand].end()) return {};
  std::vector<int> nodes = found->second.GetAll();
  std::ranges::sort(nodes);
  return nodes;
}

// Nodes on the edge come first, then those at its ends, and one known at both the edge and an end
// appears twice. A missing end adds nothing, since null is never registered.
std::vector<int> VyrContactNodes::FindAlong(int operand, const VyrEdge& edge) const {
  std::vector<int> nodes = FindOn(operand, &edge);
  for (const VyrVertex* const end : {edge.GetStartVertex(), edge.GetEndVertex()})
    std::ranges::copy(FindOn(operand, end), std::back_inserter(nodes));
  return nodes;
}

// Unlike VisitNear, this checks the true distance, and a node exactly at the reach is included.
std::vector<int> VyrContactNodes::FindOnNear(int operand, const VyrCell* cell, const VyrMathPoint& point,
                                             double reach) const {
  std::vector<int> nodes;
  const auto found = onCells_[operand].find(cell);
  if (found == onCells_[operand].end()) return nodes;
  found->second.VisitNear(point, reach, [&](int node) {
    if (nodes_[node].point.DistanceTo(point) <= reach) nodes.push_back(node);
  });
  std::ranges::sort(nodes);
  return nodes;
}

// The first node stays and takes over the cells, the passes and the larger reach of the other one,
// but keeps its own point. Both should be main nodes.
void VyrContactNodes::Unite(int node, int other) {
  nodes_[other].main = node;
  nodes_[node].reach = std::max(nodes_[node].reach, nodes_[other].reach);
  for (const int k : {0, 1}) Join(node, k, nodes_[other].sides[k]);
  std::ranges::copy(nodes_[other].passes, std::back_inserter(nodes_[node].passes));
  // Comes last, since the vertex that ends a pass may have arrived with the other node.
  DropPassesAtCorner(node);
}

void VyrContactNodes::DropPassesAtCorner(int node) {
  // A copy, because the original is being rearranged while its elements are compared with each
  // other.
  const std::vector<VyrContactSide> passes = nodes_[node].passes;
  std::erase_if(nodes_[node].passes, [&](const VyrContactSide& pass) {
    // The other end of a short edge goes with it.
    const auto endsThere = [&](const VyrContactSide& side) {
      // A pass at a different vertex is kept, even if its edge also ends at this one.
      const bool isOtherEnd = pass.vertex && pass.vertex != side.vertex;
      return side.vertex && pass.edge && !isOtherEnd && side.vertex->IsBounding(pass.edge);
    };
    // Passes are compared among themselves only if they have no vertex. One with a vertex would
    // otherwise meet its own copy and be dropped.
    return std::ranges::any_of(nodes_[node].sides, endsThere) ||
           (!pass.vertex && std::ranges::any_of(passes, endsThere));
  });
}

VyrVertex* VyrContactNodes::FindJoinedCorner(const VyrEdge* edge, const VyrMathPoint& point) const {
  const double gap = edge ? VyrGetGapOf(edge) : 0;
  if (gap <= resolution_) return nullptr;
  VyrVertex* ends[2];
  edge->GetVertices(ends[0], ends[1]);
  for (VyrVertex* const end : ends) {
    // Measured from where the edge itself ends, which may be some way from the vertex. The start
    // is tried first.
    if (end && end->GetPointOnEdge(edge)->GetMathPoint().DistanceTo(point) < GetReachAcross(gap)) return end;
  }
  return nullptr;
}

// A gap no wider than the resolution counts as none.
double VyrContactNodes::GetGap(const VyrContactSide& side) const {
  const double gap = side.edge ? VyrGetGapOf(side.edge) : 0;
  return gap > resolution_ ? gap : 0;
}

// How far apart two places may be and still be one across this gap, or -1 if they share nothing
// close enough. Since no distance is below -1, callers need no separate test. With gaps of 0.2 and
// 0.1 and a usual reach of 0.01, the result is 0.31.
double VyrContactNodes::GetReachInGap(double gap, const VyrMathPoint& point, const VyrContactSide& side,
                                      const VyrContactSide& known) const {
  // Where two joints cross, both gaps count.
  if (known.edge && known.edge == side.edge) return GetReachAcross(gap + GetGap(known));
  double across = std::max(GetGap(known), GetGap(side));
  if (!AreBesideOneEdge(known, side)) {
    VyrCell *const cell = known.GetCell(), *const other = side.GetCell();
    // The first search has no limit, because the gap of the common edge is part of the reach. Only
    // then can the second one tell whether the common place is near enough.
    const auto common = cell && other ? VyrFindCommonPlace({cell, other}, point, VyrMathInfinite) : std::nullopt;
    if (!common) return -1;
    across = std::max(across, GetGap(*common));
    if (!VyrFindCommonPlace({cell, other}, point, gap + across + kReach * resolution_)) return -1;
  }
  return gap + across + kReach * resolution_;
}

// Either face of a joined edge ends within its gap, and what is as near to that end counts as on the edge. What crosses
// at a slant comes to it farther off. Where a corner ends in the gap, the crossings of both its faces become one.
int VyrContactNodes::UniteAcrossGap(const VyrMathPoint& point, const std::array<VyrContactSide, 2>& sides) {
  // Each operand in turn is taken as the joined one, and the first that yields a node decides. The
  // new point is not added here; the caller joins its sides to the node returned.
  for (const int k : {0, 1}) {
    const VyrContactSide& passing = sides[1 - k];
    const double gap = sides[k].vertex ? 0 : GetGap(sides[k]);
    const auto known = gap > 0 ? onCells_[k].find(sides[k].edge) : onCells_[k].end();
    if (known == onCells_[k].end()) continue;
    // Most nodes of a long joint are farther off than any reach.
    const VyrFace* const face = passing.vertex || passing.edge ? nullptr : passing.face;
    const double widest = face ? VyrGetWidestGapAround(face) : GetGap(passing);
    std::vector<int> near;
    // Wide enough for the gap of whichever known node is met, as widestGap_ covers all registered
    // edges. Inside, the node's own gap sets the limit.
    known->second.VisitNear(point, GetReachAcross(gap + std::max(widest, widestGap_)), [&](int i) {
      const VyrContactNode& node = nodes_[i];
      const VyrContactSide& side = node.sides[1 - k];
      const double apart = node.point.DistanceTo(point);
      // The plain distance is tested first because GetReachInGap may have to search for a common
      // cell.
      if (node.main >= 0 || apart >= GetReachAcross(gap + std::max(widest, GetGap(side)))) return;
      if (apart < GetReachInGap(gap, point, passing, side)) near.push_back(i);
    });
    if (near.empty()) continue;
    std::ranges::sort(near);
    // Among equally near ones the lowest index wins, as the list has just been sorted.
    const int main = *std::ranges::min_element(near, {}, [&](int i) { return nodes_[i].point.DistanceTo(point); });
    // Widened so that later points within the same gap are covered by this node.
    nodes_[main].reach = std::max(nodes_[main].reach, GetReachInGap(gap, point, passing, nodes_[main].sides[1 - k]));
    for (const int i : near) {
      if (i != main) Unite(main, i);
    }
    return main;
  }
  return -1;
}

// Unites nodes on the same pair of edges if one covers the other. Nodes at a vertex are left out,
// and the one with the lower index stays.
void VyrContactNodes::UniteCrossings() {
  std::map<std::pair<const VyrEdge*, const VyrEdge*>, std::vector<int>> known;  // only looked up
  const auto isInside = [this](int node) {
    return std::ranges::all_of(nodes_[node].sides, [](const auto& side) { return side.edge && !side.vertex; });
  };
  for (int node = 0; node < Size(); ++node) {
    const VyrContactNode& own = nodes_[node];
    if (own.main >= 0 || !isInside(node)) continue;
    std::vector<int>& ofBoth = known[{own.sides[0].edge, own.sides[1].edge}];
    const auto same = std::ranges::find_if(ofBoth, [&](int i) { return isInside(i) && Covers(i, own.point); });
    if (same == ofBoth.end()) {
      ofBoth.push_back(node);
    } else {
      Unite(*same, node);
    }
  }
}

void VyrContactNodes::UniteAcrossGaps() {
  for (int node = 0; node < Size(); ++node) {
    for (const int k : {0, 1}) {
      const VyrContactSide& side = nodes_[node].sides[k];
      // What is meant is an edge of one operand passing through a face of the other, away from its
      // edges. As one side must have an edge and the other none, at most one k fits.
      if (nodes_[node].main >= 0 || side.vertex || side.edge || !side.face || !nodes_[node].sides[1 - k].edge) continue;
      UniteBesideGap(node, k);
    }
  }
}

// The node lies in a face, and may be as near to one of its joints as that is wide.
void VyrContactNodes::UniteBesideGap(int node, int operand) {
  const VyrMathPoint& point = nodes_[node].point;
  const VyrFace* const face = nodes_[node].sides[operand].face;
  const double widest = VyrGetWidestGapAround(face);
  // Without a real gap around the face there is no joint to look for.
  if (widest <= resolution_) return;
  const auto border = VyrFaceBorder::Get(face);
  for (const int use : border->FindUsesNear({point, point}, widest + kReach * resolution_)) {
    VyrEdge* const joint = border->GetUses()[use].edge;
    const double gap = VyrGetGapOf(joint), reach = gap + kReach * resolution_;
    const int other = gap > resolution_ ? FindAtJoint(node, operand, *joint, reach) : -1;
    if (other < 0) continue;
    nodes_[other].reach = std::max(nodes_[other].reach, reach);
    // The node at the joint stays and takes in this one. The first joint that offers such a node
    // ends the search.
    Unite(other, node);
    const VyrContactSide& there = nodes_[other].sides[operand];
    // A node found through the passing edge may still be known only in the neighbouring face. It
    // is then put on the joint itself, at the foot of its own point.
    if (there.vertex || there.edge) return;
    VyrContactSide onJoint;
    onJoint.edge = joint;
    onJoint.onEdge = VyrFindFootOn(*joint, nodes_[other].point);
    return Join(other, operand, onJoint);
  }
}

// Looks for a node of the same passing edge on the joint, and failing that for one in another face
// at that joint. Returns -1 if there is neither.
int VyrContactNodes::FindAtJoint(int node, int operand, const VyrEdge& joint, double reach) const {
  const VyrContactNode& own = nodes_[node];
  const VyrEdge* const passing = own.sides[1 - operand].edge;
  const VyrFace* const face = own.sides[operand].face;
  // Long edges pass many gaps.
  const auto findFirstOn = [&](int k, const VyrEdge* edge, const auto& isMeant) {
    int first = -1;
    const auto found = onCells_[k].find(edge);
    if (found == onCells_[k].end()) return first;
    found->second.VisitNear(own.point, reach, [&](int other) {
      const bool isNear = other != node && nodes_[other].main < 0 && nodes_[other].point.DistanceTo(own.point) < reach;
      // Nodes aren't visited in the order of their indices, so the lowest one is picked here.
      if ((first < 0 || other < first) && isNear && isMeant(nodes_[other])) first = other;
    });
    return first;
  };
  const int onJoint = findFirstOn(
      operand, &joint, [&](const VyrContactNode& other) { return other.sides[1 - operand].edge == passing; });
  if (onJoint >= 0) return onJoint;
  // Overlapping sheets it may cross both, and pass the edge itself.
  return findFirstOn(1 - operand, passing, [&](const VyrContactNode& other) {
    const VyrContactSide& there = other.sides[operand];
    return !there.vertex && !there.edge && there.face != face && joint.IsBounding(there.face);
  });
}

// The cubes are as wide as the usual reach, so the point's own cube and its 26 neighbours hold
// every node within it. They hold some beyond it too, which visitors have to sort out, as well as
// nodes united since.
template <class Visit>
void VyrContactNodes::VisitNear(const VyrMathPoint& point, Visit visit) const {
  for (int x = -1; x <= 1; ++x) {
    for (int y = -1; y <= 1; ++y) {
      for (int z = -1; z <= 1; ++z) {
        const auto cube = grid_.find(GetCube(point, x, y, z));
        if (cube != grid_.end()) std::ranges::for_each(cube->second, visit);
      }
    }
  }
}

// The node is among those visited and covers its own point, so its own uses count as well.
bool VyrContactNodes::IsBesideUsedOne(int node) const {
  bool found = false;
  VisitNear(nodes_[node].point, [&](int i) { found |= nodes_[i].uses > 0 && Covers(i, nodes_[node].point); });
  return found;
}

// Looks from one edge of a face across to its other edges, as in a narrow tip, for a node in a
// related place on the other operand. Returns the lowest index that isMeant accepts, or -1.
int VyrContactNodes::FindAcrossTip(int node, const std::function<bool(int)>& isMeant) const {
  int found = -1;
  const VyrContactNode& own = nodes_[node];
  for (const int k : {0, 1}) {
    const VyrEdge* const edge = own.sides[k].edge;
    if (!edge) continue;
    // A gap at the node's own edge moves the place away from the tip, so the reach grows by it.
    const double reach = kReach * resolution_ + GetGap(own.sides[k]);
    VyrListPtrVyrCell faces;
    edge->GetBoundedCells(nullptr, faces);
    for (VyrCell* const face : faces) {
      const auto border = VyrFaceBorder::Get(static_cast<VyrFace*>(face));
      for (const int use : border->FindUsesNear({own.point, own.point}, reach)) {
        const VyrEdge* const next = border->GetUses()[use].edge;
        if (!next || next == edge) continue;
        for (const int i : FindOnNear(k, next, own.point, reach)) {
          if (i == node || nodes_[i].main >= 0 || !AreBesideOneCell(own.sides[1 - k], nodes_[i].sides[1 - k])) continue;
          if ((found < 0 || i < found) && isMeant(i)) found = i;
        }
      }
    }
  }
  return found;
}

// Here both operands must agree: the places have to be in related cells on each. The lowest index
// is returned, or -1.
int VyrContactNodes::FindBeside(int node, const std::function<bool(int)>& isMeant) const {
  int found = -1;
  const VyrContactNode& own = nodes_[node];
  VisitNear(own.point, [&](int i) {
    const VyrContactNode& other = nodes_[i];
    if (i == node || other.main >= 0 || !Covers(i, own.point) || !isMeant(i)) return;
    const bool isBeside =
        AreBesideOneCell(own.sides[0], other.sides[0]) && AreBesideOneCell(own.sides[1], other.sides[1]);
    if (isBeside && (found < 0 || i < found)) found = i;
  });
  return found;
}

// Returns the main node for the place, whether known or new. Of the known nodes that cover the
// point and may be the same, the nearest is taken.
int VyrContactNodes::Add(const VyrMathPoint& point, const VyrContactSide& first, const VyrContactSide& second) {
  int nearest = -1;
  VisitNear(point, [&](int i) {
    const double distance = nodes_[i].point.DistanceTo(point);
    const bool isNearer = nearest < 0 || distance < nodes_[nearest].point.DistanceTo(point);
    if (!isNearer || !Covers(i, point)) return;
    const double reach = kVyrOnePlace * resolution_;
    const VyrContactNode& node = nodes_[i];
    // Very near nodes are accepted as they are. Farther ones, though still covered, must be at the
    // same vertex or the same spot of an edge on at least one operand.
    if (distance >= reach && !AreOneOnEdge(node.sides[0], first, reach) && !AreOneOnEdge(node.sides[1], second, reach))
      return;
    if (LieAcrossFace(node, 0, first, second, resolution_) || LieAcrossFace(node, 1, second, first, resolution_))
      return;
    nearest = i;
  });
  // The search across gaps comes second, since it may unite several known nodes, which a direct
  // match makes unnecessary.
  if (nearest < 0) nearest = UniteAcrossGap(point, {first, second});
  if (nearest < 0) return AddApart(point, first, second);
  // The grid keeps united nodes under their old points, so the one found may have a main node
  // elsewhere.
  nearest = GetMain(nearest);
  Join(nearest, 0, WithoutFarCorner(first, point, nodes_[nearest].point));
  Join(nearest, 1, WithoutFarCorner(second, point, nodes_[nearest].point));
  return nearest;
}

// Makes a new node without looking for a known one. It is entered in the grid and under its edges
// and vertices, but not under faces.
int VyrContactNodes::AddApart(const VyrMathPoint& point, const VyrContactSide& first, const VyrContactSide& second) {
  nodes_.push_back({point, {first, second}});
  const int node = Size() - 1;
  grid_[GetCube(point)].push_back(node);
  for (const int k : {0, 1}) {
    const VyrContactSide& side = nodes_[node].sides[k];
    Register(node, k, nullptr, side.edge);
    Register(node, k, nullptr, side.vertex);
  }
  return node;
}

void VyrContactNodes::UniteFar(int node, int another) {
  const int main = GetMain(node), other = GetMain(another);
  if (main == other) return;
  // The reach must go past the other point, as Covers asks for less than it. For nodes 0.5 apart
  // and a resolution of 0.001 it becomes at least 0.501.
  nodes_[main].reach = std::max(nodes_[main].reach, nodes_[main].point.DistanceTo(nodes_[other].point) + resolution_);
  Unite(main, other);
}

double VyrContactNodes::GetReach(int node) const {
  double gap = 0;
  for (const VyrContactSide& side : nodes_[node].sides) {
    if (side.edge) gap = std::max(gap, VyrGetGapOf(side.edge));
  }
  // A gap within the resolution is simply added: with 0.001 and a gap of 0.0004 the reach is
  // 0.0024. It is never less than what uniting has given the node.
  return std::max(gap > resolution_ ? GetReachAcross(gap) : 2 * resolution_ + gap, nodes_[node].reach);
}

std::optional<VyrContactSide> VyrContactNodes::FindCommonSide(int node, int other, int operand,
                                                              double widestGap) const {
  return FindCommonSide(node, nodes_[node].sides[operand].GetCell(), other, nodes_[other].sides[operand].GetCell(),
                        widestGap);
}

// Takes the cells separately, so a caller can ask about others than the nodes' own. The distance
// between the nodes is part of the reach, because the place is measured from the first one.
std::optional<VyrContactSide> VyrContactNodes::FindCommonSide(int node, VyrCell* cell, int other, VyrCell* there,
                                                              double widestGap) const {
  if (!cell || !there) return std::nullopt;
  const VyrMathPoint& point = nodes_[node].point;
  const double reach = point.DistanceTo(nodes_[other].point) + GetReachAcross(widestGap);
  return VyrFindCommonPlace({cell, there}, point, reach);
}
