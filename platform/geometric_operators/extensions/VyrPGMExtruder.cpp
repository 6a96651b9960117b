/*
 * Sweeps faces, edges and vertices along a line or circle and finds the geometry of what comes
 * out. Extrude chooses by dimension: a face is moved, an edge along an edge gives a surface, an
 * edge with a vertex gives an edge curve, and two vertices give a point. Edges take p-curves from
 * the surfaces of their neighbours, and vertices take points from neighbouring faces and edges, so
 * faces have to be extruded before edges and edges before vertices. LineExtruder and
 * CircleExtruder supply motion, speed and angle; surfaces_ lets pieces with the same source share
 * one surface.
 */
#include "VyrPGMExtruder.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <memory>

#include "VyrCartesianPoint.h"
#include "VyrCircle.h"
#include "VyrCloneAndMovePCurve.h"
#include "VyrCone.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrExtrusionSurface.h"
#include "VyrGeoFactory.h"
#include "VyrLine.h"
#include "VyrMacroPoint.h"
#include "VyrMathCircle.h"
#include "VyrMathConstants.h"
#include "VyrMathLine.h"
#include "VyrNearestTurn.h"
#include "VyrPCurve.h"
#include "VyrPGMExtruded.h"
#include "VyrPLine.h"
#include "VyrPlane.h"
#include "VyrPointOnCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrPointOnSurface.h"
#include "VyrResultCurves.h"
#include "VyrRevolutionSurface.h"
#include "VyrSolveInPlane.h"
#include "VyrTransfoManager.h"

namespace {

[[noreturn]] void ThrowNotSwept() {
  throw VyrTopOpIntError("TopOpIntBadGeometry");
}

// The curve and parameter that a vertex's geometry remembers.
bool FindOnCurve(VyrGeometry* point, VyrCurve*& curve, VyrCrvParam& param) {
  // A macro point is searched member by member, and the first one that lies on a curve wins.
  // Without any, curve and param stay as the caller set them.
  if (const auto* macro = dynamic_cast<const VyrMacroPoint*>(point)) {
    for (int i = 1; i <= macro->GetNbPoints(); ++i) {
      if (FindOnCurve(macro->GetPoint(i), curve, param)) return true;
    }
    return false;
  }
  const auto* on = dynamic_cast<const VyrPointOnCurve*>(point);
  if (!on) return false;
  curve = on->GetCurve();
  param = on->GetParam();
  return true;
}

// Matrix and translation of the identity, up to what cannot be seen in a model.
bool IsStill(const VyrMathTransformation& motion, double tolerance) {
  VyrMathVector way;
  motion.GetVector(way);
  return motion.IsLinearPartIdentity() && way.Norm() < tolerance;
}

// A curve cut to a part of it while this stands.
class Relimited {
public:
  // former_ is read before the limits change, so the destructor can give the curve back as it was,
  // also when an exception ends the scope.
  Relimited(VyrCurve* curve, const VyrCrvLimits& limits) : curve_(curve), former_(curve->GetLimits()) {
    curve->SetLimits(limits);
  }
  ~Relimited() { curve_->SetLimits(former_); }
  // Two copies would both put limits back, the later one perhaps over newer limits.
  Relimited(const Relimited&) = delete;
  Relimited& operator=(const Relimited&) = delete;

private:
  VyrCurve* curve_;
  VyrCrvLimits former_;
};

double GetMiddle(const VyrCrvLimits& limits) {
  return (limits.GetLow().GetParam() + limits.GetHigh().GetParam()) / 2;
}

// Whether a vertex is the low end of what was swept. Its link to that curve knows; its own place may lie across a gap,
// nearer to the other end of a short edge.
bool IsAtLowEnd(const VyrCurve& curve, const VyrCrvLimits& limits, const VyrGeometry* link, const VyrMathPoint& vertex,
                double resolution) {
  const VyrMathPoint ends[2] = {curve.EvalPoint(limits.GetLow()), curve.EvalPoint(limits.GetHigh())};
  const auto* const point = dynamic_cast<const VyrPointOnCurve*>(link);
  VyrCrvParam at;
  // With limits from 0 to 10, a link at 9.8 lies above the middle and means the high end, wherever
  // the vertex itself is. If both ends are one place, as on a closed curve, the link is not asked;
  // the distances decide, and a tie goes to the low end.
  if (point && ends[0].DistanceTo(ends[1]) > resolution && point->GetCrvParamOn(&curve, at))
    return at.GetParam() < GetMiddle(limits);
  return ends[0].DistanceTo(vertex) <= ends[1].DistanceTo(vertex);
}

}  // namespace

