#include "VyrFaceLoops.h"

#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrLoop.h"
#include "VyrMathConstants.h"
#include "VyrOpenedBorders.h"
#include "VyrPCurve.h"
#include "VyrPlane.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrVertex.h"

namespace {
// None in a border with a vertex by itself.
std::vector<VyrMathVector2D> GetShifts(const VyrFaceBorder& border, int firstUse, int count) {
  std::vector<VyrMathVector2D> shifts;
  for (int i = firstUse; i < firstUse + count; ++i) {
    const VyrBorderUse use = border.GetUses()[i];
    if (!use.edge) return {};
    shifts.push_back(use.shift);
  }
  return shifts;
}

// Around the border, the edges from this position on are those before it.
bool LeadsBack(const VyrDomain& domain, int position) {
  const int count = domain.GetNbCells();
  const auto getCell = [&](int i) { return domain.GetCell((i + count - 1) % count + 1); };
  for (int i = 0; i < count / 2; ++i) {
    if (getCell(position + i) != getCell(position - 1 - i)) return false;
  }
  return count % 2 == 0;
}
}  // namespace

bool VyrFaceLoops::Read(VyrFace* face, VyrEdgeCuts& cuts, const VyrTessSettings& settings) {
  face_ = face;
  surface_ = face->GetSurface();
  if (!surface_) return false;
  maxAngle_ = std::min(settings.GetMaxAngle(), VyrPIBY4);
  resolution_ = face->GetTolerance().GetResolution();
  for (int i : {0, 1}) periods_[i] = surface_->GetPeriod(i + 1);
  lines_.clear();
  const std::shared_ptr<const VyrFaceBorder> border = VyrFaceBorder::Find(face);
  int firstUse = 0;
  for (VyrDomain* const domain : VyrDomainsOf(face)) {
    const int count = domain->GetNbCells();
    if (!ReadDomain(domain, border ? GetShifts(*border, firstUse, count) : std::vector<VyrMathVector2D>(), cuts)) {
      return false;
    }
    firstUse += count;
  }
  if (lines_.empty() || !lines_.front().isBorder || !VyrOpenBorders(*face, settings, lines_)) return false;
  BringTogether();
  CloseTouches();
  return true;
}

bool VyrFaceLoops::ReadDomain(VyrDomain* domain, const std::vector<VyrMathVector2D>& shifts, VyrEdgeCuts& cuts) {
  constexpr short kInsideFace = 2;
  Points line;
  VyrMathVector2D turns;
  for (int i = 1; i <= domain->GetNbCells(); ++i) {
    short sense = 1;
    VyrCell* cell = domain->GetCell(i, &sense);
    Points next;
    if (cell->GetDimension() == 0) {
      auto* vertex = static_cast<VyrVertex*>(cell);
      VyrSurParam at;
      surface_->GetParam(vertex->GetMathPoint(), at);
      next.push_back({{at.GetU(), at.GetV()}, vertex->GetMathPoint(), vertex});
    } else if (!ReadEdge(static_cast<VyrEdge*>(cell), sense, cuts, next)) {
      return false;
    }
    if (!shifts.empty()) turns = shifts[i - 1];
    if (shifts.empty() && !line.empty() && LeadsBack(*domain, i)) {
      turns = turns + GetTurnsAround(line.back().uv, next.front().uv + turns);
    }
    Append(std::move(next), line, turns, !shifts.empty());
  }
  const bool isBorder = domain->GetLocation() != kInsideFace;
  VyrMathVector2D around;
  if (isBorder && !Close(line, around)) return false;
  if (!line.empty()) lines_.push_back({std::move(line), isBorder, around});
  return true;
}

bool VyrFaceLoops::ReadEdge(VyrEdge* edge, short sense, VyrEdgeCuts& cuts, Points& points) const {
  const VyrKroEdgeTess* tess = cuts.Get(edge);
  if (!tess) return false;
  const VyrEdgeCurve* curve = edge->GetCurve();
  const VyrPCurve* line = edge->GetPCurve(face_, sense);
  VyrVertex *first, *last;
  edge->GetVertices(first, last);
  const int count = tess->GetNbPoints();
  const bool isPlane = surface_->IsATypeOf(VyrPlane::kTypeId);
  for (int i = 0; i < count; ++i) {
    VyrSurParam uv;
    // In a plane triangles are where their corners are, also beside the edge.
    if (line && !isPlane) {
      uv = line->EvalSurParam(curve->ConvertParam(tess->GetParam(i), line));
    } else {
      surface_->GetParam(tess->GetPoint(i), uv);
    }
    VyrFaceBorderPoint point = {{uv.GetU(), uv.GetV()}, tess->GetPoint(i)};
    // Points by themselves tell no turn: behind a seam the edge goes on.
    if (!line && !points.empty()) point.uv = point.uv + GetWholeTurns(points.back().uv - point.uv);
    if (i == 0 || i == count - 1) {
      point.vertex = i == 0 ? first : last;
    } else {
      point.edge = edge;
      point.cut = i;
    }
    points.push_back(point);
  }
  if (!line && count > 1) {
    LeavePole(points.front(), points[1]);
    LeavePole(points.back(), points[count - 2]);
  }
  if (sense == -1) std::reverse(points.begin(), points.end());
  return true;
}

