/*
 * Builds blocks, pins, cones, balls and rings of random size and place, and answers questions
 * about them by formula instead of from the body. The constructor draws the lengths, the face
 * counts and the frame; Make turns these into patches, while the distance and foot queries carry a
 * point into the frame and reckon there with the same lengths. Because both sides read the same
 * fields, a change to how Make lays out a kind must be matched in the formulas. Pick, PutOn and
 * Grown leave the solid as it is and return a point or a changed copy.
 */
#include "KnownSolid.h"

#include <algorithm>
#include <cmath>

#include "JoinedSheets.h"
#include "PatchBody.h"
#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrCone.h"
#include "VyrCylinder.h"
#include "VyrGeoFactory.h"
#include "VyrMathConstants.h"
#include "VyrMathDirection.h"
#include "VyrPCircle.h"
#include "VyrPlane.h"
#include "VyrSphere.h"
#include "VyrTorus.h"

namespace {
// Mostly one of a few fractions, so that places fall together.
double PickPart(Dice& dice, const std::vector<double>& usual, double low, double high) {
  // One draw in four is free between low and high; the others take an entry of the list, which
  // must not be empty.
  return dice.Chance(0.25) ? dice.Between(low, high) : usual[dice.Below(static_cast<int>(usual.size()))];
}

void AddRectangle(VyrGeoFactory& factory, PatchBody& parts, const VyrMathPoint& corner, const VyrMathVector& u,
                  const VyrMathVector& v, int countU, int countV) {
  // The limits are the lengths of u and v, which should be square to each other. Swapping u and v
  // turns the normal over, and Make uses that for opposite faces.
  VyrPlane* const plane = factory.CreatePlane(VyrMathPlane(corner, u, v));
  plane->SetLimits({{0, 0, plane}, {u.Norm(), v.Norm(), plane}});
  parts.AddPatches(plane, countU, countV);
}

void AddLid(VyrGeoFactory& factory, PatchBody& parts, const VyrMathPoint& centre, const VyrMathVector& x,
            const VyrMathVector& y, double radius, int count) {
  VyrPlane* const plane = factory.CreatePlane(VyrMathPlane(centre, x, y));
  PatchBody::Loop rim;
  // The rim is cut into as many equal arcs as the round wall has parts, so that their ends meet
  // the seams. With a count of 4 the second arc runs from a quarter to half a turn.
  for (int i = 0; i < count; ++i) {
    rim.push_back({factory.CreatePCircle(plane, {0, 0, plane}, radius, Vyr2PI * i / count, Vyr2PI * (i + 1) / count)});
  }
  parts.AddFace(plane, {rim});
}

double GetDistanceToSegment(double x, double y, double fromX, double fromY, double toX, double toY) {
  const double dx = toX - fromX, dy = toY - fromY;
  // The fraction along the segment is held to 0..1, so beyond an end the end itself is nearest.
  // From (3, 4) to the segment (0, 0)-(2, 0) the raw 1.5 becomes 1 and the distance is hypot(1,
  // 4). The ends must differ, since their squared distance divides.
  const double at = std::clamp(((x - fromX) * dx + (y - fromY) * dy) / (dx * dx + dy * dy), 0.0, 1.0);
  return std::hypot(x - fromX - at * dx, y - fromY - at * dy);
}

// Of a convex region, by how far a point lies beyond its sides along each axis.
double Combine(double x, double y, double z) {
  // Inside, all three are negative and the largest, which belongs to the nearest side, is the
  // answer: -2, -3, -1 give -1. Outside, just the positive ones count, as legs of a right
  // triangle: 3, 4, -1 give 5.
  return std::min(std::max({x, y, z}), 0.0) +
         VyrMathVector(std::max(x, 0.0), std::max(y, 0.0), std::max(z, 0.0)).Norm();
}
}  // namespace