// What is swept where. Curves are null for vertices, whose places are then told.
struct VyrPGMExtruder::Task {
  VyrGeometry* profile;
  // These two lists run in step and count from 1: shared[i] is the geometry that ties the swept
  // piece to neighbours[i].
  VyrListPtr<VyrPGMExtruded>& neighbours;
  VyrListPtrVyrGeometry& shared;
  // Filled in place. Extrude owns it until the end, so a step that throws leaves nothing behind.
  VyrPGMExtruded& result;
  VyrMathPoint profilePoint;
  CenterPlace centerPlace;
};

VyrPGMExtruded* VyrPGMExtruder::Extrude(VyrGeometry* profile, const VyrCrvLimits* profileLimits, VyrGeometry* center,
                                        const VyrCrvLimits* centerLimits, VyrListPtr<VyrPGMExtruded>& neighbours,
                                        VyrListPtrVyrGeometry& shared, VyrRawCollint&, int) {
  if (!profile || !center) ThrowNotSwept();
  auto result = std::make_unique<VyrPGMExtruded>();
  Task task{profile, neighbours, shared, *result, {}, {{}, nullptr, 0}};
  // Limits tell an edge from a vertex: without them the curve stays null, and all later steps read
  // a null profile_ or center_ as a vertex.
  result->profile_ = profileLimits ? dynamic_cast<VyrCurve*>(profile) : nullptr;
  result->center_ = centerLimits ? dynamic_cast<VyrCurve*>(center) : nullptr;
  if (profileLimits) result->profileLimits_ = *profileLimits;
  if (centerLimits) result->centerLimits_ = *centerLimits;
  if (const auto* point = dynamic_cast<const VyrPoint*>(profile)) task.profilePoint = point->GetMathPoint();
  if (const auto* point = dynamic_cast<const VyrPoint*>(center)) {
    VyrCurve* curve = nullptr;
    VyrCrvParam param;
    FindOnCurve(center, curve, param);
    // A center vertex that remembers no curve leaves this one null. The motion along a line needs
    // just the point, but CircleExtruder cannot find its angle then and throws.
    task.centerPlace = {point->GetMathPoint(), curve, param.GetParam()};
  }

  const int dimension = profile->GetDimension() + center->GetDimension();
  if (profile->GetDimension() == 2) {
    // A face along an edge would sweep a volume, which has no geometry of its own here; a face is
    // taken at a center vertex.
    if (result->center_) ThrowNotSwept();
    MoveFace(task);
  } else if (dimension == 2) {
    MakeFace(task);
  } else if (dimension == 1) {
    MakeEdge(task);
  } else {
    MakeVertex(task);
  }
  if (!result->result_) ThrowNotSwept();
  return result.release();
}

// ---- Surfaces

VyrSurface* VyrPGMExtruder::GetSurface(VyrCurve* profile, const VyrCrvLimits& limits, VyrCurve* center) {
  // A reference to the entry in the map, so that the assignments below store the surface for later
  // calls. The limits of the profile belong to the key because the surface is built from that part
  // alone.
  VyrSurface*& surface =
      surfaces_[{profile->GetTag(), center->GetTag(), limits.GetLow().GetParam(), limits.GetHigh().GetParam()}];
  // An entry may outlive its surface; a deleted one is built again.
  if (surface && !surface->IsDeleted()) return surface;
  // Beyond its edge the profile may run along the sweep or cross the axis.
  const Relimited only(profile, limits);
  surface = Flatten(MakeSurface(profile, *center));
  for (VyrSurface* existing : existing_) {
    // Its parameters are found from points, which a swept curve does not allow.
    if (existing == surface || dynamic_cast<VyrSweptSurface*>(surface) || !surface->IsSameSurface(existing)) continue;
    // An existing surface takes the place of the new one if it has the same shape and room for all
    // of it. Otherwise a face could reach beyond what the surface has.
    if (!existing->GetMaxLimits().IsContaining(surface->GetMaxLimits())) continue;
    factory_->Remove(surface, 0);
    surface = existing;
    break;
  }
  return surface;
}

