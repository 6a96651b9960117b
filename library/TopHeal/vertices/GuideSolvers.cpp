// The point common to the surfaces around a vertex, and other places of the vertex on its faces.
#include <algorithm>
#include <array>
#include <functional>

#include "GuideSolvers.h"
#include "VyrAs.h"
#include "VyrCanonicalSurface.h"
#include "VyrDistanceMinPtSur.h"
#include "VyrEdgeCurve.h"
#include "VyrGeoFactory.h"
#include "VyrHomotopy3Sur.h"
#include "VyrInclusionPtSur.h"
#include "VyrIntersectionCrvSur.h"
#include "VyrIntersectionTriSur.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrMath3x3Matrix.h"
#include "VyrMathConstants.h"
#include "VyrMathLine.h"
#include "VyrMoveToPole.h"
#include "VyrNearestTurn.h"
#include "VyrPlane.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrTopHealCasts.h"
#include "VyrTopHealContext.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealFace.h"
#include "VyrTopOpContainer.h"
#include "VyrTorus.h"

namespace {
// Farthest distance between two of three points.
double GetSpread(const VyrMathPoint (&points)[3]) {
  return std::max({points[0].DistanceTo(points[1]), points[1].DistanceTo(points[2]), points[2].DistanceTo(points[0])});
}

// So far that a curve may run through the place. False for one that reaches there as it is, or cannot grow.
bool GrowBeyond(VyrSurface& surface, const VyrSurParam& place) {
  VyrSurLimits limits = surface.GetLimits();
  // Answers false for canonical surfaces and for a place already inside, so that Meet does not
  // search again without need. Otherwise the surface itself is extended and stays so after the
  // call.
  if (VyrAs<VyrCanonicalSurface>(surface.GetBasicSurface()) || limits.IsContaining(place)) return false;
  double low[2], high[2];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  for (const int k : {0, 1}) {
    const double at = k == 0 ? place.GetU() : place.GetV();
    constexpr double kMargin = 0.5;
    // The limits go half as far again beyond the place as it lies outside. With an upper limit of
    // 10 and a place at 12, the new limit is 12 + 0.5 * 2 = 13, so that a curve can run through
    // and not just end there.
    if (at < low[k]) low[k] = at - kMargin * (low[k] - at);
    if (at > high[k]) high[k] = at + kMargin * (at - high[k]);
  }
  limits.SetExtremities(low[0], low[1], high[0], high[1], &surface);
  return surface.Extend(limits);
}

// The surface of a swept or turned arc ends with its face. Of two places where a neighbour passes its circle, the one
// that the vertex goes to may lie beyond, and the other one would be taken for it. The whole surface, but for a seam.
void GrowRound(VyrSurface& surface) {
  const VyrSurface& basic = *surface.GetBasicSurface();
  const auto* const round = VyrAs<VyrCanonicalSurface>(&basic);
  if (!round) return;
  double low[2], high[2];
  const VyrSurLimits limits = surface.GetLimits();
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  const VyrSurParam middle = limits.GetParam(0.5, 0.5);
  VyrMathVector speeds[2];
  surface.EvalFirstDerivatives(middle, speeds[0], speeds[1]);
  const VyrMathLine axis(round->GetAxis().GetOrigin(), round->GetAxis().GetThirdDirection());
  const auto* const torus = VyrAs<VyrTorus>(&basic);
  // The first parameter turns about the axis, at the distance of the middle point. The second
  // turns only on a torus, with the minor radius; for others the radius 0 makes the room negative,
  // and that direction stays as it is.
  const double radii[] = {axis.DistanceTo(surface.EvalPoint(middle)), torus ? torus->GetMinorRadius() : 0};
  bool isOpen = false;
  for (const int k : {0, 1}) {
    constexpr double kOpen = 0.99;  // of a turn
    // Arc length over speed gives the parameter length of nearly a full turn, and half of what is
    // not yet covered goes to each end. With radius 10, speed 10 and a span of 1.571, that is
    // (6.220 - 1.571) / 2, or 2.325 on each side. The last hundredth stays open so that the ends
    // do not meet.
    const double room = (kOpen * Vyr2PI * radii[k] / speeds[k].Norm() - (high[k] - low[k])) / 2;
    // A periodic direction is closed already. The negated comparison also skips a room that is not
    // a number, as 0 / 0 would give.
    if (surface.GetPeriod(k + 1) > 0 || !(room > surface.GetTolerance().GetResolution())) continue;
    low[k] -= room, high[k] += room;
    isOpen = true;
  }
  if (!isOpen) return;
  VyrSurLimits wanted;
  wanted.SetExtremities(low[0], low[1], high[0], high[1], &surface);
  surface.Extend(wanted);
}

// A search that has passed a pole has left the surface. What it has found lies on the other side of that.
bool FindBehindPole(VyrSurface& surface, const VyrSurParam& found, VyrSurParam& start) {
  if (!VyrAs<VyrCanonicalSurface>(surface.GetBasicSurface()) || surface.GetLimits().IsContaining(found)) return false;
  VyrSurParam behind;
  // The surface is asked for its own parameters of the point found. Only one clear answer can
  // serve as a new start.
  if (surface.GetParam(surface.EvalPoint(found), behind) != 1) return false;
  // An unchanged V means that the search only went round in U, not over a pole. A result at V 1.67
  // whose point the surface gives at V 1.47 has passed one.
  if (std::abs(behind.GetV() - found.GetV()) < surface.GetTolerance().GetParametricTolerance()) return false;
  // The place behind the pole may lie outside the present arc, so the surface grows before the
  // next search starts there.
  GrowRound(surface);
  start = behind;
  return true;
}
}  // namespace

