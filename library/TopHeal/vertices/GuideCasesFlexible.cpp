// Guide points where faces have new geometry.
#include <algorithm>

#include "GuideCases.h"
#include "HealReasons.h"
#include "MovedParameters.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrInclusionPtSur.h"
#include "VyrIntersectionTriSur.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrMathConstants.h"
#include "VyrMathVector2D.h"
#include "VyrNearestTurn.h"
#include "VyrPCurve.h"
#include "VyrSurface.h"
#include "VyrTopHealCasts.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealUtilities.h"
#include "VyrTopOpContainer.h"

namespace {
// Reason given when ComputeGuidesForFreeLinkedFlexCase meets an edge that has a curve
// specification but no result curve.
constexpr const char* kFreeRim =
    "a free border of a new surface needs given curves, for itself and for the edges that end there";

// Between lines, whichever way they run.
double GetLineAngle(const VyrMathVector& a, const VyrMathVector& b) {
  const double angle = a.GetAngleTo(b);
  return std::min(angle, VyrPI - angle);
}

// Two borders and an edge between them that is not smooth.
struct OpenCorner {
  VyrTopHealEdge* plain = nullptr;
  VyrListPtrVyrTopHealEdge borders;

  // A free border goes to the borders even when it is smooth, because that test comes first.
  // Smooth inner edges and a second sharp one are dropped here without notice; IsWhole finds them
  // out by the count.
  explicit OpenCorner(const VyrListPtrVyrTopHealEdge& edges) {
    for (VyrTopHealEdge* const edge : edges) {
      if (edge->IsFreeBorder()) {
        borders.Append(edge);
      } else if (!edge->IsSmooth() && !plain) {
        plain = edge;
      }
    }
  }
  // With three edges in all, two borders and one plain edge leave none over, so nothing the
  // constructor dropped can slip through. Callers must ask this before they read borders[1] and
  // borders[2], as the list counts from 1.
  bool IsWhole(int nbEdges) const { return nbEdges == 3 && plain && borders.Size() == 2; }
};
}  // namespace

// ---- On a free border

void GuideCases::ComputeGuidesForFreeLinkedFlexCase() {
  if (!vertex_.TouchesGivenGeometry() || !vertex_.IsFreeLinked() || vertex_.IsNonManifold())
    vertex_.ThrowInvalidInput();
  // Where each edge already has its input point there is nothing left to guide, so this comes
  // before the checks on the edges, which could throw.
  if (vertex_.AllEdgesHaveInputPoec()) return;
  int nbPlain = 0, nbBorders = 0;
  for (VyrTopHealEdge* const edge : vertex_.GetHealEdges()) {
    if (edge->HasExternalCurveSpec() && !edge->HasResCurve()) vertex_.ThrowBadTopology(kFreeRim);
    // An edge is plain if it has neither a result curve nor a smooth joint, and a plain free
    // border is not counted among the borders. A sharp edge between two borders with result curves
    // gives nbPlain = 1 and nbBorders = 2, the counts asked for further down.
    const bool isPlain = !edge->HasResCurve() && !edge->IsSmooth();
    nbPlain += isPlain;
    nbBorders += !isPlain && edge->IsFreeBorder();
  }
  if (nbBorders == 0) vertex_.ThrowBadTopology();
  const auto trace = [this](const char* name) { vertex_.GetTrace() << "\nHVtx::ComputeGuides - Cas " << name; };
  // The given points are tried in a fixed order: moved, border, target. The first one present
  // decides alone, and the shape of the vertex is looked at only when there is none of them.
  if (given_.moved) {
    trace("_TransfoPtGiven");
    return ComputeGuidesForTransfoPoint();
  }
  if (given_.border) {
    trace("_BorderPtGiven");
    return ComputeGuidesForBorderPoint();
  }
  if (given_.target) {
    trace("_InputTPGiven");
    return vertex_.ComputeGuidesForInputTargetPoint();
  }
  const int nbFlexible =
      std::count_if(faces_.begin(), faces_.end(), [](VyrTopOpFace* face) { return face->IsFlexible(); });
  // One face is new and the other stays, with a single edge between them. Any other shape needs a
  // curve specification to go by, or it is refused.
  if (faces_.Size() == 2 && nbFlexible == 1 && edges_.Size() == 3 && nbPlain == 1 && nbBorders == 2) {
    return ComputeGuidesForFreeLinkedPlainEdge();
  }
  if (!vertex_.HasEdgeWithExternalSpec()) vertex_.ThrowBadTopology();
  ComputeGuidesForExternalCurves();
}

