/*
 * Patches the result of joining bodies when some inputs have changed but the joints have not.
 * CheckOfOperatorForFastRun has to run first: it compares the inputs and fills the list of changed
 * ones, the sets of old and new inputs and the journal that RunFastUpdate relies on. It refuses if
 * a border edge changes its role or a new edge comes near one it might be joined with. The update
 * then finds the shell of the old result that each changed input went into, and puts the new faces
 * there in place of those that have gone.
 */
#include "VyrTopJoinContextForFastRunExt.h"

#include <unordered_map>

#include "VyrAllDomainsOf.h"
#include "VyrBody.h"
#include "VyrBoxTree.h"
#include "VyrCellsOf.h"
#include "VyrDistanceMinBodyBody.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrHybNewAssembleShell.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrKronull.h"
#include "VyrPAD.h"
#include "VyrShell.h"
#include "VyrTopJoinContextForFastRunImpl.h"
#include "VyrTopOperator.h"
#include "VyrVertex.h"

VyrTopJoinContextForFastRunExt::VyrTopJoinContextForFastRunExt() = default;
VyrTopJoinContextForFastRunExt::~VyrTopJoinContextForFastRunExt() = default;

VyrTopJoinContextForFastRunImpl::VyrTopJoinContextForFastRunImpl(VyrTopJoinContextForFastRunExt* extension,
                                                                 VyrTopOperator* op)
    : extension_(extension) {
  // Without an extension there is nothing to link, and the operator is not kept.
  if (!extension) return;
  extension->SetInterface(this);
  extension->SetOperator(op);
}

namespace {

using Inputs = std::unordered_set<const VyrTopology*>;

// Faces at an edge in any of the inputs.
VyrListPtrVyrCell GetFacesAt(const VyrCell* edge, const Inputs& inputs) {
  // Asks for the faces without naming a body and then keeps those with a body among the inputs. An
  // edge shared by two sheets so has 2 faces, though each sheet by itself knows 1.
  VyrListPtrVyrCell faces, found;
  edge->GetBoundedCells(nullptr, faces);
  for (VyrCell* const face : faces) {
    VyrListPtrVyrBody bodies;
    face->GetBodies(bodies);
    if (std::any_of(bodies.begin(), bodies.end(), [&](const VyrBody* body) { return inputs.contains(body); })) {
      found.Append(face);
    }
  }
  return found;
}

// Its faces hang together, with senses that fit.
bool IsCoherent(const VyrBody& body, const VyrListPtrVyrCell& faces) {
  // The sense of a face in the body times the one it needs within its group has to be the same for
  // all. Senses 1, -1 against needed 1, -1 give 1, 1 and fit; 1, 1 against 1, -1 give 1, -1 and
  // don't. A shell turned as a whole gives -1 throughout and fits as well.
  VyrListPtrVyrCell ordered;
  VyrRawCollint sizes, senses;
  if (body.GroupConnectedCells(faces, ordered, sizes, &senses) != 1) return false;
  int way = 0;
  for (int i = 1; i <= ordered.Size(); ++i) {
    short sense = 1;
    body.Owns(ordered[i], &sense);
    if (way == 0) way = sense * senses[i];
    if (sense * senses[i] != way) return false;
  }
  return true;
}

}  // namespace

// Null while there is no operator. The cast is unchecked, so its extensible has to be a join.
VyrHybNewAssembleShell* VyrTopJoinContextForFastRunExt::GetJoin() const {
  return GetOperator() ? static_cast<VyrHybNewAssembleShell*>(GetOperator()->GetExtensible()) : nullptr;
}

void VyrTopJoinContextForFastRunExt::FillFastRunBuffer(VyrKroStream& stream) {
  if (VyrHybNewAssembleShell* const join = GetJoin()) join->WriteOptions(stream);
}

bool VyrTopJoinContextForFastRunExt::HasOptionsOf(VyrKroStream& oldRun) const {
  VyrHybNewAssembleShell* const join = GetJoin();
  return join && join->HasOptionsOf(oldRun);
}

// ---- Check

