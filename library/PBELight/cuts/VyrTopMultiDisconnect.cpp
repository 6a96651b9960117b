/*
 * Cuts a body along the borders of a list of shells. RunOperator can first simplify the body, join
 * each shell and homogenize the borders; it then disconnects in rounds of shells that lie apart,
 * each round working on the body left by the last successful one. TakeStep puts the bodies made on
 * the way into bodies_ and their journals into journal_, in the order of the steps. At the end the
 * result alone is kept, and the journal is reworked to relate it to the original inputs. The
 * remaining code records the operator, loads it again and dumps its data.
 */
#include "VyrTopMultiDisconnect.h"

#include <algorithm>
#include <deque>
#include <iostream>
#include <list>
#include <optional>
#include <vector>

#include "QlmLightProtectedUtilities.h"
#include "SplitFactories.h"
#include "TopoDebugTools.h"
#include "VyrBody.h"
#include "VyrBoxTree.h"
#include "VyrCellsOf.h"
#include "VyrCreateTopAssemble.h"
#include "VyrEdge.h"
#include "VyrEntryPoint.h"
#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrExtTopCoincidentEdgesFinder.h"
#include "VyrFace.h"
#include "VyrFeatureLevel.h"
#include "VyrGeoFactory.h"
#include "VyrHashTable.h"
#include "VyrHybAssemble.h"
#include "VyrHybDisconnect.h"
#include "VyrHybErrors.h"
#include "VyrIsAtLevel.h"
#include "VyrKroCheckBehavior.h"
#include "VyrKroDiagnosis.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrKronull.h"
#include "VyrLibraryName.h"
#include "VyrLoadTimeSwitches.h"
#include "VyrMathBox.h"
#include "VyrOperatorIds.h"
#include "VyrPGMTopMakers.h"
#include "VyrQuillonLightFactory.h"
#include "VyrRecordReader.h"
#include "VyrRecordWriter.h"
#include "VyrRemoveLocated.h"
#include "VyrReplay.h"
#include "VyrTBHUtilities.h"
#include "VyrTolerance.h"
#include "VyrTopCheckJournal.h"
#include "VyrTopCoincidentEdgesFinder.h"
#include "VyrTopJournalTools.h"
#include "VyrTopMultiResult.h"

