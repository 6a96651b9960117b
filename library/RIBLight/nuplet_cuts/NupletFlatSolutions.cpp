/*
 * Treats the spots where the nuplets of a cut touch support vertices, through three separate entry
 * points. One looks at each gap of a list and inserts a nuplet whose tracks are vertices where
 * solutions on both sides lie outside a face. Another compares the contacts at the gaps with those
 * already known to the tool and empties a known one that a contact through a vertex replaces. The
 * last removes closed track pieces that are no longer than the gap at their vertex, or all but
 * one, depending on the version level.
 */
#include <memory>

#include "NupletCuts.h"
#include "NupletGaps.h"
#include "NupletSplits.h"
#include "TopoUtilitiesForLight.h"
#include "VertexGaps.h"
#include "VyrArrayOfNupletsLists.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNuplet.h"
#include "VyrTopRibTool.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"

// What is done with the nuplets of a cut where they touch vertices of their supports.

namespace {

// A place of a list: before the first nuplet, between two, or after the last one.
struct Gap {
  VyrTopRibNuplet* previous;
  VyrTopRibNuplet* next;

  // Position runs from 1 to Size() + 1, so list[0] and list[Size() + 1] are read too and are
  // expected to give null.
  Gap(const VyrListPtrVyrTopRibNuplet& list, int position) : previous(list[position - 1]), next(list[position]) {}
  // Null only when both neighbours are missing, as in an empty list, which callers skip.
  VyrTopRibNuplet* GetOne() const { return previous ? previous : next; }
  // The previous nuplet touches the gap with its end in direction, the next one with the opposite
  // end: for direction 1, sides 1 and -1.
  int GetSide(int direction) const { return previous ? direction : -direction; }
};

// The vertices at which the nuplets of a gap meet, and for each support the cells of its face that meet there, when
// both solutions lie outside it.
struct FlatMeeting {
  // Both vectors count from 0, supports from 1.
  std::vector<VyrVertex*> vertices;
  std::vector<VyrListPtrVyrCell> cells;
  bool isFlat = false;