VyrFastRunStatus VyrTopJoinContextForFastRunExt::CheckOfOperatorForFastRun() {
  // Possible until a step refuses; the reason is set along with the status.
  SetStatus(VyrFastRunPossible);
  const VyrListPtrVyrBody *const before = GetOldInputList(), *const now = GetNewInputList();
  // Old and new inputs are paired by their index, so both lists need the same size.
  if (!before || !now || before->Size() != now->Size() || !GetOldJournal(1)) {
    VyrKronull();
    SetFastRunStatusImpossible("Error");
    return VyrFastRunImpossible;
  }
  ComputeMultiPAD(1, false);
  oldInputs_ = Inputs(before->begin(), before->end());
  newInputs_ = Inputs(now->begin(), now->end());
  changed_.clear();
  for (int i = 1; i <= now->Size(); ++i) {
    // Inputs are compared as objects. One that is the same body as before is left out of the
    // comparisons from here on.
    if ((*before)[i] != (*now)[i]) changed_.push_back(i);
  }
  // Has to come before the borders are looked at, since FindChangeOfBorder reads the origins it
  // collects.
  FindOrigins();
  for (const int i : changed_) {
    if (const char* const change = FindChangeOfBorder(i)) {
      SetFastRunStatusImpossible(change);
      return VyrFastRunImpossible;
    }
  }
  const std::string collision = FindCollision();
  if (!collision.empty()) SetFastRunStatusImpossible(("A collision detected with one " + collision + " edge.").c_str());
  return GetStatus();
}

VyrListPtrVyrBody VyrTopJoinContextForFastRunExt::GetChangedInputs() const {
  VyrListPtrVyrBody inputs;
  for (const int i : changed_) inputs.Append(GetMultiPAD()->Get(i)->GetBody(2));
  return inputs;
}

// Cells that have gone, and that the old journal names as origins.
void VyrTopJoinContextForFastRunExt::FindOrigins() {
  // Also prepares the journal for the update: reports that speak of the old result itself are
  // taken out of a duplicate, so that the old journal stays as it is.
  disappearedOrigins_.RemoveAll();
  VyrCellHashTable gone;
  for (const int i : changed_) {
    for (const int kind : {VyrPAD::kEdges, VyrPAD::kFaces}) {
      gone.Insert(GetMultiPAD()->Get(i)->GetElements(VyrPAD::kDisappeared, kind));
    }
  }
  journal_ = VyrRef<VyrKroJournalList>::Adopt(GetOldJournal(1)->Duplicate());
  journal_->Tass();
  VyrListPtrVyrGeometry firsts;
  // The next entry is fetched before this one may be removed.
  for (VyrKroJournal *entry = journal_->Next(nullptr), *next = nullptr; entry; entry = next) {
    next = journal_->Next(entry);
    VyrKroJournalItem* const item = entry->GetItem();
    if (item->GetType() == VyrKroJournal::CopyOfCutBody || item->GetType() == VyrKroJournal::CopyOfOtherBody) {
      journal_->RemoveReport(item);  // it speaks of the old result
      item->Release();
      continue;
    }
    // With nothing gone there are no origins to collect, but the loop goes on to remove the
    // remaining reports.
    if (gone.Size() == 0) continue;
    firsts.RemoveAll();
    item->GetFirstObjs(firsts);
    for (VyrGeometry* const first : firsts) {
      if (gone.Contains(first)) disappearedOrigins_.Insert(static_cast<VyrCell*>(first));
    }
  }
}

// Returns the reason if a joint may have changed in this input, otherwise null. The update hands
// out the journal with its origins as they stand, so an origin that has gone is already a reason
// to refuse.
const char* VyrTopJoinContextForFastRunExt::FindChangeOfBorder(int input) const {
  const VyrPAD& change = *GetMultiPAD()->Get(input);
  for (VyrCell* edge : change.GetElements(VyrPAD::kDisappeared, VyrPAD::kEdges)) {
    if (disappearedOrigins_.Contains(edge)) return "One edge border has disapeared.";
  }
  for (VyrCell* face : change.GetElements(VyrPAD::kDisappeared, VyrPAD::kFaces)) {
    if (disappearedOrigins_.Contains(face)) return "One Face border has disapeared.";
  }
  // Another input may have an edge that came or went here.
  for (const int side : {VyrPAD::kPersistent, VyrPAD::kDisappeared, VyrPAD::kAppeared}) {
    for (const VyrCell* edge : change.GetElements(side, VyrPAD::kEdges)) {
      // Counts over all inputs, not only this one. If a sheet loses its face at an edge shared
      // with another sheet, the count falls from 2 to 1 and the joint is lost. A count of 0 on
      // either side passes, as for an edge that is wholly new or wholly gone.
      const int before = GetFacesAt(edge, oldInputs_).Size(), now = GetFacesAt(edge, newInputs_).Size();
      if (before > 1 && now == 1) return "One inner edge became a border one.";
      if (before == 1 && now > 1) return "One border edge became an inner one.";
    }
  }
  return nullptr;
}

