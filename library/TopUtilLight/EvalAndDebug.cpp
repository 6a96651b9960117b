/*
 * Finds the place of a vertex on an edge or a face and evaluates point, tangent or normal there.
 * EvalOnCell chooses by the dimensions of carrier and support, gets a curve or surface parameter,
 * and hands it to EvalOnEdge or EvalOnFace. On a whole face, GetGeometryOn averages the places
 * seen through the edges that meet at the vertex, or falls back on the points stored with the
 * vertex. Seams need care on this path, because one vertex then has two surface parameters a turn
 * apart.
 */
#include "EvalAndDebug.h"

#include <cmath>
#include <optional>

#include "TopoErrors.h"
#include "TopologicalBasic.h"
#include "VyrCurveTools.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrMacroPoint.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSurface.h"
#include "VyrTopRibObject.h"
#include "VyrTopTools.h"
#include "VyrVertex.h"

namespace {

// Mean of parameters of one place of a surface, which may lie whole turns apart.
class Mean {
public:
  explicit Mean(const VyrSurface* surface) : surface_(surface) {}
  void Add(const VyrSurParam& param) {
    const double values[] = {param.GetU(), param.GetV()};
    for (int i = 0; i < 2; ++i) {
      // The first place is the reference: later ones are added as steps from it, so values on both
      // sides of a period's end do not average to the middle of the surface.
      if (!count_) first_[i] = values[i];
      const double period = surface_->GetPeriod(i + 1), step = values[i] - first_[i];
      // The remainder lies within half a period either way. With period 10, first value 9.8 and
      // next 0.3, the step of -9.5 becomes 0.5. A period that is not positive leaves the step as
      // it is.
      sum_[i] += period > 0 ? std::remainder(step, period) : step;
    }
    ++count_;
  }
  bool IsEmpty() const { return count_ == 0; }
  // Divides by the count, so IsEmpty must be asked first. The result is not brought back into the
  // base range: 9.8 and 0.3 with period 10 give 10.05.
  VyrSurParam Get() const { return {first_[0] + sum_[0] / count_, first_[1] + sum_[1] / count_, surface_}; }

private:
  const VyrSurface* surface_;
  double first_[2] = {}, sum_[2] = {};  // of the steps from the first one
  int count_ = 0;
};

double StepBetween(const VyrSurParam& a, const VyrSurParam& b) {
  // Periods are left out on purpose of the comparison: the two sides of a seam differ by a whole
  // turn and would otherwise look equal.
  return std::abs(a.GetU() - b.GetU()) + std::abs(a.GetV() - b.GetV());
}

int CountPCurves(const VyrEdgeCurve& curve, const VyrSurface* surface) {
  int count = 0;
  // Passing the previous p-curve asks for the next one. A count of 2 is treated as a seam
  // throughout.
  for (VyrPCurve* pcurve = curve.GetPCurve(surface); pcurve; pcurve = curve.GetPCurve(surface, pcurve)) ++count;
  return count;
}

std::optional<VyrSurParam> EvalOn(const VyrEdgeCurve& curve, const VyrPCurve* pcurve, const VyrCrvParam& at) {
  try {
    return pcurve->EvalSurParam(curve.ConvertParam(at, pcurve));
  } catch (const VyrError&) {
    return std::nullopt;  // the other side of the seam may still answer
  }
}

// Of the two sides of a seam the one beside a place that is known.
VyrSurParam ChooseSeamSide(const VyrEdgeCurve& curve, const VyrSurface* surface, const VyrCrvParam& at,
                           const VyrSurParam& known) {
  // Needs two p-curves on the surface; the caller has counted them.
  const VyrPCurve* first = curve.GetPCurve(surface);
  const VyrPCurve* second = curve.GetPCurve(surface, const_cast<VyrPCurve*>(first));
  const std::optional<VyrSurParam> one = EvalOn(curve, first, at), other = EvalOn(curve, second, at);
  if (!one && !other) throw BadTopology();
  if (!other) return *one;
  if (!one) return *other;
  // With a known u of 0.2 and sides at u 0 and 6.28, equal v, the side at 0 wins. On a tie the
  // second side is taken.
  return StepBetween(*one, known) < StepBetween(*other, known) ? *one : *other;
}

// The face's edges at the vertex with the seams behind plain edges, which tell the side.
struct EdgesAtVertex {
  VyrListPtrVyrEdge edges;
  bool hasSeamsToPlace = false;

