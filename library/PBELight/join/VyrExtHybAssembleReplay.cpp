// Record, replay, output check and printed test scenario of the joins.
#include "TopoDebugTools.h"
#include "VyrAssembleReplayData.h"
#include "VyrBody.h"
#include "VyrCX_NKro.h"
#include "VyrCell.h"
#include "VyrCheckerBody.h"
#include "VyrCreateTopAssemble.h"
#include "VyrEntryPoint.h"
#include "VyrEnvironment.h"
#include "VyrExtHybAssemble.h"
#include "VyrGeoFactory.h"
#include "VyrHybAssemble.h"
#include "VyrHybMergeFilters.h"
#include "VyrIsMissing.h"
#include "VyrKroDiagnosis.h"
#include "VyrKroOutput.h"
#include "VyrKroStream.h"
#include "VyrKronull.h"
#include "VyrLibraryName.h"
#include "VyrQuillonLightFactory.h"
#include "VyrRecordReader.h"
#include "VyrRecordWriter.h"
#include "VyrReplay.h"

namespace {

const char* TrueOrFalse(bool on) {
  return on ? "TRUE" : "FALSE";
}

// Writes a line to both the verdicts and the trace.
void Tell(const std::string& line) {
  VyrKroOutput::GetStatus() << line << "\n";
  VyrKroOutput::GetOut() << line << "\n";
}

// True when the counter is that of the recorded run. Fewer is better, but no longer the recorded result.
bool CompareCounter(const char* name, const char* unit, int now, int recorded) {
  // With 3 now and 5 recorded, the line ends in "improvement to rebaseline (3 cells discarded, 5
  // previously)", the words between the numbers coming from unit. The answer is false all the
  // same.
  std::string line = std::string("   Compare ") + name + " : ";
  if (now == recorded) {
    Tell(line + "succeeded");
    return true;
  }
  line += now < recorded ? "improvement to rebaseline (" : "regression (";
  Tell(line + std::to_string(now) + unit + std::to_string(recorded) + " previously)");
  return false;
}

// Holds the two arrays of GetAllResults for the length of a scope. Only the arrays are freed, with
// std::free; the bodies and journals in them are left alone. A copy would free the arrays twice,
// so keep it a local object.
struct Results {
  explicit Results(VyrExtHybAssemble& join) { join.GetAllResults(bodies, journals, count); }
  ~Results() {
    std::free(bodies);
    std::free(journals);
  }
  VyrBody** bodies = nullptr;
  VyrKroJournalList** journals = nullptr;
  int count = 0;
};

}  // namespace

// Load takes no notice of these two numbers; it goes by the version that the record itself holds.
VyrExtKroReplay* VyrExtHybAssemble::IsRecordableExt(short& major, short& minor) {
  major = 1;
  minor = 5;
  return new VyrQuillonLightFactory;
}

namespace {

// The record holds the options in three parts: the sizes of the groups of matching cells, and the filter of a detection
// of coincidence, stand between them. The last part stands with the options themselves.
struct Recorded : VyrHybAssembleOptions {
  // Values that live in the operator rather than in its options. They are gathered here so that
  // the same tables can write and read them, and one comparison covers them all.
  double tolerance = 0;
  bool isFullReport = false, isFailsafe = false;
  bool hasCellsToMerge = false, hasCellsToMatch = false;
  int nbCellsToMerge = 0, nbGroupsToMatch = 0;

