/*
 * Computes the circles and arcs along which a plane, cylinder or cone touches a torus, or a
 * cylinder touches a sphere. Each case checks axes, radii and distances against resolution_, fixes
 * the circle as a line of constant U or V on one surface and then fits the other surface to its
 * start and direction. Mobile tori and spheres are turned so that their seams suit the circle.
 * Arcs are bounded by the lines of neighbouring edges or by lines from the manager, so those have
 * to be settled earlier. Results go through TieCurves, except for arcs on a sphere that miss its
 * poles, which the edge computes itself.
 */
#include <algorithm>
#include <cmath>

#include "EdgeHealingTools.h"
#include "VyrCrvLimits.h"
#include "VyrCylinder.h"
#include "VyrEdgeCurve.h"
#include "VyrGeoFactory.h"
#include "VyrMathConstants.h"
#include "VyrMathLine.h"
#include "VyrNearestTurn.h"
#include "VyrPCircle.h"
#include "VyrPlane.h"
#include "VyrSphere.h"
#include "VyrTopHealCanonicalX.h"
#include "VyrTopHealCanonicalXMgr.h"
#include "VyrTopHealCasts.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealErrors.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealVertex.h"
#include "VyrTorus.h"

// Surfaces that touch along a circle. Both p-curves begin at one point of it, mostly on the seam of the surface that
// was settled first. The edge keeps its own orientation.

namespace {
// A copy of the limits at the time of construction; it does not follow a later change of the
// surface.
struct SurfaceBounds {
  double lowU, lowV, highU, highV;
  explicit SurfaceBounds(const VyrSurface* surface) { surface->GetLimits().GetExtremities(lowU, lowV, highU, highV); }
};

const VyrMathAxis& GetAxis(const VyrSurface* surface) {
  return static_cast<const VyrCanonicalSurface*>(surface->GetBasicSurface())->GetAxis();
}

// Gives the direction of travel along a line on which the named parameter is constant, hence dv
// for constant U and du for constant V.
VyrMathVector EvalDerivative(const VyrSurface* surface, const VyrSurParam& at, VyrIsoParameter along) {
  VyrMathVector du, dv;
  surface->EvalFirstDerivatives(at, du, dv);
  return along == VyrIsoU ? dv : du;
}
}  // namespace

// The whole circle of constant U or V through a place.
VyrTopHealCanonicalX::Params VyrTopHealCanonicalX::GetTurn(const Side& side, const VyrSurParam& at,
                                                           VyrIsoParameter kind) {
  // Keeps the constant parameter of the given place and lets the other run from the low to the
  // high limit: V 3 on a domain with U from 0 to 6 gives (0, 3) and (6, 3).
  const SurfaceBounds domain(side.surface);
  Params params = {at, at};
  if (kind == VyrIsoU) {
    params[0].SetV(domain.lowV), params[1].SetV(domain.highV);
  } else {
    params[0].SetU(domain.lowU), params[1].SetU(domain.highU);
  }
  return params;
}

// Where a circle lies on a seam of the surface it takes the side of the face.
void VyrTopHealCanonicalX::MoveToSideOfFace(Side& side, VyrIsoParameter kind, VyrSurParam& at) const {
  const SurfaceBounds domain(side.surface);
  const double value = kind == VyrIsoU ? at.GetU() : at.GetV(), low = kind == VyrIsoU ? domain.lowU : domain.lowV,
               high = kind == VyrIsoU ? domain.highU : domain.highV;
  // Only a periodic direction has a seam, and the value must lie within resolution_ of one of the
  // limits. The flag is written on each call, so it also clears a former result.
  side.isOnSeam =
      side.surface->GetPeriod(kind) > 0 && std::min(std::abs(value - low), std::abs(value - high)) <= resolution_;
  if (!side.isOnSeam) return;
  // The given place can be anywhere on the circle, even off the edge. The side of the face is
  // therefore judged at the foot of the edge's middle point.
  VyrMathPoint middle;
  VyrCrvLimits unused;
  edge_->GetMidPoint(middle, unused);
  VyrSurParam foot;
  Require(side.surface->GetBasicSurface()->GetParam(middle, foot) >= 1);
  const double chosen = IsAtLowSide(side, kind, foot, edge_->GetMiddleTangent()) ? low : high;
  kind == VyrIsoU ? at.SetU(chosen) : at.SetV(chosen);
}

