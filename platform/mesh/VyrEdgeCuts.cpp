#include "VyrEdgeCuts.h"

#include <array>

#include "VyrBody.h"
#include "VyrCurveTessellator.h"
#include "VyrCylinder.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrMathConstants.h"
#include "VyrMathSegment.h"
#include "VyrPCurve.h"
#include "VyrPlane.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrVertex.h"

namespace {
// How fast the tangent plane of a surface turns about a curve on it, for one unit of length along the curve.
double GetTwist(const VyrSurface& surface, const VyrSurParam& at, const VyrMathVector& along) {
  VyrSurDerivatives d;
  surface.EvalAt(at.GetU(), at.GetV(), 2, d);
  const VyrMathVector su = d(1, 0), sv = d(0, 1);
  VyrMathVector normal = su ^ sv, tangent = along;
  const double area = normal.Normalize();
  if (area == 0 || tangent.Normalize() == 0) return 0;
  const VyrMathVector across = normal ^ tangent;
  // Components of a tangent vector in the derivatives: v = a su + b sv.
  const auto split = [&](const VyrMathVector& v) {
    return std::pair((v ^ sv) * normal / area, (su ^ v) * normal / area);
  };
  const auto [a1, b1] = split(tangent);
  const auto [a2, b2] = split(across);
  return normal * (d(2, 0) * (a1 * a2) + d(1, 1) * (a1 * b2 + a2 * b1) + d(0, 2) * (b1 * b2));
}

// Triangles beside the chord of a plane or a cylinder are no farther from it than the chord.
bool IsFlatBesideChords(const VyrSurface& surface) {
  return surface.IsATypeOf(VyrPlane::kTypeId) || surface.IsATypeOf(VyrCylinder::kTypeId);
}

// Halves what is too long, and the halves again.
template <class IsTooLong>
std::vector<double> Halve(std::vector<double> places, IsTooLong isTooLong) {
  constexpr int kMostHalvings = 8;
  for (int round = 0; round < kMostHalvings; ++round) {
    std::vector<double> finer = {places.front()};
    for (std::size_t i = 1; i < places.size(); ++i) {
      const double from = places[i - 1], to = places[i];
      if (isTooLong(from, to)) finer.push_back(from + (to - from) / 2);
      finer.push_back(to);
    }
    if (finer.size() == places.size()) break;
    places = std::move(finer);
  }
  return places;
}

// Points that may go and lie on the chord without them would make triangles without width.
void DropBesideChords(const std::vector<bool>& mayGo, double resolution, std::vector<VyrMathPoint>& points,
                      std::vector<VyrCrvParam>& params) {
  std::size_t count = 1, last = 0;  // what stays moves up; the last of it is told by its old place
  const std::vector<VyrMathPoint> all = points;
  for (std::size_t i = 1; i < all.size(); ++i) {
    bool isOnChord = i + 1 < all.size() && mayGo[i];
    for (std::size_t k = last + 1; isOnChord && k <= i; ++k) {
      isOnChord = DistanceMinToSegment(all[k], all[last], all[i + 1]) <= resolution;
    }
    if (isOnChord) continue;
    last = i;
    points[count] = all[i];
    params[count++] = params[i];
  }
  points.resize(count);
  params.resize(count);
}
}  // namespace

const VyrKroEdgeTess* VyrEdgeCuts::Get(VyrEdge* edge) {
  const auto [place, isNew] = cuts_.try_emplace(edge);
  if (isNew) place->second = Cut(edge);
  return place->second.get();
}

const VyrEdgeCuts::Places& VyrEdgeCuts::GetPlaces(VyrEdge* edge) {
  const auto [known, isNew] = places_.try_emplace(edge);
  VyrEdgeCurve* const curve = edge->GetCurve();
  const VyrCrvLimits limits = edge->GetLimits();
  if (!isNew || !curve || limits.GetState() != 0) return known->second;

  if (IsFitted(edge)) return known->second = FindFittingPlaces(edge);
  VyrCurveTessellator tessellator(GetEdgeSag(edge), settings_.GetMaxAngle());
  tessellator.SetStep(settings_.GetStep());
  tessellator.AddCurve(curve, limits);
  tessellator.Run();
  const VyrMathSetOfPointsND& cuts = *tessellator.GetParameters();
  const Places places(cuts.GetPoint(0), cuts.GetPoint(0) + cuts.GetNumberOfPoints());
  return known->second = CutForFaces(edge, *curve, places);
}

