/*
 * Builds the curve drawn by the free end of a taut string that is laid along the border of a
 * planar face, beginning at a corner. FindBorder lists the border edges from that corner on, and
 * Unwinding follows them, using up the string and collecting one row of trace nodes per bend. Make
 * turns the rows into curves on the plane, joins them into a wire and lays this on the shell.
 * Whatever prevents a continuous result yields null.
 */
#include "UnwoundArc.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "HybridFactories.h"
#include "PrimitiveFactories.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCurveLength.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrLayDownOperator.h"
#include "VyrLoop.h"
#include "VyrMassProperties1D.h"
#include "VyrPCurve.h"
#include "VyrPlane.h"
#include "VyrResultCurves.h"
#include "VyrScratch.h"
#include "VyrTopData.h"
#include "VyrTracer.h"

namespace {

// A border edge on the way of the string, from a place on it to its end.
struct Stretch {
  const VyrEdge* edge;
  VyrCrvParam from, to;

  VyrMathPoint EvalPoint(const VyrCrvParam& at) const { return edge->GetCurve()->EvalPoint(at); }
  VyrMathVector EvalAhead(const VyrCrvParam& at) const {
    // Walked against its parameters, an edge has its derivative pointing backwards, hence the
    // change of sign.
    VyrMathVector ahead = edge->GetCurve()->EvalFirstDerivative(at) * (to < from ? -1 : 1);
    ahead.Normalize();
    return ahead;
  }
};

// The border from the corner on, once round: the edge on which the corner lies, then the following ones.
std::vector<Stretch> FindBorder(const UnwoundArc& arc) {
  // Tries each edge of each loop in both ways and takes the first that leaves the corner along the
  // given direction. If there is none the list is empty, and Follow then reports failure.
  constexpr double kLargestBend = 1e-3;
  const double resolution = arc.face->GetTolerance().GetResolution();
  for (int l = 1; l <= arc.face->GetNbDomains(); ++l) {
    const VyrDomain* const loop = arc.face->GetDomain(l);
    const int count = loop->GetNbCells();
    for (int i = 1; i <= count; ++i) {
      for (const int way : {1, -1}) {
        const auto getStretch = [&](int k) {
          short sense = 1;
          // The offset of two rounds keeps the remainder positive on the way back. With 4 edges, i
          // = 1 and k = -2 this gives (-3 + 8) % 4 + 1 = 2.
          const auto* const edge = static_cast<const VyrEdge*>(loop->GetCell((k - 1 + 2 * count) % count + 1, &sense));
          Stretch stretch{edge, {}, {}};
          edge->GetEndParams(stretch.from, stretch.to);
          if (sense * way < 0) std::swap(stretch.from, stretch.to);
          return stretch;
        };
        Stretch first = getStretch(i);
        const VyrCrvParam at = VyrFindFootOn(*first.edge, arc.corner);
        // Turned down are edges that miss the corner, edges that end there and so have nothing
        // left ahead, and edges that set out in another direction.
        if (first.EvalPoint(at).DistanceTo(arc.corner) > resolution ||
            first.EvalPoint(first.to).DistanceTo(arc.corner) <= resolution ||
            (first.EvalAhead(at) - arc.ahead).Norm() > kLargestBend) {
          continue;
        }
        first.from = at;
        std::vector<Stretch> border{first};
        for (int k = 1; k < count; ++k) border.push_back(getStretch(i + way * k));
        return border;
      }
    }
  }
  return {};
}

// Draws the end of the string.
class Unwinding {
public:
  Unwinding(const UnwoundArc& arc, const VyrPlane& plane)
      : plane_(plane), normal_(plane.GetNormal()), rest_(arc.length), ahead_(arc.ahead) {}

  // False where the string would leave the border.
  bool Follow(const std::vector<Stretch>& border, double resolution) {
    // At the start of a stretch the string first swings into the direction of the edge and then
    // lies down on it. A string of 10 on edges of 4 has 10, 6 and 2 left at their starts and ends
    // on the third. If it outlasts the whole round the result is false.
    for (const Stretch& stretch : border) {
      if (!TurnAbout(stretch.EvalPoint(stretch.from), stretch.EvalAhead(stretch.from))) return false;
      VyrEdgeCurve* const curve = stretch.edge->GetCurve();
      const double length = VyrGetCurveLength(*curve, stretch.from.GetParam(), stretch.to.GetParam());
      const bool isLast = length >= rest_ - resolution;
      // Along a straight edge the free end stays where it is, so there is nothing to draw.
      if (!curve->IsStraight() && !Unroll(stretch, std::min(length, rest_))) return false;
      if (isLast) return true;
      rest_ -= length;
    }
    return false;
  }
  const std::vector<std::vector<VyrTraceNode>>& GetPieces() const { return pieces_; }

private:
  static constexpr double kStraight = 1e-6;
  static constexpr int kSteps = 48;
  static constexpr double kLeastSpan = 5;  // in resolutions

