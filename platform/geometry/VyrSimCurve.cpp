#include "VyrSimCurve.h"

#include "VyrErrors.h"
#include "VyrGeoInput.h"

VyrSimCurve::VyrSimCurve(VyrGeoFactory* factory, const VyrListPtrVyrCurve& curves,
                         const std::vector<VyrCrvLimits>& limits, const std::vector<short>& orientations)
    : VyrEdgeCurve(factory) {
  std::vector<Part> parts;
  parts.reserve(limits.size());
  for (std::size_t i = 0; i < limits.size(); ++i) {
    parts.push_back(MakePart(curves[i + 1], limits[i], orientations[i] * orientations[0]));
  }
  // The first curve gives the range; the stretches of the others may end before it does.
  for (const Part& part : parts) {
    if (!VyrIsDefinedAt(*part.curve, part.start) || !VyrIsDefinedAt(*part.curve, part.end)) {
      throw VyrKroInputError("CurveInLimits");
    }
  }
  Assemble(std::move(parts));
}

VyrSimCurve* VyrSimCurve::CreateFromEnds(VyrGeoFactory* factory, const VyrListPtrVyrCurve& curves) {
  std::optional<Tie> tie = TieEnds(factory, curves);
  return tie ? new VyrSimCurve(factory, std::move(*tie)) : nullptr;
}

void VyrSimCurve::AddCurve(VyrCurve* curve, double gap, short orientation) {
  if (!curve) throw VyrKroInputError("EdgeCurveInCurve");
  if (!VyrIsDistance(gap)) throw VyrKroInputError("EdgeCurveInGap");
  AddPart(MakePart(curve, curve->GetLimits(), orientation));
}
