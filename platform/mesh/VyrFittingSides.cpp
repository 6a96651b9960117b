/*
 * Works out what a mesh of a body's round faces must follow to meet a second body made of flat
 * triangles: pieces of triangle sides and single corners inside a face, parameters at which border
 * edges are cut, and places to which points move. The first constructor finds the triangles
 * covering cylinder, cone and sphere faces, then shared corners, and then a Reader lays the
 * triangle sides into the faces. Both constructors add lines where one cylinder touches another
 * from within. Results gather in maps keyed by face, edge or vertex, which GetCuts, GetSides,
 * FindCorner and Settle read afterwards.
 */
#include "VyrFittingSides.h"

#include <algorithm>
#include <cmath>

#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCone.h"
#include "VyrCylinder.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrFaceLocator.h"
#include "VyrFaceTree.h"
#include "VyrHashTable.h"
#include "VyrMathConstants.h"
#include "VyrPlane.h"
#include "VyrSphere.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrVertex.h"

namespace {
// Corners of triangles that stand for a surface lie on it within the resolution: files and scanners round them. Where a
// cut has passed them, they lie beside it by up to the sag, and tell nothing of it. What is worked out from them is to
// be exacter.
constexpr double kShareOfResolution = 0.1;
// Times the sag this becomes room_, the distance within which triangles still count as standing
// for a surface: a sag of 0.05 gives a room of 0.2.
constexpr double kRoomInSags = 4;

// Faces on other surfaces, planes among them, get no covering triangles; they still count as
// neighbours in Settle and FindCorners.
bool IsFitting(const VyrSurface& surface) {
  return surface.IsATypeOf(VyrCylinder::kTypeId) || surface.IsATypeOf(VyrCone::kTypeId) ||
         surface.IsATypeOf(VyrSphere::kTypeId);
}

// Infinite where the surface has no parameter for the point, so that comparisons with a room or
// the resolution fail there instead of passing.
double GetDistance(const VyrSurface& surface, const VyrMathPoint& point) {
  VyrSurParam at;
  return surface.GetParam(point, at) ? surface.EvalPoint(at).DistanceTo(point) : VyrMathInfinite;
}

// A face itself, or those around an edge or a vertex.
VyrListPtrVyrCell GetFacesAt(const VyrCell& cell, const VyrBody* body) {
  VyrListPtrVyrCell faces{const_cast<VyrCell*>(&cell)};
  // Climbs one dimension a round: two rounds from a vertex, one from an edge, none from a face. A
  // face reached over two edges must be listed once, since FindCorners counts the faces.
  for (int dimension = cell.GetDimension(); dimension < 2; ++dimension) {
    VyrListPtrVyrCell upper;
    for (const VyrCell* const one : faces) one->GetBoundedCells(body, upper);
    faces = VyrListPtrVyrCell();
    for (VyrCell* const one : upper) faces.AppendIfAbsent(one);
  }
  return faces;
}

// Whether a triangle, or what became of some, nowhere leaves a surface by more than the room.
bool IsCovering(const VyrFace& triangle, const VyrSurface& surface, double room) {
  // Allows about 26 degrees between the normals. The absolute value is compared, so a triangle
  // turned the other way covers as well.
  constexpr double kLeastCosine = 0.9;
  const auto isNear = [&](const VyrMathPoint& point) { return GetDistance(surface, point) <= room; };
  if (!triangle.IsFlat()) return false;
  VyrSurParam inside, at;
  VyrMathVector normal, there;
  if (!triangle.GetInnerParam(inside)) return false;
  const VyrMathPoint middle = triangle.GetSurface()->EvalPoint(inside);
  // Nearness alone would accept a small triangle standing across the surface, hence the normals.
  // The middles of the sides are tested because a chord leaves a round surface most between its
  // ends: 2 long on radius 10, by about 0.05.
  return isNear(middle) && surface.GetParam(middle, at) && surface.EvalNormal(at, there) &&
         triangle.EvalNormal(inside, normal) && std::abs(normal * there) >= kLeastCosine &&
         std::ranges::all_of(VyrCellsOf<VyrEdge>(&triangle), [&](const VyrEdge* side) {
           const VyrMathPoint start = side->GetStartVertex()->GetMathPoint();
           return isNear(start) && isNear(start + (side->GetEndVertex()->GetMathPoint() - start) * 0.5);
         });
}

// The nearest point on all planes that were added, as far as these are not one.
class PlaneFoot {
public:
  explicit PlaneFoot(const VyrMathPoint& point) : point_(point) {}

