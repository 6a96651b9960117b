/*
 * Holds the ribs that an operation starts from and hands them out one by one. GetNextRib gives the
 * first rib, then asks for new ones as long as there is still a valid solution. The listed ribs,
 * counted from 1, and the macro tool are owned here, while body, journal and parting are only
 * referred to. CleanUp lets go of all of these. The methods at the end are defaults for derived
 * classes to replace.
 */
#include "VyrRibInit.h"

#include "NupletSorting.h"
#include "VyrBody.h"
#include "VyrErrors.h"
#include "VyrKronull.h"
#include "VyrRibRegisters.h"
#include "VyrTopRib.h"
#include "VyrTopRibMacroTool.h"

VyrRibInit::VyrRibInit(VyrKroJournalList* journal, VyrBody* body, VyrSoftwareConfiguration* configuration)
    : body_(body), journal_(journal), configuration_(configuration) {}

VyrRibInit::~VyrRibInit() {
  VyrRibInit::CleanUp();
}

// ---- Ribs

VyrTopRib* VyrRibInit::GetRib(int i) {
  // The first rib has a pointer of its own, which may be null; other numbers outside the list
  // throw.
  if (i == 1) return firstRib_;
  if (i < 1 || i > static_cast<int>(ribs_.size())) throw QuillonInternalError(QuillonFault::BadState);
  return ribs_[i - 1].get();
}

VyrTopRib* VyrRibInit::GetNextRib() {
  // The first call gives the first rib, even if it is null. SetDone(false) sets the count back, so
  // the sequence begins anew.
  if (!nbRibsGiven_) {
    nbRibsGiven_ = 1;
    return firstRib_;
  }
  int index = 0;
  return StillValidInitalSolution(index) ? GetNewInitialRibbon(index) : nullptr;
}

int VyrRibInit::LocateRib(const VyrTopRib* rib) const {
  for (std::size_t i = 0; i < ribs_.size(); ++i) {
    if (ribs_[i].get() == rib) return static_cast<int>(i) + 1;
  }
  return 0;
}

// An unknown rib is ignored. The ribs behind the removed one move down, so their numbers change.
void VyrRibInit::RemoveRib(VyrTopRib* rib) {
  const int position = LocateRib(rib);
  if (!position) return;
  if (firstRib_ == rib) firstRib_ = nullptr;
  // Out of the list first: what a rib asks while it goes must not find it.
  const std::unique_ptr<VyrTopRib> removed = std::move(ribs_[position - 1]);
  ribs_.erase(ribs_.begin() + (position - 1));
}

// Taking done back starts all over: CleanUp also drops the body, so GetFactory throws until there
// is one again. Configuration and registers stay.
void VyrRibInit::SetDone(bool done) {
  done_ = done;
  if (done) return;
  CleanUp();
  nbRibsGiven_ = 0;
}

void VyrRibInit::CleanUp() {
  // Release empties each entry before its rib is destroyed, so LocateRib cannot find a rib that is
  // on its way out.
  for (auto& rib : ribs_) delete rib.release();
  ribs_.clear();
  macroTool_.reset();
  firstRib_ = nullptr;
  body_ = nullptr;
  journal_ = nullptr;
  parting_ = nullptr;
}

void VyrRibInit::Isolate(bool flag) {
  for (const auto& rib : ribs_) {
    if (rib) rib->Isolate(flag);
  }
}

std::unique_ptr<VyrFilletPaquage[]> VyrRibInit::SortListOfNuplets(VyrListPtrVyrTopRibNuplet& nuplets, int start,
                                                                  int end, int& lastPackage, int& inCount,
                                                                  int& lastInPackage) {
  return SortInAndOutNuplets(nuplets, start, end, lastPackage, inCount, lastInPackage, GetSoftwareConfiguration(),
                             false, nullptr);
}

// ---- Context

