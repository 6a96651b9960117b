// Shells of triangles and rectangles, flat or folded, with lines that pass a corner or run along an edge by a hair's
// breadth: projected, laid down and offset, geodesics, or walls that part the shell. All unrolls, so that each answer
// is known. MODE=0 to 8 takes one of these for all seeds: walls, projections, parts on both sides of them, their
// parallels, wires laid down, geodesics by direction and between points, parallels over folds, of straight and bent
// wires.
#include <cmath>

#include "BodyMeasures.h"
#include "Cutting.h"
#include "HybridFactories.h"
#include "PatchBody.h"
#include "Search.h"
#include "SplitFactories.h"
#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCreateTopParallel.h"
#include "VyrDistanceTool.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHybProject.h"
#include "VyrHybSplit.h"
#include "VyrInterpolatedLaw.h"
#include "VyrLayDownOperator.h"
#include "VyrMathDirection.h"
#include "VyrMathVector2D.h"
#include "VyrPlane.h"
#include "VyrSearchPointOnFaces.h"
#include "VyrSketchGeodesic.h"
#include "VyrTopData.h"
#include "VyrTopGeodesicDistanceTool.h"
#include "VyrTopGeodesicPtPt.h"
#include "VyrTopParallel.h"
#include "VyrVertex.h"
#include "VyrWire.h"

namespace {
// Builds a shell of columns joined at folds, three rows wide, and holds lengths and areas that the
// modeller finds against those of straight lines on the unrolled sheet. The constructor fills
// folds_ and lengths_, which describe the same columns in space and unrolled; Check then draws a
// line beside an inner corner and hands it to one of the checks. Kinds up to 3 look at the shell
// from above, so x is a place in plan, while higher kinds take x along the unrolled surface and go
// through Roll. Each check returns an empty text when all is well, or when the drawn line does not
// suit it.
constexpr int kRows = 3;
constexpr double kWidth = 40, kRoom = 0.01;

class Sheet {
public:
  explicit Sheet(int seed) : dice_(seed) {
    const bool isFlat = dice_.Chance(0.5);
    for (int i = 0, columns = 2 + dice_.Below(3); i < columns; ++i) {
      // The angle stays within one radian, so every column runs on in x. The shell never hangs
      // over itself, and a line in plan meets each column once.
      const double step = dice_.Between(6, 20), angle = isFlat ? 0 : dice_.Between(-1, 1);
      folds_.push_back(folds_.back() + VyrMathVector(step * std::cos(angle), 0, step * std::sin(angle)));
      lengths_.push_back(lengths_.back() + step);
    }
    PatchBody patches(*factory_);
    for (std::size_t i = 1; i < folds_.size(); ++i) {
      for (int k = 0; k < kRows; ++k) {
        const VyrMathPoint a = At(i - 1, k), b = At(i, k), c = At(i, k + 1), d = At(i - 1, k + 1);
        // Both choices cover the same rectangle, so the expected answers do not depend on the
        // diagonals.
        if (dice_.Chance(0.4)) {
          AddFace(patches, {a, b, c, d});
        } else {
          AddFace(patches, {a, b, c}), AddFace(patches, {a, c, d});
        }
      }
    }
    shell_ = patches.MakeShell();
  }

