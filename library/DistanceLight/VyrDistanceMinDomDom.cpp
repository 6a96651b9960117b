/*
 * Lets the distance search between two bodies run on two domains or two cells, by wrapping each of
 * them in a temporary body. The bodies are made before the base class is constructed, since it
 * takes them as arguments, and are kept in bodies_ for the destructors to take apart. What the
 * caller passed in is detached first, so that only the wrapping is removed from the factory.
 */
#include "VyrDistanceMinDomDom.h"

#include "VyrBody.h"
#include "VyrDistanceMinCellCell.h"
#include "VyrDomain.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrMathBox.h"
#include "VyrTopTools.h"
#include "VyrVertex.h"
#include "VyrWithReason.h"

namespace {

VyrBody* MakeBodyOf(VyrDomain* domain) {
  VyrBody* const body = VyrTopTools::CreateBodyWithTheSameTypeOf(domain, nullptr, 1);
  body->AddDomain(domain);
  return body;
}

VyrBody* MakeBodyOf(VyrCell* cell) {
  VyrBody* const body = VyrTopTools::CreateBodyWithTheSameTypeOf(cell, nullptr, 1);
  VyrDomain* const domain = body->CreateDomain(cell->GetDimension());
  domain->AddCell(cell);
  body->AddDomain(domain);
  return body;
}

template <class T>
std::pair<VyrBody*, VyrBody*> MakeBodiesOf(T* first, T* second) {
  // Tested before either body is made, so the throw leaves nothing behind in the factory.
  if (first == second) throw VyrWithReason(VyrTopOpInError("TopOpInNull"), "the same cell or domain is given twice");
  return {MakeBodyOf(first), MakeBodyOf(second)};
}

// Besides infinite objects this catches vertices off the model: with a model size of 1000 a vertex
// at x = 1200 is outside. Finite objects of higher dimension are not measured.
bool IsOutsideModel(VyrTopology* topology) {
  if (topology->IsInfinite()) return true;
  if (topology->GetDimension() != 0) return false;
  const double size = topology->GetFactory()->GetModelSize();
  VyrMathBox box;
  return topology->GetBoundingBox(box) && !VyrMathBox({-size, -size, -size}, {size, size, size}).IsContaining(box);
}

}  // namespace

VyrDistanceMinMode ComputeDistanceMinMode(VyrTopology* topology1, VyrTopology* topology2) {
  return IsOutsideModel(topology1) || IsOutsideModel(topology2) ? VyrDistanceMinInfinite : VyrDistanceMinNormal;
}

VyrDistanceMinDomDom::VyrDistanceMinDomDom(VyrGeoFactory* factory, VyrTopData* topData, VyrDomain* domain1,
                                           VyrDomain* domain2)
    : VyrDistanceMinDomDom(factory, topData, MakeBodiesOf(domain1, domain2), ComputeDistanceMinMode(domain1, domain2)) {
}

VyrDistanceMinDomDom::VyrDistanceMinDomDom(VyrGeoFactory* factory, VyrTopData* topData,
                                           const std::pair<VyrBody*, VyrBody*>& bodies, VyrDistanceMinMode mode)
    : VyrDistanceMinBodyBodyImpl(factory, topData, bodies.first, bodies.second, mode), bodies_(bodies) {}

VyrDistanceMinDomDom::~VyrDistanceMinDomDom() {
  for (VyrBody* body : {bodies_.first, bodies_.second}) {
    // For cells the derived destructor has run before this one and has already emptied the body,
    // hence the test.
    if (body->GetNbDomains() > 0) body->RemoveDomain(body->GetDomain(1));
    body->GetFactory()->Remove(body);
  }
}

VyrDistanceMinCellCell::VyrDistanceMinCellCell(VyrGeoFactory* factory, VyrTopData* topData, VyrCell* cell1,
                                               VyrCell* cell2)
    : VyrDistanceMinDomDom(factory, topData, MakeBodiesOf(cell1, cell2), ComputeDistanceMinMode(cell1, cell2)) {}

VyrDistanceMinCellCell::~VyrDistanceMinCellCell() {
  // The domains are the operator's own, the cells are not.
  for (VyrBody* body : {bodies_.first, bodies_.second}) {
    VyrDomain* const domain = body->GetDomain(1);
    // The cells must leave the domain before it is removed from the factory, as they belong to the
    // caller.
    domain->RemoveAllCells();
    body->RemoveDomain(domain);
    body->GetFactory()->Remove(domain);
  }
}
