#pragma once
#include <memory>

#include "VyrForward.h"
#include "VyrKroVirtual.h"
#include "VyrLaw.h"
#include "VyrRef.h"

// How a parallel measures its distance. Keeps factory, law and side and owns none of them, but for the composite form
// that it makes of a plain law. A law that was removed from its factory meanwhile can still be asked whether it was;
// one without a factory may go before the tool.
class VyrDistanceTool : public VyrKroVirtual {
public:
  VYR_META_CLASS(VyrDistanceTool, VyrKroVirtual)
  VyrDistanceTool(VyrGeoFactory* factory, VyrLaw* law);

  // 1 plain euclidean, 2 plain geodesic; tools of the library: 3 and 5 euclidean, 4 and 6 geodesic, 7 directional.
  virtual short GetType() const = 0;
  // Else along the shell.
  bool MeasuresInSpace() const { return GetType() % 2 != 0; }
  bool IsOfLibrary() const { return GetType() > 2; }
  // Those under its guide. For other tools they are found in the shell.
  bool KnowsFaces() const { return GetType() > 4; }
  // A new computer for each call, the caller's; null when the connect tool is missing and for a directional tool.
  virtual VyrParallelComputer* GetParallelComputer(VyrCurve* guide, VyrCrvLimits& guideLimits, int guideSense,
                                                   unsigned char flag1, VyrSurface* surface,
                                                   VyrSurLimits& surfaceLimits, int surfaceSense, unsigned char flag2,
                                                   VyrParallelConnectTool* connectTool,
                                                   VyrMathSetOfPointsND* initialPoints, unsigned char flag3) = 0;
  // Projection of a point body on a wire body, not run yet; the caller's. Null for anything but two bodies.
  virtual VyrKroOperator* GetProjectOpe(VyrGeoFactory* factory, VyrTopData* topData, VyrGeometry* points,
                                        VyrGeometry* wire) = 0;
  // Minimum distance of two bodies in the tool's metric; same rules.
  virtual VyrKroOperator* GetDistOpe(VyrGeoFactory* factory, VyrTopData* topData, VyrGeometry* first,
                                     VyrGeometry* second) = 0;

  // Both answer the same law, null only when the tool was made without.
  VyrCompositeLaw* GetLaw() const;
  VyrCompositeLaw* GetCompositeLaw() const { return GetLaw(); }
  // As it was given. A tool made from this one must take it: the composite form goes with this tool.
  VyrLaw* GetGivenLaw() const { return law_; }
  // Side of the wire on which the parallel lies, seen from the tip of the shell's normal: 1 left, -1 right.
  short GetSide() const { return side_; }
  void SetSide(short side) { side_ = side; }
  VyrGeoFactory* GetFactory() const { return factory_; }

private:
  VyrGeoFactory* factory_;
  VyrLaw* law_;
  VyrRef<VyrLaw> held_;
  // Made at the first question when the law is a plain one; shared by copies.
  mutable std::shared_ptr<VyrCompositeLaw> wrapped_;
  short side_ = 1;
};
