#include "VyrFaceMesher.h"

#include "VyrCreaseAngle.h"
#include "VyrFace.h"
#include "VyrMathConstants.h"
#include "VyrMathSegment.h"
#include "VyrPlane.h"
#include "VyrPointTree.h"
#include "VyrPolyPointTriangleDistance.h"
#include "VyrSpatialHashTable.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"

namespace {
constexpr double kRounding = 1e-6;  // a limit that is just reached is kept
constexpr std::size_t kMostPlaces = 4'000'000;
constexpr double kSmooth = 0.01;    // radians
constexpr double kMostAspect = 20;  // longer triangles leave tips without width where they are cut
}  // namespace

VyrFaceMesher::VyrFaceMesher(VyrFace* face, VyrEdgeCuts& cuts, const VyrTessSettings& settings)
    : face_(face),
      surface_(face->GetSurface()),
      cuts_(cuts),
      settings_(settings),
      resolution_(face->GetTolerance().GetResolution()),
      isPlane_(surface_ && surface_->IsATypeOf(VyrPlane::kTypeId)) {}

bool VyrFaceMesher::Run() {
  if (!surface_ || !loops_.Read(face_, cuts_, settings_)) return false;
  ChooseScale();
  Triangulate();
  if (const VyrFittingSides* const fitting = cuts_.GetFitting()) FitSides(fitting->GetSides(face_));
  Refine();
  Collect();
  return true;
}

// How long a chord along a direction of the surface may be, with the derivatives in it: of a length of that many spans
// at the most one.
double VyrFaceMesher::GetChord(const VyrMathVector& first, const VyrMathVector& second, const VyrMathVector& normal,
                               double length, std::size_t spans) const {
  const double longest = std::max(resolution_, std::min(settings_.GetStep(), length / static_cast<double>(spans)));
  const double bend = std::abs(second * normal) / first.SquareNorm();
  if (bend * longest < 1e-12) return longest;
  return std::min({longest, std::sqrt(8 * settings_.GetSag() / bend), settings_.GetMaxAngle() / bend});
}

// Chords in both directions may each be within the limits where triangles between them are not.
void VyrFaceMesher::ShortenLonger(const VyrSurDerivatives& d, const VyrMathVector& normal, double& chordU,
                                  double& chordV) const {
  const double normU = d(1, 0).Norm(), normV = d(0, 1).Norm();
  const bool isULonger = chordU > chordV;
  double& longer = isULonger ? chordU : chordV;
  const double shorter = std::min(chordU, chordV);
  // Where the surface twists, the diagonal of both bends even if neither does.
  const double twist = std::abs(d(1, 1) * normal) / (normU * normV);
  const double untwisted = 8 * settings_.GetSag() / std::max(twist * shorter, 1e-100);
  // Triangles that are long along a bend and narrow across it would stand up in folds.
  const double bend = std::abs((isULonger ? d(2, 0) : d(0, 2)) * normal) / std::pow(isULonger ? normU : normV, 2);
  const double unfolded = std::sqrt(2 * settings_.GetMaxAngle() * shorter / std::max(bend, 1e-100));
  longer = std::clamp(std::min(untwisted, unfolded), shorter, longer);
}

