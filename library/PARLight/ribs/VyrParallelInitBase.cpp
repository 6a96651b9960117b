/*
 * Searches a wire and a shell for places where ribs can begin and hands the ribs out one at a
 * time. Init finds the first; GetNextRib then takes up the candidates left over from the last
 * search before it walks on to further faces and wire cells, until explorationFinished_ is set.
 * Search replaces the candidate lists, and InitValidation moves one accepted list into the last
 * rib of ribs_, so a rib has to be added before a search. currentCell_, currentFace_ and
 * supportCells_ keep the place reached between calls.
 */
#include "VyrParallelInitBase.h"

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <set>

#include "EdgeSets.h"
#include "FaceBorders.h"
#include "FaceSupports.h"
#include "NupletSorting.h"
#include "ParallelNuplets.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrParallelRib.h"
#include "VyrShell.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNuplet.h"
#include "VyrVertex.h"

namespace {
constexpr int kOnWire = 0, kOnShell = 1;  // lists of support cells
constexpr int kOverEveryEdge = 1;
constexpr int kFound = VyrTopRibSupport::kInside | VyrTopRibSupport::kConfused;

// What is beside the new front lies on it, on the old one or beyond: earlier levels need no more to be known.
void StepOn(VyrListPtrVyrFace& front, VyrListPtrVyrFace& visited, const VyrListPtrVyrFace& next) {
  // front has to be saved before it is overwritten. With front {A} and next {B, C}, visited
  // becomes {A, B, C} and front {B, C}.
  visited = front;
  visited.Append(next);
  front = next;
}

// Only for lists that still own their nuplets. A list whose nuplets went to a rib is emptied with
// RemoveAll alone, or the rib would keep deleted ones.
void DeleteNuplets(VyrListPtrVyrTopRibNuplet& nuplets) {
  for (VyrTopRibNuplet* const nuplet : nuplets) delete nuplet;
  nuplets.RemoveAll();
}
}  // namespace

VyrParallelInitBase::VyrParallelInitBase(VyrKroJournalList* journal, VyrBody* creationBody, VyrBody* wireBody,
                                         VyrDomain* wire, VyrBody* supportBody, VyrShell* supportShell)
    : VyrParallelInitBase(journal, creationBody, wireBody, wire, supportBody, supportShell, supportBody, supportShell) {
}

VyrParallelInitBase::VyrParallelInitBase(VyrKroJournalList* journal, VyrBody* creationBody, VyrBody* wireBody,
                                         VyrDomain* wire, VyrBody* supportBody1, VyrShell* supportShell1,
                                         VyrBody* supportBody2, VyrShell* supportShell2)
    : VyrRibInit(journal, creationBody, nullptr),
      wireBody_(wireBody),
      wire_(wire),
      supportBody1_(supportBody1),
      supportShell1_(supportShell1),
      supportBody2_(supportBody2),
      supportShell2_(supportShell2) {}

VyrParallelInitBase::~VyrParallelInitBase() {
  // The class is named because a call from a destructor does not reach an override in a derived
  // class.
  VyrParallelInitBase::CleanUp();
}

// Nuplets read their macro tool while they go.
void VyrParallelInitBase::CleanUp() {
  ForgetCandidates();
  VyrRibInit::CleanUp();
}

// Deletes the nuplets that no rib has taken and goes back to the state before a search. An
// accepted list is empty by now, so the nuplets in its rib survive.
void VyrParallelInitBase::ForgetCandidates() {
  for (int i = 1; i <= candidates_.GetNbLists(); ++i) DeleteNuplets(candidates_.GetList(i));
  candidates_ = VyrArrayOfNupletsLists();
  firstSolutions_.RemoveAll();
  lastSolutions_.RemoveAll();
  validatedList_ = -1;
  firstListToExamine_ = 0;
}

// The body is made on the first request and shared until CleanBodies removes it; the next request
// then makes a new one.
VyrBody* VyrParallelInitBase::GetWorkingBody() {
  if (!workingBody_ && body_ && body_->GetFactory()) workingBody_ = body_->GetFactory()->CreateBody();
  if (!workingBody_) VyrKronull();
  return workingBody_;
}

void VyrParallelInitBase::CleanBodies() {
  if (workingBody_) workingBody_->GetFactory()->Remove(workingBody_);
  workingBody_ = nullptr;
}

