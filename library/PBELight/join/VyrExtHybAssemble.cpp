/*
 * Keeps the options, inputs and results of a join and hands them on to the base operator. Setters
 * fill options_ and the lists of cells; these are then declared as inputs, and the produced bodies
 * stand in targetBodies_ with their journals in targetJournals_. HandOverResults separates the
 * bodies, gives them journals and passes both lists on, and the destructor removes whatever is
 * still listed. Lists of the library count from 1, whereas the index of an input body that callers
 * pass counts from 0. Several steps depend on the level of the software configuration.
 */
#include "VyrExtHybAssemble.h"

#include <cstdlib>

#include "NewTopoProtectedUtilities.h"
#include "VyrAssembleReplayData.h"
#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrDomain.h"
#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHybAssemble.h"
#include "VyrHybErrors.h"
#include "VyrHybMergeFilters.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrKronull.h"
#include "VyrPolyJoinOper.h"
#include "VyrShell.h"
#include "VyrTopCheckJournal.h"
#include "VyrTopJournalTools.h"
#include "VyrTopToolsCreateDomains.h"
#include "VyrWire.h"

namespace {

// Kind of a declared input: its cells go into the result, or are only consulted.
constexpr int kInputBody = 33, kInputObject = 32;
constexpr int kBodyCopy = 40;

// An unset variable does not switch anything off. As atoi gives 0 for text without a leading
// number, a value such as "no" counts as off just like "0".
bool IsOffInEnvironment(const char* variable) {
  const char* value = VyrGetEnv(variable);
  return value && std::atoi(value) == 0;
}

// An explicit choice wins; else the environment's, which is kept with the operator.
bool Decide(std::optional<bool>& option, bool isOff) {
  // Once decided, the option is no longer unset, and that shows: HasOptionsOf takes an unset
  // option and a decided one for different.
  if (!option) option = !isOff;
  return *option;
}

}  // namespace

// A null list makes a join without inputs. The inputs are taken over before the dump, which reads
// them from the member.
VyrExtHybAssemble::VyrExtHybAssemble(VyrGeoFactory* factory, VyrTopData* topData, VyrListPtrVyrBody* inputs,
                                     VyrHybAssemble* front, unsigned char fullAuthorised, StitchingType type)
    : VyrExtHybOperatorImp(factory, topData, front), type_(type) {
  options_.isFullAuthorised = fullAuthorised;
  if (inputs) inputs_ = *inputs;
  DumpInputBodies();
}

// Removes what was not handed over: the body of suppressed faces, unless GetSuppressBody gave it
// away, and the bodies and journals still listed. Bodies go through their own factory, journals by
// giving back the reference that the list holds.
VyrExtHybAssemble::~VyrExtHybAssemble() {
  VyrListPtrVyrBody left{suppressBody_};
  left.Append(targetBodies_);
  // The first entry is null when no face was suppressed, hence the test.
  for (VyrBody* body : left) {
    if (body && body->GetFactory()) body->GetFactory()->Remove(body);
  }
  for (VyrKroJournalList* journal : targetJournals_) {
    if (journal) journal->Release();
  }
}

int VyrExtHybAssemble::Run() {
  VyrKronull();
  return 0;
}

void VyrExtHybAssemble::DumpInputBodies() {
  if (!IsDumpInputActive()) return;
  VyrKroOutput& out = VyrKroOutput::GetOut();
  out << " --- Dump Input Bodies --- \n       --> nbBodies  = " << inputs_.Size() << "\n";
  for (int i = 1; i <= inputs_.Size(); ++i) {
    if (IsDumpLongActive()) {
      NewTopoProtectedUtilities::HomeMadeDump(inputs_[i]);
    } else {
      out << "       _InputBodies(" << i << ")= " << (inputs_[i] ? inputs_[i]->GetPersistentTag() : 0u) << "\n";
    }
  }
}

bool VyrExtHybAssemble::IsAtLevel(int level) const {
  return VyrIsAtLevel(GetSoftwareConfiguration(), level);
}

// ---- Options

void VyrExtHybAssemble::BeginSetter(const char* setter, double value) {
  // Comes before the option is touched, as options may not change once the operator has run. The
  // value is a double so that flags and angles can share this start.
  RefuseAfterRun();
  if (IsDumpInputActive()) {
    VyrKroOutput::GetOut() << " --- VyrExtHybAssemble::" << setter << " ( " << value << " ) \n";
  }
}

