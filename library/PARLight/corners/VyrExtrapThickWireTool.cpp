/*
 * Makes the pieces that carry an extrapolation past the junction of two guides and enters their
 * edges in the journal. MakeArc fills the two results; FindKind then tells a real corner from a
 * cap by the guides' edges at the junction, and its number goes into the journal entries. The
 * results are nulled first, so no early return leaves old pointers in them.
 */
#include "VyrExtrapThickWireTool.h"

#include "ParallelJunction.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrEdge.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalInfo.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrVertex.h"

namespace {

// Numbers of the journal: a corner, and the caps at the two ends of a thick wire.
enum CornerKind : int { kCorner = 3, kCapAtStart = 4, kCapAtEnd = 5 };

// At a cap the guides are one wire there and back.
CornerKind FindKind(VyrBody** guides, const VyrVertex* corner) {
  short arriving = 1, leaving = 1;
  const VyrEdge *const last = GetJunctionEdge(guides[0], 0, &arriving), *const first =
                                                                            GetJunctionEdge(guides[1], 1, &leaving);
  // Compared by end vertices, not by pointer, so two edges over the same pair of vertices count as
  // one.
  const bool isOneEdge =
      last->GetStartVertex() == first->GetStartVertex() && last->GetEndVertex() == first->GetEndVertex();
  // Senses 1 and -1 multiply to -1: the wire turns back, a cap. Equal senses stay a corner.
  if (!isOneEdge || arriving * leaving == 1) return kCorner;
  return first->GetStartVertex() == corner ? kCapAtStart : kCapAtEnd;
}

}  // namespace

int VyrExtrapThickWireTool::ComputeExtrapolationPar(VyrBody** guides, VyrLaw** mappings0, VyrLaw** mappings1,
                                                    VyrBody** pieces, VyrBody** results, VyrKroJournalList* journal,
                                                    int*) {
  results[0] = results[1] = nullptr;
  if (VyrIsMissing({GetDistanceTool(), GetFactory()})) return 1;
  VyrVertex* corner = nullptr;
  const ArcStatus status = MakeArc(guides, mappings0, mappings1, pieces, 3, results, corner, journal);
  if (status == kRefused) ThrowCannotExtrapolate(GetFactory(), pieces, kNoArcReason);
  if (status == kSomethingMissing) return 99;
  if (status == kNoArc || !journal) return 2;
  const CornerKind kind = FindKind(guides, corner);
  if (kind != kCorner) VyrKroOutput::GetOut() << "Info :" << static_cast<int>(kind) << "\n";
  for (const int side : {0, 1}) {
    if (!results[side]) continue;
    for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(results[side])) {
      // Both junction edges are named as parents, whichever side the new edge lies on.
      journal->ReportCreation({GetJunctionEdge(guides[0], 0), GetJunctionEdge(guides[1], 1)}, edge,
                              new VyrKroJournalInfo(kind));
    }
  }
  return 2;
}
