/*
 * Orders the faces in the shells of a result by the input faces they come from.
 * Run_IndexingOfInputs numbers the faces of all inputs in one row and has to come before Run. Run
 * then gives each output face the lowest number found for itself or its journal origins, and
 * refills a shell whose order differs. The functions at the end copy shells and bodies round the
 * same faces.
 */
#include "VyrFaceOrder.h"

#include <tuple>

#include "VyrAllDomainsOf.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrFace.h"
#include "VyrFaceTree.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrLump.h"
#include "VyrMathBox.h"
#include "VyrShell.h"
#include "VyrTolerance.h"
#include "VyrTopJournalTools.h"
#include "VyrVolume.h"

void VyrFaceOrder::Run_IndexingOfInputs() {
  for (const VyrBody* const input : inputs_) {
    if (!input) continue;
    Numbers& numbers = numbers_.emplace_back();
    // Numbers run on from input to input: with 6 and 4 faces, the second input has 6 before it,
    // and its third face is 3 in its own table and 9 in the row. 0 stays free for faces of no
    // input.
    numbers.before = count_;
    const std::shared_ptr<const VyrFaceTree> tree = VyrFaceTree::Find(*input);
    // A tree with neighbours can look up its faces by itself, so no table is made for that input.
    if (tree && tree->HasNeighbours()) {
      numbers.known = tree;
      count_ += tree->GetNbFaces();
      continue;
    }
    VyrListPtrVyrCell faces;
    input->GetAllCells(faces, 2);
    for (const VyrCell* const face : faces) numbers.made[face] = ++count_ - numbers.before;
  }
}

void VyrFaceOrder::Run() {
  if (VyrIsMissing({output_})) return;
  // A journal names few faces of a large result: the others are their own origins.
  std::unordered_set<const VyrGeometry*> named;
  VyrListPtr<VyrKroJournal> entries;
  VyrTopJournalTools::GetAllItemsWithoutTass(journal_, entries);
  for (VyrKroJournal* const entry : entries) {
    VyrListPtrVyrGeometry made;
    entry->GetItem()->GetLastObjs(made);
    named.insert(made.begin(), made.end());
  }
  for (VyrShell* const shell : VyrAllDomainsOf<VyrShell>(output_)) SortShell(shell, named);
}

int VyrFaceOrder::FindIndex(const VyrCell* inputFace, int guess) const {
  for (const Numbers& numbers : numbers_) {
    const int before = numbers.before;
    // The guess is shifted to count from this input's first face, as its own numbers do. 0 means
    // not found, and the first input that knows the face decides.
    const int index = numbers.known ? numbers.known->GetNeighbours().FindFace(inputFace, guess - before)
                                    : numbers.made.Get(inputFace);
    if (index) return before + index;
  }
  return 0;
}

std::vector<int> VyrFaceOrder::FindIndexes(const VyrShell& shell, const Named& named) const {
  std::vector<int> indexes;
  indexes.reserve(shell.GetNbCells());
  VyrListPtrVyrGeometry origins;
  int latest = 0;
  for (const VyrUse& use : shell.GetUses()) {
    int first = FindIndex(static_cast<const VyrCell*>(use.held), latest + 1);
    if (named.contains(use.held)) {
      origins.RemoveAll();
      journal_->FindFirsts(use.held, origins);
      for (const VyrGeometry* const origin : origins) {
        const auto* const cell = VyrAs<VyrCell>(origin);
        const int index = cell ? FindIndex(cell, latest + 1) : 0;
        // A face with no number of its own and origins 7 and 4 gets 4. An origin that is not found
        // gives 0, which does not replace a number.
        if (first == 0 || (index > 0 && index < first)) first = index;
      }
    }
    indexes.push_back(first);
    if (first) latest = first;
  }
  return indexes;
}

