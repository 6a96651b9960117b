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

// Numbers of errors: what is wrong.
namespace QuillonFault {
enum : int {
  IsTransition = 0x20001,
  Inconsistent = 0x20002,  // arguments, or the object itself
  NotImplemented = 0x20003,
  BadState = 0x20006,
  NoLink = 0x20008,  // between cells that should bound each other
  NoGeometry = 0x20009,
  NotLocated = 0x2000A,
  NotUnique = 0x2000C,
  BadPosition = 0x20010,  // in a list
  BadNuplet = 0x20011,
  AlreadyFilled = 0x20012,
  BadDirection = 0x20013,
  WrongKind = 0x20014,  // of cell or geometry
  BadOrientation = 0x20015,
  BadSide = 0x20016,
  BadPlace = 0x20017,
  BadType = 0x20019,
  BadSupport = 0x2001A,
  NoOrientation = 0x2001E,
  BadStructure = 0x20020,
  NoSolution = 0x20021,
  NoSolutionList = 0x20022
};
}  // namespace QuillonFault

// Errors of the geodesics: a number and one or two parameters.
class VyrWembraInputError : public VyrErrorClass<VyrWembraInputError, VyrKroInputError> {
public:
  static constexpr const char* kName = "VyrWembraInputError";
  enum : int { MissingArgument = 0x20002, InvalidInput = 0x20003 };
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
