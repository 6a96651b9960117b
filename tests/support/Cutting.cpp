/*
 * Checks, splits and cuts bodies for the tests. CutCopy duplicates a body between two activation
 * calls for the cutting body, parts each shell of the copy, and gathers its faces into packs,
 * which GetArea sums by side. DivideEdge changes the body it is given, whereas CutCopy works on
 * its own copy and removes it when destroyed, so that copy must not be used afterwards.
 */
#include "Cutting.h"

#include <memory>
#include <set>

#include "BodyMeasures.h"
#include "VyrBody.h"
#include "VyrCheckerBody.h"
#include "VyrCrvLimits.h"
#include "VyrCrvParam.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrShell.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrTopCutting.h"
#include "VyrTopData.h"
#include "VyrTopologicalOperator.h"

// Each diagnosis adds its fault with the type and tag of both cells, so a comparison with the
// empty string shows on failure which cells are concerned.
std::string FindFaults(VyrBody* body) {
  VyrCheckerBody checker(body->GetFactory(), nullptr, body, nullptr);
  checker.SetExhaustiveCheck(1);
  checker.Run();
  std::string faults;
  for (int i = 0; i < checker.GetNbDiagnoses(); ++i) {
    VyrCell *first = nullptr, *second = nullptr;
    checker.GetDiagnosis(i)->GetCells(first, second);
    faults += std::string(checker.GetDiagnosis(i)->GetFault()) + ": " + first->GetTypeName() + " " +
              std::to_string(first->GetTag()) + ", " + second->GetTypeName() + " " + std::to_string(second->GetTag()) +
              "; ";
  }
  return faults;
}

void DivideEdge(VyrBody* body, VyrEdge* edge, int nbVertices) {
  VyrTopData data;
  VyrTopologicalOperator op(body->GetFactory(), &data, body);
  for (int i = 0; i < nbVertices; ++i) {
    VyrCrvParam middle;
    middle.SetParam(0.5, edge->GetLimits());
    int count = 0;
    VyrEdge** const pieces = op.SplitEdge(edge, middle, count);
    // The next split goes on in the last piece: on limits from 0 to 1, the first vertex falls at
    // 0.5 and the second at 0.75 if that piece is the upper half.
    edge = pieces[count - 1];
    std::free(pieces);
  }
}

CutCopy::CutCopy(VyrBody* body, VyrBody* cutting, VyrKroJournalList* journal, VyrTopology* reference)
    : copy_(body->GetFactory()->CreateBody()) {
  VyrGeoFactory* const factory = body->GetFactory();
  VyrTopData data(nullptr, journal);
  VyrTopologicalOperator cutter(factory, &data, copy_);
  VyrTopCutting::ActivateCutting(cutting, body, 0);
  const std::unique_ptr<VyrSmartBodyDuplicator> duplicator(copy_->CreateSmartDuplicator(body, &data));
  duplicator->TransferTouch(1);
  duplicator->Run();
  // Pairs with the call before the duplication; the two must stay on either side of the
  // duplicator's run.
  VyrTopCutting::ActivateCutting(cutting, body, 1);
  VyrListPtrVyrDomain shells;
  copy_->GetAllDomains(shells, 2, 2);
  for (VyrDomain* const domain : shells) {
    auto* const shell = static_cast<VyrShell*>(domain);
    cutter.DisconnectShell(shell);
    std::set<VyrFace*> done;
    for (int i = 1; i <= shell->GetNbCells(); ++i) {
      auto* const seed = static_cast<VyrFace*>(shell->GetCell(i));
      // A face reached from an earlier seed already belongs to a pack; starting from it again
      // would count its area twice.
      if (done.count(seed)) continue;
      int count = 0;
      short side = 0;
      VyrFace** const faces = cutter.PropagatePositionVsDisconnector(seed, count, shell, nullptr, &side, reference);
      double area = 0;
      for (int k = 0; k < count; ++k) {
        done.insert(faces[k]);
        area += MeasureArea(faces[k]);
      }
      std::free(faces);
      packs_.push_back({count, area, side});
    }
    // Stays behind the last propagation in this shell, which works on what DisconnectShell has set
    // up.
    cutter.CleanDisconnectInfo(shell);
  }
}

CutCopy::~CutCopy() {
  copy_->GetFactory()->Remove(copy_);
}

double CutCopy::GetArea(int side) const {
  double area = 0;
  for (const CutPack& pack : packs_) area += pack.side == side ? pack.area : 0;
  return area;
}
