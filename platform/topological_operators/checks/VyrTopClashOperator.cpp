/*
 * Decides whether two bodies clash, which means that one reaches into the matter of the other or,
 * if contact counts, that they touch. RunOperator compares the boxes, then looks for contact, then
 * tests each body against the matter of the other, and stops at the first yes. Contacts are built
 * as cells of scratch bodies, while matter is tested by locating single points against the shells
 * of volumes. Outside quick mode the contacts found between faces and wires also go to the
 * journal, if there is one.
 */
#include "VyrTopClashOperator.h"

#include "VyrBody.h"
#include "VyrBodyOwner.h"
#include "VyrContactFinder.h"
#include "VyrDomain.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrFaceLocator.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalList.h"
#include "VyrMathBox.h"
#include "VyrMatterLocator.h"
#include "VyrPartedCopy.h"
#include "VyrShell.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrTopCutting.h"
#include "VyrVertex.h"
#include "VyrVolume.h"

namespace {

// Reads the domains of each volume from 1 upwards until GetDomain gives null. A body without
// volumes yields an empty list, which ReachesInto takes to mean that there is no matter.
VyrListPtrVyrShell GetSkins(const VyrBody* body) {
  VyrListPtrVyrShell skins;
  VyrListPtrVyrCell volumes;
  body->GetAllCells(volumes, 3);
  for (const VyrCell* const volume : volumes) {
    for (int i = 1; VyrShell* const shell = static_cast<const VyrVolume*>(volume)->GetDomain(i); ++i)
      skins.Append(shell);
  }
  return skins;
}

}  // namespace

VyrTopClashOperator::VyrTopClashOperator(VyrGeoFactory* factory, VyrTopData* data, VyrBody* a, VyrBody* b)
    : VyrTopOperator(factory, data), bodies_{a, b} {}

void VyrTopClashOperator::RequireDefinitionOfInputAndOutputObjects() {
  for (VyrBody* const body : bodies_) AddInputBody(body, VyrTopCheckJournalInputObject);
  VyrTopOperator::RequireDefinitionOfInputAndOutputObjects();
}

int VyrTopClashOperator::RunOperator() {
  isClashing_ = false;
  VyrMathBox boxes[2];
  for (const int k : {0, 1}) bodies_[k]->GetBoundingBox(boxes[k]);
  // Bodies whose boxes lie further apart than the resolution can neither touch nor overlap, so the
  // costly searches are skipped.
  if (!boxes[0].IsIntersecting(boxes[1], bodies_[0]->GetTolerance().GetResolution())) return 0;
  // Contact is asked first because only that search writes to the journal. Once it says yes,
  // neither ReachesInto call is made.
  isClashing_ = (countsContact_ && TouchEachOther()) || ReachesInto(bodies_[0], bodies_[1]) ||
                ReachesInto(bodies_[1], bodies_[0]);
  return 0;
}

// Lone points come first, then the pairings of face and wire domains in the order 2-2, 2-1, 1-2,
// 1-1. Quick mode leaves at the next pairing after a hit; otherwise all of them run, so that the
// contacts of each reach Report.
bool VyrTopClashOperator::TouchEachOther() {
  bool found = TouchesPoints(bodies_[0], bodies_[1]) || TouchesPoints(bodies_[1], bodies_[0]);
  for (const int first : {2, 1}) {
    for (const int second : {2, 1}) {
      if (found && isQuick_) return true;
      VyrListPtrVyrDomain domains[2];
      bodies_[0]->GetAllDomains(domains[0], first, first);
      bodies_[1]->GetAllDomains(domains[1], second, second);
      if (!domains[0].Size() || !domains[1].Size()) continue;
      const VyrBodyOwner contact(GetFactory()->CreateBody());
      VyrContactFinder finder(contact.get(), GetSoftwareConfiguration());
      for (const int k : {0, 1}) finder.SetOperand(k, domains[k]);
      if (!finder.FillBody()) continue;
      found = true;
      Report(contact.get());
    }
  }
  return found;
}