  // Expects a unit normal. What the known normals already contribute is taken off both normal and
  // height, so the new step leaves the earlier planes fulfilled. With way (1, 0, 0) from the plane
  // x = 1, a normal (0.6, 0.8, 0) at height 2 leaves height 1.4 and length 0.8; the step is 1.75
  // along y, and 0.6 * 1 + 0.8 * 1.75 = 2.
  void Add(const VyrMathPoint& origin, VyrMathVector normal) {
    // The remaining length is the sine of the angle between the new normal and the known ones.
    // Dividing by a small one would throw the foot far away, so such a plane is left out; planes
    // added earlier therefore take precedence.
    constexpr double kLeastSine = 0.2;
    double height = (origin - point_) * normal;
    for (const VyrMathVector& known : normals_) {
      const double along = known * normal;
      height -= along * (way_ * known);
      normal = normal - known * along;
    }
    const double length = normal.Norm();
    if (normals_.size() == 3 || length < kLeastSine) return;
    normals_.push_back(normal * (1 / length));
    way_ = way_ + normals_.back() * (height / length);
  }

  bool IsBound() const { return !normals_.empty(); }
  const VyrMathVector& GetWay() const { return way_; }
  VyrMathPoint Get() const { return point_ + way_; }

private:
  VyrMathPoint point_;
  std::vector<VyrMathVector> normals_;  // square to each other
  VyrMathVector way_;
};

// Round surfaces are passed over; without a plane face around, the point comes back unchanged.
VyrMathPoint ProjectOnPlanes(const VyrMathPoint& point, const VyrListPtrVyrCell& faces) {
  PlaneFoot foot(point);
  for (const VyrCell* const face : faces) {
    const auto* const plane = VyrAs<VyrPlane>(static_cast<const VyrFace*>(face)->GetSurface());
    if (plane) foot.Add(plane->GetMathPlane().GetOrigin(), plane->GetMathPlane().GetNormal());
  }
  return foot.Get();
}
}  // namespace

