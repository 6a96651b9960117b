#pragma once
#include <memory>

#include "VyrForward.h"

// Looks for a plane that has one face on either side. It shows that they touch at most, as most neighbours do, for far
// less than it costs to look for what they have in common. False proves nothing: it is sought for straight sides, arcs,
// poles and the boxes of all else. What holds a face is kept for all its pairs: it stays as it is meanwhile.
class VyrPartingPlane {
public:
  VyrPartingPlane();
  ~VyrPartingPlane();
  bool Parts(const VyrFace& a, const VyrFace& b);

private:
  struct Hulls;
  std::unique_ptr<Hulls> hulls_;
};
