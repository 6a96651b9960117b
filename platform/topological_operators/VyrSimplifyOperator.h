#pragma once
#include "VyrHashTable.h"
#include "VyrTopOperator.h"

// Merges cells that nothing separates any more, in place, on an unfrozen body: faces on one surface and edges on one
// curve. No merge closes a face or an edge on itself, and nothing outside the given cells vanishes.
class VyrSimplifyOperator : public VyrTopOperator {
public:
  VYR_META_CLASS(VyrSimplifyOperator, VyrTopOperator)
  VyrSimplifyOperator(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body = nullptr);
  ~VyrSimplifyOperator() override;

  void SetBody(VyrBody* body, VyrDomain* only = nullptr);
  // The listed cells may merge with each other. 0 is success, also when nothing merged.
  int SimplifyCells(VyrCellHashTable& cells);
  // Removes the listed edges between faces and the listed vertices between edges.
  int SimplifyByCells(VyrCellHashTable& cells);
  // Second journal that tells what became of each edge: 25 absorbed, 26 removed.
  void SetEdgeReporting(VyrKroJournalList* journal);
  // Looks only at the geometry around the given cells, which is always so.
  void SetLocalGeometricSimplificationMode() {}
  // 2 also merges collinear lines.
  void SetSpecialMode(int mode);
  int RunOperator() override;

private:
  const VyrTopology* GetScope() const;

  VyrBody* body_;
  VyrDomain* only_ = nullptr;
  VyrKroJournalList* edgeJournal_ = nullptr;
  bool joinsLines_ = false;
};
