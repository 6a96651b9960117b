/*
 * Treats a chain of edges as one curve measured by length: it finds places along it, distances
 * between them and its crossings with surfaces. Construction reads each edge's curve, limits,
 * sense and length into parallel tables, on which the queries then work. Callers name edges by an
 * index that includes an offset, which FindPosition turns into a position from 1. A direction of 1
 * follows the chain, and the orientation tables translate that into the sense of each curve's
 * parameter. The object also owns a body and a wire built from the edges and removes them at its
 * end.
 */
#include "RibWireUtilities.h"

#include <algorithm>
#include <cmath>

#include "CellGaps.h"
#include "CurveIntersections.h"
#include "EdgeSets.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIntersectionCrvSur.h"
#include "VyrIsMissing.h"
#include "VyrMassProperties1D.h"
#include "VyrMathBox.h"
#include "VyrSurface.h"
#include "VyrTopData.h"
#include "VyrTopologicalOperator.h"
#include "VyrWire.h"

namespace {

// The edges of a wire in its own sense, or against it. False when they do not make a chain.
bool ReadChain(VyrWire& wire, bool isReversed, VyrListPtrVyrEdge& edges, VyrRawCollint& orientations) {
  const int count = wire.GetNbCells();
  for (int i = 1; i <= count; ++i) {
    // Starts at a value that is neither 1 nor -1, so an orientation that GetCell leaves unset is
    // refused below.
    short orientation = 2;
    VyrEdge* const edge = VyrAs<VyrEdge>(wire.GetCell(isReversed ? count + 1 - i : i, &orientation));
    if (!edge || edges.Locate(edge) || (orientation != 1 && orientation != -1)) return false;
    edges.Append(edge);
    orientations.Append(isReversed ? -orientation : orientation);
  }
  return true;
}

// A geometry without a bounding box counts as not meeting.
bool DoBoxesMeet(const VyrGeometry& a, const VyrGeometry& b) {
  VyrMathBox boxA, boxB;
  return a.GetBoundingBox(boxA) && b.GetBoundingBox(boxB) && boxA.IsIntersecting(boxB);
}

}  // namespace

// ---- Making

std::unique_ptr<WireUtilities> WireUtilities::CreateWireUtilities(const VyrListPtrVyrEdge& edges,
                                                                  const VyrRawCollint& orientations, int indexOffset,
                                                                  VyrGeoFactory* factory,
                                                                  VyrSoftwareConfiguration* configuration) {
  if (VyrIsMissing({factory, configuration})) return nullptr;
  VyrBody* body = nullptr;
  VyrWire* wire = nullptr;
  // The wire builder gets a copy to work on, so that the object is made with the caller's
  // orientations. In this overload, no wire means no object, since the wire tells whether the
  // chain is closed.
  VyrRawCollint senses = orientations;
  if (!CreateSingleWireFromEdges(factory, configuration, edges, body, wire, &senses)) return nullptr;
  std::unique_ptr<WireUtilities> made(
      new WireUtilities(edges, orientations, wire->IsClosed(), indexOffset, factory, configuration, body, wire));
  if (!made->closed_) made->CheckIfPseodoClosed();
  return made;
}

std::unique_ptr<WireUtilities> WireUtilities::CreateWireUtilities(VyrWire* wire, VyrVertex* vertex,
                                                                  VyrGeoFactory* factory,
                                                                  VyrSoftwareConfiguration* configuration) {
  if (VyrIsMissing({wire, factory, configuration})) return nullptr;
  VyrVertex *first = nullptr, *last = nullptr;
  wire->GetExtremities(first, last);
  // The vertex picks the end from which the chain is read, so it must be one of the wire's two
  // ends. Null or the first end keeps the wire's own sense, and the other end reverses it.
  if (vertex && vertex != first && vertex != last) return nullptr;
  VyrListPtrVyrEdge edges;
  VyrRawCollint orientations;
  if (!ReadChain(*wire, vertex && vertex != first, edges, orientations)) {
    VyrKronull();
    return nullptr;
  }
  VyrBody* body = nullptr;
  VyrWire* copy = nullptr;
  CreateSingleWireFromEdges(factory, configuration, edges, body, copy, &orientations);
  return std::unique_ptr<WireUtilities>(
      new WireUtilities(edges, orientations, wire->IsClosed(), 0, factory, configuration, body, copy));
}

