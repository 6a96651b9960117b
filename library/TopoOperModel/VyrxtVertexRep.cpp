/*
 * Stands for a vertex that exists or is made on first demand, and gathers the edges that meet at
 * it.
 */
#include "VyrxtVertexRep.h"

#include "VyrBody.h"
#include "VyrKroJournalList.h"
#include "VyrVertex.h"
#include "VyrxtContext.h"

VyrxtVertexRep::VyrxtVertexRep(VyrxtContext* context, VyrVertex* vertex)
    : VyrxtAlgoElt(context, context->GetVertexReps()), vertex_(vertex) {
  if (vertex) context->SetRep(vertex, this);
}

void VyrxtVertexRep::AddEdgeRep(VyrxtEdgeRep* edge) {
  // An edge that starts and ends here comes twice but is kept once.
  if (std::find(edges_.begin(), edges_.end(), edge) == edges_.end()) edges_.push_back(edge);
}

void VyrxtVertexRep::CreateVertex() {
  // Later calls stop here, so the journal hears of the vertex only once.
  if (vertex_) return;
  vertex_ = GetContext()->GetBody()->CreateVertex();
  VyrKroJournalList* const journal = GetContext()->GetJournal();
  if (!journal) return;
  if (replacedVertex_) {
    journal->ReportModification({replacedVertex_}, {vertex_});
  } else {
    journal->ReportCreation({}, vertex_);
  }
}