void VyrTopHealCanonicalX::RunPlaneTorus(Side& planeSide, Side& torusSide) {
  VyrPlane* const plane = planeSide.face->GetPlane();
  const VyrTorus& torus = *torusSide.face->GetTorus();
  const VyrMathAxis& axis = torus.GetAxis();
  const double angle = plane->GetNormal().GetAngleTo(axis.GetThirdDirection());
  // The torus must be settled already, since its seam decides where both curves begin. The plane
  // is square to the torus's axis, with its normal pointing either way.
  Require(!torusSide.isMobile && (angle < resolution_ || VyrPI - angle < resolution_));
  // The plane rests on the tube: a torus with radii 10 and 2 touches a plane at height 2 above its
  // centre, along a circle of radius 10.
  Require(IsDistance(plane->GetMathPlane().DistanceTo(axis.GetOrigin()), torus.GetMinorRadius()));

  const VyrMathPlane& frame = plane->GetMathPlane();
  VyrSurParam at;
  // Any point of the circle will do here, as GetTurn replaces its U by the limits.
  Locate(torusSide, frame.Project(axis.FromFrame(torus.GetMajorRadius(), 0)), at);
  MoveToSideOfFace(torusSide, VyrIsoV, at);
  const Params turn = GetTurn(torusSide, at, VyrIsoV);
  torusSide.pcurve = CreatePLine(torusSide, turn);

  double u, v, centreU, centreV;
  const VyrMathPoint start = torusSide.surface->EvalPoint(turn[0]);
  frame.Project(start, u, v);
  frame.Project(axis.GetOrigin(), centreU, centreV);
  const VyrMathVector onwards = EvalDerivative(torusSide.surface, turn[0], VyrIsoV);
  // Normal times radius is the direction in which angles grow in the plane. If the torus's circle
  // runs against it, the angles of the plane's circle have to fall.
  const double sense = (frame.GetNormal() ^ (start - axis.GetOrigin())) * onwards > 0 ? 1 : -1;
  const double from = std::atan2(v - centreV, u - centreU);
  // U is a length on the circle of the major radius: 20 at radius 10 is an angle of 2.
  const double turned = (turn[1].GetU() - turn[0].GetU()) / torus.GetMajorRadius();
  planeSide.pcurve = factory_->CreatePCircle(plane, VyrSurParam(centreU, centreV, plane), torus.GetMajorRadius(), from,
                                             from + sense * turned);
  if (!planeSide.pcurve) ThrowBadTopology();
  // The plane's circle was built to start and run with that of the torus, so the sense is 1.
  TieCurves(1);
}

// A cylinder or cone about the axis of a torus.
void VyrTopHealCanonicalX::RunRoundTorus(Side& roundSide, Side& torusSide) {
  const VyrTorus& torus = *torusSide.face->GetTorus();
  const VyrMathAxis &axis = torus.GetAxis(), &roundAxis = GetAxis(roundSide.surface);
  const double angle = axis.GetThirdDirection().GetAngleTo(roundAxis.GetThirdDirection());
  // The axes may point in opposite directions, but must lie on one line together with the torus's
  // centre.
  Require(angle < resolution_ || VyrPI - angle < resolution_);
  Require(VyrMathLine(roundAxis.GetOrigin(), roundAxis.GetThirdDirection()).DistanceTo(axis.GetOrigin()) <=
          resolution_);
  // Done before the turn is taken, because the torus will begin where this circle begins.
  if (roundSide.isMobile) KeepSeam(roundSide);
  // The foot of the tube's middle is the nearest point of the tube too, where the two touch.
  VyrSurParam contact;
  // Gives the V of the contact: for a torus with radii 10 and 2 in a cylinder of radius 12, the
  // tube's middle at radius 10 has its foot straight outside it, at the height of the torus's
  // centre.
  Require(roundSide.surface->GetBasicSurface()->GetParam(axis.FromFrame(torus.GetMajorRadius(), 0), contact) >= 1);
  roundSide.surface->Rebind(contact);
  const Params turn = GetTurn(roundSide, contact, VyrIsoV);
  roundSide.pcurve = CreatePLine(roundSide, turn);
  TakeTorusCircle(torusSide, VyrIsoV, roundSide, turn);
}

