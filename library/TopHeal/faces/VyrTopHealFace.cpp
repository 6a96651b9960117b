/*
 * Keeps what is known about one face during healing and guards the order in which it becomes
 * known. The constructor reads the settings of the run, the setters take what the caller gives,
 * and many of them refuse a second or contradicting value. UpdateModel then finds the result face,
 * after which SetMergeResult may put the face of a merge reference in its place. Getters asked too
 * early report through VyrKronull.
 */
#include "VyrTopHealFace.h"

#include "VyrInfoTopObject.h"
#include "VyrIsMissing.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrSurface.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealContext.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealVertex.h"

VyrTopHealFace::VyrTopHealFace(VyrFace* face, VyrTopHealContainer* container) : VyrTopOpFace(face, container) {
  SetVariant(VyrTopOpStandard);
  // Without a container or context the face keeps its default settings.
  if (VyrIsMissing({container})) return;
  VyrTopHealContext* const context = container->GetContext();
  if (VyrIsMissing({context})) return;
  const int inputKind = context->GetFlexibleInputKind();
  if (inputKind == 1) {
    // For this kind the context also supplies the surface that the face had before, in the same
    // call.
    isFlexible_ = context->GetNewSurface(GetSurface(), &initialSurface_);
  } else if (inputKind != 0) {
    isFlexible_ = context->IsFlexibleFace(face);
  }
  if (inputKind == 2) {
    isoParametricLevel_ = context->GetModes().isoParametricLevel;
    // Level 2 is taken back to 0 here, while level 1 stays. SetTransfo may read the level again
    // later without this step.
    if (isoParametricLevel_ == 2) isoParametricLevel_ = 0;
  }
  crtLevel_ = context->GetCRT();
}

VyrTopHealFace::~VyrTopHealFace() = default;

// ---- What the caller gives

void VyrTopHealFace::SetVanish() {
  // A face that goes away must not also be changed. SetNewSurface and SetTransfo refuse the
  // opposite order.
  if (isFlexible_ || transformation_ || initialSurface_) ThrowInvalidInput();
  isVanished_ = true;
}

void VyrTopHealFace::SetInflObject(VyrTopHealEdge* edge) {
  if (VyrIsMissing({edge})) return;
  if (crtLevel_ != 3 || inflateEdge_) ThrowInvalidInput();
  inflateEdge_ = edge;
}

void VyrTopHealFace::SetAdjVtxInfo(VyrTopHealVertex* vertex, VyrTopHealFace* face) {
  if (VyrIsMissing({vertex, face})) return;
  // Vertex and face are filled in pairs: the first call takes the first pair, the second call the
  // other, and a third one throws.
  const bool isFirst = !adjacentVertex1_;
  if (adjacentVertex2_ || adjacentFace2_ || (isFirst && adjacentFace1_)) ThrowInvalidInput();
  (isFirst ? adjacentVertex1_ : adjacentVertex2_) = vertex;
  (isFirst ? adjacentFace1_ : adjacentFace2_) = face;
}

void VyrTopHealFace::AddCrtEdge(VyrTopHealEdge* edge) {
  if (VyrIsMissing({edge})) return;
  // Locate yields a position, with 0 for not found, so adding an edge twice is an error.
  if (!edge->HasReplacingFace() || crtEdges_.Locate(edge)) ThrowInvalidInput();
  crtEdges_.Append(edge);
}

bool VyrTopHealFace::HasCrtEdge(const VyrTopHealEdge* edge) const {
  return !VyrIsMissing({edge}) && crtEdges_.Locate(const_cast<VyrTopHealEdge*>(edge)) != 0;
}

void VyrTopHealFace::SetRoleInCrt(Role role) {
  // Setting the same role again is harmless; changing it is not allowed.
  if (role_ != Role::kNone && role_ != role) ThrowInvalidInput();
  role_ = role;
}

void VyrTopHealFace::GetTransfo(const VyrMathTransformation*& transformation, short& kind) const {
  transformation = transformation_;
  kind = transformationKind_;
}

bool VyrTopHealFace::IsTransfoOfKind(short kind) {
  if (kind > 2) ThrowInvalidInput();
  return transformation_ && transformationKind_ == kind;
}

