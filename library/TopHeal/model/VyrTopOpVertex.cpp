/*
 * Keeps the edges and faces around a vertex and answers how they follow each other, which edges
 * are smooth, sharp or free, and whether the vertex is a pole of a face. Complete collects the
 * cells by a radial walk and turns them into objects; Order calls it, picks a start and walks
 * again to sort them. The neighbour queries need that order, while classifying the whole vertex
 * needs only completeness. Classification results are cached with -1 for unknown, so a change in
 * the set of edges has to be followed by ForgetAnswers.
 */
#include "VyrTopOpVertex.h"

#include "TopoUtilitiesForLight.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCone.h"
#include "VyrIsMissing.h"
#include "VyrShell.h"
#include "VyrSphere.h"
#include "VyrSurface.h"
#include "VyrTopData.h"
#include "VyrTopHealUtilities.h"
#include "VyrTopOpContainer.h"
#include "VyrTopOpDump.h"
#include "VyrTopOpEdge.h"
#include "VyrTopOpFace.h"
#include "VyrTopOpLoopCorner.h"
#include "VyrTopOpSmoothSector.h"
#include "VyrTopTools.h"

namespace {
// One step round a list, from the last entry to the first one.
template <class T>
T* GetBeside(const VyrListPtr<T>& list, int position, int step) {
  // The size is added before the remainder because % keeps a negative sign: among 4 entries,
  // position 1 with step -1 gives 1 + (0 - 1 + 4) % 4 = 4, and position 4 with step 1 gives 1.
  return list[1 + (position - 1 + step + list.Size()) % list.Size()];
}

// Both faces of the edge are among the two.
bool IsBetween(VyrTopOpEdge* edge, const VyrTopOpFace* first, const VyrTopOpFace* second) {
  const VyrTopOpFace* const face1 = edge->GetFace1();
  const VyrTopOpFace* const face2 = edge->GetFace2();
  return (face1 == first && face2 == second) || (face1 == second && face2 == first);
}

void SortCell(VyrCell* cell, VyrListPtrVyrCell& edges, VyrListPtrVyrCell& faces) {
  (cell->GetDimension() == 1 ? edges : faces).Append(cell);
}
}  // namespace

VyrTopOpVertex::VyrTopOpVertex(VyrVertex* vertex, VyrTopOpContainer* container)
    : VyrTopOpObject(container), vertex_(vertex), point_(vertex ? vertex->GetPoint() : nullptr) {
  SetType(VyrTopOpVertexType);
  if (!point_) VyrKronull();
}

VyrTopOpVertex::~VyrTopOpVertex() = default;

bool VyrTopOpVertex::HasImposedShell() const {
  VyrKronull();
  return false;
}

void VyrTopOpVertex::SetShell(VyrShell*) {
  ThrowBadTopology();
}

void VyrTopOpVertex::GetSmoothSectors(VyrListPtrVyrTopOpSmoothSector& sectors) {
  sectors = smoothSectors_;
}

void VyrTopOpVertex::GetLoopCorners(VyrListPtrVyrTopOpLoopCorner& corners) {
  corners = loopCorners_;
}

void VyrTopOpVertex::GenerateSmoothSectors() {
  ThrowBadTopology();
}

// This body only throws, as do ConvertFaces and SetShell. Complete depends on the conversion, so a
// vertex that is to be completed needs a class with its own version.
void VyrTopOpVertex::ConvertEdges(const VyrListPtrVyrCell&, VyrListPtrVyrTopOpEdge&) {
  ThrowBadTopology();
}

void VyrTopOpVertex::ConvertFaces(const VyrListPtrVyrCell&, VyrListPtrVyrTopOpFace&) {
  ThrowBadTopology();
}

// A result of true means failure: GetOpenStart and OrderAtCorner throw on it. This version
// therefore refuses the cases in which they ask.
bool VyrTopOpVertex::ResolveFourBorderEdges(bool& done) {
  done = false;
  return true;
}

// ---- The cells around the vertex