GuideSolvers::GuideSolvers(VyrTopHealVertex& vertex)
    : vertex_(vertex), run_(vertex.run_), given_(vertex.given_), edges_(vertex.edges_), faces_(vertex.faces_) {}

VyrSurParam GuideSolvers::GetParamOn(VyrTopHealEdge* edge, VyrTopOpFace* face) {
  VyrSurParam param;
  edge->GetParamOnFaceAt(&vertex_, face, param);
  return param;
}

// The ratio counts from a towards b. With a period of 360, a at 350 and b at 10, b is first turned
// to 370 and the middle is 360, where plain averaging would give 180 on the opposite side. The
// result may thus lie at or past the end of the period.
VyrSurParam GuideSolvers::GetMiddle(const VyrSurface& surface, const VyrSurParam& a, const VyrSurParam& b,
                                    double ratio) {
  // Two sides of a seam have their middle on the seam, not across the surface.
  const VyrSurParam near(VyrGetNearestTurn(b.GetU(), a.GetU(), surface.GetPeriod(1)),
                         VyrGetNearestTurn(b.GetV(), a.GetV(), surface.GetPeriod(2)), a.GetReference());
  VyrSurParam middle(a);
  middle.SetParam(ratio, ratio, a, near);
  return middle;
}

VyrSurParam GuideSolvers::GetMiddleOn(VyrTopOpFace* face, VyrTopOpEdge* a, VyrTopOpEdge* b) {
  VyrSurParam onA, onB;
  a->GetParamOnFaceAt(&vertex_, face, onA);
  b->GetParamOnFaceAt(&vertex_, face, onB);
  return GetMiddle(*face->GetSurface(), onA, onB);
}

// Finds the two edges by itself for callers that know only the face. A face with another number of
// edges at this vertex has no defined middle.
VyrSurParam GuideSolvers::GetMiddleOn(VyrTopOpFace* face) {
  VyrListPtrVyrTopOpEdge edges;
  vertex_.GetEdgesOfFace(face, edges);
  if (edges.Size() != 2) vertex_.ThrowBadTopology();
  return GetMiddleOn(face, edges[1], edges[2]);
}

// Creates the plane in the factory and keeps the parameters of the given point as origin_, which
// serves as the start on the plane. The object owns the plane.
GuideSolvers::CuttingPlane::CuttingPlane(VyrGeoFactory& factory, const VyrMathPoint& through,
                                         const VyrMathVector& normal)
    : factory_(factory) {
  VyrPlane* const plane = factory.CreatePlane(VyrMathPlane(through, normal));
  plane->GetParam(through, origin_);
  surface_ = plane;
}

// Without this each solved vertex would leave a helper plane in the model. No corner may be used
// any more once its plane is gone.
GuideSolvers::CuttingPlane::~CuttingPlane() {
  factory_.Remove(surface_);
}

// The domain of a face takes precedence over the limits of its surface, so that searches do not
// find places the face is not meant to reach.
VyrSurLimits GuideSolvers::GetDomainOf(VyrTopHealFace* face) {
  return face->GetDomain() ? *face->GetDomain() : face->GetSurface()->GetLimits();
}

// Projects the average point of the vertex onto the domain of the face. This gives a start on a
// flexible face without relying on where the edges end on it.
VyrSurParam GuideSolvers::ProjectMeanOn(VyrTopHealFace* face) {
  VyrMathPoint mean;
  vertex_.GetAveragePoint(mean);
  const std::unique_ptr<VyrDistanceMinPtSur> distance(VyrCreateDistanceMinLim(vertex_.GetContainer()->GetFactory(),
                                                                              vertex_.GetSoftwareConfiguration(), mean,
                                                                              face->GetSurface(), GetDomainOf(face)));
  distance->Run();
  return distance->GetSurParam();
}

// The search has run when it is returned, and the caller owns it. Several places or none are
// normal outcomes here, so each caller has to look at the number of points before it asks for a
// parameter.
std::unique_ptr<VyrInclusionPtSur> GuideSolvers::FindOn(const VyrMathPoint& point, VyrSurface* surface,
                                                        const VyrSurLimits& limits, double tolerance) {
  std::unique_ptr<VyrInclusionPtSur> places(VyrCreateInclusion(
      vertex_.GetContainer()->GetFactory(), vertex_.GetSoftwareConfiguration(), point, surface, tolerance));
  places->SetLimits(limits);
  places->Run();
  return places;
}

// ---- From a start on each of three surfaces

GuideSolvers::Corner GuideSolvers::MakeCorner(const VyrListPtrVyrTopHealFace& faces) {
  Corner corner{};
  for (int i = 0; i < 3; ++i) {
    VyrTopHealFace* const face = faces[i + 1];
    corner.surfaces[i] = face->GetSurface();
    // A flexible face gets the projection of the mean point, the others the middle of their edge
    // ends. One flexible face marks the whole corner as nearest, which keeps Meet from binding the
    // starts. Only the first three faces of the list are used.
    corner.starts[i] = face->IsFlexible() ? ProjectMeanOn(face) : GetMiddleOn(face);
    corner.isNearest |= face->IsFlexible();
  }
  return corner;
}

