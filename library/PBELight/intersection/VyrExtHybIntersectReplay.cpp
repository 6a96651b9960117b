// Inputs, record, replay and dump of the intersections.
#include "VyrBody.h"
#include "VyrCreateTopIntersect.h"
#include "VyrEntryPoint.h"
#include "VyrExtHybIntersect.h"
#include "VyrGeoFactory.h"
#include "VyrHybIntersect.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrKroStream.h"
#include "VyrLibraryName.h"
#include "VyrQuillonLightFactory.h"
#include "VyrRecordReader.h"
#include "VyrRecordWriter.h"
#include "VyrReplay.h"
#include "VyrShell.h"
#include "VyrTopCheckJournal.h"

namespace {

// WriteInput writes this version. Load also reads older ones through its second branch, so a
// change of the layout needs a new number and a branch that still reads the old one.
constexpr short kIntersectVersion = 3;
// WriteInput and both branches of Load use this same table, so a changed key also affects the
// reading of older records.
constexpr VyrOption<VyrIntersectOptions> kIntersectOptions[] = {
    {"OnShellMode", &VyrIntersectOptions::onShellMode},
    {"BoundaryMode", &VyrIntersectOptions::boundaryMode},
    {"TangentDesignMode", &VyrIntersectOptions::tangentDesignMode},
    {"BooleanOperationWillFollow", &VyrIntersectOptions::booleanWillFollow},
    {"SingleSupportMode", &VyrIntersectOptions::singleSupportMode, 2}};

// Older records say first whether there is an object.
template <class Kind>
Kind* ReadObjectIfAny(VyrRecordReader& record, const char* question, const char* key) {
  // A false answer gives null without a read, as no object follows it in the record. A failed read
  // is noted by Expect and comes out in the check of IsSound in Load.
  bool isThere = false;
  record.Expect(record.GetStream().ReadBoolean(isThere, question));
  return isThere ? record.ReadObject<Kind>(key) : nullptr;
}

}  // namespace

void VyrExtHybIntersect::RequireDefinitionOfInputAndOutputObjects() {
  // The input pair is used, not the working one, whose first body is cleared by
  // CleanActivateBodies.
  for (VyrBody* const body : {body1Input_, body2Input_}) AddInputBody(body, VyrTopCheckJournalInputObject);
  for (VyrGeometry* const object :
       std::initializer_list<VyrGeometry*>{domain1ToIntersect_, domain2ToIntersect_, shellSupport_}) {
    // Domains and shell are optional, so the null ones are skipped.
    if (object) AddInputObject(object, VyrTopCheckJournalInputObject);
  }
  // The reference body counts as an input in mode 1 alone; in other modes it may be set without
  // being declared.
  if (options_.singleSupportMode == 1) AddInputObject(singleSupportReferenceBody_, VyrTopCheckJournalInputObject);
  VyrExtHybOperatorImp::RequireDefinitionOfInputAndOutputObjects();
}

void VyrExtHybIntersect::SetInputsToReportChecker() {
  for (VyrBody* const body : {body1Input_, body2Input_}) {
    GetReportChecker()->AddInputBody(body, VyrTopCheckJournalInputObject);
    // The checker learns of both inputs in any case. The copy from input to target is reported
    // when there is an external report and a target body to name.
    if (!GetExternalReport() || !GetTargetBody()) continue;
    GetExternalReport()->ReportCopy(VyrKroJournal::CopyOfOtherBody, body, GetTargetBody());
  }
}

VyrExtKroReplay* VyrExtHybIntersect::IsRecordable(short& major, short& minor) {
  major = 1;
  minor = 2;
  return new VyrQuillonLightFactory;
}

void VyrExtHybIntersect::WriteInput(VyrKroStream& stream) {
  Redefinition();
  // The input of the base comes first, then the record of this class.
  VyrExtTopOperator::WriteInput(stream);
  VyrRecordWriter record(stream, kIntersectVersion);
  stream.OpenFactoryForWrite(GetFactory());
  // Null objects are written as well, without a boolean before them as in older records. Keys and
  // order must match the first branch of Load, and the objects stay between the opening and
  // closing of the factory.
  stream.WriteObject(domain1ToIntersect_, "Domain1ToIntersect");
  stream.WriteObject(domain2ToIntersect_, "Domain2ToIntersect");
  stream.WriteObject(shellSupport_, "ShellSupport");
  stream.WriteObject(singleSupportReferenceBody_, "SingleSupportReferenceBody");
  record.Write(options_, kIntersectOptions);
  stream.CloseFactoryForWrite(GetFactory());
}

