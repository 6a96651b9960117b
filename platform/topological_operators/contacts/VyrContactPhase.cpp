#include "VyrContactPhase.h"

#include <algorithm>
#include <memory>

#include "VyrAs.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeCurveComputation.h"
#include "VyrFace.h"
#include "VyrPCurve.h"
#include "VyrProjectionCrvSur.h"
#include "VyrSurface.h"
#include "VyrWiden.h"

int VyrContactPhase::AddNodeOnFaces(const VyrMathPoint& point, VyrFace* first, VyrFace* second) {
  return nodes_.Add(point, operands_.MakeSide(first, point), operands_.MakeSide(second, point));
}

VyrPCurve* VyrContactPhase::FindCurveOn(const VyrEdgeCurve& curve, const VyrSurface& surface) {
  if (VyrPCurve* const own = curve.GetPCurve(&surface)) return own;
  for (int i = 1; i <= curve.GetNbCurves(); ++i) {
    auto* const pcurve = VyrAs<VyrPCurve>(curve.GetCurve(i));
    if (pcurve && pcurve->GetSurface()->IsSameSurface(&surface)) return pcurve;
  }
  return nullptr;
}

// Edge curves that hold the edge's curve and its images on the face's surface: more than one where it runs over a pole.
std::vector<VyrContactPhase::Tied> VyrContactPhase::TieToSurface(VyrEdge* edge, VyrFace* face,
                                                                 const VyrCrvLimits& limits, double gap) const {
  VyrEdgeCurve* const curve = edge->GetCurve();
  VyrSurface* const surface = face->GetSurface();
  if (VyrPCurve* const pcurve = curve->GetPCurve(surface)) return {{curve, pcurve, limits}};
  // Beside a gap an edge may end past the seam up to which its curve is defined.
  VyrCrvLimits defined = limits;
  defined.SetToIntersection(curve->GetMaxLimits());
  VyrSurLimits around;
  face->GetParamLimits(around);
  // The sheet that has a copy of the surface lies there, though the edge itself may run on the next one.
  VyrPCurve* const onCopy = FindCurveOn(*curve, *surface);
  VyrCurve* const source = onCopy ? static_cast<VyrCurve*>(onCopy) : curve;
  if (onCopy) gap = curve->GetGap();
  const std::unique_ptr<VyrProjectionCrvSur> image(
      VyrCreateProjection(factory_, configuration_, source, onCopy ? curve->ConvertLimits(defined, onCopy) : defined,
                          surface, VyrWiden(*surface, around)));
  image->SetLayDownMode(onCopy || gap == 0);
  std::vector<Tied> all;
  image->BeginningCurve();
  while (image->NextCurve()) {
    VyrPCurve* const pcurve = image->GetPCurve();
    const std::unique_ptr<VyrEdgeCurveComputation> tie(
        VyrCreateEdgeCurveComputation(factory_, configuration_, curve, pcurve));
    VyrCrvParam from, to;
    image->GetCurveParams(1, from, to);
    if (onCopy) {
      from = curve->ConvertParam(from, curve);
      to = curve->ConvertParam(to, curve);
    }
    const VyrCrvLimits whole = pcurve->GetLimits();
    tie->SetLimits(from, to, whole.GetLow(), whole.GetHigh());
    tie->SetTolerance(2 * resolution_ + gap);
    tie->Run();
    if (VyrEdgeCurve* const tied = tie->GetEdgeCurve()) all.push_back({tied, pcurve, {from, to}});
  }
  return all;
}
