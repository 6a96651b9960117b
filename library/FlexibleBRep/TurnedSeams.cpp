/*
 * Finds the seam edges of a moved wall that must turn about its axis to meet the rim of another
 * hole. SeamTurner collects edges between two moved faces on one surface, then looks at each end
 * for an edge between two faces that stay. The surfaces of those two faces are intersected with
 * the moved cylinder, and the point found gives the angle to add to the motion of the wall. That
 * motion then spreads to seams that share an end. A contradiction or a missing meeting point gives
 * up the whole answer.
 */
#include "TurnedSeams.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <optional>

#include "TopologicalBasic.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCylinder.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIntersectionTriSur.h"
#include "VyrMathConstants.h"
#include "VyrMathLine.h"
#include "VyrTopHealUtilities.h"
#include "VyrVertex.h"

namespace {
// Serves one run: the seams and the turned flag gather in the object. It keeps references to the
// body and the moved set, so both must outlive it.
class SeamTurner {
public:
  SeamTurner(VyrBody& body, VyrSoftwareConfiguration* configuration, const VyrFlexibleSet<VyrFace>& moved)
      : body_(body), configuration_(configuration), moved_(moved), factory_(*body.GetFactory()) {}

  std::vector<VyrFlexibleSet<VyrEdge>> Run() {
    FindSeams();
    for (Seam& seam : seams_) {
      for (VyrVertex* const end : {seam.edge->GetStartVertex(), seam.edge->GetEndVertex()}) {
        // One failed end drops the motions found so far, so the caller gets either a consistent
        // set of seams or none.
        if (!TurnToRim(seam, *end)) return {};
      }
    }
    // A line that goes on in another wall of the hole stays one line.
    for (bool hasGrown = true; hasGrown;) {
      hasGrown = false;
      for (Seam& seam : seams_) {
        // Each round gives a motion to at least one more seam or ends the loop. In a chain a, b, c
        // where only c has met a rim, the motion may need two rounds to reach a.
        if (seam.motion) continue;
        const auto isNext = [&](const Seam& other) { return other.motion && HaveCommonEnd(*other.edge, *seam.edge); };
        const auto next = std::ranges::find_if(seams_, isNext);
        if (next != seams_.end()) seam.motion = next->motion, hasGrown = true;
      }
    }
    std::vector<VyrFlexibleSet<VyrEdge>> turned;
    // Motions may have been found that turn by less than the resolution. Then the seams can go
    // with the wall, and no list is needed.
    if (!isAnyTurned_) return turned;
    for (const Seam& seam : seams_) {
      if (seam.motion) turned.push_back({{seam.edge}, *seam.motion, {}});
    }
    return turned;
  }

private:
  struct Seam {
    VyrEdge* edge;
    VyrSurface* wall;
    // Empty until a rim or a neighbouring seam settles it. It holds the motion of the wall and the
    // turn together, not the turn alone.
    std::optional<VyrMathTransformation> motion;
  };

  static bool HaveCommonEnd(const VyrEdge& a, const VyrEdge& b) {
    const auto isEndOfB = [&](const VyrVertex* end) { return end == b.GetStartVertex() || end == b.GetEndVertex(); };
    return isEndOfB(a.GetStartVertex()) || isEndOfB(a.GetEndVertex());
  }

  void FindSeams() {
    for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(&body_)) {
      VyrListPtrVyrFace faces;
      TopologicalBasic::GetBnddFaces(edge, &body_, faces);
      // An edge on a free border, or with one face that stays, is no seam: both faces must move
      // for the edge to be free to turn.
      if (faces.Size() != 2 || !moved_.cells.Locate(faces[1]) || !moved_.cells.Locate(faces[2])) continue;
      VyrSurface* const wall = faces[1]->GetSurface();
      if (wall->IsSameSurface(faces[2]->GetSurface())) seams_.push_back({edge, wall, {}});
    }
  }

  // The edge between two faces that stay. Null when there is none.
  VyrEdge* FindRim(VyrVertex& end) const {
    VyrListPtrVyrCell cells;
    TopologicalBasic::GetBnddCells(&end, &body_, cells);
    for (VyrCell* const cell : cells) {
      // The dimension is tested first because the casts below rely on the cell being an edge.
      if (cell->GetDimension() != 1) continue;
      VyrListPtrVyrFace faces;
      TopologicalBasic::GetBnddFaces(static_cast<VyrEdge*>(cell), &body_, faces);
      const auto isMoved = [this](VyrFace* face) { return moved_.cells.Locate(face) != 0; };
      if (faces.Size() == 2 && std::ranges::none_of(faces, isMoved)) return static_cast<VyrEdge*>(cell);
    }
    return nullptr;
  }

