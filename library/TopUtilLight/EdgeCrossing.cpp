/*
 * Carries a line that runs over one face across a border edge to the next face, and answers the
 * place, the direction and the distance there. The line is cut out by the plane through the face's
 * normal and its direction. TopoGeodesicEvalTangent looks for the crossing on the edge; where
 * there is none, TopoGeodesicChangeFaceFromEdge tries the faces round the vertex ahead with
 * NewTopoGeodesicEvalTangent. FindAdjacentFaceFromParam asks an AdjacentPlace about each border
 * edge, which comes back to TopoGeodesicEvalTangent where the edge has a gap.
 */
#include "EdgeCrossing.h"

#include <memory>
#include <vector>

#include "FaceBorders.h"
#include "TopoUtilitiesForLight.h"
#include "TopologicalBasic.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeCurveIterator.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFaceLocator.h"
#include "VyrGeoFactory.h"
#include "VyrInclusionPtCrv.h"
#include "VyrIntersectionCrvSur.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrKronull.h"
#include "VyrMathLine.h"
#include "VyrMathPlane.h"
#include "VyrMathTransformation.h"
#include "VyrPCurve.h"
#include "VyrPlane.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrReportEdgeCrvSur.h"
#include "VyrScratch.h"
#include "VyrShell.h"
#include "VyrTolerance.h"
#include "VyrTopData.h"
#include "VyrUnfolding.h"
#include "VyrVertex.h"

namespace {

VyrPCurve* GetPCurveOnFace(VyrSoftwareConfiguration* configuration, VyrEdge* edge, VyrFace* face) {
  short orientation = 1;
  VyrPCurve* pcurve = face ? TopologicalBasic::GetGeometryOn(configuration, edge, face, orientation) : nullptr;
  // Throws instead of answering null, so callers use the p-curve without a test. Code that wants
  // to go on without one calls GetGeometryOn itself.
  if (!pcurve) throw QuillonInputError(QuillonFault::Inconsistent);
  return pcurve;
}

// A face at a point of its border: along the edge's curve, outwards, and across.
struct Frame {
  VyrMathPoint point;
  VyrMathVector along, normal, across;

  Frame(const VyrEdgeCurve& curve, const VyrPCurve& pcurve, const VyrCrvParam& at, VyrShell* shell, VyrFace* face) {
    VyrCrvEvalLocal local;
    pcurve.Eval(at, VyrCrvEvalCommand::EvalUpToFirstDerivative, local);
    point = local.point;
    // Turned to follow the edge curve rather than the p-curve. Frames on both faces of an edge
    // then have `along` the same way, which Carry relies on.
    along = curve.GetOrientation(&pcurve) == -1 ? -local.d1 : local.d1;
    if (!face->GetSurface()->EvalNormal(pcurve.EvalSurParam(at), normal))
      throw QuillonInputError(QuillonFault::Inconsistent);
    // Both normals must point to the same side of the shell, or `across` would lead forwards on
    // one face and backwards on the other. A face without a clear side is refused.
    const short side = GetSideFaceVsShell(shell, face);
    if (side != 1 && side != -1) throw QuillonInputError(QuillonFault::Inconsistent);
    if (side == -1) normal = -normal;
    // With the normal along z and the edge along x this is y.
    across = normal ^ along;
  }

