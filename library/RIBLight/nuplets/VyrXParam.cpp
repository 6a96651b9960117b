/*
 * Streams a parameter: a note when empty, otherwise its curve or surface value.
 */
#include "VyrXParam.h"

#include <ostream>

std::ostream& operator<<(std::ostream& stream, const VyrXParam& param) {
  if (param.IsEmpty()) return stream << " Empty VyrXParam ";
  return param.dimension_ == 1 ? stream << param.crvParam_ : stream << param.surParam_;
}
