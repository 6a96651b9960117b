// The heal objects around a vertex, its smooth sectors and loop corners, and its parameters on its faces.
#include <algorithm>

#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrShell.h"
#include "VyrTopData.h"
#include "VyrTopHealCasts.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealLoopCorner.h"
#include "VyrTopHealSmoothSector.h"
#include "VyrTopHealVertex.h"
#include "VyrTopTools.h"

// Builds and keeps what surrounds a vertex: cells become heal edges and faces, the ring they form
// is cut into smooth sectors, and loop corners are made between neighbouring edges. Much of this
// rests on the radial order, in which a face lies between the edge of its own position and the
// next one. GenerateSmoothSectors orders the ring itself when needed, whereas making loop corners
// throws without the order, apart from its early exits. The parameters on faces follow the
// positions in faces_, so they lose their meaning if that list is changed.
VyrShell* VyrTopHealVertex::GetShell() {
  VyrShell* const shell = HasImposedShell() ? VyrGetHealContainer(this)->GetShell() : shell_;
  if (!shell) VyrKronull();
  return shell;
}

bool VyrTopHealVertex::HasImposedShell() const {
  return VyrGetHealContainer(this)->HasShell();
}

void VyrTopHealVertex::SetShell(VyrShell* shell) {
  if (VyrIsMissing({shell})) return;
  // The shell can be given again but not exchanged for another one, as the neighbours found on it
  // would no longer fit.
  if (shell_ && shell_ != shell) ThrowInvalidInput();
  shell_ = shell;
}

void VyrTopHealVertex::ConvertEdges(const VyrListPtrVyrCell& cells, VyrListPtrVyrTopOpEdge& edges) {
  edges.RemoveAll();
  if (stateForCreation_ < VyrTopHealFree || stateForCreation_ > VyrTopHealNtrl) ThrowBadTopology();
  VyrTopHealContainer* const container = VyrGetHealContainer(this);
  // A shell held by the container takes precedence, and the new objects then get none of their
  // own.
  VyrShell* const ownShell = container->HasShell() ? nullptr : shell_;
  for (VyrCell* const cell : cells) {
    auto* const edgeCell = static_cast<VyrEdge*>(cell);
    VyrVertex *start = nullptr, *end = nullptr;
    edgeCell->GetVertices(start, end);
    // With one vertex at both ends it could not be told which end belongs here, so a closed edge
    // is refused.
    if (start == end) {
      VyrKroOutput::GetOut() << "\nError - pb near Vertex " << GetVertex()->GetTag() << "\n";
      ThrowBadTopology();
    }
    const bool isStart = start == GetVertex();
    if (!isStart && end != GetVertex()) ThrowBadTopology();

    VyrTopHealEdge* const edge = container->GetOrCreateHealEdge(edgeCell, stateForCreation_, ownShell);
    edges.Append(edge);
    isStart ? edge->SetStartVertex(this, true) : edge->SetEndVertex(this, true);
    // The far end is created on demand, so that an edge leaves this loop with both its vertices.
    if (isStart ? !edge->HasEndVertex() : !edge->HasStartVertex()) {
      VyrTopHealVertex* const other =
          container->GetOrCreateHealVertex(isStart ? end : start, stateForCreation_, nullptr, ownShell);
      isStart ? edge->SetEndVertex(other, true) : edge->SetStartVertex(other, true);
      // The link is needed both ways: the edge knows the vertex, and the vertex lists the edge
      // once.
      if (!other->HasEdge(edge)) other->AddEdge(edge);
    }

    VyrFace* faces[2] = {};
    VyrTopTools::GetBnddFacesOnShell(edgeCell, GetShell(), GetBody(), faces, 2);
    // An edge without a face on the shell stays in the list but gets no faces.
    if (VyrIsMissing({faces[0]})) continue;
    // One face alone makes the second null, as for an edge at a border of the shell.
    edge->SetFaces(container->GetOrCreateHealFace(faces[0]),
                   faces[1] ? container->GetOrCreateHealFace(faces[1]) : nullptr);
  }
}

void VyrTopHealVertex::ConvertFaces(const VyrListPtrVyrCell& cells, VyrListPtrVyrTopOpFace& faces) {
  faces.RemoveAll();
  for (VyrCell* const cell : cells) {
    faces.Append(VyrGetHealContainer(this)->GetOrCreateHealFace(static_cast<VyrFace*>(cell)));
  }
}

