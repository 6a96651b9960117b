/*
 * Makes the cells and domains of a body, closes the body for editing and answers questions about
 * its content. What is made here passes through Mark, which refuses a deleted body and hands on
 * the polyhedral flag. Content hangs in a tree of uses, in which one part can be held several
 * times, so the deep walks of MarkPolyhedral and Completed remember tags. Completed finishes
 * domains and cells first, then reports an unsound cell, and sets the frozen flags last.
 */
#include "VyrBody.h"

#include "VyrBorderIterator.h"
#include "VyrCellGroups.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrKroCheckBehavior.h"
#include "VyrLoop.h"
#include "VyrLump.h"
#include "VyrPoint.h"
#include "VyrShell.h"
#include "VyrSurface.h"
#include "VyrTagTable.h"
#include "VyrTouchMarks.h"
#include "VyrVertex.h"
#include "VyrVertexInFace.h"
#include "VyrVertexInVolume.h"
#include "VyrVolume.h"
#include "VyrWire.h"
#include "VyrWithReason.h"

namespace {
// Goes on below an object when the visit answers true.
template <class Visit>
void WalkDown(const VyrTopology& top, const Visit& visit) {
  for (const VyrUse& use : top.GetUses()) {
    // A part is offered once for each use, so a visitor that must not go through shared parts
    // again has to answer false the second time.
    if (visit(*use.held)) WalkDown(*use.held, visit);
  }
}
}  // namespace

VyrBody::VyrBody(VyrGeoFactory* factory) : VyrTopology(factory, kBody) {}

int VyrBody::GetDimension() const {
  // A body without domains keeps -1, which is below the dimension of any cell.
  int highest = -1;
  for (const VyrUse& use : GetUses()) highest = std::max(highest, use.held->GetDimension());
  return highest;
}

// ---- Construction

template <class T>
T* VyrBody::Mark(T* made) const {
  if (IsDeleted()) {
    delete made;  // no factory owns it
    throw VyrTopOpIntError(51, "TopOpIntInvalidInput");
  }
  made->polyhedral_ = polyhedral_;
  return made;
}

VyrVertex* VyrBody::CreateVertex(VyrPoint* point) {
  if (point) IsUsable(point);
  VyrVertex* const vertex = Mark(new VyrVertex(GetFactory(), this));
  if (point) vertex->SetPoint(point);
  return vertex;
}

VyrEdge* VyrBody::CreateEdge(VyrEdgeCurve* curve, short orientation) {
  if (curve) IsUsable(curve);
  VyrEdge* const edge = Mark(new VyrEdge(GetFactory(), this));
  edge->SetCurve(curve, orientation);
  return edge;
}

VyrFace* VyrBody::CreateFace(VyrSurface* surface, short orientation) {
  if (surface) IsUsable(surface);
  VyrFace* const face = Mark(new VyrFace(GetFactory(), this));
  face->SetSurface(surface, orientation);
  return face;
}

VyrVolume* VyrBody::CreateVolume() {
  return Mark(new VyrVolume(GetFactory(), this));
}

VyrCell* VyrBody::CreateCell(int dimension) {
  switch (dimension) {
    case 0:
      return Mark(new VyrVertex(GetFactory(), this));
    case 1:
      return Mark(new VyrEdge(GetFactory(), this));
    case 2:
      return Mark(new VyrFace(GetFactory(), this));
    case 3:
      return Mark(new VyrVolume(GetFactory(), this));
  }
  throw VyrTopOpIntError(51, "TopOpIntInvalidInput");
}

VyrDomain* VyrBody::CreateDomain(int dimension, int spaceDimension, int location) {
  VyrDomain* domain = nullptr;
  // The pairs exclude each other, so at most one of these lines makes a domain. Any other pair,
  // such as dimension 2 in space 2, leaves null and throws below.
  if (spaceDimension == 2 && dimension == 0) domain = Mark(new VyrVertexInFace(GetFactory()));
  if (spaceDimension == 2 && dimension == 1) domain = CreateLoop(location);
  if (spaceDimension == 3 && dimension == 0) domain = CreateVertexDomain();
  if (spaceDimension == 3 && dimension == 1) domain = CreateWire();
  if (spaceDimension == 3 && dimension == 2) domain = CreateShell(location);
  if (spaceDimension == 3 && dimension == 3) domain = CreateLump();
  if (!domain) throw VyrTopOpIntError(51, "TopOpIntInvalidInput");
  return domain;
}

