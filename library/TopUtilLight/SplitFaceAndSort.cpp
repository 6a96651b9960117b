/*
 * Cuts one face of a body and sorts the pieces into those to keep, to remove or to leave
 * undecided. The cut runs on a journal of its own, from which chosen reports are passed on to the
 * caller's journals. Each piece is then judged by the sides on which the cutting edges bound it,
 * and a list of faces to remove can overrule that. The caller's journal must already hold the
 * history of the face, since the removal check searches it for origins.
 */
#include "SplitFaceAndSort.h"

#include <cstdlib>

#include "JournalUtilities.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrKronull.h"
#include "VyrTopData.h"
#include "VyrTopologicalOperator.h"

namespace {

// The array that comes back is released with free once its pointers are copied; the faces
// themselves live on in the body.
VyrListPtrVyrFace Disconnect(const VyrFaceSplit& split, VyrTopData& data, bool reportsEdges,
                             VyrListPtrVyrEdge& newEdges) {
  VyrTopologicalOperator op(split.body->GetFactory(), &data, split.body);
  op.SetReporting(reportsEdges, true);
  int count = 0;
  VyrFace** made = op.DisconnectFace(split.face, count, split.body, split.shell, 1, &newEdges);
  VyrListPtrVyrFace pieces;
  for (int i = 0; i < count; ++i) pieces.Append(made[i]);
  std::free(made);
  return pieces;
}

// The split face itself is reported by the caller.
void CopyReportsOfOtherFaces(const VyrKroJournalList& from, VyrFace* face, VyrKroJournalList& to) {
  VyrListPtrVyrKroJournal reports;
  from.SearchReportsAbout(VyrFace::kTypeId, reports);
  for (VyrKroJournal* report : reports) {
    const VyrKroJournalItem* item = report->GetItem();
    VyrListPtrVyrGeometry firsts;
    if (item) item->GetFirstObjs(firsts);
    // A report is copied unless the split face is among the objects it starts from.
    if (item && !firsts.Locate(face)) item->DuplicateItem(&to);
  }
}

VyrListPtrVyrFace Cut(VyrSoftwareConfiguration* configuration, const VyrFaceSplit& split, VyrKroJournalList* journal,
                      VyrKroJournalList* edgeJournal, VyrListPtrVyrEdge& newEdges) {
  // The operator writes here first, so that edge reports can go to one journal and face reports to
  // another. If the split throws, neither of the caller's journals has been touched.
  const auto own = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(configuration));
  VyrTopData data(configuration, own.get());
  try {
    const VyrListPtrVyrFace pieces = Disconnect(split, data, edgeJournal != nullptr, newEdges);
    VyrRawCollint edgesOnly{VyrEdge::kTypeId};
    if (edgeJournal) FilterAndInsertJournal(own.get(), edgeJournal, &edgesOnly);
    CopyReportsOfOtherFaces(*own, split.face, *journal);
    // No pieces means that the face vanished as a whole. From this level on that is written down
    // as a deletion.
    if (!pieces.Size() && VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_IsotopoSpecsOnSupports)) {
      journal->ReportDeletion({split.face});
    }
    return pieces;
  } catch (const VyrError&) {
    // Whatever failed inside, the caller sees this one error.
    throw VyrTopOpInError("TopOpInFilletTooLargeImpact_ERR_6100");
  }
}

// The face, or one that it comes from on the same surface, is to go whatever the edges say.
bool IsToBeRemoved(const VyrFaceSplit& split, const VyrKroJournalList& journal) {
  // When there are cutting edges they decide alone, unless forceRemoveCheck asks for the list as
  // well.
  if (!split.facesToRemove || (split.cuttingEdges && !split.forceRemoveCheck)) return false;
  if (split.facesToRemove->Locate(split.face)) return true;
  VyrListPtrVyrGeometry origins;
  journal.FindFirsts(split.face, origins);
  return std::any_of(split.facesToRemove->begin(), split.facesToRemove->end(), [&](VyrFace* face) {
    return face && origins.Locate(face) && face->GetSurface() == split.face->GetSurface();
  });
}

// The flags are independent: edges that disagree can set both isKept and isRemoved, which the
// caller tests.
struct Verdict {
  bool isTouched = false, isKept = false, isRemoved = false;
};

Verdict JudgeByEdges(const VyrFaceSplit& split, const VyrFace* piece) {
  Verdict verdict;
  for (int i = 1; i <= split.cuttingEdges->Size(); ++i) {
    const VyrEdge* const edge = (*split.cuttingEdges)[i];
    // Without sides every edge counts as 2 and is passed over, so the piece ends up untouched.
    const int wanted = split.edgeSides ? (*split.edgeSides)[i] : 2;
    short side = 2;
    if (VyrIsMissing({edge}) || wanted == 2 || !edge->IsBounding(piece, &side)) continue;
    verdict.isTouched = true;
    // The side of the piece times the sense of the split is compared with the wanted side. With
    // side 1 and sense -1 the product is -1: a wanted -1 keeps the piece, a wanted 1 removes it.
    if (side * split.side == wanted) {
      verdict.isKept = true;
    } else if (side * split.side == -wanted) {
      verdict.isRemoved = true;
    } else {
      VyrKroOutput::GetOut() << "ERREUR SplitFacesAndSort : side ko " << piece << "\n";
      throw QuillonInternalError(QuillonFault::BadSide);
    }
  }
  return verdict;
}

}  // namespace

void SplitFaceAndSort(VyrSoftwareConfiguration* configuration, const VyrFaceSplit& split, VyrKroJournalList* journal,
                      VyrKroJournalList* edgeJournal, VyrSortedPieces& pieces) {
  if (!split.body || !split.face || !journal) {
    VyrKronull();
    return;
  }
  const VyrListPtrVyrFace made = Cut(configuration, split, journal, edgeJournal, pieces.newEdges);
  // Asked once for the face, so the answer holds for all its pieces.
  const bool isToBeRemoved = made.Size() && IsToBeRemoved(split, *journal);
  const bool keepsWithoutEdges =
      !VyrIsAtLevel(configuration, VyrKroVersionLevel_TopRibSewing_ErrorInCaseOfAmbiguousFace);
  for (VyrFace* piece : made) {
    Verdict verdict;
    if (split.cuttingEdges) {
      verdict = JudgeByEdges(split, piece);
      // Such a piece is listed here in addition to its place in one of the three lists below. An
      // edge list that is empty marks nothing as untouched.
      if (split.cuttingEdges->Size() && !verdict.isTouched) pieces.untouched.Append(piece);
    } else {
      // With no edge list at all, pieces are kept below this level and undecided from it on.
      verdict.isKept = keepsWithoutEdges;
    }
    if (isToBeRemoved) {
      VyrKroOutput::GetOut() << "SplitFacesAndSort : On degage la face par iListPOfFaceToRemove\n";
      // Clearing isKept lets the removal win over edges that want to keep the piece, without
      // running into the conflict test below.
      verdict.isKept = false;
      verdict.isRemoved = true;
    }
    // One edge wants the piece kept and another wants it removed, so no list would be right.
    if (verdict.isKept && verdict.isRemoved) throw QuillonInternalError(QuillonFault::BadSide);
    (verdict.isRemoved ? pieces.removed : verdict.isKept ? pieces.kept : pieces.undecided).Append(piece);
  }
}
