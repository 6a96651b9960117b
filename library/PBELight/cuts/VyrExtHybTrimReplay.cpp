// Inputs, record, replay and dump of the trims.
#include "CutRecords.h"
#include "HybridFactories.h"
#include "VyrBody.h"
#include "VyrCX_NKro.h"
#include "VyrEntryPoint.h"
#include "VyrGeoFactory.h"
#include "VyrHybTrim.h"
#include "VyrHybTrimShell.h"
#include "VyrHybTrimWire.h"
#include "VyrHybTrimWireOnSupport.h"
#include "VyrKroOutput.h"
#include "VyrKroStream.h"
#include "VyrLibraryName.h"
#include "VyrRecordReader.h"
#include "VyrRecordWriter.h"
#include "VyrReplay.h"
#include "VyrTopCheckJournal.h"

namespace {

// These numbers also steer the replay: Load sends a shell record whose version equals kWireVersion
// to LoadOlderShells. Raising the wire version alone would therefore change how shell records are
// read.
constexpr short kShellVersion = 7, kWireVersion = 6;
constexpr short kBlockVersion = 1;

// Records of shells before the newest one.
struct OlderShellRecord {
  // These values hold for a field until the record sets it. The two tables below name the fields
  // that LoadOlderShells reads before and after the lists of cells.
  short freezeMode = 1, checkReport = 1, allCellsReport = 0;
  double tolerance = 0, tolTrim = 0;
  int extrapolMode = 0, tangentDesign = 0, nbKept = 0, nbRemoved = 0;
  int byLayDown = 0, wirePositionning = 0, keepRemove = 0, simplifyMode = 0, errorForClosedWire = 1;
  short simplifiesCurves = 0, side1 = 0, side2 = 0, extrapolation = 0;
  bool keepConfusion = true, sewing = false, withCuttingBody = false;
};
using Shells = OlderShellRecord;
// The tables follow the layout of the record, so an entry moved or dropped would put later values
// into the wrong fields. Lengths are wrapped in VyrLength, and LoadOlderShells applies no scale
// ratio of its own to them, unlike Load.
constexpr VyrOption<Shells> kShellsBeforeCells[] = {
    {"FreezeMode", &Shells::freezeMode},     {"Tolerance", VyrLength<Shells>{&Shells::tolerance}},
    {"CheckReport", &Shells::checkReport},   {"AllCellsReport", &Shells::allCellsReport},
    {"ExtrapolMode", &Shells::extrapolMode}, {"WarningOnTangentDesign", &Shells::tangentDesign}};
constexpr VyrOption<Shells> kShellsAfterCells[] = {
    {"SelectedCellsByLayDownMode", &Shells::byLayDown},
    {"WirePositionningMode", &Shells::wirePositionning},
    {"ECSimplificationAuthorized", &Shells::simplifiesCurves},
    {"KeepConfusion", &Shells::keepConfusion},
    {"SewingSelection", &Shells::sewing},
    {"KeepRemoveActive", &Shells::keepRemove},
    {"WithUserCuttingBody", &Shells::withCuttingBody},
    {"SimplifyMode", &Shells::simplifyMode},
    {"ErrorForClosedWireWithSingleVertexMode", &Shells::errorForClosedWire},
    {"TolTrim", VyrLength<Shells>{&Shells::tolTrim}},
    {"SideToKeep1", &Shells::side1},
    {"SideToKeep2", &Shells::side2},
    {"ExtrapolHybMode", &Shells::extrapolation}};

// The first records, of all trims.
struct OldRecord {
  // The kind decides which factory function LoadOlder calls, and the three flags on support and
  // cutting body decide which bodies it takes from the record beyond the two operands.
  short kind = kBySide, side1 = 0, side2 = 0;
  bool keepConfusion = true, withSupport = false, withCuttingBody = false, cuttingBodyIsInput = false;
  double tolerance = 0;
  bool extrapolMode = false, simplifyMode = false, errorForClosedWire = true;
  short byLayDown = 0;
};
constexpr VyrOption<OldRecord> kOldBeforeCells[] = {
    {"iType", &OldRecord::kind},
    {"Side1ToKeep", &OldRecord::side1},
    {"Side2ToKeep", &OldRecord::side2},
    {"KeepConfusion", &OldRecord::keepConfusion, 4},
    {"withBodySupport", &OldRecord::withSupport},
    {"withCuttingBody", &OldRecord::withCuttingBody},
    {"CuttingBodyInCopy", &OldRecord::cuttingBodyIsInput},
    {"ToleranceConfusion", VyrLength<OldRecord>{&OldRecord::tolerance}},
    {"ExtrapolMode", &OldRecord::extrapolMode},
    {"SimplifyMode", &OldRecord::simplifyMode},
    {"ErrorForClosedWireWithSingleVertex", &OldRecord::errorForClosedWire, 5}};
constexpr VyrOption<OldRecord> kOldAfterCells[] = {{"SelectedCellsByLayDownMode", &OldRecord::byLayDown, 3}};

// The cast is unchecked, so the front must hold an extension derived from VyrExtHybTrim, as those
// made by the trim factories in the loaders do.
VyrExtHybTrim& GetExtension(VyrHybTrim& front) {
  return static_cast<VyrExtHybTrim&>(*front.GetExtensible());
}

}  // namespace

