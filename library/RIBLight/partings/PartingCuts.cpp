// How partings cut the initial shell: intersection, disconnection, the pieces with their sides, and the edges that
// stay.
#include <cstdlib>
#include <memory>

#include "PartingErrors.h"
#include "RibTopology.h"
#include "TopologicalBasic.h"
#include "VertexGaps.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalInfo.h"
#include "VyrKroJournalList.h"
#include "VyrLoop.h"
#include "VyrParting.h"
#include "VyrPlane.h"
#include "VyrShell.h"
#include "VyrSide.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"
#include "VyrVolume.h"

namespace {
// Runs a step that the shape of the partings may make fail.
template <class Step>
void RunOnInput(Step step) {
  try {
    step();
  } catch (const VyrError& error) {
    // FilteredFlush decides what becomes of the error: if it turns the error down, the bare throw
    // sends the same error on with its type intact, otherwise the caller gets PartingCannotBeUsed
    // in its place.
    if (!VyrTopRibObject::FilteredFlush(error)) throw;
    throw PartingCannotBeUsed();
  }
}

// Deleter for arrays that come from malloc. The default deleter of unique_ptr would call delete[]
// on them, which does not fit such memory.
struct Freed {
  void operator()(void* array) const { std::free(array); }
};
template <class T>
using HeapArray = std::unique_ptr<T[], Freed>;

// Edges of an intersection, string by string.
struct Strings {
  int count = 0;
  HeapArray<VyrEdge*> edges;
  HeapArray<int> sizes;

  Strings(VyrTopologicalOperator& op, VyrShell* first, VyrShell* second, VyrBody* body) {
    // The operator hands its results back as heap arrays that the caller has to release. Edges and
    // sizes stay with this object, while the other three are not needed and are freed at once.
    VyrEdge** allEdges = nullptr;
    int *allSizes = nullptr, *closed = nullptr;
    VyrVertex **starts = nullptr, **ends = nullptr;
    op.IntersectShells(first, second, body, body, 0, 1, count, allEdges, allSizes, closed, starts, ends, nullptr,
                       nullptr, body);
    edges.reset(allEdges), sizes.reset(allSizes);
    std::free(closed), std::free(starts), std::free(ends);
  }
  VyrListPtrVyrEdge GetEdges() const {
    // k runs on through the flat array while i goes from string to string. With sizes 2 and 3, the
    // first string takes the indices 0 and 1, the second 2 to 4.
    VyrListPtrVyrEdge all;
    for (int i = 0, k = 0; i < count; ++i) {
      for (int last = k + sizes[i]; k < last; ++k) all.Append(edges[k]);
    }
    return all;
  }
};

// A vertex is on the border when one of its supports that the shell owns is not a face, so when it
// lies on an edge or a vertex there. With nothing but faces of the shell under it, it is inside.
bool IsOnBorder(const VyrVertex* vertex, const VyrShell& shell) {
  VyrListPtrVyrCell supports;
  VyrTopologicalOperator::GetAllCellSupports(vertex, supports);
  return std::any_of(supports.begin(), supports.end(),
                     [&](const VyrCell* cell) { return cell->GetDimension() != 2 && shell.Owns(cell); });
}

using EdgesAt = VyrAssocTable<VyrListPtrVyrEdge, VyrVertex>;
// An edge is entered at both of its ends, so a closed edge with a single vertex stands there
// twice. Its count of 2 keeps a lone ring from being taken for a loose edge or for the end of a
// wire.
EdgesAt SortByEnds(const VyrListPtrVyrEdge& edges) {
  EdgesAt edgesAt;
  for (VyrEdge* const edge : edges) {
    edgesAt[edge->GetStartVertex()].Append(edge);
    edgesAt[edge->GetEndVertex()].Append(edge);
  }
  return edgesAt;
}

// Edges that part nothing: from an end inside the shell up to its border, or to where others go on.
VyrListPtrVyrEdge FindLooseEdges(const VyrListPtrVyrEdge& edges, const VyrShell& shell) {
  EdgesAt edgesAt = SortByEnds(edges);
  VyrListPtrVyrEdge loose;
  for (int i = 1; i <= edgesAt.Size(); ++i) {
    VyrVertex* vertex = edgesAt.GetKey(i);
    // Peels the edges off from a free end. For a chain a-b-c with c inside and nothing else at c,
    // edge bc goes first; then b has one edge left, and ab goes too unless b is on the border. A
    // vertex where two or more edges remain stops the walk.
    while (edgesAt[vertex].Size() == 1 && !IsOnBorder(vertex, shell)) {
      VyrEdge* const edge = edgesAt[vertex][1];
      loose.Append(edge);
      VyrVertex* const next = edge->GetStartVertex() == vertex ? edge->GetEndVertex() : edge->GetStartVertex();
      // Taking the edge away at both ends makes sure that it is listed once, and lets the vertex
      // behind it become a free end in its turn.
      edgesAt[vertex].Remove(edge);
      edgesAt[next].Remove(edge);
      vertex = next;
    }
  }
  return loose;
}
}  // namespace