bool GuideSolvers::StartNearVertex(Corner& corner) {
  const auto isIsoparametric = [](int value) { return value == 1 || value == 2; };
  if (isIsoparametric(run_.isoParametricLevel)) return true;
  const VyrListPtrVyrTopHealFace faces = vertex_.GetHealFaces();
  for (int i = 0; i < 3; ++i) {
    // A corner knows surfaces only, so the face is looked up by its surface, and the first match
    // counts. No match makes the answer false, which the caller takes for a corner that is not
    // met.
    const auto face = std::ranges::find(faces, corner.surfaces[i], &VyrTopHealFace::GetSurface);
    if (face == faces.end()) return VyrKronull(), false;
    if ((*face)->IsFlexible() && !isIsoparametric((*face)->GetIsoParametricLevel())) {
      corner.starts[i] = ProjectMeanOn(*face);
    }
  }
  return true;
}

// The vertex may lie just beside a new surface.
bool GuideSolvers::BindStarts(Corner& corner) {
  // Answers whether any start was really rebound, because Meet then leaves out the comparison with
  // the gap. Surfaces that the context does not know as new are passed over.
  bool isRebound = false;
  for (int i = 0; i < 3; ++i) {
    VyrSurface& surface = *corner.surfaces[i];
    VyrSurParam& start = corner.starts[i];
    if (!vertex_.context_->GetNewSurface(&surface)) continue;
    const VyrSurLimits limits = surface.GetLimits();
    if (!limits.IsContaining(start)) {
      // Only a start that lies outside by no more than the resolution is drawn back to the border.
      // With a limit of 10 and a resolution of 0.001, 10.0005 becomes 10, while 10.1 is invalid
      // input.
      if (!limits.IsContaining(start, run_.resolution)) vertex_.ThrowInvalidInput();
      double lowU, lowV, highU, highV;
      limits.GetExtremities(lowU, lowV, highU, highV);
      start.SetParams(std::clamp(start.GetU(), lowU, highU), std::clamp(start.GetV(), lowV, highV));
    }
    isRebound |= surface.Rebind(start);
  }
  return isRebound;
}

// No search gets away from a pole in the direction that does not count there. The tangent planes tell where to start.
void GuideSolvers::LeavePoles(Corner& corner) const {
  VyrMathVector normals[3];
  double heights[3];
  bool isAtPole[3], isAnyAtPole = false;
  for (int i = 0; i < 3; ++i) {
    const VyrSurface& surface = *corner.surfaces[i];
    // The pole test works on a copy of the parameters, so the start itself stays unchanged unless
    // a better one is found below.
    double at[] = {corner.starts[i].GetU(), corner.starts[i].GetV()};
    isAtPole[i] = VyrMoveToPole(surface, run_.resolution, at) >= 0;
    isAnyAtPole |= isAtPole[i];
    if (!surface.EvalNormal(corner.starts[i], normals[i])) return;
    // Each tangent plane is written as normal * x = height, measured from the origin. Three such
    // equations give the point where the planes cross.
    heights[i] = normals[i] * (surface.EvalPoint(corner.starts[i]) - VyrMathO);
  }
  VyrMathVector place;
  // Nothing is solved unless a start sits at a pole. Normals along x, y and z with heights 1, 2
  // and 3 give the point (1, 2, 3); tangent planes without a single common point give none, and
  // the starts stay.
  if (!isAnyAtPole || VyrMath3x3Matrix(normals[0], normals[1], normals[2])
                              .Transposed()
                              .SolveFor({heights[0], heights[1], heights[2]}, place) != VyrMathSuccess) {
    return;
  }
  for (int i = 0; i < 3; ++i) {
    VyrSurParam start;
    // Only starts at a pole are replaced, and only if the surface has exactly one parameter for
    // the point.
    if (isAtPole[i] && corner.surfaces[i]->GetParam(VyrMathO + place, start) == 1) corner.starts[i] = start;
  }
}

// Searches the common point from the starts, at most twice, and checks it against the gap. Without
// a diagnostic any failed search just returns false. With one, the code is handed out and the
// parameters are stored even then, so a caller may still use them although the answer is false.
bool GuideSolvers::Meet(Corner& corner, int* diagnostic) {
  const auto& surfaces = corner.surfaces;
  if (VyrIsMissing({surfaces[0], surfaces[1], surfaces[2]})) return false;
  // The binding is part of the condition: it happens only in flexible mode, without a given target
  // and for corners not marked as nearest. It has to come before LeavePoles, which evaluates the
  // surfaces at the starts.
  const bool isRebound = run_.flexibleMode && !given_.target && !corner.isNearest && BindStarts(corner);
  LeavePoles(corner);
  std::unique_ptr<VyrHomotopy3Sur> search;
  // Reads the starts anew at each call, so the second run profits from a start that FindBehindPole
  // has changed and from surfaces that have grown.
  const auto run = [&] {
    VyrInitialPoint3Sur initial(corner.starts[0], corner.starts[1], corner.starts[2]);
    search.reset(CreateHomotopy3Sur(vertex_.GetContainer()->GetFactory(), vertex_.GetSoftwareConfiguration(),
                                    surfaces[0], 0, 0, surfaces[1], 0, 0, surfaces[2], 0, 0, initial));
    if (VyrIsMissing({search.get()})) return false;
    search->Run();
    return true;
  };
  if (!run()) return false;
  // A place beyond the border of a surface is sought again once that has grown: its shape is known only then.
  bool hasGrown = false;
  for (int i = 0; i < 3; ++i) {
    const VyrSurParam found = search->GetSurParam(i + 1);
    // All three surfaces are handled before the search is repeated, as |= does not stop at the
    // first true. For one surface only one of the two calls can apply: the first refuses canonical
    // surfaces, the second all others.
    hasGrown |= GrowBeyond(*surfaces[i], found) || FindBehindPole(*surfaces[i], found, corner.starts[i]);
  }
  if (hasGrown && !run()) return false;
  const int found = search->GetDiagnostic();
  if (found != 0) {
    vertex_.GetTrace() << "\nVyrHomotopyDiag = " << found << " pour HVtx = " << vertex_.GetVertex()->GetTag();
    if (!diagnostic) return false;
  }
  if (diagnostic) *diagnostic = found;
  for (int i = 0; i < 3; ++i) corner.found[i] = search->GetSurParam(i + 1);
  // Starts that were rebound are no longer the former ends, so their distance to the solution says
  // nothing about the gap. A found diagnostic ends here as false.
  if (found != 0 || isRebound) return found == 0;
  return IsExplainedByGap(corner);
}

