/*
 * Prepares two bodies for intersection, collects what is found and looks after its journal and
 * warnings. RunOnActivatedBodies checks the chosen domains, activates the bodies and calls the
 * steps it is given; if one throws, inputs and result are put back. TakeIntersection brings the
 * found domains into the target body, and CleanActivateBodies moves links from copied cells back
 * to the initial ones. ComputeBoundary can replace open wires by their ends. MakeReport reads the
 * target body, so the result has to be in place by then. Options set through RefuseAfterRun must
 * come before the run.
 */
#include "VyrExtHybIntersect.h"

#include "NewTopoProtectedUtilities.h"
#include "RequireDomainOf.h"
#include "VyrBody.h"
#include "VyrCXTools.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHashTable.h"
#include "VyrHybErrors.h"
#include "VyrHybIntersect.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroDiagnosis.h"
#include "VyrKroJournalInfo.h"
#include "VyrKroJournalItem.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrLyingLinks.h"
#include "VyrOperatorRecord.h"
#include "VyrPolyTopOper.h"
#include "VyrScratch.h"
#include "VyrShell.h"
#include "VyrTopBooleanOperator.h"
#include "VyrTopCheckJournal.h"
#include "VyrTopCutting.h"
#include "VyrTopJournalTools.h"
#include "VyrTopToolsCreateDomains.h"
#include "VyrVertex.h"
#include "VyrVertexInVolume.h"
#include "VyrWire.h"

namespace {

// Closed wires have no ends and are left out. The wires are gathered in a list of their own, so
// ComputeBoundary can add and remove domains without disturbing the walk over them.
VyrListPtrVyrWire GetOpenWires(const VyrBody* body) {
  VyrListPtrVyrWire wires;
  for (VyrDomain* const domain : VyrDomainsOf(body)) {
    if (domain->GetDimension() == 1 && !domain->IsClosed()) wires.Append(static_cast<VyrWire*>(domain));
  }
  return wires;
}

void Trace(const VyrListPtrVyrCell& tangentDesignCells) {
  for (const VyrCell* const cell : tangentDesignCells) {
    VyrKroOutput::GetOut() << "      ---> Cell(" << cell->GetPersistentTag() << ") is a Tangent Design\n";
  }
}

}  // namespace

// Each body is kept twice. The pair to intersect is working state, and its first member is cleared
// after the run; the input pair stays as given, for the journal and for the way back.
VyrExtHybIntersect::VyrExtHybIntersect(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body1, VyrBody* body2,
                                       VyrHybIntersect* front)
    : VyrExtHybOperatorImp(factory, topData, front),
      body1ToIntersect_(body1),
      body2ToIntersect_(body2),
      body1Input_(body1),
      body2Input_(body2) {}

int VyrExtHybIntersect::Run() {
  VyrKronull();
  return 0;
}

bool VyrExtHybIntersect::IsAtLevel(int level) const {
  return VyrIsAtLevel(GetSoftwareConfiguration(), level);
}

// ---- Options

void VyrExtHybIntersect::SetFirstDomainToIntersect(VyrDomain* domain) {
  RefuseAfterRun();
  domain1ToIntersect_ = domain;
}

void VyrExtHybIntersect::SetSecondDomainToIntersect(VyrDomain* domain) {
  RefuseAfterRun();
  domain2ToIntersect_ = domain;
}

void VyrExtHybIntersect::SetBoundaryResultMode(int mode) {
  RefuseAfterRun();
  options_.boundaryMode = mode != 0;
}

void VyrExtHybIntersect::SetOnShellMode(VyrShell* shell, int mode) {
  RefuseAfterRun();
  // A null shell leaves an earlier support in place, so the mode can be changed without naming the
  // shell again.
  if (shell) shellSupport_ = shell;
  options_.onShellMode = mode != 0;
}

void VyrExtHybIntersect::SetWarningOnTangentDesign(int mode) {
  RefuseAfterRun();
  options_.tangentDesignMode = mode != 0;
}

void VyrExtHybIntersect::SetBooleanOperationWillFollow(int mode) {
  RefuseAfterRun();
  options_.booleanWillFollow = mode;
}

