/*
 * Finds objects near a point by looking only into the grid cells that its neighbourhood touches.
 * Insert stores an entry and files its index twice, by cell and by object; retrieval reads the
 * first map and removal uses the second to clean the first. Entries are not erased on removal, so
 * the indices in both maps stay valid.
 */
#pragma once
#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <unordered_map>
#include <vector>

#include "VyrErrors.h"
#include "VyrMathPoint.h"

// Objects found by their place in a grid. Owns nothing; answers come in the order of insertion. A tolerance that is not
// positive, or a place that is no number, throws a VyrMathInputError.
template <class T>
class VyrSpatialHashTable {
public:
  // The negated comparison refuses NaN as well.
  explicit VyrSpatialHashTable(double tolerance) : tolerance_(tolerance) {
    if (!(tolerance > 0)) throw VyrMathInputError("MathToleranceNotPositive", "VyrMathematics");
  }

  void Insert(T* object, const VyrMathPoint& point) {
    // CellOf throws for NaN before anything is stored, so a refused point leaves the table
    // unchanged.
    grid_[CellOf(point)].push_back(static_cast<int>(entries_.size()));
    places_[object].push_back(static_cast<int>(entries_.size()));
    entries_.push_back({object, point});
  }

  // Appends every object nearer than the tolerance.
  void RetrieveNeighbours(const VyrMathPoint& point, VyrListPtr<T>& neighbours) const {
    std::vector<int> found;
    const VyrMathVector reach(tolerance_, tolerance_, tolerance_);
    const Cell low = CellOf(point - reach), high = CellOf(point + reach);
    for (Cell at = low; at[0] <= high[0]; ++at[0]) {
      for (at[1] = low[1]; at[1] <= high[1]; ++at[1]) {
        for (at[2] = low[2]; at[2] <= high[2]; ++at[2]) {
          const auto cell = grid_.find(at);
          if (cell == grid_.end()) continue;
          for (int index : cell->second) {
            if (entries_[index].point.DistanceTo(point) < tolerance_) found.push_back(index);
          }
        }
      }
    }
    // Cells are visited by coordinates, so sorting the indices brings back the order of insertion.
    // An object inserted at two near places is appended twice.
    std::sort(found.begin(), found.end());
    for (int index : found) neighbours.Append(entries_[index].object);
  }

  void RemoveFromSpatialHashTable(const T* object) {
    const auto places = places_.find(object);
    if (places == places_.end()) return;
    // The stored point leads to the same cell as at insertion; an object with several places loses
    // them all.
    for (int index : places->second) std::erase(grid_[CellOf(entries_[index].point)], index);
    places_.erase(places);
  }

private:
  using Cell = std::array<std::int64_t, 3>;
  struct CellHash {
    size_t operator()(const Cell& cell) const {
      size_t hash = 0;
      for (std::int64_t index : cell) hash = (hash ^ static_cast<size_t>(index)) * 0x9E3779B97F4A7C15u + (hash >> 29);
      return hash;
    }
  };
  struct Entry {
    T* object;
    VyrMathPoint point;
  };

  // So large that most places and what is near them stand in one.
  Cell CellOf(const VyrMathPoint& point) const {
    // With tolerance 0.01 a cell is 0.04 wide: around x = 0.06 the search stays in cell 1, around
    // 0.079 it covers cells 1 and 2.
    constexpr double kTolerances = 4;
    const auto index = [this](double coordinate) {
      const double steps = coordinate / (kTolerances * tolerance_);
      if (std::isnan(steps)) throw VyrMathInputError("MathPlaceIsNoNumber", "VyrMathematics");
      // The limits fit into 64 bits, so that huge or infinite coordinates convert without overflow
      // and fall into the outermost cells.
      return static_cast<std::int64_t>(std::floor(std::clamp(steps, -4e18, 4e18)));
    };
    return {index(point.GetX()), index(point.GetY()), index(point.GetZ())};
  }

  double tolerance_;
  std::vector<Entry> entries_;
  std::unordered_map<Cell, std::vector<int>, CellHash> grid_;
  std::unordered_map<const T*, std::vector<int>> places_;
};