// What lies on one face.
class VyrFittingSides::Reader {
public:
  Reader(VyrFittingSides& into, const VyrFace& face)
      : into_(into),
        face_(face),
        surface_(*face.GetSurface()),
        resolution_(face.GetTolerance().GetResolution()),
        reach_(kShareOfResolution * resolution_) {
    std::vector<VyrMathBox> boxes;
    for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(&face)) {
      if (!edge->GetCurve() || edge->GetLimits().GetState() != 0) continue;
      // Edges and boxes are appended together, because an index found in the tree is used as an
      // index into border_.
      border_.push_back(edge);
      edge->GetBoundingBox(boxes.emplace_back());
    }
    tree_ = VyrBoxTree(boxes);
  }

  void Read(const VyrListPtrVyrCell& triangles) {
    // Sides and corners share one table, so that a side common to two triangles, or a corner
    // common to several, is taken once.
    VyrCellHashTable covering, seen;
    if (const auto cover = into_.covers_.find(&face_); cover != into_.covers_.end()) {
      for (const VyrFace* const triangle : cover->second.triangles) {
        VyrListPtrVyrCell cells;
        triangle->GetAllCells(cells);
        covering.Insert(cells);
      }
    }
    for (const VyrCell* const triangle : triangles) {
      for (VyrEdge* const side : VyrCellsOf<VyrEdge>(triangle)) {
        if (!seen.Insert(side)) continue;
        // A corner of a covering triangle counts even if it lies beside the surface by more than
        // the resolution. Corners of the other triangles nearby have to lie on it.
        const auto isOn = [&](VyrVertex* corner) {
          return covering.Contains(corner) || GetDistance(surface_, corner->GetMathPoint()) <= resolution_;
        };
        VyrVertex *const start = side->GetStartVertex(), *const end = side->GetEndVertex();
        const bool isStartOn = isOn(start), isEndOn = isOn(end);
        if (isStartOn && isEndOn) AddSide(start->GetMathPoint(), end->GetMathPoint());
        for (VyrVertex* const corner : {start, end}) {
          if ((corner == start ? isStartOn : isEndOn) && seen.Insert(corner)) AddCorner(corner->GetMathPoint());
        }
      }
    }
  }

  // Parted where it passes the border.
  void AddSide(const VyrMathPoint& start, const VyrMathPoint& end) {
    // Both ends on the surface do not mean that the side follows it: a chord right across a
    // cylinder has its ends there too, but its middle is far off.
    const double distance = GetDistance(surface_, start + (end - start) * 0.5);
    if (distance > into_.room_) return;
    std::vector<double> stops{0, 1};
    for (const int i : tree_.Find({start, end}, into_.room_)) {
      const VyrEdge* const edge = border_[i];
      double at = 0;
      if (!FindCrossing(*edge, start, end, at)) continue;
      stops.push_back(at);
      // The crossing parts the side and also cuts the edge at its foot, so the edge has a cut
      // where the side arrives.
      into_.cuts_[edge].push_back(VyrFindFootOn(*edge, start + (end - start) * at).GetParam());
    }
    std::ranges::sort(stops);
    // The middle of a piece decides for all of it, as the border parts the side at the stops.
    // Stops 0, 0.4 and 1 give two pieces, tested at 0.2 and 0.7.
    for (std::size_t i = 1; i < stops.size(); ++i) {
      const VyrMathPoint from = start + (end - start) * stops[i - 1], to = start + (end - start) * stops[i];
      if (IsInside(from + (to - from) * 0.5)) into_.sides_[&face_].push_back({from, to});
    }
  }

