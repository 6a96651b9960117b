/*
 * Evaluates a geodesic parallel at a parameter of its guide edge by marching from a start point
 * there to an end point on the shell. The constructor wires start point, end point, marching base
 * and marching function together once, and the evaluating methods run that chain. They differ in
 * how a failure is reported: by exception, by a return value or by a location. With a list of
 * distances the end point also gathers point sets, which EvaluatePoint hands out.
 */
#include "VyrGeodesicParallelFunction.h"

#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrLaw.h"
#include "VyrMathSetOfPointsND.h"
#include "VyrParallelConnectTool.h"
#include "VyrShell.h"

namespace {

// A line that shall pass several distances is as long as all of them together, on the side of the first.
double GetWholeDistance(const VyrLaw* law, const VyrRawColldouble* distances) {
  if (!distances) {
    double start = 0, end = 0;
    law->GetParameterRange(start, end);
    // A law without a finite start is evaluated at 0 instead.
    return law->Eval(std::isfinite(start) ? start : 0);
  }
  // The first distance that is not zero gives the sign: -2, 3, 5 yields -10, and 0, 4, -1 yields
  // 5. An empty list yields 0.
  double sum = 0, sign = 0;
  for (const double distance : *distances) {
    sum += std::abs(distance);
    if (sign == 0) sign = distance;
  }
  return sign < 0 ? -sum : sum;
}

}  // namespace

// The marching base keeps the addresses of the start and end points, and the marching function
// that of the base, so an object of this class must stay where it was built. The sign multiplies a
// distance that has its own sign: -1 with distances -2 and 3 gives a length of 5.
VyrGeodesicParallelFunction::VyrGeodesicParallelFunction(VyrGeoFactory* factory,
                                                         VyrSoftwareConfiguration* configuration, VyrBody* body,
                                                         VyrShell* shell, VyrFace* supportFace, VyrFace* targetFace,
                                                         VyrEdge* edge, short edgeOrientationInWire, VyrLaw* law,
                                                         short sign, VyrParallelConnectTool* connectTool,
                                                         const VyrTolerance& tolerance, VyrRawColldouble* distances)
    : VyrMathQuickDiscretizeFunctionX(configuration, 2, tolerance),
      curve_(edge->GetCurve()),
      startPoint_(factory, configuration, shell, supportFace, edge, sign * GetWholeDistance(law, distances),
                  connectTool),
      endPoint_(factory, configuration, body, shell),
      marchingBase_(factory, configuration, &startPoint_, &endPoint_),
      marchingFunction_(&marchingBase_, factory->GetTolerance()),
      connectTool_(connectTool),
      resolution_(factory->GetResolution()) {
  double range = 0, first = 0;
  startPoint_.SetOrientation(edgeOrientationInWire, range, first);
  endPoint_.SetEnhancement(true);
  // Null leaves the end point returning whole lines instead of filling point sets.
  endPoint_.SetDistances(distances);
  marchingFunction_.SetFace(targetFace);
}

void VyrGeodesicParallelFunction::Eval(double t, double* f) {
  // Without the coupling check the values go straight into f. With it, they leave through SetInfo
  // and the end surface goes to the connect tool.
  if (!checksCoupling_) return marchingFunction_.Eval(t, f);
  double length = 0, u = 0, v = 0;
  VyrSurface* surface = nullptr;
  VyrMathVector direction;
  marchingFunction_.EvalFull(t, length, u, v, surface, direction);
  SetInfo(length, u, v, direction);
  if (connectTool_) connectTool_->SetEndSurface(surface);
}

void VyrGeodesicParallelFunction::EvalFirstDeriv(double t, double* d) {
  marchingFunction_.EvalFirstDeriv(t, d);
  // Validity is asked after the evaluation because it describes the point just computed.
  if (!marchingFunction_.IsValid()) {
    throw VyrWembraInputError(VyrWembraInputError::InvalidInput, "VyrGeodesicParallelFunction::EvalFirstDeriv");
  }
}

// Turns a VyrError into 0 for callers that probe points; exceptions of other types still pass
// through.
unsigned char VyrGeodesicParallelFunction::EvalDerivAtPoint(double t, double* d) {
  try {
    EvalFirstDeriv(t, d);
    return 1;
  } catch (const VyrError&) {
    return 0;
  }
}

unsigned char VyrGeodesicParallelFunction::EvalPoint(double t, double* f, VyrPointLocation* location) {
  std::unique_ptr<VyrError> error;
  marchingFunction_.EvalWithError(t, f, &error);
  const bool isFound = !error && marchingFunction_.IsValid();
  // A valid point whose status is not 0 is reported as lying elsewhere, yet the method still
  // returns 1 for it.
  if (location) {
    *location = !isFound ? VyrNoValidPoint : marchingFunction_.GetStatus() == 0 ? VyrPointOnPath : VyrPointElsewhere;
  }
  return isFound;
}

unsigned char VyrGeodesicParallelFunction::EvaluatePoint(double t, VyrMathSetOfPointsND** points3D,
                                                         VyrMathSetOfPointsND** points6D) {
  std::unique_ptr<VyrError> error;
  // No values are wanted here, hence the null; the march is run for the point sets it leaves in
  // the end point. After an error both outputs are null, so points of an earlier run are not
  // handed out.
  marchingFunction_.EvalWithError(t, nullptr, &error);
  VyrMathSetOfPointsND* const points = error ? nullptr : endPoint_.GetFirstPointSet();
  if (points3D) *points3D = points;
  if (points6D) *points6D = error ? nullptr : endPoint_.GetSecondPointSet();
  return points && points->GetNumberOfPoints() > 0;
}

void VyrGeodesicParallelFunction::SetSupportFacesList(VyrRawCollPV& faces) {
  endPoint_.AddSupportFaces(faces);
}

void VyrGeodesicParallelFunction::SetTolerance(double tolerance) {
  // Only the end point receives it, and once distances are set, its Compute puts -1 in place of
  // this value.
  endPoint_.SetTolerance(tolerance);
}

unsigned char VyrGeodesicParallelFunction::ContinueDichotomy(double t1, double t2) {
  const VyrMathPoint from = curve_->EvalPoint({t1, curve_});
  // The gap is measured in space, not in the parameter, so halving stops evenly on curves of
  // uneven speed. With a resolution of 0.001 it goes on while the points are more than 0.0001
  // apart.
  return from.DistanceTo(curve_->EvalPoint({t2, curve_})) > resolution_ / 10;
}

void VyrGeodesicParallelFunction::SetEndEdgeInformation(double value, unsigned char) {
  VyrEdge* const edge = endPoint_.GetStopEdge();
  if (!edge) return;
  // An edge is stored once but its values are all kept, so the two lists can differ in length:
  // stops at 1.5 and 3 on one edge give one edge and two values.
  endEdges_.AppendIfAbsent(edge);
  endValues_.Append(value);
}

void VyrGeodesicParallelFunction::GetEndEdgeInformation(VyrListPtrVyrEdge& edges, VyrRawColldouble& values) const {
  edges = endEdges_;
  values = endValues_;
}
