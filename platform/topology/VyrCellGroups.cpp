#include "VyrCellGroups.h"

#include <deque>

#include "VyrCrvLimits.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrMathConstants.h"
#include "VyrMathPoint.h"
#include "VyrMathVector.h"
#include "VyrSurface.h"
#include "VyrTagTable.h"

namespace {
// Trees of connected cells: a root is the first cell of its tree.
int FindRoot(std::vector<int>& parents, int cell) {
  while (parents[cell] != cell) cell = parents[cell] = parents[parents[cell]];
  return cell;
}
}  // namespace

VyrCellGroups::VyrCellGroups(const VyrListPtrVyrCell& cells, const Barrier& barrier) : cells_(cells) {
  constexpr int kJoinsNothing = -1;
  const int count = cells.Size();
  VyrObjectTable<int> places, numbers;  // of border cells, from 1
  std::vector<int> parents(count + 1);
  first_.resize(count + 1);
  firstUses_.resize(count + 2);
  for (int i = 1; i <= count; ++i) {
    parents[i] = i;
    firstUses_[i] = static_cast<int>(uses_.size());
    if (!cells[i]) continue;
    int& place = places[cells[i]];
    if (place == 0) place = i;
    first_[i] = parents[i] = place;
    if (place != i) continue;
    WalkBorder(cells[i], [&](VyrCell* border, short side) {
      int& number = numbers[border];
      if (number == 0) {
        const bool joinsNothing = barrier && barrier(border);
        if (!joinsNothing) borders_.push_back({border});
        number = joinsNothing ? kJoinsNothing : static_cast<int>(borders_.size());
      }
      if (number == kJoinsNothing) return;
      Border& joint = borders_[number - 1];
      const int use = static_cast<int>(uses_.size());
      uses_.push_back({i, number - 1, -1, side});
      if (joint.count++ == 0) {
        joint.first = use;
      } else {
        uses_[joint.last].next = use;
        const int a = FindRoot(parents, uses_[joint.first].cell), b = FindRoot(parents, i);
        parents[std::max(a, b)] = std::min(a, b);
      }
      joint.last = use;
    });
  }
  firstUses_[count + 1] = static_cast<int>(uses_.size());

  std::vector<int> group(count + 1, -1);
  rank_.resize(count + 1);
  for (int i = 1; i <= count; ++i) {
    if (!cells[i]) continue;
    const int root = FindRoot(parents, i);
    if (root == i) {
      group[i] = Size();
      groups_.emplace_back();
    }
    std::vector<int>& members = groups_[group[root]];
    rank_[i] = static_cast<int>(members.size());
    members.push_back(i);
  }
}

// By the angles at which the faces leave the middle of the edge. Empty where these tell nothing.
std::vector<VyrCellGroups::Use> VyrCellGroups::SortAround(const Border& border) const {
  const auto* const edge = static_cast<const VyrEdge*>(border.cell);
  const VyrEdgeCurve* const curve = edge->GetCurve();
  if (!curve) return {};
  VyrCrvParam middle;
  middle.SetParam(0.5, edge->GetLimits());
  VyrMathVector along, first, second;
  if (!edge->GetTangent(middle, along)) return {};
  const VyrMathPoint place = curve->EvalPoint(middle);
  std::vector<std::pair<double, Use>> around;
  for (int k = border.first; k >= 0; k = uses_[k].next) {
    const Use& use = uses_[k];
    const auto* const face = static_cast<const VyrFace*>(cells_[use.cell]);
    VyrSurParam at;
    VyrMathVector normal;
    if (std::abs(use.side) != 1 || !face->GetSurface() || !face->GetSurface()->GetParam(place, at)) return {};
    if (!face->EvalNormal(at, normal)) return {};
    const VyrMathVector inwards = (normal ^ along) * use.side;
    if (around.empty()) first = inwards, second = along ^ first;
    around.emplace_back(std::atan2(inwards * second, inwards * first), use);
  }
  std::ranges::stable_sort(around, {}, &std::pair<double, Use>::first);
  constexpr double kTangent = 1e-4;
  std::vector<Use> sorted;
  for (std::size_t i = 0; i < around.size(); ++i) {
    const double next = i + 1 < around.size() ? around[i + 1].first : around[0].first + Vyr2PI;
    if (next - around[i].first < kTangent) return {};
    sorted.push_back(around[i].second);
  }
  return sorted;
}

