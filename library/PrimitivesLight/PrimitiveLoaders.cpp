// Makes the construction operators again from their records. A record that cannot be used is reported and gives null.
#include "PrimitiveFactories.h"
#include "TopoDebugTools.h"
#include "VyrEntryPoint.h"
#include "VyrFaceOperator.h"
#include "VyrGeoFactory.h"
#include "VyrKroStream.h"
#include "VyrKronull.h"
#include "VyrLibraryName.h"
#include "VyrPCurve.h"
#include "VyrPoint.h"
#include "VyrRecordReader.h"
#include "VyrRemoveFacesInShell.h"
#include "VyrReplay.h"
#include "VyrSolidSphere.h"
#include "VyrSurface.h"
#include "VyrTopSkin.h"
#include "VyrTopVertex.h"
#include "VyrTopWireExtr.h"

namespace {

// Curves of one border or wire, brought to the scale of the replay.
struct Curves {
  // Takes a whole list from the stream. After a failure count can be larger than the vectors, so
  // callers must ask record.IsSound() before they use count with the data.
  Curves(VyrRecordReader& record, int kind, double ratio = 1) {
    VyrCurve** read = nullptr;
    VyrCrvLimits* readLimits = nullptr;
    short* readSenses = nullptr;
    TopoDebugTools::ReadCurvesFromStream(record.GetStream(), record.GetFactory(), count, read, readLimits, readSenses);
    for (int i = 0; i < count; ++i) {
      // The type test is what makes the cast in GetPCurves valid. Empty limits are refused as
      // well.
      record.Expect(read[i] && read[i]->IsATypeOf(kind) && !readLimits[i].IsEmpty());
      // Leaves the loop, not the constructor, so that the three arrays are still released below.
      if (!record.IsSound()) break;
      // With a ratio of 0.001 a parameter of 2500 becomes 2.5, tied to the curve just read.
      // P-curves are read with the default ratio of 1, which leaves their parameters alone.
      const auto rescale = [&](const VyrCrvParam& at) { return VyrCrvParam(at.GetParam() * ratio, read[i]); };
      curves.push_back(read[i]);
      limits.emplace_back(rescale(readLimits[i].GetLow()), rescale(readLimits[i].GetHigh()));
      senses.push_back(readSenses[i]);
    }
    // Only the arrays go; the curves they pointed to live on in the vector.
    delete[] read;
    delete[] readLimits;
    delete[] readSenses;
  }
  // In the calls below the returned vector is a temporary, which lasts until the full call
  // expression ends.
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
struct Settings : VyrGeoToTopOptions {
  // The defaults are put in first, so a record without the naming flag keeps the value 1.
  explicit Settings(VyrRecordReader& record) : VyrGeoToTopOptions{.namesGeometry = 1, .tolerance = 0} {
    record.Read<VyrGeoToTopOptions>(*this, kGeoToTopOptions);
  }
  // The ratio brings the tolerance to the replay's scale: 0.1 with a ratio of 0.01 becomes 0.001.
  void ApplyTo(VyrGeoToTopOperator& op, double ratio = 1) const {
    op.SetTolerance(tolerance * ratio);
    op.SetUseGeometriesInJournalItems(namesGeometry);
  }
};

// ---- Loaders

VyrKroOperator* LoadVertex(VyrKroStream& stream, short, short) {
  VyrRecordReader record(stream, 2);
  const Settings settings(record);
  short hasPoint = 0;
  record.Expect(stream.ReadShort(hasPoint));
  VyrPoint* const point = hasPoint ? record.ReadTag<VyrPoint>() : nullptr;
  // A vertex without a point is allowed and goes on with null. A point that is announced but
  // cannot be read is not.
  if (!record.IsSound() || (hasPoint && !point)) return record.GiveUp();
  std::unique_ptr<VyrTopVertex> op(VyrCreateTopVertex(record.GetFactory(), record.GetTopData(), point));
  settings.ApplyTo(*op);
  return record.Finish(std::move(op));
}

// The reads must keep the order of the record: settings, curves, closure flag, cut flag, cut. The
// cut comes last because it is a parameter on the first curve, which has to exist by then.
VyrKroOperator* LoadWire(VyrKroStream& stream, short, short) {
  VyrRecordReader record(stream, 2);
  const Settings settings(record);
  if (!record.IsSound()) return record.GiveUp();
  const double ratio = record.GetScaleRatio();
  Curves parts(record, VyrCurve::kTypeId, ratio);
  int isClosed = 0;
  short hasCut = 0;
  record.Expect(stream.ReadLong(isClosed) && stream.ReadShort(hasCut));
  // An empty list is refused here, before curves[0] is used for the cut.
  if (!record.IsSound() || parts.count == 0) return record.GiveUp();
  VyrCrvParam cut;
  if (hasCut) record.Expect(stream.ReadCrvParam(cut, parts.curves[0]) && !cut.IsUnset());
  // The operator is null for an unsound record and also when the creator refuses the curves, so
  // one test covers both.
  std::unique_ptr<VyrTopWireExtr> op(record.IsSound() ? VyrCreateTopOldWire(record.GetFactory(), record.GetTopData(),
                                                                            parts.count, parts.curves.data(),
                                                                            parts.limits.data(), parts.senses.data())
                                                      : nullptr);
  if (!op) return record.GiveUp();
  settings.ApplyTo(*op, ratio);
  if (isClosed) op->ForceWireClosure();
  // The cut was read at the recorded scale and must be scaled like the limits. With a ratio of
  // 0.001, limits 0 to 1000 and a cut at 400 become 0 to 1 and 0.4.
  if (hasCut) op->SetSemiClosureParam(VyrCrvParam(cut.GetParam() * ratio, parts.curves[0]));
  return record.Finish(std::move(op));
}

// Kind 1 needs a surface and takes the optional limits; kind 2 needs at least one border curve.
// Other kinds give null, which LoadSkin turns into a refusal.
VyrTopSkin* CreateSkin(VyrRecordReader& record, short kind, VyrSurface* surface, const VyrSurLimits* limits,
                       Curves& border) {
  if (!record.IsSound()) return nullptr;
  if (kind == 1) return surface ? VyrCreateTopSkin(record.GetFactory(), record.GetTopData(), surface, limits) : nullptr;
  if (kind != 2 || border.count == 0) return nullptr;
  return VyrCreateTopSkin(record.GetFactory(), record.GetTopData(), surface, border.count, border.GetPCurves().data(),
                          border.limits.data(), border.senses.data());
}

VyrKroOperator* LoadSkin(VyrKroStream& stream, short, short) {
  VyrRecordReader record(stream, 2);
  const Settings settings(record);
  short kind = 0, hasSurface = 0, hasLimits = 0;
  int closesU = 0, closesV = 0, holes = 0;
  record.Expect(stream.ReadShort(kind) && stream.ReadShort(hasSurface));
  VyrSurface* const surface = hasSurface ? record.ReadTag<VyrSurface>("iSurface") : nullptr;
  VyrSurLimits limits;
  // The limits stand in the record only when the flag is set, so they are read only then.
  record.Expect(stream.ReadShort(hasLimits) && (!hasLimits || stream.ReadSurLimits(limits, surface)));
  if (!record.IsSound()) return record.GiveUp();
  // The border is read for kind 1 too, since its list stands in the stream before the closure
  // flags.
  Curves border(record, VyrPCurve::kTypeId);
  record.Expect(stream.ReadLong(closesU) && stream.ReadLong(closesV) && stream.ReadLong(holes) && holes >= 0);
  std::unique_ptr<VyrTopSkin> op(CreateSkin(record, kind, surface, hasLimits ? &limits : nullptr, border));
  if (!op) return record.GiveUp();
  settings.ApplyTo(*op);
  if (closesU) op->ForceSkinClosureInU();
  if (closesV) op->ForceSkinClosureInV();
  for (; holes > 0; --holes) {
    Curves hole(record, VyrPCurve::kTypeId);
    // An inner loop without curves spoils the whole record. The operator made so far is deleted by
    // its unique_ptr.
    if (!record.IsSound() || hole.count == 0) return record.GiveUp();
    op->SetInternalLoop(hole.count, hole.GetPCurves().data(), hole.limits.data(), hole.senses.data());
  }
  return record.Finish(std::move(op));
}

// A border needs at least one p-curve. A bad count makes the record unsound but still returns a
// vector, so callers test IsSound() before using it.
std::vector<VyrPCurve*> TakeBorder(VyrRecordReader& record, int count) {
  record.Expect(count > 0);
  const VyrListPtrVyrPCurve pcurves = record.TakeInputs<VyrPCurve>(count);
  return {pcurves.begin(), pcurves.end()};
}

// The geometry stands among the declared inputs: the surface, or the p-curves of one border after the other.
VyrKroOperator* LoadFace(VyrKroStream& stream, short, short) {
  VyrRecordReader record(stream, std::numeric_limits<short>::max());
  double tolerance = 0;
  int namesGeometry = 0;
  bool hasSurface = false;
  short outer = 0, holes = 0;
  record.Expect(stream.ReadDouble(tolerance, "Tolerance") && stream.ReadLong(namesGeometry) &&
                stream.ReadBoolean(hasSurface, "SurfaceDefined") && stream.ReadShort(outer, "NbPCurves") &&
                stream.ReadShort(holes, "NbInternalLoops"));
  if (!record.IsSound()) return record.GiveUp();
  // Another version calls VyrKronull, but loading goes on.
  if (record.GetVersion() != 1) VyrKronull();
  // A surface and an outer border exclude each other, so a record with both gives null.
  if (hasSurface && outer != 0) return nullptr;

  std::unique_ptr<VyrFaceOperator> op;
  if (hasSurface) {
    VyrSurface* const surface = record.TakeInput<VyrSurface>();
    if (!surface) return record.GiveUp();
    op = std::make_unique<VyrFaceOperator>(record.GetFactory(), record.GetTopData(), surface);
  } else {
    const std::vector<VyrPCurve*> pcurves = TakeBorder(record, outer);
    if (!record.IsSound()) return record.GiveUp();
    op = std::make_unique<VyrFaceOperator>(record.GetFactory(), record.GetTopData(), static_cast<int>(outer),
                                           pcurves.data());
  }
  // Names count from 1, as in NbPCurvesInternalLoop1. The inputs are taken in turn: with an outer
  // border of 4 and loops of 3 and 1, the loops get inputs 5 to 7 and then 8.
  for (int i = 1; i <= holes; ++i) {
    short count = 0;
    record.Expect(stream.ReadShort(count, ("NbPCurvesInternalLoop" + std::to_string(i)).c_str()));
    std::vector<VyrPCurve*> pcurves = TakeBorder(record, count);
    if (!record.IsSound()) return record.GiveUp();
    op->AddInternalLoop(count, pcurves.data());
  }
  op->SetTolerance(tolerance * record.GetScaleRatio());
  op->SetUseGeometriesInJournalItems(namesGeometry);
  return record.Finish(std::move(op));
}

VyrKroOperator* LoadSphere(VyrKroStream& stream, short, short) {
  VyrRecordReader record(stream, 1);
  double radius = 0;
  VyrMathPoint centre;
  int hasTopData = 0, isDone = 0;
  record.Expect(stream.ReadDouble(radius, "iRadius") && stream.ReadPoint(centre, "Center") &&
                stream.ReadLong(hasTopData, "TopDataConstructor") && stream.ReadLong(isDone, "AlreadyDone"));
  if (!record.IsSound()) return record.GiveUp();
  const double ratio = record.GetScaleRatio();
  // The centre is scaled as a vector from VyrMathO. With that at the origin and a ratio of 0.001,
  // centre (1000,0,2000) and radius 500 become (1,0,2) and 0.5.
  std::unique_ptr<VyrSolidSphere> op(VyrTopCreateSolidSphere(record.GetFactory(), record.GetTopData(),
                                                             VyrMathO + (centre - VyrMathO) * ratio, radius * ratio));
  // The creator that does not run is used above, so that a sphere recorded before its run comes
  // back in that state.
  if (isDone) op->Run();
  return record.Finish(std::move(op));
}

VyrKroOperator* LoadRemoveFaces(VyrKroStream& stream, short, short) {
  VyrRecordReader record(stream, VyrRemoveFacesInShell::kRecordVersion);
  if (!record.IsSound()) return record.GiveUp();
  const bool hasFirst = record.GetInputs().Size() > 0, hasSecond = record.GetConsulted().Size() > 0;
  // Version 1 keeps its cells among the consulted objects and has no inputs; later versions do the
  // reverse. A record that mixes the two or has neither gives null.
  if (record.GetVersion() == 1 ? hasFirst || !hasSecond : !hasFirst || hasSecond) return nullptr;
  // Made directly, because VyrCreateRemoveFacesInShell answers null without a body and faces. Here
  // ReadInput follows to read the input from the stream.
  auto op = std::make_unique<VyrRemoveFacesInShell>(record.GetFactory(), record.GetTopData(), nullptr, nullptr);
  record.Expect(op->ReadInput(stream, record.GetVersion()));
  return record.Finish(std::move(op));
}

// The names are plain strings that the compiler cannot check against the functions.
// VyrLoadFaceOperator and VyrLoadSolidSphere lack the second Vyr that the other names have.
const VyrEntryPoint loaders[] = {{kVyrLibraryName, "VyrLoadVyrTopVertex", &LoadVertex},
                                 {kVyrLibraryName, "VyrLoadVyrTopWire", &LoadWire},
                                 {kVyrLibraryName, "VyrLoadVyrTopSkin", &LoadSkin},
                                 {kVyrLibraryName, "VyrLoadFaceOperator", &LoadFace},
                                 {kVyrLibraryName, "VyrLoadSolidSphere", &LoadSphere},
                                 {kVyrLibraryName, "VyrLoadVyrRemoveFacesInShell", &LoadRemoveFaces}};

}  // namespace
