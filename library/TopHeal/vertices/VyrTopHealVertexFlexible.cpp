// Guide points where faces have new geometry.
#include <algorithm>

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
#include "VyrPCurve.h"
#include "VyrSurface.h"
#include "VyrTopHealCasts.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealUtilities.h"
#include "VyrTopHealVertex.h"
#include "VyrTopOpContainer.h"

namespace {
// Raised by ComputeGuidesForFreeLinkedFlexCase when an edge has an external curve specification
// but no result curve yet; the guides on a free border are not worked out without it.
constexpr const char* kFreeRim =
    "a free border of a new surface needs given curves, for itself and for the edges that end there";

// Between lines, whichever way they run.
double GetLineAngle(const VyrMathVector& a, const VyrMathVector& b) {
  const double angle = a.GetAngleTo(b);
  // Opposite directions count as the same line: an angle of 3.0 radians between the vectors gives
  // about 0.14 here, so a small result means nearly parallel either way.
  return std::min(angle, VyrPI - angle);
}

// Two borders and an edge between them that is not smooth.
struct OpenCorner {
  VyrTopHealEdge* plain = nullptr;
  VyrListPtrVyrTopHealEdge borders;

  // A free border goes to the borders even when it is smooth. Of the sharp inner edges the first
  // is kept, and smooth inner edges are passed over, so the two members alone do not show whether
  // every edge found a role.
  explicit OpenCorner(const VyrListPtrVyrTopHealEdge& edges) {
    for (VyrTopHealEdge* const edge : edges) {
      if (edge->IsFreeBorder()) {
        borders.Append(edge);
      } else if (!edge->IsSmooth() && !plain) {
        plain = edge;
      }
    }
  }
  // The total of three closes that question: with one plain edge and two borders found, no fourth
  // edge can have been passed over.
  bool IsWhole(int nbEdges) const { return nbEdges == 3 && plain && borders.Size() == 2; }
};
}  // namespace

// ---- On a free border

void VyrTopHealVertex::ComputeGuidesForFreeLinkedFlexCase() {
  // Accepts a manifold, free-linked vertex that touches given geometry, and then picks one way to
  // compute its guides. A given place for the vertex comes before any look at the faces and edges
  // around it.
  if (!TouchesGivenGeometry() || !IsFreeLinked() || IsNonManifold()) ThrowInvalidInput();
  if (AllEdgesHaveInputPoec()) return;
  int nbPlain = 0, nbBorders = 0;
  for (VyrTopHealEdge* const edge : GetHealEdges()) {
    if (edge->HasExternalCurveSpec() && !edge->HasResCurve()) ThrowBadTopology(kFreeRim);
    // The two counts exclude each other. A sharp edge without a result curve counts as plain even
    // if it is a free border, so three such borders give nbPlain 3 and nbBorders 0, and the vertex
    // is refused below.
    const bool isPlain = !edge->HasResCurve() && !edge->IsSmooth();
    nbPlain += isPlain;
    nbBorders += !isPlain && edge->IsFreeBorder();
  }
  if (nbBorders == 0) ThrowBadTopology();
  const auto trace = [this](const char* name) { GetTrace() << "\nHVtx::ComputeGuides - Cas " << name; };
  // The order of these three tests is a ranking: a moved point wins over a border point, and a
  // border point over an input target point, when more than one is given.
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
    return ComputeGuidesForInputTargetPoint();
  }
  const int nbFlexible =
      std::count_if(faces_.begin(), faces_.end(), [](VyrTopOpFace* face) { return face->IsFlexible(); });
  // One flexible face beside one that is not, parted by a plain edge between two borders, can be
  // solved from the surfaces themselves. Anything else needs an edge with an external
  // specification.
  if (faces_.Size() == 2 && nbFlexible == 1 && edges_.Size() == 3 && nbPlain == 1 && nbBorders == 2) {
    return ComputeGuidesForFreeLinkedPlainEdge();
  }
  if (!HasEdgeWithExternalSpec()) ThrowBadTopology();
  ComputeGuidesForExternalCurves();
}