// The torus's circle of constant U or V beside that of a round surface. It begins where that one does.
void VyrTopHealCanonicalX::TakeTorusCircle(Side& side, VyrIsoParameter kind, const Side& roundSide, const Params& arc) {
  const VyrMathPoint start = roundSide.surface->EvalPoint(arc[0]), end = roundSide.surface->EvalPoint(arc[1]);
  const VyrMathVector onwards = EvalDerivative(roundSide.surface, arc[0], VyrIsoV);
  // Ends that meet in space mean a full circle; otherwise the arc covers a part of one.
  const bool isWhole = start.DistanceTo(end) <= resolution_;
  VyrSurParam at;
  // Sets at and side.isOnSeam as well as its result, which tells whether the torus's own full turn
  // begins at the start point. It has to run again after the surface was replaced.
  const auto findStart = [&] {
    Locate(side, start, at);
    MoveToSideOfFace(side, kind, at);
    return side.surface->EvalPoint(GetTurn(side, at, kind)[0]).DistanceTo(start) <= resolution_;
  };
  bool isAtStart = findStart();
  // Elsewhere a seam might run through the face.
  if (side.isMobile && side.isOnSeam && isAtStart) {
    // The circle lies on a seam and begins in the right place, so the torus can stay as it is and
    // is only kept from being turned later.
    side.face->SetSurfaceFixed();
  } else if (side.isMobile) {
    // Afterwards both seams of the torus pass through the start point.
    TurnSurface(side, start);
    isAtStart = findStart();
  }
  const short sense = EvalDerivative(side.surface, at, kind) * onwards > 0 ? 1 : -1;
  // A full circle can begin only at the seam that crosses it. A part may begin anywhere.
  Require(isAtStart || !isWhole);
  side.pcurve = CreatePLine(side, isWhole ? GetTurn(side, at, kind) : GetPartOfTurn(side, at, kind, end, sense));
  // A full turn runs from low to high whatever the other circle does, so the sense is handed on. A
  // part was already built in the right direction.
  TieCurves(isWhole ? sense : 1);
}

// Moves along the circle from the start to the foot of the end point, in the direction of sense,
// and keeps the result within one domain.
VyrTopHealCanonicalX::Params VyrTopHealCanonicalX::GetPartOfTurn(const Side& side, const VyrSurParam& start,
                                                                 VyrIsoParameter kind, const VyrMathPoint& end,
                                                                 short sense) const {
  const VyrIsoParameter along = kind == VyrIsoU ? VyrIsoV : VyrIsoU;
  const Params turn = GetTurn(side, start, kind);
  const double low = GetCoordinate(turn[0], along), high = GetCoordinate(turn[1], along);
  const double period = side.surface->GetPeriod(along);
  VyrSurParam at;
  Locate(side, end, at);
  // Where the end lies behind the start for the given sense, it is moved on by a period. With
  // limits 0 and 6, a start of 6, an end of 1 and sense 1, the end becomes 7.
  double from = GetCoordinate(start, along), to = GetCoordinate(at, along);
  // A place on the seam has a value at either end.
  if ((to - from) * sense < 0) to += sense * period;
  // Brings the pair back by one period as a whole, so that its length and direction stay: 6 and 7
  // become 0 and 1.
  const double back = std::max(from, to) > high + resolution_  ? -period
                      : std::min(from, to) < low - resolution_ ? period
                                                               : 0;
  from += back, to += back;
  // An arc across the seam fails here: 5 to 7 would become -1 to 1, which fits no single domain.
  Require(std::min(from, to) >= low - resolution_ && std::max(from, to) <= high + resolution_);
  if (along == VyrIsoU) return {VyrSurParam(from, start.GetV(), side.surface), {to, start.GetV(), side.surface}};
  return {VyrSurParam(start.GetU(), from, side.surface), {start.GetU(), to, side.surface}};
}