private:
  // Just position -1 passes, whereas Settle merely turns away position 1.
  bool IsInside(const VyrMathPoint& point) const {
    VyrSurParam at;
    return surface_.GetParam(point, at) && VyrLocateInFace(&face_, at).position == -1;
  }

  // A corner may cut several edges, as near a vertex where they meet.
  void AddCorner(const VyrMathPoint& corner) {
    bool isOnBorder = false;
    for (const int i : tree_.Find({corner, corner}, into_.room_)) {
      const VyrEdge* const edge = border_[i];
      const VyrCrvParam foot = VyrFindFootOn(*edge, corner);
      if (!IsOn(*edge, foot, corner)) continue;
      into_.cuts_[edge].push_back(foot.GetParam());
      isOnBorder = true;
    }
    // A single point is kept as a side whose two ends are equal; whoever reads the sides has to
    // expect this.
    if (!isOnBorder && IsInside(corner)) into_.sides_[&face_].push_back({corner, corner});
  }

  // Whether a point is what becomes of another one on a border edge.
  bool IsOn(const VyrEdge& edge, const VyrCrvParam& at, const VyrMathPoint& point) const {
    // The place found for an end vertex may lie farther from the curve than the resolution, so it
    // is compared before the curve itself.
    for (const VyrVertex* const vertex : {edge.GetStartVertex(), edge.GetEndVertex()}) {
      const VyrMathPoint* const corner = into_.FindCorner(vertex);
      if (corner && corner->DistanceTo(point) <= resolution_) return true;
    }
    const VyrMathPoint place = edge.GetCurve()->EvalPoint(at);
    const double distance = place.DistanceTo(point);
    // Settle asks all faces around the edge for their triangles, so it comes last and just for
    // points within the room.
    return distance <= resolution_ ||
           (distance <= into_.room_ && into_.Settle(place, edge).DistanceTo(point) <= resolution_);
  }

  // Newton's steps on the tangents of the edge.
  bool FindCrossing(const VyrEdge& edge, const VyrMathPoint& start, const VyrMathPoint& end, double& at) const {
    constexpr int kMostSteps = 8;
    constexpr double kLeastSine = 0.01;
    const VyrMathVector way = end - start;
    at = 0.5;
    for (int i = 0; i < kMostSteps; ++i) {
      VyrCrvEvalLocal place;
      // The curve is replaced by its tangent at the foot of the current point, and the side's
      // nearest place to that line is the next guess. From (0, 0, 0) with way (4, 0, 0), a tangent
      // (0, 2, 0) at (1, -1, 0) gives 2 * 8 / 64 = 0.25.
      edge.GetCurve()->EvalAt(VyrFindFootOn(edge, start + way * at).GetParam(), 1, place);
      const VyrMathVector across = way ^ place.d1;
      const double square = across.SquareNorm();
      // Nearly parallel directions have no definite crossing. A side without length or a vanishing
      // derivative also ends here, before the division by the square.
      if (square <= std::pow(kLeastSine, 2) * way.SquareNorm() * place.d1.SquareNorm()) return false;
      const double next = std::clamp(((place.point - start) ^ place.d1) * across / square, 0.0, 1.0);
      // Settled once a step moves the place by no more than a hundredth of the resolution. If the
      // steps run out first, the test of the place below still decides.
      const bool isThere = std::abs(next - at) * way.Norm() <= 0.1 * reach_;
      at = next;
      if (isThere) break;
    }
    const double length = way.Norm(), fromEnd = std::min(at, 1 - at) * length;
    const VyrMathPoint place = start + way * at;
    const auto isOn = [&](const VyrMathPoint& point) { return IsOn(edge, VyrFindFootOn(edge, point), point); };
    // A crossing this close to an end is left to AddCorner, which cuts the edge at the corner
    // itself. A place off the edge means that both pass each other, and two ends on the edge mean
    // that the side runs along it.
    if (fromEnd <= reach_ || !isOn(place) || (isOn(start) && isOn(end))) return false;
    // What leaves the edge at a flat angle crosses it only once.
    const VyrMathPoint& near = at < 0.5 ? start : end;
    // If the nearer end and the point halfway to the crossing both lie on the edge, the stretch
    // between runs along it, and the end already serves as the crossing.
    return !isOn(near) || !isOn(near + (place - near) * 0.5);
  }

  VyrFittingSides& into_;
  const VyrFace& face_;
  const VyrSurface& surface_;
  const double resolution_, reach_;
  // In the order of the boxes in tree_.
  std::vector<const VyrEdge*> border_;
  VyrBoxTree tree_;  // over the border
};

