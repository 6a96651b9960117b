/*
 * Takes the boundary of a body, optionally limited to a domain or propagated from a cell, by
 * handing the inputs to a polyhedral operator. The rest records these inputs and rebuilds the
 * operator from a record. WriteInput and Load must agree on the order of the fields, and the flags
 * tell Load which optional inputs to expect. Dump writes the inputs as source text for a test.
 */
#include "VyrExtHybBoundary.h"

#include "NewTopoProtectedUtilities.h"
#include "RequireDomainOf.h"
#include "VyrBody.h"
#include "VyrCX_NKro.h"
#include "VyrCell.h"
#include "VyrCreateTopBoundary.h"
#include "VyrDomain.h"
#include "VyrEntryPoint.h"
#include "VyrGeoFactory.h"
#include "VyrHybBoundary.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrKroStream.h"
#include "VyrKronull.h"
#include "VyrLibraryName.h"
#include "VyrPolyTopOper.h"
#include "VyrQuillonLightFactory.h"
#include "VyrRecordReader.h"
#include "VyrRecordWriter.h"
#include "VyrReplay.h"
#include "VyrTopCheckJournal.h"

namespace {

constexpr short kBoundaryVersion = 1;
enum Flags : short { kHasDomain = 1, kHasCell = 2 };

}  // namespace

VyrExtHybBoundary::VyrExtHybBoundary(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body, VyrDomain* domain,
                                     VyrCell* cell, VyrHybPropagateMode mode, VyrHybBoundary* front)
    : VyrExtHybOperatorImp(factory, topData, front),
      bodyToProceed_(body),
      domainToProceed_(domain),
      cellToPropagate_(cell),
      propagateMode_(mode) {
  // Checked at construction, so that the later methods can rely on the domain belonging to the
  // body.
  RequireDomainOf(body, domain);
}

int VyrExtHybBoundary::Run() {
  VyrKronull();
  return 0;
}

int VyrExtHybBoundary::RunPolyOperator() {
  RefuseAfterRun();
  // Inputs that are not polyhedral are turned away with 1 before an operator is made.
  if (GetInputsDefinitionType() != VyrTopInputPolyhedral || !GetTopOperator() || !GetFactory()) return 1;
  // The operator works on the data that RunDelegate passes in, not on that of this object.
  return RunDelegate([this](VyrTopData& data) {
    return std::unique_ptr<VyrTopOperator>(VyrCreatePolyBoundaryTopOper(
        GetFactory(), &data, bodyToProceed_, domainToProceed_, cellToPropagate_, propagateMode_));
  });
}

void VyrExtHybBoundary::DumpInputBody(const char* title) {
  if (!IsDumpInputActive()) return;
  VyrKroOutput::GetOut() << title << "\n";
  NewTopoProtectedUtilities::HomeMadeDump(bodyToProceed_);
}

// ---- Record, replay

void VyrExtHybBoundary::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(bodyToProceed_, VyrTopCheckJournalInputObject);
  // Domain and cell may be null and are declared only when given. The body is required.
  if (domainToProceed_) AddInputObject(domainToProceed_, VyrTopCheckJournalInputObject);
  if (cellToPropagate_) AddInputObject(cellToPropagate_, VyrTopCheckJournalInputObject);
  VyrExtHybOperatorImp::RequireDefinitionOfInputAndOutputObjects();
}

void VyrExtHybBoundary::SetInputsToReportChecker() {
  GetReportChecker()->AddInputBody(bodyToProceed_, VyrTopCheckJournalInputObject);
  if (!GetExternalReport() || !GetTargetBody()) return;
  // Tells the caller's journal that the target body is a copy of the input, which needs both the
  // journal and a target.
  GetExternalReport()->ReportCopy(VyrKroJournal::CopyOfOtherBody, bodyToProceed_, GetTargetBody());
}

VyrExtKroReplay* VyrExtHybBoundary::IsRecordable(short& major, short& minor) {
  major = minor = 1;
  return new VyrQuillonLightFactory;
}

void VyrExtHybBoundary::WriteInput(VyrKroStream& stream) {
  Redefinition();
  VyrExtTopOperator::WriteInput(stream);
  const VyrRecordWriter record(stream, kBoundaryVersion);
  stream.OpenFactoryForWrite(GetFactory());
  stream.WriteShort(static_cast<short>(propagateMode_), "PropagateMode");
  // A domain alone gives 1, a cell alone 2, both 3. The objects themselves are not written here;
  // Load takes them from the consulted objects of the record.
  stream.WriteShort(static_cast<short>((domainToProceed_ ? kHasDomain : 0) | (cellToPropagate_ ? kHasCell : 0)),
                    "Flags");
  stream.CloseFactoryForWrite(GetFactory());
}

