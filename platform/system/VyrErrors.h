#pragma once
#include "VyrError.h"

// The error classes, each with the constructors of VyrError.

VYR_ERROR_CLASS(VyrKroInputError, VyrError);
VYR_ERROR_CLASS(VyrKroInternalError, VyrError);

VYR_ERROR_CLASS(VyrTopOpInError, VyrKroInputError);
VYR_ERROR_CLASS(VyrTopOpIntError, VyrKroInternalError);
VYR_ERROR_CLASS(QuillonInputError, VyrKroInputError);
VYR_ERROR_CLASS(QuillonInternalError, VyrKroInternalError);
VYR_ERROR_CLASS(VyrSubdInternalError, VyrKroInternalError);
VYR_ERROR_CLASS(VyrSubdPropagatePositionIntError, VyrSubdInternalError);
VYR_ERROR_CLASS(VyrGeometricObjectsInternalError, VyrKroInternalError);
VYR_ERROR_CLASS(VyrGeoObIntError, VyrGeometricObjectsInternalError);
VYR_ERROR_CLASS(VyrMathInputError, VyrKroInputError);

// Errors of the geodesics: a number and one or two parameters.
class VyrWembraInputError : public VyrErrorClass<VyrWembraInputError, VyrKroInputError> {
public:
  static constexpr const char* kName = "VyrWembraInputError";
  VyrWembraInputError(int identifier, const char* parameter1, const char* parameter2 = nullptr,
                      std::source_location place = std::source_location::current())
      : VyrErrorClass(identifier, nullptr, "VyrQuillon", place) {
    SetNLSParameters(parameter2 ? 2 : parameter1 ? 1 : 0, parameter1, parameter2);
  }
};

// For an operation whose turn has not come: throws number 14, "TopOpIntNotImplemented".
[[noreturn]] void VyrThrowNotImplemented(std::source_location place = std::source_location::current());

// The error that the caller of an operator shall see, never null; thrown next with Raise().
std::unique_ptr<VyrError> VyrTopOpErrorConverter(const VyrError& error);

// Made, not thrown: misuse, missing data or a bad record; and a run in a state that cannot be.
VyrTopOpInError VyrqmoCreateInvalidInternalDataError(std::source_location place = std::source_location::current());
VyrTopOpIntError VyrqmoCreateInternalOperatorError(std::source_location place = std::source_location::current());
