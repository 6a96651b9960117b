/*
 * Finds how a parallel to a guide edge starts at a guide parameter: on which face, at which place,
 * in which direction and with how much distance left. Eval takes the given support face or looks
 * for one below the guide, then builds the direction from the face normal and the guide's tangent.
 * A guide inside a gap between two faces is handled by Gap and its two shores, one just beside its
 * face by stepping on to the next face. SetOrientation supplies a sign that Eval and
 * ComputeEndTangency use, so it belongs before them.
 */
#include "VyrStartPointParallelCx2.h"

#include <cmath>
#include <optional>

#include "EdgeCrossing.h"
#include "NormalInShell.h"
#include "SketchErrors.h"
#include "TopoGeodesicChangeFace.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIntersectionCrvSur.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrLaw.h"
#include "VyrMathConstants.h"
#include "VyrMathPlane.h"
#include "VyrPCurve.h"
#include "VyrParallelConnectTool.h"
#include "VyrPlane.h"
#include "VyrScratch.h"
#include "VyrShell.h"
#include "VyrShellGaps.h"
#include "VyrTolerance.h"
#include "VyrTopData.h"
#include "VyrTopDistanceTool.h"
#include "VyrTopologicalOperator.h"

namespace {

VyrMathVector EvalNormal(const VyrShell* shell, const VyrFace* face, const VyrSurParam& at, const char* key) {
  // A face that is null or not of this shell ends in the error named by key, before a normal is
  // evaluated.
  if (!face || !shell->Owns(face)) ThrowSketchError(key);
  return EvalNormalInShell(shell, face, at);
}

// The direction leads from there into the surface's limits, or along them.
bool LeadsInside(const VyrSurface& surface, const VyrSurParam& at, const VyrMathVector& direction) {
  VyrMathVector du, dv;
  surface.EvalFirstDerivatives(at, du, dv);
  const double small = surface.GetTolerance().GetSmallLength();
  const double close = surface.GetTolerance().GetParametricTolerance();
  double low[2], high[2];
  surface.GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  // The direction's share along each derivative stands for its movement in u and v. At u = 0 on a
  // lower limit of 0, a share of -0.5 leads out and gives false, while 0.5, or a share of nearly 0
  // along the border, passes.
  const double place[2] = {at.GetU(), at.GetV()}, way[2] = {direction * du, direction * dv};
  for (int i = 0; i < 2; ++i) {
    if ((place[i] - low[i] < close && way[i] < -small) || (high[i] - place[i] < close && way[i] > small)) return false;
  }
  return true;
}

// The gap's side at one face, cut by the plane in which the line starts.
struct Shore {
  VyrFace* face = nullptr;
  VyrSurParam place;            // beside the guide
  VyrPCurve* border = nullptr;  // of the face along the gap
  // Empty when the plane does not meet the border.
  std::optional<VyrCrvParam> crossing;
  VyrMathVector way;  // from the guide to the crossing
  // Stays false without a crossing, so a shore that is not met never counts as ahead.
  bool isAhead = false;

  void Cross(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrPlane* plane, const VyrMathPoint& from,
             const VyrMathVector& direction) {
    if (!border) return;
    const std::unique_ptr<VyrIntersectionCrvSur> intersection(
        VyrCreateIntersection(factory, configuration, border, plane, VyrSkillAdvanced));
    intersection->SetLimits(border->GetLimits());
    intersection->Run();
    intersection->BeginningPoint();
    // The first point reported is taken; others on the same border are not looked at.
    if (!intersection->NextPoint()) return;
    crossing = intersection->GetCurveParam();
    way = border->EvalPoint(*crossing) - from;
    // Ahead means less than a right angle away from the direction.
    isAhead = way * direction > 0;
  }
};

// Gives the first edge of one face that bounds the other too, or null when there is none.
VyrEdge* FindCommonEdge(const VyrFace* first, const VyrFace* second) {
  for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(first)) {
    if (edge->IsBounding(second)) return edge;
  }
  return nullptr;
}

