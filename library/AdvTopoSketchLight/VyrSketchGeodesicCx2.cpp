// How a geodesic by direction runs. `Compute` checks the input and follows the line with `TopoGeodesicPtDir`
// (TopoSketchOperators.cpp), a *march* from face to face:
//   Trace                   computes the line on the face's whole surface, and keeps it up to where it first leaves the
//                           face: a *stretch*. Where it leaves the face at once, one beside it is tried.
//   TopoGeodesicChangeFace  finds the *ways* on over the edge or vertex where the stretch ends. The line's parts along
//                           the edge and across it stay what they were, as if the fold were laid flat; gaps are leapt
//                           over and count.
// The march ends when its length is used up or no face follows. Geodesics between two points shoot such lines
// (VyrTopGeodesicPtPtCx8.cpp), and geodesic parallels take points of them at given distances.

#include "VyrSketchGeodesicCx2.h"

#include "SketchErrors.h"
#include "SketchTrace.h"
#include "TopoSketchOperators.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalInfo.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrSketchOperatorsCx2.h"
#include "VyrTopJournalTools.h"
#include "VyrUnfinishedBody.h"
#include "VyrVertex.h"
#include "VyrWire.h"

namespace {

constexpr int kWarnsOfQuality = 701;

// The operator reports there; the items go to the caller's journal when it has run, also without success.
class LocalJournal {
public:
  explicit LocalJournal(VyrTopData& data) : data_(data), callers_(data.GetJournal()) {
    if (!callers_ ||
        !VyrIsAtLevel(data.GetSoftwareConfiguration(), VyrKroVersionLevel_TopOperator_UseLocalJournalInMasterJournal)) {
      return;
    }
    own_ = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(data.GetSoftwareConfiguration()));
    data_.SetJournal(own_.get());
  }
  ~LocalJournal() {
    if (own_) VyrTopJournalTools::MoveItemJournal(own_.get(), callers_);
  }
  LocalJournal(const LocalJournal&) = delete;
  LocalJournal& operator=(const LocalJournal&) = delete;

private:
  VyrTopData& data_;
  VyrKroJournalList* callers_;
  VyrRef<VyrKroJournalList> own_;
};

}  // namespace

VyrSketchGeodesicCx2::VyrSketchGeodesicCx2(VyrGeoFactory* factory, VyrGeometry* support, VyrGeometry* startPoint,
                                           VyrMathVector* tangent, double length, VyrBody* givenBody,
                                           VyrKroJournalList* journal)
    : VyrSketchGeodesic(factory, journal), givenBody_(givenBody), resultBody_(givenBody) {
  SetSoftwareConfiguration(VyrRef<VyrSoftwareConfiguration>::Adopt(VyrCreateSoftwareConfiguration()).get());
  Start(support, startPoint, tangent, length);
}

VyrSketchGeodesicCx2::VyrSketchGeodesicCx2(VyrGeoFactory* factory, VyrTopData* topData, VyrGeometry* support,
                                           VyrGeometry* startPoint, VyrMathVector* tangent, double length,
                                           VyrBody* givenBody, int reportMode)
    : VyrSketchGeodesic(factory, topData), givenBody_(givenBody), resultBody_(givenBody), reportMode_(reportMode) {
  Start(support, startPoint, tangent, length);
}

void VyrSketchGeodesicCx2::Start(VyrGeometry* support, VyrGeometry* startPoint, VyrMathVector* tangent, double length) {
  const SketchTraceScope trace("VyrSketchGeodesicCx2::Constructeur");
  if (tangent) input_.direction = *tangent;
  input_.length = length;
  if (!support) VyrKroOutput::GetOut() << "No support defined\n";
  RaiseSketchError(input_.InitSupportGeometry(support));
  RaiseSketchError(input_.InitPointGeometry(startPoint, input_.supportBody));
}

VyrSketchGeodesicCx2::~VyrSketchGeodesicCx2() {
  const SketchTraceScope trace("VyrSketchGeodesicCx2::Destructeur");
  results_.reset();
}

int VyrSketchGeodesicCx2::RunOperator() {
  if (results_ && !HasResult()) Cleaner();
  VyrTopData data = *GetTopData();
  if (VyrIsMissing({GetFactory(), data.GetSoftwareConfiguration()}) || results_) return 0;
  const LocalJournal journal(data);
  Compute(data);
  const bool reportsEnds =
      reportMode_ && VyrIsAtLevel(data.GetSoftwareConfiguration(), VyrKroVersionLevel_SketchGeodesic_NewReport);
  if (reportsEnds && data.GetJournal()) ReportEnds(*data.GetJournal(), true);
  return 0;
}