void GuideCases::ComputeGuidesForFreeLinkedPlainEdge() {
  if (vertex_.IsNonManifold()) vertex_.ThrowInvalidInput();
  const OpenCorner corner(vertex_.GetHealEdges());
  if (!corner.IsWhole(edges_.Size())) return VyrKronull();
  VyrTopHealEdge *special = corner.borders[1], *other = corner.borders[2];
  // The plain edge must touch a special face, and at most one of the borders may, since the two
  // borders get different parts below.
  if (!corner.plain->HasSpecialFace() || (special->HasSpecialFace() && other->HasSpecialFace()))
    vertex_.ThrowInvalidInput();
  // From here on, special is the border with the special face, if either has one. If neither has,
  // the order of the list stands.
  if (other->HasSpecialFace()) std::swap(special, other);

  VyrTopHealVertex* const far = VyrCastToHealObject(special->GetOtherVertex(&vertex_));
  if (VyrIsMissing({far})) return;
  // A fixed compute mode or a border point at the far end makes the look at the far vertex
  // needless.
  if (!special->IsComputeModeFixed() && !far->HasBorderPoint()) {
    // The border may go where its curve leads only if its far end is held by a given one.
    VyrListPtrVyrTopHealEdge edges;
    far->GetEdges(edges);
    int nbPlain = 0, nbGiven = 0, nbSmooth = 0;
    for (VyrTopHealEdge* const edge : edges) {
      // The tally accepts just one shape of three edges: a free border with a result curve, a
      // sharp edge without a specification and a smooth free border. An edge with a result curve
      // that is no border raises no count, so the test below then fails.
      if (edge->HasResCurve()) {
        nbGiven += edge->IsFreeBorder();
      } else if (!edge->HasExternalCurveSpec()) {
        if (!edge->IsSmooth()) ++nbPlain;
        if (edge->IsSmooth() && edge->IsFreeBorder()) ++nbSmooth;
      }
    }
    if (edges.Size() != 3 || nbPlain != 1 || nbGiven != 1 || nbSmooth != 1) vertex_.ThrowBadTopology();
  }
  if (!RunXCrvSurSharp(other, corner.plain, special->GetFaceAt(1), other->GetFaceAt(1), special))
    vertex_.ThrowBadTopology();
  // Comes after the intersection, so that the end is not marked as forced when that fails and
  // throws.
  special->SetEndForced(&vertex_);
}

// ---- One smooth and two sharp edges