struct SurfacePlaces {
  // The list holds plain pointers; freeing them here covers the early return of FindFacesBelow as
  // well.
  ~SurfacePlaces() {
    for (VyrSurParam* const place : list) delete place;
  }
  VyrListPtrVyrSurParam list;
};

// Two faces with a gap between them in which the guide runs.
struct Gap {
  Shore shores[2];
  int side = 1;  // of the shore that is nearer to the guide point
  // Set by Cross and read by Leave, so Cross has to come first.
  bool overlaps = false;

  // The same face on both sides is no gap.
  bool IsOpen() const { return shores[0].face && shores[1].face && shores[0].face != shores[1].face; }

  VyrMathVector EvalMeanNormal(const VyrShell* shell, const char* key) const {
    VyrMathVector normal;
    for (const Shore& shore : shores) normal += EvalNormal(shell, shore.face, shore.place, key);
    // Two normals that cancel out leave no direction. The x axis stands in then, so that a
    // direction can still be computed.
    return normal.Normalize() == 0 ? VyrMathVector(1, 0, 0) : normal;
  }

  // Finds where the line comes to the shores. False when they have no edge in common.
  bool Cross(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, const VyrMathPoint& from,
             const VyrMathVector& normal, const VyrMathVector& direction) {
    VyrEdge* const border = FindCommonEdge(shores[0].face, shores[1].face);
    if (VyrIsMissing({border})) return false;
    VyrTopData data(configuration);
    overlaps = VyrTopologicalOperator(factory, &data).CheckOverlapInEdgeCurve(border->GetCurve());
    if (overlaps) VyrKroOutput::GetOut() << "KPW:Overlap detected in StartPointParallelCx2\n";
    // The plane holds the start point, the normal and the direction, so it cuts the border where
    // the line would cross it, ahead or behind.
    const VyrScratch<VyrPlane> plane(factory, factory->CreatePlane(VyrMathPlane(from, normal, direction)));
    for (Shore& shore : shores) {
      // The common edge has a curve on each face, and across a gap these lie apart, so each shore
      // is cut on its own.
      shore.border = border->GetPCurve(shore.face);
      shore.Cross(factory, configuration, plane.Get(), from, direction);
    }
    return true;
  }

  // Starts on the shore ahead, and takes the way there off the distance, which is positive.
  void Leave(double resolution, VyrFace*& face, VyrSurParam& place, const VyrMathVector& direction,
             double& distance) const {
    constexpr double kStraightAhead = 2.3 * VyrPI / 180;
    const auto startOn = [&](const Shore& shore) {
      face = shore.face;
      place = shore.border->EvalSurParam(*shore.crossing);
    };
    // With both shores ahead the nearer one gives the start, at its place beside the guide and not
    // at the crossing, and the distance stays whole. Where the faces overlap, face and place stay
    // as they came.
    if (shores[0].isAhead && shores[1].isAhead) {
      const Shore& shore = shores[side == 2 ? 1 : 0];
      if (!overlaps) face = shore.face, place = shore.place;
      return;
    }
    // With no shore ahead, nothing is changed.
    if (!shores[0].isAhead && !shores[1].isAhead) return;
    const Shore& ahead = shores[shores[0].isAhead ? 0 : 1];
    const Shore& behind = shores[shores[0].isAhead ? 1 : 0];
    const double whole = distance, way = ahead.way.Norm();
    // The shore ahead stands alone when its crossing is at the guide already, when it is not
    // within the distance, or when the other shore has no crossing.
    const bool isAlone = way <= resolution || way >= whole || !behind.crossing;
    if (isAlone && overlaps) return;
    distance -= way;
    if (!overlaps) {
      // The crossing becomes the start just when it lies nearly straight ahead; otherwise the
      // place found before stays. The way is taken off in both cases: a distance of 10 with a way
      // of 0.3 leaves 9.7.
      if (direction.GetAngleTo(ahead.way) < kStraightAhead) startOn(ahead);
      return;
    }
    const double back = behind.way.Norm();
    const bool startsBehind = back > resolution && back < whole;
    // Undoes the subtraction above and adds the way back, as the line now starts at the crossing
    // behind. With distance 10, way 0.3 and back 0.2, 9.7 becomes 10.2.
    if (startsBehind) distance += way + back;
    startOn(startsBehind ? behind : ahead);
  }
};

