/*
 * Creates, moves and evaluates places on the faces, edges and vertices of a body or of a single
 * cell. A place is a record in which the vertex counts before the edge and the edge before the
 * face. PlaceOnEdge keeps the parameters on curve, pcurve and surface in step, so edge places are
 * set through it. The evaluator owns the places and hands out plain pointers, which the moves
 * change in place. With trims_ the real borders of a face count, otherwise only its parameter
 * limits. Methods that return int give 1 for success and 0 for failure, except GetParamDimension.
 */
#include "VyrTopoEvalKro.h"

#include <algorithm>
#include <cmath>

#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrDistanceMinPtCrv.h"
#include "VyrDistanceMinPtSur.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrFaceLocator.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrMathConstants.h"
#include "VyrPCurve.h"
#include "VyrPoint.h"
#include "VyrVertex.h"

namespace {

// So far a place is taken away from the border, against the room that it has.
constexpr double kPerturbation = 0.001;

// The cast is unchecked: the parameter must be a VyrTopoParamKro, and callers test for null first.
const VyrTopoParamData& Read(const VyrTopoParam* param) {
  return static_cast<const VyrTopoParamKro*>(param)->data;
}

VyrTopoParamData& Write(VyrTopoParam* param) {
  return static_cast<VyrTopoParamKro*>(param)->data;
}

// Puts the place on an edge, at a parameter of its curve.
void PlaceOnEdge(VyrTopoParamData& data, VyrEdge* edge, const VyrCrvParam& at) {
  data.edge = edge;
  data.curveA = edge->GetCurve();
  data.paramA = VyrCrvParam(data.curveA->ReadParam(at), data.curveA);
  // The surface already in the record chooses the pcurve, so it must be set before the call when
  // the face is known. Without a pcurve the surface and its parameters stay as they were.
  data.curveB = data.curveA->GetPCurve(data.surface);
  if (!data.curveB) return;
  data.surface = data.curveB->GetSurface();
  data.paramB = data.curveA->ConvertParam(data.paramA, data.curveB);
  data.surParam = data.curveB->EvalSurParam(data.paramB);
}

// The part of a step that stays between two bounds.
double GetPartWithin(double from, double step, double low, double high) {
  // From 2 with step 4 and bounds 0 to 5 the target is 6, and (5 - 2) / 4 = 0.75 of the step fits.
  // A start already past the bound gives 0, not a negative part.
  const double to = from + step;
  if (to >= low && to <= high) return 1.0;
  const double bound = to < low ? low : high;
  return std::clamp((bound - from) / step, 0.0, 1.0);
}

// Goes towards the end that is farther away, so a place on a bound moves inwards: in 0 to 10, 0
// becomes 0.01 and 10 becomes 9.99.
double MoveTowardsFarEnd(double t, double low, double high) {
  return high - t <= t - low ? t - (t - low) * kPerturbation : t + (high - t) * kPerturbation;
}

}  // namespace

// The nearest place found so far.
struct VyrTopoEvalKro::Nearest {
  // Infinite at first, so the first real distance is taken. With an edge set onEdge holds the
  // place, otherwise onFace does.
  double distance = VyrMathInfinite;
  VyrFace* face = nullptr;
  VyrEdge* edge = nullptr;
  VyrSurParam onFace;
  VyrCrvParam onEdge;
};

// Keeps the largest cell of the place: a face drops vertex, edge and curves, an edge without a
// face drops only the vertex, and a lone vertex stays.
void VyrTopoParamKro::ClearSubCells() {
  if (data.face || data.edge) data.vertex = nullptr;
  if (!data.face) return;
  data.edge = nullptr;
  data.curveA = nullptr;
  data.curveB = nullptr;
}

