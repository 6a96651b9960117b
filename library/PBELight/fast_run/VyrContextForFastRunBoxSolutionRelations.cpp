/*
 * Pairs faces of the old input with the faces of the new input that stand for them, records what
 * the old run consumed and changed, and from both decides where a face or an edge of the update is
 * to come from: the old result, the new input or a mixture. The pairs are kept in tables that can
 * be read in both directions. Critical vertices come first, because the face matching, the
 * connexions and the split of edges depend on them. ComputeJ then builds the journal through which
 * images in the old result are located.
 */
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCanonicalSurface.h"
#include "VyrCellsOf.h"
#include "VyrContextForFastRunBoxSolutionExt.h"
#include "VyrDomain.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeManagerForFastRun.h"
#include "VyrEnvironment.h"
#include "VyrFace.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrKronull.h"
#include "VyrPAD.h"
#include "VyrPlane.h"
#include "VyrSuperJournalForFastRun.h"
#include "VyrTopologiesSetForFastRun.h"
#include "VyrVertex.h"

// ---- Faces that stand for others

void VyrContextForFastRunBoxSolutionExt::SetRelation(VyrFace* oldFace, VyrFace* newFace, bool primary) {
  (primary ? oldFaceOfNewFace_ : secondaryOldFaceOfNewFace_)[newFace] = oldFace;
  (primary ? newFacesOfOldFace_ : secondaryNewFacesOfOldFace_)[oldFace].Insert(newFace);
}

// True for either end of a primary pair: a new face that stands for an old one, or an old face
// that has new faces. Secondary pairs do not count here.
bool VyrContextForFastRunBoxSolutionExt::IsSc2Face(VyrFace* face) const {
  return GetRelatedOIFace(face) || newFacesOfOldFace_.Find(face);
}

// Callers count from 0 while the keys of the table count from 1, so i = 0 reads key 1.
VyrFace* VyrContextForFastRunBoxSolutionExt::GetFaceNotInNewInput(int i) const {
  return static_cast<VyrFace*>(newFacesOfOldFace_.GetKey(i + 1));
}

// Null when no new face has been paired with the old one as primary; callers test for that instead
// of expecting an empty set.
VyrKroHashTable* VyrContextForFastRunBoxSolutionExt::GetRelatedNIFaces(VyrFace* oldFace) {
  return newFacesOfOldFace_.Find(oldFace);
}

// A new face has one old face at most here. When two old faces match the same new face, the later
// SetRelation overwrites the earlier, although both old faces keep the new one in their own sets.
VyrFace* VyrContextForFastRunBoxSolutionExt::GetRelatedOIFace(VyrFace* newFace) const {
  VyrFace* const* const found = oldFaceOfNewFace_.Find(newFace);
  return found ? *found : nullptr;
}

// Looks only at the rejected old faces and fills the primary tables. Old faces that find no
// partner are handed back in the given set.
int VyrContextForFastRunBoxSolutionExt::FindRelatedFaces(VyrKroHashTable* unrelated) {
  return FindRelatedFacesInfra(&rejectedOldFaces_, unrelated, true);
}

// Takes every face that has disappeared between the two inputs and fills the secondary tables, so
// IsSc2Face and the partitions are not affected by these pairs.
int VyrContextForFastRunBoxSolutionExt::MatchFacesRetainingGeometry() {
  return FindRelatedFacesInfra(nullptr, nullptr, false);
}

namespace {

void ShowFaces(const char* title, const VyrListPtrVyrFace& faces) {
  VyrKroOutput& out = VyrKroOutput::GetOut();
  out << title << "\n";
  for (const VyrFace* face : faces) out << face->GetTag() << "\n";
}

}  // namespace

