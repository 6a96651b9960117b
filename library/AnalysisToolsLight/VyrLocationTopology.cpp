#include "VyrLocationTopology.h"

#include "VyrBody.h"
#include "VyrDomain.h"
#include "VyrDomainBorders.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFaceLocator.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrKronull.h"
#include "VyrPointOnSurface.h"
#include "VyrShell.h"
#include "VyrVertex.h"

namespace {
// The face, or the vertex or edge on its border, where the point has a place on its surface.
VyrCell* FindOnFace(const VyrPoint& point, VyrFace* face) {
  VyrSurParam at;
  if (!point.GetSurParamOn(face->GetSurface(), at)) return nullptr;
  const VyrFacePlace place = VyrLocateInFace(face, at);
  if (place.position != 0) return place.position == -1 ? face : nullptr;
  return place.vertex ? static_cast<VyrCell*>(place.vertex) : place.edge;
}
}  // namespace

VyrLocationTopology::VyrLocationTopology(VyrGeoFactory* factory, VyrTopData* topData, const VyrBody* located,
                                         VyrDomain* locatedDomain, const VyrBody* support, VyrDomain* supportDomain,
                                         int skipDegenerateCheck)
    : VyrTopOperator(factory, topData),
      located_(located),
      locatedDomain_(locatedDomain),
      support_(support),
      supportDomain_(supportDomain) {
  if (!factory) VyrKronull();
  CheckDomain(located, locatedDomain, skipDegenerateCheck != 0);
  CheckDomain(support, supportDomain, skipDegenerateCheck != 0);
}

void VyrLocationTopology::CheckDomain(const VyrBody* body, const VyrDomain* domain, bool skipsDegenerate) const {
  if (!body || !domain) throw VyrTopOpInError(1, "TopOpInNullProfileBody");
  VyrKroOutput& out = VyrKroOutput::GetOut();
  if (!domain->IsIn(body)) {
    out << "       (Topology):: " << domain->GetTypeName() << domain->GetTag() << " is not in VyrBody" << body->GetTag()
        << "\n";
    throw VyrTopOpInError(2, "TopOpInInvalidProfileBody");
  }
  if (domain->GetDimension() != 1 || skipsDegenerate) return;
  for (int i = 1; i <= domain->GetNbCells(); ++i) {
    const auto* const edge = static_cast<const VyrEdge*>(domain->GetCell(i));
    if (!IsEdgeDegenerate(GetSoftwareConfiguration(), edge, body->GetTolerance().GetResolution())) continue;
    out << "       (Topology):: VyrEdge" << edge->GetTag() << "'s length is 0.\n";
    throw VyrTopOpInError(2, "TopOpInInvalidProfileBody");
  }
}

void VyrLocationTopology::RequireDefinitionOfInputAndOutputObjects() {
  AddInputObject(const_cast<VyrBody*>(located_), VyrTopCheckJournalInputObject);
  AddInputObject(const_cast<VyrBody*>(support_), VyrTopCheckJournalInputObject);
  VyrTopOperator::RequireDefinitionOfInputAndOutputObjects();
}

void VyrLocationTopology::GetResult(VyrCell** support) {
  if (support) *support = result_;
}

VyrVertex* VyrLocationTopology::GetLocatedVertex() const {
  return locatedDomain_->GetDimension() == 0 ? static_cast<VyrVertex*>(locatedDomain_->GetCell(1)) : nullptr;
}

VyrVertex* VyrLocationTopology::Next(VyrVertex* previous) {
  return previous ? nullptr : GetLocatedVertex();
}

bool VyrLocationTopology::StartRun() {
  if (std::exchange(hasRun_, true)) return false;
  // One look at the support for all cells; from then on their links tell.
  locatedDomain_->IsLyingOn(supportDomain_);
  return true;
}

VyrCell* VyrLocationTopology::FindKnownSupport(VyrCell* cell) const {
  if (VyrIsMissing({cell})) return nullptr;
  if (cell->IsIn(supportDomain_)) return cell;
  if (!cell->HasLyingLinks()) return nullptr;
  VyrListPtrVyrCell carriers;
  cell->GetLyingOnCells(const_cast<VyrBody*>(support_), carriers);
  for (VyrCell* const carrier : carriers) {
    if (carrier->IsIn(supportDomain_)) return carrier;
  }
  return nullptr;
}

std::vector<VyrFace*> VyrLocationTopology::FindFacesNear(const VyrCell* cell) {
  if (!nearFaces_) nearFaces_ = VyrFaceTree::Get(static_cast<const VyrShell&>(*supportDomain_));
  VyrMathBox box;
  cell->GetBoundingBox(box);
  std::vector<VyrFace*> faces;
  for (const int i : nearFaces_->GetTree().Find(box, cell->GetTolerance().GetResolution())) {
    faces.push_back(nearFaces_->GetFace(i));
  }
  return faces;
}

VyrCell* VyrLocationTopology::FindOnShell(VyrVertex* vertex) {
  if (VyrCell* const known = FindKnownSupport(vertex)) return known;
  const VyrPoint* const point = vertex ? vertex->GetPoint() : nullptr;
  if (!point) return nullptr;
  const std::vector<VyrFace*> faces = FindFacesNear(vertex);
  // By its points on surfaces, and by those on curves.
  VyrCell* found[2] = {nullptr, nullptr};
  for (int i = 1; i <= point->GetNbPoints(); ++i) {
    const VyrPoint* const member = point->GetPoint(i);
    VyrCell*& kind = found[member->IsATypeOf(VyrPointOnSurface::kTypeId) ? 0 : 1];
    for (VyrFace* const face : faces) {
      if (!kind) kind = FindOnFace(*member, face);
    }
  }
  if (found[0] && found[1] && found[0] != found[1]) return nullptr;
  return found[0] ? found[0] : found[1];
}
