/*
 * Creates and owns the heal objects, simplifiers and info records that stand for the cells of a
 * body during a run, and remembers which shell, shells or wire the run is about. Each new heal
 * vertex, edge or face is linked to its cell, so later requests for that cell find it again, and
 * vertices and edges are also filed in lists by state. The merging steps ask for simplifiers here,
 * extend them, and have the failed ones removed. Once the result body is known, the domains of the
 * run are translated into their images in it. The domains must therefore be set before the result.
 */
#include "VyrTopHealContainer.h"

#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrInfoTopObject.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrShell.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrTopHealContext.h"
#include "VyrTopHealEdgeSimplifierMF.h"
#include "VyrTopHealErrors.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealLoopCorner.h"
#include "VyrTopHealSmoothSector.h"
#include "VyrTopMHealEdge.h"
#include "VyrTopMHealVertex.h"
#include "VyrTopOpDump.h"
#include "VyrTopWHealEdge.h"
#include "VyrTopWHealVertex.h"
#include "VyrWire.h"

namespace {
// The domain's copy, or the domain itself where it is shared.
template <class Domain>
Domain* GetImageOf(VyrSmartBodyDuplicator& duplicator, Domain* domain) {
  return VyrAs<Domain>(duplicator.GetImage(static_cast<VyrDomain*>(domain)));
}

// Reports a null pointer but still returns it, so the getters built on this signal a value that
// has not been set.
template <class Object>
Object* Required(Object* object) {
  if (!object) VyrKronull();
  return object;
}

constexpr char kLine[] = "\n---------------------------------------------------------------";

}  // namespace

// A null context is reported yet stored, which is why IsSmoothOnly tests for it while GetContext
// reports it again. The environment can set the dump level only where debugging is available.
VyrTopHealContainer::VyrTopHealContainer(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body, VyrShell* shell,
                                         bool wholeBody, VyrTopHealContext* context)
    : VyrTopOpContainer(factory, topData, body), shell_(shell), wholeBody_(wholeBody), context_(context) {
  if (!context) VyrKronull();
  if (VyrKroDebugAvailable()) dumpLevel_ = VyrMathDebug::_integerGetEnv("VyrTopHeal_Dump", 0);
}

// The heal objects go while the whole container is there.
VyrTopHealContainer::~VyrTopHealContainer() {
  // The simplifiers refer to heal faces and edges and the lists hold bare pointers to heal
  // objects, so both are emptied before the objects are unlinked and deleted.
  ClearLists();
  UnlinkObjects();
  DeleteObjects();
}

// ---- Heal objects

// Links the object to its cell before it enters the container, so that a refused one leaves nothing.
template <class Object>
Object* VyrTopHealContainer::NewObject(VyrCell* cell, std::unique_ptr<Object> object) {
  SetObjectOfCell(cell, object.get());
  // The bare pointer is taken before the move, which leaves the unique_ptr empty. The base class
  // of Object then selects the one list that becomes the owner.
  Object* const made = object.get();
  if constexpr (std::is_base_of_v<VyrTopOpVertex, Object>) vertices_.push_back(std::move(object));
  if constexpr (std::is_base_of_v<VyrTopOpEdge, Object>) edges_.push_back(std::move(object));
  if constexpr (std::is_base_of_v<VyrTopOpFace, Object>) faces_.push_back(std::move(object));
  return made;
}

template <class Object, class Cell>
Object* VyrTopHealContainer::NewEdge(Cell* cell, VyrTopHealState state) {
  if (VyrIsMissing({cell})) return nullptr;
  // The comparison relies on the order of the state values: edges accept states up to
  // VyrTopHealNtrl, vertices only up to VyrTopHealBorder. A cell that already has a heal object is
  // refused, so callers that may meet one use the GetOrCreate methods.
  if (state > VyrTopHealNtrl || HasObject(cell)) ThrowBadTopology();
  Object* const edge = NewObject(cell, std::make_unique<Object>(cell, this, state));
  // The sides are requested once the edge is linked to its cell and owned by the container.
  edge->RequestSides();
  return edge;
}

