#pragma once
#include "VyrForward.h"

class VyrCXTools {
public:
  // The cells that a complete journal of the body must name: those of the highest dimension of each domain, free border
  // cells and isolated vertices, in body order.
  static void GetExpectedCellsForReporting(VyrBody* body, VyrListPtrVyrCell& cells, int = 0, int = 0);
  // A parameter well inside the face, off its holes.
  static void EstimateCenterParamOnFace(VyrFace* face, VyrSurParam& param);
};
