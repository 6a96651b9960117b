/*
 * Refines two points on two bodies until the line between them is perpendicular to both surfaces,
 * with Newton steps in the four surface parameters. FindStart puts the points on faces, then
 * Converge repeats GetStep and moves both feet, changing faces where a step leaves one. Both work
 * on local feet and write the shared feet_ only on success, so a failed run leaves the last good
 * pair. A result nearer than the start is refused, since a large distance is sought.
 */
#include "VyrNewtonConvergeDistanceSurSur.h"

#include "BodyFDM.h"
#include "VyrBody.h"
#include "VyrEquations.h"
#include "VyrFace.h"
#include "VyrFaceLocator.h"
#include "VyrGeoFactory.h"
#include "VyrGeoSearch.h"
#include "VyrGeoViews.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrKronull.h"
#include "VyrSurface.h"
#include "VyrWarnIfAsked.h"
#include "VyrWriteExactedPair.h"

VyrNewtonConvergeDistanceSurSur::VyrNewtonConvergeDistanceSurSur(VyrBody* body1, VyrBody* body2,
                                                                 const VyrMathPoint& point1, const VyrMathPoint& point2,
                                                                 VyrGeoFactory* factory, VyrTopData* topData)
    : VyrTopOperator(factory, topData), feet_{{point1, nullptr, {}}, {point2, nullptr, {}}} {
  VyrBody* const bodies[2] = {body1, body2};
  for (int i : {0, 1}) {
    // Only cells of dimension 2 are gathered, and the casts to VyrFace in the searches below rely
    // on it.
    VyrListPtrVyrCell faces;
    bodies[i] ? bodies[i]->GetAllCells(faces, 2) : VyrKronull();
    skins_[i] = std::make_unique<BodyFDM>(faces);
  }
}

// Defined here, where BodyFDM is a complete type, as the unique_ptr members need that to delete
// it.
VyrNewtonConvergeDistanceSurSur::~VyrNewtonConvergeDistanceSurSur() = default;

void VyrNewtonConvergeDistanceSurSur::GetMathPoints(VyrMathPoint& point1, VyrMathPoint& point2) const {
  point1 = feet_[0].point;
  point2 = feet_[1].point;
}

// Both cells are null until FindStart has succeeded.
void VyrNewtonConvergeDistanceSurSur::GetSupportCells(VyrCell*& cell1, VyrCell*& cell2) const {
  cell1 = feet_[0].face;
  cell2 = feet_[1].face;
}

int VyrNewtonConvergeDistanceSurSur::RunOperator() {
  constexpr int kFailed = 9;
  VyrKroOutput& out = VyrKroOutput::GetOut();
  const std::string line = "-----------------------------------------\n";
  out << line << "Results after exacting :\n" << line;
  if (!FindStart()) {
    out << "Exacting Failed!!\n";
    VyrWarnIfAsked(*this, "TopOpInDistanceMaxWarning_ERR_5019");
    return kFailed;
  }
  VyrWriteExactedPair(out, {feet_[0].point, feet_[1].point}, {feet_[0].face, feet_[1].face});
  // When this fails, the feet found by FindStart remain and the getters still return them.
  if (Converge()) {
    out << "Convergence OK!!\n";
    return 0;
  }
  out << "Convergence Failed!!\n";
  VyrWarnIfAsked(*this, "TopOpInDistanceMaxWarning_ERR_5021");
  return kFailed;
}

// ---- Start

bool VyrNewtonConvergeDistanceSurSur::FindStart() {
  Foot feet[2];
  if (!FindFoot(0, feet_[0].point, feet[0])) return false;
  VyrMathVector normal;
  // Going along the normal of the first face makes the line perpendicular to one surface from the
  // outset. That leaves Newton less to correct than two separate feet would.
  const bool isOpposite =
      feet[0].face->GetSurface()->EvalNormal(feet[0].at, normal) && FindFootAlong(1, feet[0].point, normal, feet[1]);
  // Without a hit along the normal, the second point gets its own foot, and the first foot is then
  // taken anew from there. The order matters, as the last search starts from the result of the one
  // before.
  if (!isOpposite && (!FindFoot(1, feet_[1].point, feet[1]) || !FindFoot(0, feet[1].point, feet[0]))) return false;
  std::copy(feet, feet + 2, feet_);
  return true;
}