void VyrExtHybAssemble::SetOption(bool VyrHybAssembleOptions::*option, int on, const char* setter) {
  BeginSetter(setter, on);
  // Each nonzero value counts as on, so 2 or -1 does the same as 1.
  options_.*option = on != 0;
}

void VyrExtHybAssemble::SetForNewJoin(std::optional<bool>& option, short value, const char* setter) {
  if (type_ != NewShellStitching) {
    VyrKroOutput::GetOut() << "ERROR!!!!! " << setter << " option is available for TopNewJoinShell only\n";
    VyrKronull();
  }
  // The cast turns negative values into large ones, so that one comparison refuses all but 0 and
  // 1: -1 becomes 65535.
  if (static_cast<unsigned short>(value) > 1) {
    VyrKroOutput::GetOut() << "Invalid argument for method " << setter << "\n";
    VyrKronull();
  }
  option = Choose(value);
}

void VyrExtHybAssemble::SetBorderMode(int on) {
  SetOption(&VyrHybAssembleOptions::borderMode, on, "SetBorderMode");
}
void VyrExtHybAssemble::SetFirstPassMode(int on) {
  SetOption(&VyrHybAssembleOptions::firstPassMode, on, "SetFirstPassMode");
}
void VyrExtHybAssemble::SetQuickMode(int on) {
  SetOption(&VyrHybAssembleOptions::quickMode, on, "SetQuickMode");
}
void VyrExtHybAssemble::SetSimplifyMode(int on) {
  SetOption(&VyrHybAssembleOptions::simplifyMode, on, "SetSimplifyMode");
  // A plain choice cancels an earlier one of SetSimplifyModeForNoChange. Between them the two
  // setters never leave both flags on.
  options_.simplifyModeForNoChange = false;
}
// 0 clears both flags, 1 is the plain mode, and another value, such as 2, sets the flag for no
// change alone.
void VyrExtHybAssemble::SetSimplifyModeForNoChange(int mode) {
  BeginSetter("SetSimplifyModeForNoChange", mode);
  options_.simplifyMode = mode == 1;
  options_.simplifyModeForNoChange = mode != 0 && mode != 1;
}
void VyrExtHybAssemble::SetKeepSmallEdges(int on) {
  BeginSetter("SetKeepSmallEdges", on);
  options_.keepSmallEdges = on != 0;
}
void VyrExtHybAssemble::SetAngleMode(int on) {
  SetOption(&VyrHybAssembleOptions::angleMode, on, "SetAngleMode");
}
void VyrExtHybAssemble::SetAngleValue(double degrees) {
  BeginSetter("SetAngleValue", degrees);
  options_.angleValue = degrees;
}
void VyrExtHybAssemble::SetSuppressMode(int on) {
  SetOption(&VyrHybAssembleOptions::suppressMode, on, "SetSuppressMode");
}

void VyrExtHybAssemble::SetAllAngleErrorInOneShot(int on) {
  RefuseAfterRun();
  // Kept outside options_, and so no part of what HasOptionsOf compares.
  allAngleErrorInOneShot_ = on != 0;
}

// The caller becomes the owner: the member is cleared in the same step, so the destructor leaves
// the body alone and a second call gives null, unless another face was stored in between.
VyrBody* VyrExtHybAssemble::GetSuppressBody() {
  return std::exchange(suppressBody_, nullptr);
}

void VyrExtHybAssemble::SetCellsToMerge(const VyrListPtrVyrCell& cells) {
  RefuseAfterRun();
  if (IsDumpInputActive()) {
    VyrKroOutput& out = VyrKroOutput::GetOut();
    out << " --- Dump Input Cells for Local Join --- nbCells = " << cells.Size();
    for (int i = 1; i <= cells.Size(); ++i) {
      out << "       --> Cell (" << i << ") = ";
      if (cells[i]) {
        out << cells[i]->GetPersistentTag() << "\n";
      } else {
        out << "NULL CELL !!!!\n";
      }
    }
  }
  // Cells of repeated calls add up. The mode is switched on even by an empty list, which is why
  // ReadOptions sets it again after this call.
  cellsToMerge_.Append(cells);
  cellsToMergeMode_ = 1;
}

// Each call adds one group, and groups are never mixed, since a record holds one size for each. A
// null list is passed over, while an empty one still makes a group.
void VyrExtHybAssemble::SetMatchingCells(const VyrListPtrVyrCell* cells) {
  if (cells) cellsToMatch_.push_back(*cells);
}