VyrTopoEvalKro::VyrTopoEvalKro(VyrBody* body, VyrGeoFactory* factory, VyrTopData* topData, bool trims)
    : VyrTopoEval(factory, topData), trims_(trims) {
  // With an argument missing the list of faces stays empty, and searches from a point find none.
  if (!VyrIsMissing({body, factory})) faces_ = VyrCellsOf<VyrFace>(body);
}

VyrTopoEvalKro::VyrTopoEvalKro(VyrCell* cell, VyrGeoFactory* factory, VyrTopData* topData, bool trims)
    : VyrTopoEval(factory, topData), cell_(cell), trims_(trims) {
  // An edge or a vertex is not listed here. CreateParamFromPoint handles it through cell_.
  if (!VyrIsMissing({cell, factory}) && cell->GetDimension() == 2) faces_.Append(static_cast<VyrFace*>(cell));
}

VyrTopoParamKro* VyrTopoEvalKro::AddParam(VyrCell* support) {
  // Places are allocated one by one, so pointers handed out stay valid while the list grows.
  // Callers must not delete them.
  params_.push_back(std::make_unique<VyrTopoParamKro>(this));
  params_.back()->data.support = support;
  return params_.back().get();
}

VyrTopoParam* VyrTopoEvalKro::CreateVertexParam(VyrVertex* vertex) {
  if (!vertex) return nullptr;
  VyrTopoParamKro* const param = AddParam(nullptr);
  param->data.vertex = vertex;
  return param;
}

VyrTopoParam* VyrTopoEvalKro::CreateEdgeParam(VyrEdge* edge, double value) {
  // VyrdoubleMax marks a value that was not given.
  if (!edge || !edge->GetCurve() || value == VyrdoubleMax) return nullptr;
  VyrTopoParamKro* const param = AddParam(edge);
  PlaceOnEdge(param->data, edge, VyrCrvParam(value, edge->GetCurve()));
  return param;
}

VyrTopoParam* VyrTopoEvalKro::CreateFaceParam(VyrFace* face, const double uv[2]) {
  // Refused only if both values are unset.
  if (!face || (uv[0] == VyrdoubleMax && uv[1] == VyrdoubleMax)) return nullptr;
  VyrTopoParamKro* const param = AddParam(face);
  param->data.face = face;
  param->data.surface = face->GetSurface();
  param->data.surParam = VyrSurParam(uv[0], uv[1], param->data.surface);
  // A place within the resolution of the border becomes an edge place, so its dimension may be 1
  // although a face was asked for.
  if (trims_) LocateOnFaceBoundary(param);
  return param;
}

void VyrTopoEvalKro::TryFeet(const VyrMathPoint& point, VyrFace* face, Nearest& nearest) {
  VyrDistanceMinPtSur feet(GetFactory(), GetSoftwareConfiguration(), point, face->GetSurface());
  VyrSurLimits limits;
  face->GetParamLimits(limits);
  feet.SetLimits(limits);
  feet.Run();
  // Stops at the first foot that is not nearer than the best of the faces before. A foot beyond
  // the border is passed over, and the next may still lie inside.
  for (feet.BeginningPoint(); feet.NextPoint() && feet.GetDistance() < nearest.distance;) {
    const VyrSurParam at = feet.GetSurParam();
    if (trims_ && VyrLocateInFace(face, at).position > 0) continue;
    nearest = {feet.GetDistance(), face, nullptr, at, {}};
  }
}

void VyrTopoEvalKro::TryEdge(const VyrMathPoint& point, VyrEdge* edge, VyrFace* face, Nearest& nearest) {
  if (!edge->GetCurve()) return;
  VyrDistanceMinPtCrv foot(GetFactory(), GetSoftwareConfiguration(), point, edge->GetCurve());
  foot.SetLimits(edge->GetLimits());
  foot.Run();
  // Only a smaller distance counts, so an edge shared by two faces stays with the face tried
  // first.
  if (foot.GetDistance() < nearest.distance) nearest = {foot.GetDistance(), face, edge, {}, foot.GetCurveParam()};
}