// The solution may lie no farther off than the gap explains.
bool GuideSolvers::IsExplainedByGap(const Corner& corner) {
  VyrKroOutput& out = vertex_.GetTrace();
  VyrMathPoint before[3], after[3];
  for (int i = 0; i < 3; ++i) {
    before[i] = corner.surfaces[i]->EvalPoint(corner.starts[i]);
    after[i] = corner.surfaces[i]->EvalPoint(corner.found[i]);
  }
  // The gap is computed only when first needed. It may still be incomplete afterwards, hence the
  // further questions below.
  if (!vertex_.gaps_.isComplete) vertex_.ComputeGap(true, false);
  const double spread = GetSpread(after);
  // Stays -1 if no point has moved farther than resolution and gap allow, or if the gap is not
  // known. The later comparisons with move then all pass.
  double move = -1;
  for (int i = 0; i < 3 && vertex_.gaps_.isComplete; ++i) {
    const double distance = before[i].DistanceTo(after[i]);
    if (distance <= run_.resolution + vertex_.gaps_.present) continue;
    out << "\nVyrTopHealVertex::RunHomotopy zarbi : dist MPi" << i + 1 << "/MPo" << i + 1 << " = " << distance;
    move = std::max(move, distance);
  }
  const double margin = (vertex_.answers_.nbButtonholes > 0 ? 100 : 50) * run_.resolution;
  if (!run_.flexibleMode && move > margin + vertex_.gaps_.present) {
    // A large move is forgiven only if the gap is large itself. With a resolution of 0.001, a gap
    // of 0.02 and no buttonholes, the margin is 0.05. At the newer level a move of 0.08 stays
    // below five gaps and passes, 0.15 passes only if the three points agree within the
    // resolution, and 0.5 exceeds twenty gaps and is refused.
    const bool isTooFar =
        vertex_.gaps_.present < 10 * run_.resolution ||
        (move > 5 * vertex_.gaps_.present && (spread >= run_.resolution || move > 20 * vertex_.gaps_.present)) ||
        !vertex_.IsAtLevel(VyrKroVersionLevel_TopHeal_R21SP1);
    if (isTooFar) {
      out << "\nVyrTopHealVertex::RunHomotopy - invalidation car maxdist = " << move
          << " >> _Gap = " << vertex_.gaps_.present;
      return false;
    }
  }
  // The three results should be one point in space. Spread wider than gap and resolution, they are
  // no common corner, and this holds in flexible mode, too.
  if (vertex_.gaps_.isComplete && spread > run_.resolution + vertex_.gaps_.present) {
    out << "\nVyrTopHealVertex::RunHomotopy - invalidation car maxd = " << spread
        << " > _Gap = " << vertex_.gaps_.present;
    return false;
  }
  if (run_.flexibleMode || move <= vertex_.gaps_.present) return true;
  for (VyrTopOpEdge* const edge : edges_) {
    // An edge shorter than the move would be swallowed by it, so a single such edge refuses the
    // solution.
    if (edge->GetVertexDistance() >= move) continue;
    out << "\nVyrTopHealVertex::RunHomotopy - invalidation car length = " << edge->GetVertexDistance()
        << " < maxdist = " << move << " pour l'edge : " << edge->GetEdge()->GetTag();
    return false;
  }
  return true;
}

// Used when the intersection shows no usable point. It gives the guides itself and either returns
// true or throws, so there is no false to handle.
bool GuideSolvers::RunHomotopyForThreeFaces() {
  if (!vertex_.TouchesGivenGeometry() || faces_.Size() != 3) vertex_.ThrowBadTopology();
  const VyrListPtrVyrTopHealFace faces = vertex_.GetHealFaces();
  Corner corner = MakeCorner(faces);
  for (int i = 0; i < 3 && vertex_.IsAtLevel(VyrKroVersionLevel_Flexible_R32SP1_DistMin); ++i) {
    // MakeCorner has marked the corner as nearest if a face is flexible, so Meet will not bind
    // these starts. At this level it is done here, before the search.
    if (faces[i + 1]->IsFlexible()) corner.surfaces[i]->Rebind(corner.starts[i]);
  }
  if (!Meet(corner)) vertex_.ThrowBadTopology();
  GiveGuidesInOrder({corner.found[0], corner.found[1], corner.found[2]});
  return true;
}

