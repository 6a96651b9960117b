#include "BodyMeasures.h"

#include <functional>
#include <optional>
#include <stdexcept>
#include <utility>

#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCurveFoot.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrExtrusionSurface.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrLoop.h"
#include "VyrMathConstants.h"
#include "VyrPCurve.h"
#include "VyrPlane.h"
#include "VyrShell.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrVertex.h"

namespace {
// Gauss formula with eight places on each of a few equal parts.
double Integrate(const std::function<double(double)>& f, double low, double high, int parts) {
  constexpr double kPlaces[] = {0.1834346424956498, 0.5255324099163290, 0.7966664774136267, 0.9602898564975363};
  constexpr double kWeights[] = {0.3626837833783620, 0.3137066458778873, 0.2223810344533745, 0.1012285362903763};
  double sum = 0;
  for (int part = 0; part < parts; ++part) {
    const double half = (high - low) / parts / 2, middle = low + (2 * part + 1) * half;
    for (int i = 0; i < 4; ++i) {
      sum += half * kWeights[i] * (f(middle - half * kPlaces[i]) + f(middle + half * kPlaces[i]));
    }
  }
  return sum;
}

// The same in ever smaller parts where the function changes quickly.
double IntegrateClosely(const std::function<double(double)>& f, double low, double high, double whole, int depth = 0) {
  constexpr double kExact = 1e-7;
  constexpr int kDeepest = 20;
  const double middle = (low + high) / 2, first = Integrate(f, low, middle, 1), second = Integrate(f, middle, high, 1);
  if (depth == kDeepest || std::abs(first + second - whole) < kExact * std::max(1.0, std::abs(whole))) {
    return first + second;
  }
  return IntegrateClosely(f, low, middle, first, depth + 1) + IntegrateClosely(f, middle, high, second, depth + 1);
}

// Part of a border curve on which v only rises or only falls, or the short way from one curve's end to the next one's
// start.
struct Flank {
  const VyrPCurve* curve;  // none for a straight way by `step`, with t from 0 to 1
  VyrMathVector2D shift;
  double from, to;
  VyrMathVector2D step;

