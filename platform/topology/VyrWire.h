#pragma once
#include "VyrDomain.h"

// Chain of edges in space. Consecutive edges share a vertex object.
class VyrWire : public VyrDomain {
public:
  VYR_META_CLASS(VyrWire, VyrDomain)
  static constexpr int kTypeId = 0x8113005;
  explicit VyrWire(VyrGeoFactory* factory);

  int GetTypeId() const override { return kTypeId; }
  int GetDimension() const override { return 1; }
  int GetSpaceDimension() const override { return 3; }
  bool IsClosed() const override;
  VyrGeometry* CreateImage(VyrCloneManager& manager) const override;
  void GetExtremities(VyrVertex*& first, VyrVertex*& last, VyrMathVector* firstTangent = nullptr,
                      VyrMathVector* lastTangent = nullptr) const override;

  // 0 starts the wire, i ends edge i; 0 and n coincide on a closed wire.
  VyrVertex* GetVertex(int i) const;
  // 0 to n, the first match on a closed wire, -1 when absent.
  int GetVertexPosition(const VyrVertex* vertex) const;
  // Where edge i starts (1) or ends (-1), along the wire; null when it is not known.
  VyrMathVector GetTangentAtEnd(int i, short end) const;
  // Turns the order of a closed wire's edges so that it starts there.
  void SetStartVertex(const VyrVertex* vertex);
};
