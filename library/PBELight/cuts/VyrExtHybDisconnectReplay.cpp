// Inputs, record, replay and dump of the disconnections.
#include "HybridFactories.h"
#include "VyrBody.h"
#include "VyrCX_NKro.h"
#include "VyrCellManifoldsManager.h"
#include "VyrEntryPoint.h"
#include "VyrExtHybDisconnect.h"
#include "VyrGeoFactory.h"
#include "VyrHybDisconnect.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrKroStream.h"
#include "VyrLibraryName.h"
#include "VyrRecordReader.h"
#include "VyrRecordWriter.h"
#include "VyrReplay.h"
#include "VyrTopCheckJournal.h"

namespace {
// Highest version number used in kRecord. A new row needs a higher number here and in the row, so
// that older records can still be told apart.
constexpr short kDisconnectVersion = 5;
}  // namespace

// Adds to the options what Load must know about the bodies before it can take them from the
// record.
struct VyrExtHybDisconnect::Record : Options {
  // Tells whether a third body follows. Without it Load could not tell a missing cutting body from
  // a damaged record.
  bool withCuttingBody = false;
  // WriteInput leaves this false, so Load takes the cutting body of a record written here as
  // consulted, not as input.
  bool cuttingBodyIsInput = false;  // in old records
};

// The order of the rows is the order in the stream, and a number at the end ties a row to a record
// version. The casts are needed because a member inherited from Options has a pointer type of the
// base, while the table wants one of Record.
const VyrOption<VyrExtHybDisconnect::Record> VyrExtHybDisconnect::kRecord[] = {
    {"withCuttingBody", &Record::withCuttingBody},
    {"CuttingBodyInCopy", &Record::cuttingBodyIsInput},
    {"QueryMode", static_cast<int Record::*>(&Record::queryMode)},
    {"", static_cast<bool Record::*>(&Record::reportInternalEdges), 2},
    {"", static_cast<bool Record::*>(&Record::trackDisconnectingCells), 3},
    {"CleanResult", static_cast<bool Record::*>(&Record::cleanResult), 4},
    {"ResultCleaningTolerance", VyrLength<Record>{static_cast<double Record::*>(&Record::cleaningTolerance)}, 4},
    {"imprintFollowUpMode", static_cast<bool Record::*>(&Record::imprintFollowUpMode), 5}};

void VyrExtHybDisconnect::ReadInputBodies(VyrListPtrVyrBody& first, VyrListPtrVyrBody& second) {
  first.RemoveAll();
  second.RemoveAll();
  first.Append(bodyToDisconnect_);
  // inputCuttingBody_ is listed rather than cuttingBody_, so a cutting body that the run made
  // itself does not pass for an input. Bodies that are null are appended too and dropped below.
  second.Append({disconnectingBody_, inputCuttingBody_});
  first.RemoveNulls();
  second.RemoveNulls();
}

// The order of body, disconnecting body and cutting body is the one in which Load takes them back.
void VyrExtHybDisconnect::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(bodyToDisconnect_, VyrTopCheckJournalInputBody);
  AddInputBody(disconnectingBody_, VyrTopCheckJournalInputObject);
  AddInputBody(inputCuttingBody_, VyrTopCheckJournalInputObject);
  VyrExtHybBoolean::RequireDefinitionOfInputAndOutputObjects();
}

void VyrExtHybDisconnect::SetInputsToReportChecker() {
  DeclareInputs({bodyToDisconnect_}, {disconnectingBody_, inputCuttingBody_});
}

void VyrExtHybDisconnect::AddDeclarativeManifoldAgents(VyrCellManifoldsManager& manager, VyrListPtrVyrBody& first,
                                                       VyrListPtrVyrBody& second, VyrBody* body,
                                                       VyrKroJournalList* journal) {
  VyrExtTopOperator::AddDeclarativeManifoldAgents(manager, first, second, body, journal);
  // Added after the agents of the base class, because a disconnection divides cells that a
  // manifold may be declared on.
  manager.AllowSubdivision();
}

void VyrExtHybDisconnect::WriteInput(VyrKroStream& stream) {
  // Copies the options into the base part of the record. The two flags about the cutting body
  // start as false.
  Record values{options_};
  values.withCuttingBody = inputCuttingBody_ != nullptr;
  // The sequence from here on is part of the format: first the input of the base class, then the
  // table between opening and closing the factory. Load reads it back in the same order.
  Redefinition();
  VyrExtTopOperator::WriteInput(stream);
  VyrRecordWriter record(stream, kDisconnectVersion);
  stream.OpenFactoryForWrite(GetFactory());
  record.Write(values, kRecord);
  stream.CloseFactoryForWrite(GetFactory());
}