namespace {

constexpr short kMultiDisconnectVersion = 2;
constexpr char kTitle[] = "** MultiDisco ** ";
// In tolerances: borders further from each other leave no thin face between them.
constexpr double kApart = 10;

using Options = VyrTopMultiDisconnect::Options;
// WriteInput and Load share this table, so a change to an entry alters what is written and what is
// read at once.
constexpr VyrOption<Options> kMultiDisconnectOptions[] = {
    {"Tolerance", VyrLength<Options>{&Options::tolerance}},
    {"DoBoundaryHomogenize", &Options::doBoundaryHomogenize},
    {"DoJoinAsPreTreatment", &Options::doJoinAsPreTreatment},
    {"SimplifyBodyToDisconnect", &Options::simplifyBodyToDisconnect},
    {"DoDisconnectCleaning", &Options::doDiscoCleaning, 2}};

// Takes the stream of the process's traces for itself: the operators that work for this one are silent.
VyrKroOutput& GetTrace() {
  static VyrKroOutput trace(static_cast<const char*>(nullptr));
  return trace;
}

// While it lives, the common output is silent and its former stream serves GetTrace(). The
// destructor gives the stream back even when the run throws. Copying is barred, since each copy
// would restore it once more.
class Silence {
public:
  Silence() : stream_(VyrKroOutput::GetOut().ChangeOstream(nullptr)) { GetTrace().ChangeOstream(stream_); }
  ~Silence() { VyrKroOutput::GetOut().ChangeOstream(stream_); }
  Silence(const Silence&) = delete;
  Silence& operator=(const Silence&) = delete;

private:
  std::ostream* stream_;
};

// The value that the environment gives to an option, else the stored one.
short GetEnvOption(const char* name, short stored) {
  const char* value = nullptr;
  // The "=" belongs to the searched text, so a name given without a value does not count. With
  // "_doDiscoCleaning=0" in the list, 0 is returned whatever was stored.
  const std::string field = std::string(name) + "=";
  const VyrUnicodeString& given = VyrGetLoadTimeSwitches().multiDisco;
  if (!TopoDebugTools::StringContainsField(given.c_str(), field.c_str(), ',', &value)) return stored;
  // atoi stops at the first character that is no digit, such as the comma before the next field,
  // and gives 0 for text without a number.
  const int number = std::atoi(value);
  if (number != 0 && number != 1) {
    VyrKroOutput::GetOut() << "Invalid environement value given for " << name << "(" << number << ")\n";
    VyrKronull();
  }
  return static_cast<short>(number);
}

// The first finding that a caller must know.
void TellWarning(const VyrError& warnings) {
  VyrListPtr<VyrKroDiagnosis> diagnoses;
  warnings.GetDiagnosisList(diagnoses, 1);
  static constexpr std::pair<const char*, const char*> kTexts[] = {
      {"TopObInBoolWarningNonManifoldEdges_ERR_4704", "Thin face  / edge borded by 4 faces"},
      {"TopOpInDisconnectOpeningLayDown_WNG_6625", "opened countour"}};
  // Diagnoses are walked in their own order and each is looked up in the table. The first with a
  // known key is told and ends the search; unknown ones are passed over.
  for (const VyrKroDiagnosis* const diagnosis : diagnoses) {
    for (const auto& [key, text] : kTexts) {
      if (diagnosis->GetMsgId() != std::string(key)) continue;
      GetTrace() << " DISCONNECT - Error: " << text << " (" << key << ")\n";
      return VyrKronull();
    }
  }
}

// Shells that are apart from each other cut the body in one round, as they would one after the other: each comes in the
// first round after those before it that it comes near to. Numbers count from 1.
std::deque<VyrRawCollint> FindRounds(const VyrListPtrVyrBody& shells, double tolerance) {
  std::vector<VyrMathBox> boxes(shells.Size());
  for (int i = 0; i < shells.Size(); ++i) shells[i + 1]->GetBoundingBox(boxes[i]);
  const VyrBoxTree tree(boxes);
  // The resolution of the first shell is the lower bound: a tolerance of 0.01 against a resolution
  // of 0.001 gives a reach of 0.1.
  const double reach = kApart * std::max(tolerance, shells[1]->GetTolerance().GetResolution());
  std::vector<int> roundOf(boxes.size());
  std::deque<VyrRawCollint> rounds;
  for (int i = 0; i < shells.Size(); ++i) {
    for (const int other : tree.Find(boxes[i], reach)) {
      // Only shells before this one count, and their rounds are already final. A near shell in
      // round 1 pushes this one to round 2 at least.
      if (other < i) roundOf[i] = std::max(roundOf[i], roundOf[other] + 1);
    }
    // The number is at most one above the last round there is, so adding a single round is always
    // enough.
    if (roundOf[i] == static_cast<int>(rounds.size())) rounds.emplace_back();
    rounds[roundOf[i]].Append(i + 1);
  }
  return rounds;
}

// Of borders that do not lie on the body nothing is in the result.
bool HaveAllCut(const std::list<VyrScratch<VyrBody>>& borders, VyrHybDisconnect& op) {
  VyrListPtrVyrCell cutting;
  for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(op.GetResult())) op.GetDisconnectingCells(edge, cutting);
  VyrCellHashTable known;
  known.Insert(cutting);
  return std::ranges::all_of(borders, [&](const VyrScratch<VyrBody>& border) {
    return std::ranges::any_of(VyrCellsOf<VyrEdge>(border.Get()), [&](VyrEdge* edge) { return known.Locate(edge); });
  });
}

