/*
 * Keeps a table that links each complementary face to its initial face, its loop, and the edges
 * that cut it with their sides. The table consists of parallel lists counted from 1, so one index
 * reads the same entry in all of them, and adding or removing has to touch them together.
 * AddComplFace creates or extends entries, and the removal methods drop an entry once its last
 * edge is gone. Edges named by an entry are also held in referencedEdges_. Lists that do not match
 * and indices out of range throw.
 */
#include "VyrSewingCompl.h"

#include "VyrComplFace.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrIsMissing.h"
#include "VyrLoop.h"
#include "VyrLoopExtension.h"

namespace {
// As a side, this value makes an edge displace those cutting edges of its entry that have another
// side.
constexpr int kOnlyThisEdge = 2;

void ThrowUnless(bool right) {
  if (!right) throw QuillonInternalError(QuillonFault::Inconsistent);
}
}  // namespace

VyrSewingCompl::VyrSewingCompl() = default;
VyrSewingCompl::~VyrSewingCompl() = default;

int VyrSewingCompl::GetNbCompl() const {
  // Checked at each count, and through CheckEntry at each access, so an entry that was only half
  // added shows at the next use.
  ThrowUnless(initialFaces_.Size() == complementaryFaces_.Size());
  return initialFaces_.Size();
}

void VyrSewingCompl::CheckEntry(int i) const {
  // With 3 entries, 1 to 3 pass while 0 and 4 throw.
  ThrowUnless(i >= 1 && i <= GetNbCompl());
}

VyrFace* VyrSewingCompl::GetInitialFace(int i) const {
  // The comma operator runs the check before the list is indexed.
  return CheckEntry(i), initialFaces_[i];
}
void VyrSewingCompl::SetInitialFace(int i, VyrFace* face) {
  CheckEntry(i), initialFaces_[i] = face;
}

VyrFace* VyrSewingCompl::GetComplementaryFace(int i) const {
  CheckEntry(i);
  // Unlike an initial face, a null complementary face is refused here.
  ThrowUnless(complementaryFaces_[i]);
  return complementaryFaces_[i];
}

void VyrSewingCompl::SetComplementaryFace(int i, VyrFace* face) {
  CheckEntry(i), complementaryFaces_[i] = face;
}
VyrDomain* VyrSewingCompl::GetComplementaryLoop(int i) const {
  return CheckEntry(i), complementaryLoops_[i];
}
void VyrSewingCompl::SetComplementaryLoop(int i, VyrDomain* loop) {
  CheckEntry(i), complementaryLoops_[i] = loop;
}
VyrListPtrVyrEdge* VyrSewingCompl::GetCuttingEdges(int i) const {
  // This is the stored list itself and may be null. Edges appended directly through it are not
  // held; AddCuttingEdges does both.
  return CheckEntry(i), cuttingEdges_[i];
}
VyrRawCollint* VyrSewingCompl::GetRefSides(int i) const {
  return CheckEntry(i), refSides_[i];
}
bool VyrSewingCompl::GetIniComplLink(int i) const {
  return CheckEntry(i), iniComplLinks_[i] != 0;
}

int VyrSewingCompl::GetNbComplFacesInLoopExtension(int i) const {
  return CheckEntry(i), nbComplFacesInLoopExtension_[i];
}

void VyrSewingCompl::AddCuttingEdges(VyrListPtrVyrEdge* edges) {
  // A null list still takes a slot, so later entries keep their index. The pointer is stored, not
  // the edges, so the list must live as long as its entry.
  cuttingEdges_.Append(edges);
  if (!edges) return;
  for (VyrEdge* const edge : *edges) Hold(edge);
}

void VyrSewingCompl::AddRefSides(VyrRawCollint* sides) {
  refSides_.Append(sides);
}

void VyrSewingCompl::AddCuttingEdges(int i, VyrListPtrVyrEdge* edges) {
  CheckEntry(i);
  if (VyrIsMissing({edges, cuttingEdges_[i]})) return;
  // The sides have to follow through AddRefSides with as many values, because an edge and its side
  // share a position.
  for (VyrEdge* const edge : *edges) cuttingEdges_[i]->Append(edge), Hold(edge);
}

void VyrSewingCompl::AddRefSides(int i, VyrRawCollint* sides) {
  CheckEntry(i);
  if (VyrIsMissing({sides, refSides_[i]})) return;
  for (const int side : *sides) refSides_[i]->Append(side);
}

