// Two known solids in special places to each other, cut by each other with all options: simplified, by chosen pieces,
// along their section. Each must give what the plain cut gives. KIND=1 runs one of the checks only, SLIP=0.002 takes
// joined solids.
#include <algorithm>
#include <cmath>
#include <map>
#include <memory>

#include "BodyMeasures.h"
#include "Cutting.h"
#include "HybridFactories.h"
#include "KnownSolid.h"
#include "SplitFactories.h"
#include "TestBodies.h"
#include "TrimFactories.h"
#include "VyrBody.h"
#include "VyrCXTools.h"
#include "VyrCellsOf.h"
#include "VyrError.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHybDisconnect.h"
#include "VyrHybIntersect.h"
#include "VyrHybSplit.h"
#include "VyrHybTrim.h"
#include "VyrSurParam.h"
#include "VyrSurface.h"
#include "VyrVertex.h"

namespace {
constexpr double kResolution = 1e-3;

// Empty if the value is close enough. Callers that have already found a fault pass a room of 0 to
// get the text.
std::string Compare(const std::string& what, double value, double expected, double room) {
  if (std::abs(value - expected) <= room) return "";
  return what + ": " + std::to_string(value) + ", not " + std::to_string(expected);
}

class Scene : SearchScene {
public:
  // The second solid is placed on the first, so first_ must be declared, and thus built, before
  // it.
  explicit Scene(int seed) : SearchScene(seed), first_(MakeSolid()), second_(MakeSolid().PutOn(first_, dice_)) {
    bodies_[0] = first_.MakeShells(*factory_, dice_), bodies_[1] = second_.MakeShells(*factory_, dice_);
    // Area times a small thickness is the volume that may be lost or gained at the surfaces. A
    // total area of 1000 without SLIP gives 4. Comparisons of areas use a hundredth of this
    // number.
    room_ = 4 * (kResolution + GetSetting("SLIP", 0)) * (MeasureArea(bodies_[0]) + MeasureArea(bodies_[1]));
  }

  std::string CheckTrims() {
    // In this order: both united, the first without the second, what they have in common.
    // MeasureChosen relies on the same order.
    constexpr VyrHybSelectionMode kSides[] = {NEGATIVE_NEGATIVE_SIDE, NEGATIVE_POSITIVE_SIDE, POSITIVE_POSITIVE_SIDE};
    const std::vector<VyrMathPoint> places = FindPlaces();
    for (int way = 0; way < 3; ++way) {
      const std::string name = "trim " + std::to_string(way);
      const double plain = MeasureTrim(kSides[way], [](auto&) {});
      // The bodies do not cut each other, so there is nothing to compare the options with.
      if (plain < 0) return "";
      std::string fault = Compare(name + ", simplified",
                                  MeasureTrim(kSides[way], [](auto& op) { op.SetSimplifyMode(1); }), plain, room_);
      if (fault.empty()) {
        fault = Compare(name + ", carried on", MeasureTrim(kSides[way], [](auto& op) { op.SetExtrapolMode(1); }), plain,
                        room_);
      }
      if (fault.empty() && !places.empty()) {
        const double chosen = MeasureChosen(places, way);
        // A negative value means that the choice cannot describe this result, not that the cut
        // failed.
        if (chosen >= 0) fault = Compare(name + ", chosen", chosen, plain, room_);
      }
      if (!fault.empty()) return fault;
    }
    return "";
  }

  std::string CheckSplits() {
    const std::unique_ptr<VyrHybIntersect> op(VyrCreateTopIntersect(factory_, &data_, bodies_[0], bodies_[1]));
    op->Run();
    VyrBody* const section = op->GetResult();
    // Bodies that do not meet, or only in points, have no line to split along.
    if (!section || section->GetDimension() < 1) return "";
    const double whole = MeasureArea(bodies_[0]);
    double inside = 0, outside = 0;
    for (const VyrHybSelectionMode side : {POSITIVE_POSITIVE_SIDE, NEGATIVE_POSITIVE_SIDE}) {
      const bool isInside = side == POSITIVE_POSITIVE_SIDE;
      // A reference, so that both areas remain for the sums after the loop.
      double& plain = isInside ? inside : outside;
      plain = MeasureSplit(side, bodies_[1], [](auto&) {});
      if (plain < 0) return "";
      const std::string name = isInside ? "inside" : "outside";
      const std::string fault =
          Compare(name + ", simplified", MeasureSplit(side, bodies_[1], [](auto& split) { split.SetSimplifyMode(1); }),
                  plain, room_ / 100);
      if (!fault.empty()) return fault;
    }
    // Common faces may count for both.
    if (inside + outside < whole - room_ / 100) return Compare("both sides", inside + outside, whole, 0);
    const std::unique_ptr<VyrHybDisconnect> part(
        VyrCreateTopDisconnect(factory_, &data_, bodies_[0], bodies_[1], section));
    part->Run();
    VyrBody* const parted = part->GetResult();
    std::map<int, double> areas;  // what lies in common faces has another side
    for (VyrFace* const face : VyrCellsOf<VyrFace>(parted))
      areas[part->GetCorrespondingSide(face)] += MeasureArea(face);
    std::string fault = Compare("parted", MeasureArea(parted), whole, room_ / 100);
    // Only an excess counts here: common faces may be in the area of the split but have a side of
    // their own in the parted body. A side that does not occur reads as 0.
    if (fault.empty() && areas[-1] > inside + room_ / 100) fault = Compare("side -1", areas[-1], inside, 0);
    if (fault.empty() && areas[1] > outside + room_ / 100) fault = Compare("side 1", areas[1], outside, 0);
    return fault;
  }

private:
  // Braces evaluate from left to right, so the kind is drawn before the solid draws its sizes.
  KnownSolid MakeSolid() { return {static_cast<KnownSolid::Kind>(dice_.Below(5)), dice_}; }

