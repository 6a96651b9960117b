// Inputs, record, replay and dump of the splits.
#include "CutRecords.h"
#include "HybridFactories.h"
#include "VyrBody.h"
#include "VyrCX_NKro.h"
#include "VyrEntryPoint.h"
#include "VyrExtHybSplit.h"
#include "VyrGeoFactory.h"
#include "VyrHybSplit.h"
#include "VyrKroOutput.h"
#include "VyrKroStream.h"
#include "VyrLibraryName.h"
#include "VyrRecordReader.h"
#include "VyrRecordWriter.h"
#include "VyrReplay.h"
#include "VyrTopCheckJournal.h"

namespace {

// Highest version number in the tables below. Raise it together with a new row.
constexpr short kSplitVersion = 5;

// Gathers values from the operator and its members in one flat form. A default stands whenever an
// older record lacks the row: below version 4 keepConfusion stays true, so Load passes the side on
// unchanged.
struct SplitRecord {
  short kind = kBySide, side = 0;
  bool keepConfusion = true, withSupport = false, withCuttingBody = false;
  bool cuttingBodyIsInput = false;  // in old records
  double tolerance = 0;
  // On a support: the cutting wire may be extended. Else: it must not.
  bool extrapolMode = false;
  bool errorForClosedWire = true;
  short byLayDown = 0;
  int unused = 0;  // keeps the compiler from warning of padding that the tables never read
};

// The rows are split over two tables because the lists of kept and removed cells stand between
// them in the stream.
constexpr VyrOption<SplitRecord> kBeforeCells[] = {
    {"iType", &SplitRecord::kind},
    {"SideToKeep", &SplitRecord::side},
    {"KeepConfusion", &SplitRecord::keepConfusion, 4},
    {"withBodySupport", &SplitRecord::withSupport},
    {"withCuttingBody", &SplitRecord::withCuttingBody},
    {"CuttingBodyInCopy", &SplitRecord::cuttingBodyIsInput},
    {"ToleranceConfusion", VyrLength<SplitRecord>{&SplitRecord::tolerance}},
    {"ExtrapolMode", &SplitRecord::extrapolMode},
    {"ErrorForClosedWireWithSingleVertex", &SplitRecord::errorForClosedWire}};
constexpr VyrOption<SplitRecord> kAfterCells[] = {{"SelectedCellsByLayDownMode", &SplitRecord::byLayDown, 3}};

}  // namespace

// These rows point straight into the options of the operator, so WriteInput needs no copy of them
// in SplitRecord.
const VyrOption<VyrExtHybSplit::Options> VyrExtHybSplit::kOptions[] = {
    {"SingleExtrapolMode", &Options::extrapolatesEachWire, 4},
    {"KeepHalfSpaceMode", &Options::keepsHalfSpace, 4},
    {"", &Options::lyingOnLinksKept, 5}};

void VyrExtHybSplit::ReadInputBodies(VyrListPtrVyrBody& first, VyrListPtrVyrBody& second) {
  first.RemoveAll();
  second.RemoveAll();
  if (bodyToSplit_) first.Append(bodyToSplit_);
  if (splittingBody_) second.Append(splittingBody_);
}

// Declares bodies in the order in which Load takes them: body, splitting body, support, cutting
// body. The selected cells follow, since a record that names them depends on them as well.
void VyrExtHybSplit::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(bodyToSplit_, VyrTopCheckJournalInputBody);
  AddInputBody(splittingBody_, VyrTopCheckJournalInputObject);
  if (bodySupport_) AddInputBody(bodySupport_, VyrTopCheckJournalInputObject);
  AddInputBody(inputCuttingBody_, VyrTopCheckJournalInputObject);
  VyrListPtrVyrCell removed, chosen;
  GetSelectedCells(removed, chosen);
  // Both lists are local, so merging them leaves the selection of the operator as it is.
  chosen.Append(removed);
  for (VyrCell* const cell : chosen) AddInputObject(cell, VyrTopCheckJournalInputObject);
  VyrExtHybBoolean::RequireDefinitionOfInputAndOutputObjects();
}