// Below this level the option keeps its value: HandOverResults would take the way of a single body
// there and not come to EventuallySeparateBodies.
void VyrExtHybAssemble::SetReturnSeparateBodies(unsigned char on) {
  if (!IsAtLevel(VyrKroVersionLevel_Assemble_MultipleTargetBodies)) {
    VyrKroOutput::GetOut()
        << "Method SetReturnSeparateBodies can't be used at this level of versioning: please upgrade\n";
    VyrKronull();
    return;
  }
  options_.returnSeparateBodies = on;
}

void VyrExtHybAssemble::SetKeepElemTillDelete(short on) {
  SetForNewJoin(options_.keepElemTillDelete, on, "SetKeepElemTillDelete");
}
void VyrExtHybAssemble::SetDoRegularization(short on) {
  SetForNewJoin(options_.doRegularization, on, "SetDoRegularization");
}
void VyrExtHybAssemble::SetMergeEdgesFromSameShell(short on) {
  SetForNewJoin(options_.mergeEdgesFromSameShell, on, "SetMergeEdgesFromSameShell");
}
void VyrExtHybAssemble::SetUseEdgeCurveForMerge(short on) {
  SetForNewJoin(options_.useEdgeCurveForMerge, on, "SetUseEdgeCurveForMerge");
}

void VyrExtHybAssemble::SetCleanBorderMode(short on) {
  // Only switching the mode on depends on the number of inputs; 0 is accepted with any number.
  if (on && inputs_.Size() != 1) {
    VyrKroOutput::GetOut() << "ERROR!!!!! SetCleanBorderMode option is available for one input body\n";
    VyrKronull();
  }
  options_.cleanBorderMode = Choose(on);
}

// Takes ownership of the filter. The filter already held is left in place, as a reset to the same
// pointer would delete it and keep its address.
void VyrExtHybAssemble::SetCoincidenceDetectionMergeFilter(VyrHybMergeFilters* filter) {
  if (filter != coincidenceFilter_.get()) coincidenceFilter_.reset(filter);
}

bool VyrExtHybAssemble::GetCorrectTargetJournals() {
  // Read from the environment once, at the first call for any join in the process; later changes
  // of the variable have no effect. The same holds for the two getters below.
  static const bool isOff = IsOffInEnvironment("JournalsRequired");
  return Decide(options_.correctTargetJournals, isOff);
}
bool VyrExtHybAssemble::GetMakeConvexity() {
  static const bool isOff = IsOffInEnvironment("ConvexitySplitter");
  return Decide(options_.makeConvexity, isOff);
}
bool VyrExtHybAssemble::GetAllMergedEdgesRequired() {
  static const bool isOff = IsOffInEnvironment("AllMergedEdgesRequired");
  return Decide(options_.allMergedEdgesRequired, isOff);
}

// ---- Inputs

VyrBody* VyrExtHybAssemble::GetInputBody(int i) {
  return inputs_[i + 1];
}

void VyrExtHybAssemble::SetInputBody(VyrBody* body, int i) {
  // With two bodies, 0 and 1 are accepted and 2 is refused, leaving the list as it was.
  if (i < 0 || i >= inputs_.Size()) {
    VyrKronull();
    return;
  }
  inputs_[i + 1] = body;
}

void VyrExtHybAssemble::RequireDefinitionOfInputAndOutputObjects() {
  for (VyrBody* body : inputs_) AddInputBody(body, kInputBody);
  // The order must stay: cells to merge first, then the groups in the order they were set.
  // ReadOptions tells them apart by their counts alone.
  VyrListPtrVyrGeometry consulted(cellsToMerge_);
  for (const VyrListPtrVyrCell& cells : cellsToMatch_) consulted.Append(cells);
  AddInputObjects(consulted, kInputObject);
  VyrExtHybOperatorImp::RequireDefinitionOfInputAndOutputObjects();
}

void VyrExtHybAssemble::SetInputsToReportChecker() {
  for (VyrBody* body : inputs_) GetReportChecker()->AddInputBody(body, kInputBody);
  // The working body goes with the operator: the copy is told of the body that the caller gets.
  VyrBody* const result = targetBodies_.Size() ? targetBodies_[1] : GetTargetBody();
  // No copy is reported while a first pass is running, nor without a result.
  if (!GetExternalReport() || !result || GetFirstPassIsRunningStatus() == 1) return;
  for (VyrBody* body : inputs_) GetExternalReport()->ReportCopy(kBodyCopy, body, result);
}

void VyrExtHybAssemble::FreezeInputs() {
  if (!GetCheckReport()) return;
  for (VyrBody* body : inputs_) {
    if (body) body->Freeze(GetTopOperator());
  }
}

