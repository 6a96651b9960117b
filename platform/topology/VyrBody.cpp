#include "VyrBody.h"

#include "VyrCellGroups.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrLoop.h"
#include "VyrLump.h"
#include "VyrShell.h"
#include "VyrVertex.h"
#include "VyrVertexInFace.h"
#include "VyrVertexInVolume.h"
#include "VyrVolume.h"
#include "VyrWire.h"

VyrBody::VyrBody(VyrGeoFactory* factory) : VyrTopology(factory, kBody) {}

int VyrBody::GetDimension() const {
  int highest = -1;
  for (const VyrUse& use : GetUses()) highest = std::max(highest, use.held->GetDimension());
  return highest;
}

// ---- Construction

template <class T>
T* VyrBody::Mark(T* made) const {
  made->polyhedral_ = polyhedral_;
  return made;
}

VyrVertex* VyrBody::CreateVertex(VyrPoint* point) {
  VyrVertex* const vertex = Mark(new VyrVertex(GetFactory(), this));
  if (point) vertex->SetPoint(point);
  return vertex;
}

VyrEdge* VyrBody::CreateEdge(VyrEdgeCurve* curve, short orientation) {
  VyrEdge* const edge = Mark(new VyrEdge(GetFactory(), this));
  if (curve) edge->SetCurve(curve, orientation);
  return edge;
}

VyrFace* VyrBody::CreateFace(VyrSurface* surface, short orientation) {
  VyrFace* const face = Mark(new VyrFace(GetFactory(), this));
  if (surface) face->SetSurface(surface, orientation);
  return face;
}

VyrVolume* VyrBody::CreateVolume() {
  return Mark(new VyrVolume(GetFactory(), this));
}

VyrCell* VyrBody::CreateCell(int dimension) {
  switch (dimension) {
    case 0:
      return CreateVertex();
    case 1:
      return CreateEdge();
    case 2:
      return CreateFace();
    case 3:
      return CreateVolume();
  }
  throw VyrTopOpIntError(51, "TopOpIntInvalidInput");
}

VyrDomain* VyrBody::CreateDomain(int dimension, int spaceDimension, int location) {
  VyrDomain* domain = nullptr;
  if (spaceDimension == 2 && dimension == 0) domain = Mark(new VyrVertexInFace(GetFactory()));
  if (spaceDimension == 2 && dimension == 1) domain = CreateLoop(location);
  if (spaceDimension == 3 && dimension == 0) domain = CreateVertexDomain();
  if (spaceDimension == 3 && dimension == 1) domain = CreateWire();
  if (spaceDimension == 3 && dimension == 2) domain = CreateShell(location);
  if (spaceDimension == 3 && dimension == 3) domain = CreateLump();
  if (!domain) throw VyrTopOpIntError(51, "TopOpIntInvalidInput");
  return domain;
}

VyrWire* VyrBody::CreateWire() {
  return Mark(new VyrWire(GetFactory()));
}
VyrLoop* VyrBody::CreateLoop(int location) {
  return Mark(new VyrLoop(GetFactory(), location));
}
VyrShell* VyrBody::CreateShell(int location) {
  return Mark(new VyrShell(GetFactory(), location));
}
VyrLump* VyrBody::CreateLump() {
  return Mark(new VyrLump(GetFactory()));
}
VyrVertexInVolume* VyrBody::CreateVertexDomain() {
  return Mark(new VyrVertexInVolume(GetFactory()));
}

// ---- Connected cells

int VyrBody::GroupConnectedCells(const VyrListPtrVyrCell& cells, VyrListPtrVyrCell& ordered, VyrRawCollint& sizes,
                                 VyrRawCollint* orientations) const {
  const VyrCellGroups groups(cells);
  VyrRawCollint senses;
  for (int group = 0; group < groups.Size(); ++group) {
    const bool areFaces = cells[groups[group][0]]->GetDimension() == 2;
    if (orientations && areFaces) groups.Orient(group, senses);
    int size = 0;
    for (const int i : groups[group]) {
      if (groups.IsNamedAgain(i)) continue;
      ordered.Append(cells[i]);
      if (orientations) orientations->Append(areFaces ? senses[i] : 1);
      ++size;
    }
    sizes.Append(size);
  }
  return groups.Size();
}

void VyrBody::GetBorderOfCells(const VyrListPtrVyrCell& cells, VyrListPtrVyrCell& border) const {
  VyrListPtrVyrCell met;
  std::unordered_map<const VyrCell*, int> uses;
  for (const VyrCell* const cell : cells) {
    if (!cell) continue;
    VyrCellGroups::WalkBorder(cell, [&](VyrCell* at, short) {
      if (++uses[at] == 1) met.Append(at);
    });
  }
  for (VyrCell* const at : met) {
    if (uses[at] == 1) border.Append(at);
  }
}