void CheckResult(VyrHybDisconnect& op, const VyrBody* result, VyrSoftwareConfiguration* configuration) {
  for (VyrFace* const face : VyrCellsOf<VyrFace>(result)) {
    // A face without a corresponding side is taken for a thin one. It is traced, and the result is
    // not refused here.
    if (op.GetCorrespondingSide(face)) continue;
    GetTrace() << " DISCONNECT - Error: Thin face \n";
    VyrKronull();
  }
  // Static, so the level is looked up once per process.
  static const int warningLevel = VyrGetFeatureLevel("MultiDisco_AdditionalChecksOnDiscoResult", 7000);
  const std::unique_ptr<VyrTopOpInError> warnings(op.GetWarning());
  if (!warnings) return;
  // The level decides only whether the warning is told; it is removed in both cases.
  if (VyrIsAtLevel(configuration, warningLevel)) TellWarning(*warnings);
  VyrRemoveLocated(*warnings);
}

}  // namespace

// The environment is read here, once per object, and goes before the given options. Run, dump and
// record therefore all see the overridden values. The tolerance is taken as given, and
// ignoreDiscoFailure has no option behind it, so it is 0 unless the environment sets it.
VyrTopMultiDisconnect::VyrTopMultiDisconnect(VyrGeoFactory* factory, VyrTopData* data, VyrBody* bodyToDisconnect,
                                             const VyrListPtrVyrBody& disconnectingBodies, const Options& options)
    : VyrTopOperator(factory, data, 1),
      bodyToDisconnect_(bodyToDisconnect),
      disconnectingBodies_(disconnectingBodies),
      options_{GetEnvOption("_doBoundaryHomogenize", options.doBoundaryHomogenize),
               GetEnvOption("_doJoinAsPreTreatment", options.doJoinAsPreTreatment),
               GetEnvOption("_simplifyBodyToDisconnect", options.simplifyBodyToDisconnect),
               GetEnvOption("_doDiscoCleaning", options.doDiscoCleaning), options.tolerance},
      ignoresFailures_(GetEnvOption("ignoreDiscoFailure", 0)) {}

VyrTopMultiDisconnect* VyrTopMultiDisconnect::Create(VyrGeoFactory* factory, VyrTopData* data,
                                                     VyrBody* bodyToDisconnect,
                                                     const VyrListPtrVyrBody& disconnectingBodies, double tolerance,
                                                     short doBoundaryHomogenize, short doJoinAsPreTreatment,
                                                     short simplifyBodyToDisconnect, short doDiscoCleaning) {
  return new VyrTopMultiDisconnect(
      factory, data, bodyToDisconnect, disconnectingBodies,
      {doBoundaryHomogenize, doJoinAsPreTreatment, simplifyBodyToDisconnect, doDiscoCleaning, tolerance});
}

const VyrString* VyrTopMultiDisconnect::GetOperatorId() {
  return &VyrOperatorId_MultiDisconnect;
}

// ---- Run