// The grid of the triangulation over the borders, measured in the chords that the surface allows there: triangles that
// look even in the plane are then long where the surface is straight, as along a cylinder.
void VyrFaceMesher::ChooseScale() {
  VyrMathPoint2D low = loops_.GetLines().front().points.front().uv, high = low;
  for (const VyrFaceLoops::Line& line : loops_.GetLines()) {
    for (const VyrFaceBorderPoint& point : line.points) {
      low = {std::min(low.GetX(), point.uv.GetX()), std::min(low.GetY(), point.uv.GetY())};
      high = {std::max(high.GetX(), point.uv.GetX()), std::max(high.GetY(), point.uv.GetY())};
    }
  }
  surface_->GetBreaks(1, low.GetX(), high.GetX(), breaks_[0]);
  surface_->GetBreaks(2, low.GetY(), high.GetY(), breaks_[1]);
  const VyrSurLimits part({low.GetX(), low.GetY(), surface_}, {high.GetX(), high.GetY(), surface_});
  for (const int k : {0, 1}) {
    std::copy_if(breaks_[k].begin(), breaks_[k].end(), std::back_inserter(creases_[k]),
                 [&](double place) { return VyrGetCreaseAngle(*surface_, part, k + 1, place) > kSmooth; });
  }
  const VyrMathVector2D size = high - low;
  constexpr int kSamples = 4;
  std::vector<VyrSurDerivatives> samples;
  double lengthU = 0, lengthV = 0;
  for (int i = 0; i <= kSamples; ++i) {
    for (int j = 0; j <= kSamples; ++j) {
      VyrSurDerivatives& d = samples.emplace_back();
      surface_->EvalAt(low.GetX() + size.GetX() * i / kSamples, low.GetY() + size.GetY() * j / kSamples, 2, d);
      lengthU += d(1, 0).Norm() * size.GetX();
      lengthV += d(0, 1).Norm() * size.GetY();
    }
  }
  const double length = std::max(lengthU, lengthV) / static_cast<double>(samples.size());
  double chordsU = 0, chordsV = 0, waysU = 0, waysV = 0, mostBends[2] = {0, 0};
  for (const VyrSurDerivatives& d : samples) {
    VyrMathVector normal = d(1, 0) ^ d(0, 1);
    if (normal.Normalize() == 0) continue;
    const double normU = d(1, 0).Norm(), normV = d(0, 1).Norm();
    double chordU = GetChord(d(1, 0), d(2, 0), normal, length, breaks_[0].size() + 1);
    double chordV = GetChord(d(0, 1), d(0, 2), normal, length, breaks_[1].size() + 1);
    // A line within the resolution, as at a pole, has no bend that means anything: only the way to it counts.
    const bool isLineU = normU * size.GetX() > resolution_, isLineV = normV * size.GetY() > resolution_;
    if (isLineU && isLineV) ShortenLonger(d, normal, chordU, chordV);
    mostBends[0] = std::max(mostBends[0], std::abs(d(2, 0) * normal) / (normU * normU));
    mostBends[1] = std::max(mostBends[1], std::abs(d(0, 2) * normal) / (normV * normV));
    if (isLineU) chordsU += normU / chordU, waysU += normU;
    if (isLineV) chordsV += normV / chordV, waysV += normV;
  }
  constexpr double kStraight = 1e-9;
  isRuled_ = creases_[0].empty() && creases_[1].empty() && std::ranges::min(mostBends) * length < kStraight;
  // Of all samples together: beside the tip of a cone the chords of a single one say little.
  if (waysU > 0 && waysV > 0) {
    const double aspect = (chordsU / waysU) / (chordsV / waysV);
    if (aspect > kMostAspect) chordsV *= aspect / kMostAspect;
    if (aspect < 1 / kMostAspect) chordsU /= aspect * kMostAspect;
  }
  if (chordsU == 0) chordsU = 1;
  if (chordsV == 0) chordsV = 1;
  const double unit = VyrPlanarTriangulation::kRange / std::max({size.GetX() * chordsU, size.GetY() * chordsV, 1e-100});
  origin_ = low;
  unitU_ = chordsU * unit;
  unitV_ = chordsV * unit;
}

std::pair<int, int> VyrFaceMesher::ToGrid(const VyrMathPoint2D& uv) const {
  const auto snap = [](double place) {
    return static_cast<int>(std::clamp(std::round(place), 0.0, 1.0 * VyrPlanarTriangulation::kRange));
  };
  return {snap((uv.GetX() - origin_.GetX()) * unitU_), snap((uv.GetY() - origin_.GetY()) * unitV_)};
}

int VyrFaceMesher::AddPlace(const VyrFaceBorderPoint& at) {
  const auto [x, y] = ToGrid(at.uv);
  const int point = triangulation_.AddPoint(x, y);
  if (point < static_cast<int>(places_.size())) return point;
  places_.resize(point + 1);
  places_[point].at = at;
  places_[point].onSurface = cuts_.GetFitting() ? surface_->EvalPoint({at.uv.GetX(), at.uv.GetY()}) : at.point;
  VyrMathVector normal;
  if (!isPlane_ && surface_->EvalNormal({at.uv.GetX(), at.uv.GetY()}, normal)) places_[point].normal = normal;
  return point;
}