void GuideCases::ComputeGuidesForFlexSharpCase() {
  if (vertex_.HasEdgeWithFlexData()) VyrKronull();
  VyrTopHealEdge* smooth = nullptr;
  VyrListPtrVyrTopHealEdge sharps;
  for (VyrTopHealEdge* const edge : vertex_.GetHealEdges()) {
    if (edge->IsVanished()) continue;
    if (edge->IsUnsolved()) vertex_.ThrowBadTopology();
    // Asks about smoothness at this vertex only. An edge can be smooth here and sharp further on,
    // which is why IsSmooth is asked again below.
    if (vertex_.IsEdgeLocallySmooth(edge)) {
      smooth = edge;
    } else {
      sharps.Append(edge);
    }
  }
  if (VyrIsMissing({smooth, sharps[1], sharps[2]})) return;
  // A smooth edge that touches a special face needs new geometry itself, so its own curve cannot
  // be used to find where the sharp edges end.
  if (smooth->IsSmooth() && smooth->HasSpecialFace()) {
    return ComputeGuidesForSmoothToSharp(smooth, sharps[1], sharps[2]);
  }
  VyrTopOpFace* const common = sharps[1]->GetNbCommonFaces(sharps[2]) == 0 ? sharps[1]->FindSharedFace(sharps[2])
                                                                           : sharps[1]->GetCommonFace(sharps[2]);
  // The face between the sharp edges must be the flexible one. The test for missing faces stands
  // first, so that IsFlexible is not called on a null pointer.
  if (VyrIsMissing({common, smooth->GetFace1(), smooth->GetFace2()}) || !common->IsFlexible()) {
    vertex_.ThrowBadTopology(kSmoothNeighbour);
  }
  if (!RunXCrvSurTwoFaces(smooth, sharps[1], sharps[2], VyrCastToStdHealObject(common), smooth->GetFaceAt(1),
                          smooth->GetFaceAt(2))) {
    vertex_.ThrowBadTopology(kLostEnd);
  }
}

// Takes the three faces around the vertex. Three planes that differ enough in direction are
// handled as a sharp corner; otherwise exactly one face of the smooth edge must have moved, and
// the common face must have stayed.
void GuideCases::ComputeGuidesForSmoothToSharp(VyrTopHealEdge* smooth, VyrTopHealEdge* a, VyrTopHealEdge* b) {
  VyrTopOpFace* const common = a->GetCommonFace(b);
  VyrTopOpFace* const faces[3] = {smooth->GetFace1(), smooth->GetFace2(), common};
  if (VyrIsMissing({faces[0], faces[1], common})) return;
  if (std::all_of(faces, faces + 3, [](VyrTopOpFace* face) { return face->IsPlane(); })) {
    VyrMathVector normals[3];
    for (int i = 0; i < 3; ++i) {
      const VyrSurface* const surface = faces[i]->GetSurface();
      // A plane has the same normal everywhere, so any parameter will do, and the default one
      // needs no search.
      surface->EvalNormal(surface->GetDefaultParam(), normals[i]);
    }
    // The smallest of the three pairwise angles decides, because two parallel planes have no
    // single point in common with a third. Angles of 90, 90 and 0 degrees give 0, and the planes
    // then go on to the smooth handling below.
    const double least = std::min({GetLineAngle(normals[0], normals[1]), GetLineAngle(normals[1], normals[2]),
                                   GetLineAngle(normals[2], normals[0])});
    if (least >= vertex_.GetTolerance()) return ComputeGuidesForSharpCase_3();
  }

  // One of the two faces has gone away from the other; their round one leads to the vertex beyond.
  if (faces[0]->IsFlexible() == faces[1]->IsFlexible() || common->IsFlexible())
    vertex_.ThrowBadTopology(kSmoothNeighbour);
  // The check above left exactly one flexible face among the two, so moved and fixed are always
  // different faces.
  VyrTopOpFace* const moved = faces[faces[0]->IsFlexible() ? 0 : 1];
  VyrTopOpFace* const fixed = faces[faces[0]->IsFlexible() ? 1 : 0];
  // A moved plane beside a fixed cylinder lets the fixed face lead; a fixed plane lets the moved
  // face lead, if that is a cylinder or the version level allows other shapes. Two cylinders match
  // neither case and are refused.
  VyrTopOpFace* leading = nullptr;
  if (moved->IsPlane() && fixed->IsCylinder()) {
    leading = fixed;
  } else if (fixed->IsPlane() &&
             (moved->IsCylinder() || vertex_.IsAtLevel(VyrKroVersionLevel_FlexBRep_SmoothToSharp_R25SP3))) {
    leading = moved;
  }
  if (!leading) vertex_.ThrowBadTopology(kSmoothNeighbour);
  // The search starts from the far vertex of the edge that follows the smooth one on the leading
  // face.
  if (!RunXTriSurNearVertex(vertex_.GetAdjacentEdgeOnFace(smooth, leading)->GetOtherVertex(&vertex_)))
    vertex_.ThrowBadTopology();
  smooth->SetStatusCode(9);
}

