/*
 * Measures how faces meet at an edge, how they curve and how they lie to a direction. Angles come
 * either from the two normals at one place or from an edge curve quality object that looks along
 * the whole edge. Curvatures are measured on one face and compared apart from that, as radii where
 * possible. The question whether a vertex is covered goes through up to three tests, in which the
 * second uses tangents stored by the first. Throughout, a normal or side counts only after the
 * orientations of surface, face and shell are applied.
 */
#include "LocalAngles.h"

#include <memory>

#include "EvalAndDebug.h"
#include "TopoUtilitiesForLight.h"
#include "TopologicalBasic.h"
#include "VyrBody.h"
#include "VyrCrvParam.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeCurveIterator.h"
#include "VyrEdgeCurveQuality.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFilletSurface.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrIsoParameter.h"
#include "VyrKronull.h"
#include "VyrLocalAnalysis2D.h"
#include "VyrLoop.h"
#include "VyrMathConstants.h"
#include "VyrMathDirection.h"
#include "VyrPCurve.h"
#include "VyrPLine.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrShell.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrTopCutting.h"
#include "VyrTopSharpness.h"
#include "VyrTopTools.h"
#include "VyrVertex.h"

namespace {

double SharpnessLimit() {
  return VyrGetDefaultTolerance().GetSharpnessAngle();
}

// Oriented normal of a face at a place of one of its edges.
VyrMathVector EvalNormalAt(const VyrEdge& edge, const VyrFace& face, short side, const VyrCrvParam& at, bool isTurned) {
  short orientation = 1;
  const VyrSurface* surface = face.GetSurface(&orientation);
  // The side selects the curve, since an edge on a seam has two on the same face.
  const VyrPCurve* pcurve = edge.GetPCurve(&face, side);
  if (VyrIsMissing({surface, pcurve})) return VyrMathDirection();
  // The result of EvalNormal is not looked at, so the normal needs a start value.
  VyrMathVector normal(1, 0, 0);
  surface->EvalNormal(pcurve->EvalSurParam(edge.GetCurve()->ConvertParam(at, pcurve)), normal);
  // Two turns cancel: the normal is reversed when the surface is reversed or a turn is asked for,
  // but not when both hold.
  return (orientation == -1) != isTurned ? -normal : normal;
}

// The face of a shell at an edge, the edge's curve on it, and its side in the shell times that on its surface.
struct FaceOfShell {
  VyrFace* face = nullptr;
  VyrCurve* curve = nullptr;
  short side = 1;

  FaceOfShell(VyrSoftwareConfiguration* configuration, VyrEdge* edge, const VyrListPtrVyrFace& faces,
              const VyrShell* shell) {
    for (VyrFace* candidate : faces) {
      if (!candidate) continue;
      const bool isBounding = edge->IsBounding(candidate);
      // An edge that does not bound the face may still cut it or lie on it. The first candidate
      // that passes ends the search, whatever comes of it.
      if (!isBounding && !VyrTopCutting::IsCuttingOrLyingOn(edge, candidate)) continue;
      // The shell must own the face exactly once, otherwise the face stays null and the caller
      // gives up.
      if (shell->Owns(candidate, &side) != 1) return;
      face = candidate;
      short onSurface = 1;
      face->GetSurface(&onSurface);
      // A face reversed in the shell and on its surface ends up with side 1.
      side *= onSurface;
      curve = VyrTopCutting::GetCuttingOrLyingGeometryOn(edge, face);
      if (!curve || !curve->IsATypeOf(VyrPCurve::kTypeId)) {
        short orientation = 1;
        // Anything but a p-curve is looked up again for a bounding edge; for a merely cutting or
        // lying edge the curve becomes null.
        curve = isBounding ? TopologicalBasic::GetGeometryOn(configuration, edge, face, orientation) : nullptr;
      }
      return;
    }
  }
};

double Flattened(double curvature, double tolerance) {
  return std::abs(curvature) <= tolerance ? 0.0 : curvature;
}

// Three looks at the edges that leave a vertex, each finer than the one before.
class CoverTest {
public:
  CoverTest(VyrSoftwareConfiguration* configuration, VyrVertex* vertex, VyrFace* face, const VyrMathVector& direction)
      : configuration_(configuration), vertex_(vertex), face_(face), direction_(direction), limit_(SharpnessLimit()) {
    VyrListPtrVyrEdge edges;
    VyrTopTools::GetBnddEdgesOnFace(vertex, face, edges);
    for (VyrEdge* edge : edges) edges_.push_back({edge, VyrMathVector(), false});
  }