KnownSolid::KnownSolid(Kind kind, Dice& dice) : kind_(kind) {
  const double scale = dice.Chance(0.5) ? 1 : dice.Chance(0.5) ? 10 : 0.3;
  const auto size = [&] { return scale * (dice.Chance(0.5) ? 10 : dice.Between(3, 20)); };
  a_ = size(), b_ = size();
  if (kind == kBlock) c_ = size();
  // The tube is thinner than the ring's own radius, so the ring keeps its hole and does not cross
  // itself.
  if (kind == kRing) b_ = a_ * dice.Between(0.2, 0.6);
  for (int& count : parts_) count = dice.Chance(0.5) ? 1 : 1 + dice.Below(3);
  // Round kinds get at least two parts around, so that no arc of a lid closes on itself.
  if (kind != kBlock) ++parts_[0];
  // Four solids in ten keep the default axis; the rest get a random one.
  if (dice.Chance(0.4)) return;
  const auto vector = [&](double length) {
    return VyrMathVector(dice.Between(-length, length), dice.Between(-length, length), dice.Between(-length, length));
  };
  const VyrMathVector x = vector(1), z = vector(1);
  axis_ = VyrMathAxis(VyrMathO + vector(30 * scale), x, z ^ x, z);
}

double KnownSolid::GetSize() const {
  // For a ring this is the outer diameter: radii 10 and 4 give 28. For the others it is twice the
  // largest length, and c_ stays 0 except for blocks.
  return kind_ == kRing ? 2 * (a_ + b_) : 2 * std::max({a_, b_, c_});
}

VyrBody* KnownSolid::Make(VyrGeoFactory& factory) const {
  const VyrMathPoint& foot = axis_.GetOrigin();
  const VyrMathVector &x = axis_.GetFirstDirection(), &y = axis_.GetSecondDirection(), &z = axis_.GetThirdDirection();
  const int around = parts_[0], along = parts_[1];
  PatchBody parts(factory);
  if (kind_ == kBlock) {
    const VyrMathVector sides[3] = {x * a_, y * b_, z * c_};
    // Each turn adds two opposite faces. The cyclic order makes u, v, w right-handed, so the face
    // at foot + w looks along w, and the one at the foot, with u and v swapped, looks the other
    // way. The counts are swapped along with the vectors, so that faces split their common edges
    // alike.
    for (int k = 0; k < 3; ++k) {
      const VyrMathVector &u = sides[k], &v = sides[(k + 1) % 3], &w = sides[(k + 2) % 3];
      const int countU = parts_[k], countV = parts_[(k + 1) % 3];
      AddRectangle(factory, parts, foot + w, u, v, countU, countV);
      AddRectangle(factory, parts, foot, v, u, countV, countU);
    }
  } else if (kind_ == kPin) {
    parts.AddPatches(factory.CreateCylinder(axis_, a_, 0, Vyr2PI, 0, b_), around, along);
    AddLid(factory, parts, foot + z * b_, x, y, a_, around);
    // The reversed y turns this lid's normal downwards, out of the pin.
    AddLid(factory, parts, foot, x, -y, a_, around);
  } else if (kind_ == kCone) {
    // The surface opens along its axis, so it stands on its head.
    const VyrMathAxis down(foot, x, -y, -z);
    // Lengths run along the slant from the tip at -hypot(a_, b_) to the foot at 0. With a_ = 3 and
    // b_ = 4 the slant is 5, and the radius shrinks from 3 at the foot to 3 - 5 * 3/5 = 0 at the
    // tip.
    parts.AddPatches(factory.CreateCone(down, a_, std::atan(a_ / b_), 0, Vyr2PI, -std::hypot(a_, b_), 0), around,
                     along);
    AddLid(factory, parts, foot, x, -y, a_, around);
  } else if (kind_ == kBall) {
    parts.AddPatches(factory.CreateSphere(axis_, a_), around, along);
  } else {
    // A torus closes both ways, so the tube too is split into at least two parts.
    parts.AddPatches(factory.CreateTorus(axis_, a_, b_, 0, Vyr2PI, 0, Vyr2PI), around, along + 1);
  }
  return parts.MakeSolid();
}

