#include "VyrTopHealRun.h"

#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealContext.h"

VyrTopHealRun::VyrTopHealRun(const VyrTopHealContainer& container)
    : resolution(container.GetResolution()), unit(container.GetDefaultTolerance()) {
  const VyrGeoFactory* const factory = container.GetFactory();
  lengthTolerance = (factory ? factory->GetTolerance() : VyrGetDefaultTolerance()).GetLengthTolerance();
  const VyrTopHealContext* const context = container.GetContext();
  if (VyrIsMissing({context})) return;
  level = context->GetSoftwareLevel();
  edgeGapTrigger = context->GetEdgeGapTriggerValue();
  vertexGapTrigger = context->GetVertexGapTriggerValue();
  reusesStoredGaps = context->GetRecupGapStocke();
  healsFreeBorders = context->GetHealFreeBorders();
  keepsForeignPCurves = context->GetKeepFPCforBorder();
  isFlexible = context->GetFlexibleMode();
  isSketcher3D = context->Get3DSketcherMode();
  simplificationMode = context->GetXSimplifMode();
  errorMode = context->GetErrorDiagnosisLevel();
  crtLevel = context->GetCRT();
  surfaceExtrapolationLevel = context->GetSurfaceExtrapolationLevel();
  isDebug = context->GetDbgMode();
  if (!isFlexible) return;
  gapCreationTolerance = context->GetGapCreationTolerance();
  isoParametricLevel = context->GetIsoParametricLevel();
}