// The nearest point on all planes there, as far as these are not one.
VyrMathPoint VyrFittingSides::Settle(const VyrMathPoint& point, const VyrCell& cell) const {
  // The first bounds how far a point may be moved, in rooms; the second how near a triangle corner
  // must be to draw a border point, in resolutions.
  constexpr double kMostRooms = 3, kNearCorner = 2;
  if (cell.GetDimension() == 0) {
    if (const VyrMathPoint* const corner = FindCorner(static_cast<const VyrVertex*>(&cell))) return *corner;
  }
  const double reach = kShareOfResolution * body_->GetTolerance().GetResolution();
  PlaneFoot foot(point);
  VyrListPtrVyrCell bare, corners;
  for (VyrCell* const face : GetFacesAt(cell, body_)) {
    const auto cover = covers_.find(static_cast<const VyrFace*>(face));
    bool isCovered = false;
    // The boxes merely preselect. A triangle counts if the point's projection on its plane is not
    // outside it, with a tenth of the resolution to spare.
    for (const int i : cover == covers_.end() ? std::vector<int>() : cover->second.tree.Find({point, point}, room_)) {
      const VyrFace& triangle = *cover->second.triangles[i];
      const VyrMathPlane& plane = VyrAs<VyrPlane>(triangle.GetSurface())->GetMathPlane();
      VyrSurParam at;
      if (plane.DistanceTo(point) > room_ || !triangle.GetSurface()->GetParam(plane.Project(point), at) ||
          VyrLocateInFace(&triangle, at, reach).position == 1) {
        continue;
      }
      foot.Add(plane.GetOrigin(), plane.GetNormal());
      isCovered = true;
      // Corners are gathered for edges and vertices alone, so a point inside a face is never drawn
      // to one.
      if (&cell != face) triangle.GetAllCells(corners, 0);
    }
    // A face is bare if no triangle covers it at this point, even if others cover it elsewhere.
    if (!isCovered) bare.Append(face);
  }
  // Without a triangle here there is nothing to fit to, and the point stays on the exact geometry.
  if (!foot.IsBound()) return point;
  // Bare faces come after the triangles, because PlaneFoot drops the later of two nearly parallel
  // planes. A curved surface is stood for by its tangent plane at the point's foot.
  for (const VyrCell* const face : bare) {
    const VyrSurface& surface = *static_cast<const VyrFace*>(face)->GetSurface();
    VyrSurParam at;
    VyrMathVector normal;
    if (surface.GetParam(point, at) && surface.EvalNormal(at, normal)) foot.Add(surface.EvalPoint(at), normal);
  }
  // Planes that meet at a flat angle can have their common point far away; the point then stays.
  // With a room of 0.2 the limit is 0.6.
  if (foot.GetWay().Norm() > kMostRooms * room_) return point;
  // A border on one surface gives way to a corner close by: between both there would be triangles without width.
  for (const VyrCell* const corner : corners) {
    const VyrMathPoint place = static_cast<const VyrVertex*>(corner)->GetMathPoint();
    // A triangle corner need not lie on a bare face, so a point is drawn to it just where all
    // faces around are covered.
    if (bare.Size() == 0 && place.DistanceTo(foot.Get()) < kNearCorner * body_->GetTolerance().GetResolution())
      return place;
  }
  return foot.Get();
}

// Settle reads both bodies later, the triangles through plain pointers in covers_, so both must
// outlive this object.
VyrFittingSides::VyrFittingSides(const VyrBody& exact, const VyrBody& triangles, double sag)
    : body_(&exact), room_(kRoomInSags * sag) {
  const auto own = VyrFaceTree::Get(VyrCellsOf<VyrFace>(&exact)),
             their = VyrFaceTree::Get(VyrCellsOf<VyrFace>(&triangles));
  // Indexed like the faces of the own tree. Faces that are not asked keep an empty list and get
  // neither cover nor Reader here.
  std::vector<VyrListPtrVyrCell> near(own->GetNbFaces());
  std::vector<bool> isAsked(own->GetNbFaces());
  for (int i = 0; i < own->GetNbFaces(); ++i) {
    isAsked[i] = IsFitting(*own->GetFace(i)->GetSurface()) && VyrFaceBorder::Find(own->GetFace(i));
  }
  own->GetTree().VisitPairs(their->GetTree(), room_, [&](int i, int k) {
    if (isAsked[i]) near[i].Append(their->GetFace(k));
    return true;
  });
  // Covers must be complete for all faces before the corners are sought, and both before the first
  // Reader: its test for points on an edge calls Settle, which looks at the face on the other side
  // too.
  for (int i = 0; i < own->GetNbFaces(); ++i) FindCover(*own->GetFace(i), near[i]);
  FindCorners();
  for (int i = 0; i < own->GetNbFaces(); ++i) {
    if (near[i].Size()) Reader(*this, *own->GetFace(i)).Read(near[i]);
  }
  AddContacts();
  // Cuts of one edge come from the faces on both sides and in no order. Sorting leaves equal
  // values in place.
  for (auto& [edge, cuts] : cuts_) std::ranges::sort(cuts);
}

// Without triangles there are no covers and no corners, so Settle returns points unchanged, and
// the room is the sag itself.
VyrFittingSides::VyrFittingSides(const VyrBody& exact, double sag) : body_(&exact), room_(sag) {
  AddContacts();
  for (auto& [edge, cuts] : cuts_) std::ranges::sort(cuts);
}

