#pragma once

// Options of the manifold check.
class VyrCellManifoldsManager {
public:
  // The check accepts subdivided cells.
  void AllowSubdivision() { subdivision_ = true; }
  bool IsSubdivisionAllowed() const { return subdivision_; }

private:
  bool subdivision_ = false;
};
