#pragma once
#include "VyrForward.h"

class VyrEdgeOperator;
class VyrRemoveFacesInShell;
class VyrSolidSphere;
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

// Goes on from an end vertex of a wire along a curve, which ends or starts there. The new wire is built at once, in a
// body of its own: options come too late for it.
VyrTopWireExtr* VyrCreateTopWire(VyrGeoFactory* factory, VyrTopData* data, VyrBody* wire, VyrVertex* vertex,
                                 VyrCurve* curve);

// A whole surface, within its own limits unless others are given.
VyrTopSkin* VyrCreateTopSkin(VyrGeoFactory* factory, VyrTopData* data, VyrSurface* surface, const VyrSurLimits* limits);
VyrBody* VyrCreateSkin(VyrGeoFactory* factory, VyrTopData* data, VyrSurface* surface, const VyrSurLimits* limits);
// The part of a plane under a box.
VyrTopSkin* VyrCreateTopSkin(VyrGeoFactory* factory, VyrTopData* data, VyrPlane* plane, VyrMathBox& box);
// The p-curves around a face, either way round, each from where the one before ends. They know their surface; the one
// given here is not asked.
VyrTopSkin* VyrCreateTopSkin(VyrGeoFactory* factory, VyrTopData* data, VyrSurface* surface, int n, VyrPCurve** pcurves,
                             VyrCrvLimits* limits, short* orientations);
// The same, not recorded, into a target body when there is one. Without limits the p-curves' own.
VyrTopSkin* VyrCreateTopOldSkin(VyrGeoFactory* factory, VyrTopData* data, VyrPlane* plane, VyrMathBox& box,
                                VyrBody* target);
VyrTopSkin* VyrCreateTopOldSkin(VyrGeoFactory* factory, VyrTopData* data, VyrSurface* surface, int n,
                                VyrPCurve** pcurves, VyrBody* target);
VyrTopSkin* VyrCreateTopOldSkin(VyrGeoFactory* factory, VyrTopData* data, VyrSurface* surface, int n,
                                VyrPCurve** pcurves, VyrCrvLimits* limits, VyrBody* target);

// Stands built already.
VyrSolidSphere* VyrCreateSolidSphere(VyrGeoFactory* factory, VyrTopData* data, const VyrMathPoint& centre,
                                     double radius);
VyrSolidSphere* VyrTopCreateSolidSphere(VyrGeoFactory* factory, VyrTopData* data, const VyrMathPoint& centre,
                                        double radius);

// Null when an argument is missing; throws when the cells are no faces of a manifold shell body, at older levels here,
// else in the run.
VyrRemoveFacesInShell* VyrCreateRemoveFacesInShell(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body,
                                                   VyrListPtrVyrCell* faces);
