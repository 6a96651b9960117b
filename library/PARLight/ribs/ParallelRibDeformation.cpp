#include <algorithm>
#include <cmath>

#include "ParallelNuplets.h"
#include "TopologicalBasic.h"
#include "TrackParams.h"
#include "VyrAs.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrMacroPoint.h"
#include "VyrPCurve.h"
#include "VyrParallelMacroTool.h"
#include "VyrParallelRib.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrTopDistanceTool.h"
#include "VyrVertex.h"

// A piece along an edge of the shell is taken out, and its neighbours on both sides of the edge meet in its middle.

namespace {

constexpr double kSameDirection = 0.02;  // radians

// The end of a parallel next to the joint: its derivative on the face and its tangent in space, both along the rib.
struct Arrival {
  Arrival(VyrTopRibNuplet& nuplet, int side) {
    const VyrPCurve* const pcurve = GetSolution(nuplet).GetReference(kParallelTrack);
    const auto* const track = VyrAs<VyrEdge>(nuplet.GetTrack(kRolling));
    const auto* const face = VyrAs<VyrFace>(GetSupportCell(nuplet, kRolling));
    VyrCrvParam end;
    VyrCurve* curve = nullptr;
    if (!pcurve || !track || !face || !nuplet.GetEndParam(side, kRolling, end, &curve) ||
        !track->GetTangent(ConvertTrackParam(end, curve, track->GetCurve()), tangent)) {
      return;
    }
    if (nuplet.GetOrientation() == -1) tangent = -tangent;
    const VyrCrvParam at = ConvertTrackParam(end, curve, pcurve);
    VyrPCrvEvalLocal local;
    pcurve->EvalUVAt(at.GetParam(), 1, local);
    derivative = pcurve->EvalFirstDerivative(at) * tangent < 0 ? -local.d1 : local.d1;
    surface = face->GetSurface();
  }

  VyrMathVector2D derivative;
  VyrMathVector tangent;
  VyrSurface* surface = nullptr;  // null: it has no end on a face
};

// The direction in the parameters of the surface that is the vector's in space, with the length given.
VyrMathVector2D GetDirectionOn(const VyrSurface& surface, const VyrSurParam& at, const VyrMathVector& vector,
                               double length) {
  VyrMathVector du, dv;
  surface.EvalFirstDerivatives(at, du, dv);
  const double uu = du * du, uv = du * dv, vv = dv * dv, determinant = uu * vv - uv * uv;
  const double least = surface.GetTolerance().GetSquareSmallLength();
  const double u = std::abs(determinant) <= least ? 0 : ((vector * du) * vv - (vector * dv) * uv) / determinant;
  const double v = vv <= least ? 0 : (vector * dv - u * uv) / vv;
  const double norm = std::hypot(u, v);
  return norm > 0 ? VyrMathVector2D(u * length / norm, v * length / norm) : VyrMathVector2D();
}

bool AreAligned(const VyrMathVector2D& a, const VyrMathVector2D& b) {
  const double product = a.Norm() * b.Norm();
  return product > 0 && std::acos(std::clamp(a * b / product, -1.0, 1.0)) < kSameDirection;
}

// Where the parallel crosses the edge now: on its curve, and on both faces.
struct Meeting {
  VyrEdge* edge = nullptr;
  VyrCrvParam onEdge;
  VyrSurParam onFaces[2];
};

// The middle between both ends of the piece that goes.
bool FindMeeting(VyrSoftwareConfiguration* configuration, VyrEdge* edge, const VyrVertex* const (&ends)[2],
                 VyrFace* const (&faces)[2], Meeting& meeting) {
  VyrCrvParam at[2];
  if (!ends[0] || !ends[1] || !ends[0]->GetParamOnEdge(edge, at[0]) || !ends[1]->GetParamOnEdge(edge, at[1])) {
    return false;
  }
  meeting.edge = edge;
  meeting.onEdge = at[0];
  meeting.onEdge.SetParam(0.5, at[0], at[1]);
  for (const int i : {0, 1}) {
    short sense = 1;
    VyrPCurve* const pcurve =
        faces[i] ? TopologicalBasic::GetGeometryOn(configuration, edge, faces[i], sense) : nullptr;
    if (!pcurve) return false;
    meeting.onFaces[i] = pcurve->EvalSurParam(edge->GetCurve()->ConvertParam(meeting.onEdge, pcurve));
  }
  return true;
}

// The end vertices of the piece stay as ends of its neighbours. Their points on the edge follow to the meeting point,
// those on a curve of the piece's own go.
void UpdateEnd(VyrVertex& vertex, const VyrGeometry* goneTrack, const Meeting& meeting, bool isMoved) {
  auto* const places = VyrAs<VyrMacroPoint>(vertex.GetPoint());
  const VyrEdgeCurve* const edgeCurve = meeting.edge->GetCurve();
  for (int i = places ? places->GetNbPoints() : 0; i >= 1; --i) {
    auto* const point = VyrAs<VyrPointOnEdgeCurve>(places->GetPoint(i));
    if (!point || !point->GetEdgeCurve()) continue;
    if (point->GetEdgeCurve() == edgeCurve) {
      for (int k = 0; isMoved && k < point->GetNbPairs(); ++k) {
        VyrCurve* curve = nullptr;
        VyrCrvParam old;
        point->GetPair(k, curve, old);
        point->SetParam(curve, edgeCurve->ConvertParam(meeting.onEdge, curve));
      }
    } else if (point->GetEdgeCurve() == goneTrack && places->GetNbPoints() > 1) {
      places->RemovePoint(point);
      point->GetFactory()->Remove(point, 0);
    }
  }
}

}  // namespace