// ---- Surfaces

bool VyrTopHealFace::HasUnitSurfaceOrientation() {
  if (!IsFlexible()) ThrowInvalidInput();
  return surfaceOrientation_ == 1 || surfaceOrientation_ == -1;
}

short VyrTopHealFace::GetSurfaceOrientation() const {
  // 0 stands for a side that is not known yet.
  if (surfaceOrientation_ == 0) VyrKronull();
  return surfaceOrientation_;
}

VyrSurface* VyrTopHealFace::GetPreCanonicalSurface() const {
  if (hasCanonicalSurface_ && preCanonicalSurface_) return preCanonicalSurface_;
  VyrKronull();
  return nullptr;
}

VyrSurface* VyrTopHealFace::GetInitialSurface(short* orientation) {
  if (VyrIsMissing({initialSurface_})) return nullptr;
  if (orientation) {
    // The orientation is read from the input face on first demand and then kept, with 0 as the
    // mark for not read.
    if (initialOrientation_ == 0) GetFace()->GetSurface(&initialOrientation_);
    *orientation = initialOrientation_;
  }
  return initialSurface_;
}

int VyrTopHealFace::GetInitialSurfaceKind() {
  if (VyrIsMissing({initialSurface_})) return 0;
  // The kind is found once and kept. Without an initial surface the method returns 0 before it
  // gets here.
  if (initialSurfaceKind_ == kUnknownType) initialSurfaceKind_ = GetTypeOf(initialSurface_->GetBasicSurface());
  return initialSurfaceKind_;
}

// ---- Record of the cell

void VyrTopHealFace::ReadLoopOriFlag() {
  // Has to come before the loops are examined, because IsFlattenedTwoEdgeLoop may set the same
  // flag.
  if (loopOrientationFlag_) ThrowInvalidInput();
  VyrInfoTopObject* const info = GetContainer()->GetInfoOfCell(GetFace());
  if (info) loopOrientationFlag_ = static_cast<VyrInfoTopFace*>(info)->GetFlag();
}

void VyrTopHealFace::SaveLoopOriFlag() {
  static_cast<VyrTopHealContainer*>(GetContainer())->CreateInfoTopFace(GetFace())->SetFlag(loopOrientationFlag_);
}

// ---- Result

void VyrTopHealFace::UpdateModel(VyrSmartBodyDuplicator* duplicator) {
  // The first image stays; a second call changes nothing.
  if (resultFace_) return VyrKronull();
  if (VyrIsMissing({duplicator})) return;
  resultFace_ = static_cast<VyrFace*>(duplicator->GetImage(GetFace()));
  if (!resultFace_) VyrKronull();
}

VyrFace* VyrTopHealFace::GetNewFace() const {
  if (!resultFace_) VyrKronull();
  return resultFace_;
}

VyrFace* VyrTopHealFace::GetOwnNewFace() const {
  // Filled by SetMergeResult alone, so it is missing for faces that were not merged.
  if (!ownResultFace_) VyrKronull();
  return ownResultFace_;
}

bool VyrTopHealFace::HasNewFace() const {
  // The duplicator may hand back the input face itself, which does not count as new.
  return resultFace_ && resultFace_ != GetFace();
}

void VyrTopHealFace::SetMergeResult(VyrTopHealFace* reference) {
  // Both faces need their result face by now, so UpdateModel has to run on this one and on the
  // reference first.
  if (VyrIsMissing({resultFace_, reference})) return;
  if (!IsInFaceMerge() || !reference->IsMergeReference() || isVanished_ || ownResultFace_) ThrowInvalidInput();
  VyrFace* const other = reference->GetNewFace();
  // Faces can share one result only if they already lie on the very same surface object, not just
  // on an equal one.
  if (!other || resultFace_->GetSurface() != other->GetSurface()) ThrowInvalidInput();
  // The own face is put aside before it is overwritten, so GetOwnNewFace can still find it.
  ownResultFace_ = resultFace_;
  resultFace_ = other;
}

void VyrTopHealFace::TouchIfGivenSurface() {
  if (initialSurface_ && !GetFace()->IsTouched(GetBody())) GetFace()->Touch(GetBody());
}