// ---- Intersection

int VyrParting::IntersectWithInitialShell(bool looseDoNotCut) {
  // The sum is stored after the last parting, so a failure on the way leaves the former number in
  // place. It is built anew from the states of the partings, so a second call does not count them
  // twice.
  RunOnInput([&] {
    int count = 0;
    for (int i = 1; i <= GetNbPartings(); ++i) count += IntersectWithInitialShell(i, looseDoNotCut);
    nbCuttingPartings_ = count;
  });
  return nbCuttingPartings_;
}

// Returns 1 if the parting cuts and 0 if not, and keeps the answer in cutState. A later call
// returns the kept answer even when it passes another looseDoNotCut.
int VyrParting::IntersectWithInitialShell(int parting, bool looseDoNotCut) {
  Element& element = Get(parting);
  if (element.cutState >= 0) return element.cutState;
  // This 0 is not kept in cutState, so a parting that lacks something now is tried again by the
  // next call.
  if (VyrIsMissing({initialShell_, element.shell, initialBody_})) return 0;
  // With crossMode 2 the parting counts as cutting without an intersection;
  // UpdateCutPartingFacesOnBoundary sorts its faces later by whether the initial shell owns them.
  if (element.crossMode == 2) return element.cutState = 1;

  VyrTopData data(configuration_.get(), journal_);
  VyrTopologicalOperator op(initialBody_->GetFactory(), &data, initialBody_);
  Strings strings(op, element.shell, initialShell_, initialBody_);
  // Done before the loose edges are withdrawn, so the scar holds those as well.
  SaveIntersectionScar(strings.count, strings.edges.get(), strings.sizes.get());

  const VyrListPtrVyrEdge loose = FindLooseEdges(strings.GetEdges(), *element.shell);
  for (VyrEdge* const edge : loose) {
    // A loose edge is withdrawn from both shells. If it stayed a cutting edge in one of them, the
    // two would no longer agree on where the cut runs.
    withdrawnEdges_.AppendIfAbsent(edge);
    op.UnsetCutting(element.shell, edge);
    op.UnsetCutting(initialShell_, edge);
  }
  op.RecalculateTouched(element.shell);
  op.RecalculateTouched(initialShell_);
  // Without strings nothing is cut. With strings whose edges are all loose, say 3 of 3,
  // looseDoNotCut decides: true gives 0, false gives 1. One edge that is not loose is enough for
  // 1.
  element.cutState = strings.count && !(looseDoNotCut && loose.Size() == strings.GetEdges().Size());
  // A shell that does not cut is removed if it is a duplicate and the parting is not an "until"
  // one. The pointer is then null, which the other methods have to expect for partings with
  // cutState 0.
  if (!element.cutState && !element.until && shellsDuplicated_) {
    CleanAndRemove(element.body, element.shell);
    element.shell = nullptr;
  }
  return element.cutState;
}

void VyrParting::SaveIntersectionScar(int nbStrings, VyrEdge** edges, int* counts) {
  // edges moves on by the length of the string just read, before i is raised. With counts 2 and 3,
  // the second string starts at edges + 2. Null entries are passed over.
  for (int i = 0; i < nbStrings; edges += counts[i], ++i) {
    for (int k = 0; k < counts[i]; ++k) {
      if (edges[k]) scar_.emplace_back(edges[k]);
    }
  }
}