  Recorded() = default;
  // Takes the state of the join at this moment. Of the cells only the counts are held, the cells
  // themselves being declared with the inputs.
  Recorded(const VyrHybAssembleOptions& options, VyrExtHybAssemble& join)
      : VyrHybAssembleOptions(options),
        tolerance(join.GetTolerance()),
        isFullReport(join.GetAllCellsReport() != 0),
        isFailsafe(join.GetFailsafeMode() != 0),
        hasCellsToMerge(join.GetCellsToMergeMode() != 0),
        hasCellsToMatch(join.GetCellsToMatchMode() != 0),
        nbCellsToMerge(join.GetCellsToMerge().Size()),
        nbGroupsToMatch(static_cast<int>(join.GetListOfListOfCellsToMatch().size())) {}
  // Compares the options of the base as well. Tolerances must be equal to the last bit, and an
  // optional value that is unset differs from one set to false.
  friend bool operator==(const Recorded&, const Recorded&) = default;
};

// The order of the entries is the order in the record, and writing and reading both go through
// this table, so a moved entry would make existing records unreadable. Entries with a plain true
// have no member behind them: they keep a place in the record.
constexpr VyrOption<Recorded> kFirstOptions[] = {
    {"ToleranceConfusion", VyrLength<Recorded>{&Recorded::tolerance}},
    {"BorderMode", &Recorded::borderMode},
    {"FirstPassMode", &Recorded::firstPassMode},
    {"SimplifyMode", &Recorded::simplifyMode},
    {"BuildBodyMode", true},
    {"SuppressMode", &Recorded::suppressMode},
    {"AngleMode", &Recorded::angleMode},
    {"AngleValue", &Recorded::angleValue},
    {"QuickMode", &Recorded::quickMode},
    {"MergeAnalysisMode", true},
    {"SmallEdgeMode", &Recorded::keepSmallEdges},  // a boolean before version 10
    {"CellsToMergeMode", &Recorded::hasCellsToMerge},
    {"NbCellsToMerge", &Recorded::nbCellsToMerge, 5},
    {"IsWithNewOp", true, 2, 15},
    {"IsWithFull", &Recorded::isFullAuthorised, 3},
    {"CompleteReporting", &Recorded::isFullReport, 3},
    {"VolumeCreationMode", &Recorded::volumeCreationMode, 4},
    {"CellsToMatchMode", &Recorded::hasCellsToMatch, 5},
    {"NbListOfCellsToMatch", &Recorded::nbGroupsToMatch, 5}};
// Stands behind the sizes of the groups. The detection of coincidence has to be the last entry,
// since the filter that follows in the record is there only when it is on.
constexpr VyrOption<Recorded> kFurtherOptions[] = {{"ReturnSeparateBodies", &Recorded::returnSeparateBodies, 6},
                                                   {"", &Recorded::nonManifoldAllowed, 7},
                                                   {"FailsafeMode", &Recorded::isFailsafe, 8, 8},
                                                   {"", &Recorded::mergeEdgesFromSameShell, 13},
                                                   {"", &Recorded::useEdgeCurveForMerge, 14},
                                                   {"", &Recorded::firstPassIsRunning, 16},
                                                   {"", VyrLength<Recorded>{&Recorded::tolForWarningOnSharedCells}, 16},
                                                   {"", &Recorded::keepElemTillDelete, 16},
                                                   {"", &Recorded::doRegularization, 17},
                                                   {"", &Recorded::cleanBorderMode, 18},
                                                   {"", &Recorded::mergeInternalEdges, 19},
                                                   {"MakeConvexity", &Recorded::makeConvexity, 20},
                                                   {"CorrectTargetJournals", &Recorded::correctTargetJournals, 20},
                                                   {"AllMergedEdgesRequired", &Recorded::allMergedEdgesRequired, 21},
                                                   {"", &Recorded::coincidenceDetection, 22}};

}  // namespace

// Writes the parts in the very order in which ReadOptions takes them: first options, sizes of
// groups, further options, filter, newest options. A change here needs its counterpart there.
void VyrExtHybAssemble::WriteInputExt(VyrKroStream& stream) {
  Redefinition();
  VyrExtTopOperator::WriteInput(stream);
  const Recorded options(options_, *this);
  VyrRecordWriter record(stream, kVyrJoinRecordVersion);
  record.Write(options, kFirstOptions);
  // Only the sizes go in here, one for each group, as many as NbListOfCellsToMatch says.
  // ReadOptions uses them to cut the list of consulted cells into groups again.
  for (const VyrListPtrVyrCell& group : cellsToMatch_) stream.WriteLong(group.Size());
  record.Write(options, kFurtherOptions);
  if (options.coincidenceDetection == true && !VyrIsMissing({coincidenceFilter_.get()})) {
    coincidenceFilter_->Write(stream);
  }
  record.Write(options_, kVyrJoinNewestOptions);
}

// Leaves the options of this run under a name that HasOptionsOf asks for, so the two strings must
// agree.
void VyrExtHybAssemble::WriteOptions(VyrKroStream& stream) {
  stream.Write(Recorded(options_, *this), "Options");
}

bool VyrExtHybAssemble::HasOptionsOf(VyrKroStream& earlierRun) {
  const auto* const earlier = earlierRun.Read<Recorded>("Options");
  // A stream without such an entry counts as different options.
  return earlier && *earlier == Recorded(options_, *this);
}

