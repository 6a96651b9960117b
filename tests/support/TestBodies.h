#pragma once
#include <vector>

#include "VyrForward.h"
#include "VyrMathAxis.h"

// The bodies of all tests and benchmarks, built cell by cell. Solids have their matter inside; closed faces are cut in
// two or more.

// Parallelogram from a corner along two vectors; its normal is u x v.
VyrBody* MakeSheet(VyrGeoFactory& factory, const VyrMathPoint& corner, const VyrMathVector& u, const VyrMathVector& v);
// Rectangle from the origin along x and y with a round hole in its middle.
VyrBody* MakeHoledSheet(VyrGeoFactory& factory, double x, double y, double radius);
// n by n squares in the plane z = 0, each a body of its own, with a gap between neighbours.
VyrListPtrVyrBody MakeGridOfSheets(VyrGeoFactory& factory, int n, double side = 10, double gap = 0);
// The same squares as the faces of one shell on one plane; a polyhedral body, also for large n.
VyrBody* MakeGridShell(VyrGeoFactory& factory, int n, double side = 10);
// One shell on any surface, cut evenly.
VyrBody* MakeSurfaceBody(VyrGeoFactory& factory, VyrSurface* surface, int countU = 1, int countV = 1);

VyrBody* MakeBox(VyrGeoFactory& factory, const VyrMathPoint& corner, double x, double y, double z);
// Along the third direction of the axis, from its origin.
VyrBody* MakeCylinder(VyrGeoFactory& factory, const VyrMathAxis& axis, double radius, double height);
// From the circle at the origin up to the apex.
VyrBody* MakeCone(VyrGeoFactory& factory, const VyrMathAxis& axis, double radius, double height);
VyrBody* MakeSphere(VyrGeoFactory& factory, const VyrMathAxis& axis, double radius);
VyrBody* MakeTorus(VyrGeoFactory& factory, const VyrMathAxis& axis, double major, double minor);

// A shell with the same faces. The body does not hold it yet.
VyrShell* CopyShell(VyrBody* into, const VyrDomain* shell, int location = 3);
// The shells of a solid by themselves, as operators on shells take them. The solid leaves the factory.
VyrBody* MakeFreeShells(VyrBody* solid);

// One wire of segments through the points.
VyrBody* MakePolyline(VyrGeoFactory& factory, const std::vector<VyrMathPoint>& points, bool isClosed = false);
// One wire of arcs of equal length about the third direction of the axis; a full turn is closed.
VyrBody* MakeArcs(VyrGeoFactory& factory, const VyrMathAxis& axis, double radius, double start, double end,
                  int count = 2);
// A wire of any curves that follow one another.
VyrBody* MakeWireBody(VyrGeoFactory& factory, const VyrListPtrVyrCurve& curves);
// A free vertex.
VyrBody* MakePointBody(VyrGeoFactory& factory, const VyrMathPoint& point);
