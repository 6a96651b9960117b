/*
 * Controls the lying links by which the cells of a cutting refer to the cells they lie on.
 * Activating and deactivating change just the state of the links, so a cutting can be used on one
 * body after another, while DestroyCutting removes them for good. Switching off and destroying
 * start from the touch marks of the factory and do nothing without them. Further functions drop
 * free points from a cutting and answer whether, and along which curve, one object lies on
 * another.
 */
#include "VyrTopCutting.h"

#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrContactNodes.h"
#include "VyrCurve.h"
#include "VyrDomain.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrHashTable.h"
#include "VyrLyingLinks.h"
#include "VyrPCurve.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrTouchMarks.h"
#include "VyrVertex.h"

namespace {

void Switch(VyrCell* cell, const VyrBody* cut, bool active) {
  if (!cell->HasLyingLinks()) return;
  VyrLyingLinks& links = cell->GetLyingLinks();
  for (int i = 1; VyrLyingLink* const link = links.GetLink(i); ++i) {
    // Without a cut body the links to all supports are switched. Links already in the wanted state
    // are left alone.
    if (link->active != active && (!cut || link->support->IsIn(cut))) links.SetActive(link, active);
  }
}

// A vertex that cuts an edge beside its end takes the place of that end.
void TouchCorners(VyrCell* cutting, const VyrBody* cut) {
  if (cutting->GetDimension() > 0 || !cutting->HasLyingLinks()) return;
  const VyrMathPoint point = static_cast<VyrVertex*>(cutting)->GetMathPoint();
  const double reach = VyrContactNodes::kReach * cutting->GetTolerance().GetResolution();
  for (int i = 1; const VyrLyingLink* const link = cutting->GetLyingLinks().GetLink(i); ++i) {
    // Inactive links are passed over, so the links of the vertex must be switched on before this
    // runs.
    if (!link->active || link->support->GetDimension() != 1) continue;
    VyrVertex* ends[2];
    static_cast<VyrEdge*>(link->support)->GetVertices(ends[0], ends[1]);
    for (VyrVertex* const end : ends) {
      // An end can be null and is then skipped. With a cut body given, ends outside it are not
      // touched.
      if (end && end->GetMathPoint().DistanceTo(point) < reach && (!cut || end->IsIn(cut))) end->Touch();
    }
  }
}

// No more objects than there is room for, at any depth.
bool HoldsFew(const VyrTopology& holder, int& room) {
  for (const VyrUse& use : holder.GetUses()) {
    // The room is passed by reference and shared by all levels. Of 64, the 65th use gives -1 and
    // stops the search, so a large holder is not walked to its end. An object used twice counts
    // twice.
    if (--room < 0 || !HoldsFew(*use.held, room)) return false;
  }
  return true;
}

// Only what lies on a carrier is active. That is looked for where there is less of it: in a small cutting, or among the
// guests of all carriers, which are few beside a large one.
void SwitchOff(VyrTopology* cutting) {
  const VyrTouchMarks* const marks = cutting ? VyrTouchMarks::Get(cutting->GetFactory()) : nullptr;
  if (!marks) return;
  VyrListPtrVyrCell guests;
  if (int room = 64; HoldsFew(*cutting, room)) {
    cutting->GetAllCells(guests);
    for (VyrCell* const guest : guests) Switch(guest, nullptr, false);
    return;
  }
  for (VyrCell* const carrier : marks->GetCarriers()) carrier->GetLyingLinks().GetGuests(guests);
  // A guest of two carriers is collected twice.
  guests.RemoveDuplicates();
  for (VyrCell* const guest : guests) {
    // The carriers may have guests from other cuttings, and the links of those must stay active.
    if (guest->IsIn(cutting)) Switch(guest, nullptr, false);
  }
}

}  // namespace