void VyrTopHealCanonicalX::RunCylinderTorus(Side& cylinderSide, Side& torusSide) {
  const VyrTorus& torus = *torusSide.face->GetTorus();
  const VyrMathAxis &axis = torus.GetAxis(), &cylinderAxis = GetAxis(cylinderSide.surface);
  const double angle = axis.GetThirdDirection().GetAngleTo(cylinderAxis.GetThirdDirection());
  // Axes that are not square to each other go to the coaxial case, which checks for itself that
  // they are parallel.
  if (std::abs(angle - VyrPIBY2) >= resolution_) return RunRoundTorus(cylinderSide, torusSide);

  // A pipe that ends in an elbow.
  const VyrMathLine line(cylinderAxis.GetOrigin(), cylinderAxis.GetThirdDirection());
  const double radius = cylinderSide.face->GetCylinder()->GetRadius();
  // The pipe has the radius of the tube and its axis passes the torus's centre at the major
  // radius: for radii 30 and 5 a pipe of radius 5 at distance 30. The cylinder must be settled, as
  // the start is taken from its seam.
  Require(!cylinderSide.isMobile && std::abs(radius - torus.GetMinorRadius()) <= resolution_ &&
          std::abs(line.DistanceTo(axis.GetOrigin()) - torus.GetMajorRadius()) <= resolution_);
  VyrSurParam contact;
  // The torus's centre has the same height along the pipe as the circle where pipe and elbow meet,
  // so its foot gives the V.
  cylinderSide.surface->GetBasicSurface()->GetParam(axis.GetOrigin(), contact);
  cylinderSide.surface->Rebind(contact);
  Params turn = GetTurn(cylinderSide, contact, VyrIsoV);
  const VyrMathPoint start = cylinderSide.surface->EvalPoint(turn[0]);
  // A torus that can no longer turn may have its seam elsewhere, so the full turn is replaced by
  // an arc between neighbouring lines.
  if (!torusSide.isMobile) return TakeElbowArc(cylinderSide, torusSide, turn, start);
  cylinderSide.pcurve = CreatePLine(cylinderSide, turn);
  TakeTorusCircle(torusSide, VyrIsoU, cylinderSide, turn);
}

// The constant parameter of a line on the face, as found here, as given, or as it stays.
double VyrTopHealCanonicalX::GetLevelOf(VyrTopHealEdge& line, const Side& side, VyrIsoParameter kind) const {
  // A neighbour that is a canonical tangent itself has to be computed before this edge; without a
  // level there is no arc.
  if (line.IsCanonicalTangent()) {
    const double* const level = kind == VyrIsoU ? line.GetCanonicalIsoU(side.face) : line.GetCanonicalIsoV(side.face);
    if (!level) ThrowBadTopology();
    return *level;
  }
  // A healed curve takes precedence over the original one, since it is the one that the neighbour
  // will keep.
  const VyrEdgeCurve* const curve = line.HasResCurve() ? line.GetHealedCurve() : line.GetEdgeCurve();
  const VyrPCurve* const pcurve = curve ? curve->GetPCurve(side.surface) : nullptr;
  // Only a line of constant parameter can bound the arc by a single number.
  if (!pcurve || pcurve->GetIsoParameter() != kind) ThrowBadTopology();
  return GetCoordinate(pcurve->EvalSurParam(pcurve->GetLimits().GetLow()), kind);
}

// Across the face, between the lines of the edges beside this one.
VyrTopHealCanonicalX::Params VyrTopHealCanonicalX::GetArcBetweenLines(const Side& side,
                                                                      const VyrSurParam& level) const {
  // The level supplies the constant V and the neighbours the U. Entry 0 belongs to the edge's
  // start vertex and entry 1 to its end vertex, which TakeArcOfCorner relies on.
  Params arc = {level, level};
  VyrTopOpVertex* const vertices[2] = {edge_->GetStartVertex(), edge_->GetEndVertex()};
  for (int i : {0, 1}) {
    auto* const beside = VyrCastToHealObject(vertices[i]->GetAdjacentEdgeOnFace(edge_, side.face));
    if (!beside) ThrowBadTopology();
    arc[i].SetU(GetLevelOf(*beside, side, VyrIsoU));
  }
  return arc;
}

