/*
 * Builds each body from a few faces or curves and gives it back complete. Bodies with faces gather
 * them in a PatchBody, which makes the shell or solid once the last face is in, so the order is
 * surface, faces, then MakeShell or MakeSolid. Wires and points are put together by hand: cells go
 * into a domain, the domain into the body, and Completed comes last. Polylines and arcs only
 * prepare curves and leave the wire to MakeWireBody.
 */
#include "TestBodies.h"

#include "PatchBody.h"
#include "VyrBody.h"
#include "VyrCartesianPoint.h"
#include "VyrCircle.h"
#include "VyrCone.h"
#include "VyrCylinder.h"
#include "VyrEdge.h"
#include "VyrGeoFactory.h"
#include "VyrLine.h"
#include "VyrPCircle.h"
#include "VyrPlane.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrShell.h"
#include "VyrSimCurve.h"
#include "VyrSphere.h"
#include "VyrTorus.h"
#include "VyrVertex.h"
#include "VyrVertexInVolume.h"
#include "VyrWire.h"

namespace {
// The order of u and v decides which way the face looks: the border runs corner, u, u + v, v,
// counterclockwise about u x v, so swapping the two vectors turns the face round. The corners are
// taken through GetParam, so nothing here depends on where the plane puts its own origin.
void AddParallelogram(VyrGeoFactory& factory, PatchBody& parts, const VyrMathPoint& corner, const VyrMathVector& u,
                      const VyrMathVector& v) {
  VyrPlane* plane = factory.CreatePlane(VyrMathPlane(corner, u, v));
  const auto at = [&](const VyrMathPoint& point) {
    VyrSurParam param;
    plane->GetParam(point, param);
    return param;
  };
  parts.AddFace(plane, {parts.MakePolygon(plane, {at(corner), at(corner + u), at(corner + u + v), at(corner + v)})});
}

// A disc about the third direction, whose border is cut where the angles are 0 and pi.
void AddDisc(VyrGeoFactory& factory, PatchBody& parts, const VyrMathPoint& center, const VyrMathVector& first,
             const VyrMathVector& second, double radius) {
  VyrPlane* plane = factory.CreatePlane(VyrMathPlane(center, first, second));
  VyrSurParam middle;
  plane->GetParam(center, middle);
  // Two half turns, the second starting where the first ends, so that no edge closes on itself and
  // the ends can meet the two seams of a side surface that is cut at 0 and pi.
  parts.AddFace(plane, {{{factory.CreatePCircle(plane, middle, radius, 0, VyrPI)},
                         {factory.CreatePCircle(plane, middle, radius, VyrPI, Vyr2PI)}}});
}
}  // namespace

VyrBody* MakeSheet(VyrGeoFactory& factory, const VyrMathPoint& corner, const VyrMathVector& u, const VyrMathVector& v) {
  PatchBody parts(factory);
  AddParallelogram(factory, parts, corner, u, v);
  return parts.MakeShell();
}

VyrBody* MakeHoledSheet(VyrGeoFactory& factory, double x, double y, double radius) {
  PatchBody parts(factory);
  VyrPlane* plane = factory.CreatePlane(VyrMathPlane(VyrMathO, VyrMathVector(1, 0, 0), VyrMathVector(0, 1, 0)));
  // The plane starts at the origin with unit directions along x and y, so its parameters are used
  // as plain x and y without GetParam.
  const VyrSurParam middle(x / 2, y / 2);
  // The hole must run against the outer border. Both arcs have sense -1 and the upper range comes
  // first, so the loop goes from 2 pi down to pi and on down to 0.
  parts.AddFace(plane, {parts.MakePolygon(plane, {{0, 0}, {x, 0}, {x, y}, {0, y}}),
                        {{factory.CreatePCircle(plane, middle, radius, VyrPI, Vyr2PI), -1},
                         {factory.CreatePCircle(plane, middle, radius, 0, VyrPI), -1}}});
  return parts.MakeShell();
}

VyrListPtrVyrBody MakeGridOfSheets(VyrGeoFactory& factory, int n, double side, double gap) {
  VyrListPtrVyrBody sheets;
  for (int i = 0; i < n * n; ++i) {
    // Row by row: with n = 3, side 10 and gap 1, i = 5 is column 2 of row 1 and has its corner at
    // (22, 11, 0).
    const VyrMathPoint corner((side + gap) * (i % n), (side + gap) * (i / n), 0);
    sheets.Append(MakeSheet(factory, corner, VyrMathVector(side, 0, 0), VyrMathVector(0, side, 0)));
  }
  return sheets;
}

