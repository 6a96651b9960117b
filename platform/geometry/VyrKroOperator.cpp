#include "VyrKroOperator.h"

#include "VyrCleanUp.h"
#include "VyrEntryPoint.h"
#include "VyrErrors.h"
#include "VyrExtKroReplay.h"
#include "VyrGeoFactory.h"
#include "VyrKroOutput.h"
#include "VyrKroRunScope.h"
#include "VyrKroStream.h"
#include "VyrMakeOperatorRecord.h"
#include "VyrObjectRegistry.h"
#include "VyrReplay.h"

namespace {
VyrKroStream* recordStream = nullptr;
}

VyrKroOperator::VyrKroOperator(VyrGeoFactory* factory) : factory_(factory) {
  // Where memory ends here, the caller's extension would be lost with the operator. The run enters it again.
  if (factory) VyrCleanUp([&] { factory->GetRegistry().AddWorker(this); });
}

VyrKroOperator::~VyrKroOperator() {
  extension_.reset();
  record_.reset();
  VyrObjectRegistry::RemoveWorker(this);
}

int VyrKroOperator::Run() {
  const VyrKroRunScope scope;
  if (const VyrGeoFactory* const factory = GetFactory()) factory->GetRegistry().AddWorker(this);
  DeclareInputs();
  if (recordStream) {
    short major = -1, minor = -1;
    const auto replay = VyrRef<VyrExtKroReplay>::Adopt(AskForReplay(major, minor));
    if (replay) WriteRecord(*replay, major, minor);
  }
  return RunOperator();
}

void VyrKroOperator::EnableInterrupt(unsigned char (*callback)(int, int)) {
  GetRecord().interrupt = callback;
}

void VyrKroOperator::GetResultStatus(short& first, short& second) const {
  first = status_[0];
  second = status_[1];
}

void VyrKroOperator::SetResultStatus(short first, short second) {
  status_[0] = first;
  status_[1] = second;
}

VyrOperatorRecord& VyrKroOperator::GetRecord() const {
  if (!record_) record_ = VyrMakeOperatorRecord();
  return *record_;
}

void VyrKroOperator::SetExtension(VyrExtGeoOperator* extension) {
  if (extension == extension_.get()) return;
  extension_.reset(extension);
  if (extension) ShareRecord(*extension);
}

void VyrKroOperator::ShareRecord(VyrExtGeoOperator& extension) const {
  if (extension.record_ == record_) return;
  if (record_) {
    record_->Join(*extension.record_);
    extension.record_ = record_;
  } else {
    record_ = extension.record_;
  }
}

void VyrKroOperator::AppendWarning(VyrKroDiagnosis* warning) {
  if (warning) GetRecord().warnings.emplace_back(warning);
}

VyrTopOpInError* VyrKroOperator::GetWarning() {
  return record_ ? record_->TakeWarnings() : nullptr;
}

VyrExtKroReplay* VyrKroOperator::IsRecordable(short& major, short& minor) {
  major = minor = -1;
  return nullptr;
}

void VyrKroOperator::SetRecordStream(VyrKroStream* stream) {
  recordStream = stream;
}

VyrKroStream::~VyrKroStream() {
  if (recordStream == this) recordStream = nullptr;
}

// Library, id and version pair stand first: they tell who reads the rest. The modes that every operator has follow.
void VyrKroOperator::WriteRecord(VyrExtKroReplay& replay, short major, short minor) {
  VyrKroStream& stream = *std::exchange(recordStream, nullptr);
  char* library = nullptr;
  replay.GetLibraryName(library);
  stream.Write(std::string(library ? library : ""), "Library");
  std::free(library);
  const std::string* const id = GetRecord().operatorId.empty() ? GetOperatorId() : &GetRecord().operatorId;
  stream.Write(id ? *id : std::string(), "Operator");
  stream.WriteShort(major, "Major");
  stream.WriteShort(minor, "Minor");
  stream.WriteLong(GetWarningMode(), "WarningMode");
  stream.WriteBoolean(GetRecord().failsafe, "Failsafe");
  WriteInput(stream);
}

bool VyrKroOperator::ValidateOutput(VyrKroStream& recorded, VyrKroOutput& out, int) {
  return ValidateGenericOutput(recorded, out);
}

void VyrKroOperator::DumpGenericInput(VyrKroOutput& out) {
  const std::string* const id = GetOperatorId();
  out << (id ? id->c_str() : "??") << "\n";
}

void VyrKroOperator::DumpOutput(VyrKroStream& recorded, VyrKroOutput& out, int) {
  DumpGenericOutput(recorded, out);
}

VyrKroOperator* VyrReplayOperator(VyrKroStream& stream) {
  const std::string* const library = stream.Read<std::string>("Library");
  const std::string* const id = library ? stream.Read<std::string>("Operator") : nullptr;
  short major = 0, minor = 0;
  int warningMode = 0;
  bool failsafe = false;
  if (!id || !stream.ReadShort(major, "Major") || !stream.ReadShort(minor, "Minor") ||
      !stream.ReadLong(warningMode, "WarningMode") || !stream.ReadBoolean(failsafe, "Failsafe")) {
    return nullptr;
  }
  auto* const load = VyrGetFunctionAddress<VyrLoadFunction>(library->c_str(), ("VyrLoad" + *id).c_str());
  VyrKroOperator* const loaded = load ? load(stream, major, minor) : nullptr;
  if (loaded) {
    loaded->SetWarningMode(warningMode);
    loaded->GetRecord().failsafe |= failsafe;
  }
  return loaded;
}

void SetKroYrkScaleManager(VyrKroOperator* op, VyrKroYrkScaleManager* manager) {
  std::unique_ptr<VyrKroYrkScaleManager> owned(manager);
  if (op) op->GetRecord().scaleManager = std::move(owned);
}