  // The direction, which has been seen in another frame, carried over into this one.
  VyrMathVector Carry(const Frame& from, const VyrMathVector& direction) const {
    // What the direction has along the normal is dropped. The axes have the length of the curve's
    // derivative, so with unit normals and derivatives of length 2 and 3 a unit direction comes
    // out with length 6. Only its direction counts; VyrMeasureLeap normalizes it.
    return along * (from.along * direction) + across * (from.across * direction);
  }
};

// The plane in which the line bends.
VyrPlane* MakePlane(VyrGeoFactory* factory, const VyrMathPoint& point, const VyrMathVector& normal,
                    const VyrMathVector& direction) {
  VyrMathPlane plane;
  // Fails when the normal and the direction span no plane, as when they are parallel.
  if (!plane.Set(point, normal, direction)) throw QuillonInputError(QuillonFault::Inconsistent);
  // The plane is made in the factory for a short use; callers here hold it in a VyrScratch.
  return factory->CreatePlane(plane);
}

// The first face behind an edge that is not the given one.
VyrFace* FindFaceBehind(VyrEdge* edge, VyrFace* face, VyrBody* body) {
  VyrListPtrVyrCell cells;
  edge->GetBoundedCells(body, cells);
  for (VyrCell* cell : cells) {
    // Where more than two faces meet at the edge, the order of the cells decides. At a free border
    // the answer is null.
    if (cell != face && cell->IsATypeOf(VyrFace::kTypeId)) return static_cast<VyrFace*>(cell);
  }
  return nullptr;
}

// The first place where a curve meets a surface.
bool FindCrossing(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrPCurve* pcurve,
                  VyrSurface* surface, VyrCrvParam& at) {
  const std::unique_ptr<VyrIntersectionCrvSur> intersection(
      VyrCreateIntersection(factory, configuration, pcurve, surface, VyrSkillAdvanced));
  // The limits are those of the p-curve, not of the edge.
  intersection->SetLimits(pcurve->GetLimits());
  intersection->Run();
  intersection->BeginningPoint();
  if (!intersection->NextPoint()) return false;
  at = intersection->GetCurveParam();
  return true;
}

// The end of the edge towards which a line runs that meets it in a grazing way; null when none can be told.
VyrVertex* FindEndAhead(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrEdge* edge,
                        VyrPCurve* pcurve1, VyrPCurve* pcurve2, const VyrMathVector& direction,
                        const VyrCrvParam& crossing) {
  VyrVertex* vertices[2];
  VyrCrvParam ends[2];
  edge->GetVertices(vertices[0], vertices[1]);
  edge->GetEndParams(ends[0], ends[1]);
  const VyrMathPoint place = edge->GetCurve()->EvalPoint(crossing);
  for (int i = 0; i < 2; ++i) {
    // An end behind the crossing, or at right angles to the direction, cannot be the one ahead.
    if ((edge->GetCurve()->EvalPoint(ends[i]) - place) * direction <= 0) continue;
    VyrCrvParam halfway;
    // Tried midway between the crossing and the end: for 2 and 6 that is 4.
    halfway.SetParam(0.5, crossing, ends[i]);
    const VyrCrvParam at = edge->GetCurve()->ConvertParam(halfway, pcurve1);
    VyrMathVector normal;
    VyrMathPlane plane;
    if (!pcurve1->GetSurface()->EvalNormal(pcurve1->EvalSurParam(at), normal) ||
        !plane.Set(pcurve1->EvalPoint(at), normal, direction)) {
      continue;
    }
    const VyrScratch<VyrPlane> surface(factory, factory->CreatePlane(plane));
    bool isMet = true;
    try {
      VyrCrvParam met;
      isMet = FindCrossing(factory, configuration, pcurve2, surface.Get(), met);
    } catch (const VyrError&) {
      continue;  // says nothing of this end
    }
    // The plane of the line, set up midway, does not meet the second face's curve, so the line
    // slips past that curve towards this end. If it does meet it, this end is not chosen.
    if (!isMet) return vertices[i];
  }
  return nullptr;
}

// A null face means that nothing was found. The other members may have been written by a try that
// failed, so test the face first.
struct Continuation {
  VyrFace* face = nullptr;
  VyrCrvParam param;
  VyrPCurve* pcurve = nullptr;
  VyrMathVector direction;
};

// Leaves a surface parameter's domain, or stays in it.
bool LeavesDomain(const VyrSurface& surface, const VyrSurParam& at, const VyrMathVector2D& direction, double small) {
  const VyrSurLimits limits = surface.GetLimits();
  const auto leaves = [small](double t, double low, double high, double step) {
    // At a limit, a step along it counts as leaving too. With small = 0.001, a step of 0 at the
    // low limit leaves, while a step of 0.5 stays inside.
    return (t - low < small && step < small) || (high - t < small && step > -small);
  };
  return leaves(at.GetU(), limits.GetLow().GetU(), limits.GetHigh().GetU(), direction.GetX()) ||
         leaves(at.GetV(), limits.GetLow().GetV(), limits.GetHigh().GetV(), direction.GetY());
}

// What lies behind one border edge at a place of a face.
class AdjacentPlace {
public:
  // Serves one place and many edges. For each edge Find comes first, then GoToBorder if there is a
  // direction, which moves at_, then Locate, which starts from at_.
  AdjacentPlace(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrBody* body, VyrShell* shell,
                VyrFace* face, const VyrSurParam& input, double tolerance)
      : factory_(factory),
        configuration_(configuration),
        body_(body),
        shell_(shell),
        face_(face),
        input_(input),
        point_(face->GetSurface()->EvalPoint(input)),
        tolerance_(tolerance) {}