// Rebuilds the operator from a record. The two numbers passed in are not used, since the version
// comes from the record itself.
VyrHybDisconnect* VyrExtHybDisconnect::Load(VyrKroStream& stream, short, short) {
  VyrRecordReader record(stream, kDisconnectVersion);
  if (!record.IsSound()) return record.GiveUp();
  Record values;
  stream.OpenFactoryForRead(record.GetFactory());
  record.Read(values, kRecord);
  stream.CloseFactoryForRead(record.GetFactory());
  auto* const body = record.TakeInput<VyrBody>();
  auto* const disconnecting = record.TakeConsulted<VyrBody>();
  // Three cases: without the flag nothing is taken and the operator will lay down by itself. With
  // it, the body is taken as input if the record says so, and as consulted otherwise.
  auto* const cutting = !values.withCuttingBody     ? nullptr
                        : values.cuttingBodyIsInput ? record.TakeInput<VyrBody>()
                                                    : record.TakeConsulted<VyrBody>();
  // One test after all bodies are taken covers each of them, before any is handed to the factory
  // function.
  if (!record.IsSound()) return record.GiveUp();

  // The operator is owned here until Finish takes it over, so an exception from one of the setters
  // does not leak it.
  std::unique_ptr<VyrHybDisconnect> front(
      VyrCreateTopDisconnect(record.GetFactory(), record.GetTopData(), body, disconnecting, cutting));
  if (!front) return record.GiveUp();
  front->SetCheckReport(0);
  front->SetQueryMode(values.queryMode);
  // These setters are called only for options that the record has switched on. In
  // VyrExtHybDisconnect this one and SetImprintFollowUpMode throw on any call, so they must not be
  // called just to pass on a false.
  if (values.reportInternalEdges) front->ReportInternalEdges();
  if (values.trackDisconnectingCells) front->SetTrackDisconnectingCells(1);
  if (values.cleanResult) front->SetResultCleaning(1, values.cleaningTolerance);
  if (values.imprintFollowUpMode) front->SetImprintFollowUpMode(1);
  return record.Finish(std::move(front));
}

// ---- Dump

// Ends with the source of a test that repeats this run.
void VyrExtHybDisconnect::Dump(VyrKroOutput& out) {
  // A body that is absent is printed with tag 0, so a dump also works for an operator that lacks
  // an input.
  const auto getTag = [](const VyrBody* body) { return body ? body->GetPersistentTag() : 0; };
  VyrExtTopOperator::Dump(out);
  // The tags are written into the test source as well. The expected result has the fixed tag 0, a
  // place to be filled in by whoever uses the test.
  out << " Body to disconnect = " << getTag(bodyToDisconnect_)
      << "\n Disconnecting Body = " << getTag(disconnectingBody_)
      << "\nif (S = Manager->CreateRqlScenario(\"RI_Disconnect_XXX\", \"Disconnect_XXX" << VyrCX_NKro::kFileExtension
      << "\"))\n{\n  START_Yrk;\n  // -------------\n\n  VyrBody* bodyToDisconnect = S->GetBodyFromTag("
      << getTag(bodyToDisconnect_) << ");\n  VyrBody* disconnectingBody = S->GetBodyFromTag("
      << getTag(disconnectingBody_)
      << "); \n\n  // expected result \n  VyrBody *ResultBody = S->GetBodyFromTag(0);\n  YrkRqlResultBody aResult;\n"
         "  aResult.SetExpectedResult(ResultBody);\n  S->SetExpectedResult(&aResult);\n\n  int iQueryMode = "
      << options_.queryMode
      << ";\n  Operator = CreateDisconnectShell(Manager, bodyToDisconnect, disconnectingBody,iQueryMode);\n\n"
         "  S->SetYrkRqlOperator(Operator);\n  Manager->Run(S);\n\n  delete Operator;\n  END_Yrk;\n}\n";
}

void VyrExtHybDisconnect::DumpOutput(VyrKroOutput& out) {
  VyrExtTopOperator::DumpOutput(out);
  // The trackers are filled only under this option, so without it there would be two empty tables
  // to print.
  if (options_.trackDisconnectingCells) {
    out << "\n_ForwardDisconnectingCellsTracker: \n";
    forwardDisconnectingCellsTracker_.Dump(out);
    out << "\n_BackwardDisconnectingCellsTracker: \n";
    backwardDisconnectingCellsTracker_.Dump(out);
  }
  out << "Result Cleaning activated: ";
  if (options_.cleanResult) {
    out << "TRUE. Tolerance used: " << options_.cleaningTolerance << "\n";
  } else {
    out << "FALSE\n";
  }
}

namespace {
// A single loader serves shells and wires alike, because Load never asks for the dimension of the
// bodies.
constexpr auto* kLoadDisconnect = &VyrLoadAs<VyrExtHybDisconnect::Load>;
// The text is the id under which a record finds its loader. Changing it would cut off the records
// that carry it.
const VyrEntryPoint loadTopDisconnectShell(kVyrLibraryName, "VyrLoadTopDisconnectShell", kLoadDisconnect);
const VyrEntryPoint loadTopDisconnectWire(kVyrLibraryName, "VyrLoadTopDisconnectWire", kLoadDisconnect);
// In some records the ids are shorter.
const VyrEntryPoint loadDisconnectShell(kVyrLibraryName, "VyrLoadDisconnectShell", kLoadDisconnect);
const VyrEntryPoint loadDisconnectWire(kVyrLibraryName, "VyrLoadDisconnectWire", kLoadDisconnect);
}  // namespace
