#pragma once
#include "VyrCellHashTableKro.h"
#include "VyrOperatorIds.h"
#include "VyrPersistentOperator.h"

class VyrExtractCellsImpl;

enum EfficiencyMode : int {
  BASIC_EXTRACT = 0,  // cells of one body, in one domain for each connected set
  FAST_EXTRACT = 1    // cells of any number of bodies, in one domain
};

// Makes a body of chosen vertices, edges, faces or volumes, which it shares with the inputs: they keep their identity,
// and the inputs stay as they are. The caller owns the operator, sets the options, appends inputs in the fast mode,
// runs it and takes the result. No chosen cell, no result.
class VyrExtractCellsOpe : public VyrPersistentOperator {
public:
  VYR_META_CLASS(VyrExtractCellsOpe, VyrPersistentOperator)
  VyrExtractCellsOpe(VyrGeoFactory* factory, const VyrTopData* data, VyrExtractCellsImpl* implementation);

  // ---- Options
  // Takes the cells of the same dimension that were not given.
  void SetComplementaryMode(unsigned char on);
  // Wires and shells of the input whose cells keep their orientation where others disagree.
  void SetDomainsOrientationPriority(const VyrListPtrVyrDomain& domains);
  // The faces taken in the fast mode bound a volume.
  void SetVolumicResult(unsigned char on);

  // An input of the fast mode: the cells of the table, all others of the body, or the whole body without a table. The
  // table stays the caller's and is read by the run. 0 when the body is missing or already there.
  int Append(VyrBody* body, const VyrCellHashTable* cells, unsigned char complementary);
  int Append(VyrPersistentBody* body, const VyrCellHashTable* cells, unsigned char complementary);

  // After a run in the basic mode: the cells that the result turns against the domain they come from. E_FAIL, and no
  // cells, where that has no answer: before a run, for vertices, for edges without a common wire.
  int GetInvertedCells(VyrListPtrVyrCell& cells) const;

  const VyrString* GetOperatorId() override { return GetDefaultOperatorId(); }
  static const VyrString* GetDefaultOperatorId() { return &VyrOperatorId_VyrExtractCells; }
  VyrExtKroReplay* IsRecordable(short& major, short& minor) override;

protected:
  VyrExtractCellsImpl& GetExtractCellsImpl() const;
};

// All need a factory and data with a configuration. The table is read by the run, the list is copied.
VyrExtractCellsOpe* VyrCreateExtractCellsOpe(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body,
                                             const VyrCellHashTableKro& cells);
VyrExtractCellsOpe* VyrCreateExtractCellsOpe(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body,
                                             const VyrListPtrVyrCell& cells);
// Without inputs yet. Without an infrastructure the operator makes its own.
VyrExtractCellsOpe* VyrCreateExtractCellsOpe(VyrGeoFactory* factory, VyrTopData* topData, EfficiencyMode mode,
                                             VyrPersistentCellInfra* infra);