// Tries each pair of partings once, as k starts behind i: with three partings these are 0-1, 0-2
// and 1-2. Partings without a shell are left out. The flag is set here but not cleared, so an
// earlier collision stays known.
void VyrParting::CheckPartingsCollision() {
  VyrTopData data(configuration_.get());
  VyrTopologicalOperator op(initialBody_->GetFactory(), &data, initialBody_);
  for (std::size_t i = 0; i < partings_.size(); ++i) {
    for (std::size_t k = i + 1; k < partings_.size(); ++k) {
      VyrShell *const first = partings_[i].shell, *const second = partings_[k].shell;
      if (first && second && XShellsAndClean(first, second, initialBody_, initialBody_, op, false)) {
        collisionDetected_ = true;
      }
    }
  }
}

// Tells whether the shell meets one of the candidates. It answers false at once unless the check
// over the pairs has set collisionDetected_, so that one has to run first.
bool VyrParting::CheckPartingsCollision(VyrShell* shell, VyrListPtrVyrShell& candidates, VyrListPtrVyrShell& excluded) {
  if (VyrIsMissing({shell}) || !collisionDetected_) return false;
  VyrListPtrVyrSurface surfaces;
  // Shells that lie on the same surface as an excluded one are left out too, so the surfaces are
  // gathered before the candidates are looked at.
  for (const VyrShell* const other : excluded) {
    for (const VyrFace* const face : VyrCellsOf<VyrFace>(other)) surfaces.AppendIfAbsent(face->GetSurface());
  }
  const auto isOnThem = [&](const VyrFace* face) { return surfaces.Locate(face->GetSurface()) != 0; };
  VyrTopData data(configuration_.get());
  VyrTopologicalOperator op(initialBody_->GetFactory(), &data, initialBody_);
  for (VyrShell* const candidate : candidates) {
    if (!candidate || excluded.Locate(candidate)) continue;
    const VyrListPtrVyrFace faces = VyrCellsOf<VyrFace>(candidate);
    // The first face can speak for the whole candidate, since InsertFaces gives one type to all
    // faces of a piece. Pieces that lie on the initial shell are not tested.
    const PartingFace* const record = IsInMapMode() ? partingFaces_.Find(faces[1]) : nullptr;
    if (!faces.Size() || (record && (record->type & kOn)) || std::any_of(faces.begin(), faces.end(), isOnThem)) {
      continue;
    }
    if (XShellsAndClean(shell, candidate, initialBody_, initialBody_, op, false)) return true;
  }
  return false;
}

// ---- Disconnection

// Every parting is tried; the first failure is told at the end.
template <class Step>
void VyrParting::ForCuttingPartings(Step step) {
  // The error is cloned because the caught one ends with its handler, while this one has to
  // outlive the loop. Errors that are not a VyrError leave the loop at once.
  std::unique_ptr<VyrError> first;
  for (int i = 1; i <= GetNbPartings(); ++i) {
    if (partings_[i - 1].cutState != 1) continue;
    try {
      step(i);
    } catch (const VyrError& error) {
      ChangeUpdateForBV(i);
      if (!first) first = error.Clone();
    }
  }
  if (first) first->Raise();
}

void VyrParting::DisconnectParting() {
  try {
    ForCuttingPartings([&](int i) { DisconnectParting(i); });
  } catch (const VyrError& error) {
    if (!FilteredFlush(error)) throw;
    throw PartingCannotBeUsed();
  }
}

// Replaces the faces of the parting by duplicates and then disconnects its shell. It needs a
// parting that cuts, so the intersection has to come first.
void VyrParting::DisconnectParting(int parting) {
  Element& element = Get(parting);
  if (!initialBody_ || !initialShell_ || !element.shell || element.cutState != 1)
    throw QuillonInternalError(QuillonFault::Inconsistent);
  for (VyrFace* const face : VyrCellsOf<VyrFace>(element.shell)) {
    VyrFace* const copy = face->SmartDuplicate(initialBody_, element.shell);
    // SmartDuplicate may hand back the face itself; then there is nothing to report or to replace.
    if (copy == face) continue;
    ReportCopy(parting, face, copy);
    // The list in the element has to follow the copies, because FindPartingOf looks faces up
    // there. Positions count from 1, and 0 means that the face is not in the list.
    if (const int position = element.faces.Locate(face)) element.faces[position] = copy;
  }
  VyrTopData data(configuration_.get(), journal_);
  VyrTopologicalOperator op(initialBody_->GetFactory(), &data, initialBody_);
  RunOnInput([&] { op.DisconnectShell(element.shell); });
}

