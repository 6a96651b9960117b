/*
 * Answers how an edge or a face lies to an axis of revolution: how far off, where nearest, where
 * it touches, and whether it is cut. The axis is endless, so the queries other than GetMaxDistance
 * first make an AxisPart, a temporary line beside the cell, and are done at once when the axis is
 * far away. The two checks also collect the cells lying on the axis, and the face check builds on
 * the edge check.
 */
#include "VyrRevolPrismeTools.h"

#include <algorithm>
#include <memory>

#include "VyrDeviationLnCrv.h"
#include "VyrDistanceMinCrvCrv.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFaceLocator.h"
#include "VyrGeoFactory.h"
#include "VyrIntersectionCrvCrv.h"
#include "VyrIntersectionCrvSur.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrLine.h"
#include "VyrMathBox.h"
#include "VyrMathLine.h"
#include "VyrSurface.h"
#include "VyrSweepBasic.h"
#include "VyrTolerance.h"
#include "VyrVertex.h"

namespace {

// Conflicts found by both checks end here: the caller gets 1 if it only wants a report, and an
// exception otherwise.
unsigned char Refuse(unsigned char onlyReport) {
  if (onlyReport) return 1;
  VyrKroOutput::GetErr() << "ERROR in VyrRevolBasic::SafeVersion: Body/Axis Conflict\n";
  throw VyrTopOpInError(20, "TopOpInAxisProfileIntersection");
}

// The part of an axis beside a cell, as a curve of the factory while this stands.
class AxisPart {
public:
  AxisPart(const VyrCell& cell, const VyrMathAxis& axis, double tolerance)
      : line_(axis.GetOrigin(), axis.GetThirdDirection()), factory_(cell.GetFactory()) {
    VyrMathBox box;
    if (!cell.GetBoundingBox(box)) return;
    box.Inflate(tolerance);
    if (!box.IsIntersecting(line_)) return;
    // The diagonal of the box is twice as far as the box reaches from its center, so the line
    // sticks out at both ends. For a box of 3 by 4 by 0 it runs 5 either way, where 2.5 would just
    // do.
    const double middle = line_.GetParam(box.GetCenter()), reach = box.GetSize().Norm();
    curve_ = factory_->CreateLine(line_.Eval(middle - reach), line_.Eval(middle + reach));
  }
  ~AxisPart() { factory_->Remove(curve_); }
  // A copy would remove the same curve from the factory a second time.
  AxisPart(const AxisPart&) = delete;
  AxisPart& operator=(const AxisPart&) = delete;

  // Null when the cell is far away.
  VyrLine* GetCurve() const { return curve_; }
  const VyrMathLine& GetLine() const { return line_; }

private:
  VyrMathLine line_;
  VyrGeoFactory* factory_;
  VyrLine* curve_ = nullptr;
};

// Between its ends, or at an end that does not count as lying on the axis.
bool IsMeeting(const VyrEdge& edge, const AxisPart& axis, const VyrListPtrVyrCell& onAxis) {
  // The axis goes in first and the edge second, so index 2 below means the edge.
  const std::unique_ptr<VyrIntersectionCrvCrv> meeting(
      VyrCreateIntersection(edge.GetFactory(), nullptr, axis.GetCurve(), edge.GetCurve()));
  meeting->SetLimits(edge.GetLimits(), 2);
  meeting->Run();
  const VyrTolerance& tolerance = edge.GetTolerance();
  VyrCrvParam start, end, between;
  edge.GetEndParams(start, end);
  meeting->BeginningPoint();
  while (meeting->NextPoint()) {
    // An edge that leaves the axis slowly is still at its end some way from there.
    const auto isAt = [&](const VyrVertex* vertex, const VyrCrvParam& at) {
      // The ends on the axis have to be in the list before this is called; a vertex missing from
      // it excuses no meeting.
      if (!vertex || !onAxis.Locate(vertex)) return false;
      // Halfway between the end and the meeting: if the edge is still on the axis there, it has
      // not really left it, and the meeting belongs to that end.
      between.SetParam(0.5, at, meeting->GetCurveParam(2));
      return vertex->GetMathPoint().DistanceTo(meeting->GetMathPoint(2)) <= 2 * tolerance.GetResolution() ||
             axis.GetLine().DistanceTo(edge.GetCurve()->EvalPoint(between)) <= tolerance.GetLengthTolerance();
    };
    // One meeting that belongs to neither end is enough for a conflict.
    if (!isAt(edge.GetStartVertex(), start) && !isAt(edge.GetEndVertex(), end)) return true;
  }
  return false;
}

bool IsInside(const VyrFace& face, const VyrMathPoint& point) {
  VyrSurParam at;
  if (!face.GetSurface()->GetParam(point, at)) return false;
  // The point is evaluated again because a parameter alone does not prove that the point lies on
  // the surface.
  return face.GetSurface()->EvalPoint(at).DistanceTo(point) <= face.GetTolerance().GetResolution() &&
         VyrLocateInFace(&face, at).position == -1;
}

}  // namespace