template <class Object, class Cell>
Object* VyrTopHealContainer::NewVertex(Cell* cell, VyrTopHealState state) {
  if (VyrIsMissing({cell})) return nullptr;
  if (state > VyrTopHealBorder || HasObject(cell)) ThrowBadTopology();
  Object* const vertex = NewObject(cell, std::make_unique<Object>(cell, this, state));
  // Vertices are filed by state right here. For edges this is left to the callers, because a
  // standard edge may still change its state after it is made.
  vertexLists_.byState[state].Append(vertex);
  return vertex;
}

VyrTopHealEdge* VyrTopHealContainer::NewStandardEdge(VyrEdge* edge, VyrTopHealState state, VyrShell* shell) {
  auto* const made = NewEdge<VyrTopHealEdge>(edge, state);
  if (!made) return nullptr;
  made->ReadShellFromInfo();
  // A shell passed by the caller is set last and so takes precedence over the one read from the
  // info.
  if (shell) made->SetShell(shell);
  // A free border that is not to be healed becomes frozen, whatever state was asked for. This has
  // to come before the edge is filed: a scar edge on such a border then lands in the frozen list
  // and not in the scar list.
  if (state != VyrTopHealFrozen && !made->GetHealFreeBorders() && made->IsFreeBorder()) {
    made->SetCellType(VyrTopHealFrozen);
    if (state == VyrTopHealScar) VyrKroOutput::GetOut() << " --- Edge Scar devient Frozen car bord libre!\n";
  }
  edgeLists_.byState[made->GetCellType()].Append(made);
  return made;
}

VyrTopHealEdge* VyrTopHealContainer::CreateHealEdge(VyrEdge* edge, VyrTopHealState state) {
  return NewStandardEdge(edge, state, nullptr);
}

// The state counts only when the edge is created; an existing edge keeps its own. A given shell is
// applied in both cases. If the cell's object is not a heal edge, the cast reports it and null is
// returned.
VyrTopHealEdge* VyrTopHealContainer::GetOrCreateHealEdge(VyrEdge* edge, VyrTopHealState state, VyrShell* shell) {
  if (VyrIsMissing({edge})) return nullptr;
  VyrTopOpObject* const object = GetObjectOfCell(edge);
  if (!object) return NewStandardEdge(edge, state, shell);
  VyrTopHealEdge* const present = VyrCastToHealEdge(object);
  if (present && shell) present->SetShell(shell);
  return present;
}

// Unlike a standard edge, this one is filed under the requested state with no free border test.
VyrTopMHealEdge* VyrTopHealContainer::CreateMHealEdge(VyrEdge* edge, VyrTopHealState state) {
  auto* const made = NewEdge<VyrTopMHealEdge>(edge, state);
  if (made) edgeLists_.byState[state].Append(made);
  return made;
}

VyrTopMHealEdge* VyrTopHealContainer::GetOrCreateMHealEdge(VyrEdge* edge, VyrTopHealState state) {
  return HasObject(edge) ? VyrCastToMHealEdge(GetObjectOfCell(edge)) : CreateMHealEdge(edge, state);
}

// An existing object must be of the wire variant, otherwise the result is null; its state is left
// as it is.
VyrTopWHealEdge* VyrTopHealContainer::GetOrCreateWHealEdge(VyrEdge* edge, VyrTopHealState state) {
  if (HasObject(edge)) return VyrCastToWHealEdge(GetObjectOfCell(edge));
  auto* const made = NewEdge<VyrTopWHealEdge>(edge, state);
  if (made) edgeLists_.byState[state].Append(made);
  return made;
}

VyrTopHealVertex* VyrTopHealContainer::CreateHealVertex(VyrVertex* vertex, VyrTopHealState state) {
  return NewVertex<VyrTopHealVertex>(vertex, state);
}

