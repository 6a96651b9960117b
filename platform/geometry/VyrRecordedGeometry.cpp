// What records know of geometry: links, embedded copies, parameters and limits.
#include "VyrCloneManager.h"
#include "VyrCrvLimits.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrGeometry.h"
#include "VyrKroContainer.h"
#include "VyrKroReplayContext.h"
#include "VyrKroStream.h"
#include "VyrKroYrkScaleManager.h"
#include "VyrRecordCopies.h"
#include "VyrSurLimits.h"

namespace {

// Recorded reference to an object that is not copied. The tag is taken when the link is written,
// so a replay with maps can look up the twin by number without touching the object.
struct Link {
  VyrRef<VyrGeometry> object;
  unsigned int tag;

  explicit Link(VyrGeometry* linked) : object(linked), tag(linked ? linked->GetTag() : 0) {}
  // The object itself unless the replay maps it; null for one that is gone.
  VyrGeometry* FindTwin(const VyrKroReplayContext* context) const {
    // With maps the tag alone decides, and the recorded object is not used as a substitute when no
    // twin turns up.
    if (context && context->HasMaps()) {
      VyrGeometry* twin = nullptr;
      context->FindTwin(tag, twin);
      return twin;
    }
    return object && !object->IsDeleted() ? object.get() : nullptr;
  }
};
using Links = std::vector<Link>;

// Copies owned by the record, kept as masters from which each reading makes further copies.
struct Embedded {
  std::vector<VyrRef<VyrGeometry>> masters;
};

// Parameter without its curve: the reader names the curve, which may be another one than at
// recording. The flag keeps an unset parameter unset.
struct CurvePlace {
  double value;
  bool isUnset;

  explicit CurvePlace(const VyrCrvParam& param) : value(param.GetParam()), isUnset(param.IsUnset()) {}
  VyrCrvParam On(const VyrCurve* curve) const { return isUnset ? VyrCrvParam() : VyrCrvParam(value, curve); }
};
struct CurveRange {
  CurvePlace low, high;
};
struct SurfacePlace {
  double u, v;
};
struct SurfaceRange {
  double lowU, lowV, highU, highV;
};

}  // namespace

// ---- Links

void VyrKroStream::WriteObject(VyrGeometry* object, const char* key) {
  Write(Link(object), key);
}

// True tells that the entry exists. The object may still come back null, for a null link or one
// whose object is gone.
bool VyrKroStream::ReadObject(VyrGeometry*& object, const char* key) {
  const Link* const link = Read<Link>(key);
  if (link) object = link->FindTwin(context_);
  return link;
}

void VyrKroStream::WriteLinkedObjects(const VyrListPtrVyrGeometry& objects, const char* key) {
  Write(Links(objects.begin(), objects.end()), key);
}

// Appends to the list without clearing it; an object that is gone still takes its place as null,
// so positions match those written.
bool VyrKroStream::ReadLinkedObjects(VyrListPtrVyrGeometry& objects, const char* key) {
  const Links* const links = Read<Links>(key);
  if (!links) return false;
  for (const Link& link : *links) objects.Append(link.FindTwin(context_));
  return true;
}

// ---- Embedded copies

namespace {
// Used for writing and for reading alike: both put fresh copies into the factory that the stream
// owns.
VyrListPtrVyrGeometry CopyIntoRecord(VyrKroStream& stream, const VyrListPtrVyrGeometry& objects) {
  const VyrGeometry* source = nullptr;
  // Finds the first object that is not null, whose tolerance gives the new factory its scale and
  // resolution. With nulls only, the default tolerance serves.
  for (const VyrGeometry* object : objects) source = source ? source : object;
  std::shared_ptr<void>& own = stream.GetOwnFactory();
  // Made once per stream, so later objects join a factory with the scale of the first ones. The
  // pointer carries its own closing function, since its type is void.
  if (!own) {
    const VyrTolerance& tolerance = source ? source->GetTolerance() : VyrGetDefaultTolerance();
    own = std::shared_ptr<VyrGeoFactory>(VyrCreateKroContainer(tolerance.GetScaleCategory(), tolerance.GetResolution()),
                                         VyrCloseKroContainer);
  }
  // All objects go through one manager and one run, and the images are read afterwards in the
  // order of the input, so nulls and repeated objects keep their positions.
  VyrCloneManager manager(static_cast<VyrGeoFactory*>(own.get()));
  for (VyrGeometry* object : objects) manager.Add(object);
  manager.Run();
  VyrListPtrVyrGeometry copies;
  for (const VyrGeometry* object : objects) copies.Append(manager.ReadImage(object));
  return copies;
}
}  // namespace

