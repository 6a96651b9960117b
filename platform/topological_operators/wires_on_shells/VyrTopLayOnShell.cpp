/*
 * Drives the laying of wires on a shell, whatever way a derived class finds their images.
 * RunOperator picks the body to fill and calls the derived Lay, which prepares the images and
 * passes them to LayWires. That turns each string into a wire or vertex domain, reports cells and
 * ends to the journal, and finally may simplify.
 */
#include "VyrTopLayOnShell.h"

#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeJoiner.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrKroJournalInfo.h"
#include "VyrKroJournalList.h"
#include "VyrShell.h"
#include "VyrUnfinishedBody.h"
#include "VyrVertex.h"
#include "VyrVertexInVolume.h"
#include "VyrWire.h"

VyrTopLayOnShell::VyrTopLayOnShell(VyrGeoFactory* factory, VyrTopData* data, VyrBody* source, VyrBody* support)
    : VyrTopOperator(factory, data), source_(source), support_(support) {}

VyrListPtrVyrDomain VyrTopLayOnShell::GetSources(int dimension) const {
  VyrListPtrVyrDomain domains;
  if (onlySource_) {
    domains.Append(onlySource_);
  } else {
    source_->GetAllDomains(domains, dimension, dimension);
  }
  return domains;
}

VyrListPtrVyrFace VyrTopLayOnShell::GetFaces() const {
  // Faces named one by one take precedence over a single support domain, and that over the whole
  // support body.
  if (coveredFaces_.Size()) return coveredFaces_;
  VyrListPtrVyrCell cells;
  const VyrTopology* const whole = onlySupport_ ? static_cast<const VyrTopology*>(onlySupport_) : support_;
  whole->GetAllCells(cells, 2);
  VyrListPtrVyrFace faces;
  for (VyrCell* const cell : cells) faces.Append(static_cast<VyrFace*>(cell));
  return faces;
}

int VyrTopLayOnShell::RunOperator() {
  if (target_) {
    Lay(target_);
    SetResult(target_);
    return 0;
  }
  VyrUnfinishedBody own(GetFactory());
  Lay(own.Get());
  // Without images there is no result at all, rather than an empty body.
  SetResult(own.Get()->GetNbDomains() ? own.Keep() : nullptr);
  return 0;
}

void VyrTopLayOnShell::LayWires(VyrWireImages& images, VyrBody* target) {
  for (VyrDomain* const wire : GetSources(1)) {
    for (const VyrWireImages::String& string : images.Run(wire)) {
      if (string.point) {
        if (suppressFlattened_) {
          // Flattened strings have made their point already, so it has to be removed and not just
          // left out of the body.
          GetFactory()->Remove(string.point);
          continue;
        }
        VyrVertexInVolume* const domain = target->CreateVertexDomain();
        domain->AddCell(string.point);
        target->AddDomain(domain);
      } else {
        VyrWire* const made = target->CreateWire();
        for (VyrEdge* const edge : string.edges) made->AddCell(edge);
        target->AddDomain(made);
      }
    }
  }
  // Has to come after the loop, which may have removed points, and before the reports, which would
  // otherwise name them as created.
  images.ForgetRemoved();
  for (const VyrWireImages::Image& image : images.GetImages()) Report(image.cell, image.source, image.carrier);
  for (const VyrWireImages::End& end : images.GetEnds()) Report(end.vertex, end.source, end.carrier, end.side);
  if (simplify_) Simplify(images, target);
}

// A vertex inside a face that separates nothing but two pieces of one curve goes.
void VyrTopLayOnShell::Simplify(VyrWireImages& images, VyrBody* target) {
  const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(GetSoftwareConfiguration()));
  VyrEdgeJoiner joiner(target, nullptr, true, journal.get(), nullptr);
  for (const VyrWireImages::End& end : images.GetEnds()) {
    // Dimension 2 is a face. Ends on an edge or a vertex of the support stay, as do those without
    // a carrier.
    if (end.carrier && end.carrier->GetDimension() == 2) joiner.Remove(end.vertex);
  }
  // The images must learn which cells were joined even when the operator has no journal; that is
  // why the joiner writes to a local one.
  images.Follow(*journal);
  if (GetJournal()) GetJournal()->InsertJournal(journal.get());
}

void VyrTopLayOnShell::Report(VyrCell* created, VyrCell* source, VyrCell* carrier, int info) {
  if (!GetJournal()) return;
  VyrListPtrVyrGeometry parents{source};
  if (reportsCarriers_ && carrier) parents.Append(carrier);
  GetJournal()->ReportCreation(parents, created, info ? new VyrKroJournalInfo(info) : nullptr);
}