// The flag is optional and becomes true only when a vertex was really made, so it stays false when
// creation returns null. The shell is given to a new vertex only, whereas GetOrCreateHealEdge also
// gives it to an existing edge.
VyrTopHealVertex* VyrTopHealContainer::GetOrCreateHealVertex(VyrVertex* vertex, VyrTopHealState state, bool* isNew,
                                                             VyrShell* shell) {
  if (isNew) *isNew = false;
  if (HasObject(vertex)) return VyrCastToHealVertex(GetObjectOfCell(vertex));
  VyrTopHealVertex* const made = CreateHealVertex(vertex, state);
  if (made && shell) made->SetShell(shell);
  if (isNew) *isNew = made != nullptr;
  return made;
}

VyrTopMHealVertex* VyrTopHealContainer::CreateMHealVertex(VyrVertex* vertex, VyrTopHealState state) {
  return NewVertex<VyrTopMHealVertex>(vertex, state);
}

VyrTopMHealVertex* VyrTopHealContainer::GetOrCreateMHealVertex(VyrVertex* vertex, VyrTopHealState state) {
  return HasObject(vertex) ? VyrCastToMHealVertex(GetObjectOfCell(vertex)) : CreateMHealVertex(vertex, state);
}

VyrTopWHealVertex* VyrTopHealContainer::CreateWHealVertex(VyrVertex* vertex, VyrTopHealState state) {
  return NewVertex<VyrTopWHealVertex>(vertex, state);
}

VyrTopWHealVertex* VyrTopHealContainer::GetOrCreateWHealVertex(VyrVertex* vertex, VyrTopHealState state) {
  return HasObject(vertex) ? VyrCastToWHealVertex(GetObjectOfCell(vertex)) : CreateWHealVertex(vertex, state);
}

// Faces take no state and are filed in no state list, so linking and owning them is all there is
// to do.
VyrTopHealFace* VyrTopHealContainer::GetOrCreateHealFace(VyrFace* face) {
  if (VyrIsMissing({face})) return nullptr;
  if (HasObject(face)) return VyrCastToHealFace(GetObjectOfCell(face));
  return NewObject(face, std::make_unique<VyrTopHealFace>(face, this));
}

VyrTopHealLoopCorner* VyrTopHealContainer::GetOrCreateLoopCorner(VyrTopHealVertex* vertex, VyrTopHealEdge* first,
                                                                 VyrTopHealEdge* second, VyrTopHealFace* face) {
  if (VyrIsMissing({vertex, first, second, face})) return nullptr;
  // Corners are built only on live, solved topology: one vanished or unsolved vertex or edge is
  // enough to throw.
  if (vertex->IsVanished() || first->IsVanished() || second->IsVanished()) ThrowInvalidInput();
  if (vertex->IsUnsolved() || first->IsUnsolved() || second->IsUnsolved()) ThrowInvalidInput();
  VyrListPtrVyrTopOpLoopCorner corners;
  vertex->GetLoopCorners(corners);
  for (VyrTopOpLoopCorner* const corner : corners) {
    // A corner the vertex already has for the same edges and face is reused, so repeated requests
    // do not pile up duplicates.
    if (corner->Matches(vertex, first, second, face)) return VyrCastToHealLoopCorner(corner);
  }
  auto made = std::make_unique<VyrTopHealLoopCorner>(this, vertex, first, second, face);
  auto* const corner = made.get();
  // Registering the corner with its vertex is what lets the next request find it; the container
  // only owns it.
  vertex->AddLoopCorner(corner);
  loopCorners_.push_back(std::move(made));
  return corner;
}

VyrTopHealSmoothSector* VyrTopHealContainer::CreateSmoothSector(VyrTopHealVertex* vertex,
                                                                const VyrListPtrVyrTopOpEdge& edges,
                                                                const VyrListPtrVyrTopOpFace& faces) {
  if (VyrIsMissing({vertex})) return nullptr;
  // A sector needs at least two edges and one face. Unlike a loop corner, a sector that already
  // exists for the same edges and faces is an error and is not handed back.
  if (edges.Size() < 2 || faces.Size() < 1) ThrowBadTopology();
  VyrListPtrVyrTopOpSmoothSector sectors;
  vertex->GetSmoothSectors(sectors);
  for (const VyrTopOpSmoothSector* const sector : sectors) {
    if (sector->Matches(edges, faces)) ThrowBadTopology();
  }
  auto made = std::make_unique<VyrTopHealSmoothSector>(this, vertex, edges, faces);
  auto* const sector = made.get();
  smoothSectors_.push_back(std::move(made));
  return sector;
}

