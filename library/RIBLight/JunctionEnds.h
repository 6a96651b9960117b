#pragma once
#include <optional>

#include "VyrCrvLimits.h"
#include "VyrMathPoint.h"
#include "VyrRibForward.h"
#include "VyrSupContact.h"

class VyrTolerance;

// Where two tracks of a rib should end in one point, seen on one support, and what is done about the gap between them.

// One of the two nuplet ends.
struct JunctionEnd {
  VyrTopRib* rib;
  int index, support, side;
  VyrTopRibNuplet* nuplet = nullptr;
  VyrSupContact contact = {};

  // Null when the track is a vertex.
  VyrEdge* GetTrack() const;
  // Both ends of the nuplet on a curve of the track's edge curve.
  bool GetRange(const VyrCurve* curve, VyrCrvParam& start, VyrCrvParam& end) const;
  // The end vertex, as it lies on the track.
  bool GetVertexParam(const VyrCurve* curve, VyrCrvParam& param) const;
  // From a curve that the track's edge curve holds to the edge curve itself.
  VyrCrvParam ToTrack(const VyrCrvParam& param) const;
  bool MoveVertex(const VyrCrvParam& param) const;
};

// The nearest place of a curve.
struct JunctionFoot {
  VyrCrvParam param;
  VyrMathPoint point;
  double distance;
};

class Junction {
public:
  // Mode 0 moves vertices, any other records. The index is that of the nuplet that starts there.
  Junction(const JunctionEnd& end1, const JunctionEnd& end2, int mode, int index)
      : first(end1), second(end2), mode_(mode), index_(index) {}
  // Finds nuplets and contacts. False, after a report, when one cannot be there.
  bool Read();

  VyrSoftwareConfiguration* GetConfiguration() const;
  VyrGeoFactory* GetFactory() const;
  const VyrTolerance& GetTolerance() const;
  bool IsAtLevel(int level) const;
  // The rest is too wide to be left.
  bool IsHealingNeeded(double rest) const;
  int GetIndex() const { return index_; }
  int GetMode() const { return mode_; }

  std::optional<JunctionFoot> Project(const VyrMathPoint& point, VyrCurve* curve, const VyrCrvLimits& limits) const;
  // Between the ends that the solutions give on this support when they end on their reference supports. None when one
  // of them does not end at a border there.
  std::optional<double> GetGapOfSolutions(bool alsoOnGuides) const;

  // Both tracks end there; an unset parameter leaves its side. False when a vertex could not be moved.
  bool Settle(const VyrCrvParam& onFirst, const VyrCrvParam& onSecond, bool isHealingNeeded) const;
  // Only notes that healing is needed. Always false.
  bool Refuse(bool isHealingNeeded) const;

  JunctionEnd first, second;

private:
  bool IsOnOneSupport() const { return first.rib == second.rib && first.support == second.support; }

  int mode_, index_;
};
