#include "VyrWirePackSide.h"

#include <numeric>
#include <optional>
#include <unordered_map>
#include <unordered_set>

#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCrvParam.h"
#include "VyrCutOperands.h"
#include "VyrDomainCuts.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrFace.h"
#include "VyrFaceTree.h"
#include "VyrLyingLinks.h"
#include "VyrMathConstants.h"
#include "VyrMathPoint.h"
#include "VyrMatterLayers.h"
#include "VyrPackSide.h"
#include "VyrShell.h"
#include "VyrSide.h"
#include "VyrSurface.h"
#include "VyrTangentSine.h"
#include "VyrTolerance.h"
#include "VyrVertex.h"
#include "VyrWire.h"

namespace {

// An edge from a place on it to one of its ends.
struct Way {
  const VyrEdgeCurve* curve = nullptr;
  double start = 0, end = 0;
  VyrMathVector direction;  // null when there is no way

  VyrMathPoint EvalPoint(double ratio) const { return curve->EvalPoint({std::lerp(start, end, ratio), curve}); }
  VyrMathPoint EvalAtDistance(double distance) const {
    const VyrMathPoint origin = EvalPoint(0);
    double near = 0, far = 1;
    for (int turn = 0; turn < 50; ++turn) {
      const double ratio = 0.5 * (near + far);
      (EvalPoint(ratio).DistanceTo(origin) < distance ? near : far) = ratio;
    }
    return EvalPoint(far);
  }
};

// Towards the edge's end (1) or its start (-1).
Way MakeWay(const VyrEdge* edge, const VyrCrvParam& from, short towards) {
  VyrCrvParam ends[2];
  edge->GetEndParams(ends[0], ends[1]);
  Way way{edge->GetCurve(), from.GetParam(), ends[towards == 1].GetParam(), {}};
  if (!edge->GetTangent(from, way.direction)) return {};
  if (towards == -1) way.direction = -way.direction;
  // What comes back, as a ring does, leads away only up to its middle.
  const VyrMathPoint start = way.EvalPoint(0);
  if (way.EvalPoint(0.5).DistanceTo(start) > way.EvalPoint(1).DistanceTo(start))
    way.end = std::midpoint(way.start, way.end);
  return way;
}

// From the vertex at the edge's start (1) or end (-1).
Way MakeWay(const VyrVertex* vertex, const VyrEdge* edge, short side) {
  VyrCrvParam at;
  return vertex->GetParamOnEdge(edge, at, side) ? MakeWay(edge, at, side) : Way();
}

// How a way leaves another one that begins like it, in directions square to the other one's: where it has parted from
// it by more than the resolution, and where it is farthest from it. Null when they stay together.
struct Parting {
  VyrMathVector first, farthest;
};

Parting FindParting(const Way& way, const Way& other) {
  Parting parting;
  if (!other.curve) return parting;
  const double resolution = way.curve->GetTolerance().GetResolution();
  const double reach =
      std::min(way.EvalPoint(1).DistanceTo(way.EvalPoint(0)), other.EvalPoint(1).DistanceTo(other.EvalPoint(0)));
  // Both may begin a trifle beside each other.
  const VyrMathVector start = way.EvalPoint(0) - other.EvalPoint(0);
  for (double distance = 10 * resolution; distance <= reach; distance *= 2) {
    VyrMathVector aside = way.EvalAtDistance(distance) - other.EvalAtDistance(distance) - start;
    if (aside.Norm() <= resolution) continue;
    aside = aside - other.direction * (aside * other.direction);
    if (parting.first.Norm() == 0) parting.first = aside;
    if (aside.Norm() > parting.farthest.Norm()) parting.farthest = aside;
  }
  parting.first.Normalize();
  parting.farthest.Normalize();
  return parting;
}

// The oriented normal of a shell where the point lies on one of its faces.
bool EvalShellNormal(const VyrCutOperands& operands, VyrFace* face, const VyrMathPoint& point, VyrMathVector& normal) {
  VyrSurParam at;
  if (face->GetSurface()->GetParam(point, at) == 0 || !face->EvalNormal(at, normal)) return false;
  normal = normal * operands.GetSense(face);
  return true;
}

// A wire as it goes on from a place (0) and back from it (1).
struct Crossed {
  Way ways[2];
};

std::optional<Crossed> FindWireAt(const VyrCutOperands& operands, VyrCell* support, const VyrMathPoint& point) {
  Crossed crossed;
  VyrListPtrVyrCell edges{support};
  if (support->GetDimension() == 0) {
    edges.RemoveAll();
    operands.GetBoundedCells(support, edges);
  }
  for (VyrCell* const cell : edges) {
    auto* const edge = static_cast<VyrEdge*>(cell);
    short sense = 1;
    const VyrDomain* const domain = operands.GetDomain(edge, sense);
    if (!domain || !domain->IsATypeOf(VyrWire::kTypeId)) continue;
    if (support->GetDimension() == 1) {
      VyrCrvParam at;
      // Where a joined wire is crossed in its gap, its vertex lies beside the edge.
      if (!edge->GetCurve()->GetParam(point, at)) at = VyrFindFootOn(*edge, point);
      crossed.ways[0] = MakeWay(edge, at, sense);
      crossed.ways[1] = MakeWay(edge, at, -sense);
      continue;
    }
    auto* const vertex = static_cast<VyrVertex*>(support);
    for (const short side : {1, -1}) {
      const VyrVertex* const end = side == 1 ? edge->GetStartVertex() : edge->GetEndVertex();
      if (end == vertex) crossed.ways[side * sense == 1 ? 0 : 1] = MakeWay(vertex, edge, side);
    }
  }
  // Beyond its end a wire runs straight on.
  for (const int way : {0, 1}) {
    if (!crossed.ways[way].curve) crossed.ways[way].direction = -crossed.ways[1 - way].direction;
  }
  if (crossed.ways[0].direction.Norm() == 0) return std::nullopt;
  return crossed;
}

// A way that leaves at so small an angle may come back before it has left by more than the resolution: see where it
// goes.
constexpr double kFlatSine = 0.15;
std::optional<short> FindSideBeyond(const VyrCutOperands& operands, const Way& way, VyrFace* face) {
  std::optional<short> guess;
  const double resolution = way.curve->GetTolerance().GetResolution();
  const double reach = way.EvalPoint(1).DistanceTo(way.EvalPoint(0));
  for (double distance = 10 * resolution; distance <= reach; distance *= 2) {
    const VyrMathPoint point = way.EvalAtDistance(distance);
    VyrSurParam foot;
    VyrMathVector normal;
    if (face->GetSurface()->GetParam(point, foot) == 0 || !EvalShellNormal(operands, face, point, normal))
      return std::nullopt;
    const double height = (point - face->GetSurface()->EvalPoint(foot)) * normal;
    if (std::abs(height) > resolution) return height > 0 ? -1 : 1;
    if (!guess && std::abs(height) > 0.1 * resolution) guess = height > 0 ? -1 : 1;
  }
  return guess;
}

// A face as it leaves an edge or a vertex: all directions between a ray and the one that lies `opening` further
// inwards.
struct Sector {
  VyrFace* face;
  VyrMathVector normal, ray, inwards;  // the normal oriented as in the shell
  double opening = Vyr2PI;

