#include "VyrFace.h"

#include "VyrBorderIterator.h"
#include "VyrEdge.h"
#include "VyrLoop.h"
#include "VyrMathVector.h"
#include "VyrSurLimits.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"

VyrFace::VyrFace(VyrGeoFactory* factory, VyrBody* maker) : VyrCell(factory, maker) {}

VyrLoop* VyrFace::GetDomain(int i, short* location) const {
  return static_cast<VyrLoop*>(VyrCell::GetDomain(i, location));
}

VyrSurface* VyrFace::GetSurface(short* orientation) const {
  return static_cast<VyrSurface*>(GetGeometry(orientation));
}

bool VyrFace::SetSurface(VyrSurface* surface, short orientation) {
  return SetGeometry(surface, orientation);
}

VyrSurface* VyrFace::GetBasicSurface() const {
  return GetSurface() ? GetSurface()->GetBasicSurface() : nullptr;
}

bool VyrFace::EvalNormal(const VyrSurParam& at, VyrMathVector& normal) const {
  short orientation = 1;
  const VyrSurface* const surface = GetSurface(&orientation);
  VyrMathVector own;
  if (!surface || !surface->EvalNormal(at, own)) return false;
  normal = own * orientation;
  return true;
}

VyrEdge* VyrFace::GetNeighbourEdge(const VyrEdge* edge, short side, int step) const {
  for (int i = 1; i <= GetNbDomains(); ++i) {
    const VyrLoop* const loop = GetDomain(i);
    const std::vector<VyrUse*> uses = loop->GetUsesOf(edge);
    if (uses.empty()) continue;
    const auto wanted = std::find_if(uses.begin(), uses.end(), [&](const VyrUse* use) { return use->sense == side; });
    const int count = loop->GetNbCells();
    const int position = loop->GetUses().GetPosition(wanted == uses.end() ? uses.front() : *wanted);
    return static_cast<VyrEdge*>(loop->GetCell(1 + (position - 1 + step + count) % count));
  }
  return nullptr;
}

void VyrFace::GetAdjacentFaces(const VyrTopology* within, VyrListPtrVyrFace& faces) const {
  VyrBorderIterator border(this);
  const int before = faces.Size();
  while (const VyrCell* edge = border.Next()) {
    VyrListPtrVyrCell beside;
    edge->GetBoundedCells(within, beside);
    for (VyrCell* cell : beside) {
      auto* const face = static_cast<VyrFace*>(cell);
      if (face != this && faces.Locate(face, before + 1) == 0) faces.Append(face);
    }
  }
}