// The cells to merge are the first declared ones, then come those to match, group after group. Old records hold cells
// to merge alone.
bool VyrExtHybAssemble::ReadOptions(VyrRecordReader& record) {
  Recorded options;
  // Starts from the options the join has now, so that those not held by an older record keep their
  // values.
  static_cast<VyrHybAssembleOptions&>(options) = options_;
  // Stands for records without a count: all consulted cells are then cells to merge. A recorded
  // count replaces it.
  options.nbCellsToMerge = record.GetConsulted().Size();
  record.Read(options, kFirstOptions);
  VyrKroStream& stream = record.GetStream();
  // Checked before the count drives a loop. Each group has a size of its own in the stream, so
  // with ten values left a count of eleven cannot be right.
  record.Expect(options.nbGroupsToMatch >= 0 && options.nbGroupsToMatch <= stream.GetNbValuesLeft());
  if (!record.IsSound()) return false;
  if (options.hasCellsToMerge || options.hasCellsToMatch) {
    SetCellsToMerge(record.TakeAllConsulted<VyrCell>(options.nbCellsToMerge));
    // SetCellsToMerge has switched the mode on, which would be wrong for a record that has cells
    // to match alone.
    cellsToMergeMode_ = options.hasCellsToMerge;
  }
  // Takes the groups from what the cells to merge have left, so this must come after them. A size
  // that cannot be read ends the loop.
  for (int i = 0; record.IsSound() && i < options.nbGroupsToMatch; ++i) {
    int size = 0;
    record.Expect(stream.ReadLong(size));
    SetMatchingCells(record.TakeAllConsulted<VyrCell>(size));
  }
  record.Read(options, kFurtherOptions);
  if (!record.IsSound()) return false;
  if (options.coincidenceDetection == true) {
    // Has to be read at this point, though it is needed only later: the newest options stand
    // behind it in the stream.
    coincidenceFilter_ = VyrHybMergeFilters::Load(stream, record.GetFactory()->GetResolution(), options.tolerance);
  }
  if (!record.Read(static_cast<VyrHybAssembleOptions&>(options), kVyrJoinNewestOptions)) return false;
  // Done only when all parts were read, so a broken record leaves the options as they were. The
  // assignment takes the base part alone, which is why the tolerance and the modes of the operator
  // follow one by one.
  options_ = options;
  SetTolerance(options.tolerance);
  SetAllCellsReport(options.isFullReport);
  // Only ever switches the mode on; a record without it leaves the operator as it is.
  if (options.isFailsafe) GetTopOperator()->SetFailsafeMode(1);
  return true;
}

// Makes a join from its record: the input bodies first, then the front object that owns the
// operator, then the options. The type comes from the loader that was called and not from the
// record. On failure the front object is deleted on the way out.
VyrHybAssemble* VyrExtHybAssemble::Load(VyrKroStream& stream, short, short, StitchingType type) {
  VyrRecordReader record(stream, kVyrJoinRecordVersion);
  if (!record.IsSound()) return record.GiveUp();
  VyrListPtrVyrBody bodies;
  for (VyrGeometry* const object : record.GetInputs()) {
    // Inputs of another kind are passed over, so the join gets the bodies alone, in their recorded
    // order.
    if (auto* const body = VyrAs<VyrBody>(object)) bodies.Append(body);
  }
  // Wires and old shells share one maker; the type is still kept apart in the replay data.
  const auto make = type == NewShellStitching ? &VyrCreateNewTopAssemble : &VyrCreateTopAssemble;
  std::unique_ptr<VyrHybAssemble> front(make(record.GetFactory(), record.GetTopData(), &bodies));
  // The cast relies on both makers giving a front object whose extensible part is of this class.
  auto* const join = front ? static_cast<VyrExtHybAssemble*>(front->RequireExtensible()) : nullptr;
  if (!join || !join->ReadOptions(record)) return record.GiveUp();
  // Needed when the output is read later: the version and type tell which counters stand there.
  join->CreateReplayData(record.GetVersion(), type);
  return record.Finish(std::move(front));
}

VyrHybAssemble* VyrLoadTopAssembleWire(VyrKroStream& stream, short major, short minor) {
  return VyrExtHybAssemble::Load(stream, major, minor, WireStitching);
}
VyrHybAssemble* VyrLoadTopAssembleShell(VyrKroStream& stream, short major, short minor) {
  return VyrExtHybAssemble::Load(stream, major, minor, ShellStitching);
}
VyrHybAssemble* VyrLoadTopNewJoinShell(VyrKroStream& stream, short major, short minor) {
  return VyrExtHybAssemble::Load(stream, major, minor, NewShellStitching);
}

