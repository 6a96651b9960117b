/*
 * Makes the borders of several bodies agree where they coincide within a tolerance, and returns
 * one new body with a journal for each input. RunOperator simplifies the inputs into working
 * bodies, chooses master borders among them, moves the other borders onto these, and joins each
 * body anew. One journal per body goes through all these steps. The remaining methods record the
 * inputs and results, load them again, perhaps for a trial with another operator, and check the
 * results against the inputs.
 */
#include "VyrExtTopBoundaryHomogenize.h"

#include "TopoDebugTools.h"
#include "VyrBody.h"
#include "VyrBorderTransfer.h"
#include "VyrEntryPoint.h"
#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrExtTopCoincidentEdgesFinder.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroCheckBehavior.h"
#include "VyrKroDiagnosis.h"
#include "VyrKroOutput.h"
#include "VyrKroStream.h"
#include "VyrKroVersionLevels.h"
#include "VyrLibraryName.h"
#include "VyrOperatorIds.h"
#include "VyrQuillonLightFactory.h"
#include "VyrRecordReader.h"
#include "VyrRecordWriter.h"
#include "VyrReplay.h"
#include "VyrScratch.h"
#include "VyrTBHUtilities.h"
#include "VyrTopBoundaryHomogenize.h"
#include "VyrTopCoincidentEdgesFinder.h"
#include "VyrTopJuxCompliantJournalChecker.h"
#include "VyrTopMultiDisconnect.h"

VyrExtTopBoundaryHomogenize::VyrExtTopBoundaryHomogenize(VyrBody* extraBody, const VyrListPtrVyrBody& bodies,
                                                         double tolerance)
    : tolerance_(tolerance), extraBody_(extraBody), bodies_(bodies) {
  SetOperatorId(VyrOperatorId_BoundaryHomogenize.c_str());
}

// ---- Run

int VyrExtTopBoundaryHomogenize::RunOperator() {
  // The results are appended to a member, so a second run must not get any further.
  if (hasRun_) return VyrKronull(), 0;
  // This comes first, because the search for masters and the transfer both use the limited value.
  LimitTolerance();
  WarnOfFaultyBorders();
  VyrSoftwareConfiguration* const configuration = GetSoftwareConfiguration();
  std::vector<VyrRef<VyrKroJournalList>> journals;
  std::vector<std::unique_ptr<VyrScratch<VyrBody>>> copies, cleaned;
  VyrListPtrVyrBody working;
  for (VyrBody* const body : bodies_) {
    journals.push_back(VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(configuration)));
    working.Append(Simplify(body, journals.back().get()));
    // Held as scratch as soon as it exists, since the working body is no result. The lists count
    // from 1, the vectors from 0.
    copies.push_back(std::make_unique<VyrScratch<VyrBody>>(GetFactory(), working[working.Size()]));
  }
  // The choices point to coincidences inside masters, so masters has to outlive the transfer. Both
  // work on the simplified bodies, and the transfer changes these in place.
  const VyrBorderMasters masters(GetFactory(), configuration, working, tolerance_);
  VyrBorderTransfer(GetFactory(), configuration, working, tolerance_).Run(masters.GetChoices());

  const VyrKroCheckBehavior lighterChecks(3);
  VyrTopData silent(configuration);
  for (int i = 1; i <= working.Size(); ++i) {
    VyrBody* result = nullptr;
    // The journal that Simplify began is carried on here, so that it leads from the input to the
    // final body.
    VyrTBHUtilities::JoinWithCleanBorder(GetFactory(), &silent, working[i], result, journals[i - 1].get());
    cleaned.push_back(std::make_unique<VyrScratch<VyrBody>>(GetFactory(), result));
  }
  VyrListPtrVyrKroJournal handedOver;
  for (std::size_t i = 0; i < cleaned.size(); ++i) {
    // Results are kept only after the last join has gone through; an exception before that leaves
    // results_ empty.
    results_.Append(cleaned[i]->Keep());
    // The list holds plain pointers, and the references in journals end with this method. The
    // extra reference keeps the journal for whoever takes the results.
    journals[i]->AddRef();
    handedOver.Append(journals[i].get());
  }
  SetResults(results_, handedOver);
  hasRun_ = true;
  return 0;
}