// Only within the shell where one is given: elsewhere an edge of two shells may be told as one of the other shell.
void VyrTopOpVertex::StartRadialWalk(VyrShell* shell) {
  VyrTopData data(GetSoftwareConfiguration());
  VyrTopology* const within = shell ? static_cast<VyrTopology*>(shell) : GetBody();
  radialIterator_.reset(vertex_->CreateRadialIterator(within, &data));
  if (!radialIterator_) ThrowBadTopology();
}

void VyrTopOpVertex::Complete() {
  // hasShellConflict_ is request and answer in one. Set before the call, it makes a second shell
  // end the walk with the flag set again and the vertex left incomplete; unset, a second shell
  // throws. It is cleared here even if the vertex is complete already.
  const bool isTolerant = std::exchange(hasShellConflict_, false);
  if (isComplete_) return;
  // An early return or a throw during the collection leaves both lists empty, as the new objects
  // are stored only after the last check.
  edges_.RemoveAll();
  faces_.RemoveAll();

  const bool isImposed = HasImposedShell();
  VyrShell* const imposed = isImposed ? GetShell() : nullptr;
  if (isImposed && VyrIsMissing({imposed})) return;
  StartRadialWalk(imposed);
  VyrListPtrVyrCell edgeCells, faceCells;
  VyrShell* met = nullptr;
  VyrDomain* domain = nullptr;
  while (VyrCell* const cell = radialIterator_->Next(&domain)) {
    if (auto* const shell = VyrAs<VyrShell>(domain)) {
      if (met && met != shell) {
        if (!isTolerant) ThrowBadTopology();
        hasShellConflict_ = true;
        return;
      }
      met = shell;
    }
    SortCell(cell, edgeCells, faceCells);
  }
  if (!isImposed) SetShell(met);
  if (edgeCells.Size() < 2 || faceCells.Size() < 1) ThrowBadTopology();

  VyrListPtrVyrTopOpFace faces;
  VyrListPtrVyrTopOpEdge edges;
  ConvertFaces(faceCells, faces);
  ConvertEdges(edgeCells, edges);
  if (faces.Size() != faceCells.Size() || edges.Size() != edgeCells.Size()) ThrowBadTopology();
  edges_ = edges;
  faces_ = faces;
  ForgetAnswers();
  isComplete_ = true;
  isReady_ = true;
}

void VyrTopOpVertex::Order() {
  if (isOrdered_ || VyrIsMissing({GetContainer(), vertex_.get()})) return;
  if (isComplete_ && (edges_.Size() == 0 || faces_.Size() == 0)) ThrowBadTopology();
  Complete();
  // A closed vertex has as many edges as faces, an open one has more: 3 faces between two free
  // borders have 4 edges. IsFreeLinked tells the same from the edges themselves, and throws if
  // Complete came back without completing.
  const bool isOpen = edges_.Size() != faces_.Size();
  if (isOpen != IsFreeLinked() || edges_.Size() < faces_.Size()) ThrowBadTopology();

  VyrEdge* startEdge = nullptr;
  VyrFace* startFace = nullptr;
  if (isOpen) {
    bool done = false;
    GetOpenStart(startEdge, startFace, done);
    if (done) return;
  } else {
    startEdge = GetInitEdge();
    startFace = startEdge ? GetInitFace(startEdge) : nullptr;
  }
  if (isOrdered_ || VyrIsMissing({startEdge, startFace})) return;

  StartRadialWalk(GetShell());
  // Starting at this edge and face fixes the direction of the walk, so that faces_[i] lies between
  // edges_[i] and edges_[i + 1]. NextEdge and GetCommonEdge build on these places.
  radialIterator_->StartAt(startEdge, startFace);
  VyrListPtrVyrCell edgeCells, faceCells;
  while (VyrCell* const cell = radialIterator_->Next()) SortCell(cell, edgeCells, faceCells);
  TakeObjects(edgeCells, edges_);
  TakeObjects(faceCells, faces_);
  isOrdered_ = true;
}