// Takes the vertices that form domains of their own and compares them with the vertices, edges and
// faces of the other body. Volumes are passed over here, since ReachesInto locates vertices in
// matter.
bool VyrTopClashOperator::TouchesPoints(const VyrBody* points, const VyrBody* other) {
  VyrListPtrVyrDomain alone;
  points->GetAllDomains(alone, 0, 0);
  VyrListPtrVyrCell cells;
  if (alone.Size()) other->GetAllCells(cells);
  const double resolution = other->GetTolerance().GetResolution();
  for (const VyrDomain* const domain : alone) {
    const VyrMathPoint point = static_cast<VyrVertex*>(domain->GetCell(1))->GetMathPoint();
    for (VyrCell* const cell : cells) {
      VyrMathBox box;
      // The box test is cheap and spares most cells the projection onto their curve or surface.
      if (cell->GetDimension() == 3 || !cell->GetBoundingBox(box) || !box.IsContaining(point, resolution)) continue;
      if (cell->GetDimension() == 0 && static_cast<VyrVertex*>(cell)->GetMathPoint().DistanceTo(point) <= resolution) {
        return true;
      }
      if (cell->GetDimension() == 1) {
        auto* const edge = static_cast<VyrEdge*>(cell);
        VyrCrvParam at;
        // A parameter alone proves nothing: it may lie beyond the limits of the edge, or belong to
        // a curve place far from the point. Both are therefore checked.
        if (edge->GetCurve()->GetParam(point, at) && edge->GetLimits().IsContaining(at, resolution) &&
            edge->GetCurve()->EvalPoint(at).DistanceTo(point) <= resolution) {
          return true;
        }
      }
      if (cell->GetDimension() == 2) {
        auto* const face = static_cast<VyrFace*>(cell);
        VyrSurParam at;
        // Being near the surface is not enough, as the surface may extend past the face. Only
        // position 1 rules a place out, so one on the border counts as touching.
        if (face->GetSurface()->GetParam(point, at) &&
            face->GetSurface()->EvalPoint(at).DistanceTo(point) <= resolution &&
            VyrLocateInFace(face, at).position != 1) {
          return true;
        }
      }
    }
  }
  return false;
}

// Cut along the contact each piece lies wholly inside or outside, so one place of each tells.
bool VyrTopClashOperator::ReachesInto(VyrBody* body, VyrBody* matter) const {
  // Goes from the cheapest test to the dearest: vertices, then wires, then faces cut along the
  // contact. Each may end the search with a yes, but a no must wait for the later ones.
  const VyrListPtrVyrShell skins = GetSkins(matter);
  if (!skins.Size()) return false;
  const VyrMatterLocator locator(skins);
  VyrListPtrVyrCell vertices;
  body->GetAllCells(vertices, 0);
  for (VyrCell* const vertex : vertices) {
    // Here -1 is inside the matter. A vertex on the skin gives 0 and is mere contact, which does
    // not count as reaching in.
    if (locator.Locate(static_cast<VyrVertex*>(vertex)->GetMathPoint()) == -1) return true;
  }
  if (WiresReachInto(body, skins, locator)) return true;
  VyrListPtrVyrDomain domains[2];
  body->GetAllDomains(domains[0], 2, 2);
  matter->GetAllDomains(domains[1], 2, 2);
  // Without face domains the vertices and wires have already told everything.
  if (!domains[0].Size()) return false;
  const VyrBodyOwner contact(GetFactory()->CreateBody());
  VyrContactFinder finder(contact.get(), GetSoftwareConfiguration());
  for (const int k : {0, 1}) finder.SetOperand(k, domains[k]);
  // The result is not asked for, because a face can lie wholly inside the matter without meeting
  // its skin and must still be tested.
  finder.FillBody();
  VyrTopCutting::DesactivateCutting(contact.get());
  // This data has no journal, so the trial cutting leaves no trace in the caller's.
  VyrTopData silent(GetSoftwareConfiguration());
  const VyrBodyOwner parted(VyrMakePartedCopy(body, contact.get(), &silent));
  VyrForgetParting(parted.get());
  VyrListPtrVyrCell faces;
  parted->GetAllCells(faces, 2);
  // Counts the pieces whose inner place is on the skin. Two equal cubes with 6 pieces each give 6
  // of 6 and thus a clash, although no place gave -1. One piece outside, or one without an inner
  // place, makes it 5 of 6 and the answer no. A body without volumes that merely lies on the skin
  // does not clash either.
  int onSkin = 0;
  for (VyrCell* const cell : faces) {
    auto* const face = static_cast<VyrFace*>(cell);
    VyrSurParam at;
    if (!face->GetInnerParam(at)) continue;
    const int position = locator.Locate(face->GetSurface()->EvalPoint(at));
    if (position == -1) return true;
    onSkin += position == 0;
  }
  // Equal skins around equal matter.
  return faces.Size() && onSkin == faces.Size() && GetSkins(body).Size();
}