// What a flat profile sweeps in its own plane lies on that plane. It must not turn over on the way.
VyrSurface* VyrPGMExtruder::Flatten(VyrSurface* surface) const {
  if (!dynamic_cast<VyrSweptSurface*>(surface)) return surface;
  constexpr int kSteps = 32;
  constexpr std::array kAcross = {0.0, 0.5, 1.0};
  const VyrSurLimits limits = surface->GetLimits();
  std::vector<VyrMathPoint> points;
  std::vector<VyrMathVector> normals;  // as long as the sine between the two directions
  std::size_t clearest = 0;
  for (int i = 0; i <= kSteps; ++i) {
    for (const double across : kAcross) {
      const double along = double(i) / kSteps;
      const bool isTurned = surface->IsATypeOf(VyrRevolutionSurface::kTypeId);
      // along follows the profile and across the sweep. The profile is the second parameter on a
      // surface of revolution and the first on an extrusion, so the two change places.
      const VyrSurParam at = isTurned ? limits.GetParam(across, along) : limits.GetParam(along, across);
      VyrSurDerivatives local;
      surface->EvalAt(at.GetU(), at.GetV(), 1, local);
      const double size = local(1, 0).Norm() * local(0, 1).Norm();
      points.push_back(surface->EvalPoint(at));
      normals.push_back(size > 0 ? (local(1, 0) ^ local(0, 1)) * (1 / size) : VyrMathVector());
      // The sample whose two directions come nearest to a right angle gives the plane, as its
      // normal is the least uncertain. Where a derivative vanishes, as on an axis, the normal is
      // zero and is not chosen over a real one.
      if (normals.back().Norm() > normals[clearest].Norm()) clearest = normals.size() - 1;
    }
  }
  const VyrTolerance& tolerance = factory_->GetTolerance();
  const VyrMathPlane plane(points[clearest], normals[clearest]);
  const auto isOnPlane = [&](const VyrMathPoint& point) {
    return std::abs((point - plane.GetOrigin()) * plane.GetNormal()) <= tolerance.GetLengthTolerance();
  };
  // All 99 samples, 33 along the profile by 3 across, have to lie on the plane; one that does not
  // leaves the surface as it was made.
  if (!std::all_of(points.begin(), points.end(), isOnPlane)) return surface;
  factory_->Remove(surface, 0);
  // What hardly moves, as beside an axis, may do so.
  for (std::size_t i = 0; i < points.size(); ++i) {
    // The first of the three samples at one place of the profile: for i = 10 it is 9, and the
    // points 9, 10 and 11 tell whether that place moves at all.
    const std::size_t start = i - i % kAcross.size();
    // The normals were taken in the same order of parameters throughout, so one against the
    // plane's normal means that the sweep runs back over itself there.
    const bool isTurnedOver = normals[i] * plane.GetNormal() < -tolerance.GetAngularTolerance();
    const auto moves = [&](const VyrMathPoint& point) {
      return point.DistanceTo(points[start]) > tolerance.GetResolution();
    };
    if (isTurnedOver && std::any_of(points.begin() + start, points.begin() + start + kAcross.size(), moves))
      throw VyrKroInputError("SurfaceInSweptAlongItself");
  }
  return factory_->CreatePlane(plane);
}

void VyrPGMExtruder::MakeFace(Task& task) {
  VyrPGMExtruded& result = task.result;
  if (!result.profile_ || !result.center_) ThrowNotSwept();
  // May be shared with other faces of the same profile and center, or be one of existing_; it is
  // not to be changed for this face alone.
  VyrSurface* const surface = GetSurface(result.profile_, result.profileLimits_, result.center_);
  result.result_ = surface;
  // Its normal against the way along the profile times the way of the sweep.
  const double t = GetMiddle(result.profileLimits_), s = GetMiddle(result.centerLimits_);
  VyrCrvEvalLocal onProfile, onCenter;
  // The profile needs its derivative, the center just its point: the speed of the sweep comes from
  // GetSpeed. The middle of both limits keeps away from ends of the profile on an axis, where the
  // sweep stands still.
  result.profile_->EvalAt(t, 1, onProfile);
  result.center_->EvalAt(s, 0, onCenter);
  const CenterPlace place{onCenter.point, result.center_, s};
  const VyrMathTransformation motion = GetMotion(place);
  const VyrMathPoint swept = motion * onProfile.point;
  double uv[2];
  Locate(*surface, swept, uv);
  VyrMathVector normal;
  // Without a normal the sense cannot be told, and isChanged_ keeps its initial value.
  if (!surface->EvalNormal({uv[0], uv[1], surface}, normal)) return;
  // The reference is the moved way along the profile times the speed of the sweep. A negative
  // product means that the surface's normal points the other way.
  result.isChanged_ = normal * ((motion * onProfile.d1) ^ GetSpeed(swept, place)) < 0;
}

