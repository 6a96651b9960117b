/*
 * Climbs from a given pair of points to a local maximum of the distance between a point of the
 * second body and its perpendicular foot on the first. RunOperator puts the start on the bodies,
 * then Climb moves the second point over faces and along edges. Trial points go through Try, which
 * keeps only a gain, so the best distance never falls during the climb. The getters give the
 * result and are meant to be called after RunOperator.
 */
#include "VyrNewtonConvergeDistanceMax.h"

#include <algorithm>
#include <cmath>

#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrFaceLocator.h"
#include "VyrGeoFactory.h"
#include "VyrMathConstants.h"
#include "VyrPerpendicularFeet.h"
#include "VyrSurface.h"
#include "VyrWarnIfAsked.h"
#include "VyrWriteExactedPair.h"

namespace {

// Of the body's size: about what the points of a mesh leave between them.
constexpr double kFirstStep = 1.0 / 25;

}  // namespace

VyrNewtonConvergeDistanceMax::VyrNewtonConvergeDistanceMax(VyrBody* body1, VyrBody* body2, const VyrMathPoint& point1,
                                                           const VyrMathPoint& point2, VyrGeoFactory* factory,
                                                           VyrTopData* topData)
    : VyrTopOperator(factory, topData),
      bodies_{body1, body2},
      bestPoints_{point1, point2},
      bestDistance_(point1.DistanceTo(point2)) {}

int VyrNewtonConvergeDistanceMax::RunOperator() {
  VyrKroOutput& out = VyrKroOutput::GetOut();
  const std::string line = "-----------------------------------------\n";
  const std::string doubleLine = "======================================================\n";
  out << doubleLine << "---> InitNewton \n" << line << "Results after exacting (InitNewton):\n" << line;
  const VyrPerpendicularFeet feet(bodies_[0]), places(bodies_[1]);
  const std::vector<VyrPerpendicularFoot> starts = places.FindAt(bestPoints_[1]);
  const VyrPerpendicularFoot foot = feet.Find(bestPoints_[1]);
  // The second point must lie on a face of its body and have a foot on the first body. The first
  // point given plays no part in this.
  if (starts.empty() || !foot.face) {
    out << "InitNewton Exacting Failed!!\n";
    VyrWarnIfAsked(*this, "TopOpInDistanceMaxWarning_ERR_5019");
    return 1;
  }
  // Only the first point is replaced. The distance must be reset with it, as the one between the
  // points given may be larger and would make Try refuse real gains.
  bestPoints_[0] = foot.point;
  bestCells_[0] = foot.face, bestCells_[1] = starts.front().face;
  bestDistance_ = foot.distance;
  VyrWriteExactedPair(out, bestPoints_, {foot.face, starts.front().face});
  out << doubleLine << "---> Converge \n";
  const int status = Climb(feet, places);
  out << (status == 0 ? "Convergence OK!!\n" : "Convergence Failed!!\n");
  return status;
}

int VyrNewtonConvergeDistanceMax::Climb(const VyrPerpendicularFeet& feet, const VyrPerpendicularFeet& places) {
  constexpr int kMostFaces = 100;
  VyrMathBox box;
  bodies_[1]->GetBoundingBox(box);
  const double step = kFirstStep * box.GetSize().Norm(), least = GetFactory()->GetTolerance().GetSmallLength();
  VyrListPtrVyrFace tried;  // from where the point is now
  for (int i = 0; i < kMostFaces; ++i) {
    const std::vector<VyrPerpendicularFoot> around = places.FindAt(bestPoints_[1]);
    if (around.empty()) {
      VyrWarnIfAsked(*this, "TopOpInDistanceMaxWarning_ERR_5020");
      return 1;
    }
    // Takes one face not yet tried from this place. On a border several faces hold the point, and
    // the way up may lead into just one of them.
    const auto next =
        std::find_if(around.begin(), around.end(), [&](const auto& place) { return tried.AppendIfAbsent(place.face); });
    // No face around leads higher, so this is a local maximum.
    if (next == around.end()) return 0;
    VyrSurParam at = next->at;
    double before = bestDistance_;
    ClimbInFace(feet, next->face, at, step);
    // After a gain the other faces are worth another try from the new place. This one was just
    // climbed until its step ran out, so it stays in the list.
    if (bestDistance_ > before + least) tried = {next->face};
    before = bestDistance_;
    // ClimbInFace has moved the parameters on, and a climb that ended at the border may go on
    // along the edge.
    const VyrFacePlace place = VyrLocateInFace(next->face, at);
    if (place.edge) ClimbAlongEdge(feet, place.edge, place.onEdge, step);
    if (bestDistance_ > before + least) tried.RemoveAll();
  }
  VyrWarnIfAsked(*this, "TopOpInDistanceMaxWarning_ERR_5021");
  return 1;
}