// Returns the index of the entry that now stands for the face, or 0 when the record or the entry's
// lists are missing.
int VyrSewingCompl::AddComplFace(VyrLoopExtension& extension, int complFace, VyrEdge* edge, short side) {
  ThrowUnless(extension.HasComplFace());
  const VyrComplFace* const record = extension.GetComplFace(complFace);
  if (VyrIsMissing({record})) return 0;
  VyrLoop* loop = record->GetInitialLoop();
  if (!loop && record->GetSpcConfused()) loop = record->GetSpcIniLoop();

  const int known = LocateComplementaryFace(record->GetComplementaryFace());
  // A known face with a loop not yet in the table gets an entry of its own, so one face can occur
  // more than once.
  if (!known || !complementaryLoops_.Locate(loop)) {
    initialFaces_.Append(record->GetInitialFace());
    complementaryFaces_.Append(record->GetComplementaryFace());
    complementaryLoops_.Append(loop);
    iniComplLinks_.Append(record->IsLinkOnBorder());
    nbComplFacesInLoopExtension_.Append(extension.GetNbComplFaces());
    // The lists are allocated singly, so the raw pointers stored in the table stay valid when this
    // vector grows.
    ownEdgeLists_.push_back(std::make_unique<VyrListPtrVyrEdge>());
    ownEdgeLists_.back()->Append(edge);
    ownSideLists_.push_back(std::make_unique<VyrRawCollint>());
    ownSideLists_.back()->Append(side);
    // The edge must be in its list by now, since this call walks the list to hold its edges.
    AddCuttingEdges(ownEdgeLists_.back().get());
    AddRefSides(ownSideLists_.back().get());
    return GetNbCompl();
  }

  if (!edge) return known;
  VyrListPtrVyrEdge* const edges = cuttingEdges_[known];
  VyrRawCollint* const sides = refSides_[known];
  if (VyrIsMissing({edges, sides})) return 0;
  if (side == kOnlyThisEdge) {
    // Runs backwards because a removal shifts the later positions. Sides 1, 2, 1 lose position 3,
    // then position 1, and the single 2 remains.
    for (int i = edges->Size(); i > 0; --i) {
      if ((*sides)[i] != kOnlyThisEdge) RemoveCuttingEdge(known, i);
    }
  }
  // An edge that is still listed keeps its old side and is not added twice.
  if (edges->Locate(edge)) return known;
  edges->Append(edge);
  sides->Append(side);
  Hold(edge);
  return known;
}

bool VyrSewingCompl::IsSharedByCuttingEdges(VyrEdge* edge) const {
  for (const VyrListPtrVyrEdge* const edges : cuttingEdges_) {
    if (VyrIsMissing({edges})) return false;
    if (edges->Locate(edge)) return true;
  }
  return false;
}

bool VyrSewingCompl::IsSharedByCuttingEdges(VyrListPtrVyrEdge* edges) const {
  if (VyrIsMissing({edges})) return false;
  return std::ranges::any_of(*edges, [&](VyrEdge* edge) { return IsSharedByCuttingEdges(edge); });
}

bool VyrSewingCompl::RemoveCuttingEdgesIfSharedOnce(VyrListPtrVyrEdge* edges) {
  if (VyrIsMissing({edges})) return false;
  VyrListPtrVyrEdge once;
  // Repeated edges are dropped, and the caller's list is rewritten without them.
  for (VyrEdge* const edge : *edges) once.AppendIfAbsent(edge);
  *edges = once;
  for (VyrEdge* const edge : once) {
    int entry = 0;
    for (int i = 1; i <= cuttingEdges_.Size(); ++i) {
      if (!cuttingEdges_[i] || !cuttingEdges_[i]->Locate(edge)) continue;
      // An edge found in two entries ends the call with false; the edges before it in the list
      // have been removed by then.
      if (entry) return false;
      entry = i;
    }
    if (!entry) continue;
    RemoveCuttingEdge(entry, cuttingEdges_[entry]->Locate(edge));
    ThrowUnless(cuttingEdges_[entry]->Size() == refSides_[entry]->Size());
    // Later entries move down by one here, which is why the entry is looked up anew for each edge.
    if (!cuttingEdges_[entry]->Size()) RemoveEntry(entry);
  }
  return true;
}

// True only when the last edge went and the whole entry with it; false also when no entry has the
// loop.
bool VyrSewingCompl::RemoveEdge(VyrEdge* edge, VyrLoopExtension& extension, int complFace) {
  ThrowUnless(extension.HasComplFace());
  const VyrComplFace* const record = extension.GetComplFace(complFace);
  if (VyrIsMissing({record})) return false;
  const int entry = complementaryLoops_.Locate(record->GetInitialLoop());
  if (!entry) return false;
  if (const int position = cuttingEdges_[entry]->Locate(edge)) RemoveCuttingEdge(entry, position);
  if (cuttingEdges_[entry]->Size() || refSides_[entry]->Size()) return false;
  RemoveEntry(entry);
  return true;
}

void VyrSewingCompl::Hold(VyrEdge* edge) {
  const auto isIt = [&](const VyrRef<VyrEdge>& held) { return held.get() == edge; };
  // Each edge is held once, however many entries name it, and null is ignored.
  if (edge && std::ranges::none_of(referencedEdges_, isIt)) referencedEdges_.emplace_back(edge);
}

void VyrSewingCompl::RemoveCuttingEdge(int entry, int position) {
  VyrEdge* const edge = (*cuttingEdges_[entry])[position];
  cuttingEdges_[entry]->RemovePosition(position);
  refSides_[entry]->RemovePosition(position);
  // Asked after the edge has left this list, or it would find itself. The reference goes only when
  // no other list names the edge.
  if (IsSharedByCuttingEdges(edge)) return;
  std::erase_if(referencedEdges_, [&](const VyrRef<VyrEdge>& held) { return held.get() == edge; });
}

void VyrSewingCompl::RemoveEntry(int entry) {
  // All seven lists must lose the same position, or the remaining indices would mix data of
  // different entries.
  refSides_.RemovePosition(entry);
  cuttingEdges_.RemovePosition(entry);
  complementaryFaces_.RemovePosition(entry);
  initialFaces_.RemovePosition(entry);
  complementaryLoops_.RemovePosition(entry);
  iniComplLinks_.RemovePosition(entry);
  nbComplFacesInLoopExtension_.RemovePosition(entry);
}
