/*
 * Holds what the distance code shares about one tessellated cell: places on it, a summary of its
 * normals or tangents, its box and a tree of its elements. Summary, box and tree are made on first
 * demand and kept until they are reset. A place evaluates its own normal or tangent once and uses
 * it to test whether a vector to the other cell fits a nearest point. The summaries of two cells
 * tell, without looking at single places, by how much their directions miss each other at least.
 */
#include "VyrDistanceCellTess.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "VyrBody.h"
#include "VyrDistanceElementsInVoxelTree.h"
#include "VyrDistancePointConverter.h"
#include "VyrDistanceUtilities.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrKronull.h"
#include "VyrMathConstants.h"
#include "VyrMathPlane.h"
#include "VyrPCurve.h"
#include "VyrStatus.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrVertex.h"

namespace {

using PointOnCellTess = VyrDistanceCellTess::PointOnCellTess;
using DirSet = VyrDistanceCellTess::DirSet;

// Between two lines, whatever their senses.
double GetLineAngle(const VyrMathVector& a, const VyrMathVector& b) {
  const double angle = a.GetAngleTo(b);
  // Turning a line round does not change it: 170 degrees count as 10.
  return std::min(angle, VyrPI - angle);
}

int GetSign(double value) {
  return (value > 0) - (value < 0);
}

// Between the directions of two cells that face each other; a tangent then is square to a normal.
double GetSeparation(const DirSet& a, const DirSet& b, double limit) {
  const double most = VyrPIBY2 - limit;
  // Zero means that nothing can be excluded. Two tangents always have a common perpendicular, so
  // they never keep two cells from facing each other.
  if (!a.isValid || !b.isValid || (a.isTangent && b.isTangent) || most <= 0) return 0.0;
  double separation = 0.0;
  if (a.coneAngle < most && b.coneAngle < most) {
    const double angle = GetLineAngle(a.axis, b.axis);
    // Normals should be parallel, a tangent and a normal square. Two normal axes 60 degrees apart
    // with cones of 10 and 15 degrees leave at least 35; a tangent 30 degrees from a normal has a
    // gap of 60.
    const double gap = a.isTangent == b.isTangent ? angle : VyrPIBY2 - angle;
    separation = std::max(0.0, gap - a.coneAngle - b.coneAngle);
  }
  const DirSet* const orders[2][2] = {{&a, &b}, {&b, &a}};
  for (const auto& [banded, other] : orders) {
    if (separation >= most) break;
    if (!banded->hasSecondAxis || banded->bandAngle >= most || other->coneAngle >= most || other->isTangent) continue;
    // The directions of the banded cell lie near the plane square to its second axis, and the
    // height is the angle of the other axis above that plane. An axis along the second axis has
    // height 90 degrees; a band of 5 and a cone of 10 leave 75.
    const double height = VyrPIBY2 - GetLineAngle(banded->secondAxis, other->axis);
    separation = std::max(separation, height - banded->bandAngle - other->coneAngle);
  }
  return separation;
}

}  // namespace

// Like the two setters below, this starts from an empty place, so that a direction evaluated for
// an earlier place cannot survive.
void PointOnCellTess::SetOnVertex(VyrVertex* vertex, const VyrMathPoint& at) {
  *this = {};
  cell = vertex;
  point = at;
  kind = OnVertex;
}

void PointOnCellTess::SetOnEdge(VyrEdge* edge, const VyrCrvParam& param, const VyrMathPoint& at, bool isValid,
                                bool isAtEnd) {
  *this = {};
  cell = edge;
  crvParam = param;
  point = at;
  paramIsValid = isValid;
  onBoundary = isAtEnd;
  kind = OnEdge;
}

void PointOnCellTess::SetOnFace(VyrFace* face, const VyrSurParam& param, const VyrMathPoint& at, bool isValid,
                                bool isOnBorder) {
  *this = {};
  cell = face;
  surParam = param;
  point = at;
  paramIsValid = isValid;
  onBoundary = isOnBorder;
  kind = OnFace;
}