std::unique_ptr<VyrKroEdgeTess> VyrEdgeCuts::Cut(VyrEdge* edge) {
  const VyrEdgeCurve* const curve = edge->GetCurve();
  VyrVertex *first, *last;
  edge->GetVertices(first, last);
  Places places = GetPlaces(edge);
  if (places.empty() || !first || !last) return nullptr;
  if (!IsFitted(edge)) places = CutForBorders(edge, *curve, std::move(places));

  VyrCrvParam from, to;
  edge->GetEndParams(from, to);
  if (to < from) std::reverse(places.begin(), places.end());
  // The vertex is one place for all cells that meet there. A break of the curve may lie right beside it.
  const double resolution = edge->GetTolerance().GetResolution();
  const auto settle = [&](const VyrMathPoint& point, const VyrCell& on) {
    return fitting_ ? fitting_->Settle(point, on) : point;
  };
  const VyrMathPoint end = settle(last->GetMathPoint(), *last);
  std::vector<VyrMathPoint> points{settle(first->GetMathPoint(), *first)};
  std::vector<VyrCrvParam> params{VyrCrvParam(places.front(), curve)};
  std::vector<bool> mayGo{false};
  // What lies between a vertex and its new place has gone.
  const auto isPassed = [&](const VyrMathPoint& point, const VyrVertex* vertex) {
    const VyrMathPoint* const corner = fitting_ ? fitting_->FindCorner(vertex) : nullptr;
    const VyrMathPoint place = vertex->GetMathPoint();
    return corner && point.DistanceTo(place) <= corner->DistanceTo(place) + resolution;
  };
  for (std::size_t i = 1; i + 1 < places.size(); ++i) {
    const VyrCrvParam at(places[i], curve);
    const VyrMathPoint onCurve = curve->EvalPoint(at), point = settle(onCurve, *edge);
    if (isPassed(onCurve, first) || isPassed(onCurve, last)) continue;
    if (std::min(point.DistanceTo(points.back()), point.DistanceTo(end)) <= resolution) continue;
    points.push_back(point);
    params.push_back(at);
    const bool isTheirs = IsFitted(edge) && std::ranges::binary_search(fitting_->GetCuts(edge), places[i]);
    mayGo.push_back(!isTheirs && (IsFitted(edge) || !(point == onCurve)));
  }
  points.push_back(end);
  params.push_back(VyrCrvParam(places.back(), curve));
  DropBesideChords(mayGo, resolution, points, params);
  return std::make_unique<VyrKroEdgeTess>(std::move(points), std::move(params));
}

double VyrEdgeCuts::GetEdgeSag(const VyrEdge* edge) const {
  VyrListPtrVyrCell faces;
  if (body_) edge->GetBoundedCells(body_, faces);
  const bool isEasy = std::ranges::all_of(
      faces, [](VyrCell* face) { return IsFlatBesideChords(*static_cast<VyrFace*>(face)->GetSurface()); });
  return std::min(settings_.GetSag1D(), settings_.GetSag() / (isEasy ? 1 : 2));
}

// What the other mesh has there comes first. The spaces between are halved as far as they need it, so that they have
// the same places on both borders of a cone or a cylinder.
VyrEdgeCuts::Places VyrEdgeCuts::FindFittingPlaces(VyrEdge* edge) const {
  const VyrEdgeCurve* const curve = edge->GetCurve();
  const VyrCrvLimits limits = edge->GetLimits();
  const double resolution = edge->GetTolerance().GetResolution(), sag = GetEdgeSag(edge),
               end = limits.GetHigh().GetParam();
  const auto eval = [&](double at) { return curve->EvalPoint(VyrCrvParam(at, curve)); };
  const auto isApart = [&](double a, double b) { return a < b && eval(a).DistanceTo(eval(b)) > resolution; };
  Places stops{limits.GetLow().GetParam()};
  for (const double cut : fitting_->GetCuts(edge)) {
    if (isApart(stops.back(), cut) && isApart(cut, end)) stops.push_back(cut);
  }
  stops.push_back(end);

  Places places{stops.front()};
  const auto add = [&](const auto& self, double from, double to, double room) -> void {
    const auto isNear = [&](double part) {
      return DistanceMinToSegment(eval(from + (to - from) * part), eval(from), eval(to)) <= room;
    };
    const double middle = from + (to - from) / 2;
    if (std::ranges::all_of(std::array{0.25, 0.5, 0.75}, isNear) || !isApart(from, middle)) {
      places.push_back(to);
      return;
    }
    self(self, from, middle, sag);
    self(self, middle, to, sag);
  };
  for (std::size_t i = 1; i < stops.size(); ++i) add(add, stops[i - 1], stops[i], fitting_->GetRoom());
  return places;
}

