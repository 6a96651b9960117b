#pragma once
#include <functional>
#include <optional>
#include <vector>

#include "Search.h"
#include "VyrForward.h"
#include "VyrMathAxis.h"

// A block, pin, cone, ball or ring that stands anywhere, in few faces or in many. How far a point is from it is known
// in closed form.
class KnownSolid {
public:
  enum Kind { kBlock, kPin, kCone, kBall, kRing };

  KnownSolid(Kind kind, Dice& dice);

  VyrBody* Make(VyrGeoFactory& factory) const;
  // Its free shells; with the setting SLIP they are joined of faces that lie apart by up to so much.
  VyrBody* MakeShells(VyrGeoFactory& factory, Dice& dice) const;
  Kind GetKind() const { return kind_; }
  const VyrMathAxis& GetAxis() const { return axis_; }
  // Its largest measure.
  double GetSize() const;
  // Negative inside.
  double GetDistance(const VyrMathPoint& point) const;
  // A place on or beside it, mostly in line with its corners, edges, seams and axis.
  VyrMathPoint Pick(Dice& dice) const;
  // The same with its foot in a special place of another one, mostly square to that.
  KnownSolid PutOn(const KnownSolid& other, Dice& dice) const;
  // The same with all its skin moved outwards.
  KnownSolid Grown(double by) const;

  // Where a line through the point enters it and leaves it; not for rings.
  std::optional<VyrMathPoint> FindHit(const VyrMathPoint& point, const VyrMathVector& way, bool isLast) const;
  // Places on its faces from which the point lies square to them. A number belongs to one face, or one side of a round
  // one.
  int CountFeet() const;
  std::optional<VyrMathPoint> FindFoot(const VyrMathPoint& point, int number) const;
  // From where all ways are square to a round face.
  double GetDistanceFromMiddle(const VyrMathPoint& point) const;
  // A cone has straight lines that are not parallel to its axis.
  bool HasLineAlong(const VyrMathDirection& way) const;

private:
  VyrMathVector PickInside(Dice& dice) const;

  Kind kind_;
  VyrMathAxis axis_;
  // Lengths of a block; radius and height; both radii of a ring.
  double a_, b_, c_ = 0;
  int parts_[3];
};