void VyrExtHybIntersect::SetSingleSupportMode(int mode, VyrBody* reference) {
  options_.singleSupportMode = mode;
  singleSupportReferenceBody_ = reference;
}

int VyrExtHybIntersect::GetSingleSupportMode(VyrBody*& reference) const {
  reference = singleSupportReferenceBody_;
  return options_.singleSupportMode;
}

int VyrExtHybIntersect::GetTangentDesignCells(VyrListPtrVyrCell& cells) const {
  Trace(tangentDesignCells_);
  // The cells are appended to what the caller already has, while the result counts the tangent
  // ones alone. With 2 cells in the list and 3 found here, the list grows to 5 and the result is
  // 3.
  cells.Append(tangentDesignCells_);
  return tangentDesignCells_.Size();
}

// ---- Runs

void VyrExtHybIntersect::RunOnActivatedBodies(const std::function<void()>& steps) {
  // The domains are checked before the guard and the activation, while there is nothing to undo
  // yet.
  RequireDomainOf(body1ToIntersect_, domain1ToIntersect_);
  RequireDomainOf(body2ToIntersect_, domain2ToIntersect_);
  // Puts the inputs back if anything below throws, a half-done activation included. The destructor
  // catches a failed allocation because an exception that left it would end the program.
  struct WayBack {
    VyrExtHybIntersect* intersection;
    ~WayBack() {
      try {
        if (intersection) intersection->GoBackToInputs();
      } catch (const std::bad_alloc&) {
        // The marks stay on the inputs; the error that ends the run says why.
      }
    }
  } wayBack{this};
  ActivateBodies();
  DumpInputBodies();
  steps();
  // Reached when the steps have returned normally. Clearing the pointer disarms the guard, which
  // would otherwise empty the result.
  wayBack.intersection = nullptr;
}

void VyrExtHybIntersect::DumpInputBodies() {
  if (!IsDumpInputActive()) return;
  const VyrString* const id = GetOperatorId();
  VyrKroOutput::GetOut() << " --- Dump Input Bodies --- " << (id ? id->c_str() : "??") << "\n";
  for (VyrBody* const body : {body1ToIntersect_, body2ToIntersect_}) NewTopoProtectedUtilities::HomeMadeDump(body);
}

VyrDomain* VyrExtHybIntersect::RequireDimension(VyrDomain* domain, int dimension) const {
  // A null domain means that none was chosen, and passes.
  if (domain && domain->GetDimension() != dimension) {
    throw VyrUnexpectedHybInput("the chosen domain has another dimension");
  }
  return domain;
}

// Cells that both bodies use would lie on themselves.
void VyrExtHybIntersect::ActivateBodies() {
  // The activation gets the address of the first domain and may point it to another one. The
  // chosen domain is saved here for ForgetActivation to put back.
  domain1Input_ = domain1ToIntersect_;
  bodiesAreActivated_ = GetTopoOperator()->ActivateBodies(body1ToIntersect_, body2ToIntersect_, &domain1ToIntersect_,
                                                          domain2ToIntersect_, &initialCells_, &activatedCells_);
}

void VyrExtHybIntersect::CleanActivateBodies() {
  for (VyrBody* const body : {body1ToIntersect_, body2ToIntersect_}) GetTopoOperator()->RecalculateTouched(body);
  if (bodiesAreActivated_) {
    // The links must move while the copy still exists, since LieOnInitialCells needs both its body
    // and its cells. The copy can go after that.
    LieOnInitialCells();
    GetTopoOperator()->RemoveBody(body1ToIntersect_);
  }
  ForgetActivation();
  // The working body may just have been removed, so the pointer is cleared; later steps use
  // body1Input_.
  body1ToIntersect_ = nullptr;
}

void VyrExtHybIntersect::ForgetActivation() {
  bodiesAreActivated_ = 0;
  // The first domain goes back to the chosen one, and the lists are emptied because the activated
  // cells do not outlast the copy.
  domain1ToIntersect_ = domain1Input_;
  initialCells_.RemoveAll();
  activatedCells_.RemoveAll();
}