double VyrRevolPrismeTools::GetMaxDistance(const VyrEdge& edge, const VyrMathLine& line) {
  const std::unique_ptr<VyrDeviationLnCrv> deviation(CreateDeviationLnCrv(edge.GetFactory(), line, edge.GetCurve()));
  deviation->SetLimits(edge.GetLimits());
  deviation->Run();
  return deviation->GetMaxDistance();
}

// Finds where an edge that comes to the axis and goes back is nearest to it, or nothing when the
// edge is far off, changes sides or runs along the axis. The place may still be far from the axis,
// so the caller has to check the distance.
std::optional<VyrMathPoint> VyrRevolPrismeTools::FindTurningPoint(const VyrEdge& edge, const VyrMathAxis& axis) {
  constexpr double kBeyond = 10;
  const double resolution = edge.GetTolerance().GetResolution(), beyond = kBeyond * resolution;
  const AxisPart near(edge, axis, resolution);
  if (!near.GetCurve()) return {};
  const VyrCrvLimits limits = edge.GetLimits();
  VyrCrvParam middle;
  middle.SetParam(0.5, limits);
  // The vector from the axis out to the edge, square to the axis. Its direction tells the side,
  // its length the distance.
  const auto getAside = [&](const VyrCrvParam& at) {
    const VyrMathPoint place = edge.GetCurve()->EvalPoint(at);
    return place - near.GetLine().Project(place);
  };
  const VyrMathVector start = getAside(limits.GetLow()), end = getAside(limits.GetHigh());
  const bool standsThere = std::min(start.Norm(), end.Norm()) <= resolution;
  // Ends on different sides mean a crossing, not a turn. An end on the axis has no side of its
  // own, so the test is skipped for it.
  if (!standsThere && !(start * end > 0)) return {};
  // Seen from so far beyond the axis that the edge does not reach there, it is the nearest place.
  const VyrMathVector out = start + end + (standsThere ? getAside(middle) : VyrMathVector());
  if (out.Norm() <= 3 * resolution) return {};  // runs along the axis
  // The edge may reach over the true axis a little and would then be at distance 0 twice, on both
  // sides of the turning point. With a resolution of 0.001 the axis moves back by 0.01, and an
  // edge reaching over by 0.0005 is nearest, at 0.0095, just where it turns.
  const VyrMathAxis other(axis.GetOrigin() - out * (beyond / out.Norm()), axis.GetFirstDirection(),
                          axis.GetSecondDirection(), axis.GetThirdDirection());
  // The shifted axis is up to 11 resolutions from the box of the edge, so inflating by 20 makes
  // sure that there is a curve.
  const AxisPart there(edge, other, 2 * beyond);
  const std::unique_ptr<VyrDistanceMinCrvCrv> nearest(
      VyrCreateDistanceMin(edge.GetFactory(), nullptr, there.GetCurve(), edge.GetCurve()));
  nearest->SetLimits(limits, 2);
  nearest->Run();
  return nearest->GetMathPoint(2);
}

std::vector<VyrCrvParam> VyrRevolPrismeTools::FindTouches(const VyrEdge& edge, const VyrMathAxis& axis) {
  std::vector<VyrCrvParam> touches;
  const AxisPart near(edge, axis, edge.GetTolerance().GetResolution());
  if (!near.GetCurve()) return touches;
  const VyrEdgeCurve& curve = *edge.GetCurve();
  const VyrCrvLimits limits = edge.GetLimits();
  // Beside a touch the edge lies on one side of the axis.
  const auto isTouch = [&](const VyrCrvParam& at) {
    constexpr double kBeside = 0.01;
    VyrMathVector aside[2];
    for (const int k : {0, 1}) {
      VyrCrvParam beside;
      // One hundredth of the way from the meeting to either end: on an edge from 0 to 10 that
      // meets the axis at 4, the places 3.96 and 4.06 are compared.
      beside.SetParam(kBeside, at, k ? limits.GetHigh() : limits.GetLow());
      const VyrMathPoint place = curve.EvalPoint(beside);
      aside[k] = place - near.GetLine().Project(place);
    }
    // Vectors to the same side have a positive product. A crossing makes it negative, and a place
    // on the axis makes it null; neither is a touch.
    return aside[0] * aside[1] > 0;
  };
  const std::unique_ptr<VyrIntersectionCrvCrv> meeting(
      VyrCreateIntersection(edge.GetFactory(), nullptr, near.GetCurve(), edge.GetCurve()));
  meeting->SetLimits(limits, 2);
  meeting->Run();
  const double resolution = edge.GetTolerance().GetResolution();
  meeting->BeginningPoint();
  while (meeting->NextPoint()) {
    const VyrMathPoint place = meeting->GetMathPoint(2);
    const auto isAt = [&](const VyrCrvParam& end) { return curve.EvalPoint(end).DistanceTo(place) <= 2 * resolution; };
    // A meeting at an end needs no cut, as the edge stops there anyway.
    if (isAt(limits.GetLow()) || isAt(limits.GetHigh()) || !isTouch(meeting->GetCurveParam(2))) continue;
    touches.push_back(meeting->GetCurveParam(2));
  }
  // One that runs along the axis is in no need of pieces.
  if (!touches.empty() && GetMaxDistance(edge, near.GetLine()) <= resolution) touches.clear();
  // The meetings need not come in order along the edge, but the cuts are returned in rising order.
  std::sort(touches.begin(), touches.end());
  return touches;
}

