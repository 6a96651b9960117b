/*
 * Checks that a journal accounts for every edge that differs between the input and the output of
 * an operation. The setters supply the shells, bodies and journal; for the sewing usages the
 * expected input edges must also be computed before validity is asked for. An input edge has to
 * survive or be named as an origin, and an output edge has to come from the input or be named as a
 * result. The answer is kept until a journal is set again.
 */
#include "VyrLightJournalChecker.h"

#include "TopoUtilitiesForLight.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCXTools.h"
#include "VyrCellsOf.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHashTable.h"
#include "VyrIsMissing.h"
#include "VyrKroDiagnosis.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrRef.h"
#include "VyrShell.h"
#include "VyrTopTools.h"
#include "VyrWire.h"

namespace {

using Cells = VyrHashTable<VyrCell>;

// The default argument is evaluated at the call, so the error carries the place of the caller and
// not of this helper.
[[noreturn]] void ThrowInvalidInput(std::source_location place = std::source_location::current()) {
  throw VyrTopOpIntError(51, "TopOpIntInvalidInput", "VyrQuillon", place);
}

// A second call throws even with the same object, unlike SetJournal, which accepts the same
// journal again.
template <class T>
void SetOnce(T*& place, T* object) {
  if (!object || place) ThrowInvalidInput();
  place = object;
}

VyrListPtrVyrCell GetReportedEdges(VyrBody* body) {
  VyrListPtrVyrCell cells, edges;
  VyrCXTools::GetExpectedCellsForReporting(body, cells);
  for (VyrCell* const cell : cells) {
    if (cell->GetDimension() == 1) edges.Append(cell);
  }
  return edges;
}

// Each edge that one face of the shell uses once.
VyrListPtrVyrCell GetBorderEdges(VyrShell* shell) {
  VyrListPtrVyrCell border;
  for (VyrFace* const face : VyrCellsOf<VyrFace>(shell)) {
    VyrListPtrVyrEdge edges;
    GetPseudoLoop(face, edges, nullptr, nullptr, nullptr);
    for (VyrEdge* const edge : edges) {
      // Positions start at one, so zero means not found. A second use cancels the first, which
      // removes inner edges and seams alike.
      if (const int known = border.Locate(edge)) {
        border.RemovePosition(known);
      } else {
        border.Append(edge);
      }
    }
  }
  return border;
}

// What a journal names as origin and as result.
struct Summary {
  VyrHashTable<VyrGeometry> firsts, lasts;

  Summary(const VyrKroJournalList& journal, int nbCells) {
    // With 40 cells the walk stops after 5000 entries at the latest.
    int left = (nbCells + 10) * 100;  // a damaged journal may not end
    for (VyrKroJournal* entry = journal.Next(nullptr); entry && left > 0; entry = journal.Next(entry), --left) {
      const VyrKroJournalItem* const item = entry->GetItem();
      if (!item) continue;
      const int type = item->GetType();
      const bool isChange = type == VyrKroJournal::Modification || type == VyrKroJournal::Subdivision ||
                            type == VyrKroJournal::Absorption;
      VyrListPtrVyrGeometry objects;
      // A deletion has only origins; creation and keeping have only results. For types outside
      // these lists the objects stay empty and nothing is inserted.
      if (isChange || type == VyrKroJournal::Deletion) item->GetFirstObjs(objects);
      firsts.Insert(objects);
      objects.RemoveAll();
      if (isChange || type == VyrKroJournal::Creation || type == VyrKroJournal::Keeping) item->GetLastObjs(objects);
      lasts.Insert(objects);
    }
  }
};

VyrListPtrVyrCell FindUnexplained(const VyrListPtrVyrCell& cells, const VyrListPtrVyrCell& others,
                                  const VyrHashTable<VyrGeometry>& explained) {
  Cells present;
  present.Insert(others);
  VyrListPtrVyrCell unexplained;
  for (VyrCell* const cell : cells) {
    if (!present.Contains(cell) && !explained.Contains(cell)) unexplained.Append(cell);
  }
  return unexplained;
}

// All are free border edges of one shell.
bool AreOnOneFreeBorder(VyrBody* body, const VyrListPtrVyrCell& edges) {
  VyrShell* common = nullptr;
  for (VyrCell* const cell : edges) {
    auto* const edge = static_cast<VyrEdge*>(cell);
    VyrShell* const shell = VyrTopTools::GetShell(body, edge);
    VyrFace* face = nullptr;
    // Rejects an edge without a shell, in another shell than the ones before, not bounded by
    // exactly one face, or lying on both sides of that face.
    if (!shell || (common && shell != common) || VyrTopTools::GetBnddFacesOnShell(edge, shell, body, &face, 1) != 1 ||
        edge->GetSideInFace(face) == 2) {
      return false;
    }
    common = shell;
  }
  // An empty list leaves this null and therefore counts as no border.
  return common != nullptr;
}

// The edges are put into a wire of a new body, and the diagnosis names that body as the location
// of the error.
[[noreturn]] void ThrowWithEdges(VyrGeoFactory* factory, const VyrListPtrVyrCell& edges) {
  constexpr const char* kKey = "TopOpInDraftRelimitationOnSheet_ERR_6189";
  VyrBody* const body = factory->CreateBody();
  VyrWire* const wire = body->CreateWire();
  for (int i = edges.Size(); i > 0; --i) wire->AddCell(edges[i]);
  body->AddDomain(wire);
  const auto diagnosis = VyrRef<VyrKroDiagnosis>::Adopt(new VyrKroDiagnosis(kKey, "VyrQuillon"));
  diagnosis->SetLocation({body});
  VyrTopOpInError error(kKey, "VyrQuillon");
  error.SetDiagnosisList({diagnosis.get()});
  throw error;
}

// A domain that is not in the body as long as this lives.
class Absent {
public:
  Absent(VyrBody* body, VyrDomain* domain) : body_(body), domain_(domain) {
    const int before = body_->GetNbDomains();
    // The counts before and after tell whether the removal took effect; only then does the
    // destructor add the domain again. A null domain makes the whole object idle.
    if (domain_) body_->RemoveDomain(domain_.get());
    if (body_->GetNbDomains() == before) domain_ = nullptr;  // nothing to bring back: it bounds a volume, say
  }
  ~Absent() {
    if (domain_) body_->AddDomain(domain_.get());
  }
  Absent(const Absent&) = delete;
  Absent& operator=(const Absent&) = delete;

private:
  VyrBody* body_;
  VyrRef<VyrDomain> domain_;
};

}  // namespace