void VyrTopHealVertex::ComputeGuidesForFreeLinkedPlainEdge() {
  if (IsNonManifold()) ThrowInvalidInput();
  const OpenCorner corner(GetHealEdges());
  // The caller counts a sharp border without a result curve as plain, while OpenCorner puts it
  // among the borders. The shape is therefore tested again in the terms used below.
  if (!corner.IsWhole(edges_.Size())) return VyrKronull();
  VyrTopHealEdge *special = corner.borders[1], *other = corner.borders[2];
  if (!corner.plain->HasSpecialFace() || (special->HasSpecialFace() && other->HasSpecialFace())) ThrowInvalidInput();
  // Both borders having a special face was refused just above, so at most one has it and the swap
  // puts that one into special. If neither has one, the order in the vertex's list decides.
  if (other->HasSpecialFace()) std::swap(special, other);

  VyrTopHealVertex* const far = VyrCastToHealObject(special->GetOtherVertex(this));
  if (VyrIsMissing({far})) return;
  if (!special->IsComputeModeFixed() && !far->HasBorderPoint()) {
    // The border may go where its curve leads only if its far end is held by a given one.
    VyrListPtrVyrTopHealEdge edges;
    far->GetEdges(edges);
    int nbPlain = 0, nbGiven = 0, nbSmooth = 0;
    for (VyrTopHealEdge* const edge : edges) {
      if (edge->HasResCurve()) {
        nbGiven += edge->IsFreeBorder();
      } else if (!edge->HasExternalCurveSpec()) {
        if (!edge->IsSmooth()) ++nbPlain;
        if (edge->IsSmooth() && edge->IsFreeBorder()) ++nbSmooth;
      }
    }
    // Each edge adds to at most one of the counts, so three edges with one in each count means
    // that all have a role. An edge with an external specification but no result curve adds to
    // none and makes this test fail.
    if (edges.Size() != 3 || nbPlain != 1 || nbGiven != 1 || nbSmooth != 1) ThrowBadTopology();
  }
  if (!RunXCrvSurSharp(other, corner.plain, special->GetFaceAt(1), other->GetFaceAt(1), special)) ThrowBadTopology();
  // Marked after the run has succeeded; a failed run leaves by exception and the border stays
  // unmarked.
  special->SetEndForced(this);
}

// ---- One smooth and two sharp edges

void VyrTopHealVertex::ComputeGuidesForFlexSharpCase() {
  if (HasEdgeWithFlexData()) VyrKronull();
  VyrTopHealEdge* smooth = nullptr;
  VyrListPtrVyrTopHealEdge sharps;
  for (VyrTopHealEdge* const edge : GetHealEdges()) {
    // Vanished edges are passed over before the test for unsolved ones, so an edge that is both
    // does not stop the computation.
    if (edge->IsVanished()) continue;
    if (edge->IsUnsolved()) ThrowBadTopology();
    if (IsEdgeLocallySmooth(edge)) {
      smooth = edge;
    } else {
      sharps.Append(edge);
    }
  }
  if (VyrIsMissing({smooth, sharps[1], sharps[2]})) return;
  // The edge was picked for being smooth at this vertex. Here it must also pass IsSmooth and have
  // a special face before the smooth-to-sharp construction is used.
  if (smooth->IsSmooth() && smooth->HasSpecialFace()) {
    return ComputeGuidesForSmoothToSharp(smooth, sharps[1], sharps[2]);
  }
  VyrTopOpFace* const common = sharps[1]->GetNbCommonFaces(sharps[2]) == 0 ? sharps[1]->FindSharedFace(sharps[2])
                                                                           : sharps[1]->GetCommonFace(sharps[2]);
  // The face shared by the two sharp edges has to be flexible, and the smooth edge needs a face on
  // both sides, since all three go into the run below.
  if (VyrIsMissing({common, smooth->GetFace1(), smooth->GetFace2()}) || !common->IsFlexible()) {
    ThrowBadTopology(kSmoothNeighbour);
  }
  if (!RunXCrvSurTwoFaces(smooth, sharps[1], sharps[2], VyrCastToStdHealObject(common), smooth->GetFaceAt(1),
                          smooth->GetFaceAt(2))) {
    ThrowBadTopology();
  }
}

