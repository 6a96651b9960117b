#include "LocationRecord.h"

#include <memory>

#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEntryPoint.h"
#include "VyrFace.h"
#include "VyrKroOutput.h"
#include "VyrKroStream.h"
#include "VyrKroYrkScaleManager.h"
#include "VyrKronull.h"
#include "VyrLocationWireOnShell.h"
#include "VyrReplay.h"
#include "VyrShell.h"
#include "VyrTopTopOperator.h"

namespace {

constexpr short kVersion = 1;

void Tell(const char* way, const char* type, int value, const char* key) {
  VyrKroOutput::GetOut() << way << " in stream, " << type << "   " << value << " " << key << "\n";
}
void TellShort(const char* way, short value, const char* key) {
  Tell(way, "(short)  ", value, key);
}
void TellLong(const char* way, int value, const char* key) {
  Tell(way, "(long)   ", value, key);
}

}  // namespace

LocationRecordWriter::LocationRecordWriter(VyrKroStream& stream) : stream_(stream) {
  stream_.OpenWriteStreamHeader(position_, version_);
  WriteShort(kVersion, "iVersion");
}
LocationRecordWriter::~LocationRecordWriter() {
  stream_.CloseWriteStreamHeader(position_, version_);
}

void LocationRecordWriter::WriteShort(short value, const char* key) {
  stream_.WriteShort(value, key);
  TellShort("write", value, key);
}
void LocationRecordWriter::WriteTag(const VyrGeometry* object, const char* key) {
  const int tag = object ? static_cast<int>(object->GetPersistentTag()) : 0;
  stream_.WriteLong(tag, key);
  TellLong("write", tag, key);
}

namespace {

// The generic part of a record, and the own block behind it, which stays open as long as this lives.
class Reader {
public:
  Reader(VyrKroStream& source, const char* loader) : stream_(source) {
    VyrTopOperator::LoadInOutput(stream_, factory, data, freezeMode_, first_, second_, result_, &further_,
                                 scale_.get());
    stream_.OpenReadStreamHeader(position_, headerVersion_);
    const short version = ReadShort("iVersion", -1);
    if (!factory || version <= kVersion) return;
    VyrKroOutput::GetOut() << loader << ", version replay=" << version << " version soft=" << kVersion
                           << " some information will be lost\n";
    vyrkroerror();
  }
  ~Reader() { stream_.CloseReadStreamHeader(position_, headerVersion_); }
  Reader(const Reader&) = delete;
  Reader& operator=(const Reader&) = delete;

  short ReadShort(const char* key, short unread = 0) {
    short value = unread;
    stream_.ReadShort(value, key);
    TellShort("read ", value, key);
    return value;
  }
  // Null for an object that is gone or of another kind.
  template <class T>
  T* ReadTag(const char* key) {
    int tag = 0;
    stream_.ReadLong(tag, key);
    TellLong("read ", tag, key);
    VyrGeometry* const object = tag ? scale_->FindObjectFromTag(tag) : nullptr;
    return object && object->IsATypeOf(T::kTypeId) ? static_cast<T*>(object) : nullptr;
  }
  VyrKroOperator* Finish(std::unique_ptr<VyrTopOperator> op) {
    op->SetFreezeMode(freezeMode_);
    op->DefineInputAndOutputObjects(first_, second_, result_, &further_);
    op->SetFullyDefinedForInputAndOutputObjects(false);
    SetKroYrkScaleManager(op.get(), scale_.release());
    return op.release();
  }

  VyrGeoFactory* factory = nullptr;
  VyrTopData data;

private:
  VyrKroStream& stream_;
  std::unique_ptr<VyrKroYrkScaleManager> scale_ = std::make_unique<VyrKroYrkScaleManager>();
  VyrBodyFreezeMode freezeMode_ = VyrBodyFreezeOn;
  VyrListPtrVyrIKroObject first_, second_, further_;
  VyrBody* result_ = nullptr;
  long position_ = 0;
  short headerVersion_ = 0;
};

VyrKroOperator* LoadLocation(VyrKroStream& stream, short, short) {
  Reader record(stream, "VyrLoadVyrLocationWireOnShell");
  if (!record.factory) return VyrKronull(), nullptr;
  const auto* const wireBody = record.ReadTag<VyrBody>("WireBodyTag");
  auto* const wire = record.ReadTag<VyrDomain>("WireTag");
  const auto* const supportBody = record.ReadTag<VyrBody>("SupportBodyTag");
  auto* const shell = record.ReadTag<VyrShell>("SupportTag");
  auto op = std::make_unique<VyrLocationWireOnShell>(record.factory, &record.data, wireBody,
                                                     wire && wire->GetDimension() == 1 ? wire : nullptr, supportBody,
                                                     shell, 0);
  if (record.ReadShort("_IgnoreOutsidePart")) op->IgnoreOutsidePart();
  return record.Finish(std::move(op));
}

VyrKroOperator* LoadSplit(VyrKroStream& stream, short, short) {
  Reader record(stream, "VyrLoadVyrTopTopOperator");
  if (!record.factory) return VyrKronull(), nullptr;
  auto op = std::make_unique<VyrTopTopOperator>(record.factory, &record.data, record.ReadTag<VyrBody>("BodyTag"));
  record.ReadShort("ReservedForFutureUse");
  if (record.ReadShort("SplitEdgeSpec")) {
    auto* const edge = record.ReadTag<VyrEdge>("EdgeTag");
    op->SetSplitEdge(edge, record.ReadTag<VyrFace>("FaceTag"));
  }
  return record.Finish(std::move(op));
}

constexpr char kLibrary[] = "VyrQuillonLight";
const VyrEntryPoint loaders[] = {{kLibrary, "VyrLoadVyrLocationWireOnShell", &LoadLocation},
                                 {kLibrary, "VyrLoadVyrTopTopOperator", &LoadSplit}};

}  // namespace
