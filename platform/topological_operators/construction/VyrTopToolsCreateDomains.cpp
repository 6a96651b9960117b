/*
 * Sorts loose cells into connected groups and makes one domain of each in a given body. Edges are
 * chained into wires, faces get agreeing senses, and other cells are taken as they come. On
 * request, edge groups that cannot be run through in one stroke are first parted at their
 * branching vertices. The plain function wraps the operator with a body of its own, which it
 * removes again when an error is thrown.
 */
#include "VyrTopToolsCreateDomains.h"

#include <algorithm>
#include <map>
#include <optional>

#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrCellGroups.h"
#include "VyrEdge.h"
#include "VyrEdgeChain.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrVertex.h"
#include "VyrVertexInVolume.h"
#include "VyrWire.h"

VyrTopToolsCreateDomains::VyrTopToolsCreateDomains(VyrBody* into, const VyrListPtrVyrCell& cells,
                                                   const VyrRawCollint& orientations, VyrListPtrVyrDomain& made,
                                                   VyrTopData* data)
    : VyrTopOperator(into ? into->GetFactory() : nullptr, data, VyrBodyFreezeOff),
      into_(into),
      cells_(cells),
      senses_(orientations),
      made_(made) {}

int VyrTopToolsCreateDomains::RunOperator() {
  if (VyrIsMissing({into_})) return 1;
  // Declared out here because whole and groups refer into them until the loop ends.
  std::optional<VyrCellGroups> own, betweenBranches;
  const VyrCellGroups& whole = groups_ ? *groups_ : own.emplace(cells_);
  const VyrListPtrVyrCell branches = partsAtBranches_ ? FindBranches(whole) : VyrListPtrVyrCell();
  const VyrCellGroups& groups = branches.Size() ? betweenBranches.emplace(cells_, branches) : whole;
  for (int group = 0; group < groups.Size(); ++group) {
    VyrDomain* const domain = BuildDomain(groups, group);
    // A domain enters the body only once it is complete. If a later group throws, the earlier ones
    // are already in the body and in made_.
    into_->AddDomain(domain);
    made_.Append(domain);
  }
  return 0;
}

VyrListPtrVyrCell VyrTopToolsCreateDomains::FindBranches(const VyrCellGroups& groups) const {
  VyrListPtrVyrCell branches;
  for (int group = 0; group < groups.Size(); ++group) {
    if (cells_[groups[group][0]]->GetDimension() != 1) continue;
    std::map<unsigned, std::pair<VyrVertex*, int>> ends;
    for (const int i : groups[group]) {
      const auto* const edge = static_cast<const VyrEdge*>(cells_[i]);
      for (VyrVertex* const end : {edge->GetStartVertex(), edge->GetEndVertex()}) {
        // Counts edge ends, not edges, so a closed edge counts twice at its vertex.
        auto& [vertex, count] = ends[end->GetTag()];
        vertex = end;
        ++count;
      }
    }
    // A connected group can be run through in one stroke if at most two vertices have an odd
    // count. A figure eight, with 4 in the middle, stays whole; three edges from one vertex have
    // counts 3, 1, 1, 1 and are parted there.
    if (std::ranges::count_if(ends, [](const auto& end) { return end.second.second % 2 == 1; }) <= 2) continue;
    for (const auto& [tag, end] : ends) {
      if (end.second > 2) branches.Append(end.first);
    }
  }
  return branches;
}

VyrDomain* VyrTopToolsCreateDomains::BuildDomain(const VyrCellGroups& groups, int group) {
  const int dimension = cells_[groups[group][0]]->GetDimension();
  VyrListPtrVyrCell cells;
  VyrRawCollint senses;
  if (dimension == 1) {
    VyrListPtrVyrEdge edges;
    for (const int i : groups[group]) {
      edges.Append(static_cast<VyrEdge*>(cells_[i]));
      senses.Append(senses_[i]);
    }
    VyrEdgeChain chain;
    // Chaining by the first edge is tried only after the strict way fails, and only when parting
    // was asked for.
    const bool isChained = VyrEdgeChain::Build(edges, senses, chain) ||
                           (partsAtBranches_ && VyrEdgeChain::BuildByFirst(edges, senses, chain));
    if (!isChained) throw VyrTopOpInError("TopOpInEdgesDoNotChain");
    cells.Append(chain.edges);
    // The chain has its own order of edges, so its senses must replace the ones gathered above.
    senses = chain.senses;
  } else {
    // Must come before the loop, which reads the senses that this settles.
    if (dimension == 2) groups.Orient(group, senses_, looks_);
    for (const int i : groups[group]) {
      // A cell listed twice enters the domain once.
      if (groups.IsNamedAgain(i)) continue;
      cells.Append(cells_[i]);
      // Anything but -1, even 0, counts as forward.
      senses.Append(senses_[i] == -1 ? -1 : 1);
    }
  }
  VyrDomain* const domain = into_->CreateDomain(dimension);
  try {
    for (int i = 1; i <= cells.Size(); ++i) domain->AddCell(cells[i], senses[i]);
  } catch (...) {  // a cell of another factory
    // The domain is not yet in the body, so it has to be removed here before the error goes on.
    into_->GetFactory()->Remove(domain);
    throw;
  }
  return domain;
}

// Nothing is built until the operator runs, and made must live until then.
VyrTopToolsCreateDomains* VyrCreateTopCreateDomains(VyrBody* into, const VyrListPtrVyrCell& cells,
                                                    const VyrRawCollint& orientations, VyrListPtrVyrDomain& made,
                                                    VyrTopData* data, int, void*) {
  if (VyrIsMissing({into})) return nullptr;
  return new VyrTopToolsCreateDomains(into, cells, orientations, made, data);
}

VyrBody* CallTopToolsCreateDomains(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                   const VyrListPtrVyrCell& cells, const VyrRawCollint& orientations, int,
                                   VyrListPtrVyrDomain* made, bool partsAtBranches) {
  if (VyrIsMissing({factory})) return nullptr;
  VyrBody* const body = factory->CreateBody();
  VyrTopData data(configuration);
  VyrListPtrVyrDomain domains;
  try {
    VyrTopToolsCreateDomains builder(body, cells, orientations, domains, &data);
    if (partsAtBranches) builder.PartAtBranches();
    builder.Run();
  } catch (const VyrError&) {
    factory->Remove(body);
    return nullptr;
  }
  // The caller's list is filled only on success, so it never holds domains of a removed body.
  if (made) made->Append(domains);
  return body;
}