  std::string Check(int kind) {
    // Through the shell's middle columns, in plan and on its unrolled surface.
    const std::size_t column = 1 + dice_.Below(static_cast<int>(folds_.size()) - 2);
    const int row = 1 + dice_.Below(kRows - 1);
    const double hair = dice_.Between(-0.005, 0.005), y = kWidth * row / kRows;
    const bool isOverFolds = kind > 3;
    const double x = (isOverFolds ? lengths_[column] : folds_[column].GetX()) + hair,
                 end = isOverFolds ? lengths_.back() : folds_.back().GetX();
    const double steepest = (std::min(x, end - x) - 4) / std::max(y, kWidth - y);
    // With hair / 10 the line almost follows the fold and crosses it 10 before the corner, where
    // the slope has used up the hair.
    const double turn = std::atan(dice_.Chance(0.5) ? hair / 10 : dice_.Between(-steepest, steepest));
    if (steepest < 0) return "";
    if (kind == 8) return CheckBentParallel(x, y, turn);
    if (isOverFolds) return CheckOverFolds(kind, x, y, turn);
    // Along y with a slope, at its ends beyond the border.
    const auto place = [&](double at, double z) { return VyrMathPoint(x + (at - y) * std::tan(turn), at, z); };
    const double low = place(0, 0).GetX(), high = place(kWidth, 0).GetX();
    if (kind == 0) return CheckWalls(place);
    const double way = MeasureWay(low, high);
    // Lies above every shell, which rises to at most 4 * 20 * sin(1), about 67. It sticks out by 3
    // at both borders, so the image reaches from border to border.
    VyrBody* const wire = MakePolyline(*factory_, {place(-3, 80), place(kWidth + 3, 80)});
    VyrMathDirection down(0, 0, -1);
    const std::unique_ptr<VyrHybProject> project(VyrCreateTopProject(factory_, &data_, wire, shell_, &down));
    project->Run();
    VyrBody* const image = project->GetResult();
    // The later kinds use the image as a cutter or a guide, so it has to be right before they
    // start.
    if (const std::string fault = CheckWire("projected", image, way); !fault.empty() || kind == 1) return fault;
    if (kind == 2) return CheckSides("parted along the wire", image);
    // Beside a fold a straight line in plan is a bent one.
    if (lengths_.back() > folds_.back().GetX() + 1e-6) return "";
    return CheckParallel(image, 1, 3, way, turn);
  }

private:
  VyrMathPoint At(std::size_t column, int row) const {
    return folds_[column] + VyrMathVector(0, kWidth * row / kRows, 0);
  }

  // The corners must lie in one plane. The second direction is square to the first edge and lies
  // within the face, so the places found on the plane reproduce the corners.
  void AddFace(PatchBody& patches, const std::vector<VyrMathPoint>& corners) {
    const VyrMathVector u = corners[1] - corners[0], v = corners.back() - corners[0];
    VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(corners[0], u, (u ^ v) ^ u));
    std::vector<VyrSurParam> places;
    for (const VyrMathPoint& corner : corners) plane->GetParam(corner, places.emplace_back());
    patches.AddFace(plane, {patches.MakePolygon(plane, places)});
  }

  // Of the line over the folds between two places in plan, across the whole width.
  double MeasureWay(double low, double high) const {
    // A line along the folds stays in one column, and the share of y below would divide by zero.
    if (std::abs(high - low) < 1e-9) return kWidth;
    double length = 0;
    for (std::size_t i = 1; i < folds_.size(); ++i) {
      const double from = std::max(std::min(low, high), folds_[i - 1].GetX()),
                   to = std::min(std::max(low, high), folds_[i].GetX());
      const double run = folds_[i].GetX() - folds_[i - 1].GetX(), share = std::max(to - from, 0.0);
      // Only x is stretched by a column's tilt. A column of run 10 and length 12, crossed by a
      // line that covers 20 in x, holds half the width: hypot(12, 20), about 23.3.
      length += std::hypot(share * (lengths_[i] - lengths_[i - 1]) / run, kWidth * share / std::abs(high - low));
    }
    return length;
  }

  // A missing wire counts as a fault, as do more wires than one, even if their lengths add up.
  static std::string CheckWire(const std::string& what, VyrBody* wire, double length, double room = kRoom) {
    if (const std::string faults = wire ? FindFaults(wire) : "nothing"; !faults.empty()) return what + ": " + faults;
    const double found = MeasureLength(wire);
    if (wire->GetNbDomains() == 1 && std::abs(found - length) < room) return "";
    return what + ": " + std::to_string(wire->GetNbDomains()) + " wires, " + std::to_string(found) + " long, not " +
           std::to_string(length);
  }

