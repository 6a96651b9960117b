/*
 * Joins faces and edges by removing the borders between them. Before the run, the cells to be
 * joined or the borders themselves are collected; without either, the run takes all cells of the
 * scope, which is the domain only_ if set and else the body. RunOperator derives borders from the
 * cells, then passes edges to VyrFaceJoiner and after that vertices to VyrEdgeJoiner.
 */
#include "VyrSimplifyOperator.h"

#include "VyrBody.h"
#include "VyrDomain.h"
#include "VyrEdge.h"
#include "VyrEdgeJoiner.h"
#include "VyrFace.h"
#include "VyrFaceJoiner.h"
#include "VyrIsMissing.h"
#include "VyrVertex.h"

VyrSimplifyOperator::VyrSimplifyOperator(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body)
    : VyrTopOperator(factory, data), body_(body) {}

VyrSimplifyOperator::~VyrSimplifyOperator() = default;

void VyrSimplifyOperator::SetBody(VyrBody* body, VyrDomain* only) {
  body_ = body;
  only_ = only;
}

void VyrSimplifyOperator::SetEdgeReporting(VyrKroJournalList* journal) {
  edgeJournal_ = journal;
}

void VyrSimplifyOperator::SetSpecialMode(int mode) {
  joinsLines_ = mode == 2;
}

const VyrTopology* VyrSimplifyOperator::GetScope() const {
  return only_ ? static_cast<const VyrTopology*>(only_) : body_;
}

int VyrSimplifyOperator::SimplifyCells(const VyrCellHashTable& cells) {
  // Even an empty table ends the whole-body mode.
  isWholeBody_ = false;
  mergeable_.Insert(cells);
  return VyrIsMissing({body_});
}

int VyrSimplifyOperator::SimplifyByCells(const VyrCellHashTable& cells) {
  isWholeBody_ = false;
  // Taken as given, without the test that AddSeparators makes on the borders it finds.
  separators_.Insert(cells);
  return VyrIsMissing({body_});
}

int VyrSimplifyOperator::RunOperator() {
  if (VyrIsMissing({body_})) return 1;
  if (isWholeBody_) {
    VyrListPtrVyrCell all;
    GetScope()->GetAllCells(all);
    mergeable_.Insert(all);
  }
  AddSeparators(mergeable_, separators_);
  Remove(separators_);
  // Emptied so that a later run does not meet cells that this one has deleted.
  mergeable_.RemoveAll();
  separators_.RemoveAll();
  return 0;
}

// Borders that have only given cells around them.
void VyrSimplifyOperator::AddSeparators(const VyrCellHashTable& cells, VyrCellHashTable& separators) const {
  const auto areListed = [&](const VyrCell* border, VyrListPtrVyrCell& bounded) {
    border->GetBoundedCells(GetScope(), bounded);
    return std::all_of(bounded.begin(), bounded.end(), [&](const VyrCell* cell) { return cells.Contains(cell); });
  };
  for (VyrCell* const cell : cells) {
    if (!cell || cell->GetDimension() < 1 || cell->GetDimension() > 2 || !cell->IsIn(GetScope())) continue;
    VyrListPtrVyrCell borders;
    cell->GetAllCells(borders, cell->GetDimension() - 1);
    for (VyrCell* const border : borders) {
      VyrListPtrVyrCell bounded;
      // An edge between listed faces A and B goes in, but not if an unlisted face C meets it too.
      // An edge with only A beside it also passes here; Remove asks IsRemovable about it.
      if (areListed(border, bounded)) separators.Insert(border);
    }
  }
}

void VyrSimplifyOperator::Remove(const VyrCellHashTable& separators) {
  VyrListPtrVyrEdge edges;
  VyrHashTable<VyrVertex> vertices;
  for (VyrCell* const cell : separators) {
    if (!cell || cell->IsDeleted() || !cell->IsIn(GetScope())) continue;
    if (cell->GetDimension() == 0) vertices.Insert(static_cast<VyrVertex*>(cell));
    if (cell->GetDimension() != 1) continue;
    auto* const edge = static_cast<VyrEdge*>(cell);
    if (VyrFaceJoiner::IsRemovable(edge, GetScope())) edges.Append(edge);
  }
  // The ends of an edge that goes may join what is left there.
  for (const VyrEdge* const edge : edges) {
    // Collected before the faces are joined, while the edges still have their ends.
    for (VyrVertex* const end : {edge->GetStartVertex(), edge->GetEndVertex()}) vertices.Insert(end);
  }
  // Faces come first: where three edges meet at a vertex, only the loss of one leaves two that can
  // be joined.
  VyrFaceJoiner(body_, only_, GetJournal(), edgeJournal_).Remove(edges);
  VyrEdgeJoiner joiner(body_, only_, joinsLines_, GetJournal(), edgeJournal_);
  for (VyrVertex* const vertex : vertices) {
    // Joining faces, or an earlier vertex, may already have deleted this one.
    if (!vertex->IsDeleted()) joiner.Remove(vertex);
  }
}
