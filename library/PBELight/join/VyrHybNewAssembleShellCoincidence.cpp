/*
 * Finds where edges of the input bodies run together, and either records these places or merges
 * them. Two of the methods build everything themselves: they freeze the inputs, create the working
 * cells and shells, and then let a JoinMerger search. One stops at the list of possible merges,
 * while the other carries them out, makes the topology and gives back bodies and shared edges. The
 * remaining method only reads `cells_`, so the cells must stand there before it is called.
 */
#include "JoinCells.h"
#include "JoinInputs.h"
#include "JoinMerger.h"
#include "JoinResult.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrHybMergeFilters.h"
#include "VyrHybNewAssembleShell.h"
#include "VyrHybNewFace.h"
#include "VyrHybNewFaceBounding.h"
#include "VyrKronull.h"
#include "VyrPCurve.h"
#include "VyrShell.h"

// What the search for coincident edges asks of the join, in place of a run.

void VyrHybNewAssembleShell::IdentifyCoincidentEdges(VyrKroProgressBar* progress) {
  FreezeInputs();
  JoinInputs(*cells_).CreateHybCells(GetInputBodies());
  cells_->CreateHybShells();
  coincidentEdges_.clear();
  if (VyrHybMergeFilters* filter = GetCoincidenceDetectionMergeFilter()) {
    JoinMerger(*cells_).IdentifyPotentialMerges(*filter, coincidentEdges_, 0, progress);
  } else {
    VyrKronull();
  }
}

void VyrHybNewAssembleShell::FillCoincidenceForSharedEdges(const VyrHybMergeFilters& filter,
                                                           VyrListPtrVyrCEFCoincidentEdges& records) const {
  for (const auto& edge : cells_->GetEdges()) {
    auto* const input = static_cast<VyrEdge*>(edge->GetOriginCell());
    if (edge->IsRemoved() || edge->GetSingleBody() || filter.ContainsEdge(input)) continue;
    std::vector<VyrCEFCoincidentEdges::Side> sides;
    for (const VyrHybNewFaceBounding* border : edge->GetFaceBorders()) {
      VyrCrvLimits limits;
      auto* const pcurve = static_cast<VyrPCurve*>(border->GetCurveAndLimits(nullptr, nullptr, nullptr, &limits));
      auto* const face = static_cast<VyrFace*>(border->GetFace()->GetOriginCell());
      for (VyrBody* body : edge->GetBodiesWithOneBorder(border)) sides.push_back({input, pcurve, limits, face, body});
    }
    for (std::size_t i = 0; i < sides.size(); ++i) {
      for (std::size_t j = i + 1; j < sides.size(); ++j) {
        // Two sides in one body make no coincidence between inputs. With sides of bodies A, A and
        // B this gives two records, both of A with B.
        if (sides[i].body == sides[j].body) continue;
        records.Append(new VyrCEFCoincidentEdges(sides[i], sides[j], edge->GetEdgeCurve()));
      }
    }
  }
}

void VyrHybNewAssembleShell::CutInputsOnMergedAreas_BridgeForCEF(VyrHybMergeFilters& filter, VyrListPtrVyrBody& bodies,
                                                                 VyrListPtrVyrCell& sharedEdges) {
  FreezeInputs();
  JoinInputs(*cells_).CreateHybCells(GetInputBodies());
  cells_->CreateHybShells();
  VyrShell* const workingShell = CreateWorkingShell();
  JoinMerger merger(*cells_);
  // In the order in which they are found: nothing is chosen here.
  for (std::size_t known = 0; known < cells_->GetEdges().size();) {
    VyrHybPotentialMerge::List merges;
    merger.IdentifyPotentialMerges(filter, merges, known);
    // Taken before the merges run, so that edges made by Execute count as new. With 10 edges at
    // first and 3 more made here, the next pass starts at 10; a pass that adds no edge ends the
    // loop.
    known = cells_->GetEdges().size();
    for (const auto& merge : merges) merger.Execute(*merge, filter);
  }
  JoinResult(*cells_, workingShell).MakeTopology();

  VyrHashTable<VyrBody> inputs;
  std::vector<VyrListPtrVyrCell> faces;
  for (const auto& face : cells_->GetFaces()) {
    if (face->IsRemoved() || !face->GetCell()) continue;
    for (VyrBody* body : face->GetBodies()) {
      inputs.Insert(body);
      // Grows the list before it is indexed. Locate counts from 1, and a face of two bodies goes
      // into the lists of both. An input body with no face left never gets a list, so positions in
      // `bodies` need not match those of the inputs.
      faces.resize(inputs.Size());
      faces[inputs.Locate(body) - 1].Append(face->GetCell());
    }
  }
  for (const VyrListPtrVyrCell& cells : faces) bodies.Append(MakeBodyOfCells(cells));
  for (const auto& edge : cells_->GetEdges()) {
    if (!edge->IsRemoved() && edge->IsShared() && edge->GetCell()) sharedEdges.Append(edge->GetCell());
  }
}