// May be called once for a join; the data stays with the operator, and the pointer given back is
// not the caller's to delete.
AssembleReplayData* VyrExtHybAssemble::CreateReplayData(short version, StitchingType type) {
  if (replayData_) VyrKronull();
  replayData_ = std::make_unique<AssembleReplayData>(AssembleReplayData{version, type});
  return replayData_.get();
}

// Null for a join that was not loaded from a record, so callers test the pointer before they use
// it.
AssembleReplayData* VyrExtHybAssemble::GetReplayData() const {
  if (!replayData_) VyrKronull();
  return replayData_.get();
}

// ---- Output

void VyrExtHybAssemble::WriteTopOutputExt(VyrKroStream& stream) {
  VyrExtHybOperatorImp::WriteTopOutputExt(stream);
  long position = 0;
  short version = 0;
  // Position and version are set on opening and needed again on closing, so the counters have to
  // stand between the two calls. ReadTopOutputExt takes them in the same order.
  stream.OpenWriteStreamHeader(position, version);
  stream.WriteLong(nbDiscardedCells_);
  stream.WriteLong(nbDisassembledEdges_);
  stream.CloseWriteStreamHeader(position, version);
}

VyrTopCheckJournal* VyrExtHybAssemble::ReadTopOutputExt(VyrKroStream& stream) {
  VyrTopCheckJournal* recorded = VyrExtHybOperatorImp::ReadTopOutputExt(stream);
  AssembleReplayData* data = GetReplayData();
  if (!data) return recorded;
  // Tells whether the record holds counters: from version 15 for all types, from 11 for new
  // shells. A wire of version 14 has none, a new shell of version 11 the first alone, and one of
  // version 12 both. Reading a header that is not there would spoil all that follows.
  if (data->version >= 15 || (data->version >= 11 && data->type == NewShellStitching)) {
    long position = 0;
    short version = 0;
    stream.OpenReadStreamHeader(position, version);
    stream.ReadLong(data->nbDiscardedCells);
    if (data->version >= 12) stream.ReadLong(data->nbDisassembledEdges);
    stream.CloseReadStreamHeader(position, version);
  }
  // Set even for a record without counters: it says that the output was gone through, not that
  // numbers were found.
  data->isRead = true;
  return recorded;
}

unsigned char VyrExtHybAssemble::ValidateTopOutputExt(VyrTopCheckJournal* recorded, VyrKroOutput& out) {
  // With several results the comparison of the base class is left out, and the verdict rests on
  // the counters.
  const bool isSame = GetNbResults() > 1 || VyrExtHybOperatorImp::ValidateTopOutputExt(recorded, out);
  const AssembleReplayData* data = GetReplayData();
  // The counters are compared only if both the recorded join and this one are of new shells.
  if (!data || data->type != NewShellStitching || type_ != NewShellStitching) return isSame;
  // Both comparisons are made before their answers are joined, so that each prints its line even
  // when the other fails.
  const bool sameCells =
      CompareCounter("NbDiscardedCells", " cells discarded, ", nbDiscardedCells_, data->nbDiscardedCells);
  const bool sameEdges =
      CompareCounter("NbDisassembledEdges", " edges disassembled, ", nbDisassembledEdges_, data->nbDisassembledEdges);
  return isSame && sameCells && sameEdges;
}

// Gives 0 when nothing is wrong. A finding of the base class goes first and ends the check. The
// bodies are examined only on demand, when the variable holds TRUE as one of its fields between
// commas, and the first bad body ends the loop with 2.
int VyrExtHybAssemble::CheckOutput(VyrKroOutput& out) {
  if (const int diagnostic = VyrExtHybOperatorImp::CheckOutput(out)) return diagnostic;
  const char* wanted = VyrGetEnv("JoinCheckOutput_BodyChecker");
  if (!wanted || !TopoDebugTools::StringContainsField(wanted, "TRUE", ',')) return 0;
  VyrTopData data(GetSoftwareConfiguration());
  const Results results(*this);
  for (int i = 0; i < results.count; ++i) {
    // A result may be null and is then left out of the check.
    if (!results.bodies[i]) continue;
    const std::unique_ptr<VyrCheckerBody> checker(
        VyrCreateBodyChecker(GetFactory(), &data, results.bodies[i], nullptr));
    checker->Run();
    if (!checker->GetLogicalResult()) {
      VyrKroOutput::GetStatus() << "   BodyChecker : KO\n";
      return 2;
    }
  }
  VyrKroOutput::GetStatus() << "   BodyChecker : OK\n";
  return 0;
}