  VyrMathPoint2D At(double t, VyrMathVector2D* way = nullptr) const {
    if (!curve) {
      if (way) *way = step;
      return VyrMathPoint2D(0, 0) + shift + step * t;
    }
    VyrPCrvEvalLocal at;
    curve->EvalUVAt(t, way ? 1 : 0, at);
    if (way) *way = at.d1;
    return at.uv + shift;
  }
  // Place at which the flank crosses a height between those of its ends: along its tangent, or halfway where that leads
  // out of what is left.
  double Cross(double v, bool rises) const {
    constexpr double kNear = 1e-9;  // the next place is exact
    double low = from, high = to, t = (low + high) / 2;
    for (int i = 0; i < 60; ++i) {
      VyrMathVector2D way;
      const VyrMathPoint2D at = At(t, &way);
      ((at.GetY() < v) == rises ? low : high) = t;
      const double move = (v - at.GetY()) / way.GetY();
      if (std::abs(move) <= kNear * (to - from)) return at.GetX() + way.GetX() * move;
      t = t + move > low && t + move < high ? t + move : (low + high) / 2;
    }
    return At(t).GetX();
  }
};

// Where the curve turns back from rising (1) or falling (-1): beside a pole that may be far from any sample.
double FindTurn(const Flank& flank, int way, double low, double high) {
  for (int i = 0; i < 60; ++i) {
    const double third = (high - low) / 3, a = low + third, b = high - third;
    if ((flank.At(a).GetY() - flank.At(b).GetY()) * way < 0) {
      low = a;
    } else {
      high = b;
    }
  }
  return (low + high) / 2;
}

void AddFlanks(const VyrBorderUse& use, std::vector<Flank>& flanks) {
  constexpr int kSamples = 256;  // beside a pole a border may turn there and back within a short way
  const double start = std::min(use.start, use.end).GetParam(), end = std::max(use.start, use.end).GetParam();
  Flank flank{use.pcurve, use.shift, start, start, {}};
  double height = flank.At(start).GetY();
  int way = 0;
  for (int i = 1; i <= kSamples; ++i) {
    const double next = start + (end - start) * i / kSamples;
    const double former = std::exchange(height, flank.At(next).GetY()), rise = height - former;
    const int turn = std::abs(rise) < 1e-12 ? 0 : rise > 0 ? 1 : -1;
    if (way != 0 && turn != way) {
      if (turn != 0) flank.to = FindTurn(flank, way, std::max(flank.from, 2 * flank.to - next), next);
      flanks.push_back(flank);
      flank.from = flank.to;
    }
    way = turn;
    flank.to = next;
    if (way == 0) flank.from = next;
  }
  if (way != 0) flanks.push_back(flank);
}

// Border curves meet within the resolution only, and end farther apart at a joined vertex. What is one place in space
// may be a whole turn away.
void AddJoint(const VyrBorderUse& use, const VyrBorderUse& next, double resolution, std::vector<Flank>& flanks) {
  constexpr double kSlowest = 0.02;  // of a surface, in space
  const double apart = use.pcurve->EvalPoint(use.end).DistanceTo(next.pcurve->EvalPoint(next.start));
  VyrPCrvEvalLocal end, start;
  use.pcurve->EvalUVAt(use.end.GetParam(), 0, end);
  next.pcurve->EvalUVAt(next.start.GetParam(), 0, start);
  const VyrMathPoint2D from = end.uv + use.shift;
  const VyrMathVector2D step = start.uv + next.shift - from;
  if (step.GetY() == 0 || std::abs(step.GetY()) > 2 * resolution + apart / kSlowest) return;
  flanks.push_back({nullptr, from - VyrMathPoint2D(0, 0), 0, 1, step});
}

// On a closed surface a hole may be drawn whole turns away from the border around it.
void MoveInto(const std::vector<Flank>& border, const VyrSurface& surface, std::vector<Flank>& hole) {
  const auto getLowest = [](const std::vector<Flank>& flanks, int k) {
    constexpr int kParts = 64;  // a hole may lie close to where its border turns
    double lowest = VyrMathInfinite;
    for (const Flank& flank : flanks) {
      for (int i = 0; i <= kParts; ++i) {
        const VyrMathPoint2D at = flank.At(flank.from + i * (flank.to - flank.from) / kParts);
        lowest = std::min(lowest, k == 0 ? at.GetX() : at.GetY());
      }
    }
    return lowest;
  };
  double shift[2] = {0, 0};
  for (const int k : {0, 1}) {
    constexpr double kNoise = 1e-3;  // in turns: a hole may touch its border
    const double period = surface.GetPeriod(k + 1);
    if (period > 0) shift[k] = period * std::floor((getLowest(hole, k) - getLowest(border, k)) / period + kNoise);
  }
  for (Flank& flank : hole) flank.shift = flank.shift - VyrMathVector2D(shift[0], shift[1]);
}

// A border that goes round the surface, or leaves both its poles in the face, has the face beyond it up to the poles.
bool ReachesPole(const VyrFlatBorder& border, const VyrSurface& surface) {
  const auto isHole = [](const auto& chain) { return chain->GetArea() < 0; };
  const auto isRound = [](const auto& chain) { return chain->GetTurns(0) != 0; };
  return surface.GetPeriod(1) > 0 && surface.GetPeriod(2) == 0 &&
         (std::ranges::any_of(border.GetChains(), isRound) || std::ranges::all_of(border.GetChains(), isHole));
}

// Places at which the line of constant v comes into the face and leaves it, by turns.
std::vector<double> OrderRoundSurface(const VyrFlatBorder& border, double period, double v,
                                      std::vector<double> places) {
  if (places.empty()) return border.IsInside({0, v}) ? std::vector{0.0, period} : places;
  for (double& place : places) place -= std::floor(place / period) * period;
  std::ranges::sort(places);
  places.push_back(places.front() + period);
  std::size_t widest = 1;
  for (std::size_t i = 1; i < places.size(); ++i) {
    if (places[i] - places[i - 1] > places[widest] - places[widest - 1]) widest = i;
  }
  const bool isInside = border.IsInside({(places[widest] + places[widest - 1]) / 2, v});
  if ((widest % 2 == 1) == isInside) {
    places.pop_back();
  } else {
    places.erase(places.begin());
  }
  return places;
}

// Integral over the trimmed face of a function that does not depend on v, as along the way of an extrusion: once round
// the border.
double IntegrateRound(const VyrFace& face, const std::function<double(double)>& f) {
  const auto border = VyrFaceBorder::Get(&face);
  const double middle = border->GetParamLimits().GetParam(0.5, 0.5).GetV(), period = face.GetSurface()->GetPeriod(1);
  double sum = 0, area = 0;
  for (int i = 1; const VyrLoop* const loop = face.GetDomain(i); ++i) {
    std::vector<VyrBorderUse> uses;
    for (const VyrBorderUse& use : border->GetUses()) {
      if (use.loop == loop && use.edge && use.side != 2) uses.push_back(use);
    }
    for (std::size_t k = 0; k < uses.size(); ++k) {
      const VyrBorderUse &use = uses[k], &next = uses[(k + 1) % uses.size()];
      const double start = std::min(use.start, use.end).GetParam(), end = std::max(use.start, use.end).GetParam();
      const int sense = use.start < use.end ? 1 : -1;
      std::vector<double> stops{start};
      use.pcurve->GetBreaks(start, end, stops);
      stops.push_back(end);
      const auto flat = [&](double t) {
        VyrPCrvEvalLocal at;
        use.pcurve->EvalUVAt(t, 1, at);
        return (at.uv.GetY() - middle) * at.d1.GetX();
      };
      const auto weighted = [&](double t) {
        VyrPCrvEvalLocal at;
        use.pcurve->EvalUVAt(t, 1, at);
        return at.d1.GetX() == 0 ? 0 : (at.uv.GetY() - middle) * at.d1.GetX() * f(at.uv.GetX() + use.shift.GetX());
      };
      for (std::size_t j = 1; j < stops.size(); ++j) {
        const double low = stops[j - 1], high = stops[j];
        sum += sense * IntegrateClosely(weighted, low, high, Integrate(weighted, low, high, 1));
        area += sense * Integrate(flat, low, high, 1);
      }
      // Joined curves end apart.
      VyrPCrvEvalLocal from, to;
      use.pcurve->EvalUVAt(use.end.GetParam(), 0, from);
      next.pcurve->EvalUVAt(next.start.GetParam(), 0, to);
      double step = to.uv.GetX() - from.uv.GetX();
      if (period > 0) step -= period * std::round(step / period);
      sum += step * ((from.uv.GetY() + to.uv.GetY()) / 2 - middle) * f(from.uv.GetX());
    }
  }
  return area > 0 ? sum : -sum;
}

// Integral of f(u, v) over the trimmed face: along lines of constant v from border to border.
double IntegrateOver(const VyrFace& face, const std::function<double(double, double)>& f) {
  const auto border = VyrFaceBorder::Get(&face);
  const VyrSurface& surface = *face.GetSurface();
  if (VyrAs<VyrExtrusionSurface>(&surface)) return IntegrateRound(face, [&](double u) { return f(u, 0); });
  std::vector<Flank> flanks;
  std::vector<const VyrLoop*> loops;
  for (int i = 1; const VyrLoop* const loop = face.GetDomain(i); ++i) loops.push_back(loop);
  std::ranges::stable_partition(loops, [](const VyrLoop* loop) { return loop->GetLocation() == 1; });
  for (const VyrLoop* const loop : loops) {
    std::vector<Flank> own;
    std::vector<VyrBorderUse> uses;
    for (const VyrBorderUse& use : border->GetUses()) {
      if (use.loop == loop && use.edge && use.side != 2) uses.push_back(use);
    }
    for (std::size_t k = 0; k < uses.size(); ++k) {
      AddFlanks(uses[k], own);
      AddJoint(uses[k], uses[(k + 1) % uses.size()], surface.GetTolerance().GetResolution(), own);
    }
    if (!flanks.empty() && !own.empty()) MoveInto(flanks, surface, own);
    flanks.insert(flanks.end(), own.begin(), own.end());
  }
  std::vector<double> heights;  // of both ends of each
  for (const Flank& flank : flanks)
    heights.insert(heights.end(), {flank.At(flank.from).GetY(), flank.At(flank.to).GetY()});
  const std::vector<double> ends = heights;
  if (heights.empty()) throw std::logic_error("A face without border cannot be measured.");
  const bool reachesPole = ReachesPole(border->GetFlatBorder(), surface);
  if (reachesPole) {
    const VyrSurLimits& limits = border->GetParamLimits();
    heights.insert(heights.end(), {limits.GetLow().GetV(), limits.GetHigh().GetV()});
  }
  std::sort(heights.begin(), heights.end());
  surface.GetBreaks(2, heights.front(), heights.back(), heights);
  std::sort(heights.begin(), heights.end());
  double sum = 0;
  for (std::size_t i = 1; i < heights.size(); ++i) {
    const double low = heights[i - 1], high = heights[i];
    if (high - low < 1e-9) continue;
    const auto alongU = [&](double v) {
      std::vector<double> places;
      for (std::size_t k = 0; k < flanks.size(); ++k) {
        const double a = ends[2 * k], b = ends[2 * k + 1];
        if (std::min(a, b) < v && v < std::max(a, b)) places.push_back(flanks[k].Cross(v, a < b));
      }
      std::sort(places.begin(), places.end());
      if (reachesPole) {
        places = OrderRoundSurface(border->GetFlatBorder(), surface.GetPeriod(1), v, std::move(places));
      }
      double row = 0;
      for (std::size_t k = 1; k < places.size(); k += 2) {
        std::vector<double> stops{places[k - 1]};
        surface.GetBreaks(1, places[k - 1], places[k], stops);
        stops.push_back(places[k]);
        for (std::size_t j = 1; j < stops.size(); ++j) {
          row += Integrate([&](double u) { return f(u, v); }, stops[j - 1], stops[j], 2);
        }
      }
      return row;
    };
    // Finer at the ends, where a round border runs along the lines, and where a border turns sharply.
    const double middle = (low + high) / 2, half = (high - low) / 2;
    const auto strip = [&](double t) { return alongU(middle + half * std::sin(t)) * half * std::cos(t); };
    constexpr double kQuarter = 1.5707963267948966;
    for (const double from : {-kQuarter, 0.0}) {
      sum += IntegrateClosely(strip, from, from + kQuarter, Integrate(strip, from, from + kQuarter, 1));
    }
  }
  return sum;
}

// Half the cross products along an edge, from vertex to vertex by way of its curve, which may end beside them.
VyrMathVector MeasureAlong(const VyrEdge& edge) {
  const VyrEdgeCurve* const curve = edge.GetCurve();
  VyrCrvParam from, to;
  edge.GetEndParams(from, to);
  const VyrMathPoint ends[] = {curve->EvalPoint(from), curve->EvalPoint(to)};
  const VyrMathPoint way[] = {edge.GetStartVertex()->GetMathPoint(), ends[0], ends[1],
                              edge.GetEndVertex()->GetMathPoint()};
  VyrMathVector area;
  for (const int k : {1, 2, 3}) area += ((way[k - 1] - VyrMathO) ^ (way[k] - VyrMathO)) * 0.5;
  if (curve->IsStraight()) return area;
  const double start = from.GetParam(), end = to.GetParam();
  // Near its end a long curve may bend within a short way.
  const std::vector<double> knots = VyrGetKnots(*curve, std::min(start, end), std::max(start, end));
  double beneath[3]{};
  for (int k = 0; k < 3; ++k) {
    const auto sweep = [&](double t) {
      const VyrCrvParam at(t, curve);
      const VyrMathVector both = (curve->EvalPoint(at) - ends[0]) ^ curve->EvalFirstDerivative(at);
      return 0.5 * (k == 0 ? both.GetX() : k == 1 ? both.GetY() : both.GetZ());
    };
    for (std::size_t i = 1; i < knots.size(); ++i)
      beneath[k] += IntegrateClosely(sweep, knots[i - 1], knots[i], Integrate(sweep, knots[i - 1], knots[i], 1));
  }
  return area + VyrMathVector(beneath[0], beneath[1], beneath[2]) * (start < end ? 1 : -1);
}

// A third of a flat face's area times the height of its plane over a point. Edges that nearly run together can't
// mislead it. None for a face that is not flat.
std::optional<double> MeasureBeneathFlat(const VyrFace& face, const VyrMathPoint& from) {
  const auto* const plane = VyrAs<VyrPlane>(face.GetSurface());
  if (!plane) return std::nullopt;
  VyrMathVector area;
  for (int i = 1; const VyrLoop* const loop = face.GetDomain(i); ++i) {
    for (const VyrUse& use : loop->GetUses()) {
      if (std::abs(use.sense) != 1 || use.held->GetDimension() != 1) continue;
      area += MeasureAlong(static_cast<const VyrEdge&>(*use.held)) * use.sense;
    }
  }
  const VyrMathVector& normal = plane->GetNormal();
  return (plane->EvalPoint({0, 0}) - from) * normal * (area * normal) / 3;
}
}  // namespace

