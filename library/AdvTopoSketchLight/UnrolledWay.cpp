#include "UnrolledWay.h"

#include "NormalInShell.h"
#include "TopoGeodesicChangeFace.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrMathConstants.h"
#include "VyrPCurve.h"
#include "VyrSurface.h"
#include "VyrWire.h"

namespace {

// The face on which an edge lies, or one of those at the edge under it.
VyrFace* FindFaceUnder(VyrEdge* edge, VyrBody* shell) {
  VyrListPtrVyrCell carriers, faces;
  edge->GetLyingOnCells(shell, carriers);
  if (!carriers.Size()) return nullptr;
  if (auto* const face = VyrAs<VyrFace>(carriers[1])) return face;
  carriers[1]->GetBoundedCells(shell, faces);
  return faces.Size() ? VyrAs<VyrFace>(faces[1]) : nullptr;
}

}  // namespace

// Two directions are carried along the wire without a turn; in them its tangent is seen flat.
UnrolledWay UnrollAlong(VyrBody* shell, const VyrWire& wire) {
  constexpr int kSteps = 96;  // of an edge; even, as Simpson's rule asks
  VyrMathPoint start, end;
  VyrMathVector x, y, firstX, firstY, normal;
  double flatX = 0, flatY = 0, whole = 0;
  for (int i = 1; i <= wire.GetNbCells(); ++i) {
    short sense = 1;
    auto* const edge = static_cast<VyrEdge*>(wire.GetCell(i, &sense));
    const VyrEdgeCurve* const curve = edge->GetCurve();
    const VyrFace* const face = FindFaceUnder(edge, shell);
    if (!face) return {{}, VyrMathInfinite};
    VyrSurface* const surface = face->GetSurface();
    const VyrPCurve* const pcurve = curve->GetPCurve(surface);
    VyrCrvParam ends[2];
    edge->GetEndParams(ends[0], ends[1]);
    if (sense == -1) std::swap(ends[0], ends[1]);
    const double part = (ends[1].GetParam() - ends[0].GetParam()) / (3 * kSteps);
    for (int step = 0; step <= kSteps; ++step) {
      VyrCrvParam at;
      at.SetParam(static_cast<double>(step) / kSteps, ends[0], ends[1]);
      VyrSurParam place;
      if (pcurve) {
        place = pcurve->EvalSurParam(curve->ConvertParam(at, pcurve));
      } else {
        surface->GetParam(curve->EvalPoint(at), place);
      }
      const VyrMathVector next = EvalNormalInShell(shell, face, place), tangent = curve->EvalFirstDerivative(at);
      end = curve->EvalPoint(at);
      if (i == 1 && step == 0) start = end;
      if (next.Norm() == 0) continue;  // in an apex
      if (normal.Norm() == 0) {
        firstX = tangent - next * (tangent * next);
        firstX.Normalize();
        firstY = next ^ firstX;
        x = firstX, y = firstY;
      } else {
        x = GoOverFold(x, normal, next);
        y = GoOverFold(y, normal, next);
      }
      normal = next;
      const double weight = part * (step == 0 || step == kSteps ? 1 : step % 2 == 1 ? 4 : 2);
      flatX += tangent * x * weight;
      flatY += tangent * y * weight;
      whole += tangent.Norm() * std::abs(weight);
    }
  }
  // Shorter than in space: these faces do not lie flat.
  const double length = std::hypot(flatX, flatY), far = 0.999 * start.DistanceTo(end);
  if (length < far || length == 0) return {{}, whole};
  return {(firstX * flatX + firstY * flatY) / length, length};
}
