/*
 * Sorts the cells of two bodies or face sets into persistent, appeared and disappeared by looking
 * up their pointers in hash sets. Run fills both the sets, which answer Is, and the lists, which
 * answer GetElements and its relatives; until then all of them are empty. VyrMultiPAD pairs two
 * lists of bodies by position and runs each comparison on first demand.
 */
#include "VyrPAD.h"

#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrDomain.h"
#include "VyrDomainsOf.h"
#include "VyrFace.h"

struct VyrPAD::Content {
  static constexpr int kSides = 3, kDimensions = 3;

  VyrRef<VyrGeometry> bodies[2];
  VyrFaceHashTable faces[2];
  bool comparesBodies = false;
  std::unordered_set<const VyrTopology*> members[2];
  VyrListPtrVyrCell lists[kSides][kDimensions];  // persistent, appeared, disappeared

  VyrListPtrVyrCell GetCells(int which, int dimension) const {
    VyrListPtrVyrCell cells;
    // Only one source is in use: the bodies, or the face tables when the sets were given.
    if (comparesBodies) {
      if (bodies[which]) static_cast<const VyrBody*>(bodies[which].get())->GetAllCells(cells, dimension);
      return cells;
    }
    for (const VyrCell* face : faces[which]) {
      if (face) face->GetAllCells(cells, dimension);
    }
    // Neighbouring faces share edges and vertices, which would otherwise be counted once for each
    // face.
    cells.RemoveDuplicates();
    return cells;
  }

  // Domains of a body and loops of its faces.
  void AddDomains(int which) {
    VyrListPtrVyrDomain domains;
    if (const auto* const body = static_cast<const VyrBody*>(bodies[which].get())) body->GetAllDomains(domains);
    for (const VyrCell* face : GetCells(which, 2)) {
      for (VyrDomain* const domain : VyrDomainsOf(face)) domains.Append(domain);
    }
    // Domains go into the sets only, so Is knows them while the lists never show them. They are
    // gathered whatever the lowest dimension is.
    members[which].insert(domains.begin(), domains.end());
  }
};

namespace {
// Only the sign counts; the index follows the order of Content::lists.
int GetSideIndex(int side) {
  return side == 0 ? 0 : side > 0 ? 1 : 2;
}

int GetDimension(int kind) {
  return kind == VyrPAD::kVertices ? 0 : kind == VyrPAD::kEdges ? 1 : kind == VyrPAD::kFaces ? 2 : -1;
}
}  // namespace

VyrPAD::VyrPAD(VyrBody* before, VyrBody* after) : content_(std::make_unique<Content>()), dimensionToGo_(0) {
  content_->comparesBodies = true;
  content_->bodies[0] = before;
  content_->bodies[1] = after;
}

VyrPAD::VyrPAD(const VyrFaceHashTable* before, const VyrFaceHashTable* after, int dimensionToGo)
    : content_(std::make_unique<Content>()), dimensionToGo_(dimensionToGo) {
  // A missing table counts as an empty set: all faces of the other one then appear or disappear.
  if (before) content_->faces[0] = *before;
  if (after) content_->faces[1] = *after;
}

VyrPAD::~VyrPAD() = default;

void VyrPAD::Run() {
  for (int which : {0, 1}) {
    content_->members[which].clear();
    content_->AddDomains(which);
  }
  for (int dimension = 2; dimension >= 0; --dimension) {
    // Emptied before the skip, so that a run with a higher limit leaves nothing of an earlier one.
    for (auto& side : content_->lists) side[dimension].RemoveAll();
    if (dimension < dimensionToGo_) continue;
    const VyrListPtrVyrCell cells[] = {content_->GetCells(0, dimension), content_->GetCells(1, dimension)};
    // Both sets must hold this dimension before the sorting below, as each list is looked up in
    // the set of the other side.
    for (int which : {0, 1}) content_->members[which].insert(cells[which].begin(), cells[which].end());
    // With A, B before and B, C after, A disappeared and B persists here; the second loop adds
    // only C, so that B is not listed twice.
    for (VyrCell* cell : cells[0]) {
      content_->lists[content_->members[1].contains(cell) ? 0 : 2][dimension].Append(cell);
    }
    for (VyrCell* cell : cells[1]) {
      if (!content_->members[0].contains(cell)) content_->lists[1][dimension].Append(cell);
    }
  }
}

const VyrListPtrVyrCell& VyrPAD::GetElements(int side, int kind) const {
  // Gives the returned reference something lasting to point to when the kind is unknown.
  static const VyrListPtrVyrCell none;
  const int dimension = GetDimension(kind);
  return dimension < 0 ? none : content_->lists[GetSideIndex(side)][dimension];
}

int VyrPAD::GetCount(int side, int kind) const {
  return GetElements(side, kind).Size();
}
VyrCell* VyrPAD::GetElement(int side, int kind, int position) const {
  return GetElements(side, kind)[position];
}

bool VyrPAD::Is(const VyrTopology* topology, int side) const {
  // What neither side holds, such as a cell below the lowest dimension compared, is false for
  // every side.
  const bool wasThere = content_->members[0].contains(topology), isThere = content_->members[1].contains(topology);
  return side == 0 ? wasThere && isThere : side > 0 ? !wasThere && isThere : wasThere && !isThere;
}

VyrBody* VyrPAD::GetBody(int which) const {
  // Bodies count from 1 here, 1 before and 2 after. Null also when face sets are compared.
  return which == 1 || which == 2 ? static_cast<VyrBody*>(content_->bodies[which - 1].get()) : nullptr;
}

VyrMultiPAD::VyrMultiPAD(const VyrListPtrVyrBody& before, const VyrListPtrVyrBody& after)
    : before_(before), after_(after), pairs_(std::min(before.Size(), after.Size())) {}

VyrPAD* VyrMultiPAD::Get(int inputIndex) const {
  if (inputIndex < 1 || inputIndex > static_cast<int>(pairs_.size())) return nullptr;
  // The vector counts from 0, the lists of bodies from 1. The comparison stays owned here, so the
  // pointer lives as long as this object.
  std::unique_ptr<VyrPAD>& pair = pairs_[inputIndex - 1];
  if (!pair) {
    pair = std::make_unique<VyrPAD>(before_[inputIndex], after_[inputIndex]);
    pair->Run();
  }
  return pair.get();
}

VyrListPtrVyrCell VyrMultiPAD::GetCells(int inputIndex, int type, int kind) const {
  const VyrPAD* const pair = Get(inputIndex);
  return pair ? pair->GetElements(type, kind) : VyrListPtrVyrCell();
}