// True if some face of the new inputs has both edges.
bool VyrTopJoinContextForFastRunExt::AreNeighbours(const VyrCell* edge1, const VyrCell* edge2) const {
  const VyrListPtrVyrCell faces1 = GetFacesAt(edge1, newInputs_), faces2 = GetFacesAt(edge2, newInputs_);
  return std::any_of(faces1.begin(), faces1.end(), [&](VyrCell* face) { return faces2.Locate(face) != 0; });
}

// Boxes are near already. Edges of one face may meet at a vertex, but not come together elsewhere.
bool VyrTopJoinContextForFastRunExt::IsCollision(VyrEdge* appeared, VyrEdge* border) const {
  // Without a common face the near boxes are enough to refuse; the true distance is not measured.
  // This may refuse too often, but then only a full run follows.
  if (!AreNeighbours(appeared, border)) return true;
  // An appeared edge is in the tree, too, and finds itself. That matters only if it is so short
  // that its own ends might be joined.
  if (appeared == border) return appeared->GetLength() <= tolerance_;
  for (const VyrVertex* vertex : {appeared->GetStartVertex(), appeared->GetEndVertex()}) {
    if (vertex == border->GetStartVertex() || vertex == border->GetEndVertex()) return false;
  }
  VyrTopData data(GetSoftwareConfiguration());
  const std::unique_ptr<VyrDistanceMinBodyBody> distance(
      VyrCreateDistanceMinTopo(appeared->GetFactory(), &data, appeared, border, VyrSkillAdvanced));
  distance->SetDistanceMax(tolerance_);
  distance->Run();
  // A negative distance means that nothing was found within the tolerance.
  return distance->GetDistance() >= 0;
}

// Returns the kind of edge that an appeared one collides with, or an empty string. Boxes narrow
// the search down, first by input and then by edge, before IsCollision decides.
std::string VyrTopJoinContextForFastRunExt::FindCollision() {
  VyrListPtrVyrCell appeared;
  VyrMathBox around;
  for (const int i : changed_) appeared.Append(GetMultiPAD()->GetCells(i, VyrPAD::kAppeared, VyrPAD::kEdges));
  if (appeared.Size() == 0) return {};
  // One box around all appeared edges, so that inputs far away from all of them can be skipped
  // whole.
  for (const VyrCell* const edge : appeared) {
    VyrMathBox box;
    edge->GetBoundingBox(box);
    around.AddInside(box);
  }

  struct Borders {
    // Edges and boxes are filled in step: boxes[k] belongs to edges[k + 1].
    const char* name;
    VyrListPtrVyrCell edges;
    std::vector<VyrMathBox> boxes;
  } kinds[] = {{"Appeared ", {}, {}}, {"Persistent ", {}, {}}};
  const VyrListPtrVyrBody &before = *GetOldInputList(), &now = *GetNewInputList();
  // Solids share edges where they touch, and so may sheets when the caller allows it.
  const VyrHybNewAssembleShell* const join = GetJoin();
  const bool joinsInnerEdges =
      join && (join->GetVolumeCreationMode() == 1 || join->GetNonManifoldAllowed_InternalValue() > 1);
  for (int i = 1; i <= now.Size(); ++i) {
    VyrMathBox own;
    now[i]->GetBoundingBox(own);
    if (!own.IsIntersecting(around, tolerance_)) continue;
    for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(now[i])) {
      // An edge inside its own body can't be joined with another unless the options allow it, so
      // as a rule only borders with one face are kept.
      if (edge->GetNbBoundedCells(now[i]) != 1 && !joinsInnerEdges) continue;
      // Only an input that has changed can have appeared edges, so the comparison is asked just
      // for those.
      const bool isNew = before[i] != now[i] && GetMultiPAD()->Get(i)->Is(edge, VyrPAD::kAppeared);
      Borders& kind = kinds[isNew ? 0 : 1];
      kind.edges.Append(edge);
      edge->GetBoundingBox(kind.boxes.emplace_back());
    }
  }
  const VyrBoxTree trees[] = {VyrBoxTree(kinds[0].boxes), VyrBoxTree(kinds[1].boxes)};
  for (VyrCell* const edge : appeared) {
    VyrMathBox box;
    edge->GetBoundingBox(box);
    for (const int kind : {0, 1}) {
      for (const int i : trees[kind].Find(box, tolerance_)) {
        if (IsCollision(static_cast<VyrEdge*>(edge), static_cast<VyrEdge*>(kinds[kind].edges[i + 1]))) {
          return kinds[kind].name;
        }
      }
    }
  }
  return {};
}