void PointOnCellTess::SetOrthogonalityDirection(const VyrMathVector* given) {
  // Null only clears the flag; the old vector stays but is no longer read.
  hasOrthogonalityDirection = given != nullptr;
  if (given) orthogonalityDirection = *given;
}

bool PointOnCellTess::EvalDirection(VyrMathDirection& answer) {
  // Only a success is kept, a failure is tried again at the next call. Once evaluated, the
  // direction no longer follows changes of the parameters.
  if (!directionIsEvaluated) {
    VyrMathVector vector;
    if (kind == OnFace && paramIsValid) {
      if (!static_cast<VyrFace*>(cell)->GetSurface()->EvalNormal(surParam, vector)) return false;
    } else if (kind == OnEdge) {
      static_cast<VyrEdge*>(cell)->GetTangent(crvParam, vector);
    } else {
      return false;
    }
    direction = vector;
    directionIsEvaluated = true;
  }
  answer = direction;
  return true;
}

bool PointOnCellTess::IsOrthogonal(const VyrMathVector& vector, double angleTolerance, bool skipsInterior) {
  // True also means that there is nothing to object to: a vertex accepts any vector, and on
  // request so does a place inside its cell.
  if (kind == OnVertex || (skipsInterior && !onBoundary)) return true;
  VyrMathDirection own;
  if (kind == OnFace) {
    // A face whose normal cannot be evaluated is not excluded, whereas an edge without a tangent
    // is refused below.
    if (!EvalDirection(own) || GetLineAngle(own, vector) < angleTolerance) return true;
    return hasOrthogonalityDirection && GetLineAngle(orthogonalityDirection, vector) < angleTolerance;
  }
  if (kind != OnEdge || !EvalDirection(own)) return false;
  const auto isSquare = [&](const VyrMathVector& other) {
    // With a tolerance of 1 degree, a vector at 89.5 degrees to the tangent passes and one at 88
    // does not.
    return std::abs(own.GetAngleTo(other) - VyrPIBY2) < angleTolerance;
  };
  return isSquare(vector) || (hasOrthogonalityDirection && isSquare(orthogonalityDirection));
}

bool PointOnCellTess::IsSignChanging(PointOnCellTess& a, PointOnCellTess& b, const VyrMathVector& fromA,
                                     const VyrMathVector& fromB) {
  if (a.kind != b.kind) VyrFatalError("AssertionFailed:_CellType == iOther._CellType");
  VyrMathDirection directionA, directionB;
  if (a.kind == OnFace) {
    if (!a.EvalDirection(directionA) || !b.EvalDirection(directionB)) return true;
    // Each cross product tells to which side the vector leans off the normal. If the two lean to
    // opposite sides the product is negative, so somewhere between both places the vector may run
    // along the normal.
    return (fromB ^ directionB) * (fromA ^ directionA) < 0;
  }
  if (a.kind != OnEdge || !a.EvalDirection(directionA) || !b.EvalDirection(directionB)) return false;
  // Angles of 80 and 100 degrees give signs -1 and 1, which is a change. Exactly 90 gives 0 and so
  // differs from both.
  return GetSign(directionA.GetAngleTo(fromA) - VyrPIBY2) != GetSign(directionB.GetAngleTo(fromB) - VyrPIBY2);
}

bool PointOnCellTess::IsBisecting(PointOnCellTess& a, PointOnCellTess& b, const VyrMathVector& fromA,
                                  const VyrMathVector& fromB, double angleTolerance) {
  VyrMathDirection directionA, directionB;
  if ((a.kind != OnEdge && a.kind != OnFace) || !a.EvalDirection(directionA) || !b.EvalDirection(directionB)) {
    return true;
  }
  const VyrMathDirection mean = directionA + directionB, meanVector = fromA + fromB;
  // A normal may look away from the other cell.
  const double lean = GetLineAngle(mean, meanVector);
  // If the mean direction is 5 degrees from that of a, the mean vector 2 degrees from its own, and
  // the tolerance is 1, then faces pass with a lean below 8 degrees and edges with one above 82.
  return mean.GetAngleTo(directionA) + meanVector.GetAngleTo(fromA) + angleTolerance >
         (a.kind == OnEdge ? VyrPIBY2 - lean : lean);
}

