/*
 * Finds a lower bound for the distance between two faces from their geometry alone, without a
 * search. Two independent estimates are made, one for round surfaces about a common axis or centre
 * and one for offsets of a common origin surface, and the larger is returned. An estimate that
 * does not apply gives 0 or less, so it cannot spoil the other.
 */
#include "WallThickness.h"

#include "CellFDM.h"
#include "VyrCylinder.h"
#include "VyrFace.h"
#include "VyrMathConstants.h"
#include "VyrOffsetSurface.h"
#include "VyrPieceTree.h"
#include "VyrSphere.h"
#include "VyrTolerance.h"
#include "VyrTorus.h"

namespace {

// No normal turns farther away from the given one.
double MeasureTurn(VyrPieceTree& surface, const VyrMathVector& normal, int number = VyrPieceTree::kWhole) {
  // A piece that is not smooth is judged by its halves, and one that cannot be split counts as
  // VyrPI, which exceeds the caller's limit. The halves are kept by number, since the recursion
  // may split the tree further.
  if (!surface[number].smooth) {
    if (!surface.Split(number)) return VyrPI;
    const int halves[2] = {surface[number].firstHalf, surface[number].secondHalf};
    return std::max(MeasureTurn(surface, normal, halves[0]), MeasureTurn(surface, normal, halves[1]));
  }
  const VyrPiece& piece = surface[number];
  const VyrMathVector own = piece.middle.d[0] ^ piece.middle.d[1];
  // The angle at the middle plus the turn within the piece bounds the angle anywhere on it: 0.2
  // and 0.1 give at most 0.3.
  return own.GetAngleTo(normal) + piece.turn;
}

// Opposite parts of a surface and its offset, which keep their distance: the offset, else 0. Parts that bend much may
// come nearer elsewhere.
double GetOffsetThickness(CellFDM& face1, CellFDM& face2) {
  constexpr double kMostTurn = VyrPI / 3;
  double offsets[2];
  const VyrSurface* const origin1 =
      VyrOffsetSurface::GetOrigin(static_cast<VyrFace*>(face1.GetCell())->GetSurface(), offsets[0]);
  if (origin1 != VyrOffsetSurface::GetOrigin(static_cast<VyrFace*>(face2.GetCell())->GetSurface(), offsets[1]))
    return 0;
  VyrPieceTree &geometry1 = *face1.GetGeometry().front(), &geometry2 = *face2.GetGeometry().front();
  const VyrGeoRange &range1 = geometry1.GetView().GetRange(), &range2 = geometry2.GetView().GetRange();
  // The ranges must overlap in both directions, or the parts do not lie opposite: [0, 1] and [2,
  // 3] give low 2 and high 1, hence 0.
  for (int k : {0, 1}) {
    const double low = std::max(range1.low[k], range2.low[k]);
    const double high = std::min(range1.high[k], range2.high[k]);
    if (low > high + face1.GetCell()->GetTolerance().GetParametricTolerance()) return 0;
  }
  const double middle[2] = {0.5 * (range1.low[0] + range1.high[0]), 0.5 * (range1.low[1] + range1.high[1])};
  VyrGeoJet jet;
  geometry1.GetView().Eval(middle, 1, jet);
  const VyrMathVector normal = jet.d[0] ^ jet.d[1];
  // Both faces are measured against one normal, taken at the middle of the first, so a bend in
  // either of them counts.
  const bool bends = std::max(MeasureTurn(geometry1, normal), MeasureTurn(geometry2, normal)) > kMostTurn;
  return bends ? 0 : std::abs(offsets[1] - offsets[0]);
}

// Round surfaces about one axis or centre, as the two sides of a pipe are: they are nowhere nearer than their radii
// differ.
double GetPipeThickness(const VyrFace* face1, const VyrFace* face2) {
  constexpr double kSameWay = 1e-12;
  const VyrSurface *const shape1 = face1->GetBasicSurface(), *const shape2 = face2->GetBasicSurface();
  const int type = shape1->GetTypeId();
  if (type != shape2->GetTypeId() || !shape1->IsATypeOf(VyrCanonicalSurface::kTypeId)) return 0;
  const VyrMathAxis &axis1 = static_cast<const VyrCanonicalSurface*>(shape1)->GetAxis(),
                    &axis2 = static_cast<const VyrCanonicalSurface*>(shape2)->GetAxis();
  const VyrMathVector along = axis1.GetThirdDirection(), apart = axis2.GetOrigin() - axis1.GetOrigin();
  const auto differ = [&]<class Shape>(double (Shape::*getRadius)() const) {
    return std::abs((static_cast<const Shape*>(shape1)->*getRadius)() -
                    (static_cast<const Shape*>(shape2)->*getRadius)());
  };
  // Spheres of radii 10 and 7 with centres 1 apart come no nearer than 3 - 1 = 2.
  if (type == VyrSphere::kTypeId) return differ(&VyrSphere::GetRadius) - apart.Norm();
  // Axes in opposite directions pass too, since their cross product also vanishes.
  if ((along ^ axis2.GetThirdDirection()).Norm() > kSameWay) return 0;
  // Only the shift across the axis counts, as sliding a cylinder along its axis leaves the gap
  // unchanged.
  if (type == VyrCylinder::kTypeId) return differ(&VyrCylinder::GetRadius) - (apart ^ along).Norm();
  if (type != VyrTorus::kTypeId) return 0;
  return differ(&VyrTorus::GetMinorRadius) - differ(&VyrTorus::GetMajorRadius) - apart.Norm();
}

}  // namespace

double GetWallThickness(CellFDM& face1, CellFDM& face2) {
  const double pipe = GetPipeThickness(static_cast<VyrFace*>(face1.GetCell()), static_cast<VyrFace*>(face2.GetCell()));
  return std::max(pipe, GetOffsetThickness(face1, face2));
}