  // The answers are 1 for along the direction, -1 for against it, 2 for undecided, and 0 when an
  // edge lacks a vertex. A -1 is final at every stage. A 2 always goes on to the next test, while
  // a 1 is checked further only at the improved level.
  short Test() {
    short answer = TestTangents();
    if (answer == -1) return answer;
    const bool isImproved = VyrIsAtLevel(configuration_, VyrKroVersionLevel_Rib_Relim_IsCoveredImprovement);
    const auto needsMore = [&] { return answer == 2 || (answer == 1 && isImproved); };
    if (needsMore()) answer = TestInwards(answer);
    if (needsMore()) answer = TestChords(answer);
    return answer;
  }

private:
  // The tangent counts only when hasTangent is set. TestTangents fills both, so it must run before
  // TestInwards.
  struct Branch {
    VyrEdge* edge;
    VyrMathVector tangent;
    bool hasTangent;
  };

  // Values within the limit around zero decide nothing. With a limit of 0.01, 0.3 gives 1, -0.3
  // gives -1 and 0.005 gives 2.
  short Judge(double along) const { return along > limit_ ? 1 : along < -limit_ ? -1 : 2; }
  bool EndsHere(const VyrEdge* edge) const { return edge->GetEndVertex() == vertex_; }

  short TestTangents() {
    short answer = 2;
    for (Branch& branch : edges_) {
      branch.hasTangent =
          EvalOnCell(configuration_, vertex_, branch.edge, branch.edge, kEvalDirection, nullptr, &branch.tangent, 1);
      if (!branch.hasTangent) continue;
      const double along = branch.tangent * direction_;
      // A tangent follows its edge, so for an edge that ends at the vertex it is turned to point
      // away from it.
      const short way = Judge(EndsHere(branch.edge) ? -along : along);
      // One edge against the direction outweighs any number along it.
      if (way == -1) return -1;
      if (way == 1) answer = 1;
    }
    return answer;
  }

  // Where the face lies beside each edge.
  short TestInwards(short answer) const {
    for (std::size_t i = 0; i < edges_.size(); ++i) {
      VyrMathVector normal;
      if (!edges_[i].hasTangent ||
          !EvalOnCell(configuration_, vertex_, face_, face_, kEvalDirection, nullptr, &normal, 1)) {
        continue;
      }
      // Normal cross tangent lies in the face and points to the left of the edge; for side -1 the
      // face is on the right, so the sign is changed.
      const double inwards = (normal ^ edges_[i].tangent) * direction_;
      const short way = Judge(edges_[i].edge->GetSideInFace(face_) == -1 ? -inwards : inwards);
      // The first edge replaces the answer of the tangents, even with 2. If that edge was skipped,
      // the earlier answer is what later edges are combined with.
      if (i == 0) {
        answer = way;
      } else if (way != 2) {
        // An undecided answer takes the new one, agreement keeps it, and contradiction makes it
        // undecided: 1 followed by -1 gives 2.
        answer = answer == 2 || answer == way ? way : short(2);
      }
    }
    return answer;
  }