void VyrTopCutting::ActivateCutting(VyrBody* cutting, VyrBody* cut, int mode) {
  if (!cutting) return;
  VyrListPtrVyrCell cells;
  cutting->GetAllCells(cells);
  for (VyrCell* const cell : cells) {
    Switch(cell, cut, mode == 0);
    // Has to follow Switch, which makes active the links that TouchCorners reads.
    if (mode == 0) TouchCorners(cell, cut);
  }
}

void VyrTopCutting::DesactivateCutting(VyrBody* cutting) {
  SwitchOff(cutting);
}

void VyrTopCutting::DesactivateCutting(VyrCell* cell) {
  SwitchOff(cell);
}

void VyrTopCutting::DestroyCutting(VyrTopology* cutting, VyrBody* cut) {
  if (cut) DestroyCutting(cutting, VyrListPtrVyrBody{cut});
}

void VyrTopCutting::DestroyCutting(VyrTopology* cutting, const VyrListPtrVyrBody& cut) {
  const VyrTouchMarks* const marks = cutting ? VyrTouchMarks::Get(cutting->GetFactory()) : nullptr;
  if (!marks) return;
  VyrHashTable<VyrBody> bodies;
  bodies.Insert(cut);
  for (VyrCell* const cell : marks->GetGuestsIn(cutting)) {
    VyrLyingLinks& links = cell->GetLyingLinks();
    // Backwards, because Remove shortens the list being walked.
    for (int i = links.GetNbLinks(); i > 0; --i) {
      const VyrLyingLink* const link = links.GetLink(i);
      VyrListPtrVyrBody holders;
      link->support->GetBodies(holders);
      const auto isCut = [&](const VyrBody* body) { return bodies.Contains(body); };
      // It is enough that one of the bodies holds the support, even if others outside the list
      // hold it too.
      if (std::any_of(holders.begin(), holders.end(), isCut)) links.Remove(link->support, link->seenFrom);
    }
  }
}

bool VyrTopCutting::DropPoints(VyrBody* cutting) {
  // Counts down, as each removal moves up the domains behind it. A wire with two free points
  // leaves the wire and gives true; points alone give false.
  for (int i = cutting->GetNbDomains(); i > 0; --i) {
    VyrDomain* const domain = cutting->GetDomain(i);
    if (domain->GetDimension() == 0) cutting->RemoveDomain(domain, 1);
  }
  return cutting->GetNbDomains() > 0;
}

int VyrTopCutting::IsCuttingOrLyingOn(VyrCell* cell, VyrCell* on) {
  if (!cell || !on) return 0;
  VyrListPtrVyrCell supports;
  cell->GetLyingOnCells(nullptr, supports);
  // A support on the border of the other cell counts as well, so an edge along the rim of a face
  // lies on that face.
  return std::any_of(supports.begin(), supports.end(), [&](const VyrCell* support) { return support->IsIn(on); });
}

int VyrTopCutting::IsCuttingOrLyingOn(VyrDomain* domain, VyrDomain* on) {
  return domain ? domain->IsLyingOn(on) : 0;
}

int VyrTopCutting::IsCuttingOrLyingOn(VyrBody* body, VyrBody* on) {
  return body ? body->IsLyingOn(on) : 0;
}

VyrCurve* VyrTopCutting::GetCuttingOrLyingGeometryOn(VyrEdge* edge, VyrFace* face) {
  if (!edge || !face || !IsCuttingOrLyingOn(edge, face)) return nullptr;
  // The check above has shown that the edge has a support, so its links can be read. The support
  // may be a border cell of the face, in which case there may be no link to the face itself.
  const VyrLyingLink* const link = edge->GetLyingLinks().Find(face);
  if (link && link->place) return static_cast<VyrCurve*>(link->place);
  const VyrEdgeCurve* const curve = edge->GetCurve();
  // Without a curve stored in the link, the pcurve of the edge on the surface of the face is used;
  // an edge without a curve gives null.
  return curve ? curve->GetPCurve(face->GetSurface()) : nullptr;
}