// Compares the stored edges with those a radial iterator meets on the shell. True needs input
// poecs on the edges, a shell in the container and equal counts; the check also replaces
// radialIterator_ and uses it up.
bool VyrTopHealVertex::TestAllEdges() {
  for (VyrTopHealEdge* const edge : GetHealEdges()) {
    if (!edge->HasInputPoecAtVertex(this)) return false;
  }
  if (!HasImposedShell()) return false;
  VyrTopData data(GetSoftwareConfiguration());
  radialIterator_.reset(GetVertex()->CreateRadialIterator(GetShell(), &data));
  if (VyrIsMissing({radialIterator_.get()})) return false;
  int nbEdges = 0;
  while (const VyrCell* const cell = radialIterator_->Next()) nbEdges += cell->GetDimension() == 1;
  return nbEdges == edges_.Size();
}

void VyrTopHealVertex::EnsureRadialOrder() {
  if (IsSimplified() || IsUnsolved() || IsOrdered()) return;
  // ConvertEdges passes this state on to the objects it creates and throws outside its range, so
  // it is set before the ordering starts.
  stateForCreation_ = VyrTopHealNtrl;
  Order();
}

void VyrTopHealVertex::SortRadiallyForCrt() {
  if (run_.crt == 0) ThrowInvalidInput();
  if (IsOrdered()) return;
  stateForCreation_ = VyrTopHealNtrl;
  Order();
}

VyrTopHealEdge* VyrTopHealVertex::NextHealEdge(VyrTopHealFace** face, VyrTopHealEdge** following) {
  VyrTopOpFace* faceObject = nullptr;
  VyrTopOpEdge* followingObject = nullptr;
  // An output that the caller did not ask for is passed on as null, and the others are cast on
  // return.
  VyrTopOpEdge* const edge = NextEdge(face ? &faceObject : nullptr, following ? &followingObject : nullptr);
  if (face) *face = faceObject ? VyrCastToStdHealObject(faceObject) : nullptr;
  if (following) *following = followingObject ? VyrCastToHealObject(followingObject) : nullptr;
  return edge ? VyrCastToHealObject(edge) : nullptr;
}

// ---- Smooth sectors

void VyrTopHealVertex::GenerateSmoothSectors() {
  // Sectors are appended, so a second run on the same vertex would double them.
  if (smoothSectors_.Size() != 0) ThrowBadTopology();
  if (IsAtLevel(VyrKroVersionLevel_TopHeal_R24SP1)) takesSecondPass_ = true;
  if (!IsOrdered()) Order();
  const bool isOpen = IsFreeLinked();
  const auto isBorder = [](VyrTopOpEdge* edge) { return edge->IsFreeBorder(); };
  if (isOpen && std::count_if(edges_.begin(), edges_.end(), isBorder) != 2) ThrowBadTopology();
  // A closed ring has as many edges as faces, an open one has one edge more: four faces go with
  // five edges.
  if (edges_.Size() != faces_.Size() + isOpen) ThrowBadTopology();

  // A sector ends where a sharp edge or a border stands, or where the way round is complete.
  const bool isOneSector = IsLocallyFullSmooth();
  const auto endsSector = [&](VyrTopOpEdge* edge) {
    return !isOneSector && (edge->IsFreeBorder() || !IsEdgeLocallySmooth(edge));
  };
  // The walk starts at the first edge. If that one were smooth in a mixed ring, the sector around
  // it would be cut into a first and a last half.
  if (!isOneSector && !endsSector(edges_[1])) ThrowBadTopology();
  VyrListPtrVyrTopOpEdge edges{edges_[1]};
  VyrListPtrVyrTopOpFace faces;
  for (int i = 1; i <= faces_.Size(); ++i) {
    VyrTopOpEdge* const next = edges_[i < edges_.Size() ? i + 1 : 1];
    faces.Append(faces_[i]);
    edges.Append(next);
    // Take a closed ring of four edges with 1 and 3 sharp. The first sector gets edges 1, 2, 3 and
    // faces 1, 2; the second gets edges 3, 4, 1 and faces 3, 4. The last face closes a sector
    // whatever edge follows.
    if (i < faces_.Size() && !endsSector(next)) continue;
    smoothSectors_.Append(VyrGetHealContainer(this)->CreateSmoothSector(this, edges, faces));
    // The edge that ends a sector also begins the next one, so neighbouring sectors share it.
    edges = {next};
    faces.RemoveAll();
  }
}

// ---- Loop corners