  short TestChords(short answer) const {
    for (const Branch& branch : edges_) {
      const VyrVertex *start = branch.edge->GetStartVertex(), *end = branch.edge->GetEndVertex();
      if (VyrIsMissing({start, end})) return 0;
      // The straight line between the end vertices stands in for the tangent. An edge that starts
      // and ends at one place has a zero chord and decides nothing.
      const double along = (end->GetMathPoint() - start->GetMathPoint()) * direction_;
      const short way = Judge(EndsHere(branch.edge) ? -along : along);
      if (way == -1) return -1;
      if (way == 1) answer = 1;
    }
    return answer;
  }

  VyrSoftwareConfiguration* configuration_;
  VyrVertex* vertex_;
  VyrFace* face_;
  VyrMathVector direction_;
  double limit_;
  std::vector<Branch> edges_;
};

}  // namespace

void EvalLocalAngle(VyrSoftwareConfiguration*, VyrEdge* edge, VyrCrvParam& parameter, VyrFace* face1, VyrFace* face2,
                    double& angle, double& cosine) {
  angle = cosine = 0.0;
  if (!edge || !face1 || !face2 || !edge->GetCurve()) {
    VyrKronull();
    return;
  }
  // Side 2 means that the face uses the edge in both directions. The two uses are then treated as
  // two faces with sides 1 and -1, each with its own p-curve.
  const bool isSeam = face1 == face2 && edge->GetSideInFace(face1) == 2;
  const short side1 = isSeam ? 1 : edge->GetSideInFace(face1), side2 = isSeam ? -1 : edge->GetSideInFace(face2);
  // Past the seam case each face must have one definite side, since the signs below depend on it.
  if (std::abs(side1) != 1 || std::abs(side2) != 1) throw QuillonInternalError(QuillonFault::NoOrientation);
  const VyrMathVector normal1 = EvalNormalAt(*edge, *face1, side1, parameter, false);
  // Neighbours oriented alike use their common edge in opposite directions. Equal sides mean that
  // they disagree, so the second normal is turned.
  const VyrMathVector normal2 = EvalNormalAt(*edge, *face2, side2, parameter, side1 == side2);
  // Rounding can push the product just past 1, where acos has no value.
  cosine = std::clamp(normal1 * normal2, -1.0, 1.0);

  short orientation = 1;
  const VyrEdgeCurve* curve = edge->GetCurve(&orientation);
  VyrMathVector tangent = curve->EvalFirstDerivative(parameter);
  const VyrTolerance& tolerance = curve->GetTolerance();
  if (tangent.Norm() <= tolerance.GetSmallLength()) {
    angle = std::acos(cosine);  // without a direction the angle has no sign
    return;
  }
  tangent.Normalize();
  if (orientation == -1) tangent = -tangent;
  // The order of the product follows the side of the first face, so exchanging two faces with
  // opposite sides keeps the sign.
  const double sine = (side1 == 1 ? normal1 ^ normal2 : normal2 ^ normal1) * tangent;
  // Near a right angle the cosine is only noise, so the angle is set to a quarter turn and only
  // its sign is read from the sine.
  if (std::abs(cosine) <= tolerance.GetThreshold()) {
    angle = sine > tolerance.GetThreshold() ? VyrPIBY2 : -VyrPIBY2;
  } else {
    // The absolute cosine keeps the angle within a quarter turn. A sine of 0.866 with cosine -0.5
    // gives 60 degrees, not 120; only the returned cosine tells the two apart.
    angle = std::atan2(sine, std::abs(cosine));
  }
  const bool isSharp = std::abs(angle) > tolerance.GetSharpnessAngle() || cosine < 0.0;
  // At a sharp edge the sign is dropped, so -0.5 becomes 0.5. A smooth edge keeps its sign.
  if (isSharp && angle < -tolerance.GetAngularTolerance()) angle = -angle;
}

