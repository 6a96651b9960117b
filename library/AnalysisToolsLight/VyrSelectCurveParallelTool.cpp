/*
 * Chooses, for an edge of a wire, the curve a parallel should be computed from and the face it
 * should lie on. The choice starts as the edge's own curve, oriented along the wire, and is then
 * refined either by a distance tool that knows the faces or by a look at the support shell. In the
 * shell, an edge between two faces gets the face on the side of the parallel. When the curve on
 * that face replaces the edge's own, limits and orientation are converted with it, so the results
 * stay consistent with each other.
 */
#include "VyrSelectCurveParallelTool.h"

#include <cstdlib>
#include <memory>

#include "FaceSupports.h"
#include "VyrBody.h"
#include "VyrDevelopmentStage.h"
#include "VyrDistanceMinPtCrv.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEnhancedDistanceTool.h"
#include "VyrEnvironment.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKronull.h"
#include "VyrMathConstants.h"
#include "VyrPCurve.h"
#include "VyrShell.h"

namespace {

// Returns the first domain of that dimension, or null when there is none or the body itself is
// null. The constructors rely on this to accept null bodies.
VyrDomain* FindDomain(const VyrBody* body, int dimension) {
  for (int i = 1; body && i <= body->GetNbDomains(); ++i) {
    if (body->GetDomain(i)->GetDimension() == dimension) return body->GetDomain(i);
  }
  return nullptr;
}

// A face that carries the edge, with the edge's curve on it.
struct Support {
  VyrFace* face = nullptr;
  VyrPCurve* pcurve = nullptr;
  // 2 marks an orientation that was not found, since real ones are 1 or -1.
  short edgeOrientation = 2, faceOrientation = 2;
};

// Up to two of them.
std::pair<Support, Support> FindSupports(VyrEdge* edge, VyrBody* body, VyrShell* shell) {
  // Missing entries come back as empty supports, so callers test face and pcurve before use.
  VyrListPtrVyrCell faces;
  VyrGeometry** pcurves = nullptr;
  short *edgeOrientations = nullptr, *faceOrientations = nullptr;
  FindFacesSupport(edge, body, shell, faces, pcurves, edgeOrientations, faceOrientations);
  using Array = std::unique_ptr<void, decltype(&std::free)>;
  // The three arrays come from malloc and belong to this function. They are freed on return, after
  // get has copied what it needs.
  const Array arrays[] = {{pcurves, &std::free}, {edgeOrientations, &std::free}, {faceOrientations, &std::free}};
  const auto get = [&](int i) {
    if (faces.Size() <= i || !pcurves) return Support();
    // The face list counts from 1, the arrays from 0.
    return Support{static_cast<VyrFace*>(faces[i + 1]), static_cast<VyrPCurve*>(pcurves[i]), edgeOrientations[i],
                   faceOrientations[i]};
  };
  return {get(0), get(1)};
}

// An edge between two faces along which the given edge runs, and whether both run the same way.
struct Track {
  VyrEdge* edge = nullptr;
  short sense = 1;
};

// Looks among the edges shared by both faces for one that has both ends of the given edge within
// reach. Only the ends are measured, not the points between them. The first match wins, and an
// empty track means there is none.
Track FindTrack(VyrEdge* edge, const VyrFace& first, const VyrFace& second, VyrSoftwareConfiguration* configuration,
                double resolution) {
  short orientation = 1;
  const VyrEdgeCurve* const curve = edge->GetCurve(&orientation);
  VyrCrvParam start, end;
  edge->GetEndParams(start, end);
  const VyrMathVector along = curve->EvalFirstDerivative(start) * orientation;
  VyrListPtrVyrCell shared;
  second.GetCommonCells(&first, shared, 1);
  for (VyrCell* const cell : shared) {
    auto* const border = static_cast<VyrEdge*>(cell);
    short borderOrientation = 1;
    VyrEdgeCurve* const borderCurve = border->GetCurve(&borderOrientation);
    // Two curves that each stray by up to the gap can be twice the gap apart. Newer levels accept
    // at least the resolution as well.
    double reach = 2 * borderCurve->GetGap();
    if (VyrIsAtLevel(configuration, VyrKroVersionLevel_Parallel_GapEdgeCurve)) reach = std::max(reach, resolution);
    VyrCrvParam nearest;
    const auto isNear = [&](const VyrCrvParam& at) {
      const std::unique_ptr<VyrDistanceMinPtCrv> distance(VyrCreateDistanceMinLim(
          edge->GetFactory(), configuration, curve->EvalPoint(at), borderCurve, border->GetLimits(), VyrSkillBasic));
      nearest = distance->GetCurveParam();
      return distance->GetDistance() < reach;
    };
    // The end goes first so that nearest is left at the start, which is where the tangent in along
    // was taken. Swapping the tests would compare tangents from opposite ends.
    if (!isNear(end) || !isNear(start)) continue;
    // The tangents tell, since a closed edge has both ends in one place.
    const double sense = borderCurve->EvalFirstDerivative(nearest) * along * borderOrientation;
    return {border, static_cast<short>(sense < 0 ? -1 : 1)};
  }
  return {};
}

}  // namespace