void VyrExtHybAssemble::AdaptVoBOptions() {
  if (unsigned int* options = GetVoBOptions()) *options |= 0x800 | 0x2000;
}

// ---- Results

VyrBody* VyrExtHybAssemble::GetAllMergedEdges() {
  if (!GetAllMergedEdgesRequired()) {
    VyrTopOpErrorConverter(VyrHybInputError(0x20002, "UnexpectedOperatorInput"))->Raise();
  }
  return nullptr;
}

void VyrExtHybAssemble::GetAllResults(VyrBody**& bodies, VyrKroJournalList**& journals, int& count) {
  VyrExtHybOperatorImp::GetAllResults(bodies, journals, count);
  // The base class has filled both arrays by now. Where journals are not wanted, the caller still
  // gets an array of the same length, with null in each place.
  if (!GetCorrectTargetJournals()) std::fill_n(journals, count, nullptr);
}

// The steps add up without a limit and only the value passed on is clamped: steps of 70 and 50
// give a sum of 120, reported as 100.
void VyrExtHybAssemble::Advance(int progress) {
  progress_ += progress;
  MustInterruptExecution(std::clamp(progress_, 0, 100));
}

void VyrExtHybAssemble::StoreSuppressedFaces(VyrFace* face) {
  if (VyrIsMissing({face})) return;
  // Made with the first face, so GetSuppressBody gives null when nothing was suppressed. Each face
  // gets a shell of its own in this one body.
  if (!suppressBody_) suppressBody_ = GetFactory()->CreateBody();
  VyrShell* const shell = suppressBody_->CreateShell();
  shell->AddCell(face);
  suppressBody_->AddDomain(shell);
}

VyrBody* VyrExtHybAssemble::MakeBodyOfCells(const VyrListPtrVyrCell& cells) {
  VyrRawCollint senses;
  senses.Size(cells.Size());
  for (int& sense : senses) sense = 2;
  return CallTopToolsCreateDomains(GetFactory(), GetSoftwareConfiguration(), cells, senses, 0, nullptr, true);
}

// Unlike MakeBodyOfCells, gives each cell a domain of its own, a shell for a face and a wire for
// anything else. The cells must not be null.
VyrBody* VyrExtHybAssemble::MakeBodyOfSeparateCells(const VyrListPtrVyrCell& cells) {
  VyrBody* const body = GetFactory()->CreateBody();
  for (VyrCell* cell : cells) {
    VyrDomain* const domain =
        cell->GetDimension() == 2 ? static_cast<VyrDomain*>(body->CreateShell()) : body->CreateWire();
    domain->AddCell(cell);
    body->AddDomain(domain);
  }
  return body;
}

void VyrExtHybAssemble::CorrectTargetJournals() {
  VyrListPtrVyrBody first, second;
  ReadInputBodies(first, second);
  VyrTopJournalTools tools(nullptr, nullptr, nullptr);
  tools.AddInputBodies(first);
  tools.AddInputBodies(second);
  // Below this level the tools are not told of a full report, even if one was asked for.
  const bool allCells = IsAtLevel(VyrKroVersionLevel_Join_CorrectTargetJournalsFix) && GetAllCellsReport() == 1;
  tools.CorrectMultiOutputs(targetBodies_, targetJournals_, allCells, 1);
}

void VyrExtHybAssemble::AddLowerDomains(VyrBody& result) const {
  VyrListPtrVyrDomain lower;
  for (const VyrBody* body : inputs_) {
    if (body) body->GetAllDomains(lower, 0, 1);
  }
  for (const VyrDomain* domain : lower) {
    // Built anew in the result with the same cells and senses, so that the input bodies keep their
    // own domains.
    VyrDomain* const kept = result.CreateDomain(domain->GetDimension());
    for (int i = 1; i <= domain->GetNbCells(); ++i) {
      short sense = 1;
      VyrCell* const cell = domain->GetCell(i, &sense);
      kept->AddCell(cell, sense);
    }
    result.AddDomain(kept);
  }
}

void VyrExtHybAssemble::EventuallySeparateBodies() {
  if (!options_.returnSeparateBodies) return;
  if (VyrIsMissing({GetFactory()})) return;
  VyrListPtrVyrBody separated;
  for (VyrBody* body : targetBodies_) {
    if (!body) continue;
    VyrListPtrVyrDomain moved;
    // The first domain stays where it is and each further one moves to a new body: a body of three
    // domains becomes three bodies.
    for (int i = 2; i <= body->GetNbDomains(); ++i) {
      short orientation = 1;
      VyrDomain* domain = body->GetDomain(i, &orientation);
      if (VyrIsMissing({domain})) continue;
      VyrBody* own = GetFactory()->CreateBody();
      own->AddDomain(domain, orientation);
      separated.Append(own);
      moved.Append(domain);
    }
    // Removed only after the loop, which fetches domains by their number; removing them at once
    // would shift the numbers still to come.
    for (VyrDomain* domain : moved) body->RemoveDomain(domain);
  }
  // Added at the end, as the loop above walks this very list.
  targetBodies_.Append(separated);
}

