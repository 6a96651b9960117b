/*
 * Prolongs wires on the tool's shell and remembers the last answer, so that a repeated question
 * needs no second run. ExtrapolateWires consults that memory and Extrapolate does the work through
 * a VyrExtrapolOpWireOnShell. A new shell or new vertices empty the memory, since the answer
 * depends on them.
 */
#include "VyrExtrapolDefaultTool.h"

#include "VyrExtrapolOpWireOnShell.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroVersionLevels.h"
#include "VyrTopSplitShellByWires.h"

VyrBody* VyrExtrapolDefaultTool::ExtrapolateWires(VyrBody* wire, VyrKroJournalList* journal, int mode) {
  if (VyrIsMissing({GetFactory(), wire, shell_})) return nullptr;
  // The remembered body must still be alive, and it must have been made with a journal exactly
  // when one is wanted now.
  const bool isKnown = last_ && last_->wire.get() == wire && !last_->result->IsDeleted() &&
                       (journal != nullptr) == static_cast<bool>(last_->journal);
  if (isKnown) {
    if (journal) last_->journal->Duplicate(journal);
    return last_->result.get();
  }
  // Emptied before the run, so that a throw leaves no outdated answer behind.
  last_.reset();
  VyrRef<VyrKroJournalList> own;
  if (journal) own = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(GetSoftwareConfiguration()));
  VyrBody* const result = Extrapolate(wire, own.get(), mode);
  if (result) last_ = Answer{wire, result, own};
  // The caller may change what he gets.
  if (journal) own->Duplicate(journal);
  return result;
}

VyrBody* VyrExtrapolDefaultTool::Extrapolate(VyrBody* wire, VyrKroJournalList* journal, int mode) {
  VyrTopData data(GetSoftwareConfiguration(), journal);
  VyrExtrapolOpWireOnShell op(GetFactory(), &data, wire, shell_);
  op.SetFreezeMode(0);
  op.SetJournalFromEdges();
  op.SetNoSelfIntersectionCheck();
  op.SetPartialExtrapol(partialExtrapol_ == 1);
  if (mode >= 1 || VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_SSBW_SimplifAllVertices)) {
    op.SetUseExistingGeometry(1);
  }
  if (vertices_) {
    for (VyrVertex* const vertex : *vertices_) {
      // A length of -1.0 is not positive, so the operator marks this end to go on up to the
      // border. Naming a vertex also switches off its default choice of ends.
      if (vertex) op.Append(vertex, -1.0);
    }
  }
  op.Run();
  return op.GetResult();
}

VyrExtrapolTool* VyrExtrapolDefaultTool::Clone() {
  auto copy = std::make_unique<VyrExtrapolDefaultTool>(GetFactory(), GetTopData(), shell_);
  // The clone keeps the vertices but starts without a remembered answer.
  copy->vertices_ = vertices_;
  return copy.release();
}

int VyrExtrapolDefaultTool::SetShell(VyrBody* shell) {
  shell_ = shell;
  last_.reset();
  return 0;
}

void VyrExtrapolDefaultTool::SetVertices(VyrListPtrVyrVertex* vertices) {
  // An empty list changes nothing: earlier vertices and the remembered answer stay.
  if (VyrIsMissing({vertices}) || !vertices->Size()) return;
  if (vertices_) VyrKronull();
  vertices_ = *vertices;
  last_.reset();
}

VyrTopSplitShellByWires* VyrCreateSplitShellByWiresBasicExtrapol(VyrGeoFactory* factory, VyrTopData* topData,
                                                                 VyrListPtrVyrBody* wires, VyrBody* shell) {
  VyrExtrapolDefaultTool tool(factory, topData, shell);
  return VyrCreateSplitShellByWires(&tool, wires);
}
