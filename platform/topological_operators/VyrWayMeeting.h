#pragma once
#include <functional>
#include <optional>

#include "VyrCrvParam.h"
#include "VyrForward.h"
#include "VyrMathPoint.h"
#include "VyrMathVector.h"

// How two curves on a surface meet in a common place: ways that go through it are followed to both sides until they lie
// clearly apart. So neither their tangents nor the ends of their edges matter.
struct VyrMeeting {
  enum Kind : int {
    kPassing,   // beside each other within the gap of a joint; they may still cross close by
    kTouching,  // on one side of each other, with one tangent
    kCrossing   // they change sides, or one of them ends or has a corner there
  };
  VyrMathPoint place;
  Kind kind = kCrossing;
  double reach = 0;  // within it they are not yet apart: what else they have in common there is the same meeting
  bool endsTogether = false;  // they are never apart: the kind is a guess
};

// An edge on a face between two parameters, as it is passed. The sense is 1 where the face's normal is that of the
// whole way.
struct VyrStretch {
  const VyrEdge* edge = nullptr;
  VyrCrvParam from, to;
  const VyrFace* face = nullptr;
  int sense = 1;
  // Of the edge's curves the one that is passed: in a gap they lie apart. Null for that of the edge itself.
  VyrCurve* curve = nullptr;

  VyrMathPoint EvalPoint(const VyrCrvParam& at) const;
  // Null without a face or beside its surface.
  VyrMathVector GetNormal(const VyrMathPoint& point) const;
};

// How a curve runs over the gap between two edges that follow one another: as smoothly as their ends lead there.
class VyrGapPassage {
public:
  // Nothing where the edges meet.
  static std::optional<VyrGapPassage> Find(const VyrStretch& from, const VyrStretch& to);

  VyrMathPoint GetPoint(double ratio) const;
  double GetWidth() const { return over_.Norm(); }
  const VyrMathVector& GetNormal() const { return normal_; }
  VyrGapPassage GetReversed() const;

private:
  VyrMathPoint from_;
  VyrMathVector over_;
  VyrMathVector bends_[2];  // what the tangents have besides, at either end
  VyrMathVector normal_;
};

// The way from a place to one side, over edges that follow one another and the gaps between them.
class VyrWay {
public:
  using Next = std::function<std::optional<VyrStretch>()>;

  // It starts at a parameter of the first stretch, and ends with that one when there is no next.
  VyrWay(const VyrMathPoint& place, const VyrStretch& first, const VyrCrvParam& at, Next next);
  // It starts within the gap before the first stretch.
  VyrWay(const VyrMathPoint& place, const VyrGapPassage& gap, double ratio, const VyrStretch& first, Next next);
  // From a place on an edge, forwards (1) or backwards (-1), and on over edges that lie on the face, as long as there
  // is no choice.
  static VyrWay Along(const VyrFace* face, const VyrEdge& edge, const VyrCrvParam& at, int side,
                      const VyrMathPoint& place);

  // Moves on until the distance from the place is reached; false when the way ends before, in its farthest point.
  bool Reach(double distance);
  const VyrMathPoint& GetPoint() const { return point_; }
  bool IsOverGap() const { return gap_.has_value(); }
  // Where it starts, which may be beside the place.
  const VyrMathPoint& GetOrigin() const { return origin_; }
  // Of the surface there.
  VyrMathVector GetNormal() const { return stretch_.GetNormal(point_); }

private:
  VyrMathPoint Evaluate(const VyrCrvParam& at) const;
  bool MoveBetween(VyrCrvParam nearer, VyrCrvParam farther, double distance);
  // False when the other side of the gap is nearer to the place.
  bool MoveOverGap(double distance);

  VyrMathPoint place_, origin_, point_;
  VyrStretch stretch_;
  VyrCrvParam at_;                    // on it
  std::optional<VyrGapPassage> gap_;  // before the stretch, until it is passed
  double overGap_ = 0;
  Next next_;
  bool hasEnded_ = false;
};

// Of two curves, each with its ways to both sides of the place.
VyrMeeting VyrFindMeeting(const VyrMathPoint& place, const VyrWay (&first)[2], const VyrWay (&second)[2],
                          double resolution);
// False where two edges only pass each other so closely that the resolution takes a stretch for common.
bool VyrRunTogether(const VyrEdge& stretch, const VyrEdge& first, const VyrEdge& second);
