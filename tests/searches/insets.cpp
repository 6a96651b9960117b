// Flat faces of solids that were cut, united, joined over gaps, healed, pushed out of a face and had walls moved, each
// set back from its border: what is left is all that lies farther from the border.
#include <algorithm>
#include <cmath>
#include <memory>

#include "BodyMeasures.h"
#include "Cutting.h"
#include "KnownSolid.h"
#include "MovedBody.h"
#include "QuillonCuts.h"
#include "QuillonFlexible.h"
#include "QuillonHealing.h"
#include "QuillonJoin.h"
#include "QuillonParallel.h"
#include "QuillonPersistent.h"
#include "QuillonSweep.h"
#include "TestBodies.h"
#include "VyrAs.h"
#include "VyrCellsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrError.h"
#include "VyrFace.h"
#include "VyrMathConstants.h"
#include "VyrPlane.h"
#include "VyrTopGeodesicDistanceTool.h"

namespace {

// A flat face without what lies near its border.
class InsetArea {
public:
  // Walks each edge in small steps and keeps it as short lines in the plane's own coordinates,
  // which Measure later scans row by row. The inset must be above zero, since the step is a
  // fortieth of it and lengths are divided by that step.
  InsetArea(const VyrFace* face, double inset) : inset_(inset) {
    const auto* const plane = VyrAs<VyrPlane>(face->GetSurface());
    for (const VyrEdge* const edge : VyrCellsOf<VyrEdge>(face)) {
      // An edge 10 long with an inset of 1 has a step of 0.025 and so gets 402 equal parts of its
      // parameter range; the 2 keeps even the shortest edge in two parts.
      const int count = 2 + static_cast<int>(edge->GetLength() / GetStep());
      Place last{};
      for (int i = 0; i <= count; ++i) {
        VyrCrvParam at;
        at.SetParam(static_cast<double>(i) / count, edge->GetLimits());
        VyrSurParam flat;
        plane->GetParam(edge->GetCurve()->EvalPoint(at), flat);
        // Aslant, since sides along the rows would fall between two of them.
        const Place here{0.8 * flat.GetU() - 0.6 * flat.GetV(), 0.6 * flat.GetU() + 0.8 * flat.GetV()};
        if (i > 0) AddLine(last, here);
        last = here;
      }
    }
  }
  double Measure() const {
    constexpr int kRows = 2000;
    double low = VyrMathInfinite, high = -VyrMathInfinite;
    for (const Line& line : border_) low = std::min(low, line.from.y), high = std::max(high, line.from.y);
    double area = 0, row = 0;
    // Each row is taken at the middle of its band. Its length is handed on as the fallback for the
    // next row; the first one falls back on 0.
    for (int i = 0; i < kRows; ++i) area += row = MeasureRow(low + (i + 0.5) * (high - low) / kRows, row);
    return area * (high - low) / kRows;
  }

private:
  struct Place {
    double x, y;
  };
  struct Line {
    Place from, to;
  };

  double GetStep() const { return inset_ / 40; }
  // Parameters may run unevenly.
  void AddLine(const Place& from, const Place& to) {
    // MeasureRow takes away discs around the ends of lines only, so these must lie close together.
    // With an inset of 1 the middle of a piece is at most 0.0125 from an end, and there the discs
    // still reach 0.99992 deep.
    const int parts = 1 + static_cast<int>(std::hypot(to.x - from.x, to.y - from.y) / GetStep());
    const auto at = [&](double part) { return Place{std::lerp(from.x, to.x, part), std::lerp(from.y, to.y, part)}; };
    for (double i = 0; i < parts; ++i) border_.push_back({at(i / parts), at((i + 1) / parts)});
  }
  // A row between two edges that do not quite meet is as long as the last one.
  double MeasureRow(double y, double last) const {
    std::vector<double> ends;
    std::vector<std::pair<double, double>> near;
    for (const auto& [from, to] : border_) {
      // A corner on the row where the border passes through counts once, and level lines do not
      // count at all, so the divisor is never zero.
      if ((from.y > y) != (to.y > y)) ends.push_back(from.x + (to.x - from.x) * (y - from.y) / (to.y - from.y));
      for (const Place& at : {from, to}) {
        // With an inset of 1, a border point 0.6 above or below the row takes away 0.8 to either
        // side of it.
        const double half = inset_ * inset_ - (at.y - y) * (at.y - y);
        if (half > 0) near.emplace_back(at.x - std::sqrt(half), at.x + std::sqrt(half));
      }
    }
    if (ends.size() % 2) return last;
    std::ranges::sort(ends);
    std::ranges::sort(near);
    double length = 0;
    // Sorted crossings pair up as ways in and out, so holes drop out. In a span from 0 to 10 with
    // (-1, 1) and (9, 11) taken away, the first moves the mark to 1, the second adds 8 and moves
    // it to 10, and the rest adds 0.
    for (std::size_t i = 0; i < ends.size(); i += 2) {
      double at = ends[i];
      for (const auto& [start, end] : near) {
        if (start > at) length += std::min(start, ends[i + 1]) - at;
        // Held inside the span, so that later intervals add nothing, and not moved back by an
        // interval that lies within an earlier one.
        at = std::max(at, std::min(end, ends[i + 1]));
      }
      length += ends[i + 1] - at;
    }
    return length;
  }

