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

VyrCellGroups::VyrCellGroups(const VyrListPtrVyrCell& cells, const Barrier& barrier) : cells_(cells) {
  const int count = cells.Size();
  VyrObjectTable<int> places;
  first_.resize(count + 1);
  for (int i = 1; i <= count; ++i) {
    if (!cells[i]) continue;
    int& place = places[cells[i]];
    if (place == 0) place = i;
    first_[i] = place;
    if (first_[i] != i) continue;
    WalkBorder(cells[i], [&](VyrCell* border, short side) {
      if (!barrier || !barrier(border)) borders_[border].push_back(Use{i, side});
    });
  }

  std::vector<int> group(count + 1, -1);
  for (int seed = 1; seed <= count; ++seed) {
    if (!cells[seed] || group[seed] >= 0) continue;
    if (first_[seed] != seed) {
      group[seed] = group[first_[seed]];
      continue;
    }
    const int number = Size();
    groups_.emplace_back();
    group[seed] = number;
    std::vector<int> open{seed};
    while (!open.empty()) {
      const int at = open.back();
      open.pop_back();
      WalkBorder(cells[at], [&](VyrCell* border, short) {
        const Uses* const uses = borders_.Find(border);
        if (!uses) return;
        for (const Use& use : *uses) {
          if (group[use.cell] >= 0) continue;
          group[use.cell] = number;
          open.push_back(use.cell);
        }
      });
    }
  }
  for (int i = 1; i <= count; ++i) {
    if (group[i] >= 0) groups_[group[i]].push_back(i);
  }
}

// By the angles at which the faces leave the middle of the edge. Empty where these tell nothing.
std::vector<VyrCellGroups::Use> VyrCellGroups::SortAround(const VyrCell* border, const Uses& uses) const {
  const auto* const edge = static_cast<const VyrEdge*>(border);
  const VyrEdgeCurve* const curve = edge->GetCurve();
  if (!curve) return {};
  VyrCrvParam middle;
  middle.SetParam(0.5, edge->GetLimits());
  VyrMathVector along, first, second;
  if (!edge->GetTangent(middle, along)) return {};
  const VyrMathPoint place = curve->EvalPoint(middle);
  std::vector<std::pair<double, Use>> around;
  for (const Use& use : uses) {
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
  std::unordered_map<int, bool> isGiven;
  for (const int i : groups_[group]) {
    if (first_[i] != i) continue;
    members.push_back(i);
    isGiven[i] = senses[i] == 1 || senses[i] == -1;
    if (!isGiven[i]) senses[i] = 0;
  }

  std::deque<int> open;
  std::deque<std::pair<const VyrCell*, const Uses*>> ties;  // edges of three or more faces, for what is left
  // The products of sense and side are opposite on the two sides of an edge.
  const auto fit = [&](const Use& from, const Use& to) {
    const bool isSeam = from.cell == to.cell, isInner = std::abs(from.side) != 1 || std::abs(to.side) != 1;
    if (isSeam || isInner) return;
    const int sense = -senses[from.cell] * from.side * to.side;
    if (!senses[to.cell]) {
      senses[to.cell] = sense;
      open.push_back(to.cell);
    } else if (senses[to.cell] != sense && !(isGiven[from.cell] && isGiven[to.cell])) {
      throw VyrTopOpInError("TopOpInShellCannotBeOriented");
    }
  };
  const auto spread = [&](int i) {
    WalkBorder(cells_[i], [&](VyrCell* border, short) {
      const Uses* const found = borders_.Find(border);
      if (!found) return;
      const Uses& uses = *found;
      if (uses.size() > 2) ties.emplace_back(border, &uses);
      if (uses.size() == 2) fit(uses[uses[0].cell == i ? 0 : 1], uses[uses[0].cell == i ? 1 : 0]);
    });
  };
  // One face at a time: what hangs together with it comes first. False when none is left to place.
  const auto join = [&](const VyrCell* border, const Uses& uses) {
    const auto isPlaced = [&](const Use& use) { return senses[use.cell] != 0; };
    if (std::all_of(uses.begin(), uses.end(), isPlaced)) return false;
    // Matter and void take turns round an edge.
    const std::vector<Use> around = uses.size() % 2 == 0 ? SortAround(border, uses) : std::vector<Use>();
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
      } else if (!join(ties.front().first, *ties.front().second)) {
        ties.pop_front();
      }
    }
  };

  for (const int i : members) {
    if (isGiven[i]) open.push_back(i);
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
