#include "VyrParallelRun.h"

#include "ParallelChecks.h"
#include "TrimParallel.h"
#include "VyrBody.h"
#include "VyrDomain.h"
#include "VyrExtrapolParallelTool.h"
#include "VyrGeoFactory.h"
#include "VyrTopData.h"
#include "VyrTopDistanceTool.h"

bool ParallelTask::IsForcedOrAtLevel(int level) const {
  return IsAtLevel(level) || CheckEnvOrVersion("TarsenGI01", 0, nullptr);
}

VyrDomain* WorkingWire::GetWire() const {
  return body->GetDomain(1);
}

VyrParallelRun::VyrParallelRun(const ParallelTask& task, bool isReported)
    : ParallelTask(task), cornerKind(extrapolationTool->GetExtrapInfo()) {
  if (isReported) journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(configuration));
}

VyrParallelRun::~VyrParallelRun() {
  // When memory ends while they are erased, some of them are gone already.
  const auto remove = [this](VyrBody* body) {
    if (body && body != wire && !body->IsDeleted()) factory->Remove(body);
  };
  for (const VyrG1Parallel& parallel : parallels) {
    for (VyrBody* const body : {parallel.raw, parallel.pieceBefore, parallel.pieceAfter, parallel.guide}) remove(body);
  }
  for (VyrBody* const body : {working.pieces, relimited, working.body, boundary, result}) remove(body);
  for (VyrBody* const body : cleaning.bodies) remove(body);
  for (VyrLaw* const mapping : working.mappings) {
    if (mapping) factory->Remove(mapping);
  }
  ForgetBodies();
}

// The distance tool lives on.
void VyrParallelRun::ForgetBodies() {
  VyrTopDistanceTool* const tool = VyrTopDistanceTool::CastToTopDistanceTool(distanceTool);
  if (!tool) return;
  tool->SetBody2D(nullptr);
  tool->SetBody3D(nullptr);
}

VyrG1Parallel VyrParallelRun::MakePiece(int rank, int firstMapping) const {
  VyrG1Parallel piece;
  piece.guide = factory->CreateBody();
  piece.guide->AddDomain(working.pieces->GetDomain(rank), 3);
  piece.rank = rank;
  piece.firstMapping = firstMapping;
  return piece;
}

void VyrParallelRun::Erase() {
  VyrTopData reported(configuration, journal.get());
  const auto erase = [&](std::vector<VyrBody*> bodies) {
    std::erase_if(bodies, [](const VyrBody* body) { return !body || body->IsDeleted(); });
    VyrTopParallelErase(factory, &reported, static_cast<int>(bodies.size()), bodies.data());
  };
  for (VyrBody* VyrG1Parallel::*const member :
       {&VyrG1Parallel::raw, &VyrG1Parallel::pieceBefore, &VyrG1Parallel::pieceAfter, &VyrG1Parallel::guide}) {
    std::vector<VyrBody*> bodies;
    for (const VyrG1Parallel& parallel : parallels) bodies.push_back(parallel.*member);
    erase(bodies);
  }
  parallels.clear();
  erase({working.pieces, relimited});
  working.pieces = relimited = nullptr;
  if (working.body != wire) erase({working.body});
  working.body = nullptr;
  erase({cleaning.bodies.begin(), cleaning.bodies.end()});
  cleaning.bodies.RemoveAll();
  ForgetBodies();
}
