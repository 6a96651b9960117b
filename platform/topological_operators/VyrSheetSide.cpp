/*
 * Tells on which side of open shells a group of cells lies by testing a few of its places against
 * each shell. For each place a walk through the shell's face tree looks for the nearest point on
 * faces and edges, and the sign of the height over the normal there gives the side. All places
 * must agree for a shell to count, and all shells that count must agree for an answer.
 */
#include "VyrSheetSide.h"

#include <algorithm>
#include <array>

#include "VyrCurveFoot.h"
#include "VyrDistanceMinPtSur.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrFaceLocator.h"
#include "VyrFaceTree.h"
#include "VyrMathBox.h"
#include "VyrMathConstants.h"
#include "VyrPackSide.h"
#include "VyrShell.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrVertex.h"

namespace {
// The nearest place of a shell seen from a point.
class NearestPlace {
public:
  // The distance starts at infinity and shrinks during the walk, so boxes visited later are passed
  // over more readily. The resolution is added so that places as near as the best one are still
  // seen, since they may contradict its side.
  NearestPlace(const VyrShell& shell, const VyrMathPoint& point)
      : shell_(shell), point_(point), resolution_(shell.GetTolerance().GetResolution()) {
    const std::shared_ptr<const VyrFaceTree> faces = VyrFaceTree::Get(shell);
    const auto isNear = [&](const VyrMathBox& box) { return box.DistanceTo(point_) <= distance_ + resolution_; };
    faces->GetTree().Walk(isNear, [&](int i) { LookAt(faces->GetFace(i)); });
  }
  // 0 for a place on a free border or a point on the shell.
  short GetSide() const { return distance_ > resolution_ ? side_ : 0; }

private:
  // Feet on the surface count only where the locator answers -1 for the face; the border is
  // covered by looking at each edge afterwards, with normals from both sides.
  void LookAt(VyrFace* face) {
    VyrDistanceMinPtSur feet(face->GetFactory(), nullptr, point_, face->GetSurface());
    VyrSurLimits limits;
    face->GetParamLimits(limits);
    feet.SetLimits(limits);
    feet.Run();
    for (feet.BeginningPoint(); feet.NextPoint();) {
      const VyrSurParam at = feet.GetSurParam();
      if (VyrLocateInFace(face, at).position == -1) Take(face->GetSurface()->EvalPoint(at), GetNormal(face, at));
    }
    VyrListPtrVyrCell edges;
    face->GetAllCells(edges, 1);
    for (const VyrCell* const edge : edges) LookAt(static_cast<const VyrEdge*>(edge));
  }

  // A sharp edge has the sides of the two faces between which it lies.
  void LookAt(const VyrEdge* edge) {
    const VyrEdgeCurve* const curve = edge->GetCurve();
    const VyrCrvLimits range = edge->GetLimits();
    const double foot = VyrFindNearest(VyrGetEvaluator(*curve), point_,
                                       VyrGetKnots(*curve, range.GetLow().GetParam(), range.GetHigh().GetParam()));
    const VyrMathPoint place = curve->EvalPoint(VyrCrvParam(foot, curve));
    VyrListPtrVyrCell beside;
    edge->GetBoundedCells(&shell_, beside);
    // The normals of the faces beside the edge are added up, so a point near a sharp edge is
    // judged by both. With a single face the sum stays zero, which makes the height zero and the
    // side 0: that is how a free border yields no side.
    VyrMathVector normal;
    for (VyrCell* const cell : beside) {
      auto* const face = static_cast<VyrFace*>(cell);
      VyrSurParam at;
      if (beside.Size() > 1 && face->GetSurface()->GetParam(place, at)) normal += GetNormal(face, at);
    }
    Take(place, normal);
  }

  // The normal is turned by the sense that the face has in the shell, so that all faces speak of
  // the same side. Where none can be evaluated the zero vector leads to side 0.
  VyrMathVector GetNormal(const VyrFace* face, const VyrSurParam& at) const {
    short sense = 1;
    VyrMathVector normal;
    shell_.GetPosition(face, &sense);
    return face->EvalNormal(at, normal) ? normal * sense : VyrMathVector();
  }

  // A clearly nearer place replaces the side; one equally near within the resolution must confirm
  // it, or the side becomes 0. With resolution 0.001 and side -1 at distance 5, a place at 5.0005
  // with side 1 gives 0, and only a place nearer than 4.999 can set a side again.
  void Take(const VyrMathPoint& place, const VyrMathVector& normal) {
    const double distance = place.DistanceTo(point_), height = (point_ - place) * normal;
    if (distance > distance_ + resolution_) return;
    const short side = height > 0 ? -1 : height < 0 ? 1 : 0;
    side_ = distance < distance_ - resolution_ || side == side_ ? side : 0;
    distance_ = std::min(distance, distance_);
  }

  const VyrShell& shell_;
  const VyrMathPoint point_;
  const double resolution_;
  double distance_ = VyrMathInfinite;
  short side_ = 0;
};

// The outermost corners along the model axes, and a place inside: what reaches beyond a sheet has one of them there.
std::vector<VyrMathPoint> GetPlaces(const VyrListPtrVyrCell& cells) {
  // The list must not be empty, for its first cell, number 1, is read below. Cells without
  // vertices add no corners, and then only the inner place is left.
  std::vector<VyrMathPoint> corners;
  for (const VyrCell* const cell : cells) {
    VyrListPtrVyrCell vertices;
    cell->GetAllCells(vertices, 0);
    for (const VyrCell* const vertex : vertices) {
      corners.push_back(static_cast<const VyrVertex*>(vertex)->GetMathPoint());
    }
  }
  std::vector<VyrMathPoint> places;
  for (const VyrMathVector& axis : {VyrMathVector(1, 0, 0), VyrMathVector(0, 1, 0), VyrMathVector(0, 0, 1)}) {
    if (corners.empty()) break;
    const auto [low, high] = std::ranges::minmax_element(
        corners, [&](const VyrMathPoint& a, const VyrMathPoint& b) { return (a - b) * axis < 0; });
    places.insert(places.end(), {*low, *high});
  }
  VyrSurParam inner;
  const bool hasPlace = cells[1]->GetDimension() == 1 || static_cast<VyrFace*>(cells[1])->GetInnerParam(inner);
  if (hasPlace) places.push_back(cells[1]->GetRepresentativePoint());
  return places;
}
}  // namespace

short VyrFindSideOfSheets(const VyrListPtrVyrShell& sheets, const VyrListPtrVyrCell& cells) {
  const std::vector<VyrMathPoint> places = GetPlaces(cells);
  short side = VyrPackSide::kNoSide;
  for (const VyrShell* const sheet : sheets) {
    short here = 0;
    for (const VyrMathPoint& place : places) {
      const short there = NearestPlace(*sheet, place).GetSide();
      // One place without a side, or on the other side than those before, rules this shell out;
      // the shell is then skipped and does not spoil the answer of the others.
      if (there == 0 || there == -here) {
        here = 0;
        break;
      }
      here = there;
    }
    if (here == 0) continue;
    // Before any shell has counted, side is kNoSide, whose negative is never 1 or -1, so the first
    // shell that counts cannot conflict with it.
    if (here == -side) return VyrPackSide::kNoSide;
    side = here;
  }
  return side;
}