// Tries each old face against each face that has appeared in the new input. Without a list of old
// faces, those that have disappeared are taken. Returns 0 in every case; what was found shows in
// the tables and in the unrelated set.
int VyrContextForFastRunBoxSolutionExt::FindRelatedFacesInfra(const VyrKroHashTable* oldFaces,
                                                              VyrKroHashTable* unrelated, bool primary) {
  if (VyrIsMissing({oldToNewInputPAD_.get()})) return 0;
  // The whole list is gathered first because IsStandingFor counts how many of these faces lie on
  // one surface.
  VyrListPtrVyrFace before;
  if (oldFaces) {
    for (void* face : *oldFaces) before.Append(static_cast<VyrFace*>(face));
  } else {
    for (VyrCell* face : oldToNewInputPAD_->GetElements(VyrPAD::kDisappeared, VyrPAD::kFaces)) {
      before.Append(static_cast<VyrFace*>(face));
    }
  }
  const bool isTraced = VyrDebugUtilitiesForFastUpdate::Is_Kro_Topo_FastRun_Traces();
  for (VyrFace* oldFace : before) {
    bool isRelated = false;
    // Fresh for each old face. The lists record how far each candidate got and serve the traces
    // alone.
    Candidates candidates;
    for (VyrCell* cell : oldToNewInputPAD_->GetElements(VyrPAD::kAppeared, VyrPAD::kFaces)) {
      auto* const newFace = static_cast<VyrFace*>(cell);
      // The loop does not stop at the first match: an old face that the change has divided gets
      // all of its new faces.
      if (!IsStandingFor(newFace, oldFace, before, candidates)) continue;
      SetRelation(oldFace, newFace, primary);
      isRelated = true;
    }
    if (isRelated || !unrelated) continue;
    unrelated->Insert(oldFace);
    if (!isTraced) continue;
    VyrKroOutput::GetOut() << "old Input Face with no related Face : " << oldFace->GetTag() << "\n";
    ShowFaces("Faces with same geometry : ", candidates.onSurface);
    ShowFaces("Faces with same orientation : ", candidates.sameWay);
    ShowFaces("Faces rejected by third criteria : ", candidates.rejected);
  }
  if (isTraced) {
    VyrKroOutput& out = VyrKroOutput::GetOut();
    out << "Related Faces : \n";
    // This prints the primary table, also when the call has filled the secondary one.
    for (const auto [oldFace, newFaces] : newFacesOfOldFace_) {
      out << static_cast<VyrFace*>(oldFace)->GetTag() << "\n";
      for (void* newFace : newFaces) out << "-> " << static_cast<VyrFace*>(newFace)->GetTag() << "\n";
    }
  }
  return 0;
}

// Both lie on one surface the same way round. Critical vertices tell which of several faces it is, then the other
// vertices, and a surface that carries nothing else.
bool VyrContextForFastRunBoxSolutionExt::IsStandingFor(VyrFace* newFace, VyrFace* oldFace,
                                                       const VyrListPtrVyrFace& oldFaces,
                                                       Candidates& candidates) const {
  short newSide = 1, oldSide = 1;
  const VyrSurface* const surface = oldFace->GetSurface(&oldSide);
  // Surfaces are compared as objects, so an equal surface that was made anew does not match.
  if (newFace->GetSurface(&newSide) != surface) return false;
  candidates.onSurface.Append(newFace);
  if (newSide != oldSide) return false;
  candidates.sameWay.Append(newFace);

  const VyrListPtrVyrVertex vertices = VyrCellsOf<VyrVertex>(oldFace);
  // The table may be null, since it is not made when the old run has consumed no vertex; then no
  // vertex is critical and the second half of the method decides.
  const auto isCritical = [&](const VyrVertex* vertex) { return criticalVertices_ && criticalVertices_->Find(vertex); };
  const auto isShared = [&](const VyrVertex* vertex) { return newFace->Owns(vertex) == 1; };
  if (std::any_of(vertices.begin(), vertices.end(), isCritical)) {
    const auto isCommon = [&](const VyrVertex* vertex) { return isCritical(vertex) && isShared(vertex); };
    // With critical vertices on the old face, one of them in common is enough, as other vertices
    // may have changed. An old face with critical A and B still matches a new face that has B but
    // not A. With neither, the new face is rejected.
    if (std::none_of(vertices.begin(), vertices.end(), isCommon)) {
      candidates.rejected.Append(newFace);
      return false;
    }
    // Closed surfaces, planes and canonical surfaces can carry several separate faces, so a shared
    // vertex alone does not settle the match there. Any other surface is taken as settled by now.
    const bool carriesMany = surface->IsClosedU() || surface->IsClosedV() || surface->IsATypeOf(VyrPlane::kTypeId) ||
                             surface->IsATypeOf(VyrCanonicalSurface::kTypeId);
    if (!carriesMany) return true;
    VyrSurParam inner;
    VyrSurLimits limits;
    oldFace->GetParamLimits(limits);
    // A point inside the new face has to fall within the parameter limits of the old one. If no
    // inner point can be found, the faces do not match.
    return newFace->GetInnerParam(inner) && limits.IsContaining(inner);
  }

  // No critical vertex here, so all vertices of the old face must be in the new one. An old face
  // without vertices needs a new face without vertices; without that case std::all_of would accept
  // any new face, being true on an empty list.
  if (vertices.Size() == 0 ? VyrCellsOf<VyrVertex>(newFace).Size() == 0
                           : std::all_of(vertices.begin(), vertices.end(), isShared)) {
    return true;
  }
  const VyrListPtrVyrCell& newFaces = oldToNewInputPAD_->GetElements(VyrPAD::kAppeared, VyrPAD::kFaces);
  const auto isThere = [&](const VyrCell* face) { return static_cast<const VyrFace*>(face)->GetSurface() == surface; };
  // From this level on, a surface that carries exactly one old face of the list and exactly one
  // new face settles the match even when the vertices differ. With old vertices A, B, C and new
  // ones A, B, D the test above fails, yet the pair is accepted here. Two new faces on the surface
  // would leave the choice open, and the candidate is rejected.
  if (VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Fillet_FastUpdate_R22SP1) &&
      std::count_if(newFaces.begin(), newFaces.end(), isThere) == 1 &&
      std::count_if(oldFaces.begin(), oldFaces.end(), isThere) == 1) {
    return true;
  }
  candidates.rejected.Append(newFace);
  return false;
}