// ---- Update

std::vector<VyrListPtrVyrCell> VyrTopJoinContextForFastRunExt::FindOldShells(int input, ShellChange& change) const {
  // Sorts the shells of the new input: those made up of new faces alone go into change.added, and
  // the faces of each other one are returned as a list.
  const VyrPAD& pad = *GetMultiPAD()->Get(input);
  const VyrBody& now = *pad.GetBody(2);
  std::vector<VyrListPtrVyrCell> oldShells;
  for (int i = 1; i <= now.GetNbDomains(); ++i) {
    VyrDomain* const domain = now.GetDomain(i);
    VyrListPtrVyrCell faces;
    domain->GetAllCells(faces, 2);
    const auto isNew = [&pad](const VyrCell* face) { return pad.Is(face, VyrPAD::kAppeared); };
    // A sole domain never counts as added, even if all its faces are new, because it then replaces
    // the old shell.
    if (now.GetNbDomains() > 1 && domain->GetDimension() == 2 && std::ranges::all_of(faces, isNew) &&
        IsCoherent(now, faces)) {
      change.added.Append(domain);
    } else {
      oldShells.push_back(faces);
    }
  }
  return oldShells;
}

// Fills the change with the faces that go and come, their senses and the shell of the result they
// belong to. Returns the reason if they can't be placed, otherwise null.
const char* VyrTopJoinContextForFastRunExt::FindShellChange(int input, ShellChange& change) const {
  const VyrPAD& pad = *GetMultiPAD()->Get(input);
  const VyrBody &before = *pad.GetBody(1), &now = *pad.GetBody(2), &result = *GetOldResult(1);
  // What hangs together in one shell does so in the result, and all of it turns together.
  VyrListPtrVyrCell faces;
  before.GetAllCells(faces, 2);
  const std::vector<VyrListPtrVyrCell> oldShells = FindOldShells(input, change);
  // Just one coherent shell before and one after, apart from added ones. Only then does one shell
  // of the result with one common turn stand for the whole input.
  if (before.GetNbDomains() != 1 || !IsCoherent(before, faces) || oldShells.size() != 1 ||
      !IsCoherent(now, oldShells[0])) {
    return "An input has several shells.";
  }
  if (IsTurned(input)) return "A shell was turned round.";
  change.gone = pad.GetElements(VyrPAD::kDisappeared, VyrPAD::kFaces);
  change.coming = pad.GetElements(VyrPAD::kAppeared, VyrPAD::kFaces);
  // Faces of added shells get shells of their own in the update, so they must not be placed in the
  // old one as well.
  for (const VyrDomain* const added : change.added) {
    for (const VyrUse& use : added->GetUses()) change.coming.Remove(static_cast<VyrCell*>(use.held));
  }
  // The shell stays null here, so no shell of the old result counts as changed by this input.
  if (change.gone.Size() == 0 && change.coming.Size() == 0) return nullptr;
  // New faces take the place of one that has gone, so at least one is needed to tell the shell and
  // the turn.
  if (pad.GetCount(VyrPAD::kPersistent, VyrPAD::kFaces) == 0 || change.gone.Size() == 0) {
    return "New faces have no place in the old result.";
  }
  short way = 0;
  for (const VyrCell* const face : change.gone) {
    VyrDomain* const shell = face->GetBoundedDomain(&result);
    short sense = 1, senseInInput = 1;
    if (!shell || (change.shell && shell != change.shell)) return "The old inputs do not fit the old result.";
    change.shell = shell;
    shell->GetPosition(face, &sense);
    before.Owns(face, &senseInInput);
    // Tells whether the join turned the input. A face with sense 1 in the input and -1 in the
    // result gives -1, and a new face with sense 1 then enters the result with -1. As the input is
    // coherent, any of the gone faces may give the value.
    way = static_cast<short>(sense * senseInInput);
  }
  for (const VyrCell* const face : change.coming) {
    VyrListPtrVyrCell border;
    face->GetAllCells(border);
    for (const VyrCell* const cell : border) {
      // A cell that was there before but is not in the result was replaced by another when
      // joining. A new face that still uses it would not be connected to its neighbours.
      if (!pad.Is(cell, VyrPAD::kAppeared) && !cell->IsIn(&result)) return "New faces hang on what was joined.";
    }
    short sense = 1;
    now.Owns(face, &sense);
    // Kept in step with change.coming: senses[k] belongs to coming[k + 1].
    change.senses.push_back(static_cast<short>(way * sense));
  }
  return nullptr;
}