  // Needs an open row in pieces_. The parameters of a plane are linear, so the difference between
  // two projected points gives the tangent in them.
  void Add(const VyrMathPoint& point, const VyrMathVector& tangent) {
    VyrTraceNode& node = pieces_.back().emplace_back();
    node.point = point;
    node.tangent = tangent;
    plane_.GetMathPlane().Project(point, node.x[0], node.x[1]);
    double ahead[2];
    plane_.GetMathPlane().Project(point + tangent, ahead[0], ahead[1]);
    for (const int k : {0, 1}) node.dx[k] = ahead[k] - node.x[k];
  }
  bool TakesSide(double turn) {
    if (std::abs(turn) <= kStraight) return true;
    // The first noticeable turn fixes the side, and later ones must agree: after 0.2 a turn of
    // -0.1 is refused. Turns up to 1e-6 neither fix nor break it.
    if (side_ == 0) side_ = turn > 0 ? 1 : -1;
    return turn * side_ > 0;
  }
  // Round the corner of two border edges.
  bool TurnAbout(const VyrMathPoint& corner, const VyrMathVector& ahead) {
    // Signed angle about the normal from the old direction to the new one.
    const double turn = std::atan2((ahead_ ^ ahead) * normal_, ahead_ * ahead);
    if (!TakesSide(turn)) return false;
    const VyrMathVector from = ahead_, aside = (normal_ ^ from) * side_;
    // Taken over even if the turn is too slight to draw, so that the next one is measured from the
    // true direction.
    ahead_ = ahead;
    if (std::abs(turn) <= kStraight) return true;
    pieces_.emplace_back();
    for (int i = 0; i <= kSteps; ++i) {
      // The free end runs on a circle about the corner with the remaining length as radius; a
      // right angle is drawn in steps of 1.875 degrees.
      const double at = std::abs(turn) * i / kSteps;
      const VyrMathVector out = from * std::cos(at) + aside * std::sin(at);
      Add(corner + out * rest_, (normal_ ^ out) * side_);
    }
    return true;
  }
  // Off a bent edge.
  bool Unroll(const Stretch& stretch, double length) {
    VyrEdgeCurve* const curve = stretch.edge->GetCurve();
    VyrMassProperties1D measure(nullptr, curve);
    const int sense = stretch.to < stretch.from ? -1 : 1;
    std::vector<std::pair<VyrMathPoint, VyrMathVector>> ends;
    for (int i = 0; i <= kSteps; ++i) {
      const double at = length * i / kSteps;
      // The places are evenly spaced by length, not by parameter, because the string shortens by
      // exactly the length laid down.
      const VyrCrvParam place = i == 0 ? stretch.from : measure.GetParamAtLength(stretch.from, sense * at);
      const VyrMathVector ahead = stretch.EvalAhead(place);
      if (!TakesSide((ahead_ ^ ahead) * normal_)) return false;
      ahead_ = ahead;
      // With 10 left at the start, the end lies 6 beyond the place reached after 4. The side may
      // still be unknown here, so it is applied to the tangent only once all places are visited.
      ends.emplace_back(stretch.EvalPoint(place) + ahead * (rest_ - at), normal_ ^ ahead);
    }
    // Towards the border the places crowd.
    const double least = kLeastSpan * plane_.GetTolerance().GetResolution();
    // Too short a row is left out without counting as a failure.
    if (ends.front().first.DistanceTo(ends.back().first) < least) return true;
    pieces_.emplace_back();
    for (const auto& [point, across] : ends) {
      // Both ends of the row are kept whatever their spacing. As the first place is added this
      // way, the row is not empty when the next one asks for its last node.
      const bool isEnd = &point == &ends.front().first || &point == &ends.back().first;
      if (isEnd ||
          (point.DistanceTo(pieces_.back().back().point) > least && point.DistanceTo(ends.back().first) > least)) {
        Add(point, across * side_);
      }
    }
    return true;
  }

  const VyrPlane& plane_;
  VyrMathVector normal_;
  double rest_;  // of the string
  VyrMathVector ahead_;
  int side_ = 0;  // to which the border turns
  std::vector<std::vector<VyrTraceNode>> pieces_;
};

}  // namespace

VyrBody* UnwoundArc::Make(VyrBody* shell, VyrTopData& topData, bool isReversed) const {
  VyrGeoFactory* const factory = shell->GetFactory();
  auto* const plane = VyrAs<VyrPlane>(face->GetSurface());
  if (!plane) return nullptr;
  Unwinding unwinding(*this, *plane);
  // Follow fills the rows, so it must run before they are looked at.
  if (!unwinding.Follow(FindBorder(*this), factory->GetResolution()) || unwinding.GetPieces().empty()) return nullptr;
  std::vector<VyrCurve*> curves;
  for (const std::vector<VyrTraceNode>& nodes : unwinding.GetPieces()) {
    VyrPCurve* const curve = VyrMakePCurve(factory, plane, VyrGetTrack(nodes, plane, 0));
    if (curve) curves.push_back(curve);
  }
  if (curves.empty()) return nullptr;
  // Reversing takes both steps: each curve runs backwards, and their order is turned round so that
  // they still connect.
  std::vector<short> senses(curves.size(), isReversed ? -1 : 1);
  if (isReversed) std::ranges::reverse(curves);
  VyrTopData silent(topData.GetSoftwareConfiguration());
  VyrScratch<VyrBody> wire(
      factory, VyrCreateWire(factory, &silent, static_cast<int>(curves.size()), curves.data(), nullptr, senses.data()));
  if (!wire.Get()) return nullptr;
  const std::unique_ptr<VyrLayDownOperator> layDown(VyrCreateTopLayDown(factory, &silent, wire.Get(), shell));
  layDown->Run();
  if (layDown->GetResult() != wire.Get()) wire.Replace(layDown->GetResult());
  // A result in several domains is no longer one arc and is dropped.
  return wire.Get() && wire.Get()->GetNbDomains() == 1 ? wire.Keep() : nullptr;
}