void VyrParallelRib::SupressAndDeform(int index) {
  VyrTopRibNuplet &nuplet = *GetNuplet(index), &next = *GetNuplet(index + 1), &previous = *GetNuplet(index - 1);
  const auto isAtLevel = [this](int level) { return VyrIsAtLevel(GetSoftwareConfiguration(), level); };
  VyrVertex* const ends[2] = {nuplet.GetVertexInNuplet(-1, kRolling), nuplet.GetVertexInNuplet(1, kRolling)};
  Meeting meeting;
  if (auto* const edge = VyrAs<VyrEdge>(nuplet.GetLinkCell(-1, kRolling))) {
    VyrFace* const faces[2] = {VyrAs<VyrFace>(GetSupportCell(previous, kRolling)),
                               VyrAs<VyrFace>(GetSupportCell(next, kRolling))};
    FindMeeting(GetSoftwareConfiguration(), edge, {ends[0], ends[1]}, faces, meeting);
  }

  if (meeting.edge) {
    // A cleaned distance in space has its own way to close gaps.
    VyrTopDistanceTool* distanceTool = nullptr;
    if (VyrParallelMacroTool* const macroTool = GetMacroTool()->GetAsParallelMacroTool()) {
      macroTool->GetDistanceTool(distanceTool);
    }
    int cleaning = 0;
    if (distanceTool) distanceTool->GetCleaningMode(cleaning, nullptr);
    const bool isCleaned = distanceTool && distanceTool->MeasuresInSpace() && distanceTool->IsOfLibrary() &&
                           isAtLevel(VyrKroVersionLevel_Parallel_Hermetisation) && cleaning > 0;
    if (!isCleaned) {
      VyrMathVector2D toNext, toPrevious;
      const bool keepsDirection =
          GetTangentsForDeformation(index, meeting.onFaces[1], meeting.onFaces[0], toNext, toPrevious);
      const auto deform = [&](VyrTopRibNuplet& neighbour, int side, const VyrSurParam& to, VyrMathVector2D& tangent) {
        if (!GetSolution(neighbour).GetConnectSolution() &&
            isAtLevel(VyrKroVersionLevel_ParallelConnectPieceCorrection)) {
          return;
        }
        AsParallel(neighbour).Deform(side, to, keepsDirection ? &tangent : nullptr);
      };
      deform(next, -1, meeting.onFaces[1], toNext);
      deform(previous, 1, meeting.onFaces[0], toPrevious);
    }
    const VyrGeometry* const goneTrack = GetSolution(nuplet).GetTrack(kParallelTrack);
    for (VyrVertex* const vertex : {ends[1], ends[0]}) UpdateEnd(*vertex, goneTrack, meeting, !isCleaned);
  }
  RemoveNuplet(index, false);
}

bool VyrParallelRib::GetTangentsForDeformation(int index, const VyrSurParam& onNext, const VyrSurParam& onPrevious,
                                               VyrMathVector2D& next, VyrMathVector2D& previous) {
  const Arrival before(*GetNuplet(index - 1), 1), after(*GetNuplet(index + 1), -1);
  if (!before.surface || !after.surface) return false;
  const VyrMathVector tangent = (before.tangent + after.tangent) / 2;
  previous = GetDirectionOn(*before.surface, onPrevious, tangent, before.derivative.Norm());
  next = GetDirectionOn(*after.surface, onNext, tangent, after.derivative.Norm());
  return AreAligned(next, after.derivative) && AreAligned(previous, before.derivative);
}