// A triangle on a chord stands as far from the face as the face turns along the chord. Beside a pole a straight line of
// the parameter plane leaves the edge however straight that is, and the face would have triangles behind its border.
VyrEdgeCuts::Places VyrEdgeCuts::CutForFaces(const VyrEdge* edge, const VyrEdgeCurve& curve, Places places) const {
  VyrListPtrVyrCell faces;
  if (body_ && settings_.GetSag() < VyrMathInfinite) edge->GetBoundedCells(body_, faces);
  std::vector<const VyrPCurve*> lines;
  for (VyrCell* cell : faces) {
    auto* face = static_cast<VyrFace*>(cell);
    if (face->GetSurface()->IsATypeOf(VyrPlane::kTypeId)) continue;  // planes do not turn
    if (const VyrPCurve* line = edge->GetPCurve(face)) lines.push_back(line);
  }
  if (lines.empty()) return places;

  const auto isTooLong = [&](double from, double to) {
    VyrCrvEvalLocal at;
    const double middle = from + (to - from) / 2;
    const VyrMathPoint a = curve.EvalPoint(VyrCrvParam(from, &curve)), b = curve.EvalPoint(VyrCrvParam(to, &curve));
    curve.EvalAt(middle, 1, at);
    const double square = a.SquareDistanceTo(b);
    return std::any_of(lines.begin(), lines.end(), [&](const VyrPCurve* line) {
      const auto getUV = [&](double place) {
        return line->EvalSurParam(curve.ConvertParam(VyrCrvParam(place, &curve), line));
      };
      const VyrSurface& surface = *line->GetSurface();
      if (std::abs(GetTwist(surface, getUV(middle), at.d1)) * square > 8 * settings_.GetSag()) return true;
      const VyrSurParam first = getUV(from), last = getUV(to);
      const VyrSurParam between((first.GetU() + last.GetU()) / 2, (first.GetV() + last.GetV()) / 2);
      // Both ends on the surface, too: beside a joint the edge's own places lie apart from it, however short the piece.
      return DistanceMinToSegment(surface.EvalPoint(between), surface.EvalPoint(first), surface.EvalPoint(last)) >
             settings_.GetSag();
    });
  };
  return Halve(std::move(places), isTooLong);
}

// A chord leaves its curve on one side. What another edge has there would come to lie on the wrong side of it.
VyrEdgeCuts::Places VyrEdgeCuts::CutForBorders(VyrEdge* edge, const VyrEdgeCurve& curve, Places places) {
  if (!body_ || curve.IsStraight()) return places;
  VyrListPtrVyrCell faces;
  edge->GetBoundedCells(body_, faces);
  return Halve(std::move(places), [&](double from, double to) {
    return std::ranges::any_of(
        faces, [&](VyrCell* face) { return IsPastBorder(edge, static_cast<VyrFace*>(face), from, to); });
  });
}

bool VyrEdgeCuts::IsPastBorder(VyrEdge* edge, VyrFace* face, double from, double to) {
  constexpr double kLeastSag = 2;  // resolutions: a middle nearer to its chord would make a triangle without width
  constexpr double kRoom = 0.5;    // sags, between the chord and the other edge
  const double leastSag = kLeastSag * face->GetTolerance().GetResolution();
  const VyrEdgeCurve& curve = *edge->GetCurve();
  const auto eval = [](const VyrEdgeCurve& on, double at) { return on.EvalPoint(VyrCrvParam(at, &on)); };
  const VyrMathPoint start = eval(curve, from), end = eval(curve, to), middle = eval(curve, (from + to) / 2);
  const VyrMathVector chord = end - start;
  const double length = chord.Norm();
  const double whole = ((middle - start) ^ chord).Norm() / length;
  if (!(whole > leastSag)) return false;
  VyrMathBox box(start, end);
  box.AddInside(middle);
  const auto [known, isNew] = borders_.try_emplace(face);
  if (isNew) known->second = VyrFaceBorder::Find(face);
  const std::shared_ptr<const VyrFaceBorder> border = known->second;
  if (!border) return false;
  VyrListPtrVyrEdge others;
  for (const int number : border->FindUsesNear(box, whole)) {
    VyrEdge* const other = border->GetUses()[number].edge;
    if (other && other != edge) others.Append(other);
  }
  const VyrPCurve* const line = edge->GetPCurve(face);
  if (!others.Size() || !line) return false;

  // The part of the sag that lies in the face.
  const VyrSurParam uv = line->EvalSurParam(curve.ConvertParam(VyrCrvParam((from + to) / 2, &curve), line));
  VyrMathVector normal;
  if (!face->GetSurface()->EvalNormal(uv, normal)) return false;
  VyrMathVector aside = normal ^ chord;
  if (aside.Normalize() == 0) return false;
  const double sag = (middle - start) * aside;
  if (std::abs(sag) <= leastSag) return false;
  // Nearer to the curve than the resolution it is on that.
  const double onCurve = face->GetTolerance().GetResolution() / std::abs(sag);
  const auto isPast = [&](const VyrMathPoint& point) {
    const VyrMathVector way = point - start;
    const double ratio = way * chord / (length * length), height = way * aside / sag;
    return ratio > 0 && ratio < 1 && height > -kRoom && height < 4 * ratio * (1 - ratio) - onCurve &&
           std::abs(way * normal) < length / 2;
  };
  return std::ranges::any_of(others, [&](VyrEdge* other) {
    const Places& places = GetPlaces(other);
    for (std::size_t i = 0; i < places.size(); ++i) {
      const VyrEdgeCurve& there = *other->GetCurve();
      if (isPast(eval(there, places[i]))) return true;
      if (i > 0 && isPast(eval(there, (places[i - 1] + places[i]) / 2))) return true;
    }
    return false;
  });
}