unsigned char EvalSharpnessAngle(VyrSoftwareConfiguration* configuration, VyrEdge* edge, VyrListPtrVyrFace& faces1,
                                 VyrListPtrVyrFace& faces2, VyrShell* shell1, VyrShell* shell2, VyrBody* body,
                                 short mode, double& angle, short sense, VyrTopSharpness* sharpness) {
  if (VyrIsMissing({body, edge, shell1, shell2})) return 0;
  angle = 0.0;
  if (sharpness) sharpness->sharpness = 1;
  short orientation = 1;
  VyrEdgeCurve* curve = edge->GetCurve(&orientation);
  VyrPointOnEdgeCurve *start = nullptr, *end = nullptr;
  edge->GetEndPoints(start, end);
  const FaceOfShell first(configuration, edge, faces1, shell1), second(configuration, edge, faces2, shell2);
  // Each shell must give a face with a curve, and the edge must have both end points; otherwise
  // the angle stays 0.
  if (!first.face || !second.face || !first.curve || !second.curve || !start || !end) return 0;

  VyrEdgeCurveQuality quality(body->GetFactory(), configuration, curve, start, end, first.curve, second.curve);
  // The sense counts only when a sharpness object is given; without one the sign is always 1.
  const short sign = sharpness && sense * orientation == -1 ? -1 : 1;
  double low = 0.0, high = 0.0;
  // Mode 2 measures against the second face as if it were turned over.
  quality.ComputeOrientedMinMaxAngle(first.side, mode == 2 ? short(-second.side) : second.side, sign, low, high);
  // The larger size wins, without its sign: from -0.3 to 0.1 gives 0.3.
  angle = std::max(std::abs(low), std::abs(high));
  return sharpness ? 0 : 1;
}

// Gives 0 for equal, 1 when the first is greater and 2 when the second is. Curvatures within the
// tolerance count as flat, and two flat ones are equal.
int CompareCurvatures(double c1, double c2, double curvatureTolerance, double radiusTolerance) {
  c1 = Flattened(c1, curvatureTolerance);
  c2 = Flattened(c2, curvatureTolerance);
  if (c1 == 0.0 && c2 == 0.0) return 0;
  const int order = c1 > c2 ? 1 : 2;
  // With one flat side or opposite signs, radii cannot be compared, and a flat one would mean
  // dividing by zero.
  if (c1 * c2 <= 0.0) return order;
  // Curvatures 0.1 and 0.1001 are radii 10 and about 9.99. A radius tolerance of 0.02 makes them
  // equal, while 0.001 gives 2.
  return std::abs(1.0 / c1 - 1.0 / c2) <= radiusTolerance ? 0 : order;
}

int CompareCurvaturesWithDefaultTol(double c1, double c2, VyrGeoFactory* factory) {
  if (VyrIsMissing({factory})) return 0;
  const double resolution = factory->GetResolution();
  // A missing factory gives 0 above, the same answer as equal curvatures.
  return CompareCurvatures(c1, c2, factory->GetTolerance().GetThreshold() / resolution, resolution);
}

double GetCurvatureOfFace(VyrSoftwareConfiguration* configuration, VyrFace* face, VyrCell* cell, VyrVertex* vertex,
                          VyrMathVector& direction, VyrMathVector* reference) {
  if (VyrIsMissing({face})) return 0.0;
  VyrSurface* surface = face->GetSurface();
  VyrSurParam at;
  GetGeometryOn(configuration, face, cell, vertex, at);
  // The lambda reads the place by reference, so the second call measures at the moved place.
  const auto measure = [&] {
    const VyrLocalAnalysis2D shape(surface, at);
    double du = 0.0, dv = 0.0;
    shape.ProjectVector(direction, du, dv);
    double curvature = shape.GetCurvatureAlongDirection(du, dv);
    if (reference) {
      VyrMathVector normal(1, 0, 0);
      surface->EvalNormal(at, normal);
      // The reference gives the curvature its sign: a unit reference opposite to the normal
      // reverses it, and one at a slant also scales it down.
      curvature *= normal * *reference;
    }
    return curvature;
  };
  try {
    return measure();
  } catch (const VyrError&) {
    VyrLocalAnalysis2D(surface, at).MovePoint(at);  // a pole or an apex; beside it there is a curvature
  }
  // This second try is not guarded, so an error here goes to the caller.
  return measure();
}