  // Beside a straight line across the shell: it ends beside the end of the wire, or at the border.
  std::string CheckParallel(VyrBody* wire, int side, double distance, double way, double turn) {
    // The wire's ends lie on the border, so at one end the parallel would run past it by distance
    // * tan(turn) and is cut there. With a slope of 0.5 and a distance of 3 it is 1.5 shorter.
    return OffsetAndCheck(wire, side, distance, way - distance * std::abs(std::tan(turn)));
  }

  std::string OffsetAndCheck(VyrBody* wire, int side, double distance, double length, double room = kRoom) {
    // The same distance at both ends of the law keeps the offset constant along the wire.
    const double places[] = {0, 1}, distances[] = {distance, distance};
    const std::unique_ptr<VyrDistanceTool> tool(VyrCreateTopGeodesicDistanceTool(
        factory_, &data_, side, factory_->CreateInterpolatedLaw(2, places, distances)));
    const std::unique_ptr<VyrTopParallel> parallel(VyrCreateTopParallel(factory_, &data_, wire, shell_, tool.get()));
    parallel->Run();
    return CheckWire("parallel", parallel->GetResult(), length, room);
  }

  // Of a place on the unrolled shell.
  VyrMathPoint Roll(double x, double y) const {
    // Finds the column that holds x. Beyond the outer folds the first or last column is continued.
    std::size_t i = 1;
    while (i + 1 < lengths_.size() && x > lengths_[i]) ++i;
    const VyrMathVector along = (folds_[i] - folds_[i - 1]) / (lengths_[i] - lengths_[i - 1]);
    return folds_[i - 1] + along * (x - lengths_[i - 1]) + VyrMathVector(0, y, 0);
  }

  // A wire through places on the unrolled shell.
  VyrBody* LayDown(const std::vector<VyrMathPoint2D>& places) {
    std::vector<VyrMathPoint> corners{Roll(places[0].GetX(), places[0].GetY())};
    for (std::size_t i = 1; i < places.size(); ++i) {
      const VyrMathPoint2D& from = places[i - 1];
      const VyrMathVector2D way = places[i] - from;
      // Shares of the way at which it meets a fold; the 1 is its end. A corner at each fold keeps
      // every piece within the plane of one column.
      std::vector<double> crossings{1};
      for (const double fold : lengths_) crossings.push_back((fold - from.GetX()) / way.GetX());
      std::ranges::sort(crossings);
      for (const double at : crossings) {
        const VyrMathPoint2D next = from + way * at;
        // A crossing within two resolutions of either end is left out, so that no tiny edge
        // arises. The end itself has no such limit and is kept.
        const double least = at < 1 ? 2 * factory_->GetResolution() : 0;
        if (at <= 0 || at > 1 || (1 - at) * way.Norm() < least || at * way.Norm() < least) continue;
        corners.push_back(Roll(next.GetX(), next.GetY()));
      }
    }
    VyrLayDownOperator* const lay = VyrCreateTopLayDown(factory_, &data_, MakePolyline(*factory_, corners), shell_);
    lay->Run();
    return lay->GetResult();
  }

  // The guide bends beside a corner of the shell.
  std::string CheckBentParallel(double x, double y, double turn) {
    const double room = std::min(x, lengths_.back() - x) - 7, steepest = room / std::max(y, kWidth - y);
    if (room < 0) return "";
    const double next = std::atan(dice_.Between(-steepest, steepest));
    // The slope came from a margin of 4 to the border, but here 7 is kept, so it may be too steep.
    turn = std::clamp(turn, -std::atan(steepest), std::atan(steepest));
    VyrBody* const wire = LayDown({{x - y * std::tan(turn), 0}, {x, y}, {x + (kWidth - y) * std::tan(next), kWidth}});
    // Two straight legs that meet at (x, y), each as long as its share of the width over the
    // cosine of its angle.
    const double way = y / std::cos(turn) + (kWidth - y) / std::cos(next);
    if (const std::string fault = CheckWire("laid down", wire, way); !fault.empty()) return fault;
    const int side = dice_.Chance(0.5) ? 1 : -1;
    const double distance = 3;
    // It is cut at the border, and sharp at the bend.
    const double cut = std::max(-side * std::tan(turn), 0.0) + std::max(side * std::tan(next), 0.0);
    // Beside a fold the wire may run along it for a hair, and bend twice.
    constexpr double kTwoBends = 0.03;
    // Side 1 lies towards smaller x. Turning towards larger x lengthens the parallel there by the
    // tangent of half the bend on each leg. With turn 0, a slope of 0.5 after it and side 1, the
    // border takes 1.5 and the bend gives back about 1.416.
    return OffsetAndCheck(wire, side, distance, way - distance * (cut - 2 * side * std::tan((next - turn) / 2)),
                          kTwoBends);
  }