void VyrPGMExtruder::MoveFace(Task& task) {
  const VyrMathTransformation motion = GetMotion(task.centerPlace);
  // At a place where nothing moves the face keeps its own surface instead of a copy, so result and
  // profile share it.
  if (IsStill(motion, factory_->GetTolerance().GetLengthTolerance())) {
    task.result.result_ = task.profile;
    return;
  }
  // Faces on one surface stay on one.
  const auto [point, curve, at] = task.centerPlace;
  // The same map as in GetSurface, with the center's parameter in both places where that one has
  // the profile's limits. Two faces on one surface, swept to the same place, so find the same
  // image.
  VyrSurface*& image = surfaces_[{task.profile->GetTag(), curve->GetTag(), at, at}];
  if (!image || image->IsDeleted()) {
    VyrTransfoManager manager(motion, factory_);
    manager.Add(task.profile);
    manager.Run();
    image = static_cast<VyrSurface*>(manager.ReadImage(task.profile));
  }
  task.result.result_ = image;
}

void VyrPGMExtruder::Locate(const VyrSurface& surface, const VyrMathPoint& point, double* uv) const {
  VyrSurParam at;
  if (surface.GetParam(point, at) == 0) {
    // What stands on the axis may miss the apex by less than counts.
    const auto* const cone = dynamic_cast<const VyrCone*>(&surface);
    // A point within the resolution of the apex gets the parameters of the apex. For others, and
    // on surfaces that are no cones, a point without parameters is an error.
    if (!cone || cone->GetApex().DistanceTo(point) > factory_->GetResolution()) ThrowNotSwept();
    cone->GetParam(cone->GetApex(), at);
  }
  at.GetParams(uv[0], uv[1]);
}

// ---- Edges

void VyrPGMExtruder::EvalNode(const VyrPGMExtruded& face, const VyrSurface& surface, double t, double s,
                              bool isAlongProfile, const VyrTraceNode* before, VyrTraceNode& node) const {
  // t belongs to the face's profile and s to its center. The point is the profile's point moved to
  // s, whichever of the two the edge follows.
  VyrCrvEvalLocal onProfile, onCenter;
  face.profile_->EvalAt(t, 1, onProfile);
  face.center_->EvalAt(s, 0, onCenter);
  const CenterPlace place{onCenter.point, face.center_, s};
  const VyrMathTransformation motion = GetMotion(place);
  node.point = motion * onProfile.point;
  const VyrMathVector way = isAlongProfile ? motion * onProfile.d1 : GetSpeed(node.point, place);
  if (const auto* swept = dynamic_cast<const VyrExtrusionSurface*>(&surface)) {
    // On an extrusion the first parameter is the profile's own, and the second is the distance
    // from the point at second parameter 0, measured along the direction. Nothing has to be
    // searched for.
    node.x[0] = t;
    node.x[1] = (node.point - swept->EvalPoint({t, 0, &surface})) * swept->GetDirection();
  } else if (const auto* turned = dynamic_cast<const VyrRevolutionSurface*>(&surface)) {
    node.x[0] = GetAngle(place) * turned->GetScaleU();
    node.x[1] = t;
  } else {
    Locate(surface, node.point, node.x);
    for (int i = 0; before && i < 2; ++i) {
      // Locate knows nothing of turns. With a period of 360 and a node before at 350, a located 10
      // becomes 370, so the track crosses the seam without a jump.
      node.x[i] = VyrGetNearestTurn(node.x[i], before->x[i], surface.GetPeriod(i + 1));
    }
  }
  VyrSurDerivatives at;
  surface.EvalAt(node.x[0], node.x[1], 1, at);
  node.tangent = way;
  const double length = node.tangent.Normalize();
  const VyrMathVector du = at(1, 0), dv = at(0, 1);
  // A whole turn with half the resolution as its radius is no longer than this.
  const VyrSurLimits limits = surface.GetMaxLimits();
  const double around = limits.GetParam(0, 0).DistanceTo(limits.GetParam(1, 0)) * du.Norm();
  // The first parameter is the one that has no meaning at a pole, so it alone is taken over; the
  // second stays as found. A first node has none before it and is solved as it stands.
  if (before && around < VyrPI * factory_->GetResolution()) {
    // At a pole any turn is right: the edge goes straight on.
    node.x[0] = before->x[0];
    node.tangent = before->tangent;
    std::copy(before->dx, before->dx + 2, node.dx);
    return;
  }
  // Writes the tangent in terms of du and dv, which gives the direction in parameters. With length
  // 0 there is no direction, and node.dx is left alone.
  if (length > 0) VyrSolveInPlane(du, dv, node.tangent, node.dx[0], node.dx[1]);
}

