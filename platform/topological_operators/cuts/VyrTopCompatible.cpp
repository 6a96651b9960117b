/*
 * Cuts copies of several bodies where they meet and lets them share the edges and faces there.
 * RunOperator takes in one input after the other through Imprint, which finds the meeting with
 * what is there so far, parts both sides along it and replaces coinciding faces by a common one
 * through ShareFaces. All steps of a run write to one journal by way of data_. The full variant
 * turns the parts into a single body of matter regions; the other returns one body for each input.
 */
#include "VyrTopCompatible.h"

#include <map>

#include "VyrAllDomainsOf.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrBodyOwner.h"
#include "VyrExtTopMultiResult.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrKroJournalList.h"
#include "VyrKronull.h"
#include "VyrLoop.h"
#include "VyrMatterRegions.h"
#include "VyrPartedCopy.h"
#include "VyrPlane.h"
#include "VyrShell.h"
#include "VyrSurface.h"
#include "VyrTopBooleanOperator.h"
#include "VyrTopCutting.h"

namespace {

// Borders with the same edges, in any order.
std::vector<unsigned> GetBorderTags(const VyrCell* face) {
  VyrListPtrVyrCell edges;
  face->GetAllCells(edges, 1);
  std::vector<unsigned> tags;
  for (const VyrCell* const edge : edges) tags.push_back(edge->GetTag());
  // Sorted tags serve as a map key, so borders visited as 7, 3 and 3, 7 compare equal. This works
  // because both bodies hold the same edge objects along the cut.
  std::sort(tags.begin(), tags.end());
  return tags;
}

// The sense in which the border of the face runs through the edge.
short FindSense(const VyrFace& face, const VyrCell* edge) {
  for (int i = 1; const VyrLoop* const loop = face.GetDomain(i); ++i) {
    for (const VyrUse& use : loop->GetUses()) {
      // The first use found decides; an edge that is not on the border gives 0.
      if (use.held == edge) return use.sense;
    }
  }
  return 0;
}

// 1 or -1 for the relative sense of two faces with the same edges that lie on each other, else 0.
short CompareFaces(VyrFace* a, VyrFace* b) {
  // Two planar faces with the same border coincide, so the senses in which they use one common
  // edge are enough. Senses 1 and -1 give -1, opposite faces.
  if (VyrAs<VyrPlane>(a->GetSurface()) && VyrAs<VyrPlane>(b->GetSurface())) {
    VyrListPtrVyrCell edges;
    a->GetAllCells(edges, 1);
    return static_cast<short>(FindSense(*a, edges[1]) * FindSense(*b, edges[1]));
  }
  // Curved faces can share a border and still lie apart, like the two halves of a sphere on one
  // circle. An inner point of one must therefore lie on the surface of the other, within two
  // resolutions. A failed evaluation gives 0 and the faces stay separate.
  VyrSurParam at, foot;
  if (!a->GetInnerParam(at)) return 0;
  const VyrMathPoint point = a->GetSurface()->EvalPoint(at);
  if (b->GetSurface()->GetParam(point, foot) == 0) return 0;
  if (b->GetSurface()->EvalPoint(foot).DistanceTo(point) > 2 * a->GetTolerance().GetResolution()) return 0;
  VyrMathVector own, other;
  if (!a->EvalNormal(at, own) || !b->EvalNormal(foot, other)) return 0;
  return own * other > 0 ? 1 : -1;
}

// In all shells of the body.
void PutInPlace(const VyrBody& body, VyrCell* old, VyrCell* by, short relative) {
  for (VyrShell* const shell : VyrAllDomainsOf<VyrShell>(&body)) {
    short sense = 1;
    const int position = shell->GetPosition(old, &sense);
    if (!position) continue;
    shell->RemoveCell(position);
    // The new cell takes the old position, so the other cells keep theirs. Its sense is corrected:
    // an old sense of -1 and a relative sense of -1 give 1.
    shell->AddCell(by, static_cast<short>(sense * relative), position);
  }
}

}  // namespace

// The extension for several results exists just when full is false. RunOperator casts to it on
// that path alone, so the two conditions must stay in step.
VyrTopCompatible::VyrTopCompatible(VyrGeoFactory* factory, VyrTopData* data, const VyrListPtrVyrBody& bodies, bool full)
    : VyrTopMultiResult(1, factory, data, 1, full ? nullptr : new VyrExtTopMultiResult),
      inputs_(bodies),
      isFull_(full) {}