// The face below a place of the guide, or the two between which it runs there. False where there is none.
bool FindFacesBelow(VyrTopDistanceTool& tool, VyrEdgeCurve* guide, const VyrCrvParam& at, VyrFace*& face,
                    VyrSurParam& place, Gap& gap) {
  VyrListPtrVyrCell faces, beside[2];
  VyrRawCollint orientations;
  SurfacePlaces places;
  tool.FindSupportFaces(guide, at, faces, orientations, &places.list);
  if (VyrIsMissing({faces[1]})) return false;
  face = static_cast<VyrFace*>(faces[1]);
  // Copied, because the places in the list are deleted on return.
  place = *places.list[1];
  // The shores get their faces just in this case. Otherwise both stay null and IsOpen tells the
  // caller that there is no gap.
  if (tool.IsInGap(guide, at, gap.shores[0].place, gap.shores[1].place, beside[0], beside[1], gap.side)) {
    for (int i = 0; i < 2; ++i) gap.shores[i].face = static_cast<VyrFace*>(beside[i][1]);
  }
  return true;
}

// Square to its border there; no way where that has no direction.
VyrMathVector FindWayOut(const VyrFace& face, const VyrEdge& border, const VyrCrvParam& at) {
  const VyrPCurve* const side = border.GetPCurve(&face);
  VyrMathVector along, normal;
  // The zero vector returned here makes all products with it 0, so TakeFaceAhead passes over such
  // a gap.
  if (!side || !border.GetTangent(at, along) ||
      !face.EvalNormal(side->EvalSurParam(border.GetCurve()->ConvertParam(at, side)), normal)) {
    return {};
  }
  // The product of tangent and normal lies in the face, square to the border; the sign from
  // GetSideInFace turns it outwards.
  VyrMathVector out = (along ^ normal) * border.GetSideInFace(&face);
  out.Normalize();
  return out;
}

// Of the two sides of a seam the one ahead.
void TakeSideAhead(const VyrEdgeCurve& guide, const VyrCrvParam& at, const VyrSurface* surface,
                   const VyrMathVector& direction, VyrSurParam& place) {
  VyrPCurve* const first = guide.GetPCurve(surface);
  // A guide that is no seam has at most one curve on the surface, and its place is kept.
  if (!first || !guide.GetPCurve(surface, first)) return;
  for (VyrPCurve* pcurve = first; pcurve; pcurve = guide.GetPCurve(surface, pcurve)) {
    const VyrSurParam side = pcurve->EvalSurParam(guide.ConvertParam(at, pcurve));
    // On a surface with u from 0 to 6 the seam lies at both u = 0 and u = 6. A direction of
    // growing u leads out at 6 and in at 0, so 0 is taken. If neither side leads in, the place
    // stays.
    if (!LeadsInside(*surface, side, direction)) continue;
    place = side;
    return;
  }
}

}  // namespace

VyrStartPointParallelCx2::VyrStartPointParallelCx2(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                                   VyrShell* shell, VyrFace* supportFace, VyrEdge* edge,
                                                   double distance, VyrParallelConnectTool* connectTool)
    : factory_(factory),
      configuration_(configuration),
      shell_(shell),
      distance_(distance),
      edge_(edge),
      supportFace_(supportFace),
      connectTool_(connectTool) {
  // Without an edge, curve and end parameters are not set here; Eval checks the curve before using
  // it.
  if (VyrIsMissing({edge})) return;
  edgeCurve_ = edge->GetCurve(&orientationOnCurve_);
  edge->GetEndParams(first_, last_);
}

// Also hands out where the edge starts on its curve and how far it runs: ends at 2 and 5 give
// first = 2 and range = 3.
void VyrStartPointParallelCx2::SetOrientation(short orientationInWire, double& range, double& first) {
  orientationInWire_ = orientationInWire;
  range = last_.GetParam() - first_.GetParam();
  first = first_.GetParam();
}