// The edge's way on the surface of a face that it bounds: a line of constant parameter, followed from the middle of the
// face so that it comes out on the right side of a seam.
VyrPCurve* VyrPGMExtruder::MakePCurve(const Task& task, const VyrPGMExtruded& face, const VyrGeometry* link) const {
  const VyrPGMExtruded& edge = task.result;
  auto* const surface = dynamic_cast<VyrSurface*>(face.result_);
  // A null p-curve is no error: add in MakeEdge passes over it.
  if (!surface || !face.profile_ || !face.center_) return nullptr;
  const bool isAlongProfile = edge.profile_ != nullptr;

  // Place of the held side: the parameter of the vertex on the other curve.
  const VyrCurve* const held = isAlongProfile ? face.center_ : face.profile_;
  const VyrCrvLimits& heldLimits = isAlongProfile ? face.centerLimits_ : face.profileLimits_;
  // An edge along the profile is held at a center vertex, one along the center at a profile
  // vertex. If a profile with limits 0 to 10 is swept and the vertex is its high end, the edge has
  // t = 10 throughout while s runs along the center.
  const VyrMathPoint vertex = isAlongProfile ? task.centerPlace.point : task.profilePoint;
  const bool isLow = IsAtLowEnd(*held, heldLimits, link, vertex, factory_->GetResolution());
  const double constant = (isLow ? heldLimits.GetLow() : heldLimits.GetHigh()).GetParam();

  const VyrCrvLimits& limits = isAlongProfile ? edge.profileLimits_ : edge.centerLimits_;
  const auto getNode = [&](double along, double across, const VyrTraceNode* before, VyrTraceNode& node) {
    const double t = isAlongProfile ? along : across, s = isAlongProfile ? across : along;
    EvalNode(face, *surface, t, s, isAlongProfile, before, node);
  };

  constexpr int kHalf = 12;
  const double low = limits.GetLow().GetParam(), high = limits.GetHigh().GetParam(), middle = (low + high) / 2;
  VyrTraceNode inner;
  // The one node without a predecessor, in the middle of the face and so away from its seams. The
  // 12 steps that follow lead across to the held side.
  getNode(middle, GetMiddle(heldLimits), nullptr, inner);
  for (int i = 1; i <= kHalf; ++i) {
    const VyrTraceNode last = inner;
    getNode(middle, std::lerp(GetMiddle(heldLimits), constant, double(i) / kHalf), &last, inner);
  }
  std::vector<VyrTraceNode> nodes(2 * kHalf + 1);
  nodes[kHalf] = inner;
  for (const int side : {-1, 1}) {
    for (int i = 1; i <= kHalf; ++i) {
      const int at = kHalf + side * i;
      // Of 25 nodes, number 12 is the middle. One pass goes down from 11 to 0, the other up from
      // 13 to 24, and each node takes the neighbour nearer to the middle as its predecessor, which
      // has to be filled already.
      getNode(std::lerp(middle, side < 0 ? low : high, double(i) / kHalf), constant, &nodes[at - side], nodes[at]);
    }
  }
  const VyrSurParam start(nodes.front().x[0], nodes.front().x[1], surface);
  const VyrSurParam end(nodes.back().x[0], nodes.back().x[1], surface);
  // A point on the axis stands still in space, but not in the parameters.
  const bool isPole = nodes.front().point.DistanceTo(nodes[kHalf].point) < factory_->GetResolution() &&
                      nodes.back().point.DistanceTo(nodes[kHalf].point) < factory_->GetResolution();
  // Both ends are compared with the middle and not with each other, since the ends of a closed
  // edge coincide too. The track at a pole is a straight line in the parameters from start to end.
  if (isPole) return factory_->CreatePLine(surface, start, end);
  return VyrMakePCurve(factory_, surface, VyrGetTrack(nodes, surface, 0));
}

void VyrPGMExtruder::MakeEdgeBesideNoFace(Task& task) {
  VyrPGMExtruded& edge = task.result;
  // With a profile the edge is the profile moved to the center vertex; without one it is the track
  // of a profile vertex along the center.
  if (edge.profile_) {
    VyrTransfoManager manager(GetMotion(task.centerPlace), factory_);
    manager.Add(edge.profile_);
    manager.Run();
    edge.result_ = manager.ReadImage(edge.profile_);
  } else {
    VyrCurve* const track = MakeTrack(task.profilePoint, *edge.center_, edge.centerLimits_);
    // A vertex on the axis of a circle has no track. The result then stays null, and Extrude
    // throws.
    edge.result_ = track ? factory_->CreateEdgeCurve({track}) : nullptr;
  }
}