void VyrTopHealVertex::GenLoopCorners(VyrTopHealEdge* edge) {
  if (VyrIsMissing({edge}) || IsSimplified() || IsUnsolved() || AllEdgesHaveInputPoec()) return;
  if (run_.flexibleMode && IsAtLevel(VyrKroVersionLevel_FlexPlus_R26SP3_FreeBorder)) {
    // The answer is kept after the first call, so poecs healed later do not change it here.
    if (!answers_.allHaveHealedPoec) {
      if (!IsComplete()) ThrowBadTopology();
      const VyrListPtrVyrTopHealEdge edges = GetHealEdges();
      answers_.allHaveHealedPoec = std::all_of(
          edges.begin(), edges.end(), [this](VyrTopHealEdge* around) { return around->HasHealedPoecAtVertex(this); });
    }
    if (*answers_.allHaveHealedPoec) return CheckTwoEdgePoecs();
  }
  if (edge->IsFreeBorder()) {
    GenLoopCornerAtBorderEdge(edge);
    return;
  }
  if (!IsOrdered()) ThrowBadTopology();

  VyrTopHealEdge* const neighbours[2] = {GetPreviousHealEdge(edge), GetNextHealEdge(edge)};
  VyrTopOpFace* faces[2] = {};
  // With two edges at the vertex, the same neighbour stands on both sides, and the two common
  // faces tell the two corners apart.
  if (neighbours[0] == neighbours[1]) {
    VyrListPtrVyrTopOpFace common;
    if (edge->GetCommonFaces(neighbours[0], common) == 0 || common.Size() != 2) ThrowBadTopology();
    faces[0] = common[1], faces[1] = common[2];
  } else {
    // Two faces may have two edges in common here, where one of them comes to the vertex twice.
    const int first = edge->GetNbCommonFaces(neighbours[0]) == 1 ? 0 : 1;
    faces[first] = edge->GetCommonFace(neighbours[first]);
    faces[1 - first] = edge->GetOtherFace(faces[first]);
  }
  // Where only edges that go end beside it, nothing else tells its end.
  const bool isAlone = run_.flexibleMode && run_.crt == 0 && neighbours[0]->IsVanished() && neighbours[1]->IsVanished();
  if (isAlone) return edge->EndBesideFormerPlace(this);
  for (int i = 0; i < 2; ++i) {
    VyrTopHealEdge* const neighbour = neighbours[i];
    // A neighbour that has vanished or is unsolved forms no corner with the edge; the other side
    // is still treated.
    if (VyrIsMissing({neighbour, faces[i]}) || neighbour->IsVanished() || neighbour->IsUnsolved()) continue;
    VyrTopHealFace* const face = VyrCastToStdHealObject(faces[i]);
    const bool isMerged =
        remodelling_ == Remodelling::kFaceReplaced && (edge->GetReplacingEdge() || neighbour->GetReplacingEdge());
    if (isMerged && (face->HasCrtEdge(edge) || face->HasCrtEdge(neighbour))) continue;
    VyrGetHealContainer(this)->GetOrCreateLoopCorner(this, neighbour, edge, face);
  }
}

VyrTopHealLoopCorner* VyrTopHealVertex::GenLoopCornerAtBorderEdge(VyrTopHealEdge* edge) {
  if (VyrIsMissing({edge})) return nullptr;
  if (!edge->GetHealFreeBorders() || !IsOrdered()) ThrowBadTopology();
  VyrTopHealEdge* const previous = GetPreviousHealEdge(edge);
  VyrTopHealEdge* const next = GetNextHealEdge(edge);
  VyrTopHealEdge* partner = nullptr;
  // When exactly one neighbour is a border, it lies across the opening, so the corner is formed
  // with the other one.
  if (previous->IsFreeBorder() != next->IsFreeBorder()) {
    partner = previous->IsFreeBorder() ? next : previous;
  } else if (!previous->IsFreeBorder()) {
    ThrowBadTopology();
  } else if (previous == next) {
    partner = previous;
  } else {
    bool done = false;
    if (ResolveFourBorderEdges(done)) ThrowBadTopology();
    VyrListPtrVyrTopOpEdge onFace;
    GetEdgesOfFace(edge->GetFace1(), onFace);
    // With borders on both sides, the partner is the second edge on the edge's own face; the face
    // must therefore hold exactly these two here.
    if (onFace.Size() != 2 || !onFace.Locate(edge)) ThrowBadTopology();
    partner = VyrCastToHealObject(onFace[onFace[1] == edge ? 2 : 1]);
    if (!partner->IsFreeBorder()) ThrowBadTopology();
  }
  VyrTopHealFace* const face = VyrCastToStdHealObject(edge->GetCommonFace(partner));
  return VyrGetHealContainer(this)->GetOrCreateLoopCorner(this, partner, edge, face);
}