VyrParallelRib* VyrParallelInitBase::CreateNewRib(VyrTopRibMacroTool* macroTool) {
  return new VyrParallelRib(macroTool);
}

// The new rib goes to the back, where InitValidation delivers, and ribs_ owns it. firstRib_ stays
// on the first one, which also runs the later searches.
VyrTopRib* VyrParallelInitBase::AddRib() {
  ribs_.emplace_back(CreateNewRib(macroTool_.get()));
  if (ribs_.size() == 1) firstRib_ = ribs_.front().get();
  return ribs_.back().get();
}

// ---- Supports

VyrFace* VyrParallelInitBase::FindFaceSupport(short* cellOrientation, short* faceOrientation) {
  // The member is only cleared here; storing the returned face is left to the caller.
  currentFace_ = nullptr;
  if (VyrIsMissing({currentCell_, supportShell2_})) return nullptr;
  VyrListPtrVyrCell faces;
  VyrGeometry** pcurves = nullptr;
  short *cellOrientations = nullptr, *faceOrientations = nullptr;
  FindFacesSupport(currentCell_, supportBody2_, supportShell2_, faces, pcurves, cellOrientations, faceOrientations);
  using Array = std::unique_ptr<void, decltype(&std::free)>;
  // The arrays come back as raw memory, so they are wrapped at once and freed on every way out.
  const Array arrays[] = {{pcurves, &std::free}, {cellOrientations, &std::free}, {faceOrientations, &std::free}};
  if (faces.Size()) {
    if (cellOrientation && cellOrientations) *cellOrientation = cellOrientations[0];
    if (faceOrientation && faceOrientations) *faceOrientation = faceOrientations[0];
    return VyrAs<VyrFace>(faces[1]);
  }
  // When no face is found for the cell, the first face of the shell serves as a starting point.
  // The two orientations are left untouched then.
  for (int i = 1; i <= supportShell2_->GetNbCells(); ++i) {
    if (auto* const face = VyrAs<VyrFace>(supportShell2_->GetCell(i))) return face;
  }
  return nullptr;
}

void VyrParallelInitBase::GetSupports(VyrRawCollPV& supports, VyrRawCollint& orientations) {
  if (VyrIsMissing({macroTool_.get()})) return;
  supportCells_[kOnWire] = {currentCell_};
  supportCells_[kOnShell] = {currentFace_};
  orientations = macroTool_->GetSupportOrientation();
  // By reference, since supports takes the addresses of the member lists, which have to stay valid
  // during the search.
  for (VyrListPtrVyrCell& cells : supportCells_) supports.Append(&cells);
}

void VyrParallelInitBase::GetSupports(VyrListPtrVyrCell* cells, VyrListPtrVyrCell* faces, VyrRawCollPV& supports,
                                      VyrRawCollint& orientations) {
  if (VyrIsMissing({macroTool_.get()})) return;
  orientations = macroTool_->GetSupportOrientation();
  // The member list gathers the faces tried for this cell, from which OtherFacesInit resumes,
  // while supports gets only the new ones. The comparison keeps a list from being appended to
  // itself.
  if (faces && faces != &supportCells_[kOnShell]) supportCells_[kOnShell].Append(*faces);
  if (cells) supports.Append(cells);
  if (faces) supports.Append(faces);
}

bool VyrParallelInitBase::GetSupportEdges(VyrListPtrVyrCell* cells, VyrListPtrVyrEdge* edges, VyrRawCollPV& supports,
                                          VyrRawCollint& orientations, VyrListPtrVyrCell& kept) {
  const VyrBody* const body = GetWorkingBody();
  if (!body || VyrIsMissing({macroTool_.get()})) return false;
  const double resolution = body->GetFactory()->GetResolution();
  orientations = macroTool_->GetSupportOrientation();
  for (int i = 1; edges && i <= edges->Size(); ++i) {
    VyrEdge* const edge = (*edges)[i];
    // Edges whose gap is below the resolution are passed over. The others go into kept, which
    // belongs to the caller because supports holds its address after the return.
    if (!edge || !edge->GetCurve() || edge->GetCurve()->GetGap() < resolution) continue;
    supportCells_[kOnShell].Append(edge);
    kept.Append(edge);
  }
  if (cells) supports.Append(cells);
  if (edges) supports.Append(&kept);
  return kept.Size() != 0;
}