// Between two places at which a wire meets the skin it stays on one side.
bool VyrTopClashOperator::WiresReachInto(VyrBody* body, const VyrListPtrVyrShell& skins,
                                         const VyrMatterLocator& locator) const {
  VyrListPtrVyrDomain wires, shells;
  body->GetAllDomains(wires, 1, 1);
  if (!wires.Size()) return false;
  // The finder takes lists of domains, so the shells are copied into one.
  for (VyrShell* const skin : skins) shells.Append(skin);
  const VyrBodyOwner contact(GetFactory()->CreateBody());
  VyrContactFinder finder(contact.get(), GetSoftwareConfiguration());
  finder.SetOperand(0, wires);
  finder.SetOperand(1, shells);
  finder.FillBody();
  VyrListPtrVyrCell places;
  contact->GetAllCells(places, 0);
  for (const VyrDomain* const wire : wires) {
    for (int i = 1; i <= wire->GetNbCells(); ++i) {
      auto* const edge = static_cast<VyrEdge*>(wire->GetCell(i));
      const VyrCrvLimits limits = edge->GetLimits();
      // The ends of the edge and the places of contact on it divide it into stretches, each tested
      // at its middle. With limits 0 and 10 and a contact at 4, the stops are 0, 4 and 10, and the
      // places tested are 2 and 7.
      std::vector<double> stops{limits.GetLow().GetParam(), limits.GetHigh().GetParam()};
      for (VyrCell* const place : places) {
        VyrCrvParam at;
        // The places stem from all wires, so those that have no parameter on this edge are passed
        // over.
        if (static_cast<VyrVertex*>(place)->GetParamOnEdge(edge, at)) stops.push_back(at.GetParam());
      }
      // The places come in no particular order along the edge, and the loop below needs neighbours
      // next to each other. Equal stops do no harm: their middle is the stop itself.
      std::sort(stops.begin(), stops.end());
      for (std::size_t k = 1; k < stops.size(); ++k) {
        const VyrCrvParam middle(0.5 * (stops[k - 1] + stops[k]), edge->GetCurve());
        if (locator.Locate(edge->GetCurve()->EvalPoint(middle)) == -1) return true;
      }
    }
  }
  return false;
}

// Writes each contact cell as a creation out of the cells it lies on, so the journal shows which
// cells of the two bodies meet there. Quick mode wants only a yes or no and writes nothing.
void VyrTopClashOperator::Report(const VyrBody* contact) {
  if (isQuick_ || !GetJournal()) return;
  VyrListPtrVyrCell cells;
  for (int i = 1; const VyrDomain* const domain = contact->GetDomain(i); ++i) {
    for (int k = 1; k <= domain->GetNbCells(); ++k) cells.Append(domain->GetCell(k));
  }
  for (VyrCell* const cell : cells) {
    VyrListPtrVyrCell supports;
    cell->GetLyingOnCells(nullptr, supports);
    VyrListPtrVyrGeometry meeting;
    for (VyrCell* const support : supports) meeting.Append(support);
    GetJournal()->Report(VyrKroJournal::Creation, meeting, {});
  }
}

VyrTopClashOperator* VyrCreateTopClashOperator(VyrGeoFactory* factory, VyrTopData* data, VyrBody* a, VyrBody* b) {
  // A missing factory or body gives null instead of an operator, so the caller has to check the
  // answer.
  if (VyrIsMissing({factory, a, b})) return nullptr;
  return new VyrTopClashOperator(factory, data, a, b);
}