int VyrFaceMesher::AddInnerPlace(const VyrMathPoint2D& uv, int triangle) {
  const auto [x, y] = ToGrid(uv);
  const int point = triangulation_.AddInnerPoint(x, y, triangle);
  if (point < 0) return -1;
  VyrFaceBorderPoint at;
  at.uv = uv;
  const VyrMathPoint onSurface = surface_->EvalPoint({uv.GetX(), uv.GetY()});
  at.point = cuts_.GetFitting() ? cuts_.GetFitting()->Settle(onSurface, *face_) : onSurface;
  places_.resize(point + 1);
  places_[point].at = at;
  places_[point].onSurface = onSurface;
  VyrMathVector normal;
  if (!isPlane_ && surface_->EvalNormal({uv.GetX(), uv.GetY()}, normal)) places_[point].normal = normal;
  return point;
}

void VyrFaceMesher::Triangulate() {
  std::vector<std::vector<int>> numbers;
  for (const VyrFaceLoops::Line& line : loops_.GetLines()) {
    numbers.emplace_back();
    for (const VyrFaceBorderPoint& point : line.points) numbers.back().push_back(AddPlace(point));
  }
  for (std::size_t i = 0; i < numbers.size(); ++i) {
    const std::vector<int>& line = numbers[i];
    const bool isBorder = loops_.GetLines()[i].isBorder;
    for (std::size_t k = isBorder ? 0 : 1; k < line.size(); ++k) {
      triangulation_.AddSegment(line[k > 0 ? k - 1 : line.size() - 1], line[k], isBorder);
    }
  }
  // Borders that overlap within the tolerance may have got common points.
  for (int point = std::max<int>(4, places_.size()); point < triangulation_.GetNbPoints(); ++point) {
    int x, y;
    triangulation_.GetPlace(point, x, y);
    VyrFaceBorderPoint at;
    at.uv = origin_ + VyrMathVector2D(x / unitU_, y / unitV_);
    at.point = surface_->EvalPoint({at.uv.GetX(), at.uv.GetY()});
    AddPlace(at);
  }
  triangulation_.FindWindings();
}

// The parameters of a corner may lie a turn away from the borders. What falls outside of them is in no triangle.
int VyrFaceMesher::AddFittingCorner(const VyrMathPoint& corner) {
  VyrSurParam at;
  if (!surface_->GetParam(corner, at)) return -1;
  const auto getTurns = [&](int direction) {
    const double period = surface_->GetPeriod(direction);
    return period > 0 ? std::vector<double>{0, period, -period} : std::vector<double>{0};
  };
  for (const double turnU : getTurns(1)) {
    for (const double turnV : getTurns(2)) {
      const VyrMathPoint2D uv(at.GetU() + turnU, at.GetV() + turnV);
      const double x = (uv.GetX() - origin_.GetX()) * unitU_, y = (uv.GetY() - origin_.GetY()) * unitV_;
      if (std::min(x, y) < 0 || std::max(x, y) > VyrPlanarTriangulation::kRange) continue;
      triangulation_.TakeChanged();
      const int place = AddInnerPlace(uv, 0);
      if (place >= 0 && IsInside(triangulation_.TakeChanged().front())) return place;
    }
  }
  return -1;
}

// Each side between the places that its ends have in this mesh: on the border, where both sides of a seam have their
// own, or inside.
void VyrFaceMesher::FitSides(const std::vector<VyrFittingSides::Side>& sides) {
  if (sides.empty()) return;
  isFitted_ = true;
  std::vector<VyrMathPoint> border;
  for (const Place& place : places_) border.push_back(place.at.point);
  const VyrPointTree tree(border);
  std::vector<int> inner;
  inner.reserve(sides.size());
  VyrSpatialHashTable<int> corners(resolution_);
  const auto find = [&](const VyrMathPoint& point) {
    std::vector<int> found;
    tree.Find({point, point}, resolution_, found);
    VyrListPtr<int> near;
    if (found.empty()) corners.RetrieveNeighbours(point, near);
    if (near.Size()) found.push_back(*near[1]);
    return found;
  };
  for (const auto& [start, end] : sides) {
    if (!(start == end) || !find(start).empty()) continue;
    const int place = AddFittingCorner(start);
    if (place < 0) continue;
    places_[place].at.point = start;
    corners.Insert(&inner.emplace_back(place), start);
  }
  for (const auto& [start, end] : sides) {
    const std::vector<int> from = find(start), to = find(end);
    int best[2] = {-1, -1};
    double least = VyrMathInfinite;
    for (const int a : from) {
      for (const int b : to) {
        const double distance = (GetUVTowards(a, places_[b].at.uv) - GetUVTowards(b, places_[a].at.uv)).Norm();
        if (distance < least) least = distance, best[0] = a, best[1] = b;
      }
    }
    // The side to a pole is a meridian, and ends above its start in the parameter plane.
    const auto settle = [&](int place, int other) {
      VyrFaceBorderPoint at = places_[place].at;
      if (at.freeDirection == 0) return place;
      at.uv = GetUVTowards(place, places_[other].at.uv);
      return AddPlace(at);
    };
    if (best[0] == best[1] || (places_[best[0]].at.freeDirection != 0 && places_[best[1]].at.freeDirection != 0))
      continue;
    triangulation_.AddInnerSegment(settle(best[0], best[1]), settle(best[1], best[0]));
  }
}

