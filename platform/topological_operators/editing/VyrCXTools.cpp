/*
 * Forwards two queries, the cells to report for a body and an inner parameter of a face, leaving
 * the output untouched without input.
 */
#include "VyrCXTools.h"

#include "VyrFace.h"
#include "VyrIsMissing.h"
#include "VyrReportedCells.h"
#include "VyrSurParam.h"

void VyrCXTools::GetExpectedCellsForReporting(VyrBody* body, VyrListPtrVyrCell& cells, int, int) {
  if (VyrIsMissing({body})) return;
  VyrGetReportedCells(body, cells);
}

void VyrCXTools::EstimateCenterParamOnFace(VyrFace* face, VyrSurParam& param) {
  if (VyrIsMissing({face})) return;
  face->GetInnerParam(param);
}