void VyrExtHybAssemble::DumpOutputExt(VyrKroOutput& out) {
  VyrExtHybOperatorImp::DumpOutputExt(out);
  if (type_ != NewShellStitching) return;
  const Results results(*this);
  VyrKroOutput::GetStatus() << "Nb results: " << results.count << "\n";
  int faces = 0;
  for (int i = 0; i < results.count; ++i) {
    // Cells of dimension 2 are the faces; null results add nothing to the sum.
    if (results.bodies[i]) faces += results.bodies[i]->GetNbCells(2);
  }
  Tell("   Total number of result faces: " + std::to_string(faces));
  Tell("   Number of result faces added to a separate result body to avoid orientation problems : " +
       std::to_string(nbDiscardedCells_));
  Tell("   Number of couples of edges that were not assembled to avoid orientation problems : " +
       std::to_string(nbDisassembledEdges_));
  VyrListPtrVyrKroDiagnosis diagnoses;
  if (GetTopOperator()) GetTopOperator()->GetFailsafeDiagnosis(diagnoses);
  for (VyrKroDiagnosis* diagnosis : diagnoses) {
    VyrKroOutput::GetStatus() << "Stored diagnosis: " << diagnosis->GetMsgId() << "\n";
    // The list holds a reference to each diagnosis, given back once its id is printed.
    diagnosis->Release();
  }
}

void VyrExtHybAssemble::DumpExt(VyrKroOutput& out) {
  VyrExtHybOperatorImp::DumpExt(out);
  DumpOptions(out);
  DumpScenario(out);
}

void VyrExtHybAssemble::DumpOptions(VyrKroOutput& out) {
  if (inputs_.Size()) {
    out << " " << inputs_.Size() << " bodies To assemble  {";
    for (const VyrBody* body : inputs_) out << " " << (body ? body->GetPersistentTag() : 0u);
    out << " }\n";
  } else {
    out << " No body To assemble\n";
  }
  out << " Tolerance of the geometrically coincident elements = " << GetTolerance() << "\n"
      << "   BorderMode=" << TrueOrFalse(GetBorderMode()) << "\n"
      << "   FirstPassMode=" << TrueOrFalse(GetFirstPassMode()) << "\n"
      << "   SimplifyMode=" << TrueOrFalse(GetSimplifyMode()) << "\n"
      << "   SuppressMode=" << TrueOrFalse(options_.suppressMode) << "\n"
      << "   FailsafeMode=" << TrueOrFalse(GetFailsafeMode()) << "\n"
      << "   AngleMode=" << TrueOrFalse(options_.angleMode) << " with Angle = " << options_.angleValue << "\n"
      << "   QuickMode=" << TrueOrFalse(GetQuickMode()) << "\n"
      << "   SmallEdgesMode=" << options_.keepSmallEdges << "\n"
      << "   CellsToMergeMode=" << TrueOrFalse(cellsToMergeMode_) << "\n";
  if (cellsToMergeMode_) out << " with " << cellsToMerge_.Size() << " cells to merge\n";
  // Indexed by the type of stitching, so the texts must follow the order of that enumeration, and
  // a new type needs a text here.
  static constexpr const char* kTypes[] = {"WIRE", "SHELL (OLD)", "SHELL (NEW)"};
  out << "   Type = " << kTypes[type_] << "\n"
      << "   IsFullAutorized=" << TrueOrFalse(options_.isFullAuthorised) << "\n"
      << "   FullReporting=" << TrueOrFalse(GetAllCellsReport()) << "\n"
      << "   Volume Creation=" << TrueOrFalse(options_.volumeCreationMode) << "\n";
  if (type_ == ShellStitching) {
    out << "   FirstPassIsRunning=" << options_.firstPassIsRunning << "\n"
        << "   TolForWarningOnSharedCell=" << options_.tolForWarningOnSharedCells << "\n";
  }
  if (type_ == NewShellStitching) {
    out << "   MergeEdgesFromSameShell=" << GetMergeEdgesFromSameShell() << "\n"
        << "   UseEdgeCurveForMerge=" << GetUseEdgeCurveForMerge() << "\n"
        << "   KeepElemTillDelete=" << GetKeepElemTillDelete() << "\n"
        << "   DoRegularization=" << GetDoRegularization() << "\n"
        << "   CleanBorderMode=" << GetCleanBorderMode() << "\n"
        << "   MergeInternalEdges=" << GetMergeInternalEdges() << "\n"
        << "   CoincidenceDetection=" << GetCoincidenceDetection() << "\n"
        << "   CoincidenceDetectionMergeFilter=";
    if (coincidenceFilter_) {
      coincidenceFilter_->Dump(out);
    } else {
      out << " NULL";
    }
    out << "\n";
  }
  VyrDumpChosenOptions(out, options_, kVyrJoinNewestOptions);
  out << "   CellsToMatchMode=" << TrueOrFalse(GetCellsToMatchMode()) << "\n";
  if (GetCellsToMatchMode()) out << " with " << static_cast<int>(cellsToMatch_.size()) << " List of cells to merge\n";
  for (std::size_t i = 0; i < cellsToMatch_.size(); ++i) {
    out << "   List " << static_cast<int>(i + 1) << ": ";
    // A null cell is printed as 0, so the number of entries still shows the size of the group.
    for (const VyrCell* cell : cellsToMatch_[i]) out << (cell ? cell->GetPersistentTag() : 0u) << ", ";
    out << "\n        ";
  }
}

