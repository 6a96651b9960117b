/*
 * Writes the operator's inputs to a stream, rebuilds an operator from such a record, and prints
 * inputs and outcome. One table of options serves both writing and reading, which keeps the two in
 * step. The body and the vertices are declared as journal inputs and come back through the record
 * reader; beside the options, only the shell's tag and the vertex count are written here.
 */
#include "VyrBody.h"
#include "VyrCreateFlexibleOperators.h"
#include "VyrEntryPoint.h"
#include "VyrKroOutput.h"
#include "VyrLibraryName.h"
#include "VyrRecordReader.h"
#include "VyrRecordWriter.h"
#include "VyrReplay.h"
#include "VyrShell.h"
#include "VyrTopOpDump.h"
#include "VyrTopXSimplifImp.h"
#include "VyrVertex.h"

// Record, replay and dump.

namespace {
constexpr short kXSimplifVersion = 3;

// Read by LoadTopXSimplif and written by WriteInput, so a change to an entry changes both sides of
// the record.
constexpr VyrOption<VyrTopXSimplifOptions> kOptions[] = {{"InputVertexSize", &VyrTopXSimplifOptions::nbVertices},
                                                         {"XSimplifGloMode", &VyrTopXSimplifOptions::globalMode, 2},
                                                         {"XSimplifLocMode", &VyrTopXSimplifOptions::localMode, 3},
                                                         {"GapReporting", &VyrTopXSimplifOptions::allowsGapReport, 2}};

VyrKroOperator* LoadTopXSimplif(VyrKroStream& stream, short, short) {
  VyrRecordReader record(stream, kXSimplifVersion);
  bool hasShell = false;
  // The reads mirror WriteInput: first the flag, then the tag only if the flag is true, then the
  // options. Another order would take one field for the next.
  record.Expect(stream.ReadBoolean(hasShell, "ShellSpecified"));
  VyrShell* const shell = record.IsSound() && hasShell ? record.ReadTag<VyrShell>("ShellTag") : nullptr;
  VyrTopXSimplifOptions options;
  record.Read(options, kOptions);
  VyrBody* const body = record.IsSound() ? record.TakeInput<VyrBody>() : nullptr;
  // Comes after the options, since they tell how many vertices to take.
  const VyrListPtrVyrVertex vertices = record.TakeAllConsulted<VyrVertex>(options.nbVertices);
  // The consulted objects must be the vertices and nothing else. A difference in number gives up
  // the replay before an operator is built.
  if (!record.Expect(record.GetConsulted().Size() == vertices.Size())) return record.GiveUp();
  std::unique_ptr<VyrTopXSimplif> simplifier(
      VyrCreateTopXSimplif(record.GetFactory(), record.GetTopData(), body, shell));
  for (VyrVertex* const vertex : vertices) simplifier->AddVertex(vertex);
  // A zero mode means that none was chosen and is not passed on, because the setters flag a mode
  // they do not accept as an input error.
  if (options.globalMode) simplifier->SetGlobalMode(static_cast<VyrTopXSimplif::XSGlobalMode>(options.globalMode));
  if (options.localMode) simplifier->SetLocalMode(static_cast<VyrTopXSimplif::XSLocalMode>(options.localMode));
  if (!options.allowsGapReport) simplifier->SetDoNotAllowGapReport();
  return record.Finish(std::move(simplifier));
}

const VyrEntryPoint loadTopXSimplif(kVyrLibraryName, "VyrLoadTopXSimplif", &LoadTopXSimplif);
}  // namespace

void VyrTopXSimplifImp::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(body_, VyrTopCheckJournalInputBody);
  for (VyrVertex* const vertex : inputVertices_) AddInputObject(vertex, VyrTopCheckJournalInputObject);
  VyrExtTopOperator::RequireDefinitionOfInputAndOutputObjects();
}

void VyrTopXSimplifImp::WriteInput(VyrKroStream& stream) {
  VyrExtTopOperator::WriteInput(stream);
  VyrRecordWriter record(stream, kXSimplifVersion);
  stream.WriteBoolean(shell_ != nullptr, "ShellSpecified");
  if (shell_) stream.WriteUnsignedLong(shell_->GetTag(), "ShellTag");
  // The count is brought up to date just before writing, as AddVertex does not maintain it.
  options_.nbVertices = inputVertices_.Size();
  record.Write(options_, kOptions);
}

void VyrTopXSimplifImp::Dump(VyrKroOutput& out) {
  // A missing object prints as tag 0, so a dump also works on incomplete inputs.
  const auto getTag = [](const VyrGeometry* object) { return object ? static_cast<int>(object->GetTag()) : 0; };
  out << "Operator VyrTopXSimplif\n";
  VyrExtTopOperator::Dump(out);
  out << "- Part   : " << getTag(body_) << "\n- Shell  : " << getTag(shell_)
      << "\n- _XSimplifGloMode : " << options_.globalMode << "\n- _XSimplifLocMode : " << options_.localMode << "\n";
  // In a global run the list is filled by FindSharpChains and not by the caller, so it is not
  // shown as input.
  if ((!options_.globalMode || options_.localMode) && inputVertices_.Size()) {
    out << "- Sommets en entree: " << inputVertices_.Size() << " sommet(s):\n";
    for (const VyrVertex* const vertex : inputVertices_) out << getTag(vertex) << " ";
    out << "\n";
  }
  out << "- _GapReporting : " << VyrGetFlagText(options_.allowsGapReport) << "\n\n";
}

void VyrTopXSimplifImp::DumpOutputExt(VyrKroOutput& out) {
  VyrExtTopOperator::DumpOutputExt(out);
  // Asked only after a run, since GetNbSimplifiedVertex refuses before one. A failed run prints 0.
  if (runDone_) out << "- Nombre de sommet(s) simplifie(s): " << GetNbSimplifiedVertex() << "\n";
}
