#pragma once
#include "VyrTopLayOnShell.h"

// Lays free vertices on a shell: one domain for each vertex kept, linked to the face, edge or vertex on which it falls.
class VyrTopLayDownVxOnShell : public VyrTopLayOnShell {
public:
  VYR_META_CLASS(VyrTopLayDownVxOnShell, VyrTopLayOnShell)
  VyrTopLayDownVxOnShell(VyrGeoFactory* factory, VyrTopData* data, VyrBody* vertices, VyrBody* support);

  void SetTolerance(double tolerance);

private:
  void Lay(VyrBody* target) override;
  // The nearest place of the faces; false when it is too far away.
  bool FindPlace(const VyrMathPoint& point, const VyrFaceTree& faces, VyrContactSide& place) const;

  double tolerance_;
};

VyrTopLayDownVxOnShell* VyrCreateTopLayDownVxOnShell(VyrGeoFactory* factory, VyrTopData* data, VyrBody* vertices,
                                                     VyrBody* support);