// The cast is unchecked: the cells have to be of the kind that T stands for, which SortCell
// provides by dimension. The target list is replaced only once all cells have their object.
template <class T>
void VyrTopOpVertex::TakeObjects(const VyrListPtrVyrCell& cells, VyrListPtr<T>& objects) {
  VyrListPtr<T> found;
  for (VyrCell* const cell : cells) {
    VyrTopOpObject* const object = GetContainer()->GetObjectOfCell(cell);
    if (!object) ThrowBadTopology();
    found.Append(static_cast<T*>(object));
  }
  if (found.Size() == 0) ThrowBadTopology();
  objects = found;
}

// Prefers the first edge that is sharp here and whose faces keep their surfaces. Sharp edges
// beside a replaced surface are taken only in the second pass, if that is allowed, and the first
// edge serves when nothing fits. Given a smooth edge, a sharp replaced one and a sharp plain one,
// the third is chosen; without the third, it is the second or the first, depending on
// takesSecondPass_.
VyrEdge* VyrTopOpVertex::GetInitEdge() {
  if (edges_.Size() == 0) ThrowBadTopology();
  const auto isReplaced = [](VyrTopOpEdge* edge) {
    return edge->GetFace1()->HasReplacedSurface() || edge->GetFace2()->HasReplacedSurface();
  };
  bool isAnyReplaced = false;
  for (VyrTopOpEdge* const edge : edges_) {
    if (edge->IsNonManifold()) ThrowBadTopology();
    if (edge->IsFreeBorder()) continue;
    if (VyrIsMissing({edge->GetFace1(), edge->GetFace2()})) return nullptr;
    if (isReplaced(edge)) {
      isAnyReplaced = true;
    } else if (!IsEdgeLocallySmooth(edge)) {
      return edge->GetEdge();
    }
  }
  if (takesSecondPass_ && isAnyReplaced) {
    for (VyrTopOpEdge* const edge : edges_) {
      if (!edge->IsFreeBorder() && isReplaced(edge) && !IsEdgeLocallySmooth(edge)) return edge->GetEdge();
    }
  }
  return edges_[1]->GetEdge();
}

// Takes the face in which the edge comes before its neighbour at this vertex, so the direction of
// the walk follows from the orientation of the faces. A face whose loop has just these two edges
// can't decide, as each follows the other, and is used only when no face gives a clear answer.
VyrFace* VyrTopOpVertex::GetInitFace(VyrEdge* edge) {
  VyrFace* faces[2] = {};
  const int count = VyrTopTools::GetBnddFacesOnShell(edge, GetShell(), GetBody(), faces, 2);
  if (count < 2 || !faces[0] || !faces[1]) ThrowBadTopology();
  bool isLoopOfTwo[2] = {};
  for (int i = 0; i < 2; ++i) {
    VyrEdge* const beside = GetAdjEdge(edge, vertex_.get(), faces[i], 1);
    if (GetFirstEdgeInFace(edge, beside, faces[i], isLoopOfTwo[i]) == edge && !isLoopOfTwo[i]) return faces[i];
  }
  if (!isLoopOfTwo[0] && !isLoopOfTwo[1]) {
    VyrKroOutput::GetOut() << "\nVyrTopOpVertex::GetInitFace - Fatal Error - Input model is invalid near Vertex "
                           << vertex_->GetTag() << "\n";
    ThrowBadTopology();
  }
  return faces[isLoopOfTwo[0] ? 0 : 1];
}

VyrEdge* VyrTopOpVertex::GetFirstEdgeInFace(VyrEdge* first, VyrEdge* second, VyrFace* face, bool& isLoopOfTwo) {
  isLoopOfTwo = false;
  VyrShell* const shell = GetShell();
  if (VyrIsMissing({first, second, face, shell})) return nullptr;
  if (first == second) ThrowBadTopology();
  // Each edge is asked for its neighbour on its own side in the face. If both name the other, the
  // loop consists of these two edges.
  const bool secondFollows = face->GetNeighbourEdge(first, first->GetSideInFace(face)) == second;
  const bool firstFollows = face->GetNeighbourEdge(second, second->GetSideInFace(face)) == first;
  if (!secondFollows && !firstFollows) ThrowBadTopology();
  isLoopOfTwo = secondFollows && firstFollows;
  short orientation = 1;
  if (!shell->GetPosition(face, &orientation)) ThrowBadTopology();
  // A face used reversed in the shell (-1) swaps the result. If second follows first, orientation
  // 1 gives first and -1 gives second; if only first follows second, it is the other way round.
  return secondFollows == (orientation != -1) ? first : second;
}