VyrBody* KnownSolid::MakeShells(VyrGeoFactory& factory, Dice& dice) const {
  VyrBody* const body = MakeFreeShells(Make(factory));
  // Two faces can differ by twice the slip along each of three axes, which is slip * sqrt(12) in
  // all, so they lie apart by at most the setting. A setting of 0.12 gives a slip of about 0.035.
  const double slip = GetSetting("SLIP", 0) / std::sqrt(12.0);
  if (slip == 0) return body;
  std::vector<VyrMathVector> shifts;
  // One shift is drawn for each face of the body.
  for (int i = body->GetNbCells(2); i > 0; --i) {
    shifts.emplace_back(dice.Between(-slip, slip), dice.Between(-slip, slip), dice.Between(-slip, slip));
  }
  return JoinShiftedFaces(body, shifts);
}

double KnownSolid::GetDistance(const VyrMathPoint& point) const {
  const VyrMathVector at = axis_.ToFrame(point);
  const double out = std::hypot(at.GetX(), at.GetY()), z = at.GetZ();
  switch (kind_) {
    case kBlock:
      // Measured from the middle of each length: with a_ = 10, x = 12 gives 7 - 5 = 2 beyond the
      // side, and x = 3 gives 2 - 5 = -3.
      return Combine(std::abs(at.GetX() - a_ / 2) - a_ / 2, std::abs(at.GetY() - b_ / 2) - b_ / 2,
                     std::abs(z - c_ / 2) - c_ / 2);
    case kPin:
      // The infinite third value never wins the maximum and adds nothing outside, so just two
      // directions count.
      return Combine(out - a_, std::abs(z - b_ / 2) - b_ / 2, -VyrMathInfinite);
    case kCone: {
      // In the half-plane through the axis the skin is two segments, the foot's radius and the
      // slant; the sign is found apart from the distance. With a_ = 3 and b_ = 4 the point (1, 1)
      // has 1 * 4 + 1 * 3 = 7 < 12, so it is inside, and both segments are 1 away: -1.
      const double distance =
          std::min(GetDistanceToSegment(out, z, 0, 0, a_, 0), GetDistanceToSegment(out, z, a_, 0, 0, b_));
      return z > 0 && out * b_ + z * a_ < a_ * b_ ? -distance : distance;
    }
    case kBall:
      return at.Norm() - a_;
    default:
      return std::hypot(out - a_, z) - b_;
  }
}

VyrMathVector KnownSolid::PickInside(Dice& dice) const {
  // 0 and 1 are the ends of a length and 0.5 its middle; the other two lie outside.
  const std::vector<double> usual{0, 0.5, 1, -0.5, 1.5};
  const auto part = [&] { return PickPart(dice, usual, -0.5, 1.5); };
  // Braces fix the order of the three draws from left to right.
  if (kind_ == kBlock) return {a_ * part(), b_ * part(), c_ * part()};
  const double angle = dice.Chance(0.25) ? dice.Between(0, Vyr2PI) : VyrPI / 6 * dice.Below(12);
  const VyrMathVector out(std::cos(angle), std::sin(angle), 0), up(0, 0, 1);
  // Signs are dropped here because the angle and the slope already give the direction; slopes are
  // mostly multiples of an eighth of a turn.
  const double away = std::abs(part()), slope = dice.Chance(0.25) ? dice.Between(0, Vyr2PI) : VyrPI / 4 * dice.Below(8);
  const VyrMathVector lean = out * std::cos(slope) + up * std::sin(slope);
  if (kind_ == kPin) return out * (a_ * away) + up * (b_ * part());
  if (kind_ == kBall) return lean * (a_ * away);
  if (kind_ == kRing) return out * a_ + lean * (b_ * away);
  if (dice.Chance(0.5)) return out * (a_ * away) + up * (b_ * part());
  // The part runs up the slant: 0 is the foot's rim, 1 the tip, and 0.5 has half the radius at
  // half the height.
  return out * (a_ * (1 - away)) + up * (b_ * away);  // on its side
}

VyrMathPoint KnownSolid::Pick(Dice& dice) const {
  const VyrMathVector at = PickInside(dice);
  const double hair = GetSetting("HAIR", 0);
  const VyrMathVector by(dice.Between(-hair, hair), dice.Between(-hair, hair), dice.Between(-hair, hair));
  return axis_.FromFrame(at.GetX(), at.GetY(), at.GetZ()) + by;
}

