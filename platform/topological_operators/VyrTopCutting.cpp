/*
 * Walks the cells of a cutting body and switches, removes or looks up the lying links that tie
 * them to supports in another body. Activation and deactivation share one helper and keep the
 * links, so they can be reversed; destruction removes the links themselves. The tests and the
 * geometry lookup only read.
 */
#include "VyrTopCutting.h"

#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrCurve.h"
#include "VyrDomain.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrHashTable.h"
#include "VyrLyingLinks.h"
#include "VyrPCurve.h"
#include "VyrSurface.h"

namespace {

// A null cut matches each link, whatever its support. Link numbers start at 1, and the null after
// the last one ends the loop.
void Switch(VyrTopology* cutting, const VyrBody* cut, bool active) {
  if (!cutting) return;
  VyrListPtrVyrCell cells;
  cutting->GetAllCells(cells);
  for (VyrCell* const cell : cells) {
    if (!cell->HasLyingLinks()) continue;
    VyrLyingLinks& links = cell->GetLyingLinks();
    for (int i = 1; VyrLyingLink* const link = links.GetLink(i); ++i) {
      if (!cut || link->support->IsIn(cut)) links.SetActive(link, active);
    }
  }
}

}  // namespace

// Mode 0 activates; any other value makes the links quiet.
void VyrTopCutting::ActivateCutting(VyrBody* cutting, VyrBody* cut, int mode) {
  Switch(cutting, cut, mode == 0);
}

void VyrTopCutting::DesactivateCutting(VyrBody* cutting) {
  Switch(cutting, nullptr, false);
}

void VyrTopCutting::DesactivateCutting(VyrCell* cell) {
  Switch(cell, nullptr, false);
}

// Unlike in Switch, a null cut here means that nothing is touched.
void VyrTopCutting::DestroyCutting(VyrTopology* cutting, VyrBody* cut) {
  if (cut) DestroyCutting(cutting, VyrListPtrVyrBody{cut});
}

void VyrTopCutting::DestroyCutting(VyrTopology* cutting, const VyrListPtrVyrBody& cut) {
  if (!cutting) return;
  VyrHashTable<VyrBody> bodies;
  bodies.Insert(cut);
  VyrListPtrVyrCell cells;
  cutting->GetAllCells(cells);
  for (VyrCell* const cell : cells) {
    if (!cell->HasLyingLinks()) continue;
    VyrLyingLinks& links = cell->GetLyingLinks();
    // Counts down so that a removal cannot shift a link still to be visited: with three links,
    // dropping number 3 leaves 1 and 2 where they were.
    for (int i = links.GetNbLinks(); i > 0; --i) {
      const VyrLyingLink* const link = links.GetLink(i);
      VyrListPtrVyrBody holders;
      link->support->GetBodies(holders);
      const auto isCut = [&](const VyrBody* body) { return bodies.Contains(body); };
      // A support can be held by several bodies; one of them among the cut ones is enough.
      if (std::any_of(holders.begin(), holders.end(), isCut)) links.Remove(link->support, link->seenFrom);
    }
  }
}

int VyrTopCutting::IsCuttingOrLyingOn(VyrCell* cell, VyrCell* on) {
  if (!cell || !on) return 0;
  VyrListPtrVyrCell supports;
  cell->GetLyingOnCells(nullptr, supports);
  return std::any_of(supports.begin(), supports.end(), [&](const VyrCell* support) { return support->IsIn(on); });
}

int VyrTopCutting::IsCuttingOrLyingOn(VyrDomain* domain, VyrDomain* on) {
  return domain ? domain->IsLyingOn(on) : 0;
}

int VyrTopCutting::IsCuttingOrLyingOn(VyrBody* body, VyrBody* on) {
  return body ? body->IsLyingOn(on) : 0;
}

// The place stored in a direct link to the face comes first. Without one, the edge's own curve is
// asked for its p-curve on the face's surface, and the answer may still be null.
VyrCurve* VyrTopCutting::GetCuttingOrLyingGeometryOn(VyrEdge* edge, VyrFace* face) {
  if (!edge || !face || !IsCuttingOrLyingOn(edge, face)) return nullptr;
  const VyrLyingLink* const link = edge->GetLyingLinks().Find(face);
  if (link && link->place) return static_cast<VyrCurve*>(link->place);
  const VyrEdgeCurve* const curve = edge->GetCurve();
  return curve ? curve->GetPCurve(face->GetSurface()) : nullptr;
}