// In a pole only the next point of the edge tells which way it comes there.
void VyrFaceLoops::LeavePole(VyrFaceBorderPoint& end, const VyrFaceBorderPoint& next) const {
  if (!IsOnPole(end.uv)) return;
  end.uv =
      periods_[0] > 0 ? VyrMathPoint2D(next.uv.GetX(), end.uv.GetY()) : VyrMathPoint2D(end.uv.GetX(), next.uv.GetY());
}

VyrMathVector2D VyrFaceLoops::GetWholeTurns(const VyrMathVector2D& way) const {
  const auto turns = [](double length, double period) {
    return period > 0 ? std::round(length / period) * period : 0.0;
  };
  return {turns(way.GetX(), periods_[0]), turns(way.GetY(), periods_[1])};
}

void VyrFaceLoops::Append(Points next, Points& line, VyrMathVector2D& turns, bool areTurnsKnown) const {
  if (!line.empty()) {
    const VyrMathPoint2D start = next.front().uv + turns;
    if (IsPole(line.back(), start)) {
      if (!areTurnsKnown) turns = turns + GetTurnsAtPole(start - line.back().uv, line.back().uv);
      AppendPole(next.front().uv + turns, line);
    } else if (!areTurnsKnown) {
      turns = turns + GetWholeTurns(line.back().uv - start);
    }
    next.erase(next.begin());
  }
  for (VyrFaceBorderPoint& point : next) {
    point.uv = point.uv + turns;
    line.push_back(point);
  }
}

// The last point is the first one again, or lies whole turns away from it.
bool VyrFaceLoops::Close(Points& line, VyrMathVector2D& turns) const {
  if (line.size() < 3) return line.empty();
  if (IsPole(line.back(), line.front().uv)) {
    AppendPole(line.front().uv, line);
    line.front().freeDirection = line.back().freeDirection;
  } else {
    turns = GetWholeTurns(line.back().uv - line.front().uv);
  }
  line.pop_back();
  return true;
}

// Two places of the parameter plane with one point in space, and all between them too.
bool VyrFaceLoops::IsPole(const VyrFaceBorderPoint& end, const VyrMathPoint2D& start) const {
  const VyrMathVector2D way = start - end.uv;
  if (way.Norm() <= resolution_) return false;
  // In a joined body only one of the edges may reach it.
  if (IsOnPole(end.uv) || IsOnPole(start)) return true;
  // A border that passes beside a pole may go on a whole turn away. Parameters count for little there.
  const VyrMathPoint2D sameTurn = start - GetWholeTurns(way);
  const bool isTurn = surface_->EvalPoint({sameTurn.GetX(), sameTurn.GetY()}).DistanceTo(end.point) <= resolution_;
  const double room = std::min((isTurn ? 1 : 10) * resolution_, 0.1 * way.Norm());
  for (double ratio : {0.25, 0.5}) {
    const VyrMathPoint2D between = end.uv + way * ratio;
    const VyrMathPoint point = surface_->EvalPoint({between.GetX(), between.GetY()});
    if (point.DistanceTo(end.point) > room) return false;
  }
  return true;
}

bool VyrFaceLoops::IsOnPole(const VyrMathPoint2D& uv) const {
  const VyrMathPoint here = surface_->EvalPoint({uv.GetX(), uv.GetY()});
  for (const int k : {0, 1}) {
    const VyrMathPoint2D opposite = uv + VyrMathVector2D(k == 0 ? periods_[0] / 2 : 0, k == 1 ? periods_[1] / 2 : 0);
    if (periods_[k] == 0) continue;
    if (surface_->EvalPoint({opposite.GetX(), opposite.GetY()}).DistanceTo(here) <= resolution_) return true;
  }
  return false;
}

// A whole ball has only its seam, from pole to pole: the face is all that lies between its sides. Those are one line
// where the seam has no curves on the surface.
VyrMathVector2D VyrFaceLoops::GetTurnsAround(const VyrMathPoint2D& end, const VyrMathPoint2D& start) const {
  if (!IsOnPole(end)) return {};
  const bool isAlongU = periods_[0] > 0;
  const double turn = GetSenseAtPole(isAlongU, end) * periods_[isAlongU ? 0 : 1];
  return GetWholeTurns(end - start) + (isAlongU ? VyrMathVector2D(turn, 0) : VyrMathVector2D(0, turn));
}

