#include "VyrSimplifyManager.h"

#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalList.h"
#include "VyrLoop.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSurface.h"
#include "VyrVertex.h"

VyrSimplifyManager::VyrSimplifyManager(VyrSoftwareConfiguration* configuration)
    : VyrCloneManager(nullptr, 1, configuration) {}

// The base copies all that a body rests on. What is to stay shared is therefore told to be its own image first.
int VyrSimplifyManager::Run() {
  Objects added;
  VyrListPtrVyrBody bodies;
  for (const VyrRef<VyrGeometry>& object : GetAdded()) {
    added.insert(object.get());
    if (object->IsATypeOf(VyrBody::kTypeId)) bodies.Append(static_cast<VyrBody*>(object.get()));
  }
  const int before = changed_.Size();
  for (const VyrBody* const body : bodies) ChooseCells(*body, added);
  for (int i = before + 1; i <= changed_.Size(); ++i) KeepPlaceOf(*changed_.Get(i), added);

  const int status = VyrCloneManager::Run();
  for (int i = before + 1; sound_ && i <= changed_.Size(); ++i) {
    if (!static_cast<VyrCell*>(ReadImage(changed_.Get(i)))->Check()) return 1;
  }
  return status;
}

bool VyrSimplifyManager::HasNewSurface(const VyrCell& cell) const {
  const VyrGeometry* const image = cell.GetDimension() == 2 ? ReadImage(cell.GetGeometry()) : nullptr;
  return image && image != cell.GetGeometry();
}

// Cells that were added themselves or with their geometry, faces on replaced surfaces with their borders, and all that
// these cells bound.
void VyrSimplifyManager::ChooseCells(const VyrBody& body, const Objects& added) {
  VyrListPtrVyrCell cells;
  body.GetAllCells(cells);
  VyrCellHashTable chosen;
  for (VyrCell* const cell : cells) {
    VyrListPtrVyrCell named;
    if (HasNewSurface(*cell)) {
      cell->GetAllCells(named);
    } else if (added.contains(cell) || added.contains(cell->GetGeometry())) {
      named.Append(cell);
    }
    chosen.Insert(named);
  }
  for (int i = 1; i <= chosen.Size(); ++i) {
    VyrListPtrVyrCell bounded;
    chosen.Get(i)->GetBoundedCells(&body, bounded);
    chosen.Insert(bounded);
  }
  for (VyrCell* const cell : cells) {
    chosen.Contains(cell) ? void(changed_.Insert(cell)) : Keep(cell);
  }
}

// Surface, curve and points stay, except where the curve was added: then its p-curves and the points on it are copied
// with it.
void VyrSimplifyManager::KeepPlaceOf(const VyrCell& cell, const Objects& added) {
  const auto keep = [&](VyrGeometry* object) {
    if (object && !added.contains(object)) Keep(object);
  };
  const auto keepPoint = [&](VyrPoint* point) {
    const bool isOnCurve = point && point->IsATypeOf(VyrPointOnEdgeCurve::kTypeId);
    if (!isOnCurve || !added.contains(static_cast<VyrPointOnEdgeCurve*>(point)->GetEdgeCurve())) keep(point);
  };
  if (cell.GetDimension() == 0) {
    const VyrPoint* const place = static_cast<const VyrVertex&>(cell).GetPoint();
    for (int i = 1; place && i <= place->GetNbPoints(); ++i) {
      if (place->GetPoint(i) != place) keepPoint(place->GetPoint(i));
    }
  } else if (cell.GetDimension() == 1) {
    VyrPointOnEdgeCurve *start, *end;
    static_cast<const VyrEdge&>(cell).GetEndPoints(start, end);
    keep(cell.GetGeometry());
    keepPoint(start);
    keepPoint(end);
  } else if (cell.GetDimension() == 2) {
    keep(cell.GetGeometry());
    for (const VyrUse& loop : cell.GetUses()) {
      for (const VyrUse& use : loop.held->GetUses()) {
        if (!added.contains(static_cast<VyrCell*>(use.held)->GetGeometry())) keep(use.GetLink());
      }
    }
  }
}

void VyrSimplifyManager::WriteReport(VyrKroJournalList* journal, int type, int) {
  if (VyrIsMissing({journal})) return;
  for (VyrCell* const cell : changed_) VyrCloneManager::WriteReport(cell, journal, type);
}
