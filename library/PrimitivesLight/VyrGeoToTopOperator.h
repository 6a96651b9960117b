#pragma once
#include "VyrGeoToTopOperatorExt.h"
#include "VyrTopOperator.h"

// Base of the operators that turn geometry into cells. A front has no state of its own: its extension does the work. An
// operation without extension reports that and answers 0 or null.
class VyrGeoToTopOperator : public VyrTopOperator {
public:
  VYR_META_CLASS(VyrGeoToTopOperator, VyrTopOperator)

  // Ends of curves that are this near meet; the factory's resolution by default.
  double GetTolerance() const;
  void SetTolerance(double tolerance);
  VyrKroJournalList* GetReport();
  // Writes one journal item and takes the info over.
  void Report(VyrKroJournal::Type type, const VyrGeometry* before, const VyrGeometry* after, VyrKroJournalInfo* info);
  // Journal items name the geometry from which a cell was made.
  void SetUseGeometriesInJournalItems(int on);

protected:
  VyrGeoToTopOperator(VyrGeoFactory* factory, const VyrTopData* data) : VyrTopOperator(factory, data) {}
  void SetLog(int on);
  void FillResultBody();

private:
  VyrGeoToTopOperatorExt* FindExtension() const;
};