  // False when an edge has no p-curve on the surface.
  bool Sort(const VyrSurface* surface) {
    // Expects at least one edge, which GetGeometryOn makes sure of.
    int firstPlain = 0, seams = 0;
    bool hasMore = false;
    for (int i = 1; i <= edges.Size(); ++i) {
      const VyrEdgeCurve* curve = edges[i] ? edges[i]->GetCurve() : nullptr;
      const int count = curve ? CountPCurves(*curve, surface) : 0;
      if (count == 0) return Missing();
      if (count == 1 && !firstPlain) firstPlain = i;
      if (count == 2) ++seams;
      if (count > 2) hasMore = true;
    }
    // Without a plain edge nothing tells the side, so the first seam alone stands for all and no
    // mean is formed across a turn.
    if (seams == edges.Size()) edges.Size(1);
    hasSeamsToPlace = seams > 0 && !hasMore && firstPlain > 0;
    // The mean takes its known place from the first edge it evaluates, so a plain edge has to
    // stand ahead of the seams.
    if (hasSeamsToPlace && firstPlain > 1) std::swap(edges[1], edges[firstPlain]);
    return true;
  }
};

bool GetMeanOverEdges(VyrSoftwareConfiguration* configuration, VyrFace* face, VyrVertex* vertex,
                      const VyrListPtrVyrEdge& found, VyrSurParam& param) {
  const VyrSurface* surface = face->GetSurface();
  // Works on a copy of the list, since Sort may shorten or reorder it.
  EdgesAtVertex at{found};
  if (!at.Sort(surface)) return false;
  Mean mean(surface);
  std::optional<VyrSurParam> known;
  bool isGood = true;
  for (VyrEdge* edge : at.edges) {
    // With more than two edges, one that starts and ends at this vertex is left out, for its
    // single vertex does not say which end is meant.
    if (at.edges.Size() > 2 && edge->GetStartVertex() == vertex && edge->GetEndVertex() == vertex) continue;
    VyrCrvParam onCurve;
    VyrPCurve* pcurve = nullptr;
    // The call stands left of the && so that it still runs, and fills the p-curve, after an
    // earlier edge has answered false.
    isGood = TopologicalBasic::GetGeometryOn(configuration, vertex, edge, face, onCurve, pcurve) && isGood;
    if (!pcurve) return Missing();
    VyrSurParam place = pcurve->EvalSurParam(onCurve);
    if (at.hasSeamsToPlace && known && CountPCurves(*edge->GetCurve(), surface) == 2) {
      place = ChooseSeamSide(*edge->GetCurve(), surface, onCurve, *known);
    }
    if (!known) known = place;
    mean.Add(place);
  }
  if (mean.IsEmpty()) return false;
  param = mean.Get();
  // The parameter is written even when the answer is false, as long as one edge gave a place.
  return isGood;
}

// The vertex bounds no edge of the face: its points on curves that lie on the face's surface tell the place.
unsigned char GetFromPoints(VyrVertex* vertex, const VyrSurface* surface, VyrSurParam& param) {
  const VyrPoint* points = vertex->GetPoint();
  if (!points) return Missing();
  Mean mean(surface);
  for (int i = 1; i <= points->GetNbPoints(); ++i) {
    VyrPoint* member = points->GetPoint(i);
    if (!member || !member->IsATypeOf(VyrPointOnEdgeCurve::kTypeId)) continue;
    const auto* point = static_cast<VyrPointOnEdgeCurve*>(member);
    const VyrEdgeCurve* curve = point->GetEdgeCurve();
    if (!curve) return Missing();
    VyrPCurve* pcurve = curve->GetPCurve(surface);
    if (!pcurve) continue;
    const bool isSeam = curve->GetPCurve(surface, pcurve) != nullptr;
    // A seam point cannot say which side it means, so it is passed over once a plain curve has
    // given a place.
    if (isSeam && !mean.IsEmpty()) continue;
    VyrCrvParam onCurve;
    if (!point->GetCrvParamOn(pcurve, onCurve)) continue;
    mean.Add(pcurve->EvalSurParam(onCurve));
    // The first seam found with nothing before it settles the place alone; further points could
    // lie on the other side.
    if (isSeam) break;
  }
  if (!mean.IsEmpty()) {
    param = mean.Get();
    // False although the parameter is set: the place comes from curves, not from the face's own
    // edges.
    return false;
  }

  // Second try, with points that know their parameters on the surface directly. The first place
  // wins; further ones are an error just when the check option is on, while none at all is an
  // error in either case.
  int count = 0;
  for (int i = 1; i <= points->GetNbPoints(); ++i) {
    VyrSurParam place;
    if (!points->GetPoint(i)->GetSurParamOn(surface, place)) continue;
    if (++count == 1) param = place;
  }
  if (count == 0 || (count > 1 && VyrTopRibObject::GetCheckOption())) throw BadTopology();
  return true;
}

unsigned char EvalVertex(VyrVertex* vertex, int mode, VyrMathPoint* point) {
  if (mode & kEvalPoint) {
    const VyrPoint* place = vertex->GetPoint();
    if (!place) return false;
    if (point) *point = place->GetMathPoint();
  }
  // With both bits set the point is still written, but the answer is false.
  return !(mode & kEvalDirection);  // a vertex has no direction
}

}  // namespace

unsigned char EvalOnEdge(const VyrCrvParam& param, VyrEdge* edge, int mode, VyrMathPoint* point, VyrMathVector* tangent,
                         unsigned char tangentFlag) {
  short orientation = 1;
  VyrEdgeCurve* curve = edge ? edge->GetCurve(&orientation) : nullptr;
  if (!curve) return Missing();
  if ((mode & kEvalPoint) && point) *point = curve->EvalPoint(param);
  if (!(mode & kEvalDirection)) return (mode & kEvalPoint) != 0;
  // Unlike the point, which may be null, the tangent must be given when a direction is asked for.
  // The point has been written by then.
  if (!tangent) return Missing();
  const bool isGood = TangentToCurve(curve, param, *tangent, tangentFlag != 0);
  if (orientation == -1) *tangent = -*tangent;
  return isGood;
}