// ---- Simplifiers

VyrTopHealEdgeSimplifier* VyrTopHealContainer::GetOrCreateEdgeSimplifier(VyrTopHealFace* first, VyrTopHealFace* second,
                                                                         VyrTopHealEdge* edge, bool& wasThere) {
  wasThere = false;
  if (VyrIsMissing({first, second, edge})) return nullptr;
  for (const auto& simplifier : edgeSimplifiers_) {
    // The flag is rewritten at each step, so after a search without success it is false again and
    // the caller can tell a new simplifier from a found one.
    wasThere = simplifier->IsCandidate(first, second, edge);
    if (wasThere) return simplifier.get();
  }
  edgeSimplifiers_.push_back(std::make_unique<VyrTopHealEdgeSimplifier>(this, first, second, edge));
  return edgeSimplifiers_.back().get();
}

VyrTopHealEdgeSimplifierMF* VyrTopHealContainer::GetOrCreateEdgeSimplifierMF(VyrTopHealFace* first,
                                                                             VyrTopHealFace* second,
                                                                             VyrTopHealEdge* edge, bool& wasThere) {
  wasThere = false;
  if (VyrIsMissing({first, second, edge})) return nullptr;
  for (const auto& simplifier : edgeSimplifiers_) {
    // Here the list must hold multi-face simplifiers only. Meeting one of the other kind ends the
    // search with null, and nothing is created.
    VyrTopHealEdgeSimplifierMF* const multiFace = simplifier->AsMultiFace();
    if (VyrIsMissing({multiFace})) return nullptr;
    wasThere = multiFace->IsCandidate(first, second, edge);
    if (wasThere) return multiFace;
  }
  auto made = std::make_unique<VyrTopHealEdgeSimplifierMF>(this, first, second, edge);
  auto* const simplifier = made.get();
  edgeSimplifiers_.push_back(std::move(made));
  return simplifier;
}

VyrTopHealEdgeSimplifier* VyrTopHealContainer::GetOrCreateEdgeSimplifierAtVertex(VyrTopHealFace* first,
                                                                                 VyrTopHealFace* second,
                                                                                 VyrTopHealVertex* vertex,
                                                                                 bool& wasThere) {
  wasThere = false;
  if (VyrIsMissing({first, second, vertex})) return nullptr;
  VyrListPtrVyrTopHealEdge edges;
  vertex->GetEdges(edges);
  if (edges.Size() != 2) ThrowBadTopology();
  // The first edge is tried against all simplifiers before the second. If each edge fits a
  // different one, the simplifier of the first edge is returned.
  for (VyrTopHealEdge* const edge : edges) {
    for (const auto& simplifier : edgeSimplifiers_) {
      wasThere = simplifier->IsCandidate(first, second, edge);
      if (wasThere) return simplifier.get();
    }
  }
  // The new simplifier gets both edges of the vertex at once. A found one is returned without
  // them, and the caller adds them when wasThere is true.
  edgeSimplifiers_.push_back(std::make_unique<VyrTopHealEdgeSimplifier>(this, first, second, edges[1]));
  edgeSimplifiers_.back()->AddEdge(edges[2]);
  return edgeSimplifiers_.back().get();
}

VyrTopHealFaceSimplifier* VyrTopHealContainer::GetOrCreateFaceSimplifier(VyrTopHealFace* first, VyrTopHealFace* second,
                                                                         bool& wasThere) {
  wasThere = false;
  if (VyrIsMissing({first, second})) return nullptr;
  // Surfaces are compared by address, so two faces on equal but separate surface objects are
  // refused.
  if (first->GetSurface() != second->GetSurface()) ThrowInvalidInput();
  for (const auto& simplifier : faceSimplifiers_) {
    // There is one simplifier for each surface. A found one does not receive the second face here;
    // that is up to the caller.
    wasThere = simplifier->GetSurface() == first->GetSurface();
    if (wasThere) return simplifier.get();
  }
  faceSimplifiers_.push_back(std::make_unique<VyrTopHealFaceSimplifier>(this, first, second));
  return faceSimplifiers_.back().get();
}