// Both surfaces are settled: the arc runs between the lines of the edges beside it.
void VyrTopHealCanonicalX::TakeElbowArc(Side& cylinderSide, Side& torusSide, Params onCylinder,
                                        const VyrMathPoint& start) {
  // On the torus U is constant and V runs around the tube, while on the cylinder V is constant and
  // U runs.
  Params onTorus;
  Locate(torusSide, start, onTorus[0]);
  MoveToSideOfFace(torusSide, VyrIsoU, onTorus[0]);
  onTorus[1] = onTorus[0];
  VyrTopOpVertex* const vertices[2] = {edge_->GetStartVertex(), edge_->GetEndVertex()};
  // Each vertex has one neighbour on either face. Filling both arcs by the same index makes them
  // run together, from start vertex to end vertex, hence the sense 1 below.
  for (int i : {0, 1}) {
    auto* const besideCylinder = VyrCastToHealObject(vertices[i]->GetAdjacentEdgeOnFace(edge_, cylinderSide.face));
    auto* const besideTorus = VyrCastToHealObject(vertices[i]->GetAdjacentEdgeOnFace(edge_, torusSide.face));
    if (!besideCylinder || !besideTorus) ThrowBadTopology();
    onCylinder[i].SetU(GetLevelOf(*besideCylinder, cylinderSide, VyrIsoU));
    onTorus[i].SetV(GetLevelOf(*besideTorus, torusSide, VyrIsoV));
  }
  cylinderSide.pcurve = CreatePLine(cylinderSide, onCylinder);
  torusSide.pcurve = CreatePLine(torusSide, onTorus);
  TieCurves(1);
}

// ---- A round end

// A ball of the cylinder's radius on its axis. The ball is turned so that a pole stands on the cylinder's seam and the
// arc is the ball's seam.
void VyrTopHealCanonicalX::RunCylinderSphere(Side& cylinderSide, Side& sphereSide) {
  const VyrCylinder& cylinder = *cylinderSide.face->GetCylinder();
  const VyrSphere& sphere = *sphereSide.face->GetSphere();
  const VyrMathAxis& axis = cylinder.GetAxis();
  // The ball is placed by the cylinder's seam, so that seam has to be final.
  if (cylinderSide.isMobile) ThrowBadTopology();
  // With equal radii and the centre on the axis, the two touch along a great circle at the height
  // of the centre.
  Require(std::abs(cylinder.GetRadius() - sphere.GetRadius()) <= resolution_);
  Require(VyrMathLine(axis.GetOrigin(), axis.GetThirdDirection()).DistanceTo(sphere.GetCentre()) <= resolution_);
  VyrSurParam level;
  cylinder.GetParam(sphere.GetCentre(), level);
  cylinderSide.surface->Rebind(level);

  const bool isPart = !cylinderSide.face->IsNotOfKind1();
  Require(isPart || sphereSide.face->IsOfKind2Or4());
  // An open cylinder face is bounded by the edges beside this one, a closed one by the lines that
  // the manager knows on it.
  const Params arc = isPart ? GetArcBetweenLines(cylinderSide, level) : GetArcOnCylinder(cylinderSide, level);
  const Ends ends = {cylinderSide.surface->EvalPoint(arc[0]), cylinderSide.surface->EvalPoint(arc[1])};
  // Ends in one place would leave no arc, or a full circle that has no ends to bound it.
  if (ends[0].DistanceTo(ends[1]) < resolution_) ThrowBadTopology();
  // Such a ball has a fixed surface and no canonical one of its own, so the arc must do with the
  // seam and poles that are there.
  const bool isSettled = !sphereSide.isMobile && !sphereSide.face->HasCanonicalSurface();
  if (isPart || isSettled) return TakeArcOfCorner(cylinderSide, sphereSide, arc, ends);
  if (sphereSide.isMobile) TurnSphere(cylinderSide, sphereSide, arc);

  cylinderSide.pcurve = CreatePLine(cylinderSide, arc);
  Params onSphere;
  bool isOnSeam = false, isPole[2] = {};
  for (int i : {0, 1}) {
    // Asks the manager and not the surface, because the choice between the two sides of the seam
    // was recorded there.
    manager_->ComputeParamOnRecordedSurface(sphereSide.face, edge_, ends[i], onSphere[i], isOnSeam, isPole[i]);
  }
  // Between two poles neither end has a U that could fix the meridian.
  if (isPole[0] && isPole[1]) ThrowBadTopology();
  if (!isPole[0] && !isPole[1]) return TakeArcBesidePoles(cylinderSide, sphereSide, arc, onSphere);
  const int pole = isPole[0] ? 0 : 1;
  // A pole has no U of its own. Taking that of the other end makes the p-curve a line of constant
  // U, a meridian.
  onSphere[pole].SetU(onSphere[1 - pole].GetU());
  sphereSide.pcurve = CreatePLine(sphereSide, onSphere);
  TieCurves(1);
}

