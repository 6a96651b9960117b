/*
 * Copies wires into a new body so that edges which meet in a vertex end at one shared place. A
 * fresh copier takes a wire in two passes: it gathers where the middle ways of the edges end at
 * the vertices, then averages those places and moves the ways to them. The passes cannot be
 * merged, because a mean is settled only when the last end is in. A way that already is one curve
 * in the right place keeps that curve; otherwise it becomes a line or a cubic NURBS curve.
 */
#include "VyrTopMostContinuousGeoInWire.h"

#include <array>

#include "VyrAllDomainsOf.h"
#include "VyrAssocTable.h"
#include "VyrBody.h"
#include "VyrCurvePart.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalList.h"
#include "VyrLine.h"
#include "VyrNurbsCurve.h"
#include "VyrUnfinishedBody.h"
#include "VyrVertex.h"
#include "VyrWire.h"

namespace {

// The way in the middle of an edge's curves, as its edge curve runs, moved so that it leads from one place to another.
class MiddleWay {
public:
  explicit MiddleWay(const VyrEdge& edge) : MiddleWay(*edge.GetCurve(), edge.GetLimits()) {}
  MiddleWay(const VyrEdgeCurve& curve, const VyrCrvLimits& limits)
      : curve_(curve), low_(limits.GetLow().GetParam()), high_(limits.GetHigh().GetParam()) {}

  VyrMathPoint GetStart() const { return GetPoint(low_); }
  VyrMathPoint GetEnd() const { return GetPoint(high_); }
  // Afterwards the way leads exactly from start to end. Either offset has weight zero at the
  // opposite limit, so the two lines do not disturb each other, and a further move adds to the
  // earlier ones.
  void Move(const VyrMathPoint& start, const VyrMathPoint& end) {
    atLow_ += start - GetStart();
    atHigh_ += end - GetEnd();
  }
  // One curve lies there already.
  bool IsCurve(double tolerance) const {
    return curve_.GetNbCurves() == 1 && atLow_.Norm() <= tolerance && atHigh_.Norm() <= tolerance;
  }
  VyrCurve* MakeCurve(double tolerance) const;

private:
  // The mean of the points on the curves at one parameter, plus both offsets blended linearly.
  // With two curves the mean is first + (other - first) / 2, the midpoint; a quarter of the way
  // along, three quarters of atLow_ and one quarter of atHigh_ are added. The limits must differ,
  // since the ratio divides by their distance.
  VyrMathPoint GetPoint(double t) const {
    const VyrCrvParam at(t, &curve_);
    const VyrMathPoint first = curve_.EvalPoint(at);
    VyrMathVector aside;
    for (int i = 2; i <= curve_.GetNbCurves(); ++i) {
      const VyrCurve* const other = curve_.GetCurve(i);
      aside += other->EvalPoint(curve_.ConvertParam(at, other)) - first;
    }
    const double ratio = (t - low_) / (high_ - low_);
    return first + aside / curve_.GetNbCurves() + atLow_ * (1 - ratio) + atHigh_ * ratio;
  }

  // Between two breaks, where the way is smooth.
  struct Stretch {
    double low, high;
  };
  // Slope at t of the parabola through three nearby points. Well inside the stretch t is the
  // middle, the second term vanishes and a central difference remains. Near a bound the window is
  // clipped so that it does not reach over a break, and the second term corrects for t lying off
  // the middle.
  VyrMathVector GetDerivative(double t, const Stretch& smooth) const {
    const double step = (smooth.high - smooth.low) / 1000;
    const double from = std::max(t - step, smooth.low), to = std::min(t + step, smooth.high);
    const double half = (to - from) / 2, middle = from + half;
    const VyrMathPoint a = GetPoint(from), m = GetPoint(middle), b = GetPoint(to);
    return (b - a) / (2 * half) + ((a - m) + (b - m)) * ((t - middle) / (half * half));
  }

  struct Cubic {
    double from, to;
    std::array<VyrMathPoint, 4> poles;
  };
  // Appends as many as it takes to stay within the tolerance.
  void AddCubics(double from, double to, const Stretch& smooth, double tolerance, std::vector<Cubic>& cubics) const;