void VyrTopHealContainer::RemoveUnsimplifiableEdgeSimplifiers() {
  // Erasing destroys the simplifiers and shifts the positions of those behind them, so earlier
  // pointers and indices must not be used afterwards.
  std::erase_if(edgeSimplifiers_, [](const auto& simplifier) { return !simplifier->IsSimplifiable(); });
}

void VyrTopHealContainer::RemoveFaceSimplifiers(const VyrListPtrVyrTopHealFaceSimplifier& simplifiers) {
  for (const VyrTopHealFaceSimplifier* const gone : simplifiers) {
    // Only the address is compared, since the simplifier is destroyed by the erasure. One that is
    // unknown, or listed twice, throws, and those removed before it stay removed.
    if (!std::erase_if(faceSimplifiers_, [&](const auto& simplifier) { return simplifier.get() == gone; })) {
      ThrowBadTopology();
    }
  }
}

VyrTopHealFaceSimplifier* VyrTopHealContainer::GetFaceSimplifierOfFace(VyrTopHealFace* face) const {
  VyrTopHealFaceSimplifier* found = nullptr;
  for (const auto& simplifier : faceSimplifiers_) {
    if (!simplifier->ContainsFace(face)) continue;
    // The search goes on after a hit, because a face must not belong to two simplifiers. Null
    // means that the face belongs to none.
    if (found) ThrowBadTopology();
    found = simplifier.get();
  }
  return found;
}

// ---- Records

template <class Info, class Cell>
Info* VyrTopHealContainer::CreateInfo(Cell* cell) {
  if (VyrIsMissing({cell})) return nullptr;
  auto made = std::make_unique<Info>(cell);
  Info* const info = made.get();
  // The cell is given its record while the unique_ptr still owns it, so a throw at this point
  // frees the record and the container keeps no trace of it.
  SetInfoOfCell(cell, info);
  infos_.push_back(std::move(made));
  return info;
}

VyrInfoTopVertex* VyrTopHealContainer::CreateInfoTopVertex(VyrVertex* vertex) {
  return CreateInfo<VyrInfoTopVertex>(vertex);
}

VyrInfoTopEdge* VyrTopHealContainer::CreateInfoTopEdge(VyrEdge* edge) {
  return CreateInfo<VyrInfoTopEdge>(edge);
}

VyrInfoTopFace* VyrTopHealContainer::CreateInfoTopFace(VyrFace* face) {
  return CreateInfo<VyrInfoTopFace>(face);
}

void VyrTopHealContainer::SaveObjectInfos() {
  for (int i = 1; i <= GetNbHealFaces(); ++i) GetHealFace(i)->SaveLoopOriFlag();
  for (int i = 1; i <= GetNbHealEdges(); ++i) GetHealEdge(i)->WriteInfo();
  for (int i = 1; i <= GetNbHealVertices(); ++i) GetHealVertex(i)->SaveGapInfo();
}

// ---- Unsolved cells

void VyrTopHealContainer::AddUnsolvedCell(VyrCell* cell) {
  if (VyrIsMissing({cell}) || unsolvedCells_.AppendIfAbsent(cell)) return;
  if (context_ && context_->GetDbgMode()) {
    VyrKroOutput::GetOut() << "\nAddUnsolvedCell for iCell = " << cell->GetTag();
  }
}