void VyrPGMExtruder::MakeEdge(Task& task) {
  VyrPGMExtruded& edge = task.result;
  if (!edge.profile_ && !edge.center_) ThrowNotSwept();
  VyrListPtrVyrCurve curves;
  std::vector<VyrCrvLimits> limits;
  std::vector<short> senses;
  const auto add = [&](VyrPCurve* curve, short sense, const VyrPGMExtruded* neighbour) {
    if (!curve) return;
    // Two faces of one surface may meet the edge at one place: it then has one p-curve for both.
    for (VyrCurve* known : curves) {
      auto* const other = static_cast<VyrPCurve*>(known);
      if (other->GetSurface() != curve->GetSurface()) continue;
      const auto isSame = [&](const VyrCrvParam& a, const VyrCrvParam& b) {
        return other->EvalSurParam(a).DistanceTo(curve->EvalSurParam(b)) < factory_->GetResolution();
      };
      // Both ends have to agree in the parameters of the surface, not in space: the two sides of a
      // seam are one place in space, yet each needs its own p-curve.
      if (isSame(other->GetLimits().GetLow(), curve->GetLimits().GetLow()) &&
          isSame(other->GetLimits().GetHigh(), curve->GetLimits().GetHigh())) {
        // The new p-curve goes, but the neighbour is still linked to the one that stays, so that
        // GetResult finds geometry for both faces.
        factory_->Remove(curve, 0);
        edge.links_.push_back({neighbour, other});
        return;
      }
    }
    curves.Append(curve);
    limits.push_back(curve->GetLimits());
    senses.push_back(sense);
    edge.links_.push_back({neighbour, curve});
  };

  // The side faces give the parameters, which follow those of the swept curve.
  for (int i = 1; i <= task.neighbours.Size(); ++i) {
    VyrPGMExtruded* const neighbour = task.neighbours[i];
    // A neighbour with a center_ is a side face, made by sweeping an edge. Its p-curve runs with
    // the swept curve, hence the sense 1.
    if (neighbour && neighbour->center_) add(MakePCurve(task, *neighbour, task.shared[i]), 1, neighbour);
  }
  for (int i = 1; i <= task.neighbours.Size(); ++i) {
    VyrPGMExtruded* const neighbour = task.neighbours[i];
    // Now the neighbours without a center_, which are moved faces.
    if (!neighbour || neighbour->center_) continue;
    auto* const surface = dynamic_cast<VyrSurface*>(neighbour->result_);
    auto* const onProfile = dynamic_cast<VyrPCurve*>(task.shared[i]);
    const auto* const swept = dynamic_cast<const VyrEdgeCurve*>(edge.profile_);
    if (!surface || !onProfile || !swept) continue;
    // The moved face has the profile's own p-curves.
    VyrCloneAndMovePCurve copy(factory_, nullptr, onProfile, swept->ConvertLimits(edge.profileLimits_, onProfile),
                               surface, factory_->GetResolution());
    // The profile's p-curve may run against its edge curve, so the sense is read from the profile
    // and not set to 1.
    add(copy.GetPCurve(), swept->GetOrientation(onProfile), neighbour);
  }
  if (curves.Size() == 0) return MakeEdgeBesideNoFace(task);
  // The edge runs as its first curve, which the moved faces give where no side face does.
  edge.isChanged_ = senses.front() == -1;
  // Senses are counted against the first curve, whose own sense has to become 1: -1 and 1 turn
  // into 1 and -1. isChanged_ keeps the memory of it for MakeVertex.
  for (short& sense : senses) sense = static_cast<short>(edge.isChanged_ ? -sense : sense);
  edge.result_ = factory_->CreateEdgeCurve(curves, limits.data(), senses.data());
}

// ---- Vertices

void VyrPGMExtruder::MakeVertex(Task& task) {
  // Where the vertex comes to lie. It is used on neighbouring surfaces and if there is no
  // neighbour; on an edge the point is an end of that edge.
  const VyrMathPoint place = GetMotion(task.centerPlace) * task.profilePoint;
  VyrListPtrVyrPoint points;
  for (int i = 1; i <= task.neighbours.Size(); ++i) {
    VyrPGMExtruded* const neighbour = task.neighbours[i];
    if (!neighbour) continue;
    if (auto* const surface = dynamic_cast<VyrSurface*>(neighbour->result_)) {
      double uv[2];
      Locate(*surface, place, uv);
      // A point is made for each neighbour that has geometry and linked to it, and the macro point
      // below holds them together as one vertex.
      points.Append(factory_->CreatePointOnSurface(surface, {uv[0], uv[1], surface}));
      task.result.links_.push_back({neighbour, points[points.Size()]});
      continue;
    }
    auto* const curve = dynamic_cast<VyrEdgeCurve*>(neighbour->result_);
    if (!curve) continue;
    // The edge runs as the swept curve does or against it, between the same ends.
    const VyrCurve* const swept = neighbour->profile_ ? neighbour->profile_ : neighbour->center_;
    const VyrCrvLimits& limits = neighbour->profile_ ? neighbour->profileLimits_ : neighbour->centerLimits_;
    const VyrMathPoint vertex = neighbour->profile_ ? task.profilePoint : task.centerPlace.point;
    const bool isLow = IsAtLowEnd(*swept, limits, task.shared[i], vertex, factory_->GetResolution());
    const VyrCrvLimits range = curve->GetLimits();
    // The low end of the swept curve is the low end of the edge, unless the edge was turned: with
    // isLow and isChanged_ both true the high end is taken.
    points.Append(factory_->CreatePointOnEdgeCurve(curve, curve,
                                                   isLow != neighbour->isChanged_ ? range.GetLow() : range.GetHigh()));
    task.result.links_.push_back({neighbour, points[points.Size()]});
  }
  // A macro point is made in any case, with a free point as its one member if no neighbour gave
  // any.
  if (points.Size() == 0) points.Append(factory_->CreateCartesianPoint(place));
  task.result.result_ = factory_->CreateMacroPoint(points);
}