// A ball where rounded edges meet keeps its surface, and the arc its side of the seam.
void VyrTopHealCanonicalX::TakeArcOfCorner(Side& cylinderSide, Side& sphereSide, const Params& arc, const Ends& ends) {
  VyrTopOpVertex* const vertices[2] = {edge_->GetStartVertex(), edge_->GetEndVertex()};
  Params onSphere;
  int found[2];
  for (int i : {0, 1}) {
    // The ends must come in the order of the edge's vertices, because each one is compared with
    // the edge's former parameter at the vertex of the same index.
    found[i] = Locate(sphereSide, ends[i], onSphere[i]);
    VyrSurParam former;
    edge_->GetParamOnFaceAt(vertices[i], sphereSide.face, former);
    // A point on the seam can be found one period away from where the face lies. The turn nearest
    // to the former parameter keeps the arc on its old side: with a period of 6, a place found at
    // 0 goes to 6 if the edge was at 5.9.
    onSphere[i] = VyrGetNearestTurn(*sphereSide.surface, onSphere[i], former);
  }
  // Keeps other edges of the ball from turning it once this arc depends on its surface.
  sphereSide.face->SetSurfaceFixed();
  cylinderSide.pcurve = CreatePLine(cylinderSide, arc);
  if (found[0] != 3 && found[1] != 3) return TakeArcBesidePoles(cylinderSide, sphereSide, arc, onSphere);
  const int pole = found[0] == 3 ? 0 : 1;
  onSphere[pole].SetU(onSphere[1 - pole].GetU());
  sphereSide.pcurve = CreatePLine(sphereSide, onSphere);
  TieCurves(1);
}

// Between the lines that bound the cylinder's face.
VyrTopHealCanonicalX::Params VyrTopHealCanonicalX::GetArcOnCylinder(const Side& side, const VyrSurParam& level) const {
  std::vector<VyrTopHealIsoLine> lines;
  manager_->GetIsoLinesOnFace(this, side.face, lines);
  Params arc = {level, level};
  // Two lines bound the face, and the arc takes them in the order in which the manager lists them.
  if (lines.size() == 2) {
    for (int i : {0, 1}) arc[i].SetU(lines[i].u);
  } else if (lines.empty()) {
    VyrSurParam ends[2];
    edge_->GetParamOnFaceAt(edge_->GetStartVertex(), side.face, ends[0]);
    edge_->GetParamOnFaceAt(edge_->GetEndVertex(), side.face, ends[1]);
    // Without lines the edge's own ends serve, sorted so that U grows along the arc whichever way
    // the edge runs.
    arc[0].SetU(std::min(ends[0].GetU(), ends[1].GetU()));
    arc[1].SetU(std::max(ends[0].GetU(), ends[1].GetU()));
  } else {
    // One line or more than two do not bound an arc clearly.
    ThrowBadTopology();
  }
  return arc;
}

