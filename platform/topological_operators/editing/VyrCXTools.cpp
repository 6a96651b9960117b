#include "VyrCXTools.h"

#include "VyrFace.h"
#include "VyrKronull.h"
#include "VyrReportedCells.h"
#include "VyrSurParam.h"

void VyrCXTools::GetExpectedCellsForReporting(VyrBody* body, VyrListPtrVyrCell& cells, int, int) {
  if (!body) return VyrKronull();
  VyrGetReportedCells(body, cells);
}

void VyrCXTools::EstimateCenterParamOnFace(VyrFace* face, VyrSurParam& param) {
  if (!face) return VyrKronull();
  face->GetInnerParam(param);
}