// A cylinder that touches a wider one from within does so along a line.
void VyrFittingSides::AddContacts() {
  constexpr double kShareOfSag = 0.9, kMostSag = 0.02, kBeside = 0.1;
  VyrListPtrVyrFace cylinders;
  for (VyrFace* const face : VyrCellsOf<VyrFace>(body_)) {
    if (VyrAs<VyrCylinder>(face->GetSurface()) && VyrFaceBorder::Find(face)) cylinders.Append(face);
  }
  if (cylinders.Size() < 2) return;
  const double resolution = body_->GetTolerance().GetResolution();
  const auto tree = VyrFaceTree::Get(cylinders);
  tree->GetTree().VisitPairs(tree->GetTree(), resolution, [&](int i, int k) {
    const VyrFace *const outer = tree->GetFace(i), *const inner = tree->GetFace(k);
    const auto &wide = *VyrAs<VyrCylinder>(outer->GetSurface()), &narrow = *VyrAs<VyrCylinder>(inner->GetSurface());
    const VyrMathVector along = wide.GetAxis().GetThirdDirection(),
                        way = narrow.GetAxis().GetOrigin() - wide.GetAxis().GetOrigin(),
                        aside = way - along * (way * along);
    const double distance = aside.Norm(), room = wide.GetRadius() - narrow.GetRadius();
    // Touching from within means that the axes are as far apart as the radii differ: radii 10 and
    // 6 need a distance of 4. The first test drops a face paired with itself, equal radii and the
    // pair taken the wrong way round; it also keeps the later division by the distance from zero.
    if (room <= resolution || std::abs(distance - room) > resolution) return true;
    const VyrMathBox box = inner->GetLooseBox();
    const double length = box.GetSize().Norm();
    // The sine of the tilt times the length is how far the axes drift apart along the inner face.
    if ((along ^ narrow.GetAxis().GetThirdDirection()).Norm() * length > resolution) return true;
    // On both sides of it their corners lie beside each other, until there is room for chords.
    const double sag = std::min(room_, kMostSag * narrow.GetRadius()),
                 step = std::sqrt(kShareOfSag * 8 * sag * narrow.GetRadius()),
                 wayOut = std::min(std::sqrt(2 * sag * wide.GetRadius() * narrow.GetRadius() / room),
                                   VyrPIBY2 * narrow.GetRadius());
    const int count = static_cast<int>(std::ceil(wayOut / step));
    const VyrMathVector out = aside * (1 / distance), round = along ^ out;
    // The corners of both faces there, such as those of seams, are corners of both as well.
    const std::pair<const VyrFace*, const VyrCylinder*> walls[] = {{outer, &wide}, {inner, &narrow}};
    std::vector<double> arcs;
    for (const auto& [face, cylinder] : walls) {
      for (const VyrVertex* const vertex : VyrCellsOf<VyrVertex>(face)) {
        const VyrMathVector there = vertex->GetMathPoint() - cylinder->GetAxis().GetOrigin();
        // A signed arc length from the contact line, not an angle: near the line, equal arcs on
        // both walls lie beside each other.
        const double arc = std::atan2(there * round, there * out) * cylinder->GetRadius();
        if (std::abs(arc) <= count * step) arcs.push_back(arc);
      }
    }
    for (int place = -count; place <= count; ++place) {
      // A vertex within a tenth of a step takes the place of the regular line, which would
      // otherwise leave a sliver beside it. With step 2.28, a vertex at arc 0.2 replaces the line
      // at 0.
      const auto isBeside = [&](double arc) { return std::abs(arc - place * step) < kBeside * step; };
      if (std::ranges::none_of(arcs, isBeside)) arcs.push_back(place * step);
    }
    for (const auto& [face, cylinder] : walls) {
      const VyrMathPoint centre = cylinder->GetAxis().GetOrigin();
      const VyrMathPoint level = centre + along * ((box.GetCenter() - centre) * along);
      // Long enough to overrun the face at both ends; AddSide then cuts the line at the border and
      // keeps what is inside.
      const double reach = std::max(length, face->GetLooseBox().GetSize().Norm()), radius = cylinder->GetRadius();
      Reader reader(*this, *face);
      for (const double arc : arcs) {
        // The same arc is a different angle on each wall: 2.28 is 0.228 on radius 10 and 0.38 on
        // radius 6.
        const double angle = arc / radius;
        const VyrMathPoint foot = level + (out * std::cos(angle) + round * std::sin(angle)) * radius;
        reader.AddSide(foot - along * reach, foot + along * reach);
      }
    }
    return true;
  });
}

