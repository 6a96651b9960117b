// Makes the construction operators again from their records. A record that cannot be used is reported and gives null.
#include "PrimitiveFactories.h"
#include "TopoDebugTools.h"
#include "VyrEntryPoint.h"
#include "VyrFaceOperator.h"
#include "VyrGeoFactory.h"
#include "VyrKroStream.h"
#include "VyrKroYrkScaleManager.h"
#include "VyrKronull.h"
#include "VyrPCurve.h"
#include "VyrPoint.h"
#include "VyrRemoveFacesInShell.h"
#include "VyrReplay.h"
#include "VyrSolidSphere.h"
#include "VyrSurface.h"
#include "VyrTopSkin.h"
#include "VyrTopVertex.h"
#include "VyrTopWireExtr.h"

namespace {

std::nullptr_t GiveUp() {
  VyrKronull();
  return nullptr;
}

// The part that all records share, and the block of the operator behind it, which stays open as long as this lives.
class Record {
public:
  explicit Record(VyrKroStream& source) : stream(source) {
    VyrTopOperator::LoadInOutput(stream, factory, data, freezeMode_, first, second, result_, &further_, scale_.get());
    stream.OpenReadStreamHeader(position_, headerVersion_);
    isSound = factory && stream.ReadShort(version, "iVersion");
  }
  ~Record() { stream.CloseReadStreamHeader(position_, headerVersion_); }

  // Notes a failed read.
  void Expect(bool isRead) { isSound = isSound && isRead; }
  double GetRatio() const { return scale_->GetScaleRatio(); }
  // Null for an object that is gone or of another kind.
  template <class T>
  T* ReadTag(const char* key = "") {
    int tag = 0;
    Expect(stream.ReadLong(tag, key));
    VyrGeometry* const object = isSound ? scale_->FindObjectFromTag(tag) : nullptr;
    return object && object->IsATypeOf(T::kTypeId) ? static_cast<T*>(object) : nullptr;
  }
  // Gives the operator what it had when it was recorded.
  template <class Operator>
  VyrKroOperator* Finish(std::unique_ptr<Operator> op, bool takesScale) {
    op->SetFreezeMode(freezeMode_);
    op->DefineInputAndOutputObjects(first, second, result_, &further_);
    if (takesScale) SetKroYrkScaleManager(op.get(), scale_.release());
    return op.release();
  }

  VyrKroStream& stream;
  VyrGeoFactory* factory = nullptr;
  VyrTopData data;
  VyrListPtrVyrIKroObject first, second;
  short version = -1;
  bool isSound;

private:
  std::unique_ptr<VyrKroYrkScaleManager> scale_ = std::make_unique<VyrKroYrkScaleManager>();
  VyrBodyFreezeMode freezeMode_ = VyrBodyFreezeOn;
  VyrListPtrVyrIKroObject further_;
  VyrBody* result_ = nullptr;
  long position_ = 0;
  short headerVersion_ = 0;
};

// Curves of one border or wire, brought to the scale of the replay.
struct Curves {
  Curves(Record& record, int kind, double ratio = 1) {
    VyrCurve** read = nullptr;
    VyrCrvLimits* readLimits = nullptr;
    short* readSenses = nullptr;
    TopoDebugTools::ReadCurvesFromStream(record.stream, record.factory, count, read, readLimits, readSenses);
    for (int i = 0; i < count; ++i) {
      record.Expect(read[i] && read[i]->IsATypeOf(kind) && !readLimits[i].IsEmpty());
      if (!record.isSound) break;
      const auto rescale = [&](const VyrCrvParam& at) { return VyrCrvParam(at.GetParam() * ratio, read[i]); };
      curves.push_back(read[i]);
      limits.emplace_back(rescale(readLimits[i].GetLow()), rescale(readLimits[i].GetHigh()));
      senses.push_back(readSenses[i]);
    }
    delete[] read;
    delete[] readLimits;
    delete[] readSenses;
  }
  std::vector<VyrPCurve*> GetPCurves() const {
    std::vector<VyrPCurve*> pcurves;
    for (VyrCurve* const curve : curves) pcurves.push_back(static_cast<VyrPCurve*>(curve));
    return pcurves;
  }