// Takes the first one-dimensional domain of the body as the wire.
VyrSelectCurveParallelTool::VyrSelectCurveParallelTool(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire,
                                                       VyrBody* support, VyrDistanceTool* distanceTool)
    : VyrSelectCurveParallelTool(factory, topData, FindDomain(wire, 1), support, distanceTool) {}

VyrSelectCurveParallelTool::VyrSelectCurveParallelTool(VyrGeoFactory* factory, VyrTopData* topData, VyrDomain* wire,
                                                       VyrBody* support, VyrDistanceTool* distanceTool)
    : VyrSelectCurveTool(factory, topData),
      wire_(wire),
      support_(support),
      supportShell_(FindDomain(support, 2)),
      distanceTool_(distanceTool) {}

void VyrSelectCurveParallelTool::GetCurve(VyrEdge* edge, VyrCurve*& curve, short& orientation) {
  VyrCrvLimits limits;
  VyrFace* face = nullptr;
  short faceOrientation = 2;
  GetCurveAndLimits(edge, curve, orientation, limits, face, faceOrientation);
}

// On missing input the curve and face are null, both orientations are 2 and limits is left
// untouched.
void VyrSelectCurveParallelTool::GetCurveAndLimits(VyrEdge* edge, VyrCurve*& curve, short& orientation,
                                                   VyrCrvLimits& limits, VyrFace*& face, short& faceOrientation) {
  curve = nullptr;
  face = nullptr;
  orientation = faceOrientation = 2;
  if (!edge || !edge->GetCurve() || !wire_ || !distanceTool_) return VyrKronull();
  Choice choice;
  choice.own = edge->GetCurve(&choice.orientation);
  choice.curve = choice.own;
  wire_->GetPosition(edge, &choice.inWire);
  // The orientation now tells how the curve runs along the wire, not just along the edge. inWire
  // is kept apart because AskShell needs it for the side.
  choice.orientation *= choice.inWire;
  choice.limits = edge->GetLimits();
  distanceTool_->KnowsFaces() ? AskTool(edge, choice) : AskShell(edge, choice);
  curve = choice.curve;
  orientation = choice.orientation;
  limits = choice.limits;
  face = choice.face;
  faceOrientation = choice.faceOrientation;
}