void VyrPGMExtruder::SetExistingSurfaces(VyrListPtrVyrSurface* surfaces) {
  existing_.RemoveAll();
  // Stored surfaces were chosen with the former list in view, so they go with it. Null leaves no
  // surfaces to reuse.
  surfaces_.clear();
  if (surfaces) existing_.Append(*surfaces);
}

void VyrPGMExtruder::GetDeriv(const VyrSurface* surface, const VyrSurParam& at, const VyrCurve* center,
                              VyrMathDirection& direction) const {
  if (!surface || !center) ThrowNotSwept();
  const double middle = GetMiddle(center->GetLimits());
  // The profile stands where its own points are: the way there, not where the sweep has led.
  const CenterPlace place{center->EvalPoint({middle, center->GetParamOwner()}), center, middle};
  // Taken at the middle of the center's own limits. On a line it is the same for all points, on a
  // circle it depends on where the point lies about the axis.
  direction = GetSpeed(surface->EvalPoint(at), place);
}

// ---- Translations and rotations

namespace {

// Sweep along a straight center. The profile stands at origin_, and every motion is a plain shift
// from there to the center's point: with origin_ at (0, 0, 0) and the center at (0, 0, 5) the
// profile moves up by 5.
class LineExtruder : public VyrPGMExtruder {
public:
  LineExtruder(VyrGeoFactory* factory, const VyrMathPoint& origin) : VyrPGMExtruder(factory), origin_(origin) {}

protected:
  VyrMathTransformation GetMotion(const CenterPlace& at) const override {
    return {VyrMath3x3Matrix(), at.point - origin_};
  }
  VyrMathVector GetSpeed(const VyrMathPoint&, const CenterPlace& at) const override {
    // All points move alike, so the swept point is not needed; the center curve is, and must not
    // be null.
    return at.curve->EvalFirstDerivative({at.param, at.curve->GetParamOwner()});
  }
  double GetAngle(const CenterPlace&) const override { return 0; }

  VyrSurface* MakeSurface(VyrCurve* profile, const VyrCurve& center) const override {
    const VyrCrvLimits limits = center.GetLimits();
    const VyrMathVector start = center.EvalPoint(limits.GetLow()) - origin_;
    const VyrMathVector way = center.EvalPoint(limits.GetHigh()) - center.EvalPoint(limits.GetLow());
    const VyrMathDirection direction(way);
    // With origin_ at (0, 0, 0) and a center from (1, 0, 2) to (1, 0, 7), the direction is z, low
    // is 2 and the surface reaches from 2 to 7. What is left of the start, (1, 0, 0), is the shift
    // aside.
    const double low = start * direction;
    // A center line that does not lead through the origin moves the whole sweep aside.
    const VyrMathVector aside = start - direction * low;
    VyrCurve* moved = nullptr;
    if (aside.Norm() > factory_->GetTolerance().GetLengthTolerance()) {
      VyrTransfoManager manager({VyrMath3x3Matrix(), aside}, factory_);
      manager.Add(profile);
      manager.Run();
      // From here on the moved copy is the profile; the one handed in stays where it is.
      profile = moved = dynamic_cast<VyrCurve*>(manager.ReadImage(profile));
    }
    VyrSurface* const surface = factory_->CreateExtrusionSurface(profile, direction, low, low + way.Norm());
    factory_->Remove(moved);  // a plane does not need it
    return surface;
  }

