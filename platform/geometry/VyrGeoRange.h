#pragma once

// Rectangle of parameters, or an interval in its first direction.
struct VyrGeoRange {
  double low[2] = {0, 0}, high[2] = {0, 0};

  double Size(int direction) const { return high[direction] - low[direction]; }
  double Middle(int direction) const { return 0.5 * (low[direction] + high[direction]); }
  bool operator==(const VyrGeoRange&) const = default;
};

// Lengths that the derivatives do not exceed in a range: u v; uu uv vv; uuu uuv uvv vvv. A curve fills the first of
// each.
struct VyrGeoBounds {
  double d[2] = {0, 0};
  double dd[3] = {0, 0, 0};
  double ddd[4] = {0, 0, 0, 0};
};