  // The face behind the edge, when the place lies on it.
  VyrFace* Find(VyrEdge* edge) {
    // Set before the edge is known to be hit. The other two methods also need on_ and at_, which
    // are set only on a hit, so call them only after an answer that is not null.
    edge_ = edge, curve_ = edge->GetCurve();
    short orientation = 1;
    VyrPCurve* pcurve = curve_ ? TopologicalBasic::GetGeometryOn(configuration_, edge, face_, orientation) : nullptr;
    if (!pcurve) return nullptr;
    // Where the edge has a gap, a face is cut as far from its border.
    const double reach = std::max(tolerance_, curve_->GetGap());
    const std::unique_ptr<VyrInclusionPtCrv> inclusion(
        VyrCreateInclusion(factory_, configuration_, point_, curve_, pcurve, reach, VyrSkillAdvanced));
    // The edge's limits belong to its edge curve and must be converted for the p-curve that is
    // searched.
    inclusion->SetLimits(curve_->ConvertLimits(edge->GetLimits(), pcurve));
    inclusion->Run();
    inclusion->BeginningPoint();
    if (!inclusion->NextPoint()) return nullptr;
    on_ = pcurve, at_ = inclusion->GetCurveParam();
    return FindFaceBehind(edge, face_, body_);
  }

  // A line that starts beside the border, within the tolerance, comes over it where it meets it, or at the end of the
  // edge. Answers the way there.
  double GoToBorder(const VyrMathVector& direction) {
    constexpr double kFlat = 0.01;
    VyrMathVector normal;
    // `way` leads from the place to the nearest point found on the border.
    const VyrMathVector along = on_->EvalFirstDerivative(at_), way = on_->EvalPoint(at_) - point_;
    if (!face_->GetSurface()->EvalNormal(input_, normal)) return 0;
    const VyrMathVector across = normal ^ along;
    // How fast the line approaches the border, in units of the border's derivative.
    const double ahead = direction * across;
    // Beside an edge that begins ahead it has a way to go also where it runs along that.
    if (std::abs(ahead) < kFlat * direction.Norm() * along.Norm()) return way * direction / direction.Norm();
    // The line up to the border's tangent. With the border along x, the place 1 below it and
    // direction (1, 1), `way` is (0, 1) and `line` is (1, 1), so the parameter moves on by 1 for a
    // derivative of length 1.
    const VyrMathVector line = direction * (way * across / ahead);
    const VyrCrvLimits limits = curve_->ConvertLimits(edge_->GetLimits(), on_);
    // Past the end of the edge the line is held at that end.
    at_.SetParam(std::clamp(at_.GetParam() + (line - way) * along / along.SquareNorm(), limits.GetLow().GetParam(),
                            limits.GetHigh().GetParam()));
    // Signed: below zero when the border point lies behind the place. The example gives 2 / 1.41 =
    // 1.41.
    return (on_->EvalPoint(at_) - point_) * direction / direction.Norm();
  }

