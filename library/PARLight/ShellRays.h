#pragma once
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "VyrBoxTree.h"
#include "VyrCrvParam.h"
#include "VyrFlatChain.h"
#include "VyrForward.h"
#include "VyrMathPoint.h"
#include "VyrMathVector.h"
#include "VyrMathVector2D.h"
#include "VyrTracer.h"

class StraightestSteps;
class UnrolledCone;
class VyrFaceBorder;
class VyrFaceTree;

// Straightest lines over the faces of a shell, as if these were laid out flat, by the thousand: they make no geometry.
// A line ends where it is as long as was asked for, or on a free border. Faces are told by their number, places on them
// by the parameters of their surface or, on a cone, as it is laid out flat.
class ShellRays {
public:
  // The faces are those of the shell that the lines can reach.
  ShellRays(VyrBody* shell, const VyrListPtrVyrFace& faces);
  ~ShellRays();

  struct Start {
    int face = -1;  // none: there is no line
    VyrMathPoint2D uv;
    VyrMathVector direction;
    double length = 0;
    const VyrEdge* border = nullptr;  // on which it starts; null for any
    double free = 0;                  // so far the line does not meet that
  };
  // Straight part in the parameter plane of one face.
  struct Leg {
    int face;
    VyrMathPoint2D from, to;
    double start, end;  // lengths
    VyrEdge* exit;      // over which the line leaves the face, null for none
    VyrMathPoint exitAt;
    VyrMathVector ahead;  // at its end, in space
  };
  struct Ray {
    VyrMathVector direction;  // at its start
    std::vector<Leg> legs;
    bool isWhole = false;
    // It was given up: so close to a convex rim it goes over it again and again.
    bool isOnRim = false;
    bool isLost = false;  // where sheets lie apart it found no way on
    const Leg& GetLast() const { return legs.back(); }
  };
  Ray Shoot(const Start& start) const;

  // A side of an edge that bounds a face.
  struct Use {
    int face, chain, piece;
  };
  const std::vector<Use>& GetUses(const VyrEdge* edge) const;