VyrTopoParam* VyrTopoEvalKro::CreateParamFromPoint(const VyrMathPoint& point, int method) {
  Nearest nearest;
  for (VyrFace* const face : faces_) TryFeet(point, face, nearest);
  // Method 1 always tries the edges too, method 0 only when no face has a foot. With other values
  // only feet inside faces count.
  if (method == 1 || (method == 0 && !nearest.face)) {
    for (VyrFace* const face : faces_) {
      for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(face)) TryEdge(point, edge, face, nearest);
    }
  }
  if (cell_ && cell_->GetDimension() == 1) TryEdge(point, static_cast<VyrEdge*>(cell_), nullptr, nearest);
  // For a vertex the place does not depend on the point.
  if (cell_ && cell_->GetDimension() == 0) return CreateVertexParam(static_cast<VyrVertex*>(cell_));
  if (!nearest.face && !nearest.edge) return nullptr;

  // A place on a face's edge still has the face as its support. The edge is the support only when
  // the evaluator was made for an edge.
  VyrTopoParamKro* const param = AddParam(nearest.face ? static_cast<VyrCell*>(nearest.face) : nearest.edge);
  param->data.face = nearest.face;
  param->data.surface = nearest.face ? nearest.face->GetSurface() : nullptr;
  param->data.surParam = nearest.onFace;
  // Comes after the surface is set, since the pcurve is looked up on it, and replaces the empty
  // parameters of an edge find.
  if (nearest.edge) PlaceOnEdge(param->data, nearest.edge, nearest.onEdge);
  return param;
}

VyrTopoParam* VyrTopoEvalKro::CloneParam(const VyrTopoParam* param) {
  if (VyrIsMissing({param})) return nullptr;
  VyrTopoParamKro* const copy = AddParam(nullptr);
  // Copies the support as well, so the null given to AddParam does not remain.
  copy->data = Read(param);
  return copy;
}

int VyrTopoEvalKro::CopyParam(VyrTopoParam* to, const VyrTopoParam* from) {
  if (VyrIsMissing({to, from})) return 0;
  Write(to) = Read(from);
  return 1;
}

const VyrTopoParamData* VyrTopoEvalKro::GetParamData(const VyrTopoParam* param) const {
  return VyrIsMissing({param}) ? nullptr : &Read(param);
}

int VyrTopoEvalKro::GetParamDimension(const VyrTopoParam* param) {
  // Also the answer for a vertex, so 0 does not prove that there is a place.
  if (VyrIsMissing({param})) return 0;
  const VyrTopoParamData& data = Read(param);
  if (data.vertex) return 0;
  return data.edge ? 1 : 2;
}

void VyrTopoEvalKro::LocateOnFaceBoundary(VyrTopoParam* param) {
  if (VyrIsMissing({param})) return;
  VyrTopoParamData& data = Write(param);
  if (!data.face || !data.surface) return;
  const VyrFacePlace place = VyrLocateInFace(data.face, data.surParam, GetFactory()->GetResolution());
  // Position 0 is the border, within the resolution. Places inside or beyond it are left as they
  // are.
  if (place.position == 0 && place.edge) PlaceOnEdge(data, place.edge, place.onEdge);
}

