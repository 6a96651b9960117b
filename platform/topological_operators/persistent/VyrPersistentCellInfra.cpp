/*
 * Gives the cells of bodies identities that outlast modelling steps, and turns them back into a
 * journal on request. Results of operators, journals and extractions all pass through Tie, which
 * decides for each cell whether it keeps an identity of the inputs, gets a merged one or a new
 * one. The origins it stores, merged_ and parents_, are what FillKroJournal later follows back
 * over several steps. Bodies and identities are owned here, and a plain body has at most one
 * persistent body, found through bodyOfPlain_.
 */
#include "VyrPersistentCellInfra.h"

#include <algorithm>
#include <map>

#include "VyrCellGroups.h"
#include "VyrDomain.h"
#include "VyrEdge.h"
#include "VyrEdgeChain.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrPersistentExtTopOperator.h"
#include "VyrPersistentOperator.h"
#include "VyrTopToolsCreateDomains.h"
#include "VyrUnfinishedBody.h"
#include "VyrVertex.h"
#include "VyrqmoPersistentContext.h"

namespace {

// What a journal says of the cells of a new body, in identities of the inputs.
struct Origins {
  VyrListPtrVyrPersistentCell modified, parents;
};

// Collects for each resulting cell the identities it was modified or created from. Subdivision and
// absorption count as modification, other kinds of entries are passed over, and objects without a
// known identity add nothing.
VyrAssocTable<Origins> ReadOrigins(const VyrKroJournalList& journal, const VyrAssocTable<VyrPersistentCell*>& known) {
  VyrAssocTable<Origins> origins;
  // Tass is applied to a duplicate, so the caller's journal keeps its entries.
  const auto flat = VyrRef<VyrKroJournalList>::Adopt(journal.Duplicate());
  flat->Tass();
  for (VyrKroJournal* entry = nullptr; (entry = flat->Next(entry));) {
    VyrKroJournalItem* const item = entry->GetItem();
    if (!item) continue;
    const bool isCreation = item->GetType() == VyrKroJournal::Creation;
    if (!isCreation && item->GetType() != VyrKroJournal::Modification &&
        item->GetType() != VyrKroJournal::Subdivision && item->GetType() != VyrKroJournal::Absorption) {
      continue;
    }
    VyrListPtrVyrGeometry firsts, lasts;
    item->GetFirstObjs(firsts);
    item->GetLastObjs(lasts);
    for (VyrGeometry* const last : lasts) {
      // The entry is made even when no first object is known; such a cell ends up with empty lists
      // and is treated as new by Tie.
      Origins& of = origins[last];
      for (VyrGeometry* const first : firsts) {
        if (VyrPersistentCell* const* const identity = known.Find(first)) {
          (isCreation ? of.parents : of.modified).Append(*identity);
        }
      }
    }
  }
  // Two first objects can share one identity, for instance two pieces of a face split earlier.
  // Left in twice, it would count as two sources, and Tie would make a merged identity instead of
  // keeping the one.
  for (const auto& [cell, of] : origins) {
    of.modified.RemoveDuplicates();
    of.parents.RemoveDuplicates();
  }
  return origins;
}

// The vertices that part connected edges which no single wire holds.
VyrListPtrVyrCell FindBranchings(const VyrListPtrVyrCell& cells) {
  VyrListPtrVyrCell branchings;
  // The first cell speaks for the whole list, which must not be empty.
  if (cells[1]->GetDimension() != 1) return branchings;
  const VyrCellGroups groups(cells);
  for (int group = 0; group < groups.Size(); ++group) {
    VyrListPtrVyrEdge edges;
    for (const int i : groups[group]) {
      // An edge listed repeatedly counts once, or its ends would seem to have more uses than they
      // do.
      if (!groups.IsNamedAgain(i)) edges.Append(static_cast<VyrEdge*>(cells[i]));
    }
    VyrEdgeChain chain;
    if (VyrEdgeChain::Build(edges, {}, chain)) continue;
    std::map<VyrVertex*, int> uses;
    for (const VyrEdge* const edge : edges) {
      for (VyrVertex* const end : {edge->GetStartVertex(), edge->GetEndVertex()}) {
        // Testing for exactly 3 adds a vertex once, at its third use, however many edges follow. A
        // closed edge uses its vertex twice.
        if (end && ++uses[end] == 3) branchings.Append(end);
      }
    }
  }
  return branchings;
}

// Cells of one identity before and after. Those that stand on both sides are unchanged, and no origin of the others as
// long as there is another one.
void ReportChanges(const VyrListPtrVyrGeometry& before, const VyrListPtrVyrGeometry& after,
                   VyrKroJournalList& journal) {
  if (before == after) return;
  VyrListPtrVyrGeometry gone = before, come = after;
  gone.Remove(after);
  come.Remove(before);
  if (come.Size()) {
    journal.ReportModification(gone.Size() ? gone : before, come);
  } else {
    journal.ReportDeletion(gone);
  }
}

// Counts per domain, so a cell used by two domains counts twice.
int CountCellsOfDomains(const VyrBody& body, int dimension) {
  VyrListPtrVyrDomain domains;
  body.GetAllDomains(domains, dimension, dimension);
  int count = 0;
  for (const VyrDomain* const domain : domains) count += domain->GetNbCells();
  return count;
}

}  // namespace