// Older models were only made to fit closely.
void VyrExtTopBoundaryHomogenize::LimitTolerance() {
  // With a resolution of 0.001 the largest tolerance is 0.01, so 0.05 would come down to 0.01.
  const double largest = 10 * GetFactory()->GetResolution();
  if (VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_TBH_RemoveToleranceBlocking)) return;
  if (tolerance_ <= largest || VyrGetEnv("TBH_AllowAnyTolerance")) return;
  // The member itself changes, so a dump after the run shows the limited value. This happens with
  // warnings switched off too.
  tolerance_ = largest;
  if (GetWarningMode() != VyrKroWarningOn) return;
  AppendWarning(VyrRef<VyrKroDiagnosis>::Adopt(new VyrKroDiagnosis("TopOpInUnhandledTolerance_WNG_8700")).get());
}

void VyrExtTopBoundaryHomogenize::WarnOfFaultyBorders() {
  if (GetWarningMode() != VyrKroWarningOn) return;
  const auto diagnosis = VyrRef<VyrKroDiagnosis>::Adopt(
      VyrTBHUtilities::CheckBorderCurves(GetFactory(), GetSoftwareConfiguration(), bodies_));
  // A finding is just reported; the run goes on with the same borders.
  if (diagnosis) AppendWarning(diagnosis.get());
}

// The borders come last, so that all that may be changed there is new.
VyrBody* VyrExtTopBoundaryHomogenize::Simplify(VyrBody* body, VyrKroJournalList* journal) {
  VyrBody *merged = nullptr, *simplified = nullptr;
  VyrTBHUtilities::SimplifyCells(GetFactory(), GetSoftwareConfiguration(), body, merged, journal);
  // The body between the two steps is needed only as input of the second one. Both steps write to
  // the same journal, so it spans them.
  const VyrScratch<VyrBody> between(GetFactory(), merged);
  VyrTBHUtilities::SimplifyBorderCurves(GetFactory(), GetSoftwareConfiguration(), merged, simplified, journal);
  if (!simplified) throw VyrTopOpIntError("TopOpIntInvalidInput");
  return simplified;
}

// ---- Record, replay

namespace {

constexpr short kHomogenizeVersion = 2;

void DumpBodies(VyrKroOutput& out, const VyrListPtrVyrBody& bodies, const char* what) {
  // An empty list gets its own wording, and below a null body is shown as 0.
  if (bodies.Size() == 0) return void(out << " No body " << what << "\n");
  out << " " << bodies.Size() << " bodies " << what << "  {";
  for (const VyrBody* const body : bodies) out << " " << (body ? body->GetPersistentTag() : 0u);
  out << " }\n";
}

}  // namespace

VyrExtKroReplay* VyrExtTopBoundaryHomogenize::IsRecordableExt(short& major, short& minor) {
  major = minor = 1;
  return new VyrQuillonLightFactory;
}

void VyrExtTopBoundaryHomogenize::RequireDefinitionOfInputAndOutputObjects() {
  // The extra body goes first. Load relies on this when it takes input 1 as the extra body and the
  // rest as the bodies to homogenize.
  AddInputBody(extraBody_, VyrTopCheckJournalInputBody);
  for (VyrBody* const body : bodies_) AddInputBody(body, VyrTopCheckJournalInputBody);
  VyrExtTopMultiResult::RequireDefinitionOfInputAndOutputObjects();
}

void VyrExtTopBoundaryHomogenize::WriteInputExt(VyrKroStream& stream) {
  VyrExtTopMultiResult::WriteInputExt(stream);
  // The tolerance is the one field of this record; the bodies come back through the declared
  // inputs.
  const VyrRecordWriter record(stream, kHomogenizeVersion);
  stream.WriteDouble(tolerance_, "Tolerance");
}