  const VyrEdgeCurve& curve_;
  double low_, high_;
  VyrMathVector atLow_, atHigh_;
};

// Builds a cubic from the end points and end slopes, with the inner poles a third of the interval
// along those slopes, and halves the interval while the cubic strays. The lower half goes first,
// so the list stays in parameter order, which MakeCurve needs for its knots.
void MiddleWay::AddCubics(double from, double to, const Stretch& smooth, double tolerance,
                          std::vector<Cubic>& cubics) const {
  const VyrMathPoint start = GetPoint(from), end = GetPoint(to);
  const double third = (to - from) / 3;
  const Cubic cubic{
      from, to, {start, start + GetDerivative(from, smooth) * third, end - GetDerivative(to, smooth) * third, end}};
  const auto isNear = [&](double s) {
    const double r = 1 - s;
    const auto& [a, b, c, d] = cubic.poles;
    const VyrMathPoint point = a * (r * r * r) + b * (3 * r * r * s) + c * (3 * r * s * s) + d * (s * s * s);
    return point.DistanceTo(GetPoint(std::lerp(from, to, s))) <= tolerance;
  };
  // Bounds the recursion where the tolerance cannot be met: after about ten halvings a cubic is
  // accepted as it is.
  constexpr double kShortest = 1.0 / 1024;
  if (to - from <= kShortest * (smooth.high - smooth.low) || (isNear(0.25) && isNear(0.5) && isNear(0.75))) {
    cubics.push_back(cubic);
    return;
  }
  const double middle = (from + to) / 2;
  AddCubics(from, middle, smooth, tolerance, cubics);
  AddCubics(middle, to, smooth, tolerance, cubics);
}

VyrCurve* MiddleWay::MakeCurve(double tolerance) const {
  VyrGeoFactory* const factory = curve_.GetFactory();
  bool isStraight = true;
  for (int i = 1; i <= curve_.GetNbCurves(); ++i) isStraight = isStraight && curve_.GetCurve(i)->IsStraight();
  if (isStraight) return factory->CreateLine(GetStart(), GetEnd());

  // Neighbours in this list bound the smooth stretches, so the limits themselves must stand at its
  // two ends.
  std::vector<double> breaks{low_};
  curve_.GetBreaks(low_, high_, breaks);
  breaks.push_back(high_);
  VyrRawColldouble knots;
  VyrRawCollint multiplicities;
  std::vector<VyrMathPoint> poles{GetStart()};
  knots.Append(low_), multiplicities.Append(4);
  for (std::size_t i = 1; i < breaks.size(); ++i) {
    const Stretch smooth{breaks[i - 1], breaks[i]};
    std::vector<Cubic> cubics;
    AddCubics(smooth.low, smooth.high, smooth, tolerance, cubics);
    for (const Cubic& cubic : cubics) {
      // Where two go on smoothly the pole between them follows from its neighbours.
      const bool isBreak = cubic.to == smooth.high;
      // The exact comparison works because AddCubics passes its upper bound down unchanged to the
      // last cubic.
      poles.insert(poles.end(), cubic.poles.begin() + 1, cubic.poles.end() - (isBreak ? 0 : 1));
      // Multiplicity 2 keeps the slope continuous, 3 allows a corner. One stretch in two cubics
      // gives 1 + 2 + 3 = 6 poles and multiplicities 4, 2, 4, whose sum 10 is the pole count plus
      // 4, as degree three requires.
      knots.Append(cubic.to), multiplicities.Append(isBreak ? 3 : 2);
    }
  }
  // The last knot was entered as a break with 3; an end that passes through its pole needs 4.
  multiplicities[multiplicities.Size()] = 4;
  return factory->CreateNurbsCurve(3, knots, multiplicities, poles);
}

// Copies one wire. What meets in a vertex ends in the middle of all that meets there.
class WireCopier {
public:
  WireCopier(VyrBody* into, VyrKroJournalList* journal)
      : into_(into), journal_(journal), tolerance_(into->GetFactory()->GetResolution() / 10) {}

  VyrWire* Copy(const VyrWire& wire) {
    for (int i = 1; i <= wire.GetNbCells(); ++i) AddEnds(*static_cast<VyrEdge*>(wire.GetCell(i)));
    VyrWire* const image = into_->CreateWire();
    for (int i = 1; i <= wire.GetNbCells(); ++i) {
      short sense = 1;
      auto* const edge = static_cast<VyrEdge*>(wire.GetCell(i, &sense));
      // An edge that the wire names twice gets one image. The reference stays good during
      // MakeImage, which touches meetings_ but not images_.
      VyrEdge*& copy = images_[edge];
      if (!copy) copy = MakeImage(edge);
      image->AddCell(copy, sense);
    }
    return image;
  }

private:
  // As the edge's curve runs.
  static std::array<VyrVertex*, 2> GetEnds(const VyrEdge& edge) {
    // Start and end follow the edge, while MiddleWay follows the curve, so a reversed edge has its
    // vertices swapped to match.
    std::array<VyrVertex*, 2> ends = {edge.GetStartVertex(), edge.GetEndVertex()};
    short sense = 1;
    if (!edge.GetCurve(&sense) || !ends[0] || !ends[1]) throw VyrTopOpInError("TopOpInNull");
    if (sense < 0) std::swap(ends[0], ends[1]);
    return ends;
  }

