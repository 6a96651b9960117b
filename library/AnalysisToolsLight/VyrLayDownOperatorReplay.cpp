// Record, replay and dumps of the lay-down.

#include <sstream>

#include "VyrBody.h"
#include "VyrEntryPoint.h"
#include "VyrGeoFactory.h"
#include "VyrKroOutput.h"
#include "VyrKronull.h"
#include "VyrLayDownOperator.h"
#include "VyrLibraryName.h"
#include "VyrQuillonLightFactory.h"
#include "VyrRecordReader.h"
#include "VyrRecordWriter.h"
#include "VyrReplay.h"

// The options as they stand in a record. The tolerance is there only when it is above the resolution.
struct VyrLayDownOperator::Record : Options {
  short hasTolerance = 0;
  double tolerance = 0;

  static constexpr short kVersion = 3;
  static constexpr VyrOption<Record> kHasTolerance[] = {{"SetTolerance", &Record::hasTolerance, 2}};
  static constexpr VyrOption<Record> kTolerance[] = {{"Tolerance", VyrLength{&Record::tolerance}, 2}};
  static constexpr VyrOption<Options> kOptions[] = {
      {"Simplification", &Options::simplifies, 2},   {"OldJournal", &Options::oldJournal, 2},
      {"CreateNotUsed", &Options::createNotUsed, 2}, {"RemoveArtefacts", &Options::removeArtefacts, 3},
      {"CheckReport", &Options::checkReport, 3},     {"SuppressFlattenDomain", &Options::suppressesFlattenDomain, 3}};
};

VyrExtKroReplay* VyrLayDownOperator::IsRecordable(short& major, short& minor) {
  major = 1;
  minor = 2;
  return new VyrQuillonLightFactory;
}

void VyrLayDownOperator::WriteInput(VyrKroStream& stream) {
  VyrTopOperator::WriteInput(stream);
  Record record{options_, tolerance_ > GetFactory()->GetResolution(), tolerance_};
  VyrRecordWriter writer(stream, Record::kVersion);
  writer.Write(record, Record::kHasTolerance);
  if (record.hasTolerance) writer.Write(record, Record::kTolerance);
  writer.Write<Options>(record, Record::kOptions);
}

VyrLayDownOperator* VyrLayDownOperator::Load(VyrKroStream& stream, short, short) {
  VyrRecordReader reader(stream, Record::kVersion);
  Record record;
  reader.Read(record, Record::kHasTolerance);
  if (record.hasTolerance) reader.Read(record, Record::kTolerance);
  reader.Read<Options>(record, Record::kOptions);
  auto* const wire = reader.TakeConsulted<VyrBody>();
  auto* const support = reader.TakeConsulted<VyrBody>();
  if (!reader.IsSound()) return reader.GiveUp();
  std::unique_ptr<VyrLayDownOperator> op(
      record.createNotUsed ? new VyrLayDownOperator(reader.GetFactory(), reader.GetTopData(), wire, support, 1)
                           : VyrCreateTopLayDown(reader.GetFactory(), reader.GetTopData(), wire, support));
  if (record.hasTolerance) op->SetTolerance(record.tolerance);
  op->SetRemoveArtefacts(record.removeArtefacts);
  op->options_ = record;
  return reader.Finish(std::move(op));
}

// ---- Output

namespace {

const char* GetLabel(VyrLayDownDiagnostic diagnostic) {
  switch (diagnostic) {
    case NoLayDown:
      return "NoLayDown";
    case BodyIsLyingOn:
      return "BodyIsLyingOn";
    case BodyHasBeenLaidDown:
      return "BodyHasBeenLaidDown";
    case BodyPartiallyLaid:
      return "BodyPartiallyLaid";
  }
  return "????";
}

const char* GetLabel(VyrLayDownAnalysis analysis) {
  switch (analysis) {
    case EmptyResult:
      return "EmptyResult";
    case AlreadyLyingOn:
      return "AlreadyLyingOn";
    case AfterComputationResultIsLayDown:
      return "AfterComputationResultIsLayDown";
    case TooMuchResultDomain:
      return "TooMuchResultDomain";
    case NotEnoughResultDomain:
      return "NotEnoughResultDomain";
    case DifferentExtremity:
      return "DifferentExtremity";
    case ExtremitiesOnSupportBoundary:
      break;
  }
  return "????";
}

void WriteLabels(VyrKroOutput& out, VyrLayDownDiagnostic diagnostic, VyrLayDownAnalysis analysis) {
  out << " Diagnostic = " << GetLabel(diagnostic) << "\n Analysis = " << GetLabel(analysis) << "\n";
}

// What a record says; values that nobody knows are reported and count as no result.
template <class Kind>
Kind ReadKind(VyrKroStream& stream, const char* key, Kind lowest, Kind highest) {
  short value = 0;
  stream.ReadShort(value, key);
  if (value >= lowest && value <= highest) return static_cast<Kind>(value);
  VyrKronull();
  return lowest;
}
VyrLayDownDiagnostic ReadDiagnostic(VyrKroStream& stream) {
  return ReadKind(stream, "Diagnostic", NoLayDown, BodyPartiallyLaid);
}
VyrLayDownAnalysis ReadAnalysis(VyrKroStream& stream) {
  return ReadKind(stream, "Analysis", EmptyResult, ExtremitiesOnSupportBoundary);
}

}  // namespace