VyrPersistentCellInfra::~VyrPersistentCellInfra() = default;

VyrBody* VyrPersistentCellInfra::GetBodyFromPersistentBody(const VyrPersistentBody* body) const {
  return body && !body->body_->IsDeleted() ? body->body_.get() : nullptr;
}

void VyrPersistentCellInfra::GetPersistentFaceRepresentation(VyrPersistentBody* body, VyrPersistentFace* identity,
                                                             VyrListPtrVyrFace& faces, void*) const {
  if (VyrIsMissing({body, identity})) return;
  // All cells of the identity are delivered, since a face split into three has three places under
  // one identity.
  for (const int place : body->GetPlaces(identity)) faces.Append(static_cast<VyrFace*>(body->cells_.Get(place)));
}

void VyrPersistentCellInfra::GetListOfPersistentFacesRepresentation(VyrPersistentBody* body,
                                                                    const VyrListPtrVyrPersistentFace& identities,
                                                                    VyrListPtrVyrFace& faces) const {
  for (VyrPersistentFace* const identity : identities) GetPersistentFaceRepresentation(body, identity, faces);
}

void VyrPersistentCellInfra::GetListOfPersistentFacesInContainer(const VyrListPtrVyrFace& faces,
                                                                 VyrListPtrVyrPersistentFace& identities,
                                                                 VyrPersistentBody* body) const {
  if (VyrIsMissing({body})) return;
  // Starting from the identities already in the list keeps it free of repeats, also over several
  // calls with the same list.
  VyrHashTable<VyrPersistentCell> known;
  for (VyrPersistentFace* const identity : identities) known.Insert(identity);
  for (const VyrFace* const face : faces) {
    VyrPersistentCell* const identity = face ? body->GetIdentity(face) : nullptr;
    if (identity && known.Insert(identity)) identities.Append(static_cast<VyrPersistentFace*>(identity));
  }
}

// Looks for the faces from which the given identities came in an earlier body. An identity absent
// there is replaced by those it was merged from, step by step, until some are found or none are
// left.
void VyrPersistentCellInfra::GetListOfPersistentFacesRepresentationByModificationAncestors(
    VyrPersistentBody* earlier, const VyrListPtrVyrPersistentFace& identities, VyrListPtrVyrFace& faces) const {
  if (VyrIsMissing({earlier})) return;
  VyrHashTable<VyrPersistentCell> toAsk;
  for (VyrPersistentFace* const identity : identities) {
    if (identity) toAsk.Insert(identity);
  }
  // The table grows while it is walked, hence the index and the renewed call of Size. Inserting a
  // known identity has no effect, so shared ancestors are asked once and the loop ends.
  for (int i = 1; i <= toAsk.Size(); ++i) {
    const std::vector<int>& places = earlier->GetPlaces(toAsk.Get(i));
    for (const int place : places) faces.Append(static_cast<VyrFace*>(earlier->cells_.Get(place)));
    if (places.empty()) toAsk.Insert(toAsk.Get(i)->GetMergedCells());
  }
}

