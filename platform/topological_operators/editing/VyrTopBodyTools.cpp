/*
 * Answers geometric questions about whole bodies and lists of cells: whether a body is one
 * infinite plane, on which side of a plane cells lie, and whether a body consists of straight
 * edges and flat faces only. The functions keep no state and work from the cells that GetAllCells
 * collects.
 */
#include "VyrTopBodyTools.h"

#include <cmath>

#include "VyrBody.h"
#include "VyrDomain.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrNurbsCurve.h"
#include "VyrPlane.h"
#include "VyrTolerance.h"

VyrPlane* VyrTopBodyTools::GetInfinitePlanarBodySurface(VyrBody* body, short* orientation) {
  VyrListPtrVyrCell faces;
  if (body) body->GetAllCells(faces, 2);
  // A null body leaves the list empty, so the size test ends the condition before the body is
  // used. The size test also guards the access to the first face, as these lists count from 1.
  if (faces.Size() != 1 || body->GetNbDomains() != 1 || !faces[1]->IsInfinite()) return nullptr;
  short sense = 1, senseInShell = 1;
  VyrSurface* const surface = static_cast<VyrFace*>(faces[1])->GetBasicSurface();
  if (!surface || !surface->IsATypeOf(VyrPlane::kTypeId)) return nullptr;
  static_cast<VyrFace*>(faces[1])->GetSurface(&sense);
  body->GetDomain(1)->GetCell(1, &senseInShell);
  // Two reversals cancel out: a face that is turned against its plane (-1) and held reversed by
  // its shell (-1) gives 1.
  if (orientation) *orientation = static_cast<short>(sense * senseInShell);
  return static_cast<VyrPlane*>(surface);
}

short VyrTopBodyTools::FindSideOfPlane(const VyrListPtrVyrCell& cells, const VyrMathPoint& origin,
                                       const VyrMathVector& normal) {
  const auto findSide = [&](const VyrCell* cell) -> short {
    const double height = (cell->GetRepresentativePoint() - origin) * normal;
    // Heights below the cell's own resolution count as on the plane. The height is a true distance
    // only if the normal has unit length.
    return std::abs(height) < cell->GetTolerance().GetResolution() ? 0 : height > 0 ? 1 : -1;
  };
  for (const VyrCell* const cell : cells) {
    if (const short side = findSide(cell)) return side;
    // A cell whose representative point lies on the plane may still reach off it, so its border is
    // asked next, vertices first. The first part that is clearly off the plane decides for the
    // whole list.
    for (int dimension = 0; dimension < cell->GetDimension(); ++dimension) {
      VyrListPtrVyrCell border;
      cell->GetAllCells(border, dimension);
      for (const VyrCell* const part : border) {
        if (const short side = findSide(part)) return side;
      }
    }
  }
  return 0;
}

namespace {
bool IsPolyline(const VyrCurve* curve) {
  if (curve->IsStraight()) return true;
  if (curve->IsATypeOf(VyrNurbsCurve::kTypeId))
    return static_cast<const VyrNurbsCurve*>(curve)->GetBasis().GetDegree() == 1;
  return false;
}

bool IsPolyline(const VyrEdge& edge) {
  const VyrEdgeCurve* const curve = edge.GetCurve();
  for (int i = 1; curve && i <= curve->GetNbCurves(); ++i) {
    // One straight or degree 1 curve is enough for the edge to pass; an edge without a curve does
    // not pass.
    if (IsPolyline(curve->GetCurve(i))) return true;
  }
  return false;
}
}  // namespace

bool VyrTopBodyTools::IsBodyPolyLinearCompliant(VyrSoftwareConfiguration*, VyrBody* body, int* reason) {
  enum { kCompliant = 0, kNoBody = 1, kCurvedEdge = 2, kCurvedFace = 3 };
  int found = body ? kCompliant : kNoBody;
  VyrListPtrVyrCell cells;
  if (body) body->GetAllCells(cells);
  // The loop runs on after an offence, so the reason tells of the last one met: a curved edge
  // followed by a curved face gives 3.
  for (VyrCell* const cell : cells) {
    if (cell->GetDimension() == 1 && !IsPolyline(*static_cast<VyrEdge*>(cell))) found = kCurvedEdge;
    if (cell->GetDimension() != 2) continue;
    const VyrSurface* const surface = static_cast<VyrFace*>(cell)->GetBasicSurface();
    if (!surface || !surface->IsATypeOf(VyrPlane::kTypeId)) found = kCurvedFace;
  }
  if (reason) *reason = found;
  return found == kCompliant;
}
