/*
 * Gives callers the selection of edges as an operator and hands nearly all work to the
 * implementation behind it. A caller makes it with one of the two factories, sets guides, stops
 * and angle, runs it and then fetches the result in one of four forms. These forms differ in
 * whether they empty the target and in what they do without a result.
 */
#include "VyrSelectEdgeOpe.h"

#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrSelectEdgeImpl.h"

VyrSelectEdgeOpe::VyrSelectEdgeOpe(VyrGeoFactory* factory, const VyrTopData* data, VyrSelectEdgeImpl* implementation)
    : VyrAdvancedOperator(factory, data, implementation) {}

VyrSelectEdgeImpl* VyrSelectEdgeOpe::GetSelectEdgeImpl() const {
  // The cast is unchecked; it holds because the constructor accepts nothing but a
  // VyrSelectEdgeImpl.
  return static_cast<VyrSelectEdgeImpl*>(GetExtensible());
}

const VyrString* VyrSelectEdgeOpe::GetOperatorId() {
  return GetSelectEdgeImpl()->GetOperatorId();
}
unsigned char VyrSelectEdgeOpe::ValidateTopOutput(VyrTopCheckJournal*, VyrKroOutput&) {
  // Reports success without looking at its arguments; recorded and new edges are compared in the
  // implementation's ValidateOutputExt.
  return 1;
}
VyrExtKroReplay* VyrSelectEdgeOpe::IsRecordable(short& major, short& minor) {
  return GetSelectEdgeImpl()->IsRecordable(major, minor);
}
// Polyhedral bodies take the same way as exact ones.
int VyrSelectEdgeOpe::RunOperator() {
  return GetSelectEdgeImpl()->RunOperator();
}
bool VyrSelectEdgeOpe::ReadInput(VyrKroStream& stream, int version, short flag) {
  return GetSelectEdgeImpl()->ReadInput(stream, version, flag);
}

// ---- Options

namespace {
VyrEdgeHashTable MakeTable(const VyrListPtrVyrEdge& edges) {
  VyrEdgeHashTable table(edges.Size());
  table.Insert(edges);
  return table;
}
}  // namespace

void VyrSelectEdgeOpe::SetGuideEdges(const VyrEdgeHashTable& edges) {
  // Replaces the guides set earlier and copies the table, so the caller's own may go away
  // afterwards.
  GetSelectEdgeImpl()->SetGuideEdges(edges);
}
void VyrSelectEdgeOpe::SetGuideEdges(const VyrListPtrVyrEdge& edges) {
  SetGuideEdges(MakeTable(edges));
}
void VyrSelectEdgeOpe::SetStoppingEdges(const VyrEdgeHashTable& edges) {
  GetSelectEdgeImpl()->SetStoppingEdges(edges);
}
void VyrSelectEdgeOpe::SetStoppingEdges(const VyrListPtrVyrEdge& edges) {
  SetStoppingEdges(MakeTable(edges));
}
void VyrSelectEdgeOpe::SetTangencyMaxAngle(double angle) {
  GetSelectEdgeImpl()->SetTangencyMaxAngle(angle);
}

// ---- Results

VyrCellHashTable* VyrSelectEdgeOpe::GetSelectedResult() {
  // The next run destroys this table at its start, so the pointer must not be kept across runs.
  return GetSelectEdgeImpl()->GetSelectedEdges();
}

void VyrSelectEdgeOpe::GetSelectedResult(VyrCellHashTable& edges) const {
  const VyrCellHashTable* const selected = GetSelectEdgeImpl()->GetSelectedEdges();
  // When the caller passes the operator's own table, emptying it would destroy the result before
  // it is copied.
  if (&edges == selected) return;
  edges.RemoveAll();
  if (selected) edges.Insert(*selected);
}

void VyrSelectEdgeOpe::GetSelectedResult(VyrEdgeHashTable& edges) const {
  // The result is asked for first, so without one the throw leaves the caller's table as it was.
  edges.Insert(GetSelectEdgeImpl()->RequireSelectedEdges());
}

void VyrSelectEdgeOpe::GetSelectedResult(VyrListPtrVyrEdge& edges) const {
  edges.RemoveAll();
  const VyrCellHashTable* const selected = GetSelectEdgeImpl()->GetSelectedEdges();
  if (!selected) return;
  // The table holds cells by their base type; the cast relies on the selection entering nothing
  // but edges.
  for (VyrCell* const edge : *selected) edges.Append(static_cast<VyrEdge*>(edge));
}

// ---- Factories

VyrSelectEdgeOpe* VyrCreateSelectEdgeOpe(VyrTopData* topData, VyrBody* body, const VyrEdgeHashTable& edges,
                                         VyrSelectEdgePropagateMode mode, const VyrEdgeHashTable* guides,
                                         const VyrEdgeHashTable* stops) {
  VyrGeoFactory* const factory = body ? body->GetFactory() : nullptr;
  VyrSoftwareConfiguration* const configuration = topData ? topData->GetSoftwareConfiguration() : nullptr;
  // A null body ends here too, since it leaves the factory null. Nothing has been allocated yet.
  if (!factory || !configuration) throw VyrqmoCreateInvalidInternalDataError();
  auto* const implementation = new VyrSelectEdgeImpl(factory, body, configuration, edges, mode);
  auto* const op = new VyrSelectEdgeOpe(factory, topData, implementation);
  if (guides) op->SetGuideEdges(*guides);
  if (stops) op->SetStoppingEdges(*stops);
  return op;
}

VyrSelectEdgeOpe* VyrCreateSelectEdgeOpe(VyrTopData* topData, VyrBody* body, const VyrListPtrVyrEdge& edges,
                                         VyrSelectEdgePropagateMode mode, const VyrListPtrVyrEdge* guides,
                                         const VyrListPtrVyrEdge* stops) {
  // A null list becomes an empty table, which has the same effect as no guides, as a new operator
  // starts without them. The tables may be temporary because the implementation keeps copies.
  const VyrEdgeHashTable guideTable = MakeTable(guides ? *guides : VyrListPtrVyrEdge());
  const VyrEdgeHashTable stopTable = MakeTable(stops ? *stops : VyrListPtrVyrEdge());
  return VyrCreateSelectEdgeOpe(topData, body, MakeTable(edges), mode, &guideTable, &stopTable);
}