void VyrPersistentCellInfra::GetExpectedCellsForReporting(VyrPersistentBody* body, VyrListPtrVyrCell& cells) const {
  if (VyrIsMissing({body})) return;
  // Identities made on demand would leave gaps in cells_, so the table is completed before it is
  // read.
  body->Complete();
  for (VyrCell* const cell : body->cells_) cells.Append(cell);
}

VyrPersistentBody* VyrPersistentCellInfra::RunTopOperator(VyrTopOperator* op, const VyrListPtrVyrPersistentBody& inputs,
                                                          VyrqmoPersistentContext&, VyrTopJournalSpy*, bool, bool,
                                                          bool) {
  if (VyrIsMissing({op})) return nullptr;
  op->Run();
  VyrKroJournalList ownJournal(GetSoftwareConfiguration());
  // The operator's own journal is preferred; otherwise the local one receives the report of
  // GetResult. Tie thus always has a journal here, and unchanged cells are recognised by the cells
  // themselves.
  VyrKroJournalList* const journal = op->GetJournal() ? op->GetJournal() : &ownJournal;
  VyrBody* const body = op->GetResult(journal);
  return body ? Tie(body, inputs, journal) : nullptr;
}

int VyrPersistentCellInfra::RunTopOperator(VyrTopOperator* op, const VyrListPtrVyrPersistentBody& inputs,
                                           VyrPersistentBody*& result, VyrqmoPersistentContext& context,
                                           VyrTopJournalSpy* spy, bool, bool, bool, bool) {
  RunTopOperatorRethrowingError(op, inputs, result, context, spy, false, false);
  // Returns 0 with a result and 1 without. Exceptions of the operator are not caught here and
  // reach the caller.
  return result ? 0 : 1;
}

void VyrPersistentCellInfra::RunTopOperatorRethrowingError(VyrTopOperator* op,
                                                           const VyrListPtrVyrPersistentBody& inputs,
                                                           VyrPersistentBody*& result, VyrqmoPersistentContext& context,
                                                           VyrTopJournalSpy* spy, bool, bool) {
  // Cleared first, so that an exception from the run does not leave an old body in result.
  result = nullptr;
  result = RunTopOperator(op, inputs, context, spy, false, false, false);
}

void VyrPersistentCellInfra::RunTopOperatorWithoutCreatePersistentBody(VyrTopOperator* op, VyrBody*& result,
                                                                       VyrqmoPersistentContext& context, bool, bool) {
  RunTopOperator(op, result, &context, false, false);
}

// The operator has built its persistent body itself, so it is fetched from there rather than made
// by Tie, and only if the operator delivers a result.
void VyrPersistentCellInfra::RunSameInfraOperator(VyrPersistentOperator* op, VyrPersistentBody*& result,
                                                  VyrqmoPersistentContext&, bool) {
  result = nullptr;
  if (VyrIsMissing({op})) return;
  op->Run();
  if (op->GetResult(op->GetJournal())) result = op->GetPersistentOperatorImpl()->GetPersistentBodyResult();
}

VyrPersistentBody* VyrPersistentCellInfra::CreatePersistentBody(VyrBody* body) {
  // Without inputs and journal there is nothing to inherit, so each cell of a body not known yet
  // gets a new identity.
  return Tie(body, {}, nullptr);
}