// In which the parameter runs round the pole along the border of the face.
int VyrFaceLoops::GetSenseAtPole(bool isAlongU, const VyrMathPoint2D& pole) const {
  const VyrSurParam middle = surface_->GetLimits().GetParam(0.5, 0.5);
  const bool isHigh = isAlongU ? pole.GetY() > middle.GetV() : pole.GetX() > middle.GetU();
  return (isHigh == isAlongU ? -1 : 1) * face_->GetGeometryOrientation();
}

// The next edge may lie whole turns away. The face is what lies between both edges on its side of the border.
VyrMathVector2D VyrFaceLoops::GetTurnsAtPole(const VyrMathVector2D& way, const VyrMathPoint2D& pole) const {
  const bool isAlongU = std::abs(way.GetX()) > std::abs(way.GetY());
  const double period = periods_[isAlongU ? 0 : 1], length = isAlongU ? way.GetX() : way.GetY();
  const VyrMathVector2D half = isAlongU ? VyrMathVector2D(period / 2, 0) : VyrMathVector2D(0, period / 2);
  const VyrMathPoint2D opposite = pole + half;
  if (period == 0 ||
      surface_->GetDistance({pole.GetX(), pole.GetY()}, {opposite.GetX(), opposite.GetY()}) > 10 * resolution_) {
    return {};
  }
  const int sense = GetSenseAtPole(isAlongU, pole);
  constexpr double kNoise = 1e-4;
  const double wanted = sense * length / period;  // above 0, up to a whole turn
  const double turns = wanted < -kNoise ? std::ceil(-wanted - kNoise) : wanted > 1 + kNoise ? -std::floor(wanted) : 0;
  return isAlongU ? VyrMathVector2D(sense * turns * period, 0) : VyrMathVector2D(0, sense * turns * period);
}

// As many points as the directions that leave the pole turn. The start may be a place of the line, which grows.
void VyrFaceLoops::AppendPole(VyrMathPoint2D start, Points& line) const {
  const VyrMathVector2D way = start - line.back().uv;
  const int direction = std::abs(way.GetX()) > std::abs(way.GetY()) ? 1 : 2;
  constexpr int kSamples = 16;
  double turn = 0;
  VyrMathVector before;
  for (int i = 0; i <= kSamples; ++i) {
    const VyrMathPoint2D uv = line.back().uv + way * (static_cast<double>(i) / kSamples);
    VyrMathVector du, dv;
    surface_->EvalFirstDerivatives({uv.GetX(), uv.GetY()}, du, dv);
    const VyrMathVector leaving = direction == 1 ? dv : du;
    if (i > 0) turn += before.GetAngleTo(leaving);
    before = leaving;
  }
  const int count = std::max(1, static_cast<int>(std::ceil(turn / maxAngle_ - 1e-6)));
  line.back().freeDirection = direction;
  VyrFaceBorderPoint point = line.back();
  const VyrMathPoint2D from = point.uv;
  for (int i = 1; i <= count; ++i) {
    point.uv = i < count ? from + way * (static_cast<double>(i) / count) : start;
    line.push_back(point);
  }
}

// Holes go to the turn of the surface on which the outer border lies.
void VyrFaceLoops::BringTogether() {
  VyrMathPoint2D low = lines_.front().points.front().uv, high = low;
  for (const VyrFaceBorderPoint& point : lines_.front().points) {
    low = {std::min(low.GetX(), point.uv.GetX()), std::min(low.GetY(), point.uv.GetY())};
    high = {std::max(high.GetX(), point.uv.GetX()), std::max(high.GetY(), point.uv.GetY())};
  }
  for (Line& line : lines_) {
    VyrMathPoint2D middle;
    for (const VyrFaceBorderPoint& point : line.points) middle = middle + point.uv * (1.0 / line.points.size());
    const VyrMathVector2D turns = GetWholeTurns((low + high) * 0.5 - middle);
    for (VyrFaceBorderPoint& point : line.points) point.uv = point.uv + turns;
  }
}

// Where borders touch in a vertex, each edge has its own p-curve there. But for rounding they meet; apart they would
// cross beside it.
void VyrFaceLoops::CloseTouches() {
  std::unordered_map<const VyrVertex*, std::vector<VyrMathPoint2D>> places;
  for (Line& line : lines_) {
    for (VyrFaceBorderPoint& point : line.points) {
      if (!point.vertex || point.freeDirection != 0) continue;
      std::vector<VyrMathPoint2D>& known = places[point.vertex];
      const auto same =
          std::ranges::find_if(known, [&](const VyrMathPoint2D& uv) { return (point.uv - uv).Norm() <= resolution_; });
      if (same == known.end()) {
        known.push_back(point.uv);
      } else {
        point.uv = *same;
      }
    }
  }
}