// Reports a copy as a modification, or as a creation when journalMode is 2. With creationFlag set,
// the face is not named as a source.
void VyrParting::ReportCopy(int parting, VyrFace* face, VyrFace* copy) {
  if (!journal_) return;
  const Element& element = Get(parting);
  VyrListPtrVyrGeometry sources;
  if (!element.creationFlag) sources.Append(face);
  if (element.journalMode != 2) {
    return journal_->Report(VyrKroJournal::Modification, sources, VyrListPtrVyrGeometry{copy});
  }
  std::unique_ptr<VyrKroJournalInfo> info;
  if (element.creationFlag && element.journalInfo) info = std::make_unique<VyrKroJournalInfo>(element.journalInfo);
  // release() gives the info up to the journal, so it is not deleted here. It is null unless
  // creationFlag is set and the element has an info of its own.
  journal_->Report(VyrKroJournal::Creation, sources, VyrListPtrVyrGeometry{copy}, info.release());
}

// Needs at least one parting that cuts, and a shell for each that does. A successful run dissolves
// those shells while their cutState stays 1, so a second call ends in the internal error.
void VyrParting::DisconnectInitialEdges() {
  const auto cuts = [](const Element& element) { return element.cutState == 1; };
  const auto isLost = [&](const Element& element) { return cuts(element) && !element.shell; };
  if (!initialShell_ || std::any_of(partings_.begin(), partings_.end(), isLost) ||
      std::none_of(partings_.begin(), partings_.end(), cuts)) {
    throw QuillonInternalError(QuillonFault::Inconsistent);
  }
  // Leads from each face of the initial shell to its duplicate, so that supports recorded with the
  // old faces can be moved to the new ones below.
  VyrAssocTable<VyrFace*, VyrFace> copies;
  for (VyrFace* const face : VyrCellsOf<VyrFace>(initialShell_)) {
    copies.Insert(face, face->SmartDuplicate(initialBody_, initialShell_, journal_));
  }
  if (edgeJournal_ && journal_) {
    journal_->Duplicate(edgeJournal_, 1);
    edgeJournal_->Tass();
  }
  // From here on the changes are recorded in edgeJournal_ if there is one, else in journal_.
  VyrTopData data(configuration_.get(), edgeJournal_ ? edgeJournal_ : journal_);
  VyrTopologicalOperator op(initialBody_->GetFactory(), &data, initialBody_);
  RunOnInput([&] { op.DisconnectShellEdges(initialShell_, 1); });
  UpdateCutPartingFaces();
  // The pieces were laid on the faces before these were copied.
  for (const auto [face, record] : partingFaces_) {
    if (VyrFace* const* const copy = copies.Find(record.support)) record.support = *copy;
  }
  // Has to come after the supports are moved: it asks GetConfusedPartingFace, which compares them
  // with the faces that the initial shell has now.
  UpdateCuttingEdges();
}

// ---- Pieces

void VyrParting::UpdateCutPartingFaces() {
  ForCuttingPartings(
      [&](int i) { partings_[i - 1].crossMode == 2 ? UpdateCutPartingFacesOnBoundary(i) : UpdateCutPartingFaces(i); });
}

namespace {
// Just 1 and -1 are orientations; other values, such as 0 or 2, count as undecided.
bool IsSense(int orientation) {
  return std::abs(orientation) == 1;
}
}  // namespace

