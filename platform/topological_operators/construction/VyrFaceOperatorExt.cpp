/*
 * Makes a shell from curves on a surface, or from a surface with optional borders. The
 * constructors and AddInternalLoop gather the borders in order and register their curves as input
 * geometry. Build passes them to the skin maker, and WriteBlock records how many there are.
 * Without a given surface the first border supplies it.
 */
#include "VyrFaceOperatorExt.h"

#include "VyrFace.h"
#include "VyrKroStream.h"
#include "VyrPCurve.h"
#include "VyrRecordWriter.h"
#include "VyrShell.h"
#include "VyrSurface.h"

VyrFaceOperatorExt::VyrFaceOperatorExt(VyrGeoFactory* factory, int n, VyrPCurve* const* pcurves, VyrBody* body,
                                       VyrBodyFreezeMode mode, VyrKroJournalList* journal)
    : VyrGeoToTopOperatorExt(factory, body, mode, journal) {
  AddBorder(n, pcurves);
}

VyrFaceOperatorExt::VyrFaceOperatorExt(VyrGeoFactory* factory, VyrSurface* surface, VyrBody* body,
                                       VyrBodyFreezeMode mode, VyrKroJournalList* journal)
    : VyrGeoToTopOperatorExt(factory, body, mode, journal), surface_(surface) {
  if (surface) AddGeometry(surface);
}

VyrFaceOperatorExt::VyrFaceOperatorExt(VyrGeoFactory* factory, VyrTopData* data, int n, VyrPCurve* const* pcurves)
    : VyrGeoToTopOperatorExt(factory, data, nullptr) {
  AddBorder(n, pcurves);
}

VyrFaceOperatorExt::VyrFaceOperatorExt(VyrGeoFactory* factory, VyrTopData* data, VyrSurface* surface)
    : VyrGeoToTopOperatorExt(factory, data, nullptr), surface_(surface) {
  if (surface) AddGeometry(surface);
}

void VyrFaceOperatorExt::AddBorder(int n, VyrPCurve* const* pcurves) {
  borders_.push_back(VyrMakeCurveParts(n, pcurves));
  for (const VyrCurvePart& part : borders_.back()) AddGeometry(part.curve);
}

void VyrFaceOperatorExt::AddInternalLoop(int n, VyrPCurve** pcurves) {
  // An internal loop differs from the outer border only by its place in the list.
  AddBorder(n, pcurves);
}

VyrFace* VyrFaceOperatorExt::GetFace() const {
  return GetBuilt() ? static_cast<VyrFace*>(GetBuilt()->GetCell(1)) : nullptr;
}

VyrDomain* VyrFaceOperatorExt::Build(VyrBody* into) {
  VyrSkinMaker maker(into, GetTolerance());
  if (surface_) {
    maker.AddSurface(surface_, surface_->GetLimits(), borders_);
  } else if (!borders_.empty() && !borders_.front().empty()) {
    // The surface is that of the very first curve, which must therefore be a parameter curve, as
    // the cast does not check it.
    maker.AddFace(static_cast<VyrPCurve*>(borders_.front().front().curve)->GetSurface(), borders_);
  } else {
    throw VyrTopOpInError("TopOpInNull");
  }
  return maker.MakeShell();
}

void VyrFaceOperatorExt::WriteBlock(VyrKroStream& stream) const {
  const auto count = [](const VyrSkinMaker::Border& border) { return static_cast<short>(border.size()); };
  const VyrRecordWriter record(stream, 1);
  stream.WriteDouble(GetTolerance(), "Tolerance");
  stream.WriteLong(GetOptions().namesGeometry);
  stream.WriteBoolean(surface_ != nullptr, "SurfaceDefined");
  // With a surface given, each border counts as an internal loop; otherwise the first is the outer
  // one. Borders of 4 and 3 curves without a surface write 4, then 1 loop, then 3. With a surface
  // they write 0, then 2 loops, then 4 and 3.
  const std::size_t firstHole = surface_ || borders_.empty() ? 0 : 1;
  stream.WriteShort(firstHole ? count(borders_.front()) : 0, "NbPCurves");
  stream.WriteShort(static_cast<short>(borders_.size() - firstHole), "NbInternalLoops");
  for (std::size_t i = firstHole; i < borders_.size(); ++i) {
    stream.WriteShort(count(borders_[i]), ("NbPCurvesInternalLoop" + std::to_string(i - firstHole + 1)).c_str());
  }
}
