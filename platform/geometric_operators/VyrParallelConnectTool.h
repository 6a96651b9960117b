#pragma once
#include "VyrApproxDiagnostic.h"
#include "VyrForward.h"
#include "VyrIPGMConnectTool.h"
#include "VyrRawColl.h"

struct VyrCrvEvalLocal;

// Context of one portion of a parallel: one for each wire edge. Owns none of its arguments.
class VyrParallelConnectTool : public VyrIPGMConnectTool {
public:
  VYR_META_CLASS(VyrParallelConnectTool, VyrIPGMConnectTool)
  // The edge law maps the edge's parameter to that of the distance law and may be null. Homogeneous: the whole support
  // is one plane.
  VyrParallelConnectTool(VyrSoftwareConfiguration* configuration, VyrDistanceTool* distanceTool, VyrLaw* edgeLaw,
                         bool homogeneous);
  VyrParallelConnectTool(VyrSoftwareConfiguration* configuration, int side, VyrLaw* law, VyrLaw* edgeLaw,
                         bool homogeneous, int option = 0);

  int GetType() const override { return kParallel; }
  bool IsHomogeneous() const { return homogeneous_; }

  // Support body, shell, wire and guide edge, in this order.
  void SetAttributes(const VyrRawCollPV& attributes);
  void GetAttributes(VyrListPtrVyrGeometry& attributes) const;
  // Face on which the next parallel is searched.
  void SetVariableAttribute(VyrGeometry* face) { face_ = face; }
  VyrGeometry* GetVariableAttribute() const { return face_; }

  VyrDistanceTool* GetDistanceTool() const { return distanceTool_; }
  VyrLaw* GetRadiusLaw() const;
  VyrLaw* GetMappingLaw() const { return edgeLaw_; }
  // The distance asked at a parameter of the guide; throws without a law.
  double GetDistanceAt(double t) const;
  // Positive to the left of the guide, seen with the surface's own normal up; 0 when the guide is not on the surface.
  static double MeasureSide(const VyrSurface& support, const VyrCrvEvalLocal& onGuide, const VyrMathPoint& point);

  // Surface that carries the guide, whose normal tells the side; null resets it.
  void SetSupportSurface(VyrSurface* surface, short orientation);
  VyrSurface* GetSupportSurface() const { return support_; }
  short GetSupportOrientation() const { return supportOrientation_; }
  // The original surface below a smoothed guide, and the guide's sense against the original edge.
  void SetOriginSurface(VyrSurface* surface, VyrPCurve* curve, VyrEdgeCurve* edgeCurve, int side);
  void SetCurve3DOrientation(int orientation) { curveOrientation_ = orientation; }

  // 1 by default; 0, 2 and 3 keep solutions that run against the guide.
  void SetCheckTwist(int mode) { checkTwist_ = mode; }
  int GetCheckTwist() const { return checkTwist_; }
  // Exact law that replaces its approximation, with the state and the largest error of the approximation.
  void SetNonApproxLaw(VyrCompositeLaw* law) { exactLaw_ = law; }
  void SetApproxDiagnostic(VyrApproxDiagnostic diagnostic) { diagnostic_ = diagnostic; }
  VyrApproxDiagnostic GetApproxDiagnostic() const { return diagnostic_; }
  void SetApproxDeviation(double deviation) { deviation_ = deviation; }
  double GetApproxDeviation() const { return deviation_; }
  // Surface on which one evaluation ended in the coupling mode.
  void SetEndSurface(VyrSurface* surface) { endSurface_ = surface; }
  VyrSurface* GetEndSurface() const { return endSurface_; }

private:
  VyrDistanceTool* distanceTool_ = nullptr;
  VyrLaw *law_ = nullptr, *edgeLaw_;
  bool homogeneous_;
  VyrRawCollPV attributes_;
  VyrGeometry* face_ = nullptr;
  VyrSurface *support_ = nullptr, *originSurface_ = nullptr, *endSurface_ = nullptr;
  VyrPCurve* originCurve_ = nullptr;
  VyrEdgeCurve* originEdgeCurve_ = nullptr;
  short supportOrientation_ = 1;
  int originSide_ = 0, curveOrientation_ = 1, checkTwist_ = 1;
  VyrCompositeLaw* exactLaw_ = nullptr;
  VyrApproxDiagnostic diagnostic_ = VyrApproxNone;
  double deviation_ = 0;
};