bool VyrNewtonConvergeDistanceSurSur::FindFoot(int side, const VyrMathPoint& point, Foot& foot) const {
  // The bound shrinks with each foot found, so the tree leaves out more and more boxes: after a
  // foot at distance 5, a box 6 away is skipped, as 36 is not below 25. On failure the foot passed
  // in is untouched.
  VyrPieceTree from(VyrMakeView(point));
  double least = VyrMathInfinite;
  const VyrMathBox box(point, point);
  const auto isNear = [&](const VyrMathBox& other) { return box.SquareDistanceTo(other) < least * least; };
  skins_[side]->GetTree().Walk(isNear, [&](int i) {
    // The tree counts from 0, GetElem from 1.
    CellFDM& element = *skins_[side]->GetElem(i + 1);
    auto* const face = static_cast<VyrFace*>(element.GetCell());
    VyrGeoPlace place;
    if (!VyrFindNearest(from, *element.GetGeometry().front(), least, place) || place.distance >= least) return;
    const VyrSurParam at(place.b[0], place.b[1], face->GetSurface());
    // A positive position lies beyond the border of the face. Such a face gives no foot, even if
    // its border is near.
    if (VyrLocateInFace(face, at).position > 0) return;
    least = place.distance;
    foot = {place.onB, face, at};
  });
  return least < VyrMathInfinite;
}

bool VyrNewtonConvergeDistanceSurSur::FindFootAlong(int side, const VyrMathPoint& point, const VyrMathVector& direction,
                                                    Foot& foot) const {
  const double reach = 2 * GetFactory()->GetModelSize(), resolution = GetFactory()->GetResolution();
  // The line goes both ways from the point, so the normal may point into the body or out of it.
  // Twice the model size is meant to reach past the other body from either side.
  const VyrMathPoint ends[2] = {point - reach * direction, point + reach * direction};
  double least = VyrMathInfinite;
  const auto isMet = [&](const VyrMathBox& box) { return box.IsIntersecting(ends[0], ends[1]); };
  skins_[side]->GetTree().Walk(isMet, [&](int i) {
    CellFDM& element = *skins_[side]->GetElem(i + 1);
    auto* const face = static_cast<VyrFace*>(element.GetCell());
    VyrPieceTree& surface = *element.GetGeometry().front();
    VyrPieceTree line(VyrMakeViewThrough(point, direction, surface));
    std::vector<VyrGeoPlace> places;
    std::vector<VyrGeoStretch> stretches;
    VyrFindCommon(line, surface, resolution, resolution, places, stretches);
    for (const VyrGeoPlace& place : places) {
      const VyrSurParam at(place.b[0], place.b[1], face->GetSurface());
      const double distance = place.onB.DistanceTo(point);
      // Of several hits the nearest inside a face counts. Stretches where the line runs within the
      // surface are not used.
      if (distance >= least || VyrLocateInFace(face, at).position > 0) continue;
      least = distance;
      foot = {place.onB, face, at};
    }
  });
  return least < VyrMathInfinite;
}

// ---- Convergence

void VyrNewtonConvergeDistanceSurSur::GetStep(const Foot (&feet)[2], double (&step)[4]) const {
  // Solves for the step that makes the line between the feet perpendicular to the four tangents.
  // Row by row the equation is between * tangent = 0. Its derivative has a product of two
  // tangents, negative for parameters of the first surface because between points away from it,
  // and a curvature term where row and column belong to the same surface.
  VyrSurEvalLocal local[2];
  for (int i : {0, 1}) feet[i].face->GetSurface()->Eval(feet[i].at, 1 + 2 + 8, local[i]);
  const VyrMathVector between = local[1].point - local[0].point;
  const VyrMathVector tangents[4] = {local[0].du, local[0].dv, local[1].du, local[1].dv};
  double matrix[16], right[4];
  for (int row = 0; row < 4; ++row) {
    const int side = row / 2;
    const VyrMathVector seconds[3] = {local[side].duu, local[side].duv, local[side].dvv};
    for (int column = 0; column < 4; ++column) {
      double& value = matrix[4 * row + column];
      value = (column < 2 ? -1 : 1) * (tangents[column] * tangents[row]);
      // The sum of the remainders picks the second derivative: 0 for duu, 1 for duv, 2 for dvv.
      // Row 2 with column 3 gives 0 + 1, so duv of the second surface.
      if (column / 2 == side) value += between * seconds[row % 2 + column % 2];
    }
    right[row] = -(between * tangents[row]);
  }
  // Where surfaces run side by side, the shortest of all steps.
  VyrSolveLeast(4, 4, matrix, right, step);
}

