/*
 * Holds a law as a list of pieces, each a start, an end and one constant, and copies it whole or
 * cut to a range.
 */
#include "VyrPiecewiseConstantLaw.h"

VyrPiecewiseConstantLaw::VyrPiecewiseConstantLaw(VyrGeoFactory* factory, int count, const double* parameters,
                                                 const double* values)
    : VyrLaw(factory) {
  // Parameters 0, 2, 5 with values 7, 9, 4 give two pieces: 7 from 0 to 2 and 9 from 2 to 5.
  for (int i = 1; i < count; ++i) pieces_.push_back({parameters[i - 1], parameters[i], {values[i - 1]}});
}

VyrLaw* VyrPiecewiseConstantLaw::Copy(VyrGeoFactory* factory) const {
  auto* copy = new VyrPiecewiseConstantLaw(factory);
  copy->CopyContent(*this);
  return copy;
}

VyrLaw* VyrPiecewiseConstantLaw::CopyPart(VyrGeoFactory* factory, double from, double to) const {
  auto* part = new VyrPiecewiseConstantLaw(factory);
  part->CopyContent(*this);
  // A piece that only touches the range at one end goes too. At least one must remain, as its ends
  // are then set to the range.
  std::erase_if(part->pieces_, [&](const Piece& piece) { return piece.end <= from || piece.start >= to; });
  part->pieces_.front().start = from;
  part->pieces_.back().end = to;
  return part;
}
