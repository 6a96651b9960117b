/*
 * Builds a law that maps the parameter of a curve to a value that runs from u0 to u1 in proportion
 * to the length covered. On a curve of even speed two points are enough. Otherwise a length table
 * measures the curve, Refine picks samples span by span between the breaks, and the law gets a
 * value and two derivatives at each sample. The interval is that of the curve's own limits until
 * SetCurveInterval replaces it.
 */
#include "VyrCrvLengths.h"

#include "VyrCurve.h"
#include "VyrCurveLength.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrInterpolatedLaw.h"
#include "VyrIsMissing.h"
#include "VyrLengthTable.h"

namespace {

// The length and its first two derivatives by the parameter.
struct Sample {
  double t, length, speed, change;
};

Sample MakeSample(const VyrCurve& curve, const VyrLengthTable& lengths, double t) {
  VyrCrvEvalLocal local;
  curve.EvalAt(t, 2, local);
  const double speed = local.d1.Norm();
  // The speed is the root of d1 * d1, so its derivative is d1 * d2 / speed; where the speed is
  // zero, 0 stands in for the division.
  return {t, lengths.GetLength(lengths.GetLow(), t), speed, speed > 0 ? local.d1 * local.d2 / speed : 0.0};
}

// Appends the samples behind the first one, close enough for the quintic between each two to follow the length.
void Refine(const VyrCurve& curve, const VyrLengthTable& lengths, const Sample& first, const Sample& last, double room,
            int depth, std::vector<Sample>& samples) {
  constexpr int kMostDepth = 12;
  const double h = last.t - first.t;
  const Sample middle = MakeSample(curve, lengths, first.t + 0.5 * h);
  // The middle of the quintic that has the length, speed and change of both ends.
  const double quintic = 0.5 * (first.length + last.length) + 5 * h / 32 * (first.speed - last.speed) +
                         h * h / 64 * (first.change + last.change);
  if (std::abs(quintic - middle.length) <= room || depth == kMostDepth) {
    samples.push_back(last);
    return;
  }
  // `first` may refer to an element of `samples`, which appending can move, so it must not be read
  // after this call.
  Refine(curve, lengths, first, middle, room, depth + 1, samples);
  Refine(curve, lengths, middle, last, room, depth + 1, samples);
}

}  // namespace

VyrCrvLengths::VyrCrvLengths(VyrSoftwareConfiguration* configuration, VyrCurve* curve)
    : VyrGeoOperator(curve->GetFactory(), configuration), curve_(curve) {
  curve->GetLimits().GetExtremities(a_, b_);
}

void VyrCrvLengths::SetCurveInterval(const VyrCrvParam& a, const VyrCrvParam& b) {
  a_ = a;
  b_ = b;
}

VyrLaw* VyrCrvLengths::GetLawMapping(double u0, double u1) {
  if (!GetFactory()) return VyrKronull(), nullptr;
  const double low = curve_->ReadParam(a_), high = curve_->ReadParam(b_);
  if (low < high && VyrGetEvenSpeed(*curve_) > 0) {
    const double parameters[2] = {low, high}, values[2] = {u0, u1};
    return GetFactory()->CreateInterpolatedLaw(2, parameters, values);
  }
  const VyrLengthTable lengths(*curve_, low, high);
  const double total = lengths.GetLength(low, high);
  // The scale below divides by the total; the negated test also catches a NaN.
  if (!(total > 0)) throw VyrGeoObIntError("GeoObNullLength_ERR_108");

  std::vector<double> ends;
  curve_->GetBreaks(low, high, ends);
  ends.push_back(high);
  std::vector<Sample> samples{MakeSample(*curve_, lengths, low)};
  for (double end : ends) {
    Refine(*curve_, lengths, samples.back(), MakeSample(*curve_, lengths, end),
           curve_->GetTolerance().GetLengthTolerance(), 0, samples);
  }

  // With u0 = 0, u1 = 1 and a total of 4 the scale is 0.25, so the sample at length 2 gets 0.5.
  // The derivatives below take the same factor.
  const double scale = (u1 - u0) / total;
  std::vector<double> parameters, values;
  for (const Sample& sample : samples) {
    parameters.push_back(sample.t);
    values.push_back(u0 + scale * sample.length);
  }
  // Rounding in the scale must not keep the law from ending at u1 itself.
  values.back() = u1;
  const int count = static_cast<int>(samples.size());
  VyrInterpolatedLaw* law = GetFactory()->CreateInterpolatedLaw(count, parameters.data(), values.data());
  for (int i = 0; i < count; ++i) {
    law->SetFirstDerivative(i, scale * samples[i].speed);
    law->SetSecondDerivative(i, scale * samples[i].change);
  }
  return law;
}

VyrCrvLengths* VyrCreateVyrCrvLengths(VyrSoftwareConfiguration* configuration, VyrCurve* curve, int) {
  if (VyrIsMissing({curve})) return nullptr;
  return new VyrCrvLengths(configuration, curve);
}