int VyrTopMultiDisconnect::RunOperator() {
  // Stands before the first trace, because GetTrace() gets its stream from it.
  const Silence silence;
  GetTrace() << "\n";
  Dump(GetTrace());
  // A copy, since the steps below replace its entries. disconnectingBodies_ keeps the original
  // shells, nulls included, and FinishJournal needs those originals.
  VyrListPtrVyrBody shells(disconnectingBodies_);
  shells.RemoveNulls();
  if (!bodyToDisconnect_ || !shells.Size()) throw VyrUnexpectedHybInput("a body is missing");
  journal_ = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(GetSoftwareConfiguration()));
  bodies_.clear();

  VyrBody* body = bodyToDisconnect_;
  if (options_.simplifyBodyToDisconnect) {
    // body goes in and comes out changed. From here on it names the simplified body, while
    // bodyToDisconnect_ still names the input.
    VyrTBHUtilities::SimplifyCells(GetFactory(), GetSoftwareConfiguration(), body, body, journal_.get());
    bodies_.emplace_back(GetFactory(), body);
  }
  if (options_.doJoinAsPreTreatment) {
    GetTrace() << kTitle << "ExecuteJoinOnEachBody: BEGIN\n";
    // Taken by reference, so each joined shell replaces its source at the same place and the
    // numbers in the traces still fit.
    for (VyrBody*& shell : shells) shell = Join(shell);
    GetTrace() << kTitle << "ExecuteJoinOnEachBody: END\n";
  }
  // The whole list is replaced, so the numbers in the later traces count the homogenized shells.
  if (options_.doBoundaryHomogenize) shells = Homogenize(body, shells);
  VyrBody* const result = DisconnectSuccessively(body, shells, options_.doDiscoCleaning != 0);
  bodies_.remove_if([&](const VyrScratch<VyrBody>& made) { return made.Get() != result; });  // the journal drops them
  FinishJournal(result);
  if (GetJournal()) GetJournal()->InsertJournal(journal_.get());
  // Kept only after the journal is finished and handed over. If one of those steps throws, the
  // result is still held in bodies_ like any other made body.
  for (VyrScratch<VyrBody>& made : bodies_) {
    if (made.Get() == result) made.Keep();
  }
  bodies_.clear();
  SetResult(result);
  GetTrace() << "\n";
  return 0;
}

VyrBody* VyrTopMultiDisconnect::Join(VyrBody* body) {
  const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(GetSoftwareConfiguration()));
  VyrTopData data(GetSoftwareConfiguration(), journal.get());
  VyrListPtrVyrBody bodies{body};
  const std::unique_ptr<VyrHybAssemble> join(VyrCreateNewTopAssemble(GetFactory(), &data, &bodies));
  // Joins with the resolution of the factory and not with the tolerance option, which serves the
  // homogenizing, the rounds and the cleaning.
  join->SetTolerance(GetFactory()->GetResolution());
  join->Run();
  return TakeStep(join->GetResult(), journal.get());
}

VyrListPtrVyrBody VyrTopMultiDisconnect::Homogenize(VyrBody* body, const VyrListPtrVyrBody& shells) {
  GetTrace() << kTitle << "ExecuteBoundaryHomogenize: BEGIN\n";
  VyrTopData data(GetSoftwareConfiguration());
  const std::unique_ptr<VyrTopMultiResult> homogenize(
      VyrPGMCreateTopBoundaryHomogenize(GetFactory(), &data, body, shells, options_.tolerance));
  if (!homogenize) throw QuillonInternalError(QuillonFault::NotImplemented);  // no library offers it
  homogenize->Run();
  VyrListPtrVyrBody made;
  homogenize->BeginningResult();
  while (homogenize->NextResult()) {
    // Each shell comes with a journal of its own, which TakeStep adds to the common one before the
    // next shell is fetched.
    const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(GetSoftwareConfiguration()));
    VyrBody* const shell = homogenize->GetResult(journal.get());
    made.Append(TakeStep(shell, journal.get()));
  }
  GetTrace() << kTitle << "ExecuteBoundaryHomogenize: END\n";
  return made;
}

// Takes over the body and the journal of one step. The null check comes first, so a step that
// failed leaves no entries behind. The returned pointer is still owned by bodies_ and must not be
// removed by the caller.
VyrBody* VyrTopMultiDisconnect::TakeStep(VyrBody* made, VyrKroJournalList* journal) {
  if (!made) throw VyrUnexpectedHybInput("a step has no result");
  journal_->InsertJournal(journal);
  bodies_.emplace_back(GetFactory(), made);
  return made;
}

