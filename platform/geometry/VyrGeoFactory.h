#pragma once
#include <memory>
#include <vector>

#include "VyrGeoFactoryProtected.h"
#include "VyrMathConstants.h"
#include "VyrTolerance.h"

class VyrObjectRegistry;

// Owner and maker of all geometry, cells and bodies. One factory serves all bodies of an operation. Makers of points
// and curves answer null when the object cannot be made, also for geometry that is null, removed or of another factory.
// Makers of surfaces and laws throw a VyrKroInputError, as do those of splines for knots, poles or weights that make
// none.
class VyrGeoFactory : public VyrGeoFactoryProtected {
public:
  VYR_META_CLASS(VyrGeoFactory, VyrGeoFactoryProtected)
  // VyrCreateKroContainer makes factories, VyrCloseKroContainer closes them with everything in them.
  VyrGeoFactory(int scaleCategory, double resolution);
  ~VyrGeoFactory() override;

  // 0 the resolution, under which two points are one; 1 the angular tolerance.
  double GetResolution(int kind = 0) const;
  const VyrTolerance& GetTolerance() const { return tolerance_; }
  // Half edge of the cube around the origin in which models lie.
  double GetModelSize() const { return tolerance_.GetModelSize(); }
  // Larger than every distance in a model.
  double GetInfinite() const { return tolerance_.GetInfinite(); }
  bool AreDistinct(const VyrMathPoint& a, const VyrMathPoint& b) const;
  const char* GetTypeName() const { return "VyrRootContainerKro"; }

  // ---- Objects
  VyrGeoFactory* GetWorkingFactory() { return this; }
  // Any live object; null for 0 and unknown tags.
  VyrGeometry* FindObjectFromTag(unsigned int tag, int unused = 1) const;
  // Live objects in order of creation, from null to null. The previous one may be removed meanwhile.
  VyrGeometry* Next(const VyrGeometry* previous) const;
  // Takes an object out of the model, with mode 1 also what only it uses. What something else uses stays until its last
  // user goes. Null and removed objects do nothing. The journal gets one deletion item for the cells that went.
  void Remove(VyrGeometry* object, int mode = 1, VyrKroJournalList* journal = nullptr);
  // The object stays usable during the run and goes at its end, with what only it uses, unless somebody uses it then.
  void GiveUp(VyrGeometry* object);
  VyrObjectRegistry& GetRegistry() const { return *registry_; }
  // What the topology keeps for the whole model; it goes with the factory.
  std::unique_ptr<VyrKroVirtual>& GetTopologyState() { return topologyState_; }

  // ---- Bodies
  VyrBody* CreateBody(int mode = 1, const char* name = "Unknown", const char* file = nullptr, int line = 0);
  // Polyhedral body. A piece lists points, counted from 0: for dimension 2 the corners of a planar polygon,
  // counter-clockwise round its normal; for 1 a polyline, closed when it ends where it began; for 0 one vertex. Pieces
  // that name the same points share vertices and edges.
  VyrBody* CreatePolyBody(const std::vector<VyrMathPoint>& points, const std::vector<std::vector<int>>& pieces,
                          int dimension = 2);

  // ---- Points
  VyrCartesianPoint* CreateCartesianPoint(const VyrMathPoint& at);
  VyrPointOnCurve* CreatePointOnCurve(VyrCurve* curve, const VyrCrvParam& at);
  VyrPointOnSurface* CreatePointOnSurface(VyrSurface* surface, const VyrSurParam& at);
  // The parameter is given on the edge curve itself or on any member.
  VyrPointOnEdgeCurve* CreatePointOnEdgeCurve(VyrEdgeCurve* edgeCurve, VyrCurve* on, const VyrCrvParam& at);
  VyrPointOnEdgeCurve* CreatePointOnEdgeCurve(VyrEdgeCurve* edgeCurve, int count, VyrCurve* const* curves,
                                              const VyrCrvParam* params);
  // Geometry of a vertex: one point for each edge curve, curve or surface it touches. The points are shared.
  VyrMacroPoint* CreateMacroPoint(const VyrListPtrVyrPoint& points = {});

