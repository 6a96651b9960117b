/*
 * Lays a cone out flat, with the apex at the origin and the middle of the border along the second
 * axis, so that lengths on the cone stay true in the plane. Unroll and Roll carry places and
 * directions there and back. The constructor also cuts the border's curves into nearly straight
 * spans and puts their boxes into a tree, where box i belongs to spans_[i].
 */
#include "UnrolledCone.h"

#include <algorithm>
#include <cmath>

#include "VyrCone.h"

UnrolledCone::UnrolledCone(const VyrCone& cone, const VyrFlatBorder& border)
    : apex_(-cone.GetRadius() / std::sin(cone.GetHalfAngle())),
      turn_(std::sin(cone.GetHalfAngle()) / cone.GetRadius()) {
  VyrMathPoint2D low, high;
  border.GetExtremities(low, high);
  // Centring the border keeps it as far as it can be from the angle at which atan2 in Roll jumps.
  middle_ = (low.GetX() + high.GetX()) / 2;
  std::vector<VyrMathBox> boxes;
  for (std::size_t c = 0; c < border.GetChains().size(); ++c) {
    const VyrFlatChain& chain = *border.GetChains()[c];
    for (const VyrFlatChain::Chord& chord : chain.GetChords()) {
      const VyrFlatChain::Piece& piece = chain.GetPieces()[chord.piece];
      if (!chord.isBridge && piece.curve)
        AddSpans(piece, {static_cast<int>(c), chord.piece, chord.from, chord.to}, boxes);
    }
  }
  tree_ = VyrBoxTree(boxes);
}

void UnrolledCone::AddSpans(const VyrFlatChain::Piece& piece, const Span& span, std::vector<VyrMathBox>& boxes) {
  constexpr double kWidestTurn = 0.2, kBow = 0.1, kShortest = 1e-6;  // the bow as a share of the chord
  const double middle = (span.from + span.to) / 2;
  VyrMathPoint2D places[3];
  VyrMathVector2D ways[3];
  const double params[3] = {span.from, middle, span.to};
  for (const int i : {0, 1, 2}) {
    VyrMathVector2D change;
    const VyrMathPoint2D param = piece.Eval(params[i], &change);
    places[i] = Unroll(param), ways[i] = Unroll(param, change);
  }
  // The half chord is added so that a span whose ends meet does not count as short.
  const double length = (places[2] - places[0]).Norm() + (places[1] - places[0]).Norm();
  const auto turns = [&](int i, int k) {
    // The cross product compares the sine of the turn, about 11.5 degrees at 0.2. It is small
    // again for opposite ways, hence the second test.
    return std::abs(ways[i] ^ ways[k]) > kWidestTurn * ways[i].Norm() * ways[k].Norm() || ways[i] * ways[k] < 0;
  };
  if (length > kShortest && (turns(0, 1) || turns(1, 2) || turns(0, 2))) {
    AddSpans(piece, {span.chain, span.piece, span.from, middle}, boxes);
    AddSpans(piece, {span.chain, span.piece, middle, span.to}, boxes);
    return;
  }
  VyrMathBox& box = boxes.emplace_back();
  box.SetEmpty();
  for (const VyrMathPoint2D& place : places) box.AddInside({place.GetX(), place.GetY(), 0});
  box.Inflate(kBow * length + kShortest);
  spans_.push_back(span);
}

VyrMathPoint2D UnrolledCone::Unroll(const VyrMathPoint2D& param) const {
  // With radius 1 and a sine of 0.5, apex_ is -2 and turn_ 0.5: the param (middle_ + 1, 0) gets
  // angle 0.5 at length 2, an arc of 1 as on the cone.
  const double angle = (param.GetX() - middle_) * turn_, length = std::max(param.GetY() - apex_, 0.0);
  return {length * std::sin(angle), length * std::cos(angle)};
}

VyrMathVector2D UnrolledCone::Unroll(const VyrMathPoint2D& param, const VyrMathVector2D& change) const {
  const double angle = (param.GetX() - middle_) * turn_, length = std::max(param.GetY() - apex_, 0.0);
  const VyrMathVector2D out(std::sin(angle), std::cos(angle)), round(std::cos(angle), -std::sin(angle));
  return round * (length * turn_ * change.GetX()) + out * change.GetY();
}

VyrMathPoint2D UnrolledCone::Roll(const VyrMathPoint2D& at) const {
  return {middle_ + std::atan2(at.GetX(), at.GetY()) / turn_, apex_ + std::hypot(at.GetX(), at.GetY())};
}

VyrMathVector2D UnrolledCone::Roll(const VyrMathPoint2D& at, const VyrMathVector2D& change) const {
  const double length = std::hypot(at.GetX(), at.GetY());
  // At the apex there is no direction round it, and the division below would fail, so the whole
  // change counts as leading outwards.
  if (length == 0) return {0, change.Norm()};
  const VyrMathVector2D out(at.GetX() / length, at.GetY() / length), round(out.GetY(), -out.GetX());
  return {change * round / (length * turn_), change * out};
}
