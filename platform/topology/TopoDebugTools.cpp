/*
 * Helpers that read an integer from the environment, look up a field in a separated text, and pass
 * bodies and curves through a stream. WriteCurvesToStream and ReadCurvesFromStream are a pair: the
 * count comes first, then object, limits and orientation for each curve, so a change of order or
 * label must be made in both.
 */
#include "TopoDebugTools.h"

#include <cstdlib>
#include <cstring>

#include "VyrBody.h"
#include "VyrCrvLimits.h"
#include "VyrCurve.h"
#include "VyrKroStream.h"

int TopoDebugTools::IntegerGetEnv(const char* name) {
  const char* const value = name ? std::getenv(name) : nullptr;
  // Text that is no number also gives 0, so a variable set to "on" reads like an unset one.
  return value ? std::atoi(value) : 0;
}

bool TopoDebugTools::StringContainsField(const char* text, const char* field, char separator, const char** value) {
  if (value) *value = nullptr;
  if (!text || !field || !*field) return false;
  const std::size_t length = std::strlen(field);
  const bool takesValue = field[length - 1] == '=';
  for (const char* at = text; at; at = std::strchr(at, separator)) {
    // After the first round this stands on a separator, and the field begins one character behind
    // it.
    if (*at == separator) ++at;
    if (std::strncmp(at, field, length) != 0) continue;
    // Looking for "ab" in "abc,ab", the first match is refused because "c" follows, and the second
    // is taken.
    if (!takesValue && at[length] && at[length] != separator) continue;
    // The value points into the caller's text and is not cut: "n=" in "a,n=5,b" gives "5,b".
    if (value) *value = at + length;
    return true;
  }
  return false;
}

VyrBody* TopoDebugTools::ReadBody(VyrKroStream& stream) {
  VyrGeometry* object = nullptr;
  if (!stream.ReadObject(object) || !object || !object->IsATypeOf(VyrBody::kTypeId)) return nullptr;
  return static_cast<VyrBody*>(object);
}

void TopoDebugTools::WriteCurvesToStream(VyrKroStream& stream, int count, VyrCurve* const* curves,
                                         const VyrCrvLimits* limits, const short* orientations) {
  stream.WriteLong(count, "Count");
  for (int i = 0; i < count; ++i) {
    stream.WriteObject(curves[i], "Curve");
    stream.WriteCrvLimits(limits ? limits[i] : curves[i]->GetLimits(), "Limits");
    stream.WriteShort(orientations ? orientations[i] : 1, "Orientation");
  }
}

// A curve without a twin comes as null.
void TopoDebugTools::ReadCurvesFromStream(VyrKroStream& stream, VyrGeoFactory*, int& count, VyrCurve**& curves,
                                          VyrCrvLimits*& limits, short*& orientations) {
  count = 0;
  stream.ReadLong(count, "Count");
  // The count sizes three arrays, so it may be neither negative nor larger than the number of
  // values left.
  count = std::clamp(count, 0, stream.GetNbValuesLeft());
  curves = new VyrCurve*[count]();
  limits = new VyrCrvLimits[count];
  orientations = new short[count];
  for (int i = 0; i < count; ++i) {
    VyrGeometry* object = nullptr;
    stream.ReadObject(object, "Curve");
    if (object && object->IsATypeOf(VyrCurve::kTypeId)) curves[i] = static_cast<VyrCurve*>(object);
    // The limits are read with their curve, which must therefore be set first.
    stream.ReadCrvLimits(limits[i], curves[i], "Limits");
    orientations[i] = 1;
    stream.ReadShort(orientations[i], "Orientation");
  }
}