// At a pole the free parameter is that of the other place: a meridian is then seen as one.
VyrMathPoint2D VyrFaceMesher::GetUVTowards(int place, const VyrMathPoint2D& other) const {
  const VyrFaceBorderPoint& at = places_[place].at;
  if (at.freeDirection == 1) return {other.GetX(), at.uv.GetY()};
  if (at.freeDirection == 2) return {at.uv.GetX(), other.GetY()};
  return at.uv;
}

int VyrFaceMesher::CountBreaks(const VyrMathPoint2D& a, const VyrMathPoint2D& b) const {
  const auto between = [](const std::vector<double>& breaks, double from, double to) {
    if (to < from) std::swap(from, to);
    return std::lower_bound(breaks.begin(), breaks.end(), to) - std::upper_bound(breaks.begin(), breaks.end(), from);
  };
  return static_cast<int>(
      std::max<std::ptrdiff_t>(0, between(breaks_[0], a.GetX(), b.GetX()) + between(breaks_[1], a.GetY(), b.GetY())));
}

// Turn of the normal along a side. An end that is no farther behind a crease than a part of the side lies on it, and
// has the normal of the side's part of the surface. Beyond half a turn only the middle tells it.
double VyrFaceMesher::GetTurn(int a, int b, const VyrMathPoint2D& start, const VyrMathVector2D& way, double beside,
                              bool isBeyondHalf) const {
  VyrMathVector normals[2] = {places_[a].normal, places_[b].normal};
  if (normals[0].SquareNorm() == 0 || normals[1].SquareNorm() == 0) return 0;
  if (!creases_[0].empty() || !creases_[1].empty()) {
    for (const int end : {0, 1}) {
      const VyrMathPoint2D inside = start + way * (end == 0 ? beside : 1 - beside);
      surface_->EvalNormal({inside.GetX(), inside.GetY()}, normals[end]);
    }
  }
  const VyrMathPoint2D half = start + way * 0.5;
  VyrMathVector middle;
  if (isBeyondHalf && surface_->EvalNormal({half.GetX(), half.GetY()}, middle)) {
    return normals[0].GetAngleTo(middle) + middle.GetAngleTo(normals[1]);
  }
  return normals[0].GetAngleTo(normals[1]);
}

// Where a way crosses a crease, as a part of it: the place that is nearest to its middle and no nearer to its ends than
// that part; 0 when there is none.
double VyrFaceMesher::FindCrossedCrease(const VyrMathPoint2D& start, const VyrMathVector2D& way, double beside) const {
  double best = 0;
  const auto search = [&](const std::vector<double>& creases, double from, double length) {
    if (length == 0) return;
    const auto next = std::lower_bound(creases.begin(), creases.end(), from + length / 2);
    for (const auto crease : {next, next == creases.begin() ? next : next - 1}) {
      if (crease == creases.end()) continue;
      const double ratio = (*crease - from) / length;
      if (std::min(ratio, 1 - ratio) > std::max(beside, std::min(best, 1 - best))) best = ratio;
    }
  };
  search(creases_[0], start.GetX(), way.GetX());
  search(creases_[1], start.GetY(), way.GetY());
  return best;
}