  template <class Options>
  double MeasureTrim(VyrHybSelectionMode sides, const Options& setOptions) {
    const std::unique_ptr<VyrHybTrim> op(
        VyrCreateTopTrimShell(factory_, &data_, bodies_[0], bodies_[1], sides, NO_EXTRAPOLATION));
    // Options must be set before the run, which happens in RunAndMeasure.
    setOptions(*op);
    return RunAndMeasure(*op, MeasureVolume);
  }
  template <class Options>
  double MeasureSplit(VyrHybSelectionMode side, VyrBody* by, const Options& setOptions) {
    const std::unique_ptr<VyrHybSplit> op(
        VyrCreateTopSplitShell(factory_, &data_, bodies_[0], by, side, NO_EXTRAPOLATION));
    setOptions(*op);
    return RunAndMeasure(*op, MeasureArea);
  }

  // -1 where the bodies do not cut each other.
  template <class Operator, class Measure>
  static double RunAndMeasure(Operator& op, const Measure& measure) {
    try {
      op.Run();
    } catch (const VyrError& error) {
      // Just this one message means that the bodies miss each other; other errors go on to the
      // caller.
      if (std::string(error.GetMsgId()).ends_with("7550")) return -1;
      throw;
    }
    VyrBody* const result = op.GetResult();
    // No result counts as an empty one, with a measure of 0.
    if (!result) return 0;
    if (const std::string faults = FindFaults(result); !faults.empty()) throw std::runtime_error(faults);
    return measure(result);
  }

  // In each piece of both bodies; none where they have common faces.
  std::vector<VyrMathPoint> FindPlaces() {
    std::vector<VyrMathPoint> places;
    // Each body is parted along its section with the other one, so every piece gives one point.
    for (const int k : {0, 1}) {
      const KnownSolid& other = k == 0 ? second_ : first_;
      const std::unique_ptr<VyrHybIntersect> op(VyrCreateTopIntersect(factory_, &data_, bodies_[k], bodies_[1 - k]));
      op->Run();
      VyrBody* const section = op->GetResult();
      if (!section || section->GetDimension() < 1) return {};
      const std::unique_ptr<VyrHybDisconnect> part(VyrCreateTopDisconnectShell(factory_, &data_, bodies_[k], section));
      part->Run();
      for (VyrFace* const face : VyrCellsOf<VyrFace>(part->GetResult())) {
        VyrSurParam middle;
        VyrCXTools::EstimateCenterParamOnFace(face, middle);
        places.push_back(face->GetSurface()->EvalPoint(middle));
        // A point so close to the surface of the other body lies in a common face, where inside
        // and outside cannot be told. All places are given up then, not just this one.
        if (std::abs(other.GetDistance(places.back())) < 0.02) return {};
      }
    }
    return places;
  }

  // -1 when nothing of one body would stay: the choice says nothing of that.
  double MeasureChosen(const std::vector<VyrMathPoint>& places, int way) {
    VyrListPtrVyrCell keep;
    bool hasBoth[2] = {};
    for (const VyrMathPoint& place : places) {
      // The place lies on the surface of its own body, so the smaller distance tells whose it is.
      // Distances are negative inside a solid.
      const bool isOfFirst = std::abs(first_.GetDistance(place)) < std::abs(second_.GetDistance(place));
      const bool isInside = (isOfFirst ? second_ : first_).GetDistance(place) < 0;
      // For the first without the second, pieces of the first stay if they are outside, those of
      // the second if they are inside. A place on the second at -3 from the first is therefore
      // kept.
      const bool keepsInside = way == 2 || (way == 1 && !isOfFirst);
      if (isInside != keepsInside) continue;
      keep.Append(VyrCellsOf<VyrVertex>(MakePointBody(*factory_, place))[1]);
      // Index 1 stands for the first body, 0 for the second.
      hasBoth[isOfFirst] = true;
    }
    if (!hasBoth[0] || !hasBoth[1]) return -1;
    const std::unique_ptr<VyrHybTrim> op(
        VyrCreateTopTrimShellWithKeepRemove(factory_, &data_, bodies_[0], bodies_[1], NO_EXTRAPOLATION));
    // The chosen vertices belong to point bodies made here and not to the operands, so they can
    // only be matched by where they lie.
    op->SetSelectedCellsByLayDownMode(1);
    op->SetSelectedCells({}, keep);
    return RunAndMeasure(*op, MeasureVolume);
  }

  KnownSolid first_, second_;
  VyrBody* bodies_[2];
  // A volume, set once both bodies are made.
  double room_;
};
}  // namespace

int main(int argc, char** argv) {
  return SearchScenes<Scene>(argc, argv, {&Scene::CheckTrims, &Scene::CheckSplits});
}