// Sorts the faces of a parting into pieces by their place against the initial shell. The operator
// returns a face together with those that share its position, and InsertFaces makes one shell of
// them. At the end the parting's own shell is dissolved.
void VyrParting::UpdateCutPartingFaces(int parting) {
  Element& element = Get(parting);
  if (!element.shell || !initialBody_) throw QuillonInternalError(QuillonFault::Inconsistent);
  const auto isAtLevel = [&](int level) { return VyrIsAtLevel(configuration_.get(), level); };
  VyrTopData data(configuration_.get(), journal_);
  VyrTopologicalOperator op(initialBody_->GetFactory(), &data, initialBody_);
  op.SetOperands({initialBody_});
  VyrCell* const volume = initialShell_->GetBoundedCell(initialBody_);
  const bool watchesVolume = volume && isAtLevel(VyrKroVersionLevel_RelimParting_R25SP3);
  // Older models look at the matter only where its faces tell nothing.
  const bool asksVolume =
      volume && !watchesVolume && isAtLevel(VyrKroVersionLevel_Ribbon_UpdateCutting_MixedVertexEdgeCase);
  const bool mayStayUnplaced = !volume && isAtLevel(VyrKroVersionLevel_Fillet_UpdateCutPartingFace_SheetBody);

  // Starts as the orientation of the parting. If that is undecided, the first piece that lies on
  // the initial shell sets it, and later ones have to agree.
  short found = element.orientation;
  const VyrListPtrVyrFace faces = VyrCellsOf<VyrFace>(element.shell);
  for (VyrFace* const face : faces) {
    // A face that came along with an earlier one already has its record.
    if (partingFaces_.Find(face)) continue;
    int count = 0;
    short position = VyrSideUnknown, sense = 0;
    HeapArray<VyrFace*> piece;
    const auto place = [&](VyrCell* against) {
      piece.reset(op.PropagatePositionVsDisconnector(face, count, element.shell, nullptr, &position, against, &sense));
    };
    try {
      // A call of place overwrites piece, count, position and sense together, so the second try
      // replaces the first one completely.
      place(watchesVolume ? volume : nullptr);
      if (position == VyrSideUnknown && asksVolume) place(volume);
    } catch (const VyrError&) {
      // Below this level an error ends the parting. From it on, the piece just counts as unplaced,
      // and the checks below decide whether that can be accepted.
      if (!isAtLevel(VyrKroVersionLevel_Fillet_R19SP4)) throw PartingCannotBeUsed();
      position = VyrSideUnknown;
    }
    if (!count) {
      if (!mayStayUnplaced) throw QuillonInternalError(QuillonFault::Inconsistent);
      throw VyrTopOpInError("TopOpInLimitingVsInitialBody_ERR_6103");
    }
    VyrListPtrVyrFace cells;
    for (int i = 0; i < count; ++i) cells.Append(piece[i]);
    const int type = GetTypeOfPiece(position, sense, element.orientation, found);
    if (type != kUnknown) {
      // Placed faces go into a shell of their own. An unplaced group is passed over if there is no
      // volume, the level allows it and the parting has more than one face; otherwise it is an
      // error.
      InsertFaces(cells, type, parting);
    } else if (!mayStayUnplaced || faces.Size() == 1) {
      throw VyrTopOpInError("TopOpInLimitingVsInitialBody_ERR_6103");
    }
  }
  // Stored after the loop, so that all pieces are judged by the same orientation. GetOrientation
  // gives it to UpdateCuttingEdges later.
  if (!IsSense(element.orientation) && IsSense(found)) element.orientation = found;
  DissolveShell(parting);
}

// Position 1 gives kSide2, -1 gives kSide1, and 0 means that the piece lies on the initial shell,
// where its sense decides. Anything else is kUnknown.
int VyrParting::GetTypeOfPiece(short position, short sense, short orientation, short& found) {
  if (position == 1) return kSide2;
  if (position == -1) {
    if (!IsSense(orientation)) throw VyrTopOpInError("TopOpInPartingOrientation_ERR_6160");
    return kSide1;
  }
  if (position != 0) return kUnknown;
  // Without an orientation of its own, the parting takes the sense of this piece. Two pieces with
  // senses 1 and -1 contradict each other and raise the error.
  if (!IsSense(orientation)) {
    if (IsSense(found) && found != sense) throw VyrTopOpInError("TopOpInPartingOrientation_ERR_6160");
    found = sense;
  }
  // With found 1 and sense -1 the product is -1, which gives kOn with kSide2; equal signs give kOn
  // with kSide1. A sense of 0 gives kUnknown.
  return IsSense(sense * found) ? kOn | (sense * found == 1 ? kSide1 : kSide2) : kUnknown;
}

// Its faces stand in the shells of the pieces now.
void VyrParting::DissolveShell(int parting) {
  Element& element = Get(parting);
  CleanCuts(element.shell);
  // The shell is emptied before it is removed, so that its removal finds none of the faces that
  // the pieces now hold.
  element.shell->RemoveAllCells();
  CleanAndRemove(initialBody_, element.shell);
  element.shell = nullptr;
}