VyrRibTopOp* VyrRibInit::GetRibTopOp() const {
  return registers_ ? registers_->GetAsRibTopOp() : nullptr;
}

// Its own configuration goes before that of the registers; with neither it throws.
VyrSoftwareConfiguration* VyrRibInit::GetSoftwareConfiguration() const {
  if (configuration_) return configuration_;
  if (!registers_) throw VyrTopOpIntError(23, "TopOpIntRibbonInternalError");
  return registers_->GetSoftwareConfiguration();
}

VyrGeoFactory* VyrRibInit::GetFactory() const {
  if (!body_) throw VyrTopOpIntError(23, "TopOpIntRibbonInternalError");
  return body_->GetFactory();
}

void VyrRibInit::UpdateWithNewBody(VyrBody& oldBody, VyrBody& newBody, VyrCellHashTable&, VyrKroJournalList*,
                                   VyrKroJournalList*, VyrKroJournalList*) {
  // A body other than the old one is kept, but the macro tool is told in either case.
  if (body_ == &oldBody) body_ = &newBody;
  if (macroTool_) macroTool_->UpdateWithNewBody(&oldBody, &newBody);
}

// Can be set once: the same parting again is accepted, while a different one, or null, throws
// until CleanUp has cleared it.
void VyrRibInit::SetParting(VyrParting* parting) {
  if (parting_ && parting_ != parting) throw QuillonInternalError(QuillonFault::BadState);
  parting_ = parting;
}

// ---- What only derived initialisations answer

void VyrRibInit::SetSkinOptions(VyrBlendParams&) {
  VyrKronull();
}

VyrBlendParams* VyrRibInit::GetSkinOptions() {
  VyrKronull();
  return nullptr;
}

void VyrRibInit::Update(VyrBody*, VyrDomain*, VyrKroJournalList*, VyrCellHashTable*, VyrKroJournalList*) {
  VyrKronull();
}

// The defaults come in two kinds: those that throw must be overridden before anyone calls them,
// while those with VyrKronull have null, false or nothing as their result.
void VyrRibInit::UpdateSupports(VyrListPtrVyrBody*, VyrBody*, VyrListPtrVyrDomain*, VyrListPtrVyrDomain*) {
  throw QuillonInternalError(QuillonFault::BadState);
}

bool VyrRibInit::IsMatching(VyrTopRibNuplet*, int) {
  throw QuillonInternalError(QuillonFault::BadState);
}

bool VyrRibInit::IsMatching(VyrTopRibNuplet*, VyrEdge**, bool*) {
  throw QuillonInternalError(QuillonFault::BadState);
}

VyrListOfKeepEdges* VyrRibInit::GetKeepEdges() {
  VyrKronull();
  return nullptr;
}

bool VyrRibInit::ImplicitKeepEdgesMode() {
  VyrKronull();
  return false;
}

bool VyrRibInit::EveryKeepEdgeConvexityMode() {
  VyrKronull();
  return false;
}

VyrShell* VyrRibInit::GetInitialShell() {
  throw QuillonInternalError(QuillonFault::BadState);
}

VyrBody* VyrRibInit::GetInitialBody() {
  throw QuillonInternalError(QuillonFault::BadState);
}

void VyrRibInit::GetAllCellsToWatch(VyrListPtrVyrCell&, VyrBody*) {
  VyrKronull();
}

void VyrRibInit::GetAllInitialBodies(VyrListPtrVyrBody&) {
  throw QuillonInternalError(QuillonFault::BadState);
}

int VyrRibInit::GetNumberOfLimitingElements() {
  throw QuillonInternalError(14);
}

void VyrRibInit::GetLimitingElement(int, double, VyrBody*&, short&, VyrKroJournalList*, VyrListPtrVyrBody*,
                                    VyrRawCollint*, double*) {
  throw QuillonInternalError(14);
}

int VyrRibInit::GetFirstAndLastTwisted() {
  throw QuillonInternalError(14);
}
