#pragma once
#include "VyrAdvancedOperator.h"
#include "VyrCellHashTableKro.h"
#include "VyrSelectEdgePropagateMode.h"
#include "VyrString.h"

class VyrSelectEdgeImpl;

// Extends a selection of edges of a body by the edges that continue it. Its result is a table of edges; it makes no
// body. Errors and warnings show the edges that they speak of.
class VyrSelectEdgeOpe : public VyrAdvancedOperator {
public:
  VYR_META_CLASS(VyrSelectEdgeOpe, VyrAdvancedOperator)
  // Owns the implementation.
  VyrSelectEdgeOpe(VyrGeoFactory* factory, const VyrTopData* data, VyrSelectEdgeImpl* implementation);

  const VyrString* GetOperatorId() override;
  unsigned char ValidateTopOutput(VyrTopCheckJournal* recorded, VyrKroOutput& out) override;
  VyrExtKroReplay* IsRecordable(short& major, short& minor) override;
  int RunOperator() override;
  // What follows the version in the operator's own part of a record. False when it is damaged.
  bool ReadInput(VyrKroStream& stream, int version, short flag);

  // Where a chain branches it goes on with a guide edge.
  void SetGuideEdges(const VyrEdgeHashTable& edges);
  void SetGuideEdges(const VyrListPtrVyrEdge& edges);
  // A chain ends with the first of these.
  void SetStoppingEdges(const VyrEdgeHashTable& edges);
  void SetStoppingEdges(const VyrListPtrVyrEdge& edges);
  // Up to this angle in radians an edge goes on tangentially; without it the factory's sharpness angle counts.
  void SetTangencyMaxAngle(double angle);

  // ---- The edges in the order in which they were selected, the input edges first
  // The operator's own; null before a run and after one that has failed.
  VyrCellHashTable* GetSelectedResult();
  // Both empty what they get.
  void GetSelectedResult(VyrCellHashTable& edges) const;
  void GetSelectedResult(VyrListPtrVyrEdge& edges) const;
  // Adds to the table; throws when there is no result.
  void GetSelectedResult(VyrEdgeHashTable& edges) const;

protected:
  VyrSelectEdgeImpl* GetSelectEdgeImpl() const;
};

// The caller deletes the operator. A chain goes on from the last two edges, or from one edge and a guide that it
// touches.
VyrSelectEdgeOpe* VyrCreateSelectEdgeOpe(VyrTopData* topData, VyrBody* body, const VyrEdgeHashTable& edges,
                                         VyrSelectEdgePropagateMode mode, const VyrEdgeHashTable* guides,
                                         const VyrEdgeHashTable* stops);
VyrSelectEdgeOpe* VyrCreateSelectEdgeOpe(VyrTopData* topData, VyrBody* body, const VyrListPtrVyrEdge& edges,
                                         VyrSelectEdgePropagateMode mode, const VyrListPtrVyrEdge* guides,
                                         const VyrListPtrVyrEdge* stops);
