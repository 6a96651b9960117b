/*
 * Wraps a topological face with its list of edges, the numbering of its loops and the kind of its
 * surface. Append and RemoveEdge change the list and drop the known order; OrderEdges then sorts
 * the edges as the face's loops run, and GetNbLoops throws until that is done. The surface is read
 * once in the constructor, while its type and closure are worked out at the first question and
 * kept.
 */
#include "VyrTopOpFace.h"

#include "TopoUtilitiesForLight.h"
#include "VyrAs.h"
#include "VyrCone.h"
#include "VyrCylinder.h"
#include "VyrIsMissing.h"
#include "VyrPlane.h"
#include "VyrSphere.h"
#include "VyrTopOpDump.h"
#include "VyrTopOpEdge.h"
#include "VyrTorus.h"

namespace {
constexpr int kSurfaceTypes[] = {VyrPlane::kTypeId, VyrCylinder::kTypeId, VyrCone::kTypeId, VyrSphere::kTypeId,
                                 VyrTorus::kTypeId};
}

VyrTopOpFace::VyrTopOpFace(VyrFace* face, VyrTopOpContainer* container)
    : VyrTopOpObject(container),
      face_(face),
      surface_(face ? face->GetSurface() : nullptr),
      basicSurface_(surface_ ? surface_->GetBasicSurface() : nullptr) {
  SetType(VyrTopOpFaceType);
  if (!surface_) VyrKronull();
}

VyrTopOpFace::~VyrTopOpFace() = default;

// ---- Edges

void VyrTopOpFace::Append(VyrTopOpEdge* edge) {
  if (VyrIsMissing({edge})) return;
  if (!edges_.Locate(edge)) {
    edges_.Append(edge);
    edgesAreOrdered_ = loopsAreKnown_ = false;
  } else {
    VyrKroOutput::GetOut() << "\nVyrTopOpFace::Append - Edge = " << edge->GetEdge()->GetTag() << "\n";
  }
}

void VyrTopOpFace::RemoveEdge(VyrTopOpEdge* edge) {
  if (VyrIsMissing({edge})) return;
  if (!edges_.Remove(edge)) return VyrKronull();
  loopNumbers_.clear();
  nbLoops_ = -1;
  edgesAreOrdered_ = loopsAreKnown_ = false;
}

// Fills cells in loop order and refreshes loopNumbers_ and nbLoops_ with it. Entry i - 1 of
// loopNumbers_ belongs to cell i, as the lists count from 1 and the vector from 0.
void VyrTopOpFace::ReadLoops(VyrListPtrVyrEdge& cells) {
  VyrRawCollint numbers;
  GetPseudoLoop(face_.get(), cells, &numbers, &nbLoops_, nullptr);
  loopNumbers_.assign(numbers.begin(), numbers.end());
}

void VyrTopOpFace::OrderEdges() {
  if (IsOrdered()) return;
  VyrListPtrVyrEdge cells;
  ReadLoops(cells);
  if (cells.Size() != edges_.Size()) ThrowBadTopology();
  VyrListPtrVyrTopOpEdge ordered;
  ordered.Size(cells.Size());
  for (VyrTopOpEdge* const edge : edges_) {
    const int place = cells.Locate(edge->GetEdge());
    // Place 0 means an edge that the face doesn't have, and a place already taken means two
    // objects for one edge. With the equal sizes checked above, no slot of ordered can stay empty.
    if (!place || ordered[place]) ThrowBadTopology();
    ordered[place] = edge;
  }
  edges_ = ordered;
  edgesAreOrdered_ = loopsAreKnown_ = true;
}

int VyrTopOpFace::GetNbLoops() {
  if (!IsOrdered()) ThrowInvalidInput();
  return nbLoops_;
}

int VyrTopOpFace::GetLoopIndexOfEdge(VyrTopOpEdge* edge) {
  int place = edges_.Locate(edge);
  // While ordered, edges_ has the same places as the cells the numbers were read from. Otherwise
  // the place comes from a fresh reading: an edge at place 3 there takes loopNumbers_[2].
  if (place && !IsOrdered()) {
    VyrListPtrVyrEdge cells;
    ReadLoops(cells);
    place = cells.Locate(edge->GetEdge());
  }
  if (!place) return VyrKronull(), 0;
  if (place > static_cast<int>(loopNumbers_.size())) ThrowBadTopology();
  return loopNumbers_[place - 1];
}

// ---- Surface

VyrSurface* VyrTopOpFace::GetSurface() const {
  if (!surface_) VyrKronull();
  return surface_;
}

