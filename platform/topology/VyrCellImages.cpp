// Images of cells, domains and bodies under a clone manager. What an object holds has its image first.
#include "VyrBody.h"
#include "VyrCloneManager.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrLoop.h"
#include "VyrLump.h"
#include "VyrMathTransformation.h"
#include "VyrPoint.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrShell.h"
#include "VyrSurface.h"
#include "VyrVertex.h"
#include "VyrVertexInFace.h"
#include "VyrVertexInVolume.h"
#include "VyrVolume.h"
#include "VyrWire.h"

namespace {
// A motion whose matrix has a negative determinant swaps left and right. Without a motion the
// answer is false, so a plain copy never counts as mirrored.
bool IsMirror(const VyrCloneManager& manager) {
  const VyrMathTransformation* const motion = manager.GetMotion();
  return motion && motion->GetMatrix().Determinant() < 0;
}

// Domains of a body, loops of a face or shells of a volume.
void AddImagesOfDomains(const VyrTopology& original, const VyrCloneManager& manager, VyrTopology& image) {
  // Positions run from 1 up to and including the count, so the image gets its domains in the order
  // of the original, each with the location that was read along with it.
  for (int i = 1; i <= original.GetNbDomains(); ++i) {
    short location = VyrTopology::kOwnLocation;
    VyrDomain* const domain = original.GetDomain(i, &location);
    image.AddDomain(manager.GetPart(domain), location);
  }
}
}  // namespace

// ---- Cells

VyrGeometry* VyrVertex::CreateImage(VyrCloneManager& manager) const {
  // The vertex starts without a point and gets one only if the manager has a part for the
  // original's point; otherwise it stays without.
  auto* const image = new VyrVertex(manager.GetFactory(), nullptr);
  image->TakeMarksOf(*this);
  if (VyrPoint* const point = manager.GetPart(GetPoint())) image->SetPoint(point);
  return image;
}

VyrGeometry* VyrEdge::CreateImage(VyrCloneManager& manager) const {
  auto* const image = new VyrEdge(manager.GetFactory(), nullptr);
  image->TakeMarksOf(*this);
  // Curve, orientation and both end points go over in one call, before the bounding vertices are
  // added. The orientation is taken unchanged, also under a mirror, because FillImage makes up for
  // that in the senses of faces.
  image->SetCurve(manager.GetPart(GetCurve()), GetGeometryOrientation(), manager.GetPart(endPoints_[0]),
                  manager.GetPart(endPoints_[1]));
  for (const VyrUse& use : GetUses()) {
    // Each use keeps its sense, so the start vertex of the original has its image at the start of
    // the new edge.
    image->AddBoundingCell(manager.GetPart(static_cast<VyrVertex*>(use.held)), use.sense);
  }
  image->SetClosingMark(nullptr, GetClosingMark());
  image->SetStoredSharpness(GetStoredSharpness());
  return image;
}

VyrGeometry* VyrFace::CreateImage(VyrCloneManager& manager) const {
  auto* const image = new VyrFace(manager.GetFactory(), nullptr);
  image->TakeMarksOf(*this);
  image->SetSurface(manager.GetPart(GetSurface()), GetGeometryOrientation());
  // The loops are already images of their own when the face is made; they are only attached here,
  // as shells are to a volume and domains to a body.
  AddImagesOfDomains(*this, manager, *image);
  return image;
}

VyrGeometry* VyrVolume::CreateImage(VyrCloneManager& manager) const {
  auto* const image = new VyrVolume(manager.GetFactory(), nullptr);
  image->TakeMarksOf(*this);
  AddImagesOfDomains(*this, manager, *image);
  return image;
}

// ---- Domains

VyrDomain* VyrDomain::FillImage(VyrDomain* image, const VyrCloneManager& manager) const {
  image->TakeMarksOf(*this);
  image->SetLocation(GetLocation());
  // A mirror changes the side to which a face looks, so the faces of a domain swap senses 1 and
  // -1. With determinant -1 a face used with 1 is used with -1 in the image, while a sense of 2
  // stays 2. Edges and vertices keep their senses in any case.
  const bool turns = GetDimension() == 2 && IsMirror(manager);
  for (const VyrUse& use : GetUses()) {
    const short sense = turns && std::abs(use.sense) == 1 ? -use.sense : use.sense;
    // The link goes through the manager like the cell does, so that the image of an edge is tied
    // to the image of its curve and not to the original one.
    image->AddCell(manager.GetPart(static_cast<VyrCell*>(use.held)), sense, 0, manager.GetPart(use.GetLink()));
  }
  return image;
}

void VyrDomain::PlaceImage(VyrGeometry* image, const VyrCloneManager& manager) const {
  // Only a moved image is placed next to its original; without a motion the bodies that hold the
  // original stay as they are.
  if (!manager.GetMotion()) return;
  for (const VyrUse& use : GetHolders()) {
    const bool takesIt = use.holder->GetRole() == kBody && use.holder->GetFactory() == image->GetFactory();
    // A body that has an image under the same manager is left out, since its image takes the
    // domain through AddImagesOfDomains. Other bodies in the factory of the image get it as a
    // further domain, with the sense of the original.
    if (takesIt && !manager.ReadImage(use.holder)) use.holder->AddDomain(static_cast<VyrDomain*>(image), use.sense);
  }
}

VyrGeometry* VyrLoop::CreateImage(VyrCloneManager& manager) const {
  return FillImage(new VyrLoop(manager.GetFactory()), manager);
}
VyrGeometry* VyrVertexInFace::CreateImage(VyrCloneManager& manager) const {
  return FillImage(new VyrVertexInFace(manager.GetFactory()), manager);
}
VyrGeometry* VyrVertexInVolume::CreateImage(VyrCloneManager& manager) const {
  return FillImage(new VyrVertexInVolume(manager.GetFactory()), manager);
}
VyrGeometry* VyrWire::CreateImage(VyrCloneManager& manager) const {
  return FillImage(new VyrWire(manager.GetFactory()), manager);
}
VyrGeometry* VyrShell::CreateImage(VyrCloneManager& manager) const {
  return FillImage(new VyrShell(manager.GetFactory()), manager);
}
VyrGeometry* VyrLump::CreateImage(VyrCloneManager& manager) const {
  return FillImage(new VyrLump(manager.GetFactory()), manager);
}

// ---- Bodies

VyrGeometry* VyrBody::CreateImage(VyrCloneManager& manager) const {
  // Unlike cells and domains, a body is made by the factory's own call and not by a constructor
  // here.
  VyrBody* const image = manager.GetFactory()->CreateBody();
  image->TakeMarksOf(*this);
  AddImagesOfDomains(*this, manager, *image);
  return image;
}