// One table serves both WriteNonBodyInputs and ReadNonBodyInputs, which keeps the two in step; a
// changed entry changes the block and makes older blocks unreadable unless their version is told
// apart. The tolerance is a plain entry here, which is why Load scales it after reading.
const VyrOption<VyrExtHybTrim::Options> VyrExtHybTrim::kOptions[] = {
    {"", &Options::simplifyMode}, {"", &Options::errorForClosedWire}, {"", &Options::tolerance}, {"", &Options::side1},
    {"", &Options::side2},        {"", &Options::extrapolation}};

// ---- Record

void VyrExtHybTrim::RequireDefinitionOfInputAndOutputObjects() {
  for (VyrBody* const body : {body1ToCut_, body2ToCut_}) AddInputBody(body, VyrTopCheckJournalInputBody);
  for (VyrBody* const body : {bodySupport_, userCuttingBody_}) {
    if (body) AddInputBody(body, VyrTopCheckJournalInputObject);
  }
  // The list of removed cells comes first in GetSelectedCells. Both lists have the same type, so
  // swapped arguments would compile unnoticed. Here the order has no effect on which cells are
  // declared, since kept and removed ones are joined and both count as inputs.
  VyrListPtrVyrCell removed, chosen;
  GetSelectedCells(removed, chosen);
  chosen.Append(removed);
  for (VyrCell* const cell : chosen) AddInputObject(cell, VyrTopCheckJournalInputObject);
  VyrExtHybBoolean::RequireDefinitionOfInputAndOutputObjects();
}

// Load reads the three bodies back in the order written here, then the options. The third place
// holds the cutting body or the support, depending on the kind of trim, and may be null: Load
// demands only the first two.
void VyrExtHybTrim::WriteTrim(VyrKroStream& stream, short version, VyrBody* thirdBody) {
  Redefinition();
  VyrExtTopOperator::WriteInput(stream);
  const VyrRecordWriter record(stream, version);
  stream.OpenFactoryForWrite(GetFactory());
  for (VyrBody* const body : {body1ToCut_, body2ToCut_, thirdBody}) stream.WriteObject(body);
  stream.CloseFactoryForWrite(GetFactory());
  WriteNonBodyInputs(stream);
}

void VyrExtHybTrim::WriteNonBodyInputs(VyrKroStream& stream) {
  // The version goes out twice because ReadNonBodyInputs reads it in a loop of two. Writing it
  // once would shift all that follows by one short.
  stream.WriteShort(kBlockVersion);
  stream.WriteShort(kBlockVersion);
  VyrExtHybBoolean::WriteNonBodyInputs(stream);
  VyrWriteOptions(stream, options_, kOptions);
}

void VyrExtHybTrim::ReadNonBodyInputs(VyrKroStream& stream) {
  short version = 0;
  for (int i = 0; i < 2; ++i) {
    stream.ReadShort(version);
    if (version < 1 || version > kBlockVersion) VyrKronull();
  }
  VyrExtHybBoolean::ReadNonBodyInputs(stream);
  // Kept so that an extrapolation outside the two known values does not stay in the options: if
  // VyrKronull returns, the value from before the read is put back.
  const short extrapolation = options_.extrapolation;
  VyrReadOptions(stream, options_, kOptions, version);
  if (options_.extrapolation == NO_EXTRAPOLATION || options_.extrapolation == TANGENT_DIRECTION) return;
  VyrKronull();
  options_.extrapolation = extrapolation;
}