void VyrSketchGeodesicCx2::Compute(VyrTopData& data) {
  VyrSoftwareConfiguration* const configuration = data.GetSoftwareConfiguration();
  RaiseSketchError(input_.ValidGeometry(GetFactory()));
  VyrUnfinishedBody made(GetFactory());  // also takes away what a failed run leaves for a given body
  auto results = std::make_unique<VyrSketchOperatorsCx2>(GetFactory(), &data, givenBody_ ? givenBody_ : made.Get());
  std::vector<VyrRef<VyrKroDiagnosis>> diagnoses;
  TopoGeodesicPtDir(GetFactory(), configuration, input_, *results, diagnoses, GetFreezeMode() == VyrBodyFreezeOff,
                    measureCrossedGaps_ ? crossedGaps_ : nullptr);
  if (GetWarningMode() == kWarnsOfQuality && VyrIsAtLevel(configuration, VyrKroVersionLevel_PtDir_WarningForQuality)) {
    for (const VyrRef<VyrKroDiagnosis>& diagnosis : diagnoses) AppendWarning(diagnosis.get());
  }
  results->CreateWire();
  results_ = std::move(results);
  if (!givenBody_ && made.Get()->GetNbDomains() > 0) {
    resultBody_ = made.Keep();
    if (GetFreezeMode() == VyrBodyFreezeOn) resultBody_->Completed(1, "VyrSketchGeodesicCx2", &data);
  }
  SetResult(resultBody_.get());
}

void VyrSketchGeodesicCx2::ReportEnds(VyrKroJournalList& journal, bool isNumbered) const {
  const auto* const wire = VyrAs<VyrWire>(resultBody_ ? resultBody_->GetDomain(1) : nullptr);
  if (!wire) return;
  const int count = wire->GetNbCells();
  for (const int end : {1, 2}) {
    journal.ReportCreation({}, wire->GetVertex(end == 1 ? 0 : count),
                           isNumbered ? new VyrKroJournalInfo(end) : nullptr);
  }
}

unsigned char VyrSketchGeodesicCx2::GivesValidJournalAsResult(VyrKroJournalList** journal) const {
  const bool isOldReport =
      !reportMode_ || !VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_SketchGeodesic_NewReport);
  VyrKroJournalList* const own = GetJournal();
  if (journal && own && isOldReport) {
    ReportEnds(*own, false);
    own->Dump(VyrKroOutput::GetOut());
    *journal = own;
  }
  return 0;
}

// ---- Results

VyrBody* VyrSketchGeodesicCx2::GetResult() {
  NoteTaken(resultBody_.get());
  return resultBody_ && !resultBody_->IsDeleted() ? resultBody_.get() : nullptr;
}

int VyrSketchGeodesicCx2::GetNumberOfResults() const {
  return results_ ? results_->GetNumberOfResults() : 0;
}

unsigned char VyrSketchGeodesicCx2::NextResult() {
  VyrSketchOperatorsCx2* const next = current_ ? current_->GetNext() : results_.get();
  if (next) current_ = next;
  return next != nullptr;
}

void VyrSketchGeodesicCx2::GetWire(VyrWire*& wire) const {
  wire = nullptr;
  if (current_) current_->GetWire(wire);
  if (wire) NoteTaken(resultBody_.get());
}

// False once the host has removed it.
bool VyrSketchGeodesicCx2::HasResult() const {
  if (!givenBody_ && resultBody_ && resultBody_->IsDeleted()) return false;
  VyrWire* wire = nullptr;
  results_->GetWire(wire);
  return wire != nullptr;
}

void VyrSketchGeodesicCx2::RemoveWire() {
  if (results_) results_->RemoveWire();
}

// ---- Changes

void VyrSketchGeodesicCx2::Cleaner() {
  results_.reset();
  current_ = nullptr;
  resultBody_ = givenBody_;
  SetResult(resultBody_.get());
  CleanDefinedInputAndOutputForMultiRun();
}

void VyrSketchGeodesicCx2::ChangeSupport(VyrGeometry* support) {
  Cleaner();
  RaiseSketchError(input_.InitSupportGeometry(support));
}

void VyrSketchGeodesicCx2::ChangePoint(VyrGeometry* carrier, VyrSurParam* parameter) {
  Cleaner();
  RaiseSketchError(input_.InitPointGeometry(carrier, parameter));
}

void VyrSketchGeodesicCx2::ChangePoint(VyrGeometry* point) {
  Cleaner();
  RaiseSketchError(input_.InitPointGeometry(point, input_.supportBody));
}

void VyrSketchGeodesicCx2::ChangeTangent(VyrMathVector* tangent) {
  Cleaner();
  input_.direction.reset();
  if (tangent) input_.direction = *tangent;
}

void VyrSketchGeodesicCx2::ChangeLength(double length) {
  Cleaner();
  input_.length = length;
}