bool PointOnCellTess::IsProjectable(const VyrMathBox& box, double tolerance, VyrBody* body) {
  VyrMathDirection tangent;
  if (kind != OnEdge || !EvalDirection(tangent)) return true;
  auto* const edge = static_cast<VyrEdge*>(cell);
  VyrListPtrVyrCell bounded;
  edge->GetBoundedCells(body, bounded);
  for (VyrCell* const upper : bounded) {
    if (upper->GetDimension() == 3 && !box.IsContaining(point, tolerance)) return false;
    if (upper->GetDimension() != 2) continue;
    const auto* const face = static_cast<VyrFace*>(upper);
    const short side = edge->GetSideInFace(face);
    const VyrPCurve* const line = edge->GetPCurve(face);
    VyrMathVector normal;
    // Only a side of 1 or -1 tells where the face lies from the edge. Other sides, a missing curve
    // in the face or a missing normal leave this face without a say.
    if (std::abs(side) != 1 || !line ||
        !face->EvalNormal(line->EvalSurParam(edge->GetCurve()->ConvertParam(crvParam, line)), normal)) {
      continue;
    }
    // Normal and tangent span a direction square to the edge within the face, and the sign of the
    // side turns it inwards. For a box beyond the plane through the point, a step into the face
    // comes nearer than the edge itself.
    const VyrMathDirection intoFace = (normal ^ tangent) * side;
    if (VyrDistanceUtilities::IsBoxBeyondPlane(box, VyrMathPlane(point, intoFace), tolerance)) return false;
  }
  return true;
}

bool VyrDistancePointConverter::Convert(VyrDistanceTessElement& element, const VyrMathPoint& point,
                                        const double params[2], PointOnCellTess& place) {
  point_ = point;
  params_[0] = params[0], params_[1] = params[1];
  // Accept leads to the visit method for the kind of element, which reads the point and parameters
  // stored above and fills the stored place. On failure the place of the caller stays as it was.
  if (element.Accept(*this) != S_OK) return false;
  place = place_;
  return true;
}

VyrDistanceCellTess::VyrDistanceCellTess(VyrBody* body, bool allCells, VyrSoftwareConfiguration* configuration)
    : allCells_(allCells), body_(body), configuration_(configuration) {}

VyrDistanceCellTess::~VyrDistanceCellTess() = default;

double VyrDistanceCellTess::GetEffectiveSag() const {
  const double sag = GetSagFactor() * GetSag();
  // A negative limit means that none is set. With factor 2 and sag 0.5 the result is 1, or 0.3 if
  // the elements allow no more than that.
  return maxElementSag_ >= 0 ? std::min(sag, maxElementSag_) : sag;
}

double VyrDistanceCellTess::GetDirSetSeparation(VyrDistanceCellTess& other, double limit) {
  return GetSeparation(GetDirSet(), other.GetDirSet(), limit);
}

double VyrDistanceCellTess::GetDirSetSeparationFromDirection(const VyrMathDirection& direction, bool isTangent,
                                                             double limit) {
  DirSet single;
  single.isValid = true;
  single.isTangent = isTangent;
  single.axis = direction;
  return GetSeparation(GetDirSet(), single, limit);
}

const DirSet& VyrDistanceCellTess::GetDirSet() {
  if (!dirSetIsComputed_) {
    // The flag is set first, so a failure is remembered too: the set stays invalid and is not
    // computed again at each call.
    dirSetIsComputed_ = true;
    dirSet_.isTangent = GetDimension() == 1;
    if (CanComputeDirSet()) dirSet_.isValid = ComputeDirSet(dirSet_);
  }
  return dirSet_;
}

