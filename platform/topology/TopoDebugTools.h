#pragma once
#include "VyrForward.h"

class TopoDebugTools {
public:
  // Environment switch, 0 when unset.
  static int IntegerGetEnv(const char* name);
  // Whole fields only. A field name that ends in "=" finds the field that begins with it and gives the text behind.
  static bool StringContainsField(const char* text, const char* field, char separator = ',',
                                  const char** value = nullptr);
  // One recorded object; null when it is no body.
  static VyrBody* ReadBody(VyrKroStream& stream);
  // The caller frees the arrays.
  static void ReadCurvesFromStream(VyrKroStream& stream, VyrGeoFactory* factory, int& count, VyrCurve**& curves,
                                   VyrCrvLimits*& limits, short*& orientations);
  static void WriteCurvesToStream(VyrKroStream& stream, int count, VyrCurve* const* curves, const VyrCrvLimits* limits,
                                  const short* orientations);
};
