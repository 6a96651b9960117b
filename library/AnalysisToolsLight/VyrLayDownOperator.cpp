#include "VyrLayDownOperator.h"

#include "HybridFactories.h"
#include "SaveForDebug.h"
#include "VyrAtLeastResolution.h"
#include "VyrBody.h"
#include "VyrDomainBorders.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrExtHybProject.h"
#include "VyrExtLayDown.h"
#include "VyrGeoFactory.h"
#include "VyrHashTable.h"
#include "VyrHybProject.h"
#include "VyrIsAtLevel.h"
#include "VyrKroJournalList.h"
#include "VyrKroVersionLevels.h"
#include "VyrKronull.h"
#include "VyrLyingOn.h"
#include "VyrOperatorIds.h"
#include "VyrTopCheckJournal.h"
#include "VyrTopComputeGap.h"
#include "VyrVertex.h"
#include "VyrVertexPointsMinDistance.h"
#include "VyrWire.h"
#include "VyrWithReason.h"

VyrLayDownOperator* VyrCreateTopLayDown(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire, VyrBody* support) {
  if (!factory || !topData || !wire || !support) throw VyrTopOpInError("TopOpInNull");
  SaveForDebug("VyrCreateTopLayDown", {wire, support});
  return new VyrLayDownOperator(factory, topData, wire, support, 0);
}

VyrLayDownOperator::VyrLayDownOperator(VyrGeoFactory* factory, const VyrTopData* topData, VyrBody* wire,
                                       VyrBody* support, unsigned char createNotUsed)
    : VyrTopOperator(factory, topData, VyrBodyFreezeOn, new VyrExtLayDown(wire, support)),
      wire_(wire),
      support_(support),
      tolerance_(factory ? factory->GetResolution() : 0) {
  if (!factory) VyrKronull();
  options_.createNotUsed = createNotUsed != 0;
}

VyrLayDownOperator::VyrLayDownOperator(VyrGeoFactory* factory, VyrBody* wire, VyrBody* support,
                                       VyrKroJournalList* journal, unsigned char createNotUsed)
    : VyrLayDownOperator(factory, std::make_unique<VyrTopData>(nullptr, journal).get(), wire, support, createNotUsed) {}

VyrLayDownOperator::~VyrLayDownOperator() {
  Clear();
}

void VyrLayDownOperator::Clear() {
  for (VyrBody** const body : {&wireDomains_, &supportDomains_}) {
    if (VyrBody* const old = std::exchange(*body, nullptr)) GetFactory()->Remove(old);
  }
  SetResult(nullptr);
  hasDiagnostic_ = isCompletelyLaidDown_ = false;
}

const VyrString* VyrLayDownOperator::GetOperatorId() {
  return &VyrOperatorId_TopLayDownOperator;
}

void VyrLayDownOperator::RequireDefinitionOfInputAndOutputObjects() {
  for (VyrBody* const body : {wire_, support_}) AddInputBody(body, VyrTopCheckJournalInputObject);
  VyrTopOperator::RequireDefinitionOfInputAndOutputObjects();
}

// ---- Options

void VyrLayDownOperator::SetTolerance(double tolerance) {
  tolerance_ = VyrAtLeastResolution(*GetFactory(), tolerance);
}

void VyrLayDownOperator::SetRemoveArtefacts(int mode) {
  if (mode < 0 || mode > 2) VyrKronull();
  options_.removeArtefacts = static_cast<short>(mode);
}

void VyrLayDownOperator::SetJournalType(VyrKroJournal::Type type) {
  if (type != VyrKroJournal::Creation && type != VyrKroJournal::Modification) throw VyrTopOpInError("TopOpInNull");
  journalType_ = type;
}

// ---- Run

int VyrLayDownOperator::RunOperator() {
  if (!GetFactory() || !wire_ || !support_) return 1;
  return VyrTopOperator::RunOperator();
}