// What lies on the copy lies on the cells that were copied, and comes from them.
void VyrExtHybIntersect::LieOnInitialCells() {
  VyrAssocTable<VyrCell*, VyrCell> initial;
  // The two lists run in parallel: the activated cell at index i stands for the initial cell at
  // index i.
  for (int i = 1; i <= activatedCells_.Size(); ++i) initial.Insert(activatedCells_[i], initialCells_[i]);
  const auto getInitial = [&](VyrCell* cell) {
    VyrCell* const* const found = cell ? initial.Find(cell) : nullptr;
    // A null cell, or one that is not a copy, comes back unchanged, so the lookup can be used on
    // each field of a link.
    return found ? *found : cell;
  };
  VyrListPtrVyrCell cells;
  GetTargetBody()->GetAllCells(cells);
  // The links are saved by value before the cutting is destroyed, so they do not depend on what it
  // leaves. Adding the new ones later also keeps the lists unchanged while they are walked.
  std::vector<VyrLyingLink> moved;
  for (VyrCell* const cell : cells) {
    if (!cell->HasLyingLinks()) continue;
    // GetLink gives null past the last link, which ends the loop.
    for (int i = 1; const VyrLyingLink* const link = cell->GetLyingLinks().GetLink(i); ++i) {
      if (initial.Find(link->support)) moved.push_back(*link);
    }
  }
  VyrTopCutting::DestroyCutting(GetTargetBody(), body1ToIntersect_);
  // The support, the face it is seen from and the supports of the ends are all translated. One
  // field left out would still point into the copy after its removal.
  for (VyrLyingLink& link : moved) {
    link.support = getInitial(link.support);
    link.seenFrom = static_cast<VyrFace*>(getInitial(link.seenFrom));
    for (VyrCell*& end : link.endSupports) end = getInitial(end);
    link.cell->GetLyingLinks().Add(link);
  }
  if (VyrKroJournalList* const journal = GetReport()) {
    // Tass has to come before ForgetObjects, while the items that lead through the copies are
    // still there to be drawn together.
    journal->Tass();
    journal->ForgetObjects(activatedCells_);
  }
}

void VyrExtHybIntersect::GoBackToInputs() {
  for (VyrBody* const body : {body1ToIntersect_, body2ToIntersect_}) {
    NewTopoProtectedUtilities::CleanTemporaryBoolean(body);
  }
  // The copy is removed before ForgetActivation, which clears the flag tested here.
  if (bodiesAreActivated_) GetTopoOperator()->RemoveBody(body1ToIntersect_);
  ForgetActivation();
  body1ToIntersect_ = body1Input_;
  tangentDesignCells_.RemoveAll();
  // Empties the target from the front: each pass removes domain 1 and the rest move up. Without a
  // target body the loop does not start.
  while (VyrBody* const result = GetTargetBody()) {
    if (result->GetNbDomains() == 0) break;
    result->RemoveDomain(result->GetDomain(1), 1);
  }
}

int VyrExtHybIntersect::TakeIntersection(VyrBody* found) {
  // No body means no intersection, and counts as 0 domains.
  if (!found) return 0;
  VyrTopCutting::DesactivateCutting(found);
  const int count = found->GetNbDomains();
  // The target takes the domains before the found body is removed, so they are in use when it
  // goes.
  for (int i = 1; i <= count; ++i) GetTargetBody()->AddDomain(found->GetDomain(i));
  GetTopoOperator()->RemoveBody(found);
  return count;
}

int VyrExtHybIntersect::RunPolyIntersection(PolyMaker make, const std::function<void(VyrPolyTopOper&)>& setOptions) {
  RefuseAfterRun();
  if (!GetTopOperator() || !GetFactory() || !body1ToIntersect_ || !body2ToIntersect_) return 1;
  // The polyhedral operator gets the two bodies and what setOptions tells it, but none of these
  // options. They therefore take part in the choice between it and the exact run.
  const bool hasOptionsOfExactRun = domain1ToIntersect_ || domain2ToIntersect_ || options_.onShellMode ||
                                    options_.boundaryMode || options_.tangentDesignMode || options_.singleSupportMode;
  if (CountsForPolyhedral(hasOptionsOfExactRun)) return RunAsExact();
  return RunDelegate([&](VyrTopData& data) {
    std::unique_ptr<VyrPolyTopOper> poly(make(GetFactory(), &data, body1ToIntersect_, body2ToIntersect_));
    // The maker may return null; setOptions is then skipped and the null pointer handed on to
    // RunDelegate.
    if (poly) setOptions(*poly);
    return poly;
  });
}