// Source text that makes the same join in the test harness.
void VyrExtHybAssemble::DumpScenario(VyrKroOutput& out) {
  out << "if ( S = Manager->CreateRqlScenario( \"RIXXX\", \"AssembleShellShell_RIXXX" << VyrCX_NKro::kFileExtension
      << "\"  ) )\n{\n\tSTART_Yrk;\n\n\tListPOfVyrBody ShellList;\n\n\tVyrBody *Shell1 = NULL;\n";
  for (const VyrBody* body : inputs_) {
    // Bodies are named by their tags, so the printed text finds them only in a file where they
    // bear the same ones. A null input is printed with tag 0.
    out << "\tShell1 = S->GetBodyFromTag(" << (body ? body->GetPersistentTag() : 0u)
        << ");\n\tShellList.Append(Shell1);\n";
  }
  out << "\n\tdouble epsil = " << GetTolerance()
      << ";\n\n\t// Result attendu\n\tVyrBody *ResultBody = S->GetBodyFromTag(0);\n\tYrkRqlResultBody aResult;\n"
         "\taResult.SetExpectedResult(ResultBody);\n\tS->SetExpectedResult(&aResult);\n\n\t// Assemble\n"
         "\tYrkRqlAssemblyOperator *Operator;\n\tOperator = CreateShellAssemblyOp(Manager, &ShellList,epsil);\n";
  // The block is printed only if one of these options departs from the usual: the first pass when
  // it is off, the others when they are on.
  const bool hasOptions = !GetFirstPassMode() || options_.suppressMode || GetBorderMode() || options_.angleMode;
  if (hasOptions) {
    out << "\tif (Operator)\n\t{\n";
    if (!GetFirstPassMode()) out << "\t\tOperator->SetFirstPassMode(0);\n";
    if (options_.suppressMode) out << "\t\tOperator->SetSuppressMode(1);\n";
    if (GetBorderMode()) out << "\t\tOperator->SetBorderMode(1);\n";
    if (options_.angleMode) {
      out << "\t\tOperator->SetAngleMode(1);\n\t\tOperator->SetAngleValue(" << options_.angleValue << ");\n";
    }
  }
  // Stands outside the test above but before the closing brace, so the line falls into the printed
  // block if there is one and stands by itself otherwise.
  if (GetUseEdgeCurveForMerge() != 1)
    out << "   Operator->SetUseEdgeCurveForMerge(" << GetUseEdgeCurveForMerge() << ");\n";
  // Closes the brace opened above, and must therefore depend on the same condition.
  if (hasOptions) out << "  }\n";
  out << "\tS->SetYrkRqlOperator(Operator);\n\n\tManager->Run(S);\n\n\tShellList.RemoveAll();\n\tdelete Operator;\n"
         "\tEND_Yrk;\n}\n";
}

// ---- Loaders

namespace {
// These objects are built during static initialisation, and each ties a name to its loader. The
// name is plain text that the compiler does not compare with the function, so both have to be
// changed together.
const VyrEntryPoint loadTopAssembleWire(kVyrLibraryName, "VyrLoadTopAssembleWire", &VyrLoadAs<VyrLoadTopAssembleWire>);
const VyrEntryPoint loadTopAssembleShell(kVyrLibraryName, "VyrLoadTopAssembleShell",
                                         &VyrLoadAs<VyrLoadTopAssembleShell>);
const VyrEntryPoint loadTopNewJoinShell(kVyrLibraryName, "VyrLoadTopNewJoinShell", &VyrLoadAs<VyrLoadTopNewJoinShell>);
}  // namespace