VyrHybBoundary* VyrExtHybBoundary::Load(VyrKroStream& stream, short, short) {
  VyrRecordReader record(stream, kBoundaryVersion);
  if (!record.IsSound()) return record.GiveUp();
  short mode = -1, flags = 0;
  stream.OpenFactoryForRead(record.GetFactory());
  // The range is tested before the number is cast to the enumeration further down. This relies on
  // the three modes lying between NO_CONTINUITY and TANGENT_CONTINUITY.
  record.Expect(stream.ReadShort(mode, "PropagateMode") && mode >= NO_CONTINUITY && mode <= TANGENT_CONTINUITY);
  record.Expect(stream.ReadShort(flags, "Flags"));
  // Closed before the result is looked at, so that a failed read also leaves the stream with a
  // matching pair of calls.
  stream.CloseFactoryForRead(record.GetFactory());
  // The objects are taken in a fixed order of body, domain, cell. A flag that is not set skips its
  // object without counting as an error, so flags of 2 give a null domain and a cell.
  auto* const body = record.TakeConsulted<VyrBody>();
  VyrDomain* const domain = flags & kHasDomain ? record.TakeConsulted<VyrDomain>() : nullptr;
  VyrCell* const cell = flags & kHasCell ? record.TakeConsulted<VyrCell>() : nullptr;
  // This one test covers the two fields as well as the objects taken since.
  if (!record.IsSound()) return record.GiveUp();
  return record.Finish(std::unique_ptr<VyrHybBoundary>(VyrCreateTopBoundary(
      record.GetFactory(), record.GetTopData(), body, domain, cell, static_cast<VyrHybPropagateMode>(mode))));
}

// Source text that takes the same boundary in the test harness.
void VyrExtHybBoundary::Dump(VyrKroOutput& out) {
  VyrExtTopOperator::Dump(out);
  // A missing object is written as tag 0.
  const auto getTag = [](const VyrGeometry* object) { return object ? object->GetPersistentTag() : 0u; };
  // The call in the text passes the body with NO_CONTINUITY. The tags of cell and domain and the
  // actual mode follow as remarks.
  out << "  if( S = Manager->CreateRqlScenario(\"RIXXX\", \"Boundary_RIXXX" << VyrCX_NKro::kFileExtension
      << "\") )\n  {\n    START_Yrk;\n    VyrBody* Body1  = S->GetBodyFromTag(" << getTag(bodyToProceed_)
      << ");\n\n    // mis en place du resultat attendu\n    YrkRqlResultBody Result;\n"
         "    S->SetExpectedResult(&Result);\n    // Boundary Operator \n"
         "    YrkRqlBoundaryOperator* Operator = VyrPGMCreateHybBoundary( Manager, Body1, NO_CONTINUITY );\n"
         "    S->SetYrkRqlOperator(Operator);\n    // Remind also management of input data\n"
         "    // _CellToPropagate      #"
      << getTag(cellToPropagate_) << "\n    // _DomainToProceed      #" << getTag(domainToProceed_)
      << "\n    // _PropagateMode         ";
  switch (propagateMode_) {
    case NO_CONTINUITY:
      out << "NO_CONTINUITY";
      break;
    case POINT_CONTINUITY:
      out << "POINT_CONTINUITY";
      break;
    case TANGENT_CONTINUITY:
      out << "TANGENT_CONTINUITY";
      break;
    default:
      // A value outside the enumeration is still shown as its number, marked as doubtful.
      out << static_cast<int>(propagateMode_) << "????";
  }
  out << "\n    Manager->Run(S);\n    delete Operator;\n    END_Yrk;\n  }\n";
}

namespace {
// Two entry names lead to the same Load, since the record itself tells by its flags what was
// given.
const VyrEntryPoint loadTopBoundaryShell(kVyrLibraryName, "VyrLoadTopBoundaryShell",
                                         &VyrLoadAs<VyrExtHybBoundary::Load>);
const VyrEntryPoint loadTopBoundaryWire(kVyrLibraryName, "VyrLoadTopBoundaryWire", &VyrLoadAs<VyrExtHybBoundary::Load>);
}  // namespace