void VyrHybTrimShell::WriteInput(VyrKroStream& stream) {
  WriteTrim(stream, kShellVersion, userCuttingBody_);
}
void VyrHybTrimWire::WriteInput(VyrKroStream& stream) {
  WriteTrim(stream, kWireVersion, userCuttingBody_);
}
void VyrHybTrimWireOnSupport::WriteInput(VyrKroStream& stream) {
  // The support takes the third place here, where the other two trims write the cutting body. The
  // constructor of this trim gets it back from Load in that same place.
  WriteTrim(stream, kWireVersion, bodySupport_);
}

// ---- Replay

template <class Trim>
VyrHybTrim* VyrExtHybTrim::Load(VyrKroStream& stream, short, short) {
  // Shells of version 7 and wires of version 6 are read right here. Shells of version 6 go to
  // LoadOlderShells, and anything lower, of shells or wires, goes to LoadOlder.
  constexpr bool isOfShells = std::is_same_v<Trim, VyrHybTrimShell>;
  constexpr short kNewest = isOfShells ? kShellVersion : kWireVersion;
  VyrRecordReader record(stream, kNewest);
  if (!record.IsSound()) return record.GiveUp();
  // This test has to come before the next one: version 6 is also below the newest version of
  // shells, so LoadOlder would otherwise take a record laid out differently.
  if (record.GetVersion() == kWireVersion && isOfShells) return LoadOlderShells(record);
  if (record.GetVersion() < kNewest) return LoadOlder(record);
  stream.OpenFactoryForRead(record.GetFactory());
  auto* const body1 = record.ReadObject<VyrBody>();
  auto* const body2 = record.ReadObject<VyrBody>();
  auto* const third = record.ReadObject<VyrBody>();
  stream.CloseFactoryForRead(record.GetFactory());
  record.Expect(body1 && body2);
  if (!record.IsSound()) return record.GiveUp();

  auto* const extension = new Trim(record.GetFactory(), record.GetTopData(), body1, body2, third);
  // From here on the front is held by a unique_ptr, so it is destroyed if reading the options
  // throws; Finish takes it over at the end.
  std::unique_ptr<VyrHybTrim> front(VyrNewHybTrim(record.GetFactory(), record.GetTopData(), extension));
  extension->ReadNonBodyInputs(stream);
  // Scaling must follow the read, which overwrites both values. With a ratio of 1000 a stored
  // tolerance of 0.001 becomes 1.
  extension->SetTolerance(extension->GetTolerance() * record.GetScaleRatio());
  extension->SetTolTrim(extension->GetTolTrim() * record.GetScaleRatio());
  return record.Finish(std::move(front));
}