// Each round but the last is checked in the lighter form.
VyrBody* VyrTopMultiDisconnect::DisconnectSuccessively(VyrBody* body, const VyrListPtrVyrBody& shells, bool cleans) {
  std::optional<VyrKroCheckBehavior> lighterChecks(3);
  VyrRawCollint failed;
  GetTrace() << kTitle << "Disconnect by " << shells.Size() << " bodies: BEGIN\n";
  std::deque<VyrRawCollint> rounds = FindRounds(shells, options_.tolerance);
  while (!rounds.empty()) {
    // A copy, because pop_front would end a reference to the front.
    const VyrRawCollint round = rounds.front();
    rounds.pop_front();
    // Once lifted, the lighter form does not come back: if the last round fails and is split up,
    // its shells are retried under the full checks.
    if (rounds.empty()) lighterChecks.reset();
    VyrListPtrVyrBody cutting;
    for (const int i : round) {
      GetTrace() << kTitle << "Disco " << i << " of " << shells.Size() << "\n";
      cutting.Append(shells[i]);
    }
    try {
      // Assigned only on success. After a throw body is still the one from before this round, and
      // the next attempts go on from it.
      body = Disconnect(body, cutting, cleans);
    } catch (const VyrError& error) {
      // A shell that fails by itself ends the run, unless failures are ignored; then its number is
      // noted and the run goes on without its cut.
      if (round.Size() == 1 && !ignoresFailures_) throw;
      VyrRemoveLocated(error);
      if (round.Size() == 1) {
        failed.Append(round[1]);
      } else {  // each by itself tells which one fails
        // Pushed from last to first so that they come out in their old order: round {2, 5, 7} puts
        // 7, 5, 2 in front and leaves 2, 5, 7 ahead of the remaining rounds.
        for (int i = round.Size(); i >= 1; --i) rounds.push_front({round[i]});
      }
    }
  }
  GetTrace() << kTitle << "Disconnect by " << shells.Size() << " bodies: END\n";
  if (failed.Size()) {
    GetTrace() << kTitle << failed.Size() << " failing disconnects: [ ";
    for (const int i : failed) GetTrace() << i << " ";
    GetTrace() << "] among " << shells.Size() << "\n";
    VyrKronull();
  }
  return body;
}

VyrBody* VyrTopMultiDisconnect::Disconnect(VyrBody* body, const VyrListPtrVyrBody& shells, bool cleans) {
  // Owns the borders for the length of this call, since the cutting and the check after it both
  // use them.
  std::list<VyrScratch<VyrBody>> borders;
  for (VyrBody* const shell : shells) {
    borders.emplace_back(
        GetFactory(), QlmLightProtectedUtilities::Boundary(GetFactory(), GetSoftwareConfiguration(), shell, nullptr));
    VyrBody* const border = borders.back().Get();
    GetTrace() << " . [ BodyToDisco_" << body->GetPersistentTag() << " by Wire_"
               << (border ? border->GetPersistentTag() : 0) << " coming from Shell_" << shell->GetPersistentTag()
               << " ]\n";
    // Checked after the trace, which shows a missing border as Wire_0 and so tells which shell it
    // came from.
    if (!border) throw VyrUnexpectedHybInput("a shell has no border");
  }
  // The operator takes a single cutting body, so the domains of all borders are gathered in one.
  const VyrScratch<VyrBody> all(GetFactory(), GetFactory()->CreateBody());
  for (const VyrScratch<VyrBody>& border : borders) {
    for (int i = 1; i <= border.Get()->GetNbDomains(); ++i) all.Get()->AddDomain(border.Get()->GetDomain(i));
  }
  const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(GetSoftwareConfiguration()));
  VyrTopData data(GetSoftwareConfiguration(), journal.get());
  const std::unique_ptr<VyrHybDisconnect> op(VyrCreateTopDisconnectShell(GetFactory(), &data, body, all.Get()));
  op->SetQueryMode(1);
  // A polyhedral body is not cleaned, even when the option asks for it.
  if (cleans && !body->IsPolyhedral()) op->SetResultCleaning(1, options_.tolerance);
  op->SetWarningMode(VyrKroWarningOn);
  // HaveAllCut reads this tracking. A single shell is not checked that way, so it does without.
  if (shells.Size() > 1) op->SetTrackDisconnectingCells(1);
  op->Run();
  // With several shells, one border that cuts nothing would go unnoticed behind the others. The
  // throw makes DisconnectSuccessively try each shell of the round alone.
  if (shells.Size() > 1 && !HaveAllCut(borders, *op)) {
    // Takes the unwanted result so that it is removed when the throw leaves this block. Its
    // journal is never inserted.
    const VyrScratch<VyrBody> incomplete(GetFactory(), op->GetResult());
    const std::unique_ptr<VyrTopOpInError> warnings(op->GetWarning());
    if (warnings) VyrRemoveLocated(*warnings);
    throw VyrUnexpectedHybInput("a border does not lie on the body");
  }
  VyrBody* const result = TakeStep(op->GetResult(), journal.get());
  CheckResult(*op, result, GetSoftwareConfiguration());
  return result;
}