// Enters no cells at first. Identities appear when GetIdentity is asked or when something needs
// the complete tables, which spares naming a large body of which few cells matter.
VyrPersistentBody* VyrPersistentCellInfra::CreatePersistentBodyForFewCells(VyrBody* body) {
  if (VyrIsMissing({body}) || body->IsDeleted()) return nullptr;
  if (const auto known = bodyOfPlain_.find(body); known != bodyOfPlain_.end()) return known->second;
  VyrPersistentBody* const made = Add(body);
  made->namesCells_ = this;
  return made;
}

VyrPersistentBody* VyrPersistentCellInfra::CreatePersistentBodyFromJournal(VyrBody* body,
                                                                           const VyrListPtrVyrPersistentBody& inputs,
                                                                           const VyrRawCollint&,
                                                                           VyrKroJournalList* journal, bool, bool,
                                                                           bool) {
  return Tie(body, inputs, journal);
}

VyrPersistentBody* VyrPersistentCellInfra::CreatePersistentBodyFromJournalReportingCreationOrders(
    const VyrListPtrVyrPersistentBody& inputs, const VyrRawCollint&, VyrKroJournalList* journal, VyrBody* body, bool) {
  return Tie(body, inputs, journal);
}

// Builds a new body from some cells of the input and lets them inherit the input's identities. The
// cells are taken to be of one dimension, that of the first.
VyrPersistentBody* VyrPersistentCellInfra::CreateExtractPersistentBody(VyrPersistentBody* input,
                                                                       const VyrListPtrVyrCell& cells,
                                                                       const VyrRawCollint* orientations, bool) {
  const VyrBody* const source = GetBodyFromPersistentBody(input);
  if (VyrIsMissing({source}) || !cells.Size()) return nullptr;
  VyrUnfinishedBody body(&GetFactory(1));
  if (source->IsPolyhedral()) body.Get()->MarkPolyhedral();
  // When more than half of the cells are taken, all are named at once. Of 100 cells, 51 lead to
  // completion, while 50 leave the naming to the single requests in Tie.
  if (2 * cells.Size() > CountCellsOfDomains(*source, cells[1]->GetDimension())) input->Complete();
  VyrTopData data(GetSoftwareConfiguration());
  VyrListPtrVyrDomain domains;
  // Edges that branch are parted at the branching vertices, as no single wire could hold them.
  const VyrCellGroups groups(cells, FindBranchings(cells));
  VyrRawCollint senses = orientations ? *orientations : VyrRawCollint();
  if (orientations && cells[1]->GetDimension() == 2) VyrCellGroups::TurnWhereMoreMet(cells, senses);
  VyrTopToolsCreateDomains builder(body.Get(), cells, senses, domains, &data);
  builder.UseGroups(&groups);
  builder.Run();
  // The body has to be completed before Tie walks through its cells.
  body.Get()->Completed(1);
  // No journal is passed, so Tie asks the input directly for the identity of each cell.
  return Tie(body.Keep(), {input}, nullptr);
}

// Ignores a body that is not held here. Identities stay alive in cells_, because other bodies may
// still carry them or refer to them as origins.
void VyrPersistentCellInfra::RemovePersistentBody(VyrPersistentBody* body) {
  const auto place = std::find_if(bodies_.begin(), bodies_.end(), [&](const auto& held) { return held.get() == body; });
  if (place == bodies_.end()) return;
  // The entry and the plain body are removed first, as both lines read from the persistent body
  // that the last erase destroys.
  bodyOfPlain_.erase(body->body_.get());
  GetFactory(1).Remove(GetBodyFromPersistentBody(body));
  bodies_.erase(place);
}