// On a cone a straight line of the parameter plane runs beside its chord, which leaves the surface by less: how far the
// surface is from a place on the chord, seen from the point on that line.
double VyrFaceMesher::GetDistanceBeside(const VyrMathPoint2D& uv, const VyrMathPoint& point,
                                        const VyrMathPoint& place) const {
  VyrMathVector du, dv;
  surface_->EvalFirstDerivatives({uv.GetX(), uv.GetY()}, du, dv);
  const VyrMathVector normal = du ^ dv, way = place - point;
  const double square = normal.SquareNorm();
  if (square == 0) return VyrMathInfinite;
  const VyrMathPoint2D foot = uv + VyrMathVector2D((way ^ dv) * normal / square, (du ^ way) * normal / square);
  return surface_->EvalPoint({foot.GetX(), foot.GetY()}).DistanceTo(place);
}

VyrFaceMesher::Split VyrFaceMesher::JudgeSide(int a, int b) {
  const VyrMathPoint &from = places_[a].onSurface, &to = places_[b].onSurface;
  const double length = from.DistanceTo(to);
  const VyrMathPoint2D start = GetUVTowards(a, places_[b].at.uv), way = GetUVTowards(b, start) - start;
  if (length <= 2 * resolution_) {
    // From one side of a seam to the other it may go round the surface.
    const VyrMathPoint2D middle = start + way * 0.5;
    if (isPlane_ || surface_->EvalPoint({middle.GetX(), middle.GetY()}).DistanceTo(from) <= 2 * resolution_) return {};
  }
  Split split = {length / settings_.GetStep(), start + way * 0.5};
  if (isPlane_) return split;
  const double beside = std::min(0.5, 2 * resolution_ / length);
  bool isBeyondHalf = false;
  const auto judgeSag = [&](double part) {
    const VyrMathPoint2D uv = start + way * part;
    VyrMathPoint nearest;
    double ratio;
    const VyrMathPoint point = surface_->EvalPoint({uv.GetX(), uv.GetY()});
    double distance = DistanceMinToSegment(point, from, to, nearest, ratio);
    isBeyondHalf |= distance > length / 2;
    if (isRuled_ && distance > settings_.GetSag()) {
      distance = std::min(distance, GetDistanceBeside(uv, point, from + (to - from) * part));
    }
    split.excess = std::max(split.excess, distance / settings_.GetSag());
  };
  // One place in each smooth span and one on each break.
  constexpr int kMostBreaks = 16;
  const int count = 2 * std::min(CountBreaks(start, start + way), kMostBreaks) + 1;
  for (int i = 1; i <= count; ++i) judgeSag(static_cast<double>(i) / (count + 1));
  const double turn = GetTurn(a, b, start, way, beside, isBeyondHalf);
  split.excess = std::max(split.excess, turn / settings_.GetMaxAngle());
  // No refinement takes the turn out of a crease, but sides that end on it don't see it.
  const double crease = FindCrossedCrease(start, way, beside);
  if (crease > 0) {
    split.uv = start + way * crease;
    judgeSag(crease);
  }
  return split;
}

VyrMathPoint2D VyrFaceMesher::GetMiddle(const int corners[3]) const {
  VyrMathPoint2D middle;
  for (int i = 0; i < 3; ++i) {
    const VyrMathPoint2D others = places_[corners[(i + 1) % 3]].at.uv + places_[corners[(i + 2) % 3]].at.uv;
    middle = middle + GetUVTowards(corners[i], others * 0.5) * (1.0 / 3);
  }
  return middle;
}

// A triangle of the other mesh stays as it is, and so does a part of one.
bool VyrFaceMesher::IsFitting(const VyrPlanarTriangulation::Triangle& triangle) const {
  if (!isFitted_) return false;
  if (std::ranges::all_of(triangle.sides, &VyrPlanarTriangulation::Triangle::Side::isFixed)) return true;
  const VyrMathPoint2D uv = GetMiddle(triangle.corners);
  const VyrMathPoint onSurface = surface_->EvalPoint({uv.GetX(), uv.GetY()}),
                     settled = cuts_.GetFitting()->Settle(onSurface, *face_);
  const auto get = [&](int i) { return places_[triangle.corners[i]].at.point; };
  const VyrMathVector normal = (get(1) - get(0)) ^ (get(2) - get(0));
  return !(settled == onSurface) &&
         std::abs((settled - get(0)) * normal) <= face_->GetTolerance().GetLengthTolerance() * normal.Norm();
}