int VyrLayDownOperator::RunExactOperator() {
  Clear();
  const auto collect = [this](VyrBody* from, int lowest, int highest) {
    VyrBody* const body = GetFactory()->CreateBody();
    for (int dimension = lowest; dimension <= highest; ++dimension) {
      for (int i = 1; i <= from->GetNbDomains(); ++i) {
        if (from->GetDomain(i)->GetDimension() == dimension) body->AddDomain(from->GetDomain(i));
      }
    }
    return body;
  };
  wireDomains_ = collect(wire_, 0, 1);
  supportDomains_ =
      collect(support_, 1, VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_LayDown_OnVolume) ? 3 : 2);
  if (wireDomains_->IsLyingOn(supportDomains_) != VyrLiesWholly) {
    LayDown();
  } else if (wireDomains_->GetNbDomains() == wire_->GetNbDomains()) {
    SetResult(wire_);
    ReportItself();
  } else {
    SetResult(collect(wire_, 0, 1));
  }
  return 0;
}

void VyrLayDownOperator::LayDown() {
  VyrTopData data(*GetTopData());
  const std::unique_ptr<VyrHybProject> op(VyrCreateTopPoseSur(GetFactory(), &data, wireDomains_, supportDomains_));
  auto& extension = static_cast<VyrExtHybProject&>(*op->GetExtensible());
  op->SetTolerance(tolerance_);
  if (VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Posage_By_Sewing)) {
    op->SetSimplificationMode(options_.simplifies);
  }
  if (options_.oldJournal) extension.ActivateOldJournal();
  op->SetFreezeMode(static_cast<short>(GetFreezeMode()));
  extension.SetRemoveArtefacts(options_.removeArtefacts);
  op->SetCheckReport(options_.checkReport);
  op->SetSuppressFlattenDomainMode(options_.suppressesFlattenDomain);
  op->Run();
  SetResult(op->GetResult());
  isCompletelyLaidDown_ = op->IsCompletelyLaidDown();
  if (GetJournal()) GetJournal()->ForgetObjects({wireDomains_, supportDomains_});
}

void VyrLayDownOperator::ReportItself() {
  if (!GetJournal() || journalType_ != VyrKroJournal::Creation) return;
  const auto report = [this](VyrCell* cell) { GetJournal()->ReportCreation({cell}, cell); };
  for (const VyrDomain* const domain : VyrDomainsOf(wire_)) {
    if (domain->GetDimension() != 1) continue;
    for (int k = 1; k <= domain->GetNbCells(); ++k) report(domain->GetCell(k));
    VyrVertex *start, *end;
    domain->GetExtremities(start, end);
    if (!start || !end || start == end) continue;
    report(start);
    report(end);
  }
}

int VyrLayDownOperator::RunPolyOperator() {
  auto& extension = static_cast<VyrExtLayDown&>(*GetExtensible());
  extension.SetJournalType(journalType_);
  extension.SetTolerance(tolerance_);
  extension.SetSimplificationMode(options_.simplifies);
  if (const int status = extension.RunPolyOperator()) return status;
  diagnostic_ = extension.GetDiagnostic();
  analysis_ = extension.GetAnalysis();
  hasDiagnostic_ = true;
  isCompletelyLaidDown_ = diagnostic_ == BodyHasBeenLaidDown && analysis_ == AfterComputationResultIsLayDown;
  return 0;
}

VyrBody* VyrLayDownOperator::GetResult() {
  if (options_.checkReport == 1 && !GetJournal()) {
    throw VyrWithReason(VyrTopOpIntError("TopOpIntInvalidInput"), "a result that is to be reported needs a journal");
  }
  VyrBody* const result = GetStoredResult();
  const bool followsMode =
      VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_LayDownOperator_EnableFreezeMode);
  if (result && result != wire_ && (!followsMode || GetFreezeMode() == VyrBodyFreezeOn)) result->Freeze(this);
  NoteTaken(result);
  return result;
}

VyrBody* VyrLayDownOperator::GetResult(VyrKroJournalList* journal) {
  VyrTopOperator::GetResult(journal);  // fills the journal
  return GetResult();
}

// ---- Diagnostic

VyrLayDownDiagnostic VyrLayDownOperator::GetDiagnostic() {
  ComputeDiagnostic();
  return diagnostic_;
}