bool VyrNewtonConvergeDistanceSurSur::Converge() {
  constexpr int kMostTurns = 100;
  constexpr double kSharpness = 1e-10;
  // Copies, so that feet_ keeps the start for the comparison at the end and for a failed run.
  Foot feet[2] = {feet_[0], feet_[1]};
  double distance = GetDistance();
  for (int turn = 0; turn < kMostTurns; ++turn) {
    double step[4];
    GetStep(feet, step);
    for (int i : {0, 1}) {
      Foot& foot = feet[i];
      VyrSurface* const surface = foot.face->GetSurface();
      const VyrSurParam to(foot.at.GetU() + step[2 * i], foot.at.GetV() + step[2 * i + 1], surface);
      // One test for both parameters, as the sum is not finite if either of them is not.
      if (!std::isfinite(to.GetU() + to.GetV())) return false;
      VyrMathPoint point;
      // Beyond its limits the surface is not evaluated. The tangent plane at the old place is
      // followed instead, and the nearest foot from there may lie on another face.
      if (!surface->GetLimits().IsContaining(to)) {
        DLS(surface, foot.at.GetU(), foot.at.GetV(), to.GetU(), to.GetV(), point);
        if (FindFoot(i, point, foot)) continue;
        VyrWarnIfAsked(*this, "TopOpInDistanceMaxWarning_ERR_5020");
        return false;
      }
      S(surface, to, point);
      // Only a place strictly inside keeps its face. On the border or beyond it the whole body is
      // searched, which lets the foot pass to a neighbour.
      if (VyrLocateInFace(foot.face, to).position == -1) {
        foot = {point, foot.face, to};
      } else if (!FindFoot(i, point, foot)) {
        return false;
      }
    }
    const double now = feet[0].point.DistanceTo(feet[1].point);
    // Settled means that the distance hardly changed in this turn, not that it is large. The tests
    // below sort out the wrong kind of place.
    const bool isThere = std::abs(now - distance) <= kSharpness;
    // The last small steps may lower it a little.
    if (!isThere && !(now > distance - GetFactory()->GetResolution())) return false;
    distance = now;
    if (!isThere) continue;
    // Below the start lies a minimum.
    if (now < GetDistance() - kSharpness) return false;
    std::copy(feet, feet + 2, feet_);
    return true;
  }
  return false;
}

// ---- Surfaces

void VyrNewtonConvergeDistanceSurSur::S(VyrSurface* surface, const VyrSurParam& param, VyrMathPoint& point) {
  // Without a surface the point keeps its old value.
  if (VyrIsMissing({surface})) return;
  point = surface->EvalPoint(param);
}

void VyrNewtonConvergeDistanceSurSur::DS(VyrSurface* surface, const VyrSurParam& param, VyrMathVector& du,
                                         VyrMathVector& dv) {
  if (VyrIsMissing({surface})) return;
  surface->EvalFirstDerivatives(param, du, dv);
}

void VyrNewtonConvergeDistanceSurSur::D2S(VyrSurface* surface, const VyrSurParam& param, VyrMathVector& duu,
                                          VyrMathVector& duv, VyrMathVector& dvv) {
  if (VyrIsMissing({surface})) return;
  VyrSurEvalLocal local;
  surface->Eval(param, 8, local);
  duu = local.duu;
  duv = local.duv;
  dvv = local.dvv;
}

void VyrNewtonConvergeDistanceSurSur::DLS(VyrSurface* surface, double u, double v, double toU, double toV,
                                          VyrMathPoint& point) {
  if (VyrIsMissing({surface})) return;
  VyrMathVector du, dv;
  const VyrSurParam at(u, v, surface);
  surface->EvalFirstDerivatives(at, du, dv);
  // First-order continuation: only the place at u, v is evaluated, so the target may lie outside
  // the limits. From u = 1 to 1.5 it adds half of du.
  point = surface->EvalPoint(at) + du * (toU - u) + dv * (toV - v);
}