double MeasureArea(const VyrTopology* topology) {
  VyrListPtrVyrCell faces;
  topology->GetAllCells(faces, 2);
  double area = 0;
  for (const VyrCell* cell : faces) {
    const auto* const face = static_cast<const VyrFace*>(cell);
    area += IntegrateOver(*face, [&](double u, double v) {
      VyrMathVector du, dv;
      face->GetSurface()->EvalFirstDerivatives({u, v}, du, dv);
      return (du ^ dv).Norm();
    });
  }
  return area;
}

double MeasureVolume(const VyrBody* body) {
  VyrListPtrVyrDomain shells;
  body->GetAllDomains(shells, 2, 2);
  // From afar the gaps of a small body would count as much as the body.
  VyrMathBox box;
  for (const VyrDomain* shell : shells) {
    VyrMathBox part;
    if (shell->GetBoundingBox(part)) box.AddInside(part);
  }
  const VyrMathPoint middle = box.GetCenter();
  double volume = 0;
  for (const VyrDomain* shell : shells) {
    for (int i = 1; i <= shell->GetNbCells(); ++i) {
      short inShell = 1, onSurface = 1;
      const auto* const face = static_cast<const VyrFace*>(shell->GetCell(i, &inShell));
      const VyrSurface* const surface = face->GetSurface(&onSurface);
      if (const std::optional<double> beneath = MeasureBeneathFlat(*face, middle)) {
        volume -= inShell * *beneath;
        continue;
      }
      volume -= inShell * onSurface * IntegrateOver(*face, [&](double u, double v) {
                  VyrSurDerivatives at;
                  surface->EvalAt(u, v, 1, at);
                  return (at.GetPoint() - middle) * (at(1, 0) ^ at(0, 1)) / 3;
                });
    }
  }
  return volume;
}

double MeasureLength(const VyrTopology* topology) {
  VyrListPtrVyrCell edges;
  topology->GetAllCells(edges, 1);
  double length = 0;
  for (const VyrCell* edge : edges) length += static_cast<const VyrEdge*>(edge)->GetLength();
  return length;
}
