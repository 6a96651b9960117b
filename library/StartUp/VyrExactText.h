#pragma once
#include <cstdio>
#include <string>

#include "VyrMathPoint.h"

// All digits, so that two values can be compared in a text.
inline std::string VyrToExactText(double value) {
  char text[40];
  std::snprintf(text, sizeof text, "%.20g", value);
  return text;
}
inline std::string VyrToExactText(const VyrMathPoint& point) {
  return "(" + VyrToExactText(point.GetX()) + ", " + VyrToExactText(point.GetY()) + ", " +
         VyrToExactText(point.GetZ()) + ")";
}