  bool Contains(const VyrMathVector& direction) const { return Turn(direction) <= opening; }
  double Turn(const VyrMathVector& direction) const {
    const double angle = std::atan2(direction * inwards, direction * ray);
    return angle < 0 ? angle + Vyr2PI : angle;
  }
  VyrMathVector GetLastRay() const { return ray * std::cos(opening) + inwards * std::sin(opening); }
};

// Null when the edge does not bound the face. A seam has the face all round it.
std::optional<Sector> FindSectorAtEdge(const VyrCutOperands& operands, VyrFace* face, const VyrEdge* edge,
                                       const VyrMathPoint& point, const VyrMathVector& along) {
  VyrSurParam at;
  Sector sector{face, {}, {}, {}};
  VyrMathVector own;
  const short side = edge->GetSideInFace(face);
  if (side == 0 || face->GetSurface()->GetParam(point, at) == 0 || !face->EvalNormal(at, own)) return std::nullopt;
  if (!EvalShellNormal(operands, face, point, sector.normal)) return std::nullopt;
  sector.ray = along;
  sector.inwards = (own ^ along) * (side == -1 ? -1 : 1);
  if (std::abs(side) == 1) sector.opening = VyrPI;
  return sector;
}

std::optional<Sector> FindSectorAtVertex(const VyrCutOperands& operands, VyrFace* face, const VyrVertex* vertex) {
  std::vector<Sector> found;
  VyrListPtrVyrCell edges;
  face->GetAllCells(edges, 1);
  for (VyrCell* const cell : edges) {
    auto* const edge = static_cast<VyrEdge*>(cell);
    for (const short side : {1, -1}) {
      if ((side == 1 ? edge->GetStartVertex() : edge->GetEndVertex()) != vertex) continue;
      const VyrMathVector away = MakeWay(vertex, edge, side).direction;
      std::optional<Sector> sector = FindSectorAtEdge(operands, face, edge, vertex->GetMathPoint(), away * side);
      if (!sector) return std::nullopt;
      sector->ray = away;
      found.push_back(*sector);
    }
  }
  if (found.empty() || found.size() > 2) return std::nullopt;
  found[0].opening = found.size() == 1 ? Vyr2PI : found[0].Turn(found[1].ray);
  return found[0];
}

// The faces that meet in an edge or a vertex of a shell.
std::vector<Sector> FindSectorsAt(const VyrCutOperands& operands, VyrCell* support, const VyrMathPoint& point) {
  std::vector<Sector> sectors;
  VyrListPtrVyrCell edges{support}, faces;
  if (support->GetDimension() == 0) {
    edges.RemoveAll();
    operands.GetBoundedCells(support, edges);
  }
  for (VyrCell* const edge : edges) {
    if (edge->GetDimension() == 1) operands.GetBoundedCells(edge, faces);
  }
  faces.RemoveDuplicates();
  VyrCrvParam at;
  VyrMathVector along;
  if (support->GetDimension() == 1) {
    const auto* const edge = static_cast<VyrEdge*>(support);
    // A place in the gap of a joint lies beside it.
    if (!edge->GetCurve()->GetParam(point, at)) at = VyrFindFootOn(*edge, point);
    if (!edge->GetTangent(at, along)) return sectors;
  }
  for (VyrCell* const cell : faces) {
    auto* const face = static_cast<VyrFace*>(cell);
    const std::optional<Sector> sector =
        support->GetDimension() == 1 ? FindSectorAtEdge(operands, face, static_cast<VyrEdge*>(support), point, along)
                                     : FindSectorAtVertex(operands, face, static_cast<VyrVertex*>(support));
    if (sector) sectors.push_back(*sector);
  }
  return sectors;
}

// On which side of what cuts it a wire leaves a vertex. It is sure where the wire leaves at no flat angle.
struct Leaving {
  short side;
  bool isSure = false;
};

std::optional<Leaving> MakeUnsure(const std::optional<short>& side) {
  if (!side) return std::nullopt;
  return Leaving{*side};
}

// The nearest face decides; beside an edge, all that meet there do.
std::optional<Leaving> CompareWithSectors(const VyrCutOperands& operands, const Way& way,
                                          const std::vector<Sector>& sectors) {
  const VyrMathVector& direction = way.direction;
  double nearest = VyrPI;
  VyrMathVector normal;
  const auto look = [&](double angle, const VyrMathVector& there) {
    if (angle > nearest + kVyrTangentSine) return;
    if (angle < nearest - kVyrTangentSine) normal = {};
    nearest = std::min(angle, nearest);
    normal = normal + there;
  };
  const auto getAngle = [&](const VyrMathVector& ray) { return std::atan2((direction ^ ray).Norm(), direction * ray); };
  for (const Sector& sector : sectors) {
    if (sector.Contains(direction)) {
      const double rise = std::abs(direction * sector.normal);
      if (rise < kVyrTangentSine) return MakeUnsure(FindSideBeyond(operands, way, sector.face));
      look(std::asin(std::min(1.0, rise)), sector.normal);
    } else {
      look(std::min(getAngle(sector.ray), getAngle(sector.GetLastRay())), sector.normal);
    }
  }
  const double rise = direction * normal;
  if (nearest < kVyrTangentSine || std::abs(rise) < kVyrTangentSine) return std::nullopt;
  return Leaving{static_cast<short>(rise > 0 ? -1 : 1), nearest > kFlatSine && std::abs(rise) > kFlatSine};
}

// The faces around a point on an edge or a vertex of a shell, laid out flat: angles run on from face to face, to the
// left with the oriented normals up.
class Fan {
public:
  explicit Fan(std::vector<Sector> sectors = {}) {
    const auto getRay = [](const Sector& sector, bool isLast) {
      return isLast == RunsLeft(sector) ? sector.GetLastRay() : sector.ray;
    };
    // An open fan begins at the border.
    const auto follows = [&](const Sector& next, const Sector& sector) {
      return (getRay(sector, true) - getRay(next, false)).Norm() < kVyrTangentSine;
    };
    for (std::size_t i = 0; i < sectors.size(); ++i) {
      const auto isAfter = [&](const Sector& other) { return follows(sectors[i], other); };
      if (std::ranges::none_of(sectors, isAfter)) std::swap(sectors[0], sectors[i]);
    }
    while (!sectors.empty()) {
      auto next = sectors.begin();
      if (!sectors_.empty()) {
        next = std::ranges::find_if(sectors, [&](const Sector& other) { return follows(other, sectors_.back()); });
        if (next == sectors.end()) {
          sectors_.clear();
          break;
        }
      }
      starts_.push_back(turn_);
      turn_ += next->opening;
      sectors_.push_back(*next);
      sectors.erase(next);
    }
  }