// In a gap the wire may lie beside its face, and the parallel lead away from that: it starts on the next face then,
// where the line comes there.
void VyrStartPointParallelCx2::TakeFaceAhead(const VyrMathVector& along, double distance, VyrFace*& face,
                                             VyrSurParam& place) const {
  constexpr short kInside = -1;
  const VyrMathPoint from = face->GetSurface()->EvalPoint(place);
  const VyrListPtrVyrEdge gaps = VyrFindGapsBeside(face, from);
  VyrTopData data(configuration_);
  // A place inside the face, or a face without gaps beside it, needs no other start.
  if (!gaps.Size() || VyrTopologicalOperator(factory_, &data).CalculatePosition(face, place) == kInside) return;
  const VyrMathVector normal = EvalNormal(shell_, face, place, "VyrStartPointParallelCx2::Eval  rank");
  // The sign of the distance chooses the side of the guide on which the parallel lies.
  const VyrMathVector way = (normal ^ along) * (distance_ < 0 ? -1 : 1);
  for (const VyrEdge* const edge : gaps) {
    const VyrEdgeCurve* const curve = edge->GetCurve();
    const VyrPCurve* const border = edge->GetPCurve(face);
    VyrListPtrVyrCell faces;
    edge->GetBoundedCells(shell_, faces);
    // With its own face taken out, the first one left is the neighbour over the gap.
    faces.RemoveValue(face);
    auto* const next = static_cast<VyrFace*>(faces[1]);
    const VyrPCurve* const shore = next ? edge->GetPCurve(next) : nullptr;
    if (!shore) continue;
    // One foot on the edge serves both borders: it is converted to each border's own parameter,
    // which gives two points that face each other.
    const VyrCrvParam foot = VyrFindFootOn(*edge, from);
    const VyrMathPoint own = border->EvalPoint(curve->ConvertParam(foot, border));
    // Faces may have slipped along the gap, and those that overlap leave none.
    const VyrMathVector out = FindWayOut(*face, *edge, foot);
    // Both lengths are measured from the face's own border outwards: width is that of the gap,
    // beyond tells how far the guide point has gone into it.
    const double width = (shore->EvalPoint(curve->ConvertParam(foot, shore)) - own) * out, beyond = (from - own) * out;
    // The step is made just where the gap is open, the guide point is past the border and the
    // parallel leads outwards.
    if (width <= 0 || beyond <= 0 || way * out <= 0) continue;
    face = next;
    // What is left of the gap, measured along the slanting way. Width 0.5, beyond 0.2 and way *
    // out = 0.6 give 0.3 / 0.6 = 0.5. When the next face is reached already, or lies further than
    // the distance, the length is 0.
    const double left = (width - beyond) / (way * out), length = left > 0 && left < distance ? left : 0;
    // Where the surface has no parameter for that point, the foot on the next face's border is the
    // start.
    if (!next->GetSurface()->GetParam(from + way * length, place))
      place = shore->EvalSurParam(curve->ConvertParam(foot, shore));
    return;
  }
}

