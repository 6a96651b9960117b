/*
 * Gives an edge's own curve and orientation as the default choice. Null constructor input is
 * reported through VyrKronull; a null edge leaves the outputs unchanged.
 */
#include "VyrSelectCurveTool.h"

#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrKronull.h"

VyrSelectCurveTool::VyrSelectCurveTool(VyrGeoFactory* factory, VyrTopData* topData) : factory_(factory) {
  if (!factory || !topData) VyrKronull();
  if (topData) topData_ = *topData;
}

void VyrSelectCurveTool::GetCurve(VyrEdge* edge, VyrCurve*& curve, short& orientation) {
  if (edge) curve = edge->GetCurve(&orientation);
}