// ---- Journal

void VyrExtHybIntersect::MakeReport() {
  VyrKroJournalList* const journal = GetReport();
  VyrBody* const result = GetTargetBody();
  if (!journal || VyrIsMissing({result})) return;
  // Models below this level report the ends of each open wire with its end edges as parents. From
  // this level on, an end gets an item here if it has no origin in the journal yet.
  if (!IsAtLevel(VyrKroVersionLevel_Intersect_Journal_Vertex)) {
    for (int i = 1; i <= result->GetNbDomains(); ++i) {
      if (result->GetDomain(i)->GetDimension() == 1) ReportCreationOnDomainBoundary(result->GetDomain(i), result);
    }
  } else {
    for (const VyrWire* const wire : GetOpenWires(result)) {
      VyrVertex* ends[2];
      wire->GetExtremities(ends[0], ends[1]);
      for (const int end : {0, 1}) ReportWireEnd(ends[end], end + 1);
    }
  }
  if (!body1Input_ || !body2Input_ || !IsAtLevel(VyrKroVersionLevel_Intersect_Journal_DeleteOrder)) return;
  journal->Tass();
  // The deletions are silenced first, because RemoveJournalUselessOrders skips inactive entries
  // and adds deletions of its own, which have to stay active.
  SilenceDeletions(*journal);
  if (IsAtLevel(VyrNewestKroLevel)) RemoveJournalUselessOrders(result, journal);
}

// The builder has told from which cells an end comes. Ends without any are told apart by their number.
void VyrExtHybIntersect::ReportWireEnd(VyrVertex* vertex, int end) {
  if (VyrIsMissing({vertex})) return;
  VyrListPtrVyrGeometry origins;
  constexpr int kOnlyReported = 1;
  GetReport()->FindFirsts(vertex, origins, kOnlyReported);
  // A vertex that bounds two or more cells of the result joins edges and is no free end, so it
  // gets no item.
  if (origins.Size() == 0 && vertex->GetNbBoundedCells(GetTargetBody()) < 2 &&
      IsAtLevel(VyrKroVersionLevel_Intersect_JournalIsolateVertex)) {
    // The null body turns off the filter of HybOpeReport, as the vertex has been tested already.
    // The number is 1 for the start and 2 for the end, as in ReportWireEnds.
    HybOpeReport(VyrKroJournal::Creation, nullptr, vertex, new VyrKroJournalInfo(end), nullptr);
  }
}

// The inputs stay as they are, so nothing of them is gone. Older models kept deletions but for those of border edges.
void VyrExtHybIntersect::SilenceDeletions(VyrKroJournalList& journal) {
  const bool isNew = IsAtLevel(VyrKroVersionLevel_Intersect_Journal_InactivateDeleteOrder_IR334148);
  // An edge is on the border if it is in the body and bounds fewer than two cells of it. Null
  // objects and other kinds of geometry do not count.
  const auto isBorder = [](const VyrGeometry* object, const VyrBody* body) {
    if (!object || !object->IsATypeOf(VyrEdge::kTypeId) || body->GetDimension() == 0) return false;
    const auto* const edge = static_cast<const VyrEdge*>(object);
    return edge->IsIn(body) && edge->GetNbBoundedCells(body) < 2;
  };
  for (VyrKroJournal* entry = journal.Next(nullptr); entry; entry = journal.Next(entry)) {
    if (entry->GetType() != VyrKroJournal::Deletion) continue;
    VyrListPtrVyrGeometry deleted;
    entry->GetItem()->GetFirstObjs(deleted);
    // In older models a single border edge of either input is enough to silence the whole entry,
    // along with the other objects it names.
    if (isNew || std::any_of(deleted.begin(), deleted.end(), [&](const VyrGeometry* object) {
          return isBorder(object, body1Input_) || isBorder(object, body2Input_);
        })) {
      // The entry stays in the list but is no longer active.
      entry->SetActiveMode(0);
    }
  }
}