VyrFace* VyrTopOpVertex::GetSingleFaceOfEdge(VyrEdge* edge) {
  VyrFace* faces[2] = {};
  if (VyrTopTools::GetBnddFacesOnShell(edge, GetShell(), GetBody(), faces, 2) != 1) ThrowBadTopology();
  return faces[0];
}

void VyrTopOpVertex::GetOpenStart(VyrEdge*& edge, VyrFace*& face, bool& done) {
  edge = nullptr;
  face = nullptr;
  done = false;
  VyrListPtrVyrTopOpEdge borders;
  for (VyrTopOpEdge* const around : edges_) {
    if (around->IsFreeBorder()) borders.Append(around);
  }
  if (borders.Size() != 2 && borders.Size() != 4) ThrowBadTopology();
  if (borders.Size() == 4) {
    if (ResolveFourBorderEdges(done)) ThrowBadTopology();
    if (done) {
      isOrdered_ = true;
      return;
    }
    // Four borders that are neither refused nor settled: the start is sought among the first two,
    // and the flag makes NextEdge refuse requests for faces or following edges.
    isOpenWithFourBorders_ = true;
  }

  VyrEdge* const ends[2] = {borders[1]->GetEdge(), borders[2]->GetEdge()};
  VyrFace* const faces[2] = {GetSingleFaceOfEdge(ends[0]), GetSingleFaceOfEdge(ends[1])};
  if (!isOpenWithFourBorders_ && faces[0] == faces[1]) {
    OrderAtCorner(borders, faces[0]);
    done = true;
    return;
  }
  bool isLoopOfTwo[2] = {};
  int start = -1;
  for (int i = 0; i < 2 && start < 0; ++i) {
    VyrEdge* const beside = GetAdjEdge(ends[i], vertex_.get(), faces[i], 1);
    if (GetFirstEdgeInFace(ends[i], beside, faces[i], isLoopOfTwo[i]) == ends[i] && !isLoopOfTwo[i]) start = i;
  }
  // Neither end was decisive, so an end whose face has a loop of two edges will do; without one
  // the topology is bad.
  if (start < 0) start = isLoopOfTwo[0] ? 0 : isLoopOfTwo[1] ? 1 : -1;
  if (start < 0) ThrowBadTopology();
  edge = ends[start];
  face = faces[start];
}

// Orders a single face between two free edges without a walk: the edge that comes first in the
// face goes in front. A loop of two edges has no clear first, so ResolveFourBorderEdges has to
// agree before the result is used.
void VyrTopOpVertex::OrderAtCorner(const VyrListPtrVyrTopOpEdge& borders, VyrFace* face) {
  if (edges_.Size() != 2 || faces_.Size() != 1) ThrowBadTopology();
  bool isLoopOfTwo = false, unused = false;
  const VyrEdge* const first = GetFirstEdgeInFace(borders[1]->GetEdge(), borders[2]->GetEdge(), face, isLoopOfTwo);
  if (isLoopOfTwo && ResolveFourBorderEdges(unused)) ThrowBadTopology();
  const bool keepsOrder = borders[1]->GetEdge() == first;
  edges_ = {borders[keepsOrder ? 1 : 2], borders[keepsOrder ? 2 : 1]};
  isOrdered_ = true;
}

// ---- Neighbours

