#pragma once
#include "VyrForward.h"

class VyrSelectCurveTool;

// Tells how smoothly the edges of a wire go on in each other, as hosts ask for it. The caller deletes it; new bodies
// are the caller's too.
class VyrPGMWireAnalysis {
public:
  virtual ~VyrPGMWireAnalysis() = default;

  virtual int IsG1(double tolerance) = 0;
  virtual int IsEdgesG1(VyrEdge* edge1, short orientation1, int position1, VyrEdge* edge2, short orientation2,
                        int position2, double tolerance) = 0;
  virtual VyrBody* SplitToG1Wires(VyrGeoFactory* factory, double tolerance) = 0;
  virtual VyrBody* SplitWireToG1Wires(VyrGeoFactory* factory, double tolerance) = 0;
  virtual VyrBody* ExtractG1WireFromEdge(VyrGeoFactory* factory, VyrEdge* edge, double tolerance) = 0;
  virtual VyrBody* ExtractG2WireFromEdge(VyrGeoFactory* factory, VyrEdge* edge, double threshold) = 0;
  virtual int IsG2(double threshold) = 0;
  virtual void SetSelectTool(VyrSelectCurveTool* tool) = 0;
  virtual void AcceptSmoothVertices(bool on) = 0;
  virtual void SetCircleTreatmentOn(VyrCompositeLaw* law) = 0;
};
