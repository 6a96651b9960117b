/*
 * Runs the common course of operators that make topology from geometry. The constructors set
 * factory, journal and target body; RunOperator lets the derived Build make a domain, puts it into
 * the result body and reports its cells. The result is the target if one was given, else a body
 * created for the run.
 */
#include "VyrGeoToTopOperatorExt.h"

#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrDomain.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrGeometryKeeper.h"
#include "VyrKroJournalInfo.h"
#include "VyrKroJournalList.h"
#include "VyrKroRunScope.h"
#include "VyrKroStream.h"
#include "VyrNeededInputs.h"
#include "VyrReportedCells.h"
#include "VyrTopOperator.h"

VyrGeoToTopOperatorExt::VyrGeoToTopOperatorExt(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body)
    : target_(body) {
  if (!factory) throw VyrTopOpInError("TopOpInNull");
  // The factory is checked first because its resolution serves as the default tolerance.
  options_.tolerance = factory->GetResolution();
  SetFactory(factory);
  if (data) SetTopData(data);
}

VyrGeoToTopOperatorExt::VyrGeoToTopOperatorExt(VyrGeoFactory* factory, VyrBody* body, VyrBodyFreezeMode mode,
                                               VyrKroJournalList* journal)
    : VyrGeoToTopOperatorExt(factory, nullptr, body) {
  const VyrTopData data(nullptr, journal);
  SetTopData(&data);
  SetFreezeMode(mode);
}

void VyrGeoToTopOperatorExt::AssociateOperatorAndExtensible(VyrTopOperator* front, VyrExtTopOperator* extension) {
  if (!front || !extension) return;
  front->SetTopExtension(extension);
  extension->SetTopData(nullptr);
}

int VyrGeoToTopOperatorExt::RunOperator() {
  const VyrKroRunScope run;
  const VyrGeometryKeeper inputs(geometry_);
  built_ = nullptr;
  // Created ahead of Build, so that what the run makes is newer. Without a target the marker
  // becomes the result and stays; with one, or after an exception, finish cleans up by it and
  // removes it.
  VyrBody* const marker = GetFactory()->CreateBody();
  const auto finish = [&] {
    VyrTopOperator::CleanNewerUnused(marker);
    GetFactory()->Remove(marker);
  };
  try {
    built_ = Build(target_ ? target_ : marker);
  } catch (...) {
    finish();
    throw;
  }
  // FillResultBody reads the stored result, so the marker has to be set before it.
  if (!target_) SetResult(marker);
  FillResultBody();
  if (target_) finish();
  ReportCells();
  return 0;
}

void VyrGeoToTopOperatorExt::FillResultBody() {
  VyrBody* const result = target_ ? target_ : GetStoredResult();
  if (!result || !built_) return;
  result->AddDomain(built_);
  SetResult(result);
}

const VyrDomain* VyrGeoToTopOperatorExt::GetBuilt() const {
  if (GetTopOperator()) GetTopOperator()->NoteTaken(GetStoredResult());
  return built_;
}

// ---- Journal

void VyrGeoToTopOperatorExt::Report(VyrKroJournal::Type type, const VyrGeometry* before, const VyrGeometry* after,
                                    VyrKroJournalInfo* info) {
  // Takes over the info: with no report to hand it to, it is deleted here, so callers must not use
  // it afterwards.
  if (!GetReport()) return delete info;
  VyrListPtrVyrGeometry firsts, lasts;
  if (before) firsts.Append(const_cast<VyrGeometry*>(before));
  if (after) lasts.Append(const_cast<VyrGeometry*>(after));
  GetReport()->Report(type, firsts, lasts, info);
}

void VyrGeoToTopOperatorExt::ReportCells() {
  if (!reports_ || !GetReport()) return;
  VyrListPtrVyrCell cells;
  VyrGetReportedCells(GetStoredResult(), cells);
  // Cells are numbered from 1 within each dimension: two vertices and an edge get 1, 2 and 1. The
  // slots cover dimensions 0 to 2.
  int numbers[3] = {0, 0, 0};
  for (VyrCell* const cell : cells) {
    if (!cell->IsIn(built_)) continue;  // what the target held before
    VyrListPtrVyrGeometry parents;
    if (options_.namesGeometry) {
      VyrGeometry* const source = FindSource(cell);
      // When no single source is found, all of the input geometry counts as parents. With the
      // naming option off, the list stays empty.
      parents = source ? VyrListPtrVyrGeometry{source} : geometry_;
    }
    GetReport()->ReportCreation(parents, cell, new VyrKroJournalInfo(++numbers[cell->GetDimension()]));
  }
}

// ---- Records

void VyrGeoToTopOperatorExt::RequireDefinitionOfInputAndOutputObjects() {
  if (!GetRecord().inputs.empty()) return;  // asked by the front and by its base
  for (VyrGeometry* const geometry : geometry_) AddInputObject(geometry, VyrTopCheckJournalInputBody);
  VyrDeclareNeeded(*this, target_);
}

void VyrGeoToTopOperatorExt::WriteInputExt(VyrKroStream& stream) {
  VyrExtTopOperator::WriteInputExt(stream);
  WriteBlock(stream);
}
