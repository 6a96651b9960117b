/*
 * Compares two faces by surface and border, and copies or reads journals of what became of cells.
 * The face comparison goes from cheap to dear: pointers, surfaces, number of edges, then sampled
 * places along each edge. The journal functions leave the source entries as they are and add to
 * what the caller's list already holds.
 */
#include "VyrqmoJournalUtil.h"

#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrHashTable.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrVisitComposed.h"

namespace {
// Both edges run through the same places: each lies on the other's curve, from end to end.
bool AreInSamePlace(const VyrEdge& a, const VyrEdge& b) {
  constexpr int kSamples = 8;
  if (!a.GetCurve() || !b.GetCurve()) return false;
  const double resolution = a.GetTolerance().GetResolution();
  // Lengths are compared before any place is sampled, as this is the cheaper test.
  if (std::abs(a.GetLength() - b.GetLength()) > resolution) return false;
  const VyrCrvLimits limits = a.GetLimits(), other = b.GetLimits();
  for (int i = 0; i <= kSamples; ++i) {
    VyrCrvParam at, foot;
    // Nine places at the ratios 0, 1/8 up to 1, so both ends are included. The cast matters: i /
    // kSamples in whole numbers would be 0 for all but the last.
    at.SetParam(double(i) / kSamples, limits);
    // A foot on the curve is not enough, because the curve may go on beyond the edge; it must also
    // lie within the limits of `b`, give or take the resolution.
    if (b.GetCurve()->GetParam(a.GetCurve()->EvalPoint(at), foot) == 0 || !other.IsContaining(foot, resolution)) {
      return false;
    }
  }
  return true;
}
}  // namespace

int VyrqmoJournalUtil::AreGeometricalyEqual(VyrFace* a, VyrFace* b, VyrGeoFactory*, VyrSoftwareConfiguration*) {
  if (VyrIsMissing({a, b})) return 0;
  if (a == b) return 1;
  if (!a->GetSurface() || !b->GetSurface() || !a->GetSurface()->IsSameSurface(b->GetSurface())) return 0;
  VyrListPtrVyrCell border, other;
  a->GetAllCells(border, 1);
  b->GetAllCells(other, 1);
  if (border.Size() != other.Size()) return 0;
  const auto hasTwin = [&](const VyrCell* edge) {
    return std::any_of(other.begin(), other.end(), [&](const VyrCell* twin) {
      return edge == twin || AreInSamePlace(*static_cast<const VyrEdge*>(edge), *static_cast<const VyrEdge*>(twin));
    });
  };
  return std::all_of(border.begin(), border.end(), hasTwin);
}

void VyrqmoJournalUtil::ChangeJournalType1ToType2(VyrKroJournalList* from, int type1, int type2,
                                                  VyrKroJournalList* into, int) {
  if (VyrIsMissing({from, into})) return;
  // The types are changed in a duplicate, so `from` keeps its own. Entries of other types are
  // carried over unchanged.
  const auto copy = VyrRef<VyrKroJournalList>::Adopt(from->Duplicate());
  for (VyrKroJournal* entry = nullptr; (entry = copy->Next(entry));) {
    if (entry->GetType() == type1) entry->GetItem()->ChangeType(type2);
  }
  into->TakeEntries(*copy);
}

void VyrqmoJournalUtil::ResultCellListFromCreationOrModification(VyrKroJournalList* journal, VyrListPtrVyrCell& cells,
                                                                 int dimension) {
  if (VyrIsMissing({journal})) return;
  VyrCellHashTable found;
  // Cells already in the caller's list are entered first, so they are not appended a second time.
  found.Insert(cells);
  VyrVisitComposed(journal, [&](int type, const auto&, const VyrListPtrVyrGeometry& lasts) {
    // A range test over the enum, so it depends on the order of its values: whatever lies between
    // Creation and Absorption counts.
    if (type < VyrKroJournal::Creation || type > VyrKroJournal::Absorption) return;
    for (VyrGeometry* const object : lasts) {
      if (!object || !object->IsATypeOf(VyrCell::kTypeId)) continue;
      auto* const cell = static_cast<VyrCell*>(object);
      // Insert comes last, so that only a cell of the wanted dimension is marked as found. A
      // negative dimension takes all of them.
      if ((dimension < 0 || cell->GetDimension() == dimension) && found.Insert(cell)) cells.Append(cell);
    }
  });
}