// The edge of two faces that stay goes on as a curve. Beyond the border of a spline surface that may lead past the
// vertex.
void GuideSolvers::RedrawEdgesThatStray() {
  for (VyrTopHealEdge* const edge : vertex_.GetHealEdges()) {
    VyrMathPoint guide, nearest;
    // Needs guides already given, as it compares each extended edge with its guide point. Edges
    // with a special face or an outside curve, smooth ones and those between two canonical faces
    // are left alone.
    if (edge->HasSpecialFace() || edge->HasExternalCurveSpec() || edge->IsSmooth()) continue;
    if (edge->GetFace1()->IsCanonical() && edge->GetFace2()->IsCanonical()) continue;
    if (!vertex_.GetGuidePoint(edge, guide)) continue;
    // The curve has to be extended first, or the nearest point would just be its present end. If
    // it then passes the guide by more than a tenth of the resolution, it is marked to be drawn
    // anew.
    edge->Extrapolate(&vertex_, 2);
    edge->ComputeDistanceAtEnd(guide, nearest);
    if (nearest.DistanceTo(guide) > run_.resolution / 10) edge->SetRedrawn();
  }
}

// Expects one parameter per face in the order of faces_, and at least as many as there are faces.
// An unordered vertex would pair edges with the wrong faces without any further sign, so it is
// refused first.
void GuideSolvers::GiveGuidesInOrder(const std::vector<VyrSurParam>& onFaces) {
  if (!vertex_.IsOrdered() || edges_.Size() != faces_.Size()) vertex_.ThrowBadTopology();
  // Of faces that merge one stands for all here; each edge has its own part.
  const auto getPart = [](VyrTopHealEdge* edge, VyrTopOpFace* face) {
    // An edge that does not have the given face takes its own face on the same surface. The second
    // one is taken if the first does not match.
    if (edge->IsFaceOf(face)) return face;
    return edge->GetFace(edge->GetFace1()->GetSurface() == face->GetSurface() ? 1 : 2);
  };
  const VyrListPtrVyrTopHealEdge edges = vertex_.GetHealEdges();
  // Edge i lies between the face before it and face i, and before starts at the last one. With
  // three faces the pairs are 3 and 1, 1 and 2, 2 and 3.
  for (int i = 1, before = faces_.Size(); i <= faces_.Size(); before = i++) {
    vertex_.GiveGuide(edges[i], getPart(edges[i], faces_[before]), onFaces[before - 1], getPart(edges[i], faces_[i]),
                      onFaces[i - 1]);
  }
}

// ---- All points common to three surfaces

std::unique_ptr<VyrIntersectionTriSur> GuideSolvers::IntersectFaces(const VyrListPtrVyrTopHealFace& faces) {
  std::unique_ptr<VyrIntersectionTriSur> meeting(
      VyrCreateIntersectionTriSur(vertex_.GetContainer()->GetFactory(), vertex_.GetSoftwareConfiguration(),
                                  faces[1]->GetSurface(), faces[2]->GetSurface(), faces[3]->GetSurface()));
  // Faces without a domain are searched only within nine model sizes, so that points far out on
  // unbounded surfaces do not count.
  const double most = 9 * vertex_.GetContainer()->GetFactory()->GetModelSize();
  for (int i = 1; i <= 3; ++i) {
    // Growing comes before the limits are read, since a face without a domain takes them from the
    // surface itself. The surfaces stay grown after the search.
    GrowRound(*faces[i]->GetSurface());
    VyrSurLimits limits = GetDomainOf(faces[i]);
    // The domain of a round face still ends where the face did. Without the grown limits added,
    // the places that GrowRound has opened would stay hidden.
    if (faces[i]->IsCanonical() && !faces[i]->IsPlane()) limits.AddInside(faces[i]->GetSurface()->GetLimits());
    if (!faces[i]->GetDomain()) limits.SetToIntersection({{-most, -most}, {most, most}});
    meeting->SetLimits(limits, i);
  }
  meeting->Run();
  return meeting;
}

namespace {
std::vector<VyrSurParam> GetParams(VyrIntersectionTriSur& operation) {
  return {operation.GetSurParam(1), operation.GetSurParam(2), operation.GetSurParam(3)};
}

// The common point nearest to the place.
std::vector<VyrSurParam> GetNearest(VyrIntersectionTriSur& operation, const VyrMathPoint& place) {
  // Empty only if the operation has no points, so callers that take an element must know the
  // count. Of equally near points the first one stays. The iteration restarts by itself, so the
  // operation can be walked again later.
  std::vector<VyrSurParam> nearest;
  double least = VyrMathInfinite;
  operation.BeginningPoint();
  while (operation.NextPoint()) {
    const double distance = operation.GetMathPoint(1).SquareDistanceTo(place);
    if (!nearest.empty() && distance >= least) continue;
    least = distance;
    nearest = GetParams(operation);
  }
  return nearest;
}

// A flexible face without an orientation has no known outer side. Normals cannot be compared then,
// and the callers fall back on distance.
bool KnowsSides(const VyrListPtrVyrTopHealFace& faces) {
  return std::none_of(faces.begin(), faces.end(),
                      [](VyrTopHealFace* face) { return face->IsFlexible() && !face->HasUnitSurfaceOrientation(); });
}
}  // namespace

