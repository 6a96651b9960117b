// Panels of curved sheets, joined over gaps of up to 0.08, then cut by walls, pins and projected outlines that touch or
// nearly touch a joint, a corner or an earlier cut. Both halves are sound and have the panel's area together.
// WIRE=1 cuts by outlines only, WIRE=0 by bodies, STEPS times.
// OPEN=1 turns the sheets, so that joints open from one end to the other; WINDOW=1 cuts by rectangles, too; BACK=1
// joins both halves again.
#include <algorithm>
#include <array>
#include <cmath>

#include "BodyMeasures.h"
#include "Cutting.h"
#include "HybridFactories.h"
#include "JoinedSheets.h"
#include "MovedBody.h"
#include "Search.h"
#include "SplitFactories.h"
#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCrvLimits.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrError.h"
#include "VyrGeoFactory.h"
#include "VyrHybBoundary.h"
#include "VyrHybProject.h"
#include "VyrHybSplit.h"
#include "VyrMathConstants.h"
#include "VyrMathLine.h"
#include "VyrTopData.h"
#include "WavySheets.h"

namespace {

const VyrMathVector kX(1, 0, 0), kY(0, 1, 0), kZ(0, 0, 1);

class PanelSearch {
public:
  explicit PanelSearch(unsigned seed) : shop_(seed), dice_(shop_.GetDice()), factory_(*shop_.GetFactory()) {}

  std::string Run() {
    VyrBody* panel = MakePanel();
    for (int step = 1; step <= GetSetting("STEPS", 5); ++step) {
      const std::array<VyrBody*, 2> halves = Cut(panel, step);
      if (!halves[0] || !halves[1]) continue;
      VyrBody* const whole = GetSetting("BACK", 0) > 0 ? JoinAgain(halves, step) : nullptr;
      panel = whole && dice_.Chance(0.3) ? whole : halves[MeasureArea(halves[0]) < MeasureArea(halves[1])];
    }
    return "";
  }

private:
  // Two or three columns of one to three parts of a dome, each moved within the gap.
  VyrBody* MakePanel() {
    gap_ = std::array{0.0005, 0.003, 0.01, 0.03, 0.08}[dice_.Below(5)];
    size_ = std::array{60, 300, 1000}[dice_.Below(3)] * dice_.Between(1, 1.5);
    VyrListPtrVyrBody sheets;
    const auto shift = [&] { return dice_.Between(-0.25, 0.25) * gap_; };
    const int columns = 2 + dice_.Below(2);
    for (int i = 0; i < columns; ++i) {
      const int rows = 1 + dice_.Below(3);
      for (int k = 0; k < rows; ++k) {
        const double x = size_ * i / columns, y = size_ * k / rows;
        VyrBody* const sheet = MakePartOfDome(factory_, size_, size_, {x + shift(), y + shift(), 0},
                                              {x + size_ / columns + shift(), y + size_ / rows + shift(), 0});
        sheets.Append(GetSetting("OPEN", 0) > 0 ? Turn(sheet, {x, y, 0}, size_ / std::min(columns, rows)) : sheet);
      }
    }
    return JoinSheets(sheets, std::max(1.5 * gap_, 0.001));
  }

  // About its corner, so far that it opens a joint of that length by up to the gap.
  VyrBody* Turn(VyrBody* sheet, const VyrMathPoint& corner, double length) {
    const double angle = dice_.Between(-0.5, 0.5) * gap_ / length;
    return MakeMoved(sheet, VyrMathTransformation(angle, VyrMathLine(corner, kZ)));
  }

  double DrawHair() {
    constexpr std::array kHairs{0.0, 0.0005, 0.001, 0.002, 0.005, 0.01, 0.03};
    return kHairs[dice_.Below(kHairs.size())] * (dice_.Chance(0.5) ? 1 : -1);
  }

  // On any edge, seen from above, with the way along it.
  std::pair<VyrMathPoint, VyrMathVector> PickPlace(const VyrBody* panel) {
    const VyrListPtr<VyrEdge> edges = VyrCellsOf<VyrEdge>(panel);
    const VyrEdge* const edge = edges[1 + dice_.Below(edges.Size())];
    VyrCrvParam at;
    at.SetParam(dice_.Chance(0.5) ? dice_.Below(2) : dice_.Between(0, 1), edge->GetLimits());
    VyrMathVector along;
    edge->GetTangent(at, along);
    const VyrMathPoint place = edge->GetCurve()->EvalPoint(at);
    along = VyrMathVector(along.GetX(), along.GetY(), 0);
    along.Normalize();
    return {{place.GetX(), place.GetY(), 0}, along};
  }

  // A wall or a pin through a place on an edge or right beside it, or its outline on the panel.
  VyrBody* MakeCutter(VyrBody* panel) {
    auto [place, along] = PickPlace(panel);
    const double turn = dice_.Chance(0.5) ? DrawHair() : dice_.Between(0, 3.1);
    const VyrMathVector way = along * std::cos(turn) + (kZ ^ along) * std::sin(turn), aside = kZ ^ way;
    place = place + (kZ ^ along) * DrawHair() + kZ * size_;
    const double radius = dice_.Between(0.03, 0.3) * size_;
    const VyrMathAxis axis(place + aside * radius, aside, -way, kZ);
    const bool isWall = dice_.Chance(0.4), isWire = GetSetting("WIRE", dice_.Chance(0.5)) > 0;
    const bool isOutline = isWire && panel->GetNbDomains() == 1;  // it has no side for sheets that it does not touch
    if (GetSetting("WINDOW", 0) > 0 && dice_.Chance(0.5)) return MakeWindow(panel, place, way, aside, isOutline);
    if (!isOutline && isWall)
      return MakeSheet(factory_, place - way * 3 * size_ - kZ * 3 * size_, way * 6 * size_, kZ * 6 * size_);
    if (!isOutline) {
      const VyrMathAxis foot(axis.GetOrigin() - kZ * 3 * size_, aside, -way, kZ);
      return MakeFreeShells(MakeCylinder(factory_, foot, radius, 6 * size_));
    }
    VyrBody* const wire = isWall ? MakePolyline(factory_, {place - way * 3 * size_, place + way * 3 * size_})
                                 : MakeArcs(factory_, axis, radius, 0, Vyr2PI);
    return ProjectDown(wire, panel);
  }

