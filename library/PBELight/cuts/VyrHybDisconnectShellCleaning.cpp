// Merging of faces that the cut has left too thin.
#include "QlmLightProtectedUtilities.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrHashTable.h"
#include "VyrHybDisconnectShell.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrSimplifyOperator.h"

namespace {

// The cells of the inputs from which cells of the result come.
class Origins {
public:
  // Reads the journal once, when built. Merges made later are not seen, which is why CleanOnce
  // builds a new one for each pass.
  explicit Origins(VyrKroJournalList* journal) {
    CellHashTableAssocList::FillFromJournal(journal, nullptr, &origins_);
    for (const auto& [key, unused] : origins_) made_.Append(static_cast<VyrCell*>(key));
  }
  const VyrListPtrVyrCell& GetMadeCells() const { return made_; }
  const VyrCell* GetOrigin(const VyrCell* cell) {
    // A cell may have several origins; the first one stands for all. Cells without an entry give
    // null, which FindEdgesToNeighbour takes as related to nothing.
    const VyrListPtrVyrCell* const found = origins_.GetAssociated(cell);
    return found ? (*found)[1] : nullptr;
  }

private:
  CellHashTableAssocList origins_;
  VyrListPtrVyrCell made_;
};

// The edges to the neighbour that takes a thin face over: one that shares more than half of its border, above all one
// from the same face of the input, else the longest one. None when the face stays.
VyrListPtrVyrCell FindEdgesToNeighbour(VyrFace* thin, const VyrBody* body, double tolerance, Origins& origins) {
  struct Neighbour {
    const VyrCell* face;
    VyrListPtrVyrCell edges;
    double length;
  };
  std::vector<Neighbour> neighbours;
  double perimeter = 0;
  for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(thin)) {
    const double length = edge->GetLength();
    perimeter += length;
    VyrListPtrVyrCell faces;
    edge->GetBoundedCells(body, faces);
    for (VyrCell* const face : faces) {
      if (face == thin) continue;
      auto known =
          std::find_if(neighbours.begin(), neighbours.end(), [&](const Neighbour& n) { return n.face == face; });
      // A neighbour met along several edges keeps one entry, in which the edges gather and their
      // lengths add up.
      if (known == neighbours.end()) known = neighbours.insert(known, {face, {}, 0});
      known->edges.Append(edge);
      known->length += length;
    }
  }
  // The tolerance lets in neighbours that miss half of the border by a little. A strip 10 by 0.1
  // has a perimeter of 20.2; with a tolerance of 0.2 the limit is 9.9, so the neighbour along a
  // long side of 10 stays. Against the bare half, 10.1, it would be dropped.
  std::erase_if(neighbours, [&](const Neighbour& n) { return n.length <= perimeter / 2 - tolerance; });
  if (neighbours.empty()) return {};
  // With the longest first, the search below finds the longest related neighbour, and the front
  // serves as fallback. Equal lengths keep the order in which they were met.
  std::stable_sort(neighbours.begin(), neighbours.end(),
                   [](const Neighbour& a, const Neighbour& b) { return a.length > b.length; });
  const VyrCell* const origin = origins.GetOrigin(thin);
  const auto related = std::find_if(neighbours.begin(), neighbours.end(),
                                    [&](const Neighbour& n) { return origin && origins.GetOrigin(n.face) == origin; });
  return (related == neighbours.end() ? neighbours.begin() : related)->edges;
}

