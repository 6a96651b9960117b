/*
 * Measures arc length along one curve and inverts it, answering from a table of lengths that is
 * built on first use and kept between calls. Each query fetches the table through GetTable, and
 * those that take parameters turn them into plain numbers through Read. Run may be left out, since
 * it only builds the table ahead of the first query.
 */
#include "VyrMassProperties1D.h"

#include "VyrCurve.h"
#include "VyrKronull.h"
#include "VyrLengthTable.h"

// The curve is dereferenced for its factory before anything else, so it must not be null; the
// creator function below checks that.
VyrMassProperties1D::VyrMassProperties1D(VyrSoftwareConfiguration* configuration, VyrCurve* curve)
    : VyrGeoOperator(curve->GetFactory(), configuration), curve_(curve) {}

// Defined here because the header only declares VyrLengthTable, and unique_ptr needs the complete
// type to delete it.
VyrMassProperties1D::~VyrMassProperties1D() = default;

int VyrMassProperties1D::Run() {
  GetTable();
  return 0;
}

void VyrMassProperties1D::SetPrecision(double) {}

// Made over the largest range, and anew when the curve has grown.
const VyrLengthTable& VyrMassProperties1D::GetTable() {
  const VyrCrvLimits limits = curve_->GetLimits();
  const double low = limits.GetLow().GetParam(), high = limits.GetHigh().GetParam();
  // Limits are compared exactly: a table over 0 to 10 is replaced once the curve ends at 12, and
  // references to the former table then dangle.
  if (!table_ || table_->GetLow() != low || table_->GetHigh() != high) {
    table_ = std::make_unique<VyrLengthTable>(*curve_, low, high);
  }
  return *table_;
}

double VyrMassProperties1D::Read(const VyrCrvParam& param) const {
  if (param.IsUnset() || !param.IsOnCurve(curve_)) curve_->EvalPoint(param);  // converts, or throws
  return param.GetParam();
}

double VyrMassProperties1D::GetLength() {
  const VyrLengthTable& table = GetTable();
  return table.GetLength(table.GetLow(), table.GetHigh());
}

double VyrMassProperties1D::GetLengthFromParams(const VyrCrvParam& from, const VyrCrvParam& to) {
  return GetTable().GetLength(Read(from), Read(to));
}

double VyrMassProperties1D::GetRoughLengthFromParams(const VyrCrvParam& from, const VyrCrvParam& to) {
  return GetLengthFromParams(from, to);
}

VyrCrvParam VyrMassProperties1D::GetParamAtLength(const VyrCrvParam& from, double signedLength) {
  return {GetTable().GetParam(Read(from), signedLength), curve_};
}

VyrMassProperties1D* VyrDynCreateMassProperties1D(VyrCurve* curve, VyrSoftwareConfiguration* configuration) {
  if (!curve) return VyrKronull(), nullptr;
  return new VyrMassProperties1D(configuration, curve);
}
