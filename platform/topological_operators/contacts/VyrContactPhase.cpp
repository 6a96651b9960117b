#include "VyrContactPhase.h"

#include <algorithm>
#include <memory>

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

// Edge curves that hold the edge's curve and its images on the face's surface: more than one where it runs over a pole.
std::vector<VyrContactPhase::Tied> VyrContactPhase::TieToSurface(VyrEdge* edge, VyrFace* face,
                                                                 const VyrCrvLimits& limits, double gap) const {
  VyrEdgeCurve* const curve = edge->GetCurve();
  VyrSurface* const surface = face->GetSurface();
  if (VyrPCurve* const pcurve = curve->GetPCurve(surface)) return {{curve, pcurve, limits}};
  VyrSurLimits around;
  face->GetParamLimits(around);
  const std::unique_ptr<VyrProjectionCrvSur> image(
      VyrCreateProjection(factory_, configuration_, curve, limits, surface, VyrWiden(*surface, around)));
  image->SetLayDownMode(gap == 0);
  std::vector<Tied> all;
  image->BeginningCurve();
  while (image->NextCurve()) {
    VyrPCurve* const pcurve = image->GetPCurve();
    const std::unique_ptr<VyrEdgeCurveComputation> tie(
        VyrCreateEdgeCurveComputation(factory_, configuration_, curve, pcurve));
    VyrCrvParam from, to;
    image->GetCurveParams(1, from, to);
    const VyrCrvLimits whole = pcurve->GetLimits();
    tie->SetLimits(from, to, whole.GetLow(), whole.GetHigh());
    tie->SetTolerance(2 * resolution_ + gap);
    tie->Run();
    if (VyrEdgeCurve* const tied = tie->GetEdgeCurve()) all.push_back({tied, pcurve, {from, to}});
  }
  return all;
}