// Creates the persistent body of a result. A cell found in an input keeps its identity; otherwise
// the journal decides: one modified source passes its identity on, several lead to a merged
// identity, and none leads to a new one.
VyrPersistentBody* VyrPersistentCellInfra::Tie(VyrBody* body, const VyrListPtrVyrPersistentBody& inputs,
                                               VyrKroJournalList* journal) {
  if (VyrIsMissing({body}) || body->IsDeleted()) return nullptr;
  // A body already tied is returned as it is; inputs and journal have no influence any more.
  if (const auto known = bodyOfPlain_.find(body); known != bodyOfPlain_.end()) return known->second;

  // One body is asked itself.
  const VyrPersistentBody* const only = inputs.Size() == 1 && !journal ? inputs[1] : nullptr;
  VyrAssocTable<VyrPersistentCell*> known;
  for (const VyrPersistentBody* const input : inputs) {
    if (!input || input == only) continue;
    input->Complete();
    for (int i = 1; i <= input->cells_.Size(); ++i) known.Insert(input->cells_.Get(i), input->identities_[i - 1]);
  }
  const VyrAssocTable<Origins> origins = journal ? ReadOrigins(*journal, known) : VyrAssocTable<Origins>();

  VyrPersistentBody* const made = Add(body);
  // Cells with the same set of sources share one identity. If P and Q are merged and the outcome
  // is two faces, both carry the one identity made for P and Q.
  std::map<std::vector<VyrPersistentCell*>, VyrPersistentCell*> merged;
  for (int dimension = 0; dimension <= 3; ++dimension) {
    VyrListPtrVyrCell cells;
    body->GetAllCells(cells, dimension);
    for (VyrCell* const cell : cells) {
      VyrPersistentCell* const* const held = known.Find(cell);
      // Being the same cell as in an input takes precedence over whatever the journal says about
      // it.
      if (VyrPersistentCell* const own = only ? only->GetIdentity(cell) : held ? *held : nullptr) {
        made->Enter(cell, own);
        continue;
      }
      const Origins* const origin = origins.Find(cell);
      if (!origin || !origin->modified.Size()) {
        VyrPersistentCell* const identity = CreateCell(dimension);
        // Parents belong to the new identity itself, since it was created with them.
        if (origin) identity->parents_ = origin->parents;
        made->Enter(cell, identity);
      } else if (origin->modified.Size() == 1) {
        VyrPersistentCell* const identity = origin->modified[1];
        made->Enter(cell, identity);
        for (VyrPersistentCell* const parent : origin->parents) {
          if (parent != identity && parent->GetDimension() == dimension)
            made->parents_[identity].AppendIfAbsent(parent);
        }
      } else {
        std::vector<VyrPersistentCell*> sources(origin->modified.begin(), origin->modified.end());
        // Sorting makes the key independent of the order in the journal: Q, P finds the entry of
        // P, Q. It is done on a copy, so merged_ keeps the journal's order.
        std::sort(sources.begin(), sources.end());
        VyrPersistentCell*& identity = merged[sources];
        if (!identity) {
          identity = CreateCell(dimension);
          identity->merged_ = origin->modified;
        }
        made->Enter(cell, identity);
      }
    }
  }
  // Extra parents noted in earlier steps are taken over for the identities that live on; otherwise
  // a journal spanning several steps would lose them.
  for (const VyrPersistentBody* const input : inputs) {
    if (!input) continue;
    for (const auto& [identity, parents] : input->parents_) {
      if (made->GetPlaces(identity).empty()) continue;
      for (VyrPersistentCell* const parent : parents) made->parents_[identity].AppendIfAbsent(parent);
    }
  }
  return made;
}

VyrPersistentBody* VyrPersistentCellInfra::Add(VyrBody* body) {
  bodies_.push_back(std::unique_ptr<VyrPersistentBody>(new VyrPersistentBody(body)));
  return bodyOfPlain_[body] = bodies_.back().get();
}

VyrPersistentCell* VyrPersistentCellInfra::CreateCell(int dimension) {
  // Dimension 2 must get the face type, because identities of faces are cast to VyrPersistentFace
  // elsewhere. The infrastructure owns each identity.
  cells_.emplace_back(dimension == 2 ? new VyrPersistentFace : new VyrPersistentCell(dimension));
  return cells_.back().get();
}

