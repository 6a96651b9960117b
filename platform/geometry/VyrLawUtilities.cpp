/*
 * Makes laws in a factory from point lists or from other laws, after checking the input. Some of
 * the makers belong to the factory itself, the others to a helper that holds a factory given at
 * its construction. Bad input throws before anything is made. Joining first breaks the given laws
 * into their pieces and then checks that these form a chain; splitting copies two parts of the
 * range.
 */
#include "VyrLawUtilities.h"

#include <cmath>

#include "VyrCompositeLaw.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrGeoInput.h"
#include "VyrInterpolatedLaw.h"
#include "VyrIsMissing.h"
#include "VyrPiecewiseConstantLaw.h"
#include "VyrTolerance.h"

namespace {

void CheckPoints(int count, const double* parameters, const double* values) {
  if (count < 2 || !parameters || !values) throw VyrKroInputError("LawInPointCount");
  for (int i = 0; i < count; ++i) {
    if (!std::isfinite(parameters[i]) || !std::isfinite(values[i])) throw VyrKroInputError("LawInValue");
    // Parameters must rise strictly, so 0, 1, 1 is refused as well as 0, 2, 1.
    if (i > 0 && !(parameters[i] > parameters[i - 1])) throw VyrKroInputError("LawInParameterOrder");
  }
}

}  // namespace

VyrInterpolatedLaw* VyrGeoFactory::CreateInterpolatedLaw(int count, const double* parameters, const double* values) {
  CheckPoints(count, parameters, values);
  return new VyrInterpolatedLaw(this, count, parameters, values);
}

VyrLaw* VyrGeoFactory::CreateLawFrom(VyrLaw* source) {
  if (!source) throw VyrKroInputError("LawInNoLaw");
  return source->Copy(this);
}

VyrLawUtilities::VyrLawUtilities(VyrGeoFactory* factory, VyrSoftwareConfiguration*) : factory_(factory) {
  if (!factory) throw VyrKroInputError("LawInNoFactory");
}

VyrLaw* VyrLawUtilities::CreatePiecewiseConstantLaw(int count, const double* parameters, const double* values) {
  CheckPoints(count, parameters, values);
  return new VyrPiecewiseConstantLaw(factory_, count, parameters, values);
}

VyrCompositeLaw* VyrLawUtilities::CreateCompositeLaw(const VyrRawCollPV& laws) {
  VyrRawCollPV pieces;
  // Composite laws are opened here, so the new law is built from their pieces and not from nested
  // composites.
  for (void* law : laws) {
    if (!law) throw VyrKroInputError("LawInNoLaw");
    static_cast<VyrLaw*>(law)->GetPieces(pieces);
  }
  if (!pieces.Size()) throw VyrKroInputError("LawInNoLaw");
  std::vector<const VyrLaw*> chain;
  double last = 0;
  for (void* piece : pieces) {
    const auto* law = static_cast<const VyrLaw*>(piece);
    double start, end;
    law->GetParameterRange(start, end);
    // Pieces are taken in the order given and not sorted, so each must start where the one before
    // ended, within the parametric tolerance. Values are not compared, so the law may jump at a
    // joint.
    if (!chain.empty() && std::abs(start - last) > factory_->GetTolerance().GetParametricTolerance()) {
      throw VyrKroInputError("LawInChain");
    }
    chain.push_back(law);
    last = end;
  }
  return new VyrCompositeLaw(factory_, chain);
}

void VyrLawUtilities::SplitALaw(VyrLaw* law, double parameter, double tolerance, VyrLaw*& first, VyrLaw*& second) {
  if (!law) throw VyrKroInputError("LawInNoLaw");
  if (!VyrIsDistance(tolerance)) throw VyrKroInputError("LawInTolerance");
  double start, end;
  law->GetParameterRange(start, end);
  // Both parts must be longer than the tolerance: over 0 to 10 with tolerance 0.5, a split at 0.5
  // is refused and one at 0.6 is accepted. The negated test also refuses a parameter that is not a
  // number.
  if (!(parameter > start + tolerance && parameter < end - tolerance)) throw VyrKroInputError("LawInSplit");
  first = law->CopyPart(factory_, start, parameter);
  second = law->CopyPart(factory_, parameter, end);
}

VyrLaw* VyrLawUtilities::Stream(VyrLaw* law, VyrKroStream&, double, int) {
  return law;
}

void VyrLawUtilities::SetScaleOption(VyrLaw* law, int value, int parameter, int third) {
  // Unlike the makers above, this passes over a missing law without throwing.
  if (VyrIsMissing({law})) return;
  law->SetScaleOption({value, parameter, third});
}
