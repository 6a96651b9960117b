// End of a ribbon operator: merges what the ribbon has divided and takes everything intermediate out of the body.
#include "RibTopology.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroFormol.h"
#include "VyrKroJournalList.h"
#include "VyrLoopExtension.h"
#include "VyrParting.h"
#include "VyrRibInit.h"
#include "VyrRibTopOp.h"
#include "VyrSewingOpt.h"
#include "VyrShell.h"
#include "VyrSimplifyOperator.h"
#include "VyrTopologicalOperator.h"

namespace {
// A single cell or domain that cannot be cleaned does not stop the rest.
template <class Step>
void DropErrors(Step step) {
  // Only VyrError is held back; other exceptions still go up.
  try {
    step();
  } catch (const VyrError&) {
  }
}
}  // namespace

void VyrRibTopOp::RemoveInfo(VyrShell*) {
  // Without a parting the edges stay listed for a later call.
  if (VyrIsMissing({body_}) || !parting_) return;
  VyrTopData data(configuration_.get());
  VyrTopologicalOperator op(body_->GetFactory(), &data, body_);
  for (VyrEdge* edge : edgesToCleanOfDisconnectInfo_) op.CleanDisconnectInfo(edge, 0, 0);
  edgesToCleanOfDisconnectInfo_.RemoveAll();
}

void VyrRibTopOp::SimplifyImages(const VyrListPtrVyrCell& cells, int dimension, VyrShell* shell,
                                 VyrKroJournalList* searched, VyrKroJournalList* reported,
                                 VyrKroJournalList* edgeJournal) {
  // Cells may have been divided or replaced since they were listed, so the simplification works on
  // their last images, not on the cells themselves. Both callers test body_ before they come here.
  VyrCellHashTable images(cells.Size());
  for (VyrCell* cell : cells) {
    VyrListPtrVyrGeometry lasts;
    if (searched) searched->FindLasts(cell, lasts);
    for (VyrGeometry* last : lasts) {
      auto* const image = dynamic_cast<VyrCell*>(last);
      // The journal can also lead to plain geometry, to a cell of another dimension or to one that
      // has left the body; none of these can be simplified here.
      if (image && image->GetDimension() == dimension && image->IsIn(body_)) images.Insert(image);
    }
  }
  VyrTopData data(configuration_.get(), reported);
  VyrSimplifyOperator simplify(body_->GetFactory(), &data);
  simplify.SetBody(body_, shell);
  if (edgeJournal) simplify.SetEdgeReporting(edgeJournal);
  simplify.SimplifyCells(images);
  simplify.Run();
}

void VyrRibTopOp::Simplify(VyrShell* shell, VyrKroJournalList* journal, bool keepTrackedList) {
  if (!trackedEdges_.empty() && body_) {
    VyrListPtrVyrCell tracked;
    for (const VyrRef<VyrEdge>& edge : trackedEdges_) tracked.Append(edge.get());
    // Images are searched in the given journal, or in journal_ if there is none. The
    // simplification is reported to journal_ in that case and at the newer level, otherwise to the
    // given journal. Edge reports go to the given journal at either level.
    const bool reportsToOwn = !journal || VyrIsAtLevel(configuration_.get(), VyrKroVersionLevel_Fillet_JournalCleaning);
    SimplifyImages(tracked, 1, shell, journal ? journal : journal_, reportsToOwn ? journal_ : journal, journal);
    if (VyrIsAtLevel(configuration_.get(), VyrKroVersionLevel_TopOp_CleanDisconnectInfoOption)) {
      VyrTopData data(configuration_.get());
      VyrTopologicalOperator op(body_->GetFactory(), &data, body_);
      for (const VyrRef<VyrEdge>& edge : trackedEdges_) {
        // The simplification may have deleted the edge, which the reference in trackedEdges_ still
        // lets us ask. Edges without both vertices are left out.
        if (edge->IsDeleted() || !edge->GetStartVertex() || !edge->GetEndVertex()) continue;
        DropErrors([&] { op.CleanDisconnectInfo(edge.get(), 1, 1); });
      }
    }
  }
  if (!keepTrackedList) trackedEdges_.clear();
  // If the body or journal_ is missing, the faces stay listed.
  if (!facesToSimplify_.Size() || !body_ || !journal_) return;
  SimplifyImages(facesToSimplify_, 2, shell, journal_, journal_, journal);
  facesToSimplify_.RemoveAll();
}