void VyrStartPointParallelCx2::Eval(double t, VyrFace*& face, VyrSurParam& surParam, VyrMathVector& direction,
                                    double& distance) {
  face = supportFace_;
  // Remains -1 when no start is found, so the caller can tell from the distance.
  distance = -1;
  if (VyrIsMissing({edgeCurve_, shell_})) return;
  const VyrCrvParam at(t, edgeCurve_);
  // The two orientations turn the curve's derivative into the direction in which the wire runs.
  VyrMathVector along = edgeCurve_->EvalFirstDerivative(at) * (orientationInWire_ * orientationOnCurve_);
  if (along.Normalize() == 0) ThrowSketchError("VyrStartPointParallelCx2::Eval  calcul");

  Gap gap;
  if (!face) {
    VyrTopDistanceTool* const tool =
        connectTool_ ? VyrTopDistanceTool::CastToTopDistanceTool(connectTool_->GetDistanceTool()) : nullptr;
    // Without a support face the search needs a distance tool and this version level. If either is
    // lacking, face stays null.
    if (VyrIsMissing({tool}) || !VyrIsAtLevel(configuration_, VyrKroVersionLevel_ParallelGeodesic_InputClean)) return;
    if (!FindFacesBelow(*tool, edgeCurve_, at, face, surParam, gap)) return;
  } else {
    const VyrPCurve* const pcurve = edgeCurve_->GetPCurve(face->GetSurface());
    if (VyrIsMissing({pcurve})) return;
    surParam = MoveIntoTurn(*face, pcurve->EvalSurParam(edgeCurve_->ConvertParam(at, pcurve)));
  }

  distance = std::abs(distance_);
  const VyrLaw* const law = connectTool_ ? connectTool_->GetRadiusLaw() : nullptr;
  double least = 0, greatest = 0;
  if (law) law->GetExtrema(least, greatest);
  // A law that varies by more than the resolution gives the distance at t; a constant one leaves
  // the distance from the constructor.
  if (greatest - least > factory_->GetResolution()) distance = std::abs(connectTool_->GetDistanceAt(t));
  constexpr const char* kNoRank = "VyrStartPointParallelCx2::Eval  rank";
  VyrMathVector normal = EvalNormal(shell_, face, surParam, kNoRank);
  // Face and point are kept from before TakeFaceAhead, which may exchange them. Comparing the
  // faces later shows whether a step was made, and the leap is measured from this point.
  const VyrFace* const own = face;
  const VyrMathPoint from = face->GetSurface()->EvalPoint(surParam);
  // The two treatments exclude each other: an open gap has its shores already and gets a mean
  // normal instead.
  if (!gap.IsOpen()) TakeFaceAhead(along, distance, face, surParam);
  if (gap.IsOpen()) normal = gap.EvalMeanNormal(shell_, kNoRank);
  direction = (normal ^ along) * (distance_ < 0 ? -1 : 1);
  if (face != own) {
    const VyrMathVector leaving = direction;
    // The direction was built with the first face's normal and has to be turned into the face on
    // which the line now starts. The leap between the two places then counts as part of the
    // distance.
    direction = GoOverFold(direction, normal, EvalNormal(shell_, face, surParam, kNoRank));
    distance -= VyrMeasureLeap(from, face->GetSurface()->EvalPoint(surParam), leaving, direction);
  }
  if (gap.IsOpen()) {
    // Without a common edge the start stays on the face found below the guide, with the whole
    // distance.
    if (!gap.Cross(factory_, configuration_, edgeCurve_->EvalPoint(at), normal, direction)) return;
    return gap.Leave(factory_->GetResolution(), face, surParam, direction, distance);
  }
  TakeSideAhead(*edgeCurve_, at, face->GetSurface(), direction, surParam);
}

void VyrStartPointParallelCx2::ComputeEndTangency(VyrFace* face, VyrSurParam& surParam, VyrMathVector& endDirection,
                                                  double tangency[2]) {
  const VyrMathVector normal = EvalNormal(shell_, face, surParam, "VyrStartPointParallelCx2::ComputeEndTangency  rank");
  // Reverses the product in Eval: there the direction is normal ^ along, so for unit vectors at
  // right angles direction ^ normal gives along back. The same signs are applied once more, which
  // cancels them, and along runs with the curve itself.
  VyrMathVector along = (endDirection ^ normal) * (orientationOnCurve_ * orientationInWire_ * (distance_ < 0 ? -1 : 1));
  along.Normalize();
  VyrMathVector du, dv;
  face->GetSurface()->EvalFirstDerivatives(surParam, du, dv);
  const VyrMathVector across = du ^ dv;
  const double area = across.SquareNorm();
  // Solves along = a * du + b * dv. With du = (2, 0, 0), dv = (0, 1, 0) and along = (1, 0, 0),
  // across is (0, 0, 2) and area 4, so a = 2 / 4 = 0.5 and b = 0. Where du and dv are parallel the
  // area is 0, and both results are 0 instead of a division by zero.
  tangency[0] = area > 0 ? (along ^ dv) * across / area : 0;
  tangency[1] = area > 0 ? (du ^ along) * across / area : 0;
}