  int count = 0;
  std::vector<VyrCurve*> curves;
  std::vector<VyrCrvLimits> limits;
  std::vector<short> senses;
};

// What the records of vertices, wires and skins begin with. Older ones do not say whether journals name geometry.
struct Settings {
  explicit Settings(Record& record) {
    record.Expect(record.version == 1 || record.version == 2);
    if (record.version == 2) record.Expect(record.stream.ReadLong(namesGeometry));
    record.Expect(record.stream.ReadDouble(tolerance, "iTolerance"));
  }
  void ApplyTo(VyrGeoToTopOperator& op, double ratio = 1) const {
    op.SetTolerance(tolerance * ratio);
    op.SetUseGeometriesInJournalItems(namesGeometry);
  }

  int namesGeometry = 1;
  double tolerance = 0;
};

// ---- Loaders

VyrKroOperator* LoadVertex(VyrKroStream& stream, short, short) {
  Record record(stream);
  const Settings settings(record);
  short hasPoint = 0;
  record.Expect(stream.ReadShort(hasPoint));
  VyrPoint* const point = hasPoint ? record.ReadTag<VyrPoint>() : nullptr;
  if (!record.isSound || (hasPoint && !point)) return GiveUp();
  std::unique_ptr<VyrTopVertex> op(VyrCreateTopVertex(record.factory, &record.data, point));
  settings.ApplyTo(*op);
  return record.Finish(std::move(op), false);
}

VyrKroOperator* LoadWire(VyrKroStream& stream, short, short) {
  Record record(stream);
  const Settings settings(record);
  if (!record.isSound) return GiveUp();
  const double ratio = record.GetRatio();
  Curves parts(record, VyrCurve::kTypeId, ratio);
  int isClosed = 0;
  short hasCut = 0;
  record.Expect(stream.ReadLong(isClosed) && stream.ReadShort(hasCut));
  if (!record.isSound || parts.count == 0) return GiveUp();
  VyrCrvParam cut;
  if (hasCut) record.Expect(stream.ReadCrvParam(cut, parts.curves[0]) && !cut.IsUnset());
  std::unique_ptr<VyrTopWireExtr> op(record.isSound ? VyrCreateTopOldWire(record.factory, &record.data, parts.count,
                                                                          parts.curves.data(), parts.limits.data(),
                                                                          parts.senses.data())
                                                    : nullptr);
  if (!op) return GiveUp();
  settings.ApplyTo(*op, ratio);
  if (isClosed) op->ForceWireClosure();
  if (hasCut) op->SetSemiClosureParam(VyrCrvParam(cut.GetParam() * ratio, parts.curves[0]));
  return record.Finish(std::move(op), true);
}

VyrTopSkin* CreateSkin(Record& record, short kind, VyrSurface* surface, const VyrSurLimits* limits, Curves& border) {
  if (!record.isSound) return nullptr;
  if (kind == 1) return surface ? VyrCreateTopSkin(record.factory, &record.data, surface, limits) : nullptr;
  if (kind != 2 || border.count == 0) return nullptr;
  return VyrCreateTopSkin(record.factory, &record.data, surface, border.count, border.GetPCurves().data(),
                          border.limits.data(), border.senses.data());
}

VyrKroOperator* LoadSkin(VyrKroStream& stream, short, short) {
  Record record(stream);
  const Settings settings(record);
  short kind = 0, hasSurface = 0, hasLimits = 0;
  int closesU = 0, closesV = 0, holes = 0;
  record.Expect(stream.ReadShort(kind) && stream.ReadShort(hasSurface));
  VyrSurface* const surface = hasSurface ? record.ReadTag<VyrSurface>("iSurface") : nullptr;
  VyrSurLimits limits;
  record.Expect(stream.ReadShort(hasLimits) && (!hasLimits || stream.ReadSurLimits(limits, surface)));
  if (!record.isSound) return GiveUp();
  Curves border(record, VyrPCurve::kTypeId);
  record.Expect(stream.ReadLong(closesU) && stream.ReadLong(closesV) && stream.ReadLong(holes) && holes >= 0);
  std::unique_ptr<VyrTopSkin> op(CreateSkin(record, kind, surface, hasLimits ? &limits : nullptr, border));
  if (!op) return GiveUp();
  settings.ApplyTo(*op);
  if (closesU) op->ForceSkinClosureInU();
  if (closesV) op->ForceSkinClosureInV();
  for (; holes > 0; --holes) {
    Curves hole(record, VyrPCurve::kTypeId);
    if (!record.isSound || hole.count == 0) return GiveUp();
    op->SetInternalLoop(hole.count, hole.GetPCurves().data(), hole.limits.data(), hole.senses.data());
  }
  return record.Finish(std::move(op), false);
}

// The geometry stands among the declared inputs: the surface, or the p-curves of one border after the other.
VyrKroOperator* LoadFace(VyrKroStream& stream, short, short) {
  Record record(stream);
  double tolerance = 0;
  int namesGeometry = 0;
  bool hasSurface = false;
  short outer = 0, holes = 0;
  record.Expect(stream.ReadDouble(tolerance, "Tolerance") && stream.ReadLong(namesGeometry) &&
                stream.ReadBoolean(hasSurface, "SurfaceDefined") && stream.ReadShort(outer, "NbPCurves") &&
                stream.ReadShort(holes, "NbInternalLoops"));
  if (!record.isSound) return GiveUp();
  if (record.version != 1) VyrKronull();
  if (hasSurface && outer != 0) return nullptr;

  int next = 1;
  const auto take = [&](int count) {
    std::vector<VyrPCurve*> pcurves;
    record.Expect(count > 0 && count <= record.first.Size() - next + 1);
    for (int i = 0; record.isSound && i < count; ++i) {
      VyrGeometry* const object = record.first[next++];
      record.Expect(object && object->IsATypeOf(VyrPCurve::kTypeId));
      if (record.isSound) pcurves.push_back(static_cast<VyrPCurve*>(object));
    }
    return pcurves;
  };
  std::unique_ptr<VyrFaceOperator> op;
  if (hasSurface) {
    VyrGeometry* const surface = record.first[next++];
    if (!surface || !surface->IsATypeOf(VyrSurface::kTypeId)) return GiveUp();
    op = std::make_unique<VyrFaceOperator>(record.factory, &record.data, static_cast<VyrSurface*>(surface));
  } else {
    const std::vector<VyrPCurve*> pcurves = take(outer);
    if (!record.isSound) return GiveUp();
    op = std::make_unique<VyrFaceOperator>(record.factory, &record.data, static_cast<int>(outer), pcurves.data());
  }
  for (int i = 1; i <= holes; ++i) {
    short count = 0;
    record.Expect(stream.ReadShort(count, ("NbPCurvesInternalLoop" + std::to_string(i)).c_str()));
    std::vector<VyrPCurve*> pcurves = take(count);
    if (!record.isSound) return GiveUp();
    op->AddInternalLoop(count, pcurves.data());
  }
  op->SetTolerance(tolerance * record.GetRatio());
  op->SetUseGeometriesInJournalItems(namesGeometry);
  return record.Finish(std::move(op), true);
}

VyrKroOperator* LoadSphere(VyrKroStream& stream, short, short) {
  Record record(stream);
  double radius = 0;
  VyrMathPoint centre;
  int hasTopData = 0, isDone = 0;
  record.Expect(record.version == 1 && stream.ReadDouble(radius, "iRadius") && stream.ReadPoint(centre, "Center") &&
                stream.ReadLong(hasTopData, "TopDataConstructor") && stream.ReadLong(isDone, "AlreadyDone"));
  if (!record.isSound) return GiveUp();
  const double ratio = record.GetRatio();
  std::unique_ptr<VyrSolidSphere> op(
      VyrTopCreateSolidSphere(record.factory, &record.data, VyrMathO + (centre - VyrMathO) * ratio, radius * ratio));
  if (isDone) op->Run();
  return record.Finish(std::move(op), true);
}

VyrKroOperator* LoadRemoveFaces(VyrKroStream& stream, short, short) {
  Record record(stream);
  record.Expect(record.version >= 1 && record.version <= 3);
  if (!record.isSound) return GiveUp();
  const bool hasFirst = record.first.Size() > 0, hasSecond = record.second.Size() > 0;
  if (record.version == 1 ? hasFirst || !hasSecond : !hasFirst || hasSecond) return nullptr;
  auto op = std::make_unique<VyrRemoveFacesInShell>(record.factory, &record.data, nullptr, nullptr);
  if (!op->ReadInput(stream, record.version)) return GiveUp();
  return record.Finish(std::move(op), false);
}

constexpr char kLibrary[] = "VyrQuillonLight";
const VyrEntryPoint loaders[] = {
    {kLibrary, "VyrLoadVyrTopVertex", &LoadVertex}, {kLibrary, "VyrLoadVyrTopWire", &LoadWire},
    {kLibrary, "VyrLoadVyrTopSkin", &LoadSkin},     {kLibrary, "VyrLoadFaceOperator", &LoadFace},
    {kLibrary, "VyrLoadSolidSphere", &LoadSphere},  {kLibrary, "VyrLoadVyrRemoveFacesInShell", &LoadRemoveFaces}};

}  // namespace