  // The place on the face that was found. False when the edge has no p-curve there.
  bool Locate(VyrFace* behind, VyrMathVector* guide, VyrMathVector* direction, bool leapsOverGaps, VyrSurParam& place,
              double& distance) {
    distance = 0;
    const VyrScratch<VyrPointOnEdgeCurve> point(factory_, factory_->CreatePointOnEdgeCurve(curve_, on_, at_));
    // Only a gap wider than the tolerance is worth a search by plane; otherwise the p-curves of
    // the edge give the place directly.
    const bool isCarried = direction && leapsOverGaps && curve_->GetGap() > tolerance_ &&
                           Carry(behind, point.Get(), *direction, place, distance);
    if (!isCarried && !guide) {
      // The face's own curve: on a closed surface another one may lie a turn away.
      const VyrPCurve* own = edge_->GetPCurve(behind);
      if (!own) return false;
      place = own->EvalSurParam(curve_->ConvertParam(at_, own));
    }
    // The direction goes before the guide. With neither, the place on the face's own curve is the
    // answer.
    const VyrMathVector* vector = direction ? direction : guide;
    if (!vector) return true;
    const VyrPCurve* chosen = SelectPCurve(behind->GetSurface(), *vector, *point.Get());
    VyrCrvParam own;
    if (!chosen || !point.Get()->GetCrvParamOn(chosen, own)) return false;
    const auto isInside = [&] {  // of a face that overlaps with the given one
      return behind->GetSurface()->EvalPoint(place).DistanceTo(chosen->EvalPoint(own)) >= tolerance_;
    };
    // The carried place is kept when the leap is as wide as the tolerance or when it lies inside
    // the face. Otherwise the faces meet here and the place is taken from the p-curve.
    if (std::abs(distance) >= tolerance_ || (isCarried && isInside())) return true;
    // Must come before `place` is evaluated, since it moves `own`.
    if (direction) distance += StepBeside(*chosen, *direction, own);
    place = chosen->EvalSurParam(own);
    return true;
  }

private:
  // Faces that end beside each other may have slipped along their border. A line goes on from the place beside, not
  // from the one with the same parameter. Where the face begins only ahead of that, answers the way there.
  double StepBeside(const VyrPCurve& side, const VyrMathVector& direction, VyrCrvParam& at) const {
    const VyrMathVector along = side.EvalFirstDerivative(at);
    const double speed = along.SquareNorm();
    // A curve with no derivative here gives no direction for a step, so the parameter stays.
    if (speed == 0) return 0;
    const VyrCrvLimits limits = curve_->ConvertLimits(edge_->GetLimits(), &side);
    // Projects the point of the first face's curve onto this curve's tangent. If it lies 1 ahead
    // and the derivative has length 2, the parameter grows by 1 * 2 / 4 = 0.5.
    const double beside = at.GetParam() + (on_->EvalPoint(at_) - side.EvalPoint(at)) * along / speed;
    at.SetParam(std::clamp(beside, limits.GetLow().GetParam(), limits.GetHigh().GetParam()));
    // Zero unless the limit has cut in. With `beside` at -0.5, low limit 0 and a derivative of
    // length 2 in the line's direction, the way ahead is 0.5 * 2 = 1.
    return (at.GetParam() - beside) * (along * direction) / direction.Norm();
  }

  // Of the edge's p-curves on a surface the one from which the vector runs into the surface's domain.
  VyrPCurve* SelectPCurve(VyrSurface* surface, const VyrMathVector& vector, const VyrPointOnEdgeCurve& point) const {
    VyrCrvParam start, end, middle;
    edge_->GetEndParams(start, end);
    // The middle of the edge is tested, because at a corner the limits of the neighbouring sides
    // would count as well.
    middle.SetParam(0.5, start, end);
    const VyrTolerance& set = surface->GetTolerance();
    const bool skipsInput =
        VyrIsAtLevel(configuration_, VyrKroVersionLevel_Parallel_MissingSolTask) && curve_->GetGap() > tolerance_;
    VyrEdgeCurveIterator members(curve_, surface);
    VyrPCurve* choice = nullptr;
    while (VyrCurve* member = members.Next()) {
      // Set before the tests, so when no curve passes them the last one is the answer. It is null
      // only when the edge curve has no member on this surface.
      choice = static_cast<VyrPCurve*>(member);
      const VyrSurParam at = choice->EvalSurParam(curve_->ConvertParam(middle, choice));
      VyrCrvParam own;
      if (skipsInput && point.GetCrvParamOn(choice, own)) {
        const VyrSurParam place = choice->EvalSurParam(own);
        // An exact comparison: a p-curve that leads back to the very parameters the line starts
        // from is passed over.
        if (place.GetU() == input_.GetU() && place.GetV() == input_.GetV()) continue;
      }
      VyrMathVector du, dv;
      surface->EvalFirstDerivatives(at, du, dv);
      const VyrMathVector2D projected(vector * du, vector * dv);
      // The vector hardly runs along the surface, so it cannot tell the curves apart, and the
      // first such curve is taken.
      if (projected.SquareNorm() < set.GetSquareSmallLength()) break;
      if (!LeavesDomain(*surface, at, projected, set.GetSmallLength())) break;
    }
    return choice;
  }