void VyrTopCompatible::RequireDefinitionOfInputAndOutputObjects() {
  for (VyrBody* const body : inputs_) AddInputBody(body, VyrTopCheckJournalInputBody);
  VyrTopMultiResult::RequireDefinitionOfInputAndOutputObjects();
}

int VyrTopCompatible::RunOperator() {
  results_.clear();
  // Each result answers with the journal of the whole run.
  const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(GetSoftwareConfiguration()));
  // Replaces the data of an earlier run, so that the operators given data_ write to the journal of
  // this run.
  data_ = VyrTopData(GetSoftwareConfiguration(), journal.get());
  const auto removeAll = [&] {
    for (VyrBody* const body : results_) GetFactory()->Remove(body);
    results_.clear();
  };
  try {
    // A single body meets nothing; it is copied with an empty cutting, as the loop below starts at
    // the second input.
    if (inputs_.Size() == 1) {
      const VyrBodyOwner nothing(GetFactory()->CreateBody());
      AddParted(inputs_[1], nothing.get());
    }
    // The first call takes inputs 1 and 2, each further call adds one: three inputs need two calls
    // and leave three results.
    for (int i = 2; i <= inputs_.Size(); ++i) Imprint(inputs_[i]);
    if (isFull_) {
      SetResult(VyrMakeMatterRegions(results_, inputs_, *journal));
      // The parts are intermediate here and go once the regions are made. The other path hands
      // them out instead.
      removeAll();
      if (GetJournal()) GetJournal()->InsertJournal(journal.get());
      return 0;
    }
  } catch (...) {
    removeAll();
    throw;
  }
  VyrListPtrVyrBody bodies;
  VyrListPtrVyrKroJournal journals;
  for (VyrBody* const body : results_) {
    bodies.Append(body);
    // Each result gets a reference of its own to the common journal, because the local one is
    // released on return.
    journal->AddRef();
    journals.Append(journal.get());
  }
  static_cast<VyrExtTopMultiResult*>(GetExtensible())->SetResults(bodies, journals);
  return 0;
}

void VyrTopCompatible::AddParted(VyrBody* input, VyrBody* cutting) {
  results_.push_back(VyrMakePartedCopy(input, cutting, &data_));
  VyrForgetParting(results_.back());
}

void VyrTopCompatible::Imprint(VyrBody* next) {
  // Without results this is the first call, in which the first input itself still has to be
  // parted.
  const bool isSecond = results_.empty();
  // What there is so far shares cells, so it is cut as one body.
  const VyrBodyOwner joined(GetFactory()->CreateBody()), nothing(GetFactory()->CreateBody());
  for (const VyrBody* const body : results_) {
    // The joined body holds the domains of the results themselves, not copies.
    for (int i = 1; VyrDomain* const domain = body->GetDomain(i); ++i) joined->AddDomain(domain);
  }
  VyrBody* const present = isSecond ? inputs_[1] : joined.get();
  // Cells that both hold are no contact; those of a copy are.
  const VyrBodyOwner copy(VyrTopologicalOperator(GetFactory(), &data_).ActivateBodies(next, present) ? next : nullptr);
  VyrTopBooleanOperator intersect(GetFactory());
  const VyrBodyOwner found(intersect.IntersectShells(present, next, nullptr, nullptr, 1, nullptr));
  // Bodies that do not meet are parted with the empty body, so the new one is still copied.
  VyrBody* const cutting = found ? found.get() : nothing.get();
  // Parting switches the links on for one body at a time, so they must be off to begin with.
  if (found) VyrTopCutting::DesactivateCutting(cutting);
  if (isSecond) {
    AddParted(present, cutting);
  } else if (found) {
    const VyrBodyOwner parted(VyrMakePartedCopy(present, cutting, &data_));
    VyrForgetParting(parted.get());
    int position = 0;
    for (VyrBody*& body : results_) {
      const VyrBodyOwner old(body);
      body = GetFactory()->CreateBody();
      // The parted domains are dealt out by counting: results with 2 and 1 domains get 1, 2 and
      // then 3. The parted copy must therefore keep the number and order of the domains. The old
      // body goes at the end of each pass.
      for (int i = 1; i <= old->GetNbDomains(); ++i) body->AddDomain(parted->GetDomain(++position));
    }
  }
  // Added last, because the sharing below takes results_.back() for the new body.
  AddParted(next, cutting);
  VyrListPtrVyrCell cuts;
  cutting->GetAllCells(cuts, 1);
  VyrListPtrVyrCell used;
  for (VyrCell* const cut : cuts) {
    // Only cut edges that ended up in a result are reported.
    if (std::ranges::any_of(results_, [&](const VyrBody* body) { return cut->IsIn(body); })) used.Append(cut);
  }
  VyrReportMeeting(used, {present, next}, *data_.GetJournal());
  // Pairs the new body with each earlier one; the earlier ones were compared among themselves in
  // previous calls.
  for (std::size_t i = 0; i + 1 < results_.size(); ++i) ShareFaces(results_[i], results_.back(), cuts);
}