WireUtilities::WireUtilities(const VyrListPtrVyrEdge& edges, const VyrRawCollint& orientations, bool closed,
                             int indexOffset, VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                             VyrBody* body, VyrWire* wire)
    : edges_(edges),
      orientations_(orientations),
      closed_(closed),
      configuration_(configuration),
      factory_(factory),
      tolerance_(factory->GetResolution()),
      indexOffset_(indexOffset),
      body_(body),
      wire_(wire) {
  // The result is not looked at. After a missing curve the tables stay shorter than edges_, and
  // FindPosition, which goes by curves_, refuses the edges beyond.
  CalcLengths();
}

WireUtilities::~WireUtilities() {
  if (!body_ || !wire_) return;
  body_->RemoveDomain(wire_);  // first, or edges that no other domain holds would go with the body
  factory_->Remove(body_);
  factory_->Remove(wire_, 0);
}

// Works edge by edge and stops at the first one without a curve. Of the tables filled here,
// limits_ and lengthTools_ are vectors that count from 0, hence the position - 1 where they are
// read.
bool WireUtilities::CalcLengths() {
  for (int i = 1; i <= edges_.Size(); ++i) {
    short orientation = 1;
    VyrEdgeCurve* const curve = edges_[i] ? edges_[i]->GetCurve(&orientation) : nullptr;
    if (VyrIsMissing({curve})) return false;
    const VyrCrvLimits limits = edges_[i]->GetLimits();
    curves_.Append(curve);
    // The product is 1 where the curve's parameter grows along the chain. An edge that runs
    // against its curve and is itself used backwards gives -1 times -1, that is 1.
    curveOrientations_.Append((orientation == 1 ? 1 : -1) * orientations_[i]);
    limits_.push_back(limits);
    lengthTools_.push_back(std::make_unique<VyrMassProperties1D>(configuration_, curve));
    lengths_.Append(lengthTools_.back()->GetLengthFromParams(limits.GetLow(), limits.GetHigh()));
    totalLength_ += lengths_[i];
  }
  return true;
}

// Only the boxes of the first and last edge are compared, so pseudoClosed_ does not say that the
// ends coincide. The queries here wrap around by closed_ alone.
void WireUtilities::CheckIfPseodoClosed() {
  if (edges_.Size() && DoBoxesMeet(*edges_[1], *edges_[edges_.Size()])) pseudoClosed_ = true;
}

// ---- Positions

int WireUtilities::FindPosition(int index) const {
  const int position = index - indexOffset_;
  return position >= 1 && position <= curves_.Size() ? position : 0;
}

bool WireUtilities::IsOnEdge(int position, const VyrCrvParam& param) const {
  // The tolerance is a length, while the limits are in parameters, so it is divided by the speed
  // of the curve: 0.001 at speed 10 allows 0.0001. Where the speed is zero, it is used undivided.
  const double speed = curves_[position]->EvalFirstDerivative(param).Norm();
  return limits_[position - 1].IsContaining(param, speed > 0 ? tolerance_ / speed : tolerance_);
}

// A direction of 1 asks for the end the chain runs towards, -1 for the one it comes from. With
// curve orientation -1, the first of these is the low limit.
VyrCrvParam WireUtilities::GetEnd(int position, int direction) const {
  const VyrCrvLimits& limits = limits_[position - 1];
  return curveOrientations_[position] * direction == 1 ? limits.GetHigh() : limits.GetLow();
}

double WireUtilities::Measure(int position, const VyrCrvParam& from, const VyrCrvParam& to) const {
  return std::abs(lengthTools_[position - 1]->GetLengthFromParams(from, to));
}

VyrCrvParam WireUtilities::Move(int position, const VyrCrvParam& from, double length, int direction) const {
  const VyrCrvParam to =
      lengthTools_[position - 1]->GetParamAtLength(from, length * curveOrientations_[position] * direction);
  const VyrCrvLimits& limits = limits_[position - 1];
  // Callers accept lengths slightly beyond the edge within tolerance; the clamp keeps the result
  // on it.
  return std::clamp(to, limits.GetLow(), limits.GetHigh());
}

bool WireUtilities::GetLength(int index, double& length) const {
  const int position = FindPosition(index);
  length = position ? lengths_[position] : 0;
  return position != 0;
}