  bool IsEmpty() const { return sectors_.empty(); }
  double GetTurn() const { return turn_; }
  double GetAngle(const VyrMathVector& direction) const {
    double least = 2, angle = 0;
    for (std::size_t i = 0; i < sectors_.size(); ++i) {
      const Sector& sector = sectors_[i];
      double within = sector.Turn(direction);
      if (within > sector.opening) within = within - sector.opening < Vyr2PI - within ? sector.opening : 0;
      const VyrMathVector there = sector.ray * std::cos(within) + sector.inwards * std::sin(within);
      const double off = (direction - there).Norm();
      if (off >= least) continue;
      least = off;
      angle = starts_[i] + (RunsLeft(sector) ? within : sector.opening - within);
    }
    return angle;
  }

private:
  static bool RunsLeft(const Sector& sector) { return (sector.ray ^ sector.inwards) * sector.normal > 0; }

  std::vector<Sector> sectors_;
  std::vector<double> starts_;
  double turn_ = 0;
};

// Where one of the cells is known to lie on a vertex or an edge of a shell.
Fan FindFan(const VyrCutOperands& operands, const VyrListPtrVyrCell& cells, const VyrMathPoint& point) {
  for (const int dimension : {0, 1}) {
    for (VyrCell* const cell : cells) {
      const VyrLyingLinks* const links = cell->HasLyingLinks() ? &cell->GetLyingLinks() : nullptr;
      for (int i = 1; const VyrLyingLink* const link = links ? links->GetLink(i) : nullptr; ++i) {
        if (link->support->GetDimension() != dimension) continue;
        if (std::vector<Sector> sectors = FindSectorsAt(operands, link->support, point); !sectors.empty()) {
          return Fan(std::move(sectors));
        }
      }
    }
  }
  return Fan();
}

// By the turns from a wire's way on to a place beside it and to its way back.
std::optional<short> JudgeTurns(double at, double back, double whole) {
  if (std::min({at, whole - at, std::abs(at - back)}) < kVyrTangentSine) return std::nullopt;
  return at < back ? -1 : 1;
}

// Left of a wire is what comes first when one turns from its way on to its way back.
std::optional<short> CompareWithWire(const Way& way, const Crossed& crossed, VyrMathVector up, const Fan& fan) {
  // A way that leaves the wire at a small angle may cross it again at once, and is judged where it has left it.
  constexpr double kAside = 0.01;
  VyrMathVector leaves = way.direction, across = leaves;
  for (const Way& along : crossed.ways) {
    const double sine = (along.direction ^ leaves).Norm();
    if (sine > kFlatSine || along.direction * leaves < 0) continue;
    const Parting parting = FindParting(way, along);
    if (parting.first.Norm() == 0 && sine <= kVyrTangentSine) return std::nullopt;
    if (parting.first.Norm() == 0) continue;
    leaves = along.direction + parting.first * kAside;
    leaves.Normalize();
    across = parting.farthest;
    break;
  }
  if (!fan.IsEmpty()) {
    const double whole = fan.GetTurn();
    double ways[2];
    for (const int k : {0, 1}) {
      const bool isEnd = !crossed.ways[k].curve;
      ways[k] = fan.GetAngle(crossed.ways[isEnd ? 1 - k : k].direction) + (isEnd ? whole / 2 : 0);
    }
    const auto turn = [&](double angle) { return std::fmod(angle - ways[0] + 2 * whole, whole); };
    // Beside a joint a way may first leave its sheet, where the other one has not begun yet.
    if (const auto side = JudgeTurns(turn(fan.GetAngle(leaves)), turn(ways[1]), whole)) return side;
  }
  if (up.Norm() == 0) {
    up = crossed.ways[0].direction ^ across;
    if (up.Norm() < kVyrTangentSine) up = crossed.ways[1].direction ^ across;
    if (up.Normalize() < kVyrTangentSine) return std::nullopt;
    const double first = std::abs(up.GetX()) > kVyrTangentSine   ? up.GetX()
                         : std::abs(up.GetY()) > kVyrTangentSine ? up.GetY()
                                                                 : up.GetZ();
    if (first < 0) up = -up;
  }
  const VyrMathVector on = crossed.ways[0].direction, left = up ^ on;
  const auto turn = [&](const VyrMathVector& direction) {
    const double angle = std::atan2(direction * left, direction * on);
    return angle < 0 ? angle + Vyr2PI : angle;
  };
  return JudgeTurns(turn(leaves), turn(crossed.ways[1].direction), Vyr2PI);
}

// The wire that is cut may be a copy: the vertex still lies on the original, which has the same curves there. Another
// wire may share some of them.
bool IsOriginal(const VyrCutOperands& operands, VyrCell* support, const VyrListPtrVyrCell& ownEdges) {
  VyrListPtrVyrCell edges{support};
  if (support->GetDimension() == 0) {
    edges.RemoveAll();
    operands.GetBoundedCells(support, edges);
  }
  std::vector<const VyrEdgeCurve*> curves;
  for (const VyrCell* const cell : edges) {
    if (cell->GetDimension() == 1) curves.push_back(static_cast<const VyrEdge*>(cell)->GetCurve());
  }
  return std::all_of(ownEdges.begin(), ownEdges.end(), [&](const VyrCell* own) {
    const auto found = std::find(curves.begin(), curves.end(), static_cast<const VyrEdge*>(own)->GetCurve());
    if (found == curves.end()) return false;
    if (support->GetDimension() == 0) curves.erase(found);
    return true;
  });
}

// The wire lies on a shell, of which this is a cell. That has nothing to do with the cut.
bool HoldsWire(const VyrCell* support, const VyrListPtrVyrCell& ownEdges) {
  return std::ranges::all_of(ownEdges, [&](VyrCell* edge) {
    if (!edge->HasLyingLinks()) return false;
    const VyrLyingLinks& links = edge->GetLyingLinks();
    for (int i = 1; const VyrLyingLink* const link = links.GetLink(i); ++i) {
      if (!link->active && (link->support == support || support->IsBounding(link->support))) return true;
    }
    return false;
  });
}

// The edges and wires that meet in a cutting vertex bound it; a bare one cuts alone.
bool IsBare(const VyrCutOperands& operands, const VyrVertex* vertex, const VyrWire* wire) {
  VyrListPtrVyrCell edges;
  operands.GetBoundedCells(vertex, edges);
  return std::all_of(edges.begin(), edges.end(), [&](const VyrCell* edge) { return edge->IsIn(wire); });
}

// What the cell on which a vertex of the wire lies has to do with the wire there.
enum class Role { kNone, kHolds, kCuts };

Role FindRole(const VyrCutOperands& operands, const VyrLyingLink& link, const VyrWire* wire,
              const VyrListPtrVyrCell& ownEdges) {
  VyrCell* const support = link.support;
  if (support->IsIn(wire)) return Role::kNone;
  if (operands.MayHoldOriginal() && IsOriginal(operands, support, ownEdges)) return Role::kNone;
  if (!link.active && HoldsWire(support, ownEdges)) return Role::kHolds;
  return operands.Hold(support) ? Role::kCuts : Role::kNone;
}

void AddFacesAround(const VyrCutOperands& operands, VyrCell* cell, VyrListPtrVyrCell& faces) {
  if (cell->GetDimension() == 2) {
    faces.Append(cell);
    return;
  }
  VyrListPtrVyrCell bounded;
  operands.GetBoundedCells(cell, bounded);
  for (VyrCell* const next : bounded) AddFacesAround(operands, next, faces);
}

// Shells that cut the wire at a vertex. False when something else does, or one that is open.
bool AddClosedShells(const VyrCutOperands& operands, VyrVertex* vertex, const VyrWire* wire,
                     VyrListPtrVyrShell& shells) {
  VyrListPtrVyrCell ownEdges;
  vertex->GetBoundedCells(wire, ownEdges);
  const VyrLyingLinks* const links = vertex->HasLyingLinks() ? &vertex->GetLyingLinks() : nullptr;
  bool isCut = false;
  for (int i = 1; const VyrLyingLink* const link = links ? links->GetLink(i) : nullptr; ++i) {
    if (FindRole(operands, *link, wire, ownEdges) != Role::kCuts) continue;
    VyrListPtrVyrCell faces;
    AddFacesAround(operands, link->support, faces);
    if (faces.Size() == 0) return false;
    for (const VyrCell* const face : faces) {
      for (const VyrUse& use : face->GetHolders()) {
        if (use.holder->GetTypeId() != VyrShell::kTypeId || !operands.Hold(use.holder)) continue;
        auto* const shell = static_cast<VyrShell*>(use.holder);
        if (shells.Locate(shell)) continue;
        if (VyrFaceTree::GetFreeBorder(*shell).Size() > 0) return false;
        shells.Append(shell);
      }
    }
    isCut = true;
  }
  return isCut;
}

// The inside of closed shells is known everywhere, also where the ends of a chain don't tell it: at the tip of a cone,
// or where it only touches a ball. 10 when something else cuts the wire.
short FindSideOfClosedShells(const VyrCutOperands& operands, const VyrWire* wire, const VyrListPtrVyrVertex& ends,
                             const VyrListPtrVyrCell& edges) {
  VyrListPtrVyrShell shells;
  const auto isCutByClosed = [&](VyrVertex* end) { return AddClosedShells(operands, end, wire, shells); };
  if (!std::ranges::all_of(ends, isCutByClosed) || !shells.Size()) return VyrSideUnknown;
  return VyrPackSide::FindNearby(VyrMatterLocator(shells), edges);
}

// Two wires are compared on the shell that holds both.
void EvalCommonNormal(const VyrCutOperands& operands, const VyrLyingLinks& links, VyrCell* other, const VyrWire* wire,
                      const VyrListPtrVyrCell& ownEdges, const VyrMathPoint& point, VyrMathVector& up) {
  if (!other->HasLyingLinks()) return;
  for (int i = 1; const VyrLyingLink* const link = links.GetLink(i); ++i) {
    VyrCell* const support = link->support;
    if (support == other || support->IsIn(wire) || link->active || !HoldsWire(support, ownEdges) ||
        !other->GetLyingLinks().Find(support))
      continue;
    VyrListPtrVyrCell faces{support};
    if (support->GetDimension() == 1) faces.RemoveAll(), operands.GetBoundedCells(support, faces);
    if (faces.Size() && faces[1]->GetDimension() == 2)
      EvalShellNormal(operands, static_cast<VyrFace*>(faces[1]), point, up);
    return;
  }
}

std::optional<Leaving> FindSideAtVertex(const VyrCutOperands& operands, VyrVertex* vertex, const Way& way, bool isStart,
                                        const VyrWire* wire) {
  const VyrMathPoint point = vertex->GetMathPoint();
  VyrMathVector up;
  std::optional<Crossed> crossed;
  std::vector<Sector> sectors;
  VyrFace *face = nullptr, *host = nullptr;
  VyrCell* other = nullptr;
  bool onVertex = false, isAlone = IsBare(operands, vertex, wire);
  VyrListPtrVyrCell ownEdges;
  vertex->GetBoundedCells(wire, ownEdges);
  const VyrLyingLinks* const links = vertex->HasLyingLinks() ? &vertex->GetLyingLinks() : nullptr;
  for (int i = 1; const VyrLyingLink* const link = links ? links->GetLink(i) : nullptr; ++i) {
    VyrCell* const support = link->support;
    const Role role = FindRole(operands, *link, wire, ownEdges);
    if (role == Role::kNone) continue;
    const bool isHost = role == Role::kHolds;
    isAlone = isAlone && isHost;
    if (support->GetDimension() == 2) {
      if (isHost) {
        host = static_cast<VyrFace*>(support);
        continue;
      }
      face = static_cast<VyrFace*>(support);
      EvalShellNormal(operands, face, point, up);
      continue;
    }
    if (!crossed && !isHost && (crossed = FindWireAt(operands, support, point))) other = support;
    VyrListPtrVyrCell faces;
    if (support->GetDimension() == 1) operands.GetBoundedCells(support, faces);
    if (faces.Size() && up.Norm() == 0) EvalShellNormal(operands, static_cast<VyrFace*>(faces[1]), point, up);
    if (isHost) continue;
    if (sectors.empty()) sectors = FindSectorsAt(operands, support, point);
    onVertex = onVertex || support->GetDimension() == 0;
  }
  if (host && up.Norm() == 0) EvalShellNormal(operands, host, point, up);
  if (crossed && other) EvalCommonNormal(operands, *links, other, wire, ownEdges, point, up);
  if (crossed) {
    VyrListPtrVyrCell cells = ownEdges;
    cells.Append(vertex);
    if (other) cells.Append(other);
    return MakeUnsure(CompareWithWire(way, *crossed, up, FindFan(operands, cells, point)));
  }
  if (!sectors.empty()) return CompareWithSectors(operands, way, sectors);
  if (up.Norm() > 0 && !isAlone) {
    const double rise = up * way.direction;
    const auto beyond = face && std::abs(rise) < kFlatSine ? FindSideBeyond(operands, way, face) : std::nullopt;
    if (beyond) return Leaving{*beyond};
    if (std::abs(rise) < kVyrTangentSine) return std::nullopt;
    return Leaving{static_cast<short>(rise > 0 ? -1 : 1), std::abs(rise) > kFlatSine};
  }
  if (!onVertex && !isAlone) return std::nullopt;
  return Leaving{static_cast<short>(isStart ? -1 : 1)};
}

// An edge that cuts lies along the pack.
bool IsConfused(VyrCell* edge) {
  if (!edge->HasLyingLinks()) return false;
  VyrListPtrVyrCell guests;
  edge->GetLyingLinks().GetGuests(guests);
  return std::any_of(guests.begin(), guests.end(), [&](VyrCell* guest) {
    const VyrLyingLink* const link = guest->GetDimension() == 1 ? guest->GetLyingLinks().Find(edge) : nullptr;
    return link && link->active;
  });
}

int GetNumber(const VyrWire* wire, int edge) {
  const int count = wire->GetNbCells();
  return (edge - 1 + count) % count + 1;
}

// What the cuts at the ends of a pack tell of its side.
struct PackEnds {
  VyrListPtrVyrVertex cuts;
  short side = VyrSideUnknown;
  bool isSure = false, isUnanimous = true;
};

PackEnds LookAtEnds(const VyrWire* wire, int first, int last, const VyrCutOperands& operands) {
  PackEnds ends;
  for (const bool isStart : {true, false}) {
    const int number = GetNumber(wire, isStart ? first : last);
    short sense = 1;
    auto* const edge = static_cast<VyrEdge*>(wire->GetCell(number, &sense));
    VyrVertex* const vertex = wire->GetVertex(isStart ? number - 1 : number);
    if (!VyrDomainCuts::Get(wire)->IsBarrier(vertex)) continue;
    ends.cuts.Append(vertex);
    const Way way = MakeWay(vertex, edge, isStart ? sense : -sense);
    const std::optional<Leaving> leaving =
        way.curve ? FindSideAtVertex(operands, vertex, way, isStart, wire) : std::nullopt;
    if (!leaving) continue;
    ends.isUnanimous = ends.isUnanimous && (ends.side == VyrSideUnknown || ends.side == leaving->side);
    ends.isSure = ends.isSure || leaving->isSure;
    ends.side = leaving->side;
  }
  return ends;
}

// The wire or shell that cuts another wire at a vertex, null for a point.
const VyrDomain* FindCutter(const VyrCutOperands& operands, VyrVertex* vertex, const VyrWire* wire) {
  VyrListPtrVyrCell ownEdges;
  vertex->GetBoundedCells(wire, ownEdges);
  const VyrLyingLinks* const links = vertex->HasLyingLinks() ? &vertex->GetLyingLinks() : nullptr;
  for (int i = 1; const VyrLyingLink* const link = links ? links->GetLink(i) : nullptr; ++i) {
    if (FindRole(operands, *link, wire, ownEdges) != Role::kCuts) continue;
    const VyrCell* top = link->support;
    for (VyrListPtrVyrCell bounded; operands.GetBoundedCells(top, bounded), bounded.Size(); bounded.RemoveAll()) {
      top = bounded[1];
    }
    short sense = 1;
    if (top->GetDimension() > 0) return operands.GetDomain(top, sense);
  }
  return nullptr;
}

// Against all closed shells of the body that cuts a piece, which may overlap; 10 unless there are several.
short FindSideAmongShells(const VyrCutOperands& operands, const VyrWire* wire, const VyrListPtrVyrVertex& ends,
                          const VyrListPtrVyrCell& edges) {
  const VyrMatterLayers* layers = nullptr;
  for (VyrVertex* const end : ends) {
    const auto* const shell = VyrAs<VyrShell>(FindCutter(operands, end, wire));
    if (!shell || !VyrDomainCuts::Get(wire)->IsClosed(*shell)) return VyrSideUnknown;
    layers = operands.FindLayers(shell, wire);
  }
  return layers ? layers->FindSide(edges) : VyrSideUnknown;
}

const std::unordered_set<const VyrCell*>& FindSingleCuts(const VyrWire* wire, const VyrCutOperands& operands) {
  VyrDomainCuts& cuts = *VyrDomainCuts::Get(wire);
  if (cuts.GetSingleCuts()) return *cuts.GetSingleCuts();
  std::unordered_map<const VyrDomain*, VyrListPtrVyrCell> placesOf;
  for (VyrCell* const barrier : cuts.GetBarriers()) {
    const VyrDomain* const cutter = FindCutter(operands, static_cast<VyrVertex*>(barrier), wire);
    if (cutter) placesOf[cutter].Append(barrier);
  }
  auto& single = cuts.GetSingleCuts().emplace();
  for (const auto& [cutter, places] : placesOf) {
    if (places.Size() == 1) single.insert(places[1]);
  }
  return single;
}

// What cuts a closed wire only once ends inside it, and parts nothing there: the next cuts of others tell the side.
short FindSideBeyondSingleCuts(const VyrWire* wire, int first, int last, const VyrCutOperands& operands) {
  const auto& single = FindSingleCuts(wire, operands);
  const int count = wire->GetNbCells(), length = last - first + 1;
  const auto isPassed = [&](int edge) {
    const VyrVertex* const start = wire->GetVertex(GetNumber(wire, edge) - 1);
    return single.contains(start) || !VyrDomainCuts::Get(wire)->IsBarrier(start);
  };
  while (last - first + 1 < count && isPassed(first)) --first;
  while (last - first + 1 < count && isPassed(last + 1)) ++last;
  if (last - first + 1 == length) return VyrSideUnknown;
  const PackEnds ends = LookAtEnds(wire, first, last, operands);
  return ends.isUnanimous ? ends.side : VyrSideUnknown;
}

}  // namespace

short VyrFindWirePackSide(const VyrWire* wire, int first, int last, const VyrCutOperands& operands) {
  if (!VyrDomainCuts::Get(wire)) return VyrSideUnknown;
  if (IsConfused(wire->GetCell(GetNumber(wire, first)))) return 0;
  const PackEnds ends = LookAtEnds(wire, first, last, operands);
  const bool isSure = ends.isSure && ends.isUnanimous;
  if (isSure && ends.side == -1) return -1;
  VyrListPtrVyrCell edges;
  for (int i = first; i <= last; ++i) edges.Append(wire->GetCell(GetNumber(wire, i)));
  // Outside of what has cut it a piece may lie in another shell of the same body.
  short side = FindSideAmongShells(operands, wire, ends.cuts, edges);
  if (isSure && side == VyrSideUnknown) return ends.side;
  if (side == VyrSideUnknown) side = FindSideOfClosedShells(operands, wire, ends.cuts, edges);
  if (side != VyrSideUnknown || ends.isUnanimous) return side != VyrSideUnknown ? side : ends.side;
  return wire->IsClosed() ? FindSideBeyondSingleCuts(wire, first, last, operands) : VyrSideUnknown;
}