void VyrTopOpFace::SetSurface(VyrSurface* surface, short orientation) {
  if (VyrIsMissing({face_.get(), surface})) return;
  if (!face_->SetSurface(surface, orientation)) ThrowBadTopology();
}

// Asks the face itself, while GetSurface gives the surface read in the constructor; after
// SetSurface the two can differ.
VyrSurface* VyrTopOpFace::GetFaceSupport() const {
  return VyrIsMissing({face_.get()}) ? nullptr : face_->GetSurface();
}

int VyrTopOpFace::GetTypeOf(const VyrSurface* basicSurface) {
  for (const int type : kSurfaceTypes) {
    if (basicSurface && basicSurface->IsATypeOf(type)) return type;
  }
  return VyrSurface::kTypeId;
}

int VyrTopOpFace::GetSurfaceType() {
  if (surfaceType_ == kUnknownType) {
    surfaceType_ = GetTypeOf(basicSurface_);
    basicIsSurface_ = basicSurface_ == surface_;
  }
  return surfaceType_;
}

bool VyrTopOpFace::IsCanonical() {
  return GetSurfaceType() != VyrSurface::kTypeId;
}

bool VyrTopOpFace::IsPlane() {
  return GetSurfaceType() == VyrPlane::kTypeId;
}

bool VyrTopOpFace::IsCylinder() {
  return GetSurfaceType() == VyrCylinder::kTypeId;
}

bool VyrTopOpFace::IsCone() {
  return GetSurfaceType() == VyrCone::kTypeId;
}

bool VyrTopOpFace::IsSphere() {
  return GetSurfaceType() == VyrSphere::kTypeId;
}

bool VyrTopOpFace::IsTorus() {
  return GetSurfaceType() == VyrTorus::kTypeId;
}

// Casts the basic surface, the same one that GetSurfaceType tests, and throws on another kind, so
// ask IsPlane and the like first.
template <class Kind>
Kind* VyrTopOpFace::GetSurfaceAs() {
  auto* const surface = VyrAs<Kind>(basicSurface_);
  if (!surface) ThrowInvalidInput();
  return surface;
}

VyrPlane* VyrTopOpFace::GetPlane() {
  return GetSurfaceAs<VyrPlane>();
}

VyrCylinder* VyrTopOpFace::GetCylinder() {
  return GetSurfaceAs<VyrCylinder>();
}

VyrCone* VyrTopOpFace::GetCone() {
  return GetSurfaceAs<VyrCone>();
}

VyrSphere* VyrTopOpFace::GetSphere() {
  return GetSurfaceAs<VyrSphere>();
}

VyrTorus* VyrTopOpFace::GetTorus() {
  return GetSurfaceAs<VyrTorus>();
}

// Gives 1 for a surface closed in neither direction, 2 for U only, 3 for V only and 4 for both:
// closed in V alone is 1 + 0 + 2 = 3. The value 0 means not yet known and stays when the surface
// is missing, so a later call tries again.
int VyrTopOpFace::GetClosureKind() {
  if (closureKind_ == 0 && !VyrIsMissing({surface_})) {
    closureKind_ = 1 + surface_->IsClosedU() + 2 * surface_->IsClosedV();
  }
  return closureKind_;
}

bool VyrTopOpFace::IsNotOfKind1() {
  return GetClosureKind() > 1;
}

bool VyrTopOpFace::IsOfKind2Or4() {
  return GetClosureKind() == 2 || IsOfKind4();
}

bool VyrTopOpFace::IsOfKind3Or4() {
  return GetClosureKind() == 3 || IsOfKind4();
}

bool VyrTopOpFace::IsOfKind4() {
  return GetClosureKind() == 4;
}

// ---- Output

void VyrTopOpFace::Dump() {
  dumpLevel_ = GetDumpLevel();
  VyrTopOpDump out(dumpLevel_, GetDumpStream());
  if (!out) return;
  out << "\n\n---------------------- Dump VyrTopOpFace ----------------------"
      << "\n  tag objet   : " << GetTag() << "\n  tag VyrFace : " << face_->GetTag();
  // A file gets the surface from level 12 on, with tag 0 when there is none; other output gets it
  // from level 2 on, and only if there is one.
  const bool showsSurface = out.IsFile() ? dumpLevel_ >= 12 : dumpLevel_ >= 2 && surface_;
  if (showsSurface) out << "\n  _Surf       : " << (surface_ ? surface_->GetTag() : 0);
}

void VyrTopOpFace::DumpShort() {
  VyrTopOpDump(dumpLevel_, GetDumpStream()) << "\n Face[" << face_->GetTag() << "]";
}
