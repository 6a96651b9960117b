#pragma once
#include "VyrDevelopmentStage.h"

class VyrKroActivateDebug;
class VyrTrace;

// Null when unset; an empty text counts as set. Nothing is cached, and it works while the library loads.
const char* VyrGetEnv(const char* name);
inline const char* VyrGetEnvValue(const char* name) {
  return VyrGetEnv(name);
}

// Debug switches: environment variables by name, read afresh at each call. Callers ask VyrKroDebugAvailable() first.
class VyrMathDebug {
public:
  // `unset` also when the text is no number.
  static int _integerGetEnv(const char* name, int unset = 0);
  static const char* _stringGetEnv(const char* name);
  static double _realGetEnv(const char* name, double unset = 0.0);
};

class VyrDebugUtilitiesForFastUpdate {
public:
  static int Is_Kro_Topo_FastRun_Traces();
};

// Null when the channel is off, the normal case. On for the numbers in the variable TopRibDebug ("1,9,10").
VyrKroActivateDebug* GetTopRibDebug(int channel);

// Trace of one operator; null unless the variable QMOTrace holds at least this level.
VyrTrace* GetQMOTraceOuput(int level, int operatorName);
void QMOTraceLevelN(int level, int operatorName, const char* text, const double* value, bool newLine);

// 2 means that solution lists were prepared ahead and may be reused. Starts no process.
int GetMultiProcEnv();