// Intersects the three surfaces, lets the search from starts take over if no usable point appears,
// and otherwise chooses one point and gives it to all edges. False comes only from a choice by
// normals that ends without a place.
bool GuideSolvers::RunXTriSur() {
  if (!vertex_.TouchesGivenGeometry() || faces_.Size() != 3) vertex_.ThrowBadTopology();
  const VyrListPtrVyrTopHealFace faces = vertex_.GetHealFaces();
  const auto meeting = IntersectFaces(faces);
  const int count = meeting->GetNumberOfPoints();
  VyrMathPoint former;
  vertex_.GetAveragePoint(former);
  // A surface that cannot grow over its pole shows only a place much farther off than the faces have gone.
  constexpr double kFlattest = 10;
  // A point may lie off by 100 resolutions plus ten times the way each flexible face has gone.
  // With a resolution of 0.001 and one face moved by 2, the reach is 0.1 + 20 = 20.1.
  double reach = 100 * run_.resolution;
  for (VyrTopHealFace* const face : faces) {
    if (!face->IsFlexible()) continue;
    reach += kFlattest * face->GetSurface()->EvalPoint(ProjectMeanOn(face)).DistanceTo(former);
  }
  const auto isNear = [&] {
    return faces[1]->GetSurface()->EvalPoint(GetNearest(*meeting, former)[0]).DistanceTo(former) < reach;
  };
  // The distance is asked only for a single point, so the nearest list is not empty there. Several
  // points are left to the choice below.
  if (count == 0 || (count == 1 && !isNear())) {
    const bool isFound = RunHomotopyForThreeFaces();
    RedrawEdgesThatStray();
    return isFound;
  }

  const auto nbSpecial =
      std::count_if(faces.begin(), faces.end(), [](VyrTopHealFace* face) { return face->IsSpecialSurfaceType(); });
  std::vector<VyrSurParam> chosen;
  // Normals decide among two to six points, if the sides of all faces are known and not just one
  // face has the special surface type. In other cases the point nearest to the former corner is
  // taken.
  if (count > 1 && count < 7 && nbSpecial != 1 && KnowsSides(faces)) {
    if (!ChooseByNormals(*meeting, chosen)) return false;
  } else {
    chosen = GetNearest(*meeting, former);
  }
  GiveGuidesInOrder(chosen);
  RedrawEdgesThatStray();
  return true;
}

// One candidate point: its parameter on each face, the normals there on the sides of the faces,
// and its distance. The order of the members counts, because candidates are built from a list and
// taken apart by position.
struct GuideSolvers::CommonPlace {
  std::vector<VyrSurParam> params;
  std::array<VyrMathVector, 3> normals;
  double way;  // from the former corner
};

// Round walls pass a neighbour twice, in one place with the opposite turn from face to face. As long as they meet, a
// move leads to the place that has the turn of the former corner.
void GuideSolvers::KeepTurn(const std::array<VyrMathVector, 3>& former, std::vector<CommonPlace>& places) {
  constexpr double kLeastTurn = 1e-3;  // smooth corners have none
  const auto getTurn = [](const std::array<VyrMathVector, 3>& normals) {
    // Positive for normals along x, y and z, and negative once one of them is reversed. The sign
    // tells two mirrored passages apart even where their distances are alike.
    return normals[0] * (normals[1] ^ normals[2]);
  };
  const double turn = getTurn(former);
  const auto isSame = [&](const CommonPlace& place) { return turn * getTurn(place.normals) > 0; };
  // If the former corner is nearly flat or no candidate has its sign, all candidates stay. The
  // list is therefore never emptied here, which the choice of the nearest one relies on.
  if (std::abs(turn) < kLeastTurn || std::ranges::none_of(places, isSame)) return;
  std::erase_if(places, std::not_fn(isSame));
}

std::vector<GuideSolvers::CommonPlace> GuideSolvers::FindPlaces(VyrIntersectionTriSur& operation,
                                                                std::array<VyrMathVector, 3>& references) {
  const VyrListPtrVyrTopHealFace faces = vertex_.GetHealFaces();
  const auto getNormal = [](const VyrSurface* surface, const VyrSurParam& at, short orientation) {
    VyrMathVector normal;
    surface->EvalNormal(at, normal);
    return orientation == -1 ? -normal : normal;
  };
  std::array<short, 3> sides;
  for (int i = 0; i < 3; ++i) {
    VyrTopHealFace* const face = faces[i + 1];
    VyrListPtrVyrTopOpEdge edges;
    vertex_.GetEdgesOfFace(face, edges);
    if (edges.Size() != 2) vertex_.ThrowBadTopology();
    const VyrSurParam at = GetParamOn(VyrCastToHealObject(edges[1]), face);
    short orientation = 1;
    // The reference describes the corner before the change, so a flexible face is evaluated on its
    // initial surface. Other faces use their own surface; both calls report the orientation that
    // turns the normal to the side of the face.
    const VyrSurface* const surface =
        face->IsFlexible() ? face->GetInitialSurface(&orientation) : face->GetFace()->GetSurface(&orientation);
    references[i] = getNormal(surface, at, orientation);
    // The candidates lie on the present surface, whose side may differ from that of the initial
    // one. A flexible face therefore has an orientation of its own here.
    sides[i] = face->IsFlexible() ? face->GetSurfaceOrientation() : orientation;
  }
  VyrMathPoint former;
  vertex_.GetAveragePoint(former);
  std::vector<CommonPlace> places;
  operation.BeginningPoint();
  while (operation.NextPoint()) {
    CommonPlace place{GetParams(operation), {}, operation.GetMathPoint(1).DistanceTo(former)};
    for (int i = 0; i < 3; ++i) {
      place.normals[i] = getNormal(faces[i + 1]->GetSurface(), place.params[i], sides[i]);
    }
    places.push_back(place);
  }
  KeepTurn(references, places);
  return places;
}

