/*
 * Finds the cells that a body reports: those its domains use directly, and the free border of
 * domains of dimension 1 or 2. One way walks down from the body and visits each cell once; the
 * other starts at a single cell and looks up to its domains, without going through the whole body.
 */
#include "VyrReportedCells.h"

#include "VyrBody.h"
#include "VyrCellWalk.h"
#include "VyrDomain.h"
#include "VyrFaceTree.h"
#include "VyrShell.h"

namespace {

bool HasFreeBorder(const VyrTopology& domain) {
  return domain.GetDimension() == 1 || domain.GetDimension() == 2;
}

VyrListPtrVyrCell GetFreeBorder(const VyrDomain& domain) {
  // Shells have their own search for free edges; other domains are walked one dimension below
  // their own.
  if (domain.GetTypeId() == VyrShell::kTypeId) return VyrFaceTree::GetFreeBorder(static_cast<const VyrShell&>(domain));
  VyrListPtrVyrCell border;
  VyrWalkCells(domain, domain.GetDimension() - 1, [&](VyrCell* cell) {
    // In an open chain of three edges the two end vertices bound one edge each and are free, the
    // inner two bound two.
    if (cell->GetNbBoundedCells(&domain) == 1) border.Append(cell);
  });
  return border;
}

// Domains of the body that use the cell itself; loops are no such ones.
std::vector<const VyrDomain*> GetDomainsOf(const VyrCell& cell, const VyrBody* body) {
  std::vector<const VyrDomain*> domains;
  for (const VyrUse& use : cell.GetHolders()) {
    if (use.holder->GetRole() != VyrTopology::kDomain) continue;
    const auto* const domain = static_cast<const VyrDomain*>(use.holder);
    // The space dimension keeps loops out, and IsIn keeps out domains of other bodies that share
    // the cell.
    if (domain->GetSpaceDimension() == 3 && domain->IsIn(body)) domains.push_back(domain);
  }
  return domains;
}

VyrListPtrVyrDomain GetDomains(const VyrBody* body) {
  VyrListPtrVyrDomain domains;
  if (body) body->GetAllDomains(domains);
  return domains;
}

}  // namespace

void VyrVisitReportedCells(const VyrBody* body, const std::function<void(VyrCell*)>& visit) {
  VyrTagSet found;
  const auto visitOnce = [&](VyrCell* cell) {
    // Cells shared by domains, or both used and on a border, come up again; their tag lets only
    // the first pass.
    if (found.Insert(cell->GetTag())) visit(cell);
  };
  for (const VyrDomain* const domain : GetDomains(body)) {
    for (const VyrUse& use : domain->GetUses()) visitOnce(static_cast<VyrCell*>(use.held));
    if (!HasFreeBorder(*domain)) continue;
    for (VyrCell* const cell : GetFreeBorder(*domain)) visitOnce(cell);
  }
}

void VyrGetReportedCells(const VyrBody* body, VyrListPtrVyrCell& cells) {
  VyrVisitReportedCells(body, [&](VyrCell* cell) { cells.Append(cell); });
}

bool VyrIsReportedCell(const VyrBody* body, const VyrCell* cell) {
  if (!GetDomainsOf(*cell, body).empty()) return true;
  VyrListPtrVyrCell bounded;
  cell->GetBoundedCells(body, bounded);
  for (const VyrCell* const upper : bounded) {
    for (const VyrDomain* const domain : GetDomainsOf(*upper, body)) {
      // The border is counted within one domain: an edge between two shells can be free in each of
      // them.
      if (HasFreeBorder(*domain) && cell->GetNbBoundedCells(domain) == 1) return true;
    }
  }
  return false;
}