VyrTopOpEdge* VyrTopOpVertex::NextEdge(VyrTopOpFace** face, VyrTopOpEdge** following) {
  if (face) *face = nullptr;
  if (following) *following = nullptr;
  const bool asksMore = face || following;
  const int nbEdges = edges_.Size(), nbFaces = faces_.Size();
  if (!isComplete_ || (asksMore && (isOpenWithFourBorders_ || !isOrdered_))) ThrowBadTopology();
  if (nbEdges < 2 && !IsWire()) ThrowBadTopology();
  if (isOrdered_ && ((nbFaces < 1 && !IsWire()) || (nbFaces > nbEdges && !IsNonManifold()))) ThrowBadTopology();

  ++position_;
  if (position_ < 1 || position_ > nbEdges) return nullptr;
  if (isOrdered_ && position_ <= nbFaces) {
    if (face) *face = faces_[position_];
    if (following) *following = edges_[position_ < nbEdges ? position_ + 1 : 1];
  } else if (isOrdered_ && position_ != nbEdges && !isOpenWithFourBorders_ && !IsWire()) {
    ThrowBadTopology();
  }
  return edges_[position_];
}

// The list closes on itself even at an open vertex, so the edge before the first one is the last
// one.
VyrTopOpEdge* VyrTopOpVertex::GetPreviousEdge(VyrTopOpEdge* edge) {
  return GetBeside(edges_, FindOrdered(edges_, edge), -1);
}

VyrTopOpEdge* VyrTopOpVertex::GetNextEdge(VyrTopOpEdge* edge) {
  return GetBeside(edges_, FindOrdered(edges_, edge), 1);
}

VyrTopOpFace* VyrTopOpVertex::GetPreviousFace(VyrTopOpFace* face) {
  return GetBeside(faces_, FindOrdered(faces_, face), -1);
}

VyrTopOpFace* VyrTopOpVertex::GetNextFace(VyrTopOpFace* face) {
  return GetBeside(faces_, FindOrdered(faces_, face), 1);
}

template <class T>
int VyrTopOpVertex::FindOrdered(const VyrListPtr<T>& list, const T* object) {
  const int position = IsOrdered() ? list.Locate(object) : 0;
  if (!position) ThrowBadTopology();
  return position;
}

// Finds the one other edge here between the same two faces, as when two faces meet along two edges
// at the vertex. None gives null, and more than one throws.
VyrTopOpEdge* VyrTopOpVertex::GetTwinEdge(VyrTopOpEdge* edge, VyrTopOpFace* first, VyrTopOpFace* second) {
  if (VyrIsMissing({edge, first, second})) return nullptr;
  if (!isComplete_ || IsNonManifold() || edge->IsFreeBorder() || first == second || !IsBetween(edge, first, second)) {
    ThrowBadTopology();
  }
  VyrTopOpEdge* twin = nullptr;
  for (VyrTopOpEdge* const other : edges_) {
    if (other == edge || other->IsFreeBorder() || !IsBetween(other, first, second)) continue;
    if (twin) ThrowBadTopology();
    twin = other;
  }
  return twin;
}

// Of the two neighbours, the one on the face is wanted. Both may lie on it only if they are the
// same edge, as at a vertex with 2 edges; two different ones or none throw.
VyrTopOpEdge* VyrTopOpVertex::GetAdjacentEdgeOnFace(VyrTopOpEdge* edge, VyrTopOpFace* face) {
  VyrTopOpEdge* const previous = GetPreviousEdge(edge);
  VyrTopOpEdge* const next = GetNextEdge(edge);
  const bool previousIsOnFace = previous->IsFaceOf(face), nextIsOnFace = next->IsFaceOf(face);
  if (previousIsOnFace != nextIsOnFace) return previousIsOnFace ? previous : next;
  if (!nextIsOnFace || previous != next) ThrowBadTopology();
  return next;
}

VyrTopOpEdge* VyrTopOpVertex::GetCommonEdge(VyrTopOpFace* first, VyrTopOpFace* second) {
  if (first == second) ThrowBadTopology();
  // In the order kept here, edge i lies between face i - 1 and face i, so a common edge has the
  // place of one of the two faces. For faces 1 and 3 of a closed ring of 3, edge 1 joins them and
  // is found at the first try; faces that aren't neighbours give null.
  const int positions[2] = {FindOrdered(faces_, first), FindOrdered(faces_, second)};
  for (const int position : positions) {
    if (position > edges_.Size()) ThrowBadTopology();
    VyrTopOpEdge* const edge = edges_[position];
    if (!edge->IsFreeBorder() && IsBetween(edge, first, second)) return edge;
  }
  return nullptr;
}

