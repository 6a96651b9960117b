/*
 * Rewrites the caller's triangles and owners in place. Drop notes each triangle under its sides
 * and works off a waiting list: a flat one is emptied, and those beyond its longest side are
 * parted at its tip, which puts new entries on the list. Emptied places are closed up last. The
 * table of sides that have gone holds point numbers, not triangle numbers, so Refine can use it
 * after Drop.
 */
#include "VyrFlatTriangles.h"

#include <algorithm>
#include <array>

#include "VyrMathSegment.h"

VyrFlatTriangles::VyrFlatTriangles(const std::vector<VyrMathPoint>& points, std::vector<std::vector<int>>& triangles,
                                   std::vector<VyrFace*>& owners, double resolution)
    : points_(points), triangles_(triangles), owners_(owners), resolution_(resolution) {}

int VyrFlatTriangles::FindTip(const std::vector<int>& triangle) const {
  const auto getLength = [&](int i) {
    return points_[triangle[(i + 1) % 3]].SquareDistanceTo(points_[triangle[(i + 2) % 3]]);
  };
  return std::ranges::max({0, 1, 2}, {}, getLength);
}

double VyrFlatTriangles::GetHeight(const std::vector<int>& triangle) const {
  const auto get = [&](int i) { return points_[triangle[i % 3]]; };
  const int tip = FindTip(triangle);
  return DistanceMinToSegment(get(tip), get(tip + 1), get(tip + 2));
}

void VyrFlatTriangles::Note(int triangle) {
  // Entries are not taken out again when a triangle changes, so a reader must check that it still
  // has both ends of the side.
  const std::vector<int>& corners = triangles_[triangle];
  for (int i = 0; i < 3; ++i) atSides_[std::minmax(corners[i], corners[(i + 1) % 3])].push_back(triangle);
}

// Others at the side must not have the corner already. Where one of them is flat, too, it goes first if it can: parted
// it would bring back sides that have gone.
bool VyrFlatTriangles::DropIfFlat(int triangle, bool mayPartFlats) {
  // A copy, since the entry is cleared below and the vector may move as it grows.
  const std::vector<int> flat = triangles_[triangle];
  if (flat.empty() || !IsFlat(flat)) return true;
  const int corner = FindTip(flat);
  const int tip = flat[corner];
  const Side side = std::minmax(flat[(corner + 1) % 3], flat[(corner + 2) % 3]);
  std::vector<int> beyond;
  for (const int other : atSides_[side]) {
    const std::vector<int>& corners = triangles_[other];
    const auto has = [&](int point) { return std::ranges::find(corners, point) != corners.end(); };
    if (other == triangle || !has(side.first) || !has(side.second)) continue;
    if (has(tip)) return true;
    if (std::ranges::find(beyond, other) == beyond.end()) beyond.push_back(other);
  }
  const auto isFlat = [&](int other) { return IsFlat(triangles_[other]); };
  if (!mayPartFlats && std::ranges::any_of(beyond, isFlat)) return false;
  // What has gone does not come back.
  const auto hasGone = [&](int a, int b) { return between_.contains(std::minmax(a, b)); };
  // Without this, two flat triangles could swap the same sides back and forth without end.
  if (hasGone(side.first, side.second) || hasGone(side.first, tip) || hasGone(side.second, tip)) return true;
  // Nor is anything gained by triangles that are flatter still.
  const auto isFlatter = [&](int other) {
    return std::ranges::any_of(std::array{side.first, side.second}, [&](int end) {
      std::vector<int> half = triangles_[other];
      std::ranges::replace(half, end, tip);
      return GetHeight(half) <= GetHeight(flat);
    });
  };
  if (std::ranges::any_of(beyond, isFlatter)) return true;
  between_[side] = tip;
  triangles_[triangle].clear();
  // With flat 4, 9, 6 and tip 9, the side 4-6 goes: a neighbour 6, 4, 2 becomes 9, 4, 2 and a new
  // 6, 9, 2. Replacing one corner in its place keeps the sense of rotation.
  for (const int other : beyond) {
    std::vector<int> rest = triangles_[other];
    std::ranges::replace(rest, side.first, tip);
    std::ranges::replace(triangles_[other], side.second, tip);
    triangles_.push_back(std::move(rest));
    owners_.push_back(owners_[other]);
    for (const int half : {other, static_cast<int>(triangles_.size()) - 1}) {
      Note(half);
      waiting_.push_back(half);
    }
  }
  return true;
}

void VyrFlatTriangles::Drop() {
  const auto isFlat = [&](const std::vector<int>& triangle) { return IsFlat(triangle); };
  if (std::ranges::none_of(triangles_, isFlat)) return;
  for (int i = 0; i < static_cast<int>(triangles_.size()); ++i) {
    Note(i);
    waiting_.push_back(i);
  }
  for (std::size_t before = 0; !waiting_.empty();) {
    // A pass that leaves as many waiting as before may mean that flat ones wait for each other, so
    // the next may part them. In that pass none is put back, which breaks the tie.
    const bool mayPartFlats = waiting_.size() == before;
    before = waiting_.size();
    for (const int triangle : std::exchange(waiting_, {})) {
      if (!DropIfFlat(triangle, mayPartFlats)) waiting_.push_back(triangle);
    }
  }
  std::size_t count = 0;
  for (std::size_t i = 0; i < triangles_.size(); ++i) {
    if (triangles_[i].empty()) continue;
    owners_[count] = owners_[i];
    std::swap(triangles_[count++], triangles_[i]);
  }
  triangles_.resize(count);
  owners_.resize(count);
}

std::vector<int> VyrFlatTriangles::Refine(const std::vector<int>& line) const {
  std::vector<int> refined;
  const auto add = [&](const auto& self, int from, int to) -> void {
    const auto between = between_.find(std::minmax(from, to));
    if (between == between_.end()) {
      refined.push_back(to);
      return;
    }
    // The halves may have gone in their turn, hence the recursion. Only the far end is added, so
    // no point comes twice: 4, 6 with 9 between gives 4, 9, 6.
    self(self, from, between->second);
    self(self, between->second, to);
  };
  for (std::size_t i = 0; i < line.size(); ++i) {
    if (i == 0) {
      refined.push_back(line[0]);
    } else {
      add(add, line[i - 1], line[i]);
    }
  }
  return refined;
}
