/*
 * Measures pairs of elements from two containers and keeps those that count as results. Run starts
 * the traversal, and Evaluate judges a pair against the current bound. When collecting, it stores
 * the pair and lowers the bound, and Run sorts the stored pairs out afterwards; otherwise one
 * projectable pair is enough to set found_.
 */
#include "VyrDistanceTessPairEvaluator.h"

#include <algorithm>
#include <utility>

#include "VyrDistanceTessElement.h"
#include "VyrStatus.h"
#include "VyrTolerance.h"

VyrDistanceTessPairEvaluator::VyrDistanceTessPairEvaluator(const VyrTolerance& tolerance,
                                                           VyrDistanceElementsInVoxelTree* containerA,
                                                           VyrDistanceElementsInVoxelTree* containerB, double distance,
                                                           double allowance, bool collects)
    : containers_{containerA, containerB},
      stopsAtFirst_(!collects),
      distance_(distance),
      allowance_(allowance),
      tolerance_(tolerance),
      dispatcher_(tolerance) {}

double VyrDistanceTessPairEvaluator::GetSquaredBound() const {
  // A distance of 10 with an allowance of 0.5 gives 110.25.
  return (distance_ + allowance_) * (distance_ + allowance_);
}

// Dispatches twice: the first element picks the calculator, the second one runs it. If the first
// step fails, result is left as it was.
int VyrDistanceTessPairEvaluator::Measure(VyrDistanceTessElement& first, VyrDistanceTessElement& second,
                                          VyrDistanceElementPairResult& result) {
  const int status = first.Accept(dispatcher_);
  if (status < 0) return status;
  VyrDistancePairCalculator& calculator = *dispatcher_.GetCalculator();
  calculator.Prepare();
  const int answer = second.Accept(calculator);
  result = calculator.GetResult();
  return answer;
}

int VyrDistanceTessPairEvaluator::Evaluate(VyrDistanceBoxElement* boxA, VyrDistanceBoxElement* boxB) {
  auto& a = static_cast<VyrDistanceTessElement&>(*boxA);
  auto& b = static_cast<VyrDistanceTessElement&>(*boxB);
  VyrDistanceElementPairResult result;
  if (Measure(a, b, result) >= 0 && result.status == VyrDistanceElementPairResult::NotHandled) {
    // The calculator may know the pair only the other way round. The swaps afterwards put the data
    // of a back at index 0.
    Measure(b, a, result);
    std::swap(result.points[0], result.points[1]);
    std::swap(result.params[0], result.params[1]);
  }
  if (result.status != VyrDistanceElementPairResult::Found || result.distance > distance_ + allowance_) return S_FALSE;
  if (!stopsAtFirst_) {
    results_.push_back({{&a, &b}, result});
    // A pair at 10.2 passes a bound of 10 + 0.5 but must not raise the distance to 10.2.
    distance_ = std::min(distance_, result.distance);
    return S_OK;
  }
  if (!IsResultProjectable(a, b, result)) return S_FALSE;
  found_ = true;
  return S_OK;
}

bool VyrDistanceTessPairEvaluator::IsResultProjectable(const VyrDistanceTessElement& a, const VyrDistanceTessElement& b,
                                                       const VyrDistanceElementPairResult& result) const {
  // Points this close give no usable direction to project along.
  if (result.distance < tolerance_.GetResolution()) return true;
  const double sag = a.GetSag(tolerance_) + b.GetSag(tolerance_);
  const double angle = a.GetAngularTolerance(tolerance_) + b.GetAngularTolerance(tolerance_);
  // Each element is tested with the point found on the other one.
  return a.IsPointProjectable(result.points[1], tolerance_, sag, angle) &&
         b.IsPointProjectable(result.points[0], tolerance_, sag, angle);
}

int VyrDistanceTessPairEvaluator::Run() {
  const int status = Traverse();
  if (status < 0) return status;
  const double resolution = tolerance_.GetSquareResolution();
  for (const Pair& pair : results_) {
    // The bound may have shrunk since a pair was stored. One at 8 is dropped once the distance is
    // 5 with an allowance of 0.5, as 64 exceeds 30.25.
    if (pair.result.distance * pair.result.distance > GetSquaredBound() ||
        !IsResultProjectable(*pair.elements[0], *pair.elements[1], pair.result)) {
      continue;
    }
    // Neighbouring elements can yield the same pair of points; both ends must coincide for it to
    // count as known.
    const bool isKnown = std::any_of(accepted_.begin(), accepted_.end(), [&](const Pair& known) {
      return known.result.points[0].SquareDistanceTo(pair.result.points[0]) <= resolution &&
             known.result.points[1].SquareDistanceTo(pair.result.points[1]) <= resolution;
    });
    if (!isKnown) accepted_.push_back(pair);
  }
  return found_ || !accepted_.empty() ? S_OK : S_FALSE;
}
