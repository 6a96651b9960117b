// What a sewing tells: reports for its caller, and traces with the debug channel of sewings.
#include "VyrBody.h"
#include "VyrDomain.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrSewing.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"

void VyrSewing::Journal(VyrKroJournal::Type type, const VyrListPtrVyrFace& oldFaces,
                        const VyrListPtrVyrFace& newFaces) {
  if (!journal_) return;
  if (type != VyrKroJournal::Deletion) {
    // A face that was not parted stays what it is.
    if (!newFaces.Size() || oldFaces == newFaces) return;
    const bool isOneToOne = oldFaces.Size() == newFaces.Size();
    return journal_->Report(isOneToOne ? VyrKroJournal::Modification : VyrKroJournal::Subdivision, oldFaces, newFaces);
  }
  VyrListPtrVyrGeometry covered;
  if (keepCoveredFaces_) GetCoveredFaces(covered);
  for (VyrFace* const face : oldFaces) {
    if (covered.Locate(face)) continue;
    VyrListPtrVyrGeometry lasts;
    journal_->FindLasts(face, lasts);
    const bool isReplaced = std::any_of(lasts.begin(), lasts.end(), [&](VyrGeometry* last) {
      VyrFace* const image = ConvertToFace(last);
      return image && image != face && domainToSew_->GetPosition(image);
    });
    if (!isReplaced) journal_->ReportDeletion({face});
  }
}

void VyrSewing::GetCoveredFaces(VyrListPtrVyrGeometry& covered) {
  for (VyrKroJournal* entry = journal_->Next(nullptr); entry; entry = journal_->Next(entry)) {
    const VyrKroJournalItem* const item = entry->GetItem();
    if (item && item->GetType() == VyrKroJournal::Modification && item->GetAssociatedInfo()) {
      item->GetOldObjects(covered);
    }
  }
}

// -------------------------------------------------------------------------------------------------------- Traces

void VyrSewing::Trace(const char* text, const VyrTopology* object) const {
  if (!traces_) return;
  VyrKroOutput& out = VyrKroOutput::GetOut();
  out << "VyrSewing : " << text;
  if (object) out << static_cast<int>(object->GetTag());
  out << "\n";
}

namespace {
const char* GetKind(const VyrCell& cell) {
  static constexpr const char* kKinds[] = {"vertex ", "edge ", "face "};
  return cell.GetDimension() <= 2 ? kKinds[cell.GetDimension()] : "inconnu ";
}

void WriteSupports(VyrKroOutput& out, const VyrCell& cell) {
  VyrListPtrVyrCell supports;
  VyrTopologicalOperator::GetAllCellSupports(&cell, supports);
  if (!supports.Size()) out << " sans support ?????";
  for (const VyrCell* const support : supports) {
    out << " avec support " << GetKind(*support) << static_cast<int>(support->GetTag());
  }
  out << "\n";
}
}  // namespace

void VyrSewing::WriteInformation(VyrDomain* domain) {
  VyrKroOutput& out = VyrKroOutput::GetOut();
  for (int i = 1; i <= domain->GetNbCells(); ++i) {
    VyrFace* const face = ConvertToFace(domain->GetCell(i));
    if (!face) return;
    VyrListPtrVyrCell cuts, borders;
    op_->DumpCutting(face, cuts);
    face->GetAllCells(borders, 1);
    for (VyrCell* const border : borders) op_->DumpCutting(face, border, cuts);
    cuts.RemoveDuplicates();
    out << " Traitement Face " << static_cast<int>(face->GetTag());
    out << (cuts.Size() ? " -        COUPANTES BOOLEENNES \n" : " - PAS DE COUPANTE BOOLEENNE \n");
    VyrListPtrVyrCell ends;
    for (const VyrCell* const cut : cuts) cut->GetAllCells(ends, 0);
    for (VyrCell* const end : ends) cuts.AppendIfAbsent(end);
    for (const VyrCell* const cut : cuts) {
      const auto* const edge = dynamic_cast<const VyrEdge*>(cut);
      out << (edge ? " - Edge " : " - Vertex ") << static_cast<int>(cut->GetTag());
      WriteSupports(out, *cut);
      if (!edge || !edge->GetStartVertex() || !edge->GetEndVertex()) continue;
      out << "   - Start Vertex " << static_cast<int>(edge->GetStartVertex()->GetTag()) << " - End Vertex "
          << static_cast<int>(edge->GetEndVertex()->GetTag()) << "\n";
    }
  }
}
