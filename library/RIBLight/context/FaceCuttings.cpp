/*
 * Records, face by face, the edges that cut it, with a side and a flag for each edge. Four
 * parallel containers hold this: position k in the edge, side and flag collections belongs to face
 * k, counted from 1, and within those lists equal positions describe the same cut. The containers
 * can be handed over as raw pointers and taken back, and ownership moves with them.
 */
#include "FaceCuttings.h"

#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrIsMissing.h"

namespace {
// The entry for face k of a collection of owned lists, made when there is none yet.
template <class List>
List& GetListOfFace(VyrRawCollPV& lists, int k) {
  while (lists.Size() < k) lists.Append(new List);
  // Positions start at 1: asking for k = 3 with one list present appends two empty lists and
  // returns the third.
  return *static_cast<List*>(lists[k]);
}

template <class List>
void DeleteLists(VyrRawCollPV* lists) {
  if (!lists) return;
  for (void* list : *lists) delete static_cast<List*>(list);
  delete lists;
}

template <class List>
void EmptyLists(VyrRawCollPV* lists) {
  // The inner lists stay allocated, so after emptying there can be more lists than faces; later
  // additions fill them again from position 1.
  if (!lists) return;
  for (void* list : *lists) {
    if (list) static_cast<List*>(list)->RemoveAll();
  }
}
}  // namespace

FaceCuttings::FaceCuttings() = default;

FaceCuttings::~FaceCuttings() {
  Delete(Release());
}

void FaceCuttings::Add(VyrFace* face, VyrEdge* edge, short side, bool flag) {
  if (!faces_) {
    faces_ = std::make_unique<VyrListPtrVyrFace>();
    edges_ = std::make_unique<VyrRawCollPV>();
    sides_ = std::make_unique<VyrRawCollPV>();
    flags_ = std::make_unique<VyrRawCollPV>();
  }
  // Appending first means Locate finds a position for a new face as well as for a known one.
  faces_->AppendIfAbsent(face);
  const int k = faces_->Locate(face);
  // An edge already recorded for this face keeps its first side and flag; going on would make
  // those lists longer than the edge list.
  if (!GetListOfFace<VyrListPtrVyrEdge>(*edges_, k).AppendIfAbsent(edge)) return;
  GetListOfFace<VyrRawCollint>(*sides_, k).Append(side);
  GetListOfFace<VyrRawCollint>(*flags_, k).Append(flag);
}

void FaceCuttings::TakeOver(const Containers& given) {
  // The old containers are freed first; from here on this object owns the given ones.
  Delete(Release());
  faces_.reset(given.faces);
  edges_.reset(given.edges);
  sides_.reset(given.sides);
  flags_.reset(given.flags);
}

void FaceCuttings::Copy(const Containers& given) {
  RemoveAll();
  // The target's own containers must already exist, otherwise the copy ends here with the target
  // emptied.
  if (!given.faces || !faces_ || !edges_ || !sides_ || !flags_) return;
  if (VyrIsMissing({given.edges, given.sides, given.flags})) return;
  for (int i = 1; i <= given.faces->Size(); ++i) {
    faces_->Append((*given.faces)[i]);
    GetListOfFace<VyrListPtrVyrEdge>(*edges_, i).Append(GetListOfFace<VyrListPtrVyrEdge>(*given.edges, i));
    GetListOfFace<VyrRawCollint>(*sides_, i).Append(GetListOfFace<VyrRawCollint>(*given.sides, i));
    GetListOfFace<VyrRawCollint>(*flags_, i).Append(GetListOfFace<VyrRawCollint>(*given.flags, i));
  }
}

FaceCuttings::Containers FaceCuttings::Release() {
  // Ownership passes to the caller and the members become null, so a later Add starts with new
  // containers.
  return {faces_.release(), edges_.release(), sides_.release(), flags_.release()};
}

void FaceCuttings::Delete(const Containers& given) {
  delete given.faces;
  DeleteLists<VyrListPtrVyrEdge>(given.edges);
  DeleteLists<VyrRawCollint>(given.sides);
  DeleteLists<VyrRawCollint>(given.flags);
}

void FaceCuttings::RemoveAll() {
  if (faces_) faces_->RemoveAll();
  EmptyLists<VyrListPtrVyrEdge>(edges_.get());
  EmptyLists<VyrRawCollint>(sides_.get());
  EmptyLists<VyrRawCollint>(flags_.get());
}

bool FaceCuttings::Find(VyrFace* face, VyrListPtrVyrEdge*& edges, VyrRawCollint** sides, VyrRawCollint** flags) const {
  edges = nullptr;
  if (sides) *sides = nullptr;
  if (flags) *flags = nullptr;
  const int k = faces_ ? faces_->Locate(face) : 0;
  if (!k) return false;
  // The caller gets the stored lists themselves, not copies, so changes to them change this
  // record.
  if (edges_) edges = static_cast<VyrListPtrVyrEdge*>((*edges_)[k]);
  if (sides && sides_) *sides = static_cast<VyrRawCollint*>((*sides_)[k]);
  if (flags && flags_) *flags = static_cast<VyrRawCollint*>((*flags_)[k]);
  return true;
}

void FaceCuttings::GetFacesAcross(VyrFace* face, VyrEdge* edge, VyrListPtrVyrFace& faces) const {
  faces.RemoveAll();
  if (!edge || !faces_ || !edges_) return;
  for (int k = 1; k <= faces_->Size(); ++k) {
    const auto* const edges = static_cast<VyrListPtrVyrEdge*>((*edges_)[k]);
    // The given face is left out; the others come in the order in which they were recorded.
    if ((*faces_)[k] != face && edges && edges->Locate(edge)) faces.Append((*faces_)[k]);
  }
}