// ---- Smooth and sharp edges

void GuideCases::ComputeGuidesForFlexMixCase() {
  if (!vertex_.TouchesGivenGeometry()) vertex_.ThrowInvalidInput();
  // Removed edges go first: that method takes them out of the lists and picks the case for the
  // edges that are left.
  if (vertex_.HasRemovedEdge()) return ComputeGuidesWithoutRemovedEdge();
  int smooth = 0, sharp = 0, free = 0;
  vertex_.GetEdgeCounts(smooth, sharp, free);
  // One smooth and three sharp edges are the regular shape. For other counts the only way left is
  // to move a corner of cut planes, and that is not tried when a free edge is present.
  if (smooth != 1 || sharp != 3 || free != 0) {
    if (free == 0 && MoveCornerOfCutPlanes()) return;
    vertex_.ThrowBadTopology();
  }
  const auto nbFlexible =
      std::count_if(faces_.begin(), faces_.end(), [](VyrTopOpFace* face) { return face->IsFlexible(); });
  if (nbFlexible == 1) return ComputeGuidesForFlexMixCase_4Edges();
  // With several flexible faces, or none, the planes are tried first, and the general case runs
  // only if they don't apply.
  if (!MoveCornerOfCutPlanes()) ComputeGuidesForMixCase_3sharps();
}

// Works only if each smooth edge here lies between two planes and has neither a specification nor
// a special face. A single one that doesn't fit turns the whole vertex down, before anything has
// been changed; sharp edges don't matter.
bool GuideCases::MoveCornerOfCutPlanes() {
  VyrListPtrVyrTopHealEdge cuts;
  for (VyrTopHealEdge* const edge : vertex_.GetHealEdges()) {
    if (!edge->IsSmooth()) continue;
    if (edge->GetNbFaces() != 2 || !edge->GetFace1()->IsPlane() || !edge->GetFace2()->IsPlane()) return false;
    if (edge->HasExternalCurveSpec() || edge->HasSpecialFace()) return false;
    cuts.Append(edge);
  }
  // The surfaces are brought to meet only if there is at least one cut, so a vertex without smooth
  // edges returns false untouched.
  if (!cuts.Size() || !MeetWhereThreeSurfacesDo()) return false;
  for (VyrTopHealEdge* const cut : cuts) {
    VyrMathPoint guide, nearest;
    if (!vertex_.GetGuidePoint(cut, guide)) continue;
    // The edge is lengthened before the distance is taken, so that a guide beyond its old end is
    // measured against the longer curve. With a resolution of 0.001, a guide more than 0.0001 away
    // has the edge redrawn.
    cut->Extrapolate(&vertex_, 2);
    cut->ComputeDistanceAtEnd(guide, nearest);
    if (nearest.DistanceTo(guide) > run_.resolution / 10) cut->SetRedrawn();
  }
  return true;
}

// Shortens edges_ and faces_ for the length of one call, lets the case for the smaller vertex run
// and then puts both lists back. Each removed edge takes one merged face with it.
void GuideCases::ComputeGuidesWithoutRemovedEdge() {
  const VyrListPtrVyrTopOpEdge edges = edges_;
  const VyrListPtrVyrTopOpFace faces = faces_;
  VyrListPtrVyrTopOpEdge removed;
  VyrListPtrVyrTopOpFace merged;
  for (VyrTopHealEdge* const edge : vertex_.GetHealEdges()) {
    if (!edge->IsVanished()) continue;
    if (!edge->IsSmooth()) vertex_.ThrowBadTopology();
    removed.Append(edge);
  }
  for (VyrTopHealFace* const face : vertex_.GetHealFaces()) {
    if (face->IsInFaceMerge() && !face->IsMergeReference()) merged.Append(face);
  }
  // One of the faces stays for all that become one with it.
  if (merged.Size() == removed.Size() + 1) merged.RemovePosition(1);
  // Three merged faces without a reference among them, joined over two removed edges, have just
  // lost one from the list, which leaves 2 against 2. Any other balance means that edges and faces
  // don't belong together.
  if (removed.Size() == 0 || merged.Size() != removed.Size()) vertex_.ThrowBadTopology();
  for (VyrTopOpEdge* const edge : removed) edges_.Remove(edge);
  for (VyrTopOpFace* const face : merged) faces_.Remove(face);
  // The full lists must come back on failure as well, or the vertex would go on with edges and
  // faces missing after the exception.
  try {
    vertex_.HasEdgeWithExternalSpec() ? ComputeGuidesForExternalCurves() : ComputeGuidesForSharpCaseFlex_3();
  } catch (...) {
    edges_ = edges;
    faces_ = faces;
    throw;
  }
  edges_ = edges;
  faces_ = faces;
}