void VyrExtHybSplit::WriteInput(VyrKroStream& stream) {
  SplitRecord values;
  values.kind = GetVyrHybSplitType();
  values.side = sideToKeep_;
  values.keepConfusion = GetKeepConfusion();
  values.withSupport = bodySupport_ != nullptr;
  values.withCuttingBody = inputCuttingBody_ != nullptr;
  values.tolerance = GetTolSplit();
  // The flag has opposite senses. On a support true means that extrapolation is on; for the other
  // kinds true stands for NO_EXTRAPOLATION, so a split by side with TANGENT_DIRECTION writes
  // false.
  values.extrapolMode = values.kind == kOnSupport ? GetExtrapolMode() != 0 : extrapolationMode_ == NO_EXTRAPOLATION;
  values.errorForClosedWire = options_.refusesSingleVertex;
  values.byLayDown = static_cast<short>(GetSelectedCellsByLayDownMode());

  Redefinition();
  VyrExtTopOperator::WriteInput(stream);
  VyrRecordWriter record(stream, kSplitVersion);
  stream.OpenFactoryForWrite(GetFactory());
  record.Write(values, kBeforeCells);
  VyrListPtrVyrCell removed, kept;
  GetSelectedCells(removed, kept);
  // Kept cells are written before removed ones, although GetSelectedCells gives them the other way
  // round. Load relies on this order.
  stream.WriteLinkedObjects(VyrListPtrVyrGeometry(kept), "Keep Cells");
  stream.WriteLinkedObjects(VyrListPtrVyrGeometry(removed), "Remove Cells");
  record.Write(values, kAfterCells);
  record.Write(options_, kOptions);
  stream.CloseFactoryForWrite(GetFactory());
}

// Reads a record back in the order of WriteInput, takes the bodies, lets the recorded kind choose
// the factory function and then sets the options.
VyrHybSplit* VyrExtHybSplit::Load(VyrKroStream& stream, short, short) {
  VyrRecordReader record(stream, kSplitVersion);
  if (!record.IsSound()) return record.GiveUp();
  VyrGeoFactory* const factory = record.GetFactory();
  SplitRecord values;
  Options options;
  stream.OpenFactoryForRead(factory);
  record.Read(values, kBeforeCells);
  VyrListPtrVyrCell kept, removed;
  // Version 1 has no lists of cells. Trying to read them there would consume what follows.
  if (record.GetVersion() >= 2) {
    kept = record.ReadObjects<VyrCell>("Keep Cells");
    removed = record.ReadObjects<VyrCell>("Remove Cells");
  }
  record.Read(values, kAfterCells);
  record.Read(options, kOptions);
  stream.CloseFactoryForRead(factory);

  auto* const body = record.TakeInput<VyrBody>();
  auto* const splitting = record.TakeConsulted<VyrBody>();
  auto* const support = values.withSupport ? record.TakeConsulted<VyrBody>() : nullptr;
  // The flag decides whether a cutting body is there at all, and the older one whether it counts
  // as input or as consulted.
  auto* const cutting = !values.withCuttingBody     ? nullptr
                        : values.cuttingBodyIsInput ? record.TakeInput<VyrBody>()
                                                    : record.TakeConsulted<VyrBody>();
  // Before version 4 the cutting body was made ahead of the operator.
  record.Expect(values.kind != kBySide || cutting || record.GetVersion() >= 4);
  if (!record.IsSound()) return record.GiveUp();

  std::unique_ptr<VyrHybSplit> front;
  // The factory function takes both values in one number: side -1 stays -1 if coincident parts are
  // kept and becomes -2 if not. Only the split by side uses it; the one on a support gets the
  // plain side.
  const auto side = static_cast<short>(values.keepConfusion ? values.side : 2 * values.side);
  // An unknown kind creates nothing, and the test below then gives the record up.
  switch (values.kind) {
    case kBySide:
      front.reset(VyrCreateTopSplit(factory, record.GetTopData(), body, side, splitting, cutting));
      break;
    case kOnSupport:
      front.reset(VyrCreateTopSplitOnSupport(factory, record.GetTopData(), body, values.side, splitting, support));
      break;
    case kByCells:
      front.reset(VyrCreateTopSplit(factory, record.GetTopData(), body, splitting, cutting));
      break;
  }
  if (!front) return record.GiveUp();
  // This cast is not checked at run time, so each factory function in the switch must build a
  // VyrExtHybSplit.
  auto& extension = static_cast<VyrExtHybSplit&>(*front->GetExtensible());
  // Replaces all options at once, so it must come before the setters. The refusal of a single
  // vertex is not in kOptions; set earlier, it would be overwritten here.
  extension.options_ = options;
  if (values.kind == kOnSupport) {
    front->SetExtrapolMode(values.extrapolMode);
  } else {
    // Undoes the reversed flag of WriteInput: true gives NO_EXTRAPOLATION and false gives
    // TANGENT_DIRECTION.
    extension.SetExtrapolHybMode(values.extrapolMode ? NO_EXTRAPOLATION : TANGENT_DIRECTION);
    extension.SetTolSplit(values.tolerance);
  }
  if (values.kind == kByCells) {
    // The mode goes first, because it decides whether cells from outside the body to split can be
    // resolved when they are selected.
    front->SetSelectedCellsByLayDownMode(values.byLayDown);
    // With two empty lists nothing is selected, and the operator stays as it was created.
    if (kept.Size() || removed.Size()) front->SetSelectedCells(removed, kept);
  }
  front->SetCheckReport(0);
  front->SetTolerance(values.tolerance);
  front->SetThrowErrorForClosedWireWithSingleVertex(values.errorForClosedWire);
  return record.Finish(std::move(front));
}