  // ---- Curves. Angles are in radians.
  VyrLine* CreateLine(const VyrMathPoint& start, const VyrMathPoint& end);
  // Passes the whole model on both sides of the point.
  VyrLine* CreateLine(const VyrMathPoint& through, const VyrMathDirection& direction);
  VyrCircle* CreateCircle(const VyrMathPlane& plane, double radius, double start = 0.0, double end = Vyr2PI);
  // Straight in the parameter plane, never the short way round on a closed surface.
  VyrPLine* CreatePLine(VyrSurface* surface, const VyrSurParam& from, const VyrSurParam& to);
  // From a larger angle to a smaller one it runs clockwise.
  VyrPCircle* CreatePCircle(VyrPlane* plane, const VyrSurParam& centre, double radius, double start, double end);
  // Constant first (1) or second (2) parameter.
  VyrPLine* CreateIsoparametric(VyrSurface* surface, int kind, const VyrSurParam& through);
  // Edge curve over one or more curves, the first being its reference. The arrays are as long as the list; by default
  // the curves' own limits, and orientation 1.
  VyrEdgeCurve* CreateEdgeCurve(const VyrListPtrVyrCurve& curves, const VyrCrvLimits* limits = nullptr,
                                const short* orientations = nullptr, double gap = 0.0);
  // Knots come with multiplicities; null weights mean a non-rational form.
  VyrNurbsCurve* CreateNurbsCurve(int degree, const VyrRawColldouble& knots, const VyrRawCollint& multiplicities,
                                  const std::vector<VyrMathPoint>& poles, const VyrRawColldouble* weights = nullptr);
  VyrPNurbsCurve* CreatePNurbsCurve(VyrSurface* surface, int degree, const VyrRawColldouble& knots,
                                    const VyrRawCollint& multiplicities, const std::vector<VyrSurParam>& poles,
                                    const VyrRawColldouble* weights = nullptr);
  // Tied by a table of parameter pairs.
  VyrIntersectionCurve* CreateIntersectionCurve(VyrPCurve* first, const VyrCrvLimits& firstLimits, VyrPCurve* second,
                                                const VyrCrvLimits& secondLimits, const VyrMathSetOfPointsND& params,
                                                double gap);

  // ---- Surfaces. Angles are in radians, whatever the surface's own parameters are.
  VyrPlane* CreatePlane(const VyrMathPlane& plane);
  VyrPlane* CreatePlane(const VyrMathPoint& origin, const VyrMathPoint& first, const VyrMathPoint& second);
  VyrCylinder* CreateCylinder(const VyrMathAxis& axis, double radius, double startAngle, double endAngle, double low,
                              double high);
  VyrCone* CreateCone(const VyrMathAxis& axis, double radius, double halfAngle, double startAngle, double endAngle,
                      double low, double high);
  VyrSphere* CreateSphere(const VyrMathAxis& axis, double radius, double uStart = 0.0, double uEnd = Vyr2PI,
                          double vLow = -VyrPIBY2, double vHigh = VyrPIBY2);
  VyrTorus* CreateTorus(const VyrMathAxis& axis, double major, double minor, double uStart, double uEnd, double vStart,
                        double vEnd);
  // Poles with u running fastest.
  VyrNurbsSurface* CreateNurbsSurface(int uDegree, const VyrRawColldouble& uKnots, const VyrRawCollint& uMultiplicities,
                                      int vDegree, const VyrRawColldouble& vKnots, const VyrRawCollint& vMultiplicities,
                                      const std::vector<VyrMathPoint>& poles,
                                      const VyrRawColldouble* weights = nullptr);
  // Where the result is canonical, these three give the canonical surface.
  VyrSurface* CreateOffsetSurface(VyrSurface* reference, double offset);
  VyrSurface* CreateExtrusionSurface(VyrCurve* profile, const VyrMathDirection& direction, double low, double high);
  VyrSurface* CreateRevolutionSurface(VyrCurve* profile, const VyrMathAxis& axis, double start, double end);
  // A surface that remembers what it blends; the shape is its basic surface.
  VyrFilletSurface* CreateFilletSurface(VyrSurface* shape, const VyrBlendData& data);
  VyrChamferSurface* CreateChamferSurface(VyrSurface* shape, const VyrBlendData& data);

  // ---- Laws
  // Smooth and exact at two or more points with increasing parameters.
  VyrInterpolatedLaw* CreateInterpolatedLaw(int count, const double* parameters, const double* values);
  // Stays valid after the source is removed.
  VyrLaw* CreateLawFrom(VyrLaw* source);

  // ---- For display
  void CreateBoundingOnCurve(VyrCurve* curve, const VyrCrvLimits& limits, VyrListPtrVyrGeometry& made);
  void CreateBoundingOnSurf(VyrSurface* surface, const VyrSurLimits& limits, VyrListPtrVyrGeometry& made);
  VyrGeometry* CreateBoundingCone(VyrCurve* curve, const VyrCrvParam& at, double size, int sense);

private:
  const VyrTolerance tolerance_;
  std::unique_ptr<VyrKroVirtual> topologyState_;
  VyrObjectRegistry* registry_;  // outlives the factory while somebody holds its objects
};