KnownSolid KnownSolid::PutOn(const KnownSolid& other, Dice& dice) const {
  const VyrMathVector ways[] = {other.axis_.GetFirstDirection(), other.axis_.GetSecondDirection(),
                                other.axis_.GetThirdDirection()};
  // The second way is one or two places after the first, so it differs from it: first 2 and a draw
  // of 1 give (2 + 1 + 1) % 3 = 1.
  const int first = dice.Below(3), second = (first + 1 + dice.Below(2)) % 3;
  VyrMathVector x = ways[first], z = ways[second] * (dice.Chance(0.5) ? 1 : -1);
  // Adding all of x tilts z by 45 degrees, and smaller shares tilt it less. The cross product with
  // the old x then gives an x that is square to the new z.
  if (dice.Chance(0.3)) z = z + x * (dice.Chance(0.5) ? 1 : dice.Between(-1, 1)), x = z ^ x;
  KnownSolid placed = *this;
  placed.axis_ = VyrMathAxis(other.Pick(dice), x, z ^ x, z);
  return placed;
}

KnownSolid KnownSolid::Grown(double by) const {
  // Faces move by the given amount and edges stay sharp, so at a corner the new skin lies farther
  // away than that.
  KnownSolid grown = *this;
  const VyrMathVector z = axis_.GetThirdDirection();
  VyrMathPoint foot = axis_.GetOrigin();
  if (kind_ == kBlock) {
    foot -= (axis_.GetFirstDirection() + axis_.GetSecondDirection() + z) * by;
    grown.a_ += 2 * by, grown.b_ += 2 * by, grown.c_ += 2 * by;
  } else if (kind_ == kPin) {
    foot -= z * by;
    grown.a_ += by, grown.b_ += 2 * by;
  } else if (kind_ == kCone) {
    foot -= z * by;
    // The foot sinks by the amount, and the tip must rise by amount * slant / radius for the
    // slanted side to move just as far. With a_ = 3, b_ = 4 and 0.3 the height becomes 4 + 0.3 *
    // (1 + 5/3) = 4.8, and the radius 3.6 keeps the angle.
    grown.b_ += by * (1 + std::hypot(a_, b_) / a_);
    grown.a_ = a_ / b_ * grown.b_;
  } else {
    (kind_ == kBall ? grown.a_ : grown.b_) += by;
  }
  grown.axis_ = VyrMathAxis(foot, axis_.GetFirstDirection(), axis_.GetSecondDirection(), z);
  return grown;
}

std::optional<VyrMathPoint> KnownSolid::FindHit(const VyrMathPoint& point, const VyrMathVector& way,
                                                bool isLast) const {
  const VyrMathVector along = VyrMathDirection(way);
  // The search is centred where the line passes closest to the origin of the axis, so the given
  // point may lie far off along the line.
  const double middle = (axis_.GetOrigin() - point) * along, reach = 2 * GetSize();
  const auto distance = [&](double at) { return GetDistance(point + along * at); };
  double low = middle - reach, high = middle + reach;
  // Each round keeps two thirds of the span, and 80 rounds leave about 1e-14 of it. The lower of
  // two samples tells which outer third cannot hold the bottom of the valley.
  for (int i = 0; i < 80; ++i) {  // the distance from a convex solid has one valley
    const double third = (high - low) / 3;
    if (distance(low + third) > distance(high - third)) {
      low += third;
    } else {
      high -= third;
    }
  }
  double inside = (low + high) / 2, outside = middle + (isLast ? reach : -reach);
  // If even the lowest place is outside, the line misses the solid.
  if (distance(inside) > 0) return std::nullopt;
  // One end stays within the skin and the other beyond it while the gap is halved. The inner end
  // is returned, so the hit does not lie outside by GetDistance.
  for (int i = 0; i < 60; ++i) {
    const double half = (inside + outside) / 2;
    (distance(half) > 0 ? outside : inside) = half;
  }
  return point + along * inside;
}

