/*
 * Blends, measures and prints parameters as plain numbers, without asking the surface about seams.
 */
#include "VyrSurParam.h"

#include <cmath>
#include <ostream>

// The result is built whole before it is assigned, so a or b may be this very parameter.
void VyrSurParam::SetParam(double ratioU, double ratioV, const VyrSurParam& a, const VyrSurParam& b) {
  *this = VyrSurParam(std::lerp(a.u_, b.u_, ratioU), std::lerp(a.v_, b.v_, ratioV), a.surface_);
}

double VyrSurParam::DistanceTo(const VyrSurParam& other) const {
  return std::hypot(u_ - other.u_, v_ - other.v_);
}

std::ostream& operator<<(std::ostream& stream, const VyrSurParam& param) {
  return stream << "(" << param.GetU() << ", " << param.GetV() << ")";
}