// Chooses between two constructions. Three planes that are pairwise inclined go to the sharp case;
// otherwise one of the faces beside the smooth edge leads, and the vertex is sought with the help
// of the far end of the next edge on that face.
void VyrTopHealVertex::ComputeGuidesForSmoothToSharp(VyrTopHealEdge* smooth, VyrTopHealEdge* a, VyrTopHealEdge* b) {
  VyrTopOpFace* const common = a->GetCommonFace(b);
  VyrTopOpFace* const faces[3] = {smooth->GetFace1(), smooth->GetFace2(), common};
  if (VyrIsMissing({faces[0], faces[1], common})) return;
  if (std::all_of(faces, faces + 3, [](VyrTopOpFace* face) { return face->IsPlane(); })) {
    VyrMathVector normals[3];
    for (int i = 0; i < 3; ++i) {
      const VyrSurface* const surface = faces[i]->GetSurface();
      // A plane has the same normal direction everywhere, so the default parameter is as good as
      // any.
      surface->EvalNormal(surface->GetDefaultParam(), normals[i]);
    }
    // One nearly parallel pair is enough to give up the plane construction. With line angles of
    // 1.2, 0.8 and 0 the least is 0, and any positive tolerance sends the vertex on to the search
    // for a leading face.
    const double least = std::min({GetLineAngle(normals[0], normals[1]), GetLineAngle(normals[1], normals[2]),
                                   GetLineAngle(normals[2], normals[0])});
    if (least >= GetTolerance()) return ComputeGuidesForSharpCase_3();
  }

  // One of the two faces has gone away from the other; their round one leads to the vertex beyond.
  if (faces[0]->IsFlexible() == faces[1]->IsFlexible() || common->IsFlexible()) ThrowBadTopology(kSmoothNeighbour);
  // The test above leaves exactly one of the two faces flexible, so these two choices name
  // different faces.
  VyrTopOpFace* const moved = faces[faces[0]->IsFlexible() ? 0 : 1];
  VyrTopOpFace* const fixed = faces[faces[0]->IsFlexible() ? 1 : 0];
  VyrTopOpFace* leading = nullptr;
  // A moved plane beside a fixed cylinder follows the cylinder. Beside a fixed plane the moved
  // face leads; it has to be a cylinder unless the version level is reached, which admits other
  // surfaces too.
  if (moved->IsPlane() && fixed->IsCylinder()) {
    leading = fixed;
  } else if (fixed->IsPlane() && (moved->IsCylinder() || IsAtLevel(VyrKroVersionLevel_FlexBRep_SmoothToSharp_R25SP3))) {
    leading = moved;
  }
  if (!leading) ThrowBadTopology(kSmoothNeighbour);
  if (!RunXTriSurNearVertex(GetAdjacentEdgeOnFace(smooth, leading)->GetOtherVertex(this))) ThrowBadTopology();
  smooth->SetStatusCode(9);
}

// ---- Smooth and sharp edges

void VyrTopHealVertex::ComputeGuidesForFlexMixCase() {
  if (!TouchesGivenGeometry()) ThrowInvalidInput();
  // Has to come before the count: GetEdgeCounts leaves vanished edges out, so a removed smooth
  // edge would be missing from the one smooth and three sharp edges expected below.
  if (HasRemovedEdge()) return ComputeGuidesWithoutRemovedEdge();
  int smooth = 0, sharp = 0, free = 0;
  GetEdgeCounts(smooth, sharp, free);
  if (smooth != 1 || sharp != 3 || free != 0) ThrowBadTopology();
  const auto nbFlexible =
      std::count_if(faces_.begin(), faces_.end(), [](VyrTopOpFace* face) { return face->IsFlexible(); });
  if (nbFlexible == 1) return ComputeGuidesForFlexMixCase_4Edges();
  // The cut plane is tried first because a false answer costs nothing: the general case then
  // computes the guides instead.
  if (!MoveCornerOfCutPlane()) ComputeGuidesForMixCase_3sharps();
}

// A plane cut in two by an edge that ends at its corner: that edge is drawn anew, since its line need not lead to where
// the corner goes.
bool VyrTopHealVertex::MoveCornerOfCutPlane() {
  const VyrListPtrVyrTopHealEdge edges = GetHealEdges();
  const auto cut = std::find_if(edges.begin(), edges.end(), [](VyrTopHealEdge* edge) {
    return edge->IsSmooth() && edge->GetNbFaces() == 2 && edge->GetFace1()->IsPlane() && edge->GetFace2()->IsPlane();
  });
  // An edge with its own curve specification or a special face is not free to be drawn anew, so
  // the plane is not treated as cut by it.
  if (cut == edges.end() || (*cut)->HasExternalCurveSpec() || (*cut)->HasSpecialFace()) return false;
  bool isDone = false;
  ComputeGuidesForSharpCaseFlex_4(isDone);
  // Set once the guides exist; on a false return the edge keeps its state and the caller goes on
  // in its own way.
  if (isDone) (*cut)->SetRedrawn();
  return isDone;
}