// Wraps just one step beyond either end, and only in a closed chain: with three edges, 4 becomes 1
// and 0 becomes 3, while 5 stays. In an open chain the position is left outside, which callers
// take as the end.
void WireUtilities::GetValidIndex(int& position) const {
  if (!closed_) return;
  if (position == edges_.Size() + 1) {
    position = 1;
  } else if (position == 0) {
    position = edges_.Size();
  }
}

void WireUtilities::GetValidEdgeIndex(int& index) const {
  int position = index - indexOffset_;
  GetValidIndex(position);
  index = position + indexOffset_;
}

// Puts the two parameters in ascending order and tells whether they had to be exchanged.
bool WireUtilities::SwapParams(VyrCrvParam& a, VyrCrvParam& b) {
  if (!(b < a)) return false;
  std::swap(a, b);
  return true;
}

// Each output may be null. The tangent has unit length and points along the chain, not along the
// curve's own parameter.
bool WireUtilities::Evaluate(int index, const VyrCrvParam& param, VyrMathPoint* point, VyrMathVector* tangent,
                             int* curveOrientation) const {
  const int position = FindPosition(index);
  if (!position) return VyrKronull(), false;
  if (point) *point = curves_[position]->EvalPoint(param);
  if (tangent) {
    *tangent = curves_[position]->EvalFirstDerivative(param);
    tangent->Normalize();
    *tangent = *tangent * curveOrientations_[position];
  }
  if (curveOrientation) *curveOrientation = curveOrientations_[position];
  return true;
}

bool WireUtilities::GetExtremity(int start, int& index, VyrCrvParam& param, VyrMathPoint* point,
                                 VyrMathVector* tangent) const {
  const int position = start == 1 ? 1 : edges_.Size();
  index = position + indexOffset_;
  if (!FindPosition(index)) return false;
  param = GetEnd(position, start == 1 ? -1 : 1);
  return Evaluate(index, param, point, tangent);
}

// ---- Along the chain

bool WireUtilities::CalcPosition(int index, const VyrCrvParam& param, const double& length, int direction,
                                 int& outIndex, VyrCrvParam& outParam) const {
  outIndex = 0;
  int position = FindPosition(index);
  if (!position || length < 0 || length > totalLength_ + tolerance_ || !IsOnEdge(position, param)) return false;
  if (length < tolerance_) {
    outIndex = index;
    outParam = param;
    return true;
  }
  const int step = direction == 1 ? 1 : -1;
  VyrCrvParam from = param;
  double rest = length, left = Measure(position, param, GetEnd(position, step));
  // A place at a joint belongs to the edge before it; at the end of an open chain there is no other.
  for (int steps = 0; steps <= curves_.Size() + 1; ++steps) {
    int next = position + step;
    GetValidIndex(next);
    const bool isLast = next < 1 || next > curves_.Size();
    const bool isBeforeJoint = step == 1 || isLast || steps > 0;
    if (rest <= left + (isBeforeJoint ? tolerance_ : -tolerance_)) {
      outIndex = position + indexOffset_;
      outParam = Move(position, from, rest, step);
      return true;
    }
    if (isLast) return false;
    // Within the tolerance, the rest can be a little smaller than what the edge supplied, and a
    // negative rest would move the wrong way.
    rest = std::max(0.0, rest - left);
    position = next;
    from = GetEnd(position, -step);
    left = lengths_[position];
  }
  return false;
}

bool WireUtilities::CalcCrvDistance(int index1, const VyrCrvParam& param1, int index2, const VyrCrvParam& param2,
                                    int direction, double& distance) const {
  distance = 0;
  const int first = FindPosition(index1), last = FindPosition(index2);
  if (!first || !last || !IsOnEdge(first, param1) || !IsOnEdge(last, param2)) return false;
  const int step = direction == 1 ? 1 : -1;
  if (first == last) {
    distance = Measure(first, param1, param2);
    // Positive when the second place lies ahead in the wanted direction. If it lies 3 behind in a
    // closed chain of length 20, the way round is 17; an open chain gives the plain 3.
    const double ahead = (param2.GetParam() - param1.GetParam()) * curveOrientations_[first] * step;
    if (closed_ && ahead < 0 && distance > tolerance_) distance = totalLength_ - distance;
    return true;
  }
  // The rest of the first edge and the part of the last one up to the place; the loop adds the
  // whole edges between them.
  double sum = Measure(first, param1, GetEnd(first, step)) + Measure(last, GetEnd(last, -step), param2);
  int position = first + step;
  for (GetValidIndex(position); position != last; GetValidIndex(position)) {
    // An open chain was left without meeting the last edge, so the second place lies in the other
    // direction. The distance then remains 0.
    if (position < 1 || position > curves_.Size()) return false;
    sum += lengths_[position];
    position += step;
  }
  distance = sum;
  return true;
}

