#pragma once
#include "VyrExtTopOperator.h"
#include "VyrKroJournal.h"
#include "VyrOptions.h"

enum VyrBodyFreezeMode : int;

// What all of them can be told. Records keep the tolerance as it was, whatever the scale of their replay.
struct VyrGeoToTopOptions {
  int namesGeometry = 0;
  double tolerance = 0;
};
inline constexpr VyrOption<VyrGeoToTopOptions> kGeoToTopOptions[] = {{"", &VyrGeoToTopOptions::namesGeometry, 2},
                                                                     {"iTolerance", &VyrGeoToTopOptions::tolerance}};

// Base of the implementations that turn geometry into cells. Each copies the arrays that it gets and answers null cells
// before its run, which reports as created the cells that a complete journal must name. A run that fails leaves nothing
// behind.
class VyrGeoToTopOperatorExt : public VyrExtTopOperator {
public:
  VYR_META_CLASS(VyrGeoToTopOperatorExt, VyrExtTopOperator)
  // The result goes into the body, when there is one.
  VyrGeoToTopOperatorExt(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body);
  VyrGeoToTopOperatorExt(VyrGeoFactory* factory, VyrBody* body, VyrBodyFreezeMode mode, VyrKroJournalList* journal);

  // Links both ways; the front deletes the extension, and its data hold from then on.
  static void AssociateOperatorAndExtensible(VyrTopOperator* front, VyrExtTopOperator* extension);

  int RunOperator() override;
  double GetTolerance() const { return options_.tolerance; }
  void SetTolerance(double tolerance) { options_.tolerance = tolerance; }
  VyrKroJournalList* GetReport() { return GetTopData()->GetJournal(); }
  void Report(VyrKroJournal::Type type, const VyrGeometry* before, const VyrGeometry* after, VyrKroJournalInfo* info);
  // Items name the geometry as parent instead of nothing.
  void SetUseGeometriesInJournalItems(int on) { options_.namesGeometry = on != 0; }
  // 0: the run reports nothing.
  void SetLog(int on) { reports_ = on != 0; }
  // Puts the domain that was built into the result.
  void FillResultBody();
  // The geometry, a surface before p-curves, the outer boundary before inner loops.
  void RequireDefinitionOfInputAndOutputObjects() override;
  void WriteInputExt(VyrKroStream& stream) override;

protected:
  void AddGeometry(VyrGeometry* geometry) { geometry_.Append(geometry); }
  void SetTarget(VyrBody* body) { target_ = body; }
  // The one domain of the result, made by the body.
  virtual VyrDomain* Build(VyrBody* into) = 0;
  // What a cell has been made from; null for all the geometry together.
  virtual VyrGeometry* FindSource(const VyrCell*) const { return nullptr; }
  // The operator's own part of the record.
  virtual void WriteBlock(VyrKroStream& stream) const = 0;
  const VyrGeoToTopOptions& GetOptions() const { return options_; }
  // For the caller, whose result it then is.
  const VyrDomain* GetBuilt() const;

private:
  void ReportCells();

  VyrBody* target_;
  VyrListPtrVyrGeometry geometry_;
  VyrGeoToTopOptions options_;
  bool reports_ = true;
  VyrDomain* built_ = nullptr;
};