// The two numbers of the signature are ignored; the version held in the record decides the layout.
VyrHybIntersect* VyrExtHybIntersect::Load(VyrKroStream& stream, short, short) {
  VyrRecordReader record(stream, kIntersectVersion);
  if (!record.IsSound()) return record.GiveUp();
  VyrIntersectOptions options;
  VyrDomain *domain1 = nullptr, *domain2 = nullptr;
  VyrShell* support = nullptr;
  VyrBody* reference = nullptr;
  // From version 3 the objects stand in a factory block, with the options behind them. Older
  // records put a question before each optional object.
  if (record.GetVersion() >= 3) {
    stream.OpenFactoryForRead(record.GetFactory());
    domain1 = record.ReadObject<VyrDomain>("Domain1ToIntersect");
    domain2 = record.ReadObject<VyrDomain>("Domain2ToIntersect");
    support = record.ReadObject<VyrShell>("ShellSupport");
    reference = record.ReadObject<VyrBody>("SingleSupportReferenceBody");
    record.Read(options, kIntersectOptions);
    stream.CloseFactoryForRead(record.GetFactory());
  } else {
    domain1 = ReadObjectIfAny<VyrDomain>(record, "IsDomain1ToIntersect", "Domain1ToIntersect");
    domain2 = ReadObjectIfAny<VyrDomain>(record, "IsDomain2ToIntersect", "Domain2ToIntersect");
    support = ReadObjectIfAny<VyrShell>(record, "IsShellSupport", "ShellSupport");
    // In older records the options must be read before the reference body, since the mode tells
    // whether one follows. With mode 1 it is read; with 0 or 2 it stays null.
    record.Read(options, kIntersectOptions);
    if (options.singleSupportMode == 1) reference = record.ReadObject<VyrBody>("SingleSupportReferenceBody");
  }
  // The order matters: the first body taken becomes body1 and the second body2.
  auto* const body1 = record.TakeConsulted<VyrBody>();
  auto* const body2 = record.TakeConsulted<VyrBody>();
  // A read that fails above does not stop the loading at once. This check covers them together,
  // before an operator is built from the values.
  if (!record.IsSound()) return record.GiveUp();

  std::unique_ptr<VyrHybIntersect> front(VyrCreateTopIntersect(record.GetFactory(), record.GetTopData(), body1, body2));
  if (!front) return record.GiveUp();
  // The cast relies on VyrCreateTopIntersect giving its front an extension of this class.
  auto& extension = static_cast<VyrExtHybIntersect&>(*front->GetExtensible());
  // The fields are set directly, so the options come over as one block and null domains or a null
  // support are taken as recorded.
  extension.options_ = options;
  extension.domain1ToIntersect_ = domain1;
  extension.domain2ToIntersect_ = domain2;
  extension.shellSupport_ = support;
  extension.singleSupportReferenceBody_ = reference;
  return record.Finish(std::move(front));
}

void VyrExtHybIntersect::Dump(VyrKroOutput& out) {
  VyrExtTopOperator::Dump(out);
  // The caller can choose the text for a null object. The reference body is shown with a plain
  // NULL, the other objects with the louder default.
  const auto write = [&out](const char* label, const VyrGeometry* object, const char* missing = "NULL !!! ") {
    out << label;
    if (object) {
      out << object->GetTypeName() << "#" << object->GetPersistentTag() << "\n";
    } else {
      out << missing << "\n";
    }
  };
  // After CleanActivateBodies this line shows the null text, while the line for _Body1Input still
  // names the body.
  write(" _Body1ToIntersect = ", body1ToIntersect_);
  write(" _Body2ToIntersect = ", body2ToIntersect_);
  write(" _Body1Input = ", body1Input_);
  write(" _Body2Input = ", body2Input_);
  write(" _Domain1ToIntersect = ", domain1ToIntersect_);
  write(" _Domain2ToIntersect = ", domain2ToIntersect_);
  write(" _ShellSupport = ", shellSupport_);
  write(" _SingleSupportReferenceBody = ", singleSupportReferenceBody_, "NULL");
  out << "   BoundaryMode = " << options_.boundaryMode << "\n"
      << "   OnShellMode  = " << options_.onShellMode << "\n"
      << "   TangentDesignMode = " << options_.tangentDesignMode << "\n"
      << "   BooleanOperationWillFollow = " << options_.booleanWillFollow << "\n"
      << "   SingleSupportMode = " << options_.singleSupportMode << "\n";
}

namespace {
// The three entry names share one loader, because the record does not depend on the kinds of the
// bodies. The names are what a replay looks up, so they have to stay for existing records.
constexpr auto* kLoadIntersect = &VyrLoadAs<VyrExtHybIntersect::Load>;
const VyrEntryPoint loadIntersectShellShell(kVyrLibraryName, "VyrLoadIntersectShellShell", kLoadIntersect);
const VyrEntryPoint loadIntersectWireShell(kVyrLibraryName, "VyrLoadIntersectWireShell", kLoadIntersect);
const VyrEntryPoint loadIntersectWireWire(kVyrLibraryName, "VyrLoadIntersectWireWire", kLoadIntersect);
}  // namespace