void VyrFaceOrder::SortShell(VyrShell* shell, const Named& named) const {
  const std::vector<int> indexes = FindIndexes(*shell, named);
  // Numbers have to rise strictly: 1, 2, 2 goes on to the sorting, as the two pieces of face 2
  // still have to be ordered by place.
  const bool isInOrder = std::adjacent_find(indexes.begin(), indexes.end(), std::greater_equal<>()) == indexes.end();
  if (isInOrder) return;
  struct Entry {
    VyrCell* face;
    short sense;
    int index;
    long place[3] = {0, 0, 0};
  };
  std::vector<Entry> entries;
  // Slot 0 counts the faces that come from no input.
  std::vector<int> pieces(count_ + 1);  // of each input face
  for (int i = 1; i <= shell->GetNbCells(); ++i) {
    Entry& entry = entries.emplace_back();
    entry.face = shell->GetCell(i, &entry.sense);
    entry.index = indexes[i - 1];
    ++pieces[entry.index];
  }
  const double resolution = shell->GetTolerance().GetResolution();
  for (Entry& entry : entries) {
    // A single piece is told by its number alone, so its box is not needed.
    if (pieces[entry.index] == 1) continue;
    VyrMathBox box;
    entry.face->GetBoundingBox(box);
    const VyrMathPoint center = box.GetCenter();
    // Rounded, since other runs come out a little aside.
    const double values[] = {center.GetX(), center.GetY(), center.GetZ()};
    // The grid is 100 resolutions wide: at a resolution of 0.001, centers at 12.34 and 12.341 both
    // give 123.
    for (const int k : {0, 1, 2}) entry.place[k] = std::lround(values[k] / (100 * resolution));
  }
  // What comes from no input face stands last.
  const auto isBefore = [](const Entry& a, const Entry& b) {
    const bool isNew = a.index == 0, isOtherNew = b.index == 0;
    return std::tie(isNew, a.index, a.place[0], a.place[1], a.place[2]) <
           std::tie(isOtherNew, b.index, b.place[0], b.place[1], b.place[2]);
  };
  // A shell that proves to be in order is left untouched. Pieces that tie in place as well keep
  // their given order through the stable sort.
  if (std::is_sorted(entries.begin(), entries.end(), isBefore)) return;
  std::stable_sort(entries.begin(), entries.end(), isBefore);
  // The entries already hold each face with its sense, so the shell can be emptied and filled
  // again.
  shell->RemoveAllCells();
  for (const Entry& entry : entries) shell->AddCell(entry.face, entry.sense);
}

// ---- Copies

VyrShell* VyrFaceOrder::DuplicateShell(VyrShell* shell, VyrBody* target) {
  if (VyrIsMissing({shell, target})) return nullptr;
  // Only the shell is new: it holds the same faces with the same senses.
  VyrShell* const copy = target->CreateShell(shell->GetLocation());
  for (int i = 1; i <= shell->GetNbCells(); ++i) {
    short sense = 1;
    VyrCell* const face = shell->GetCell(i, &sense);
    copy->AddCell(face, sense);
  }
  return copy;
}

VyrBody* VyrFaceOrder::DuplicateAllShells(VyrBody* body) {
  if (VyrIsMissing({body})) return nullptr;
  VyrBody* const copy = body->GetFactory()->CreateBody();
  // Shells, and lumps with their volumes, are made anew in the copy. Domains of other kinds are
  // left out.
  for (int i = 1; VyrDomain* const domain = body->GetDomain(i); ++i) {
    if (domain->IsATypeOf(VyrShell::kTypeId)) {
      copy->AddDomain(DuplicateShell(static_cast<VyrShell*>(domain), copy));
    } else if (domain->IsATypeOf(VyrLump::kTypeId)) {
      VyrLump* const lump = copy->CreateLump();
      for (int k = 1; k <= domain->GetNbCells(); ++k) {
        short sense = 1;
        const auto* const volume = static_cast<VyrVolume*>(domain->GetCell(k, &sense));
        VyrVolume* const made = copy->CreateVolume();
        for (int s = 1; VyrShell* const shell = volume->GetDomain(s); ++s) made->AddDomain(DuplicateShell(shell, copy));
        lump->AddCell(made, sense);
      }
      copy->AddDomain(lump);
    }
  }
  return copy;
}
