#pragma once
#include "VyrForward.h"

class VyrEdgeOperator;
class VyrTopSkin;
class VyrTopVertex;
class VyrTopWire;
class VyrTopWireExtr;

// Makers of the construction operators. The caller sets options, runs the operator, takes the result and deletes the
// operator. The short forms (VyrCreateVertex, VyrCreateWire, VyrCreateSkin) do all that and give the result body.

VyrTopVertex* VyrCreateTopVertex(VyrGeoFactory* factory, VyrTopData* data, VyrPoint* point);
VyrBody* VyrCreateVertex(VyrGeoFactory* factory, VyrTopData* data, VyrPoint* point);

VyrEdgeOperator* VyrCreateEdgeOperator(VyrGeoFactory* factory, VyrTopData* data, VyrCurve* curve,
                                       const VyrCrvLimits& limits);

// The curves follow one another; an orientation of -1 runs one backwards. Null limits mean the curves' own, null
// orientations all 1. The answer is null when a curve is missing or belongs to another factory.
VyrTopWire* VyrCreateTopWire(VyrGeoFactory* factory, VyrTopData* data, int n, VyrCurve** curves, VyrCrvLimits* limits,
                             short* orientations);
VyrBody* VyrCreateWire(VyrGeoFactory* factory, VyrTopData* data, int n, VyrCurve** curves, VyrCrvLimits* limits,
                       short* orientations);
VyrTopWireExtr* VyrCreateTopOldWire(VyrGeoFactory* factory, VyrTopData* data, int n, VyrCurve** curves,
                                    VyrCrvLimits* limits, short* orientations);

// A whole surface, within its own limits unless others are given.
VyrTopSkin* VyrCreateTopSkin(VyrGeoFactory* factory, VyrTopData* data, VyrSurface* surface, const VyrSurLimits* limits);
VyrBody* VyrCreateSkin(VyrGeoFactory* factory, VyrTopData* data, VyrSurface* surface, const VyrSurLimits* limits);
// The part of a plane under a box.
VyrTopSkin* VyrCreateTopSkin(VyrGeoFactory* factory, VyrTopData* data, VyrPlane* plane, VyrMathBox& box);
// The p-curves around a face. They know their surface; the one given here is not asked.
VyrTopSkin* VyrCreateTopSkin(VyrGeoFactory* factory, VyrTopData* data, VyrSurface* surface, int n, VyrPCurve** pcurves,
                             VyrCrvLimits* limits, short* orientations);
// The same, not recorded, into a target body when there is one. Without limits the p-curves' own.
VyrTopSkin* VyrCreateTopOldSkin(VyrGeoFactory* factory, VyrTopData* data, VyrPlane* plane, VyrMathBox& box,
                                VyrBody* target);
VyrTopSkin* VyrCreateTopOldSkin(VyrGeoFactory* factory, VyrTopData* data, VyrSurface* surface, int n,
                                VyrPCurve** pcurves, VyrBody* target);
VyrTopSkin* VyrCreateTopOldSkin(VyrGeoFactory* factory, VyrTopData* data, VyrSurface* surface, int n,
                                VyrPCurve** pcurves, VyrCrvLimits* limits, VyrBody* target);