void VyrTopHealContainer::AddUnsolvedLoopCorner(VyrTopHealLoopCorner* corner) {
  if (VyrIsMissing({corner})) return;
  // The same corner may be reported only once; a repeat throws.
  if (!unsolvedLoopCorners_.AppendIfAbsent(corner)) ThrowInvalidInput();
  VyrTopOpEdge *first = nullptr, *second = nullptr;
  corner->GetEdges(first, second);
  for (VyrCell* const cell : VyrListPtrVyrCell{corner->GetVertex()->GetVertex(), first->GetEdge(), second->GetEdge()}) {
    // Repeats are expected here and ignored, because neighbouring corners share cells. Two corners
    // at different vertices with one common edge add five cells, not six.
    unsolvedCells_.AppendIfAbsent(cell);
  }
}

bool VyrTopHealContainer::IsUnsolvedCell(VyrCell* cell) const {
  // A null cell counts as not unsolved.
  return !VyrIsMissing({cell}) && unsolvedCells_.Locate(cell);
}

// ---- The run

void VyrTopHealContainer::SetShell(VyrShell* shell) {
  if (VyrIsMissing({shell})) return;
  // The shell can be set once, and only on a run that began with the whole body. Clearing
  // wholeBody_ below makes a second call throw, as well as a later call of SetShells.
  if (!wholeBody_ || shell_) ThrowInvalidInput();
  shell_ = shell;
  wholeBody_ = false;
}

void VyrTopHealContainer::SetShells(const VyrListPtrVyrShell& shells) {
  // The list must not be empty and can be given only once. The run still counts as one on the
  // whole body, which SetResultBody relies on to translate these shells.
  if (shells.Size() == 0 || shells_.Size() != 0 || !wholeBody_) ThrowInvalidInput();
  shells_ = shells;
}

void VyrTopHealContainer::SetWire(VyrWire* wire) {
  if (VyrIsMissing({wire})) return;
  // Setting the same wire again is accepted; another wire, or any wire once a shell is set,
  // throws.
  if (shell_ || (wire_ && wire_ != wire)) ThrowInvalidInput();
  wire_ = wire;
}

VyrTopHealContext* VyrTopHealContainer::GetContext() const {
  return Required(context_);
}

bool VyrTopHealContainer::IsSmoothOnly() const {
  return context_ && context_->GetSmoothOnly();
}

void VyrTopHealContainer::ConnectEdgesToVertices() {
  // The edge lists are kept inactive while they are walked by index, as the work on the vertices
  // may affect them.
  SetEdgeListsActive(false);
  for (int i = 1; i <= GetNbScarEdges(); ++i) {
    VyrTopHealEdge* const edge = GetScarEdge(i);
    for (VyrTopOpVertex* const vertex : {edge->GetStartVertex(), edge->GetEndVertex()}) {
      // Scar edges are only verified: both end vertices must exist and already know the edge.
      if (!vertex || !vertex->HasEdge(edge)) ThrowBadTopology();
    }
  }
  // The lists are switched on between the two walks, so the second one starts from lists that are
  // up to date.
  SetEdgeListsActive(true);
  SetEdgeListsActive(false);
  for (int i = 1; i <= GetNbFreeEdges(); ++i) {
    VyrTopHealEdge* const edge = GetFreeEdge(i);
    for (VyrTopOpVertex* const vertex : {edge->GetStartVertex(), edge->GetEndVertex()}) {
      // A free edge may lack an end vertex, and a missing link is added here. The HasEdge test
      // also keeps a closed edge, with one vertex at both ends, from being added twice.
      if (vertex && !vertex->HasEdge(edge)) vertex->AddEdge(edge);
    }
  }
  SetEdgeListsActive(true);
}

// Nothing that waits is replayed: the objects may be gone, and a destructor must not throw. The shells stay known,
// since the result is asked for their images.
void VyrTopHealContainer::ClearLists() {
  // The unsolved cells and the info records are not cleared here: they concern cells and not heal
  // objects, so IsUnsolvedCell keeps its answers.
  vertexLists_ = {};
  edgeLists_ = {};
  for (auto* const list :
       {&excludedEdges_, &edgesToVanish_, &faceChangeEdges_, &adjFaceChangeEdges_, &fixedTangentEdges_,
        &transfoTangentEdges_, &waitingFixedTangentEdges_, &isoparametricEdges_, &laydownEdges_}) {
    list->RemoveAll();
  }
  facesToVanish_.RemoveAll();
  rlncCorners_.RemoveAll();
  unsolvedLoopCorners_.RemoveAll();
  edgeSimplifiers_.clear();
  faceSimplifiers_.clear();
}

