// Record, replay and dump of the extrapolation to the border of a shell.
#include "VyrCX_NKro.h"
#include "VyrEntryPoint.h"
#include "VyrExtrapolWireToShellBoundaryExt.h"
#include "VyrKroOutput.h"
#include "VyrKroStream.h"
#include "VyrLibraryName.h"
#include "VyrQuillonLightFactory.h"
#include "VyrRecordReader.h"
#include "VyrRecordWriter.h"
#include "VyrReplay.h"

namespace {

constexpr short kToBoundaryVersion = 1;
// One table serves both WriteInputExt and Load, so an option is written and read under the same
// name. The tolerance is marked as a length, the mode is a plain number.
constexpr VyrOption<VyrWireToBoundaryOptions> kToBoundaryOptions[] = {
    {"ExtrapolationMode", &VyrWireToBoundaryOptions::mode},
    {"ToleranceForLayDown", VyrLength<VyrWireToBoundaryOptions>{&VyrWireToBoundaryOptions::toleranceForLayDown}},
};

// What a recorded run has found, null when the record does not tell.
std::optional<bool> ReadDone(VyrKroStream& recorded) {
  long position = 0;
  short header = 0, version = -1;
  bool isDone = false;
  recorded.OpenReadStreamHeader(position, header);
  // The flag is read only if the version was read and is 1; the starting value -1 cannot pass by
  // itself. The outcome is kept in a variable so that the header is closed in either case.
  const bool isRead = recorded.ReadShort(version, "iVersion") && version == kToBoundaryVersion &&
                      recorded.ReadBoolean(isDone, "ExtrapolationDone");
  recorded.CloseReadStreamHeader(position, header);
  return isRead ? std::optional(isDone) : std::nullopt;
}

const char* GetText(bool isDone) {
  return isDone ? "TRUE" : "FALSE";
}

// Needs a true short: an int would be ambiguous between this overload and the one for bool. Values
// other than the two named modes give the last text.
const char* GetText(short mode) {
  return mode == DYN_CURVATURE_EXTRAPOLATION ? "DYN_CURVATURE_EXTRAPOLATION"
         : mode == DYN_TANGENT_DIRECTION     ? "DYN_TANGENT_DIRECTION"
                                             : "DYN_NO_EXTRAPOLATION";
}

}  // namespace

VyrExtKroReplay* VyrExtrapolWireToShellBoundaryExt::IsRecordableExt(short& major, short& minor) {
  major = minor = 1;
  return new VyrQuillonLightFactory;
}

void VyrExtrapolWireToShellBoundaryExt::WriteInputExt(VyrKroStream& stream) {
  VyrExtTopOperator::WriteInput(stream);
  VyrRecordWriter(stream, kToBoundaryVersion).Write(options_, kToBoundaryOptions);
}

VyrExtrapolWireToShellBoundary* VyrExtrapolWireToShellBoundaryExt::Load(VyrKroStream& stream, short, short) {
  VyrRecordReader record(stream, kToBoundaryVersion);
  VyrWireToBoundaryOptions options;
  record.Read(options, kToBoundaryOptions);
  // The wire was added as the input body and the shell as an input object, hence the two different
  // calls.
  auto* const wire = record.TakeInput<VyrBody>();
  auto* const shell = record.TakeConsulted<VyrBody>();
  if (!record.IsSound()) return record.GiveUp();
  // The constructor filters the mode again, so a recorded DYN_NO_EXTRAPOLATION leaves the default
  // of the options.
  std::unique_ptr<VyrExtrapolWireToShellBoundary> op(VyrCreateExtrapolWireToShellBoundary(
      record.GetFactory(), record.GetTopData(), wire, shell, static_cast<VyrDynExtrapolationMode>(options.mode)));
  // The constructor starts from the resolution of the factory, so without this call a replay would
  // lose the recorded tolerance.
  op->SetToleranceForLayDown(options.toleranceForLayDown);
  return record.Finish(std::move(op));
}

void VyrExtrapolWireToShellBoundaryExt::WriteOutputExt(VyrKroStream& stream) {
  // The base class part goes first; ValidateOutputExt and DumpOutputExt let the base class read
  // the record before they call ReadDone.
  VyrExtTopOperator::WriteOutputExt(stream);
  const VyrRecordWriter record(stream, kToBoundaryVersion);
  stream.WriteBoolean(extrapolationDone_, "ExtrapolationDone");
}