  FlatMeeting(VyrTopRibNuplet& nuplet, int direction, const Gap& gap)
      : vertices(nuplet.GetDimension()), cells(nuplet.GetDimension()) {
    for (int i = 1; i <= nuplet.GetDimension(); ++i) {
      // The vertex is stored before the tests below, because CreateDegenerate needs one for each
      // support, flat or not.
      VyrVertex* const vertex = vertices[i - 1] = gap.GetOne()->GetEndVertex(gap.GetSide(direction), i);
      auto* const face = VyrAs<VyrFace>(gap.GetOne()->GetSupp(i)->GetSuppCell());
      // With two neighbours, both must lie on the same face; at the ends of the list one is
      // enough.
      const bool isOneCell = !gap.previous || !gap.next || gap.next->GetSupp(i)->GetSuppCell() == face;
      if (!face || !isOneCell || !IsOutside(gap.previous, i) || !IsOutside(gap.next, i)) continue;
      isFlat = FlattenVertexInFace(nuplet, vertex, face, &cells[i - 1], true);
    }
  }

private:
  static bool IsOutside(const VyrTopRibNuplet* nuplet, int i) {
    // A missing neighbour counts as outside, which lets the ends of a list qualify.
    return !nuplet || nuplet->GetSolTypeOnSupport(i) == VyrTopRibSupport::kOutside;
  }
};

// The cells by which the rib comes to a vertex and leaves it again. False when they cannot be told.
bool FindLinks(const VyrListPtrVyrCell& cells, VyrTopRibNuplet* previous, int direction, int i, VyrCell*& from,
               VyrCell*& to) {
  if (!previous || cells.Size() != 2 || !cells[1] || !cells[2]) return false;
  const VyrCell* const support = previous->GetSupp(i)->GetSuppCell();
  if (VyrIsMissing({support})) return false;
  const bool isFirst = cells[1]->IsBounding(support), isSecond = cells[2]->IsBounding(support);
  if (!isFirst && !isSecond) return false;
  // If just one cell bounds the previous support, the rib arrives through it: when only cells[2]
  // does, from is cells[2] and to is cells[1].
  if (isFirst != isSecond) {
    from = cells[isFirst ? 1 : 2], to = cells[isFirst ? 2 : 1];
    return true;
  }
  // Both cells bound the support, so the previous nuplet's link tells which is the arrival. As
  // positions are 1 and 2, 3 - arrival is the other one; from stays null.
  VyrSupContact contact;
  previous->GetSupContact(direction, VyrTopRibPropagationNormal, i, &contact);
  const int arrival = cells.Locate(contact.GetLinkCell());
  if (!arrival) return false;
  from = nullptr, to = cells[3 - arrival];
  return true;
}

// The rib follows an edge beside one face: then the vertex counts as a piece of its own.
bool IsPlainPiece(const VyrTopRibNuplet& nuplet) {
  return nuplet.GetDimension() == 2 && nuplet.GetSupp(1)->GetDimension() == 1 &&
         nuplet.GetSupp(2)->GetDimension() == 2 && nuplet.GetSupp(1)->GetNumberOfBumpers() == 0 &&
         VyrIsAtLevel(nuplet.GetSoftwareConfiguration(), VyrKroVersionLevel_ParallelRibbonMaintenance_R213);
}

std::unique_ptr<VyrTopRibNuplet> CreateDegenerate(VyrTopRibNuplet& nuplet, int direction, const Gap& gap,
                                                  const FlatMeeting& meeting) {
  VyrTopRibTool& tool = *gap.GetOne()->GetTool();
  // Owned here until it is returned, so leaving early when the links can't be told deletes the
  // unfinished nuplet.
  std::unique_ptr<VyrTopRibNuplet> made(tool.CreateEmptyNuplet());
  if (!made) return nullptr;
  made->DuplicateContents(&nuplet);
  made->SetTransition(!IsPlainPiece(nuplet));
  // Replaces the solution that came with the duplicated contents by that of the neighbour at the
  // gap.
  made->SetGeoNuplet(gap.GetOne()->GetGeoNuplet());
  for (int i = 1; i <= nuplet.GetDimension(); ++i) {
    // Being inside also keeps the gap right behind the inserted nuplet from counting as flat
    // again.
    made->GetSupp(i)->SetSolType(VyrTopRibSupport::kInside);
    made->SwapTrack(i, meeting.vertices[i - 1], nullptr, false);
    const VyrListPtrVyrCell& cells = meeting.cells[i - 1];
    // Without cells, the contacts taken over with the duplicated contents stay.
    if (!cells.Size()) continue;
    VyrCell *from = nullptr, *to = nullptr;
    if (!FindLinks(cells, tool.GetPrevNuplet(), direction, i, from, to)) return nullptr;
    for (const int side : {-1, 1}) {
      // For direction 1, side -1 gets the arriving cell and side 1 the leaving one.
      made->SetLinkCell(side, side == direction ? to : from, i);
      made->SetContactType(side, VyrSupContact::kOnLink, i);
    }
  }
  return made;
}

// The edge lies in the gap of the vertex at which it is closed. Nothing when it cannot be told.
bool LiesInVertexGap(VyrTopRibNuplet& nuplet, VyrEdge* edge) {
  VyrListPtrVyrCell carriers;
  VyrTopologicalOperator::GetAllCellSupports(edge->GetStartVertex(), carriers, 0);
  VyrVertex* vertex = nullptr;
  for (VyrCell* const carrier : carriers) {
    auto* const one = VyrAs<VyrVertex>(carrier);
    // Two vertices under the closing point leave it open whose gap is meant.
    if (one && vertex) return false;
    if (one) vertex = one;
  }
  VyrPointOnEdgeCurve* ends[2] = {};
  edge->GetEndPoints(ends[0], ends[1]);
  if (!vertex || VyrIsMissing({ends[0], ends[1]})) return false;
  VyrSoftwareConfiguration* const configuration = nuplet.GetSoftwareConfiguration();
  VyrBody* const body = nuplet.GetCreationBody();
  double greatest = 0;
  ComputeGapOnVertex(configuration, vertex, body, greatest, nullptr, nullptr);
  // An edge longer than the greatest gap can't lie in it, which spares the checks at the ends.
  if (greatest < edge->GetLength()) return false;
  for (const VyrPointOnEdgeCurve* const end : ends) {
    double gap = 0;
    VyrMathPoint place = end->GetMathPoint();
    ComputeGapOnVertex(configuration, vertex, place, body, gap, nullptr);
    // The gap measured at either end of the edge may exceed the greatest one by the length
    // tolerance at most.
    if (greatest + nuplet.GetFactory()->GetTolerance().GetLengthTolerance() < gap) return false;
  }
  VyrKroOutput::GetOut() << "GXT_SOLMIXTE_DANS_TROU_VERTEX\n";
  return true;
}

}  // namespace