// ---- The result

void VyrTopHealContainer::SetResultBody(VyrBody* body, VyrSmartBodyDuplicator* duplicator) {
  if (VyrIsMissing({body, duplicator})) return;
  // A second result is refused until ForgetResult has reset all four fields tested here.
  if (resultBody_ || resultShell_ || resultWire_ || resultShells_.Size() != 0) ThrowBadTopology();
  resultBody_ = body;
  // A single shell takes precedence. The listed shells are translated only for a run on the whole
  // body, and only at the level tested below; otherwise the list of result shells stays empty.
  if (shell_) {
    resultShell_ = GetImageOf(*duplicator, shell_);
  } else if (wholeBody_ && VyrIsAtLevel(configuration_, VyrTopHealWholeBodyLevel)) {
    for (VyrShell* const shell : shells_) resultShells_.Append(GetImageOf(*duplicator, shell));
  }
  if (wire_) resultWire_ = GetImageOf(*duplicator, wire_);
}

void VyrTopHealContainer::ForgetResult() {
  resultBody_ = nullptr;
  resultShell_ = nullptr;
  resultShells_.RemoveAll();
  resultWire_ = nullptr;
}

VyrBody* VyrTopHealContainer::GetResultBody() const {
  // Asking before SetResultBody, or after ForgetResult, is reported through VyrKronull.
  return Required(resultBody_);
}

VyrShell* VyrTopHealContainer::GetResultHolder() const {
  return Required(resultShell_);
}

VyrWire* VyrTopHealContainer::GetResultWire() const {
  return Required(resultWire_);
}

// The caller's list is replaced, not extended. Unlike the other result getters, this one does not
// report an empty result.
void VyrTopHealContainer::GetResultShells(VyrListPtrVyrShell& shells) const {
  shells = resultShells_;
}

void VyrTopHealContainer::SwitchToResultBody() {
  // Without a result the current shell and body stay in place. Both must be set in the end, so a
  // run that has no shell is reported here.
  if (resultShell_) shell_ = resultShell_;
  if (resultBody_) body_ = resultBody_;
  if (!body_ || !shell_) VyrKronull();
}

void VyrTopHealContainer::UpdateListedDomains() {
  for (VyrDomain* const domain : domainsToUpdate_) domain->Completed();
}

// ---- Output

void VyrTopHealContainer::Dump() {
  // The stream tests false when there is nothing to write to, and the walk over all objects is
  // then skipped.
  VyrTopOpDump out(GetDumpLevel(), GetDumpStream());
  if (!out) return;
  out << "\n" << kLine << "\n------------- Dump VyrTopHealContainer : Debut ----------------" << kLine;
  // The object counts are written only when the output is a file.
  if (out.IsFile()) {
    out << "\n_THLCLA_ HVtx : " << vertices_.size() << "\n_THLCLA_ HEdg : " << edges_.size()
        << "\n_THLCLA_ HFac : " << faces_.size() << "\n_THLCLA_ HSec : " << smoothSectors_.size()
        << "\n_THLCLA_ HCor : " << loopCorners_.size();
  }
  for (int i = 1; i <= GetNbHealVertices(); ++i) GetHealVertex(i)->Dump();
  for (int i = 1; i <= GetNbHealEdges(); ++i) GetHealEdge(i)->Dump();
  for (int i = 1; i <= GetNbHealFaces(); ++i) GetHealFace(i)->Dump();
  for (int i = 1; i <= GetNbSmoothSectors(); ++i) GetSmoothSector(i)->Dump();
  for (int i = 1; i <= GetNbLoopCorners(); ++i) GetLoopCorner(i)->Dump();
  out << "\n" << kLine << "\n------------- Dump VyrTopHealContainer : Fin   ----------------" << kLine << "\n";
}
