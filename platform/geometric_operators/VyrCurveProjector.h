#pragma once
#include <memory>
#include <optional>
#include <vector>

#include "VyrGeoSearch.h"
#include "VyrMathDirection.h"
#include "VyrPieceTree.h"
#include "VyrTracer.h"

// Finds the images of a curve on a surface, square to it or along a direction. Each image is one continuous branch in
// rising parameter of the curve; it ends where the curve does, at the limits, in a pole that it comes within the
// resolution of, where it would turn back or the curve touches the outline, and where the distance exceeds the bound.
// The unknowns of its nodes are the curve's parameter, then u and v; closed directions are not wrapped.
class VyrCurveProjector {
public:
  struct Image {
    std::vector<VyrTraceNode> nodes;
    double distance = 0;  // the largest one at the nodes
    bool rises = false;   // along the curve from each node to the next one
  };

  // Without a direction square to the surface. Where the curve only passes the surface within the bound of a lay-down
  // there is a point, no image.
  VyrCurveProjector(std::shared_ptr<const VyrGeoView> curve, std::shared_ptr<const VyrGeoView> surface,
                    double resolution, const VyrMathDirection* direction, double bound, bool isLayDown);
  ~VyrCurveProjector();

  // Of a sphere, or a point and the direction of a cylinder's axis.
  struct Centre {
    VyrMathPoint origin;
    VyrMathVector axis;  // of no length for a sphere
    VyrMathVector GetWayTo(const VyrMathPoint& point) const {
      const VyrMathVector way = point - origin;
      return way - axis * (way * axis);
    }
  };
  // The surface is round about this. From near there a search cannot tell feet from other places.
  void SetCentre(const Centre& centre);
  void Run();
  const std::vector<Image>& GetImages() const { return images_; }
  // A place alone: where the curve only passes, or the image of the whole curve when that is one
  // point.
  struct Point {
    VyrTraceNode at;
    bool isWholeCurve;
  };
  const std::vector<Point>& GetPoints() const { return points_; }
  bool FindBetween(const VyrTraceNode& a, const VyrTraceNode& b, double ratio, VyrTraceNode& between) const;

private:
  class Equations;
  class Outline;

  void Sample();
  void Sample(double t);
  void FindFeet(double t, std::vector<VyrTraceNode>& feet);
  void AddFeetAlong(double t, const VyrGeoStretch& stretch, std::vector<VyrTraceNode>& feet) const;
  void FindFeetAcross(const VyrMathPoint& from, std::vector<VyrGeoPlace>& places);
  void FindMissed();
  // In straight lines, but for an angle.
  bool RunsAlongDirection(const VyrPiece& patch, double sine) const;
  bool MayHaveImage(const VyrPiece& part, const VyrPiece& patch, double margin) const;
  // Whether the image over a patch is known at a parameter of the curve. `from` and `to` tell how far it is.
  bool IsTraced(double t, const VyrPiece& patch, double& from, double& to) const;
  void StartIn(const VyrPiece& part, const VyrPiece& patch);
  // Where the curve is nearest to the centre.
  bool FindInmost(const Centre& centre, VyrGeoPlace& place);
  bool IsBeforeCentre(const VyrTraceNode& foot) const;
  bool IsKnown(const VyrTraceNode& foot) const;
  void Trace(const VyrTraceNode& foot);
  bool IsImageOfWholeCurve(const VyrTraceNode& foot) const;
  void TraceOutline(const VyrTraceNode& foot, double room);
  void CutWhereTurning(std::vector<VyrTraceNode> nodes);
  int FindChangeOfSide(const std::vector<VyrTraceNode>& nodes, int& last) const;
  // False where there is nothing new to stop at.
  bool StopWhereTouching(const std::vector<VyrTraceNode>& nodes);
  // Of a place of the curve that lies on the surface.
  bool FindOnSurface(double t, VyrTraceNode& node);
  void CutAtOutline(std::vector<VyrTraceNode> nodes);
  void EndInPole(std::vector<VyrTraceNode>& nodes);
  void AddImage(std::vector<VyrTraceNode> nodes);
  bool OnlyPasses(const Image& image, std::size_t& nearest) const;

  std::shared_ptr<const VyrGeoView> surface_;
  VyrPieceTree tree_;
  std::shared_ptr<const VyrGeoView> curve_;
  VyrPieceTree curveTree_;
  double resolution_, bound_;
  bool isLayDown_;
  std::optional<Centre> centre_;
  std::unique_ptr<Equations> equations_;
  std::unique_ptr<VyrTracer> tracer_;
  // Along a direction.
  std::unique_ptr<Outline> outline_;
  std::unique_ptr<VyrTracer> outlineTracer_;
  std::vector<Image> images_;
  std::vector<Point> points_;
  std::vector<VyrMathPoint> touches_;  // at which traces stop
  // All that was followed, also what gave no image.
  std::vector<std::vector<VyrTraceNode>> traces_;
};