void VyrLayDownOperator::WriteOutput(VyrKroStream& stream) {
  VyrTopOperator::WriteOutput(stream);
  stream.WriteShort(static_cast<short>(GetDiagnostic()), "Diagnostic");
  stream.WriteShort(static_cast<short>(GetAnalysis()), "Analysis");
}

bool VyrLayDownOperator::ValidateOutput(VyrKroStream& recorded, VyrKroOutput& out, int version) {
  bool isSame = VyrTopOperator::ValidateOutput(recorded, out, version);
  const VyrLayDownDiagnostic diagnostic = ReadDiagnostic(recorded);
  const VyrLayDownAnalysis analysis = ReadAnalysis(recorded);
  if (diagnostic != GetDiagnostic()) out << " <* computed/reference Diagnostic failed \n";
  if (analysis != GetAnalysis()) out << " <* computed/reference Analysis failed \n";
  return isSame && diagnostic == GetDiagnostic() && analysis == GetAnalysis();
}

void VyrLayDownOperator::DumpOutput(VyrKroOutput& out) {
  VyrTopOperator::DumpOutput(out);
  WriteLabels(out, GetDiagnostic(), GetAnalysis());
}

void VyrLayDownOperator::DumpOutput(VyrKroStream& recorded, VyrKroOutput& out, int version) {
  VyrTopOperator::DumpOutput(recorded, out, version);
  const VyrLayDownDiagnostic diagnostic = ReadDiagnostic(recorded);
  WriteLabels(out, diagnostic, ReadAnalysis(recorded));
}

// ---- Scenario

void VyrLayDownOperator::Dump(VyrKroOutput& out) {
  VyrTopOperator::Dump(out);
  const auto getTag = [](const VyrBody* body) { return body ? body->GetPersistentTag() : 0; };
  out << "if ( S = Manager->CreateRqlScenario( \"XXX\",\"LayDownXXX.NKro\") )\n{\n  START_Yrk;\n  // inputs\n"
      << "  VyrBody *Wire = S->GetBodyFromTag(" << getTag(wire_) << "); \n"
      << "  VyrBody *Shell  = S->GetBodyFromTag(" << getTag(support_) << ");\n\n"
      << "  // expected result \n"
      << "  VyrBody *ResultBody = S->GetBodyFromTag(" << getTag(GetStoredResult()) << ");\n"
      << R"(  YrkRqlResultBody Result;
  Result.SetExpectedResult(ResultBody);
  S->SetExpectedResult(&Result);

  // LayDown
  Operator = CreateLayDown(Manager, Wire, Shell);
  S->SetYrkRqlOperator(Operator);
)";

  std::vector<std::string> lines;
  const auto addLine = [&](const char* setter, auto value, const char* end = "\n") {
    std::ostringstream line;
    line << "    Operator->" << setter << "(" << value << ");\n" << end;
    lines.push_back(line.str());
  };
  constexpr char kEmptyLine[] = "\n", kNothing[] = "";
  if (tolerance_ > GetFactory()->GetResolution()) addLine("SetTolerance", tolerance_, kEmptyLine);
  if (options_.simplifies) addLine("SetModeSimplif", "VyrTrue", kEmptyLine);
  if (options_.oldJournal) addLine("SetOldJournal", "VyrTrue", kEmptyLine);
  if (options_.removeArtefacts > 0) addLine("SetRemoveArtefacts", options_.removeArtefacts, kNothing);
  if (options_.checkReport > 0) addLine("SetCheckReport", options_.checkReport, kNothing);
  if (options_.suppressesFlattenDomain) addLine("SetSuppressFlattenDomainMode", 1, kNothing);
  const short level = GetKroLevel(GetSoftwareConfiguration(), "");
  if (level < GetHqtKroLevel()) {
    const char* const text = GetLevelText(level);
    lines.push_back(text ? std::string("    if (KroLevel >= ") + text + ")\n      Operator->SetLevelToReplay(" + text +
                               " -1);\n"
                         : "");
  }
  if (lines.size() > 0) out << "  if (Operator)\n";
  if (lines.size() > 1) out << "  {\n";
  for (const std::string& line : lines) out << line.c_str();
  if (lines.size() > 1) out << "  }\n";
  out << "  Manager->Run(S);\n\n  delete Operator;\n  END_Yrk;\n}\n";
}

namespace {
const VyrEntryPoint loader(kVyrLibraryName, "VyrLoadTopLayDownOperator", &VyrLoadAs<VyrLayDownOperator::Load>);
}