namespace {

constexpr char kTrial[] = "HijackLoadTBH";

bool IsTrialOf(const char* field) {
  return TopoDebugTools::StringContainsField(VyrGetEnv(kTrial), field);
}

// The first body and the one in the middle cut the others.
VyrTopCoincidentEdgesFinder* MakeFinder(VyrRecordReader& record, VyrBody* support, const VyrListPtrVyrBody& bodies,
                                        double tolerance) {
  VyrListPtrVyrBody cutting, others;
  for (int i = 1; i <= bodies.Size(); ++i) {
    // With 5 bodies, 1 and 2 cut, as 5 / 2 is 2. With 2 or 3 bodies just the first one cuts, and a
    // single body goes to the others.
    const bool isCutting = bodies.Size() > 1 && (i == 1 || i == bodies.Size() / 2);
    (isCutting ? cutting : others).Append(bodies[i]);
  }
  VyrTopCoincidentEdgesFinder* const finder = VyrTopCoincidentEdgesFinder::CreateWithReport(
      record.GetFactory(), record.GetTopData(), support, &others, &cutting, tolerance);
  static_cast<VyrExtTopCoincidentEdgesFinder&>(*finder->GetExtensible()).CreateReplayData(1);
  return finder;
}

}  // namespace

// For trials other operators may take the recorded bodies.
VyrKroOperator* VyrExtTopBoundaryHomogenize::Load(VyrKroStream& stream, short, short) {
  VyrRecordReader record(stream, kHomogenizeVersion);
  double tolerance = -1;
  // A negative tolerance is refused here, before anything is built from the record.
  record.Expect(stream.ReadDouble(tolerance, "Tolerance") && tolerance >= 0);
  record.Expect(VyrTopOperatorReplayData::ReplaceTolerance(kTrial, tolerance));
  // There must be the extra body and at least one more.
  record.Expect(record.GetInputs().Size() > 1);
  if (!record.IsSound()) return record.GiveUp();
  auto* const extraBody = VyrAs<VyrBody>(record.GetInputs()[1]);
  VyrListPtrVyrBody bodies;
  for (int i = 2; i <= record.GetInputs().Size(); ++i) bodies.Append(VyrAs<VyrBody>(record.GetInputs()[i]));
  // The tolerance is a length and has to follow the scale of the loaded model: 0.1 at a ratio of
  // 10 becomes 1.
  tolerance *= record.GetScaleRatio();
  // The trials are tried in turn and the first match wins. Without one the recorded operator
  // itself is made.
  if (IsTrialOf("CEF_Run")) {
    return record.Finish(
        std::unique_ptr<VyrTopCoincidentEdgesFinder>(MakeFinder(record, extraBody, bodies, tolerance)));
  }
  if (IsTrialOf("Disco")) {
    return record.Finish(std::unique_ptr<VyrTopMultiDisconnect>(VyrTopMultiDisconnect::Create(
        record.GetFactory(), record.GetTopData(), extraBody, bodies, tolerance, IsTrialOf("TBH"), IsTrialOf("JoinIn"),
        IsTrialOf("SimplifyBodyToDisconnect"), IsTrialOf("CleanDiscoResult"))));
  }
  std::unique_ptr<VyrTopBoundaryHomogenize> op(
      VyrTopBoundaryHomogenize::Create(record.GetFactory(), record.GetTopData(), extraBody, bodies, tolerance));
  if (!op) return record.GiveUp();
  // Reading and validating the recorded results depend on this data, and without it they are
  // passed over. The trial operators above do not get it.
  static_cast<VyrExtTopBoundaryHomogenize&>(*op->GetExtensible()).replayData_ =
      std::make_unique<VyrTopOperatorReplayData>(record.GetVersion());
  return record.Finish(std::move(op));
}