VyrFaceMesher::Split VyrFaceMesher::JudgeMiddle(const int corners[3]) {
  const VyrMathPoint2D middle = GetMiddle(corners);
  VyrPolyPointTriangleDistance distance(resolution_, resolution_);
  const VyrMathPoint point = surface_->EvalPoint({middle.GetX(), middle.GetY()});
  if (distance.Run(point, places_[corners[0]].onSurface, places_[corners[1]].onSurface,
                   places_[corners[2]].onSurface)) {
    return {};
  }
  return {std::sqrt(distance.GetSquaredDistance()) / settings_.GetSag(), middle};
}

// The worst inner side or the middle. Border sides are never split: their cuts belong to the edges.
VyrFaceMesher::Split VyrFaceMesher::Judge(int triangle) {
  const VyrPlanarTriangulation::Triangle here = triangulation_.GetTriangles()[triangle];
  Split worst;
  if (IsFitting(here)) return worst;
  for (int i = 0; i < 3; ++i) {
    if (here.sides[i].isFixed) continue;
    const Split split = JudgeSide(here.corners[i], here.corners[(i + 1) % 3]);
    if (split.excess > worst.excess && !IsTooNearToBorder(triangle, split.uv)) worst = split;
  }
  if (!isPlane_ && worst.excess <= 1 + kRounding) {
    const Split split = JudgeMiddle(here.corners);
    if (split.excess > worst.excess && !IsTooNearToBorder(triangle, split.uv)) worst = split;
  }
  return worst;
}

// A point close to a long border side would call for ever closer ones.
bool VyrFaceMesher::IsTooNearToBorder(int triangle, const VyrMathPoint2D& uv) const {
  constexpr double kLeastRatio = 0.2;
  const auto& triangles = triangulation_.GetTriangles();
  const auto scaled = [&](const VyrMathPoint2D& at) {
    return VyrMathPoint((at.GetX() - origin_.GetX()) * unitU_, (at.GetY() - origin_.GetY()) * unitV_);
  };
  const VyrMathPoint point = scaled(uv);
  const auto isNear = [&](const VyrPlanarTriangulation::Triangle& where) {
    for (int i = 0; i < 3; ++i) {
      if (!where.sides[i].isFixed) continue;
      const VyrMathPoint a = scaled(places_[where.corners[i]].at.uv),
                         b = scaled(places_[where.corners[(i + 1) % 3]].at.uv);
      VyrMathPoint nearest;
      double ratio;
      if (DistanceMinToSegment(point, a, b, nearest, ratio) < kLeastRatio * a.DistanceTo(b)) return true;
    }
    return false;
  };
  if (isNear(triangles[triangle])) return true;
  for (const auto& side : triangles[triangle].sides) {
    if (!side.isFixed && isNear(triangles[side.neighbour])) return true;
  }
  return false;
}

// Seen from a pole, two places may lie on one meridian or the other way round than in the parameter plane: the triangle
// then has no area in space or is folded over. Answers its side from the pole to the farther place, else -1.
int VyrFaceMesher::FindSideOfFold(const std::array<int, 3>& corners) const {
  const auto at = [&](int i) -> const Place& { return places_[corners[i % 3]]; };
  for (int i = 0; i < 3; ++i) {
    if (at(i).at.freeDirection == 0 || at(i + 1).at.freeDirection != 0 || at(i + 2).at.freeDirection != 0) continue;
    const VyrMathVector next = at(i + 1).at.point - at(i).at.point, last = at(i + 2).at.point - at(i).at.point;
    const bool isNextFarther = next.SquareNorm() > last.SquareNorm();
    const VyrMathVector& normal = at(isNextFarther ? i + 2 : i + 1).normal;
    const double length = isNextFarther ? next.Norm() : last.Norm();
    if ((next ^ last) * normal > length * face_->GetTolerance().GetLengthTolerance()) return -1;
    return isNextFarther ? i : (i + 2) % 3;
  }
  return -1;
}

// That side gives way to one from the nearer place. Not where this only hands the fold over to another pole, which
// would hand it back.
bool VyrFaceMesher::OpenFoldAtPole(int triangle) {
  const auto& triangles = triangulation_.GetTriangles();
  const auto& corners = triangles[triangle].corners;
  const int side = FindSideOfFold({corners[0], corners[1], corners[2]});
  if (side < 0) return false;
  const int from = corners[side], to = corners[(side + 1) % 3], nearer = corners[(side + 2) % 3];
  for (const int beyond : triangles[triangles[triangle].sides[side].neighbour].corners) {
    if (beyond == from || beyond == to || places_[beyond].at.freeDirection == 0) continue;
    if (FindSideOfFold({from, beyond, nearer}) >= 0 || FindSideOfFold({beyond, to, nearer}) >= 0) return false;
  }
  return triangulation_.ChangeDiagonal(triangle, side);
}