void VyrTopCompatible::ShareFaces(VyrBody* first, VyrBody* second, const VyrListPtrVyrCell& cuts) const {
  // Only what the cut goes all the way round can lie on a face of the other body, or a face that closes by itself.
  const auto findCandidates = [&](const VyrBody* body) {
    VyrListPtrVyrCell faces;
    for (const VyrCell* const cut : cuts) cut->GetBoundedCells(body, faces);
    for (const VyrShell* const shell : VyrAllDomainsOf<VyrShell>(body)) {
      // A sphere made of a single face, for instance, may have no cut edge and would otherwise be
      // missed.
      if (shell->GetNbCells() == 1) faces.Append(shell->GetCell(1));
    }
    faces.RemoveDuplicates();
    return faces;
  };
  std::map<std::vector<unsigned>, VyrListPtrVyrCell> byBorder;
  // Several faces can have the same border, so each key holds a list, and CompareFaces picks among
  // them.
  for (VyrCell* const face : findCandidates(first)) byBorder[GetBorderTags(face)].Append(face);
  for (VyrCell* const face : findCandidates(second)) {
    const auto same = byBorder.find(GetBorderTags(face));
    if (same == byBorder.end()) continue;
    for (VyrCell* const other : same->second) {
      const short relative =
          other == face ? 0 : CompareFaces(static_cast<VyrFace*>(face), static_cast<VyrFace*>(other));
      if (relative == 0) continue;
      PutInPlace(*second, face, other, relative);
      // Recorded after the exchange and before the face is given up, while both cells can still be
      // named.
      data_.GetJournal()->ReportModification({face}, {other});
      GetFactory()->GiveUp(face);
      // The face has left the second body, so no further partner may be tried for it.
      break;
    }
  }
}

// ---- Factories

namespace {
// Results share with the inputs what the cut leaves as it is, so they lie in the factory of these, whoever asks.
VyrTopCompatible* Create(VyrGeoFactory* factory, VyrTopData* data, const VyrListPtrVyrBody* bodies, bool full) {
  // A null factory, a missing or empty list and a null body in it all end here, so callers have to
  // expect a null operator.
  if (!factory || !bodies || !bodies->Size() || bodies->Locate(nullptr)) {
    VyrKronull();
    return nullptr;
  }
  VyrGeoFactory* const home = (*bodies)[1]->GetFactory();
  return new VyrTopCompatible(home ? home : factory, data, *bodies, full);
}
}  // namespace

VyrTopCompatible* VyrCreateCompatibleFull(VyrGeoFactory* factory, VyrTopData* data, VyrBody* a, VyrBody* b) {
  const VyrListPtrVyrBody bodies{a, b};
  return Create(factory, data, &bodies, true);
}

VyrTopCompatible* VyrCreateCompatibleForKro(VyrGeoFactory* factory, VyrTopData* data, VyrBody* a, VyrBody* b) {
  const VyrListPtrVyrBody bodies{a, b};
  return Create(factory, data, &bodies, false);
}

VyrTopCompatible* VyrCreateCompatibleForKro(VyrGeoFactory* factory, VyrTopData* data, VyrListPtrVyrBody* bodies) {
  return Create(factory, data, bodies, false);
}

VyrTopCompatible* VyrCreateCompatibleForCVM(VyrGeoFactory* factory, VyrTopData* data, VyrBody* a, VyrBody* b) {
  return VyrCreateCompatibleForKro(factory, data, a, b);
}

VyrTopCompatible* VyrCreateCompatibleForCVM(VyrGeoFactory* factory, VyrTopData* data, VyrListPtrVyrBody* bodies) {
  return Create(factory, data, bodies, false);
}

// The two flags have no influence on the operator.
VyrTopCompatible* VyrCreateCompatible_Kernel(VyrGeoFactory* factory, VyrTopData* data, VyrListPtrVyrBody* bodies,
                                             unsigned char, unsigned char) {
  return Create(factory, data, bodies, false);
}