bool VyrDistanceCellTess::ComputeDirSet(DirSet& set) {
  const auto vertices = CreateVertexIterator(allCells_);
  if (!vertices) return false;
  std::vector<VyrMathDirection> directions;
  for (vertices->Begin(); !vertices->IsAtEnd(); vertices->Next()) {
    PointOnCellTess place;
    VyrMathDirection direction;
    // The set has to cover the whole cell, so one vertex without a direction makes it useless.
    if (GetVertexPointOnCell(vertices->GetIndex(), place) != S_OK || !place.EvalDirection(direction)) return false;
    directions.push_back(direction);
  }
  if (directions.empty()) return false;

  const VyrMathDirection first = directions.front();
  const auto getWidest = [&](const VyrMathDirection& axis, VyrMathDirection* farthest = nullptr) {
    double widest = 0.0;
    for (const VyrMathDirection& direction : directions) {
      const double angle = axis.GetAngleTo(direction);
      if (angle <= widest) continue;
      widest = angle;
      if (farthest) *farthest = direction;
    }
    return widest;
  };
  VyrMathDirection farthest = first;
  set.axis = first;
  set.coneAngle = getWidest(first, &farthest);
  // A narrow cone is good enough. Near 180 degrees the first and the farthest direction almost
  // cancel out, and neither their sum nor their cross product would give a reliable axis.
  if (set.coneAngle <= GetMaxAngle() || set.coneAngle >= VyrPI - GetMaxAngle()) return true;

  if (GetDimension() == 2) {
    set.hasSecondAxis = true;
    // On a cylinder all normals are square to its axis, which this cross product finds. The band
    // is then close to 0 although the cone is wide.
    set.secondAxis = first ^ farthest;
    for (const VyrMathDirection& direction : directions) {
      set.bandAngle = std::max(set.bandAngle, std::abs(VyrPIBY2 - set.secondAxis.GetAngleTo(direction)));
    }
  }
  const VyrMathDirection middle = first + farthest;
  const double widest = getWidest(middle);
  // Directions fanning out from 0 to 60 degrees need a cone of 60 about the first one, but only 30
  // about the middle. The new axis is taken only if it does narrow the cone.
  if (widest < set.coneAngle) set.axis = middle, set.coneAngle = widest;
  return true;
}

VyrDistanceElementsInVoxelTree* VyrDistanceCellTess::GetVoxelTree() {
  if (voxelTree_) return voxelTree_.get();
  if (!elements_) elements_ = CreateElements(!allCells_);
  if (!elements_) return nullptr;
  voxelTree_ = std::make_unique<VyrDistanceElementsInVoxelTree>(elements_.get());
  // A tree that cannot be filled is dropped while the elements stay, so the next call builds only
  // the tree again.
  if (!voxelTree_->Populate()) voxelTree_ = nullptr;
  return voxelTree_.get();
}

const VyrMathBox& VyrDistanceCellTess::GetBox() {
  if (!boxIsComputed_) {
    box_.SetEmpty();
    ComputeBox(box_);
    boxIsComputed_ = true;
  }
  return box_;
}

void VyrDistanceCellTess::Reset() {
  ClearCache();
  boxState_ = WholeCell;
  if (allCells_) {
    dirSet_ = {};
    dirSetIsComputed_ = false;
  } else {
    DropElements();
  }
  // The box is only marked as out of date; GetBox empties it and computes it when it is next
  // needed.
  boxIsComputed_ = false;
}

void VyrDistanceCellTess::DropElements() {
  // The tree was built on a plain pointer to the elements, so it goes first.
  voxelTree_ = nullptr;
  elements_ = nullptr;
  // The negative value takes the limit out of GetEffectiveSag.
  maxElementSag_ = -1.0;
}