void InsertDegeneratesForFlatSolutions(VyrTopRibNuplet& nuplet, int direction, VyrArrayOfNupletsLists& lists) {
  if (!VyrIsAtLevel(nuplet.GetSoftwareConfiguration(), VyrKroVersionLevel_Rib_FlatDegenNuplet)) return;
  for (int k = 1; k <= lists.GetNbLists(); ++k) {
    VyrListPtrVyrTopRibNuplet& list = lists.GetList(k);
    const int count = list.Size();
    for (int position = 1; count && position <= count + 1; ++position) {
      const Gap gap(list, position);
      const FlatMeeting meeting(nuplet, direction, gap);
      if (!meeting.isFlat) continue;
      // The list takes over the nuplet. If none could be made, the gap stays as it was.
      if (auto made = CreateDegenerate(nuplet, direction, gap, meeting)) list.Insert(position, made.release());
    }
  }
}

void UpdateCuttingForPropagation(VyrTopRibNuplet& nuplet, int direction, VyrArrayOfNupletsLists& lists) {
  VyrTopRibTool& tool = *nuplet.GetTool();
  // Row 0 exists even if the tool reports no exit contacts; it is the row that belongs to the
  // previous nuplet.
  std::vector<std::vector<VyrSupContact>> known(std::max(tool.GetNbExitContact(), 0) + 1);
  for (int j = 0; j < static_cast<int>(known.size()); ++j) {
    known[j].resize(nuplet.GetDimension());
    tool.GetContacts(j, direction, &nuplet, known[j].data());
  }
  // The new contact goes on through a vertex, the known one there through the edge itself.
  const auto isSamePlace = [](const VyrSupContact& contact, const VyrSupContact& other) {
    return other.GetBaseCell() == contact.GetBaseCell() && contact.GetEndVertex() &&
           contact.GetEndVertex() == other.GetEndVertex() && VyrAs<VyrVertex>(contact.GetLinkCell()) &&
           VyrAs<VyrEdge>(other.GetLinkCell());
  };
  for (int k = 1; k <= lists.GetNbLists(); ++k) {
    const VyrListPtrVyrTopRibNuplet& list = lists.GetList(k);
    for (int position = 1; list.Size() && position <= list.Size() + 1; ++position) {
      const Gap gap(list, position);
      if (VyrIsMissing({gap.GetOne()})) throw QuillonInternalError(QuillonFault::NoLink);
      for (int i = 1; i <= nuplet.GetDimension(); ++i) {
        const VyrCell* const cell = gap.GetOne()->GetSupp(i)->GetSuppCell();
        if (VyrIsMissing({cell}) || cell->GetDimension() != 1) continue;
        VyrSupContact contact;
        gap.GetOne()->GetSupContact(gap.GetSide(direction), VyrTopRibPropagationNormal, i, &contact);
        if (!VyrAs<VyrEdge>(contact.GetBaseCell())) continue;
        for (const std::vector<VyrSupContact>& contacts : known) {
          if (!isSamePlace(contact, contacts[i - 1])) continue;
          // Contacts of the other rows have no nuplet here that could be changed, so a match there
          // is an error, as is a missing previous nuplet.
          VyrTopRibNuplet* const owner = &contacts == &known.front() ? tool.GetPrevNuplet() : nullptr;
          if (!owner) throw QuillonInternalError(QuillonFault::NoLink);
          owner->SetContactType(direction, VyrSupContact::kEmpty, i);
        }
      }
    }
  }
}

// Returns false as soon as a closed piece can't be shown to lie in a vertex gap; pieces removed
// before that stay removed.
bool ManageMixedSolutions(VyrTopRibNuplet& nuplet, VyrTrackPieces& pieces) {
  VyrSoftwareConfiguration* const configuration = nuplet.GetSoftwareConfiguration();
  const bool keepsOne = VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_R16SP5);
  // The two levels exclude each other: at the later test keepsOne has already won.
  const bool takesAll = !keepsOne && VyrIsAtLevel(configuration, VyrKroVersionLevel_Draft_Junctions_NeutralEqParting);
  for (size_t j = 0; j < pieces.size(); ++j) {
    VyrEdge* const edge = pieces[j].edge;
    if (!edge || !edge->GetStartVertex() || edge->GetStartVertex() != edge->GetEndVertex()) continue;
    // The size is read again after each removal. With keepsOne and two closed pieces, the first
    // goes unchecked, and from then on the tests below apply to what remains.
    if (!takesAll && !(keepsOne && pieces.size() >= 2)) {
      if (pieces[j].side == 1) continue;
      // A track that is no longer than a place stays: its neighbours go on from there.
      if (edge->GetLength() <= nuplet.GetFactory()->GetResolution()) continue;
      if (!LiesInVertexGap(nuplet, edge)) return false;
    }
    // The piece that moves up is not looked at any more.
    nuplet.GetMacroTool()->GetTopologicalOperator().DestroyEdge(edge, 0, nullptr, false, true);
    pieces.erase(pieces.begin() + static_cast<std::ptrdiff_t>(j));
  }
  return true;
}
