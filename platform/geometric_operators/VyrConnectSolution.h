#pragma once
#include <memory>
#include <optional>
#include <vector>

#include "VyrCrvParam.h"
#include "VyrForward.h"
#include "VyrKroUseCounted.h"
#include "VyrRawColl.h"
#include "VyrTracer.h"

// One branch of a parallel, or one arc about a point; support 0 is the guide, 1 the surface. Holds a use on its track
// and outlives the operator.
class VyrConnectSolution : public VyrKroUseCounted {
public:
  VYR_META_CLASS(VyrConnectSolution, VyrKroUseCounted)
  // The nodes run in rising parameter of the guide; their unknowns are that parameter (0 for a point), u and v. Nodes
  // that all lie in one place make a solution that is a point.
  VyrConnectSolution(VyrGeoFactory* factory, VyrGeometry* guide, VyrSurface* surface, std::vector<VyrTraceNode> nodes,
                     bool isTwisted);
  ~VyrConnectSolution() override;

  // The input: curve, point or surface.
  VyrGeometry* GetGeometry(int support) const;
  // The guide itself; on the surface an edge curve with a p-curve there, limited to the solution. Its parameter rises
  // with the guide's. The parallel may also be a point there: then it has no parameters, and nothing to report.
  VyrGeometry* GetTrack(int support) const;
  short GetOrientation(int) const { return 1; }
  // Start at the guide's low end; the ends of guide and track match in pairs.
  void GetEndParams(int support, VyrCrvParam& start, VyrCrvParam& end) const;
  // Matching parameter, along the whole solution and both ways.
  void ReportParam(int from, const VyrCrvParam& param, int to, VyrCrvParam& out) const;
  // Moves one end of the track, with a tangent there when given; the rest follows smoothly. Side -1 is the start. The
  // track is then another curve.
  void DeformEnd(const VyrCrvParam& end, const VyrSurParam& newEnd, const VyrMathVector2D* tangent, int side);
  // Numbers, from 1, of the places where the solution begins and ends; two that were cut apart share one.
  void GetCuttingIndexes(int& start, int& end) const { start = startIndex_, end = endIndex_; }

  // ---- For the makers of solutions
  void SetCuttingIndexes(int start, int end) { startIndex_ = start, endIndex_ = end; }
  // It runs backwards against the guide, or is a point.
  bool IsTwisted() const { return isTwisted_ || point_; }
  // A parallel that keeps the guide on its side runs from this solution's end to its start.
  bool RunsAgainstGuide() const { return runsAgainstGuide_; }
  void SetAgainstGuide(bool runsAgainstGuide) { runsAgainstGuide_ = runsAgainstGuide; }
  bool IsPoint() const { return point_ != nullptr; }
  const std::vector<VyrTraceNode>& GetNodes() const { return nodes_; }

private:
  void MakeTrack();
  void DropTrack();

  VyrGeoFactory* factory_;
  VyrGeometry* guide_;
  VyrSurface* surface_;
  std::vector<VyrTraceNode> nodes_;
  bool isTwisted_, runsAgainstGuide_ = false;
  int startIndex_ = 1, endIndex_ = 2;
  VyrEdgeCurve* track_ = nullptr;
  VyrPoint* point_ = nullptr;  // in place of the track
  // Parameters on guide and track, and the slope of the second by the first.
  struct Pair {
    double t, w, slope;
  };
  std::vector<Pair> pairs_;
  mutable std::optional<double> guideEnd_;  // what belongs to the end of the track, once somebody has asked
};