// Makes one new shell in the initial body for the group and records each face with its type and
// parting. The parting's own shell must still be there, as location and orientations are read from
// it. A group whose first face is known is taken as already entered.
void VyrParting::InsertFaces(const VyrListPtrVyrFace& faces, int type, int parting) {
  if (!faces.Size() || partingFaces_.Find(faces[1])) return;
  if (!(type & (kSide1 | kSide2))) throw QuillonInternalError(QuillonFault::Inconsistent);
  const VyrShell* const from = Get(parting).shell;
  VyrShell* const shell = initialBody_->CreateShell(from->GetLocation());
  initialBody_->AddDomain(shell);
  (type & kSide1 ? pieces1_ : pieces2_).Append(shell);
  for (VyrFace* const face : faces) {
    VyrListPtrVyrCell supports;
    // A support is looked for just for pieces on the initial shell, and kept if it is the single
    // one. With two or more supports the record holds null.
    if (type & kOn) VyrTopologicalOperator::GetAllCellSupports(face, supports);
    partingFaces_.Insert(face, {face, type, supports.Size() == 1 ? VyrAs<VyrFace>(supports[1]) : nullptr, parting});
    short orientation = 1;
    if (!from->GetPosition(face, &orientation)) throw QuillonInternalError(QuillonFault::Inconsistent);
    shell->AddCell(face, orientation);
  }
}

// Here no position has to be computed: faces that the initial shell owns itself become the kOn
// piece of side 1, the others the piece of side 2.
void VyrParting::UpdateCutPartingFacesOnBoundary(int parting) {
  Element& element = Get(parting);
  if (!element.shell || !initialShell_) throw QuillonInternalError(QuillonFault::Inconsistent);
  VyrListPtrVyrFace common, others;
  for (VyrFace* const face : VyrCellsOf<VyrFace>(element.shell)) {
    (initialShell_->Owns(face) ? common : others).Append(face);
  }
  common.Reverse(), others.Reverse();
  // The edges between the two groups are where the parting leaves the initial shell. No
  // intersection was run for this parting, so they are added to the scar here.
  for (VyrFace* const face : common) {
    for (VyrFace* const other : others) {
      VyrListPtrVyrCell border;
      TopologicalBasic::GetCommonBorderCells(face, other, 1, border);
      for (VyrCell* const cell : border) {
        if (auto* const edge = VyrAs<VyrEdge>(cell)) scar_.emplace_back(edge);
      }
    }
  }
  InsertFaces(common, kOn | kSide1, parting);
  InsertFaces(others, kSide2, parting);
  // Each face becomes its own support, replacing what InsertFaces recorded. The records must exist
  // by now, since SetSupportFaceOnInitialShell changes known faces but adds none.
  for (VyrFace* const face : common) SetSupportFaceOnInitialShell(face, kOn | kSide1, face);
  for (VyrFace* const face : others) SetSupportFaceOnInitialShell(face, kSide2, face);
  DissolveShell(parting);
}

// ---- Cutting edges

namespace {
// The one cell of the initial shell on which an edge of a piece lies; null when there is none or no single one.
VyrCell* FindSupportOfCut(const VyrEdge* edge, const VyrParting& parting) {
  VyrListPtrVyrCell all, supports;
  VyrTopologicalOperator::GetAllCellSupports(edge, all);
  for (VyrCell* const cell : all) {
    if (parting.GetInitialShell()->Owns(cell)) supports.Append(cell);
  }
  // Narrows the choice while more than one support is left. A single support is kept even if the
  // test would turn it down, and a test that nothing passes leads to null.
  const auto keepOnly = [&](auto isKept) {
    if (supports.Size() <= 1) return;
    VyrListPtrVyrCell kept;
    for (VyrCell* const cell : supports) {
      if (isKept(VyrAs<VyrFace>(cell))) kept.Append(cell);
    }
    supports = kept;
  };
  // Faces go before edges and vertices, then faces that no piece lies on go before covered ones.
  // The second test can rely on faces, as it runs just when the first one has left several.
  keepOnly([](VyrFace* face) { return face != nullptr; });
  keepOnly([&](VyrFace* face) { return !parting.GetConfusedPartingFace(face); });
  return supports.Size() == 1 ? supports[1] : nullptr;
}
}  // namespace