  VyrCurve* MakeTrack(const VyrMathPoint& point, const VyrCurve& center, const VyrCrvLimits& limits) const override {
    // The track keeps the distance that the vertex has from origin_, so both ends of the center
    // are shifted by it.
    const VyrMathVector aside = point - origin_;
    return factory_->CreateLine(center.EvalPoint(limits.GetLow()) + aside, center.EvalPoint(limits.GetHigh()) + aside);
  }

private:
  VyrMathPoint origin_;
};

// Sweep round an axis. The center has to be a circle, and it gives the angle and the sense of
// turning, while place and direction of the rotation come from axis_.
class CircleExtruder : public VyrPGMExtruder {
public:
  CircleExtruder(VyrGeoFactory* factory, const VyrMathAxis& axis) : VyrPGMExtruder(factory), axis_(axis) {}

protected:
  VyrMathTransformation GetMotion(const CenterPlace& at) const override {
    const double angle = GetAngle(at);
    // Angle 0 gives the plain identity without any rounding, so MoveFace recognises that the face
    // stands still and keeps its surface.
    return angle == 0 ? VyrMathTransformation() : VyrMathTransformation(angle, GetLine());
  }
  VyrMathVector GetSpeed(const VyrMathPoint& swept, const CenterPlace& at) const override {
    // The product is the speed for one radian. Dividing by the radius gives the speed for one unit
    // of the center's parameter, to agree with GetAngle. On the axis it is zero.
    return (axis_.GetThirdDirection() ^ (swept - axis_.GetOrigin())) * (GetSense(*at.curve) / GetRadius(*at.curve));
  }
  // The profile stands at angle 0 of the center circle, whose radius means nothing.
  double GetAngle(const CenterPlace& at) const override {
    if (!at.curve) ThrowNotSwept();
    // The parameter of the center is a length on its circle: with radius 2, a parameter of 3.14 is
    // an angle of 1.57, a quarter turn, negative if the circle turns against the axis.
    return GetSense(*at.curve) * at.param / GetRadius(*at.curve);
  }

  VyrSurface* MakeSurface(VyrCurve* profile, const VyrCurve& center) const override {
    const VyrCrvLimits limits = center.GetLimits();
    const double a = GetAngle({{}, &center, limits.GetLow().GetParam()});
    const double b = GetAngle({{}, &center, limits.GetHigh().GetParam()});
    // Against the axis the angles come out in falling order: radius 1 and limits 0 to 2 give 0 and
    // -2, which are sorted to -2 and 0.
    return factory_->CreateRevolutionSurface(profile, axis_, std::min(a, b), std::max(a, b));
  }

  VyrCurve* MakeTrack(const VyrMathPoint& point, const VyrCurve& center, const VyrCrvLimits& limits) const override {
    const VyrMathPoint foot = GetLine().Project(point);
    const VyrMathVector out = point - foot;
    const double radius = out.Norm();
    if (radius < factory_->GetResolution()) return nullptr;
    // The sense goes into the second direction of the plane, so the angle on the track rises with
    // the center's parameter and the limits below need no sign. Angle 0 is at the point itself.
    const VyrMathVector across = (axis_.GetThirdDirection() ^ out) * GetSense(center);
    return factory_->CreateCircle(VyrMathPlane(foot, out, across), radius,
                                  limits.GetLow().GetParam() / GetRadius(center),
                                  limits.GetHigh().GetParam() / GetRadius(center));
  }

private:
  VyrMathLine GetLine() const { return {axis_.GetOrigin(), axis_.GetThirdDirection()}; }
  static std::unique_ptr<VyrMathCircle> GetCircle(const VyrCurve& center) {
    // The math curve belongs to the caller, so it is held at once and freed even if it turns out
    // to be no circle.
    std::unique_ptr<VyrMathCurve> shape(center.GetMathCurve());
    if (!shape || !shape->IsATypeOf(VyrMathCircle::kTypeId)) ThrowNotSwept();
    return std::unique_ptr<VyrMathCircle>(static_cast<VyrMathCircle*>(shape.release()));
  }
  static double GetRadius(const VyrCurve& center) { return GetCircle(center)->GetRadius(); }
  double GetSense(const VyrCurve& center) const {
    // Normals that point against each other mean a circle that turns against the axis.
    return GetCircle(center)->GetPlane().GetNormal() * axis_.GetThirdDirection() < 0 ? -1 : 1;
  }

  VyrMathAxis axis_;
};

}  // namespace

VyrPGMExtruder* VyrPGMCreateExtruderByLine(VyrGeoFactory* factory, const VyrMathPoint& origin,
                                           VyrSoftwareConfiguration*) {
  // The caller owns the extruder. origin is the place on the center where the profile stands
  // before the sweep.
  return factory ? new LineExtruder(factory, origin) : nullptr;
}

VyrPGMExtruder* VyrPGMCreateExtruderByCircle(VyrGeoFactory* factory, const VyrMathAxis& axis,
                                             VyrSoftwareConfiguration*) {
  return factory ? new CircleExtruder(factory, axis) : nullptr;
}
