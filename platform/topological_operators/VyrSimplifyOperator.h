#pragma once
#include "VyrHashTable.h"
#include "VyrTopOperator.h"

// Merges cells that nothing separates any more, in place, on an unfrozen body: faces on one surface and edges on one
// curve. Run works on the cells given before, or on the whole body when none were. No merge closes a face or an edge on
// itself, and nothing outside the given cells vanishes.
class VyrSimplifyOperator : public VyrTopOperator {
public:
  VYR_META_CLASS(VyrSimplifyOperator, VyrTopOperator)
  VyrSimplifyOperator(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body = nullptr);
  ~VyrSimplifyOperator() override;

  void SetBody(VyrBody* body, VyrDomain* only = nullptr);
  // The listed cells may merge with each other. Not 0 without a body.
  int SimplifyCells(const VyrCellHashTable& cells);
  // The listed edges between faces go, and the listed vertices between edges.
  int SimplifyByCells(const VyrCellHashTable& cells);
  // Second journal that tells what became of each edge: 25 absorbed, 26 removed.
  void SetEdgeReporting(VyrKroJournalList* journal);
  // Looks only at the geometry around the given cells, which is always so.
  void SetLocalGeometricSimplificationMode() {}
  // 2 also merges collinear lines.
  void SetSpecialMode(int mode);
  int RunOperator() override;

private:
  const VyrTopology* GetScope() const;
  void AddSeparators(const VyrCellHashTable& cells, VyrCellHashTable& separators) const;
  void Remove(const VyrCellHashTable& separators);

  VyrBody* body_;
  VyrDomain* only_ = nullptr;
  VyrKroJournalList* edgeJournal_ = nullptr;
  bool joinsLines_ = false;
  bool isWholeBody_ = true;
  VyrCellHashTable mergeable_, separators_;
};
