#include "VyrCone.h"
#include "VyrCylinder.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrFlatShapes.h"
#include "VyrLoop.h"
#include "VyrPCurve.h"
#include "VyrPlane.h"
#include "VyrSurLimits.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrVertex.h"

namespace {

// Straight lines from border to border cover such a face.
bool IsWithinBorder(const VyrSurface& surface) {
  const int type = surface.GetBasicSurface()->GetTypeId();
  return type == VyrCylinder::kTypeId || type == VyrCone::kTypeId;
}

void AddBoxOf(const VyrCell& cell, VyrMathBox& box) {
  VyrMathBox own;
  if (cell.GetBoundingBox(own)) box.AddInside(own);
}

void AddVertex(const VyrVertex& vertex, VyrMathBox& box) {
  if (vertex.IsPolyhedral()) {
    box.AddInside(vertex.GetMathPoint());  // all its points lie there
  } else {
    AddBoxOf(vertex, box);
  }
}

// Adds the edge, up to its gap. In a closed loop the next edge brings the other end.
void AddEdge(const VyrEdge& edge, const VyrUse& use, VyrMathBox& box) {
  if (!edge.IsStraight()) return AddBoxOf(edge, box);
  for (const VyrUse& end : edge.GetUses()) {
    if (std::abs(use.sense) != 1 || end.sense == use.sense) AddVertex(static_cast<const VyrVertex&>(*end.held), box);
  }
}

// False where the border does not tell the rectangle by itself.
bool AddParamBox(const VyrFace& face, const VyrEdge& edge, short side, VyrSurLimits& limits) {
  VyrCrvParam start, end;
  const VyrPCurve* const pcurve = edge.GetPCurve(&face, side, nullptr, &start, &end);
  if (!pcurve || start.IsUnset() || end.IsUnset()) return false;
  const VyrCrvLimits piece(start, end);
  limits.AddInside(pcurve->GetParamBox(&piece));
  return true;
}

}  // namespace

bool VyrFace::FindLooseBox(VyrMathBox& box) const {
  double gap = 0;
  const VyrFlatShapes* const shapes = GetAwaitedShapes();
  if (!(shapes && shapes->AddCorners(*this, box)) && !AddLooseBorder(box, gap)) return false;
  box.Inflate(2 * gap + GetTolerance().GetResolution());  // as much as the boxes of the edges
  box = ClipToModel(box);
  return !box.IsEmpty();
}

// Without the gap, up to which its edges lie beside the faces.
bool VyrFace::AddLooseBorder(VyrMathBox& box, double& gap) const {
  const bool isFlat = IsFlat();
  const VyrSurface* const surface = isFlat ? nullptr : GetSurface();
  if ((!surface && !isFlat) || GetNbDomains() == 0) return false;
  const bool isWithinBorder = isFlat || IsWithinBorder(*surface);
  // On a surface that closes on itself only the whole border tells which part is the face.
  if (!isWithinBorder && (surface->IsClosedU() || surface->IsClosedV())) return false;
  VyrSurLimits limits;
  for (int i = 1; i <= GetNbDomains(); ++i) {
    short location = 1;
    const VyrLoop* const loop = GetDomain(i, &location);
    if (isFlat && location == -1) continue;  // a hole in what the other loops hold
    for (const VyrUse& use : loop->GetUses()) {
      if (use.held->GetDimension() == 0) {
        AddBoxOf(static_cast<const VyrVertex&>(*use.held), box);
        continue;
      }
      const auto& edge = static_cast<const VyrEdge&>(*use.held);
      if (!edge.HasGeometry()) return false;
      gap = std::max(gap, edge.GetGap());
      if (isWithinBorder) {
        AddEdge(edge, use, box);
      } else if (!AddParamBox(*this, edge, use.sense, limits)) {
        return false;
      }
    }
  }
  if (!isWithinBorder) {
    limits.SetToIntersection(surface->GetLimits());
    VyrMathBox whole;
    if (!surface->GetBoundingBox(whole, &limits)) return false;
    // The edges' own boxes, made from the poles of their other faces, may stick out by some hundredths.
    whole.Inflate(0.1 * whole.GetSize().Norm());
    box.AddInside(whole);
  }
  return true;
}

VyrMathBox VyrFace::GetLooseBox() const {
  if (box_) return box_->box;
  VyrMathBox box;
  if (FindLooseBox(box)) {
    NoteBox(box, false);
  } else {
    box.SetEmpty();
    GetBoundingBox(box);
  }
  return box;
}
