/*
 * Prints a framed message about a failed input check and decides whether the operator may run
 * anyway, by turning the diagnosis into 0.
 */
#include "VyrDistanceInputCheck.h"

#include <cstdio>

#include "VyrEnvironment.h"
#include "VyrKroOutput.h"

int VyrReportFailedInputs(const char* operatorName, int diagnosis) {
  constexpr const char* kStars = "*****************************************************************\n";
  // Worked out on the first call and kept for the whole process, so later changes of the variable
  // have no effect. The variable is read only if the debug mode is available.
  static const bool isForced =
      VyrKroDebugAvailable() && VyrMathDebug::_integerGetEnv("VyrDistanceBodyBodyImpl_ForceRun") == 1;
  char title[80];
  // Padding to 48 characters lines up the closing star, and snprintf keeps the title within its
  // buffer. operatorName must not be null, since a std::string is built from it.
  std::snprintf(title, sizeof title, "*              %-48s *\n", (std::string(operatorName) + "::CheckInput").c_str());
  VyrKroOutput& trace = VyrKroOutput::GetOut();
  trace << kStars << title << "*              Check failed                                     *\n";
  if (isForced) {
    trace << "*              set VyrDevelopmentStage=TRUE           [OK]      *\n"
          << "*              set VyrDistanceBodyBodyImpl_ForceRun=1 [OK]      *\n"
          << "*              Forcing CheckOK to run operator                  *\n";
  } else {
    trace << "*              To force operator run, use variables below       *\n"
          << "*              set VyrDevelopmentStage=TRUE                     *\n"
          << "*              set VyrDistanceBodyBodyImpl_ForceRun=1           *\n";
  }
  trace << kStars;
  return isForced ? 0 : diagnosis;
}