// ---- Dump

namespace {

const char* GetText(VyrHybExtrapolationMode mode) {
  // There are two texts only: a mode other than TANGENT_DIRECTION prints as NO_EXTRAPOLATION.
  return mode == TANGENT_DIRECTION ? "TANGENT_DIRECTION" : "NO_EXTRAPOLATION";
}

}  // namespace

void VyrExtHybSplit::Dump(VyrKroOutput& out) {
  VyrExtTopOperator::Dump(out);
  VyrListPtrVyrCell removed, kept;
  GetSelectedCells(removed, kept);
  // A split by cells has no side to print, since its choice rests on the two lists.
  if (GetVyrHybSplitType() == kByCells) {
    out << "KeepRemove";
  } else {
    out << " with SideToKeep = " << sideToKeep_ << ", KeepConfusion = " << ToText(GetKeepConfusion() != 0);
  }
  out << "\n\n";
  if (GetSelectedCellsByLayDownMode()) out << " Selected Cells by LayDown Available \n";
  out << "   ThrowErrorForClosedWireWithSingleVertexMode=" << ToText(options_.refusesSingleVertex)
      << "\n Tolerance of the geometrically coincident elements = " << GetTolSplit()
      << "\n   ExtrapolMode=" << GetText(GetModeInForce())
      << "\n   SingleExtrapolMode=" << ToText(options_.extrapolatesEachWire)
      << "\n    KeepHalfSpaceMode=" << ToText(options_.keepsHalfSpace) << "\n Number of Cells To Keep = " << kept.Size()
      << "\n Number of Cells To Remove = " << removed.Size() << "\n\n";
  if (cuttingBody_) out << " Cutting Body = " << GetPersistentTagOf(cuttingBody_) << "\n";
  if (bodySupport_) out << " Support Body = " << GetPersistentTagOf(bodySupport_) << "\n";
  out << "\n";
  DumpScenario(out, removed, kept);
}

// Brings both ways of storing the mode to one enumeration, so that the dump need not tell the
// kinds apart. On a support the on/off flag counts and extrapolationMode_ is not read.
VyrHybExtrapolationMode VyrExtHybSplit::GetModeInForce() {
  if (GetVyrHybSplitType() != kOnSupport) return extrapolationMode_;
  return GetExtrapolMode() ? TANGENT_DIRECTION : NO_EXTRAPOLATION;
}

