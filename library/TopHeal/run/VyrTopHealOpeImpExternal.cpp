/*
 * Carries the caller's inputs to the heal vertices, edges and faces of the container and adapts
 * edges and surfaces to them. AddExternalInfos runs the steps in a fixed order, because later ones
 * read what earlier ones set, such as replacing faces and replaced surfaces. Depending on the kind
 * of input, a cell without a heal object is either reported and skipped or rejected by an
 * exception. AssociateFacEdgesForFlex fills the edge lists of the faces once; InhibitLitigiousT3D
 * refuses to run before that, while CheckAndReplaceEqvSurfaces sees to it itself.
 */
#include <algorithm>
#include <unordered_map>

#include "CommonTurn.h"
#include "VyrCylinder.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrKroOutput.h"
#include "VyrMathConstants.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealContext.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealErrors.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealOpeImp.h"
#include "VyrTopHealVertex.h"

// Hands what the caller gave for single cells to their heal objects.

namespace {
constexpr short kIsoParametricLevelOfFaces = 2;

// Cells that take no part in the run have no object. What was given for them is told and has no effect.
template <class Heal>
Heal* FindObject(const VyrTopHealContainer& container, const VyrCell* cell, Heal* (*cast)(VyrTopOpObject*)) {
  // Heal is deduced from the cast that is passed in, so VyrCastToHealEdge alone makes the result a
  // VyrTopHealEdge pointer.
  VyrTopOpObject* const object = container.GetObjectOfCell(cell);
  if (object) return cast(object);
  VyrKroOutput::GetOut() << "\nPb AddExternalInfos inutile?\n";
  return nullptr;
}

// The same where the cell must take part.
template <class Heal>
Heal* NeedObject(const VyrTopHealContainer& container, const VyrCell* cell, Heal* (*cast)(VyrTopOpObject*)) {
  VyrTopOpObject* const object = container.GetObjectOfCell(cell);
  if (!object) ThrowInvalidInput();
  return cast(object);
}

VyrTopHealEdge* NeedEdgeOfSpecialFace(const VyrTopHealContainer& container, const VyrEdge* cell) {
  VyrTopHealEdge* const edge = NeedObject(container, cell, VyrCastToHealEdge);
  if (!edge->HasSpecialFace()) ThrowInvalidInput();
  return edge;
}

void GiveIsoparametricEdges(const VyrTopHealInputs& inputs, VyrTopHealContainer& container) {
  for (VyrEdge* const cell : inputs.isoParametricEdges) {
    VyrTopHealEdge* const edge = NeedEdgeOfSpecialFace(container, cell);
    edge->SetIsoparametric();
    container.AddIsoparametricEdge(edge);
    // The level goes to every face around the edge, not just to the special one.
    for (int i = 1; i <= edge->GetNbFaces(); ++i) edge->GetFaceAt(i)->SetIsoParametricLevel(kIsoParametricLevelOfFaces);
  }
}

void GivePoints(const VyrTopHealInputs& inputs, VyrTopHealContainer& container) {
  for (const VyrTopHealTargetPoint& given : inputs.targetPoints) {
    VyrTopHealVertex* const vertex = FindObject(container, given.vertex, VyrCastToHealVertex);
    // Only target points may name a vertex outside the run; approx, transfo and border points for
    // such a vertex throw.
    if (!vertex) continue;
    vertex->SetInputTargetPoint(given.point);
    vertex->SetInputTargetPoint2(given.initialPoint);
  }
  for (const VyrTopHealVertexPoint& given : inputs.approxPoints) {
    NeedObject(container, given.vertex, VyrCastToHealVertex)->SetApproxPoint(given.point);
  }
  for (const VyrTopHealVertexPoint& given : inputs.transfoPoints) {
    NeedObject(container, given.vertex, VyrCastToHealVertex)->SetTransfoPoint(given.point);
  }
  for (const VyrTopHealBorderPoint& given : inputs.borderPoints) {
    // A border point without a transformation passes null; otherwise the pointer leads into the
    // inputs.
    NeedObject(container, given.vertex, VyrCastToHealVertex)
        ->SetBorderPoint(given.point, given.level, given.transfo ? &*given.transfo : nullptr);
  }
}

void GiveFaceTransfos(const VyrTopHealInputs& inputs, VyrTopHealContainer& container) {
  for (const VyrTopHealFaceTransfo& given : inputs.faceTransfos) {
    // A move is accepted only for a face that also has a new surface in the inputs. That face must
    // take part in the run as well: GiveNewSurfaces skips one that does not, but here it throws.
    const auto isOfFace = [&](const VyrTopHealNewSurface& surface) { return surface.face == given.face; };
    if (std::none_of(inputs.newSurfaces.begin(), inputs.newSurfaces.end(), isOfFace)) ThrowInvalidInput();
    NeedObject(container, given.face, VyrCastToHealFace)->SetTransfo(&given.transfo, given.level);
  }
}

// Has to run before GiveNewSurfaces and GiveResCurves, which both ask an edge whether it has a
// replacing face.
void GiveNewTopology(const VyrTopHealInputs& inputs, VyrTopHealContainer& container) {
  for (VyrFace* const face : inputs.vanishingFaces) {
    container.AddFaceToVanish(NeedObject(container, face, VyrCastToHealFace));
  }
  for (VyrEdge* const edge : inputs.vanishingEdges) {
    container.AddEdgeToVanish(NeedObject(container, edge, VyrCastToHealEdge));
  }
  for (const VyrTopHealAdjFaceChange& given : inputs.adjFaceChanges) {
    VyrTopHealEdge* const edge = NeedObject(container, given.edge, VyrCastToHealEdge);
    VyrTopHealFace* const oldFace = NeedObject(container, given.oldFace, VyrCastToHealFace);
    // Only a face that the edge really bounds can be exchanged for another.
    if (!edge->IsFaceOf(oldFace)) ThrowInvalidInput();
    container.AddAdjFaceChangeEdge(edge);
    edge->SetReplacingFace(oldFace, NeedObject(container, given.newFace, VyrCastToHealFace));
  }
}

void GiveNewSurfaces(const VyrTopHealInputs& inputs, VyrTopHealContainer& container) {
  // Without new surfaces the edges are not prepared here either.
  if (inputs.newSurfaces.empty()) return;
  // Keyed by the base type because edges hand out their faces as VyrTopOpFace. If a face is given
  // twice, the later surface stays in the map.
  std::unordered_map<const VyrTopOpFace*, VyrSurface*> surfaces;
  for (const VyrTopHealNewSurface& given : inputs.newSurfaces) {
    VyrTopHealFace* const face = FindObject(container, given.face, VyrCastToHealFace);
    if (!face) continue;
    face->SetNewSurface(given.surface, given.limits ? &*given.limits : nullptr, static_cast<short>(given.orientation));
    face->UpdateSurfaceOrientation();
    surfaces[face] = given.surface;
  }
  // A second pass, since an edge may lie between two changed faces and the map must be full before
  // any edge looks into it. Faces that are not in the map leave the edge as it is.
  for (int i = 1; i <= container.GetNbHealEdges(); ++i) {
    VyrTopHealEdge* const edge = container.GetHealEdge(i);
    const auto giveSurfaceOf = [&](VyrTopOpFace* face) {
      const auto found = surfaces.find(face);
      if (found != surfaces.end()) edge->SetSurfaceOfFace(face, found->second);
    };
    edge->Prepare();
    for (int j = 1; j <= edge->GetNbFaces(); ++j) giveSurfaceOf(edge->GetFace(j));
    // An edge that goes to another face takes the surface from there.
    if (edge->HasReplacingFace()) giveSurfaceOf(edge->GetReplacingFace());
  }
}

// After more than a quarter turn a face looks away from where it looked, and its corners may lie nearer to other places
// where the surfaces meet.
void FindTurn(const VyrTopHealContainer& container) {
  const std::optional<VyrMathTransformation> turn = FindCommonTurn(container);
  // Without a common turn neither the context nor any face or vertex is touched.
  if (!turn) return;
  container.GetContext()->SetTurn(*turn);
  for (int i = 1; i <= container.GetNbHealFaces(); ++i) {
    VyrTopHealFace* const face = container.GetHealFace(i);
    if (face->HasReplacedSurface()) face->TakeSideAfter(*turn);
  }
  for (int i = 1; i <= container.GetNbHealVertices(); ++i) {
    VyrTopHealVertex* const vertex = container.GetHealVertex(i);
    // An approx point that is already there, for instance from GivePoints, wins over the one
    // derived from the turn.
    if (!vertex->IsComplete() || vertex->HasApproxPoint()) continue;
    VyrListPtrVyrTopHealFace faces;
    vertex->GetFaces(faces);
    // One replaced face at the vertex is enough; a vertex with no faces is left alone.
    const bool goesRound = std::ranges::any_of(faces, [](VyrTopHealFace* face) { return face->HasReplacedSurface(); });
    if (!goesRound) continue;
    VyrMathPoint former;
    vertex->GetAveragePoint(former);
    // The old average position is carried along by the turn: a half turn about the z axis takes
    // (10, 0, 0) to (-10, 0, 0), which then serves as the approx point.
    vertex->SetApproxPoint(*turn * former);
  }
}

void GiveResCurves(const VyrTopHealInputs& inputs, VyrTopHealContainer& container) {
  for (const VyrTopHealResCurve& given : inputs.resCurves) {
    VyrTopHealEdge* const edge = FindObject(container, given.edge, VyrCastToHealEdge);
    if (!edge) continue;
    const VyrCrvLimits* const limits = given.limits ? &*given.limits : nullptr;
    // Tells the two cases apart by what GiveNewTopology has set. An edge that changes its face
    // keeps the curve through a separate setter.
    if (edge->HasReplacingFace()) {
      edge->SetResCurveCrt(given.curve, limits, given.level);
    } else {
      edge->SetResCurve(given.curve, limits, given.level);
    }
    if (given.start) edge->SetInputStartPoec(given.start);
    if (given.end) edge->SetInputEndPoec(given.end);
  }
}

void GiveLaydowns(const VyrTopHealInputs& inputs, VyrTopHealContainer& container) {
  for (const VyrTopHealLaydown& given : inputs.laydowns) {
    VyrTopHealEdge* const edge = NeedObject(container, given.edge, VyrCastToHealEdge);
    // The special face is demanded only when the caller lets no face vanish; with at least one
    // vanishing face any edge of the run may be laid down.
    if (inputs.vanishingFaces.Size() == 0 && !edge->HasSpecialFace()) ThrowInvalidInput();
    edge->SetLaydownCurve(given.curve, given.limits);
    container.AddLaydownEdge(edge);
  }
}

void GiveTangentEdges(const VyrTopHealInputs& inputs, VyrTopHealContainer& container) {
  // The two lists exclude each other, so the joined list below holds the edges of one of them at
  // most. Both kinds get the same treatment.
  if (inputs.tangentEdges.Size() != 0 && inputs.fixedTangentEdges.Size() != 0) ThrowInvalidInput();
  VyrListPtrVyrEdge cells = inputs.tangentEdges;
  cells.Append(inputs.fixedTangentEdges);
  for (VyrEdge* const cell : cells) {
    VyrTopHealEdge* const edge = FindObject(container, cell, VyrCastToHealEdge);
    if (!edge) continue;
    if (!edge->HasSpecialFace()) ThrowInvalidInput();
    edge->SetCanonicalTangent();
    container.AddFixedTangentEdge(edge);
  }
}

void GiveComputeModes(const VyrTopHealInputs& inputs, VyrTopHealContainer& container) {
  for (const VyrTopHealComputeMode& given : inputs.computeModes) {
    // A compute mode says how to treat a given curve, so the inputs must hold a result curve for
    // the same edge.
    const auto isOfEdge = [&](const VyrTopHealResCurve& curve) { return curve.edge == given.edge; };
    if (std::none_of(inputs.resCurves.begin(), inputs.resCurves.end(), isOfEdge)) ThrowInvalidInput();
    VyrTopHealEdge* const edge = NeedObject(container, given.edge, VyrCastToHealEdge);
    // Comes before the mode is looked at, so for an edge without a special face even an unknown
    // mode passes without an exception.
    if (!edge->HasSpecialFace()) continue;
    // Mode 0 leaves the edge free and also lists it in the container; mode 2 only marks it as
    // fixed. Other values are rejected.
    if (given.mode == 0) {
      edge->SetComputeModeFree();
      container.AddTransfoTangentEdge(edge);
    } else if (given.mode == 2) {
      edge->SetComputeModeFixed();
    } else {
      ThrowInvalidInput();
    }
  }
}
}  // namespace