// Leaves the edge's own curve in place unless the debug setting asks for the one on the face.
// Below the required level not even the face is filled in.
void VyrSelectCurveParallelTool::AskTool(VyrEdge* edge, Choice& choice) {
  if (!IsAtLevel(VyrKroVersionLevel_Parallel_SurfaceOriForSideComputation)) return;
  auto* const tool = dynamic_cast<VyrEnhancedDistanceTool*>(distanceTool_);
  if (VyrIsMissing({tool})) return;
  VyrListPtrVyrCell faces;
  VyrRawCollint orientations;
  tool->FindSupportFaces(edge, faces, orientations);
  if (faces.Size()) choice.face = static_cast<VyrFace*>(faces[1]);
  if (orientations.Size()) choice.faceOrientation = static_cast<short>(orientations[1]);
  if (!choice.face || !VyrKroDebugAvailable() || VyrMathDebug::_integerGetEnv("ParallelHomogenization") != 1) return;
  VyrPCurve* const pcurve = choice.own->GetPCurve(choice.face->GetSurface());
  if (pcurve) TakePCurve(pcurve, choice);
  choice.curve = pcurve;
}

void VyrSelectCurveParallelTool::AskShell(VyrEdge* edge, Choice& choice) {
  if (VyrIsMissing({supportShell_})) return;
  // A shell was found in support_, so support_ cannot be null here.
  const VyrGeoFactory* const factory = support_->GetFactory();
  const auto [first, second] = FindSupports(edge, support_, static_cast<VyrShell*>(supportShell_));
  // The first face is the answer for every early return below; the second one is considered only
  // for a distance measured in space.
  choice.face = first.face;
  choice.faceOrientation = first.faceOrientation;
  const bool isEuclidean = distanceTool_->MeasuresInSpace();
  if (!first.pcurve || !second.face || !isEuclidean || !IsAtLevel(VyrKroVersionLevel_Parallel_PreciseTwist)) return;
  const Track track = FindTrack(edge, *first.face, *second.face, topData_.GetSoftwareConfiguration(),
                                factory ? factory->GetResolution() : VyrMathInfinite);
  if (!track.edge) return;

  // 1 when the first face lies on the side of the parallel, -1 when the second one does.
  int side = track.edge->GetSideInFace(first.face) * choice.inWire * distanceTool_->GetSide() * track.sense;
  if (IsAtLevel(VyrKroVersionLevel_Parallel_Of_PCurve)) {
    short onSurface = 1;
    first.face->GetSurface(&onSurface);
    side *= onSurface * first.faceOrientation;
  } else {
    side *= first.faceOrientation * first.edgeOrientation;
  }
  // Without a side there is nothing to choose by, and the first face stays.
  if (side == 0) return;
  const Support& chosen = side == -1 ? second : first;
  choice.face = chosen.face;
  choice.faceOrientation = chosen.faceOrientation;

  // A curve in space stays.
  const VyrCurve* const reference = choice.own->GetReferenceCurve();
  // The cast holds only for a curve on a surface, so isOn must stay behind the type test in
  // isLaidDown.
  const auto isOn = [&](const Support& support) {
    return static_cast<const VyrPCurve*>(reference)->GetSurface() == support.face->GetSurface();
  };
  const bool isLaidDown = reference->IsATypeOf(VyrPCurve::kTypeId) && (isOn(first) || isOn(second));
  // The second support was checked for its face only, so its pcurve may still be null. Older
  // levels take the pcurve even when the reference curve lies in space.
  if (chosen.pcurve && (isLaidDown || !IsAtLevel(VyrKroVersionLevel_Parallel_ChoiceOfCurve)))
    TakePCurve(chosen.pcurve, choice);
}

// Moves the choice from the edge's own curve to the pcurve. It must run at most once per choice: a
// second call would convert limits that are already on the pcurve and apply the orientation twice.
void VyrSelectCurveParallelTool::TakePCurve(VyrPCurve* pcurve, Choice& choice) {
  choice.limits = choice.own->ConvertLimits(choice.limits, pcurve);
  choice.orientation *= choice.own->GetOrientation(pcurve);
  choice.curve = pcurve;
}

bool VyrSelectCurveParallelTool::IsAtLevel(int level) const {
  return VyrIsAtLevel(topData_.GetSoftwareConfiguration(), level);
}