// Fills next with the faces one step beyond front that are not in visited. False means that the
// walk has run out of faces.
bool VyrParallelInitBase::NewAdjLevelInit(VyrListPtrVyrFace& front, VyrListPtrVyrFace& visited,
                                          VyrListPtrVyrFace& next) {
  VyrRawCollPV excluded;
  excluded.Append(&visited);
  VyrListPtrVyrFace known;
  next.RemoveAll();
  GetAllAdjacentFaces(GetSoftwareConfiguration(), supportBody2_, &front, excluded, 1, &known, &next, kOverEveryEdge,
                      nullptr, nullptr, false, nullptr, nullptr);
  return next.Size() != 0;
}

// ---- Search

// Every list that the search before it gave was taken or refused by then.
bool VyrParallelInitBase::Search(const VyrRawCollPV& supports, const VyrRawCollint& orientations) {
  if (VyrIsMissing({firstRib_})) return false;
  ForgetCandidates();
  // The first rib does the searching even when the result is meant for a later one.
  firstRib_->FindInitialNuplet(supports, orientations, nullptr, 0, candidates_, firstSolutions_, lastSolutions_, 0,
                               VyrTopRib::kCells, nullptr);
  // As at the newest level: the older sorting loses the last one of several parts.
  SortNupletLists(nullptr, candidates_, firstSolutions_, lastSolutions_, true, nullptr);
  return InitValidation();
}

bool VyrParallelInitBase::Init() {
  if (VyrIsMissing({wire_})) return false;
  currentCell_ = wire_->GetCell(1);
  VyrFace* const face = FindFaceSupport();
  if (!face) return false;
  currentFace_ = face;
  // Search gives up without firstRib_, so the rib has to exist before the first face is tried.
  AddRib();
  return FirstFaceInit() || OtherFacesInit();
}

bool VyrParallelInitBase::FirstFaceInit() {
  VyrRawCollPV supports;
  VyrRawCollint orientations;
  GetSupports(supports, orientations);
  return supports.Size() && Search(supports, orientations);
}

VyrListPtrVyrFace VyrParallelInitBase::FindNearFaces() {
  return VyrCellsOf<VyrFace>(supportBody2_);
}

// Resumes where the last call stopped: the faces already tried for the current cell form the first
// front, and the walk spreads from them level by level. When it ends, the next wire cell follows.
// False is returned only after the last cell, or when exploration had ended before.
bool VyrParallelInitBase::OtherFacesInit() {
  if (VyrIsMissing({wire_})) return false;
  VyrListPtrVyrFace front, visited, next;
  const auto startAgain = [&] {
    front.RemoveAll();
    if (currentFace_) front.Append(currentFace_);
    visited = front;
  };
  for (VyrCell* const cell : supportCells_[kOnShell]) {
    if (auto* const face = VyrAs<VyrFace>(cell)) front.Append(face);
  }
  visited = front;

  bool isFound = false, isCovered = CellBelongToARib();  // until another rib is found
  std::set<const VyrFace*> near;                         // not met yet
  const auto startFrom = [&](const VyrListPtrVyrFace& faces) {
    near.clear();
    if (isCovered) return;
    for (const VyrFace* const face : FindNearFaces()) near.insert(face);
    for (const VyrFace* const face : faces) near.erase(face);
  };
  startFrom(front);
  while (!isFound && !explorationFinished_) {
    // near is empty when the cell is covered or when all its near faces have been met; either way
    // the rest of the walk would be wasted.
    if (near.empty() || !NewAdjLevelInit(front, visited, next)) {
      const int position = wire_->GetPosition(currentCell_);
      if (position >= wire_->GetNbCells()) {
        explorationFinished_ = true;
        break;
      }
      currentCell_ = wire_->GetCell(position + 1);
      currentFace_ = FindFaceSupport();
      isCovered = CellBelongToARib();
      // FirstFaceInit also points supportCells_ at the new cell. It is skipped for a covered cell,
      // but near stays empty then, so no search uses the old entry.
      isFound = !isCovered && FirstFaceInit();
      startAgain();
      if (!isFound) startFrom(front);
      continue;
    }
    VyrListPtrVyrCell faces;
    // Only near faces are searched, yet the walk goes on over all of next, as a near face may lie
    // behind a far one. With near {B, C} and next {B, D}, B is searched, and D may still lead to
    // C.
    for (VyrFace* const face : next) {
      if (near.erase(face)) faces.Append(face);
    }
    if (faces.Size()) {
      VyrRawCollPV supports;
      VyrRawCollint orientations;
      GetSupports(&supportCells_[kOnWire], &faces, supports, orientations);
      isFound = Search(supports, orientations);
    }
    StepOn(front, visited, next);
  }
  return isFound;
}

