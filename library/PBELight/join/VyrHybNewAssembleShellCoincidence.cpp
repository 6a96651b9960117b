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
  CreateHybCells(GetInputBodies());
  CreateHybShells();
  coincidentEdges_.clear();
  if (VyrHybMergeFilters* filter = GetCoincidenceDetectionMergeFilter()) {
    IdentifyPotentialMerges(*filter, coincidentEdges_, 0, progress);
  } else {
    VyrKronull();
  }
}

void VyrHybNewAssembleShell::FillCoincidenceForSharedEdges(const VyrHybMergeFilters& filter,
                                                           VyrListPtrVyrCEFCoincidentEdges& records) const {
  for (const auto& edge : edges_) {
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
        if (sides[i].body == sides[j].body) continue;
        records.Append(new VyrCEFCoincidentEdges(sides[i], sides[j], edge->GetEdgeCurve()));
      }
    }
  }
}

void VyrHybNewAssembleShell::CutInputsOnMergedAreas_BridgeForCEF(VyrHybMergeFilters& filter, VyrListPtrVyrBody& bodies,
                                                                 VyrListPtrVyrCell& sharedEdges) {
  CreateHybCells(GetInputBodies());
  CreateHybShells();
  workingShell_ = GetWorkingBodyOp()->CreateShell();
  GetWorkingBodyOp()->AddDomain(workingShell_);
  // In the order in which they are found: nothing is chosen here.
  for (std::size_t known = 0; known < edges_.size();) {
    VyrHybPotentialMerge::List merges;
    IdentifyPotentialMerges(filter, merges, known);
    known = edges_.size();
    for (const auto& merge : merges) merge->Execute(filter);
  }
  MakeTopology();

  VyrHashTable<VyrBody> inputs;
  std::vector<VyrListPtrVyrCell> faces;
  for (const auto& face : faces_) {
    if (face->IsRemoved() || !face->GetCell()) continue;
    for (VyrBody* body : face->GetBodies()) {
      inputs.Insert(body);
      faces.resize(inputs.Size());
      faces[inputs.Locate(body) - 1].Append(face->GetCell());
    }
  }
  for (const VyrListPtrVyrCell& cells : faces) bodies.Append(MakeBodyOfCells(cells));
  for (const auto& edge : edges_) {
    if (!edge->IsRemoved() && edge->IsShared() && edge->GetCell()) sharedEdges.Append(edge->GetCell());
  }
}