VyrLayDownAnalysis VyrLayDownOperator::GetAnalysis() {
  ComputeDiagnostic();
  return analysis_;
}

void VyrLayDownOperator::ComputeDiagnostic() {
  if (std::exchange(hasDiagnostic_, true)) return;
  const auto answer = [this](VyrLayDownDiagnostic diagnostic, VyrLayDownAnalysis analysis) {
    diagnostic_ = diagnostic;
    analysis_ = analysis;
  };
  const VyrBody* const result = GetStoredResult();
  if (!result) return answer(NoLayDown, EmptyResult);
  if (result == wire_) return answer(BodyIsLyingOn, AlreadyLyingOn);
  const int count = wireDomains_->GetNbDomains();
  if (count > result->GetNbDomains()) return answer(BodyPartiallyLaid, NotEnoughResultDomain);
  if (count < result->GetNbDomains()) return answer(BodyPartiallyLaid, TooMuchResultDomain);

  std::vector<bool> isMatched(count + 1, false);
  for (int i = 1; i <= count; ++i) {
    for (int k = 1; k <= count; ++k) {
      if (isMatched[k] || !Matches(wireDomains_->GetDomain(i), result->GetDomain(k))) continue;
      isMatched[k] = true;
      break;
    }
  }
  answer(BodyHasBeenLaidDown, AfterComputationResultIsLayDown);
  if (isCompletelyLaidDown_ || std::count(isMatched.begin(), isMatched.end(), true) == count) return;
  answer(BodyPartiallyLaid, ReachesBorder(result) ? ExtremitiesOnSupportBoundary : DifferentExtremity);
}

bool VyrLayDownOperator::Matches(VyrDomain* domain, VyrDomain* image) {
  if (domain->GetDimension() != image->GetDimension()) return false;
  if (domain->GetDimension() == 0) return true;
  const auto hasOneEndless = [](const VyrTopology* whole, int dimension) {
    VyrListPtrVyrCell cells;
    whole->GetAllCells(cells, dimension);
    return cells.Size() == 1 && cells[1]->IsInfinite();
  };
  if (hasOneEndless(domain, 1) && hasOneEndless(support_, 2) && hasOneEndless(image, 1)) return true;

  const auto getEnd = [](const VyrDomain* wire, int end) {
    return static_cast<const VyrWire*>(wire)->GetVertex(end == 0 || wire->IsClosed() ? 0 : wire->GetNbCells());
  };
  VyrTopData data(GetSoftwareConfiguration());
  const std::unique_ptr<VyrTopComputeGap> gaps(VyrCreateComputeGap(GetFactory(), &data, wire_));
  gaps->SetMode(1);
  gaps->SetCells({getEnd(domain, 0), getEnd(domain, 1)});
  gaps->Run();
  for (const int end : {0, 1}) {
    double distance = 0;
    int isSamePoint = 0;
    VyrVertexPointsMinDistance(getEnd(domain, end), getEnd(image, end), distance, isSamePoint);
    if (distance >= std::max(gaps->GetGap(getEnd(domain, end)), tolerance_)) return false;
  }
  return true;
}

bool VyrLayDownOperator::ReachesBorder(const VyrBody* result) const {
  const VyrDomain* const wire = result->GetDomain(1);
  if (support_->GetDimension() != 2 || result->GetNbDomains() != 1 || wire->GetDimension() != 1 || wire->IsClosed()) {
    return false;
  }
  VyrListPtrVyrCell border;
  VyrTopDomainBoundingCells(support_, border, 1);
  VyrCellHashTable isOnBorder;
  for (VyrCell* const edge : border) {
    isOnBorder.Insert(edge);
    VyrListPtrVyrCell ends;
    edge->GetAllCells(ends, 0);
    isOnBorder.Insert(ends);
  }
  VyrVertex* ends[2];
  wire->GetExtremities(ends[0], ends[1]);
  return std::all_of(ends, ends + 2, [&](VyrVertex* end) {
    VyrListPtrVyrCell carriers;
    end->GetLyingOnCells(support_, carriers);
    return std::any_of(carriers.begin(), carriers.end(), [&](VyrCell* cell) { return isOnBorder.Contains(cell); });
  });
}