void VyrExtTopBoundaryHomogenize::WriteTopOutputExt(VyrKroStream& stream) {
  VyrExtTopMultiResult::WriteTopOutputExt(stream);
  long position = 0;
  short version = 0;
  stream.OpenWriteStreamHeader(position, version);
  // The results get a header of their own behind the base output, and ReadTopOutputExt has to read
  // in the same order.
  VyrTopOperatorReplayData::WriteResults(stream, results_);
  stream.CloseWriteStreamHeader(position, version);
}

VyrTopCheckJournal* VyrExtTopBoundaryHomogenize::ReadTopOutputExt(VyrKroStream& stream) {
  VyrTopCheckJournal* const recorded = VyrExtTopMultiResult::ReadTopOutputExt(stream);
  // The base part has been read by now and is returned in any case. At a level below 2 the results
  // are left unread.
  if (VyrIsMissing({replayData_.get()}) || replayData_->level < 2) return recorded;
  long position = 0;
  short version = 0;
  stream.OpenReadStreamHeader(position, version);
  replayData_->ReadResults(stream, bodies_.Size());
  stream.CloseReadStreamHeader(position, version);
  return recorded;
}

unsigned char VyrExtTopBoundaryHomogenize::ValidateTopOutputExt(VyrTopCheckJournal*, VyrKroOutput& out) {
  if (VyrIsMissing({replayData_.get()})) return 0;
  // The numbers must agree before the bodies are compared with each other.
  if (replayData_->bodies.Size() == bodies_.Size()) return replayData_->IsSame(results_, out);
  out << "ValidateTopOutput    : failed (Reference bodies number is different from input bodies number)\n";
  return 0;
}

// Bodies and journals, each against its input.
int VyrExtTopBoundaryHomogenize::CheckOutput(VyrKroOutput& out) {
  constexpr int kFailed = 2;
  // The loop below pairs result i with body i + 1, which needs lists of equal length.
  if (results_.Size() != bodies_.Size()) return kFailed;
  VyrBody** results = nullptr;
  VyrKroJournalList** journals = nullptr;
  int count = 0;
  GetAllResults(results, journals, count);
  int diagnosis = VyrExtTopMultiResult::CheckOutput(out);
  VyrKroOutput* const trace = VyrGetEnv("KroReplayScenario_NoDump") ? nullptr : &VyrKroOutput::GetOut();
  for (int i = 0; i < count; ++i) {
    VyrTopJuxCompliantJournalChecker check(journals[i], results[i], nullptr, trace, trace, 1, 0);
    check.JuxAddInputBody(bodies_[i + 1], VyrTopCheckJournalInputBody);
    // One failure decides the diagnosis, but the loop goes on so that the other bodies are checked
    // and traced as well.
    if (check.JuxCheck()) diagnosis = kFailed;
  }
  // Frees the two arrays that GetAllResults filled in, not the bodies and journals they point to.
  std::free(results);
  std::free(journals);
  return diagnosis;
}

void VyrExtTopBoundaryHomogenize::DumpExt(VyrKroOutput& out) {
  VyrExtTopMultiResult::DumpExt(out);
  out << "Tolerance: " << tolerance_ << "\n";
  DumpBodies(out, bodies_, "To homogenize");
}

void VyrExtTopBoundaryHomogenize::DumpOutputExt(VyrKroOutput& out) {
  VyrExtTopMultiResult::DumpOutputExt(out);
  out << " Tolerance: " << tolerance_ << "\n";
  DumpBodies(out, results_, "homogenized");
}

namespace {

// Gives the creator a plain function with the general result type, as the entry point below needs
// one to register.
VyrTopMultiResult* MakeHomogenize(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* extraBody,
                                  const VyrListPtrVyrBody& bodies, double tolerance) {
  return VyrTopBoundaryHomogenize::Create(factory, topData, extraBody, bodies, tolerance);
}

const VyrEntryPoint loadBoundaryHomogenize(kVyrLibraryName, "VyrLoadBoundaryHomogenize",
                                           &VyrExtTopBoundaryHomogenize::Load);
const VyrEntryPoint createTopBoundaryHomogenize(kVyrLibraryName, "VyrPGMCreateTopBoundaryHomogenize", &MakeHomogenize);

}  // namespace