VyrHybTrim* VyrExtHybTrim::LoadOlderShells(VyrRecordReader& record) {
  Shells values;
  record.GetStream().OpenFactoryForRead(record.GetFactory());
  record.Read(values, kShellsBeforeCells);
  // Both counts stand ahead of both lists, and the declaration reads them from left to right, so
  // the kept count must stay first.
  const int nbKept = record.ReadCount("NbKeepCells"), nbRemoved = record.ReadCount("NbRemoveCells");
  VyrListPtrVyrCell kept, removed;
  // The loops test the record before each tag, so a wrong count ends at the first failed read and
  // does not run on to its full number.
  for (int i = 0; record.IsSound() && i < nbKept; ++i) kept.Append(record.ReadTag<VyrCell>());
  for (int i = 0; record.IsSound() && i < nbRemoved; ++i) removed.Append(record.ReadTag<VyrCell>());
  record.Read(values, kShellsAfterCells);
  record.GetStream().CloseFactoryForRead(record.GetFactory());
  // The operands are taken in turn, first body 1, then body 2. The cutting body counts as
  // consulted and not as an input, so exactly two inputs are expected below.
  auto* const body1 = record.TakeInput<VyrBody>();
  auto* const body2 = record.TakeInput<VyrBody>();
  auto* const cutting = values.withCuttingBody ? record.TakeConsulted<VyrBody>() : nullptr;
  record.Expect(record.GetInputs().Size() == 2);
  // Checked while the value is still a plain number, because it is cast to the enumeration further
  // down without another test.
  record.Expect(values.extrapolation == NO_EXTRAPOLATION || values.extrapolation == TANGENT_DIRECTION);
  if (!record.IsSound()) return record.GiveUp();

  std::unique_ptr<VyrHybTrim> front(VyrCreateTopTrim(record.GetFactory(), record.GetTopData(), body1, body2, cutting));
  if (!front) return record.GiveUp();
  VyrExtHybTrim& extension = GetExtension(*front);
  extension.SetTolerance(values.tolerance);
  extension.SetCheckReport(values.checkReport);
  extension.SetAllCellsReport(values.allCellsReport);
  extension.SetExtrapolMode(values.extrapolMode);
  extension.SetWarningOnTangentDesign(values.tangentDesign);
  // The lay down mode is set ahead of the cells, because GetCellVsKeepRemoveAndLayDown turns down
  // a cell from outside the operands while the mode is off. Removed cells are passed first, kept
  // ones second.
  extension.SetSelectedCellsByLayDownMode(values.byLayDown);
  if (kept.Size() || removed.Size()) extension.SetSelectedCells(removed, kept);
  extension.SetWirePositionningMode(values.wirePositionning);
  extension.SetIsECSimplificationAuthorized(values.simplifiesCurves);
  extension.SetKeepConfusion(values.keepConfusion);
  extension.SetSewingSelection(values.sewing);
  extension.SetKeepRemoveActive(values.keepRemove);
  extension.SetSimplifyMode(values.simplifyMode);
  extension.SetThrowErrorForClosedWireWithSingleVertex(values.errorForClosedWire);
  extension.SetTolTrim(values.tolTrim);
  extension.SetSideToKeep1(values.side1);
  extension.SetSideToKeep2(values.side2);
  extension.SetExtrapolHybMode(static_cast<VyrHybExtrapolationMode>(values.extrapolation));
  return record.Finish(std::move(front));
}

VyrHybTrim* VyrExtHybTrim::LoadOlder(VyrRecordReader& record) {
  OldRecord values;
  record.GetStream().OpenFactoryForRead(record.GetFactory());
  record.Read(values, kOldBeforeCells);
  VyrListPtrVyrCell kept, removed;
  // Records of version 1 hold no lists of cells. From version 2 on the lists are read for each
  // kind of trim, although only kByCells uses them, since the fields after them could not be
  // reached otherwise.
  if (record.GetVersion() >= 2) {
    kept = record.ReadObjects<VyrCell>("Keep Cells");
    removed = record.ReadObjects<VyrCell>("Remove Cells");
  }
  record.Read(values, kOldAfterCells);
  record.GetStream().CloseFactoryForRead(record.GetFactory());
  auto* const body1 = record.TakeInput<VyrBody>();
  auto* const body2 = record.TakeInput<VyrBody>();
  auto* const support = values.withSupport ? record.TakeConsulted<VyrBody>() : nullptr;
  // A cutting body stored as an input is the third one, after both operands, so it must be taken
  // after them. Otherwise it comes from the consulted bodies, behind the support if there is one.
  auto* const cutting = !values.withCuttingBody     ? nullptr
                        : values.cuttingBodyIsInput ? record.TakeInput<VyrBody>()
                                                    : record.TakeConsulted<VyrBody>();
  // Before version 5 the cutting body was made ahead of the operator.
  record.Expect(values.kind != kBySide || cutting || record.GetVersion() >= 5);
  if (!record.IsSound()) return record.GiveUp();

  std::unique_ptr<VyrHybTrim> front;
  // Without confusion the side is doubled, so -1 becomes -2 and 1 becomes 2. This is the same
  // coding that GetSideText tells apart. Trims on a support get their sides as stored.
  const auto getSide = [&](short side) { return static_cast<short>(values.keepConfusion ? side : 2 * side); };
  // A kind outside these three leaves the front empty, and the test after the switch then gives up
  // the record.
  switch (values.kind) {
    case kBySide:
      front.reset(VyrCreateTopTrim(record.GetFactory(), record.GetTopData(), body1, getSide(values.side1), body2,
                                   getSide(values.side2), cutting));
      break;
    case kOnSupport:
      front.reset(VyrCreateTopTrimOnSupport(record.GetFactory(), record.GetTopData(), body1, values.side1, body2,
                                            values.side2, support));
      break;
    case kByCells:
      front.reset(VyrCreateTopTrim(record.GetFactory(), record.GetTopData(), body1, body2, cutting));
      break;
  }
  if (!front) return record.GiveUp();
  VyrExtHybTrim& extension = GetExtension(*front);
  if (values.kind == kBySide && !cutting) {
    extension.SetExtrapolHybMode(values.extrapolMode ? NO_EXTRAPOLATION : TANGENT_DIRECTION);
    extension.SetTolTrim(values.tolerance);
  }
  if (values.kind == kByCells) {
    front->SetSelectedCellsByLayDownMode(values.byLayDown);
    if (kept.Size() || removed.Size()) front->SetSelectedCells(removed, kept);
  }
  // These records have no field for the check of the report, so it is set to 0 explicitly and does
  // not depend on what the factory function chose.
  front->SetCheckReport(0);
  front->SetTolerance(values.tolerance);
  front->SetExtrapolMode(values.extrapolMode);
  front->SetSimplifyMode(values.simplifyMode);
  extension.SetThrowErrorForClosedWireWithSingleVertex(values.errorForClosedWire);
  return record.Finish(std::move(front));
}

