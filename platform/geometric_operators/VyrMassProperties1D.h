#pragma once
#include <memory>

#include "VyrCrvParam.h"
#include "VyrGeoOperator.h"

class VyrLengthTable;

// Arc length in space of any curve, signed along its parameter, exact far below the resolution, and its inverse. Kept
// for repeated use.
class VyrMassProperties1D : public VyrGeoOperator {
public:
  VYR_META_CLASS(VyrMassProperties1D, VyrGeoOperator)
  VyrMassProperties1D(VyrSoftwareConfiguration* configuration, VyrCurve* curve);
  ~VyrMassProperties1D() override;
  int Run() override;
  // The precision is fixed; every value is accepted.
  void SetPrecision(double precision);
  // Over the curve's present limits.
  double GetLength();
  // Negative when `to` lies before `from`.
  double GetLengthFromParams(const VyrCrvParam& from, const VyrCrvParam& to);
  // A quick estimate of the same, good to a few per cent.
  double GetRoughLengthFromParams(const VyrCrvParam& from, const VyrCrvParam& to);
  VyrCrvParam GetParamAtLength(const VyrCrvParam& from, double signedLength);

private:
  const VyrLengthTable& GetTable();

  VyrCurve* curve_;
  std::unique_ptr<VyrLengthTable> table_;
};

VyrMassProperties1D* VyrDynCreateMassProperties1D(VyrCurve* curve, VyrSoftwareConfiguration* configuration = nullptr);
