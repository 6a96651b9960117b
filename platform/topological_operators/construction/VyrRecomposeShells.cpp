/*
 * Makes a new body from a chosen part of the faces of an existing one and sorts these faces into
 * shells anew. Names are collected first, in kept_ and removed_. RunOperator then refuses
 * contradictory names, lists the faces with the shells that use them, drops those not wanted, and
 * lets Connect turn each group of cells into one oriented skin. Skins enclosed by another one can
 * be dropped before a shell is made from each remaining skin. When no skin is left the run still
 * succeeds, with a null result.
 */
#include "VyrRecomposeShells.h"

#include <unordered_map>

#include "VyrAllDomainsOf.h"
#include "VyrBody.h"
#include "VyrBoundedDomainIterator.h"
#include "VyrBoxTree.h"
#include "VyrCellGroups.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalList.h"
#include "VyrMathBox.h"
#include "VyrReportedCells.h"
#include "VyrShell.h"
#include "VyrUnfinishedBody.h"

namespace {

using Skin = std::vector<VyrMatterLocator::Skin>;

// Takes out the skins that lie inside what another one encloses.
void RemoveInternal(VyrBody* owner, std::vector<Skin>& skins) {
  std::vector<VyrMathBox> boxes(skins.size());
  std::vector<bool> isInternal(skins.size());
  for (std::size_t i = 0; i < skins.size(); ++i) {
    for (const auto& [face, sense] : skins[i]) {
      VyrMathBox box;
      // A face without a bounding box adds nothing, so the box of its skin may be smaller than the
      // skin.
      if (face->GetBoundingBox(box)) boxes[i].AddInside(box);
    }
  }
  const VyrBoxTree tree(boxes);
  for (int outer = 0; outer < static_cast<int>(skins.size()); ++outer) {
    std::vector<int> inside = tree.Find(boxes[outer]);
    // The tree gives candidates only. The skin itself, those already marked and those whose box is
    // not wholly contained go out here. As marked skins are gone from the list, the assignment
    // below can't clear a mark set by an earlier outer skin.
    std::erase_if(inside, [&](int i) { return i == outer || isInternal[i] || !boxes[outer].IsContaining(boxes[i]); });
    VyrListPtrVyrCell faces, border;
    for (const auto& [face, sense] : skins[outer]) faces.Append(face);
    if (!inside.empty()) owner->GetBorderOfCells(faces, border);
    // A skin with a free border encloses nothing, so it can't make another one internal. The
    // border is worked out just for skins that have candidates.
    if (inside.empty() || border.Size()) continue;
    const VyrMatterLocator locator(skins[outer]);
    // The faces may point inwards or outwards, so the answer from far away tells which sign means
    // outside. If that is 1, a skin located at -1 is internal, and the other way round. With 0 the
    // side is unknown and nothing is marked.
    const int outside = locator.TryToLookFromAfar();
    for (const int i : inside) isInternal[i] = outside != 0 && locator.Locate(skins[i]) == -outside;
  }
  std::size_t i = 0;
  // The flags are matched to the skins by a running counter, so skins must not be reordered or
  // shortened before this.
  std::erase_if(skins, [&](const Skin&) { return isInternal[i++]; });
}

}  // namespace

VyrRecomposeShells::VyrRecomposeShells(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body)
    : VyrTopOperator(factory, data), body_(body) {}

void VyrRecomposeShells::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(body_, VyrTopCheckJournalInputBody);
  VyrTopOperator::RequireDefinitionOfInputAndOutputObjects();
}

// ---- What stays

void VyrRecomposeShells::NameShells(const VyrListPtrVyrFace& faces, Names& names) const {
  // Shells are named through faces: what goes into the names is each domain that the face bounds
  // in the body, not the face.
  for (const VyrFace* const face : faces) {
    VyrBoundedDomainIterator shells(face, body_);
    while (const VyrDomain* const shell = shells.Next()) names.insert(shell);
  }
}

void VyrRecomposeShells::NameFaces(const VyrListPtrVyrCell& cells, Names& names) {
  for (const VyrCell* const cell : cells) {
    // A null or a cell that is not two-dimensional stops the call. Cells before it in the list
    // have been named by then.
    if (!cell || cell->GetDimension() != 2) throw VyrTopOpInError(7, "TopOpInInvalidDimension");
    names.insert(cell);
  }
}