// ---- Dump

namespace {

// Each text brings its own blanks and comma, so DumpScenario can print both sides one after the
// other as arguments. A side of 0 or any other value gives an empty text.
const char* GetSideText(short side) {
  switch (side) {
    case -2:
      return " POSITIVE_POSITIVE_SIDE_NO_CONFUSION, ";
    case -1:
      return " POSITIVE_POSITIVE_SIDE, ";
    case 1:
      return " NEGATIVE_POSITIVE_SIDE, ";
    case 2:
      return " NEGATIVE_POSITIVE_SIDE_NO_CONFUSION, ";
  }
  return "";
}

}  // namespace

void VyrExtHybTrim::Dump(VyrKroOutput& out) {
  VyrExtTopOperator::Dump(out);
  VyrListPtrVyrCell removed, kept;
  GetSelectedCells(removed, kept);
  if (GetVyrHybTrimType() == kByCells) {
    out << "KeepRemove";
  } else {
    out << " KeepConfusion = " << ToText(GetKeepConfusion() == 1);
  }
  out << "\n\n";
  if (GetSelectedCellsByLayDownMode()) out << " Selected Cells by LayDown Available \n";
  // The larger of the two tolerances is shown, as in DumpScenario: with 0 for the trim and 0.001
  // for the operator this prints 0.001.
  out << " Tolerance of the geometrically coincident elements = " << std::max(GetTolTrim(), GetTolerance())
      << "\n   ExtrapolMode=" << (GetExtrapolHybMode() == TANGENT_DIRECTION ? "TANGENT_DIRECTION" : "NO_EXTRAPOLATION")
      << "\n   SimplifyMode=" << ToText(GetSimplifyMode() != 0) << "\n Number of Cells To Keep = " << kept.Size()
      << "\n Number of Cells To Remove = " << removed.Size() << "\n\n";
  if (bodySupport_) out << " Support Body = " << GetPersistentTagOf(bodySupport_) << "\n\n";
  if (userCuttingBody_) out << " Cutting Body = " << GetPersistentTagOf(userCuttingBody_) << "\n\n";
  DumpScenario(out, removed, kept);
}

