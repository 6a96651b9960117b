/*
 * Keeps the inputs of a parallel and answers from them how far it lies from its guide and on which
 * side a point falls. The setters store what they are given without checking it. Distances go
 * through a radius law picked anew at each call, while the side is measured on the surface passed
 * in, not on the stored support.
 */
#include "VyrParallelConnectTool.h"

#include "VyrCompositeLaw.h"
#include "VyrCurve.h"
#include "VyrDistanceTool.h"
#include "VyrErrors.h"
#include "VyrGeometry.h"
#include "VyrSurface.h"

VyrParallelConnectTool::VyrParallelConnectTool(VyrSoftwareConfiguration*, VyrDistanceTool* distanceTool,
                                               VyrLaw* edgeLaw, bool homogeneous)
    : VyrIPGMConnectTool(distanceTool ? distanceTool->GetSide() : 1),
      distanceTool_(distanceTool),
      edgeLaw_(edgeLaw),
      homogeneous_(homogeneous) {}

VyrParallelConnectTool::VyrParallelConnectTool(VyrSoftwareConfiguration*, int side, VyrLaw* law, VyrLaw* edgeLaw,
                                               bool homogeneous, int)
    : VyrIPGMConnectTool(side), law_(law), edgeLaw_(edgeLaw), homogeneous_(homogeneous) {}

void VyrParallelConnectTool::SetAttributes(const VyrRawCollPV& attributes) {
  attributes_ = attributes;
}

void VyrParallelConnectTool::GetAttributes(VyrListPtrVyrGeometry& attributes) const {
  for (void* attribute : attributes_) attributes.Append(static_cast<VyrGeometry*>(attribute));
}

// An exact law goes before the tool's own, and that before the distance tool's; null if there is
// none.
VyrLaw* VyrParallelConnectTool::GetRadiusLaw() const {
  if (exactLaw_) return exactLaw_;
  return law_ || !distanceTool_ ? law_ : distanceTool_->GetLaw();
}

double VyrParallelConnectTool::GetDistanceAt(double t) const {
  const VyrLaw* const radius = GetRadiusLaw();
  if (!radius) throw VyrKroInputError("GeoOpInputNoLaw_ERR_113");
  return edgeLaw_ ? radius->EvalThrough(*edgeLaw_, t) : radius->Eval(t);
}

// The sign tells the side: normal (0, 0, 1), d1 (1, 0, 0) and offset (0, 2, 0) give 2. The value
// grows with the length of d1, so it is no distance. Zero also means that no foot or normal was
// found.
double VyrParallelConnectTool::MeasureSide(const VyrSurface& support, const VyrCrvEvalLocal& onGuide,
                                           const VyrMathPoint& point) {
  VyrSurParam foot;
  VyrMathVector normal;
  if (support.GetParam(onGuide.point, foot) == 0 || !support.EvalNormal(foot, normal)) return 0;
  return (normal ^ onGuide.d1) * (point - onGuide.point);
}

void VyrParallelConnectTool::SetSupportSurface(VyrSurface* surface, short orientation) {
  support_ = surface;
  supportOrientation_ = orientation;
}

void VyrParallelConnectTool::SetOriginSurface(VyrSurface* surface, VyrPCurve* curve, VyrEdgeCurve* edgeCurve,
                                              int side) {
  originSurface_ = surface;
  originCurve_ = curve;
  originEdgeCurve_ = edgeCurve;
  originSide_ = side;
}