// ---- Edges and corners that are added

void VyrTopOpVertex::AddEdge(VyrTopOpEdge* edge) {
  if (HasEdge(edge)) ThrowBadTopology();
  AddEdgeIfAbsent(edge);
}

void VyrTopOpVertex::AddEdgeIfAbsent(VyrTopOpEdge* edge) {
  if (VyrIsMissing({edge}) || HasEdge(edge)) return;
  const VyrEdge* const cell = edge->GetEdge();
  if (cell->GetStartVertex() != vertex_.get() && cell->GetEndVertex() != vertex_.get()) ThrowBadTopology();
  edges_.Append(edge);
  ForgetAnswers();
}

void VyrTopOpVertex::AddLoopCorner(VyrTopOpLoopCorner* corner) {
  if (VyrIsMissing({corner})) return;
  if (corner->GetVertex() != this || !loopCorners_.AppendIfAbsent(corner)) ThrowBadTopology();
}

// The new edge takes the old one's place, so the order of the list is kept. It has to share a face
// with the old one, or two faces when strict.
void VyrTopOpVertex::ReplaceEdge(VyrTopOpEdge* newEdge, VyrTopOpEdge* oldEdge, bool strict) {
  if (VyrIsMissing({newEdge, oldEdge})) return;
  if (newEdge->IsFreeBorder() || oldEdge->IsFreeBorder()) ThrowBadTopology();
  const int position = edges_.Locate(oldEdge);
  if (!position || newEdge->GetNbCommonFaces(oldEdge) < (strict ? 2 : 1)) ThrowBadTopology();
  edges_[position] = newEdge;
  ForgetAnswers();
}

void VyrTopOpVertex::ForgetAnswers() {
  isLocallyFullSmooth_ = isLocallyFullSharp_ = isMixed_ = isFreeLinked_ = -1;
  nbSmoothEdges_ = nbSharpEdges_ = nbFreeEdges_ = -1;
}

// ---- Classification

bool VyrTopOpVertex::IsEdgeLocallySmooth(VyrTopOpEdge* edge) {
  return !VyrIsMissing({edge}) && edge->IsLocallySmoothAt(this);
}

bool VyrTopOpVertex::IsLocallyFullSmooth() {
  if (isLocallyFullSmooth_ < 0) {
    isLocallyFullSmooth_ = !HasSuchEdge([&](VyrTopOpEdge* edge) { return !IsEdgeLocallySmooth(edge); });
  }
  return isLocallyFullSmooth_ == 1;
}

bool VyrTopOpVertex::IsLocallyFullSharp() {
  if (isLocallyFullSharp_ < 0) {
    isLocallyFullSharp_ = !HasSuchEdge([&](VyrTopOpEdge* edge) { return IsEdgeLocallySmooth(edge); });
  }
  return isLocallyFullSharp_ == 1;
}

bool VyrTopOpVertex::IsFreeLinked() {
  if (!isComplete_) ThrowBadTopology();
  if (isFreeLinked_ < 0) isFreeLinked_ = HasSuchEdge([](VyrTopOpEdge* edge) { return edge->IsFreeBorder(); });
  return isFreeLinked_ == 1;
}

template <class Test>
bool VyrTopOpVertex::HasSuchEdge(Test test) {
  if (!isComplete_) ThrowBadTopology();
  return std::any_of(edges_.begin(), edges_.end(), test);
}

// Sharp edges together with others make a mixed vertex: 2 sharp and 1 smooth do, 3 sharp don't,
// and 2 smooth with 2 free don't either.
bool VyrTopOpVertex::IsMixed() {
  if (isMixed_ < 0) {
    int smooth = 0, sharp = 0, free = 0;
    GetEdgeCounts(smooth, sharp, free);
    isMixed_ = sharp != 0 && (smooth != 0 || free != 0);
  }
  return isMixed_ == 1;
}

