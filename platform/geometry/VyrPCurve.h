#pragma once
#include "VyrCurve.h"
#include "VyrIsoParameter.h"
#include "VyrMathVector2D.h"
#include "VyrSurLimits.h"
#include "VyrSurParam.h"

// Place in the parameter plane with its derivatives along the curve.
struct VyrPCrvEvalLocal {
  VyrMathPoint2D uv;
  VyrMathVector2D d1, d2, d3;
};

// Curve in the parameter plane of one surface, seen in space through that surface.
class VyrPCurve : public VyrCurve {
public:
  VYR_META_CLASS(VyrPCurve, VyrCurve)
  static constexpr int kTypeId = 0x3700003;
  int GetTypeId() const override { return kTypeId; }

  VyrSurface* GetSurface() const { return surface_; }
  // On the right side of a seam; an end on a seam has exactly the bound's value.
  VyrSurParam EvalSurParam(const VyrCrvParam& at) const;
  void EvalUV(const VyrCrvParam& at, VyrCrvEvalCommand command, VyrSurParam& uv, VyrMathVector2D* d1 = nullptr,
              VyrMathVector2D* d2 = nullptr, VyrMathVector2D* d3 = nullptr) const;
  // The same by plain number, up to the derivative of that order (0 to 3).
  virtual void EvalUVAt(double t, int order, VyrPCrvEvalLocal& result) const = 0;

  // Surely holds the piece.
  VyrSurLimits GetParamBox(const VyrCrvLimits* limits = nullptr) const;
  // Pieces from 1, and the parameter rectangle of each.
  int GetArc(const VyrCrvParam& at) const;
  VyrSurLimits GetArcBox(int arc) const;
  // Parameter of a place of the parameter plane; 0 when it is off the curve.
  int GetParamAt(const VyrSurParam& uv, VyrCrvParam& param) const;
  // Direction that stays constant along the curve, within round-off.
  VyrIsoParameter GetIsoParameter() const;
  // 0 and an exact new p-curve with the matching parameters when the target is the same place in space; else another
  // value, and the caller projects.
  int GetImageOn(VyrSurface* target, const VyrCrvParam& p1, const VyrCrvParam& p2, VyrPCurve*& image, VyrCrvParam& q1,
                 VyrCrvParam& q2) const;
  // The same curve on a surface whose parameters follow from this one's by the map. Its own parameters are those of
  // this curve times the scale. Null when the map distorts a curve of this class.
  virtual VyrPCurve* CreateMapped(VyrGeoFactory* factory, VyrSurface* target, const VyrMathTransformation2D& map,
                                  double& paramScale) const = 0;

  void EvalAt(double t, int order, VyrCrvEvalLocal& result) const override;
  void GetBreaks(double low, double high, std::vector<double>& breaks) const override;
  void GetChildren(VyrListPtrVyrGeometry& children, int mask = 16) const override;
  VyrGeometry* CreateImage(VyrCloneManager& manager) const override;

protected:
  VyrPCurve(VyrGeoFactory* factory, VyrSurface* surface);
  void AddPieceTo(VyrMathBox& box, double low, double high) const override;
  virtual VyrSurLimits GetPieceBox(double low, double high) const = 0;

private:
  VyrSurface* surface_;
};