// Finds which part of the step, from 0 to 1, can be taken without leaving the face. The place
// itself is not changed.
double VyrTopoEvalKro::GetReach(const VyrTopoParamData& from, double du, double dv) const {
  double lowU, lowV, highU, highV;
  VyrSurLimits limits;
  from.face->GetParamLimits(limits);
  limits.GetExtremities(lowU, lowV, highU, highV);
  const double u = from.surParam.GetU(), v = from.surParam.GetV();
  // The smaller part holds for both directions, so the step is shortened but not bent.
  const double most = std::min(GetPartWithin(u, du, lowU, highU), GetPartWithin(v, dv, lowV, highV));
  if (!trims_) return most;

  const auto locate = [&](double part) {
    return VyrLocateInFace(from.face, VyrSurParam(u + part * du, v + part * dv, from.surface),
                           GetFactory()->GetResolution())
        .position;
  };
  // Only the end of the step is tested. A step that crosses a hole and ends inside the face again
  // is accepted whole.
  if (locate(most) <= 0) return most;
  // Somewhere on the way the step crosses the border.
  double inside = 0, outside = most;
  // Halves the interval between a part inside and a part outside. With the border at 0.3 of a full
  // step it tries 0.5, 0.25, 0.375 and closes in. Sixty halvings use up the precision of a double,
  // and a hit on the border ends the search early.
  for (int i = 0; i < 60; ++i) {
    const double middle = (inside + outside) / 2;
    const int position = locate(middle);
    if (position == 0) return middle;
    (position < 0 ? inside : outside) = middle;
  }
  // The inner end is returned, so the result errs towards the inside.
  return inside;
}

int VyrTopoEvalKro::MoveSurfaceParam(VyrTopoParam* param, double du, double dv, bool& outOfDomain, double& ratio,
                                     bool& landed) {
  outOfDomain = landed = false;
  ratio = 1.0;
  if (VyrIsMissing({param, GetFactory()})) return 0;
  VyrTopoParamData& data = Write(param);
  if (VyrIsMissing({data.face, data.surface})) return 0;
  const double reach = GetReach(data, du, dv);
  // A step that does not fit leaves the place where it was and still returns 1. The caller learns
  // from ratio how much would fit, such as 0.75, and can try again with a shorter step.
  if (reach < 1 - GetFactory()->GetTolerance().GetThreshold()) {
    outOfDomain = true;
    ratio = reach;
    return 1;
  }
  // Within the threshold the part may be a hair below 1. Using it instead of the full step keeps
  // the place from slipping over the limit.
  data.surParam = VyrSurParam(data.surParam.GetU() + reach * du, data.surParam.GetV() + reach * dv, data.surface);
  if (trims_) LocateOnFaceBoundary(param);
  landed = data.edge != nullptr;
  return 1;
}

int VyrTopoEvalKro::MoveCurveParam(VyrTopoParam* param, double dt, bool& outOfDomain, double& ratio, bool& landed) {
  outOfDomain = landed = false;
  ratio = 1.0;
  if (VyrIsMissing({param, GetFactory()})) return 0;
  VyrTopoParamData& data = Write(param);
  if (VyrIsMissing({data.edge, data.curveA})) return 0;
  VyrCrvParam ends[2];
  data.edge->GetEndParams(ends[0], ends[1]);
  const double tolerance = GetFactory()->GetTolerance().GetSmallLength();
  const double from = data.paramA.GetParam(), to = from + dt;
  // The end parameters may come in either order, while the bounds need the lower one first.
  const double low = std::min(ends[0], ends[1]).GetParam(), high = std::max(ends[0], ends[1]).GetParam();
  if (to < low - tolerance || to > high + tolerance) {
    outOfDomain = true;
    // For a tiny step the quotient would say little, so the part is set to 0.
    ratio = std::abs(dt) <= tolerance ? 0.0 : GetPartWithin(from, dt, low, high);
    return 1;
  }
  PlaceOnEdge(data, data.edge, VyrCrvParam(to, data.curveA));
  VyrVertex* vertices[2] = {};
  data.edge->GetVertices(vertices[0], vertices[1]);
  // Ends and vertices are matched by position. On an edge so short that both ends are within
  // tolerance, the first one wins.
  for (int end : {0, 1}) {
    if (landed || std::abs(to - ends[end].GetParam()) >= tolerance) continue;
    data.vertex = vertices[end];
    landed = true;
  }
  return 1;
}

