/*
 * Collects pairs of starting points on two cells and hands them out nearest first as topological
 * parameters. AddInit stores the points with their curve or surface values, and GetInit sorts the
 * list when needed and has the evaluator of that side create the parameters still lacking. These
 * stay in the entry, so asking again returns the same ones. Adding an entry drops the sorted
 * state, after which an index may mean another entry.
 */
#include "VyrDistanceInitList.h"

#include <algorithm>
#include <cmath>

#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrTopoEvalKro.h"
#include "VyrVertex.h"

// Members are initialised in the order of their declaration, so topData_ has to be declared before
// evaluators_, which receive its address.
VyrDistanceInitList::VyrDistanceInitList(VyrGeoFactory* factory, VyrCell* cell1, VyrCell* cell2, double margin,
                                         VyrSoftwareConfiguration* configuration, bool trims)
    : topData_(configuration),
      evaluators_{std::make_unique<VyrTopoEvalKro>(cell1, factory, &topData_, trims),
                  std::make_unique<VyrTopoEvalKro>(cell2, factory, &topData_, trims)},
      margin_(margin) {}

// Defined here, where VyrTopoEvalKro is a complete type, as deleting the evaluators requires.
VyrDistanceInitList::~VyrDistanceInitList() = default;

bool VyrDistanceInitList::AddInit(const VyrMathPoint& point1, const VyrMathPoint& point2, VyrCell* cell1,
                                  VyrCell* cell2, double squaredDistance, const VyrCrvParam* onCurve1,
                                  const VyrCrvParam* onCurve2, const VyrSurParam* onSurface1,
                                  const VyrSurParam* onSurface2) {
  const VyrCrvParam* const onCurves[2] = {onCurve1, onCurve2};
  const VyrSurParam* const onSurfaces[2] = {onSurface1, onSurface2};
  VyrDistanceInit init{.points = {point1, point2}, .cells = {cell1, cell2}, .squaredDistance = squaredDistance};
  for (int side : {0, 1}) {
    const int dimension = init.cells[side]->GetDimension();
    // A vertex has no parameter value to store; GetInit creates its parameter from the cell alone.
    if (dimension == 0) continue;
    const VyrTopoParamData* known = nullptr;
    // An edge needs a curve value and a cell of higher dimension a surface value. If the caller
    // gave none, the evaluator derives it from the point; should that fail, the list is left as it
    // was.
    if (dimension == 1 ? !onCurves[side] : !onSurfaces[side]) {
      init.params[side] = evaluators_[side]->CreateParamFromPoint(init.points[side], 0);
      if (!init.params[side]) return false;
      known = evaluators_[side]->GetParamData(init.params[side]);
    }
    if (dimension == 1) {
      init.curveValues[side] = (known ? known->paramA : *onCurves[side]).GetParam();
    } else {
      (known ? known->surParam : *onSurfaces[side]).GetParams(init.u[side], init.v[side]);
    }
  }
  inits_.push_back(init);
  isSorted_ = false;
  return true;
}

bool VyrDistanceInitList::GetInit(int index, VyrTopoParam*& param1, VyrTopoParam*& param2, double squaredBound) {
  if (index < 0 || index >= Size()) return false;
  if (!isSorted_) {
    std::stable_sort(inits_.begin(), inits_.end(), [](const VyrDistanceInit& a, const VyrDistanceInit& b) {
      return a.squaredDistance < b.squaredDistance;
    });
    isSorted_ = true;
  }
  VyrDistanceInit& init = inits_[index];
  // The margin counts twice, once off this distance and once on the nearest. With margin 0.1 and
  // squared distance 25, least is 4.9: a squaredBound of 24 refuses it since 4.9 * 4.9 is 24.01, a
  // nearest distance of 4.85 lets it pass, and one of 4.7 does not.
  const double least = std::max(0.0, std::sqrt(init.squaredDistance) - margin_);
  if (least * least > squaredBound || least > std::sqrt(inits_.front().squaredDistance) + margin_) return false;
  for (int side : {0, 1}) {
    if (init.params[side]) continue;
    VyrCell* const cell = init.cells[side];
    VyrTopoEvalKro& evaluator = *evaluators_[side];
    const double uv[2] = {init.u[side], init.v[side]};
    switch (cell->GetDimension()) {
      case 0:
        init.params[side] = evaluator.CreateVertexParam(static_cast<VyrVertex*>(cell));
        break;
      case 1:
        init.params[side] = evaluator.CreateEdgeParam(static_cast<VyrEdge*>(cell), init.curveValues[side]);
        break;
      default:
        init.params[side] = evaluator.CreateFaceParam(static_cast<VyrFace*>(cell), uv);
    }
  }
  param1 = init.params[0], param2 = init.params[1];
  return true;
}

// Does not sort, so the index matches that of GetInit only if GetInit has sorted the list since
// the last AddInit. The same holds for GetInitSurParams.
bool VyrDistanceInitList::GetInitCrvParam(int index, VyrDistanceSide side, double& value) const {
  if (index < 0 || index >= Size() || inits_[index].cells[side]->GetDimension() != 1) return false;
  value = inits_[index].curveValues[side];
  return true;
}

bool VyrDistanceInitList::GetInitSurParams(int index, VyrDistanceSide side, double& u, double& v) const {
  if (index < 0 || index >= Size() || inits_[index].cells[side]->GetDimension() != 2) return false;
  u = inits_[index].u[side], v = inits_[index].v[side];
  return true;
}

void VyrDistanceInitList::GetEvaluators(VyrTopoEvalKro*& evaluator1, VyrTopoEvalKro*& evaluator2) const {
  evaluator1 = evaluators_[0].get(), evaluator2 = evaluators_[1].get();
}