bool VyrNewtonConvergeDistanceMax::Try(const VyrPerpendicularFeet& feet, const VyrMathPoint& point) {
  const VyrPerpendicularFoot foot = feet.Find(point);
  // Written as a negated comparison so that a distance that is not a number is refused too. The
  // second support cell is left to the caller, which knows whether it moves on a face or an edge.
  if (!foot.face || !(foot.distance > bestDistance_)) return false;
  bestPoints_[0] = foot.point, bestPoints_[1] = point;
  bestCells_[0] = foot.face;
  bestDistance_ = foot.distance;
  return true;
}

void VyrNewtonConvergeDistanceMax::ClimbInFace(const VyrPerpendicularFeet& feet, VyrFace* face, VyrSurParam& at,
                                               double step) {
  // Few ways lead on where the foot is on the border of the first body. Turned by this, they spread evenly.
  constexpr double kTurn = 0.381966 * Vyr2PI;
  const double least = GetFactory()->GetTolerance().GetParametricTolerance();
  const double smallLength = GetFactory()->GetTolerance().GetSmallLength();
  // A gain keeps the direction and doubles the step, a miss turns by about 137.5 degrees and takes
  // 3% off. Some 23 misses in a row halve the step, so many directions are tried before it gets
  // small.
  for (double angle = 0; step > least;) {
    const VyrSurParam next(at.GetU() + step * std::cos(angle), at.GetV() + step * std::sin(angle), at.GetReference());
    // Within the resolution a place beyond the border would count.
    if (VyrLocateInFace(face, next, smallLength).position <= 0 && Try(feet, face->GetSurface()->EvalPoint(next))) {
      at = next;
      bestCells_[1] = face;
      step *= 2;
    } else {
      angle += kTurn;
      step *= 0.97;
    }
  }
}

void VyrNewtonConvergeDistanceMax::ClimbAlongEdge(const VyrPerpendicularFeet& feet, VyrEdge* edge, VyrCrvParam at,
                                                  double step) {
  const VyrCrvLimits limits = edge->GetLimits();
  const double least = GetFactory()->GetTolerance().GetParametricTolerance();
  for (double way = step; std::abs(way) > least;) {
    VyrCrvParam next = at;
    // A step past the end is tried at the end itself. Once there, the same point brings no gain,
    // and the search turns round.
    next.SetParam(std::clamp(at.GetParam() + way, limits.GetLow().GetParam(), limits.GetHigh().GetParam()));
    if (Try(feet, edge->GetCurve()->EvalPoint(next))) {
      at = next;
      bestCells_[1] = edge;
    } else {
      // Both directions are tried before the step is halved: 0.8, -0.8, 0.4, -0.4 and so on. After
      // a gain it goes on with the same step.
      way = way > 0 ? -way : -way / 2;
    }
  }
}

void VyrNewtonConvergeDistanceMax::GetMathPoints(VyrMathPoint& point1, VyrMathPoint& point2) const {
  point1 = bestPoints_[0], point2 = bestPoints_[1];
}

// The second cell is an edge when the last gain came from ClimbAlongEdge, otherwise a face.
void VyrNewtonConvergeDistanceMax::GetSupportCells(VyrCell*& cell1, VyrCell*& cell2) const {
  cell1 = bestCells_[0], cell2 = bestCells_[1];
}
