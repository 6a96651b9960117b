#pragma once
#include <vector>

#include "VyrCrvLimits.h"
#include "VyrExtTopOperator.h"
#include "VyrKroJournal.h"

// Base of the implementations that turn geometry into cells. Each copies the arrays that it gets and answers null cells
// before its run, which reports as created the cells that a complete journal must name.
class VyrGeoToTopOperatorExt : public VyrExtTopOperator {
public:
  VYR_META_CLASS(VyrGeoToTopOperatorExt, VyrExtTopOperator)
  // The result goes into the body, when there is one.
  VyrGeoToTopOperatorExt(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body);
  VyrGeoToTopOperatorExt(VyrGeoFactory* factory, VyrBody* body, VyrBodyFreezeMode mode, VyrKroJournalList* journal);

  // Links both ways; the front deletes the extension.
  static void AssociateOperatorAndExtensible(VyrTopOperator* front, VyrExtTopOperator* extension);

  double GetTolerance() const;
  void SetTolerance(double tolerance);
  VyrKroJournalList* GetReport();
  void Report(VyrKroJournal::Type type, const VyrGeometry* before, const VyrGeometry* after, VyrKroJournalInfo* info);
  // Items name the geometry as parent instead of nothing.
  void SetUseGeometriesInJournalItems(int on);
  void SetLog(int on);
  void FillResultBody();
  // The geometry, a surface before p-curves, the outer boundary before inner loops.
  void RequireDefinitionOfInputAndOutputObjects() override;
  void WriteInputExt(VyrKroStream& stream) override;
};