// The source of a test that repeats this run.
void VyrExtHybTrim::DumpScenario(VyrKroOutput& out, const VyrListPtrVyrCell& removed, const VyrListPtrVyrCell& kept) {
  constexpr char kLine[] = "//--------------------------------------------------\n";
  const short kind = GetVyrHybTrimType();
  // A target body without domains counts as no result, and a null body is then passed on for the
  // tag.
  const bool hasResult = GetTargetBody() && GetTargetBody()->GetNbDomains() > 0;
  // The printed names, such as BodyToTrim, TrimmingBody, Support and Result, are used again by
  // later parts of the text. Renaming one means changing each place that prints it, or the printed
  // source will not compile.
  out << kLine << "if ( S = Manager->CreateRqlScenario( \"XXX\", \"XXX" << VyrCX_NKro::kFileExtension << "\" ) )\n"
      << kLine << "{\n  START_Yrk;\n\n  VyrBody * BodyToTrim     = S->GetBodyFromTag("
      << GetPersistentTagOf(body1ToCut_) << ");\n  VyrBody * TrimmingBody = S->GetBodyFromTag("
      << GetPersistentTagOf(body2ToCut_) << ");\n";
  if (kind == kOnSupport) {
    out << " short Side1 = " << GetSideToKeep1() << ";\n short Side2  = " << GetSideToKeep2()
        << ";\n\n\n  VyrBody *Support = S->GetBodyFromTag(" << GetPersistentTagOf(bodySupport_) << ");\n";
  }
  out << "\n  VyrBody *Result = S->GetBodyFromTag(" << GetPersistentTagOf(hasResult ? GetTargetBody() : nullptr)
      << ");\n";
  if (kind == kByCells) {
    out << "  VyrLISTP(VyrCell) ListCellsToKeep;\n  VyrLISTP(VyrCell) ListCellsToRemove;\n";
    // The helper variable is declared only when at least one cell was chosen, so a scenario with
    // empty lists has no unused variable.
    if (kept.Size() || removed.Size()) out << "  VyrCell *SelectingCell = 0;\n";
    DumpChoice(out, kept, "= (VyrCell *)S->", ");", "ListCellsToKeep");
    DumpChoice(out, removed, "=(VyrCell *) S->", " );", "ListCellsToRemove");
  }
  out << "\n  // ------------\n  // Result attendu\n  YrkRqlResultBody aResult;\n  aResult.SetExpectedResult(Result);\n"
         "  S->SetExpectedResult(&aResult);\n\n  // ------------\n  // Trim\n   YrkRqlTrimOperator *  Operator = ";
  if (kind == kByCells) {
    out << "CreateTopTrimShellWithKeepRemove(Manager,BodyToTrim,TrimmingBody); \n int iCells=1;\n"
           " if (Operator != NULL) Operator->SetCellsMode (iCells );\n"
           " if (Operator != NULL) Operator->SetSelectedCells(ListCellsToRemove,ListCellsToKeep); \n";
  } else if (kind == kOnSupport) {
    out << "CreateTrimOnSupport( Manager, BodyToTrim,Side1,TrimmingBody, Side2, Support);\n";
  } else {
    out << "CreateTrimShell(Manager,BodyToTrim,TrimmingBody, " << GetSideText(GetSideToKeep1())
        << GetSideText(GetSideToKeep2())
        << (GetExtrapolHybMode() == TANGENT_DIRECTION ? " TANGENT_DIRECTION); \n" : " NO_EXTRAPOLATION); \n");
  }
  out << "  if (Operator != NULL)\n  {\n";
  const double tolerance = std::max(GetTolTrim(), GetTolerance());
  // A tolerance equal to the resolution needs no line: with a resolution of 0.001, a tolerance of
  // 0.001 prints nothing and 0.01 prints the call. Without a factory there is nothing to compare
  // with, so the line is left out.
  if (GetFactory() && tolerance > GetFactory()->GetResolution()) {
    out << "    Operator->SetTolerantLayDown( " << tolerance << ");\n";
  }
  if (kind == kOnSupport && GetExtrapolMode()) out << "    Operator->SetExtrapolMode(1);\n";
  const int level = GetKroLevel(GetSoftwareConfiguration(), "");
  if (GetHqtKroLevel() > level) out << "    Operator->SetLevelToReplay(" << level << ");\n";
  out << "  }\n\n  // -----------------------\n\n  S->SetYrkRqlOperator(Operator);\n  Manager->Run(S);\n"
         "  delete Operator;\n  END_Yrk;\n}\n";
}

namespace {
// One loader for each class of trim. The class picks the newest version in Load and the type it
// creates, so each entry point must be tied to the class that wrote the record.
template <class Trim>
constexpr auto* kLoadTrim = &VyrLoadAs<VyrExtHybTrim::Load<Trim>>;
const VyrEntryPoint loadTrimShell(kVyrLibraryName, "VyrLoadTrimShell", kLoadTrim<VyrHybTrimShell>);
const VyrEntryPoint loadTrimWire(kVyrLibraryName, "VyrLoadTrimWire", kLoadTrim<VyrHybTrimWire>);
const VyrEntryPoint loadTrimWireOnSupport(kVyrLibraryName, "VyrLoadTrimWireOnSupport",
                                          kLoadTrim<VyrHybTrimWireOnSupport>);
}  // namespace