VyrIsoParameter GetFilletTangencyIsoParam(VyrFace* face) {
  if (VyrIsMissing({face})) return VyrIsoNone;
  const VyrSurface* surface = face->GetSurface();
  if (!surface || !surface->IsATypeOf(VyrFilletSurface::kTypeId)) return VyrIsoNone;
  int count = 0;
  VyrCurve** curves = nullptr;
  static_cast<const VyrFilletSurface*>(surface)->GetDefinitionCurves(count, curves);
  // The pointers are copied and the array freed at once, so none of the returns below has to free
  // it.
  const std::vector<VyrCurve*> definition(curves, curves + count);
  std::free(curves);
  VyrListPtrVyrEdge edges;
  GetPseudoLoop(face, edges, nullptr, nullptr, nullptr);
  for (const VyrEdge* edge : edges) {
    VyrEdgeCurve* curve = edge->GetCurve();
    // A tangency edge is a border edge whose curve contains one of the p-curves that define the
    // fillet.
    const bool isTangency = curve && std::any_of(definition.begin(), definition.end(), [&](const VyrCurve* support) {
                              return support && support->IsATypeOf(VyrPCurve::kTypeId) && curve->IsContaining(support);
                            });
    if (!isTangency) continue;
    // Passing the last p-curve back gives the next one on the same surface, as an edge curve can
    // have several there.
    for (VyrPCurve* own = curve->GetPCurve(surface); own; own = curve->GetPCurve(surface, own)) {
      if (!own->IsATypeOf(VyrPLine::kTypeId)) continue;
      // The edge runs along the contact, so the answer is the other direction.
      if (own->GetIsoParameter() == VyrIsoU) return VyrIsoV;
      if (own->GetIsoParameter() == VyrIsoV) return VyrIsoU;
    }
    // Only the first tangency edge is asked; if it follows neither direction, later ones are not
    // tried.
    return VyrIsoNone;
  }
  return VyrIsoNone;
}

int GetRelativeOrient(VyrFace* face, VyrMathDirection& direction, short sign, VyrShell* shell, VyrBody* body,
                      VyrVertex* vertex, VyrEdge* edge, double tolerance) {
  if (VyrIsMissing({face})) return 0;
  if (VyrTopTools::IsAKroPolyhedralTopology(face)) return 0;
  // Without an edge the first cell of the first domain serves, and without a vertex the start of
  // the edge, so the normal is taken at a border place.
  if (!edge && face->GetNbDomains()) edge = static_cast<VyrEdge*>(face->GetDomain(1)->GetCell(1));
  if (VyrIsMissing({edge})) return 0;
  if (!vertex) vertex = edge->GetStartVertex();
  if (!shell && body) shell = VyrTopTools::GetShell(body, face, nullptr);
  const VyrPCurve* pcurve = edge->GetCurve()->GetPCurve(face->GetSurface());
  const VyrPointOnEdgeCurve* point = vertex ? vertex->GetPointOnEdge(edge) : nullptr;
  VyrCrvParam at;
  VyrMathVector normal;
  if (!pcurve || !point || !point->GetCrvParamOn(pcurve, at) || !face->EvalNormal(pcurve->EvalSurParam(at), normal)) {
    VyrKronull();
    return 0;
  }
  short side = 1;
  // The normal is reversed only if the shell owns the face exactly once with side -1. Without a
  // shell it stays as the face gives it.
  if (shell && shell->Owns(face, &side) == 1 && side == -1) normal = -normal;
  const double along = normal * direction * sign;
  // A product within the tolerance gives 0, the same value as for missing input.
  return along > tolerance ? 1 : along < -tolerance ? -1 : 0;
}

short IsCovered(VyrSoftwareConfiguration* configuration, VyrVertex* vertex, VyrFace* face, VyrMathDirection& direction,
                VyrMathPoint&) {
  return CoverTest(configuration, vertex, face, direction).Test();
}
