/*
 * Tells the operator's journal check which body, cells and surfaces a healing was given as input.
 */
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrShell.h"
#include "VyrSurface.h"
#include "VyrTopHealOpeImp.h"
#include "VyrTopOperator.h"
#include "VyrVertex.h"

void VyrTopHealOpeImp::RequireDefinitionOfInputAndOutputObjects() {
  // Takes lists of different element types, as long as their pointers convert to VyrGeometry.
  const auto declare = [this](const auto& cells) {
    for (VyrGeometry* const cell : cells) AddInputObject(cell, VyrTopCheckJournalInputObject);
  };
  AddInputBody(body_, VyrTopCheckJournalInputBody);
  AddInputObject(shell_, VyrTopCheckJournalInputObject);
  declare(scarEdges_);
  declare(frozenEdges_);
  declare(scarVertices_);
  declare(flexSurfs_);
  for (const VyrTopHealTargetPoint& point : targetPoints_) AddInputObject(point.vertex, VyrTopCheckJournalInputObject);
  declare(oldSurfs_);
  for (const VyrTopHealNewSurface& given : newSurfaces_) AddInputObject(given.face, VyrTopCheckJournalInputObject);
  // A second pass puts all faces before the surfaces: two pairs are declared as face 1, face 2,
  // surface 1, surface 2.
  for (const VyrTopHealNewSurface& given : newSurfaces_) AddInputObject(given.surface, VyrTopCheckJournalInputObject);
  VyrExtTopOperator::RequireDefinitionOfInputAndOutputObjects();
}
