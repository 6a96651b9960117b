#include "VyrPolyTopOper.h"

#include "VyrBody.h"
#include "VyrCreatePolyBody.h"
#include "VyrErrors.h"
#include "VyrFlushFaces.h"
#include "VyrGeoFactory.h"
#include "VyrHashTable.h"
#include "VyrKroJournalList.h"
#include "VyrMathConstants.h"
#include "VyrSimplifyOperator.h"
#include "VyrTessSettings.h"
#include "VyrTopCutting.h"
#include "VyrTopJournalTools.h"

namespace {
void RequireAlways(int value, int always) {
  if ((value != 0) != (always != 0)) VyrThrowNotImplemented();
}
}  // namespace

VyrPolyTopOper::VyrPolyTopOper(VyrGeoFactory* factory, VyrTopData* data, const VyrListPtrVyrBody& inputs)
    : VyrTopOperator(factory, data), tolerance_(factory->GetResolution()), inputs_(inputs) {}

VyrPolyTopOper::~VyrPolyTopOper() = default;

VyrPolyTopOper::TemporaryBodies::~TemporaryBodies() {
  for (VyrBody* const body : bodies_) body->GetFactory()->Remove(body);
}

void VyrPolyTopOper::SetTolerance(double tolerance) {
  if (!(tolerance > 0 && std::isfinite(tolerance))) throw VyrTopOpInError("TopOpInInvalidTolerance");
  tolerance_ = std::max(tolerance, GetFactory()->GetResolution());
}

void VyrPolyTopOper::SetConversionToExactResult(int off) {
  RequireAlways(off, 0);
}
void VyrPolyTopOper::SetDuplication(int on) {
  RequireAlways(on, 1);
}
void VyrPolyTopOper::SetDuplicationMode(int on) {
  RequireAlways(on, 1);
}
void VyrPolyTopOper::SetOriginalOriMode(int on) {
  RequireAlways(on, 1);
}
void VyrPolyTopOper::SetDistComputation(int on) {
  RequireAlways(on, 1);
}

// Exact wires take part as polylines.
bool VyrPolyTopOper::NeedsPolyhedralCopy(int input) const {
  return inputs_[input]->GetDimension() == 1;
}

int VyrPolyTopOper::RunOperator() {
  const VyrRef<VyrKroJournalList> journal =
      VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(GetSoftwareConfiguration()));
  VyrTopData data(GetSoftwareConfiguration(), journal.get());
  TemporaryBodies prepared;
  VyrListPtrVyrBody inputs;
  for (int i = 1; i <= inputs_.Size(); ++i) {
    inputs.Append(inputs_[i]);
    if (inputs_[i]->IsPolyhedral() || !NeedsPolyhedralCopy(i)) continue;
    const VyrTessSettings settings(GetFactory()->GetResolution(), VyrMathInfinite, VyrPI);
    inputs[i] = VyrCreatePolyBody(GetFactory(), &data, inputs_[i], settings);
    prepared.Add(inputs[i]);
  }
  if (MergesFlushFaces()) {
    const VyrFlushFaces flush(inputs[1], inputs[2], GetNamedCells());
    for (const int i : {0, 1}) {
      VyrBody* const merged = flush.MakeMergedCopy(i, data);
      if (!merged) continue;
      prepared.Add(merged);
      inputs[i + 1] = merged;
    }
  }

  VyrBody* const result = Work(inputs, data);
  // An input may be the answer as it stands.
  if (result && !inputs_.Locate(result)) {
    if (planarModeling_) MergeFlatCells(result, data);
    result->MarkPolyhedral();
    VyrTopCutting::DesactivateCutting(result);
    if (!lyingOn_) VyrTopCutting::DestroyCutting(result, inputs);
  }
  if (GetJournal()) Report(result, *journal);
  SetResult(result);
  return 0;
}

void VyrPolyTopOper::MergeFlatCells(VyrBody* result, VyrTopData& data) const {
  VyrListPtrVyrCell cells;
  result->GetAllCells(cells);
  VyrCellHashTable table;
  table.Insert(cells);
  VyrSimplifyOperator simplify(GetFactory(), &data, result);
  simplify.SetSpecialMode(2);
  simplify.SimplifyCells(table);
  simplify.Run();
}

void VyrPolyTopOper::Report(VyrBody* result, VyrKroJournalList& journal) const {
  VyrTopJournalTools tools(&journal, result, GetSoftwareConfiguration());
  const int cut = GetNbCutInputs();
  for (int i = 1; i <= inputs_.Size(); ++i) {
    cut == 0 || i <= cut ? tools.AddInputCopyBody(inputs_[i]) : tools.AddInputNoCopyBody(inputs_[i]);
  }
  tools.CorrectOutputs(0, 1, 0, 0, 0, 1, cut > 0, 0, 0);
  GetJournal()->InsertJournal(&journal);
}