// Takes the vanished edge and the merged face out of this vertex, runs the case for three edges on
// what is left, and puts the saved lists back. Whatever reads edges_ or faces_ during that run
// sees the reduced neighbourhood.
void VyrTopHealVertex::ComputeGuidesWithoutRemovedEdge() {
  const VyrListPtrVyrTopOpEdge edges = edges_;
  const VyrListPtrVyrTopOpFace faces = faces_;
  VyrTopOpEdge* removed = nullptr;
  VyrTopOpFace* merged = nullptr;
  for (VyrTopHealEdge* const edge : GetHealEdges()) {
    if (!edge->IsVanished()) continue;
    if (removed || !edge->IsSmooth()) ThrowBadTopology();
    removed = edge;
  }
  for (VyrTopHealFace* const face : GetHealFaces()) {
    // Of the faces in a merge the reference one stays, as it stands for the merged surface; one
    // other face at most may be taken out.
    if (!face->IsInFaceMerge() || face->IsMergeReference()) continue;
    if (merged) ThrowBadTopology();
    merged = face;
  }
  if (VyrIsMissing({removed, merged})) return;
  edges_.Remove(removed);
  faces_.Remove(merged);
  try {
    ComputeGuidesForSharpCaseFlex_3();
  } catch (...) {
    // Without this the exception would leave the vertex lacking an edge and a face for good.
    edges_ = edges;
    faces_ = faces;
    throw;
  }
  edges_ = edges;
  faces_ = faces;
}

// Needs exactly one smooth edge and one flexible face that do not touch. It first tries to let the
// smooth edge run on, then looks for the average point on the flexible face, and moves a cut
// plane's corner if that point is off the surface.
void VyrTopHealVertex::ComputeGuidesForFlexMixCase_4Edges() {
  if (edges_.Size() != 4 || faces_.Size() != 4) ThrowInvalidInput();
  VyrTopHealEdge* smooth = nullptr;
  VyrTopHealFace* flexible = nullptr;
  for (VyrTopHealEdge* const edge : GetHealEdges()) {
    if (!edge->IsSmooth()) continue;
    if (smooth || edge->IsFreeBorder() || edge->HasSpecialFace()) ThrowBadTopology();
    smooth = edge;
  }
  for (VyrTopHealFace* const face : GetHealFaces()) {
    if (!face->IsFlexible()) continue;
    if (flexible) ThrowBadTopology();
    flexible = face;
  }
  if (!smooth || !flexible) ThrowBadTopology();
  VyrListPtrVyrTopOpEdge onFlexible;
  GetEdgesOfFace(flexible, onFlexible);
  if (onFlexible.Size() != 2 || onFlexible.Locate(smooth)) ThrowBadTopology();
  VyrTopHealEdge* const sides[2] = {VyrCastToHealObject(onFlexible[1]), VyrCastToHealObject(onFlexible[2])};
  if (ContinueSmoothEdge(smooth, flexible, sides)) return;

  VyrMathPoint mean;
  GetAveragePoint(mean);
  VyrSurface* const surface = flexible->GetSurface();
  const auto places = FindOn(mean, surface, surface->GetLimits(), 10 * run_.resolution);
  // Several hits are as useless as none, since there would be no rule for choosing between them.
  const bool isFound = places->GetNumberOfPoints() == 1;
  const VyrSurParam onFace = isFound ? places->GetSurParam() : VyrSurParam();
  // The search is given ten times the resolution, but an unmoved point must lie within one. A
  // point found four resolutions away thus sends the vertex to the cut plane first, and its place
  // on the face is still used if that fails.
  const bool isUnmoved = isFound && surface->EvalPoint(onFace).DistanceTo(mean) <= run_.resolution;
  if (!isUnmoved && MoveCornerOfCutPlane()) return;
  // The failure waits until here because MoveCornerOfCutPlane can succeed without a place on the
  // flexible face.
  if (!isFound) ThrowBadTopology();
  for (VyrTopHealEdge* const edge : sides) {
    VyrTopOpFace* const beside = edge->GetOtherFace(flexible);
    // Both side edges get the same parameter on the flexible face, so they end in one point there.
    GiveGuide(edge, beside, GetParamOn(edge, beside), flexible, onFace);
  }
}