int KnownSolid::CountFeet() const {
  // The entries follow the order of Kind and must be changed with it.
  static constexpr int kCounts[] = {6, 4, 3, 2, 4};
  return kCounts[kind_];
}

std::optional<VyrMathPoint> KnownSolid::FindFoot(const VyrMathPoint& point, int number) const {
  const VyrMathVector at = axis_.ToFrame(point);
  const double out = std::hypot(at.GetX(), at.GetY()), z = at.GetZ();
  const int side = number % 2 == 0 ? 1 : -1;
  // On the axis this divides by zero. Blocks and balls return without using it, the test below
  // sends most other cases away, and the lids of a pin do not need it.
  const VyrMathVector away(at.GetX() / out, at.GetY() / out, 0);
  const auto place = [&](const VyrMathVector& v) { return axis_.FromFrame(v.GetX(), v.GetY(), v.GetZ()); };
  if (kind_ == kBlock) {
    const double sizes[] = {a_, b_, c_};
    double place3[3];
    at.GetCoord(place3);
    for (int k = 0; k < 3; ++k) {
      // The two coordinates along the face must lie within it, or the foot would fall beside the
      // face. Number 3 means axis 1 on its far side, so x and z are tested and y becomes b_.
      if (k != number / 2 && (place3[k] < 0 || place3[k] > sizes[k])) return std::nullopt;
    }
    place3[number / 2] = side > 0 ? 0 : sizes[number / 2];
    return axis_.FromFrame(place3[0], place3[1], place3[2]);
  }
  constexpr double kNoWay = 1e-6;  // in the middle all ways are square to a round face
  if (kind_ == kBall && at.Norm() < kNoWay) return std::nullopt;
  if (kind_ == kBall) return place(at * (side * a_ / at.Norm()));
  // Numbers 2 and 3 of a pin are its lids, which have a foot even for a point on the axis.
  if (out < kNoWay && (kind_ != kPin || number < 2)) return std::nullopt;
  if (kind_ == kRing) {
    const VyrMathVector middle = away * (number < 2 ? a_ : -a_), from = at - middle;
    return place(middle + from * (side * b_ / from.Norm()));
  }
  if (kind_ == kPin && number < 2) {
    if (z < 0 || z > b_) return std::nullopt;
    return place(away * (side * a_) + VyrMathVector(0, 0, z));
  }
  if (kind_ == kPin || number == 2) {
    if (out > a_) return std::nullopt;
    return axis_.FromFrame(at.GetX(), at.GetY(), kind_ == kPin && side < 0 ? b_ : 0);
  }
  // The point is projected on the slant, counted from the rim to the tip; side -1 takes the slant
  // across the axis. With a_ = 3, b_ = 4, out = 3 and z = 4 this is 16 / 5 = 3.2 of 5, so the foot
  // has radius 3 * 0.36 = 1.08 and height 2.56.
  const double length = std::hypot(a_, b_), along = ((side * out - a_) * -a_ + z * b_) / length;
  if (along < 0 || along > length) return std::nullopt;
  return place(away * (side * a_ * (1 - along / length)) + VyrMathVector(0, 0, b_ * along / length));
}

double KnownSolid::GetDistanceFromMiddle(const VyrMathPoint& point) const {
  const VyrMathVector at = axis_.ToFrame(point);
  const double out = std::hypot(at.GetX(), at.GetY());
  // A block has no round faces, so its size stands in as a distance that is far from zero.
  if (kind_ == kBlock) return GetSize();
  if (kind_ == kBall) return at.Norm();
  return kind_ == kRing ? std::min(out, std::hypot(out - a_, at.GetZ())) : out;
}

bool KnownSolid::HasLineAlong(const VyrMathDirection& way) const {
  // Along the slant the cosine to the axis is height over slant, 0.8 for a_ = 3 and b_ = 4. The
  // inner abs lets the way point up or down.
  return kind_ == kCone && std::abs(std::abs(way * axis_.GetThirdDirection()) - b_ / std::hypot(a_, b_)) < 0.01;
}