// Finds the first domain of the old inputs whose cells are all owned by the new domain. The new
// domain may own more cells than that. Null means that there is none, which makes
// GetOldResultImage return null as well.
VyrDomain* VyrContextForFastRunBoxSolutionExt::CorrespondingLumpInOldInput(VyrDomain* newDomain) {
  const VyrListPtrVyrBody* const inputs = GetOldInputList();
  if (VyrIsMissing({newDomain, inputs})) return nullptr;
  for (const VyrBody* input : *inputs) {
    for (VyrDomain* const domain : VyrDomainsOf(input)) {
      // An empty domain has to be excluded here: the loop below would not run and would leave it
      // as a match.
      bool isSame = domain->GetDimension() == newDomain->GetDimension() && domain->GetNbCells() > 0;
      for (int j = 1; isSame && j <= domain->GetNbCells(); ++j) isSame = newDomain->Owns(domain->GetCell(j)) == 1;
      if (isSame) return domain;
    }
  }
  return nullptr;
}

// ---- What the old run did

int VyrContextForFastRunBoxSolutionExt::ComputeCriticalVerticesHT() {
  // Needs the edge manager and the comparison of input with result. The table is the starting
  // point for ComputeConnexions, which gives up without it.
  if (VyrIsMissing({edgeManager_.get(), inputToResultPAD_.get()})) return 0;
  if (inputToResultPAD_->GetCount(VyrPAD::kDisappeared, VyrPAD::kVertices) == 0) return 0;
  criticalVertices_ = std::make_unique<VyrDrawerCollector>();
  for (VyrCell* cell : inputToResultPAD_->GetElements(VyrPAD::kDisappeared, VyrPAD::kEdges)) {
    for (VyrVertex* vertex : VyrCellsOf<VyrVertex>(cell)) {
      // A vertex is critical when the old run has consumed it together with an edge that ends
      // there. Each one keeps the set of those edges.
      if (inputToResultPAD_->Is(vertex, VyrPAD::kDisappeared)) (*criticalVertices_)[vertex].Insert(cell);
    }
  }
  return 0;
}

// Groups the edges that belong together with the faces that the old run has created or given a new
// surface. ComputeCriticalVerticesHT has to run before, as its table is passed on to the edge
// manager.
int VyrContextForFastRunBoxSolutionExt::ComputeConnexeComponents() {
  const VyrFaceHashTable* const created = GetCreatedFacesFromJournal();
  const std::unique_ptr<VyrCellHashTable> modified = GetModifiedFacesWithNewGeometry();
  if (VyrIsMissing({created, modified.get(), edgeManager_.get()})) return 0;
  const std::unique_ptr<VyrDrawerCollector> connexions =
      edgeManager_->ComputeConnexions(criticalVertices_.get(), inputToResultPAD_.get(), oldToNewInputPAD_.get());
  // A copy, because the set of created faces is read-only here and the modified faces are added to
  // it.
  VyrFaceHashTable faces = *created;
  faces.Insert(*modified);
  components_.ComputeConnexComponentsWithConnexions(connexions.get(), &faces);
  components_.GatherIsolatedComponents(GetOldJournal(1));
  components_.RemoveDegeneratedComponents();
  return 0;
}

// Collects the faces that the old run has put on another surface. Faces that were merely trimmed
// keep their surface and are left out.
std::unique_ptr<VyrCellHashTable> VyrContextForFastRunBoxSolutionExt::GetModifiedFacesWithNewGeometry() {
  if (!GetOldJournal(1)) {
    VyrKronull();
    return nullptr;
  }
  auto modified = std::make_unique<VyrCellHashTable>();
  // Tass runs on a duplicate of the old journal, not on the old journal itself, which F_FastUpdate
  // duplicates later.
  const auto journal = VyrRef<VyrKroJournalList>::Adopt(GetOldJournal(1)->Duplicate());
  journal->Tass();
  for (VyrKroJournal* entry = nullptr; (entry = journal->Next(entry));) {
    if (entry->GetType() != VyrKroJournal::Modification) continue;
    VyrListPtrVyrGeometry firsts, lasts;
    entry->GetItem()->GetFirstObjs(firsts);
    entry->GetItem()->GetLastObjs(lasts);
    // The pairing of before and after is clear only with one object on each side. A single other
    // modification gives up the whole set, and ComputeConnexeComponents then computes nothing.
    if (firsts.Size() != 1 || lasts.Size() != 1) {
      VyrKronull();
      return nullptr;
    }
    const auto* const before = VyrAs<VyrFace>(firsts[1]);
    auto* const now = VyrAs<VyrFace>(lasts[1]);
    if (before && now && before->GetSurface() != now->GetSurface()) modified->Insert(now);
  }
  return modified;
}

