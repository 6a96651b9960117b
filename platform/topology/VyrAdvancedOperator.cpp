/*
 * Connects an operator with the extension that does its work. The operator only hands the
 * extension to its base class; the extension keeps the input body, declares it and gives it back
 * on request.
 */
#include "VyrAdvancedOperator.h"

#include "VyrAdvancedExtTopOperator.h"
#include "VyrBody.h"
#include "VyrErrors.h"

VyrAdvancedOperator::VyrAdvancedOperator(VyrGeoFactory* factory, const VyrTopData* data,
                                         VyrAdvancedExtTopOperator* extension)
    : VyrDRepOperator(factory, data, 1, extension) {}

VyrAdvancedExtTopOperator::VyrAdvancedExtTopOperator(VyrGeoFactory* factory, VyrBody* body,
                                                     VyrSoftwareConfiguration* configuration)
    : body_(body) {
  SetFactory(factory);
  if (configuration) {
    const VyrTopData data(configuration);
    SetTopData(&data);
  }
}

void VyrAdvancedExtTopOperator::RequireDefinitionOfInputAndOutputObjects() {
  // A missing body is accepted here and declares nothing; GetInputBodyWithCheck is where it
  // becomes an error.
  if (body_) AddInputBody(body_, 33);
}

VyrBody* VyrAdvancedExtTopOperator::GetInputBodyWithCheck() const {
  if (!body_) throw VyrTopOpIntError(51, "TopOpIntInvalidInput");
  return body_;
}