void VyrExtHybIntersect::RemoveJournalUselessOrders(VyrBody* body, VyrKroJournalList* journal) {
  if (VyrIsMissing({body, journal})) return;
  VyrListPtrVyrCell expected;
  VyrCXTools::GetExpectedCellsForReporting(body, expected);
  VyrCellHashTable isExpected;
  isExpected.Insert(expected);
  journal->Tass();
  // The loop gathers and leaves the journal alone. Deletions reported inside it would change the
  // list that is being walked.
  VyrListPtrVyrGeometry useless;
  for (VyrKroJournal* entry = journal->Next(nullptr); entry; entry = journal->Next(entry)) {
    VyrKroJournalItem* const item = entry->IsActive() ? entry->GetItem() : nullptr;
    if (!item) continue;
    VyrListPtrVyrGeometry made;
    item->GetLastObjs(made);
    for (VyrGeometry* const object : made) {
      if (object && object->IsATypeOf(VyrCell::kTypeId) && !isExpected.Contains(object)) useless.Append(object);
    }
  }
  // An object can be named by several entries but needs a single deletion.
  useless.RemoveDuplicates();
  // Entries are not taken out by hand: a deletion is added for the useless cells, and Tass then
  // draws it together with the items that made them.
  journal->ReportDeletion(useless);
  journal->Tass();
}

// ---- Ends, warnings

int VyrExtHybIntersect::ComputeBoundary() {
  // Replaces each open wire by two domains of one vertex each and returns the number of wires, not
  // of vertices: 3 open wires give 6 domains and the result 3. Closed wires stay as they are.
  VyrBody* const result = GetTargetBody();
  if (VyrIsMissing({result})) return 0;
  const VyrListPtrVyrWire wires = GetOpenWires(result);
  for (const VyrWire* const wire : wires) {
    VyrVertex* ends[2];
    wire->GetExtremities(ends[0], ends[1]);
    bool isTangent = false;
    for (int i = 1; i <= wire->GetNbCells(); ++i) {
      // With a null body the filter lets each edge through, also those that bound nothing.
      ReportDeletionOnElem(wire->GetCell(i), nullptr);
      // The edges leave the tangent list because they leave the result. If one of them was
      // tangent, both ends of the wire take its place, so that a later warning shows cells that
      // still exist.
      isTangent |= tangentDesignCells_.RemoveValue(wire->GetCell(i)) > 0;
    }
    for (VyrVertex* const end : ends) {
      VyrDomain* const domain = result->CreateVertexDomain();
      domain->AddCell(end);
      result->AddDomain(domain);
      if (isTangent) tangentDesignCells_.Append(end);
    }
  }
  // The wires go last, when their vertices are already held by the new domains.
  for (VyrWire* const wire : wires) result->RemoveDomain(wire, 1);
  return wires.Size();
}

void VyrExtHybIntersect::ComputeWarningTangentDesignCells() {
  if (GetWarningMode() != VyrKroWarningOn || tangentDesignCells_.Size() == 0) return;
  Trace(tangentDesignCells_);
  VyrListPtrVyrCell cells(tangentDesignCells_);
  // Works on a copy of the list, so the member keeps its duplicates. A cell listed twice is shown
  // once.
  cells.RemoveDuplicates();
  // The scratch body holds the cells to show. Keep hands it on to the warning once the builder has
  // run; until then it remains a temporary.
  VyrScratch<VyrBody> shown(GetFactory(), GetFactory()->CreateBody());
  VyrListPtrVyrDomain made;
  VyrTopData data(GetSoftwareConfiguration());
  const std::unique_ptr<VyrTopToolsCreateDomains> builder(
      VyrCreateTopCreateDomains(shown.Get(), cells, {}, made, &data));
  builder->Run();
  const auto warning =
      VyrRef<VyrKroDiagnosis>::Adopt(new VyrKroDiagnosis("TopOpInHybOpWarningTangentDesignCells_ERR_6611"));
  warning->SetLocation({shown.Keep()});
  AppendWarning(warning.get());
}