  // With a line that is straight on the unrolled shell, through a place beside one of its corners.
  std::string CheckOverFolds(int kind, double x, double y, double turn) {
    // The unrolled x of the line at a given y.
    const auto place = [&](double at) { return x + (at - y) * std::tan(turn); };
    const bool isWhole = kind == 4 || kind == 7;
    // Shorter lines start at least 0.5 below the corner and end at least 0.5 above it, so they
    // always pass it.
    double low = isWhole ? 0 : dice_.Between(0.5, y - 0.5), high = isWhole ? kWidth : dice_.Between(y + 0.5, kWidth);
    const double way = std::hypot(place(high) - place(low), high - low);
    if (dice_.Chance(0.5)) std::swap(low, high);
    const VyrMathPoint start = Roll(place(low), low), end = Roll(place(high), high);
    if (kind == 5)
      return CheckDirection(start, end,
                            Roll(place(low) + (place(high) - place(low)) / 1e4, low + (high - low) / 1e4) - start, way);
    if (kind == 6) {
      // The unrolled shell is a rectangle, so the straight line between two of its places stays on
      // it and is the shortest way.
      const std::unique_ptr<VyrTopGeodesicPtPt> line(VyrCreateTopGeodesicPtPt(
          factory_, &data_, MakePointBody(*factory_, start), MakePointBody(*factory_, end), shell_));
      line->Run();
      return CheckWire("between points", line->GetResult(), way);
    }
    VyrBody* const wire = LayDown({{place(low), low}, {place(high), high}});
    if (const std::string fault = CheckWire("laid down", wire, way); !fault.empty() || kind == 4) return fault;
    if (dice_.Chance(0.5)) return CheckParallel(wire, dice_.Chance(0.5) ? 1 : -1, 3, way, turn);
    // The parallel passes a corner, too.
    const std::size_t column = 1 + dice_.Below(static_cast<int>(lengths_.size()) - 2);
    const double row = kWidth * dice_.Below(kRows + 1) / kRows, aside = lengths_[column] - place(row);
    const double distance = std::abs(aside) * std::cos(turn) + dice_.Between(-0.005, 0.005);
    // The move in x that belongs to this distance. With aside = -10 and a cosine of 0.8 the
    // distance is about 8 and the move about -10.
    const double by = std::copysign(distance / std::cos(turn), aside);
    // Passed over if the corner is the one beside the wire itself, or if the parallel would come
    // within 1 of the outer folds, where its length would no longer be known.
    if (distance < 0.5 || std::min(place(low), place(high)) + by < 1 ||
        std::max(place(low), place(high)) + by > lengths_.back() - 1) {
      return "";
    }
    // Side 1 is to the left of the wire's direction, so it changes over when the wire runs
    // downwards.
    return CheckParallel(wire, (aside < 0) == (high > low) ? 1 : -1, distance, way, turn);
  }

