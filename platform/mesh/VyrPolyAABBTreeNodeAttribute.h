#pragma once

// Base of what a leaf of a box tree carries.
class VyrPolyAABBTreeNodeAttribute {
public:
  virtual ~VyrPolyAABBTreeNodeAttribute() = default;
};