void VyrFittingSides::FindCover(const VyrFace& face, const VyrListPtrVyrCell& near) {
  std::vector<const VyrFace*> triangles;
  std::vector<VyrMathBox> boxes;
  for (VyrCell* const cell : near) {
    const auto* const triangle = static_cast<const VyrFace*>(cell);
    if (!IsCovering(*triangle, *face.GetSurface(), room_)) continue;
    triangles.push_back(triangle);
    triangle->GetBoundingBox(boxes.emplace_back());
  }
  // A face without covering triangles gets no entry, which is how the other methods recognise it.
  // The boxes keep the order of the triangles, so an index from the tree fits both.
  if (!triangles.empty()) covers_[&face] = {std::move(triangles), VyrBoxTree(boxes)};
}

// Where a round face just touches an edge, all places along that are the same corner as far as they lie on all faces
// there but for the resolution.
void VyrFittingSides::FindCorners() {
  constexpr int kLeastFaces = 3;
  if (covers_.empty()) return;
  const double resolution = body_->GetTolerance().GetResolution();
  for (const VyrVertex* const vertex : VyrCellsOf<VyrVertex>(body_)) {
    const VyrListPtrVyrCell faces = GetFacesAt(*vertex, body_);
    if (faces.Size() < kLeastFaces) continue;
    const VyrMathPoint place = vertex->GetMathPoint();
    // Starts at the resolution and shrinks with each better corner, so the one whose largest
    // distance to the surfaces around is smallest wins, and none is taken if all are too far off.
    double least = resolution;
    for (const VyrCell* const face : faces) {
      const auto cover = covers_.find(static_cast<const VyrFace*>(face));
      if (cover == covers_.end()) continue;
      // Where surfaces touch, their gap grows with the square of the way along them, so a place
      // within the resolution can be much farther from the vertex. Resolution 0.001 and size 100
      // give a reach of 0.316.
      const double reach = std::sqrt(resolution * cover->first->GetLooseBox().GetSize().Norm());
      for (const int i : cover->second.tree.Find({place, place}, reach)) {
        for (const VyrVertex* const corner : VyrCellsOf<VyrVertex>(cover->second.triangles[i])) {
          const VyrMathPoint there = corner->GetMathPoint();
          if (there.DistanceTo(place) > reach) continue;
          double distance = 0;
          for (const VyrCell* const around : faces) {
            distance = std::max(distance, GetDistance(*static_cast<const VyrFace*>(around)->GetSurface(), there));
          }
          if (distance >= least) continue;
          least = distance;
          corners_[vertex] = ProjectOnPlanes(there, faces);  // plane faces stay plane
        }
      }
    }
  }
}

// Null for a vertex without a fitting triangle corner; callers then go by the vertex's
// surroundings instead.
const VyrMathPoint* VyrFittingSides::FindCorner(const VyrVertex* vertex) const {
  const auto found = corners_.find(vertex);
  return found == corners_.end() ? nullptr : &found->second;
}

// The shared empty list lets a reference be returned for an edge without cuts. Once a constructor
// is done the values ascend, possibly with repeats.
const std::vector<double>& VyrFittingSides::GetCuts(const VyrEdge* edge) const {
  static const std::vector<double> none;
  const auto found = cuts_.find(edge);
  return found == cuts_.end() ? none : found->second;
}

// Holds triangle sides, contact lines and single corners alike, in the order in which they were
// found.
const std::vector<VyrFittingSides::Side>& VyrFittingSides::GetSides(const VyrFace* face) const {
  static const std::vector<Side> none;
  const auto found = sides_.find(face);
  return found == sides_.end() ? none : found->second;
}