// Gives each body a journal, in the order of the bodies. Needs an internal journal and an empty
// list of target journals, so it can run only once for a set of results.
void VyrExtHybAssemble::MultiplyInternalJournal() {
  VyrKroJournalList* const internal = GetInternalReport();
  if (!internal || targetJournals_.Size()) {
    VyrKronull();
    return;
  }
  bool isFirst = true;
  for (VyrBody* body : targetBodies_) {
    if (!body) continue;
    if (isFirst) {
      // The first body shares the internal journal, so the list needs a reference of its own; the
      // others get duplicates.
      internal->AddRef();
      targetJournals_.Append(internal);
    } else {
      targetJournals_.Append(internal->Duplicate());
    }
    isFirst = false;
  }
  if (options_.coincidenceDetection != true) SetInternalReport(nullptr);
  // A null body gets no journal, and the entries of the two lists would then no longer belong
  // together.
  if (targetJournals_.Size() != targetBodies_.Size()) VyrKronull();
}

void VyrExtHybAssemble::HandOverTargetBody() {
  if (targetBodies_.Size()) {
    SetTargetBody(targetBodies_[1], 1);
    // Taken off the list, or the destructor would remove the body just handed over. Any further
    // bodies stay there and are removed with the operator.
    targetBodies_.Remove(targetBodies_[1]);
  }
  if (!IsAtLevel(VyrKroVersionLevel_HybOperator_GetResultGetSlim)) return;
  EventuallyCallRattrapJournal();
  FinalTreatmentOnTargetBody();
  DeclareTargetBodyAsResult();
}

void VyrExtHybAssemble::HandOverResults(bool severalAreExpected) {
  if (!IsAtLevel(VyrKroVersionLevel_Assemble_MultipleTargetBodies) ||
      !IsAtLevel(VyrKroVersionLevel_HybOperator_GetResultGetSlim)) {
    HandOverTargetBody();
    return;
  }
  // Must come before the journals are made, so that the separated bodies get theirs too.
  EventuallySeparateBodies();
  const bool hasJournals = GetCorrectTargetJournals();
  if (hasJournals || type_ == WireStitching) {
    MultiplyInternalJournal();
  } else {
    // The lists must be of one length for the final treatment, even where no journals are made.
    targetJournals_.Size(targetBodies_.Size());
  }
  if (hasJournals && severalAreExpected) {
    CorrectTargetJournals();
  } else if (hasJournals && targetBodies_.Size() == 1) {
    EventuallyCallRattrapJournal_One(targetBodies_[1], targetJournals_[1]);
  } else if (hasJournals && targetBodies_.Size() > 1) {
    VyrKronull();
  }
  FinalTreatmentOnResults(targetBodies_, targetJournals_);
  if (GetCoincidenceDetection() != 1) {
    VyrListPtrVyrKroJournal journals;
    for (VyrKroJournalList* journal : targetJournals_) journals.Append(journal);
    SetResults(targetBodies_, journals);  // with our references
  } else {
    // No results are set in this case, so the references held by the list are given back here.
    for (VyrKroJournalList* journal : targetJournals_) {
      if (journal) journal->Release();
    }
  }
  // Both lists must be empty from here on, since the destructor removes the bodies and releases
  // the journals it finds in them.
  targetBodies_.RemoveAll();
  targetJournals_.RemoveAll();
  RemoveWorkingBodyOp();
}

int VyrExtHybAssemble::RunPolyJoin(PolyJoinMaker make) {
  // Works on the operator and on make by reference, so it may not outlive this call. A maker may
  // give null, which is passed on as it is.
  const auto makeJoin = [&](VyrTopData& data) {
    std::unique_ptr<VyrPolyJoinOper> join(make(GetFactory(), &data, GetInputBodies()));
    if (join) join->SetTolerance(GetTolerance());
    if (join) join->SetVolumeCreationMode(GetVolumeCreationMode());
    return join;
  };
  return RunDelegate(makeJoin, type_ == WireStitching && IsAtLevel(VyrKroVersionLevel_Assemble_MultipleTargetBodies));
}
