/*
 * Chooses the face of the rolling support's body that goes with a guide edge, first from the cells
 * the edge lies on, then through a curve selector.
 */
#include "ParallelNuplets.h"

#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrSelectCurveParallelTool.h"
#include "VyrTopData.h"
#include "VyrTopDistanceTool.h"
#include "VyrTopRibMacroTool.h"

VyrFace* FindFaceUnder(VyrEdge& guide, VyrTopRibMacroTool& macroTool, VyrTopDistanceTool& distanceTool) {
  VyrBody* const shellBody = macroTool.GetSupportBody(kRolling);
  VyrListPtrVyrCell cells;
  guide.GetLyingOnCells(shellBody, cells);
  VyrListPtrVyrFace faces;
  for (VyrCell* const cell : cells) {
    if (auto* const face = VyrAs<VyrFace>(cell)) faces.Append(face);
  }
  // Several faces leave the choice open and give null; the selector is asked only when there is
  // none. It may leave the face null too, so callers must test the result.
  if (faces.Size()) return faces.Size() == 1 ? faces[1] : nullptr;
  VyrTopData data(macroTool.GetSoftwareConfiguration());
  VyrSelectCurveParallelTool selector(guide.GetFactory(), &data, macroTool.GetSupportDomain(kGuide), shellBody,
                                      &distanceTool);
  VyrCurve* curve = nullptr;
  VyrFace* face = nullptr;
  short onCurve = 2, onFace = 2;
  VyrCrvLimits limits;
  selector.GetCurveAndLimits(&guide, curve, onCurve, limits, face, onFace);
  return face;
}