int VyrTopoEvalKro::PerturbParam(VyrTopoParam* param) {
  if (VyrIsMissing({param})) return 0;
  VyrTopoParamData& data = Write(param);
  // A vertex has no room to move in, which counts as success.
  if (data.vertex) return 1;
  // Tested before the face, since an edge place usually has a face too and must slide along its
  // edge, not leave it.
  if (data.edge) {
    const VyrCrvLimits limits = data.edge->GetLimits();
    const double t = MoveTowardsFarEnd(data.paramA.GetParam(), limits.GetLow().GetParam(), limits.GetHigh().GetParam());
    PlaceOnEdge(data, data.edge, VyrCrvParam(t, data.curveA));
    return 1;
  }
  if (VyrIsMissing({data.face})) return 0;
  VyrSurLimits limits;
  data.face->GetParamLimits(limits);
  double lowU, lowV, highU, highV;
  limits.GetExtremities(lowU, lowV, highU, highV);
  // Both parameters move, by a thousandth of the distance to their farther limit. The limits are
  // those of the parameters, so trimming is not looked at.
  data.surParam.SetParams(MoveTowardsFarEnd(data.surParam.GetU(), lowU, highU),
                          MoveTowardsFarEnd(data.surParam.GetV(), lowV, highV));
  return 1;
}

int VyrTopoEvalKro::EvalPoint(const VyrTopoParam* param, VyrMathPoint& point, VyrCell*& cell) {
  if (VyrIsMissing({param})) return 0;
  const VyrTopoParamData& data = Read(param);
  if (data.vertex) {
    // A vertex without a point fails at once, even if an edge or a face is known for the place.
    if (VyrIsMissing({data.vertex->GetPoint()})) return 0;
    point = data.vertex->GetMathPoint();
    cell = data.vertex;
  } else if (data.edge && data.curveA) {
    point = data.curveA->EvalPoint(data.paramA);
    cell = data.edge;
  } else if (data.face && data.surface) {
    point = data.surface->EvalPoint(data.surParam);
    cell = data.face;
  } else {
    return 0;
  }
  return 1;
}

int VyrTopoEvalKro::EvalCurve(const VyrTopoParam* param, VyrCrvEvalCommand command, VyrCrvEvalLocal& result) {
  // Looks at the curve, not at the dimension, so a place that landed on a vertex can still give
  // the derivatives of its edge.
  if (VyrIsMissing({param}) || !Read(param).curveA) return 0;
  Read(param).curveA->Eval(Read(param).paramA, command, result);
  return 1;
}

int VyrTopoEvalKro::EvalPCurveDerivatives(const VyrTopoParam* param, VyrCrvEvalCommand command, VyrSurParam& uv,
                                          VyrMathVector2D& first, VyrMathVector2D& second, VyrMathVector2D& third) {
  // Fails for an edge place for which PlaceOnEdge found no pcurve.
  if (VyrIsMissing({param}) || !Read(param).curveB) return 0;
  Read(param).curveB->EvalUV(Read(param).paramB, command, uv, &first, &second, &third);
  return 1;
}

int VyrTopoEvalKro::EvalSurfaceDerivatives(const VyrTopoParam* param, VyrMathPoint& point, VyrMathVector& du,
                                           VyrMathVector& dv, VyrMathVector& duu, VyrMathVector& duv,
                                           VyrMathVector& dvv) {
  constexpr int kUpToSecond = 11;
  VyrSurEvalLocal result;
  // On failure none of the outputs is touched.
  if (!EvalSurface(param, kUpToSecond, result)) return 0;
  point = result.point;
  du = result.du, dv = result.dv;
  duu = result.duu, duv = result.duv, dvv = result.dvv;
  return 1;
}

int VyrTopoEvalKro::EvalSurface(const VyrTopoParam* param, int command, VyrSurEvalLocal& result) {
  // Works for edge places too, as PlaceOnEdge carries the surface parameters along where there is
  // a pcurve.
  if (VyrIsMissing({param}) || !Read(param).surface) return 0;
  Read(param).surface->Eval(Read(param).surParam, command, result);
  return 1;
}
