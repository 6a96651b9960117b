#pragma once
#include <memory>

#include "VyrLaw.h"

// Chain of laws over one parameter; may jump at a junction. It holds copies of its laws.
class VyrCompositeLaw : public VyrLaw {
public:
  VYR_META_CLASS(VyrCompositeLaw, VyrLaw)
  // At least one law; each starts where the one before it ends.
  VyrCompositeLaw(VyrGeoFactory* factory, const std::vector<const VyrLaw*>& laws);
  static constexpr int kTypeId = 0x11000002;
  int GetTypeId() const override { return kTypeId; }

  // Parameters where the chain starts, changes and ends, both ends counted, from 0.
  int GetNumberOfBreaks() const { return static_cast<int>(laws_.size()) + 1; }
  double GetBreakParameter(int index) const;
  // -1 the value jumps, 0 only continuous, 1 tangent, 2 smooth; 2 at both ends.
  int GetContinuityAt(int index, double tolerance) const;
  // The value jumps at a junction, or inside a law of steps.
  bool HasPointDiscontinuities() const;

  void GetPieces(VyrRawCollPV& laws) override;
  void Scale(double factor) override;
  VyrLaw* Copy(VyrGeoFactory* factory) const override;
  VyrLaw* CopyPart(VyrGeoFactory* factory, double from, double to) const override;

private:
  std::vector<std::unique_ptr<VyrLaw>> laws_;
};