VyrLightJournalChecker::VyrLightJournalChecker(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                               UsageType usage)
    : usage_(usage), factory_(factory) {
  VyrIsMissing({factory, configuration});
}

void VyrLightJournalChecker::SetInitShell(VyrShell* shell) {
  SetOnce(initialShell_, shell);
}
void VyrLightJournalChecker::SetNtrlShell(VyrShell* shell) {
  SetOnce(neutralShell_, shell);
}
void VyrLightJournalChecker::SetSkinShell(VyrShell* shell) {
  SetOnce(skinShell_, shell);
}
void VyrLightJournalChecker::SetRlimShell(VyrShell* shell) {
  SetOnce(relimitationShell_, shell);
}
void VyrLightJournalChecker::SetOutputBody(VyrBody* body) {
  SetOnce(outputBody_, body);
}

void VyrLightJournalChecker::SetInputBodies(VyrListPtrVyrBody& bodies) {
  if (!bodies.Size() || inputBodies_.Size()) ThrowInvalidInput();
  inputBodies_ = bodies;
}

void VyrLightJournalChecker::SetJournal(VyrKroJournalList* journal) {
  if (!journal || (journal_ && journal_ != journal)) ThrowInvalidInput();
  journal_ = journal;
  // Setting the same journal again is the way to have it judged anew after it has grown.
  validity_ = -1;
}

void VyrLightJournalChecker::ComputeExpectedInCells() {
  if ((usage_ != Sewing && usage_ != OtherSewing) || expectedInComputed_) ThrowInvalidInput();
  // Returns without setting the flag, so the call can be repeated once both shells are known;
  // until then CheckValidity throws for the sewing usages.
  if (VyrIsMissing({skinShell_, relimitationShell_})) return;
  expectedInComputed_ = true;
  expectedInCells_ = GetBorderEdges(relimitationShell_);
}

bool VyrLightJournalChecker::IsValid() {
  // -1 means not yet judged. If the check lacks its inputs the value stays -1, the answer is false
  // and the next call tries again.
  if (validity_ == -1) CheckValidity();
  return validity_ == 1;
}

void VyrLightJournalChecker::CheckValidity() {
  const bool isOneBody = usage_ == OneBody;
  if (!isOneBody && ((usage_ != Sewing && usage_ != OtherSewing) || !expectedInComputed_)) ThrowInvalidInput();
  if (VyrIsMissing({outputBody_, journal_}) || (isOneBody && VyrIsMissing({inputBodies_[1]}))) return;
  // Set before the work, so that after a throw later calls answer false instead of throwing again.
  validity_ = 0;
  if (isOneBody && inputBodies_.Size() != 1) return;
  // Has to precede the collection of the output edges, which must not include the neutral shell.
  // The shell returns on every way out, including the throw below.
  const Absent neutral(outputBody_, isOneBody ? neutralShell_ : nullptr);
  const VyrListPtrVyrCell before = isOneBody ? GetReportedEdges(inputBodies_[1]) : expectedInCells_,
                          after = GetReportedEdges(outputBody_);
  const Summary summary(*journal_, before.Size() + after.Size());
  // If edge A is subdivided into B and C, the journal names A as origin and B and C as results, so
  // both lists stay empty and the journal is valid.
  const VyrListPtrVyrCell missingIn = FindUnexplained(before, after, summary.firsts),
                          missingOut = FindUnexplained(after, before, summary.lasts);
  if (!missingIn.Size() && !missingOut.Size()) {
    validity_ = 1;
  } else if (isOneBody && !missingOut.Size() && AreOnOneFreeBorder(inputBodies_[1], missingIn)) {
    ThrowWithEdges(factory_, missingIn);
  }
}