void VyrWriteCopies(VyrKroStream& stream, const VyrListPtrVyrGeometry& objects, const char* key) {
  const VyrListPtrVyrGeometry copies = CopyIntoRecord(stream, objects);
  stream.Write(Embedded{{copies.begin(), copies.end()}}, key);
}

bool VyrReadCopies(VyrKroStream& stream, int count, VyrListPtrVyrGeometry& objects, const char* key) {
  const Embedded* const embedded = stream.Read<Embedded>(key);
  if (!embedded) return false;
  VyrListPtrVyrGeometry masters;
  for (const VyrRef<VyrGeometry>& master : embedded->masters) masters.Append(master.get());
  // Cuts the list down to the entries asked for: a count of 5 with 3 masters leaves 3, a count of
  // 2 leaves the first 2.
  masters.Size(std::min(count, masters.Size()));
  // The masters are copied again instead of being handed out, so a caller may remove what it gets
  // and the next reading still finds them.
  objects.Append(CopyIntoRecord(stream, masters));
  return true;
}

void VyrKroStream::WriteGeometryW8(VyrGeometry** objects, int count, const char* key) {
  VyrListPtrVyrGeometry list;
  for (int i = 0; i < count; ++i) list.Append(objects[i]);
  VyrWriteCopies(*this, list, key);
}

bool VyrKroStream::ReadGeometryW8(VyrGeometry** objects, int count, const char* key) {
  VyrListPtrVyrGeometry copies;
  if (!VyrReadCopies(*this, count, copies, key)) return false;
  // The list counts from 1 and the array from 0.
  for (int i = 0; i < count; ++i) objects[i] = copies[i + 1];
  return true;
}

// ---- Parameters and limits

void VyrKroStream::WriteCrvParam(const VyrCrvParam& parameter, const char* key) {
  Write(CurvePlace(parameter), key);
}

// Without an entry the caller's parameter stays untouched, as in the other readers of parameters
// and limits below.
bool VyrKroStream::ReadCrvParam(VyrCrvParam& parameter, VyrCurve* curve, const char* key) {
  const CurvePlace* const place = Read<CurvePlace>(key);
  if (place) parameter = place->On(curve);
  return place;
}

void VyrKroStream::WriteSurParam(const VyrSurParam& parameter, const char* key) {
  Write(SurfacePlace{parameter.GetU(), parameter.GetV()}, key);
}

bool VyrKroStream::ReadSurParam(VyrSurParam& parameter, VyrSurface* surface, const char* key) {
  const SurfacePlace* const place = Read<SurfacePlace>(key);
  if (place) parameter = VyrSurParam(place->u, place->v, surface);
  return place;
}

void VyrKroStream::WriteCrvLimits(const VyrCrvLimits& limits, const char* key) {
  Write(CurveRange{CurvePlace(limits.GetLow()), CurvePlace(limits.GetHigh())}, key);
}

bool VyrKroStream::ReadCrvLimits(VyrCrvLimits& limits, VyrCurve* curve, const char* key) {
  const CurveRange* const range = Read<CurveRange>(key);
  // Each end is tied to the given curve on its own, so a range with one unset end comes back that
  // way.
  if (range) limits = VyrCrvLimits(range->low.On(curve), range->high.On(curve));
  return range;
}

void VyrKroStream::WriteSurLimits(const VyrSurLimits& limits, const char* key) {
  // The four numbers are filled by the call that follows; the surface is not recorded and must be
  // given again on reading.
  SurfaceRange range;
  limits.GetExtremities(range.lowU, range.lowV, range.highU, range.highV);
  Write(range, key);
}

bool VyrKroStream::ReadSurLimits(VyrSurLimits& limits, VyrSurface* surface, const char* key) {
  const SurfaceRange* const range = Read<SurfaceRange>(key);
  if (range) limits.SetExtremities(range->lowU, range->lowV, range->highU, range->highV, surface);
  return range;
}

// ---- Object map of a loaded record

VyrGeometry* VyrKroYrkScaleManager::FindObjectFromTag(unsigned int recordedTag) const {
  VyrGeometry* twin = nullptr;
  // Maps take precedence. Only without them is the recorded tag looked up directly in the working
  // container, and without a container the answer is null.
  if (context_.HasMaps()) {
    context_.FindTwin(recordedTag, twin);
  } else if (const VyrGeoFactory* const factory = GetWorkingContainer()) {
    twin = factory->FindObjectFromTag(recordedTag);
  }
  return twin;
}

VyrGeometry* VyrKroYrkScaleManager::MapObject(VyrGeometry* object) const {
  // Starts from the object itself, which is what the caller gets back unless the lookup sets a
  // twin; null stays null.
  VyrGeometry* twin = object;
  if (object) context_.FindTwin(object->GetTag(), twin);
  return twin;
}