  // False when the line would have to lie elsewhere for its other end, or the rim does not reach the moved wall.
  bool TurnToRim(Seam& seam, VyrVertex& end) {
    const auto* const wall = VyrAs<VyrCylinder>(seam.wall->GetBasicSurface());
    VyrEdge* const rim = wall ? FindRim(end) : nullptr;
    // A wall that is no cylinder, or an end without a rim, puts no condition on the seam, which
    // counts as success.
    if (!rim) return true;
    // The axis is taken to where the wall will be. The radius is used unchanged, which holds as
    // long as the motion does not scale.
    const VyrMathLine axis(moved_.transfo * wall->GetAxis().GetOrigin(),
                           moved_.transfo * VyrMathVector(wall->GetAxis().GetThirdDirection()));
    const VyrMathPoint former = moved_.transfo * end.GetMathPoint();
    const std::optional<VyrMathPoint> place = FindPlace(*rim, axis, wall->GetRadius(), former);
    if (!place) return false;
    // Both vectors stand square to the axis, so a difference in height between the two points does
    // not enter the angle.
    const VyrMathVector from = former - axis.Project(former), to = *place - axis.Project(*place);
    // The cross product along the axis gives the sine and the dot product the cosine, both with
    // the same factor. From (1,0,0) to (0,1,0) about Z this is atan2(1, 0), a quarter turn
    // forward. The sign picks the shorter way round.
    const double turn = std::atan2((from ^ to) * axis.GetDirection(), from * to);
    // The right-hand factor acts first: the edge goes with the wall and then turns about the axis
    // in its moved place.
    const VyrMathTransformation motion = VyrMathTransformation(turn, axis) * moved_.transfo;
    const double resolution = body_.GetTolerance().GetResolution();
    // The angle is compared as a length on the wall: 0.001 radians at radius 5 is an arc of 0.005.
    isAnyTurned_ |= std::abs(turn) * wall->GetRadius() > resolution;
    const VyrMathPoint there = motion * end.GetMathPoint();
    // The other end, if it met a rim, has already set a motion. One rigid line can follow both
    // only if they take this end to the same point.
    if (seam.motion && (*seam.motion * end.GetMathPoint()).DistanceTo(there) > resolution) return false;
    seam.motion = motion;
    return true;
  }

  // Where the faces of the rim meet the moved wall.
  std::optional<VyrMathPoint> FindPlace(VyrEdge& rim, const VyrMathLine& axis, double radius,
                                        const VyrMathPoint& former) {
    VyrListPtrVyrFace faces;
    TopologicalBasic::GetBnddFaces(&rim, &body_, faces);
    // The frame sits at the height of the end, so the trial cylinder reaches ten radii to either
    // side of it; at radius 5 that is from -50 to 50. A meeting point further off is not found.
    const VyrMathAxis frame = VyrMathAxis::FromNormal(axis.Project(former), axis.GetDirection());
    const double reach = 10 * radius;
    const auto remove = [this](VyrSurface* surface) { factory_.Remove(surface); };
    // The factory owns the trial cylinder, so the deleter has it removed there. The intersection
    // is declared later and thus destroyed first, while its surface still exists.
    const std::unique_ptr<VyrSurface, decltype(remove)> wall(
        factory_.CreateCylinder(frame, radius, 0, Vyr2PI, -reach, reach), remove);
    VyrSurface* const surfaces[3] = {faces[1]->GetSurface(), faces[2]->GetSurface(), wall.get()};
    const std::unique_ptr<VyrIntersectionTriSur> meeting(
        VyrCreateIntersectionTriSur(&factory_, configuration_, surfaces[0], surfaces[1], surfaces[2]));
    for (int i = 0; i < 3; ++i) {
      VyrSurLimits limits = surfaces[i]->GetLimits();
      VyrTopHealClampSurLimits(&factory_, limits);
      // The surfaces are counted from 1 here, the array from 0.
      meeting->SetLimits(limits, i + 1);
    }
    meeting->Run();
    std::optional<VyrMathPoint> nearest;
    meeting->BeginningPoint();
    while (meeting->NextPoint()) {
      const VyrMathPoint place = meeting->GetMathPoint(1);
      // The three surfaces may meet in several points, and the one nearest to the place without a
      // turn is taken. Without a point the answer is empty, and TurnToRim fails.
      if (!nearest || place.DistanceTo(former) < nearest->DistanceTo(former)) nearest = place;
    }
    return nearest;
  }

  VyrBody& body_;
  VyrSoftwareConfiguration* configuration_;
  const VyrFlexibleSet<VyrFace>& moved_;
  VyrGeoFactory& factory_;
  std::vector<Seam> seams_;
  // Set by an end whose turn is longer than the resolution; without it Run answers an empty list.
  bool isAnyTurned_ = false;
};
}  // namespace

std::vector<VyrFlexibleSet<VyrEdge>> FindTurnedSeams(VyrBody& body, VyrSoftwareConfiguration* configuration,
                                                     const VyrFlexibleSet<VyrFace>& moved) {
  return SeamTurner(body, configuration, moved).Run();
}