VyrWire* VyrBody::CreateWire() {
  return Mark(new VyrWire(GetFactory()));
}
VyrLoop* VyrBody::CreateLoop(int location) {
  return Mark(new VyrLoop(GetFactory(), location));
}
VyrShell* VyrBody::CreateShell(int location) {
  return Mark(new VyrShell(GetFactory(), location));
}
VyrLump* VyrBody::CreateLump() {
  return Mark(new VyrLump(GetFactory()));
}
VyrVertexInVolume* VyrBody::CreateVertexDomain() {
  return Mark(new VyrVertexInVolume(GetFactory()));
}

// ---- Connected cells

int VyrBody::GroupConnectedCells(const VyrListPtrVyrCell& cells, VyrListPtrVyrCell& ordered, VyrRawCollint& sizes,
                                 VyrRawCollint* orientations) const {
  const VyrCellGroups groups(cells);
  VyrRawCollint senses;
  for (int group = 0; group < groups.Size(); ++group) {
    // The groups hold indices into the input list, and the first member decides for the whole
    // group whether it consists of faces.
    const bool areFaces = cells[groups[group][0]]->GetDimension() == 2;
    if (orientations && areFaces) groups.Orient(group, senses);
    int size = 0;
    for (const int i : groups[group]) {
      if (groups.IsNamedAgain(i)) continue;
      ordered.Append(cells[i]);
      // The senses are looked up by index in the input list, not by place in the group. Groups
      // that are not faces were never oriented and get 1.
      if (orientations) orientations->Append(areFaces ? senses[i] : 1);
      // Only what is appended is counted, so the sizes still cut the ordered list exactly into its
      // groups when an index is skipped.
      ++size;
    }
    sizes.Append(size);
  }
  return groups.Size();
}

void VyrBody::GetBorderOfCells(const VyrListPtrVyrCell& cells, VyrListPtrVyrCell& border) const {
  // Keeps the border cells in the order in which they are first met, so the result follows the
  // order of the input.
  VyrListPtrVyrCell met;
  VyrObjectTable<int> uses;
  for (const VyrCell* const cell : cells) {
    if (!cell) continue;
    VyrBorderIterator around(cell);
    short side = 1;
    while (VyrCell* const at = around.Next(&side)) {
      if (uses[at] == 0) met.Append(at);
      // An edge between two of the given faces gets 1 + 1 = 2 and drops out below, while an edge
      // that one face uses once stays at 1 and is border. Adding 2 for an inner cell keeps it from
      // ever ending at 1.
      uses[at] += side == 2 ? 2 : 1;  // what lies inside has the face on both sides
    }
  }
  for (VyrCell* const at : met) {
    if (uses.Get(at) == 1) border.Append(at);
  }
}

// A marked copy may hold cells that this body has made before it was marked itself.
void VyrBody::MarkPolyhedral() {
  // Set on the body itself so that Mark hands the flag to whatever is made later; the walk deals
  // with what is already held.
  polyhedral_ = true;
  VyrTagSet seen;
  WalkDown(*this, [&](VyrTopology& part) {
    if (part.polyhedral_ && part.frozen_) return false;  // marked with all that it holds
    part.polyhedral_ = true;
    return seen.Insert(part.GetTag());
  });
}

// ---- Completion

void VyrBody::Freeze(VyrKroOperator*) {
  Completed(1);
}