void VyrTopHealCanonicalX::TurnSphere(const Side& cylinderSide, Side& side, const Params& arc) {
  const SurfaceBounds domain(cylinderSide.surface);
  const VyrSphere& former = *side.face->GetSphere();
  // Exactly one end must lie on the cylinder's seam, since that end becomes the pole. With both or
  // neither the choice would be open.
  const bool isLowEnd = std::abs(arc[0].GetU() - domain.lowU) <= resolution_;
  const bool isHighEnd = std::abs(arc[1].GetU() - domain.highU) <= resolution_;
  // The share of the full turn that the arc covers. A meridian reaches from pole to pole, so one
  // half is the most it can hold: a quarter turn passes, three quarters do not. The radius in the
  // test only scales the tolerance to a length.
  const double extent = (arc[1].GetU() - arc[0].GetU()) / (domain.highU - domain.lowU);
  constexpr double kHalf = 0.5;
  if (isLowEnd == isHighEnd || extent * former.GetRadius() > kHalf * former.GetRadius() + resolution_) {
    ThrowBadTopology();
  }
  const VyrSurParam& onSeam = arc[isLowEnd ? 0 : 1];
  const VyrMathVector pole = cylinderSide.surface->EvalPoint(onSeam) - former.GetCentre();
  // Points from the seam into the arc. U grows into it from the low end, but away from it at the
  // high end, where the sign is reversed.
  const VyrMathVector along = EvalDerivative(cylinderSide.surface, onSeam, VyrIsoV) * (isLowEnd ? 1 : -1);
  // The pole direction becomes the third axis and the direction into the arc the first, so the new
  // seam starts at the cylinder's seam and covers the arc.
  VyrSphere* const turned =
      factory_->CreateSphere(VyrMathAxis(former.GetCentre(), along, pole ^ along, pole), former.GetRadius());
  // Away from the poles and seams of both.
  const VyrMathPoint place = cylinderSide.surface->EvalPoint(cylinderSide.surface->GetLimits().GetParam(0.3, 0.5));
  ReplaceSurface(side, turned, place);

  VyrSurParam middle;
  VyrMathPoint at;
  VyrCrvLimits unused;
  edge_->GetMidPoint(at, unused);
  Require(turned->GetParam(at, middle) >= 1);
  side.isOnSeam = true;
  // The arc now lies on the ball's seam, which has a U at either limit. The side of the face is
  // recorded for the parameters that RunCylinderSphere asks for next.
  manager_->RecordSeamSide(turned, 1, IsAtLowSide(side, VyrIsoU, middle, edge_->GetMiddleTangent()));

  VyrTopOpVertex *poleVertex = edge_->GetStartVertex(), *seamVertex = edge_->GetEndVertex();
  // The pole belongs to the vertex where the cylinder's seam line ends. AlignOnSeam records such
  // vertices, so the line's edge has to be computed before this one.
  if (!manager_->IsSeamVertex(poleVertex, cylinderSide.face)) std::swap(poleVertex, seamVertex);
  if (!manager_->IsSeamVertex(poleVertex, cylinderSide.face)) ThrowBadTopology();
  manager_->AddPoleVertex(poleVertex, side.face);
  manager_->AddSeamVertex(seamVertex, side.face);
  // The vertices are given the exact ends of the arc as targets, the pole on the cylinder's seam
  // and the other at the far end.
  VyrCastToHealObject(poleVertex)->SetComputedTargetPoint(cylinderSide.surface->EvalPoint(onSeam));
  VyrCastToHealObject(seamVertex)->SetComputedTargetPoint(cylinderSide.surface->EvalPoint(arc[isLowEnd ? 1 : 0]));
}

// The edge itself cuts the sphere with the plane of the arc.
void VyrTopHealCanonicalX::TakeArcBesidePoles(Side& cylinderSide, Side& sphereSide, const Params& arc,
                                              const Params& onSphere) {
  // A helper plane through the ball's centre, square to the cylinder's axis. It serves the
  // computation only and is removed right after it.
  VyrPlane* const plane = factory_->CreatePlane(
      VyrMathPlane(sphereSide.face->GetSphere()->GetCentre(), GetAxis(cylinderSide.surface).GetThirdDirection()));
  // The last argument tells whether the cylinder is side 0, because the case may have changed the
  // order of the two.
  edge_->ComputeCanonicalCircleCurve(cylinderSide.surface, sphereSide.surface, arc[0], arc[1], onSphere[0], onSphere[1],
                                     plane, cylinderSide.pcurve, &cylinderSide == &sides_[0]);
  factory_->Remove(plane);
  // The results are read back from the edge without TieCurves, so this path sets neither isoU nor
  // isoV.
  resultCurve_ = edge_->GetHealedCurve();
  for (Side& side : sides_) side.pcurve = edge_->GetHealedPCurve(side.face);
  // If one of the three is missing nothing is thrown here; Run then returns 1.
  isComputed_ = resultCurve_ && sides_[0].pcurve && sides_[1].pcurve;
}