// Expects one smooth edge between faces that stay and one flexible face opposite. First the smooth
// edge is continued along the fourth edge; failing that, the corner stays at its mean point or
// moves with the cut planes.
void GuideCases::ComputeGuidesForFlexMixCase_4Edges() {
  if (edges_.Size() != 4 || faces_.Size() != 4) vertex_.ThrowInvalidInput();
  VyrTopHealEdge* smooth = nullptr;
  VyrTopHealFace* flexible = nullptr;
  for (VyrTopHealEdge* const edge : vertex_.GetHealEdges()) {
    if (!edge->IsSmooth()) continue;
    if (smooth || edge->IsFreeBorder() || edge->HasSpecialFace()) vertex_.ThrowBadTopology();
    smooth = edge;
  }
  for (VyrTopHealFace* const face : vertex_.GetHealFaces()) {
    if (!face->IsFlexible()) continue;
    if (flexible) vertex_.ThrowBadTopology();
    flexible = face;
  }
  if (!smooth || !flexible) vertex_.ThrowBadTopology();
  VyrListPtrVyrTopOpEdge onFlexible;
  vertex_.GetEdgesOfFace(flexible, onFlexible);
  // The flexible face must have exactly two edges here, neither of them the smooth one. These two
  // are the edges that get guides.
  if (onFlexible.Size() != 2 || onFlexible.Locate(smooth)) vertex_.ThrowBadTopology();
  VyrTopHealEdge* const sides[2] = {VyrCastToHealObject(onFlexible[1]), VyrCastToHealObject(onFlexible[2])};
  if (ContinueSmoothEdge(smooth, flexible, sides)) return;

  VyrMathPoint mean;
  vertex_.GetAveragePoint(mean);
  VyrSurface* const surface = flexible->GetSurface();
  const auto places = FindOn(mean, surface, surface->GetLimits(), 10 * run_.resolution);
  const bool isFound = places->GetNumberOfPoints() == 1;
  const VyrSurParam onFace = isFound ? places->GetSurParam() : VyrSurParam();
  // Tells a vertex that is still on the new surface from one that is only near it. With a
  // resolution of 0.001, a place found 0.0005 away counts as unmoved and is used at once; one
  // 0.005 away is used only if the cut planes can't move the corner.
  const bool isUnmoved = isFound && surface->EvalPoint(onFace).DistanceTo(mean) <= run_.resolution;
  if (!isUnmoved && MoveCornerOfCutPlanes()) return;
  if (!isFound) vertex_.ThrowBadTopology(kPartedVertex);
  // Both edges get the same parameter on the flexible face, so they end at one place there; on its
  // other side each keeps the parameter it had.
  for (VyrTopHealEdge* const edge : sides) {
    VyrTopOpFace* const beside = edge->GetOtherFace(flexible);
    vertex_.GiveGuide(edge, beside, GetParamOn(edge, beside), flexible, onFace);
  }
}