// Returns false as long as the four edges do not fit this construction, so the caller can try
// another. Once the smooth and the fourth edge prove to be in line, it either finishes or throws.
bool VyrTopHealVertex::ContinueSmoothEdge(VyrTopHealEdge* smooth, VyrTopHealFace* flexible,
                                          VyrTopHealEdge* const (&sides)[2]) {
  if (!IsAtLevel(VyrKroVersionLevel_FlexiblePlus_R30SP1_4Aretes) || smooth->HasExternalCurveSpec()) return false;
  const VyrListPtrVyrTopHealEdge edges = GetHealEdges();
  const auto found = std::find_if(edges.begin(), edges.end(), [&](VyrTopHealEdge* edge) {
    return edge != smooth && edge != sides[0] && edge != sides[1];
  });
  if (found == edges.end()) ThrowBadTopology();
  VyrTopHealEdge* const fourth = *found;
  VyrTopHealFace* const common = VyrCastToStdHealObject(fourth->GetCommonFace(smooth));
  if (!common) ThrowBadTopology();
  // Both edges must be straight in the parameters of their common face. A shared tangent at the
  // vertex would not be enough, as a curved edge soon leaves the line of the other.
  for (VyrTopHealEdge* const edge : {smooth, fourth}) {
    int shape = kOtherShape;
    ClassifyPCurveShape(edge->GetPCurveOfFace(common), &shape);
    if (shape != kStraightShape) return false;
  }
  const double angle = GetLineAngle(smooth->GetTangentAtVertex(this), fourth->GetTangentAtVertex(this));
  // Far stricter than the tolerance itself: at a tolerance of 0.1 the two lines may differ by less
  // than 0.0001.
  if (angle >= GetTolerance() / 1000) return false;

  // The smooth edge goes on in the fourth one: the vertex runs along both, and the smooth edge grows up to it.
  VyrTopHealFace* const besideSmooth = VyrCastToStdHealObject(smooth->GetOtherFace(common));
  VyrTopHealFace* const besideFourth = VyrCastToStdHealObject(fourth->GetOtherFace(common));
  // The order is relied on below: limits are set and parameters read back by the place in this
  // list, 1 for the common face, 2 for the one beside the fourth edge, 3 for the flexible one.
  const VyrListPtrVyrTopHealFace three{common, besideFourth, flexible};
  const bool areOpen =
      std::none_of(three.begin(), three.end(), [](VyrTopHealFace* face) { return face->IsNotOfKind1(); });
  if (flexible == common || flexible == besideSmooth || flexible == besideFourth || !areOpen) ThrowBadTopology();
  const bool isFirst = sides[0]->IsFaceOf(besideSmooth);
  VyrTopHealEdge *const nearSmooth = sides[isFirst ? 0 : 1], *const nearFourth = sides[isFirst ? 1 : 0];
  // The choice above looked at one side edge. Checking both makes sure that each really borders
  // the face it will get a guide on.
  if (!nearSmooth->IsFaceOf(besideSmooth) || !nearFourth->IsFaceOf(besideFourth)) ThrowBadTopology();

  const std::unique_ptr<VyrIntersectionTriSur> meeting(
      VyrCreateIntersectionTriSur(GetContainer()->GetFactory(), GetSoftwareConfiguration(), three[1]->GetSurface(),
                                  three[2]->GetSurface(), three[3]->GetSurface()));
  for (int i = 1; i <= 3; ++i) {
    VyrSurLimits limits = three[i]->GetSurface()->GetLimits();
    VyrTopHealClampSurLimits(GetContainer()->GetFactory(), limits);
    meeting->SetLimits(limits, i);
  }
  meeting->Run();
  if (meeting->GetNumberOfPoints() != 1) ThrowBadTopology();
  const VyrSurParam onCommon = meeting->GetSurParam(1), onFourth = meeting->GetSurParam(2);
  const VyrSurParam onFlexible = meeting->GetSurParam(3);
  const VyrMathPoint place = flexible->GetSurface()->EvalPoint(onFlexible);
  VyrMathPoint mean;
  GetAveragePoint(mean);
  // The distance from the old average point plus a margin, so that the edge reaches past the new
  // place. A distance of 2 with a resolution of 0.001 gives 2.1.
  const double length = mean.DistanceTo(place) + 100 * run_.resolution;
  smooth->Extrapolate(this, 1, &length);
  VyrSurParam onSmooth;
  // The face beside the smooth edge took no part in the intersection, so the parameter on it has
  // to be found from the point.
  if (!RunInclusionOnFace(place, besideSmooth, onSmooth)) ThrowBadTopology();
  // All three guides stand for the one meeting point, each given on the two faces of its edge. The
  // smooth edge gets none here, as it was lengthened instead.
  GiveGuide(fourth, besideFourth, onFourth, common, onCommon);
  GiveGuide(nearFourth, besideFourth, onFourth, flexible, onFlexible);
  GiveGuide(nearSmooth, besideSmooth, onSmooth, flexible, onFlexible);
  return true;
}