  bool Carry(VyrFace* behind, VyrPointOnEdgeCurve* point, VyrMathVector& direction, VyrSurParam& place,
             double& distance) {
    try {
      VyrMathVector onwards;
      VyrFace* other = nullptr;
      return TopoGeodesicEvalTangent(factory_, configuration_, shell_, face_, behind, edge_, point, direction, place,
                                     onwards, distance, body_, &other);
    } catch (const VyrError&) {
      // The failed try may have written a distance, which would otherwise be added to the way.
      distance = 0;
      return false;  // the place on the edge's own curve then serves
    }
  }

  VyrGeoFactory* factory_;
  VyrSoftwareConfiguration* configuration_;
  VyrBody* body_;
  VyrShell* shell_;
  VyrFace* face_;
  // The place on face_, with point_ as the same place in space.
  VyrSurParam input_;
  VyrMathPoint point_;
  double tolerance_;
  VyrEdge* edge_ = nullptr;
  VyrEdgeCurve* curve_ = nullptr;
  // The p-curve of the current edge on face_; at_ is a parameter on it, not on the edge curve.
  VyrPCurve* on_ = nullptr;
  VyrCrvParam at_;
};

}  // namespace

// The way gained along the line over a gap, measured along both directions, never more than the
// gap's width and negative when the line steps back. Going straight on along x over a gap of (3,
// 4), ahead is 6, turn is 2 and width is 5, so the answer is 3. When the line turns right back,
// turn is 0 and the width is taken, which also avoids a division by zero.
double VyrMeasureLeap(const VyrMathPoint& from, const VyrMathPoint& to, VyrMathVector arriving, VyrMathVector leaving) {
  arriving.Normalize();
  leaving.Normalize();
  const VyrMathVector gap = to - from;
  const double width = gap.Norm(), ahead = gap * (arriving + leaving), turn = 1 + arriving * leaving;
  return std::abs(ahead) < width * turn ? ahead / turn : std::copysign(width, ahead);
}

// The parameters alone are not enough: the surface must pass within the resolution of the point,
// and the place must not be outside the face's border. Use `place` only when the answer is true.
bool VyrFindPlaceBelow(const VyrFace& next, const VyrMathPoint& point, VyrSurParam& place) {
  VyrSurface* const surface = next.GetSurface();
  const double resolution = next.GetTolerance().GetResolution();
  return surface->GetParam(point, place) && surface->EvalPoint(place).DistanceTo(point) < resolution &&
         VyrLocateInFace(&next, place, resolution).position <= 0;
}