void VyrCellGroups::Orient(int group, VyrRawCollint& senses) const {
  senses.Size(cells_.Size());
  std::vector<int> members;
  std::vector<bool> given(groups_[group].size());
  const auto isGiven = [&](int i) { return given[rank_[i]]; };
  for (const int i : groups_[group]) {
    if (first_[i] != i) continue;
    members.push_back(i);
    given[rank_[i]] = senses[i] == 1 || senses[i] == -1;
    if (!isGiven(i)) senses[i] = 0;
  }

  std::deque<int> open;
  std::deque<const Border*> ties;  // edges of three or more faces, for what is left
  // The products of sense and side are opposite on the two sides of an edge.
  const auto fit = [&](const Use& from, const Use& to) {
    const bool isSeam = from.cell == to.cell, isInner = std::abs(from.side) != 1 || std::abs(to.side) != 1;
    if (isSeam || isInner) return;
    const int sense = -senses[from.cell] * from.side * to.side;
    if (!senses[to.cell]) {
      senses[to.cell] = sense;
      open.push_back(to.cell);
    } else if (senses[to.cell] != sense && !(isGiven(from.cell) && isGiven(to.cell))) {
      throw VyrTopOpInError("TopOpInShellCannotBeOriented");
    }
  };
  const auto spread = [&](int i) {
    for (int k = firstUses_[i]; k < firstUses_[i + 1]; ++k) {
      const Border& border = borders_[uses_[k].border];
      if (border.count > 2) ties.push_back(&border);
      if (border.count != 2) continue;
      const Use &first = uses_[border.first], &last = uses_[border.last];
      first.cell == i ? fit(first, last) : fit(last, first);
    }
  };
  // One face at a time: what hangs together with it comes first. False when none is left to place.
  const auto join = [&](const Border& border) {
    const auto isPlaced = [&](const Use& use) { return senses[use.cell] != 0; };
    std::vector<Use> uses;
    for (int k = border.first; k >= 0; k = uses_[k].next) uses.push_back(uses_[k]);
    if (std::all_of(uses.begin(), uses.end(), isPlaced)) return false;
    // Matter and void take turns round an edge.
    const std::vector<Use> around = uses.size() % 2 == 0 ? SortAround(border) : std::vector<Use>();
    for (std::size_t i = 0; i < around.size(); ++i) {
      const Use &one = around[i], &next = around[(i + 1) % around.size()];
      if (isPlaced(one) != isPlaced(next)) fit(isPlaced(one) ? one : next, isPlaced(one) ? next : one);
      if (!open.empty()) return true;
    }
    const auto placed = std::find_if(uses.begin(), uses.end(), isPlaced);
    for (const Use& use : uses) {
      if (!senses[use.cell]) fit(*placed, use);
      if (!open.empty()) return true;
    }
    return false;
  };
  const auto spreadAll = [&] {
    while (!open.empty() || !ties.empty()) {
      if (!open.empty()) {
        const int next = open.front();
        open.pop_front();
        spread(next);
      } else if (!join(*ties.front())) {
        ties.pop_front();
      }
    }
  };

  for (const int i : members) {
    if (isGiven(i)) open.push_back(i);
  }
  spreadAll();
  for (const int i : members) {
    if (senses[i]) continue;
    senses[i] = 1;
    open.push_back(i);
    spreadAll();
  }
  for (const int i : groups_[group]) senses[i] = senses[first_[i]];
}
