#pragma once
#include <memory>
#include <unordered_map>
#include <vector>

#include "VyrSweepSpecCell.h"

// All vertices, edges and faces of one input body of a sweep, numbered for each dimension.
class VyrSweepSpec {
public:
  // Order 1 numbers the vertices of wires as the wires run; otherwise they come as the body lists them.
  VyrSweepSpec(VyrBody* body, unsigned char variant, int order);

  VyrBody* GetBody() const { return body_; }
  int GetNbOfCell(int dimension) const;
  // Counts from 0; null outside.
  VyrSweepSpecCell* GetSpecCell(int dimension, int i) const;
  // Null, after a message, for a cell of another body.
  VyrSweepSpecCell* GetSpecCell(const VyrCell* cell) const;

private:
  void Add(VyrCell* cell, unsigned char variant);

  VyrBody* body_;
  std::vector<std::unique_ptr<VyrSweepSpecCell>> cells_[3];
  std::unordered_map<const VyrCell*, VyrSweepSpecCell*> index_;
};
