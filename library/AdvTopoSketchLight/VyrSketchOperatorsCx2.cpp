/*
 * Collects edges into a connected line and makes one wire of them in the given body on request.
 * Each edge added is joined to the one before by merging their vertices, and an edge added after
 * the wire was made drops that wire, so CreateWire has to be called again. Operators form a chain
 * through next_: counting, making and removing wires run along it, while adding and cloning touch
 * just this operator.
 */
#include "VyrSketchOperatorsCx2.h"

#include "SketchTrace.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalList.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"
#include "VyrWire.h"

VyrSketchOperatorsCx2::VyrSketchOperatorsCx2(VyrGeoFactory* factory, VyrBody* body, VyrKroJournalList* journal)
    : VyrSketchOperators(factory, journal), body_(body) {
  const SketchTraceScope trace("VyrSketchOperatorsCx2::Constructeur", this);
}

VyrSketchOperatorsCx2::VyrSketchOperatorsCx2(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body)
    : VyrSketchOperators(factory, topData), body_(body) {
  const SketchTraceScope trace("VyrSketchOperatorsCx2::Constructeur", this);
}

VyrSketchOperatorsCx2::~VyrSketchOperatorsCx2() {
  const SketchTraceScope trace("VyrSketchOperatorsCx2::Destructeur", this);
}

// Counts this operator and those chained behind it, so a lone one gives 1 even without edges.
int VyrSketchOperatorsCx2::GetNumberOfResults() const {
  int count = 1;
  for (const VyrSketchOperatorsCx2* line = next_.get(); line; line = line->next_.get()) ++count;
  return count;
}

void VyrSketchOperatorsCx2::AddEdge(VyrSoftwareConfiguration* configuration, VyrEdge* edge, VyrFace* face) {
  const SketchTraceScope trace("VyrSketchOperatorsCx2::AddEdge(VyrEdge *)", this);
  if (VyrIsMissing({edge})) return;
  // The old wire would lack the new edge; the next CreateWire builds one from the whole list.
  if (wire_) DropWire();
  if (edges_.Size() > 0) {
    // The list counts from 1, so Size() is the index of the last edge.
    VyrVertex* const end = edges_[edges_.Size()]->GetEndVertex();
    VyrVertex* const start = edge->GetStartVertex();
    if (end != start) {
      GetSketchTrace().Print("     ---> MergeVertex");
      VyrTopData data(configuration);
      VyrTopologicalOperator(GetFactory(), &data).MergeVertices(end, start);
    }
  }
  edges_.Append(edge);
  if (VyrKroJournalList* const journal = GetJournal()) {
    journal->ReportCreation(face ? VyrListPtrVyrGeometry{face} : VyrListPtrVyrGeometry{}, edge);
  }
}

void VyrSketchOperatorsCx2::CreateWire() {
  const SketchTraceScope trace("VyrSketchOperatorsCx2::CreateWire()", this);
  // An operator that has its wire already, or no edges, makes none, so a repeated call adds no
  // second wire.
  if (!wire_ && edges_.Size() > 0) {
    wire_ = body_->CreateWire();
    for (VyrEdge* const edge : edges_) wire_->AddCell(edge);
    body_->AddDomain(wire_, 3);
  }
  if (next_) next_->CreateWire();
}

void VyrSketchOperatorsCx2::RemoveWire() {
  const SketchTraceScope trace("VyrSketchOperatorsCx2::RemoveWire()", this);
  if (wire_) {
    body_->RemoveDomain(std::exchange(wire_, nullptr), 1);
    // Unlike DropWire this gives up the edges too, so that a later CreateWire makes nothing until
    // new ones are added.
    edges_.RemoveAll();
  }
  if (next_) next_->RemoveWire();
}

// The edges stay for the next wire.
void VyrSketchOperatorsCx2::DropWire() {
  GetSketchTrace().Print("     ---> Remove Wire");
  VyrWire* const wire = std::exchange(wire_, nullptr);
  body_->RemoveDomain(wire);
  GetFactory()->Remove(wire, 0);
}

void VyrSketchOperatorsCx2::Clone(std::unique_ptr<VyrSketchOperatorsCx2>& copy) const {
  const SketchTraceScope trace("VyrSketchOperatorsCx2::Clone", this);
  // The copy works in the same body and shares the edge pointers, but gets no journal; wire and
  // chain are not carried over.
  copy = std::make_unique<VyrSketchOperatorsCx2>(GetFactory(), body_, nullptr);
  copy->edges_ = edges_;
}
