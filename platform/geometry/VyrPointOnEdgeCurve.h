#pragma once
#include <memory>
#include <vector>

#include "VyrFewList.h"
#include "VyrPointOnCurve.h"

// Place on one edge curve: the end of an edge, a cut, a contact. It stores pairs (curve, parameter), the first one
// given at creation, and reads its place on every other curve of the edge curve through them. Moved in place it moves
// for all edges and vertices that share it.
class VyrPointOnEdgeCurve : public VyrPointOnCurve {
public:
  VYR_META_CLASS(VyrPointOnEdgeCurve, VyrPointOnCurve)
  VyrPointOnEdgeCurve(VyrGeoFactory* factory, VyrEdgeCurve* edgeCurve, int count, VyrCurve* const* curves,
                      const VyrCrvParam* params);
  static constexpr int kTypeId = 0x4310004;
  int GetTypeId() const override { return kTypeId; }

  VyrEdgeCurve* GetEdgeCurve() const;

  // Index from 0.
  int GetNbPairs() const { return (first_ ? 1 : 0) + (others_ ? static_cast<int>(others_->size()) : 0); }
  void GetPair(int index, VyrCurve*& curve, VyrCrvParam& param) const;

  // Adds or corrects the pair of one curve; the others stay.
  void SetParam(VyrCurve* curve, const VyrCrvParam& param);
  void SetPairs(const VyrListPtr<VyrCurve>& curves, const VyrRawColl<VyrCrvParam>& params, VyrEdgeCurve* edgeCurve);

  VyrMathPoint GetMathPoint() const override;
  bool GetCrvParamOn(const VyrCurve* curve, VyrCrvParam& param) const override;
  void GetChildren(VyrListPtrVyrGeometry& children, int mask = 16) const override;
  VyrGeometry* CreateImage(VyrCloneManager& manager) const override;

private:
  struct Pair {
    VyrCurve* curve;
    VyrCrvParam param;
  };
  static Pair MakePair(const VyrEdgeCurve& edgeCurve, VyrCurve* curve, const VyrCrvParam& param);

  using Pairs = VyrFewList<Pair, 2>;
  Pairs GetPairs() const;
  void StorePairs(const Pairs& pairs);

  // The first pair is this curve with the parameter of the base class. Most points have no other one.
  VyrCurve* first_ = nullptr;
  std::unique_ptr<std::vector<Pair>> others_;
};
