#include "VyrSimCurve.h"

#include "VyrErrors.h"

VyrSimCurve::VyrSimCurve(VyrGeoFactory* factory, const VyrListPtrVyrCurve& curves,
                         const std::vector<VyrCrvLimits>& limits, const std::vector<short>& orientations)
    : VyrEdgeCurve(factory) {
  std::vector<Part> parts;
  parts.reserve(limits.size());
  for (std::size_t i = 0; i < limits.size(); ++i) {
    parts.push_back(MakePart(curves[i + 1], limits[i], orientations[i] * orientations[0]));
  }
  Assemble(std::move(parts));
}

void VyrSimCurve::AddCurve(VyrCurve* curve, double, short orientation) {
  if (!curve || curve == this) throw VyrKroInputError("SimCurveInCurve");
  AddPart(MakePart(curve, curve->GetLimits(), orientation));
}