bool TopoGeodesicEvalTangent(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrShell* shell,
                             VyrFace* face1, VyrFace* face2, VyrEdge* edge, VyrPointOnEdgeCurve* point,
                             VyrMathVector& direction, VyrSurParam& parameterOut, VyrMathVector& directionOut,
                             double& distanceOut, VyrBody* body, VyrFace** faceOut) {
  if (VyrIsMissing({edge, factory, point})) return false;
  VyrEdgeCurve* curve = edge->GetCurve();
  VyrPCurve* pcurve1 = GetPCurveOnFace(configuration, edge, face1);
  VyrPCurve* pcurve2 = GetPCurveOnFace(configuration, edge, face2);
  VyrCrvParam at1, at2;
  // The point must lie on the first face's p-curve; this is a demand on the caller and not a case
  // of finding nothing.
  if (!point->GetCrvParamOn(pcurve1, at1)) throw QuillonInputError(QuillonFault::Inconsistent);
  const Frame frame1(*curve, *pcurve1, at1, shell, face1);

  const VyrScratch<VyrPlane> plane(factory, MakePlane(factory, frame1.point, frame1.normal, direction));
  VyrSurParam onPlane;
  plane.Get()->GetParam(frame1.point, onPlane);
  VyrPointOnEdgeCurve *start, *end;
  edge->GetEndPoints(start, end);
  // Looks along the edge for the place where the plane crosses over to the second face.
  VyrReportEdgeCrvSur report(factory, configuration, curve, start, end, pcurve1, pcurve2, plane.Get(), point, onPlane,
                             factory->GetTolerance().GetResolution());
  report.Run();

  VyrMathPoint reached;
  const bool isIsolated = report.IsIsolated();
  // An isolated crossing stays at the given point, so no output point is asked for. Otherwise the
  // report's point is held only until the end of this call.
  const VyrScratch<VyrPointOnEdgeCurve> output(factory, isIsolated ? nullptr : report.GetOutputPoint());
  if (isIsolated || output.Get()) {
    if (!(isIsolated ? point : output.Get())->GetCrvParamOn(pcurve2, at2))
      throw QuillonInputError(QuillonFault::Inconsistent);
    const Frame frame2(*curve, *pcurve2, at2, shell, face2);
    parameterOut = pcurve2->EvalSurParam(at2);
    directionOut = frame2.Carry(frame1, direction);
    reached = frame2.point;
  } else {
    Continuation next;
    // The way round the vertex works with parameters of the edge curve, so the one on the p-curve
    // is converted.
    VyrCrvParam crossing = curve->ConvertParam(at1, curve);
    if (TopoGeodesicChangeFaceFromEdge(factory, configuration, body, shell, face1, face2, direction, edge, crossing,
                                       next.face, next.param, next.pcurve, next.direction)) {
      // Written only when the line goes on to a face found round the vertex. In that case
      // parameterOut belongs to this face and not to face2, so a caller must set *faceOut
      // beforehand to tell the cases apart.
      if (faceOut) *faceOut = next.face;
      parameterOut = next.pcurve->EvalSurParam(next.param);
      directionOut = next.direction;
      reached = next.pcurve->EvalPoint(next.param);
    } else if (VyrFindPlaceBelow(*face2, frame1.point, parameterOut) && point->GetCrvParamOn(pcurve2, at2)) {
      directionOut = Frame(*curve, *pcurve2, at2, shell, face2).Carry(frame1, direction);
      reached = face2->GetSurface()->EvalPoint(parameterOut);
    } else {
      VyrKronull();
      return false;
    }
  }
  distanceOut = VyrMeasureLeap(frame1.point, reached, direction, directionOut);
  return true;
}

bool TopoGeodesicEvalTangent(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrShell* shell,
                             VyrFace* face1, VyrFace* face2, VyrEdge* edge, VyrVertex* vertex, VyrMathVector& direction,
                             VyrSurParam& parameterOut, VyrMathVector& directionOut, double& distanceOut, VyrBody* body,
                             VyrFace** faceOut) {
  if (VyrIsMissing({edge, factory, vertex})) return false;
  auto* point = static_cast<VyrPointOnEdgeCurve*>(
      TopologicalBasic::GetGeometryOn(configuration, static_cast<VyrCell*>(vertex), static_cast<VyrCell*>(edge)));
  // The point of an end vertex belongs to the edge and must stay. For another vertex the point is
  // held in a VyrScratch for this call.
  const bool isEnd = vertex == edge->GetStartVertex() || vertex == edge->GetEndVertex();
  const VyrScratch<VyrPointOnEdgeCurve> made(factory, isEnd ? nullptr : point);
  return TopoGeodesicEvalTangent(factory, configuration, shell, face1, face2, edge, point, direction, parameterOut,
                                 directionOut, distanceOut, body, faceOut);
}