  // One side leads through the place, or a corner lies there.
  VyrBody* MakeWindow(VyrBody* panel, const VyrMathPoint& place, const VyrMathVector& way, const VyrMathVector& aside,
                      bool isOutline) {
    const double length = dice_.Between(0.05, 0.5) * size_, width = dice_.Between(0.05, 0.5) * size_;
    const VyrMathPoint corner = place - way * (dice_.Chance(0.3) ? 0 : dice_.Between(0, 1) * length);
    const std::vector<VyrMathPoint> corners{corner, corner + way * length, corner + way * length + aside * width,
                                            corner + aside * width};
    if (isOutline) return ProjectDown(MakePolyline(factory_, corners, true), panel);
    return MakeFreeShells(shop_.Prism(corners, kZ * -3 * size_));
  }

  VyrBody* ProjectDown(VyrBody* wire, VyrBody* panel) {
    VyrMathDirection down(0, 0, -1);
    const std::unique_ptr<VyrHybProject> project(VyrCreateTopProject(&factory_, &data_, wire, panel, &down));
    project->Run();
    return project->GetResult();
  }

  VyrBody* JoinAgain(const std::array<VyrBody*, 2>& halves, int step) {
    const std::string where = "step " + std::to_string(step) + " and back: ";
    try {
      VyrBody* const whole = JoinSheets({halves[0], halves[1]}, std::max(1.5 * gap_, 0.001));
      if (const std::string faults = FindFaults(whole); !faults.empty()) throw Workshop::Fault(where + faults);
      shop_.Expect((where + "area").c_str(), MeasureArea(whole), MeasureArea(halves[0]) + MeasureArea(halves[1]),
                   (gap_ + 0.003) * size_);
      return whole;
    } catch (const VyrError& error) {
      throw Workshop::Fault("R " + where + error.what());
    }
  }

  // A wire that stays beside the border, or leads from a hole to it, parts nothing.
  bool PartsNothing(VyrBody* wire, VyrBody* panel) {
    if (wire->GetDimension() != 1) return false;
    VyrListPtr<VyrEdge> border;
    for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(panel)) {
      if (edge->GetNbBoundedCells(panel) == 1) border.Append(edge);
    }
    const auto isBesideBorder = [&](const VyrEdge* edge) {
      return std::ranges::all_of(std::array{0.0, 0.25, 0.5, 0.75, 1.0}, [&](double ratio) {
        VyrCrvParam at;
        at.SetParam(ratio, edge->GetLimits());
        const VyrMathPoint point = edge->GetCurve()->EvalPoint(at);
        return std::ranges::any_of(border,
                                   [&](const VyrEdge* one) { return VyrGetDistanceFrom(*one, point) < gap_ + 0.003; });
      });
    };
    const std::unique_ptr<VyrHybBoundary> loops(
        VyrCreateTopBoundary(&factory_, &data_, panel, nullptr, nullptr, NO_CONTINUITY));
    loops->Run();
    return loops->GetResult()->GetNbDomains() > 1 || std::ranges::all_of(VyrCellsOf<VyrEdge>(wire), isBesideBorder);
  }

  std::array<VyrBody*, 2> Cut(VyrBody* panel, int step) {
    const std::string where = "step " + std::to_string(step) + ": ";
    VyrBody* const cutter = MakeCutter(panel);
    if (!cutter) return {};
    std::array<VyrBody*, 2> halves{};
    double area = 0;
    for (const int k : {0, 1}) {
      const auto side = k == 0 ? POSITIVE_POSITIVE_SIDE : NEGATIVE_POSITIVE_SIDE;
      const std::unique_ptr<VyrHybSplit> split(
          VyrCreateTopSplitShell(&factory_, &data_, panel, cutter, side, NO_EXTRAPOLATION));
      try {
        split->Run();
      } catch (const VyrError& error) {
        if (std::string(error.GetMsgId()).ends_with("7550")) return {};  // it only touches the panel
        const bool isWhole = std::string(error.what()).find("does not part the shell") != std::string::npos;
        if (isWhole && PartsNothing(cutter, panel)) return {};
        throw Workshop::Fault("R " + where + error.what());
      }
      halves[k] = split->GetResult();
      if (!halves[k]) continue;
      area += MeasureArea(halves[k]);
      if (const std::string faults = FindFaults(halves[k]); !faults.empty()) throw Workshop::Fault(where + faults);
    }
    // Strips in the gap belong to neither half.
    shop_.Expect((where + "halves").c_str(), area, MeasureArea(panel), (gap_ + 0.003) * 4 * size_);
    return halves;
  }

  Workshop shop_;
  Dice& dice_;
  VyrGeoFactory& factory_;
  VyrTopData data_;
  double gap_ = 0, size_ = 0;
};

}  // namespace

int main(int argc, char** argv) {
  return SearchSeeds(argc, argv, [](int seed) { return PanelSearch(seed).Run(); });
}