// Lists each cell once, in the order of first meeting, with one use for each time a shell has it.
// A face between shells A and B gives one entry with two uses. The uses are thus never empty,
// which FindNamed and Connect need for front().
std::vector<VyrRecomposeShells::Face> VyrRecomposeShells::GetFaces() const {
  std::vector<Face> faces;
  std::unordered_map<const VyrCell*, std::size_t> places;
  for (VyrShell* const shell : VyrAllDomainsOf<VyrShell>(body_)) {
    for (int i = 1; i <= shell->GetNbCells(); ++i) {
      short sense = 1;
      VyrCell* const cell = shell->GetCell(i, &sense);
      const auto [place, isNew] = places.try_emplace(cell, faces.size());
      if (isNew) faces.push_back({cell, {}});
      faces[place->second].uses.push_back({shell, sense});
    }
  }
  return faces;
}

// A face named itself goes before a named shell, and then the first shell that uses it stands for
// it. Null means that neither the face nor a shell using it is named.
VyrShell* VyrRecomposeShells::FindNamed(const Face& face, const Names& names) {
  if (names.contains(face.cell)) return face.uses.front().shell;
  for (const Use& use : face.uses) {
    if (names.contains(use.shell)) return use.shell;
  }
  return nullptr;
}

int VyrRecomposeShells::GetConflictingShells(VyrShell*& first, VyrShell*& second) const {
  for (const Face& face : GetFaces()) {
    first = FindNamed(face, kept_);
    second = FindNamed(face, removed_);
    // Both lists reach the face, and with equal force: both name the face itself, or both just a
    // shell of it. If the face is kept and its shell removed, the closer name wins and there is no
    // conflict.
    if (first && second && kept_.contains(face.cell) == removed_.contains(face.cell)) return 1;
  }
  first = second = nullptr;
  return 0;
}

// ---- Run

int VyrRecomposeShells::RunOperator() {
  VyrShell *kept = nullptr, *removed = nullptr;
  if (GetConflictingShells(kept, removed)) throw VyrTopOpInError("TopOpInConflictingShells");
  std::vector<Face> faces = GetFaces();
  // A face kept by its own name stays whatever is said of its shells. Otherwise removal wins, and
  // once anything is named to be kept, a face that these names don't reach goes too. With kept_
  // empty, all that is not removed stays.
  std::erase_if(faces, [&](const Face& face) {
    if (kept_.contains(face.cell)) return false;
    return FindNamed(face, removed_) || (!kept_.empty() && !FindNamed(face, kept_));
  });
  std::vector<Skin> skins = Connect(faces);
  if (removesInternal_) RemoveInternal(body_, skins);
  SetResult(nullptr);
  if (skins.empty()) return 0;

  VyrUnfinishedBody result(GetFactory());
  for (const Skin& skin : skins) {
    VyrShell* const shell = result.Get()->CreateShell();
    for (const auto& [face, sense] : skin) shell->AddCell(face, sense);
    result.Get()->AddDomain(shell);
  }
  Report(result.Get());
  SetResult(result.Keep());
  return 0;
}

std::vector<Skin> VyrRecomposeShells::Connect(const std::vector<Face>& faces) const {
  VyrListPtrVyrCell cells;
  for (const Face& face : faces) cells.Append(face.cell);
  // The groups hold numbers into cells, which count from 1, while faces counts from 0. Both have
  // the same order, so cell i belongs to faces[i - 1].
  const VyrCellGroups groups(cells);
  std::vector<Skin> skins;
  VyrRawCollint senses;
  senses.Size(cells.Size());
  for (int group = 0; group < groups.Size(); ++group) {
    // One shell sets the senses to start from, as a face between two shells may have opposite
    // senses in them. Faces that this shell doesn't use get no sense here and rely on Orient.
    const VyrShell* const leader = faces[groups[group][0] - 1].uses.front().shell;
    for (const int i : groups[group]) {
      for (const Use& use : faces[i - 1].uses) {
        if (use.shell == leader) senses[i] = use.sense;
      }
    }
    groups.Orient(group, senses);
    Skin& skin = skins.emplace_back();
    // Anything but -1 becomes 1, so a sense of 0 also ends as 1.
    for (const int i : groups[group])
      skin.push_back({static_cast<VyrFace*>(cells[i]), static_cast<short>(senses[i] == -1 ? -1 : 1)});
  }
  return skins;
}

void VyrRecomposeShells::Report(const VyrBody* result) {
  if (!GetJournal()) return;
  VyrListPtrVyrCell named;
  VyrGetReportedCells(body_, named);
  VyrListPtrVyrGeometry deleted;
  // Of the cells reported for the input body, those that the result no longer contains are
  // journalled as deleted.
  for (VyrCell* const cell : named) {
    if (!cell->IsIn(result)) deleted.Append(cell);
  }
  GetJournal()->ReportDeletion(deleted);
}

VyrRecomposeShells* VyrCreateRecomposeShells(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body) {
  // A missing factory or body gives null instead of an operator; data is not looked at.
  if (VyrIsMissing({factory, body})) return nullptr;
  return new VyrRecomposeShells(factory, data, body);
}
