/*
 * Hands each call on to the extension that holds the tolerance, the journal and the settings;
 * nothing is stored here. FindExtension is the one way to it, and the callers test its answer
 * again, so that an operator without extension gives 0 or null, or does nothing, wherever
 * VyrKronull returns.
 */
#include "VyrGeoToTopOperator.h"

#include "VyrKroJournalInfo.h"
#include "VyrKronull.h"

VyrGeoToTopOperatorExt* VyrGeoToTopOperator::FindExtension() const {
  // The cast below is unchecked: the extensible must be a VyrGeoToTopOperatorExt, as
  // VyrGeoToTopFront sees to.
  if (!GetExtensible()) VyrKronull();
  return static_cast<VyrGeoToTopOperatorExt*>(GetExtensible());
}

double VyrGeoToTopOperator::GetTolerance() const {
  const VyrGeoToTopOperatorExt* const extension = FindExtension();
  return extension ? extension->GetTolerance() : 0.0;
}

void VyrGeoToTopOperator::SetTolerance(double tolerance) {
  if (VyrGeoToTopOperatorExt* const extension = FindExtension()) extension->SetTolerance(tolerance);
}

VyrKroJournalList* VyrGeoToTopOperator::GetReport() {
  VyrGeoToTopOperatorExt* const extension = FindExtension();
  return extension ? extension->GetReport() : nullptr;
}

void VyrGeoToTopOperator::Report(VyrKroJournal::Type type, const VyrGeometry* before, const VyrGeometry* after,
                                 VyrKroJournalInfo* info) {
  VyrGeoToTopOperatorExt* const extension = FindExtension();
  // The caller has given the info up, so without an extension it has to be deleted here.
  extension ? extension->Report(type, before, after, info) : delete info;
}

void VyrGeoToTopOperator::SetUseGeometriesInJournalItems(int on) {
  if (VyrGeoToTopOperatorExt* const extension = FindExtension()) extension->SetUseGeometriesInJournalItems(on);
}

void VyrGeoToTopOperator::SetLog(int on) {
  if (VyrGeoToTopOperatorExt* const extension = FindExtension()) extension->SetLog(on);
}

void VyrGeoToTopOperator::FillResultBody() {
  if (VyrGeoToTopOperatorExt* const extension = FindExtension()) extension->FillResultBody();
}