bool WireUtilities::CalcCrvDistance(int index, const VyrCrvParam& param, const VyrMathPoint& point, int direction,
                                    double& distance) const {
  distance = 0;
  int nearest = 0;
  VyrCrvParam place;
  // Starting from the tolerance means that only a curve nearer to the point than that is accepted.
  // On equal gaps the earlier edge stays.
  double least = tolerance_;
  for (int i = 1; i <= curves_.Size(); ++i) {
    VyrCrvParam at;
    double gap = 0;
    if (!VyrTopRibDistanceMin(factory_, configuration_, point, curves_[i], at, &limits_[i - 1], &gap)) continue;
    if (gap >= least) continue;
    nearest = i;
    place = at;
    least = gap;
  }
  return nearest && CalcCrvDistance(index, param, nearest + indexOffset_, place, direction, distance);
}

bool WireUtilities::FindMidPoint(VyrMathPoint& point, int& index, VyrCrvParam& param, VyrEdge** edge) const {
  index = 0;
  int start = 0;
  VyrCrvParam startParam;
  // The middle is taken by length over the whole chain, so it need not lie on the middle edge.
  if (!GetExtremity(1, start, startParam) || !CalcPosition(start, startParam, totalLength_ / 2, 1, index, param)) {
    return false;
  }
  if (edge) *edge = edges_[index - indexOffset_];
  return Evaluate(index, param, &point);
}

// ---- Against surfaces

int WireUtilities::FindIntersection(VyrSurface* surface, const VyrMathPoint& near, int& index,
                                    VyrCrvParam& param) const {
  index = 0;
  if (VyrIsMissing({surface})) return 0;
  for (int i = 1; i <= curves_.Size(); ++i) {
    // A copy, so that the intersection call cannot alter the stored limits.
    VyrCrvLimits limits = limits_[i - 1];
    // Edges are tried in chain order, and the first with exactly one result ends the search. The
    // parameter means something only when 1 is returned, as failed tries may have written to it.
    if (FindSingleIntersectionCrvSur(factory_, configuration_, curves_[i], surface, near, limits, tolerance_, param) !=
        1) {
      continue;
    }
    index = i + indexOffset_;
    return 1;
  }
  return 0;
}

// Finds the first edge that crosses the face exactly once. Unlike FindIntersection, it gives the
// position within the chain, without the index offset. The two parameters are valid only on true,
// because rejected edges write to them as well.
bool WireUtilities::IntersectionIndex(VyrFace* face, int& position, VyrCrvParam& curveParam, VyrSurParam& surfaceParam,
                                      VyrEdge*& edge) const {
  if (VyrIsMissing({face}) || VyrIsMissing({face->GetSurface()})) return false;
  VyrTopData data(configuration_);
  VyrTopologicalOperator places(factory_, &data);
  for (int i = 1; i <= curves_.Size(); ++i) {
    // Spares the intersection for edges whose box does not meet that of the face.
    if (!DoBoxesMeet(*edges_[i], *face)) continue;
    int count = 0;
    try {
      VyrIntersectionCrvSur crossings(factory_, configuration_, curves_[i], face->GetSurface());
      crossings.SetLimits(limits_[i - 1]);
      crossings.Run();
      for (crossings.BeginningPoint(); crossings.NextPoint();) {
        // The crossings are computed with the whole surface, so each one is checked against the
        // face before it counts.
        if (places.CalculatePosition(face, crossings.GetSurParam()) == 1) continue;
        curveParam = crossings.GetCurveParam();
        surfaceParam = crossings.GetSurParam();
        ++count;
      }
    } catch (const VyrError&) {
      // An intersection that fails rules out this edge only, and the search goes on with the next.
      continue;
    }
    if (count != 1) continue;
    position = i;
    edge = edges_[i];
    return true;
  }
  return false;
}
