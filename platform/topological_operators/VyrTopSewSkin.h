#pragma once
#include "VyrTopOperator.h"

// Sews a skin onto a body, where free borders of both run together within the tolerance, and gives one body of copies.
// The skin turns to fit the body, and so do shells of the body that it ties to an earlier one. Without a common border
// both stand in the result side by side. An inner border of either one stays open. A body without free shells, as a
// solid is, ends the run with an input error.
class VyrTopSewSkin : public VyrTopOperator {
public:
  VYR_META_CLASS(VyrTopSewSkin, VyrTopOperator)
  VyrTopSewSkin(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body, VyrBody* skin);

  // At least the resolution, which is the default.
  virtual void SetTolerance(double tolerance);
  int RunOperator() override;
  void RequireDefinitionOfInputAndOutputObjects() override;

private:
  VyrBody *body_, *skin_;
  double tolerance_;
};

// Null when an argument is missing.
VyrTopSewSkin* VyrCreateSewSkin(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body, VyrBody* skin);