// Returns false only before anything is changed, so the caller can still try its other ways. Once
// the two edges are known to run on in one line, failures throw instead.
bool GuideCases::ContinueSmoothEdge(VyrTopHealEdge* smooth, VyrTopHealFace* flexible,
                                    VyrTopHealEdge* const (&sides)[2]) {
  if (!vertex_.IsAtLevel(VyrKroVersionLevel_FlexiblePlus_R30SP1_4Aretes) || smooth->HasExternalCurveSpec())
    return false;
  const VyrListPtrVyrTopHealEdge edges = vertex_.GetHealEdges();
  const auto found = std::find_if(edges.begin(), edges.end(), [&](VyrTopHealEdge* edge) {
    return edge != smooth && edge != sides[0] && edge != sides[1];
  });
  if (found == edges.end()) vertex_.ThrowBadTopology();
  VyrTopHealEdge* const fourth = *found;
  VyrTopHealFace* const common = VyrCastToStdHealObject(fourth->GetCommonFace(smooth));
  if (!common) vertex_.ThrowBadTopology();
  // Both edges must be straight in the parameters of their common face, as isOnLine below works
  // with a straight line there.
  for (VyrTopHealEdge* const edge : {smooth, fourth}) {
    int shape = kOtherShape;
    ClassifyPCurveShape(edge->GetPCurveOfFace(common), &shape);
    if (shape != kStraightShape) return false;
  }
  const double angle = GetLineAngle(smooth->GetTangentAtVertex(&vertex_), fourth->GetTangentAtVertex(&vertex_));
  // Far stricter than the usual tolerance: the edges must be one line, not merely close to it.
  if (angle >= vertex_.GetTolerance() / 1000) return false;

  // The smooth edge goes on in the fourth one: the vertex runs along both, and the smooth edge grows up to it.
  VyrTopHealFace* const besideSmooth = VyrCastToStdHealObject(smooth->GetOtherFace(common));
  VyrTopHealFace* const besideFourth = VyrCastToStdHealObject(fourth->GetOtherFace(common));
  // This order sets the numbers used below: GetSurParam(1) belongs to the common face, 2 to the
  // face beside the fourth edge and 3 to the flexible one.
  const VyrListPtrVyrTopHealFace three{common, besideFourth, flexible};
  if (flexible == common || flexible == besideSmooth || flexible == besideFourth) vertex_.ThrowBadTopology();
  // Pairs each side edge with the face it shares with the smooth or the fourth edge. The test
  // below is still needed, since the second pairing is only inferred from the first.
  const bool isFirst = sides[0]->IsFaceOf(besideSmooth);
  VyrTopHealEdge *const nearSmooth = sides[isFirst ? 0 : 1], *const nearFourth = sides[isFirst ? 1 : 0];
  if (!nearSmooth->IsFaceOf(besideSmooth) || !nearFourth->IsFaceOf(besideFourth)) vertex_.ThrowBadTopology();

  const std::unique_ptr<VyrIntersectionTriSur> meeting(
      VyrCreateIntersectionTriSur(vertex_.GetContainer()->GetFactory(), vertex_.GetSoftwareConfiguration(),
                                  three[1]->GetSurface(), three[2]->GetSurface(), three[3]->GetSurface()));
  for (int i = 1; i <= 3; ++i) {
    VyrSurLimits limits = three[i]->GetSurface()->GetLimits();
    VyrTopHealClampSurLimits(vertex_.GetContainer()->GetFactory(), limits);
    meeting->SetLimits(limits, i);
  }
  meeting->Run();
  // A round wall crosses the line twice, and the one on the other side of the bore as well.
  VyrMathPoint mean, place;
  vertex_.GetAveragePoint(mean);
  // Drops the place onto the line from the fourth edge's end through its middle. With line (2, 0)
  // and way (3, 1) the factor is 6 / 4 = 1.5 and the foot (3, 0); what remains, 1 in V, is then
  // measured as a distance on the surface. Parameters are first brought to the turn nearest the
  // start, or a place across the seam would seem a full turn away.
  const auto isOnLine = [&](const VyrSurParam& at) {
    const VyrSurface& surface = *common->GetSurface();
    const VyrSurParam start = GetParamOn(fourth, common);
    VyrSurParam middle;
    fourth->GetMidParamOnFace(common, middle);
    const auto getWay = [&](const VyrSurParam& to) {
      const VyrSurParam near = VyrGetNearestTurn(surface, to, start);
      return VyrMathVector2D(near.GetU() - start.GetU(), near.GetV() - start.GetV());
    };
    const VyrMathVector2D line = getWay(middle), way = getWay(at), foot = line * (way * line / (line * line));
    const VyrSurParam onLine(start.GetU() + foot.GetX(), start.GetV() + foot.GetY(), &surface);
    return surface.GetDistance(onLine, VyrGetNearestTurn(surface, at, start)) < 100 * run_.resolution;
  };
  VyrSurParam onCommon, onFourth, onFlexible;
  double nearest = VyrMathInfinite;
  meeting->BeginningPoint();
  while (meeting->NextPoint()) {
    const double distance = meeting->GetMathPoint(3).DistanceTo(mean);
    // Of the meetings on the line, the one nearest the old vertex wins; the test of distance comes
    // first, as it costs less.
    if (distance >= nearest || !isOnLine(meeting->GetSurParam(1))) continue;
    nearest = distance;
    onCommon = meeting->GetSurParam(1), onFourth = meeting->GetSurParam(2), onFlexible = meeting->GetSurParam(3);
    place = flexible->GetSurface()->EvalPoint(onFlexible);
  }
  if (nearest == VyrMathInfinite) vertex_.ThrowBadTopology(kPartedVertex);
  // Past the other end of the fourth edge, where that stays, the border would run out to the vertex and back.
  VyrTopHealVertex* const next = VyrCastToHealObject(fourth->GetOtherVertex(&vertex_));
  const VyrListPtrVyrTopHealFace around = next->GetHealFaces();
  VyrMathPoint end;
  next->GetAveragePoint(end);
  // The product is negative when the new place lies on the other side of the far end. With that
  // end at 0 and the vertex at 5, a place at 8 gives 40 and passes, while one at -2 gives -10 and
  // is refused.
  if (std::none_of(around.begin(), around.end(), [](VyrTopHealFace* face) { return face->IsFlexible(); }) &&
      (mean - end) * (place - end) <= 0) {
    vertex_.ThrowBadTopology(kPartedVertex);
  }
  // The margin of 100 resolutions carries the smooth edge a little past the place, so that it
  // doesn't stop just short of it.
  const double length = mean.DistanceTo(place) + 100 * run_.resolution;
  smooth->Extrapolate(&vertex_, 1, &length);
  VyrSurface* const under = besideSmooth->GetSurface();
  // The face beside the smooth edge took no part in the intersection, so its parameter has to be
  // found from the point.
  const auto places = FindOn(place, under, under->GetLimits(), std::max(run_.resolution, run_.gapCreationTolerance));
  if (places->GetNumberOfPoints() == 0) vertex_.ThrowBadTopology();
  // A whole round wall has the line between its halves where it closes, mostly.
  const auto stayOnSide = [this](VyrTopHealEdge* edge, VyrTopHealFace* face, const VyrSurParam& at) {
    return VyrGetNearestTurn(*face->GetSurface(), at, GetParamOn(edge, face));
  };
  const VyrSurParam onSmooth = stayOnSide(nearSmooth, besideSmooth, places->GetSurParam());
  onCommon = stayOnSide(fourth, common, onCommon);
  onFourth = stayOnSide(fourth, besideFourth, onFourth);
  // Three edges get guides, and those that share a face get the same parameter on it. The smooth
  // edge gets none, as it has already been lengthened past the place.
  vertex_.GiveGuide(fourth, besideFourth, onFourth, common, onCommon);
  vertex_.GiveGuide(nearFourth, besideFourth, onFourth, flexible, onFlexible);
  vertex_.GiveGuide(nearSmooth, besideSmooth, onSmooth, flexible, onFlexible);
  return true;
}