  const double inset_;
  std::vector<Line> border_;
};

class Scene : SearchScene {
public:
  explicit Scene(int seed) : SearchScene(seed) {}

  // An empty string means that the seed passes, also where there is nothing to measure: no flat
  // face, or one smaller than 3.
  std::string Check() {
    VyrBody* const body = MakeBody();
    VyrFace* const face = PickFlat(body);
    if (!face || MeasureArea(face) < 3) return "";
    const double thick = MeasureArea(face) / MeasureLength(face);  // half of a strip's width
    const double inset =
        dice_.Chance(0.5) ? thick * dice_.Between(0.05, 0.8) : std::min(1 + dice_.Below(3) * 0.5, thick);
    const double expected = InsetArea(face, inset).Measure();
    VyrBody* const sheet = Take(body, {face});
    VyrBody* const outline = Run(VyrCreateTopBoundary(factory_, &data_, sheet, nullptr, nullptr, NO_CONTINUITY));
    VyrBody* const inner = Offset(outline, sheet, inset);
    // An inset of half a strip's width leaves nothing, so a missing curve is right if hardly any
    // area was expected.
    if (!inner) return expected < 0.01 ? "" : "no parallel";
    VyrBody* const field =
        Run(VyrCreateTopSplitShell(factory_, &data_, sheet, inner, POSITIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
    if (const std::string faults = FindFaults(field); !faults.empty()) return faults;
    // The border may be off by 0.002 plus the gap along its whole length: a border of 100 allows
    // 0.21 without a gap and 1.21 with one of 0.01. MakeBody must have run before, as it sets the
    // gap.
    const double area = MeasureArea(field), room = 0.01 + (0.002 + gap_) * MeasureLength(face);
    if (std::abs(area - expected) <= room) return "";
    return "area " + std::to_string(area) + ", not " + std::to_string(expected);
  }

private:
  // Takes over the operator and deletes it even if it throws; the body is used after the operator
  // is gone.
  template <class Operator>
  static VyrBody* Run(Operator* made) {
    const std::unique_ptr<Operator> op(made);
    op->Run();
    return op->GetResult();
  }
  VyrBody* Take(VyrBody* body, const VyrListPtrVyrCell& faces) {
    return Run(VyrCreateExtractCellsOpe(factory_, &data_, body, faces));
  }
  VyrBody* Offset(VyrBody* wires, VyrBody* shell, double distance) {
    const double places[] = {0, 1}, distances[] = {distance, distance};
    VyrLaw* const law = factory_->CreateInterpolatedLaw(2, places, distances);
    // The joints get a bare pointer to this tool, so it is declared first and destroyed last.
    const std::unique_ptr<VyrDistanceTool> tool(VyrCreateTopGeodesicDistanceTool(factory_, &data_, 1, law));
    const std::unique_ptr<VyrExtrapolParallelTool> joints(
        CreateExtrapolParallelTool(factory_, &data_, tool.get(), shell, VyrExtrapolCorner));
    return Run(VyrCreateTopParallel(joints.get(), wires));
  }
  VyrFace* PickFlat(VyrBody* body) {
    VyrListPtrVyrFace flat;
    for (VyrFace* const face : VyrCellsOf<VyrFace>(body)) {
      if (VyrAs<VyrPlane>(face->GetSurface())) flat.Append(face);
    }
    // These lists count from 1.
    return flat.Size() ? flat[1 + dice_.Below(flat.Size())] : nullptr;
  }

  // Steps that fail are left out: other searches look at them.
  VyrBody* MakeBody() {
    const KnownSolid first(static_cast<KnownSolid::Kind>(dice_.Below(3)), dice_);
    VyrBody* body = MakeFreeShells(first.Make(*factory_));
    for (int i = 2 + dice_.Below(5); i > 0; --i) {
      try {
        // A step without a result, with several domains or with faults leaves the body as it was,
        // so the loop counts tries and not changes.
        VyrBody* const made = Change(body, first);
        if (made && made->GetNbDomains() == 1 && FindFaults(made).empty()) body = made;
      } catch (const VyrError&) {
      }
    }
    return body;
  }
  VyrBody* Change(VyrBody* body, const KnownSolid& first) {
    const int way = dice_.Below(8);
    if (way < 4) {
      const KnownSolid next = KnownSolid(static_cast<KnownSolid::Kind>(dice_.Below(4)), dice_).PutOn(first, dice_);
      const VyrHybSelectionMode side = dice_.Chance(0.4) ? NEGATIVE_NEGATIVE_SIDE : NEGATIVE_POSITIVE_SIDE;
      VyrBody* const tool = MakeFreeShells(next.Make(*factory_));
      return Run(VyrCreateTopTrimShell(factory_, &data_, body, tool, side, NO_EXTRAPOLATION));
    }
    // One join at most is tried for each scene, since a single gap is kept for the tolerance in
    // Check. It stays set even if the joined body is dropped.
    if (way == 4) return gap_ == 0 ? Join(body) : nullptr;
    if (way == 5) {
      const std::unique_ptr<VyrTopHealOperator> heal(VyrCreateTopHealOperator(factory_, &data_, body));
      heal->SetGlobalHealing(1);
      heal->Run();
      return heal->GetResult();
    }
    VyrListPtrVyrFace faces{PickFlat(body)};
    if (!faces[1]) return nullptr;
    VyrMathVector normal;
    faces[1]->EvalNormal(faces[1]->GetSurface()->GetDefaultParam(), normal);
    if (way == 6) {
      // Only the chosen face is swept, so the body goes on as this prism and the rest of the old
      // one is left behind.
      VyrPrismBasic push(factory_, &data_, Take(body, {faces[1]}), normal, 0, dice_.Between(1, 10));
      push.SetSurfacicResult(0);
      push.Run();
      return MakeFreeShells(push.GetResult());
    }
    const std::unique_ptr<VyrTopFlexiblePlus> move(VyrCreateFlexiblePlusOperator(factory_, &data_, body));
    move->SetFacesTransfo(faces, VyrMathTransformation({}, normal * dice_.Between(-1, 1)));
    move->Run();
    return move->GetResult();
  }
  // Of its faces, which slip.
  VyrBody* Join(VyrBody* body) {
    gap_ = dice_.Between(0.0005, 0.01);
    // A slip of this much along all three axes is half the gap long, so two neighbours part by no
    // more than the gap. For 0.01 that is 0.0029 per axis, 0.005 per face.
    const double most = gap_ / std::sqrt(12.0);
    VyrListPtrVyrBody sheets;
    for (VyrFace* const face : VyrCellsOf<VyrFace>(body)) {
      const VyrMathVector by(dice_.Between(-most, most), dice_.Between(-most, most), dice_.Between(-most, most));
      sheets.Append(MakeMoved(Take(body, {face}), VyrMathTransformation({}, by)));
    }
    const std::unique_ptr<VyrHybAssemble> join(VyrCreateTopAssemble(factory_, &data_, &sheets));
    join->SetTolerance(std::max(2 * gap_, 0.001));
    join->Run();
    return join->GetResult();
  }

  // The widest that faces may have been moved apart; zero until a join is tried.
  double gap_ = 0;
};
}  // namespace

int main(int argc, char** argv) {
  return SearchSeeds(argc, argv, [](int seed) -> std::string {
    // A new scene for each seed, so that no gap is carried over.
    Scene scene(seed);
    return scene.Check();
  });
}