// Compares the result with the inputs by identity and writes the differences to the journal. The
// inputs may be several steps back, since missing identities are followed through their stored
// origins.
void VyrPersistentCellInfra::FillKroJournal(VyrPersistentBody* result, VyrKroJournalList* journal,
                                            VyrListPtrVyrPersistentBody* inputs, void*, bool) const {
  if (VyrIsMissing({result, journal, inputs})) return;
  VyrAssocTable<VyrListPtrVyrGeometry, VyrPersistentCell> before;
  for (const VyrPersistentBody* const input : *inputs) {
    if (!input) continue;
    // A single input may stay incomplete; its unnamed cells are dealt with at the end.
    if (inputs->Size() > 1) input->Complete();
    for (int i = 1; i <= input->cells_.Size(); ++i) before[input->identities_[i - 1]].Append(input->cells_.Get(i));
  }
  // Inputs sharing a cell would otherwise list it twice under its identity.
  for (const auto& [identity, cells] : before) cells.RemoveDuplicates();

  // Identities of the inputs behind one that no input has, over all steps between.
  const auto trace = [&](const VyrListPtrVyrPersistentCell& nearest, bool throughParents) {
    // The walk stops at an identity the inputs have and does not look behind it. If X was merged
    // from P and Y, and Y from Q and R, then X leads to P, Q and R. Each identity is asked once,
    // even if several paths lead to it.
    VyrHashTable<VyrPersistentCell> toAsk, found;
    toAsk.Insert(nearest);
    for (int i = 1; i <= toAsk.Size(); ++i) {
      VyrPersistentCell* const identity = toAsk.Get(i);
      if (before.Find(identity)) {
        found.Insert(identity);
        continue;
      }
      toAsk.Insert(identity->merged_);
      if (throughParents) toAsk.Insert(identity->parents_);
    }
    return found;
  };

  // The first table holds input identities that live on or were merged into something, the second
  // those of the result already handled, as identities_ repeats an identity for each of its cells.
  VyrHashTable<VyrPersistentCell> remaining, told;
  for (VyrPersistentCell* const identity : result->identities_) {
    if (!told.Insert(identity)) continue;
    VyrListPtrVyrGeometry after, firsts;
    for (const int place : result->GetPlaces(identity)) after.Append(result->cells_.Get(place));
    // The identity exists on both sides, so only its cells may have changed. Cells that are new
    // under it are also reported as created from the extra parents noted in Tie.
    if (const VyrListPtrVyrGeometry* const own = before.Find(identity)) {
      remaining.Insert(identity);
      ReportChanges(*own, after, *journal);
      if (const auto others = result->parents_.find(identity); others != result->parents_.end()) {
        for (VyrPersistentCell* const parent : trace(others->second, true)) firsts.Append(before[parent]);
        for (VyrGeometry* const cell : after) {
          if (firsts.Size() && !own->Locate(cell)) journal->ReportCreation(firsts, cell);
        }
      }
      continue;
    }
    // Only merges are followed here. Passing through parents would turn a creation into a
    // modification and keep the parent from being reported as deleted.
    for (VyrPersistentCell* const source : trace(identity->merged_, false)) {
      remaining.Insert(source);
      firsts.Append(before[source]);
    }
    if (firsts.Size()) {
      journal->ReportModification(firsts, after);
      continue;
    }
    // No modified source was found, so each cell is a creation, with an empty list of origins if
    // no parent leads back to the inputs.
    for (VyrPersistentCell* const parent : trace(identity->parents_, true)) firsts.Append(before[parent]);
    for (VyrGeometry* const cell : after) journal->ReportCreation(firsts, cell);
  }
  for (const auto& [identity, cells] : before) {
    // Having served merely as a parent does not save an identity from this: what created something
    // new and is gone itself is deleted.
    if (!remaining.Contains(identity)) journal->ReportDeletion(cells);
  }
  for (const VyrPersistentBody* const input : *inputs) {
    // Adds the cells for which no identity was ever requested. Inputs that have been completed
    // contribute none.
    if (input) journal->ReportDeletion(input->FindCellsWithoutIdentity());
  }
}