void VyrTopHealOpeImp::AssociateFacEdgesForFlex() {
  // ListEdgesInFaces appends, so a second run would list each edge twice. The flag is set only
  // after the listing has ended without an exception.
  if (facesHaveEdges_) return;
  ListEdgesInFaces();
  facesHaveEdges_ = true;
}

void VyrTopHealOpeImp::ListEdgesInFaces() {
  for (int i = 1; i <= container_->GetNbHealEdges(); ++i) {
    VyrTopHealEdge* const edge = container_->GetHealEdge(i);
    // What follows handles one or two faces, so edges with no face or with more than two are left
    // out.
    if (edge->IsWire() || edge->IsNonManifold()) continue;
    edge->Prepare();
    edge->GetFace1()->Append(edge);
    if (!edge->IsFreeBorder()) edge->GetFace2()->Append(edge);
  }
}

// Needs flexible mode. Points come before the search for a turn, which respects approx points, and
// topology comes before surfaces and curves, which depend on replacing faces.
void VyrTopHealOpeImp::AddExternalInfos() {
  if (!options_.flexibleMode) throw VyrTopOpIntError("TopOpIntBadTopology");
  GiveIsoparametricEdges(inputs_, *container_);
  for (int i = 1; i <= container_->GetNbHealVertices(); ++i) container_->GetHealVertex(i)->AddExternalInfos();
  GivePoints(inputs_, *container_);
  // Around vanishing faces the moves must be known before the surfaces.
  const bool isCrt = modes_.crt != 0;
  if (isCrt) GiveFaceTransfos(inputs_, *container_);
  GiveNewTopology(inputs_, *container_);
  GiveNewSurfaces(inputs_, *container_);
  const bool mayTurn = VyrIsAtLevel(configuration_, VyrKroVersionLevel_TopHeal_TurnedParts);
  // Looks for a turn only where the caller gave no moves. It must follow GiveNewSurfaces, because
  // FindTurn picks faces and vertices by their replaced surfaces.
  if (mayTurn && !isCrt && inputs_.faceTransfos.empty()) FindTurn(*container_);
  GiveResCurves(inputs_, *container_);
  GiveLaydowns(inputs_, *container_);
  GiveTangentEdges(inputs_, *container_);
  GiveComputeModes(inputs_, *container_);
  // The counterpart of the call above: the moves are handed over exactly once, early with crt and
  // last without it.
  if (!isCrt) GiveFaceTransfos(inputs_, *container_);
}