bool NewTopoGeodesicEvalTangent(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrShell* shell,
                                VyrFace* face1, VyrFace* face2, VyrEdge* edge, VyrPointOnEdgeCurve* point,
                                VyrMathVector& direction, VyrSurParam& parameterOut, VyrMathVector& directionOut,
                                double& distanceOut, VyrEdge* edgeOnFace1, VyrPCurve** pcurveOut,
                                VyrCrvParam* crvParamOut, VyrFace** alternativeFace) {
  if (VyrIsMissing({edge, factory, point})) return false;
  // With edgeOnFace1 the line leaves the first face over that edge and enters the second over
  // `edge`. Without it both are the same edge.
  VyrEdge* from = edgeOnFace1 ? edgeOnFace1 : edge;
  VyrPCurve* pcurve1 = GetPCurveOnFace(configuration, from, face1);
  VyrPCurve* pcurve2 = GetPCurveOnFace(configuration, edge, face2);
  VyrCrvParam at1;
  if (!point->GetCrvParamOn(pcurve1, at1)) throw QuillonInputError(QuillonFault::Inconsistent);
  const Frame frame1(*from->GetCurve(), *pcurve1, at1, shell, face1);
  const VyrScratch<VyrPlane> plane(factory, MakePlane(factory, frame1.point, frame1.normal, direction));

  VyrFace* face = face2;
  VyrCrvParam at2;
  // Also sets at2, which the code below reads, so the last call must be the one that succeeded. A
  // crossing at the point itself or behind it is refused.
  const auto goesAhead = [&](VyrPCurve* pcurve) {
    return FindCrossing(factory, configuration, pcurve, plane.Get(), at2) &&
           (pcurve->EvalPoint(at2) - frame1.point) * direction > 0;
  };
  bool isFound = goesAhead(pcurve2);
  if (isFound) {
    // Both input and output: the face it holds is tried over the same edge when face2 gives
    // nothing, and it is set to face2 when that one serves.
    if (alternativeFace) *alternativeFace = face2;
  } else if (alternativeFace && *alternativeFace) {
    face = *alternativeFace;
    pcurve2 = GetPCurveOnFace(configuration, edge, face);
    isFound = goesAhead(pcurve2);
  }
  if (!isFound) return false;

  // Both pointers are needed; with only one of them nothing is written.
  if (pcurveOut && crvParamOut) *pcurveOut = pcurve2, *crvParamOut = at2;
  parameterOut = pcurve2->EvalSurParam(at2);
  const Frame frame2(*edge->GetCurve(), *pcurve2, at2, shell, face);
  // On a common edge both frames have corresponding axes, so the direction can be carried over.
  if (!edgeOnFace1) {
    directionOut = frame2.Carry(frame1, direction);
    distanceOut = VyrMeasureLeap(frame1.point, frame2.point, direction, directionOut);
    return true;
  }
  VyrMathVector axis(1, 0, 0);
  VyrSurParam onPlane;
  plane.Get()->GetParam(frame1.point, onPlane);
  plane.Get()->EvalNormal(onPlane, axis);
  // The plane's normal may point either way. It is turned so that normal ^ axis runs with the
  // direction: for normal z and direction x, z ^ y is -x, so y becomes -y.
  if ((frame1.normal ^ axis) * direction < 0) axis = -axis;
  // Two different edges have no common `along`, so the direction is turned within the plane by the
  // angle between the two normals instead.
  const double angle = frame1.normal.GetAngleTo(frame2.normal);
  directionOut = VyrMathTransformation(angle, VyrMathLine(frame1.point, axis)) * direction;
  distanceOut = VyrMeasureLeap(frame1.point, frame2.point, direction, directionOut);
  return true;
}

