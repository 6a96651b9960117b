/*
 * Measures arc length on a curve, and finds the parameter that lies a given arc length from
 * another, through one cached length table. The queries fetch the table through GetTable, so
 * calling Run first merely builds it early.
 */
#include "VyrMassProperties1D.h"

#include "VyrCurve.h"
#include "VyrIsMissing.h"
#include "VyrLengthTable.h"

VyrMassProperties1D::VyrMassProperties1D(VyrSoftwareConfiguration* configuration, VyrCurve* curve)
    : VyrGeoOperator(curve->GetFactory(), configuration), curve_(curve) {}

VyrMassProperties1D::~VyrMassProperties1D() = default;

int VyrMassProperties1D::Run() {
  GetTable();
  return 0;
}

void VyrMassProperties1D::SetPrecision(double) {}

// Made anew when the limits of the curve have changed.
const VyrLengthTable& VyrMassProperties1D::GetTable() {
  const VyrCrvLimits limits = curve_->GetLimits();
  const double low = limits.GetLow().GetParam(), high = limits.GetHigh().GetParam();
  // The limits are compared exactly, so even a tiny change rebuilds the table. A reference
  // returned earlier then dangles, so fetch it again for each query.
  if (!table_ || table_->GetLow() != low || table_->GetHigh() != high) {
    table_ = std::make_unique<VyrLengthTable>(*curve_, low, high);
  }
  return *table_;
}

double VyrMassProperties1D::GetLength() {
  const VyrLengthTable& table = GetTable();
  return table.GetLength(table.GetLow(), table.GetHigh());
}

double VyrMassProperties1D::GetLengthFromParams(const VyrCrvParam& from, const VyrCrvParam& to) {
  // The table works on plain numbers, so both parameters are first read through the curve.
  return GetTable().GetLength(curve_->ReadParam(from), curve_->ReadParam(to));
}

double VyrMassProperties1D::GetRoughLengthFromParams(const VyrCrvParam& from, const VyrCrvParam& to) {
  return GetLengthFromParams(from, to);
}

VyrCrvParam VyrMassProperties1D::GetParamAtLength(const VyrCrvParam& from, double signedLength) {
  return {GetTable().GetParam(curve_->ReadParam(from), signedLength), curve_};
}

VyrMassProperties1D* VyrDynCreateMassProperties1D(VyrCurve* curve, VyrSoftwareConfiguration* configuration) {
  if (VyrIsMissing({curve})) return nullptr;
  return new VyrMassProperties1D(configuration, curve);
}
