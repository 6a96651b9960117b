/*
 * Lists the cells of one input body by dimension and maps a cell back to its entry. In a body of
 * wires the edges are taken as the wires run, and with order 1 the vertices too; a second pass
 * then fills the dimensions that are still empty from the body's own lists. Add keeps the tables
 * and the index in step.
 */
#include "VyrSweepSpec.h"

#include "VyrBody.h"
#include "VyrDomain.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrVertex.h"

VyrSweepSpec::VyrSweepSpec(VyrBody* body, unsigned char variant, int order) : body_(body) {
  if (VyrIsMissing({body})) return;
  bool isWire = true;
  for (VyrDomain* const domain : VyrDomainsOf(body)) isWire = isWire && domain->GetDimension() == 1;
  for (int i = 1; isWire && i <= body->GetNbDomains(); ++i) {
    const VyrDomain* const wire = body->GetDomain(i);
    for (int j = 1; j <= wire->GetNbCells(); ++j) {
      short sense = 1;
      auto* const edge = static_cast<VyrEdge*>(wire->GetCell(j, &sense));
      Add(edge, variant);
      VyrVertex* ends[2] = {edge->GetStartVertex(), edge->GetEndVertex()};
      // An edge used against its direction is entered at its end vertex, so its ends change places
      // to follow the wire.
      if (sense == -1) std::swap(ends[0], ends[1]);
      for (VyrVertex* end : ends) {
        // Neighbouring edges share a vertex: a closed triangle offers 6 ends but adds 3 vertices.
        if (order == 1 && end && !index_.contains(end)) Add(end, variant);
      }
    }
  }
  for (int dimension = 0; dimension <= 2; ++dimension) {
    if (!cells_[dimension].empty()) continue;
    VyrListPtrVyrCell cells;
    body->GetAllCells(cells, dimension);
    for (VyrCell* cell : cells) Add(cell, variant);
  }
}

void VyrSweepSpec::Add(VyrCell* cell, unsigned char variant) {
  auto& table = cells_[cell->GetDimension()];
  // The number is the size before the cell goes in, so it equals the index in the table.
  table.push_back(std::make_unique<VyrSweepSpecCell>(cell, static_cast<int>(table.size()), variant));
  index_.emplace(cell, table.back().get());
}

int VyrSweepSpec::GetNbOfCell(int dimension) const {
  return dimension >= 0 && dimension <= 2 ? static_cast<int>(cells_[dimension].size()) : 0;
}

VyrSweepSpecCell* VyrSweepSpec::GetSpecCell(int dimension, int i) const {
  return i >= 0 && i < GetNbOfCell(dimension) ? cells_[dimension][i].get() : nullptr;
}

VyrSweepSpecCell* VyrSweepSpec::GetSpecCell(const VyrCell* cell) const {
  if (VyrIsMissing({cell})) return nullptr;
  const auto found = index_.find(cell);
  if (found != index_.end()) return found->second;
  VyrKroOutput::GetOut() << "erreur Get VyrSweepSpecCell " << cell << "\nCell non trouvee-> " << cell
                         << " de dimension-> " << cell->GetDimension() << "\n";
  return nullptr;
}