// Deletions and keepings of single steps say nothing about the whole.
void VyrTopMultiDisconnect::FinishJournal(VyrBody* result) {
  VyrListPtrVyrKroJournal items;
  VyrTopJournalTools::GetAllItemsWithoutTass(journal_.get(), items);
  for (VyrKroJournal* const entry : items) {
    const VyrKroJournal::Type type = entry->GetItem()->GetType();
    if (type == VyrKroJournal::Deletion || type == VyrKroJournal::Keeping) entry->SetActiveMode(0);
  }
  journal_->Tass();
  VyrTopJournalTools tools(journal_.get(), result);
  // The bodies as they were given, not the simplified, joined or homogenized ones, which are gone
  // by now.
  tools.AddInputCopyBody(bodyToDisconnect_);
  for (VyrBody* const shell : disconnectingBodies_) {
    if (shell) tools.AddInputCopyBody(shell);
  }
  // Asks for the losses as seen from the whole, in place of the single deletions switched off
  // above.
  tools.CorrectOutputs({.reportsLost = true});
  journal_->Tass();
}

// ---- Record, dump

void VyrTopMultiDisconnect::RequireDefinitionOfInputAndOutputObjects() {
  // The body goes first and the shells follow, the order in which Load takes them back. Null
  // shells are left out.
  AddInputBody(bodyToDisconnect_, VyrTopCheckJournalInputBody);
  for (VyrBody* const body : disconnectingBodies_) {
    if (body) AddInputBody(body, VyrTopCheckJournalInputBody);
  }
  VyrTopOperator::RequireDefinitionOfInputAndOutputObjects();
}

VyrExtKroReplay* VyrTopMultiDisconnect::IsRecordable(short& major, short& minor) {
  major = 1, minor = 2;
  return new VyrQuillonLightFactory;
}

void VyrTopMultiDisconnect::WriteInput(VyrKroStream& stream) {
  VyrTopOperator::WriteInput(stream);
  // Writes the options with the environment already applied, since the constructor has put those
  // values into options_.
  VyrRecordWriter(stream, kMultiDisconnectVersion, "StreamVersion").Write(options_, kMultiDisconnectOptions);
}

namespace {
// A search for the edges that the bodies have in common, in the place of the recorded operator.
VyrKroOperator* LoadFinder(VyrRecordReader& record, VyrBody* support, VyrListPtrVyrBody bodies, double tolerance) {
  VyrListPtrVyrBody extra;
  // Of 6 bodies, numbers 1 and 3 move to extra and 2, 4, 5 and 6 stay. The higher position is
  // removed first, as removing 1 would shift the other. With 3 bodies or fewer extra stays empty.
  if (const int count = bodies.Size(); count > 3) {
    extra = {bodies[1], bodies[count / 2]};
    bodies.RemovePosition(count / 2);
    bodies.RemovePosition(1);
  }
  std::unique_ptr<VyrTopCoincidentEdgesFinder> finder(VyrTopCoincidentEdgesFinder::CreateWithReport(
      record.GetFactory(), record.GetTopData(), support, &bodies, &extra, tolerance));
  static_cast<VyrExtTopCoincidentEdgesFinder&>(*finder->GetExtensible()).CreateReplayData(1);
  return record.Finish(std::move(finder));
}
}  // namespace