bool TopoGeodesicChangeFaceFromEdge(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrBody* body,
                                    VyrShell* shell, VyrFace* face1, VyrFace* face2, VyrMathVector& direction,
                                    VyrEdge* edge, VyrCrvParam& crossingParameter, VyrFace*& faceOut,
                                    VyrCrvParam& crvParamOut, VyrPCurve*& pcurveOut, VyrMathVector& directionOut) {
  // Answers false quietly, because TopoGeodesicEvalTangent has one more way to try after this.
  if (!factory || !body || !face1 || !face2 || !edge || !edge->GetCurve()) return false;
  short orientation = 1;
  VyrPCurve* pcurve1 = TopologicalBasic::GetGeometryOn(configuration, edge, face1, orientation);
  VyrPCurve* pcurve2 = TopologicalBasic::GetGeometryOn(configuration, edge, face2, orientation);
  if (!pcurve1 || !pcurve2) return false;
  // Null means that neither end can be told to lie ahead, and then there is no vertex to go round.
  VyrVertex* vertex = FindEndAhead(factory, configuration, edge, pcurve1, pcurve2, direction, crossingParameter);
  if (!vertex) return false;

  // The tries all start from this one point on the given edge, whichever edge they cross.
  const VyrScratch<VyrPointOnEdgeCurve> point(
      factory, factory->CreatePointOnEdgeCurve(edge->GetCurve(), edge->GetCurve(), crossingParameter));

  // Round the vertex until the line finds a face ahead of it.
  const auto search = [&](const std::vector<VyrFanStep>& fan) {
    Continuation found;
    VyrFace* source = face1;  // the last face that the given edge bounds
    for (const VyrFanStep& step : fan) {
      // Ends at a free border, or when the walk has come round to the first face.
      if (!step.face || step.face == face1) break;
      VyrSurParam place;
      double distance = 0;
      try {
        // When the step crosses another edge than the given one, the given one is passed as the
        // edge on the source face.
        if (NewTopoGeodesicEvalTangent(factory, configuration, shell, source, step.face, step.edge, point.Get(),
                                       direction, place, found.direction, distance, step.edge == edge ? nullptr : edge,
                                       &found.pcurve, &found.param, nullptr)) {
          found.face = step.face;
          break;
        }
      } catch (const VyrError&) {
        // this edge cannot be crossed from here
      }
      // The point lies on the given edge, so the source must be a face with a p-curve of that
      // edge. Also reached after an error, so the walk goes on.
      if (edge->IsBounding(step.face)) source = step.face;
    }
    return found;
  };
  VyrTopData data(configuration);
  const Continuation forward = search(VyrWalkAround(vertex, shell, face1, 1, &data)),
                     backward = search(VyrWalkAround(vertex, shell, face1, -1, &data));
  // Walking round both ways must lead to the same face; otherwise the continuation is ambiguous
  // and the outputs stay unwritten.
  if (!forward.face || forward.face != backward.face) return false;
  faceOut = forward.face;
  crvParamOut = forward.param;
  pcurveOut = forward.pcurve;
  directionOut = forward.direction;
  VyrKroOutput::GetOut() << "KPW: ChangeFaceFromEDGE returns TRUE\n";
  return true;
}

int FindAdjacentFaceFromParam(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrBody* body,
                              VyrFace* face, VyrSurParam* parameter, VyrListPtrVyrFace& faces,
                              VyrListPtrVyrSurParam& parameters, double tolerance, VyrMathVector* guide,
                              VyrShell* shell, VyrMathVector* direction, VyrRawColldouble* distances,
                              bool leapsOverGaps) {
  if (VyrIsMissing({face, factory, parameter})) return 0;
  const VyrSurParam input = *parameter;  // may stand in the list that goes now
  faces.RemoveAll();
  // The list owns its parameters. Those appended below pass to it as well, and the caller deletes
  // them in the end.
  for (VyrSurParam* old : parameters) delete old;
  parameters.RemoveAll();

  AdjacentPlace place(factory, configuration, body, shell, face, input, tolerance);
  VyrListPtrVyrEdge border;
  GetPseudoLoop(face, border, nullptr, nullptr, nullptr);
  for (VyrEdge* edge : border) {
    VyrFace* behind = place.Find(edge);
    if (!behind) continue;
    // Held here until it is appended, so that it is freed if Locate fails or throws.
    auto found = std::make_unique<VyrSurParam>();
    double distance = 0;
    // Before Locate, since it moves the border point from which Locate goes on.
    const double toBorder = direction ? place.GoToBorder(*direction) : 0;
    if (!place.Locate(behind, guide, direction, leapsOverGaps, *found, distance)) {
      VyrKronull();
      // One edge that cannot be followed ends the search with 0, even when earlier edges have
      // already entered their faces.
      return 0;
    }
    faces.Append(behind);
    parameters.Append(found.release());
    // The way to the border plus the leap over the gap, so 0.3 and 0.1 give 0.4. Unlike the other
    // two lists this one is not emptied first.
    if (distances) distances->Append(toBorder + distance);
  }
  // Near a corner the place may lie on two edges, which gives two entries, and a face behind both
  // appears twice.
  return faces.Size();
}