// The source of a test that repeats this run.
void VyrExtHybSplit::DumpScenario(VyrKroOutput& out, const VyrListPtrVyrCell& removed, const VyrListPtrVyrCell& kept) {
  constexpr char kLine[] = "//--------------------------------------------------\n";
  const short kind = GetVyrHybSplitType();
  const double tolerance = GetTolSplit();
  // A target body without domains counts as no result, and null is passed on for its tag.
  const bool hasResult = GetTargetBody() && GetTargetBody()->GetNbDomains() > 0;
  out << kLine << "if ( S = Manager->CreateRqlScenario( \"XXX\", \"XXX" << VyrCX_NKro::kFileExtension << "\" ) )\n"
      << kLine << "{\n  START_Yrk;\n\n  VyrBody *BodyToCut = S->GetBodyFromTag(" << GetPersistentTagOf(bodyToSplit_)
      << ");\n  VyrBody *SplittingBody = S->GetBodyFromTag(" << GetPersistentTagOf(splittingBody_) << ");\n";
  if (kind == kOnSupport)
    out << "  VyrBody *Support = S->GetBodyFromTag(" << GetPersistentTagOf(bodySupport_) << ");\n";
  out << "\n  VyrBody *Result = S->GetBodyFromTag(" << GetPersistentTagOf(hasResult ? GetTargetBody() : nullptr)
      << ");\n";
  if (kind == kByCells) {
    out << "  VyrLISTP(VyrCell) ListCellsToKeep;\n  VyrLISTP(VyrCell) ListCellsToRemove;\n";
    // The helper variable is declared only if a list has cells to assign to it, so the printed
    // test has no unused variable.
    if (kept.Size() || removed.Size()) out << "  VyrCell *SelectingCell = 0;\n";
    DumpChoice(out, kept, "= (VyrCell *)S->", ");", "ListCellsToKeep");
    DumpChoice(out, removed, "= (VyrCell *)S->", ");", "ListCellsToRemove");
  }
  out << "\n  // ------------\n  // Result attendu\n  YrkRqlResultBody aResult;\n  aResult.SetExpectedResult(Result);\n"
         "  S->SetExpectedResult(&aResult);\n\n  // ------------\n  // Split\n  Operator = ";
  // Reduces the side to its sign, so 2 prints as 1 and -2 as -1.
  const int side = sideToKeep_ > 0 ? 1 : sideToKeep_ < 0 ? -1 : 0;
  if (kind == kByCells) {
    // Dimension 2 and above takes the shell function. A missing body falls to the wire function.
    const bool isShell = bodyToSplit_ && bodyToSplit_->GetDimension() > 1;
    out << (isShell ? "CreateTopSplitShellWithKeepRemove" : "CreateTopSplitWireWithKeepRemove")
        << "(Manager,BodyToCut,SplittingBody); \n";
  } else if (kind == kOnSupport) {
    out << " int Side=" << side << " ; \nCreateSplitOnSupport( Manager, BodyToCut, SplittingBody, Side, Support);\n";
  } else {
    // The names run against the sign: a negative side, where the normal points to, prints as
    // positive, and a positive one as negative. Side 0 prints no side at all.
    out << "CreateSplitShell(Manager,BodyToCut,SplittingBody, "
        << (side < 0   ? " POSITIVE_POSITIVE_SIDE, "
            : side > 0 ? " NEGATIVE_POSITIVE_SIDE, "
                       : "")
        << " " << GetText(GetModeInForce()) << "); \n";
  }
  out << "  if (Operator != NULL)\n  {\n";
  if (kind == kByCells) {
    out << " int iCells=1;\n if (Operator != NULL) Operator->SetCellsMode (iCells );\n"
           " if (Operator != NULL) Operator->SetSelectedCellsByLayDownMode("
        << GetSelectedCellsByLayDownMode()
        << ");\n if (Operator != NULL) Operator->SetSelectedCells(ListCellsToRemove,ListCellsToKeep); \n"
           " if (Operator != NULL) Operator->SetThrowErrorForClosedWireWithSingleVertex("
        << options_.refusesSingleVertex << ");\n";
  }
  // The constructor starts from the resolution, so a tolerance that does not exceed it needs no
  // line in the test.
  if (GetFactory() && tolerance > GetFactory()->GetResolution()) {
    out << "      Operator->SetTolerantLayDown( " << tolerance << ");\n";
  }
  if (kind == kOnSupport && GetExtrapolMode()) out << "    Operator->SetExtrapolMode(1);\n";
  if (options_.extrapolatesEachWire) out << "    Operator->SetSingleExtrapolMode(TRUE);\n";
  if (options_.keepsHalfSpace) out << "    Operator->SetSemiEspaceMode(TRUE);\n";
  const int level = GetKroLevel(GetSoftwareConfiguration(), "");
  // The level is written only if this run used a lower one than GetHqtKroLevel gives, so that the
  // test repeats the behaviour of the run.
  if (GetHqtKroLevel() > level) out << "    Operator->SetLevelToReplay(" << level << ");\n";
  out << "  }\n\n  // -----------------------\n\n  S->SetYrkRqlOperator(Operator);\n  Manager->Run(S);\n"
         "  delete Operator;\n  END_Yrk;\n}\n";
}

namespace {
constexpr auto* kLoadSplit = &VyrLoadAs<VyrExtHybSplit::Load>;
// Three ids lead to one loader, because the kind stored in the record, not the id, picks the
// factory function. The ids must match those in existing records.
const VyrEntryPoint loadSplitShell(kVyrLibraryName, "VyrLoadSplitShell", kLoadSplit);
const VyrEntryPoint loadSplitWire(kVyrLibraryName, "VyrLoadSplitWire", kLoadSplit);
const VyrEntryPoint loadSplitWireOnSupport(kVyrLibraryName, "VyrLoadSplitWireOnSupport", kLoadSplit);
}  // namespace
