/*
 * Builds an edge curve over curves that are run through in step, and lets further ones join. Each
 * way in turns a curve, its range and its sense into a part; the first parts are assembled
 * together and later ones are added singly. Senses are relative to the first curve.
 */
#include "VyrSimCurve.h"

#include "VyrErrors.h"
#include "VyrGeoInput.h"
#include "VyrMathSetOfPointsND.h"

VyrSimCurve::VyrSimCurve(VyrGeoFactory* factory, const VyrListPtrVyrCurve& curves,
                         const std::vector<VyrCrvLimits>& limits, const std::vector<short>& orientations)
    : VyrEdgeCurve(factory) {
  std::vector<Part> parts;
  parts.reserve(limits.size());
  for (std::size_t i = 0; i < limits.size(); ++i) {
    // The list counts from 1, the vectors from 0. Multiplying by the first orientation makes the
    // first curve run forwards: -1 and 1 become 1 and -1.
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

VyrSimCurve* VyrSimCurve::CreateFromTied(const VyrEdgeCurve& other, const VyrListPtrVyrCurve& curves) {
  const short sense = other.GetOrientation(curves[1]);
  // A former member is on the curve no more.
  if (std::ranges::any_of(curves, [&](const VyrCurve* curve) { return !other.GetOrientation(curve); })) return nullptr;
  // Held by a smart pointer so that the early return below frees it.
  std::unique_ptr<VyrSimCurve> made(new VyrSimCurve(other.GetFactory()));
  std::vector<Part> parts;
  for (VyrCurve* const curve : curves) {
    parts.push_back(
        made->MakePart(curve, other.ConvertLimits(other.GetLimits(), curve), other.GetOrientation(curve) * sense));
    if (!VyrIsDefinedAt(*curve, parts.back().start) || !VyrIsDefinedAt(*curve, parts.back().end)) return nullptr;
  }
  VyrMathSetOfPointsND ends(2);
  if (parts.size() > 1) {
    // Two rows, one for the starts and one for the ends, each holding the parameters of the first
    // two curves that belong together.
    for (VyrCrvParam Part::*end : {&Part::start, &Part::end}) {
      const double pair[] = {(parts[0].*end).GetParam(), (parts[1].*end).GetParam()};
      ends.AddPoint(pair);
    }
  }
  // The pairs in `ends` tie two curves only, so the others join afterwards, one by one.
  const std::size_t tied = std::min<std::size_t>(parts.size(), 2);
  made->Assemble({parts.begin(), parts.begin() + tied}, &ends);
  for (std::size_t i = tied; i < parts.size(); ++i) made->AddPart(parts[i]);
  return made.release();
}

void VyrSimCurve::AddCurve(VyrCurve* curve, double gap, short orientation) {
  if (!curve) throw VyrKroInputError("EdgeCurveInCurve");
  if (!VyrIsDistance(gap)) throw VyrKroInputError("EdgeCurveInGap");
  AddPart(MakePart(curve, curve->GetLimits(), orientation));
}
