/*
 * Writes and reads back the records of two operators, a location of a wire on a shell and a
 * topological split, and echoes the values on the platform's output. Objects are stored as
 * persistent tags and looked up again on loading. A loader reads its fields in a fixed order,
 * checks once that the record is sound, and only then builds the operator.
 */
#include "LocationRecord.h"

#include <limits>

#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEntryPoint.h"
#include "VyrFace.h"
#include "VyrKroOutput.h"
#include "VyrKroStream.h"
#include "VyrKronull.h"
#include "VyrLibraryName.h"
#include "VyrLocationWireOnShell.h"
#include "VyrRecordReader.h"
#include "VyrReplay.h"
#include "VyrShell.h"
#include "VyrTopTopOperator.h"

namespace {

// Goes into the records written here and is what the reader compares a record's version with.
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

LocationRecordWriter::LocationRecordWriter(VyrKroStream& stream) : stream_(stream), record_(stream, kVersion) {
  TellShort("write", kVersion, "iVersion");
}

void LocationRecordWriter::WriteShort(short value, const char* key) {
  stream_.WriteShort(value, key);
  TellShort("write", value, key);
}
void LocationRecordWriter::WriteTag(const VyrGeometry* object, const char* key) {
  // Zero stands for no object, and ReadIfAny turns it back into null without a search.
  const int tag = object ? static_cast<int>(object->GetPersistentTag()) : 0;
  stream_.WriteLong(tag, key);
  TellLong("write", tag, key);
}

namespace {

// A newer record is read as far as this version knows it.
class LocationRecordReader : public VyrRecordReader {
public:
  // The base gets the largest short as its limit, so the comparison with kVersion is made here and
  // a newer record leads to a warning instead of a refusal.
  LocationRecordReader(VyrKroStream& stream, const char* loader)
      : VyrRecordReader(stream, std::numeric_limits<short>::max()) {
    TellShort("read ", GetVersion(), "iVersion");
    if (!IsSound() || GetVersion() <= kVersion) return;
    VyrKroOutput::GetOut() << loader << ", version replay=" << GetVersion() << " version soft=" << kVersion
                           << " some information will be lost\n";
    vyrkroerror();
  }

  short ReadShort(const char* key) {
    short value = 0;
    Expect(GetStream().ReadShort(value, key));
    TellShort("read ", value, key);
    return value;
  }
  // Null for an object that is gone or of another kind.
  template <class Kind>
  Kind* ReadIfAny(const char* key) {
    int tag = 0;
    Expect(GetStream().ReadLong(tag, key));
    TellLong("read ", tag, key);
    return tag ? Find<Kind>(tag) : nullptr;
  }
};

VyrKroOperator* LoadLocation(VyrKroStream& stream, short, short) {
  LocationRecordReader record(stream, "VyrLoadVyrLocationWireOnShell");
  const auto* const wireBody = record.ReadIfAny<VyrBody>("WireBodyTag");
  auto* const wire = record.ReadIfAny<VyrDomain>("WireTag");
  const auto* const supportBody = record.ReadIfAny<VyrBody>("SupportBodyTag");
  auto* const shell = record.ReadIfAny<VyrShell>("SupportTag");
  const bool ignoresOutsidePart = record.ReadShort("_IgnoreOutsidePart") != 0;
  // Tested after the last read, so the values above may be meaningless until here and must not be
  // used earlier.
  if (!record.IsSound()) return record.GiveUp();
  // A domain of another dimension than 1 is no wire and is passed on as null.
  auto op = std::make_unique<VyrLocationWireOnShell>(record.GetFactory(), record.GetTopData(), wireBody,
                                                     wire && wire->GetDimension() == 1 ? wire : nullptr, supportBody,
                                                     shell, 0);
  if (ignoresOutsidePart) op->IgnoreOutsidePart();
  return record.Finish(std::move(op));
}

VyrKroOperator* LoadSplit(VyrKroStream& stream, short, short) {
  LocationRecordReader record(stream, "VyrLoadVyrTopTopOperator");
  auto* const body = record.ReadIfAny<VyrBody>("BodyTag");
  // The value is dropped, but it has to be read so that the next read finds its own field.
  record.ReadShort("ReservedForFutureUse");
  const bool splitsEdge = record.ReadShort("SplitEdgeSpec") != 0;
  // The two tags are read only if the flag is set; reading them regardless would take values that
  // belong to what follows.
  auto* const edge = splitsEdge ? record.ReadIfAny<VyrEdge>("EdgeTag") : nullptr;
  auto* const face = splitsEdge ? record.ReadIfAny<VyrFace>("FaceTag") : nullptr;
  if (!record.IsSound()) return record.GiveUp();
  auto op = std::make_unique<VyrTopTopOperator>(record.GetFactory(), record.GetTopData(), body);
  if (splitsEdge) op->SetSplitEdge(edge, face);
  return record.Finish(std::move(op));
}

// The names are the same strings that the loaders give their readers for the version warning.
const VyrEntryPoint loaders[] = {{kVyrLibraryName, "VyrLoadVyrLocationWireOnShell", &LoadLocation},
                                 {kVyrLibraryName, "VyrLoadVyrTopTopOperator", &LoadSplit}};

}  // namespace