VyrKroOperator* VyrTopMultiDisconnect::Load(VyrKroStream& stream, short, short) {
  VyrRecordReader record(stream, kMultiDisconnectVersion);
  Options options;
  record.Read(options, kMultiDisconnectOptions);
  const char *const wanted = VyrGetEnv("HijackLoadBVF"), *tolerance = nullptr;
  // A field such as "Tol=0.01" replaces the recorded tolerance, for the disconnection as well as
  // for the finder.
  if (TopoDebugTools::StringContainsField(wanted, "Tol=", ',', &tolerance)) {
    options.tolerance = std::atof(tolerance);
  }
  auto* const body = record.TakeInput<VyrBody>();
  // The first input is the body, so the shells are one fewer than the inputs.
  const VyrListPtrVyrBody shells = record.TakeInputs<VyrBody>(record.GetInputs().Size() - 1);
  // Asked once options and inputs have been read, so that nothing is built from an unsound record.
  if (!record.IsSound()) return record.GiveUp();
  if (shells.Size() && TopoDebugTools::StringContainsField(wanted, "CEF")) {
    return LoadFinder(record, body, shells, options.tolerance);
  }
  // The constructor reads the environment again, so switches set at replay go before the recorded
  // options.
  return record.Finish(
      std::make_unique<VyrTopMultiDisconnect>(record.GetFactory(), record.GetTopData(), body, shells, options));
}

void VyrTopMultiDisconnect::Dump(VyrKroOutput& out) {
  constexpr char kLine[] = "-----------------------";
  out << kLine << " VyrTopMultiDisconnect DATA BEGIN: " << kLine << "\n";
  const VyrUnicodeString& given = VyrGetLoadTimeSwitches().multiDisco;
  if (!given.empty()) out << "   !!! Attribut modification from Env: MultiDisco_Env=" << given << "\n";
  out << "   Body to disco: ";
  if (bodyToDisconnect_) {
    out << "B_" << bodyToDisconnect_->GetPersistentTag();
  } else {
    out << "NULL";
  }
  // Counts null entries too, while the loop below skips them: a list of three with one null shows
  // 3 and two tags.
  out << "\n   Nb Disco bodies: " << disconnectingBodies_.Size() << "\n   Disco bodies: ";
  for (const VyrBody* const body : disconnectingBodies_) {
    if (body) out << " B_" << body->GetPersistentTag();
  }
  if (!disconnectingBodies_.Size()) out << " NULL";
  // These are the values in force, after any change by the environment announced above.
  out << "\n   Tolerance= " << options_.tolerance << "\n";
  const std::pair<const char*, short> flags[] = {{"_doBoundaryHomogenize", options_.doBoundaryHomogenize},
                                                 {"_doJoinAsPreTreatment", options_.doJoinAsPreTreatment},
                                                 {"_simplifyBodyToDisconnect", options_.simplifyBodyToDisconnect},
                                                 {"_doDiscoCleaning", options_.doDiscoCleaning},
                                                 {"ignoreDiscoFailure", ignoresFailures_}};
  for (const auto& [name, value] : flags) out << "   " << name << ": " << (value == 1 ? "1" : "0") << "\n";
  out << kLine << " VyrTopMultiDisconnect DATA END: " << kLine << "\n\n";
}

namespace {
// A static object, so Load is registered under this name when the library is initialized, before
// any replay can ask for it.
const VyrEntryPoint loadMultiDisconnect(kVyrLibraryName, "VyrLoadMultiDisconnect",
                                        &VyrLoadAs<VyrTopMultiDisconnect::Load>);
}  // namespace