unsigned char EvalOnFace(const VyrSurParam& param, VyrFace* face, int mode, VyrMathPoint* point, VyrMathVector* normal,
                         unsigned char, VyrMathVector* du, VyrMathVector* dv) {
  short orientation = 1;
  const VyrSurface* surface = face ? face->GetSurface(&orientation) : nullptr;
  if (!surface) return Missing();
  if ((mode & kEvalPoint) && point) *point = surface->EvalPoint(param);
  // A null normal is passed over without failing, and the derivatives are then left out too, as
  // they are computed just along with the normal.
  if ((mode & kEvalDirection) && normal) {
    *normal = VyrMathVector(1, 0, 0);
    surface->EvalNormal(param, *normal);
    if (du && dv) surface->EvalFirstDerivatives(param, *du, *dv);
    // The derivatives are not turned, so on a reversed face their cross product and the normal
    // point to opposite sides.
    if (orientation == -1) *normal = -*normal;
  }
  return (mode & (kEvalPoint | kEvalDirection)) != 0;
}

unsigned char EvalOnCell(VyrSoftwareConfiguration* configuration, VyrVertex* vertex, VyrCell* carrier, VyrCell* support,
                         int mode, VyrMathPoint* point, VyrMathVector* direction, unsigned char tangentFlag) {
  if (!vertex || !carrier || !support) throw VyrTopOpIntError(51, "TopOpIntInvalidInput");
  const int carrierDimension = carrier->GetDimension(), supportDimension = support->GetDimension();
  // For two edges the carrier alone counts and the support is not looked at.
  const bool isDirect = carrier == support || (carrierDimension == 1 && supportDimension == 1);
  if (carrierDimension == 0 && !isDirect) {
    // The carrier vertex replaces the given one and the support becomes its own carrier. A vertex
    // V with a face F turns into V, F, F, which is direct, so the recursion ends after one step.
    return EvalOnCell(configuration, static_cast<VyrVertex*>(carrier), support, support, mode, point, direction,
                      tangentFlag);
  }
  if (carrierDimension == 0) return EvalVertex(vertex, mode, point);
  if (carrierDimension == 1 && isDirect) {
    auto* edge = static_cast<VyrEdge*>(carrier);
    VyrCrvParam param;
    TopologicalBasic::GetGeometryOn(vertex, edge, param);
    return EvalOnEdge(param, edge, mode, point, direction, tangentFlag);
  }
  if (carrierDimension == 1 && supportDimension == 2) {
    auto* face = static_cast<VyrFace*>(support);
    VyrCrvParam param;
    VyrPCurve* pcurve = nullptr;
    TopologicalBasic::GetGeometryOn(configuration, vertex, static_cast<VyrEdge*>(carrier), face, param, pcurve);
    if (!pcurve) return Missing();
    return EvalOnFace(pcurve->EvalSurParam(param), face, mode, point, direction, tangentFlag, nullptr, nullptr);
  }
  if (carrierDimension == 2 && isDirect) {
    auto* face = static_cast<VyrFace*>(support);
    VyrSurParam param;
    GetGeometryOn(configuration, face, face, vertex, param);
    return EvalOnFace(param, face, mode, point, direction, tangentFlag, nullptr, nullptr);
  }
  // Left over are pairs such as an edge with a vertex as support, or a face with a different
  // support.
  return false;
}

unsigned char GetGeometryOn(VyrSoftwareConfiguration* configuration, VyrFace* face, VyrCell* through, VyrVertex* vertex,
                            VyrSurParam& param) {
  if (!through) return Missing();
  if (through->GetDimension() == 0) {
    // A vertex given as the cell to look through replaces the vertex argument, and the whole face
    // is searched for it.
    return GetGeometryOn(configuration, face, face, static_cast<VyrVertex*>(through), param);
  }
  if (through->GetDimension() > 2) return false;
  if (!face || !vertex) return Missing();
  if (through->GetDimension() == 1) {
    VyrCrvParam onCurve;
    VyrPCurve* pcurve = nullptr;
    const bool isGood =
        TopologicalBasic::GetGeometryOn(configuration, vertex, static_cast<VyrEdge*>(through), face, onCurve, pcurve);
    if (!pcurve) return Missing();
    // A p-curve may be found without a parameter on it; evaluating it would then have no meaning.
    if (onCurve.IsUnset()) return false;
    param = pcurve->EvalSurParam(onCurve);
    return isGood;
  }
  // From here on the cell looked through is a face, but the edges are gathered on the face
  // argument.
  VyrListPtrVyrEdge edges;
  VyrTopTools::GetBnddEdgesOnFace(vertex, face, edges);
  return edges.Size() ? GetMeanOverEdges(configuration, face, vertex, edges, param)
                      : GetFromPoints(vertex, face->GetSurface(), param);
}
