/*
 * Cuts a polyline by its support to get the part that lies on it, then grades the outcome by
 * comparing the domains before and after. A wire that already lies wholly on the support comes
 * back as it is, with no cutting. Otherwise the cutting fills the journal and yields the laid
 * body, the two codes are set from it, and the journal entries may be rewritten as modifications.
 * The codes describe the latest run.
 */
#include "VyrPolyLayDownOper.h"

#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrDomain.h"
#include "VyrDomainBorders.h"
#include "VyrGeoFactory.h"
#include "VyrHashTable.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrLyingOn.h"
#include "VyrPolyCuttingBody.h"
#include "VyrTopCutting.h"
#include "VyrTopJournalTools.h"
#include "VyrVertex.h"

namespace {
enum Diagnostic { kNotLaidDown = 301, kAlreadyLying = 302, kLaidDown = 303, kPartially = 304 };
// Gives the reason behind the diagnostic: kEmpty goes with kNotLaidDown, kSameBody with
// kAlreadyLying, kAllMatched with kLaidDown, and the other four with kPartially.
enum Analysis {
  kEmpty = 401,
  kSameBody = 402,
  kAllMatched = 403,
  kMoreDomains = 404,
  kFewerDomains = 405,
  kOtherEnds = 406,
  kEndsOnBorder = 407
};

// The same kind of domain with the same ends.
bool Matches(const VyrDomain& input, const VyrDomain& laid, double tolerance) {
  if (input.GetDimension() != laid.GetDimension()) return false;
  if (input.GetDimension() == 0) return true;
  // Two closed wires match without a look at their places, and a closed one does not match an open
  // one.
  if (input.IsClosed() || laid.IsClosed()) return input.IsClosed() && laid.IsClosed();
  VyrVertex *a, *b, *c, *d;
  input.GetExtremities(a, b);
  laid.GetExtremities(c, d);
  return a->GetMathPoint().DistanceTo(c->GetMathPoint()) <= tolerance &&
         b->GetMathPoint().DistanceTo(d->GetMathPoint()) <= tolerance;
}

// Both ends of the only wire lie on the free border of the support.
bool EndsOnBorder(VyrBody* laid, VyrBody* support) {
  if (support->GetDimension() != 2 || laid->GetNbDomains() != 1) return false;
  const VyrDomain* wire = laid->GetDomain(1);
  if (wire->GetDimension() != 1 || wire->IsClosed()) return false;
  VyrListPtrVyrCell edges;
  VyrTopDomainBoundingCells(support, edges, 1);
  VyrCellHashTable border;
  for (VyrCell* edge : edges) {
    VyrListPtrVyrCell cells;
    edge->GetAllCells(cells);
    border.Insert(cells);
  }
  VyrVertex* ends[2];
  wire->GetExtremities(ends[0], ends[1]);
  // One carrier on the border is enough for an end, but both ends need one. An end without
  // carriers fails.
  return std::all_of(ends, ends + 2, [&](VyrVertex* end) {
    VyrListPtrVyrCell carriers;
    end->GetLyingOnCells(support, carriers);
    return std::any_of(carriers.begin(), carriers.end(), [&](VyrCell* cell) { return border.Contains(cell); });
  });
}

// What a cell of the wire has become is told as a change of that cell alone.
void ReportAsModified(const VyrBody& wire, VyrKroJournalList& journal) {
  VyrListPtr<VyrKroJournal> items;
  VyrTopJournalTools::GetAllItemsWithoutTass(&journal, items);
  for (VyrKroJournal* const entry : items) {
    VyrKroJournalItem& item = *entry->GetItem();
    const auto* const laid = VyrAs<VyrCell>(item.GetConstructedObject());
    if (item.GetType() != VyrKroJournal::Creation || !laid) continue;
    VyrListPtrVyrGeometry firsts;
    item.GetFirstObjs(firsts);
    for (VyrGeometry* const first : firsts) {
      const auto* const cell = VyrAs<VyrCell>(first);
      // The dimensions must agree, so a vertex made where a wire edge crosses a support edge stays
      // a creation of both, while a piece of that edge becomes a modification of it.
      if (!cell || !cell->IsIn(&wire) || cell->GetDimension() != laid->GetDimension()) continue;
      item.SetFirstObjs({first});
      item.ChangeType(VyrKroJournal::Modification);
      break;
    }
  }
}
}  // namespace

VyrPolyLayDownOper::VyrPolyLayDownOper(VyrGeoFactory* factory, VyrTopData* data, VyrBody* wire, VyrBody* support)
    : VyrPolyTopOper(factory, data, {wire, support}) {
  // Keeps the base class from destroying the cutting between result and inputs after the run.
  lyingOn_ = true;
}

VyrBody* VyrPolyLayDownOper::Work(const VyrListPtrVyrBody& inputs, VyrTopData& data) {
  VyrBody *const wire = inputs[1], *const support = inputs[2];
  diagnostic_ = kNotLaidDown;
  analysis_ = kEmpty;
  // Asks about the caller's wire, not its polyline copy, and returns that same body: the base
  // class recognises an input as the answer, whereas the copy is removed when the run ends.
  if (VyrTopCutting::IsCuttingOrLyingOn(GetInputs()[1], support) == VyrLiesWholly) {
    diagnostic_ = kAlreadyLying;
    analysis_ = kSameBody;
    return GetInputs()[1];
  }
  VyrPolyCuttingBody cutting(GetFactory(), data, support, wire, tolerance_);
  VyrBody* const laid = cutting.Release();
  // Nothing was laid down, so the codes set at the start stand.
  if (!laid || laid->GetNbDomains() == 0) return laid;
  Diagnose(*wire, laid, support);
  if (journalType_ != VyrKroJournal::Creation) ReportAsModified(*wire, *data.GetJournal());
  return laid;
}

void VyrPolyLayDownOper::Diagnose(const VyrBody& wire, VyrBody* laid, VyrBody* support) {
  const int before = wire.GetNbDomains(), after = laid->GetNbDomains();
  diagnostic_ = kPartially;
  if (before != after) {
    analysis_ = after > before ? kMoreDomains : kFewerDomains;
    return;
  }
  VyrListPtrVyrDomain left;
  for (int i = 1; i <= after; ++i) left.Append(laid->GetDomain(i));
  for (int i = 1; i <= before; ++i) {
    const auto match = std::find_if(left.begin(), left.end(), [&](const VyrDomain* domain) {
      return Matches(*wire.GetDomain(i), *domain, tolerance_);
    });
    // Each laid domain serves one input domain only, so two equal wires need two partners. List
    // positions count from 1, hence a match at the beginning is position 1.
    if (match != left.end()) left.RemovePosition(static_cast<int>(match - left.begin()) + 1);
  }
  // The counts are equal here, so an empty rest means that every input domain found its partner.
  if (left.Size() == 0) {
    diagnostic_ = kLaidDown;
    analysis_ = kAllMatched;
  } else {
    analysis_ = EndsOnBorder(laid, support) ? kEndsOnBorder : kOtherEnds;
  }
}

VyrPolyLayDownOper* VyrCreatePolyLayDownTopOper(VyrGeoFactory* factory, VyrTopData* data, VyrBody* wire,
                                                VyrBody* support) {
  return factory && wire && support ? new VyrPolyLayDownOper(factory, data, wire, support) : nullptr;
}
