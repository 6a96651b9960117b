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
};

// The way from a place to one side, over edges that follow one another, and straight over the gaps between them.
class VyrWay {
public:
  // An edge on a face between two parameters. The sense is 1 where the face's normal is that of the whole way.
  struct Stretch {
    const VyrEdge* edge = nullptr;
    VyrCrvParam from, to;
    const VyrFace* face = nullptr;
    int sense = 1;
  };
  using Next = std::function<std::optional<Stretch>()>;

  // Without a next stretch it ends with the first one. A place in the gap before that one is where it starts.
  VyrWay(const VyrMathPoint& place, const Stretch& first, Next next, bool isInGap = false);
  // From a place on an edge, forwards (1) or backwards (-1), and on over edges that lie on the face, as long as there
  // is no choice.
  static VyrWay Along(const VyrFace* face, const VyrEdge& edge, const VyrCrvParam& at, int side,
                      const VyrMathPoint& place);

  // Moves on until the distance from the place is reached; false when the way ends before, in its farthest point.
  bool Reach(double distance);
  const VyrMathPoint& GetPoint() const { return point_; }
  bool IsOverGap() const { return isOverGap_; }
  // Where it starts, which may be beside the place.
  const VyrMathPoint& GetOrigin() const { return origin_; }
  // Of the surface there.
  VyrMathVector GetNormal() const;

private:
  VyrMathPoint Evaluate(const VyrCrvParam& at) const;
  bool MoveBetween(VyrCrvParam nearer, VyrCrvParam farther, double distance);
  // Towards the stretch; false when that is nearer to the place.
  bool MoveOverGap(double distance);

  VyrMathPoint place_, origin_, point_;
  VyrMathPoint last_;  // reached on the way
  Stretch stretch_;
  Next next_;
  bool isOverGap_ = false, hasEnded_ = false;
};

// Of two curves, each with its ways to both sides of the place.
VyrMeeting VyrFindMeeting(const VyrMathPoint& place, const VyrWay (&first)[2], const VyrWay (&second)[2],
                          double resolution);
// False where two edges only pass each other so closely that the resolution takes a stretch for common.
bool VyrRunTogether(const VyrEdge& stretch, const VyrEdge& first, const VyrEdge& second);