  void AddEnds(const VyrEdge& edge) {
    const auto [first, last] = GetEnds(edge);
    const MiddleWay way(edge);
    meetings_[first].Add(way.GetStart());
    meetings_[last].Add(way.GetEnd());
  }

  // Edges that share a vertex get the same image, and the journal hears of it once.
  VyrVertex* GetImage(VyrVertex* vertex) {
    VyrVertex*& image = meetings_[vertex].image;
    if (!image) {
      image = into_->CreateVertex();
      if (journal_) journal_->ReportModification({vertex}, {image});
    }
    return image;
  }

  VyrEdge* MakeImage(VyrEdge* edge) {
    const auto [first, last] = GetEnds(*edge);
    MiddleWay way(*edge);
    // Copy has run AddEnds for this edge before, so neither meeting is empty and GetMiddle does
    // not divide by zero.
    way.Move(meetings_[first].GetMiddle(), meetings_[last].GetMiddle());
    VyrCurvePart part{edge->GetCurve(), edge->GetLimits()};
    if (!way.IsCurve(tolerance_)) {
      part.curve = way.MakeCurve(tolerance_);
      part.limits = part.curve->GetLimits();
    }
    // A new curve runs the same way as the old edge curve, so the old sense still fits. The
    // vertices below are therefore in edge order, not in curve order.
    edge->GetCurve(&part.sense);
    VyrEdge* const image = VyrMakeEdge(into_, part, GetImage(edge->GetStartVertex()), GetImage(edge->GetEndVertex()));
    if (journal_) journal_->ReportModification({edge}, {image});
    return image;
  }

  // Ends at 0, 0 and 0.3 along an axis meet at 0.1. A closed edge adds both its ends to the same
  // meeting.
  struct Meeting {
    VyrMathPoint sum;
    int count = 0;
    VyrVertex* image = nullptr;

    void Add(const VyrMathPoint& end) { sum = sum + end, ++count; }
    VyrMathPoint GetMiddle() const { return sum * (1.0 / count); }
  };

  VyrBody* into_;
  VyrKroJournalList* journal_;
  double tolerance_;
  VyrAssocTable<Meeting> meetings_;
  VyrAssocTable<VyrEdge*> images_;
};

}  // namespace

VyrTopMostContinuousGeoInWire::VyrTopMostContinuousGeoInWire(VyrGeoFactory* factory, VyrTopData* data, VyrBody* wires)
    : VyrTopOperator(factory, data), wires_(wires) {}

void VyrTopMostContinuousGeoInWire::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(wires_, VyrTopCheckJournalInputBody);
  VyrTopOperator::RequireDefinitionOfInputAndOutputObjects();
}

VyrCurve* VyrMakeMiddleCurve(const VyrEdgeCurve& curve) {
  // Without a Move the offsets stay zero, so the ends are the plain means of the curves' ends.
  return MiddleWay(curve, curve.GetLimits()).MakeCurve(curve.GetTolerance().GetResolution() / 10);
}

int VyrTopMostContinuousGeoInWire::RunOperator() {
  // Cleared first, so that a copy that throws leaves no result behind.
  SetResult(nullptr);
  VyrUnfinishedBody made(GetFactory());
  // A copier serves one wire, so what two wires share gets a separate image in each.
  for (const VyrWire* const wire : VyrAllDomainsOf<VyrWire>(wires_))
    made.Get()->AddDomain(WireCopier(made.Get(), GetJournal()).Copy(*wire));
  SetResult(made.Keep());
  return 0;
}

VyrTopMostContinuousGeoInWire* VyrPGMCreateTopMostContinuousGeoInWireOperator(VyrGeoFactory* factory, VyrTopData* data,
                                                                              VyrBody* wires) {
  return VyrIsMissing({factory, wires}) ? nullptr : new VyrTopMostContinuousGeoInWire(factory, data, wires);
}