void VyrRibTopOp::CleanUp(bool final) {
  // The initialisations, loop extensions and own parting are dealt with on each call, the body
  // only once, as cleaned_ tells.
  for (VyrRibInit* init : ribInits_) {
    if (!VyrIsMissing({init})) init->CleanUp();
  }
  CleanLoopExtensions();
  if (ownParting_) {
    ownParting_.reset();
    // parting_ must not outlive the parting that was owned here. A parting from elsewhere stays
    // set.
    parting_ = nullptr;
  }
  if (body_ && !cleaned_) {
    VyrListPtrVyrCell volumes;
    // Comes before the domains are walked, because it finds the volumes whose domains have to go.
    RemoveShellsToDelete(volumes);
    if (options_.trimMode == 2 || shellsToTouch_.Size() || final) {
      // Backwards, since removing a domain shifts the ones behind it.
      for (int i = body_->GetNbDomains(); i >= 1; --i) {
        VyrDomain* const domain = body_->GetDomain(i);
        // A domain goes if it holds a volume that lost a shell, or if it is three-dimensional and
        // the result is only a preview. A volume found is struck off, so it accounts for one
        // domain only.
        const auto held = std::find_if(volumes.begin(), volumes.end(),
                                       [&](VyrCell* volume) { return domain->GetPosition(volume) != 0; });
        const bool isPreviewed = options_.previsu != VyrTopOpPrevisualizationFinal && domain->GetDimension() == 3;
        if (held == volumes.end() && !isPreviewed) continue;
        if (held != volumes.end()) volumes.Remove(*held);
        body_->RemoveDomain(domain, 1);
      }
      if (final && body_->GetNbDomains()) {
        VyrTopData data(configuration_.get());
        VyrTopologicalOperator(body_->GetFactory(), &data, body_).RecalculateTouched(body_);
      }
      RemoveDomainsNotKept();
    }
  }
  loopExtensions_.RemoveShell();
  cleaned_ = true;
}

// Collects the volumes that lose a shell.
void VyrRibTopOp::RemoveShellsToDelete(VyrListPtrVyrCell& volumes) {
  // Wires and other domains that are not shells can be listed too; they are removed directly,
  // while shells go through CleanAndRemove.
  VyrTopData data(configuration_.get());
  VyrTopologicalOperator op(body_->GetFactory(), &data, body_);
  for (VyrRef<VyrDomain>& domain : shellsToDelete_) {
    if (domain && !domain->IsDeleted()) {
      DropErrors([&] {
        const bool isTouchedAgain =
            options_.trimMode == 2 || (domain->GetDimension() == 2 && shellsToTouch_.Locate(domain.get()));
        if (domain->GetDimension() != 2) {
          // Recalculated while the wire is still in the body. The return below leaves only the
          // lambda, so the entry is still forgotten afterwards.
          if (domain->GetDimension() == 1 && isTouchedAgain) op.RecalculateTouched(domain.get());
          return body_->RemoveDomain(domain.get(), 1);
        }
        if (isTouchedAgain) {
          // The inner guard lets the shell be removed even if its recalculation fails; its volume
          // is then not collected. The bounded volume has to be asked for while the shell still
          // exists.
          DropErrors([&] {
            op.RecalculateTouched(domain.get());
            if (VyrCell* const volume = domain->GetBoundedCell(body_)) volumes.AppendIfAbsent(volume);
          });
        }
        CleanAndRemove(body_, static_cast<VyrShell*>(domain.get()));
      });
    }
    ForgetShellToDelete(domain);
  }
  shellsToDelete_.clear();
}

void VyrRibTopOp::RemoveDomainsNotKept() {
  for (int i = body_->GetNbDomains(); i >= 1; --i) {
    VyrDomain* const domain = body_->GetDomain(i);
    if (domainsToKeep_.Locate(domain)) continue;
    // Forgotten before the removal, so that the RemoveShell at the end of CleanUp does not meet a
    // shell that is already gone.
    if (domain == loopExtensions_.GetShell()) loopExtensions_.ForgetShell();
    DropErrors([&] { body_->RemoveDomain(domain, 1); });
  }
  // The list serves one clean-up; nothing in it carries over to the next.
  domainsToKeep_.RemoveAll();
}