// Builds a new shell from the uses of the old one, with the changes that concern it. If none does,
// it becomes a plain copy, which RunFastUpdate uses when it needs free shells.
VyrShell* VyrTopJoinContextForFastRunExt::CreateChangedShell(VyrBody& result, const VyrDomain& old,
                                                             const std::vector<ShellChange>& changes) const {
  // The new faces stand where the first old one stood.
  std::unordered_map<const VyrTopology*, const ShellChange*> changeOf;
  // Several inputs may have been joined into this one shell, so each gone face has to lead to its
  // own change.
  for (const ShellChange& change : changes) {
    if (change.shell != &old) continue;
    for (const VyrCell* const face : change.gone) changeOf.emplace(face, &change);
  }
  VyrShell* const shell = result.CreateShell();
  for (const VyrUse& use : old.GetUses()) {
    const auto found = changeOf.find(use.held);
    if (found == changeOf.end()) {
      shell->AddCell(static_cast<VyrCell*>(use.held), use.sense);
      continue;
    }
    const ShellChange& change = *found->second;
    // Gone faces are dropped, and the first in the list lets all the coming ones in. Uses A, B, C,
    // D with B and C gone and X coming give A, X, D.
    for (int i = 1; use.held == change.gone[1] && i <= change.coming.Size(); ++i) {
      shell->AddCell(change.coming[i], change.senses[i - 1]);
    }
  }
  return shell;
}

// Adds the shells to the result and returns the journal with a reference for the caller, or null
// on refusal. After a volume was opened the result already holds shells, so it must not be used
// then.
VyrKroJournalList* VyrTopJoinContextForFastRunExt::RunFastUpdate(VyrBody& result, bool needsFreeShells) {
  const VyrBody* const old = GetOldResult(1);
  if (VyrIsMissing({old, journal_.get()})) return nullptr;
  std::vector<ShellChange> changes(changed_.size());
  // All changes are worked out before the first shell is added, so a refusal here leaves the
  // result untouched.
  for (std::size_t i = 0; i < changes.size(); ++i) {
    if (const char* const reason = FindShellChange(changed_[i], changes[i])) {
      SetFastRunStatusImpossible(reason);
      return nullptr;
    }
  }
  for (VyrShell* const shell : VyrAllDomainsOf<VyrShell>(old)) {
    const bool isChanged =
        std::any_of(changes.begin(), changes.end(), [&](const ShellChange& change) { return change.shell == shell; });
    // An unchanged shell of the old result is used as it is, unless the caller needs shells that
    // are not shared.
    VyrDomain* const own = isChanged || needsFreeShells ? CreateChangedShell(result, *shell, changes) : shell;
    result.AddDomain(own);
    // Its side was chosen for the volume in it.
    if (isChanged && needsFreeShells && shell->IsClosed() && !own->IsClosed()) {
      SetFastRunStatusImpossible("A volume was opened.");
      return nullptr;
    }
  }
  for (const ShellChange& change : changes) {
    // Added shells come after those from the old result and keep the senses they have in the
    // input.
    for (const VyrDomain* const added : change.added) {
      VyrShell* const shell = result.CreateShell();
      for (const VyrUse& use : added->GetUses()) shell->AddCell(static_cast<VyrCell*>(use.held), use.sense);
      result.AddDomain(shell);
    }
  }
  // Nothing that it names as an origin has gone.
  journal_->AddRef();
  // The member keeps its own reference beside the one handed out.
  return journal_.get();
}