// Takes the candidate whose three normals deviate least in sum from the former ones. Equal scores
// are settled at a seam, if a face has one there; a tie left open at the last candidate is bad
// topology.
bool GuideSolvers::ChooseByNormals(VyrIntersectionTriSur& operation, std::vector<VyrSurParam>& chosen) {
  const VyrListPtrVyrTopHealFace faces = vertex_.GetHealFaces();
  // At the seam of a closed surface one place is found twice: the edges tell from which side they come. Answers 1 for
  // the candidate, -1 for the present choice, 0 when the face does not tell.
  const auto compareAtSeam = [&](int i, const VyrSurParam& candidate) {
    VyrTopHealFace* const face = faces[i + 1];
    if (!face->IsOfKind2Or4()) return 0;
    const VyrSurface* const surface = face->GetSurface();
    double lowU, lowV, highU, highV;
    surface->GetLimits().GetExtremities(lowU, lowV, highU, highV);
    const double u = candidate.GetU(), present = chosen[i].GetU();
    const auto isAt = [&](double value, double end) { return std::abs(value - end) < run_.resolution; };
    // The face can tell only if the two parameters lie at opposite ends in U. The present choice
    // must exist by then: the first candidate always sets it, as its score is far from the initial
    // best.
    const bool isLow = isAt(u, lowU) && isAt(present, highU);
    if (!isLow && !(isAt(u, highU) && isAt(present, lowU))) return 0;
    VyrListPtrVyrTopOpEdge edges;
    vertex_.GetEdgesOfFace(face, edges);
    const VyrSurParam ends[2] = {GetParamOn(VyrCastToHealObject(edges[1]), face),
                                 GetParamOn(VyrCastToHealObject(edges[2]), face)};
    if (!isAt(ends[0].GetU(), ends[1].GetU())) vertex_.ThrowBadTopology();
    VyrMathVector alongU, alongV;
    surface->EvalFirstDerivatives({(ends[0].GetU() + ends[1].GetU()) / 2, ends[0].GetV(), surface}, alongU, alongV);
    const VyrMathVector first = edges[1]->GetTangentAtVertex(&vertex_), second = edges[2]->GetTangentAtVertex(&vertex_);
    // The edge that crosses the seam more directly tells more, as one that runs along it has no
    // part in U.
    const VyrMathVector& tangent = std::abs(first * alongU) >= std::abs(second * alongU) ? first : second;
    surface->EvalFirstDerivatives(candidate, alongU, alongV);
    const double along = alongU * tangent;
    if (std::abs(along) < run_.resolution) return 0;
    // At the low end the candidate wins if the tangent points to falling U, at the high end if it
    // does not. In the other cases the present choice is better.
    return (along < 0) == isLow ? 1 : -1;
  };

  std::array<VyrMathVector, 3> references;
  std::vector<CommonPlace> places = FindPlaces(operation, references);
  // Places on the other side of an axis are none.
  constexpr double kFarther = 4;
  // With the nearest candidate 2 away and a resolution of 0.001, the limit is 4 * 2 + 0.1 = 8.1,
  // so one at 9 is dropped. The nearest one always remains.
  const double farthest =
      kFarther * std::ranges::min_element(places, {}, &CommonPlace::way)->way + 100 * run_.resolution;
  std::erase_if(places, [&](const CommonPlace& place) { return place.way > farthest; });

  // Three angles add up to less than 10, so this start value is above each possible score.
  double best = 999;
  bool isUndecided = false, hadTie = false;
  for (const auto& [params, normals, way] : places) {
    double score = 0;
    for (int i = 0; i < 3; ++i) score += references[i].GetAngleTo(normals[i]);
    isUndecided = false;
    if (std::abs(score - best) >= run_.resolution) {
      // At this level, once a tie has occurred, a better score no longer replaces the choice; only
      // an answer from the seam does.
      const bool isKept = hadTie && vertex_.IsAtLevel(VyrKroVersionLevel_FlexPlus_R29SP3_TolForClosure);
      if (score < best && !isKept) best = score, chosen = params;
      continue;
    }
    hadTie = true;
    int answer = 0;
    // The first face that gives an answer decides, the others are not asked.
    for (int i = 0; i < 3 && answer == 0; ++i) answer = compareAtSeam(i, params[i]);
    isUndecided = answer == 0;
    const bool isSmaller = score < best && !vertex_.IsAtLevel(VyrKroVersionLevel_FlexPlus_R29SP3_TolForClosure);
    if (answer == 1 || (isUndecided && isSmaller)) best = score, chosen = params;
  }
  if (isUndecided) vertex_.ThrowBadTopology();
  return !chosen.empty();
}