  // Edges of one face only.
  std::vector<const VyrEdge*> GetBorder() const;
  // Where it first leaves the shell, null when it does not. On a flat face it may come back.
  const Leg* FindWayOut(const Ray& ray) const;
  // Up to where it first leaves the shell.
  std::span<const Leg> GetInside(const Ray& ray) const;
  // One that has left the shell comes upon more of it where it goes on straight, up to its whole length.
  bool ComesBack(const Ray& ray, double length) const;
  // Has it go on straight to its end, if that lies on the shell again.
  void GoOverHole(Ray& ray, double length) const;
  // Some edge is no smooth one.
  bool HasFold() const;
  // More than two faces meet at an edge: no way over it is the only one.
  bool TouchesItself() const;
  int FindFace(const VyrFace* face) const;
  std::vector<int> FindFacesAt(const VyrMathPoint& place) const;
  VyrFace* GetFace(int face) const { return charts_[face].face; }
  VyrSurface* GetSurface(int face) const { return charts_[face].surface; }
  // Straight ways over it are straight in its places, which are lengths.
  bool IsFlat(int face) const { return charts_[face].isFlat; }
  // Of its places; 0 where they do not come again.
  double GetPeriod(int face, int direction) const;
  VyrMathPoint2D GetPlace(int face, const VyrSurParam& at) const;
  // The curve through the nodes with the parameters of the surface, and as many more as it takes to be the same one.
  std::vector<VyrTraceNode> PutOnSurface(int face, const std::vector<VyrTraceNode>& nodes) const;
  // As the face is oriented in the shell.
  VyrMathVector EvalNormal(int face, const VyrMathPoint2D& at) const;
  VyrMathPoint EvalPoint(int face, const VyrMathPoint2D& at) const;
  bool IsInside(int face, const VyrMathPoint2D& at) const;
  VyrMathPoint2D FindParam(int face, const VyrMathPoint& point) const;
  // The change of both parameters that moves the point by the vector in the face.
  VyrMathVector2D Flatten(int face, const VyrMathPoint2D& at, const VyrMathVector& way) const;
  // A place on the curve of an edge as seen from a face that it bounds.
  struct BorderPlace {
    VyrMathPoint2D uv;
    VyrMathVector along, into;  // of length 1: the way of the edge's curve, and square to it into the face
  };
  // Where a short way inside a face first comes over its border.
  struct Meeting {
    VyrEdge* edge;
    Use use;
    VyrCrvParam at;  // on the curve of the edge, nearly
  };
  // The way may start on an edge, or with no edge on any.
  std::optional<Meeting> FindBorder(int face, const VyrMathPoint2D& from, const VyrMathPoint2D& to,
                                    const VyrEdge* start) const;
  BorderPlace EvalBorder(const Use& use, const VyrEdge& edge, const VyrCrvParam& at) const;

private:
  bool EndsOnBorder(const Ray& ray) const {
    return !ray.legs.empty() && ray.GetLast().exit && GetUses(ray.GetLast().exit).size() == 1;
  }
  struct WayOn {
    int face;
    VyrMathPoint2D from, to;
  };
  // Of a line that ended on the border, over the flat faces near it as if they reached that far.
  std::vector<WayOn> FindWaysOn(const Ray& ray, double length) const;
  struct Chart {
    VyrFace* face;
    VyrSurface* surface;
    std::shared_ptr<const VyrFaceBorder> border;
    std::vector<std::vector<VyrEdge*>> edges;       // of the pieces of each chain
    VyrBoxTree chains;                              // in the parameter plane
    double sense;                                   // of du x dv to the normal in the shell
    bool isFlat;                                    // its places are lengths
    std::shared_ptr<const UnrolledCone> cone;       // null for any other surface
    std::shared_ptr<const StraightestSteps> steps;  // null for a flat one
  };
  struct Frame {
    VyrMathPoint point;
    VyrMathVector du, dv, normal;
  };
  struct Exit {
    double ratio = 2;
    int chain = -1, piece = -1;
    double at = 0;
    bool isAtCorner = false;   // at the end of the piece, beside which the line gets out
    bool isBesideGap = false;  // a way passes pieces that end apart
  };
  struct Entry {
    const VyrEdge* edge;
    double free;  // on that edge, or on all without one
  };
  // Where a line has come to, and how it goes on.
  struct Front {
    int face;
    VyrMathPoint2D at;
    VyrMathVector2D way;
    Entry entry;
    double done;              // so long is the line
    bool isOverHole = false;  // where it goes on straight, as there may be more of the face behind
  };
  // Within a face, or up to an exit that is only nearly known.
  struct Step {
    VyrMathPoint2D to;
    VyrMathVector2D way;
    double length;
    Exit exit;
  };
  // Where it meets the border, and how both run there.
  struct BorderHit {
    double length;
    VyrCrvParam at;
    VyrMathPoint2D uv;
    VyrMathVector2D way, along;
    Frame frame;
  };
  void StartBesideFace(Front& front) const;
  Step TakeStep(const Front& front, double left) const;
  // Where the pieces of a border end apart, or pass one another, a line may leave the face over none of them.
  Exit FindCorner(const Front& front) const;
  BorderHit FindHit(const Front& front, const Step& step) const;
  bool CrossEdge(Front& front, const Leg& leg, const Exit& exit, const BorderHit& hit) const;
  Frame EvalFrame(const Chart& chart, const VyrMathPoint2D& at) const;
  // Of a piece of the face's border.
  static VyrMathPoint2D EvalPiece(const Chart& chart, const VyrFlatChain::Piece& piece, double t, VyrMathVector2D& way);
  VyrMathPoint2D MoveIntoTurn(const Chart& chart, const VyrMathPoint2D& at) const;
  // One step in the face; the direction is the change of the parameters for each unit of length.
  void Advance(const Chart& chart, VyrMathPoint2D& at, VyrMathVector2D& way, double length) const;
  Exit FindExit(const Chart& chart, const VyrMathPoint2D& from, const VyrMathPoint2D& to, double length,
                const Entry& entry) const;

  double resolution_;
  std::vector<Chart> charts_;
  std::shared_ptr<const VyrFaceTree> faces_;  // by the same numbers
  std::map<const VyrFace*, int> numbers_;
  std::map<const VyrEdge*, std::vector<Use>> uses_;
};
