#include "VyrKroOperator.h"

#include "VyrErrors.h"
#include "VyrExtKroReplay.h"
#include "VyrKroRunScope.h"

namespace {
VyrKroStream* recordStream = nullptr;
}

VyrKroOperator::VyrKroOperator(VyrGeoFactory* factory) : factory_(factory) {}
VyrKroOperator::~VyrKroOperator() = default;

int VyrKroOperator::Run() {
  const VyrKroRunScope scope;
  DeclareInputs();
  short major = -1, minor = -1;
  const auto replay = VyrRef<VyrExtKroReplay>::Adopt(AskForReplay(major, minor));
  if (replay && recordStream) WriteRecord(*replay, major, minor);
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
  if (!record_) record_ = std::make_shared<VyrOperatorRecord>();
  return *record_;
}

void VyrKroOperator::SetExtension(VyrExtGeoOperator* extension) {
  if (extension == extension_.get()) return;
  extension_.reset(extension);
  if (!extension) return;
  if (record_) {
    record_->Join(*extension->record_);
    extension->record_ = record_;
  } else {
    record_ = extension->record_;
  }
}

void VyrKroOperator::AppendWarning(VyrKroDiagnosis* warning) {
  if (warning) GetRecord().warnings.emplace_back(warning);
}

VyrTopOpInError* VyrKroOperator::GetWarning() {
  if (!record_ || record_->warnings.empty()) return nullptr;
  auto error = std::make_unique<VyrTopOpInError>(0);
  for (const VyrRef<VyrKroDiagnosis>& warning : record_->warnings) error->AppendDiagnosis(warning.get());
  record_->warnings.clear();
  return error.release();
}

VyrExtKroReplay* VyrKroOperator::IsRecordable(short& major, short& minor) {
  major = minor = -1;
  return nullptr;
}

void VyrKroOperator::SetRecordStream(VyrKroStream* stream) {
  recordStream = stream;
}

void VyrKroOperator::WriteRecord(VyrExtKroReplay&, short, short) {
  VyrThrowNotImplemented();
}
void VyrKroOperator::WriteInput(VyrKroStream&) {
  VyrThrowNotImplemented();
}
void VyrKroOperator::WriteOutput(VyrKroStream&) {
  VyrThrowNotImplemented();
}
bool VyrKroOperator::ValidateOutput(VyrKroStream&, VyrKroOutput&, int) {
  VyrThrowNotImplemented();
}
void VyrKroOperator::Dump(VyrKroOutput&) {
  VyrThrowNotImplemented();
}
void VyrKroOperator::DumpOutput(VyrKroOutput&) {
  VyrThrowNotImplemented();
}
void VyrKroOperator::DumpOutput(VyrKroStream&, VyrKroOutput&, int) {
  VyrThrowNotImplemented();
}

void SetKroYrkScaleManager(VyrKroOperator* op, VyrKroYrkScaleManager* manager) {
  std::unique_ptr<VyrKroYrkScaleManager> owned(manager);
  if (op) op->GetRecord().scaleManager = std::move(owned);
}
