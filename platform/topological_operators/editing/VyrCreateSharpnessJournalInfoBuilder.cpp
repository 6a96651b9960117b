/*
 * Attaches a number to the journal's creation reports of wire edges, telling how many ends of the
 * edge are sharp. The factory function checks its inputs and returns an operator, whose
 * RunOperator walks the edges of the result.
 */
#include "VyrCreateSharpnessJournalInfoBuilder.h"

#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrEdge.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalInfo.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrTopOperator.h"
#include "VyrVertex.h"

namespace {

class SharpnessJournalInfoBuilder : public VyrTopOperator {
public:
  SharpnessJournalInfoBuilder(VyrTopData* data, VyrBody* result, double angle)
      : VyrTopOperator(result->GetFactory(), data), wires_(result), angle_(angle) {}

  int RunOperator() override {
    constexpr int kSmooth = 3;
    for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(wires_)) {
      // Each sharp end adds one: 3 for none, 4 for one, 5 for both.
      const int number = kSmooth + IsSharpAt(edge, edge->GetStartVertex()) + IsSharpAt(edge, edge->GetEndVertex());
      VyrListPtrVyrKroJournal reports;
      GetJournal()->SearchReportsAbout(edge, reports);
      for (VyrKroJournal* const report : reports) {
        VyrKroJournalItem* const item = report->GetItem();
        // Information that is already attached is kept, and reports on other objects are skipped.
        if (item->GetType() == VyrKroJournal::Creation && item->GetConstructedObject() == edge &&
            !item->GetAssociatedInfo()) {
          item->SetAssociatedInfo(new VyrKroJournalInfo(number));
        }
      }
    }
    return 0;
  }

private:
  bool IsSharpAt(VyrEdge* edge, const VyrVertex* vertex) const {
    constexpr int kSharp = 1;
    VyrListPtrVyrCell edges;
    vertex->GetBoundedCells(wires_, edges);
    for (VyrCell* const other : edges) {
      // One sharp neighbour is enough; a free end has none and counts as smooth.
      if (other != edge && vertex->GetContinuity(edge, static_cast<VyrEdge*>(other), angle_) == kSharp) return true;
    }
    return false;
  }

  VyrBody* wires_;
  double angle_;
};

}  // namespace

VyrTopOperator* VyrCreateSharpnessJournalInfoBuilder(VyrTopData* data, VyrBody* result, int, int, int, double angle) {
  // The journal is fetched only if data exists, as RunOperator uses it unchecked.
  if (VyrIsMissing({data, data ? data->GetJournal() : nullptr, result})) return nullptr;
  return new SharpnessJournalInfoBuilder(data, result, angle);
}