// Lets the base class compare first and stops there if it finds a difference, then compares the
// recorded flag with that of this run. A flag that cannot be read counts as a failure.
bool VyrExtrapolWireToShellBoundaryExt::ValidateOutputExt(VyrKroStream& recorded, VyrKroOutput& out, int version) {
  if (!VyrExtTopOperator::ValidateOutputExt(recorded, out, version)) return false;
  const std::optional<bool> reference = ReadDone(recorded);
  if (!reference) {
    out << "ReadReferenceOutput failed.\n";
    return false;
  }
  const bool isSame = *reference == extrapolationDone_;
  // A recorded TRUE against a new FALSE ends the line with TRUE/FALSE, the reference first.
  out << "Validation of Extrapolation Done: " << (isSame ? "OK" : "KO. _ExtrapolationDone Ref/Result = ");
  if (!isSame) out << GetText(*reference) << "/" << GetText(extrapolationDone_) << ".";
  out << "\n";
  return isSame;
}

void VyrExtrapolWireToShellBoundaryExt::DumpOutputExt(VyrKroOutput& out) {
  VyrExtTopOperator::DumpOutputExt(out);
  // The flag is also false for a closed wire, which RunOperator returns as it is.
  out << "\nExtrapolationDone: " << (extrapolationDone_ ? "TRUE" : "FALSE - unnecesssary.") << "\n\n";
}

void VyrExtrapolWireToShellBoundaryExt::DumpOutputExt(VyrKroStream& recorded, VyrKroOutput& out, int version) {
  VyrExtTopOperator::DumpOutputExt(recorded, out, version);
  const std::optional<bool> reference = ReadDone(recorded);
  // A flag that cannot be read is printed as FALSE here, whereas ValidateOutputExt reports it.
  out << "\nReference ExtrapolationDone: " << GetText(reference.value_or(false)) << "\n\n";
}

// With source text that does the same in the test harness.
void VyrExtrapolWireToShellBoundaryExt::DumpExt(VyrKroOutput& out) {
  VyrExtTopOperator::Dump(out);
  // Tags, tolerance and mode appear twice in the text, first as a list and then inside the source,
  // so both places show the same values.
  const unsigned int wire = wireBody_->GetTag(), shell = shellBody_->GetTag();
  const double tolerance = options_.toleranceForLayDown;
  const char* const mode = GetText(options_.mode);
  out << "Wire Body: " << wire << "\nShell Body: " << shell << "\nExtrapolation Mode: " << mode
      << "\nTolerance for LayDown:" << tolerance
      << "\n\nif ( S = Manager->CreateRqlScenario( \"RIXXX\", \"ExtrapolWireToShellBoundary_RIXXX"
      << VyrCX_NKro::kFileExtension << "\" ) )\n{\n  START_Yrk;\n\n  VyrBody * WireBody = S->GetBodyFromTag(" << wire
      << ");\n  VyrBody * ShellBody = S->GetBodyFromTag(" << shell
      << ");\n\n  VyrDynExtrapolationMode ExtrapMode = " << mode << ";\n"
      << (options_.mode == DYN_NO_EXTRAPOLATION ? "\n" : "") << "  double TolForLayDown = " << tolerance
      << ";\n\n  // Result\n  VyrBody * ResultBody = S->GetBodyFromTag(0);\n  YrkRqlResultBody aResult;\n"
         "  aResult.SetExpectedResult(ResultBody);\n  S->SetExpectedResult(&aResult);\n\n"
         "  // VyrExtrapolWireToShellBoundary\n  YrkRqlExtrapolWireToShellBoundaryOperator * Operator = \n"
         "  CreateExtrapolWireToShellBoundaryOp(Manager, WireBody, ShellBody, ExtrapMode);\n  if (Operator)\n  {\n"
         "    Operator->SetToleranceForLayDown(TolForLayDown);\n  }\n\n  S->SetYrkRqlOperator(Operator);\n\n"
         "  Manager->Run(S);\n\n  delete Operator;\n  END Yrk;\n}\n";
}

namespace {
// Load returns the type of this operator, so VyrLoadAs wraps it for the entry point.
const VyrEntryPoint loadExtrapolWireToShellBoundary(kVyrLibraryName, "VyrLoadExtrapolWireToShellBoundary",
                                                    &VyrLoadAs<VyrExtrapolWireToShellBoundaryExt::Load>);
}