// Chooses the point by the place of another vertex instead of the own former corner. More than two
// points, or none, are refused, because nearness alone would then be a guess.
bool GuideSolvers::RunXTriSurNearVertex(VyrTopOpVertex* other) {
  if (!vertex_.TouchesGivenGeometry() || faces_.Size() != 3) vertex_.ThrowBadTopology();
  if (VyrIsMissing({other})) return false;
  const auto meeting = IntersectFaces(vertex_.GetHealFaces());
  const int count = meeting->GetNumberOfPoints();
  if (count < 1 || count > 2) vertex_.ThrowBadTopology();
  VyrMathPoint mean;
  other->GetAveragePoint(mean);
  std::vector<VyrSurParam> chosen = GetNearest(*meeting, mean);
  // What is nearly smooth has a turn, too. Over a gap the faces only touch, and look past each other by chance.
  const bool isClosed = vertex_.ComputeGapOfEdges(vertex_.GetHealEdges()) < run_.lengthTolerance;
  // With two points the turn may overrule nearness, but only if exactly one candidate remains. If
  // both survive, the one nearest to the other vertex stays chosen.
  if (count == 2 && isClosed && KnowsSides(vertex_.GetHealFaces())) {
    std::array<VyrMathVector, 3> references;
    const std::vector<CommonPlace> places = FindPlaces(*meeting, references);
    if (places.size() == 1) chosen = places[0].params;
  }
  GiveGuidesInOrder(chosen);
  return true;
}

// ---- A given point on faces, and a given curve

bool GuideSolvers::RunInclusionOnFace(const VyrMathPoint& point, VyrTopHealFace* face, VyrSurParam& param) {
  if (!vertex_.IsFaceOf(face)) vertex_.ThrowInvalidInput();
  // The crt setting reverses what is allowed: with it the face must be flexible, without it
  // certain kinds of faces are refused.
  const bool isCrt = run_.crt != 0;
  if (!isCrt && face->IsNotOfKind1()) vertex_.ThrowBadTopology();
  if (isCrt && !face->IsFlexible()) vertex_.ThrowInvalidInput();
  VyrSurface* const surface = face->GetSurface();
  const auto places =
      FindOn(point, surface, surface->GetLimits(), std::max(run_.resolution, run_.gapCreationTolerance));
  // None or several places leave param untouched and answer false, so the caller must not read it
  // then.
  if (places->GetNumberOfPoints() != 1) return false;
  param = places->GetSurParam();
  return true;
}

bool GuideSolvers::RunInclusionsFromMeanPoint(VyrTopHealEdge* laydown, VyrTopHealEdge* edge2, VyrTopHealEdge* edge3,
                                              VyrTopHealFace* face1, VyrTopHealFace* face2, VyrTopHealFace* face3) {
  if (VyrIsMissing({laydown, edge2, edge3, face1, face2, face3})) return false;
  if (!laydown->HasLaydownCurve() || face1->IsFlexible()) vertex_.ThrowInvalidInput();
  VyrMathPoint point;
  vertex_.GetAveragePoint(point);
  VyrTopHealFace* const faces[3] = {face1, face2, face3};
  VyrSurParam params[3];
  for (int i = 0; i < 3; ++i) {
    VyrSurface* const surface = faces[i]->GetSurface();
    const auto places =
        FindOn(point, surface, surface->GetLimits(), std::max(10 * run_.resolution, run_.gapCreationTolerance));
    if (places->GetNumberOfPoints() != 1) return false;
    params[i] = places->GetSurParam();
    // The first face is the fixed one, so its place replaces the mean point, and the other two
    // faces are searched from there. The guides then meet on that face.
    if (i == 0) point = surface->EvalPoint(params[0]);
  }
  bool accepted = true;
  vertex_.GiveGuide(edge2, face1, params[0], face2, params[1], &accepted);
  // The second guide is tried only if the first was accepted, and the answer is true only if both
  // were. The laydown edge gets no guide here.
  if (accepted) vertex_.GiveGuide(edge3, face1, params[0], face3, params[2], &accepted);
  return accepted;
}

bool GuideSolvers::RunXCrvSurCanonicalTangent(VyrTopHealEdge* edge, VyrTopHealFace* face, VyrSurParam& first,
                                              VyrSurParam& second, int& count) {
  // Set first, so that an early return leaves no old count behind. first counts only from 1 on,
  // second only with 2.
  count = 0;
  if (VyrIsMissing({edge, face})) return false;
  if (edge->IsNonManifold() || !edge->IsCanonicalTangent()) vertex_.ThrowInvalidInput();
  VyrEdgeCurve* const curve = edge->GetHealedCurve();
  if (VyrIsMissing({curve})) return false;
  const std::unique_ptr<VyrIntersectionCrvSur> crossing(VyrCreateIntersection(
      vertex_.GetContainer()->GetFactory(), vertex_.GetSoftwareConfiguration(), curve, face->GetSurface()));
  // Curve and surface each get their own limits before the run, so crossings beyond the curve or
  // outside the domain of the face do not count.
  crossing->SetLimits(curve->GetLimits());
  crossing->SetLimits(GetDomainOf(face));
  crossing->Run();
  const int found = crossing->GetNumberOfPoints();
  if (found < 1 || found > 2) vertex_.ThrowBadTopology();
  // The first crossing goes to first, the next to second. The check above allows no third, which
  // would overwrite second.
  crossing->BeginningPoint();
  while (crossing->NextPoint()) (++count == 1 ? first : second) = crossing->GetSurParam();
  return true;
}