// A face that moves across a cylinder which it touches leaves it: the edge between them cannot move along.
void VyrTopHealOpeImp::InhibitLitigiousT3D() {
  if (!facesHaveEdges_) throw VyrTopOpIntError("TopOpIntBadTopology");
  for (const VyrTopHealComputeMode& given : inputs_.computeModes) {
    if (given.mode != 0) continue;
    VyrTopHealEdge* const edge = NeedObject(*container_, given.edge, VyrCastToHealEdge);
    if (!edge->HasResCurve()) ThrowInvalidInput();
    if (!edge->IsSmooth() || edge->GetNbFaces() != 2) continue;
    VyrTopHealFace* moved = edge->GetFaceAt(1);
    VyrTopHealFace* kept = edge->GetFaceAt(2);
    // Exactly one of the two faces must have a new surface; if both or neither have one, the edge
    // is left alone. The swap then makes sure that "moved" is that face, whatever the order around
    // the edge.
    if (moved->HasReplacedSurface() == kept->HasReplacedSurface()) continue;
    if (kept->HasReplacedSurface()) std::swap(moved, kept);
    // The face that stays must be a cylinder, and the moved one a plane or a surface that is not
    // canonical.
    if (!kept->IsCylinder() || (moved->IsCanonical() && !moved->IsPlane())) continue;

    const VyrMathTransformation* move = nullptr;
    short kind = 0;
    moved->GetTransfo(move, kind);
    // Only pure translations of some length count: with a resolution of 0.001, moves shorter than
    // 0.01 are ignored.
    if (!move || !move->IsLinearPartIdentity() || move->GetVector().Norm() < 10 * resolution_) continue;
    const double angle = move->GetVector().GetAngleTo(kept->GetCylinder()->GetAxis().GetThirdDirection());
    const double tolerance = edge->GetTolerance();
    // Both senses along the axis count. With a tolerance of 0.01 an angle of 3.135 passes, because
    // it is about 0.0066 short of pi.
    const bool isAlongAxis = angle < tolerance || VyrPI - angle < tolerance;
    // A move along the axis slides on the cylinder and keeps the contact, so the edge is spared,
    // but only at this version level. Without the level the direction makes no difference and the
    // edge is inhibited.
    if (!isAlongAxis || !VyrIsAtLevel(configuration_, VyrKroVersionLevel_FlexPlus_R25SP4)) edge->InhibitLitigiousT3D();
  }
}