  std::string CheckDirection(const VyrMathPoint& start, const VyrMathPoint& end, VyrMathVector along, double way) {
    // Both faces beside a fold carry the start; the direction belongs to one.
    const std::vector<VyrPlaceOnFace> places = VyrSearchPlacesOnFaces(
        factory_, &data_, VyrCellsOf<VyrFace>(shell_), VyrCellsOf<VyrVertex>(MakePointBody(*factory_, start))[1]);
    // Takes the nearest of the places found, the first one if several are equally near. The start
    // comes from Roll and so lies on the shell.
    const VyrPlaceOnFace from = *std::ranges::min_element(places, {}, [&](const VyrPlaceOnFace& place) {
      return place.face->GetSurface()->EvalPoint(place.at).DistanceTo(start);
    });
    VyrSurParam place = from.at;
    VyrSketchGeodesic* const line =
        VyrCreateGeodesicPointDir(factory_, &data_, shell_, from.face, &place, &along, way, VyrSkillBasic);
    VyrBody* wire = nullptr;
    line->GetResult(wire);
    // Must come before the wire is used: it catches a missing one and makes sure that there is a
    // single domain to read.
    if (const std::string fault = CheckWire("by direction", wire, way); !fault.empty()) return fault;
    const auto* const found = static_cast<VyrWire*>(wire->GetDomain(1));
    // The length alone would also fit a line that sets off in a wrong direction, so its last
    // vertex is compared with the known end.
    const double off = found->GetVertex(found->GetNbCells())->GetMathPoint().DistanceTo(end);
    return off < kRoom ? "" : "by direction: ends " + std::to_string(off) + " off";
  }

  std::string CheckWalls(const std::function<VyrMathPoint(double, double)>& place) {
    // One wall, or two that meet above a corner.
    const double fold = dice_.Chance(0.5) ? kWidth / kRows : kWidth / 2, aside = dice_.Chance(0.5) ? 0 : 3;
    const VyrMathVector by(aside, 0, 0), up(0, 0, 200);
    const VyrMathPoint low = place(-3, -100) + by, middle = place(fold, -100), high = place(kWidth + 3, -100) + by;
    PatchBody walls(*factory_);
    // The walls run through their common edge in opposite directions, so both face the same side.
    // They reach from -100 to 100, past all heights of the shell.
    AddFace(walls, {low, middle, middle + up, low + up}), AddFace(walls, {middle, high, high + up, middle + up});
    return CheckSides("parted by walls", walls.MakeShell());
  }

  // Splits the same shell twice, keeping one side and then the other. Nothing may be lost or
  // doubled, so both areas must add up to that of the unrolled rectangle, within 0.2.
  std::string CheckSides(const std::string& what, VyrBody* cutter) {
    double area = 0;
    for (const VyrHybSelectionMode side : {POSITIVE_POSITIVE_SIDE, NEGATIVE_POSITIVE_SIDE}) {
      const std::unique_ptr<VyrHybSplit> split(
          VyrCreateTopSplitShell(factory_, &data_, shell_, cutter, side, NO_EXTRAPOLATION));
      split->Run();
      if (const std::string faults = FindFaults(split->GetResult()); !faults.empty()) return what + ": " + faults;
      area += MeasureArea(split->GetResult());
    }
    const double whole = kWidth * lengths_.back();
    return std::abs(area - whole) < 0.2 ? "" : what + ": " + std::to_string(area) + ", not " + std::to_string(whole);
  }

  Dice dice_;
  VyrGeoFactory* const factory_ = VyrCreateKroContainer();
  VyrTopData data_;
  // Starts with one entry, as lengths_ does, so that column i lies between entries i - 1 and i and
  // the constructor can build on back().
  std::vector<VyrMathPoint> folds_{{0, 0, 0}};
  std::vector<double> lengths_{0};  // unrolled
  VyrBody* shell_;
};
}  // namespace

int main(int argc, char** argv) {
  // Each seed gets a sheet of its own. Without MODE the kinds take turns, so seed 13 checks wires
  // laid down, as 13 % 9 is 4.
  return SearchSeeds(argc, argv,
                     [](int seed) { return Sheet(seed).Check(static_cast<int>(GetSetting("MODE", seed % 9))); });
}