void VyrTopOpVertex::GetEdgeCounts(int& smooth, int& sharp, int& free) {
  if (!isComplete_) ThrowBadTopology();
  if (nbFreeEdges_ < 0) {
    int counts[3] = {};
    // The free test comes first, so a border is never counted as smooth or sharp. nbFreeEdges_
    // stands for all three counts when the cache is tested.
    for (VyrTopOpEdge* const edge : edges_) ++counts[edge->IsFreeBorder() ? 2 : IsEdgeLocallySmooth(edge) ? 0 : 1];
    nbSmoothEdges_ = counts[0];
    nbSharpEdges_ = counts[1];
    nbFreeEdges_ = counts[2];
  }
  smooth = nbSmoothEdges_;
  sharp = nbSharpEdges_;
  free = nbFreeEdges_;
}

bool VyrTopOpVertex::IsOrdered() {
  if (isOrdered_ && !isComplete_) ThrowBadTopology();
  return isOrdered_;
}

int VyrTopOpVertex::GetNbEdges() {
  if (!isComplete_) ThrowBadTopology();
  return edges_.Size();
}

bool VyrTopOpVertex::HasEdge(const VyrTopOpEdge* edge) const {
  return edges_.Locate(edge) != 0;
}

void VyrTopOpVertex::GetEdgesOfFace(VyrTopOpFace* face, VyrListPtrVyrTopOpEdge& edges) {
  if (VyrIsMissing({face})) return;
  if (!isComplete_ || edges.Size() != 0) return VyrKronull();
  for (VyrTopOpEdge* const edge : edges_) {
    if (edge->IsFaceOf(face)) edges.Append(edge);
  }
}

VyrTopOpLoopCorner* VyrTopOpVertex::FindLoopCornerOnFace(VyrTopOpEdge* edge, VyrTopOpFace* face) {
  VyrTopOpLoopCorner* found = nullptr;
  for (VyrTopOpLoopCorner* const corner : loopCorners_) {
    if (corner->GetFace() != face || !corner->AcceptsEdge(edge)) continue;
    if (found) {
      VyrKronull();
      return nullptr;
    }
    found = corner;
  }
  return found;
}

void VyrTopOpVertex::GetLoopCornersOfEdge(VyrTopOpEdge* edge, VyrListPtrVyrTopOpLoopCorner& corners) {
  corners.RemoveAll();
  for (VyrTopOpLoopCorner* const corner : loopCorners_) {
    if (corner->AcceptsEdge(edge)) corners.Append(corner);
  }
}

// ---- Places

void VyrTopOpVertex::GetEdgeEndPoints(VyrListValVyrMathPoint& points) {
  ClearEndPoints();
  for (VyrTopOpEdge* const edge : edges_) {
    int count = 0;
    VyrMathPoint ends[2];
    edge->GetEndPointsAt(this, count, ends[0], ends[1]);
    if (count < 1 || count > 2) ThrowBadTopology();
    for (int i = 0; i < count; ++i) endPoints_.Append(ends[i]);
  }
  points = endPoints_;
}

void VyrTopOpVertex::ClearEndPoints() {
  endPoints_.RemoveAll();
}

void VyrTopOpVertex::GetAveragePoint(VyrMathPoint& point) {
  VyrListValVyrMathPoint points;
  GetEdgeEndPoints(points);
  if (points.Size() == 0) return VyrKronull();
  VyrMathVector sum;
  // Points are summed as vectors from VyrMathO and the mean is added back to it. An edge that
  // gives two ends weighs double. For example, (0, 0, 0), (3, 0, 0) and (0, 3, 0) give (1, 1, 0).
  for (const VyrMathPoint& end : points) sum += end - VyrMathO;
  point = VyrMathO + sum / points.Size();
}

void VyrTopOpVertex::GetAveragePointChecked(VyrMathPoint& point) {
  if (TouchesGivenGeometry()) ThrowBadTopology();
  GetAveragePoint(point);
}