void VyrBody::Completed(int check, const char* label, VyrTopData* data) {
  VyrListPtrVyrDomain domains;
  GetAllDomains(domains);
  for (VyrDomain* domain : domains) {
    if (!domain->IsFrozen()) domain->Completed(0, label, data);
  }
  const bool isChecked = check == 1 && VyrKroCheckBehavior::GetDefinition() == 0;
  VyrListPtr<VyrTopology> parts;  // that are not frozen yet, each once
  const VyrCell* unsound = nullptr;
  VyrTagSet seen;
  WalkDown(*this, [&](VyrTopology& part) {
    // The walk stops at frozen parts, so what lies below them is neither completed nor checked
    // again. Tags keep a shared part from being listed twice.
    if (part.IsFrozen() || !seen.Insert(part.GetTag())) return false;
    parts.Append(&part);
    // Loops may be open between two edits, but a frozen one could never be closed or put in order.
    const bool isCell = part.GetRole() == kCell;
    if (isCell || (check == 1 && part.GetTypeId() == VyrLoop::kTypeId)) part.Completed(0, label, data);
    // Only the first unsound cell is kept for the message. The walk goes on, so the other cells
    // are still completed.
    if (isCell && isChecked && !unsound && !static_cast<VyrCell&>(part).Check()) unsound = static_cast<VyrCell*>(&part);
    return true;
  });
  if (check != 1) return;
  // The throw comes before this function sets any frozen flag.
  if (unsound) {
    const std::string reason = "edge " + std::to_string(unsound->GetTag()) +
                               " does not run from its start to its end vertex: give its ends points on its curve, in "
                               "the order of that, which are points of the vertices, too";
    throw VyrWithReason(VyrTopOpIntError(15, "TopOpIntBadTopology"), reason.c_str());
  }
  VyrTouchMarks* const marks = VyrTouchMarks::Get(GetFactory());
  // The marks end only when the body goes from open to frozen, so this must stand before the flag
  // is set. A later call on a frozen body leaves them alone but still freezes parts added since.
  if (marks && !frozen_) marks->EndMarksIn(this, this);
  frozen_ = true;
  for (VyrTopology* const part : parts) part->frozen_ = true;
}

// ---- Content

bool VyrBody::IsHomogeneous() const {
  for (const VyrUse& use : GetUses()) {
    // GetDimension gives the highest dimension, so if every domain equals it they are all equal.
    if (use.held->GetDimension() != GetDimension()) return false;
  }
  return GetUses().Size() > 0;
}

bool VyrBody::IsManifold() const {
  VyrListPtrVyrCell edges;
  GetAllCells(edges, 1);
  // A body without edges counts as manifold, because all_of holds for an empty range.
  return std::all_of(edges.begin(), edges.end(), [&](const VyrCell* edge) {
    VyrListPtrVyrCell faces;
    edge->GetBoundedCells(this, faces);
    return faces.Size() <= 2;
  });
}

int VyrBody::GetNbCells(int dimension) const {
  VyrListPtrVyrCell cells;
  GetAllCells(cells, dimension);
  return cells.Size();
}

void VyrBody::CountCells(int& vertices, int& edges, int& faces, int& volumes) const {
  vertices = GetNbCells(0);
  faces = GetNbCells(2);
  volumes = GetNbCells(3);
  edges = GetNbCells(1);
  for (const VyrUse& use : GetUses()) {
    if (use.held->GetDimension() != 1) continue;
    VyrListPtrVyrCell cells;
    use.held->GetAllCells(cells, 1);
    // GetNbCells has counted each edge once, so only the further uses are added. A wire that runs
    // forth and back over 3 edges has 6 uses and 3 cells: 3 are added, which makes 6.
    edges += use.held->GetUses().Size() - cells.Size();
  }
}

void VyrBody::GetAllDomains(VyrListPtrVyrDomain& domains, int lowest, int highest) const {
  VyrListPtrVyrDomain all;
  bool hasVolumes = false;
  for (const VyrUse& use : GetUses()) {
    all.Append(static_cast<VyrDomain*>(use.held));
    if (use.held->GetDimension() != 3) continue;
    hasVolumes = true;
    for (const VyrUse& volume : use.held->GetUses()) {
      // The way down is domain, volume, shell. It ends there, so the loops below the faces are not
      // reached.
      for (const VyrUse& shell : volume.held->GetUses()) all.Append(static_cast<VyrDomain*>(shell.held));
    }
  }
  // A shell can be met from two volumes that share it. Without volumes only the body's own domains
  // were listed.
  if (hasVolumes) all.RemoveDuplicates();
  for (VyrDomain* domain : all) {
    // The range is applied after the descent, so asking for dimension 2 alone still finds the
    // shells of volumes although their lumps are left out.
    if (domain->GetDimension() >= lowest && domain->GetDimension() <= highest) domains.Append(domain);
  }
}