// Returns 0 on success and 1 when the comparison fails. BuildResult calls it before it classifies
// anything, because images of input faces can be located only once superJournal_ exists.
int VyrContextForFastRunBoxSolutionExt::ComputeJ() {
  if (!CompareInputWithResult()) {
    VyrKronull();
    return 1;
  }
  superJournal_ = std::make_unique<VyrSuperJournalForFastRun>(GetOldJournal(1), inputToResultPAD_.get(),
                                                              GetSoftwareConfiguration());
  superJournal_->Compute(scenarioType_);
  return 0;
}

// Tells whether what the old run did to the topology still holds. Faces are looked up in the
// journal, edges through their component; for other kinds any topology counts, and null never
// does.
bool VyrContextForFastRunBoxSolutionExt::TouchOldResult(VyrTopology* topology, int kind) {
  if (!topology) return false;
  if (kind == VyrKindFace) {
    const VyrFaceHashTable *const origins = GetOrigineFacesFromJournal(), *const modified =
                                                                              GetModifiedFacesFromJournal();
    if (origins && modified) return origins->Contains(topology) || modified->Contains(topology);
    VyrKronull();
    return false;
  }
  if (kind != VyrKindEdge) return true;
  const VyrConnexComponent* const component = components_.GetComponentOf(topology);
  // An edge outside all components was not touched by the old run, and one in an invalid component
  // has to be dropped; both give false.
  return component && !invalidComponents_.Contains(component);
}

// ---- Partitions

VyrPartitionForFastRun VyrContextForFastRunBoxSolutionExt::FindPartition(VyrTopology* topology, int kind) {
  constexpr auto kNone = VyrPartitionForFastRun(0);
  if (!topology) return kNone;
  if (kind == VyrKindEdge) return FindPartitionOfEdge(static_cast<VyrEdge*>(topology));
  if (kind != VyrKindFace) return kNone;
  if (scenarioType_ == 1) return TouchOldResult(topology, kind) ? VyrPartitionFromOldResult : VyrPartitionFromNewInput;
  auto* const face = static_cast<VyrFace*>(topology);
  // A face in a primary pair has its image in the old result under another face, so it cannot be
  // taken from there as it stands.
  if (IsSc2Face(face)) return VyrPartitionMixed;
  // Its edges do not tell that it has got a hole.
  const bool isCut = inputToResultPAD_ && inputToResultPAD_->Is(face, VyrPAD::kDisappeared);
  // With invalid components some of the old cuts may no longer hold, so the face is rebuilt from
  // those that do.
  if (isCut && !invalidComponents_.IsEmpty()) return VyrPartitionMixed;
  return isCut || NonSmartUpdate(face, nullptr) ? VyrPartitionFromOldResult : kNone;
}

VyrPartitionForFastRun VyrContextForFastRunBoxSolutionExt::FindPartitionOfEdge(VyrEdge* edge) {
  if (VyrIsMissing({edgeManager_.get(), inputToResultPAD_.get(), oldToNewInputPAD_.get()}))
    return VyrPartitionFromNewInput;
  // A split edge gets its answer from its two halves, since each may lie in another component.
  if (const VyrKroHashTable* const pieces = edgeManager_->GetPieces(edge)) {
    const VyrPartitionForFastRun first = FindPartitionOfEdge(static_cast<VyrEdge*>(pieces->Get(1)));
    const VyrPartitionForFastRun second = FindPartitionOfEdge(static_cast<VyrEdge*>(pieces->Get(2)));
    // An unchanged half gives way to the other one. Old result with unchanged gives old result,
    // while old result with new input gives mixed.
    if (first == second || second == VyrPartitionUnchanged) return first;
    return first == VyrPartitionUnchanged ? second : VyrPartitionMixed;
  }
  const bool isUnchanged = !inputToResultPAD_->Is(edge, VyrPAD::kDisappeared) &&
                           !oldToNewInputPAD_->Is(edge, VyrPAD::kAppeared) && !edgeManager_->IsSplitEdge(edge);
  if (isUnchanged) return VyrPartitionUnchanged;
  // The edge was consumed, is new or was split: a valid component keeps what the old run made of
  // it, otherwise the new input supplies it.
  return TouchOldResult(edge, VyrKindEdge) ? VyrPartitionFromOldResult : VyrPartitionFromNewInput;
}