// Works once only, as it throws when poles_ is filled. Entry i - 1 of poles_ belongs to faces_[i],
// so the order has to be settled before.
void VyrTopOpVertex::ComputePoles() {
  if (!IsOrdered() || TouchesGivenGeometry() || !poles_.empty()) ThrowInvalidInput();
  hasPole_ = 0;
  for (VyrTopOpFace* const face : faces_) {
    poles_.push_back(IsPoleOfFace(face));
    if (poles_.back() == 1) hasPole_ = 1;
  }
}

bool VyrTopOpVertex::HasPole() {
  if (hasPole_ < 0) ComputePoles();
  return hasPole_ == 1;
}

int VyrTopOpVertex::IsPoleOfFace(VyrTopOpFace* face) {
  if (VyrIsMissing({face})) return 0;
  if (face->IsFlexible() || !faces_.Locate(face)) ThrowInvalidInput();
  if (!face->IsNotOfKind1() || !(face->IsSphere() || face->IsTorus() || face->IsCone())) return 0;
  VyrListPtrVyrTopOpEdge edges;
  GetEdgesOfFace(face, edges);
  if (edges.Size() != 2) ThrowBadTopology();
  const VyrSurface* const surface = face->GetSurface();
  if (VyrIsMissing({surface})) return 0;

  VyrSurParam params[2];
  bool isOnBorder = false;
  for (int i = 0; i < 2; ++i) {
    edges[i + 1]->GetParamOnFaceAt(this, face, params[i]);
    int code = 0;
    isOnBorder |= VyrTopHealLocateParamOnFaceBorders(params[i], face, code);
  }
  const auto isPole = [&](const VyrSurParam& at) {
    VyrMathVector du, dv;
    surface->EvalFirstDerivatives(at, du, dv);
    // At a pole one derivative vanishes, like the one along the parallels at the top of a sphere.
    // Squared lengths are compared, hence the squared resolution: 0.001 gives a limit of 0.000001.
    return std::min(du.SquareNorm(), dv.SquareNorm()) < GetResolution() * GetResolution();
  };
  // On a border of the closed surface the two edges may give far apart parameters for one point,
  // and their middle would lie elsewhere, so each is tested by itself. Inside, the middle evens
  // out the two: (0.2, 1.0) and (0.4, 1.0) give (0.3, 1.0).
  if (isOnBorder) return isPole(params[0]) || isPole(params[1]);
  VyrSurParam middle(params[0]);
  middle.SetParam(0.5, 0.5, params[0], params[1]);
  return isPole(middle);
}

// ---- Output

void VyrTopOpVertex::Dump() {
  dumpLevel_ = GetDumpLevel();
  VyrTopOpDump out(dumpLevel_, GetDumpStream());
  if (!out) return;
  out << "\n\n---------------------- Dump VyrTopOpVertex --------------------"
      << "\n  tag objet   : " << GetTag() << "\n  tag Vertex  : " << vertex_->GetTag();
  VyrDumpObjects(out, "_Edges", edges_);
  VyrDumpObjects(out, "_Faces", faces_);
  VyrDumpObjects(out, "_SmoothSectors", smoothSectors_);
  // These three are printed as cached: -1 says that the question has not been asked since the last
  // change, and printing doesn't compute the answer.
  out << "\n  _IsLocallyFullSmooth     : " << isLocallyFullSmooth_
      << "\n  _IsLocallyFullSharp      : " << isLocallyFullSharp_ << "\n  _IsFreeLinked            : " << isFreeLinked_
      << "\n  _IsComplete              : " << VyrGetFlagText(isComplete_)
      << "\n  _IsOrdered               : " << VyrGetFlagText(isOrdered_)
      << "\n  _IsReady                 : " << VyrGetFlagText(isReady_);
}

void VyrTopOpVertex::DumpShort() {
  VyrTopOpDump(dumpLevel_, GetDumpStream()) << "\n Vertex[" << vertex_->GetTag() << "]";
}