// Collects the edges of the pieces that lie on the initial shell, with their support and side, and
// then has them numbered wire by wire. The pieces must have been made before.
void VyrParting::UpdateCuttingEdges() {
  if (!initialShell_) throw QuillonInternalError(QuillonFault::Inconsistent);
  VyrAssocTable<CuttingEdge, VyrEdge> found;
  VyrListPtrVyrEdge edges;
  // Side 2 comes first with pass 1, side 1 after it with pass -1, because the two sides see a
  // shared edge from opposite directions.
  for (const int pass : {1, -1}) {
    for (const VyrShell* const shell : pass == 1 ? pieces2_ : pieces1_) {
      for (int f = 1; shell && f <= shell->GetNbCells(); ++f) {
        short inShell = 1;
        auto* const face = static_cast<VyrFace*>(shell->GetCell(f, &inShell));
        // The orientation of the face in its piece, turned by that of the parting. An undecided
        // orientation of 0 makes the side 0 as well.
        const int sense = inShell * GetOrientation(partingFaces_.Find(face)->parting);
        for (const VyrLoop* const loop : VyrDomainsOf(face)) AddCuttingEdges(*loop, sense, pass, found, edges);
      }
    }
  }
  NumberCuttingWires(found, edges);
}

void VyrParting::AddCuttingEdges(const VyrLoop& loop, int sense, int pass, VyrAssocTable<CuttingEdge, VyrEdge>& found,
                                 VyrListPtrVyrEdge& edges) const {
  for (int e = 1; e <= loop.GetNbCells(); ++e) {
    short inLoop = 1, supportSide = 2;
    auto* const edge = static_cast<VyrEdge*>(loop.GetCell(e, &inLoop));
    VyrCell* const support = FindSupportOfCut(edge, *this);
    if (!support) continue;
    // supportSide keeps its starting value of 2 unless the shell fills in an orientation.
    initialShell_->Owns(support, &supportSide);
    // An edge of the shell has no side there.
    const int side = supportSide == 2 ? 0 : supportSide * inLoop * sense;
    if (CuttingEdge* const known = found.Find(edge)) {
      if (known->support.get() != support) throw QuillonInternalError(QuillonFault::Inconsistent);
      // Say pass 1 stored side 1. If pass -1 finds -1, then -1 * -1 = 1 agrees and the side stays;
      // if it finds 1, the product is -1 and the side becomes 0, for undecided.
      if (known->side != side * pass) known->side = 0;
      continue;
    }
    found.Insert(edge, {support, short(side), 0});
    edges.Append(edge);
  }
}

// A wire goes on as long as just two edges meet.
void VyrParting::NumberCuttingWires(const VyrAssocTable<CuttingEdge, VyrEdge>& found, const VyrListPtrVyrEdge& edges) {
  // Walks back from an edge to the start of its wire, then forward, giving the wire's number to
  // each edge on the way. Edges of one wire thus enter cuttingEdges_ one after another, which
  // GetCuttingEdges relies on.
  EdgesAt edgesAt = SortByEnds(edges);
  // The edge behind the vertex, which becomes that edge's other end.
  const auto goOn = [&](const VyrEdge* edge, VyrVertex*& vertex) -> VyrEdge* {
    // Where one edge ends alone or three or more meet, the wire stops. A closed edge stands here
    // twice and so leads to itself.
    const VyrListPtrVyrEdge& there = edgesAt[vertex];
    if (there.Size() != 2) return nullptr;
    VyrEdge* const next = there[there[1] == edge ? 2 : 1];
    vertex = next->GetStartVertex() == vertex ? next->GetEndVertex() : next->GetStartVertex();
    return next;
  };
  for (VyrEdge* const start : edges) {
    if (cuttingEdges_.Find(start)) continue;
    VyrEdge* first = start;
    VyrVertex* vertex = start->GetStartVertex();
    VyrEdge* before = goOn(start, vertex);
    // Ends with null at an open end, or back at the start edge when the wire is closed.
    for (; before && before != start; before = goOn(before, vertex)) first = before;
    closedWires_.Append(before != nullptr);
    // On a closed wire no edge is the first by nature, so the walk begins at the start edge again.
    if (before) first = start, vertex = start->GetStartVertex();
    // The vertex is at the far end of the first edge now; the forward walk has to leave by the
    // other one.
    vertex = first->GetStartVertex() == vertex ? first->GetEndVertex() : first->GetStartVertex();
    // The test for known edges ends the round on a closed wire, where goOn would not return null.
    for (VyrEdge* edge = first; edge && !cuttingEdges_.Find(edge); edge = goOn(edge, vertex)) {
      CuttingEdge record = *found.Find(edge);
      record.wire = closedWires_.Size();
      cuttingEdges_.Insert(edge, record);
    }
  }
}