unsigned char VyrRevolPrismeTools::CheckIfRevolAxisCutsEdge(VyrEdge* edge, const VyrMathAxis& axis, double tolerance,
                                                            VyrListPtrVyrCell& onAxis, unsigned char onlyReport) {
  if (VyrIsMissing({edge})) return 0;
  const AxisPart near(*edge, axis, tolerance);
  if (!near.GetCurve()) return 0;
  int ends = 0;
  for (VyrVertex* const end : {edge->GetStartVertex(), edge->GetEndVertex()}) {
    if (!end || !VyrSweepBasic::IsVertexOnRevolAxis(end, axis, tolerance)) continue;
    // Neighbouring edges share vertices, so the same one can come up again.
    onAxis.AppendIfAbsent(end);
    ++ends;
  }
  // Two ends on the axis do not suffice, since an arc can bulge out between them. Only an edge
  // that stays near it all along is listed itself, and that is no conflict.
  if (ends == 2 && GetMaxDistance(*edge, near.GetLine()) <= tolerance) {
    onAxis.AppendIfAbsent(edge);
    return 0;
  }
  // The ends were listed above, so that IsMeeting can excuse meetings there.
  return IsMeeting(*edge, near, onAxis) ? Refuse(onlyReport) : 0;
}

unsigned char VyrRevolPrismeTools::CheckIfRevolAxisCutsFace(VyrFace* face, const VyrMathAxis& axis, double tolerance,
                                                            VyrListPtrVyrCell& onAxis, unsigned char onlyReport) {
  if (VyrIsMissing({face})) return 0;
  const AxisPart near(*face, axis, tolerance);
  if (!near.GetCurve()) return 0;
  // Own cells are kept apart: they reach onAxis only when no edge is in conflict, and the places
  // below may come from this face alone.
  VyrListPtrVyrCell edges, own;
  face->GetAllCells(edges, 1);
  for (VyrCell* const edge : edges) {
    if (CheckIfRevolAxisCutsEdge(static_cast<VyrEdge*>(edge), axis, tolerance, own, onlyReport)) return 1;
  }
  for (VyrCell* const cell : own) onAxis.AppendIfAbsent(cell);

  const std::unique_ptr<VyrIntersectionCrvSur> meeting(
      VyrCreateIntersection(face->GetFactory(), nullptr, near.GetCurve(), face->GetSurface()));
  meeting->Run();
  meeting->BeginningPoint();
  while (meeting->NextPoint()) {
    // Only a meeting inside the face is a conflict; the border has been dealt with by the edges.
    if (VyrLocateInFace(face, meeting->GetSurParam()).position == -1) return Refuse(onlyReport);
  }
  // Where the axis runs in the surface, it can only enter the face at border vertices.
  std::vector<double> places;
  // Edges along the axis are passed over, as their end vertices are in the list too.
  for (const VyrCell* const cell : own) {
    if (cell->GetDimension() == 0) {
      places.push_back(near.GetLine().GetParam(static_cast<const VyrVertex*>(cell)->GetMathPoint()));
    }
  }
  std::sort(places.begin(), places.end());
  for (std::size_t i = 1; i < places.size(); ++i) {
    // Between two neighbouring vertices the axis is either inside the face or outside, so the
    // middle decides: places 0, 4 and 10 are tested at 2 and 7. With fewer than two vertices
    // nothing is tested.
    if (IsInside(*face, near.GetLine().Eval((places[i - 1] + places[i]) / 2))) return Refuse(onlyReport);
  }
  return 0;
}
