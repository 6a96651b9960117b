/*
 * Keeps the books of one parallel run: the wires of each raw parallel with their end codes, and
 * the bodies that the run makes and must remove. Domain n of a raw body belongs to entry n - 1 of
 * both code lists. The fields start and end are positions from 1 that carry a sign, with 0 for
 * none. A run that succeeds calls Erase, which reports the removals; the destructor removes what
 * is left, also after an error.
 */
#include "VyrParallelRun.h"

#include <algorithm>
#include <cmath>

#include "ParallelChecks.h"
#include "TrimParallel.h"
#include "VyrBody.h"
#include "VyrDomain.h"
#include "VyrExtrapolParallelTool.h"
#include "VyrGeoFactory.h"
#include "VyrTopData.h"
#include "VyrTopDistanceTool.h"

double ParallelTask::GetLeeway() const {
  constexpr double kOfDistance = 0.02;
  // Two percent of the greatest distance, 1 for a distance of 50 or -50; none at the newest level.
  return IsAtLevel(VyrNewestKroLevel) ? 0 : kOfDistance * std::abs(greatestDistance);
}

bool ParallelTask::IsForcedOrAtLevel(int level) const {
  return IsAtLevel(level) || CheckEnvOrVersion("TarsenGI01", 0, nullptr);
}

VyrDomain* WorkingWire::GetWire() const {
  return body->GetDomain(1);
}

// ---- Wires of a raw parallel

void VyrG1Parallel::AddWire(VyrDomain* wire, int startCode, int endCode) {
  raw->AddDomain(wire, 3);
  startCodes.push_back(startCode);
  endCodes.push_back(endCode);
}

namespace {

// The code leaves its place, for the last one when the wire has a successor.
void MoveCode(std::vector<int>& codes, int position, bool keeps) {
  const auto at = codes.begin() + position - 1;
  // For position 2, {a, b, c} turns into {a, c, b}, and without a successor into {a, c}.
  std::rotate(at, at + 1, codes.end());
  if (!keeps) codes.pop_back();
}

}  // namespace

void VyrG1Parallel::ReplaceWire(int position, VyrDomain* wire) {
  VyrDomain* const old = raw->GetDomain(position);
  if (wire == old) {
    // A wire that replaces itself has to go out before it comes in again, so that it ends last,
    // like any successor.
    raw->RemoveDomain(old);
    raw->AddDomain(wire, 3);
  } else {
    if (wire) raw->AddDomain(wire, 3);
    raw->RemoveDomain(old, 1);
  }
  MoveCode(startCodes, position, wire != nullptr);
  MoveCode(endCodes, position, wire != nullptr);
  const int last = raw->GetNbDomains();
  // With three wires and position 1, a start of 1 becomes 3, as the new wire is last, and an end
  // of -3 becomes -2.
  for (int* const index : {&start, &end}) {
    const int sign = *index < 0 ? -1 : 1, at = std::abs(*index);
    if (at == position) {
      *index = wire ? sign * last : 0;
    } else if (at > position) {
      *index -= sign;
    }
  }
}

void VyrG1Parallel::ForgetWires(const VyrRawCollint& dropped) {
  const auto isDropped = [&](int wire) { return std::find(dropped.begin(), dropped.end(), wire) != dropped.end(); };
  const int count = static_cast<int>(startCodes.size());
  for (int* const position : {&start, &end}) {
    // The position moves to one past the survivors before it: with wire 2 dropped, 4 becomes 3. A
    // dropped wire's position falls to the next survivor.
    if (!*position) continue;
    int now = 1;
    for (int wire = 1; wire < std::abs(*position); ++wire) now += !isDropped(wire);
    *position = *position < 0 ? -now : now;
  }
  // Backwards, so that an erased entry does not shift those still to be looked at.
  for (int wire = count; wire >= 1; --wire) {
    if (!isDropped(wire)) continue;
    startCodes.erase(startCodes.begin() + wire - 1);
    endCodes.erase(endCodes.begin() + wire - 1);
  }
  const int left = static_cast<int>(startCodes.size());
  // When the last of three wires goes, a position of 3 has no next survivor and falls to 2; with
  // none left it becomes 0.
  for (int* const position : {&start, &end}) *position = std::clamp(*position, -left, left);
}

// ---- Run

VyrParallelRun::VyrParallelRun(const ParallelTask& task, bool isReported)
    : ParallelTask(task), cornerStatus(extrapolationTool->GetExtrapInfo()) {
  if (isReported) journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(configuration));
}

VyrParallelRun::~VyrParallelRun() {
  // When memory ends while they are erased, some of them are gone already.
  const auto remove = [this](VyrBody* body) {
    // The working body may be the caller's wire itself, which must stay.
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
  // Removals are told to the run's own journal; the destructor removes without telling.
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
  // Cleared, as are the pointers below, so that the destructor does not meet erased bodies again.
  parallels.clear();
  erase({working.pieces, relimited});
  working.pieces = relimited = nullptr;
  if (working.body != wire) erase({working.body});
  working.body = nullptr;
  erase({cleaning.bodies.begin(), cleaning.bodies.end()});
  cleaning.bodies.RemoveAll();
  ForgetBodies();
}