bool VyrParallelInitBase::AllOtherFacesInit() {
  if (VyrIsMissing({wire_, currentFace_})) return false;
  VyrListPtrVyrCell all, others;
  for (int i = 1; i <= wire_->GetNbCells(); ++i) {
    VyrCell* const cell = wire_->GetCell(i);
    all.Append(cell);
    if (cell != currentCell_) others.Append(cell);
  }
  bool isFound = validatedList_ >= 0;
  // faces is a copy because its address goes into supports; it lives until Search has returned.
  const auto search = [&](VyrListPtrVyrCell& cells, VyrListPtrVyrCell faces) {
    VyrRawCollPV supports;
    VyrRawCollint orientations;
    GetSupports(&cells, &faces, supports, orientations);
    if (!isFound) isFound = Search(supports, orientations);
  };
  // The current cell is left out here, as only the other cells are paired with the current face;
  // the levels after it take the whole wire.
  if (others.Size()) search(others, {currentFace_});
  VyrListPtrVyrFace front{currentFace_}, visited = front, next;
  while (!isFound && NewAdjLevelInit(front, visited, next)) {
    VyrListPtrVyrCell faces;
    for (VyrFace* const face : next) faces.Append(face);
    search(all, faces);
    StepOn(front, visited, next);
  }
  explorationFinished_ = true;
  return isFound;
}

bool VyrParallelInitBase::OtherEdgesInit() {
  VyrListPtrVyrEdge internal;
  VyrShell* shell = nullptr;
  if (!GetInternalEdgesOfShellBody(supportBody2_, internal, &shell) || !shell) return false;
  VyrRawCollPV supports;
  VyrRawCollint orientations;
  VyrListPtrVyrCell kept;
  return GetSupportEdges(&supportCells_[kOnWire], &internal, supports, orientations, kept) &&
         Search(supports, orientations);
}

// ---- Validation

bool VyrParallelInitBase::InitValidation() {
  validatedList_ = -1;
  // Resumes at firstListToExamine_ and stops at the first list accepted. If list 0 is empty, 1
  // covered and 2 new, the first two are dropped, validatedList_ becomes 2 and list 3 waits for
  // GetNextRib.
  for (int i = firstListToExamine_; i < candidates_.GetNbLists() && validatedList_ < 0; ++i) {
    VyrListPtrVyrTopRibNuplet& list = candidates_.GetList(i + 1);
    int first = 0, last = 0;
    if (!list.Size() || !RibbonAnalysis(list, first, last, i + 1) || BelongToARib(i)) {
      DeleteNuplets(list);
      continue;
    }
    if (ribs_.empty()) return VyrKronull(), false;
    ribs_.back()->SetList(list, first, last, 1);
    // The rib has the nuplets now, so the list lets go of them without deleting.
    list.RemoveAll();
    validatedList_ = i;
  }
  return validatedList_ >= 0;
}

// list counts from 1, and 0 stands for no solution, also where the arrays are too short. Both ends
// must be known for the list to count.
int VyrParallelInitBase::RibbonAnalysis(VyrListPtrVyrTopRibNuplet&, int& first, int& last, int list) {
  first = list <= firstSolutions_.Size() ? firstSolutions_[list] : 0;
  last = list <= lastSolutions_.Size() ? lastSolutions_[list] : 0;
  return first && last ? first : 0;
}

bool VyrParallelInitBase::BelongToARib(int list) {
  const VyrListPtrVyrTopRibNuplet& nuplets = candidates_.GetList(list + 1);
  return std::all_of(nuplets.begin(), nuplets.end(), [&](VyrTopRibNuplet* nuplet) {
    // A nuplet that is not inside needs no rib to cover it. An empty rib, such as the one just
    // added, is skipped below.
    if (!nuplet || !(nuplet->GetSolType(0, nullptr) & VyrTopRibSupport::kInside)) return true;
    return std::any_of(ribs_.begin(), ribs_.end(), [&](const std::unique_ptr<VyrTopRib>& rib) {
      return rib->GetSize() &&
             rib->Contains(nuplet, nullptr, 0, rib->GetStartOfRib(), rib->GetEndOfRib(), nullptr, false);
    });
  });
}

