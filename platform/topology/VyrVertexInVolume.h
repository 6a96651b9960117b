/*
 * Describes a domain that holds vertices directly in space: dimension 0 tells it from a wire,
 * which has dimension 1 in the same space.
 */
#pragma once
#include "VyrDomain.h"

// Free vertices of a body, mostly one.
class VyrVertexInVolume : public VyrDomain {
public:
  VYR_META_CLASS(VyrVertexInVolume, VyrDomain)
  static constexpr int kTypeId = 0x8103005;
  explicit VyrVertexInVolume(VyrGeoFactory* factory);

  int GetTypeId() const override { return kTypeId; }
  int GetDimension() const override { return 0; }
  int GetSpaceDimension() const override { return 3; }
  VyrGeometry* CreateImage(VyrCloneManager& manager) const override;
};