VyrBody* MakeGridShell(VyrGeoFactory& factory, int n, double side) {
  std::vector<VyrMathPoint> points;
  std::vector<std::vector<int>> squares;
  for (int j = 0; j <= n; ++j) {
    for (int i = 0; i <= n; ++i) points.push_back({side * i, side * j, 0});
  }
  for (int j = 0; j < n; ++j) {
    for (int i = 0; i < n; ++i) {
      // A row holds n + 1 points, so the point above is n + 1 further on. With n = 2 the square i
      // = 1, j = 1 has the points 4, 5, 8, 7, counterclockwise from above. Neighbours name the
      // same indices, not points of their own.
      const int corner = j * (n + 1) + i;
      squares.push_back({corner, corner + 1, corner + n + 2, corner + n + 1});
    }
  }
  return factory.CreatePolyBody(points, squares);
}

VyrBody* MakeSurfaceBody(VyrGeoFactory& factory, VyrSurface* surface, int countU, int countV) {
  PatchBody parts(factory);
  parts.AddPatches(surface, countU, countV);
  return parts.MakeShell();
}

VyrBody* MakeBox(VyrGeoFactory& factory, const VyrMathPoint& corner, double x, double y, double z) {
  const VyrMathVector u(x, 0, 0), v(0, y, 0), w(0, 0, z);
  PatchBody parts(factory);
  // Each pair of vectors is ordered so that its cross product points out of the box: v x u looks
  // down at the bottom, u x v looks up at the top. This holds for positive x, y and z; one
  // negative size would turn the faces inward.
  AddParallelogram(factory, parts, corner, v, u);
  AddParallelogram(factory, parts, corner, u, w);
  AddParallelogram(factory, parts, corner, w, v);
  AddParallelogram(factory, parts, corner + w, u, v);
  AddParallelogram(factory, parts, corner + v, w, u);
  AddParallelogram(factory, parts, corner + u, v, w);
  return parts.MakeSolid();
}

VyrBody* MakeCylinder(VyrGeoFactory& factory, const VyrMathAxis& axis, double radius, double height) {
  const VyrMathVector &x = axis.GetFirstDirection(), &y = axis.GetSecondDirection();
  PatchBody parts(factory);
  parts.AddPatches(factory.CreateCylinder(axis, radius, 0, Vyr2PI, 0, height), 2, 1);
  AddDisc(factory, parts, axis.FromFrame(0, 0, height), x, y, radius);
  // With -y the normal of the lower disc points down, out of the solid. The border points at 0 and
  // pi stay where they are, so they still meet the seams of the side.
  AddDisc(factory, parts, axis.GetOrigin(), x, -y, radius);
  return parts.MakeSolid();
}

VyrBody* MakeCone(VyrGeoFactory& factory, const VyrMathAxis& axis, double radius, double height) {
  const VyrMathVector &x = axis.GetFirstDirection(), &y = axis.GetSecondDirection(), &z = axis.GetThirdDirection();
  PatchBody parts(factory);
  // The surface opens along its axis, so it stands on its head.
  const VyrMathAxis down(axis.GetOrigin(), x, -y, -z);
  // Zero along the ruling is the base circle and -ruling the apex. Radius 3 and height 4 give a
  // ruling of 5 and a half angle with sine 0.6, so the radius at -5 is 3 - 5 * 0.6 = 0.
  const double ruling = std::hypot(radius, height);
  parts.AddPatches(factory.CreateCone(down, radius, std::atan(radius / height), 0, Vyr2PI, -ruling, 0), 2, 1);
  AddDisc(factory, parts, axis.GetOrigin(), x, -y, radius);
  return parts.MakeSolid();
}

VyrBody* MakeSphere(VyrGeoFactory& factory, const VyrMathAxis& axis, double radius) {
  PatchBody parts(factory);
  parts.AddPatches(factory.CreateSphere(axis, radius), 2, 1);
  return parts.MakeSolid();
}

VyrBody* MakeTorus(VyrGeoFactory& factory, const VyrMathAxis& axis, double major, double minor) {
  PatchBody parts(factory);
  // The surface closes on itself in both directions, so it is cut in two along each, which gives
  // four faces.
  parts.AddPatches(factory.CreateTorus(axis, major, minor, 0, Vyr2PI, 0, Vyr2PI), 2, 2);
  return parts.MakeSolid();
}