// firsts and lasts are indexed by list number from 0 and must reach validatedList_. Lists after
// that one stay untouched for GetNextRib.
void VyrParallelInitBase::SetInitSolution(const int* firsts, const int* lasts) {
  for (int i = firstListToExamine_; i < candidates_.GetNbLists() && i <= validatedList_; ++i) {
    VyrListPtrVyrTopRibNuplet& list = candidates_.GetList(i + 1);
    if (i < validatedList_) {
      DeleteNuplets(list);
    } else if (!ribs_.empty()) {
      ribs_.back()->SetList(list, firsts[i], lasts[i], 1);
      list.RemoveAll();
    }
  }
}

// The ends of the tracks along the cell cancel out where ribs meet; what is left is not covered yet.
bool VyrParallelInitBase::CellBelongToARib() {
  auto* const edge = VyrAs<VyrEdge>(currentCell_);
  if (!edge) return false;
  VyrGeoFactory* const factory = edge->GetFactory();
  short onCurve = 1;
  edge->GetCurve(&onCurve);
  VyrListPtrVyrVertex open;
  // Both ends go in even if they are the same vertex, so that the two ends of a closed track can
  // cancel them.
  for (VyrVertex* const end : {edge->GetStartVertex(), edge->GetEndVertex()}) {
    if (end) open.Append(end);
  }
  // Only ribs already handed out count, not one that is still being started.
  for (int r = 0; r < nbRibsGiven_ && r < static_cast<int>(ribs_.size()); ++r) {
    VyrTopRib& rib = *ribs_[r];
    VyrRawCollint positions, supports;
    rib.NupletsUsingCell(edge, positions, supports);
    for (int k = 1; k <= positions.Size(); ++k) {
      const VyrTopRibNuplet& nuplet = *rib.GetNuplet(positions[k]);
      if (!(nuplet.GetSolType(2, nullptr) & kFound)) continue;
      auto* const track = VyrAs<VyrEdge>(nuplet.GetTrack(kGuide));
      if (!track) continue;
      const bool isOuter = positions.Size() > 1 && (k == 1 || k == positions.Size());
      if (isOuter && track->GetLength() < factory->GetResolution()) continue;
      // Each end removes its match or becomes open itself. For a cell from A to B, a track from A
      // to C turns {A, B} into {B, C}; one from C to B then leaves nothing, and the cell is
      // covered.
      for (VyrVertex* const end : {nuplet.GetEndVertex(-1, kGuide), nuplet.GetEndVertex(1, kGuide)}) {
        if (!end) continue;
        int match = open.Size();
        while (match > 0 && open[match] != end &&
               !AreSameVerticesOnEdge(factory, end, track, open[match], edge, GetSoftwareConfiguration())) {
          --match;
        }
        match ? open.RemovePosition(match) : open.Append(end);
      }
      if (!open.Size()) return true;
    }
  }
  return false;
}

// ---- Ribs

VyrTopRib* VyrParallelInitBase::GetNextRib() {
  // The first call hands out the rib that Init has filled, without a new search.
  if (nbRibsGiven_ == 0) {
    if (firstRib_) ++nbRibsGiven_;
    return firstRib_;
  }
  const auto give = [&](VyrTopRib* rib, bool isStarted) -> VyrTopRib* {
    if (!isStarted) return RemoveRib(rib), nullptr;
    ++nbRibsGiven_;
    return rib;
  };
  firstListToExamine_ = validatedList_ >= 0 ? validatedList_ + 1 : firstListToExamine_;
  if (firstListToExamine_ < candidates_.GetNbLists()) {
    // InitValidation fills the last rib, so a new one is added first; give takes it out again when
    // no list was accepted.
    VyrTopRib* const rib = AddRib();
    if (VyrTopRib* const next = give(rib, InitValidation())) return next;
  }
  if (explorationFinished_) return nullptr;
  VyrTopRib* const rib = AddRib();
  return give(rib, OtherFacesInit());
}
