/*
 * Intersects a curve, input 0, with a surface, input 1. Solve searches both piece trees for common
 * places and stretches. MayMeet is a cheaper question to the same surface tree, and SetCurve
 * exchanges only input 0, so that one surface can be tried against many curves.
 */
#include "VyrIntersectionCrvSur.h"

#include "VyrCurve.h"
#include "VyrMakeOperator.h"
#include "VyrSurface.h"

VyrIntersectionCrvSur::VyrIntersectionCrvSur(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                             VyrCurve* curve, VyrSurface* surface)
    : VyrGeoSolutions(factory, configuration) {
  AddInput(curve);
  AddInput(surface);
}

void VyrIntersectionCrvSur::SetCurve(VyrCurve* curve, const VyrCrvLimits& limits) {
  ReplaceInput(0, curve);
  SetLimits(limits);
}

// Pieces of the surface that are larger than the box are halved.
bool VyrIntersectionCrvSur::MayMeet(const VyrMathBox& box) {
  VyrPieceTree& tree = GetTree(1);
  const double size = box.GetSize().SquareNorm(), room = std::max(tolerance_, GetResolution());
  // Indices of pieces still to be looked at, starting with the whole surface; the list empties
  // without an answer only when every piece was ruled out.
  std::vector<int> open{VyrPieceTree::kWhole};
  while (!open.empty()) {
    const int at = open.back();
    open.pop_back();
    if (!tree[at].box.IsIntersecting(box, 2 * room)) continue;
    // True is no proof of a meeting: it comes as soon as a near piece is no larger than the box or
    // cannot be halved. Squared diagonals are compared, so a piece of diagonal 4 against a box of
    // 1 gives 16 against 1 and is split.
    if (tree[at].box.GetSize().SquareNorm() <= size || !tree.Split(at)) return true;
    open.push_back(tree[at].firstHalf);
    open.push_back(tree[at].secondHalf);
  }
  return false;
}

void VyrIntersectionCrvSur::Solve() {
  std::vector<VyrGeoPlace> places;
  std::vector<VyrGeoStretch> stretches;
  VyrFindCommon(GetTree(0), GetTree(1), tolerance_, GetResolution(), places, stretches);
  AddPlaces(places, 0, 1);
  AddStretches(stretches, 0, 1);
}

VyrIntersectionCrvSur* VyrCreateIntersection(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                             VyrCurve* curve, VyrSurface* surface, VyrSkillValue skill) {
  return VyrMakeOperator<VyrIntersectionCrvSur>(skill, {curve, surface}, factory, configuration, curve, surface);
}
