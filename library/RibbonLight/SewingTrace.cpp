/*
 * Writes a readable trace of a sewing to the stream of VyrKroOutput. TraceSewing and TraceJournal
 * ask IsSewingTraced first and stay silent while the channel is off. TraceCuttings does not ask,
 * so a caller that wants silence makes the test before the call.
 */
#include "SewingTrace.h"

#include "VyrAs.h"
#include "VyrDomain.h"
#include "VyrEdge.h"
#include "VyrEnvironment.h"
#include "VyrFace.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"

bool IsSewingTraced() {
  return GetTopRibDebug(kSewingDebug) != nullptr;
}

void TraceSewing(const char* text, const VyrTopology* object) {
  if (!IsSewingTraced()) return;
  VyrKroOutput& out = VyrKroOutput::GetOut();
  out << "VyrSewing : " << text;
  if (object) out << static_cast<int>(object->GetTag());
  out << "\n";
}

void TraceJournal(VyrKroJournalList* journal) {
  if (journal && IsSewingTraced()) journal->Dump(VyrKroOutput::GetOut());
}

namespace {
const char* GetKind(const VyrCell& cell) {
  // Indexed by dimension, 0 to 2; a volume, of dimension 3, falls to the last text. The trailing
  // blanks part the kind from the tag that follows.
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

void TraceCuttings(VyrTopologicalOperator& op, const VyrDomain& domain) {
  VyrKroOutput& out = VyrKroOutput::GetOut();
  for (int i = 1; i <= domain.GetNbCells(); ++i) {
    VyrFace* const face = VyrAs<VyrFace>(domain.GetCell(i));
    // A cell that is no face ends the whole trace, not just its own turn.
    if (!face) return;
    VyrListPtrVyrCell cuts, borders;
    op.DumpCutting(face, cuts);
    face->GetAllCells(borders, 1);
    // The same cell can cut the face and one of its borders, so duplicates go before the list is
    // judged empty or printed.
    for (VyrCell* const border : borders) op.DumpCutting(face, border, cuts);
    cuts.RemoveDuplicates();
    out << " Traitement Face " << static_cast<int>(face->GetTag());
    out << (cuts.Size() ? " -        COUPANTES BOOLEENNES \n" : " - PAS DE COUPANTE BOOLEENNE \n");
    VyrListPtrVyrCell ends;
    // The vertices are gathered aside because cuts must not grow while it is being walked. Two
    // cutting edges with one common vertex add three, which makes five entries.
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
