#pragma once
#include <functional>
#include <memory>

#include "VyrForward.h"

// Looks at pairs of faces from far away, part by part where they are bent and no plane parts them. Where both are seen
// side by side all along, they have nothing in common but the cells that they share, as most neighbours on bent
// surfaces. That takes far less than to look for what they have in common. What is found out about a face serves all
// pairs: it stays as it is meanwhile.
class VyrSideBySide {
public:
  VyrSideBySide();
  ~VyrSideBySide();

  // `isShared` tells of places that lie at the cells which both faces share. False proves nothing.
  bool Shows(const VyrFace& a, const VyrFace& b, const std::function<bool(const VyrMathPoint&)>& isShared);

private:
  struct Faces;
  std::unique_ptr<Faces> faces_;
};