void VyrTopHealOpeImp::CheckAndReplaceEqvSurfaces() {
  if (!options_.flexibleMode) throw VyrTopOpIntError("TopOpIntBadTopology");
  AssociateFacEdgesForFlex();
  for (int i = 1; i <= container_->GetNbHealFaces(); ++i) {
    VyrTopHealFace* const face = container_->GetHealFace(i);
    // Planes, surfaces that are not canonical and faces that already have a source are passed
    // over.
    if (!face->HasReplacedSurface() || !face->IsCanonical() || face->IsPlane() || face->GetEqvSurfaceSource()) continue;
    VyrListPtrVyrTopOpEdge edges;
    face->GetEdges(edges);
    for (VyrTopOpEdge* const object : edges) {
      VyrTopHealEdge* const edge = VyrCastToHealObject(object);
      // Only edges marked as canonical tangent, as GiveTangentEdges does, lead to a neighbour. For
      // the others the null pointer runs through to the test below.
      VyrTopOpFace* const beside = edge->IsCanonicalTangent() ? edge->GetOtherFace(face) : nullptr;
      VyrTopHealFace* const other = beside ? VyrCastToHealObject(beside) : nullptr;
      if (other && !other->GetEqvSurfaceSource()) face->CheckAndReplaceEqvSurfaces(other);
    }
  }
  // The edges follow in a pass of their own, once all faces have been dealt with.
  for (int i = 1; i <= container_->GetNbHealEdges(); ++i) container_->GetHealEdge(i)->CheckAndReplaceEqvSurface();
}
