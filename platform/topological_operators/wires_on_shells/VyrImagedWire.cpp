/*
 * Keeps a wire as steps, each an edge with its start and end parameter in the direction of the
 * wire, and compares pieces of its image by their place along it. On an edge that runs against the
 * wire, start is greater than end, so comparisons within a step depend on that direction. Pieces
 * are ordered by step first, then by parameter; on a closed wire the way between two may also lead
 * round through the whole wire.
 */
#include "VyrImagedWire.h"

#include <utility>

#include "VyrDomain.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"

VyrImagedWire::VyrImagedWire(const VyrDomain& wire) : isClosed_(wire.IsClosed()) {
  for (int i = 1; i <= wire.GetNbCells(); ++i) {
    short sense = 1;
    auto* const edge = static_cast<VyrEdge*>(wire.GetCell(i, &sense));
    VyrCrvParam start, end;
    edge->GetEndParams(start, end);
    if (sense < 0) std::swap(start, end);
    steps_.push_back({edge, start.GetParam(), end.GetParam()});
  }
}

VyrMathPoint VyrImagedWire::GetPoint(int step, double at) const {
  VyrEdgeCurve* const curve = steps_[step].edge->GetCurve();
  return curve->EvalPoint({at, curve});
}

double VyrImagedWire::GetChord(int step) const {
  return GetPoint(step, steps_[step].start).DistanceTo(GetPoint(step, steps_[step].end));
}

bool VyrImagedWire::IsAtEnd(const VyrWireImagePiece& piece, int end) const {
  if (isClosed_) return false;
  // Compared exactly: a piece reaches the end of the wire only with the very parameter stored in
  // the step.
  return end == 0 ? piece.step == 0 && piece.from == steps_.front().start
                  : piece.step + 1 == Size() && piece.to == steps_.back().end;
}

bool VyrImagedWire::IsInOrder(const VyrWireImagePiece& a, const VyrWireImagePiece& b) const {
  if (a.step != b.step) return a.step < b.step;
  // Sheets may overlap, and one begin before the other one ends.
  const double first = a.from + a.to, second = b.from + b.to;
  // Sums compare the middles: pieces from 0 to 4 and from 3 to 9 give 4 and 12, so the first stays
  // first.
  return steps_[a.step].start < steps_[a.step].end ? first < second : first > second;
}

bool VyrImagedWire::Overlaps(const VyrWireImagePiece& piece, const VyrWireImagePiece& next) const {
  const Step& step = steps_[piece.step];
  // On a step from 0 to 10, a piece that ends at 6 and a next one from 4 give (4 - 6) * 10 = -20:
  // they overlap. PutInOrder then makes them end at 4 and begin at 6.
  return piece.step == next.step && (next.from - piece.to) * (step.end - step.start) < 0;
}

void VyrImagedWire::PutInOrder(VyrWireImagePiece& piece, VyrWireImagePiece& next) const {
  if (Overlaps(piece, next)) std::swap(piece.to, next.from);
}

bool VyrImagedWire::GoesRound(const VyrWireImagePiece& from, const VyrWireImagePiece& to) const {
  return isClosed_ && from.step == to.step && !IsInOrder(from, to);
}

double VyrImagedWire::GetWay(const VyrWireImagePiece& from, const VyrWireImagePiece& to) const {
  VyrMathPoint reached = GetPoint(from.step, from.to);
  double way = 0;
  bool goesRound = GoesRound(from, to);
  for (int i = from.step; i != to.step || goesRound; i = GetNext(i)) {
    // The flag only forces the first turn when both pieces share a step. Left set, it would keep
    // the loop from ending.
    goesRound = false;
    const VyrMathPoint corner = GetPoint(i, steps_[i].end);
    way += reached.DistanceTo(corner);
    reached = corner;
  }
  return way + reached.DistanceTo(GetPoint(to.step, to.from));
}