// The neighbour has grown and the thin face has gone: they were not merged as equals.
void TellThinFacesDeleted(VyrKroJournalList& journal, const VyrCellHashTable& thinFaces) {
  journal.Tass();
  VyrListPtrVyrKroJournal merges;
  // The merges are gathered before any is changed, because the loop below adds entries to this
  // same journal.
  for (VyrKroJournal* entry = nullptr; (entry = journal.Next(entry));) {
    if (entry->GetItem()->GetType() == VyrKroJournal::Absorption) merges.Append(entry);
  }
  for (VyrKroJournal* const merge : merges) {
    VyrListPtrVyrGeometry merged, made, kept, thin;
    merge->GetItem()->GetFirstObjs(merged);
    merge->GetItem()->GetLastObjs(made);
    for (VyrGeometry* const object : merged) {
      const auto* const face = VyrAs<VyrFace>(object);
      (face && thinFaces.Contains(face) ? thin : kept).Append(object);
    }
    if (!thin.Size()) continue;
    // If all merged faces were thin, the last one is kept so that the made face still has a
    // source. Of thin faces A and B, B is reported as modified and A as deleted.
    if (!kept.Size()) {
      kept.Append(thin[thin.Size()]);
      thin.Remove(kept);
    }
    // The absorption is switched off, as the modification and the deletion now tell the same
    // event.
    merge->SetActiveMode(0);
    journal.ReportModification(kept, made);
    journal.ReportDeletion(thin);
  }
  journal.Tass();
}

}  // namespace

void VyrHybDisconnectShell::CleanResult() {
  if (!GetInternalReport()) return;
  VyrCellHashTable soundFaces;
  // Goes on while each pass finds fewer thin faces than the one before, so it must end. Counts of
  // 5, 3 and 3 stop it after the third pass. Faces once found sound are remembered across passes
  // and not measured again.
  for (int before = std::numeric_limits<int>::max(), found = 0;
       (found = CleanOnce(soundFaces)) > 0 && found < before;) {
    before = found;
  }
}

int VyrHybDisconnectShell::CleanOnce(VyrCellHashTable& soundFaces) {
  Origins origins(GetInternalReport());
  VyrCellHashTable thinFaces, edges;
  for (VyrCell* const cell : origins.GetMadeCells()) {
    if (cell->GetDimension() != 2 || !cell->IsIn(GetTargetBody()) || soundFaces.Contains(cell)) continue;
    const bool isThin = QlmLightProtectedUtilities::IsAThinFace(cell, GetFactory(), GetSoftwareConfiguration(),
                                                                options_.cleaningTolerance);
    (isThin ? thinFaces : soundFaces).Insert(cell);
  }
  for (VyrCell* const face : thinFaces) {
    edges.Insert(
        FindEdgesToNeighbour(static_cast<VyrFace*>(face), GetTargetBody(), options_.cleaningTolerance, origins));
  }
  // Thin faces may be left, but none has a neighbour to take it over, so the zero ends the loop in
  // CleanResult.
  if (!edges.Size()) return 0;

  // The merges get a journal of their own, so that the rewriting of absorptions cannot touch
  // entries of the cut itself.
  const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(GetSoftwareConfiguration()));
  VyrTopData data(GetSoftwareConfiguration(), journal.get());
  VyrSimplifyOperator simplify(GetFactory(), &data);
  simplify.SetBody(GetTargetBody());
  simplify.SimplifyByCells(edges);
  simplify.Run();
  // The journal must be rewritten before it is used: the stored cells are updated from it, and
  // then it joins the internal report.
  TellThinFacesDeleted(*journal, thinFaces);
  UpdateStoredCells(journal.get());
  GetInternalReport()->InsertJournal(journal.get());
  return thinFaces.Size();
}

void VyrHybDisconnectShell::UpdateStoredCells(VyrKroJournalList* journal) {
  CellHashTableAssocList images;
  CellHashTableAssocList::FillFromJournal(journal, &images, nullptr);
  // A cell without an entry was not touched and stays. One with images is replaced by the last of
  // them, and one whose list of images is empty is dropped.
  std::erase_if(separateCells_, [&](StoredCell& stored) {
    const VyrListPtrVyrCell* const found = images.GetAssociated(stored.cell.get());
    if (!found) return false;
    if (found->Size()) stored.cell = (*found)[found->Size()];
    return found->Size() == 0;
  });
}