// The list must hold at least one curve, and each curve must start where the one before it ends:
// the vertex between them is shared without a check.
VyrBody* MakeWireBody(VyrGeoFactory& factory, const VyrListPtrVyrCurve& curves) {
  VyrBody* body = factory.CreateBody();
  VyrWire* wire = body->CreateWire();
  const auto at = [](VyrCurve* curve, bool end) {
    return curve->EvalPoint(end ? curve->GetLimits().GetHigh() : curve->GetLimits().GetLow());
  };
  VyrVertex* const first = body->CreateVertex();
  // Lists count from one, so this compares the start of the first curve with the end of the last.
  // It must be known before the loop, because the last edge then ends in the first vertex instead
  // of a new one. A single closed curve gets the same vertex at both ends.
  const bool isClosed = !factory.AreDistinct(at(curves[1], false), at(curves[curves.Size()], true));
  VyrVertex* start = first;
  for (int i = 1; i <= curves.Size(); ++i) {
    VyrVertex* end = i == curves.Size() && isClosed ? first : body->CreateVertex();
    VyrSimCurve* curve = factory.CreateSimCurve(curves[i]);
    VyrEdge* edge = body->CreateEdge(curve);
    edge->AddBoundingCell(start, 1, factory.CreatePointOnEdgeCurve(curve, curve, curve->GetLimits().GetLow()));
    edge->AddBoundingCell(end, -1, factory.CreatePointOnEdgeCurve(curve, curve, curve->GetLimits().GetHigh()));
    wire->AddCell(edge);
    start = end;
  }
  body->AddDomain(wire);
  body->Completed();
  return body;
}

// The faces themselves are shared, not copied, and each keeps the sense it has in the old shell.
VyrShell* CopyShell(VyrBody* into, const VyrDomain* shell, int location) {
  VyrShell* const copy = into->CreateShell(location);
  for (int i = 1; i <= shell->GetNbCells(); ++i) {
    short sense = 1;
    VyrCell* const face = shell->GetCell(i, &sense);
    copy->AddCell(face, sense);
  }
  return copy;
}

VyrBody* MakeFreeShells(VyrBody* solid) {
  VyrBody* const body = solid->GetFactory()->CreateBody();
  VyrListPtrVyrDomain shells;
  solid->GetAllDomains(shells, 2, 2);
  for (const VyrDomain* const shell : shells) body->AddDomain(CopyShell(body, shell));
  body->Completed();
  // The solid goes last, after the new body has taken over its faces and is complete.
  solid->GetFactory()->Remove(solid);
  return body;
}

VyrBody* MakePolyline(VyrGeoFactory& factory, const std::vector<VyrMathPoint>& points, bool isClosed) {
  VyrListPtrVyrCurve curves;
  // A closed line has one segment more, and the modulo leads it back: four points give i = 4 the
  // segment from points[3] to points[0]. MakeWireBody finds the closure from the ends alone, so an
  // open line that repeats its first point at the end closes too.
  for (std::size_t i = 1; i < points.size() + isClosed; ++i) {
    curves.Append(factory.CreateLine(points[i - 1], points[i % points.size()]));
  }
  return MakeWireBody(factory, curves);
}

VyrBody* MakeArcs(VyrGeoFactory& factory, const VyrMathAxis& axis, double radius, double start, double end, int count) {
  const VyrMathPlane plane(axis.GetOrigin(), axis.GetFirstDirection(), axis.GetSecondDirection());
  // The count must be at least 1. From 0 to 2 pi with count 2 the step is pi, and the last arc
  // ends where the first began, which MakeWireBody takes as closed.
  const double step = (end - start) / count;
  VyrListPtrVyrCurve curves;
  for (int i = 0; i < count; ++i) {
    curves.Append(factory.CreateCircle(plane, radius, start + i * step, start + (i + 1) * step));
  }
  return MakeWireBody(factory, curves);
}

VyrBody* MakePointBody(VyrGeoFactory& factory, const VyrMathPoint& point) {
  VyrBody* body = factory.CreateBody();
  VyrVertexInVolume* domain = body->CreateVertexDomain();
  domain->AddCell(body->CreateVertex(factory.CreateCartesianPoint(point)));
  body->AddDomain(domain);
  body->Completed();
  return body;
}
