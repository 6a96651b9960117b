#include "InputOrder.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrEdge.h"
#include "VyrMathPoint.h"
#include "VyrTolerance.h"
#include "VyrVertex.h"

namespace {

struct Input {
  VyrBody* body;
  double length = 0;  // from end to end of its edges
  VyrMathVector middle{};
  std::array<long long, 5> rank{};

  explicit Input(VyrBody* own) : body(own) {
    const VyrListPtr<VyrEdge> edges = VyrCellsOf<VyrEdge>(own);
    for (const VyrEdge* const edge : edges) {
      const VyrVertex *const start = edge->GetStartVertex(), *const end = edge->GetEndVertex();
      if (!start || !end) continue;
      const VyrMathVector from = start->GetMathPoint() - VyrMathO, to = end->GetMathPoint() - VyrMathO;
      length += (to - from).Norm();
      middle = middle + (from + to) * (0.5 / edges.Size());
    }
  }
  // What a move keeps comes first, coarse enough to be the same after it. Only what lies alike round the centre is told
  // apart by its coordinates.
  void Rank(const VyrMathVector& centre) {
    const double unit = body->GetTolerance().GetResolution() / 1000;
    const double values[] = {-length, (middle - centre).Norm(), middle.GetX(), middle.GetY(), middle.GetZ()};
    std::ranges::transform(values, rank.begin(), [unit](double value) { return std::llround(value / unit); });
  }
};

}  // namespace

VyrListPtrVyrBody VyrOrderInputs(const VyrListPtrVyrBody& bodies) {
  std::vector<Input> inputs;
  for (VyrBody* const body : bodies) {
    if (body) inputs.emplace_back(body);
  }
  VyrMathVector centre;
  for (const Input& input : inputs) centre = centre + input.middle / static_cast<double>(inputs.size());
  for (Input& input : inputs) input.Rank(centre);
  std::ranges::stable_sort(inputs, {}, &Input::rank);
  VyrListPtrVyrBody ordered;
  for (const Input& input : inputs) ordered.Append(input.body);
  return ordered;
}