// With the neighbours of those at a pole: a fold may only open once the next one has.
void VyrFaceMesher::AppendChanged(std::deque<int>& waiting) {
  for (const int changed : triangulation_.TakeChanged()) {
    waiting.push_back(changed);
    const VyrPlanarTriangulation::Triangle& here = triangulation_.GetTriangles()[changed];
    if (!IsInside(changed) ||
        std::none_of(here.corners, here.corners + 3, [&](int i) { return places_[i].at.freeDirection != 0; })) {
      continue;
    }
    for (const auto& side : here.sides) {
      if (!side.isFixed) waiting.push_back(side.neighbour);
    }
  }
}

// Goes through the triangles in the order in which they are made, until each one keeps the limits.
void VyrFaceMesher::Refine() {
  if (isPlane_ && settings_.GetStep() >= VyrMathInfinite) return;
  triangulation_.TakeChanged();
  std::deque<int> waiting;
  for (int i = 0; i < static_cast<int>(triangulation_.GetTriangles().size()); ++i) waiting.push_back(i);
  while (!waiting.empty() && places_.size() < kMostPlaces) {
    const int triangle = waiting.front();
    waiting.pop_front();
    if (!IsInside(triangle)) continue;
    if (OpenFoldAtPole(triangle)) {
      AppendChanged(waiting);
      continue;
    }
    const Split split = Judge(triangle);
    if (split.excess <= 1 + kRounding) continue;
    if (AddInnerPlace(split.uv, triangle) >= 0) AppendChanged(waiting);
  }
}

// Nodes in the order of the borders and of insertion; the places of a pole become one.
void VyrFaceMesher::Collect() {
  std::vector<int> nodeOf(places_.size(), -1);
  std::unordered_map<const VyrVertex*, int> poles;
  std::unordered_map<int, int> seams;
  const auto node = [&](int place) {
    const VyrFaceBorderPoint& at = places_[place].at;
    int& number = nodeOf[place];
    if (number < 0 && at.seam != 0) number = seams.try_emplace(at.seam, static_cast<int>(nodes_.size())).first->second;
    if (number < 0 && at.freeDirection != 0) {
      number = poles.try_emplace(at.vertex, static_cast<int>(nodes_.size())).first->second;
    }
    if (number < 0) number = static_cast<int>(nodes_.size());
    if (number == static_cast<int>(nodes_.size())) nodes_.push_back({at.point, {}, at.vertex, at.edge, at.cut});
    if (at.freeDirection == 0 && nodes_[number].uvs.empty()) nodes_[number].uvs = {at.uv};
    return number;
  };
  std::vector<bool> isUsed(places_.size());
  for (const auto& triangle : triangulation_.GetTriangles()) {
    for (int corner : triangle.corners) {
      if (triangle.winding != 0) isUsed[corner] = true;
    }
  }
  for (int place = 0; place < static_cast<int>(places_.size()); ++place) {
    if (isUsed[place]) node(place);
  }
  for (const auto& triangle : triangulation_.GetTriangles()) {
    if (triangle.winding == 0) continue;
    const int a = node(triangle.corners[0]), b = node(triangle.corners[1]), c = node(triangle.corners[2]);
    if (a == b || b == c || c == a) continue;  // has no area in space
    triangles_.push_back({a, b, c});
    for (int i = 0; i < 3; ++i) {
      const int place = triangle.corners[i];
      if (places_[place].at.freeDirection == 0) continue;
      const VyrMathPoint2D others =
          places_[triangle.corners[(i + 1) % 3]].at.uv + places_[triangle.corners[(i + 2) % 3]].at.uv;
      nodes_[nodeOf[place]].uvs.push_back(GetUVTowards(place, others * 0.5));
    }
  }
  // A border that passes beside a pole may leave it without a triangle.
  for (int place = 0; place < static_cast<int>(places_.size()); ++place) {
    if (nodeOf[place] >= 0 && nodes_[nodeOf[place]].uvs.empty()) nodes_[nodeOf[place]].uvs = {places_[place].at.uv};
  }
}