bool VyrTopHealVertex::GetLoopCornerBarycenter(VyrMathPoint& point) {
  VyrMathVector sum;
  int count = 0;
  for (VyrTopOpLoopCorner* const corner : loopCorners_) {
    VyrTopHealLoopCorner* const healed = VyrCastToHealLoopCorner(corner);
    // Corners with a pending case are left out, so their mid points do not shift the mean.
    if (!healed || healed->GetPendingCase() != 0) continue;
    VyrMathPoint at;
    healed->GetMidPoint(at);
    sum += at - VyrMathO;
    ++count;
  }
  // Without a usable corner the point is set to the origin, and the false result tells the caller
  // not to use it.
  point = count ? VyrMathO + sum / count : VyrMathO;
  return count != 0;
}

// ---- Parameters on the faces

void VyrTopHealVertex::AddSurParamOnFace(VyrTopOpFace* face, const VyrSurParam& param) {
  // Position 0 stands for a refusal: the face is unknown, the ring is incomplete, or the vertex is
  // non-manifold.
  const int position = IsComplete() && !IsNonManifold() ? faces_.Locate(face) : 0;
  if (!position) ThrowInvalidInput();
  // Four faces give eight slots. Repeating this with the same faces keeps the stored values.
  surParamsOnFaces_.resize(2 * faces_.Size());
  std::optional<VyrSurParam>* const places = &surParamsOnFaces_[2 * (position - 1)];
  // A face takes two parameters; a third would have to overwrite one.
  if (places[0] && places[1]) ThrowInvalidInput();
  places[places[0] ? 1 : 0] = param;
}

int VyrTopHealVertex::GetNbSurParamsOnFace(VyrTopOpFace* face) {
  if (VyrIsMissing({face})) return 0;
  const int position = faces_.Locate(face);
  if (!position) ThrowInvalidInput();
  if (surParamsOnFaces_.empty()) return 0;
  const std::optional<VyrSurParam>* const places = &surParamsOnFaces_[2 * (position - 1)];
  return places[0].has_value() + places[1].has_value();
}

void VyrTopHealVertex::GetSurParamOnFace(VyrTopOpFace* face, int rank, const VyrSurParam*& param) {
  // Position 3 with rank 2 gives place 5. For an unknown face the value wraps round, but the test
  // below refuses it before it is used as an index.
  const size_t place = 2 * (faces_.Locate(face) - 1) + rank - 1;
  if (!IsComplete() || !IsFaceOf(face) || rank < 1 || rank > 2 || place >= surParamsOnFaces_.size()) {
    ThrowInvalidInput();
  }
  // The pointer leads into the list itself and does not outlive ClearSurParams; a free slot gives
  // null.
  param = surParamsOnFaces_[place] ? &*surParamsOnFaces_[place] : nullptr;
}

void VyrTopHealVertex::ClearSurParams() {
  surParamsOnFaces_.clear();
}

void VyrTopHealVertex::SendSurParamsToEdges() {
  const auto getParam = [this](VyrTopOpFace* face) -> const VyrSurParam& {
    const int position = faces_.Locate(face);
    // surParams_ holds one value per face, unlike the pairs in surParamsOnFaces_, so the position
    // is just lowered by one.
    if (!position || position > static_cast<int>(surParams_.size())) ThrowBadTopology();
    return surParams_[position - 1];
  };
  for (VyrTopHealEdge* const edge : GetHealEdges()) {
    VyrTopOpFace* const first = edge->GetFace1();
    // A border has a single face, which is then given for both sides with the same parameter.
    VyrTopOpFace* const second = edge->IsFreeBorder() ? first : edge->GetFace2();
    GiveGuide(edge, first, getParam(first), second, getParam(second));
  }
}

void VyrTopHealVertex::AddExternalInfos() {
  if (!run_.flexibleMode || isoParametricLevel_ == 1) return;
  // The reset comes before the test for completeness, so an incomplete vertex ends at 0 and not at
  // an older value. A level of 1 is kept.
  isoParametricLevel_ = 0;
  if (!IsComplete()) return;
  const VyrListPtrVyrTopHealFace faces = GetHealFaces();
  const bool isFixed = std::any_of(faces.begin(), faces.end(), [](VyrTopHealFace* face) {
    return face->IsFlexible() && face->GetIsoParametricLevel() != 2;
  });
  // One flexible face with a level other than 2 is enough to hold the vertex at 0. Without
  // flexible faces the result is 2.
  isoParametricLevel_ = isFixed ? 0 : 2;
}
