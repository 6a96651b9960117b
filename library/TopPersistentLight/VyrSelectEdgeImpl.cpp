/*
 * Checks a set of edges of one body, extends it along a chain or by rows, depending on the mode,
 * and keeps the outcome as a table of cells. A run fills a local table and moves it to selected_
 * only at the end, so a run that throws leaves no result. Guides, stops and angle have to be set
 * before the run. Warnings of a chain may create bodies for display, which shown_ remembers until
 * the destructor.
 */
#include "VyrSelectEdgeImpl.h"

#include "SelectEdgeChain.h"
#include "SelectEdgeRows.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrGMBaseInfra.h"
#include "VyrGeoFactory.h"
#include "VyrOperatorRecord.h"
#include "VyrTopOperator.h"
#include "VyrWithReason.h"
#include "VyrqmoBodyUtil.h"

namespace {
constexpr char kInvalidInput[] = "TopOpInSelectEdgeInvalidInput_ERR_8940";

[[noreturn]] void Refuse(const char* reason, std::source_location place = std::source_location::current()) {
  throw VyrWithReason(VyrTopOpInError(kInvalidInput, "VyrQuillon", place), reason);
}
}  // namespace

VyrSelectEdgeImpl::VyrSelectEdgeImpl(VyrGeoFactory* factory, VyrBody* body, VyrSoftwareConfiguration* configuration,
                                     const VyrEdgeHashTable& edges, VyrSelectEdgePropagateMode mode)
    : VyrAdvancedExtTopOperator(factory, body, configuration), inputs_(edges), mode_(mode) {}

// What a warning shows goes with it when nobody has asked for it. It would hold the edges, and all that they rest on.
VyrSelectEdgeImpl::~VyrSelectEdgeImpl() {
  VyrGeoFactory* const factory = GetFactory();
  for (const Shown& shown : shown_) {
    // A warning that is still in the record has been taken by nobody, so its bodies go. One that
    // has left the record keeps its bodies.
    if (!factory || !std::ranges::count(GetRecord().warnings, shown.warning)) continue;
    for (const unsigned int tag : shown.bodies) factory->Remove(factory->FindObjectFromTag(tag));
  }
}

const VyrCellHashTable& VyrSelectEdgeImpl::RequireSelectedEdges() const {
  if (!selected_) throw VyrqmoCreateInvalidInternalDataError();
  return *selected_;
}

void VyrSelectEdgeImpl::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(GetMonoInputBody(), VyrTopCheckJournalInputObject);
  VyrAdvancedExtTopOperator::RequireDefinitionOfInputAndOutputObjects();
}

int VyrSelectEdgeImpl::RunAdvancedOperator() {
  // The old result goes first: if the check or the selection throws, GetSelectedEdges gives null
  // and not the edges of an earlier run.
  selected_.reset();
  CheckInput();
  auto selected = std::make_unique<VyrCellHashTable>(200);
  if (mode_ == CSE_CHAIN_EDGE) SelectChain(*selected);
  if (mode_ == CSE_FILLET_LIKE_EDGE) SelectRows(*selected);
  selected_ = std::move(selected);

  constexpr int kTraceLevel = 7, kTraceName = 20;
  if (GetQMOTraceOuput(kTraceLevel, kTraceName)) {
    const std::string text = "_ResultFaceList.Size() = " + std::to_string(selected_->Size());
    QMOTraceLevelN(kTraceLevel, kTraceName, text.c_str(), nullptr, true);
  }
  return 0;
}

void VyrSelectEdgeImpl::CheckInput() const {
  if (!inputs_.Size()) Refuse("no edge is selected");
  const VyrBody* const body = GetInputBodyWithCheck();
  if (VyrqmoBodyUtil::GetBodyLowDimension(body) < 2) {
    throw VyrTopOpInError("TopOpInSelectEdgeInvalidDimension_ERR_8942");
  }
  // A null entry is refused like an edge of another body.
  const auto isInBody = [&](const VyrCell* edge) { return edge && edge->IsIn(body); };
  if (!std::all_of(inputs_.begin(), inputs_.end(), isInBody)) Refuse("an edge does not belong to the body");
}

void VyrSelectEdgeImpl::SelectChain(VyrCellHashTable& selected) {
  selected.Insert(inputs_);
  SelectEdgeChain chain(GetInputBodyWithCheck(), GetSoftwareConfiguration(), selected);
  if (!chain.Start(guides_)) {
    Refuse("a chain goes on from two edges that touch each other, or from one edge and a guide that it touches");
  }
  // An angle of 0 that has been set counts as given; the sharpness angle steps in only when none
  // was set.
  chain.Run(guides_, stops_, tangencyAngle_.value_or(GetFactory()->GetTolerance().GetSharpnessAngle()));
  // Tied edges lead to a warning at most; the selection stands either way.
  if (!chain.GetTied().Size() || GetWarningMode() == VyrKroWarningOff) return;
  Shown& shown = shown_.emplace_back();
  shown.warning = MakeDiagnosis("TopOpInWarningSelectEdgePropagation_WNG_8941", chain.GetTied());
  VyrListPtrVyrBody made;
  shown.warning->GetBodiesMade(made);
  for (const VyrBody* const body : made) shown.bodies.push_back(body->GetTag());
  // The record and shown_ refer to the same diagnosis; by that the destructor can tell whether the
  // warning is still there.
  AppendWarning(shown.warning.get());
}

void VyrSelectEdgeImpl::SelectRows(VyrCellHashTable& selected) {
  SelectEdgeRows rows(GetInputBodyWithCheck(), GetSoftwareConfiguration(), inputs_, selected);
  VyrEdge* const refused = rows.Run();
  // Null means that the rows went through. Otherwise the error carries a diagnosis located at the
  // refused edge, and throwing it drops the partly filled table.
  if (!refused) return;
  VyrTopOpInError error(kInvalidInput);
  error.AppendDiagnosis(MakeDiagnosis(kInvalidInput, {refused}).get());
  throw error;
}

VyrRef<VyrKroDiagnosis> VyrSelectEdgeImpl::MakeDiagnosis(const char* key, const VyrListPtrVyrCell& cells) const {
  auto diagnosis = VyrRef<VyrKroDiagnosis>::Adopt(new VyrKroDiagnosis(key));
  VyrGMBaseInfra::SetLocationToError(GetSoftwareConfiguration(), GetFactory(), diagnosis.get(), cells);
  return diagnosis;
}
